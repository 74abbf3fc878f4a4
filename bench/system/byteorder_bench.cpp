/*
 * Compares byte-swapping input and output with plain copies of the same 64 MB, first for whole
 * arrays, then for single small fields. The array benchmarks take the width of a number as their
 * argument and rewind one temporary file for each pass. The field benchmarks go through
 * BinaryReader and BinaryWriter, where the cost of a call for each field shows.
 */
#include <benchmark/benchmark.h>

#include <stdio.h>
#include <unistd.h>

#include <string>
#include <vector>

#include "core/system/binary_file.h"
#include "core/system/new_file.h"

// Swapping the bytes of large arrays of numbers may take at most 1.5 times as long as copying them unchanged.
static constexpr size_t bytes = 64 << 20;

// Leaves the position at the end of the file, so callers must rewind before they read. The caller
// also closes the file.
static FILE *filledFile()
{
    FILE *file = tmpfile();
    const std::vector<char> data(bytes, 1);
    fwrite(data.data(), 1, bytes, file);
    return file;
}

// Width 1 copies without swapping.
static void readArray(benchmark::State &state)
{
    const size_t width = state.range(0);
    FILE *file = filledFile();
    std::vector<char> data(bytes);
    for (auto _ : state) {
        rewind(file);
        if (width == 1)
            benchmark::DoNotOptimize(fread(data.data(), 1, bytes, file));
        else
            benchmark::DoNotOptimize(VN_byteswap_fread(data.data(), width, bytes / width, file));
    }
    state.SetBytesProcessed(state.iterations() * bytes);
    fclose(file);
}
BENCHMARK(readArray)->Arg(1)->Arg(2)->Arg(4)->Arg(8);

static void writeArray(benchmark::State &state)
{
    const size_t width = state.range(0);
    FILE *file = filledFile();
    const std::vector<char> data(bytes, 1);
    for (auto _ : state) {
        // Each pass overwrites the same 64 MB, so the file doesn't grow with the number of
        // iterations.
        rewind(file);
        if (width == 1)
            benchmark::DoNotOptimize(fwrite(data.data(), 1, bytes, file));
        else
            benchmark::DoNotOptimize(VN_byteswap_fwrite(data.data(), width, bytes / width, file));
    }
    state.SetBytesProcessed(state.iterations() * bytes);
    fclose(file);
}
BENCHMARK(writeArray)->Arg(1)->Arg(2)->Arg(4)->Arg(8);

// Records of small fields, as element files have them: a code, a value, a code, a value.
static void readFields(benchmark::State &state)
{
    FILE *file = filledFile();
    for (auto _ : state) {
        rewind(file);
        BinaryReader in{file};
        // A record has 2 + 4 = 6 bytes, so 67108864 / 6 gives 11184810 records, and the last 4
        // bytes of the file stay unread.
        for (size_t i = 0; i < bytes / 6; ++i) {
            benchmark::DoNotOptimize(in.next<uint16_t>());
            benchmark::DoNotOptimize(in.next<float>());
        }
    }
    state.SetBytesProcessed(state.iterations() * bytes);
    fclose(file);
}
BENCHMARK(readFields);

static void writeFields(benchmark::State &state)
{
    // The process number keeps two runs at the same time from writing to the same file.
    const std::string path = "/tmp/lumacast_bench" + std::to_string(getpid());
    for (auto _ : state) {
        // The file is made anew in each iteration, so the time includes creating and keeping it,
        // not just writing the fields.
        NewFile target(path.c_str());
        BinaryWriter out{target.file()};
        for (size_t i = 0; i < bytes / 6; ++i) {
            out.write<uint16_t>(1);
            out.write<float>(1.5f);
        }
        benchmark::DoNotOptimize(target.keep());
    }
    state.SetBytesProcessed(state.iterations() * bytes);
    remove(path.c_str());
}
BENCHMARK(writeFields);
