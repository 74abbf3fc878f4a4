#pragma once

#include "core/system/vector.h"

enum VN_ModelType : int32_t;
struct __VN_GrafNode;
struct __VN_Grafport;
struct __VN_Model;
struct __VN_NurbsCrv;
struct VN_Lattice;
struct VN_Spline;

// One point of a model, as the pointer picks it. Numbers are those of the picking functions: they continue over all
// contours of a face, and each key of a spline counts three: a handle, the key itself and the other handle. If the
// model has an active lattice, the lattice's points are picked in place of the model's.
struct vn_PickedPoint {
    __VN_GrafNode *node;
    __VN_Model *model;
    int number; // as picked

    VN_Lattice *lattice; // null: the point belongs to the model itself
    int branch;          // 1: the lattice deforms the whole branch
    void *geometry;
    VN_ModelType type;
    int index;            // in its contour; for splines that of the key
    int control;          // number as in control_points.h
    VN_Spline *spline;    // the spline with this key, or null
    int handle;           // 1: the key itself; 0 and 2: its handles
    __VN_NurbsCrv *curve; // the curve with this control point, or null
};

bool vn_pickedPoint(__VN_GrafNode *node, int number, vn_PickedPoint *out); // false: there is no such point

// Finds the point of the selected models below the pointer. Returns false if there is none.
bool vn_pickPoint(__VN_Grafport *view, int x, int y, bool onlyTagged, vn_PickedPoint *out);

VN_Vector vn_pickedPosition(const vn_PickedPoint &point);                   // in the model's space
void vn_movePicked(const vn_PickedPoint &point, const VN_Vector &position); // handles move with their key
int vn_pickedShownNumber(const vn_PickedPoint &point);                      // to display: a key counts once

// The place in a polygon's plane that the user sees at a pixel of the view, in the model's space. If the plane is seen
// from its edge, or the pixel is above its horizon, returns the one nearest to `position` instead
VN_Vector vn_seenInPlane(__VN_Grafport *view, int x, int y, const __VN_Model *model,
                         const VN_Vector &position, const VN_Vector &corner, const VN_Vector &normal);
