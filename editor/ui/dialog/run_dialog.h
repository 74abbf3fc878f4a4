#pragma once

#include "core/system/event.h"
#include "editor/ui/dialog.h"

// Event loops for most dialogs, and helpers for their items.

// Runs a dialog whose first item is OK and whose second item is Cancel. fill(dialog) is called before the first
// drawing, clicked(dialog, item) for all other items, also when a changed text is left in any way, and accept(dialog)
// at the end if the user accepts. Returns true if accepted; false if cancelled, or if the dialog can't be opened.
// `otherOk`: another button that accepts, after clicked() has handled it
template <class Fill, class Clicked, class Accept>
bool vn_runDialog(int number, const Fill &fill, const Clicked &clicked, const Accept &accept, int otherOk = 1)
{
    enum { OK = 1, CANCEL = 2 };
    __VN_Dialog *dialog = VN_dialogOpen(number);
    if (!dialog)
        return false;

    fill(dialog);
    VN_dialDraw(dialog, VN_DIALOG_FIRST_DRAWING);
    int item = 0;
    while (item != OK && item != CANCEL && item != otherOk) {
        const VN_Event *event = VN_dialogHandleEvent(dialog);
        item = event && event->type != VN_EVENT_DIALOG_NONE ? event->code : 0;
        if (const int typed = vn_dialogTypedItem(dialog); typed && typed != item)
            clicked(dialog, typed);
        if (item > CANCEL)
            clicked(dialog, item);
    }
    const bool accepted = item != CANCEL;
    if (accepted)
        accept(dialog);
    dialog->changeHook = nullptr; // the hook draws data of the caller, which ends now
    VN_dialogClose(dialog);
    return accepted;
}

// Runs an open dialog until the user leaves it by one of these two items; false: cancelled. The items can still be read
// afterwards. handle(dialog, item, data) is called for all other items; may be null
using vn_ItemHandler = void (*)(__VN_Dialog *dialog, int item, void *data);
bool vn_askDialog(__VN_Dialog *dialog, int accept, int cancel, vn_ItemHandler handle = nullptr,
                  void *data = nullptr);

// ---- Items

// Radio buttons: `count` items from `first` on. The record remembers the chosen one
struct vn_Choice {
    int first, count;
    int chosen = 0;

    void show(__VN_Dialog *dialog) const;
    bool handleClick(__VN_Dialog *dialog, int item); // handles a click; false: it was on another item
};

// Switches one button of a group on and all others off.
template <class Items>
void vn_chooseRadio(__VN_Dialog *dialog, const Items &group, int chosen)
{
    for (const int item : group)
        VN_setStateItem(dialog, item, item == chosen);
}

inline int vn_itemIsOn(__VN_Dialog *dialog, int item)
{
    int state = 0;
    VN_getStateItem(dialog, item, &state);
    return state;
}

inline bool vn_flipItem(__VN_Dialog *dialog, int item)
{
    const bool on = !vn_itemIsOn(dialog, item);
    VN_setStateItem(dialog, item, on);
    return on;
}

// Reads a number from 0 to 1. Numbers outside this range are clamped, also in the field.
inline float vn_fractionOf(__VN_Dialog *dialog, int item)
{
    const float typed = VN_getTexedFloat(dialog, item), share = typed > 0 ? std::min(typed, 1.0f) : 0;
    if (share != typed)
        VN_setTexed(dialog, item, share == 1 ? "1" : "0");
    return share;
}
