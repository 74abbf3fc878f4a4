// Deforming a model: finding its lattices and its curve and surface deformations, and passing the working copy through
// all of them.

#include <algorithm>
#include <optional>
#include <utility>

#include "core/anim/updlist.h"
#include "core/construction/curve_users.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/database/scenefile.h"
#include "core/database/settings.h"
#include "core/deform/envelope.h"
#include "core/deform/fitting.h"
#include "core/deform/lattice.h"
#include "core/deform/move_points.h"
#include "core/deform/wave.h"
#include "core/geometry/mesh.h"
#include "core/model/geometry_kind.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/placement.h"
#include "core/qstretch/quick_stretch.h"
#include "core/system/alloc.h"
#include "core/system/matrix.h"
#include "core/system/process.h"
#include "core/system/vector_operators.h"

// Lattices

void VN_modelAddILattice(__VN_Model *model, int branch, int index, VN_Lattice *lattice)
{
    VN_Lattice **&list = branch ? model->branchLat : model->nodeLat;
    int32_t &count = branch ? model->nbBranchLat : model->nbNodeLat;

    auto **grown = static_cast<VN_Lattice **>(VN_realloc(list, sizeof(VN_Lattice *) * (size_t(count) + 1)));
    if (!grown)
        return;

    index = std::clamp(index, 0, int(count));
    std::copy_backward(grown + index, grown + count, grown + count + 1);
    grown[index] = lattice;
    list = grown;
    ++count;
}

// Curve and surface deformations

template <class Fitting>
static Fitting *active(Fitting *fitting)
{
    return fitting && fitting->active ? fitting : nullptr;
}

// Returns the active deformation; that of the branch comes first.
template <class Fitting>
static Fitting *activeOne(Fitting *ofBranch, Fitting *ofNode, int *branch)
{
    Fitting *result = active(ofBranch) ? ofBranch : active(ofNode);
    if (result && branch)
        *branch = result == ofBranch;

    return result;
}

VN_SplFitting *VN_modelSplineFitting(__VN_Model *model, int *branch)
{
    return activeOne(model->branchSplFit, model->nodeSplFit, branch);
}

VN_SplFitting *VN_modelNodeSplineFitting(__VN_Model *model)
{
    return active(model->nodeSplFit);
}

VN_SplFitting *VN_modelTreeSplineFitting(__VN_Model *model)
{
    return active(model->branchSplFit);
}

VN_PtchFitting *VN_modelPatchFitting(__VN_Model *model, int *branch)
{
    return activeOne(model->branchPtchFit, model->nodePtchFit, branch);
}

VN_PtchFitting *VN_modelNodePatchFitting(__VN_Model *model)
{
    return active(model->nodePtchFit);
}

VN_PtchFitting *VN_modelBranchPatchFitting(__VN_Model *model)
{
    return active(model->branchPtchFit);
}

void VN_modelSplineFittingReset(__VN_Model *model, int branch)
{
    VN_SplFitting **slot = branch ? &model->branchSplFit : &model->nodeSplFit;
    if (!*slot)
        return;

    VN_fittingDispose(model, slot, branch ? 1 : 0);
    VN_modelUpdateDependency(VN_modelRoot(model), nullptr);
}

void VN_modelPatchFittingReset(__VN_Model *model, int branch)
{
    VN_PtchFitting **slot = branch ? &model->branchPtchFit : &model->nodePtchFit;
    if (!*slot)
        return;

    VN_pfittingDispose(model, slot, branch ? 1 : 0);
    VN_modelUpdateDependency(VN_modelRoot(model), nullptr);
}

// What deforms a model

static bool hasWave(__VN_Model *model)
{
    return model->waves && (VN_modelNodeWave(model) || VN_modelBranchWave(model));
}

int vn_modelHasDeformer(__VN_Model *model)
{
    return vn_modelHasActiveLattice(model) || VN_modelSplineFitting(model, /*branch=*/nullptr) ||
           VN_modelPatchFitting(model, /*branch=*/nullptr) || hasWave(model);
}

static bool hasBranchDeformer(__VN_Model *model)
{
    return (model->branchLat && VN_modelTreeLattice(model)) || VN_modelTreeSplineFitting(model) ||
           VN_modelBranchPatchFitting(model) || (model->waves && VN_modelBranchWave(model));
}

static bool isRelated(__VN_Model *model, int relation)
{
    VN_ElemDict *dict = vn_currentDict();
    __VN_Elem *elem = vn_elementOf(model);
    return elem && VN_elemdictRelationCheck(dict, elem, VN_FORWARD, relation, chapters::models);
}

