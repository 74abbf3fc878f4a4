// Deletes and restores elements and frees their slots, either for a single object or for a graph node and everything
// that belongs to it.

#include "core/database/sceneelem.h"

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemhierarchy.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/listnode.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/scenefile/model_internals.h"
#include "core/matter/light.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/graflist/node_kind.h"
#include "core/model/model.h"

// Updates the hierarchy after an element was added or removed. Undo restores scenes model by model, so only the
// hierarchy below this element is updated
static void updateHierarchy(VN_ElemDict *dict, int chapter, __VN_Elem *elem)
{
    if (chapter == chapters::models)
        vn_elemdictUpdateRoots(dict, chapter, VN_RELGR_TRANSFO, VN_REL_PARENT_LINK, {elem});
    else if (chapter == chapters::animation)
        vn_elemlistHierChanged(&dict->chapters[chapter]);
}

// The children of a deleted element become roots. Scenes are emptied model by model, so only these children are
// updated, not the whole chapter.
static void markDeleted(VN_ElemDict *dict, __VN_Elem *elem, int chapter, int index)
{
    const bool isModel = chapter == chapters::models;
    std::vector<__VN_Elem *> roots;
    if (isModel)
        roots = vn_relationSources(dict, elem, VN_RELGR_TRANSFO, VN_REL_PARENT_LINK, chapter);

    VN_relRemoveRelations(dict, elem, chapter, index, /*backward=*/1);
    VN_relRemoveRelations(dict, elem, chapter, index, /*backward=*/0);
    elem->deleteState = VN_ELEM_DELETED;
    elem->hierLevel = 0;
    elem->hierRoot = index;

    if (isModel)
        vn_elemdictUpdateRoots(dict, chapter, VN_RELGR_TRANSFO, VN_REL_PARENT_LINK, roots);
    else
        updateHierarchy(dict, chapter, elem);
}

static void restore(VN_ElemDict *dict, __VN_Elem *elem, int chapter, void *data, __VN_GrafNode *node)
{
    elem->data = data;
    elem->grafNode = node;
    if (VN_elemdictCheckDuplElemName(dict, chapter, elem) >= 0) {
        vn_dbListNodeSetName(elem->listNode, VN_elemdictGetNewName(dict, chapter, elem->listNode->name));
        VN_edVantElemChangeName(elem, chapter, elem->listNode->name);
    }
    elem->deleteState = VN_ELEM_LIVE;
}

// Deletes an element or, with `freeSlot`, drops one that was deleted; `del` false: restores it. True: it was restored,
// and the caller must call updateHierarchy.
static bool changeState(VN_ElemDict *dict, __VN_Elem *elem, int chapter, int index, bool del, void *data,
                        __VN_GrafNode *node, bool freeSlot)
{
    if (!dict || !elem || !VN_addInDictionary)
        return false;

    const bool comesBack = !del && elem->deleteState == VN_ELEM_DELETED;
    if (comesBack)
        restore(dict, elem, chapter, data, node);
    else if (del && !freeSlot && elem->deleteState == VN_ELEM_LIVE)
        markDeleted(dict, elem, chapter, index);
    else if (del && freeSlot && elem->deleteState == VN_ELEM_DELETED)
        VN_elemdictSetDeleteElem(dict, chapter, elem, index);

    vn_elemdictSetChanged(dict);
    return comesBack;
}

void VN_elemdictElementSetDeleteFlag(VN_ElemDict *dict, __VN_Elem *elem, int chapter, int index, int del,
                                     void *data, __VN_GrafNode *node, int freeSlot)
{
    if (changeState(dict, elem, chapter, index, del, data, node, freeSlot))
        updateHierarchy(dict, chapter, elem);
}

void VN_edElementSetDeleteFlag(__VN_Elem *elem, int chapter, int index, int del, void *data,
                               __VN_GrafNode *node, int freeSlot)
{
    VN_elemdictElementSetDeleteFlag(vn_currentDict(), elem, chapter, index, del, data, node, freeSlot);
}

void vn_elemdictFreeElement(VN_ElemDict *dict, int chapter, int index)
{
    __VN_Elem *elem = VN_elemdictGetElem(dict, chapter, index);
    if (!elem)
        return;

    VN_elemdictElementSetDeleteFlag(dict, elem, chapter, index, /*del=*/1);
    VN_elemdictElementSetDeleteFlag(dict, elem, chapter, index, /*del=*/1, /*data=*/nullptr, /*node=*/nullptr,
                                    /*freeSlot=*/1);

    // If elements can't be deleted at the moment, the element stays, but loses its object.
    if (elem->deleteState != VN_ELEM_FREE)
        elem->data = nullptr;
}

