/*
 * Draws the waiting lines and squares with several threads, yet with the pixels that the order of
 * the calls demands. drawPointArrays empties the list and splits it into layers that share no
 * planes. Layers of one colour go through drawInAnyOrder; the others go through drawInOrder, where
 * each band of rows is painted by one thread, draw after draw. Points are placed before steps are
 * drawn, because a step can use points from any part of its array. drawStyled sends a single array
 * through the same bands without queueing it.
 */
#include "platform/gl/point_arrays/parts.h"

#include <algorithm>
#include <climits>
#include <functional>
#include <tuple>

namespace gl
{

// Rows in a band when the work is shared.
static constexpr int BAND = 32;

namespace
{
// Draws that write into the same planes
struct Layer {
    // The planes that the draws write, and the colour cut down to these planes.
    uint32_t mask, colour;
    bool isOneColour; // all draws are lines of this colour, so that their order doesn't matter
    std::vector<PointDraw *> draws;
};
} // namespace

// Sorts draws into layers. Layers share no planes, so that they can be drawn one after the other.
static std::vector<Layer> layersOf(std::vector<PointDraw> &draws)
{
    // Draws with the masks 1, 2 and 1 give two layers, the first with two draws. A further draw
    // with mask 3 would touch both, so everything falls back to one layer in the order of the
    // calls.
    std::vector<Layer> layers;
    for (PointDraw &draw : draws) {
        const auto shares = [&draw](const Layer &layer) { return layer.mask & draw.to.mask; };
        auto layer = std::ranges::find_if(layers, shares);
        // Layers are only kept apart for draws into the same buffers; the first draw sets the
        // measure.
        const bool isSimple = draw.to.plain() && draw.to.buffers == draws[0].to.buffers &&
                              draw.to.pixels[0] == draws[0].to.pixels[0];
        if (layer == layers.end() && isSimple) {
            layer = layers.insert(layers.end(), {draw.to.mask, draw.colour & draw.to.mask, true, {}});
        } else if (!isSimple || layer->mask != draw.to.mask) {
            // A draw that overlaps the planes of several layers, or that needs more than its colour, forces the order
            // of the calls for all draws.
            Layer all = {~0u, 0, false, {}};
            for (PointDraw &each : draws)
                all.draws.push_back(&each);
            return {all};
        }
        // Squares have no course, and drawInAnyOrder goes through the steps of a course, so they
        // make the layer an ordered one.
        layer->isOneColour &= draw.course && layer->colour == (draw.colour & draw.to.mask);
        layer->draws.push_back(&draw);
    }
    return layers;
}

static size_t workOf(const PointDraw &draw)
{
    return draw.points.count + draw.length;
}

static void parallelIfLarge(size_t work, size_t times, const std::function<void(size_t)> &act)
{
    // `work` counts points and steps, not the calls of `act`: a few calls can be worth sharing,
    // and many tiny ones not.
    if (work >= WORTH_SHARING)
        return parallelFor(times, act);
    for (size_t i = 0; i < times; i++)
        act(i);
}

static void placeAll(const std::vector<PointDraw *> &draws, size_t work, PlacedPoints &placed)
{
    std::vector<Part> parts;
    size_t count = 0;
    for (PointDraw *draw : draws) {
        // The points of all draws lie in one array, one draw behind the other. After a draw of 100
        // points, the next has firstPlace 100.
        draw->firstPlace = count;
        count += draw->points.count;
        findSeenParts(*draw);
        addParts(parts, *draw, draw->points.count, draw->seenPoints);
    }
    // Must get its full size before the threads take pointers into it.
    placed.resize(count);
    parallelIfLarge(work, parts.size(), [&](size_t i) {
        placePoints(*parts[i].draw, parts[i].from, parts[i].end, placed.data() + parts[i].draw->firstPlace);
    });
}

static NumberedPoints placedPointsOf(const Part &part, const PlacedPoints &placed)
{
    return {*part.draw, placed.data() + part.draw->firstPlace};
}

// The parts to draw, once all points are placed
static std::vector<Part> partsOf(const std::vector<PointDraw *> &draws, size_t work,
                                 const PlacedPoints &placed)
{
    std::vector<Part> parts;
    for (PointDraw *draw : draws)
        addParts(parts, *draw, draw->course ? draw->length : draw->points.count,
                 draw->course ? draw->seenSteps : draw->seenPoints);
    if (std::ranges::all_of(draws, [](const PointDraw *draw) { return draw->dashes == SOLID_LINE; }))
        return parts;
    // Each part is measured from 0 in parallel. Adding the length of the parts before has to wait
    // for all of them and goes in order.
    parallelIfLarge(work, parts.size(), [&](size_t i) {
        if (parts[i].draw->dashes != SOLID_LINE)
            addLengths(parts[i], placedPointsOf(parts[i], placed));
    });
    joinLengths(parts);
    return parts;
}

void drawLarge(const std::vector<PointDraw *> &draws, PlacedPoints &placed)
{
    // Passing WORTH_SHARING as the work makes the steps parallel whatever the size of the arrays.
    // The points must all be placed before the first part is drawn.
    placeAll(draws, WORTH_SHARING, placed);
    const std::vector<Part> parts = partsOf(draws, WORTH_SHARING, placed);
    parallelFor(parts.size(), [&](size_t i) { drawAll(parts[i], placedPointsOf(parts[i], placed)); });
}

static void drawInAnyOrder(const std::vector<PointDraw *> &draws, size_t work, PendingDraws &waiting)
{
    // A processor takes small arrays until their work is ENOUGH, so that the points stay in its cache. LARGE arrays
    // are drawn by all processors.
    constexpr size_t ENOUGH = 1 << 13, LARGE = 1 << 16;
    std::vector<PointDraw *> small, large;
    // Each entry is the end of a group in `small`. Arrays with a work of 5000, 4000 and 1000 give
    // the ends 2 and 3, since the first two together pass ENOUGH.
    std::vector<size_t> ends;
    size_t gatheredWork = 0;
    for (PointDraw *draw : draws) {
        if (draw->to.box.empty())
            continue;
        if (workOf(*draw) >= LARGE) {
            // Coverage uses waiting.placed as well, so it has to be finished before drawLarge
            // below fills that array.
            if (!drawCoverage(*draw, waiting))
                large.push_back(draw);
            continue;
        }
        small.push_back(draw);
        if ((gatheredWork += workOf(*draw)) >= ENOUGH) {
            ends.push_back(small.size());
            gatheredWork = 0;
        }
    }
    if (gatheredWork)
        ends.push_back(small.size());
    parallelIfLarge(work, ends.size(), [&](size_t i) {
        // Each group has its own placed points, which the arrays of the group overwrite in turn.
        // The vector only grows, so its size can exceed the present array.
        PlacedPoints own;
        for (size_t k = i ? ends[i - 1] : 0; k < ends[i]; k++) {
            Part complete = {small[k], 0, small[k]->length};
            own.resize(std::max(own.size(), small[k]->points.count));
            placePoints(*small[k], /*from=*/0, small[k]->points.count, own.data());
            const NumberedPoints numbered = {*small[k], own.data()};
            if (small[k]->dashes != SOLID_LINE)
                addLengths(complete, numbered);
            drawAll(complete, numbered);
        }
    });

    drawLarge(large, waiting.placed);
}

// Draws the lines or squares of a part that reach into the target's box
using Paint = std::function<void(const Part &, const NumberedPoints &, const Target &,
                                 std::span<const uint32_t> numbers)>;

static void sortIntoBands(Part &part, const NumberedPoints &placed, int height, int bandHeight)
{
    const int margin = part.draw->size;
    // A step with nothing to draw keeps its low row above its high row, also after the margin is
    // applied, and so covers no rows.
    std::vector<std::pair<int, int>> rows(part.size(), {INT_MAX, INT_MIN}); // stored, as sort() reads twice
    for (size_t i = 0; i < rows.size(); i++) {
        auto &[low, high] = rows[i];
        if (!part.draw->course) {
            if (const PlacedPoint &point = placed.first[part.from + i]; point.isPlaced)
                low = high = point.row();
        } else if (Segment segment; placed.segment(part.from + i, segment)) {
            std::tie(low, high) = std::minmax({segment.from.row(), segment.end.row()});
        }
        // Widens the rows by the margin within the window. With height 100 and margin 3, a square
        // round row 101 still reaches the rows 98 to 99, while one round row 200 gets 197 to 99,
        // which is empty.
        low = std::max(low, margin) - margin;
        high = std::min(high, height - 1 - margin) + margin;
    }
    part.bands.sort(static_cast<uint32_t>(rows.size()),
                    static_cast<size_t>((height + bandHeight - 1) / bandHeight), bandHeight,
                    [&](uint32_t i) { return rows[i]; });
}

static void drawInOrder(const std::vector<PointDraw *> &draws, size_t work, PlacedPoints &placed, int height,
                        const Paint &paint)
{
    placeAll(draws, work, placed);
    std::vector<Part> parts = partsOf(draws, work, placed);
    // Small work gets a single band as high as the window, painted on the calling thread.
    const int rows = work >= WORTH_SHARING ? BAND : height;
    parallelIfLarge(work, parts.size(),
          [&](size_t i) { sortIntoBands(parts[i], placedPointsOf(parts[i], placed), height, rows); });

    // Bands have no row in common, so two threads never write the same pixel, and within a band
    // the parts follow the order of the draws. A height of 100 gives 4 bands, the last of them
    // partly above the window.
    parallelIfLarge(work, static_cast<size_t>((height + rows - 1) / rows), [&](size_t band) {
        const int bottom = static_cast<int>(band) * rows, top = bottom + rows - 1;
        const PointDraw *present = nullptr;
        Target to;
        for (const Part &part : parts) {
            const std::span<const uint32_t> numbers = part.bands[band];
            if (numbers.empty())
                continue;
            // Successive parts of one draw share the copied target, whose box is cut to the band:
            // band 2 keeps the rows 64 to 95.
            if (present != part.draw) {
                present = part.draw;
                to = present->to;
                to.box.bottom = std::max(to.box.bottom, bottom);
                to.box.top = std::min(to.box.top, top);
            }
            if (!to.box.empty())
                paint(part, placedPointsOf(part, placed), to, numbers);
        }
    });
}

// Whether a smooth line turns to its other axis where this segment begins, as in Stroke::segment
static bool turnsAtStart(const NumberedPoints &placed, size_t step, const Segment &segment)
{
    Segment earlier;
    // A segment of a single point has no direction. It never turns itself, and as a predecessor it
    // is passed over in favour of an earlier one, unless the line begins with it.
    while (!isPoint(segment.from, segment.end) && placed.before(step) && placed.segment(step, earlier))
        if (!earlier.goesOn || !isPoint(earlier.from, earlier.end))
            return isSteep(earlier.from, earlier.end) != isSteep(segment.from, segment.end);
    return false;
}

void drawStyled(Window &window, const Points &points, const int32_t *course, size_t length)
{
    // Earlier draws must reach the pixels first, and they use the same array of placed points.
    drawWaiting(window);
    const int grain = window.grain();
    PointDraw draw = drawOf(window, points, inStoredPixels(target(window, LINES)));
    draw.frame = strokeFrame(window);
    draw.course = course;
    draw.length = length;
    // The margin for sorting into bands, in stored pixels: a line width of 1 with grain 2 gives 6
    // rows.
    draw.size = (window.lineWidth + 2) * grain;
    window.waiting->depths.resize(points.count);
    draw.depths = window.waiting->depths.data();
    draw.dashes = dashesOf(window);
    VertexState state = window.next;
    state.colour = window.colour();
    // The position doesn't matter here; the result serves as the colour of every segment.
    const Vertex colour = VertexStage(window)({0, 0, 0, state});
    const bool isSmooth = window.smoothLines && draw.to.rgb;

    drawInOrder({&draw}, workOf(draw), window.waiting->placed, window.height * grain,
                [&](const Part &part, const NumberedPoints &placed, const Target &to,
                    std::span<const uint32_t> numbers) {
                    auto number = numbers.begin();
                    // strokeRows fetches its segments from this function until it returns false.
                    // Steps without a visible segment are passed over.
                    strokeRows(window, to.box, colour, [&](Segment &segment) {
                        while (number != numbers.end()) {
                            segment.phase = part.phases.empty() ? 0 : part.phases[*number];
                            // Numbers count from the start of the part, like its phases, but
                            // segments are found by their step in the whole course.
                            const size_t step = part.from + *number++;
                            if (!placed.segment(step, segment))
                                continue;
                            // Where a smooth line changes its main axis, the segment is drawn as
                            // if a new line began there.
                            segment.goesOn =
                                segment.goesOn && !(isSmooth && turnsAtStart(placed, step, segment));
                            return true;
                        }
                        return false;
                    });
                });
    window.waiting->placed.clear();
    noteChangedRows(window, 0, window.height - 1);
}

void drawPointArrays(Window &window)
{
    PendingDraws &waiting = *window.waiting;
    if (waiting.points.empty())
        return;
    std::vector<PointDraw> draws;
    // The list is empty from here on, while the draws live in a local vector until all layers are
    // done.
    draws.swap(waiting.points);
    for (PointDraw &draw : draws)
        if (!draw.ownCourse.empty()) {
            // Lines added during the batch may have moved the vectors, so the pointers are taken
            // only now that they no longer grow.
            draw.points = pointsOf(draw.ownPoints);
            draw.course = draw.ownCourse.data();
            draw.length = draw.ownCourse.size();
        }

    for (const Layer &layer : layersOf(draws)) {
        size_t work = 0;
        for (const PointDraw *draw : layer.draws)
            work += workOf(*draw);
        if (layer.isOneColour)
            drawInAnyOrder(layer.draws, work, waiting);
        else
            drawInOrder(layer.draws, work, waiting.placed, window.height, drawPart);
    }
    waiting.placed.clear();
    noteChangedRows(window, 0, window.height - 1);
}

} // namespace gl
