#pragma once

#include <algorithm>
#include <array>
#include <stdint.h>

#include "core/picture/picture.h"
#include "core/system/alloc.h"

inline constexpr uint8_t *VN_Picture::*vn_pictureChannels[] = {&VN_Picture::red, &VN_Picture::green,
                                                               &VN_Picture::blue, &VN_Picture::alpha};

// For code that changes pictures plane by plane

using vn_Planes = std::array<uint8_t *, 4>;

// New planes of another size, for the channels that `like` has. All are null if memory runs out or the size is invalid
inline vn_Planes vn_newPlanes(const VN_Picture &like, int width, int height)
{
    vn_Planes made = {};
    if (width < 1 || height < 1 || width > INT16_MAX || height > INT16_MAX)
        return made;
    for (size_t i = 0; i < made.size(); ++i)
        if (like.*vn_pictureChannels[i]) {
            made[i] = static_cast<uint8_t *>(VN_malloc(size_t(width) * size_t(height)));
            if (!made[i]) {
                std::for_each(made.begin(), made.end(), free);
                return {};
            }
        }
    return made;
}
