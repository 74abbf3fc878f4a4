#pragma once

#include <stdint.h>

struct __VN_Grafport;

// Fast playback: what a view has drawn of a frame is kept, and played again as long as the scene is as it was.

void VN_fastPlaySet(int on);          // 0 only when no view has fast playback or ghosts
extern int32_t VN_fastPlayBackActive; // only VN_fastPlaySet writes

int VN_fastGetDirty(__VN_Grafport *view, int frame, int allFrames); // 1 must be recorded; view null: any
int vn_fastPlayHas(__VN_Grafport *view, int frame);                 // 1 this view has it, up to date
void vn_fastPlayRec(__VN_Grafport *view, int frame);                // records
void vn_fastPlayDraw(__VN_Grafport *view, int frame);               // clears the view and replays
void VN_fastPlayClearAllView(); // clears what the views show, not what is kept
