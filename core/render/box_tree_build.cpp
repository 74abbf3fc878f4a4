// A box tree is cut where the boxes of both parts get smallest in surface, for what a ray hits goes by that. The first
// cuts, through very many triangles, are made by all cores together; the parts then grow side by side. The result is
// the same for any number of cores.

#include <math.h>
#include <stdlib.h>

#include <algorithm>
#include <array>
#include <bit>
#include <deque>
#include <limits>
#include <memory>
#include <numeric>
#include <vector>

#include "core/render/arena.h"
#include "core/render/box_tree.h"
#include "core/render/box_tree_record.h"
#include "core/render/framestate.h"
#include "core/render/render_flags.h"
#include "core/render/rendertri.h"
#include "core/render/space_tree.h"
#include "core/system/alloc.h"
#include "core/system/parallel.h"

namespace
{

constexpr int lanes = 8, nbBins = 16;

// ---- Boxes: x, y, z and a spare number in the fourth lane

using Quad = float __attribute__((vector_size(16)));
using QuadInts = int32_t __attribute__((vector_size(16)));

struct Box {
    Quad low = Quad{} + std::numeric_limits<float>::infinity();
    Quad high = Quad{} - std::numeric_limits<float>::infinity();

    void add(const Quad &otherLow, const Quad &otherHigh)
    {
        low = otherLow < low ? otherLow : low;
        high = otherHigh > high ? otherHigh : high;
    }
    void add(const Box &other) { add(other.low, other.high); }

    float surface() const // half of it
    {
        const Quad size = high - low;
        return size[0] * size[1] + size[1] * size[2] + size[2] * size[0];
    }
};

// A triangle's box; its number is the spare one.
struct Item {
    Quad low, high;

    // Twice the middle: nobody needs the half
    Quad middle() const { return low + high; }
    int32_t index() const { return ((QuadInts)low)[3] & 0x3fffffff; }
};

// Consecutive items that end up below one child.
struct Range {
    Item *items = nullptr;
    int64_t count = 0;
    Box box, middles;

    // After the cuts by all cores: either two halves or a subtree
    const Range *halves = nullptr;
    int32_t subtree = -1;
};

// Blocks that triangles fill. A ray pays by the block, full or not.
float blocks(int64_t count)
{
    return float((count + lanes - 1) / lanes);
}

// ---- Where to cut

struct Cut {
    int direction = -1; // none: all middles are in one place
    int32_t bin = 0;    // first one of the high part
    Quad origin, scale; // from middles to bins

    QuadInts binOf(const Item &item) const
    {
        return __builtin_convertvector((item.middle() - origin) * scale, QuadInts);
    }
    bool isLow(const Item &item) const { return binOf(item)[direction] < bin; }
};

struct Bins {
    Box box[3][nbBins];
    int32_t count[3][nbBins] = {};

    void add(const Item &item, const Cut &cut)
    {
        const QuadInts at = cut.binOf(item);
        for (int direction = 0; direction < 3; ++direction) {
            box[direction][at[direction]].add(item.low, item.high);
            ++count[direction][at[direction]];
        }
    }

