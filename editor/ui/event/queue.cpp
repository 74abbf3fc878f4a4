// Reads the queue of the main window, one entry at a time, and turns entries into events.

#include <algorithm>
#include <deque>
#include <stdlib.h>
#include <utility>
#include <vector>

#include "core/anim/updlist.h"
#include "core/model/active_module.h"
#include "core/model/schematic.h"
#include "core/model/view.h"
#include "core/system/event.h"
#include "core/system/hardware.h"
#include "core/system/log.h"
#include "core/system/process.h"
#include "core/system/progress.h"
#include "editor/database/idle_autosave.h"
#include "editor/devices/tablet.h"
#include "editor/system/hardware.h"
#include "editor/ui/canvas.h"
#include "editor/ui/canvas/follow_display.h"
#include "editor/ui/canvas/status_boxes.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/draw.h"
#include "editor/ui/event.h"
#include "editor/ui/event/keyboard.h"
#include "editor/ui/keymode.h"
#include "editor/ui/message_field.h"
#include "editor/ui/module.h"
#include "editor/ui/module/client.h"
#include "editor/ui/status.h"
#include "editor/view/refresh.h"
#include "platform/gl/gl.h"
#include "platform/gl/waiting.h"
#include "platform/irix/clock.h"

static VN_Event records[2];
VN_Event *VN_activeEvent = &records[0], *VN_activeDialEvent = &records[1];

int32_t VN_gotcha = 0;
int32_t VN_coordx = gl::MOUSEX, VN_coordy = gl::MOUSEY;
int32_t VN_buttonLeft = gl::LEFTMOUSE, VN_buttonMiddle = gl::MIDDLEMOUSE, VN_buttonRight = gl::RIGHTMOUSE;
int32_t VN_deviceUse = 0;
int32_t VN_timeClk = 0;
int32_t VN_doubleClickDelay = 30;

void VN_initEvent()
{
    VN_deviceUse = 0;
    vn_disableRepeat();
    for (int device : {int(gl::BREAKKEY), int(gl::KEYBD), int(gl::WINQUIT), int(gl::WINFREEZE),
                       int(gl::WINTHAW), int(gl::INPUTCHANGE)})
        gl::qdevice(device);
    vn_qdeviceSupraMode();
    for (int button : {VN_buttonLeft, VN_buttonMiddle, VN_buttonRight}) {
        gl::qdevice(button);
        gl::tie(button, VN_coordx, VN_coordy);
    }
    VN_initSupraKeys();
}

// ---- Events that the program queues for itself

static constexpr size_t MOST_PUSHED = 9;
static std::deque<VN_Event> pushed;

void vn_pushQE(VN_EventType type, int value, int code, int x, int y, void *data)
{
    pushed.push_front({type, value, code, x, y, data, 0, 0});
    if (pushed.size() > MOST_PUSHED)
        pushed.pop_back();
}

// ---- Entries of the queue

static bool isWindowEvent(int device)
{
    return device == gl::REDRAW || device == gl::INPUTCHANGE ||
           (device >= gl::WINFREEZE && device <= gl::WINQUIT);
}

bool vn_requeuesQuit(int device)
{
    if (device == gl::WINQUIT)
        gl::qenter(gl::WINQUIT, VN_sysid);
    return device == gl::WINQUIT;
}

void vn_dropTypedAhead()
{
    for (int next = gl::qtest(); next && !isWindowEvent(next); next = gl::qtest())
        gl::qread(nullptr);
}

// The window under the pointer gets the input if it is the main window or belongs to a dialog.
static void inputChanged(int window)
{
    short newest;
    while (gl::qtest() == gl::INPUTCHANGE) {
        gl::qread(&newest);
        window = newest;
    }
    if (!window || (window != VN_sysid && !vn_dialIsOpenWinId(window)))
        return;

    gl::winset(window);
    VN_template.currentWindow = window;
    if (window == VN_sysid)
        gl::drawmode(gl::NORMALDRAW);
}

// By the device numbers of keys; without Break and Caps Lock
static bool isKey(int device)
{
    static constexpr int ranges[][2] = {{3, 3},   {5, 12},    {14, 59},   {61, 70},   {73, 76},
                                        {80, 83}, {143, 157}, {162, 162}, {164, 164}, {167, 169}};
    return std::any_of(std::begin(ranges), std::end(ranges),
                       [device](const int *range) { return device >= range[0] && device <= range[1]; });
}

