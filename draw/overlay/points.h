#pragma once

#include <stdint.h>

struct __VN_GrafNode;

extern int32_t VN_mdlDragPoint;       // a point is being dragged
extern __VN_GrafNode *VN_mdlGrafnode; // its node

// Row marks
extern int32_t VN_patchDelPoint;  // 1 while a row is chosen on the patch of VN_mdlGrafnode
extern int32_t VN_patchDirection; // 0 row = index mod vNbPoints, 1 index / vNbPoints
extern int32_t VN_patchRow, VN_patchRow2, VN_patchRow3; // = -1 none
