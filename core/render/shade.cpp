// The colour of a surface where a ray meets it: textures, lights, then what it reflects and lets through, then the air
// in between.

#include <math.h>

#include <algorithm>

#include "core/database/chapters.h"
#include "core/matter/light.h"
#include "core/matter/texture2d.h"
#include "core/model/current_scene.h"
#include "core/model/model.h"
#include "core/render/box_tree.h"
#include "core/render/foresight.h"
#include "core/render/framestate.h"
#include "core/render/rencontrol.h"
#include "core/render/rendertri.h"
#include "core/render/shading.h"
#include "core/render/shadow_map.h"
#include "core/render/space_tree.h"
#include "core/render/surface.h"
#include "core/system/vector_operators.h"

VN_RGBAZO vn_background()
{
    const VN_Fade &fade = VN_ren.fade;
    return {fade.fdred, fade.fdgreen, fade.fdblue, fade.fdalpha, fade.fdz, fade.fdo};
}

// ---- The surface

// Only textures are the model's own business; all else is in the triangle.
static const __VN_Model *texturedModel(const tn &triangle)
{
    if (!(triangle.renderFlags & VN_RENDER_TEXTURED))
        return nullptr;
    const __VN_Elem *elem =
        VN_elemdictGetElem(vn_currentDict(), VN_cid.id[VN_CHAP_MODELS], triangle.elemIndex);
    return elem ? static_cast<const __VN_Model *>(elem->data) : nullptr;
}

vn_Surface::vn_Surface(const VN_Ray &ray)
    : triangle(ray.triangle), material(triangle->material), model(texturedModel(*triangle)),
      point(ray.origin + ray.t * ray.direction), work(material->work)
{
    for (int i = 0; i < 3; ++i)
        weights[i] = ray.weights[i] * triangle->invAxis;
}

VN_Vector vn_surfaceNormal(const vn_Surface &surface, bool smooth)
{
    const VN_RVertex *const(&vertex)[3] = surface.triangle->vertex;
    if (!smooth)
        return vertex[0]->camNormal;
    const float(&w)[3] = surface.weights;
    return vn_unit(w[0] * vertex[0]->camNormal + w[1] * vertex[1]->camNormal + w[2] * vertex[2]->camNormal);
}

// The textures get the surface and the normal by reference, one after the other: the solid one,
// the material's chain, then the model's. A solid texture of the material replaces the model's,
// while the 2D chains of both are applied.
static void applyTextures(vn_Surface &surface, VN_Vector &normal)
{
    const __VN_Material &material = *surface.material;
    const __VN_Model *model = surface.model;
    if (VN_ren.do3dtxt) {
        const __VN_Texture3D *solid = material.texture3D ? material.texture3D
                                      : model            ? model->txt3D
                                                         : nullptr;
        if (solid)
            vn_shade3dTexture(surface, *solid, &normal);
    }
    if (!VN_ren.do2dtxt)
        return;

    const float invSum = float(1 / (double(surface.weights[0]) + surface.weights[1] + surface.weights[2]));
    // The number runs on over both chains and also counts the reflection maps that are skipped:
    // after one reflection map and one other map in the material, the model's first texture gets
    // pair 2.
    int pair = 0; // reflection maps have one too
    for (__VN_LclMap *first : {material.texture2D, model ? model->txt : nullptr})
        for (__VN_LclMap *texture = first; texture; texture = texture->next, ++pair)
            if (texture->method != VN_T2D_TRACED_REFLECTION && texture->method != VN_T2D_REFLECTION)
                vn_shade2dTexture(surface, *texture, pair, invSum, normal);
}

// ---- Light

static void add(VN_RGBA &sum, const VN_RGBA &colour, const VN_RGBA &light, float part)
{
    sum.red += colour.red * light.red * part;
    sum.green += colour.green * light.green * part;
    sum.blue += colour.blue * light.blue * part;
}

static void dim(VN_RGBA &light, float part)
{
    light.red *= part;
    light.green *= part;
    light.blue *= part;
}

// How deep a pixel of a shadow map sees; outside the map all is lit.
static float seenAt(const light &source, int row, int column)
{
    // Minus infinity makes the test q.z < seenAt fail in mapShadow, which takes a missing map or a
    // pixel outside as lit.
    const int size = source.mapResolution;
    return source.map && row >= 0 && row < size && column >= 0 && column < size ? source.map[row][column]
                                                                                : -HUGE_VALF;
}

