#include "core/geometry/trim/tessellation.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <stdlib.h>

#include "core/geometry/mesh.h"
#include "core/geometry/nurbs/nurbs_span.h"
#include "core/geometry/render_triangle.h"
#include "core/geometry/triangles.h"
#include "core/geometry/trim/trim_loops.h"
#include "core/system/alloc.h"
#include "core/system/parallel.h"
#include "core/system/vector_operators.h"

// The (u, v) plane is sampled in columns and lines. The region between the trim loops is first divided at the creases
// across U, then into bands between the lines, and these into triangles. At last the corners are evaluated on the
// surface.

namespace
{
// The samples of one direction, scaled like its trim loops
struct Samples {
    double scale;
    std::vector<double> values;
    std::vector<double> borders; // both ends and the creases between them; each is a sample
    std::vector<double> before;  // by border: where to take derivatives for the part that ends there
};

// A corner on the surface. uSide and vSide are where derivatives are taken: at a crease, a little before it for the
// part that ends there.
struct SurfacePoint {
    double u, v;
    double uSide, vSide;

    bool isOnLineOf(const SurfacePoint &other) const { return v == other.v && vSide == other.vSide; }
};

struct Triangles {
    std::vector<SurfacePoint> points;
    std::vector<VN_Itriangle> corners;
};
} // namespace

static Samples samplesOf(const VN_NurbsDir &dir, int steps)
{
    Samples samples = {vn_trimScale(dir), {}, {}, {}};
    std::vector<double> params = vn_nurbsSampleParams(dir, steps);
    for (double &param : params)
        param *= samples.scale;
    for (const double param : params)
        if (samples.values.empty() || param - samples.values.back() > 2 * TRIM_SAME)
            samples.values.push_back(param);
    if (samples.values.size() < 2)
        return {samples.scale, {}, {}, {}};

    samples.values.back() = params.back();
    samples.borders.push_back(params.front());
    for (double crease : vn_nurbsCreases(dir)) {
        crease *= samples.scale;
        const auto next = std::lower_bound(samples.values.begin(), samples.values.end(), crease - TRIM_SAME);
        if (next != samples.values.end() && *next <= crease + TRIM_SAME && *next > samples.borders.back() &&
            *next < params.back())
            samples.borders.push_back(*next);
    }
    samples.borders.push_back(params.back());

    samples.before = samples.borders;
    for (size_t i = 1; i + 1 < samples.borders.size(); ++i)
        samples.before[i] = vn_nurbsBeforeCrease(dir, samples.borders[i] / samples.scale) * samples.scale;
    return samples;
}

// --- creases across U

// Rotates by 90 degrees, so that vertical lines become horizontal. The region stays on the left of its loops.
enum QuarterTurn : bool { TURN_LEFT, TURN_RIGHT };

static void turnByQuarter(vn_Loops *loops, QuarterTurn turn)
{
    for (VN_Dpoint2D &point : loops->points)
        point = turn == TURN_RIGHT ? VN_Dpoint2D{point.v, -point.u} : VN_Dpoint2D{-point.v, point.u};
}

// Returns the region between each two neighbouring borders, which are the creases and both ends of the surface.
static std::vector<vn_Loops> partAtCreases(vn_Loops loops, const std::vector<double> &borders)
{
    std::vector<vn_Loops> strips(borders.size() - 1);
    if (strips.size() == 1) {
        strips[0] = std::move(loops);
        return strips;
    }

    turnByQuarter(&loops, TURN_LEFT);
    const vn_Bands bands(loops, borders, {});
    for (const vn_Bands::Polygon &polygon : bands.polygons) {
        vn_Loops &strip = strips[polygon.band];
        for (int i = polygon.first; i < polygon.end; ++i)
            strip.points.push_back({bands.corners[i].u, bands.corners[i].v});
        strip.ends.push_back(int(strip.points.size()));
    }
    for (vn_Loops &strip : strips)
        turnByQuarter(&strip, TURN_RIGHT);
    return strips;
}

// --- triangles in the plane

