// Copies of models. The first pass builds new records with one geometry. The second pass walks over the original and
// the copy side by side and copies what belongs to their elements: animation, shapes, appearance, deformers.

#include "core/model/duplicate.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <tuple>
#include <unordered_map>
#include <utility>
#include <vector>

#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/path.h"
#include "core/database/attdict.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/database/settings.h"
#include "core/deform/cluster.h"
#include "core/deform/envelope.h"
#include "core/deform/fitting.h"
#include "core/deform/lattice.h"
#include "core/deform/metaball.h"
#include "core/geometry/mesh.h"
#include "core/geometry/patch.h"
#include "core/geometry/point_flag.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/classic_scaling.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/model/current_scene.h"
#include "core/model/geometry_kind.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/system/alloc.h"
#include "core/system/matrix.h"
#include "core/system/scaling_method.h"

// ---- Which geometry a copy starts with

namespace
{

enum class Source {
    BASE,    // the first shape
    WORKING, // as it is shown
    OWN,     // deformed by its own deformers, but not by those of its ancestors
    POSED,   // deformed by its skeleton alone
    ORIGINAL // the undeformed copy
};

struct Choice {
    Source source;
    bool updatesDependency; // the deformers that act on the copy have to be found again
};

// Describes either the deformers of a model itself or those of the model that its latdep points
// to. All false means that nothing deforms it from there.
struct Deformers {
    bool lattice, fitting;
    bool areOutside; // above the copied branch
    bool reachCopy;  // they are above the copy, too

    bool any() const { return lattice || fitting || areOutside; }
    bool stayBehind() const; // some of them won't act on the copy
};

} // namespace

// For deformers above the branch the duplication settings don't matter, just whether the copy is
// placed below them. For the others one missing kind is enough: with a lattice and a fitting,
// latticeDup on and deformAnim off, the result is true, as the fitting would be lost.
bool Deformers::stayBehind() const
{
    if (areOutside)
        return !reachCopy;
    return (lattice && !VN_glbDuplic.latticeDup) || (fitting && !VN_glbDuplic.deformAnim);
}

// Climbs through the fathers until it meets the root or runs past the top. Without a root nothing
// is outside, so the settings alone decide about deformers then. With a root, a null model counts
// as outside.
static bool isOutside(const __VN_Model *model, const vn_CopiedBranch &branch)
{
    while (model && model != branch.root)
        model = model->father;
    return branch.root && !model;
}

static bool hasFitting(__VN_Model *model)
{
    return VN_modelSplineFitting(model, nullptr) || VN_modelPatchFitting(model, nullptr);
}

static Deformers deformersOf(__VN_Model *model)
{
    return {vn_modelHasActiveLattice(model), hasFitting(model), /*areOutside=*/false, /*reachCopy=*/false};
}

static Deformers deformersAbove(const __VN_Model *model, const vn_CopiedBranch &branch)
{
    // A model that depends on nothing, or on itself as copyAlone arranges for a while, has no
    // deforming ancestor. The empty result makes both any() and stayBehind() false.
    if (!model->latdep || model->latdep == model)
        return {};
    Deformers above = deformersOf(model->latdep);
    above.areOutside = isOutside(model->latdep, branch);
    above.reachCopy = branch.staysBelowDeformers;
    return above;
}

// Whether a skin is copied with the skeleton that poses it
static bool isPosedAgain(__VN_Model *skin, const vn_CopiedBranch &branch)
{
    return vn_modelIsSkin(skin) && !isOutside(VN_envelopSkelRoot(skin), branch);
}

