/*
 * Runs the event loop that the modules share, driven by the tables of a VN_ModuleClient.
 * vn_clientRun reads events and passes clicks, menu choices, buttons and keys to their handlers
 * through asOneStep, which makes each one a named step of the undo history. The handlers look up a
 * command by name or a mode by number, in the module's own table before the shared one. Changes of
 * mode go through vn_clientSetMode, apart from the plain reset when a module starts. `running`
 * keeps the current client for functions that are called without one.
 */
#include "editor/ui/module/client.h"

#include <string.h>
#include <string>

#include "core/database/settings.h"
#include "core/dialog/menu.h"
#include "core/matter/camera.h"
#include "core/matter/camera/shown_camera.h"
#include "core/model/model_types.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/long_work.h"
#include "core/system/status.h"
#include "editor/model/transform.h"
#include "editor/schematic.h"
#include "editor/spreadsheet.h"
#include "editor/ui/canvas.h"
#include "editor/ui/canvas/groups.h"
#include "editor/ui/canvas/status_boxes.h"
#include "editor/ui/event.h"
#include "editor/ui/event/keyboard.h"
#include "editor/ui/keymode.h"
#include "editor/ui/menu.h"
#include "editor/ui/menu/commands.h"
#include "editor/ui/module.h"
#include "editor/ui/one_step.h"
#include "editor/ui/status.h"
#include "editor/view/pick.h"
#include "editor/view/refresh.h"
#include "editor/view/view.h"
#include "platform/gl/gl.h"

// The axes of the latest transformation, set by transformIfLit just before it calls VN_srtHandle.
int32_t VN_type = 0;

// The tools module finds only its own commands, and is also left without the selection buttons and
// the camera check mark. Its modes are still looked up in the shared table.
static bool sharesCommands(const VN_ModuleClient &client)
{
    return client.module != VN_MODULE_TOOLS;
}

// The first match wins, so a module can replace a shared row by one of its own with the same name
// or number. The result points into the table itself and is null if neither table has a match.
template <class Row, class Test>
static const Row *findRow(std::span<const Row> own, std::span<const Row> shared, const Test &test)
{
    for (const std::span<const Row> rows : {own, shared})
        for (const Row &row : rows)
            if (test(row))
                return &row;
    return nullptr;
}

static const VN_ModuleMode *findMode(const VN_ModuleClient &client, int mode)
{
    return findRow(client.modes, vn_sharedModes,
                   [mode](const VN_ModuleMode &row) { return row.mode == mode; });
}

// name null: the entry or button has no command
static const VN_ModuleCommand *findCommand(const VN_ModuleClient &client, const char *name)
{
    // strcmp must not be given a null pointer.
    if (!name)
        return nullptr;
    return findRow(client.commands,
                   sharesCommands(client) ? vn_sharedCommands : std::span<const VN_ModuleCommand>(),
                   [name](const VN_ModuleCommand &row) { return strcmp(row.name, name) == 0; });
}

// ---- Greyed entries ----

static void greyMissing(const VN_ModuleClient &client, __VN_Menu *menu)
{
    // The last entry of each menu is left out and keeps its state. An entry that opens a submenu
    // isn't greyed itself; its submenu is searched instead. Custom entries are passed over because
    // runCustomEffect handles them, not the tables. Entries are only ever greyed here, not made
    // active again.
    for (int i = 0; i < menu->count - 1; ++i) {
        VN_MenuEntry &entry = menu->entries[i];
        if (entry.submenu)
            greyMissing(client, entry.submenu);
        else if (!entry.custom && !findCommand(client, vn_commandOfEntry(client.module, menu->id, i)))
            entry.ghost = 1;
    }
}

static void greyMissing(const VN_ModuleClient &client)
{
    findGroup(VN_network[client.module].canvas, PanelOrder::FIRST, [&client](const VN_Group &group) {
        if (__VN_Menu *menu = groupMenu(group))
            greyMissing(client, menu);
        // Never reports a match, so that the search visits the groups one after another and serves
        // as a loop.
        return false;
    });
}

