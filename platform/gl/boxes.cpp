/*
 * Draws boxes, circles, arcs and sectors by turning them into transformed vertices for the line,
 * polygon and fan routines. Each public call first asks recorded(), which stores the call and
 * returns true while an object is being made, so that nothing is drawn then. Filled boxes that
 * stay upright on the window take a shorter way: they become a rectangle of whole pixels with one
 * depth and one colour.
 */
#include <algorithm>
#include <cmath>

#include "platform/gl/call.h"
#include "platform/gl/raster.h"

// Boxes, circles and sectors.
namespace gl
{

// Goes round the box, so corners 0 and 2 lie opposite each other and 0 and 3 share x1;
// outlineBox() and isUprightBox() count on this order.
static std::vector<Vertex> cornersOf(Window &window, float x1, float y1, float x2, float y2)
{
    return {transformVertex(window, x1, y1, 0), transformVertex(window, x2, y1, 0),
            transformVertex(window, x2, y2, 0), transformVertex(window, x1, y2, 0)};
}

static void outlineBox(float x1, float y1, float x2, float y2)
{
    const FlushedWindow window(TELLS_CHANGES);
    if (!window)
        return;
    // A box without width or height is drawn as one line: as an outline, its pixels would be drawn twice.
    std::vector<Vertex> corners = cornersOf(*window, x1, y1, x2, y2);
    if (x1 == x2 || y1 == y2)
        drawLine(*window, {corners[0], corners[2]}, /*closed=*/false);
    else
        drawLine(*window, corners, /*closed=*/true);
}

// Returns true if the corners form an upright box on the window, which can be filled without polygons.
static bool isUprightBox(Window &window, const std::vector<Vertex> &corners, Spot &low, Spot &high)
{
    Spot spots[4];
    for (int i = 0; i < 4; i++) {
        // Written as a negated >= so that a NaN distance is refused too.
        for (int plane = 0; plane < CUTS; plane++)
            if (!(cutDistance(corners[static_cast<size_t>(i)].at, plane) >= 0))
                return false;
        if (!place(window, corners[static_cast<size_t>(i)].at, spots[i]))
            return false;
    }
    // Columns and rows must still pair up after the transform. A box turned by 90 degrees fails
    // here, since corners 0 and 1 then differ in y, and is drawn as a polygon.
    if (spots[0].x != spots[3].x || spots[1].x != spots[2].x || spots[0].y != spots[1].y ||
        spots[2].y != spots[3].y || spots[0].z != spots[1].z || spots[0].z != spots[2].z)
        return false;

    low = {std::min(spots[0].x, spots[2].x), std::min(spots[0].y, spots[2].y), spots[0].z};
    high = {std::max(spots[0].x, spots[2].x), std::max(spots[0].y, spots[2].y), spots[0].z};
    return true;
}

static void fillBox(float x1, float y1, float x2, float y2, bool bothCorners)
{
    const FlushedWindow window(TELLS_CHANGES);
    if (!window)
        return;

    const std::vector<Vertex> corners = cornersOf(*window, x1, y1, x2, y2);
    Spot low, high;
    // Fog and texture can vary from pixel to pixel, so they rule out a fill with one colour. low
    // and high are set only past this test.
    if (!isUprightBox(*window, corners, low, high) || window->fog || window->texture)
        return drawPolygon(*window, corners);

    Box box = {low.column(), high.column(), low.row(), high.row()};
    if (!bothCorners) {
        // The first pixel whose centre isn't before the edge; edges count in 1/256 pixel
        const auto firstInside = [](int32_t edge) { return (edge + 127) >> 8; };
        // Edges at 128 and 640 give pixels 0 to 1: (128 + 127) >> 8 is 0, and (640 + 127) >> 8 is
        // 2, less one. A neighbour starting at 640 begins with pixel 2, so the two neither overlap
        // nor leave a gap. Equal edges give an empty box.
        box = {firstInside(low.x), firstInside(high.x) - 1, firstInside(low.y), firstInside(high.y) - 1};
    }
    const uint32_t colour = window->rgbDrawn() ? pack(corners[0].colour) : corners[0].index;
    fill(target(*window, FILLS), box, colour, static_cast<int>(low.z));
    noteChangedRows(*window, box.bottom, box.top);
}

// Coordinates are small whole numbers, except in the float calls.
static float f(int v)
{
    return static_cast<float>(v);
}

void sboxi(int x1, int y1, int x2, int y2)
{
    if (!recorded<sboxi>(__func__, x1, y1, x2, y2))
        outlineBox(f(x1), f(y1), f(x2), f(y2));
}
void sboxs(short x1, short y1, short x2, short y2)
{
    if (!recorded<sboxs>(__func__, x1, y1, x2, y2))
        outlineBox(x1, y1, x2, y2);
}
void recti(int x1, int y1, int x2, int y2)
{
    if (!recorded<recti>(__func__, x1, y1, x2, y2))
        outlineBox(f(x1), f(y1), f(x2), f(y2));
}
void rects(short x1, short y1, short x2, short y2)
{
    if (!recorded<rects>(__func__, x1, y1, x2, y2))
        outlineBox(x1, y1, x2, y2);
}
void rect(float x1, float y1, float x2, float y2)
{
    if (!recorded<rect>(__func__, x1, y1, x2, y2))
        outlineBox(x1, y1, x2, y2);
}
void sboxfi(int x1, int y1, int x2, int y2)
{
    if (!recorded<sboxfi>(__func__, x1, y1, x2, y2))
        fillBox(f(x1), f(y1), f(x2), f(y2), /*bothCorners=*/false);
}
void rectf(float x1, float y1, float x2, float y2)
{
    if (!recorded<rectf>(__func__, x1, y1, x2, y2))
        fillBox(x1, y1, x2, y2, /*bothCorners=*/true);
}
void rectfs(short x1, short y1, short x2, short y2)
{
    if (!recorded<rectfs>(__func__, x1, y1, x2, y2))
        fillBox(x1, y1, x2, y2, /*bothCorners=*/true);
}

// ---- Circles ----

// Points along an arc, close enough together for its size on the window.
static std::vector<Vertex> arcPoints(Window &window, float x, float y, float radius, int from, int to)
{
    // Angles are in tenths of a degree. The turn is brought into 0 to 3599: from 2700 to 900 is
    // -1800, which becomes 1800. A result of 0 from different angles means a full circle, from
    // equal ones no sweep.
    const int turned = ((to - from) % 3600 + 3600) % 3600;
    const double sweep = turned || to == from ? turned : 3600;

    float size = 0;
    const Vertex centre = transformVertex(window, x, y, 0);
    // Measures the radius in pixels along both axes and keeps the longer, since the transform may
    // stretch the circle. If neither point can be placed, size stays 0 and the smallest count is
    // used.
    for (const Vertex &edge :
         {transformVertex(window, x + radius, y, 0), transformVertex(window, x, y + radius, 0)}) {
        Spot a, b;
        if (place(window, centre.at, a) && place(window, edge.at, b))
            size = std::max(size, std::hypot(float(b.x - a.x), float(b.y - a.y)) / 256);
    }
    // A radius of 100 pixels gives 8 * 10 + 8 = 88 steps for a full circle and 22 for a quarter.
    // An empty sweep still gets one step, hence two equal points.
    const int most = std::clamp(static_cast<int>(8 * std::sqrt(size)) + 8, 16, 360);
    const int steps = std::max(static_cast<int>(std::ceil(most * sweep / 3600)), 1);

    std::vector<Vertex> points;
    constexpr double TENTH = 3.14159265358979323846 / 1800;
    for (int i = 0; i <= steps; i++) {
        const double angle = (from + sweep * i / steps) * TENTH;
        points.push_back(transformVertex(window, x + radius * static_cast<float>(std::cos(angle)),
                                         y + radius * static_cast<float>(std::sin(angle)), 0));
    }
    return points;
}

static void outlineArc(float x, float y, float radius, int from, int to)
{
    const FlushedWindow window;
    if (!window)
        return;
    std::vector<Vertex> points = arcPoints(*window, x, y, radius, from, to);
    const bool closed = to != from && (to - from) % 3600 == 0;
    // The last point of a full circle falls on the first, so it is dropped and the closed line
    // joins the ends.
    if (closed)
        points.pop_back();
    drawLine(*window, points, closed);
}

static void fillArc(float x, float y, float radius, int from, int to)
{
    const FlushedWindow window;
    if (!window)
        return;
    std::vector<Vertex> points = arcPoints(*window, x, y, radius, from, to);
    // The centre goes first as the hub of the fan. The repeated last point of a full circle stays,
    // as it closes the final slice.
    points.insert(points.begin(), transformVertex(*window, x, y, 0));
    drawFan(*window, points);
}

void circ(float x, float y, float radius)
{
    if (!recorded<circ>(__func__, x, y, radius))
        outlineArc(x, y, radius, /*from=*/0, 3600);
}
void circs(short x, short y, short radius)
{
    if (!recorded<circs>(__func__, x, y, radius))
        outlineArc(x, y, radius, /*from=*/0, 3600);
}
void arc(float x, float y, float radius, int from, int to)
{
    if (!recorded<arc>(__func__, x, y, radius, from, to))
        outlineArc(x, y, radius, from, to);
}
void arcs(short x, short y, short radius, int from, int to)
{
    if (!recorded<arcs>(__func__, x, y, radius, from, to))
        outlineArc(x, y, radius, from, to);
}
void circf(float x, float y, float radius)
{
    if (!recorded<circf>(__func__, x, y, radius))
        fillArc(x, y, radius, /*from=*/0, 3600);
}
void circfs(short x, short y, short radius)
{
    if (!recorded<circfs>(__func__, x, y, radius))
        fillArc(x, y, radius, /*from=*/0, 3600);
}
void arcf(float x, float y, float radius, int from, int to)
{
    if (!recorded<arcf>(__func__, x, y, radius, from, to))
        fillArc(x, y, radius, from, to);
}
void arcfs(short x, short y, short radius, int from, int to)
{
    if (!recorded<arcfs>(__func__, x, y, radius, from, to))
        fillArc(x, y, radius, from, to);
}

} // namespace gl