// Whether the copy gets the present, deformed geometry, since some of its deformers aren't copied. The other deformers
// aren't copied either then, since their effect is already in the geometry.
static bool keepsForm(__VN_Model *model, const vn_CopiedBranch &branch)
{
    // Both passes ask this about the original, so VN_glbDuplic and the branch must be the same in
    // both. Otherwise a lattice could be copied onto geometry that already contains its effect.
    // Models whose shapes are copied one by one don't keep the present form, since they need their
    // first shape as it is.
    return VN_glbDuplic.copyDeformed && !isPosedAgain(model, branch) &&
           !(VN_glbDuplic.shapeAnim && model->nbdef >= 2) &&
           (deformersOf(model).stayBehind() || deformersAbove(model, branch).stayBehind());
}

// The order of the cases matters. A skin that loses its skeleton is settled first, and after that
// block a skin is known to be posed by a copied skeleton.
static Choice chooseGeometry(__VN_Model *model, bool single, const vn_CopiedBranch &branch)
{
    const Deformers own = deformersOf(model), above = deformersAbove(model, branch);
    const bool isSkin = vn_modelIsSkin(model), isEvaluated = VN_glbDuplic.copyDeformed;
    const bool hasManyShapes = model->nbdef >= 2, copiesShapes = hasManyShapes && VN_glbDuplic.shapeAnim;
    // These ancestors will deform the copy once more, so their present effect mustn't be in the
    // geometry that is copied.
    const bool actAgain = above.any() && !above.stayBehind();

    // With a default branch isPosedAgain is true for all skins, so keepsForm is false for a single
    // copy and own.stayBehind() has to be asked as well. Example with copyDeformed, one shape and
    // a lattice on the skin but nothing above: with latticeDup the result is POSED, and the second
    // pass adds the lattice again; without it the result is WORKING, with the lattice's effect in
    // the points.
    if (isSkin && (single || !isPosedAgain(model, branch))) {
        Source present = Source::WORKING;
        if (keepsForm(model, branch) || own.stayBehind())
            present = actAgain ? Source::OWN : Source::WORKING;
        else if (own.any() || actAgain)
            present = Source::POSED;
        // Copied shapes need the first shape as their base, since copyShapes adds those from index
        // 1 on.
        return {copiesShapes  ? Source::BASE
                : isEvaluated ? present
                              : Source::ORIGINAL,
                /*updatesDependency=*/false};
    }
    if (keepsForm(model, branch))
        return {actAgain ? Source::OWN : Source::WORKING, /*updatesDependency=*/true};
    if (hasManyShapes && !copiesShapes && !isEvaluated)
        return {Source::ORIGINAL, !isSkin};
    // With no deformers in play the shown geometry can be taken as it is. A model with three
    // shapes and shapeAnim off thus gives a copy with a single shape, the present one.
    if (isEvaluated && !copiesShapes && !own.any() && !above.any() && !isSkin)
        return {Source::WORKING, /*updatesDependency=*/true};
    // Deformers that are copied or act again start from the first shape, so their effect isn't
    // applied twice.
    return {Source::BASE, !isSkin};
}

// Copies the geometry without the deformers of ancestors. onlyPosed: without the model's own deformers as well
static void *copyAlone(__VN_Model *model, const vn_GeometryKind *kind, bool onlyPosed)
{
    // std::tie holds references, so an assignment to own writes straight into the fields of the
    // model. The tuple deformers holds plain values in the same order and keeps them for the way
    // back.
    auto own = std::tie(model->nbNodeLat, model->nbBranchLat, model->nodeLat, model->branchLat,
                        model->nodeSplFit, model->branchSplFit, model->nodePtchFit, model->branchPtchFit);
    const std::tuple<int32_t, int32_t, VN_Lattice **, VN_Lattice **, VN_SplFitting *, VN_SplFitting *,
                     VN_PtchFitting *, VN_PtchFitting *>
        deformers = own;
    // While latdep points to the model itself, no ancestor counts as its deformer. The original is
    // changed for the length of this call, so nothing else may use it meanwhile.
    __VN_Model *dependency = std::exchange(model->latdep, model);
    if (onlyPosed)
        own = decltype(deformers)();
    VN_modelReadjustDefinition(model);
    void *copy = kind->copy(model->definition);

    // The fields go back before the second readjustment. In the other order the original's
    // definition would be left without the effect of its deformers.
    own = deformers;
    model->latdep = dependency;
    VN_modelReadjustDefinition(model);
    return copy;
}

