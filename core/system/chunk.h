#pragma once

#include <signal.h>
#include <stdint.h>

// An arena for the many small records of a render: memory is handed out by moving a pointer, and released by
// going back to a mark, or all at once. No lock: one thread uses an arena at a time.

struct VN_ChunkBlock {
    int64_t size;
    char *base; // null while the slot has no block
    char *raw;  // as allocated
};

struct VN_ChunkBuffer {
    int32_t current;            // block in use
    volatile sig_atomic_t busy; // 1 while a block is being had; the renderer's fatal-signal handler reads it
    char *start;                // first byte of the block in use, null before the first one
    char *end;                  // its last byte
    char *next;                 // its first free byte
    int32_t markCount;
    char *marks[5];
    int64_t blockSize;  // smallest block
    int32_t blockCount; // slots, fixed
    VN_ChunkBlock *blocks;
};

// Blocks are had on demand, and one at a time: choose them much larger than the records. Null without memory.
VN_ChunkBuffer *VN_chunkAllocate(int blockCount, int64_t blockSize);

// Not cleared. From 8 bytes on they hold pointers and doubles, multiples of 16 bytes are aligned to 16. Null
// when all blocks are full or memory runs out; what was had before stays good.
void *VN_chunkMalloc(VN_ChunkBuffer *arena, int64_t size);

int VN_chunkSaveCurrent(VN_ChunkBuffer *arena, int *mark); // 0 when five marks are saved; mark may be null

// Drops all that was allocated since the mark, which serves again until a new one is saved. 0: no such mark.
int VN_chunkReclaim(VN_ChunkBuffer *arena, int mark);

void VN_chunkFreeAll(VN_ChunkBuffer *arena); // frees the blocks; the arena stays usable

// Drops all that was allocated, too, but the first blocks stay for what comes next, as long as they have `most` bytes or
// less together: to touch fresh memory takes as long as to fill it.
void VN_chunkRewind(VN_ChunkBuffer *arena, int64_t most);
void VN_chunkDestroy(VN_ChunkBuffer **arena);   // frees everything and nulls the pointer
void VN_chunkInitialize(VN_ChunkBuffer *arena); // FORGETS blocks: for a new or freed arena only
