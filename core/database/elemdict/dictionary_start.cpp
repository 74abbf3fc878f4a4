/*
 * Sets up the dictionaries that hold the elements of a scene, and fills, copies and clears their
 * chapters. Initialization adds a dictionary, gives it chapters, a default scene and relations,
 * and then prepares the global VN_dbed and the database list. Selected elements are turned into
 * new ones marked VN_ELEM_LOADING, whose objects are read afterwards; the removal functions drop
 * what isn't wanted, such as elements without data, further scenes or animations without members.
 * Slot numbers matter throughout: scene 0 is the one that is kept, and hierRoot names a slot of
 * the same chapter.
 */
#include <stdlib.h>
#include <string.h>

#include <algorithm>
#include <string>

#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemhierarchy.h"
#include "core/database/hieranim.h"
#include "core/database/listnode.h"
#include "core/database/reldict.h"
#include "core/database/scenefile/load_steps.h"
#include "core/model/current_scene.h"
#include "core/system/errors.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "core/system/text.h"
#include "core/system/thread.h"

// The file next to the user's scenes takes precedence over the one of the installation.
static bool loadRelations(VN_ElemDict *dict, const char *resourceDir)
{
    const std::string usersFile = std::string(VN_cwd ? VN_cwd : ".") + "/Relations.rsrc";
    const std::string installed = std::string(resourceDir ? resourceDir : ".") + "/Relations.rsrc";
    // The || stops at the first file that loads, so the two are never merged. The first attempt is
    // silent because the user need not have such a file.
    if (VN_dbLoadRelationDictionary(dict, &VN_RD, usersFile.c_str(), /*report=*/0) ||
        VN_dbLoadRelationDictionary(dict, &VN_RD, installed.c_str(), /*report=*/1))
        return true;

    vn_printMessage(VN_SEVERITY_ERROR, "Cannot read Relation resources in %s", installed.c_str());
    return false;
}

// Whether the list has a database for scenes. If it only has shader libraries, none is expected to be valid for scenes.
static bool listsSceneDatabases(const VN_DbDir &list)
{
    return std::any_of(list.dbs, list.dbs + list.count,
                       [](const VN_DbInfo *db) { return db->type == VN_DB_SCENES; });
}

static void loadDatabases(const char *resourceDir, bool readAll)
{
    VN_databaseDirectoryLoad(&VN_dbdir, resourceDir, readAll);
    // Input and output start on the same database. If there is none, only the standalone renderer
    // reports it, and a list with nothing but shader libraries stays silent.
    VN_pDbiin = VN_pDbiout = VN_dbSetCurrentDatabase(&VN_dbdir);
    if (!VN_pDbiin && VN_standaloneRenderer && listsSceneDatabases(VN_dbdir))
        vn_printMessage(VN_SEVERITY_ERROR, "ERROR: No valid Database where the scene could be found");
}

// Returns 1 on success, and 0 if no dictionary could be added or no relations were read. A failure
// of the thread storage is only reported. VN_RD is disposed of first because loadRelations fills
// it again.
int VN_initDictionaries(const char *resourceDir, int readAll, int loadDatabaseList)
{
    VN_reldictDispose(&VN_RD);
    if (VN_threadStorageInit(VN_procData) != 0)
        vn_printMessage(VN_SEVERITY_ERROR, "ERROR: Couldn't initialise thread storage.");

    const int index = VN_elemdictAdd();
    if (index < 0)
        return 0;
    VN_procData->dictIndex = index;
    VN_procData->grafIndex = 0;
    VN_ElemDict *dict = VN_elemDicts[index];
    VN_elemdictLoadChapters(dict, &VN_cid, /*isScene=*/1);
    VN_elemdictCreateDefaultDsc(dict);
    if (!loadRelations(dict, resourceDir)) {
        VN_procData->dictIndex = -1; // in case the dictionary couldn't be removed
        VN_elemdictRemove(index);
        return 0;
    }

    VN_elemdictInit(&VN_dbed);
    VN_elemdictLoadChapters(&VN_dbed, &VN_dbcid, /*isScene=*/0);

    VN_dbDatabaseDirPrepare(&VN_dbdir);
    if (loadDatabaseList)
        loadDatabases(resourceDir, readAll);

    return 1;
}

