/*
 * Runs an open dialog until one of two items ends it, and keeps a group of radio buttons in step
 * with its chosen index.
 */
#include "editor/ui/dialog/run_dialog.h"

#include "core/dialog/dialog.h"

bool vn_askDialog(__VN_Dialog *dialog, int accept, int cancel, vn_ItemHandler handle, void *data)
{
    if (!dialog)
        return false;
    VN_dialogDraw(dialog);
    int item;
    while ((item = VN_dialogGetEvent(dialog)) != accept && item != cancel)
        if (handle && item > 0)
            handle(dialog, item, data);
    VN_dialogClose(dialog);
    return item == accept;
}

void vn_Choice::show(__VN_Dialog *dialog) const
{
    for (int i = 0; i < count; ++i)
        VN_setStateItem(dialog, first + i, i == chosen);
}

bool vn_Choice::handleClick(__VN_Dialog *dialog, int item)
{
    // With `first` 5 and `count` 3, items 5 to 7 belong to the group, and item 6 gives `chosen` 1.
    if (item < first || item >= first + count)
        return false;
    chosen = item - first;
    show(dialog);
    return true;
}
