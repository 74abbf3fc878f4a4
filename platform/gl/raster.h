#pragma once

#ifdef __SSE2__
#include <emmintrin.h>
#endif

#include <algorithm>
#include <cmath>
#include <limits>
#include <list>
#include <span>
#include <utility>

#include "platform/gl/lighting.h"
#include "platform/gl/point_arrays.h"
#include "platform/gl/state.h"

// The pixels of primitives: where they are written, and how.
namespace gl
{

// The kind of a primitive, which decides what applies to it. Polygons and boxes are filled with the pattern; clearing
// and pixel writes ignore depth and stencil.
enum Use { CLEARS, LINES, TEXT, FILLS };

struct Target {
    uint32_t *pixels[2] = {};
    int buffers = 0; // number of `pixels`
    int stride = 0;  // stored pixels from one row to the next
    int grain = 1; // stored pixels along the side of a written pixel
    Box box;       // inside the window
    bool rgb = false;
    uint32_t mask = 0;
    int logic = LOGIC_SOURCE;
    int blendSource = BF_ONE, blendDestination = BF_ZERO;
    uint32_t blendColour = 0;
    int32_t *depth = nullptr; // null: no test
    bool depthAlways = false;
    uint8_t *stencilled = nullptr; // null: no test
    StencilTest stencil;
    bool patterned = false;
    int patternGrain = 1; // stored pixels along the side of a pattern pixel
    std::array<uint16_t, 16> pattern;
    bool *hit = nullptr; // for picking: set instead of writing pixels

    // Only for triangles
    int rowStart = 0; // where rows start without a clip box; colours are summed up from there
    std::shared_ptr<const Texture> texture;
    float texturePeriod[2] = {}; // set by texperiod
    bool decal = false, fog = false;
    uint32_t fogColour = 0;
    float displace = 0, sink = 0;   // set by displacepolygon and sinkpolygon
    uint16_t surface = 0;           // as Window::surface
    SinkingPolygon *sunk = nullptr; // null: polygons don't sink
    bool isPerspective = false;

    bool blends() const { return rgb && (blendSource != BF_ONE || blendDestination != BF_ZERO); }
    // Whether only the usual depth test and one buffer are in use, as in shaded views.
    bool testsOnlyDepth() const
    {
        return !hit && depth && !depthAlways && !stencilled && !patterned && logic == LOGIC_SOURCE &&
               !blends() && buffers == 1 && mask == ~0u;
    }
    bool plain() const
    {
        return !hit && !depth && !stencilled && !patterned && logic == LOGIC_SOURCE && !blends();
    }
};
Target target(Window &window, Use use);
Target inStoredPixels(Target target); // the same target, but its positions count stored pixels

// Writes pixels from x to the right, all inside the target's box. `step` and `zStep` 0: all pixels have the first
// colour or depth.
void span(const Target &target, int x, int y, int count, const uint32_t *colours, int step, const int32_t *z,
          int zStep);
void fill(const Target &target, const Box &box, uint32_t colour, int z);

// Depths are stored in finer steps than callers give them, since in perspective few steps are left for what is far
// away.
inline constexpr int FINE_Z = 256, FARTHEST = Z_FAR * FINE_Z;

// How clip space maps to a window
struct ClipFrame {
    Box viewport;
    double zNear, zFar;
    double horizon, approach; // in perspective: depth is horizon + approach / w; else both are 0
};

inline bool isPerspective(const Window &window)
{
    return window.viewing && window.projection.m[2][3] != 0;
}

inline ClipFrame frameOf(const Window &window)
{
    const auto &m = window.projection.m;
    const bool isPerspective = gl::isPerspective(window);
    return {window.viewport, double(window.zNear) * FINE_Z, double(window.zFar) * FINE_Z,
            isPerspective ? (m[2][2] / m[2][3] + 1) / 2 : 0.0, isPerspective ? m[3][2] / 2 : 0.0};
}
ClipFrame fineFrame(const Window &window); // with positions in stored pixels

// Window coordinates in 1/256 pixel. The rounding makes a shape cover the same pixels wherever it is drawn from.
struct Spot {
    int32_t x, y;
    double z;

