/*
 * Makes and frees the nodes of a model hierarchy, and answers small questions about a node's
 * marks, its role in a skeleton, its current material and its name. VN_modelDispose hands the tree
 * to vn_modelDisposeTree, which walks it from the leaves upwards and passes one unlinked node at a
 * time to VN_modelDisposeNode. That function first removes what others may still look up through
 * the model, then runs the static helpers, each of which gives back one group of members, and
 * frees the record last. New models draw their numbers from the shared counter vn_modelCounter.
 */
#include "core/model/model.h"
#include "core/construction/curve_users.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "core/anim/element_anim.h"
#include "core/database/sceneelem.h"
#include "core/database/settings.h"
#include "core/deform/cluster.h"
#include "core/deform/envelope.h"
#include "core/deform/lattice.h"
#include "core/deform/wave.h"
#include "core/geometry/mesh.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/classic_scaling.h"
#include "core/kinematics/dynamic_constraint.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/matter/material.h"
#include "core/matter/render/rendertri.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"
#include "core/model/edits.h"
#include "core/model/geometry_kind.h"
#include "core/model/graflist/display_triangles.h"
#include "core/system/alloc.h"
#include "core/system/matrix.h"

int32_t vn_modelCounter = 0;

// Life

__VN_Model *VN_modelAllocate(const char *name)
{
    // The members that aren't set below rely on the record being zeroed: null links, no geometry,
    // no materials.
    auto *model = static_cast<__VN_Model *>(VN_calloc(1, sizeof(__VN_Model)));
    if (!model)
        return nullptr;

    // Files store the number in 16 bits. It is printed without a sign, since a "-" in a name ends its prefix.
    const int number = vn_modelCounter + 1;
    // Room for "obj", at most five digits and the terminator. Number 70000 wraps to 4464 and gives
    // "obj4464"; number 40000 gives "obj40000", although `serial` then holds -25536.
    char numbered[24];
    if (!name)
        snprintf(numbered, sizeof numbered, "obj%u", unsigned(uint16_t(number)));
    model->name = strdup(name ? name : numbered);
    if (!model->name) {
        free(model);
        return nullptr;
    }

    // Raised only now that both allocations have succeeded, so a failed call uses up no number.
    vn_modelCounter = number;
    model->serial = int16_t(number);
    model->elem = -1;
    model->changed = VN_CHANGED_AT_START;
    model->changedHw = VN_CHANGED_AT_START;
    model->latdep = model;
    model->renderFlags = VN_SEEN_BY_ALL;
    model->matte = 1.0f;

    for (VN_Vector *scaling : {&model->hscl, &model->scal, &model->gscl, &model->cScl})
        *scaling = {1.0f, 1.0f, 1.0f};
    // `matrix` points to a whole 4x4 array, so sizeof *matrix covers all 16 floats and not just
    // one row.
    for (auto *matrix : {&model->mrot, &model->hrot, &model->grot, &model->gmat, &model->lmat, &model->cRot})
        memcpy(*matrix, VN_identite, sizeof *matrix);

    return model;
}

void VN_userDataDispose(__VN_UserNode **chain)
{
    if (!chain)
        return;

    // The head moves on before its node is freed, so *chain is a valid list at each step and null
    // at the end.
    while (__VN_UserNode *node = *chain) {
        *chain = node->next;
        free(node->tag);
        free(node->data);
        free(node);
    }
}

void VN_subelUserDataDispose(kluster **cluster, __VN_UserNode ***chains)
{
    // The number of lists is known only from the cluster's nbPoints, so the lists have to go
    // before the cluster does.
    if (chains && *chains) {
        for (int i = 0; cluster && *cluster && i < (*cluster)->nbPoints; ++i)
            VN_userDataDispose(&(*chains)[i]);
        free(*chains);
        *chains = nullptr;
    }

    if (cluster && *cluster) {
        free((*cluster)->name);
        free((*cluster)->indexes);
        free(*cluster);
        *cluster = nullptr;
    }
}

