// Dialogs that reset, save and load whole setups, and set the folder for takes

#include <errno.h>
#include <stdlib.h>
#include <string.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>

#include "core/anim/always_evaluated.h"
#include "core/anim/updlist.h"
#include "core/channel/chn_take.h"
#include "core/channel/setup.h"
#include "core/database/chapters.h"
#include "core/database/playctrl.h"
#include "core/dialog/dialog.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/model_types.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/progress.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "dialogs/load_a_take.h"
#include "dialogs/record_takes.h"
#include "editor/database/chosen_file.h"
#include "editor/devices/channel.h"
#include "editor/devices/dialogs.h"
#include "editor/devices/take_load.h"
#include "editor/ui/dialog.h"
#include "editor/ui/file_browser.h"
#include "editor/ui/module.h"

// With ask 0 the reset happens without a question; otherwise only the answer 0 lets it go on. A
// null setup is accepted here and leaves nothing to do.
void VN_dialogChnReset(int ask)
{
    if (!vn_vantChn ||
        (ask && vn_dialogAskLoss("Do you really want to reset all?", "", "", "OK", "Cancel") != 0))
        return;
    vn_chnReset(*vn_vantChn);
}

// ---- Files

void VN_dialogChnSetupSave()
{
    // Has to come first, as the setup is dereferenced below without a check for null.
    VN_chnInitialisation();
    const auto chosen = vn_chooseElementPlace(chapters::channelSetups, "chn", "default");
    if (!chosen)
        return;
    if (vn_chnWriteSetup(chosen->file.c_str(), *vn_vantChn))
        VN_displayStatus("Channel setup saved.");
    else
        VN_displayStatusError("Cannot save the channel setup.");
}

static bool sameDrivers(const _vn_Chns &a, const _vn_Chns &b)
{
    // Order counts: the same drivers listed in another order are taken as different. Only names
    // and the number of dofs are compared, not the dofs themselves.
    return std::ranges::equal(a.drivers, b.drivers, [](const _vn_ChnDrv &one, const _vn_ChnDrv &other) {
        return one.name == other.name && one.dofs.size() == other.dofs.size();
    });
}

// Loads a setup. An invalid file changes nothing.
static bool load(const char *path, bool keepDrivers)
{
    // The file is read straight into the live setup, so this copy is both the way back if the
    // setup is refused and the source of the drivers to keep.
    const _vn_Chns former = *vn_vantChn;
    if (!vn_chnReadSetup(path, vn_vantChn, /*withDescriptions=*/!keepDrivers))
        return false;
    VN_chnUpdateItems(/*newOnly=*/0);
    // At least one driver has to be on. With keepDrivers the file must also list the drivers that
    // were there before: a file with two drivers is refused while the setup has three.
    if (std::ranges::any_of(vn_vantChn->drivers, &_vn_ChnDrv::on) &&
        (!keepDrivers || sameDrivers(former, *vn_vantChn))) {
        // Brings back the drivers as they were before reading, with their whole state. The new
        // items stay, which is why names and dof counts had to agree.
        if (keepDrivers)
            vn_vantChn->drivers = former.drivers;
        VN_displayStatus("Channel setup Loaded.");
        return true;
    }
    *vn_vantChn = former;
    VN_displayStatusError("Incompatible channel setup file");
    return false;
}

// Selects the driven objects, as runs only move selected objects.
static void selectDriven()
{
    VN_GrafList *list = vn_currentGrafList();
    // A second node can only join the first in a multiple selection, so that mode is switched on
    // when the second one is added and not before. For connections that drive A, A and B, the
    // first A is selected plainly, the second A is found selected already, and B switches the mode
    // on.
    bool isFirst = true;
    for (const channel_item_strct &connection : vn_vantChn->items) {
        __VN_GrafNode *node = connection.active ? vn_chnDrivenNode(connection) : nullptr;
        if (!node)
            continue;
        if (!vn_chnIsSelected(node)) {
            if (!isFirst && !list->multiSelect)
                VN_setMultiSelection(VN_motionRefreshMulti);
            VN_selectGrafnode(list, node, VN_ONLY_NODE);
        }
        isFirst = false;
    }
}

// Returns 1 only if a setup was loaded. A cancelled choice and a refused file both give 0 and
// leave the selection alone.
int VN_dialogChnSetupGet(int keepDrivers)
{
    VN_chnInitialisation();
    const auto chosen = vn_chooseElementFile(chapters::channelSetups, "chn");
    const bool loaded = chosen && load(chosen->file.c_str(), keepDrivers);
    if (loaded)
        selectDriven();
    return loaded;
}

// ---- The folder for takes

static bool isFolder(const std::string &path, int access)
{
    struct stat status;
    // If stat fails, the path goes on to access, whose errno then supplies the text of the
    // message, for example for a folder that doesn't exist.
    if (stat(path.c_str(), &status) == 0 && !S_ISDIR(status.st_mode)) {
        vn_printMessage(VN_SEVERITY_ERROR, "'%s' is not a directory", path.c_str());
        return false;
    }
    if (::access(path.c_str(), access) == 0)
        return true;
    vn_printMessage(VN_SEVERITY_ERROR, "Take directory '%s': %s", path.c_str(), strerror(errno));
    return false;
}

