#pragma once

#include <stdint.h>

// The marks on the points of splines, surfaces and lattices. Others have their own: VN_VertexFlag, VN_NurbsPointFlag
enum VN_PointFlag : uint32_t {
    VN_POINT_TAGGED = 0x1,
    VN_POINT_ZIPPED = 0x2,      // of surfaces
    VN_POINT_SET = 0x2,         // of lattices: moved, or set by a client
    VN_POINT_MODIFIED = 0x20,   // of splines, drawn highlighted
    VN_POINT_ENVELOPE = 0x0F00, // the colour of its joint, 0 to 7
    VN_POINT_MOVED = 0x8000,

    // Keys of symmetric splines that mirror a tagged one across plane 0, 1 or 2
    VN_POINT_MIRRORS_0 = 0x100,
    VN_POINT_MIRRORS_1 = 0x200,
    VN_POINT_MIRRORS_2 = 0x400,
    VN_POINT_MIRRORS_ODD = 0x800, // in an odd half cycle
    VN_POINT_MIRRORS = 0xF00
};
