#pragma once

#include <stdint.h>

#include <initializer_list>

#include "core/dialog/on_screen.h"
#include "core/system/event.h"
#include "core/system/vector.h"

struct __VN_Grafport;

// Reads the user's input, one event after the other:
//
// - The drawing layer queues input of the mouse, the keyboard and windows (platform/gl/queue.cpp). event/queue.cpp
//   makes events of it: a press belongs to the part of the screen below the pointer (canvas/press.cpp), a key to the
//   held-key modes and quick keys (keymode/). Clicks made while the program was busy are dropped, except those with a
//   held key, and the right button where it ends a mode.
// - Events that concern windows and no module are handled on the way (event/filter.cpp).
// - The module's client looks the event up in the module's tables, and calls the function in that row
//   (module/client.h).
// - While scaling, rotation or translation is active in the panel, a press in a view transforms what the mode box says
//   (editor/model/transform/). These commands repeat a step while a button is held.
//
// Use the event to find out which button was pressed. vn_isPressed returns the present state of a button, and is only
// for drags. The mouse wheel works only in dialogs (wheelTurned).
//
// A command with its own loop:
//
//     while (VN_Event *event = VN_getEvent())
//         if (event->type != VN_EVENT_VIEW) {
//             VN_gotcha = 1; // the command has no use for it: the module handles it next
//             break;
//         }

// Waits for the next event and returns it; null: no more events can come, since there is no screen
VN_Event *VN_getEvent();
// allowQuickKeys 1, as module clients pass: also replays quick keys
VN_Event *VN_getMainEvent(int allowQuickKeys);

// 1: a command has read VN_activeEvent without using it. The module's client then handles it, and clears this
extern int32_t VN_gotcha;
extern VN_Event *VN_activeEvent;     // the event read last
extern VN_Event *VN_activeDialEvent; // the last event of a dialog

// Queues an event that is read before all input. The last pushed event is read first; at most 9 wait
void vn_pushQE(VN_EventType type, int value = 0, int code = 0, int x = 0, int y = 0, void *data = nullptr);

// Drops waiting keys and clicks, up to the next event of the window system. For loops that begin or end
void vn_dropTypedAhead();

// Lets the user look at what was drawn over the views. The next press ends this, and counts like any other
void vn_letUserLook(float seconds);

// For commands that read the queue themselves: returns true if the window is to be closed. Then the command has to end,
// and the module's client reads the request again
bool vn_requeuesQuit(int device);

// ---- The pointer and its buttons

void VN_getMouse(int *x, int *y); // on the screen

// The place at which the view was pressed, even if that was long ago. While the button is held: the place of the
// pointer
void vn_getPressPosition(const __VN_Grafport *view, int *x, int *y);

// Whether a button of the mouse, or of the tablet if it is in use, is held; 0: any button. Loops that follow the
// pointer run until this is false. Each call also redraws the views that have been marked
bool vn_buttonHeld(int button = 0);

int VN_mouseDown(int button); // gl::LEFTMOUSE or gl::MIDDLEMOUSE; any other value means the right button
int VN_DoubleClickStatus();   // 1: the last press was a double click
int vn_ticks();               // the present time in 1/100 s; wraps around
extern int32_t VN_doubleClickDelay; // = 30; in ticks of 1/100 s
extern int32_t VN_timeClk;          // when the last press had been handled, in ticks

// GL devices for buttons and position: gl::LEFTMOUSE, gl::MOUSEX and so on, or those of the tablet
extern int32_t VN_buttonLeft, VN_buttonMiddle, VN_buttonRight;
extern int32_t VN_coordx, VN_coordy;
extern int32_t VN_deviceUse; // 1: the tablet is in use
void vn_deviceMouse();       // back to the mouse
void deviceTablet();         // to the tablet, after a question

// ---- Checks during long operations

bool vn_isPressed(int button); // whether a button of mouse or tablet is down now; also draws the marked views

// Whether a mouse button or Escape is down, or was pressed, however briefly. The press stays in the queue, but ends no
// mode any more
bool vn_wasPressed(int key);

// For vn_User::wantsToStop: whether Escape or one of the buttons was pressed. Takes the press out of the queue
bool vn_takeStopPress(std::initializer_list<int> buttons);

// ---- The queue, for the event layer

void VN_initEvent(); // call once, after the main window was opened: queues devices, removes the keys of held-key modes

// Zones of the main window that aren't defined by the screen pages; inclusive
struct VN_ScreenZones {
    VN_Irect frameBox, statusBox, timeline; // the frame box covers the end of the timeline
    int32_t logoLeft, logoRight;            // in the title zone
};
extern VN_ScreenZones vn_screenZones;
void VN_eventInitPos(); // computes the zones for the present screen size

// Reads one entry of the queue and returns its event, which may be NONE. Ignores pushed events, and doesn't filter
VN_Event *vn_getNextEvent(int allowQuickKeys);

// The class of a queue entry. Releases have no position. INPUTCHANGE is handled at once, and counts as OTHER
enum VN_QueueClass : int32_t {
    VN_QUEUE_OTHER,
    VN_QUEUE_KEY_DOWN,
    VN_QUEUE_KEY_UP,
    VN_QUEUE_BUTTON_DOWN,
    VN_QUEUE_BUTTON_UP,
    VN_QUEUE_TABLET_DOWN,
    VN_QUEUE_TABLET_UP,
    VN_QUEUE_REDRAW,
    VN_QUEUE_FREEZE,
    VN_QUEUE_THAW,
    VN_QUEUE_REDRAWICON,
    VN_QUEUE_QUIT,
    VN_QUEUE_CHARACTER
};
int VN_fndEvent(int device, int value); // returns a VN_QueueClass

int vn_tiedPosition(int valuator); // position of a button just read; ask for VN_coordx first, then VN_coordy

// Returns 1 if the event concerned only the windows, so that the module's client ignores it
int vn_eventFilter(VN_Event *event);
void vn_handleStow(); // call when the main window was closed to an icon
void vn_handleUnstow();
