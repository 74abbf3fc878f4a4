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

// The pixels of primitives: where they go and how they are written.
namespace gl
{

// What a primitive obeys. Polygons and boxes are filled with the pattern; clearing and pixel writes know
// neither depth nor stencil.
enum Use { CLEARS, LINES, TEXT, FILLS };

struct Target {
    uint32_t *pixels[2] = {};
    int buffers = 0, stride = 0;
    int grain = 1; // stored pixels along the side of one that is written
    Box box;       // within the window
    bool rgb = false;
    uint32_t mask = 0;
    int logic = 3;
    int blendSource = BF_ONE, blendDestination = BF_ZERO;
    uint32_t blendColour = 0;
    int32_t *depth = nullptr; // null: no test
    bool depthAlways = false;
    uint8_t *stencilled = nullptr; // null: no test
    StencilTest stencil;
    bool patterned = false;
    int patternGrain = 1; // stored pixels along the side of one of its own
    std::array<uint16_t, 16> pattern;
    bool *hit = nullptr; // picking: pixels are only noticed

    // Of triangles only.
    int rowStart = 0; // left end of the rows where no clip box cuts them: colours are summed from there
    std::shared_ptr<const Texture> texture;
    float round[2] = {};
    bool decal = false, fog = false;
    uint32_t fogColour = 0;
    float displace = 0, sink = 0;
    int surface = 0;      // as Window::surface
    Sunk *sunk = nullptr; // null: polygons don't sink
    bool isPerspective = false;

    bool blends() const { return rgb && (blendSource != BF_ONE || blendDestination != BF_ZERO); }
    // Only the usual depth test and one buffer, as shaded views are drawn.
    bool simple() const
    {
        return !hit && depth && !depthAlways && !stencilled && !patterned && logic == 3 && !blends() &&
               buffers == 1 && mask == ~0u;
    }
    bool plain() const { return !hit && !depth && !stencilled && !patterned && logic == 3 && !blends(); }
};
Target target(Window &window, Use use);
Target fine(Target target); // with places in stored pixels

// Pixels from x to the right, all inside the target's box. `step` 0: all have the first colour, or depth.
void span(const Target &target, int x, int y, int count, const uint32_t *colours, int step, const int32_t *z,
          int zStep);
void fill(const Target &target, const Box &box, uint32_t colour, int z);

// Depths are kept finer than callers give them: of a perspective, few of their steps lie far from the eye.
inline constexpr int FINE_Z = 256, FARTHEST = Z_FAR * FINE_Z;

// Where clip space lies on a window
struct ClipFrame {
    Box viewport;
    double zNear, zFar;
    double horizon, approach; // of a perspective: depth is the one, and the other over w. Else 0
};

inline ClipFrame frameOf(const Window &window)
{
    const auto &m = window.projection.m;
    const bool isPerspective = window.viewing && m[2][3] != 0;
    return {window.viewport, double(window.zNear) * FINE_Z, double(window.zFar) * FINE_Z,
            isPerspective ? (m[2][2] / m[2][3] + 1) / 2 : 0.0, isPerspective ? m[3][2] / 2 : 0.0};
}
ClipFrame fineFrame(const Window &window); // in stored pixels

// Window coordinates in 1/256 pixel, so that the same figure covers the same pixels wherever it is drawn from.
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
    Four colour;
    Four inverse; // texture coordinates over w, 1 over w, fog
};

struct Triangle {
    uint32_t corners[3]; // lowest first
    uint32_t index;      // colour of index planes
    int target;
    int from, end; // rows of pixels
};

