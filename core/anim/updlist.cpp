// Adds, finds and removes nodes of update lists. updlist_sort.cpp fills the lists.

#include "core/anim/updlist/updlist_index.h"

#include <algorithm>
#include <numeric>
#include <stdlib.h>

#include "core/anim/attribute_value/curve_target.h"
#include "core/anim/fcurve.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/growing_array.h"
#include "core/database/listnode.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/model/model.h"

// Keeps update lists as growing arrays of nodes and answers searches through an index that is
// built at the first question. The index stores positions in the array, so adding a node drops it,
// and other code that reorders or removes nodes has to call vn_updlistDropIndex too. A list owns
// the inputs and pivot data of its nodes, but not the objects they point to. One list can be noted
// as the current one, a plain pointer that is cleared when this list is disposed of. The remaining
// functions print lists.
static VN_UpdList *currentList = nullptr;

// Frees nothing, so a list that still owns nodes or an index has to go through VN_updlistDispose
// instead. A new list starts dirty.
void VN_updlistInit(VN_UpdList *list)
{
    *list = {};
    list->dirty = 1;
}

void VN_updlistDispose(VN_UpdList *list)
{
    for (int i = 0; i < list->count; ++i) {
        free(list->nodes[i].inputs);
        free(list->nodes[i].pivotData);
    }
    free(list->nodes);
    // Has to come before VN_updlistInit, which clears the pointer to the index and would leak it.
    vn_updlistDropIndex(list);
    VN_updlistInit(list);
    if (currentList == list)
        currentList = nullptr;
}

// Takes over `inputs` in every case: they go into the node or are freed. Callers must not free
// them after a failure.
int vn_updlistAddNode(VN_UpdList *list, int chapter, int index, __VN_Elem *elem, int relation,
                      const VN_ARelation *withData, int group, int nbInputs, VN_UpdElem *inputs)
{
    // A model element without data is left out, which counts as success and returns 1. If the
    // array can't grow, the list becomes dirty and the result is 0.
    const bool withoutModel = !elem->data && chapter == chapters::models;
    if (withoutModel || !growArray(list->nodes, list->count)) {
        free(inputs);
        list->dirty |= !withoutModel;
        return withoutModel;
    }

    VN_UpdNode node = {};
    node.chapter = chapter;
    node.group = group;
    node.element = index;
    // 0 is a valid position in the list, so -1 stands for none. vn_updlistIndex only enters
    // carriers from 0 up.
    node.visit = node.carrier = -1;
    node.object = elem->data;
    node.relation = relation;
    node.nbInputs = nbInputs;
    node.inputs = inputs;
    node.active = 1;
    // The relation's own active flag only counts if the relation has data. Otherwise the node
    // stays active.
    if (withData && withData->data) {
        node.data = withData->data;
        node.active = withData->active;
    }

    vn_updlistDropIndex(list);
    list->nodes[list->count++] = node;
    return 1;
}

VN_UpdElem *vn_updlistAddArgument(VN_UpdElem *inputs, int *count, const VN_ARelation *rel, void *object,
                                  fcurve *activation)
{
    // The caller has to keep the returned pointer in place of its own. If there is no room, the
    // array comes back with its count unchanged and the argument is missing.
    if (!growArray(inputs, *count))
        return inputs;

    const bool isCurve = object && rel->chapter == chapters::animation && rel->id < VN_REL_MOD_ANIMATION;
    // `object` may only be read as an fcurve if `isCurve` holds. Other arguments get a null
    // target.
    const vn_CurveTarget *target =
        isCurve ? vn_curveTarget(rel->id, static_cast<const fcurve *>(object)->type) : nullptr;
    inputs[(*count)++] = {rel->chapter, rel->group, rel->elem, rel->active, object, activation, target};
    return inputs;
}

// --- finding nodes

static bool isOfModel(const VN_UpdNode &node)
{
    return node.chapter == chapters::models && node.element >= 0;
}

