/*
 * Samples a surface at parameters in U and V and joins the samples by flat pieces. The linear
 * surface and the mesh of quadrilaterals both get their points from samplePoints, while a trimmed
 * surface goes through TriangulateTrimmedNurbsSrf and has its render vertices copied into the
 * mesh. In a closed direction the last sample adds a cell but no point. The two grids are numbered
 * differently: points of the surface run along U first, vertices of the mesh along V first.
 */
#include <stdlib.h>

#include "core/geometry/curve_pointers.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/geometry/nurbs/nurbs_span.h"
#include "core/geometry/render_triangle.h"
#include "core/geometry/surface_mesh.h"
#include "core/geometry/triangles.h"
#include "core/geometry/trim/tessellation.h"
#include "core/system/long_work.h"
#include "core/system/vector_operators.h"

// Converts surfaces to flat pieces between their samples, as a linear NURBS surface or as a mesh.

namespace
{
struct Samples {
    // It must be declared before `count`, which is computed from its size.
    std::vector<double> params;
    int count; // without the last sample of a closed direction, which repeats the first

    Samples(const VN_NurbsDir &dir, int steps)
        : params(vn_nurbsSampleParams(dir, steps)), count(int(params.size()) - (dir.closed ? 1 : 0))
    {
    }
};
} // namespace

// Calls visit(i, j, point) for each pair of samples
template <class Visit>
static void samplePoints(const VN_NurbsSrf *srf, const Samples &u, const Samples &v, Visit visit)
{
    // One curve along V is extracted for each sample in U and then serves all samples in V.
    for (int i = 0; i < u.count; ++i) {
        // A stop is checked while no extracted curve is held, since an exception would leak it.
        vn_throwIfStopped();
        __VN_NurbsCrv *curve = VN_nurbsSrfExtractCurve(srf, u.params[i], VN_NURBS_U);
        for (int j = 0; j < v.count; ++j)
            visit(i, j, VN_nurbsCrvValue(curve, v.params[j]));
        VN_nurbsCrvDispose(&curve);
    }
}

// --- NURBS

VN_NurbsSrf *VN_nurbsSrfConvertToLinear(const VN_NurbsSrf *srf)
{
    if (!srf || !srf->points || !vn_nurbsDirFilled(srf->uDir) || !vn_nurbsDirFilled(srf->vDir))
        return nullptr;
    if (srf->uDir.order == 2 && srf->vDir.order == 2)
        return VN_nurbsSrfCopy(srf);

    const Samples u(srf->uDir, srf->uNoStep), v(srf->vDir, srf->vNoStep);
    const int64_t total = int64_t(u.count) * v.count;
    // If there are too many samples, `params` is empty and the count is 0, or -1 in a closed
    // direction. Both counts are therefore tested, as the product of two negative ones would look
    // usable.
    vn_NurbsSrfPtr linear(u.count > 1 && v.count > 1 && total <= INT32_MAX ? VN_nurbsSrfAllocate() : nullptr);
    if (!linear || !(linear->points = VN_nurbsPointsAllocate(int(total))))
        return nullptr;
    linear->noPoints = int(total);
    linear->uDir.order = linear->vDir.order = 2;
    linear->uDir.noPoints = u.count;
    linear->vDir.noPoints = v.count;
    linear->uDir.closed = srf->uDir.closed;
    linear->vDir.closed = srf->vDir.closed;
    linear->uNoStep = linear->vNoStep = 1;
    samplePoints(srf, u, v, [&](int i, int j, VN_Dvector point) {
        // The sampled point is already divided by its weight, so the new weight is 1.
        linear->points[int64_t(j) * u.count + i] = {point.x, point.y, point.z, 1.0, 0};
    });
    // No knots have been set so far. This call makes them, so the orders, the counts and the
    // closed flags must be in place before it.
    VN_knotsSrfReparametrization(linear.get());
    return linear.release();
}

// --- meshes

static bool allocate(VN_Mesh *mesh, int64_t vertices, int64_t polygons)
{
    constexpr int64_t most = 1 << 24; // more samples than this come from a damaged file
    if (vertices < 3 || polygons < 1 || polygons > most || vertices > most)
        return false;

    // If only one array can be allocated, it stays in the mesh and is freed by the mesh's owner.
    // The count of the missing one is 0.
    mesh->vertices = VN_vertexAllocate(int(vertices));
    mesh->polygons = VN_polygonAllocate(int(polygons));
    mesh->nbVertices = mesh->vertices ? int(vertices) : 0;
    mesh->nbPolygons = mesh->polygons ? int(polygons) : 0;
    return mesh->vertices && mesh->polygons;
}

