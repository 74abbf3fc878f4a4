#pragma once

#include "core/system/vector.h"

enum VN_ModelType : int32_t;
struct __VN_GrafNode;
struct __VN_Grafport;
struct __VN_Model;
struct __VN_NurbsCrv;
struct VN_Lattice;
struct VN_Spline;

// One point of a model, as the pointer picks it. Numbers are those of the picking functions: they run on over the contours of
// a face, and a key of a spline has three, its handles and itself between them. With an active lattice its points stand for
// those of the model.
struct vn_PickedPoint {
    __VN_GrafNode *node;
    __VN_Model *model;
    int number; // as picked

    VN_Lattice *lattice; // or null
    int branch;          // the lattice is the branch's
    void *geometry;
    VN_ModelType type;
    int place;            // in its contour; a key for splines
    int control;          // its number as control_points.h counts
    VN_Spline *spline;    // whose key it is, or null
    int part;             // of the key: 0 and 2 its handles, 1 itself
    __VN_NurbsCrv *curve; // whose control point it is, or null
};

int vn_pickedPoint(__VN_GrafNode *node, int number, vn_PickedPoint *out); // 0: the model has no such point

// The selected model's point under the pointer; 0 none
int vn_pickPoint(__VN_Grafport *view, int x, int y, int onlyTagged, vn_PickedPoint *out);

VN_Vector vn_pickedPosition(const vn_PickedPoint &point);                   // in the model's space
void vn_movePicked(const vn_PickedPoint &point, const VN_Vector &position); // with what hangs on it
int vn_pickedShownNumber(const vn_PickedPoint &point);                      // for people: keys count once
