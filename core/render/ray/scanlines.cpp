#include "core/render/ray/scanlines.h"

#include <algorithm>

#include "core/render/arena.h"
#include "core/render/rencontrol.h"
#include "core/render/render_flags.h"
#include "core/render/rendertri.h"
#include "core/render/ray/slice.h"
#include "core/system/parallel.h"

static constexpr int64_t piece = 16384;   // triangles that a thread takes at once
static constexpr float nothing = 0.0001f; // scanlines

// Far outside the picture numbers are too large for whole ones.
static int whole(float value)
{
    return int(std::clamp(value, -1.0f, 1e6f));
}

// The highest scanline of what begins at y
static int scanlineBelow(float y)
{
    return std::min(whole(y), whole(VN_database.winYMax));
}

// A side of a triangle, from its upper end
struct Side {
    float x, y, step; // per scanline down

    Side(const VN_Pspoint &top, const VN_Pspoint &bottom)
        : x(top.x), y(top.y), step((bottom.x - top.x) / (top.y - bottom.y))
    {
    }
    float at(float scanline) const { return x + (y - scanline) * step; }
};

static slice boxSlice(const tn &triangle, float left, float right, float bottom)
{
    slice span = {};
    span.left = left;
    span.right = right + 1;
    span.last = whole(bottom);
    span.triangle = const_cast<tn *>(&triangle);
    return span;
}

static slice sideSlice(const tn &triangle, const Side &left, const Side &right, int first, int last)
{
    slice span = {};
    span.left = left.at(float(first));
    span.leftStep = left.step;
    span.right = right.at(float(first)) + 1;
    span.rightStep = right.step;
    span.last = last;
    span.triangle = const_cast<tn *>(&triangle);
    return span;
}

// A part between two scanlines: where it is low, its box will do. Calls emit(first scanline, slice).
template <class Emit>
static void filePart(const tn &triangle, const Side &left, const Side &right, float top, float bottom,
                     int first, int last, Emit emit)
{
    if (first < last)
        return; // above the window
    if (top - bottom >= 2)
        return emit(first, sideSlice(triangle, left, right, first, last));
    emit(first, boxSlice(triangle, std::min(left.at(top), left.at(bottom)),
                         std::max(right.at(top), right.at(bottom)), float(last)));
}

// For samples that lie on scanlines
template <class Emit>
static void fileBySides(const tn &triangle, VN_Pspoint (&p)[3], Emit emit)
{
    std::sort(p, p + 3, [](const VN_Pspoint &a, const VN_Pspoint &b) { return a.y > b.y; });
    const auto &[top, middle, bottom] = p;
    const Side whole_(top, bottom);
    const int first = scanlineBelow(top.y + 1), last = whole(bottom.y);
    if (middle.y - bottom.y < nothing) {
        const Side other(top, middle);
        const bool isRight = middle.x >= bottom.x;
        return filePart(triangle, isRight ? whole_ : other, isRight ? other : whole_, top.y, bottom.y, first,
                        last, emit);
    }
    if (top.y - middle.y < nothing) {
        const Side other(middle, bottom);
        const bool isRight = middle.x >= top.x;
        return filePart(triangle, isRight ? whole_ : other, isRight ? other : whole_, top.y, bottom.y, first,
                        last, emit);
    }

    const Side upper(top, middle), lower(middle, bottom);
    const bool isRight = middle.x >= whole_.at(middle.y);
    filePart(triangle, isRight ? whole_ : upper, isRight ? upper : whole_, top.y, middle.y, first,
             whole(middle.y + 1), emit);
    if (middle.y >= 0)
        filePart(triangle, isRight ? whole_ : lower, isRight ? lower : whole_, middle.y, bottom.y,
                 scanlineBelow(middle.y), last, emit);
}

// Calls emit for the slices of a triangle, at most two. False: it isn't seen
template <class Emit>
static bool file(const tn &triangle, vn_Seen *seen, Emit emit)
{
    if (triangle.renderFlags & (VN_RENDER_HIDDEN_FROM_EYE | VN_RENDER_DEGENERATE))
        return false;

    VN_Pspoint p[3] = {triangle.vertex[0]->screen, triangle.vertex[1]->screen, triangle.vertex[2]->screen};
    const auto [left, right] = std::minmax({p[0].x, p[1].x, p[2].x});
    const auto [low, high] = std::minmax({p[0].y, p[1].y, p[2].y});
    const VN_FrameState &frame = VN_database;
    const float edge = VN_ren.antalias ? 1 : 0;
    if (!(left <= frame.winXMax + edge && frame.winXMin <= right && low <= frame.winYMax + edge &&
          frame.winYMin <= high))
        return false;

    seen->add(left, right, low, high);
    if (high - low < nothing)
        return true;
    if (VN_ren.antalias) {
        slice box = boxSlice(triangle, left, right, std::min(low, frame.winYMax));
        box.leftStep = low;
        box.rightStep = high;
        emit(scanlineBelow(high + 1), box);
    } else if (high - low < 2) {
        emit(scanlineBelow(high + 1), boxSlice(triangle, left, right, std::min(low, frame.winYMax)));
    } else {
        fileBySides(triangle, p, emit);
    }
    return true;
}

void vn_Seen::add(float left, float right, float low, float high)
{
    extent[0] = std::min(extent[0], left);
    extent[1] = std::max(extent[1], right);
    extent[2] = std::min(extent[2], low);
    extent[3] = std::max(extent[3], high);
    ++triangles;
}

void vn_Seen::report() const
{
    float *bound = VN_database.screenBound;
    for (int i = 0; i < 4; i += 2) {
        bound[i] = std::min(bound[i], extent[i]);
        bound[i + 1] = std::max(bound[i + 1], extent[i + 1]);
    }
    VN_stats.visible += triangles;
    VN_stats.slices += slices;
}

// ---- One by one

void vn_fileByScanline(const tn *triangles, int64_t count)
{
    vn_Seen seen;
    for (const tn *triangle = triangles; triangle < triangles + count; ++triangle)
        file(*triangle, &seen, [&](int first, const slice &span) {
            slice *kept = vn_fromArena<slice>(1);
            *kept = span;
            kept->next = VN_database.bins[first];
            VN_database.bins[first] = kept;
            ++seen.slices;
        });
    seen.report();
}

// ---- Many at once

int vn_slicesPerTriangle()
{
    return VN_ren.antalias ? 1 : 2;
}

void vn_ScanlineChains::begin(slice *memory)
{
    room = memory;
    const auto nbBins = size_t(VN_database.winYMax) + 1;
    first.assign(nbBins, nullptr);
    last.assign(nbBins, nullptr);
}

void vn_ScanlineChains::add(const tn &triangle)
{
    file(triangle, &seen, [this](int scanline, const slice &span) {
        *room = span;
        room->next = first[size_t(scanline)];
        if (!room->next)
            last[size_t(scanline)] = room;
        first[size_t(scanline)] = room++;
        ++seen.slices;
    });
}

void vn_ScanlineChains::putBeforeOthers(int64_t firstScanline, int64_t end) const
{
    for (int64_t i = firstScanline; i < std::min(end, int64_t(first.size())); ++i)
        if (first[i]) {
            last[i]->next = VN_database.bins[i];
            VN_database.bins[i] = first[i];
        }
}
