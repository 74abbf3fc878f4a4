#pragma once

#include <stdint.h>

#include "core/system/event.h"
#include "core/system/vector.h"

struct __VN_Grafport;

// Reading what the user does, one event after the other. A command with a loop of its own:
//
//     while (VN_Event *event = VN_getEvent())
//         if (event->type != VN_EVENT_VIEW) {
//             VN_gotcha = 1; // it isn't for the command: its client goes on with it
//             break;
//         }

// The next event; waits for it. Null where none can come any more: without a screen
VN_Event *VN_getEvent();
VN_Event *VN_getMainEvent(int allowSwift); // 1, as module clients pass: quick keys are replayed

extern int32_t VN_gotcha; // who sets it leaves the event in its client's pointer, and the client clears it
extern VN_Event *VN_activeEvent;     // the one read last
extern VN_Event *VN_activeDialEvent; // what a dialog answered last

// Read before all that the user does, last pushed first, at most 9
void vn_pushQE(VN_EventType type, int value, int code, int x, int y, void *data);

// Keys and clicks that wait are forgotten, up to the next event of the window system: a loop of its own begins or ends
void vn_dropTypedAhead();

// For who reads the queue himself: the window is to be closed, and he ends. The module's client, which reads next, sees to it
bool vn_handsOnQuit(int device);

// ---- The pointer and its buttons

void VN_getMouse(int *x, int *y); // on the screen

// Where the view was pressed, however long ago; as long as the button is held, where the pointer is now
void vn_getPressPlace(const __VN_Grafport *view, int *x, int *y);

// Of the mouse or, where it is in use, of the tablet; 0: any of them. What follows the pointer goes on until it is false. Looks
// once for each picture of the screen
bool vn_buttonHeld(int button = 0);

int VN_mouseDown(int button);       // 103 left, 102 middle, others right
int VN_DoubleClickStatus();         // 1: the last press was a double click
extern int32_t VN_doubleClickDelay; // = 30; ticks of 1/100 s
extern int32_t VN_timeClk;          // ticks at the last press

// GL devices that stand for the buttons and the position: 103, 102, 101 and 266, 267; of the tablet 270, 271
extern int32_t VN_buttonLeft, VN_buttonMiddle, VN_buttonRight;
extern int32_t VN_coordx, VN_coordy;
extern int32_t VN_deviceUse; // 1 tablet
void vn_deviceMouse();       // pointer back to the mouse
void deviceTablet();         // to the tablet, asks first

// ---- The queue, for the event layer

void VN_initEvent(); // once, after the main window was opened: which devices are heard, and the two records

// Places on the main window that no screen layout names: inclusive
struct VN_ScreenZones {
    VN_Irect frameBox, statusBox, timeline; // the frame box lies over the timeline's end
    int32_t logoLeft, logoRight;            // in the title zone
};
extern VN_ScreenZones vn_screenZones;
void VN_eventInitPos(); // fills them for this screen

// One entry, whatever comes of it: no pushed events, no filter
VN_Event *vn_getNextEvent(int allowSwift);

// What an entry is. A release has no position; INPUTCHANGE is handled on the way, and is OTHER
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
int VN_fndEvent(int device, int value);

int vn_tiedPosition(int valuator); // of a button just read, where it follows: VN_coordx, then VN_coordy

int vn_eventFilter(
    VN_Event *event); // 1 it concerned the windows, and the client must not see it; also starts the autosave
void vn_handleStow(); // main window closed to an icon
void vn_handleUnstow();
