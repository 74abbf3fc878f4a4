// Dependencies between objects that no stored relation describes. The update sort needs them. Most of them have ids
// below 0, which never appear in files.

#include "core/database/relation.h"

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/deform/envelope.h"
#include "core/deform/wave.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/model/model.h"

static void relate(int source, int dest, int id)
{
    if (source >= 0 && dest >= 0)
        VN_elemdictAddRelation(vn_currentDict(), &VN_RD, source, dest, id, 1, 0);
}

static void relateModels(__VN_Model *source, __VN_Model *dest, int id, bool add)
{
    const int from = vn_edModelIndex(source), to = vn_edModelIndex(dest);
    if (add)
        relate(from, to, id);
    else if (from >= 0 && to >= 0)
        VN_elemdictRemoveRelationPair(vn_currentDict(), &VN_RD, from, to, id, 1, 0);
}

void VN_customSetRelations(__VN_Model *icon, const char *, int count, __VN_Model **inputs)
{
    for (int i = 0; i < count; ++i)
        relateModels(icon, inputs[i], VN_REL_CUSTOM_EFFECT, true);
}

static bool isJoint(const __VN_Model *model)
{
    return model->type == VN_MODELTYPE_JOINT;
}

// The first children of a chain lead to its effector. Makes another child of a joint wait for this effector.
void vn_edEffectorRelation(__VN_Model *model, __VN_Model *joint, bool add)
{
    __VN_Model *effector = joint->son;
    while (effector && !vn_modelIsEffector(effector))
        effector = effector->son;
    if (effector)
        relateModels(model, effector, VN_REL_IK_ORDER, add);
}

static void relateToChainRoot(VN_ElemDict *dict, __VN_Model *model, bool add)
{
    if (add)
        relateModels(model, VN_skeChainRoot(model), VN_REL_IK_GOAL, true);
    else if (const int index = vn_edModelIndex(model); index >= 0)
        VN_elemdictRemoveRelationId(dict, &VN_RD, index, VN_REL_IK_GOAL);
}

// A model that follows a joint by a constraint or an expression also waits for the joint's effector, since evaluating
// the effector turns the joint once more. Joints of the same chain don't wait, since the effector depends on them.
static void relateToFollowedChains(VN_ElemDict *dict, __VN_Elem *elem, __VN_Model *model, bool add)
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
                vn_edEffectorRelation(model, joint, add);
        }
}

// Envelopes

static void relateEnvelopeParts(__VN_Model *envelope, __VN_Model *first)
{
    for (__VN_Model *part = first; part; part = part->brother)
        if (part->envRole == envelope->envRole && !VN_mainGlobEnv(part)) {
            relateModels(envelope, part, VN_REL_ORDER_SHAPE_PARAM, true);
            relateEnvelopeParts(envelope, part->son);
        }
}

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
            if (VN_edIsItemConstrained(dict, model, chapters::models, constraint, 0, 0))
                return true;
        return false;
    }

    if (vn_modelIsEffector(model))
        for (__VN_Model *son = model->son; son; son = son->brother)
            if (VN_envelopLevel(son) == VN_envelopLevel(model) + 1)
                return false;
    return true;
}

static void relateEnvelopes(VN_ElemDict *dict, __VN_Model *skeleton, bool add)
{
    const bool belongs =
        VN_envelopLevel(skeleton) >= 0 && skeleton->envInfo && !vn_modelIsChainRoot(skeleton);
    if (!belongs || !drivesEnvelopes(dict, skeleton))
        return;

    for (const envlist *entry = skeleton->envInfo->lists; entry; entry = entry->next) {
        __VN_Model *envelope = entry->model;
        const bool rigid = envelope && envelope->envRole == VN_ENV_RIGID;
        if (envelope && (rigid ? !VN_mainGlobEnv(envelope) : VN_envelopActive(envelope) != 0))
            relateModels(envelope, skeleton, rigid ? VN_REL_GLOBAL_ENVELOPE : VN_REL_MODEL_ENVELOPE, add);
    }
}

// Hierarchies

static bool bendsBranch(__VN_Model *model)
{
    return model->branchSplFit || model->branchPtchFit || model->nbBranchLat > 0 || VN_modelBranchWave(model);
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
                 !vn_relationTargets(dict, node.elem, VN_RELGR_GEOM, VN_REL_ANIMATED_BOOLEAN,
                                     chapters::models)
                      .empty())
            relate(to, from, VN_REL_ORDER_SHAPE_MODEL); // made from other models below, so it comes first
        else
            relate(from, to, id);
    }
}

static bool holds(VN_ElemDict *dict, const __VN_Elem *elem, int group, int id, int chapter)
{
    return !vn_relationTargets(dict, elem, group, id, chapter).empty();
}

