// Models by handles: what access to a single property costs, and large meshes in one call

#include <benchmark/benchmark.h>
#include <stdio.h>
#include <stdlib.h>

#include <string>
#include <vector>

#include "core/geometry/mesh.h"
#include "sceneapi/sceneapi.h"

// Times how models are made, linked and read through the scene API's handles. Each benchmark gets
// its scene from startScene, which also resets it, and most use Square, whose arrays describe
// meshes from one polygon to a million. The loop over state is what gets timed, so setup stands
// before it or between PauseTiming and ResumeTiming. A failed start or a refused mesh ends the
// program, while a refused curve or formula only marks its own benchmark as skipped.
static QLN_Scene startScene()
{
    // Being static, this runs QLN_Init once per process, however many benchmarks call the
    // function. The reset below runs on each call.
    static const int started = QLN_Init("rsrc", /*loadDatabases=*/0);
    QLN_Scene scene;
    if (started != 0 || QLN_sceneReset() != 0 || QLN_sceneGetCurrent(&scene) != 0) {
        fprintf(stderr, "The scene API doesn't start here: run this in the project's folder.\n");
        exit(1);
    }
    return scene;
}

namespace
{
// A flat square of side x side polygons
struct Square {
    // One entry of 4 for each polygon. The cast comes before the multiplication, so the product is
    // computed as size_t and not as int.
    explicit Square(int side) : counts(size_t(side) * side, 4)
    {
        for (int y = 0; y <= side; ++y)
            for (int x = 0; x <= side; ++x)
                vertices.push_back({double(x), double(y), 0, 1});
        for (int y = 0; y < side; ++y)
            for (int x = 0; x < side; ++x) {
                // Vertices lie in rows of side + 1. With side 2, the polygon at x = 1, y = 1 has
                // at = 4 and the corners 4, 5, 8, 7, which go round its edge.
                const int at = y * (side + 1) + x;
                corners.insert(corners.end(), {at, at + 1, at + side + 2, at + side + 1});
            }
    }

    // Leaves the arrays unchanged, so one Square can make many models. The caller gets the handle
    // and decides when to destroy the model.
    QLN_Elem add(const QLN_Scene &scene) const
    {
        QLN_Elem model;
        if (QLN_meshCreate(&scene, int(vertices.size()), vertices.data(), int(counts.size()), counts.data(),
                           corners.data(), &model) != 0)
            exit(1);
        return model;
    }

    std::vector<QLN_DVector> vertices;
    std::vector<int> counts, corners;
};
} // namespace

static void readPlace(benchmark::State &state)
{
    const QLN_Scene scene = startScene();
    const QLN_Elem model = Square(1).add(scene);
    float x, y, z;
    for (auto _ : state)
        benchmark::DoNotOptimize(QLN_modelGetTranslation(&scene, &model, QLN_COORDSYS_GLOBAL, &x, &y, &z));
}
BENCHMARK(readPlace);

static void readProperty(benchmark::State &state)
{
    const QLN_Scene scene = startScene();
    const QLN_Elem model = Square(1).add(scene);
    float matte;
    for (auto _ : state)
        benchmark::DoNotOptimize(QLN_modelGetNodeMatte(&scene, &model, &matte));
}
BENCHMARK(readProperty);

// Makes a mesh of a million polygons
static void createLargeMesh(benchmark::State &state)
{
    const QLN_Scene scene = startScene();
    const Square square(1000);
    for (auto _ : state) {
        QLN_Elem model = square.add(scene);
        // Destroying the model isn't timed, but it must happen in each pass, or meshes of a
        // million polygons would pile up in the scene.
        state.PauseTiming();
        QLN_elementDestroy(&scene, &model);
        state.ResumeTiming();
    }
}
BENCHMARK(createLargeMesh)->Unit(benchmark::kMillisecond);

