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

size_t coresToUse(); // which can be fewer than the machine has

// Adds threads that do the work, as many as can be had
void startThreads(std::vector<std::jthread> &threads, size_t count, const std::function<void()> &work);

// Threads that wait for the next work: one for each core but the caller's. To make them takes as long as a small piece of
// work. They mustn't outlive the library, which a host may unload.
class ThreadTeam
{
  public:
    static std::shared_ptr<ThreadTeam> create();
    ~ThreadTeam();
    ThreadTeam(const ThreadTeam &) = delete;

    // Works along, and returns when all that took part have ended. Who is kept busy by other programs comes too late, and
    // isn't waited for. False: the team is busy for another caller
    bool run(const std::function<void()> &work);

    bool isHere() const; // not in a forked process, which has none of its threads

  private:
    ThreadTeam();
    void serve();

    std::mutex inUse, lock;
    std::condition_variable begin, end;
    const std::function<void()> *job = nullptr;
    size_t number = 0; // of the job
    int nbActive = 0;
    bool isOver = false;
    const pid_t process;
    std::vector<std::jthread> threads; // last: they end before the rest goes
};

} // namespace irix
