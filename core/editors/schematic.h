#pragma once

#include <stdint.h>

#include <string>
#include <vector>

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

void VN_schemComputeHierarchiesBBox(VN_ElemDict *dict); // after structural edits

// What changes of the scene mean for the places of boxes is put off until they are needed: call it before you read them.
void vn_schematicSettle();

// places loaded elements; 0 keeps stored positions
void VN_schemProcessAllNewElems(VN_ElemDict *dict, int relayout);
void VN_schematicAdjustNewNode(VN_GrafList *list, __VN_GrafNode *node); // places a new one

enum VN_SchematicOperation : int32_t {
    VN_SCHEMATIC_COLLAPSE = 10, // what hangs under the element is hidden
    VN_SCHEMATIC_EXPAND = 11,
    VN_SCHEMATIC_LINKED = 20, // after a link
    VN_SCHEMATIC_CUT = 22     // after a cut
};

// The element's tree is laid out again, but after a cut, and those beside it make room. operation: VN_SchematicOperation.
// view: where the user asked for it, or null. 0: nothing is hidden or shown by it
int VN_schematicHierOperation(__VN_Grafport *view, VN_ElemDict *dict, __VN_Elem *elem, int chapter,
                              int operation);

// Before a tree goes those beside it close up. slides: the user may see it. For an element that hangs in a tree, or null,
// nothing happens
void vn_schematicLeave(__VN_Elem *root, int slides);

// Where all boxes stand, and which branches are folded: the undo history keeps it. Empty while nobody sees them
struct vn_SchematicPlace {
    int32_t chapter, elem;
    float x, y, width, box[4];
    int32_t hidden, flags;
    std::string name; // of the animation of a hierarchy, which comes back as another element
};
std::vector<vn_SchematicPlace> vn_schematicPlaces();
void vn_schematicSetPlaces(const std::vector<vn_SchematicPlace> &places);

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
