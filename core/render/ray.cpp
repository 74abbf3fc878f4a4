// Intersection of a ray with one triangle.

#include "core/render/ray.h"

#include <math.h>

#include "core/geometry/render_triangle.h"
#include "core/render/ray/slice.h"
#include "core/render/ray/triangle_plane.h"
#include "core/render/ray/triangle_ray.h"
#include "core/system/vector_operators.h"

// Tests a point on the triangle's plane, projected along the largest component of the normal. There is a weight for
// each edge, between 0 and that component.
static bool edgesEnclose(const tn &triangle, const vn_TrianglePlane &plane, const VN_Vector &p,
                         float (&weights)[3])
{
    // The axis picks the coordinate to drop: 1 drops x, 2 drops y, anything else drops z. The size
    // keeps its sign, which depends on the order of the vertices.
    const int axis = plane.axis();
    const float size = plane.size();
    for (int i = 0; i < 3; ++i) { // the edge opposite to each vertex
        const VN_Vector &q = triangle.vertex[i == 2 ? 0 : i + 1]->camPosition;
        const VN_Vector e = triangle.vertex[i == 0 ? 2 : i - 1]->camPosition - q;
        const float w = axis == 1   ? e.y * (p.z - q.z) - (p.y - q.y) * e.z
                        : axis == 2 ? (p.x - q.x) * e.z - e.x * (p.z - q.z)
                                    : e.x * (p.y - q.y) - (p.x - q.x) * e.y;
        // The three weights add up to size: with a size of -6, the weights -1, -2 and -3 are
        // inside, but 1, -3 and -4 are not. Zero counts as inside for both signs, so a point on an
        // edge hits. The negation also turns away NaN.
        if (!(size > 0 ? w >= 0 && w <= size : w >= size && w <= 0))
            return false;
        weights[i] = w;
    }
    return true;
}

int VN_Intersect1(VN_Ray *ray, slice *span, float, tn **met)
{
    *met = span->triangle;
    if (span->key == 0)
        return VN_RAY_MISSES;

    // The ray starts at the origin, so t times the direction is the point on the plane; a key of
    // 0.25 gives t = 4.
    const float t = 1 / span->key;
    float weights[3];
    if (!edgesEnclose(*span->triangle, vn_TrianglePlane(*span->triangle), t * ray->direction, weights))
        return VN_RAY_MISSES;

    // The former ray->t isn't compared, so a hit replaces whatever the ray held. A miss leaves the
    // ray unchanged.
    ray->t = t;
    ray->triangle = span->triangle;
    for (int i = 0; i < 3; ++i)
        ray->weights[i] = weights[i];
    return VN_EYE_RAY_HITS;
}

int VN_Intersect2(VN_Ray *ray, slice *span)
{
    float weights[3];
    // Negative keys and NaN miss here, as well as 0.
    if (!(span->key > 0) || !edgesEnclose(*span->triangle, vn_TrianglePlane(*span->triangle),
                                          (1 / span->key) * ray->direction, weights))
        return VN_RAY_MISSES;

    ray->t = 1 / span->key;
    ray->triangle = span->triangle;
    return VN_RAY_HITS;
}

int VN_Intersect(VN_Ray *ray, tn *triangle, tn *from, float tmin)
{
    if (triangle == from)
        return VN_RAY_MISSES;

    const VN_Vector &a = triangle->vertex[0]->camPosition, &b = triangle->vertex[1]->camPosition,
                    &c = triangle->vertex[2]->camPosition;
    const float corners[3][3] = {{a.x, b.x, c.x}, {a.y, b.y, c.y}, {a.z, b.z, c.z}};
    float weights[3];
    bool inside;
    vn_TriangleRay(ray->origin, ray->direction).intersect(corners, weights, inside);
    const float t = inside ? vn_distance({{a, b, c}}, ray->origin, ray->direction) : 0;
    // ray->t must hold the limit beforehand. A hit exactly at tmin counts, one exactly at ray->t
    // doesn't, so of two equal distances the triangle tested first stays.
    if (!(inside && t >= tmin && t < ray->t))
        return VN_RAY_MISSES;

    ray->t = t;
    ray->triangle = triangle;
    for (int i = 0; i < 3; ++i)
        ray->weights[i] = weights[i];
    return VN_RAY_HITS;
}