// Numbers the corners. Neighbouring bands share the corners on the line between them, which belong to the upper band,
// unless the line is a crease. below: by line, where the band under it takes its derivatives; right, rightSide: the
// same for the end of the strip
static std::vector<int> numberCorners(const vn_Bands &bands, const std::vector<double> &lines,
                                      const std::vector<double> &below, double right, double rightSide,
                                      std::vector<SurfacePoint> *points)
{
    enum : int { UNUSED = -1, USED_ABOVE = -2 };
    std::vector<int> shared(bands.firstPlace.back(), UNUSED), numbers(bands.corners.size(), UNUSED);
    const auto isOnTop = [&](const vn_Bands::Polygon &polygon, int corner) {
        return bands.corners[corner].placeIndex >= bands.firstPlace[polygon.band + 1];
    };

    for (const vn_Bands::Polygon &polygon : bands.polygons)
        for (int i = polygon.first; i < polygon.end; ++i)
            if (bands.corners[i].placeIndex >= 0 && !isOnTop(polygon, i))
                shared[bands.corners[i].placeIndex] = USED_ABOVE;

    for (const vn_Bands::Polygon &polygon : bands.polygons)
        for (int i = polygon.first; i < polygon.end; ++i) {
            const auto [u, v, placeIndex] = bands.corners[i];
            const double side = below[polygon.band + 1];
            const bool onTop = isOnTop(polygon, i), onCrease = onTop && side != lines[polygon.band + 1];
            int &number = placeIndex < 0 || onCrease ? numbers[i] : shared[placeIndex];
            if (number >= 0 || (onTop && number == USED_ABOVE))
                continue;
            number = int(points->size());
            points->push_back({u, v, u == right ? rightSide : u, onCrease ? side : v});
        }

    for (size_t i = 0; i < numbers.size(); ++i)
        if (numbers[i] < 0)
            numbers[i] = shared[bands.corners[i].placeIndex];
    return numbers;
}

static void addStrip(const vn_Loops &loops, const Samples &u, const Samples &v, size_t strip, Triangles *out)
{
    const double left = u.borders[strip], right = u.borders[strip + 1];
    const std::vector<double> columns(std::lower_bound(u.values.begin(), u.values.end(), left),
                                      std::upper_bound(u.values.begin(), u.values.end(), right));
    const vn_Bands bands(loops, v.values, columns);
    if (out->corners.empty()) { // mostly there is only one strip, so this is enough
        out->corners.reserve(bands.corners.size());
        out->points.reserve(bands.corners.size() / 2);
    }

    std::vector<double> below = v.values;
    for (size_t i = 1; i + 1 < v.borders.size(); ++i)
        below[std::lower_bound(v.values.begin(), v.values.end(), v.borders[i]) - v.values.begin()] =
            v.before[i];
    const std::vector<int> numbers =
        numberCorners(bands, v.values, below, right, u.before[strip + 1], &out->points);

    const size_t before = out->corners.size();
    for (const vn_Bands::Polygon &polygon : bands.polygons)
        vn_addBandTriangles(bands, polygon, &out->corners);
    for (size_t i = before; i < out->corners.size(); ++i) {
        VN_Itriangle &triangle = out->corners[i];
        triangle = {numbers[triangle.a], numbers[triangle.b], numbers[triangle.c]};
    }
}

// A limit, since a damaged file can ask for any number of samples.
static bool hasRoom(const Samples &u, const Samples &v, const vn_Loops &loops)
{
    constexpr double MOST = 1e8, LARGE = 1 << 21;
    double crossings = 0.0;
    for (size_t i = 1; i < loops.points.size(); ++i)
        crossings += std::fabs(loops.points[i].v - loops.points[i - 1].v);
    crossings *= double(v.values.size()) / (v.values.back() - v.values.front());

    const double cells =
        double(u.values.size()) * double(v.values.size()) + double(loops.points.size()) + crossings;
    return cells < MOST && (cells < LARGE || VN_swapSpaceAvailable(int64_t(cells * 2 * sizeof(tn))));
}

static Triangles triangulate(const VN_NurbsSrf *srf)
{
    Triangles triangles;
    if (!srf || !srf->points || srf->noTrims <= 0 || !vn_nurbsDirValid(&srf->uDir) ||
        !vn_nurbsDirValid(&srf->vDir))
        return triangles;

    Samples u = samplesOf(srf->uDir, srf->uNoStep), v = samplesOf(srf->vDir, srf->vNoStep);
    if (u.values.empty() || v.values.empty())
        return triangles;

    vn_Loops loops = vn_trimLoops(*srf);
    vn_addLinesAtTurns(loops, &v.values, &u.values);
    if (!hasRoom(u, v, loops))
        return triangles;
    vn_splitAtColumns(u.values, &loops);

    const std::vector<vn_Loops> strips = partAtCreases(std::move(loops), u.borders);
    for (size_t i = 0; i < strips.size(); ++i)
        addStrip(strips[i], u, v, i, &triangles);
    for (SurfacePoint &point : triangles.points)
        point = {point.u / u.scale, point.v / v.scale, point.uSide / u.scale, point.vSide / v.scale};
    return triangles;
}

// --- evaluation on the surface

