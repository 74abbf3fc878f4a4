#pragma once

#include <bit>

#include "core/geometry/render_triangle.h"
#include "core/render/ray/triangle_plane.h"
#include "core/render/ray/triangle_ray.h"
#include "core/render/render_flags.h"

// Decides which of several coinciding surfaces is on top, as a label on its box, or a glass on a table: rounding alone
// would show parts of both. All searches for the nearest surface use these functions. Rays that pass through the upper
// surface hit the next one; rays that leave a surface on its own side hit none that coincides with it (vn_distance).

// Coinciding surfaces are hit at distances that differ by less than this part of the distance. It is far more than
// rounding, since they can be seen at any angle, and far from the scene's origin.
constexpr float vn_closeBy = 0x1p-12f;

inline float vn_coincidenceMargin(const VN_Vector &origin, float t)
{
    return (fabsf(origin.x) + fabsf(origin.y) + fabsf(origin.z) + t) * vn_closeBy;
}

// Whether two triangles belong to the same surface, of which the nearer one is seen. Two instances of one model are
// different surfaces.
inline bool vn_areOneSurface(const tn &one, const tn &other)
{
    return one.rank == other.rank && one.elemIndex == other.elemIndex && one.material == other.material;
}

// Whether `one` lies below: the larger model does, and within a model the earlier triangle
inline bool vn_ranksLower(const tn &one, const tn &other)
{
    if (one.rank != other.rank)
        return one.rank < other.rank;
    return one.elemIndex != other.elemIndex ? one.elemIndex < other.elemIndex : &one < &other;
}

// Whether a triangle is transparent at all times: a wall that fades out must not hide its poster
inline bool vn_isClear(const tn &triangle)
{
    return triangle.renderFlags & VN_RENDER_SEE_THROUGH && !(triangle.renderFlags & VN_RENDER_FADES);
}

// Whether the triangle is one-sided and turned away, like one side of a card that has a surface for each side
inline bool vn_showsBack(const tn &triangle, const VN_Vector &direction)
{
    return triangle.renderFlags & VN_RENDER_ONE_SIDED &&
           dot(vn_TrianglePlane(triangle).normal, direction) > 0;
}

// Whether `one` lies on top: transparent surfaces do, then those that face the ray, then those of the smaller model
inline bool vn_liesOver(const tn &one, const tn &other, const VN_Vector &direction)
{
    if (vn_isClear(one) != vn_isClear(other))
        return vn_isClear(one);
    if (!vn_isClear(one) && vn_showsBack(one, direction) != vn_showsBack(other, direction))
        return vn_showsBack(other, direction);
    return vn_ranksLower(other, one);
}

inline vn_Corners vn_cornersOf(const tn &triangle)
{
    const auto &[a, b, c] = triangle.vertex;
    return {{a->camPosition, b->camPosition, c->camPosition}};
}

// Whether a triangle with these corners touches a `smooth` one of the same model. Most obstacles don't, which a
// comparison of x as an integer shows fastest
VN_LANES_INLINE bool vn_areAdjacent(const vn_Corners &corners, const tn &triangle, const tn *smooth)
{
    if (!smooth || !(smooth->renderFlags & VN_RENDER_SMOOTH))
        return false;
    for (const VN_RVertex *vertex : smooth->vertex) {
        const VN_Vector &smoothCorner = vertex->camPosition;
        for (const VN_Vector &corner : corners.positions)
            if (std::bit_cast<int32_t>(corner.x) == std::bit_cast<int32_t>(smoothCorner.x) &&
                corner.y == smoothCorner.y && corner.z == smoothCorner.z)
                return triangle.rank == smooth->rank && triangle.elemIndex == smooth->elemIndex;
    }
    return false;
}

inline bool vn_areAdjacent(const tn &triangle, const tn *smooth)
{
    return vn_areAdjacent(vn_cornersOf(triangle), triangle, smooth);
}

// Whether two surfaces coincide where a ray hits them. The order in which they are found varies between frames, but the
// result mustn't: so the point is always computed on the plane of the same one.
inline bool vn_coincide(const tn &one, const tn &other, const VN_Vector &origin, const VN_Vector &direction)
{
    if (vn_areOneSurface(one, other))
        return false;
    const bool isFirst = vn_ranksLower(one, other);
    const vn_Corners corners = vn_cornersOf(isFirst ? one : other),
                     otherCorners = vn_cornersOf(isFirst ? other : one);
    double farthest = 0; // square distance of the farthest corner
    for (const vn_Corners &triangleCorners : {corners, otherCorners})
        for (const VN_Vector &corner : triangleCorners.positions)
            farthest = fmax(farthest, dot(toDouble(corner), toDouble(corner)));
    const VN_Dvector start = toDouble(origin), fineDirection = toDouble(direction);
    return vn_FinePlane(otherCorners)
        .holds(start + vn_FinePlane(corners).distance(start, fineDirection) * fineDirection, farthest);
}
