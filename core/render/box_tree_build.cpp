// A box tree grows from the top. The first cuts, through very many triangles, are made by all cores together, which only
// look at middles; the parts then grow side by side. The result is the same for any number of cores.

#include <math.h>
#include <stdlib.h>

#include <algorithm>
#include <array>
#include <bit>
#include <deque>
#include <memory>
#include <vector>

#include "core/render/arena.h"
#include "core/render/box_tree.h"
#include "core/render/box_tree_cut.h"
#include "core/render/box_tree_record.h"
#include "core/render/render_flags.h"
#include "core/render/rendertri.h"
#include "core/render/space_tree.h"
#include "core/system/alloc.h"
#include "core/system/parallel.h"

void vn_BoxBins::choose(vn_BoxCut &cut, const vn_Quad &margin) const
{
    const auto costOf = [&](const vn_Box &part, int64_t items) {
        return part.surface(margin) * float((items + 7) / 8);
    };
    float best = std::numeric_limits<float>::infinity();
    for (int direction = 0; direction < 3; ++direction) {
        if (cut.scale[direction] == 0)
            continue;

        float above[vn_nbBoxBins]; // cost of all from this bin on
        vn_Box part;
        int64_t items = 0;
        for (int i = vn_nbBoxBins - 1; i > 0; --i) {
            part.add(box[direction][i]);
            items += count[direction][i];
            above[i] = items ? costOf(part, items) : -1;
        }

        part = {};
        items = 0;
        for (int i = 1; i < vn_nbBoxBins; ++i) {
            part.add(box[direction][i - 1]);
            items += count[direction][i - 1];
            if (items == 0 || above[i] < 0)
                continue;
            if (const float cost = costOf(part, items) + above[i]; cost < best) {
                best = cost;
                cut.direction = direction;
                cut.bin = i;
            }
        }
    }
}

namespace
{

constexpr int lanes = 8;

// A triangle's number in the spare part of a quad. It must look like an ordinary number there: others slow down sums.
float hide(int32_t number)
{
    return std::bit_cast<float>(number | 0x40000000);
}
int32_t numberIn(const vn_Quad &quad)
{
    return ((vn_QuadInts)quad)[3] & 0x3fffffff;
}

vn_Quad quadOf(const VN_Vector &v)
{
    return vn_Quad{v.x, v.y, v.z, 0};
}

vn_Box boxOf(const tn &triangle)
{
    vn_Box box;
    for (const VN_RVertex *vertex : triangle.vertex)
        box.add(quadOf(vertex->camPosition), quadOf(vertex->camPosition));
    return box;
}

// ---- One core

struct Boxed {
    vn_Quad least, most;

    const vn_Quad &low() const { return least; }
    const vn_Quad &high() const { return most; }
    vn_Quad middle() const { return least + most; }
};
using Range = vn_BoxedItems<Boxed>;

// Also for items that can't be told apart, and when cuts of single items lead too deep
void halve(const Range &range, Range &low, Range &high)
{
    const int direction = range.longest();
    low.items = range.items;
    low.count = range.count / 2;
    high.items = range.items + low.count;
    high.count = range.count - low.count;
    std::nth_element(range.items, high.items, range.items + range.count,
                     [direction](const Boxed &a, const Boxed &b) {
                         const float x = a.middle()[direction], y = b.middle()[direction];
                         return x < y || (x == y && numberIn(a.least) < numberIn(b.least));
                     });
    for (int64_t i = 0; i < range.count; ++i)
        (i < low.count ? low : high).place(range.items[i]);
}

void divide(const Range &range, bool byCount, Range &low, Range &high)
{
    vn_BoxCut cut(range);
    if (!byCount) {
        vn_BoxBins bins;
        for (int64_t i = 0; i < range.count; ++i)
            bins.add(range.items[i], cut);
        bins.choose(cut, vn_Quad{});
    }
    if (cut.direction < 0)
        return halve(range, low, high);

    Boxed *first = range.items, *last = range.items + range.count;
    for (;;) {
        for (; first < last && cut.isLow(*first); ++first)
            low.place(*first);
        for (; first < last && !cut.isLow(last[-1]); --last)
            high.place(last[-1]);
        if (first >= last)
            break;
        std::swap(*first, last[-1]);
    }
    low.items = range.items;
    low.count = first - range.items;
    high.items = first;
    high.count = range.count - low.count;
}

// Puts up to eight parts below one node: the largest is divided again and again. divides(part, low, high) is false for
// what stays whole; surface(part) tells which is the largest.
template <class Part, class Divide, class Surface>
int gatherChildren(const Part &whole, Part (&children)[lanes], Divide divides, Surface surface)
{
    float sizes[lanes]; // below 0: stays whole
    children[0] = whole;
    sizes[0] = surface(whole);
    for (int count = 1; count < lanes;) {
        const int largest = int(std::max_element(sizes, sizes + count) - sizes);
        Part low, high;
        if (sizes[largest] < 0)
            return count;
        if (!divides(children[largest], low, high)) {
            sizes[largest] = -1;
            continue;
        }
        children[largest] = low;
        children[count] = high;
        sizes[largest] = surface(low);
        sizes[count++] = surface(high);
    }
    return lanes;
}

void setChild(vn_BoxNode &node, int i, const vn_Box &box, int32_t child)
{
    for (int direction = 0; direction < 3; ++direction) {
        node.bounds[2 * direction][i] = box.low[direction];
        node.bounds[2 * direction + 1][i] = box.high[direction];
    }
    node.child[i] = child;
}

void clear(vn_BoxNode &node)
{
    for (int i = 0; i < lanes; ++i)
        setChild(node, i, vn_Box{}, 0);
}

struct Leaf {
    int32_t count, triangles[lanes];
};

// What grows below one part; its numbers of nodes and leaves begin at 0.
struct Subtree {
    std::vector<vn_BoxNode> nodes;
    std::vector<Leaf> leaves;
    vn_Box box;
    int32_t root;

