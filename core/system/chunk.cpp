#include "core/system/chunk.h"

#include <stdlib.h>

#include <algorithm>
#include <iterator>

#include "core/system/alloc.h"

static constexpr int64_t roundUp(int64_t size)
{
    return (size + 3) & ~int64_t(3);
}

// Small records lie close together. Records that may hold a pointer are aligned for it.
static constexpr intptr_t alignmentOf(int64_t size)
{
    return size % 16 == 0 ? 16 : size >= 8 ? 8 : 4;
}

VN_ChunkBuffer *VN_chunkAllocate(int blockCount, int64_t blockSize)
{
    if (blockCount < 0 || blockSize < 0)
        return nullptr;

    const size_t table = sizeof(VN_ChunkBlock) * blockCount;
    char *memory = static_cast<char *>(VN_calloc(1, sizeof(VN_ChunkBuffer) + table));
    if (!memory)
        return nullptr;

    VN_ChunkBuffer *arena = reinterpret_cast<VN_ChunkBuffer *>(memory);
    arena->blocks = reinterpret_cast<VN_ChunkBlock *>(memory + sizeof(VN_ChunkBuffer));
    arena->blockCount = blockCount;
    arena->blockSize = roundUp(blockSize);

    return arena;
}

void VN_chunkInitialize(VN_ChunkBuffer *arena)
{
    arena->busy = 0;
    arena->current = arena->markCount = 0;
    arena->start = arena->end = arena->next = nullptr;
    std::fill(std::begin(arena->marks), std::end(arena->marks), nullptr);
    std::fill_n(arena->blocks, arena->blockCount, VN_ChunkBlock{});
}

static bool makeBlock(VN_ChunkBuffer *arena, VN_ChunkBlock *block, int64_t wanted)
{
    const int64_t size = std::max(wanted, arena->blockSize);

    // While `busy` is set, a fatal signal means that memory ran out: the system may notice that only when the block is
    // first accessed.
    arena->busy = 1;
    char *memory = static_cast<char *>(VN_malloc(size));
    if (memory) {
        memory[0] = 'O';
        memory[size - 1] = 'K';
    }
    arena->busy = 0;
    if (!memory)
        return false;

    *block = {size, memory, memory};

    return true;
}

// Allocates at the beginning of the next block that is large enough. The rest of the current block stays unused until a
// rewind. Not inlined, so that the common case needs no stack frame.
[[gnu::noinline]] static void *allocateInNextBlock(VN_ChunkBuffer *arena, int64_t size)
{
    const int next = arena->start ? arena->current + 1 : 0;
    int slot = next;
    while (slot < arena->blockCount && arena->blocks[slot].base && arena->blocks[slot].size < size)
        ++slot;

    // All blocks kept by earlier rewinds are too small. One of them is freed, or requests that grow from frame to frame
    // would use up the slots.
    if (slot > next && (slot == arena->blockCount || !arena->blocks[slot].base)) {
        slot = next;
        free(arena->blocks[slot].raw);
        arena->blocks[slot] = {};
    }
    if (slot >= arena->blockCount)
        return nullptr;

    VN_ChunkBlock *block = &arena->blocks[slot];
    if (!block->base && !makeBlock(arena, block, size))
        return nullptr;

    arena->current = slot;
    arena->start = block->base;
    arena->end = block->base + block->size - 1;
    arena->next = block->base + size;

    return block->base;
}

void *VN_chunkMalloc(VN_ChunkBuffer *arena, int64_t size)
{
    if (size < 0)
        return nullptr;

    // Without a block all three pointers are null, and not even a size of 0 fits. Behind a full block the room is
    // negative.
    size = roundUp(size);
    const intptr_t alignment = alignmentOf(size);
    const intptr_t address = (reinterpret_cast<intptr_t>(arena->next) + alignment - 1) & -alignment;
    if (size >= reinterpret_cast<intptr_t>(arena->end) - address)
        return allocateInNextBlock(arena, size);

    arena->next = reinterpret_cast<char *>(address + size);

    return reinterpret_cast<void *>(address);
}

int VN_chunkSaveCurrent(VN_ChunkBuffer *arena, int *mark)
{
    if (arena->markCount >= int(std::size(arena->marks)))
        return 0;

    if (mark)
        *mark = arena->markCount;
    arena->marks[arena->markCount++] = arena->next;

    return 1;
}

int VN_chunkReclaim(VN_ChunkBuffer *arena, int mark)
{
    if (mark < 0 || mark > arena->markCount || mark >= int(std::size(arena->marks)) || !arena->marks[mark])
        return 0;

    // If a block was full when the mark was saved, the mark lies right behind its last byte.
    char *const address = arena->marks[mark];
    int slot = arena->current;
    while (slot >= 0 && (address < arena->blocks[slot].base ||
                         address > arena->blocks[slot].base + arena->blocks[slot].size))
        --slot;
    if (slot < 0)
        return 0;

    const VN_ChunkBlock &block = arena->blocks[slot];
    arena->current = slot;
    arena->start = block.base;
    arena->end = block.base + block.size - 1;
    arena->next = address;
    arena->markCount = mark;

    return 1;
}

void VN_chunkRewind(VN_ChunkBuffer *arena, int64_t most)
{
    int64_t kept = 0;
    for (VN_ChunkBlock *block = arena->blocks; block < arena->blocks + arena->blockCount; ++block) {
        kept += block->size;
        if (kept > most) {
            free(block->raw);
            *block = {};
        }
    }
    arena->current = arena->markCount = 0;
    arena->start = arena->end = arena->next = nullptr;
    std::fill(std::begin(arena->marks), std::end(arena->marks), nullptr);
}

void VN_chunkFreeAll(VN_ChunkBuffer *arena)
{
    VN_chunkRewind(arena, /*most=*/0);
}

void VN_chunkDestroy(VN_ChunkBuffer **arena)
{
    if (!arena || !*arena)
        return;

    VN_chunkFreeAll(*arena);
    free(*arena);
    *arena = nullptr;
}
