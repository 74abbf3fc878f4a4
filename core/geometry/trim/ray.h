#pragma once

#include <stdint.h>

#include "core/system/vector.h"

enum VN_RaySrfStatusType : int32_t;
struct CurveOrient;
struct GenList;
struct Inter;
struct Ray;
struct VN_Dvector;
struct __VN_NurbsCrv;

// vn_nurbsRayDestroy; Trim.rayList owns
struct Ray {
    VN_DblPnt origin;
    VN_Dvector direction;
    double param; // on worldCrv
    VN_DblPnt curvePoint;
    int32_t noInter;
    GenList *inters; // owned, Inter by rising t; null = none yet
    uint32_t pointFlags;
    uint32_t flags;
};

// owned by its ray
struct Inter {
    VN_DblPnt point;
    VN_Dvector normal;
    double u, v;
    Ray *ray; // null in a copy
    double t;
    int32_t inCurve;
    // 0x1, 0x2, 0x4, 0x8 at uStart, uEnd, vStart, vEnd; 0x10, 0x20, 0x40, 0x80 the link to the next
    // hit crosses the seam from there; 0x100, 0x200 on an open U, V border; 0x400, 0x800 crosses the
    // U, V seam
    uint32_t flags;
    double uUnwrapped, vUnwrapped;
    double span; // to the next hit; -1 new
    uint32_t pointFlags;
    Inter *prev, *next; // the chain
};

// a chain
struct CurveOrient {
    Inter *head, *tail;
    int32_t noSamples;
    int32_t closed;
    Inter *uMin, *uMax, *vMin, *vMax;
    __VN_NurbsCrv *linearCrv; // not owned
    uint32_t flags;           // 0x1 excluded, not drawn; 0x400, 0x800 a seam mark
};

// 4 inside the clipping only, 5 ray along the surface or too many hits; all but DONE are failures
enum VN_RaySrfStatusType : int32_t {
    VN_RAYSRF_NOTHING,
    VN_RAYSRF_DONE,
    VN_RAYSRF_NO_MEMORY,
    VN_RAYSRF_CLIPPING_ONLY = 4,
    VN_RAYSRF_ALONG_SURFACE
};
