// The surface of a thousand balls, with cells of three sizes. The time should grow with the surface: fourfold for cells
// of half the width. For one core, run it under `taskset -c 0`.

#include <benchmark/benchmark.h>

#include <cmath>

#include "core/deform/metaball_engine.h"

// Adds balls along a spiral, each touching its neighbours
static void fillEngine(int count)
{
    VCReInit();
    for (int i = 0; i < count; ++i) {
        const double turn = 0.1 * i, radius = 4.0 + 0.01 * i;
        const double transform[4][4] = {{1, 0, 0, 0},
                                        {0, 1, 0, 0},
                                        {0, 0, 1, 0},
                                        {radius * std::cos(turn), 0.02 * i, radius * std::sin(turn), 1}};
        int id;
        VCCreatePrim(0, transform, &id);
    }
}

static void surface(benchmark::State &state)
{
    fillEngine(1000);
    const double cell = 1.0 / double(state.range(0));
    const int level =
        5 + int(std::log2(double(state.range(0)))); // the grid has 2^level cells along each axis
    const vcGrid grid = {{-16, -6, -16}, cell, level};
    int nbVertices = 0, nbTriangles = 0;
    for (auto _ : state) {
        vcVtxDataStruct *vertices;
        vcPolyDataStruct *triangles;
        VCGenPolyData(&grid, /*normals=*/1, &nbVertices, &vertices, &nbTriangles, &triangles);
        vc_freeSurface(vertices, triangles);
    }
    state.counters["triangles"] = nbTriangles;
    VCReInit();
}
BENCHMARK(surface)->Arg(2)->Arg(4)->Arg(8)->Unit(benchmark::kMillisecond)->UseRealTime();
