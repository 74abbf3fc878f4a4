#pragma once

#include "core/system/hardware.h"
#include "core/system/vector.h"
#include "core/ui/canvas.h"

// The boxes round the status area, whose places no screen page names. By VN_screenRes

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

inline VN_Irect playBox()
{
    static constexpr VN_Irect boxes[] = {{1159, 1279, 2, 76}, {927, 1023, 2, 61}, {1479, 1599, 2, 76}};
    return boxes[VN_screenRes == 1 || VN_screenRes == 2 ? VN_screenRes : 0];
}

inline VN_Irect modeBox()
{
    static constexpr VN_Irect boxes[] = {{931, 1149, 1, 50}, {741, 919, 1, 40}, {1251, 1469, 1, 50}};
    return boxes[VN_screenRes == 1 || VN_screenRes == 2 ? VN_screenRes : 0];
}

// The number at the right end of the frame slider
inline VN_Irect frameNumberPlace()
{
    static constexpr VN_Irect places[] = {{1089, 1149, 54, 75}, {872, 919, 43, 59}, {1409, 1469, 54, 75}};
    return places[VN_screenRes == 1 || VN_screenRes == 2 ? VN_screenRes : 0];
}
