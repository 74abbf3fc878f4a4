// The commands that load from databases, and files that other modules read or write there. The user is asked which.

#include <stdlib.h>
#include <string.h>

#include <algorithm>

#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/scenefile.h"
#include "core/database/scenefile/ask_file.h"
#include "core/editors/anim_dialog.h"
#include "core/editors/db_dialog.h"
#include "core/editors/db_dialog/rows.h"
#include "core/system/settings.h"
#include "core/system/text.h"
#include "core/ui/status.h"

// ---- Into the scene

static bool hasEntered(VN_ElemDict *dict, VN_ChapKind kind)
{
    const VN_ElemList &list = vn_chapterOfKind(dict, kind);
    return std::any_of(list.elems, list.elems + list.nbElems, [](const __VN_Elem *elem) {
        // Deleted elements can still be in the list, so a scene counts only if it is live as well
        // as newly entered.
        return elem->deleteState == VN_ELEM_LIVE && elem->isNew == VN_ELEM_ENTERED;
    });
}

// Turns the selection in VN_dbed into elements of dict, then loads them. latestVersions matters
// only for elements and scenes, filter only for structure keys and animation, which take a path of
// their own and return early.
static void loadChosen(VN_ElemDict *dict, int chapter, int latestVersions, int filter)
{
    VN_elemdictAddSelElemsFromDb(dict, &VN_dbed, 0);
    VN_elemdictMoveElemsFromOutsideChapter(dict);
    if (chapter == VN_cid.id[VN_CHAP_STRUCT_KEYS] || chapter == VN_cid.id[VN_CHAP_ANIMATION]) {
        VN_dbLoadHierAnimFromDict(dict, chapter, filter);
        return;
    }

    VN_cursorChange(VN_CURSOR_BUSY);
    // isScene is passed on as wholeScene: with an entered scene the load reads its description
    // first, without one it reads just the chosen elements.
    const int isScene = hasEntered(dict, VN_CHAP_SCENES),
              loaded = VN_dbLoadElementsFromDict(dict, VN_pDbiin, isScene, latestVersions);
    VN_cursorChange(VN_CURSOR_NORMAL);
    if (!loaded)
        VN_displayStatusError("The scene can't be loaded: its description or that of a part can't be read");
}

void VN_dialogGetFromDatabase(int chapter, int mode)
{
    // Both are variants of a plain load: the dialog gets VN_DBMODE_LOAD for either, and the
    // difference returns as a flag of loadChosen. Mode 12 gives latestVersions = 1 and filter = 0,
    // mode 14 the reverse.
    enum : int { LOAD_LATEST = 12, LOAD_FILTERED = 14 }; // as VN_DBMODE_LOAD
    VN_ElemDict *dict = vn_currentDict();
    if (!dict || !vn_dbProvideDatabase(dict, &VN_pDbiin))
        return;
    if (mode == VN_DBMODE_EXCHANGE)
        return VN_dialogDbExchange(VN_pDbiin, &VN_dbed);

    // keys holds the chapter as requested, because the dialog gets the address of chapter and may
    // change it. A negative chapter starts the dialog at the list of chapters and permits a choice
    // of several.
    const int browsed = mode == LOAD_LATEST || mode == LOAD_FILTERED ? int(VN_DBMODE_LOAD) : mode,
              level = chapter < 0 ? VN_DBLEVEL_CHAPTERS : VN_DBLEVEL_ELEMENTS, keys = chapter;
    if (VN_dialogDatabases(VN_pDbiin, &VN_dbed, &chapter, browsed, level, 0, nullptr, keys < 0, 0, nullptr,
                           nullptr, nullptr) &&
        (browsed == VN_DBMODE_LOAD || browsed == VN_DBMODE_LOAD_ELEMENT))
        loadChosen(dict, keys, mode == LOAD_LATEST, mode == LOAD_FILTERED);
}

// ---- Files for others

// The browser has listed them, and marked those that the user chose.
static int takeChosen(VN_ElemList *listed, char **name)
{
    int chosen = 0;
    // There is no early exit, so if several elements are selected, name ends up with the last one.
    for (int i = 0; i < listed->nbElems; ++i)
        if (listed->elems[i]->selected && listed->elems[i]->listNode) {
            chosen = 1;
            if (name)
                VN_strSet(name, listed->elems[i]->listNode->fullName);
        }
    // The names have to be copied before this, since the disposal doesn't keep the selected nodes.
    // It also runs if nothing was chosen.
    VN_elemlistDispose(listed, 0);
    return chosen;
}

// Browses VN_pDbLib if it is set, else *db, and remembers the database after a confirmed choice.
// Returns 0 on cancel, but also if the user confirmed with nothing selected.
int vn_dbAskForFile(VN_DbInfo **db, bool keepsDb, VN_AskedFile *asked, char **name, char **directory,
                    char **suffix)
{
    VN_DbInfo *const former = *db;
    if (VN_pDbLib)
        *db = VN_pDbLib;
    int confirmed = VN_dialogDatabases(*db, &VN_dbed, &asked->chapter, asked->mode, asked->level,
                                       asked->nbSuffixes, asked->suffixes, asked->several, asked->canBeViewed,
                                       &asked->level, directory, suffix);
    if (confirmed) {
        VN_pDbLib = *db;
        // Read only after the dialog, which gets the address of the level and can change it.
        const bool isElement = asked->level == VN_DBLEVEL_ELEMENTS;
        confirmed = takeChosen(isElement ? &VN_dbed.chapters[asked->chapter]
                                         : &vn_chapterOfKind(&VN_dbed, VN_CHAP_OUTSIDE_DB_FILES),
                               isElement ? name : nullptr);
        // Outside files take their name from the path in VN_dBWorkFname: "/a/b/c.rgb" gives
        // "c.rgb".
        if (confirmed && !isElement && name) {
            const char *slash = strrchr(VN_dBWorkFname, '/');
            VN_strSet(name, slash ? slash + 1 : VN_dBWorkFname);
        }
    }
    // Applies after a cancel too. A former database that is no longer listed isn't put back, and
    // *db then stays at the browsed one.
    if (!keepsDb && VN_dbDirGetDatabaseIndex(&VN_dbdir, former) >= 0)
        *db = former;
    return confirmed;
}

int VN_dbGetFiles(int chapter, int nbSuffixes, const char *const *suffixes, int multiple, int item11,
                  int level, int mode, char **name, char **directory, char **suffix)
{
    // Cleared before any return, so the caller can free it whatever the result. An earlier string
    // isn't freed here.
    if (name)
        *name = nullptr;
    VN_ElemDict *dict = vn_currentDict();
    if (!dict || !vn_dbProvideDatabase(dict, &VN_pDbiin))
        return 0;
    if (mode == -1)
        mode = vn_dbIsPictureChapter(chapter) ? VN_DBMODE_LOAD_PICTURE : VN_DBMODE_LOAD_ELEMENT;
    VN_AskedFile asked = {chapter, mode, level, nbSuffixes, suffixes, multiple, item11};
    return vn_dbAskForFile(&VN_pDbiin, false, &asked, name, directory, suffix);
}

int VN_dbGetElement(int chapter, char **name, const char *, int level)
{
    // VN_dbGetFiles clears the name it is given, so a separate string keeps the caller's *name
    // unchanged on a cancel.
    char *chosen = nullptr;
    const int confirmed =
        VN_dbGetFiles(chapter, 0, nullptr, 0, 0, level, -1, name ? &chosen : nullptr, nullptr, nullptr);
    if (confirmed && name)
        VN_strSet(name, chosen);
    free(chosen);
    return confirmed;
}
