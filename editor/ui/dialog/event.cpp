// Turns mouse and key events in a dialog into the number of an item

#include "editor/ui/dialog/event.h"

#include <algorithm>
#include <stdlib.h>
#include <string_view>
#include <utility>

#include "core/dialog/dialog.h"
#include "core/dialog/field.h"
#include "core/system/event.h"
#include "core/system/log.h"
#include "core/system/progress.h"
#include "core/system/temporary_value.h"
#include "core/system/textlist.h"
#include "dialogs/current_frame.h"
#include "dialogs/first_frame.h"
#include "dialogs/last_frame.h"
#include "dialogs/transform_value.h"
#include "dialogs/view_angle.h"
#include "editor/database/icons.h"
#include "editor/database/idle_autosave.h"
#include "editor/devices/tablet.h"
#include "editor/render/shader_preview.h"
#include "editor/ui/canvas.h"
#include "editor/ui/canvas/follow_display.h"
#include "editor/ui/canvas/play_box.h"
#include "editor/ui/canvas/status_boxes.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/draw.h"
#include "editor/ui/dialog/numbers.h"
#include "editor/ui/event.h"
#include "editor/ui/icon.h"
#include "editor/ui/message_field.h"
#include "editor/ui/status.h"
#include "editor/ui/window.h"
#include "editor/view/refresh.h"
#include "platform/gl/gl.h"
#include "platform/gl/wheel.h"
#include "platform/irix/clock.h"

int32_t vn_dialogMoved = 0;

static constexpr int SCROLL_BAR = 20;

// ---- Presses

static struct {
    int x = -1, y = -1;
    bool underWay = false; // true until the dialog's loop asks for the next event
} lastPress;

// The button that was pressed; it is chosen if the release is on it too
static struct {
    int dialog = -1, item = -1;
} pressed;

void vn_dialogForgetPress()
{
    pressed = {};
}

bool vn_stillHeld(int button)
{
    gl::gsync();
    return vn_buttonHeld(button);
}

bool vn_shiftHeld()
{
    return gl::getbutton(gl::LEFTSHIFTKEY) || gl::getbutton(gl::RIGHTSHIFTKEY);
}

void vn_logRelease()
{
    int x, y;
    VN_getMouse(&x, &y);
    constexpr int releaseDevice = 4; // what the log expects for a released button
    VN_mouseLog(releaseDevice, 0, x, y);
}

void vn_waitToRepeat()
{
    irix::pause(vn_isPressed(gl::LEFTMOUSE) ? 0.06 : vn_isPressed(gl::MIDDLEMOUSE) ? 0.04 : 0.01);
}

static void readPosition(VN_Event *event)
{
    event->x = vn_tiedPosition(VN_coordx);
    event->y = vn_tiedPosition(VN_coordy);
}

static void choose(VN_Event *event, int item, bool isDouble = false)
{
    event->type = isDouble ? VN_EVENT_DIALOG_DOUBLE : VN_EVENT_DIALOG_ITEM;
    event->code = item;
}

static int itemAt(const __VN_Dialog *dialog, int x, int y);

static bool isInside(const VN_Scroll &item, int x, int y)
{
    if (const auto *group = vn_dataOf<VN_StructColSliders>(&item))
        return item.visible && group->subDialog && itemAt(group->subDialog, x, y);
    const int bar = item.type == VN_ITEM_TEXTVIEW ? SCROLL_BAR : 0;
    return item.visible && item.type != VN_ITEM_PLACEHOLDER && x >= item.x1 && x <= item.x2 + bar &&
           y >= item.y1 && y <= item.y2;
}

// Returns the item at a position, from 1; 0: none that can be used. Greyed items cover the items below them.
static int itemAt(const __VN_Dialog *dialog, int x, int y)
{
    for (int i = 0; i < dialog->nitems; ++i)
        if (isInside(dialog->items[i], x, y))
            return dialog->items[i].state == VN_STATE_GHOSTED ? 0 : i + 1;
    return 0;
}

