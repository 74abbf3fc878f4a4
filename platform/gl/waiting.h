#pragma once

#include <vector>

namespace gl
{

struct Waiting {
    int device, value;
};

std::vector<Waiting> waiting(); // what qread will give, in its order. It stays in the queue

} // namespace gl
