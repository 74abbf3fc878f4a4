#pragma once

#include <stdint.h>

struct VN_Dpoint2D;
struct VN_trimData;
struct VN_trimLine;

// its (u, v) polyline
struct VN_trimLine {
    int32_t numPts;
    int32_t dir;                   // -1 counter-clockwise (boundary), 1 hole, 0 not set
    VN_trimData *first;            // owned chain, the last point repeats the first
    VN_trimData *last;             // insertion cursor: any point of the chain
    double uMin, vMax, uMax, vMin; // list another order: use the names
};

// Where a line crosses the border of its surface, or runs along it
enum VN_TrimMark : int32_t {
    VN_TRIM_COMES_IN = 0x100, // the first point behind a crossing
    VN_TRIM_GOES_OUT = 0x200, // the last one before it
    VN_TRIM_BORDER_START = 0x10000,
    VN_TRIM_BORDER_END = 0x20000
};

struct VN_trimData {
    double u, v;
    int32_t flags; // VN_TrimMark
    VN_trimData *next;
};

struct VN_Dpoint2D {
    double u, v;
};

VN_trimData *vn_trimDataAllocate();                        // a point of no line yet; null without memory
void vn_trmDataIns(VN_trimLine *line, double u, double v); // new point behind `last`, which moves on to it
void VN_trmCvrRve(VN_trimLine *line);                      // reverses it; the box stays
