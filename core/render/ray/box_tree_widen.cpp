/*
 * Finds the cheapest way to merge a binary tree into nodes of up to eight children. Leaves and
 * joins are appended from the bottom up, and each join stores its lowest cost for one to eight
 * places in a parent, with the split that achieves it. The conversion then follows these splits
 * down from the last node added, so the root must be added last.
 */
#include "core/render/ray/box_tree_widen.h"

// The cost of testing a node; testing eight triangles costs about as much.
static constexpr float nodeCost = 1, leafCost = 1;

int32_t vn_BoxHalves::addLeaf(const vn_Box &box, int32_t child)
{
    Half &leaf = halves.emplace_back();
    leaf.box = box;
    leaf.low = child;
    leaf.high = -1;
    // A leaf fills one place however many are offered, so its cost never changes. `share` stays
    // unset, since readers test `high` first.
    std::fill_n(leaf.cost, maxChildren, box.surface() * leafCost);
    return int32_t(halves.size() - 1);
}

int32_t vn_BoxHalves::join(int32_t low, int32_t high)
{
    Half half;
    half.box = halves[low].box;
    half.box.add(halves[high].box);
    half.low = low;
    half.high = high;

    // These point into `halves`, so the new element is appended only at the end, when they are no
    // longer needed.
    const float *below = halves[low].cost, *above = halves[high].cost;
    for (int nbSlots = 2; nbSlots <= maxChildren; ++nbSlots) {
        float best = below[0] + above[nbSlots - 2];
        int8_t share = 1;
        // For three places, this compares 1 + 2 with 2 + 1; each part keeps at least one.
        for (int8_t k = 2; k < nbSlots; ++k)
            if (const float cost = below[k - 1] + above[nbSlots - k - 1]; cost < best) {
                best = cost;
                share = k;
            }
        half.cost[nbSlots - 1] = best;
        half.share[nbSlots - 1] = share;
    }

    // As a single node this part has up to eight children of its own, and takes one place in its parent.
    const float wholeCost = half.box.surface() * nodeCost + half.cost[maxChildren - 1];
    half.cost[0] = wholeCost;
    // Saved before the loop below may overwrite it with 0: write() divides the node's own eight
    // places by it.
    half.share[0] = half.share[maxChildren - 1];
    for (int nbSlots = 2; nbSlots <= maxChildren; ++nbSlots)
        if (!(half.cost[nbSlots - 1] < wholeCost)) {
            half.cost[nbSlots - 1] = wholeCost;
            half.share[nbSlots - 1] = 0;
        }
    halves.push_back(half);
    return int32_t(halves.size() - 1);
}

// Appends the children that stand for a part in this number of places, and returns the new count.
int vn_BoxHalves::gather(int32_t number, int nbSlots, int32_t (&children)[maxChildren], int count) const
{
    const Half &half = halves[number];
    // With one place the part becomes a node itself; share[0] divides that node's children, not
    // this place.
    if (half.high < 0 || nbSlots == 1 || half.share[nbSlots - 1] == 0) {
        children[count] = number;
        return count + 1;
    }
    const int share = half.share[nbSlots - 1];
    count = gather(half.low, share, children, count);
    return gather(half.high, nbSlots - share, children, count);
}

int32_t vn_BoxHalves::write(int32_t number, std::vector<vn_BoxNode> &nodes, int32_t first) const
{
    const Half &half = halves[number];
    if (half.high < 0)
        return half.low;

    int32_t children[maxChildren];
    const int share = half.share[0];
    const int count =
        gather(half.high, maxChildren - share, children, gather(half.low, share, children, /*count=*/0));
    // An index rather than a reference, because the recursive calls may reallocate `nodes`.
    const auto index = int32_t(nodes.size());
    nodes.emplace_back();
    for (int i = 0; i < maxChildren; ++i) {
        const vn_Box box = i < count ? halves[children[i]].box : vn_Box{};
        const int32_t child = i < count ? write(children[i], nodes, first) : vn_noChild;
        for (int direction = 0; direction < 3; ++direction) {
            nodes[index].bounds[2 * direction][i] = box.low[direction];
            nodes[index].bounds[2 * direction + 1][i] = box.high[direction];
        }
        nodes[index].child[i] = child;
    }
    return first + index;
}

int32_t vn_BoxHalves::widen(std::vector<vn_BoxNode> &nodes, int32_t first)
{
    nodes.clear();
    // Needs at least one node. A lone leaf returns its own `child` and leaves `nodes` empty.
    const int32_t child = write(int32_t(halves.size() - 1), nodes, first);
    halves.clear();
    return child;
}
