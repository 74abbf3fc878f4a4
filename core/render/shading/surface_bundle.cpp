/*
 * Colours many ray hits together, in groups of up to eight that share one material and are
 * computed side by side in lanes. The add methods sort hits into these eights; colour() then finds
 * the surfaces, applies textures, adds lights, reflections and air, writes the results and empties
 * the bundle. Lights are handled one after another, since `shine` and `isReached` hold only the
 * current one. Opaque surfaces seen in mirrors go into a nested bundle, `next`, which does the
 * same one level deeper.
 */
#include "core/render/shading/surface_bundle.h"

#include <float.h>
#include <stddef.h>
#include <string.h>

#include <algorithm>

#include "core/geometry/render_triangle.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/matter/render/framestate.h"
#include "core/matter/render/rencontrol.h"
#include "core/render/eight_colours.h"
#include "core/render/ray/space_tree.h"
#include "core/render/render_flags.h"
#include "core/render/shading/shading.h"
#include "core/render/shading/shadow_map.h"

// Compared with an eight's count, this gives a mask of its used lanes: for a count of 3, lanes 0
// to 2 are set and the rest are clear.
constexpr VN_Ints ascending = {0, 1, 2, 3, 4, 5, 6, 7};

constexpr uint32_t reflecting = VN_RENDER_MAPPED_REFLECTION | VN_RENDER_TRACED_REFLECTION;

// Whether a surface can be coloured before those behind it. This isn't the case if it bends rays, or if it is a
// transparent mirror and refraction is switched off: its reflection then shows the surfaces behind.
bool vn_SurfaceBundle::hasLook(const tn &triangle)
{
    const uint32_t flags = triangle.renderFlags;
    return isOpaque(triangle) ||
           (vn_isLit(*triangle.material) && !(flags & (VN_RENDER_REFRACTIVE | VN_RENDER_BLUR)) &&
            (VN_ren.dorefrct || !(flags & reflecting)));
}

// ---- Hits

static void setLane(vn_LightOf<VN_Vectors> &lights, int lane, const auto &colour)
{
    lights.red[lane] = colour.red;
    lights.green[lane] = colour.green;
    lights.blue[lane] = colour.blue;
}

template <class Colour>
static Colour laneOf(const vn_LightOf<VN_Vectors> &lights, int lane)
{
    Colour colour = {};
    colour.red = lights.red[lane];
    colour.green = lights.green[lane];
    colour.blue = lights.blue[lane];
    return colour;
}

void vn_SurfaceBundle::add(const VN_Ray &hit, VN_RGBAZO *colour, vn_SurfaceLook *look)
{
    const __VN_Material *material = hit.triangle->material;
    // Searches from the newest eight, and `number` is one more than its index, so 0 means that the
    // material is new. Only the newest eight of a material is filled; once it is full, the next
    // hit opens another.
    int number = nbEights;
    while (number > 0 && eights[number - 1].material != material)
        --number;
    if (number == 0 || eights[number - 1].count == 8) {
        number = ++nbEights;
        eights[number - 1].material = material;
        eights[number - 1].count = 0;
    }

    Eight &eight = eights[number - 1];
    const int lane = eight.count++;
    eight.triangles[lane] = hit.triangle;
    eight.colours[lane] = colour;
    eight.looks[lane] = look;
    vn_setLane(eight.origin, lane, hit.origin);
    vn_setLane(eight.direction, lane, hit.direction);
    eight.distance[lane] = hit.t;
    for (int i = 0; i < 3; ++i)
        eight.weights[i][lane] = hit.weights[i];
    eight.share[lane] = hit.share;
    // Includes this ray's own length: a path of 5 and a distance of 3 give 8, from which a
    // mirrored ray goes on counting.
    eight.pathLength[lane] = hit.pathLength + hit.t;
    eight.depth[lane] = hit.depth;
}

void vn_SurfaceBundle::add(const VN_Ray &hit, VN_RGBAZO *colour)
{
    add(hit, colour, /*look=*/nullptr);
}

// Hits of one material share an eight however they were added, and finish() looks only at
// colours[0]. So a bundle must not mix hits with colours and hits with looks before colour() has
// run.
void vn_SurfaceBundle::add(const VN_Ray &hit, vn_SurfaceLook *look)
{
    add(hit, /*colour=*/nullptr, look);
}

