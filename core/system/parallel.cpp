/*
 * Splits a range into batches that threads claim one by one from a shared counter, so a slow batch
 * doesn't hold up the others. VN_parallelFor hands the same closure to the kept team or, if there
 * is none or it refuses, to threads started for this call; the closure's captured locals must
 * outlive them.
 */
#include "core/system/parallel.h"

#include <algorithm>
#include <atomic>
#include <exception>
#include <mutex>
#include <optional>
#include <thread>
#include <utility>
#include <vector>

#include "core/system/helping_thread.h"
#include "core/system/thread.h"
#include "platform/irix/thread_team.h"

using Work = std::function<void()>;

static thread_local bool isWorking;

static std::mutex keptLock;
// Weak, so that only VN_KeepThreads objects, and calls that are running, keep the team alive.
static std::weak_ptr<irix::ThreadTeam> keptTeam;

VN_KeepThreads::VN_KeepThreads()
{
    const std::lock_guard guard(keptLock);
    team = keptTeam.lock();
    if (!team)
        keptTeam = team = irix::ThreadTeam::create();
}

VN_KeepThreads::~VN_KeepThreads() = default;

static bool runInTeam(const Work &work)
{
    std::shared_ptr<irix::ThreadTeam> team;
    {
        // Locked only while the pointer is copied. The copy keeps the team alive during run(),
        // even if the last VN_KeepThreads goes meanwhile.
        const std::lock_guard guard(keptLock);
        team = keptTeam.lock();
    }
    return team && team->run(work);
}

// ---- Work in pieces

void VN_parallelFor(int64_t count, int64_t batchSize, const std::function<void(int64_t, int64_t)> &work)
{
    if (count <= 0 || batchSize <= 0)
        return;

    // Rounds up without overflow: 10 items in batches of 4 give 9 / 4 + 1 = 3, and std::min cuts
    // the last one to 8..10.
    const int64_t batches = (count - 1) / batchSize + 1;
    std::atomic<int64_t> next = 0;
    std::exception_ptr thrown;
    std::mutex thrownLock;
    const VN_ProcData *scene = VN_procData;
    const std::thread::id caller = std::this_thread::get_id();
    vn_HelperMessages messages;

    const Work run = [&] {
        std::optional<vn_HelpingThread> helping;
        if (std::this_thread::get_id() != caller)
            helping.emplace(messages);
        VN_threadStorageInit(scene);
        const bool wasWorking = std::exchange(isWorking, true);
        try {
            for (int64_t i = next++; i < batches; i = next++)
                work(i * batchSize, std::min(count, (i + 1) * batchSize));
        } catch (...) {
            // No thread gets a new batch after this; batches already begun run to their end. Only
            // the first exception is kept.
            next = batches;
            const std::lock_guard guard(thrownLock);
            if (!thrown)
                thrown = std::current_exception();
        }
        // A nested call must leave the flag set for the work around it.
        isWorking = wasWorking;
    };

    const int64_t threads = isWorking || batches == 1 ? 1 : std::min(batches, int64_t(irix::coresToUse()));
    if (threads == 1) {
        run();
    } else if (!runInTeam(run)) {
        // The jthreads join at the end of this block, so `thrown` can be read below without the
        // lock.
        std::vector<std::jthread> others;
        irix::startThreads(others, size_t(threads - 1), run);
        run();
    }

    messages.tell();
    if (thrown)
        std::rethrow_exception(thrown);
}
