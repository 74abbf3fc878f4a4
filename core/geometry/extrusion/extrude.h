#pragma once

#include <vector>

#include "core/geometry/extrusion/path_frames.h"
#include "core/geometry/extrusion/profile.h"
#include "core/geometry/patch.h"

struct VN_NurbsSrf;
struct __VN_NurbsCrv;

// A contour moves along an axis or a path and leaves polygons or surfaces. Results are new.

// PATH: along a path, only stored
enum VN_ExtrudeAxis : int32_t { VN_EXTRUDE_X, VN_EXTRUDE_Y, VN_EXTRUDE_Z, VN_EXTRUDE_PATH };

VN_Vector vn_extrusionStep(int axis, float distance);

// ---- Polygons. Null: nothing to extrude, or *tooMany

struct vn_Bevel {
    float radius;
    int steps; // to a quarter turn, at least 1
    bool top, side, bottom;
};

VN_Mesh *vn_extrudeStraight(const vn_Profile &profile, int axis, float depth, int steps, bool caps,
                            bool *tooMany);

// A closed solid; null for an open profile
VN_Mesh *vn_extrudeBevelled(vn_Profile profile, int axis, float depth, int steps, vn_Bevel bevel,
                            bool *tooMany);

// `steps` to a segment of a curved path
VN_Mesh *vn_sweep(const vn_Profile &profile, VN_Spline *path, int steps, bool caps, bool *tooMany);

// ---- Surfaces along a path, which look outwards when the contour turns left seen from where it goes. The contour may be
// reversed for that: pass a copy. Null: no path

VN_Patch *vn_sweepToPatch(VN_Spline *contour, VN_Spline *path);
VN_NurbsSrf *vn_sweepToNurbs(__VN_NurbsCrv *contour, const __VN_NurbsCrv *path);

// ---- Others

// axis 0 X, 1 Y, 2 Z; along V
VN_NurbsSrf *VN_nurbsExtrudeToNurbs(__VN_NurbsCrv *profile, int degree, float depth, int steps, int axis,
                                    int vSteps);

// type of the new direction, which is U
VN_Patch *VN_splineExtrudeToPatch(VN_Spline *profile, VN_SplineType type, float depth, int steps, int axis,
                                  int uSteps);

// null also beyond VN_nbPolMax
VN_Mesh *VN_meshExtrudeSplineOnSpline(VN_Spline *profile, int subdivision, VN_Spline *path, int steps,
                                      int caps);

// The stretch that keeps a profile's width round a corner of its path. axis: the corner's, square to it; direction: the way
// out of it; angle: half of that between its sides, radians. Unit vectors
void VN_createMatrixZScalingForExtrusion(float result[4][4], VN_Vector axis, VN_Vector direction, float angle,
                                         float maxScale);
