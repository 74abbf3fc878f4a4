#pragma once

#include <stdint.h>

// What machine and screen offer. VN_checkHardware fills these once, before the screen layout and the dialogs
// are read, which scale by them.
extern float VN_operSys;                     // release of the operating system
extern int32_t VN_bitPlanes, VN_olbitPlanes; // colour and overlay planes
extern int32_t VN_twoSide, VN_zbuffer, VN_zbufferMax;
extern int32_t VN_screenRes; // 0 = 1280x1024, 1 = 1024x768, 2 = 1600x1200; indexes the layout tables
extern int32_t VN_xmaxscreen, VN_ymaxscreen; // last column and row
extern int32_t VN_irisf, VN_appf, VN_logof;  // font numbers 1 (12 on the small screen), 12, 2
int VN_checkHardware();                      // always 1

extern void (*VN_sboxfi)(int x1, int y1, int x2, int y2); // filled box, both corners covered
int vn_IsQUORX(); // 1 = the drawing layer runs over another one; 0 without a screen

int64_t VN_getphysmem(); // bytes
void VN_infoIrix();      // system information dialog, returns when closed
