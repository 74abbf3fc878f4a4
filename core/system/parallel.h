#pragma once

#include <functional>
#include <memory>
#include <stdint.h>

namespace irix
{
class ThreadTeam;
}

// Cuts 0 to count into pieces of `piece` items and calls work(first, last) for each, last excluded, on all
// cores at once; returns when all are done. The pieces are the same on every machine: what is kept by piece
// (first / piece) comes out in the same order anywhere. Choose them so large that a piece takes a tenth of a
// millisecond or more.
//
// The work sees the caller's scene (VN_procData). Called from within such work, it runs on that thread alone.
// What the work throws arrives at the caller, once all threads have stopped. So does what it tells a user with a screen.
void VN_parallelFor(int64_t count, int64_t piece,
                    const std::function<void(int64_t first, int64_t last)> &work);

// While one lives, anywhere in the process, VN_parallelFor keeps its threads from call to call: to make them takes as long
// as a small piece of work. A render has one, and a tool from its first frame on; nobody keeps one for good, since threads
// would outlive the library when the host unloads it.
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