// The list for a single model has few others, whose indexes are mostly close, so only the range from the first to the
// last is allocated.
static void makeModelEntries(const VN_UpdList *list, VN_UpdIndex *index)
{
    int first = INT32_MAX, last = -1;
    for (int i = 0; i < list->count; ++i)
        if (isOfModel(list->nodes[i])) {
            first = std::min(first, list->nodes[i].element);
            last = std::max(last, list->nodes[i].element);
        }
    if (last < 0)
        return;

    index->firstModel = first;
    // Models with the indexes 40, 42 and 47 give `firstModel` 40 and 47 - 40 + 1 = 8 entries. The
    // gaps get entries too, so having an entry doesn't mean that the model is in the list;
    // `listed` tells that.
    index->models.resize(size_t(last) - first + 1);
}

VN_UpdIndex *vn_updlistIndex(VN_UpdList *list)
{
    if (list->index)
        return list->index;

    auto *index = list->index = new VN_UpdIndex;
    index->fatherMoved.resize(list->count);
    makeModelEntries(list, index);
    // Nodes are visited in list order, so `starts`, `switches` and the nodes of each carrier are
    // in ascending order.
    for (int i = 0; i < list->count; ++i) {
        const VN_UpdNode &node = list->nodes[i];
        if (vn_startsFromOwnPosition(node))
            index->starts.push_back(i);
        if (node.relation == VN_ATTR_MODEL_ALGORITHM)
            index->switches.push_back(i);
        if (node.carrier >= 0)
            index->carried[node.carrier].nodes.push_back(i);
        if (!isOfModel(node))
            continue;
        // Not tested for null: makeModelEntries chose its range with the same isOfModel, so it
        // includes this element.
        VN_UpdModel *model = index->model(node.element);
        model->listed = true;
        if (node.relation == VN_UPD_MODEL_MATRICES)
            model->matricesNode = i;
        // Accumulates over the nodes of the model, so one position constraint is enough, wherever
        // it is in the list.
        model->held |= node.relation == VN_REL_POSITION_CONSTRAINT;
    }
    return index;
}

void vn_updlistDropIndex(VN_UpdList *list)
{
    delete list->index;
    list->index = nullptr;
}

bool vn_modelIsEvaluated(const __VN_Model *model)
{
    VN_ElemDict *dict = vn_currentDict();
    // Builds the index if it is missing. Without a dictionary, or without an entry for the model,
    // the answer is false.
    const VN_UpdModel *notes = dict ? vn_updlistIndex(&dict->updList)->model(model->elem) : nullptr;
    return notes && notes->listed;
}

VN_UpdNode *VN_edFindUpdateNode(VN_UpdList *list, void *object, int relation, int *cursor)
{
    if (!list)
        return nullptr;

    std::vector<int32_t> &indexes = vn_updlistIndex(list)->byObject;
    // Addresses are compared as integers, since `<` on pointers to unrelated objects has no
    // specified result.
    auto objectAt = [=](int i) { return reinterpret_cast<uintptr_t>(list->nodes[i].object); };
    // The table is empty in a new index, so the first search fills it with all positions, sorted
    // by object. Later searches reuse it until the index is dropped.
    if (indexes.size() != size_t(list->count)) {
        indexes.resize(list->count);
        std::iota(indexes.begin(), indexes.end(), 0);
        // Has to be stable: nodes of the same object stay in list order, which the search from a
        // cursor depends on.
        std::stable_sort(indexes.begin(), indexes.end(),
                         [=](int a, int b) { return objectAt(a) < objectAt(b); });
    }

    const auto wanted = reinterpret_cast<uintptr_t>(object);
    const int start = cursor ? *cursor : 0;
    // Finds the first node of the object at or after the cursor. If the object has nodes 3, 8 and
    // 12, and 3 and 12 have the relation, a cursor of 0 gives node 3 and becomes 4. The next call
    // starts at 8, passes over it, returns 12 and leaves 13.
    auto entry = std::partition_point(indexes.begin(), indexes.end(), [=](int i) {
        return objectAt(i) < wanted || (objectAt(i) == wanted && i < start);
    });
    for (; entry != indexes.end() && objectAt(*entry) == wanted; ++entry)
        if (list->nodes[*entry].relation == relation) {
            if (cursor)
                *cursor = *entry + 1;
            return &list->nodes[*entry];
        }

    // Moves the cursor past the end, so that repeating the call gives null again.
    if (cursor)
        *cursor = std::max(start, list->count);
    return nullptr;
}

