#pragma once

#include <initializer_list>
#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

struct __VN_LclMap;
struct DG_Picture;
struct VN_GraphicProps;
struct VN_Irect;

// Pictures in memory, and the system's own picture files (".pic"): one frame or field with 8 bits each of red, green,
// blue and perhaps alpha. Unless noted, functions return 1 for done, and 0 for failed, with a message in the status
// line.

// VN_Picture::renderMark of renders, whose colours are premultiplied by alpha; 0 in other pictures
enum VN_PictureMark : int16_t { VN_PICTURE_UNFINISHED = 0x4E, VN_PICTURE_COMPLETE = 0x43 };

// Values of VN_Picture::fields
enum vn_PictureField : int16_t { VN_FIELD_NONE, VN_FIELD_ODD, VN_FIELD_EVEN, VN_FIELD_BOTH };

// A picture in planes, as in a file. The caller owns the record; VN_pictureDispose frees the planes.
struct VN_Picture {
    int16_t width, height; // 1 to 32767; multiply them in 64 bits
    float ratio;           // pixel width / height; 0: unknown, in some files
    int16_t fields;        // a vn_PictureField
    int16_t renderMark;    // VN_PictureMark
    // width x height bytes, TOP row first; null: the channel is absent. One row long while a file is read by scanline
    uint8_t *red, *green, *blue, *alpha;
};

// A picture for drawing, with one 32-bit word per pixel. VN_PictureRGBAAllocate creates it, VN_pictureDisposeRGBA frees
// it. VN_pictureReadRGBA instead fills a record of the caller, which must free the pixels itself.
struct VN_PictureRGBA {
    int16_t width, height;
    float ratio;
    int16_t fields;
    int16_t alpha; // 1: the file had alpha
    // BOTTOM row first; value = r | g << 8 | b << 16 | a << 24 on any machine
    uint32_t *pixels;
};

// The same planes from a row on, for code that works row by row
inline VN_Picture VN_pictureFromRow(const VN_Picture &picture, int row)
{
    VN_Picture part = picture;
    for (uint8_t **plane : {&part.red, &part.green, &part.blue, &part.alpha})
        if (*plane)
            *plane += int64_t{row} * picture.width;

    return part;
}

// The channels and the encoding of a packet
enum vn_PacketChannels : uint8_t {
    VN_PACKET_RED = 0x80,
    VN_PACKET_GREEN = 0x40,
    VN_PACKET_BLUE = 0x20,
    VN_PACKET_ALPHA = 0x10,
    VN_PACKET_COLOURS = 0xE0,
    VN_PACKET_ALL = 0xF0
};
enum vn_PacketEncoding : uint8_t { VN_PACKET_RAW, VN_PACKET_RUNS, VN_PACKET_MIXED }; // RUNS isn't supported

// A packet of an open picture file: channels that are stored together. Packets form a list, which the caller frees.
struct chanals {
    uint8_t bits; // per sample; always read as one byte
    // Low 4 bits: vn_PacketEncoding; high 4 bits: 0 unsigned, 1 signed, 2 float
    uint8_t type;
    uint8_t mask;     // vn_PacketChannels
    uint8_t *dest[4]; // if nbDest isn't 0: buffer of each channel in the mask, advanced with each scanline
    int32_t nbDest;   // 0: reads into the planes of the picture
    chanals *next;
};

// A picture file consists of a VN_FileChunk with this magic number, this id, a VN_PictChunk, the packets and the
// scanlines.
constexpr uint32_t VN_PICTURE_MAGIC = 0x5380F634, VN_PICTURE_ID = 0x50494354; // "PICT"

// Bytes 92 to 103 of the file, in big-endian order
struct VN_PictChunk {
    uint16_t width, height;
    float ratio;
    uint16_t fields, pad;
};
static_assert(offsetof(VN_PictChunk, height) == 2 && offsetof(VN_PictChunk, ratio) == 4);
static_assert(offsetof(VN_PictChunk, fields) == 8 && sizeof(VN_PictChunk) == 12);

// Like the functions of system/byteorder.h
size_t VN_PictChunk_fread(VN_PictChunk *items, size_t size, size_t count, FILE *file);
size_t VN_PictChunk_fwrite(const VN_PictChunk *items, size_t size, size_t count, FILE *file);
void VN_fix_VN_PictChunk(VN_PictChunk *chunk);

// --- opening

