#pragma once

#include <stdint.h>

#include "core/model/graflist.h"

struct __VN_Grafport;

struct VN_Camera;

// What is under the pointer: nodes and their parts are drawn once more into the few pixels round it, points are found by their
// distance from it.

// ---- Nodes

__VN_GrafNode *VN_gLSelect(__VN_Grafport *view); // or null
__VN_GrafNode *VN_gLSelectSelected(__VN_Grafport *view, int onlySelected);
// What lies there beside that one
__VN_GrafNode *vn_pickOther(__VN_Grafport *view, const __VN_GrafNode *passedOver);

// The user drags a rectangle, and what it holds is selected; a click takes one node
void VN_autoGlSelect(__VN_Grafport *view, VN_SelectMode mode, VN_SelectOper oper);
void vn_graflistAreaSelect(__VN_Grafport *view, VN_SelectMode mode, VN_SelectOper oper);

extern int32_t VN_pickingMode;   // nodes are being drawn to be picked
extern VN_Camera *vn_drawingcam; // of the view that is being drawn: it isn't drawn itself

// Only what lies in this rectangle of the screen is drawn from now on
void vn_pickWindowProjection(__VN_Grafport *view, int left, int right, int bottom, int top);

// ---- Parts of a node

// *part of its geometry is under the pointer: an edge of a mesh, else as the Hit function of its kind tells; in faces it counts
// on from curve to curve. 1 hit, else it is unchanged. The first one picks the node itself
int VN_graflistHitSelection(__VN_Grafport *view, int *part);
int VN_graflistHitSelectionOnGrafNode(__VN_Grafport *view, int *part, __VN_GrafNode *node);

int VN_graflistHitGrafnone(__VN_Grafport *view, __VN_GrafNode *node, int *polygon); // of a metaball system
int VN_splineHitSub(__VN_Grafport *view); // contour or patch line of the last selected node, -1 none

// ---- Points. They are hit up to a distance, which is squared, in pixels: 50 unless a command sets another, and then it sets it back

void VN_getHitSize(int *size);
void VN_setHitSize(int size);

// Before: fills view->pickProjection with the points of a node; 0 refused. selectedOnly 1 on f-curves: keys without handles
int VN_grafnodeInitProjection(__VN_Grafport *view, __VN_GrafNode *node, int unused, int selectedOnly,
                              int checkFitting);
void VN_initProj(__VN_Grafport *view); // of the list's last selected node

// The point's number; -2 the node's centre, -1 none. *distance is the hit size then: test the result
int VN_hitProj(__VN_Grafport *view, int x, int y);
int VN_hitProjDst(__VN_Grafport *view, int x, int y, int *distance);

// Of an f-curve's node, as VN_grafnodeInitProjection numbers them: a key, or a slope handle that is drawn. -1 none
int vn_hitCurvePoint(__VN_Grafport *view, __VN_GrafNode *node, int x, int y, int *distance);

// Of several nodes the nearest centre, or the nearest point, whose number is the answer; -1 none. *node is out, null none; in a
// schematic view it stays
enum VN_PointFilter : int {
    VN_POINTS_OF_GIVEN, // of *node
    VN_POINTS_OF_SELECTED,
    VN_POINTS_OF_UNSELECTED,
    VN_POINTS_OF_ALL,
    VN_POINTS_OF_OTHERS, // than *node
    VN_POINTS_OF_SHOWN_UNSELECTED,
    VN_POINTS_OF_SHOWN
};
void VN_getNearestCenterProjection(__VN_Grafport *view, __VN_GrafNode **node, float matrix[4][4], int x,
                                   int y);
int VN_getNearestPointProjection(__VN_Grafport *view, __VN_GrafNode **node, int filter, int selectedOnly,
                                 int checkFitting, float matrix[4][4], int x, int y);
