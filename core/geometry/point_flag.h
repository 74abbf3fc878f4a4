#pragma once

#include <stdint.h>

// Flags of the points of splines, patches and lattices. Meshes have VN_VertexFlag, NURBS have VN_NurbsPointFlag
enum VN_PointFlag : uint32_t {
    VN_POINT_TAGGED = 0x1,
    VN_POINT_ZIPPED = 0x2,      // only patches: the point belongs to a zipped border
    VN_POINT_SET = 0x2,         // only lattices: the point was moved, or set by a client
    VN_POINT_MODIFIED = 0x20,   // only splines: drawn highlighted
    VN_POINT_ENVELOPE = 0x0F00, // the colour of the point's joint, 0 to 7
    VN_POINT_MOVED = 0x8000,

    // Keys of symmetric splines that follow a tagged key as its mirror image across plane 0, 1 or 2
    VN_POINT_MIRRORS_0 = 0x100,
    VN_POINT_MIRRORS_1 = 0x200,
    VN_POINT_MIRRORS_2 = 0x400,
    VN_POINT_MIRRORS_ODD = 0x800, // the key lies in an odd half cycle
    VN_POINT_MIRRORS = 0xF00
};
