// Handles mouse presses on the screen page: finds the part under the pointer, and creates the event

#include "core/database/playctrl.h"
#include "core/database/scene_info.h"
#include "core/dialog/dialog.h"
#include "core/dialog/menu.h"
#include "core/model/active_module.h"
#include "core/system/errors.h"
#include "core/system/hardware.h"
#include "core/system/log.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "editor/database/dialogs.h"
#include "editor/system/system_info.h"
#include "editor/ui/canvas.h"
#include "editor/ui/canvas/groups.h"
#include "editor/ui/canvas/main_window.h"
#include "editor/ui/canvas/number_entry.h"
#include "editor/ui/canvas/play_box.h"
#include "editor/ui/canvas/status_boxes.h"
#include "editor/ui/dialog.h"
#include "editor/ui/event.h"
#include "editor/ui/event/keyboard.h"
#include "editor/ui/menu.h"
#include "editor/ui/menu/open.h"
#include "editor/ui/module.h"
#include "editor/ui/status.h"
#include "editor/view/gadgets.h"
#include "platform/gl/gl.h"

using namespace gl;

// Maps a press to a part of the page and acts on it. vn_mouseButtonDown asks VN_fndCanvasPart for
// the part, which also selects the window of a dialog or of the page, and then either handles the
// press at once or fills VN_activeEvent for its caller. Presses in the panels go through
// vn_controlChoose, which selects the group and may open a popup menu, whose choice replaces the
// event. VN_activeEvent is shared by these functions and must be set before a press arrives.
static bool contains(const VN_Irect &zone, int x, int y, int margin = 0)
{
    // The margin widens the zone only at the left and at the bottom. With the normal font the
    // colour box starts at 2, 2, so its margin of 2 extends it to the corner of the screen at 0,
    // 0.
    return x >= zone.xmin - margin && x <= zone.xmax && y >= zone.ymin - margin && y <= zone.ymax;
}

// ---- The part under the pointer ----

int VN_fndCanvasPart(VN_Canvas *canvas, int x, int y)
{
    // An active dialog comes before the page and is found even without a canvas. If the current
    // window belongs to none, the search goes on with the parts of the page.
    if (VN_dialogActive) {
        if (const __VN_Dialog *dialog = vn_fndDialogActive(winget())) {
            winset(dialog->window);
            VN_template.currentWindow = dialog->window;
            return VN_CANVAS_DIALOG;
        }
    } else if (hasMainWindow()) {
        winset(VN_sysid);
    }
    if (!canvas)
        return VN_CANVAS_NONE;

    // The title zone is tested by itself because it holds two parts, told apart by x alone.
    if (contains(canvas->titleZone, x, y))
        return x >= vn_screenZones.logoLeft && x <= vn_screenZones.logoRight ? VN_CANVAS_LOGO
                                                                             : VN_CANVAS_MODULES;
    // Built anew on each call, since the zones and boxes change with the screen size. The first
    // match wins, so where zones overlap, the earlier row gets the press.
    const struct {
        VN_Irect zone;
        int margin;
        VN_CanvasPart part;
    } parts[] = {{canvas->panelZone1, 0, VN_CANVAS_PANEL1},
                 {canvas->panelZone2, 0, VN_CANVAS_PANEL2},
                 {canvas->viewArea, 0, VN_CANVAS_VIEWS},
                 {colourBox(), 2, VN_CANVAS_COLORBOX},
                 {playBox(), 2, VN_CANVAS_PLAYBOX},
                 {vn_screenZones.frameBox, 0, VN_CANVAS_FRAMEBOX},
                 {vn_screenZones.statusBox, 0, VN_CANVAS_STATUSBOX},
                 {vn_screenZones.timeline, 0, VN_CANVAS_TIMELINE},
                 {modeBox(), 1, VN_CANVAS_MODEBOX}};
    for (const auto &each : parts)
        if (contains(each.zone, x, y, each.margin))
            return each.part;
    return VN_CANVAS_NONE;
}

// ---- Menus of the control panel ----

