// Ray packets: many rays at a time through a box tree. Those that meet a box are followed into it together, so that it
// is fetched once; and as no ray's step waits for another's, a core works on several at once.

#include <math.h>
#include <stdint.h>
#include <string.h>

#include <algorithm>
#include <new>

#include "core/render/ray/box_tree.h"
#include "core/render/ray/box_tree_cut.h"
#include "core/render/ray/box_tree_meet.h"

namespace
{

// A byte for each ray, a bit for each of the eight children that it meets
class Meetings
{
  public:
    void set(int ray, unsigned children)
    {
        bytes[ray / 8] |= uint64_t(children) << 8 * (ray % 8);
        all |= children;
    }

    unsigned children() const { return all; }

    uint32_t raysOf(int child) const
    {
        // The product gathers one bit of each byte in the highest byte.
        uint32_t rays = 0;
        for (int i = 0; i < vn_mostBundled / 8; ++i)
            rays |= uint32_t((bytes[i] >> child & 0x0101010101010101) * 0x0102040810204080 >> 56) << 8 * i;
        return rays;
    }

  private:
    uint64_t bytes[vn_mostBundled / 8] = {};
    unsigned all = 0;
};

struct Waiting {
    int32_t node;
    uint32_t rays;
};

// What waits is on its way into the cache meanwhile.
VN_LANES_INLINE void fetch(const vn_BoxTree &boxes, int32_t child)
{
    constexpr int line = 64;
    const char *record = child >= 0 ? reinterpret_cast<const char *>(&boxes.nodes[child])
                                    : reinterpret_cast<const char *>(&boxes.blocks[~child]);
    const int size = child >= 0 ? int(sizeof(vn_BoxNode)) : int(sizeof(vn_TriangleBlock));
    for (int at = 0; at < size; at += line)
        __builtin_prefetch(record + at);
}

// Each ray as triangles see it, and what it has found
class Seekers
{
  public:
    Seekers(const vn_BoxTree &boxes, VN_Ray *rays, const tn *const *from, int count, float tmin)
        : boxes(boxes), rays(rays), from(from), count(count), tmin(tmin)
    {
        for (int i = 0; i < count; ++i) {
            new (&triangleRays()[i]) vn_TriangleRay(rays[i].origin, rays[i].direction);
            new (&found()[i]) vn_FoundHit(rays[i].t);
        }
    }

    uint32_t all() const { return uint32_t((uint64_t{1} << count) - 1); }
    float farthest(int ray) const { return found()[ray].farthest; }

    // The rays that have found all they seek
    template <vn_Seek seek>
    VN_LANES_INLINE uint32_t meet(const vn_TriangleBlock &block, uint32_t which)
    {
        uint32_t ended = 0;
        for (; which; which &= which - 1) {
            const int i = __builtin_ctz(which);
            vn_BlockHits hits;
            vn_meetBlock(block, triangleRays()[i], tmin, found()[i].farthest, hits);
            if (found()[i].take<seek>(boxes, block, hits, from[i], rays[i]))
                ended |= 1u << i;
        }
        return ended;
    }

    void finish(int *kinds)
    {
        for (int i = 0; i < count; ++i) {
            found()[i].finish(boxes, rays[i]);
            kinds[i] = found()[i].kind;
        }
    }

  private:
    vn_TriangleRay *triangleRays() { return reinterpret_cast<vn_TriangleRay *>(triangleRayMemory); }
    vn_FoundHit *found() { return reinterpret_cast<vn_FoundHit *>(foundMemory); }
    const vn_FoundHit *found() const { return reinterpret_cast<const vn_FoundHit *>(foundMemory); }

