/*
 * Turns triangles, given singly or as indexed arrays, into entries of the window's waiting runs.
 * Those of single calls are placed at once by queueTriangles, while arrays join a list that
 * placeArrays works off in parallel: it picks the pieces in sight, places their vertices, collects
 * triangles and lastly computes the looks of the vertices still needed. Both ways end in a
 * Collector, which drops what covers no pixel and cuts what crosses an edge of the view. Corners
 * are referred to by number, shared ones first and then the run's own. Waiting arrays are placed
 * before later single triangles, which keeps the order of calls.
 */
#include <algorithm>
#include <atomic>
#include <bit>

#include "platform/gl/call.h"
#include "platform/gl/extent.h"
#include "platform/gl/raster.h"

// Moves triangles from clip space into the queue: cuts them at the edge of the view and places them on the window.
namespace gl
{

// Returns the number of the target that matches the window's present state. A new one is appended
// only if the state went stale or none exists, so consecutive calls with unchanged state share a
// target. Triangles keep this number rather than a reference, because the list may move when it
// grows.
int presentTarget(Window &window)
{
    std::vector<Target> &targets = window.waiting->targets;
    if (window.stale || targets.empty()) {
        Target to = inStoredPixels(target(window, FILLS));
        if (to.rgb) {
            const auto texture = window.textures.find(window.texture);
            // A texture that is missing or has no pixels leaves the target without one.
            if (window.texture && texture != window.textures.end() && !texture->second->pixels.empty())
                to.texture = texture->second;
            std::copy_n(window.texturePeriod, 2, to.texturePeriod);
            const auto environment = window.decals.find(window.environment);
            to.decal = environment != window.decals.end() && environment->second;
            to.fog = window.fog && window.viewing;
            to.fogColour = window.fogColour;
        }
        to.displace = window.displace * static_cast<float>(window.grain()); // slopes are in stored pixels
        to.sink = window.sink;
        to.surface = window.surface;
        to.isPerspective = frameOf(window).approach != 0;
        targets.push_back(std::move(to));
        window.stale = false;
    }
    return static_cast<int>(targets.size()) - 1;
}

namespace
{

constexpr uint8_t NOWHERE = 1 << CUTS; // inside the view, but without a valid position
constexpr uint8_t WANTED = 1 << 7;     // a triangle needs the colour of this corner
// Keeps the two marks apart: with CUTS at 6, NOWHERE would be 64 and WANTED 128, while CUTS at 7
// would put both on the same bit.
static_assert(CUTS < 7);

// Leaves the corner untouched and returns false if the point has no valid position, so callers
// must not use the corner then.
bool placeCorner(const ClipFrame &frame, const Point &at, Corner &corner)
{
    Spot spot;
    if (!place(frame, at, spot))
        return false;
    corner = {spot.x, spot.y, spot.z};
    return true;
}

// Divides texture and fog by w and stores 1/w beside them, since these quotients, unlike the
// values themselves, vary linearly across the window. Dividing by the interpolated 1/w gives the
// values back. With w = 2, texture (0.5, 1) is stored as (0.25, 0.5, 0.5). The colour is kept
// undivided.
CornerLook lookOf(const Vertex &v)
{
    const float inverse = 1 / v.at.w;
    return {Float4{v.colour[0], v.colour[1], v.colour[2], v.colour[3]},
            Float4{v.texture[0] * inverse, v.texture[1] * inverse, inverse, v.fog * inverse}};
}

// Puts triangles into a run.
class Collector
{
  public:
    Collector(const PendingDraws &all, Run &into, const ClipFrame &clipFrame, int number)
        : waiting(all), run(into), frame(clipFrame), target(number),
          box(all.targets[static_cast<size_t>(number)].box)
    {
    }

    // Own corners are numbered after the shared ones: with 1000 shared corners and 3 of its own,
    // the run's next corner is 1003.
    uint32_t nextCorner() const { return run.nbShared + static_cast<uint32_t>(run.corners.size()); }

    // Corners and looks grow together, so that one number finds both.
    void add(const Corner &corner, const Vertex &vertex)
    {
        run.corners.push_back(corner);
        run.looks.push_back(lookOf(vertex));
    }

