#pragma once

#include <stdint.h>

struct __VN_GrafNode;
struct __VN_Grafport;
struct VN_Camera;
struct VN_ElemDict;
struct VN_GrafList;
struct VN_Vector;

// The schematic view on the screen. How its boxes are laid out stands in core/model/schematic.h.

// ---- By the user

extern int32_t VN_schematicMode;                                   // clicks open and close nodes
void VN_schemTurnOffOpnCls();                                      // no more
void VN_schematicAction(__VN_Grafport *view, __VN_GrafNode *node); // such a click; node may be null
int vn_schemGrafNodeAddDelta(__VN_GrafNode *node, const VN_Vector *delta); // drags a box; 1 it left the area shown

void VN_schematicSort(__VN_Grafport *view, VN_ElemDict *dict, int selectedOnly); // lays out and redraws
void VN_schemSetDefaultColors();                                                 // of the current list; redraws
void VN_dialogSchematicLayout(__VN_Grafport *view, VN_ElemDict *dict);

// ---- Drawing

void vn_schemSetWindowData(__VN_Grafport *view);               // before its nodes are drawn or picked
void vn_schematicDraw(__VN_GrafNode *node, VN_Camera *camera); // with the links that start there

// The box round all nodes, or the selected ones; 0 no node
int vn_schematicComputeBounding(VN_GrafList *list, VN_Camera *camera, int allNodes, VN_Vector *min,
                                VN_Vector *max);
