// Builds a bounding volume hierarchy from the top, with the surface area heuristic (box_tree_cut.h). All cores make the
// first cuts together, then each builds subtrees. The result is the same for any number of cores.

#include <stdlib.h>

#include <algorithm>
#include <atomic>
#include <memory>
#include <vector>

#include "core/geometry/render_triangle.h"
#include "core/matter/render/framestate.h"
#include "core/matter/render/messages.h"
#include "core/render/ray/box_tree_kept.h"
#include "core/render/ray/box_tree_parts.h"
#include "core/render/ray/box_tree_record.h"
#include "core/render/ray/box_tree_widen.h"
#include "core/render/ray/space_tree.h"
#include "core/render/render_flags.h"
#include "core/system/alloc.h"
#include "core/system/object_pool.h"
#include "core/system/parallel.h"

namespace
{

constexpr int lanes = 8;

// ---- Work of one core

// The triangles of a leaf, as indexes into the build memory
struct Leaf {
    int32_t first, count;
};

// Indexes into the build memory. The root is a child as in the subtree's own nodes
struct Subtree {
    int32_t root, firstNode, nbNodes, firstLeaf, nbLeaves;
};

// Holds the subtrees until all are built. It is allocated for the worst case; unused pages take no memory
class BuildMemory
{
  public:
    explicit BuildMemory(int64_t nbItems)
        : triangles(allocate<int32_t>(2 * nbItems)), leaves(allocate<Leaf>(nbItems)),
          nodes(allocate<vn_BoxNode>(nbItems))
    {
    }

    const int32_t *trianglesOf(const Leaf &leaf) const { return triangles.get() + leaf.first; }
    const Leaf *leavesOf(const Subtree &subtree) const { return leaves.get() + subtree.firstLeaf; }
    const vn_BoxNode *nodesOf(const Subtree &subtree) const { return nodes.get() + subtree.firstNode; }

    // Copies a finished subtree. On input, its leaves hold indexes into its own triangles.
    void keep(Subtree &subtree, const std::vector<vn_BoxNode> &itsNodes, const std::vector<Leaf> &itsLeaves,
              const std::vector<int32_t> &itsTriangles)
    {
        subtree.nbNodes = int32_t(itsNodes.size());
        subtree.nbLeaves = int32_t(itsLeaves.size());
        subtree.firstNode = nbNodes.fetch_add(subtree.nbNodes);
        subtree.firstLeaf = nbLeaves.fetch_add(subtree.nbLeaves);
        std::copy(itsNodes.begin(), itsNodes.end(), nodes.get() + subtree.firstNode);

        const auto nbTriangles = int32_t(itsTriangles.size());
        const int32_t firstTriangle = nbFiled.fetch_add(nbTriangles);
        std::copy(itsTriangles.begin(), itsTriangles.end(), triangles.get() + firstTriangle);
        std::transform(itsLeaves.begin(), itsLeaves.end(), leaves.get() + subtree.firstLeaf,
                       [=](const Leaf &leaf) {
                           return Leaf{firstTriangle + leaf.first, leaf.count};
                       });
    }

  private:
    template <class Item>
    using Array = std::unique_ptr<Item, decltype(&free)>;

    template <class Item>
    static Array<Item> allocate(int64_t count)
    {
        Array<Item> items(static_cast<Item *>(VN_malloc(sizeof(Item) * size_t(count))), free);
        if (!items)
            vn_fatal(" ", "SYSALLOC failed, not enough system memory", /*seconds=*/6);
        return items;
    }

    Array<int32_t> triangles;
    Array<Leaf> leaves;
    Array<vn_BoxNode> nodes;
    std::atomic<int32_t> nbNodes = 0, nbLeaves = 0, nbFiled = 0;
};

class SubtreeBuilder
{
  public:
    void build(const vn_BoxItems &range, BuildMemory &memory, Subtree &subtree)
    {
        leaves.clear();
        triangles.clear();
        divide(range, /*depth=*/0);
        subtree.root = halves.widen(nodes, /*first=*/0);
        memory.keep(subtree, nodes, leaves, triangles);
    }

