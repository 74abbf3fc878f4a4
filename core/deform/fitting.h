#pragma once

#include <stdint.h>

#include <vector>

#include "core/system/vector.h"

enum VN_ModelType : int32_t;
class vn_CopiedTogether;
struct __VN_Model;
struct VN_Coordsys;
struct VN_Vector;

// Deformation along a curve or over a surface: the model's Y axis follows the curve, or its XZ plane is spread over the
// surface. A node fitting deforms only the model, a branch fitting also all models below it.

// Deformation along a curve; VN_fittingAllocate creates it
struct VN_SplFitting {
    int32_t active;      // initially 1
    __VN_Model *curve;   // not owned; a spline or NURBS curve
    VN_Coordsys *frames; // owned cache of the frames along the curve (spline.h)
    int32_t nbFrames;    // size of the cache, so that a stale one is noticed
    VN_Vector scaling;   // initially 1, 1, 1
    float rotation;      // about Y, in radians
    VN_Vector translation;
    float fitMatrix[4][4];    // VN_fittingUpdateMatrix computes both matrices from the fields above
    float normalMatrix[4][4]; // for normals
};

// Deformation over a surface; VN_pfittingAllocate creates it, VN_pfittingDispose frees it
struct VN_PtchFitting {
    int32_t active;      // initially 1
    __VN_Model *surface; // not owned; a patch or NURBS surface
    VN_Vector scaling;   // initially 1, 1, 1
    VN_Vector rotation;  // in radians
    VN_Vector translation;
    float fitMatrix[4][4];    // VN_pfittingUpdateMatrix computes both matrices from the fields above
    float normalMatrix[4][4]; // for normals
};

VN_SplFitting *VN_fittingAllocate();
VN_PtchFitting *VN_pfittingAllocate();

// Free a fitting with its f-curves, and set *fitting to null
void VN_fittingDispose(__VN_Model *model, VN_SplFitting **fitting, int branch);
void VN_pfittingDispose(__VN_Model *model, VN_PtchFitting **fitting, int branch);
void VN_fittingUpdateMatrix(VN_SplFitting *fitting);
void VN_pfittingUpdateMatrix(VN_PtchFitting *fitting);

// Put a model, or its branch, at the start of a curve, scaled so that its height is a fifth of the curve's length; or
// on a surface. 0: refused, since the model has such a deformation already, or the curve or surface is empty
int vn_modelFitToCurve(__VN_Model *model, __VN_Model *curve, int branch);
int vn_modelFitToSurface(__VN_Model *model, __VN_Model *surface, int branch);
void vn_deformationCopyFromSetup(__VN_Model *setup, __VN_Model *model, const vn_CopiedTogether &together);

// Finds the box of a branch, in the space of the model, as it is before its deformation over a surface, and with
// beforeCurve also before that along a curve. Lattices act earlier than both
void vn_branchBoxBeforeFitting(__VN_Model *model, bool beforeCurve, VN_Vector *lower, VN_Vector *upper);

std::vector<__VN_Model *> vn_modelsOnSurface(const __VN_Model *surface);
void VN_patchRemoveFitting(__VN_Model *surface); // of the models that lie on `surface`

// Deform a geometry in the space of `owner`, the model that has the fitting, so that the result lies on the curve or
// surface in the world. `target` is `source` itself, or has the same number of points. They ignore `active`, and do
// nothing if the curve has no length or there is no surface. Heights over a surface go along dS/dv x dS/du: to the
// front side of a patch, but to the back of a NURBS surface
void VN_splineFit(VN_SplFitting *fitting, const __VN_Model *owner, VN_ModelType type, void *source,
                  void *target);
void VN_patchFit(VN_PtchFitting *fitting, const __VN_Model *owner, VN_ModelType type, void *source,
                 void *target);

// Returns the position at a distance along the curve, and the moving frame there
void VN_curveDistanceToValueFrenet(VN_SplFitting *fitting, float distance, VN_Vector *position,
                                   VN_Coordsys *frame);

// These deform the model again, after the deformer has changed. branch 1: also all models below
void VN_splineFitTouch(__VN_Model *model, int branch);
void VN_patchFitTouch(__VN_Model *model, int branch);
void VN_postAnimTouch(__VN_Model *model, int branch); // after an evaluation

// Returns 0 if the model had no such fitting. isCurve: a VN_FittingKind
enum VN_FittingKind : int32_t { VN_FITTED_TO_SURFACE, VN_FITTED_TO_CURVE };
int VN_modelRemoveFitting(__VN_Model *model, int isCurve, int branch, int updateDependents = 1);
void vn_freezeSplineFitting(int branch);
void vn_freezePatchFitting(int branch);