enum vn_OpenFailure : int32_t { VN_FAIL_SILENTLY, VN_REPORT_FAILURE }; // for `report`

// Opens NAME + SUFFIX. For reading, it opens NAME if there is no such file; frame numbers in the file's name may have
// four digits, "walk.0007.pic" for "walk.7". "-" is standard input or output: don't close it. suffix, directory and
// baseName may be null; the latter two return new strings, or null on failure
FILE *VN_vantOpen(const char *name, const char *suffix, const char *mode, char **directory, char **baseName,
                  int report);
void VN_pictDisplayError(int on); // whether VN_pictureOpenFile reports missing files; initially 1

// --- whole pictures

int VN_pictureRead(const char *name, VN_Picture *picture); // allocates planes; rows missing in the file are 0
void VN_pictureDispose(VN_Picture *picture);               // frees planes, not the record; null is allowed

// Replaces an existing file once the new one is complete. comment: at most 80 characters, or null. A missing colour is
// written as 0
int VN_pictureWrite(const char *name, VN_Picture *picture, const char *comment);

// Marks a file as VN_PICTURE_COMPLETE, which VN_pictureWrite never does
bool vn_markRendered(const char *path);

int VN_pictureReadRGBA(const char *name, VN_PictureRGBA *picture); // fills the given record with new pixels

// scale 1: changes the width so that pixels are square
int VN_pictureReadRGBAScale(const char *name, VN_PictureRGBA *picture, int scale);
int VN_pictureRGBAWrite(const char *name, VN_PictureRGBA *picture, const char *comment);

// Packs one row into words of a VN_PictureRGBA. channels: red, green, blue, alpha; a null alpha means opaque
void VN_packRow(int width, const uint8_t *const (&channels)[4], uint32_t *pixels);

// --- by scanline, from the top
//
//     if (!VN_pictureOpenFile(name, &file, &picture, &version, comment, &packets))
//         return 0;
//     ... set the picture's planes to buffers for one row each; null: the channel isn't needed
//     for (int row = 0; row < picture.height && VN_scanlineRead(file, packets, &picture); ++row)
//         ...
//     VN_pictureClose(file, packets);

// comment: room for 81 bytes. On failure the file is closed and the list is empty
int VN_pictureOpenFile(const char *name, FILE **file, VN_Picture *picture, float *version, char *comment,
                       chanals **list);

// The same for an open stream such as a pipe, which stays open
int VN_fdpictureOpenFile(FILE *file, VN_Picture *picture, float *version, char *comment, chanals **list);
void VN_pictureClose(FILE *file, chanals *list); // frees the list; doesn't close standard streams

int VN_scanlineRead(FILE *file, chanals *list, VN_Picture *picture); // 0: end of the file, or damaged data

// Read one row of a packet. The first two functions advance the pointers; channels with a null pointer are skipped
int vn_channelReadRaw(FILE *file, int width, int count, uint8_t **channels);
int vn_channelReadMixed(FILE *file, int width, int count, uint8_t **channels);
int VN_channelRead1mixed(FILE *file, int width, uint8_t *channel);
int VN_channelRead3mixed(FILE *file, int width, uint8_t *red, uint8_t *green, uint8_t *blue);

// Call VN_channelWrite for each row afterwards, with red, green and blue, then close the file. Null: failed. Of the
// planes, it only checks which are null
FILE *VN_pictureWriteHeader(const char *name, VN_Picture *picture, const char *comment);
int VN_fdpictureWriteHeader(FILE *file, VN_Picture *picture, const char *comment); // into an open stream
void vn_tellUnfinished(const char *name); // message that a file is incomplete, with the reason in errno

// Writes into an open stream, which stays open unless a row fails: then it is CLOSED. Not for standard output
int VN_fdpictureWrite(FILE *file, VN_Picture *picture, const char *comment);

// Writes one row; null channels are absent
int VN_channelWrite(FILE *file, int width, const uint8_t *red, const uint8_t *green, const uint8_t *blue,
                    const uint8_t *alpha);

// Writes one row of a packet with `count` channels, 1 to 4; the rest of the pointers are null
int VN_channelWriteMixed(FILE *file, int width, int count, const uint8_t *c0, const uint8_t *c1,
                         const uint8_t *c2, const uint8_t *c3);

// Other names of these functions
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

// --- information about a file

