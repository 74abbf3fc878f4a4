// Ray packets: follows many rays at once through a box tree. All rays that hit a box visit it together, so that it is
// loaded only once; and since the rays don't depend on each other, a core can compute several in parallel.

#include <math.h>
#include <stdint.h>
#include <string.h>

#include <algorithm>
#include <new>

#include "core/render/ray/box_tree.h"
#include "core/render/ray/box_tree_intersect.h"

namespace
{

// For each ray a byte, with a bit for each of the eight children that it hits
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
        // The multiplication collects one bit of each byte in the highest byte.
        uint32_t rays = 0;
        for (int i = 0; i < vn_mostBundled / 8; ++i)
            rays |= uint32_t((bytes[i] >> child & 0x0101010101010101) * 0x0102040810204080 >> 56) << 8 * i;
        return rays;
    }

  private:
    uint64_t bytes[vn_mostBundled / 8] = {};
    unsigned all = 0;
};

struct StackEntry {
    int32_t node;
    uint32_t rays;
};

// The prepared rays and their results
class Seekers
{
  public:
    Seekers(const vn_BoxTree &boxes, VN_Ray *rays, const tn *const *from, int count, float tmin)
        : boxes(boxes), rays(rays), from(from), count(count), tmin(tmin)
    {
        for (int i = 0; i < count; ++i) {
            new (&triangleRays()[i]) vn_TriangleRay(rays[i].origin, rays[i].direction);
            new (&foundHits()[i]) vn_FoundHit(rays[i].t);
        }
    }

    uint32_t all() const { return uint32_t((uint64_t{1} << count) - 1); }
    float farthest(int ray) const { return foundHits()[ray].farthest; }

    // Tests rays against a block. Returns those whose search is finished
    template <vn_RayQuery seek>
    VN_LANES_INLINE uint32_t intersect(const vn_TriangleBlock &block, uint32_t which)
    {
        uint32_t ended = 0;
        for (; which; which &= which - 1) {
            const int i = __builtin_ctz(which);
            vn_BlockHits hits;
            vn_intersectBlock(block, triangleRays()[i], hits);
            if (foundHits()[i].addHits<seek>(boxes, block, hits, from[i], tmin, rays[i]))
                ended |= 1u << i;
        }
        return ended;
    }

    void finish(int *kinds)
    {
        for (int i = 0; i < count; ++i) {
            foundHits()[i].finish(boxes, rays[i]);
            kinds[i] = foundHits()[i].kind;
        }
    }

  private:
    vn_TriangleRay *triangleRays() { return reinterpret_cast<vn_TriangleRay *>(triangleRayMemory); }
    vn_FoundHit *foundHits() { return reinterpret_cast<vn_FoundHit *>(foundMemory); }
    const vn_FoundHit *foundHits() const { return reinterpret_cast<const vn_FoundHit *>(foundMemory); }

    alignas(vn_TriangleRay) char triangleRayMemory[vn_mostBundled * sizeof(vn_TriangleRay)];
    alignas(vn_FoundHit) char foundMemory[vn_mostBundled * sizeof(vn_FoundHit)];
    const vn_BoxTree &boxes;
    VN_Ray *rays;
    const tn *const *from;
    int count;
    float tmin;
};

// Follows all rays; those that are finished leave the packet.
template <vn_RayQuery seek>
VN_LANES_INLINE void follow(const vn_BoxTree &boxes, const VN_Ray *rays, int count, float tmin,
                            Seekers &seekers)
{
    alignas(vn_BoxRay) char boxRayMemory[vn_mostBundled * sizeof(vn_BoxRay)];
    auto *boxRays = reinterpret_cast<vn_BoxRay *>(boxRayMemory);
    for (int i = 0; i < count; ++i)
        new (&boxRays[i]) vn_BoxRay(rays[i]);

    uint32_t open = seekers.all();
    StackEntry waiting[vn_boxTreeDepth * 7 + 1]; // not initialized: that takes as long as some boxes
    waiting[0] = {boxes.root, open};
    for (int nbWaiting = 1; nbWaiting > 0;) {
        const StackEntry next = waiting[--nbWaiting];
        if (next.node < 0) {
            open &= ~seekers.intersect<seek>(boxes.blocks[~next.node], next.rays & open);
            continue;
        }

        const vn_BoxNode &node = boxes.nodes[next.node];
        Meetings meetings;
        VN_Floats nearest;
        vn_broadcast(INFINITY, nearest);
        for (uint32_t rest = next.rays & open; rest; rest &= rest - 1) {
            const int i = __builtin_ctz(rest);
            VN_Floats in;
            VN_Ints met;
            vn_intersectBoxes(node, boxRays[i], tmin, seekers.farthest(i), in, met);
            meetings.set(i, vn_laneBits(met));
            nearest = met & (in < nearest) ? in : nearest;
        }

        // Sorts the children so that the one that any ray enters first is on top of the stack.
        float distances[8];
        const int first = nbWaiting;
        for (unsigned children = meetings.children(); children; children &= children - 1) {
            const int child = __builtin_ctz(children);
            int index = nbWaiting++;
            for (; index > first && distances[index - first - 1] < nearest[child]; --index) {
                waiting[index] = waiting[index - 1];
                distances[index - first] = distances[index - first - 1];
            }
            distances[index - first] = nearest[child];
            waiting[index] = {node.child[child], meetings.raysOf(child)};
            vn_prefetchChild(boxes, node.child[child]);
        }
    }
}

VN_EIGHT_LANES void traceAll(const vn_BoxTree &boxes, VN_Ray *rays, const tn *const *from, int count,
                             float tmin, int *kinds)
{
    Seekers seekers(boxes, rays, from, count, tmin);
    follow<vn_RayQuery::TRACED>(boxes, rays, count, tmin, seekers);
    seekers.finish(kinds);
}

} // namespace

void vn_boxTreeTraceBundle(const vn_BoxTree *boxes, VN_Ray *rays, const tn *const *from, int count,
                           float tmin, int *hits)
{
    traceAll(*boxes, rays, from, count, tmin, hits);
}
