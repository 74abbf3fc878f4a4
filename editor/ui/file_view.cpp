/*
 * Lets the user go through directories in a dialog, as icons or as names, and turns clicks and
 * typed text into paths. Events enter through handle, which puts the name of a clicked file into
 * the item NAME; path() later builds the whole path from that item. The two views keep separate
 * directories, `listed` for names and view->currentDir for icons, and the item AS_ICONS decides
 * which one counts. Opening another directory replaces `names`, so references to its entries end
 * there.
 */
#include "editor/ui/file_view.h"

#include <stdlib.h>
#include <string.h>

#include <filesystem>
#include <memory>

#include "core/dialog/items.h"
#include "core/dialog/typed_text.h"
#include "core/system/alloc.h"
#include "core/system/event.h"
#include "core/system/latin.h"
#include "core/system/process.h"
#include "core/system/text.h"
#include "core/system/textlist.h"
#include "dialogs/browser.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/event.h"
#include "editor/ui/file_browser.h"
#include "editor/ui/icon.h"

using std::string;

using enum dialogs::browser::Item; // other dialogs with such a view have the same numbers

// Frees the text and returns a copy.
static string takeText(char *text)
{
    // The owner frees the text after the return value has been copied from it. Null gives "".
    const std::unique_ptr<char, void (*)(void *)> owner(text, free);
    return text ? text : "";
}

static bool isFolder(const __VN_Textnode &entry)
{
    return entry.kind != 0;
}

vn_FileView::vn_FileView(__VN_Dialog *shown, const char *suffix, const char *start, bool multiple)
    : dialog(shown), listed(stringCopy(start)), isMultiple(multiple)
{
    // This must come first: it fills VN_iFnTab and the colours that are passed to the view below.
    VN_setUpIconStuff();
    // "all" and "" become a null filter, so the other methods need only test view->filter.
    const bool isFilter = suffix && *suffix && strcmp(suffix, "all") != 0;
    view = VN_dirViewMake(dialog, ICONS, isFilter ? suffix : nullptr, VN_iFnTab, VN_backCol, VN_lineCol,
                          VN_highCol, /*userData=*/nullptr);
    if (isMultiple)
        VN_iconEnvSetMultiSelection(view->env);
    if (auto *list = vn_dataOf<VN_TextView>(dialog, NAMES))
        list->multiSelect = isMultiple;
}

vn_FileView::~vn_FileView()
{
    // directory() reads both the view and `listed`, so this comes before they are freed.
    VN_strSet(&VN_cwd, directory().c_str());
    // The item lets go of the entries before the list that owns them is disposed of.
    VN_setTexview(dialog, NAMES, /*count=*/0, /*entries=*/nullptr);
    VN_textListDispose(&names);
    VN_dirViewFree(&view);
    free(listed);
    for (const int item : {ICONS, NAMES}) // the dialog's record is used again when it opens next
        VN_scrollSetVisible(dialog, item, /*visible=*/1);
}

const char *vn_FileView::suffix() const
{
    return view->filter ? view->filter : "";
}

bool vn_FileView::showsIcons() const
{
    int asIcons = 0;
    VN_getStateItem(dialog, AS_ICONS, &asIcons);
    return asIcons != 0;
}

// Shows icons or names, as the item AS_ICONS says.
void vn_FileView::showIconsOrNames()
{
    // VN_toggleView disposes of the old list itself when it returns a new one. Null means that
    // `names` is still valid and must be kept.
    if (VN_Textlist *list = VN_toggleView(dialog, view, names, &listed))
        names = list;
}

void vn_FileView::show()
{
    // The unused view is hidden before drawing. The icon window can only be opened over a dialog
    // that is already drawn, so showIconsOrNames comes last.
    VN_scrollSetVisible(dialog, showsIcons() ? NAMES : ICONS, /*visible=*/0);
    VN_dialogDraw(dialog);
    showIconsOrNames();
}

void vn_FileView::showAgain()
{
    if (showsIcons())
        VN_dirViewOpen(dialog, ICONS, view);
}

void vn_FileView::setName(const string &path)
{
    VN_setTexed(dialog, NAME, VN_shortName(path.c_str()));
}

void vn_FileView::openListed(const char *folder)
{
    // A relative folder is joined to `listed`: "/a" and "b" give "/a/b". `folder` may be a text in
    // `names`, which the next call disposes of, so only the copy in `path` is used afterwards.
    char *path = *folder == '/' ? stringCopy(folder) : VN_pathNameNew(stringCopy(listed), stringCopy(folder));
    if (VN_Textlist *list = VN_textViewOpenDir(dialog, path, view->filter, names)) {
        names = list;
        VN_strSet(&listed, path);
        VN_setItemTitle(dialog, MESSAGE, "");
    }
    free(path);
}

// A typed name without a slash is taken for a file, even if a folder has the same name.
bool vn_FileView::openTyped()
{
    const string typed = vn_typedText(dialog, NAME), folder = path();
    std::error_code unknown;
    // With the error code, a path that can't be examined counts as no directory instead of
    // throwing.
    if (typed.find('/') == typed.npos || !std::filesystem::is_directory(folder, unknown))
        return false;
    if (showsIcons())
        VN_dirViewOpenDir(view, folder.c_str());
    else
        openListed(folder.c_str());
    VN_setTexed(dialog, NAME, "");
    return true;
}

