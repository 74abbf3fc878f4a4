/*
 * Draws arrays of points as lines or squares. A call packs its points, matrix, target and colour
 * into a PointDraw, which add() queues in the window, to be drawn at once unless a PointBatch is
 * open. drawPointArrays() takes the queue, sorts it into layers by the planes they touch, and
 * gives each layer to drawInAnyOrder() or drawInOrder(). Lines are given by a course: point
 * numbers in sequence, where one below 0 ends a line. Draws hold plain pointers to points and
 * courses, so that memory has to last until the queue is drawn.
 */
#include "platform/gl/point_arrays.h"

#include <algorithm>
#include <atomic>
#include <climits>
#include <cstring>
#include <numeric>
#include <span>
#include <tuple>

#include "platform/gl/call.h"
#include "platform/gl/extent.h"
#include "platform/gl/raster.h"

// Lines that leave the same pixels in any order are drawn by all processors at once, each a few arrays from their points to
// their pixels. Of all else the points are placed first; then each processor takes a band of rows, and draws there what reaches
// into it, in the order of the calls.
namespace gl
{

// Rows in a band when work is shared: a window of 1000 rows has 32 bands, the last one of 8 rows.
static constexpr int BAND = 32;
static constexpr size_t WORTH_SHARING = 1 << 13; // little work is done sooner than a thread starts
static constexpr size_t PART = 1 << 12;          // of an array, as much as one processor takes at a time

// How many PointBatch objects are nested on this thread; above 0, draws stay in the queue.
static thread_local int openBatches = 0;

// ---- Collecting ----

static const float *placeOf(const Points &points, size_t number)
{
    // The stride is in bytes, so points may lie within larger structs: with a stride of 24, point
    // 2 begins at byte 48.
    return reinterpret_cast<const float *>(reinterpret_cast<const char *>(points.first) +
                                           number * points.stride);
}

static Points pointsOf(const std::vector<std::array<float, 3>> &places)
{
    // Only a view: the vector has to outlive the result and must not grow meanwhile. The places[0]
    // within sizeof isn't evaluated, so an empty vector is fine.
    return {places.empty() ? nullptr : places[0].data(), places.size(), sizeof places[0]};
}

static PointDraw drawOf(Window &window, const Points &points, Target &&to)
{
    // Matrix, frame and colour are taken now, so a later change in the window doesn't touch draws
    // that wait.
    return {points, clipMatrix(window), frameOf(window), std::move(to), window.colour()};
}

static void add(Window &window, PointDraw &&draw)
{
    Waiting &waiting = *window.waiting;
    if (!waiting.targets.empty() || !waiting.arrays.empty())
        drawWaiting(window); // triangles from before
    waiting.points.push_back(std::move(draw));
    // Outside a batch the queue is drawn before this returns, so a caller's array is needed only
    // during the call. Inside one, it has to stay until the queue is drawn.
    if (!openBatches)
        drawWaiting(window);
}

// In one colour, which no light and no depth changes
static bool isEven(const Window &window, bool hasNormals)
{
    // Light counts only for points with normals, and depth changes a colour only in RGB mode.
    return !(hasNormals && isLit(window)) && !(window.rgbDrawn() && window.depthCue);
}

static bool drawsPlainLines(const Window &window, const Target &to)
{
    // While picking, lines have to be tested for hits instead of written, so they never count as
    // plain.
    return to.plain() && to.grain == 1 && window.lineWidth <= 1 && !(to.rgb && window.smoothLines) &&
           !thread().picking.buffer;
}

static uint16_t dashesOf(const Window &window)
{
    // Style 0, or a number that isn't defined, gives a solid line.
    const auto style = screen().lineStyles.find(window.lineStyle);
    return window.lineStyle && style != screen().lineStyles.end() ? style->second : SOLID_LINE;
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
    // Only a draw with a course of its own can be added to; one that points to a caller's array
    // can't grow. The matrices are compared byte by byte, where 0 and -0 differ, but that merely
    // starts another draw.
    return !last.ownCourse.empty() && last.colour == next.colour && last.dashes == next.dashes &&
           last.to.mask == next.to.mask && last.to.buffers == next.to.buffers &&
           last.to.pixels[0] == next.to.pixels[0] && isSame(last.to.box, next.to.box) &&
           isSame(last.frame.viewport, next.frame.viewport) &&
           std::memcmp(&last.clip, &next.clip, sizeof last.clip) == 0;
}

// Where the open batch takes a line of one colour; null: it takes none such
static PointDraw *placeInBatch(Window &window, uint32_t colour, bool hasNormals, bool closes)
{
    // While an extent is being measured nothing may be queued, as the points are wanted there
    // instead.
    if (!openBatches || thread().extent)
        return nullptr;
    Target to = target(window, LINES);
    const uint16_t dashes = dashesOf(window);
    // Where a dashed line closes, its last pixel is its first one.
    if (!drawsPlainLines(window, to) || !isEven(window, hasNormals) || (closes && dashes != SOLID_LINE))
        return nullptr;

    PointDraw draw = drawOf(window, {}, std::move(to));
    draw.colour = colour;
    draw.dashes = dashes;
    Waiting &waiting = *window.waiting;
    if (waiting.points.empty() || !continues(waiting.points.back(), draw))
        add(window, std::move(draw));
    // add() leaves the draw in the queue because a batch is open, so the last element is the one
    // wanted. The pointer holds until the queue next changes.
    return &waiting.points.back();
}

// place(i): x, y and z of a point
template <class Place>
static void addLine(PointDraw &to, size_t count, bool closes, const Place &place)
{
    // Numbers continue from the points already there: a closed line of three points added to a
    // draw that holds four appends 4, 5, 6, 4, -1.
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

bool joinBatch(Window &window, const Shape &shape)
{
    const std::vector<GivenVertex> &given = shape.given;
    if (!openBatches || given.empty())
        return false;
    const uint32_t colour = given.front().state.colour;
    // With two points the way back would cover the same line again, so nothing is closed.
    const bool closes = shape.kind == CLOSED_LINE && given.size() > 2,
               hasNormals = std::ranges::any_of(given, [](const GivenVertex &v) { return v.state.lit; });
    // A draw has a single colour, so a shape of several is left to the caller, who learns that
    // from the result.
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
    // A watched thread is logging or recording, so it goes on to drawlines(), which then makes the
    // single calls that can be noted.
    if (!thread().watched) {
        const Held window;
        if (!window || !points.count)
            return;
        if (PointDraw *batch = placeInBatch(*window, window->colour(), window->next.lit, false))
            return addLine(*batch, points.count, false, [&](size_t i) {
                const float *at = placeOf(points, i);
                return std::array{at[0], at[1], at[2]};
            });
    }
    std::vector<int32_t> course(points.count);
    std::iota(course.begin(), course.end(), 0);
    drawlines(points, course.data(), course.size());
}

// Draws through the public calls, so that logging, recording, picking and lighting work as for a
// program that gives its points itself. Numbers past the end of the array are skipped, and the
// line goes on from the point before.
static void drawOneByOne(const Points &points, const int32_t *course, size_t length)
{
    bgnline();
    for (size_t i = 0; i < length; i++) {
        if (course[i] < 0) {
            endline();
            bgnline();
        } else if (static_cast<size_t>(course[i]) < points.count) {
            v3f(placeOf(points, static_cast<size_t>(course[i])));
        }
    }
    endline();
}

static void drawStyled(Window &window, const Points &points, const int32_t *course, size_t length);

static Point clipPlace(const Points &points, const Matrix &clip, size_t number)
{
    const float *at = placeOf(points, number);
    return Point{at[0], at[1], at[2], 1} * clip;
}

static Point clipPlace(const PointDraw &draw, size_t number)
{
    return clipPlace(draw.points, draw.clip, number);
}

// What is picked lies in the viewport: of a large mesh a few edges reach there, each a line of its own here.
static std::vector<int32_t> courseInView(const Window &window, const Points &points, const int32_t *course,
                                         size_t length)
{
    const Box &viewport = window.viewport;
    const int margin = window.lineWidth + 2, size = std::min(viewport.width(), viewport.height());
    // Widens the view by the line's width and some room, so that a thick line running just outside
    // isn't lost. With a smaller side of 200 pixels and a width of 1, the margin is 3 and the
    // reach 1 + 6 / 200 = 1.03.
    const float reach = 1 + 2 * static_cast<float>(margin) / static_cast<float>(std::max(size, 1));
    const Matrix clip = clipMatrix(window);
    // Found once for each point and shared by the edges that meet there; the loop over the course
    // then only compares bits.
    std::vector<uint8_t> beyond(points.count);
    shareOut((points.count + PART - 1) / PART, [&](size_t part) {
        for (size_t i = part * PART; i < std::min((part + 1) * PART, points.count); i++) {
            Point at = clipPlace(points, clip, i);
            at.w *= reach;
            beyond[i] = static_cast<uint8_t>(sidesBeyond(at));
        }
    });

    std::vector<int32_t> inView;
    int32_t from = -1;
    for (size_t i = 0; i < length; i++) {
        const int32_t end = course[i];
        // `from` is kept, so that the line passes over the missing point as in drawOneByOne().
        if (end >= 0 && static_cast<size_t>(end) >= points.count)
            continue;
        // If both ends lie beyond the same side, nothing between them can come into view. Other
        // edges are kept, even some that miss a corner.
        if (from >= 0 && end >= 0 && !(beyond[static_cast<size_t>(from)] & beyond[static_cast<size_t>(end)]))
            inView.insert(inView.end(), {from, end, -1});
        from = end;
    }
    return inView;
}

// ---- Of a large array, what reaches into a small part of the picture ----

namespace
{
struct Lines {
    // The numbers in `course` count within this struct's own points, not within the array they
    // came from.
    std::vector<std::array<float, 3>> points;
    std::vector<int32_t> course;
};

// Pixels of a box where something was, and how far away. Of processors that come at once, several may be told that they are the
// first.
class VisitedPixels
{
  public:
    // An empty one stands for lines whose coverage isn't followed; isPlaced then stays false, and
    // visit() isn't reached.
    VisitedPixels() = default;
    explicit VisitedPixels(const Box &of)
        : box(of), nearest(static_cast<size_t>(box.width()) * static_cast<size_t>(box.height()), INT32_MAX)
    {
    }
    bool empty() const { return nearest.empty(); }

    // Whether something as near was there before, or it lies beside the box
    bool visit(const Spot &spot, int32_t depth = 0)
    {
        const int x = spot.column(), y = spot.row();
        if (!box.holds(x, y))
            return true;
        // The load and the store aren't one step. Two threads may both get false, or a farther
        // depth may replace a nearer one just stored. Either only lets more through than needed,
        // as what was let through before is kept.
        const std::atomic_ref pixel(
            nearest[static_cast<size_t>(y - box.bottom) * static_cast<size_t>(box.width()) +
                    static_cast<size_t>(x - box.left)]);
        if (pixel.load(std::memory_order_relaxed) <= depth)
            return true;
        pixel.store(depth, std::memory_order_relaxed);
        return false;
    }

  private:
    Box box;
    // By rows from the bottom of the box. INT32_MAX means that nothing was there yet, and a
    // smaller number is nearer.
    std::vector<int32_t> nearest;
};

// Takes over the lines of an array that come near its target's box. Those that go on there stay joined.
class LinePicker
{
  public:
    // isPlain: lines leave the same pixels in any order
    LinePicker(const PointDraw &lines, int spare, bool isPlain)
        : draw(lines), covered(isPlain ? VisitedPixels(draw.to.box) : VisitedPixels())
    {
        const Box &view = draw.frame.viewport, &box = draw.to.box;
        // Gives a pixel's place in the viewport on the scale of -1..1: in 200 columns from 0, a
        // box that begins at 50 with a spare of 3 has its left edge at 2 * 47 / 200 - 1 = -0.53.
        const auto inView = [](int pixel, int first, int size) {
            return 2 * static_cast<float>(pixel - first) / static_cast<float>(size) - 1;
        };
        left = inView(box.left - spare, view.left, view.width());
        right = inView(box.right + spare, view.left, view.width());
        bottom = inView(box.bottom - spare, view.bottom, view.height());
        top = inView(box.top + spare, view.bottom, view.height());
    }

    void pick(size_t from, size_t end, Lines *lines)
    {
        // The edge into the first point belongs to this stretch, so the point before it is looked
        // up. Stretches can thus be picked apart without losing or doubling the edge between them.
        End before = endOf(from > 0 ? draw.course[from - 1] : -1);
        bool isJoined = false; // the point before is the last one taken
        for (size_t i = from; i < end; i++) {
            const End now = endOf(draw.course[i]);
            const bool isTaken = before.number >= 0 && now.number >= 0 && !(now.sides & before.sides) &&
                                 !isCovered(before, now);
            if (isTaken && !isJoined) {
                // Where an edge was dropped, the line begins anew: if of 0, 1, 2, 3 the edge from
                // 1 to 2 is left out, the result is 0, 1, -1, 2, 3.
                if (!lines->course.empty())
                    lines->course.push_back(-1);
                take(before.number, lines);
            }
            if (isTaken)
                take(now.number, lines);
            isJoined = isTaken;
            before = now;
        }
    }

  private:
    // Of a line
    struct End {
        int32_t number; // below 0: none is there
        int sides = 0;  // beyond which it lies: a line between two of one side doesn't come near the box
        bool isPlaced = false; // where it lies in the box
        Spot spot = {};
    };

    End endOf(int32_t number) const
    {
        // A bit of its own for points whose w isn't above 0, where the comparisons with the sides
        // mean nothing. Two such points drop their edge; one of them with a point in front shares
        // no bit, and the edge is kept.
        constexpr int BEHIND_THE_EYE = 1 << 4;
        End end = {number};
        if (number < 0)
            return end;
        const Point at = clipPlace(draw, static_cast<size_t>(number));
        // The sides are multiplied by w instead of dividing the point by it, which needs w above
        // 0.
        end.sides = !(at.w > 0) ? BEHIND_THE_EYE
                                : (at.x < left * at.w) | (at.x > right * at.w) << 1 |
                                      (at.y < bottom * at.w) << 2 | (at.y > top * at.w) << 3;
        end.isPlaced = !end.sides && !covered.empty() && !outcode(at) && place(draw.frame, at, end.spot);
        return end;
    }

    // Most edges of a fine mesh are that short, and many leave their pixels where others did.
    bool isCovered(const End &from, const End &end)
    {
        // An edge of at most one pixel leaves nothing besides the pixels of its ends, so these two
        // decide. Longer ones are never held to be covered.
        if (!from.isPlaced || !end.isPlaced || lengthOf(from.spot, end.spot) > 1)
            return false;
        // Both visits are made before the results are combined: a && between the calls would skip
        // the second and leave its pixel unmarked.
        const bool isFirstCovered = covered.visit(from.spot), isLastCovered = covered.visit(end.spot);
        return isFirstCovered && isLastCovered;
    }

    void take(int32_t number, Lines *lines) const
    {
        const float *at = placeOf(draw.points, static_cast<size_t>(number));
        lines->course.push_back(static_cast<int32_t>(lines->points.size()));
        lines->points.push_back({at[0], at[1], at[2]});
    }

    // Stays declared before `covered`, whose initialiser reads the target's box through it.
    const PointDraw &draw;
    float left, right, bottom, top; // of the box with some room, as the viewport reaches from -1 to 1
    VisitedPixels covered;          // by lines that were taken
};
} // namespace

static bool isWorthCoverage(const PointDraw &draw, Waiting &waiting);

// False: much of the array comes near the box, or what it covers is known or about to be, so that all of it is drawn as fast.
static bool pickLines(const PointDraw &draw, std::span<const Reach> cells, Waiting &waiting, int spare,
                      bool isPlain, Lines *lines)
{
    // Without reaches nothing is known of where the parts lie, and dashes depend on the length of
    // what would be left out.
    if (draw.reaches.empty() || draw.dashes != SOLID_LINE)
        return false;
    const auto place = [&](float x, float y, float z) { return Point{x, y, z, 1} * draw.clip; };
    std::vector<size_t> near;
    for (size_t i = 0; i < draw.reaches.size(); i++)
        if (const Reach &reach = draw.reaches[i];
            reach.first < reach.end && reachesInto(draw.to.box, draw.frame.viewport, reach, spare, place))
            near.push_back(i);
    const auto area = [](const Box &box) { return int64_t{box.width()} * box.height(); };
    // Either fewer than a quarter of the parts come near, such as 9 of 40 but not 10, or the box
    // has less than a quarter of the viewport's area.
    const bool isSmall =
        4 * near.size() < draw.reaches.size() || 4 * area(draw.to.box) < area(draw.frame.viewport);
    // isWorthCoverage() counts each time it is asked, so it comes last and isn't asked about lines
    // that are drawn otherwise anyway.
    if (!isSmall || (isPlain && isWorthCoverage(draw, waiting)))
        return false;

    LinePicker picker(draw, spare, isPlain);
    std::vector<Lines> picked(near.size());
    // Cells are finer than reaches and tell it for CELL_SIZE steps; without them the whole part is
    // looked through.
    const auto isNear = [&](size_t step) {
        return cells.empty() ||
               reachesInto(draw.to.box, draw.frame.viewport, cells[step / CELL_SIZE], spare, place);
    };
    shareOut(near.size(), [&](size_t i) {
        const size_t last = std::min((near[i] + 1) * PART, draw.length);
        // Neighbouring cells with the same answer are handled as one stretch, so that a line
        // running through several of them stays joined.
        for (size_t from = near[i] * PART, end; from < last; from = end) {
            const bool isSeen = isNear(from);
            end = from + CELL_SIZE;
            while (end < last && isNear(end) == isSeen)
                end += CELL_SIZE;
            if (isSeen)
                picker.pick(from, std::min(end, last), &picked[i]);
        }
    });
    // Each part was picked into its own lists, so no lock was needed. Here they are put together
    // in the order of the array, with numbers raised by the points already there: after 10 points,
    // 0, 1, 2 become 10, 11, 12.
    for (const auto &[points, course] : picked) {
        if (course.empty())
            continue;
        const auto first = static_cast<int32_t>(lines->points.size());
        lines->points.insert(lines->points.end(), points.begin(), points.end());
        for (const int32_t number : course)
            lines->course.push_back(number < 0 ? number : first + number);
        lines->course.push_back(-1);
    }
    return true;
}

void drawlines(const Points &given, const int32_t *course, size_t length, uint64_t state,
               std::span<const Reach> reaches, std::span<const Reach> cells)
{
    if (thread().watched) // with or without a window
        return drawOneByOne(given, course, length);
    std::vector<int32_t> inView;
    Points points = given;
    Lines lines;
    {
        const Held window;
        if (!window || !length)
            return;
        // Only the place of the points is wanted, so nothing is drawn.
        if (thread().extent)
            return thread().extent->add(*window, points);
        Target to = target(*window, LINES);
        const bool isPlain = isEven(*window, window->next.lit) && drawsPlainLines(*window, to),
                   isFine = to.grain == 1 || to.depth || window->fineLines;
        PointDraw draw = drawOf(*window, points, std::move(to));
        draw.course = course;
        draw.length = length;
        draw.state = state;
        draw.dashes = dashesOf(*window);
        draw.reaches = reaches;
        if (!thread().picking.buffer &&
            pickLines(draw, cells, *window->waiting, window->lineWidth + 2, isPlain, &lines)) {
            // Nothing comes near the target, so the draw is finished.
            if (lines.course.empty())
                return;
            // Set before the vectors move into the draw, which leaves their memory in place. For a
            // plain draw, drawPointArrays() later takes points and course from ownPoints and
            // ownCourse.
            points = pointsOf(lines.points);
            course = lines.course.data();
            length = lines.course.size();
            draw.ownPoints = std::move(lines.points); // which stay where they are
            draw.ownCourse = std::move(lines.course);
            // The state stands for the whole array. With 0, this selection is never taken for it
            // when coverage is looked up.
            draw.state = 0;
            draw.reaches = {};
        }
        if (isPlain)
            return add(*window, std::move(draw));
        // The vectors come back into a variable that outlives this block, because `points` and
        // `course` may point into them and are used after it.
        lines = {std::move(draw.ownPoints), std::move(draw.ownCourse)};
        if (thread().picking.buffer && length >= WORTH_SHARING) {
            inView = courseInView(*window, points, course, length);
            course = inView.data();
            length = inView.size();
        }
        // Picking needs the names and hits that go with single calls, so even a large array isn't
        // styled here but drawn from the shortened course.
        const bool isLarge = !thread().picking.buffer && length >= WORTH_SHARING && isFine;
        // drawStyled() works out one colour for the whole array, so lit points with normals go
        // through the single calls.
        if (isLarge && !(window->next.lit && isLit(*window)))
            return drawStyled(*window, points, course, length);
    }
    // Stands outside the block, so that the window held there is let go before the drawing calls
    // take it themselves.
    drawOneByOne(points, course, length);
}

void drawlines(std::vector<std::array<float, 3>> &&points, std::vector<int32_t> &&course)
{
    if (points.empty())
        return;
    if (!thread().watched) {
        const Held window;
        if (!window)
            return;
        if (PointDraw *batch = placeInBatch(*window, window->colour(), window->next.lit, false)) {
            // The numbers move up by the points already in the batch, and the -1 after them keeps
            // the next line apart.
            const auto first = static_cast<int32_t>(batch->ownPoints.size());
            batch->ownPoints.insert(batch->ownPoints.end(), points.begin(), points.end());
            for (const int32_t number : course)
                batch->ownCourse.push_back(number < 0 ? number : first + number);
            batch->ownCourse.push_back(-1);
            return;
        }
    }
    // Pointers to the parameters are enough. What an open batch refused isn't plain or is only
    // measured, so it isn't queued, and without a batch it is drawn before the call returns.
    drawlines(pointsOf(points), course.data(), course.size());
}

// Where nothing but colour and depth counts, the nearest of many on the same pixel is as good as all.
static std::vector<std::array<float, 3>> pickSquares(const PointDraw &draw)
{
    const Box &box = draw.to.box;
    const int size = draw.size;
    // Larger than the target by one square on every side, since a square whose middle lies outside
    // may still reach in. What lies farther out counts as visited and is dropped.
    VisitedPixels taken({box.left - size, box.right + size, box.bottom - size, box.top + size});
    std::vector<std::vector<std::array<float, 3>>> picked((draw.points.count + PART - 1) / PART);
    shareOut(picked.size(), [&](size_t part) {
        for (size_t i = part * PART; i < std::min((part + 1) * PART, draw.points.count); i++) {
            Spot spot;
            // Without a depth test the first point on a pixel stands for the rest. With one, a
            // point is kept if it is nearer than those seen there: depths 9, 12, 5 keep 9 and 5.
            if (!place(draw.frame, clipPlace(draw, i), spot) ||
                taken.visit(spot, draw.to.depth ? static_cast<int32_t>(spot.z) : 0))
                continue;
            const float *at = placeOf(draw.points, i);
            picked[part].push_back({at[0], at[1], at[2]});
        }
    });
    std::vector<std::array<float, 3>> all;
    for (const auto &part : picked)
        all.insert(all.end(), part.begin(), part.end());
    return all;
}

static void drawSquares(const Points &points, std::vector<std::array<float, 3>> &&own, int size)
{
    const Held window;
    // Squares take no part in picking, and they aren't put into an open object.
    if (!window || thread().picking.buffer || thread().object)
        return;
    if (thread().extent)
        return thread().extent->add(*window, points, size);
    PointDraw draw = drawOf(*window, points, target(*window, TEXT));
    draw.size = size;
    draw.ownPoints = std::move(own); // which stay where they are
    if (points.count >= WORTH_SHARING && (draw.to.plain() || draw.to.simple()) && !draw.to.box.empty()) {
        // The old points are freed by this assignment only after pickSquares() has read them, and
        // draw.points is set to the new ones straight afterwards.
        draw.ownPoints = pickSquares(draw);
        draw.points = pointsOf(draw.ownPoints);
    }
    add(*window, std::move(draw));
}

void drawsquares(const Points &points, int size)
{
    drawSquares(points, {}, size);
}

void drawsquares(std::vector<std::array<float, 3>> &&points, int size)
{
    // std::move is only a cast here, and the vector is taken inside drawSquares(), so the order in
    // which the arguments are evaluated doesn't matter.
    if (!points.empty())
        drawSquares(pointsOf(points), std::move(points), size);
}

PointBatch::PointBatch() : window(thread().window)
{
    openBatches++;
}

PointBatch::~PointBatch()
{
    // An inner batch ends without drawing; the outermost one does it.
    if (--openBatches)
        return;
    const auto lock = lockScreen();
    // Looked up anew, as the window may have been closed while the batch was open.
    if (Window *drawn = screen().find(window); drawn && !drawn->waiting->points.empty())
        drawWaiting(*drawn);
}

// ---- Placing ----

namespace
{
// Of the points or the course of a draw, as much as one processor takes at a time
struct Part {
    PointDraw *draw;
    size_t from, end;
    // Kept by part, so that threads can sort their parts without sharing a list.
    Bands bands = {};                  // of what it draws
    std::vector<unsigned> phases = {}; // of the segments of dashed lines

    size_t size() const { return end - from; }
};
} // namespace

static void placePoints(const PointDraw &draw, size_t from, size_t end, PlacedPoint *places)
{
    for (size_t i = from; i < end; i++) {
        const Point at = clipPlace(draw, i);
        Spot spot = {};
        const bool isPlaced = place(draw.frame, at, spot);
        places[i] = {spot.x, spot.y, outcode(at), isPlaced};
        // Depths are in an array beside the places, under the same number, and are filled only for
        // draws that test them.
        if (draw.depths)
            draw.depths[i] = spot.z;
    }
}

static void addParts(std::vector<Part> &parts, PointDraw &draw, size_t count, const std::vector<char> &isSeen)
{
    // An empty isSeen means that nothing is known, and all parts are taken.
    for (size_t from = 0; from < count; from += PART)
        if (isSeen.empty() || isSeen[from / PART])
            parts.push_back({&draw, from, std::min(from + PART, count)});
}

// Where dashes begin depends on all that comes before them.
static void findSeenParts(PointDraw &draw)
{
    // One reach describes one part of the course, so the entries pushed below can be found again
    // by from / PART in addParts().
    static_assert(PART == REACH_SIZE);
    draw.seenSteps.clear();
    draw.seenPoints.clear();
    if (draw.reaches.empty() || draw.dashes != SOLID_LINE)
        return;
    const int spare = draw.size + 2;
    const auto place = [&](float x, float y, float z) { return Point{x, y, z, 1} * draw.clip; };
    draw.seenPoints.resize((draw.points.count + PART - 1) / PART);
    for (const Reach &reach : draw.reaches) {
        const bool isSeen =
            reach.first < reach.end && reachesInto(draw.to.box, draw.frame.viewport, reach, spare, place);
        draw.seenSteps.push_back(isSeen);
        // The points that a seen part uses have to be placed, wherever they lie in the array.
        // Numbers 4000 up to 9000 mark the parts 0, 1 and 2, as 4000 / 4096 is 0 and 8999 / 4096
        // is 2.
        if (isSeen)
            std::fill(draw.seenPoints.begin() + reach.first / PART,
                      draw.seenPoints.begin() + (reach.end - 1) / PART + 1, 1);
    }
}

// ---- Pixels ----

namespace
{
// The points of one draw by their numbers
struct Places {
    const PointDraw &draw;
    const PlacedPoint *first;

    // Null: a break, or no such point
    const PlacedPoint *at(size_t step) const
    {
        const int32_t number = draw.course[step];
        return number >= 0 && static_cast<size_t>(number) < draw.points.count ? first + number : nullptr;
    }

    // From where a line comes to a step, which becomes that one; null: it begins there. A number without a point is passed over.
    const PlacedPoint *before(size_t &step) const
    {
        // For the course 5, 7, 999, 8 with 100 points, step 3 finds no point at 999, goes on to 7
        // and becomes 1. A number below 0 or the beginning ends the search.
        while (step > 0 && draw.course[step - 1] >= 0)
            if (const PlacedPoint *point = at(--step))
                return point;
        return nullptr;
    }

    // The piece of a line that ends at a step; false: there is none to be seen
    bool segment(size_t step, Segment &segment) const
    {
        // before() moves `step` back to where the piece begins, and the call for goesOn starts
        // from there: it asks whether the line had a point still earlier.
        const PlacedPoint *const end = at(step), *const from = end ? before(step) : nullptr;
        if (!from || from->outside & end->outside)
            return false;
        segment.goesOn = draw.depths && !from->outside && before(step);
        // If an end lies outside, the piece is cut first; otherwise the places found before are
        // used as they are.
        if (from->outside | end->outside)
            return cut(from, end, segment);
        segment.from = spotOf(from);
        segment.end = spotOf(end);
        return from->isPlaced && end->isPlaced;
    }

    Spot spotOf(const PlacedPoint *point) const
    {
        return {point->x, point->y, draw.depths ? draw.depths[point - first] : 0};
    }

  private:
    bool cut(const PlacedPoint *from, const PlacedPoint *end, Segment &segment) const
    {
        Vertex a = {}, b = {};
        // PlacedPoint holds a place on the screen, which is of no use outside the view, so the cut
        // starts again from the points themselves.
        a.at = clipPlace(draw, static_cast<size_t>(from - first));
        b.at = clipPlace(draw, static_cast<size_t>(end - first));
        return cutLine(a, b) && place(draw.frame, a.at, segment.from) && place(draw.frame, b.at, segment.end);
    }
};
} // namespace

static void drawSegment(const Part &part, const Places &places, const Target &to, uint32_t number)
{
    Segment segment;
    if (!places.segment(part.from + number, segment))
        return;
    // Solid lines have no phases, and theirs doesn't matter.
    segment.phase = part.phases.empty() ? 0 : part.phases[number];
    drawSharedLine(to, segment, part.draw->colour, part.draw->dashes);
}

static bool isWhole(const PlacedPoint &from, const PlacedPoint &end)
{
    return !(from.outside | end.outside) && from.isPlaced && end.isPlaced;
}

// Lines without dashes, which may be drawn in any order. Most edges of a fine mesh end in the pixel that they come from.
static void drawSolid(const Part &part, const Places &places)
{
    constexpr size_t AHEAD = 16; // steps, after which a point that is asked for now is here
    const Target &to = part.draw->to;
    size_t step = part.from;
    // The line may come from the part before. The search changes `step`, so the loop sets it anew.
    const PlacedPoint *from = places.before(step);
    bool isDrawn = false; // the pixel of `from`
    for (step = part.from; step < part.end; step++) {
        // A prefetch of null does no harm, so breaks need no test.
        if (step + AHEAD < part.end)
            __builtin_prefetch(places.at(step + AHEAD));
        const PlacedPoint *const end = places.at(step);
        if (!end) {
            // A break ends the line, while a number without a point leaves `from` in place.
            if (part.draw->course[step] < 0)
                from = nullptr;
            continue;
        }
        const PlacedPoint *const start = std::exchange(from, end);
        if (!start) {
            isDrawn = false;
        } else if (!isWhole(*start, *end)) {
            drawSegment(part, places, to, static_cast<uint32_t>(step - part.from));
            // A cut line may stop short of the pixel of its end, so that one can't count as drawn.
            isDrawn = false;
        } else if (!isDrawn || start->column() != end->column() || start->row() != end->row()) {
            // Skipped if the edge stays within a pixel that the one before already drew. An edge
            // that is drawn reaches its last pixel, which is the first of the next.
            drawSharedLine(to, {places.spotOf(start), places.spotOf(end), 0, false}, part.draw->colour,
                           SOLID_LINE);
            isDrawn = true;
        }
    }
}

static void drawSquare(const Part &part, const Places &places, const Target &to, uint32_t number)
{
    const size_t point = part.from + number;
    Spot spot;
    // Placed a second time for the depth, which PlacedPoint doesn't hold.
    if (!places.first[point].isPlaced || !place(part.draw->frame, clipPlace(*part.draw, point), spot))
        return;
    // A square of 5 at column 10 covers 8..12, and one of 4 covers 8..11.
    const int size = part.draw->size, left = spot.column() - size / 2, low = spot.row() - size / 2;
    fill(to, {left, left + size - 1, low, low + size - 1}, part.draw->colour, static_cast<int>(spot.z));
}

// ---- Dashes ----

// Where the part alone is looked at, the line that comes from the one before begins there.
static void addLengths(Part &part, const Places &places)
{
    // One entry more than there are steps: the last is the length that the line carries into the
    // next part.
    part.phases.resize(part.size() + 1);
    unsigned length = 0;
    for (size_t i = 0; i < part.size(); i++) {
        // The phase is the length before the piece, so it is stored before that piece is added.
        // Pieces of 10 and 15 pixels, then a break and a new point, give 0, 0, 10, 25, 0 and 0 at
        // the end.
        part.phases[i] = length;
        if (Segment segment; places.segment(part.from + i, segment))
            length += static_cast<unsigned>(lengthOf(segment.from, segment.end));
        else if (part.draw->course[part.from + i] < 0)
            length = 0;
    }
    part.phases.back() = length;
}

static void joinLengths(std::vector<Part> &parts)
{
    // Runs through the parts in sequence, since each needs the finished length of the one before.
    unsigned before = 0;
    for (Part &part : parts) {
        if (part.phases.empty())
            continue;
        const int32_t *const course = part.draw->course + part.from;
        // Only what comes before the first break continues the earlier line. Without a break this
        // is the part's size, so the length carried on is raised too.
        const auto end = static_cast<size_t>(
            std::find_if(course, course + part.size(), [](int32_t number) { return number < 0; }) - course);
        // If the part before ended at 100, then 0, 7, 20 become 100, 107, 120. A part that begins
        // its draw has nothing before it.
        for (size_t i = 0; i <= end && part.from; i++)
            part.phases[i] += before;
        before = part.phases.back();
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
            // Masks 0x0f and 0xf0 make two layers. 0x0f and 0x3c share planes without being equal,
            // so the branch below puts all draws into one ordered layer.
            layer = layers.insert(layers.end(), {draw.to.mask, draw.colour & draw.to.mask, true, {}});
        } else if (!isSimple || layer->mask != draw.to.mask) {
            // Between others' planes, or with more to heed than these: all in the order of the calls
            Layer all = {~0u, 0, false, {}};
            for (PointDraw &each : draws)
                all.draws.push_back(&each);
            return {all};
        }
        // Squares have no course, so a layer with any of them keeps the order. Colours are
        // compared only in the planes that are written.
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
    // Below this, waking the other threads would take longer than the work.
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
        // The points of all draws lie in one array, and this is where those of the draw begin.
        draw->firstPlace = count;
        count += draw->points.count;
        findSeenParts(*draw);
        addParts(parts, *draw, draw->points.count, draw->seenPoints);
    }
    places.resize(count);
    share(work, parts.size(), [&](size_t i) {
        placePoints(*parts[i].draw, parts[i].from, parts[i].end, places.data() + parts[i].draw->firstPlace);
    });
}

static Places placesOf(const Part &part, const PlacedPoints &places)
{
    return {*part.draw, places.data() + part.draw->firstPlace};
}

// What is drawn, by placed points
static std::vector<Part> partsOf(const std::vector<PointDraw *> &draws, size_t work,
                                 const PlacedPoints &places)
{
    std::vector<Part> parts;
    // Lines are divided by the steps of their course and squares by their points.
    for (PointDraw *draw : draws)
        addParts(parts, *draw, draw->course ? draw->length : draw->points.count,
                 draw->course ? draw->seenSteps : draw->seenPoints);
    if (std::ranges::all_of(draws, [](const PointDraw *draw) { return draw->dashes == SOLID_LINE; }))
        return parts;
    share(work, parts.size(), [&](size_t i) {
        if (parts[i].draw->dashes != SOLID_LINE)
            addLengths(parts[i], placesOf(parts[i], places));
    });
    // Comes after all parts were measured, because it adds up their lengths.
    joinLengths(parts);
    return parts;
}

static void drawAll(const Part &part, const Places &places)
{
    if (part.draw->dashes == SOLID_LINE)
        return drawSolid(part, places);
    for (uint32_t i = 0; i < part.size(); i++)
        drawSegment(part, places, part.draw->to, i);
}

static void drawLarge(const std::vector<PointDraw *> &draws, PlacedPoints &places)
{
    placeAll(draws, WORTH_SHARING, places);
    const std::vector<Part> parts = partsOf(draws, WORTH_SHARING, places);
    // Parts are drawn at the same time without bands, so only lines that may come in any order can
    // be given to this.
    shareOut(parts.size(), [&](size_t i) { drawAll(parts[i], placesOf(parts[i], places)); });
}

// ---- What large arrays cover ----

static Coverage makeCoverage(const PointDraw &draw, Waiting &waiting)
{
    const Box &view = draw.frame.viewport;
    Coverage made = {draw.state, draw.length, draw.clip, view, {}};
    made.bits.resize(made.rowWords() * static_cast<size_t>(view.height()));

    const auto stride = static_cast<size_t>(draw.to.stride);
    // Picture memory that is kept between calls. It only grows, so the rows needed are cleared
    // each time.
    std::vector<uint32_t> &pixels = waiting.covered;
    pixels.resize(std::max(pixels.size(), stride * static_cast<size_t>(view.top + 1)));
    std::fill(pixels.begin() + static_cast<ptrdiff_t>(stride) * view.bottom, pixels.end(), 0);
    PointDraw lines = draw;
    // Draws the array once into that memory with 1 as colour and mask, so that a pixel is
    // afterwards 1 where a line passed and 0 elsewhere.
    lines.colour = 1;
    lines.to.pixels[0] = pixels.data();
    lines.to.buffers = 1;
    lines.to.mask = 1;
    // The whole viewport and not just the present box, so that the result serves later draws into
    // other parts of it.
    lines.to.box = view;
    drawLarge({&lines}, waiting.places);

    shareRows(view.bottom, view.top, view.width(), [&](int from, int end) {
        for (int y = from; y < end; y++) {
            const uint32_t *row = &pixels[stride * static_cast<size_t>(y) + static_cast<size_t>(view.left)];
            // Every row begins with a word of its own, so threads with different rows don't write
            // into the same word. Column 70 is bit 6 of word 1.
            uint64_t *words = &made.bits[made.rowWords() * static_cast<size_t>(y - view.bottom)];
            for (int x = 0; x < view.width(); x++)
                words[x / 64] |= uint64_t{row[x]} << x % 64;
        }
    });
    return made;
}

static Coverage &knownCoverage(const PointDraw &draw, Waiting &waiting)
{
    constexpr size_t MOST = 1 << 10;
    std::list<Coverage> &all = waiting.coverages;
    // Coverage fits only the same array state seen through the same matrix in the same viewport;
    // the colour and the box may differ.
    const auto known = std::ranges::find_if(all, [&](const Coverage &each) {
        return each.state == draw.state && each.length == draw.length &&
               isSame(each.viewport, draw.frame.viewport) &&
               std::memcmp(&each.clip, &draw.clip, sizeof each.clip) == 0;
    });
    // Moves the entry to the front, so that the one used longest ago is at the end and is dropped
    // first. Elements of a list keep their address in this.
    if (known != all.end())
        all.splice(all.begin(), all, known);
    else
        all.push_front({draw.state, draw.length, draw.clip, draw.frame.viewport, {}});
    if (all.size() > MOST)
        all.pop_back();
    return all.front();
}

// Points may move with each picture, as in a drag: then nobody asks for the rest of what the array covers.
static bool isWorthCoverage(const PointDraw &draw, Waiting &waiting)
{
    constexpr int OFTEN = 4;
    // A state of 0 is never counted. From the fourth count on, the array is drawn whole, and its
    // coverage can be kept if it is large enough.
    return draw.state && ++knownCoverage(draw, waiting).nbParts >= OFTEN;
}

static const Coverage &coverageOf(const PointDraw &draw, Waiting &waiting)
{
    constexpr size_t MOST = 1 << 21; // words
    Coverage &coverage = knownCoverage(draw, waiting);
    if (!coverage.bits.empty())
        return coverage;
    // Only the bits are taken over, so that the entry keeps its count.
    coverage.bits = makeCoverage(draw, waiting).bits;
    std::list<Coverage> &all = waiting.coverages;
    size_t words = 0;
    for (const Coverage &each : all)
        words += each.bits.size();
    // Drops the entries used longest ago until the rest fit into 2^21 words, 16 MiB. The last one
    // stays however large it is, as it is the one returned.
    for (; words > MOST && all.size() > 1; all.pop_back())
        words -= all.back().bits.size();
    return coverage;
}

// False: they have to be drawn
static bool drawCoverage(const PointDraw &draw, Waiting &waiting)
{
    const Box &view = draw.frame.viewport, seen = draw.to.box;
    // The box has to lie in the viewport, which is all that coverage knows of, and the viewport in
    // the target's rows, as its columns are used as offsets there.
    if (!draw.state || draw.dashes != SOLID_LINE || !isSame(common(view, seen), seen) || view.left < 0 ||
        view.bottom < 0 || view.right >= draw.to.stride)
        return false;

    const Coverage &coverage = coverageOf(draw, waiting);
    // Planes outside the mask keep their bits, and the others take those of the colour.
    const uint32_t kept = ~draw.to.mask, added = draw.colour & draw.to.mask;
    shareRows(seen.bottom, seen.top, seen.width(), [&](int from, int end) {
        for (int y = from; y < end; y++) {
            const uint64_t *words =
                &coverage.bits[coverage.rowWords() * static_cast<size_t>(y - view.bottom)];
            for (int k = 0; k < draw.to.buffers; k++) {
                uint32_t *row = draw.to.pixels[k] + static_cast<ptrdiff_t>(y) * draw.to.stride;
                for (int x = seen.left; x <= seen.right; x++)
                    if (words[(x - view.left) / 64] >> (x - view.left) % 64 & 1)
                        row[x] = (row[x] & kept) | added;
            }
        }
    });
    return true;
}

static void drawInAnyOrder(const std::vector<PointDraw *> &draws, size_t work, Waiting &waiting)
{
    // Some at a time, while their points are near the processor
    constexpr size_t SOME = 1 << 13, LARGE = 1 << 16;
    std::vector<PointDraw *> small, large;
    // Each entry is one past the last draw of a group. Draws with work of 5000, 5000 and 100 give
    // the ends 2 and 3, as the first two together pass 8192.
    std::vector<size_t> ends;
    size_t together = 0;
    for (PointDraw *draw : draws) {
        if (draw->to.box.empty())
            continue;
        if (workOf(*draw) >= LARGE) {
            if (!drawCoverage(*draw, waiting))
                large.push_back(draw);
            continue;
        }
        small.push_back(draw);
        if ((together += workOf(*draw)) >= SOME) {
            ends.push_back(small.size());
            together = 0;
        }
    }
    // The rest that didn't fill a group.
    if (together)
        ends.push_back(small.size());
    share(work, ends.size(), [&](size_t i) {
        PlacedPoints own;
        for (size_t k = i ? ends[i - 1] : 0; k < ends[i]; k++) {
            Part whole = {small[k], 0, small[k]->length};
            // Grows but never shrinks, so that one buffer serves the whole group.
            own.resize(std::max(own.size(), small[k]->points.count));
            placePoints(*small[k], 0, small[k]->points.count, own.data());
            const Places of = {*small[k], own.data()};
            if (small[k]->dashes != SOLID_LINE)
                addLengths(whole, of);
            drawAll(whole, of);
        }
    });

    // Coming after the small ones changes nothing, since this layer has one colour.
    drawLarge(large, waiting.places);
}

// What of a part reaches into the target's box
using Paint =
    std::function<void(const Part &, const Places &, const Target &, std::span<const uint32_t> numbers)>;

static void sortIntoBands(Part &part, const Places &places, int height, int bandHeight)
{
    const int margin = part.draw->size;
    // Steps that draw nothing keep low above high, an empty range.
    std::vector<std::pair<int, int>> rows(part.size(), {INT_MAX, INT_MIN}); // which are asked for twice
    for (size_t i = 0; i < rows.size(); i++) {
        auto &[low, high] = rows[i];
        if (!part.draw->course) {
            if (const PlacedPoint &point = places.first[part.from + i]; point.isPlaced)
                low = high = point.row();
        } else if (Segment segment; places.segment(part.from + i, segment)) {
            std::tie(low, high) = std::minmax({segment.from.row(), segment.end.row()});
        }
        // Widens the rows by the margin. The limit is applied first, which keeps INT_MAX and
        // INT_MIN from overflowing: with 480 rows and a margin of 3, row 1 becomes 0..4 and row
        // 479 becomes 476..479.
        low = std::max(low, margin) - margin;
        high = std::min(high, height - 1 - margin) + margin;
    }
    part.bands.sort(static_cast<uint32_t>(rows.size()),
                    static_cast<size_t>((height + bandHeight - 1) / bandHeight), bandHeight,
                    [&](uint32_t i) { return rows[i]; });
}

static void drawInOrder(const std::vector<PointDraw *> &draws, size_t work, PlacedPoints &places, int height,
                        const Paint &paint)
{
    placeAll(draws, work, places);
    std::vector<Part> parts = partsOf(draws, work, places);
    // Little work isn't worth sorting finely, so one band takes the full height.
    const int rows = work >= WORTH_SHARING ? BAND : height;
    share(work, parts.size(),
          [&](size_t i) { sortIntoBands(parts[i], placesOf(parts[i], places), height, rows); });

    // One thread has a band to itself and goes through the parts in sequence, so later draws land
    // on earlier ones without a lock.
    share(work, static_cast<size_t>((height + rows - 1) / rows), [&](size_t band) {
        const int bottom = static_cast<int>(band) * rows, top = bottom + rows - 1;
        const PointDraw *present = nullptr;
        Target to;
        for (const Part &part : parts) {
            const std::span<const uint32_t> numbers = part.bands[band];
            if (numbers.empty())
                continue;
            // The target is copied only when the draw changes, and its box is cut to the band:
            // band 3 has the rows 96..127. A line that crosses bands is listed in each and drawn
            // there in part.
            if (present != part.draw) {
                present = part.draw;
                to = present->to;
                to.box.bottom = std::max(to.box.bottom, bottom);
                to.box.top = std::min(to.box.top, top);
            }
            if (!to.box.empty())
                paint(part, placesOf(part, places), to, numbers);
        }
    });
}

static void drawPart(const Part &part, const Places &places, const Target &to,
                     std::span<const uint32_t> numbers)
{
    for (const uint32_t number : numbers)
        (part.draw->course ? drawSegment : drawSquare)(part, places, to, number);
}

// As in shaded views: tested by depth, wide or smooth
static void drawStyled(Window &window, const Points &points, const int32_t *course, size_t length)
{
    // What waits was called earlier, so it is drawn first; it also uses the shared places that are
    // needed below.
    drawWaiting(window);
    const int grain = window.grain();
    PointDraw draw = drawOf(window, points, fine(target(window, LINES)));
    draw.frame = strokeFrame(window);
    draw.course = course;
    draw.length = length;
    // Here the size is only the margin for sorting into bands, in stored pixels.
    draw.size = (window.lineWidth + 2) * grain;
    window.waiting->depths.resize(points.count);
    draw.depths = window.waiting->depths.data();
    draw.dashes = dashesOf(window);
    VertexState state = window.next;
    state.colour = window.colour();
    // Worked out once, at a single vertex, and used for every line of the array.
    const Vertex colour = VertexStage(window)({0, 0, 0, state});

    drawInOrder(
        {&draw}, workOf(draw), window.waiting->places, window.height * grain,
        [&](const Part &part, const Places &places, const Target &to, std::span<const uint32_t> numbers) {
            auto number = numbers.begin();
            // strokeRows() asks for one segment after another until it gets false; pieces that
            // can't be seen are passed over here.
            strokeRows(window, to.box, colour, [&](Segment &segment) {
                while (number != numbers.end()) {
                    // Read before `number` moves on in the next line; segment() leaves the phase
                    // alone.
                    segment.phase = part.phases.empty() ? 0 : part.phases[*number];
                    if (places.segment(part.from + *number++, segment))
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
    // Empties the queue before anything is drawn, so that its draws can't be met there again.
    draws.swap(waiting.points);
    // Set only now, because the vectors may have moved while lines were added to them. Squares
    // have no course, and their points were set in drawSquares().
    for (PointDraw &draw : draws)
        if (!draw.ownCourse.empty()) {
            draw.points = pointsOf(draw.ownPoints);
            draw.course = draw.ownCourse.data();
            draw.length = draw.ownCourse.size();
        }

    for (const Layer &layer : layersOf(draws)) {
        size_t work = 0;
        for (const PointDraw *draw : layer.draws)
            work += workOf(*draw);
        // One colour and lines alone: the picture is the same in any order, so bands aren't
        // needed.
        if (layer.isOneColour)
            drawInAnyOrder(layer.draws, work, waiting);
        else
            drawInOrder(layer.draws, work, waiting.places, window.height, drawPart);
    }
    waiting.places.clear();
    changeRows(window, 0, window.height - 1);
}

} // namespace gl
