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
    char *dovName;                      // path without ".pic" and number, owned
    int32_t dovSequence;                // 1: a numbered sequence
    int32_t dovFirst, dovLast, dovStep; // = 1, 100, 1; picture numbers; step at least 1
    // = -1 (none); number of the visible picture. Change it to have the picture drawn again
    int32_t dovShown;
    int32_t dovStart;               // = 1; scene frame of the first picture
    int32_t dovOffsetX, dovOffsetY; // lower left corner in the view's window
    float dovScale;                 // = 1; 1 / n, with a whole n, for pictures larger than the view
    float dovPanX, dovPanY;         // picture pixels
    int32_t dovFit;                 // VN_PictureFit
    VN_PictureBuf dovFull;          // 5 slots
    VN_PictureBuf dovReduced;       // 10 slots
    int32_t dovRatio;               // = 1: corrects pictures by their pixel ratio
};

// The size of a picture behind the scene, compared with the view
enum VN_PictureFit : int { VN_PICTURE_FITS, VN_PICTURE_EXCEEDS_VIEW, VN_PICTURE_EXCEEDS_ALL_VIEWS };

struct VN_PictureSlot {
    int32_t number;         // = -1: empty
    VN_PictureRGBA picture; // owns its pixels
};
