#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

struct VN_MemtrackNode;
struct VN_memtrackParms;

// blocks of one client; a global of the client, filled by VN_memtrackInitialize, emptied by
// VN_memtrackReset
struct VN_memtrackParms {
    int32_t mutex; // = -1; VN_mutex... word; -1 no locking
    VN_MemtrackNode *list;
};

struct VN_MemtrackNode {
    void *data; // null = free node
    size_t size;
    VN_MemtrackNode *next;
};

void *VN_malloc(size_t size); // null for size 0 or without memory; not cleared; release with free
void *VN_calloc(size_t count, size_t size); // zeroed; null for count 0, overflow or without memory

// size 0 returns the block as it is; null block allocates; null: failed, the old block stays
void *VN_realloc(void *block, size_t size);
int VN_swapSpaceAvailable(int64_t bytes); // 1 free, or the system can't tell

// no mutex, empty list; forgets blocks without freeing
void VN_memtrackInitialize(VN_memtrackParms *parms);
void *VN_memtrackAllocate(VN_memtrackParms *parms, size_t size); // owned by the list; null for size 0

// null block or size 0: null, nothing allocated
void *VN_memtrackRealloc(VN_memtrackParms *parms, void *block, size_t size);
char *VN_memtrackStrdup(VN_memtrackParms *parms, const char *text); // owned by the list, not by free
void VN_memtrackFree(VN_memtrackParms *parms, void *block);         // an unknown or null block is left alone
int VN_memtrackCheck(VN_memtrackParms *parms);                      // 1 when it printed a live block
