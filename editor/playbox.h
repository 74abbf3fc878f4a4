#pragma once

#include <stdint.h>

// Playback: the play box with its buttons, steps from frame to frame, and the evaluation of the scene that each step
// needs.

extern int32_t VN_actLoop, VN_actFrame, VN_actKeyfrm;

extern int32_t VN_displayKeyF;            // a run jumps to a key
extern int32_t VN_reversePlayF;           // a backward run has just ended
void VN_sceneFrameRefreshLoop(int frame); // one playback frame; also writes VN_frameCurrent

// in this order the first flag that is 1; all 0: the current frame again, evaluated in any case
void VN_sceneStepFrame(int next, int previous, int first, int last);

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

int VN_nextKeyDisplay(int next, int wrap, int refresh);            // 0 nothing selected; next 0: previous key
void VN_getPlaybox(int *current, int *start, int *end, int *step); // VN_frameCurrent and its kin
void VN_setPlaybox(int current, int start, int end, int step);
void VN_playBoxDisplay();

// a click in it; a run ends with the next click, not with the release
void VN_playBox(int device, int value, int x, int y);

// 0 last, 1 first frame, 2 loop, 3 frames, 4 back, 5 forward, 6 keys, -1 none
int VN_playBoxButton(int x, int y);
void VN_playBoxHilight(int button, int on);

// The user edits a frame number in the box. They read the press again, which the caller has put back into the GL queue.
void VN_playBoxHandle(int first); // 1 the first frame, 0 the last
void VN_handleCurrentFrame();

// Who moves the scene itself hears here that a run begins and ends; null nobody. Steps and jumps aren't told
extern void (*vn_playbackTold)(bool begins);

// Shows a frame of what plays in place of the scene, while VN_playBoxMode is 1; null: the scene viewer
extern void (*vn_playedInstead)(int frame);
