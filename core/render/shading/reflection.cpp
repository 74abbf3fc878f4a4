// Reflection and refraction.

#include <math.h>

#include <algorithm>

#include "core/geometry/render_triangle.h"
#include "core/matter/material.h"
#include "core/matter/render/framestate.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/matter/texture_effects.h"
#include "core/render/frame.h"
#include "core/render/ray/space_tree.h"
#include "core/render/ray/triangle_plane.h"
#include "core/render/shading/secondary_rays.h"
#include "core/render/shading/shading.h"
#include "core/render/shading/surface.h"
#include "core/system/vector_operators.h"

// Each nested call needs a kilobyte of the thread's stack.
constexpr int mostNested = 400;

// The child starts with no hit, no secondary hits and a share of zero; whoever shades it must set
// the share first.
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

// The surroundings are a picture on a sphere that is fixed in the scene.
VN_RGBAZO vn_surroundings(const __VN_Material &material, const VN_Vector &direction)
{
    if (!material.reflectionMap)
        return vn_mirroredBackground();

    __VN_LclMap &map = *material.reflectionMap;
    VN_Vector d;
    vn_worldToRaw(&direction, &d);
    // acos below needs the height of a unit vector, whatever length the conversion leaves.
    d = vn_unitVector(d);
    // Without rotation, u runs from 0 to 1 around the y axis, and the direction (1, 0, 0) gives
    // 0.5. v is 0 straight up along y, 0.5 at the horizon and 1 straight down. The clamp keeps a
    // height just beyond 1 from making acos return NaN.
    const double u = ((atan2(double(d.z), double(d.x)) + map.rotation) / M_PI + 1) * 0.5;
    const double v = acos(fmin(fmax(double(d.y), -1), 1)) / M_PI;

    VN_RGBAI colour = {};
    vn_BlookUp(float(u), float(v), &map, map.interpolate, &colour);
    const float amount = map.renderAmount[VN_EFFECT_SURROUNDINGS];
    return {colour.r * amount, colour.g * amount, colour.b * amount, 1, vn_noDistance, vn_noDistance};
}

static VN_Vector mirrored(const VN_Ray &ray, const VN_Vector &normal)
{
    // For an opaque triangle, the facing is turned against the ray; a see-through one keeps its
    // own, whichever side the ray meets.
    const VN_Vector facing = vn_TrianglePlane(*ray.triangle).normal;
    const bool isOpaque = !(ray.triangle->renderFlags & VN_RENDER_SEE_THROUGH);
    return vn_mirrored(ray.direction, normal, isOpaque && dot(facing, ray.direction) > 0 ? -facing : facing);
}

// A map of another method replaces the scene, so no ray is traced for it.
bool vn_reflectsScene(const __VN_Material &mirror)
{
    return !mirror.reflectionMap || mirror.reflectionMap->method == VN_T2D_TRACED_REFLECTION;
}

bool vn_mirror(const VN_Ray &ray, const __VN_Material &material, const VN_Vector &point,
               const VN_Vector &normal, VN_Ray &child)
{
    // With an rtdepth of 2, rays of depth 0, 1 and 2 still reflect. `child` is written only on
    // success.
    if (ray.depth > VN_ren.rtdepth || !vn_reflectsScene(material))
        return false;
    child = childOf(ray, point, mirrored(ray, normal), ray.depth + 1);
    return true;
}

// Finds the hit of a reflected ray, unless it was traced in advance. Textures may have bent the ray since then.
static bool follow(const VN_Ray &parent, VN_Ray &ray)
{
    const vn_SecondaryHits *known = parent.secondaryHits;
    const VN_Vector &d = ray.direction;
    // The comparison is exact on purpose: the hit traced in advance holds for this very direction
    // alone.
    const bool isKnown = known && known->isMirrored && known->mirrored.direction.x == d.x &&
                         known->mirrored.direction.y == d.y && known->mirrored.direction.z == d.z;
    if (!isKnown)
        return vn_trace(&ray, parent.triangle);

    const VN_Ray &seen = known->mirrored;
    // Only what describes the hit is taken over; origin, depth, tag and path length stay those of
    // the child. Its cell is still the parent's, so it is searched anew at the hit.
    ray.t = seen.t;
    std::copy_n(seen.weights, 3, ray.weights);
    ray.triangle = seen.triangle;
    ray.isCrowded = seen.isCrowded;
    ray.secondaryHits = seen.secondaryHits;
    ray.cell = vn_search(ray.origin + ray.t * ray.direction, VN_database.bspRoot);
    return ray.triangle;
}

VN_RGBAZO vn_reflect(const VN_Ray *ray, const __VN_Material *material, VN_Vector point, VN_Vector normal,
                     VN_RGBAZO behind, float fraction, int nested)
{
    if (nested >= mostNested || ray->depth > VN_ren.rtdepth)
        return vn_mirroredBackground();

    VN_Ray child;
    // A map that replaces the scene and a ray that hits nothing both end in the surroundings.
    if (vn_mirror(*ray, *material, point, normal, child) && follow(*ray, child)) {
        // The share shrinks with each bounce: 0.5 of the parent's and a fraction of 0.4 leave 0.2.
        child.share = ray->share * fraction;
        return vn_shade(&child, behind, /*eye=*/false, nested + 1);
    }
    return vn_surroundings(*material, mirrored(*ray, normal));
}

// After Heckbert: the bent direction from the relative index. With total reflection, the surface reflects instead.
VN_RGBAZO vn_refract(const VN_Ray *ray, const __VN_Material *material, float index, VN_Vector point,
                     VN_Vector normal, float fraction, int nested)
{
    // Depth alone would not bound the recursion, because it stays the same when a ray enters a
    // surface; `nested` grows with every call.
    if (ray->depth > VN_ren.rtdepth || nested >= mostNested)
        return vn_background();

    float cosine = dot(normal, ray->direction), relative = index;
    int depth = ray->depth;
    // From here on, the normal points against the ray and the cosine is not negative. A ray that
    // leaves sees the inverse index, so 1.5 becomes 0.667.
    if (cosine < 0) {
        cosine = -cosine;
    } else {
        relative = float(1 / double(index));
        normal = -normal;
        ++depth; // a ray that enters a surface doesn't count
    }

    // `along` is scaled to reach 1 deep against the normal, so `across` is its part in the
    // surface. At 45 degrees their squares are 2 and 1: an index of 1.5 gives q = 3.5 and bends
    // the ray, while 0.667 gives about -0.11, which is total reflection.
    const VN_Vector along = ray->direction * (1 / cosine), across = along + normal;
    const float q = relative * relative * dot(along, along) - dot(across, across);
    // Written this way, the test also catches the NaN from a cosine of zero.
    if (!(q > 0))
        return vn_reflect(ray, material, point, normal, vn_background(), fraction, nested);

    const VN_Vector bent = vn_unitVector(float(1 / sqrt(double(q))) * across - normal);
    VN_Ray child = childOf(*ray, point, bent, depth);
    child.share = ray->share * fraction;
    if (!vn_traceThrough(*ray, &child))
        return vn_background();
    return vn_shade(&child, vn_background(), /*eye=*/false, nested + 1);
}
