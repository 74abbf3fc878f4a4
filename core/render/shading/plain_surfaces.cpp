/*
 * Colours the hits of eye rays in groups of eight lanes, one material to a group. Hits are queued
 * first; colour() then reads their geometry, goes through the visible lights one by one and writes
 * each result through the pointer that came with its hit, so these pointers and the triangles must
 * live until then. A group has room for one light at a time: finding what it reaches, casting its
 * shadows and adding it must be done before the next light begins. Lanes beyond a group's count
 * are computed too, but masked out of the light and not written.
 */
#include "core/render/shading/plain_surfaces.h"

#include <stddef.h>
#include <string.h>

#include <algorithm>

#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/matter/render/framestate.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/render/rendertri.h"
#include "core/render/ray/space_tree.h"
#include "core/render/render_flags.h"
#include "core/render/shading/shading.h"
#include "core/render/shading/shadow_map.h"

bool vn_PlainSurfaces::areThere()
{
    return !VN_ren.fade.fadactiv && !VN_ren.fog.fogactiv && !VN_database.bspRoot;
}

void vn_PlainSurfaces::add(const VN_Vector &direction, float key, const float (&weights)[3],
                           const tn *triangle, VN_RGBAZO *colour)
{
    const __VN_Material *material = triangle->material;
    // Each call opens at most one group, so vn_mostBundled hits fit even if no two of them share a
    // material. The caller must keep to that number.
    int number = nbEights;
    while (number > 0 && eights[number - 1].material != material)
        --number;
    // `number` is an index plus one, and 0 means that no group has this material. Of nine hits of
    // one material, the ninth opens a second group and takes its lane 0.
    if (number == 0 || eights[number - 1].count == 8) {
        number = ++nbEights;
        eights[number - 1].material = material;
        eights[number - 1].count = 0;
    }

    Eight &eight = eights[number - 1];
    const int lane = eight.count++;
    eight.triangles[lane] = triangle;
    eight.colours[lane] = colour;
    eight.direction.x[lane] = direction.x;
    eight.direction.y[lane] = direction.y;
    eight.direction.z[lane] = direction.z;
    eight.key[lane] = key;
    for (int i = 0; i < 3; ++i)
        eight.weights[i][lane] = weights[i];
}

void vn_PlainSurfaces::add(const VN_Vectors &directions, const VN_Floats &keys, const VN_Floats (&weights)[3],
                           const tn *const (&triangles)[8], VN_RGBAZO *colours)
{
    // Eight hits fill a group of their own, without a search for room; the first triangle's
    // material stands for all.
    Eight &eight = eights[nbEights++];
    eight.material = triangles[0]->material;
    eight.count = 8;
    eight.direction = directions;
    eight.key = keys;
    std::copy_n(weights, 3, eight.weights);
    std::copy_n(triangles, 8, eight.triangles);
    for (int i = 0; i < 8; ++i)
        eight.colours[i] = colours + i;
}

// ---- Their surfaces

// Where a corner stands, and its normal: what lies between is read along
VN_LANES_INLINE void gather(const tn *const (&triangles)[8], int vertex, VN_Vectors &corner,
                            VN_Vectors &normal)
{
    // One read of eight floats covers both fields: rows 0 to 2 become the position and 5 to 7 the
    // normal, with one lane for each triangle. Rows 3 and 4 lie between them and are dropped. The
    // assertion stops the build if the fields move.
    constexpr size_t from = offsetof(VN_RVertex, camPosition), to = offsetof(VN_RVertex, camNormal);
    static_assert(to + sizeof(VN_Vector) == from + sizeof(VN_Floats));

    VN_Floats rows[8];
#pragma GCC unroll 8 // else they lie in memory
    for (int i = 0; i < 8; ++i)
        memcpy(&rows[i], reinterpret_cast<const char *>(triangles[i]->vertex[vertex]) + from, sizeof rows[i]);
    vn_turnOver(rows);
    corner = {rows[0], rows[1], rows[2]};
    normal = {rows[5], rows[6], rows[7]};
}

VN_EIGHT_LANES void vn_PlainSurfaces::Eight::look(float covered)
{
    // gather follows all eight pointers, so idle lanes need a real triangle, too.
    for (int i = count; i < 8; ++i) // idle lanes
        triangles[i] = triangles[0];
    for (int i = 0; i < 3; ++i)
        gather(triangles, i, corners[i], normals[i]);

    // Masks for vn_choose: -1 has all bits set, like the result of a comparison of vectors.
    VN_Ints isSmooth;
    for (int i = 0; i < 8; ++i)
        isSmooth[i] = triangles[i]->renderFlags & VN_RENDER_SMOOTH ? -1 : 0;
    const VN_Floats scale = 1.0f / (weights[0] + weights[1] + weights[2]);
    for (VN_Floats &weight : weights)
        weight *= scale;
    // The key is the reciprocal of the way along the ray: a key of 0.5 puts the point at twice the
    // direction.
    point = VN_Vectors{} + 1.0f / key * direction; // from the eye
    // The flat triangle decides which side is seen, even where the normal is a smooth one.
    const VN_Ints isBack = vn_isBack(cross(corners[1] - corners[0], corners[2] - corners[0]), direction);
    const VN_Vectors own = vn_choose(isSmooth, vn_smoothNormal(normals, weights), normals[0]);
    normal = vn_choose(isBack, -own, own);
    wayFrom = vn_choose(isSmooth, vn_onRoundSurface(point, corners, normals, weights, isBack), point);

    const VN_RGBA &ambient = material->work.ambient;
    vn_spread(ambient.red, sum.red);
    vn_spread(ambient.green, sum.green);
    vn_spread(ambient.blue, sum.blue);
    vn_spread(covered, alpha);
}

