/*
 * Turns a patch into a mesh of quads, or into a spline that runs along one of its directions. The
 * mesh takes its vertices from VN_patchSurface and joins the last row of a closed direction to the
 * first. The spline gets a key for each control point along the curve, weighted from four control
 * points across it.
 */
#include <algorithm>
#include <cmath>
#include <stdlib.h>

#include "core/geometry/mesh/mesh_edit.h"
#include "core/geometry/patch/patch_grid.h"
#include "core/geometry/point_numbers.h"
#include "core/geometry/surface_mesh.h"
#include "core/system/long_work.h"

// ---- To a mesh

static bool sampleVertices(VN_Patch *patch, VN_Mesh *mesh, int *nU, int *nV)
{
    VN_Vector *samples;
    VN_patchSurface(patch, &samples, nU, nV);
    mesh->vertices = samples ? VN_vertexAllocate(*nU * *nV) : nullptr;
    mesh->nbVertices = mesh->vertices ? *nU * *nV : 0;
    for (int i = 0; i < mesh->nbVertices; ++i)
        mesh->vertices[i].position = samples[i];
    free(samples);
    return mesh->vertices;
}

VN_Mesh *vn_patchMesh(VN_Patch *patch, bool textured)
{
    // An open direction has one more row of vertices than of polygons.
    const vn_PatchDirection u = patchDirection(patch, VN_PATCH_ALONG_U),
                            v = patchDirection(patch, VN_PATCH_ALONG_V);
    // The limit is tested by division, so the product is formed only once it is known to fit an
    // int. With 4096 rows, up to 4096 columns pass.
    const int64_t rows = int64_t(u.segments) * u.steps, columns = int64_t(v.segments) * v.steps;
    if (rows < 1 || columns < 1 || columns > mostPatchSamples / rows)
        return nullptr;

    int nU = 0, nV = 0;
    vn_MeshPtr mesh(VN_meshAllocate());
    if (mesh && sampleVertices(patch, mesh.get(), &nU, &nV))
        mesh->polygons = VN_polygonAllocate(int(rows * columns));
    if (!mesh || !mesh->polygons)
        return nullptr;

    for (int i = 0; i < rows; ++i) {
        vn_throwIfStopped();
        for (int j = 0; j < columns; ++j) {
            VN_Polygon &polygon = mesh->polygons[mesh->nbPolygons++];
            // The remainders matter only in a closed direction. With 3 rows of polygons, a closed
            // U has nU = 3 and row 2 continues at row 0; an open U has nU = 4 and it continues at
            // row 3.
            const int row = i * nV, next = (i + 1) % nU * nV, right = (j + 1) % nV;
            VN_polygonInitialize(&polygon, /*nbNodes=*/4, row + j, row + right, next + right, next + j);
            for (int k = 0; textured && k < polygon.nbNodes; ++k) {
                // Nodes 2 and 3 lie in the next row, nodes 1 and 2 in the next column. The
                // unwrapped i and j are used, so at a closed seam the texture runs on to its edge
                // instead of jumping back.
                polygon.nodes[k].u = 1 - float(i + (k > 1)) / rows;
                polygon.nodes[k].v = float(j + (k == 1 || k == 2)) / columns;
            }
        }
    }

    VN_meshUpdate(mesh.get());
    VN_meshInitVertexColors(mesh.get());
    const vn_IgnoreIndexTables ignoreTables;
    vn_meshCloseSeams(mesh.get(), VN_JOIN_NEIGHBOURS);
    return mesh.release();
}

// ---- To a curve

VN_Spline *VN_patchExtractSpline(VN_Patch *patch, int direction, float t)
{
    // patchDirection takes true for V. `along` is the direction of the curve, `across` the one in
    // which t is measured.
    const vn_PatchDirection along = patchDirection(patch, direction != VN_PATCH_ALONG_U);
    const vn_PatchDirection across = patchDirection(patch, direction == VN_PATCH_ALONG_U);

    VN_Spline *spline = VN_splineAllocate();
    if (!spline)
        return nullptr;
    spline->type = along.type;
    spline->closed = int16_t(along.closed);
    spline->tension = along.tension;
    spline->step = along.steps;
    VN_splineUpdateMatrix(spline);
    if (!patch->points || across.count < 1)
        return spline;
    spline->keys = VN_splineKeyAllocate(along.count);
    spline->nbKey = spline->keys ? along.count : 0;

    // A parameter on a border belongs to the segment before it.
    const int segment = t > 1 ? int(std::ceil(std::min(t, 1e9f))) - 1 : 0;
    // t = 2 gives segment 1 with fraction 1, and t = 2.25 gives segment 2 with fraction 0.25.
    // Below 0 the fraction is negative, which continues the first segment.
    const float fraction = t - float(segment),
                powers[4] = {fraction * fraction * fraction, fraction * fraction, fraction, 1};
    float basis[4][4] = {}, weights[4];
    // The weights depend only on t, so one set serves all keys.
    VN_splineBasisMatrix(across.type, across.tension, basis);
    for (int i = 0; i < 4; ++i)
        weights[i] =
            powers[0] * basis[0][i] + powers[1] * basis[1][i] + powers[2] * basis[2][i] + basis[3][i];

    for (int key = 0; key < spline->nbKey; ++key) {
        vn_Lanes points[4];
        for (int i = 0; i < 4; ++i)
            points[i] = toLanes(patch->points[key * along.stride + across.at(segment, i)]);
        VN_SplineKey &made = spline->keys[key];
        made.inHandle = made.position = made.outHandle = toVector(weightedSum(weights, points));
    }

    // In a patch the handles are control points of their own.
    if (spline->type == VN_SPLINETYPE_BEZIER)
        if (VN_Spline *shrunk = VN_bezierShrink(spline)) {
            VN_splineDispose(&spline);
            return shrunk;
        }
    return spline;
}
