#pragma once

#include <stdint.h>

#include "core/geometry/trim/trim_line.h"

struct VN_NurbsSrf;

// Lines that trim a surface together, drawn point by point in its (u, v) plane:
//
//     VN_TrimStatus *status = vn_trimStatAllocate();
//     status->srf = srf;
//     status->numLines = 2;
//     vn_trimLineAllocate(status);
//     vn_trmDataIns(status->lines[0], u, v); // and so on
//     vn_detectEdgeCross(status);
//     vn_trimStatDispose(status);
constexpr int vn_mostTrimLines = 50;

struct VN_TrimStatus {
    int16_t dir;         // 0: what the lines surround is cut out; else it is all that stays
    int32_t numLines;    // = 1; at most vn_mostTrimLines
    VN_trimLine **lines; // owned, with room for the most; null until vn_trimLineAllocate
    VN_NurbsSrf *srf;    // the caller's
};

VN_TrimStatus *vn_trimStatAllocate(); // null without memory
void vn_trimStatDispose(VN_TrimStatus *status);

// numLines empty lines in place of the former ones. Without memory there are fewer, and numLines says so
void vn_trimLineAllocate(VN_TrimStatus *status);

// Trims the surface. A line is closed where it ends, and runs either way; it may cross a seam, the short way from point to
// point. One that goes round a tube surrounds what is on its left, and lines that cross each other surround what they
// have in common if that stays, else all. 0 = done, 1 = refused with a message: the surface is as it was. The lines stay
int vn_detectEdgeCross(VN_TrimStatus *status);
