/*
 * Measures the rate at which VN_fileTokenRead goes through 16 MB of words, numbers, a semicolon
 * and quoted names. Each word is taken from the global VN_dbInToken, which the test reads after
 * each successful call.
 */
#include <benchmark/benchmark.h>

#include <string>

#include "core/system/tokens.h"

// The aim: at least 100 MB a second in one thread.
static void readWords(benchmark::State &state)
{
    std::string text;
    while (text.size() < (16 << 20))
        text += "  TRANSLATION 1.25 -0.5 1000 ; MATERIAL \"metal\" 7\n";
    FILE *file = tmpfile();
    fwrite(text.data(), 1, text.size(), file);

    for (auto _ : state) {
        rewind(file);
        while (VN_fileTokenRead(file))
            benchmark::DoNotOptimize(VN_dbInToken);
    }
    state.SetBytesProcessed(state.iterations() * text.size());
    fclose(file);
}
BENCHMARK(readWords);
