#pragma once

#include <stddef.h>

// What is needed soon comes into the cache meanwhile. Any address will do.
inline void vn_fetch(const void *place)
{
    __builtin_prefetch(place);
    asm volatile(""); // else the compiler drops calls of functions that do nothing but fetch
}

template <class Record>
void vn_fetchAll(const Record *record)
{
    for (size_t i = 0; i < sizeof(Record); i += 64) // lines of the cache
        vn_fetch(reinterpret_cast<const char *>(record) + i);
}
