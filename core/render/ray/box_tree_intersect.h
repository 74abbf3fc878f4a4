#pragma once

#include <math.h>

#include "core/render/ray.h"
#include "core/render/ray/box_tree.h"
#include "core/render/ray/box_tree_record.h"
#include "core/render/ray/coinciding_surfaces.h"
#include "core/render/ray/triangle_ray.h"
#include "core/system/prefetch.h"

// Tests one ray against eight boxes or eight triangles, for functions that follow rays through a box tree.

struct vn_VectorLanes {
    VN_Floats x, y, z;
};

VN_LANES_INLINE void vn_broadcast(const VN_Vector &v, vn_VectorLanes &lanes)
{
    vn_broadcast(v.x, lanes.x);
    vn_broadcast(v.y, lanes.y);
    vn_broadcast(v.z, lanes.z);
}

// In a flat box, near and far side are the same plane, and both distances are rounded: the far one is enlarged by this.
constexpr float vn_boxSlack = 1.0000005f;

// Computes 1 / direction, for the near and for the far sides of boxes. For one ray, or for eight in lanes
template <class Number>
VN_LANES_INLINE void vn_boxSides(const Number (&origin)[3], const Number (&direction)[3],
                                 Number (&nearSide)[3], Number (&farSide)[3])
{
    // Finite even if the direction is 0: infinity x 0 would be NaN if the origin lies on a side of the box.
    constexpr float least = 1e-20f;
#pragma GCC unroll 3
    for (int axis = 0; axis < 3; ++axis) {
        const Number &d = direction[axis], zero = {};
        const Number tiny = d < 0.0f ? zero - least : zero + least;
        nearSide[axis] = 1 / ((d < least) & (d > -least) ? tiny : d);
    }

    // A ray with an undefined origin or direction must miss all boxes, also unused ones. The sum makes its numbers NaN,
    // and comparisons with NaN in vn_intersectBoxes are false.
    nearSide[0] += 0 * (origin[0] + origin[1] + origin[2] + direction[0] + direction[1] + direction[2]);

#pragma GCC unroll 3
    for (int axis = 0; axis < 3; ++axis)
        farSide[axis] = nearSide[axis] * vn_boxSlack;
}

// The numbers of a ray that tests against boxes need
struct vn_BoxRay {
    VN_Vector origin;
    VN_Vector nearSide, farSide;
    int32_t x[2], y[2], z[2]; // indexes of a node's bounds: those of the near side, then of the far side

    explicit vn_BoxRay(const VN_Ray &ray) : origin(ray.origin)
    {
        const VN_Vector &d = ray.direction;
        // Bounds 0 and 1 are those of x, 2 and 3 those of y, 4 and 5 those of z.
        x[0] = d.x < 0;
        y[0] = 2 + (d.y < 0);
        z[0] = 4 + (d.z < 0);
        x[1] = 1 - x[0];
        y[1] = 5 - y[0];
        z[1] = 9 - z[0];
        float first[3], last[3];
        vn_boxSides({origin.x, origin.y, origin.z}, {d.x, d.y, d.z}, first, last);
        nearSide = {first[0], first[1], first[2]};
        farSide = {last[0], last[1], last[2]};
    }
};

// Tests which boxes of a node the ray hits between two distances, and where it enters each box
VN_LANES_INLINE void vn_intersectBoxes(const vn_BoxNode &node, const vn_BoxRay &ray, float nearest,
                                       float farthest, VN_Floats &in, VN_Ints &met)
{
    const VN_Floats *bounds = node.bounds;
    in = (bounds[ray.x[0]] - ray.origin.x) * ray.nearSide.x;
    const VN_Floats inY = (bounds[ray.y[0]] - ray.origin.y) * ray.nearSide.y,
                    inZ = (bounds[ray.z[0]] - ray.origin.z) * ray.nearSide.z;
    VN_Floats out = (bounds[ray.x[1]] - ray.origin.x) * ray.farSide.x;
    const VN_Floats outY = (bounds[ray.y[1]] - ray.origin.y) * ray.farSide.y,
                    outZ = (bounds[ray.z[1]] - ray.origin.z) * ray.farSide.z;
    in = inY > in ? inY : in;
    out = out < outY ? out : outY;
    in = inZ > in ? inZ : in;
    out = out < outZ ? out : outZ;
    in = nearest > in ? nearest : in;
    out = out < farthest ? out : farthest;
    met = in <= out;
}

// Loads a child that is visited later into the cache.
inline void vn_prefetchChild(const vn_BoxTree &boxes, int32_t child)
{
    if (child >= 0)
        vn_prefetchRecord(&boxes.nodes[child]);
    else
        vn_prefetchRecord(&boxes.blocks[~child]);
}

struct vn_BlockHits {
    VN_Floats weights[3];
    unsigned lanes; // one bit for each triangle
};

// Tests which triangles of a block the ray's line hits. The steps are those of VN_Intersect, so that results are
// identical.
VN_LANES_INLINE void vn_intersectBlock(const vn_TriangleBlock &block, const vn_TriangleRay &ray,
                                       vn_BlockHits &hits)
{
    VN_Ints inside;
    ray.intersect(block.corners, hits.weights, inside);
    hits.lanes = vn_laneBits(inside);
}

