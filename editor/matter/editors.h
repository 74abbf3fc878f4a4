#pragma once

struct __VN_GrafNode;

int vn_materialDialog(); // of what is selected; 1 changed, 0 cancelled

// One alone, by its node; 1 changed
int VN_smallmaterialEditor(__VN_GrafNode *node);
int VN_smallt2dEditor(__VN_GrafNode *node);
int VN_smallt3dEditor(__VN_GrafNode *node);
