// Commands of the database manager on the files of elements: view them and their information, lock, share and delete
// them.

#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <sys/stat.h>
#include <time.h>
#include <unistd.h>

#include <algorithm>
#include <string>
#include <vector>

#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/dbdir/manager.h"
#include "core/database/dbdir/manager_messages.h"
#include "core/database/dbdir/write_lock.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/dialog/dialog.h"
#include "core/model/present_frame.h"
#include "core/picture/image.h"
#include "core/system/fileheader.h"
#include "core/system/textlist.h"
#include "dialogs/file_contents.h"
#include "dialogs/file_information.h"
#include "editor/database/dialogs.h"
#include "editor/database/dialogs/commands.h"
#include "editor/picture/screen_picture.h"
#include "editor/ui/canvas/play_box.h"
#include "editor/ui/dialog.h"
#include "editor/view/scene_viewer.h"
#include "sceneapi/database.h"
#include "sceneapi/element.h"
#include "sceneapi/property_table.h"
#include "sceneapi/scene.h"

using std::string;

// Collects the elements of the selected rows in row order. If there are none, it has already told
// the user, so callers can simply stop. The pointers still belong to the pane's list.
static std::vector<__VN_Elem *> selectedElements(const VN_DbPane &pane)
{
    std::vector<__VN_Elem *> selected;
    for (int i = 0; i < pane.rows->count; ++i) {
        const int index = int(pane.rows->entries[i].value);
        // A negative value is no index into elems, so it is ruled out before the value is used to
        // look anything up.
        if (pane.rows->entries[i].selected && index >= 0 && !vn_dbIsDirectory(pane.list(), index))
            selected.push_back(pane.list()->elems[index]);
    }
    if (selected.empty())
        pane.tell(VN_DBM_NOTHING_SELECTED);
    return selected;
}

// ---- View

namespace
{
// A second scene for as long as the object exists. The user's scene doesn't change.
class SecondScene
{
  public:
    // The scene is created only if the initialization succeeded. The destructor relies on exists
    // to destroy nothing that wasn't created.
    SecondScene() { exists = QLN_sceneInit() == 0 && QLN_sceneCreate(&scene) == 0; }
    ~SecondScene()
    {
        if (exists)
            QLN_sceneDestroy(&scene);
    }
    // A copy would destroy the same scene a second time.
    SecondScene(const SecondScene &) = delete;

    // Declared before the scene, so it is constructed before the scene is created and destroyed
    // after the destructor has destroyed the scene.
    const vn_BackToPresentFrame present;
    QLN_Scene scene;
    bool exists;
};
} // namespace

// Loads the element from the pane's database into the given scene, and returns false if either the
// database or the element fails to load. The scenes chapter loads a whole scene, the others a
// single model.
static bool load(const VN_DbPane &pane, const __VN_Elem *elem, const QLN_Scene &scene)
{
    int database = -1;
    if (QLN_databaseLoad(pane.db->path, &database))
        return false;
    const string name = elem->listNode->fullName;
    if (pane.chapter == chapters::scenes)
        return QLN_sceneLoad(&database, name.c_str(), &scene) == 0;
    // Models are loaded by file name, so "car" becomes "car.hrc".
    QLN_Elem model;
    return QLN_elementLoad(&database, &scene, (name + ".hrc").c_str(), &model) == 0;
}

// Shows a scene or model in the scene viewer.
static void showInViewer(const VN_DbPane &pane, const __VN_Elem *elem)
{
    const SecondScene secondScene;
    if (!secondScene.exists || !load(pane, elem, secondScene.scene))
        return pane.tell(string(elem->listNode->fullName) + " can't be read.");

    // The play box belongs to the user's scene. Its four values are kept here because the viewed
    // scene may replace them.
    int current, start, end, step;
    VN_getPlaybox(&current, &start, &end, &step);
    // The start is passed for the current frame too, so viewing begins at the first frame. Without
    // a play control the user's values stay in force.
    if (const QLN_PlayControl *playControl = qln_sceneGetPlayCtrl(&secondScene.scene))
        VN_setPlaybox(playControl->start, playControl->start, playControl->end, playControl->step);
    VN_playboxUpdate();
    VN_viewer(VN_elemDicts[secondScene.scene.dictIndex], /*callback=*/nullptr);
    // This only puts the values back. The caller updates the display after this function has
    // returned and the second scene is gone.
    VN_setPlaybox(current, start, end, step);
}

