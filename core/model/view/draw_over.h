#pragma once

#include <stdint.h>

#include "core/picture/picture.h"

struct VN_PictureRGBA;
struct VN_PictureSlot;

// Rotoscopy: a sequence of pictures behind the drawing of a view, so that the scene can be matched to them.

struct VN_PictureBuf {
    int32_t count; // at least 1
    int32_t current;
    VN_PictureSlot *slots; // owned
};

// Settings of the pictures behind a view
struct VN_RotoSettings {
    char *dovName;                      // path without ".pic" and number, owned (DO_DRAW_OVER)
    int32_t dovSequence;                // 1 numbered sequence
    int32_t dovFirst, dovLast, dovStep; // = 1, 100, 1; picture numbers; step at least 1
    int32_t dovShown;               // = -1: none; number of the visible picture. Lower it to load it again
    int32_t dovStart;               // = 1; scene frame of the first picture
    int32_t dovOffsetX, dovOffsetY; // lower left corner in the view's window
    float dovScale;                 // = 1; 1 / n
    float dovPanX, dovPanY;         // picture pixels
    int32_t dovFit;                 // 0 fits the view, 1 larger, 2 larger than the view area
    VN_PictureBuf dovFull;          // 5 slots
    VN_PictureBuf dovReduced;       // 10 slots
    int32_t dovRatio;               // = 1; correct by the pixel ratio; item 24 of dialog 1900
};

struct VN_PictureSlot {
    int32_t number;         // = -1: empty
    VN_PictureRGBA picture; // owns its pixels
};
