// Commands on the list of databases: make new ones, link and unlink existing ones, and delete databases.

#include <stdlib.h>
#include <string.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/dbdir/manager_messages.h"
#include "core/database/dbdir/write_lock.h"
#include "core/database/elemdict.h"
#include "core/database/known_files.h"
#include "core/database/listnode.h"
#include "core/database/scene_files.h"
#include "core/dialog/dialog.h"
#include "core/render/ray/space_tree.h"
#include "core/system/latin.h"
#include "core/system/process.h"
#include "core/system/question.h"
#include "core/system/textlist.h"
#include "dialogs/database_set_up.h"
#include "dialogs/number.h"
#include "editor/database/dialogs.h"
#include "editor/database/dialogs/commands.h"
#include "editor/ui/dialog.h"
#include "editor/ui/file_browser.h"
#include "editor/ui/file_view.h"

namespace fs = std::filesystem;
using std::string;

// ---- New and linked databases

namespace
{
using enum dialogs::database_set_up::Item;

// One dialog serves both making and linking; isNew selects which. ask() runs the event loop,
// browse() and clicks on the list only fill in the name and path fields, and add() reads these
// fields and changes the list of databases. The user can add several before leaving, and "added"
// keeps the last.
class DatabaseSetup
{
  public:
    DatabaseSetup(__VN_Dialog *shown, VN_ElemDict *chapters, VN_DbDir *listed, bool createsNew)
        : dialog(shown), dict(chapters), databases(listed), isNew(createsNew)
    {
    }
    ~DatabaseSetup()
    {
        VN_setTexview(dialog, LIST, /*count=*/0, nullptr);
        VN_textListDispose(&rows);
    }
    DatabaseSetup(const DatabaseSetup &) = delete;

    VN_DbInfo *ask(const VN_DbInfo *current); // returns the last database that was added, or null

  private:
    void show(const fs::path &path);
    void showList();
    string text(int item) const;
    void browse();
    void add();
    VN_DbInfo *make(const string &name, const string &folder);
    VN_DbInfo *link(const string &name, const string &path);

    __VN_Dialog *const dialog;
    VN_ElemDict *const dict;
    VN_DbDir *const databases;
    const bool isNew;
    VN_Textlist *rows = nullptr;
    VN_DbInfo *added = nullptr;
};
} // namespace

// A database is shown as name and parent folder: "/a/b/c" gives "c" and "/a/b". The fields hold
// Latin text, while paths are UTF-8.
void DatabaseSetup::show(const fs::path &path)
{
    VN_setTexed(dialog, NAME, VN_latinFromUtf8(path.filename()).c_str());
    VN_setTexed(dialog, PATH, VN_latinFromUtf8(path.parent_path()).c_str());
}

void DatabaseSetup::showList()
{
    vn_dbListDatabases(&rows, /*withOwner=*/false, VN_DBMODE_MANAGER, /*withParent=*/false);
    // The top row is kept, so the list doesn't jump when a database is added.
    VN_setTexView(dialog, LIST, rows->count, rows->entries, VN_textviewGetTopItem(dialog, LIST));
}

// The field's text is an allocated copy, which the owner frees after the string has been made from
// it. No text gives an empty string.
string DatabaseSetup::text(int item) const
{
    char *typed = nullptr;
    VN_getTexed(dialog, item, &typed);
    const std::unique_ptr<char, void (*)(void *)> owner(typed, free);
    return typed ? typed : "";
}

void DatabaseSetup::browse()
{
    char *chosen = VN_dialogGetIconFileName(nullptr, "", "Database");
    const std::unique_ptr<char, void (*)(void *)> owner(chosen, free);
    // The folder in which the file browser ended is taken over even if the user chose nothing
    // there. For a new database it is only the parent folder; for a link it is the database
    // itself.
    if (isNew)
        VN_setTexed(dialog, PATH, VN_cwd);
    else if (VN_cwd)
        show(VN_cwd);
    if (!chosen)
        return;
    string path = chosen;
    // A trailing slash would make filename() empty: "/a/b/" has to become "/a/b" to give the name
    // "b". A lone "/" is kept.
    while (path.size() > 1 && path.ends_with('/'))
        path.pop_back();
    // The check gets the string's own buffer. Passing c_str() on reads the text up to its
    // terminator, whereas the string's length wouldn't follow a change made there.
    if (isNew || VN_dbCheckDatabaseExistence(path.data(), dict))
        show(path.c_str());
}