void vn_dbViewFiles(VN_DbPane &pane)
{
    for (const __VN_Elem *elem : selectedElements(pane)) {
        if (vn_dbIsShownInViewer(pane)) {
            showInViewer(pane, elem);
            VN_playboxUpdate(); // shows the frames of the open scene again
            continue;
        }
        const string path = pane.pathOf(elem);
        // The message shows the part after the last slash. Without a slash, npos + 1 wraps to 0
        // and the whole path is shown. A row for a folded sequence has a last frame above the
        // first, for example 1 and 24, and is shown as a sequence.
        if (!vn_dbNameIsPicture(path.c_str()) && !vn_isForeignImage(path.c_str()))
            pane.tell(path.substr(path.rfind('/') + 1) + " is no picture.");
        else if (elem->lastFrame > elem->firstFrame)
            vn_sequenceShow(path.c_str(), elem->lastFrame, /*pixelRatio=*/1);
        else
            vn_fileShow(path.c_str(), /*pixelRatio=*/1);
    }
}

// Reads the file as text. Binary files are converted by external programs.
static bool readContents(const VN_DbPane &pane, const __VN_Elem *elem, VN_Textlist **lines)
{
    char path[sizeof VN_dBWorkFname], converted[sizeof VN_dBWorkFname] = "";
    snprintf(path, sizeof path, "%s", pane.pathOf(elem).c_str());
    // When the pane shows plain files, they are read as they are, whatever the chapter.
    const bool isBinary = !pane.showsFiles() && !VN_dbIsChapterWithAsciiFile(pane.chapter, /*onRequest=*/0);
    if (isBinary && !VN_dbMFileBinary2Ascii(pane.chapter, path, converted, /*temporary=*/nullptr,
                                            /*converter=*/nullptr)) {
        vn_dbMRequest(VN_DBM_NOT_CONVERTIBLE, /*number1=*/0, /*number2=*/0, "");
        return false;
    }
    const bool isRead = VN_dbfileGetContents(path, /*stopAtEnd=*/0, lines);
    if (!isRead)
        vn_dbMRequest(VN_DBM_NO_CONVERTER, /*number1=*/0, /*number2=*/0, "");
    // The name is still empty if no conversion ran. Otherwise the converted file is removed even
    // when reading failed.
    if (converted[0])
        unlink(converted);
    return isRead;
}

// Shows one file: the first selected one that can be read. Those before it that fail are skipped
// after readContents has reported them.
void vn_dbShowContents(VN_DbPane &pane)
{
    for (const __VN_Elem *elem : selectedElements(pane)) {
        VN_Textlist *lines = nullptr;
        if (!readContents(pane, elem, &lines))
            continue;
        VN_scrollingMsgBoxId(lines, dialogs::file_contents::DIALOG,
                             (string("Contents of ") + elem->listNode->fullName).c_str(), /*title=*/nullptr);
        // The box has returned by now, so the lines are no longer needed.
        VN_textListDispose(&lines);
        return;
    }
}

static string timeText(time_t seconds)
{
    // This text remains if the time can't be converted to local time.
    char text[64] = "N/A";
    if (tm local; localtime_r(&seconds, &local))
        strftime(text, sizeof text, "%y/%m/%d %H:%M", &local);
    return text;
}

// The format must contain exactly one conversion for a double, such as %g, because the number is
// passed as a double. A result longer than 63 characters is cut.
static string numberText(const char *format, double number)
{
    char text[64];
    snprintf(text, sizeof text, format, number);
    return text;
}

void vn_dbShowFileInformation(VN_DbPane &pane)
{
    using enum dialogs::file_information::Item;
    const std::vector<__VN_Elem *> selected = selectedElements(pane);
    // The dialog is null both for an empty selection and when it can't be opened. Only the first
    // selected element is described.
    __VN_Dialog *dialog = selected.empty() ? nullptr : VN_dialogOpen(DIALOG);
    if (!dialog)
        return;

    const string path = pane.pathOf(selected[0]);
    struct stat status;
    const bool isThere = stat(path.c_str(), &status) == 0;
    // These values stand for an unknown kind and version, and remain if the file isn't opened.
    int magic = -1, isAscii = 0;
    float version = 0;
    // Only regular files are opened, since opening a pipe, for example, could block the editor.
    if (FILE *file = isThere && S_ISREG(status.st_mode) ? fopen(path.c_str(), "rbe") : nullptr) {
        magic = VN_dbFileReadMagic(file, &isAscii, &version);
        fclose(file);
    }
    // %g keeps six significant digits: 1234567 bytes are shown as "1234.57 K". Facts that stat
    // couldn't supply become "N/A".
    const std::pair<int, string> texts[] = {
        {KIND, VN_dbfileMagicType(magic)},
        {SIZE, isThere ? numberText("%g K", double(status.st_size) * 0.001) : "N/A"},
        {VERSION, version > 0 ? numberText("v%g", double(version)) : "N/A"},
        {READ, isThere ? timeText(status.st_atime) : "N/A"},
        {CHANGED, isThere ? timeText(status.st_mtime) : "N/A"}};
    for (const auto &[item, text] : texts)
        VN_setItemTitle(dialog, item, text.c_str());
    VN_setTexed(dialog, NAME, selected[0]->listNode->fullName);
    VN_setTexed(dialog, PATH, path.c_str());
    VN_dialogDraw(dialog);
    // Events other than OK are dropped, as the dialog only displays.
    while (VN_dialogGetEvent(dialog) != OK) {
    }
    VN_dialogClose(dialog);
}