// Makes a quadrilateral for each cell of the grid. In closed directions the last cells wrap to the first vertices.
static bool makeQuads(const VN_NurbsSrf *srf, bool textured, VN_Mesh *mesh)
{
    const Samples u(srf->uDir, srf->uNoStep), v(srf->vDir, srf->vNoStep);
    // Cells are counted from all samples, vertices without the repeated one. A closed direction
    // with 5 samples has 4 cells and 4 vertices, an open one 4 cells and 5 vertices.
    const int64_t rows = int64_t(u.params.size()) - 1, columns = int64_t(v.params.size()) - 1;
    if (!allocate(mesh, int64_t(u.count) * v.count, rows * columns))
        return false;

    samplePoints(srf, u, v, [&](int i, int j, VN_Dvector point) {
        mesh->vertices[i * v.count + j].position = toFloat(point);
    });

    const auto fractionAt = [](const std::vector<double> &params, int64_t i) {
        return float((params[i] - params.front()) / (params.back() - params.front()));
    };
    VN_Polygon *polygon = mesh->polygons;
    for (int i = 0; i < rows; ++i) {
        vn_throwIfStopped();
        for (int j = 0; j < columns; ++j, ++polygon) {
            const int corners[4][2] = {{i, j}, {i + 1, j}, {i + 1, j + 1}, {i, j + 1}};
            const auto vertex = [&](int k) {
                // With 4 vertices in a closed U, the corner i + 1 = 4 of the last cell becomes 0.
                // In open directions the remainder changes nothing. The limit in `allocate` keeps
                // these numbers within int.
                return corners[k][0] % u.count * v.count + corners[k][1] % v.count;
            };
            VN_polygonInitialize(polygon, /*nbNodes=*/4, vertex(0), vertex(1), vertex(2), vertex(3));
            for (int k = 0; textured && k < 4; ++k) {
                // The coordinates belong to the corner of the polygon, not to the vertex, and use
                // the sample number before wrapping. So a shared vertex on the seam has 1 in the
                // last cell and 0 in the first.
                polygon->nodes[k].u = fractionAt(u.params, corners[k][0]);
                polygon->nodes[k].v = fractionAt(v.params, corners[k][1]);
            }
        }
    }
    return true;
}

static bool makeTriangles(VN_NurbsSrf *srf, bool textured, VN_Mesh *mesh)
{
    int nbVertices = 0, nbTriangles = 0;
    VN_RVertex *vertices = nullptr;
    tn *triangles = nullptr;
    VN_Itriangle *indexes = nullptr;
    TriangulateTrimmedNurbsSrf(srf, /*mat=*/nullptr, /*elem=*/0, &nbVertices, &nbTriangles, &vertices,
                               &triangles,
                               /*indexed=*/1, &indexes);

    // Without indexes the mesh stays empty. The loops are then skipped, and the function still
    // reaches the calls that free the three arrays.
    const bool hasArrays = indexes && allocate(mesh, nbVertices, nbTriangles);
    for (int i = 0; hasArrays && i < nbVertices; ++i)
        mesh->vertices[i].position = vertices[i].position;
    for (int i = 0; hasArrays && i < nbTriangles; ++i) {
        const int corners[3] = {indexes[i].a, indexes[i].b, indexes[i].c};
        VN_Polygon &polygon = mesh->polygons[i];
        VN_polygonInitialize(&polygon, /*nbNodes=*/3, corners[0], corners[1], corners[2]);
        for (int k = 0; textured && k < 3; ++k) {
            // U is mirrored and V is not: 0.75 becomes 0.25. Render vertices from fillRow also
            // hold 1 - u, while makeQuads gives the nodes the plain fraction.
            polygon.nodes[k].u = 1.0f - vertices[corners[k]].u;
            polygon.nodes[k].v = vertices[corners[k]].v;
        }
    }
    free(vertices);
    free(triangles);
    free(indexes);
    return hasArrays;
}

VN_Mesh *vn_nurbsSurfaceMesh(VN_NurbsSrf *srf, bool textured)
{
    // This also rejects a null surface, unusable knots and coordinates that are not finite, so the
    // code below can rely on them.
    if (VN_nurbsSrfNoTriangles(srf) <= 0)
        return nullptr;
    vn_MeshPtr mesh(VN_meshAllocate());
    if (!mesh)
        return nullptr;

    if (!(srf->noTrims > 0 ? makeTriangles(srf, textured, mesh.get()) : makeQuads(srf, textured, mesh.get())))
        return nullptr;

    VN_meshUpdate(mesh.get());
    VN_meshInitVertexColors(mesh.get());
    // makeQuads shares vertices only across closed directions. At a pole, or where the ends of an
    // open direction meet, several vertices still lie in the same place.
    vn_meshCloseSeams(mesh.get(), VN_JOIN_ALL_VERTICES);
    return mesh.release();
}
