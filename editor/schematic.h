#pragma once

#include <stdint.h>

struct __VN_GrafNode;
struct __VN_Grafport;
struct VN_Camera;
struct VN_ElemDict;
struct VN_GrafList;
struct VN_Vector;

// The schematic view. core/model/schematic.h computes the layout of its boxes.

// ---- Actions of the user

extern int32_t VN_schematicMode;                                   // clicks open and close nodes
void VN_schemTurnOffOpnCls();                                      // ends that mode
void vn_schemShowButtons();                                        // shows what the mouse buttons do in it
void VN_schematicAction(__VN_Grafport *view, __VN_GrafNode *node); // handles a click in that mode; node may be null
int vn_schemGrafNodeAddDelta(__VN_GrafNode *node, const VN_Vector *delta); // drags a box; 1: it has left the visible area

void VN_schematicSort(__VN_Grafport *view, VN_ElemDict *dict, int selectedOnly); // lays out the boxes and draws them
void VN_schemSetDefaultColors();                                                 // for the current list; draws it again
void VN_dialogSchematicLayout(__VN_Grafport *view, VN_ElemDict *dict);

// ---- Drawing

// Updates the boxes and measures the view. Call this before drawing or picking its nodes
void vn_schemSetWindowData(__VN_Grafport *view);
void vn_schematicDraw(__VN_GrafNode *node, VN_Camera *camera); // with the links that start at the node

// The bounding box of all nodes, or of the selected ones; 0: there are none
int vn_schematicComputeBounding(VN_GrafList *list, VN_Camera *camera, int allNodes, VN_Vector *min,
                                VN_Vector *max);
