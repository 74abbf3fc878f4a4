#pragma once

#include <stdint.h>

#include "core/construction/live_surface.h"
#include "core/construction/surface_frame.h"

enum VN_SplineType : int32_t;
struct __VN_Model;
struct VN_NurbsSrf;
struct VN_UpdNode;

// A skin is laid over curves in their order: polygons, a patch, or a NURBS surface. All are splines, with equal keys, or
// all NURBS curves of one order; a face counts by its outer contour. The skin follows them by VN_REL_SKINNED_SURFACE.

// Data of the relation. VN_skinningDataAllocate, free
struct __VN_SkinningData {
    int16_t CLOSE;       // last section joined to the first
    int32_t NB_SPLINE;   // sections
    int32_t SUBDIVISION; // = 5
    int16_t CAP;
    int16_t IS_PATCH;
    int32_t SPL_TYPE;       // VN_SplineType
    int16_t NRB_UNIFORMITY; // parametrisation
    int16_t NRB_TYPE;       // = 0 linear, 1 order 3 fitted, 2 cubic through the sections
    int32_t STEP;           // = 3
    uint64_t madeFrom;      // digest of what the skin was last made from; not stored
    int32_t refused;        // the user knows that the sections can't be skinned; not stored
    vn_SurfaceNote left = {};
    vn_SurfaceFrame frame = {}; // stored as far as it is set
};

__VN_SkinningData *VN_skinningDataAllocate();
void VN_skinningUpdate(VN_UpdNode *node, float time); // VN_REL_SKINNED_SURFACE

// As many sections as the data say. 1 = built; *model null: a new one, named "skin"
int vn_createSkinFromSpline(__VN_Model **sections, __VN_Model **model, __VN_SkinningData *data);
int VN_createSkinFromNurbs(__VN_Model **sections, __VN_Model **model, __VN_SkinningData *data);

// The sections as rows of control points; two and three are joined by a curve. type: degree less one, 0 to 2. Null under 2
// sections
VN_NurbsSrf *VN_skin2Nurbs(__VN_Model **sections, int count, VN_SplineType type, int close, int steps);

// Cubic, through the sections. second = section count, no setting; of the data: parametrisation and steps
VN_NurbsSrf *VN_skin2NurbsFarin(__VN_Model **sections, int count, __VN_SkinningData *data, int close);
