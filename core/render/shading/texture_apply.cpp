// Applies textures to a surface at one point: colours, reflection, opacity, and the normal for lighting.

#include <math.h>

#include <algorithm>
#include <iterator>

#include "core/geometry/render_triangle.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/matter/texture3d.h"
#include "core/matter/texture_effects.h"
#include "core/render/ray.h"
#include "core/render/shading/surface.h"
#include "core/render/shading/texture_maps.h"
#include "core/system/vector_operators.h"
#include "core/tt/txt3d.h"

// ---- From the model's own space to camera space and back

// Two sides of a triangle in one of these spaces, and their cross product
struct TriangleBasis {
    VN_Vector a, b, n;

    TriangleBasis(const tn &triangle, VN_Vector VN_RVertex::*member)
    {
        const VN_RVertex *const(&p)[3] = triangle.vertex;
        a = p[1]->*member - p[0]->*member;
        b = p[2]->*member - p[0]->*member;
        n = cross(a, b);
    }
};

// Converts a direction from one space into the other
static VN_Vector changeBasis(const VN_Vector &d, const TriangleBasis &from, const TriangleBasis &to)
{
    const float square = dot(from.n, from.n);
    if (!(square > 0))
        return d;
    const float scale = sqrtf(length(to.n) / sqrtf(square));
    return (dot(cross(d, from.b), from.n) / square) * to.a + (dot(cross(from.a, d), from.n) / square) * to.b +
           (dot(d, from.n) / (square * scale)) * to.n;
}

// ---- The effect of a texel

// A colour from either kind of texture; `most` is the largest possible value of a component
struct Texel {
    float r, g, b, mask, most;
};

static void blend(VN_RGBA &colour, const Texel &texel, float amount, float weight)
{
    const float kept = 1 - weight, taken = weight * amount;
    colour.red = kept * colour.red + taken * texel.r;
    colour.green = kept * colour.green + taken * texel.g;
    colour.blue = kept * colour.blue + taken * texel.b;
}

static void blend(VN_MatSample &work, const Texel &texel, float weight, const int32_t *on,
                  const float *amounts)
{
    if (on[VN_EFFECT_AMBIENT])
        blend(work.ambient, texel, amounts[VN_EFFECT_AMBIENT], weight);
    if (on[VN_EFFECT_DIFFUSE])
        blend(work.diffuse, texel, amounts[VN_EFFECT_DIFFUSE], weight);
    if (on[VN_EFFECT_SPECULAR])
        blend(work.specular, texel, amounts[VN_EFFECT_SPECULAR], weight);

    // A negative amount has the opposite effect.
    const float kept = 1 - weight, dark = texel.most - texel.mask;
    if (on[VN_EFFECT_REFLECTION]) {
        const float r = amounts[VN_EFFECT_REFLECTION];
        work.reflect = kept * work.reflect + weight * (r >= 0 ? r * texel.mask : -r * dark);
    }
    if (on[VN_EFFECT_TRANSPARENCY]) {
        const float s = amounts[VN_EFFECT_TRANSPARENCY];
        work.opacity = kept * work.opacity + weight * (s >= 0 ? 1 - s * texel.mask : s * dark + 1);
    }
}

static void blend(VN_MatSample &work, const __VN_LclMap &texture, const VN_RGBAI &colour)
{
    const float scale = 0.003922f; // 1 / 255
    const float weight = texture.masking == VN_MASK_ALPHA       ? texture.blending * colour.a * scale
                         : texture.masking == VN_MASK_INTENSITY ? texture.blending * colour.i * scale
                                                                : texture.blending;
    const float mask = texture.effectChannel == VN_MASK_ALPHA ? colour.a : colour.i;
    blend(work, {colour.r, colour.g, colour.b, mask, /*most=*/255}, weight, texture.effectOn,
          texture.renderAmount);

    if (texture.forceTransparency) {
        const auto [darkest, brightest] = std::minmax({colour.r, colour.g, colour.b});
        if (brightest <= 0.001f || darkest >= 254.999f)
            work.opacity = 0;
    }
}

void vn_setRenderAmounts(__VN_LclMap *texture, float ambience)
{
    constexpr float perStep = 0.003922f; // 1 / 255
    const float amounts[8] = {texture->ambient * ambience, texture->diffuse,      texture->specular,
                              texture->reflection,         texture->transparency, texture->spareAmount,
                              texture->roughness,          texture->refMap};
    for (int i = 0; i < 8; ++i)
        texture->renderAmount[i] = amounts[i] * perStep;
}

