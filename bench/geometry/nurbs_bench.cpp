#include <benchmark/benchmark.h>

#include <atomic>
#include <math.h>
#include <memory>
#include <stdlib.h>
#include <vector>

#include "core/geometry/nurbs.h"
#include "core/geometry/triangles.h"
#include "core/geometry/trim/composite.h"
#include "core/system/parallel.h"

// Deformed surfaces are triangulated anew for every frame: 1000 bicubic surfaces of 12 x 12 control points, 200 of them
// with a wavy outline and two round holes, on one core and on all.

struct Disposer {
    void operator()(VN_NurbsSrf *srf) const { VN_nurbsSrfDispose(&srf); }
};
using SurfacePtr = std::unique_ptr<VN_NurbsSrf, Disposer>;

static void addTrim(VN_NurbsSrf *srf, bool boundary, double u, double v, double radius, double wave)
{
    constexpr int POINTS = 16;
    __VN_NurbsCrv *curve = VN_nurbsCompGetClosedNC(POINTS, 4, 6);
    for (int i = 0; i < POINTS; ++i) {
        const double r = radius * (1 + wave * (i % 2)), angle = 2 * M_PI * i / POINTS;
        curve->points[i] = {u + r * cos(angle), v + r * sin(angle), 0, 1, 0};
    }
    VN_NurbsCompCrv *trim = VN_nurbsCompFromCurve(curve);
    trim->boundary = boundary;
    VN_nurbsSrfAddTrim(srf, trim);
    VN_nurbsCompDispose(&trim);
    VN_nurbsCrvDispose(&curve);
}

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
    if (number % 5 == 0) {
        addTrim(srf.get(), /*boundary=*/true, 4.5, 4.5, 4, 0.1);
        addTrim(srf.get(), /*boundary=*/false, 3, 4, 1, /*wave=*/0);
        addTrim(srf.get(), /*boundary=*/false, 6.2, 5.1, 1.2, 0.2);
    }
    return srf;
}

static void tessellate(benchmark::State &state, bool allCores)
{
    std::vector<SurfacePtr> surfaces;
    for (int i = 0; i < 1000; ++i)
        surfaces.push_back(makeSurface(i));

    // The allocator returns freed memory to the system at once until a large block has been freed. In a render that is
    // soon a picture.
    void *picture = malloc(16 << 20);
    benchmark::DoNotOptimize(picture);
    free(picture);

    const int64_t piece = allCores ? 10 : int64_t(surfaces.size());
    std::atomic<int64_t> made = 0;
    for (auto _ : state) {
        VN_parallelFor(int64_t(surfaces.size()), piece, [&](int64_t first, int64_t last) {
            for (int64_t i = first; i < last; ++i) {
                int nbVertices = 0, nbTriangles = 0;
                VN_RVertex *points = nullptr;
                tn *triangles = nullptr;
                VN_nurbs2Triangle(/*ref=*/nullptr, surfaces[i].get(), /*mat=*/nullptr, /*elem=*/0,
                                  &nbVertices, &points, &nbTriangles, &triangles, /*step=*/0);
                free(points);
                free(triangles);
                made += nbVertices;
            }
        });
    }
    state.counters["vertices"] = benchmark::Counter(double(made), benchmark::Counter::kIsRate);
}
BENCHMARK_CAPTURE(tessellate, oneCore, false)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(tessellate, allCores, true)->Unit(benchmark::kMillisecond)->UseRealTime();

// The display lines of these surfaces: all, as after a change of shape, or only those that a moved control point
// affects. Trimmed surfaces always compute all their lines.
static void displayLines(benchmark::State &state, bool trimmed, bool all)
{
    std::vector<SurfacePtr> surfaces;
    for (int i = 0; i < 1000; ++i) {
        surfaces.push_back(makeSurface(trimmed ? 5 * i : 5 * i + 1));
        VN_nurbSrfUpdateLines(surfaces.back().get());
    }

    int64_t lines = 0;
    int point = 0;
    for (auto _ : state) {
        point = (point + 7) % surfaces[0]->noPoints;
        for (const SurfacePtr &srf : surfaces) {
            if (all)
                VN_nurbsSrfDisposeLines(srf.get());
            else
                VN_nurbsSrfMovePoint(srf.get(), point, 1, 2, 3, 1);
            VN_nurbSrfUpdateLines(srf.get());
            lines += srf->noLines;
        }
    }
    state.counters["lines"] = benchmark::Counter(double(lines), benchmark::Counter::kIsRate);
}
BENCHMARK_CAPTURE(displayLines, all, false, true)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(displayLines, onePointMoved, false, false)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(displayLines, trimmed, true, true)->Unit(benchmark::kMillisecond);