static void *copyChosen(__VN_Model *model, const vn_GeometryKind *kind, Source source)
{
    if (source == Source::OWN || source == Source::POSED)
        return copyAlone(model, kind, source == Source::POSED);
    if (source == Source::ORIGINAL && model->orgdef)
        return kind->copy(model->orgdef);
    if (source != Source::WORKING || !model->definition || model->definition == model->data[0])
        return kind->copy(model->data[0]);

    // This is a separate definition and not the first shape, so its copy is converted to the
    // model's own space before it can serve as a shape.
    void *copy = kind->copy(model->definition);
    vn_modelToOwnSpace(model, model->type, copy);
    return copy;
}

static void *copyMetaRecord(__VN_Model *model, __VN_Model *copy)
{
    if (model->type == VN_MODELTYPE_METABALL)
        return VN_metaballCopy(static_cast<VN_Metaball *>(model->data[0]), copy);

    return vn_metaSystemCopy(static_cast<VN_MetaSystem *>(model->data[0]), copy);
}

static void copyGeometry(__VN_Model *model, __VN_Model *copy, Source source)
{
    if (model->nbdef == 0 || !model->data[0])
        return;

    const vn_GeometryKind *kind = vn_geometryKind(model->type);
    const bool isMeta = model->type == VN_MODELTYPE_METABALL || model->type == VN_MODELTYPE_META_SYSTEM;
    if (!kind && !isMeta)
        return;

    if (kind && model->orgdef)
        copy->orgdef = kind->copy(model->orgdef);
    void *geometry = kind ? copyChosen(model, kind, source) : copyMetaRecord(model, copy);
    // Shapes below a deformer have old normals.
    if (geometry && model->type == VN_MODELTYPE_MESH && model->nbdef > 1)
        vn_meshRenewPolygonNormals(static_cast<VN_Mesh *>(geometry));
    // Until the definition is added the geometry belongs to this function, so a failure disposes
    // of it here.
    if (geometry && !VN_modelAddDefinition(copy, model->type, geometry) && kind)
        kind->dispose(geometry);

    // Marks of zipped edges refer to partners of the original.
    if (model->type == VN_MODELTYPE_PATCH && copy->definition) {
        const auto *patch = static_cast<VN_Patch *>(copy->definition);
        const size_t count = patch->pointFlags ? size_t(patch->uNbPoints) * patch->vNbPoints : 0;
        for (size_t i = 0; i < count; ++i)
            patch->pointFlags[i] &= uint16_t(~VN_POINT_ZIPPED);
    }
}

// ---- First pass

static void copyEnvelopeRole(__VN_Model *model, __VN_Model *copy, bool single)
{
    if (model->envRole == VN_ENV_NONE || model->envRole == VN_ENV_TUBE)
        return;

    // A single copy belongs to no skeleton, and as a skeleton holds no skin. A copied branch keeps all roles.
    switch (model->envRole) {
    case VN_ENV_LOCAL:
    case VN_ENV_GLOBAL:
    case VN_ENV_RIGID:
    case VN_ENV_FLEXIBLE:
        if (!single)
            copy->envRole = model->envRole;
        break;

    case VN_ENV_SKEL:
    case VN_ENV_ROOT_GLOBAL:
    case VN_ENV_ROOT_LOCAL:
        // A root that is copied alone becomes an ordinary part of a skeleton. For a branch,
        // copyUnder calls VN_envelopCopy later, when the father is known; calling it here as well
        // would run it twice.
        copy->envRole = single ? int32_t(VN_ENV_SKEL) : model->envRole;
        if (single)
            VN_envelopCopy(model, /*father=*/nullptr, copy);
        break;

    default:
        copy->envRole = model->envRole;
        break;
    }
}