// Frees the materials that no other object uses. The array is taken from the model first, since freeing a material
// removes it from all models that still list it.
static void disposeMaterials(__VN_Model *model)
{
    __VN_Material **materials = model->mtrl;
    const int count = materials ? model->nbMtrl : 0;
    model->mtrl = nullptr;
    model->nbMtrl = 0;
    model->curMtrl = 0;
    model->curMtrlPtr = nullptr;

    for (int i = 0; i < count; ++i) {
        __VN_Material *material = materials[i];
        if (!material)
            continue;
        // One material may fill several entries. All of them are counted and cleared at its first
        // occurrence, so it is handled once: for [A, B, A], i = 0 finds 2 entries and leaves
        // [null, B, null], and i = 2 is skipped.
        const int64_t entries = std::count(materials + i, materials + count, material);
        std::replace(materials + i, materials + count, material, static_cast<__VN_Material *>(nullptr));
        // For a released model, deletedUsers counts entries and not models, hence the subtraction
        // of all the entries found. The material stays as long as that count is above 0 or
        // something else uses it.
        const bool released = model->flags & VN_MARK_RELEASED;
        if (released)
            material->deletedUsers -= int32_t(entries);
        if (material->deletedUsers > 0 || VN_materialStillUsed(material))
            continue;

        // The model was deleted, so the material has no element any more, and this was its last user.
        if (!VN_edDisposeMaterial(material, /*freeIt=*/1) && released)
            free(material);
    }

    free(materials);
}

static void disposeTextures(__VN_Model *model)
{
    __VN_LclMap *texture = model->txt;
    model->txt = nullptr;
    model->gTxt = nullptr;
    model->nbTxt = 0;

    while (texture) {
        // Read before the texture is disposed of, since its record may be gone afterwards.
        __VN_LclMap *next = texture->next;
        // A texture that was never in a scene belongs to this model alone.
        if (!VN_edDisposeTexture2D(texture))
            VN_txt2dDispose(/*model=*/nullptr, &texture);
        texture = next;
    }

    // Outside of scenes several models may share a solid texture without element, so that isn't freed.
    __VN_Texture3D *solid = model->txt3D;
    // Cleared before the question below, so that this model no longer refers to the texture when
    // its remaining users are looked for.
    model->txt3D = nullptr;
    if (solid && !VN_texture3DStillUsed(solid))
        VN_edDisposeTexture3D(solid);
}

static void disposeLattices(__VN_Model *model, bool branch)
{
    // References to the members themselves, so the same code empties either list and resets its
    // own count.
    VN_Lattice **&list = branch ? model->branchLat : model->nodeLat;
    int32_t &count = branch ? model->nbBranchLat : model->nbNodeLat;
    if (!list)
        return;

    // Runs while the list and its count are still intact; they are cleared only further down.
    VN_modelDeleteLatticeAnimation(model, branch);
    for (int i = 0; i < count; ++i)
        if (list[i])
            VN_latticeDispose(&list[i]);

    free(list);
    list = nullptr;
    count = 0;
    // Comes after the list is emptied, so the tree is deformed again without these lattices.
    // During VN_modelDispose the node is already its own root, and no other model is touched.
    VN_modelUpdateDependency(VN_modelRoot(model), nullptr);
}

static void disposeDeformers(__VN_Model *model)
{
    for (int branch : {0, 1})
        VN_modelSplineFittingReset(model, branch);
    for (int branch : {0, 1})
        VN_modelPatchFittingReset(model, branch);

    if (model->waves)
        VN_modelUnlinkAllWaves(model);

    disposeLattices(model, /*branch=*/false);
    disposeLattices(model, /*branch=*/true);
}

static void disposeKinematics(__VN_Model *model)
{
    if (model->kineInfo || model->phyProps || model->jntInfo || model->jntVars || model->chnVars ||
        model->consList)
        VN_modelDynaInfoDispose(model, VN_LEAVE_SIMULATED_KEYS); // they were freed with the curves
    vn_dynaConstraintForget(model);
    if (model->invKin)
        VN_invKinDispose(&model->invKin);
    if (model->envInfo)
        VN_envelopInfoDispose(&model->envInfo);
    free(model->envRest);
    free(model->envWork);
    // The tubing is in no hierarchy, so the walk over the tree never reaches it and it must be
    // freed from here. If there is none, the call returns at once.
    VN_modelDispose(&model->tubing, VN_WITHOUT_BROTHERS);

    if (model->klusters)
        VN_klusterDisposeAll(model);
    if (model->clusterAnim)
        VN_clusterDispose(&model->clusterAnim);
    if (model->cCompList)
        VN_classicMdlCompInfoDispose(&model->cCompList);
}