// ---- Modes ----

static void showButtons(const VN_ModuleMode &mode)
{
    // Shift is read at the moment of the call, so the help is right only if this runs again when
    // the key changes; the loop does that for modes with leftWithShift.
    const bool isOther =
        mode.leftWithShift && (gl::getbutton(gl::LEFTSHIFTKEY) || gl::getbutton(gl::RIGHTSHIFTKEY));
    VN_statusDisplayMouse(isOther ? mode.leftWithShift : mode.left, mode.middle, mode.right);
}

void vn_clientShowMode(const VN_ModuleClient &client)
{
    // While a transformation is switched on, its own box takes the place of the mode's texts.
    if (VN_activeCanvas && VN_activeCanvas->transformOn)
        return VN_modeBoxRefresh();
    const VN_ModuleMode *mode = findMode(client, *client.mode);
    if (!mode) {
        VN_statusDisplayMessage("", VN_SEVERITY_MODE);
        VN_statusDisplayMouse("", "", "");
        return;
    }
    // A null text leaves the present message standing, whereas an empty one is displayed and so
    // clears it.
    if (mode->text)
        VN_statusDisplayMessage(mode->text, VN_SEVERITY_MODE);
    showButtons(*mode);
}

void vn_clientSetMode(const VN_ModuleClient &client, int mode, bool refresh)
{
    // Both rows are looked up before anything changes, and either may be null. The former mode's
    // hook then runs while *client.mode still holds the old number. Setting the same mode again
    // skips the hook and doesn't switch its button off.
    const VN_ModuleMode *former = findMode(client, *client.mode), *next = findMode(client, mode);
    if (former && former != next && former->whenFollowed)
        former->whenFollowed();
    // Only a mode that takes clicks switches the key mode off, as the two would compete for the
    // same clicks.
    if (next && next->click)
        VN_superModeOff(refresh);
    if (former && former != next && former->button)
        VN_buttonOff(former->button);
    if (next && next->button)
        VN_buttonKeepHilite(next->button); // kept lit, or other commands would switch it off
    VN_schemTurnOffOpnCls();
    *client.mode = mode;
    vn_clientShowMode(client);
}

// ---- Clicks in views ----

// Scales, rotates or moves the selection if one of these groups is lit in the panel. Returns true if it did.
static bool transformIfLit(__VN_Grafport *view)
{
    const VN_Canvas *canvas = VN_activeCanvas;
    const int *axes = canvas->axes;
    if (!canvas->transformOn || !(axes[0] || axes[1] || axes[2]) ||
        view->camera->viewType == VN_VIEW_SPREADSHEET)
        return false;
    // A single axis is used unless all three are lit, and the first lit one wins: X and Y together
    // give VN_ONLY_X, Y and Z give VN_ONLY_Y.
    VN_type = axes[0] && axes[1] && axes[2] ? VN_ALL_AXES
              : axes[0]                     ? VN_ONLY_X
              : axes[1]                     ? VN_ONLY_Y
                                            : VN_ONLY_Z;
    VN_srtHandle(view, VN_glbManip.target, VN_type);
    return true;
}

// Set by vn_clientRun and not cleared when a module is left, so the client must outlive the loop.
// It is null only until the first module runs.
static const VN_ModuleClient *running = nullptr;

void vn_enterMode(int mode)
{
    if (running)
        vn_clientSetMode(*running, mode);
}

// Makes the same test on `end` as viewClicked, so that callers can tell beforehand what the right
// button will do.
bool vn_rightButtonEndsMode()
{
    if (VN_activeCanvas &&
        VN_activeCanvas->transformOn) // the button transforms the selection, and the mode waits
        return false;
    const VN_ModuleMode *mode = running ? findMode(*running, *running->mode) : nullptr;
    return mode && mode->end;
}

// A click function asks for the end of its mode through this flag, and viewClicked changes the
// mode only after that function has returned. A request made outside a click is lost, because the
// flag is cleared before the next one.
static bool modeEnds = false;