__VN_Model *VN_modelCopyNode(__VN_Model *model, int single)
{
    return VN_modelCopyNode(model, single, {});
}

// Builds an unlinked record; the callers set father, son and brother. If there is no memory for
// the record the result is null, but if the geometry or envRest can't be copied, the copy just
// goes without them.
__VN_Model *VN_modelCopyNode(__VN_Model *model, int single, const vn_CopiedBranch &branch)
{
    __VN_Model *copy = model ? VN_modelAllocate(model->name) : nullptr;
    if (!copy)
        return nullptr;

    copy->type = model->type;
    copy->bboxDisp = model->bboxDisp;
    copy->matte = model->matte;
    copy->matteMode = model->matteMode;
    copy->bmin = model->bmin;
    copy->bmax = model->bmax;
    copy->scal = model->scal;
    copy->vrot = model->vrot;
    copy->trans = model->trans;
    std::copy_n(model->pathParam, 2, copy->pathParam);
    VN_matrixCopy(model->mrot, copy->mrot);
    VN_matrixCopy(model->gmat, copy->gmat);
    copy->renderFlags = model->renderFlags;
    copy->renderMode = model->renderMode;
    if (VN_glbManip.scalingMethod == VN_SCALING_CLASSICAL)
        VN_classicModelCompInfoCopy(model, copy);

    const Choice choice = chooseGeometry(model, single, branch);
    copyGeometry(model, copy, choice.source);

    copy->role = model->role;
    if (model->role != VN_ALGO_NONE)
        VN_modelAlgoTypeCopy(model, copy);
    copyEnvelopeRole(model, copy, single);
    if (model->envRest) {
        copy->envRest = static_cast<envsrt *>(VN_malloc(sizeof(envsrt)));
        if (copy->envRest)
            *copy->envRest = *model->envRest;
    }
    if (model->kineInfo || model->phyProps || model->jntInfo || model->chnVars || model->consList)
        VN_modelDynaInfoCopy(model, copy);
    copy->invKin = model->invKin ? VN_invKinCopy(model->invKin) : nullptr;

    // Comes when the geometry, the role and the envelope data are in place. It is left out for
    // skins: chooseGeometry returns false for them in all its cases.
    if (choice.updatesDependency)
        VN_modelUpdateDependency(copy, nullptr);
    return copy;
}

static __VN_Model *copyUnder(__VN_Model *model, __VN_Model *father, const vn_CopiedBranch &branch)
{
    __VN_Model *copy = VN_modelCopyNode(model, VN_COPY_FOR_HIERARCHY, branch);
    if (!copy)
        return nullptr;

    copy->father = father;
    if (model->envRole != VN_ENV_NONE || model->envInfo)
        VN_envelopCopy(model, father, copy);
    return copy;
}

// Walks with two pointers in step rather than by recursion, so the depth of the tree costs no
// stack. For a root A with sons B and C, and D below B, the copies are made in the order A, B, D,
// C. Running out of memory gives a partial tree, and null just if the first copy fails.
static __VN_Model *copyHierarchy(__VN_Model *model, __VN_Model *father, const vn_CopiedBranch &branch)
{
    __VN_Model *first = model ? copyUnder(model, father, branch) : nullptr;
    if (!first)
        return nullptr;

    // Walks depth first through original and copy. A root is copied alone, a child with its later brothers.
    __VN_Model *copy = first;
    int level = 0;
    while (true) {
        // The assignment sets the son to null when its copy fails. The walk then treats the model
        // as one without sons and goes on with its brothers, so a whole subtree can be missing.
        if (model->son && (copy->son = copyUnder(model->son, copy, branch))) {
            model = model->son;
            copy = copy->son;
            ++level;
            continue;
        }

        // Both pointers climb together, or they would no longer stand on matching models. The
        // level keeps the climb from leaving the branch.
        while (level > 0 && !model->brother) {
            model = model->father;
            copy = copy->father;
            --level;
        }
        if (!model->brother || (level == 0 && !father))
            return first;

        // A failure here ends the walk, as later brothers could only be linked through this one.
        copy->brother = copyUnder(model->brother, copy->father, branch);
        if (!copy->brother)
            return first;
        model = model->brother;
        copy = copy->brother;
    }
}

