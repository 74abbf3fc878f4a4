// Saving a small scene, in an empty database and in one with many files of other scenes: both must take the same time.

#include <benchmark/benchmark.h>
#include <stdlib.h>

#include <array>
#include <filesystem>
#include <fstream>
#include <string>

#include "core/matter/light.h"
#include "sceneapi/sceneapi.h"

// Times repeated saves of ten lights in a temporary database, which range(0) extra files fill
// beforehand. The database must exist before files are put in its folders, and the first save must
// precede the copying of its scene file. Results are gathered in status and checked after the
// loop, so the database and its folder are removed even when a save fails.
static void saveTenLights(benchmark::State &state)
{
    std::string folder = std::filesystem::temp_directory_path() / "benchXXXXXX";
    const std::string path = std::string(mkdtemp(folder.data())) + "/bench";
    QLN_Scene scene;
    int database = -1;
    if (QLN_Init("rsrc", /*loadDatabases=*/0) != 0 || QLN_sceneReset() != 0 ||
        QLN_sceneGetCurrent(&scene) != 0 ||
        QLN_databaseNew(folder.c_str(), "bench", /*writeList=*/0, &database) != 0)
        return state.SkipWithError("run it where the resources lie");

    // Four steps make two versions of a light and of a model: i = 0 to 3 give l0.1-0.lig,
    // m0.1-0.hrc, l0.2-0.lig and m0.2-0.hrc.
    for (int i = 0; i < state.range(0); ++i)
        std::ofstream(path + (i % 2 ? "/MODELS/m" : "/LIGHTS/l") + std::to_string(i / 4) + "." +
                      std::to_string(1 + i % 4 / 2) + (i % 2 ? "-0.hrc" : "-0.lig"));
    std::array<QLN_Elem, 10> lights;
    for (QLN_Elem &light : lights)
        QLN_lightCreate(&scene, VN_LIGHT_POINT, &light);

    int status = QLN_sceneSaveAs(&database, &scene, "lights");
    // One scene file for every hundred others: 1000 copies for 100000, none for 0.
    for (int i = 0; i < state.range(0) / 100; ++i)
        std::filesystem::copy(path + "/SCENES/lights.1-0.dsc",
                              path + "/SCENES/s" + std::to_string(i) + ".1-0.dsc");
    float height = 0;
    for (auto _ : state) {
        ++height; // since an unchanged model isn't written
        for (const QLN_Elem &light : lights)
            status |= QLN_lightSetPosition(&scene, &light, 0, height, 0);
        status |= QLN_sceneSave(&database, &scene);
    }
    if (status != 0)
        state.SkipWithError("not saved");

    QLN_databaseDelete("bench");
    std::filesystem::remove_all(folder);
}
BENCHMARK(saveTenLights)->Arg(0)->Arg(100000)->Iterations(100)->Unit(benchmark::kMillisecond);
