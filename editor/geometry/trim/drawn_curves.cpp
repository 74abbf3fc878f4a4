/*
 * Lists the curves drawn on a NURBS surface, shows them as polylines on it, and copies changed
 * curves to all shapes of a model. A caller gets new polylines from vn_listDrawnCurves() and hands
 * them to the surface with vn_showDrawnCurves(), which from then on owns them.
 */
#include "editor/geometry/trim/drawn_curves.h"

#include <stdio.h>
#include <stdlib.h>

#include "core/construction/surface_of_curves.h"
#include "core/dialog/dialog.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/trim/composite.h"
#include "core/model/model.h"
#include "core/system/genlist.h"
#include "editor/ui/dialog.h"

void vn_CurveNames::add(surfaceOpType kind, int count, bool selected)
{
    for (int i = 1; i <= count; ++i) {
        char text[32];
        snprintf(text, sizeof text, "%s #%2d", kind == surfaceOpTrim ? "TRIM" : "PROJ", i);
        texts.push_back(text);
        entries.push_back({});
        // The row points into the string. A deque doesn't move its elements when it grows at the
        // end, so earlier rows stay valid.
        entries.back().text = texts.back().data();
        entries.back().selected = selected;
    }
}

void vn_CurveNames::show(__VN_Dialog *dialog, int item)
{
    VN_setTexview(dialog, item, int(entries.size()), entries.data());
}

void vn_CurveNames::clear(__VN_Dialog *dialog, int item)
{
    // The dialog has to forget the rows before their memory is released.
    VN_setTexview(dialog, item, /*count=*/0, nullptr);
    entries.clear();
    texts.clear();
}

std::vector<__VN_NurbsCrv *> vn_listDrawnCurves(VN_NurbsSrf *srf, surfaceOpType kind)
{
    int count = 0;
    __VN_NurbsCrv **curves =
        kind == surfaceOpTrim ? VN_nurbsTrimRemvPtsOnBorder(srf, &count) : VN_nurbsSrfGetProjCrv(srf, &count);
    // Only the array is freed below; the curves pass to the caller. A null array gives an empty
    // list, whatever the count is.
    std::vector<__VN_NurbsCrv *> listed(curves, curves + (curves ? count : 0));
    free(curves);
    for (__VN_NurbsCrv *curve : listed)
        if (curve)
            curve->flags |= VN_NURBS_PLAIN;
    return listed;
}

void vn_showDrawnCurves(VN_NurbsSrf *srf, const std::vector<__VN_NurbsCrv *> &curves)
{
    // This disposes of the former curves too, so `curves` must not contain any that the surface
    // already has.
    VN_genListDestroy(&srf->curveList2,
                      [](void **curve) { VN_nurbsCrvDispose(reinterpret_cast<__VN_NurbsCrv **>(curve)); });
    srf->curveList2 = curves.empty() ? nullptr : VN_genListCreate();
    for (__VN_NurbsCrv *curve : curves)
        VN_genListInsertE(srf->curveList2, curve);
}

void vn_copyDrawnCurves(__VN_Model *model, const VN_NurbsSrf &from, surfaceOpType kind)
{
    // The old curves of a shape are disposed of before the copy, so `from` must not be one of the
    // model's own shapes.
    const auto copyTo = [&](VN_NurbsSrf *to) {
        if (kind == surfaceOpTrim) {
            VN_nurbsSrfTrmDispose(&to);
            VN_nurbsSrfTrmCpy(to, &from);
        } else {
            VN_nurbsSrfProjDispose(&to);
            VN_nurbsSrfProjCpy(to, &from);
        }
        to->flags |= from.flags & (VN_NURBS_TRIMS_ON_BORDER | VN_NURBS_CHANGED);
        to->uniformity = VN_KNOTS_NON_UNIFORM; // the curves are placed by the knots, so these must stay
    };
    int next = 0;
    while (void *shape = VN_modelNextDefGet(model, &next))
        copyTo(static_cast<VN_NurbsSrf *>(shape));
    vn_surfaceChanged(model);
}
