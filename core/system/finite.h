#pragma once

#include <atomic>
#include <cmath>

// One infinite number, or one that is none, spreads to all that is worked out with it. Files may hold them, damaged ones above
// all: there 0 takes their place.

// One was found. Set by the readers of a scene's files, on any thread; cleared by who wants to know
inline std::atomic<bool> vn_foundInfinite = false;

template <class Number>
Number vn_finite(Number read)
{
    if (std::isfinite(read))
        return read;
    vn_foundInfinite = true;
    return 0;
}
