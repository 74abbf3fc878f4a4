/*
 * Runs one list of a database dialog, which walks from databases to chapters and elements, or
 * through plain directories. The level, database and chapter give the place; goTo() changes it and
 * show() builds the rows from it. A row's value is an element's index, or negative for special
 * rows such as the parent. Double clicks reach open() and typed text reaches type(), and both end
 * in a move, a choice or no change. A choice is handed on as the one selected element of the list,
 * so a file that is not listed yet is added first.
 */
#include "editor/database/dialogs/pane.h"
#include "core/database/dbdir/manager_messages.h"

#include <stdlib.h>
#include <string.h>
#include <strings.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>

#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/dbdir/manager.h"
#include "core/database/elemdict.h"
#include "core/database/known_files.h"
#include "core/database/listnode.h"
#include "core/database/painted_files.h"
#include "core/dialog/dialog.h"
#include "core/system/event.h"
#include "core/system/folder_names.h"
#include "core/system/latin.h"
#include "core/system/process.h"
#include "core/system/progress.h"
#include "core/system/question.h"
#include "core/system/text.h"
#include "core/system/textlist.h"
#include "editor/database/dialogs.h"
#include "editor/database/icons.h"
#include "editor/ui/dialog.h"
#include "editor/ui/status.h"

namespace fs = std::filesystem;
using std::string;

// A std::string can't be built from null, which many of the C fields used here may hold.
static string textOf(const char *text)
{
    return text ? text : "";
}

// Links are followed, so a link whose target is gone counts as missing.
static bool exists(const string &path)
{
    return access(path.c_str(), F_OK) == 0;
}

// A link to a directory counts as one; a path that can't be examined does not.
static bool isDirectory(const string &path)
{
    struct stat status;
    return stat(path.c_str(), &status) == 0 && S_ISDIR(status.st_mode);
}

// Lets paths be compared and joined in one form. An empty path becomes "/".
static string withSlash(const string &directory)
{
    return directory.ends_with('/') ? directory : directory + "/";
}

VN_DbPane::VN_DbPane(__VN_Dialog *shownIn, Items dialogItems, VN_DbMode purpose, VN_DbInfo *start,
                     VN_ElemDict *listed)
    : dialog(shownIn), items(dialogItems), mode(purpose), dict(listed), db(start), chapter(chapters::scenes)
{
    dialog->rgb = 1; // icons have their own colours
    dialog->changeHook = vn_dbListIconsRefresh;
    VN_ElemList *files = &dict->chapters[chapters::outsideFiles];
    // The outside list needs a directory from the start: directory() makes a string of it, and
    // goTo() keeps the old one when it gets no folder.
    VN_strSet(&files->outsideDir, VN_cwd && isDirectory(VN_cwd) ? VN_cwd : "/");
}

VN_DbPane::~VN_DbPane()
{
    dialog->changeHook = nullptr;
    vn_dbListTurnOffIcons(dialog, items.list);
    // The view shows entries that belong to rows, so it is emptied before they are freed.
    VN_setTexview(dialog, items.list, /*count=*/0, nullptr);
    VN_textListDispose(&rows);
}

// ---- Place

VN_ElemList *VN_DbPane::list() const
{
    // Null at the levels of databases and chapters. Other methods use this to see whether elements
    // or files are shown at all.
    if (showsFiles())
        return &dict->chapters[chapters::outsideFiles];
    return level == VN_DBLEVEL_ELEMENTS ? vn_elemdictChapter(dict, chapter) : nullptr;
}

bool VN_DbPane::saves() const
{
    return mode == VN_DBMODE_SAVE || mode == VN_DBMODE_SAVE_PICTURE || mode == VN_DBMODE_SAVE_FILE;
}

// A scene dictionary lists what is in the scene, so there is no database to open and nothing to
// read again.
bool VN_DbPane::showsDisk() const
{
    return !dict->isSceneDictionary;
}

// With the database path "/db", the chapter list "MODELS" and the folder "cars/", this gives
// "/db/MODELS/cars/". It is empty if there is no list or no database.
string VN_DbPane::directory() const
{
    const VN_ElemList *shown = list();
    if (!shown)
        return "";
    if (showsFiles())
        return withSlash(shown->outsideDir);
    return db ? withSlash(db->path) + shown->name + "/" + textOf(shown->outsideDir) : "";
}

