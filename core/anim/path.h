#pragma once

#include <set>
#include <stdint.h>

enum VN_GrafType : int32_t;
enum VN_SplineType : int32_t;
struct __VN_Elem;
struct __VN_GrafNode;
struct __VN_Model;
struct __VN_NurbsCrv;
struct fcurve;
struct VN_ARelation;
struct VN_NurbsDir;
struct VN_Spline;
struct VN_Vector;

// Models, waves, cameras and lights follow paths. A path is a model whose geometry is one curve, a spline or a NURBS
// curve. A function curve of the item, its path curve, says how far along it is: percents of the path's length, 0 at
// the start and 100 at the end.
//
// The items with what ties each to its path, to curves of its translation and to a constraint. Types of f-curves are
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
// The item's record points to its path, and its element is related to the path by rules 1 and 2 of that relation. Rule
// 3 is the path curve's.

int vn_pathRelationId(VN_GrafType type); // of the table; -1: items of this type follow no path

// ---- On a path and off it. `item` is the record that a node of the given type shows

__VN_Model *VN_pathNew(VN_SplineType type); // new model "path" with an empty spline, in the scene

// Pointer and relation together; path null: none any more. The path curve is the caller's
void vn_itemSetPath(void *item, VN_GrafType type, __VN_Model *path);
void vn_itemResetPath(__VN_GrafNode *node); // with the path curve

void VN_modelSetPath(__VN_Model *model, __VN_Model *path);              // only the pointer
void VN_pathElementSet(void *item, VN_GrafType type, __VN_Model *path); // only the relation
void VN_pathElementRelax(void *item, VN_GrafType type); // relation and path curve; the pointer stays

// Takes every item off this path, and what is bent along it; the argument is the path, not the follower
void VN_pathDelete(__VN_Model *path);

__VN_Elem *VN_findElementPath(__VN_Elem *elem, VN_GrafType type); // the path's element or null
__VN_Model *vn_findPathSplineOwner(fcurve *pathFcv);              // the path's model or null

// Places the item where the curve's last value says; relation: that of the item's path, above
void VN_setPathTranslation(int relation, int chapter, void *item, fcurve *pathFcv);

// VN_ShowState of the nodes of paths
bool vn_itemShowPath(void *item, VN_GrafType type, int display); // false: it has none
void vn_itemShowPathAll(int display);

// ---- Keys by position

// The position, in the path's axes, becomes a point of the path, and a key of the current frame puts the item there.
// link 1: a path key
void VN_pathAddKeyPct(VN_Spline *path, fcurve *pathFcv, VN_Vector *position, int link);
void VN_nurbsPathAddKeyPct(__VN_NurbsCrv *path, fcurve *pathFcv, VN_Vector *position, int link);

// ---- Path keys: VN_KEY_PATH. Each stands for a point of the path, its pathPoint, and has that point's percents
// whatever becomes of the path. Points count from 0, without the phantom ends of b-splines and cardinals

int vn_keySplineToFcurve(fcurve *pathFcv, VN_Spline *spline); // 1: its keys are path keys now

// The f-curve, not the item, that runs along it, the first one with path keys; null: no path
fcurve *VN_findPathFcurveOwner(VN_Spline *spline);
fcurve *VN_findNURBSPathFcurveOwner(__VN_NurbsCrv *curve);

// Of one path curve; 0 nothing to do
int VN_updateFcurvePathKeys(fcurve *pathFcv, VN_Spline *spline); // new percents
int VN_updateFcurveNURBSPathKeys(fcurve *pathFcv, __VN_NurbsCrv *curve);
int VN_addFcurvePathKey(fcurve *pathFcv, int point);        // links at or above point rise by 1
int VN_deleteFcurvePathKey(fcurve *pathFcv, int point);     // its keys go, links above it fall by 1
int VN_incrementFcurvePathKey(fcurve *pathFcv, int offset); // a change of the spline's type

// one of the two is null; phantom end keys don't count
int VN_invertFcurvePathKeys(fcurve *pathFcv, VN_Spline *spline, VN_NurbsDir *dir);

// Sets the mark of the curve by which the edits know of path keys; 1: none is left
int VN_checkSplineToFcurve(fcurve *pathFcv, VN_Spline *spline);
int VN_checkNrbCrvToFcurve(fcurve *pathFcv, __VN_NurbsCrv *curve);
void vn_pathNoteKeys(const fcurve *pathFcv, __VN_Model *path);     // only sets it
void vn_pathRenewMarks(const std::set<const __VN_Model *> &paths); // by all that follow them; null is none

// Whoever edits a curve that has the mark tells it here, and all that follow the curve keep their places on it. Of
// spline and curve one is null
void vn_pathPointAdded(const void *curve, int point);   // after it has come
void vn_pathPointDeleted(const void *curve, int point); // before it goes
void vn_pathReversed(VN_Spline *spline, __VN_NurbsCrv *curve);
void vn_pathChanged(VN_Spline *spline, __VN_NurbsCrv *curve); // at the end of each edit

// ---- Explicit paths: a point for each frame, VN_REL_EXPLICIT_PATH, whose data is one int32_t, the first frame

int vn_getExplPathFirstFrameFromRelation(VN_ARelation *relation);      // makes the data when missing
int vn_checkTrajectoryAndTime(__VN_Elem *elem, int *first, int *last); // its frames; 0 the model has none
void vn_resetExplPathOnSelectedMdl();

// ---- From one kind of animation to another

int vn_explPathToExplPosFcv(__VN_Model *model);               // 0 refused, the user is told
void vn_motionExplicitToPath();                               // selected items
void vn_motionPathToExplicit();
