/*
 * Lets the user pick a curve, and extrudes the selected polygons of meshes along a curve. For the
 * extrusion, a spline or NURBS curve is first turned into a linear spline, so that both kinds take
 * the same way from there on. This path is built once and shared by all selected meshes. Nodes
 * that are no meshes are passed over.
 */
#include "editor/geometry/curve_pick.h"

#include "core/construction/extrusion.h"
#include "core/construction/model_mesh.h"
#include "core/construction/surface_of_curves.h"
#include "core/geometry/mesh.h"
#include "core/geometry/nurbs/nurbs_span.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "core/system/vector_operators.h"
#include "editor/matter/pick_command.h"
#include "editor/model/commands.h"
#include "editor/ui/status.h"
#include "editor/view/pick.h"

__VN_Model *VN_splineGet()
{
    VN_displayMouse("Pick curve", "Pick curve", "Cancel");
    while (const VN_Event *event = vn_nextPick()) {
        __VN_GrafNode *node = vn_pickCurve(static_cast<__VN_Grafport *>(event->data));
        if (!node || !vn_graftypeIsModel(node->type))
            continue;

        vn_flashNodes({node});
        __VN_Model *model = vn_modelOf(node);
        // A face is turned down even if it has a spline as its contour; the loop then waits for
        // another click.
        if (model->type != VN_MODELTYPE_FACE && (vn_modelSpline(model) || vn_modelNurbsCrv(model)))
            return model;
        displayStatusWarning("This is no curve.");
    }
    return nullptr;
}

// Returns the curve as a linear spline, in the space of its model. Null: the curve has no length.
static vn_SplinePtr linearPath(const __VN_Model *curve, int steps)
{
    if (VN_Spline *spline = vn_modelSpline(curve))
        return vn_SplinePtr(VN_splineConvertToLinear(spline, VN_LINEAR_BY_STEPS, steps));

    const __VN_NurbsCrv *nurbs = vn_modelNurbsCrv(curve);
    if (!nurbs || !vn_nurbsDirValid(&nurbs->dir))
        return nullptr;
    const std::vector<double> params = vn_nurbsSampleParams(nurbs->dir, steps);
    vn_SplinePtr path(VN_splineAllocate());
    if (path)
        path->keys = VN_splineKeyAllocate(int(params.size()));
    if (!path || !path->keys)
        return nullptr;

    for (const double u : params) {
        // nbKey grows with the keys filled in, up to the allocated number. Handles that coincide
        // with their position add no bend.
        VN_SplineKey &key = path->keys[path->nbKey++];
        key.inHandle = key.position = key.outHandle = toFloat(VN_nurbsCrvValue(nurbs, u));
    }
    return path;
}

int vn_meshExtrudeSelectedPolOnCurve(__VN_Model *curve, __VN_ExtrusionData *data)
{
    const vn_SplinePtr path = linearPath(curve, data->STEP);
    if (!path)
        return 0;

    for (__VN_GrafNode *node : vn_selectedNodes()) {
        __VN_Model *model = vn_modelOf(node);
        if (!model || model->type != VN_MODELTYPE_MESH || !model->data)
            continue;

        // The cluster is closed below only if this call opened it, so that one opened further out
        // stays open.
        const int opened = VN_historyOpenCluster();
        VN_modelSaveHistoryGeometry(node, VN_GEOTARGET_GEOMETRY);
        if (opened)
            VN_historyCloseCluster();
        // The path is in the space of the curve's model, hence the curve's matrix goes along.
        VN_meshExtrudePolOnSpline(static_cast<VN_Mesh *>(model->data[model->curdef]), model, path.get(),
                                  curve->latdep->gmat, data->repetition, data->pathAtPolygons);
    }
    return 0;
}
