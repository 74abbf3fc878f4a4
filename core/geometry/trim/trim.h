#pragma once

#include <stdint.h>

#include "core/system/vector.h"

enum surfaceOpType : int32_t;
enum trimCoordType : int32_t;
enum trimOpType : int32_t;
enum trimProjType : int32_t;
struct GenList;
struct GenTree;
struct Trim;
struct VN_Dvector;
struct VN_NurbsSrf;
struct VN_UpdNode;
struct __VN_NurbsCrv;
struct __VN_TrimmingData;

enum surfaceOpType : int32_t { surfaceOpProject, surfaceOpTrim };
enum trimProjType : int32_t { trimProjParallel, trimProjPerspective };
enum trimCoordType : int32_t { trimCoordGlobal, trimCoordCurve, trimCoordSurface };
enum trimOpType : int32_t { trimOpHole, trimOpIntersection, trimOpUnion };
// data of VN_REL_TRIM_OR_PROJECTION, one a curve. VN_trimmingDataAllocate, VN_trimmingDataDispose; the relation
// owns it
struct __VN_TrimmingData {
    trimProjType projMethod;
    VN_Dvector paraAxis;     // =
    VN_DblPnt perspAxis;     // =
    trimCoordType coordType; // = 2
    trimOpType trimRegion;
    int32_t nbProjCurve;
    int16_t *projCurve;         // owned; 1 = chain excluded
    surfaceOpType surfOperator; // = 1
};

// one operation. VN_nurbsTrimCreateP, VN_nurbsTrimDestroy
struct Trim {
    VN_NurbsSrf *srf;
    GenTree **bezTree;                        // = address of a surface's bezPatches; set right after creation
    __VN_NurbsCrv *crv;                       // the caller's
    __VN_NurbsCrv *worldCrv;                  // owned copy in world space, noStep = step
    GenList *rayList;                         // owned, Ray; list flag 0x1 = some ray has no hit
    GenList *orientList;                      // owned, CurveOrient
    GenList *newInterList, *oldInterList;     // owned, CurveInter
    GenList *interCrvList;                    // owned, __VN_NurbsCrv
    GenList *compList, *holeCompList;         // owned, CompositeCurve
    GenList *openInterList, *borderInterList; // owned, CurveInter
    GenTree *nestTree;                        // owned, data those of orientList
    trimOpType trimOp;
    trimProjType projType;
    trimCoordType coordType;
    VN_DblPnt center;         // world
    VN_Dvector direction;     // world, not normalised
    __VN_NurbsCrv *sampleCrv; // owned, worldCrv flattened; its knots are parameters
    float srfMatrix[4][4], crvMatrix[4][4];
    int32_t step; // at least 1
    surfaceOpType surfaceOp;
};

__VN_TrimmingData *VN_trimmingDataAllocate();
void VN_trimmingDataDispose(__VN_TrimmingData **data);
void VN_trimUpdate(VN_UpdNode *node, float time); // VN_REL_TRIM_OR_PROJECTION
Trim *VN_nurbsTrimCreateP(VN_NurbsSrf *srf, __VN_NurbsCrv *crv, trimOpType op, trimProjType proj,
                          trimCoordType coord, VN_DblPnt eye, VN_Dvector dir, const float srfM[4][4],
                          const float crvM[4][4], int step, surfaceOpType kind);
int VN_nurbsTrimTrim(Trim *trim); // 1 = result stored on the surface; set trim->bezTree before
void VN_nurbsTrimDestroy(Trim **trim);
