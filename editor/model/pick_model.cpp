// Commands that ask the user to pick something.

#include "core/system/event.h"
#include "editor/model/commands.h"
#include "editor/ui/event.h"
#include "editor/ui/keymode.h"
#include "editor/view/pick.h"
#include "platform/gl/devices.h"

// One bit for each button, so a mask can name several: 5 is left or right. Other devices give 0
// and match no mask.
static int buttonBit(int device)
{
    return device == gl::LEFTMOUSE ? 4 : device == gl::MIDDLEMOUSE ? 2 : device == gl::RIGHTMOUSE ? 1 : 0;
}

// Waits until a click hits something. *event holds the last event even if the result is null, so
// the caller can see what ended the wait.
__VN_GrafNode *VN_pickGrafNode(VN_Event **event, int abortButtons)
{
    for (;;) {
        *event = VN_getEvent();
        if (!*event)
            return nullptr;

        VN_Event &next = **event;
        // Camera moves and fast keys are dealt with by these calls, and the wait goes on.
        const bool isHandled = (next.type == VN_EVENT_VIEW && VN_checkSupra(&next, VN_KEYS_CAMERA)) ||
                               (next.type == VN_EVENT_FASTKEY && VN_fastKey(&next));
        if (isHandled || next.type == VN_EVENT_NONE)
            continue;
        if (next.type != VN_EVENT_VIEW)
            VN_gotcha = 1; // another command: the module handles it
        if (next.type != VN_EVENT_VIEW || (buttonBit(next.code) & abortButtons))
            return nullptr;
        // A click that hits nothing doesn't end the command.
        if (__VN_GrafNode *node = VN_gLSelect(static_cast<__VN_Grafport *>(next.data)))
            return node;
    }
}

VN_Event *vn_nextPick()
{
    while (VN_Event *event = VN_getEvent()) {
        if (event->type == VN_EVENT_NONE)
            continue;
        if (event->type != VN_EVENT_VIEW) {
            VN_gotcha = 1;
            return nullptr;
        }
        // Events of a view with none of the three button codes are dropped, and the loop waits for
        // the next one.
        if (event->code == VN_buttonRight)
            return nullptr;
        if (event->code == VN_buttonLeft || event->code == VN_buttonMiddle)
            return event;
    }
    return nullptr;
}
