#include <stdlib.h>

#include "core/geometry/mesh.h"
#include "core/geometry/nurbs/nurbs_span.h"
#include "core/geometry/render_triangle.h"
#include "core/geometry/triangles.h"
#include "core/geometry/trim/tessellation.h"
#include "core/system/alloc.h"
#include "core/system/parallel.h"
#include "core/system/temporary_value.h"
#include "core/system/vector_operators.h"

// An untrimmed surface becomes a grid of vertices with two triangles in each cell. Each sample in U is a row: there,
// the surface is reduced to a curve along V, which is evaluated at all samples in V. The weights for these are the same
// for all rows.

namespace
{
// A sample in one direction. At a crease there are two samples in the same place, each with the derivatives of its
// side.
struct Sample {
    double parameter;
    double side; // where to take derivatives: a little before `parameter` for the first sample at a crease
    double step; // a small step into the surface on the side of this sample
    double leastSlope;
    // First control points of the spans at `parameter` and at `side`
    int first, sideFirst;
};

struct Direction {
    const VN_NurbsDir &dir;
    std::vector<Sample> samples;
    std::vector<int> cells; // by cell: the sample at which it begins
    std::vector<double> weights;

    Direction(const VN_NurbsDir &dir, int steps, double reach);

    // Weights of the control points: for the position, for the position at `side`, and for the derivative at `side`
    const double *position(size_t sample) const { return &weights[sample * 3 * dir.order]; }
    const double *beside(size_t sample) const { return position(sample) + dir.order; }
    const double *slope(size_t sample) const { return position(sample) + 2 * dir.order; }

    // The texture coordinate, from 0 to 1
    double texture(size_t sample) const
    {
        const double start = samples.front().parameter;
        return (samples[sample].parameter - start) / (samples.back().parameter - start);
    }
};
} // namespace

// `reach` is the result of vn_nurbsReach for the surface
Direction::Direction(const VN_NurbsDir &dir, int steps, double reach) : dir(dir)
{
    const std::vector<double> params = vn_nurbsSampleParams(dir, steps), creases = vn_nurbsCreases(dir);
    size_t crease = 0;
    for (const double parameter : params) { // the other members of the samples are set below
        while (crease < creases.size() && creases[crease] < parameter - NURBS_SAME)
            ++crease;
        if (crease < creases.size() && std::fabs(parameter - creases[crease]) < NURBS_SAME) {
            samples.push_back({parameter, vn_nurbsBeforeCrease(dir, parameter), 0, 0, 0, 0});
            ++crease;
        }
        cells.push_back(int(samples.size()));
        samples.push_back({parameter, parameter, 0, 0, 0, 0});
    }
    if (params.size() < 2)
        return;

    cells.pop_back();

    weights.resize(samples.size() * 3 * dir.order);
    double *next = weights.data();
    const double step = vn_nurbsSmallStep(dir);
    for (Sample &sample : samples) {
        const vn_NurbsSpan span(dir, sample.parameter), sideSpan(dir, sample.side);
        sample.first = span.first;
        sample.sideFirst = sideSpan.first;
        sample.leastSlope = vn_nurbsLeastSlope(sideSpan, reach);
        sample.step = sample.side != sample.parameter || sample.parameter == params.back() ? -step : step;
        span.weights(/*derivative=*/0, next);
        sideSpan.weights(/*derivative=*/0, next + dir.order);
        sideSpan.weights(/*derivative=*/1, next + 2 * dir.order);
        next += 3 * dir.order;
    }
}

namespace
{
struct Grid {
    const VN_NurbsSrf &srf;
    double reach;
    Direction u, v;

    Grid(const VN_NurbsSrf &srf, int uSteps, int vSteps)
        : srf(srf), reach(vn_nurbsReach(srf.points, srf.noPoints)), u(srf.uDir, uSteps, reach),
          v(srf.vDir, vSteps, reach)
    {
    }
};
} // namespace

static void fillRow(const Grid &grid, size_t row, VN_NurbsPoint *curve, VN_NurbsPoint *across,
                    VN_RVertex *out)
{
    const VN_NurbsSrf &srf = grid.srf;
    const int columns = srf.uDir.noPoints, rows = srf.vDir.noPoints, uOrder = srf.uDir.order,
              vOrder = srf.vDir.order;

    // The control points of the curve along V at this u, and of the derivative across it
    const Sample &u = grid.u.samples[row];
    for (int i = 0; i < rows; ++i) {
        const VN_NurbsPoint *points = srf.points + int64_t(i) * columns;
        curve[i] = vn_nurbsMix(points, /*stride=*/1, columns, u.first, grid.u.position(row), uOrder);
        across[i] = vn_nurbsMix(points, /*stride=*/1, columns, u.sideFirst, grid.u.slope(row), uOrder);
    }

    for (size_t column = 0; column < grid.v.samples.size(); ++column, ++out) {
        const Sample &v = grid.v.samples[column];
        const auto along = [&](const VN_NurbsPoint *points, int first, const double *weights) {
            return vn_nurbsMix(points, /*stride=*/1, rows, first, weights, vOrder);
        };
        const VN_NurbsPoint point = along(curve, v.first, grid.v.position(column));
        const VN_NurbsPoint beside =
            v.side == v.parameter ? point : along(curve, v.sideFirst, grid.v.beside(column));

        const VN_Dvector du =
                             vn_projectedDerivative(along(across, v.sideFirst, grid.v.beside(column)), point),
                         dv = vn_projectedDerivative(along(curve, v.sideFirst, grid.v.slope(column)), beside);
        out->u = float(1.0 - grid.u.texture(row));
        out->v = float(grid.v.texture(column));
        out->position = out->refPosition = toFloat(vn_cartesian(point));
        out->normal = toFloat(
            vn_nurbsNormal(srf, {u.side, v.side, u.step, v.step, u.leastSlope, v.leastSlope}, du, dv));
        out->color = VN_CORNER_GREY;
    }
}

