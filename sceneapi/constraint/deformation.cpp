// Models that are fitted to curves and surfaces

#include <string>

#include "core/deform/fitting.h"
#include "core/model/model.h"
#include "sceneapi/constraint.h"
#include "sceneapi/model/with_model.h"

namespace
{
// Attaches models to a curve or surface that bends them, and detaches them again. Each entry point
// packs its name and handles into a Call, which withModels checks for null and resolves to two
// models before a lambda does the real work. A fit has one of two reaches, chosen by whether
// branch is nonzero, and the bent model has a separate slot per reach for curves and for surfaces.
// The lambdas run their checks before the call that changes a model.
struct Call {
    const char *function;
    const QLN_Scene *scene;
    const QLN_Elem *deformer, *element;

    // The function text already ends in "(): ", so the reason can follow it directly. The joined
    // string is a temporary that lives until VN_error has returned.
    int refuse(const char *why) const
    {
        return VN_error(VN_ERR_ERROR, (std::string(function) + why).c_str());
    }
};
} // namespace

// Calls work(deformer, model) for two handles, with the scene made current.
template <class Work>
static int withModels(const Call &call, const char *deformer, const char *model, Work work)
{
    if (const int status = qln_refuseNull(
            call.function, {{call.scene, "scene:"}, {call.deformer, deformer}, {call.element, model}}))
        return status;
    return qln_withModel(call.scene, call.deformer, [&](__VN_Elem *, __VN_Model *bending) {
        return qln_withModel(call.scene, call.element,
                             [&](__VN_Elem *, __VN_Model *bent) { return work(bending, bent); });
    });
}

static bool isClay(const __VN_Model *model)
{
    return model->type == VN_MODELTYPE_META_SYSTEM || model->type == VN_MODELTYPE_METABALL;
}

int qln_modelRelationCreateSplDeform(const QLN_Scene *scene, const QLN_Elem *curve, const QLN_Elem *model,
                                     int branch)
{
    const Call call = {"qln_modelRelationCreateSplDeform(): ", scene, curve, model};
    return withModels(call, "spline:", "model:", [&](__VN_Model *bending, __VN_Model *bent) {
        if (isClay(bent))
            return call.refuse("Can't apply curve deformation to meta clay elements");
        // Only the slot of the requested reach is tested: a node fit doesn't block a branch fit
        // here, but a second node fit needs the first one destroyed.
        if (branch ? bent->branchSplFit : bent->nodeSplFit)
            return call.refuse("Model already has curve deformation");
        if (bending->type != VN_MODELTYPE_SPLINE && bending->type != VN_MODELTYPE_NURBS_CURVE)
            return call.refuse("Spline or NURBS Curve required for curve deformation");
        // The bent model goes first, the reverse of the handle order. A false result is reported
        // as a lack of points.
        return vn_modelFitToCurve(bent, bending, branch != 0) ? 0 : call.refuse("Curve has too few points.");
    });
}

int qln_modelRelationCreatePtchDeform(const QLN_Scene *scene, const QLN_Elem *surface, const QLN_Elem *model,
                                      int branch)
{
    const Call call = {"qln_modelRelationCreatePtchDeform(): ", scene, surface, model};
    return withModels(call, "patch:", "model:", [&](__VN_Model *bending, __VN_Model *bent) {
        if (isClay(bent))
            return call.refuse("Can't apply surface deformation to meta clay elements");
        if (branch ? bent->branchPtchFit : bent->nodePtchFit)
            return call.refuse("Model already has surface deformation");
        if (bending->type != VN_MODELTYPE_PATCH && bending->type != VN_MODELTYPE_NURBS_SURFACE)
            return call.refuse("Patch or NURBS Surface required for surface deformation");
        return vn_modelFitToSurface(bent, bending, branch != 0) ? 0
                                                                : call.refuse("Surface has too few points.");
    });
}

int qln_modelRelationDestroyDeform(const QLN_Scene *scene, const QLN_Elem *deformer, const QLN_Elem *model,
                                   int surface, int branch)
{
    const Call call = {"qln_modelRelationDestroyDeform(): ", scene, deformer, model};
    return withModels(call, "active:", "passive:", [&](const __VN_Model *bending, __VN_Model *bent) {
        const VN_SplFitting *onCurve = branch ? bent->branchSplFit : bent->nodeSplFit;
        const VN_PtchFitting *onSurface = branch ? bent->branchPtchFit : bent->nodePtchFit;
        // These words complete the messages: branch 1 with surface 0 gives "Model does not have
        // branch curve deformation".
        const std::string reach = branch ? "branch " : "node ", kind = surface ? "surface" : "curve";
        // Has to come before the comparison below, which reads through the selected pointer. The
        // pointer for the other kind may be null.
        if (surface ? !onSurface : !onCurve)
            return call.refuse(("Model does not have " + reach + kind + " deformation").c_str());
        // The caller must name the deformer that is really in the slot, so a wrong handle can't
        // remove another deformer's fit.
        if ((surface ? onSurface->surface : onCurve->curve) != bending)
            return call.refuse(("Incorrect " + reach + "deformation " + kind).c_str());

        // The second argument selects the curve fit, hence the negated surface flag.
        if (!VN_modelRemoveFitting(bent, !surface, branch != 0, /*updateDependents=*/1))
            return VN_error(VN_ERR_INTERNAL, "build/constraint", __LINE__);
        VN_splineFitTouch(bent, branch != 0);
        return 0;
    });
}
