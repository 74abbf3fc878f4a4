#pragma once

#include "core/system/vector_operators.h"

struct VN_Dvector;

// Shared by both kinds of four-sided surfaces

constexpr double VN_CORNER_GAP = 0.0001; // ends of curves that are closer than this meet

inline double vn_distanceBetween(VN_Dvector a, VN_Dvector b)
{
    return length(b - a);
}

// Writes the reason to `message`, which has room for 67 characters. Returns false.
bool vn_fourSidedRefuse(char *message, const char *why);
