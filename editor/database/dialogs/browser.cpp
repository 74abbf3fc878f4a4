// The database browser, in which the user chooses what to load, or where a file is saved.

#include <stdlib.h>
#include <string.h>

#include <algorithm>
#include <filesystem>
#include <string>

#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/dbdir/manager_messages.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/scenefile/load_steps.h"
#include "core/dialog/dialog.h"
#include "core/dialog/field.h"
#include "core/dialog/items.h"
#include "core/system/event.h"
#include "core/system/process.h"
#include "core/system/text.h"
#include "core/system/textlist.h"
#include "dialogs/database_browser.h"
#include "dialogs/database_manager.h"
#include "dialogs/element_information.h"
#include "editor/database/dialogs.h"
#include "editor/database/dialogs/commands.h"
#include "editor/database/dialogs/pane.h"
#include "editor/database/scenefile.h"
#include "editor/ui/dialog.h"
#include "platform/gl/devices.h"
#include "platform/gl/no_input.h"

using std::string;

using enum dialogs::database_browser::Item; // the two other dialogs begin with the same items

namespace
{
// One object serves one run of the dialog. The pane holds the place, its rows and its list;
// press() and openRow() turn events into calls on it, and handleStep() acts on the VN_DbStep that
// comes back. The result isn't copied out: after ask() the caller reads the database, the chapter
// and the selected files from the pane.
class Browser
{
  public:
    Browser(__VN_Dialog *shownIn, VN_DbMode purpose, VN_DbInfo *db, VN_ElemDict *dict)
        : dialog(shownIn), mode(purpose), pane(dialog, {ROWS, MESSAGE}, mode, db, dict)
    {
    }

    bool ask(int level, int chapter, bool several);
    void returnFile(char **directory, char **suffix);

    // These three have to stay in this order: the constructor passes dialog and mode on to pane,
    // and members are initialised in the order of their declaration.
    __VN_Dialog *const dialog;
    const VN_DbMode mode;
    VN_DbPane pane;

  private:
    bool loads() const;
    // In these two modes OK only closes the dialog, and choosing a row never ends it.
    bool hasCommands() const { return mode == VN_DBMODE_MANAGER || mode == VN_DBMODE_INFORMATION; }
    void showPlace();
    void showSuffixes();
    void showSelection();
    void press(const VN_Event *event);
    void openRow(const VN_Event *event);
    void accept();
    void handleStep(VN_DbStep step);
    void acceptFiles();
    string typedName() const;
    void runCommand(int item);
    bool isLoadable(const __VN_Elem *file) const;

    bool allowsSeveral = false;
    string shownName; // name of the selected row; if the user has typed another one, that one counts
    // Cancel and Exit clear only isOpen, so that ask() returns false; accepting changes both.
    bool isOpen = true, isAccepted = false;
};
} // namespace

// Only in these modes does acceptFiles() check the suffixes of the selected files.
bool Browser::loads() const
{
    return mode == VN_DBMODE_LOAD || mode == VN_DBMODE_LOAD_ELEMENT || mode == VN_DBMODE_LOAD_PICTURE ||
           mode == VN_DBMODE_LOAD_FILE;
}

// ---- Display

static void setTitles(__VN_Dialog *dialog, VN_DbMode mode)
{
    static constexpr struct {
        VN_DbMode mode;
        const char *title, *accept;
    } titles[] = {{VN_DBMODE_PLACE, "Database", "Ok"},
                  {VN_DBMODE_LOAD, "Load", "Load"},
                  {VN_DBMODE_SAVE, "Save File", "Save"},
                  {VN_DBMODE_LOAD_ELEMENT, "Load", "Load"},
                  {VN_DBMODE_INFORMATION, "Info Elements", "Exit"},
                  {VN_DBMODE_MANAGER, "Database Manager", "Exit"},
                  {VN_DBMODE_INSERT, "Insert Element", "Ok"},
                  {VN_DBMODE_SAVE_PICTURE, "Save Picture", "Save"},
                  {VN_DBMODE_LOAD_PICTURE, "Load Picture", "Load"},
                  {VN_DBMODE_LOAD_FILE, "Load", "Load"},
                  {VN_DBMODE_SAVE_FILE, "Save File", "Save"},
                  {VN_DBMODE_SELECT_FILE, "Select File", "Ok"}};
    // A mode without a row in the table keeps the titles that the dialog already has.
    for (const auto &row : titles)
        if (row.mode == mode) {
            VN_setDialogTitle(dialog, row.title);
            VN_setItemTitle(dialog, OK, row.accept);
        }
}