void vn_setRenderAmounts(__VN_Texture3D *texture, float ambience)
{
    const float amounts[] = {texture->ambient * ambience, texture->diffuse,      texture->specular,
                             texture->reflection,         texture->transparency, texture->spareFactorA,
                             texture->roughness};
    std::copy(std::begin(amounts), std::end(amounts), texture->renderFactors);
}

void VN_renderTxt2d(__VN_Material *material, __VN_LclMap *texture, VN_RGBAI colour)
{
    blend(material->work, *texture, colour);
}

// ---- The position of the texel

static constexpr float coordinateRounding = 1e-5f;

// Returns the fraction of a coordinate, which is 0 at its end only if the picture continues there.
static float fraction(float value, bool repeats)
{
    if (!repeats && fabsf(value - 1) < coordinateRounding)
        return 1;
    return fabsf(value) < 8388608 ? value - float(int(value)) : 0; // larger floats are integers
}

namespace
{
// A texture's window in one direction
struct Window {
    float min, max, fracMin, fracMax;
    bool repeats; // in each unit of the coordinate
    bool wraps;   // across the border of a unit

    // Moves a coordinate into the window; false: it is outside.
    bool moveInside(float &coordinate) const
    {
        const bool isInside = (coordinate >= min && coordinate <= max) ||
                              (wraps && (coordinate >= fracMin || coordinate <= fracMax)) ||
                              (repeats && coordinate >= fracMin && coordinate <= fracMax);
        if (isInside && wraps && coordinate < fracMax)
            coordinate += 1;
        return isInside;
    }

    // Rounding can put a side of a model just outside the picture whose border it lies on: this moves it back.
    void holdAtBorder(float &coordinate) const
    {
        if (coordinate > max && coordinate < max + coordinateRounding)
            coordinate = max;
        else if (coordinate > min - coordinateRounding && coordinate < min)
            coordinate = min;
    }
};
} // namespace

static bool moveIntoWindow(const __VN_LclMap &texture, float &u, float &v)
{
    const float *window = texture.window, *windowFraction = texture.windowFrac;
    const Window across = {window[0],         window[2],          windowFraction[0],
                           windowFraction[2], texture.uWrap != 0, texture.uWrapWindow != 0};
    const Window up = {window[1],         window[3],          windowFraction[1],
                       windowFraction[3], texture.vWrap != 0, texture.vWrapWindow != 0};
    if (!texture.uWrap)
        across.holdAtBorder(u);
    if (!texture.vWrap)
        up.holdAtBorder(v);
    return across.moveInside(u) && up.moveInside(v);
}

bool vn_findTexel(const __VN_LclMap &texture, float &u, float &v)
{
    const int method = texture.method;
    const bool isPlanar = method >= VN_T2D_XY && method <= VN_T2D_YZ;
    if (!isPlanar && (method != VN_T2D_UV || texture.uWrapWindow))
        u = fraction(u, texture.uWrap);
    if (!isPlanar && (method != VN_T2D_UV || texture.vWrapWindow))
        v = fraction(v, texture.vWrap);
    return moveIntoWindow(texture, u, v);
}

struct Corners {
    __VN_Tcoord coordinates[3];

    bool read(const vn_Surface &surface, int pair)
    {
        for (int i = 0; i < 3; ++i) {
            const __VN_Tcoord *pairs = surface.triangle->vertex[i]->tcoords;
            if (!pairs)
                return false;
            coordinates[i] = pairs[pair];
        }
        return true;
    }

    // Interpolates between the corners. The result stays within the triangle, or rounding would leave specks without
    // texture where the edge of a picture runs along it.
    __VN_Tcoord between(const float (&w)[3], float scale) const
    {
        const auto [leftmost, rightmost] =
            std::minmax({coordinates[0].u, coordinates[1].u, coordinates[2].u});
        const auto [lowest, highest] = std::minmax({coordinates[0].v, coordinates[1].v, coordinates[2].v});
        return {
            std::clamp((w[0] * coordinates[0].u + w[1] * coordinates[1].u + w[2] * coordinates[2].u) * scale,
                       leftmost, rightmost),
            std::clamp((w[0] * coordinates[0].v + w[1] * coordinates[1].v + w[2] * coordinates[2].v) * scale,
                       lowest, highest)};
    }
};

// ---- Bumps

// The directions of u and v on the surface, in camera space
struct Tangents {
    VN_Vector u, v;
};

