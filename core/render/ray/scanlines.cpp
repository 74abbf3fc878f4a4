#include "core/render/ray/scanlines.h"

#include <algorithm>
#include <mutex>

#include "core/geometry/render_triangle.h"
#include "core/matter/render/rencontrol.h"
#include "core/render/arena.h"
#include "core/render/render_flags.h"

static constexpr float leastHeight = 0.0001f; // in scanlines

// Rounds towards 0. Positions far outside the picture are limited, since they may not fit into an integer.
static int toInteger(float value)
{
    return int(std::clamp(value, -1.0f, 1e6f));
}

// The highest scanline of a part that begins at y
static int scanlineBelow(float y)
{
    return std::min(toInteger(y), toInteger(VN_database.winYMax));
}

// A side of a triangle; x and y are its upper end
struct Side {
    float x, y, step; // per scanline down

    Side(const VN_Pspoint &top, const VN_Pspoint &bottom)
        : x(top.x), y(top.y), step((bottom.x - top.x) / (top.y - bottom.y))
    {
    }
    float columnAt(float scanline) const { return x + (y - scanline) * step; }
};

static vn_SampleSpan boxSpan(const tn &triangle, float left, float right, int first, float bottom)
{
    return {{{left, right + 1, 0, 0}}, first, toInteger(bottom), const_cast<tn *>(&triangle)};
}

static vn_SampleSpan sideSpan(const tn &triangle, const Side &left, const Side &right, int first, int last)
{
    return {{{left.columnAt(float(first)), right.columnAt(float(first)) + 1, left.step, right.step}},
            first,
            last,
            const_cast<tn *>(&triangle)};
}

vn_SampleWindow vn_touchedPixels(float left, float right, float low, float high)
{
    // Positions are rounded, which must not open gaps between triangles, so the boxes are slightly enlarged.
    constexpr float margin = 0.01f;
    using Sides = float __attribute__((vector_size(16)));
    using Integers = int32_t __attribute__((vector_size(16)));
    const Sides sides = Sides{left, right, low, high} + Sides{-margin, margin, -margin, margin};
    const Sides limited = sides < -1e6f ? -1e6f : sides > 1e6f ? 1e6f : sides;
    const Integers integers = __builtin_convertvector(limited, Integers);
    const Integers floors =
        integers + (__builtin_convertvector(integers, Sides) > limited); // floor(): true is -1
    return {floors[0], floors[1], floors[2], floors[3]};
}

// Calls emit(span) for a part of a triangle between two scanlines; for a low part, the span is its box.
template <class Emit>
static void coverPart(const tn &triangle, const Side &left, const Side &right, float top, float bottom,
                      int first, int last, Emit emit)
{
    if (first < last)
        return; // the part lies above the window
    if (top - bottom >= 2)
        return emit(sideSpan(triangle, left, right, first, last));
    emit(boxSpan(triangle, std::min(left.columnAt(top), left.columnAt(bottom)),
                 std::max(right.columnAt(top), right.columnAt(bottom)), first, float(last)));
}

// For samples that lie on scanlines: the triangle is split at its middle corner
template <class Emit>
static void coverBySides(const tn &triangle, VN_Pspoint (&p)[3], Emit emit)
{
    std::sort(p, p + 3, [](const VN_Pspoint &a, const VN_Pspoint &b) { return a.y > b.y; });
    const auto &[top, middle, bottom] = p;
    const Side longSide(top, bottom);
    const int first = scanlineBelow(top.y + 1), last = toInteger(bottom.y);
    if (middle.y - bottom.y < leastHeight) {
        const Side other(top, middle);
        const bool isRight = middle.x >= bottom.x;
        return coverPart(triangle, isRight ? longSide : other, isRight ? other : longSide, top.y, bottom.y,
                         first, last, emit);
    }
    if (top.y - middle.y < leastHeight) {
        const Side other(middle, bottom);
        const bool isRight = middle.x >= top.x;
        return coverPart(triangle, isRight ? longSide : other, isRight ? other : longSide, top.y, bottom.y,
                         first, last, emit);
    }

    const Side upper(top, middle), lower(middle, bottom);
    const bool isRight = middle.x >= longSide.columnAt(middle.y);
    coverPart(triangle, isRight ? longSide : upper, isRight ? upper : longSide, top.y, middle.y, first,
              toInteger(middle.y + 1), emit);
    if (middle.y >= 0)
        coverPart(triangle, isRight ? longSide : lower, isRight ? lower : longSide, middle.y, bottom.y,
                  scanlineBelow(middle.y), last, emit);
}