string VN_DbPane::title() const
{
    const string name = db ? db->name : "<none>";
    switch (level) {
    case VN_DBLEVEL_DATABASES:
        return "Databases (R: loaded from, W: saved to) :";
    case VN_DBLEVEL_CHAPTERS:
        return showsDisk() ? "Chapters in database " + name + " :" : "Chapters :";
    case VN_DBLEVEL_ELEMENTS:
        return !showsDisk() ? "List of " + string(list()->name)
                            : "Database: " + name + " - Chapter: " + list()->name +
                                  (list()->outsideDir ? " / " + string(list()->outsideDir) : "");
    case VN_DBLEVEL_EFFECTS:
        return "Executables in : " + directory();
    case VN_DBLEVEL_DRIVERS:
        return "Channel drivers in : " + directory();
    default:
        return "Path : " + directory();
    }
}

// ---- Display

void VN_DbPane::tell(int message) const
{
    VN_dbMMessage(message, items.message, dialog, "", "");
}

void VN_DbPane::tell(const string &text) const
{
    VN_setItemTitle(dialog, items.message, text.c_str());
}

// Removes the rows that the caller filters out.
void VN_DbPane::filterRows()
{
    __VN_Textnode *const first = rows->entries, *const end = first + rows->count;
    // A partition swaps entries, so each text still has one owner and can be freed below.
    // std::remove_if could leave the same pointer in two entries. Being stable, it also keeps the
    // sorting. Special rows always stay.
    __VN_Textnode *const kept = std::stable_partition(first, end, [this](const __VN_Textnode &row) {
        return row.value < 0 || offers(list()->elems[row.value]);
    });
    for (__VN_Textnode *row = kept; row != end; ++row) {
        free(row->text);
        *row = {};
    }
    rows->count = int32_t(kept - first);
}

void VN_DbPane::show(bool readsAgain, bool keepsTop)
{
    // Chapters and elements on the disk need a database; without one, the pane falls back to the
    // list of databases.
    if (!db && showsDisk() && (level == VN_DBLEVEL_CHAPTERS || level == VN_DBLEVEL_ELEMENTS))
        level = VN_DBLEVEL_DATABASES;
    VN_showActivity();
    // Must be asked before the view gets its new rows.
    const int top = keepsTop ? VN_textviewGetTopItem(dialog, items.list) : 0;
    const bool withOwner = showsDisk() && mode != VN_DBMODE_EXCHANGE;
    readsAgain = readsAgain && showsDisk();

    switch (level) {
    case VN_DBLEVEL_DATABASES:
        vn_dbListDatabases(&rows, withOwner, mode);
        break;
    case VN_DBLEVEL_CHAPTERS:
        vn_dbListChapters(showsDisk() ? db : nullptr, dict, showsDisk(), mode, &rows);
        break;
    case VN_DBLEVEL_ELEMENTS:
        if (readsAgain) {
            // Has to come before the headers are read, or the reading could still work on the old
            // contents of the folder.
            vn_refreshFolder(VN_diskPath(directory())); // other users may have saved files
            VN_dbMElemHeadersGet(db, dict, chapter, /*recurse=*/1);
        }
        vn_dbListPrepareElementsList(dict, list(), chapter, hasParent, &rows, /*flat=*/0);
        if (offers)
            filterRows();
        break;
    default:
        // Without reading again, the rows are made from the elements already in memory, for
        // example after a change of sorting.
        if (readsAgain)
            VN_dbDirectoryListElements(directory().c_str(), list(), list()->suffix, level);
        vn_dbListDirectory(dict, list(), level == VN_DBLEVEL_FILES, mode, &rows);
    }
    if (showsIcons()) {
        // Text rows and icons use the same item, so the text is taken out before the icons come
        // in. The icons are still made from rows, which stay valid for selection and search.
        VN_setTexView(dialog, items.list, /*count=*/0, nullptr, /*topRow=*/0);
        VN_dbListPrepareChapterIcons(dict);
        VN_dbListPrepareIcons(showsDisk() ? db : nullptr, list(), showsFiles() ? -1 : chapter, rows, dialog,
                              items.list, VN_ICONS_OF_ELEMENTS);
    } else {
        vn_dbListTurnOffIcons(dialog, items.list);
        VN_setTexView(dialog, items.list, rows->count, rows->entries, top);
    }
    VN_stopActivity();
}

