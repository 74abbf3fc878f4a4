#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

struct VN_Camera;
struct VN_GrafList;
struct __VN_Grafport;

using VN_SoftStartFunc = int (*)();                // 0 = could not start
using VN_SoftPenFunc = void (*)(float x, float y); // vn_linMove, vn_linDraw fit
using VN_SoftFunc = void (*)();

// each may be null; identity matrix; start's answer, 1 without one
int vn_softginit(VN_SoftStartFunc start, VN_SoftFunc clear, VN_SoftPenFunc move, VN_SoftPenFunc draw,
                 VN_SoftFunc exit);
void vn_softgexit();                                                     // calls exit
void vn_softfviewport(float left, float right, float bottom, float top); // output rectangle
void vn_softsetcam(__VN_Grafport *view, VN_Camera *camera); // projection and viewing; view may be null

// radians, unlike VN_matrixGlLookat
void vn_softlookat(float ex, float ey, float ez, float rx, float ry, float rz, float twist);
void VN_softpushmatrix();
void VN_softpopmatrix();
void VN_softmultmatrix(const float matrix[4][4]); // current = matrix x current
void vn_softgetmatrix(float matrix[4][4]);
void VN_softmove(float x, float y, float z);
void VN_softdraw(float x, float y, float z); // clipped segment
void vn_softrefresh(VN_GrafList *list);      // every shown node as wire
