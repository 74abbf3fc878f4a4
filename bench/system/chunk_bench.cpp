#include <benchmark/benchmark.h>

#include <stddef.h>
#include <stdlib.h>

#include <vector>

#include "core/system/chunk.h"

// The records of a scanline are allocated one by one and freed together. The arena should take a fifth of the
// allocator's time.
static constexpr int records = 20000;
static constexpr size_t recordSize = 48;

static void mallocRecords(benchmark::State &state)
{
    std::vector<void *> all(records);
    for (auto _ : state) {
        for (void *&record : all)
            benchmark::DoNotOptimize(record = malloc(recordSize));
        for (void *record : all)
            free(record);
    }
    state.SetItemsProcessed(state.iterations() * records);
}
BENCHMARK(mallocRecords);

static void chunkRecords(benchmark::State &state)
{
    VN_ChunkBuffer *arena = VN_chunkAllocate(200, 5000000);
    VN_chunkMalloc(arena, 8); // makes the first block, in which the mark then lies
    int mark;
    VN_chunkSaveCurrent(arena, &mark);

    std::vector<void *> all(records);
    for (auto _ : state) {
        for (void *&record : all)
            benchmark::DoNotOptimize(record = VN_chunkMalloc(arena, recordSize));
        VN_chunkReclaim(arena, mark);
    }
    state.SetItemsProcessed(state.iterations() * records);
    VN_chunkDestroy(&arena);
}
BENCHMARK(chunkRecords);
