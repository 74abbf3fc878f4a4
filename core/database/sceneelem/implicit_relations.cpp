// Dependencies between the objects of a scene that no stored relation tells. The update sort needs them; most have
// ids below 0, which no scene file knows.

#include "core/database/relation.h"

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/deform/envelope.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/matter/texture2d.h"
#include "core/model/model.h"

namespace
{
enum Relation {
    NODE_VISIBLE = 10, // curves
    BRANCH_VISIBLE = 12,
    CAMERA_VISIBLE = 1100,
    LIGHT_VISIBLE = 2100,

    HEAD_HOLDS_FIRST = 117,
    HEAD_HOLDS_SECOND = 118,
    TO_CHAIN_ROOT = 120,
    TO_EFFECTOR = 121,
    RIGID_ENVELOPE = 206,
    ENVELOPE = 207,
    BOOLEAN = 245,
    CLUSTER_CONSTRAINT = 246,
    EXTRUSION = 250,
    REVOLUTION = 251,
    CUSTOM_INPUT = 20000,
    CUSTOM_DEPENDENT = 20002,
    EXPRESSION = 20010,

    ROOT_TO_LEAF = -102,
    ROOT_TO_SHAPE = -103,
    SHAPE_TO_MODEL = -104,
    MODEL_TO_SHAPE = -105,
    SELF_TRANSFO = -106,
    SELF_SHAPE = -107,
    SHAPE_TO_PARAM = -108,
    PICTURE_SCRIPT = -400
};
} // namespace

static int modelChapter()
{
    return VN_cid.id[VN_CHAP_MODELS];
}

static int indexOf(__VN_Model *model)
{
    int index = -1;
    return VN_edGetElemFromModel(model, &index) ? index : -1;
}

static void relate(int source, int dest, int id)
{
    if (source >= 0 && dest >= 0)
        VN_elemdictAddRelation(vn_elemdictCurrent(), &VN_RD, source, dest, id, 1, 0);
}

static void relateModels(__VN_Model *source, __VN_Model *dest, int id, bool add)
{
    const int from = indexOf(source), to = indexOf(dest);
    if (add)
        relate(from, to, id);
    else if (from >= 0 && to >= 0)
        VN_elemdictRemoveRelationPair(vn_elemdictCurrent(), &VN_RD, from, to, id, 1, 0);
}

void VN_customSetRelations(__VN_Model *icon, const char *, int count, __VN_Model **inputs)
{
    for (int i = 0; i < count; ++i)
        relateModels(icon, inputs[i], CUSTOM_INPUT, true);
}

static bool isRole(const __VN_Model *model, VN_AlgoType kinematic, VN_AlgoType dynamic)
{
    return model->type == VN_MODELTYPE_NULL && (model->role == kinematic || model->role == dynamic);
}

static bool isEffector(const __VN_Model *model)
{
    return isRole(model, VN_ALGO_EFFECTOR, VN_ALGO_DYN_EFFECTOR);
}

static bool isJoint(const __VN_Model *model)
{
    return model->type == VN_MODELTYPE_JOINT;
}

// A chain goes from first child to first child and ends with its effector. What else hangs on it follows them.
void vn_edEffectorRelation(__VN_Model *model, __VN_Model *joint, int add)
{
    __VN_Model *effector = joint->son;
    while (effector && !isEffector(effector))
        effector = effector->son;
    if (effector)
        relateModels(model, effector, TO_EFFECTOR, add);
}

static void relateToChainRoot(VN_ElemDict *dict, __VN_Model *model, bool add)
{
    if (add)
        relateModels(model, VN_skeChainRoot(model), TO_CHAIN_ROOT, true);
    else if (const int index = indexOf(model); index >= 0)
        VN_elemdictRemoveRelationId(dict, &VN_RD, index, TO_CHAIN_ROOT);
}

// Whoever follows a joint, by a constraint or an expression, also waits for its effector.
static void relateToFollowedChains(VN_ElemDict *dict, __VN_Elem *elem, __VN_Model *model, bool add)
{
    static const struct {
        int id, group;
    } ties[] = {{111, VN_RELGR_TRANSFO},     {114, VN_RELGR_TRANSFO},
                {116, VN_RELGR_TRANSFO},     {EXPRESSION, VN_RELGR_TRANSFO},
                {EXPRESSION, VN_RELGR_GEOM}, {CLUSTER_CONSTRAINT, VN_RELGR_GEOM}};
    for (const auto &tie : ties)
        for (const __VN_Elem *followed : vn_relatedElems(dict, elem, 1, tie.group, tie.id, modelChapter())) {
            auto *joint = static_cast<__VN_Model *>(followed->data);
            if (joint && isJoint(joint))
                vn_edEffectorRelation(model, joint, add);
        }
}

