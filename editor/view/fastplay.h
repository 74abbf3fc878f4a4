#pragma once

#include <stdint.h>

struct __VN_Grafport;

// Fast playback: the lines that a view draws for a frame are recorded, and replayed until the scene changes.

void VN_fastPlaySet(int on);          // 0 has no effect while a view has fast playback or ghosts
extern int32_t VN_fastPlayBackActive; // set by VN_fastPlaySet only

void vn_fastPlayDropOutdated(); // frees recorded frames after edits of the scene, or of a view's camera
// Drops one recorded frame or all of them; view null: of all views, also hidden ones. Only needed for changes that are
// neither edits (core/model/edits.h) nor movements of the view's camera
void VN_fastSetDirty(__VN_Grafport *view = nullptr, int frame = -1, int allFrames = 1);
void VN_fastPlayDeleteAll(__VN_Grafport *view); // also frees the lists of frames

int VN_fastGetDirty(__VN_Grafport *view, int frame, int allFrames); // 1: not recorded; view null: the first
bool vn_fastPlayHas(__VN_Grafport *view, int frame);                // true: recorded and up to date
void vn_fastPlayRec(__VN_Grafport *view, int frame);                // records the frame if necessary
void vn_fastPlayDraw(__VN_Grafport *view, int frame);               // clears the view and replays the frame
void VN_fastPlayClearAllView();                                     // clears the views, keeps the recordings
