#pragma once

struct __VN_Grafport;
struct VN_Memocam;
struct VN_VantWindow;

// The buttons in a view's title bar for its four stored cameras. The left mouse button recalls a camera, the middle one
// stores it, the right one deletes it.

void VN_memoCamInit(VN_VantWindow *slot);
void VN_memoCamDraw(__VN_Grafport *view, int x, int unused, int rightMargin);
int VN_memoCamHandle(__VN_Grafport *view, int button, int x); // 1: a button was hit
// Left button: recalls the memo; middle: stores the camera; right: deletes the memo
void vn_memoCamSet(VN_Memocam *memo, __VN_Grafport *view, int button);
