/*
 * Manages the table of dictionaries, their chapters and the elements in them. VN_elemdictAdd makes
 * a dictionary, VN_elemdictAddList its chapters, and VN_elemdictAddElem puts elements into slots,
 * free ones first. Other code refers to all three by index, so removing a dictionary keeps its
 * place in the table, and a slot is reused but not moved. Element records come from one store that
 * all chapters share. Disposal runs from dictionary to chapter to element and ends with start
 * values, so that an emptied dictionary can be filled again.
 */
#include "core/database/elemdict.h"

#include <new>
#include <stdlib.h>
#include <string.h>

#include "core/database/elemdict/elemsearch.h"
#include "core/database/elemdict/growing_array.h"
#include "core/database/elemdict/record_store.h"
#include "core/database/list_settings.h"
#include "core/database/listnode.h"
#include "core/database/saved_state.h"
#include "core/matter/render/rendertri.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/picture/file_icon.h"
#include "core/system/check.h"
#include "core/system/thread.h"

VN_ElemDict **VN_elemDicts = nullptr;
int32_t VN_nbElemDicts = 0;
VN_ElemDict VN_dbed;

// Null also if the thread's dictionary has been removed, since VN_elemdictExists checks `live`.
VN_ElemDict *vn_currentDict()
{
    const int index = VN_procData->dictIndex;
    return VN_elemdictExists(index) ? VN_elemDicts[index] : nullptr;
}

VN_ElemList *vn_elemdictChapter(VN_ElemDict *dict, int chapter)
{
    return dict && chapter >= 0 && chapter < dict->nbChapters ? &dict->chapters[chapter] : nullptr;
}

__VN_Elem *vn_elemdictLiveElem(VN_ElemDict *dict, int chapter, int index)
{
    __VN_Elem *elem = VN_elemdictGetElem(dict, chapter, index);
    return elem && elem->deleteState == VN_ELEM_LIVE ? elem : nullptr;
}

int VN_elemdictAdd()
{
    VN_ElemDict *dict = static_cast<VN_ElemDict *>(VN_malloc(sizeof(VN_ElemDict)));
    // If the first allocation fails, the table isn't touched. If the table can't grow, the new
    // record is given back, and free accepts null in the other case.
    if (!dict || !growArray(VN_elemDicts, VN_nbElemDicts)) {
        free(dict);
        return -1;
    }

    VN_elemdictInit(dict);
    // Has to follow VN_elemdictInit, which sets the whole record to start values and so `live` to
    // 0.
    dict->live = 1;
    VN_elemDicts[VN_nbElemDicts] = dict;

    // The old count is the new index: with two entries, the dictionary goes to place 2, 2 is
    // returned, and the count becomes 3.
    return VN_nbElemDicts++;
}

// Removing a dictionary a second time does nothing and still returns 1.
int VN_elemdictRemove(int index)
{
    if (index < 0 || index >= VN_nbElemDicts || index == VN_procData->dictIndex)
        return 0;

    VN_ElemDict *dict = VN_elemDicts[index];
    if (dict->live) {
        vn_historyEndOfScene(index);
        // `live` must still be 1 here: only then does VN_elemdictDispose drop what was kept for
        // the next frame.
        VN_elemdictDispose(dict, /*keepSelectedNodes=*/0);
        dict->live = 0;
    }
    return 1;
}

int VN_elemdictGetNb()
{
    int live = 0;
    for (int i = 0; i < VN_nbElemDicts; ++i)
        live += VN_elemDicts[i]->live;

    return live;
}

int VN_elemdictExists(int index)
{
    return index >= 0 && index < VN_nbElemDicts && VN_elemDicts[index]->live;
}

// Frees nothing. Use it on a new record or after the contents were freed, otherwise chapters and
// update lists leak.
void VN_elemdictInit(VN_ElemDict *dict)
{
    *dict = {};
    dict->updList.dirty = 1;
    dict->localUpdList.dirty = 1;
    dict->isSceneDictionary = 1;
    dict->modified = 1;

    dict->list.listSortKey = VN_ELM_TIME;
    dict->list.listInfoColumn = VN_LIST_DATE;
    dict->list.listLayout = VN_LIST_WIDE;
    dict->list.listLastChapter = -1;
    dict->list.listGroupSequences = 1;
    // Copies the settings made above, so it has to stay behind them.
    dict->pictureLists = dict->list;
}

