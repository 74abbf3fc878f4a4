// Long curves are thinned out: superfluous keys are removed

#include <benchmark/benchmark.h>

#include <math.h>

#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/database/settings.h"

static fcurve *newWave(int keys, float height)
{
    VN_animationInfoInit();
    std::vector<VN_Fcvkey> made(static_cast<size_t>(keys));
    for (int i = 0; i < keys; ++i) {
        VN_fkeyInitialize(&made[size_t(i)]);
        made[size_t(i)].time = VN_frameToSec(i + 1);
        made[size_t(i)].value = height * sinf(0.01f * float(i));
        made[size_t(i)].interp = VN_INTERP_SPLINE;
    }
    fcurve *fcv = VN_fcurveAllocate(VN_FCV_FOG_START, nullptr);
    vn_fcurveSetKeys(fcv, made.data(), keys);
    VN_fcurveDefaultSlope(fcv);
    return fcv;
}

// With height 0 the curve is level and keeps only its first and last key: the slowest case, since each key is tested
// against an ever longer stretch.
static void cleanCurve(benchmark::State &state)
{
    for (auto _ : state) {
        state.PauseTiming();
        fcurve *fcv = newWave(int(state.range(0)), float(state.range(1)));
        state.ResumeTiming();
        vn_cleanEFcurveKeys(fcv, 0.01f);
        state.PauseTiming();
        VN_fcurveDispose(&fcv);
        state.ResumeTiming();
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(cleanCurve)
    ->ArgNames({"keys", "height"})
    ->Args({1000, 10})
    ->Args({100000, 10})
    ->Args({100000, 0})
    ->Unit(benchmark::kMillisecond);

static void fitCurve(benchmark::State &state)
{
    for (auto _ : state) {
        state.PauseTiming();
        fcurve *fcv = newWave(int(state.range(0)), 10);
        state.ResumeTiming();
        vn_fitSplineToFcurve(fcv, VN_FIT_BEZIER, 1e-4);
        state.PauseTiming();
        VN_fcurveDispose(&fcv);
        state.ResumeTiming();
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(fitCurve)->ArgName("keys")->Arg(1000)->Arg(100000)->Unit(benchmark::kMillisecond);
