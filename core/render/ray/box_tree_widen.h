#pragma once

#include <stdint.h>

#include <vector>

#include "core/render/ray/box_tree_cut.h"
#include "core/render/ray/box_tree_record.h"

// From a binary to a wide bounding volume hierarchy: cuts make a tree of halves, but rays go faster through one of
// eights. Which halves become children of one box is worked out from below, so that the boxes which rays meet come
// cheapest all together (after Ylitie, Karras and Laine, 2017).
class vn_BoxHalves
{
  public:
    // Each returns its own number. A leaf stands for a child of the finished tree
    int32_t addLeaf(const vn_Box &box, int32_t child);
    int32_t join(int32_t low, int32_t high);

    // All below the one added last, as a child. Its nodes, numbered from `first` on, replace those that are there.
    // Forgets the halves
    int32_t widen(std::vector<vn_BoxNode> &nodes, int32_t first);

  private:
    static constexpr int most = 8;

    struct Half {
        vn_Box box;
        int32_t low, high; // of a leaf the child and -1

        // When so many children may stand for it, from 1: what rays pay, and how many of them stand for the low half.
        // 0: one node does
        float cost[most];
        int8_t share[most];
    };

    int gather(int32_t number, int places, int32_t (&children)[most], int count) const;
    int32_t write(int32_t number, std::vector<vn_BoxNode> &nodes, int32_t first) const;

    std::vector<Half> halves;
};
