#pragma once

struct VN_Camera;
struct VN_ElemDict;

// Called before each drawing, for what the caller keeps in step with the scene
using VN_ViewerFunc = void (*)(VN_ElemDict *scene, VN_Camera *camera, int frame);

// Shows a scene shaded, whether it is the current one or not, in a dialog that returns when it is closed. Playing and the
// frame slider run it meanwhile. callback may be null. 0 not opened
//
// The mouse turns the camera with its left button, moves it with the middle one and brings it nearer with the right one.
// Held keys (editor/ui/keymode.h) are ORBIT, DOLLY and ZOOM for one of these moves, FRAME to see all of the scene, and
// REFRESH_SCENE to evaluate it again
int VN_viewer(VN_ElemDict *scene, VN_ViewerFunc callback);

VN_ElemDict *VN_viewerGetScene();     // that it shows, or null
void VN_viewerUpdateScene(int frame); // evaluates and redraws it
