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

// Build the skins of skinning.h from the sections in world coordinates. Null: the sections don't fit each other.

struct vn_SkinMeshShape {
    int subdivision;       // pieces per segment or knot span
    bool cap = false;      // closes the ends, if the sections are closed and the skin is open
    bool close = false;    // the last section joins the first one
    bool outwards = false; // a solid faces outwards whatever the order and direction of the sections
};
VN_Mesh *vn_skin2Mesh(__VN_Model *const *sections, int count, const vn_SkinMeshShape &shape);

// Makes a patch through all sections: linear, cardinal or b-spline across them, which is U. V runs along them.
VN_Patch *vn_skin2Patch(__VN_Model *const *sections, int count, VN_SplineType type, int close, int steps);

// Makes a surface near the sections, quadratic and open across them.
VN_NurbsSrf *vn_skin2NurbsFitted(__VN_Model **sections, int count, __VN_SkinningData *data);

// Returns copies of NURBS sections in world coordinates, with common knots. Empty: fewer than two, or they don't fit
// each other.
std::vector<vn_NurbsCrvPtr> vn_alikeSections(__VN_Model *const *sections, int count);
