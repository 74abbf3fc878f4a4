// What each frame of an animation costs, its picture file included: 1920 x 1080 pixels and one light with a traced
// shadow, by `lumahost`. The aim is 25 frames a second. The start of the program and the first frame don't count for
// it: they are measured by themselves, with aims of their own.

#include <benchmark/benchmark.h>
#include <sys/resource.h>

#include <chrono>

#include "bench/hills.h"
#include "core/system/process.h"
#include "tests/built.h"

static constexpr int FRAMES = 25;

// ---- Scenes

static void flyOver(int triangles)
{
    addHills(1, triangles, sand());
    moveCamera({{1, {0, 14, 22}, {}}, {FRAMES, {5, 6, 22}, {}}});
}

// A hundred models, of which every tenth may go up and down
static void liftModels(bool isMoving)
{
    const std::vector<__VN_Model *> models = addHills(100, 10000, sand());
    for (size_t i = 0; isMoving && i < models.size(); i += 10)
        animate(models[i], VN_FCV_MODEL_TRANSLATION_Y, VN_INTERP_SPLINE, {{1, 0}, {FRAMES, 1}});
}

// ---- Rendering their frames

namespace
{
// A database with the scene, and the pictures of its frames
struct Folder {
    Folder()
    {
        std::string name = fs::temp_directory_path() / "sequence_bench_XXXXXX";
        path = mkdtemp(name.data());
    }
    ~Folder() { fs::remove_all(path); }
    fs::path path;
};

// The path of the database in a folder. It is named like the folder, since databases need different names.
fs::path databaseIn(const fs::path &folder)
{
    return folder / folder.filename();
}

struct Seconds {
    double all, processor;
};
} // namespace

static Seconds render(const fs::path &folder, const char *frames)
{
    const auto processor = [] {
        rusage usage;
        getrusage(RUSAGE_CHILDREN, &usage);
        return double(usage.ru_utime.tv_sec + usage.ru_stime.tv_sec) +
               double(usage.ru_utime.tv_usec + usage.ru_stime.tv_usec) * 1e-6;
    };
    const std::string host = built("lumahost"), database = databaseIn(folder),
                      pictures = folder / "pictures/";
    const char *const call[] = {host.c_str(),     "--frames",       frames,  "--output",
                                pictures.c_str(), database.c_str(), "scene", nullptr};
    const double before = processor();
    const auto start = std::chrono::steady_clock::now();
    if (VN_runProgram(call) != 0)
        throw std::runtime_error("lumahost has failed");
    const std::chrono::duration<double> all = std::chrono::steady_clock::now() - start;
    return {all.count(), processor() - before};
}

static void makeScene(const fs::path &folder, const std::function<void()> &fill)
{
    static const int started = QLN_Init(findResources().c_str(), /*loadDatabases=*/0);
    check(started, "starting");
    QLN_Scene scene = newScene();
    setFrames(FRAMES);
    setSize(1920, 1080);
    VN_tellsProgress = 0;
    aim(vector(0, 14, 22), {});
    addLight("lamp", VN_LIGHT_POINT, vector(12, 12, 6), vector(1, 1, 1), /*shadow=*/true);
    fill();
    VN_sceneFrameUpdate(VN_frameCurrent);
    save(openDatabase(databaseIn(folder)), scene, "scene");
    check(QLN_sceneReset(), "leaving the scene");
    check(QLN_sceneDestroy(&scene), "dropping the scene");
}

static void followingFrames(benchmark::State &state, const std::function<void()> &fill)
try {
    const Folder folder;
    makeScene(folder.path, fill);
    double processor = 0;
    for (auto _ : state) {
        const Seconds first = render(folder.path, "1"),
                      all = render(folder.path, ("1-" + std::to_string(FRAMES)).c_str());
        state.SetIterationTime((all.all - first.all) / (FRAMES - 1));
        processor += (all.processor - first.processor) / (FRAMES - 1);
    }
    state.counters["processor_ms"] = 1000 * processor / double(state.iterations());
} catch (const std::exception &failure) {
    state.SkipWithError(failure.what());
}

// From the start of the program to its end, with a single frame
static void firstFrame(benchmark::State &state)
try {
    const Folder folder;
    makeScene(folder.path, [&] { addHills(int(state.range(0)), int(state.range(1)), sand()); });
    double processor = 0;
    for (auto _ : state) {
        const Seconds all = render(folder.path, "1");
        state.SetIterationTime(all.all);
        processor += all.processor;
    }
    state.counters["processor_ms"] = 1000 * processor / double(state.iterations());
} catch (const std::exception &failure) {
    state.SkipWithError(failure.what());
}
BENCHMARK(firstFrame)
    ->ArgNames({"models", "triangles"})
    ->Args({100, 10000}) // the aim: 300 ms
    ->Args({5000, 240})  // the aim: 430 ms
    ->Args({1, 1000000}) // the aim: 240 ms
    ->Args({1, 4000000})
    ->Unit(benchmark::kMillisecond)
    ->UseManualTime()
    ->Iterations(9);

static void settings(benchmark::internal::Benchmark *each)
{
    each->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(3);
}
BENCHMARK_CAPTURE(followingFrames, flight_over_100000, [] { flyOver(100000); })->Apply(settings);
BENCHMARK_CAPTURE(followingFrames, flight_over_1000000, [] { flyOver(1000000); })->Apply(settings);
BENCHMARK_CAPTURE(followingFrames, hundred_models_still, [] { liftModels(false); })->Apply(settings);
BENCHMARK_CAPTURE(followingFrames, hundred_models_tenth_moving, [] { liftModels(true); })->Apply(settings);
BENCHMARK_CAPTURE(followingFrames, skin_bends, [] { addBendingSkin(FRAMES); })->Apply(settings);
