#pragma once

#include "core/model/graflist.h"

struct VN_Camera;

// The camera and its interest as nodes that the views show.

// The node of the camera or of its interest, or null
__VN_GrafNode *vn_cameraNode(VN_Camera *camera, VN_GrafType type);

bool vn_cameraIsShown();                                   // whether the scene's camera is shown
void vn_cameraShow(VN_Camera *camera, VN_ShowState state); // shows or hides both, without a redraw
