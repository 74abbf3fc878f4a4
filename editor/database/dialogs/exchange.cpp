// The dialog with two lists side by side. Elements, scenes and files are copied or moved from the left place to the
// right one, and renamed on the way if the user wants it.

#include <string>
#include <utility>

#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/dbdir/manager_messages.h"
#include "core/database/dbdir/write_lock.h"
#include "core/database/elemdict.h"
#include "core/database/list_settings.h"
#include "core/database/listnode.h"
#include "core/dialog/dialog.h"
#include "core/dialog/items.h"
#include "core/system/event.h"
#include "core/system/temporary_value.h"
#include "core/system/textlist.h"
#include "dialogs/database_exchange.h"
#include "editor/database/dialogs.h"
#include "editor/database/dialogs/commands.h"
#include "editor/ui/dialog.h"
#include "platform/gl/no_input.h"

using std::string;

namespace
{
using enum dialogs::database_exchange::Item;

// The right list has its own dictionary, so that both lists can show files at the same time.
struct OwnDictionary {
    // The chapters must be loaded before the right pane is built, because its constructor already
    // reaches into the list of outside files.
    OwnDictionary()
    {
        VN_ChapIds ids;
        VN_elemdictInit(&dict);
        VN_elemdictLoadChapters(&dict, &ids, /*isScene=*/0);
    }
    ~OwnDictionary() { VN_elemdictDispose(&dict, /*keepSelectedNodes=*/0); }
    // A copy would hold the same pointers as the original, and both destructors would dispose of
    // them.
    OwnDictionary(const OwnDictionary &) = delete;

    VN_ElemDict dict;
};

// Ties two panes to one dialog. ask() takes the events and hands them to press() or openClicked().
// The left pane is the source that the buttons work on, the right one gives the target. Both panes
// write to the same MESSAGE item, so a later text replaces an earlier one, whichever side it came
// from.
class Exchange
{
  public:
    Exchange(__VN_Dialog *shown, VN_DbInfo *db, VN_ElemDict *dict)
        : dialog(shown), left(shown, {LEFT, MESSAGE}, VN_DBMODE_EXCHANGE, db, dict),
          right(shown, {RIGHT, MESSAGE}, VN_DBMODE_EXCHANGE, db, &own.dict)
    {
        // The settings belong to a dictionary, so the right list needs its own copy of the
        // caller's. press() repeats this after OPTIONS.
        own.dict.list = dict->list;
        own.dict.pictureLists = dict->pictureLists;
    }
    void ask();

  private:
    bool canTransfer() const;
    void showPlaces();
    void openClicked(VN_DbPane &pane, VN_DbPane &other, const VN_Event *event);
    int transferFiles(bool copies, VN_ElemList *users);
    void transfer(bool copies);
    void press(int item);

    __VN_Dialog *const dialog;
    // Must stay above the panes: members are built in this order, and the pane constructor already
    // writes to the dictionary it gets.
    OwnDictionary own;
    VN_DbPane left, right;
    bool renames = false, isOpen = true;
};
} // namespace

// Within the same place, files can only be transferred under another name.
bool Exchange::canTransfer() const
{
    // list() is null while a pane shows databases or chapters, where there is nothing to take and
    // no place to put it.
    if (!left.list() || !right.list())
        return false;
    // The level is tested as well, because a pane keeps its last chapter while it shows files.
    // Scenes of a database can't go to a plain directory, even under another name.
    const bool isScene = !left.showsFiles() && left.chapter == chapters::scenes;
    if (left.showsFiles() || right.showsFiles())
        return !isScene && (renames || left.directory() != right.directory());
    // Picture chapters may exchange files with each other; other elements stay in their kind of
    // chapter. The same chapter of the same database needs RENAME, while that chapter in another
    // database does not.
    const bool isSameKind = left.chapter == right.chapter ||
                            (vn_dbIsPictureChapter(left.chapter) && vn_dbIsPictureChapter(right.chapter));
    return isSameKind && (renames || left.db != right.db || left.chapter != right.chapter);
}

// Keeps only the end of a long path, which would overlap the title of the other list.
static string titleAboveList(const VN_DbPane &pane)
{
    // A title of 60 characters is cut to "..." and its last 47, which makes 50 again. The end is
    // the part that tells similar paths apart.
    constexpr size_t width = 50;
    const string title = pane.title();
    return title.size() > width ? "..." + title.substr(title.size() - width + 3) : title;
}

