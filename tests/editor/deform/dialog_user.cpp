/*
 * Answers requests for a click from a script: each call logs the three mouse button texts, then
 * takes the next node from the front of the queue, or returns null once it is empty.
 */
#include "tests/editor/deform/dialog_user.h"

#include "editor/model/commands.h"
#include "editor/ui/status.h"

PickingUser dialogUser;

__VN_GrafNode *VN_pickGrafNode(VN_Event **event, int)
{
    transcriptDo("asked for a click: left " + quotedText(VN_currentLeftmouse) + ", middle " +
                 quotedText(VN_currentMiddlemouse) + ", right " + quotedText(VN_currentRightmouse));
    // Static, since the caller gets its address and reads it after the return.
    static VN_Event click;
    click.code = dialogUser.pickButton;
    click.data = dialogUser.view;
    *event = &click;
    if (dialogUser.picks.empty())
        return nullptr;
    __VN_GrafNode *node = dialogUser.picks.front();
    dialogUser.picks.pop_front();
    return node;
}
