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

// Models, waves, cameras and lights can follow paths. A path is a model whose geometry is a single curve, a spline or a
// NURBS curve. A function curve of the item, its path curve, tells how far along the path it is: in percent of the
// path's length, from 0 at the start to 100 at the end.
//
// This table lists the items with the relations to their path, to the curves of their translation and to a constraint.
// The types of f-curves have the same names as the relations: VN_FCV_MODEL_PATH, VN_FCV_MODEL_TRANSLATION_X to Z.
//
//                      path                        translation                constraint
//     model            VN_REL_MODEL_PATH           VN_ATTR_MODEL_TRANSLATION  VN_REL_POSITION_CONSTRAINT
//     wave             VN_REL_WAVE_PATH            VN_ATTR_WAVE_TRANSLATION   VN_REL_POSITION_CONSTRAINT
//     camera           VN_REL_CAMERA_PATH          VN_ATTR_CAMERA_POSITION    VN_REL_CAMERA_CONSTRAINT
//     camera interest  VN_REL_INTEREST_PATH        VN_ATTR_CAMERA_INTEREST    VN_REL_INTEREST_CONSTRAINT
//     light            VN_REL_LIGHT_PATH           VN_ATTR_LIGHT_POSITION     VN_REL_LIGHT_CONSTRAINT
//     light interest   VN_REL_LIGHT_INTEREST_PATH  VN_ATTR_LIGHT_INTEREST     VN_REL_LIGHT_INTEREST_CONSTRAINT
//
// The record of the item points to its path. The item's element is related to the path by rules 1 and 2 of the
// relation, and to the path curve by rule 3.

int vn_pathRelationId(VN_GrafType type); // from the table; -1: items of this type follow no path

// ---- Putting an item on a path and taking it off. `item` is the record that a node of the given type shows

__VN_Model *VN_pathNew(VN_SplineType type); // adds a model "path" with an empty spline to the scene
bool vn_pathHasDefaultName(const __VN_Elem *path); // whether the path still has its name from VN_pathNew

// Sets pointer and relation; path null: takes the item off. The caller handles the path curve
void vn_itemSetPath(void *item, VN_GrafType type, __VN_Model *path);
void vn_itemResetPath(__VN_GrafNode *node); // takes the item off its path, and frees the path curve

void VN_modelSetPath(__VN_Model *model, __VN_Model *path);              // only the pointer
void VN_pathElementSet(void *item, VN_GrafType type, __VN_Model *path); // only the relation
void VN_pathElementRelax(void *item, VN_GrafType type); // removes relation and path curve, not the pointer

// Takes all items off this path, and removes deformations along it. The argument is the path, not an item
void VN_pathDelete(__VN_Model *path);

__VN_Elem *VN_findElementPath(__VN_Elem *elem, VN_GrafType type); // the element of the path, or null
__VN_Model *vn_findPathSplineOwner(fcurve *pathFcv);              // the model of the path, or null

// Places the item at the last value of the curve. relation: that of the item's path in the table
void VN_setPathTranslation(int relation, int chapter, void *item, fcurve *pathFcv);

// Sets the VN_ShowState of the nodes of paths
bool vn_itemShowPath(void *item, VN_GrafType type, int display); // false: the item has no path
void vn_itemShowPathAll(int display);

// ---- Keys by position

// Adds the position, in the axes of the path, as a point of the path, and a key at the current frame that puts the item
// there. link 1: makes a path key
void VN_pathAddKeyPct(VN_Spline *path, fcurve *pathFcv, VN_Vector *position, int link);
void VN_nurbsPathAddKeyPct(__VN_NurbsCrv *path, fcurve *pathFcv, VN_Vector *position, int link);

// ---- Path keys: VN_KEY_PATH. Each is linked to a point of the path, pathPoint, and always has the percentage of that
// point, however the path changes. Points are counted from 0, without the phantom ends of b-splines and cardinals

int vn_keySplineToFcurve(fcurve *pathFcv, VN_Spline *spline); // 1: the keys of the curve are path keys now

// Return the path curve of an item on this path, preferring one with path keys; null: it is no path
fcurve *VN_findPathFcurveOwner(VN_Spline *spline);
fcurve *VN_findNURBSPathFcurveOwner(__VN_NurbsCrv *curve);

// These change the path keys of one path curve. 0: nothing to do
int VN_updateFcurvePathKeys(fcurve *pathFcv, VN_Spline *spline); // sets their percentages again
int VN_updateFcurveNURBSPathKeys(fcurve *pathFcv, __VN_NurbsCrv *curve);
int VN_addFcurvePathKey(fcurve *pathFcv, int point);        // adds 1 to links to `point` and later points
int VN_deleteFcurvePathKey(fcurve *pathFcv, int point);     // deletes its keys; links above it fall by 1
int VN_incrementFcurvePathKey(fcurve *pathFcv, int offset); // after the type of the spline was changed

// One of spline and dir is null; keys at phantom ends don't count
int VN_invertFcurvePathKeys(fcurve *pathFcv, VN_Spline *spline, VN_NurbsDir *dir);

// Sets the mark of the spline or NURBS curve that tells whether path keys are linked to it. Returns 1 if the path curve
// has none
int VN_checkSplineToFcurve(fcurve *pathFcv, VN_Spline *spline);
int VN_checkNrbCrvToFcurve(fcurve *pathFcv, __VN_NurbsCrv *curve);
void vn_pathNoteKeys(const fcurve *pathFcv, __VN_Model *path);     // sets the mark, but never clears it
void vn_pathRenewMarks(const std::set<const __VN_Model *> &paths); // by all items on the paths; ignores null

// Code that edits a marked curve calls these, so that all items on it keep their places. Either the spline or the NURBS
// curve is null
void vn_pathPointAdded(const void *curve, int point);   // after the point was added
void vn_pathPointDeleted(const void *curve, int point); // before the point is deleted
void vn_pathReversed(VN_Spline *spline, __VN_NurbsCrv *curve);
void vn_pathChanged(VN_Spline *spline, __VN_NurbsCrv *curve); // at the end of each edit

// ---- Explicit paths: a point for each frame, VN_REL_EXPLICIT_PATH, whose data is one int32_t, the first frame

int vn_getExplPathFirstFrameFromRelation(VN_ARelation *relation);      // makes the data if it is missing
int vn_checkTrajectoryAndTime(__VN_Elem *elem, int *first, int *last); // frames of its explicit path; 0: none
void vn_resetExplPathOnSelectedMdl(); // REMOVES the explicit paths of the selected models

// ---- From one kind of animation to another

int vn_explPathToExplPosFcv(__VN_Model *model); // 0: refused, with a message to the user
void vn_motionExplicitToPath();                 // for the selected items
void vn_motionPathToExplicit();
