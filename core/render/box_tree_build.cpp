// A box tree grows from the top: all cores make the first cuts together, then its parts grow side by side. The result is
// the same for any number of cores.

#include <stdlib.h>

#include <algorithm>
#include <memory>
#include <vector>

#include "core/render/arena.h"
#include "core/render/box_tree.h"
#include "core/render/box_tree_parts.h"
#include "core/render/box_tree_record.h"
#include "core/render/render_flags.h"
#include "core/render/rendertri.h"
#include "core/render/space_tree.h"
#include "core/system/alloc.h"
#include "core/system/parallel.h"

namespace
{

// Both the children of a node and the triangles of a leaf.
constexpr int lanes = 8;

vn_Box boxOf(const tn &triangle)
{
    vn_Box box;
    for (const VN_RVertex *vertex : triangle.vertex) {
        const VN_Vector &p = vertex->camPosition;
        const vn_Quad quad = {p.x, p.y, p.z, 0};
        box.add(quad, quad);
    }
    return box;
}

// ---- Nodes

// Puts up to eight parts below one node: the largest is divided again and again. divides(part, low, high) is false for
// what stays whole.
template <class Part, class Divide>
int gatherChildren(const Part &whole, Part (&children)[lanes], Divide divides)
{
    // Divides the part with the largest surface first, as rays are most likely to meet it. A part
    // that cannot be divided gets -1 and is not chosen again while others remain; once the maximum
    // itself is negative, all parts are final and fewer than eight are returned.
    float sizes[lanes]; // below 0: stays whole
    children[0] = whole;
    sizes[0] = whole.box.surface();
    for (int count = 1; count < lanes;) {
        const int largest = int(std::max_element(sizes, sizes + count) - sizes);
        Part low, high;
        if (sizes[largest] < 0)
            return count;
        if (!divides(children[largest], low, high)) {
            sizes[largest] = -1;
            continue;
        }
        // The low half takes the place of the whole and the high half goes to the end, so seven
        // divisions fill all eight places.
        children[largest] = low;
        children[count] = high;
        sizes[largest] = low.box.surface();
        sizes[count++] = high.box.surface();
    }
    return lanes;
}

void setChild(vn_BoxNode &node, int i, const vn_Box &box, int32_t child)
{
    // Low goes to the even places and high to the odd ones; follow() picks its near and far faces
    // by this order.
    for (int direction = 0; direction < 3; ++direction) {
        node.bounds[2 * direction][i] = box.low[direction];
        node.bounds[2 * direction + 1][i] = box.high[direction];
    }
    node.child[i] = child;
}

void clear(vn_BoxNode &node)
{
    // A new vn_Box is inside out, from infinity to -infinity, so rays miss each lane that gets no
    // child later. Without this the child number 0 would lead them to node 0.
    for (int i = 0; i < lanes; ++i)
        setChild(node, i, vn_Box{}, 0);
}

// ---- What one core grows

struct Leaf {
    int32_t count, triangles[lanes];
};

// Its numbers of nodes and leaves begin at 0.
struct Subtree {
    std::vector<vn_BoxNode> nodes;
    std::vector<Leaf> leaves;
    int32_t root;

    // Takes at most eight triangles, or the array overflows; grow() sees to that. Returns the
    // complement of the leaf's number, so that leaf 0 becomes -1 and cannot be taken for node 0.
    int32_t addLeaf(const vn_BoxItems &range)
    {
        Leaf &leaf = leaves.emplace_back();
        leaf.count = 0;
        for (int64_t i = 0; i < range.count; ++i)
            for (int32_t k = 0; k < range.items[i].nbTriangles(); ++k)
                leaf.triangles[leaf.count++] = range.items[i].firstTriangle() + k;
        return ~int32_t(leaves.size() - 1);
    }

