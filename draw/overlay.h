#pragma once

#include <stdint.h>

struct __VN_GrafNode;
struct __VN_Grafport;
struct __VN_Model;

// Draws the editing overlay over a model's lines: control points and the hulls between them, tagged points, normals,
// the centre, the starts of curves and surfaces, the parts that a command changed, the lattice. The show flags
// (core/database/settings.h) choose among these; flags with "Uns" are for nodes that aren't selected.
//
// The overlay of a selected node is drawn into the planes of the selection, in its colours: VN_select1WM for points,
// hulls and normals, VN_select2WM for tagged points and starts, VN_select3WM for the point that is dragged,
// VN_select4WM and VN_select6WM for handles by their constraint, VN_select5WM for changes and lattices, VN_select6WM
// for curves on surfaces. The overlay of any other node has the present colour. Call vn_drawOverlay and
// vn_drawRelations with the world's matrix.
//
// markWidth: width in pixels of marked edges and changes, which lie on other lines; 0: the present line width
void vn_drawOverlay(const __VN_GrafNode &node, __VN_Model *model, int markWidth = 0);

// The distance in pixels between successive points of the model: the median of a sample. Call with the model's matrix.
// If no sampled point is visible, the result is large
float vn_pixelsApart(const __VN_Model *model);

// Draws only the selected polygons of a mesh
void vn_drawTaggedPolygons(const __VN_Model *model);

// Draws the model's relations and behaviour: the line to its father, constraints, its centre of mass. The present
// colour may change
void vn_drawRelations(const __VN_GrafNode &node, __VN_Model *model);
// Draws a force or a control, which has no other shape; part of vn_drawRelations
void vn_drawIcon(__VN_Model *model);

// ---- Points and rows that a running command marks

extern __VN_GrafNode *VN_mdlGrafnode;                   // the node of the marked point or patch row
extern int32_t VN_mdlDragPoint;                         // 1: a point is being dragged
extern int32_t VN_patchDelPoint;                        // 1: a row is chosen
extern int32_t VN_patchDirection;                       // row: 0 = index mod vNbPoints, 1 = index / vNbPoints
extern int32_t VN_patchRow, VN_patchRow2, VN_patchRow3; // -1: none

// Draws the projection support of the model's current texture
void vn_textureFunc(__VN_Grafport *view, __VN_GrafNode *node);
