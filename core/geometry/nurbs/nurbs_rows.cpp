#include <algorithm>
#include <stdlib.h>

#include "core/geometry/nurbs/nurbs_edit.h"
#include "core/geometry/nurbs/nurbs_span.h"
#include "core/geometry/point_numbers.h"
#include "core/system/temporary_value.h"

// Deleting rows and columns of a surface, which changes its shape.

// Scales trims and projected curves to the new range.
static void stretchCurvesOn(VN_NurbsSrf *srf, const VN_NurbsDir &uBefore, const VN_NurbsDir &vBefore)
{
    const auto stretched = [](double parameter, const VN_NurbsDir &from, const VN_NurbsDir &to) {
        return to.start + (parameter - from.start) * ((to.end - to.start) / (from.end - from.start));
    };
    const auto stretch = [&](VN_NurbsCompCrv *composite) {
        vn_nurbsCompMove(composite, [&](double u, double v) {
            return VN_Dpoint2D{stretched(u, uBefore, srf->uDir), stretched(v, vBefore, srf->vDir)};
        });
    };
    std::for_each_n(srf->trims, srf->noTrims, stretch);
    std::for_each_n(srf->projs, srf->noProjs, stretch);
}

int VN_nurbsSrfDeleteRow(VN_NurbsSrf *srf, int point, int column)
{
    if (point < 0 || point >= srf->noPoints)
        return 0;

    VN_NurbsDir &dir = column ? srf->uDir : srf->vDir;
    const int columns = srf->uDir.noPoints, removed = column ? point % columns : point / columns;
    double *knots =
        dir.noPoints > dir.order && vn_nurbsDirFilled(dir) ? vn_nurbsKnotsWithout(dir, removed) : nullptr;
    if (!knots)
        return 0;

    int kept = 0;
    for (int i = 0; i < srf->noPoints; ++i) {
        const bool isRemoved = (column ? i % columns : i / columns) == removed;
        if (VN_gblIndex)
            VN_gblIndex[i] = isRemoved ? -1 : kept;
        if (!isRemoved)
            srf->points[kept++] = srf->points[i];
    }
    srf->noPoints = kept;

    const VN_NurbsDir uBefore = srf->uDir, vBefore = srf->vDir;
    // The counts must fit the new knots, or VN_knotsSrfReparametrization would replace them.
    free(dir.knots);
    dir.knots = knots;
    --dir.noKnots;
    --dir.noPoints;

    {
        // Trims and projected curves are hidden here, since stretchCurvesOn moves them afterwards.
        const TemporaryValue trims(srf->noTrims, 0), projs(srf->noProjs, 0);
        VN_knotsSrfReparametrization(srf);
    }
    stretchCurvesOn(srf, uBefore, vBefore);
    return 1;
}
