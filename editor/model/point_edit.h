#pragma once

struct __VN_GrafNode;
struct VN_Event;

// Commands on single points of the selected models, started by a click in a view

void VN_dragPoint(VN_Event *event, __VN_GrafNode *node, int point); // point -1: the one under the pointer
void vn_insertPoint(VN_Event *event);
void vn_addMesh(); // adds an empty mesh, in which the user draws with these commands
void vn_mdlDeletePoint(VN_Event *event);
void vn_editPointCoordinates(VN_Event *event);
void vn_nurbsEditWeight(VN_Event *event, int tagged); // 1: of all tagged points; 0: of the picked one

// Deletes the manipulator's target, tagged points or selected polygons, if `target` is `expected`; otherwise whole
// models.
void VN_mdlDeleteSelection(int target, int expected);
