// Dialogs for the drivers of a scene: they add, replace and switch drivers, and show their settings, channels and
// connections.

#include <stdlib.h>

#include <algorithm>

#include "core/channel/setup.h"
#include "core/dialog/dialog.h"
#include "core/dialog/typed_text.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/model_types.h"
#include "core/model/view.h"
#include "core/opensyst/custom_effect.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "dialogs/channel_calibration.h"
#include "dialogs/channel_driver_settings.h"
#include "dialogs/channel_drivers.h"
#include "editor/devices/dialogs.h"
#include "editor/effects/custom_effect.h"
#include "editor/ui/dialog.h"
#include "editor/ui/file_browser.h"
#include "editor/ui/text_rows.h"

// Yields the first run of characters without blanks, or "" when the field is empty or all blanks.
// For "  ab cd" the word starts at 2 and ends at 4, so two characters are taken. If no blank
// follows the word, the search gives npos and the length stays far larger than the rest, so substr
// takes everything up to the end.
std::string vn_chnFirstWord(__VN_Dialog *dialog, int item)
{
    const std::string text = vn_typedText(dialog, item);
    const size_t start = text.find_first_not_of(" \t");
    return start == text.npos ? "" : text.substr(start, text.find_first_of(" \t", start) - start);
}

// The format must expect one double. Text beyond 63 characters is cut by snprintf.
void vn_chnShowNumber(__VN_Dialog *dialog, int item, float value, const char *format)
{
    char text[64];
    snprintf(text, sizeof text, format, double(value));
    VN_setTexed(dialog, item, text);
}

// ---- Mode and machine of a driver

static void showAvailable(__VN_Dialog *dialog, VN_ChnRunMode mode, VN_ChnRemote remote)
{
    using enum dialogs::channel_driver_settings::Item;
    for (const int item : {FREQUENCY, UNIT})
        VN_setStateGhost(dialog, item, mode != VN_CHN_FREQUENCY);
    for (const int item : {HOST_LABEL, HOST})
        VN_setStateGhost(dialog, item, remote == VN_CHN_LOCAL);
    for (const int item : {DIRECTORY_LABEL, DIRECTORY})
        VN_setStateGhost(dialog, item, remote != VN_CHN_OTHER_MACHINE);
    // Relies on the three mode items being numbered in the order of VN_ChnRunMode: mode 2 marks
    // the item SYNCED + 2. editSettings subtracts SYNCED to get the mode back, so a change in
    // either enumeration must be matched in the other.
    for (const int item : {SYNCED, FREE, AT_FREQUENCY})
        VN_setStateItem(dialog, item, item == SYNCED + int(mode));
    VN_setStateItem(dialog, REMOTE, remote == VN_CHN_OTHER_MACHINE);
    VN_setStateItem(dialog, BROADCAST, remote == VN_CHN_BROADCAST);
}

// Mode and machine are held in local variables and the text fields are read on OK only, so that
// cancelling leaves the driver as it was.
static void editSettings(_vn_ChnDrv *driver)
{
    using enum dialogs::channel_driver_settings::Item;
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return;
    VN_ChnRunMode mode = driver->runMode;
    VN_ChnRemote remote = driver->remote;
    vn_chnShowNumber(dialog, FREQUENCY, driver->frequency, "%.4f");
    VN_setTexed(dialog, HOST, driver->remoteHost.c_str());
    VN_setTexed(dialog, DIRECTORY, driver->remoteDirectory.c_str());
    showAvailable(dialog, mode, remote);
    VN_dialogDraw(dialog);

    int item;
    while ((item = VN_dialogGetEvent(dialog)) != OK && item != CANCEL) {
        // The two machine items exclude each other because both write the one variable: with
        // REMOTE marked, a click on BROADCAST moves the mark there, and a second click on
        // BROADCAST returns to local. Other items change nothing that needs redrawing.
        if (item >= SYNCED && item <= AT_FREQUENCY)
            mode = VN_ChnRunMode(item - SYNCED);
        else if (item == REMOTE)
            remote = remote == VN_CHN_OTHER_MACHINE ? VN_CHN_LOCAL : VN_CHN_OTHER_MACHINE;
        else if (item == BROADCAST)
            remote = remote == VN_CHN_BROADCAST ? VN_CHN_LOCAL : VN_CHN_BROADCAST;
        else
            continue;
        showAvailable(dialog, mode, remote);
        VN_dialDraw(dialog, VN_DIALOG_REDRAW);
    }
    if (item == OK) {
        const float frequency = VN_getTexedFloat(dialog, FREQUENCY);
        driver->runMode = mode;
        // Zero and negative numbers are replaced by 10, so a driver never gets a frequency from
        // here that is not positive.
        driver->frequency = frequency > 0 ? frequency : 10;
        driver->remote = remote;
        driver->remoteHost = vn_chnFirstWord(dialog, HOST);
        driver->remoteDirectory = vn_chnFirstWord(dialog, DIRECTORY);
    }
    VN_dialogClose(dialog);
}