int VN_fndEvent(int device, int value)
{
    switch (device) {
    case gl::LEFTMOUSE:
    case gl::MIDDLEMOUSE:
    case gl::RIGHTMOUSE:
        return value ? VN_QUEUE_BUTTON_DOWN : VN_QUEUE_BUTTON_UP;
    case gl::BPAD0:
    case gl::BPAD1:
    case gl::BPAD2:
    case gl::BPAD3:
        return value ? VN_QUEUE_TABLET_DOWN : VN_QUEUE_TABLET_UP;
    case gl::KEYBD:
        return VN_QUEUE_CHARACTER;
    case gl::CAPSLOCKKEY: // it stays down until it is pressed again
        return VN_QUEUE_KEY_DOWN;
    case gl::REDRAW:
        return VN_QUEUE_REDRAW;
    case gl::WINFREEZE:
        return VN_QUEUE_FREEZE;
    case gl::WINTHAW:
        return VN_QUEUE_THAW;
    case gl::REDRAWICONIC:
        return VN_QUEUE_REDRAWICON;
    case gl::WINQUIT:
        return VN_QUEUE_QUIT;
    case gl::INPUTCHANGE:
        inputChanged(value);
        return VN_QUEUE_OTHER;
    }
    if (!isKey(device))
        return VN_QUEUE_OTHER;
    return value ? VN_QUEUE_KEY_DOWN : VN_QUEUE_KEY_UP;
}

// ---- Presses

int vn_ticks()
{
    return int(uint32_t(int64_t(irix::now() * 100)));
}

static struct {
    int device = 0, x = -1, y = -1;
    bool isDouble = false;
} lastPress;

int VN_DoubleClickStatus()
{
    return lastPress.isDouble;
}

int vn_tiedPosition(int valuator)
{
    short value;
    if (gl::qtest() != valuator)
        return gl::getvaluator(valuator);
    gl::qread(&value);
    return value;
}

static void buttonDown(int device, int value)
{
    const int x = vn_tiedPosition(VN_coordx), y = vn_tiedPosition(VN_coordy);
    VN_mouseLog(device, value, x, y);
    vn_schematicReleaseOutside(x, y);
    // In many modes the buttons do different things, so presses of two different buttons are no double click.
    lastPress.isDouble = device == lastPress.device &&
                         int(uint32_t(vn_ticks()) - uint32_t(VN_timeClk)) < VN_doubleClickDelay &&
                         abs(x - lastPress.x) <= 1 && abs(y - lastPress.y) <= 1;
    vn_mouseButtonDown(device, value, x, y);
    lastPress.device = device;
    lastPress.x = x;
    lastPress.y = y;
    VN_timeClk = vn_ticks(); // set after the press was handled, which may have taken long
}

static void buttonUp(int device, int value)
{
    const int x = vn_tiedPosition(VN_coordx), y = vn_tiedPosition(VN_coordy);
    VN_mouseLog(device, value, x, y);
}

// ---- Reading

// Whether a command waits for clicks: quick keys must not interrupt it.
static bool commandUnderWay()
{
    switch (VN_active) {
    case VN_MODULE_MODEL:
        return VN_mdlMod;
    case VN_MODULE_MOTION:
        return VN_scnGetMode();
    case VN_MODULE_ACTOR:
        return VN_actorGetMode();
    case VN_MODULE_MATTER:
        return VN_mtrGetMode();
    default:
        return VN_toolsGetMode();
    }
}

static void waitForEntry()
{
    while (VN_tabletActive && !gl::qtest()) {
        VN_tabletGetData();
        irix::pause(0.001);
    }
}

static bool hasSeenViews = false; // the user pressed a button while vn_letUserLook waited, and means it

