// The light on a surface at a ray's hit.

#include <math.h>

#include <algorithm>

#include "core/geometry/render_triangle.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/matter/render/framestate.h"
#include "core/matter/render/rencontrol.h"
#include "core/render/frame.h"
#include "core/render/ray/box_tree.h"
#include "core/render/ray/space_tree.h"
#include "core/render/shading/secondary_rays.h"
#include "core/render/shading/shading.h"
#include "core/render/shading/shadow_map.h"
#include "core/system/vector_operators.h"

// ---- Light that arrives

vn_LitPoint::vn_LitPoint(const vn_Surface &surface, const VN_Ray &ray, const VN_Vector &surfaceNormal)
    : surface(surface), ray(ray), isBack(vn_isBack(surface.facing, ray.direction)),
      normal(isBack ? -surfaceNormal : surfaceNormal)
{
}

bool vn_shines(const light &source, const vn_LitPoint &lit, vn_Shine &shine)
{
    return vn_shinesOn(source, lit.surface.point, lit.normal, shine);
}

// ---- Shadows

// The depth in a pixel of a shadow map; outside the map everything is lit.
static float depthInMap(const light &source, int row, int column)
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
    if (!(q.z < depthInMap(source, row, column)))
        return 1;
    if (source.shadowType == VN_SHADOW_MAP)
        return source.umbra;

    // The lit part of a window around the pixel
    const int size = source.mapSize, radius = source.filterRadius, step = source.frameStep;
    const int rowEnd = std::min(row + radius + 1, size - 1),
              columnEnd = std::min(column + radius + 1, size - 1);
    int count = 0, lit = 0;
    for (int r = std::max(row - radius, 0); r < rowEnd; r += step)
        for (int c = std::max(column - radius, 0); c < columnEnd; c += step, ++count)
            lit += source.map[r][c] < q.z;
    if (count == 0)
        return 1;
    const double fraction = source.umbra + double(lit) * source.filterFactor / count * (1 - source.umbra);
    return float(std::clamp(fraction, 0.0, 1.0));
}

vn_ShadowOrigin vn_shadowOriginOf(const vn_LitPoint &lit)
{
    const vn_Surface &surface = lit.surface;
    vn_ShadowOrigin shadowOrigin = {
        surface.triangle, surface.point, lit.isBack ? -surface.facing : surface.facing, {}};
    if (!(surface.triangle->renderFlags & VN_RENDER_SMOOTH))
        return shadowOrigin;

    const VN_RVertex *const(&vertex)[3] = surface.triangle->vertex;
    const VN_Vector corners[3] = {vertex[0]->camPosition, vertex[1]->camPosition, vertex[2]->camPosition},
                    normals[3] = {vertex[0]->camNormal, vertex[1]->camNormal, vertex[2]->camNormal};
    shadowOrigin.bulge = vn_bulge(surface.point, corners, normals, surface.weights, lit.isBack);
    return shadowOrigin;
}

static VN_Ray rayFrom(const VN_Vector &origin, const vn_Shine &shine)
{
    VN_Ray ray = {};
    ray.origin = origin;
    ray.direction = shine.towards;
    ray.t = shine.distance;
    return ray;
}

VN_Ray vn_firstShadowRay(const vn_ShadowOrigin &shadowOrigin, const vn_Shine &shine)
{
    VN_Ray ray = rayFrom(shadowOrigin.point, shine);
    if (vn_grazes(shadowOrigin.up, shine.towards))
        vn_layAlongTriangle(shadowOrigin.up, shadowOrigin.bulge, ray.direction, ray.t);
    return ray;
}

static VN_RGBA lightAlong(VN_Ray ray, const light &source, const vn_ShadowOrigin &shadowOrigin,
                          int firstObstacle)
{
    ray.cell = vn_search(ray.origin, VN_database.bspRoot);
    if (!ray.cell) // the round surface may bulge out of the scene's box
        ray.cell = vn_search(shadowOrigin.point, VN_database.bspRoot);
    return vn_sTrace(&ray, shadowOrigin.triangle, ray.t, &source, firstObstacle);
}

