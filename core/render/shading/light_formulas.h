#pragma once

#include "core/matter/jitter.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/matter/material.h"
#include "core/matter/render/framestate.h"
#include "core/render/shading/surface.h"
#include "core/render/shading/unit_vector.h"
#include "core/system/lane_vectors.h"

// Formulas for the light on a surface. Each function works on one hit, with VN_Vector, float and bool, or on eight
// hits, with VN_Vectors and their lanes; a mask then says which hits count. Points, normals, rays and lights are in
// camera space.

// ---- The surface

// Whether lights affect the colour of each point separately
inline bool vn_isLit(const __VN_Material &material)
{
    const int model = material.shadingModel;
    return model != VN_SHADING_CONSTANT && model != VN_SHADING_VERTEX_COLOUR &&
           model != VN_SHADING_FACE_DIFFUSE;
}

// Whether it has highlights
inline bool vn_isGlossy(const __VN_Material &material)
{
    return material.shadingModel == VN_SHADING_PHONG || material.shadingModel == VN_SHADING_BLINN;
}

template <class Vector>
VN_LANES_INLINE Vector vn_smoothNormal(const Vector (&normals)[3], const VN_NumberOf<Vector> (&weights)[3])
{
    return vn_unitVector(weights[0] * normals[0] + weights[1] * normals[1] + weights[2] * normals[2]);
}

// Whether the ray hits the back of a triangle, even a very small one. `facing` is the triangle's own normal, of any
// length
template <class Vector>
VN_LANES_INLINE VN_MaskOf<Vector> vn_isBack(const Vector &facing, const Vector &direction)
{
    const VN_NumberOf<Vector> along = dot(facing, direction);
    return (along > 0.0f) & (along * along > 1e-8f * dot(facing, facing));
}

// Moves the point where a ray hits a triangle onto the triangle's plane. Rounding errors of the distance and of the
// plane, which are large for long and thin triangles, can put it beside the plane, where new rays would hit
// neighbouring triangles from behind.
template <class Vector>
VN_LANES_INLINE Vector vn_onTriangle(const Vector &point, const Vector (&corners)[3], const Vector &facing,
                                     const VN_NumberOf<Vector> (&weights)[3])
{
    const Vector flat =
        corners[0] + weights[1] * (corners[1] - corners[0]) + weights[2] * (corners[2] - corners[0]);
    const Vector shift = dot(facing, flat - point) / dot(facing, facing) * facing;
    const VN_NumberOf<Vector> square = dot(shift, shift), away = dot(point, point);
    // A smaller shift is within the point's own rounding errors, and a larger one comes from a triangle too small for a
    // precise plane.
    const VN_MaskOf<Vector> isBeside = (square > away * 0x1p-44f) & (square < away * 0x1p-10f);
    return vn_choose(isBeside, point + shift, point);
}

// The direction in which a surface reflects a ray. At the outline of a round surface, the smooth normal may face away
// or send the ray into the triangle, which would show as dark lines: then the triangle reflects it once more. This is
// left out where bumps bend the normal far, and inside glass. `facing` is the triangle's own normal, of any length; for
// opaque triangles it faces the ray
template <class Vector>
VN_LANES_INLINE Vector vn_mirrored(const Vector &direction, const Vector &normal, const Vector &facing)
{
    using Number = VN_NumberOf<Vector>;
    const Number cosine = dot(normal, direction);
    const Vector mirrored = direction - 2.0f * cosine * normal;
    const Number along = dot(facing, mirrored), likeness = dot(facing, normal), square = dot(facing, facing);
    const VN_MaskOf<Vector> isRound = (likeness * likeness > 0.93f * square) | (cosine > 0.0f),
                            leadsInto = (along < 0.0f) & (dot(facing, direction) < 0.0f);
    return vn_unitVector(vn_choose(isRound & leadsInto, mirrored - 2.0f * along / square * facing, mirrored));
}

// ---- Light that arrives

template <class Vector>
struct vn_LightOf {
    VN_NumberOf<Vector> red, green, blue;
};

VN_LANES_INLINE void vn_broadcast(const VN_RGBA &colour, vn_LightOf<VN_Vectors> &lanes)
{
    vn_broadcast(colour.red, lanes.red);
    vn_broadcast(colour.green, lanes.green);
    vn_broadcast(colour.blue, lanes.blue);
}

// The direction and distance of a light, and the colour that arrives from it
template <class Vector>
struct vn_ShineOf {
    Vector towards;
    VN_NumberOf<Vector> distance;
    vn_LightOf<Vector> arriving;
};
using vn_Shine = vn_ShineOf<VN_Vector>;

