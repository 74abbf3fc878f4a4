#pragma once

#include <stdint.h>

#include "core/model/view.h"

struct VN_Event;
struct VN_GrafList;

// Views on the screen: which there are, what they show, and where a pixel of theirs lies in the world.

bool vn_isShaded(const __VN_Grafport *view);             // shows surfaces
VN_GrafList *vn_viewGrafList(const __VN_Grafport *view); // what it shows, or null
int VN_getNbWindows();                                   // how many have a window of their own
int VN_windowIsActive(int displayType);                  // 1: a view has it, seen or not
int VN_isShadeViewVisible();

// ---- Drawing into a view

// VN_windowSet: the back buffer; the front one off, the back one as it is; both
enum VN_DrawingMode : int32_t { VN_DRAWING_BACK, VN_DRAWING_FRONT_OFF, VN_DRAWING_BOTH };
void VN_windowSet(int drawingMode, __VN_Grafport *unused); // the view is made current by VN_setGrafport
void VN_windowUnset();                                     // and VN_sysid becomes current

void VN_getWindowViewport(__VN_Grafport *view); // makes view->viewport from frame, title and rulers

// ---- From the screen to the world

// 0 done, 1 failed; point in: any on the wanted plane
int VN_screenToWorld(__VN_Grafport *view, int x, int y, VN_Vector *point, float unused1, int unused2);

// The world at the edges of an orthographic view: left and right, or bottom and top, in x and y
void VN_windowLimitsHoriz(__VN_Grafport *view, VN_Vector *limits);
void VN_windowLimitsVert(__VN_Grafport *view, VN_Vector *limits);

// The user drags a rectangle: x1 <= x2, y1 <= y2. The second one zooms the view in event->data to it
void VN_screenRectangleGet(__VN_Grafport *view, int *x1, int *x2, int *y1, int *y2);
void VN_mdlrectzoom(VN_Event *event);