// Calls emit for each span of a triangle; there are at most two
template <class Emit>
static void cover(const tn &triangle, vn_BinnedTriangles *seen, Emit emit)
{
    if (triangle.renderFlags & (VN_RENDER_HIDDEN_FROM_EYE | VN_RENDER_DEGENERATE))
        return;

    VN_Pspoint p[3] = {triangle.vertex[0]->screen, triangle.vertex[1]->screen, triangle.vertex[2]->screen};
    const auto [left, right] = std::minmax({p[0].x, p[1].x, p[2].x});
    const auto [low, high] = std::minmax({p[0].y, p[1].y, p[2].y});
    const VN_FrameState &frame = VN_database;
    const float edge = VN_ren.antalias ? 1 : 0;
    if (!(left <= frame.winXMax + edge && frame.winXMin <= right && low <= frame.winYMax + edge &&
          frame.winYMin <= high))
        return;

    seen->add(left, right, low, high);
    if (high - low < leastHeight)
        return;
    if (high - low >= 2 && !VN_ren.antalias)
        return coverBySides(triangle, p, emit);

    vn_SampleSpan box = boxSpan(triangle, left, right, scanlineBelow(high + 1), std::min(low, frame.winYMax));
    if (VN_ren.antalias)
        box.pixels = vn_touchedPixels(left, right, low, high);
    emit(box);
}

void vn_BinnedTriangles::add(float left, float right, float low, float high)
{
    extent[0] = std::min(extent[0], left);
    extent[1] = std::max(extent[1], right);
    extent[2] = std::min(extent[2], low);
    extent[3] = std::max(extent[3], high);
    ++triangles;
}

void vn_BinnedTriangles::report() const
{
    float *bound = VN_database.screenBound;
    for (int i = 0; i < 4; i += 2) {
        bound[i] = std::min(bound[i], extent[i]);
        bound[i + 1] = std::max(bound[i + 1], extent[i + 1]);
    }
    VN_stats.visible += triangles;
    VN_stats.slices += spans;
}

// ---- Pieces

// Sorts spans by scanline, and stores them in the frame's memory; any thread may call it
static vn_SpanPiece *makePiece(const vn_SampleSpan *spans, int64_t count)
{
    if (count == 0)
        return nullptr;

    // The number of spans that begin on each scanline; later the number of those above it
    std::vector<int32_t> above(size_t(VN_database.winYMax) + 2);
    for (int64_t i = 0; i < count; ++i)
        ++above[size_t(spans[i].first)];
    const auto nbRuns = int32_t(above.size()) - int32_t(std::count(above.begin(), above.end(), 0));

    static std::mutex arenaMutex;
    vn_SampleSpan *sorted;
    vn_SpanRun *run;
    vn_SpanPiece *piece;
    {
        const std::lock_guard guard(arenaMutex);
        sorted = vn_fromArena<vn_SampleSpan>(count);
        run = vn_fromArena<vn_SpanRun>(nbRuns);
        piece = vn_fromArena<vn_SpanPiece>(1);
    }
    *piece = {run, nbRuns, /*before=*/nullptr};

    int32_t sum = 0;
    for (auto scanline = int32_t(above.size()) - 1; scanline >= 0; --scanline)
        if (const int32_t nbSpans = above[size_t(scanline)]) {
            *run++ = {sorted + sum, nbSpans, scanline};
            above[size_t(scanline)] = sum;
            sum += nbSpans;
        }
    for (int64_t i = count - 1; i >= 0; --i)
        sorted[above[size_t(spans[i].first)]++] = spans[i];
    return piece;
}

void vn_SpanGatherer::add(const tn &triangle, vn_BinnedTriangles *seen)
{
    cover(triangle, seen, [&](const vn_SampleSpan &span) {
        spans.push_back(span);
        ++seen->spans;
    });
}

vn_SpanPiece *vn_SpanGatherer::finish()
{
    vn_SpanPiece *piece = makePiece(spans.data(), int64_t(spans.size()));
    spans.clear();
    return piece;
}

static void append(vn_SpanPiece *piece)
{
    if (!piece)
        return;
    piece->before = VN_database.spans->last;
    VN_database.spans->last = piece;
}

// ---- Binning

static constexpr int32_t mostWaiting = 4096;

vn_BinnedSpans *vn_newBinnedSpans()
{
    auto *spans = vn_fromArena<vn_BinnedSpans>(1);
    *spans = {/*last=*/nullptr, vn_fromArena<vn_SampleSpan>(mostWaiting), /*nbWaiting=*/0};
    return spans;
}

const vn_SpanPiece *vn_binWaitingSpans()
{
    vn_BinnedSpans &binned = *VN_database.spans;
    append(makePiece(binned.waiting, binned.nbWaiting));
    binned.nbWaiting = 0;
    return binned.last;
}

void vn_binSpan(const vn_SampleSpan &span)
{
    vn_BinnedSpans &binned = *VN_database.spans;
    if (binned.nbWaiting == mostWaiting)
        vn_binWaitingSpans();
    binned.waiting[binned.nbWaiting++] = span;
}

void vn_binByScanline(const tn *triangles, int64_t count)
{
    vn_BinnedTriangles seen;
    for (const tn *triangle = triangles; triangle < triangles + count; ++triangle)
        cover(*triangle, &seen, [&](const vn_SampleSpan &span) {
            vn_binSpan(span);
            ++seen.spans;
        });
    seen.report();
}

void vn_binSpanPiece(vn_SpanPiece *piece)
{
    vn_binWaitingSpans(); // ends the piece of single spans, which comes before
    append(piece);
}
