#include "platform/gl/point_arrays.h"

#include <algorithm>
#include <cstring>

#include "platform/gl/call.h"
#include "platform/gl/extent.h"
#include "platform/gl/raster.h"

// Lines that leave the same pixels in any order are drawn by all processors at once, each a few arrays from their points to
// their pixels. Of all else the points are placed first; then each processor takes a band of rows, and draws there what reaches
// into it, in the order of the calls.
namespace gl
{

static constexpr int BAND = 32;
static constexpr size_t WORTH_SHARING = 1 << 13; // little work is done sooner than a thread starts
static constexpr size_t PART = 1 << 12;          // of an array, as much as one processor takes at a time

static thread_local int openBatches = 0;

// ---- Collecting ----

static PointDraw drawOf(Window &window, const Points &points, Target &&to)
{
    return {points, clipMatrix(window), frameOf(window), std::move(to), window.colour()};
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

static bool drawsPlainLines(const Window &window, const Target &to)
{
    return to.plain() && to.grain == 1 && !to.rgb && !window.lineStyle && window.lineWidth <= 1 &&
           !thread().watched && !thread().picking.buffer;
}

bool batchIsOpen()
{
    return openBatches > 0;
}

static bool isSame(const Box &a, const Box &b)
{
    return a.left == b.left && a.right == b.right && a.bottom == b.bottom && a.top == b.top;
}

// Whether lines can go on with those of the last draw
static bool continues(const PointDraw &last, const PointDraw &next)
{
    return !last.ownCourse.empty() && last.colour == next.colour && last.to.mask == next.to.mask &&
           last.to.buffers == next.to.buffers && last.to.pixels[0] == next.to.pixels[0] &&
           isSame(last.to.box, next.to.box) && isSame(last.frame.viewport, next.frame.viewport) &&
           std::memcmp(&last.clip, &next.clip, sizeof last.clip) == 0;
}

bool joinBatch(Window &window, const Shape &shape)
{
    const std::vector<GivenVertex> &given = shape.given;
    if (!openBatches || given.empty() || thread().extent)
        return false;
    Target to = target(window, LINES);
    const uint32_t colour = given.front().state.colour;
    if (!drawsPlainLines(window, to) ||
        !std::ranges::all_of(given, [=](const GivenVertex &v) { return v.state.colour == colour; }))
        return false;

    PointDraw draw = drawOf(window, {}, std::move(to));
    draw.colour = colour;
    Waiting &waiting = *window.waiting;
    if (waiting.points.empty() || !continues(waiting.points.back(), draw))
        add(window, std::move(draw));
    PointDraw &into = waiting.points.back();
    const auto first = static_cast<int32_t>(into.ownPoints.size());
    for (const GivenVertex &v : given) {
        into.ownCourse.push_back(static_cast<int32_t>(into.ownPoints.size()));
        into.ownPoints.push_back({v.x, v.y, v.z});
    }
    if (shape.kind == CLOSED_LINE && given.size() > 2)
        into.ownCourse.push_back(first);
    into.ownCourse.push_back(-1);
    return true;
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

static void drawStyled(Window &window, const Points &points, const int32_t *course, size_t length);

static Point clipPlace(const PointDraw &draw, size_t number)
{
    const auto *at = reinterpret_cast<const float *>(reinterpret_cast<const char *>(draw.points.first) +
                                                     number * draw.points.stride);
    return Point{at[0], at[1], at[2], 1} * draw.clip;
}

static void measure(const Window &window, const Points &points, int margin)
{
    const PointDraw draw = {points, clipMatrix(window), {}, {}, 0};
    for (size_t i = 0; i < points.count && thread().extent->isKnown; i++)
        thread().extent->add(window, clipPlace(draw, i), margin);
}

void drawlines(const Points &points, const int32_t *course, size_t length)
{
    {
        const Held window;
        if (!window || !length)
            return;
        if (thread().extent)
            return measure(*window, points, 0);
        Target to = target(*window, LINES);
        if (drawsPlainLines(*window, to)) {
            PointDraw draw = drawOf(*window, points, std::move(to));
            draw.course = course;
            draw.length = length;
            return add(*window, std::move(draw));
        }
        const bool isLarge = length >= WORTH_SHARING && (to.grain == 1 || to.depth);
        if (isLarge && !window->lineStyle && !thread().watched && !thread().picking.buffer)
            return drawStyled(*window, points, course, length);
    }
    drawOneByOne(points, course, length);
}

void drawsquares(const Points &points, int size)
{
    const Held window;
    if (!window || thread().picking.buffer || thread().object)
        return;
    if (thread().extent)
        return measure(*window, points, size);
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

static void placePoints(const PointDraw &draw, size_t from, size_t end, PlacedPoint *places)
{
    for (size_t i = from; i < end; i++) {
        const Point at = clipPlace(draw, i);
        Spot spot = {};
        const bool isPlaced = place(draw.frame, at, spot);
        places[i] = {spot.x, spot.y, outcode(at), isPlaced};
    }
}

static void addParts(std::vector<Part> &parts, PointDraw &draw, size_t count)
{
    for (size_t from = 0; from < count; from += PART)
        parts.push_back({&draw, from, std::min(from + PART, count), 0, 0});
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
        part.low = std::min(part.low, point.row() - margin);
        part.high = std::max(part.high, point.row() + margin);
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
            const int a = from->row(), b = end->row();
            if (from->isPlaced && end->isPlaced && std::max(a, b) >= to.box.bottom &&
                std::min(a, b) <= to.box.top)
                drawSharedLine(to, from->spot(), end->spot(), draw.colour);
            continue;
        }
        Vertex a = {}, b = {};
        a.at = clipPlace(draw, static_cast<size_t>(from - places.first));
        b.at = clipPlace(draw, static_cast<size_t>(end - places.first));
        Spot cutFrom, cutEnd;
        if (cutLine(a, b) && place(draw.frame, a.at, cutFrom) && place(draw.frame, b.at, cutEnd))
            drawSharedLine(to, cutFrom, cutEnd, draw.colour);
    }
}

static void drawSquares(const Part &part, const Places &places, const Target &to)
{
    const int size = part.draw->size;
    for (size_t i = part.from; i < part.end; i++) {
        Spot spot;
        if (!places.first[i].isPlaced || !place(part.draw->frame, clipPlace(*part.draw, i), spot))
            continue;
        const int left = spot.column() - size / 2, low = spot.row() - size / 2;
        fill(to, {left, left + size - 1, low, low + size - 1}, part.draw->colour, static_cast<int>(spot.z));
    }
}

// ---- In which order ----

namespace
{
// Draws into the same planes
struct Layer {
    uint32_t mask, colour;
    bool isOneColour; // and of lines alone: their order doesn't matter
    std::vector<PointDraw *> draws;
};
} // namespace

// Layers share no planes, so that they can be drawn one after the other.
static std::vector<Layer> layersOf(std::vector<PointDraw> &draws)
{
    std::vector<Layer> layers;
    for (PointDraw &draw : draws) {
        const auto shares = [&draw](const Layer &layer) { return layer.mask & draw.to.mask; };
        auto layer = std::ranges::find_if(layers, shares);
        const bool isSimple = draw.to.plain() && draw.to.buffers == draws[0].to.buffers &&
                              draw.to.pixels[0] == draws[0].to.pixels[0];
        if (layer == layers.end() && isSimple) {
            layer = layers.insert(layers.end(), {draw.to.mask, draw.colour & draw.to.mask, true, {}});
        } else if (!isSimple || layer->mask != draw.to.mask) {
            // Between others' planes, or with more to heed than these: all in the order of the calls
            Layer all = {~0u, 0, false, {}};
            for (PointDraw &each : draws)
                all.draws.push_back(&each);
            return {all};
        }
        layer->isOneColour &= draw.course && layer->colour == (draw.colour & draw.to.mask);
        layer->draws.push_back(&draw);
    }
    return layers;
}

static size_t workOf(const PointDraw &draw)
{
    return draw.points.count + draw.length;
}

static void share(size_t work, size_t times, const std::function<void(size_t)> &act)
{
    if (work >= WORTH_SHARING)
        return shareOut(times, act);
    for (size_t i = 0; i < times; i++)
        act(i);
}

static void placeAll(const std::vector<PointDraw *> &draws, size_t work, PlacedPoints &places)
{
    std::vector<Part> parts;
    size_t count = 0;
    for (PointDraw *draw : draws) {
        draw->firstPlace = count;
        count += draw->points.count;
        addParts(parts, *draw, draw->points.count);
    }
    places.resize(count);
    share(work, parts.size(), [&](size_t i) {
        const auto &[draw, from, end, low, high] = parts[i];
        placePoints(*draw, from, end, places.data() + draw->firstPlace);
    });
}

static Places placesOf(const Part &part, const PlacedPoints &places)
{
    return {*part.draw, places.data() + part.draw->firstPlace};
}

static void drawInAnyOrder(const std::vector<PointDraw *> &draws, size_t work, PlacedPoints &places)
{
    // Some at a time, while their points are near the processor
    constexpr size_t SOME = 1 << 13, LARGE = 1 << 16;
    std::vector<PointDraw *> small, large;
    std::vector<size_t> ends;
    size_t together = 0;
    for (PointDraw *draw : draws) {
        if (draw->to.box.empty())
            continue;
        if (workOf(*draw) >= LARGE) {
            large.push_back(draw);
            continue;
        }
        small.push_back(draw);
        if ((together += workOf(*draw)) >= SOME) {
            ends.push_back(small.size());
            together = 0;
        }
    }
    if (together)
        ends.push_back(small.size());
    share(work, ends.size(), [&](size_t i) {
        PlacedPoints own;
        for (size_t k = i ? ends[i - 1] : 0; k < ends[i]; k++) {
            PointDraw &draw = *small[k];
            own.resize(std::max(own.size(), draw.points.count));
            placePoints(draw, 0, draw.points.count, own.data());
            drawSegments({&draw, 0, draw.length, 0, 0}, {draw, own.data()}, draw.to);
        }
    });

    placeAll(large, work, places);
    std::vector<Part> parts;
    for (PointDraw *draw : large)
        addParts(parts, *draw, draw->length);
    share(work, parts.size(),
          [&](size_t i) { drawSegments(parts[i], placesOf(parts[i], places), parts[i].draw->to); });
}

using Paint =
    std::function<void(const Part &, const Places &, const Target &)>; // what lies in the target's box

static void drawInOrder(const std::vector<PointDraw *> &draws, size_t work, PlacedPoints &places, int height,
                        const Paint &paint)
{
    placeAll(draws, work, places);
    std::vector<Part> parts;
    for (PointDraw *draw : draws)
        addParts(parts, *draw, draw->course ? draw->length : draw->points.count);
    share(work, parts.size(), [&](size_t i) { findRows(parts[i], placesOf(parts[i], places)); });

    const int rows = work >= WORTH_SHARING ? BAND : height;
    share(work, static_cast<size_t>((height + rows - 1) / rows), [&](size_t band) {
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
                paint(part, placesOf(part, places), to);
        }
    });
}

static void drawPart(const Part &part, const Places &places, const Target &to)
{
    (part.draw->course ? drawSegments : drawSquares)(part, places, to);
}

// As in shaded views: tested by depth, wide or smooth
static void drawStyled(Window &window, const Points &points, const int32_t *course, size_t length)
{
    drawWaiting(window);
    const int grain = window.grain();
    PointDraw draw = drawOf(window, points, fine(target(window, LINES)));
    draw.frame = strokeFrame(window);
    draw.course = course;
    draw.length = length;
    draw.size = (window.lineWidth + 2) * grain;
    const VertexStage stage(window);
    VertexState state = window.next;
    state.colour = window.colour();
    const auto vertex = [&](const PlacedPoint *point, const Places &places) {
        const auto *at =
            reinterpret_cast<const float *>(reinterpret_cast<const char *>(points.first) +
                                            static_cast<size_t>(point - places.first) * points.stride);
        return stage({at[0], at[1], at[2], state});
    };

    drawInOrder({&draw}, workOf(draw), window.waiting->places, window.height * grain,
                [&](const Part &part, const Places &places, const Target &to) {
                    const auto reaches = [&](const PlacedPoint &a, const PlacedPoint &b) {
                        const bool isWhole = a.isPlaced && b.isPlaced && !(a.outside | b.outside);
                        return !isWhole || (std::max(a.row(), b.row()) + draw.size >= to.box.bottom &&
                                            std::min(a.row(), b.row()) - draw.size <= to.box.top);
                    };
                    size_t i = part.from;
                    const PlacedPoint *last = nullptr; // where `end` still is
                    strokeRows(window, to.box, [&](Vertex &from, Vertex &end, bool &goesOn) {
                        for (; i < part.end; i++) {
                            const PlacedPoint *a = i ? places.at(i - 1) : nullptr, *b = places.at(i);
                            if (!a || !b || !reaches(*a, *b))
                                continue;
                            from = a == last ? end : vertex(a, places);
                            end = vertex(b, places);
                            last = b;
                            goesOn = i > 1 && places.at(i - 2);
                            i++;
                            return true;
                        }
                        return false;
                    });
                });
    window.waiting->places.clear();
    changeRows(window, 0, window.height - 1);
}

void drawPointArrays(Window &window)
{
    Waiting &waiting = *window.waiting;
    if (waiting.points.empty())
        return;
    std::vector<PointDraw> draws;
    draws.swap(waiting.points);
    for (PointDraw &draw : draws)
        if (!draw.ownCourse.empty()) {
            draw.points = {draw.ownPoints[0].data(), draw.ownPoints.size(), sizeof draw.ownPoints[0]};
            draw.course = draw.ownCourse.data();
            draw.length = draw.ownCourse.size();
        }

    for (const Layer &layer : layersOf(draws)) {
        size_t work = 0;
        for (const PointDraw *draw : layer.draws)
            work += workOf(*draw);
        if (layer.isOneColour)
            drawInAnyOrder(layer.draws, work, waiting.places);
        else
            drawInOrder(layer.draws, work, waiting.places, window.height, drawPart);
    }
    waiting.places.clear();
    changeRows(window, 0, window.height - 1);
}

} // namespace gl
