#pragma once

#include <stdint.h>

#include <functional>

#include "core/model/graflist.h"

struct __VN_Grafport;

struct VN_Camera;

// Finds what is under the pointer. Nodes and their parts are drawn again into the few pixels around it; points are
// found by their distance from it.

// ---- Nodes. In views of the scene, the interests of cameras and spots come last, also after a model around them

// Returns the node under the pointer, and selects nothing. Null: nothing hit
__VN_GrafNode *VN_gLSelect(__VN_Grafport *view);
__VN_GrafNode *VN_gLSelectSelected(__VN_Grafport *view, int onlySelected); // 1: ignores unselected nodes

// For commands that change a part of a selected node: another node is picked only where no selected one is
__VN_GrafNode *vn_pickSelectedFirst(__VN_Grafport *view);

// For commands that need a further node for the selected ones. If several were clicked, those that the command can use
// come first, then those that aren't selected
using vn_NodeTest = std::function<bool(const __VN_GrafNode *)>;
__VN_GrafNode *vn_pickForSelected(
    __VN_Grafport *view, const vn_NodeTest &canUse = [](const __VN_GrafNode *) { return true; });

// The same for commands that need a curve. With orFace, faces count as curves, for commands that also take their
// contours
__VN_GrafNode *vn_pickCurve(__VN_Grafport *view, bool orFace = false);

// Clicks on one spot take turns among the nodes there. This ends the turn: the next click takes the nearest node again.
void vn_pickNearestNext();

// Lets the user drag a rectangle, and selects the nodes in it. A click selects one node, which can also be a model that
// was clicked in its middle.
void VN_autoGlSelect(__VN_Grafport *view, VN_SelectMode mode, VN_SelectOper oper);
void vn_graflistAreaSelect(__VN_Grafport *view, VN_SelectMode mode, VN_SelectOper oper);

extern int32_t VN_pickingMode;   // 1 while nodes are drawn to be picked
extern VN_Camera *vn_drawingcam; // the camera of the view being drawn; it isn't drawn itself

// Restricts drawing to a rectangle of the screen.
void vn_pickWindowProjection(__VN_Grafport *view, int left, int right, int bottom, int top);

// ---- Parts of a node

// Returns 1 if a part of a node's geometry is under the pointer, and stores its number: that of the edge of a mesh,
// else the result of the Hit function of the geometry. Numbers of a face run on from curve to curve.
// VN_graflistHitSelection picks the node itself.
int VN_graflistHitSelection(__VN_Grafport *view, int *number);
int VN_graflistHitSelectionOnGrafNode(__VN_Grafport *view, int *number, __VN_GrafNode *node);

// 1: a polygon of this metaball system is hit
int VN_graflistHitGrafnone(__VN_Grafport *view, __VN_GrafNode *node, int *polygon);
int VN_splineHitSub(__VN_Grafport *view); // contour or patch line of the last selected node; -1: none

// ---- Points. They are hit up to the hit size: a squared distance in pixels, 50 unless a command changes it

void VN_getHitSize(int *size);
void VN_setHitSize(int size);

// Fills view->pickProjection with the points of a node, for VN_hitProj. Returns 0 if the node can't be edited by its
// points. selectedOnly: only tagged points; of f-curves, only keys without handles.
int VN_grafnodeInitProjection(__VN_Grafport *view, __VN_GrafNode *node, int unused, int selectedOnly,
                              int checkFitting);
void VN_initProj(__VN_Grafport *view); // for the last selected node of the list

// Return the number of the point that was hit; -2: the node's centre, -1: none. *distance is the hit size if no point
// was hit, so test the result.
int VN_hitProj(__VN_Grafport *view, int x, int y);
int VN_hitProjDst(__VN_Grafport *view, int x, int y, int *distance);

// Returns the key or the visible slope handle of an f-curve that was hit, numbered as by VN_grafnodeInitProjection; -1:
// none.
int vn_hitCurvePoint(__VN_Grafport *view, __VN_GrafNode *node, int x, int y, int *distance);

// Find the nearest centre or the nearest point of all nodes that pass the filter. *node becomes its node, or null; it
// is unchanged in schematic views. VN_getNearestPointProjection returns the number of the point; -1: none.
enum VN_PointFilter : int {
    VN_POINTS_OF_GIVEN, // only *node
    VN_POINTS_OF_SELECTED,
    VN_POINTS_OF_UNSELECTED,
    VN_POINTS_OF_ALL,
    VN_POINTS_OF_OTHERS, // all but *node
    VN_POINTS_OF_SHOWN_UNSELECTED,
    VN_POINTS_OF_SHOWN
};
void VN_getNearestCenterProjection(__VN_Grafport *view, __VN_GrafNode **node, float matrix[4][4], int x,
                                   int y);
int VN_getNearestPointProjection(__VN_Grafport *view, __VN_GrafNode **node, int filter, int selectedOnly,
                                 int checkFitting, float matrix[4][4], int x, int y);
