#pragma once

#include <stdint.h>
#include <stdio.h>

// A tag file lies beside a rendered picture and tells which of its pixels show a model with a user tag: a bit for
// each pixel in a channel for each tag. VN_tagAllocate, vn_tagDispose.
struct VN_TagImage {
    FILE *file;
    int32_t width;
    int32_t
        height;  // rows held while VN_tagAllocateChannels runs, usually 1; then the picture's, for the file
    float ratio; // = 1; of the pixels
    int32_t nbChannels;
    uint8_t ***channels; // [tag][row], owned; pixel x is bit 7 - x % 8 of byte x / 8
};

VN_TagImage *VN_tagAllocate();                  // new, with nothing but its ratio; null out of memory
int VN_tagAllocateChannels(VN_TagImage *image); // cleared rows for its size; 0 when it has none, or no memory
void vn_tagDispose(VN_TagImage **image);        // leaves the file open; nulls the pointer

// A new file, ready for the scanlines from the top down; the caller closes it. ".tag" is added unless the name has it.
// Null: it couldn't be written
FILE *vn_tagWriteFileHeader(const char *name, VN_TagImage *image);
int vn_tagWriteFileHeaderBlock(FILE *file, const char *comment); // what all picture files begin with
int vn_tagWriteScanline(FILE *file, VN_TagImage *image,
                        int row); // of every channel; 0: not whole, as on a full disk
