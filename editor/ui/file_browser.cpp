/*
 * Lets the user pick files in a dialog and returns their paths, or null when nothing was chosen.
 * Most of the entry functions at the end fill in defaults and lead to
 * VN_dialogGetMultiIconFileNamePath, which opens the dialog, runs the loop in ask and closes the
 * dialog again. Before a single file is accepted for writing, mayWrite can refuse it, and the loop
 * goes on. The functions before that serve a directory shown either as a list of names or as
 * icons, and turn the selection in either form into a list of paths.
 */
#include "editor/ui/file_browser.h"

#include <stdlib.h>
#include <string.h>
#include <unistd.h>

#include <algorithm>
#include <memory>
#include <string>
#include <vector>

#include "core/database/known_files.h"
#include "core/database/painted_files.h"
#include "core/dialog/dialog.h"
#include "core/dialog/typed_text.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/process.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "core/system/text.h"
#include "core/system/textlist.h"
#include "dialogs/browser.h"
#include "draw/interface_colours.h"
#include "editor/ui/dialog.h"
#include "editor/ui/file_view.h"
#include "editor/ui/icon.h"
#include "platform/gl/no_input.h"

using std::string;

using enum dialogs::browser::Item;

// Frees the text and returns a copy.
static string takeText(char *text)
{
    // The owner frees the text even if building the string throws. A null text becomes an empty
    // string.
    const std::unique_ptr<char, void (*)(void *)> owner(text, free);
    return text ? text : "";
}

// ---- Lists of names

VN_Textlist *VN_textViewOpenDir(__VN_Dialog *dialog, const char *directory, const char *suffix,
                                VN_Textlist *old)
{
    // On this path the old list is not freed and the names on show stay as they are; only the
    // message changes.
    if (const char *reason = vn_directoryObstacle(directory)) {
        VN_setItemTitle(dialog, MESSAGE, reason);
        return nullptr;
    }
    VN_Textlist *list = VN_directoryGet(directory);
    vn_textMatchIconType(list, suffix);
    VN_setItemTitle(dialog, DIRECTORY, directory);
    // A negative count is shown as an empty list. The old list is freed only after the dialog has
    // received the new entries.
    VN_setTexview(dialog, NAMES, std::max(list->count, 0), list->entries);
    VN_textListDispose(&old);
    return list;
}

// Builds a new list of full paths from the selected entries whose kind is 0, and leaves the given
// list to the caller.
VN_Textlist *VN_textListCullUnselected(VN_Textlist *list, const char *directory)
{
    if (!list)
        return nullptr;
    std::vector<string> paths;
    for (int i = 0; i < list->count; ++i)
        if (list->entries[i].selected && !list->entries[i].kind)
            paths.push_back(takeText(VN_strAddDir(directory, list->entries[i].text)));
    return vn_textListOf(paths);
}

// ---- Icons

VN_IconFnTable *VN_iFnTab;
VN_RGB VN_backCol, VN_lineCol, VN_highCol;

void VN_setUpIconStuff()
{
    // The table doubles as the mark that the setup was done, so later calls leave the colours
    // alone too.
    if (VN_iFnTab)
        return;
    VN_iFnTab = static_cast<VN_IconFnTable *>(VN_calloc(1, sizeof(VN_IconFnTable)));
    // Kinds in this loop get a function for their value but no action; the directory entry below
    // gets an action but no value.
    for (int kind = VN_ICONTAG_FILE; kind < VN_ICONTAG_LEFT_OUT; ++kind)
        VN_iconFnTabAddEntry(VN_iFnTab, /*action=*/nullptr,
                             kind == VN_ICONTAG_PIC ? vn_pictIconStdValue : vn_fileIconStdValue, kind);
    VN_iconFnTabAddEntry(VN_iFnTab, VN_dirIconStdAction, nullptr, VN_ICONTAG_DIRECTORY);

    // Scales components from 0..255 to 0..1: 51 becomes 0.2.
    const auto colour = [](int red, int green, int blue) {
        return VN_RGB{float(red) / 255, float(green) / 255, float(blue) / 255};
    };
    VN_backCol = colour(VN_rgbDialLightR, VN_rgbDialLightG, VN_rgbDialLightB);
    VN_lineCol = colour(VN_rgbDialDarkR, VN_rgbDialDarkG, VN_rgbDialDarkB);
    VN_highCol = colour(VN_rgbDialHighR, VN_rgbDialHighG, VN_rgbDialHighB);
}

