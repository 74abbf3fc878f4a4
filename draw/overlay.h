#pragma once

#include <stdint.h>

struct __VN_GrafNode;
struct __VN_Grafport;
struct __VN_Model;

// What is drawn over the lines of a model for whoever edits it: control points and the hulls between them, tagged points,
// normals, the centre, where curves and surfaces begin, what a command changed, the lattice. The show flags
// (core/database/settings.h) tell which, those with "Uns" for nodes that aren't selected.
//
// The overlay of a selected node lies in the planes of the selection and in its colours: 1 points, hulls and normals, 2
// tagged points and starts, 3 the point that is dragged, 4 and 6 handles by their constraint, 5 changes and lattices, 6 curves on
// surfaces. Any other node keeps the present colour. Both functions are called in the world's matrix.
//
// markWidth: pixels of marked edges and changes, which lie on other lines; 0 as wide as all else
void vn_drawOverlay(const __VN_GrafNode &node, __VN_Model *model, int markWidth = 0);

// How many pixels lie between points of the model that follow each other: the median of some of them. In the model's matrix.
// Without any that are seen they are far apart
float vn_pixelsApart(const __VN_Model *model);

// The polygons of a mesh that are selected, alone
void vn_drawTaggedPolygons(const __VN_Model *model);

// What ties the model to others, or tells how it behaves: the line to its father, constraints, its centre of mass. Leaves
// any colour
void vn_drawRelations(const __VN_GrafNode &node, __VN_Model *model);
void vn_drawIcon(
    __VN_Model *model); // of a force or a control, which has no other shape; drawn with the relations

// ---- What a command marks while it runs

extern __VN_GrafNode *VN_mdlGrafnode;                   // whose point, or row of a patch, it is
extern int32_t VN_mdlDragPoint;                         // 1: a point is being dragged
extern int32_t VN_patchDelPoint;                        // 1: a row is chosen
extern int32_t VN_patchDirection;                       // 0 row = index mod vNbPoints, 1 index / vNbPoints
extern int32_t VN_patchRow, VN_patchRow2, VN_patchRow3; // = -1 none

// The support of the model's current texture
void vn_textureFunc(__VN_Grafport *view, __VN_GrafNode *node);
