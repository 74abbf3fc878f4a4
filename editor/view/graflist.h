#pragma once

#include <vector>

struct __VN_GrafNode;
struct __VN_Grafport;
struct VN_GrafList;

// the view's list, into the view made current before
void VN_drawGraflist(__VN_Grafport *view, int drawUnselected, int unused, int drawSelected,
                     int ghostSelected);

// Some of a scene's nodes in their order, as a drawing of the whole list shows them
void vn_drawNodes(__VN_Grafport *view, const std::vector<__VN_GrafNode *> &nodes);

// stateNode: node itself, or the instance that shows its master's node
void vn_drawGrafnode(__VN_Grafport *view, __VN_GrafNode *node, __VN_GrafNode *stateNode,
                     int withDrawFunction);
void VN_graflistHiliteData(VN_GrafList *list, void *data); // draws its node into the front buffers
