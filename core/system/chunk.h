#pragma once

#include <signal.h>
#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

struct VN_ChunkBlock;
struct VN_ChunkBuffer;

// arena; VN_chunkAllocate, VN_chunkDestroy; used by the renderers
struct VN_ChunkBuffer {
    int32_t current;            // block in use
    volatile sig_atomic_t busy; // 1 while a block is being had; the renderer's fatal-signal handler reads it
    char *start;                // first byte of the block in use
    char *end;                  // its last byte
    char *next;                 // its first free byte
    int32_t markCount;
    char *marks[5];
    int64_t blockSize;  // smallest block
    int32_t blockCount; // slots, fixed
    VN_ChunkBlock *blocks;
};

struct VN_ChunkBlock {
    int64_t size;
    char *base; // aligned
    char *raw;  // as allocated
};

// null without memory; blocks come on demand
VN_ChunkBuffer *VN_chunkAllocate(int blockCount, int64_t blockSize);

// only on a new or freed arena: it forgets blocks (9 says it releases them: VN_chunkFreeAll)
void VN_chunkInitialize(VN_ChunkBuffer *arena);

// not cleared, aligned to 16; null when exhausted
void *VN_chunkMalloc(VN_ChunkBuffer *arena, int64_t size);
int VN_chunkSaveCurrent(VN_ChunkBuffer *arena, int *mark); // 0 when five marks are saved; mark may be null

// drops all allocated since; the same mark serves again
int VN_chunkReclaim(VN_ChunkBuffer *arena, int mark);
void VN_chunkFreeAll(VN_ChunkBuffer *arena);  // frees the blocks, the arena stays usable
void VN_chunkDestroy(VN_ChunkBuffer **arena); // frees all and nulls the slot
