#pragma once

#include <stdint.h>
#include <string>
#include <vector>

struct __VN_Elem;
struct __VN_GrafNode;
struct __VN_Grafport;
struct VN_ElemDict;
struct VN_GrafList;

// The schematic view shows the scene as a graph: a box for each element, lines for relations, and hierarchies as trees
// that can be folded.

// Has the next update look at all trees. Call this after the structure of the scene has changed
void VN_schemComputeHierarchiesBBox(VN_ElemDict *dict);

// Changes of the scene move boxes only when their places are needed. Call this function before reading them.
void vn_schematicUpdate();

// To be called when the user clicks a box: the box stays under the pointer while others need more or less room, until
// another box is clicked
void vn_schematicHold(__VN_Grafport *view, const __VN_Elem *elem);
// To be called when an element gets another place in the graph: its box no longer has to stay under the pointer.
void vn_schematicRelease(const __VN_Elem *elem);
// To be called for each action of the user. Outside of the view with the clicked box, the action isn't about that box,
// which then no longer has to stay under the pointer.
void vn_schematicReleaseOutside(int x, int y);
bool vn_schematicHolds(); // whether a clicked box has to stay under the pointer

// Gives loaded elements a place; relayout 0: stored positions stay
void VN_schemProcessAllNewElems(VN_ElemDict *dict, int relayout);
void vn_schematicPlaceMade(VN_ElemDict *dict); // before a save, if the schematic was suspended
void VN_schematicAdjustNewNode(VN_GrafList *list, __VN_GrafNode *node); // gives a new element its place

enum VN_SchematicOperation : int32_t {
    VN_SCHEMATIC_COLLAPSE = 10, // hides all that hangs under the element
    VN_SCHEMATIC_EXPAND = 11,
    VN_SCHEMATIC_LINKED = 20, // after a link
    VN_SCHEMATIC_CUT = 22     // after a cut
};

// Lays out the element's tree again and moves the trees beside it. A tree that is cut off is placed beside all others,
// like a new one, and its former tree stays as it is. operation: VN_SchematicOperation. view: the view in which the
// user asked for it, or null. Returns 0 if nothing was hidden or shown
int VN_schematicHierOperation(__VN_Grafport *view, VN_ElemDict *dict, __VN_Elem *elem, int chapter,
                              int operation);

// Changes which kinds of elements the view shows. All trees are laid out again, since they need other room.
void vn_schematicShowKinds(VN_ElemDict *dict, int shownKinds);

// To be called before a tree is removed: the trees beside it close the gap. slides: moves them slowly if the user can
// see it. Does nothing for null or for an element that hangs in a tree
void vn_schematicCloseGap(__VN_Elem *root, bool slides);

// For the undo history: the positions of all boxes and which branches are folded. Empty while the schematic is
// suspended
struct vn_SchematicBoxState {
    int32_t chapter, elem;
    void *object; // the object itself, since undo gives materials and textures new elements
    float x, y, width, box[4];
    int32_t hidden, flags;
    std::string prefix, name; // of animation files and named selections, which undo makes anew
};
struct vn_SchematicLayout {
    std::vector<vn_SchematicBoxState> boxes;
    float followedX = 0, followedY = 0; // how far views were moved to keep clicked boxes in place
};
vn_SchematicLayout vn_schematicLayout();
void vn_schematicSetLayout(const vn_SchematicLayout &layout); // also moves the views back
void VN_schemSetDefaultColor(__VN_GrafNode *node);
bool vn_hasDefaultColour(const __VN_GrafNode *node); // the colour that marks its kind

extern bool vn_schematicInOutlines; // set while trees slide aside: views draw only outlines, for speed