static void freeIcon(VN_DbIcon *&icon)
{
    if (icon)
        free(icon->pixels);
    free(icon);
    icon = nullptr;
}

void VN_elemdictDispose(VN_ElemDict *dict, int keepSelectedNodes)
{
    if (dict->live) { // frees data that the last frame kept for the next one
        vn_keptForNextFrame.reset();
        vn_dropSavedArrays();
    }
    // Must come before VN_elemdictInit below, which clears the pointer to the saved state.
    vn_savedStateForget(dict);

    for (int chapter = 0; chapter < dict->nbChapters; ++chapter) {
        VN_ElemList *list = &dict->chapters[chapter];
        VN_elemlistDispose(list, keepSelectedNodes);
        // VN_elemlistDispose leaves the icon and the name of the chapter, so they are freed here.
        freeIcon(list->icon);
        free(list->name);
    }
    free(dict->chapters);
    free(dict->chapterOrder);
    VN_updlistDispose(&dict->updList);
    VN_updlistDispose(&dict->localUpdList);

    // A dictionary in the table can be used again after it was emptied.
    const int live = dict->live;
    // Also resets the display settings, `db` and the change counter, so a caller that needs them
    // must keep them itself.
    VN_elemdictInit(dict);
    dict->live = live;
}

void vn_elemdictSetChanged(VN_ElemDict *dict)
{
    dict->updList.dirty = 1;
    dict->localUpdList.dirty = 1;
    dict->modified = 1;
    // The flags are cleared by whoever refreshes, but this number goes on counting, so several
    // owners of update lists can each compare it with the value they saw last.
    dict->changes++;
}

void VN_elemlistInit(VN_ElemList *list)
{
    *list = {};
    list->kind = VN_STORED_IN_DATABASE;
}

int VN_elemdictFindListByName(VN_ElemDict *dict, const char *name)
{
    if (!dict || !name)
        return -1;

    for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
        if (strcmp(dict->chapters[chapter].name, name) == 0)
            return chapter;

    return -1;
}

// A new chapter may move the array, so pointers to chapters that were fetched earlier can be
// invalid afterwards.
int VN_elemdictAddList(VN_ElemDict *dict, const char *name)
{
    if (!dict || !name)
        return -1;
    const int known = VN_elemdictFindListByName(dict, name);
    if (known >= 0)
        return known;

    if (!growArray(dict->chapters, dict->nbChapters))
        return -1;
    VN_ElemList *list = &dict->chapters[dict->nbChapters];
    VN_elemlistInit(list);
    list->name = strdup(name);
    // The new chapter stands last in the order, whatever its name. Without an order there is
    // nothing to extend.
    if (dict->chapterOrder && growArray(dict->chapterOrder, dict->nbChapters))
        dict->chapterOrder[dict->nbChapters] = dict->nbChapters;

    return dict->nbChapters++;
}

const char *VN_elemdictGetChapName(VN_ElemDict *dict, int chapter)
{
    return dict && chapter >= 0 && chapter < dict->nbChapters ? dict->chapters[chapter].name : nullptr;
}

int VN_elemlistCountValidElems(VN_ElemList *list)
{
    int live = 0;
    for (int i = 0; i < list->nbElems; ++i)
        live += list->elems[i]->deleteState == VN_ELEM_LIVE;

    return live;
}

void VN_elemlistClearWorkFlag(VN_ElemDict *dict, int chapter)
{
    if (!dict || chapter < 0 || chapter >= dict->nbChapters)
        return;

    const VN_ElemList &list = dict->chapters[chapter];
    // Goes over all slots, so deleted elements are cleared too.
    for (int i = 0; i < list.nbElems; ++i)
        list.elems[i]->workFlag = 0;
}

