#pragma once

#include <vector>

struct __VN_GrafNode;
struct __VN_Grafport;
struct VN_GrafList;

// Draws the objects of a scene into the current wire view.

void VN_drawGraflist(__VN_Grafport *view, int drawUnselected, int unused, int drawSelected,
                     int ghostSelected);

// Draws one node. stateNode gives its state: node itself, or an instance that shows a node of its master.
void vn_drawGrafnode(__VN_Grafport *view, __VN_GrafNode *node, __VN_GrafNode *stateNode, int withOverlay);

// ---- Highlights: selected objects are drawn into planes above the others

void VN_graflistHiliteData(VN_GrafList *list, void *data); // highlights the node of data in all views
// Erase the highlights in the current view, or in all active views. Nothing is unselected
void VN_clearSelect();
void VN_myclearSelect();

// Draws several nodes the way VN_foolDisplay (refresh.h) draws one.
void vn_showNodes(int highlight, const std::vector<__VN_GrafNode *> &nodes);

// Draws some nodes of a scene, in the order of its list, with the same result as a drawing of the whole list.
void vn_drawNodes(__VN_Grafport *view, const std::vector<__VN_GrafNode *> &nodes);