    // Returns false if the triangle covers no pixel of the target
    bool collect(uint32_t a, uint32_t b, uint32_t c, uint32_t index)
    {
        // These pointers stay valid because nothing is added to the corners before the function
        // returns.
        const Corner *low = &waiting.corner(run, a), *middle = &waiting.corner(run, b),
                     *high = &waiting.corner(run, c);
        const auto sort = [](uint32_t &i, uint32_t &k, const Corner *&first, const Corner *&second) {
            if (second->y >= first->y)
                return;
            std::swap(i, k);
            std::swap(first, second);
        };
        // Three compare-and-swap steps order the corners from low to high. Numbers and pointers
        // are swapped together, so a, b and c end up in the same order. The original winding is
        // lost.
        sort(a, b, low, middle);
        sort(b, c, middle, high);
        sort(a, b, low, middle);

        // A triangle between the centres of pixels covers none of them.
        const int from = std::max(firstRow(low->y), box.bottom),
                  end = std::min(firstRow(high->y), box.top + 1);
        // The rows run from `from` up to but not including `end`, whereas the box includes its top
        // row and right column, hence the + 1. If the box has rows 0 to 99 and firstRow gives -5
        // and 40, rows 0 to 39 remain. Columns are tested in the same way.
        const auto [left, right] = std::minmax({low->x, middle->x, high->x});
        if (from >= end || std::max(firstRow(left), box.left) >= std::min(firstRow(right), box.right + 1))
            return false;
        run.triangles.push_back({{a, b, c}, index, target, from, end});
        return true;
    }

    // Each cut is computed from the inner to the outer corner, so that two triangles cut their common edge at the same
    // point.
    void cut(const Vertex &a, const Vertex &b, const Vertex &c)
    {
        // Cutting a convex polygon at one plane adds at most one corner, so 3 + CUTS places are
        // enough. The two rows serve in turn as source and result.
        Vertex corners[2][3 + CUTS] = {{a, b, c}};
        int count = 3, now = 0;
        for (int plane = 0; plane < CUTS; plane++) {
            const Vertex *from = corners[now];
            Vertex *to = corners[1 - now];
            int kept = 0;
            for (int i = 0; i < count; i++) {
                const Vertex &p = from[i], &q = from[(i + 1) % count];
                const float dp = cutDistance(p.at, plane), dq = cutDistance(q.at, plane);
                // Written as !(d >= 0) below, so that a distance that is not a number counts as
                // outside.
                if (dp >= 0)
                    to[kept++] = p;
                // With dp = 3 and dq = -1 the cut lies at 3 / 4 of the way from p to q. A
                // neighbour that runs along the edge the other way takes the second branch, which
                // passes the same inner corner first and the same fraction, and so gets an
                // identical point.
                if (dp >= 0 && !(dq >= 0))
                    to[kept++] = between(p, q, dp / (dp - dq));
                else if (!(dp >= 0) && dq >= 0)
                    to[kept++] = between(q, p, dq / (dq - dp));
            }
            count = kept;
            now = 1 - now;
            if (count < 3)
                return;
        }

        // The number that corner 0 gets if it can be placed. If it cannot, indexes[0] becomes ~0u,
        // differs from this, and the whole fan is dropped.
        const uint32_t first = nextCorner();
        uint32_t indexes[3 + CUTS];
        for (int i = 0; i < count; i++) {
            indexes[i] = nextCorner();
            if (Corner corner; placeCorner(frame, corners[now][i].at, corner))
                add(corner, corners[now][i]);
            else
                indexes[i] = ~0u;
        }
        // A polygon of 5 corners becomes the 3 triangles 0-1-2, 0-2-3 and 0-3-4. Each carries the
        // index of c, the last corner, just as an uncut triangle does in queueTriangles.
        for (int i = 2; i < count; i++)
            if (indexes[0] == first && indexes[i - 1] != ~0u && indexes[i] != ~0u)
                collect(first, indexes[i - 1], indexes[i], c.index);
    }

