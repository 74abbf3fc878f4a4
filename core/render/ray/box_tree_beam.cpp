// Rays to a light have similar directions, so they go through the box tree together as a beam. A box is first tested
// against the whole beam, by the minima and maxima of the rays' numbers (interval arithmetic, after Boulos, Wald and
// Shirley, 2006). Rounding never reverses an order, so each ray misses a box that the beam misses. After that, the box
// is tested against eight rays at once.

#include <math.h>
#include <stdint.h>

#include <algorithm>

#include "core/render/ray/box_tree.h"
#include "core/render/ray/box_tree_intersect.h"
#include "core/render/ray/light_rays.h"
#include "core/render/shading/shadow_map.h"

namespace
{

constexpr int mostEights = vn_mostBundled / 8;

VN_LANES_INLINE void keepLess(VN_Floats &least, const VN_Floats &other)
{
    least = vn_smaller(least, other);
}

VN_LANES_INLINE void keepMore(VN_Floats &greatest, const VN_Floats &other)
{
    greatest = vn_larger(greatest, other);
}

// Minimum and maximum of numbers, by lane; after reduceLanes() over all lanes
struct Range {
    VN_Floats low = VN_Floats{} + INFINITY, high = VN_Floats{} - INFINITY;

    VN_LANES_INLINE void add(const VN_Floats &numbers)
    {
        keepLess(low, numbers);
        keepMore(high, numbers);
    }
    VN_LANES_INLINE void reduceLanes()
    {
        keepLess(low, __builtin_shufflevector(low, low, 4, 5, 6, 7, 0, 1, 2, 3));
        keepMore(high, __builtin_shufflevector(high, high, 4, 5, 6, 7, 0, 1, 2, 3));
        keepLess(low, __builtin_shufflevector(low, low, 2, 3, 0, 1, 6, 7, 4, 5));
        keepMore(high, __builtin_shufflevector(high, high, 2, 3, 0, 1, 6, 7, 4, 5));
        keepLess(low, __builtin_shufflevector(low, low, 1, 0, 3, 2, 5, 4, 7, 6));
        keepMore(high, __builtin_shufflevector(high, high, 1, 0, 3, 2, 5, 4, 7, 6));
    }
};

class Beam
{
  public:
    // Takes the first of the wanted rays, and all others with the same main axis and the same signs in their directions
    VN_LANES_INLINE Beam(const vn_LightRays &rays, uint32_t wanted)
        : rays(rays), first(__builtin_ctz(wanted)),
          direction(vn_laneOf(rays.direction[first / 8], first % 8)), axes(direction)
    {
        const VN_Vector origin = vn_laneOf(rays.origin[first / 8], first % 8);
        const float start[3] = {origin.x, origin.y, origin.z},
                    components[3] = {direction.x, direction.y, direction.z};
        Range origins[3], nearSides[3], ends;
#pragma GCC unroll 4
        for (int i = 0; i < mostEights; ++i) {
            VN_Floats from[3] = {rays.origin[i].x, rays.origin[i].y, rays.origin[i].z},
                      towards[3] = {rays.direction[i].x, rays.direction[i].y, rays.direction[i].z};
            const VN_Ints isIn = areWanted(wanted >> 8 * i) & areDefined(from, towards, rays.length[i]) &
                                 areAlike(towards, components);
            which |= vn_laneBits(isIn) << 8 * i;
            for (int axis = 0; axis < 3; ++axis) { // unused lanes repeat the first ray
                from[axis] = isIn ? from[axis] : start[axis];
                towards[axis] = isIn ? towards[axis] : components[axis];
            }
            lengths[i] = isIn ? rays.length[i] : rays.length[first / 8][first % 8];
            ends.add(lengths[i]);

            sheared[i] = vn_ShearedRayOf<VN_Vectors>(from, towards, axes);
            vn_boxSides(from, towards, boxRays[i].nearSide, boxRays[i].farSide);
            for (int axis = 0; axis < 3; ++axis) {
                boxRays[i].origin[axis] = from[axis];
                origins[axis].add(from[axis]);
                nearSides[axis].add(boxRays[i].nearSide[axis]);
            }
        }

        ends.reduceLanes();
        farthest = ends.high;
        for (int axis = 0; axis < 3; ++axis) {
            const bool isBackwards = components[axis] < 0;
            Limits &limit = limits[axis];
            limit.sides[0] = 2 * axis + isBackwards;
            limit.sides[1] = 2 * axis + !isBackwards;
            origins[axis].reduceLanes();
            limit.foremost = isBackwards ? origins[axis].low : origins[axis].high;
            limit.hindmost = isBackwards ? origins[axis].high : origins[axis].low;
            nearSides[axis].reduceLanes();
            limit.nearSide = nearSides[axis];
            limit.farSide.low = limit.nearSide.low * vn_boxSlack;
            limit.farSide.high = limit.nearSide.high * vn_boxSlack;
        }
    }

