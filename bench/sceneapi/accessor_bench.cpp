// Clients call accessors by the million. While the client's scene is current, accessors neither allocate memory nor
// search for the scene.

#include <benchmark/benchmark.h>
#include <stdio.h>
#include <stdlib.h>

#include "sceneapi/element.h"
#include "sceneapi/scene.h"
#include "sceneapi/settings.h"

static QLN_Scene startScene()
{
    static const int started = QLN_Init("rsrc", /*loadDatabases=*/0);
    QLN_Scene scene;
    if (started != 0 || QLN_sceneReset() != 0 || QLN_sceneGetCurrent(&scene) != 0) {
        fprintf(stderr, "The scene API doesn't start here: run this in the project's folder.\n");
        exit(1);
    }
    return scene;
}

static void handleToElement(benchmark::State &state)
{
    const QLN_Scene scene = startScene();
    const QLN_Elem handle = {scene.dictIndex, scene.chapIds.id[VN_CHAP_SCENES], 0, -1, 0};
    __VN_Elem *elem = nullptr;
    for (auto _ : state)
        benchmark::DoNotOptimize(QLN_elemQLN2VANT(&handle, &elem));
}
BENCHMARK(handleToElement);

static void readSetting(benchmark::State &state)
{
    const QLN_Scene scene = startScene();
    int width = 0;
    if (QLN_sceneGetRenCtrlXRes(&scene, &width) != 0) {
        state.SkipWithError("The setting can't be read.");
        return;
    }
    for (auto _ : state)
        benchmark::DoNotOptimize(QLN_sceneGetRenCtrlXRes(&scene, &width));
}
BENCHMARK(readSetting);

// Makes another scene current and goes back: this is added to each call when the client's scene isn't current
static void visitScene(benchmark::State &state)
{
    startScene();
    QLN_Scene other, saved;
    QLN_sceneCreate(&other);
    int swapped = 0;
    for (auto _ : state) {
        QLN_sceneSwap(&other, &saved, &swapped);
        QLN_sceneSwap(&saved, /*saved=*/nullptr, &swapped);
    }
}
BENCHMARK(visitScene);
