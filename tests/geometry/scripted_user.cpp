/*
 * Plays the user in tests: it defines the dialog and pick functions itself and answers them from
 * the global `user`. VN_dialogOpen takes the next script, VN_dialogGetEvent reports its actions
 * one by one, and `texts` keeps what is written to the items. Clicks go through the event queue,
 * and the pick functions use the active event to find the click they answer for.
 */
#include "tests/geometry/scripted_user.h"

#include <stdlib.h>
#include <utility>

#include "core/graphic/pick.h"
#include "core/ui/dialog.h"

UserScript user;

// ---- Dialogs

static VN_Scroll items[20];
static __VN_Dialog openDialog;
static std::deque<UserScript::Action> actions;

__VN_Dialog *VN_dialogOpen(int)
{
    if (user.dialogs.empty())
        return nullptr;
    actions = std::move(user.dialogs.front());
    user.dialogs.pop_front();
    openDialog.items = items;
    return &openDialog;
}

int VN_dialogGetEvent(__VN_Dialog *dialog)
{
    constexpr int cancel = 2;
    // Once the actions are used up, each call reports cancel, so a loop that waits for it comes to
    // its end.
    if (actions.empty())
        return cancel;
    const UserScript::Action action = actions.front();
    actions.pop_front();
    // The text is set first, so the item's refresh has already run when the item is reported.
    if (!action.typed.empty())
        VN_setTexed(dialog, action.item, action.typed.c_str());
    return action.item;
}

void VN_dialogDraw(__VN_Dialog *) {}
void VN_dialogClose(__VN_Dialog *) {}
void VN_setItemTitle(__VN_Dialog *, int item, const char *title)
{
    user.texts[item] = title;
}
void VN_setStateItem(__VN_Dialog *, int item, int state)
{
    user.texts[item] = std::to_string(state);
}
// An item without a text reads as 0, because operator[] adds an empty string.
void VN_getStateItem(__VN_Dialog *, int item, int *state)
{
    *state = atoi(user.texts[item].c_str());
}
void VN_setTexed(__VN_Dialog *dialog, int item, const char *text)
{
    user.texts[item] = text;
    if (const auto refresh = dialog->items[item - 1].refresh)
        refresh(dialog);
}
int VN_getTexedLong(__VN_Dialog *, int item)
{
    return atoi(user.texts[item].c_str());
}
float VN_getTexedFloat(__VN_Dialog *, int item)
{
    return strtof(user.texts[item].c_str(), nullptr);
}

// ---- Clicks

void UserScript::click(std::vector<Click> all)
{
    while (VN_getEvent()) { // those of before
    }
    clicks = std::move(all);
    // What is pushed last is read first, so the menu event goes in before the clicks, and these go
    // in backwards. Each carries the index of its click as its value, which now() looks up.
    vn_pushQE(VN_EVENT_MENU, 0, 0, 0, 0, nullptr);
    for (int i = int(clicks.size()); i-- > 0;)
        vn_pushQE(VN_EVENT_VIEW, i, clicks[size_t(i)].button, 0, 0, view);
}

const UserScript::Click &UserScript::now() const
{
    return clicks.at(size_t(VN_activeEvent->value));
}

int VN_getNearestPointProjection(__VN_Grafport *, __VN_GrafNode **node, int, int, int, float[4][4], int, int)
{
    *node = user.now().node;
    return user.now().point;
}
int VN_grafnodeInitProjection(__VN_Grafport *, __VN_GrafNode *, int, int, int)
{
    return 1;
}
int VN_hitProjDst(__VN_Grafport *, int, int, int *distance)
{
    *distance = 0;
    return user.now().point;
}
