#include "core/system/parallel.h"

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <exception>
#include <mutex>
#include <sched.h>
#include <system_error>
#include <thread>
#include <utility>
#include <vector>

#include "core/system/thread.h"

using Work = std::function<void()>;

static thread_local bool working;

// The cores that this process may use, which can be fewer than the machine has
static int64_t countCores()
{
    cpu_set_t allowed;
    if (sched_getaffinity(0, sizeof allowed, &allowed) == 0)
        return CPU_COUNT(&allowed);
    return std::thread::hardware_concurrency();
}

// As many as can be had: those that run do it all.
static void startThreads(std::vector<std::jthread> &threads, int64_t count, const Work &work)
{
    try {
        for (int64_t i = 0; i < count; ++i)
            threads.emplace_back(work);
    } catch (const std::system_error &) {
    }
}

// ---- Threads that wait for the next work

class vn_ThreadTeam
{
  public:
    vn_ThreadTeam()
    {
        startThreads(threads, countCores() - 1, [this] { serve(); });
    }

    ~vn_ThreadTeam()
    {
        {
            const std::lock_guard guard(lock);
            isOver = true;
        }
        begin.notify_all();
    }

    // Works along, and returns when all that took part have ended. False: the team is busy for another caller
    bool run(const Work &work)
    {
        const std::unique_lock turn(inUse, std::try_to_lock);
        if (!turn)
            return false;
        {
            const std::lock_guard guard(lock);
            job = &work;
            ++number;
        }
        begin.notify_all();
        work();

        // Whoever wakes up only now finds nothing left.
        std::unique_lock guard(lock);
        job = nullptr;
        end.wait(guard, [this] { return nbActive == 0; });
        return true;
    }

  private:
    void serve()
    {
        int64_t last = 0;
        std::unique_lock guard(lock);
        for (;;) {
            begin.wait(guard, [&] { return isOver || (job && number != last); });
            if (isOver)
                return;
            last = number;
            const Work &work = *job;
            ++nbActive;
            guard.unlock();
            work();
            guard.lock();
            if (--nbActive == 0)
                end.notify_one();
        }
    }

    std::mutex inUse, lock;
    std::condition_variable begin, end;
    const Work *job = nullptr;
    int64_t number = 0; // of the job
    int nbActive = 0;
    bool isOver = false;
    std::vector<std::jthread> threads; // last: they end before the rest goes
};

static std::mutex keeping;
static std::weak_ptr<vn_ThreadTeam> kept;

VN_KeepThreads::VN_KeepThreads()
{
    const std::lock_guard guard(keeping);
    team = kept.lock();
    if (!team)
        kept = team = std::make_shared<vn_ThreadTeam>();
}

VN_KeepThreads::~VN_KeepThreads() = default;

static bool runInTeam(const Work &work)
{
    std::shared_ptr<vn_ThreadTeam> team;
    {
        const std::lock_guard guard(keeping);
        team = kept.lock();
    }
    return team && team->run(work);
}

// ---- Work in pieces

void VN_parallelFor(int64_t count, int64_t piece, const std::function<void(int64_t, int64_t)> &work)
{
    if (count <= 0 || piece <= 0)
        return;

    const int64_t pieces = (count - 1) / piece + 1;
    std::atomic<int64_t> next = 0;
    std::exception_ptr thrown;
    std::mutex throwing;
    const VN_ProcData *scene = VN_procData;

    const Work run = [&] {
        VN_threadStorageInit(scene);
        const bool before = std::exchange(working, true);
        try {
            for (int64_t i = next++; i < pieces; i = next++)
                work(i * piece, std::min(count, (i + 1) * piece));
        } catch (...) {
            next = pieces;
            const std::lock_guard guard(throwing);
            if (!thrown)
                thrown = std::current_exception();
        }
        working = before;
    };

    const int64_t threads = working || pieces == 1 ? 1 : std::min(pieces, countCores());
    if (threads == 1) {
        run();
    } else if (!runInTeam(run)) {
        std::vector<std::jthread> others;
        startThreads(others, threads - 1, run);
        run();
    }

    if (thrown)
        std::rethrow_exception(thrown);
}
