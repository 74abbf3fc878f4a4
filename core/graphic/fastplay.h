#pragma once

#include <stdint.h>

#include "core/system/vector.h"

struct VN_FastPlay;
struct __VN_Grafport;
struct vn_PlayCamera;
struct vn_fastPlayFrame;

struct vn_fastPlayFrame {
    int32_t dirty; // = 1
    int32_t nbCoords;
    int16_t *points;  // owned, x, y pairs for v2s
    int32_t lastLine; // lines less one
    int16_t *lines;   // owned, segments of each line
};

// What of a view's camera decides how its lines lie
struct vn_PlayCamera {
    VN_Vector position, interest;
    float roll, fov, near, far, zoom, pan[2];
};

// in a view
struct VN_FastPlay {
    int32_t on; // the option
    int32_t count, first, last;
    vn_fastPlayFrame *frames; // owned, null until the first recording
    uint32_t changes;         // private: of the scene, when it was looked at last
    vn_PlayCamera camera;     // likewise
};
extern int32_t VN_fastPlayBackActive; // only VN_fastPlaySet writes

void VN_fastPlaySet(int on); // 0 only when no view has fast playback or ghosts
int VN_fastGetDirty(__VN_Grafport *view, int frame, int allFrames); // 1 must be recorded; view null: any

// (null, -1, 1) after any change of the animation. A view whose camera was moved notices that by itself
void VN_fastSetDirty(__VN_Grafport *view, int frame, int allFrames);

// An object isn't shown as it was, at any frame. By whoever marks models, displays or a step of undo; from any thread
void vn_fastPlaySceneChanged();
int vn_fastPlayHas(__VN_Grafport *view, int frame);   // 1 this view has it, up to date
void vn_fastPlayRec(__VN_Grafport *view, int frame);  // records
void vn_fastPlayDraw(__VN_Grafport *view, int frame); // clears the view and replays
void VN_fastPlayDeleteAll(__VN_Grafport *view);       // frees the cache; null: of all views, hidden ones too
void VN_fastPlayClearAllView();                       // clears what the views show, not their caches