    void add(const Bins &other)
    {
        for (int direction = 0; direction < 3; ++direction)
            for (int i = 0; i < nbBins; ++i) {
                box[direction][i].add(other.box[direction][i]);
                count[direction][i] += other.count[direction][i];
            }
    }
};

Cut gridOf(const Range &range)
{
    Cut cut;
    const Quad size = range.middles.high - range.middles.low;
    cut.origin = range.middles.low;
    for (int i = 0; i < 4; ++i) // a little less than the bins, for the last middle
        cut.scale[i] = i < 3 && size[i] > 0 ? std::min(0.9999f * nbBins / size[i], 1e30f) : 0;
    return cut;
}

void chooseCut(const Bins &bins, Cut &cut)
{
    float best = std::numeric_limits<float>::infinity();
    for (int direction = 0; direction < 3; ++direction) {
        if (cut.scale[direction] == 0)
            continue;

        float above[nbBins]; // cost of all from this bin on
        Box box;
        int64_t count = 0;
        for (int i = nbBins - 1; i > 0; --i) {
            box.add(bins.box[direction][i]);
            count += bins.count[direction][i];
            above[i] = count ? box.surface() * blocks(count) : -1;
        }

        box = {};
        count = 0;
        for (int i = 1; i < nbBins; ++i) {
            box.add(bins.box[direction][i - 1]);
            count += bins.count[direction][i - 1];
            const float cost = box.surface() * blocks(count) + above[i];
            if (count && above[i] >= 0 && cost < best) {
                best = cost;
                cut.direction = direction;
                cut.bin = i;
            }
        }
    }
}

void place(Range &part, const Item &item)
{
    part.box.add(item.low, item.high);
    part.middles.add(item.middle(), item.middle());
}

// ---- One core

// Also for items that can't be told apart, and when cuts of single items lead too deep
void halve(const Range &range, Range &low, Range &high)
{
    const Quad size = range.middles.high - range.middles.low;
    const int direction = size[0] >= size[1] && size[0] >= size[2] ? 0 : size[1] >= size[2] ? 1 : 2;
    low.items = range.items;
    low.count = range.count / 2;
    high.items = range.items + low.count;
    high.count = range.count - low.count;
    std::nth_element(range.items, high.items, range.items + range.count,
                     [direction](const Item &a, const Item &b) {
                         const float x = a.middle()[direction], y = b.middle()[direction];
                         return x < y || (x == y && a.index() < b.index());
                     });
    for (int64_t i = 0; i < range.count; ++i)
        place(i < low.count ? low : high, range.items[i]);
}

void divide(const Range &range, bool byCount, Range &low, Range &high)
{
    Cut cut = gridOf(range);
    if (!byCount) {
        Bins bins;
        for (int64_t i = 0; i < range.count; ++i)
            bins.add(range.items[i], cut);
        chooseCut(bins, cut);
    }
    if (cut.direction < 0)
        return halve(range, low, high);

    Item *first = range.items, *last = range.items + range.count;
    for (;;) {
        for (; first < last && cut.isLow(*first); ++first)
            place(low, *first);
        for (; first < last && !cut.isLow(last[-1]); --last)
            place(high, last[-1]);
        if (first >= last)
            break;
        std::swap(*first, last[-1]);
    }
    low.items = range.items;
    low.count = first - range.items;
    high.items = first;
    high.count = range.count - low.count;
}

// Puts up to eight parts below one node: the largest is divided again and again. divides(range, low, high) is false
// for what stays whole.
template <class Divide>
int gatherChildren(const Range &range, Range (&children)[lanes], Divide divides)
{
    bool whole[lanes] = {};
    children[0] = range;
    int count = 1;
    while (count < lanes) {
        int largest = -1;
        for (int i = 0; i < count; ++i)
            if (!whole[i] && (largest < 0 || children[i].box.surface() > children[largest].box.surface()))
                largest = i;
        if (largest < 0)
            break;

        Range low, high;
        if (divides(children[largest], low, high)) {
            children[largest] = low;
            children[count++] = high;
        } else {
            whole[largest] = true;
        }
    }
    return count;
}

void setChild(vn_BoxNode &node, int i, const Box &box, int32_t child)
{
    for (int direction = 0; direction < 3; ++direction) {
        node.bounds[direction][0][i] = box.low[direction];
        node.bounds[direction][1][i] = box.high[direction];
    }
    node.child[i] = child;
}

struct Leaf {
    const Item *items;
    int32_t count;
};

// What grows below one part; its numbers begin at 0.
struct Subtree {
    std::vector<vn_BoxNode> nodes;
    std::vector<Leaf> leaves;
    int32_t root;

    int32_t grow(const Range &range, int depth)
    {
        if (range.count <= lanes) {
            leaves.push_back({range.items, int32_t(range.count)});
            return ~int32_t(leaves.size() - 1);
        }

        // Eight to the power of ten is more than there are triangles.
        const bool byCount = depth > vn_boxTreeDepth - 12;
        Range children[lanes];
        const int count =
            gatherChildren(range, children, [byCount](const Range &part, Range &low, Range &high) {
                if (part.count <= lanes)
                    return false;
                divide(part, byCount, low, high);
                return true;
            });

        const auto at = int32_t(nodes.size());
        nodes.emplace_back();
        for (int i = 0; i < lanes; ++i)
            setChild(nodes[at], i, Box{}, 0);
        for (int i = 0; i < count; ++i) {
            const int32_t child = grow(children[i], depth + 1);
            setChild(nodes[at], i, children[i].box, child);
        }
        return at;
    }
};

// ---- All cores

constexpr int64_t pieceSize = 16384;

// Items that one core sorts into the two sides of a cut.
struct Piece {
    int open; // number of the range
    Item *first, *last;
    Bins bins;
    Range low, high;
};

// The first cuts, level by level. Items go to and fro between two buffers, so that all cores can write at once.
class FirstCuts
{
  public:
    FirstCuts(Item *items, int64_t room) : buffer(items), room(room) {}

    // All ranges below the root that stay whole
    std::vector<Range *> make(Range &root, int64_t largest)
    {
        std::vector<Range *> whole;
        for (open = {&root}; !open.empty();) {
            std::erase_if(open, [&](Range *range) {
                if (range->count > largest)
                    return false;
                whole.push_back(range);
                return true;
            });
            chooseCuts();
            assignPlaces(whole);
            sortItems();
            joinPieces();
        }
        return whole;
    }

