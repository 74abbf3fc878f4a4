// A texture plays a list of pictures. Saving the scene copies all of them, and each save goes through the list again.

#include <benchmark/benchmark.h>

#include <stdlib.h>

#include <filesystem>
#include <fstream>
#include <string>

#include "core/database/dbdir/picture_copies.h"

static void CopyListedPictures(benchmark::State &state)
{
    std::string name = std::filesystem::temp_directory_path() / "benchXXXXXX";
    const std::string folder = std::string(mkdtemp(name.data())) + "/", target = folder + "copies/";
    std::filesystem::create_directory(target);
    std::ofstream list(folder + "shots.txt");
    for (int i = 0; i < state.range(0); ++i) {
        const std::string picture = folder + "walk." + std::to_string(i);
        std::ofstream(picture + ".pic") << "x";
        list << picture << "\n";
    }
    list.close();
    for (auto _ : state)
        benchmark::DoNotOptimize(PictureCopies(target).copyList(folder + "shots.txt"));
    state.SetItemsProcessed(state.iterations() * state.range(0));
    std::filesystem::remove_all(folder);
}
BENCHMARK(CopyListedPictures)->Arg(100)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);
