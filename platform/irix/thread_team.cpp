/*
 * Runs one function in several threads at once; the function itself must share out the work among
 * them. run() publishes it as a job, wakes the threads that wait in serve(), works along, then
 * withdraws the job and waits for those that took it. `inUse` admits one caller at a time, while
 * `lock` guards the job, its number, the count of active threads and the end.
 */
#include "platform/irix/thread_team.h"

#include <exception>
#include <sched.h>
#include <unistd.h>

namespace irix
{

size_t coresToUse()
{
    cpu_set_t allowed;
    if (sched_getaffinity(0, sizeof allowed, &allowed) == 0)
        return static_cast<size_t>(CPU_COUNT(&allowed));
    return std::thread::hardware_concurrency();
}

void startThreads(std::vector<std::jthread> &threads, size_t count, const std::function<void()> &work)
{
    try {
        for (size_t i = 0; i < count; ++i)
            threads.emplace_back(work);
    } catch (const std::exception &) { // no more threads, or no memory for them
        // The threads that were started do all the work.
    }
}

ThreadTeam::ThreadTeam() : process(getpid())
{
    startThreads(threads, coresToUse() - 1, [this] { serve(); });
}

// In a forked process the team isn't destroyed, since the destructor would wait for threads that don't exist there.
std::shared_ptr<ThreadTeam> ThreadTeam::create()
{
    return {new ThreadTeam, [](ThreadTeam *team) {
                if (team->isHere())
                    delete team;
            }};
}

ThreadTeam::~ThreadTeam()
{
    {
        // Without the lock, a thread that has just tested the flag and is about to sleep could
        // miss the wake-up, and joining it would never finish.
        const std::lock_guard guard(lock);
        isOver = true;
    }
    begin.notify_all();
}

bool ThreadTeam::isHere() const
{
    return process == getpid();
}

bool ThreadTeam::run(const std::function<void()> &work)
{
    const std::unique_lock turn(inUse, std::try_to_lock);
    if (!turn || !isHere())
        return false;
    {
        const std::lock_guard guard(lock);
        job = &work;
        ++jobNumber;
    }
    begin.notify_all();
    work();

    std::unique_lock guard(lock);
    // From here on no thread can take the job, so the wait is only for those already counted.
    // After it nothing refers to `work`.
    job = nullptr;
    end.wait(guard, [this] { return nbActive == 0; });
    return true;
}

void ThreadTeam::serve()
{
    size_t last = 0;
    std::unique_lock guard(lock);
    for (;;) {
        // The number keeps a fast thread from taking a job twice: after job 1, `last` is 1 and it
        // sleeps until job 2.
        begin.wait(guard, [&] { return isOver || (job && jobNumber != last); });
        if (isOver)
            return;
        last = jobNumber;
        const std::function<void()> &work = *job;
        // Counted before the lock is released, so that run() can't return while this thread still
        // uses the caller's function.
        ++nbActive;
        guard.unlock();
        work();
        guard.lock();
        if (--nbActive == 0)
            end.notify_one();
    }
}

} // namespace irix
