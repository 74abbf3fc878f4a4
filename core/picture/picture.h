#pragma once

#include <initializer_list>
#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

struct __VN_LclMap;
struct DG_Picture;
struct VN_GraphicProps;
struct VN_Irect;

// Pictures in memory, and the system's own picture files (".pic"): one frame or field of 8-bit red, green, blue
// and perhaps alpha. Functions answer 1 for done and 0 for failed unless they say otherwise; what failed has been
// told on the status line.

// The reserved word of files that a renderer writes. Others hold 0
enum VN_PictureMark : int16_t { VN_PICTURE_UNFINISHED = 0x4E, VN_PICTURE_COMPLETE = 0x43 };

// A picture as the file has it, in planes. The record is the caller's; the planes go with VN_pictureDispose.
struct VN_Picture {
    int16_t width, height; // 1..32767; multiply in 64 bits
    float ratio;           // pixel width / height; 0 in some files: unknown
    int16_t fields;        // 0 none, 1 odd, 2 even, 3 full frame
    int16_t pad;           // VN_PictureMark
    // width x height, TOP row first, null = absent; one-row buffers while reading by scanline
    uint8_t *red, *green, *blue, *alpha;
};

// A picture to draw with, in words. VN_PictureRGBAAllocate, VN_pictureDisposeRGBA; VN_pictureReadRGBA fills a
// caller's record, whose pixels the caller frees.
struct VN_PictureRGBA {
    int16_t width, height;
    float ratio;
    int16_t fields;
    int16_t alpha; // the file had alpha
    // BOTTOM row first; value = r | g << 8 | b << 16 | a << 24, whatever the machine
    uint32_t *pixels;
};

// The planes from a row on, to work on a picture row by row
inline VN_Picture VN_pictureFromRow(const VN_Picture &picture, int row)
{
    VN_Picture part = picture;
    for (uint8_t **plane : {&part.red, &part.green, &part.blue, &part.alpha})
        if (*plane)
            *plane += int64_t{row} * picture.width;

    return part;
}

// One packet of an open picture file: channels whose bytes lie together. A list, the caller's to free.
struct chanals {
    uint8_t bits; // a sample, always read as one byte
    // low nibble 0 plain, 1 pure run-length (never decoded), 2 mixed; high 0x00 unsigned, 0x10
    // signed, 0x20 float
    uint8_t type;
    uint8_t mask;     // 0x80 red, 0x40 green, 0x20 blue, 0x10 alpha
    uint8_t *dest[4]; // by channel of the mask, when nbDest isn't 0: moves on with each scanline
    int32_t nbDest;   // = 0: the picture's planes
    chanals *next;
};

// A picture file: VN_FileChunk with this magic number, this id, the record below, packets, scanlines.
constexpr uint32_t VN_PICTURE_MAGIC = 0x5380F634, VN_PICTURE_ID = 0x50494354; // "PICT"

// File order, big-endian, bytes 92 to 103
struct VN_PictChunk {
    uint16_t width, height;
    float ratio;
    uint16_t fields, pad;
};
static_assert(offsetof(VN_PictChunk, height) == 2 && offsetof(VN_PictChunk, ratio) == 4);
static_assert(offsetof(VN_PictChunk, fields) == 8 && sizeof(VN_PictChunk) == 12);

// As those of system/byteorder.h
size_t VN_PictChunk_fread(VN_PictChunk *items, size_t size, size_t count, FILE *file);
size_t VN_PictChunk_fwrite(const VN_PictChunk *items, size_t size, size_t count, FILE *file);
void VN_fix_VN_PictChunk(VN_PictChunk *chunk);

// --- opening

// Opens NAME + SUFFIX, for reading only if there is such a file, else NAME; frames may have four digits there,
// "walk.0007.pic" for "walk.7". "-" is standard input or output: don't close it. Suffix and outputs may be null; the
// outputs are new texts, null when it fails. report 1: with a message
FILE *VN_vantOpen(const char *name, const char *suffix, const char *mode, char **directory, char **baseName,
                  int report);
void VN_pictDisplayError(int on); // = 1; whether VN_pictureOpenFile tells that there is no such file

// --- whole pictures

int VN_pictureRead(const char *name, VN_Picture *picture); // new planes; rows that the file lacks are 0
void VN_pictureDispose(VN_Picture *picture);               // planes, not the record; null allowed

// An older file is replaced when the new one is whole. Comment: at most 80 characters, or null. A missing colour is
// written as 0
int VN_pictureWrite(const char *name, VN_Picture *picture, const char *comment);

int VN_pictureReadRGBA(const char *name, VN_PictureRGBA *picture); // fills the caller's record, pixels new

// scale 1: made wider or narrower, so that pixels are square
int VN_pictureReadRGBAScale(const char *name, VN_PictureRGBA *picture, int scale);
int VN_pictureRGBAWrite(const char *name, VN_PictureRGBA *picture, const char *comment);

// One row as words, as packed pictures have them. Channels: red, green, blue, alpha; without alpha it is opaque
void VN_packRow(int width, const uint8_t *const (&channels)[4], uint32_t *pixels);

// --- by scanline, top first
//
//     if (!VN_pictureOpenFile(name, &file, &picture, &version, comment, &packets))
//         return 0;
//     ... the picture's planes = buffers for one row each; null: not wanted
//     for (int row = 0; row < picture.height && VN_scanlineRead(file, packets, &picture); ++row)
//         ...
//     VN_pictureClose(file, packets);