static void log(const __VN_Dialog *dialog, int item, const char *what, const VN_Event *event)
{
    VN_log(VN_LOGTYPE_USER, "[%d,%d] dialog \"%s\": %s %s", dialog->number, item,
           dialog->title ? dialog->title : "", what,
           event->type == VN_EVENT_DIALOG_DOUBLE ? "double click" : "");
}

// ---- On buttons

static void drawPressed(__VN_Dialog *dialog, VN_Scroll *item, VN_ItemDrawFunc draw, bool isDown)
{
    const vn_DialogDrawing drawing(item);
    draw(item, isDown);
    if (!isDown && vn_dialogItem(dialog, dialog->defaultItem) == item)
        vn_dialogDefaultButtonMark(dialog);
}

// The button is drawn pressed while the pointer is on it.
static void trackButton(__VN_Dialog *dialog, VN_Scroll *item)
{
    const VN_ItemDrawFunc draw = VN_scrollGetDrawFuncPtr(item->type);
    if (!draw)
        return;

    bool isDown = true;
    drawPressed(dialog, item, draw, /*isDown=*/true);
    while (vn_buttonHeld()) {
        int x, y;
        VN_getMouse(&x, &y);
        if (isInside(*item, x, y) != isDown)
            drawPressed(dialog, item, draw, isDown = !isDown);
        gl::gsync();
    }
    if (isDown)
        drawPressed(dialog, item, draw, /*isDown=*/false);
    vn_logRelease();
}

// ---- On lists

static void pressList(__VN_Dialog *dialog, int item, VN_Event *event)
{
    VN_Scroll *list = vn_dialogItem(dialog, item);
    auto *view = vn_dataOf<VN_TextView>(list);
    if (!view)
        return;
    if (event->x > list->x2) {
        event->type = VN_EVENT_DIALOG_NONE;
        if (view->count == 0 && list->attachment)
            VN_dbHandleIconSlider(dialog, item - 1);
        else
            vn_handleSliderView(list, event->x, event->y, /*inDialog=*/1);
        return;
    }

    const int row = vn_scrollHandleTextView(list, /*inDialog=*/1, event->x, event->y);
    if (row >= 0 && event->type == VN_EVENT_DIALOG_DOUBLE && !view->entries[row].selected)
        VN_setTexviewSel(dialog, item, row, /*value=*/1,
                         /*redraw=*/1); // the second click had deselected the row
    event->x = row;
}

// ---- In the dialog

void vn_dialogPress(__VN_Dialog *dialog, VN_Event *event, int device)
{
    const int item = itemAt(dialog, event->x, event->y), x = event->x, y = event->y;
    if (!item)
        return;

    VN_Scroll *scroll = vn_dialogItem(dialog, item);
    const bool isDouble = abs(x - lastPress.x) <= 4 && abs(y - lastPress.y) <= 4 &&
                          int(uint32_t(vn_ticks()) - uint32_t(VN_timeClk)) < VN_doubleClickDelay;
    lastPress = {x, y, true};
    if (dialog->active != item - 1)
        vn_dialogCommit(dialog);

    choose(event, item, isDouble);
    switch (scroll->type) {
    case VN_ITEM_LABEL:
    case VN_ITEM_PLACEHOLDER:
        event->type = VN_EVENT_DIALOG_NONE;
        return;
    case VN_ITEM_BUTTON:
    case VN_ITEM_CHECKBOX:
    case VN_ITEM_RADIO:
    case VN_ITEM_SHADOW_BUTTON:
        event->type = VN_EVENT_DIALOG_NONE;
        pressed = {dialog->number, item};
        trackButton(dialog, scroll);
        return;
    default:
        break;
    }
    if (scroll->state != VN_STATE_ACTIVE) {
        event->type = VN_EVENT_DIALOG_NONE;
        return;
    }

    switch (scroll->type) {
    case VN_ITEM_AREA:
        event->value = device;
        break;
    case VN_ITEM_TEXTEDIT:
        log(dialog, item, "text edit", event);
        vn_dialogActivate(dialog, item);
        // A double click selects the whole text, as the right button does.
        vn_textEditPress(scroll, isDouble ? VN_buttonRight : device, x, y);
        break;
    case VN_ITEM_TEXTVIEW:
        log(dialog, item, "list", event);
        pressList(dialog, item, event);
        break;
    case VN_ITEM_HSLIDER:
    case VN_ITEM_VSLIDER:
        log(dialog, item, "slider", event);
        scroll->type == VN_ITEM_HSLIDER ? VN_handleHsliderBut(dialog, item)
                                        : VN_handleVsliderBut(dialog, item);
        break;
    case VN_ITEM_ARROWS:
        log(dialog, item, "tuning arrows", event);
        vn_tuningArrowsTrack(dialog, item, device, y);
        break;
    case VN_ITEM_POPUP:
        log(dialog, item, "popup menu", event);
        vn_dialogPopupItem(dialog, item, event);
        break;
    case VN_ITEM_COLSLIDERS:
        event->type = VN_EVENT_DIALOG_NONE;
        vn_dialogActivate(dialog, item);
        vn_colSlidersHandle(dialog, event, item, /*isPress=*/1);
        break;
    default:
        break;
    }
}

