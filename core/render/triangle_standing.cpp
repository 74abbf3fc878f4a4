#include "core/render/triangle_standing.h"

#include <math.h>
#include <stddef.h>
#include <string.h>

#include "core/geometry/render_triangle.h"
#include "core/matter/render/framestate.h"
#include "core/matter/render/rencontrol.h"
#include "core/render/ray/triangle_plane.h"
#include "core/system/lane_vectors.h"

static const VN_RVertex nowhere = [] { // stands for missing vertices
    VN_RVertex vertex = {};
    vertex.camPosition = {INFINITY, INFINITY, INFINITY};
    return vertex;
}();

// Reads one corner of each triangle: its position in camera space and on the picture. These fields are adjacent in
// memory, and are read at once
VN_LANES_INLINE void gather(const tn *const (&triangles)[8], int corner, VN_Vectors &positions,
                            VN_Floats &column, VN_Floats &row)
{
    constexpr size_t from = offsetof(VN_RVertex, camPosition), to = offsetof(VN_RVertex, screen);
    static_assert(to == from + sizeof(VN_Vector) && from + sizeof(VN_Floats) <= sizeof(VN_RVertex));

    VN_Floats lanes[8];
#pragma GCC unroll 8 // else they are stored in memory
    for (int i = 0; i < 8; ++i) {
        const VN_RVertex *vertex = triangles[i]->vertex[corner];
        memcpy(&lanes[i], reinterpret_cast<const char *>(vertex ? vertex : &nowhere) + from, sizeof lanes[i]);
    }
    vn_transposeLanes(lanes);
    positions = {lanes[0], lanes[1], lanes[2]};
    column = lanes[3];
    row = lanes[4];
}

VN_LANES_INLINE void findRange(const VN_Floats (&values)[3], VN_Floats &least, VN_Floats &most)
{
    least = vn_smaller(vn_smaller(values[0], values[1]), values[2]);
    most = vn_larger(vn_larger(values[0], values[1]), values[2]);
}

VN_LANES_INLINE VN_Ints isPlaced(const VN_Vectors &p)
{
    constexpr float farthest = 1e18f;
    return (vn_absolute(p.x) < farthest) & (vn_absolute(p.y) < farthest) & (vn_absolute(p.z) < farthest);
}

VN_EIGHT_LANES void vn_triangleStandings(const tn *triangles, int count, int32_t (&standings)[8])
{
    const tn *eight[8]; // unused lanes repeat the first one
    for (int i = 0; i < 8; ++i)
        eight[i] = triangles + (i < count ? i : 0);
    VN_Vectors p[3];
    VN_Floats columns[3], rows[3];
#pragma GCC unroll 3
    for (int i = 0; i < 3; ++i)
        gather(eight, i, p[i], columns[i], rows[i]);
    const VN_Ints isSomewhere = isPlaced(p[0]) & isPlaced(p[1]) & isPlaced(p[2]);

    const VN_FrameState &frame = VN_database;
    VN_Floats farthest, nearest, left, right, low, high;
    findRange({p[0].z, p[1].z, p[2].z}, farthest, nearest);
    findRange(columns, left, right);
    findRange(rows, low, high);
    const VN_Ints isBeyond = (nearest < frame.farZ) | (farthest > frame.nearZ);
    const VN_Ints isAcross = ~isBeyond & (((farthest < frame.nearZ) & (frame.nearZ < nearest)) |
                                          ((farthest < frame.farZ) & (frame.farZ < nearest)));
    // Vertices in front of the near plane have no position on the picture yet.
    const float edge = VN_ren.antalias ? 1 : 0; // adaptive samples also lie on the far corners of pixels
    const VN_Ints isBeside = (left > frame.winXMax + edge) | (right < frame.winXMin) |
                             (low > frame.winYMax + edge) | (high < frame.winYMin);

    // Compares the triangle's area with its sides, so that small triangles don't count as degenerate.
    const vn_PlaneOf<VN_Vectors> plane(p);
    const VN_Floats sum =
        vn_absolute(plane.normal.x) + vn_absolute(plane.normal.y) + vn_absolute(plane.normal.z);
    const VN_Vectors a = p[1] - p[0], b = p[2] - p[0], c = p[2] - p[1];
    const VN_Floats longest = vn_larger(vn_larger(dot(a, a), dot(b, b)), dot(c, c));
    const VN_Floats one = VN_Floats{} + 1.0f;
    const VN_Ints hasSides = (sum >= 1e-6f * vn_smaller(longest, one)) & (sum > 1e-30f) & (sum < INFINITY);
    const VN_Ints isEdgeOn = vn_absolute(plane.d) < 1e-6f * vn_smaller(sum, one);

    const auto marked = [](const VN_Ints &which, int32_t standing) { return which & standing; };
    const VN_Ints bits = marked(~isSomewhere, VN_STANDS_NOWHERE) |
                         marked(isBeyond | (~isAcross & isBeside), VN_STANDS_OUTSIDE) |
                         marked(isAcross, VN_STANDS_ACROSS) | marked(~hasSides, VN_STANDS_FLAT) |
                         marked(plane.d >= 0.0f, VN_STANDS_AWAY) | marked(isEdgeOn, VN_STANDS_EDGE_ON);
    memcpy(standings, &bits, sizeof standings);
}