// Adds a full eight at once, without looking for one with room. All triangles must have the
// material of the first, the only one stored. The rays start at the origin of camera space, so the
// path is as long as the distance.
VN_EIGHT_LANES void vn_SurfaceBundle::add(const VN_Vectors &directions, const VN_Floats &distances,
                                          const VN_Floats (&weights)[3], const tn *const (&triangles)[8],
                                          VN_RGBAZO *colours)
{
    Eight &eight = eights[nbEights++];
    eight.material = triangles[0]->material;
    eight.count = 8;
    eight.origin = VN_Vectors{};
    // By component: the whole would be read too early.
    eight.direction = {directions.x, directions.y, directions.z};
    eight.distance = eight.pathLength = distances;
    vn_broadcast(1, eight.share);
    eight.depth = VN_Ints{} + 1;
#pragma GCC unroll 3 // else the compiler copies them by a function call
    for (int i = 0; i < 3; ++i)
        eight.weights[i] = weights[i];
    for (int i = 0; i < 8; ++i) {
        eight.triangles[i] = triangles[i];
        eight.colours[i] = colours + i;
    }
}

// ---- Surfaces

// Reads one corner of each triangle, and its normal. These fields are adjacent in memory, and are read at once
VN_LANES_INLINE void gather(const tn *const (&triangles)[8], int vertex, VN_Vectors &corner,
                            VN_Vectors &normal)
{
    // The assertion holds if the normal starts five floats after the position, so that one read of
    // eight floats ends with it. Once transposed, row k has float k of all eight vertices: rows 0
    // to 2 are the corner, 5 to 7 the normal, and 3 and 4 go unused.
    constexpr size_t from = offsetof(VN_RVertex, camPosition), to = offsetof(VN_RVertex, camNormal);
    static_assert(to + sizeof(VN_Vector) == from + sizeof(VN_Floats));

    VN_Floats rows[8];
#pragma GCC unroll 8 // else they are stored in memory
    for (int i = 0; i < 8; ++i)
        memcpy(&rows[i], reinterpret_cast<const char *>(triangles[i]->vertex[vertex]) + from, sizeof rows[i]);
    vn_transposeLanes(rows);
    corner = {rows[0], rows[1], rows[2]};
    normal = {rows[5], rows[6], rows[7]};
}

VN_EIGHT_LANES void vn_SurfaceBundle::Eight::findSurfaces(float covered)
{
    // They repeat the first triangle so that gather() has valid pointers to read. This leaves the
    // combined flags as they are, and later steps mask these lanes or stop at the count.
    for (int i = count; i < 8; ++i) // unused lanes
        triangles[i] = triangles[0];
    VN_Vectors corners[3], normals[3];
    for (int i = 0; i < 3; ++i)
        gather(triangles, i, corners[i], normals[i]);

    VN_Ints isSmooth;
    flags = 0;
    for (int i = 0; i < 8; ++i) {
        isSmooth[i] = triangles[i]->renderFlags & VN_RENDER_SMOOTH ? -1 : 0;
        flags |= triangles[i]->renderFlags;
    }
    const VN_Floats scale = 1.0f / (weights[0] + weights[1] + weights[2]);
    for (VN_Floats &weight : weights)
        weight *= scale;
    facing = cross(corners[1] - corners[0], corners[2] - corners[0]);
    point = vn_onTriangle(origin + distance * direction, corners, facing, weights);
    isBack = vn_isBack(facing, direction);
    // Flat triangles take the normal of their first vertex. On back sides the normal is then
    // turned to the side that the ray sees.
    const VN_Vectors own = vn_choose(isSmooth, vn_smoothNormal(normals, weights), normals[0]);
    normal = vn_choose(isBack, -own, own);
    bulge = vn_choose(isSmooth, vn_bulge(point, corners, normals, weights, isBack), VN_Vectors{});

    const VN_MatSample &work = material->work;
    vn_broadcast(work.diffuse, terms.diffuse);
    vn_broadcast(work.specular, terms.specular);
    vn_broadcast(work.reflect, terms.reflect);
    vn_broadcast(work.ambient, sum);
    vn_broadcast(1, opacity);
    vn_broadcast(covered, alpha);
}