void vn_endMode()
{
    modeEnds = true;
}

static void viewClicked(const VN_ModuleClient &client, VN_Event **event)
{
    auto *view = static_cast<__VN_Grafport *>((*event)->data);
    if (!view || !view->camera)
        return;
    if (VN_supraMode == VN_KEYMODE_NIL)
        vn_clientShowMode(client);
    else
        VN_displayMessages(VN_supraMode);
    // The order sets the priority: key modes come first, then lit transformations, then the
    // schematic and the spreadsheet, and the module's own mode gets what is left.
    if (VN_checkSupra(*event, VN_KEYS_ALL) || transformIfLit(view))
        return;
    // A single click in the schematic without a schematic mode goes on to the module's mode below.
    if (view->camera->viewType == VN_VIEW_SCHEMATIC && (VN_schematicMode || VN_DoubleClickStatus()))
        return VN_schematicAction(view, VN_gLSelect(view));
    if (view->camera->viewType == VN_VIEW_SPREADSHEET)
        return VN_sprdSheetAction(*event);

    const VN_ModuleMode *mode = findMode(client, *client.mode);
    if (!mode || !mode->click)
        return;
    // `end` runs before the mode is changed, so it can still read the old number.
    if (mode->end && (*event)->code == gl::RIGHTMOUSE) {
        mode->end();
        vn_clientSetMode(client, VN_NO_MODE);
        return;
    }
    modeEnds = false;
    mode->click(event);
    // Here the mode ends without a call of its `end` function, so a click function that calls
    // vn_endMode must do any cleaning up itself.
    if (modeEnds)
        vn_clientSetMode(client, VN_NO_MODE);
}

// ---- Menus and buttons ----

bool vn_requireSelection()
{
    // The search starts from null and stops at the first selected node. An empty list gives the
    // warning too.
    __VN_GrafNode *node = nullptr;
    while (VN_nextGrafnode(vn_currentGrafList(), &node))
        if (VN_grafNodeIsSelected(node))
            return true;
    displayStatusWarning("An item must be selected.");
    return false;
}

static void run(const VN_ModuleClient &client, const VN_ModuleCommand &command, VN_Event **event)
{
    vn_pickNearestNext();
    // Entering a mode is all that such a command does; vn_clientSetMode already shows the new
    // texts.
    if (!command.run)
        return vn_clientSetMode(client, command.mode);
    // If the work is stopped, `after` is skipped but the status is still refreshed below. Other
    // exceptions pass through.
    try {
        command.run(event);
        if (command.after)
            command.after();
    } catch (const vn_WorkStopped &) { // the enclosing step takes back the changes
    }

    vn_clientShowMode(client); // replaces prompts that the command has left
}

static void menuChosen(const VN_ModuleClient &client, VN_Event **event)
{
    const VN_Event choice = **event; // a copy, since commands read further events
    if (const VN_ModuleCommand *command =
            findCommand(client, vn_commandOfEntry(client.module, choice.value, choice.code)))
        run(client, *command, event);
    else if (VN_getCurrentSwiftKey() >= 0)
        vn_printMessage(VN_SEVERITY_WARNING, "Quick key %s not valid in %s",
                        VN_getQuickDescription(VN_getCurrentSwiftKey()), VN_activeCanvas->name);
    // Depends only on subCode, so a custom effect runs whether or not the entry also has a
    // command.
    if (choice.subCode)
        client.runCustomEffect(choice.value, choice.code);
    VN_controlOff(nullptr, /*refresh=*/1);
}

// Calls the function directly, without the `after` step, the status refresh or the undo step of a
// normal choice. Commands that only enter a mode are ignored.
void vn_clientToggle(int menuId, int entry)
{
    const VN_ModuleCommand *command =
        running ? findCommand(*running, vn_commandOfEntry(running->module, menuId, entry)) : nullptr;
    if (!command || !command->run)
        return;
    // Built on the stack to look like a menu choice. The command may use it only during the call,
    // and finds no view in it.
    VN_Event event = {VN_EVENT_MENU, menuId,           entry,         /*x=*/0,
                      /*y=*/0,       /*data=*/nullptr, /*subCode=*/0, /*device=*/0},
             *choice = &event;
    command->run(&choice);
}

