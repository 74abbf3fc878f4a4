#pragma once

#include <stdint.h>

#include "core/construction/live_surface.h"
#include "core/construction/surface_frame.h"

struct VN_UpdNode;
struct __VN_FourSidedData;
struct __VN_Model;

// A surface stretched between four curves: a patch between splines, a NURBS surface between NURBS curves. Opposite
// curves are alike: of one type and key count, or of one order. Ends that don't quite meet are drawn together in the
// surface; the curves themselves stay as they are. It follows them by VN_REL_FOUR_SIDED_SURFACE.

// Data of the relation of a NURBS surface; a patch has none. VN_fourSidedDataAllocate, free
struct __VN_FourSidedData {
    // = 0 uniform, 1 chord length, 2 centripetal, 3 non uniform; uniformity 0, 3, 4, 2. Key
    // "PARAMETRIZATION"
    int32_t parametrization;
    uint64_t madeFrom; // digest of what the surface was last made from; not stored
    vn_SurfaceNote left = {};
    vn_SurfaceFrame frame = {}; // stored as far as it is set
};

// The choice of the dialog, and of the surface that was made last; 1: the dialog was accepted
extern int32_t vn_fourSidedParametrization, vn_fourSidedAccepted; // = 3, 1

__VN_FourSidedData *VN_fourSidedDataAllocate();
void VN_fourSidedUpdate(VN_UpdNode *node, float time); // VN_REL_FOUR_SIDED_SURFACE

// Splines in any order and direction. 1 = built; *model null: a new one; 0: why, in message, which holds 67 characters
int vn_createFourSidedPatch(__VN_Model **curves, __VN_Model **model, char *message);

// The same for NURBS curves, one after the other round the surface; interactive: asks, *data new
int vn_createFourSidedNurbs(__VN_Model **curves, __VN_Model **model, char *message, int interactive,
                            __VN_FourSidedData **data);

// Only the frame of a godrond surface: the directions of the first of five NURBS curves, both ways. How the curves are to
// shape it is open, so that its control points lie at the origin: not for any menu yet
int vn_createGodrondSurface(__VN_Model **curves, __VN_Model **model, char *message);
