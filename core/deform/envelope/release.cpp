// Detaches envelopes from skeletons, and handles models that are cut off or copied.

#include <algorithm>

#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/deform/envelope.h"
#include "core/deform/envelope/bind.h"
#include "core/deform/envelope/records.h"
#include "core/deform/envelope/skeleton.h"
#include "core/geometry/patch.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/system/vector_operators.h"

// Removes the lists for one envelope from a branch of a skeleton; null: for all envelopes.
static void forget(const __VN_Model *envelope, __VN_Model *bone, int level)
{
    // The stored level must match the depth counted from the start. A local root below a bone at
    // level 1 has level 0 instead of 2, so its separate skeleton keeps its lists.
    if (VN_envelopLevel(bone) != level)
        return;

    __VN_EnvSkelJnt *record = bone->envInfo;
    for (envlist *list = record->lists; list;) {
        // Read first, because disposing of the list frees its link.
        envlist *next = list->next;
        if (!envelope || list->model == envelope)
            vn_envelopListDispose(list, record);
        list = next;
    }
    // Without lists the bone no longer counts as part of a skeleton, but its record stays
    // allocated.
    if (!record->lists) {
        bone->envRole = VN_ENV_SKEL;
        record->level = -1;
    }
    // Counts on from the parameter, since the level in the record may just have become -1.
    for (__VN_Model *son = bone->son; son; son = son->brother)
        forget(envelope, son, level + 1);
}

static void forgetSkeleton(const __VN_Model *envelope, __VN_Model *root)
{
    // A skeleton that isn't global has a single root. Global ones can have more among the
    // brothers, where local roots belong to other envelopes.
    if (!vn_isGlobalEnvelope(envelope)) {
        forget(envelope, root, /*level=*/0);
        return;
    }
    for (; root; root = root->brother)
        if (!vn_isLocalRoot(root))
            forget(envelope, root, /*level=*/0);
}

void vn_skinEnds(__VN_Model *envelope)
{
    // A model without a database element has no relation to remove.
    if (const __VN_Elem *elem = vn_elementOf(envelope))
        VN_elemdictRemoveRelationId(vn_currentDict(), &VN_RD, elem->index, VN_REL_MODEL_ENVELOPE);
    VN_modelUpdateDependency(envelope, nullptr);
    if (envelope->type == VN_MODELTYPE_PATCH && envelope->definition)
        VN_patchComputeSurface(static_cast<VN_Patch *>(envelope->definition));
}

static void relax(__VN_Model *envelope, __VN_Model *root, bool keepRelation, bool recursive)
{
    forgetSkeleton(envelope, root);
    // Children with the same role share this skeleton and end with their parent. Those with a main
    // global envelope of their own are left alone.
    for (__VN_Model *son = recursive ? envelope->son : nullptr; son; son = son->brother)
        if (son->envRole == envelope->envRole && !VN_mainGlobEnv(son))
            relax(son, root, keepRelation, /*recursive=*/true);

    // Comes after the loop and forgetSkeleton, which both still depend on the old role.
    envelope->envRole = VN_ENV_NONE;
    if (!keepRelation)
        vn_skinEnds(envelope);
}

void VN_envelopRelax(__VN_Model *envelope, __VN_Model *root, int keepRelation, int recursive)
{
    if (!envelope)
        return;

    // Has to happen while the envelope still has its role and lists.
    if (!root)
        root = VN_envelopSkelRoot(envelope);
    if (root && envelope->envRole != VN_ENV_NONE)
        relax(envelope, root, keepRelation, recursive);

    // A joint has the role VN_ENV_PARENT as long as it has children besides the next joint. The envelope was the last
    // of these.
    __VN_Model *father = envelope->father;
    // Expects the envelope to be still linked under its father, so call this before unlinking it.
    if (father && father->type == VN_MODELTYPE_JOINT && father->envRole == VN_ENV_PARENT && father->son &&
        father->son->brother == envelope && !envelope->brother)
        father->envRole = VN_ENV_NONE;
}

static bool hasOtherRoot(const __VN_Model *envelope, const __VN_Model *root)
{
    for (const __VN_Model *son = envelope->son; son; son = son->brother)
        if (son != root && (son->envRole == VN_ENV_ROOT_CHAIN || son->envRole == VN_ENV_ROOT_GLOBAL))
            return true;
    return false;
}