// Returns scene 0, which is made only if the chapter has no elements, so a second call adds
// nothing. The full name is formatted from the node and therefore has to come after prefix and
// name.
__VN_Elem *VN_elemdictCreateDefaultDsc(VN_ElemDict *dict)
{
    if (dict->chapters[chapters::scenes].nbElems == 0) {
        VN_DbListNode *node = VN_dbListNodeAllocate();
        VN_strSet(&node->prefix, "");
        VN_strSet(&node->name, "no_name");
        node->fullName = VN_dbFormatFullName(node);
        VN_elemdictAddElem(dict, chapters::scenes, node);
    }
    return VN_elemdictGetElem(dict, chapters::scenes, /*index=*/0);
}

// The scene is looked up at the fixed slot 0, which is also what the optional index receives.
__VN_Elem *VN_elemdictGetElemFromScene(VN_ElemDict *dict, int *index)
{
    if (index)
        *index = 0;
    return VN_elemdictGetElem(dict, chapters::scenes, /*index=*/0);
}

// Drops the default scene before a real one is added, but only while nothing valid has been put
// into the six chapters below. Once addPicked has added a scene, that one is marked
// VN_ELEM_LOADING, so picking a second scene doesn't remove the first.
void VN_elemdictCheckEmptyDescription(VN_ElemDict *dict)
{
    VN_ElemList *scenes = &dict->chapters[chapters::scenes];
    if (scenes->nbElems != 1 || scenes->elems[0]->isNew != VN_ELEM_MADE)
        return;
    for (const VN_ChapKind kind : {VN_CHAP_ANIMATION, VN_CHAP_TEXTURES2D, VN_CHAP_TEXTURES3D, VN_CHAP_WAVES,
                                   VN_CHAP_MATERIALS, VN_CHAP_MODELS})
        if (VN_elemlistCountValidElems(&vn_chapterOfKind(dict, kind)) > 0)
            return;

    VN_elemlistDispose(scenes, /*keepSelectedNodes=*/0);
}

static void rebuildLater(VN_ElemDict *dict)
{
    dict->updList.dirty = dict->localUpdList.dirty = 1;
}

// Swapping leaves each icon with one element. The picked element is disposed of soon after, and
// must not take the icon now in use with it.
static void moveIcon(__VN_Elem *from, __VN_Elem *to)
{
    std::swap(from->icon, to->icon);
}

// Adds an element for a selected file; the current load will read its object.
static __VN_Elem *addPicked(VN_ElemList *list, __VN_Elem *picked, bool exactName)
{
    VN_DbListNode *node = VN_dbListNodeAllocate();
    VN_dbListNodeCopyInfo(picked->listNode, node);
    if (exactName)
        VN_strSet(&node->fullName, picked->listNode->fullName);

    // The slot may be a reused one, so the element has to be fetched by the returned index and not
    // from the end of the list.
    const int index = VN_elemlistAddElem(list, node, nullptr, nullptr, /*sceneId=*/0, /*dscId=*/0,
                                         /*makeGroups=*/1, /*reuseSlot=*/1);
    __VN_Elem *elem = list->elems[index];
    elem->selected = picked->selected;
    elem->isNew = VN_ELEM_LOADING;
    moveIcon(picked, elem);

    return elem;
}

