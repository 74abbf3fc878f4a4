#pragma once

#include <errno.h>
#include <stdlib.h>

#include <atomic>

// Takes the allocator's place in a test program, to refuse somebody a block. One source of the program includes it, and none
// under the sanitizers, which have an allocator of their own.

static std::atomic<int> untilRefusal = -1; // of blocks; below 0: all get what they ask for

static size_t leastRefused = 64; // there are hundreds of smaller ones, of which many are alike

static bool refusesAllAfter = false; // until untilRefusal is set anew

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
