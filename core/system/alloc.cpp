#include "core/system/alloc.h"

#include <errno.h>
#include <stdlib.h>
#include <string.h>
#include <sys/mman.h>

#include <algorithm>
#include <atomic>
#include <utility>

#include "core/system/errors.h"
#include "core/system/memory_refusals.h"
#include "core/system/pipeio.h"
#include "core/system/status.h"

// The first access to a page of memory costs more than filling it. On large pages the render arrays of a large mesh are
// made in half the time. Where the system has no large pages, nothing changes.
static constexpr size_t pageSize = 4096, largePageSize = 2 << 20;

static size_t roundUp(size_t size, size_t unit)
{
    return (size + unit - 1) / unit * unit;
}

static char *roundUp(char *address, size_t unit)
{
    return reinterpret_cast<char *>(roundUp(reinterpret_cast<uintptr_t>(address), unit));
}

// Blocks from this size on are mapped separately. Smaller ones would leave gaps between large pages.
static constexpr size_t separateSize = 32 << 20;

static void *allocateOnLargePages(size_t size)
{
    const size_t rounded = roundUp(size, largePageSize);
    void *block = rounded < size ? nullptr : aligned_alloc(largePageSize, rounded);
    if (block)
        madvise(block, rounded, MADV_HUGEPAGE);
    return block;
}

// Requests large pages for the middle of a block. The small pages before and behind them are allocated right away,
// since their first access would cost more.
static void *moveToLargePages(void *block, size_t size)
{
    if (!block || size < largePageSize / 2)
        return block;

    char *first = static_cast<char *>(block), *end = first + size;
    char *firstLarge = std::min(roundUp(first, largePageSize), end);
    char *largeEnd = std::max(roundUp(end, largePageSize) - largePageSize, firstLarge);
    if (firstLarge < largeEnd)
        madvise(firstLarge, size_t(largeEnd - firstLarge), MADV_HUGEPAGE);
#ifdef MADV_POPULATE_WRITE
    for (const auto &[from, to] : {std::pair(first, firstLarge), std::pair(largeEnd, end)})
        if (char *begin = roundUp(from, pageSize); begin < to)
            madvise(begin, size_t(to - begin), MADV_POPULATE_WRITE);
#endif
    return block;
}

// Puts the next part of the heap on large pages before many small blocks are cut from it. A scene of thousands of
// models then loads in half the time.
static void prepareHeap()
{
#ifndef __SANITIZE_ADDRESS__
    // malloc maps large blocks apart from the heap until a block of their size has been freed.
    constexpr size_t blockSize = 28 << 20;
    static std::atomic<bool> isFirstCall{true};
    if (isFirstCall.exchange(false)) {
        // Volatile, since the compiler would otherwise remove the allocation.
        void *volatile separate = malloc(blockSize + blockSize / 8);
        free(separate);
    }
    free(moveToLargePages(malloc(blockSize), blockSize));
#endif
}

// Calls prepareHeap before this thread's small blocks have used up the part of the heap that was prepared last.
static void prepareForSmallBlock(size_t size)
{
    constexpr size_t interval = 22 << 20;
    thread_local size_t bytesLeft = 1 << 20;
    if (size >= largePageSize / 2)
        return;
    if (size < bytesLeft) {
        bytesLeft -= size;
    } else {
        bytesLeft = interval;
        prepareHeap();
    }
}

static std::atomic<int64_t> refusals = 0;

int64_t vn_memoryRefusals()
{
    return refusals;
}

void vn_noteMemoryRefusal()
{
    ++refusals;
}

static void *noteIfRefused(void *block)
{
    refusals += block == nullptr;
    return block;
}

void *VN_malloc(size_t size)
{
    if (size == 0)
        return nullptr;

    prepareForSmallBlock(size);
    char *block =
        static_cast<char *>(noteIfRefused(size < separateSize ? malloc(size) : allocateOnLargePages(size)));
    if (!block)
        return nullptr;
    if (size >= 3 * largePageSize && size < separateSize)
        moveToLargePages(block, size);

    // Marks the block as ours for memory dumps, and touches both of its ends.
    block[0] = 'o';
    block[size - 1] = 'k';

    return block;
}

void *VN_calloc(size_t count, size_t size)
{
    prepareForSmallBlock(count * size);
    return count == 0 ? nullptr : moveToLargePages(noteIfRefused(calloc(count, size)), count * size);
}