__VN_Model *VN_modelCopy(__VN_Model *model, __VN_Model *father)
{
    return VN_modelCopy(model, father, {});
}

__VN_Model *VN_modelCopy(__VN_Model *model, __VN_Model *father, const vn_CopiedBranch &branch)
{
    __VN_Model *first = copyHierarchy(model, father, branch);

    // Groups refer to their metaballs, so they are copied when all metaballs are there.
    for (__VN_Model *copy = first; copy; copy = copy->brother, model = model->brother)
        for (__VN_Model *from = model, *to = copy; from && to;
             from = VN_modelNextSon(model, from), to = VN_modelNextSon(copy, to))
            VN_metaGroupCopy(to, from);
    return first;
}

// ---- Placement

void VN_modelCopyTransformation(__VN_Model *from, __VN_Model *to)
{
    if (!from || !to)
        return;

    // First gives the copy the values of a root.
    to->scal = from->scal;
    to->vrot = from->vrot;
    to->trans = from->trans;
    VN_matrixCopy(from->mrot, to->mrot);
    if (const __VN_Model *father = from->father) {
        // From here on the values are relative to the world. A local scale of 2 below a father
        // with a global scale of 3 becomes 6. The angles are taken from the new matrix, so that
        // vrot and mrot agree, and the position goes through the father's whole matrix.
        to->scal = {to->scal.x * father->gscl.x, to->scal.y * father->gscl.y, to->scal.z * father->gscl.z};
        VN_matrixMultiplySub3(to->mrot, father->grot, to->mrot);
        VN_matrixExtractXyzRotation(to->mrot, &to->vrot);
        VN_vectorMultiplyMatrix(&to->trans, father->gmat, &to->trans, 1);
    }

    // Turns the world values into values relative to the new father. A copy without a father needs
    // no such step, since the two are the same for a root.
    if (to->father)
        VN_modelCompensateParentingMatrix(to, to->father);
    vn_modelUpdateBranch(to->father, to);
}

// ---- Second pass

__VN_Model *vn_CopiedTogether::usedByCopy(__VN_Model *usedByOriginal) const
{
    const auto entry = copies.find(usedByOriginal);
    return entry == copies.end() ? usedByOriginal : entry->second;
}

void VN_modelTransfoAnimCopy(__VN_Model *from, __VN_Model *to, const vn_CopiedTogether &together)
{
    if (!from || !to)
        return;

    // The flags in VN_ATD are global and select which curves VN_elemdictCopyElemAnim copies. They
    // are cleared first, because copyShapes sets them for shapes of the models handled before.
    VN_fcvTableSet(VN_NO_TYPES);
    for (int type :
         {VN_FCV_MODEL_SCALING_X, VN_FCV_MODEL_SCALING_Y, VN_FCV_MODEL_SCALING_Z, VN_FCV_MODEL_ROTATION_X,
          VN_FCV_MODEL_ROTATION_Y, VN_FCV_MODEL_ROTATION_Z, VN_FCV_MODEL_TRANSLATION_X,
          VN_FCV_MODEL_TRANSLATION_Y, VN_FCV_MODEL_TRANSLATION_Z, VN_FCV_MODEL_PATH})
        VN_attdictSetFcurveFlag(&VN_ATD, type, /*flag=*/1);

    if (from->path) {
        // A path copied in the same operation is replaced by its copy; another path is shared with
        // the original. Thus together has to be filled before this call.
        to->path = together.usedByCopy(from->path);
        VN_pathElementSet(to, VN_GRAF_MODEL, to->path);
    }

    VN_ElemDict *dict = vn_currentDict();
    __VN_Elem *fromElem = vn_elementOf(from), *toElem = vn_elementOf(to);
    if (dict && fromElem && toElem)
        VN_elemdictCopyElemAnim(dict, fromElem, toElem, chapters::models, fromElem->index, toElem->index);
    if (to->path && toElem) // a copied path doesn't know yet that keys are linked to its points
        vn_pathNoteKeys(VN_edFindFcv(toElem, VN_RELGR_TRANSFO, VN_REL_MODEL_PATH), to->path);

    // An effector's axes without keys are only stored in its goal, so the copy gets the goal, too. It counts as solved,
    // since the copy already has the pose, and since edits of the chain only drop solved goals.
    if (from->invKin && from->invKin->goalState != VN_IKGOAL_NONE && vn_invKinUsersAxes(to)) {
        to->invKin->goal = from->invKin->goal;
        to->invKin->goalState = VN_IKGOAL_SOLVED;
    }
}