// Computes textures and transparency, which differ from point to point
void vn_SurfaceBundle::Eight::applyTextures()
{
    for (int lane = 0; lane < count; ++lane) {
        const uint32_t itsFlags = triangles[lane]->renderFlags;
        float itsOpacity = material->work.opacity * material->work.blurFraction;
        if (itsFlags & VN_RENDER_TEXTURED && VN_ren.dotxt) {
            const float itsWeights[3] = {weights[0][lane], weights[1][lane], weights[2][lane]};
            vn_Surface surface(*triangles[lane], vn_laneOf(point, lane), itsWeights);
            const float side = isBack[lane] ? -1 : 1; // textures bend the triangle's own normal
            // On a back side this undoes the turn made by findSurfaces(), and the same factor of
            // -1 turns the bent normal again below.
            VN_Vector own = side * vn_laneOf(normal, lane);
            vn_setTerms(surface, own);

            vn_setLane(normal, lane, side * own);
            setLane(terms.diffuse, lane, surface.work.diffuse);
            setLane(terms.specular, lane, surface.work.specular);
            terms.reflect[lane] = surface.work.reflect;
            setLane(sum, lane, surface.work.ambient);
            itsOpacity = surface.work.opacity * surface.work.blurFraction;
        }
        // Other lanes keep an opacity of 1 and the alpha from findSurfaces(), even if a texture
        // gave a different opacity.
        if (itsFlags & VN_RENDER_TRANSPARENT)
            opacity[lane] = alpha[lane] = itsOpacity;
    }
}

// ---- Lights

VN_EIGHT_LANES void vn_SurfaceBundle::Eight::findReached(const light &source)
{
    isReached = vn_shinesOn(source, point, normal, shine) & (ascending < count) & (opacity >= vn_nearlyClear);
}

vn_ShadowOrigin vn_SurfaceBundle::Eight::shadowOrigin(int lane) const
{
    const VN_Vector own = vn_laneOf(facing, lane);
    return {triangles[lane], vn_laneOf(point, lane), isBack[lane] ? -own : own, vn_laneOf(bulge, lane)};
}

// Finds where rays to the current light lead. Returns the lanes where the light grazes
VN_EIGHT_LANES unsigned vn_SurfaceBundle::Eight::aimAtLight()
{
    const VN_Vectors up = vn_choose(isBack, -facing, facing);
    shadowRayDirection = shine.towards;
    shadowRayLength = shine.distance;
    isGrazing = isReached & vn_grazes(up, shine.towards);
    const unsigned grazing = vn_laneBits(isGrazing);
    if (grazing) {
        // Lanes where the light grazes get a ray laid along the triangle instead of one straight
        // at the light; the others keep theirs, although the computation runs on all eight.
        VN_Vectors along = shadowRayDirection;
        VN_Floats reach = shadowRayLength;
        vn_layAlongTriangle(up, bulge, along, reach);
        shadowRayDirection = vn_choose(isGrazing, along, shadowRayDirection);
        shadowRayLength = isGrazing ? reach : shadowRayLength;
    }
    return grazing;
}

// Reduces the current light in one lane. `known` is the obstacle of the first ray, `obstacle` that of the last one
void vn_SurfaceBundle::Eight::castShadow(const light &source, int lane, vn_Obstacle known,
                                         vn_Obstacle obstacle)
{
    if (known == VN_NO_OBSTACLE && obstacle == VN_NO_OBSTACLE)
        return;

    auto arriving = laneOf<vn_LightOf<VN_Vector>>(shine.arriving, lane);
    // If the first ray met something but the last one is free, a light that isn't selective stays
    // whole. Selective lights and see-through obstacles need a full trace, and any other obstacle
    // dims the light by its umbra.
    if (source.selective || obstacle == VN_SEE_THROUGH) {
        vn_Shine itsShine = {vn_laneOf(shine.towards, lane), shine.distance[lane], arriving};
        vn_castTracedShadow(source, shadowOrigin(lane), 1 + known, itsShine);
        arriving = itsShine.arriving;
    } else if (obstacle != VN_NO_OBSTACLE) {
        vn_dim(arriving, source.umbra);
    }
    setLane(shine.arriving, lane, arriving);
}