void Browser::showSuffixes()
{
    const std::vector<string> offered = pane.offeredSuffixes();
    // The labels point into the strings of "offered", which therefore has to stay unchanged until
    // the popup calls below are done.
    std::vector<const char *> labels;
    for (const string &suffix : offered)
        labels.push_back(suffix.c_str());
    VN_popupReplaceItemList(dialog, SUFFIX, /*menuId=*/1, int(labels.size()), labels.data());
    if (pane.list() && pane.list()->suffix)
        VN_popupSelectByText(dialog, SUFFIX, /*menuId=*/1, pane.list()->suffix);
}

void Browser::showPlace()
{
    const bool hasFiles = pane.list();
    VN_setItemTitle(dialog, PLACE, pane.title().c_str());
    // Without a list there is nothing to load or save, so OK is grey. It stays usable where a
    // database itself is the answer, and where OK means Exit.
    VN_setStateGhost(dialog, OK, !hasFiles && mode != VN_DBMODE_PLACE && !hasCommands());
    for (const int item : {OPTIONS, FIND, NAME, SUFFIX})
        VN_setStateGhost(dialog, item, !hasFiles);
    if (hasFiles && dialog->active < 0)
        vn_dialogActivate(dialog, NAME); // it was greyed when the dialog opened
    // Outside the command modes, several rows need the caller's consent, and even then scenes of a
    // database are chosen one at a time.
    if (auto *view = vn_dataOf<VN_TextView>(dialog, ROWS))
        view->multiSelect =
            hasCommands() || (allowsSeveral && (pane.showsFiles() || pane.chapter != chapters::scenes));
    if (hasCommands())
        vn_dbShowCommands(pane);
    showSuffixes();
    // When saving, the name survives a move to another place, so the user can type it first and
    // then look for the folder.
    if (!pane.saves())
        VN_setTexed(dialog, NAME, "");
    // A name kept from before now differs from shownName and so counts as typed: with "lamp" left
    // in the field, accept() passes "lamp" to pane.type().
    shownName = "";
}

void Browser::showSelection()
{
    const int row = pane.list() ? pane.firstSelected() : VN_DbPane::none;
    // Negative rows aren't elements, so they must not index elems. The name field then keeps its
    // text.
    if (row < 0)
        return;
    const char *name = pane.list()->elems[row]->listNode->fullName;
    shownName = name ? name : "";
    VN_setTexed(dialog, NAME, shownName.c_str());
}

// ---- Choice

// Scenes can't be loaded as single files, since they need the database with their elements.
bool Browser::isLoadable(const __VN_Elem *file) const
{
    // Suffixes matter only for files in directories; elements in a database's chapter already have
    // their kind.
    if (!pane.showsFiles() || mode == VN_DBMODE_LOAD_PICTURE)
        return true;
    const string path = pane.pathOf(file), base = VN_DbPane::withoutSuffix(path);
    if (base == path) {
        pane.tell(VN_DBM_SUFFIX_MISSING);
        return false;
    }
    // The 1 skips the dot: for "a/b.xy" the base "a/b" has 3 characters, so the suffix starts at 4
    // and is "xy".
    const string suffix = path.substr(base.size() + 1);
    const std::vector<string> &suffixes = pane.suffixes;
    const int chapter = VN_edGetChapterFromSuffix(pane.dict, suffix.c_str());
    // A suffix that the caller asked for is accepted whatever its chapter. Any other has to belong
    // to a known chapter, and scenes are excluded there.
    if (std::find(suffixes.begin(), suffixes.end(), suffix) != suffixes.end() ||
        (chapter >= 0 && chapter != chapters::scenes))
        return true;
    pane.tell(VN_DBM_SUFFIX_UNKNOWN);
    return false;
}