    int32_t grow(const vn_BoxItems &range, int depth)
    {
        if (range.triangles <= lanes)
            return addLeaf(range);

        // Eight to the power of ten is more than there are triangles.
        const bool byCount = depth > vn_boxTreeDepth - 12;
        // Deep down the cuts go by number and no longer by surface, so that uneven cuts cannot go
        // on without end. The waiting list of follow() has a fixed size and relies on a limited
        // depth.
        vn_BoxItems children[lanes];
        const int count = gatherChildren(
            range, children, [byCount](const vn_BoxItems &part, vn_BoxItems &low, vn_BoxItems &high) {
                // What fits into one leaf is not cut further, so a node may end up with fewer than
                // eight children.
                if (part.triangles <= lanes)
                    return false;
                vn_divideBoxItems(part, byCount, low, high);
                return true;
            });

        // Keeps the number of the node and no reference to it: growing the children appends to
        // nodes, which may move them all in memory.
        const auto at = int32_t(nodes.size());
        clear(nodes.emplace_back());
        for (int i = 0; i < count; ++i) {
            // Must be a statement of its own, before nodes[at] is looked up for setChild, for the
            // same reason.
            const int32_t child = grow(children[i], depth + 1);
            setChild(nodes[at], i, children[i].box, child);
        }
        return at;
    }
};

// ---- From triangles to items

bool isFiled(const tn &triangle)
{
    return !(triangle.renderFlags & VN_RENDER_DEGENERATE);
}

// Neighbours, as the halves of a mesh's polygons are: together they need hardly more room than one of them.
bool sharesSide(const tn &a, const tn &b)
{
    // Compares vertices by address, not by position, so triangles that merely touch at equal
    // points do not pair. (a, b, c) and (c, b, d) share two and do.
    int shared = 0;
    for (const VN_RVertex *p : a.vertex)
        shared += (p == b.vertex[0]) + (p == b.vertex[1]) + (p == b.vertex[2]);
    return shared >= 2;
}

// Calls found(first triangle, how many) for each item of a page
template <class Found>
void forItems(const vn_TrianglePage &page, Found found)
{
    // countItems and makeItems both go through here and must get the same items, since the counts
    // of the first decide where the second writes. Pairs do not reach across pages.
    for (int32_t i = 0; i < page.count; ++i) {
        const tn *triangle = page.triangles + i;
        if (!isFiled(*triangle))
            continue;
        const bool isPair =
            i + 1 < page.count && isFiled(triangle[1]) && sharesSide(triangle[0], triangle[1]);
        found(i, isPair ? 2 : 1);
        // Steps over the second triangle of a pair: if 1 and 2 are the only pair among 0 to 3, the
        // items are 0, 1 with 2, and 3.
        i += isPair;
    }
}

// ---- The tree

class Builder
{
  public:
    explicit Builder(const vn_TriangleRun *runs)
    {
        // Each run begins a page of its own and its last page may be partly filled: one triangle
        // more than vn_pageSize takes two pages.
        for (const vn_TriangleRun *run = runs; run; run = run->next)
            nbPages += (run->count + vn_pageSize - 1) / vn_pageSize;
        // From the arena, because the finished tree goes on using the pages after the Builder is
        // gone.
        auto *page = vn_fromArena<vn_TrianglePage>(nbPages);
        boxes.pages = page;
        for (const vn_TriangleRun *run = runs; run; run = run->next)
            for (int64_t first = 0; first < run->count; first += vn_pageSize)
                *page++ = {run->triangles + first,
                           int32_t(std::min<int64_t>(vn_pageSize, run->count - first))};
    }

    vn_BoxTree *build()
    {
        // The order matters: the counts give each page its place among the items, the items are
        // cut into parts, each part grows a subtree, and assemble() joins these under common
        // nodes.
        const std::vector<int64_t> firstItem = countItems();
        const int64_t count = firstItem.back();
        if (count == 0)
            return nullptr;

        // Needed only while building, so it is freed on return; the leaves hold numbers of
        // triangles and no items.
        const std::unique_ptr<vn_BoxItem, decltype(&free)> items(
            static_cast<vn_BoxItem *>(VN_malloc(sizeof(vn_BoxItem) * 2 * size_t(count))), free);
        if (!items)
            vn_fatal(" ", "SYSALLOC failed, not enough system memory", 6);

        vn_BoxParts parts(items.get(), count);
        makeItems(firstItem, parts.root);
        // A million items give 7812, and fewer than 524288 give 4096. The number of cores has no
        // say in it, which keeps the tree the same everywhere.
        const std::vector<vn_BoxPart *> whole = parts.make(std::max<int64_t>(4096, count / 128));
        subtrees.resize(whole.size());
        VN_parallelFor(int64_t(whole.size()), 1, [&](int64_t i, int64_t) {
            // Lets assemble() find the subtree of a part again. Each task writes only its own part
            // and its own place in subtrees, which has its full size beforehand, so no lock is
            // needed.
            whole[i]->subtree = int32_t(i);
            subtrees[i].root = subtrees[i].grow(*whole[i], 0);
        });
        return assemble(parts.root);
    }