// Computes how much of the light passes. The flat triangles of a round surface would shade each other in steps: so if
// only triangles that touch this one are in the way, the ray begins on the round surface. All others shade the triangle
// itself, since they may stand on a large side between bevels, which has the normals of a round surface, too.
static VN_RGBA passedLight(const light &source, const vn_ShadowOrigin &shadowOrigin, const vn_Shine &shine,
                           int firstObstacle)
{
    const VN_Ray ray = vn_firstShadowRay(shadowOrigin, shine);
    const bool isGrazing = vn_grazes(shadowOrigin.up, shine.towards);

    // In smoke and glass, most rays meet transparent surfaces alone: one search is enough for them.
    if (!firstObstacle && !isGrazing && !source.selective &&
        shadowOrigin.triangle->renderFlags & VN_RENDER_SEE_THROUGH) {
        const VN_RGBA passed = lightAlong(ray, source, shadowOrigin, /*firstObstacle=*/0);
        if (std::max({passed.red, passed.green, passed.blue}) > source.umbra)
            return passed;
    }

    bool isShaded = firstObstacle == 1 + VN_OPAQUE;
    if (!firstObstacle) { // this search also finds models that the light does not light
        firstObstacle = 1 + vn_boxTreeObstacle(VN_database.boxes, &ray, shadowOrigin.triangle, vn_rayMargin);
        isShaded = firstObstacle == 1 + VN_OPAQUE &&
                   (!source.selective || vn_isBlocked(ray, shadowOrigin.triangle, source));
    }
    const bool isPassable = firstObstacle == 1 + VN_NO_OBSTACLE || firstObstacle == 1 + VN_SEE_THROUGH;
    if (isShaded || (isPassable && !isGrazing))
        return lightAlong(ray, source, shadowOrigin, firstObstacle);
    return lightAlong(rayFrom(shadowOrigin.onRoundSurface(), shine), source, shadowOrigin,
                      /*firstObstacle=*/0);
}

void vn_castTracedShadow(const light &source, const vn_ShadowOrigin &shadowOrigin, int firstObstacle,
                         vn_Shine &shine)
{
    if (!VN_database.boxes)
        return;
    const VN_RGBA passed = passedLight(source, shadowOrigin, shine, firstObstacle);
    shine.arriving.red *= passed.red;
    shine.arriving.green *= passed.green;
    shine.arriving.blue *= passed.blue;
}

void vn_castMappedShadow(const light &source, const VN_Vector &point, vn_LightOf<VN_Vector> &arriving)
{
    if (source.shadowType == VN_SHADOW_MAP || source.shadowType == VN_SHADOW_FILTERED_MAP)
        vn_dim(arriving, mapShadow(source, point));
}

// Reduces the light by its shadow. `number` is the light's index in the frame.
static void castShadow(const light &source, int number, const vn_LitPoint &lit, vn_Shine &shine)
{
    if (source.shadowType != VN_SHADOW_TRACED)
        return vn_castMappedShadow(source, lit.surface.point, shine.arriving);

    const vn_SecondaryHits *secondaryHits = lit.ray.secondaryHits;
    const int firstObstacle =
        secondaryHits && number < vn_SecondaryHits::mostLights ? secondaryHits->obstacles[number] : 0;
    vn_castTracedShadow(source, vn_shadowOriginOf(lit), firstObstacle, shine);
}

void vn_addLights(vn_LitPoint &lit, float &alpha)
{
    const vn_Surface &surface = lit.surface;
    const bool hasTexture = surface.triangle->renderFlags & VN_RENDER_TEXTURED;
    const vn_SecondaryHits *known = hasTexture ? nullptr : lit.ray.secondaryHits;
    int number = 0;
    for (const light *source = VN_database.lights; source; source = source->next, ++number) {
        vn_Shine shine;
        if (known && number < vn_SecondaryHits::mostLights && known->obstacles[number])
            shine = known->shines[number];
        else if (!source->visible || !vn_lightReaches(source, surface.triangle->elemIndex) ||
                 !vn_shines(*source, lit, shine))
            continue;
        if (VN_ren.doshadow)
            castShadow(*source, number, lit, shine);
        vn_addLight(*surface.material, surface.work, lit.ray.direction, lit.normal, shine, true, lit.colour,
                    alpha);
    }
}

// The simplest model: one normal for each triangle, no shadows, and all lights count as infinitely far away.
VN_RGBA vn_faceDiffuse(const vn_Surface &surface)
{
    VN_RGBA colour = surface.work.ambient;
    const VN_Vector &normal = surface.triangle->vertex[0]->camNormal;
    for (const light *source = VN_database.lights; source; source = source->next) {
        const float cosine = dot(normal, source->direction);
        if (source->visible && vn_lightReaches(source, surface.triangle->elemIndex) && cosine >= 0.0001f)
            vn_add(colour, surface.work.diffuse, source->colour, cosine, true);
    }
    return colour;
}
