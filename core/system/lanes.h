#pragma once

#include <stddef.h>
#include <stdint.h>

#include <algorithm>
#include <vector>

#ifdef __SSE__
#include <xmmintrin.h>
#endif

// Eight numbers that go through the same steps at once. + - * / and comparisons work lane by lane, a comparison gives
// -1 or 0, and mask ? a : b chooses. Every lane is rounded as a single float is.
//
// A function marked VN_EIGHT_LANES is compiled several times; the program takes the version for its processor. What it calls
// must be inlined: VN_LANES_INLINE, with vectors by reference. And it must not throw: the compiler takes calls of it for ones that
// never do, so the process would end. What it adds to a list has to have its room before, by vn_makeRoom.
using VN_Floats = float __attribute__((vector_size(32), aligned(32)));
using VN_Ints = int32_t __attribute__((vector_size(32), aligned(32)));

// The version is chosen while the program is loaded, when the thread sanitizer can't be called yet.
#if defined(__x86_64__) && !defined(__SANITIZE_THREAD__)
#define VN_EIGHT_LANES __attribute__((target_clones("arch=x86-64-v4", "avx2", "default")))
#else
#define VN_EIGHT_LANES
#endif
#define VN_LANES_INLINE inline __attribute__((always_inline))

// For as many more, so that adding them needs no memory
template <class Item>
void vn_makeRoom(std::vector<Item> &items, size_t more)
{
    if (items.capacity() - items.size() < more)
        items.reserve(std::max(items.size() + more, 2 * items.capacity()));
}

VN_LANES_INLINE void vn_spread(float value, VN_Floats &lanes)
{
    // In halves: a whole list goes to memory number by number, and whoever reads it then has to wait.
    using Half = float __attribute__((vector_size(16)));
    const Half half = {value, value, value, value};
    lanes = __builtin_shufflevector(half, half, 0, 1, 2, 3, 4, 5, 6, 7);
}

VN_LANES_INLINE void vn_squareRoots(VN_Floats &lanes)
{
#ifdef __SSE__
    using Half = float __attribute__((vector_size(16)));
    const Half low = _mm_sqrt_ps(__builtin_shufflevector(lanes, lanes, 0, 1, 2, 3));
    const Half high = _mm_sqrt_ps(__builtin_shufflevector(lanes, lanes, 4, 5, 6, 7));
    lanes = __builtin_shufflevector(low, high, 0, 1, 2, 3, 4, 5, 6, 7);
#else
    for (int i = 0; i < 8; ++i)
        lanes[i] = __builtin_sqrtf(lanes[i]);
#endif
}

// Rows become columns: lane i of row k goes to lane k of row i.
VN_LANES_INLINE void vn_turnOver(VN_Floats (&rows)[8])
{
    VN_Floats pairs[8], fours[8];
#pragma GCC unroll 4 // else they lie in memory
    for (int i = 0; i < 8; i += 2) {
        pairs[i] = __builtin_shufflevector(rows[i], rows[i + 1], 0, 8, 1, 9, 4, 12, 5, 13);
        pairs[i + 1] = __builtin_shufflevector(rows[i], rows[i + 1], 2, 10, 3, 11, 6, 14, 7, 15);
    }
#pragma GCC unroll 4
    for (int i = 0; i < 4; ++i) {
        const int a = i / 2 * 4 + i % 2, column = i / 2 * 4 + i % 2 * 2;
        fours[column] = __builtin_shufflevector(pairs[a], pairs[a + 2], 0, 1, 8, 9, 4, 5, 12, 13);
        fours[column + 1] = __builtin_shufflevector(pairs[a], pairs[a + 2], 2, 3, 10, 11, 6, 7, 14, 15);
    }
#pragma GCC unroll 4
    for (int i = 0; i < 4; ++i) {
        rows[i] = __builtin_shufflevector(fours[i], fours[i + 4], 0, 1, 2, 3, 8, 9, 10, 11);
        rows[i + 4] = __builtin_shufflevector(fours[i], fours[i + 4], 4, 5, 6, 7, 12, 13, 14, 15);
    }
}

// Bit i is set where lane i of a comparison holds.
VN_LANES_INLINE unsigned vn_laneBits(const VN_Ints &mask)
{
#ifdef __SSE__
    using Half = float __attribute__((vector_size(16)));
    const auto floats = (VN_Floats)mask; // the same bits
    const Half low = __builtin_shufflevector(floats, floats, 0, 1, 2, 3);
    const Half high = __builtin_shufflevector(floats, floats, 4, 5, 6, 7);
    return unsigned(_mm_movemask_ps(low) | _mm_movemask_ps(high) << 4);
#else
    unsigned bits = 0;
    for (int i = 0; i < 8; ++i)
        bits |= unsigned(mask[i] & 1) << i;
    return bits;
#endif
}
