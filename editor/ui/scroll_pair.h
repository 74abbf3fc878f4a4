#pragma once

#include <stdint.h>

#include "core/system/vector.h"

struct VN_Irect;
struct VN_RGB;

// A vertical scroll bar at the left and a horizontal one at the bottom of a rectangle, as windows of icons have them.
// They scroll their owner's view position and read all else from the owner too, so that its changes count at once.

struct VN_Box {
    float xmin, ymin, zmin, xmax, ymax, zmax;
};

struct VN_UiScrollPair {
    // the owner's: the rectangle in its window, what the whole of it shows, the lower left corner of the view, the box
    // of all that there is, and how far an arrow goes. Content counts in units of its own
    VN_Irect *rect;
    VN_Coord *size, *pos;
    VN_Box *box;
    float *step;

    int32_t width, height;
    VN_Irect viewRect; // without the bars
    float visibleW, visibleH;
    float minX, minY, maxX, maxY; // that there is or is seen
    float rangeX, rangeY;         // how far the view can move
    int32_t sliderLenX, sliderLenY, sliderPosX, sliderPosY; // pixels; length 0: all is seen
    int32_t travelX, travelY;                               // of the slider
    int32_t dragStart;
    float dragStartPos;
    VN_RGB background, foreground, fill;
    uint32_t armed; // what the press does; 0 nothing
};

VN_UiScrollPair *vn_uiscrollPairMake(VN_Irect *rect, VN_Coord *size, VN_Box *box, VN_Coord *pos, float *step,
                                     VN_RGB background, VN_RGB foreground, VN_RGB fill);
void vn_uiscrollPairFree(VN_UiScrollPair *pair); // null is fine

// after each change of the rectangle; out: what is left for the view
void vn_uiscrollPairModView(VN_UiScrollPair *pair, VN_Coord *visible, VN_Irect *view);
void vn_uiscrollPairDraw(VN_UiScrollPair *pair); // in the current window

// A press at a point of the window: 1 on a bar. Then Do once, and again for each position of the pointer until release
int vn_uiscrollPairIn(VN_UiScrollPair *pair, int x, int y);
void vn_uiscrollPairDo(VN_UiScrollPair *pair, int x, int y);
void vn_uiscrollPairTurn(VN_UiScrollPair *pair, int steps); // by the mouse wheel: up, or with steps below 0 down
