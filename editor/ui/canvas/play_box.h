#pragma once

#include <stdint.h>

// The play box at the lower right of the screen, with buttons to play the animation, and the range of frames.

// switches, 1: on; repeat the range, step by single frames, jump between keys
extern int32_t VN_actLoop, VN_actFrame, VN_actKeyfrm;

void VN_getPlaybox(int *current, int *start, int *end, int *step); // VN_frameCurrent, Start, End and Step
void VN_setPlaybox(int current, int start, int end, int step);
void VN_playBoxDisplay();
void VN_playboxUpdate(); // draws it if the frames or a switch have changed

// Handles a click in the play box. Playing goes on until the next click, not only until the release
void VN_playBox(int device, int x, int y);

// FIRST and LAST are the fields of the range, FRAME switches to single frames, KEYS to jumps between keys
enum VN_PlayBoxButton {
    VN_PLAYBOX_LAST,
    VN_PLAYBOX_FIRST,
    VN_PLAYBOX_LOOP,
    VN_PLAYBOX_FRAME,
    VN_PLAYBOX_BACK,
    VN_PLAYBOX_FORWARD,
    VN_PLAYBOX_KEYS,
    VN_PLAYBOX_BUTTONS
};

// Returns a VN_PlayBoxButton; -1: no button
int VN_playBoxButton(int x, int y);
void VN_playBoxHilight(int button, int on);

// Let the user type a frame number over the one that is shown
void VN_playBoxHandle(int first); // 1: the first frame, 0: the last frame
void VN_handleCurrentFrame();
