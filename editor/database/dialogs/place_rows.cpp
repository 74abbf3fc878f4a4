// Lists databases, their chapters, and directories as rows of text.

#include <stdio.h>
#include <sys/stat.h>
#include <unistd.h>

#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/dbdir/manager.h"
#include "core/database/elemdict.h"
#include "core/database/list_settings.h"
#include "core/database/listnode.h"
#include "core/system/textlist.h"
#include "editor/database/dialogs/rows.h"

using Rows = std::vector<VN_DbRowText>;

// Builds the rows of text for three levels of the dialogs: databases, chapters, and the files of a
// directory. Each listing function collects its rows in a local vector and hands them to
// vn_dbSetRows() in one step at the end. The value of a row says what it stands for: an index from
// 0 on, or a negative VN_DbRow code. The mode decides which databases and chapters are greyed, and
// which shortcuts a directory gets.
static bool isUsable(VN_DbInfo *db, int mode)
{
    // Modes other than VN_DBMODE_PLACE accept the database without asking for its access rights.
    // For a place, all three rights are needed.
    return mode != VN_DBMODE_PLACE ||
           (db->type != VN_DB_SHADER_LIBRARY && VN_dbDatabaseCheckAccess(db, R_OK | W_OK | X_OK));
}

void vn_dbListDatabases(VN_Textlist **list, bool withOwner, int mode, bool withParent)
{
    Rows rows;
    if (withParent)
        rows.push_back({"..", VN_DBROW_PARENT});
    for (int i = 0; i < VN_dbdir.count; ++i) {
        VN_DbInfo *db = VN_dbdir.dbs[i];
        // Skipped databases still count in i, so values remain indices in VN_dbdir.dbs: if dbs[1]
        // isn't listed, the rows have the values 0 and 2.
        if (!db->listed)
            continue;
        char owner[65] = " ", line[1200];
        if (withOwner)
            VN_dbOwnerString(db, owner);
        const std::string access = std::string(db == VN_pDbiin ? "R" : "") + (db == VN_pDbiout ? "W" : "");
        // The owner is cut at 14 characters and padded to 16, which keeps the last column in line.
        // A name of more than 17 characters isn't cut and shifts the rest.
        snprintf(line, sizeof line, "%-17s %-2s %-16.14s%s", db->name, access.c_str(), owner,
                 withOwner && db->type == VN_DB_SHADER_LIBRARY ? "(Shd)" : "");
        // Validity is tested first, so access is checked for valid databases only. An invalid
        // database at index 2 gets -3 - 2 = -5, from which the index can be recovered;
        // VN_DBROW_NO_ACCESS doesn't keep it.
        const int value = !db->valid           ? VN_DBROW_INVALID - i
                          : isUsable(db, mode) ? i
                                               : int(VN_DBROW_NO_ACCESS);
        rows.push_back({line, value, value < 0});
    }
    vn_dbSetRows(list, rows);
}

// Returns whether the chapter is listed. Files of some chapters belong to other elements and can't be used alone.
bool vn_dbIsOffered(int chapter, int mode)
{
    if (mode == VN_DBMODE_SAVE_PICTURE || mode == VN_DBMODE_LOAD_PICTURE)
        return vn_dbIsPictureChapter(chapter);
    if (mode != VN_DBMODE_LOAD && mode != VN_DBMODE_SAVE)
        return true;
    switch (vn_chapterKind(chapter)) {
    case VN_CHAP_STRUCT_KEYS:
    case VN_CHAP_PICTURES:
    case VN_CHAP_RENDER_PICTURES:
    case VN_CHAP_CLUSTERS:
    case VN_CHAP_LATTICES:
    case VN_CHAP_SHAPES:
    case VN_CHAP_SETUP_FLOCK:
    case VN_CHAP_WAVES:
    case VN_CHAP_SETUP_VANT:
        return false;
    default:
        return !vn_isShaderChapter(vn_chapterKind(chapter));
    }
}

void vn_dbListChapters(VN_DbInfo *db, VN_ElemDict *dict, bool withParent, int mode, VN_Textlist **list)
{
    Rows rows;
    if (withParent)
        rows.push_back({"..", VN_DBROW_PARENT});
    // Only one of the two loops runs, depending on db. Both give indices in the dictionary as
    // values.
    for (int i = 0; !db && i < dict->nbChapters; ++i)
        if (dict->chapters[i].nbElems > 0)
            rows.push_back({dict->chapters[i].name, i});
    for (int i = 0; db && i < db->nbChaps; ++i) {
        // The position in the database may differ from that in the dictionary, so the chapter is
        // looked up by name. Unknown chapters stay visible, but greyed.
        const int chapter = VN_elemdictFindListByName(dict, db->chaps[i].name);
        rows.push_back({db->chaps[i].name, chapter < 0 ? int(VN_DBROW_UNKNOWN_CHAPTER) : chapter,
                        chapter < 0 || !vn_dbIsOffered(chapter, mode)});
    }
    vn_dbSetRows(list, rows);
}

bool vn_dbIsDirectory(const VN_ElemList *list, int index)
{
    // The range check comes before the access to elems, so the negative value of a row can be
    // passed too and gives false.
    const bool isFile = list->kind == VN_STORED_OUTSIDE && index >= 0 && index < list->nbElems;
    const VN_DbListNode *node = isFile ? list->elems[index]->listNode : nullptr;
    return node && S_ISDIR(node->mode);
}

void vn_dbListDirectory(VN_ElemDict *dict, VN_ElemList *files, bool withShortcuts, int mode,
                        VN_Textlist **list)
{
    Rows rows;
    // A missing outsideDir counts as an empty string, so only "/" itself has no row for its
    // parent.
    if (std::string(files->outsideDir ? files->outsideDir : "") != "/")
        rows.push_back({" ..", VN_DBROW_PARENT});
    // The comparison relies on the order of VN_DbMode, where the modes for plain files come last.
    if (withShortcuts) {
        if (mode < VN_DBMODE_LOAD_FILE)
            rows.push_back({" <DATABASES>", VN_DBROW_DATABASES});
        rows.insert(
            rows.end(),
            {{" <HOME>", VN_DBROW_HOME}, {" <ROOT>", VN_DBROW_ROOT}, {" <ORIGINAL>", VN_DBROW_START}});
    }

    // Folding and sorting must be done before the loop, which skips nodes that aren't shown and
    // follows files->order.
    vn_dbFoldSequences(dict, files, /*chapter=*/-1);
    VN_elemlistSortChapterElements(files, /*chapter=*/-1, dict->list.listSortKey,
                                   dict->list.listSortAscending,
                                   /*hierarchical=*/0);
    for (int i = 0; i < files->nbElems; ++i) {
        __VN_Elem *elem = files->elems[files->order ? files->order[i] : i];
        const VN_DbListNode *node = elem->listNode;
        if (!node || elem->deleteState != VN_ELEM_LIVE || !node->shown)
            continue;
        // The value is the element's own index, not the sorted position i, so it still finds the
        // element after the order has changed.
        rows.push_back({vn_dbLine(dict->list, /*isScene=*/false, elem, vn_dbNameIsPicture(node->fullName),
                                  VN_DbLine::file),
                        elem->index, vn_dbIsDirectory(files, elem->index), elem->selected != 0,
                        vn_dbIsLocked(files, elem) ? vn_dbDrawLock : nullptr});
    }
    vn_dbSetRows(list, rows);
}
