#pragma once

#include <stdint.h>

struct VN_Camera;
struct VN_ElemDict;
struct VN_GrafList;
struct VN_Vector;
struct __VN_Elem;
struct __VN_GrafNode;
struct __VN_Grafport;

// The schematic view shows the scene as a graph: a box for each element, lines for their relations, hierarchies as
// trees that can be folded.

extern int32_t VN_schematicMode; // clicks open and close nodes

void VN_schematicSort(__VN_Grafport *view, VN_ElemDict *dict, int selectedOnly); // lays out and redraws

// after structural edits; 0 recomputes all
void VN_schemComputeHierarchiesBBox(VN_ElemDict *dict, int keepElementBoxes);

// places loaded elements; 0 keeps stored positions
void VN_schemProcessAllNewElems(VN_ElemDict *dict, int relayout);
void VN_schematicAdjustNewNode(VN_GrafList *list, __VN_GrafNode *node);            // places a new one
void VN_schematicCheckParentCollapse(__VN_GrafNode *parent, __VN_GrafNode *child); // after parenting
void VN_schematicCheckDeleteExpand(__VN_GrafNode *node, int branch);               // before deleting

enum VN_SchematicOperation : int32_t {
    VN_SCHEMATIC_COLLAPSE = 10,
    VN_SCHEMATIC_EXPAND = 11,
    VN_SCHEMATIC_LINKED = 20, // after a link
    VN_SCHEMATIC_CUT = 22     // after a cut
};

// operation: VN_SchematicOperation; view may be null; 0 refused, also for a null elem
int VN_schematicHierOperation(__VN_Grafport *view, VN_ElemDict *dict, __VN_Elem *elem, int chapter,
                              int operation);

// moves the neighbours aside
void vn_schematicRightReadjustX(__VN_Elem *root, int chapter, float delta, int animate);
void VN_schematicAction(__VN_Grafport *view, __VN_GrafNode *node);         // a click; node may be null
int vn_schemGrafNodeAddDelta(__VN_GrafNode *node, const VN_Vector *delta); // 1 it left the area shown
void VN_schemSetDefaultColor(__VN_GrafNode *node);
void VN_schemSetDefaultColors(); // current list; redraws
void VN_schemTurnOffOpnCls();    // VN_schematicMode off
void VN_dialogSchematicLayout(__VN_Grafport *view, VN_ElemDict *dict);
void vn_schemSetWindowData(__VN_Grafport *view);               // before its nodes are drawn or picked
void vn_schematicDraw(__VN_GrafNode *node, VN_Camera *camera); // with the links that start there

// 0 no node
int vn_schematicComputeBounding(VN_GrafList *list, VN_Camera *camera, int allNodes, VN_Vector *min,
                                VN_Vector *max);