int VN_isModelDeformed(__VN_Model *model)
{
    if (!model)
        return 0;

    return vn_modelHasDeformer(model) || VN_quickStretchActive(model) ||
           (vn_modelIsSkin(model) && VN_envelopActive(model)) || model->latdep != model || model->nbCus > 0 ||
           isRelated(model, VN_REL_CLUSTER_CENTRE_MATRIX) || isRelated(model, VN_REL_CLUSTER_CENTRE);
}

// Applying the deformers

namespace
{

void finishNormals(const __VN_Model *model)
{
    if (model->type == VN_MODELTYPE_MESH && model->definition)
        vn_meshResumeNormals(static_cast<VN_Mesh *>(model->definition));
}

// A mirroring matrix reverses the order of the corners and with it the normals. Other records refer to the corners by
// their places in the list, so these stay, and only the normals are turned back.
void turnMirroredNormals(VN_ModelType type, void *copy, const float matrix[4][4])
{
    if (type != VN_MODELTYPE_MESH || !copy || VN_matrixDeterminant3(matrix) >= 0)
        return;

    auto *mesh = static_cast<VN_Mesh *>(copy);
    mesh->flags ^= VN_MESH_MIRRORED;
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        VN_Polygon &polygon = mesh->polygons[i];
        polygon.normal = -polygon.normal;
        for (int k = 0; k < polygon.nbNodes; ++k)
            polygon.nodes[k].normal = -polygon.nodes[k].normal;
    }
}

// Deforms the working copy of a model. Deformers change points in place, so the copy is made before the first of them,
// and the base geometry is never deformed.
class DeformPass
{
  public:
    explicit DeformPass(__VN_Model *model) : model(model), time(vn_evaluatedTime()) {}

    void applyOwnDeformers();
    void applyQuickStretch();
    void applyClusterConstraints();
    void applyBranchDeformers(__VN_Model *owner);
    void transformCopy(const float matrix[4][4])
    {
        finishNormals(model); // the matrix transforms the normals too
        void *copy = workingCopy();
        VN_modelMultiplyDef(matrix, model->type, copy);
        turnMirroredNormals(model->type, copy, matrix);
    }
    bool hasDeformed() const { return applied; }

  private:
    // Null for a model without points of its own, or without memory
    void *workingCopy()
    {
        VN_modelCheckCreateDefinition(model);
        if (model->definition == model->data[model->curdef])
            return nullptr;
        applied = true;
        return model->definition;
    }

    // The copy for a deformer. Its new normals are computed later, since another deformer may follow
    void *copyToDeform(bool readsNormals)
    {
        void *copy = workingCopy();
        if (copy && model->type == VN_MODELTYPE_MESH) {
            auto *mesh = static_cast<VN_Mesh *>(copy);
            if (readsNormals || mesh->flags & VN_MESH_KEEPS_NORMALS)
                vn_meshNeedCornerNormals(mesh);
            vn_meshPostponeNormals(mesh);
        }
        return copy;
    }

    void applyWaves(VN_WaveLink *waves, bool branch)
    {
        if (waves && copyToDeform(/*readsNormals=*/true))
            VN_waveTransform(waves, model, branch, time);
    }

    void applyLattice(VN_Lattice *lattice)
    {
        if (void *points = lattice ? copyToDeform(/*readsNormals=*/false) : nullptr)
            VN_latticeTransform(lattice, model->type, points, points);
    }

    template <class Fitting>
    void applyFitting(Fitting *fitting, const __VN_Model *owner,
             void (*fit)(Fitting *, const __VN_Model *, VN_ModelType, void *, void *))
    {
        if (void *points = fitting ? copyToDeform(/*readsNormals=*/false) : nullptr)
            fit(fitting, owner, model->type, points, points);
    }

    __VN_Model *model;
    float time;
    bool applied = false;
};

void DeformPass::applyOwnDeformers()
{
    applyWaves(model->waves ? VN_modelNodeWave(model) : nullptr, /*branch=*/false);
    applyLattice(model->nodeLat ? VN_modelNodeLattice(model) : nullptr);
    applyFitting(VN_modelNodeSplineFitting(model), model, VN_splineFit);
    applyFitting(VN_modelNodePatchFitting(model), model, VN_patchFit);
}