static float mapShadow(const light &source, const VN_Vector &point)
{
    VN_Vector q;
    vn_cameraToLight(&point, source.depthMatrix, source.mapProjection, &q);
    // The negated test also catches NaN. It keeps the conversions to int below in range, since a
    // float that is too large has no defined int value.
    if (!(fabsf(q.x) < 1e6f && fabsf(q.y) < 1e6f))
        return 1;

    const int row = int(q.y), column = int(q.x);
    if (!(q.z < seenAt(source, row, column)))
        return 1;
    if (source.shadowType == VN_SHADOW_MAP)
        return source.umbra;

    // The part of a window around it that is lit
    const int size = source.mapResolution, radius = source.filterRadius,
              step = std::max(source.filterStep, 1);
    const int rowEnd = std::min(row + radius + 1, size - 1),
              columnEnd = std::min(column + radius + 1, size - 1);
    int count = 0, lit = 0;
    for (int r = std::max(row - radius, 0); r < rowEnd; r += step)
        for (int c = std::max(column - radius, 0); c < columnEnd; c += step, ++count)
            lit += source.map[r][c] < q.z;
    if (count == 0)
        return 1;
    // umbra is the light that remains in full shadow, and the lit part fills up the rest: umbra
    // 0.2, filterFactor 1 and 3 of 9 samples lit give 0.2 + 0.333 * 0.8 = 0.467.
    const double part = source.umbra + double(lit) * source.filterFactor / count * (1 - source.umbra);
    return float(std::clamp(part, 0.0, 1.0));
}

// A round surface is made of flat triangles. Near the border of its dark side these would shade one another in steps,
// so the way to a light begins on the round surface: where the planes lie that touch it at the corners.
static VN_Vector onRoundSurface(const vn_Lit &lit)
{
    const vn_Surface &surface = lit.surface;
    if (!(surface.triangle->renderFlags & VN_RENDER_SMOOTH))
        return surface.point;

    VN_Vector point = surface.point;
    const float side = lit.isBack ? -1 : 1;
    for (int i = 0; i < 3; ++i) {
        const VN_RVertex &corner = *surface.triangle->vertex[i];
        // The height is measured from the corner's tangent plane along its normal. Only a point
        // below the plane, as seen from the side that the ray meets, is lifted, so hollow surfaces
        // keep theirs. With height -0.3 at all corners, equal normals and weights that add up to
        // 1, the point rises by 0.3.
        const float height = dot(surface.point - corner.camPosition, corner.camNormal);
        if (height * side < 0)
            point -= surface.weights[i] * height * corner.camNormal;
    }
    return point;
}

// Returns true and fills shine if the light reaches this side of the surface, shadows not counted.
// After false, shine may be half filled and must not be used.
bool vn_shines(const light &source, const vn_Lit &lit, vn_Shine &shine)
{
    auto &[towards, distance, arriving] = shine;
    distance = 100000;
    if (source.type == VN_LIGHT_INFINITE || source.type == VN_LIGHT_SUN) {
        towards = source.direction;
        if (fabsf(towards.x) < 0.0001f && fabsf(towards.y) < 0.0001f && fabsf(towards.z) < 0.0001f)
            return false;
    } else {
        towards = source.renPosition - lit.surface.point;
        distance = sqrtf(dot(towards, towards));
        // A point exactly at the light keeps a zero vector: nothing is divided by 0, and the dot
        // product below is 0, which refuses the light.
        if (distance != 0)
            towards *= 1 / distance;
    }
    if (!(dot(lit.normal, towards) >= 0.0001f))
        return false;

    arriving = source.colour;
    if (source.falloffOn) {
        if (distance > source.end)
            return false;
        // Between start and end the light falls evenly: with start 10 and end 20, a point at 15
        // gets half. Equal values cannot cause a division by 0, since a distance beyond end has
        // already returned.
        if (distance > source.start)
            dim(arriving, 1 - (distance - source.start) / (source.end - source.start));
    }
    if (source.type == VN_LIGHT_SPOT) {
        const float cosine = -dot(source.spotDir, towards);
        if (cosine < 0 || cosine <= source.outerCos)
            return false;
        if (cosine < source.innerCos)
            dim(arriving, 1 - (cosine - source.innerCos) / source.cosSpan);
    }
    return true;
}

