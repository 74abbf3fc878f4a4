#pragma once

#include <atomic>
#include <cmath>

// Numbers that are infinite or NaN spread to everything that is computed with them. Damaged files can contain them, so
// readers put 0 in their place.

// Readers of a scene's files, on any thread, set this when they have replaced such a number. Callers that want to know
// clear it before
inline std::atomic<bool> vn_foundInfinite = false;

template <class Number>
Number vn_finite(Number read)
{
    if (std::isfinite(read))
        return read;
    vn_foundInfinite = true;
    return 0;
}
