#pragma once

#include <stdint.h>

#include <algorithm>

// A smooth random function of space, between 0 and 1. Every point of the integer lattice has a number from a fixed
// table. Values between the lattice points are blended from the 27 points around them, with the weights of a quadratic
// B-spline.

// The number of a lattice point and those of the next two points along X, so that one load gets all three.
using VN_NoiseRow = float __attribute__((vector_size(16)));
extern VN_NoiseRow vn_noiseRows[65536]; // indexed by the low 16 bits of the point's hash; filled by VN_ttnInitNoise

struct VN_NoiseAxis {
    uint32_t cell;
    float weight[3];
};

// How much the hash of a lattice point grows with each step along an axis
inline constexpr uint32_t VN_NOISE_HASH_X = 1341, VN_NOISE_HASH_Y = 719, VN_NOISE_HASH_Z = 2031;

// The offset makes truncation round down for negative coordinates, too. It leaves a precision of 1/256, on which the
// pattern depends.
inline VN_NoiseAxis vn_noiseAxis(float coordinate)
{
    const float shifted = std::max(-2e9f, std::min(2e9f, float(coordinate + 39999.5)));
    const int32_t cell = int32_t(shifted);
    const float f = shifted - float(cell);
    const float last = 0.5f * f * f;
    const float first = (0.5f - f) + last;
    return {uint32_t(cell), {first, (1 - first) - last, last}};
}

inline float vn_noise(float x, float y, float z)
{
    const VN_NoiseAxis ax = vn_noiseAxis(x), ay = vn_noiseAxis(y), az = vn_noiseAxis(z);
    const uint32_t hash = VN_NOISE_HASH_X * ax.cell + VN_NOISE_HASH_Y * ay.cell + VN_NOISE_HASH_Z * az.cell;

    VN_NoiseRow sum = {};
    for (uint32_t c = 0; c < 3; ++c)
        for (uint32_t b = 0; b < 3; ++b)
            sum += vn_noiseRows[(hash + VN_NOISE_HASH_Y * b + VN_NOISE_HASH_Z * c) & 0xffff] *
                   (ay.weight[b] * az.weight[c]);
    return ax.weight[0] * sum[0] + ax.weight[1] * sum[1] + ax.weight[2] * sum[2];
}
