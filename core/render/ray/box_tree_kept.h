#pragma once

#include <stdlib.h>

#include <memory>
#include <vector>

#include "core/render/ray/box_tree_cut.h"
#include "core/render/ray/box_tree_record.h"

// A box tree that is kept from frame to frame, for the functions that build it and update its boxes.
struct vn_KeptBoxTree {
    vn_BoxTree boxes = {}; // without nodes: there is no tree
    // The first node of each subtree, then the first of the nodes above all subtrees, then the number of nodes.
    // Children come after their parents within these ranges; the nodes above the subtrees are their parents
    std::vector<int32_t> firstNode;

    std::vector<int64_t> counts; // number of triangles in each run
    float cost = 0;              // cost of a ray when the tree was built

    // Allocates uninitialized nodes and blocks, which replace the former ones. Never fails: without memory the render
    // ends
    vn_BoxTree allocate(int32_t nbNodes, int32_t nbBlocks);

    // Allocates memory for building the tree, in the place where `allocate` puts the result later
    void *allocateForBuild(int64_t size);

  private:
    void makeRoom(int64_t size);

    std::unique_ptr<char, decltype(&free)> memory{nullptr, free};
    int64_t room = 0;
};

// Builds a tree from pages of triangles, whose planes must be known. withLines: includes triangles that are almost
// lines. If there are no triangles, the tree gets no nodes
void vn_boxTreeBuild(const vn_TrianglePage *pages, int64_t nbPages, bool withLines, vn_KeptBoxTree &tree);

vn_Box vn_boxOf(const tn &triangle);

// Stores the current corners of a block's triangles in the block, and returns their bounding box
void vn_fitBlock(const vn_BoxTree &boxes, vn_TriangleBlock &block, vn_Box &box);
