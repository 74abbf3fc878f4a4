#pragma once

#include <stdint.h>

#include "core/construction/live_surface.h"
#include "core/construction/surface_frame.h"
#include "core/geometry/revolution/axis.h"

enum VN_SplineType : int32_t;
struct VN_NurbsSrf;
struct VN_Patch;
struct VN_Spline;
struct VN_UpdNode;
struct __VN_Model;
struct __VN_NurbsCrv;

// Revolves a contour about an axis to a solid: polygons or surfaces, with caps if it isn't a full turn. The contour
// is a spline, a NURBS curve or a face with holes. The solid follows its curves by VN_REL_REVOLVED_SURFACE;
// surface_frame.h tells where it is built.

// The data of the relation. Allocate with VN_revolutionDataAllocate, release with free.
struct __VN_RevolutionData {
    int16_t CLOSE;         // cap the ends
    float DEGREE;          // = 1; radians
    int32_t STEP;          // = 5
    int32_t AXIS;          // = 1; VN_RevolAxis
    int32_t SUBDIVISION;   // = 5; for polygons, pieces per segment of a curved spline
    int16_t IS_PATCH;      // = 0; 0: polygons, else surfaces
    int32_t SPL_TYPE;      // = 1; patch: VN_SplineType; NURBS: degree 1 to 3
    int32_t REVOL_SUB;     // = 3; display steps of a surface
    int32_t OUTWARDS;      // = 1; as in __VN_ExtrusionData
    int32_t OPEN_OUTWARDS; // = 1; the same for open contours that start and end on the axis; 0 in older files

    // Not stored
    uint64_t madeFrom;      // digest of what the solid was last made from
    int32_t refused;        // 1: the user was told why the solid can't be made
    int32_t nbSurfaces = 0; // as in __VN_ExtrusionData
    vn_SurfaceNote lastNote = {};
    vn_SurfaceFrame frame = {}; // stored only if set
};

__VN_RevolutionData *VN_revolutionDataAllocate();
void VN_revolutionUpdate(VN_UpdNode *node, float time); // VN_REL_REVOLVED_SURFACE

// Computes the axis of a revolution. kind: a VN_RevolAxis. A curve as the axis stands for the line through its first
// two points in the world, without phantom keys. Returns false if these points give no direction, or if there is no
// such kind.
bool vn_modelRevolutionAxis(int kind, const __VN_Model *axisModel, vn_RevolutionAxis *axis);

// angle: radians. axisModel: for axes above VN_REVOL_Z. correction: a vn_RevolvedRadius.
VN_Patch *VN_splineRevolutionToPatch(VN_Spline *profile, VN_SplineType type, int steps, float angle, int axis,
                                     __VN_Model *axisModel, int correction, int uSteps);

// Reverses the profile, so pass a copy.
VN_NurbsSrf *VN_revolveNurbs(__VN_NurbsCrv *profile, int steps, int degree, float angle, int axis,
                             __VN_Model *axisModel, int correction, int uSteps);