VN_Textlist *VN_textListFromSelectedIcons(VN_DirView *view)
{
    std::vector<string> paths;
    for (__VN_Icon *icon = vn_iconEnvFirstIcon(view->env); icon; icon = icon->next) {
        // Icons without a value function, or whose value is null or empty, add nothing to the
        // list.
        const string path = icon->selected && icon->value ? takeText(icon->value(icon)) : "";
        // With a filter the paths lose their suffix; without one they stay whole.
        if (!path.empty())
            paths.push_back(view->filter ? takeText(VN_strStripSuffix(path.c_str())) : path);
    }
    return vn_textListOf(paths);
}

// Shows the form that the AS_ICONS item asks for and hides the other. The result is the list of
// names now on show, which is null for icons.
VN_Textlist *VN_toggleView(__VN_Dialog *dialog, VN_DirView *view, VN_Textlist *list, char **directory)
{
    int asIcons = 0;
    VN_getStateItem(dialog, AS_ICONS, &asIcons);
    VN_scrollSetVisible(dialog, asIcons ? NAMES : ICONS, /*visible=*/0);
    VN_scrollSetVisible(dialog, asIcons ? ICONS : NAMES, /*visible=*/1);
    if (asIcons) {
        VN_setItemTitle(dialog, DIRECTORY, "");
        VN_dirViewOpen(dialog, ICONS, view);
        VN_dirViewOpenDir(view, *directory);
        return nullptr;
    }

    dirViewClose(view);
    // The names continue in the folder where the icon view ended, and the program's current
    // directory follows. Without such a folder, *directory stays as it was.
    if (view->currentDir) {
        VN_strSet(directory, view->currentDir);
        VN_strSet(&VN_cwd, view->currentDir);
    }
    VN_Textlist *names = VN_textViewOpenDir(dialog, *directory, view->filter, list);
    VN_dialDraw(dialog, VN_DIALOG_REDRAW);
    return names;
}

// ---- The dialog

static bool mayWrite(const string &path, const char *suffix)
{
    // The path comes without its suffix: "/a/b" with the suffix ".c" is checked as the file
    // "/a/b.c" in the folder "/a".
    const string folder = takeText(VN_strGetDir(path.c_str())), file = path + suffix;
    // Creating a file needs both write and search permission for its folder. An empty folder text
    // stands for the root.
    if (access(folder.empty() ? "/" : folder.c_str(), W_OK | X_OK) != 0) {
        VN_dialogRequest("No permission to write in this directory", folder.c_str(), "", "Ok");
        return false;
    }
    if (access(file.c_str(), F_OK) != 0)
        return true;
    if (access(file.c_str(), W_OK) != 0) {
        VN_dialogRequest("Cannot overwrite this file", file.c_str(), "", "Ok");
        return false;
    }
    string changeNote = vn_savedMeanwhile(file);
    // Each round remembers the state of the file before asking and compares it after a "Yes". If
    // the file changed in between, the question comes again with a note about who saved it. A
    // state of 0 ends the loop without a further question.
    while (const uint64_t askedState = vn_fileState(file)) {
        const char *first = "This file exists already", *second = file.c_str();
        if (!changeNote.empty()) {
            first = second;
            second = changeNote.c_str();
        }
        // The answers count from 0, so anything but "Yes" refuses.
        if (vn_dialogAskLoss(first, second, "Do you want to overwrite it?", "Yes", "No") != 0)
            return false;
        if (vn_fileState(file) == askedState)
            break;
        changeNote =
            vn_whoSaved(file) + ", while you were asked."; // the user's answer was about the former file
    }
    return true;
}

