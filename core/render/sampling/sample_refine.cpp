#include "core/render/sampling/sample_refine.h"

#include <string.h>

#include <algorithm>
#include <bit>
#include <numeric>

#include "core/geometry/render_triangle.h"
#include "core/matter/render/framestate.h"
#include "core/matter/render/rencontrol.h"
#include "core/render/ray/eye_triangle.h"
#include "core/render/sampling/cell_colours.h"
#include "core/render/sampling/eye_samples.h"
#include "core/system/prefetch.h"

namespace
{

struct CoarsePixel {
    int column, row;
    unsigned corners; // a bit for each corner that differs much
};

// ---- Pixels are computed as the mean of their corners

// Pixels are processed in blocks, so that neighbours in all directions are refined together
constexpr int blockWidth = 64;

// A row of samples, stored channel by channel
struct ChannelRow {
    float channels[6][blockWidth + 8];

    // Reads eight samples from `first` on
    VN_LANES_INLINE vn_Colours eight(int first) const
    {
        VN_Floats lanes[6];
#pragma GCC unroll 6 // else they are stored in memory
        for (int i = 0; i < 6; ++i)
            memcpy(&lanes[i], &channels[i][first], sizeof lanes[i]);
        return {lanes[0], lanes[1], lanes[2], lanes[3], lanes[4], lanes[5]};
    }
};

// Reads `count` samples, after which the memory holds more, `nbReadable` in all. Meanwhile the next
// row is loaded into the cache
VN_EIGHT_LANES void readRow(const VN_RGBAZO *samples, int count, int nbReadable, const VN_RGBAZO *next,
                            ChannelRow &row)
{
    for (int i = 0; i < count; i += 8) {
        // Eight lanes read beyond the end of a colour, so the last samples are copied into a larger array.
        const VN_RGBAZO *eight = samples + i;
        VN_RGBAZO last[9];
        if (i + 9 > nbReadable)
            eight = static_cast<VN_RGBAZO *>(memcpy(last, eight, size_t(nbReadable - i) * sizeof *last));
        for (int k = 0; k < 8; k += 3) // three samples need 64 bytes
            vn_prefetch(next + i + k);
        VN_Floats lanes[8];
#pragma GCC unroll 8
        for (int k = 0; k < 8; ++k)
            memcpy(&lanes[k], eight + k, sizeof lanes[k]);
        vn_transposeLanes(lanes);
#pragma GCC unroll 6
        for (int k = 0; k < 6; ++k)
            memcpy(&row.channels[k][i], &lanes[k], sizeof lanes[k]);
    }
}

// Computes adjacent pixels. Those with very different corners are added to `coarse`, which must have room for all
VN_EIGHT_LANES void joinCorners(const ChannelRow &lower, const ChannelRow &upper, VN_RGBAZO *pixels,
                                int count, int column, int row, std::vector<CoarsePixel> &coarse)
{
    constexpr VN_Ints ascending = {0, 1, 2, 3, 4, 5, 6, 7};
    for (int i = 0; i < count; i += 8) {
        const vn_Colours corners[4] = {lower.eight(i), lower.eight(i + 1), upper.eight(i),
                                       upper.eight(i + 1)};
        const vn_Colours mean = vn_meanColour(corners);

        vn_storeColours(mean, count - i, [&](int k) { return pixels + i + k; });

        const VN_Ints differ = (vn_differs(corners[0], mean) & 1) | (vn_differs(corners[1], mean) & 2) |
                               (vn_differs(corners[2], mean) & 4) | (vn_differs(corners[3], mean) & 8);
        for (unsigned bits = vn_laneBits((differ != 0) & vn_isSharp(mean) & (ascending < count - i)); bits;
             bits &= bits - 1) {
            const int lane = __builtin_ctz(bits);
            coarse.push_back({column + i + lane, row, unsigned(differ[lane])});
        }
    }
}

// ---- The triangles that may be visible in the pixels to refine

class Candidates
{
  public:
    void begin(const vn_SampleRows &pixels, int lowest, int highest)
    {
        left = pixels.left;
        right = pixels.right;
        low = lowest;
        high = highest;
        words = size_t(right - left) / 64 + 1;
        wanted.assign(words * size_t(high - low + 1), 0);
        before.assign(size_t(right - left) + 2, 0);
        numbers.resize(wanted.size() * 64);
        count = 0;
    }

    // Adds a pixel; the pixels are numbered from 0 on in this order.
    void addPixel(int column, int row)
    {
        const size_t bit = size_t(row - low) * words * 64 + size_t(column - left);
        wanted[bit / 64] |= uint64_t{1} << bit % 64;
        ++before[size_t(column - left) + 1];
        numbers[bit] = count++;
    }

