#pragma once

#include <stdint.h>

#include <vector>

#include "core/render/ray/box_tree_cut.h"
#include "core/render/ray/box_tree_record.h"

// Converts a binary into an eight-way bounding volume hierarchy: cuts make a binary tree, but rays are faster in one
// with eight children. From the leaves up, it chooses the nodes that become children of the same box so that the total
// cost for rays is lowest (after Ylitie, Karras and Laine, 2017).
class vn_BoxHalves
{
  public:
    // Add a node to the binary tree and return its index. `child` is what the leaf stands for in the finished tree
    int32_t addLeaf(const vn_Box &box, int32_t child);
    int32_t join(int32_t low, int32_t high);

    // Converts the tree below the last node that was added, and returns its root as a child. The new nodes are numbered
    // from `first` on, and replace the contents of `nodes`. The binary tree is deleted
    int32_t widen(std::vector<vn_BoxNode> &nodes, int32_t first);

  private:
    static constexpr int maxChildren = 8;

    struct Half {
        vn_Box box;
        int32_t low, high; // indexes of the two parts; for a leaf `child` and -1

        // For each number of children from 1 that may stand for this part: the cost for rays, and how many of the
        // children belong to the low half. 0: a single node is cheaper
        float cost[maxChildren];
        int8_t share[maxChildren];
    };

    int gather(int32_t number, int nbSlots, int32_t (&children)[maxChildren], int count) const;
    int32_t write(int32_t number, std::vector<vn_BoxNode> &nodes, int32_t first) const;

    std::vector<Half> halves;
};
