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

inline bool needsRefining(const VN_RGBAZO (&c)[4], const VN_RGBAZO &mean)
{
    return isSharp(mean) && differing(c, mean) != 0;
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
        wanted.assign(size_t(width()) * (high - low + 1), 0);
        triangles.clear();
        pairs.clear();
        found.clear();
    }

    void want(int column, int row) { wanted[number(column, row)] = 1; }

    void gather(const vn_SpanIndex &spans)
    {
        const int margin = VN_database.margin();
        spans.visit(
            std::min(high + margin + 1, spans.highest()), low + margin, [&](const vn_SampleSpan &span) {
                const vn_SampleWindow box = vn_SampleWindow::ofPixels(span);
                const int from = std::max(box.left - margin, left), to = std::min(box.right - margin, right);
                bool taken = false;
                for (int row = std::min(box.high - margin, high); row >= std::max(box.low - margin, low);
                     --row)
                    for (int column = from; column <= to; ++column) {
                        const int32_t pixel = number(column, row);
                        if (!wanted[pixel])
                            continue;
                        if (!taken)
                            found.push_back(span.triangle);
                        taken = true;
                        pairs.push_back({pixel, int32_t(found.size() - 1)});
                    }
            });
        triangles.reserve(std::bit_ceil(found.size())); // the next rows have a few more
        vn_forTriangles(found, [&](size_t, tn *triangle) { triangles.emplace_back(triangle); });

        first.assign(wanted.size() + 1, 0);
        for (const auto &[pixel, triangle] : pairs)
            ++first[pixel + 1];
        for (size_t i = 1; i < first.size(); ++i)
            first[i] += first[i - 1];
        sorted.resize(pairs.size());
        next = first;
        for (const auto &[pixel, triangle] : pairs)
            sorted[next[pixel]++] = triangle;
    }

    // What `visit` will need soon
    void fetch(int column, int row) const
    {
        const int pixel = number(column, row);
        for (int i = first[pixel]; i < first[pixel + 1]; ++i) {
            __builtin_prefetch(&triangles[sorted[i]]);
            __builtin_prefetch(&triangles[sorted[i]].isLayered);
        }
    }

    template <class Visit>
    void visit(int column, int row, Visit visit) const
    {
        const int pixel = number(column, row);
        for (int i = first[pixel]; i < first[pixel + 1]; ++i)
            visit(triangles[sorted[i]]);
    }

  private:
    int width() const { return right - left + 1; }
    int32_t number(int column, int row) const { return (row - low) * width() + column - left; }

    int left, right, low, high;
    std::vector<char> wanted;
    std::vector<tn *> found;
    std::vector<vn_EyeTriangle> triangles;
    std::vector<std::pair<int32_t, int32_t>> pairs; // pixel, triangle
    std::vector<int32_t> first, next, sorted;       // triangles by pixel
};

// ---- Dividing pixels

// Cells and places along a pixel's side: cell c begins at place[c] of it. Halving reaches only some.
class Division
{
  public:
    // Beyond that a cell weighs less than a step of the picture's bytes.
    const int cells = std::min<int>(VN_ren.maxlevel, 64);