VN_Ray vn_wayToLight(const vn_Lit &lit, const vn_Shine &shine)
{
    VN_Ray ray = {};
    ray.origin = onRoundSurface(lit);
    ray.direction = shine.towards;
    ray.t = shine.distance;
    tree *cell = vn_search(ray.origin, VN_database.bspRoot);
    ray.cell = cell ? cell : lit.ray.cell; // the round surface may bulge out of the scene's box
    return ray;
}

// isBack must be declared before normal, whose initializer reads it. The side is decided by the
// flat triangle and not by the normal passed in, so a texture that bends the normal cannot turn
// the surface over.
vn_Lit::vn_Lit(const vn_Surface &surface, const VN_Ray &ray, const VN_Vector &own)
    : surface(surface), ray(ray), isBack(dot(surface.triangle->normal, ray.direction) > 0.0001f),
      normal(isBack ? -own : own)
{
}

// What stands before a light, by its number, takes its share.
static void castShadow(const light &source, int number, const vn_Lit &lit, vn_Shine &shine)
{
    if (source.shadowType == VN_SHADOW_TRACED) {
        // In obstacles 0 means that nothing is known, which also holds for lights from mostLights
        // on. 1 + VN_CLEAR says that the way is free and saves the ray; other values are handed to
        // vn_sTrace.
        const vn_Foreseen *foreseen = lit.ray.foreseen;
        const int known = foreseen && number < vn_Foreseen::mostLights ? foreseen->obstacles[number] : 0;
        if (known == 1 + VN_CLEAR)
            return;
        VN_Ray ray = vn_wayToLight(lit, shine);
        const VN_RGBA passed = vn_sTrace(&ray, lit.surface.triangle, shine.distance, &source, known);
        shine.arriving.red *= passed.red;
        shine.arriving.green *= passed.green;
        shine.arriving.blue *= passed.blue;
    } else if (source.shadowType == VN_SHADOW_MAP || source.shadowType == VN_SHADOW_FILTERED_MAP) {
        dim(shine.arriving, mapShadow(source, lit.surface.point));
    }
}

// Highlights make a transparent surface denser.
static void cover(float &alpha, const VN_RGBA &colour, float part)
{
    // The gain is scaled by alpha itself, so what is fully clear stays clear: alpha 0.4, a mean
    // colour of 0.5 and part 1 give 0.6.
    if (!vn_renNoSpecAlpha)
        alpha = std::min(1.0f, alpha + (colour.red + colour.green + colour.blue) / 3 * alpha * part);
}

static void addHighlight(vn_Lit &lit, const VN_Vector &towards, const VN_RGBA &light, float &alpha)
{
    const float least = 0.0001f;
    const __VN_Material &material = *lit.surface.material;
    const VN_RGBA &specular = lit.surface.work.specular;
    const VN_Vector half = vn_unit(towards - lit.ray.direction);
    const float cosine = dot(lit.normal, half);
    if (!(cosine >= least))
        return;
    const float strength = vn_power(material.specularTable, cosine);
    if (!(strength >= 0.000001f))
        return;

    if (material.shadingModel == VN_SHADING_PHONG) {
        add(lit.colour, specular, light, strength);
        cover(alpha, specular, strength);
        return;
    }

    // Blinn's: small facets shade each other.
    const VN_Vector eye = -lit.ray.direction;
    const float eyeHalf = dot(eye, half), eyeNormal = dot(lit.normal, eye);
    if (!(fabsf(eyeHalf) >= least && fabsf(eyeNormal) >= least))
        return;
    const float open = 2 * cosine / eyeHalf;
    // The smallest term wins: 1 for open facets, the second for light blocked on its way to the
    // eye, the third for light blocked before it arrives. With cosine 1, and eyeHalf, eyeNormal
    // and the light's cosine all 0.5, open is 4 and both products are 2, so 1 wins and part is
    // twice the strength.
    const float part =
        strength * std::min({1.0f, open * eyeNormal, open * dot(lit.normal, towards)}) / eyeNormal;
    const VN_RGBA shine = {specular.red * part, specular.green * part, specular.blue * part, 0};
    add(lit.colour, shine, light, 1);
    cover(alpha, shine, strength);
}

