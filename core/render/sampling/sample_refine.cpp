#include "core/render/sampling/sample_refine.h"

#include <math.h>
#include <string.h>

#include <algorithm>
#include <bit>
#include <numeric>

#include "core/matter/render/framestate.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/render/rendertri.h"
#include "core/render/ray/eye_triangle.h"
#include "core/render/sampling/eye_samples.h"

namespace
{

// Red, green, blue and alpha go through the same steps at once.
using Channels = float __attribute__((vector_size(16)));
using Mask = int32_t __attribute__((vector_size(16)));

inline Channels channelsOf(const VN_RGBAZO &colour)
{
    Channels channels;
    memcpy(&channels, &colour, sizeof channels);
    return channels;
}

inline VN_RGBAZO mean(const VN_RGBAZO (&c)[4])
{
    VN_RGBAZO middle;
    const Channels channels = (channelsOf(c[0]) + channelsOf(c[1]) + channelsOf(c[2]) + channelsOf(c[3])) / 4;
    memcpy(&middle, &channels, sizeof channels);
    middle.z = std::max(std::max(c[0].z, c[1].z), std::max(c[2].z, c[3].z));
    middle.o = std::min(std::min(c[0].o, c[1].o), std::min(c[2].o, c[3].o));
    return middle;
}

// What is blurred needs no finer look.
inline bool isSharp(const VN_RGBAZO &colour)
{
    return VN_database.camera.dofType == VN_DOF_NONE || fabsf(colour.o) < VN_database.dofStep;
}

// Which of four corners differ from their mean, a bit for each. By luminance, and by what is covered: the edge of something
// dark counts too when the picture is laid over another.
inline unsigned differing(const VN_RGBAZO (&c)[4], const VN_RGBAZO &mean)
{
    const Channels middle = channelsOf(mean), a = channelsOf(c[0]) - middle, b = channelsOf(c[1]) - middle,
                   d = channelsOf(c[2]) - middle, e = channelsOf(c[3]) - middle;

    // From the channels of each corner to the corners of each channel
    const Channels ab = __builtin_shufflevector(a, b, 0, 4, 1, 5),
                   de = __builtin_shufflevector(d, e, 0, 4, 1, 5),
                   abRest = __builtin_shufflevector(a, b, 2, 6, 3, 7),
                   deRest = __builtin_shufflevector(d, e, 2, 6, 3, 7);
    const Channels red = __builtin_shufflevector(ab, de, 0, 1, 4, 5),
                   green = __builtin_shufflevector(ab, de, 2, 3, 6, 7),
                   blue = __builtin_shufflevector(abRest, deRest, 0, 1, 4, 5),
                   alpha = __builtin_shufflevector(abRest, deRest, 2, 3, 6, 7);

    const Channels luminance = 0.299f * red + 0.587f * green + 0.114f * blue;
    const float most = VN_ren.divthres;
    const Mask isFar = (luminance > most) | (-luminance > most) | (alpha > most) | (-alpha > most);
    unsigned bits = 0;
    using Halves = int64_t __attribute__((vector_size(16)));
    if (const auto halves = (Halves)isFar; (halves[0] | halves[1]) != 0)
        for (int i = 0; i < 4; ++i)
            bits |= unsigned(isFar[i] && isSharp(c[i])) << i;
    return bits;
}

// Lower left, lower right, upper left, upper right
enum Corner : int { LOWER_LEFT, LOWER_RIGHT, UPPER_LEFT, UPPER_RIGHT };

inline void readCorners(const vn_SampleRows &corners, int column, int row, VN_RGBAZO (&c)[4])
{
    const VN_RGBAZO *low = corners.at(column, row), *high = corners.at(column, row + 1);
    c[LOWER_LEFT] = low[0];
    c[LOWER_RIGHT] = low[1];
    c[UPPER_LEFT] = high[0];
    c[UPPER_RIGHT] = high[1];
}

// ---- Which triangles the pixels to be refined may see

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
        numbers.resize(wanted.size() * 64);
        count = 0;
    }

    // The pixel gets the next number, from 0 on.
    void want(int column, int row)
    {
        const size_t at = size_t(row - low) * words * 64 + size_t(column - left);
        wanted[at / 64] |= uint64_t{1} << at % 64;
        numbers[at] = count++;
    }

    void gather(const vn_SpanIndex &spans)
    {
        const int margin = VN_database.margin();
        surfaces.clear();
        pairs.clear();
        first.assign(size_t(count) + 1, 0);
        spans.visit(
            std::min(high + margin + 1, spans.highest()), low + margin, [&](const vn_SampleSpan &span) {
                const vn_SampleWindow box = vn_SampleWindow::ofPixels(span);
                const int from = std::max(box.left - margin, left), to = std::min(box.right - margin, right);
                const size_t before = pairs.size();
                if (from <= to)
                    for (int row = std::min(box.high - margin, high); row >= std::max(box.low - margin, low);
                         --row)
                        forWanted(row, size_t(from - left), size_t(to - left), [&](int32_t pixel) {
                            pairs.push_back({pixel, int32_t(surfaces.size())});
                            ++first[size_t(pixel) + 1];
                        });
                if (pairs.size() > before)
                    surfaces.push_back(span.triangle);
            });
        triangles.clear();
        triangles.reserve(std::bit_ceil(surfaces.size())); // the next rows have a few more
        vn_forTriangles(surfaces, [&](size_t, tn *triangle) { triangles.emplace_back(triangle); });

        for (size_t i = 1; i < first.size(); ++i)
            first[i] += first[i - 1];
        sorted.resize(pairs.size());
        next = first;
        for (const auto &[pixel, triangle] : pairs)
            sorted[size_t(next[size_t(pixel)]++)] = triangle;
    }

    const std::vector<tn *> &all() const { return surfaces; }

    // The samples are in that pixel.
    void meet(int32_t pixel, vn_EyeSamples &samples, int from, int to) const
    {
        const int32_t begin = first[size_t(pixel)], end = first[size_t(pixel) + 1];
        samples.meet(triangles.data(), sorted.data() + begin, end - begin, from, to);
    }

  private:
    template <class Visit>
    void forWanted(int row, size_t from, size_t to, Visit visit) const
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
    int32_t count;                // of wanted pixels
    size_t words;                 // of a row
    std::vector<uint64_t> wanted; // a bit for each pixel
    std::vector<int32_t> numbers; // where it is set
    std::vector<tn *> surfaces;
    std::vector<vn_EyeTriangle> triangles;          // the same
    std::vector<std::pair<int32_t, int32_t>> pairs; // pixel, triangle
    std::vector<int32_t> first, next, sorted;       // triangles by pixel
};