VN_EIGHT_LANES void vn_SurfaceBundle::Eight::addLight()
{
    vn_addLight(*material, terms, direction, normal, shine, isReached, sum, alpha);
}

// Calls visit(eight, lane) for all hits that the current light reaches
template <class Visit>
void vn_SurfaceBundle::forReached(Visit visit)
{
    // Clearing the lowest bit each time visits the lanes in ascending order: 0b10110 gives 1, 2
    // and 4. The bits are read before the eight's first visit, so visitors may change isReached.
    for (int i = 0; i < nbEights; ++i)
        for (unsigned lanes = vn_laneBits(eights[i].isReached); lanes; lanes &= lanes - 1)
            visit(eights[i], __builtin_ctz(lanes));
}

void vn_SurfaceBundle::castShadows(const light &source)
{
    if (source.shadowType != VN_SHADOW_TRACED) {
        if (source.shadowType != VN_SHADOW_NONE)
            forReached([&](Eight &eight, int lane) {
                auto arriving = laneOf<vn_LightOf<VN_Vector>>(eight.shine.arriving, lane);
                vn_castMappedShadow(source, vn_laneOf(eight.point, lane), arriving);
                setLane(eight.shine.arriving, lane, arriving);
            });
        return;
    }

    lightRays.count = 0;
    lightRays.selective = source.selective ? &source : nullptr;
    unsigned grazing = 0;
    for (int i = 0; i < nbEights; ++i) {
        Eight &eight = eights[i];
        grazing |= eight.aimAtLight();
        const unsigned reached = vn_laneBits(eight.isReached);
        // A full eight is added in one step. Either way the rays follow the order of forReached(),
        // which later matches results to lanes by number, so isReached must not change in between.
        if (reached == 0xff) {
            lightRays.addEight(eight.point, eight.shadowRayDirection, eight.shadowRayLength, eight.triangles);
            continue;
        }
        for (unsigned lanes = reached; lanes; lanes &= lanes - 1) {
            const int lane = __builtin_ctz(lanes);
            lightRays.add(vn_laneOf(eight.point, lane), vn_laneOf(eight.shadowRayDirection, lane),
                          eight.shadowRayLength[lane], eight.triangles[lane]);
        }
    }
    if (lightRays.count == 0 || !VN_database.boxes)
        return;

    const vn_Obstacles first = vn_boxTreeObstacles(VN_database.boxes, lightRays, vn_rayMargin);
    if (!(first.opaque | first.adjacent | first.seeThrough | grazing)) // the usual case
        return;

    // Second rays, which begin on the round surface
    struct {
        Eight *eight;
        int lane;
        vn_Obstacle known;
    } secondRays[vn_mostBundled];
    lightRays.count = 0;
    int number = 0;
    forReached([&](Eight &eight, int lane) {
        const vn_Obstacle known = first.of(number++);
        // Settles the lane if its first ray is conclusive. A grazing ray ran along the triangle
        // instead of at the light, so it settles only an opaque obstacle. A direct ray settles
        // everything but an obstacle that is VN_ADJACENT. The rest get a second ray, aimed
        // straight at the light.
        if (eight.isGrazing[lane] ? known == VN_OPAQUE : known != VN_ADJACENT)
            return eight.castShadow(source, lane, known, known);
        // Stored before the ray is added, while the count is still the index of that ray.
        secondRays[lightRays.count] = {&eight, lane, known};
        lightRays.add(eight.shadowOrigin(lane).onRoundSurface(), vn_laneOf(eight.shine.towards, lane),
                      eight.shine.distance[lane], eight.triangles[lane]);
    });
    if (lightRays.count == 0)
        return;
    const vn_Obstacles second = vn_boxTreeObstacles(VN_database.boxes, lightRays, vn_rayMargin);
    for (int i = 0; i < lightRays.count; ++i)
        secondRays[i].eight->castShadow(source, secondRays[i].lane, secondRays[i].known, second.of(i));
}