void DeformPass::applyBranchDeformers(__VN_Model *owner)
{
    applyWaves(owner->waves ? VN_modelBranchWave(owner) : nullptr, /*branch=*/true);
    applyLattice(owner->branchLat ? VN_modelTreeLattice(owner) : nullptr);
    applyFitting(VN_modelTreeSplineFitting(owner), owner, VN_splineFit);
    applyFitting(VN_modelBranchPatchFitting(owner), owner, VN_patchFit);
}

// During an undo or a load the scene isn't complete, so its update list can't be sorted yet, and may refer to deleted
// objects. The scene is evaluated at the end.
static bool isListStale()
{
    return (VN_historyActive || vn_isLoading()) && vn_currentDict()->updList.dirty;
}

void DeformPass::applyQuickStretch()
{
    if (!isRelated(model, VN_REL_QUICK_STRETCH) || isListStale())
        return;

    float localTime = time;
    VN_UpdNode *node =
        VN_edFindUpdateNode(&vn_currentDict()->updList, model, VN_REL_QUICK_STRETCH, /*cursor=*/nullptr);
    if (node && node->active && node->nbInputs > 0 && node->inputs[0].active &&
        VN_checkActiveTime(node, time, &localTime) && copyToDeform(/*readsNormals=*/false))
        VN_animQuickStretchUpdate(node, localTime);
}

void DeformPass::applyClusterConstraints()
{
    for (int relation : {VN_REL_CLUSTER_CENTRE, VN_REL_CLUSTER_CENTRE_MATRIX}) {
        if (!isRelated(model, relation) || isListStale())
            continue;

        int cursor = 0;
        float localTime;
        VN_UpdList *list = &vn_currentDict()->updList;
        if (list->dirty && !vn_isEvaluating()) // it may refer to clusters that a command has deleted
            VN_elemdictTopoSort(&VN_RD, vn_currentDict(), list, VN_MAKE_LIST, VN_SORT_SCENE);
        while (VN_UpdNode *node = VN_edFindUpdateNode(list, model, relation, &cursor))
            if (VN_checkActiveTime(node, time, &localTime) && copyToDeform(/*readsNormals=*/false))
                VN_animMdlClusterCnsUpdate(node, relation == VN_REL_CLUSTER_CENTRE_MATRIX, time);
    }
}

} // namespace

// Resets the working copy to the current shape, and makes a new copy if the numbers of points differ.
static void restartWorkingCopy(__VN_Model *model)
{
    const vn_GeometryKind *kind = vn_geometryKind(model->type);
    if (model->type == VN_MODELTYPE_MESH && model->definition != model->data[0])
        static_cast<VN_Mesh *>(model->definition)->flags &= uint16_t(~VN_MESH_MIRRORED);
    if (!kind || model->definition == model->data[0] ||
        kind->transferPoints(model->data[0], model->definition))
        return;

    if (void *copy = kind->copy(model->data[0])) {
        if (model->definition != model->data[model->curdef])
            kind->dispose(model->definition);
        model->definition = copy;
        vn_curveNoteShown(model);
    }
}

// Resets the working copy to the current shape, posed by its skeleton
static void restart(__VN_Model *model, bool isSkin)
{
    restartWorkingCopy(model);
    model->flags &= ~VN_MARK_SKIN_POSED;
    if (isSkin && VN_envelopActive(model))
        VN_envelopCompUpdate(model);
}

// Applies all deformers. Returns true if the model has deformers of its own
static bool deform(__VN_Model *model, bool isSkin, bool stretched)
{
    DeformPass pass(model);
    pass.applyOwnDeformers();
    if (stretched)
        pass.applyQuickStretch();
    pass.applyClusterConstraints();
    pass.applyBranchDeformers(model);
    const bool isDeformed = pass.hasDeformed();

    // Goes up to the model on which this one depends; each father's branch deformers act in the father's space. A
    // drawing may have set a dependency that is no ancestor, so the loop also ends at the root.
    const bool skinInMotion = isSkin && VN_interactive && (model->flags & VN_MARK_UPDATING);
    for (__VN_Model *node = model; node != model->latdep && node->father; node = node->father) {
        if (!skinInMotion)
            pass.transformCopy(node->lmat);
        pass.applyBranchDeformers(node->father);
    }
    return isDeformed;
}