  private:
    void chooseCuts()
    {
        cuts.clear();
        pieces.clear();
        for (const Range *range : open) {
            for (Item *first = range->items, *end = first + range->count; first < end; first += pieceSize)
                pieces.push_back({int(cuts.size()), first, std::min(first + pieceSize, end), {}, {}, {}});
            cuts.push_back(gridOf(*range));
        }
        VN_parallelFor(int64_t(pieces.size()), 1, [&](int64_t i, int64_t) {
            for (const Item *item = pieces[i].first; item < pieces[i].last; ++item)
                pieces[i].bins.add(*item, cuts[pieces[i].open]);
        });

        std::vector<Bins> sums(open.size());
        for (const Piece &piece : pieces)
            sums[piece.open].add(piece.bins);
        for (size_t i = 0; i < open.size(); ++i)
            chooseCut(sums[i], cuts[i]);
    }

    static int64_t countLow(const Piece &piece, const Cut &cut)
    {
        const int32_t *counts = piece.bins.count[cut.direction];
        return std::accumulate(counts, counts + cut.bin, int64_t(0));
    }

    // Low items of all pieces, then high ones, in the other buffer at the same place. What can't be cut stays whole.
    void assignPlaces(std::vector<Range *> &whole)
    {
        std::vector<int64_t> nbLow(open.size());
        for (const Piece &piece : pieces)
            if (cuts[piece.open].direction >= 0)
                nbLow[piece.open] += countLow(piece, cuts[piece.open]);

        std::vector<Item *> low(open.size()), high(open.size());
        for (size_t i = 0; i < open.size(); ++i) {
            low[i] = open[i]->items + (open[i]->items < buffer + room ? room : -room);
            high[i] = low[i] + nbLow[i];
            if (cuts[i].direction < 0)
                whole.push_back(open[i]);
        }
        for (Piece &piece : pieces) {
            if (cuts[piece.open].direction < 0)
                continue;
            const int64_t below = countLow(piece, cuts[piece.open]);
            piece.low.items = low[piece.open];
            piece.high.items = high[piece.open];
            low[piece.open] += below;
            high[piece.open] += piece.last - piece.first - below;
        }
    }

    void sortItems()
    {
        VN_parallelFor(int64_t(pieces.size()), 1, [&](int64_t i, int64_t) {
            Piece &piece = pieces[i];
            const Cut &cut = cuts[piece.open];
            if (cut.direction < 0)
                return;
            for (const Item *item = piece.first; item < piece.last; ++item) {
                Range &side = cut.isLow(*item) ? piece.low : piece.high;
                side.items[side.count++] = *item;
                place(side, *item);
            }
        });
    }

    void joinPieces()
    {
        std::vector<Range *> next;
        for (const Piece &piece : pieces) {
            if (cuts[piece.open].direction < 0)
                continue;
            if (!open[piece.open]->halves) {
                std::array<Range, 2> &halves = made.emplace_back();
                halves[0].items = piece.low.items;
                halves[1].items = piece.high.items;
                open[piece.open]->halves = halves.data();
                next.insert(next.end(), {&halves[0], &halves[1]});
            }
            join(*next[next.size() - 2], piece.low);
            join(*next[next.size() - 1], piece.high);
        }
        open = next;
    }

    static void join(Range &range, const Range &part)
    {
        range.count += part.count;
        range.box.add(part.box);
        range.middles.add(part.middles);
    }