void vn_SurfaceBundle::addLights()
{
    for (const light *source = VN_database.lights; source; source = source->next) {
        if (!source->visible)
            continue;
        // This comes first because it starts the mask anew for each light; what follows only
        // removes lanes or changes the light that arrives in them.
        for (int i = 0; i < nbEights; ++i)
            eights[i].findReached(*source);
        // Done before the shadows, so that no rays are traced for models that the light leaves
        // out.
        if (source->selective)
            forReached([&](Eight &eight, int lane) {
                eight.isReached[lane] = vn_lightReaches(source, eight.triangles[lane]->elemIndex) ? -1 : 0;
            });
        if (VN_ren.doshadow)
            castShadows(*source);
        for (int i = 0; i < nbEights; ++i)
            if (vn_laneBits(eights[i].isReached))
                eights[i].addLight();
    }
}

// ---- Reflections

VN_EIGHT_LANES void vn_SurfaceBundle::Eight::lookIntoMirror()
{
    VN_Ints reflects, isOpaque;
    for (int i = 0; i < 8; ++i) {
        reflects[i] = triangles[i]->renderFlags & reflecting ? -1 : 0;
        isOpaque[i] = triangles[i]->renderFlags & VN_RENDER_SEE_THROUGH ? 0 : -1;
    }
    // A share of 0.5 with an opacity of 1 and a reflect of 0.4 becomes 0.2. The mirrored ray
    // inherits it, so with factors below 1 shares shrink from mirror to mirror, until they fall
    // below vn_leastShare and the lane no longer counts as a mirror.
    const VN_Floats reflected = opacity * terms.reflect;
    share *= reflected < 0.0f ? -reflected : reflected;
    isMirror = reflects & (ascending < count) & (share >= vn_leastShare);
    // Only opaque triangles hit from behind pass their facing turned round; see-through ones pass
    // it as it is.
    const VN_Ints isTurned = isOpaque & (dot(facing, direction) > 0.0f);
    mirrored = vn_mirrored(direction, normal, vn_choose(isTurned, -facing, facing));
}

// Colours the surfaces in reflections, most of which are opaque, too.
void vn_SurfaceBundle::colourMirrored(VN_Ray *rays, const tn *const *from, int count,
                                      VN_RGBAZO *const *colours)
{
    int isHit[vn_mostBundled] = {};
    if (VN_database.boxes)
        vn_boxTreeTraceBundle(VN_database.boxes, rays, from, count, vn_sightMargin, isHit);

    VN_Ray others[vn_mostBundled];
    VN_RGBAZO *colourOfOther[vn_mostBundled];
    int nbOthers = 0;
    for (int i = 0; i < count; ++i) {
        if (!isHit[i]) {
            *colours[i] = vn_surroundings(*from[i]->material, rays[i].direction);
        } else if (isOpaque(*rays[i].triangle) && mirrors < vn_mostMirrors) {
            // Made on first need and kept for later calls. Each level passes on mirrors + 1, so
            // the nesting ends at vn_mostMirrors, where even opaque hits take the path below.
            if (!next)
                next = std::make_unique<vn_SurfaceBundle>(mirrors + 1);
            next->add(rays[i], colours[i]);
        } else {
            others[nbOthers] = rays[i];
            others[nbOthers].cell =
                vn_search(rays[i].origin + rays[i].t * rays[i].direction, VN_database.bspRoot);
            colourOfOther[nbOthers++] = colours[i];
        }
    }
    // May have received no hits this time; colour() then has no eights to go through.
    if (next)
        next->colour();
    if (nbOthers > 0)
        secondaryRays.trace(others, nbOthers);
    for (int i = 0; i < nbOthers; ++i)
        *colourOfOther[i] = vn_shade(&others[i], vn_background(), /*eye=*/false, mirrors + 1);
}

