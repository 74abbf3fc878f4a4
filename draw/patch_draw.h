#pragma once

struct __VN_Grafport;
struct VN_Patch;

// ---- Display

void VN_patchDraw(VN_Patch *patch);
void VN_patchDrawModif(VN_Patch *patch); // changed samples
void VN_patchDrawControlMesh(VN_Patch *patch);
void VN_patchDrawNormal(VN_Patch *patch); // one a segment
void VN_patchHit(VN_Patch *patch);        // lines with GL names, U lines first

// 1 = hit; *hit = SAMPLE of a line, no control point
int VN_patchHitAll(__VN_Grafport *view, VN_Patch *patch, const float matrix[4][4], int *hit);
