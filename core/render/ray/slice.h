#pragma once

#include <stdint.h>

struct tn;

// A triangle on the scanlines that it covers. vn_areaSort and vn_pointSort file them in VN_database.bins, each in the
// bin of its highest scanline; the samplers only read them.
struct slice {
    float key;                 // the samplers' own: 1 / distance
    float left, right;         // columns on the highest scanline; right is x + 1
    float leftStep, rightStep; // per scanline DOWN; with adaptive sampling the lowest and highest row instead
    int32_t last;              // lowest scanline, included
    tn *triangle;
    slice *next;                  // same bin
    slice *nextPixel, *nextDepth; // lists of VN_Sample
};
