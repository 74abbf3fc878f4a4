#pragma once

struct VN_Event;
struct __VN_Grafport;

void VN_doAddVrtToMesh(VN_Event **event);  // clicks of the modes 19 to 21
void VN_doAddEdgToMesh(VN_Event **event);  // reads on until another kind of event
int VN_insertMeshPolygon(VN_Event *event); // reads on; 1 = closed with a new vertex: go to mode 37
void VN_addVrtToMesh(__VN_Grafport *view, int x, int y, int middle); // on the edge under the cursor
void VN_rmvVrtFromMesh(__VN_Grafport *view, int x, int y);
void VN_rectSelectPolygonMode(VN_Event *event); // by a rectangle
void VN_tagSelectPolygonMode(VN_Event *event);  // by tagged points
int VN_meshRefFrameCreate(); // null models at the selected polygons; 0 = refused in multiple selection
void VN_orderPerform();      // VN_orderMesh on the selected meshes
void vn_selectPolygonAll();  // Matter's polygon menu, entries 3 to 12 in this order
void vn_unselectPolygonAll();
void vn_togglePolygonAll();
void vn_currentPolygonIndex(); // selects the polygons of the current material
void vn_previousPolygonIndex();
void vn_nextPolygonIndex();
int vn_newPolygonIndex(int openEditor); // 0 = refused or cancelled
void vn_selectPolygonByIndex();
void vn_materialAutomaticColour();
void TARN_t2dAutoAssign();
