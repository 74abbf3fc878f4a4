#pragma once

#include <math.h>

#include "core/system/lanes.h"
#include "core/system/vector.h"

// A ray as triangles see it: the world is sheared so that the ray runs along an axis. On which side of an edge it passes
// then depends on the edge alone, and is the same for both triangles that share it: no ray slips through between them
// (watertight intersection, after Woop, Benthin and Wald, 2013).
class vn_TriangleRay
{
  public:
    vn_TriangleRay(const VN_Vector &from, const VN_Vector &towards)
    {
        const float size[] = {fabsf(towards.x), fabsf(towards.y), fabsf(towards.z)};
        along = size[0] >= size[1] && size[0] >= size[2] ? 0 : size[1] >= size[2] ? 1 : 2;
        across = along == 2 ? 0 : along + 1;
        up = across == 2 ? 0 : across + 1;
        origin[0] = from.x;
        origin[1] = from.y;
        origin[2] = from.z;
        const float direction[] = {towards.x, towards.y, towards.z};
        scale = 1 / direction[along];
        shearAcross = direction[across] * scale;
        shearUp = direction[up] * scale;
    }

    // corners[i]: coordinate i of each. The weights of the corners all have one sign where the triangle is hit. What is as
    // good as a line has no distance: t is no number then. For one triangle, or eight in lanes
    template <class Number, class Mask>
    VN_LANES_INLINE void meet(const Number (&corners)[3][3], Number &t, Number (&weights)[3],
                              Mask &inside) const
    {
        Number x[3], y[3], z[3];
#pragma GCC unroll 3 // else they lie in memory
        for (int k = 0; k < 3; ++k) {
            z[k] = corners[along][k] - origin[along];
            x[k] = corners[across][k] - origin[across] - shearAcross * z[k];
            y[k] = corners[up][k] - origin[up] - shearUp * z[k];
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

  private:
    int along, across, up; // axes: 0 x, 1 y, 2 z
    float origin[3], scale, shearAcross, shearUp;
};