void Browser::acceptFiles()
{
    const VN_ElemList *files = pane.list();
    // All selected files are checked before anything changes. The first unsuitable one leaves the
    // dialog open, with the message from isLoadable() on show.
    for (int i = 0; loads() && i < files->nbElems; ++i)
        if (files->elems[i]->selected && !isLoadable(files->elems[i]))
            return;
    isOpen = false;
    isAccepted = true;
}

void Browser::handleStep(VN_DbStep step)
{
    if (step == VN_DbStep::moved)
        showPlace();
    if (step == VN_DbStep::chosen && hasCommands())
        pane.show(/*readsAgain=*/false, /*keepsTop=*/true);
    // After a move this has to follow showPlace(), which resets the name; a row that is selected
    // at the new place then fills it in again.
    if (step != VN_DbStep::chosen || hasCommands())
        return showSelection();
    // An inserted element is returned through two globals instead of a file name. If elements 0
    // and 1 aren't selected but 2 is, vn_selected_elemid becomes 2.
    if (mode == VN_DBMODE_INSERT) {
        const __VN_Elem *const *elems = pane.list()->elems;
        vn_selected_chapid = pane.chapter;
        vn_selected_elemid = 0;
        while (!elems[vn_selected_elemid]->selected)
            ++vn_selected_elemid;
    }
    acceptFiles();
}

void Browser::openRow(const VN_Event *event)
{
    const int clicked = pane.clickedRow(event);
    if (clicked < 0)
        return;
    // The position in the view isn't the element's number, since the view also has rows such as
    // the parent. The entry's value is the number, or negative for such a row.
    const int row = int(pane.rows->entries[clicked].value);
    pane.tell("");
    if (mode == VN_DBMODE_PLACE && pane.level == VN_DBLEVEL_DATABASES && row >= 0)
        return accept();
    // Directories and special rows are opened in every mode. Only a double click on an element
    // differs: with commands it shows information, folds or opens the element's dialog instead of
    // choosing it.
    if (!hasCommands() || !pane.list() || row < 0 || vn_dbIsDirectory(pane.list(), row))
        handleStep(pane.open(row));
    else if (mode == VN_DBMODE_MANAGER)
        vn_dbShowFileInformation(pane);
    else if (event->value == gl::MIDDLEMOUSE)
        vn_dbToggleFolding(pane, row);
    else
        vn_dbShowElement(pane, row);
}

string Browser::typedName() const
{
    // VN_getTexed() hands over an allocated text, which is freed here once it has been copied. If
    // it sets none, the name is empty.
    char *text = nullptr;
    VN_getTexed(dialog, NAME, &text);
    const string typed = text ? text : "";
    free(text);
    return typed;
}

// The order of the tests decides what counts: first a place without files, then a typed name, then
// a single row, and last several rows.
void Browser::accept()
{
    const int row = pane.firstSelected();
    if (!pane.list()) { // choosing a database to save in
        if (row >= 0 && pane.level == VN_DBLEVEL_DATABASES)
            VN_dbSetDatabase(&VN_dbdir, &pane.db, row);
        else if (row < VN_DBROW_PARENT && row != VN_DbPane::none)
            return handleStep(pane.open(row));
        // With no row selected, or with the parent row, the database that the pane already has is
        // accepted.
        isOpen = false;
        isAccepted = true;
        return;
    }

    const string typed = typedName();
    // If row "lamp" is selected and the field still says "lamp", the row counts; if the user has
    // changed it to "lamp2", that name does. Without a selected row even an empty name goes to
    // pane.type().
    if (row == VN_DbPane::none || (!typed.empty() && typed != shownName))
        return handleStep(pane.type(typed));
    if (row < 0)
        return pane.tell(pane.saves() ? VN_DBM_CANNOT_SAVE_SELECTION : VN_DBM_CANNOT_LOAD_SELECTION);
    // A single row may be a directory, so it goes through pane.open(), which can move there
    // instead of choosing it.
    if (pane.selectedCount() == 1)
        return handleStep(pane.open(row));
    // The selection has to pass from the rows to the elements first, since acceptFiles() and
    // returnFile() look only at the elements.
    pane.selectElementsOfRows();
    acceptFiles();
}

