/*
 * Answers the editor's picking functions from a list of clicks rather than from a real view.
 * click() fills the event queue, and the functions below look up the click whose index the active
 * event carries.
 */
#include "tests/editor/geometry/scripted_user.h"
#include "core/system/event.h"
#include "editor/ui/event.h"

#include <stddef.h>
#include <utility>

#include "editor/view/pick.h"

UserScript user;

void UserScript::click(std::vector<Click> newClicks)
{
    while (VN_getEvent()) { // removes old events
    }
    clicks = std::move(newClicks);
    vn_pushQE(VN_EVENT_MENU);
    // The clicks follow the menu event in reverse, since what is pushed last is read first.
    for (int i = int(clicks.size()); i-- > 0;)
        vn_pushQE(VN_EVENT_VIEW, i, clicks[size_t(i)].button, 0, 0, view);
}

const UserScript::Click &UserScript::lastRead() const
{
    return clicks.at(size_t(VN_activeEvent->value));
}

int VN_getNearestPointProjection(__VN_Grafport *, __VN_GrafNode **node, int, int, int, float[4][4], int, int)
{
    *node = user.lastRead().node;
    return user.lastRead().point;
}
int VN_grafnodeInitProjection(__VN_Grafport *, __VN_GrafNode *, int, int, int)
{
    return 1;
}
int VN_hitProjDst(__VN_Grafport *, int, int, int *distance)
{
    *distance = 0;
    return user.lastRead().point;
}
