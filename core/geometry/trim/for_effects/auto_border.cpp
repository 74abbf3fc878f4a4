/*
 * Decides whether a surface needs a loop around its whole (u, v) rectangle before another trim
 * line is added, and creates that loop. It is walked as a trim line, converted to a trim curve and
 * put in front of the existing trims. Both outcomes set `autoBorder` and VN_NURBS_TRIMS_ON_BORDER
 * to opposite values, which later calls read.
 */
#include "core/geometry/trim/for_effects/auto_border.h"

#include <algorithm>
#include <stdlib.h>

#include "core/geometry/nurbs.h"
#include "core/geometry/trim/composite.h"
#include "core/geometry/trim/for_effects/border_walk.h"
#include "core/geometry/trim/for_effects/seam_join.h"
#include "core/system/alloc.h"

static VN_NurbsCompCrv *makeBorder(const VN_NurbsSrf &srf)
{
    auto *border = static_cast<VN_NurbsCompCrv *>(VN_calloc(1, sizeof(VN_NurbsCompCrv)));
    auto *line = static_cast<VN_trimLine *>(VN_calloc(1, sizeof(VN_trimLine)));
    if (!border || !line) {
        free(border);
        free(line);
        return nullptr;
    }

    const VN_Dpoint2D corner = {srf.uDir.start, srf.vDir.start};
    // Leaving and entering at the same corner makes the path go once around all four edges and end
    // where it began.
    vn_addBorderPathNeg(vn_borderOf(srf), line, VN_EDGE_V_START, VN_EDGE_V_START, corner, corner);
    vn_trmCrvBBox(vn_borderOf(srf), line);
    line->dir = -1; // vn_trmCrvBBox finds no direction if the border runs along seams
    border->trimLine = line;
    if (!vn_convertTrimLineToTrimCrv(border))
        VN_nurbsCompDispose(&border);
    return border;
}

// Adds the loop as the first trim, which is where `autoBorder` expects it.
static int addBorder(VN_NurbsSrf *srf)
{
    VN_NurbsCompCrv *border = makeBorder(*srf);
    // The result gets a variable of its own, so that the surface keeps its array if this fails.
    void *trims = border ? VN_realloc(srf->trims, (srf->noTrims + 1) * sizeof(VN_NurbsCompCrv *)) : nullptr;
    if (!trims) {
        VN_nurbsCompDispose(&border);
        return 0;
    }
    srf->trims = static_cast<VN_NurbsCompCrv **>(trims);
    // Source and target overlap, so the copy runs from the back: a, b becomes a, a, b, and then
    // the border replaces the first a.
    std::copy_backward(srf->trims, srf->trims + srf->noTrims, srf->trims + srf->noTrims + 1);
    srf->trims[0] = border;
    ++srf->noTrims;
    srf->flags &= ~VN_NURBS_TRIMS_ON_BORDER;
    srf->autoBorder = 1;
    return 1;
}

static int goWithoutBorder(VN_NurbsSrf *srf)
{
    srf->autoBorder = 0;
    srf->flags |= VN_NURBS_TRIMS_ON_BORDER;
    return 1;
}

// Compares bounding boxes only. Equal boxes lie inside each other.
static bool isInside(const VN_trimLine &a, const VN_trimLine &b)
{
    return b.uMin <= a.uMin && a.uMax <= b.uMax && b.vMin <= a.vMin && a.vMax <= b.vMax;
}

int vn_handleAutoBorder(VN_NurbsSrf *srf, bool keeps, const VN_trimLine *line)
{
    if (srf->noTrims == 0)
        return keeps || srf->flags & VN_NURBS_TRIMS_ON_BORDER ? goWithoutBorder(srf) : addBorder(srf);
    // Beyond this, the line is either a kept one on a surface with an added loop or a hole on a
    // surface without one.
    if (keeps != (srf->autoBorder != 0))
        return 1;

    for (int i = 0; i < srf->noTrims; ++i) {
        VN_NurbsCompCrv *trim = srf->trims[i];
        if (!trim->trimLine)
            VN_trimCrvToLineUpdate(trim);
        // A kept line is compared with the trims whose `dir` is positive, a hole with the others.
        // The first trim inside or around it decides.
        if (!trim->trimLine || (trim->trimLine->dir > 0) != keeps)
            continue;
        if (isInside(*line, *trim->trimLine))
            return 1;
        if (isInside(*trim->trimLine, *line))
            return keeps ? goWithoutBorder(srf) : addBorder(srf);
    }
    return 0;
}
