#pragma once

#include <string>

#include "core/geometry/extrusion/profile.h"
#include "core/geometry/revolution/axis.h"

// A ring of vertices for each step; points on the axis are poles, shared by all rings. Caps close a part of a turn, where
// the profile is closed or begins and ends on the axis. Null: fewer than three
// steps all the way round or no step at all, or *tooMany
VN_Mesh *vn_revolveToMesh(const vn_Profile &profile, int steps, float angle, const vn_RevolutionAxis &axis,
                          bool caps, bool *tooMany);

// *result null: a new one, "revol". `axis` only for those along a curve. False as vn_SolidBuilder
bool vn_revolveModel(const __VN_Model *contour, __VN_Model *axis, __VN_Model **result,
                     const __VN_RevolutionData &data, std::string *why);
