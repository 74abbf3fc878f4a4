#pragma once

struct __VN_Grafport;
struct VN_Memocam;
struct VN_VantWindow;

// The four cameras that a view remembers, as buttons in its title bar. The left mouse button recalls, the middle one stores,
// the right one forgets.

void VN_memoCamInit(VN_VantWindow *slot);
void VN_memoCamDraw(__VN_Grafport *view, int x, int unused, int rightMargin);
int VN_memoCamHandle(__VN_Grafport *view, int button, int x); // 1 a button of theirs was hit
void vn_memoCamSet(VN_Memocam *memo, __VN_Grafport *view, int button);
