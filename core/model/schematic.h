#pragma once

#include <stdint.h>
#include <string>
#include <vector>

struct __VN_Elem;
struct __VN_GrafNode;
struct __VN_Grafport;
struct VN_ElemDict;
struct VN_GrafList;

// The schematic view shows the scene as a graph: a box for each element, lines for their relations, hierarchies as
// trees that can be folded.

void VN_schemComputeHierarchiesBBox(VN_ElemDict *dict); // after structural edits

// What changes of the scene mean for the places of boxes is put off until they are needed: call it before you read them.
void vn_schematicSettle();

// The user clicked at that box: it stays under the pointer when others need more room, or less, until the next one is clicked
void vn_schematicHold(__VN_Grafport *view, const __VN_Elem *elem);
// It is hung elsewhere, and the next click is meant for another one.
void vn_schematicLetGo(const __VN_Elem *elem);
// The user does something there. Outside of that view it isn't about the box.
void vn_schematicPointerAt(int x, int y);
bool vn_schematicHolds(); // there is one

// places loaded elements; 0 keeps stored positions
void VN_schemProcessAllNewElems(VN_ElemDict *dict, int relayout);
void vn_schematicPlaceMade(VN_ElemDict *dict); // while nobody looked; before a save
void VN_schematicAdjustNewNode(VN_GrafList *list, __VN_GrafNode *node); // places a new one

enum VN_SchematicOperation : int32_t {
    VN_SCHEMATIC_COLLAPSE = 10, // what hangs under the element is hidden
    VN_SCHEMATIC_EXPAND = 11,
    VN_SCHEMATIC_LINKED = 20, // after a link
    VN_SCHEMATIC_CUT = 22     // after a cut
};

// The element's tree is laid out again, and those beside it make room. What is cut off goes beside all others, as new ones do;
// where it was, all stay. operation: VN_SchematicOperation. view: where the user asked for it, or null. 0: nothing is
// hidden or shown by it
int VN_schematicHierOperation(__VN_Grafport *view, VN_ElemDict *dict, __VN_Elem *elem, int chapter,
                              int operation);

// Other kinds are shown in the view, and take room: all trees are laid out again.
void vn_schematicShowKinds(VN_ElemDict *dict, int shownKinds);

// Before a tree goes those beside it close up. slides: the user may see it. For an element that hangs in a tree, or null,
// nothing happens
void vn_schematicLeave(__VN_Elem *root, int slides);

// Where all boxes stand, and which branches are folded: the undo history keeps it. Empty while nobody sees them
struct vn_SchematicPlace {
    int32_t chapter, elem;
    void *object; // materials and textures come back as other elements
    float x, y, width, box[4];
    int32_t hidden, flags;
    std::string prefix, name; // of animation files and named selections, which are made anew
};
struct vn_SchematicPlaces {
    std::vector<vn_SchematicPlace> boxes;
    float followedX = 0, followedY = 0; // how far views have gone along with what was held
};
vn_SchematicPlaces vn_schematicPlaces();
void vn_schematicSetPlaces(const vn_SchematicPlaces &places); // the view goes back along with them
void VN_schemSetDefaultColor(__VN_GrafNode *node);
bool vn_hasDefaultColour(const __VN_GrafNode *node); // the one that marks its kind

extern bool vn_schematicInOutlines; // while trees slide aside there is no time for more
