/*
 * Fills name lists in dialogs from directories on disk, and asks for files through the browser
 * dialogs. A directory is read into a VN_Textlist, reduced by suffix and handed to a dialog item.
 * The old list is disposed of only after the item has the new entries, so a failure leaves the
 * shown list as it was. The functions that ask for files turn the browser's list of paths into one
 * path or a new list, which the caller owns.
 */
#include <algorithm>
#include <errno.h>
#include <memory>
#include <stdlib.h>
#include <string.h>
#include <string>
#include <sys/stat.h>
#include <unistd.h>
#include <vector>

#include "core/dialog/dialog.h"
#include "core/system/alloc.h"
#include "core/system/question.h"
#include "core/system/text.h"
#include "core/system/textlist.h"
#include "editor/ui/dialog.h"
#include "editor/ui/file_browser.h"
#include "editor/ui/file_lists.h"
#include "editor/ui/file_view.h"

static constexpr int NO_FILTER = 13; // index in VN_suffix: the suffix that stands for all files

int VN_directoryFillScroll(__VN_Dialog *dialog, int item, const char *directory, const char *suffix, int,
                           VN_Textlist **list)
{
    *list = VN_directoryGet(directory);
    // A negative count is the sign of an unreadable directory. A count of 0 goes on, and the item
    // shows an empty list.
    if ((*list)->count < 0) {
        VN_textListDispose(list);
        return 0;
    }
    if (suffix && *suffix) {
        VN_Textlist *unfiltered = *list;
        *list = VN_suffixMatch(unfiltered, suffix);
        VN_textListDispose(&unfiltered);
    }
    VN_setTexview(dialog, item, (*list)->count, (*list)->entries);
    return 1;
}

int VN_directoryChangeScroll(__VN_Dialog *dialog, int item, char **directory, char *entry, const char *suffix,
                             int, VN_Textlist **list)
{
    // VN_pathNameNew frees the texts it is given. It gets a copy of *directory, which must survive
    // if the entry can't be opened.
    char *path = VN_pathNameNew(stringCopy(*directory), entry);
    VN_Textlist *entries = nullptr;
    // A file is refused before any reading. The new entries go into a local list, so *list and
    // *directory are untouched on failure.
    if (vn_directoryObstacle(path) ||
        !VN_directoryFillScroll(dialog, item, path, suffix, /*unused=*/0, &entries)) {
        free(path);
        return 0;
    }
    VN_textListDispose(list);
    *list = entries;
    free(*directory);
    *directory = path;
    return 1;
}

// Returns false if the user doesn't want the directory, or if it can't be made.
static bool offerDirectory(__VN_Dialog *dialog, const char *path, int messageItem)
{
    // errno still comes from access() in openDir, so no other call may come before this line.
    VN_setItemTitle(dialog, messageItem, strerror(errno));
    const bool isWanted =
        VN_dialogRequest2("Do you want to create the directory :", path, "", "OK", "Cancel") == 0;
    // mkdir makes only the last part of the path: for "/a/b/c" without "/a/b" it fails, and the
    // message shows that reason. Others than owner and group get no access.
    const bool isMade = isWanted && mkdir(path, 0770) == 0;
    if (isWanted)
        VN_setItemTitle(dialog, messageItem, isMade ? "Directory created." : strerror(errno));
    VN_dialDraw(dialog, VN_DIALOG_REDRAW);
    return isMade;
}

VN_Textlist *openDir(__VN_Dialog *dialog, const char *path, const std::vector<std::string> &suffixes,
                     VN_Textlist **shown, int listItem, int pathItem, int messageItem, bool isQuiet)
{
    if (access(path, F_OK) != 0 && (isQuiet || !offerDirectory(dialog, path, messageItem)))
        return nullptr;
    if (const char *obstacle = vn_directoryObstacle(path)) {
        VN_setItemTitle(dialog, messageItem, obstacle);
        return nullptr;
    }

    // The directory is read once, and each suffix then picks from this same list.
    VN_Textlist *allEntries = VN_directoryGet(path);
    std::vector<__VN_Textnode> entries;
    for (const std::string &suffix : suffixes) {
        VN_Textlist *matching = VN_suffixMatch(allEntries, suffix.c_str());
        // Each match brings the subdirectories along, so they are dropped from the second
        // contribution on. If `entries` is still empty, the earlier matches had no subdirectories
        // either, and there is nothing to repeat.
        if (!entries.empty())
            VN_removeDirItem(matching);
        // This copies the nodes with their text pointers, not the texts.
        entries.insert(entries.end(), matching->entries, matching->entries + matching->count);
        matching->count = 0; // `entries` owns the texts now
        VN_textListDispose(&matching);
    }
    VN_textListDispose(&allEntries);

    VN_Textlist *list = vn_textListOfEntries(entries);
    VN_setTexview(dialog, listItem, list->count, list->entries);
    VN_setItemTitle(dialog, pathItem, path);
    VN_textListDispose(shown);
    return *shown = list;
}

// ---- Asking for files

static const char *filterOf(const char *suffix)
{
    // Null, "" and the suffix for all files become null, so the browser gets one form of "no
    // filter".
    return suffix && *suffix && strcmp(suffix, VN_suffix[NO_FILTER]) != 0 ? suffix : nullptr;
}

char *VN_getFileName(const char *suffix, const char *startName, const char *prompt, const char *title)
{
    VN_Textlist *files =
        VN_dialogGetMultiIconFileNamePath(filterOf(suffix), startName, prompt, vn_currentDirectory().c_str(),
                                          /*multiple=*/0, /*unused=*/0, /*checkWrite=*/0, title);
    // This relies on a list that isn't null having at least one entry. The path is copied because
    // the list is disposed of next.
    char *path = files ? stringCopy(files->entries[0].text) : nullptr;
    VN_textListDispose(&files);
    return path;
}

char *VN_getFilename(const char *suffix, const char *startName)
{
    return VN_getFileName(suffix, startName, "Filename:");
}

VN_Textlist *VN_dialogFileNameGet(const char *suffix, const char *startName, int multiple)
{
    if (multiple)
        return VN_dialogGetMultiIconFileName(filterOf(suffix), startName, "Filename:", /*multiple=*/1);

    // The suffix is passed on unchanged, since VN_getFileName applies filterOf itself.
    const std::unique_ptr<char, void (*)(void *)> name(VN_getFilename(suffix, startName), free);
    return name ? vn_textListOf({name.get()}) : nullptr;
}
