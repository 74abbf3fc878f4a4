#pragma once

#include <malloc.h>

// Keeps large blocks of memory in the process. Each frame and each command on a large mesh allocates and frees the same
// blocks; getting new pages from the system each time would take longer than everything else that the host and the tool
// do for a frame.
inline void keepMemory()
{
    constexpr int mostBytes = 1 << 30;
    mallopt(M_MMAP_THRESHOLD, mostBytes);
    mallopt(M_TRIM_THRESHOLD, mostBytes);
}