// Databases and chapters have no list and are shown as text, whatever the setting says.
bool VN_DbPane::showsIcons() const
{
    return list() && dict->list.listShowIcons;
}

// A negative topRow means that no scrolling is wanted. For icons, the number itself is not used:
// zero or more just brings the selected icon into view.
void VN_DbPane::redraw(int topRow)
{
    if (showsIcons()) {
        VN_dbListIconsDraw(dialog, items.list, /*clear=*/1);
        if (topRow >= 0)
            vn_dbListShowSelectedIcon(dialog, items.list);
    } else if (topRow < 0)
        VN_setTexViewList(dialog, items.list, rows->entries);
    else
        VN_setTexView(dialog, items.list, rows->count, rows->entries, topRow);
}

void VN_DbPane::click()
{
    // Only icons need this help: their clicks are turned into selected rows here, and then they
    // are drawn again.
    if (showsIcons()) {
        VN_dbListHandleIconEvent(dialog, dict, list(), rows, items.list);
        redraw();
    }
}

int VN_DbPane::clickedRow(const VN_Event *event)
{
    // Must come first, so that the icon under the pointer is selected before it is asked for.
    click();
    const int row = showsIcons() ? VN_dbListIconGetSel(dialog, items.list) : event->x;
    // A click below the last row gives -1. Callers take any negative number as no row.
    return row < rows->count ? row : -1;
}

int VN_DbPane::firstSelected() const
{
    const __VN_Textnode *first = rows->entries, *end = first + rows->count;
    const __VN_Textnode *row = std::find_if(first, end, [](const auto &entry) { return entry.selected; });
    // Gives the row's value, not its number, so a selected special row yields a negative value.
    return row == end ? none : int(row->value);
}

int VN_DbPane::selectedCount() const
{
    // Special rows such as the parent may be selected, but they stand for no element.
    return int(std::count_if(rows->entries, rows->entries + rows->count,
                             [](const auto &entry) { return entry.selected && entry.value >= 0; }));
}

void VN_DbPane::selectRows(bool selected)
{
    for (int i = 0; i < rows->count; ++i)
        rows->entries[i].selected = selected && rows->entries[i].value >= 0;
}

void VN_DbPane::selectElementsOfRows()
{
    VN_ElemList *shown = list();
    if (!shown)
        return;
    // Goes over all elements, not only the rows, because filtered elements have no row and would
    // keep an old selection.
    for (int i = 0; i < shown->nbElems; ++i)
        shown->elems[i]->selected = 0;
    shown->nbSelected = 0;
    for (int i = 0; i < rows->count; ++i) {
        const __VN_Textnode &row = rows->entries[i];
        // Directories are places to open and not elements to work on, so they are left out even if
        // selected.
        if (!row.selected || row.value < 0 || vn_dbIsDirectory(shown, int(row.value)))
            continue;
        shown->elems[row.value]->selected = 1;
        ++shown->nbSelected;
    }
}

// ---- Navigation

std::vector<string> VN_DbPane::offeredSuffixes() const
{
    // The first suffix is the default that goTo() and choose() take, so the result must never be
    // empty.
    if (!suffixes.empty())
        return suffixes;
    const int wanted = level == VN_DBLEVEL_ELEMENTS ? chapter : onlyChapter;
    if (wanted < 0)
        return {"all"};
    return {db ? vn_dbFileSuffix(db, wanted) : VN_edGetSuffixFromChapter(wanted), "all"};
}

void VN_DbPane::goTo(int newLevel, const string &folder)
{
    // Clear the former selection, which would be taken for the user's choice.
    if (showsDisk() && list())
        VN_elemlistDisposeElements(list(), /*keepSelectedNodes=*/0);
    // Compared before level changes. Only a step between directories at the same level keeps the
    // suffix that was set; a step within a database returns to the default.
    const bool isOtherPlace = newLevel != level || newLevel < VN_DBLEVEL_FILES;
    level = newLevel;
    if (showsDisk() && list()) {
        // In a chapter, an empty folder means its top, stored as null. For files it means no new
        // directory, so returning to them shows the last one.
        if (!showsFiles() || !folder.empty())
            VN_strSet(&list()->outsideDir, folder.empty() ? nullptr : folder.c_str());
        if (isOtherPlace || !list()->suffix)
            VN_strSet(&list()->suffix, offeredSuffixes()[0].c_str());
    }
    show();
}

