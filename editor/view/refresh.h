#pragma once

#include <stdint.h>

struct __VN_GrafNode;
struct __VN_Grafport;
struct VN_GrafList;

// Drawing the views anew, as core/model/view.h tells. What the core asks for, too, stands in core/editor_calls.h.

// ---- Views are marked, and drawn before the program waits for the next event

void vn_refreshChanged(); // all, when something that they show is another since the last time

// All, where objects are selected, moved, edited, made or deleted, and nothing else is seen otherwise: often parts are enough
void vn_refreshObjects(int nodes); // VN_REFRESH_ALL, or 0 for the selection
void vn_refreshDragged(int flags); // in each step. VN_REFRESH_ bits

// Those of one kind
void vn_refreshSelectedFcurves();
void vn_refreshDopeSheets();
void vn_refreshSchematics();

// ---- At once

void VN_redrawEverything(int restoreColourMap); // the whole screen
void VN_rgbRefresh();                           // shaded views
void VN_rgbRefreshOne(__VN_Grafport *view, int swap);
void VN_initShadeViewLowLevel(
    __VN_Grafport *view); // after lights or ambience changed; null: all active views

void VN_sceneFrameRefreshLoop(
    int frame); // of a playback: becomes VN_frameCurrent, and the scene is evaluated there

// The first flag that is 1 moves the current frame; all 0: it stays, and is evaluated in any case
void VN_sceneStepFrame(int next, int previous, int first, int last);

// One view, as its display shows it. Flags: VN_REFRESH_
void vn_refreshWire(__VN_Grafport *view, int flags);  // lines, also over a picture
void vn_refreshDepth(__VN_Grafport *view, int flags); // lines that fade with their distance
void vn_refreshGhost(__VN_Grafport *view, int flags); // with the frames around the present one
void VN_drawDopeSheet(__VN_Grafport *view, int flags);

// Nodes without the rest. planes 0 unselected, 1 to 3 highlights; node null: the selected ones
void VN_foolDisplay(VN_GrafList *list, int bothBuffers, int planes, __VN_GrafNode *node);
void VN_flashSelected(int planes); // for half a second

void vn_clearAll(); // the object planes of the current GL window

// ---- Grid, field guide, rulers and axes, at once

void VN_drawGrid(__VN_Grafport *view, int bothBuffers); // all of them; null: of every active view

// Into the view that is current
void vn_clearDecorations();
void vn_refreshDecorations(__VN_Grafport *view); // on a clean ground
void vn_drawViewRulers(__VN_Grafport *view);
void vn_drawGrid(__VN_Grafport *view);
void vn_drawField(__VN_Grafport *view);
void vn_drawAxis(__VN_Grafport *view);