// The upward direction along an edge with constant u, which the triangles of a surface's grid have
static VN_Vector alongSurface(const vn_Surface &surface, const Corners &corners)
{
    const VN_Vector &p0 = surface.triangle->vertex[0]->position, &p1 = surface.triangle->vertex[1]->position,
                    &p2 = surface.triangle->vertex[2]->position;
    const __VN_Tcoord &c0 = corners.coordinates[0], &c1 = corners.coordinates[1],
                      &c2 = corners.coordinates[2];
    const auto upwards = [](const VN_Vector &a, const VN_Vector &b, float va, float vb) {
        return vb < va ? a - b : b - a;
    };
    if (fabsf(c0.u - c1.u) < 0.0001f)
        return upwards(p0, p1, c0.v, c1.v);
    if (fabsf(c0.u - c2.u) < 0.0001f)
        return upwards(p0, p2, c0.v, c2.v);
    return upwards(p1, p2, c1.v, c2.v);
}

// For pictures wrapped round a model: the directions in which one coordinate grows while the other is constant. They
// lie in the triangle, but are made perpendicular to the smooth normal, so that they continue from one triangle to the
// next.
static bool findWrappedTangents(const vn_Surface &surface, const Corners &corners, const VN_Vector &normal,
                                Tangents &tangents)
{
    const TriangleBasis sides(*surface.triangle, &VN_RVertex::camPosition);
    const __VN_Tcoord &c0 = corners.coordinates[0], &c1 = corners.coordinates[1],
                      &c2 = corners.coordinates[2];
    const float ua = c1.u - c0.u, va = c1.v - c0.v, ub = c2.u - c0.u, vb = c2.v - c0.v;
    const float turn = ua * vb - ub * va;
    if (turn == 0)
        return false;

    const float sign = turn < 0 ? -1 : 1;
    const auto along = [&](const VN_Vector &d) {
        return vn_unitVector(sign * (d - dot(d, normal) * normal));
    };
    tangents = {along(vb * sides.a - va * sides.b), along(ua * sides.b - ub * sides.a)};
    return true;
}

static bool findTangents(const vn_Surface &surface, const Corners &corners, int method,
                         const VN_Vector &normal, Tangents &tangents)
{
    const TriangleBasis own(*surface.triangle, &VN_RVertex::position),
        seen(*surface.triangle, &VN_RVertex::camPosition);
    const auto toCamera = [&](const VN_Vector &d) { return vn_unitVector(changeBasis(d, own, seen)); };
    const VN_Vector x = {1, 0, 0}, y = {0, 1, 0}, z = {0, 0, 1};
    switch (method) {
    case VN_T2D_XY:
        tangents = {toCamera(x), toCamera(y)};
        return true;
    case VN_T2D_XZ:
        tangents = {toCamera(x), toCamera(z)};
        return true;
    case VN_T2D_YZ:
        tangents = {toCamera(y), toCamera(z)};
        return true;
    case VN_T2D_UV:
        tangents.v = toCamera(vn_unitVector(alongSurface(surface, corners)));
        tangents.u = cross(normal, tangents.v);
        if (dot(cross(own.a, own.b), surface.triangle->vertex[0]->normal) < 0) // the model is mirrored
            tangents.u = -1 * tangents.u;
        return true;
    default:
        return findWrappedTangents(surface, corners, normal, tangents);
    }
}

static void bend(VN_Vector &normal, const Tangents &tangents, float u, float v)
{
    normal = vn_unitVector((1 - u - v) * normal + u * tangents.u + v * tangents.v);
}

// ---- 2D textures

void vn_shade2dTexture(vn_Surface &surface, __VN_LclMap &texture, int pair, float invSum, VN_Vector &normal)
{
    Corners corners;
    if (!corners.read(surface, pair))
        return;

    auto [u, v] = corners.between(surface.weights, invSum);
    if (!vn_findTexel(texture, u, v))
        return;

    VN_RGBAI colour = {}, uNext = {}, vNext = {};
    const int hasBumps = texture.effectOn[VN_EFFECT_BUMP_SWITCH] != 0;
    vn_BlookUp(u, v, &texture, texture.interpolate, &colour, hasBumps, &uNext, &vNext);
    blend(surface.work, texture, colour);
    if (!hasBumps)
        return;

    const auto mask = [&](const VN_RGBAI &c) { return texture.effectChannel == VN_MASK_ALPHA ? c.a : c.i; };
    const auto du = float(int(mask(uNext) - mask(colour))), dv = float(int(mask(vNext) - mask(colour)));
    const float amount = texture.renderAmount[VN_EFFECT_BUMP_AMOUNT];
    Tangents tangents;
    if (findTangents(surface, corners, texture.method, normal, tangents))
        bend(normal, tangents, amount * du, amount * dv);
}