    void gather(const vn_SpanIndex &spans)
    {
        const int margin = VN_database.margin();
        surfaces.clear();
        pairs.clear();
        first.assign(size_t(count) + 1, 0);
        std::partial_sum(before.begin(), before.end(), before.begin());
        spans.visit(
            std::min(high + margin + 1, spans.highest()), low + margin, [&](const vn_SampleSpan &span) {
                const vn_SampleWindow &box = span.pixels;
                const int from = std::max(box.left - margin, left), to = std::min(box.right - margin, right);
                if (from > to)
                    return;
                const auto start = size_t(from - left), end = size_t(to - left);
                if (before[start] == before[end + 1]) // true for most spans
                    return;
                const size_t nbPairs = pairs.size();
                for (int row = std::min(box.high - margin, high); row >= std::max(box.low - margin, low);
                     --row)
                    forWanted(row, start, end, [&](int32_t pixel) {
                        pairs.push_back({pixel, int32_t(surfaces.size())});
                        ++first[size_t(pixel) + 1];
                    });
                if (pairs.size() > nbPairs)
                    surfaces.push_back(span.triangle);
            });
        triangles.clear();
        triangles.reserve(std::bit_ceil(surfaces.size())); // since the next rows may need a few more
        vn_forTriangles(surfaces,
                        [&](size_t, const vn_EyeTriangle &triangle) { triangles.push_back(triangle); });

        for (size_t i = 1; i < first.size(); ++i)
            first[i] += first[i - 1];
        sorted.resize(pairs.size());
        next = first;
        for (const auto &[pixel, triangle] : pairs)
            sorted[size_t(next[size_t(pixel)]++)] = triangle;
    }

    const std::vector<tn *> &all() const { return surfaces; }

    // Tests samples of a pixel against the triangles that may cover it.
    void intersect(int32_t pixel, vn_EyeSamples &samples, int from, int to) const
    {
        const int32_t begin = first[size_t(pixel)], end = first[size_t(pixel) + 1];
        samples.intersect(triangles.data(), sorted.data() + begin, end - begin, from, to);
    }

  private:
    template <class Visit>
    void forWanted(int row, size_t from, size_t to, const Visit &visit) const
    {
        const size_t start = size_t(row - low) * words;
        for (size_t word = from / 64; word <= to / 64; ++word) {
            uint64_t bits = wanted[start + word];
            if (word == from / 64)
                bits &= ~uint64_t{0} << from % 64;
            if (word == to / 64)
                bits &= ~uint64_t{0} >> (63 - to % 64);
            for (; bits; bits &= bits - 1)
                visit(numbers[(start + word) * 64 + size_t(__builtin_ctzll(bits))]);
        }
    }

    int left, right, low, high;
    int32_t count;                // number of pixels to refine
    size_t words;                 // in each row
    std::vector<uint64_t> wanted; // a bit for each pixel that is refined
    std::vector<int32_t> numbers; // their numbers, where the bit is set
    std::vector<int32_t> before;  // number of pixels to refine to the left of each column, in all rows
    std::vector<tn *> surfaces;
    std::vector<vn_EyeTriangle> triangles;          // `surfaces`, prepared for eye rays
    std::vector<std::pair<int32_t, int32_t>> pairs; // pixel, triangle
    std::vector<int32_t> first, next, sorted;       // indexes of the triangles, sorted by pixel
};

// ---- Dividing pixels

// Positions along the side of a pixel: cell c begins at positions[c]. Some cells can't be reached by halving.
class Division
{
  public:
    int cells = 0;

    void begin()
    {
        // A smaller cell would change a pixel by less than a byte's step.
        cells = std::min<int>(VN_ren.maxlevel, 64);
        positions.assign(size_t(cells) + 1, -1);
        positions[0] = 0;
        positions[cells] = 1;
        halve(/*from=*/0, /*to=*/1);
    }

    float position(int cell) const { return positions[cell]; }
    int middle(int from, int to) const { return int((positions[from] + positions[to]) / 2 * float(cells)); }

  private:
    void halve(float from, float to)
    {
        if (int(to * float(cells)) - int(from * float(cells)) <= 1)
            return;
        const float middle = (from + to) / 2;
        positions[int(middle * float(cells))] = middle;
        halve(from, middle);
        halve(middle, to);
    }

