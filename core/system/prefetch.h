#pragma once

#include <stddef.h>

// Prefetches memory into the processor's cache. Any address will do.
inline void vn_prefetch(const void *address)
{
    __builtin_prefetch(address);
    asm volatile(""); // keeps the compiler from dropping calls of functions that only prefetch
}

template <class Record>
void vn_prefetchRecord(const Record *record)
{
    for (size_t i = 0; i < sizeof(Record); i += 64) // cache lines
        vn_prefetch(reinterpret_cast<const char *>(record) + i);
}