    Division() : places(cells + 1, -1)
    {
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

// Pixels become parts, and these again, level by level: all samples that a level needs are coloured together.
class Refinement
{
  public:
    explicit Refinement(const Candidates &candidates) : candidates(candidates) {}

    // So many pixels at once don't leave the cache.
    size_t mostPixels() const { return std::max(65536 / ((division.cells + 1) * (division.cells + 1)), 8); }

    void refine(const vn_SampleRows &corners, const std::pair<int, int> *coarse, size_t count,
                const vn_SampleRows &pixels)
    {
        begin(corners, coarse, count);
        for (size_t from = 0, to; from < parts.size(); from = to) {
            to = parts.size();
            for (size_t i = from; i < to; ++i)
                divide(i);
            colourNewPlaces();
        }
        for (size_t i = parts.size(); i-- > 0;)
            join(parts[i]);
        for (size_t i = 0; i < count; ++i)
            *pixels.at(coarse[i].first, coarse[i].second) = parts[i].colour;
    }

  private:
    // Of a pixel; the first ones are whole pixels. Sides lie in cells, corners are places
    struct Part {
        int32_t pixel, left, right, low, high;
        int32_t corners[4];
        int32_t first = 0; // of the parts that stand for the coarse corners
        unsigned coarse = 0;
        VN_RGBAZO colour = {};
    };
    struct Place {
        int32_t column, row; // in cells of the picture
        int32_t pixel, cellColumn, cellRow;
    };

    void begin(const vn_SampleRows &corners, const std::pair<int, int> *coarse, size_t count)
    {
        const int cells = division.cells;
        pixels = coarse;
        parts.clear();
        places.clear();
        colours.clear();
        found.assign(std::bit_ceil(2 * count * size_t(cells + 1) * size_t(cells + 1)), -1);
        for (size_t i = 0; i < count; ++i) {
            VN_RGBAZO c[4];
            readCorners(corners, coarse[i].first, coarse[i].second, c);
            const auto first = int32_t(colours.size());
            colours.insert(colours.end(), c, c + 4);
            places.resize(colours.size()); // nobody looks for these
            parts.push_back({int32_t(i), 0, cells, 0, cells, {first, first + 1, first + 2, first + 3}});
        }
    }

    void readPart(const Part &part, VN_RGBAZO (&c)[4]) const
    {
        for (int i = 0; i < 4; ++i)
            c[i] = colours[part.corners[i]];
    }

    void divide(size_t number)
    {
        const Part part = parts[number];
        VN_RGBAZO c[4];
        readPart(part, c);
        const VN_RGBAZO middle = mean(c);
        parts[number].colour = middle;
        if (part.high - part.low <= 1 || !isSharp(middle))
            return;

        const int h = division.middle(part.left, part.right), v = division.middle(part.low, part.high);
        const unsigned coarse = differing(c, middle);
        parts[number].coarse = coarse;
        parts[number].first = int32_t(parts.size());
        for (int i = 0; i < 4; ++i)
            if (coarse & 1u << i) {
                const bool isRight = i & 1, isUpper = i & 2;
                Part own = {part.pixel,
                            isRight ? h : part.left,
                            isRight ? part.right : h,
                            isUpper ? v : part.low,
                            isUpper ? part.high : v,
                            {}};
                for (int k = 0; k < 4; ++k)
                    own.corners[k] = k == i ? part.corners[i]
                                            : placeOf(part.pixel, k & 1 ? own.right : own.left,
                                                      k & 2 ? own.high : own.low);
                parts.push_back(own);
            }
    }

    void join(Part &part) const
    {
        if (!part.coarse)
            return;
        VN_RGBAZO c[4];
        readPart(part, c);
        int next = part.first;
        for (int i = 0; i < 4; ++i)
            if (part.coarse & 1u << i)
                c[i] = parts[next++].colour;
        part.colour = mean(c);
    }

    // Neighbours share those on their edges.
    int32_t placeOf(int32_t pixel, int cellColumn, int cellRow)
    {
        const int cells = division.cells;
        if (cellColumn % cells == 0 && cellRow % cells == 0)
            return parts[pixel].corners[(cellColumn ? 1 : 0) + (cellRow ? 2 : 0)];

        const int32_t column = pixels[pixel].first * cells + cellColumn,
                      row = pixels[pixel].second * cells + cellRow;
        size_t at = uint32_t(column) * 0x9e3779b1u ^ uint32_t(row) * 0x85ebca77u;
        for (at ^= at >> 15;; ++at) {
            int32_t &entry = found[at & (found.size() - 1)];
            if (entry < 0) {
                entry = int32_t(places.size());
                places.push_back({column, row, pixel, cellColumn, cellRow});
                return entry;
            }
            if (places[entry].column == column && places[entry].row == row)
                return entry;
        }
    }

    void colourNewPlaces()
    {
        const size_t known = colours.size(), count = places.size() - known;
        const Place *added = places.data() + known;
        samples.begin(int(count));
        for (size_t i = 0, next; i < count; i = next) {
            const auto [column, row] = pixels[added[i].pixel];
            for (next = i; next < count && added[next].pixel == added[i].pixel; ++next)
                samples.aim(int(next), float(column) + division.place(added[next].cellColumn),
                            float(row) + division.place(added[next].cellRow));
            // What all samples of the pixel meet: to look for them one by one takes as long.
            candidates.visit(column, row, [&](const vn_EyeTriangle &triangle) {
                samples.meet(triangle, int(i), int(next) - 1);
            });
        }
        samples.finish();

        colours.resize(places.size());
        int numbers[vn_mostBundled];
        for (size_t i = 0; i < count; i += vn_mostBundled) {
            const int together = int(std::min<size_t>(vn_mostBundled, count - i));
            std::iota(numbers, numbers + together, int(i));
            samples.colour(numbers, together, &colours[known + i]);
        }
    }

    const Division division;
    const Candidates &candidates;
    const std::pair<int, int> *pixels;
    std::vector<Part> parts;
    std::vector<Place> places;
    std::vector<VN_RGBAZO> colours; // of the places
    std::vector<int32_t> found;     // a hash table of places
    vn_EyeSamples samples;
};

} // namespace

// Of the last picture, for the next one: to touch fresh memory takes as long as to fill it.
static VN_ObjectPool<Candidates> spareCandidates;

struct vn_PixelRefiner::Memory {
    VN_ObjectPool<Candidates>::Lent lent{spareCandidates};
    Candidates &candidates = *lent;
    Refinement refinement{candidates};
    std::vector<std::pair<int, int>> coarse; // pixels
};

vn_PixelRefiner::vn_PixelRefiner(const vn_SpanIndex &spans) : spans(spans) {}
vn_PixelRefiner::~vn_PixelRefiner() = default;

void vn_PixelRefiner::refine(const vn_SampleRows &corners, const vn_SampleRows &pixels, int low, int high)
{
    const VN_ObjectPool<Memory>::Lent memory(spares);
    auto &[lent, candidates, refinement, coarse] = *memory;
    candidates.begin(pixels, low, high);
    coarse.clear();
    for (int row = high; row >= low; --row)
        for (int column = pixels.left; column <= pixels.right; ++column) {
            VN_RGBAZO c[4];
            readCorners(corners, column, row, c);
            const VN_RGBAZO colour = mean(c);
            *pixels.at(column, row) = colour;
            if (VN_ren.maxlevel > 1 && needsRefining(c, colour)) {
                candidates.want(column, row);
                coarse.push_back({column, row});
            }
        }
    if (coarse.empty())
        return;

    candidates.gather(spans);
    for (size_t i = 0; i < coarse.size(); i += refinement.mostPixels())
        refinement.refine(corners, &coarse[i], std::min(refinement.mostPixels(), coarse.size() - i), pixels);
}
