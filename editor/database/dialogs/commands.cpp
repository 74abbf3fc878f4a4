/*
 * Decides which commands the buttons of the manager and of the scene's element dialog offer, and
 * runs them. One table maps mode, level and button to a title, a function and an optional test of
 * the pane. vn_dbShowCommands() and vn_dbRunCommand() both look a button up with findCommand() and
 * ask canRun(), so what is greyed and what can run follow the same rule. Nothing is stored between
 * calls: the answer comes from the pane's present state.
 */
#include "editor/database/dialogs/commands.h"

#include <algorithm>

#include "core/database/chapters.h"
#include "core/dialog/dialog.h"
#include "core/system/process.h"
#include "core/system/textlist.h"
#include "editor/ui/canvas/groups.h"
#include "editor/ui/module/client.h"

static constexpr int FIRST = 11, LAST = 18; // dialog items of the first and the last button

// The chapters' numbers are looked up in VN_cid at run time, so the kinds can't be compared with
// pane.chapter directly.
static bool isOneOf(const VN_DbPane &pane, std::initializer_list<VN_ChapKind> kinds)
{
    return std::any_of(kinds.begin(), kinds.end(),
                       [&](VN_ChapKind kind) { return pane.chapter == VN_cid.id[kind]; });
}

bool vn_dbIsShownInViewer(const VN_DbPane &pane)
{
    return !pane.showsFiles() && isOneOf(pane, {VN_CHAP_SCENES, VN_CHAP_MODELS});
}

// Files in directories count as viewable whatever their kind; in a database it depends on the
// chapter.
static bool isViewable(const VN_DbPane &pane)
{
    return pane.showsFiles() || vn_dbIsPictureChapter(pane.chapter) || vn_dbIsShownInViewer(pane);
}

static bool isModel(const VN_DbPane &pane)
{
    return isOneOf(pane, {VN_CHAP_MODELS});
}

// Binary files can only be read with an external converter, if it is installed.
bool vn_dbContentsAreReadable(const VN_DbPane &pane)
{
    // The tests run from cheap to costly: the shell is started only for chapters whose files are
    // readable on request. "command -v" exits with 0 if it finds the program.
    return pane.showsFiles() || VN_dbIsChapterWithAsciiFile(pane.chapter, /*onRequest=*/0) ||
           (VN_dbIsChapterWithAsciiFile(pane.chapter, /*onRequest=*/1) &&
            VN_system(isModel(pane) ? "command -v hrcConvert >/dev/null"
                                    : "command -v bin2ascii >/dev/null") == 0);
}

// Returns whether scenes use the listed elements.
static bool areUsedByScenes(const VN_DbPane &pane)
{
    return !pane.showsFiles() && !vn_dbIsPictureChapter(pane.chapter) && !isOneOf(pane, {VN_CHAP_SCENES});
}

static bool canBeShared(const VN_DbPane &pane)
{
    return !pane.showsFiles() && !vn_dbIsPictureChapter(pane.chapter);
}

// A chapter that isn't excluded here gets the three selection commands, so a new kind without
// objects in the views has to be added to the list.
static bool isInViews(const VN_DbPane &pane)
{
    return !vn_dbIsPictureChapter(pane.chapter) &&
           !isOneOf(pane, {VN_CHAP_CLUSTERS, VN_CHAP_LATTICES, VN_CHAP_PALETTES, VN_CHAP_SCENES,
                           VN_CHAP_SETUP_CHANNELS, VN_CHAP_SETUP_FLOCK, VN_CHAP_SETUP_VANT, VN_CHAP_SHAPES,
                           VN_CHAP_STRUCT_KEYS});
}

namespace
{
// A command is found by mode, level and item together, so the same button can do different things
// at different levels.
struct Command {
    VN_DbMode mode;
    VN_DbLevel level;
    int item;
    const char *title;
    void (*run)(VN_DbPane &pane);
    bool (*isOffered)(const VN_DbPane &pane) = nullptr; // null: always
};
} // namespace

