#pragma once

#include "core/geometry/extrusion/profile.h"
#include "core/geometry/revolution/axis.h"

struct VN_NurbsSrf;
struct VN_Patch;

// A ring of vertices for each step; points on the axis are poles, shared by all rings. Caps close a part of a turn, where
// the profile is closed or begins and ends on the axis. Null: fewer than three
// steps all the way round or no step at all, or *tooMany
VN_Mesh *vn_revolveToMesh(const vn_Profile &profile, int steps, float angle, const vn_RevolutionAxis &axis,
                          bool caps, bool *tooMany);

// Widened: where the rows aren't passed through, the profile is moved away from the axis, so that the surface keeps its radius
VN_Patch *vn_revolveToPatch(VN_Spline *profile, VN_SplineType type, int steps, float angle,
                            const vn_RevolutionAxis &axis, bool widened, int uSteps);

// reverses the profile: pass a copy
VN_NurbsSrf *vn_revolveToNurbs(__VN_NurbsCrv *profile, int steps, int degree, float angle,
                               const vn_RevolutionAxis &axis, bool widened, int uSteps);
