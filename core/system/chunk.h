#pragma once

#include <signal.h>
#include <stdint.h>

// An arena for the many small records of a render: memory is allocated by moving a pointer, and released by going back
// to a mark, or all at once. There is no lock: one thread uses an arena at a time.

struct VN_ChunkBlock {
    int64_t size;
    char *base; // null while the slot has no block
    char *raw;  // as malloc returned it
};

struct VN_ChunkBuffer {
    int32_t current;            // block in use
    volatile sig_atomic_t busy; // 1 while a block is allocated; the renderer's handler of fatal signals reads it
    char *start;                // first byte of the block in use, null before the first one
    char *end;                  // its last byte
    char *next;                 // its first free byte
    int32_t markCount;
    char *marks[5];
    int64_t blockSize;  // smallest block
    int32_t blockCount; // slots, fixed
    VN_ChunkBlock *blocks;
};

// Blocks are allocated when needed, one at a time. Choose their size much larger than the records. Null without memory.
VN_ChunkBuffer *VN_chunkAllocate(int blockCount, int64_t blockSize);

// The memory isn't cleared. From 8 bytes on, records can hold pointers and doubles; multiples of 16 bytes are aligned
// to 16. Null when all blocks are full or memory runs out; earlier records stay valid.
void *VN_chunkMalloc(VN_ChunkBuffer *arena, int64_t size);

// Sets a mark, and saves no data. 0: there are five marks already; `mark` may be null
int VN_chunkSaveCurrent(VN_ChunkBuffer *arena, int *mark);

// Releases all that was allocated since the mark. The mark can be used again until a new one is saved. 0: no such mark.
int VN_chunkReclaim(VN_ChunkBuffer *arena, int mark);

void VN_chunkFreeAll(VN_ChunkBuffer *arena); // frees the blocks; the arena stays usable

// Also releases all records, but keeps the first blocks for the next ones, up to `most` bytes: the first access to new
// memory takes as long as filling it.
void VN_chunkRewind(VN_ChunkBuffer *arena, int64_t most);
void VN_chunkDestroy(VN_ChunkBuffer **arena);   // frees everything and sets the pointer to null
void VN_chunkInitialize(VN_ChunkBuffer *arena); // only for a new or freed arena: doesn't free blocks
