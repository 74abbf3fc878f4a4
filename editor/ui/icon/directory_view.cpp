// Shows a directory in an item of a dialog: its folders and files as icons

#include <stdlib.h>
#include <string.h>

#include <algorithm>
#include <string>

#include "core/dialog/dialog.h"
#include "core/system/alloc.h"
#include "core/system/event.h"
#include "core/system/text.h"
#include "core/system/textlist.h"
#include "editor/devices/tablet.h"
#include "editor/ui/event.h"
#include "editor/ui/icon/environment.h"

// ---- Kinds of files

static VN_Icontag kindOf(const char *suffix)
{
    // Suffixes are compared with their dot and by exact case: ".t3D" is found, but ".t3d" falls
    // through to VN_ICONTAG_FILE.
    static constexpr struct {
        const char *suffix;
        VN_Icontag kind;
    } kinds[] = {{".hrc", VN_ICONTAG_HRC}, {".mdl", VN_ICONTAG_MDL},   {".mtr", VN_ICONTAG_MTR},
                 {".scn", VN_ICONTAG_SCN}, {".spl", VN_ICONTAG_SPL},   {".pic", VN_ICONTAG_PIC},
                 {".t3D", VN_ICONTAG_T3D}, {".txt", VN_ICONTAG_TXT},   {".shp", VN_ICONTAG_SHP},
                 {".pal", VN_ICONTAG_PAL}, {".path", VN_ICONTAG_PATH}, {".col", VN_ICONTAG_COL}};
    for (const auto &known : kinds)
        if (strcmp(known.suffix, suffix) == 0)
            return known.kind;
    return VN_ICONTAG_FILE;
}

// Sets the VN_Icontag of each entry, and removes entries that don't match the filter.
static void filterEntries(VN_Textlist *list, const char *filter)
{
    // Kept entries move forward within the same array. `kept` never passes `i`, so no unread entry
    // is overwritten.
    int kept = 0;
    for (int i = 0; i < list->count; ++i) {
        __VN_Textnode &entry = list->entries[i];
        // Only the last dot counts: "a.b.pic" has the suffix ".pic". A name without a dot has "".
        const char *dot = strrchr(entry.text, '.'), *suffix = dot ? dot : "";
        if (entry.kind) {
            entry.kind = VN_ICONTAG_DIRECTORY;
        } else if (!filter || strcmp(filter, suffix) == 0) {
            entry.kind = kindOf(suffix);
        } else {
            // The list loses this entry, so its text is freed here.
            free(entry.text);
            continue;
        }
        list->entries[kept++] = entry;
    }
    // A negative count, which marks an unreadable directory, is left as it is.
    if (list->count <= 0)
        return;
    // The slots behind the kept entries still hold old text pointers. With 5 entries and 3 kept,
    // slots 3 and 4 are cleared, so no text is referred to twice.
    std::fill(list->entries + kept, list->entries + list->count, __VN_Textnode{});
    list->count = kept;
}

void vn_textMatchIconType(VN_Textlist *list, const char *filter)
{
    filterEntries(list, filter);
    for (int i = 0; i < list->count; ++i) {
        __VN_Textnode &entry = list->entries[i];
        // The meaning of 0 turns round here. VN_ICONTAG_DIRECTORY is 0, but in lists of names a
        // directory has 1 and a file 0. The test below already uses the new meaning.
        entry.kind = entry.kind == VN_ICONTAG_DIRECTORY;
        // A file that passed a non-empty filter has a dot, because the match began at its last
        // dot. Without such a filter strrchr could return null.
        if (filter && *filter && !entry.kind)
            *strrchr(entry.text, '.') = '\0';
    }
}

// ---- The view

VN_DirView *VN_dirViewMake(__VN_Dialog *dialog, int item, const char *filter, VN_IconFnTable *table,
                           VN_RGB background, VN_RGB foreground, VN_RGB highlight, void *userData)
{
    // Items are numbered from 1 to nitems.
    if (!dialog || item < 1 || item > dialog->nitems)
        return nullptr;
    auto *view = static_cast<VN_DirView *>(VN_calloc(1, sizeof(VN_DirView)));
    if (!view)
        return nullptr;
    const VN_Scroll &box = dialog->item(item);
    *view = {nullptr, stringCopy(filter), nullptr, table, userData};
    // The view is passed as the userData of the window, which hands it to the icons' actions; a
    // double click on a folder can thus open it in this view.
    view->env = vn_iconEnvMake("", {box.x1, box.x2, box.y1, box.y2}, background, foreground, highlight, view);
    return view;
}

int VN_dirViewOpen(__VN_Dialog *dialog, int item, VN_DirView *view)
{
    return view ? vn_iconEnvOpen(dialog, item, view->env) : -1;
}

void dirViewClose(VN_DirView *view)
{
    if (view)
        vn_iconEnvClose(view->env);
}

