#pragma once

#include <stddef.h>
#include <stdint.h>

#include <algorithm>
#include <vector>

#ifdef __SSE__
#include <xmmintrin.h>
#endif

// Eight numbers that are computed at once. + - * / and comparisons work on each lane, a comparison gives -1 or 0, and
// mask ? a : b chooses. Each lane is rounded as a single float is.
//
// A function marked VN_EIGHT_LANES is compiled several times, and the program uses the version for its processor.
// Functions that it calls must be inlined, by VN_LANES_INLINE, and take vectors by reference. It must not throw: the
// compiler assumes that calls of it never do, so an exception would end the process. Before it adds items to a list,
// make room for them by vn_makeRoom.
using VN_Floats = float __attribute__((vector_size(32), aligned(32)));
using VN_Ints = int32_t __attribute__((vector_size(32), aligned(32)));

// The version is chosen while the program is loaded. The thread sanitizer can't be called that early.
#if defined(__x86_64__) && !defined(__SANITIZE_THREAD__)
#define VN_EIGHT_LANES __attribute__((target_clones("arch=x86-64-v4", "avx2", "default")))
#else
#define VN_EIGHT_LANES
#endif
#define VN_LANES_INLINE inline __attribute__((always_inline))

// Reserves memory for `more` further items, so that adding them can't fail
template <class Item>
void vn_makeRoom(std::vector<Item> &items, size_t more)
{
    if (items.capacity() - items.size() < more)
        items.reserve(std::max(items.size() + more, 2 * items.capacity()));
}

VN_LANES_INLINE void vn_broadcast(float value, VN_Floats &lanes)
{
    // In halves: the compiler would write a list of eight values to memory one by one, and reading them back as a
    // vector has to wait for that.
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

// Transposes the rows: lane i of row k goes to lane k of row i.
VN_LANES_INLINE void vn_transposeLanes(VN_Floats (&rows)[8])
{
    VN_Floats pairs[8], fours[8];
#pragma GCC unroll 4 // without this the rows are kept in memory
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

// Bit i is set if the comparison holds in lane i.
VN_LANES_INLINE unsigned vn_laneBits(const VN_Ints &mask)
{
#ifdef __SSE__
    using Half = float __attribute__((vector_size(16)));
    const auto floats = (VN_Floats)mask; // reinterprets the bits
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
