#include <algorithm>
#include <memory>
#include <stdlib.h>
#include <utility>

#include "core/geometry/patch/patch_grid.h"
#include "core/geometry/render_arrays.h"
#include "core/geometry/render_triangle.h"
#include "core/geometry/triangles.h"
#include "core/system/parallel.h"

struct FreeBlock {
    void operator()(void *block) const { free(block); }
};
using Samples = std::unique_ptr<VN_Vector[], FreeBlock>;

// Maps the samples of one direction to rows of render vertices. Linear and bezier segments can meet at an edge, so each
// has its own border row. Smooth segments share the row.
struct RowLayout {
    int segments, steps, period; // period: from the first row of a segment to that of the next one
    bool closed;

    RowLayout(const vn_PatchDirection &direction, int steps)
        : segments(direction.segments), steps(steps),
          period(steps + (direction.type == VN_SPLINETYPE_LINEAR || direction.type == VN_SPLINETYPE_BEZIER)),
          closed(direction.closed)
    {
    }

    // Returns the segment and sample from which a row takes its position. The end of a segment differs from the start
    // of the next one by rounding, so both rows use the latter. Otherwise there would be gaps.
    std::pair<int, int> positionSampleOf(int row) const
    {
        const int segment = segmentOf(row), sample = sampleOf(row);
        const bool meetsNext = sample == steps && (closed || segment + 1 < segments);
        return meetsNext ? std::pair((segment + 1) % segments, 0) : std::pair(segment, sample);
    }

    int64_t rows() const { return int64_t(segments - 1) * period + steps + 1; }
    int64_t cells() const { return int64_t(segments) * steps; }
    int segmentOf(int row) const { return std::min(row / period, segments - 1); }
    int sampleOf(int row) const { return row - segmentOf(row) * period; }
    int rowOfCell(int cell) const { return cell / steps * period + cell % steps; }
    float parameter(int row) const
    {
        return (float(segmentOf(row)) + float(sampleOf(row)) / float(steps)) / float(segments);
    }
};

// The surface at rest, with the same samples; empty if it has a different shape
struct Reference {
    Samples samples;
    int nU = 0, nV = 0;

    Reference(const VN_Patch *ref, const VN_Patch *patch, const RowLayout &u, const RowLayout &v)
    {
        if (!ref || ref == patch)
            return;
        samples.reset(vn_patchSamples(ref, u.steps, v.steps, &nU, &nV));
        if (nU != u.cells() + !patch->uClosed || nV != v.cells() + !patch->vClosed)
            samples.reset();
    }

    VN_Vector at(int row, int column) const { return samples[size_t(row % nU) * nV + column % nV]; }
};

// Points and normals, stored for one pair of segments after the other
struct Grid {
    RowLayout u, v;
    const VN_Vector *points, *normals;

    size_t sample(std::pair<int, int> inU, std::pair<int, int> inV) const
    {
        return ((size_t(inU.first) * v.segments + inV.first) * (u.steps + 1) + inU.second) * (v.steps + 1) +
               inV.second;
    }
    int64_t rowsPerBatch() const { return std::max<int64_t>(1, 5000 / v.rows()); }
};

static void fillVertices(const Grid &grid, const Reference &reference, VN_RVertex *vertices)
{
    const RowLayout &u = grid.u, &v = grid.v;
    VN_parallelFor(u.rows(), grid.rowsPerBatch(), [&](int64_t first, int64_t last) {
        VN_RVertex *vertex = vertices + first * v.rows();
        for (int row = int(first); row < last; ++row)
            for (int column = 0; column < v.rows(); ++column, ++vertex) {
                const int i = u.segmentOf(row), sampleU = u.sampleOf(row);
                const int j = v.segmentOf(column), sampleV = v.sampleOf(column);
                vertex->u = u.parameter(row);
                vertex->v = v.parameter(column);
                vertex->position = vertex->refPosition =
                    grid.points[grid.sample(u.positionSampleOf(row), v.positionSampleOf(column))];
                vertex->normal = grid.normals[grid.sample({i, sampleU}, {j, sampleV})];
                if (reference.samples)
                    vertex->refPosition = reference.at(i * u.steps + sampleU, j * v.steps + sampleV);
            }
    });
}

static void setCorners(tn &triangle, VN_RVertex *a, VN_RVertex *b, VN_RVertex *c)
{
    triangle.vertex[0] = a;
    triangle.vertex[1] = b;
    triangle.vertex[2] = c;
}

static void fillTriangles(const Grid &grid, VN_RVertex *vertices, tn *triangles)
{
    const RowLayout &u = grid.u, &v = grid.v;
    const int64_t columns = v.rows();
    VN_parallelFor(u.cells(), grid.rowsPerBatch(), [&](int64_t first, int64_t last) {
        tn *triangle = triangles + 2 * first * v.cells();
        for (int i = int(first); i < last; ++i)
            for (int j = 0; j < v.cells(); ++j) {
                VN_RVertex *corner = vertices + u.rowOfCell(i) * columns + v.rowOfCell(j);
                VN_RVertex *opposite = corner + columns + 1;
                setCorners(*triangle++, corner, corner + 1, opposite);
                setCorners(*triangle++, corner, opposite, corner + columns);
            }
    });
}

void vn_patch2triangle(VN_Patch *ref, VN_Patch *patch, int, __VN_Material **mat, int elem, int *nbVrt,
                       VN_RVertex **vrt, int *nbTri, tn **tri, int step)
{
    const vn_RenderArrays out = {nbVrt, vrt, nbTri, tri};
    out.clear();

    const RowLayout u(patchDirection(patch, VN_PATCH_ALONG_U), step > 0 ? step : patch->uStep);
    const RowLayout v(patchDirection(patch, VN_PATCH_ALONG_V), step > 0 ? step : patch->vStep);
    Grid grid = {u, v, /*points=*/nullptr, /*normals=*/nullptr};

    // Uses the patch's samples if they are up to date. Otherwise makes temporary ones, since thousands of patches would
    // use much memory if they kept them.
    Samples ownPoints, ownNormals;
    if (step <= 0 && patch->subdivDone) {
        grid.points = patch->subdivPoints;
        grid.normals = patch->subdivNormals;
    } else {
        VN_Vector *points, *normals;
        vn_patchSubdivide(patch, u.steps, v.steps, &points, &normals);
        ownPoints.reset(points);
        ownNormals.reset(normals);
        grid.points = points;
        grid.normals = normals;
    }
    if (!grid.points)
        return;

    const Reference reference(ref, patch, u, v);
    out.allocate(u.rows() * v.rows(), 2 * u.cells() * v.cells(), mat ? *mat : nullptr, elem);
    fillVertices(grid, reference, *vrt);
    fillTriangles(grid, *vrt, *tri);
}