    int column() const { return x >> 8; }
    int row() const { return y >> 8; }
};

// ---- Triangles that wait to be filled ----

struct Corner {
    int32_t x, y; // 1/256 pixel
    double z;
};

struct CornerLook {
    Float4 colour;
    Float4 inverse; // texture coordinates over w, 1 over w, fog
};

struct Triangle {
    uint32_t corners[3]; // sorted by height, lowest first
    uint32_t index;      // colour in index planes
    int target;
    int from, end; // rows of pixels
};

// Sorts shapes into the bands of rows that they touch, so that each band can be drawn by another processor. Within a
// band, the shapes keep their order
class Bands
{
  public:
    // rowsOf(i): the first and last row of a shape, both inside the bands; last < first: none
    template <class RowsOf>
    void sort(uint32_t nbShapes, size_t nbBands, int height, const RowsOf &rowsOf)
    {
        starts.assign(nbBands + 1, 0);
        const auto eachBand = [&](const auto &take) {
            for (uint32_t i = 0; i < nbShapes; i++)
                if (const auto [first, last] = rowsOf(i); first <= last)
                    for (int band = first / height; band <= last / height; band++)
                        take(i, starts[static_cast<size_t>(band)]);
        };
        eachBand([](uint32_t, uint32_t &number) { number++; });
        uint32_t total = 0;
        for (uint32_t &start : starts)
            total += std::exchange(start, total);
        order.resize(total);
        eachBand([this](uint32_t i, uint32_t &next) { order[next++] = i; });

        // Each start was moved to the start of the next band; this moves them back.
        std::copy_backward(starts.begin(), starts.end() - 1, starts.end());
        starts[0] = 0;
    }

    std::span<const uint32_t> operator[](size_t band) const
    {
        return {order.data() + starts[band], order.data() + starts[band + 1]};
    }

  private:
    std::vector<uint32_t> order, starts;
};

// Some of the waiting triangles, in drawing order
struct Run {
    uint32_t nbShared = 0;       // lower corner numbers belong to vertex arrays (PendingDraws::shared)
    std::vector<Corner> corners; // numbered from nbShared on
    std::vector<CornerLook> looks;
    std::vector<Triangle> triangles;
    Bands bands; // of `triangles`

    void clear()
    {
        nbShared = 0;
        corners.clear();
        looks.clear();
        triangles.clear();
    }
};

// A vertex array that waits to be drawn, with the state at the time of the call
struct ArrayDraw {
    std::shared_ptr<const Arrays> arrays;
    VertexStage stage;
    ClipFrame frame;
    int colouring;
    uint32_t colour; // the present colour
    int target;
};

// An allocator that doesn't clear large arrays, since they are filled completely for each picture.
template <class T>
struct UninitializedAllocator : std::allocator<T> {
    template <class U>
    struct rebind {
        using other = UninitializedAllocator<U>;
    };
    template <class U, class... Args>
    void construct(U *at, Args &&...args)
    {
        if constexpr (sizeof...(Args) > 0)
            new (at) U(std::forward<Args>(args)...);
        else
            new (at) U;
    }
};

inline constexpr uint16_t SOLID_LINE = 0xffff;

// Lines or squares on the points of an array (point_arrays.h), with the state at the time of the call
struct PointDraw {
    Points points;
    Matrix clip;
    ClipFrame frame;
    Target to;
    uint32_t colour;
    const int32_t *course = nullptr; // null: draws squares
    size_t length = 0;
    uint64_t state = 0;           // the state given to drawlines
    int size = 0;                 // of the squares; for lines, the rows beside a line that it may cover
    uint16_t dashes = SOLID_LINE; // the line's pattern
    size_t firstPlace = 0;        // the first of its points in PendingDraws::places
    double *depths = nullptr;     // room for the depths of its points; null: not needed
    std::span<const Reach> reaches = {};
    // For each part, whether it may be visible; empty: all are
    std::vector<char> seenSteps = {}, seenPoints = {};

    // Points and course of single lines, which are kept here
    std::vector<std::array<float, 3>> ownPoints = {};
    std::vector<int32_t> ownCourse = {};
};

// A point on the window. Its depth is stored elsewhere, since few draws need it and smaller records use the cache
// better.
struct PlacedPoint {
    int32_t x, y;    // as in Spot
    uint8_t outside; // one bit for each plane that the point lies beyond
    bool isPlaced;

    int column() const { return x >> 8; }
    int row() const { return y >> 8; }
};

// The pixels of a view that the lines of a large array cover. They are used to draw the lines again after a change of
// colour, or of something close by.
struct Coverage {
    uint64_t state;
    size_t length; // of the course
    Matrix clip;
    Box viewport;
    std::vector<uint64_t> bits; // whole words for each row; empty: so far, only parts of the array were drawn
    int nbPartialDraws = 0;     // how often only a part was drawn

    size_t rowWords() const { return (static_cast<size_t>(viewport.width()) + 63) / 64; }
};

using PlacedPoints = std::vector<PlacedPoint, UninitializedAllocator<PlacedPoint>>;

struct PendingDraws {
    std::vector<PointDraw> points; // drawn before everything else
    PlacedPoints placed;
    std::vector<double, UninitializedAllocator<double>> depths;
    std::list<Coverage> coverages; // the last used one first
    std::vector<uint32_t> covered; // memory for making one
    // The first run is for single calls; runs beyond nbRuns are kept for later
    std::vector<Run> runs = std::vector<Run>(1);
    size_t nbRuns = 1;
    std::vector<ArrayDraw> arrays; // drawn after the runs
    size_t nbInArrays = 0;         // number of triangles in `arrays`
    std::vector<Corner, UninitializedAllocator<Corner>> shared;
    // filled only for corners that triangles need
    std::vector<CornerLook, UninitializedAllocator<CornerLook>> sharedLooks;
    // One for each shared corner: the planes of the view that it lies beyond
    std::vector<uint8_t, UninitializedAllocator<uint8_t>> codes;
    std::vector<Target> targets;

