#pragma once

struct __VN_GrafNode;

// The editors of materials and textures. Return 1 if something was changed, 0 if cancelled

int vn_materialDialog(); // for the selection

// For a single material or texture, by its node
int VN_smallmaterialEditor(__VN_GrafNode *node);
int VN_smallt2dEditor(__VN_GrafNode *node);
int VN_smallt3dEditor(__VN_GrafNode *node);