// Runs the command for the name that the user has typed, or else for the selected rows. If there is only a similar
// name, the user sees that first.
void Browser::runCommand(int item)
{
    pane.tell("");
    if (const string typed = typedName(); !typed.empty() && typed != shownName) {
        const VN_DbStep step = pane.type(typed);
        handleStep(step);
        // Only an exact choice lets the command go on. Otherwise it would act on rows that the
        // user hasn't confirmed.
        if (step != VN_DbStep::chosen)
            return;
    }
    vn_dbRunCommand(pane, item);
    showSelection(); // it may have a new name
    // A command can switch the pane to another database, as removing one does, so the title is
    // fetched again.
    VN_setItemTitle(dialog, PLACE, pane.title().c_str());
}

// ---- The dialog

void Browser::press(const VN_Event *event)
{
    switch (event->code) {
    case OK:
        pane.tell("");
        if (!hasCommands())
            return accept();
        [[fallthrough]];
    case CANCEL:
        isOpen = false;
        return;
    case ROWS:
        pane.tell("");
        pane.click();
        return showSelection();
    case OPTIONS:
        return vn_dbEditListOptions(pane);
    case FIND:
        vn_dbListSearch(pane);
        return showSelection();
    case NAME:
        // Only the keyboard confirms a name; a mouse click into the field just places the user
        // there.
        if (event->device == gl::KEYBD)
            accept();
        return;
    case SUFFIX:
        if (const char *suffix = VN_popupGetItemName(dialog, SUFFIX))
            pane.setSuffix(suffix);
        return;
    default:
        if (event->code >= FIRST_COMMAND && hasCommands())
            runCommand(event->code);
    }
}

bool Browser::ask(int level, int chapter, bool several)
{
    allowsSeveral = several;
    // A negative chapter means that the caller wants none in particular, so the pane keeps its
    // own.
    if (chapter >= 0)
        pane.chapter = chapter;
    setTitles(dialog, mode);
    if (!hasCommands())
        VN_scrollSetVisible(dialog, FIRST_COMMAND, /*visible=*/0); // the "View" button, which no caller needs
    VN_setTexed(dialog, NAME, "");
    pane.tell("");
    // The pane has to be at its level before showPlace(), which derives titles, greyed items and
    // commands from it.
    pane.goTo(level);
    showPlace();
    VN_dialogDraw(dialog);
    while (isOpen) {
        const VN_Event *event = VN_dialogHandleEvent(dialog);
        // A double click means something special only on the rows. On any other item it counts as
        // a single one, so quick clicks on a button aren't lost.
        if (event->type == VN_EVENT_DIALOG_DOUBLE && event->code == ROWS)
            openRow(event);
        else if (event->type == VN_EVENT_DIALOG_ITEM || event->type == VN_EVENT_DIALOG_DOUBLE)
            press(event);
    }
    return isAccepted;
}

// Returns the path, directory and suffix of the first chosen file.
void Browser::returnFile(char **directory, char **suffix)
{
    const VN_ElemList *files = pane.list();
    // There is no list if only a database was chosen; the buffers and the caller's strings then
    // stay as they were.
    for (int i = 0; files && i < files->nbElems; ++i) {
        if (!files->elems[i]->selected)
            continue;
        const string path = pane.pathOf(files->elems[i]), base = VN_DbPane::withoutSuffix(path);
        snprintf(VN_dBWorkFnameExt, sizeof VN_dBWorkFnameExt, "%s", path.c_str());
        snprintf(VN_dBWorkFname, sizeof VN_dBWorkFname, "%s", base.c_str());
        if (directory)
            VN_strSet(directory, std::filesystem::path(path).parent_path().c_str());
        // A file without a suffix sets the caller's suffix to null, not to an empty text.
        if (suffix)
            VN_strSet(suffix, base == path ? nullptr : path.c_str() + base.size() + 1);
        return;
    }
}

