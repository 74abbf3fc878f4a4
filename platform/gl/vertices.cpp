/*
 * Gathers the vertices between a begin and an end in the calling thread's shape, each with the
 * attributes that held when it was given, and draws the shape at its end. While a shape is open
 * its attributes live in `shape.next`: the begin copies them from the window and a matching end
 * writes them back. Move and draw keep a pen in the window instead, and pass on each segment at
 * once. Public calls first offer themselves to `recorded` and act only if it returns false.
 */
#include <algorithm>

#include "platform/gl/call.h"
#include "platform/gl/extent.h"
#include "platform/gl/lighting.h"
#include "platform/gl/raster.h"

// Vertices between begin and end, and the drawing position of move and draw.
namespace gl
{

// ---- From the caller's coordinates to clip space ----

void transformShape(Window &window, Shape &shape)
{
    const VertexStage stage(window);
    for (const GivenVertex &given : shape.given) {
        shape.vertices.push_back(stage(given));
        if (MeasuredDrawing *extent = thread().extent)
            extent->add(window, shape.vertices.back().at);
    }
    // Emptied so that a later call for the same shape transforms only newer vertices; the results
    // so far stay in `shape.vertices`.
    shape.given.clear();
}

Vertex transformVertex(Window &window, float x, float y, float z)
{
    // The colour is kept apart from `window.next`, so it has to be filled in separately, as in
    // beginShape.
    GivenVertex given = {x, y, z, window.next};
    given.state.colour = window.colour();
    const Vertex vertex = VertexStage(window)(given);
    if (MeasuredDrawing *extent = thread().extent)
        extent->add(window, vertex.at);
    return vertex;
}

// ---- Begin and end ----

static void beginShape(ShapeKind kind)
{
    const LockedWindow window;
    Shape &shape = thread().shape;
    if (!window)
        return;
    // After the report the new shape takes over, and the vertices of the unfinished one are
    // dropped.
    if (shape.kind != NONE)
        wrongUse("a begin inside another begin");

    shape.kind = kind;
    shape.next = window->next;
    shape.next.colour = window->colour();
    shape.rgb = window->rgbDrawn();
    shape.given.clear();
    shape.vertices.clear();
    shape.drawn = 0;
}

// Adds the open line to a batch, if there is one, without transforming its vertices
static bool endInBatch(ShapeKind kind)
{
    Shape &shape = thread().shape;
    // A line with vertices that were already transformed can't join, as `given` no longer holds
    // all of it. A wrong kind is left to endShape, which reports it.
    if (kind != shape.kind || (kind != LINE && kind != CLOSED_LINE) || !shape.vertices.empty())
        return false;
    const auto lock = lockScreen();
    Window *window = screen().find(thread().window);
    if (!window || !joinBatch(*window, shape))
        return false;
    window->next = shape.next;
    window->colour() = shape.next.colour;
    shape.given.clear();
    shape.kind = NONE;
    return true;
}

static void endShape(ShapeKind kind)
{
    if (batchIsOpen() && endInBatch(kind))
        return;
    // Taking the window also settles the open shape, so `shape.vertices` is complete below without
    // a call of transformShape here.
    const LockedWindow window;
    Shape &shape = thread().shape;
    if (!window)
        return;
    if (shape.kind != kind) {
        shape.kind = NONE;
        return wrongUse("an end without its begin");
    }

    // Attributes that were set inside the shape stay in force after it.
    window->next = shape.next;
    window->colour() = shape.next.colour;
    switch (kind) {
    case POLYGON:
        drawPolygon(*window, shape.vertices);
        break;
    case STRIP:
        drawStrip(*window, shape.vertices);
        break;
    default:
        finishLine(*window, shape);
    }
    shape.kind = NONE;
}

void bgnline()
{
    if (!recorded<bgnline>(__func__))
        beginShape(LINE);
}
void endline()
{
    if (!recorded<endline>(__func__))
        endShape(LINE);
}
void bgnclosedline()
{
    if (!recorded<bgnclosedline>(__func__))
        beginShape(CLOSED_LINE);
}
void endclosedline()
{
    if (!recorded<endclosedline>(__func__))
        endShape(CLOSED_LINE);
}
void bgnpolygon()
{
    if (!recorded<bgnpolygon>(__func__))
        beginShape(POLYGON);
}
void endpolygon()
{
    if (!recorded<endpolygon>(__func__))
        endShape(POLYGON);
}
void bgntmesh()
{
    if (!recorded<bgntmesh>(__func__))
        beginShape(STRIP);
}
void endtmesh()
{
    if (!recorded<endtmesh>(__func__))
        endShape(STRIP);
}

// Needs no lock, because it touches only the thread's own data. A vertex without a shape is
// reported if the thread has a window, and otherwise ignored.
static void addVertex(float x, float y, float z)
{
    Thread &own = thread();
    if (own.shape.kind != NONE)
        own.shape.given.push_back({x, y, z, own.shape.next});
    else if (own.window)
        wrongUse("a vertex outside begin and end");
}

void v2s(const short *p)
{
    if (!recorded<v2s>(__func__, values<2>(p)))
        addVertex(p[0], p[1], 0);
}
// Floats are exact for integers up to 16777216; 16777217 would become 16777216.
void v2i(const int *p)
{
    if (!recorded<v2i>(__func__, values<2>(p)))
        addVertex(static_cast<float>(p[0]), static_cast<float>(p[1]), 0);
}
void v2f(const float *p)
{
    if (!recorded<v2f>(__func__, values<2>(p)))
        addVertex(p[0], p[1], 0);
}
void v3f(const float *p)
{
    if (!recorded<v3f>(__func__, values<3>(p)))
        addVertex(p[0], p[1], p[2]);
}
void v3d(const double *p)
{
    if (!recorded<v3d>(__func__, values<3>(p)))
        addVertex(static_cast<float>(p[0]), static_cast<float>(p[1]), static_cast<float>(p[2]));
}

// Changes attributes of the next vertices: in the open shape without the lock, else in the window.
template <class Change>
static void setAttribute(const Change &change)
{
    Thread &own = thread();
    if (own.shape.kind != NONE)
        return change(own.shape.next);
    // The window is declared in the condition so that its lock lasts until the change is made.
    if (const LockedWindow window; window)
        change(window->next);
}

void n3f(const float *normal)
{
    if (recorded<n3f>(__func__, values<3>(normal)))
        return;
    setAttribute([normal](VertexState &state) {
        std::copy(normal, normal + 3, state.normal);
        state.lit = true;
    });
}

void t2f(const float *coordinates)
{
    if (recorded<t2f>(__func__, values<2>(coordinates)))
        return;
    setAttribute(
        [coordinates](VertexState &state) { std::copy(coordinates, coordinates + 2, state.texture); });
}

// ---- Move and draw ----

static void moveTo(float x, float y, float z)
{
    const LockedWindow window;
    if (!window)
        return;
    window->pen[0] = x;
    window->pen[1] = y;
    window->pen[2] = z;
    // Transformed now, with the matrices of the move. If they change before the next draw, the
    // start of the line stays where it was.
    window->penVertex = transformVertex(*window, x, y, z);
    window->penFresh = true;
}

static void drawTo(float x, float y, float z, bool relative)
{
    const FlushedWindow window;
    if (!window)
        return;
    float *pen = window->pen;
    // A relative step is added in the caller's coordinates: from a pen at (1, 2, 0), rdr(3, 0, 0)
    // leads to (4, 2, 0).
    pen[0] = relative ? pen[0] + x : x;
    pen[1] = relative ? pen[1] + y : y;
    pen[2] = relative ? pen[2] + z : z;

    const Vertex to = transformVertex(*window, pen[0], pen[1], pen[2]);
    // The start takes everything but its position from the end, so the segment has the attributes
    // of this draw throughout and doesn't blend from those of the previous point.
    Vertex from = to;
    from.at = window->penVertex.at;
    continueLine(*window, from, to, window->penFresh);
    window->penVertex = to;
    // Later draws continue the same line until a move starts another.
    window->penFresh = false;
}

void move(float x, float y, float z)
{
    if (!recorded<move>(__func__, x, y, z))
        moveTo(x, y, z);
}
void draw(float x, float y, float z)
{
    if (!recorded<draw>(__func__, x, y, z))
        drawTo(x, y, z, /*relative=*/false);
}
void rdr(float x, float y, float z)
{
    if (!recorded<rdr>(__func__, x, y, z))
        drawTo(x, y, z, /*relative=*/true);
}
void move2i(int x, int y)
{
    if (!recorded<move2i>(__func__, x, y))
        moveTo(static_cast<float>(x), static_cast<float>(y), 0);
}
void draw2i(int x, int y)
{
    if (!recorded<draw2i>(__func__, x, y))
        drawTo(static_cast<float>(x), static_cast<float>(y), 0, /*relative=*/false);
}
void move2s(short x, short y)
{
    if (!recorded<move2s>(__func__, x, y))
        moveTo(x, y, 0);
}
void draw2s(short x, short y)
{
    if (!recorded<draw2s>(__func__, x, y))
        drawTo(x, y, 0, /*relative=*/false);
}

} // namespace gl