// Returns an empty string if nothing was chosen. The browser's C string belongs to the caller, so
// it is copied and then freed.
static std::string browse(__VN_Dialog *dialog, int item, const char *title)
{
    char *chosen =
        VN_dialogGetIconFileNamePath(nullptr, nullptr, title, vn_chnFirstWord(dialog, item).c_str());
    const std::string path = chosen ? chosen : "";
    free(chosen);
    return path;
}

// Gets directory, name and number from paths such as "/data/walk.CHD/TAKE.0007/...".
vn_TakeName vn_takeNameOfPath(const std::string &path)
{
    // The suffix must end the path or be followed by a slash. "/data/walk.CHDX" is therefore taken
    // as a plain directory, with the name "default" and number 1.
    const size_t end = path.find(".CHD");
    if (end == path.npos || (end + 4 < path.size() && path[end + 4] != '/'))
        return {path, "default", 1};
    // Searches backwards from the suffix, so slashes after it don't matter. In
    // "/data/walk.CHD/TAKE.0007" the suffix is at 10 and the slash at 5, which gives "/data",
    // "walk" and 7.
    const size_t slash = path.rfind('/', end);
    const size_t start = slash == path.npos ? 0 : slash + 1;
    int number = 0;
    // %d reads the padded number as decimal, so 0008 is 8. A path that ends at the suffix has no
    // number and asks vn_chnNextTake for one, kept at 1 or above.
    if (sscanf(path.c_str() + end, ".CHD/TAKE.%d", &number) != 1)
        number = std::max(1, vn_chnNextTake(path.substr(0, end + 4), /*first=*/1));
    // The slash is dropped from the directory except at the root: "/walk.CHD" gives "/", and
    // "walk.CHD" without a slash gives ".".
    return {start > 1    ? path.substr(0, start - 1)
            : start == 1 ? "/"
                         : ".",
            path.substr(start, end - start), number};
}

// Edits stay in the dialog's fields and in the local type until OK; Cancel leaves the setup and
// the file type as they were.
void VN_dialogChnTakeRecordSetup()
{
    using enum dialogs::record_takes::Item;
    VN_chnInitialisation();
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return;
    const auto show = [=](const vn_TakeName &take) {
        VN_setTexed(dialog, DIRECTORY, take.directory.c_str());
        VN_setTexed(dialog, NAME, take.name.c_str());
        VN_setTexed(dialog, NUMBER, std::to_string(take.number).c_str());
    };
    VN_ChnTakeFileType type = vn_chnSaveFileType;
    show({vn_vantChn->takeDirectory, vn_vantChn->takeName, vn_vantChn->takeNumber});
    VN_setStateItem(dialog, AS_TEXT, type != VN_CHNTAKE_BINARY);
    VN_setStateItem(dialog, AS_BINARY, type == VN_CHNTAKE_BINARY);
    VN_dialogDraw(dialog);

    int item;
    // OK only ends the loop if the folder can be written to. Otherwise isFolder has printed the
    // reason, and the dialog stays open for a correction.
    while ((item = VN_dialogGetEvent(dialog)) != CANCEL &&
           (item != OK || !isFolder(vn_chnFirstWord(dialog, DIRECTORY), W_OK))) {
        if (item == BROWSE) {
            if (const std::string path = browse(dialog, DIRECTORY, "Take Directory"); !path.empty())
                show(vn_takeNameOfPath(path));
        } else if (item == AS_TEXT || item == AS_BINARY) {
            type = item == AS_TEXT ? VN_CHNTAKE_ASCII : VN_CHNTAKE_BINARY;
            VN_setStateItem(dialog, AS_TEXT, item == AS_TEXT);
            VN_setStateItem(dialog, AS_BINARY, item == AS_BINARY);
        }
        VN_dialDraw(dialog, VN_DIALOG_REDRAW);
    }
    if (item == OK) {
        const std::string directory = vn_chnFirstWord(dialog, DIRECTORY),
                          name = vn_chnFirstWord(dialog, NAME);
        // Compared before the new values are stored. A last take is found by folder, name and
        // number together, so its number means nothing once one of the others changes; -1 stands
        // for none.
        if (directory != vn_vantChn->takeDirectory || name != vn_vantChn->takeName)
            vn_vantChn->lastTake = -1;
        vn_vantChn->takeDirectory = directory;
        vn_vantChn->takeName = name.empty() ? "default" : name;
        vn_vantChn->takeNumber = std::max(1, VN_getTexedLong(dialog, NUMBER));
        vn_chnSaveFileType = type;
    }
    VN_dialogClose(dialog);
}

// ---- Turn takes into keys