static void disposeDisplayData(__VN_Model *model)
{
    if (model->tmesh)
        VN_mdlRemoveTmesh(model);
    vn_disposeRenderArrays(model);
}

// Clears the links of the partners that point back to this model, so that none is left dangling. A
// partner that already points elsewhere belongs to another pair and is left alone. The model's own
// two links stay as they are, because it is about to be freed.
static void forgetLastSon(__VN_Model *model)
{
    if (model->lastSon && model->lastSon->lastSonOf == model)
        model->lastSon->lastSonOf = nullptr;
    if (model->lastSonOf && model->lastSonOf->lastSon == model)
        model->lastSonOf->lastSon = nullptr;
}

// Expects a node that is already out of its hierarchy: father, brother and son aren't relinked
// here. vn_modelDisposeTree delivers nodes in that state; other callers must see to it themselves.
void VN_modelDisposeNode(__VN_Model **model)
{
    if (!model || !*model)
        return;

    __VN_Model *gone = *model;
    VN_modelResetAll(gone); // removes curves and relations while the model can still be found by them
    VN_modelDeleteDefinition(gone, VN_ALL_DEFINITIONS);

    vn_curveForgetUsers(gone);
    disposeMaterials(gone);
    disposeTextures(gone);
    disposeDeformers(gone);
    disposeKinematics(gone);
    disposeDisplayData(gone);

    VN_userDataDispose(&gone->userData);
    VN_subelUserDataDispose(&gone->vrtUserKl, &gone->vrtUserData);
    VN_subelUserDataDispose(&gone->polUserKl, &gone->polUserData);

    forgetLastSon(gone);
    free(gone->name);
    free(gone->shapeFile);
    free(gone->tagData);
    free(gone);
    *model = nullptr;
}

// Unlinks the brothers from `first` to `last` from their father.
static void unlinkSons(__VN_Model *first, __VN_Model *last)
{
    __VN_Model *father = first->father;
    if (!father)
        return;

    // Walks over the links instead of the nodes, so the first son needs no special case. With sons
    // A, B, C, D and the range B to C, `link` ends at A's brother, which becomes D; with the range
    // A to C it is father->son itself. If `first` isn't in the chain, nothing changes. The father
    // and brother members of the range are left to the caller.
    __VN_Model **link = &father->son;
    while (*link && *link != first)
        link = &(*link)->brother;
    if (*link)
        *link = last->brother;
}

void vn_modelDisposeTree(__VN_Model **model, bool withBrothers, void (*disposeNode)(__VN_Model **))
{
    if (!model || !*model)
        return;

    // Without withBrothers `last` stays the node itself, so the later brothers move up in the
    // father's chain and survive.
    __VN_Model *node = *model, *last = node;
    while (withBrothers && last->brother)
        last = last->brother;
    unlinkSons(node, last);
    node->father = nullptr;
    last->brother = nullptr;

    // Frees sons before their father. Each node is unlinked first, so that it is its own root and freeing it changes no
    // other model. There is no recursion, so hierarchies may be as deep and wide as they like.
    __VN_Model *father = nullptr;
    // For R with the sons A and B: the walk goes down to A, makes B the first son of R and frees
    // A, then frees B, which leaves R without sons, and climbs to R. R has neither brother nor
    // father now, so `node` becomes null and the loop ends.
    while (node) {
        while (node->son) {
            // The climb below follows father links, so they are set on the way down, as they are
            // for the next brother, and needn't have been right before.
            node->son->father = node;
            father = node;
            node = node->son;
        }

        __VN_Model *next = node->brother;
        if (father)
            father->son = next;
        if (next)
            next->father = father;
        node->father = nullptr;
        node->brother = nullptr;
        // Needed here as well as in VN_modelDisposeNode, since `disposeNode` may be another
        // function. Sons go first and thereby clear their father's lastSon before the father's
        // turn comes.
        forgetLastSon(node);
        disposeNode(&node);

        node = next ? next : father;
        // After the last son the father itself is the next node, so the cursor moves up one level
        // while the father's record still exists. Above the top nodes it is null.
        if (!next && father)
            father = father->father;
    }

    *model = nullptr;
}