// The argument is the value of a row as set by the list functions. Its meaning depends on the
// level: a database, a chapter or an element, or a special row if negative.
VN_DbStep VN_DbPane::open(int row)
{
    switch (level) {
    case VN_DBLEVEL_DATABASES:
        return openDatabase(row);
    case VN_DBLEVEL_CHAPTERS:
        if (row == VN_DBROW_PARENT) {
            goTo(VN_DBLEVEL_DATABASES);
            return VN_DbStep::moved;
        }
        // Chapters that don't fit the purpose of the dialog may be listed, but they do not open.
        if (row < 0 || (showsDisk() && !vn_dbIsOffered(row, mode)))
            return VN_DbStep::stays;
        chapter = row;
        goTo(VN_DBLEVEL_ELEMENTS);
        return VN_DbStep::moved;
    case VN_DBLEVEL_ELEMENTS:
        return row < 0 ? openFolder(row) : choose(row);
    default:
        return openDirectory(row);
    }
}

VN_DbStep VN_DbPane::openDatabase(int row)
{
    // Above the databases lies the plain file system.
    if (row == VN_DBROW_PARENT) {
        goTo(VN_DBLEVEL_FILES);
        return VN_DbStep::moved;
    }
    // Other negative values mark databases that can't be opened; the request tells why.
    if (row < 0) {
        vn_dbMRequest(row == VN_DBROW_NO_ACCESS ? VN_DBM_NO_ACCESS_TO_WRITE_DATABASE
                                                : VN_DBM_DATABASE_NOT_FOUND,
                      /*number1=*/0, /*number2=*/0, "");
        return VN_DbStep::stays;
    }
    // The database is set before goTo(), which needs it for the path and the default suffix. A
    // dialog for one chapter skips the list of chapters.
    VN_dbSetDatabase(&VN_dbdir, &db, row);
    if (onlyChapter >= 0)
        chapter = onlyChapter;
    goTo(onlyChapter >= 0 ? VN_DBLEVEL_ELEMENTS : VN_DBLEVEL_CHAPTERS);
    return VN_DbStep::moved;
}

// Opens a folder. Folders are paths from the top of the chapter, such as "a/b/" for a folder in "a/".
VN_DbStep VN_DbPane::openFolder(int row)
{
    VN_ElemList *shown = list();
    // A copy, because goTo() empties the list and replaces outsideDir while it still uses the
    // folder's path.
    string folder = textOf(shown->outsideDir);
    if (row == VN_DBROW_PARENT && folder.empty()) {
        goTo(showsDisk() && onlyChapter >= 0 ? VN_DBLEVEL_DATABASES : VN_DBLEVEL_CHAPTERS);
        return VN_DbStep::moved;
    }
    if (row == VN_DBROW_PARENT) {
        folder.pop_back();
        // From "a/b/" the slash goes first, then all behind the last remaining one, which leaves
        // "a/". From "a/" nothing remains, since rfind() finds no slash and npos + 1 is 0: the top
        // of the chapter.
        folder.resize(folder.rfind('/') + 1);
    } else if (VN_DBROW_FOLDER - row < shown->nbSubDirs) {
        // Folder rows count downwards from VN_DBROW_FOLDER: two below it is subDirs[2]. A row
        // beyond the last folder keeps the present one.
        folder = shown->subDirs[VN_DBROW_FOLDER - row];
    }
    goTo(level, folder);
    return VN_DbStep::moved;
}

VN_DbStep VN_DbPane::openDirectory(int row)
{
    if (row == VN_DBROW_DATABASES) {
        goTo(VN_DBLEVEL_DATABASES);
        return VN_DbStep::moved;
    }
    if (row >= 0)
        return vn_dbIsDirectory(list(), row) ? enter(pathOf(list()->elems[row])) : choose(row);

    // With an error code, current_path() does not throw but returns an empty path, which the
    // access test below turns down. A missing home directory ends there too.
    std::error_code unknown;
    // The parent of "/a/b" is "/a", and that of "/" is "/" again.
    const string wanted = row == VN_DBROW_PARENT  ? fs::path(list()->outsideDir).parent_path().string()
                          : row == VN_DBROW_HOME  ? textOf(VN_homedir)
                          : row == VN_DBROW_START ? fs::current_path(unknown).string()
                                                  : "/";
    // Reading is needed to list the names, and the execute right to reach the files.
    if (access(wanted.c_str(), R_OK | X_OK) != 0) {
        tell(VN_DBM_DIRECTORY_NOT_READABLE);
        return VN_DbStep::stays;
    }
    goTo(level, wanted);
    return VN_DbStep::moved;
}

