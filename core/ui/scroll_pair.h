#pragma once

#include <stdint.h>

#include "core/system/vector.h"

struct VN_Box;
struct VN_Irect;
struct VN_RGB;
struct VN_UiScrollPair;

// The two scroll bars of a window of icons.

struct VN_Box {
    float xmin, ymin, zmin, xmax, ymax, zmax;
};

// owned by an icon environment
struct VN_UiScrollPair {
    VN_Irect *rect;
    VN_Coord *size, *pos;
    VN_Box *box;
    float *step; // point into the owner
    int32_t width, height;
    VN_Irect viewRect;
    float visibleW, visibleH, minX, minY, maxX, maxY, rangeX, rangeY;
    int32_t sliderLenX, sliderLenY, sliderPosX, sliderPosY, travelX, travelY, dragStart;
    float dragStartPos;
    VN_RGB background, foreground, fill;
    uint32_t armed;
};
