// Traced rays: the surfaces that reflection and refraction show, and the light that reaches a point.

#include <float.h>
#include <math.h>

#include <algorithm>
#include <vector>

#include "core/geometry/render_triangle.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/matter/render/framestate.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture_effects.h"
#include "core/model/model.h"
#include "core/render/ray.h"
#include "core/render/ray/box_tree.h"
#include "core/render/ray/coinciding_surfaces.h"
#include "core/render/ray/space_tree.h"
#include "core/render/shading/shadow_map.h"
#include "core/render/shading/surface.h"
#include "core/system/vector_operators.h"

// Whether cells are needed: for lights that light only some models, and for statistics.
static bool needsCells()
{
    for (const light *source = VN_database.lights; source; source = source->next)
        if (source->visible && source->selective && source->shadowType == VN_SHADOW_TRACED)
            return true;
    return VN_ren.treestat || VN_ren.memstat;
}

void vn_binTracedTriangles()
{
    VN_database.boxes = vn_boxTreeOf(VN_database.traced);
    if (needsCells())
        vn_binInCells();
}

static void setInverse(VN_Ray &ray)
{
    const VN_Vector &d = ray.direction;
    ray.invDirection = {float(1 / double(d.x)), float(1 / double(d.y)), float(1 / double(d.z))};
}

// Follows a ray from cell to cell. With very large coordinates, the margin is lost in rounding and the ray doesn't
// advance: it ends then.
class CellWalk
{
  public:
    explicit CellWalk(VN_Ray &ray) : ray(ray) { setInverse(ray); }

    float entry = 0, exit = 0; // distances at which the ray enters and leaves its current cell

    void findExit()
    {
        entry = exit;
        next = vn_cellExit(&ray, &beyond);
        exit = ray.t;
        nbStuckSteps = exit > entry ? 0 : nbStuckSteps + 1;
    }

    bool enterNextCell()
    {
        ray.cell = next == VN_database.outside || nbStuckSteps > 8 ? nullptr : vn_search(beyond, next);
        return ray.cell;
    }

  private:
    VN_Ray &ray;
    VN_Vector beyond;
    tree *next;
    int nbStuckSteps = 0;
};

static bool traceCells(VN_Ray &ray, tn *from)
{
    if (!ray.cell)
        return false;

    CellWalk walk(ray);
    do {
        walk.findExit();
        for (const struct link *link = ray.cell->links; link; link = link->next)
            if (!(link->triangle->renderFlags & (VN_RENDER_HIDDEN_FROM_RAYS | VN_RENDER_DEGENERATE)))
                VN_Intersect(&ray, link->triangle, from, vn_sightMargin);
        if (ray.t < walk.exit)
            return true;
    } while (walk.enterNextCell());
    return false;
}

int vn_trace(VN_Ray *ray, tn *from)
{
    if (!VN_database.boxes)
        return traceCells(*ray, from);

    ray->t = FLT_MAX;
    if (!vn_boxTreeTrace(VN_database.boxes, ray, from, vn_sightMargin))
        return 0;
    ray->cell = vn_search(ray->origin + ray->t * ray->direction, VN_database.bspRoot);
    return 1;
}

bool vn_traceThrough(const VN_Ray &before, VN_Ray *ray)
{
    VN_Ray below = before;
    if (!before.isCrowded || !VN_database.boxes || !vn_boxTreeBelow(VN_database.boxes, &below))
        return vn_trace(ray, before.triangle);

    ray->t = 0;
    std::copy_n(below.weights, 3, ray->weights);
    ray->triangle = below.triangle;
    ray->isCrowded = below.isCrowded;
    return true;
}

// ---- Shadows

