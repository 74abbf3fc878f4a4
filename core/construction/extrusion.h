#pragma once

#include <stdint.h>

#include "core/construction/live_surface.h"
#include "core/construction/surface_frame.h"
#include "core/geometry/extrusion/extrude.h"

struct VN_UpdNode;
struct __VN_RepetitionData;

// A contour moves along an axis or a path and becomes a solid: polygons, plain or with bevelled edges, or surfaces, with
// or without caps. It is a spline, a NURBS curve or a face with holes. The solid follows its curves by
// VN_REL_EXTRUDED_SURFACE: where they stand, not where it was put itself (surface_frame.h).

// Data of the relation. VN_extrusionDataAllocate, free
struct __VN_ExtrusionData {
    int16_t CLOSE;                               // cap the ends
    float DEPTH;                                 // = 1; may be negative
    int32_t STEP;                                // = 5; along a curved path, samples a segment
    int32_t SUBDIVISION;                         // = 5; of a curved spline for polygons, pieces a segment
    int32_t SIMPLE;                              // = 2; VN_ExtrudeAxis
    int16_t IS_PATCH;                            // = 0 polygons; else a surface
    int32_t SPL_TYPE;                            // patch: VN_SplineType; NURBS: degree 1 to 3
    int16_t BEVEL;                               // only closed contours along an axis; always capped
    int16_t NB_BEVEL;                            // = 3; steps to a quarter turn
    float RADIUS;                                // = 0.25
    int16_t BEVEL_TOP, BEVEL_SIDE, BEVEL_BOTTOM; // = 1
    int32_t EXTRU_STEP;                          // = 3; display steps of a surface
    int32_t
        OUTWARDS; // = 1: it looks outwards however a closed contour was drawn; 0 in files that don't know it

    // Not stored
    __VN_RepetitionData *repetition; // the command owns it and frees it first
    int16_t pathAtPolygons;
    uint64_t madeFrom;      // digest of what the solid was last made from
    int32_t refused;        // the user knows why it can't be made
    int32_t nbSurfaces = 0; // among the sons of a solid of several parts; 0: not made since it was loaded
    vn_SurfaceNote left = {};
    vn_SurfaceFrame frame = {}; // stored as far as it is set
};

__VN_ExtrusionData *VN_extrusionDataAllocate();
void VN_extrusionUpdate(VN_UpdNode *node, float time); // VN_REL_EXTRUDED_SURFACE