// Frees the elements of a model, its descendants, and its later siblings with theirs.
static void freeBranches(VN_ElemDict *dict, __VN_Model *first)
{
    auto freeElement = [=](__VN_Model *model) {
        const int index = VN_elemdictFindElemByDelData(dict, chapters::models, model);
        changeState(dict, VN_elemdictGetElem(dict, chapters::models, index), chapters::models, index,
                    /*del=*/true, /*data=*/nullptr, /*node=*/nullptr, /*freeSlot=*/true);
    };

    for (__VN_Model *top = first; top; top = top->brother) {
        freeElement(top);
        for (__VN_Model *son = VN_modelNextSon(top, nullptr); son; son = VN_modelNextSon(top, son))
            freeElement(son);
    }
}

static void restoreSubModels(VN_ElemDict *dict, __VN_GrafNode *root, __VN_Elem *top)
{
    __VN_GrafNode *node = root->next;
    for (int i = 0; i < root->nbSub && node; ++i, node = node->next) {
        __VN_Model *model = vn_modelOf(node);
        if (!model)
            continue;

        vn_edModelRestoreAppearance(model);
        const int index = VN_elemdictFindElemByDelData(dict, chapters::models, model);
        changeState(dict, VN_elemdictGetElem(dict, chapters::models, index), chapters::models, index,
                    /*del=*/false, model, node, /*freeSlot=*/false);
        __VN_GrafNode *parent =
            model->father ? VN_findGlData(vn_currentGrafList(), model->father, VN_GRAF_MODEL) : nullptr;
        if (parent)
            VN_edLinkModel(parent, node);
    }
    if (root->nbSub > 0)
        updateHierarchy(dict, chapters::models, top);
}

// Restores the spot light's own element after that of its interest.
static void restoreSpot(VN_ElemDict *dict, __VN_GrafNode *interest, int interestIndex)
{
    __VN_GrafNode *node = interest->next;
    if (!node || !node->data)
        return;

    const VN_ElemList &list = dict->chapters[chapters::lights];
    for (int i = 0; i < list.nbElems; ++i) {
        __VN_Elem *elem = list.elems[i];
        if (i == interestIndex || elem->data.object != node->data || elem->deleteState == VN_ELEM_FREE)
            continue;
        VN_elemdictElementSetDeleteFlag(dict, elem, chapters::lights, i, /*del=*/0, node->data, node);
        VN_elemdictAddRelation(dict, &VN_RD, i, interestIndex, VN_REL_LIGHT_PAIR);
        VN_elemdictUpdateHierInfo(dict, chapters::lights, VN_RELGR_TRANSFO, VN_REL_LIGHT_PAIR);
        return;
    }
}

// Restores what belongs to a graph node.
static void restoreFollowers(VN_ElemDict *dict, __VN_GrafNode *node, int index)
{
    if (vn_graftypeIsModel(node->type)) {
        restoreSubModels(dict, node, VN_elemdictGetElem(dict, chapters::models, index));
        __VN_Model *model = vn_modelOf(node);
        if (model)
            vn_edModelRestoreAppearance(model);
        if (model && !model->father)
            VN_dbConvertModelInternals2DB(model, /*force=*/1);
    } else if (vn_kindOfNode(node->type) == VN_CHAP_LIGHTS && node->type != VN_GRAF_SPOT) {
        // A spot light is restored with its interest
        if (light *lig = vn_lightOf(node); lig && lig->shader)
            VN_edAddUDF(lig, chapters::lights, lig->shader);
        if (node->type == VN_GRAF_SPOT_INTEREST)
            restoreSpot(dict, node, index);
    }
}

void VN_edGrafNodeSetDeleteFlag(__VN_GrafNode *node, int del, __VN_GrafNode *other, int freeSlot)
{
    VN_ElemDict *dict = vn_currentDict();
    if (!dict || !node)
        return;
    const int chapter = VN_dbGrafType2Chapter(node->type);
    const int index = VN_elemdictFindElemByDelAuxData(dict, chapter, node);
    __VN_Elem *elem = VN_elemdictGetElem(dict, chapter, index);
    if (!elem || chapter == chapters::cameras)
        return;

    const bool isModel = chapter == chapters::models;
    if (del && isModel)
        vn_edModelReleaseAppearance(node);
    if (del && chapter == chapters::lights && elem->hierLevel == 0 && node->data)
        VN_edDisposeUDF(vn_lightOf(node)->shader, chapters::lightShaders);

    if (del && freeSlot && isModel)
        freeBranches(dict, vn_modelOf(node));
    else
        VN_edElementSetDeleteFlag(elem, chapter, index, del, other ? other->data : nullptr, other, freeSlot);

    if (!del && other)
        restoreFollowers(dict, other, index);
}

// Deleting an element removes its relations.
void edElementRelaxRelations(__VN_GrafNode *node)
{
    VN_edGrafNodeSetDeleteFlag(node, /*del=*/1, node);
    VN_edGrafNodeSetDeleteFlag(node, /*del=*/0, node);
}