    alignas(vn_TriangleRay) char triangleRayMemory[vn_mostBundled * sizeof(vn_TriangleRay)];
    alignas(vn_FoundHit) char foundMemory[vn_mostBundled * sizeof(vn_FoundHit)];
    const vn_BoxTree &boxes;
    VN_Ray *rays;
    const tn *const *from;
    int count;
    float tmin;
};

// Rays that end early leave the others.
template <vn_Seek seek>
VN_LANES_INLINE void follow(const vn_BoxTree &boxes, const VN_Ray *rays, int count, float tmin,
                            Seekers &seekers)
{
    alignas(vn_BoxRay) char boxRayMemory[vn_mostBundled * sizeof(vn_BoxRay)];
    auto *boxRays = reinterpret_cast<vn_BoxRay *>(boxRayMemory);
    for (int i = 0; i < count; ++i)
        new (&boxRays[i]) vn_BoxRay(rays[i]);

    uint32_t open = seekers.all();
    Waiting waiting[vn_boxTreeDepth * 7 + 1]; // not cleared: that takes as long as some boxes
    waiting[0] = {boxes.root, open};
    for (int nbWaiting = 1; nbWaiting > 0;) {
        const Waiting next = waiting[--nbWaiting];
        if (next.node < 0) {
            open &= ~seekers.meet<seek>(boxes.blocks[~next.node], next.rays & open);
            continue;
        }

        const vn_BoxNode &node = boxes.nodes[next.node];
        Meetings meetings;
        VN_Floats nearest;
        vn_spread(INFINITY, nearest);
        for (uint32_t rest = next.rays & open; rest; rest &= rest - 1) {
            const int i = __builtin_ctz(rest);
            VN_Floats in;
            VN_Ints met;
            vn_meetBoxes(node, boxRays[i], tmin, seekers.farthest(i), in, met);
            meetings.set(i, vn_laneBits(met));
            nearest = met & (in < nearest) ? in : nearest;
        }

        // The child that any ray enters first goes on top.
        float distances[8];
        const int first = nbWaiting;
        for (unsigned children = meetings.children(); children; children &= children - 1) {
            const int child = __builtin_ctz(children);
            int place = nbWaiting++;
            for (; place > first && distances[place - first - 1] < nearest[child]; --place) {
                waiting[place] = waiting[place - 1];
                distances[place - first] = distances[place - first - 1];
            }
            distances[place - first] = nearest[child];
            waiting[place] = {node.child[child], meetings.raysOf(child)};
            fetch(boxes, node.child[child]);
        }
    }
}

// Rays that go much the same way, as those of neighbours to a light do. Boxes are asked of all together first, by the least
// and the greatest of their numbers (interval arithmetic, after Boulos, Wald and Shirley, 2006): rounding never turns numbers
// around, so a box that these miss is missed by each ray. Then one box is asked of eight rays at once.
class Beam
{
  public:
    VN_LANES_INLINE Beam(const VN_Ray *rays, int count)
    {
        const vn_BoxRay first(rays[0]);
        for (int side = 0; side < 2; ++side) {
            sides[0][side] = first.x[side];
            sides[1][side] = first.y[side];
            sides[2][side] = first.z[side];
        }

        VN_Floats low[3][3], high[3][3];
        for (int what = 0; what < 3; ++what)
            for (int axis = 0; axis < 3; ++axis) {
                vn_spread(INFINITY, low[what][axis]);
                vn_spread(-INFINITY, high[what][axis]);
            }
        VN_Ints isBackwards[3] = {}, isForwards[3] = {};
        const int nbEights = (count + 7) / 8;
        VN_Floats ways[vn_mostBundled / 8][3];
        for (int i = 0; i < 8 * nbEights; ++i) {
            const VN_Ray &ray = rays[std::min(i, count - 1)];
            lanes[ORIGIN][0][i / 8][i % 8] = ray.origin.x;
            lanes[ORIGIN][1][i / 8][i % 8] = ray.origin.y;
            lanes[ORIGIN][2][i / 8][i % 8] = ray.origin.z;
            ways[i / 8][0][i % 8] = ray.direction.x;
            ways[i / 8][1][i % 8] = ray.direction.y;
            ways[i / 8][2][i % 8] = ray.direction.z;
            ends[i / 8][i % 8] = ray.t;
            farthest = std::max(farthest, ray.t);
        }
        for (int i = 0; i < nbEights; ++i) {
            const VN_Floats(&directions)[3] = ways[i];
            const VN_Floats origins[3] = {lanes[ORIGIN][0][i], lanes[ORIGIN][1][i], lanes[ORIGIN][2][i]};
            VN_Floats nearSide[3], farSide[3];
            vn_boxSides(origins, directions, nearSide, farSide);
            for (int axis = 0; axis < 3; ++axis) {
                lanes[NEAR_SIDE][axis][i] = nearSide[axis];
                lanes[FAR_SIDE][axis][i] = farSide[axis];
                isBackwards[axis] |= directions[axis] < 0.0f;
                isForwards[axis] |= ~(directions[axis] < 0.0f);
                for (int what = 0; what < 3; ++what) {
                    const VN_Floats &number = lanes[what][axis][i];
                    low[what][axis] = number < low[what][axis] ? number : low[what][axis];
                    high[what][axis] = number > high[what][axis] ? number : high[what][axis];
                }
            }
        }
        for (int axis = 0; axis < 3; ++axis) {
            isOne &= !(vn_laneBits(isBackwards[axis]) && vn_laneBits(isForwards[axis]));
            for (int what = 0; what < 3; ++what)
                for (int lane = 0; lane < 8; ++lane) {
                    limits[what].low[axis] = std::min(limits[what].low[axis], low[what][axis][lane]);
                    limits[what].high[axis] = std::max(limits[what].high[axis], high[what][axis][lane]);
                }
        }
    }