// ---- Lights

VN_EIGHT_LANES void vn_PlainSurfaces::Eight::lookAt(const light &source)
{
    constexpr VN_Ints ascending = {0, 1, 2, 3, 4, 5, 6, 7};
    // With a count of 3, the comparison leaves lanes 0 to 2 and clears the idle ones.
    isReached = vn_shinesOn(source, point, normal, shine) & (ascending < count);
}

VN_EIGHT_LANES void vn_PlainSurfaces::Eight::addLight()
{
    vn_addLight(*material, material->work, direction, normal, shine, isReached, sum, alpha);
}

// visit(eight, lane) for all that the light in hand reaches
template <class Visit>
void vn_PlainSurfaces::forReached(Visit visit)
{
    // Each step clears the lowest set bit: 10010 in binary visits lane 1, then lane 4. The bits
    // are read before the visits, so a visit may change isReached of its lane.
    for (int i = 0; i < nbEights; ++i)
        for (unsigned lanes = vn_laneBits(eights[i].isReached); lanes; lanes &= lanes - 1)
            visit(eights[i], __builtin_ctz(lanes));
}

void vn_PlainSurfaces::castShadows(const light &source)
{
    // Of one lane
    const auto cast = [](Eight &eight, int lane, auto shadow) {
        // The three parts are references to whole vectors, so one lane is copied out, dimmed and
        // written back.
        auto &[red, green, blue] = eight.shine.arriving;
        vn_LightOf<VN_Vector> arriving = {red[lane], green[lane], blue[lane]};
        shadow(arriving);
        red[lane] = arriving.red;
        green[lane] = arriving.green;
        blue[lane] = arriving.blue;
    };
    const auto at = [](const VN_Vectors &v, int lane) { return VN_Vector{v.x[lane], v.y[lane], v.z[lane]}; };

    if (source.shadowType != VN_SHADOW_TRACED) {
        if (source.shadowType != VN_SHADOW_NONE)
            forReached([&](Eight &eight, int lane) {
                cast(eight, lane, [&](vn_LightOf<VN_Vector> &arriving) {
                    vn_castMappedShadow(source, at(eight.point, lane), arriving);
                });
            });
        return;
    }

    // Rays to a traced light are gathered from all groups first, so that one search serves the
    // whole bundle.
    int nbWays = 0;
    const tn *from[vn_mostBundled];
    forReached([&](Eight &eight, int lane) {
        VN_Ray &way = ways[nbWays];
        way.origin = at(eight.wayFrom, lane);
        way.direction = at(eight.shine.towards, lane);
        way.t = eight.shine.distance[lane];
        from[nbWays++] = eight.triangles[lane];
    });
    if (nbWays == 0)
        return;

    vn_Obstacle found[vn_mostBundled];
    if (VN_database.boxes)
        vn_boxTreeObstacleBundle(VN_database.boxes, ways, from, nbWays, vn_rayMargin, found);
    // This pass must meet the lanes in the order of the first one, as `number` alone links a lane
    // to its ray. So it also counts lanes whose way is clear.
    int number = 0;
    forReached([&](Eight &eight, int lane) {
        // The obstacle plus one; 0 says that no search was made, and `found` is not read then.
        const int known = VN_database.boxes ? 1 + found[number] : 0;
        if (known != 1 + VN_CLEAR)
            cast(eight, lane, [&](vn_LightOf<VN_Vector> &arriving) {
                vn_castTracedShadow(source, ways[number], from[number], known, arriving);
            });
        ++number;
    });
}

// ---- All together

VN_EIGHT_LANES void vn_PlainSurfaces::Eight::finish()
{
    const VN_Floats red = vn_clampPart(sum.red), green = vn_clampPart(sum.green),
                    blue = vn_clampPart(sum.blue), covered = vn_clampPart(alpha);
    for (int i = 0; i < count; ++i)
        *colours[i] = {red[i], green[i], blue[i], covered[i], point.z[i], vn_noDistance};
}

void vn_PlainSurfaces::colour()
{
    const float behind = vn_background().a;
    for (int i = 0; i < nbEights; ++i) {
        const int model = eights[i].material->shadingModel;
        eights[i].look(model == VN_SHADING_PHONG || model == VN_SHADING_BLINN ? 1 : vn_covered(1, behind));
    }
    for (const light *source = VN_database.lights; source; source = source->next) {
        if (!source->visible)
            continue;
        for (int i = 0; i < nbEights; ++i)
            eights[i].lookAt(*source);
        if (source->selective)
            forReached([&](Eight &eight, int lane) {
                // This can only follow lookAt, which overwrites isReached, and it comes before the
                // shadows to save their rays.
                eight.isReached[lane] = vn_lightReaches(source, eight.triangles[lane]->elemIndex) ? -1 : 0;
            });
        if (VN_ren.doshadow)
            castShadows(*source);
        for (int i = 0; i < nbEights; ++i)
            eights[i].addLight();
    }
    for (int i = 0; i < nbEights; ++i) {
        eights[i].finish();
        // finish has just set `o` to vn_noDistance, so the blur must be written after it.
        if (VN_database.camera.dofType != VN_DOF_NONE)
            for (int lane = 0; lane < eights[i].count; ++lane)
                eights[i].colours[lane]->o = vn_blurAt(eights[i].point.z[lane]);
    }
    nbEights = 0;
}
