#include "tests/editor/deform/dialog_user.h"

#include "editor/model/commands.h"

PickingUser dialogUser;

__VN_GrafNode *VN_pickGrafNode(VN_Event **event, int)
{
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