static void buttonPressed(const VN_ModuleClient &client, VN_Event **event)
{
    const int id = (*event)->value, control = (*event)->code;
    // These groups have no command here: their corner opens the numeric input, and their other
    // controls need nothing more.
    if (isTransformGroup(id)) {
        if (control == VN_CORNER_CODE)
            VN_numericSrtHandle(id);
        return;
    }

    const VN_ModuleCommand *command = findCommand(client, vn_commandOfButton(client.module, id));
    const VN_Group *group = vn_groupFind(id);
    if (group && groupMenu(*group))
        return; // the button opened its menu, but the user chose nothing
    if (command)
        run(client, *command, event);
    if (!command || command->run) // the button of a mode stays lit
        VN_controlOff(nullptr, /*refresh=*/1);
}

// Handles Escape, or another key that acts at once
static void keyPressed(const VN_ModuleClient &client, VN_Event **event)
{
    if (VN_fastKey(*event))
        return;
    const VN_ModuleMode *mode = findMode(client, *client.mode);
    // Both hooks run before the mode changes, whenEscaped first, as it alone receives the key.
    if (mode && mode->whenEscaped)
        mode->whenEscaped(*event);
    if (mode && mode->end)
        mode->end();
    // The refresh can change the number of windows, so they are counted before and after it, and
    // the frame is stepped only if the numbers differ.
    const int windows = VN_getNbWindows();
    vn_refreshSelected();
    if (VN_getNbWindows() != windows)
        VN_sceneStepFrame(/*next=*/0, /*previous=*/0, /*first=*/0, /*last=*/0);
    // Called explicitly, since vn_clientSetMode does this only for a next mode that takes clicks.
    VN_superModeOff(/*refresh=*/1);
    vn_clientSetMode(client, VN_NO_MODE);
}

// ---- One step of the undo history ----

static std::string withoutDots(const char *label)
{
    // A null label gives an empty string. Only three dots at the very end are cut: "Save..."
    // becomes "Save".
    const std::string text = label ? label : "";
    return text.ends_with("...") ? text.substr(0, text.size() - 3) : text;
}

// Returns "Surface, Revolution" or "Save Key, Rotation, All": the button of the menu, the submenus, and the entry
static std::string nameOfEntry(int menuId, int entry)
{
    const __VN_Menu *menu = vn_menuFindMenu(VN_active, menuId);
    if (!menu || entry < 0 || entry >= menu->count)
        return "";
    const VN_Group *button = vn_menuFindButton(VN_active, menuId);
    std::string name = button ? withoutDots(button->controls[0].label) : "";
    const auto add = [&](const char *label) { name += (name.empty() ? "" : ", ") + withoutDots(label); };
    // The title is added only for a submenu or a menu without a button; for the button's own menu
    // it would merely follow the button's label.
    if (!button || groupMenu(*button) != menu)
        add(vn_getMenuTitle(menu));
    add(menu->entries[entry].label);
    return name;
}

