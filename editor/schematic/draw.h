#pragma once

#include "core/model/schematic/tree.h"

struct __VN_GrafNode;

// Functions that draw the schematic view of a scene

// A node that is drawn: its element has a position, isn't in a folded branch, and the view shows its kind
struct vn_DrawnNode {
    __VN_Elem *elem; // null: the node isn't drawn
    int chapter;
    vn_SchematicBox size;
};
vn_DrawnNode vn_drawnNodeOf(__VN_GrafNode *node, int shownKinds); // vn_SchematicDisplay
bool vn_schematicIsInView(const vn_DrawnNode &drawn);             // in the view that was drawn last

// Draws the relations that start at a node, in the current colour, with their names if there is room.
void vn_schematicDrawLinks(const vn_DrawnNode &from, int shownKinds);
