#pragma once

#include <stddef.h>

#include <mutex>

// An object pool for records of one size, of which scenes can have millions. Records are allocated from large blocks
// and return to the pool, not to the system. One thread may free records that another has allocated.
class RecordStore
{
  public:
    explicit RecordStore(size_t recordSize) : size(recordSize) {}

    void *allocate(); // uninitialized; null: out of memory
    void release(void *record);

  private:
    struct FreeRecord {
        FreeRecord *next;
    };

    bool allocateBlock();

    size_t size;
    std::mutex lock;
    FreeRecord *freed = nullptr;
    char *unused = nullptr, *end = nullptr; // the unused part of the last block
    size_t blockSize = 64 << 10;
};