// Applies the textures of a transparent surface between light and point, as the render shows them, but without bumps.
static void textureObstacle(vn_Surface &surface)
{
    const __VN_Material &material = *surface.material;
    surface.work.diffuse = material.diffuse;
    surface.work.opacity = 1 - material.transp;

    if (VN_ren.do3dtxt && material.texture3D)
        vn_shade3dTexture(surface, *material.texture3D, /*normal=*/nullptr);
    int pair = 0;
    for (__VN_LclMap *first : {material.texture2D, surface.model ? surface.model->txt : nullptr})
        for (__VN_LclMap *texture = first; texture; texture = texture->next, ++pair)
            if (VN_ren.do2dtxt &&
                (texture->effectOn[VN_EFFECT_DIFFUSE] || texture->effectOn[VN_EFFECT_TRANSPARENCY]))
                vn_shadow2dTexture(surface, *texture, pair);
    if (VN_ren.do3dtxt && surface.model && surface.model->txt3D)
        vn_shade3dTexture(surface, *surface.model->txt3D, /*normal=*/nullptr);
}

// Filters light through a surface: a half-transparent one passes its own colour, a fully transparent one white.
static void filter(VN_RGBA &light, const VN_Ray &ray)
{
    vn_Surface surface(ray);
    const __VN_Material &material = *surface.material;
    const uint32_t flags = surface.triangle->renderFlags;
    if (material.shadingModel == VN_SHADING_VERTEX_COLOUR)
        vn_setMtlDiffuseFromVertexColor(surface);
    if (flags & VN_RENDER_SHADOW_TEXTURE)
        textureObstacle(surface);
    if (!(flags & (VN_RENDER_TRANSPARENT | VN_RENDER_REFRACTIVE)) && !material.staticBlur)
        return;

    float opacity = surface.work.opacity * surface.work.blurFraction;
    if (material.staticBlur)
        opacity *= vn_power(material.decayTable,
                            fabsf(dot(ray.direction, vn_surfaceNormal(surface, flags & VN_RENDER_SMOOTH))));
    const float passed = std::max(1 - opacity, 0.0f), white = std::max(2 * passed - 1, 0.0f),
                own = std::min(2 * passed, 1.0f) - white;
    const VN_RGBA &colour = surface.work.diffuse;
    light.red *= own * colour.red + white;
    light.green *= own * colour.green + white;
    light.blue *= own * colour.blue + white;
}

// The smallest distance at which the next surface is searched. Far away, the margin would be lost in rounding.
static float distanceBehind(float t)
{
    return std::max(t + vn_rayMargin, nextafterf(t, FLT_MAX));
}

// Finds the obstacles of a ray one after the other
class Obstacles
{
  public:
    Obstacles(VN_Ray &ray, const tn *from) : ray(ray), last(from) {}

    // Finds the next obstacle nearer than `end`, and stores it in the ray
    bool next(float end, const struct link *links)
    {
        ray.t = end;
        if (VN_database.boxes) {
            if (!vn_boxTreeNextObstacle(VN_database.boxes, &ray, last, beyond))
                return false;
        } else {
            for (const struct link *link = links; link; link = link->next)
                if (!(link->triangle->renderFlags & VN_RENDER_DEGENERATE))
                    VN_Intersect(&ray, link->triangle, const_cast<tn *>(last), beyond);
            if (!(ray.t < end))
                return false;
        }
        last = ray.triangle;
        skip(distanceBehind(ray.t));
        return true;
    }

    void skip(float distance) { beyond = std::max(beyond, distance); }

  private:
    VN_Ray &ray;
    const tn *last;
    float beyond = vn_rayMargin;
};

static bool isOpaque(const tn &triangle)
{
    return !(triangle.renderFlags & VN_RENDER_SEE_THROUGH);
}

bool vn_isBlocked(VN_Ray ray, const tn *from, const light &source)
{
    const float distance = ray.t;
    Obstacles obstacles(ray, from);
    while (obstacles.next(distance, /*links=*/nullptr))
        if (isOpaque(*ray.triangle) && !vn_areAdjacent(*ray.triangle, from) &&
            vn_lightReaches(&source, ray.triangle->elemIndex))
            return true;
    return false;
}

