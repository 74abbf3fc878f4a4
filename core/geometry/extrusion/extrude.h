#pragma once

#include <string>
#include <vector>

#include "core/geometry/extrusion/path_frames.h"
#include "core/geometry/extrusion/profile.h"
#include "core/geometry/patch.h"

struct VN_NurbsSrf;
struct __VN_ExtrusionData;
struct __VN_NurbsCrv;

// Builders of the extrusions in extrusion.h. All is in the world; results are new.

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

// ---- A model. *result null: a new one, "extru". `path` only along a path. False as vn_SolidBuilder

bool vn_extrudeModel(const __VN_Model *contour, const __VN_Model *path, __VN_Model **result,
                     const __VN_ExtrusionData &data, std::string *why);
