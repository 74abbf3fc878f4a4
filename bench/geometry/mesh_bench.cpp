// What a mesh of a million quadrilaterals costs when it is loaded (link), deformed (normals) and rendered (triangles).
// The sizes differ by a factor of 16, to show that no time grows faster than the number of polygons. For one core, run
// it under `taskset -c 0`.

#include <benchmark/benchmark.h>

#include <cmath>
#include <stdlib.h>
#include <vector>

#include "core/construction/model_mesh.h"
#include "core/geometry/mesh/mesh_topology.h"
#include "core/geometry/render_triangle.h"
#include "core/geometry/triangles.h"
#include "core/system/matrix.h"

// A sheet of waves: no two polygons in a row lie in one plane.
static VN_Mesh *makeWaves(int size)
{
    VN_Mesh *mesh = VN_meshAllocate();
    mesh->nbVertices = (size + 1) * (size + 1);
    mesh->vertices = VN_vertexAllocate(mesh->nbVertices);
    for (int i = 0; i < mesh->nbVertices; ++i) {
        const float x = float(i % (size + 1)), y = float(i / (size + 1));
        mesh->vertices[i].position = {x, y, std::sin(x) * std::cos(y)};
    }

    mesh->nbPolygons = size * size;
    mesh->polygons = VN_polygonAllocate(mesh->nbPolygons);
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        const int corner = i / size * (size + 1) + i % size;
        VN_polygonInitialize(&mesh->polygons[i], 4, corner, corner + 1, corner + size + 2, corner + size + 1);
    }
    return mesh;
}

// A cone: one vertex that all polygons share
static VN_Mesh *makeCone(int sides)
{
    VN_Mesh *mesh = VN_meshAllocate();
    mesh->nbVertices = sides + 1;
    mesh->vertices = VN_vertexAllocate(mesh->nbVertices);
    for (int i = 0; i < sides; ++i) {
        const float angle = float(i) * 6.2831853f / float(sides);
        mesh->vertices[i].position = {100 * std::cos(angle), 100 * std::sin(angle), 0};
    }
    mesh->vertices[sides].position = {0, 0, 50};

    mesh->nbPolygons = sides;
    mesh->polygons = VN_polygonAllocate(sides);
    for (int i = 0; i < sides; ++i)
        VN_polygonInitialize(&mesh->polygons[i], 3, i, (i + 1) % sides, sides);
    return mesh;
}

static void finish(benchmark::State &state, VN_Mesh *mesh)
{
    state.SetItemsProcessed(state.iterations() * mesh->nbPolygons);
    VN_meshDispose(&mesh);
}

template <VN_Mesh *(*Make)(int)>
static void LinkMesh(benchmark::State &state)
{
    VN_Mesh *mesh = Make(int(state.range(0)));
    for (auto _ : state) {
        state.PauseTiming();
        vn_meshFreeLinks(mesh);
        state.ResumeTiming();
        VN_meshUpdate(mesh);
    }
    finish(state, mesh);
}
BENCHMARK(LinkMesh<makeWaves>)->Arg(250)->Arg(1000)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(LinkMesh<makeCone>)->Arg(4000)->Arg(60000)->Unit(benchmark::kMillisecond)->UseRealTime();

// No vertices coincide and no polygons are coplanar, but all must be compared.
static void CleanMesh(benchmark::State &state)
{
    VN_Mesh *mesh = makeWaves(int(state.range(0)));
    VN_meshUpdate(mesh);
    for (auto _ : state)
        VN_newMeshCleanup(mesh, 0.001f, 0.001f, /*mergeVertices=*/1, /*mergePolygons=*/1,
                          /*neighboursOnly=*/0);
    finish(state, mesh);
}
BENCHMARK(CleanMesh)->Arg(250)->Arg(1000)->Unit(benchmark::kMillisecond)->UseRealTime();

// Extrudes every third row of polygons, which gives each of them two walls
static void ExtrudeMesh(benchmark::State &state)
{
    const int size = int(state.range(0)), formerLimit = VN_nbPolMax;
    VN_nbPolMax = 10 * size * size;
    VN_Mesh *mesh = makeWaves(size);
    VN_meshUpdate(mesh);
    for (auto _ : state) {
        state.PauseTiming();
        VN_Mesh *copy = VN_meshCopy(mesh);
        for (int i = 0; i < copy->nbVertices; ++i)
            copy->vertices[i].flags = i / (size + 1) % 3 != 2;
        state.ResumeTiming();
        VN_meshExtrudePolygonSelected(copy);
        state.PauseTiming();
        VN_meshDispose(&copy);
        state.ResumeTiming();
    }
    VN_nbPolMax = formerLimit;
    finish(state, mesh);
}
BENCHMARK(ExtrudeMesh)->Arg(250)->Arg(1000)->Unit(benchmark::kMillisecond)->UseRealTime();

