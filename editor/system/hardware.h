#pragma once

#include <stdint.h>

// Finds what machine and screen offer, and fills core/system/hardware.h. Once, before the screen layout and the dialogs are read,
// which scale by it
int VN_checkHardware();  // always 1
void vn_screenResized(); // takes its size; letters and boxes stay

// By how much the screen is larger than the least that its letters and boxes need. What lies at the right and the upper
// edge of a page moves by that
struct vn_ScreenGrowth {
    int32_t x, y;
};
vn_ScreenGrowth vn_screenGrowth();