// Finds the database that contains the directory; null: none. Adds an unknown database to the list if the user agrees.
// Returns false if not.
bool VN_DbPane::providesDatabase(const string &path, VN_DbInfo **database) const
{
    *database = nullptr;
    // The modes from VN_DBMODE_LOAD_FILE on work with plain files, so a database around them does
    // not matter.
    if (mode >= VN_DBMODE_LOAD_FILE)
        return true;
    // The slashes at the end keep "/data/db2" from being taken for a part of "/data/db". If
    // several databases contain the path, the last one in the list wins.
    for (int i = 0; i < VN_dbdir.count; ++i)
        if (withSlash(path).starts_with(withSlash(VN_dbdir.dbs[i]->path)))
            *database = VN_dbdir.dbs[i];
    // VN_dbCheckDatabaseExistence() gets a buffer that it may write to, so the caller's path is
    // not used for it.
    string root = path;
    if (*database || !VN_dbCheckDatabaseExistence(root.data(), dict))
        return true;
    root = root.c_str(); // cut off the chapter that the path goes into
    const string name = fs::path(root).filename();
    const bool isForList = vn_dbCanBeListed(name.c_str(), root.c_str()); // otherwise only for this session
    if (isForList && VN_dbMRequest2(VN_DBM_ASK_LIST_DATABASE) != 0)
        return false;

    *database = VN_dbDirAddDatabase(&VN_dbdir, strdup(name.c_str()), strdup(root.c_str()));
    if (!*database)
        return false;
    // Needed for a new database before enter() looks up the chapter in it.
    VN_dbDatabaseListChapters(dict, *database, /*quiet=*/0);
    if (isForList &&
        VN_dbDatabaseDirWrite(&VN_dbdir, VN_cwd, /*file=*/nullptr, /*append=*/1) != VN_DBM_LIST_SAVED)
        vn_dbMRequest(VN_DBM_LIST_NOT_WRITTEN, /*number1=*/0, /*number2=*/0, "");
    return true;
}

VN_DbStep VN_DbPane::enter(const string &path)
{
    if (access(path.c_str(), R_OK | X_OK) != 0) {
        tell(VN_DBM_DIRECTORY_NOT_READABLE);
        return VN_DbStep::stays;
    }
    VN_DbInfo *database;
    if (!providesDatabase(path, &database))
        return VN_DbStep::stays;
    // Null is a valid answer here and means a plain directory. std::max keeps the levels of
    // effects and drivers, while a database level changes to files.
    if (!database) {
        goTo(std::max(level, int(VN_DBLEVEL_FILES)), path);
        return VN_DbStep::moved;
    }

    // for example "MODELS/cars/"
    string inside = withSlash(path).substr(withSlash(database->path).size());
    // In "MODELS/cars/" the slash is at 6: the chapter is "MODELS" and the folder "cars/". For the
    // top of the database, inside is empty and no chapter is looked up.
    const size_t end = inside.find('/');
    int entered = end == inside.npos ? -1 : VN_elemdictFindListByName(dict, inside.substr(0, end).c_str());
    // A chapter that this dialog doesn't offer is left for the top of its only chapter, or for the
    // list of chapters if it has none.
    if (entered < 0 || (onlyChapter >= 0 ? entered != onlyChapter : !vn_dbIsOffered(entered, mode))) {
        entered = onlyChapter;
        inside = "";
    }
    db = database;
    if (entered >= 0)
        chapter = entered;
    goTo(entered >= 0 ? VN_DBLEVEL_ELEMENTS : VN_DBLEVEL_CHAPTERS,
         inside.empty() ? "" : inside.substr(end + 1));
    // Told last, when the new place is already shown.
    tell(VN_DBM_BACK_IN_DATABASE);
    return VN_DbStep::moved;
}

// ---- Typed names

