#pragma once

#include <vector>

#include "core/geometry/extrusion/path_frames.h"
#include "core/geometry/extrusion/profile.h"
#include "core/geometry/patch.h"

struct VN_NurbsSrf;
struct __VN_NurbsCrv;

// Extrusion of contours along an axis or a path, to polygons or surfaces. All results are new.

// VN_EXTRUDE_PATH is only a value of stored settings
enum VN_ExtrudeAxis : int32_t { VN_EXTRUDE_X, VN_EXTRUDE_Y, VN_EXTRUDE_Z, VN_EXTRUDE_PATH };

VN_Vector vn_extrusionStep(int axis, float distance);

// ---- Polygons. Null: there is nothing to extrude, or there would be too many polygons, and *tooMany is set.
// axis: a VN_ExtrudeAxis

struct vn_Bevel {
    float radius;
    int steps; // in a quarter turn, at least 1
    bool top, side, bottom;
    bool whole = false; // right angles have all steps, also if they are rounded to slightly less
};

VN_Mesh *vn_extrudeStraight(const vn_Profile &profile, int axis, float depth, int steps, bool caps,
                            bool *tooMany);

// Returns a closed solid, or null for an open profile
VN_Mesh *vn_extrudeBevelled(vn_Profile profile, int axis, float depth, int steps, vn_Bevel bevel,
                            bool *tooMany);

// Makes `steps` pieces of each segment of a curved path
VN_Mesh *vn_sweep(const vn_Profile &profile, VN_Spline *path, int steps, bool caps, bool *tooMany);

// ---- Surfaces along a path. They look outwards if the contour turns left, seen from where the path leads. These
// functions may reverse the contour, so pass a copy. Null: the path is too short

VN_Patch *vn_sweepToPatch(VN_Spline *contour, VN_Spline *path);
VN_NurbsSrf *vn_sweepToNurbs(__VN_NurbsCrv *contour, const __VN_NurbsCrv *path);

// ---- Other extrusions

// axis: a VN_ExtrudeAxis. The extrusion runs along V and has `steps` spans, each of which is drawn in `vSteps` pieces
VN_NurbsSrf *VN_nurbsExtrudeToNurbs(__VN_NurbsCrv *profile, int degree, float depth, int steps, int axis,
                                    int vSteps);

// Does the same along U, and `type` is the type of this direction
VN_Patch *VN_splineExtrudeToPatch(VN_Spline *profile, VN_SplineType type, float depth, int steps, int axis,
                                  int uSteps);

// Null also if there would be more than VN_nbPolMax polygons
VN_Mesh *VN_meshExtrudeSplineOnSpline(VN_Spline *profile, int subdivision, VN_Spline *path, int steps,
                                      int caps);

// Gives the scaling that keeps the width of a profile at a corner of its path. axis: perpendicular to both sides of the
// corner; direction: along the side that leaves the corner; angle: half the angle between the sides, in radians. Both
// are unit vectors
void VN_createMatrixZScalingForExtrusion(float result[4][4], VN_Vector axis, VN_Vector direction, float angle,
                                         float maxScale);
