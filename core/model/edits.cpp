/*
 * Keeps one atomic count for the whole process, wrapping at 2^32.
 */
#include "core/model/edits.h"

#include <atomic>

static std::atomic<uint32_t> edits = 0;

void vn_countEdit()
{
    ++edits;
}

uint32_t vn_nbEdits()
{
    return edits;
}
