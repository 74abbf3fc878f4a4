#include "core/database/elemdict/record_store.h"

#include <stdlib.h>
#include <sys/mman.h>

#include <algorithm>
#include <new>
#include <utility>

#ifdef __SANITIZE_ADDRESS__ // detects the use of freed records only if each has its own block

void *RecordStore::allocate()
{
    return malloc(size);
}

void RecordStore::release(void *record)
{
    free(record);
}

#else

// Asks the system for large memory pages, of which large scenes need far fewer.
bool RecordStore::allocateBlock()
{
    static constexpr size_t largePageSize = 2 << 20;
    void *block = blockSize < largePageSize ? malloc(blockSize) : aligned_alloc(largePageSize, blockSize);
    if (!block)
        return false;

    if (blockSize >= largePageSize)
        madvise(block, blockSize, MADV_HUGEPAGE);
    unused = static_cast<char *>(block);
    end = unused + blockSize;
    blockSize = std::min(2 * blockSize, largePageSize);
    return true;
}

void *RecordStore::allocate()
{
    const std::lock_guard guard(lock);
    if (freed)
        return std::exchange(freed, freed->next);
    if (size_t(end - unused) < size && !allocateBlock())
        return nullptr;
    return std::exchange(unused, unused + size);
}

void RecordStore::release(void *record)
{
    const std::lock_guard guard(lock);
    freed = new (record) FreeRecord{freed};
}

#endif