void VN_modelDispose(__VN_Model **model, int withBrothers)
{
    vn_modelDisposeTree(model, withBrothers, VN_modelDisposeNode);
}

// Marks, kinds, current material

void vn_modelMarkChanged(__VN_Model *model, uint32_t changes)
{
    // Two separate masks, because saving and updating the display each have their own idea of what
    // is still to be done.
    model->changed |= changes;
    model->changedHw |= changes;
    if (!VN_glbAnim.evaluating) // evaluating changes the frame, whose recorded picture is still valid
        vn_countEdit();
    if (changes & VN_CHANGED_GEOMETRY)
        model->flags &= ~VN_MARK_SKIN_POSED;

    constexpr uint32_t ofMeshes =
        VN_CHANGED_GEOMETRY | VN_CHANGED_MATERIALS | VN_CHANGED_TEXTURES | VN_CHANGED_TAGS;
    if (model->type != VN_MODELTYPE_MESH || !(changes & ofMeshes))
        return;
    // The change is passed to each geometry that the iterator returns, not just to the working
    // one.
    int iterator = 0;
    while (void *geometry = vn_nextShapeAsItIs(model, &iterator))
        vn_meshChanged(static_cast<VN_Mesh *>(geometry));
}

bool vn_modelIsSkeletonPart(const __VN_Model *model)
{
    // The range test depends on the order of the VN_AlgoType values: whatever lies between
    // VN_ALGO_CHAIN and VN_ALGO_DYN_EFFECTOR counts as a skeleton part on a null model.
    return model->type == VN_MODELTYPE_JOINT ||
           (model->type == VN_MODELTYPE_NULL && model->role >= VN_ALGO_CHAIN &&
            model->role <= VN_ALGO_DYN_EFFECTOR);
}

bool vn_modelIsChainRoot(const __VN_Model *model)
{
    return model->type == VN_MODELTYPE_NULL &&
           (model->role == VN_ALGO_CHAIN || model->role == VN_ALGO_DYN_CHAIN);
}

bool vn_modelIsEffector(const __VN_Model *model)
{
    return model->type == VN_MODELTYPE_NULL &&
           (model->role == VN_ALGO_EFFECTOR || model->role == VN_ALGO_DYN_EFFECTOR);
}

__VN_Model *vn_effectorOf(const __VN_Model *part)
{
    // Follows first sons only, so an effector below a later brother isn't found. The search begins
    // below `part`: an effector doesn't return itself.
    __VN_Model *end = part->son;
    while (end && !vn_modelIsEffector(end))
        end = end->son;
    return end;
}

__VN_Material *vn_modelCurrentMaterial(const __VN_Model *model)
{
    // curMtrl equal to nbMtrl, the mark for no current material, fails the last test and gives
    // null.
    const bool has = model && model->mtrl && model->curMtrl >= 0 && model->curMtrl < model->nbMtrl;
    return has ? model->mtrl[model->curMtrl] : nullptr;
}

void vn_modelMakeMaterialCurrent(__VN_Model *model, int index)
{
    // The index is stored unchecked, and the pointer is then derived through the range check, so
    // an index out of range leaves a null pointer.
    model->curMtrl = index;
    model->curMtrlPtr = vn_modelCurrentMaterial(model);
}

bool vn_modelIsSkin(const __VN_Model *model)
{
    return model->envRole == VN_ENV_LOCAL || model->envRole == VN_ENV_GLOBAL ||
           model->envRole == VN_ENV_FLEXIBLE;
}

void VN_modelChangeName(__VN_Model *model, const char *name)
{
    if (!model)
        return;

    // Marked before the tests, so the model counts as changed even if `name` is null or the copy
    // fails. The test that follows compares pointers, not text.
    vn_modelMarkChanged(model, VN_CHANGED_NAME);
    if (!name || name == model->name)
        return;

    // Copied before the old name is freed: without memory the model keeps its name, and `name` may
    // point into the old one, such as model->name + 3.
    char *copy = strdup(name);
    if (!copy)
        return;
    free(model->name);
    model->name = copy;
}
