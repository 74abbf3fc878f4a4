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

// Commands on the meshes of a scene. They change a mesh in all definitions of its model, can be undone, and keep
// clusters on their vertices. The functions without an event or a view do the work, after the others have found what
// the user picked.

// ---- Vertices, edges and polygons. Return false if refused, and tell the user why

// position: on the edge, in the space of the deformed mesh; null: its middle
bool vn_modelSplitEdge(__VN_GrafNode *node, int edge, const VN_Vector *position);
bool vn_modelRemoveVertex(__VN_GrafNode *node, int vertex);
bool vn_modelAddEdge(__VN_GrafNode *node, int a, int b);
bool vn_modelRemoveEdge(__VN_GrafNode *node, int edge);

// lone: the place of a new vertex that completes the polygon; null: none
bool vn_modelAddPolygon(__VN_GrafNode *node, std::vector<int> vertices, const VN_Vector *lone);

void VN_doAddVrtToMesh(VN_Event **event); // clicks in the mode that edits vertices
void VN_doAddEdgToMesh(VN_Event **event); // handles clicks until another kind of event comes
// Handles further clicks, too. Returns 1 if the caller must go on to draw the mesh
int VN_insertMeshPolygon(VN_Event *event);
void VN_addVrtToMesh(__VN_Grafport *view, int x, int y, int middle); // on the edge under the pointer
void VN_rmvVrtFromMesh(__VN_Grafport *view, int x, int y);
void VN_orderPerform(); // orders the selected meshes by vn_orderedMesh()

// Returns vn_orderMeshWithLook(), or null if the mesh is in order already. Normals of its own are lost, which the user
// is told
VN_Mesh *vn_orderedMesh(VN_Mesh *mesh);

// ---- Selected polygons

void VN_rectSelectPolygonMode(VN_Event *event); // by a rectangle
void VN_tagSelectPolygonMode(VN_Event *event);  // by tagged points

// Changes the selection of polygons whose vertices all have one of the flags: the left button selects, the middle one
// deselects, the right one toggles. Returns false if there are no such polygons
bool vn_selectPolygonsByVertices(__VN_Model *model, int button, int flags);

int VN_meshRefFrameCreate(); // makes null models at the selected polygons; 0: refused in multiple selection
void vn_makeReferenceFrames(VN_GrafList *list, const __VN_Model *model, VN_Mesh *mesh);

void vn_selectPolygonAll(); // the commands of Matter's polygon menu
void vn_unselectPolygonAll();
void vn_togglePolygonAll();
void vn_currentPolygonIndex();          // selects the polygons of the current material
void vn_previousPolygonIndex();         // makes the previous material current, and selects its polygons
void vn_nextPolygonIndex();             // the same with the next one
int vn_newPolygonIndex(int openEditor); // gives the selected polygons a new MATERIAL; 0: refused or cancelled
void vn_selectPolygonByIndex();         // GIVES the selected polygons the current material
void vn_materialAutomaticColour();      // gives selected meshes NEW materials, by vn_colourModel

// Gives the model new materials, so that neighbouring polygons look different
void vn_colourModel(__VN_Model *model);

// Gives neighbouring polygons different material indexes, as far as the colours suffice. Returns the highest index
enum { VN_POLYGON_COLOURS = 6 };
int vn_meshColourPolygons(VN_Mesh *mesh);

// Lays texture coordinates over the selected polygons, which must be a rectangle of quadrilaterals: u from row to row,
// v along the rows. Returns 0 if they aren't
struct vn_RowTexture {
    int32_t swap, flipU, flipV;
};
bool vn_layTextureOnRows(__VN_Model *model, const vn_RowTexture &options, bool checkOnly);
void TARN_t2dAutoAssign(); // asks for the options

int VN_dialogMeshCleanup(VN_Mesh *mesh); // 1: accepted and done
