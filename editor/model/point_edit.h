#pragma once

struct __VN_GrafNode;
struct VN_Event;

// Commands on single points of the selected models, by a click in a view

void VN_dragPoint(VN_Event *event, __VN_GrafNode *node, int point); // point -1: the one under the pointer
void vn_insertPoint(VN_Event *event);
void vn_addMesh(); // an empty mesh to draw in, by these clicks
void vn_mdlDeletePoint(VN_Event *event);
void vn_editPointCoordinates(VN_Event *event);
void vn_nurbsEditWeight(VN_Event *event, int tagged); // of all tagged points; 0: of the picked one

// What the manipulator's target is: tagged points or selected polygons, when it is the expected one; else whole models
void VN_mdlDeleteSelection(int target, int expected);
