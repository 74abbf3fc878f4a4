// What the lights do to a surface where a ray meets it.

#include <math.h>

#include <algorithm>

#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/matter/render/framestate.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/render/rendertri.h"
#include "core/render/frame.h"
#include "core/render/ray/box_tree.h"
#include "core/render/ray/space_tree.h"
#include "core/render/shading/secondary_rays.h"
#include "core/render/shading/shading.h"
#include "core/render/shading/shadow_map.h"
#include "core/system/vector_operators.h"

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

// ---- What arrives

vn_Lit::vn_Lit(const vn_Surface &surface, const VN_Ray &ray, const VN_Vector &own)
    : surface(surface), ray(ray), isBack(dot(surface.facing, ray.direction) > 0.0001f),
      normal(isBack ? -own : own)
{
}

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
        if (distance != 0)
            towards *= 1 / distance;
    }
    if (!(dot(lit.normal, towards) >= 0.0001f))
        return false;

    arriving = source.colour;
    if (source.falloffOn) {
        if (distance > source.end)
            return false;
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

// ---- Shadows

// How deep a pixel of a shadow map sees; outside the map all is lit.
static float seenAt(const light &source, int row, int column)
{
    const int size = source.mapSize;
    return source.map && row >= 0 && row < size && column >= 0 && column < size ? source.map[row][column]
                                                                                : -HUGE_VALF;
}

static float mapShadow(const light &source, const VN_Vector &point)
{
    VN_Vector q;
    vn_cameraToLight(&point, source.depthMatrix, source.mapProjection, &q);
    if (!(fabsf(q.x) < 1e6f && fabsf(q.y) < 1e6f))
        return 1;

    const int row = int(q.y), column = int(q.x);
    if (!(q.z < seenAt(source, row, column)))
        return 1;
    if (source.shadowType == VN_SHADOW_MAP)
        return source.umbra;

    // The part of a window around it that is lit
    const int size = source.mapSize, radius = source.filterRadius, step = source.frameStep;
    const int rowEnd = std::min(row + radius + 1, size - 1),
              columnEnd = std::min(column + radius + 1, size - 1);
    int count = 0, lit = 0;
    for (int r = std::max(row - radius, 0); r < rowEnd; r += step)
        for (int c = std::max(column - radius, 0); c < columnEnd; c += step, ++count)
            lit += source.map[r][c] < q.z;
    if (count == 0)
        return 1;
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
        const float height = dot(surface.point - corner.camPosition, corner.camNormal);
        if (height * side < 0)
            point -= surface.weights[i] * height * corner.camNormal;
    }
    return point;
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

// What stands before a light, by its number, takes its share.
static void castShadow(const light &source, int number, const vn_Lit &lit, vn_Shine &shine)
{
    if (source.shadowType == VN_SHADOW_TRACED) {
        const vn_SecondaryHits *secondaryHits = lit.ray.secondaryHits;
        const int known =
            secondaryHits && number < vn_SecondaryHits::mostLights ? secondaryHits->obstacles[number] : 0;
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

// ---- What the surface makes of it

// Highlights make a transparent surface denser.
static void cover(float &alpha, const VN_RGBA &colour, float part)
{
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
    const float part =
        strength * std::min({1.0f, open * eyeNormal, open * dot(lit.normal, towards)}) / eyeNormal;
    const VN_RGBA shine = {specular.red * part, specular.green * part, specular.blue * part, 0};
    add(lit.colour, shine, light, 1);
    cover(alpha, shine, strength);
}

void vn_addLights(vn_Lit &lit, float &alpha)
{
    const int model = lit.surface.material->shadingModel;
    const bool isBent = lit.surface.triangle->renderFlags & VN_RENDER_TEXTURED;
    const vn_SecondaryHits *known = isBent ? nullptr : lit.ray.secondaryHits;
    int number = 0;
    for (const light *source = VN_database.lights; source; source = source->next, ++number) {
        vn_Shine shine;
        if (known && number < vn_SecondaryHits::mostLights && known->obstacles[number])
            shine = known->shines[number];
        else if (!source->visible || !vn_lightReaches(source, lit.surface.triangle->elemIndex) ||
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
VN_RGBA vn_faceDiffuse(const vn_Surface &surface)
{
    VN_RGBA colour = surface.work.ambient;
    const VN_Vector &normal = surface.triangle->vertex[0]->camNormal;
    for (const light *source = VN_database.lights; source; source = source->next) {
        const float cosine = dot(normal, source->direction);
        if (source->visible && vn_lightReaches(source, surface.triangle->elemIndex) && cosine >= 0.0001f)
            add(colour, surface.work.diffuse, source->colour, cosine);
    }
    return colour;
}