static bool headHolds(VN_ElemDict *dict, const __VN_Elem *elem, int id)
{
    return VN_reldictIsRelActive(&VN_RD, id, 1) && holds(dict, elem, VN_RELGR_TRANSFO, id, chapters::models);
}

static bool isOnPlane(VN_ElemDict *dict, const __VN_Elem *elem)
{
    return headHolds(dict, elem, VN_REL_BOUND_PLANE) || headHolds(dict, elem, VN_REL_PIVOT_PLANE);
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

    if (holds(dict, elem, VN_RELGR_PARAM, VN_ATTR_BRANCH_VISIBLE, chapters::animation))
        relateTree(dict, elem, VN_REL_ORDER_PARAM_PARENT);
    else
        for (const int visible : {VN_ATTR_NODE_VISIBLE, VN_ATTR_CAMERA_VISIBLE, VN_ATTR_LIGHT_VISIBLE})
            if (holds(dict, elem, VN_RELGR_PARAM, visible, chapters::animation)) {
                relate(elem->index, elem->index, VN_REL_ORDER_SELF_TRANSFO);
                relate(elem->index, elem->index, VN_REL_ORDER_SHAPE_PARAM);
                break;
            }

    if (holds(dict, elem, VN_RELGR_GEOM, VN_REL_EXTRUDED_SURFACE, -1) ||
        holds(dict, elem, VN_RELGR_GEOM, VN_REL_REVOLVED_SURFACE, -1))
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

// Relations with ids below 0 only exist during one sort, so all of them are removed. They are removed from the side
// that may have thousands, since searching for each one from the other side would take too long.
static void removeOrderRelations(VN_ElemDict *dict, int chapter, const __VN_Elem *elem)
{
    auto isImplicit = [](const VN_Relations &side) {
        for (VN_ARelation &relation : vn_relations(side))
            if (relation.id < 0)
                return true;
        return false;
    };

    if (isImplicit(elem->backward))
        for (const int id : {VN_REL_ORDER_SHAPE_MODEL, VN_REL_ORDER_PARAM_PARENT})
            VN_elemdictRemoveBackwardRelId(dict, chapter, elem->index, id, -1);
    if (isImplicit(elem->forward))
        for (const int id : {VN_REL_ORDER_ROOT_LEAF, VN_REL_ORDER_ROOT_SHAPE, VN_REL_ORDER_MODEL_SHAPE,
                             VN_REL_ORDER_SELF_TRANSFO, VN_REL_ORDER_SHAPE_PARAM, VN_REL_PICTURE_SCRIPT})
            VN_elemdictRemoveSerialRelId(dict, &VN_RD, chapter, elem->index, id, -1);
}

static void relateModel(VN_ElemDict *dict, __VN_Elem *elem, __VN_Model *model, bool add)
{
    if (add && model->son && headsEnvelope(model))
        relateEnvelopeParts(model, model->son);

    if (vn_modelIsEffector(model) || VN_invKinIsBreakJnt(model, 0, 0))
        relateToChainRoot(dict, model, add);
    if (model->father && isJoint(model->father) && !isJoint(model) && !vn_modelIsEffector(model))
        vn_edEffectorRelation(model, model->father, add);
    relateToFollowedChains(dict, elem, model, add);
    relateEnvelopes(dict, model, add);

    if (add)
        relateHierarchy(dict, elem, model);
}

void VN_dbCheckExtraUnToldRelation(VN_ElemDict *dict, int add)
{
    if (!dict)
        return;

    auto forEachObject = [=](VN_ChapKind kind, auto visit) {
        const VN_ElemList &list = dict->chapters[VN_cid.id[kind]];
        for (__VN_Elem *elem : vn_liveElements(list))
            if (elem->data)
                visit(elem);
    };

    if (add)
        forEachObject(VN_CHAP_MODELS, [](__VN_Elem *elem) { vn_modelOf(elem)->dependMark = 0; });

    forEachObject(VN_CHAP_MODELS, [=](__VN_Elem *elem) {
        __VN_Model *model = vn_modelOf(elem);
        relateModel(dict, elem, model, add);
        if (!add)
            removeOrderRelations(dict, chapters::models, elem);
        else if (!vn_relationSources(dict, elem, VN_RELGR_CUSTOM, VN_REL_INSTANCE_MASTER, chapters::models)
                      .empty())
            markMaster(model);
    });

    forEachObject(VN_CHAP_TEXTURES2D, [=](__VN_Elem *elem) {
        if (!add)
            removeOrderRelations(dict, chapters::textures2D, elem);
        else if (vn_texture2DOf(elem)->anim == VN_T2D_SCRIPT)
            VN_elemdictAddRelation(dict, &VN_RD, elem->index, elem->index, VN_REL_PICTURE_SCRIPT, 1, 0);
    });
}
