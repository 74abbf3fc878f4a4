/*
 * Cuts a large range of items into parts that are small enough, or can't be cut further. Each
 * round of `make` treats all open parts together: it counts their items in bins, chooses the cuts,
 * reserves places, moves the items to the other half of the buffer, and opens the two halves of
 * each part. The work is divided into pieces of at most batchSize items, which cores handle
 * independently, so the steps must run in this order.
 */
#include "core/render/ray/box_tree_parts.h"

#include "core/render/ray/box_tree_record.h"
#include "core/system/parallel.h"

static constexpr int64_t batchSize = 8192;

std::vector<vn_BoxPart *> vn_BoxParts::make(int64_t largest)
{
    for (open = {&root}; !open.empty();) {
        std::erase_if(open, [&](vn_BoxPart *part) {
            if (part->count > largest && part->depth < vn_mostPartCuts)
                return false;
            finished.push_back(part);
            return true;
        });
        chooseCuts();
        assignPlaces();
        sortItems();
        joinPieces();
    }
    // Finished parts may lie in either half of the buffer, depending on how often they were cut.
    return finished;
}

void vn_BoxParts::chooseCuts()
{
    cuts.clear();
    pieces.clear();
    for (const vn_BoxPart *part : open) {
        for (vn_BoxItem *first = part->items, *end = first + part->count; first < end; first += batchSize)
            pieces.push_back({int(cuts.size()), first, std::min(first + batchSize, end), {}, {}, {}});
        cuts.emplace_back(*part);
    }
    VN_parallelFor(int64_t(pieces.size()), /*batchSize=*/1, [&](int64_t i, int64_t) {
        for (const vn_BoxItem *item = pieces[i].first; item < pieces[i].last; ++item)
            pieces[i].bins.add(*item, cuts[pieces[i].open]);
    });

    std::vector<vn_BoxBins> sums(open.size());
    for (const Piece &piece : pieces)
        sums[piece.open].add(piece.bins);
    for (size_t i = 0; i < open.size(); ++i)
        sums[i].choose(cuts[i]);
}

// Assigns the pieces their places in the other buffer: the low items of all pieces, then the high ones. Parts without a
// cut are finished.
void vn_BoxParts::assignPlaces()
{
    std::vector<int64_t> nbLow(open.size());
    for (const Piece &piece : pieces)
        if (isCut(piece))
            nbLow[piece.open] += piece.bins.nbLow(cuts[piece.open]);

    std::vector<vn_BoxItem *> low(open.size()), high(open.size());
    for (size_t i = 0; i < open.size(); ++i) {
        // Moves by `room` to the other half of the buffer, at the same offset: so different parts
        // never overlap.
        low[i] = open[i]->items + (open[i]->items < buffer + room ? room : -room);
        high[i] = low[i] + nbLow[i];
        if (cuts[i].direction < 0)
            finished.push_back(open[i]);
    }
    // If two pieces of 8192 and 1808 items have 5000 and 1000 low ones, their low items start at 0
    // and 5000, their high ones at 6000 and 9192.
    for (Piece &piece : pieces) {
        if (!isCut(piece))
            continue;
        const int64_t below = piece.bins.nbLow(cuts[piece.open]);
        piece.low.items = low[piece.open];
        piece.high.items = high[piece.open];
        low[piece.open] += below;
        high[piece.open] += piece.last - piece.first - below;
    }
}

void vn_BoxParts::sortItems()
{
    VN_parallelFor(int64_t(pieces.size()), /*batchSize=*/1, [&](int64_t i, int64_t) {
        Piece &piece = pieces[i];
        if (!isCut(piece))
            return;
        for (const vn_BoxItem *item = piece.first; item < piece.last; ++item) {
            // Must agree with the bins that nbLow counted, or a piece would write into the places
            // of another one. Both use binOf.
            vn_BoxItems &side = cuts[piece.open].isLow(*item) ? piece.low : piece.high;
            side.items[side.count++] = *item;
            side.place(*item);
        }
    });
}

void vn_BoxParts::joinPieces()
{
    std::vector<vn_BoxPart *> next;
    for (const Piece &piece : pieces) {
        if (!isCut(piece))
            continue;
        vn_BoxPart &part = *open[piece.open];
        if (!part.halves) {
            // `next` and `halves` point into `made`, so its elements must not move when it grows.
            part.halves = made.emplace_back().data();
            part.halves[0].depth = part.halves[1].depth = part.depth + 1;
            part.halves[0].items = piece.low.items;
            part.halves[1].items = piece.high.items;
            next.insert(next.end(), {&part.halves[0], &part.halves[1]});
        }
        part.halves[0].join(piece.low);
        part.halves[1].join(piece.high);
    }
    // Only now, since the pieces refer to the former parts by index.
    open = next;
}
