#include <benchmark/benchmark.h>

#include <math.h>

#include "core/geometry/fitting.h"
#include "core/geometry/nurbs.h"

// A long freehand line becomes a cubic curve. The time should be proportional to the number of points, for a calm line
// and for one that trembles by ten times the tolerance.

static void fitLine(benchmark::State &state, double tremor)
{
    const int count = int(state.range(0));
    __VN_NurbsCrv *line = VN_nurbsCrvAllocate();
    line->dir.order = 2;
    line->dir.noPoints = count;
    line->points = VN_nurbsPointsAllocate(count);
    for (int i = 0; i < count; ++i)
        line->points[i] = {0.02 * i, sin(0.01 * i) + tremor * sin(1e3 * i * i), cos(0.003 * i), 1, 0};

    int points = 0;
    for (auto _ : state) {
        __VN_NurbsCrv *curve = VN_fitNurbsCurve(line, 4, 0.001, 179);
        points = curve->dir.noPoints;
        VN_nurbsCrvDispose(&curve);
    }
    VN_nurbsCrvDispose(&line);
    state.counters["control points"] = points;
    state.SetComplexityN(count);
}

BENCHMARK_CAPTURE(fitLine, calm, 0.0)->Arg(1000)->Arg(10000)->Arg(100000)->Complexity(benchmark::oN);
BENCHMARK_CAPTURE(fitLine, trembling, 0.01)->Arg(1000)->Arg(10000)->Arg(100000)->Complexity(benchmark::oN);