    uint32_t members() const
    {
        return which;
    }

    // Returns the children of a node that the beam may hit
    VN_LANES_INLINE unsigned intersect(const vn_BoxNode &node, float tmin) const
    {
        VN_Floats in, out = farthest;
        vn_broadcast(tmin, in);
        for (const Limits &limit : limits) {
            const VN_Floats nearBy = node.bounds[limit.sides[0]] - limit.foremost,
                            farOff = node.bounds[limit.sides[1]] - limit.hindmost;
            VN_Floats first = nearBy * limit.nearSide.low, last = farOff * limit.farSide.low;
            keepLess(first, nearBy * limit.nearSide.high);
            keepMore(last, farOff * limit.farSide.high);
            keepMore(in, first);
            keepLess(out, last);
        }
        return vn_laneBits(in <= out);
    }

    // Returns those of the rays `candidates` that hit one child, computed step by step as in
    // vn_intersectBoxes
    VN_LANES_INLINE uint32_t through(const vn_BoxNode &node, int child, float tmin, uint32_t candidates) const
    {
        uint32_t met = 0;
#pragma GCC unroll 4
        for (int i = 0; i < mostEights; ++i) {
            VN_Floats in, out = lengths[i];
            vn_broadcast(tmin, in);
            for (int axis = 0; axis < 3; ++axis) {
                const int32_t(&sides)[2] = limits[axis].sides;
                const BoxRays &eight = boxRays[i];
                keepMore(in, (node.bounds[sides[0]][child] - eight.origin[axis]) * eight.nearSide[axis]);
                keepLess(out, (node.bounds[sides[1]][child] - eight.origin[axis]) * eight.farSide[axis]);
            }
            met |= vn_laneBits(in <= out) << 8 * i;
        }
        return met & candidates;
    }

    // Adds the triangles of a block that are obstacles for the rays `candidates`
    VN_LANES_INLINE void intersect(const vn_BoxTree &boxes, const vn_TriangleBlock &block, float tmin,
                                   uint32_t candidates, vn_Obstacles &obstacles) const
    {
        for (; candidates; candidates &= candidates - 1) {
            const int i = __builtin_ctz(candidates), lane = i % 8;
            const vn_ShearedRayOf<VN_Vectors> &eight = sheared[i / 8];
            vn_ShearedRayOf<VN_Vector> ray;
            ray.across = eight.across[lane];
            ray.up = eight.up[lane];
            ray.along = eight.along[lane];
            ray.shearAcross = eight.shearAcross[lane];
            ray.shearUp = eight.shearUp[lane];

            VN_Floats weights[3];
            VN_Ints inside;
            ray.intersect(block.corners[axes.across], block.corners[axes.up], block.corners[axes.along],
                          weights, inside);
            for (unsigned hits = vn_laneBits(inside); hits; hits &= hits - 1) {
                const int k = __builtin_ctz(hits);
                const vn_BlockMember member = block.members[k];
                if (boxes.triangle(member.number()) == rays.from[i])
                    continue;
                const vn_Corners corners = vn_cornersOf(block, k);
                const float t = vn_distance(corners, vn_laneOf(rays.origin[i / 8], lane),
                                            vn_laneOf(rays.direction[i / 8], lane));
                if (!(t >= tmin && t < lengths[i / 8][lane]))
                    continue;
                if (rays.selective &&
                    !vn_lightReaches(rays.selective, boxes.triangle(member.number())->elemIndex))
                    continue;
                if (member.isSeeThrough())
                    obstacles.seeThrough |= 1u << i;
                else if (vn_areAdjacent(corners, *boxes.triangle(member.number()), rays.from[i]))
                    obstacles.adjacent |= 1u << i;
                else
                    obstacles.opaque |= 1u << i;
            }
        }
    }

  private:
    static VN_LANES_INLINE VN_Ints areWanted(uint32_t bits)
    {
        return (int32_t(bits) & VN_Ints{1, 2, 4, 8, 16, 32, 64, 128}) != 0;
    }

    // Rays with undefined numbers hit nothing.
    static VN_LANES_INLINE VN_Ints areDefined(const VN_Floats (&from)[3], const VN_Floats (&towards)[3],
                                              const VN_Floats &length)
    {
        const VN_Floats sum = from[0] + from[1] + from[2] + towards[0] + towards[1] + towards[2];
        return (0 * sum == 0.0f) & (length >= 0.0f);
    }

