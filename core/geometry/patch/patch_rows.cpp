/*
 * Inserts rows of control points into a patch, deletes them, and cuts a patch in two. The changes
 * go through vn_patchRegrid, which builds a complete new grid from a callback and then replaces
 * the old one. changeRows hides from its callers whether rows are counted along U or V. Directions
 * are read before the grid changes, because numberPoints needs the old counts and strides to find
 * each old point.
 */
#include <algorithm>
#include <numeric>
#include <stdlib.h>
#include <vector>

#include "core/geometry/patch/patch_grid.h"
#include "core/system/alloc.h"

// Adding and deleting rows of control points. In this file, "row" also means a column, depending on the direction.

bool vn_patchRegrid(VN_Patch *patch, int uCount, int vCount,
                    const std::function<vn_PatchPoint(int u, int v)> &point)
{
    const size_t count = size_t(uCount) * vCount;
    auto *points = static_cast<VN_Hvector *>(VN_malloc(count * sizeof(VN_Hvector)));
    auto *flags = static_cast<uint16_t *>(VN_malloc(count * sizeof(uint16_t)));
    if (!points || !flags) {
        free(points);
        free(flags);
        return false;
    }

    // The old arrays must live until this loop ends, since the callback may read the patch that is
    // being changed.
    for (int u = 0, i = 0; u < uCount; ++u)
        for (int v = 0; v < vCount; ++v, ++i) {
            const vn_PatchPoint from = point(u, v);
            points[i] = from.position;
            flags[i] = from.flags;
        }

    free(patch->points);
    free(patch->pointFlags);
    patch->points = points;
    patch->pointFlags = flags;
    patch->uNbPoints = uCount;
    patch->vNbPoints = vCount;
    return true;
}

vn_PatchPoint vn_patchPointBetween(const vn_PatchPoint &a, const vn_PatchPoint &b, float fraction)
{
    const auto between = [fraction](float from, float to) { return from + fraction * (to - from); };
    return {{between(a.position.x, b.position.x), between(a.position.y, b.position.y),
             between(a.position.z, b.position.z), 1},
            0};
}

// Changes the number of rows in one direction. source(row, k) returns the k-th point of each row
template <class Source>
static bool changeRows(VN_Patch *patch, bool alongV, int rows, Source source)
{
    return vn_patchRegrid(patch, alongV ? patch->uNbPoints : rows, alongV ? rows : patch->vNbPoints,
                          [&](int u, int v) { return alongV ? source(v, u) : source(u, v); });
}

// Writes the new numbers of the points. newRow has the new number of each old row, or -1
static void numberPoints(bool alongV, const vn_PatchDirection &across, const vn_PatchDirection &along,
                         int newRows, const std::vector<int> &newRow, int *map)
{
    for (int row = 0; map && row < across.count; ++row)
        for (int k = 0; k < along.count; ++k) {
            // Points along V have consecutive numbers, so with alongV the result depends on
            // newRows: if row 1 becomes row 2 of 4, its point k = 1 gets number 1 * 4 + 2 = 6.
            const int to = alongV ? k * newRows + newRow[row] : newRow[row] * along.count + k;
            map[row * across.stride + k * along.stride] = newRow[row] < 0 ? -1 : to;
        }
}

// --- adding

static void insertRow(VN_Patch *patch, bool alongV, int index)
{
    const vn_PatchDirection across = patchDirection(patch, alongV), along = patchDirection(patch, !alongV);
    // The modulo closes the ring: a row inserted at across.count lies between the last row and row
    // 0. Index 0 would read row -1, so insertionIndexes returns at least 1.
    const auto old = [&](int row, int k) {
        return patchPoint(patch, row % across.count * across.stride + k * along.stride);
    };
    changeRows(patch, alongV, across.count + 1, [&](int row, int k) {
        return row == index ? vn_patchPointBetween(old(row - 1, k), old(row, k), /*fraction=*/0.5f)
                            : old(row < index ? row : row - 1, k);
    });
}

// Returns the numbers that the new rows get, in the order of insertion
static std::vector<int> insertionIndexes(const vn_PatchDirection &across, int sample)
{
    // Samples 1 to `steps` belong to segment 0. With 4 steps, sample 4 gives 3 / 4 = 0 and sample
    // 5 gives 4 / 4 = 1.
    const int segment = std::max(sample - 1, 0) / std::max(across.steps, 1);
    switch (across.type) {
    case VN_SPLINETYPE_LINEAR:
        return {std::max(sample, 1)};
    case VN_SPLINETYPE_BEZIER:
        // The highest index comes first, so that each new row lies halfway between two old ones.
        // Rows P0 P1 P2 P3 become P0 M01 P1 M12 P2 M23 P3, which is one more segment.
        return {3 * segment + 3, 3 * segment + 2, 3 * segment + 1};
    case VN_SPLINETYPE_BSPLINE:
    case VN_SPLINETYPE_CARDINAL:
        // The last segment of a closed direction wraps around: with 6 rows, segment 5 gives 7 > 6,
        // so the new row goes between rows 0 and 1.
        return {across.closed && segment + 2 > across.count ? 1 : segment + 2};
    }
    return {};
}

