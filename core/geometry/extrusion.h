#pragma once

#include <stdint.h>

enum VN_ExtrudeAxis : int32_t;
enum VN_SplineType : int32_t;
struct VN_BevelCorner;
struct VN_Mesh;
struct VN_NurbsSrf;
struct VN_Patch;
struct VN_Spline;
struct VN_UpdNode;
struct __VN_ExtrusionData;
struct __VN_NurbsCrv;
struct __VN_RepetitionData;

// Relation data: zero-filled, with the defaults below; freed with free

// VN_REL_EXTRUDED_SURFACE. VN_extrusionDataAllocate
struct __VN_ExtrusionData {
    int16_t CLOSE;       // cap the ends
    float DEPTH;         // = 1
    int32_t STEP;        // = 5
    int32_t SUBDIVISION; // = 5
    int32_t SIMPLE;      // = 2; VN_ExtrudeAxis
    int16_t IS_PATCH;    // = 0 polygons; else a surface
    int32_t SPL_TYPE;    // patch: VN_SplineType; NURBS: degree 1 to 3
    int16_t BEVEL;
    int16_t NB_BEVEL;                            // = 3
    float RADIUS;                                // = 0.25
    int16_t BEVEL_TOP, BEVEL_SIDE, BEVEL_BOTTOM; // = 1
    __VN_RepetitionData *repetition;             // not stored; the command owns it and frees it first
    int16_t pathAtPolygons;                      // not stored
    int32_t EXTRU_STEP;                          // = 3
};

struct VN_BevelCorner {
    int32_t wallIndex, wallCount, insetIndex, insetCount;
};

// PATH: along a path, only stored
enum VN_ExtrudeAxis : int32_t { VN_EXTRUDE_X, VN_EXTRUDE_Y, VN_EXTRUDE_Z, VN_EXTRUDE_PATH };

__VN_ExtrusionData *VN_extrusionDataAllocate();
void VN_extrusionUpdate(VN_UpdNode *node, float time); // VN_REL_EXTRUDED_SURFACE

// axis 0 X, 1 Y, 2 Z; along V
VN_NurbsSrf *VN_nurbsExtrudeToNurbs(__VN_NurbsCrv *profile, int degree, float depth, int steps, int axis,
                                    int vSteps);

// type of the new direction, which is U
VN_Patch *VN_splineExtrudeToPatch(VN_Spline *profile, VN_SplineType type, float depth, int steps, int axis,
                                  int uSteps);

// null also beyond VN_nbPolMax
VN_Mesh *VN_meshExtrudeSplineOnSpline(VN_Spline *profile, int subdivision, VN_Spline *path, int steps,
                                      int caps);
