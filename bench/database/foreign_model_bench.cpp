// Wavefront files of a million faces: they should be read and written at 100 MB a second.

#include <benchmark/benchmark.h>

#include <stdlib.h>

#include <filesystem>
#include <fstream>
#include <string>

#include "core/database/foreign_model.h"
#include "core/model/model.h"

namespace fs = std::filesystem;

namespace
{
// Passed as the benchmark's argument and compared with it in SetUp.
enum Content { ONLY_POSITIONS, TEXTURED };

// A wavy sheet of quadrilaterals, 1,000 by 1,000
class ModelFile : public benchmark::Fixture
{
  public:
    // Writes the file before the timed loop starts, so making it doesn't count.
    void SetUp(benchmark::State &state) override
    {
        char name[] = "/tmp/model_bench_XXXXXX";
        // mkdtemp replaces the X's in place, so the name must be a writable array.
        folder = mkdtemp(name);
        path = folder / "sheet.obj";
        const bool textured = state.range(0) == TEXTURED;

        // 1001 points along a side bound 1000 quadrilaterals.
        constexpr int side = 1001;
        std::string text;
        char line[128];
        for (int i = 0; i < side * side; ++i) {
            // The remainder is the column and the integer quotient the row: point 1002 lies in
            // column 1 of row 1.
            const double x = i % side * 0.0137, y = i / side * 0.0091;
            text.append(line, snprintf(line, sizeof line, "v %f %f %f\n", x, y, x * y / 7));
            if (textured)
                text.append(line, snprintf(line, sizeof line, "vt %f %f\n", x / 14, y / 10));
        }
        if (textured)
            text += "vn 0 0 1\n";
        // Wavefront indices start at 1. A multiple of side is the last point of its row and has no
        // neighbour to the right, so it starts no face. The first face has the corners 1, 2, 1003
        // and 1002, which go around the quadrilateral.
        for (int i = 1; i < side * (side - 1); ++i) {
            if (i % side == 0)
                continue;
            text += "f";
            // One number serves for position and texture coordinate, since both were written once
            // per point in the same order. The single normal is always number 1.
            for (const int corner : {i, i + 1, i + side + 1, i + side})
                text.append(line, textured ? snprintf(line, sizeof line, " %d/%d/1", corner, corner)
                                           : snprintf(line, sizeof line, " %d", corner));
            text += "\n";
        }
        // The temporary stream is closed at the end of this statement, so the file is complete
        // before it is read.
        std::ofstream(path) << text;
    }

    void TearDown(benchmark::State &) override { fs::remove_all(folder); }

    fs::path folder, path;
};
} // namespace

BENCHMARK_DEFINE_F(ModelFile, Read)(benchmark::State &state)
{
    for (auto _ : state) {
        __VN_Model *model = vn_objectReadWavefront(path.c_str(), /*orderMeshes=*/0);
        if (!model)
            state.SkipWithError("not read");
        // Only reading is measured, not freeing the model.
        state.PauseTiming();
        vn_foreignModelDispose(&model);
        state.ResumeTiming();
    }
    state.SetBytesProcessed(state.iterations() * int64_t(fs::file_size(path)));
}

BENCHMARK_DEFINE_F(ModelFile, Write)(benchmark::State &state)
{
    // The model is read once, outside the loop, and each pass writes over the same file.
    __VN_Model *model = vn_objectReadWavefront(path.c_str(), /*orderMeshes=*/0);
    const fs::path written = folder / "written.obj";
    for (auto _ : state)
        if (!model || !vn_objectWriteWavefront(model, written.c_str()))
            state.SkipWithError("not written");
    // Counts the bytes of the file that was written, which needn't be as long as the one read.
    state.SetBytesProcessed(state.iterations() * int64_t(fs::file_size(written)));
    vn_foreignModelDispose(&model);
}

static void contents(benchmark::internal::Benchmark *benchmark)
{
    benchmark->ArgName("content")->Arg(ONLY_POSITIONS)->Arg(TEXTURED)->Unit(benchmark::kMillisecond);
}

BENCHMARK_REGISTER_F(ModelFile, Read)->Apply(contents);
BENCHMARK_REGISTER_F(ModelFile, Write)->Apply(contents);
