#pragma once

#include <stdint.h>

#include "core/dialog/on_screen.h" // VN_refreshSystem

struct __VN_GrafNode;
struct __VN_Grafport;
struct VN_GrafList;

// Redraws the views, see core/model/view.h. Only refresh/system.cpp does: whenever the program waits for the user, it
// finds what has changed by hashes over everything that views show (refresh/shown_state.cpp). If you draw something
// new, add it there.
//
// - Only the changed parts of the views are drawn (refresh/part.cpp). In a large mesh, only the surroundings of moved
//   points are updated, if the code that moves them reports them through core/geometry/mesh_changes.h.
// - Each view is drawn according to its kind and display type (refresh/view.cpp), its nodes one by one (draw_list.cpp,
//   node_draw.cpp). Shaded views have a window of their own (refresh/shaded.cpp, draw/scene_draw.h). Marks for editing
//   are drawn over the model (draw/overlay.h).
// - Lines in the main window are drawn in colour planes (core/model/graflist/colour.h), so that a new selection can be
//   drawn without redrawing the rest.
// - To find the object below the pointer, the program draws the scene again into the few pixels around it
//   (pick_node.cpp, pick_part.cpp).

// ---- Deferred: views are marked, and drawn before the program waits for the next event

// All views, if anything has changed that shown_state.cpp compares: the scene, its curves, schematics, cameras, and what
// the Show menu chooses. Also what the panel shows. The program calls this whenever it waits for the user, also in
// dialogs, so commands report no such change. They mark views only
// - after drawing over them: vn_refreshSelected, vn_refreshContents;
// - while the user holds a button, or frames play: vn_refreshForStep, or VN_refreshSystem for a single view;
// - after changes that aren't compared: of tagged keys in dope sheets, of files of pictures, and of how a single view
//   displays the scene.
// To show a change before the command goes on, call this function and vn_refreshNow.
void vn_refreshChanged();

void vn_refreshSelected(); // selected nodes
void vn_refreshViews();    // everything, also grid and axes

void vn_refreshContents(); // what the views show, without grid and axes: after drawing over it

// For each step of a drag or a playback, since the program doesn't wait for the user then. flags: VN_REFRESH_ bits
void vn_refreshForStep(int flags);

// The views of one kind
void vn_refreshFcurves();
void vn_refreshSelectedFcurves();
void vn_refreshDopeSheets();

// After the scene was evaluated for its frame, while the user holds a button or it plays. nodes: VN_REFRESH_ALL, or 0
// for the selection
void vn_showEvaluated(int nodes);

// ---- At once

// Draws all marked views now: called while frames play, and before something is drawn over a view. False: nothing was
// marked
bool vn_refreshNow();

void VN_redrawEverything(int restoreColourMap); // the whole screen
void VN_rgbRefresh();                           // all shaded views
void VN_rgbRefreshOne(__VN_Grafport *view, int swap);
int VN_stopFunction(); // VN_GraphicProps::stopFct of the views: not 0 while the interrupt keys are held
// Defines lights and materials again, after lights or ambience changed; null: in all active views
void VN_initShadeViewLowLevel(__VN_Grafport *view);

void VN_sceneRefreshSelection(); // evaluates the scene and draws the selection

// One step of a playback: makes this the current frame, evaluates the scene, and draws the views
void VN_sceneFrameRefreshLoop(int frame);

// Moves the current frame by the first argument that is 1, and evaluates the scene. If all are 0, the frame stays, and
// the scene is evaluated in any case.
void VN_sceneStepFrame(int next, int previous, int first, int last);

// Draw one view of that display type. flags: VN_REFRESH_ bits
void vn_refreshWire(__VN_Grafport *view, int flags);  // lines, also over a picture
void vn_refreshDepth(__VN_Grafport *view, int flags); // lines that fade with their distance
void vn_refreshGhost(__VN_Grafport *view, int flags); // with the frames around the current one
void VN_drawDopeSheet(__VN_Grafport *view, int flags);

// Draws nodes without the rest of the view. highlight: 0 for the look of unselected nodes, or 1 to 3. node null: all
// selected nodes
void VN_foolDisplay(VN_GrafList *list, int bothBuffers, int highlight, __VN_GrafNode *node);
void VN_flashSelected(int highlight); // highlights the selected nodes for half a second

void vn_clearAll(); // clears the object planes of the current GL window

// ---- Grid, field guide, rulers and axes, at once

// Also draws field guide, rulers and axes; null: in every active view
void VN_drawGrid(__VN_Grafport *view, int bothBuffers);

// Draw into the current view.
void vn_clearDecorations();
void vn_refreshDecorations(__VN_Grafport *view); // clears them first
void vn_drawViewRulers(__VN_Grafport *view);
void vn_drawGrid(__VN_Grafport *view);
void vn_drawField(__VN_Grafport *view);
void vn_drawAxis(__VN_Grafport *view);
