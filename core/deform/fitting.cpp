/*
 * Creates, copies and frees the records that deform a model along a curve or over a surface, and
 * removes their f-curves with them. A model has four slots for them, node and branch for either
 * kind, and templates and overloads let both kinds share their code. Scaling, rotation and
 * translation are the source from which the two matrices of a record are computed, so a change to
 * them needs a new computation. Removal empties the slot first, and then updates the dependencies
 * and the relation in the database.
 */
#include "core/deform/fitting.h"

#include <stdlib.h>
#include <type_traits>
#include <vector>

#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/database/attdict.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/geometry/spline.h"
#include "core/model/current_scene.h"
#include "core/model/duplicate.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/system/alloc.h"
#include "core/system/matrix.h"

// ---- Records

template <class Fitting>
static Fitting *allocate()
{
    // The zeroed memory already gives null pointers, an empty frame cache, and no rotation or
    // translation. Only the fields whose initial value isn't zero are set below, and the identity
    // matrices agree with them.
    auto *fitting = static_cast<Fitting *>(VN_calloc(1, sizeof(Fitting)));
    if (!fitting)
        return nullptr;

    fitting->active = 1;
    fitting->scaling = {1, 1, 1};
    VN_matrixCopy(VN_identite, fitting->fitMatrix);
    VN_matrixCopy(VN_identite, fitting->normalMatrix);
    return fitting;
}

VN_SplFitting *VN_fittingAllocate()
{
    return allocate<VN_SplFitting>();
}

VN_PtchFitting *VN_pfittingAllocate()
{
    return allocate<VN_PtchFitting>();
}

static void removeCurves(__VN_Model *model, int relation)
{
    // Without a model there are no f-curves to remove, but the callers still free the record.
    if (model)
        vn_edFcvRemove(model, chapters::models, VN_RELGR_GEOM, relation, relation);
}

void VN_fittingDispose(__VN_Model *model, VN_SplFitting **fitting, int branch)
{
    if (!fitting || !*fitting)
        return;

    // Node and branch fittings have relations of their own, so the curves of the model's other
    // fitting stay.
    removeCurves(model, branch ? VN_REL_BRANCH_CURVE_FITTING : VN_REL_NODE_CURVE_FITTING);
    // The frames belong to the record and go with it; the curve is another model and stays.
    free((*fitting)->frames);
    free(*fitting);
    *fitting = nullptr;
}

void VN_pfittingDispose(__VN_Model *model, VN_PtchFitting **fitting, int branch)
{
    if (!fitting || !*fitting)
        return;

    removeCurves(model, branch ? VN_REL_BRANCH_SURFACE_FITTING : VN_REL_NODE_SURFACE_FITTING);
    free(*fitting);
    *fitting = nullptr;
}

// ---- The place of the model on the curve or surface

template <class Fitting>
static void updateMatrix(Fitting *fitting, const VN_Vector &rotation)
{
    VN_matrixScalRotTrans(&fitting->scaling, &rotation, &fitting->translation, fitting->fitMatrix);
    // The transposed inverse keeps normals perpendicular to the surface under uneven scaling. With
    // a scaling of 1, 2, 1, points are stretched by 2 in Y while the Y part of a normal is halved.
    VN_matrixTransposeInverse(fitting->fitMatrix, fitting->normalMatrix);
}

void VN_fittingUpdateMatrix(VN_SplFitting *fitting)
{
    // The model's Y axis follows the curve, so the single angle turns the model around the curve.
    updateMatrix(fitting, {0, fitting->rotation, 0});
}

void VN_pfittingUpdateMatrix(VN_PtchFitting *fitting)
{
    updateMatrix(fitting, fitting->rotation);
}

// ---- Models

int VN_modelRemoveFitting(__VN_Model *model, int isCurve, int branch, int updateDependents)
{
    if (!model)
        return 0;

    if (isCurve) {
        // Points to the slot in the model itself, so that disposing also sets the model's field to
        // null.
        VN_SplFitting **fitting = branch ? &model->branchSplFit : &model->nodeSplFit;
        if (!*fitting)
            return 0;
        VN_fittingDispose(model, fitting, branch);
    } else {
        VN_PtchFitting **fitting = branch ? &model->branchPtchFit : &model->nodePtchFit;
        if (!*fitting)
            return 0;
        VN_pfittingDispose(model, fitting, branch);
    }

    // Runs when the slot is already null. Callers that remove several fittings pass 0 and update
    // once at the end.
    if (updateDependents)
        VN_modelUpdateDependency(VN_modelRoot(model), nullptr);
    VN_edModelRelaxFitting(model, isCurve, branch);
    return 1;
}

void vn_branchBoxBeforeFitting(__VN_Model *model, bool beforeCurve, VN_Vector *lower, VN_Vector *upper)
{
    // Without beforeCurve the curve stays null here, so its deformation remains active and is part
    // of the box.
    VN_SplFitting *curve = beforeCurve ? VN_modelTreeSplineFitting(model) : nullptr;
    VN_PtchFitting *surface = VN_modelBranchPatchFitting(model);
    // Changing the flag doesn't move any points; the touch deforms the branch again. One touch
    // serves both fittings.
    const auto setActive = [=](bool active) {
        if (curve)
            curve->active = active;
        if (surface)
            surface->active = active;
        if (curve || surface)
            VN_splineFitTouch(model, /*branch=*/1);
    };
    // The box is measured between the two calls, while the points lie as they do without these
    // deformations. The second call brings the deformed points back.
    setActive(false);
    VN_modelHierarchyBounding(model, lower, upper);
    setActive(true);
}

