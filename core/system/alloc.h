#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdlib.h>

#include <new>
#include <utility>

// What others release with `free` comes from these three. They report nothing: a caller that can't go on
// without memory reports VN_ERR_MEMORY with its own name.
void *VN_malloc(size_t size); // null for size 0 or without memory; not cleared
void *VN_calloc(size_t count,
                size_t size); // zeroed; null for count 0, without memory or when the product overflows

// Size 0 returns the block as it is, a null block allocates. Null: failed, and the old block stays valid.
void *VN_realloc(void *block, size_t size);

// 1 when `bytes` more can be had, or when the system can't tell. Ask before loading something very large.
int VN_swapSpaceAvailable(int64_t bytes);

// For vectors of very many items: std::vector<int, VN_LargeAllocator<int>>. What resize adds isn't cleared, so that all cores
// can fill it.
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
    void construct(Made *place, Arguments &&...arguments)
    {
        if constexpr (sizeof...(arguments) > 0)
            ::new (static_cast<void *>(place)) Made(std::forward<Arguments>(arguments)...);
        else
            ::new (static_cast<void *>(place)) Made;
    }
    bool operator==(const VN_LargeAllocator &) const = default;
};

struct VN_MemtrackNode {
    void *data; // null: a free node, used again by the next allocation
    size_t size;
    VN_MemtrackNode *next;
};

// The live blocks of one client, who can free them all at once and print what is still held. Blocks are
// released with VN_memtrackFree or VN_memtrackReset, never with `free`.
struct VN_memtrackParms {
    int32_t mutex; // VN_mutexCreate; -1: no locking
    VN_MemtrackNode *list;
};

void VN_memtrackInitialize(VN_memtrackParms *parms); // no mutex, no blocks: forgets, frees nothing
void *VN_memtrackAllocate(VN_memtrackParms *parms, size_t size); // null for size 0
void *VN_memtrackCalloc(VN_memtrackParms *parms, size_t count, size_t size);
char *VN_memtrackStrdup(VN_memtrackParms *parms, const char *text);

// Null for a null block, size 0 or a block that isn't in the list; without memory too, and the old block stays.
void *VN_memtrackRealloc(VN_memtrackParms *parms, void *block, size_t size);
void VN_memtrackFree(VN_memtrackParms *parms, void *block); // leaves alone what isn't in the list
void VN_memtrackReset(VN_memtrackParms *parms);             // frees every block; the mutex stays
int VN_memtrackCheck(VN_memtrackParms *parms);              // lists live blocks on stderr; 1 if there was one
