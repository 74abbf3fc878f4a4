// What a frame costs besides the render itself, with the sample scene at 1920 x 1080: the tool may add 5 % at most.

#include <benchmark/benchmark.h>
#include <dlfcn.h>
#include <stdio.h>
#include <stdlib.h>

#include <chrono>
#include <filesystem>
#include <string>

#include "core/picture/png.h"
#include "core/system/process.h"
#include "host/memory.h"
#include "plugin/lumacast.h"
#include "tests/built.h"

using Clock = std::chrono::steady_clock;
// Sum of the time spent in the library's render function. frame resets it and reads it.
static Clock::duration rendering;

// The tool calls this function in place of the library's. It measures the library's function.
int QLN_sceneRender(const QLN_Scene *scene)
{
    // RTLD_NEXT searches only the libraries after this program, so it finds the real function and
    // not this one, which would call itself without end. dlsym knows nothing of C++ overloads and
    // needs the mangled name. The lookup happens once.
    static const auto render =
        reinterpret_cast<decltype(&QLN_sceneRender)>(dlsym(RTLD_NEXT, "_Z15QLN_sceneRenderPK9QLN_Scene"));
    const Clock::time_point start = Clock::now();
    const int status = render(scene);
    rendering += Clock::now() - start;
    return status;
}

namespace
{

// A host with the sample scene in a temporary folder. It lives for the whole run.
struct Host {
    Host()
    {
        keepMemory();
        // mkdtemp writes the final name over the six X, so it needs a buffer it may change.
        std::string name = "/tmp/lumacast_bench_XXXXXX";
        folder = mkdtemp(name.data());
        const std::string database = folder + "/db";
        const std::string program = built("sample_scene");
        const char *const make[] = {program.c_str(), database.c_str(), nullptr};
        setenv("VN_DBDIR", "rsrc", 1);
        tool.set("_rsrcPath", "rsrc");
        tool.init();
        tool.set("_dbPath", database.c_str());
        tool.set("_fullScnName", "sample.1-0.dsc");
        // The program must have written the database before the tool opens it; if it fails, open
        // isn't tried.
        if (VN_runProgram(make) != 0 || !tool.open()) {
            fprintf(stderr, "The sample scene can't be loaded: run this in the project's folder.\n");
            quick_exit(1);
        }

        tool._renderMethod = RENDER_BUILT_IN;
        tool._cameraType = SIZE_TYPED;
        tool._customXres = 1920;
        tool._customYres = 1080;
    }
    ~Host() { std::filesystem::remove_all(folder); }

    DK_Image request(int frame)
    {
        const float time = static_cast<float>(frame);
        DK_IRect2 rect = tool.defaultRect(time);
        DK_Image image(rect);
        tool.render(time, image, rect);
        return image;
    }

    std::string folder;
    // Must stay above tool, which is constructed from it. Members are destroyed in reverse order,
    // so kit also outlives tool.
    DevKit kit;
    Lumacast tool{kit};
};

Host &host()
{
    // Made at the first call and shared by both benchmarks. Its destructor removes the folder when
    // the program exits.
    static Host one;
    return one;
}

double milliseconds(Clock::duration time)
{
    return std::chrono::duration<double, std::milli>(time).count();
}

} // namespace

static void frame(benchmark::State &state)
{
    // One request before the clock starts, so that creating the host and the first render are not
    // counted. The reset must follow it, also because the library may call this function several
    // times with different iteration counts.
    host().request(1);
    rendering = {};
    const Clock::time_point start = Clock::now();

    int time = 0;
    // Runs through frames 1 to 48 and starts again at 1.
    for (auto _ : state)
        benchmark::DoNotOptimize(host().request(1 + time++ % 48));

    const Clock::duration all = Clock::now() - start;
    const auto frames = static_cast<double>(state.iterations());
    state.counters["render_ms"] = milliseconds(rendering) / frames;
    state.counters["tool_ms"] = milliseconds(all - rendering) / frames;
    // The share is relative to the render, not to the whole: 104 ms in all with 100 ms of
    // rendering are 4 %.
    state.counters["tool_percent"] = 100 * milliseconds(all - rendering) / milliseconds(rendering);
}
BENCHMARK(frame)->Unit(benchmark::kMillisecond)->UseRealTime()->MinTime(5);

static void pngFile(benchmark::State &state)
{
    // Rendered once before the loop, so only the writing is timed. Each pass writes to the same
    // path, and the file goes with the host's folder.
    const DK_Image image = host().request(1);
    const std::string path = host().folder + "/picture.png";
    for (auto _ : state)
        if (!writePng(path.c_str(), 1920, 1080, image.getDataPtr()))
            state.SkipWithError("The picture can't be written.");
}
BENCHMARK(pngFile)->Unit(benchmark::kMillisecond)->UseRealTime();