static void fillVertices(const Grid &grid, VN_RVertex *vertices)
{
    constexpr int64_t VERTICES_A_PIECE = 4096;
    const int64_t rows = int64_t(grid.u.samples.size()), columns = int64_t(grid.v.samples.size());
    VN_parallelFor(rows, std::max<int64_t>(VERTICES_A_PIECE / columns, 1), [&](int64_t first, int64_t last) {
        const int points = grid.srf.vDir.noPoints;
        std::vector<VN_NurbsPoint> curves(2 * size_t(points));
        for (int64_t row = first; row < last; ++row)
            fillRow(grid, row, curves.data(), curves.data() + points, vertices + row * columns);
    });
}

static void fillTriangles(const Grid &grid, __VN_Material *material, int elem, VN_RVertex *vertices,
                          tn *triangles)
{
    const size_t columns = grid.v.samples.size();
    tn *triangle = triangles;
    const auto add = [&](VN_RVertex *a, VN_RVertex *b, VN_RVertex *c) {
        triangle->vertex[0] = a;
        triangle->vertex[1] = b;
        triangle->vertex[2] = c;
        triangle->material = material;
        triangle->elemIndex = elem;
        ++triangle;
    };
    for (const int row : grid.u.cells)
        for (const int column : grid.v.cells) {
            VN_RVertex *corner = vertices + row * columns + column, *nextRow = corner + columns;
            add(corner, nextRow, nextRow + 1);
            add(corner, nextRow + 1, corner + 1);
        }
}

// Surfaces from files may be damaged.
static bool canBeTriangles(const VN_NurbsSrf *srf)
{
    if (!srf || !srf->points || !vn_nurbsDirValid(&srf->uDir) || !vn_nurbsDirValid(&srf->vDir) ||
        int64_t(srf->uDir.noPoints) * srf->vDir.noPoints != srf->noPoints)
        return false;

    for (int i = 0; i < srf->noPoints; ++i) {
        const VN_NurbsPoint &point = srf->points[i];
        if (!std::isfinite(point.x + point.y + point.z + point.w))
            return false;
    }
    return true;
}

// Returns 0 if there are more than can be numbered
static int countTriangles(const VN_NurbsSrf &srf, int uSteps, int vSteps)
{
    const int64_t u = int64_t(vn_nurbsSampleParams(srf.uDir, uSteps).size());
    const int64_t v = int64_t(vn_nurbsSampleParams(srf.vDir, vSteps).size());
    return u < 2 || v < 2 || (u - 1) * (v - 1) > INT32_MAX / 2 ? 0 : int(2 * (u - 1) * (v - 1));
}

static constexpr int64_t LARGE = 256 << 20; // in bytes

static void makeGrid(const Grid &grid, __VN_Material *material, int elem, int *nbVrt, VN_RVertex **vrt,
                     int *nbTri, tn **tri)
{
    const int64_t rows = int64_t(grid.u.samples.size()), columns = int64_t(grid.v.samples.size());
    const int64_t triangles = int64_t(2 * grid.u.cells.size() * grid.v.cells.size());
    const int64_t bytes = rows * columns * int64_t(sizeof(VN_RVertex)) + triangles * int64_t(sizeof(tn));
    if (rows * columns > INT32_MAX || (bytes > LARGE && !VN_swapSpaceAvailable(bytes)))
        return;

    auto *vertices = static_cast<VN_RVertex *>(VN_calloc(rows * columns, sizeof(VN_RVertex)));
    auto *records = static_cast<tn *>(VN_calloc(triangles, sizeof(tn)));
    if (!vertices || !records) {
        free(vertices);
        free(records);
        return;
    }

    fillVertices(grid, vertices);
    fillTriangles(grid, material, elem, vertices, records);
    *nbVrt = int(rows * columns);
    *vrt = vertices;
    *nbTri = int(triangles);
    *tri = records;
}

void VN_nurbs2Triangle(VN_NurbsSrf *, VN_NurbsSrf *srf, __VN_Material **mat, int elem, int *nbVrt,
                       VN_RVertex **vrt, int *nbTri, tn **tri, int step)
{
    if (!canBeTriangles(srf))
        return;

    const int uSteps = step > 0 ? step : srf->uNoStep, vSteps = step > 0 ? step : srf->vNoStep;
    if (srf->noTrims <= 0) {
        if (countTriangles(*srf, uSteps, vSteps) > 0)
            makeGrid({*srf, uSteps, vSteps}, mat ? mat[0] : nullptr, elem, nbVrt, vrt, nbTri, tri);
        return;
    }

    const TemporaryValue u(srf->uNoStep, uSteps), v(srf->vNoStep, vSteps);
    TriangulateTrimmedNurbsSrf(srf, mat, elem, nbVrt, nbTri, vrt, tri);
}

int VN_nurbsSrfNoTriangles(VN_NurbsSrf *srf)
{
    if (!canBeTriangles(srf))
        return 0;
    return srf->noTrims > 0 ? VN_noTrimmedTriangles(srf) : countTriangles(*srf, srf->uNoStep, srf->vNoStep);
}
