/*
 * Keeps a revolved solid in step with its curves. VN_revolutionUpdate takes the contour and, for
 * some axes, a second curve from the node, and gives up the relation if they have too few points.
 * Otherwise it makes a digest of the settings and curves and passes it to vn_solidFollow, with a
 * callback that builds the solid by vn_revolveModel.
 */
#include "core/construction/revolution.h"

#include <stddef.h>

#include "core/anim/updlist.h"
#include "core/construction/model_digest.h"
#include "core/construction/solid_parts.h"
#include "core/construction/surface_of_curves.h"
#include "core/database/relation_types.h"
#include "core/geometry/revolution/revolve.h"
#include "core/model/model.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"

__VN_RevolutionData *VN_revolutionDataAllocate()
{
    // The zeros of calloc stand for no caps, polygons and a solid not made yet.
    auto *data = static_cast<__VN_RevolutionData *>(VN_calloc(1, sizeof(__VN_RevolutionData)));
    if (!data)
        return nullptr;

    data->DEGREE = 1;
    data->STEP = 5;
    data->AXIS = VN_REVOL_Y;
    data->SUBDIVISION = 5;
    data->SPL_TYPE = 1;
    data->REVOL_SUB = 3;
    data->OUTWARDS = data->OPEN_OUTWARDS = 1;
    return data;
}

// ---- Following the curves

static int pointsOf(const __VN_Model *curve)
{
    if (const VN_Spline *spline = vn_modelSpline(curve))
        return spline->nbKey;
    const __VN_NurbsCrv *nurbs = vn_modelNurbsCrv(curve);
    return nurbs ? nurbs->dir.noPoints : 0;
}

void VN_revolutionUpdate(VN_UpdNode *node, float)
{
    __VN_Model *result = vn_modelOf(node);
    auto *data = static_cast<__VN_RevolutionData *>(node->data);
    __VN_Model *contour = vn_updNodeCurve(node, 0), *axis = nullptr;
    if (!result || !data || !contour)
        return;

    // A NURBS curve needs at least as many points as its order, such as 4 for a cubic one.
    if (contour->type == VN_MODELTYPE_NURBS_CURVE &&
        pointsOf(contour) < static_cast<__VN_NurbsCrv *>(contour->definition)->dir.order) {
        vn_surfaceMessage("Relation deleted: too few points.", VN_SEVERITY_WARNING);
        return vn_surfaceForgetCurve(contour, VN_REL_REVOLVED_SURFACE);
    }
    if (data->AXIS > VN_REVOL_Z) {
        axis = vn_updNodeCurve(node, 1);
        if (!axis)
            return;
        if (pointsOf(axis) < 2) {
            vn_surfaceMessage("Your relation has been deleted.", VN_SEVERITY_WARNING);
            vn_surfaceForgetCurve(contour, VN_REL_REVOLVED_SURFACE);
            return vn_surfaceForgetCurve(axis, VN_REL_REVOLVED_SURFACE);
        }
    }

    vn_Digest inputs;
    // Only the fields before madeFrom count. The later ones record results, and madeFrom would
    // change the digest that it holds. A new setting must therefore stand before madeFrom.
    inputs.add(data, offsetof(__VN_RevolutionData, madeFrom));
    vn_digestCurve(&inputs, contour);
    if (axis)
        vn_digestCurve(&inputs, axis);
    vn_solidFollow(result, inputs, &data->madeFrom, &data->refused,
                   [=](__VN_Model **solid, std::string *why) {
                       return vn_revolveModel(contour, axis, solid, *data, why);
                   });
}
