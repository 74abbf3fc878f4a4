#pragma once

#include <functional>
#include <stdint.h>

// Cuts 0 to count into pieces of `piece` items and calls work(first, last) for each, last excluded, on all
// cores at once; returns when all are done. The pieces are the same on every machine: what is kept by piece
// (first / piece) comes out in the same order anywhere. Choose them so large that a piece takes a tenth of a
// millisecond or more.
//
// The work sees the caller's scene (VN_procData). Called from within such work, it runs on that thread alone.
// What the work throws arrives at the caller, once all threads have stopped.
void VN_parallelFor(int64_t count, int64_t piece,
                    const std::function<void(int64_t first, int64_t last)> &work);
