#pragma once

#include <stdint.h>

enum VN_ViewPart : int32_t;
struct __VN_Grafport;
struct VN_Camera;
struct VN_GrafList;
struct VN_Vector;

// Moves the cameras of views so that objects fill the view.

// Frames the selected nodes, or all nodes, in the view under the pointer. With allViews: in `view`, or in all active
// views if it is null. schematic 1: a schematic is stretched to fill its view in both directions.
void VN_autozoom(VN_GrafList *list = nullptr, __VN_Grafport *view = nullptr, int schematic = 0,
                 int allNodes = 1, int allViews = 1);
void VN_orthoCamSetInterest(__VN_Grafport *view, VN_ViewPart axis); // looks along an axis of the selected model

// Frames a box. If the box is flat, min and max are moved apart. A perspective camera frames the points of the nodes in
// list; an orthographic one needs no list.
void VN_setCamPerspView(VN_Camera *camera, VN_Vector *min, VN_Vector *max, VN_GrafList *list, int allNodes);
void VN_setCamOrthoView(VN_Camera *camera, VN_Vector *min, VN_Vector *max, VN_GrafList *list, int allNodes);
