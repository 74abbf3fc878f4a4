#pragma once

#include <stdint.h>

#include <string>

struct VN_Picture;

// Pictures in the formats of other programs. Readers fill the caller's record with new planes, top row first
// (VN_pictureDispose). Pixel ratio is 1 and the frame is full unless the file says otherwise; pixels missing in a
// truncated file are 0. Writers replace an existing file once the new one is complete. All functions add the format's
// suffix to names without it, and take "-" for the standard streams. Unless noted, they return 1 for done, and 0 for
// failed, with a message in the status line.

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

// .tga. opaque: any alpha but 0 becomes 255. describe: prints the header on standard error. ratio: pixel ratio to set
int VN_pictureReadTarga(const char *name, VN_Picture *picture, int describe, int opaque, double ratio);
int VN_pictureWriteTarga(const char *name, VN_Picture *picture, int uncompressed);

// Files from a Macintosh may begin with another header of 128 bytes
enum VN_MacBinary { VN_NO_MAC_BINARY = 0, VN_MAC_BINARY = 128 };

enum vn_TiffPlanes { VN_TIFF_INTERLEAVED = 1, VN_TIFF_PLANE_AFTER_PLANE = 2 };

// .tif. Reading returns -1: failed, 0: done, 1: done, and the file has more images. Only masks have alpha
int VN_pictureReadTiff(const char *name, VN_Picture *picture, int macBinary);

// planes: VN_TIFF_INTERLEAVED pictures are never packed
int VN_pictureWriteTiff(const char *name, VN_Picture *picture, int macBinary, int planes, int uncompressed);

int VN_pictureReadPict(const char *name, VN_Picture *picture, int macBinary); // .pict, version 2
int VN_pictureWritePict(const char *name, VN_Picture *picture, int macBinary);

// .pic, but not the system's own format; or .vertigo. window 1: reads only the part that is stored
int VN_pictureReadVertigo(const char *name, VN_Picture *picture, int window);
int VN_pictureWriteVertigo(const char *name, VN_Picture *picture);

enum VN_WavefrontLayout { VN_WAVEFRONT_RLA = 1, VN_WAVEFRONT_RLB = 2 };

// .rla or .rlb. window 1: reads only the part that is stored. crop: stores only the part that isn't black, and 10
// pixels around it. Reading returns -1 if there is no such file
int VN_pictureReadWavefront(const char *name, VN_Picture *picture, int window, int layout);
int VN_pictureWriteWavefront(const char *name, VN_Picture *picture, int crop, int layout);

// Files without a header: before reading, set the width and height of the record.

// One file for each plane: .r, .g, .b, and .a if there is alpha
int VN_pictureReadRaw(const char *name, VN_Picture *picture);
int VN_pictureWriteRaw(const char *name, VN_Picture *picture);

// .rgb, or .rgba with alpha. Reading tries .rgb and then .rgba, but only .rgba if the record's alpha isn't null. That
// old alpha pointer is neither read nor freed
int VN_pictureReadRgb(const char *name, VN_Picture *picture);
int VN_pictureWriteRgb(const char *name, VN_Picture *picture, int withAlpha);

// For effects only: convert to the system's own files and back. If the source is truncated or the conversion fails, an
// existing target file stays as it is.
int VN_pictureImportAlias(const char *from, const char *to, const char *comment);
int VN_pictureExportAlias(const char *from, const char *to);
int VN_pictureImportArtisan(const char *from, const char *to, const char *comment);
int VN_pictureExportArtisan(const char *from, const char *to);
int VN_pictureImportAurora(const char *from, const char *to, const char *comment);
int VN_pictureExportAurora(const char *from, const char *to, int alpha); // alpha: for pictures without alpha
int VN_pictureImportEverest(const char *from, const char *to, const char *comment);
int VN_pictureExportEverest(const char *from, const char *to);

// All formats that store the size of the picture. They are also available as image formats (image.h).
struct VN_ForeignPicture {
    const char *name;
    const char *suffixes;                      // without dots, separated by blanks; the usual one first
    bool (*recognises)(const uint8_t *header); // checks the first 1024 bytes; null: known by its suffix only
    int (*read)(const char *name, VN_Picture *picture); // 1: done
    int (*write)(const char *name, VN_Picture *picture);
};
const VN_ForeignPicture *VN_foreignPicture(int index); // null after the last one

// The path that a writer uses: a name without any of the format's suffixes gets the first one
std::string vn_withSuffix(const std::string &name, const char *suffixes);
