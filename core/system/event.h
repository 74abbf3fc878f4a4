#pragma once

#include <stdint.h>

enum VN_EventType : int32_t;

// Events: what the user did with mouse, tablet and keys. Commands read them one at a time.

// Only two records exist and are reused in turn: copy an event before reading the next
struct VN_Event {
    VN_EventType type;
    // Events in a view: the position of the view. Menus: the menu's id. Panel: the group's number. Dialogs: the GL
    // device, or the entry chosen in a popup item, from 0, or -1
    int32_t value;
    // Events in a view: the GL device of the mouse button, -1 when the view was remade. Menus: the entry, from 0.
    // Panel: the control's number, -1 for the group, 4 for its corner square. Dialogs: the item, from 1, or 0 or -1 for
    // none. Fast keys: the held-key mode
    int32_t code;
    int32_t x, y;    // pointer on the screen
    void *data;      // the view, dialog or group; a text in events that the program itself has queued
    int32_t subCode; // 1 = menu entry of a custom effect
    int32_t device;  // what `qread` returned
};

enum VN_EventType : int32_t {
    VN_EVENT_NONE,
    VN_EVENT_START,
    VN_EVENT_LEAVE,
    VN_EVENT_REENTER,
    VN_EVENT_EXIT,  // the program ends
    VN_EVENT_VIEW,  // a button pressed in a view
    VN_EVENT_MENU,  // a menu entry
    VN_EVENT_OTHER, // a menu entry of another kind, or the mouse in a dialog (data)
    VN_EVENT_GROUP,
    VN_EVENT_CONTROL,      // a control of the panel
    VN_EVENT_DROPPED = 11, // only seen by the event filter
    VN_EVENT_REFRESH_ALL,  // handled by the event filter, then passed on to the client
    VN_EVENT_REDRAW_VIEW,  // redraws by the view's display mode (data null: the frame changed)
    VN_EVENT_REFRESH_VIEW,
    VN_EVENT_REFRESH_VIEW_ON, // like VN_EVENT_REFRESH_VIEW, then passed on to the client
    VN_EVENT_TABLET,
    VN_EVENT_GHOSTED, // an entry that is greyed out
    // Nothing was chosen, as with a key, a scroll bar or a label. Loops ignore it; it never means that the window was
    // closed
    VN_EVENT_DIALOG_NONE,
    VN_EVENT_DIALOG_DOUBLE,
    VN_EVENT_DIALOG_ITEM, // a single click on an item
    VN_EVENT_STOWED = 22,
    VN_EVENT_UNSTOWED, // only seen by the event filter
    VN_EVENT_BOX = 25, // current frame or status
    VN_EVENT_FASTKEY,
    VN_EVENT_REDRAW,
    VN_EVENT_QUIT, // only seen by the event filter

    // Only seen by the event filter: redraws one view, or all for null
    VN_EVENT_REDRAW_LAYOUT = 30,
    VN_EVENT_REDRAW_WINDOW,
    VN_EVENT_REDRAW_GADGETS,
    VN_EVENT_LEARNED // part of a view that was clicked in learn mode
};
extern int32_t VN_sysid;            // main GL window, 0 or less before it is open
