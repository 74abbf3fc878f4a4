/*
 * Creates, copies and frees the records of NURBS curves and surfaces. A copy starts as an
 * assignment of the whole record; pointers that it must not share are then replaced by new arrays
 * or cleared. If memory runs out, a curve ends up with smaller counts, whereas a surface without
 * its knots or points isn't returned at all. Display lines are a cache: they aren't copied, and
 * the functions that change trims drop them.
 */
#include "core/geometry/nurbs/nurbs_span.h"

#include <algorithm>
#include <stdlib.h>

#include "core/geometry/curve_followers.h"
#include "core/geometry/nurbs/nurbs_lines.h"
#include "core/geometry/patch.h"
#include "core/geometry/trim/bezier_tree.h"
#include "core/geometry/trim/composite.h"
#include "core/system/alloc.h"
#include "core/system/genlist.h"

VN_NurbsPoint *VN_nurbsPointsAllocate(int count)
{
    if (count <= 0)
        return nullptr;

    auto *points = static_cast<VN_NurbsPoint *>(VN_calloc(count, sizeof(VN_NurbsPoint)));
    // Reading a position divides by w, so the zero from VN_calloc would not do as a weight.
    for (int i = 0; points && i < count; ++i)
        points[i].w = 1.0;
    return points;
}

double *vn_knotsAllocate(int count)
{
    return count > 0 ? static_cast<double *>(VN_calloc(count, sizeof(double))) : nullptr;
}

// --- curves

__VN_NurbsCrv *VN_nurbsCrvAllocate()
{
    auto *curve = static_cast<__VN_NurbsCrv *>(VN_calloc(1, sizeof(__VN_NurbsCrv)));
    if (!curve)
        return nullptr;

    curve->dir.order = 4;
    curve->curveDraw = 1;
    curve->noStep = 10;
    return curve;
}

template <class T>
static T *copyArray(const T *from, int count)
{
    if (!from || count <= 0)
        return nullptr;
    T *copy = static_cast<T *>(VN_malloc(count * sizeof(T)));
    if (copy)
        std::copy_n(from, count, copy);
    return copy;
}

void VN_nurbsCrvInit(__VN_NurbsCrv *to, const __VN_NurbsCrv *from)
{
    // The target keeps its own curveDraw. VN_nurbsCrvCopy wants that of the source and sets it
    // afterwards.
    const int32_t curveDraw = to->curveDraw;
    *to = *from;
    to->curveDraw = curveDraw;
    to->auxRef = nullptr;
    to->auxWord = 0;

    to->dir.knots = copyArray(from->dir.knots, from->dir.noKnots);
    to->points = copyArray(from->points, from->dir.noPoints);
    to->lengthParams = copyArray(from->lengthParams, from->noLengths);
    to->lengths = copyArray(from->lengths, from->noLengths);

    // A count never promises more than its array holds.
    if (!to->dir.knots)
        to->dir.noKnots = 0;
    if (!to->points)
        to->dir.noPoints = 0;
    // Both arrays are needed for a sample, so if one is missing, none count. The other stays in
    // the record and is freed with it.
    if (!to->lengthParams || !to->lengths)
        to->noLengths = 0;
}

__VN_NurbsCrv *VN_nurbsCrvCopy(const __VN_NurbsCrv *curve)
{
    __VN_NurbsCrv *copy = curve ? VN_nurbsCrvAllocate() : nullptr;
    if (!copy)
        return nullptr;

    VN_nurbsCrvInit(copy, curve);
    copy->curveDraw = curve->curveDraw;
    return copy;
}

// Zeroing the record makes a second release harmless, as free() ignores null. Followers of the
// curve are told only by VN_nurbsCrvDispose, before it calls this.
void vn_nurbsCrvRelease(__VN_NurbsCrv *curve)
{
    free(curve->dir.knots);
    free(curve->points);
    free(curve->lengthParams);
    free(curve->lengths);
    *curve = {};
}

void VN_nurbsCrvDispose(__VN_NurbsCrv **curve)
{
    if (!curve || !*curve)
        return;

    vn_curveFollowers.disposing(*curve);
    vn_nurbsCrvRelease(*curve);
    free(*curve);
    *curve = nullptr;
}

// --- surfaces

VN_NurbsSrf *VN_nurbsSrfAllocate()
{
    auto *srf = static_cast<VN_NurbsSrf *>(VN_calloc(1, sizeof(VN_NurbsSrf)));
    if (!srf)
        return nullptr;

    srf->uDir.order = srf->vDir.order = 4;
    srf->uNoStep = srf->vNoStep = 3;
    srf->uCurveDraw = srf->vCurveDraw = 1;
    srf->uOption = srf->vOption = 1;

    srf->approxMethod = VN_APPROX_PARAMETRIC;
    srf->approxSpatialLength = 5.0f;
    srf->approxCurvatureDistance = 0.1f;
    srf->approxCurvatureAngle = 45.0f;
    srf->approxMinSubdiv = 1;
    srf->approxMaxSubdiv = 10;
    return srf;
}

// Leaves a null pointer and a count of 0, so repeated calls do no harm: VN_nurbsSrfDispose gets
// here twice, through the trims and through the projected curves.
void vn_nurbsSrfDropLines(VN_NurbsSrf *srf)
{
    for (int i = 0; i < srf->noLines; ++i)
        free(srf->lines[i].points);
    free(srf->lines);
    srf->lines = nullptr;
    srf->noLines = 0;
}

