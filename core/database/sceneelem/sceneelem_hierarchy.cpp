// Updates elements when models get a parent or lose it.

#include "core/database/sceneelem.h"

#include <algorithm>
#include <vector>

#include "core/anim/element_anim.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemhierarchy.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/listnode.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/scenefile/duplicate_names.h"
#include "core/deform/envelope.h"
#include "core/kinematics/algo_type.h"
#include "core/model/graflist.h"
#include "core/model/history/curves_of_element.h"
#include "core/model/model.h"
#include "core/system/text.h"

static bool isGroup(const __VN_Model *model)
{
    return model->type == VN_MODELTYPE_NULL && model->role == VN_ALGO_NONE && model->envRole == VN_ENV_NONE;
}

// The model whose constraint by a plane holds the whole hierarchy: the highest ancestor. Groups are skipped unless
// they have such a constraint themselves. Null: there are only such groups
static __VN_Model *restingModelOf(VN_ElemDict *dict, __VN_Model *model)
{
    const auto isOn = [=](__VN_Model *group, int id) {
        return VN_edIsItemConstrained(dict, group, chapters::models, id) != 0;
    };
    __VN_Model *highest = nullptr;
    for (; model; model = model->father)
        if (!isGroup(model) || isOn(model, VN_REL_BOUND_PLANE) || isOn(model, VN_REL_PIVOT_PLANE))
            highest = model;
    return highest;
}

// Moves the constraint by a plane from a model to the head that now rests on the plane, with the curve that switches
// it. Planes that belong to the head's own hierarchy are left out, since it would be lifted onto itself.
static void moveToHead(VN_ElemDict *dict, __VN_Elem *former, __VN_Model *head, int id)
{
    __VN_Elem *headElem = vn_elementOf(head);
    for (const __VN_Elem *plane : vn_relationTargets(dict, former, VN_RELGR_TRANSFO, id, chapters::models)) {
        const auto relationOf = [&](__VN_Elem *held) {
            return VN_elemdictGetRelationFromIds(dict, held, id, chapters::models, plane->index);
        };
        VN_ARelation *relation = relationOf(former);
        if (!relation || VN_modelIsFather(head, vn_modelOf(plane)))
            continue;
        history::Switch activation(relation);
        vn_edRemoveSwitchCurve(relation, former->data, chapters::models);
        VN_elemdictRemoveRelationPair(dict, &VN_RD, former->index, plane->index, id);
        if (relationOf(headElem)) // the head had this constraint already
            continue;
        VN_elemdictAddRelation(dict, &VN_RD, headElem->index, plane->index, id);
        if (VN_ARelation *made = relationOf(headElem))
            activation.apply(made, headElem, chapters::models);
    }
}

// Gives the models that join a hierarchy the prefix of its head. If another model has the same name now, one of them is
// renamed. Scenes are built model by model, so only the new models are checked.
static void joinHierarchy(VN_ElemDict *dict, __VN_Elem *elem, const __VN_Elem *parent, const __VN_Elem *head)
{
    vn_elemdictUpdateChild(dict, chapters::models, VN_RELGR_TRANSFO, VN_REL_PARENT_LINK, elem, parent);

    const std::vector<VN_TreeElem> joined = vn_elemdictTree(dict, elem);
    for (const VN_TreeElem &node : joined) {
        node.elem->shared = head->shared;
        if (VN_DbListNode *names = node.elem->listNode) {
            VN_strSet(&names->prefix, head->listNode->prefix);
            names->fullName = VN_dbFormatFullName(names);
        }
    }
    // Elements without a prefix get the scene's name as prefix by the next save. Their names must still be free then.
    const __VN_Elem *scene = VN_elemdictGetElemFromScene(dict, nullptr);
    const char *futurePrefix =
        vn_textIsEmpty(head->listNode->prefix) && scene && scene->listNode ? scene->listNode->name : nullptr;
    for (const VN_TreeElem &node : joined) {
        const VN_DbListNode *names = node.elem->listNode;
        const int other = names ? VN_elemdictFindElemByPrjName(dict, chapters::models, node.elem,
                                                               names->prefix, names->name)
                                : -1;
        if (other >= 0) // the element that comes later gets a new name
            vn_dbGiveFreeName(dict, chapters::models,
                              VN_elemdictGetElem(dict, chapters::models, std::max(other, node.elem->index)));
        else if (names && !vn_textIsEmpty(futurePrefix) &&
                 VN_elemdictFindElemByPrjName(dict, chapters::models, node.elem, futurePrefix, names->name) >=
                     0)
            vn_dbGiveFreeName(dict, chapters::models, node.elem);
    }
}