namespace
{
// Keeps the fields of the open dialog consistent while the user edits. The fields themselves hold
// folder and range, which folder(), from() and to() read back, so these work only until the dialog
// is closed. The setup is only read here; the caller stores the result after OK.
class TakeDialog
{
  public:
    using enum dialogs::load_a_take::Item;

    TakeDialog(__VN_Dialog *opened, const _vn_Chns &channels) : dialog(opened), setup(channels)
    {
        VN_setStateGhost(dialog, LENGTH, /*ghost=*/1);
        // Decided before showFolder, which reads it. The saved wish counts only if there is a last
        // take, since changing the recording folder sets lastTake to -1.
        usesLast = setup.loadsLastTake && setup.lastTake > 0;
        showFolder(setup.takePath);
        showRange(setup.takeFrom, setup.takeTo);
        if (usesLast)
            scan();
    }

    void handle(int item)
    {
        if (item == LAST_ONE) {
            usesLast = !usesLast && setup.lastTake > 0;
            showFolder(vn_chnFirstWord(dialog, FOLDER));
            scan();
        } else if (item == BROWSE) {
            if (const std::string path = browse(dialog, FOLDER, "Take Load Directory"); !path.empty()) {
                // Cleared before showFolder, which would otherwise show the path of the last take
                // instead of the chosen one.
                usesLast = false;
                const std::filesystem::path chosen = path; // a folder of takes, or a file in it
                // With an error code, is_regular_file doesn't throw; a path it can't examine is
                // shown as it is.
                std::error_code ignored;
                showFolder(std::filesystem::is_regular_file(chosen, ignored) ? chosen.parent_path().string()
                                                                             : path);
                scan();
            }
        } else if (item == RESCAN) {
            scan();
        } else if (item >= START && item < START + 3) { // the field, its arrows or its slider
            // A start moved past the end takes the end along, and the branch below does the
            // reverse. With start 3 and end 2, moving the start gives 3 to 3, moving the end 2 to
            // 2.
            showRange(from(), std::max(from(), to()));
        } else if (item >= END && item < END + 3) {
            showRange(std::min(from(), to()), to());
        }
    }

    std::string folder() const { return vn_chnFirstWord(dialog, FOLDER); }
    float from() const { return VN_getTexedFloat(dialog, START); }
    float to() const { return VN_getTexedFloat(dialog, END); }
    bool usesLast = false;

  private:
    void showFolder(const std::string &chosen)
    {
        VN_setStateItem(dialog, LAST_ONE, usesLast);
        VN_setTexed(dialog, FOLDER,
                    usesLast ? (vn_chnTakeFolder(setup) + "/" + vn_chnTakeName(setup.lastTake)).c_str()
                             : chosen.c_str());
    }

    void showRange(float start, float end)
    {
        vn_chnShowNumber(dialog, START, start, "%1.6f");
        vn_chnShowNumber(dialog, END, end, "%1.6f");
        vn_chnShowNumber(dialog, LENGTH, end - start, "%.3f");
    }

    // Sets the sliders' limits and the range to the whole take. If there is none at the folder,
    // the former range stays and the two locals are never read.
    void scan()
    {
        float start, end;
        if (!vn_chnTakeRange(setup, folder(), &start, &end))
            return;
        for (const int item : {START, END})
            VN_setSliderMinMaxf(dialog, item, start, end);
        showRange(start, end);
    }

    __VN_Dialog *const dialog;
    const _vn_Chns &setup;
};
} // namespace

void VN_dialogChnLoadTakeData()
{
    VN_chnInitialisation();
    __VN_Dialog *dialog = VN_dialogOpen(TakeDialog::DIALOG);
    if (!dialog)
        return;
    TakeDialog take(dialog, *vn_vantChn);
    VN_dialogDraw(dialog);
    int item;
    while ((item = VN_dialogGetEvent(dialog)) != TakeDialog::CANCEL &&
           (item != TakeDialog::OK || !isFolder(take.folder(), R_OK))) {
        take.handle(item);
        VN_dialDraw(dialog, VN_DIALOG_REDRAW);
    }
    // The fields are read before the dialog closes, as they exist only in it.
    if (item == TakeDialog::OK) {
        vn_vantChn->takePath = take.folder();
        vn_vantChn->loadsLastTake = take.usesLast;
        vn_vantChn->takeFrom = take.from();
        vn_vantChn->takeTo = take.to();
    }
    VN_dialogClose(dialog);
    if (item != TakeDialog::OK)
        return;
    vn_statusWork("Loading take, please wait...");
    if (vn_chnTakeToKeys(*vn_vantChn, vn_vantChn->takePath, vn_vantChn->takeFrom, vn_vantChn->takeTo))
        VN_displayStatus("Done loading take.");
    // Needs a name: a temporary would be gone before the update, while this object lasts to the
    // end of the function.
    const vn_AlwaysEvaluated evaluated;
    VN_sceneFrameUpdate(VN_frameCurrent); // loading the take evaluated other frames
}
