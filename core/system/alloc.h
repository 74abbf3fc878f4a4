#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdlib.h>

#include <new>
#include <utility>

// Blocks that other code releases with `free` come from these three functions. They report nothing: callers that can't
// go on without memory report VN_ERR_MEMORY with their own name.
void *VN_malloc(size_t size); // null for size 0 or without memory; not cleared
// Returns a zeroed block; null for count 0, without memory or when the product overflows
void *VN_calloc(size_t count, size_t size);

// Size 0 returns the block unchanged, and a null block allocates. Null: no memory, and the old block stays valid.
void *VN_realloc(void *block, size_t size);

// 1 if `bytes` more can be allocated, or if the system can't tell. Call this before loading something very large.
int VN_swapSpaceAvailable(int64_t bytes);

// For vectors of very many items: std::vector<int, VN_LargeAllocator<int>>. `resize` doesn't clear the new items, so
// that all cores can fill them.
template <class Item>
struct VN_LargeAllocator {
    using value_type = Item;

    VN_LargeAllocator() = default;
    template <class Other>
    VN_LargeAllocator(const VN_LargeAllocator<Other> &)
    {
    }
    Item *allocate(size_t count)
    {
        void *items = VN_malloc(count * sizeof(Item));
        if (!items && count > 0)
            throw std::bad_alloc();
        return static_cast<Item *>(items);
    }
    void deallocate(Item *items, size_t) { free(items); }
    template <class Made, class... Arguments>
    void construct(Made *object, Arguments &&...arguments)
    {
        if constexpr (sizeof...(arguments) > 0)
            ::new (static_cast<void *>(object)) Made(std::forward<Arguments>(arguments)...);
        else
            ::new (static_cast<void *>(object)) Made;
    }
    bool operator==(const VN_LargeAllocator &) const = default;
};

struct VN_MemtrackNode {
    void *data; // null: a free node, which the next allocation uses
    size_t size;
    VN_MemtrackNode *next;
};

// The live blocks of one client, which can free them all at once and print those that are left. Release blocks with
// VN_memtrackFree or VN_memtrackReset, never with `free`.
struct VN_memtrackParms {
    int32_t mutex; // VN_mutexCreate; -1: no locking
    VN_MemtrackNode *list;
};

void VN_memtrackInitialize(VN_memtrackParms *parms); // no mutex, no blocks; existing blocks aren't freed
void *VN_memtrackAllocate(VN_memtrackParms *parms, size_t size); // null for size 0
void *VN_memtrackCalloc(VN_memtrackParms *parms, size_t count, size_t size);
char *VN_memtrackStrdup(VN_memtrackParms *parms, const char *text);

// Null for a null block, size 0 or a block that isn't in the list. Null without memory, too; the old block stays then.
void *VN_memtrackRealloc(VN_memtrackParms *parms, void *block, size_t size);
void VN_memtrackFree(VN_memtrackParms *parms, void *block); // ignores blocks that aren't in the list
void VN_memtrackReset(VN_memtrackParms *parms);             // frees every block; the mutex stays
int VN_memtrackCheck(VN_memtrackParms *parms);              // lists live blocks on stderr; 1 if there was one