template <class Vector>
VN_LANES_INLINE void vn_dim(vn_LightOf<Vector> &light, const VN_NumberOf<Vector> &factor)
{
    light.red *= factor;
    light.green *= factor;
    light.blue *= factor;
}

// Which hits a light reaches if there are no obstacles. The normal must face the ray
template <class Vector>
VN_LANES_INLINE VN_MaskOf<Vector> vn_shinesOn(const light &source, const Vector &point, const Vector &normal,
                                              vn_ShineOf<Vector> &shine)
{
    using Number = VN_NumberOf<Vector>;
    auto &[towards, distance, arriving] = shine;
    vn_broadcast(100000, distance);
    if (vn_lightIsFar(&source)) {
        const VN_Vector &d = source.direction;
        vn_broadcast(d, towards);
        if (fabsf(d.x) < 0.0001f && fabsf(d.y) < 0.0001f && fabsf(d.z) < 0.0001f)
            return VN_MaskOf<Vector>{};
    } else {
        vn_broadcast(source.renPosition, towards);
        towards = towards - point;
        distance = vn_squareRoot(dot(towards, towards));
        towards = towards * (distance != 0.0f ? 1.0f / distance : 1.0f);
    }
    VN_MaskOf<Vector> reaches = dot(normal, towards) >= 0.0001f;

    vn_broadcast(source.colour.red, arriving.red);
    vn_broadcast(source.colour.green, arriving.green);
    vn_broadcast(source.colour.blue, arriving.blue);
    if (source.falloffOn) {
        reaches &= !(distance > source.end);
        const Number factor = 1.0f - (distance - source.start) / (source.end - source.start);
        vn_dim<Vector>(arriving, distance > source.start ? factor : 1.0f);
    }
    if (source.type == VN_LIGHT_SPOT) {
        Vector spotDir;
        vn_broadcast(source.spotDir, spotDir);
        const Number cosine = -dot(spotDir, towards);
        reaches &= !((cosine < 0.0f) | (cosine <= source.outerCos));
        const Number factor = 1.0f - (cosine - source.innerCos) / source.cosSpan;
        vn_dim<Vector>(arriving, cosine < source.innerCos ? factor : 1.0f);
    }
    return reaches;
}

// The way from a point on a triangle to the round surface that it approximates, on the side that faces the ray. The
// round surface is estimated from the planes that are tangent to it at the corners.
template <class Vector>
VN_LANES_INLINE Vector vn_bulge(const Vector &point, const Vector (&corners)[3], const Vector (&normals)[3],
                                const VN_NumberOf<Vector> (&weights)[3], const VN_MaskOf<Vector> &isBack)
{
    Vector bulge = {};
    for (int i = 0; i < 3; ++i) {
        const VN_NumberOf<Vector> height = dot(point - corners[i], normals[i]);
        const VN_MaskOf<Vector> isBelow = height * (isBack ? -1.0f : 1.0f) < 0.0f;
        bulge = vn_choose(isBelow, bulge - weights[i] * height * normals[i], bulge);
    }
    return bulge;
}

// Whether a light is hardly above a triangle, or below it, where it may still light the round surface. `up` is that of
// vn_ShadowOrigin
constexpr float vn_grazing = 0.01f; // the sine of the largest angle
template <class Vector>
VN_LANES_INLINE VN_MaskOf<Vector> vn_grazes(const Vector &up, const Vector &towards)
{
    const VN_NumberOf<Vector> height = dot(up, towards);
    return (height < 0.0f) | (height * height < vn_grazing * vn_grazing * dot(up, up));
}

// Lifts a ray to a grazing light, so that it runs along the triangle and finds what stands there. The lower the light
// is, the shorter is the ray: so no shadow vanishes at once while the light sinks
template <class Vector>
VN_LANES_INLINE void vn_layAlongTriangle(const Vector &up, const Vector &bulge, Vector &towards,
                                         VN_NumberOf<Vector> &length)
{
    const Vector unit = vn_unitVector(up);
    const VN_NumberOf<Vector> lift = vn_grazing - dot(unit, towards);
    towards = vn_unitVector(towards + lift * unit);
    length = vn_smaller(length, vn_squareRoot(dot(bulge, bulge)) / lift) / 2.0f;
}

// ---- Light that the surface reflects