// ---- Dividing pixels

// Cells and places along a pixel's side: cell c begins at place[c] of it. Halving reaches only some.
class Division
{
  public:
    int cells = 0;

    void begin()
    {
        // Beyond that a cell weighs less than a step of the picture's bytes.
        cells = std::min<int>(VN_ren.maxlevel, 64);
        places.assign(size_t(cells) + 1, -1);
        places[0] = 0;
        places[cells] = 1;
        halve(0, 1);
    }

    float place(int cell) const { return places[cell]; }
    int middle(int from, int to) const { return int((places[from] + places[to]) / 2 * float(cells)); }

  private:
    void halve(float from, float to)
    {
        if (int(to * float(cells)) - int(from * float(cells)) <= 1)
            return;
        const float middle = (from + to) / 2;
        places[int(middle * float(cells))] = middle;
        halve(from, middle);
        halve(middle, to);
    }

    std::vector<float> places;
};

struct CoarsePixel {
    int column, row;
    unsigned corners; // that differ much
};

// Pixels become parts, and these again, level by level: all samples that a level needs are coloured together.
class Refinement
{
  public:
    // The candidates know the pixels by their numbers.
    void refine(const Candidates &candidates, const vn_SampleRows &corners,
                const std::vector<CoarsePixel> &coarse, const vn_SampleRows &results)
    {
        division.begin();
        // So many at once don't leave the cache.
        const size_t most = size_t(std::max(8192 / ((division.cells + 1) * (division.cells + 1)), 8));
        for (size_t i = 0; i < coarse.size(); i += most) {
            begin(corners, &coarse[i], std::min(most, coarse.size() - i));
            for (size_t from = 0, to; from < parts.size(); from = to) {
                to = parts.size();
                for (size_t part = from; part < to; ++part)
                    divide(part);
                colourPlaces(candidates, int32_t(i));
                for (size_t part = to; part < parts.size(); ++part)
                    look(parts[part]);
            }
            for (size_t pixel = 0; pixel < nbPixels; ++pixel)
                *results.at(pixels[pixel].column, pixels[pixel].row) = colourOf(parts[pixel]);
        }
    }

