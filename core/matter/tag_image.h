#pragma once

#include <stdint.h>
#include <stdio.h>

// A tag file lies beside a rendered picture and stores which of its pixels show a model with a user tag: a channel for
// each tag with a bit for each pixel. VN_tagAllocate makes a record, vn_tagDispose frees it.
struct VN_TagImage {
    FILE *file;
    int32_t width;
    int32_t height; // for VN_tagAllocateChannels the rows to allocate, usually 1; then the picture's height
    float ratio; // = 1; width / height of the pixels
    int32_t nbChannels;
    uint8_t ***channels; // [tag][row], owned; pixel x is bit 7 - x % 8 of byte x / 8
};

VN_TagImage *VN_tagAllocate();                  // new, with only its ratio set; null out of memory
int VN_tagAllocateChannels(VN_TagImage *image); // allocates cleared rows for its size; 0: no size or memory
void vn_tagDispose(VN_TagImage **image);        // doesn't close the file; nulls the pointer

// Creates a file for the rows from the top down; the caller closes it. ".tag" is added unless the name has it. Null: it
// couldn't be written
FILE *vn_tagWriteFileHeader(const char *name, VN_TagImage *image);

// The header block with which all picture files begin
int vn_tagWriteFileHeaderBlock(FILE *file, const char *comment);

// Writes a row of each channel; 0: incomplete, as on a full disk
int vn_tagWriteScanline(FILE *file, VN_TagImage *image, int row);
