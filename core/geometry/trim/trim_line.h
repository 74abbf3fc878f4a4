#pragma once

#include <stdint.h>

struct VN_Dpoint2D;
struct VN_trimData;
struct VN_trimLine;

// A polyline in (u, v) on a surface
struct VN_trimLine {
    int32_t numPts;
    int32_t dir;                   // -1: counter-clockwise, a boundary; 1: a hole; 0: not set
    VN_trimData *first;            // owned linked list; the last point repeats the first
    VN_trimData *last;             // new points are inserted after this one; it may be any point of the list
    double uMin, vMax, uMax, vMin; // the order is unusual, so set these by name
};

// Flags of points where a line crosses the border of its surface or runs along it
enum VN_TrimMark : int32_t {
    VN_TRIM_COMES_IN = 0x100, // the first point after a crossing
    VN_TRIM_GOES_OUT = 0x200, // the last point before a crossing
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

VN_trimData *vn_trimDataAllocate(); // a point that belongs to no line yet; null: no memory
void vn_trmDataIns(VN_trimLine *line, double u, double v); // inserts a point after `last`; it becomes `last`
void VN_trmCvrRve(VN_trimLine *line);                      // reverses the line; the bounding box stays