static void calibrate(_vn_ChnDof *dof)
{
    using enum dialogs::channel_calibration::Item;
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return;
    // One table serves both directions: it fills the fields now and takes the numbers back on OK.
    // The pointers lead straight into the channel, which therefore must not move while the dialog
    // is open.
    const std::pair<int, float *> numbers[] = {
        {OFFSET, &dof->offset}, {SCALE, &dof->scale}, {MINIMUM, &dof->min}, {MAXIMUM, &dof->max}};
    for (const auto &[field, number] : numbers)
        vn_chnShowNumber(dialog, field, *number, "%1.6f");
    int on = dof->on;
    VN_setStateItem(dialog, ON, on);
    VN_dialogDraw(dialog);

    int item;
    while ((item = VN_dialogGetEvent(dialog)) != OK && item != CANCEL)
        if (item == ON)
            VN_setStateItem(dialog, ON, on = !on);
    if (item == OK) {
        for (const auto &[field, number] : numbers)
            *number = VN_getTexedFloat(dialog, field);
        // Needs both new limits, so it follows the loop. A maximum below the minimum is raised to
        // it: 2 and 1 become 2 and 2.
        dof->max = std::max(dof->min, dof->max);
        dof->on = on;
    }
    VN_dialogClose(dialog);
}

// ---- Rows

static std::string padded(std::string text, size_t width)
{
    // Text that is longer than the width stays whole; callers that need a fixed column must
    // shorten it themselves.
    text.resize(std::max(text.size(), width), ' ');
    return text;
}

// The result has at most 9 characters, the column width in the driver row: a number longer than 5
// characters is cut and marked, so 59.9401 becomes "59.94+ Hz", while 29.97 is shown whole. A
// synchronised driver gets an empty text.
static std::string modeText(const _vn_ChnDrv &driver)
{
    if (driver.runMode != VN_CHN_FREQUENCY)
        return driver.runMode == VN_CHN_FREE ? "FreeRun" : "";
    char number[32];
    snprintf(number, sizeof number, "%g", driver.frequency);
    const std::string text = number;
    return (text.size() > 5 ? text.substr(0, 5) + "+" : text) + " Hz";
}

static std::string machineText(const _vn_ChnDrv &driver)
{
    if (driver.remote == VN_CHN_LOCAL)
        return "Local";
    const std::string &host = driver.remoteHost;
    // Host names of up to 10 characters are shown whole; longer ones keep 8 characters and two
    // dots, so the text never exceeds 10: "renderhost01" becomes "renderho..".
    const std::string shown = host.empty() ? "???" : host.size() < 11 ? host : host.substr(0, 8) + "..";
    return driver.remote == VN_CHN_BROADCAST ? "<" + shown + ">" : "(" + shown + ")";
}

std::string vn_chnDriverRow(const _vn_Chns &setup, int index)
{
    const _vn_ChnDrv &driver = setup.drivers[size_t(index)];
    const auto isSupported = [&](int type) {
        return std::ranges::any_of(driver.dofs, [=](const _vn_ChnDof &dof) { return dof.type == type; });
    };
    const std::string kind =
        std::string(isSupported(VN_CHN_INPUT) ? "I" : "") + (isSupported(VN_CHN_OUTPUT) ? "O" : "");
    // The state and the type take 5 characters each and the name at most 20, which leaves at least
    // two blanks before the mode at column 32.
    return padded(padded(driver.on ? "on" : "off", 5) + padded(kind.empty() ? "No" : kind, 5) +
                      vn_chnDriverName(setup, index).substr(0, 20),
                  32) +
           padded(modeText(driver), 9) + " " + machineText(driver);
}

static std::string channelRow(const _vn_Chns &setup, int driver, int number)
{
    const _vn_ChnDof &dof = setup.drivers[size_t(driver)].dofs[size_t(number)];
    char row[120];
    // The label is asked for with the same limit, 29, as its column has here; change both
    // together. The temporary string lives until snprintf has returned.
    snprintf(row, sizeof row, "%-4s %-4s %-29s %-6.3f %-.3f", dof.on ? "on" : "off",
             dof.type == VN_CHN_INPUT    ? "I"
             : dof.type == VN_CHN_OUTPUT ? "O"
                                         : "NONE",
             vn_chnLabel(setup, driver, number, 29).c_str(), dof.offset, dof.scale);
    return row;
}

