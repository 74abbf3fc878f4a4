#pragma once

#include <stdint.h>

#include "core/construction/live_surface.h"
#include "core/construction/surface_frame.h"
#include "core/geometry/extrusion/extrude.h"

struct VN_UpdNode;
struct __VN_RepetitionData;

// Extrudes a contour along an axis or a path to a solid: polygons, plain or with bevelled edges, or surfaces, with or
// without caps. The contour is a spline, a NURBS curve or a face with holes. The solid follows its curves by
// VN_REL_EXTRUDED_SURFACE; surface_frame.h tells where it is built.

// The data of the relation. Allocate with VN_extrusionDataAllocate, release with free.
struct __VN_ExtrusionData {
    int16_t CLOSE;                               // cap the ends
    float DEPTH;                                 // = 1; may be negative
    int32_t STEP;                                // = 5; steps; along a curved path, samples per segment
    int32_t SUBDIVISION;                         // = 5; for polygons, pieces per segment of a curved spline
    int32_t SIMPLE;                              // = 2; VN_ExtrudeAxis
    int16_t IS_PATCH;                            // = 0; 0: polygons, else surfaces
    int32_t SPL_TYPE;                            // patch: VN_SplineType; NURBS: degree 1 to 3
    int16_t BEVEL;                               // only for closed contours along an axis; always with caps
    int16_t NB_BEVEL;                            // = 3; steps per quarter turn
    float RADIUS;                                // = 0.25
    int16_t BEVEL_TOP, BEVEL_SIDE, BEVEL_BOTTOM; // = 1
    int32_t EXTRU_STEP;                          // = 3; display steps of a surface
    int32_t OUTWARDS;    // = 1: faces outwards whatever the direction of a closed contour; 0 in older files
    int32_t WHOLE_EDGES; // = 1: bevels round whole edges and right angles; 0 in older files

    // Not stored
    __VN_RepetitionData *repetition; // owned by the command, which frees it first
    int16_t pathAtPolygons;          // for polygons of a mesh: the path starts at each polygon's centre
    uint64_t madeFrom;      // digest of what the solid was last made from
    int32_t refused;        // 1: the user was told why the solid can't be made
    int32_t nbSurfaces = 0; // among the children of a solid of several parts; 0: not made since loading
    vn_SurfaceNote lastNote = {};
    vn_SurfaceFrame frame = {}; // stored only if set
};

__VN_ExtrusionData *VN_extrusionDataAllocate();
void VN_extrusionUpdate(VN_UpdNode *node, float time); // VN_REL_EXTRUDED_SURFACE
