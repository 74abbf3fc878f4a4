#pragma once

#include <stdint.h>

// Properties of machine and screen. Programs with a screen set these when they start
extern float VN_operSys;                     // release of the operating system
extern int32_t VN_bitPlanes, VN_olbitPlanes; // colour and overlay planes
extern int32_t VN_twoSide, VN_zbuffer, VN_zbufferMax;
// The resolution of the screen. SMALL: below 1280 x 1024, with small letters and boxes; LARGE: from 1600 x 1200 up,
// like NORMAL, but the mouse moves faster
enum : int32_t { VN_SCREEN_NORMAL, VN_SCREEN_SMALL, VN_SCREEN_LARGE };
extern int32_t VN_screenRes;
extern int32_t VN_xmaxscreen, VN_ymaxscreen; // the last column and row; = 1279, 1023
extern int32_t VN_irisf, VN_appf, VN_logof;  // numbers of fonts; = 1 (12 on the small screen), 12, 2

int64_t VN_getphysmem();   // bytes
int64_t vn_usableMemory(); // the part of it that the limits of the process and its control group allow