  private:
    // Of a pixel; the first ones are whole pixels. Sides lie in cells, corners are numbers of colours
    struct Part {
        int32_t pixel;
        int8_t left, right, low, high;
        int32_t corners[4];
        unsigned coarse; // corners that parts stand for, from the first on
        int32_t first;
    };
    struct Place {
        int32_t column, row; // in cells of the picture
        int32_t pixel;
        int8_t cellColumn, cellRow;
    };

    void begin(const vn_SampleRows &corners, const CoarsePixel *coarse, size_t count)
    {
        const auto cells = int8_t(division.cells);
        pixels = coarse;
        nbPixels = count;
        parts.clear();
        places.clear();
        colours.resize(4 * count);
        found.assign(std::bit_ceil(2 * count * size_t(cells + 1) * size_t(cells + 1)), -1);
        for (size_t i = 0; i < count; ++i) {
            const VN_RGBAZO *low = corners.at(coarse[i].column, coarse[i].row),
                            *high = corners.at(coarse[i].column, coarse[i].row + 1);
            std::copy_n(low, 2, &colours[4 * i]);
            std::copy_n(high, 2, &colours[4 * i + 2]);
            const auto first = int32_t(4 * i);
            parts.push_back({int32_t(i),
                             0,
                             cells,
                             0,
                             cells,
                             {first, first + 1, first + 2, first + 3},
                             coarse[i].corners,
                             0});
        }
    }

    void divide(size_t number)
    {
        const Part part = parts[number];
        if (!part.coarse)
            return;
        parts[number].first = int32_t(parts.size());
        const auto h = int8_t(division.middle(part.left, part.right)),
                   v = int8_t(division.middle(part.low, part.high));
        for (int i = 0; i < 4; ++i)
            if (part.coarse & 1u << i) {
                const bool isRight = i & 1, isUpper = i & 2;
                Part &own = parts.emplace_back(part);
                (isRight ? own.left : own.right) = h;
                (isUpper ? own.low : own.high) = v;
                own.coarse = 0;
                for (int k = 0; k < 4; ++k)
                    if (k != i)
                        own.corners[k] =
                            placeOf(part.pixel, k & 1 ? own.right : own.left, k & 2 ? own.high : own.low);
            }
    }

    void read(const Part &part, VN_RGBAZO (&c)[4]) const
    {
        for (int i = 0; i < 4; ++i)
            c[i] = colours[size_t(part.corners[i])];
    }

    void look(Part &part) const
    {
        if (part.high - part.low <= 1)
            return;
        VN_RGBAZO c[4];
        read(part, c);
        const VN_RGBAZO middle = mean(c);
        part.coarse = isSharp(middle) ? differing(c, middle) : 0;
    }

    VN_RGBAZO colourOf(const Part &part) const
    {
        VN_RGBAZO c[4];
        read(part, c);
        const Part *next = &parts[size_t(part.first)];
        for (int i = 0; i < 4; ++i)
            if (part.coarse & 1u << i)
                c[i] = colourOf(*next++);
        return mean(c);
    }

