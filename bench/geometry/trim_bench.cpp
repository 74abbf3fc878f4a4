/*
 * Times how closed curves are projected onto a NURBS surface or cut holes into it. Trims pile up
 * in the surface they are applied to, so each iteration works on a fresh copy, while the untouched
 * original serves as the shape. Afterwards the number of trims or projections is checked, so that
 * a run which lost curves is reported as an error and not as a good time.
 */
#include <benchmark/benchmark.h>

#include <math.h>
#include <stdlib.h>

#include "core/construction/surface_of_curves.h"
#include "core/geometry/trim/composite.h"
#include "core/geometry/trim/trim.h"
#include "core/system/matrix.h"

// Smooth curves of 12 control points and 120 samples on a wavy bicubic surface of 100 x 100 control points.

static vn_NurbsSrfPtr makeSurface()
{
    constexpr int SIDE = 100;
    vn_NurbsSrfPtr srf(VN_nurbsSrfAllocate());
    srf->uDir.noPoints = srf->vDir.noPoints = SIDE;
    srf->noPoints = SIDE * SIDE;
    srf->points = VN_nurbsPointsAllocate(srf->noPoints);
    // x and y equal column and row, 0 to 99, and the height stays between -3 and 3.
    for (int i = 0; i < srf->noPoints; ++i)
        srf->points[i] = {double(i % SIDE), double(i / SIDE), 3 * sin(i % SIDE * 0.3) * cos(i / SIDE * 0.2),
                          1, 0};
    VN_knotsSrfReparametrization(srf.get());
    return srf;
}

static vn_NurbsCrvPtr makeCurve(double x, double y, double radius, int steps)
{
    constexpr int POINTS = 12;
    vn_NurbsCrvPtr curve(VN_nurbsCompGetClosedNC(POINTS, 4, steps));
    for (int i = 0; i < POINTS; ++i) {
        // Long and short radii alternate, so 12 points give six lobes. At z = 10 the curve lies
        // above the whole surface, and trimBy projects it straight down.
        const double r = radius * (i % 2 ? 0.6 : 1), angle = 2 * M_PI * i / POINTS;
        curve->points[i] = {x + r * cos(angle), y + r * sin(angle), 10, 1, 0};
    }
    return curve;
}

static void trimBy(VN_NurbsSrf *srf, VN_NurbsSrf *shape, __VN_NurbsCrv *curve, surfaceOpType operation)
{
    // The curve's own noStep is passed on, so the steps chosen in makeCurve also reach the trim.
    Trim *trim = VN_nurbsTrimCreateP(srf, curve, trimOpHole, trimProjParallel, trimCoordGlobal, /*eye=*/{},
                                     {0, 0, -1}, VN_identite, VN_identite, curve->noStep, operation);
    trim->shape = shape;
    VN_nurbsTrimTrim(trim);
    VN_nurbsTrimDestroy(&trim);
}

static void manyCurves(benchmark::State &state, surfaceOpType operation)
{
    const vn_NurbsSrfPtr shape = makeSurface();
    std::vector<vn_NurbsCrvPtr> curves;
    // Centres are 9.5 apart and radii at most 4, which leaves gaps of 1.5. The control points span
    // 2 to 95.5, inside the surface's 0 to 99.
    for (int i = 0; i < 100; ++i)
        curves.push_back(makeCurve(6 + i % 10 * 9.5, 6 + i / 10 * 9.5, 4, 10));
    for (auto _ : state) {
        const vn_NurbsSrfPtr srf(VN_nurbsSrfCopy(shape.get()));
        for (const vn_NurbsCrvPtr &curve : curves)
            trimBy(srf.get(), shape.get(), curve.get(), operation);
        // Cutting and projecting are counted apart; the sum lets one check serve both.
        if (srf->noTrims + srf->noProjs < 100)
            state.SkipWithError("curves are missing");
    }
}
BENCHMARK_CAPTURE(manyCurves, project_100, surfaceOpProject)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(manyCurves, cut_100, surfaceOpTrim)->Unit(benchmark::kMillisecond);

// The time should be proportional to the number of samples.
static void finerCurve(benchmark::State &state)
{
    const vn_NurbsSrfPtr shape = makeSurface();
    const vn_NurbsCrvPtr curve = makeCurve(48, 48, 40, int(state.range(0)));
    setenv("VN_NO_HIGH_DEGREE_TRIM", "1", 1); // leaves out curve fitting, which has a time of its own
    for (auto _ : state) {
        const vn_NurbsSrfPtr srf(VN_nurbsSrfCopy(shape.get()));
        trimBy(srf.get(), shape.get(), curve.get(), surfaceOpTrim);
        if (srf->noTrims != 2) // the outline of the surface, and the hole
            state.SkipWithError("the hole is missing");
    }
    // The environment belongs to the whole process, so the setting must not outlive this
    // benchmark.
    unsetenv("VN_NO_HIGH_DEGREE_TRIM");
}
BENCHMARK(finerCurve)->Arg(50)->Arg(100)->Arg(200)->Arg(400)->Unit(benchmark::kMillisecond);