// Numbers of figures by the bands of rows that they reach into, so that each band can be drawn by another processor. They keep
// their order in it
class Bands
{
  public:
    // rowsOf(i): the first row and the last of one, both inside the bands; none where it ends before it begins
    template <class RowsOf>
    void sort(uint32_t nbFigures, size_t nbBands, int height, const RowsOf &rowsOf)
    {
        starts.assign(nbBands + 1, 0);
        const auto eachBand = [&](const auto &take) {
            for (uint32_t i = 0; i < nbFigures; i++)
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

        // Each start has moved on to the next one.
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

// Some of them, in the order in which they were drawn
struct Run {
    uint32_t nbShared = 0;       // corners with lower numbers are those of all vertex arrays
    std::vector<Corner> corners; // numbered from there on
    std::vector<CornerLook> looks;
    std::vector<Triangle> triangles;
    Bands bands; // of the triangles

    void clear()
    {
        nbShared = 0;
        corners.clear();
        looks.clear();
        triangles.clear();
    }
};

// Vertex arrays on their way, with the state of the moment in which they were drawn
struct ArrayDraw {
    std::shared_ptr<const Arrays> arrays;
    VertexStage stage;
    ClipFrame frame;
    int colouring;
    uint32_t colour; // the present one
    int target;
};

// Large arrays are filled anew for each picture: nobody needs them cleared first.
template <class T>
struct Uncleared : std::allocator<T> {
    template <class U>
    struct rebind {
        using other = Uncleared<U>;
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

// Lines and marks on the points of an array (point_arrays.h), with the state of the moment in which they were drawn
struct PointDraw {
    Points points;
    Matrix clip;
    ClipFrame frame;
    Target to;
    uint32_t colour;
    const int32_t *course = nullptr; // null: squares
    size_t length = 0;
    uint64_t state = 0;           // as drawlines has it
    int size = 0;                 // of the squares; rows beside a line that it may cover
    uint16_t dashes = SOLID_LINE; // the line's pattern
    size_t firstPlace = 0;        // of its points among those of all
    double *depths = nullptr;     // room for those of its points, where they matter
    std::span<const Reach> reaches = {};
    std::vector<char> seenSteps = {},
                      seenPoints = {}; // by part, whether it has to be looked at; none: all have

    // Of single lines, which nobody else keeps
    std::vector<std::array<float, 3>> ownPoints = {};
    std::vector<int32_t> ownCourse = {};
};

// Without its depth, which few need: so more of them are near the processor.
struct PlacedPoint {
    int32_t x, y;    // as in Spot
    uint8_t outside; // planes that cut, beyond which it lies
    bool isPlaced;

    int column() const { return x >> 8; }
    int row() const { return y >> 8; }
};

// The pixels of a view that the lines of a large array cover. They are drawn again whenever a colour has changed, or something
// else close by.
struct Coverage {
    uint64_t state;
    size_t length; // of the course
    Matrix clip;
    Box viewport;
    std::vector<uint64_t> bits; // rows of whole words; none: only parts of it were drawn so far
    int nbParts = 0;            // how many of these

    size_t rowWords() const { return (static_cast<size_t>(viewport.width()) + 63) / 64; }
};

using PlacedPoints = std::vector<PlacedPoint, Uncleared<PlacedPoint>>;

struct Waiting {
    std::vector<PointDraw> points; // before all else
    PlacedPoints places;
    std::vector<double, Uncleared<double>> depths;
    std::list<Coverage> coverages; // the last used one first
    std::vector<uint32_t> covered; // room to make one
    std::vector<Run> runs =
        std::vector<Run>(1); // the first one of single calls; behind those in use wait empty ones
    size_t nbRuns = 1;
    std::vector<ArrayDraw> arrays; // behind the runs
    size_t nbInArrays = 0;         // triangles
    std::vector<Corner, Uncleared<Corner>> shared;
    std::vector<CornerLook, Uncleared<CornerLook>> sharedLooks; // of those that triangles need
    std::vector<uint8_t, Uncleared<uint8_t>>
        codes; // of the shared corners: planes of the view beyond which each lies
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

// ---- Places on the window ----

// The nearest whole number, halves up
inline int32_t rounded(double value)
{
    value += 0.5;
    const auto whole = static_cast<int32_t>(value);
    return whole - (value < whole);
}

// False: it can't be placed, as it lies behind the eye or far beyond the viewport. Callers that want no depth don't pay for it.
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
    // Far from the eye of a perspective, z and w differ by less than they are rounded.
    const double depth = frame.approach != 0 ? frame.horizon + frame.approach / p.w : double(p.z) / p.w;
    spot.z = frame.zNear + std::clamp(depth, 0.0, 1.0) * (frame.zFar - frame.zNear);
    return true;
}
inline bool place(const Window &window, const Point &clip, Spot &spot)
{
    return place(frameOf(window), clip, spot);
}

// The first row whose centre is not below a height.
inline int firstRow(int32_t y)
{
    return (y + 127) >> 8;
}

// Beyond this many viewports to each side figures are cut before they are filled, within it pixel by pixel:
// so a figure keeps its pixels when it leaves the viewport.
inline constexpr float GUARD = 16;

// The distances of a point from the planes that cut; inside where all are 0 or more.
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

// A bit for each plane beyond which the point lies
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

// A bit for each side of the view that the point lies beyond
inline int sidesBeyond(const Point &p)
{
    return (p.x < -p.w) | (p.x > p.w) << 1 | (p.y < -p.w) << 2 | (p.y > p.w) << 3 | (p.z < 0) << 4 |
           (p.z > p.w) << 5;
}

// False: nothing in there, from its min to its max, leaves a pixel in the target. place(x, y, z): in clip space; spare: pixels
// beside it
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

    // Beyond one of the planes through the eye and the target's sides, or before or behind all that is seen. So it holds also
    // for what reaches behind the eye
    constexpr int CUT_AWAY = 1 << 4 | 1 << 5;
    const float rounding = 1e-6f * size;
    int beyond = ~0;
    for (const Point &at : corners)
        beyond &= (at.x < left * at.w - rounding) | (at.x > right * at.w + rounding) << 1 |
                  (at.y < bottom * at.w - rounding) << 2 | (at.y > top * at.w + rounding) << 3 |
                  (sidesBeyond(at) & CUT_AWAY);
    return !beyond;
}

// ---- Figures ----

void settleShape(Window &window, Shape &shape); // the vertices given so far, through the present state
Vertex settleVertex(Window &window, float x, float y, float z);

void drawOpenLine(Window &window, Shape &shape); // what is not drawn yet; more may follow
void finishLine(Window &window, Shape &shape);
void drawLine(Window &window, const std::vector<Vertex> &vertices, bool closed);
void continueLine(Window &window, const Vertex &from, const Vertex &to, bool first); // of move and draw
void drawPolygon(Window &window, const std::vector<Vertex> &corners);
using Triples = std::vector<std::array<size_t, 3>>; // corners of triangles
void drawTriangles(Window &window, const std::vector<Vertex> &corners, const Triples &triples);
void drawStrip(Window &window, const std::vector<Vertex> &corners);
void drawFan(Window &window, const std::vector<Vertex> &corners); // round the first one
void drawWaiting(Window &window);                                 // arrays and triangles
void drawPointArrays(Window &window);
bool batchIsOpen();
// A line into an open batch (PointBatch); false: it has to be drawn
bool joinBatch(Window &window, const Shape &shape);
bool cutLine(Vertex &a, Vertex &b);              // where it leaves the view; false: nothing is left
int lengthOf(const Spot &from, const Spot &end); // in pixels

// A piece of a line. Its phase: pixels of the line that lie before it
struct Segment {
    Spot from, end;
    unsigned phase;
    bool goesOn; // from another one
};

// To a plain target, into which others draw the same colour at the same time
void drawSharedLine(const Target &to, const Segment &segment, uint32_t colour, uint16_t dashes);

// Lines of one colour in the window's style by several threads: each its own rows of stored pixels. `next` tells a segment;
// false: there are no more
void strokeRows(Window &window, const Box &rows, const Vertex &colour,
                const std::function<bool(Segment &)> &next);
ClipFrame strokeFrame(Window &window); // in which their places lie

void placeArrays(Window &window);  // into runs
int presentTarget(Window &window); // number of the target of triangles

// work(i) for all i below count, by all processors
void shareOut(size_t count, const std::function<void(size_t)> &work);

// work(from, end) for parts of these rows, by all processors where that many pixels are worth it
void shareRows(int first, int last, int width, const std::function<void(int, int)> &work);

// Components to 255 into a word. Both ways round and limit alike.
inline uint32_t pack(Four colour)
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
    return pack(Four{colour[0], colour[1], colour[2], colour[3]});
}

} // namespace gl
