#pragma once

#include <stdint.h>

#include "core/construction/live_surface.h"
#include "core/construction/surface_frame.h"

enum VN_SplineType : int32_t;
struct __VN_Model;
struct VN_NurbsSrf;
struct VN_UpdNode;

// A skin is a surface over several curves in their order: polygons, a patch or a NURBS surface. The curves are either
// splines with the same number of keys or NURBS curves of the same order; of a face, the outer contour counts. The skin
// follows them by VN_REL_SKINNED_SURFACE.

// Across the sections. A quadratic surface runs near them, a cubic one through them.
enum vn_SkinDegree : int16_t { VN_SKIN_LINEAR, VN_SKIN_QUADRATIC, VN_SKIN_CUBIC };

// The data of the relation. Allocate with VN_skinningDataAllocate, release with free.
struct __VN_SkinningData {
    int16_t CLOSE;       // 1: the last section is joined to the first
    int32_t NB_SPLINE;   // number of sections
    int32_t SUBDIVISION; // = 5; for polygons, pieces per segment
    int16_t CAP;         // 1: polygons over closed sections also close the ends
    int16_t IS_PATCH;    // 1: a patch or NURBS surface, 0: polygons
    int32_t SPL_TYPE;       // VN_SplineType
    int16_t NRB_UNIFORMITY; // VN_NurbsKnots
    int16_t NRB_TYPE;       // = VN_SKIN_LINEAR; vn_SkinDegree
    int32_t STEP;           // = 3; display steps
    int32_t ANY_SIZE;  // = 1: a quadratic surface has the same points at any size and place; 0 in older files
    int32_t OUTWARDS;  // = 1: polygons that form a solid face outwards; 0 in older files
    uint64_t madeFrom; // digest of what the skin was last made from; not stored
    int32_t refused;   // 1: the user was told that the sections can't be skinned; not stored
    vn_SurfaceNote lastNote = {};
    vn_SurfaceFrame frame = {}; // stored only if set
};

__VN_SkinningData *VN_skinningDataAllocate();
void VN_skinningUpdate(VN_UpdNode *node, float time); // VN_REL_SKINNED_SURFACE

// Build a skin over data->NB_SPLINE sections. *model null: make a new model named "skin". Return 1 if the skin was
// built.
int vn_createSkinFromSpline(__VN_Model **sections, __VN_Model **model, __VN_SkinningData *data);
int VN_createSkinFromNurbs(__VN_Model **sections, __VN_Model **model, __VN_SkinningData *data);

// Uses the sections as rows of control points. If there are only two or three, an open curved surface gets four rows
// between them. type: degree less 1, 0 to 2. Null: fewer than 2 sections, or they don't fit each other.
VN_NurbsSrf *VN_skin2Nurbs(__VN_Model **sections, int count, VN_SplineType type, int close, int steps);

// Makes a cubic surface through the sections. `data` gives only the parametrisation and the steps.
VN_NurbsSrf *VN_skin2NurbsFarin(__VN_Model **sections, int count, __VN_SkinningData *data, int close);
