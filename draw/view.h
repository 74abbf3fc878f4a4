/*
 * Holds a rectangle's edges as floats, x pair before y pair.
 */
#pragma once

struct VN_Frect {
    float left, right, bottom, top;
};