    // The number of the colour there. Neighbours share those on their edges
    int32_t placeOf(int32_t pixel, int8_t cellColumn, int8_t cellRow)
    {
        const int cells = division.cells;
        if (cellColumn % cells == 0 && cellRow % cells == 0)
            return 4 * pixel + (cellColumn ? 1 : 0) + (cellRow ? 2 : 0);

        const int32_t column = pixels[pixel].column * cells + cellColumn,
                      row = pixels[pixel].row * cells + cellRow;
        const auto firstPlace = int32_t(4 * nbPixels);
        // Neighbours lie side by side, rows far apart.
        for (size_t at = uint32_t(row) * 0x9e3779b1u + uint32_t(column);; ++at) {
            int32_t &entry = found[at & (found.size() - 1)];
            if (entry < 0) {
                entry = int32_t(places.size());
                places.push_back({column, row, pixel, cellColumn, cellRow});
                return firstPlace + entry;
            }
            if (const Place &place = places[size_t(entry)]; place.column == column && place.row == row)
                return firstPlace + entry;
        }
    }

    // The new ones
    void colourPlaces(const Candidates &candidates, int32_t firstPixel)
    {
        const size_t known = colours.size() - 4 * nbPixels, count = places.size() - known;
        const Place *added = places.data() + known;
        samples.begin(int(count), candidates.all());
        for (size_t i = 0, next; i < count; i = next) {
            const int32_t pixel = added[i].pixel;
            const auto column = float(pixels[pixel].column), row = float(pixels[pixel].row);
            for (next = i; next < count && added[next].pixel == pixel; ++next)
                samples.aim(int(next), column + division.place(added[next].cellColumn),
                            row + division.place(added[next].cellRow));
            // What all samples of the pixel meet: to look for them one by one takes as long.
            candidates.meet(firstPixel + pixel, samples, int(i), int(next) - 1);
        }
        samples.finish();

        colours.resize(4 * nbPixels + places.size());
        int numbers[vn_mostBundled];
        for (size_t i = 0; i < count; i += vn_mostBundled) {
            const int together = int(std::min<size_t>(vn_mostBundled, count - i));
            std::iota(numbers, numbers + together, int(i));
            samples.colour(numbers, together, &colours[4 * nbPixels + known + i]);
        }
    }

    Division division;
    const CoarsePixel *pixels;
    size_t nbPixels;
    std::vector<Part> parts;
    std::vector<Place> places;
    std::vector<VN_RGBAZO> colours; // the corners of all pixels, then the places
    std::vector<int32_t> found;     // a hash table of places
    vn_EyeSamples samples;
};

} // namespace

struct vn_PixelRefiner::Memory {
    Candidates candidates;
    Refinement refinement;
    std::vector<CoarsePixel> coarse;
};

// Of the last picture, for the next one: to touch fresh memory takes as long as to fill it.
VN_ObjectPool<vn_PixelRefiner::Memory> vn_PixelRefiner::spares;

vn_PixelRefiner::vn_PixelRefiner(const vn_SpanIndex &spans) : spans(spans) {}

void vn_PixelRefiner::refine(const vn_SampleRows &corners, const vn_SampleRows &pixels, int low, int high)
{
    const VN_ObjectPool<Memory>::Lent memory(spares);
    auto &[candidates, refinement, coarse] = *memory;
    candidates.begin(pixels, low, high);
    coarse.clear();
    // In blocks, so that neighbours in all directions are refined together
    constexpr int blockWidth = 16;
    for (int left = pixels.left; left <= pixels.right; left += blockWidth)
        for (int row = high; row >= low; --row)
            for (int column = left; column <= std::min(left + blockWidth - 1, pixels.right); ++column) {
                VN_RGBAZO c[4];
                readCorners(corners, column, row, c);
                const VN_RGBAZO colour = mean(c);
                *pixels.at(column, row) = colour;
                if (VN_ren.maxlevel <= 1 || !isSharp(colour))
                    continue;
                if (const unsigned differ = differing(c, colour)) {
                    candidates.want(column, row);
                    coarse.push_back({column, row, differ});
                }
            }
    if (coarse.empty())
        return;
    candidates.gather(spans);
    refinement.refine(candidates, corners, coarse, pixels);
}