// Only links the mesh, which is the core's share of createLargeMesh
static void linkLargeMesh(benchmark::State &state)
{
    const QLN_Scene scene = startScene();
    QLN_Elem model = Square(1000).add(scene);
    __VN_Elem *elem;
    __VN_Model *record;
    void *data;
    // The loop reads the model's own mesh through this pointer, so the model is destroyed only
    // after the loop.
    qln_modelGetData(&scene, &model, QLN_GEOM_ORIGINAL, /*index=*/0, &elem, &record, &data);
    const auto *source = static_cast<const VN_Mesh *>(data);
    for (auto _ : state) {
        VN_Mesh *mesh = VN_meshAllocate();
        mesh->vertices = VN_vertexAllocate(source->nbVertices);
        mesh->nbVertices = source->nbVertices;
        mesh->polygons = VN_polygonAllocate(source->nbPolygons);
        mesh->nbPolygons = source->nbPolygons;
        for (int i = 0; i < mesh->nbVertices; ++i)
            mesh->vertices[i].position = source->vertices[i].position;
        for (int i = 0; i < mesh->nbPolygons; ++i) {
            VN_Polygon &polygon = mesh->polygons[i];
            // Four nodes are enough because Square makes only polygons with four corners. These
            // allocations, one per polygon, are part of the measured time.
            polygon.nodes = VN_polygonNodeAllocate(4);
            polygon.nbNodes = 4;
            for (int k = 0; k < 4; ++k)
                polygon.nodes[k].vertex = source->polygons[i].nodes[k].vertex;
        }
        // Comes after the copying, since it needs the positions and the vertex indices of all
        // polygons in place.
        VN_meshUpdate(mesh);
        state.PauseTiming();
        VN_meshDispose(&mesh);
        state.ResumeTiming();
    }
    QLN_elementDestroy(&scene, &model);
}
BENCHMARK(linkLargeMesh)->Unit(benchmark::kMillisecond);

static void readLargeMesh(benchmark::State &state)
{
    const QLN_Scene scene = startScene();
    const Square square(1000);
    QLN_Elem model = square.add(scene);
    // Allocated once, for 1001 x 1001 vertices, so that the loop measures the reading and not the
    // allocation.
    std::vector<QLN_DVector> vertices(square.vertices.size());
    for (auto _ : state)
        benchmark::DoNotOptimize(QLN_modelGetVertices(&scene, &model, QLN_GEOM_ORIGINAL, /*index=*/0,
                                                      int(vertices.size()), vertices.data()));
    QLN_elementDestroy(&scene, &model);
}
BENCHMARK(readLargeMesh)->Unit(benchmark::kMillisecond);

// Adds curves to one scene: the time of each must not grow with the number of curves.
static void createCurves(benchmark::State &state)
{
    const QLN_DVector points[] = {{0, 0, 0, 1}, {1, 2, 0, 1}, {3, 1, 0, 1}, {4, 0, 1, 1}};
    for (auto _ : state) {
        state.PauseTiming();
        // The reset in each pass removes the curves of the pass before. Otherwise the scene would
        // hold more than range(0) curves at the end.
        const QLN_Scene scene = startScene();
        state.ResumeTiming();
        for (int i = 0; i < state.range(0); ++i) {
            QLN_Elem curve;
            if (QLN_splineCreate(&scene, 3, /*closed=*/0, 4, points, &curve) != 0)
                return state.SkipWithError("refused");
        }
    }
    // Gives a rate per curve, by which the runs with 100, 1000 and 10000 curves can be compared
    // directly.
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(createCurves)->Arg(100)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);

// Adds formulas: a new formula must not cause a search through the whole scene.
static void createFormulas(benchmark::State &state)
{
    const Square square(1);
    for (auto _ : state) {
        state.PauseTiming();
        const QLN_Scene scene = startScene();
        std::vector<QLN_Elem> models;
        // One model more than there are formulas: models[0] is the one that all formulas read, and
        // each of the others gets one formula.
        for (int i = 0; i <= state.range(0); ++i)
            models.push_back(square.add(scene));
        char name[80];
        if (QLN_elementGetName(&scene, &models[0], sizeof name, name) != 0)
            return state.SkipWithError("no name");
        const std::string text = std::string(name) + ".etrny";
        state.ResumeTiming();
        for (int i = 1; i <= state.range(0); ++i) {
            QLN_Elem formula;
            if (QLN_expressionCreate(&scene, &models[size_t(i)], "etrnx", /*nbvars=*/0, /*varnames=*/nullptr,
                                     /*varstrs=*/nullptr, text.c_str(), &formula) != 0)
                return state.SkipWithError("refused");
        }
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(createFormulas)->Arg(500)->Arg(5000)->Unit(benchmark::kMillisecond);
