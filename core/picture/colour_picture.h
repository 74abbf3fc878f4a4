#pragma once

#include <stdint.h>

// Pictures in indexed colours: each pixel is the number of a palette entry. Users edit another form of palette:
// palette.h

struct DG_Color {
    uint8_t red, green, blue, alpha; // 0 to the palette's maxValue
    uint32_t packed;                 // 8 bits per channel, red lowest
    uint16_t userData;               // free for tools
    uint8_t status;                  // 1 locked, 2 first group of a swap, 4 in the range of a drag
    int16_t selected;                // selected in the palette editor
    uint32_t useCount;               // number of pixels that use it
};

struct DG_Palette {
    uint32_t nbEntries;
    uint16_t bits;              // per channel, 1 to 8
    uint8_t maxValue;           // (1 << bits) - 1
    uint32_t size;              // nbEntries x 20, the bytes that an undo step counts
    DG_Color *entries;          // owned
    uint8_t *toByte, *fromByte; // owned; convert a channel value to 8 bits and back
    int32_t marked;             // number of an entry, -1: none
    uint32_t foreground, background;
};

// A picture in indexed colours
struct DG_Picture {
    uint16_t width, height;
    int32_t size;        // of `pixels`, in bytes
    DG_Palette *palette; // owned
    uint16_t *pixels;    // owned, bottom row first
    uint8_t *mask;       // owned, one byte per pixel; for the paint tool
    int16_t clip[4];     // height - 1, width - 1, 0
};
