#pragma once

#include <stdint.h>
#include <string.h>

#include "core/matter/render/framestate.h"
#include "core/matter/render/messages.h"
#include "core/system/chunk.h"

// Allocates an array that lives until the frame's memory is freed. Never null: without memory the render ends
template <class Item>
Item *vn_fromArena(int64_t count)
{
    void *items = VN_renChunk ? VN_chunkMalloc(VN_renChunk, count * int64_t(sizeof(Item))) : nullptr;
    if (!items)
        vn_fatal(" ", "SYSALLOC failed, not enough system memory", /*seconds=*/6);
    return static_cast<Item *>(items);
}

// The same, but filled with zeros
template <class Item>
Item *vn_zeroedFromArena(int64_t count)
{
    Item *items = vn_fromArena<Item>(count);
    memset(static_cast<void *>(items), 0, size_t(count) * sizeof(Item));
    return items;
}
