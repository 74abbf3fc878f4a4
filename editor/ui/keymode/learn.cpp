// Defining a quick key: the user does the action that it will repeat, then chooses the keys.

#include "editor/ui/keymode/keys.h"

#include <iterator>
#include <stdio.h>

#include "core/dialog/menu.h"
#include "core/model/active_module.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "dialogs/key_entry.h"
#include "editor/ui/canvas/groups.h"
#include "editor/ui/event.h"
#include "editor/ui/menu.h"
#include "editor/ui/menu/open.h"
#include "editor/ui/status.h"
#include "editor/view/gadgets.h"
#include "editor/view/view.h"
#include "platform/gl/gl.h"

// Records something the user does and ties it to a key combination. vn_learnDirectKey switches
// learn mode on, waits for an event that can be repeated, describes it and hands it to
// vn_quickKeyEdit, then switches learn mode off. vn_quickKeyEdit also serves the quick key dialog,
// which passes an existing key; it asks for the keys and touches the table only after they are
// confirmed. The type of the event decides what its data points to, a view or a panel group, and
// so how it is described.
static constexpr int LEARNING_CURSOR = 13;

// ---- Description of the action ----

static const char *viewPartName(int part)
{
    // clang-format off
    static const char *const names[] = {
        nullptr, "TurnTable", "SELECT", "Zoom", "MEMOCAM", "Display Mode", "SETUP", "Layout", "1:1",
        "View", "CPTAG", "EDITFCV", "EDITKEY", "EDITTAG", "SETKEY", "SLOPE", "INTERP", "CONSTANT INTERP",
        "LINEAR INTERP", "SPLINE INTERP", "OPEN/CLOSE", "CLEAN_ALL", "CLEAN", "VN_IN_SCHEM_VIEW", "CUT",
        "COPY", "PASTE", "CLEAR", "ACTIVE", "DEACT", "LINK", "UNLINK", "VN_IN_FCV_LST", "SL0", "PLA",
        "SWAP", "SNAP", "X", "Y", "Z", "VN_IN_SCHEM_LAYOUT", nullptr, "QUERY", "SORT", "FIELDS", "EXEC"};
    // clang-format on
    const char *name = part >= 0 && part < static_cast<int>(std::size(names)) ? names[part] : nullptr;
    // Parts without a name in the table fall back to the label of their gadget, which is looked up
    // only in that case.
    const VN_Gadget *gadget = name ? nullptr : vn_gadget(static_cast<VN_ViewPart>(part));
    return name ? name : gadget && gadget->label ? gadget->label : "Oops!";
}

static std::string viewDescription(const VN_Event &event)
{
    const auto *view = static_cast<const __VN_Grafport *>(event.data);
    // Picks a letter from "CADB": index 1 is A, so part 3 in that view gives "View A / Zoom". A
    // missing view gives -1 and thus '?'.
    const int index = view ? view->position - VN_FIRST_POSITION : -1;
    // A and B are the upper views, C and D the lower ones.
    const char letter = index >= 0 && index < 4 ? "CADB"[index] : '?';
    return std::string("View ") + letter + " / " + viewPartName(event.value);
}

// Returns the path through the menus, such as "Get/Primitives/Cube"; empty: the action has no description
static std::string panelDescription(const VN_Event &event)
{
    const auto *group = static_cast<const VN_Group *>(event.data);
    // Without a labelled first control there is nothing to call the action, and vn_learnDirectKey
    // then drops it without asking for keys.
    if (!group || group->count < 1 || !group->controls[0].label)
        return "";

    std::string description = group->controls[0].label;
    if (event.type != VN_EVENT_MENU)
        return description;
    // Skips null titles, so the path gets no empty parts.
    const auto add = [&description](const char *text) {
        if (text)
            description += std::string("/") + text;
    };
    const __VN_Menu *menu = vn_menuFindButtonId(VN_active, group->id);
    if (!menu)
        return "";
    add(vn_getMenuTitle(menu));
    // Follows the current entry of each menu down to the one that opens no further submenu; that
    // menu's item ends the path. The range is tested first because current is used as an index.
    while (menu->current >= 0 && menu->current < menu->count && menu->entries[menu->current].submenu) {
        menu = menu->entries[menu->current].submenu;
        add(vn_getMenuTitle(menu));
    }
    add(VN_getMenuItemName(menu));
    return description;
}

// ---- Waiting for the action ----

static bool isFromTransformGroup(const VN_Event &event)
{
    return (event.type == VN_EVENT_GROUP || event.type == VN_EVENT_CONTROL) && isTransformGroup(event.value);
}

// Pressing a button that opens a menu is no complete action.
static bool opensMenu(const VN_Group *group)
{
    // A switched menu counts as opening only in state 0; in other states pressing it is an action
    // that can be learned.
    return group && group->count > 0 &&
           (group->controls[0].kind == VN_CONTROL_MENU ||
            (group->controls[0].kind == VN_CONTROL_SWITCHED_MENU && group->controls[0].state == 0));
}