  private:
    int32_t divide(const vn_BoxItems &range, int depth)
    {
        if (range.triangles <= lanes) {
            leaves.push_back({int32_t(triangles.size()), int32_t(range.triangles)});
            for (const vn_BoxItem *item = range.items; item < range.items + range.count; ++item)
                for (int32_t k = 0; k < item->nbTriangles(); ++k)
                    triangles.push_back(item->firstTriangle() + k);
            return halves.addLeaf(range.box, ~int32_t(leaves.size() - 1));
        }
        vn_BoxItems low, high;
        vn_divideBoxItems(range, depth > vn_mostFreeCuts, low, high);
        const int32_t first = divide(low, depth + 1);
        return halves.join(first, divide(high, depth + 1));
    }

    vn_BoxHalves halves;
    std::vector<vn_BoxNode> nodes;
    std::vector<Leaf> leaves;
    std::vector<int32_t> triangles;
};

// ---- From triangles to items

// Whether two triangles are neighbours, like the halves of a mesh's quadrilateral: their common box is hardly larger
// than one of theirs.
bool sharesSide(const tn &a, const tn &b)
{
    int shared = 0;
    for (const VN_RVertex *p : a.vertex)
        shared += (p == b.vertex[0]) + (p == b.vertex[1]) + (p == b.vertex[2]);
    return shared >= 2;
}

// Calls visit(first triangle, number of triangles) for each item of a page. If the tree may be kept, it also contains
// triangles that are almost lines, since these may change in the next frame
template <class Visit>
void forItems(const vn_TrianglePage &page, bool withLines, Visit visit)
{
    const auto isFiled = [=](const tn &triangle) {
        return withLines || !(triangle.renderFlags & VN_RENDER_DEGENERATE);
    };
    for (int32_t i = 0; i < page.count; ++i) {
        const tn *triangle = page.triangles + i;
        if (!isFiled(*triangle))
            continue;
        const bool isPair =
            i + 1 < page.count && isFiled(triangle[1]) && sharesSide(triangle[0], triangle[1]);
        visit(i, isPair ? 2 : 1);
        i += isPair;
    }
}

// ---- The tree

// The first node and block of each subtree in the finished tree
struct SubtreeOffsets {
    std::vector<int32_t> firstNode, firstBlock;
    int32_t nbNodes = 0, nbBlocks = 0;

    explicit SubtreeOffsets(const std::vector<Subtree> &subtrees)
    {
        for (const Subtree &subtree : subtrees) {
            firstNode.push_back(nbNodes);
            firstBlock.push_back(nbBlocks);
            nbNodes += subtree.nbNodes;
            nbBlocks += subtree.nbLeaves;
        }
    }

    // Converts a child of a subtree into one of the finished tree
    int32_t moved(int32_t child, int64_t subtree) const
    {
        if (child == vn_noChild)
            return child;
        return child >= 0 ? child + firstNode[subtree] : child - firstBlock[subtree];
    }
};

class Builder
{
  public:
    Builder(const vn_TrianglePage *pages, int64_t nbPages, bool withLines)
        : boxes{/*root=*/0, /*nodes=*/nullptr, /*blocks=*/nullptr, pages}, nbPages(nbPages),
          withLines(withLines)
    {
    }

    void build(vn_KeptBoxTree &tree)
    {
        const std::vector<int64_t> firstItem = findFirstItems();
        const int64_t count = firstItem.back();
        if (count == 0)
            return;

        // The items need most of the memory. There are two buffers for them, and the finished tree, which uses the same
        // memory, hardly ever needs more than eight times the size of one.
        BuildMemory memory(count);
        vn_BoxParts parts(
            static_cast<vn_BoxItem *>(tree.allocateForBuild(8 * count * int64_t(sizeof(vn_BoxItem)))), count);
        makeItems(firstItem, parts.root);
        const std::vector<vn_BoxPart *> whole = parts.make(std::max<int64_t>(4096, count / 128));

        std::vector<Subtree> subtrees(whole.size());
        VN_ObjectPool<SubtreeBuilder> builders;
        VN_parallelFor(int64_t(whole.size()), /*batchSize=*/1, [&](int64_t i, int64_t) {
            whole[i]->subtree = int32_t(i);
            VN_ObjectPool<SubtreeBuilder>::PooledObject(builders)->build(*whole[i], memory, subtrees[i]);
        });
        assemble(parts.root, subtrees, memory, tree);
    }

