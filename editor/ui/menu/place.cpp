// Computes the sizes and positions of menus

#include <algorithm>

#include "core/dialog/menu.h"
#include "core/dialog/menu_build.h"
#include "core/system/hardware.h"
#include "draw/interface_colours.h"
#include "editor/ui/menu.h"
#include "platform/gl/gl.h"

// Gives menus their size and place on the screen. vn_popupPrepared fits a menu to its texts, hangs
// it from a given point and moves it onto the screen; placeSubmenus then does the same for the
// menus below it. Each submenu is placed relative to its parent, so the parent must have its final
// position first.
static int textWidth(const char *text)
{
    return text ? gl::strwidth(text) : 0;
}

void vn_menuFit(__VN_Menu *menu)
{
    // Widths must be measured in the font that the rows are drawn with; the caller's font comes
    // back at the end.
    const int font = gl::getfont();
    gl::font(VN_irisf);
    int labelWidth = 0, keysWidth = 0;
    for (int i = 0; i < menu->count; ++i) {
        labelWidth = std::max(labelWidth, textWidth(vn_menuEntryText(&menu->entries[i])));
        keysWidth = std::max(keysWidth, textWidth(menu->entries[i].shortcut));
    }
    menu->shortcutColumn = labelWidth + VN_margin;
    // With labels up to 100 wide, a margin of 20, keys of 30 and a "W" of 10, the width is 100 +
    // 40 + 30 + 30 = 200. The three "W" leave room for the gap and the parentheses.
    menu->width = labelWidth + 2 * VN_margin + (keysWidth > 0 ? 3 * textWidth("W") + keysWidth : 0);
    menu->height = menu->count * VN_baseline;
    gl::font(font);
}

// A menu outside the screen could not be closed by the user.
static void keepOnScreen(__VN_Menu *menu)
{
    const int fromRightEdge = std::min(VN_xmaxscreen + 1 - menu->x2, 0);
    // The left edge wins if the menu is wider than the screen.
    const int moveX = menu->x1 + fromRightEdge < 0 ? -menu->x1 : fromRightEdge;
    const int moveY = std::max(-menu->y1, 0);
    menu->x1 += moveX;
    menu->x2 += moveX;
    menu->y1 += moveY;
    menu->y2 += moveY;
}

static void placeSubmenus(const __VN_Menu *parent)
{
    for (int i = 0; i < parent->count; ++i) {
        __VN_Menu *menu = parent->entries[i].submenu;
        if (!menu)
            continue;

        // A submenu covers a small part of its parent, and its shadow falls there.
        vn_menuFit(menu);
        menu->x1 = menu->direction ? parent->x2 - 6 : parent->x1 + 6 - menu->width;
        menu->x2 = menu->x1 + menu->width;
        menu->y2 = parent->y2 - i * VN_baseline - 6;
        menu->y1 = menu->y2 - menu->height;
        keepOnScreen(menu);

        menu->parentShadow.xmin = menu->direction ? menu->x1 - 4 : parent->x1;
        menu->parentShadow.xmax = menu->direction ? parent->x2 : menu->x2 + 4;
        menu->parentShadow.ymin = menu->y1 < parent->y1 ? parent->y1 : menu->y1 - 3;
        menu->parentShadow.ymax = menu->y2 - 3;
        placeSubmenus(menu);
    }
}

void vn_popupPrepared(__VN_Menu *menu, int x, int y)
{
    if (!menu)
        return;

    vn_menuFit(menu);
    menu->x1 = menu->direction ? x : x - menu->width;
    menu->x2 = menu->x1 + menu->width;
    menu->y1 = y - menu->height;
    menu->y2 = y;
    keepOnScreen(menu);
    placeSubmenus(menu);
}