// Needed after a change of place or of RENAME, because titles, free space and usable buttons
// follow from the state of both panes.
void Exchange::showPlaces()
{
    VN_setItemTitle(dialog, LEFT_TITLE, titleAboveList(left).c_str());
    VN_setItemTitle(dialog, RIGHT_TITLE, titleAboveList(right).c_str());
    for (const auto &[pane, item] : {std::pair(&left, LEFT_SPACE), {&right, RIGHT_SPACE}}) {
        // Before a database is opened there is no path yet, so the space of "/" is shown.
        const string path = pane->showsFiles() ? pane->directory() : pane->db ? pane->db->path : "/";
        vn_dbMShowSpaceLeft(path.c_str(), dialog, item);
    }
    for (const int item : {MOVE, COPY})
        VN_setStateGhost(dialog, item, !canTransfer());
    for (const int item : {OPTIONS, FIND, DELETE})
        VN_setStateGhost(dialog, item, !left.list());
    VN_setStateGhost(dialog, CONTENTS, !left.list() || !vn_dbContentsAreReadable(left));
    const bool isUsed = left.level == VN_DBLEVEL_ELEMENTS && left.chapter != chapters::scenes &&
                        !vn_dbIsPictureChapter(left.chapter);
    VN_setStateGhost(dialog, UNUSED, !isUsed);
    VN_setStateGhost(dialog, USERS, !isUsed);
    VN_setStateGhost(dialog, SUFFIX, !left.showsFiles() || !right.showsFiles());
    VN_setStateItem(dialog, RENAME, renames);
}

// Opens the clicked row. If the other list shows a chapter, a directory only lists files that belong there.
void Exchange::openClicked(VN_DbPane &pane, VN_DbPane &other, const VN_Event *event)
{
    const int row = pane.clickedRow(event);
    if (row < 0)
        return;
    pane.tell("");
    // open() takes the value of a row, not its number. A double click on a file gives no move in
    // this dialog, so titles and buttons can stay as they are.
    if (pane.open(int(pane.rows->entries[row].value)) != VN_DbStep::moved)
        return;
    if (pane.showsFiles() != other.showsFiles()) {
        // Here "chapter" is the pane that is not showing files, and the other pane gets the
        // suffix. With a chapter on the left and a directory on the right, the directory is
        // limited to that chapter's suffix; while the left pane still lists databases, the
        // directory shows "all".
        const VN_DbPane &chapter = pane.showsFiles() ? other : pane;
        (pane.showsFiles() ? pane : other)
            .setSuffix(chapter.level == VN_DBLEVEL_ELEMENTS ? VN_edGetSuffixFromChapter(chapter.chapter)
                                                            : "all");
    }
    showPlaces();
}

int Exchange::transferFiles(bool copies, VN_ElemList *users)
{
    const bool areScenes = !left.showsFiles() && left.chapter == chapters::scenes;
    // The chapter field still holds the last chapter when a pane shows files, so it can't be
    // passed on as it is.
    const auto chapterOf = [](const VN_DbPane &pane) {
        return pane.showsFiles() ? chapters::outsideFiles : pane.chapter;
    };
    // Scenes have a function of their own. It gets no users list, so that list stays empty for
    // them.
    return areScenes
               ? VN_dbMSceneFilesMoveDel(left.db, right.db, left.dict, right.dict, left.list(), right.list(),
                                         left.rows, copies, /*del=*/0, /*pics=*/0, /*scn=*/0,
                                         /*remote=*/0, /*ask=*/1, /*force=*/0, renames, /*name=*/nullptr)
               : VN_dbMFilesMove(left.db, right.db, left.dict, right.dict, left.list(), right.list(),
                                 chapterOf(left), chapterOf(right), left.rows, copies, /*remote=*/0,
                                 /*ask=*/1, /*keep=*/0, renames, /*name=*/nullptr, users);
}