  private:
    const PendingDraws &waiting;
    Run &run;
    const ClipFrame frame;
    const int target;
    const Box box;
};

} // namespace

// ---- From single calls

static void queueTriangles(Window &window, const std::vector<Vertex> &vertices, const Triples &triples)
{
    drawPointArrays(window);
    // Arrays queued earlier must get their runs before these triangles are added, or they would
    // come after them.
    placeArrays(window);
    PendingDraws &waiting = *window.waiting;
    // A run with shared corners was filled from an array, so single triangles start another. The
    // reference to the run is taken only afterwards, since adding runs may move them.
    if (waiting.runs[waiting.nbRuns - 1].nbShared)
        waiting.addRuns(1);
    Run &run = waiting.runs[waiting.nbRuns - 1];
    const ClipFrame frame = fineFrame(window);
    const int target = presentTarget(window);
    Collector collector(waiting, run, frame, target);

    std::vector<uint8_t> codes(vertices.size());
    std::vector<uint32_t> indexes(vertices.size());
    for (size_t i = 0; i < vertices.size(); i++) {
        codes[i] = outcode(vertices[i].at);
        // Noted even for a corner that is not added. The next corner then gets the same number,
        // but this entry is never read, because the code of the missing corner is not zero.
        indexes[i] = collector.nextCorner();
        if (codes[i])
            continue;
        if (Corner corner; placeCorner(frame, vertices[i].at, corner))
            collector.add(corner, vertices[i]);
        else
            codes[i] = NOWHERE;
    }

    for (const auto &[i, j, k] : triples) {
        const int anyOutside = codes[i] | codes[j] | codes[k];
        // A bit common to all three codes means that the triangle lies wholly beyond one plane.
        // Codes 1, 3 and 5 share bit 1 and are skipped; codes 1, 2 and 4 share none, so the
        // triangle is cut, as it may still cross the view.
        if (codes[i] & codes[j] & codes[k] || anyOutside & NOWHERE)
            continue;
        if (anyOutside)
            collector.cut(vertices[i], vertices[j], vertices[k]);
        else
            collector.collect(indexes[i], indexes[j], indexes[k], vertices[k].index);
    }
}

void drawTriangles(Window &window, const std::vector<Vertex> &corners, const Triples &triples)
{
    if (thread().extent)
        return; // their corners were measured already
    // A reference, not a copy: the hit is read again after each outline, and the loop stops
    // drawing once there is one.
    const Picking &picking = thread().picking;
    if (picking.buffer) {
        // Draws the outline too, so that triangles too thin to hold the centre of a pixel can be picked.
        for (const auto &[i, j, k] : triples)
            if (!picking.hit)
                drawLine(window, {corners[i], corners[j], corners[k]}, /*closed=*/true);
        if (picking.hit)
            return;
    }

    queueTriangles(window, corners, triples);
    constexpr size_t ENOUGH = 1 << 18;
    // While picking, the triangles are drawn at once instead of waiting for more. Otherwise they
    // wait until the last run holds 262144.
    if (picking.buffer || window.waiting->runs[window.waiting->nbRuns - 1].triangles.size() >= ENOUGH)
        drawWaiting(window);
}

void drawStrip(Window &window, const std::vector<Vertex> &corners)
{
    Triples triples;
    // Five corners give 0-1-2, 1-2-3 and 2-3-4, fewer than three give nothing. The first two
    // corners are not swapped in every other triangle, as collect keeps no winding anyway.
    for (size_t i = 2; i < corners.size(); i++)
        triples.push_back({i - 2, i - 1, i});
    drawTriangles(window, corners, triples);
}

void drawFan(Window &window, const std::vector<Vertex> &corners)
{
    Triples triples;
    // Five corners give 0-1-2, 0-2-3 and 0-3-4. The newest corner comes last and so supplies the
    // index.
    for (size_t i = 2; i < corners.size(); i++)
        triples.push_back({0, i - 1, i});
    drawTriangles(window, corners, triples);
}

// ---- From vertex arrays

static GivenVertex givenVertex(const Arrays::Vertex &vertex, int colouring, uint32_t colour)
{
    GivenVertex out = {vertex.place[0], vertex.place[1], vertex.place[2], {}};
    std::copy_n(vertex.normal, 3, out.state.normal);
    std::copy_n(vertex.texture, 2, out.state.texture);
    // The vertices' own colours count only with ARRAY_COLOURS; otherwise all share the colour that
    // was current at the call.
    out.state.colour = colouring == ARRAY_COLOURS ? vertex.colour : colour;
    out.state.lit = colouring == ARRAY_LIT;
    return out;
}

static constexpr size_t PIECE = REACH_SIZE; // triangles or vertices
// A piece therefore has 64 cells, one for each bit of DrawRange::cells.
static_assert(REACH_SIZE == 64 * CELL_SIZE);

// A part of an array, which one processor handles at a time
namespace
{
struct DrawRange {
    const ArrayDraw *draw;
    size_t first, from, end; // first: number of the array's first corner among the shared corners
    bool isSmall = false;    // draws only the visible cells: a bit in `cells` for each CELL_SIZE triangles
    uint64_t cells = ~uint64_t{0};
};
} // namespace

template <class Visit>
static void forEachTriangle(const DrawRange &range, const Visit &visit)
{
    // Each round takes the lowest set bit and then clears it: cells = 0b101 visits cells 0 and 2
    // only. In a short last piece, bits past the end do no harm, since their loop starts at or
    // beyond range.end.
    for (uint64_t left = range.cells; left; left &= left - 1) {
        const size_t from = range.from + CELL_SIZE * static_cast<size_t>(std::countr_zero(left));
        for (size_t i = from; i < std::min(from + CELL_SIZE, range.end); i++)
            visit(i);
    }
}

// ---- Visible parts of large arrays

static void makeReaches(const Arrays &arrays)
{
    const size_t count = arrays.corners.size() / 3;
    // Rounded up, so that a rest gets a reach of its own. Besides its bounds, a reach records
    // which vertex numbers its triangles use, which addSeenParts needs to find the vertex pieces.
    std::vector<Reach> reaches((count + PIECE - 1) / PIECE, EMPTY_REACH);
    parallelFor(reaches.size(), [&](size_t i) {
        for (const uint32_t number :
             arrays.corners.subspan(3 * i * PIECE, 3 * std::min(PIECE, count - i * PIECE)))
            addPoint(&reaches[i], arrays.vertices[number].place, number);
    });
    arrays.reaches = std::move(reaches);
}

static void makeCells(const Arrays &arrays)
{
    const size_t count = arrays.corners.size() / 3;
    // The bounds start inside out, so that the first point sets both minimum and maximum.
    std::vector<Arrays::Cell> cells((count + CELL_SIZE - 1) / CELL_SIZE,
                                    {{1e38f, 1e38f, 1e38f}, {-1e38f, -1e38f, -1e38f}});
    // Shared out by whole pieces, not by triangles: a cell lies in just one piece, so no two
    // threads extend the same cell.
    parallelFor((count + PIECE - 1) / PIECE, [&](size_t piece) {
        for (size_t i = piece * PIECE; i < std::min((piece + 1) * PIECE, count); i++)
            for (const uint32_t number : arrays.corners.subspan(3 * i, 3))
                extendTo(&cells[i / CELL_SIZE], arrays.vertices[number].place);
    });
    arrays.cells = std::move(cells);
}

// Returns whether the arrays have cells. Making them takes longer than drawing the first small part without them.
static bool prepareCells(const Arrays &arrays, const Box &target, const Box &viewport)
{
    const auto area = [](const Box &box) { return int64_t{box.width()} * box.height(); };
    // Small means at most a quarter of the viewport: for 1000 x 800 pixels, a target of 400 x 400
    // qualifies and one of 500 x 500 does not. The areas are computed in 64 bits to avoid
    // overflow.
    if (4 * area(target) > area(viewport))
        return false;
    if (arrays.cells.empty() && ++arrays.nbSmallParts > 1)
        makeCells(arrays);
    return !arrays.cells.empty();
}

// Tells whether testing single pieces can be skipped. The eight corners of the array's bounds must
// not be beyond any side; their codes are joined with OR, so one corner outside is enough for
// false.
static bool isWholeInView(const ArrayDraw &draw, const Box &target)
{
    const Box &view = draw.frame.viewport;
    if (target.width() < view.width() || target.height() < view.height())
        return false;
    int beyond = 0;
    for (int i = 0; i < 8; i++)
        beyond |= sidesBeyond(draw.stage.place((i & 1 ? draw.arrays->max : draw.arrays->min)[0],
                                               (i & 2 ? draw.arrays->max : draw.arrays->min)[1],
                                               (i & 4 ? draw.arrays->max : draw.arrays->min)[2]));
    return !beyond;
}

static void addPieces(std::vector<DrawRange> &ranges, const DrawRange &all, const std::vector<char> &isSeen)
{
    // An empty isSeen stands for everything seen. Pieces start at multiples of PIECE, on which
    // findCells relies for its bits.
    for (size_t from = 0; from < all.end; from += PIECE)
        if (isSeen.empty() || isSeen[from / PIECE]) {
            ranges.push_back(all);
            ranges.back().from = from;
            ranges.back().end = std::min(from + PIECE, all.end);
        }
}

static constexpr int SPARE = 2; // margin in pixels

// first: number of the first array's first corner among the shared corners
static void addSeenParts(const PendingDraws &waiting, size_t first, std::vector<DrawRange> &vertices,
                         std::vector<DrawRange> &triangles)
{
    constexpr size_t LARGE = 8 * PIECE;
    for (const ArrayDraw &draw : waiting.arrays) {
        const Arrays &arrays = *draw.arrays;
        const Box &target = waiting.targets[static_cast<size_t>(draw.target)].box;
        std::vector<char> seenTriangles, seenVertices;
        bool isSmall = false;
        if (arrays.corners.size() / 3 >= LARGE && !isWholeInView(draw, target)) {
            if (arrays.reaches.empty())
                makeReaches(arrays);
            const auto place = [&](float x, float y, float z) { return draw.stage.place(x, y, z); };
            seenVertices.resize((arrays.vertices.size() + PIECE - 1) / PIECE);
            for (const Reach &reach : arrays.reaches) {
                seenTriangles.push_back(reachesInto(target, draw.frame.viewport, reach, SPARE, place));
                // Marks each vertex piece between the lowest and highest number used, since
                // triangles may refer to vertices of other pieces. A reach from the middle of
                // piece 0 into piece 2 marks 0, 1 and 2. `end` is exclusive, hence the - 1.
                if (seenTriangles.back())
                    std::fill(seenVertices.begin() + reach.first / PIECE,
                              seenVertices.begin() + (reach.end - 1) / PIECE + 1, 1);
            }
            isSmall = prepareCells(arrays, target, draw.frame.viewport);
        }
        addPieces(vertices, {&draw, first, 0, arrays.vertices.size(), isSmall}, seenVertices);
        addPieces(triangles, {&draw, first, 0, arrays.corners.size() / 3, isSmall}, seenTriangles);
        // Counts unseen vertices too, so that a vertex is always found at first + its number in
        // the array.
        first += arrays.vertices.size();
    }
}

// Finds the visible cells, and marks their vertices.
static void findCells(DrawRange &range, PendingDraws &waiting)
{
    const ArrayDraw &draw = *range.draw;
    const Box &target = waiting.targets[static_cast<size_t>(draw.target)].box;
    const std::span<const Arrays::Cell> cells = draw.arrays->cells;
    const auto place = [&](float x, float y, float z) { return draw.stage.place(x, y, z); };
    range.cells = 0;
    // Bit 0 is the first cell of this piece, not of the array. A piece has at most 64 cells, so
    // the shift stays in range.
    for (size_t i = range.from / CELL_SIZE, bit = 0; i * CELL_SIZE < range.end; i++, bit++)
        range.cells |= uint64_t{reachesInto(target, draw.frame.viewport, cells[i], SPARE, place)} << bit;
    // Neighbouring cells share vertices, so several threads may mark the same one. All store the
    // same value and nothing else depends on the order, so relaxed atomic stores suffice.
    forEachTriangle(range, [&](size_t i) {
        for (const uint32_t number : draw.arrays->corners.subspan(3 * i, 3))
            std::atomic_ref(waiting.codes[range.first + number]).store(WANTED, std::memory_order_relaxed);
    });
}

// Replaces the code of each vertex with its outcode. In small parts, WANTED on entry means that a
// visible cell uses the vertex; overwriting it frees the mark for collectTriangles, which uses it
// for vertices that need a colour. Vertex ranges do not overlap, so plain writes are enough here.
static void placeVertices(const DrawRange &range, PendingDraws &waiting)
{
    const ArrayDraw &draw = *range.draw;
    for (size_t i = range.from; i < range.end; i++) {
        uint8_t &code = waiting.codes[range.first + i];
        if (range.isSmall && code != WANTED)
            continue;
        const float *at = draw.arrays->vertices[i].place;
        const Point position = draw.stage.place(at[0], at[1], at[2]);
        code = outcode(position);
        if (!code && !placeCorner(draw.frame, position, waiting.shared[range.first + i]))
            code = NOWHERE;
    }
}

// Colours only the vertices that were marked: most triangles of a dense mesh cover no pixel, or lie outside the drawn
// part.
static void colourVertices(const DrawRange &range, PendingDraws &waiting)
{
    const ArrayDraw &draw = *range.draw;
    for (size_t i = range.from; i < range.end; i++)
        if (waiting.codes[range.first + i] == WANTED)
            waiting.sharedLooks[range.first + i] =
                lookOf(draw.stage(givenVertex(draw.arrays->vertices[i], draw.colouring, draw.colour)));
}

static void collectTriangles(const DrawRange &range, PendingDraws &waiting, Run &run)
{
    const ArrayDraw &draw = *range.draw;
    // Each range has a run of its own, so threads can add corners and triangles without locking.
    Collector collector(waiting, run, draw.frame, draw.target);
    uint8_t *own = waiting.codes.data() + range.first;
    const auto base = static_cast<uint32_t>(range.first);
    const auto codeOf = [own](uint32_t number) { // other threads may mark the vertex at the same time
        return std::atomic_ref(own[number]).load(std::memory_order_relaxed) & ~WANTED;
    };
    forEachTriangle(range, [&](size_t i) {
        const uint32_t *corners = &draw.arrays->corners[3 * i];
        const int a = codeOf(corners[0]), b = codeOf(corners[1]), c = codeOf(corners[2]),
                  anyOutside = a | b | c;
        if (a & b & c || anyOutside & NOWHERE)
            return;
        // Only triangles that cover a pixel mark their vertices, which saves colourVertices the
        // work for all others.
        if (!anyOutside) {
            if (collector.collect(base + corners[0], base + corners[1], base + corners[2], /*index=*/0))
                for (size_t k = 0; k < 3; k++)
                    std::atomic_ref(own[corners[k]]).store(WANTED, std::memory_order_relaxed);
            return;
        }
        // A cut triangle needs complete vertices before colourVertices has run. Its corners and
        // looks go into the run, so the shared vertices need no mark.
        const auto vertex = [&](uint32_t number) {
            return draw.stage(givenVertex(draw.arrays->vertices[number], draw.colouring, draw.colour));
        };
        collector.cut(vertex(corners[0]), vertex(corners[1]), vertex(corners[2]));
    });
}

// Places all waiting arrays in steps that must each finish before the next: mark the vertices of
// visible cells, place vertices, collect triangles, colour. Collecting reads the codes written by
// placing, and colouring reads the marks left by collecting.
void placeArrays(Window &window)
{
    PendingDraws &waiting = *window.waiting;
    if (waiting.arrays.empty())
        return;

    // Shared corners of earlier calls stay in front, because runs already refer to them by number.
    const size_t first = waiting.shared.size();
    size_t end = first;
    for (const ArrayDraw &draw : waiting.arrays)
        end += draw.arrays->vertices.size();
    if (end > waiting.shared.capacity()) { // with a reserve, since a mesh may gain vertices in a drag
        waiting.shared.reserve(end + end / 8);
        waiting.sharedLooks.reserve(end + end / 8);
        waiting.codes.reserve(end + end / 8);
    }
    waiting.shared.resize(end);
    waiting.sharedLooks.resize(end);
    waiting.codes.resize(end);
    std::vector<DrawRange> vertices, triangles;
    addSeenParts(waiting, first, vertices, triangles);
    if (std::ranges::any_of(triangles, &DrawRange::isSmall)) {
        // The codes must be zero before findCells marks any, as placeVertices skips each vertex
        // that is not marked.
        for (const DrawRange &range : vertices)
            if (range.isSmall)
                std::fill_n(waiting.codes.data() + range.first + range.from, range.end - range.from,
                            uint8_t{0});
        parallelFor(triangles.size(), [&](size_t i) {
            if (triangles[i].isSmall)
                findCells(triangles[i], waiting);
        });
    }
    parallelFor(vertices.size(), [&](size_t i) { placeVertices(vertices[i], waiting); });

    const size_t firstRun = waiting.nbRuns;
    // One run for each range, in the order of the arrays and their pieces, so the order of drawing
    // does not depend on which thread finishes first. All runs are added before the threads take
    // references to them.
    waiting.addRuns(triangles.size());
    parallelFor(triangles.size(), [&](size_t i) {
        Run &run = waiting.runs[firstRun + i];
        // Corners that cutting adds are numbered from the end of all shared ones, whichever array
        // the run belongs to.
        run.nbShared = static_cast<uint32_t>(end);
        collectTriangles(triangles[i], waiting, run);
    });
    parallelFor(vertices.size(), [&](size_t i) { colourVertices(vertices[i], waiting); });
    // The ranges point into this list, so it is cleared only after the last step.
    waiting.arrays.clear();
    waiting.nbInArrays = 0;
}

static bool isOutside(const Arrays &arrays, const VertexStage &stage)
{
    // Inverted bounds enclose nothing that could be tested, so the arrays are not ruled out.
    if (arrays.min[0] > arrays.max[0])
        return false;
    // Starts with all bits set, and AND keeps only the sides that all eight corners are beyond.
    // Codes 1 and 3 leave 1: outside. Codes 1 and 2 leave 0: the box may cross the view.
    int beyond = ~0;
    for (int i = 0; i < 8; i++)
        beyond &= sidesBeyond(stage.place((i & 1 ? arrays.max : arrays.min)[0],
                                          (i & 2 ? arrays.max : arrays.min)[1],
                                          (i & 4 ? arrays.max : arrays.min)[2]));
    return beyond;
}

// Whether the clip box lies inside the viewport. If not, pixels outside the viewport are drawn too.
static bool viewportClips(const Window &window)
{
    const Box &clip = window.clip, &viewport = window.viewport;
    return viewport.holds(clip.left, clip.bottom) && viewport.holds(clip.right, clip.top);
}

// Returns false only if all points lie beyond one common side, and true whenever that cannot be
// decided: without a window, with an object open, or if the viewport does not clip. The stride is
// in bytes. The loop ends as soon as no common side is left; with no points at all the result is
// false.
bool inview(const float *first, size_t count, size_t stride)
{
    const LockedWindow window;
    if (!window || thread().object || !viewportClips(*window))
        return true;

    const VertexStage stage(*window);
    int beyond = ~0;
    const char *at = reinterpret_cast<const char *>(first);
    for (size_t i = 0; i < count && beyond; i++, at += stride) {
        const float *point = reinterpret_cast<const float *>(at);
        beyond &= sidesBeyond(stage.place(point[0], point[1], point[2]));
    }
    return !beyond;
}

void drawarrays(const std::shared_ptr<const Arrays> &arrays, int colouring)
{
    if (!arrays || recorded<drawarrays>(__func__, arrays, colouring))
        return;
    const LockedWindow window;
    if (!window || arrays->corners.size() < 3)
        return;

    const VertexStage stage(*window);
    if (viewportClips(*window) && isOutside(*arrays, stage))
        return;
    // Measuring takes all vertices, whether or not a triangle uses them, and queues nothing.
    if (MeasuredDrawing *extent = thread().extent)
        return extent->add(*window,
                           {arrays->vertices[0].place, arrays->vertices.size(), sizeof arrays->vertices[0]});

    const uint32_t colour = window->colour();
    // Picking and windows without rgb take the way of single calls, since drawTriangles handles
    // the picking and passes on the vertices' indexes, whereas collectTriangles gives index 0 to
    // uncut triangles.
    if (thread().picking.buffer || !window->rgbDrawn()) {
        std::vector<Vertex> vertices;
        Triples triples;
        for (const Arrays::Vertex &vertex : arrays->vertices)
            vertices.push_back(
                stage(givenVertex(vertex, window->rgbDrawn() ? colouring : +ARRAY_PLAIN, colour)));
        for (size_t i = 2; i < arrays->corners.size(); i += 3)
            triples.push_back({arrays->corners[i - 2], arrays->corners[i - 1], arrays->corners[i]});
        return drawTriangles(*window, vertices, triples);
    }

    drawPointArrays(*window);
    PendingDraws &waiting = *window->waiting;
    // Placing happens later, so the entry holds what applies at this call: the stage, frame,
    // colour and target number, and a share in the arrays that keeps them alive until then.
    waiting.arrays.push_back({arrays, stage, fineFrame(*window), colouring, colour, presentTarget(*window)});
    waiting.nbInArrays += arrays->corners.size() / 3;
    constexpr size_t ENOUGH = 1 << 20;
    // Counts triangles of waiting arrays only, and draws once there are 1048576 of them.
    if (waiting.nbInArrays >= ENOUGH)
        drawWaiting(*window);
}

} // namespace gl