// Places the copy's box beside its father's, like the original's box in the schematic.
static void copyElementSettings(__VN_Model *setup, __VN_Model *model)
{
    __VN_Elem *from = vn_elementOf(setup), *to = vn_elementOf(model);
    if (!from || !to)
        return;

    if (from->listNode && to->listNode)
        to->listNode->collapsed = from->listNode->collapsed;

    __VN_Elem *fromFather = vn_elementOf(setup->father);
    __VN_Elem *toFather = vn_elementOf(model->father);
    // Keeps the offset from the father's box: the original at 30, its father at 10 and the new
    // father at 100 put the copy at 120. The new father's box must have its place already, which
    // holds within a branch since fathers are handled before their sons.
    if (from->grafNode && fromFather && toFather) {
        to->schemX = from->schemX - fromFather->schemX + toFather->schemX;
        to->schemY = from->schemY - fromFather->schemY + toFather->schemY;
    }
    to->schemHidden = from->schemHidden;
    to->schemFlags = from->schemFlags;
}

static void copyShapes(__VN_Model *setup, __VN_Model *model)
{
    const vn_GeometryKind *kind = vn_geometryKind(setup->type);
    if (!kind || setup->type != model->type)
        return;

    VN_setFcvTableEntriesFromChap(chapters::shapes);
    // Starts at 1, as the first pass has already made the first shape. With three shapes, two are
    // added here. One that fails is disposed of and left out, and the others still follow.
    for (int i = 1; i < setup->nbdef; ++i) {
        void *shape = kind->copy(setup->data[i]);
        if (shape && !VN_modelAddDefinition(model, setup->type, shape))
            kind->dispose(shape);
    }
    VN_edAddShape(model);
    model->shapeInterp = setup->shapeInterp;
    model->shapeWeight = setup->shapeWeight;

    VN_ElemDict *dict = vn_currentDict();
    __VN_Elem *from = VN_edGetElemFromShape(setup, nullptr), *to = VN_edGetElemFromShape(model, nullptr);
    if (dict && from && to) {
        VN_elemdictCopyElemAnim(dict, from, to, chapters::shapes, from->index, to->index);
        VN_updateWeightFcvNames(to, VN_RELGR_PARAM, VN_ATTR_SHAPE_WEIGHTS);
    }
}

static void copyClusters(__VN_Model *setup, __VN_Model *model)
{
    if (!setup->klusters)
        return;

    VN_klusterListAssignToModel(
        model,
        VN_modelklusterListDuplicate(setup, /*applyMatrix=*/0, /*makesElement=*/1, VN_glbDuplic.klusterAnim));
    if (setup->clusterAnim)
        VN_clusterModelUpdate(model);
}