static VN_RGBA inShadow(const light &source, const VN_RGBA &passed)
{
    const float level = source.umbra, rest = 1 - level;
    return {level + rest * passed.red, level + rest * passed.green, level + rest * passed.blue, 1};
}

// The light that is left after each surface
class Passage
{
  public:
    explicit Passage(const light &source) : source(source) {}

    bool isBlocked = false;

    // Returns false if the light doesn't light this model: then the light passes unchanged
    bool addObstacle(const VN_Ray &ray)
    {
        if (!vn_lightReaches(&source, ray.triangle->elemIndex))
            return false;
        isShaded = true;
        isBlocked = isOpaque(*ray.triangle);
        if (!isBlocked)
            filter(passed, ray);
        return true;
    }

    VN_RGBA light() const
    {
        return !isShaded ? passed : inShadow(source, isBlocked ? VN_RGBA{0, 0, 0, 1} : passed);
    }

  private:
    const struct light &source;
    VN_RGBA passed = {1, 1, 1, 1};
    bool isShaded = false;
};

// A model that the light doesn't light hides the surfaces behind it in the same cell.
static VN_RGBA traceByCells(VN_Ray &ray, const tn *from, float distance, const light &source)
{
    Passage passage(source);
    Obstacles obstacles(ray, from);
    CellWalk walk(ray);
    do {
        walk.findExit();
        obstacles.skip(walk.entry - vn_rayMargin);
        const float end = std::min(walk.exit, distance);
        while (!passage.isBlocked && obstacles.next(end, ray.cell->links) && passage.addObstacle(ray)) {
        }
    } while (!passage.isBlocked && !(distance < walk.exit) && walk.enterNextCell());
    return passage.light();
}

// Filters light through transparent surfaces, until what is left is invisible
static VN_RGBA passThrough(VN_Ray &ray, const std::vector<vn_PassedTriangle> &triangles)
{
    VN_RGBA light = {1, 1, 1, 1};
    const tn *last = nullptr;
    float next = 0; // where the next surface may begin; nearer triangles belong to the last one
    for (const vn_PassedTriangle &passed : triangles) {
        if (last && passed.t < next && vn_areOneSurface(*passed.triangle, *last))
            continue;
        ray.t = passed.t;
        std::copy_n(passed.weights, 3, ray.weights);
        ray.triangle = passed.triangle;
        filter(light, ray);
        if (std::max({light.red, light.green, light.blue}) < vn_leastShare)
            return {0, 0, 0, 1};
        last = passed.triangle;
        next = distanceBehind(passed.t);
    }
    return light;
}

VN_RGBA vn_sTrace(VN_Ray *ray, const tn *from, float distance, const light *source, int firstObstacle)
{
    const vn_BoxTree *boxes = VN_database.boxes;
    if (boxes) { // fast for most points, which are fully lit or in plain shadow
        static thread_local std::vector<vn_PassedTriangle> passed;
        ray->t = distance;
        const vn_Obstacle obstacle = firstObstacle && firstObstacle != 1 + VN_SEE_THROUGH
                                         ? vn_Obstacle(firstObstacle - 1)
                                         : vn_boxTreeObstacles(boxes, ray, from, vn_rayMargin, passed);
        if (obstacle == VN_NO_OBSTACLE)
            return {1, 1, 1, 1};
        const auto isLit = [source](const vn_PassedTriangle &obstacle) {
            return vn_lightReaches(source, obstacle.triangle->elemIndex);
        };
        if (!source->selective || (obstacle == VN_SEE_THROUGH && std::ranges::all_of(passed, isLit)))
            return inShadow(*source,
                            obstacle == VN_SEE_THROUGH ? passThrough(*ray, passed) : VN_RGBA{0, 0, 0, 1});
    }
    if (ray->cell)
        return traceByCells(*ray, from, distance, *source);

    Passage passage(*source);
    Obstacles obstacles(*ray, from);
    while (!passage.isBlocked && obstacles.next(distance, /*links=*/nullptr))
        passage.addObstacle(*ray);
    return passage.light();
}
