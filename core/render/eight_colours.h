#pragma once

#include <string.h>

#include "core/matter/render/framestate.h"
#include "core/system/lane_vectors.h"

// Eight samples, channel by channel
struct vn_Colours {
    VN_Floats r, g, b, a, z, o;
};

// Stores the first `count` samples, sample i at placeOf(i)
template <class PlaceOf>
VN_LANES_INLINE void vn_storeColours(const vn_Colours &colours, int count, const PlaceOf &placeOf)
{
    using Float4 = float __attribute__((vector_size(16)));
    using Float2 = float __attribute__((vector_size(8)));
    VN_Floats lanes[8] = {colours.r, colours.g, colours.b, colours.a, colours.z, colours.o};
    vn_transposeLanes(lanes);
#pragma GCC unroll 8 // else they are stored in memory
    for (int i = 0; i < 8; ++i)
        if (i < count) {
            VN_RGBAZO *slot = placeOf(i);
            const Float4 rgba = __builtin_shufflevector(lanes[i], lanes[i], 0, 1, 2, 3);
            const Float2 zo = __builtin_shufflevector(lanes[i], lanes[i], 4, 5);
            memcpy(&slot->r, &rgba, sizeof rgba);
            memcpy(&slot->z, &zo, sizeof zo);
        }
}
