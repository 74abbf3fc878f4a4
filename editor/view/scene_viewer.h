#pragma once

struct VN_Camera;
struct VN_ElemDict;

// Called before each drawing, so that the caller can update the scene
using VN_ViewerFunc = void (*)(VN_ElemDict *scene, VN_Camera *camera, int frame);

// Shows a scene shaded in a dialog, and returns when the user closes it. The scene needn't be the current one.
// Meanwhile, the playback buttons and the frame slider control the viewer. callback may be null. Returns 0 if the
// viewer can't be opened.
//
// The left mouse button orbits the camera, the middle one pans it, the right one moves it nearer or farther. Held keys
// (editor/ui/keymode.h) choose one move: ORBIT, DOLLY or ZOOM. FRAME shows the whole scene, REFRESH_SCENE evaluates it
// again.
int VN_viewer(VN_ElemDict *scene, VN_ViewerFunc callback);

VN_ElemDict *VN_viewerGetScene();     // the scene shown, or null
void VN_viewerUpdateScene(int frame); // evaluates the scene and redraws it