// Call this while the model still hangs under its father. A skin is relaxed with its children, a
// local root stays as it is, and any other bone loses its lists together with its branch.
void VN_envelopCut(__VN_Model *model)
{
    if (!model || !model->father)
        return;

    const int level = VN_envelopLevel(model);
    if (level < 0) {
        if (!VN_mainGlobEnv(model))
            VN_envelopRelax(model, nullptr, /*keepRelation=*/0, /*recursive=*/1);
        return;
    }
    if (level == 0 && vn_isLocalRoot(model))
        return;

    const bool globalRoot =
        level == 0 && (model->envRole == VN_ENV_ROOT_CHAIN || model->envRole == VN_ENV_ROOT_GLOBAL);
    // With the last root gone, the skins have no skeleton left and stop being envelopes. If
    // another root remains under the father, they keep their roles and only lose the points of
    // this branch.
    if (globalRoot && !hasOtherRoot(model->father, model)) {
        if (model->father->envRole == VN_ENV_RIGID)
            model->father->envRole = VN_ENV_NONE;
        // Must run before forget, which frees the lists that name the skins.
        for (const envlist *list = model->envInfo->lists; list; list = list->next)
            if (list->model) {
                list->model->envRole = VN_ENV_NONE;
                vn_skinEnds(list->model);
            }
    }
    // Starts at the model's own level, so that an inner bone at level 3 passes the level check as
    // well as a root at 0.
    forget(nullptr, model, level);
}

// ---- Copies

static bool isAnyOf(const __VN_Model *model, std::initializer_list<int> roles)
{
    return model && std::find(roles.begin(), roles.end(), model->envRole) != roles.end();
}

static const __VN_Model *chainOf(__VN_Model *model)
{
    // Joints and effectors are judged by the root of their chain, so that a chain keeps or loses
    // its skins as a whole. The result can be null.
    return model->type == VN_MODELTYPE_JOINT || vn_modelIsEffector(model) ? VN_skeChainRoot(model) : model;
}

// False for a root that became an inner part of a skeleton, and for a part that lost its parent.
static bool keepsItsSkins(__VN_Model *source, __VN_Model *copy)
{
    const __VN_Model *from = chainOf(source), *to = chainOf(copy);
    if (!from || !to)
        return false;

    const int level = from->envInfo ? from->envInfo->level : -1;
    // The copy of a root keeps its lists unless its role has become VN_ENV_SKEL.
    if (level == 0 && isAnyOf(from, {VN_ENV_ROOT_CHAIN, VN_ENV_ROOT_GLOBAL, VN_ENV_ROOT_LOCAL}))
        return to->envRole != VN_ENV_SKEL;
    // An inner part at level 2, for example, needs a father that has lists itself. Otherwise its
    // copy would have points but no root above it.
    return level <= 0 || (to->father && to->father->envInfo && to->father->envInfo->lists);
}

void VN_envelopCopy(__VN_Model *source, __VN_Model *father, __VN_Model *copy)
{
    if (!source || !copy)
        return;

    // A copied skin needs a father that can pass on a skeleton of the same kind, global or local.
    // A main global envelope brings its own.
    const bool orphan =
        (vn_isGlobalEnvelope(source) && !VN_mainGlobEnv(source) &&
         !isAnyOf(father, {VN_ENV_GLOBAL, VN_ENV_RIGID})) ||
        (vn_isLocalEnvelope(source) &&
         !isAnyOf(father, {VN_ENV_LOCAL, VN_ENV_FLEXIBLE, VN_ENV_ROOT_CHAIN, VN_ENV_ROOT_LOCAL}));
    if (orphan)
        copy->envRole = VN_ENV_NONE;
    // Must precede keepsItsSkins: a root copied without a father becomes VN_ENV_SKEL here, and for
    // that reason its record is copied without lists.
    if (!father && isAnyOf(source, {VN_ENV_ROOT_CHAIN, VN_ENV_ROOT_GLOBAL}))
        copy->envRole = VN_ENV_SKEL;

    if (source->envInfo && vn_isEnvelopeSkeleton(source)) {
        VN_envelopInfoDispose(&copy->envInfo);
        // The copied lists don't name their skins yet; VN_envelopRebuild fills them in by order.
        copy->envInfo = vn_envelopInfoCopy(source->envInfo, keepsItsSkins(source, copy));
    }
}

// For effects only. Commands that move a centre use core/deform/follow_points.h instead.
void VN_envelopCompensate(__VN_Model *model, VN_Vector offset)
{
    // Only roots directly below the model need this, because deeper bones rest relative to their
    // own parents.
    for (__VN_Model *son = model ? model->son : nullptr; son; son = son->brother)
        if (isAnyOf(son, {VN_ENV_ROOT_CHAIN, VN_ENV_ROOT_GLOBAL}) && son->envRest)
            son->envRest->translation += offset;
}
