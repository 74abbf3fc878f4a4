#pragma once

#include "core/geometry/extrusion/profile.h"
#include "core/geometry/revolution/axis.h"

struct VN_NurbsSrf;
struct VN_Patch;

// Makes a ring of vertices for each step. Points on the axis are poles, which all rings share. caps: if the turn isn't
// full, closes both ends of a profile that is closed or begins and ends on the axis. Null: too few steps, at least
// three for a full turn and else one, or too many polygons, and *tooMany is set
VN_Mesh *vn_revolveToMesh(const vn_Profile &profile, int steps, float angle, const vn_RevolutionAxis &axis,
                          bool caps, bool *tooMany);

// widened: if the surface doesn't pass through its control points, the profile is moved away from the axis, so that the
// radius stays
VN_Patch *vn_revolveToPatch(VN_Spline *profile, VN_SplineType type, int steps, float angle,
                            const vn_RevolutionAxis &axis, bool widened, int uSteps);

// Reverses the profile, so pass a copy
VN_NurbsSrf *vn_revolveToNurbs(__VN_NurbsCrv *profile, int steps, int degree, float angle,
                               const vn_RevolutionAxis &axis, bool widened, int uSteps);
