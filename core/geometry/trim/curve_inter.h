#pragma once

#include <stdint.h>

#include "core/geometry/trim/composite.h"
#include "core/system/vector.h"

struct CurveInter;
struct GenList;
struct GenListElem;
struct SegInter;
struct UvMonSeg;
struct __VN_NurbsCrv;
struct nurbsBbox;

struct CurveInter {
    GenList *segList; // owned, SegInter
    nurbsBbox bbox;
    GenList *uvMonList; // owned, UvMonSeg
    int32_t hole, closed;
    int32_t order, steps; // for the fitted curve
    int32_t trimIndex;    // -1 new
    uint32_t flags;       // 0x8 cut at crossings, 0x10 new or crossed a new one
};

struct SegInter {
    VN_DblPnt start, end;
    double startKnot, endKnot;     // spans
    uint32_t startFlags, endFlags; // the points' flags
    nurbsBbox bbox;
    GenListElem *enteredFrom, *exitsTo; // at crossings
    CurveInter *owner;
    uint32_t flags; // 0x1 turns in u, 0x2 in v, 0x4 walked
};

struct UvMonSeg {
    nurbsBbox bbox;
    GenListElem *startElem, *endElem;
};

// new linear curve through all; its knots are SPANS
__VN_NurbsCrv *vn_nurbsCurveInterBldLinFromComp(__VN_NurbsCrv **curves, int count, int *maxOrder);