VN_DbStep VN_DbPane::type(const string &text)
{
    // Also needed by strchr() below, which would find the end of an empty text as if it were one
    // of the signs.
    if (text.empty()) {
        tell(VN_DBM_NOTHING_SELECTED);
        return VN_DbStep::stays;
    }
    // Where no files of the disk are listed, the text can only be the name of a row.
    if (!showsDisk() || !list())
        return find(text);

    const bool isAbsolute = strchr("/~$", text[0]);
    char expanded[sizeof VN_dBWorkFname];
    VN_dbPathExpandShortCuts((isAbsolute ? text : directory() + text).c_str(), expanded);
    // Slashes at the end are cut so that parent_path() and filename() later split the path at its
    // last name. "/" itself stays.
    string path = expanded;
    while (path.size() > 1 && path.ends_with('/'))
        path.pop_back();

    // Except when any file may be selected: there, a directory's path goes on like that of a file.
    if (isDirectory(path) && mode != VN_DBMODE_SELECT_FILE)
        return enter(path);
    const bool isName = !isAbsolute && text.find('/') == text.npos;
    // A plain name without such a file is looked up in the list, where part of a name is enough.
    // When saving, it is taken as the name of a new file.
    return isName && !saves() && !exists(path) ? find(text) : choose(path);
}

static bool contains(const string &text, const string &piece)
{
    return strcasestr(text.c_str(), piece.c_str());
}

// Opens the row whose name equals the text, or the latest version if the text names none. In a scene, the prefix may be
// left out if only one name fits. Otherwise selects the latest version of a similar name for the user to see.
VN_DbStep VN_DbPane::find(const string &text)
{
    struct {
        int row = -1, version = 0;
        string name;
    } similar, same;
    std::vector<int> withoutPrefix;
    for (int i = 0; i < rows->count; ++i) {
        const int index = int(rows->entries[i].value);
        if (index < 0)
            continue;
        // Rows of databases and chapters have just their text, which then serves as both names.
        string name = rows->entries[i].text, fullName = name;
        int version = 0;
        if (list()) {
            const VN_DbListNode *node = list()->elems[index]->listNode;
            char prefixed[2048];
            VN_dbFormatPrefixName(prefixed, node->prefix, node->name);
            fullName = textOf(node->fullName);
            name = showsFiles() ? fullName : prefixed;
            version = node->vers ? atoi(node->vers) : 0;
            if (mode == VN_DBMODE_INFORMATION && text == textOf(node->name))
                withoutPrefix.push_back(index);
        }
        // A full name leaves no doubt, so the search ends at once. The weaker matches wait until
        // all rows were seen.
        if (text == fullName)
            return open(index);
        for (auto *match : {&same, &similar}) {
            const bool fits = match == &same ? text == name : contains(fullName, text);
            // The first fit settles the name, and after that only a higher version of it can take
            // over. For "car", with rows Car 1, cargo 5 and Car 3, Car 3 is taken and cargo never.
            if (fits && (match->row < 0 || (name == match->name && version > match->version)))
                *match = {i, version, name};
        }
    }
    if (same.row >= 0)
        return open(int(rows->entries[same.row].value));
    // Two elements of the same name under different prefixes are ambiguous, so neither is opened.
    if (withoutPrefix.size() == 1)
        return open(withoutPrefix[0]);
    if (similar.row < 0) {
        tell(VN_DBM_NO_MATCH);
        return VN_DbStep::stays;
    }
    // A similar name is a guess, so it is only selected and shown; the user still has to confirm
    // it.
    selectRows(/*selected=*/false);
    rows->entries[similar.row].selected = 1;
    redraw(std::max(similar.row - 2, 0));
    return VN_DbStep::stays;
}

// ---- Choice

string VN_DbPane::pathOf(const __VN_Elem *elem) const
{
    return vn_dbPathOf(db, list(), elem);
}

// Digits behind a dot are a frame or version, not a suffix.
string VN_DbPane::withoutSuffix(const string &path)
{
    // "a/fire.pic" becomes "a/fire". These stay whole: "a/fire.12" and "fire.1-20" for their
    // numbers, "a.b/fire" because its dot belongs to the directory, and "fire." because nothing
    // follows the dot.
    const size_t dot = path.rfind('.');
    const bool isSuffix = dot != path.npos && path.find('/', dot) == path.npos &&
                          path.find('-', dot) == path.npos &&
                          path.find_first_not_of("0123456789", dot + 1) != path.npos;
    return isSuffix ? path.substr(0, dot) : path;
}

// Holds the state of the last file that mayReplace() checked; the next check overwrites it.
static uint64_t replacedState;

uint64_t vn_replacedState()
{
    return replacedState;
}

