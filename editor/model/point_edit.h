#pragma once

struct __VN_GrafNode;
struct VN_Event;

void VN_dragPoint(VN_Event *event, __VN_GrafNode *node, int point); // point -1: picks it itself; no axis
void vn_insertPoint(VN_Event *event); // a click in a view, as all down to vn_doSkin
void vn_mdlDeletePoint(VN_Event *event);
void vn_nurbsEditWeight(VN_Event *event, int tagged); // 0 the picked point
void vn_editPointCoordinates(VN_Event *event);
void vn_addMesh();              // empty mesh to draw in

// unequal: deletes the models; equal: 1 tagged points, else selected polygons
void VN_mdlDeleteSelection(int target, int expected);