static void addLights(vn_Lit &lit, float &alpha)
{
    const int model = lit.surface.material->shadingModel;
    int number = 0;
    // The number counts every light in the list, also those skipped below, because castShadow
    // looks up the foreseen obstacles by it.
    for (const light *source = VN_database.lights; source; source = source->next, ++number) {
        vn_Shine shine;
        if (!source->visible || !vn_lightReaches(source, lit.surface.triangle->elemIndex) ||
            !vn_shines(*source, lit, shine))
            continue;
        if (VN_ren.doshadow)
            castShadow(*source, number, lit, shine);
        add(lit.colour, lit.surface.work.diffuse, shine.arriving, dot(lit.normal, shine.towards));
        if (model == VN_SHADING_PHONG || model == VN_SHADING_BLINN)
            addHighlight(lit, shine.towards, shine.arriving, alpha);
    }
}

// The simplest model: one normal, no shadows, and every light shines as if from far away.
static VN_RGBA faceDiffuse(const vn_Surface &surface)
{
    VN_RGBA colour = surface.work.ambient;
    // Unlike lit.normal, this normal is not turned towards the ray, so both sides of a face get
    // the same light.
    const VN_Vector &normal = surface.triangle->vertex[0]->camNormal;
    for (const light *source = VN_database.lights; source; source = source->next) {
        const float cosine = dot(normal, source->direction);
        if (source->visible && vn_lightReaches(source, surface.triangle->elemIndex) && cosine >= 0.0001f)
            add(colour, surface.work.diffuse, source->colour, cosine);
    }
    return colour;
}

// ---- Distance

// How blurred a depth is: 0 where the picture is sharp, above 0 before that, below 0 behind.
static float blurAt(float z)
{
    const VN_Camera &camera = VN_database.camera;
    // This number marks a picture without depth of field; vn_shade compares with it before it
    // compares blurs.
    if (camera.dofType == 0)
        return -100000;
    if (z > camera.nearDepth)
        return std::min((z - camera.nearDepth) * float(VN_database.dofRadius), -camera.blurDepth);
    if (z > camera.farDepth)
        return 0;
    // The blur grows evenly from 0 at farDepth up to blurDepth and stays there: with farDepth -10
    // and blurDepth -30, z -20 gives 0.5 * -30 = -15.
    if (z > camera.blurDepth)
        return (z - camera.farDepth) / (camera.blurDepth - camera.farDepth) * camera.blurDepth;
    return camera.blurDepth;
}

static void fadeOut(VN_RGBA &colour, float pathLength)
{
    const VN_Fade &fade = VN_ren.fade;
    if (!fade.fadactiv || !(pathLength > fade.fdwstrt))
        return;
    // The share of the fade colour: with fdwstrt 10 and fdrate 0.05, a path of 20 gives 0.5.
    // Beyond fdwstop it stays at fdalpha.
    const float f = pathLength > fade.fdwstop ? fade.fdalpha : (pathLength - fade.fdwstrt) * fade.fdrate;
    colour.red = f * fade.fdred + (1 - f) * colour.red;
    colour.green = f * fade.fdgreen + (1 - f) * colour.green;
    colour.blue = f * fade.fdblue + (1 - f) * colour.blue;
}

// ---- All together

// No number, as from a damaged file, is black.
static float clampPart(float part)
{
    return part > 0 ? std::min(part, 1.0f) : 0;
}

static VN_RGBAZO result(const VN_RGBA &colour, float alpha, float z, float o)
{
    return {clampPart(colour.red), clampPart(colour.green), clampPart(colour.blue), clampPart(alpha), z, o};
}

