#pragma once

#include <stdint.h>

enum VN_ViewPart : int32_t;
struct __VN_Grafport;
struct VN_Camera;
struct VN_GrafList;
struct VN_Vector;

// Cameras of views get what they show into their frame.

// The selected nodes, or all. In the view below the pointer; allViews: in `view`, or with null in every one
void VN_autozoom(VN_GrafList *list, __VN_Grafport *view, int schematic, int allNodes, int allViews);
void VN_orthoCamSetInterest(__VN_Grafport *view, VN_ViewPart axis); // along X, Y or Z of the selected model

// A box, whose flat sides are widened in place. In perspective the nodes' points count; elsewhere list may be null
void VN_setCamPerspView(VN_Camera *camera, VN_Vector *min, VN_Vector *max, VN_GrafList *list, int allNodes);
void VN_setCamOrthoView(VN_Camera *camera, VN_Vector *min, VN_Vector *max, VN_GrafList *list, int allNodes);
