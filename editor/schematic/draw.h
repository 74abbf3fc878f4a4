#pragma once

#include "core/model/schematic/tree.h"

struct __VN_GrafNode;

// What the schematic view draws of a scene

// A node that is drawn: its element has a place, no folded branch holds it, and the view shows its kind
struct vn_DrawnNode {
    __VN_Elem *elem; // null: it isn't
    int chapter;
    vn_SchematicBox size;
};
vn_DrawnNode vn_schematicDrawn(__VN_GrafNode *node, int shownKinds); // vn_SchematicDisplay
bool vn_schematicIsInView(const vn_DrawnNode &drawn);                // of the view drawn last

// The relations that begin at a node, in the present colour; their names when there is room
void vn_schematicDrawLinks(const vn_DrawnNode &from, int shownKinds);
