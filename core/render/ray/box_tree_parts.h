#pragma once

#include <array>
#include <deque>
#include <vector>

#include "core/render/ray/box_tree_cut.h"

// The first cuts of a box tree, through very many triangles, are made by all cores together. What comes of them is small
// enough for one core each.

struct vn_BoxPart : vn_BoxItems {
    vn_BoxPart *halves = nullptr; // two, or none: it stays whole
    int32_t subtree = -1;         // the builder's number for what stays whole
    int depth = 0;
};

// Cuts parts level by level. Their items go to and fro between two buffers, so that all cores can write at once. The
// result is the same for any number of cores.
class vn_BoxParts
{
  public:
    vn_BoxPart root;

    // Buffers for so many items each, the second right behind the first, where the root's items are
    vn_BoxParts(vn_BoxItem *buffers, int64_t room) : buffer(buffers), room(room) { root.items = buffers; }

    // Until no part is larger, as far as cuts are found and don't lead too deep. All parts that stay whole
    std::vector<vn_BoxPart *> make(int64_t largest);

  private:
    // Items that one core sorts into the two sides of a cut
    struct Piece {
        int open; // number of the part
        vn_BoxItem *first, *last;
        vn_BoxBins bins;
        vn_BoxItems low, high;
    };

    bool isCut(const Piece &piece) const { return cuts[piece.open].direction >= 0; }
    void chooseCuts();
    void assignPlaces();
    void sortItems();
    void joinPieces();

    vn_BoxItem *buffer;
    int64_t room;
    std::vector<vn_BoxPart *> open, whole;
    std::vector<vn_BoxCut> cuts;
    std::vector<Piece> pieces;
    std::deque<std::array<vn_BoxPart, 2>> made;
};
