// Follows one ray at a time through a box tree.

#include "core/render/ray/box_tree.h"

#include <algorithm>

#include "core/render/ray/box_tree_intersect.h"

namespace
{

// Nodes to visit later. The search continues with the nearest child, and puts the others on this stack. A ray hits few
// of the eight children, so they are compared one by one.
struct StackEntry {
    float t;
    // An index into the nodes if it is 0 or more, else the complement of an index into the blocks:
    // -1 is block 0, -4 is block 3.
    int32_t node;
};

template <vn_RayQuery seek>
constexpr bool isNearestWanted = seek == vn_RayQuery::TRACED || seek == vn_RayQuery::NEXT_OBSTACLE;

// Goes down from the root, one child at a time, and takes a waiting node whenever a block is done
// or no child is met. ray.t must hold the largest distance that counts.
template <vn_RayQuery seek>
VN_LANES_INLINE int follow(const vn_BoxTree &boxes, VN_Ray &ray, const tn *from, float tmin,
                           std::vector<vn_PassedTriangle> *passed = nullptr)
{
    const vn_BoxRay boxRay(ray);
    const vn_TriangleRay triangleRay(ray.origin, ray.direction);
    vn_FoundHit foundHit(ray.t);
    foundHit.passed = passed;
    // A node has up to eight children, of which one is followed at once, so each level leaves at
    // most seven waiting. Nothing checks the bound below: a tree deeper than vn_boxTreeDepth could
    // overrun the stack.
    StackEntry stack[vn_boxTreeDepth * 7 + 1];
    int nbWaiting = 0;
    int32_t current = boxes.root;
    for (;;) {
        if (current >= 0) {
            const vn_BoxNode &node = boxes.nodes[current];
            VN_Floats in;
            VN_Ints metLanes;
            vn_intersectBoxes(node, boxRay, tmin, foundHit.farthest, in, metLanes);
            if (unsigned met = vn_laneBits(metLanes)) {
                const int first = __builtin_ctz(met);
                current = node.child[first];
                float nearest = in[first];
                // Clears the lowest bit each time: from 10110 in binary, lane 1 was taken first,
                // then follow lanes 2 and 4.
                while (met &= met - 1) {
                    const int next = __builtin_ctz(met);
                    StackEntry other = {in[next], node.child[next]};
                    // Only the nearest child is singled out; the rest stay unsorted. Distances 5,
                    // 3, 4, 7 lead to the child at 3 and push 5, 4, 7, so 7 is taken up before 4.
                    // That can cost time, but doesn't change which boxes qualify.
                    if (isNearestWanted<seek> && other.t < nearest) {
                        const StackEntry former = {nearest, current};
                        nearest = other.t;
                        current = other.node;
                        other = former;
                    }
                    stack[nbWaiting++] = other;
                }
                // The next node is already chosen, so nothing may be taken from the stack.
                continue;
            }
        } else {
            const vn_TriangleBlock &block = boxes.blocks[~current];
            vn_BlockHits hits;
            vn_intersectBlock(block, triangleRay, hits);
            // True ends the search at once, without finish and without looking at the nodes that
            // still wait.
            if (foundHit.addHits<seek>(boxes, block, hits, from, tmin, ray))
                return foundHit.kind;
        }

        // The limit may have shrunk since a node was pushed, so its distance is tested again: with
        // farthest at 4, a box at 5 is dropped. One at exactly 4 is still visited, as it may hold
        // a hit at the same distance.
        do {
            if (nbWaiting == 0) {
                foundHit.finish(boxes, ray);
                return foundHit.kind;
            }
            --nbWaiting;
        } while (stack[nbWaiting].t > foundHit.farthest);
        current = stack[nbWaiting].node;
    }
}

VN_EIGHT_LANES int traced(const vn_BoxTree &boxes, VN_Ray &ray, const tn *from, float tmin)
{
    return follow<vn_RayQuery::TRACED>(boxes, ray, from, tmin);
}

VN_EIGHT_LANES int below(const vn_BoxTree &boxes, VN_Ray &ray, const tn *above, float tmin)
{
    return follow<vn_RayQuery::BELOW>(boxes, ray, above, tmin);
}

VN_EIGHT_LANES int obstacle(const vn_BoxTree &boxes, VN_Ray &ray, const tn *from, float tmin)
{
    return follow<vn_RayQuery::OBSTACLE>(boxes, ray, from, tmin);
}

VN_EIGHT_LANES int obstacles(const vn_BoxTree &boxes, VN_Ray &ray, const tn *from, float tmin,
                             std::vector<vn_PassedTriangle> *passed)
{
    return follow<vn_RayQuery::ALL_OBSTACLES>(boxes, ray, from, tmin, passed);
}

VN_EIGHT_LANES int nextObstacle(const vn_BoxTree &boxes, VN_Ray &ray, const tn *from, float tmin)
{
    return follow<vn_RayQuery::NEXT_OBSTACLE>(boxes, ray, from, tmin);
}

} // namespace

int vn_boxTreeTrace(const vn_BoxTree *boxes, VN_Ray *ray, const tn *from, float tmin)
{
    return traced(*boxes, *ray, from, tmin);
}

int vn_boxTreeBelow(const vn_BoxTree *boxes, VN_Ray *ray)
{
    // The ray must still hold the hit above. Both ends of the range come from its old t, so
    // nearest has to be computed before t is raised: with t = 10 and a reach of 0.01, the search
    // covers 9.99 to 10.01.
    const float reach = vn_coincidenceMargin(ray->origin, ray->t), nearest = ray->t - reach;
    ray->t += reach;
    return below(*boxes, *ray, ray->triangle, nearest);
}

vn_Obstacle vn_boxTreeObstacle(const vn_BoxTree *boxes, const VN_Ray *ray, const tn *from, float tmin)
{
    return vn_Obstacle(obstacle(*boxes, const_cast<VN_Ray &>(*ray), from, tmin)); // doesn't write to the ray
}

vn_Obstacle vn_boxTreeObstacles(const vn_BoxTree *boxes, const VN_Ray *ray, const tn *from, float tmin,
                                std::vector<vn_PassedTriangle> &passed)
{
    // This value makes the loop run at least once.
    int result = vn_noRoom;
    while (result == vn_noRoom) {
        // Each attempt searches the whole tree again, so what the last one collected must go, or
        // triangles would be listed twice. Clearing keeps the vector's capacity.
        passed.clear();
        result = obstacles(*boxes, const_cast<VN_Ray &>(*ray), from, tmin, &passed);
        if (result == vn_noRoom)
            vn_makeRoom(passed, passed.size() + 32);
    }
    // Triangles are found in the order of the tree, not by distance. Equal distances are ordered
    // by number, so that the result doesn't depend on that order: at t = 2.5, number 3 comes
    // before number 7.
    std::sort(passed.begin(), passed.end(), [](const vn_PassedTriangle &a, const vn_PassedTriangle &b) {
        return a.t != b.t ? a.t < b.t : a.number < b.number;
    });
    return vn_Obstacle(result);
}

int vn_boxTreeNextObstacle(const vn_BoxTree *boxes, VN_Ray *ray, const tn *from, float tmin)
{
    return nextObstacle(*boxes, *ray, from, tmin);
}