// ---- Outside the dialog

// These dialogs are text fields over a value on the screen, where a click anywhere else accepts.
static bool isFieldOverValue(const __VN_Dialog *dialog)
{
    static constexpr int numbers[] = {dialogs::view_angle::DIALOG, dialogs::first_frame::DIALOG,
                                      dialogs::last_frame::DIALOG, dialogs::current_frame::DIALOG,
                                      dialogs::transform_value::DIALOG};
    return std::find(std::begin(numbers), std::end(numbers), dialog->number) != std::end(numbers);
}

// Returns the part of the screen page at the press; VN_CANVAS_NONE where a dialog covers it
static int partBelow(const VN_Event *event)
{
    const TemporaryValue noDialog(VN_dialogActive, 0);
    return VN_activeCanvas && !vn_dialogAt(event->x, event->y)
               ? VN_fndCanvasPart(VN_activeCanvas, event->x, event->y)
               : VN_CANVAS_NONE;
}

// While a dialog is open, the frame can still be changed by its controls, unless another dialog covers them.
static void pressOutside(__VN_Dialog *dialog, VN_Event *event, int device)
{
    if (!VN_dialogActive)
        return;
    if (isFieldOverValue(dialog)) {
        vn_dialogCommit(dialog);
        return choose(event, dialog->defaultItem);
    }
    if (vn_isQuestion(dialog->number)) // the question is about the present state, which must not change
        return gl::ringbell();

    // The dialog's loop has to handle a typed text first. So the press goes back into the queue and is handled
    // afterwards.
    vn_dialogCommit(dialog);
    if (vn_dialogTypedItem(dialog)) {
        gl::qenter(device, 1);
        gl::qenter(VN_coordx, event->x);
        gl::qenter(VN_coordy, event->y);
        return;
    }

    switch (partBelow(event)) {
    case VN_CANVAS_TIMELINE:
        VN_setTimeline(event->x);
        break;
    case VN_CANVAS_PLAYBOX:
        VN_playBox(device, event->x, event->y);
        break;
    case VN_CANVAS_FRAMEBOX:
        VN_activeEvent->type = VN_EVENT_BOX;
        VN_handleCurrentFrame();
        break;
    default:
        gl::ringbell();
        return;
    }
    vn_dialogChangeHook(dialog);
    event->code = -1;
}

static void buttonDown(__VN_Dialog *dialog, VN_Event *event, int device, int value)
{
    readPosition(event);
    VN_mouseLog(device, value, event->x, event->y);
    event->data = dialog;
    vn_dialogForgetPress();

    const int x = event->x, y = event->y;
    if (x < dialog->x1 || x > dialog->x2 || y < dialog->y1 || y > dialog->y2 + TITLE_HEIGHT)
        pressOutside(dialog, event, device);
    else if (y <= dialog->y2)
        vn_dialogPress(dialog, event, device);
    else if (!isFieldOverValue(dialog) && dialog->number >= 0)
        vn_dialogDrag(dialog, x, y);
}

