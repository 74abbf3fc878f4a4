#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

struct DG_Picture;
struct VN_GraphicProps;
struct VN_Irect;
struct VN_PictChunk;
struct VN_Picture;
struct VN_PictureRGBA;
struct __VN_LclMap;
struct chanals;

// planar; the record is the caller's, VN_pictureDispose frees the planes
struct VN_Picture {
    int16_t width, height; // 1..32767; callers pass short*; multiply in 64 bits
    float ratio;           // pixel width / height
    int16_t fields;        // 0 none, 1 odd, 2 even, 3 full frame
    int16_t pad;           // reserved word of the file: 0x4E unfinished, 0x43 complete
    // width x height, TOP row first, null = absent; one-row buffers while reading by scanline
    uint8_t *red, *green, *blue, *alpha;
};

// packed. VN_PictureRGBAAllocate, VN_pictureDisposeRGBA; VN_pictureReadRGBA fills a caller's
// record, whose pixels the caller frees
struct VN_PictureRGBA {
    int16_t width, height;
    float ratio;
    int16_t fields;
    int16_t alpha; // the file had alpha
    // BOTTOM row first; value = r | g << 8 | b << 16 | a << 24, whatever the machine; 3 bytes a pixel
    // after vn_picRgbaToRgb only
    uint32_t *pixels;
};

// packet list of an open picture; the caller frees each node
struct chanals {
    uint8_t bits;
    // low nibble 0 plain, 1 pure run-length (never decoded), 2 mixed; high 0x00 unsigned, 0x10
    // signed, 0x20 float
    uint8_t type;
    uint8_t mask; // 0x80 red, 0x40 green, 0x20 blue, 0x10 alpha
    uint8_t *dest[4];
    int32_t nbDest; // 0 = the picture's planes; readers advance them
    chanals *next;
};

// File order, big-endian, bytes 92 to 103; before it VN_FileChunk and "PICT"
struct VN_PictChunk {
    uint16_t width, height;
    float ratio;
    uint16_t fields, pad;
};
static_assert(offsetof(VN_PictChunk, height) == 2 && offsetof(VN_PictChunk, ratio) == 4);
static_assert(offsetof(VN_PictChunk, fields) == 8 && sizeof(VN_PictChunk) == 12);

// "-" standard streams: don't close; suffix, outputs may be null; outputs new
FILE *VN_vantOpen(const char *name, const char *suffix, const char *mode, char **directory, char **baseName,
                  int report);
void VN_pictDisplayError(int on); // messages of failed opens

// comment 81 bytes; close file, free each node; 0: closed; 4th isn't the ratio
int VN_pictureOpenFile(const char *name, FILE **file, VN_Picture *picture, float *version, char *comment,
                       chanals **list);

// into row 0 of the planes; 0 at the end
int VN_scanlineRead(FILE *file, chanals *list, VN_Picture *picture);
int VN_channelRead1mixed(FILE *file, int width, uint8_t *channel); // one row
int VN_channelRead3mixed(FILE *file, int width, uint8_t *red, uint8_t *green, uint8_t *blue);

// ADVANCES the pointers, unlike the two above
int vn_channelReadMixed(FILE *file, int width, int count, uint8_t **channels);
int VN_pictureRead(const char *name, VN_Picture *picture); // planes new: VN_pictureDispose
void VN_pictureDispose(VN_Picture *picture);               // planes, not the record; null allowed

// comment may be null; red, green and blue must be there
int VN_pictureWrite(const char *name, VN_Picture *picture, const char *comment);

// stream stays open, but a failed row CLOSES it
int VN_fdpictureWrite(FILE *file, VN_Picture *picture, const char *comment);

// then height rows by VN_channelWrite; caller closes; null on failure
FILE *VN_pictureWriteHeader(const char *name, VN_Picture *picture, const char *comment);

// one row; null = absent
int VN_channelWrite(FILE *file, int width, const uint8_t *red, const uint8_t *green, const uint8_t *blue,
                    const uint8_t *alpha);

// one packet, unused null
int VN_channelWriteMixed(FILE *file, int width, int count, const uint8_t *c0, const uint8_t *c1,
                         const uint8_t *c2, const uint8_t *c3);

