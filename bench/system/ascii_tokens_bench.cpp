/*
 * Times vn_inToken against fscanf on the same 8 MB text, so that the two rates can be compared
 * directly. The text is written to a temporary file once, before the timed loop, and each pass
 * rewinds that file and reads it to its end. The words are counted and the count is handed to
 * DoNotOptimize, so that the work has a result in use.
 */
#include <benchmark/benchmark.h>
#include <string>

#include "core/system/tokens.h"

// Text like that of a setup file, 8 MB: short keywords, numbers and indentation.
static FILE *openText(size_t &size)
{
    std::string text;
    // The shift binds tighter than the comparison, so the limit is 8 * 1048576 = 8388608 bytes.
    // The last repetition may run past it, which is why the true size is returned.
    while (text.size() < 8u << 20)
        text += "\n   RENDERING_FRAME 1 100 1 \n   FADE_COLOUR 0.1234567 0.5 1 \n      MC_CAM_POSITION -12.5 "
                "3 1e-05 ";
    size = text.size();
    FILE *file = tmpfile();
    fwrite(text.data(), 1, text.size(), file);
    return file;
}

static void readWords(benchmark::State &state)
{
    size_t size;
    FILE *file = openText(size);
    for (auto _ : state) {
        rewind(file);
        int words = 0;
        while (vn_inToken(file))
            ++words;
        benchmark::DoNotOptimize(words);
    }
    state.SetBytesProcessed(static_cast<int64_t>(state.iterations() * size));
    fclose(file);
}
BENCHMARK(readWords)->Unit(benchmark::kMillisecond);

// For comparison: the C library's word scanner.
static void readWordsByScanf(benchmark::State &state)
{
    size_t size;
    FILE *file = openText(size);
    for (auto _ : state) {
        rewind(file);
        // 239 characters and the terminating null just fill the array.
        char word[240];
        int words = 0;
        while (fscanf(file, "%239s", word) == 1)
            ++words;
        benchmark::DoNotOptimize(words);
    }
    state.SetBytesProcessed(static_cast<int64_t>(state.iterations() * size));
    fclose(file);
}
BENCHMARK(readWordsByScanf)->Unit(benchmark::kMillisecond);
