#pragma once

// The z and o of a place where nothing is seen
constexpr float vn_noDistance = -100000;

// A colour of the picture
struct VN_RGBAZO {
    float r, g, b, a; // 0 to 1
    float z;          // depth in camera space: negative, the larger the nearer
    float o;          // how far out of focus: above 0 before what is sharp, below 0 behind
};