// Returns true if the user has chosen an entry
static bool choosePopup(int device, VN_Control *control)
{
    VN_Event *event = VN_activeEvent;
    // Cleared first, as a type other than VN_EVENT_NONE is the only sign that an entry was chosen.
    // This discards the event that vn_controlChoose has just set.
    event->type = VN_EVENT_NONE;
    if (!control->menu || device == VN_buttonRight || device == BPAD3)
        return false;
    // Takes the entry from VN_popupFindLastSelect instead of letting the user pick one at the
    // pointer.
    if (device == VN_buttonMiddle || device == BPAD0) {
        VN_popupFindLastSelect(control->menu, &event->type, &event->value, &event->code, &event->subCode);
        return event->type != VN_EVENT_NONE;
    }
    int x, y;
    VN_getMouse(&x, &y);
    vn_menuSelect(control->menu, event, x, y);
    return event->type != VN_EVENT_NONE;
}

// ---- The control panel ----

static void setEvent(VN_EventType type, int value = 0, int code = 0, void *data = nullptr)
{
    // The fields subCode and device keep their former values; only the dialog case of
    // vn_mouseButtonDown replaces the whole event.
    VN_activeEvent->type = type;
    VN_activeEvent->value = value;
    VN_activeEvent->code = code;
    VN_activeEvent->x = VN_activeEvent->y = 0;
    VN_activeEvent->data = data;
}

bool vn_confirmExit()
{
    // Asks only if there are unsaved changes. Answer 0 is the first button, Ok; any other answer
    // keeps the program running.
    return !VN_sceneDirty() || vn_dialogAskLoss("The scene has changes that aren't saved.", "",
                                                "Leave Lumacast without them?", "Ok", "Cancel") == 0;
}

static bool chooseExit()
{
    // Tested before the question, so that learning a quick key can't end the program. This is the
    // one path that returns false, which vn_controlChoose passes on as 0.
    if (vn_learnMode()) {
        VN_statusDisplayMessage("Exit can't have a quick key. Escape ends learning.", VN_SEVERITY_WARNING);
        vn_groupDeactivateCanvas(VN_activeCanvas, /*refresh=*/1);
        setEvent(VN_EVENT_NONE);
        return false;
    }
    if (vn_confirmExit()) {
        vn_deviceMouse();
        setEvent(VN_EVENT_EXIT);
    } else {
        // The user has stayed, so the exit group, selected by vn_controlChoose before, has to be
        // released again.
        vn_groupDeactivateCanvas(VN_activeCanvas, /*refresh=*/1);
        setEvent(VN_EVENT_NONE);
    }
    return true;
}

int vn_controlChoose(VN_Group *group, VN_Control *control, int part, int device)
{
    // The control is null if the press hit the group beside its controls. A group may also be
    // empty, so the count is checked before the first label is used.
    if (control)
        VN_log(VN_LOGTYPE_USER, "[%d,%d] %s", group->id, control->id, control->label);
    else if (group->count > 0)
        VN_log(VN_LOGTYPE_USER, "[%d] GROUP %s", group->id, group->controls[0].label);

    const bool transforms = isTransformGroup(group->id);
    // Typing a value returns before VN_groupSelect, so it doesn't change which group is selected.
    // In learn mode the press goes on as a normal choice instead.
    if (transforms && control && part == VN_PART_VALUE_BOX && !vn_learnMode()) {
        vn_typePanelValue(group, control);
        setEvent(VN_EVENT_NONE);
        return 0;
    }

    VN_groupSelect(VN_activeCanvas, group, control);
    if (group->id == VN_GROUP_EXIT)
        return chooseExit();
    // The value tells the group and the code tells the part: the special code for the corner, the
    // id of a control, or -1 for the group itself. The corner is tested first, so it wins even if
    // there is a control.
    setEvent(control ? VN_EVENT_CONTROL : VN_EVENT_GROUP, group->id,
             part == VN_PART_CORNER ? VN_CORNER_CODE
             : control              ? control->id
                                    : -1,
             group);
    if (transforms)
        VN_modeBoxRefresh();

    // In a group with one button, a press beside the button counts as a press on it.
    if (!control && group->state && group->count == 1) {
        control = group->controls;
        setEvent(VN_EVENT_CONTROL, group->id, control->id, group);
    }
    // This also applies to the single button put in just above. If no entry was chosen, the event
    // is left at VN_EVENT_NONE and the group is released.
    if (control && isPopup(*control) && !choosePopup(device, control))
        vn_groupDeactivateCanvas(VN_activeCanvas, /*refresh=*/1);
    return 0;
}

// ---- Boxes of the status area ----

