#pragma once

#include "core/system/vector_operators.h"

struct VN_Dvector;

// What the two kinds of four-sided surfaces share.

constexpr double VN_CORNER_GAP = 0.0001; // curves that end nearer to each other than this meet

inline double vn_apart(VN_Dvector a, VN_Dvector b)
{
    return length(b - a);
}

// Writes the reason into the caller's buffer, which holds 67 characters; 0
int vn_fourSidedRefuse(char *message, const char *why);
