#pragma once

#include <condition_variable>
#include <functional>
#include <memory>
#include <mutex>
#include <stddef.h>
#include <sys/types.h>
#include <thread>
#include <vector>

namespace irix
{

size_t coresToUse(); // may be fewer than the machine has

// Adds up to `count` threads that do the work; fewer if the system refuses more
void startThreads(std::vector<std::jthread> &threads, size_t count, const std::function<void()> &work);

// Threads that wait for work, one for each core except the caller's. A team is kept, since starting threads takes as
// long as a small piece of work. It must not outlive the library, which a host may unload.
class ThreadTeam
{
  public:
    static std::shared_ptr<ThreadTeam> create();
    ~ThreadTeam();
    ThreadTeam(const ThreadTeam &) = delete;

    // Runs `work` in the caller and in all threads, and returns when all that have started it are done. Threads that
    // start too late, because other programs keep their cores busy, are left out. Returns false if the team is busy for
    // another caller
    bool run(const std::function<void()> &work);

    bool isHere() const; // false in a forked process, which has none of the threads

  private:
    ThreadTeam();
    void serve();

    std::mutex inUse, lock;
    std::condition_variable begin, end;
    const std::function<void()> *job = nullptr;
    size_t jobNumber = 0;
    int nbActive = 0;
    bool isOver = false;
    const pid_t process;
    std::vector<std::jthread> threads; // last, so that they end before the other members are destroyed
};

} // namespace irix
