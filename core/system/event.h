#pragma once

#include <stdint.h>

enum VN_EventType : int32_t;

// Events: what the user did with mouse, tablet and keys, as commands read it, one at a time.

// two records are reused: copy before the next read
struct VN_Event {
    VN_EventType type;
    // view events: the view's position; menus: menu id; panel: group number; dialogs: GL device, or
    // the entry chosen in a popup item from 0, -1 none
    int32_t value;
    // view events: GL device of the mouse button, -1 when remade; menus: entry from 0; panel: control
    // number, -1 the group, 4 its corner square; dialogs: item from 1, 0 or -1 none; fast keys:
    // held-key mode
    int32_t code;
    int32_t x, y;    // pointer on the screen
    void *data;      // view, dialog or group; a text in pushed events
    int32_t subCode; // 1 = menu entry of a custom effect
    int32_t device;  // what qread gave
};

enum VN_EventType : int32_t {
    VN_EVENT_NONE,
    VN_EVENT_START,
    VN_EVENT_LEAVE,
    VN_EVENT_REENTER,
    VN_EVENT_CLEAN, // module switch
    VN_EVENT_VIEW,  // a press in a view
    VN_EVENT_MENU,  // an entry
    VN_EVENT_OTHER, // an entry of another kind, or the mouse in a dialog (data)
    VN_EVENT_GROUP,
    VN_EVENT_CONTROL,      // of the panel
    VN_EVENT_DROPPED = 11, // for the event filter
    VN_EVENT_REFRESH_ALL,  // for the event filter, and on to the client
    VN_EVENT_REDRAW_VIEW,  // by its display mode (data null: the frame changed)
    VN_EVENT_REFRESH_VIEW,
    VN_EVENT_REFRESH_VIEW_ON, // the second: and on to the client
    VN_EVENT_TABLET,
    VN_EVENT_GHOSTED, // ghosted entry
    // nothing chosen (key, scroll bar, label); loops pass over it, it never means "window closed"
    VN_EVENT_DIALOG_NONE,
    VN_EVENT_DIALOG_DOUBLE,
    VN_EVENT_DIALOG_ITEM, // double click on an item; an item
    VN_EVENT_STOWED = 22,
    VN_EVENT_UNSTOWED, // for the event filter
    VN_EVENT_BOX = 25, // current frame or status
    VN_EVENT_FASTKEY,
    VN_EVENT_REDRAW,
    VN_EVENT_QUIT, // for the event filter

    // for the event filter: of one or (null) all views
    VN_EVENT_REDRAW_LAYOUT = 30,
    VN_EVENT_REDRAW_WINDOW,
    VN_EVENT_REDRAW_GADGETS,
    VN_EVENT_LEARNED // a view part picked in learn mode
};
extern int32_t VN_sysid;            // main GL window, 0 or less before it is open
