#pragma once

#include <vector>

namespace gl
{

struct QueueEntry {
    int device, value;
};

// The entries that qread will return, in this order. They stay in the queue
std::vector<QueueEntry> waiting();

} // namespace gl