static void tellUnlisted(const string &path)
{
    VN_dialogRequest("This session knows the database, but the list in",
                     "DatabaseDir.rsrc takes no path with a blank:", path.c_str(), "Ok");
}

// The name that a new database gets: blanks become "_".
static string validName(const string &name)
{
    char *valid = VN_dbnameCheckValidity(strdup(name.c_str()), /*isPrefix=*/0);
    const std::unique_ptr<char, void (*)(void *)> owner(valid, free);
    // No result becomes an empty name, which add() refuses.
    return valid ? valid : "";
}

VN_DbInfo *DatabaseSetup::make(const string &name, const string &folder)
{
    const string valid = validName(name), path = fs::path(folder) / valid;
    VN_DbInfo *made = nullptr;
    // Whether the list can hold this entry is decided before the database is made, so that one
    // with an unsuitable path is still created but not written to the list.
    const bool isForList = vn_dbCanBeListed(valid.c_str(), path.c_str());
    const int message =
        VN_dbCreateDatabase(dict, databases, &made, &VN_cid, valid.c_str(), path.c_str(), VN_cwd, isForList);
    // The message about a created database names the list's file, and for other results the
    // database's path. The shared buffer is copied here so that later calls can't change the text.
    const string list = VN_dBWorkFnameExt;
    if (made && !isForList)
        tellUnlisted(path);
    else
        vn_dbMRequest(message, /*number1=*/0, /*number2=*/0,
                      (message == VN_DBM_DATABASE_CREATED ? list : path).c_str());
    // If the list can't be written, the database still exists, and this session uses it.
    return message == VN_DBM_LIST_NOT_WRITTEN ? databases->dbs[databases->count - 1] : made;
}

// Adds the database to the user's file, from which later sessions know it.
static bool addToUsersList(VN_DbInfo *db)
{
    // A directory with just this entry is appended to the file, so the entries that are already
    // there aren't written again.
    VN_DbDir alone = {/*count=*/1, &db, /*modified=*/0};
    if (!vn_dbCanBeListed(db->name, db->path)) {
        tellUnlisted(db->path);
        return false;
    }
    const bool isAdded =
        VN_dbDatabaseDirWrite(&alone, VN_cwd, /*file=*/nullptr, /*append=*/1) == VN_DBM_LIST_SAVED;
    if (!isAdded)
        vn_dbMRequest(VN_DBM_LIST_NOT_WRITTEN, /*number1=*/0, /*number2=*/0, "");
    return isAdded;
}

VN_DbInfo *DatabaseSetup::link(const string &name, const string &path)
{
    for (int i = 0; i < databases->count; ++i) {
        VN_DbInfo *db = databases->dbs[i];
        // Paths are compared as plain text, so the caller has to pass the path in the form in
        // which the databases store it.
        if (path != db->path)
            continue;
        // The session already knows this database but doesn't show it. Making it visible again is
        // enough, and no file is written.
        if (!db->listed) {
            db->listed = 1;
            return db;
        }
        // There is nothing to add for an installed database or one in the user's file. Null tells
        // add() to leave everything as it is.
        if (db->system || vn_dbIsInUsersList(VN_cwd, db->path)) {
            vn_dbMRequest(VN_DBM_DATABASE_LISTED_ALREADY, /*number1=*/0, /*number2=*/0, "");
            return nullptr;
        }
        // Only this session knows the database, since it was opened by the command line.
        if (addToUsersList(db))
            VN_dialogRequest("An entry has been added to the file", VN_dBWorkFnameExt, "", "Ok");
        // The database counts as linked even if the file couldn't be written, since this session
        // can use it.
        return db;
    }

    string root = path;
    // The check may succeed and yet change the path. The path has to come back unchanged, or the
    // database isn't exactly where the user said.
    if (!VN_dbCheckDatabaseExistence(root.data(), dict) || path != root.c_str()) {
        vn_dbMRequest(VN_DBM_NO_DATABASE_THERE, /*number1=*/0, /*number2=*/0, path.c_str());
        return nullptr;
    }
    // The new entry gets copies of its own, since both strings belong to the caller and end with
    // it.
    VN_DbInfo *db = VN_dbDirAddDatabase(databases, strdup(name.c_str()), strdup(path.c_str()));
    if (!db)
        return nullptr;
    VN_dbDatabaseListChapters(dict, db, /*quiet=*/0);
    // Once the entry is in the user's file, the list has no unsaved change left. If writing
    // failed, the flag stays as it is.
    if (addToUsersList(db))
        databases->modified = 0;
    return db;
}