static std::string connectionRow(const channel_item_strct &connection)
{
    const vn_ChnFormula &formula = connection.formula;
    // "off" also stands for a connection that is switched on but not valid, so vn_chnValidate has
    // to run before the rows are made.
    return padded(connection.active && connection.valid ? "on" : "off", 5) +
           padded(vn_chnShortText(formula, formula.source(), 26), 26) + " -> " +
           vn_chnShortText(formula, formula.target(), 19);
}

// ---- All drivers

namespace
{
// Lets the user edit the setup in place: each event goes to handle, which changes the setup or the
// selection, and then show rebuilds the three lists from it. Nothing is undone here on cancel; the
// caller has to restore the setup when run returns false.
class DriverDialog
{
  public:
    DriverDialog(__VN_Dialog *opened, _vn_Chns &channels)
        : dialog(opened), setup(channels), drivers(opened, DRIVERS), channels(opened, CHANNELS),
          connections(opened, CONNECTIONS)
    {
    }

    // Returns false if cancelled.
    bool run()
    {
        show();
        VN_dialogDraw(dialog);
        int item;
        while ((item = VN_dialogGetEvent(dialog)) != OK && item != CANCEL) {
            if (item <= 0)
                continue;
            // The event type is read before handle runs, since handle can open further dialogs
            // with event loops of their own.
            handle(item, VN_activeDialEvent->type == VN_EVENT_DIALOG_DOUBLE);
            show();
            VN_dialDraw(dialog, VN_DIALOG_REDRAW);
        }
        return item == OK;
    }

  private:
    using enum dialogs::channel_drivers::Item;

    bool hasDriver() const { return driver >= 0 && driver < int(setup.drivers.size()); }

    void show()
    {
        std::vector<std::string> rows;
        for (int i = 0; i < int(setup.drivers.size()); ++i)
            rows.push_back(vn_chnDriverRow(setup, i));
        drivers.set(std::move(rows));
        drivers.mark([this](int row) { return row == driver; });

        // Without a selected driver the channels of all drivers are listed, so a row number is not
        // a channel number. With two drivers of two channels each, row 2 stands for {1, 0}; once
        // driver 1 is selected, {1, 0} is row 0.
        shownChannels.clear();
        rows.clear();
        for (int i = 0; i < int(setup.drivers.size()); ++i)
            for (int j = 0; j < int(setup.drivers[size_t(i)].dofs.size()); ++j)
                if (!hasDriver() || i == driver) {
                    shownChannels.push_back({i, j});
                    rows.push_back(channelRow(setup, i, j));
                }
        channels.set(std::move(rows));
        channels.mark([this](int row) { return row == channel; });

        vn_chnValidate(setup);
        shownConnections.clear();
        rows.clear();
        // A selected channel narrows the connections to those that use it, a selected driver to
        // those that use the driver; with neither, all are listed. The selected channel must be a
        // row of the list just built, which is why handle clears it whenever the driver selection
        // or the set of drivers may change.
        const vn_ChnRef wanted = channel >= 0 ? shownChannels[size_t(channel)] : vn_ChnRef{driver, -1};
        for (int i = 0; i < int(setup.items.size()); ++i)
            if (wanted.driver < 0 || vn_chnUses(setup.items[size_t(i)], wanted)) {
                shownConnections.push_back(i);
                rows.push_back(connectionRow(setup.items[size_t(i)]));
            }
        connections.set(std::move(rows));

        for (const int item : {REMOVE, REPLACE, SETTINGS})
            VN_setStateGhost(dialog, item, !hasDriver());
        // A driver that is switched off can be removed or replaced, but its settings stay closed.
        if (hasDriver() && !setup.drivers[size_t(driver)].on)
            VN_setStateGhost(dialog, SETTINGS, /*ghost=*/1);
    }

    void handle(int item, bool isDouble)
    {
        VN_displayStatus("");
        switch (item) {
        case ADD:
        case REPLACE:
            if (_vn_ChnDrv chosen; choose(&chosen))
                addOrReplace(chosen, item == REPLACE);
            channel = -1;
            break;
        case REMOVE:
            if (hasDriver())
                vn_chnRemoveDriver(setup, driver);
            // Removing a driver shifts the indexes of those behind it, so neither selection may
            // survive.
            driver = channel = -1;
            break;
        case SETTINGS:
            if (hasDriver())
                editSettings(&setup.drivers[size_t(driver)]);
            break;
        case DRIVERS:
            driver = drivers.clicked();
            channel = -1;
            if (isDouble && hasDriver())
                edit();
            break;
        case CHANNELS:
            channel = channels.clicked();
            if (isDouble && channel >= 0) {
                // Translates the row into driver and channel, as show may have listed the channels
                // of several drivers.
                const auto [driverIndex, dofIndex] = shownChannels[size_t(channel)];
                calibrate(&setup.drivers[size_t(driverIndex)].dofs[size_t(dofIndex)]);
            }
            break;
        case CONNECTIONS:
            if (const int row = connections.clicked(); isDouble && row >= 0)
                editConnection(shownConnections[size_t(row)]);
            break;
        default:
            break;
        }
    }

