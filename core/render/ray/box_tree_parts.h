#pragma once

#include <array>
#include <deque>
#include <vector>

#include "core/render/ray/box_tree_cut.h"

// For very many triangles, all cores make the first cuts of a box tree together, until the parts are small enough for
// one core each.

struct vn_BoxPart : vn_BoxItems {
    vn_BoxPart *halves = nullptr; // two parts, or null if it isn't cut
    int32_t subtree = -1;         // for parts that aren't cut, the builder's index
    int depth = 0;
};

// Cuts parts level by level. The items move between two buffers, so that all cores can write at once. The result is the
// same for any number of cores.
class vn_BoxParts
{
  public:
    vn_BoxPart root;

    // `buffers` holds two buffers of `room` items each, one after the other; the items of the root are in the first one
    vn_BoxParts(vn_BoxItem *buffers, int64_t room) : buffer(buffers), room(room) { root.items = buffers; }

    // Cuts until no part is larger than `largest`, unless there is no cut or the tree gets too deep. Returns the final
    // parts
    std::vector<vn_BoxPart *> make(int64_t largest);

  private:
    // A piece of a part, whose items one core sorts into the two sides of a cut
    struct Piece {
        int open; // index of the part in `open`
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
    std::vector<vn_BoxPart *> open, finished;
    std::vector<vn_BoxCut> cuts;
    std::vector<Piece> pieces;
    std::deque<std::array<vn_BoxPart, 2>> made;
};