void vn_shadow2dTexture(vn_Surface &surface, __VN_LclMap &texture, int pair)
{
    Corners corners;
    if (!corners.read(surface, pair))
        return;

    const __VN_Tcoord position = corners.between(surface.weights, /*scale=*/1);
    float u = fraction(position.u, texture.uWrap), v = fraction(position.v, texture.vWrap);
    if (!moveIntoWindow(texture, u, v))
        return;

    VN_RGBAI colour = {};
    vn_BlookUp(u, v, &texture, texture.interpolate, &colour);
    blend(surface.work, texture, colour);
}

// ---- Solid textures

static float lightness(const VN_RGBA &c)
{
    const auto [least, most] = std::minmax({c.red, c.green, c.blue});
    return (most + least) / 2;
}

// Applies the pattern at a point. `axes`: unit steps along the directions in which the normal is given
static void blendSolid(VN_MatSample &work, const __VN_Texture3D &texture, const VN_Vector &point,
                       const VN_Vector (&axes)[3], VN_Vector *normal)
{
    if (!texture.txt3d)
        return;

    const auto colourAt = [&](const VN_Vector &p) {
        VN_RGBA colour = {};
        VN_ttApplyTxt3d(texture.txt3d, &p.x, &colour);
        return colour;
    };
    const auto mask = [&](const VN_RGBA &c) {
        return texture.effectMapping == VN_MASK_INTENSITY ? lightness(c) : c.alpha;
    };

    const VN_RGBA c = colourAt(point);
    const float weight = texture.alphaMapping == VN_MASK_ALPHA       ? texture.blending * c.alpha
                         : texture.alphaMapping == VN_MASK_INTENSITY ? texture.blending * lightness(c)
                                                                     : texture.blending;
    blend(work, {c.red, c.green, c.blue, mask(c), /*most=*/1}, weight, texture.effectFlags,
          texture.renderFactors);

    if (!normal || !texture.effectFlags[VN_EFFECT_BUMP_SWITCH])
        return;
    const float here = mask(c);
    const VN_Vector slope = {mask(colourAt(point + axes[0])) - here, mask(colourAt(point + axes[1])) - here,
                             mask(colourAt(point + axes[2])) - here};
    *normal += texture.renderFactors[VN_EFFECT_BUMP_AMOUNT] * slope;
    if (const float size = length(*normal); size > 0.0001f)
        *normal *= 1 / size;
}

static constexpr VN_Vector plainAxes[3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};

// The pattern moves with each model, even if several models share it.
void vn_shade3dTexture(vn_Surface &surface, const __VN_Texture3D &texture, VN_Vector *normal)
{
    const tn &triangle = *surface.triangle;
    VN_Vector point = {0, 0, 0}, axes[3] = {};
    for (int i = 0; i < 3; ++i)
        point += surface.weights[i] * triangle.vertex[i]->position;
    if (normal && texture.effectFlags[VN_EFFECT_BUMP_SWITCH]) {
        const TriangleBasis own(triangle, &VN_RVertex::position), seen(triangle, &VN_RVertex::camPosition);
        for (int i = 0; i < 3; ++i)
            axes[i] = changeBasis(plainAxes[i], seen, own);
    }
    blendSolid(surface.work, texture, point, axes, normal);
}

void VN_renderTxt3d(__VN_Material *material, VN_Vector point, VN_Vector *normal)
{
    if (material->texture3D)
        blendSolid(material->work, *material->texture3D, point, plainAxes, normal);
}

// ---- Colours of the vertices

void vn_setMtlDiffuseFromVertexColor(vn_Surface &surface)
{
    const float(&w)[3] = surface.weights;
    const float scale = 1 / (255 * (w[0] + w[1] + w[2]));
    const auto component = [&](int shift) {
        float sum = 0;
        for (int i = 0; i < 3; ++i)
            sum += w[i] * float(surface.triangle->vertex[i]->color >> shift & 0xff);
        return sum * scale;
    };
    surface.work.diffuse.red = component(/*shift=*/0);
    surface.work.diffuse.green = component(/*shift=*/8);
    surface.work.diffuse.blue = component(/*shift=*/16);
}
