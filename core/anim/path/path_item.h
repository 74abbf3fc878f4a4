#pragma once

#include <set>
#include <vector>

#include "core/database/chapters.h"
#include "core/model/graflist.h"
#include "core/system/vector.h"

struct __VN_Elem;
struct __VN_Model;
struct __VN_NurbsCrv;
struct fcurve;
struct VN_ARelation;
struct VN_Spline;

// For the sources that deal with paths: what an item has to do with them, whatever its kind.

// A row of the table in path.h
struct VN_PathKind {
    VN_ChapKind chapter;
    int path;        // relation to the path and to the curve of percents
    int percents;    // type of that curve
    int translation; // relation to the explicit curves
    int firstAxis;   // type of the one for x; y and z follow
    int constraint;
};

const VN_PathKind *vn_pathKind(VN_GrafType type); // null: such items follow no path
const VN_PathKind *vn_pathKindOfRelation(int relid);
const VN_PathKind *vn_pathKindOfTiming(int fcvType); // null: such curves time no path

struct VN_PathItem {
    const VN_PathKind *kind;
    void *record;
    __VN_Model *model;   // the item or its icon; null for cameras and lights
    __VN_Model **path;   // where its path stands
    VN_Vector *position; // what the path moves
    __VN_Elem *elem;
    int chapter, index; // of the element

    explicit operator bool() const { return elem && path; } // else it can't follow one now
};

VN_PathItem vn_pathItem(void *record, VN_GrafType type);
__VN_Model **vn_pathSlot(void *record, VN_GrafType type); // its `path` alone, without a search

fcurve *vn_pathItemCurve(const VN_PathItem &item, int relid);      // the first one of a relation, or null
fcurve *vn_pathItemAddCurve(const VN_PathItem &item, int fcvType); // new, in the scene; null refused
void vn_pathItemRemoveCurves(const VN_PathItem &item, int relid);

// Those of the selected nodes. Paths come and leave the list while they are visited
std::vector<__VN_GrafNode *> vn_selectedPathItems();

// ---- The geometry of a path. A scene file may name any model as one: null, false and 0 then

VN_Spline *vn_pathSpline(const __VN_Model *path);
__VN_NurbsCrv *vn_pathNurbs(const __VN_Model *path);

// Points count without the phantom ends of b-splines and cardinals
int vn_pathPoints(const __VN_Model *path);
int vn_splinePathPoints(const VN_Spline *spline);
int vn_splinePathKey(const VN_Spline *spline, int point); // the key that is this point

// In the axes of the path
bool vn_pathPointAt(const __VN_Model *path, float percentage, float *distance, VN_Vector *point);
bool vn_pathPointAtFrame(const __VN_Model *path, float u, VN_Vector *point); // of an explicit one, from 0

// ---- Keys

bool vn_hasPathKeys(const fcurve *pathFcv);                  // null has none
std::vector<fcurve *> vn_pathCurvesAlong(const void *curve); // of all that follow this spline or NURBS curve
std::vector<fcurve *> vn_pathTimings(__VN_Model *path);      // likewise, by its relations
std::set<const __VN_Model *> vn_keyedPaths();                // that somebody follows by such keys
int vn_pathLinkKeys(fcurve *pathFcv, __VN_Model *path);      // to the points in their order; 0 too few
bool vn_isSamePlace(VN_Vector a, VN_Vector b);               // but for the rounding of floats

// ---- Explicit curves of the position

struct VN_PathAxes {
    fcurve *x, *y, *z;
    VN_Vector own; // where there is no curve

    bool any() const { return x || y || z; }
    VN_Vector at(int frame) const;
};

VN_PathAxes vn_pathAxes(const VN_PathItem &item);
int vn_pathSetAxes(const VN_PathItem &item, int firstFrame,
                   const std::vector<VN_Vector> &points); // 0 refused

// ---- Explicit paths

VN_ARelation *vn_explicitPathRelation(__VN_Elem *elem); // null: none
__VN_Model *vn_explicitPath(__VN_Elem *elem);
void vn_explicitPathTie(__VN_Model *model, __VN_Model *path, int firstFrame); // in place of the former one

// A new path moves with what carries the model, and lies in its father's own axes; what moves by a goal has it in the world.
// Where the branch is laid along a curve or surface, it would be, too: there it only lies in these axes, as does one without points in
// any branch that is bent
void vn_pathCarryAlong(const __VN_Model *model, __VN_Model *path);

// A new path through points in the axes of the model's translation; model null: of the world
__VN_Model *vn_pathOfPoints(const __VN_Model *model, const std::vector<VN_Vector> &points);
