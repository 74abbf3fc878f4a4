#include "platform/gl/point_arrays.h"

#include <algorithm>

#include "platform/gl/call.h"
#include "platform/gl/raster.h"

// First all points are placed, then each processor takes a band of rows and draws there what reaches into it, in the order of
// the calls.
namespace gl
{

static constexpr int BAND = 32;
static constexpr size_t PART = 1 << 12; // of an array, as much as one processor takes at a time

static thread_local int openBatches = 0;

// ---- Collecting ----

static PointDraw drawOf(Window &window, const Points &points, Target &&to)
{
    return {points, VertexStage(window), frameOf(window), std::move(to), window.colour(), nullptr, 0, 0, 0};
}

static void add(Window &window, PointDraw &&draw)
{
    Waiting &waiting = *window.waiting;
    if (!waiting.targets.empty() || !waiting.arrays.empty())
        drawWaiting(window); // triangles from before
    waiting.points.push_back(std::move(draw));
    if (!openBatches)
        drawWaiting(window);
}

static void drawOneByOne(const Points &points, const int32_t *course, size_t length)
{
    bgnline();
    for (size_t i = 0; i < length; i++) {
        if (course[i] < 0) {
            endline();
            bgnline();
        } else if (static_cast<size_t>(course[i]) < points.count) {
            v3f(reinterpret_cast<const float *>(reinterpret_cast<const char *>(points.first) +
                                                static_cast<size_t>(course[i]) * points.stride));
        }
    }
    endline();
}

void drawlines(const Points &points, const int32_t *course, size_t length)
{
    {
        const Held window;
        if (!window || !length)
            return;
        Target to = target(*window, LINES);
        const bool isPlain =
            to.plain() && to.grain == 1 && !to.rgb && !window->lineStyle && window->lineWidth <= 1;
        if (isPlain && !thread().watched && !thread().picking.buffer) {
            PointDraw draw = drawOf(*window, points, std::move(to));
            draw.course = course;
            draw.length = length;
            return add(*window, std::move(draw));
        }
    }
    drawOneByOne(points, course, length);
}

void drawsquares(const Points &points, int size)
{
    const Held window;
    if (!window || thread().picking.buffer || thread().object)
        return;
    PointDraw draw = drawOf(*window, points, target(*window, TEXT));
    draw.size = size;
    add(*window, std::move(draw));
}

PointBatch::PointBatch() : window(thread().window)
{
    openBatches++;
}

PointBatch::~PointBatch()
{
    if (--openBatches)
        return;
    const auto lock = lockScreen();
    if (Window *drawn = screen().find(window); drawn && !drawn->waiting->points.empty())
        drawWaiting(*drawn);
}

// ---- Placing ----

static Point clipPlace(const PointDraw &draw, size_t number)
{
    const auto *at = reinterpret_cast<const float *>(reinterpret_cast<const char *>(draw.points.first) +
                                                     number * draw.points.stride);
    return draw.stage.place(at[0], at[1], at[2]);
}

static uint8_t outcode(const Point &at)
{
    uint8_t outside = 0;
    for (int plane = 0; plane < CUTS; plane++)
        outside |= static_cast<uint8_t>(!(cutDistance(at, plane) >= 0) << plane);
    return outside;
}

namespace
{
struct Part {
    PointDraw *draw;
    size_t from, end;
    int low, high; // rows that it reaches into
};
} // namespace

static void placePart(const Part &part, std::vector<PlacedPoint, Uncleared<PlacedPoint>> &places)
{
    const PointDraw &draw = *part.draw;
    for (size_t i = part.from; i < part.end; i++) {
        const Point at = clipPlace(draw, i);
        PlacedPoint &placed = places[draw.firstPlace + i];
        placed.outside = outcode(at);
        placed.isPlaced = place(draw.frame, at, placed.spot);
    }
}

static std::vector<Part> partsOf(std::vector<PointDraw> &draws, bool ofCourses)
{
    std::vector<Part> parts;
    for (PointDraw &draw : draws) {
        const size_t count = ofCourses && draw.course ? draw.length : draw.points.count;
        for (size_t from = 0; from < count; from += PART)
            parts.push_back({&draw, from, std::min(from + PART, count), 0, 0});
    }
    return parts;
}

// ---- Pixels ----

namespace
{
// The points of one draw by their numbers; null: a break, or no such point
struct Places {
    const PointDraw &draw;
    const PlacedPoint *first;