static bool copiesTextures(const VN_DuplicSettings &options)
{
    // Textures of materials count only when the materials are duplicated: txt2dLclDup alone gives
    // false, together with materialDup true. The settings for global textures count by themselves.
    const bool ofMaterials = options.txt2dLclDup || options.txt3dLclDup || options.txt3dLclShr;
    return (options.materialDup && ofMaterials) || options.txt2dGlbDup || options.txt3dGlbDup ||
           options.txt3dGlbShr;
}

static void relateSkinToItself(__VN_Model *model)
{
    if (const __VN_Elem *elem = vn_elementOf(model))
        VN_elemdictAddRelation(vn_currentDict(), &VN_RD, elem->index, elem->index, VN_REL_MODEL_ENVELOPE,
                               /*rule=*/1,
                               /*position=*/0);
}

// Instances leave at two points. If the copy is a new instance of an ordinary model, it gets
// element settings and placement curves alone. If the original is an instance too, the copy also
// takes shapes, clusters, materials and textures as the settings say, then stops before the
// deformers and user data.
static void copyNodeFromSetup(__VN_Model *setup, __VN_Model *model, const vn_CopiedBranch &branch,
                              const vn_CopiedTogether &together)
{
    const VN_DuplicSettings &options = VN_glbDuplic;
    copyElementSettings(setup, model);
    if (options.transfoAnim)
        VN_modelTransfoAnimCopy(setup, model, together);
    if (model->role == VN_ALGO_INSTANCE && setup->role != VN_ALGO_INSTANCE)
        return; // a new instance has the appearance of its master

    if (options.shapeAnim && setup->nbdef >= 2)
        copyShapes(setup, model);
    if (options.klusterDup)
        copyClusters(setup, model);

    if (options.materialDup || options.materialShr)
        VN_materialCopyShareSetup(setup, model);
    if (copiesTextures(options))
        VN_txtCopyFromSetup(setup, model, VN_COPY_CHOSEN_TEXTURES, VN_KEEP_PROJECTION);
    if (model->role == VN_ALGO_INSTANCE)
        return; // all else comes from the master

    // Has to agree with the choice of geometry in the first pass. With the form kept, lattices and
    // fittings are left out even if their settings are on.
    const bool formIsKept = keepsForm(setup, branch);
    if (options.latticeDup && !formIsKept && vn_modelHasActiveLattice(setup))
        VN_latticeCopyFromSetup(setup, model);
    if (vn_modelIsSkin(model))
        relateSkinToItself(model);
    if (options.userDataDup) {
        VN_userDataCopyFromSetup(setup->userData, &model->userData);
        VN_vrtPolUserDataCopyFromSetup(setup, model);
    }
    if (options.deformAnim && !formIsKept && hasFitting(setup))
        vn_deformationCopyFromSetup(setup, model, together);
}

void VN_modelCopyFromSetup(__VN_Model *setup, __VN_Model *copy)
{
    vn_CopiedTogether together;
    VN_modelCopyFromSetup(setup, copy, {}, together);
}

void VN_modelCopyFromSetup(__VN_Model *setup, __VN_Model *copy, const vn_CopiedBranch &branch,
                           vn_CopiedTogether &together)
{
    if (!setup || !copy)
        return;

    // Follows the hierarchy of the copy, which may have fewer models than the original if memory ran out.
    std::vector<std::pair<__VN_Model *, __VN_Model *>> pairs;
    const bool withBrothers = copy->father != nullptr;
    int level = 0;
    while (setup && copy) {
        pairs.emplace_back(setup, copy);
        // If the son wasn't copied, the original's whole subtree is passed over, and the pointers
        // stay in step.
        if (copy->son && setup->son) {
            setup = setup->son;
            copy = copy->son;
            ++level;
            continue;
        }

        while (level > 0 && !copy->brother) {
            setup = setup->father;
            copy = copy->father;
            --level;
        }
        if (level == 0 && !withBrothers)
            break;
        setup = setup->brother;
        copy = copy->brother;
    }

    // All copies have to be known before the first node is handled, since a model may follow a
    // path that comes later in the tree.
    for (const auto &[from, to] : pairs)
        if (to->role != VN_ALGO_INSTANCE) // an instance has no shape that others could use
            together.add(from, to);
    for (const auto &[from, to] : pairs)
        copyNodeFromSetup(from, to, branch, together);
}

