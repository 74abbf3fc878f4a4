#pragma once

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

// What is drawn on a NURBS surface: the loops that trim it and the curves projected onto it, in its (u, v) plane, with
// x = u, y = v, z = 0 and w = 1. A trim loop has the region that it keeps on its left: boundaries turn left, holes
// right.

// Trim loop or projected curve, as a surface stores it. Made with VN_calloc, freed by VN_nurbsCompDispose
struct VN_NurbsCompCrv {
    int16_t boundary; // 1 keeps the inside; 0 a hole, or projected
    int32_t count;
    __VN_NurbsCrv **curves; // owned; one goes on where the one before it ends
    VN_trimLine *trimLine;  // owned, null until VN_trimCrvToLineUpdate
    int32_t auxCount;       // samples, by vn_nurbsSrfSampleTrims
    VN_Dpoint2D *aux;       // owned; (u, v)
};

// Box in (u, v); z says nothing
struct nurbsBbox {
    VN_DblPnt min, max; // empty = +-3.4028234663852886e38
};

// A loop while trims are put together
struct CompositeCurve {
    nurbsBbox bbox;
    __VN_NurbsCrv *curve; // owned, linear
    int32_t hole;
    int32_t order; // wanted for the final curve
    int32_t index; // = -1; the surface's trim that it stands for, -1 new
    int32_t flags; // as CurveInter
};

// ---- Stored curves

void VN_nurbsCompDispose(VN_NurbsCompCrv **composite);               // with curves, trim line and samples
void vn_delTrimLine(VN_trimLine *line);                              // null is fine
VN_NurbsCompCrv *VN_nurbsCompCopy(const VN_NurbsCompCrv *composite); // its curves; the rest is made anew
VN_NurbsCompCrv *VN_nurbsCompFromCurve(const __VN_NurbsCrv *curve);  // of one copy, no boundary

// ---- Loops in the making

// takes the curve over, unless the result is null
CompositeCurve *vn_nurbsCompositeCurveCreate(__VN_NurbsCrv *curve, nurbsBbox bbox, int hole);
void vn_nurbsCompositeCurveDestroy(void **composite); // release callback
void vn_nurbsCompositeCurveDump(void *composite, FILE *file);

// New curves with knots and all points at 0. nbPoints is at least the order
__VN_NurbsCrv *VN_nurbsCompGetOpenNC(int nbPoints, int order, int steps);
__VN_NurbsCrv *VN_nurbsCompGetClosedNC(int nbPoints, int order, int steps);

// 1 = on one of the four lines that bound the domain, also beyond its corners
int vn_nurbsCompositeCurvePointOnBorder(VN_DblPnt point, nurbsBbox domain);

// 1 = all control points are. A cut from border to border without points between passes too: whoever looks for the
// loop round the whole domain compares box and area as well
int VN_nurbsSrfCrvOnBorder(const VN_NurbsSrf *srf, const __VN_NurbsCrv *curve);
int vn_nurbsCompCurveInCurve(void *a, void *b); // CompositeCurve a lies inside b; orders a GenTree

// ---- The curves of a surface

// new array of new (u, v) polylines; `order` is the source's: read their points,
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
int VN_nurbsProjectedCurveDelete(VN_NurbsSrf *srf, int index); // 0 = failed, the curves are unchanged
void VN_trimCrvToLineUpdate(VN_NurbsCompCrv *composite);       // its trim line, after points changed

// The other way: one linear curve, and which side is kept, from the closed trim line of a new record. 0 = no memory
int vn_convertTrimLineToTrimCrv(VN_NurbsCompCrv *composite);
void vn_nurbsSrfSampleTrims(VN_NurbsSrf *srf); // fills `aux` of every trim
