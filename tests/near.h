/*
 * Compares two vectors by the length of their difference, so one tolerance covers all axes
 * together, and prints both on failure.
 */
#pragma once

#include <gtest/gtest.h>

#include "core/system/vector_operators.h"

inline testing::AssertionResult near(const VN_Vector &a, const VN_Vector &b, float tolerance = 1e-4f)
{
    /* A NaN in either vector makes this false, so it fails. */
    if (length(a - b) <= tolerance)
        return testing::AssertionSuccess();
    return testing::AssertionFailure() << "(" << a.x << ", " << a.y << ", " << a.z << ") is not (" << b.x
                                       << ", " << b.y << ", " << b.z << ")";
}