// Empties the source as it goes: after the selected elements of a chapter are added, its whole
// list is disposed of, including those not selected. Elements without a list node are passed over,
// since addPicked reads the node.
void VN_elemdictAddSelElemsFromDb(VN_ElemDict *dict, VN_ElemDict *source, int)
{
    for (int c = 0; c < std::min(source->nbChapters, dict->nbChapters); ++c) {
        VN_ElemList *from = &source->chapters[c], *to = &dict->chapters[c];
        to->nbSelected = from->nbSelected;
        if (from->kind == VN_STORED_OUTSIDE && from->outsideDir)
            VN_strSet(&to->outsideDir, from->outsideDir);

        for (int i = 0; i < from->nbElems; ++i) {
            __VN_Elem *picked = from->elems[i];
            if (!picked->selected || !picked->listNode)
                continue;
            if (c == chapters::scenes)
                VN_elemdictCheckEmptyDescription(dict);
            addPicked(to, picked, c == chapters::outsideFiles)->shared = picked->shared;
        }
        if (from->nbElems > 0)
            VN_elemlistDispose(from, /*keepSelectedNodes=*/0);
    }
    rebuildLater(dict);
}

void VN_elemdictMoveElemsFromOutsideChapter(VN_ElemDict *dict)
{
    VN_ElemList *outside = &dict->chapters[chapters::outsideFiles];
    for (int i = 0; i < outside->nbElems; ++i) {
        __VN_Elem *picked = outside->elems[i];
        if (!picked->selected || !picked->listNode || !picked->listNode->fullName)
            continue;
        // The text after the last dot decides the chapter: "car.v2.obj" is looked up as "obj". A
        // file without a dot, or with a suffix that gives no chapter, is skipped and goes when the
        // list is disposed of below.
        const char *dot = strrchr(picked->listNode->fullName, '.');
        const int chapter = dot ? VN_edGetChapterFromSuffix(dict, dot + 1) : -1;
        if (chapter < 0)
            continue;

        __VN_Elem *elem = addPicked(&dict->chapters[chapter], picked, /*exactName=*/true);
        // The directory belonged to the whole outside chapter. The new chapter may hold files from
        // elsewhere, so each element keeps it in its own node.
        if (outside->outsideDir)
            VN_strSet(&elem->listNode->subdir, outside->outsideDir);
    }
    if (outside->nbElems > 0)
        VN_elemlistDispose(outside, /*keepSelectedNodes=*/0);
    rebuildLater(dict);
}

static void freeElement(VN_ElemDict *dict, int chapter, int index)
{
    VN_elemdictSetDeleteElem(dict, chapter, dict->chapters[chapter].elems[index], index);
}

void VN_elemdictRemoveAllSubScenes(VN_ElemDict *dict)
{
    // Counting from 1 spares the main scene and the first setup of each kind. Slots that are
    // already free are passed over so that they aren't freed twice.
    for (const VN_ChapKind kind :
         {VN_CHAP_SCENES, VN_CHAP_SETUP_VANT, VN_CHAP_SETUP_CHANNELS, VN_CHAP_SETUP_FLOCK})
        for (int i = 1; i < vn_chapterOfKind(dict, kind).nbElems; ++i)
            if (vn_chapterOfKind(dict, kind).elems[i]->deleteState != VN_ELEM_FREE)
                freeElement(dict, VN_cid.id[kind], i);

    // Each loaded scene adds a root for its expressions. Expressions that can't be read here keep a file of their own.
    const VN_ElemList *expressions = &dict->chapters[chapters::expressions];
    bool isFirst = true;
    for (__VN_Elem *elem : vn_liveElements(expressions)) {
        // Skipped elements leave isFirst as it is. With roots 0, 3 and 6, where 0 has standIn set,
        // 0 is left alone, 3 is kept as the first and 6 is freed.
        if (elem->hierLevel != 0 || elem->standIn)
            continue;
        if (!isFirst)
            freeElement(dict, chapters::expressions, elem->index);
        isFirst = false;
    }
}

