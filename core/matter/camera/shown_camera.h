#pragma once

#include "core/model/graflist.h"

struct VN_Camera;

// A camera as the views show it.

__VN_GrafNode *vn_cameraNode(VN_Camera *camera, VN_GrafType type); // the camera's or its interest's, or null
bool vn_cameraIsShown();                                           // that of the scene
void vn_cameraShow(VN_Camera *camera, VN_ShowState state);         // both, without a redraw
