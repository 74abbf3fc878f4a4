/*
 * Declares the settings of a revolved surface and the functions that compute one as a patch or as
 * a NURBS surface.
 */
#pragma once

#include <stdint.h>

// An enum can only be declared ahead like this with a fixed underlying type, and its definition
// must repeat the same type.
enum VN_RevolAxis : int32_t;
enum VN_SplineType : int32_t;
struct VN_NurbsSrf;
struct VN_Patch;
struct VN_Spline;
struct VN_UpdNode;
struct __VN_Model;
struct __VN_NurbsCrv;
struct __VN_RevolutionData;

// VN_REL_REVOLVED_SURFACE. VN_revolutionDataAllocate
struct __VN_RevolutionData {
    int16_t CLOSE;
    float DEGREE;        // = 1; radians
    int32_t STEP;        // = 5
    // Default 1 is VN_REVOL_Y.
    int32_t AXIS;        // = 1; VN_RevolAxis
    int32_t SUBDIVISION; // = 5
    int16_t IS_PATCH;
    int32_t SPL_TYPE;  // = 1
    int32_t REVOL_SUB; // = 3
};

// The order matters: a kind above VN_REVOL_Z is taken to be a curve.
enum VN_RevolAxis : int32_t { VN_REVOL_X, VN_REVOL_Y, VN_REVOL_Z, VN_REVOL_NEW_CURVE, VN_REVOL_PICKED_CURVE };

__VN_RevolutionData *VN_revolutionDataAllocate();
void VN_revolutionUpdate(VN_UpdNode *node, float time); // VN_REL_REVOLVED_SURFACE

// radians; axisModel for axes above 2
VN_Patch *VN_splineRevolutionToPatch(VN_Spline *profile, VN_SplineType type, int steps, float angle, int axis,
                                     __VN_Model *axisModel, int correction, int uSteps);

// STEPS FIRST; reverses the profile: pass a copy
VN_NurbsSrf *VN_revolveNurbs(__VN_NurbsCrv *profile, int steps, int degree, float angle, int axis,
                             __VN_Model *axisModel, int correction, int uSteps);
