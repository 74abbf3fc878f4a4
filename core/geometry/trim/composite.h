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

// Curves on a NURBS surface: trim loops and projected curves. They lie in the (u, v) plane of the surface, with x = u,
// y = v, z = 0 and w = 1. A trim loop has the region that is kept on its left: boundaries turn left, holes turn right.

// A trim loop or projected curve of a surface. Allocated with VN_calloc, freed by VN_nurbsCompDispose
struct VN_NurbsCompCrv {
    int16_t boundary; // 1: keeps the inside; 0: a hole or a projected curve
    int32_t count;
    __VN_NurbsCrv **curves; // owned; each starts where the one before ends
    VN_trimLine *trimLine;  // owned; null until VN_trimCrvToLineUpdate is called
    int32_t auxCount;       // number of samples, made by vn_nurbsSrfSampleTrims
    VN_Dpoint2D *aux;       // owned; the samples in (u, v)
};

// A bounding box in (u, v); z isn't used
struct nurbsBbox {
    VN_DblPnt min, max; // when empty: +-3.4028234663852886e38
};

// A temporary loop, for putting trims together
struct CompositeCurve {
    nurbsBbox bbox;
    __VN_NurbsCrv *curve; // owned; linear
    int32_t hole;
    int32_t order; // the order that the final curve should have
    int32_t index; // = -1; the surface's trim from which it comes; -1: a new loop
    int32_t flags; // the flags of CurveInter
};

// ---- Stored curves

void VN_nurbsCompDispose(VN_NurbsCompCrv **composite);               // also its curves, trim line and samples
void vn_delTrimLine(VN_trimLine *line);                              // `line` may be null
VN_NurbsCompCrv *VN_nurbsCompCopy(const VN_NurbsCompCrv *composite); // copies only the curves
VN_NurbsCompCrv *VN_nurbsCompFromCurve(const __VN_NurbsCrv *curve);  // with a copy of the curve; boundary = 0

// ---- Temporary loops

// Takes over the curve, unless it returns null
CompositeCurve *vn_nurbsCompositeCurveCreate(__VN_NurbsCrv *curve, nurbsBbox bbox, int hole);
void vn_nurbsCompositeCurveDestroy(void **composite); // release callback for lists
void vn_nurbsCompositeCurveDump(void *composite, FILE *file);

// Return new curves with knots and all points at 0. By default they are linear. nbPoints must be at least the order
__VN_NurbsCrv *VN_nurbsCompGetOpenNC(int nbPoints, int order = 2, int steps = 1);
__VN_NurbsCrv *VN_nurbsCompGetClosedNC(int nbPoints, int order = 2, int steps = 1);

// Returns 1 if the point lies on one of the four lines through the sides of the domain, which extend beyond its corners
int vn_nurbsCompositeCurvePointOnBorder(VN_DblPnt point, nurbsBbox domain);

// Returns 1 if all control points lie on the border. This is also true of a straight cut from border to border without
// points in between. To recognise the loop around the whole domain, compare the bounding box and the area, too
int VN_nurbsSrfCrvOnBorder(const VN_NurbsSrf *srf, const __VN_NurbsCrv *curve);
int vn_nurbsCompCurveInCurve(void *a, void *b); // 1: CompositeCurve a lies inside b; sorts a GenTree

// ---- The curves of a surface

// Return a new array of new (u, v) polylines. Their `order` is that of the source, so read their points, but don't
// evaluate them
__VN_NurbsCrv **VN_nurbsSrfGetTrimCrv(VN_NurbsSrf *srf, int *count);
__VN_NurbsCrv **VN_nurbsSrfGetProjCrv(VN_NurbsSrf *srf, int *count);

// Returns the parts of the trims that don't run along the border, or null if there are none
__VN_NurbsCrv **VN_nurbsTrimRemvPtsOnBorder(VN_NurbsSrf *srf, int *count);

// Returns a new curve in space for one curve of such an array
__VN_NurbsCrv *VN_nurbsSrfExtractTrimCurve(VN_NurbsSrf *srf, int index, __VN_NurbsCrv **curves);

// `index` is that of the curve in the surface's curveList2. exclusive: first ends the highlight that was set last
void VN_nurbsSrfHighlightTrimCurve(VN_NurbsSrf *srf, int index, int on, int exclusive);

// `curves` comes from VN_nurbsTrimRemvPtsOnBorder. 0: failed, the trims are unchanged
int VN_nurbsNoBorderTrimDelete(VN_NurbsSrf *srf, __VN_NurbsCrv **curves, int index);
int VN_nurbsProjectedCurveDelete(VN_NurbsSrf *srf, int index); // 0: failed, the curves are unchanged
void VN_trimCrvToLineUpdate(VN_NurbsCompCrv *composite);       // updates its trim line after points moved

// The reverse: makes one linear curve, and sets `boundary`, from the closed trim line of a new record. 0: no memory
int vn_convertTrimLineToTrimCrv(VN_NurbsCompCrv *composite);
void vn_nurbsSrfSampleTrims(VN_NurbsSrf *srf); // sets `aux` of each trim
