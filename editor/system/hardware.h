#pragma once

#include <stdint.h>

// Detects the features of machine and screen and sets the variables of core/system/hardware.h. Call it once, before the
// screen layout and the dialogs are read, as their scale depends on it.
int VN_checkHardware();   // always returns 1
bool vn_readScreenSize(); // reads the screen's size; true: fonts and boxes have another size now

// The difference between the size of the screen and that for which its fonts and boxes were designed. Items at the
// right and upper edges are moved by this.
struct vn_ScreenGrowth {
    int32_t x, y;
};
vn_ScreenGrowth vn_screenGrowth();
