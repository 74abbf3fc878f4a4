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

// A contour turns about an axis and becomes a solid: polygons or surfaces, with caps where it doesn't go all the way round.
// It is a spline, a NURBS curve or a face with holes. The solid follows its curves by VN_REL_REVOLVED_SURFACE: where
// they stand, not where it was put itself (surface_frame.h).

// Data of the relation. VN_revolutionDataAllocate, free
struct __VN_RevolutionData {
    int16_t CLOSE;       // cap the ends
    float DEGREE;        // = 1; radians
    int32_t STEP;        // = 5
    int32_t AXIS;        // = 1; VN_RevolAxis
    int32_t SUBDIVISION; // = 5; of a curved spline for polygons, pieces a segment
    int16_t IS_PATCH;    // = 0 polygons; else a surface
    int32_t SPL_TYPE;    // = 1; patch: VN_SplineType; NURBS: degree 1 to 3
    int32_t REVOL_SUB;   // = 3; display steps of a surface
    int32_t OUTWARDS;    // = 1; as that of an extrusion
    int32_t
        OPEN_OUTWARDS; // = 1; the same of open contours that begin and end on the axis, which older files don't know

    // Not stored
    uint64_t madeFrom;      // digest of what the solid was last made from
    int32_t refused;        // the user knows why it can't be made
    int32_t nbSurfaces = 0; // as that of an extrusion
    vn_SurfaceNote left = {};
    vn_SurfaceFrame frame = {}; // stored as far as it is set
};

__VN_RevolutionData *VN_revolutionDataAllocate();
void VN_revolutionUpdate(VN_UpdNode *node, float time); // VN_REL_REVOLVED_SURFACE

// The line that a model shows: of a curve, in the world, the one through its first two points; keys that only shape its ends don't
// count. False: it has no two points that tell a direction, or there is no such kind
bool vn_modelRevolutionAxis(int kind, const __VN_Model *axisModel, vn_RevolutionAxis *axis);

// radians; axisModel for axes above 2
VN_Patch *VN_splineRevolutionToPatch(VN_Spline *profile, VN_SplineType type, int steps, float angle, int axis,
                                     __VN_Model *axisModel, int correction, int uSteps);

// reverses the profile: pass a copy
VN_NurbsSrf *VN_revolveNurbs(__VN_NurbsCrv *profile, int steps, int degree, float angle, int axis,
                             __VN_Model *axisModel, int correction, int uSteps);
