#pragma once

#include <stdint.h>

#include <vector>

#include "core/system/vector.h"

enum VN_ModelType : int32_t;
struct __VN_Model;
struct VN_Coordsys;
struct VN_Vector;

// Deformation along a curve and over a surface: a model bends with the curve, its Y axis lying along it, or its XZ
// plane is spread over the surface. A node fitting deforms the model alone, a branch fitting all below it too.

// deformation along a curve. VN_fittingAllocate
struct VN_SplFitting {
    int32_t active;      // = 1
    __VN_Model *curve;   // spline or NURBS curve, not owned
    VN_Coordsys *frames; // (spline.h): owned cache
    int32_t nbFrames;    // mends reads past an old cache
    VN_Vector scaling;   // = 1, 1, 1
    float rotation;      // about Y, radians
    VN_Vector translation;
    float fitMatrix[4][4];    // = identity; VN_fittingUpdateMatrix rebuilds both
    float normalMatrix[4][4]; // = identity
};

// deformation over a surface. VN_pfittingAllocate; VN_pfittingDispose
struct VN_PtchFitting {
    int32_t active;      // = 1
    __VN_Model *surface; // patch or NURBS surface, not owned
    VN_Vector scaling;   // = 1, 1, 1
    VN_Vector rotation;  // radians
    VN_Vector translation;
    float fitMatrix[4][4];    // = identity; VN_pfittingUpdateMatrix rebuilds both
    float normalMatrix[4][4]; // = identity
};

VN_SplFitting *VN_fittingAllocate();   // new
VN_PtchFitting *VN_pfittingAllocate(); // new

// with its f-curves; clears
void VN_fittingDispose(__VN_Model *model, VN_SplFitting **fitting, int branch);
void VN_pfittingDispose(__VN_Model *model, VN_PtchFitting **fitting, int branch);
void VN_fittingUpdateMatrix(VN_SplFitting *fitting);
void VN_pfittingUpdateMatrix(VN_PtchFitting *fitting);

// Puts a model, or its branch, where the curve begins, so that its height takes a fifth of the length; or on the surface. 0
// refused: it lies on one already, or there is nothing to lie on
int vn_modelFitToCurve(__VN_Model *model, __VN_Model *curve, int branch);
int vn_modelFitToSurface(__VN_Model *model, __VN_Model *surface, int branch);
void vn_deformationCopyFromSetup(__VN_Model *setup, __VN_Model *model);

// All models on this surface, and an end of their fittings there
std::vector<__VN_Model *> vn_modelsOnSurface(const __VN_Model *surface);
void VN_patchRemoveFitting(__VN_Model *surface);

// One geometry or two of the same counts, in the space of the model that has the fitting: wherever that stands, the points
// come to lie on the curve or surface. Does not test active. Nothing is done without a curve that has a length, or without a
// surface. Over a surface heights go along dS/dv x dS/du: out of a patch that is seen, behind a NURBS surface
void VN_splineFit(VN_SplFitting *fitting, const __VN_Model *owner, VN_ModelType type, void *source,
                  void *target);
void VN_patchFit(VN_PtchFitting *fitting, const __VN_Model *owner, VN_ModelType type, void *source,
                 void *target);

// The place at a distance along the curve, and the frame that moves along it
void VN_curveDistanceToValueFrenet(VN_SplFitting *fitting, float distance, VN_Vector *position,
                                   VN_Coordsys *frame);
void VN_splineFitTouch(__VN_Model *model, int branch);
void VN_patchFitTouch(__VN_Model *model, int branch);
void VN_postAnimTouch(__VN_Model *model, int branch); // end of an evaluation
int VN_modelRemoveFitting(__VN_Model *model, int isCurve, int branch, int updateDependents); // 1 removed
void vn_freezeSplineFitting(int branch);
void vn_freezePatchFitting(int branch);
