#include <gtest/gtest.h>

#include <atomic>
#include <numeric>
#include <stdexcept>
#include <vector>

#include "core/system/parallel.h"
#include "core/system/thread.h"

TEST(Parallel, EveryItemIsDoneOnceInTheSamePieces)
{
    for (const int64_t count : {0, 1, 99, 100, 101, 5000}) {
        std::vector<int> done(size_t(count), 0), starts(size_t(count) / 100 + 1, -1);
        VN_parallelFor(count, 100, [&](int64_t first, int64_t last) {
            starts[size_t(first / 100)] = int(first);
            for (int64_t i = first; i < last; ++i)
                ++done[size_t(i)];
        });

        EXPECT_EQ(std::accumulate(done.begin(), done.end(), int64_t{0}), count);
        for (size_t i = 0; int64_t(i) * 100 < count; ++i)
            EXPECT_EQ(starts[i], int(i) * 100);
    }
}

TEST(Parallel, WorkSeesTheCallersSceneAlsoWhenNested)
{
    const VN_ProcData before = *VN_procData;
    VN_procData->grafIndex = 7;

    std::atomic<int> right = 0;
    VN_parallelFor(64, 1, [&](int64_t, int64_t) {
        VN_parallelFor(4, 1, [&](int64_t, int64_t) { right += VN_procData->grafIndex == 7; });
    });

    EXPECT_EQ(right, 256);
    *VN_procData = before;
}

TEST(Parallel, WhatTheWorkThrowsArrivesAtTheCaller)
{
    const auto work = [](int64_t first, int64_t) {
        if (first == 30)
            throw std::runtime_error("thirty");
    };
    EXPECT_THROW(VN_parallelFor(100, 10, work), std::runtime_error);
}