void VN_edLinkModel(__VN_GrafNode *parent, __VN_GrafNode *child)
{
    VN_ElemDict *dict = vn_currentDict();
    if (!dict || !parent || !child)
        return;

    __VN_Model *parentModel = vn_modelOf(parent);
    __VN_Elem *childElem = vn_elementOf(vn_modelOf(child));
    const __VN_Elem *parentElem = vn_elementOf(parentModel),
                    *headElem = vn_elementOf(VN_modelRoot(parentModel));
    if (!childElem || !parentElem || !headElem || !headElem->listNode)
        return;

    if (vn_relationTargets(dict, childElem, VN_RELGR_TRANSFO, VN_REL_PARENT_LINK, chapters::models).empty())
        VN_elemdictAddRelation(dict, &VN_RD, childElem->index, parentElem->index, VN_REL_PARENT_LINK);
    // If the parent is only a group, a model that rests on a plane keeps its constraint.
    if (__VN_Model *resting = restingModelOf(dict, parentModel))
        for (const VN_TreeElem &part : vn_elemdictTree(dict, childElem))
            for (const int id : {VN_REL_BOUND_PLANE, VN_REL_PIVOT_PLANE})
                moveToHead(dict, part.elem, resting, id);

    if (parentElem->hierRoot != headElem->index) // the parent is new too, and its root wasn't updated yet
        VN_elemdictUpdateHierInfo(dict, chapters::models, VN_RELGR_TRANSFO, VN_REL_PARENT_LINK);
    joinHierarchy(dict, childElem, parentElem, headElem);
    if (vn_edMergeAnimFiles(chapters::models, parentElem->index, childElem->index))
        VN_elemdictSortAnimElements(&dict->chapters[chapters::animation]);
}

static bool isChainPart(const __VN_Model *model)
{
    return model->type == VN_MODELTYPE_JOINT || vn_modelIsEffector(model);
}

void VN_edCutModel(__VN_Model *oldParent, __VN_GrafNode *childNode)
{
    VN_ElemDict *dict = vn_currentDict();
    __VN_Model *model = vn_modelOf(childNode);
    if (!dict || !oldParent || !model)
        return;

    const int parent = VN_elemdictFindElemByData(dict, chapters::models, oldParent);
    const int child = VN_elemdictFindElemByData(dict, chapters::models, model);
    VN_elemdictRemoveRelationPair(dict, &VN_RD, child, parent, VN_REL_PARENT_LINK);
    if (oldParent->type == VN_MODELTYPE_JOINT && !isChainPart(model))
        VN_elemdictRemoveRelationPair(dict, &VN_RD, child, vn_edModelIndex(vn_effectorOf(oldParent)),
                                      VN_REL_IK_ORDER);

    if (__VN_Elem *elem = VN_elemdictGetElem(dict, chapters::models, child))
        vn_elemdictUpdateRoots(dict, chapters::models, VN_RELGR_TRANSFO, VN_REL_PARENT_LINK, {elem});
    const int head = VN_elemdictFindElemByData(dict, chapters::models, VN_modelRoot(oldParent));
    if (vn_edSeparateAnimFiles(chapters::models, head, child))
        VN_elemdictSortAnimElements(&dict->chapters[chapters::animation]);
}
