#pragma once

#include <stdint.h>

// What machine and screen offer. VN_checkHardware fills these once, before the screen layout and the dialogs
// are read, which scale by them.
extern float VN_operSys;                     // release of the operating system
extern int32_t VN_bitPlanes, VN_olbitPlanes; // colour and overlay planes
extern int32_t VN_twoSide, VN_zbuffer, VN_zbufferMax;
// 1: small letters and boxes, below 1280 x 1024; 2: from 1600 x 1200 up, as 0 but for the mouse, which has a long way
extern int32_t VN_screenRes;
extern int32_t VN_xmaxscreen, VN_ymaxscreen; // last column and row, = 1279, 1023

// By how much the screen is larger than the least that its letters and boxes need. What lies at the right and the upper
// edge of a page moves by that
struct vn_ScreenGrowth {
    int32_t x, y;
};
vn_ScreenGrowth vn_screenGrowth();
void vn_screenResized();                    // takes its size; letters and boxes stay
extern int32_t VN_irisf, VN_appf, VN_logof; // font numbers 1 (12 on the small screen), 12, 2
int VN_checkHardware();                     // always 1

extern void (*VN_sboxfi)(int x1, int y1, int x2, int y2); // filled box, both corners covered
int vn_IsQUORX(); // 1 = the drawing layer runs over another one; 0 without a screen

int64_t VN_getphysmem(); // bytes