static bool canBeRepeated(const VN_Event &event)
{
    // Choosing from a menu always qualifies, a control only if it doesn't open one. For
    // VN_EVENT_LEARNED, value is the part of the view, and 0 is not accepted.
    return event.type == VN_EVENT_MENU ||
           (event.type == VN_EVENT_CONTROL && !opensMenu(static_cast<const VN_Group *>(event.data))) ||
           (event.type == VN_EVENT_LEARNED && event.value != 0);
}

// Returns null if the user gives up
static const VN_Event *waitForAction()
{
    while (VN_Event *event = vn_getNextEvent(/*allowQuickKeys=*/0)) {
        if (event->type == VN_EVENT_QUIT) {
            gl::qenter(gl::WINQUIT, VN_sysid); // the module's client reads it next
            return nullptr;
        }
        if (event->type == VN_EVENT_FASTKEY && event->code == VN_KEYMODE_ESCAPEMODE)
            return nullptr;
        // Tested before canBeRepeated, which would accept a control of these groups as an action
        // to learn.
        if (isFromTransformGroup(*event))
            VN_statusDisplayMessage("SRT Boxes do not support swiftkeys. Use suprakeys", VN_SEVERITY_WARNING);
        else if (canBeRepeated(*event))
            return event;
    }
    return nullptr;
}

void vn_learnDirectKey()
{
    static const char message[] = "Learning Quick Key. ESC to exit learn mode";
    // From here until learn mode is switched off, VN_displayMessages returns at once and the
    // message stays visible. A return added in between would leave learn mode on.
    vn_setLearnMode(1);
    VN_cursorChange(LEARNING_CURSOR);
    VN_statusDisplayMessage(message, VN_SEVERITY_STATUS);

    if (const VN_Event *event = waitForAction()) {
        // Shown again because the warning about SRT boxes may have replaced it.
        VN_statusDisplayMessage(message, VN_SEVERITY_STATUS);
        // Separates the two meanings of event->data: viewDescription casts it to a view,
        // panelDescription to a group.
        const bool isOfView = event->type == VN_EVENT_LEARNED;
        // The values are copied out of the event before the key dialog runs its own event loop.
        // Panel actions get -1 for x and y, view actions 0 for custom.
        const VN_LearnedAction action = {.type = event->type,
                                         .menuId = event->value,
                                         .menuSelection = event->code,
                                         .x = isOfView ? event->x : -1,
                                         .y = isOfView ? event->y : -1,
                                         .custom = isOfView ? 0 : event->subCode,
                                         .group = event->data};
        const std::string description = isOfView ? viewDescription(*event) : panelDescription(*event);
        if (!description.empty())
            vn_quickKeyEdit(-1, description, action);
    }

    // Also reached when the user gave up or the action had no description.
    vn_setLearnMode(0);
    VN_cursorChange(VN_CURSOR_NORMAL);
    VN_controlOff(nullptr, /*refresh=*/1);
    VN_statusDisplayMessage("", VN_SEVERITY_STATUS);
}

// ---- Choosing the keys ----

bool vn_quickKeyEdit(int key, const std::string &description, const VN_LearnedAction &action)
{
    // Null for key -1, which marks a new quick key throughout this function.
    const VN_DirectKey *former = vn_quickKey(key);
    // An edited key keeps its module, whichever is active now; a new one gets the active canvas's
    // number, or -1 without a canvas.
    const int activeModule = VN_activeCanvas ? VN_activeCanvas->number : -1,
              module = former ? former->module : activeModule;
    _VN_supraKeysequence keys = former ? former->keys : vn_noKeys;
    std::string text;
    const int answer = vn_getKeyDialog(description, &keys, &text, /*forQuickKey=*/true);
    // Comes before the test for cancelling, so the demonstrated action is dropped in both cases.
    if (VN_activeEvent)
        VN_activeEvent->type = VN_EVENT_NONE; // the action was only a demonstration
    if (answer == dialogs::key_entry::CANCEL || text.empty())
        return false;

    // Created only now, so that cancelling leaves no empty record in the table.
    if (!former)
        key = VN_CreateNewUserQkey();
    // Looked up afresh, because adding a quick key invalidates earlier pointers into the table.
    VN_DirectKey *record = vn_quickKey(key);
    record->menuId = action.menuId;
    record->menuSelection = action.menuSelection;
    record->module = module; // the module whose panel has the group
    record->keys = keys;
    record->group = action.group;
    record->type = action.type;
    record->x = action.x;
    record->y = action.y;
    record->custom = action.custom;
    VN_setQuickDescription(key, description.c_str());
    VN_setKeyDescription(key, text.c_str());

    // Saving comes after the record and both descriptions are set, so that the file gets the new
    // key complete.
    if (answer == dialogs::key_entry::OK_AND_SAVE)
        vn_userKeysSaveAtHome();
    VN_setKbShortcuts(nullptr, 0);
    return true;
}
