#pragma once

#include <stdint.h>
#include <stdio.h>

// Settings of the pointer, which the mouse dialog shows and setup files store.

enum vn_PointerJump : int32_t { VN_POINTER_STAYS, VN_POINTER_TO_BUTTON, VN_POINTER_TO_CENTRE };

struct vn_MouseSettings {
    int32_t threshold = 1, factor = 1; // movements of more than `threshold` pixels are multiplied by `factor`
    int32_t dialogJump;                // vn_PointerJump, when a dialog opens
    int32_t bell = 1;
    int32_t largeArrow; // not in setup files
};
extern vn_MouseSettings vn_mouse;

void vn_useMouseSettings(bool speedToo); // applies vn_mouse to the display

// Set how fast the pointer follows the mouse, as `threshold` and `factor` do. 0: the display refuses
int VN_mouseWarpSet(float threshold, float factor);
int VN_mouseWarpGet(float *threshold, float *factor);

// The section PREFERENCE_MOUSE of a setup file: vn_ScreenSetup (core/database/setupfile.h)
void vn_mouseSettingsRead(FILE *file);
void vn_mouseSettingsWrite(FILE *file);
