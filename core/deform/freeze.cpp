// Freezing a deformer: it is applied to the stored shapes of its models, and then removed. The models keep their form.

#include <string>
#include <type_traits>

#include "core/deform/cluster/cluster_points.h"
#include "core/deform/deform_order.h"
#include "core/deform/fitting.h"
#include "core/deform/lattice.h"
#include "core/deform/selected_model.h"
#include "core/deform/wave.h"
#include "core/matter/own_looks.h"
#include "core/model/geometry_kind.h"
#include "core/model/model.h"
#include "core/model/placement.h"
#include "core/system/matrix.h"
#include "core/system/question.h"

// ---- Shapes

// A branch deformer works in the space of its model, so shapes of models below are transformed into this space and
// back.
class OwnerSpace
{
  public:
    OwnerSpace(const __VN_Model *model, const __VN_Model *owner) : isOtherModel(model != owner)
    {
        VN_matrixCopy(VN_identite, toOwner);
        for (const __VN_Model *node = model; node != owner; node = node->father)
            VN_matrixMultiply(toOwner, node->lmat, toOwner);
        VN_matrixCopy(VN_identite, toModel);
        canReturn = vn_placementInverse(toOwner, toModel);
    }

    bool canReturn; // false if the model is scaled to 0 along an axis, since there is no way back then

    template <class Deform>
    void deformInOwnerSpace(const vn_GeometryKind &kind, void *shape, const Deform &deform) const
    {
        if (isOtherModel)
            move(kind, shape, toOwner);
        deform(shape);
        if (isOtherModel)
            move(kind, shape, toModel);
    }

  private:
    static void move(const vn_GeometryKind &kind, void *shape, const float matrix[4][4])
    {
        float normals[4][4];
        VN_matrixTransposeInverse(matrix, normals);
        kind.transform(shape, matrix, normals);
    }

    bool isOtherModel;
    float toOwner[4][4], toModel[4][4];
};

// Calls deform(type, shape) for each shape of the model, transformed into the owner's space
template <class Deform>
static void freezeModel(__VN_Model *model, const __VN_Model *owner, const Deform &deform)
{
    const vn_GeometryKind *kind = vn_geometryKind(model->type);
    const OwnerSpace space(model, owner);
    if (!kind || !space.canReturn || (model->flags & VN_MARK_SHARES_GEOMETRY))
        return;

    vn_carryLooks(model, /*change=*/nullptr);
    const auto deformShape = [&](void *shape) { deform(model->type, shape); };
    for (int i = 0; i < model->nbdef; ++i)
        space.deformInOwnerSpace(*kind, vn_wholeShape(model, i), deformShape);
    vn_clusterChangeKeys(model, [&](void *shape) { space.deformInOwnerSpace(*kind, shape, deformShape); });
    if (model->orgdef) // the rest geometry, from which weighted shapes and clusters start
        space.deformInOwnerSpace(*kind, model->orgdef, deformShape);
    vn_modelMarkChanged(model, VN_CHANGED_GEOMETRY);
}

template <class Deform>
static void freeze(__VN_Model *owner, int branch, const Deform &deform)
{
    const vn_ScopedLookSharing shared;
    freezeModel(owner, owner, deform);
    __VN_Model *below = nullptr;
    while (branch && (below = VN_modelNextSon(owner, below)))
        freezeModel(below, owner, deform);
}

// ---- The commands

namespace
{
// Reasons why a branch can't be frozen, for messages
struct Obstacles {
    const char *deformer; // "You cannot freeze this ... because"
    const char *lattice, *curve, *surface;
};
} // namespace

