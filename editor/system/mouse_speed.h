#pragma once

// How fast the pointer of the display follows the mouse, as core/database/mouse_settings.h tells. 0: the display refuses
int VN_mouseWarpSet(float threshold, float factor);
int VN_mouseWarpGet(float *threshold, float *factor);
