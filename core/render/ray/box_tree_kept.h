#pragma once

#include <stdlib.h>

#include <memory>
#include <vector>

#include "core/render/ray/box_tree_cut.h"
#include "core/render/ray/box_tree_record.h"

// A box tree that lasts from frame to frame; for those who build it and fit it to its triangles again.
struct vn_KeptBoxTree {
    vn_BoxTree boxes = {}; // no nodes: there is none
    // Of each subtree, of the nodes above them, and how many there are. Children come behind their father; those above the
    // subtrees hold these
    std::vector<int32_t> firstNode;

    std::vector<int64_t> counts; // of triangles, one for each run
    float cost = 0;              // of a ray, when it was built

    // Never null, as without memory the render is given up: nodes and blocks without contents, in place of the former ones
    vn_BoxTree allocate(int32_t nbNodes, int32_t nbBlocks);

    // And before that, where they will lie, so much room for what the tree is built from
    void *allocateForBuild(int64_t size);

  private:
    void makeRoom(int64_t size);

    std::unique_ptr<char, decltype(&free)> memory{nullptr, free};
    int64_t room = 0;
};

// From pages of triangles that have their planes. withLines: with those too that are as good as a line. The tree stays
// without nodes when there are none
void vn_boxTreeBuild(const vn_TrianglePage *pages, int64_t nbPages, bool withLines, vn_KeptBoxTree &tree);

vn_Box vn_boxOf(const tn &triangle);

// Puts in where the members of a block lie now, and tells their box
void vn_fitBlock(const vn_BoxTree &boxes, vn_TriangleBlock &block, vn_Box &box);
