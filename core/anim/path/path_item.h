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

// Shared by the sources for paths: describes how an item of any kind is connected with its path.

// A row of the table in path.h
struct VN_PathKind {
    VN_ChapKind chapter;
    int path;        // relation to the path, and to the path curve
    int curveType;   // type of the path curve
    int translation; // relation to the curves of the translation
    int firstAxis;   // type of the curve for x, which is followed by y and z
    int constraint;
};

const VN_PathKind *vn_pathKind(VN_GrafType type); // null: items of this type follow no path
const VN_PathKind *vn_pathKindOfRelation(int relid);
const VN_PathKind *vn_pathKindOfPathCurve(int fcvType); // null: the type is no path curve

struct VN_PathItem {
    const VN_PathKind *kind;
    void *record;
    __VN_Model *model;   // the item itself or its icon; null for cameras and lights
    __VN_Model **path;   // the record's pointer to its path
    VN_Vector *position; // the position that the path sets
    __VN_Elem *elem;
    int chapter, index; // of the element

    explicit operator bool() const { return elem && path; } // false: the item can't follow a path now
};

VN_PathItem vn_pathItem(void *record, VN_GrafType type);
__VN_Model **vn_pathSlot(void *record, VN_GrafType type); // only the pointer, without a search

VN_Vector vn_placeOf(const VN_PathItem &item); // its position, or that of the goal that moves it
void vn_placeAt(const VN_PathItem &item, const VN_Vector &position);
// Where its path puts the item, by the path's present matrices. False: the path has no curve
bool vn_findPlaceOnPath(const VN_PathItem &item, float percentage, VN_Vector *position);

// Whether curves of the translation place a model or icon that has a path: during the time of their keys, and always if
// it is simulated. "Plot, Translation" makes such curves
bool vn_leavesPath(const __VN_Model *model, const fcurve *translation, float time);

// Where an item is put instead of on its path; see fcurve::heldPosition
struct vn_HeldPosition {
    VN_PathItem item;
    VN_Vector position;
};

fcurve *vn_pathItemCurve(const VN_PathItem &item, int relid);      // the first curve of the relation, or null
fcurve *vn_pathItemAddCurve(const VN_PathItem &item, int fcvType); // adds it to the scene; null: refused
void vn_pathItemRemoveCurves(const VN_PathItem &item, int relid);

// Selected nodes of items that can follow paths. It is a copy, since handling an item may add paths to the graph list
// or remove them
std::vector<__VN_GrafNode *> vn_selectedPathItems();

// ---- The geometry of a path. Scene files may give any model as path; these return null, false or 0 then

// These functions return the path's own curve, which gets the keys. Deformers don't act on it
VN_Spline *vn_pathSpline(const __VN_Model *path);
__VN_NurbsCrv *vn_pathNurbs(const __VN_Model *path);

// Returns the curve that an item follows. A model that the same branch deformers bend as the path follows the path's
// own curve, since it is bent afterwards. All others follow the curve as it is shown. follower null: a camera or light;
// the path itself: gives its own curve
void *vn_pathCurveFor(const __VN_Model *path, const __VN_Model *follower);

// These count points without the phantom ends of b-splines and cardinals
int vn_pathPoints(const __VN_Model *path);
int vn_splinePathPoints(const VN_Spline *spline);
int vn_splinePathKey(const VN_Spline *spline, int point); // index of the spline key for a point

// Find a position of the follower, in the axes of the path
bool vn_pathPointAt(const __VN_Model *path, const __VN_Model *follower, float percentage, float *distance,
                    VN_Vector *point);
// On an explicit path; frames from 0
bool vn_pathPointAtFrame(const __VN_Model *path, const __VN_Model *follower, float u, VN_Vector *point);

// ---- Keys

bool vn_hasPathKeys(const fcurve *pathFcv);                  // false for null
std::vector<fcurve *> vn_pathCurvesAlong(const void *curve); // of all items on this spline or NURBS curve
std::vector<fcurve *> vn_pathCurvesOfItems(__VN_Model *path); // of all items on this path, found by relations
std::set<const __VN_Model *> vn_keyedPaths();                // paths with path keys
bool vn_pathLinkKeys(fcurve *pathFcv, __VN_Model *path);     // links keys to points; false: too few points
bool vn_isSamePosition(VN_Vector a, VN_Vector b);            // equal except for rounding errors

// ---- Explicit curves of the position

struct VN_PositionCurves {
    fcurve *x, *y, *z;
    VN_Vector own; // used for axes without a curve

    bool any() const { return x || y || z; }
    VN_Vector at(int frame) const;
};

VN_PositionCurves vn_positionCurves(const VN_PathItem &item);
// Replaces the keys of x, y and z: one for each frame from firstFrame on. False: refused, and the curves are removed
bool vn_setPositionCurves(const VN_PathItem &item, int firstFrame, const std::vector<VN_Vector> &points);

// ---- Explicit paths

VN_ARelation *vn_explicitPathRelation(__VN_Elem *elem); // null: none
__VN_Model *vn_explicitPath(__VN_Elem *elem);
void vn_explicitPathConnect(__VN_Model *model, __VN_Model *path, int firstFrame); // replaces the former path

// Gives a new path the father of its model, so that it moves with what moves the model, and puts it into the father's
// axes. Models that are moved by a goal have their path in the world
void vn_pathCopyFather(const __VN_Model *model, __VN_Model *path);

// Makes a new path through points in the axes of the model's translation; model null: in the world
__VN_Model *vn_pathOfPoints(const __VN_Model *model, const std::vector<VN_Vector> &points);
