/*
 * Prepares the triangles that can hide lines for quick lookup by position in the picture. Each
 * visible triangle becomes a cover with linear functions for its sides and its depth. The covers'
 * mean size then determines the grid, and finally each cell gets a list of the covers that touch
 * it. The three steps depend on each other in this order. Threads share the work in batches,
 * writing either to separate elements or through atomic counters.
 */
#include "core/render/hiddenline/screen_grid.h"

#include <atomic>
#include <numeric>

#include "core/system/parallel.h"

static constexpr int64_t batchSize = 8192; // triangles that a thread takes at once
static constexpr double margin = 1e-9;     // triangles that only touch a cell belong to it

vn_ScreenGrid::vn_ScreenGrid(const vn_LineScene &scene)
{
    makeCovers(scene);
    chooseSize(scene);
    fill(scene);
}

// ---- The areas that triangles hide

// The signed distance to the line through a and b, positive on its left side
static vn_LinearValue distanceFrom(const vn_LinePoint &a, const vn_LinePoint &b)
{
    // From (0, 0) to (1, 0) this gives {0, 1, 0}, so the distance is simply y: positive above the
    // line, which is its left. The two points must differ, since their distance is the divisor.
    const double x = b.x - a.x, y = b.y - a.y, length = sqrt(x * x + y * y);
    return {-y / length, x / length, (a.x * y - a.y * x) / length};
}

static vn_Cover makeCover(const vn_LineScene &scene, int32_t number)
{
    const vn_LineTriangle &triangle = scene.triangles[size_t(number)];
    vn_Cover cover = {};
    std::copy(triangle.corner, triangle.corner + 3, cover.corner);
    cover.triangle = number;
    if (triangle.facing == vn_Facing::BACK)
        std::swap(cover.corner[1], cover.corner[2]);

    const vn_LinePoint &a = scene.points[size_t(cover.corner[0])], &b = scene.points[size_t(cover.corner[1])],
                       &c = scene.points[size_t(cover.corner[2])];
    // Corners of BACK triangles have been swapped above, so all run counterclockwise here and the
    // inside is to the left of each side.
    cover.side[0] = distanceFrom(a, b);
    cover.side[1] = distanceFrom(b, c);
    cover.side[2] = distanceFrom(c, a);
    cover.nearest = std::max({a.near, b.near, c.near});

    // Solves for the plane through the three corners; `area` is twice the triangle's and must not
    // be 0. With `near` 1 at (0, 0), 3 at (1, 0) and 2 at (0, 1), the plane is 2x + y + 1.
    const double bx = b.x - a.x, by = b.y - a.y, cx = c.x - a.x, cy = c.y - a.y, area = bx * cy - cx * by;
    const double toB = b.near - a.near, toC = c.near - a.near;
    cover.near.x = (toB * cy - toC * by) / area;
    cover.near.y = (toC * bx - toB * cx) / area;
    cover.near.constant = a.near - cover.near.x * a.x - cover.near.y * a.y;
    // If x and y each change by at most d, `near` changes by at most slope * d.
    cover.slope = fabs(cover.near.x) + fabs(cover.near.y);
    return cover;
}

void vn_ScreenGrid::makeCovers(const vn_LineScene &scene)
{
    numbers.resize(scene.triangles.size(), -1);
    // Numbering runs on one thread because each index depends on the count so far: seen, unseen,
    // seen gives 0, -1, 1. Afterwards each cover has a slot of its own and can be filled in
    // parallel.
    int32_t count = 0;
    for (size_t i = 0; i < numbers.size(); ++i)
        if (scene.triangles[i].isSeen())
            numbers[i] = count++;

    covers = {std::make_unique_for_overwrite<vn_Cover[]>(size_t(count)), size_t(count)};
    VN_parallelFor(int64_t(numbers.size()), batchSize, [&](int64_t first, int64_t last) {
        for (auto i = size_t(first); i < size_t(last); ++i)
            if (numbers[i] >= 0)
                covers[size_t(numbers[i])] = makeCover(scene, int32_t(i));
    });
}

// ---- Cells

// The area of a triangle's bounding box within the picture
static double boxArea(const vn_Cover &cover, const vn_LineScene &scene)
{
    // Starting from an inverted box and limiting the corners to the picture gives a box beyond the
    // border no area: with all x above 1, both low and high end at 1.
    double low[2] = {1, 1}, high[2] = {-1, -1};
    for (const int32_t corner : cover.corner) {
        const vn_LinePoint &p = scene.points[size_t(corner)];
        const double position[2] = {p.x, p.y};
        for (int i = 0; i < 2; ++i) {
            low[i] = std::min(low[i], std::max(position[i], -1.0));
            high[i] = std::max(high[i], std::min(position[i], 1.0));
        }
    }
    return std::max(high[0] - low[0], 0.0) * std::max(high[1] - low[1], 0.0);
}