bool VN_DbPane::mayReplace(const string &path) const
{
    // Noted before any question is asked and even for a missing file, so it tells how the file was
    // when the user decided.
    replacedState = vn_fileState(path);
    if (!exists(path))
        return true;
    if (access(path.c_str(), W_OK) != 0) {
        tell("This file is locked.");
        return false;
    }
    // If others saved meanwhile, their news replaces the usual question, so the user is asked
    // once. The answer 0 is the first button, "Yes".
    if (const string news = vn_savedMeanwhile(path); !news.empty())
        return vn_dialogAskLoss(path.substr(path.rfind('/') + 1).c_str(), news.c_str(), "Overwrite?", "Yes",
                                "No") == 0;
    return VN_dbMRequest2(VN_DBM_ASK_OVERWRITE_FILE) == 0;
}

VN_DbStep VN_DbPane::choose(int element)
{
    VN_ElemList *shown = list();
    // Asked before the selection changes, so that a refusal leaves the list as it was.
    if (saves() && !mayReplace(pathOf(shown->elems[element])))
        return VN_DbStep::stays;
    // The selected element is the result for the caller, so former selections must go.
    for (int i = 0; i < shown->nbElems; ++i)
        shown->elems[i]->selected = i == element;
    shown->nbSelected = 1;
    return VN_DbStep::chosen;
}

VN_DbStep VN_DbPane::choose(const string &typed)
{
    const string folder = fs::path(typed).parent_path();
    // A path without any directory part ends here too, since an empty folder is no directory.
    if (!isDirectory(folder)) {
        tell(VN_DBM_INVALID_PATH);
        return VN_DbStep::stays;
    }
    // enter() may change the level, database and list, so the list is fetched anew from here on.
    // If it ends at the chapters, there is no list that could take the file.
    if (withSlash(folder) != directory()) {
        const VN_DbStep step = enter(folder);
        if (step != VN_DbStep::moved || !list())
            return step;
    }

    string suffix = textOf(list()->suffix);
    // "all" is no real suffix. The default of the chapter takes its place, and if that is "all"
    // too, nothing is added.
    if (suffix == "all")
        suffix = offeredSuffixes()[0];
    if (suffix == "all")
        suffix = "";
    string path = typed;
    // With the suffix "pic", "fire" is saved as "fire.pic". When loading, an existing "fire" is
    // taken as typed.
    if (!suffix.empty() && !path.ends_with("." + suffix) && (saves() || !exists(path)))
        path += "." + suffix;
    // A new file needs the right to write to the directory, even though the file itself does not
    // exist yet.
    if (saves() && access(folder.c_str(), W_OK | X_OK) != 0) {
        tell(VN_DBM_DIRECTORY_NOT_WRITABLE);
        return VN_DbStep::stays;
    }
    if (!saves() && !exists(path)) {
        tell(VN_DBM_INVALID_PATH);
        return VN_DbStep::stays;
    }

    // A listed file is chosen by its index, so it is not added a second time.
    for (int i = 0; i < list()->nbElems; ++i)
        if (pathOf(list()->elems[i]) == path)
            return choose(i);

    const string name = fs::path(path).filename();
    // The file may be new or hidden by the suffix. It gets an element of its own, because a choice
    // is always passed on as a selected element.
    VN_DbListNode *node = VN_dbScnGetListNode(name.c_str(), /*extra=*/nullptr, /*cutSuffix=*/!showsFiles());
    if (!showsFiles())
        VN_strSet(&node->subdir, textOf(list()->outsideDir).c_str());
    const int added =
        VN_elemlistAddElem(list(), node, /*data=*/nullptr, /*grafNode=*/nullptr, /*sceneId=*/0, /*dscId=*/0,
                           /*makeGroups=*/0, /*reuseSlot=*/0);
    // If the file's suffix differs from the list's, for example under "all", the element has to
    // carry it itself.
    if (!showsFiles() && suffix != textOf(list()->suffix))
        VN_strSet(&list()->elems[added]->extension, suffix.c_str());
    return choose(added);
}

void VN_DbPane::setSuffix(const string &suffix)
{
    // An unchanged suffix causes no new reading of the directory, and a pane without a list has
    // nowhere to keep one.
    if (!list() || suffix == textOf(list()->suffix))
        return;
    VN_strSet(&list()->suffix, suffix.c_str());
    show();
}