static std::string nameOfStep(const VN_ModuleClient &client, const VN_Event &event)
{
    if (event.type == VN_EVENT_MENU)
        return nameOfEntry(event.value, event.code);
    if (event.type == VN_EVENT_GROUP || event.type == VN_EVENT_CONTROL) {
        const VN_Group *group = vn_groupFind(event.value);
        return group && group->count > 0 ? withoutDots(group->controls[0].label) : "";
    }
    const VN_ModuleMode *mode = findMode(client, *client.mode);
    // An Escape that the mode handles itself is named after the mode, not after the key.
    const bool usesEscape = mode && mode->whenEscaped && event.code == VN_KEYMODE_ESCAPEMODE;
    if (event.type == VN_EVENT_FASTKEY && !usesEscape)
        return VN_getSupraDescription(event.code);
    if (event.type == VN_EVENT_VIEW && VN_supraMode != VN_KEYMODE_NIL)
        return VN_getSupraDescription(VN_supraMode);
    // The data is a view only for view events, so the type has to be tested before the pointer is
    // followed.
    if (const auto *view = static_cast<const __VN_Grafport *>(event.data);
        event.type == VN_EVENT_VIEW && view && view->camera && view->camera->viewType == VN_VIEW_SPREADSHEET)
        return "Spreadsheet";
    if (!mode) {
        const bool transforms =
            event.type == VN_EVENT_VIEW && VN_activeCanvas && VN_activeCanvas->transformOn;
        return transforms ? vn_transformationName(VN_activeCanvas->transformGroup) : "";
    }
    const char *name = mode->text;
    // The help text of the pressed button stands in for the missing text. Any code other than the
    // left or middle button gives the right one's.
    if (!name || !*name) // modes without a text, such as in the curve editor
        name = event.code == gl::LEFTMOUSE     ? mode->left
               : event.code == gl::MIDDLEMOUSE ? mode->middle
                                               : mode->right;
    return name ? name : "";
}

static void asOneStep(void (*act)(const VN_ModuleClient &, VN_Event **), const VN_ModuleClient &client,
                      VN_Event **event)
{
    // The name is worked out before the action runs, since the action may change the mode or read
    // further events.
    vn_asOneStep(nameOfStep(client, **event), [&] { act(client, event); });
    if (sharesCommands(client))
        vn_showSelectionButtons(); // the selection may have changed
}

// ---- The loop ----

static void enterModule(const VN_ModuleClient &client)
{
    greyMissing(client);
    if (sharesCommands(client))
        vn_showSelectionButtons();
    if (client.mark)
        client.mark();
    vn_clientShowMode(client);
}

bool vn_clientRun(const VN_ModuleClient &client, VN_Event **event)
{
    running = &client;
    for (;;) {
        if (sharesCommands(client))
            vn_markCommand("show camera", vn_cameraIsShown());
        // Runs before each wait for an event, so the marks already reflect what the last event
        // changed.
        if (client.updateMarks)
            client.updateMarks();
        // With VN_gotcha, a command has read an event without using it, which is handled now.
        if (!VN_gotcha || !*event)
            *event = VN_getMainEvent(/*allowQuickKeys=*/1);
        // Cleared before the event is handled, so that a value found in the next round was set
        // while handling this one.
        VN_gotcha = 0;
        if (!*event)
            return false;

        switch ((*event)->type) {
        // The mode is reset directly, without the hooks of a former mode. VN_EVENT_REENTER
        // prepares the module in the same way but keeps its mode.
        case VN_EVENT_START:
            *client.mode = 0;
            enterModule(client);
            break;
        case VN_EVENT_LEAVE:
            // Leaving runs the mode's whenFollowed hook but not its `end` function.
            if (*client.mode)
                vn_clientSetMode(client, VN_NO_MODE, /*refresh=*/false);
            return true;
        case VN_EVENT_EXIT:
            return false;
        case VN_EVENT_REENTER:
            enterModule(client);
            break;
        case VN_EVENT_VIEW:
            asOneStep(viewClicked, client, event);
            break;
        case VN_EVENT_MENU:
            asOneStep(menuChosen, client, event);
            break;
        case VN_EVENT_GROUP:
        case VN_EVENT_CONTROL:
            asOneStep(buttonPressed, client, event);
            break;
        case VN_EVENT_FASTKEY:
            asOneStep(keyPressed, client, event);
            break;
        // Events without an action of their own still renew the help, so that it can follow the
        // Shift key without a click.
        case VN_EVENT_NONE:
        case VN_EVENT_OTHER:
            if (const VN_ModuleMode *mode = findMode(client, *client.mode); mode && mode->leftWithShift)
                showButtons(*mode);
            break;
        default:
            VN_displayMessages(VN_supraMode);
        }
    }
}
