#pragma once

#include <stdint.h>

#include "core/model/view.h"

struct VN_Event;

// Drawing into views, and conversion from their pixels to the world. core/model/view.h lists the views

enum : int32_t { VN_FIRST_POSITION = 1000 }; // __VN_Grafport::position of the first view

// ---- Drawing into a view

// The buffers that VN_windowSet chooses. FRONT_OFF turns the front buffer off and leaves the back buffer as it is.
enum VN_DrawingMode : int32_t { VN_DRAWING_BACK, VN_DRAWING_FRONT_OFF, VN_DRAWING_BOTH };
// Chooses the buffers to draw into; VN_setGrafport makes the view current
void VN_windowSet(int drawingMode, __VN_Grafport *unused = nullptr);
void VN_windowUnset(); // restores the buffers; VN_sysid becomes current

void VN_getWindowViewport(__VN_Grafport *view); // computes view->viewport from frame, title bar and rulers

// ---- Conversion from the screen to the world

// Finds the world point under a pixel, on the plane through *point that is parallel to the picture. Returns 0, or 1 if
// there is none.
int VN_screenToWorld(__VN_Grafport *view, int x, int y, VN_Vector *point, float unused1 = 0, int unused2 = 0);

// Return the world coordinates at the left and right, or bottom and top, edges of an orthographic view in x and y.
void VN_windowLimitsHoriz(__VN_Grafport *view, VN_Vector *limits);
void VN_windowLimitsVert(__VN_Grafport *view, VN_Vector *limits);

// VN_screenRectangleGet lets the user drag a rectangle: x1 <= x2, y1 <= y2. VN_mdlrectzoom zooms the view in
// event->data to such a rectangle.
void VN_screenRectangleGet(__VN_Grafport *view, int *x1, int *x2, int *y1, int *y2);
void VN_mdlrectzoom(VN_Event *event);
