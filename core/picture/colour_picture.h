#pragma once

#include <stdint.h>

// Colour-index pictures: each pixel is a number into a palette. The palettes that users edit have another form: palette.h

struct DG_Color {
    uint8_t red, green, blue, alpha; // 0 to the palette's maxValue
    uint32_t packed;                 // in 8 bits, red lowest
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
    uint8_t *toByte, *fromByte; // owned; each value of a channel in 8 bits, and back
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
