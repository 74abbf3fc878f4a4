/*
 * Keeps a surface between four curves in step with them, as the update function of a relation.
 * VN_fourSidedUpdate takes the surface, the relation's data and the curves from the node, checks
 * the kinds of the curves and calls the patch or the NURBS builder. An unchanged digest, or for
 * patches an unchanged pointer, ends the update early. When a builder refuses, its reason is shown
 * and the curves are released from the relation.
 */
#include "core/construction/four_sided.h"

#include <stdio.h>

#include <algorithm>

#include "core/anim/updlist.h"
#include "core/construction/four_sided/corner.h"
#include "core/construction/model_digest.h"
#include "core/construction/surface_of_curves.h"
#include "core/database/relation_types.h"
#include "core/model/model.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"

static constexpr int MESSAGE_SIZE = 67; // size of `message`, with the terminating zero

__VN_FourSidedData *VN_fourSidedDataAllocate()
{
    return static_cast<__VN_FourSidedData *>(VN_calloc(1, sizeof(__VN_FourSidedData)));
}

bool vn_fourSidedRefuse(char *message, const char *why)
{
    // Longer reasons are cut to 66 characters and the zero, so they can't run past the buffer.
    snprintf(message, MESSAGE_SIZE, "%s", why);
    return false;
}

// ---- Following the curves

static uint64_t digestOf(__VN_Model *const curves[4], const __VN_FourSidedData &data,
                         const __VN_Model *surface)
{
    vn_Digest digest;
    digest.add(data.parametrization);
    for (int i = 0; i < 4; ++i)
        vn_digestCurve(&digest, curves[i]);
    // The address of the surface's data counts too, so a surface whose data was replaced is made
    // again.
    digest.add(surface->data ? surface->data[0] : nullptr);
    return digest.value();
}

static void deleteRelation(__VN_Model *const curves[4], const char *why)
{
    vn_surfaceMessage(why, VN_SEVERITY_ERROR);
    for (int i = 0; i < 4; ++i)
        vn_surfaceForgetCurve(curves[i], VN_REL_FOUR_SIDED_SURFACE);
    vn_surfaceMessage("Your relation has been deleted. ", VN_SEVERITY_WARNING);
}

void VN_fourSidedUpdate(VN_UpdNode *node, float)
{
    __VN_Model *surface = vn_modelOf(node);
    auto *data = static_cast<__VN_FourSidedData *>(node->data);
    __VN_Model *curves[4];
    for (int i = 0; i < 4; ++i)
        if (!(curves[i] = vn_updNodeCurve(node, i)))
            return;
    if (!surface)
        return;

    // Here only the first curve of a wrong type is released, whereas deleteRelation releases all
    // four.
    for (__VN_Model *curve : curves)
        if (curve->type != VN_MODELTYPE_SPLINE && curve->type != VN_MODELTYPE_NURBS_CURVE) {
            vn_surfaceMessage("Your relation has been deleted. No face allowed.", VN_SEVERITY_WARNING);
            return vn_surfaceForgetCurve(curve, VN_REL_FOUR_SIDED_SURFACE);
        }
    const VN_ModelType kind = curves[0]->type;
    if (std::any_of(curves, curves + 4, [=](const __VN_Model *curve) { return curve->type != kind; }))
        return deleteRelation(curves, "All 4 curves should be of one kind");

    char message[MESSAGE_SIZE] = "";
    if (kind == VN_MODELTYPE_SPLINE) {
        const void *before = surface->data ? surface->data[0] : nullptr;
        if (!vn_createFourSidedPatch(curves, &surface, message))
            return deleteRelation(curves, message);
        // The builder leaves the model as it is if the new patch equals the old one.
        if (surface->data[0] == before && surface->definition == before)
            return;
    } else {
        if (!data || vn_surfaceIsUpToDate(surface, data->madeFrom, digestOf(curves, *data, surface)))
            return;
        if (!vn_createFourSidedNurbs(curves, &surface, message, /*interactive=*/0, &data))
            return deleteRelation(curves, message);
        // Computed again because the build can replace surface->data[0], which is part of the
        // digest.
        data->madeFrom = digestOf(curves, *data, surface);
    }
    vn_surfaceChanged(surface);
}