  private:
    // For each page the number of its first item, and behind the last how many there are
    std::vector<int64_t> countItems() const
    {
        // Page i counts into place i + 1, so that the sums below turn counts of 3, 0 and 2 into
        // the starts 0, 3, 3 and the total 5.
        std::vector<int64_t> first(size_t(nbPages) + 1);
        VN_parallelFor(nbPages, 8, [&](int64_t i, int64_t end) {
            for (; i < end; ++i)
                forItems(boxes.pages[i], [&](int32_t, int32_t) { ++first[i + 1]; });
        });
        for (size_t i = 1; i < first.size(); ++i)
            first[i] += first[i - 1];
        return first;
    }

    void makeItems(const std::vector<int64_t> &firstItem, vn_BoxItems &all) const
    {
        std::vector<vn_BoxItems> ofPage(nbPages);
        VN_parallelFor(nbPages, 4, [&](int64_t i, int64_t end) {
            for (; i < end; ++i) {
                vn_BoxItems &range = ofPage[i];
                // Each page fills its own stretch of the common array, so pages can be done in any
                // order and the items still lie in the same places.
                range.items = all.items + firstItem[i];
                forItems(boxes.pages[i], [&](int32_t first, int32_t count) {
                    const tn *triangle = boxes.pages[i].triangles + first;
                    vn_Box box = boxOf(*triangle);
                    if (count == 2)
                        box.add(boxOf(triangle[1]));
                    vn_BoxItem &item = range.items[range.count++];
                    // The number has the page in the upper bits and the place within it in the
                    // lower vn_pageBits; with 3 bits, place 5 of page 2 would be 21. As a pair
                    // stays within its page, addLeaf() may simply add 1 for its second triangle.
                    item = vn_BoxItem(box, int32_t(i << vn_pageBits | first), count);
                    range.place(item);
                });
            }
        });
        for (const vn_BoxItems &range : ofPage)
            all.join(range);
    }

    // The arena aligns to less than eight lanes.
    template <class Record>
    static Record *fromArena(int64_t count)
    {
        // One record more than asked for leaves room to round the address up: with an alignment of
        // 32, address 40 becomes 64.
        constexpr uintptr_t alignment = alignof(Record);
        const auto at =
            reinterpret_cast<uintptr_t>(vn_fromArena<char>((count + 1) * int64_t(sizeof(Record))));
        return reinterpret_cast<Record *>((at + alignment - 1) / alignment * alignment);
    }

    void fill(vn_TriangleBlock &block, const Leaf &leaf) const
    {
        // Lanes without a triangle keep a normal of 0, which meet() rejects as parallel to the
        // ray.
        block = vn_TriangleBlock{};
        for (int i = 0; i < leaf.count; ++i) {
            const tn &triangle = *boxes.triangle(leaf.triangles[i]);
            const int direction = triangle.axis;
            for (int k = 0; k < 3; ++k) {
                // Takes the vertices in the order 1, 2, 0, so that the weights in meet() come out
                // in the order of the triangle's own vertices.
                const VN_Vector &p = triangle.vertex[k == 2 ? 0 : k + 1]->camPosition;
                block.u[k][i] = direction == 1 ? p.y : direction == 2 ? p.z : p.x;
                block.v[k][i] = direction == 1 ? p.z : direction == 2 ? p.x : p.y;
            }
            block.normal[0][i] = triangle.normal.x;
            block.normal[1][i] = triangle.normal.y;
            block.normal[2][i] = triangle.normal.z;
            block.d[i] = triangle.d;
            block.kind[i] = direction |
                            (triangle.renderFlags & VN_RENDER_HIDDEN_FROM_RAYS ? vn_blockHidden : 0) |
                            (triangle.renderFlags & VN_RENDER_SEE_THROUGH ? vn_blockSeeThrough : 0);
            block.triangle[i] = leaf.triangles[i];
        }
    }