  private:
    // The index of the first item of each page, and at the end the number of all items
    std::vector<int64_t> findFirstItems() const
    {
        std::vector<int64_t> first(size_t(nbPages) + 1);
        VN_parallelFor(nbPages, /*batchSize=*/8, [&](int64_t i, int64_t end) {
            for (; i < end; ++i)
                forItems(boxes.pages[i], withLines, [&](int32_t, int32_t) { ++first[i + 1]; });
        });
        for (size_t i = 1; i < first.size(); ++i)
            first[i] += first[i - 1];
        return first;
    }

    void makeItems(const std::vector<int64_t> &firstItem, vn_BoxItems &all) const
    {
        std::vector<vn_BoxItems> ofPage(nbPages);
        VN_parallelFor(nbPages, /*batchSize=*/4, [&](int64_t i, int64_t end) {
            for (; i < end; ++i) {
                vn_BoxItems &range = ofPage[i];
                range.items = all.items + firstItem[i];
                forItems(boxes.pages[i], withLines, [&](int32_t first, int32_t count) {
                    const tn *triangle = boxes.pages[i].triangles + first;
                    vn_Box box = vn_boxOf(*triangle);
                    if (count == 2)
                        box.add(vn_boxOf(triangle[1]));
                    vn_BoxItem &item = range.items[range.count++];
                    item = vn_BoxItem(box, int32_t(i << vn_pageBits | first), count);
                    range.place(item);
                });
            }
        });
        for (const vn_BoxItems &range : ofPage)
            all.join(range);
    }

    void fill(vn_TriangleBlock &block, const int32_t *triangles, int32_t count) const
    {
        block = vn_TriangleBlock{};
        for (int32_t lane = 0; lane < count; ++lane)
            block.members[lane] = {triangles[lane], /*isHidden=*/false, /*isSeeThrough=*/false};
        vn_Box box;
        vn_fitBlock(boxes, block, box);
    }

    // Builds the nodes above the subtrees
    static int32_t joinParts(const vn_BoxPart &part, const std::vector<Subtree> &subtrees,
                             const SubtreeOffsets &offsets, vn_BoxHalves &halves)
    {
        if (!part.halves)
            return halves.addLeaf(part.box, offsets.moved(subtrees[part.subtree].root, part.subtree));
        const int32_t low = joinParts(part.halves[0], subtrees, offsets, halves);
        return halves.join(low, joinParts(part.halves[1], subtrees, offsets, halves));
    }

    // Copies the subtrees one after the other; the nodes above them come last.
    void assemble(const vn_BoxPart &root, const std::vector<Subtree> &subtrees, const BuildMemory &memory,
                  vn_KeptBoxTree &tree) const
    {
        const SubtreeOffsets offsets(subtrees);
        vn_BoxHalves halves;
        std::vector<vn_BoxNode> top;
        joinParts(root, subtrees, offsets, halves);
        const int32_t first = halves.widen(top, offsets.nbNodes);

        const int32_t nbNodes = offsets.nbNodes + int32_t(top.size());
        vn_BoxTree made = tree.allocate(nbNodes, offsets.nbBlocks);
        made.root = first;
        made.pages = boxes.pages;
        VN_parallelFor(int64_t(subtrees.size()), /*batchSize=*/1, [&](int64_t i, int64_t) {
            const Subtree &subtree = subtrees[i];
            const vn_BoxNode *built = memory.nodesOf(subtree);
            for (int32_t k = 0; k < subtree.nbNodes; ++k) {
                vn_BoxNode &node = made.nodes[offsets.firstNode[i] + k] = built[k];
                for (int32_t &child : node.child)
                    child = offsets.moved(child, i);
            }
            const Leaf *leaves = memory.leavesOf(subtree);
            for (int32_t k = 0; k < subtree.nbLeaves; ++k)
                fill(made.blocks[offsets.firstBlock[i] + k], memory.trianglesOf(leaves[k]), leaves[k].count);
        });
        std::copy(top.begin(), top.end(), made.nodes + offsets.nbNodes);

        tree.boxes = made;
        tree.firstNode = offsets.firstNode;
        tree.firstNode.insert(tree.firstNode.end(), {offsets.nbNodes, nbNodes});
    }

    const vn_BoxTree boxes; // only `pages` is used
    const int64_t nbPages;
    const bool withLines;
};

} // namespace

void vn_boxTreeBuild(const vn_TrianglePage *pages, int64_t nbPages, bool withLines, vn_KeptBoxTree &tree)
{
    Builder(pages, nbPages, withLines).build(tree);
}
