#pragma once

#include <stdint.h>

#include <vector>

#include "core/construction/surface_of_curves.h"

enum VN_SplineType : int32_t;
struct VN_Mesh;
struct VN_NurbsSrf;
struct VN_Patch;
struct __VN_Model;
struct __VN_SkinningData;

// Builders of the skins in skinning.h. The sections lie where the scene shows them; null: they don't fit each other.

// `subdivision` pieces a segment or knot span. Where the sections are closed and the skin is open, caps close its ends
VN_Mesh *vn_skin2Mesh(__VN_Model *const *sections, int count, int subdivision, int cap, int close);

// U goes across the sections, V along them. Linear, cardinal or b-spline across; all pass through the sections
VN_Patch *vn_skin2Patch(__VN_Model *const *sections, int count, VN_SplineType type, int close, int steps);

// Quadratic and open across the sections, near them
VN_NurbsSrf *vn_skin2NurbsFitted(__VN_Model **sections, int count, __VN_SkinningData *data);

// Copies of NURBS sections in the world, all with the same knots. Empty when there are too few, or when they don't fit
std::vector<vn_NurbsCrvPtr> vn_alikeSections(__VN_Model *const *sections, int count);