// ---- Scenes that use the elements

void vn_dbSelectUnused(VN_DbPane &pane)
{
    VN_dbMFlagUnused(pane.db, pane.list(), /*progress=*/1);
    pane.show(/*readsAgain=*/false, /*keepsTop=*/true);
    const int count = pane.selectedCount();
    pane.tell(count == 0 ? "Scenes use all of them." : std::to_string(count) + " unused by any scene.");
}

// Looks up the scenes that use the first picked element and ignores further ones. The result is a
// message number, which vn_dbShowUsers passes on to the user.
int VN_dbMWhoUses(VN_DbInfo *db, VN_ElemDict *dict, VN_ElemList *list, VN_Textlist *picked, int)
{
    const __VN_Elem *wanted = nullptr;
    // The visit may go on after the first element, so later ones must not replace it.
    PickedFiles(picked, list).each([&](const __VN_Textnode *, const __VN_Elem *elem) {
        if (!wanted)
            wanted = elem;
    });
    if (!wanted)
        return VN_DBM_NOTHING_SELECTED;

    ScenesInList scenes;
    // Zero and negative results are both reported as no use.
    if (VN_dbfileCheckElement(db, list, &scenes.list, wanted->listNode->fullName, /*exact=*/1,
                              /*progress=*/1) <= 0)
        return VN_DBM_USED_BY_NO_SCENE;
    VN_dbMListElems(dict, &scenes.list, VN_DBM_LIST_USERS, list->name, "Who Uses");
    return VN_DBM_NOTHING_TO_TELL;
}

void vn_dbShowUsers(VN_DbPane &pane)
{
    pane.tell(VN_dbMWhoUses(pane.db, pane.dict, pane.list(), pane.rows));
}

// ---- Changes

void vn_dbDeleteFiles(VN_DbPane &pane)
{
    // Null is passed for plain files, which aren't part of the database.
    LockWhenWriting lock(pane.showsFiles() ? nullptr : pane.db);
    ScenesInList users;
    const int message = VN_dbMFilesDelete(pane.db, pane.dict, pane.list(), pane.chapter, pane.rows,
                                          /*sceneOnly=*/0, &users.list);
    // Ended here and not at the end of the scope, so that the lock isn't held while the results
    // are listed and the pane is shown again.
    lock.end();
    if (users.list.nbElems > 0)
        VN_dbMListElems(pane.dict, &users.list, VN_DBM_ALL_STILL_USED, pane.list()->name, "Delete");
    // The files on disk may have changed, so the list is read again. The message from the deletion
    // is told after that.
    pane.show(/*readsAgain=*/true, /*keepsTop=*/true);
    pane.tell(message);
}

void vn_dbToggleLocks(VN_DbPane &pane)
{
    const std::vector<__VN_Elem *> selected = selectedElements(pane);
    if (selected.empty())
        return;
    // In a database, write access is required before any lock is touched. For plain files,
    // failures show up file by file below.
    if (!pane.showsFiles() && !VN_dbDatabaseCheckAccess(pane.db, W_OK))
        return pane.tell("No access to lock files in this database...");

    bool isDone = true;
    for (__VN_Elem *row : selected) {
        // Decided once per row from the row's own element, so all its elements end up alike. If
        // that element is unlocked and others of the row are locked, all of them are to be locked.
        const bool locks = !vn_dbIsLocked(pane.list(), row);
        for (__VN_Elem *elem : vn_dbElementsOfRow(pane.list(), row)) {
            const string path = pane.pathOf(elem);
            // The call stands before isDone, so one failure doesn't keep the remaining files from
            // being tried.
            isDone = VN_dbSetFileLock(path.c_str(), locks) && isDone;
            // The mode is read back from the file, so the list shows what really holds even if the
            // change failed.
            elem->listNode->mode = VN_dbGetFileAccess(path.c_str());
        }
    }
    pane.selectElementsOfRows();
    // The modes in the list are already up to date, so reading it again isn't needed.
    pane.show(/*readsAgain=*/false, /*keepsTop=*/true);
    if (!isDone)
        pane.tell("Improper access to lock files here...");
}