// Cuts a polygon in two and makes it whole again, as a user does by single clicks
static void CutPolygon(benchmark::State &state)
{
    const int size = int(state.range(0));
    VN_Mesh *mesh = makeWaves(size);
    VN_meshUpdate(mesh);
    for (auto _ : state) {
        vn_addEdgeToMesh(mesh, 0, size + 2);
        vn_removeEdgeFromMesh(mesh, vn_meshFindEdge(mesh, 0, size + 2));
    }
    VN_meshDispose(&mesh);
}
BENCHMARK(CutPolygon)->Arg(250)->Arg(1000)->Unit(benchmark::kMillisecond)->UseRealTime();

static void BevelMesh(benchmark::State &state)
{
    const int size = int(state.range(0)), formerLimit = VN_nbPolMax;
    VN_nbPolMax = 10 * size * size;
    VN_Mesh *mesh = makeWaves(size);
    VN_meshUpdate(mesh);
    for (auto _ : state) {
        VN_Mesh *made = VN_bevelMesh(mesh, VN_identite, 0.1f, /*taggedOnly=*/0, /*offset=*/1);
        VN_meshDispose(&made);
    }
    VN_nbPolMax = formerLimit;
    finish(state, mesh);
}
BENCHMARK(BevelMesh)->Arg(250)->Arg(1000)->Unit(benchmark::kMillisecond)->UseRealTime();

static void MeshNormals(benchmark::State &state)
{
    VN_Mesh *mesh = makeWaves(int(state.range(0)));
    VN_meshUpdate(mesh);
    for (auto _ : state) {
        VN_meshComputesPolygonNormal(mesh, VN_MESH_ALL);
        VN_meshComputeHardEdge(mesh, VN_MESH_ALL);
        VN_meshComputesVertexNormal(mesh, VN_MESH_ALL);
    }
    finish(state, mesh);
}
BENCHMARK(MeshNormals)->Arg(250)->Arg(1000)->Unit(benchmark::kMillisecond)->UseRealTime();

template <VN_Mesh *(*Make)(int)>
static void MeshRenderTriangles(benchmark::State &state)
{
    VN_Mesh *mesh = Make(int(state.range(0)));
    VN_meshUpdate(mesh);
    for (auto _ : state) {
        int nbVertices, nbTriangles;
        VN_RVertex *vertices;
        tn *triangles;
        VN_meshTriangles(mesh, mesh, /*nMat=*/0, /*mat=*/nullptr, /*elem=*/0, &nbVertices, &vertices,
                         &nbTriangles, &triangles, /*map=*/nullptr,
                         /*flat=*/0, /*poly=*/nullptr, /*node=*/nullptr);
        free(vertices);
        free(triangles);
    }
    finish(state, mesh);
}
BENCHMARK(MeshRenderTriangles<makeWaves>)->Arg(250)->Arg(1000)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(MeshRenderTriangles<makeCone>)->Arg(60000)->Unit(benchmark::kMillisecond)->UseRealTime();

// Triangulates a single polygon with many corners, half of them concave, as in caps and lettering
static void CutContour(benchmark::State &state)
{
    const int count = int(state.range(0));
    std::vector<VN_Vector> points;
    std::vector<int> indices;
    for (int i = 0; i < count; ++i) {
        const float angle = float(i) * 6.2831853f / float(count), radius = i % 2 ? 90 : 80;
        points.push_back({radius * std::cos(angle), radius * std::sin(angle), 0});
        indices.push_back(i);
    }
    for (auto _ : state) {
        int nbTriangles;
        VN_Itriangle *triangles;
        VN_triangulateContour(count, points.data(), count, indices.data(), &nbTriangles, &triangles,
                              /*unused=*/0);
        free(triangles);
    }
    state.SetItemsProcessed(state.iterations() * count);
}
BENCHMARK(CutContour)->Arg(100)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);