// The list has to name the same folder in sessions that start elsewhere.
static string absoluteFolder(const string &typed)
{
    // For an empty text, typed[0] is the terminating null, which strchr() finds too. An empty path
    // therefore doesn't turn into the current directory.
    const bool isAbsolute = strchr("/~$", typed[0]);
    char expanded[sizeof VN_dBWorkFname];
    VN_dbPathExpandShortCuts((isAbsolute ? typed : vn_currentDirectory() + "/" + typed).c_str(), expanded);
    // This works on the text alone, without the disk: "/a/b/../c" becomes "/a/c". The same folder
    // is thus stored in one form, which link() needs for its comparison.
    return fs::path(expanded).lexically_normal();
}

void DatabaseSetup::add()
{
    const string folder = absoluteFolder(text(PATH));
    string name = text(NAME);
    // The name that a colleague typed for a new database must also find it.
    if (std::error_code error; !fs::exists(VN_diskPath(fs::path(folder) / name), error))
        name = validName(name);
    if (name.empty() || folder.empty())
        return VN_dialogRequest("Invalid Name or Path!", "", "", "Ok");
    // If the database exists already, link it: users without any database in their list are only offered to make a new
    // one.
    const string path = VN_diskPath(fs::path(folder) / name);
    // The check works on a copy, so that "path" stays as typed and can be compared with what comes
    // back.
    string root = path;
    const bool isThere = VN_dbCheckDatabaseExistence(root.data(), dict) && path == root.c_str();
    VN_DbInfo *db = isNew && !isThere ? make(name, folder) : link(name, path);
    // After a failure the fields keep their text, so the user can correct it and try again.
    if (!db)
        return;
    added = db;
    showList();
    // The fields now show the name that the database really got, which can differ from the typed
    // one.
    show(db->path);
}

VN_DbInfo *DatabaseSetup::ask(const VN_DbInfo *current)
{
    VN_setDialogTitle(dialog, isNew ? "New Database" : "Link Database");
    VN_setItemTitle(dialog, ADD, isNew ? "Create" : "Link");
    VN_setTexed(dialog, NAME, "");
    // The folder of the current database is suggested as the place for the next: "/a/b" gives
    // "/a". An installed database is no model for this, so the working directory is used instead.
    const fs::path parent = current && !current->system ? fs::path(current->path).parent_path() : "";
    VN_setTexed(dialog, PATH, !parent.empty() ? parent.c_str() : VN_cwd ? VN_cwd : "");
    showList();
    VN_dialogDraw(dialog);
    for (int item; (item = VN_dialogGetEvent(dialog)) != EXIT;) {
        const int row = item == LIST ? VN_getTexviewSel(dialog, LIST) : -1;
        // A selected row isn't always a usable database. Negative values are skipped, as they
        // can't index the list of databases.
        const int index = row >= 0 ? int(rows->entries[row].value) : -1;
        if (index >= 0)
            show(databases->dbs[index]->path);
        if (item == BROWSE)
            browse();
        if (item == ADD)
            add();
    }
    VN_dialogClose(dialog);
    return added;
}

int VN_dialogSetDatabase(VN_ElemDict *dict, VN_DbDir *databases, VN_DbInfo **current, VN_ChapIds *,
                         int create)
{
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return 0;
    VN_DbInfo *added = DatabaseSetup(dialog, dict, databases, create).ask(*current);
    // A database that the caller already has isn't replaced. The return value alone tells that
    // another one was added.
    if (!*current)
        *current = added;
    return added != nullptr;
}