bool vn_FileView::openSelectedFolder()
{
    if (openTyped())
        return true;
    // The text differs from the one kept when the folder was clicked, so the user has typed since,
    // and the name wins. For example, "a" at the click and "b" now returns false, and the folder
    // stays closed.
    if (nameBefore != vn_typedText(dialog, NAME))
        return false;
    if (showsIcons()) {
        __VN_Icon *icon = vn_iconEnvFirstIcon(view->env);
        // Selected files are passed over; the first selected folder in the list is taken.
        while (icon && !(icon->selected && icon->kind == VN_ICONTAG_DIRECTORY))
            icon = icon->next;
        if (icon)
            VN_dirIconStdAction(icon, view);
        return icon != nullptr;
    }
    for (int row = 0; names && row < names->count; ++row)
        if (names->entries[row].selected && isFolder(names->entries[row])) {
            // openListed may replace `names`, so the loop must end here.
            openListed(names->entries[row].text);
            return true;
        }
    return false;
}

vn_FileView::Answer vn_FileView::clickName(const VN_Event *event)
{
    const int row = event->x;
    // `names` is null until names are first shown, and a click can fall outside the rows.
    if (!names || row < 0 || row >= names->count)
        return NOTHING;
    const bool isDouble = event->type == VN_EVENT_DIALOG_DOUBLE;
    const __VN_Textnode &entry = names->entries[row];
    if (!isFolder(entry)) {
        setName(entry.text);
        // With shift held, a double click only names the file and doesn't finish the choice.
        return isDouble && !vn_shiftHeld() ? CHOSEN : NAMED;
    }
    // The text is kept before the folder opens, for the comparison in openSelectedFolder. `entry`
    // must not be used after openListed.
    nameBefore = vn_typedText(dialog, NAME);
    if (isDouble)
        openListed(entry.text);
    return NOTHING;
}

vn_FileView::Answer vn_FileView::clickIcon(VN_Event *event)
{
    const bool isDouble = event->type == VN_EVENT_DIALOG_DOUBLE;
    __VN_Icon *icon = VN_dirViewHandleEvent(view, event);
    // An icon without a value function gives "" and ends as NOTHING, but for a folder the text of
    // NAME is still remembered.
    const string path = icon && icon->value ? takeText(icon->value(icon)) : "";
    if (icon && icon->kind == VN_ICONTAG_DIRECTORY)
        nameBefore = vn_typedText(dialog, NAME);
    if (path.empty())
        return NOTHING;
    setName(view->filter ? takeText(VN_strStripSuffix(path.c_str())) : path);
    return isDouble ? CHOSEN : NAMED;
}

vn_FileView::Answer vn_FileView::handle(VN_Event *event)
{
    if (event->type != VN_EVENT_DIALOG_ITEM && event->type != VN_EVENT_DIALOG_DOUBLE)
        return NOTHING;
    switch (event->code) {
    case ICONS:
        return clickIcon(event);
    case NAMES:
        return clickName(event);
    case AS_ICONS:
        // The state is switched first, because showIconsOrNames reads it to choose the view.
        VN_setStateItem(dialog, AS_ICONS, !showsIcons());
        showIconsOrNames();
        return NOTHING;
    default:
        return NOTHING;
    }
}

string vn_FileView::directory() const
{
    // currentDir is null until the icons have opened a directory; until then `listed` is the
    // answer.
    return showsIcons() && view->currentDir ? view->currentDir : listed;
}

string vn_FileView::path() const
{
    string name = vn_typedText(dialog, NAME);
    // A suffix that the user typed is cut off: with the filter ".pic", "a.pic" and "a" both become
    // "a".
    if (view->filter && name.ends_with(view->filter))
        name.resize(name.size() - strlen(view->filter));
    if (!name.empty() && name[0] != '/')
        name = takeText(VN_strAddDir(directory().c_str(), name.c_str()));
    return VN_diskPath(name, suffix());
}

// Several files can only be selected in the list; a single one can also be typed.
VN_Textlist *vn_FileView::chosenFiles() const
{
    // Marked files win over the typed name. If none is marked, the empty list is disposed of and
    // the name in NAME is used.
    if (isMultiple) {
        VN_Textlist *marked =
            showsIcons() ? VN_textListFromSelectedIcons(view) : VN_textListCullUnselected(names, listed);
        if (marked && marked->count > 0)
            return marked;
        VN_textListDispose(&marked);
    }
    const string named = path();
    return named.empty() ? nullptr : vn_textListOf({named});
}

string vn_currentDirectory()
{
    if (VN_cwd && !vn_directoryObstacle(VN_cwd))
        return VN_cwd;
    // A failure gives an empty path instead of an exception, and then "." is returned.
    std::error_code unknown;
    const string current = std::filesystem::current_path(unknown);
    return current.empty() ? "." : current;
}
