#pragma once

#include <stdint.h>

// A run through the frames, until its end or a click. The loops run to and fro when they were begun with the right
// button. With the middle one all begin or end at the current frame. Steps and jumps with the right button evaluate nothing
enum VN_Playback : int32_t {
    VN_PLAY_FORWARD,
    VN_PLAY_FORWARD_LOOP,
    VN_PLAY_STEP_FORWARD,
    VN_PLAY_BACK,
    VN_PLAY_BACK_LOOP,
    VN_PLAY_STEP_BACK,
    VN_PLAY_NEXT_KEY,
    VN_PLAY_PREVIOUS_KEY,
    VN_PLAY_NEXT_KEY_ROUND, // behind the last key follows the first
    VN_PLAY_PREVIOUS_KEY_ROUND
};
void VN_playbackRun(VN_Playback kind, int rightButton, int middleButton);
int VN_nextKeyDisplay(int next, int wrap, int refresh); // 0 nothing selected; next 0: the key before

extern int32_t VN_displayKeyF;  // a run jumps to a key
extern int32_t VN_reversePlayF; // a backward run has just ended

// Who moves the scene itself hears here that a run begins and ends; null nobody. Steps and jumps aren't told
extern void (*vn_playbackTold)(bool begins);

// Shows a frame of what plays in place of the scene, while VN_playBoxMode is 1; null: the scene viewer
extern void (*vn_playedInstead)(int frame);