// ---- User data

static __VN_UserNode *copyUserNode(const __VN_UserNode *from)
{
    auto *node = static_cast<__VN_UserNode *>(VN_calloc(1, sizeof(__VN_UserNode)));
    if (!node)
        return nullptr;

    node->tag = from->tag ? strdup(from->tag) : nullptr;
    node->kind = from->kind;
    // The size is set just when the block exists. If its allocation fails, the node keeps its tag
    // and kind with size 0.
    if (from->data && from->size > 0 && (node->data = VN_malloc(size_t(from->size)))) {
        memcpy(node->data, from->data, size_t(from->size));
        node->size = from->size;
    }
    return node;
}

void VN_userDataCopyFromSetup(const __VN_UserNode *from, __VN_UserNode **to)
{
    if (!from || !to)
        return;

    // The pointer moves from slot to slot, so the copies keep the order of the original. A failed
    // allocation stores null in the slot, and the chain ends there with the nodes made so far. The
    // former content of the first slot isn't freed.
    for (; from; from = from->next) {
        *to = copyUserNode(from);
        if (!*to)
            return;
        to = &(*to)->next;
    }
}

void vn_userDataTransfer(const __VN_UserNode *from, __VN_UserNode **to)
{
    *to = nullptr;
    if (VN_glbDuplic.userDataDup)
        VN_userDataCopyFromSetup(from, to);
}

void VN_subelUserDataCopyFromSetup(const kluster *from, __VN_UserNode *const *chains, kluster **to,
                                   __VN_UserNode ***toChains, int indexesPerPoint)
{
    *to = nullptr;
    *toChains = nullptr;
    if (!from || !chains || from->nbPoints < 1)
        return;

    auto *cluster = static_cast<kluster *>(VN_calloc(1, sizeof(kluster)));
    const size_t count = size_t(from->nbPoints) * indexesPerPoint;
    auto *indexes = static_cast<int32_t *>(VN_calloc(count, sizeof(int32_t)));
    auto **copies = static_cast<__VN_UserNode **>(VN_calloc(size_t(from->nbPoints), sizeof(__VN_UserNode *)));
    // All three blocks or none: free accepts null, so whichever were made are released and both
    // results stay null.
    if (!cluster || !indexes || !copies) {
        free(cluster);
        free(indexes);
        free(copies);
        return;
    }

    cluster->state = from->state;
    cluster->nbPoints = from->nbPoints;
    cluster->indexes = indexes;
    if (from->indexes)
        std::copy_n(from->indexes, count, indexes);
    for (int i = 0; i < from->nbPoints; ++i)
        VN_userDataCopyFromSetup(chains[i], &copies[i]);
    *to = cluster;
    *toChains = copies;
}

// Points and polygons are handled apart, and where the original lacks the cluster or the chains,
// the fields of the copy aren't touched. The settings aren't read here; copyNodeFromSetup tests
// userDataDup before the call.
void VN_vrtPolUserDataCopyFromSetup(__VN_Model *from, __VN_Model *to)
{
    if (from->vrtUserKl && from->vrtUserData)
        VN_subelUserDataCopyFromSetup(from->vrtUserKl, from->vrtUserData, &to->vrtUserKl, &to->vrtUserData,
                                      from->type == VN_MODELTYPE_FACE ? 2 : 1);
    if (from->polUserKl && from->polUserData)
        VN_subelUserDataCopyFromSetup(from->polUserKl, from->polUserData, &to->polUserKl, &to->polUserData);
}
