#pragma once

#include <stdint.h>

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

// What ties an item to what places it: a path, curves of its translation, or a constraint. The types of the curves are
// named like their relations: VN_FCV_MODEL_PATH, VN_FCV_MODEL_TRANSLATION_X to Z.
//
//                      path                        translation                constraint
//     model            VN_REL_MODEL_PATH           VN_ATTR_MODEL_TRANSLATION  VN_REL_POSITION_CONSTRAINT
//     wave             VN_REL_WAVE_PATH            VN_ATTR_WAVE_TRANSLATION   VN_REL_POSITION_CONSTRAINT
//     camera           VN_REL_CAMERA_PATH          VN_ATTR_CAMERA_POSITION    VN_REL_CAMERA_CONSTRAINT
//     camera interest  VN_REL_INTEREST_PATH        VN_ATTR_CAMERA_INTEREST    VN_REL_INTEREST_CONSTRAINT
//     light            VN_REL_LIGHT_PATH           VN_ATTR_LIGHT_POSITION     VN_REL_LIGHT_CONSTRAINT
//     light interest   VN_REL_LIGHT_INTEREST_PATH  VN_ATTR_LIGHT_INTEREST     VN_REL_LIGHT_INTEREST_CONSTRAINT
//
// The curve of a path holds percents of its length. Relations to a path and to its curve hang in group TRANSFO, by rules
// 1 and 2.
//
// An explicit path has a point for each frame: VN_REL_EXPLICIT_PATH, whose data is one int32_t, the first frame.
//
// What is being plotted into curves: VN_glbAnim.plotMode
enum VN_PlotMode : int32_t {
    VN_PLOT_NONE,
    VN_PLOT_TRAJECTORY,
    VN_PLOT_TRANSLATION,
    VN_PLOT_ROTATION,
    VN_PLOT_SHAPES,
    VN_PLOT_VELOCITY // and acceleration
};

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
