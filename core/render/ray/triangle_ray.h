#pragma once

#include <math.h>

#include "core/matter/render/framestate.h"
#include "core/system/lane_vectors.h"
#include "core/system/vector_operators.h"

// A ray prepared for tests against triangles: space is sheared so that the ray runs along an axis. The side on which it
// passes an edge then depends only on the edge, and is the same for both triangles that share it, so that no ray passes
// between them (watertight intersection, after Woop, Benthin and Wald, 2013).

// `along` is the axis closest to the ray's direction; the other two follow in cyclic order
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

// For one ray (VN_Vector), or for eight with the same axes in lanes (VN_Vectors)
template <class Vector>
struct vn_ShearedRayOf {
    using Number = VN_NumberOf<Vector>;

    Number across, up, along; // the origin
    Number shearAcross, shearUp;

    vn_ShearedRayOf() = default;
    VN_LANES_INLINE vn_ShearedRayOf(const Number (&from)[3], const Number (&towards)[3],
                                    const vn_RayAxes &axes)
        : across(from[axes.across]), up(from[axes.up]), along(from[axes.along]),
          shearAcross(towards[axes.across] * (1 / towards[axes.along])),
          shearUp(towards[axes.up] * (1 / towards[axes.along]))
    {
    }

    // Tests a triangle, whose corners are given along the ray's axes. All weights have the same sign if the ray's line
    // hits it; triangles that are almost lines are missed. One ray can test eight triangles in lanes, or eight rays one
    // triangle
    template <class Corner, class Result, class Mask>
    VN_LANES_INLINE void intersect(const Corner (&cornersAcross)[3], const Corner (&cornersUp)[3],
                                   const Corner (&cornersAlong)[3], Result (&weights)[3], Mask &inside) const
    {
        Result x[3], y[3];
#pragma GCC unroll 3 // else they are stored in memory
        for (int k = 0; k < 3; ++k) {
            const Result z = cornersAlong[k] - along;
            x[k] = cornersAcross[k] - across - shearAcross * z;
            y[k] = cornersUp[k] - up - shearUp * z;
        }

        // Each product is rounded separately, which never reverses their order: a point beside an edge may count as on
        // the edge, but never as on the other side.
        weights[0] = x[1] * y[2] - y[1] * x[2];
        weights[1] = x[2] * y[0] - y[2] * x[0];
        weights[2] = x[0] * y[1] - y[0] * x[1];
        inside = (((weights[0] >= 0.0f) & (weights[1] >= 0.0f) & (weights[2] >= 0.0f)) |
                  ((weights[0] <= 0.0f) & (weights[1] <= 0.0f) & (weights[2] <= 0.0f))) &
                 (weights[0] + weights[1] + weights[2] != 0.0f);
    }
};

struct vn_Corners {
    VN_Vector positions[3];
};

// A triangle's plane in double precision. A long, thin triangle may be hit far from its corners, where the distance
// would be mostly rounding errors in single precision.
class vn_FinePlane
{
  public:
    VN_LANES_INLINE explicit vn_FinePlane(const vn_Corners &corners)
        : corner(toDouble(corners.positions[0])),
          normal(cross(toDouble(corners.positions[1]) - corner, toDouble(corners.positions[2]) - corner))
    {
    }

    // Whether a point lies on the plane, within the rounding errors of coordinates at that distance from the eye, and
    // of the camera's distance from the scene's origin
    VN_LANES_INLINE bool holds(const VN_Dvector &point, double squareDistance) const
    {
        const VN_Dvector eye = toDouble(VN_database.camera.position);
        const double height = dot(normal, corner - point);
        return height * height <= dot(normal, normal) * fmax(squareDistance, dot(eye, eye)) * 0x1p-43;
    }

    VN_LANES_INLINE double distance(const VN_Dvector &origin, const VN_Dvector &direction) const
    {
        return dot(normal, corner - origin) / dot(normal, direction);
    }

  private:
    VN_Dvector corner, normal;
};

// The distance to a triangle that the ray's line hits; 0 if the ray begins on its plane
VN_LANES_INLINE float vn_distance(const vn_Corners &corners, const VN_Vector &origin,
                                  const VN_Vector &direction)
{
    const vn_FinePlane plane(corners);
    const VN_Dvector start = toDouble(origin);
    const double t = plane.distance(start, toDouble(direction));
    return t > 0 && !plane.holds(start, dot(start, start)) ? float(t) : 0;
}

// One ray with its axes; corners[i] holds coordinate i of each corner
class vn_TriangleRay
{
  public:
    vn_TriangleRay(const VN_Vector &from, const VN_Vector &towards)
        : axes(towards), ray({from.x, from.y, from.z}, {towards.x, towards.y, towards.z}, axes)
    {
    }

    template <class Corner, class Mask>
    VN_LANES_INLINE void intersect(const Corner (&corners)[3][3], Corner (&weights)[3], Mask &inside) const
    {
        ray.intersect(corners[axes.across], corners[axes.up], corners[axes.along], weights, inside);
    }

  private:
    vn_RayAxes axes;
    vn_ShearedRayOf<VN_Vector> ray;
};
