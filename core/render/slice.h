#pragma once

#include <stdint.h>

struct tn;

// A triangle on the scanlines that it covers. vn_areaSort and vn_pointSort file them in VN_database.bins, each in the
// bin of its highest scanline; the samplers only read them.
struct slice {
    float key; // the samplers' own: 1 / distance
    float left, leftStep, right,
        rightStep; // columns on the highest scanline, and per scanline DOWN; right is x + 1
    int32_t last;  // lowest scanline, included
    tn *triangle;
    slice *next;                  // same bin
    slice *nextPixel, *nextDepth; // lists of VN_Sample
};
