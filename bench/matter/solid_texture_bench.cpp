// What a sample of a solid texture costs. Renderers take one for each point that they shade.

#include <benchmark/benchmark.h>

#include <memory>
#include <stdlib.h>

#include "core/system/vector.h"
#include "core/tt/txt3d.h"

static void noise(benchmark::State &state)
{
    VN_ttnInitNoise();
    float x = 0;
    for (auto _ : state) {
        x += 0.37f;
        benchmark::DoNotOptimize(VN_ttnGetNoise(x, x * 0.5f, -x));
    }
}
BENCHMARK(noise);

static void marble(benchmark::State &state)
{
    VN_Txt3d *txt =
        VN_ttMakeMarble(/*frequency=*/1, 0.5f, /*turbulence=*/1, int(state.range(0)), /*decay=*/1);
    VN_ttSetColorMap(txt, {}, {}, {1, 1, 1, 1}, {}, {}, 0.25f, 0.5f, 0.75f);

    VN_RGBA colour;
    int step = 0;
    for (auto _ : state) {
        step = (step + 1) % 1000;
        const float point[3] = {0.01f * float(step), 0.5f, 1};
        VN_ttApplyTxt3d(txt, point, &colour);
        benchmark::DoNotOptimize(colour);
    }
    free(txt);
}
BENCHMARK(marble)->Arg(1)->Arg(8);
