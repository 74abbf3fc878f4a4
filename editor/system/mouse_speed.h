#pragma once

// Sets how fast the pointer follows the mouse; core/database/mouse_settings.h explains the values. Returns 0 if the
// display refuses.
int VN_mouseWarpSet(float threshold, float factor);
int VN_mouseWarpGet(float *threshold, float *factor);
