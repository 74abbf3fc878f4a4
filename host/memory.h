#pragma once

#include <malloc.h>

// Each frame, and each command on a large mesh, takes and frees the same large blocks. Kept by the process, their pages needn't be
// made again, which takes longer than all that the host and the tool do with a frame.
inline void keepMemory()
{
    constexpr int all = 1 << 30;
    mallopt(M_MMAP_THRESHOLD, all);
    mallopt(M_TRIM_THRESHOLD, all);
}
