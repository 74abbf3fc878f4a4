// Shares elements among scenes. Shared elements are in a folder of their own, "SHARE", and keep their version.

#include <string.h>
#include <unistd.h>

#include <algorithm>
#include <string>
#include <vector>

#include "core/database/dbdir.h"
#include "core/database/dbdir/manager.h"
#include "core/database/dbdir/write_lock.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/listnode.h"
#include "core/dialog/dialog.h"
#include "core/system/text.h"
#include "core/system/textlist.h"
#include "dialogs/share_elements.h"
#include "editor/database/dialogs/commands.h"
#include "editor/ui/dialog.h"

using std::string;

using enum dialogs::share_elements::Item;

// Moves the file and its icon, but never over another file.
static bool moveFile(const string &from, const string &to)
{
    if (access(to.c_str(), F_OK) == 0 ||
        !VN_dbFileMove(from.c_str(), to.c_str(), /*copy=*/0, /*remote=*/0, /*checkWrite=*/1))
        return false;
    // The icon follows only after the file has moved. Its result isn't checked, so the move counts
    // as done even if the icon stays behind.
    VN_dbFileMoveIcon(from.c_str(), to.c_str(), /*copy=*/0, /*remote=*/0);
    return true;
}

// Moves the file first and changes the element only if that worked, so after a failed move the
// element still describes the old place. For a file "cube", sharing leads from the chapter's
// folder to "SHARE/cube", and unsharing leads back.
static bool apply(const VN_DbPane &pane, VN_DbInfo *db, __VN_Elem *elem, int choice)
{
    VN_DbListNode *node = elem->listNode;
    // The path must be taken while the node still names the old folder. Only the part after the
    // last "/" is kept for the new path.
    const string chapter = string(db->path) + "/" + pane.list()->name + "/",
                 from = vn_dbPathOf(db, pane.list(), elem), file = from.substr(from.rfind('/') + 1);
    const int isShared = choice == SHARE;
    const char *folder = isShared ? "SHARE/" : "";
    const bool hasFile = access(from.c_str(), F_OK) == 0; // elements of a scene may not have been saved yet
    // UNSHARE_COPY leaves the shared file where it is, for other scenes. An element in memory
    // without a file has nothing to move, but in a list of files a missing file goes to moveFile()
    // all the same.
    if (choice != UNSHARE_COPY && (hasFile || pane.showsDisk()) && !moveFile(from, chapter + folder + file))
        return false;
    VN_strSet(&node->subdir, folder);
    elem->shared = isShared;
    // The rest concerns the scene's dictionary, which a list of files doesn't change.
    if (pane.showsDisk())
        return true;

    // A copy, because the calls below work on the element whose node holds the original string.
    const string prefix = node->prefix ? node->prefix : "";
    VN_elemdictPropagatePrfxAndShare(pane.dict, pane.chapter, elem->index,
                                     prefix.empty() ? nullptr : prefix.c_str(), isShared);
    // The shared file keeps its name, so the element gets another one: "cube" becomes "cube_copy".
    // If the renaming fails, the result is false although the element is already unshared.
    return choice != UNSHARE_COPY || VN_elemdictChangeName(pane.dict, pane.chapter, elem, prefix.c_str(),
                                                           (string(node->name) + "_copy").c_str());
}

// On failure the reason is shown in the dialog that is still open, so the user can make another
// choice or cancel.
static bool provideFolder(const VN_DbPane &pane, VN_DbInfo *db, __VN_Dialog *dialog)
{
    const int state = VN_dbCheckCreateShareSubdir(db, pane.list());
    if (state < 0) // -2: the folder exists, but isn't writable
        VN_setItemTitle(dialog, MESSAGE,
                        state == -2 ? "No permission to write in the SHARE."
                                    : "No SHARE in the chapter: Could not be created.");
    return state >= 0;
}

// Returns the user's choice; 0: cancelled.
static int ask(const VN_DbPane &pane, VN_DbInfo *db, const std::vector<__VN_Elem *> &elems)
{
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return 0;
    const auto isShared = [](const __VN_Elem *elem) { return elem->shared != 0; };
    const bool isAny = std::any_of(elems.begin(), elems.end(), isShared),
               isAll = std::all_of(elems.begin(), elems.end(), isShared);
    // Needs at least one element. The first one decides the initial choice, which is therefore
    // never ghosted: if it is shared, UNSHARE is available, otherwise SHARE is.
    int choice = isShared(elems[0]) ? UNSHARE : SHARE;
    // With a mixed selection, such as one shared element out of three, both directions are
    // available; vn_dbShare() then skips the elements that are already in the chosen state.
    VN_setStateGhost(dialog, SHARE, isAll);
    VN_setStateGhost(dialog, UNSHARE, !isAny);
    VN_setStateGhost(dialog, UNSHARE_COPY, !isAny || pane.showsDisk());
    VN_setItemTitle(dialog, MESSAGE, "");
    const auto showChoice = [&] {
        for (const int item : {SHARE, UNSHARE, UNSHARE_COPY})
            VN_setStateItem(dialog, item, choice == item);
    };
    showChoice();
    VN_dialogDraw(dialog);
    int item;
    while ((item = VN_dialogGetEvent(dialog)) != CANCEL) {
        // The range check relies on the three items having consecutive numbers, from SHARE to
        // UNSHARE_COPY.
        if (item >= SHARE && item <= UNSHARE_COPY) {
            choice = item;
            showChoice();
        }
        // The folder is only provided when SHARE is applied, so trying out the choices or
        // cancelling creates nothing.
        if (item == APPLY && (choice != SHARE || provideFolder(pane, db, dialog)))
            break;
    }
    VN_dialogClose(dialog);
    return item == APPLY ? choice : 0;
}

void vn_dbShare(VN_DbPane &pane)
{
    // Files belong to the database that the pane shows, elements in memory to that of their scene,
    // which may be null.
    VN_DbInfo *db = pane.showsDisk() ? pane.db : pane.dict->db;
    std::vector<__VN_Elem *> elems;
    for (int i = 0; i < pane.rows->count; ++i) {
        const __VN_Textnode &row = pane.rows->entries[i];
        // The value is tested before it serves as an index, because rows that lead elsewhere have
        // negative values. Only live roots are taken.
        __VN_Elem *elem = row.selected && row.value >= 0 ? pane.list()->elems[row.value] : nullptr;
        if (elem && elem->hierLevel == 0 && elem->deleteState == VN_ELEM_LIVE && elem->listNode)
            elems.push_back(elem);
    }
    if (elems.empty())
        return pane.tell(pane.showsDisk() ? "Nothing selected." : "No root element selected.");
    if (!db)
        return pane.tell("Save the scene first: it has no database yet.");
    const int choice = ask(pane, db, elems);
    if (!choice)
        return;

    // The lock is taken after the dialog, so the database isn't held while the user decides.
    LockWhenWriting lock(db);
    if (!vn_planUnderLock(db, [] { return true; })) // tells the user of files that are gone
        return;
    string failed;
    // Elements already in the wanted state are skipped. A failure doesn't stop the others, and the
    // message names the last element that failed.
    for (__VN_Elem *elem : elems)
        if ((elem->shared != 0) != (choice == SHARE) && !apply(pane, db, elem, choice))
            failed = elem->listNode->fullName;
    // The lock ends before the list is read again and the user is told, as neither needs to keep
    // others from writing.
    lock.end();
    pane.selectElementsOfRows();
    pane.show(/*readsAgain=*/true, /*keepsTop=*/true);
    pane.tell(failed.empty() ? "Done." : failed + " : NOT done. Check permissions, and names in both places");
}