void *VN_realloc(void *block, size_t size)
{
    prepareForSmallBlock(size);
    return size == 0 ? block : noteIfRefused(realloc(block, size));
}

// Free swap alone would refuse everything on a machine without swap, so memory that is free without swapping counts,
// too.
int VN_swapSpaceAvailable(int64_t bytes)
{
    FILE *file = fopen("/proc/meminfo", "re");
    if (!file) {
        vn_printMessage(VN_SEVERITY_WARNING, "The free memory is unknown, and taken for sufficient: %s.",
                        strerror(errno));
        return 1;
    }

    long long available = 0, swap = 0;
    bool known = false;
    char line[128];
    while (fgets(line, sizeof line, file)) {
        known |= sscanf(line, "MemAvailable: %lld", &available) == 1;
        sscanf(line, "SwapFree: %lld", &swap);
    }
    fclose(file);

    const bool isSufficient = !known || (available + swap) * 1024 >= bytes;
    refusals += !isSufficient;
    return isSufficient;
}

namespace
{
struct Lock {
    VN_memtrackParms *parms;

    explicit Lock(VN_memtrackParms *tracked) : parms(tracked) { VN_mutexLock(&parms->mutex); }
    ~Lock() { VN_mutexUnlock(&parms->mutex); }
    Lock(const Lock &) = delete;
};

// The first node that holds `data`. Null for `data` finds a free node.
VN_MemtrackNode *findNode(VN_memtrackParms *parms, const void *data)
{
    VN_MemtrackNode *node = parms->list;
    while (node && node->data != data)
        node = node->next;

    return node;
}

VN_MemtrackNode *appendNode(VN_memtrackParms *parms)
{
    VN_MemtrackNode **end = &parms->list;
    while (*end)
        end = &(*end)->next;

    return *end = static_cast<VN_MemtrackNode *>(calloc(1, sizeof(VN_MemtrackNode)));
}
} // namespace

void VN_memtrackInitialize(VN_memtrackParms *parms)
{
    parms->mutex = -1;
    parms->list = nullptr;
}

void *VN_memtrackAllocate(VN_memtrackParms *parms, size_t size)
{
    if (size == 0)
        return nullptr;

    Lock lock(parms);
    VN_MemtrackNode *node = findNode(parms, /*data=*/nullptr);
    if (!node)
        node = appendNode(parms);
    if (!node)
        return nullptr;

    node->data = malloc(size);
    node->size = node->data ? size : 0;

    return node->data;
}

void *VN_memtrackCalloc(VN_memtrackParms *parms, size_t count, size_t size)
{
    size_t bytes;
    if (__builtin_mul_overflow(count, size, &bytes))
        return nullptr;

    void *block = VN_memtrackAllocate(parms, bytes);
    return block ? memset(block, 0, bytes) : nullptr;
}

char *VN_memtrackStrdup(VN_memtrackParms *parms, const char *text)
{
    if (!text)
        return nullptr;

    const size_t size = strlen(text) + 1;
    void *copy = VN_memtrackAllocate(parms, size);

    return copy ? static_cast<char *>(memcpy(copy, text, size)) : nullptr;
}

void *VN_memtrackRealloc(VN_memtrackParms *parms, void *block, size_t size)
{
    if (!block || size == 0)
        return nullptr;

    Lock lock(parms);
    VN_MemtrackNode *node = findNode(parms, block);
    void *moved = node ? realloc(block, size) : nullptr;
    if (!moved)
        return nullptr;

    node->data = moved;
    node->size = size;

    return moved;
}

void VN_memtrackFree(VN_memtrackParms *parms, void *block)
{
    if (!block)
        return;

    Lock lock(parms);
    if (VN_MemtrackNode *node = findNode(parms, block)) {
        free(node->data);
        node->data = nullptr;
    }
}

void VN_memtrackReset(VN_memtrackParms *parms)
{
    Lock lock(parms);
    while (VN_MemtrackNode *node = parms->list) {
        parms->list = node->next;
        free(node->data);
        free(node);
    }
}

int VN_memtrackCheck(VN_memtrackParms *parms)
{
    int result = 0, number = 0;
    for (const VN_MemtrackNode *node = parms->list; node; node = node->next) {
        ++number;
        if (!node->data)
            continue;

        const long address = reinterpret_cast<intptr_t>(node->data);
        fprintf(stderr, "Node: %05d size: %8ld [%8ld Ko] data: %ld [0x%08lX]\n", number, long(node->size),
                long(node->size / 1024), address, address);
        result = 1;
    }

    return result;
}
