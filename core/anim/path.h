#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

enum VN_GrafType : int32_t;
enum VN_SplineType : int32_t;
struct VN_ARelation;
struct VN_NurbsDir;
struct VN_Spline;
struct VN_Vector;
struct __VN_Elem;
struct __VN_GrafNode;
struct __VN_Model;
struct __VN_NurbsCrv;
struct fcurve;
struct link;

// What places an item: a path, curves of its translation, or a constraint. Relation ids, with the types of the curves:
//
//                      path       translation        constraint
//     model             112   7    113  139 to 141    111
//     wave              612 172    613  169 to 171    111
//     camera           1112   9   1113  142 to 144   1111
//     camera interest  1114  10   1115  145 to 147   1116
//     light            2112  31   2113  148 to 150   2111
//     light interest   2114  32   2115  151 to 153   2116
//
// The curve of a path holds percents of its length. Relations to a path and to its curve hang in group TRANSFO, by rules
// 1 and 2.
//
// An explicit path has a point for each frame: relation 160, whose data is one int32_t, the first frame.
//
// What is being plotted into curves, VN_glbAnim.plotMode: 0 nothing, 1 trajectory, 2 translation, 3 rotation, 4 shapes,
// 5 velocity and acceleration.

__VN_Model *VN_pathNew(VN_SplineType type);                // new model "path" with an empty spline
void VN_modelSetPath(__VN_Model *model, __VN_Model *path); // only the pointer
void VN_pathElementSet(void *item, VN_GrafType type, __VN_Model *path); // only the relation
void VN_pathElementRelax(void *item, VN_GrafType type); // relation and path f-curves; the pointer stays

// takes every item off this path, and curve deformations too; the argument is the path, not the
// follower
void VN_pathDelete(__VN_Model *path);

// Places the item where the curve's last value says; relation: that of the item's path, above
void VN_setPathTranslation(int relation, int chapter, void *item, fcurve *pathFcv);

// the path's element or null; no chapter, no index
__VN_Elem *VN_findElementPath(__VN_Elem *elem, VN_GrafType type);

// putOn 0: asks for new times, path unused
void vn_itemSetPathTiming(void *item, VN_GrafType type, __VN_Model *path, int putOn);
void vn_itemResetPath(__VN_GrafNode *node);

// display state of a node: 2 shown (not 1, which is ghosted), 0 hidden
void vn_itemShowPath(void *item, VN_GrafType type, int display);
void vn_itemShowPathAll(int display);

// the f-curve, not the item, that runs along it; null: no path
fcurve *VN_findPathFcurveOwner(VN_Spline *spline);
fcurve *VN_findNURBSPathFcurveOwner(__VN_NurbsCrv *curve);
__VN_Model *vn_findPathSplineOwner(fcurve *pathFcv); // the path's model or null

// 0 nothing to do, as for all with a path f-curve
int VN_updateFcurvePathKeys(fcurve *pathFcv, VN_Spline *spline);
int VN_updateFcurveNURBSPathKeys(fcurve *pathFcv, __VN_NurbsCrv *curve);
int vn_keySplineToFcurve(fcurve *pathFcv, VN_Spline *spline);   // 1: its keys are path keys now
int VN_checkSplineToFcurve(fcurve *pathFcv, VN_Spline *spline); // sets spline->path; 1: no path key left
int VN_checkNrbCrvToFcurve(fcurve *pathFcv, __VN_NurbsCrv *curve);
int VN_addFcurvePathKey(fcurve *pathFcv, int point);        // links at or above point rise by 1
int VN_deleteFcurvePathKey(fcurve *pathFcv, int point);     // links above it fall by 1
int VN_incrementFcurvePathKey(fcurve *pathFcv, int offset); // a change of the spline's type

// one of the two is null; phantom end keys don't count
int VN_invertFcurvePathKeys(fcurve *pathFcv, VN_Spline *spline, VN_NurbsDir *dir);

// position in the path's axes
void VN_pathAddKeyPct(VN_Spline *path, fcurve *pathFcv, VN_Vector *position, int link);
int vn_getExplPathFirstFrameFromRelation(VN_ARelation *relation); // makes the data when missing

// the model's new explicit path, its own; null: none
VN_Spline *vn_explPosFcvConvertToExplPath(__VN_Model *model);

// ask 1: first frame by dialog
void vn_replaceAnyTranslationByExplPath(__VN_Model *model, __VN_Model *path, int ask);
void vn_resetExplPathOnSelectedMdl();
void vn_motionExplicitToPath(); // selected items
void vn_motionPathToExplicit();