void vn_SurfaceBundle::addReflections()
{
    VN_Ray rays[vn_mostBundled];
    const tn *from[vn_mostBundled];
    VN_RGBAZO *colours[vn_mostBundled];
    int nbRays = 0;
    for (int i = 0; i < nbEights; ++i) {
        Eight &eight = eights[i];
        // Cleared even where nothing reflects, since the last loop reads it for each eight.
        eight.isMirror = VN_Ints{};
        if (eight.flags & reflecting)
            eight.lookIntoMirror();
        for (unsigned lanes = vn_laneBits(eight.isMirror); lanes; lanes &= lanes - 1) {
            const int lane = __builtin_ctz(lanes);
            // Stays if the ray would be too deep: with an rtdepth of 2, hits at depths 1 and 2 may
            // send rays, while one at depth 3 mixes in this colour.
            eight.seen[lane] = vn_mirroredBackground();
            if (eight.depth[lane] > VN_ren.rtdepth)
                continue;
            if (!vn_reflectsScene(*eight.material)) {
                eight.seen[lane] = vn_surroundings(*eight.material, vn_laneOf(eight.mirrored, lane));
                continue;
            }
            VN_Ray &ray = rays[nbRays];
            ray = {};
            ray.origin = vn_laneOf(eight.point, lane);
            ray.direction = vn_laneOf(eight.mirrored, lane);
            ray.t = FLT_MAX;
            ray.depth = eight.depth[lane] + 1;
            ray.share = eight.share[lane];
            ray.pathLength = eight.pathLength[lane];
            from[nbRays] = eight.triangles[lane];
            colours[nbRays++] = &eight.seen[lane];
        }
    }
    if (nbRays > 0)
        colourMirrored(rays, from, nbRays, colours);

    for (int i = 0; i < nbEights; ++i)
        for (unsigned lanes = vn_laneBits(eights[i].isMirror); lanes; lanes &= lanes - 1) {
            const int lane = __builtin_ctz(lanes);
            // A reflect of 0.25 takes 0.75 of the lit colour and 0.25 of the mirrored one. Only
            // red, green and blue are written back, so alpha keeps its value.
            const float fraction = eights[i].terms.reflect[lane];
            auto colour = laneOf<VN_RGBA>(eights[i].sum, lane);
            vn_mix(colour, 1 - fraction, eights[i].seen[lane], fraction);
            setLane(eights[i].sum, lane, colour);
        }
}

// ---- All together

void vn_SurfaceBundle::Eight::addAir()
{
    for (int lane = 0; lane < count; ++lane) {
        VN_Ray ray = {};
        ray.direction = vn_laneOf(direction, lane);
        ray.t = distance[lane];
        ray.pathLength = pathLength[lane];
        auto colour = laneOf<VN_RGBA>(sum, lane);
        vn_addAir(colour, ray, vn_laneOf(point, lane));
        setLane(sum, lane, colour);
    }
}

VN_EIGHT_LANES void vn_SurfaceBundle::Eight::finish()
{
    // The first lane decides for the whole eight. Looks get the sums unclamped.
    if (!colours[0]) {
        for (int i = 0; i < count; ++i)
            *looks[i] = {{sum.red[i], sum.green[i], sum.blue[i], alpha[i]},
                         opacity[i],
                         point.z[i],
                         vn_isGlossy(*material)};
        return;
    }
    vn_Colours result = {vn_clampPart(sum.red),
                         vn_clampPart(sum.green),
                         vn_clampPart(sum.blue),
                         vn_clampPart(alpha),
                         point.z,
                         {}};
    vn_broadcast(vn_noDistance, result.o);
    vn_storeColours(result, count, [&](int i) { return colours[i]; });
}

void vn_SurfaceBundle::colour()
{
    const float behind = vn_background().a;
    for (int i = 0; i < nbEights; ++i) {
        eights[i].findSurfaces(vn_isGlossy(*eights[i].material) ? 1 : vn_covered(/*opacity=*/1, behind));
        // The flags are combined over the eight, so one textured or transparent triangle is
        // enough; applyTextures() then checks each lane for itself.
        if (eights[i].flags & (VN_RENDER_TEXTURED | VN_RENDER_TRANSPARENT))
            eights[i].applyTextures();
    }
    addLights();
    if (VN_ren.doreflct)
        addReflections();
    const bool isThereAir = VN_ren.fade.fadactiv || VN_ren.fog.fogactiv;
    const bool isBlurred = VN_database.camera.dofType != VN_DOF_NONE;
    for (int i = 0; i < nbEights; ++i) {
        if (isThereAir)
            eights[i].addAir();
        eights[i].finish();
        // Follows finish(), which stores the z that is read here and would otherwise overwrite o.
        // Hits added with a look have no colour and are skipped.
        for (int lane = 0; isBlurred && lane < eights[i].count; ++lane)
            if (VN_RGBAZO *colour = eights[i].colours[lane])
                colour->o = vn_blurAt(colour->z);
    }
    // Makes the bundle ready for new hits, which a nested one needs because it is kept between
    // calls.
    nbEights = 0;
}