// 0 DONE, 4 failed, nothing stored; outputs may be null
int VN_pictureGetDimensions(const char *name, int *width, int *height);

// frame below 0: name as it is
int VN_pictureGetInfo(const char *name, int frame, int *width, int *height, float *ratio, int *alpha);
int64_t vn_fileSize(const char *name);                             // -1 and a message when it can't be opened
VN_PictureRGBA *VN_PictureRGBAAllocate(int width, int height);     // zeroed pixels; null without memory
void VN_pictureDisposeRGBA(VN_PictureRGBA **picture);              // slot; record and pixels; null allowed
int VN_pictureReadRGBA(const char *name, VN_PictureRGBA *picture); // fills the caller's record, pixels new

// 1: width corrected by the pixel ratio
int VN_pictureReadRGBAScale(const char *name, VN_PictureRGBA *picture, int scale);
int VN_pictureRGBAWrite(const char *name, VN_PictureRGBA *picture, const char *comment); // not for "-"

// NEW picture: caller disposes both; rows from the bottom
VN_PictureRGBA *VN_cropPic(VN_PictureRGBA *picture, VN_Irect rect);
VN_PictureRGBA *VN_resizePic(VN_PictureRGBA *picture, int width, int height); // new; negative sizes mirror

// new, doubled; TEXTURE FIRST
VN_PictureRGBA *VN_picEnlarge(__VN_LclMap *texture, VN_PictureRGBA *picture);

// slot; for the three below: leaves palette and mask; pictures with their own: VN_dgPictureDispose
void VN_pictureDisposeCI(DG_Picture **picture);
DG_Picture *VN_cropPicCI(DG_Picture *picture, VN_Irect rect);           // new, SHARES the source's palette
DG_Picture *VN_resizePicCI(DG_Picture *picture, int width, int height); // likewise
DG_Picture *VN_picEnlargeCI(__VN_LclMap *texture, DG_Picture *picture); // likewise; side by side only

// new; null props: no cache; rgb 1: 3 bytes a pixel (13 says alpha)
VN_PictureRGBA *VN_picReadCrop(__VN_LclMap *texture, int border, int swap, int tile, int rgb,
                               VN_GraphicProps *props);

// 525: 699840, 625: 829440 bytes; standard third
int VN_pictureVantToYuv(VN_Picture *picture, uint8_t *frame, int standard, int alphaKey);

// picture->height set before, planes new; bytes in file order, not words
int VN_pictureYuvToVant(VN_Picture *picture, const uint8_t *frame);
int VN_pictureWriteYuv(const char *name, VN_Picture *picture, int alphaKey);
int VN_pictureReadYuv(const char *name, VN_Picture *picture);
int VN_scalePictureX(VN_Picture *picture, float factor); // in place, ratio corrected

// b null: doubles a's lines; out's planes new
int VN_pictureField2Full(VN_Picture *a, VN_Picture *b, int order, VN_Picture *out);
void VN_pictureFlipY(VN_Picture *picture); // in place

// DST FIRST; both 1: dst untouched
void VN_pictureRGBAIntegerScale(VN_PictureRGBA *dst, VN_PictureRGBA *src, float sx, float sy);

// replaces and disposes the old one; mode 1 mirrors columns, 2 rows, 3 both
void VN_generateTiledPic(VN_PictureRGBA **picture, int nx, int ny, int mode);
int64_t VN_fileIconExists(FILE *file); // offset of the icon block, -1 none; moves the file position
int VN_fileIconWrite(const char *path, VN_Picture *icon); // 0 failed
int VN_addIconToPic(const char *path);                    // 0 failed, with a message

// new, at most 75 x 75; free pixels and record, here and below
VN_PictureRGBA *VN_iconLoadFromPicRGBA(VN_PictureRGBA *picture);
VN_PictureRGBA *VN_dbFileIconGet(const char *path);    // new or null; WRITES a missing icon into .pic files
VN_PictureRGBA *VN_dbChapterIconGet(const char *name); // new or null; from VN_resdir
void vn_fileShow(const char *path, int pixelRatio);    // whole screen until a click

// path: one picture of it; cut in a COPY
void vn_sequenceShow(const char *path, int endFrame, int pixelRatio);