    int32_t addLeaf(const Range &range)
    {
        Leaf &leaf = leaves.emplace_back();
        leaf.count = int32_t(range.count);
        for (int i = 0; i < leaf.count; ++i)
            leaf.triangles[i] = numberIn(range.items[i].least);
        return ~int32_t(leaves.size() - 1);
    }

    int32_t grow(const Range &range, int depth)
    {
        if (range.count <= lanes)
            return addLeaf(range);

        // Eight to the power of ten is more than there are triangles.
        const bool byCount = depth > vn_boxTreeDepth - 12;
        Range children[lanes];
        const auto divides = [byCount](const Range &part, Range &low, Range &high) {
            if (part.count <= lanes)
                return false;
            divide(part, byCount, low, high);
            return true;
        };
        const int count = gatherChildren(range, children, divides,
                                         [](const Range &part) { return part.box.surface(vn_Quad{}); });

        const auto at = int32_t(nodes.size());
        clear(nodes.emplace_back());
        for (int i = 0; i < count; ++i) {
            const int32_t child = grow(children[i], depth + 1);
            setChild(nodes[at], i, children[i].box, child);
        }
        return at;
    }
};

// ---- All cores

struct Middle {
    vn_Quad at;

    const vn_Quad &low() const { return at; }
    const vn_Quad &high() const { return at; }
    vn_Quad middle() const { return at; }
};

// A part of the first cuts: either two halves or a subtree
struct Part : vn_BoxedItems<Middle> {
    Part *halves = nullptr;
    int32_t subtree = -1;
    vn_Box triangles; // when all has grown
};

constexpr int64_t pieceSize = 16384;

// Middles that one core sorts into the two sides of a cut.
struct Piece {
    int open; // number of the part
    Middle *first, *last;
    vn_BoxBins bins;
    vn_BoxedItems<Middle> low, high;
};

// Cuts parts level by level. Their items go to and fro between two buffers, so that all cores can write at once.
class FirstCuts
{
  public:
    // Items have as much room again behind them. The margin is that of their triangles
    FirstCuts(Middle *items, int64_t room, const vn_Quad &margin) : buffer(items), room(room), margin(margin)
    {
    }

