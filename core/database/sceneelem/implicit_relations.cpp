// Dependencies between objects that no stored relation describes. The update sort needs them. Most of them have ids
// below 0, which never appear in files.

#include "core/database/relation.h"

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemhierarchy.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/deform/envelope.h"
#include "core/deform/wave.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/model/model.h"

static void relate(int source, int dest, int id)
{
    vn_relAddForSort(vn_currentDict(), source, dest, id);
}

static void relateModels(__VN_Model *source, __VN_Model *dest, int id)
{
    relate(vn_edModelIndex(source), vn_edModelIndex(dest), id);
}

void VN_customSetRelations(__VN_Model *icon, const char *, int count, __VN_Model **inputs)
{
    for (int i = 0; i < count; ++i)
        VN_elemdictAddRelation(vn_currentDict(), &VN_RD, vn_edModelIndex(icon), vn_edModelIndex(inputs[i]),
                               VN_REL_CUSTOM_EFFECT);
}

static bool isJoint(const __VN_Model *model)
{
    return model->type == VN_MODELTYPE_JOINT;
}

// A model that follows a joint by a constraint or an expression also waits for the joint's effector, since evaluating
// the effector turns the joint once more. Joints of the same chain don't wait, since the effector depends on them.
static void relateToFollowedChains(VN_ElemDict *dict, __VN_Elem *elem, __VN_Model *model)
{
    static const struct {
        int id, group;
    } ties[] = {
        {VN_REL_POSITION_CONSTRAINT, VN_RELGR_TRANSFO},  {VN_REL_ORIENTATION_CONSTRAINT, VN_RELGR_TRANSFO},
        {VN_REL_DIRECTION_CONSTRAINT, VN_RELGR_TRANSFO}, {VN_REL_EXPRESSION_LINK, VN_RELGR_TRANSFO},
        {VN_REL_EXPRESSION_LINK, VN_RELGR_GEOM},         {VN_REL_CLUSTER_CENTRE, VN_RELGR_GEOM}};
    for (const auto &tie : ties)
        for (const __VN_Elem *followed :
             vn_relationTargets(dict, elem, tie.group, tie.id, chapters::models)) {
            __VN_Model *joint = vn_modelOf(followed);
            if (joint && isJoint(joint) &&
                !(isJoint(model) && VN_skeChainRoot(model) == VN_skeChainRoot(joint)))
                relateModels(model, vn_effectorOf(joint), VN_REL_IK_ORDER);
        }
}

// Envelopes

static void relateEnvelopeParts(__VN_Model *envelope, __VN_Model *first)
{
    for (__VN_Model *part = first; part; part = part->brother)
        if (part->envRole == envelope->envRole && !VN_mainGlobEnv(part)) {
            relateModels(envelope, part, VN_REL_ORDER_SHAPE_PARAM);
            relateEnvelopeParts(envelope, part->son);
        }
}

// Whether the model is the topmost part of an envelope
static bool headsEnvelope(__VN_Model *model)
{
    const int above = model->father ? model->father->envRole : VN_ENV_NONE;
    return (model->envRole == VN_ENV_LOCAL && (above == VN_ENV_ROOT_CHAIN || above == VN_ENV_ROOT_LOCAL)) ||
           VN_mainGlobEnv(model);
}

// Whether the model is the last one that moves its part of a skeleton. Joints are moved by their chain unless they have
// a constraint of their own, and an effector that has a next chain isn't the last one.
static bool drivesEnvelopes(VN_ElemDict *dict, __VN_Model *model)
{
    if (isJoint(model)) {
        static const int movers[] = {VN_REL_POSITION_CONSTRAINT, VN_REL_MODEL_PATH, VN_ATTR_MODEL_TRANSLATION,
                                     VN_REL_EXPLICIT_PATH};
        for (const int constraint : movers)
            if (VN_edIsItemConstrained(dict, model, chapters::models, constraint))
                return true;
        return false;
    }

    if (vn_modelIsEffector(model))
        for (__VN_Model *son = model->son; son; son = son->brother)
            if (VN_envelopLevel(son) == VN_envelopLevel(model) + 1)
                return false;
    return true;
}

