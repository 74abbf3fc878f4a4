// The lists of the database manager: files of a chapter, which of them the user has picked, and which scenes use them

#include <stdio.h>
#include <string.h>
#include <sys/stat.h>

#include <string>

#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/dbdir/manager.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/editors/db_dialog.h"
#include "core/matter/udf.h"
#include "core/opensyst/custom_dso.h"
#include "core/system/alloc.h"
#include "core/ui/textlist.h"

int32_t VN_dbtStandalone;

bool vn_dbIsLocked(const __VN_Elem *elem)
{
    return !elem->listNode || !(elem->listNode->mode & 0200);
}

bool vn_dbMConfirmed(int code, int number1, int number2)
{
    constexpr int ok = 1;
    return VN_dbtStandalone || VN_dbMRequest2(code, number1, number2, 0) == ok;
}

std::string vn_dbFileSuffix(const VN_DbInfo *db, int chapter)
{
    return db->type == VN_DB_SHADER_LIBRARY ? VN_getCustomSuffix(chapter)
                                            : VN_edGetSuffixFromChapter(chapter);
}

// --- what is picked

int PickedFiles::size() const
{
    return entries ? entries->count : 0;
}

__VN_Textnode *PickedFiles::entry(int i) const
{
    return &entries->entries[i];
}

__VN_Elem *PickedFiles::shown(int i) const
{
    const __VN_Textnode &node = entries->entries[i];
    return node.selected && node.value >= 0 && node.value < list->nbElems ? list->elems[node.value] : nullptr;
}

PickedFiles::Count PickedFiles::count() const
{
    Count count;
    each([&](const __VN_Textnode *, const __VN_Elem *elem) {
        ++count.all;
        count.locked += vn_dbIsLocked(elem);
    });
    return count;
}

void PickedFiles::dropLocked()
{
    each([](__VN_Textnode *node, const __VN_Elem *elem) {
        if (vn_dbIsLocked(elem))
            node->selected = 0;
    });
}

int PickedFiles::dropUsed(VN_DbInfo *db, VN_ElemDict *dict, const char *operation)
{
    for (int i = 0; i < list->nbElems; ++i)
        list->elems[i]->workFlag = list->elems[i]->selected = 0;
    each([](const __VN_Textnode *, __VN_Elem *elem) { elem->workFlag = elem->selected = 1; });

    VN_ElemList scenes;
    VN_elemlistInit(&scenes);
    VN_dbfileCheckElements(db, list, &scenes, 1);
    int left = 0;
    each([&](__VN_Textnode *node, const __VN_Elem *elem) {
        node->selected = elem->workFlag != 0;
        left += node->selected;
    });
    if (left == 0)
        VN_dbMListElems(dict, &scenes, 14, list->name, operation);
    VN_elemlistDispose(&scenes, 0);

    return left;
}

// --- lists

void VN_dbMElemHeadersGet(VN_DbInfo *db, VN_ElemDict *dict, int chapter, int recurse)
{
    VN_ElemList *list = &dict->chapters[chapter];
    VN_dbSetChapter(db, list->name);
    VN_dbfilepathBuild(db);

    const bool ownSuffix = db->type != VN_DB_SHADER_LIBRARY && list->suffix;
    const std::string suffix = ownSuffix ? list->suffix : vn_dbFileSuffix(db, chapter);
    VN_dbChapterListElements(db, dict, suffix.c_str(), chapter, 1, recurse);
    VN_dbChapterGetSubDirs(db, list, recurse);
}

void vn_dbMElemBuildName(VN_DbInfo *db, VN_ElemList *list, int chapter, __VN_Elem *elem, char *name,
                         char *nameExt)
{
    constexpr size_t capacity = sizeof VN_dBWorkFname;
    const VN_DbListNode *node = elem->listNode;
    const bool outside = db->type != VN_DB_SHADER_LIBRARY && list->kind == VN_STORED_OUTSIDE;
    const std::string path = outside ? std::string(list->outsideDir) + "/" + node->fullName
                                     : std::string(db->curChapPath) + node->subdir + node->fullName;
    const bool ownSuffix = db->type != VN_DB_SHADER_LIBRARY && elem->extension;
    const std::string suffix = "." + (ownSuffix ? elem->extension : vn_dbFileSuffix(db, chapter));

    snprintf(name, capacity, "%s", path.c_str());
    snprintf(nameExt, capacity, "%s", (outside ? path : path + suffix).c_str());
}

