#pragma once

// Playback: the play box with its buttons, steps from frame to frame, and the evaluation of the scene that each step
// needs.

// Who moves the scene itself hears here that a run begins and ends; null nobody. Steps and jumps aren't told
extern void (*vn_playbackTold)(bool begins);

// Shows a frame of what plays in place of the scene, while VN_playBoxMode is 1; null: the scene viewer
extern void (*vn_playedInstead)(int frame);
