#pragma once

#include "core/geometry/render_triangle.h"
#include "core/render/ray/triangle_plane.h"
#include "core/render/ray/triangle_ray.h"
#include "core/render/render_flags.h"

// Surfaces that lie in one place, as a label on its box, or a glass and the table below it: rounding would show one here and the
// other there. So whoever looks for the nearest surface asks here which of them lies on top. Rays that go through it meet the next
// one; those that leave a surface to its own side meet none that lies in its place (vn_distance).

// Surfaces in one place are met nearer to each other than this part of their distance. It is far more than rounding, since they are
// seen at any angle, and far from the scene's origin.
constexpr float vn_closeBy = 0x1p-12f;

inline float vn_closeTo(const VN_Vector &origin, float t)
{
    return (fabsf(origin.x) + fabsf(origin.y) + fabsf(origin.z) + t) * vn_closeBy;
}

// Within one surface the nearer triangle is seen, as everywhere. What two instances show of one model are two surfaces.
inline bool vn_areOneSurface(const tn &one, const tn &other)
{
    return one.rank == other.rank && one.elemIndex == other.elemIndex && one.material == other.material;
}

// Whoever is first lies below: the larger model, in one model the earlier triangle
inline bool vn_isFirst(const tn &one, const tn &other)
{
    if (one.rank != other.rank)
        return one.rank < other.rank;
    return one.elemIndex != other.elemIndex ? one.elemIndex < other.elemIndex : &one < &other;
}

// At any time: a wall that fades out doesn't hide its poster
inline bool vn_isClear(const tn &triangle)
{
    return triangle.renderFlags & VN_RENDER_SEE_THROUGH && !(triangle.renderFlags & VN_RENDER_FADES);
}

// The eye doesn't see it from there, as the other side of a card that has one for each
inline bool vn_showsBack(const tn &triangle, const VN_Vector &direction)
{
    return triangle.renderFlags & VN_RENDER_ONE_SIDED &&
           dot(vn_TrianglePlane(triangle).normal, direction) > 0;
}

// What can be seen through lies on top; of others what faces the ray, then the smaller model
inline bool vn_liesOver(const tn &one, const tn &other, const VN_Vector &direction)
{
    if (vn_isClear(one) != vn_isClear(other))
        return vn_isClear(one);
    if (!vn_isClear(one) && vn_showsBack(one, direction) != vn_showsBack(other, direction))
        return vn_showsBack(other, direction);
    return vn_isFirst(other, one);
}

inline vn_Corners vn_cornersOf(const tn &triangle)
{
    const auto &[a, b, c] = triangle.vertex;
    return {{a->camPosition, b->camPosition, c->camPosition}};
}

// Whether two surfaces lie in one place where a ray meets them. Frames find them in either order, and must all say the same: so
// it is always the same one whose plane tells where.
inline bool vn_areInOnePlace(const tn &one, const tn &other, const VN_Vector &origin,
                             const VN_Vector &direction)
{
    if (vn_areOneSurface(one, other))
        return false;
    const bool isFirst = vn_isFirst(one, other);
    const vn_Corners corners = vn_cornersOf(isFirst ? one : other),
                     others = vn_cornersOf(isFirst ? other : one);
    double farthest = 0; // corner
    for (const vn_Corners &each : {corners, others})
        for (const VN_Vector &at : each.at)
            farthest = fmax(farthest, dot(toDouble(at), toDouble(at)));
    const VN_Dvector start = toDouble(origin), way = toDouble(direction);
    return vn_FinePlane(others).holds(start + vn_FinePlane(corners).distance(start, way) * way, farthest);
}
