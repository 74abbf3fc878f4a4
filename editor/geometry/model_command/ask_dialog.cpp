/*
 * Runs an open dialog until the user accepts or cancels, passing other positive items to the
 * handler, then closes it; a null dialog counts as cancelled.
 */
#include "core/dialog/dialog.h"
#include "core/geometry/model_command/frame.h"
#include "editor/geometry/model_command/frame.h"
#include "editor/ui/dialog.h"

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