// Envelopes

static void relateEnvelopeParts(__VN_Model *envelope, __VN_Model *first)
{
    for (__VN_Model *part = first; part; part = part->brother)
        if (part->envRole == envelope->envRole && !VN_mainGlobEnv(part)) {
            relateModels(envelope, part, SELF_SHAPE, true);
            relateEnvelopeParts(envelope, part->son);
        }
}

static bool headsEnvelope(__VN_Model *model)
{
    const int above = model->father ? model->father->envRole : VN_ENV_NONE;
    return (model->envRole == VN_ENV_LOCAL && (above == VN_ENV_ROOT_CHAIN || above == VN_ENV_ROOT_LOCAL)) ||
           VN_mainGlobEnv(model);
}

// The last model that moves a part of a skeleton: a joint moves with its chain unless something else holds it, and
// an effector that has a next chain leaves it to that.
static bool drivesEnvelopes(VN_ElemDict *dict, __VN_Model *model)
{
    if (isJoint(model)) {
        for (const int constraint : {111, 112, 113, 160})
            if (VN_edIsItemConstrained(dict, model, modelChapter(), constraint, 0, 0))
                return true;
        return false;
    }

    if (isEffector(model))
        for (__VN_Model *son = model->son; son; son = son->brother)
            if (VN_envelopLevel(son) == VN_envelopLevel(model) + 1)
                return false;
    return true;
}

static void relateEnvelopes(VN_ElemDict *dict, __VN_Model *skeleton, bool add)
{
    const bool belongs = VN_envelopLevel(skeleton) >= 0 && skeleton->envInfo &&
                         !isRole(skeleton, VN_ALGO_CHAIN, VN_ALGO_DYN_CHAIN);
    if (!belongs || !drivesEnvelopes(dict, skeleton))
        return;

    for (const envlist *entry = skeleton->envInfo->lists; entry; entry = entry->next) {
        __VN_Model *envelope = entry->model;
        const bool rigid = envelope && envelope->envRole == VN_ENV_RIGID;
        if (envelope && (rigid ? !VN_mainGlobEnv(envelope) : VN_envelopActive(envelope) != 0))
            relateModels(envelope, skeleton, rigid ? RIGID_ENVELOPE : ENVELOPE, add);
    }
}

// Hierarchies

// Relates a model with those below it that the relation is about, itself included.
static void relateTree(VN_ElemDict *dict, __VN_Elem *top, int id)
{
    for (const VN_TreeElem &node : vn_elemdictTree(dict, top)) {
        const auto *model = static_cast<__VN_Model *>(node.elem->data);
        if (!model || (id == ROOT_TO_LEAF ? model->son != nullptr : !model->definition))
            continue;

        const int from = top->index, to = node.elem->index;
        if (id == SHAPE_TO_PARAM) {
            relate(to, from, id);
            relate(to, to, SELF_TRANSFO);
            relate(to, to, SELF_SHAPE);
        } else if (id == SHAPE_TO_MODEL)
            relate(to, from, id);
        else if (id == MODEL_TO_SHAPE &&
                 !vn_relatedElems(dict, node.elem, 1, VN_RELGR_GEOM, BOOLEAN, modelChapter()).empty())
            relate(to, from, SHAPE_TO_MODEL); // made from others below, so it comes first
        else
            relate(from, to, id);
    }
}

static bool holds(VN_ElemDict *dict, const __VN_Elem *elem, int group, int id, int chapter)
{
    return !vn_relatedElems(dict, elem, 1, group, id, chapter).empty();
}

static bool headHolds(VN_ElemDict *dict, const __VN_Elem *elem, int id)
{
    return VN_reldictIsRelActive(&VN_RD, id, 1) && holds(dict, elem, VN_RELGR_TRANSFO, id, modelChapter());
}

