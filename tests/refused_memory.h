#pragma once

#include <errno.h>
#include <stdlib.h>

#include <atomic>

// Replaces the allocator of a test program, so that a test can refuse a block. Include it in one source of the program,
// and not in sanitized builds, which have an allocator of their own.

static std::atomic<int> untilRefusal = -1; // how many blocks are still granted; below 0: no block is refused

static size_t leastRefused = 64; // in bytes; there are hundreds of smaller blocks, many of them alike

static bool refusesAllAfter = false; // the first refusal ends all allocations until untilRefusal is set again

static bool isRefused(size_t size)
{
    if (size < leastRefused || untilRefusal.load(std::memory_order_relaxed) < 0)
        return false;
    const int left = untilRefusal--;
    if (left > 0 || (left < 0 && !refusesAllAfter))
        return false;
    if (refusesAllAfter)
        untilRefusal = 0;
    errno = ENOMEM;
    return true;
}

extern "C" {
void *__libc_malloc(size_t size);
void *__libc_calloc(size_t count, size_t size);
void *__libc_realloc(void *block, size_t size);
void *__libc_memalign(size_t alignment, size_t size);

void *malloc(size_t size) noexcept
{
    return isRefused(size) ? nullptr : __libc_malloc(size);
}
void *calloc(size_t count, size_t size) noexcept
{
    return isRefused(count * size) ? nullptr : __libc_calloc(count, size);
}
void *realloc(void *block, size_t size) noexcept
{
    return isRefused(size) ? nullptr : __libc_realloc(block, size);
}
void *aligned_alloc(size_t alignment, size_t size) noexcept
{
    return isRefused(size) ? nullptr : __libc_memalign(alignment, size);
}
}
