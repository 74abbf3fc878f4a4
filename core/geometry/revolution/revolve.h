#pragma once

#include "core/geometry/extrusion/profile.h"
#include "core/geometry/revolution/axis.h"

struct VN_NurbsSrf;
struct VN_Patch;

// Makes a ring of vertices for each step. Points on the axis are poles, which all rings share. caps: if the turn
// isn't full, closes both ends of a profile that is closed or begins and ends on the axis. Null: fewer than one step,
// or than three in a full turn, or too many polygons, which also sets *tooMany
VN_Mesh *vn_revolveToMesh(const vn_Profile &profile, int steps, float angle, const vn_RevolutionAxis &axis,
                          bool caps, bool *tooMany);

// If a surface doesn't pass through its control points, it would be too narrow. VN_RADIUS_OF_SURFACE moves them away
// from the axis, so that the surface has the radius of the profile
enum vn_RevolvedRadius : bool { VN_RADIUS_OF_POINTS, VN_RADIUS_OF_SURFACE };

// widened: a vn_RevolvedRadius. steps: control points around the axis; uSteps: samples between two of them
VN_Patch *vn_revolveToPatch(VN_Spline *profile, VN_SplineType type, int steps, float angle,
                            const vn_RevolutionAxis &axis, bool widened, int uSteps);

// Reverses the profile, so pass a copy
VN_NurbsSrf *vn_revolveToNurbs(__VN_NurbsCrv *profile, int steps, int degree, float angle,
                               const vn_RevolutionAxis &axis, bool widened, int uSteps);
