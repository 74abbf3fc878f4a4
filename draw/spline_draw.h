#pragma once

struct __VN_Grafport;
struct VN_Spline;

void VN_splineDraw(VN_Spline *spline);
void VN_splineDrawModif(VN_Spline *spline); // segments at keys with flag 0x20
void VN_splineDrawStart(VN_Spline *spline); // start marker

// 1 = a segment is under the pointer; *hit = the key where it ends + base, nbKey + base where it closes the curve
int VN_splineHit(__VN_Grafport *view, VN_Spline *spline, const float matrix[4][4], int base, int *hit);