    Item *buffer;
    int64_t room; // of each buffer
    std::vector<Range *> open;
    std::vector<Cut> cuts;
    std::vector<Piece> pieces;
    std::deque<std::array<Range, 2>> made;
};

// ---- The tree

// The arena aligns to less than eight lanes.
template <class Record>
Record *fromArena(int64_t count)
{
    constexpr uintptr_t alignment = alignof(Record);
    const auto at = reinterpret_cast<uintptr_t>(vn_fromArena<char>((count + 1) * int64_t(sizeof(Record))));
    return reinterpret_cast<Record *>((at + alignment - 1) / alignment * alignment);
}

void fill(vn_TriangleBlock &block, const Leaf &leaf, tn *const *triangles)
{
    block = vn_TriangleBlock{};
    for (int i = 0; i < leaf.count; ++i) {
        tn *triangle = triangles[leaf.items[i].index()];
        const int direction = triangle->axis;
        for (int k = 0; k < 3; ++k) {
            const VN_Vector &p = triangle->vertex[k == 2 ? 0 : k + 1]->camPosition;
            block.u[k][i] = direction == 1 ? p.y : direction == 2 ? p.z : p.x;
            block.v[k][i] = direction == 1 ? p.z : direction == 2 ? p.x : p.y;
        }
        block.normal[0][i] = triangle->normal.x;
        block.normal[1][i] = triangle->normal.y;
        block.normal[2][i] = triangle->normal.z;
        block.d[i] = triangle->d;
        block.kind[i] = direction |
                        (triangle->renderFlags & VN_RENDER_HIDDEN_FROM_RAYS ? vn_blockHidden : 0) |
                        (triangle->renderFlags & VN_RENDER_SEE_THROUGH ? vn_blockSeeThrough : 0);
        block.triangle[i] = triangle;
    }
}

// Subtrees side by side in memory; the nodes above them come last.
vn_BoxTree *assemble(const Range &root, const std::vector<Subtree> &subtrees, tn *const *triangles)
{
    std::vector<int32_t> firstNode, firstBlock;
    int32_t nbNodes = 0, nbBlocks = 0;
    for (const Subtree &subtree : subtrees) {
        firstNode.push_back(nbNodes);
        firstBlock.push_back(nbBlocks);
        nbNodes += int32_t(subtree.nodes.size());
        nbBlocks += int32_t(subtree.leaves.size());
    }
    const auto nbAbove = int64_t(subtrees.size());
    auto *nodes = fromArena<vn_BoxNode>(nbNodes + nbAbove);
    auto *blocks = fromArena<vn_TriangleBlock>(nbBlocks);

    const auto moved = [&](int32_t child, int64_t subtree) {
        return child >= 0 ? child + firstNode[subtree] : child - firstBlock[subtree];
    };
    VN_parallelFor(int64_t(subtrees.size()), 1, [&](int64_t i, int64_t) {
        vn_BoxNode *node = nodes + firstNode[i];
        for (const vn_BoxNode &grown : subtrees[i].nodes) {
            *node = grown;
            for (int32_t &child : node->child)
                child = moved(child, i);
            ++node;
        }
        vn_TriangleBlock *block = blocks + firstBlock[i];
        for (const Leaf &leaf : subtrees[i].leaves)
            fill(*block++, leaf, triangles);
    });

    const auto above = [&](const auto &self, const Range &range) -> int32_t {
        if (!range.halves)
            return moved(subtrees[range.subtree].root, range.subtree);

        Range children[lanes];
        const int count = gatherChildren(range, children, [](const Range &part, Range &low, Range &high) {
            if (!part.halves)
                return false;
            low = part.halves[0];
            high = part.halves[1];
            return true;
        });
        const int32_t at = nbNodes++;
        for (int i = 0; i < lanes; ++i)
            setChild(nodes[at], i, Box{}, 0);
        for (int i = 0; i < count; ++i)
            setChild(nodes[at], i, children[i].box, self(self, children[i]));
        return at;
    };
    auto *boxes = fromArena<vn_BoxTree>(1);
    *boxes = {above(above, root), nodes, blocks};
    return boxes;
}

} // namespace

vn_BoxTree *vn_boxTreeBuild(const struct link *links, int count)
{
    const bool large = count > 4 * pieceSize;
    const std::unique_ptr<Item, decltype(&free)> items(
        static_cast<Item *>(VN_malloc(sizeof(Item) * size_t(count) * (large ? 2 : 1))), free);
    std::vector<tn *> triangles;
    triangles.reserve(count);
    if (!items && count > 0)
        vn_fatal("SYSALLOC failed, ", "not enough system memory", 6);

    Range root;
    root.items = items.get();
    for (const struct link *link = links; link && root.count < count; link = link->next) {
        const VN_Bound &box = link->box;
        const float sum = box.xMin + box.yMin + box.zMin + box.xMax + box.yMax + box.zMax;
        if (link->triangle->renderFlags & VN_RENDER_DEGENERATE || !std::isfinite(sum))
            continue;

        // A number that is no number in the eyes of the processor would slow down every sum.
        const int32_t spare = int32_t(triangles.size()) | 0x40000000;
        Item &item = root.items[root.count++];
        item.low = Quad{box.xMin, box.yMin, box.zMin, std::bit_cast<float>(spare)};
        item.high = Quad{box.xMax, box.yMax, box.zMax, 0};
        place(root, item);
        triangles.push_back(link->triangle);
    }
    if (root.count == 0)
        return nullptr;

    FirstCuts cuts(root.items, count);
    const std::vector<Range *> whole =
        cuts.make(root, large ? std::max(pieceSize / 2, root.count / 128) : count);
    std::vector<Subtree> subtrees(whole.size());
    VN_parallelFor(int64_t(whole.size()), 1, [&](int64_t i, int64_t) {
        whole[i]->subtree = int32_t(i);
        subtrees[i].root = subtrees[i].grow(*whole[i], 0);
    });
    return assemble(root, subtrees, triangles.data());
}