static void relateEnvelopes(VN_ElemDict *dict, __VN_Model *skeleton)
{
    const bool hasEnvelopes =
        VN_envelopLevel(skeleton) >= 0 && skeleton->envInfo && !vn_modelIsChainRoot(skeleton);
    if (!hasEnvelopes || !drivesEnvelopes(dict, skeleton))
        return;

    for (const envlist *entry = skeleton->envInfo->lists; entry; entry = entry->next) {
        __VN_Model *envelope = entry->model;
        const bool isRigid = envelope && envelope->envRole == VN_ENV_RIGID;
        if (envelope && (isRigid ? !VN_mainGlobEnv(envelope) : VN_envelopActive(envelope) != 0))
            relateModels(envelope, skeleton, isRigid ? VN_REL_GLOBAL_ENVELOPE : VN_REL_MODEL_ENVELOPE);
    }
}

// Hierarchies

static bool bendsBranch(__VN_Model *model)
{
    return model->branchSplFit || model->branchPtchFit || model->nbBranchLat > 0 || VN_modelBranchWave(model);
}

static bool hasTarget(VN_ElemDict *dict, const __VN_Elem *elem, int group, int id, int chapter)
{
    return !vn_relationTargets(dict, elem, group, id, chapter).empty();
}

// Relates a model with all models below it to which the relation applies, including itself.
static void relateTree(VN_ElemDict *dict, __VN_Elem *top, int id)
{
    for (const VN_TreeElem &node : vn_elemdictTree(dict, top)) {
        __VN_Model *model = vn_modelOf(node.elem);
        const bool isShaped =
            model && (model->definition || (id == VN_REL_ORDER_MODEL_SHAPE && bendsBranch(model)));
        if (!model || (id == VN_REL_ORDER_ROOT_LEAF ? model->son != nullptr : !isShaped))
            continue;

        const int from = top->index, to = node.elem->index;
        if (id == VN_REL_ORDER_PARAM_PARENT) {
            relate(to, from, id);
            relate(to, to, VN_REL_ORDER_SELF_TRANSFO);
            relate(to, to, VN_REL_ORDER_SHAPE_PARAM);
        } else if (id == VN_REL_ORDER_SHAPE_MODEL)
            relate(to, from, id);
        else if (id == VN_REL_ORDER_MODEL_SHAPE &&
                 hasTarget(dict, node.elem, VN_RELGR_GEOM, VN_REL_ANIMATED_BOOLEAN, chapters::models))
            relate(to, from, VN_REL_ORDER_SHAPE_MODEL); // made from other models below, so it comes first
        else
            relate(from, to, id);
    }
}

static bool hasActiveTarget(VN_ElemDict *dict, const __VN_Elem *elem, int id)
{
    return VN_reldictIsRelActive(&VN_RD, id, /*dependent=*/1) &&
           hasTarget(dict, elem, VN_RELGR_TRANSFO, id, chapters::models);
}

static bool isOnPlane(VN_ElemDict *dict, const __VN_Elem *elem)
{
    return hasActiveTarget(dict, elem, VN_REL_BOUND_PLANE) || hasActiveTarget(dict, elem, VN_REL_PIVOT_PLANE);
}

// Whether a model rests on a plane itself. If an ancestor also rests on a plane, the model only moves with it.
static bool restsByItself(VN_ElemDict *dict, const __VN_Elem *elem, const __VN_Model *model)
{
    if (!isOnPlane(dict, elem))
        return false;
    for (__VN_Model *above = model->father; above; above = above->father)
        if (const __VN_Elem *other = vn_elementOf(above); other && isOnPlane(dict, other))
            return false;
    return true;
}

