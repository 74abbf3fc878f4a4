/*
 * Ties a function to a dialog for the lifetime of an object, whose destructor takes it out of the
 * hook and the items again, so the dialog must outlive the object.
 */
#include "editor/ui/dialog/follower.h"

#include "core/dialog/items.h"

vn_DialogFollower::vn_DialogFollower(__VN_Dialog *shown, VN_DialogFunc function)
    : dialog(shown), changed(function)
{
    dialog->changeHook = changed;
}

vn_DialogFollower::~vn_DialogFollower()
{
    dialog->changeHook = nullptr;
    // This clears the function of every item, not just of those passed to follow.
    for (int item = 1; item <= dialog->nitems; ++item)
        vn_dialogItem(dialog, item)->refresh = nullptr;
    showAnimation(/*source=*/nullptr, VN_SOURCE_NONE);
}

void vn_DialogFollower::follow(int item)
{
    if (VN_Scroll *followed = vn_dialogItem(dialog, item))
        followed->refresh = changed;
}

void vn_DialogFollower::showAnimation(void *source, VN_DialogSource kind)
{
    dialog->source = source;
    dialog->sourceKind = source ? kind : VN_SOURCE_NONE;
}