// The first match wins, so each combination of mode, level and item may occur only once. Items
// have to lie from FIRST to LAST to be shown.
static constexpr Command commands[] = {
    {VN_DBMODE_MANAGER, VN_DBLEVEL_DATABASES, 11, "New Database", vn_dbNewDatabase},
    {VN_DBMODE_MANAGER, VN_DBLEVEL_DATABASES, 12, "Link DB", vn_dbLinkDatabase},
    {VN_DBMODE_MANAGER, VN_DBLEVEL_DATABASES, 13, "UnLink DB", vn_dbUnlinkDatabases},
    {VN_DBMODE_MANAGER, VN_DBLEVEL_DATABASES, 14, "Delete DB", vn_dbDeleteDatabases},
    {VN_DBMODE_MANAGER, VN_DBLEVEL_DATABASES, 15, "Default DB", vn_dbSetDefaultDatabase},
    {VN_DBMODE_MANAGER, VN_DBLEVEL_CHAPTERS, 11, "Set #versions", vn_dbSetVersions},
    {VN_DBMODE_MANAGER, VN_DBLEVEL_ELEMENTS, 11, "View", vn_dbViewFiles, isViewable},
    {VN_DBMODE_MANAGER, VN_DBLEVEL_ELEMENTS, 12, "See Content", vn_dbShowContents, vn_dbContentsAreReadable},
    {VN_DBMODE_MANAGER, VN_DBLEVEL_ELEMENTS, 13, "See Info", vn_dbShowFileInformation},
    {VN_DBMODE_MANAGER, VN_DBLEVEL_ELEMENTS, 14, "See Unused", vn_dbSelectUnused, areUsedByScenes},
    {VN_DBMODE_MANAGER, VN_DBLEVEL_ELEMENTS, 15, "Who Uses?", vn_dbShowUsers, areUsedByScenes},
    {VN_DBMODE_MANAGER, VN_DBLEVEL_ELEMENTS, 16, "Delete", vn_dbDeleteFiles},
    {VN_DBMODE_MANAGER, VN_DBLEVEL_ELEMENTS, 17, "Set Lock", vn_dbToggleLocks},
    {VN_DBMODE_MANAGER, VN_DBLEVEL_ELEMENTS, 18, "Set Share", vn_dbShare, canBeShared},
    {VN_DBMODE_INFORMATION, VN_DBLEVEL_ELEMENTS, 11, "Edit Prefix", vn_dbEditPrefix},
    {VN_DBMODE_INFORMATION, VN_DBLEVEL_ELEMENTS, 12, "Substitution Id", vn_dbEditSubstitution, isModel},
    {VN_DBMODE_INFORMATION, VN_DBLEVEL_ELEMENTS, 13, "Select", vn_dbSelectInViews, isInViews},
    {VN_DBMODE_INFORMATION, VN_DBLEVEL_ELEMENTS, 14, "Add To Selection", vn_dbAddToSelection, isInViews},
    {VN_DBMODE_INFORMATION, VN_DBLEVEL_ELEMENTS, 15, "Unselect", vn_dbUnselectInViews, isInViews},
    {VN_DBMODE_INFORMATION, VN_DBLEVEL_ELEMENTS, 16, "Collapse All", vn_dbToggleAllFolding},
    {VN_DBMODE_INFORMATION, VN_DBLEVEL_ELEMENTS, 17, "Share", vn_dbShare, canBeShared},
};

// Finds the command of a button. Files in directories have the same commands as elements.
static const Command *findCommand(const VN_DbPane &pane, int item)
{
    // Levels beyond the elements are those of directories. They are reduced to the elements'
    // level, so the table needs no rows of its own for them.
    const int level = std::min(pane.level, int(VN_DBLEVEL_ELEMENTS));
    for (const Command &command : commands)
        if (command.mode == pane.mode && command.level == level && command.item == item)
            return &command;
    return nullptr;
}

static bool canRun(const Command *command, const VN_DbPane &pane)
{
    // A button without a command can't run, and a command without a test always can.
    return command && (!command->isOffered || command->isOffered(pane));
}

void vn_dbShowCommands(const VN_DbPane &pane)
{
    const bool hasTitles = pane.mode == VN_DBMODE_MANAGER;
    // The loop covers all buttons, not just those with a command, so that titles and states from
    // the former level are cleared.
    for (int item = FIRST; item <= LAST; ++item) {
        const Command *command = findCommand(pane, item);
        // The manager's buttons change their titles with the level, and an unused one becomes
        // blank and grey. The other dialog has fixed titles and ends at button 17, so 18 is left
        // out there.
        if (hasTitles)
            VN_setItemTitleGhost(pane.dialog, item, command ? command->title : "", !canRun(command, pane));
        else if (item < LAST)
            VN_setStateGhost(pane.dialog, item, !canRun(command, pane));
    }
    if (!hasTitles)
        vn_dbShowFolding(pane);
}

void vn_dbRunCommand(VN_DbPane &pane, int item)
{
    const Command *command = findCommand(pane, item);
    // The test is repeated here because the caller passes on any item from the first command
    // upwards, whether or not it has a command now.
    if (canRun(command, pane))
        command->run(pane);
}
