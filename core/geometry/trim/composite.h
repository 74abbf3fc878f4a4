#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

struct CompositeCurve;
struct VN_Dpoint2D;
struct VN_NurbsCompCrv;
struct VN_NurbsSrf;
struct VN_trimLine;
struct __VN_NurbsCrv;
struct nurbsBbox;

// trim loop or projected curve. Made with VN_calloc, freed by VN_nurbsCompDispose
struct VN_NurbsCompCrv {
    int16_t boundary; // 1 keeps the inside, 0 hole or projected
    int32_t count;
    __VN_NurbsCrv **curves; // owned, in (u, v): x = u, y = v
    VN_trimLine *trimLine;  // owned, null until VN_trimCrvToLineUpdate
    int32_t auxCount;       // samples, by vn_nurbsSrfSampleTrims
    VN_Dpoint2D *aux;       // owned; (u, v)
};

struct nurbsBbox {
    VN_DblPnt min, max; // empty = +-3.4028234663852886e38
};

struct CompositeCurve {
    nurbsBbox bbox;
    __VN_NurbsCrv *curve; // owned, linear
    int32_t hole;
    int32_t order; // wanted
    int32_t index; // stored trim it stands for, -1 new
    int32_t flags; // as CurveInter
};

void VN_nurbsCompDispose(VN_NurbsCompCrv **composite);               // with curves, trim line and samples
VN_NurbsCompCrv *VN_nurbsCompCopy(const VN_NurbsCompCrv *composite); // its curves; the rest is made anew
VN_NurbsCompCrv *VN_nurbsCompFromCurve(const __VN_NurbsCrv *curve);  // of one copy, no boundary

// new open curve, knots set, points at 0
__VN_NurbsCrv *VN_nurbsCompGetOpenNC(int nbPoints, int order, int steps);

// new array of new (u, v) polylines, as the next two; `order` is the source's: read their points,
// do not evaluate them
__VN_NurbsCrv **VN_nurbsSrfGetTrimCrv(VN_NurbsSrf *srf, int *count);
__VN_NurbsCrv **VN_nurbsSrfGetProjCrv(VN_NurbsSrf *srf, int *count);

// trims without what runs along the border; null for none
__VN_NurbsCrv **VN_nurbsTrimRemvPtsOnBorder(VN_NurbsSrf *srf, int *count);

// new 3D curve along one of such an array
__VN_NurbsCrv *VN_nurbsSrfExtractTrimCurve(VN_NurbsSrf *srf, int index, __VN_NurbsCrv **curves);

// index in the surface's curveList2
void VN_nurbsSrfHighlightTrimCurve(VN_NurbsSrf *srf, int index, int on, int exclusive);

// curves of VN_nurbsTrimRemvPtsOnBorder; 0 = failed, trims unchanged
int VN_nurbsNoBorderTrimDelete(VN_NurbsSrf *srf, __VN_NurbsCrv **curves, int index);
int VN_nurbsProjectedCurveDelete(VN_NurbsSrf *srf, int index); // likewise
void VN_trimCrvToLineUpdate(VN_NurbsCompCrv *composite);       // its trim line, after points changed
void vn_nurbsSrfSampleTrims(VN_NurbsSrf *srf);                 // fills `aux` of every trim