template <class Number>
VN_LANES_INLINE void vn_add(auto &sum, const auto &colour, const auto &light, const Number &factor,
                            const auto &where)
{
    sum.red = where ? sum.red + colour.red * light.red * factor : sum.red;
    sum.green = where ? sum.green + colour.green * light.green * factor : sum.green;
    sum.blue = where ? sum.blue + colour.blue * light.blue * factor : sum.blue;
}

// Looks up cosines in a table of powers (vn_power)
VN_LANES_INLINE VN_Floats vn_power(const VN_PowEntry (&table)[200], const VN_Floats &cosines)
{
    const VN_Floats positions = cosines > 0.0f ? 200.0f * cosines : 0.0f;
    const VN_Ints indexes = __builtin_convertvector(positions < 199.0f ? positions : 199.0f, VN_Ints);
    VN_Floats values, slopes;
    for (int i = 0; i < 8; ++i) {
        values[i] = table[indexes[i]].value;
        slopes[i] = table[indexes[i]].slope;
    }
    return cosines < 1.0f ? values + (positions - __builtin_convertvector(indexes, VN_Floats)) * slopes
                          : 1.0f;
}

// Adds to the alpha of transparent surfaces where they have highlights.
template <class Number>
VN_LANES_INLINE void vn_cover(Number &alpha, const auto &colour, const Number &factor, const auto &where)
{
    if (vn_renNoSpecAlpha)
        return;
    const Number sum = alpha + (colour.red + colour.green + colour.blue) / 3.0f * alpha * factor;
    alpha = where ? (sum < 1.0f ? sum : 1.0f) : alpha;
}

// Adds a highlight by the models of Phong or Blinn; `direction` is that of the viewing ray
template <class Vector, class Colour>
VN_LANES_INLINE void vn_addHighlight(const __VN_Material &material, const auto &specular,
                                     const Vector &direction, const Vector &normal,
                                     const vn_ShineOf<Vector> &shine, const VN_MaskOf<Vector> &where,
                                     Colour &sum, VN_NumberOf<Vector> &alpha)
{
    using Number = VN_NumberOf<Vector>;
    const float least = 0.0001f;
    const Vector half = vn_unitVector(shine.towards - direction);
    const Number cosine = dot(normal, half), strength = vn_power(material.specularTable, cosine);
    VN_MaskOf<Vector> isSeen = where & (cosine >= least) & (strength >= 0.000001f);
    if (material.shadingModel == VN_SHADING_PHONG) {
        vn_add(sum, specular, shine.arriving, strength, isSeen);
        vn_cover(alpha, specular, strength, isSeen);
        return;
    }

    // Blinn's model: small facets shade each other.
    const Vector eye = -direction;
    const Number eyeHalf = dot(eye, half), eyeNormal = dot(normal, eye);
    isSeen &= ((eyeHalf >= least) | (eyeHalf <= -least)) & ((eyeNormal >= least) | (eyeNormal <= -least));
    const Number open = 2.0f * cosine / eyeHalf, out = open * eyeNormal,
                 in = open * dot(normal, shine.towards);
    Number passed = out < 1.0f ? out : 1.0f;
    passed = in < passed ? in : passed;
    const Number factor = strength * passed / eyeNormal;
    const vn_LightOf<Vector> facets = {specular.red * factor, specular.green * factor,
                                       specular.blue * factor};
    Number one;
    vn_broadcast(1, one);
    vn_add(sum, facets, shine.arriving, one, isSeen);
    vn_cover(alpha, facets, strength, isSeen);
}

// Adds the light that arrives to a surface's colour; the normal is the one given to vn_shinesOn
template <class Vector, class Colour>
VN_LANES_INLINE void vn_addLight(const __VN_Material &material, const auto &terms, const Vector &direction,
                                 const Vector &normal, const vn_ShineOf<Vector> &shine,
                                 const VN_MaskOf<Vector> &where, Colour &sum, VN_NumberOf<Vector> &alpha)
{
    const VN_NumberOf<Vector> cosine = dot(normal, shine.towards);
    vn_add(sum, terms.diffuse, shine.arriving, cosine, where);
    if (vn_isGlossy(material))
        vn_addHighlight(material, terms.specular, direction, normal, shine, where, sum, alpha);
}

// Limits a component of the final colour to 0..1. NaN, as from a damaged file, becomes 0
template <class Number>
VN_LANES_INLINE Number vn_clampPart(const Number &fraction)
{
    return fraction > 0.0f ? (fraction > 1.0f ? 1.0f : fraction) : 0.0f;
}
