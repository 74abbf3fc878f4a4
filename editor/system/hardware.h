#pragma once

#include <stdint.h>

// Finds what machine and screen offer, and fills core/system/hardware.h. Once, before the screen layout and the dialogs are read,
// which scale by it
int VN_checkHardware();  // always 1
bool vn_screenResized(); // takes its size; true: its letters and boxes are others now

// By how much the screen is larger than the one that its letters and boxes were drawn for, or smaller. What lies at the right and
// the upper edge of a page moves by that
struct vn_ScreenGrowth {
    int32_t x, y;
};
vn_ScreenGrowth vn_screenGrowth();
