#include "core/render/sampling/sample_refine.h"

#include <math.h>
#include <string.h>

#include <algorithm>
#include <bit>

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
        for (int row = 0; row <= cells; ++row)
            for (int column = 0; column <= cells; ++column) {
                const bool corner = row % cells == 0 && column % cells == 0;
                const bool used = places[row] >= 0 && places[column] >= 0 && !corner;
                samples.push_back(used ? count++ : -1);
            }
    }

    float place(int cell) const { return places[cell]; }
    int middle(int from, int to) const { return int((places[from] + places[to]) / 2 * float(cells)); }
    int sample(int column, int row) const { return samples[row * (cells + 1) + column]; }
    int nbSamples() const { return count; }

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

    int count = 0;
    std::vector<float> places;
    std::vector<int> samples; // numbers of the samples inside and on the edges, -1 for corners
};

class Refinement
{
  public:
    explicit Refinement(const Candidates &candidates)
        : candidates(candidates), inside(size_t(division.cells + 1) * (division.cells + 1))
    {
    }

    void begin(const vn_SampleRows &samples)
    {
        corners = &samples;
        width = corners->right - corners->left + 1;
        for (int i = 0; i < 2; ++i) {
            edges[i].resize(width * division.cells);
            sides[i].assign(division.cells + 1, {});
        }
        inside.assign(inside.size(), {});
    }

    // What other rows find here: nothing. To clear all of it takes longer than to refine a few pixels
    void forget(const std::vector<std::pair<int, int>> &pixels)
    {
        for (const auto &[column, row] : pixels)
            for (std::vector<Entry> &edge : edges)
                for (int cell = 0; cell < division.cells; ++cell)
                    edge[cell * width + size_t(column - corners->left)].column = INT32_MIN;
    }

    // Pixels that are refined one after the other are looked at together.
    static constexpr int mostPixels = 8;
    void look(const std::pair<int, int> *pixels, int count)
    {
        const int cells = division.cells;
        samples.begin(count * division.nbSamples());
        nbAhead = 0;
        for (int i = 0; i < count; ++i)
            candidates.fetch(pixels[i].first, pixels[i].second);
        for (int i = 0; i < count; ++i) {
            moveTo(pixels[i], i);
            for (int r = 0; r <= cells; ++r)
                for (int c = 0; c <= cells; ++c)
                    if (const int number = division.sample(c, r); number >= 0)
                        samples.aim(first + number, float(column) + division.place(c),
                                    float(row) + division.place(r));
            // What all samples of the pixel meet: to look for them one by one takes as long.
            candidates.visit(column, row, [&](const vn_EyeTriangle &triangle) {
                samples.meet(triangle, first, first + division.nbSamples() - 1);
            });
            traceAhead();
        }
        samples.finish();
        int numbers[vn_mostBundled];
        for (int i = 0; i < nbAhead; ++i)
            numbers[i] = ahead[i].number;
        samples.traceSecondary(numbers, nbAhead);
    }

    // The i-th of them
    VN_RGBAZO refine(const std::pair<int, int> &pixel, int i)
    {
        moveTo(pixel, i);
        return colour(0, division.cells, 0, division.cells);
    }

  private:
    void moveTo(const std::pair<int, int> &pixel, int i)
    {
        column = pixel.first;
        row = pixel.second;
        first = i * division.nbSamples();
    }

    // A sample that has its colour, by its place in cells
    struct Entry {
        int32_t column = INT32_MIN, row;
        VN_RGBAZO colour;

        bool isAt(int32_t atColumn, int32_t atRow) const { return column == atColumn && row == atRow; }
    };

    // Pixels share the samples on their edges: a whole row with those below, a side with the one to the right.
    Entry &entryOf(int cellColumn, int cellRow)
    {
        const int cells = division.cells;
        if (cellRow % cells == 0)
            return edges[(row + cellRow / cells) & 1][cellColumn * width + size_t(column - corners->left)];
        if (cellColumn % cells == 0)
            return sides[(column + cellColumn / cells) & 1][cellRow];
        return inside[cellRow * cells + cellColumn];
    }

