// What a surface reflects, and what is seen through it.

#include <math.h>

#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/render/framestate.h"
#include "core/render/rencontrol.h"
#include "core/render/rendertri.h"
#include "core/render/shading.h"
#include "core/render/space_tree.h"
#include "core/render/surface.h"
#include "core/system/vector_operators.h"

// Each step takes a kilobyte of the thread's stack.
constexpr int mostNested = 400;

// The child keeps its parent's cell, tag and pathLength; fields that aren't set here stay as {}
// leaves them.
static VN_Ray childOf(const VN_Ray &ray, const VN_Vector &point, const VN_Vector &direction, int depth)
{
    VN_Ray child = {};
    child.origin = point;
    child.direction = direction;
    child.depth = depth;
    child.cell = ray.cell;
    child.tag = ray.tag;
    child.pathLength = ray.pathLength;
    return child;
}

// The surroundings as a picture on a sphere, which stands still in the scene.
static VN_RGBAZO lookUpSurroundings(__VN_LclMap &map, const VN_Vector &direction)
{
    VN_Vector d;
    vn_worldToRaw(&direction, &d);
    d = vn_unit(d);
    // atan2 gives -pi to pi, which becomes 0 to 1 while the rotation is 0: a direction along +x
    // gives u = 0.5.
    const double u = ((atan2(double(d.z), double(d.x)) + map.rotation) / M_PI + 1) * 0.5;
    // d.y = 1 gives v = 0, and d.y = 0 gives v = 0.5. The clamp matters because rounding can leave
    // d.y slightly beyond 1, where acos returns NaN.
    const double v = acos(fmin(fmax(double(d.y), -1), 1)) / M_PI;

    VN_RGBAI colour = {};
    vn_BlookUp(float(u), float(v), &map, map.interpolate, &colour, 0, nullptr, nullptr);
    const float amount = map.renderAmount[7];
    return {colour.r * amount, colour.g * amount, colour.b * amount, 1, -100000, -100000};
}

VN_RGBAZO vn_reflect(const VN_Ray *ray, const __VN_Material *material, VN_Vector point, VN_Vector normal,
                     VN_RGBAZO behind, int nested)
{
    const VN_Vector &d = ray->direction;
    const float cosine = dot(normal, d);
    if (ray->depth > VN_ren.rtdepth || nested >= mostNested || cosine >= 0.0001f)
        return vn_background();

    // With d = (0.6, -0.8, 0) and normal = (0, 1, 0), cosine is -0.8 and the result (0.6, 0.8, 0).
    const VN_Vector mirrored = vn_unit(d - 2 * cosine * normal);
    __VN_LclMap *map = material->reflectionMap;
    if (!map || map->method == VN_T2D_TRACED_REFLECTION) {
        VN_Ray child = childOf(*ray, point, mirrored, ray->depth + 1);
        if (vn_trace(&child, ray->triangle))
            return vn_shade(&child, behind, 0, nested + 1);
    }
    // Also reached when the traced ray hits nothing, so that a map of the traced kind then serves
    // as the surroundings.
    return map ? lookUpSurroundings(*map, mirrored) : vn_background();
}

// After Heckbert: the bent direction from the relative index. Where light can't leave, the surface reflects.
VN_RGBAZO vn_refract(const VN_Ray *ray, const __VN_Material *material, float index, VN_Vector point,
                     VN_Vector normal, int nested)
{
    if (ray->depth > VN_ren.rtdepth || nested >= mostNested)
        return vn_background();

    float cosine = dot(normal, ray->direction), relative = index;
    int depth = ray->depth;
    // After this choice the normal faces the ray and cosine isn't negative, which vn_reflect needs
    // below.
    if (cosine < 0) {
        cosine = -cosine;
    } else {
        relative = float(1 / double(index));
        normal = -normal;
        ++depth; // entering doesn't count
    }

    // `across` is the part along the surface, as long as the tangent of the angle. At 45 degrees
    // with relative = 1.5, q = 2.25 * 2 - 1 = 3.5; with 1 / 1.5 it is about -0.11, and the surface
    // reflects.
    const VN_Vector along = ray->direction * (1 / cosine), across = along + normal;
    const float q = relative * relative * dot(along, along) - dot(across, across);
    // Written so that NaN reflects too: a cosine of 0 makes `along` infinite and q undefined.
    if (!(q > 0))
        return vn_reflect(ray, material, point, normal, vn_background(), nested);

    const VN_Vector bent = vn_unit(float(1 / sqrt(double(q))) * across - normal);
    VN_Ray child = childOf(*ray, point, bent, depth);
    if (!vn_trace(&child, ray->triangle))
        return vn_background();
    return vn_shade(&child, vn_background(), 0, nested + 1);
}