    bool isOne = true; // false: some go backwards where others go forwards

    // The children that some ray may meet
    VN_LANES_INLINE unsigned meet(const vn_BoxNode &node, float nearest) const
    {
        VN_Floats in, out;
        vn_spread(nearest, in);
        vn_spread(farthest, out);
        for (int axis = 0; axis < 3; ++axis) {
            const bool isForwards = sides[axis][0] < sides[axis][1];
            const float low = limits[ORIGIN].low[axis], high = limits[ORIGIN].high[axis];
            const VN_Floats nearBy = node.bounds[sides[axis][0]] - (isForwards ? high : low),
                            farOff = node.bounds[sides[axis][1]] - (isForwards ? low : high);
            const VN_Floats ins[] = {nearBy * limits[NEAR_SIDE].low[axis],
                                     nearBy * limits[NEAR_SIDE].high[axis]},
                            outs[] = {farOff * limits[FAR_SIDE].low[axis],
                                      farOff * limits[FAR_SIDE].high[axis]};
            const VN_Floats first = ins[0] < ins[1] ? ins[0] : ins[1],
                            last = outs[0] > outs[1] ? outs[0] : outs[1];
            in = first > in ? first : in;
            out = last < out ? last : out;
        }
        return vn_laneBits(in <= out);
    }

    // Those of `which` that meet one child, step by step as vn_meetBoxes finds it
    VN_LANES_INLINE uint32_t raysThrough(const vn_BoxNode &node, int child, float nearest,
                                         uint32_t which) const
    {
        uint32_t met = 0;
        for (int i = 0; i < vn_mostBundled / 8; ++i) {
            if (!(which >> 8 * i & 0xff))
                continue;
            VN_Floats in, out, nextIn, nextOut;
            enter(node, child, 0, i, in, out);
            for (int axis = 1; axis < 3; ++axis) {
                enter(node, child, axis, i, nextIn, nextOut);
                in = nextIn > in ? nextIn : in;
                out = out < nextOut ? out : nextOut;
            }
            in = nearest > in ? nearest : in;
            out = out < ends[i] ? out : ends[i];
            met |= vn_laneBits(in <= out) << 8 * i;
        }
        return met & which;
    }

  private:
    enum { ORIGIN, NEAR_SIDE, FAR_SIDE }; // as vn_BoxRay

    // Where eight rays come between two sides of a box, and where they leave them
    VN_LANES_INLINE void enter(const vn_BoxNode &node, int child, int axis, int eight, VN_Floats &in,
                               VN_Floats &out) const
    {
        const VN_Floats &origin = lanes[ORIGIN][axis][eight];
        in = (node.bounds[sides[axis][0]][child] - origin) * lanes[NEAR_SIDE][axis][eight];
        out = (node.bounds[sides[axis][1]][child] - origin) * lanes[FAR_SIDE][axis][eight];
    }