    VN_RGBAZO colour(int left, int right, int low, int high)
    {
        const int columns[4] = {left, right, left, right}, rows[4] = {low, low, high, high};
        VN_RGBAZO c[4];
        for (int i = 0; i < 4; ++i)
            c[i] = sample(columns[i], rows[i]);
        const VN_RGBAZO middle = mean(c);
        if (high - low <= 1 || !isSharp(middle))
            return middle;

        const int h = division.middle(left, right), v = division.middle(low, high);
        const unsigned coarse = differing(c, middle);
        for (int i = 0; i < 4; ++i)
            if (coarse & 1u << i) {
                const bool isRight = i & 1, isUpper = i & 2;
                c[i] = colour(isRight ? h : left, isRight ? right : h, isUpper ? v : low, isUpper ? high : v);
            }
        return coarse ? mean(c) : middle;
    }

    // The samples that `colour` will ask for first, unless a neighbour has them
    void traceAhead()
    {
        VN_RGBAZO c[4];
        readCorners(*corners, column, row, c);
        const VN_RGBAZO middle = mean(c);
        const int cells = division.cells, half = division.middle(0, cells);
        const unsigned coarse = differing(c, middle);
        for (int i = 0; i < 4; ++i)
            if (coarse & 1u << i)
                for (int corner = 0; corner < 4; ++corner)
                    traceAhead(i & 1 ? (corner & 1 ? cells : half) : (corner & 1 ? half : 0),
                               i & 2 ? (corner & 2 ? cells : half) : (corner & 2 ? half : 0));
    }

    void traceAhead(int cellColumn, int cellRow)
    {
        const int number = division.sample(cellColumn, cellRow);
        const int placeColumn = column * division.cells + cellColumn,
                  placeRow = row * division.cells + cellRow;
        if (number < 0 || nbAhead == vn_mostBundled ||
            entryOf(cellColumn, cellRow).isAt(placeColumn, placeRow))
            return;
        for (int i = 0; i < nbAhead; ++i)
            if (ahead[i].column == placeColumn && ahead[i].row == placeRow)
                return;
        ahead[nbAhead++] = {placeColumn, placeRow, first + number};
    }

    VN_RGBAZO sample(int cellColumn, int cellRow)
    {
        const int cells = division.cells;
        const int number = division.sample(cellColumn, cellRow);
        if (number < 0)
            return *corners->at(column + cellColumn / cells, row + cellRow / cells);

        const int placeColumn = column * cells + cellColumn, placeRow = row * cells + cellRow;
        Entry &entry = entryOf(cellColumn, cellRow);
        if (!entry.isAt(placeColumn, placeRow))
            entry = {placeColumn, placeRow, samples.colour(first + number)};
        return entry.colour;
    }

    const Division division;
    const Candidates &candidates;
    const vn_SampleRows *corners;
    size_t width;                                  // of their rows
    std::vector<Entry> edges[2], sides[2], inside; // edges: by cell, then by column

    int column, row, first; // the pixel in hand, and its first sample
    vn_EyeSamples samples;
    struct {
        int32_t column, row, number;
    } ahead[vn_mostBundled];
    int nbAhead = 0;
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
    refinement.begin(corners);
    for (size_t i = 0; i < coarse.size(); i += Refinement::mostPixels) {
        const int count = int(std::min<size_t>(Refinement::mostPixels, coarse.size() - i));
        refinement.look(&coarse[i], count);
        for (int k = 0; k < count; ++k) {
            const auto &[column, row] = coarse[i + size_t(k)];
            *pixels.at(column, row) = refinement.refine({column, row}, k);
        }
    }
    refinement.forget(coarse);
}