bool vn_dbProvideDatabase(VN_ElemDict *dict, VN_DbInfo **current)
{
    // A current database of another type can't hold scenes, so the default is tried before the
    // user is asked.
    if (!*current || (*current)->type != VN_DB_SCENES)
        *current = VN_dbSetCurrentDatabase(&VN_dbdir);
    if (*current)
        return true;

    // Ok is button 1, since they count from 0. The dialog opens only after that answer, and
    // success also requires that a current database is set in the end.
    return VN_dialogRequest2("A database must be provided", "Use Ok to be able to create a new database.", "",
                             "Cancel", "Ok") == 1 &&
           VN_dialogSetDatabase(dict, &VN_dbdir, current, &VN_cid, /*create=*/1) && *current;
}

static void addDatabase(VN_DbPane &pane, bool create)
{
    if (VN_dialogSetDatabase(pane.dict, &VN_dbdir, &pane.db, &VN_cid, create))
        pane.show(/*readsAgain=*/true, /*keepsTop=*/true);
}

void vn_dbNewDatabase(VN_DbPane &pane)
{
    addDatabase(pane, /*create=*/true);
}

void vn_dbLinkDatabase(VN_DbPane &pane)
{
    addDatabase(pane, /*create=*/false);
}

// ---- Unlink and delete

static std::vector<VN_DbInfo *> selectedDatabases(const VN_DbPane &pane)
{
    std::vector<VN_DbInfo *> selected;
    for (int i = 0; i < pane.rows->count; ++i) {
        const int row = int(pane.rows->entries[i].value);
        // A negative value stands for an invalid database and encodes its index: VN_DBROW_INVALID
        // itself gives 0, and VN_DBROW_INVALID - 2 gives 2. The parent row is no database and is
        // left out.
        if (pane.rows->entries[i].selected && row != VN_DBROW_PARENT)
            selected.push_back(VN_dbdir.dbs[row < 0 ? VN_DBROW_INVALID - row : row]);
    }
    if (selected.empty())
        pane.tell(VN_DBM_NOTHING_SELECTED);
    return selected;
}

static bool mayDelete(const VN_DbPane &pane, VN_DbInfo *db)
{
    // Deleting it would take away the files under the scene that the user is working on.
    if (const VN_ElemDict *scene = vn_currentDict(); scene && scene->db == db) {
        pane.tell("The open scene lies in this database.");
        return false;
    }
    if (!db->valid || !VN_dbDatabaseCheckAccess(db, W_OK)) {
        pane.tell(VN_DBM_NO_ACCESS_TO_DELETE_DATABASE);
        return false;
    }
    const std::map<string, string> scenes = VN_latestSceneFiles(db->path);
    const string question = string("Delete the database ") + db->name + "?",
                 content = scenes.size() == 1 ? "It holds 1 scene."
                                              : "It holds " + std::to_string(scenes.size()) + " scenes.";
    string about = db->path; // asks again if a scene is saved in the meantime
    // Each scene adds its file name and state to the text under which the answer is kept. A save
    // changes that text, so an earlier answer no longer fits.
    for (const auto &[scene, file] : scenes)
        about += " " + file + " " + std::to_string(vn_fileState(db->path + string("/SCENES/") + file));
    const int answer = vn_KeptAnswers::ask(about, [&] {
        return vn_dialogAskLoss(question.c_str(), db->path, content.c_str(), "Cancel", "Delete");
    });
    // Only the second button, Delete, goes on; any other answer counts as a cancel.
    if (answer == 1)
        return true;
    pane.tell(VN_DBM_DELETE_CANCELLED);
    return false;
}

// Stops at the first database that can't be removed.
static void removeSelected(VN_DbPane &pane, bool withFiles)
{
    // The selection is collected as pointers before the first removal, because row numbers are
    // indexes into a list that shrinks during the loop.
    for (VN_DbInfo *db : selectedDatabases(pane)) {
        // Unlinking leaves the database's files alone, so it takes no lock and asks no question.
        LockWhenWriting lock(withFiles ? db : nullptr);
        if (withFiles && !vn_planUnderLock(db, [&] { return mayDelete(pane, db); }))
            break;
        const int message =
            VN_dbDatabaseDelete(&VN_dbdir, db, withFiles, /*onlyIfEmpty=*/0, /*writeList=*/1, VN_cwd);
        lock.end();
        // The lock has to end first, as its file would keep the folder from being empty. rmdir()
        // removes only empty folders, so one that still holds other files stays.
        if (withFiles)
            rmdir(db->path); // the lock file was in this folder until now
        // The pane must not go on showing a database that has left the list, so it changes to the
        // one for loading.
        if (pane.db == db && VN_dbDirGetDatabaseIndex(&VN_dbdir, db) < 0)
            pane.db = VN_pDbiin;
        pane.tell(message);
        if (message != VN_DBM_DATABASE_DELETED && message != VN_DBM_DATABASE_UNLISTED)
            break;
    }
    // The list is read again even after a stop, since databases before that point may be gone
    // already.
    pane.show(/*readsAgain=*/true, /*keepsTop=*/true);
}

