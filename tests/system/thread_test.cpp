/*
 * Checks the wrappers for threads, mutexes, pipes and dynamic libraries, which are reached through
 * integer handles, with -1 standing for none. Thread functions here are lambdas without captures,
 * so they get their data through the argument or from static variables. That data lives in the
 * test, which must therefore wait for the thread, by VN_mrthreadWait or waitFor, before it reads
 * results or returns.
 */
#include <gtest/gtest.h>

#include <sched.h>
#include <string.h>
#include <sys/resource.h>

#include <algorithm>
#include <atomic>
#include <string>

#include "core/system/errors.h"
#include "core/system/pipeio.h"
#include "core/system/thread.h"

namespace
{
// Polls until the thread has ended, giving up the processor between looks, and then destroys its
// handle, which must not be used again.
void waitFor(int thread)
{
    ASSERT_GT(thread, 0);
    while (VN_mrthreadIsAlive(thread))
        sched_yield();
    EXPECT_EQ(VN_mrthreadIsAlive(thread), 0);
    EXPECT_EQ(VN_mrthreadDestroy(thread), 1);
}

TEST(Thread, IsWaitedForOnce)
{
    std::atomic<bool> done = false;
    const int thread = VN_mrthreadCreate(
        [](void *argument) {
            // Keeps the thread busy for a while, so that a wait that returned too early would
            // probably find done still false.
            for (int i = 0; i < 100; ++i)
                sched_yield();
            *static_cast<std::atomic<bool> *>(argument) = true;
        },
        &done, /*priority=*/0);
    EXPECT_EQ(1, VN_mrthreadWait(thread));
    EXPECT_TRUE(done);
    // The first wait used up the handle, so a second one fails instead of blocking.
    EXPECT_EQ(0, VN_mrthreadWait(thread));
    EXPECT_EQ(0, VN_mrthreadWait(-1));
}

TEST(Thread, WorksOnItsStartersSceneWithItsOwnRecord)
{
    // Holds the thread's record as it was at first, the same after taking over the starter's, and
    // the copy that the starter made before the thread began.
    struct Seen {
        VN_ProcData fresh, copied, starter;
    } seen;
    // The starter's record is put back at the end, because later tests in this thread use it as
    // well.
    const VN_ProcData before = *VN_procData;
    *VN_procData = {4, 8, nullptr};
    VN_threadStorageCopy(&seen.starter);

    waitFor(VN_mrthreadCreate(
        [](void *argument) {
            Seen *seen = static_cast<Seen *>(argument);
            seen->fresh = *VN_procData; // never null, even if nothing else has run in this thread
            VN_threadStorageInit(&seen->starter);
            // Null must leave the record as it is: 4 and 8 are still expected afterwards.
            VN_threadStorageInit(nullptr);
            seen->copied = *VN_procData;
            // Goes to the thread's own record, so the starter must still find 4 in its own.
            VN_procData->dictIndex = 99;
            // Has to end the thread here, or the next line would replace the expected 4 by -1.
            VN_mrthreadExit(0);
            seen->copied.dictIndex = -1;
        },
        &seen, /*priority=*/0));
    EXPECT_EQ(seen.fresh.dictIndex, 0);
    EXPECT_EQ(seen.copied.dictIndex, 4);
    EXPECT_EQ(seen.copied.grafIndex, 8);
    EXPECT_EQ(VN_procData->dictIndex, 4);
    EXPECT_EQ(VN_threadStorageCopy(nullptr), VN_ERR_INTERNAL);
    *VN_procData = before;
}

TEST(Thread, PriorityIsRelativeToTheStarter)
{
    // Lies outside the range of nice values, so a thread that never stored its own would show.
    int nice = -99;
    waitFor(VN_mrthreadCreate([](void *nice) { *static_cast<int *>(nice) = getpriority(PRIO_PROCESS, 0); },
                              &nice, 7));
    // Priority 7 means 10 nice steps above the starter, limited to 19, the highest value: a
    // starter at 0 gives 10, one at 12 gives 19 instead of 22. Linux keeps this value for each
    // thread.
    EXPECT_EQ(nice, std::min(getpriority(PRIO_PROCESS, 0) + 10, 19));
    EXPECT_EQ(VN_mrthreadIsAlive(-1), 0);
}

TEST(Mutex, LetsOneThreadInAndComesBackFromAThreadThatEnds)
{
    // Static, so that the lambda can reach them without a capture.
    static int mutex, counter;
    ASSERT_EQ(VN_mutexCreate(&mutex), 1);
    counter = 0;
    const auto count = [](void *) {
        for (int i = 0; i < 2000; ++i) {
            VN_mutexLock(&mutex);
            const int before = counter;
            // Yielding between reading and writing invites the other thread in. Without the lock,
            // its increments would then be overwritten and the sum would fall short of 2 * 2000 =
            // 4000.
            if (i % 64 == 0)
                sched_yield();
            counter = before + 1;
            VN_mutexUnlock(&mutex);
        }
        VN_mutexLock(&mutex); // released when the thread ends
        VN_mrthreadExit(0);
    };
    const int first = VN_mrthreadCreate(count, /*argument=*/nullptr, /*priority=*/0),
              second = VN_mrthreadCreate(count, /*argument=*/nullptr, /*priority=*/0);
    waitFor(first);
    waitFor(second);
    // Would block forever if an ended thread kept the lock.
    VN_mutexLock(&mutex);
    EXPECT_EQ(counter, 4000);
    VN_mutexUnlock(&mutex);

    EXPECT_EQ(VN_mutexDestroy(&mutex), 1);
    EXPECT_EQ(VN_mutexDestroy(&mutex), 0);
    VN_mutexLock(&mutex); // -1 locks nothing
    // A real mutex would block at this second lock.
    VN_mutexLock(&mutex);
}

TEST(Pipe, CarriesDataAndSurvivesAReaderThatLeft)
{
    int readEnd, writeEnd, done = -1;
    char text[8] = "";
    ASSERT_EQ(VN_pipeioCreate(&readEnd, &writeEnd), 1);
    // The 6 bytes are five letters and the final null, which makes the received text a string.
    EXPECT_EQ(VN_pipeioWrite(writeEnd, "frame", 6, &done), 0);
    // Asks for 8 bytes but must return with the 6 that are there instead of waiting for more.
    EXPECT_EQ(VN_pipeioRead(readEnd, text, 8, &done), 0);
    EXPECT_EQ(done, 6);
    EXPECT_STREQ(text, "frame");

    struct sigaction before, after;
    // Writing without a reader raises SIGPIPE, which ends a process by default. The write has to
    // prevent that and leave the handler as it found it.
    sigaction(SIGPIPE, nullptr, &before);
    EXPECT_EQ(VN_pipeioDestroy(&readEnd), 1);
    EXPECT_EQ(VN_pipeioWrite(writeEnd, "frame", 6, &done), -1); // must not end the process
    sigaction(SIGPIPE, nullptr, &after);
    EXPECT_EQ(before.sa_handler, after.sa_handler);
    VN_pipeioDestroy(&writeEnd);

    ASSERT_EQ(VN_pipeioCreate(&readEnd, &writeEnd), 1);
    VN_pipeioDestroy(&writeEnd);
    // With the writing end closed, reading reports the end as 0 bytes and no error.
    EXPECT_EQ(VN_pipeioRead(readEnd, text, 8, &done), 0);
    EXPECT_EQ(done, 0);
    VN_pipeioDestroy(&readEnd);

    // Descriptor 2 is refused, so standard error stays open.
    int standardError = 2;
    EXPECT_EQ(VN_pipeioDestroy(&standardError), 0);
}

TEST(Pipe, OpensFilesByItsOwnFlags)
{
    const std::string path = testing::TempDir() + "lumacast_pipeio" + std::to_string(getpid());
    int descriptor, done;
    // Without the create flag a missing file is not made, and opening fails.
    EXPECT_EQ(VN_pipeioFileOpen(&descriptor, path.c_str(), 0), 0);
    EXPECT_EQ(descriptor, -1);
    ASSERT_EQ(VN_pipeioFileOpen(&descriptor, path.c_str(),
                                VN_PIPEIO_READ_WRITE | VN_PIPEIO_CREATE | VN_PIPEIO_TRUNCATE),
              1);
    VN_pipeioWrite(descriptor, "ab", 2, &done);
    VN_pipeioDestroy(&descriptor);
    // Fails because the file exists by now.
    EXPECT_EQ(VN_pipeioFileOpen(&descriptor, path.c_str(), VN_PIPEIO_CREATE | VN_PIPEIO_MUST_BE_NEW), 0);
    ASSERT_EQ(VN_pipeioFileOpen(&descriptor, path.c_str(), VN_PIPEIO_WRITE | VN_PIPEIO_APPEND), 1);
    VN_pipeioWrite(descriptor, "cd", 2, &done);
    VN_pipeioDestroy(&descriptor);

    // Filled with nulls, so the four bytes read end as a string.
    char text[8] = "";
    ASSERT_EQ(VN_pipeioFileOpen(&descriptor, path.c_str(), 0), 1);
    VN_pipeioRead(descriptor, text, 8, &done);
    EXPECT_STREQ(text, "abcd");
    VN_pipeioDestroy(&descriptor);
    remove(path.c_str());
}

TEST(Library, IsLoadedSearchedAndFreed)
{
    // Starts at 0 so that the expected -1 must come from the failed load.
    intptr_t handle = 0;
    EXPECT_EQ(VN_dynlibLoad(&handle, "/no/such/library.so"), 0);
    EXPECT_EQ(handle, -1);
    EXPECT_EQ(VN_dynlibSym(&handle, "cos"), nullptr);
    EXPECT_EQ(VN_dynlibFree(&handle), 0);

    ASSERT_EQ(VN_dynlibLoad(&handle, "libm.so.6"), 1);
    EXPECT_NE(VN_dynlibSym(&handle, "cos"), nullptr);
    EXPECT_EQ(VN_dynlibFree(&handle), 1);
    // Freeing resets the handle to the value that was refused above.
    EXPECT_EQ(handle, -1);
}
} // namespace