    int32_t sides[3][2]; // of each axis, which of a node's bounds are met first and last
    vn_Box limits[3];
    VN_Floats lanes[3][3][vn_mostBundled / 8], ends[vn_mostBundled / 8];
    float farthest = 0;
};

// Whatever stands in the way is as good as the nearest: there is no order, and no ray's way grows shorter. A box that lies in
// others is met by no ray that misses these, so it is enough to ask each ray before its triangles, and where ways part.
VN_LANES_INLINE void followBeam(const vn_BoxTree &boxes, const Beam &beam, float tmin, Seekers &seekers)
{
    constexpr int fewWays = 2, fewBlocks = 16;
    uint32_t open = seekers.all();

    // What is fetched needs some time to come: so a few boxes are opened in turns, whose children wait behind each other, and
    // triangles wait until there are several. No box is opened before those below it: of each depth only what one turn has
    // found waits.
    constexpr int inTurn = 4;
    Waiting waiting[inTurn * (vn_boxTreeDepth * 7 + 1)]; // not cleared: that takes as long as some boxes
    Waiting blocks[fewBlocks + 8];
    int nbWaiting = 0, nbBlocks = 0;
    const auto wait = [&](int32_t child, uint32_t rays) __attribute__((always_inline))
    {
        (child < 0 ? blocks[nbBlocks++] : waiting[nbWaiting++]) = {child, rays};
    };
    const auto meetBlocks = [&]() __attribute__((always_inline))
    {
        for (int i = 0; i < nbBlocks; ++i)
            if (const uint32_t rays = blocks[i].rays & open)
                open &= ~seekers.meet<vn_Seek::OBSTACLE>(boxes.blocks[~blocks[i].node], rays);
        nbBlocks = 0;
    };

    wait(boxes.root, open);
    while (nbWaiting > 0) {
        Waiting turn[inTurn];
        const int count = std::min(nbWaiting, inTurn);
        nbWaiting -= count;
        std::copy_n(waiting + nbWaiting, count, turn);
        for (int k = 0; k < count; ++k) {
            const uint32_t rays = turn[k].rays & open;
            if (!rays)
                continue;
            const vn_BoxNode &node = boxes.nodes[turn[k].node];
            const unsigned met = beam.meet(node, tmin);
            const bool isFork = __builtin_popcount(met) > fewWays;
            for (unsigned children = met; children; children &= children - 1) {
                const int i = __builtin_ctz(children);
                const int32_t child = node.child[i];
                const uint32_t through = isFork || child < 0 ? beam.raysThrough(node, i, tmin, rays) : rays;
                if (!through)
                    continue;
                wait(child, through);
                fetch(boxes, child);
            }
            if (nbBlocks >= fewBlocks)
                meetBlocks();
        }
    }
    meetBlocks();
}

VN_EIGHT_LANES void traced(const vn_BoxTree &boxes, VN_Ray *rays, const tn *const *from, int count,
                           float tmin, int *kinds)
{
    Seekers seekers(boxes, rays, from, count, tmin);
    follow<vn_Seek::TRACED>(boxes, rays, count, tmin, seekers);
    seekers.finish(kinds);
}

VN_EIGHT_LANES void obstacles(const vn_BoxTree &boxes, VN_Ray *rays, const tn *const *from, int count,
                              float tmin, int *kinds)
{
    Seekers seekers(boxes, rays, from, count, tmin);
    if (const Beam beam(rays, count); beam.isOne)
        followBeam(boxes, beam, tmin, seekers);
    else
        follow<vn_Seek::OBSTACLE>(boxes, rays, count, tmin, seekers);
    seekers.finish(kinds);
}

} // namespace

void vn_boxTreeTraceBundle(const vn_BoxTree *boxes, VN_Ray *rays, const tn *const *from, int count,
                           float tmin, int *hits)
{
    traced(*boxes, rays, from, count, tmin, hits);
}

void vn_boxTreeObstacleBundle(const vn_BoxTree *boxes, const VN_Ray *rays, const tn *const *from, int count,
                              float tmin, vn_Obstacle *found)
{
    int kinds[vn_mostBundled];
    obstacles(*boxes, const_cast<VN_Ray *>(rays), from, count, tmin, kinds); // writes nothing into them
    for (int i = 0; i < count; ++i)
        found[i] = vn_Obstacle(kinds[i]);
}
