#pragma once

#include <stdint.h>

#include "core/construction/live_surface.h"
#include "core/construction/surface_frame.h"

struct VN_UpdNode;
struct __VN_FourSidedData;
struct __VN_Model;

// A surface between four curves: a patch between splines, a NURBS surface between NURBS curves. Opposite curves must
// have the same type and number of keys, or the same order. Ends that don't quite meet are joined in the surface; the
// curves themselves don't change. The surface follows them by VN_REL_FOUR_SIDED_SURFACE.

// The data of the relation; patches use only `left` and `frame`. Allocate with VN_fourSidedDataAllocate, release with
// free.
struct __VN_FourSidedData {
    // = 0; 0 uniform, 1 chord length, 2 centripetal, 3 non-uniform: `uniformity` 0, 3, 4, 2 of the surface. File key
    // "PARAMETRIZATION"
    int32_t parametrization;
    uint64_t madeFrom; // digest of what the surface was last made from; not stored
    vn_SurfaceNote left = {};
    vn_SurfaceFrame frame = {}; // stored only if set
};

// The parametrisation last chosen in the dialog or used for a surface; whether the dialog was accepted
extern int32_t vn_fourSidedParametrization, vn_fourSidedAccepted; // = 3, 1

__VN_FourSidedData *VN_fourSidedDataAllocate();
void VN_fourSidedUpdate(VN_UpdNode *node, float time); // VN_REL_FOUR_SIDED_SURFACE

// Makes a patch between splines in any order and direction. *model null: makes a new model. Returns 1, or 0 and the
// reason in `message`, which must have room for 67 characters.
int vn_createFourSidedPatch(__VN_Model **curves, __VN_Model **model, char *message);

// Does the same for NURBS curves, given in their order around the surface. interactive: uses what the user has chosen in
// the dialog, and not *data. vn_fourSidedFault tells before the dialog why there can't be a surface; null: there can
const char *vn_fourSidedFault(__VN_Model *const *curves);
int vn_createFourSidedNurbs(__VN_Model **curves, __VN_Model **model, char *message, int interactive,
                            __VN_FourSidedData **data);

// Makes only the structure of a godrond surface: both directions have the knots of the first of five NURBS curves. How
// the curves determine its shape is undefined, so all control points are at the origin. Don't offer it in menus.
int vn_createGodrondSurface(__VN_Model **curves, __VN_Model **model, char *message);