static RecordStore elementStore(sizeof(__VN_Elem));

void VN_elemlistDisposeElements(VN_ElemList *list, int keepSelectedNodes)
{
    for (int i = 0; i < list->nbElems; ++i) {
        __VN_Elem *elem = list->elems[i];
        VN_dbIconFree(elem);
        free(elem->extension);
        // A node that is kept outlives its element. Slot -1 says that no element owns it, which
        // VN_elemlistAddElem checks before it takes a node.
        if (!keepSelectedNodes || !elem->selected)
            VN_dbListNodeFree(elem->listNode);
        else if (elem->listNode)
            elem->listNode->slot = -1;
        vn_relDispose(&elem->forward);
        vn_relDispose(&elem->backward);
        // Comes last, since the lines above still read the record.
        elementStore.release(elem);
    }
    for (int i = 0; i < list->nbSubDirs; ++i) {
        free(list->subDirs[i]);
        if (list->subDirIcons)
            freeIcon(list->subDirIcons[i]);
    }

    free(list->elems);
    free(list->subDirs);
    free(list->subDirIcons);
    free(list->order);
    free(list->hierOrder);
    free(list->hierCounts);
    vn_elemsearchDispose(list);

    list->nbElems = 0;
    list->elems = nullptr;
    list->nbSubDirs = 0;
    list->subDirs = nullptr;
    list->subDirIcons = nullptr;
    list->order = list->hierOrder = list->hierCounts = nullptr;
}

void VN_elemlistDispose(VN_ElemList *list, int keepSelectedNodes)
{
    VN_elemlistDisposeElements(list, keepSelectedNodes);
    free(list->outsideDir);
    free(list->suffix);
    list->outsideDir = nullptr;
    list->suffix = nullptr;
}

// Overwrites pointers without freeing what they own; whoever calls it for a used record must save
// or free that first.
void VN_elemdictInitElem(__VN_Elem *elem)
{
    *elem = {};
    elem->index = -1;
    // The assignment above doesn't reset this: VN_ElemObject's operator= takes over only the
    // object and keeps the old slot.
    elem->data.slot = -1;
    elem->colour = VN_grafnodeDefColor();
    elem->dispState = VN_SHOW_VISIBLE;
    elem->dirty = 1;
    elem->isNew = VN_ELEM_MADE;
    elem->dscId = -1;
    elem->mtrlSource = -1;
}

// The sorted orders of a chapter contain all of its slots. Appends a new slot as a root without members.
static void appendToOrders(VN_ElemList *list, int slot)
{
    // An order that exists has one entry per slot, so the new slot's number is also its old
    // length. For slot 5, order[5] becomes 5.
    if (list->order && growArray(list->order, slot))
        list->order[slot] = slot;
    if (list->hierOrder && growArray(list->hierOrder, slot) && growArray(list->hierCounts, slot)) {
        list->hierOrder[slot] = slot;
        list->hierCounts[slot] = 0;
    }
}

// Appends a slot and returns its index; -1: out of memory.
static int appendSlot(VN_ElemList *list)
{
    const int slot = list->nbElems;
    if (!growArray(list->elems, slot))
        return -1;
    // If this fails, the array has spare room, but nbElems is unchanged, so each counted slot
    // still has a record.
    void *record = elementStore.allocate();
    if (!record)
        return -1;

    // The record must start out zeroed, because VN_elemlistAddElem reads its relation groups
    // before it initializes the rest.
    list->elems[slot] = new (record) __VN_Elem();
    appendToOrders(list, slot);
    list->nbElems++;

    return slot;
}