// Must run after the objects were read: until then, an element from addPicked is also
// VN_ELEM_LOADING without data and would be freed here.
void VN_elemdictRemoveAllInvalidElems(VN_ElemDict *dict)
{
    for (const VN_ChapKind kind : {VN_CHAP_MODELS, VN_CHAP_CAMERAS, VN_CHAP_LIGHTS, VN_CHAP_MATERIALS}) {
        const VN_ElemList &list = vn_chapterOfKind(dict, kind);
        if (list.kind != VN_STORED_IN_DATABASE)
            continue;
        for (const __VN_Elem *elem : vn_liveElements(list))
            if (elem->isNew == VN_ELEM_LOADING && !elem->data)
                freeElement(dict, VN_cid.id[kind], elem->index);
    }
}

void VN_elemdictRemoveAllEmptyAnim(VN_ElemDict *dict, int chapter)
{
    VN_ElemList *list = &dict->chapters[chapter];
    // workFlag serves as a counter of members at each root, so old values must be cleared first.
    // If root 2 has members 3 and 4 it ends at 2 and stays; root 5 without members ends at 0 and
    // is removed.
    for (int i = 0; i < list->nbElems; ++i)
        list->elems[i]->workFlag = 0;
    for (const __VN_Elem *elem : vn_liveElements(list)) {
        const bool isMember = elem->hierLevel > 0 && elem->hierRoot != elem->index;
        if (isMember && elem->hierRoot >= 0 && elem->hierRoot < list->nbElems)
            ++list->elems[elem->hierRoot]->workFlag;
    }

    for (const __VN_Elem *elem : vn_liveElements(list)) {
        if (elem->hierLevel != 0 || elem->workFlag != 0)
            continue;
        // Both pointers are taken before the element is freed, because a free slot keeps neither
        // object nor graph node.
        VN_HierAnim *anim = vn_animationOf(elem);
        __VN_GrafNode *node = elem->grafNode;
        freeElement(dict, chapter, elem->index);
        vn_graflistDropGrafnode(vn_currentGrafList(), node); // nodes without an element aren't listed
        if (anim)
            VN_hieranimDispose(anim);
        free(anim);
    }
    VN_elemdictSortAnimElements(&dict->chapters[chapters::animation]);
}

void VN_elemCopyPlacement(const __VN_Elem *from, __VN_Elem *to)
{
    // Copies the bytes from schemX up to and including srt in one go. The fields between them must
    // therefore stay together and be plain data; a field inserted there is copied too.
    const char *first = (const char *)&from->schemX, *last = (const char *)(&from->srt + 1);
    memcpy(&to->schemX, first, last - first);
}

void VN_elemdictCopyElements(VN_ElemDict *source, VN_ElemDict *dict)
{
    for (int c = 0; c < std::min(source->nbChapters, dict->nbChapters); ++c) {
        VN_ElemList *to = &dict->chapters[c];
        for (int i = 0; i < source->chapters[c].nbElems; ++i) {
            const __VN_Elem *elem = source->chapters[c].elems[i];
            VN_DbListNode *node = nullptr;
            if (elem->listNode) {
                node = VN_dbListNodeAllocate();
                VN_dbListNodeCopyInfo(elem->listNode, node);
            }

            // Slots aren't reused because hierRoot is copied as a number. If element 4 has root 2,
            // the copy of 2 must also be at 2, which requires chapters that were empty before.
            // Free elements are copied as well, to keep the numbering. Relations aren't copied
            // here.
            const int index = VN_elemlistAddElem(to, node, nullptr, nullptr, /*sceneId=*/0, /*dscId=*/0,
                                                 /*makeGroups=*/1, /*reuseSlot=*/0);
            __VN_Elem *copy = to->elems[index];
            copy->selected = elem->selected;
            copy->shared = elem->shared;
            copy->deleteState = elem->deleteState;
            copy->hierLevel = elem->hierLevel;
            copy->hierRoot = elem->hierRoot;
            copy->isNew = VN_ELEM_LOADING;
            VN_elemCopyPlacement(elem, copy);
            copy->data = elem->data; // last, since it also tells the searches that the slot has changed
        }
    }
}
