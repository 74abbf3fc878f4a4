#pragma once

#include <stdint.h>

// The play box at the lower right of the screen, with buttons to play the animation, and the range of frames.

extern int32_t VN_actLoop, VN_actFrame, VN_actKeyfrm; // 1: on; loops, single frames, jumps between keys

void VN_getPlaybox(int *current, int *start, int *end, int *step); // VN_frameCurrent, Start, End and Step
void VN_setPlaybox(int current, int start, int end, int step);
void VN_playBoxDisplay();
void VN_playboxUpdate(); // draws it if the frames or a switch have changed

// Handles a click in the play box. Playing goes on until the next click, not only until the release
void VN_playBox(int device, int x, int y);

// Returns 0 last frame, 1 first frame, 2 loop, 3 single frames, 4 back, 5 forward, 6 keys; -1: no button
int VN_playBoxButton(int x, int y);
void VN_playBoxHilight(int button, int on);

// Let the user type a frame number over the one that is shown
void VN_playBoxHandle(int first); // 1: the first frame, 0: the last frame
void VN_handleCurrentFrame();
