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

static thread_local bool working;

static std::mutex keeping;
static std::weak_ptr<irix::ThreadTeam> kept;

VN_KeepThreads::VN_KeepThreads()
{
    const std::lock_guard guard(keeping);
    team = kept.lock();
    if (!team)
        kept = team = irix::ThreadTeam::create();
}

VN_KeepThreads::~VN_KeepThreads() = default;

static bool runInTeam(const Work &work)
{
    std::shared_ptr<irix::ThreadTeam> team;
    {
        const std::lock_guard guard(keeping);
        team = kept.lock();
    }
    return team && team->run(work);
}

// ---- Work in pieces

void VN_parallelFor(int64_t count, int64_t batchSize, const std::function<void(int64_t, int64_t)> &work)
{
    if (count <= 0 || batchSize <= 0)
        return;

    const int64_t batches = (count - 1) / batchSize + 1;
    std::atomic<int64_t> next = 0;
    std::exception_ptr thrown;
    std::mutex throwing;
    const VN_ProcData *scene = VN_procData;
    const std::thread::id caller = std::this_thread::get_id();
    vn_HelperMessages told;

    const Work run = [&] {
        std::optional<vn_HelpingThread> helping;
        if (std::this_thread::get_id() != caller)
            helping.emplace(told);
        VN_threadStorageInit(scene);
        const bool before = std::exchange(working, true);
        try {
            for (int64_t i = next++; i < batches; i = next++)
                work(i * batchSize, std::min(count, (i + 1) * batchSize));
        } catch (...) {
            next = batches;
            const std::lock_guard guard(throwing);
            if (!thrown)
                thrown = std::current_exception();
        }
        working = before;
    };

    const int64_t threads = working || batches == 1 ? 1 : std::min(batches, int64_t(irix::coresToUse()));
    if (threads == 1) {
        run();
    } else if (!runInTeam(run)) {
        std::vector<std::jthread> others;
        irix::startThreads(others, size_t(threads - 1), run);
        run();
    }

    told.tell();
    if (thrown)
        std::rethrow_exception(thrown);
}