void vn_nurbsSrfDropBezierPatches(VN_NurbsSrf *srf)
{
    vn_bezierTreeDispose(&srf->bezPatches);
}

void VN_nurbsSrfDisposeLines(VN_NurbsSrf *srf)
{
    vn_nurbsSrfDropLines(srf);
    vn_nurbsSrfDropBezierPatches(srf);
}

static void disposeComposites(VN_NurbsCompCrv **&composites, int32_t &count)
{
    for (int i = 0; i < count; ++i)
        VN_nurbsCompDispose(&composites[i]);
    free(composites);
    composites = nullptr;
    count = 0;
}

void VN_nurbsSrfTrmDispose(VN_NurbsSrf **srf)
{
    vn_nurbsSrfDropLines(*srf);
    disposeComposites((*srf)->trims, (*srf)->noTrims);
}

void VN_nurbsSrfProjDispose(VN_NurbsSrf **srf)
{
    vn_nurbsSrfDropLines(*srf);
    disposeComposites((*srf)->projs, (*srf)->noProjs);
}

void VN_nurbsSrfDispose(VN_NurbsSrf **srf)
{
    if (!srf || !*srf)
        return;

    VN_nurbsSrfTrmDispose(srf);
    VN_nurbsSrfProjDispose(srf);
    vn_nurbsSrfDropBezierPatches(*srf);
    // Disposing of each curve in this way also tells its followers. curveList1 is left alone, as
    // the surface doesn't own it.
    VN_genListDestroy(&(*srf)->curveList2,
                      [](void **curve) { VN_nurbsCrvDispose(reinterpret_cast<__VN_NurbsCrv **>(curve)); });
    free((*srf)->uDir.knots);
    free((*srf)->vDir.knots);
    free((*srf)->points);
    free(*srf);
    *srf = nullptr;
}

// Without memory for all of them the list ends earlier.
static void copyComposites(VN_NurbsCompCrv *const *from, int32_t count, VN_NurbsCompCrv **&to,
                           int32_t &copied)
{
    copied = 0;
    to = static_cast<VN_NurbsCompCrv **>(VN_calloc(std::max(count, 0), sizeof(VN_NurbsCompCrv *)));
    // Only successful copies are counted: if the third of five fails, `copied` is 2 and the
    // remaining slots stay null.
    while (to && copied < count && (to[copied] = VN_nurbsCompCopy(from[copied])))
        ++copied;
}

void VN_nurbsSrfTrmCpy(VN_NurbsSrf *to, const VN_NurbsSrf *from)
{
    VN_nurbsSrfDisposeLines(to);
    to->autoBorder = from->autoBorder;
    copyComposites(from->trims, from->noTrims, to->trims, to->noTrims);
}

void VN_nurbsSrfProjCpy(VN_NurbsSrf *to, const VN_NurbsSrf *from)
{
    to->autoBorder = from->autoBorder;
    copyComposites(from->projs, from->noProjs, to->projs, to->noProjs);
}

int VN_nurbsSrfAddTrim(VN_NurbsSrf *srf, const VN_NurbsCompCrv *trim)
{
    // The copy and the larger array are both obtained before the surface's fields change, so a
    // failure leaves its count and display lines as they were.
    VN_NurbsCompCrv *copy = VN_nurbsCompCopy(trim);
    void *grown = copy ? VN_realloc(srf->trims, (srf->noTrims + 1) * sizeof(VN_NurbsCompCrv *)) : nullptr;
    if (!grown) {
        VN_nurbsCompDispose(&copy);
        return 0;
    }

    vn_nurbsSrfDropLines(srf);
    srf->trims = static_cast<VN_NurbsCompCrv **>(grown);
    srf->trims[srf->noTrims++] = copy;
    return 1;
}

VN_NurbsSrf *VN_nurbsSrfCopy(const VN_NurbsSrf *srf)
{
    VN_NurbsSrf *copy = srf ? VN_nurbsSrfAllocate() : nullptr;
    if (!copy)
        return nullptr;

    // Everything but what is owned, marked by an editing tool or made for display
    *copy = *srf;
    // These pointers still lead to the source's data. They must be cleared before the first
    // possible failure, or VN_nurbsSrfDispose(&copy) would free what the source owns.
    copy->points = nullptr;
    copy->trims = copy->projs = nullptr;
    copy->noTrims = copy->noProjs = 0;
    copy->lines = nullptr;
    copy->noLines = 0;
    copy->highlighted = copy->showPickedRow = copy->pickedRow = copy->pickDirection = 0;
    copy->pickU = copy->pickV = 0.0;
    copy->curveList1 = copy->curveList2 = nullptr;
    copy->bezPatches = nullptr;

    // With && a failure in U would skip V, and copy->vDir.knots would still be the source's array
    // when the copy is disposed of below. & runs both calls.
    const bool knotsCopied =
        vn_nurbsDirCopy(srf->uDir, &copy->uDir) & vn_nurbsDirCopy(srf->vDir, &copy->vDir);
    copy->points = copyArray(srf->points, srf->noPoints);
    // copyArray also returns null for a surface without points, so null means a failure only if
    // there was something to copy.
    if (!knotsCopied || (srf->noPoints > 0 && !copy->points)) {
        VN_nurbsSrfDispose(&copy);
        return nullptr;
    }

    // Lack of memory from here on doesn't make the copy fail; it just has fewer trims or projected
    // curves.
    VN_nurbsSrfTrmCpy(copy, srf);
    VN_nurbsSrfProjCpy(copy, srf);
    return copy;
}
