// Popup menus of dialogs

#include "core/dialog/items.h"
#include "core/dialog/menu.h"
#include "core/system/event.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/event.h"
#include "editor/ui/event.h"
#include "editor/ui/menu.h"
#include "platform/gl/gl.h"

// The menu opens after the button is released, and another click chooses an entry.
static void awaitRelease()
{
    while (vn_buttonHeld())
        gl::gsync();
    const auto isRelease = [](int device) {
        return device == gl::LEFTMOUSE || device == gl::MIDDLEMOUSE || device == gl::RIGHTMOUSE ||
               device == VN_coordx || device == VN_coordy;
    };
    while (isRelease(gl::qtest()))
        gl::qread(nullptr);
}

void vn_dialogPopupItem(__VN_Dialog *dialog, int item, VN_Event *event)
{
    VN_Scroll *scroll = vn_dialogItem(dialog, item);
    const auto *popup = vn_dataOf<VN_PopupData>(scroll);
    event->value = -1;
    event->code = 0;
    if (!popup || !popup->menu)
        return;

    awaitRelease();
    vn_popupPrepared(popup->menu, scroll->x1, scroll->y1);
    event->value = vn_popupHandle(popup->menu);
    if (event->value >= 0)
        event->code = item;
    VN_dialogRefresh(); // redraws the dialogs, which the menu has covered
}