    void addRuns(size_t count)
    {
        nbRuns += count;
        if (runs.size() < nbRuns)
            runs.resize(nbRuns);
    }

    const Corner &corner(const Run &run, uint32_t number) const
    {
        return number < run.nbShared ? shared[number] : run.corners[number - run.nbShared];
    }
    const CornerLook &look(const Run &run, uint32_t number) const
    {
        return number < run.nbShared ? sharedLooks[number] : run.looks[number - run.nbShared];
    }
};

// ---- Positions on the window ----

// Rounds to the nearest whole number, halves up
inline int32_t rounded(double value)
{
    value += 0.5;
    const auto truncated = static_cast<int32_t>(value);
    return truncated - (value < truncated);
}

// Returns false if the point can't be placed, since it lies behind the eye or far outside the viewport. The compiler
// leaves out the depth for callers that don't use it.
inline bool place(const ClipFrame &frame, const Point &p, Spot &spot)
{
    if (!(p.w > 0))
        return false;

    using Two = double __attribute__((vector_size(16)));
    const Box &v = frame.viewport;
    const Two corner = {double(v.left), double(v.bottom)}, size = {double(v.width()), double(v.height())};
    const Two at = corner + (Two{p.x, p.y} / Two{p.w, p.w} + 1) * 0.5 * size;
    constexpr double LIMIT = 1 << 20;
    if (!(at[0] > -LIMIT && at[0] < LIMIT && at[1] > -LIMIT && at[1] < LIMIT))
        return false;

    spot.x = rounded(at[0] * 256);
    spot.y = rounded(at[1] * 256);
    // Far from the eye, z and w differ by less than their rounding, so depth is computed from w alone.
    const double depth = frame.approach != 0 ? frame.horizon + frame.approach / p.w : double(p.z) / p.w;
    spot.z = frame.zNear + std::clamp(depth, 0.0, 1.0) * (frame.zFar - frame.zNear);
    return true;
}
inline bool place(const Window &window, const Point &clip, Spot &spot)
{
    return place(frameOf(window), clip, spot);
}

// The first row whose centre is not below y, in 1/256 pixel.
inline int firstRow(int32_t y)
{
    return (y + 127) >> 8;
}

// Shapes that reach further than this many viewports to each side are cut before filling. Nearer ones are clipped pixel
// by pixel, so that a shape keeps its pixels while it leaves the viewport.
inline constexpr float GUARD = 16;

// The distance of a point from a cutting plane. The point is inside if all distances are 0 or more.
inline constexpr int CUTS = 6;
inline float cutDistance(const Point &p, int plane)
{
    switch (plane) {
    case 0:
        return p.z;
    case 1:
        return p.w - p.z;
    case 2:
        return GUARD * p.w + p.x;
    case 3:
        return GUARD * p.w - p.x;
    case 4:
        return GUARD * p.w + p.y;
    default:
        return GUARD * p.w - p.y;
    }
}
Vertex between(const Vertex &a, const Vertex &b, float t);

// Returns a bit for each cutting plane that the point lies beyond
inline uint8_t outcode(const Point &at)
{
    const float reach = GUARD * at.w;
    if (std::fabs(at.x) <= reach && std::fabs(at.y) <= reach && at.z >= 0 && at.z <= at.w)
        return 0;
    uint8_t outside = 0;
    for (int plane = 0; plane < CUTS; plane++)
        outside |= static_cast<uint8_t>(!(cutDistance(at, plane) >= 0) << plane);
    return outside;
}

// Returns a bit for each side of the view that the point lies beyond
inline int sidesBeyond(const Point &p)
{
    return (p.x < -p.w) | (p.x > p.w) << 1 | (p.y < -p.w) << 2 | (p.y > p.w) << 3 | (p.z < 0) << 4 |
           (p.z > p.w) << 5;
}

// Returns false if nothing between reach.min and reach.max can change a pixel of the target. place(x, y, z) returns a
// position in clip space; `spare` is a margin round the target, in pixels
template <class Space, class Place>
bool reachesInto(const Box &target, const Box &viewport, const Space &reach, int spare, const Place &place)
{
    const auto side = [](int at, int first, int size) {
        return 2 * static_cast<float>(at - first) / static_cast<float>(size) - 1;
    };
    const float left = side(target.left - spare, viewport.left, viewport.width()),
                right = side(target.right + 1 + spare, viewport.left, viewport.width()),
                bottom = side(target.bottom - spare, viewport.bottom, viewport.height()),
                top = side(target.top + 1 + spare, viewport.bottom, viewport.height());
    Point corners[8];
    float size = 0;
    for (int i = 0; i < 8; i++) {
        Point &at = corners[i];
        at = place((i & 1 ? reach.max : reach.min)[0], (i & 2 ? reach.max : reach.min)[1],
                   (i & 4 ? reach.max : reach.min)[2]);
        size = std::max(size, std::fabs(at.x) + std::fabs(at.y) + std::fabs(at.w));
    }

    // Tests the planes through the eye and the target's sides, and the near and far plane. This also works for boxes
    // that reach behind the eye
    constexpr int CUT_AWAY = 1 << 4 | 1 << 5;
    const float rounding = 1e-6f * size;
    int beyond = ~0;
    for (const Point &at : corners)
        beyond &= (at.x < left * at.w - rounding) | (at.x > right * at.w + rounding) << 1 |
                  (at.y < bottom * at.w - rounding) << 2 | (at.y > top * at.w + rounding) << 3 |
                  (sidesBeyond(at) & CUT_AWAY);
    return !beyond;
}

// ---- Shapes ----

void transformShape(Window &window, Shape &shape); // transforms the vertices so far, with the present state
Vertex transformVertex(Window &window, float x, float y, float z);

void drawOpenLine(Window &window, Shape &shape); // draws the new vertices; more may follow
void finishLine(Window &window, Shape &shape);
void drawLine(Window &window, const std::vector<Vertex> &vertices, bool closed);
void continueLine(Window &window, const Vertex &from, const Vertex &to, bool first); // for move and draw
void drawPolygon(Window &window, const std::vector<Vertex> &corners);
using Triples = std::vector<std::array<size_t, 3>>; // corners of triangles
void drawTriangles(Window &window, const std::vector<Vertex> &corners, const Triples &triples);
void drawStrip(Window &window, const std::vector<Vertex> &corners);
void drawFan(Window &window, const std::vector<Vertex> &corners); // all triangles share the first corner
void drawWaiting(Window &window);                                 // draws the waiting arrays and triangles
void drawPointArrays(Window &window);
bool batchIsOpen();
// Adds a line to an open batch (PointBatch); false: the line has to be drawn now
bool joinBatch(Window &window, const Shape &shape);
bool cutLine(Vertex &a, Vertex &b);              // cuts the line at the edge of the view; false: nothing left
int lengthOf(const Spot &from, const Spot &end); // in pixels
bool isSteep(const Spot &from, const Spot &end); // longer upwards or downwards than sideways
bool isPoint(const Spot &from, const Spot &end); // without a length

// A piece of a line. phase: the length of the line before it, in pixels
struct Segment {
    Spot from, end;
    unsigned phase;
    bool goesOn; // the segment before it has its first pixel, too
};

// Draws into a plain target, into which other threads may draw the same colour at the same time
void drawSharedLine(const Target &to, const Segment &segment, uint32_t colour, uint16_t dashes);

// Draws lines of one colour in the window's line style. Several threads can call this at the same time, each with its
// own rows of stored pixels. `next` returns a segment; false: there are no more
void strokeRows(Window &window, const Box &rows, const Vertex &colour,
                const std::function<bool(Segment &)> &next);
ClipFrame strokeFrame(Window &window); // the frame for the positions of these segments

void placeArrays(Window &window);  // turns waiting arrays into runs
int presentTarget(Window &window); // number of the target for triangles in the present state

// Calls work(i) for all i below count, with all processors
void parallelFor(size_t count, const std::function<void(size_t)> &work);

// Calls work(from, end) for parts of these rows, with all processors if there are enough pixels
void parallelForRows(int first, int last, int width, const std::function<void(int, int)> &work);

// Packs colour components from 0 to 255 into a word. Both branches round and clamp in the same way.
inline uint32_t pack(Float4 colour)
{
    colour += 0.5f;
#ifdef __SSE2__
    __m128i parts = _mm_cvttps_epi32(reinterpret_cast<__m128>(colour));
    parts = _mm_packs_epi32(parts, parts);
    return static_cast<uint32_t>(_mm_cvtsi128_si32(_mm_packus_epi16(parts, parts)));
#else
    uint32_t word = 0;
    for (int i = 0; i < 4; i++)
        word |= static_cast<uint32_t>(colour[i] > 0 ? colour[i] < 255 ? colour[i] : 255 : 0) << i * 8;
    return word;
#endif
}
inline uint32_t pack(const float colour[4])
{
    return pack(Float4{colour[0], colour[1], colour[2], colour[3]});
}

} // namespace gl
