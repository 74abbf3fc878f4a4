/*
 * Checks that VN_parallelFor cuts a range into pieces of fixed size, does each item once and
 * brings exceptions and messages back to the caller. The work is counted in vectors or atomics,
 * which are read after the call has returned and so rely on it waiting for all pieces. Globals
 * that a test changes are put back by hand at its end.
 */
#include <gtest/gtest.h>

#include <atomic>
#include <numeric>
#include <stddef.h>
#include <stdexcept>
#include <thread>
#include <utility>
#include <vector>

#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/parallel.h"
#include "core/system/status.h"
#include "core/system/thread.h"
#include "core/system/collected_errors.h"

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
    // The mark 7 must be seen in the inner calls on whichever thread they run: 64 outer times 4
    // inner pieces give 256.
    VN_procData->grafIndex = 7;

    std::atomic<int> right = 0;
    VN_parallelFor(64, /*batchSize=*/1, [&](int64_t, int64_t) {
        VN_parallelFor(4, /*batchSize=*/1, [&](int64_t, int64_t) { right += VN_procData->grafIndex == 7; });
    });

    EXPECT_EQ(right, 256);
    *VN_procData = before;
}

TEST(Parallel, KeptThreadsServeOneCallAfterTheOtherAndSeveralCallers)
{
    std::atomic<int64_t> sum = 0;
    const auto callOften = [&] {
        const VN_KeepThreads threads;
        for (int i = 0; i < 200; ++i)
            VN_parallelFor(16, /*batchSize=*/1, [&](int64_t first, int64_t) { sum += first; });
    };
    {
        // The jthreads join at the end of this block, so sum is final when it is compared.
        const std::jthread other(callOften), third(callOften);
        callOften();
    }
    // One call adds 0 to 15, which is 120.
    EXPECT_EQ(sum, 3 * 200 * 120);

    const VN_KeepThreads threads;
    EXPECT_THROW(VN_parallelFor(64, 1, [](int64_t, int64_t) { throw std::runtime_error("each"); }),
                 std::runtime_error);
    // The kept threads must still do their work after the exception.
    VN_parallelFor(16, /*batchSize=*/1, [&](int64_t first, int64_t) { sum -= first; });
    EXPECT_EQ(sum, 3 * 200 * 120 - 120);
}

TEST(Parallel, WhatTheWorkThrowsArrivesAtTheCaller)
{
    const auto work = [](int64_t first, int64_t) {
        if (first == 30)
            throw std::runtime_error("thirty");
    };
    EXPECT_THROW(VN_parallelFor(100, 10, work), std::runtime_error);
}

// Messages from all threads must reach the handler, which runs on one thread only.
TEST(Parallel, AllThatItsThreadsTellTheUserArrives)
{
    constexpr int count = 4000;
    const int screen = std::exchange(VN_sysid, 1);
    const vn_CollectedErrors told;
    VN_parallelFor(count, /*batchSize=*/1, [](int64_t i, int64_t) {
        // The zero-padded widths run from 20 to 69, so messages of different lengths mix.
        vn_printMessage(VN_SEVERITY_ERROR, "%0*d", int(20 + i % 50), int(i));
    });
    VN_sysid = screen;

    EXPECT_EQ(told.texts.size(), size_t(count));
}