// checksWriting: the user confirms that an existing file is overwritten
static VN_Textlist *ask(__VN_Dialog *dialog, vn_FileView *files, bool checksWriting)
{
    files->show();
    for (;;) {
        VN_Event *event = VN_dialogHandleEvent(dialog);
        const bool isClick = event->type == VN_EVENT_DIALOG_ITEM;
        if (isClick && event->code == CANCEL)
            return nullptr;
        const bool isOk = isClick && event->code == OK;
        // A click on OK with a folder selected opens that folder and the loop goes on. A choice
        // made in the view itself skips this test, since isOk is false then.
        if ((files->handle(event) != vn_FileView::CHOSEN && !isOk) || (isOk && files->openSelectedFolder()))
            continue;
        VN_Textlist *chosen = files->chosenFiles();
        // Only the first path is checked, which is enough because the caller asks for the check
        // only when a single file can be chosen.
        if (!chosen || !checksWriting || mayWrite(chosen->entries[0].text, files->suffix()))
            return chosen;
        // After a refusal the dialog stays open, so the user can pick another name.
        VN_textListDispose(&chosen);
    }
}

VN_Textlist *VN_dialogGetMultiIconFileNamePath(const char *suffix, const char *startName, const char *prompt,
                                               const char *directory, int multiple, int, int checkWrite,
                                               const char *title)
{
    // A missing or unusable directory is reported before the dialog opens, and the caller gets
    // null, just as after Cancel.
    if (const char *reason = directory ? vn_directoryObstacle(directory) : "no directory") {
        vn_printMessage(VN_SEVERITY_ERROR, "%s: %s", directory ? directory : "", reason);
        return nullptr;
    }
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return nullptr;

    dialog->rgb = 1;
    VN_setTitle(dialog, title ? title : "Browser");
    VN_setItemTitle(dialog, PROMPT, prompt ? prompt : "Filename:");
    VN_setItemTitle(dialog, MESSAGE, "");
    VN_setTexed(dialog, NAME, startName ? startName : "Default");
    VN_Textlist *files = nullptr;
    {
        // The block ends the view before VN_dialogClose closes the dialog it was built on. If the
        // display goes, files is still null and the dialog is closed as usual.
        vn_FileView view(dialog, suffix, directory, multiple);
        try {
            files = ask(dialog, &view, checkWrite && !multiple);
        } catch (const gl::NoInput &) { // the display is gone
        }
    }
    VN_dialogClose(dialog);
    return files;
}

// Starts in the current directory and never asks about overwriting, as checkWrite is 0.
VN_Textlist *VN_dialogGetMultiIconFileName(const char *suffix, const char *startName, const char *prompt,
                                           int multiple, int)
{
    return VN_dialogGetMultiIconFileNamePath(suffix, startName, prompt, vn_currentDirectory().c_str(),
                                             multiple, /*unused=*/0, /*checkWrite=*/0, /*title=*/nullptr);
}

char *VN_dialogGetIconFileNamePath(const char *suffix, const char *startName, const char *prompt,
                                   const char *directory, int)
{
    VN_Textlist *files =
        VN_dialogGetMultiIconFileNamePath(suffix, startName, prompt, directory, /*multiple=*/0, /*unused=*/0,
                                          /*checkWrite=*/0, /*title=*/nullptr);
    // The path is copied because the list that holds it is freed next. The caller owns the copy,
    // and gets null if no file was chosen.
    char *path = files ? stringCopy(files->entries[0].text) : nullptr;
    VN_textListDispose(&files);
    return path;
}

char *VN_dialogGetIconFileName(const char *suffix, const char *startName, const char *prompt, int)
{
    return VN_dialogGetIconFileNamePath(suffix, startName, prompt, vn_currentDirectory().c_str());
}
