#pragma once

#include <vector>

struct __VN_GrafNode;
struct __VN_Grafport;
struct VN_GrafList;

// Drawing the objects of a scene into a view of lines that was made current.

void VN_drawGraflist(__VN_Grafport *view, int drawUnselected, int unused, int drawSelected,
                     int ghostSelected);

// One of them. stateNode: node itself, or the instance that shows its master's node
void vn_drawGrafnode(__VN_Grafport *view, __VN_GrafNode *node, __VN_GrafNode *stateNode,
                     int withDrawFunction);

// ---- Highlights: selected objects have planes of their own over the others

void VN_graflistHiliteData(VN_GrafList *list, void *data); // in all views, at once: what shows this data
void VN_clearSelect();                                     // in the current view
void VN_myclearSelect();                                   // in all active views

// As VN_foolDisplay (refresh.h) shows one node, for all of these at once
void vn_showNodes(int planes, const std::vector<__VN_GrafNode *> &nodes);

// Some of a scene's nodes in their order, as a drawing of the whole list shows them
void vn_drawNodes(__VN_Grafport *view, const std::vector<__VN_GrafNode *> &nodes);
