#pragma once

#include "core/model/graflist.h"

struct __VN_GrafNode;
struct __VN_Grafport;

// Tolerance (VN_setHitSize): a squared distance in pixels, 50 at rest; callers set it back.

__VN_GrafNode *VN_gLSelect(__VN_Grafport *view); // node under the pointer, or null
__VN_GrafNode *VN_gLSelectSelected(__VN_Grafport *view, int onlySelected);

// the user drags a rectangle; oper 0 TOGGLE, not "pick"
void VN_autoGlSelect(__VN_Grafport *view, VN_SelectMode mode, VN_SelectOper oper);

// The first one lets the user drag a rectangle and selects what it holds. The second one narrows the view's
// projection to a rectangle of the screen, so that only what lies in there is drawn
void vn_graflistAreaSelect(__VN_Grafport *view, VN_SelectMode mode, VN_SelectOper oper);
void vn_pickWindowProjection(__VN_Grafport *view, int left, int right, int bottom, int top);

// picks the node itself; 1 hit, else part is unchanged
int VN_graflistHitSelection(__VN_Grafport *view, int *part);

// 1 = *part of its geometry is under the pointer: an edge of a mesh, else as the Hit function of its kind tells; in
// faces it counts on from curve to curve
int VN_graflistHitSelectionOnGrafNode(__VN_Grafport *view, int *part, __VN_GrafNode *node);

// contour of a metaball system; mind the order of arguments
int VN_graflistHitGrafnone(__VN_Grafport *view, __VN_GrafNode *node, int *polygon);
int VN_splineHitSub(__VN_Grafport *view); // contour or patch line of the last selected node, -1 none

// fills view->pickProjection; 0 refused; selectedOnly 1 on f-curves: keys without handles
int VN_grafnodeInitProjection(__VN_Grafport *view, __VN_GrafNode *node, int unused, int selectedOnly,
                              int checkFitting);
void VN_initProj(__VN_Grafport *view); // only the list's last selected node, not all

// point number; -2 the node's centre, -1 none; distance squared, without a hit the hit size, not
// INT_MAX: test the result
int VN_hitProjDst(__VN_Grafport *view, int x, int y, int *distance);
int VN_hitProj(__VN_Grafport *view, int x, int y); // the number alone

// Of an f-curve's node, as VN_grafnodeInitProjection numbers them: a key, or a slope handle that is drawn. -1 none
int vn_hitCurvePoint(__VN_Grafport *view, __VN_GrafNode *node, int x, int y, int *distance);
void VN_getHitSize(int *size); // squared pixels, 50 at rest
void VN_setHitSize(int size);  // callers set it back

// node out, null none; in a schematic view both unchanged
void VN_getNearestCenterProjection(__VN_Grafport *view, __VN_GrafNode **node, float matrix[4][4], int x,
                                   int y);

// point number, -1 none; node also in for filters 0, 4 (table there)
int VN_getNearestPointProjection(__VN_Grafport *view, __VN_GrafNode **node, int filter, int selectedOnly,
                                 int checkFitting, float matrix[4][4], int x, int y);