    const PlacedPoint *at(size_t step) const
    {
        const int32_t number = draw.course[step];
        return number >= 0 && static_cast<size_t>(number) < draw.points.count ? first + number : nullptr;
    }
};
} // namespace

// Lines that are cut may lie in any row.
static void findRows(Part &part, const Places &places)
{
    part.low = INT32_MAX;
    part.high = INT32_MIN;
    const int margin = part.draw->size;
    const auto reach = [&](const PlacedPoint &point) {
        part.low = std::min(part.low, point.spot.row() - margin);
        part.high = std::max(part.high, point.spot.row() + margin);
    };
    const bool isLine = part.draw->course;
    for (size_t i = isLine && part.from ? part.from - 1 : part.from; i < part.end; i++) {
        const PlacedPoint *point = isLine ? places.at(i) : places.first + i;
        if (isLine && point && (point->outside || !point->isPlaced)) {
            part.low = INT32_MIN;
            part.high = INT32_MAX;
            return;
        }
        if (point && point->isPlaced)
            reach(*point);
    }
}

static void drawSegments(const Part &part, const Places &places, const Target &to)
{
    const PointDraw &draw = *part.draw;
    const PlacedPoint *last = part.from ? places.at(part.from - 1) : nullptr;
    for (size_t i = part.from; i < part.end; i++) {
        const PlacedPoint *const from = last, *const end = places.at(i);
        // A number without a point is passed over.
        last = end || draw.course[i] < 0 ? end : last;
        if (!from || !end || from->outside & end->outside)
            continue;
        if (!(from->outside | end->outside)) {
            const int a = from->spot.row(), b = end->spot.row();
            if (from->isPlaced && end->isPlaced && std::max(a, b) >= to.box.bottom &&
                std::min(a, b) <= to.box.top)
                drawPlainLine(to, from->spot, end->spot, draw.colour);
            continue;
        }
        Vertex a = {}, b = {};
        a.at = clipPlace(draw, static_cast<size_t>(from - places.first));
        b.at = clipPlace(draw, static_cast<size_t>(end - places.first));
        Spot cutFrom, cutEnd;
        if (cutLine(a, b) && place(draw.frame, a.at, cutFrom) && place(draw.frame, b.at, cutEnd))
            drawPlainLine(to, cutFrom, cutEnd, draw.colour);
    }
}

static void drawSquares(const Part &part, const Places &places, const Target &to)
{
    const int size = part.draw->size;
    for (size_t i = part.from; i < part.end; i++) {
        const PlacedPoint &point = places.first[i];
        if (!point.isPlaced)
            continue;
        const int left = point.spot.column() - size / 2, low = point.spot.row() - size / 2;
        fill(to, {left, left + size - 1, low, low + size - 1}, part.draw->colour,
             static_cast<int>(point.spot.z));
    }
}

void drawPointArrays(Window &window)
{
    Waiting &waiting = *window.waiting;
    if (waiting.points.empty())
        return;
    std::vector<PointDraw> draws;
    draws.swap(waiting.points);

    size_t count = 0, work = 0;
    for (PointDraw &draw : draws) {
        draw.firstPlace = count;
        count += draw.points.count;
        work += draw.points.count + draw.length;
    }
    std::vector<PlacedPoint, Uncleared<PlacedPoint>> &places = waiting.places;
    places.resize(count);

    // Little work is done sooner than a thread starts.
    constexpr size_t ENOUGH = 1 << 13;
    const auto share = [work](size_t times, const std::function<void(size_t)> &act) {
        if (work >= ENOUGH)
            return shareOut(times, act);
        for (size_t i = 0; i < times; i++)
            act(i);
    };
    const std::vector<Part> points = partsOf(draws, false);
    share(points.size(), [&](size_t i) { placePart(points[i], places); });

    std::vector<Part> parts = partsOf(draws, true);
    const auto placesOf = [&places](const Part &part) {
        return Places{*part.draw, places.data() + part.draw->firstPlace};
    };
    share(parts.size(), [&](size_t i) { findRows(parts[i], placesOf(parts[i])); });

    const int rows = work >= ENOUGH ? BAND : window.height;
    share(static_cast<size_t>((window.height + rows - 1) / rows), [&](size_t band) {
        const int bottom = static_cast<int>(band) * rows, top = bottom + rows - 1;
        const PointDraw *present = nullptr;
        Target to;
        for (const Part &part : parts) {
            if (part.high < bottom || part.low > top)
                continue;
            if (present != part.draw) {
                present = part.draw;
                to = present->to;
                to.box.bottom = std::max(to.box.bottom, bottom);
                to.box.top = std::min(to.box.top, top);
            }
            if (!to.box.empty())
                (present->course ? drawSegments : drawSquares)(part, placesOf(part), to);
        }
    });
    places.clear();
    changeRows(window, 0, window.height - 1);
}

} // namespace gl
