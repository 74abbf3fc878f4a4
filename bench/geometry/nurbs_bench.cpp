#include <benchmark/benchmark.h>

#include <math.h>
#include <memory>
#include <stdlib.h>
#include <vector>

#include "core/geometry/nurbs.h"
#include "core/geometry/triangles.h"
#include "core/system/parallel.h"

// Deformed surfaces become triangles anew for every frame: 1000 bicubic ones of 12 x 12 control points, on one
// core and on all.

struct Disposer {
    void operator()(VN_NurbsSrf *srf) const { VN_nurbsSrfDispose(&srf); }
};
using SurfacePtr = std::unique_ptr<VN_NurbsSrf, Disposer>;

static SurfacePtr makeSurface(int number)
{
    constexpr int SIDE = 12;
    SurfacePtr srf(VN_nurbsSrfAllocate());
    srf->uDir.noPoints = srf->vDir.noPoints = SIDE;
    srf->noPoints = SIDE * SIDE;
    srf->points = VN_nurbsPointsAllocate(srf->noPoints);
    for (int i = 0; i < srf->noPoints; ++i)
        srf->points[i] = {double(i % SIDE), double(i / SIDE), sin(i * 0.1 * number), 1, 0};
    VN_knotsSrfReparametrization(srf.get());
    return srf;
}

static void tessellate(benchmark::State &state, bool allCores)
{
    std::vector<SurfacePtr> surfaces;
    for (int i = 0; i < 1000; ++i)
        surfaces.push_back(makeSurface(i));

    const int64_t piece = allCores ? 10 : int64_t(surfaces.size());
    int64_t vertices = 0;
    for (auto _ : state) {
        VN_parallelFor(int64_t(surfaces.size()), piece, [&](int64_t first, int64_t last) {
            for (int64_t i = first; i < last; ++i) {
                int nbVertices = 0, nbTriangles = 0;
                VN_RVertex *points = nullptr;
                tn *triangles = nullptr;
                VN_nurbs2Triangle(nullptr, surfaces[i].get(), nullptr, 0, &nbVertices, &points, &nbTriangles,
                                  &triangles, 0);
                free(points);
                free(triangles);
                if (i == 0)
                    vertices += nbVertices * int64_t(surfaces.size());
            }
        });
    }
    state.counters["vertices"] = benchmark::Counter(double(vertices), benchmark::Counter::kIsRate);
}
BENCHMARK_CAPTURE(tessellate, oneCore, false)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(tessellate, allCores, true)->Unit(benchmark::kMillisecond)->UseRealTime();