void VN_dirViewFree(VN_DirView **view)
{
    if (!view || !*view)
        return;
    // The function table and the view's userData are not owned, so they are not freed here.
    vn_iconEnvFree(&(*view)->env);
    free((*view)->currentDir);
    free((*view)->filter);
    free(*view);
    *view = nullptr;
}

void VN_dirViewDraw(VN_DirView *view)
{
    if (view)
        VN_iconEnvDraw(view->env);
}

__VN_Icon *VN_dirViewHandleEvent(VN_DirView *view, VN_Event *event)
{
    if (!view)
        return nullptr;
    // The old message is removed before the event is handled, so that a message set by opening a
    // folder during the event can stay.
    VN_iconEnvSetMsg(view->env, /*text=*/nullptr);
    return vn_iconEnvHandleEvent(view->env, event);
}

// ---- Reading

static bool isInterrupted()
{
    // With an active tablet the middle button alone stops the reading; otherwise all three buttons
    // must be held.
    const bool isMiddleHeld = vn_isPressed(gl::MIDDLEMOUSE);
    return VN_tabletActive ? isMiddleHeld
                           : isMiddleHeld && vn_isPressed(gl::LEFTMOUSE) && vn_isPressed(gl::RIGHTMOUSE);
}

static __VN_Icon *newIcon(const VN_DirView *view, const std::string &path, int kind)
{
    const VN_IconActionFunc action = vn_iconFnTabGetAction(view->fnTable, kind);
    const VN_IconValueFunc value = vn_iconFnTabGetValue(view->fnTable, kind);
    if (kind == VN_ICONTAG_DIRECTORY)
        return vn_dirIconMake(path.c_str(), action, value);
    if (kind != VN_ICONTAG_PIC)
        return vn_fileIconMake(path.c_str(), kind, action, value, view->filter);
    // With a filter, a picture is first offered to the sequences already in the window. If one
    // takes it, null is returned and readIcons adds no icon. Without a filter each picture gets
    // its own icon.
    return view->filter && vn_pictIconAddToSeq(path.c_str(), view->env)
               ? nullptr
               : vn_pictIconMake(path.c_str(), action, value, view->filter);
}

// Returns false if the user stops the reading. Pictures are large, and there may be thousands.
static bool readIcons(const VN_DirView *view, const std::string &directory, const VN_Textlist *list)
{
    __VN_IconEnv *env = view->env;
    for (int i = 0; i < list->count; ++i) {
        const __VN_Textnode &entry = list->entries[i];
        // This is tested before each entry, so the icons made so far remain when the user stops.
        if (isInterrupted())
            return false;
        VN_iconEnvSetMsg(env, (std::string("Reading ") + entry.text).c_str());
        vn_iconEnvDrawSoon(env);
        // The slash is added only where it is missing: "/" and "a" give "/a", "/x" and "a" give
        // "/x/a".
        __VN_Icon *icon =
            newIcon(view, directory + (directory.ends_with('/') ? "" : "/") + entry.text, entry.kind);
        if (!icon)
            continue;
        // Adding at the tail keeps the order of the list. Each icon is placed at once, so a
        // drawing during the reading shows it in its row.
        vn_iconAddToEnvTail(icon, env);
        vn_iconEnvTidyIcon(env, icon);
    }
    return true;
}

int VN_dirViewOpenDir(VN_DirView *view, const char *path)
{
    if (!view || !path)
        return -1;
    __VN_IconEnv *env = view->env;
    // This test comes before any icon is freed, so after a failure the old directory stays and
    // only the message changes.
    if (const char *reason = vn_directoryObstacle(path)) {
        VN_iconEnvSetMsg(env, (std::string(reason) + " : " + path).c_str());
        VN_iconEnvDraw(env);
        return -1;
    }

    const std::string directory = path; // a copy: `path` may belong to the view or an icon freed now
    vn_iconEnvFreeIcons(env);
    // The place for the next icon goes back to the start; otherwise the new icons would follow the
    // positions of the freed ones.
    vn_iconEnvInitTidy(env);
    vn_iconEnvSetName(env, directory.c_str());
    VN_strSet(&view->currentDir, directory.c_str());
    // The empty window with the new name is drawn before the reading, which can take long.
    VN_iconEnvDraw(env);

    VN_Textlist *list = VN_directoryGet(directory.c_str());
    filterEntries(list, view->filter);
    const bool isWhole = readIcons(view, directory, list);
    VN_textListDispose(&list);
    VN_iconEnvSetMsg(env, isWhole ? nullptr : "INTERRUPT! Not all files read.");
    VN_iconEnvDraw(env);
    if (!isWhole) {
        // The buttons that stopped the reading are still held. Waiting for their release and then
        // emptying the event queue keeps them from being taken for clicks on the icons.
        while (vn_buttonHeld())
            gl::gsync();
        gl::qreset();
    }
    return 1;
}
