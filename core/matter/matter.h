#pragma once

struct VN_RGBA;

void VN_matterInit();     // start-up: default light, render control, burn-in text, arena
void VN_matterFadeInit(); // depth fading of VN_defaultControl back to its defaults

// 0 RGB, 1 HLS, 2 HSV; leaves out->alpha
void VN_colorConvert(VN_RGBA colour, int fromModel, VN_RGBA *out, int toModel);