static void pressColourBox(int x, int y)
{
    // The bar includes its right edge: with the normal font it reaches up to x = 26, with the
    // small one up to 21. A press on it switches the colours on or off; beyond it, a press picks a
    // swatch, which needs the colours to be shown.
    const bool shown = VN_canvasMask & COLOUR_BOX_SHOWN, onBar = x <= colourBox().xmin + colourBoxBar();
    if (VN_bitPlanes < 9) {
        VN_statusDisplayMessage("Not available on 8 bitplanes machine...", VN_SEVERITY_WARNING);
    } else if (onBar && shown) {
        VN_log(VN_LOGTYPE_USER, "Color Box Hide");
        vn_colorBoxHide();
        VN_statusDisplayMouse("", "", "");
    } else if (onBar) {
        VN_log(VN_LOGTYPE_USER, "Color Box Display");
        vn_colorBoxDisplay();
        VN_statusDisplayMessage("Select object", VN_SEVERITY_MODE);
    } else if (shown) {
        const int swatch = vn_colorBoxFnd(x, y);
        VN_log(VN_LOGTYPE_USER, "Color Box %d", swatch);
        vn_colorBoxSelect(swatch, /*highlight=*/1);
    } else {
        VN_statusDisplayMessage("Open it before !", VN_SEVERITY_WARNING);
    }
}

static void showLog()
{
    vn_dialogShowMessages();
    vn_statusFlagSet(/*unread=*/0);
    VN_displayStatus("");
}

int vn_mouseButtonDown(int device, int value, int x, int y)
{
    VN_Canvas *canvas = VN_activeCanvas;
    // Besides finding the part, this call selects the window, on which winget in the dialog case
    // below relies.
    const int part = VN_fndCanvasPart(canvas, x, y);
    switch (part) {
    case VN_CANVAS_DIALOG:
        *VN_activeEvent = {.type = VN_EVENT_OTHER,
                           .value = device,
                           .code = value,
                           .x = x,
                           .y = y,
                           .data = vn_fndDialogActive(winget()),
                           .subCode = 0,
                           .device = device};
        break;
    case VN_CANVAS_VIEWS:
        // Here the device goes into the code and the value stays the value, while an event for a
        // dialog carries the device as its value and the button's value as its code.
        VN_activeEvent->code = device;
        VN_activeEvent->value = value;
        VN_viewSelect(canvas, VN_activeEvent, x, y);
        break;
    case VN_CANVAS_PANEL1:
    case VN_CANVAS_PANEL2: {
        if (VN_canvasMask & COLOUR_BOX_SHOWN)
            vn_colorBoxHide();
        VN_Group *group;
        VN_Control *control;
        int controlPart;
        vn_groupFindIt(canvas, part == VN_CANVAS_PANEL1, x, y, &group, &control, &controlPart);
        // A press between the groups ends here with 1, and the event is left untouched.
        if (!group)
            break;
        vn_setMnemonicMode(VN_MNEMONIC_NONE);
        // The only case with a result of its own: 0 for an ordinary choice, 1 if the exit group
        // was pressed outside learn mode, even if the user then decided to stay.
        return vn_controlChoose(group, control, controlPart, device);
    }
    case VN_CANVAS_TIMELINE:
        // Changes VN_frameCurrent, so it has to come before the log entry, which prints the new
        // frame.
        VN_setTimeline(x);
        VN_log(VN_LOGTYPE_USER, "[%d] current frame %d", part, VN_frameCurrent);
        setEvent(VN_EVENT_REDRAW_VIEW);
        break;
    case VN_CANVAS_MODULES:
        vn_serverMonitor(canvas, x);
        VN_log(VN_LOGTYPE_USER, "[%d] module %d", VN_active, VN_active);
        break;
    case VN_CANVAS_COLORBOX:
        pressColourBox(x, y);
        break;
    case VN_CANVAS_PLAYBOX:
        VN_playBox(device, x, y);
        break;
    case VN_CANVAS_FRAMEBOX:
        setEvent(VN_EVENT_BOX);
        VN_handleCurrentFrame();
        break;
    case VN_CANVAS_STATUSBOX:
        setEvent(VN_EVENT_BOX);
        showLog();
        break;
    case VN_CANVAS_MODEBOX:
        VN_modeBoxHandle(x, y);
        break;
    case VN_CANVAS_LOGO:
        VN_infoIrix();
        break;
    default:
        break;
    }
    return 1;
}