VN_LANES_INLINE vn_Corners vn_cornersOf(const vn_TriangleBlock &block, int lane)
{
    const auto &[x, y, z] = block.corners;
    return {{{x[0][lane], y[0][lane], z[0][lane]},
             {x[1][lane], y[1][lane], z[1][lane]},
             {x[2][lane], y[2][lane], z[2][lane]}}};
}

// ---- The kinds of search

// BELOW: the uppermost surface among those that coincide with `from` and lie below it
enum class vn_RayQuery { TRACED, BELOW, OBSTACLE, ALL_OBSTACLES, NEXT_OBSTACLE };

constexpr int vn_noRoom = -1; // `passed` is too small for all hits

// The hits of one ray. The nearest one counts, and of several triangles at that distance the one with the lowest index:
// so the order of the search doesn't matter.
struct vn_FoundHit {
    float nearest;          // distance of the nearest hit
    float farthest;         // hits up to this distance may still count
    bool isCrowded = false; // another surface coincides with the nearest one
    int32_t number = -1;    // index of the triangle
    int kind = 0;           // vn_Obstacle, or 1 for a hit, or vn_noRoom
    std::vector<vn_PassedTriangle> *passed = nullptr;

    explicit vn_FoundHit(float limit) : nearest(limit), farthest(limit) {}

    // Adds the hits in a block. Returns true if the search is finished
    template <vn_RayQuery seek>
    VN_LANES_INLINE bool addHits(const vn_BoxTree &boxes, const vn_TriangleBlock &block,
                                 const vn_BlockHits &hits, const tn *from, float tmin, VN_Ray &ray)
    {
        for (unsigned lanes = hits.lanes; lanes; lanes &= lanes - 1) {
            const int i = __builtin_ctz(lanes);
            const vn_BlockMember member = block.members[i];
            const int32_t other = member.number();
            if (boxes.triangle(other) == from)
                continue;
            const float t = vn_distance(vn_cornersOf(block, i), ray.origin, ray.direction);
            if (!(t >= tmin && t <= farthest))
                continue;
            if constexpr (seek == vn_RayQuery::OBSTACLE || seek == vn_RayQuery::ALL_OBSTACLES) {
                if (t == farthest)
                    continue;
                if (seek == vn_RayQuery::OBSTACLE && !member.isSeeThrough() &&
                    vn_areAdjacent(vn_cornersOf(block, i), *boxes.triangle(other), from)) {
                    kind = VN_ADJACENT;
                    continue;
                }
                if (!member.isSeeThrough()) {
                    kind = VN_OPAQUE;
                    return true;
                }
                if (kind == VN_NO_OBSTACLE)
                    kind = VN_SEE_THROUGH;
                if constexpr (seek == vn_RayQuery::ALL_OBSTACLES) {
                    if (passed->size() == passed->capacity()) {
                        kind = vn_noRoom;
                        return true;
                    }
                    passed->push_back({t,
                                       {hits.weights[0][i], hits.weights[1][i], hits.weights[2][i]},
                                       other,
                                       boxes.triangle(other)});
                }
            } else {
                if (seek != vn_RayQuery::NEXT_OBSTACLE && member.isHidden())
                    continue;
                if (!isBefore<seek>(boxes, other, t, from, ray))
                    continue;
                nearest = t;
                if (seek != vn_RayQuery::BELOW)
                    farthest = seek == vn_RayQuery::TRACED ? t + vn_coincidenceMargin(ray.origin, t) : t;
                number = other;
                kind = VN_SEE_THROUGH;
                for (int k = 0; k < 3; ++k)
                    ray.weights[k] = hits.weights[k][i];
            }
        }
        return false;
    }

    // Whether a new hit replaces the one found so far
    template <vn_RayQuery seek>
    VN_LANES_INLINE bool isBefore(const vn_BoxTree &boxes, int32_t other, float t, const tn *from,
                                  const VN_Ray &ray)
    {
        const bool isNearer = t < nearest || (t == nearest && other < number);
        const tn &triangle = *boxes.triangle(other);
        if (seek == vn_RayQuery::BELOW) {
            if (!vn_liesOver(*from, triangle, ray.direction) ||
                !vn_coincide(triangle, *from, ray.origin, ray.direction))
                return false;
            isCrowded = number >= 0;
            return !isCrowded || vn_liesOver(triangle, *boxes.triangle(number), ray.direction);
        }
        if (seek == vn_RayQuery::NEXT_OBSTACLE || number < 0)
            return isNearer;

        const tn &former = *boxes.triangle(number);
        if (nearest - t > farthest - nearest) {
            isCrowded = false;
        } else if (vn_coincide(triangle, former, ray.origin, ray.direction)) {
            isCrowded = true;
            return vn_liesOver(triangle, former, ray.direction);
        }
        return isNearer;
    }

    // Stores the result in the ray
    void finish(const vn_BoxTree &boxes, VN_Ray &ray) const
    {
        if (number < 0)
            return;
        ray.t = nearest;
        ray.triangle = boxes.triangle(number);
        ray.isCrowded = isCrowded;
    }
};
