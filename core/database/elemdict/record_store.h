#pragma once

#include <stddef.h>

#include <mutex>

// Records of one size that scenes hold by the million. They come from large blocks and go back to their store, not to
// the system. Threads may dispose of each other's scenes.
class RecordStore
{
  public:
    explicit RecordStore(size_t recordSize) : size(recordSize) {}

    void *take(); // as from malloc; null without memory
    void give(void *record);

  private:
    struct Free {
        Free *next;
    };

    bool takeBlock();

    size_t size;
    std::mutex lock;
    Free *freed = nullptr;
    char *unused = nullptr, *end = nullptr; // the rest of the last block
    size_t blockSize = 64 << 10;
};
