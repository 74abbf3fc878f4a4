#pragma once

// The values z and o of a sample that hits nothing
constexpr float vn_noDistance = -100000;

// A rendered colour sample
struct VN_RGBAZO {
    float r, g, b, a; // 0 to 1
    float z;          // depth in camera space: negative, larger values are nearer
    float o;          // how far out of focus: above 0 in front of the focus, below 0 behind it
};
