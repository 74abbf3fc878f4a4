/*
 * Traces the shadow rays and mirror rays of a whole bundle of hits and stores the results where
 * shading finds them, through each ray's `secondaryHits`. trace first computes the surface at each
 * hit, then the obstacles before the lights, then the reflected rays. Reflected rays that hit
 * something form a bundle of their own, which a nested vn_SecondaryRays handles in the same way. A
 * chain of mirrors thus becomes a chain of objects, each owning the entries of its depth.
 */
#include "core/render/shading/secondary_rays.h"

#include <float.h>

#include <new>

#include "core/geometry/render_triangle.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/matter/render/framestate.h"
#include "core/matter/render/rencontrol.h"
#include "core/render/ray/box_tree.h"
#include "core/render/ray/light_rays.h"
#include "core/render/ray/space_tree.h"
#include "core/render/shading/shading.h"
#include "core/render/shading/shadow_map.h"

vn_SecondaryHits::vn_SecondaryHits(const VN_Ray &hit)
    : surface(hit), normal(vn_surfaceNormal(surface, surface.triangle->renderFlags & VN_RENDER_SMOOTH))
{
}

void vn_SecondaryRays::trace(VN_Ray *hits, int count)
{
    secondaryHits.clear();
    secondaryHits.reserve(vn_mostBundled); // reserved, since `hits` keep pointers to the entries
    for (int i = 0; i < count; ++i)
        hits[i].secondaryHits = &secondaryHits.emplace_back(hits[i]);
    lookAtLights(hits, count);
    if (VN_ren.doreflct)
        lookIntoMirrors(hits, count);
}

void vn_SecondaryRays::lookAtLights(const VN_Ray *hits, int count)
{
    if (!VN_ren.doshadow)
        return;

    // Skipped lights count too, so `number` stays the light's place in the frame's list. Lights
    // from the ninth on get no entry.
    int number = 0;
    for (const light *source = VN_database.lights; source && number < vn_SecondaryHits::mostLights;
         source = source->next, ++number) {
        if (!source->visible || source->shadowType != VN_SHADOW_TRACED)
            continue;

        vn_LightRays rays;
        rays.selective = source->selective ? source : nullptr;
        int owners[vn_mostBundled];
        for (int i = 0; i < count; ++i) {
            vn_SecondaryHits &secondary = secondaryHits[i];
            const vn_LitPoint lit(secondary.surface, hits[i], secondary.normal);
            vn_Shine &shine = secondary.shines[number];
            if (!vn_isLit(*secondary.surface.material) ||
                !vn_lightReaches(source, secondary.surface.triangle->elemIndex) ||
                !vn_shines(*source, lit, shine))
                continue;
            // Unlit hits add no ray, so this leads from a ray back to its hit: if hits 0 and 2 of
            // three are lit, owners begins with 0, 2.
            owners[rays.count] = i;
            const VN_Ray ray = vn_firstShadowRay(vn_shadowOriginOf(lit), shine);
            rays.add(ray.origin, ray.direction, ray.t, secondary.surface.triangle);
        }

        if (rays.count == 0)
            continue;

        const vn_Obstacles obstacles = vn_boxTreeObstacles(VN_database.boxes, rays, vn_rayMargin);
        for (int i = 0; i < rays.count; ++i)
            secondaryHits[owners[i]].obstacles[number] = uint8_t(1 + obstacles.of(i));
    }
}

void vn_SecondaryRays::lookIntoMirrors(const VN_Ray *hits, int count)
{
    const tn *from[vn_mostBundled];
    int owners[vn_mostBundled], isHit[vn_mostBundled], nbRays = 0;
    seen.resize(vn_mostBundled);
    for (int i = 0; i < count; ++i) {
        const vn_SecondaryHits &secondary = secondaryHits[i];
        const vn_LitPoint lit(secondary.surface, hits[i], secondary.normal);
        // vn_mirror writes to the next free slot of `seen`. If it returns false, nbRays stays as
        // it is and the next hit uses the slot again.
        if (hits[i].depth > vn_mostMirrors ||
            !(secondary.surface.triangle->renderFlags & VN_RENDER_TRACED_REFLECTION) ||
            !vn_mirror(hits[i], *secondary.surface.material, secondary.surface.point, lit.normal,
                       seen[nbRays]))
            continue;
        seen[nbRays].t = FLT_MAX;
        from[nbRays] = secondary.surface.triangle;
        owners[nbRays++] = i;
    }
    if (nbRays == 0)
        return;

    vn_boxTreeTraceBundle(VN_database.boxes, seen.data(), from, nbRays, vn_sightMargin, isHit);
    int nbSeen = 0;
    for (int i = 0; i < nbRays; ++i) {
        vn_SecondaryHits &secondary = secondaryHits[owners[i]];
        // Rays that hit nothing are stored as well, so a known miss differs from a reflection that
        // wasn't traced.
        secondary.isMirrored = true;
        secondary.mirrored = seen[i];
        if (!isHit[i])
            continue;
        // Moves the rays with a hit to the front. nbSeen is never above i, so no ray is
        // overwritten before it has been read.
        seen[nbSeen] = seen[i];
        owners[nbSeen++] = owners[i];
    }

    // Made when first needed and then kept, so later bundles reuse it.
    if (!next)
        next = std::make_unique<vn_SecondaryRays>();
    // The recursion ends with an empty bundle: trace then finds no rays to lights or mirrors and
    // returns.
    next->trace(seen.data(), nbSeen);
    // `mirrored` was copied before next->trace set these pointers, so they are handed over here.
    // They point into the storage of `next`.
    for (int i = 0; i < nbSeen; ++i)
        secondaryHits[owners[i]].mirrored.secondaryHits = seen[i].secondaryHits;
}
