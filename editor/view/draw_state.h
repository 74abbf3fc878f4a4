#pragma once

#include <stdint.h>

struct VN_Camera;

extern VN_Camera *vn_drawingcam; // compared to tell whether a redraw is due
extern int32_t VN_pickingMode;   // write
void VN_clearSelect();   // its selection planes
void VN_myclearSelect(); // selection planes of all active wire views