void VN_modelReadjustDefinition(__VN_Model *model)
{
    if (!model || (model->flags & VN_MARK_SHARES_GEOMETRY))
        return;

    std::optional<vn_PointsMove> points;
    // Outside of evaluations more than points may have changed, and callers rely on this function to mark it
    if (VN_glbAnim.evaluating)
        points.emplace(model);
    if (model->nbdef > 0) {
        const bool isSkin = vn_modelIsSkin(model);
        // A skin that was just posed for this frame isn't deformed yet.
        if (!(isSkin && VN_glbAnim.evaluating && (model->flags & VN_MARK_SKIN_POSED)))
            restart(model, isSkin);
        if (!deform(model, isSkin, /*stretched=*/true) && model->nbCus == 0 && model->latdep == model &&
            !(isSkin && VN_envelopActive(model)))
            VN_modelDeleteDefinition(model, VN_WORKING_COPY);
    }
    VN_modelTouchDefinition(model);
    finishNormals(model);
}

void *vn_modelUnstretched(__VN_Model *model)
{
    const vn_GeometryKind *kind = vn_geometryKind(model->type);
    void *copy = kind && model->nbdef > 0 && !(model->flags & VN_MARK_SHARES_GEOMETRY)
                     ? kind->copy(model->data[0])
                     : nullptr;
    if (!copy)
        return nullptr;

    void *const shown = std::exchange(model->definition, copy);
    const bool isSkin = vn_modelIsSkin(model);
    restart(model, isSkin);
    deform(model, isSkin, /*stretched=*/false);
    finishNormals(model);
    return std::exchange(model->definition, shown);
}

static bool transformBetween(const __VN_Model *from, const __VN_Model *to, VN_ModelType type, void *copy,
                  float matrix[4][4])
{
    const vn_GeometryKind *kind = vn_geometryKind(type);
    if (!kind || !from || from == to)
        return false;

    float normals[4][4];
    vn_worldToPlacement(to->gmat, matrix);
    VN_matrixMultiply(from->gmat, matrix, matrix);
    VN_matrixTransposeInverse(matrix, normals);
    kind->transform(copy, matrix, normals);
    return true;
}

void vn_modelToOwnSpace(const __VN_Model *model, VN_ModelType type, void *copy)
{
    // For a mesh that was made from another kind of surface, the normals still follow from its corners.
    if (float matrix[4][4]; copy && transformBetween(model->latdep, model, type, copy, matrix) &&
                            type == VN_MODELTYPE_MESH &&
                            static_cast<VN_Mesh *>(copy)->flags & VN_MESH_MIRRORED)
        turnMirroredNormals(type, copy, matrix);
}

void vn_modelFromOwnSpace(const __VN_Model *model, VN_ModelType type, void *copy)
{
    if (float matrix[4][4]; copy && model->latdep && transformBetween(model, model->latdep, type, copy, matrix))
        turnMirroredNormals(type, copy, matrix);
}

// Dependencies

static void updateDependency(__VN_Model *model, __VN_Model *dep)
{
    const __VN_Model *former = model->latdep;
    model->latdep = dep ? dep : model;
    if (model->nbdef == 0 || (model->flags & VN_MARK_SHARES_GEOMETRY))
        return;

    // If `latdep` has changed, the working copy is still in the space of the former model.
    const bool isApart = model->definition != model->data[model->curdef];
    const bool isDeformed = dep || vn_modelHasDeformer(model) || model->nbCus > 0 ||
                            (vn_modelIsSkin(model) && VN_envelopActive(model));
    if (isDeformed && (!isApart || former != model->latdep)) {
        VN_modelCheckCreateDefinition(model);
        VN_modelReadjustDefinition(model);
    } else if (!isDeformed && isApart) {
        VN_modelDeleteDefinition(model, VN_WORKING_COPY);
        model->definition = model->data[model->curdef];
        VN_modelTouchDefinition(model);
    }
}

__VN_Model *vn_deformerOfSons(__VN_Model *model)
{
    if (model->latdep != model)
        return model->latdep;

    return hasBranchDeformer(model) ? model : nullptr;
}

void VN_modelUpdateDependency(__VN_Model *model, __VN_Model *dep)
{
    if (!dep && model && model->father) // deformers above the branch still act on it
        dep = vn_deformerOfSons(model->father);

    int level = 0;
    while (model) {
        updateDependency(model, level > 0 ? vn_deformerOfSons(model->father) : dep);
        if (model->son) {
            model = model->son;
            ++level;
            continue;
        }

        while (model && !model->brother) {
            model = level > 0 ? model->father : nullptr;
            --level;
        }
        if (model)
            model = model->brother;
    }
}
