#pragma once

#include <stdint.h>

// Runs through the frames, until the last one or a click. Started with the right button, loops run back and forth,
// and steps and jumps don't evaluate the scene. Started with the middle button, all runs start at the current frame.
enum VN_Playback : int32_t {
    VN_PLAY_FORWARD,
    VN_PLAY_FORWARD_LOOP,
    VN_PLAY_STEP_FORWARD,
    VN_PLAY_BACK,
    VN_PLAY_BACK_LOOP,
    VN_PLAY_STEP_BACK,
    VN_PLAY_NEXT_KEY,
    VN_PLAY_PREVIOUS_KEY,
    VN_PLAY_NEXT_KEY_ROUND, // after the last key, starts again at the first
    VN_PLAY_PREVIOUS_KEY_ROUND
};
void VN_playbackRun(VN_Playback kind, int rightButton, int middleButton);
// Goes to the next key of the selected objects; next 0: to the previous one. Returns 0 if nothing is selected
int VN_nextKeyDisplay(int next, int wrap, int refresh);

extern int32_t VN_displayKeyF;  // 1 while a run jumps to a key
extern int32_t VN_reversePlayF; // 1 after a backward run, while its last frame is evaluated

// Called when a run begins and when it ends, for code that moves the scene itself; may be null. Not called for steps
// and jumps
extern void (*vn_onPlayback)(bool begins);

// Shows a frame while VN_playBoxMode is 1; null: the scene viewer shows it
extern void (*vn_showFrameInstead)(int frame);
