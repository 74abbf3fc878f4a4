#pragma once

#include <stdint.h>

// The play box, at the lower right of the screen: the buttons that run through the frames, and the frame numbers.

extern int32_t VN_actLoop, VN_actFrame, VN_actKeyfrm; // which buttons are on: loops, steps, jumps from key to key

void VN_getPlaybox(int *current, int *start, int *end, int *step); // VN_frameCurrent and its kin
void VN_setPlaybox(int current, int start, int end, int step);
void VN_playBoxDisplay();

// A click in it. A run ends with the next click, not with the release
void VN_playBox(int device, int x, int y);

// 0 last, 1 first frame, 2 loop, 3 frames, 4 back, 5 forward, 6 keys, -1 none
int VN_playBoxButton(int x, int y);
void VN_playBoxHilight(int button, int on);

// The user types a frame number in place of the one that stands in the box
void VN_playBoxHandle(int first); // 1 the first frame, 0 the last
void VN_handleCurrentFrame();