void VN_patchAddRow(VN_Patch *patch, int pick, int direction, int *map)
{
    const bool alongV = direction != VN_PATCH_ALONG_U;
    const vn_PatchDirection across = patchDirection(patch, alongV), along = patchDirection(patch, !alongV);
    const int linePoints = alongV ? patch->vLinePoints : patch->uLinePoints;
    const int before = alongV ? patch->uLinePoints * patch->nbULines : 0; // of the U lines, which are first
    if (across.segments < 1 || linePoints < 1 || pick < before)
        return;

    std::vector<int> newRow(across.count);
    std::iota(newRow.begin(), newRow.end(), 0);
    const std::vector<int> rowIndexes = insertionIndexes(across, (pick - before) % linePoints);
    for (const int index : rowIndexes) {
        insertRow(patch, alongV, index);
        // For the bezier indexes 3, 2, 1, old rows 0 to 3 end up at 0, 2, 4 and 6.
        for (int &row : newRow)
            row += row >= index;
    }
    numberPoints(alongV, across, along, across.count + int(rowIndexes.size()), newRow, map);
    VN_patchUpdateSurface(patch);
}

// --- deleting and cutting

enum RowChoice : bool { THESE_ROWS, ALL_OTHER_ROWS };

// Keeps `count` rows from `first` on, or all other rows
static bool keepRows(VN_Patch *patch, bool alongV, int first, int count, RowChoice choice, int *map)
{
    const vn_PatchDirection across = patchDirection(patch, alongV), along = patchDirection(patch, !alongV);
    std::vector<int> kept, newRow(across.count, -1);
    // With 5 rows, first = 1 and count = 2, THESE_ROWS keeps rows 1 and 2, while ALL_OTHER_ROWS
    // keeps 0, 3 and 4, which become 0, 1 and 2.
    for (int row = 0; row < across.count; ++row)
        if ((row >= first && row < first + count) != (choice == ALL_OTHER_ROWS)) {
            newRow[row] = int(kept.size());
            kept.push_back(row);
        }

    if (!changeRows(patch, alongV, int(kept.size()), [&](int row, int k) {
            return patchPoint(patch, kept[row] * across.stride + k * along.stride);
        }))
        return false;
    numberPoints(alongV, across, along, int(kept.size()), newRow, map);
    VN_patchUpdateSurface(patch);
    return true;
}

int VN_patchDeleteRow(VN_Patch *patch, int point, int direction, int *map)
{
    const bool alongV = direction == VN_PATCH_ALONG_U; // rows that run along U follow each other along V
    const int count = alongV ? patch->vNbPoints : patch->uNbPoints;
    if (!patch->points || count < 2 || point < 0 || point >= patch->uNbPoints * patch->vNbPoints)
        return 0;
    return keepRows(patch, alongV, alongV ? point % patch->vNbPoints : point / patch->vNbPoints, /*count=*/1,
                    ALL_OTHER_ROWS, map);
}

// The rows are counted in `patch` but removed from a and b, so both must hold the same grid as
// `patch`. On entry, keepA and keepB tell which pieces are wanted; both become 0 if the cut is
// refused. Returns 1 if the picked line isn't on a segment border, so that the cut had to move to
// the nearest one.
int VN_patchCut(VN_Patch *patch, VN_Patch *a, VN_Patch *b, int *keepA, int *keepB, int pick, int *mapA,
                int *mapB)
{
    // A line along V cuts the U direction.
    const int ofULines = patch->uLinePoints * patch->nbULines;
    const bool alongV = pick < ofULines;
    const vn_PatchDirection across = patchDirection(patch, alongV);
    const int linePoints = alongV ? patch->uLinePoints : patch->vLinePoints;
    const int line = linePoints > 0 ? (alongV ? pick : pick - ofULines) / linePoints : 0;
    const int lines = std::max(across.lines, 1);

    // Neighbouring b-spline and cardinal segments share three rows, so both pieces need them.
    const int border = (2 * line + lines) / (2 * lines) * across.keyStep;
    const bool segmentsOverlap =
        across.type == VN_SPLINETYPE_BSPLINE || across.type == VN_SPLINETYPE_CARDINAL;
    const int shared = segmentsOverlap ? 3 : 1;
    // Each piece must keep at least one segment. With 7 b-spline rows and border 2, the first
    // piece gets rows 0 to 4 and the second 2 to 6; border 4 would leave the second only the 3
    // shared rows.
    if (across.closed || across.segments < 1 || border <= 0 || border >= across.count - shared) {
        *keepA = *keepB = 0;
        return 0;
    }

    // At the cut, the pieces have no caps.
    if (*keepA) {
        (alongV ? a->capVEnd : a->capUEnd) = 0;
        keepRows(a, alongV, /*first=*/0, border + shared, THESE_ROWS, mapA);
    }
    if (*keepB) {
        (alongV ? b->capVStart : b->capUStart) = 0;
        keepRows(b, alongV, border, across.count - border, THESE_ROWS, mapB);
    }
    return line % lines != 0;
}