    VN_LANES_INLINE VN_Ints areAlike(const VN_Floats (&towards)[3], const float (&components)[3]) const
    {
        VN_Ints result = VN_Ints{} - 1;
        VN_Floats size[3];
        for (int axis = 0; axis < 3; ++axis) {
            const VN_Ints isBackwards = towards[axis] < 0.0f;
            result &= components[axis] < 0 ? isBackwards : ~isBackwards;
            size[axis] = isBackwards ? -towards[axis] : towards[axis];
        }
        const VN_Ints isX = (size[0] >= size[1]) & (size[0] >= size[2]), isY = ~isX & (size[1] >= size[2]);
        return result & (axes.along == 0 ? isX : axes.along == 1 ? isY : ~(isX | isY));
    }

    const vn_LightRays &rays;
    int first;
    VN_Vector direction; // of the first ray
    vn_RayAxes axes;
    uint32_t which = 0;

    // Minima and maxima over all rays, for each axis
    struct Limits {
        int32_t sides[2]; // indexes of a node's bounds: near side, far side
        VN_Floats foremost, hindmost;
        Range nearSide, farSide;
    };
    Limits limits[3];
    VN_Floats farthest;

    struct BoxRays { // like vn_BoxRay
        VN_Floats origin[3], nearSide[3], farSide[3];
    };
    BoxRays boxRays[mostEights];
    vn_ShearedRayOf<VN_Vectors> sheared[mostEights];
    VN_Floats lengths[mostEights];
};

struct StackEntry {
    int32_t node;
    uint32_t rays;
};

// Finds obstacles. Any obstacle is as good as the nearest, so the order doesn't matter, and rays aren't shortened. Rays
// that miss a box also miss the boxes in it: so single rays are tested only before triangles, and where several
// children are hit.
VN_LANES_INLINE void follow(const vn_BoxTree &boxes, const Beam &beam, float tmin, vn_Obstacles &obstacles)
{
    constexpr int fewWays = 2, fewBlocks = 16;

    // Loading nodes into the cache takes time. So a few boxes are visited in turn, whose children are loaded meanwhile,
    // and triangles are collected until there are several. Deeper boxes come first, so at each depth only the children
    // from one turn are waiting.
    constexpr int inTurn = 4;
    // not initialized: that takes as long as some boxes
    StackEntry waiting[inTurn * (vn_boxTreeDepth * 7 + 1)];
    StackEntry blocks[fewBlocks + 8];
    int nbWaiting = 0, nbBlocks = 0;
    const auto visitLater = [&](int32_t child, uint32_t rays) __attribute__((always_inline))
    {
        (child < 0 ? blocks[nbBlocks++] : waiting[nbWaiting++]) = {child, rays};
    };
    const auto testBlocks = [&]() __attribute__((always_inline))
    {
        for (int i = 0; i < nbBlocks; ++i)
            beam.intersect(boxes, boxes.blocks[~blocks[i].node], tmin, blocks[i].rays & ~obstacles.opaque,
                           obstacles);
        nbBlocks = 0;
    };

    visitLater(boxes.root, beam.members());
    while (nbWaiting > 0) {
        StackEntry turn[inTurn];
        const int count = std::min(nbWaiting, inTurn);
        nbWaiting -= count;
        std::copy_n(waiting + nbWaiting, count, turn);
        for (int k = 0; k < count; ++k) {
            const uint32_t rays = turn[k].rays & ~obstacles.opaque;
            if (!rays)
                continue;
            const vn_BoxNode &node = boxes.nodes[turn[k].node];
            const unsigned met = beam.intersect(node, tmin);
            const bool isFork = __builtin_popcount(met) > fewWays;
            for (unsigned children = met; children; children &= children - 1) {
                const int i = __builtin_ctz(children);
                const int32_t child = node.child[i];
                const uint32_t through = isFork || child < 0 ? beam.through(node, i, tmin, rays) : rays;
                if (!through)
                    continue;
                visitLater(child, through);
                vn_prefetchChild(boxes, child);
            }
            if (nbBlocks >= fewBlocks)
                testBlocks();
        }
    }
    testBlocks();
}

VN_EIGHT_LANES void followBeams(const vn_BoxTree &boxes, const vn_LightRays &rays, float tmin,
                                vn_Obstacles &obstacles)
{
    for (auto rest = uint32_t((uint64_t{1} << rays.count) - 1); rest;) {
        const Beam beam(rays, rest);
        follow(boxes, beam, tmin, obstacles);
        rest &= ~beam.members() & (rest - 1); // the first ray is removed even if its numbers are undefined
    }
}

} // namespace

vn_Obstacles vn_boxTreeObstacles(const vn_BoxTree *boxes, const vn_LightRays &rays, float tmin)
{
    vn_Obstacles result;
    followBeams(*boxes, rays, tmin, result);
    return result;
}
