#pragma once

#include <stdint.h>

struct DG_Color;
struct DG_Palette;
struct DG_Picture;
struct VN_PictureRGBA;
struct VN_ReindexTable;

// Colour-index pictures: each pixel is a number into a palette. The paint tool, the palette editor and the colour
// reduction work on them; picture files are read and written for all three.

struct DG_Color {
    uint8_t red, green, blue, alpha; // 0 to the palette's maxValue
    uint32_t packed;                 // in 8 bits, red lowest; written by VN_dgPaletteSetEntry only
    uint16_t userData;               // the tools'
    uint8_t status;                  // 1 locked, 2 first group of a swap, 4 in the range of a drag
    int16_t selected;                // in the palette editor
    uint32_t useCount;               // pixels of the picture that hold it
};

struct DG_Palette {
    uint32_t nbEntries;
    uint16_t bits;              // per channel, 1 to 8
    uint8_t maxValue;           // (1 << bits) - 1
    uint32_t size;              // nbEntries x 20, charged by the undo list
    DG_Color *entries;          // owned
    uint8_t *toByte, *fromByte; // owned tables of VN_dgColorEquivTable: (bits, 8), (8, bits)
    int32_t marked;             // entry, -1 none
    uint32_t foreground, background;
};

// colour-index picture
struct DG_Picture {
    uint16_t width, height;
    int32_t size;        // bytes of the pixels
    DG_Palette *palette; // owned
    uint16_t *pixels;    // owned, bottom row first
    uint8_t *mask;       // owned, a byte a pixel: the paint tool's
    int16_t clip[4];     // height - 1, width - 1, 0
};

struct VN_ReindexTable;
DG_Palette *VN_dgPaletteAllocate(int entries, int bits);  // transparent black; null without memory
void VN_dgPaletteCopy(DG_Palette *src, DG_Palette **dst); // disposes what dst holds: start with null
void VN_dgPaletteDispose(DG_Palette **palette);           // slot; null allowed
void VN_changePaletteResolution(DG_Palette *palette, int bits);
int VN_dgPictureDispose(DG_Picture **picture); // slot; with palette and mask
void VN_dgPictureUpdateRefCount(DG_Picture *picture);

// new, with its own copy of the palette: VN_dgPictureDispose
DG_Picture *VN_dgScalePic(DG_Picture *picture, int width, int height);
int VN_palClearRefCount(DG_Palette *palette);
int VN_palComputeRefCount(DG_Palette *palette, DG_Picture *picture); // 0: a pixel lay outside and became 0

// 0: a pixel lay outside and became 0
int VN_colIndexImgRedirectPixels(VN_ReindexTable *table, DG_Palette *palette, DG_Picture *picture);
void VN_reindexTableFree(VN_ReindexTable **table); // slot

// new; format not null; *indexed new or null
VN_PictureRGBA *VN_imageLoad(const char *name, const char *format, int wantIndex, DG_Picture **indexed);
int VN_imageCISave(const char *name, const char *format, DG_Picture *picture);

// "pal", "gif": 1, nothing written
int VN_imageRGBASave(const char *name, const char *format, VN_PictureRGBA *picture);

// the format, null cancelled; *name new; mode 0 palettes, 1 pictures, 2 without DGT
char *VN_getFileNameAndFormat(char **name, int mode, int chapter, int forLoading);
