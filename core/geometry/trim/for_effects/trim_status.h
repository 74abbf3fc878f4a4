#pragma once

#include <stdint.h>

#include "core/geometry/trim/trim_line.h"
#include "core/system/vector.h"

struct VN_NurbsSrf;

// No program here runs what lies in this folder: it is for effects that trim surfaces by points of their own. The
// trims of scenes are made by core/geometry/trim/trim.h, and become triangles by tessellation.h there.
//
// Lines that trim a surface together, drawn point by point in its (u, v) plane:
//
//     VN_TrimStatus *status = vn_trimStatAllocate();
//     status->srf = srf;
//     status->numLines = 2;
//     vn_trimLineAllocate(status);
//     vn_trmDataIns(status->lines[0], u, v); // and so on, or vn_addImageData
//     vn_detectEdgeCross(status);
//     vn_trimStatDispose(status);
constexpr int vn_mostTrimLines = 50;

struct VN_TrimStatus {
    // Of the rays whose images the points are: for whoever casts them
    int16_t ptSource;        // = 1; how their sources are chosen
    float x, y, z;           // a source
    float dx, dy, dz;        // = 1; direction
    int32_t nbSmp;           // samples
    int32_t step;            // = 10
    VN_DblPnt *sourcePoints; // owned, made with VN_malloc

    int16_t dir;                          // 0: what the lines surround is cut out; else it is all that stays
    int32_t numLines;                     // = 1; at most vn_mostTrimLines
    VN_trimLine **lines;                  // owned, with room for the most; null until vn_trimLineAllocate
    int32_t imageCount[vn_mostTrimLines]; // points that vn_addImageData gave to each
    VN_NurbsSrf *srf;                     // the caller's
};

// What vn_trimStatAllocate begins with. Written by the next two only
extern VN_TrimStatus vn_trimStatusDefaults;
void VN_initTrimStatus();                              // as in a new process
void vn_updateTrimStatus(const VN_TrimStatus *status); // its rays, direction and number of lines

VN_TrimStatus *vn_trimStatAllocate(); // null without memory
void vn_trimStatDispose(VN_TrimStatus *status);

// numLines empty lines in place of the former ones. Without memory there are fewer, and numLines says so
void vn_trimLineAllocate(VN_TrimStatus *status);

// ---- Lines and points that are taken out. The others keep their order

void vn_countNumLines(VN_TrimStatus *status);    // lines without points
void vn_removeShortLines(VN_TrimStatus *status); // those that surround nothing: fewer than 3 points

// The point behind `before`; null: the first one. Where `last` was that point, it goes back to the one before
void vn_trmDataRem(VN_TrimStatus *status, int index, VN_trimData *before);

// ---- Trimming

// Trims the surface. A line is closed where it ends, and runs either way. Where it left the surface and came back, which the
// mark VN_TRIM_COMES_IN behind the gap tells, it is closed along the border; it may cross a seam, the short way from point to point.
// One that goes round a tube surrounds what is on its left, and lines that cross each other surround what they have in
// common if that stays, else all. 0 = done, 1 = refused with a message: the surface is as it was.
// The lines become the loops that were cut
int vn_detectEdgeCross(VN_TrimStatus *status);

// The same with lines that are closed and don't leave the surface; they stay
int vn_intersectTrimLines(VN_TrimStatus *status);

// ---- Told on the error stream, to find faults

void vn_printTrimLine(const VN_trimLine *line, int index);
void vn_printTrimStatus(const VN_TrimStatus *status);    // its rays
void vn_nurbsPrintTrimLine(const VN_TrimStatus *status); // all of its lines