void vn_dbUnlinkDatabases(VN_DbPane &pane)
{
    removeSelected(pane, /*withFiles=*/false);
}

void vn_dbDeleteDatabases(VN_DbPane &pane)
{
    removeSelected(pane, /*withFiles=*/true);
}

void vn_dbSetDefaultDatabase(VN_DbPane &pane)
{
    const std::vector<VN_DbInfo *> selected = selectedDatabases(pane);
    // selectedDatabases() has already told the user that nothing is selected.
    if (selected.empty())
        return;
    VN_DbInfo *db = selected[0];
    if (selected.size() > 1)
        return pane.tell(VN_DBM_SELECT_ONE);
    if (!db->valid || db->type != VN_DB_SCENES)
        return pane.tell(VN_DBM_NOT_VALID_AS_DEFAULT);

    // The others keep their order: with C chosen, A B C D becomes C A B D. The search always
    // succeeds, since the selection was taken from this same list.
    VN_DbInfo **first = VN_dbdir.dbs, **entry = std::find(first, first + VN_dbdir.count, db);
    std::rotate(first, entry, entry + 1);
    db->inUsersList = 1; // the user's own list now begins with this database, even if it is an installed one
    // The new order applies whatever the answer. Answer 0 also switches this session to the
    // database at once, for loading, saving and the library.
    if (VN_dbMRequest2(VN_DBM_ASK_USE_NEW_DEFAULT) == 0)
        VN_pDbiin = VN_pDbiout = VN_pDbLib = db;
    pane.tell(VN_dbDatabaseDirPutFirst(VN_cwd, db) == VN_DBM_LIST_SAVED ? VN_DBM_LIST_UPDATED
                                                                        : VN_DBM_LIST_NOT_UPDATED);
    pane.show(/*readsAgain=*/true, /*keepsTop=*/true);
}

// ---- Chapters

void vn_dbSetVersions(VN_DbPane &pane)
{
    using enum dialogs::number::Item;
    std::vector<const char *> chapters;
    // Rows with negative values, such as the parent, are no chapters and can't index the
    // dictionary.
    for (int i = 0; i < pane.rows->count; ++i)
        if (pane.rows->entries[i].selected && pane.rows->entries[i].value >= 0)
            chapters.push_back(pane.dict->chapters[pane.rows->entries[i].value].name);
    if (chapters.empty())
        return pane.tell("Select one or many chapter(s) first.");

    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return;
    // A single chapter shows its present number. Several may differ, so the field starts with 4
    // for them.
    const int nbVersions =
        chapters.size() == 1 ? VN_dbInfoGetNbVersions(pane.db, chapters[0], /*reread=*/1) : 4;
    VN_setDialogTitle(dialog, "Set Number of Versions");
    VN_setItemTitle(dialog, LABEL, "No. of versions:");
    VN_setTexed(dialog, NUMBER, std::to_string(nbVersions).c_str());
    VN_dialogDraw(dialog);
    int item;
    // Other events are passed over until the user applies or cancels.
    while ((item = VN_dialogGetEvent(dialog)) != CANCEL && item != APPLY) {
    }
    // The number has to be read while the dialog is still open. At least one version is kept: 0 or
    // -3 becomes 1.
    const int wanted = std::max(1, VN_getTexedLong(dialog, NUMBER));
    VN_dialogClose(dialog);
    if (item != APPLY)
        return;
    bool isWritten = true;
    // The call stands before &&, so every chapter is set even if an earlier one failed. With the
    // results true, false, true all three are tried and the failure is still reported.
    for (const char *chapter : chapters)
        isWritten = VN_dbChapterSetNbVersions(pane.db, chapter, wanted) && isWritten;
    pane.tell(isWritten ? std::to_string(wanted) + " versions are kept."
                        : "The number can't be written into Chapter.rsrc.");
}
