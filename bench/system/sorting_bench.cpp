#include <benchmark/benchmark.h>

#include <algorithm>
#include <numeric>
#include <random>
#include <vector>

#include "core/system/sorting.h"

enum Order { ascending, descending, mixed };

static std::vector<int> keysInOrder(Order order, int count)
{
    std::vector<int> keys(count);
    std::iota(keys.begin(), keys.end(), 0);
    if (order == descending)
        std::reverse(keys.begin(), keys.end());
    if (order == mixed)
        std::shuffle(keys.begin(), keys.end(), std::mt19937(1));
    return keys;
}

// No order of the keys may cost quadratic time: ten times the keys should take about ten times as long.
static void sortKeys(benchmark::State &state)
{
    const std::vector<int> keys = keysInOrder(Order(state.range(0)), state.range(1));
    std::vector<int> sorted(keys.size());
    std::vector<void *> data(keys.size());
    for (auto _ : state) {
        std::copy(keys.begin(), keys.end(), sorted.begin());
        VN_quicksort(sorted.data(), state.range(2) ? data.data() : nullptr, /*first=*/0, int(keys.size()) - 1,
                     /*record=*/0);
    }
    state.SetItemsProcessed(state.iterations() * keys.size());
}
BENCHMARK(sortKeys)
    ->ArgNames({"order", "keys", "data"})
    ->ArgsProduct({{ascending, descending, mixed}, {50000, 500000}, {0, 1}});

// The vertex list of a cluster is mostly sorted already. Its exchanges are recorded, to be repeated on the cluster's
// animation.
static void sortSortedAndRecord(benchmark::State &state)
{
    std::vector<int> keys = keysInOrder(ascending, state.range(0));
    for (auto _ : state) {
        VN_quicksort(keys.data(), nullptr, /*first=*/0, int(keys.size()) - 1, /*record=*/1);
        VN_swapDispose();
    }
    state.SetItemsProcessed(state.iterations() * keys.size());
}
BENCHMARK(sortSortedAndRecord)->Arg(50000)->Arg(500000);