static bool isOn(const __VN_Model *surface, const VN_PtchFitting *fitting)
{
    return fitting && fitting->surface == surface;
}

std::vector<__VN_Model *> vn_modelsOnSurface(const __VN_Model *surface)
{
    std::vector<__VN_Model *> models;
    const VN_GrafList *list = vn_currentGrafList();
    // A model whose node and branch fittings both use the surface is added once.
    for (const __VN_GrafNode *node : vn_nodes(list))
        if (__VN_Model *model = vn_modelOf(node);
            model && (isOn(surface, model->nodePtchFit) || isOn(surface, model->branchPtchFit)))
            models.push_back(model);
    return models;
}

void VN_patchRemoveFitting(__VN_Model *surface)
{
    // The models are collected before the first removal, so the walk over the scene is over when
    // relations change. Both slots of each are tested, since one can lie on this surface and the
    // other on a different one.
    for (__VN_Model *model : vn_modelsOnSurface(surface))
        for (const int branch : {0, 1})
            if (isOn(surface, branch ? model->branchPtchFit : model->nodePtchFit))
                VN_modelRemoveFitting(model, VN_FITTED_TO_SURFACE, branch);
}

// ---- Copies

static __VN_Model *&deformerOf(VN_SplFitting &fitting)
{
    // Returns a reference, so that copyFitting can read and replace the deformer of either kind
    // under one name.
    return fitting.curve;
}

static __VN_Model *&deformerOf(VN_PtchFitting &fitting)
{
    return fitting.surface;
}

static VN_SplFitting *copyOf(const VN_SplFitting &fitting)
{
    VN_SplFitting *copy = VN_fittingAllocate();
    if (copy) {
        *copy = fitting;
        // The assignment also copied the pointer to the cache. If it stayed, both records would
        // free the same memory.
        copy->frames = nullptr; // created again on first use
        copy->nbFrames = 0;
        VN_fittingUpdateMatrix(copy);
    }
    return copy;
}

static VN_PtchFitting *copyOf(const VN_PtchFitting &fitting)
{
    VN_PtchFitting *copy = VN_pfittingAllocate();
    // This record owns no other memory, so the assignment is enough.
    if (copy) {
        *copy = fitting;
        VN_pfittingUpdateMatrix(copy);
    }
    return copy;
}

template <class Fitting>
static void copyFitting(const Fitting *from, __VN_Model *model, Fitting *&to, int branch,
                        const vn_CopiedTogether &together)
{
    // A slot that is empty in the setup leaves the model's own fitting as it is.
    if (!from)
        return;

    constexpr bool isCurve = std::is_same_v<Fitting, VN_SplFitting>;
    // Frees the old record and its f-curves before the slot is overwritten. `to` refers to that
    // slot, so it is null from here on, and stays null if the copy can't be allocated.
    VN_modelRemoveFitting(model, isCurve, branch, /*updateDependents=*/0);
    to = copyOf(*from);
    if (to) {
        // The deformer is exchanged before the relation is made, so that the record and the
        // database name the same model.
        deformerOf(*to) = together.usedByCopy(deformerOf(*to));
        VN_edModelSetFitting(model, deformerOf(*to), isCurve, branch);
    }
}

static void copyCurves(__VN_Model *setup, __VN_Model *model)
{
    __VN_Elem *source = vn_elementOf(setup), *target = vn_elementOf(model);
    if (!source || !target)
        return;

    // Clears the selection of f-curve types and then flags only those of the fittings, so that the
    // model's other animation isn't copied along. The loop relies on the enum listing these types
    // without a gap, from the first curve type to the last surface type.
    VN_fcvTableSet(VN_NO_TYPES);
    for (int type = VN_FCV_NODE_CURVE_FITTING_SCALING_X; type <= VN_FCV_BRANCH_SURFACE_FITTING_TRANSLATION_Z;
         ++type)
        VN_attdictSetFcurveFlag(&VN_ATD, type, /*flag=*/1);
    VN_elemdictCopyElemAnim(vn_currentDict(), source, target, chapters::models, source->index, target->index);
}

// The fittings come before the curves, because replacing a fitting removes its f-curves, and would
// take away those just copied. The dependencies are updated once at the end for all four slots.
void vn_deformationCopyFromSetup(__VN_Model *setup, __VN_Model *model, const vn_CopiedTogether &together)
{
    if (!setup || !model)
        return;

    copyFitting(setup->nodeSplFit, model, model->nodeSplFit, /*branch=*/0, together);
    copyFitting(setup->branchSplFit, model, model->branchSplFit, /*branch=*/1, together);
    copyFitting(setup->nodePtchFit, model, model->nodePtchFit, /*branch=*/0, together);
    copyFitting(setup->branchPtchFit, model, model->branchPtchFit, /*branch=*/1, together);
    copyCurves(setup, model);
    VN_modelUpdateDependency(VN_modelRoot(model), nullptr);
}