    std::vector<float> positions;
};

// Divides pixels into parts, and these again, level by level: all samples that a level needs are coloured together.
class Refinement
{
  public:
    // Pixel i of `coarse` must have the number i in `candidates`.
    void refine(vn_RowWork &work, const Candidates &candidates, const vn_SampleRows &corners,
                const std::vector<CoarsePixel> &coarse, const vn_SampleRows &results)
    {
        division.begin();
        // As many pixels at once as fit into the cache.
        const size_t nbAtOnce = size_t(std::max(8192 / ((division.cells + 1) * (division.cells + 1)), 8));
        for (size_t i = 0; i < coarse.size(); i += nbAtOnce) {
            work.poll();
            begin(corners, &coarse[i], std::min(nbAtOnce, coarse.size() - i));
            for (size_t from = 0, to; from < parts.size(); from = to) {
                to = parts.size();
                for (size_t index = from; index < to; ++index)
                    divide(index);
                colourPositions(candidates, int32_t(i));
                for (size_t index = to; index < parts.size(); ++index)
                    findCoarseCorners(parts[index]);
            }
            for (size_t pixel = 0; pixel < nbPixels; ++pixel)
                *results.at(pixels[pixel].column, pixels[pixel].row) = colourOf(parts[pixel]);
        }
    }

  private:
    // A part of a pixel; the first entries are whole pixels. Sides are given in cells, corners as indexes of colours
    struct PixelPart {
        int32_t pixel;
        int8_t left, right, low, high;
        int32_t corners[4];
        unsigned coarse; // the corners that are replaced by parts of their own, stored from `first` on
        int32_t first;
    };
    struct SamplePosition {
        int32_t column, row; // counted in cells over the whole picture
        int32_t pixel;
        int8_t cellColumn, cellRow;
    };

    void begin(const vn_SampleRows &corners, const CoarsePixel *coarse, size_t count)
    {
        const auto cells = int8_t(division.cells);
        pixels = coarse;
        nbPixels = count;
        parts.clear();
        positions.clear();
        colours.resize(4 * count);
        table.assign(std::bit_ceil(2 * count * size_t(cells + 1) * size_t(cells + 1)), -1);
        for (size_t i = 0; i < count; ++i) {
            const VN_RGBAZO *low = corners.at(coarse[i].column, coarse[i].row),
                            *high = corners.at(coarse[i].column, coarse[i].row + 1);
            std::copy_n(low, 2, &colours[4 * i]);
            std::copy_n(high, 2, &colours[4 * i + 2]);
            const auto first = int32_t(4 * i);
            parts.push_back({int32_t(i),
                             /*left=*/0,
                             /*right=*/cells,
                             /*low=*/0,
                             /*high=*/cells,
                             {first, first + 1, first + 2, first + 3},
                             coarse[i].corners,
                             /*first=*/0});
        }
    }

    void divide(size_t number)
    {
        const PixelPart part = parts[number];
        if (!part.coarse)
            return;
        parts[number].first = int32_t(parts.size());
        const auto h = int8_t(division.middle(part.left, part.right)),
                   v = int8_t(division.middle(part.low, part.high));
        for (int i = 0; i < 4; ++i)
            if (part.coarse & 1u << i) {
                const bool isRight = i & 1, isUpper = i & 2;
                PixelPart &own = parts.emplace_back(part);
                (isRight ? own.left : own.right) = h;
                (isUpper ? own.low : own.high) = v;
                own.coarse = 0;
                for (int k = 0; k < 4; ++k)
                    if (k != i)
                        own.corners[k] =
                            indexOf(part.pixel, k & 1 ? own.right : own.left, k & 2 ? own.high : own.low);
            }
    }

    void readCorners(const PixelPart &part, VN_RGBAZO (&c)[4]) const
    {
        for (int i = 0; i < 4; ++i)
            c[i] = colours[size_t(part.corners[i])];
    }

    void findCoarseCorners(PixelPart &part) const
    {
        if (part.high - part.low <= 1)
            return;
        VN_RGBAZO c[4];
        readCorners(part, c);
        const VN_RGBAZO mean = vn_meanColour(c);
        part.coarse = 0;
        for (int i = 0; i < 4; ++i)
            part.coarse |= unsigned(vn_isSharp(mean) & vn_differs(c[i], mean)) << i;
    }

    VN_RGBAZO colourOf(const PixelPart &part) const
    {
        VN_RGBAZO c[4];
        readCorners(part, c);
        const PixelPart *next = &parts[size_t(part.first)];
        for (int i = 0; i < 4; ++i)
            if (part.coarse & 1u << i)
                c[i] = colourOf(*next++);
        return vn_meanColour(c);
    }

