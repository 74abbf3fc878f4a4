#pragma once

#include <math.h>

#include "core/system/lane_vectors.h"
#include "core/system/vector_operators.h"

// A ray as triangles see it: the world is sheared so that the ray runs along an axis. On which side of an edge it passes
// then depends on the edge alone, and is the same for both triangles that share it: no ray slips through between them
// (watertight intersection, after Woop, Benthin and Wald, 2013).

// The ray runs along the axis that it comes closest to; the two across it follow in turn
struct vn_RayAxes {
    int along, across, up; // 0 x, 1 y, 2 z

    explicit vn_RayAxes(const VN_Vector &direction)
    {
        const float x = fabsf(direction.x), y = fabsf(direction.y), z = fabsf(direction.z);
        along = x >= y && x >= z ? 0 : y >= z ? 1 : 2;
        across = along == 2 ? 0 : along + 1;
        up = across == 2 ? 0 : across + 1;
    }
};

// One ray (VN_Vector), or eight with the same axes in lanes (VN_Vectors)
template <class Vector>
struct vn_ShearedRayOf {
    using Number = VN_NumberOf<Vector>;

    Number across, up, along; // where it begins
    Number scale, shearAcross, shearUp;

    vn_ShearedRayOf() = default;
    VN_LANES_INLINE vn_ShearedRayOf(const Number (&from)[3], const Number (&towards)[3],
                                    const vn_RayAxes &axes)
        : across(from[axes.across]), up(from[axes.up]), along(from[axes.along]),
          scale(1 / towards[axes.along]), shearAcross(towards[axes.across] * scale),
          shearUp(towards[axes.up] * scale)
    {
    }

    // A triangle's corners by the ray's axes. The weights of the corners all have one sign where the triangle is hit. What is
    // as good as a line has no distance: t is no number then. One ray may meet eight triangles in lanes, or eight rays one
    template <class Corner, class Result, class Mask>
    VN_LANES_INLINE void meet(const Corner (&cornersAcross)[3], const Corner (&cornersUp)[3],
                              const Corner (&cornersAlong)[3], Result &t, Result (&weights)[3],
                              Mask &inside) const
    {
        Result x[3], y[3], z[3];
#pragma GCC unroll 3 // else they lie in memory
        for (int k = 0; k < 3; ++k) {
            z[k] = cornersAlong[k] - along;
            x[k] = cornersAcross[k] - across - shearAcross * z[k];
            y[k] = cornersUp[k] - up - shearUp * z[k];
        }

        // Products are rounded one by one, which never turns their order around: a side may be taken for the edge itself,
        // but not for the other side.
        weights[0] = x[1] * y[2] - y[1] * x[2];
        weights[1] = x[2] * y[0] - y[2] * x[0];
        weights[2] = x[0] * y[1] - y[0] * x[1];
        inside = ((weights[0] >= 0.0f) & (weights[1] >= 0.0f) & (weights[2] >= 0.0f)) |
                 ((weights[0] <= 0.0f) & (weights[1] <= 0.0f) & (weights[2] <= 0.0f));
        t = (weights[0] * z[0] + weights[1] * z[1] + weights[2] * z[2]) * scale /
            (weights[0] + weights[1] + weights[2]);
    }
};

struct vn_Corners {
    VN_Vector at[3];
};

// Whether all three lie on one side of a place, by more than that
inline bool vn_areBeside(float place, float a, float b, float c, float reach)
{
    return (a > place + reach && b > place + reach && c > place + reach) ||
           (a < place - reach && b < place - reach && c < place - reach);
}

// Whether a ray begins on a triangle that it seems to meet: the distance of a long, thin one that it runs along is mostly
// rounding. On it is what lies nearer than tmin, or as near as the digits of the ray's origin tell.
inline bool vn_beginsOn(const vn_Corners &corners, const VN_Vector &origin, const VN_Vector &direction,
                        float tmin)
{
    const auto &[a, b, c] = corners.at;
    const float reach = tmin + (fabsf(origin.x) + fabsf(origin.y) + fabsf(origin.z)) * 0x1p-18f;
    if (vn_areBeside(origin.x, a.x, b.x, c.x, reach) || vn_areBeside(origin.y, a.y, b.y, c.y, reach) ||
        vn_areBeside(origin.z, a.z, b.z, c.z, reach))
        return false; // as most are

    const VN_Dvector corner = toDouble(a), first = toDouble(b) - corner, second = toDouble(c) - corner,
                     normal = cross(first, second);
    const VN_Dvector start = toDouble(origin);
    const double height = fabs(dot(normal, start - corner)), digits = dot(normal, normal) * dot(start, start);
    return height < tmin * fabs(dot(normal, toDouble(direction))) || height * height <= digits * 0x1p-43;
}

// One ray with its axes; corners[i]: coordinate i of each
class vn_TriangleRay
{
  public:
    vn_TriangleRay(const VN_Vector &from, const VN_Vector &towards)
        : axes(towards), ray({from.x, from.y, from.z}, {towards.x, towards.y, towards.z}, axes)
    {
    }

    template <class Corner, class Mask>
    VN_LANES_INLINE void meet(const Corner (&corners)[3][3], Corner &t, Corner (&weights)[3],
                              Mask &inside) const
    {
        ray.meet(corners[axes.across], corners[axes.up], corners[axes.along], t, weights, inside);
    }

  private:
    vn_RayAxes axes;
    vn_ShearedRayOf<VN_Vector> ray;
};