    // Subtrees side by side in memory; the nodes above them come last.
    vn_BoxTree *assemble(const vn_BoxPart &root)
    {
        std::vector<int32_t> firstNode, firstBlock;
        int32_t nbNodes = 0, nbBlocks = 0;
        for (const Subtree &subtree : subtrees) {
            firstNode.push_back(nbNodes);
            firstBlock.push_back(nbBlocks);
            nbNodes += int32_t(subtree.nodes.size());
            nbBlocks += int32_t(subtree.leaves.size());
        }
        // Side by side: memory comes in larger pages when there is much of it, which rays feel.
        const int64_t nbBehind =
            (int64_t(nbBlocks) * int64_t(sizeof(vn_TriangleBlock)) - 1) / int64_t(sizeof(vn_BoxNode)) + 1;
        // Room for the nodes of all subtrees, then for those above them, then for the blocks,
        // measured in nodes. Each node above has at least two children, so there are fewer of them
        // than subtrees.
        auto *nodes = fromArena<vn_BoxNode>(nbNodes + int64_t(subtrees.size()) + nbBehind);
        auto *blocks = reinterpret_cast<vn_TriangleBlock *>(nodes + nbNodes + subtrees.size());

        // Turns a number within a subtree into one of the whole tree. Leaves count downwards, so
        // theirs is subtracted: block 0, which is -1, becomes -11 behind ten other blocks, and
        // that is ~10.
        const auto moved = [&](int32_t child, int64_t subtree) {
            return child >= 0 ? child + firstNode[subtree] : child - firstBlock[subtree];
        };
        VN_parallelFor(int64_t(subtrees.size()), 1, [&](int64_t i, int64_t) {
            vn_BoxNode *node = nodes + firstNode[i];
            for (const vn_BoxNode &grown : subtrees[i].nodes) {
                *node = grown;
                // Unused lanes are moved along with the others, which does no harm, as rays never
                // meet their boxes.
                for (int32_t &child : node->child)
                    child = moved(child, i);
                ++node;
            }
            vn_TriangleBlock *block = blocks + firstBlock[i];
            for (const Leaf &leaf : subtrees[i].leaves)
                fill(*block++, leaf);
        });

        const auto above = [&](const auto &self, const vn_BoxPart &part) -> int32_t {
            // A part that was not cut stands for a whole subtree, so its root is used and no node
            // is made.
            if (!part.halves)
                return moved(subtrees[part.subtree].root, part.subtree);

            vn_BoxPart children[lanes];
            // The first cuts made halves of halves; this gathers up to eight of them under one
            // node, as grow() does with items.
            const int count = gatherChildren(part, children,
                                             [](const vn_BoxPart &whole, vn_BoxPart &low, vn_BoxPart &high) {
                                                 if (!whole.halves)
                                                     return false;
                                                 low = whole.halves[0];
                                                 high = whole.halves[1];
                                                 return true;
                                             });
            // Continues behind the last subtree's nodes, in the room kept for this. The array does
            // not move here, so nodes[at] stays valid while the children are made.
            const int32_t at = nbNodes++;
            clear(nodes[at]);
            for (int i = 0; i < count; ++i)
                setChild(nodes[at], i, children[i].box, self(self, children[i]));
            return at;
        };
        auto *made = vn_fromArena<vn_BoxTree>(1);
        *made = {above(above, root), nodes, blocks, boxes.pages};
        return made;
    }

    // Only the pages are set during the build, which is enough to find a triangle by its number.
    vn_BoxTree boxes = {};
    int64_t nbPages = 0;
    std::vector<Subtree> subtrees;
};

} // namespace

// Null without runs, and also when all triangles are degenerate.
vn_BoxTree *vn_boxTreeBuild(const vn_TriangleRun *runs)
{
    return runs ? Builder(runs).build() : nullptr;
}