void vn_dialogRelease(__VN_Dialog *dialog, VN_Event *event)
{
    const int item = itemAt(dialog, event->x, event->y);
    if (vn_dataOf<VN_StructColSliders>(dialog, item))
        return vn_colSlidersHandle(dialog, event, item, /*isPress=*/0);
    if (item && pressed.item == item && pressed.dialog == dialog->number) {
        choose(event, item);
        log(dialog, item, "item", event);
    }
    vn_dialogForgetPress();
}

static void buttonUp(__VN_Dialog *dialog, VN_Event *event, int device, int value)
{
    readPosition(event);
    VN_mouseLog(device, value, event->x, event->y);
    event->data = dialog;
    vn_dialogRelease(dialog, event);
}

// ---- All that comes out of the queue

// For a dialog that can only be accepted: returns the button that closes it; 0: none. In dialogs with a "Discard"
// button, Escape must not close: a key pressed by mistake must neither discard nor save a painted picture
static int closingButton(const __VN_Dialog *dialog)
{
    int result = 0;
    for (int i = 0; i < dialog->nitems; ++i) {
        const VN_Scroll &item = dialog->items[i];
        const auto *button = item.type == VN_ITEM_BUTTON ? vn_dataOf<VN_TitleData>(&item) : nullptr;
        const std::string_view title = button && button->title ? button->title : "";
        if (title == "Discard")
            return 0;
        if (!result && (title == "OK" || title == "Ok" || title == "Close"))
            result = i + 1;
    }
    return result;
}

bool vn_dialogEscaped = false;

static void cancel(const __VN_Dialog *dialog, VN_Event *event)
{
    vn_dialogEscaped = true;
    if (isFieldOverValue(dialog))
        choose(event, dialogs::transform_value::CANCEL); // has the same number in all of them
    else if (dialog->cancelItem >= 0)
        choose(event, dialog->cancelItem + 1);
    else if (const int item = closingButton(dialog))
        choose(event, item);
}

bool vn_dialogQuits = false;

static void quit(const __VN_Dialog *dialog, VN_Event *event)
{
    vn_dialogQuits = true;
    choose(event, dialog->defaultItem);
    cancel(dialog, event);
}

// Escape acts at its release, and only in the dialog where it was pressed. If the press ended something else, such as a
// render that the dialog shows, the release must not close the dialog as well.
static const __VN_Dialog *escapedIn = nullptr;

static bool isReleasedElsewhere(const __VN_Dialog *dialog, int device)
{
    return device == gl::ESCKEY && std::exchange(escapedIn, nullptr) != dialog;
}

// Scrolls the list or the icons under the pointer.
static void wheelTurned(__VN_Dialog *dialog, bool isUp)
{
    constexpr int rows = 3, steps = 6;
    int x, y;
    VN_getMouse(&x, &y);
    if (vn_scrollIcons(x, y, isUp ? steps : -steps))
        return;
    VN_Scroll *item = vn_dialogItem(dialog, itemAt(dialog, x, y));
    if (item && item->type == VN_ITEM_TEXTVIEW)
        vn_listScroll(item, isUp ? -rows : rows);
}