    // All parts below the root that stay whole
    std::vector<Part *> make(Part &root, int64_t largest)
    {
        std::vector<Part *> whole;
        for (open = {&root}; !open.empty();) {
            std::erase_if(open, [&](Part *part) {
                if (part->count > largest)
                    return false;
                whole.push_back(part);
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
        for (const Part *part : open) {
            for (Middle *first = part->items, *end = first + part->count; first < end; first += pieceSize)
                pieces.push_back({int(cuts.size()), first, std::min(first + pieceSize, end), {}, {}, {}});
            cuts.emplace_back(*part);
        }
        VN_parallelFor(int64_t(pieces.size()), 1, [&](int64_t i, int64_t) {
            for (const Middle *item = pieces[i].first; item < pieces[i].last; ++item)
                pieces[i].bins.add(*item, cuts[pieces[i].open]);
        });

        std::vector<vn_BoxBins> sums(open.size());
        for (const Piece &piece : pieces)
            sums[piece.open].add(piece.bins);
        for (size_t i = 0; i < open.size(); ++i)
            sums[i].choose(cuts[i], margin);
    }

    bool isCut(const Piece &piece) const { return cuts[piece.open].direction >= 0; }

    // Low items of all pieces, then high ones, in the other buffer at the same place. What can't be cut stays whole.
    void assignPlaces(std::vector<Part *> &whole)
    {
        std::vector<int64_t> nbLow(open.size());
        for (const Piece &piece : pieces)
            if (isCut(piece))
                nbLow[piece.open] += piece.bins.countLow(cuts[piece.open]);

        std::vector<Middle *> low(open.size()), high(open.size());
        for (size_t i = 0; i < open.size(); ++i) {
            low[i] = open[i]->items + (open[i]->items < buffer + room ? room : -room);
            high[i] = low[i] + nbLow[i];
            if (cuts[i].direction < 0)
                whole.push_back(open[i]);
        }
        for (Piece &piece : pieces) {
            if (!isCut(piece))
                continue;
            const int64_t below = piece.bins.countLow(cuts[piece.open]);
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
            if (!isCut(piece))
                return;
            for (const Middle *item = piece.first; item < piece.last; ++item) {
                auto &side = cuts[piece.open].isLow(*item) ? piece.low : piece.high;
                side.items[side.count++] = *item;
                side.place(*item);
            }
        });
    }

    void joinPieces()
    {
        std::vector<Part *> next;
        for (const Piece &piece : pieces) {
            if (!isCut(piece))
                continue;
            Part &part = *open[piece.open];
            if (!part.halves) {
                part.halves = made.emplace_back().data();
                part.halves[0].items = piece.low.items;
                part.halves[1].items = piece.high.items;
                next.insert(next.end(), {&part.halves[0], &part.halves[1]});
            }
            part.halves[0].join(piece.low);
            part.halves[1].join(piece.high);
        }
        open = next;
    }

    Middle *buffer;
    int64_t room; // of each buffer
    vn_Quad margin;
    std::vector<Part *> open;
    std::vector<vn_BoxCut> cuts;
    std::vector<Piece> pieces;
    std::deque<std::array<Part, 2>> made;
};

// ---- The tree

class Builder
{
  public:
    explicit Builder(const vn_TriangleRun *runs)
    {
        for (const vn_TriangleRun *run = runs; run; run = run->next)
            nbPages += (run->count + vn_pageSize - 1) / vn_pageSize;
        auto *page = vn_fromArena<vn_TrianglePage>(nbPages);
        boxes.pages = page;
        for (const vn_TriangleRun *run = runs; run; run = run->next)
            for (int64_t first = 0; first < run->count; first += vn_pageSize)
                *page++ = {run->triangles + first,
                           int32_t(std::min<int64_t>(vn_pageSize, run->count - first))};
    }

    vn_BoxTree *build()
    {
        int64_t count = 0;
        for (int64_t i = 0; i < nbPages; ++i)
            count += boxes.pages[i].count;
        const std::unique_ptr<Middle, decltype(&free)> middles(
            static_cast<Middle *>(VN_malloc(sizeof(Middle) * 2 * size_t(count))), free);
        if (!middles && count > 0)
            vn_fatal(" ", "SYSALLOC failed, not enough system memory", 6);

        Part root;
        root.items = middles.get();
        const vn_Quad margin = findMiddles(root);
        if (root.count == 0)
            return nullptr;

        FirstCuts cuts(root.items, count, margin);
        const std::vector<Part *> whole = cuts.make(root, std::max(pieceSize / 2, root.count / 128));
        subtrees.resize(whole.size());
        VN_parallelFor(int64_t(whole.size()), 1, [&](int64_t i, int64_t) {
            whole[i]->subtree = int32_t(i);
            growSubtree(*whole[i], subtrees[i]);
        });
        return assemble(root);
    }

  private:
    // Fills the root and returns how large a triangle is on average. What has no place is left out.
    vn_Quad findMiddles(Part &root)
    {
        struct Found {
            int64_t first = 0, count = 0;
            vn_Box middles;
            vn_Quad size = {};
        };
        std::vector<Found> found(nbPages);
        for (size_t i = 1; i < found.size(); ++i)
            found[i].first = found[i - 1].first + boxes.pages[i - 1].count;
        VN_parallelFor(int64_t(found.size()), 8, [&](int64_t first, int64_t end) {
            for (int64_t i = first; i < end; ++i) {
                Found &page = found[i];
                for (int32_t k = 0; k < boxes.pages[i].count; ++k) {
                    const tn &triangle = boxes.pages[i].triangles[k];
                    if (triangle.renderFlags & VN_RENDER_DEGENERATE)
                        continue;
                    const vn_Box box = boxOf(triangle);
                    vn_Quad middle = (box.low + box.high) * 0.5f;
                    middle[3] = hide(int32_t(i << vn_pageBits | k));
                    page.size += box.high - box.low;
                    page.middles.add(middle, middle);
                    root.items[page.first + page.count++] = {middle};
                }
            }
        });

        vn_Quad sum = {};
        for (const Found &page : found) {
            if (page.first != root.count)
                std::copy_n(root.items + page.first, page.count, root.items + root.count);
            root.count += page.count;
            root.middles.add(page.middles);
            sum += page.size;
        }
        return sum / std::max(float(root.count), 1.0f);
    }

    void growSubtree(const Part &part, Subtree &subtree) const
    {
        std::vector<Boxed> items(part.count);
        Range range;
        range.items = items.data();
        range.count = part.count;
        for (int64_t i = 0; i < part.count; ++i) {
            const int32_t number = numberIn(part.items[i].at);
            const vn_Box box = boxOf(*boxes.triangle(number));
            items[i] = {box.low, box.high};
            items[i].least[3] = hide(number);
            range.place(items[i]);
        }
        subtree.box = range.box;
        subtree.root = subtree.grow(range, 0);
    }

    // The arena aligns to less than eight lanes.
    template <class Record>
    static Record *fromArena(int64_t count)
    {
        constexpr uintptr_t alignment = alignof(Record);
        const auto at =
            reinterpret_cast<uintptr_t>(vn_fromArena<char>((count + 1) * int64_t(sizeof(Record))));
        return reinterpret_cast<Record *>((at + alignment - 1) / alignment * alignment);
    }

    void fill(vn_TriangleBlock &block, const Leaf &leaf) const
    {
        block = vn_TriangleBlock{};
        for (int i = 0; i < leaf.count; ++i) {
            const tn &triangle = *boxes.triangle(leaf.triangles[i]);
            const int direction = triangle.axis;
            for (int k = 0; k < 3; ++k) {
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
    vn_BoxTree *assemble(Part &root)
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
        auto *nodes = fromArena<vn_BoxNode>(nbNodes + int64_t(subtrees.size()) + nbBehind);
        auto *blocks = reinterpret_cast<vn_TriangleBlock *>(nodes + nbNodes + subtrees.size());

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
                fill(*block++, leaf);
        });

        const auto above = [&](const auto &self, const Part &part) -> int32_t {
            if (!part.halves)
                return moved(subtrees[part.subtree].root, part.subtree);

            Part children[lanes];
            const auto divides = [](const Part &whole, Part &low, Part &high) {
                if (!whole.halves)
                    return false;
                low = whole.halves[0];
                high = whole.halves[1];
                return true;
            };
            const int count = gatherChildren(part, children, divides, [](const Part &child) {
                return child.triangles.surface(vn_Quad{});
            });
            const int32_t at = nbNodes++;
            clear(nodes[at]);
            for (int i = 0; i < count; ++i)
                setChild(nodes[at], i, children[i].triangles, self(self, children[i]));
            return at;
        };
        measure(root);
        auto *made = vn_fromArena<vn_BoxTree>(1);
        *made = {above(above, root), nodes, blocks, boxes.pages};
        return made;
    }

    void measure(Part &part) const
    {
        if (!part.halves) {
            part.triangles = subtrees[part.subtree].box;
            return;
        }
        for (int i = 0; i < 2; ++i) {
            measure(part.halves[i]);
            part.triangles.add(part.halves[i].triangles);
        }
    }

    vn_BoxTree boxes = {};
    int64_t nbPages = 0;
    std::vector<Subtree> subtrees;
};

} // namespace

vn_BoxTree *vn_boxTreeBuild(const vn_TriangleRun *runs)
{
    return runs ? Builder(runs).build() : nullptr;
}
