#pragma once

struct __VN_Grafport;
struct VN_Metaball;
struct VN_MetaSystem;

void VN_metaballDraw(VN_Metaball *ball);
void VN_metaballDrawInfluence(VN_Metaball *ball);
void VN_metaballDrawContour(VN_MetaSystem *system);

// 1 = a triangle of the surface is under the pointer
int VN_metaballHitContour(__VN_Grafport *view, VN_MetaSystem *system, const float matrix[4][4], int *polygon);