// The node is taken over even on failure: it is then freed, and the caller must not use it again.
int VN_elemlistAddElem(VN_ElemList *list, VN_DbListNode *node, void *data, __VN_GrafNode *grafNode,
                       int sceneId, int dscId, int makeGroups, int reuseSlot)
{
    VN_CHECK(!node || node->slot == -1); // no other element owns the node
    int slot = reuseSlot ? vn_elemsearchFreeSlot(list) : -1;
    if (slot < 0)
        slot = appendSlot(list);
    if (slot < 0) {
        VN_dbListNodeFree(node);
        return -1;
    }

    // A reused slot keeps its relation groups, which were emptied when it was freed.
    __VN_Elem *elem = list->elems[slot];
    VN_CHECK(vn_relCount(&elem->forward) + vn_relCount(&elem->backward) == 0);
    // VN_elemdictInitElem would overwrite the groups and leak them, so they are set aside and put
    // back.
    const VN_Relations forward = elem->forward, backward = elem->backward;
    VN_elemdictInitElem(elem);
    elem->forward = forward;
    elem->backward = backward;
    if (makeGroups && !elem->forward.groups)
        vn_relAllocate(&elem->forward);
    if (makeGroups && !elem->backward.groups)
        vn_relAllocate(&elem->backward);

    elem->index = slot;
    elem->hierRoot = slot;
    elem->listNode = node;
    if (node)
        node->slot = slot;
    // Must precede the next line: assigning the object reports this slot to the chapter's
    // searches, and a stale number would report the wrong element.
    elem->data.slot = slot;
    elem->data = data;
    elem->grafNode = grafNode;
    elem->sceneId = sceneId;
    elem->dscId = dscId;

    return slot;
}

int VN_elemdictAddElem(VN_ElemDict *dict, int chapter, VN_DbListNode *node, void *data,
                       __VN_GrafNode *grafNode, int sceneId, int dscId)
{
    if (!dict || chapter < 0 || chapter >= dict->nbChapters) {
        VN_dbListNodeFree(node);
        return -1;
    }

    // `modified` isn't set here, unlike in vn_elemdictSetChanged, which a caller needs if the
    // scene is to count as modified.
    dict->updList.dirty = 1;
    dict->localUpdList.dirty = 1;
    dict->changes++;
    return VN_elemlistAddElem(&dict->chapters[chapter], node, data, grafNode, sceneId, dscId,
                              /*makeGroups=*/1,
                              /*reuseSlot=*/1);
}

__VN_Elem *VN_elemlistGetElem(VN_ElemList *list, int index)
{
    if (!list || index < 0 || index >= list->nbElems || list->elems[index]->deleteState == VN_ELEM_FREE)
        return nullptr;

    return list->elems[index];
}

__VN_Elem *VN_elemdictGetElem(VN_ElemDict *dict, int chapter, int index)
{
    if (!dict || chapter < 0 || chapter >= dict->nbChapters)
        return nullptr;

    return VN_elemlistGetElem(&dict->chapters[chapter], index);
}

int VN_elemdictGetElemId(VN_ElemDict *dict, int chapter, __VN_Elem *elem)
{
    if (!dict || !elem || chapter < 0 || chapter >= dict->nbChapters)
        return -1;

    const VN_ElemList &list = dict->chapters[chapter];
    // The index alone proves nothing, since each chapter counts from 0: an element with index 3
    // belongs here only if slot 3 holds this very record.
    const bool isInChapter =
        elem->index >= 0 && elem->index < list.nbElems && list.elems[elem->index] == elem;
    return isInChapter ? elem->index : -1;
}

int VN_elemdictCompareElemIdent(const VN_ElemIdentity *a, const VN_ElemIdentity *b)
{
    return a && b && a->chapter == b->chapter && a->elem == b->elem && a->sub == b->sub;
}

// Replaces all change flags. To add one, pass the old value with it, or bits such as
// vn_dirtySinceLoad get lost.
void VN_elemdictSetDirty(__VN_Elem *elem, int dirty)
{
    elem->dirty = dirty;
}

void VN_elemdictSchemSetPosX(__VN_Elem *elem, float x)
{
    elem->schemX = x;
}

void VN_elemdictSchemSetPosY(__VN_Elem *elem, float y)
{
    elem->schemY = y;
}

void vn_elemdictSetFlag(__VN_Elem *elem, int flag)
{
    elem->workFlag = flag;
}

// The pointer becomes null, so a second call does no harm.
void VN_dbIconFree(__VN_Elem *elem)
{
    freeIcon(elem->icon);
}
