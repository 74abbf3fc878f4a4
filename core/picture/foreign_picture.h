#pragma once

#include <stdint.h>

#include <string>

struct VN_Picture;

// Pictures in the formats of other programs. Each reader fills the caller's record with new planes, top row first
// (VN_pictureDispose), with pixel ratio 1 and full frame where the file doesn't say otherwise; what a file that was
// cut short lacks is 0. Each writer replaces an older file when the new one is whole. Both add the format's suffix to
// names without it, take "-" for the standard streams, and answer 1 for done and 0 for failed, which the status line
// has told.

int VN_pictureReadAlias(const char *name, VN_Picture *picture); // .als, without alpha
int VN_pictureWriteAlias(const char *name, VN_Picture *picture);
int VN_pictureReadArtisan(const char *name, VN_Picture *picture); // .art
int VN_pictureWriteArtisan(const char *name, VN_Picture *picture);
int VN_pictureReadAurora(const char *name, VN_Picture *picture); // .sim, always with alpha
int VN_pictureWriteAurora(const char *name, VN_Picture *picture);
int VN_pictureReadEverest(const char *name, VN_Picture *picture); // .ima, without alpha
int VN_pictureWriteEverest(const char *name, VN_Picture *picture);

int VN_pictureReadSgi(const char *name, VN_Picture *picture); // .sgi or .rgb
int VN_pictureWriteSgi(const char *name, VN_Picture *picture);

// .tga. opaque: each alpha but 0 becomes 255. describe: tells on standard error what the header says
int VN_pictureReadTarga(const char *name, VN_Picture *picture, int describe, int opaque, double ratio);
int VN_pictureWriteTarga(const char *name, VN_Picture *picture, int uncompressed);

// A file of a Macintosh may begin with a header of its own: 128 bytes, else 0
enum VN_MacBinary { VN_NO_MAC_BINARY = 0, VN_MAC_BINARY = 128 };

// .tif. Reading answers -1 for failed, 0 for read, and 1 for read where more images follow. Only masks have alpha
int VN_pictureReadTiff(const char *name, VN_Picture *picture, int macBinary);

// planes 1: colours interleaved, never packed; 2: one plane after the other
int VN_pictureWriteTiff(const char *name, VN_Picture *picture, int macBinary, int planes, int uncompressed);

int VN_pictureReadPict(const char *name, VN_Picture *picture, int macBinary); // .pict, version 2
int VN_pictureWritePict(const char *name, VN_Picture *picture, int macBinary);

// .pic, but not the system's own; or .vertigo. window 1: only the part that is stored
int VN_pictureReadVertigo(const char *name, VN_Picture *picture, int window);
int VN_pictureWriteVertigo(const char *name, VN_Picture *picture);

enum VN_WavefrontLayout { VN_WAVEFRONT_RLA = 1, VN_WAVEFRONT_RLB = 2 };

// .rla or .rlb. window 1: only the part that is stored; crop: only what isn't black is stored, with 10 pixels around it.
// Reading answers -1 when there is no such file
int VN_pictureReadWavefront(const char *name, VN_Picture *picture, int window, int layout);
int VN_pictureWriteWavefront(const char *name, VN_Picture *picture, int crop, int layout);

// These files hold nothing but bytes: to read them, the record's width and height are set before.

// A file for each plane, .r .g .b and perhaps .a
int VN_pictureReadRaw(const char *name, VN_Picture *picture);
int VN_pictureWriteRaw(const char *name, VN_Picture *picture);

// .rgb, or .rgba with alpha. The record's alpha tells which is looked for first: null .rgb. It isn't read or freed
int VN_pictureReadRgb(const char *name, VN_Picture *picture);
int VN_pictureWriteRgb(const char *name, VN_Picture *picture, int withAlpha);

// For effects only. To the system's own file and back. The older file stays when that fails, as for one that is cut short.
int VN_pictureImportAlias(const char *from, const char *to, const char *comment);
int VN_pictureExportAlias(const char *from, const char *to);
int VN_pictureImportArtisan(const char *from, const char *to, const char *comment);
int VN_pictureExportArtisan(const char *from, const char *to);
int VN_pictureImportAurora(const char *from, const char *to, const char *comment);
int VN_pictureExportAurora(const char *from, const char *to, int alpha); // of pictures without one
int VN_pictureImportEverest(const char *from, const char *to, const char *comment);
int VN_pictureExportEverest(const char *from, const char *to);

// All formats whose files tell their size. They are image formats too (image.h).
struct VN_ForeignPicture {
    const char *name;
    const char *suffixes;                      // without dots, a blank between; the first is the usual one
    bool (*recognises)(const uint8_t *header); // by the first 1024 bytes; null: by its name only
    int (*read)(const char *name, VN_Picture *picture); // 1 for done
    int (*write)(const char *name, VN_Picture *picture);
};
const VN_ForeignPicture *VN_foreignPicture(int index); // null past the last one

// Of the file that a writer makes: names without one of the format's suffixes get the first
std::string vn_foreignPath(const std::string &name, const char *suffixes);
