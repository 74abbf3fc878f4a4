#pragma once

#include "core/system/hardware.h"
#include "core/system/vector.h"

// The boxes round the status area, whose places no screen page names

inline VN_Irect colourBox()
{
    return VN_screenRes == 1 ? VN_Irect{2, 95, 2, 61} : VN_Irect{2, 119, 2, 76};
}

constexpr uint32_t COLOUR_BOX_SHOWN = 0x20; // in VN_canvasMask

// At its left, a press there shows and hides the colours.
inline int colourBoxBar()
{
    return VN_screenRes == 1 ? 19 : 24;
}

// These lie at the right, wherever that is.
inline VN_Irect atTheRight(const VN_Irect &normal, const VN_Irect &small)
{
    const VN_Irect &box = VN_screenRes == 1 ? small : normal;
    const int wider = vn_screenGrowth().x;
    return {box.xmin + wider, box.xmax + wider, box.ymin, box.ymax};
}

inline VN_Irect playBox()
{
    return atTheRight({1159, 1279, 2, 76}, {927, 1023, 2, 61});
}

inline VN_Irect modeBox()
{
    return atTheRight({931, 1149, 1, 50}, {741, 919, 1, 40});
}

// The number at the right end of the frame slider
inline VN_Irect frameNumberPlace()
{
    return atTheRight({1089, 1149, 54, 75}, {872, 919, 43, 59});
}
