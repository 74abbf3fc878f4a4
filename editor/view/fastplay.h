#pragma once

#include <stdint.h>

struct __VN_Grafport;

// Fast playback: the lines that a view draws for a frame are recorded, and replayed until the scene changes.

void VN_fastPlaySet(int on);          // 0 has no effect while a view has fast playback or ghosts
extern int32_t VN_fastPlayBackActive; // set by VN_fastPlaySet only

int VN_fastGetDirty(__VN_Grafport *view, int frame, int allFrames); // 1: not recorded; view null: the first
int vn_fastPlayHas(__VN_Grafport *view, int frame);                 // 1: recorded and up to date
void vn_fastPlayRec(__VN_Grafport *view, int frame);                // records the frame if necessary
void vn_fastPlayDraw(__VN_Grafport *view, int frame);               // clears the view and replays the frame
void VN_fastPlayClearAllView();                                     // clears the views, keeps the recordings