VN_Event *vn_dialogFilterEvent(__VN_Dialog *dialog, VN_Event *event, int device, int value)
{
    if (device == gl::WHEELUP || device == gl::WHEELDOWN) {
        wheelTurned(dialog, device == gl::WHEELUP);
        return event;
    }
    switch (VN_fndEvent(device, value)) {
    case VN_QUEUE_BUTTON_DOWN:
    case VN_QUEUE_TABLET_DOWN:
        vn_statusNoteInput();
        buttonDown(dialog, event, device, value);
        break;
    case VN_QUEUE_BUTTON_UP:
    case VN_QUEUE_TABLET_UP:
        buttonUp(dialog, event, device, value);
        break;
    case VN_QUEUE_KEY_DOWN:
        vn_statusNoteInput();
        VN_keyLog(device, value);
        event->code = -1;
        if (device == gl::ESCKEY)
            escapedIn = dialog;
        break;
    case VN_QUEUE_KEY_UP:
        if (!isReleasedElsewhere(dialog, device) && vn_dialogHandleKeyDown(dialog, device, value, event))
            cancel(dialog, event);
        break;
    case VN_QUEUE_CHARACTER:
        if (vn_dialogHandleKeyDown(dialog, device, value, event))
            choose(event, dialog->defaultItem > 0 ? dialog->defaultItem : dialog->active + 1);
        break;
    case VN_QUEUE_REDRAW:
        if (vn_followDisplay())
            break;
        VN_redrawEverything(/*restoreColourMap=*/0);
        VN_dialogRefresh();
        break;
    case VN_QUEUE_FREEZE:
        event->type = VN_EVENT_STOWED;
        break;
    case VN_QUEUE_THAW:
        event->type = VN_EVENT_UNSTOWED;
        break;
    case VN_QUEUE_QUIT:
        quit(dialog, event);
        break;
    }
    return event;
}

// The tablet has to be polled, and previews go on while their dialog waits.
static void waitForEntry()
{
    while (VN_tabletActive && !gl::qtest()) {
        VN_tabletGetData();
        irix::pause(0.001);
    }
    if (!VN_shdbUIActive())
        return;
    for (int i = 0; i < 10 && !gl::qtest(); ++i)
        irix::pause(0.01);
    if (!gl::qtest())
        gl::qenter(gl::WAKEUP, 0);
}

VN_Event *VN_dialogHandleEvent(__VN_Dialog *dialog)
{
    // The second click of a double click waits while the first one is handled, which may take long.
    if (std::exchange(lastPress.underWay, false))
        VN_timeClk = vn_ticks();
    VN_stopActivity();
    vn_statusWorkDone();
    vn_autosaveWhileIdle();
    vn_refreshChanged();
    vn_dialogsShowChanges();
    waitForEntry();
    short value = 0;
    const int device = gl::qread(&value);
    VN_Event *event = VN_activeDialEvent;
    *event = {VN_EVENT_DIALOG_NONE, device, 0, 0, 0, nullptr, 0, device};
    vn_dialogMoved = 0;
    vn_dialogQuits = vn_dialogEscaped = false;
    vn_dialogForgetTypedItem();

    const int window = gl::winget();
    vn_uiDisableRedraw();
    vn_dialogFilterEvent(dialog, event, device, value);
    vn_uiEnableRedraw();
    vn_uiHandleWindowEvent(dialog, event, device, value);
    gl::winset(window);
    return event;
}

int VN_dialogGetEvent(__VN_Dialog *dialog)
{
    VN_Event *event = VN_dialogHandleEvent(dialog);
    const int item = std::exchange(event->code, 0);
    return event->type == VN_EVENT_DIALOG_ITEM || event->type == VN_EVENT_DIALOG_DOUBLE ? item
                                                                                        : std::min(item, 0);
}

int VN_getDialogEvent(__VN_Dialog *dialog)
{
    return VN_dialogGetEvent(dialog);
}

int vn_dialogGetItem(__VN_Dialog *dialog)
{
    static int waiting = 0;
    if (const int item = std::exchange(waiting, 0); item && vn_dialogTypedItem(dialog)) {
        vn_dialogForgetTypedItem();
        return item;
    }

    const int item = VN_dialogGetEvent(dialog), typed = vn_dialogTypedItem(dialog);
    if (!typed || typed == item)
        return item;
    waiting = std::max(item, 0);
    return typed;
}

bool vn_isEndedByReturn()
{
    return VN_activeDialEvent->device == gl::KEYBD;
}
