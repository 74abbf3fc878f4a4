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

// The parametrisations in the dialog and in files
enum vn_FourSidedKnots : int32_t {
    VN_FOUR_SIDED_UNIFORM,
    VN_FOUR_SIDED_CHORD_LENGTH,
    VN_FOUR_SIDED_CENTRIPETAL,
    VN_FOUR_SIDED_NON_UNIFORM
};

// The data of the relation; patches use only `lastNote` and `frame`. Allocate with VN_fourSidedDataAllocate, release
// with free.
struct __VN_FourSidedData {
    // = VN_FOUR_SIDED_UNIFORM; a vn_FourSidedKnots. File key "PARAMETRIZATION"
    int32_t parametrization;
    uint64_t madeFrom; // digest of what the surface was last made from; not stored
    vn_SurfaceNote lastNote = {};
    vn_SurfaceFrame frame = {}; // stored only if set
};

// The parametrisation last chosen in the dialog or used for a surface: a vn_FourSidedKnots
extern int32_t vn_fourSidedParametrization; // = VN_FOUR_SIDED_NON_UNIFORM
extern int32_t vn_fourSidedAccepted;        // = 1; whether the user has accepted the dialog

__VN_FourSidedData *VN_fourSidedDataAllocate();
void VN_fourSidedUpdate(VN_UpdNode *node, float time); // VN_REL_FOUR_SIDED_SURFACE

// Makes a patch between splines in any order and direction. *model null: makes a new model. Returns 1, or 0 and the
// reason in `message`, which must have room for 67 characters.
int vn_createFourSidedPatch(__VN_Model **curves, __VN_Model **model, char *message);

// Returns why there can't be a surface between these curves; null: there can be one. Ask this before the dialog
// opens.
const char *vn_fourSidedFault(__VN_Model *const *curves);

// Makes a NURBS surface between NURBS curves, given in their order around the surface. interactive: uses what the user
// has chosen in the dialog, and not *data.
int vn_createFourSidedNurbs(__VN_Model **curves, __VN_Model **model, char *message, int interactive,
                            __VN_FourSidedData **data);

// Makes only the structure of a godrond surface: both directions have the knots of the first of five NURBS curves. How
// the curves determine its shape is undefined, so all control points are at the origin. Don't offer it in menus.
int vn_createGodrondSurface(__VN_Model **curves, __VN_Model **model, char *message);