VN_Event *vn_getNextEvent(int allowQuickKeys)
{
    VN_Event &event = *VN_activeEvent;
    if (VN_supraMode)
        vn_deactivateSupraMode(VN_supraMode);
    if (allowQuickKeys && vn_quickKeyWaits() && !commandUnderWay()) {
        vn_quickKeyNext();
        return &event;
    }

    event.type = VN_EVENT_NONE;
    vn_quickKeyForget();
    waitForEntry();
    short value;
    event.device = gl::qread(&value);

    const int kind = VN_fndEvent(event.device, value);
    if (kind != VN_QUEUE_BUTTON_DOWN && kind != VN_QUEUE_BUTTON_UP)
        lastPress.isDouble = false;
    if (kind == VN_QUEUE_KEY_DOWN || kind == VN_QUEUE_KEY_UP || kind == VN_QUEUE_CHARACTER)
        VN_keyLog(event.device, value);
    if (kind == VN_QUEUE_BUTTON_DOWN || kind == VN_QUEUE_TABLET_DOWN) {
        hasSeenViews = false;
        vn_statusNoteInput(); // for keys, vn_keyDown decides this
    }
    if (kind == VN_QUEUE_KEY_DOWN && vn_schematicHolds())
        vn_schematicReleaseOutside(gl::getvaluator(VN_coordx), gl::getvaluator(VN_coordy));
    switch (kind) {
    case VN_QUEUE_KEY_DOWN:
        vn_keyDown(event.device);
        break;
    case VN_QUEUE_KEY_UP:
        vn_keyUp(event.device);
        break;
    case VN_QUEUE_CHARACTER:
        vn_keyboardChar(event.device, value);
        break;
    case VN_QUEUE_BUTTON_DOWN:
        buttonDown(event.device, value);
        break;
    case VN_QUEUE_BUTTON_UP:
        buttonUp(event.device, value);
        break;
    case VN_QUEUE_TABLET_DOWN:
        event = {VN_EVENT_TABLET, 0, event.device, gl::getvaluator(gl::BPADX), gl::getvaluator(gl::BPADY),
                 nullptr,         0, event.device};
        break;
    case VN_QUEUE_REDRAW:
        event.type = VN_EVENT_REDRAW;
        break;
    case VN_QUEUE_FREEZE:
        event.type = VN_EVENT_STOWED;
        break;
    case VN_QUEUE_THAW:
        event.type = VN_EVENT_UNSTOWED;
        break;
    case VN_QUEUE_QUIT:
        event.type = VN_EVENT_QUIT;
        break;
    }
    return &event;
}

static bool pressWaits()
{
    const auto isPress = [](const gl::QueueEntry &entry) {
        const bool isButton = entry.device == gl::LEFTMOUSE || entry.device == gl::MIDDLEMOUSE ||
                              entry.device == gl::RIGHTMOUSE;
        return entry.value && (isButton || isKey(entry.device));
    };
    return gl::qtest() && std::ranges::any_of(gl::waiting(), isPress);
}

static bool hasStoppedWork = false; // by Escape or a mouse button, which must not end the mode as well

// Drops clicks that were made while the program was busy, since the user couldn't see what they hit. Clicks with a held
// key stay, since the key says what they do. So do Escape, and the right button where it ends the mode. Otherwise the
// mode would go on, and the next click would change something.
static void dropClicksAhead()
{
    const bool canEndMode = !std::exchange(hasStoppedWork, false);
    hasSeenViews = hasSeenViews && pressWaits();
    if (hasSeenViews)
        return;
    const auto staysInQueue = [canEndMode](int next) {
        const bool endsMode = next == gl::ESCKEY || (next == gl::RIGHTMOUSE && vn_rightButtonEndsMode());
        return isWindowEvent(next) || (endsMode && canEndMode) || vn_heldModeWaits();
    };
    for (int next = gl::qtest(); next && !staysInQueue(next); next = gl::qtest())
        gl::qread(nullptr);
}

void vn_letUserLook(float seconds)
{
    if (VN_standaloneRenderer)
        return;
    if (!VN_supraMode)
        dropClicksAhead();
    const double end = irix::now() + double(seconds * VN_pauseFactor);
    while (irix::now() < end && !pressWaits())
        irix::pause(0.01);
    hasSeenViews = pressWaits();
}

static void readPrintingKeys()
{
    const auto areHeld = [](int one, int other) { return gl::getbutton(one) && gl::getbutton(other); };
    vn_printedLists = {areHeld(gl::LEFTSHIFTKEY, gl::RIGHTSHIFTKEY),
                       areHeld(gl::LEFTALTKEY, gl::LEFTCTRLKEY)};
}

VN_Event *VN_getMainEvent(int allowQuickKeys)
{
    VN_gotcha = 0; // an event that was left for the client is lost now
    VN_stopActivity();
    vn_statusWorkDone();
    if (!VN_supraMode && !VN_standaloneRenderer) {
        dropClicksAhead();
        vn_enterHeldMode();
    }
    if (!pushed.empty()) {
        *VN_activeEvent = pushed.front();
        pushed.pop_front();
        return VN_activeEvent;
    }
    if (VN_standaloneRenderer || !gl::inputPossible())
        return nullptr;

    vn_followDisplay();
    if (allowQuickKeys) // 0: a command waits for input
        vn_autosaveWhileIdle();
    vn_refreshChanged();
    if (hasSeenViews) // the press is read without waiting, and its menu may cover the views
        vn_refreshNow();
    vn_dialogsShowChanges();
    VN_Event *event = vn_getNextEvent(allowQuickKeys);
    while (event->device == gl::INPUTCHANGE && gl::qtest())
        event = vn_getNextEvent(allowQuickKeys); // or the click that follows would count as typed ahead
    if ((event->type == VN_EVENT_REDRAW && vn_followDisplay()) || vn_eventFilter(event))
        event->type = VN_EVENT_NONE;
    readPrintingKeys();
    return event;
}

