#pragma once

#include <stdint.h>

#include "core/geometry/trim/trim_line.h"
#include "core/system/vector.h"

struct VN_NurbsSrf;

// Nothing in the renderer or the editor calls the functions of this folder: they are for effects that trim surfaces by
// points of their own. The trims of scenes are made by core/geometry/trim/trim.h, and triangulated by tessellation.h
// there.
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
    // The rays whose images on the surface are the points; used by the effect that casts them
    int16_t ptSource;        // = 1; how the source points are chosen
    float x, y, z;           // a source point
    float dx, dy, dz;        // = 1; direction
    int32_t nbSmp;           // number of samples
    int32_t step;            // = 10
    VN_DblPnt *sourcePoints; // owned, made with VN_malloc

    int16_t dir;                          // 0: the region inside the lines is cut out; else only it stays
    int32_t numLines;                     // = 1; at most vn_mostTrimLines
    VN_trimLine **lines;                  // owned, room for vn_mostTrimLines; null before vn_trimLineAllocate
    int32_t imageCount[vn_mostTrimLines]; // by line: number of points added by vn_addImageData
    VN_NurbsSrf *srf;                     // not owned
};

// The initial values for vn_trimStatAllocate. Only the next two functions change them.
extern VN_TrimStatus vn_trimStatusDefaults;
void VN_initTrimStatus();                              // restores the values of a new process
void vn_updateTrimStatus(const VN_TrimStatus *status); // makes its rays, `dir` and numLines the defaults

VN_TrimStatus *vn_trimStatAllocate(); // null: no memory
void vn_trimStatDispose(VN_TrimStatus *status);

// Replaces the lines by numLines empty ones. If memory is short, numLines is set to the number that could be made.
void vn_trimLineAllocate(VN_TrimStatus *status);

// ---- Remove lines and points; the rest keep their order

void vn_countNumLines(VN_TrimStatus *status);    // removes lines without points
void vn_removeShortLines(VN_TrimStatus *status); // removes lines with fewer than 3 points

// Removes the point after `before`, or the first one if `before` is null. If it was `last`, the point before becomes
// `last`.
void vn_trmDataRem(VN_TrimStatus *status, int index, VN_trimData *before);

// ---- Trimming

// Trims the surface. Each line is closed at its end and may run in either direction. Where a line left the surface and
// came back (the point after the gap is marked VN_TRIM_COMES_IN), it is closed along the border. A line may cross a
// seam; the shorter way between two points counts. A line around a tube encloses the region on its left. Lines that
// cross each other enclose their intersection if the enclosed region stays, else their union. Returns 0: done; 1:
// refused with a message, and the surface is unchanged. The lines are replaced by the loops that were cut.
int vn_detectEdgeCross(VN_TrimStatus *status);

// Does the same with lines that are closed and don't leave the surface. The lines are unchanged.
int vn_intersectTrimLines(VN_TrimStatus *status);

// ---- Print to the error stream, for debugging

void vn_printTrimLine(const VN_trimLine *line, int index);
void vn_printTrimStatus(const VN_TrimStatus *status);    // the rays
void vn_nurbsPrintTrimLine(const VN_TrimStatus *status); // all lines