    // Returns the index of the colour at a position, and adds the position if it is new. Neighbouring parts share the
    // samples on their common edges
    int32_t indexOf(int32_t pixel, int8_t cellColumn, int8_t cellRow)
    {
        const int cells = division.cells;
        if (cellColumn % cells == 0 && cellRow % cells == 0)
            return 4 * pixel + (cellColumn ? 1 : 0) + (cellRow ? 2 : 0);

        const int32_t column = pixels[pixel].column * cells + cellColumn,
                      row = pixels[pixel].row * cells + cellRow;
        const auto firstAdded = int32_t(4 * nbPixels);
        // The hash puts horizontal neighbours side by side and rows far apart.
        for (size_t slot = uint32_t(row) * 0x9e3779b1u + uint32_t(column);; ++slot) {
            int32_t &entry = table[slot & (table.size() - 1)];
            if (entry < 0) {
                entry = int32_t(positions.size());
                positions.push_back({column, row, pixel, cellColumn, cellRow});
                return firstAdded + entry;
            }
            if (const SamplePosition &position = positions[size_t(entry)];
                position.column == column && position.row == row)
                return firstAdded + entry;
        }
    }

    // Colours the positions that were added for this level
    void colourPositions(const Candidates &candidates, int32_t firstPixel)
    {
        const size_t known = colours.size() - 4 * nbPixels, count = positions.size() - known;
        const SamplePosition *added = positions.data() + known;
        samples.begin(int(count), candidates.all());
        for (size_t i = 0, next; i < count; i = next) {
            const int32_t pixel = added[i].pixel;
            const auto column = float(pixels[pixel].column), row = float(pixels[pixel].row);
            for (next = i; next < count && added[next].pixel == pixel; ++next)
                samples.aim(int(next), column + division.position(added[next].cellColumn),
                            row + division.position(added[next].cellRow));
            // All samples of a pixel are tested against the same triangles: selecting them for each sample would take
            // as long.
            candidates.intersect(firstPixel + pixel, samples, int(i), int(next) - 1);
        }
        samples.finish();

        colours.resize(4 * nbPixels + positions.size());
        for (size_t i = 0; i < count; i += vn_mostBundled) {
            VN_RGBAZO *const slot = &colours[4 * nbPixels + known + i];
            samples.colour(
                {int(i), int(std::min<size_t>(vn_mostBundled, count - i)), /*height=*/1, /*rowStep=*/0},
                &slot);
        }
    }

    Division division;
    const CoarsePixel *pixels;
    size_t nbPixels;
    std::vector<PixelPart> parts;
    std::vector<SamplePosition> positions;
    std::vector<VN_RGBAZO> colours; // the corners of all pixels, then the colours of `positions`
    std::vector<int32_t> table;     // hashed indexes into `positions`
    vn_EyeSamples samples;
};

} // namespace

struct vn_PixelRefiner::Memory {
    Candidates candidates;
    Refinement refinement;
    std::vector<CoarsePixel> coarse;
};

// Memory of the last picture, for the next one: the first access to new memory takes as long as filling it.
VN_ObjectPool<vn_PixelRefiner::Memory> vn_PixelRefiner::spares;

vn_PixelRefiner::vn_PixelRefiner(const vn_SpanIndex &spans) : spans(spans) {}

void vn_PixelRefiner::refine(vn_RowWork &work, const vn_SampleRows &corners, const vn_SampleRows &pixels,
                             int low, int high)
{
    const VN_ObjectPool<Memory>::PooledObject memory(spares);
    auto &[candidates, refinement, coarse] = *memory;
    coarse.clear();
    ChannelRow rows[2]; // rows of corners, used alternately
    for (int left = pixels.left; left <= pixels.right; left += blockWidth) {
        const int width = std::min(blockWidth, pixels.right - left + 1), all = corners.right - left + 1;
        readRow(corners.at(left, high + 1), width + 1, all, corners.at(left, high), rows[(high + 1) & 1]);
        for (int row = high; row >= low; --row) {
            readRow(corners.at(left, row), width + 1, all, corners.at(left, std::max(row - 1, low)),
                    rows[row & 1]);
            vn_makeRoom(coarse, size_t(width));
            joinCorners(rows[row & 1], rows[(row + 1) & 1], pixels.at(left, row), width, left, row, coarse);
        }
    }
    if (VN_ren.maxlevel <= 1)
        return;
    if (coarse.empty())
        return;
    candidates.begin(pixels, low, high);
    for (const CoarsePixel &pixel : coarse)
        candidates.addPixel(pixel.column, pixel.row);
    candidates.gather(spans);
    refinement.refine(work, candidates, corners, coarse, pixels);
}
