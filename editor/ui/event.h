#pragma once

#include <stdint.h>

#include "core/system/event.h"
#include "core/system/vector.h"

struct __VN_Grafport;
struct VN_Event;

// classes of VN_fndEvent; 5, 6 tablet button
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
extern VN_Event *VN_activeEvent, *VN_activeDialEvent; // the one read last; what a dialog answered last

// a command that ends on an event it did not use sets 1 and leaves the event in its client's
// pointer; the client clears it
extern int32_t VN_gotcha;
extern int32_t VN_coordx, VN_coordy; // = 266, 267; pointer valuators, tablet 270, 271

// = 103, 102, 101; devices standing for the buttons
extern int32_t VN_buttonLeft, VN_buttonMiddle, VN_buttonRight;
extern int32_t VN_deviceUse;        // 1 tablet
extern int32_t VN_timeClk;          // ticks at the last press
extern int32_t VN_doubleClickDelay; // = 30; ticks of 1/100 s

void VN_initEvent(); // once, after the main window was opened: which devices are heard, and the two records

// Places on the main window that no screen layout names: inclusive
struct VN_ScreenZones {
    VN_Irect frameBox, statusBox, timeline; // the frame box lies over the timeline's end
    int32_t logoLeft, logoRight;            // in the title zone
};
extern VN_ScreenZones vn_screenZones;
void VN_eventInitPos(); // fills them for this screen

// The next event; waits for it. Null where none can come any more: without a screen. allowSwift is no wait flag: 1, as
// module clients pass, replays quick keys
VN_Event *VN_getMainEvent(int allowSwift);
VN_Event *VN_getEvent(); // VN_getMainEvent(0), for commands with a loop of their own

// one entry of the queue, whatever comes of it: no pushed events, no filter
VN_Event *vn_getNextEvent(int allowSwift);

// Keys and clicks that wait are forgotten, up to the next event of the window system: a loop of its own begins or ends
void vn_dropTypedAhead();

// class of a raw queue entry, VN_QUEUE_: 4 is a release, no position; INPUTCHANGE is handled here
// and is 0
int VN_fndEvent(int device, int value);

// read before any device input, last pushed first, at most 9
void vn_pushQE(VN_EventType type, int value, int code, int x, int y, void *data);
int VN_DoubleClickStatus();       // 1: the last press was a double click
int VN_getCurrentSwiftKey();      // quick key being replayed, -1 none
int VN_mouseDown(int button);     // 103 left, 102 middle, others right
void VN_getMouse(int *x, int *y); // screen position
void VN_queueKeyboard();          // text keys and auto-repeat on: a dialog starts
void VN_unqueueKeyboard();        // off: it ends

// while Alt or Ctrl is held, letters choose from the panel: VN_mnemonicsTypes
void vn_setMnemonicMode(int type);

// one character, '?' for keys without one
void VN_keyboardToCar(int key, int shift, int caps, char *character);
void vn_disableRepeat();             // the first call keeps the user's setting
void vn_restoreRepeat();             // puts it back, if one was kept
void vn_resetKeyboard();             // puts it back at exit
int vn_eventFilter(VN_Event *event); // 1 consumed: the client must not see it; also starts the autosave
void vn_handleStow();                // main window closed to an icon
void vn_handleUnstow();
void vn_deviceMouse(); // pointer back to the mouse
void deviceTablet();   // pointer to the tablet, asks first

// devices held now, in table order, rest -1: the keys of a _VN_supraKeysequence
void vn_getKeySequence(int keys[4]);

// Of a button just read from the queue, where it follows: VN_coordx, then VN_coordy
int vn_tiedPosition(int valuator);

// Where the view was pressed, however long ago; as long as the button is held, where the pointer is now
void vn_getPressPlace(const __VN_Grafport *view, int *x, int *y);
