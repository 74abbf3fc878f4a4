#pragma once

#include <functional>
#include <memory>
#include <stdint.h>

namespace irix
{
class ThreadTeam;
}

// Divides the items from 0 to count into batches of `batchSize`, and calls work(first, last) for each batch on all
// cores at once; `last` is excluded. Returns when all are done. The batches are the same on every machine, so results
// that are kept by batch (first / batchSize) have the same order everywhere. Choose batches that take a tenth of a
// millisecond or more.
//
// The work uses the caller's scene (VN_procData). If such work calls this function again, that call runs all its
// batches on the calling thread. Exceptions in the work reach the caller after all threads have stopped, and so do
// messages if there is a screen.
void VN_parallelFor(int64_t count, int64_t batchSize,
                    const std::function<void(int64_t first, int64_t last)> &work);

// While an object of this class exists anywhere in the process, VN_parallelFor keeps its threads between calls:
// starting them takes as long as a small batch. Renders have one, and tools have one from their first frame on.
// None may exist for good, since the threads would outlive the library when the host unloads it.
class VN_KeepThreads
{
  public:
    VN_KeepThreads();
    ~VN_KeepThreads();
    VN_KeepThreads(const VN_KeepThreads &) = delete;
    VN_KeepThreads &operator=(const VN_KeepThreads &) = delete;

  private:
    std::shared_ptr<irix::ThreadTeam> team;
};