VN_Event *VN_getEvent()
{
    return VN_getMainEvent(/*allowQuickKeys=*/0);
}

// ---- Checks during long operations

int VN_mouseDown(int button)
{
    return gl::getbutton(button == gl::LEFTMOUSE     ? VN_buttonLeft
                         : button == gl::MIDDLEMOUSE ? VN_buttonMiddle
                                                     : VN_buttonRight);
}

// Loops that follow the pointer call this in each pass, so it also shows the changes of the last pass.
bool vn_isPressed(int button)
{
    vn_refreshNow();
    return VN_mouseDown(button) || VN_tabletButton == button;
}

namespace
{
struct Entry {
    int device;
    short value;
};
} // namespace

static void putBack(const std::vector<Entry> &entries)
{
    for (const Entry &entry : entries)
        gl::qenter(entry.device, entry.value);
}

// Returns 1 if a button or Escape was pressed. Events of the window system go back into the queue.
int VN_mouseInterrupt()
{
    if (VN_standaloneRenderer)
        return 0;
    VN_tabletGetData();

    std::vector<Entry> kept;
    bool pressed = false, escaped = false;
    while ((!pressed || escaped) && gl::qtest()) {
        Entry entry;
        entry.device = gl::qread(&entry.value);
        if (isWindowEvent(entry.device))
            kept.push_back(entry);
        if (entry.device == gl::ESCKEY && entry.value) {
            // Waits for the release, which would otherwise close the dialog or mode that continues after this.
            while (gl::inputPossible() && gl::getbutton(gl::ESCKEY))
                irix::pause(0.01);
            pressed = escaped = true;
        }
        if (escaped)
            continue;
        const int kind =
            isWindowEvent(entry.device) ? VN_QUEUE_OTHER : VN_fndEvent(entry.device, entry.value);
        pressed = kind == VN_QUEUE_BUTTON_DOWN || kind == VN_QUEUE_TABLET_DOWN;
        if (kind == VN_QUEUE_BUTTON_DOWN) {
            vn_tiedPosition(VN_coordx);
            vn_tiedPosition(VN_coordy);
        }
    }
    putBack(kept);
    return pressed;
}

bool vn_wasPressed(int key)
{
    if (VN_tabletActive)
        VN_tabletGetData();

    std::vector<Entry> kept;
    bool pressed = key == gl::ESCKEY ? gl::getbutton(key) : vn_isPressed(key);
    while (gl::qtest()) {
        Entry entry;
        entry.device = gl::qread(&entry.value);
        pressed |= entry.device == key && entry.value;
        kept.push_back(entry);
    }
    putBack(kept);
    hasStoppedWork |= pressed;
    return pressed;
}

bool vn_takeStopPress(std::initializer_list<int> buttons)
{
    if (VN_standaloneRenderer)
        return false;
    if (VN_tabletActive)
        VN_tabletGetButtonUpEvent();
    if (!vn_wasPressed(gl::ESCKEY) && std::ranges::none_of(buttons, vn_wasPressed))
        return false;
    while (VN_mouseInterrupt()) {
        // takes away the press, which would also end a mode or answer the next question
    }
    return true;
}

void VN_getMouse(int *x, int *y)
{
    *x = gl::getvaluator(VN_coordx);
    *y = gl::getvaluator(VN_coordy);
}

void vn_getPressPosition(const __VN_Grafport *view, int *x, int *y)
{
    const VN_Event &press = *VN_activeEvent;
    VN_getMouse(x, y);
    const bool hasPlace = press.type == VN_EVENT_VIEW && press.data == view && (press.x || press.y);
    if (hasPlace && press.code > 0 && !vn_isPressed(press.code)) {
        *x = press.x;
        *y = press.y;
    }
}

// ---- Zones of the screen

VN_ScreenZones vn_screenZones;

void VN_eventInitPos()
{
    // For the normal and for the small font
    static constexpr VN_ScreenZones zones[] = {
        {{1089, 1149, 55, 76}, {290, 360, 0, 24}, {130, 1089, 53, 76}, 130, 365},
        {{871, 919, 44, 59}, {260, 340, 0, 20}, {104, 871, 42, 59}, 130, 365},
    };
    vn_screenZones = zones[VN_screenRes == VN_SCREEN_SMALL];
    const int growth = vn_screenGrowth().x;
    for (int32_t *x :
         {&vn_screenZones.frameBox.xmin, &vn_screenZones.frameBox.xmax, &vn_screenZones.timeline.xmax})
        *x += growth;

    vn_statusDisplayInitPos();
    vn_fsliderInitPos();
}
