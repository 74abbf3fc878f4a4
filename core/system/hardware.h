#pragma once

#include <stdint.h>

// What machine and screen offer. A program with a screen fills these at its start
extern float VN_operSys;                     // release of the operating system
extern int32_t VN_bitPlanes, VN_olbitPlanes; // colour and overlay planes
extern int32_t VN_twoSide, VN_zbuffer, VN_zbufferMax;
// 1: small letters and boxes, below 1280 x 1024; 2: from 1600 x 1200 up, as 0 but for the mouse, which has a long way
extern int32_t VN_screenRes;
extern int32_t VN_xmaxscreen, VN_ymaxscreen; // last column and row, = 1279, 1023
extern int32_t VN_irisf, VN_appf, VN_logof;  // font numbers 1 (12 on the small screen), 12, 2

int64_t VN_getphysmem();   // bytes
int64_t vn_usableMemory(); // of these, as many as limits of the process and its group leave