VN_RGBAZO vn_shade(VN_Ray *ray, VN_RGBAZO behind, int eye, int nested)
{
    // A ray from the eye starts its path anew, others add to the length they bring along. Below,
    // only fade and fog depend on it, so it is left alone when both are off.
    if (VN_ren.fade.fadactiv || VN_ren.fog.fogactiv)
        ray->pathLength = eye ? ray->t : ray->pathLength + ray->t;

    const vn_Foreseen *foreseen = ray->foreseen;
    vn_Surface surface = foreseen ? foreseen->surface : vn_Surface(*ray);
    const __VN_Material &material = *surface.material;
    const uint32_t flags = surface.triangle->renderFlags;

    float o = blurAt(surface.point.z);
    // The stronger blur of the two counts, whatever its sign, so a sharp pane does not hide that
    // the things behind it are blurred.
    if (eye && o != -100000 && behind.o != -100000 && fabsf(behind.o) > fabsf(o))
        o = behind.o;
    // Shadow rays fall back on this cell when their start lies outside the scene's box, so it must
    // be set before the lights are added.
    if (eye && VN_database.bspRoot)
        ray->cell = vn_search(surface.point, VN_database.bspRoot);

    VN_Vector normal = foreseen ? foreseen->normal : vn_surfaceNormal(surface, flags & VN_RENDER_SMOOTH);
    const bool textured = flags & VN_RENDER_TEXTURED && VN_ren.dotxt;
    VN_MatSample &work = surface.work;
    if (textured) {
        work.ambient = work.lit;
        work.diffuse = material.diffuse;
        work.specular = material.specular;
        work.reflect = material.reflect;
        work.opacity = 1 - material.transp;
        work.refraction = material.refraction;
    }
    if (material.shadingModel == VN_SHADING_VERTEX_COLOUR)
        vn_setMtlDiffuseFromVertexColor(surface);
    if (textured)
        applyTextures(surface, normal);

    vn_Lit lit(surface, *ray, normal);

    float opacity = 1;
    if (flags & VN_RENDER_SEE_THROUGH) {
        opacity = work.opacity * work.blurFraction;
        if (material.staticBlur)
            opacity *= vn_power(material.decayTable, fabsf(dot(vn_unit(ray->direction), lit.normal)));
        // For a ray from the eye, the caller has passed in what lies behind, and only a refractive
        // surface has to replace it. Other rays look for it here.
        if (opacity < 0.999f && (flags & VN_RENDER_REFRACTIVE || !eye) && VN_ren.dorefrct)
            behind = vn_refract(ray, &material, work.refraction, surface.point, normal, nested);
        // Nothing of the surface is left to see, so lights and fog are skipped, and depth and blur
        // come from what lies behind.
        if (opacity < 0.0001f)
            return result({behind.r, behind.g, behind.b, 0}, behind.a, behind.z, behind.o);
    }

    const float covered = opacity + behind.a - behind.a * opacity;
    float alpha = covered;
    switch (material.shadingModel) {
    case VN_SHADING_CONSTANT:
    case VN_SHADING_VERTEX_COLOUR:
        lit.colour = work.diffuse;
        break;
    case VN_SHADING_FACE_DIFFUSE:
        // This model leaves before reflection, fade, fog and the mix with the colour behind; only
        // its alpha takes that into account.
        return result(faceDiffuse(surface), covered, surface.point.z, o);
    case VN_SHADING_PHONG:
    case VN_SHADING_BLINN:
        // Highlights shall raise the surface's own opacity only, so behind.a is left out until the
        // end. Without highlights, opacity 0.5 and behind.a 0.5 then give 0.5 + 0.5 * 0.5 = 0.75,
        // the same as covered.
        alpha = opacity;
        [[fallthrough]];
    default:
        lit.colour = work.ambient;
        addLights(lit, alpha);
    }

    VN_RGBA &colour = lit.colour;
    if (flags & (VN_RENDER_MAPPED_REFLECTION | VN_RENDER_TRACED_REFLECTION) && VN_ren.doreflct) {
        // The reflection needs the normal on the side that the ray meets, while vn_refract gets it
        // as it was before vn_Lit turned it.
        const VN_RGBAZO seen = vn_reflect(ray, &material, surface.point, lit.normal, behind, nested);
        const float k = work.reflect;
        colour.red = k * seen.r + (1 - k) * colour.red;
        colour.green = k * seen.g + (1 - k) * colour.green;
        colour.blue = k * seen.b + (1 - k) * colour.blue;
    }
    // Fade and fog lie over the reflection, so they come after it. They come before the mix with
    // what lies behind, so that they change only the surface's own share.
    fadeOut(colour, ray->pathLength);
    if (VN_ren.fog.fogactiv && ray->pathLength > VN_ren.fog.fostrt)
        vn_fog(ray, surface.point, &colour);

    if (flags & VN_RENDER_SEE_THROUGH && opacity < 0.999f) {
        colour.red = (1 - opacity) * behind.r + opacity * colour.red;
        colour.green = (1 - opacity) * behind.g + opacity * colour.green;
        colour.blue = (1 - opacity) * behind.b + opacity * colour.blue;
        alpha += behind.a * (1 - alpha);
    }
    return result(colour, alpha, surface.point.z, o);
}

VN_RGBAZO VN_shade(VN_Ray *ray, VN_RGBAZO behind, int eye)
{
    return vn_shade(ray, behind, eye, 0);
}