// Returns 0 for DONE. On failure it returns 4 and stores nothing. The outputs may be null
int VN_pictureGetDimensions(const char *name, int *width, int *height);

// frame below 0: opens `name` itself, else NAME.FRAME. ratio: as stored in the file
int VN_pictureGetInfo(const char *name, int frame, int *width, int *height, float *ratio, int *alpha);
int VN_pictureInfo(const char *name, FILE *out); // prints the content of the header

enum vn_CommentCommand : int32_t { VN_COMMENT_READ, VN_COMMENT_ADD_REGION };

// comment: 80 bytes, receives the file's comment. With VN_COMMENT_ADD_REGION it keeps its text, and gets the first
// line of the file's comment before it if that is a "SUBREGION" line
void VN_constructPictureComment(const char *name, int command, char *comment);
int64_t vn_fileSize(const char *name); // in bytes; -1, with a message, if it can't be opened

// --- packed pictures. Results are new pictures; null: out of memory, or a side would be longer than 32767 pixels

VN_PictureRGBA *VN_PictureRGBAAllocate(int width, int height); // ratio 1, full frame, all pixels 0
void VN_pictureDisposeRGBA(VN_PictureRGBA **picture);          // also frees the pixels; sets *picture to null

// Bounds are inclusive and clipped to the picture; rows count from the bottom. If min = max, the column or row before
// is included, too
VN_PictureRGBA *VN_cropPic(VN_PictureRGBA *picture, VN_Irect rect);
// Takes the nearest pixels; negative sizes mirror the picture
VN_PictureRGBA *VN_resizePic(VN_PictureRGBA *picture, int width, int height);

void VN_picRgbaBorder(VN_PictureRGBA *picture);   // sets the outermost pixels to 0
void VN_picRgbaSwapBits(VN_PictureRGBA *picture); // reverses the bytes of each pixel
void VN_picRgbSwapBits(VN_PictureRGBA *picture);  // the same for pictures with 3 bytes per pixel

// The same for pictures in indexed colours. Results share the palette of the source. VN_pictureDisposeCI frees neither
// the palette nor the mask
void VN_pictureDisposeCI(DG_Picture **picture); // also sets *picture to null
DG_Picture *VN_cropPicCI(DG_Picture *picture, VN_Irect rect);
DG_Picture *VN_resizePicCI(DG_Picture *picture, int width, int height);

// Two copies, side by side or one above the other, with a gap of (1 - fraction) x width between them. If `fraction` is
// above 1, they overlap
VN_PictureRGBA *vn_pictureTwice(const VN_PictureRGBA *picture, float fraction, bool above);
DG_Picture *vn_pictureTwice(const DG_Picture *picture, float fraction, bool above);

// --- video frames, sizes, fields

// Writes a video frame of 699840 bytes for standard 525, or 829440 bytes for standard 625. alphaKey 1: the luma of
// transparent pixels is lower by 16, so that black ones lie below black, where a mixer finds them
int VN_pictureVantToYuv(VN_Picture *picture, uint8_t *frame, int standard, int alphaKey);

// picture->height must be set; allocates the planes. `frame` has bytes in the order of the file
int VN_pictureYuvToVant(VN_Picture *picture, const uint8_t *frame);
int VN_pictureWriteYuv(const char *name, VN_Picture *picture, int alphaKey);
int VN_pictureReadYuv(const char *name, VN_Picture *picture);
int VN_scalePictureX(VN_Picture *picture, float factor); // changes the width in place, and adapts the ratio

enum vn_FieldOrder : int32_t { VN_ODD_ON_TOP, VN_EVEN_ON_TOP };

// Combines two fields, or alternating lines of two frames, into a full frame with new planes. Of two frames,
// VN_ODD_ON_TOP takes the top line from `b`, VN_EVEN_ON_TOP from `a`. If `b` is null, each line of `a` is used twice
int VN_pictureField2Full(VN_Picture *a, VN_Picture *b, int order, VN_Picture *out);
void VN_pictureFlipY(VN_Picture *picture); // upside down, in place

// If both factors are 1, `dst` doesn't change
void VN_pictureRGBAIntegerScale(VN_PictureRGBA *dst, VN_PictureRGBA *src, float sx, float sy);

// Replaces the picture by nx x ny smaller copies of it; mode: VN_CropTileMode
void VN_generateTiledPic(VN_PictureRGBA **picture, int nx, int ny, int mode);
