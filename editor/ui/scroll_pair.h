#pragma once

#include <stdint.h>

#include "core/system/vector.h"

struct VN_Irect;
struct VN_RGB;

// Two scroll bars for a rectangle: a vertical one at its left, a horizontal one at its bottom. Icon windows have them.
// They change the view position of their owner and read all other values from the owner, so that changes take effect at
// once.

struct VN_Box {
    float xmin, ymin, zmin, xmax, ymax, zmax;
};

struct VN_UiScrollPair {
    // These belong to the owner: the rectangle in its window, the size of the visible content, the position of the
    // view's lower left corner, the bounding box of the content, and the step of an arrow. Content is measured in its
    // own units
    VN_Irect *rect;
    VN_Coord *size, *pos;
    VN_Box *box;
    float *step;

    int32_t width, height;
    VN_Irect viewRect; // without the scroll bars
    float visibleW, visibleH;
    float minX, minY, maxX, maxY;                           // of the content and the visible part together
    float rangeX, rangeY;                                   // how far the view can move
    int32_t sliderLenX, sliderLenY, sliderPosX, sliderPosY; // in pixels; length 0: everything is visible
    int32_t travelX, travelY;                               // how far the slider can move
    int32_t dragStart;
    float dragStartPos;
    VN_RGB background, foreground, fill;
    uint32_t pressAction; // the action of the present press; 0: none
};

VN_UiScrollPair *vn_uiscrollPairMake(VN_Irect *rect, VN_Coord *size, VN_Box *box, VN_Coord *pos, float *step,
                                     VN_RGB background, VN_RGB foreground, VN_RGB fill);
void vn_uiscrollPairFree(VN_UiScrollPair *pair); // pair may be null

// Call after each change of the rectangle; returns the remaining area for the view
void vn_uiscrollPairModView(VN_UiScrollPair *pair, VN_Coord *visible, VN_Irect *view);
void vn_uiscrollPairDraw(VN_UiScrollPair *pair); // in the current window

// Handle a press. vn_uiscrollPairIn returns 1 if the point is on a bar. Then call vn_uiscrollPairDo once, and again for
// each position of the pointer until the release
int vn_uiscrollPairIn(VN_UiScrollPair *pair, int x, int y);
void vn_uiscrollPairDo(VN_UiScrollPair *pair, int x, int y);
void vn_uiscrollPairScroll(VN_UiScrollPair *pair, int steps); // for the mouse wheel; steps > 0: up