void vn_updListSetCurrent(VN_UpdList *list)
{
    currentList = list;
}

VN_UpdList *VN_updListGetCurrent()
{
    return currentList;
}

// --- printing

static const char *nameOf(VN_ElemDict *dict, int chapter, int index, char *VN_DbListNode::*name)
{
    // `name` selects which string of the list node is read. A missing element, list node or string
    // gives "", since printf must not get null for %s.
    const __VN_Elem *elem = VN_elemdictGetElem(dict, chapter, index);
    const char *text = elem && elem->listNode ? elem->listNode->*name : nullptr;
    return text ? text : "";
}

static const char *chapterName(VN_ElemDict *dict, int chapter)
{
    const char *name = VN_elemdictGetChapName(dict, chapter);
    return name ? name : "";
}

static void dumpBriefly(const VN_UpdNode &node, int number)
{
    // Stands in for the first input of a node without any, which then prints as -1,-1.
    const VN_UpdElem none = {/*chapter=*/-1, /*group=*/0, /*element=*/-1, /*active=*/0,
                             nullptr,        nullptr,     nullptr};
    const VN_UpdElem &input = node.nbInputs > 0 ? node.inputs[0] : none;
    printf("%d) chp,elm,grp[%d,%d,%d] = rel[%d] (chp,elm[%d,%d])\n", number, node.chapter, node.element,
           node.group, node.relation, input.chapter, input.element);
}

static void dumpNames(VN_ElemDict *dict, VN_RelDict *reldict, const VN_UpdNode &node, int number)
{
    const __VN_Elem *elem = vn_elementAt(dict, node);
    // Nodes whose element is missing or not live are left out. The printed numbers are positions
    // in the list, so they can have gaps.
    if (!elem || elem->deleteState != VN_ELEM_LIVE)
        return;

    printf("%d) %s %s (grp %d) = %s%c(", number, chapterName(dict, node.chapter),
           nameOf(dict, node.chapter, node.element, &VN_DbListNode::fullName), node.group,
           VN_reldictGetRelName(reldict, node.relation), node.data ? '+' : ' ');
    for (int i = 0; i < node.nbInputs; ++i) {
        const VN_UpdElem &input = node.inputs[i];
        printf("%s %s%c(g %d)%s,", chapterName(dict, input.chapter),
               nameOf(dict, input.chapter, input.element, &VN_DbListNode::name), input.activation ? '~' : ' ',
               input.group, input.active ? "" : "-> INACTIVE");
    }
    printf(")%s\n", node.active ? "" : " -> INACTIVE <-");
}

void VN_updlistDump(VN_ElemDict *dict, VN_RelDict *reldict, VN_UpdList *list, int verbose)
{
    printf(" \n\n UPDATE LIST: \n");
    for (int i = 0; i < list->count; ++i)
        if (verbose)
            dumpNames(dict, reldict, list->nodes[i], i);
        else
            dumpBriefly(list->nodes[i], i);
    printf("\n\n");
}

void VN_elemdictTopoSortDump(VN_RelDict *reldict, VN_ElemDict *dict, VN_UpdList *list, int verbose)
{
    // The number is 1 if `list` is the dictionary's own update list, else 0.
    printf(" From eledictTopoSortDump... liste globale? (%d)\n", list == &dict->updList);
    VN_elemdictDump(dict);
    VN_updlistDump(dict, reldict, list, verbose);
}
