/*
 * Turns calls for lines and squares into draws and chooses the way each one takes to the pixels.
 * Plain lines of one colour and squares become a PointDraw in the window's waiting list; other
 * lines go to drawStyled or, point by point, through bgnline and endline. While a batch is open on
 * the thread, lines can be copied into the last waiting draw if its state fits, and new draws stay
 * in the list. Without a batch, queueDraw empties the list before it returns.
 */
#include "platform/gl/point_arrays.h"

#include <algorithm>
#include <cstring>
#include <numeric>

#include "platform/gl/extent.h"
#include "platform/gl/point_arrays/parts.h"

namespace gl
{

// Number of batches alive on this thread. They can be nested; the list is drawn when the count
// comes back to 0.
static thread_local int openBatches = 0;

static void queueDraw(Window &window, PointDraw &&draw)
{
    PendingDraws &waiting = *window.waiting;
    // Triangles from earlier calls have to reach the pixels before the new draw does, so they
    // can't be left for later.
    if (!waiting.targets.empty() || !waiting.arrays.empty())
        drawWaiting(window); // draws the triangles that were queued before
    waiting.points.push_back(std::move(draw));
    // Outside a batch nothing may wait, because the draw can point into arrays that the caller
    // frees after the call.
    if (!openBatches)
        drawWaiting(window);
}

// Whether all points of a line get the same colour, regardless of light and depth
static bool hasOneColour(const Window &window, bool hasNormals)
{
    return !(hasNormals && isLit(window)) && !(window.rgbDrawn() && window.depthCue);
}

static bool drawsPlainLines(const Window &window, const Target &to)
{
    return to.plain() && to.grain == 1 && window.lineWidth <= 1 && !(to.rgb && window.smoothLines) &&
           !thread().picking.buffer;
}

bool batchIsOpen()
{
    return openBatches > 0;
}

// Whether lines can be added to those of the last draw
static bool continues(const PointDraw &last, const PointDraw &next)
{
    // A draw can grow only if it owns its course; one that points into the caller's arrays can't.
    // The clip matrices are compared as bytes, so 0 and -0 count as different, which merely starts
    // another draw.
    return !last.ownCourse.empty() && last.colour == next.colour && last.dashes == next.dashes &&
           last.to.mask == next.to.mask && last.to.buffers == next.to.buffers &&
           last.to.pixels[0] == next.to.pixels[0] && isSame(last.to.box, next.to.box) &&
           isSame(last.frame.viewport, next.frame.viewport) &&
           std::memcmp(&last.clip, &next.clip, sizeof last.clip) == 0;
}

// The draw of the open batch to which a line of one colour can be added; null: the line can't join the batch
static PointDraw *placeInBatch(Window &window, uint32_t colour, bool hasNormals, bool closes)
{
    if (!openBatches || thread().extent)
        return nullptr;
    Target to = target(window, LINES);
    const uint16_t dashes = dashesOf(window);
    // The last pixel of a closed line is also its first one, which must not be dashed twice.
    if (!drawsPlainLines(window, to) || !hasOneColour(window, hasNormals) || (closes && dashes != SOLID_LINE))
        return nullptr;

    // The draw starts without points; addLine or drawlines copies them in afterwards.
    PointDraw draw = drawOf(window, {}, std::move(to));
    draw.colour = colour;
    draw.dashes = dashes;
    PendingDraws &waiting = *window.waiting;
    // As a batch is open, queueDraw leaves the draw in the list, so back() is the draw that was
    // just added. The pointer holds only until the list changes again.
    if (waiting.points.empty() || !continues(waiting.points.back(), draw))
        queueDraw(window, std::move(draw));
    return &waiting.points.back();
}

// place(i) returns x, y and z of a point
template <class Place>
static void addLine(PointDraw &to, size_t count, bool closes, const Place &place)
{
    // Numbers in the course count from the start of ownPoints, so those of a new line are shifted
    // by the points already there. If the draw has 5 points, a closed line of 3 points adds the
    // steps 5, 6, 7, 5, -1.
    const size_t first = to.ownPoints.size(), start = to.ownCourse.size();
    to.ownPoints.resize(first + count);
    to.ownCourse.resize(start + count);
    for (size_t i = 0; i < count; i++) {
        to.ownPoints[first + i] = place(i);
        to.ownCourse[start + i] = static_cast<int32_t>(first + i);
    }
    if (closes)
        to.ownCourse.push_back(static_cast<int32_t>(first));
    to.ownCourse.push_back(-1);
}

// Returns false if the shape has to be drawn in another way; nothing has been added then. A draw
// has a single colour, so one vertex of another colour is enough to refuse the shape.
bool joinBatch(Window &window, const Shape &shape)
{
    const std::vector<GivenVertex> &given = shape.given;
    if (!openBatches || given.empty())
        return false;
    const uint32_t colour = given.front().state.colour;
    // Closing a line of two points would only lead back over the same pixels, so it counts as
    // open.
    const bool closes = shape.kind == CLOSED_LINE && given.size() > 2,
               hasNormals = std::ranges::any_of(given, [](const GivenVertex &v) { return v.state.lit; });
    if (!std::ranges::all_of(given, [=](const GivenVertex &v) { return v.state.colour == colour; }))
        return false;

    PointDraw *batch = placeInBatch(window, colour, hasNormals, closes);
    if (batch)
        addLine(*batch, given.size(), closes, [&](size_t i) {
            return std::array{given[i].x, given[i].y, given[i].z};
        });
    return batch;
}

void drawline(const Points &points)
{
    // A watched thread skips the batch, and drawlines then passes the points on as single calls.
    // The block also releases the window before drawlines locks it again.
    if (!thread().watched) {
        const LockedWindow window;
        if (!window || !points.count)
            return;
        if (PointDraw *batch = placeInBatch(*window, window->colour(), window->next.lit, /*closes=*/false))
            return addLine(*batch, points.count, /*closes=*/false, [&](size_t i) {
                const float *at = positionOf(points, i);
                return std::array{at[0], at[1], at[2]};
            });
    }
    // This course dies with the call, so it must not stay in the list. It can't: drawlines queues
    // plain lines only, and with an open batch those have passed the same tests in placeInBatch
    // and were copied above.
    std::vector<int32_t> course(points.count);
    std::iota(course.begin(), course.end(), 0);
    drawlines(points, course.data(), course.size());
}

static void drawOneByOne(const Points &points, const int32_t *course, size_t length)
{
    bgnline();
    for (size_t i = 0; i < length; i++) {
        if (course[i] < 0) {
            endline();
            bgnline();
        } else if (static_cast<size_t>(course[i]) < points.count) {
            v3f(positionOf(points, static_cast<size_t>(course[i])));
        }
    }
    endline();
}

// Picking looks only at the viewport. Few edges of a large mesh reach into it, and the course returned here has each of
// them as a line of its own.
static std::vector<int32_t> courseInView(const Window &window, const Points &points, const int32_t *course,
                                         size_t length)
{
    const Box &viewport = window.viewport;
    const int margin = window.lineWidth + 2, size = std::min(viewport.width(), viewport.height());
    // Raising w widens the viewport's limits, so that a wide line whose middle lies just outside
    // still counts. For a line width of 1 and a smaller side of 100 pixels, the margin is 3 and w
    // grows by 1.06, which is 3 pixels on each side.
    const float reach = 1 + 2 * static_cast<float>(margin) / static_cast<float>(std::max(size, 1));
    const Matrix clip = clipMatrix(window);
    // One byte for each point, so that threads can write neighbouring entries at the same time.
    std::vector<uint8_t> beyond(points.count);
    parallelFor((points.count + PART - 1) / PART, [&](size_t part) {
        for (size_t i = part * PART; i < std::min((part + 1) * PART, points.count); i++) {
            Point at = clipPosition(points, clip, i);
            at.w *= reach;
            beyond[i] = static_cast<uint8_t>(sidesBeyond(at));
        }
    });

    std::vector<int32_t> inView;
    int32_t from = -1;
    for (size_t i = 0; i < length; i++) {
        const int32_t end = course[i];
        // Leaves `from` as it is, so that the line continues past a number without a point, as in
        // drawOneByOne.
        if (end >= 0 && static_cast<size_t>(end) >= points.count)
            continue;
        // If both ends lie beyond the same side, the whole edge does. Other edges are kept, even
        // if they may still miss the viewport at a corner.
        if (from >= 0 && end >= 0 && !(beyond[static_cast<size_t>(from)] & beyond[static_cast<size_t>(end)]))
            inView.insert(inView.end(), {from, end, -1});
        from = end;
    }
    return inView;
}

// Tries the cheapest way first: leave out what is far from the target's box, then queue plain
// lines, then share large arrays among the processors, and at last make single calls. The window
// stays locked until the single calls begin.
void drawlines(const Points &given, const int32_t *course, size_t length, uint64_t state,
               std::span<const Reach> reaches, std::span<const Reach> cells)
{
    if (thread().watched) // a log or an object records single calls, with or without a window
        return drawOneByOne(given, course, length);
    std::vector<int32_t> inView;
    Points points = given;
    Lines lines;
    {
        const LockedWindow window;
        if (!window || !length)
            return;
        if (thread().extent)
            return thread().extent->add(*window, points);
        Target to = target(*window, LINES);
        const bool isPlain = hasOneColour(*window, window->next.lit) && drawsPlainLines(*window, to),
                   isFine = to.grain == 1 || to.depth || window->fineLines;
        PointDraw draw = drawOf(*window, points, std::move(to));
        draw.course = course;
        draw.length = length;
        draw.state = state;
        draw.dashes = dashesOf(*window);
        draw.reaches = reaches;
        // Picking looks at the viewport instead of the target's box, so it has its own selection
        // below.
        if (!thread().picking.buffer &&
            findNearLines(draw, cells, *window->waiting, window->lineWidth + 2, isPlain, &lines)) {
            if (lines.course.empty())
                return;
            points = pointsOf(lines.points);
            course = lines.course.data();
            length = lines.course.size();
            draw.ownPoints = std::move(lines.points); // moving the vector doesn't move its data
            // draw.points and draw.course still refer to the given arrays here. drawPointArrays
            // replaces them, because ownCourse isn't empty.
            draw.ownCourse = std::move(lines.course);
            // The promise and the bounds belong to the steps of the given course and say nothing
            // about the picked lines, which are numbered anew.
            draw.state = 0;
            draw.reaches = {};
        }
        if (isPlain)
            return queueDraw(*window, std::move(draw));
        // The draw ends with this block, but `points` and `course` may point into its vectors.
        // Moving them back keeps them alive for drawOneByOne.
        lines = {std::move(draw.ownPoints), std::move(draw.ownCourse)};
        if (thread().picking.buffer && length >= WORTH_SHARING) {
            inView = courseInView(*window, points, course, length);
            course = inView.data();
            length = inView.size();
        }
        const bool isLarge = !thread().picking.buffer && length >= WORTH_SHARING && isFine;
        // drawStyled uses one vertex colour for the whole array, so lines under light have to go
        // through the single calls.
        if (isLarge && !(window->next.lit && isLit(*window)))
            return drawStyled(*window, points, course, length);
    }
    drawOneByOne(points, course, length);
}

void drawlines(std::vector<std::array<float, 3>> &&points, std::vector<int32_t> &&course)
{
    if (points.empty())
        return;
    if (!thread().watched) {
        const LockedWindow window;
        if (!window)
            return;
        if (PointDraw *batch = placeInBatch(*window, window->colour(), window->next.lit, /*closes=*/false)) {
            // Shifts the numbers behind the points that are there already: with 10 points in the
            // draw, 0, 1, -1 becomes 10, 11, -1. The -1 added at the end keeps the next line
            // apart.
            const auto first = static_cast<int32_t>(batch->ownPoints.size());
            batch->ownPoints.insert(batch->ownPoints.end(), points.begin(), points.end());
            for (const int32_t number : course)
                batch->ownCourse.push_back(number < 0 ? number : first + number);
            batch->ownCourse.push_back(-1);
            return;
        }
    }
    drawlines(pointsOf(points), course.data(), course.size());
}

static void drawSquares(const Points &points, std::vector<std::array<float, 3>> &&own, int size)
{
    const LockedWindow window;
    // Squares are neither picked nor recorded in an object; such calls do nothing.
    if (!window || thread().picking.buffer || thread().object)
        return;
    if (thread().extent)
        return thread().extent->add(*window, points, size);
    PointDraw draw = drawOf(*window, points, target(*window, TEXT));
    draw.size = size;
    draw.ownPoints = std::move(own); // moving the vector doesn't move its data
    if (points.count >= WORTH_SHARING && (draw.to.plain() || draw.to.testsOnlyDepth()) &&
        !draw.to.box.empty()) {
        // draw.points may lie in draw.ownPoints. The old vector is replaced only after
        // nearestSquares has read it and returned, and then draw.points must be set anew.
        draw.ownPoints = nearestSquares(draw);
        draw.points = pointsOf(draw.ownPoints);
    }
    queueDraw(*window, std::move(draw));
}

void drawsquares(const Points &points, int size)
{
    drawSquares(points, {}, size);
}

// std::move is only a cast here and drawSquares takes a reference, so pointsOf sees the full
// vector whichever argument is evaluated first.
void drawsquares(std::vector<std::array<float, 3>> &&points, int size)
{
    if (!points.empty())
        drawSquares(pointsOf(points), std::move(points), size);
}

// Remembers the thread's window at this moment, as the thread may have another one when the batch
// ends.
PointBatch::PointBatch() : window(thread().window)
{
    openBatches++;
}

PointBatch::~PointBatch()
{
    if (--openBatches)
        return;
    const auto lock = lockScreen();
    // The window may be gone by now, in which case find gives null and there is nothing to draw.
    if (Window *drawn = screen().find(window); drawn && !drawn->waiting->points.empty())
        drawWaiting(*drawn);
}

} // namespace gl
