#include "core/system/parallel.h"

#include <algorithm>
#include <atomic>
#include <exception>
#include <mutex>
#include <sched.h>
#include <system_error>
#include <thread>
#include <utility>
#include <vector>

#include "core/system/thread.h"

static thread_local bool working;

// The cores that this process may use, which can be fewer than the machine has
static int64_t countCores()
{
    cpu_set_t allowed;
    if (sched_getaffinity(0, sizeof allowed, &allowed) == 0)
        return CPU_COUNT(&allowed);
    return std::thread::hardware_concurrency();
}

// The threads live for one call: a pool would outlive the library when the host unloads it.
void VN_parallelFor(int64_t count, int64_t piece, const std::function<void(int64_t, int64_t)> &work)
{
    if (count <= 0 || piece <= 0)
        return;

    const int64_t pieces = (count - 1) / piece + 1;
    std::atomic<int64_t> next = 0;
    std::exception_ptr thrown;
    std::mutex throwing;

    const auto run = [&] {
        const bool before = std::exchange(working, true);
        try {
            for (int64_t i = next++; i < pieces; i = next++)
                work(i * piece, std::min(count, (i + 1) * piece));
        } catch (...) {
            next = pieces;
            const std::lock_guard lock(throwing);
            if (!thrown)
                thrown = std::current_exception();
        }
        working = before;
    };

    const int64_t threads = working || pieces == 1 ? 1 : std::min(pieces, countCores());
    const VN_ProcData *scene = VN_procData;
    std::vector<std::jthread> others;
    try {
        for (int64_t i = 1; i < threads; ++i)
            others.emplace_back([&] {
                VN_threadStorageInit(scene);
                run();
            });
    } catch (const std::system_error &) {
        // No more threads to be had: those that run do it all.
    }
    run();
    others.clear();

    if (thrown)
        std::rethrow_exception(thrown);
}
