#pragma once

#include <stdint.h>
#include <vector>

struct __VN_GrafNode;
struct __VN_Grafport;
struct __VN_Model;
struct VN_Event;
struct VN_GrafList;
struct VN_Mesh;
struct VN_Vector;

// Commands on the meshes of a scene: what is done to a model's mesh is done in all its definitions, can be undone,
// and its clusters follow. The functions that take no event and no view are what the others do once they know what
// was picked.

// ---- Vertices, edges and polygons. 0: refused, the user was told why

// At that place, in the space of the deformed mesh; place null: in the middle
int vn_modelSplitEdge(__VN_GrafNode *node, int edge, const VN_Vector *place);
int vn_modelRemoveVertex(__VN_GrafNode *node, int vertex);
int vn_modelAddEdge(__VN_GrafNode *node, int a, int b);
int vn_modelRemoveEdge(__VN_GrafNode *node, int edge);

// lone: one more vertex closes it, at that place
int vn_modelAddPolygon(__VN_GrafNode *node, std::vector<int> vertices, const VN_Vector *lone);

void VN_doAddVrtToMesh(VN_Event **event);  // clicks of the modes 19 to 21
void VN_doAddEdgToMesh(VN_Event **event);  // reads on until another kind of event
int VN_insertMeshPolygon(VN_Event *event); // reads on; 1 = closed with a new vertex: go to mode 37
void VN_addVrtToMesh(__VN_Grafport *view, int x, int y, int middle); // on the edge under the cursor
void VN_rmvVrtFromMesh(__VN_Grafport *view, int x, int y);
void VN_orderPerform(); // vn_orderedMesh of the selected meshes

// vn_orderMeshWithLook; null: it is in order. Which normals were its own isn't known any more, and the user is told
VN_Mesh *vn_orderedMesh(VN_Mesh *mesh);

// ---- Selected polygons

void VN_rectSelectPolygonMode(VN_Event *event); // by a rectangle
void VN_tagSelectPolygonMode(VN_Event *event);  // by tagged points

// Those whose vertices all have one of the flags: the left button selects, the middle one deselects, the right one
// toggles. False: there are none
bool vn_selectPolygonsByVertices(__VN_Model *model, int button, int flags);

int VN_meshRefFrameCreate(); // null models at the selected polygons; 0 = refused in multiple selection
void vn_makeReferenceFrames(VN_GrafList *list, const __VN_Model *model, VN_Mesh *mesh);

void vn_selectPolygonAll(); // Matter's polygon menu, entries 3 to 12 in this order
void vn_unselectPolygonAll();
void vn_togglePolygonAll();
void vn_currentPolygonIndex(); // selects the polygons of the current material
void vn_previousPolygonIndex();
void vn_nextPolygonIndex();
int vn_newPolygonIndex(int openEditor); // 0 = refused or cancelled
void vn_selectPolygonByIndex();
void vn_materialAutomaticColour();

// What it does to a model: neighbours get different materials, new ones in place of those that it had
void vn_colourModel(__VN_Model *model);

// Gives neighbours different material indexes, as far as there are colours; the highest one
enum { VN_POLYGON_COLOURS = 6 };
int vn_meshColourPolygons(VN_Mesh *mesh);

// Lays texture coordinates over the selected polygons, a rectangle of quadrilaterals: u from row to row, v along
// them. 0: they are none
struct vn_RowTexture {
    int32_t swap, flipU, flipV;
};
int vn_layTextureOnRows(__VN_Model *model, const vn_RowTexture &how, int checkOnly);
void TARN_t2dAutoAssign(); // asks how

int VN_dialogMeshCleanup(VN_Mesh *mesh); // 1 = accepted and done
