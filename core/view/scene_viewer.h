#pragma once

struct VN_Camera;
struct VN_ElemDict;

// Called before each drawing, for what the caller keeps in step with the scene
using VN_ViewerFunc = void (*)(VN_ElemDict *scene, VN_Camera *camera, int frame);

// Shows a scene shaded, in a dialog that returns when it is closed. The mouse turns the camera with its left button, moves
// it with the middle one and brings it nearer with the right one. callback may be null. 0 not opened
int VN_viewer(VN_ElemDict *scene, VN_ViewerFunc callback);
