#include "core/geometry/nurbs.h"

#include <algorithm>
#include <stdlib.h>

#include "core/geometry/trim/bez_patch.h"
#include "core/geometry/trim/composite.h"
#include "core/system/alloc.h"
#include "core/system/genlist.h"

VN_NurbsPoint *VN_nurbsPointsAllocate(int count)
{
    if (count <= 0)
        return nullptr;

    auto *points = static_cast<VN_NurbsPoint *>(VN_calloc(count, sizeof(VN_NurbsPoint)));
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

void VN_nurbsCrvInit(__VN_NurbsCrv *to, __VN_NurbsCrv *from)
{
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
    if (!to->lengthParams || !to->lengths)
        to->noLengths = 0;
}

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

    srf->approxMethod = 1;
    srf->approxSpatialLength = 5.0f;
    srf->approxCurvatureDistance = 0.1f;
    srf->approxCurvatureAngle = 45.0f;
    srf->approxMinSubdiv = 1;
    srf->approxMaxSubdiv = 10;
    return srf;
}

static void disposeDisplayLines(VN_NurbsSrf *srf)
{
    for (int i = 0; i < srf->noLines; ++i)
        free(srf->lines[i].points);
    free(srf->lines);
    srf->lines = nullptr;
    srf->noLines = 0;
}

static void disposeBezierPatches(VN_NurbsSrf *srf)
{
    if (srf->bezPatches)
        VN_genTreeDestroy(&srf->bezPatches, VN_bezPatchDestroy);
}

void VN_nurbsSrfDisposeLines(VN_NurbsSrf *srf)
{
    disposeDisplayLines(srf);
    disposeBezierPatches(srf);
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
    disposeDisplayLines(*srf);
    disposeComposites((*srf)->trims, (*srf)->noTrims);
}

void VN_nurbsSrfProjDispose(VN_NurbsSrf **srf)
{
    disposeDisplayLines(*srf);
    disposeComposites((*srf)->projs, (*srf)->noProjs);
}

void VN_nurbsSrfDispose(VN_NurbsSrf **srf)
{
    if (!srf || !*srf)
        return;

    VN_nurbsSrfTrmDispose(srf);
    VN_nurbsSrfProjDispose(srf);
    disposeBezierPatches(*srf);
    free((*srf)->uDir.knots);
    free((*srf)->vDir.knots);
    free((*srf)->points);
    free(*srf);
    *srf = nullptr;
}
