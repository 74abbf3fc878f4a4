/*
 * Answers which models move a skin and which skins a skeleton moves, by reading the role of each
 * model and walking the father, son and brother links. A local envelope is searched below the root
 * of its skeleton, while a global one is the father of that root, and most walks branch on this
 * difference. Lists are built afresh from the tree on each call, so they hold only until the
 * hierarchy or the roles change. The only state written is the rest placement of a model, which is
 * allocated once and then overwritten.
 */
#include "core/deform/envelope/skeleton.h"

#include <algorithm>

#include "core/deform/envelope.h"
#include "core/kinematics/algo_type.h"
#include "core/model/transform.h"
#include "core/system/alloc.h"
#include "core/system/vector_operators.h"

// ---- Roles of models

bool vn_isLocalEnvelope(const __VN_Model *model)
{
    return model->envRole == VN_ENV_LOCAL || model->envRole == VN_ENV_FLEXIBLE;
}

bool vn_isGlobalEnvelope(const __VN_Model *model)
{
    return model->envRole == VN_ENV_GLOBAL || model->envRole == VN_ENV_RIGID;
}

bool vn_isEnvelopeSkeleton(const __VN_Model *model)
{
    return model->envRole == VN_ENV_SKEL || model->envRole == VN_ENV_ROOT_CHAIN ||
           model->envRole == VN_ENV_ROOT_GLOBAL || model->envRole == VN_ENV_ROOT_LOCAL;
}

bool vn_isLocalRoot(const __VN_Model *model)
{
    // A chain root carries no role of its own for this: the role of its first son decides, and
    // further sons are not looked at.
    return model->envRole == VN_ENV_ROOT_LOCAL ||
           (vn_modelIsChainRoot(model) && model->son && model->son->envRole == VN_ENV_ROOT_CHAIN);
}

bool vn_isAssignmentBound(const __VN_Model *model)
{
    // Relies on the order of the enum: every value between these two counts as a bounding volume.
    return model->role >= VN_ALGO_OLD_BOX && model->role <= VN_ALGO_MESHBOX_FORCING;
}

// ---- Roots and skins

__VN_Model *vn_localEnvelopeOf(const __VN_Model *root)
{
    // In a chain the skin hangs below the first son of the chain root, so the search starts one
    // level deeper.
    const __VN_Model *carrier = root && vn_modelIsChainRoot(root) ? root->son : root;
    for (__VN_Model *son = carrier ? carrier->son : nullptr; son; son = son->brother)
        if (vn_isLocalEnvelope(son))
            return son;
    return nullptr;
}

const __VN_Model *vn_boneEnd(const __VN_Model *bone)
{
    if (bone->type == VN_MODELTYPE_JOINT)
        for (const __VN_Model *son = bone->son; son; son = son->brother)
            if (vn_modelIsSkeletonPart(son) && !vn_modelIsChainRoot(son))
                return son;
    return bone;
}

float vn_boneLength(const __VN_Model *bone)
{
    return length(vn_boneEnd(bone)->gtrs - bone->gtrs);
}

__VN_Model *vn_skeletonRoot(__VN_Model *bone)
{
    if (!bone || !bone->envInfo || !vn_isEnvelopeSkeleton(bone))
        return nullptr;
    if (!bone->envInfo->lists || (vn_modelIsChainRoot(bone) && vn_isLocalRoot(bone)))
        return bone;

    // Climbs over inner bones, and over models between them that have no skeleton role, until it
    // meets one of the root roles or runs out of fathers.
    while (bone && (bone->envRole == VN_ENV_SKEL || !vn_isEnvelopeSkeleton(bone)))
        bone = bone->father;
    // In a chain of joints the root role sits on the first joint, but callers need the chain root
    // above it.
    const bool firstJoint = bone && bone->envRole == VN_ENV_ROOT_CHAIN && bone->type == VN_MODELTYPE_JOINT;
    return firstJoint ? bone->father : bone;
}

static void collect(std::vector<vn_Bone> &bones, bool global, __VN_Model *model, int father, int level)
{
    // For a local envelope the loop ends after the root itself, since siblings at level 0 are not
    // part of its skeleton. A root with children A and B, where A has a child C, gives root -1, A
    // 0, C 1, B 0, so a parent's index is smaller than the child's.
    for (; model; model = level > 0 || global ? model->brother : nullptr) {
        if (VN_envelopLevel(model) != level || (global && vn_isLocalRoot(model)))
            continue;
        bones.push_back({model, father});
        collect(bones, global, model->son, int(bones.size()) - 1, level + 1);
    }
}

std::vector<vn_Bone> vn_bonesOf(const __VN_Model *envelope, __VN_Model *root)
{
    std::vector<vn_Bone> bones;
    collect(bones, vn_isGlobalEnvelope(envelope), root, /*father=*/-1, /*level=*/0);
    return bones;
}

static void collectSkins(std::vector<__VN_Model *> &skins, __VN_Model *model, int role)
{
    // A model that fails the test also hides everything below it, as the recursion enters only
    // accepted skins.
    for (; model; model = model->brother)
        if (model->envRole == role && !VN_mainGlobEnv(model)) {
            skins.push_back(model);
            collectSkins(skins, model->son, role);
        }
}

std::vector<__VN_Model *> vn_skinsOfSkeleton(__VN_Model *root)
{
    std::vector<__VN_Model *> skins;
    __VN_Model *envelope = vn_isLocalRoot(root) ? vn_localEnvelopeOf(root) : root->father;
    if (!envelope)
        return skins;

    if (envelope->envRole != VN_ENV_RIGID)
        skins.push_back(envelope);
    collectSkins(skins, envelope->son, envelope->envRole);
    // Envelope E with sons A and B, where A has a son C, is collected as E, A, C, B and returned
    // as B, C, A, E.
    std::reverse(skins.begin(), skins.end());
    return skins;
}

envlist *vn_bonePoints(const __VN_Model *bone, const __VN_Model *envelope)
{
    envlist *list = vn_firstSkin(bone->envInfo);
    while (list && list->model != envelope)
        list = list->next;
    return list;
}

void vn_saveRestPose(__VN_Model *model)
{
    if (!model->envRest)
        model->envRest = static_cast<envsrt *>(VN_malloc(sizeof(envsrt)));
    if (model->envRest)
        *model->envRest = {model->scal, model->vrot, model->trans};
}

void vn_saveWorldRest(__VN_Model *model)
{
    // Called first because it allocates the record; its local values are then replaced by those in
    // the world.
    vn_saveRestPose(model);
    if (model->envRest)
        VN_modelGlobalState(model, &model->envRest->scaling, &model->envRest->rotation,
                            &model->envRest->translation);
}
