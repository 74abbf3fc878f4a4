// Ray packets: many rays at a time through a box tree. Those that meet a box are followed into it together, so that it
// is fetched once; and as no ray's step waits for another's, a core works on several at once.

#include <stdint.h>

#include <new>

#include "core/render/ray/box_tree.h"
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

// Rays that end early leave the others. kinds: what each has found, as vn_FoundHit tells it
template <vn_Seek seek>
VN_LANES_INLINE void follow(const vn_BoxTree &boxes, VN_Ray *rays, const tn *const *from, int count,
                            float tmin, int *kinds)
{
    alignas(vn_BoxRay) char boxRayMemory[vn_mostBundled * sizeof(vn_BoxRay)];
    alignas(vn_TriangleRay) char triangleRayMemory[vn_mostBundled * sizeof(vn_TriangleRay)];
    alignas(vn_FoundHit) char foundMemory[vn_mostBundled * sizeof(vn_FoundHit)];
    auto *boxRays = reinterpret_cast<vn_BoxRay *>(boxRayMemory);
    auto *triangleRays = reinterpret_cast<vn_TriangleRay *>(triangleRayMemory);
    auto *found = reinterpret_cast<vn_FoundHit *>(foundMemory);
    for (int i = 0; i < count; ++i) {
        new (&boxRays[i]) vn_BoxRay(rays[i]);
        new (&triangleRays[i]) vn_TriangleRay(rays[i].origin, rays[i].direction);
        new (&found[i]) vn_FoundHit(rays[i].t);
    }

    uint32_t open = uint32_t((uint64_t{1} << count) - 1);
    Waiting waiting[vn_boxTreeDepth * 7 + 1] = {{boxes.root, open}};
    for (int nbWaiting = 1; nbWaiting > 0;) {
        const Waiting next = waiting[--nbWaiting];
        if (next.node >= 0) {
            const vn_BoxNode &node = boxes.nodes[next.node];
            Meetings meetings;
            VN_Floats nearest;
            vn_spread(INFINITY, nearest);
            for (uint32_t rest = next.rays & open; rest; rest &= rest - 1) {
                const int i = __builtin_ctz(rest);
                VN_Floats in;
                VN_Ints met;
                vn_meetBoxes(node, boxRays[i], tmin, found[i].farthest, in, met);
                meetings.set(i, vn_laneBits(met));
                if (seek != vn_Seek::OBSTACLE)
                    nearest = met & (in < nearest) ? in : nearest;
            }

            // The child that any ray enters first goes on top.
            float distances[8];
            const int first = nbWaiting;
            for (unsigned children = meetings.children(); children; children &= children - 1) {
                const int child = __builtin_ctz(children);
                int place = nbWaiting++;
                if (seek != vn_Seek::OBSTACLE) {
                    for (; place > first && distances[place - first - 1] < nearest[child]; --place) {
                        waiting[place] = waiting[place - 1];
                        distances[place - first] = distances[place - first - 1];
                    }
                    distances[place - first] = nearest[child];
                }
                waiting[place] = {node.child[child], meetings.raysOf(child)};
                fetch(boxes, node.child[child]);
            }
        } else {
            const vn_TriangleBlock &block = boxes.blocks[~next.node];
            for (uint32_t rest = next.rays & open; rest; rest &= rest - 1) {
                const int i = __builtin_ctz(rest);
                vn_BlockHits hits;
                vn_meetBlock(block, triangleRays[i], tmin, found[i].farthest, hits);
                if (found[i].take<seek>(boxes, block, hits, from[i], rays[i]))
                    open &= ~(1u << i);
            }
        }
    }
    for (int i = 0; i < count; ++i) {
        found[i].finish(boxes, rays[i]);
        kinds[i] = found[i].kind;
    }
}

VN_EIGHT_LANES void traced(const vn_BoxTree &boxes, VN_Ray *rays, const tn *const *from, int count,
                           float tmin, int *kinds)
{
    follow<vn_Seek::TRACED>(boxes, rays, from, count, tmin, kinds);
}

VN_EIGHT_LANES void obstacles(const vn_BoxTree &boxes, VN_Ray *rays, const tn *const *from, int count,
                              float tmin, int *kinds)
{
    follow<vn_Seek::OBSTACLE>(boxes, rays, from, count, tmin, kinds);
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
