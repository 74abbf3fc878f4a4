/*
 * Toggles whether a curve or surface is closed, by the type of its model. Splines, patches and
 * NURBS curves are changed directly. NURBS surfaces are closed in v only, so for u the directions
 * are swapped, the surface is closed and they are swapped back. Each of these steps can renumber
 * points, so the clusters follow after each one.
 */
#include "core/construction/closing.h"

#include "core/deform/point_remap.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/model/model.h"

void vn_nurbsSrfSwapUV(__VN_Model *model, VN_NurbsSrf *srf)
{
    VN_nurbsSrfSwapUV(srf);
    vn_clustersFollow(model);
}

void vn_nurbsSrfToggleClosed(__VN_Model *model, VN_NurbsSrf *srf, int mode, bool inV)
{
    if (!inV)
        vn_nurbsSrfSwapUV(model, srf);
    VN_nurbsSrfClose(srf, mode);
    vn_clustersFollow(model);
    if (!inV)
        vn_nurbsSrfSwapUV(model, srf);
}

void vn_toggleClosed(__VN_Model *model, void *geometry, int inV)
{
    constexpr int STORED_NORMAL = 1 << VN_CLOSE_NORMAL;
    switch (model->type) {
    case VN_MODELTYPE_SPLINE:
        vn_splineToggleClosed(static_cast<VN_Spline *>(geometry));
        break;
    case VN_MODELTYPE_PATCH: {
        auto *patch = static_cast<VN_Patch *>(geometry);
        int16_t &closed = inV ? patch->vClosed : patch->uClosed;
        closed = !closed;
        VN_patchUpdateSurface(patch);
        break;
    }
    case VN_MODELTYPE_NURBS_CURVE: {
        auto *curve = static_cast<__VN_NurbsCrv *>(geometry);
        VN_nurbsCrvClose(curve, VN_CLOSE_NORMAL);
        // The option holds a bit for the way of closing, not the number of the mode itself.
        curve->curveDraw = STORED_NORMAL;
        break;
    }
    case VN_MODELTYPE_NURBS_SURFACE: {
        auto *srf = static_cast<VN_NurbsSrf *>(geometry);
        vn_nurbsSrfToggleClosed(model, srf, VN_CLOSE_NORMAL, inV);
        (inV ? srf->vOption : srf->uOption) = STORED_NORMAL;
        break;
    }
    default:
        break;
    }
}
