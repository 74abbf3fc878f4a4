#pragma once

#include <vector>

namespace gl
{

struct Waiting {
    int device, value;
};

std::vector<Waiting> waiting(); // the entries that qread will return, in this order. They stay in the queue

} // namespace gl