static void relateHierarchy(VN_ElemDict *dict, __VN_Elem *elem, __VN_Model *model)
{
    if (bendsBranch(model))
        relateTree(dict, elem, VN_REL_ORDER_MODEL_SHAPE);

    if (restsByItself(dict, elem, model)) {
        relateTree(dict, elem, VN_REL_ORDER_ROOT_LEAF);
        relateTree(dict, elem, VN_REL_ORDER_ROOT_SHAPE);
    }

    if (hasTarget(dict, elem, VN_RELGR_PARAM, VN_ATTR_BRANCH_VISIBLE, chapters::animation))
        relateTree(dict, elem, VN_REL_ORDER_PARAM_PARENT);
    else
        for (const int visible : {VN_ATTR_NODE_VISIBLE, VN_ATTR_CAMERA_VISIBLE, VN_ATTR_LIGHT_VISIBLE})
            if (hasTarget(dict, elem, VN_RELGR_PARAM, visible, chapters::animation)) {
                relate(elem->index, elem->index, VN_REL_ORDER_SELF_TRANSFO);
                relate(elem->index, elem->index, VN_REL_ORDER_SHAPE_PARAM);
                break;
            }

    if (hasTarget(dict, elem, VN_RELGR_GEOM, VN_REL_EXTRUDED_SURFACE, /*chapter=*/-1) ||
        hasTarget(dict, elem, VN_RELGR_GEOM, VN_REL_REVOLVED_SURFACE, /*chapter=*/-1))
        relateTree(dict, elem, VN_REL_ORDER_SHAPE_MODEL);
}

// The master of an instance and its descendants are evaluated even if they are hidden.
static void markMaster(__VN_Model *model)
{
    if (model->dependMark)
        return;

    model->dependMark = 1;
    for (__VN_Model *son = VN_modelNextSon(model, nullptr); son; son = VN_modelNextSon(model, son))
        son->dependMark = 1;
}

bool vn_modelOrdersTree(__VN_Model *model)
{
    return isJoint(model) || model->role != VN_ALGO_NONE || model->envRole || model->envInfo ||
           bendsBranch(model);
}

// Relates a model to what it needs. VN_REL_IK_ORDER puts the place of one model after that of another. Searches for
// cycles rely on vn_modelOrdersTree and VN_ORDERS_TREE (relation_traits.h), which tell whether a model is related to
// others here.
static void relateModel(VN_ElemDict *dict, __VN_Elem *elem, __VN_Model *model)
{
    if (model->son && headsEnvelope(model))
        relateEnvelopeParts(model, model->son);
    constexpr float time = 0;
    if (vn_modelIsEffector(model) || VN_invKinIsBreakJnt(model, VN_ALL_CONSTRAINTS, time))
        relateModels(model, VN_skeChainRoot(model), VN_REL_IK_GOAL);
    if (model->father && isJoint(model->father) && !isJoint(model) && !vn_modelIsEffector(model))
        relateModels(model, vn_effectorOf(model->father), VN_REL_IK_ORDER);
    relateToFollowedChains(dict, elem, model);
    relateEnvelopes(dict, model);
    relateHierarchy(dict, elem, model);
    if (!vn_relationSources(dict, elem, VN_RELGR_CUSTOM, VN_REL_INSTANCE_MASTER, chapters::models).empty())
        markMaster(model);
}

void VN_dbCheckExtraUnToldRelation(VN_ElemDict *dict, int add)
{
    if (!dict)
        return;
    const VN_ElemList &models = dict->chapters[chapters::models],
                      &textures = dict->chapters[chapters::textures2D];
    if (!add) {
        for (const VN_ElemList *chapter : {&models, &textures})
            for (__VN_Elem *elem : vn_liveElements(chapter))
                vn_relRemoveForSort(elem);
        return;
    }

    for (const __VN_Elem *elem : vn_liveElements(models))
        if (__VN_Model *model = vn_modelOf(elem))
            model->dependMark = 0;
    for (__VN_Elem *elem : vn_liveElements(models))
        if (__VN_Model *model = vn_modelOf(elem))
            relateModel(dict, elem, model);
    for (const __VN_Elem *elem : vn_liveElements(textures))
        if (elem->data && vn_texture2DOf(elem)->anim == VN_T2D_SCRIPT)
            relate(elem->index, elem->index, VN_REL_PICTURE_SCRIPT);
}
