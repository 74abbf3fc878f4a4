#pragma once

#include <stdint.h>

struct __VN_GrafNode;
struct __VN_Grafport;
struct VN_GrafList;

// How a view of each display type is drawn anew. Flags: VN_REFRESH_

void vn_refreshWire(__VN_Grafport *view, int flags);  // lines, also over a picture
void vn_refreshDepth(__VN_Grafport *view, int flags); // lines that fade with their distance
void vn_refreshGhost(__VN_Grafport *view, int flags); // with the frames around the present one

// Grid, field guide, rulers and axes, on a clean ground. The view is current
void vn_clearDecorations();
void vn_refreshDecorations(__VN_Grafport *view);
void vn_drawViewRulers(__VN_Grafport *view);

void vn_refreshChanged(); // marks all when something that they show is another since the last time
void refAllWind(__VN_Grafport *view, int ghostSelected); // all nodes of one view
void VN_refreshAllUnderDialog(int unused);
void VN_refreshSelectedUnderDialog(int unused, int ghostSelected);
void VN_refreshSelectedFcurve(int unused);
void VN_refreshDopeSheet(int unused);
void VN_refreshSchematics(int unused);
void VN_drawDopeSheet(__VN_Grafport *view, int flags);
void VN_rgbRefresh(); // shaded views
void VN_rgbRefreshOne(__VN_Grafport *view, int swap);
void VN_initShadeViewLowLevel(
    __VN_Grafport *view);                       // after lights or ambience changed; null: all active views
void VN_redrawEverything(int restoreColourMap); // the whole screen

// Nodes drawn straight into the views, without the rest. planes 0 unselected, 1 to 3 highlights; node null: the
// selected ones
void VN_foolDisplay(VN_GrafList *list, int bothBuffers, int planes, __VN_GrafNode *node);
void VN_flashSelected(int planes); // for half a second
void VN_backGrafnode(int unused, int unused2, __VN_GrafNode *node); // unselects it, and so it is drawn

// Grid, field guide, rulers and axes anew; null: of every active view
void VN_drawGrid(__VN_Grafport *view, int bothBuffers);

// One of them into the view that is current
void vn_drawGrid(__VN_Grafport *view);
void vn_drawField(__VN_Grafport *view);
void vn_drawAxis(__VN_Grafport *view);