static void relateHierarchy(VN_ElemDict *dict, __VN_Elem *elem, const __VN_Model *model)
{
    if (model->branchSplFit || model->branchPtchFit || model->nbBranchLat > 0)
        relateTree(dict, elem, MODEL_TO_SHAPE);

    if (!model->father &&
        (headHolds(dict, elem, HEAD_HOLDS_FIRST) || headHolds(dict, elem, HEAD_HOLDS_SECOND))) {
        relateTree(dict, elem, ROOT_TO_LEAF);
        relateTree(dict, elem, ROOT_TO_SHAPE);
    }

    const int curves = VN_cid.id[VN_CHAP_ANIMATION];
    if (holds(dict, elem, VN_RELGR_PARAM, BRANCH_VISIBLE, curves))
        relateTree(dict, elem, SHAPE_TO_PARAM);
    else
        for (const int visible : {NODE_VISIBLE, CAMERA_VISIBLE, LIGHT_VISIBLE})
            if (holds(dict, elem, VN_RELGR_PARAM, visible, curves)) {
                relate(elem->index, elem->index, SELF_TRANSFO);
                relate(elem->index, elem->index, SELF_SHAPE);
                break;
            }

    if (holds(dict, elem, VN_RELGR_GEOM, EXTRUSION, -1) || holds(dict, elem, VN_RELGR_GEOM, REVOLUTION, -1))
        relateTree(dict, elem, SHAPE_TO_MODEL);
}

// A model that an effect needs is evaluated though it is hidden, and so are those below it.
static void markDependents(__VN_Model *model)
{
    if (model->dependMark)
        return;

    model->dependMark = 1;
    for (__VN_Model *son = VN_modelNextSon(model, nullptr); son; son = VN_modelNextSon(model, son))
        son->dependMark = 1;
}

// Ids below 0 exist for one sort only, so all of them go. The side that may hold thousands is emptied as a whole;
// else each of these would be looked for among all the others.
static void removeOrderRelations(VN_ElemDict *dict, int chapter, const __VN_Elem *elem)
{
    auto isImplicit = [](const VN_Relations &side) {
        for (int group = 0; group < side.nbGroups; ++group)
            for (int i = 0; i < side.groups[group].nbRels; ++i)
                if (side.groups[group].rels[i]->id < 0)
                    return true;
        return false;
    };

    if (isImplicit(elem->backward))
        for (const int id : {SHAPE_TO_MODEL, SHAPE_TO_PARAM})
            VN_elemdictRemoveBackwardRelId(dict, chapter, elem->index, id, -1);
    if (isImplicit(elem->forward))
        for (const int id :
             {ROOT_TO_LEAF, ROOT_TO_SHAPE, MODEL_TO_SHAPE, SELF_TRANSFO, SELF_SHAPE, PICTURE_SCRIPT})
            VN_elemdictRemoveSerialRelId(dict, &VN_RD, chapter, elem->index, id, -1);
}

static void relateModel(VN_ElemDict *dict, __VN_Elem *elem, __VN_Model *model, bool add)
{
    if (add && model->son && headsEnvelope(model))
        relateEnvelopeParts(model, model->son);

    if (isEffector(model) || VN_invKinIsBreakJnt(model, 0, 0))
        relateToChainRoot(dict, model, add);
    if (model->father && isJoint(model->father) && !isJoint(model) && !isEffector(model))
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
        for (int i = 0; i < list.nbElems; ++i)
            if (list.elems[i]->deleteState == 0 && list.elems[i]->data)
                visit(list.elems[i]);
    };

    if (add)
        forEachObject(VN_CHAP_MODELS,
                      [](__VN_Elem *elem) { static_cast<__VN_Model *>(elem->data)->dependMark = 0; });

    forEachObject(VN_CHAP_MODELS, [=](__VN_Elem *elem) {
        auto *model = static_cast<__VN_Model *>(elem->data);
        relateModel(dict, elem, model, add);
        if (!add)
            removeOrderRelations(dict, modelChapter(), elem);
        else if (!vn_relatedElems(dict, elem, 0, VN_RELGR_CUSTOM, CUSTOM_DEPENDENT, modelChapter()).empty())
            markDependents(model);
    });

    forEachObject(VN_CHAP_TEXTURES2D, [=](__VN_Elem *elem) {
        if (!add)
            removeOrderRelations(dict, VN_cid.id[VN_CHAP_TEXTURES2D], elem);
        else if (static_cast<__VN_LclMap *>(elem->data)->anim == 2)
            VN_elemdictAddRelation(dict, &VN_RD, elem->index, elem->index, PICTURE_SCRIPT, 1, 0);
    });
}