namespace
{
struct CurveDisposer {
    void operator()(__VN_NurbsCrv *curve) const { VN_nurbsCrvDispose(&curve); }
};
} // namespace
using CurvePtr = std::unique_ptr<__VN_NurbsCrv, CurveDisposer>;

// Evaluates places on one line. If there are many, the surface is first reduced to the curve there, and to the curve of
// the derivative across it.
static void putOnSurface(const VN_NurbsSrf &srf, const SurfacePoint *points, int64_t count,
                         VN_RVertex *vertices)
{
    for (int64_t i = 0; i < count;) {
        int64_t end = i + 1;
        while (end < count && points[end].isOnLineOf(points[i]))
            ++end;

        CurvePtr line, slope;
        if (srf.uDir.noPoints < 4 * (end - i)) {
            line.reset(VN_nurbsSrfExtractCurve(&srf, points[i].v, VN_NURBS_V));
            slope.reset(VN_nurbsSrfExtractCurve(&srf, points[i].vSide, VN_NURBS_V, /*derivative=*/1));
        }
        for (; i < end; ++i) {
            const auto [u, v, uSide, vSide] = points[i];
            VN_Dvector normal;
            VN_Dvector point =
                VN_nurbsSrfValueAndNormal(&srf, uSide, vSide, &normal, line.get(), slope.get());
            if (uSide != u || vSide != v)
                point = VN_nurbsSrfValue(&srf, u, v);
            vertices[i].position = vertices[i].refPosition = toFloat(point);
            vertices[i].normal = toFloat(normal);
        }
    }
}

static void fillVertices(const VN_NurbsSrf &srf, const std::vector<SurfacePoint> &points,
                         VN_RVertex *vertices)
{
    constexpr int64_t PIECE = 2048;
    VN_parallelFor(int64_t(points.size()), PIECE, [&](int64_t first, int64_t last) {
        putOnSurface(srf, &points[first], last - first, vertices + first);
    });

    // Texture coordinates from 0 to 1; u runs in the opposite direction
    const auto fractionAt = [](const VN_NurbsDir &dir, double parameter) {
        const double start = dir.knots[vn_firstKnot(dir)];
        return (parameter - start) / (dir.knots[vn_lastKnot(dir)] - start);
    };
    for (size_t i = 0; i < points.size(); ++i) {
        vertices[i].u = float(1.0 - fractionAt(srf.uDir, points[i].u));
        vertices[i].v = float(fractionAt(srf.vDir, points[i].v));
        vertices[i].color = VN_CORNER_GREY;
    }
}

static void fillTriangles(const std::vector<VN_Itriangle> &corners, __VN_Material *material, int elem,
                          VN_RVertex *vertices, tn *triangles)
{
    for (size_t i = 0; i < corners.size(); ++i) {
        tn &triangle = triangles[i];
        triangle.vertex[0] = vertices + corners[i].a;
        triangle.vertex[1] = vertices + corners[i].b;
        triangle.vertex[2] = vertices + corners[i].c;
        triangle.material = material;
        triangle.elemIndex = elem;
    }
}

void TriangulateTrimmedNurbsSrf(VN_NurbsSrf *srf, __VN_Material **mat, int elem, int *nbVrt, int *nbTri,
                                VN_RVertex **vrt, tn **tri, int indexed, VN_Itriangle **indexes)
{
    *nbVrt = *nbTri = 0;
    *vrt = nullptr;
    *tri = nullptr;
    if (indexed)
        *indexes = nullptr;

    const Triangles made = triangulate(srf);
    if (made.corners.empty())
        return;

    auto *vertices = static_cast<VN_RVertex *>(VN_calloc(made.points.size(), sizeof(VN_RVertex)));
    auto *triangles = static_cast<tn *>(VN_calloc(made.corners.size(), sizeof(tn)));
    auto *numbers = static_cast<VN_Itriangle *>(
        indexed ? VN_malloc(made.corners.size() * sizeof(VN_Itriangle)) : nullptr);
    if (!vertices || !triangles || (indexed && !numbers)) {
        free(vertices);
        free(triangles);
        free(numbers);
        return;
    }

    fillVertices(*srf, made.points, vertices);
    fillTriangles(made.corners, mat ? mat[0] : nullptr, elem, vertices, triangles);
    *nbVrt = int(made.points.size());
    *nbTri = int(made.corners.size());
    *vrt = vertices;
    *tri = triangles;
    if (indexed) {
        std::copy(made.corners.begin(), made.corners.end(), numbers);
        *indexes = numbers;
    }
}

int VN_noTrimmedTriangles(VN_NurbsSrf *srf)
{
    return int(triangulate(srf).corners.size());
}
