#pragma once

struct __VN_GrafNode;

// The editors of materials and textures. 1 changed, 0 cancelled

int vn_materialDialog(); // of what is selected

// One alone, by its node
int VN_smallmaterialEditor(__VN_GrafNode *node);
int VN_smallt2dEditor(__VN_GrafNode *node);
int VN_smallt3dEditor(__VN_GrafNode *node);