// Deformers below would act in another order than before.
static std::string obstacleIn(__VN_Model *root, const Obstacles &obstacles)
{
    __VN_Model *model = nullptr;
    while ((model = VN_modelNextSon(root, model))) {
        if (VN_modelLattice(model, nullptr))
            return obstacles.lattice;
        if (VN_modelSplineFitting(model, nullptr))
            return obstacles.curve;
        if (VN_modelPatchFitting(model, nullptr))
            return obstacles.surface;
        if (model->waves)
            return "one of its sub-models has a wave.";
        if (const std::string other = vn_deformedBefore(model, VN_DEFORM_STAGES); !other.empty())
            return "one of its sub-models has " + other + ".";
    }
    return "";
}

// nodeStage: the stage of this deformer when it works on a single model
static bool mayFreeze(__VN_Model *model, bool branch, vn_DeformStage nodeStage, const Obstacles &obstacles)
{
    // The stages of branches follow in the same order.
    const int stage = branch ? nodeStage + VN_DEFORM_BRANCH_WAVE - VN_DEFORM_WAVE : nodeStage;
    std::string reason = branch ? obstacleIn(model, obstacles) : "";
    if (const std::string before = vn_deformedBefore(model, vn_DeformStage(stage)); !before.empty())
        reason = "the model has " + before + " that acts before it.";
    if (!reason.empty())
        VN_systemNotice(obstacles.deformer, reason.c_str(), "Operation aborted...");
    return reason.empty();
}

void vn_freezeLattice(int branch)
{
    __VN_Model *model = vn_modelToDeform("To freeze a lattice,");
    if (!model)
        return;
    VN_Lattice *lattice = branch ? VN_modelTreeLattice(model) : VN_modelNodeLattice(model);
    if (!lattice)
        return vn_tellMissingLattice(branch);
    if (!mayFreeze(model, branch, VN_DEFORM_LATTICE,
                   {"You cannot freeze this lattice because", "one of its sub-models has its own lattice.",
                    "one of its sub-models has a curve deformation.",
                    "one of its sub-models has a surface deformation."}))
        return;

    vn_saveBeforeFreeze(branch);
    freeze(model, branch,
           [=](VN_ModelType type, void *shape) { VN_latticeTransform(lattice, type, shape, shape); });
    VN_modelRemoveLattice(model, branch, /*updateDependents=*/1);
}

template <class Fitting>
static void freezeFitting(__VN_Model *model, int branch, Fitting *fitting,
                          void (*fit)(Fitting *, const __VN_Model *, VN_ModelType, void *, void *),
                          const Obstacles &obstacles)
{
    constexpr bool ON_CURVE = std::is_same_v<Fitting, VN_SplFitting>;
    if (!fitting)
        return vn_tellMissingFitting(ON_CURVE);
    if (!mayFreeze(model, branch, ON_CURVE ? VN_DEFORM_CURVE : VN_DEFORM_SURFACE, obstacles))
        return;

    vn_saveBeforeFreeze(branch);
    freeze(model, branch, [=](VN_ModelType type, void *shape) { fit(fitting, model, type, shape, shape); });
    VN_modelRemoveFitting(model, ON_CURVE, branch);
}

void vn_freezeSplineFitting(int branch)
{
    if (__VN_Model *model = vn_modelToDeform("To freeze a curve deformation,"))
        freezeFitting(
            model, branch, branch ? VN_modelTreeSplineFitting(model) : VN_modelNodeSplineFitting(model),
            VN_splineFit,
            {"You cannot freeze this curve deformation because", "one of its sub-models has a lattice.",
             "one of its sub-models has its own curve deformation.",
             "one of its sub-models has a surface deformation."});
}

void vn_freezePatchFitting(int branch)
{
    if (__VN_Model *model = vn_modelToDeform("To freeze a surface deformation,"))
        freezeFitting(
            model, branch, branch ? VN_modelBranchPatchFitting(model) : VN_modelNodePatchFitting(model),
            VN_patchFit,
            {"You cannot freeze this surface deformation because", "one of its sub-models has a lattice.",
             "one of its sub-models has a curve deformation.",
             "one of its sub-models has its own surface deformation."});
}
