// A boolean of two balls that overlap by half. Besides reading and copying the meshes, the time should grow only with
// the polygons near the cut, which double when all polygons are four times as many.

#include <benchmark/benchmark.h>

#include <stdlib.h>

#include <algorithm>

#include "core/database/reldata.h"
#include "core/geometry/boolean.h"
#include "core/geometry/mesh.h"
#include "core/geometry/primitive.h"

static VN_Mesh *makeBall(int polygons)
{
    const int32_t most = VN_nbPolMax;
    VN_nbPolMax = 2 * polygons;
    int longitude = 10;
    while (longitude * longitude / 2 < polygons)
        longitude += 2;
    VN_Mesh *ball = VN_meshSphere(1, longitude / 2, longitude);
    VN_nbPolMax = most;
    return ball;
}

static void Boolean(benchmark::State &state)
{
    VN_Mesh *first = makeBall(int(state.range(1))), *second = makeBall(int(state.range(1)));
    VN_BoolSetup setup = {};
    setup.operation = int32_t(state.range(0));
    for (int i = 0; i < 4; ++i)
        setup.matrix[i][i] = setup.normalMatrix[i][i] = 1;
    setup.matrix[3][0] = 0.8f;
    setup.matrix[3][1] = 0.3f;
    for (auto _ : state) {
        VN_Mesh *result, *other;
        VN_computeBoolean(&setup, first, second, &result, &other);
        state.PauseTiming();
        VN_meshDispose(&result);
        state.ResumeTiming();
    }
    state.SetItemsProcessed(state.iterations() * (first->nbPolygons + second->nbPolygons));
    VN_meshDispose(&first);
    VN_meshDispose(&second);
}
BENCHMARK(Boolean)
    ->Args({VN_BOOLEAN_UNION, 1000})
    ->Args({VN_BOOLEAN_UNION, 10000})
    ->Args({VN_BOOLEAN_UNION, 100000})
    ->Args({VN_BOOLEAN_DIFFERENCE, 100000})
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

// One solid is flattened and leans by a hair: some vertices lie closer together than cuts are exact. They must not
// split each other's edges again and again.
static void BooleanOfNeighbours(benchmark::State &state)
{
    VN_Mesh *cube = VN_meshCube({0.5f, 0.5f, 0.5f}, {-0.5f, -0.5f, -0.5f}), *ball = VN_meshSphere(1, 8, 8);
    VN_BoolSetup setup = {};
    setup.operation = VN_BOOLEAN_INTERSECTION;
    const float leaning[4][4] = {{1, 3e-5f, 0, 0}, {-6e-7f, 0.2f, 0, 0}, {0, 0, 1, 0}, {0, 0.6f, 0, 1}};
    std::copy_n(&leaning[0][0], 16, &setup.matrix[0][0]);
    for (int i = 0; i < 4; ++i)
        setup.normalMatrix[i][i] = 1;
    for (auto _ : state) {
        VN_Mesh *result, *other;
        VN_computeBoolean(&setup, cube, ball, &result, &other);
        VN_meshDispose(&result);
    }
    VN_meshDispose(&cube);
    VN_meshDispose(&ball);
}
BENCHMARK(BooleanOfNeighbours)->Unit(benchmark::kMillisecond);