    // Opens the dialog of the driver, which can change its channels. A driver without a dialog is switched on or off.
    void edit()
    {
        _vn_ChnDrv &edited = setup.drivers[size_t(driver)];
        custom_effect_list_struct *effect = vn_chnDialogEffect(edited);
        if (!effect) {
            edited.on = !edited.on;
            return;
        }
        // The effect's dialog works on a copy, and the setup takes it over only after a positive
        // result.
        _vn_ChnDrv changed = edited;
        if (VN_cusEffect(&VN_cusChns, effect, /*time=*/0, /*update=*/0, /*dialog=*/1, &changed) > 0)
            warnUnlessFitting(vn_chnReplaceDriver(setup, driver, changed));
    }

    // Selects the object and opens the dialog of its connections.
    void editConnection(int index)
    {
        const channel_item_strct &connection = setup.items[size_t(index)];
        __VN_GrafNode *node = vn_chnDrivenNode(connection);
        if (!node && vn_chnIsParameter(vn_chnTarget(connection)) && !vn_chnDrivesSetting(connection))
            return VN_displayStatusError("Something wrong with that connection");
        // An object that is already selected keeps the whole selection as it is; otherwise it
        // becomes the only one selected.
        if (node && !vn_chnIsSelected(node)) {
            VN_graflistUnselectAll(vn_currentGrafList());
            VN_selectGrafnode(vn_currentGrafList(), node, VN_ONLY_NODE);
        }
        vn_chnEditConnections(node, index);
    }

    static void warnUnlessFitting(bool fits)
    {
        if (!fits)
            vn_printMessage(VN_SEVERITY_ERROR, "Driver not added since it exceeds the %d channel limit",
                            vn_mostChannels);
    }

    static bool choose(_vn_ChnDrv *driver)
    {
        char *path = VN_dialogGetIconFileNamePath(/*suffix=*/nullptr, /*startName=*/nullptr, "Channel Driver",
                                                  vn_chnFolder().c_str());
        // The path is copied and then freed here. A null path becomes "", which has no slash and
        // so counts as cancelled.
        const std::string chosen = path ? path : "";
        free(path);
        const size_t slash = chosen.rfind('/');
        if (slash == chosen.npos)
            return false;

        // Splits at the last slash: "/a/b/c" gives the folder "/a/b" and the name "c".
        driver->folder = chosen.substr(0, slash);
        driver->name = chosen.substr(slash + 1);
        if (!vn_chnDescribe(driver))
            return false;
        // Comes after the check, so a file that vn_chnDescribe rejects does not change the folder.
        vn_chnSetFolder(driver->folder);
        return true;
    }

    void addOrReplace(const _vn_ChnDrv &chosen, bool replaces)
    {
        if (replaces && !vn_chnMayReplace(setup, driver, chosen))
            return vn_printMessage(VN_SEVERITY_ERROR, "Not replaced: connections need the former driver.");
        warnUnlessFitting(replaces ? vn_chnReplaceDriver(setup, driver, chosen)
                                   : vn_chnAddDriver(setup, chosen));
    }

    __VN_Dialog *const dialog;
    _vn_Chns &setup;
    // The rows of the drivers are the indexes of the drivers themselves, so this list needs no
    // translation table.
    vn_TextRows drivers, channels, connections;
    int driver = -1, channel = -1; // indexes of the selected rows
    // What each row of the lists stands for. show refills both tables together with the rows, so
    // an index taken from them holds only until the setup changes.
    std::vector<vn_ChnRef> shownChannels;
    std::vector<int> shownConnections;
};
} // namespace

void VN_dialogChnGlobalSetup()
{
    VN_chnInitialisation();
    __VN_Dialog *dialog = VN_dialogOpen(dialogs::channel_drivers::DIALOG);
    if (!dialog)
        return;
    vn_chnValidate(*vn_vantChn);
    // A full copy, taken after validation, brings everything back on cancel, including changes
    // that the nested dialogs have already accepted.
    const _vn_Chns former = *vn_vantChn;
    if (!DriverDialog(dialog, *vn_vantChn).run())
        *vn_vantChn = former;
    VN_displayStatus("");
    VN_dialogClose(dialog);
}