// comment: 81 bytes. Failed: the file is closed, there are no packets
int VN_pictureOpenFile(const char *name, FILE **file, VN_Picture *picture, float *version, char *comment,
                       chanals **list);

// The same from an open stream, such as a pipe, which stays open
int VN_fdpictureOpenFile(FILE *file, VN_Picture *picture, float *version, char *comment, chanals **list);
void VN_pictureClose(FILE *file, chanals *list); // frees the list; leaves standard streams open

int VN_scanlineRead(FILE *file, chanals *list, VN_Picture *picture); // 0 at the end or in damaged data

// One row of one packet. The first two move the pointers on; a null one drops its channel
int vn_channelReadRaw(FILE *file, int width, int count, uint8_t **channels);
int vn_channelReadMixed(FILE *file, int width, int count, uint8_t **channels);
int VN_channelRead1mixed(FILE *file, int width, uint8_t *channel);
int VN_channelRead3mixed(FILE *file, int width, uint8_t *red, uint8_t *green, uint8_t *blue);

// Then height rows by VN_channelWrite, with red, green and blue; the caller closes. Null on failure. Only whether
// there is alpha is read of the planes
FILE *VN_pictureWriteHeader(const char *name, VN_Picture *picture, const char *comment);
int VN_fdpictureWriteHeader(FILE *file, VN_Picture *picture, const char *comment); // to an open stream
void vn_tellUnfinished(const char *name); // a file that isn't whole, with the reason that errno gives

// To an open stream, which stays open; only a failed row CLOSES it. Not for standard output
int VN_fdpictureWrite(FILE *file, VN_Picture *picture, const char *comment);

// One row; null = absent
int VN_channelWrite(FILE *file, int width, const uint8_t *red, const uint8_t *green, const uint8_t *blue,
                    const uint8_t *alpha);

// One row of one packet of 1 to 4 channels, the others null
int VN_channelWriteMixed(FILE *file, int width, int count, const uint8_t *c0, const uint8_t *c1,
                         const uint8_t *c2, const uint8_t *c3);

// Older names
inline int openPictureFile(const char *name, FILE **file, VN_Picture *picture, float *version, char *comment,
                           chanals **list)
{
    return VN_pictureOpenFile(name, file, picture, version, comment, list);
}
inline int nReadPicture(const char *name, VN_Picture *picture)
{
    return VN_pictureRead(name, picture);
}
inline int nWritePicture(const char *name, VN_Picture *picture, const char *comment)
{
    return VN_pictureWrite(name, picture, comment);
}
inline int nDisposePicture(VN_Picture *picture)
{
    VN_pictureDispose(picture);
    return 1;
}

// --- about a file

// 0 DONE, 4 failed, nothing stored; outputs may be null
int VN_pictureGetDimensions(const char *name, int *width, int *height);

// frame below 0: name as it is, else NAME.FRAME; ratio as stored
int VN_pictureGetInfo(const char *name, int frame, int *width, int *height, float *ratio, int *alpha);
int VN_pictureInfo(const char *name, FILE *out); // prints all that the header says

// comment: 80 bytes. command 0: the file's comment; 1: puts the file's "SUBREGION" line, if it has one, before the
// comment given
void VN_constructPictureComment(const char *name, int command, char *comment);
int64_t vn_fileSize(const char *name); // -1 and a message when it can't be opened

// --- packed pictures. Results are new, null without memory or beyond 32767 pixels a side

VN_PictureRGBA *VN_PictureRGBAAllocate(int width, int height); // ratio 1, full frame, pixels 0
void VN_pictureDisposeRGBA(VN_PictureRGBA **picture);          // slot; record and pixels; null allowed

// Bounds are inclusive and limited to the picture, rows from the bottom; where min = max the column or row before
// comes too
VN_PictureRGBA *VN_cropPic(VN_PictureRGBA *picture, VN_Irect rect);
VN_PictureRGBA *VN_resizePic(VN_PictureRGBA *picture, int width,
                             int height); // nearest pixel; below 0 mirrors

void VN_picRgbaBorder(VN_PictureRGBA *picture);   // outermost pixels 0
void VN_picRgbaSwapBits(VN_PictureRGBA *picture); // reverses the bytes of each pixel
void VN_picRgbSwapBits(VN_PictureRGBA *picture);  // of pictures with 3 bytes a pixel

// The same of colour-index pictures. Results share the source's palette, which VN_pictureDisposeCI leaves alone, as
// a mask
void VN_pictureDisposeCI(DG_Picture **picture); // slot
DG_Picture *VN_cropPicCI(DG_Picture *picture, VN_Irect rect);
DG_Picture *VN_resizePicCI(DG_Picture *picture, int width, int height);

// Two copies, side by side or one above the other. The second begins where `part` of the width would leave a gap; above 1 they
// overlap
VN_PictureRGBA *vn_pictureTwice(const VN_PictureRGBA *picture, float part, bool above);
DG_Picture *vn_pictureTwice(const DG_Picture *picture, float part, bool above);

// --- video frames, sizes, fields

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

// both 1: dst untouched
void VN_pictureRGBAIntegerScale(VN_PictureRGBA *dst, VN_PictureRGBA *src, float sx, float sy);

// replaces and disposes the old one; mode 1 mirrors columns, 2 rows, 3 both
void VN_generateTiledPic(VN_PictureRGBA **picture, int nx, int ny, int mode);