int VN_dbMFlagUnused(VN_DbInfo *db, VN_ElemList *list, int progress)
{
    for (int i = 0; i < list->nbElems; ++i)
        list->elems[i]->workFlag = list->elems[i]->selected = 1;

    VN_ElemList scenes;
    VN_elemlistInit(&scenes);
    const int result = VN_dbfileCheckElements(db, list, &scenes, progress);
    VN_elemlistDispose(&scenes, 0);

    for (int i = 0; i < list->nbElems; ++i)
        list->elems[i]->selected = list->elems[i]->workFlag;
    return result;
}

int VN_dbMWhoUses(VN_DbInfo *db, VN_ElemDict *dict, VN_ElemList *list, VN_Textlist *picked, int)
{
    const __VN_Elem *wanted = nullptr;
    PickedFiles(picked, list).each([&](const __VN_Textnode *, const __VN_Elem *elem) {
        if (!wanted)
            wanted = elem;
    });
    if (!wanted)
        return 2;

    VN_ElemList scenes;
    VN_elemlistInit(&scenes);
    const int users = VN_dbfileCheckElement(db, list, &scenes, wanted->listNode->fullName, 1, 1);
    if (users > 0)
        VN_dbMListElems(dict, &scenes, 76, list->name, "Who Uses");
    VN_elemlistDispose(&scenes, 0);

    return users > 0 ? 1 : 75;
}

void VN_dbMListElems(VN_ElemDict *dict, VN_ElemList *list, int sentence, const char *chapter,
                     const char *title)
{
    if (!(VN_cusDsoGetRefreshFlag() & 1))
        return;

    const char *format = sentence == 14   ? "Not done! These scenes still refer to the selected %s"
                         : sentence == 71 ? "The following %s are unused"
                                          : "The following scenes refer to the selected %s";
    snprintf(vn_dbMLine, sizeof vn_dbMLine, format, chapter);
    VN_Textlist *lines = nullptr;
    vn_dbListPrepareElementsList(dict, list, -1, 0, &lines, 1);
    VN_scrollingMsgBoxId(lines, 10004, vn_dbMLine, title);
    VN_textListDispose(&lines);
}

// --- one file by its name

VN_Textlist *VN_dbMBuildTextlistFromName(const char *name)
{
    auto *list = name ? static_cast<VN_Textlist *>(VN_calloc(1, sizeof(VN_Textlist))) : nullptr;
    if (!list)
        return nullptr;

    list->count = 1;
    list->entries =
        static_cast<__VN_Textnode *>(VN_calloc(2, sizeof(__VN_Textnode))); // a zero one behind the last
    list->entries[0].selected = 1;
    list->entries[0].text = strdup(name);

    return list;
}

int VN_dbMBuildElemDictFromName(const char *name, VN_DbInfo *db, VN_ElemDict *, VN_ElemList *list,
                                int chapter, int trySuffix)
{
    VN_elemlistDispose(list, 0);

    struct stat status;
    const std::string path = db->curChapPath + std::string(name);
    const std::string withSuffix = path + "." + VN_edGetSuffixFromChapter(chapter);
    if (stat(path.c_str(), &status) != 0 && (!trySuffix || stat(withSuffix.c_str(), &status) != 0))
        return 0;

    if (!S_ISDIR(status.st_mode)) {
        VN_DbListNode *node = VN_dbScnGetListNode(name, nullptr, 1);
        node->time = status.st_mtime;
        node->mode = int32_t(status.st_mode & 0xFFFF);
        VN_elemlistAddElem(list, node, nullptr, nullptr, 0, -1, 1, 0);
    }
    return 1;
}