// Chooses the number of cells so that a cell is about as large as the mean triangle
void vn_ScreenGrid::chooseSize(const vn_LineScene &scene)
{
    constexpr double maxSize = 4096;

    // One sum per batch, so that threads don't add to the same number. This relies on batches
    // starting at multiples of batchSize.
    std::vector<double> areas(covers.size / batchSize + 1);
    VN_parallelFor(int64_t(covers.size), batchSize, [&](int64_t first, int64_t last) {
        for (int64_t i = first; i < last; ++i)
            areas[size_t(first / batchSize)] += boxArea(covers[size_t(i)], scene);
    });
    const double sum = std::accumulate(areas.begin(), areas.end(), 0.0), count = double(covers.size);
    // The picture has an area of 4. For 100 triangles with a total area of 1, this gives sqrt(400)
    // = 20 cells per direction, each 0.1 wide, so a cell's area of 0.01 equals the mean.
    const double wanted = sum > 0 ? sqrt(4 * count / sum) : 1;
    // The limit that depends on the count keeps tiny triangles from producing far more cells than
    // there are triangles: 100 of them allow at most 21 per direction.
    size = int(std::clamp(wanted, 1.0, std::min(maxSize, 1 + 2 * sqrt(count))));
    perUnit = size / 2.0;
}

// Calls enter(cell) for all cells that a triangle touches: row by row, between its leftmost and rightmost point there
template <class Enter>
void vn_ScreenGrid::eachCell(const vn_Cover &cover, const vn_LineScene &scene, Enter enter) const
{
    const vn_LinePoint *corner[3];
    for (int i = 0; i < 3; ++i)
        corner[i] = &scene.points[size_t(cover.corner[i])];
    const auto [low, high] = std::minmax({corner[0]->y, corner[1]->y, corner[2]->y});
    if (!(low <= 1 + margin && high >= -1 - margin))
        return;

    for (int row = cellAt(low - margin); row <= cellAt(high + margin); ++row) {
        const double bottom = borderAt(row) - margin, top = borderAt(row + 1) + margin;
        double left = INFINITY, right = -INFINITY;
        for (int i = 0; i < 3; ++i) {
            const vn_LinePoint &a = *corner[i], &b = *corner[(i + 1) % 3];
            if (std::max(a.y, b.y) < bottom || std::min(a.y, b.y) > top)
                continue;
            // Cuts the side to the part within this row; its extreme x values are at the ends of
            // that part. A horizontal side gives only a.x, without dividing by zero, and its other
            // end comes from the next side, which starts there.
            for (const double y : {std::clamp(a.y, bottom, top), std::clamp(b.y, bottom, top)}) {
                const double x = y == a.y   ? a.x
                                 : y == b.y ? b.x
                                            : a.x + (b.x - a.x) * ((y - a.y) / (b.y - a.y));
                left = std::min(left, x);
                right = std::max(right, x);
            }
        }
        // A row that no side reaches still has an infinite `left` and is skipped here.
        if (!(left <= 1 + margin && right >= -1 - margin))
            continue;
        for (int column = cellAt(left - margin); column <= cellAt(right + margin); ++column)
            enter(size_t(row) * size_t(size) + size_t(column));
    }
}

void vn_ScreenGrid::fill(const vn_LineScene &scene)
{
    const auto eachCover = [&](auto enter) {
        VN_parallelFor(int64_t(covers.size), batchSize, [&](int64_t first, int64_t last) {
            for (int64_t i = first; i < last; ++i)
                eachCell(covers[size_t(i)], scene, [&](size_t cell) { enter(cell, int32_t(i)); });
        });
    };

    // The first pass counts the triangles of each cell. In the second one, the end of each cell moves down to its start
    // while it is filled
    starts.assign(size_t(size) * size_t(size) + 1, 0);
    // Both passes must enter exactly the same cells, or the lists would overlap or keep gaps.
    eachCover(
        [&](size_t cell, int32_t) { std::atomic_ref(starts[cell]).fetch_add(1, std::memory_order_relaxed); });
    // Counts of 2, 0, 3 and the extra 0 become the ends 2, 2, 5, 5. After the second pass they
    // have moved down to the starts 0, 2, 2, 5.
    std::partial_sum(starts.begin(), starts.end(), starts.begin());
    inCells.resize(size_t(starts.back()));
    eachCover([&](size_t cell, int32_t cover) {
        // Each subtraction returns a different value, so no two threads write to the same slot,
        // but the order within a cell can vary.
        const int64_t index = std::atomic_ref(starts[cell]).fetch_sub(1, std::memory_order_relaxed) - 1;
        inCells[size_t(index)] = cover;
    });
}
