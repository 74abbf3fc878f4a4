/*
 * Supplies the default settings of an extrusion and keeps its solid in step with its curves. An
 * update takes the contour from the update node, and also the path if the extrusion runs along
 * one; a curve with too few points ends the relation. Otherwise a digest of the settings and
 * curves goes to vn_solidFollow, together with a function that builds the solid by
 * vn_extrudeModel.
 */
#include "core/construction/extrusion.h"

#include <stddef.h>

#include "core/anim/updlist.h"
#include "core/construction/model_digest.h"
#include "core/construction/solid_parts.h"
#include "core/construction/surface_of_curves.h"
#include "core/database/relation_types.h"
#include "core/geometry/extrusion/extrude.h"
#include "core/model/model.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"

__VN_ExtrusionData *VN_extrusionDataAllocate()
{
    auto *data = static_cast<__VN_ExtrusionData *>(VN_calloc(1, sizeof(__VN_ExtrusionData)));
    if (!data)
        return nullptr;

    data->DEPTH = 1;
    data->STEP = 5;
    data->SUBDIVISION = 5;
    data->SIMPLE = VN_EXTRUDE_Z;
    data->NB_BEVEL = 3;
    data->RADIUS = 0.25f;
    data->BEVEL_TOP = data->BEVEL_SIDE = data->BEVEL_BOTTOM = 1;
    data->EXTRU_STEP = 3;
    data->OUTWARDS = data->WHOLE_EDGES = 1;
    return data;
}

// ---- Following the curves

// A contour needs at least one segment. A b-spline or cardinal path needs four keys, even if it is closed.
enum CurveRole : bool { AS_CONTOUR, AS_PATH };
static bool hasEnoughPoints(const __VN_Model *curve, CurveRole role)
{
    // In either role, a NURBS curve needs at least as many points as its order: with order 4,
    // three points are too few and four are enough.
    if (curve->type == VN_MODELTYPE_NURBS_CURVE) {
        const VN_NurbsDir &dir = static_cast<__VN_NurbsCrv *>(curve->definition)->dir;
        return dir.noPoints >= dir.order;
    }
    if (curve->type != VN_MODELTYPE_SPLINE)
        return true;
    auto *spline = static_cast<VN_Spline *>(curve->definition);
    const bool isSmooth = spline->type == VN_SPLINETYPE_BSPLINE || spline->type == VN_SPLINETYPE_CARDINAL;
    return role == AS_PATH && isSmooth ? spline->nbKey >= 4 : VN_splineNbSegment(spline) > 0;
}

void VN_extrusionUpdate(VN_UpdNode *node, float)
{
    __VN_Model *result = vn_modelOf(node);
    auto *data = static_cast<__VN_ExtrusionData *>(node->data);
    __VN_Model *contour = vn_updNodeCurve(node, 0), *path = nullptr;
    if (!result || !data || !contour)
        return;

    if (!hasEnoughPoints(contour, AS_CONTOUR)) {
        vn_surfaceMessage("Not enough points to keep the relation.", VN_SEVERITY_WARNING);
        return vn_surfaceForgetCurve(contour, VN_REL_EXTRUDED_SURFACE);
    }
    if (data->SIMPLE == VN_EXTRUDE_PATH) {
        path = vn_updNodeCurve(node, 1);
        if (!path)
            return;
        if (!hasEnoughPoints(path, AS_PATH)) {
            vn_surfaceMessage("Relation deleted: too few points on the path.", VN_SEVERITY_WARNING);
            // Both curves are let go, since an extrusion along a path can't be made from one of
            // them alone.
            vn_surfaceForgetCurve(path, VN_REL_EXTRUDED_SURFACE);
            return vn_surfaceForgetCurve(contour, VN_REL_EXTRUDED_SURFACE);
        }
    }

    vn_Digest inputs;
    // Takes in only the members declared before repetition. Those after it include madeFrom and
    // refused, the bookkeeping of the update itself, which would alter the digest though no
    // setting has changed. A new setting must be declared before repetition, or changing it won't
    // alter the digest.
    inputs.add(data, offsetof(__VN_ExtrusionData, repetition));
    vn_digestCurve(&inputs, contour);
    if (path)
        vn_digestCurve(&inputs, path);
    vn_solidFollow(result, inputs, &data->madeFrom, &data->refused,
                   [=](__VN_Model **solid, std::string *why) {
                       return vn_extrudeModel(contour, path, solid, *data, why);
                   });
}
