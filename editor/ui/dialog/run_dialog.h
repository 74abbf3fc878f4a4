#pragma once

#include "core/system/event.h"
#include "editor/ui/dialog.h"

// The loops that most dialogs need, and what their items do.

// A dialog with OK as its first and Cancel as its second item: fill(dialog) before it is drawn, clicked(dialog, item) for all
// other items, also for a text that was changed and left by whatever way, accept(dialog) when the user is content. Answers 1
// then; 0 also without the dialog. `otherOk` is an item that is clicked and then accepts too
template <class Fill, class Clicked, class Accept>
int vn_runDialog(int number, const Fill &fill, const Clicked &clicked, const Accept &accept, int otherOk = 1)
{
    enum { OK = 1, CANCEL = 2 };
    __VN_Dialog *dialog = VN_dialogOpen(number);
    if (!dialog)
        return 0;

    fill(dialog);
    VN_dialDraw(dialog, 1);
    int item = 0;
    while (item != OK && item != CANCEL && item != otherOk) {
        const VN_Event *event = VN_dialogHandleEvent(dialog);
        item = event && event->type != VN_EVENT_DIALOG_NONE ? event->code : 0;
        if (const int typed = vn_dialogTyped(dialog); typed && typed != item)
            clicked(dialog, typed);
        if (item > CANCEL)
            clicked(dialog, item);
    }
    const bool accepted = item != CANCEL;
    if (accepted)
        accept(dialog);
    dialog->changeHook = nullptr; // it draws what the caller has
    VN_dialogClose(dialog);
    return accepted;
}

// One that is open already, until the user leaves it by one of these two items; false: cancelled. Its items can still be read
// then. handle(dialog, item, data), for all others, may be null
using vn_ItemHandler = void (*)(__VN_Dialog *dialog, int item, void *data);
bool vn_askDialog(__VN_Dialog *dialog, int accept, int cancel, vn_ItemHandler handle = nullptr,
                  void *data = nullptr);

// ---- Items

// Buttons of which one is chosen: `count` items from `first` on. Whoever holds it remembers the choice
struct vn_Choice {
    int first, count;
    int chosen = 0;

    void show(__VN_Dialog *dialog) const;
    bool take(__VN_Dialog *dialog, int item); // a click; false: on something else
};

// One button of a group goes on, the others off.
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

inline int vn_flipItem(__VN_Dialog *dialog, int item)
{
    const int on = !vn_itemIsOn(dialog, item);
    VN_setStateItem(dialog, item, on);
    return on;
}

// What was typed beyond 0 to 1 is taken, and shown, as the nearest of them.
inline float vn_shareOf(__VN_Dialog *dialog, int item)
{
    const float typed = VN_getTexedFloat(dialog, item), share = typed > 0 ? std::min(typed, 1.0f) : 0;
    if (share != typed)
        VN_setTexed(dialog, item, share == 1 ? "1" : "0");
    return share;
}