static void rememberPlace(const Browser &browser, bool isAccepted)
{
    const VN_DbPane &pane = browser.pane;
    VN_ElemDict &dict = *pane.dict;
    // After a cancel, as in the manager, the databases to load from and to save in stay the same.
    switch (isAccepted ? browser.mode : VN_DBMODE_MANAGER) {
    case VN_DBMODE_LOAD:
    case VN_DBMODE_LOAD_ELEMENT:
    case VN_DBMODE_LOAD_PICTURE:
        VN_pDbiin = pane.db;
        break;
    case VN_DBMODE_PLACE:
    case VN_DBMODE_SAVE:
    case VN_DBMODE_SAVE_PICTURE:
        VN_pDbiout = pane.db;
        break;
    default:
        break;
    }
    // This is remembered even after a cancel. The value -1 stands for a dialog that was left
    // outside a list of elements.
    if (dict.isSceneDictionary)
        dict.list.listLastChapter = pane.level == VN_DBLEVEL_ELEMENTS ? pane.chapter : -1;
    if (isAccepted && pane.showsFiles())
        VN_strSet(&VN_cwd, pane.list()->outsideDir);
}

int VN_dialogDatabases(VN_DbInfo *db, VN_ElemDict *dict, int *chapter, int purpose, int level, int nbSuffixes,
                       const char *const *suffixes, int multiple, int, int *lastLevel, char **directory,
                       char **suffix)
{
    const auto mode = VN_DbMode(purpose);
    __VN_Dialog *dialog =
        VN_dialogOpen(mode == VN_DBMODE_INFORMATION ? int(dialogs::element_information::DIALOG)
                      : mode == VN_DBMODE_MANAGER   ? int(dialogs::database_manager::DIALOG)
                                                    : DIALOG);
    if (!dialog)
        return 0;

    const int wanted = chapter ? *chapter : chapters::scenes;
    // A scene's dictionary keeps its selection, since it belongs to the elements that the user
    // works on.
    if (!dict->isSceneDictionary)
        VN_elemdictSetSelection(dict, /*selected=*/0); // clears the former selection
    int accepted = 0;
    {
        Browser browser(dialog, mode, db, dict);
        browser.pane.suffixes.assign(suffixes, suffixes + nbSuffixes);
        if (mode == VN_DBMODE_LOAD || mode == VN_DBMODE_SAVE || mode == VN_DBMODE_LOAD_ELEMENT)
            browser.pane.onlyChapter = wanted;
        // Without the parent row the user can't leave the level. This applies when only a database
        // is wanted, and when elements of one given chapter are to be inserted.
        browser.pane.hasParent = mode != VN_DBMODE_PLACE && (mode != VN_DBMODE_INSERT || wanted < 0);
        // If input ends, "accepted" stays 0 and the steps below still close the dialog and clean
        // up as after a cancel.
        try {
            // The chapter that the user most likely wants, if any will do
            accepted = browser.ask(level, mode == VN_DBMODE_INSERT && wanted < 0 ? chapters::models : wanted,
                                   multiple);
        } catch (const gl::NoInput &) { // the display was closed
        }

        VN_dialogClose(dialog);
        // This has to come before the list is disposed of, since it reads the list's directory.
        rememberPlace(browser, accepted);
        // After an accept the list of files stays filled, with the chosen ones selected. Otherwise
        // a list read from disk is emptied; a list of the scene's own elements isn't touched.
        if (accepted && mode != VN_DBMODE_INSERT) // elements of the scene have no file to return
            browser.returnFile(directory, suffix);
        else if (browser.pane.showsDisk() && browser.pane.list())
            VN_elemlistDispose(browser.pane.list(), /*keepSelectedNodes=*/0);
        // Chapter and level are returned after a cancel too, so only the return value tells
        // whether something was chosen.
        if (chapter)
            *chapter = browser.pane.chapter;
        if (lastLevel)
            *lastLevel = browser.pane.level;
    }
    return accepted;
}