void Exchange::transfer(bool copies)
{
    // The target database is always written to, the source only by a move, which takes files away.
    // Plain directories have no database to lock.
    LockWhenWriting lock(right.showsFiles() ? nullptr : right.db,
                         copies || left.showsFiles() ? nullptr : left.db);
    ScenesInList users;
    const int message = transferFiles(copies, &users.list);
    // Ended here rather than with the scope, so that it is not held while the boxes below wait for
    // the user.
    lock.end();
    if (message == VN_DBM_MOVE_STILL_USED) {
        VN_dbMListElems(left.dict, &users.list, VN_DBM_ALL_STILL_USED, left.list()->name, "Move");
        vn_dbMRequest(message);
    }
    // A move changes both places, and with RENAME both lists can show the same one, so both are
    // read again.
    left.show(/*readsAgain=*/true, /*keepsTop=*/true);
    right.show(/*readsAgain=*/true, /*keepsTop=*/true);
    showPlaces();
    left.tell(message);
}

void Exchange::press(int item)
{
    left.tell("");
    switch (item) {
    case EXIT:
        isOpen = false;
        return;
    case LEFT:
        return left.click();
    case RIGHT:
        return right.click();
    case OPTIONS:
        vn_dbEditListOptions(left);
        // The options were changed in the left dictionary, whose list is already shown again.
        // Nothing changed on the disk, so the right list is only rebuilt.
        own.dict.list = left.dict->list;
        own.dict.pictureLists = left.dict->pictureLists;
        return right.show(/*readsAgain=*/false, /*keepsTop=*/true);
    case FIND:
        return vn_dbListSearch(left);
    case MOVE:
    case COPY:
        return transfer(item == COPY);
    case CONTENTS:
        return vn_dbShowContents(left);
    case UNUSED:
        return vn_dbSelectUnused(left);
    case USERS:
        return vn_dbShowUsers(left);
    case DELETE:
        // A selection that exists only on the right would otherwise lead to a delete request for
        // nothing.
        if (left.selectedCount() == 0 && right.selectedCount() > 0)
            return left.tell("Select in the left list: \"Delete\" works there.");
        vn_dbDeleteFiles(left);
        // Both lists may show the same place, so files deleted on the left could still stand on
        // the right.
        return right.show(/*readsAgain=*/true, /*keepsTop=*/true);
    case RENAME:
        renames = !renames;
        return showPlaces();
    case SUFFIX:
        if (const char *suffix = VN_popupGetItemName(dialog, SUFFIX))
            for (VN_DbPane *pane : {&left, &right})
                pane->setSuffix(suffix);
        return;
    }
}

void Exchange::ask()
{
    // Going to the databases fills both lists before the first drawing. With multiSelect, one
    // transfer can take several files.
    for (VN_DbPane *pane : {&left, &right}) {
        if (auto *view = vn_dataOf<VN_TextView>(dialog, pane->items.list))
            view->multiSelect = 1;
        pane->goTo(VN_DBLEVEL_DATABASES);
    }
    left.tell("");
    showPlaces();
    VN_dialogDraw(dialog);
    while (isOpen) {
        const VN_Event *event = VN_dialogHandleEvent(dialog);
        // A double click opens a row, while single clicks and buttons arrive as item events. Other
        // events are ignored.
        const bool isDouble = event->type == VN_EVENT_DIALOG_DOUBLE;
        if (isDouble && event->code == LEFT)
            openClicked(left, right, event);
        else if (isDouble && event->code == RIGHT)
            openClicked(right, left, event);
        else if (event->type == VN_EVENT_DIALOG_ITEM)
            press(event->code);
    }
}

void VN_dialogDbExchange(VN_DbInfo *db, VN_ElemDict *dict)
{
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return;
    // Must come before Exchange, whose constructor copies these settings for the right list. The
    // caller's layouts return at the end of the function.
    const TemporaryValue layout(dict->list.listLayout, VN_LIST_NARROW),
        pictureLayout(dict->pictureLists.listLayout, VN_LIST_NARROW);
    {
        Exchange exchange(dialog, db, dict);
        try {
            exchange.ask();
        } catch (const gl::NoInput &) { // the display was closed
        }
        VN_dialogClose(dialog);
    }
    // The left pane filled the caller's dictionary, so its lists are emptied here; the right
    // dictionary goes with Exchange.
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
        VN_elemlistDispose(&dict->chapters[chapter], /*keepSelectedNodes=*/0);
}
