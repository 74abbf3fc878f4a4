/*
 * Brings the main window, the pages, the views and the dialogs to a new display size.
 * vn_followDisplay compares the screen size before and after reading it again, and returns early
 * if nothing has changed. Otherwise it works from the outside inwards: font-dependent sizes, main
 * window, pages, then dialogs, and it redraws once everything has its new place. Windows lying on
 * a dialog are measured before that dialog moves and put back afterwards. The global screen size
 * is shared by all steps, so it has to be up to date before any of them runs.
 */
#include "editor/ui/canvas/follow_display.h"
#include "platform/gl/gl.h"

#include <algorithm>
#include <optional>
#include <utility>
#include <vector>

#include "core/dialog/dialog.h"
#include "core/matter/camera.h"
#include "core/model/active_module.h"
#include "core/system/event.h"
#include "core/system/hardware.h"
#include "draw/interface_colours.h"
#include "editor/system/hardware.h"
#include "editor/ui/canvas/groups.h"
#include "editor/ui/canvas/main_window.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/draw.h"
#include "editor/ui/event.h"
#include "editor/ui/module.h"
#include "editor/view/layout.h"
#include "editor/view/refresh.h"
#include "platform/gl/screen_size.h"

static void resizeMainWindow()
{
    gl::winset(VN_sysid);
    gl::winposition(0, VN_xmaxscreen, 0, VN_ymaxscreen);
    gl::screenspace();
}

static void followPages()
{
    // The pages of all modules are fitted, not just the active one, so a later change of module
    // finds a page of the right size.
    for (int i = 0; i < VN_MODULE_COUNT; ++i)
        if (VN_network[i].canvas)
            vn_pageFit(VN_network[i].canvas);
    if (!VN_activeCanvas)
        return;
    // Copied after the fitting above, so that the template gets the zones of the new size.
    VN_template.titleZone = VN_activeCanvas->titleZone;
    VN_template.statusZone = VN_activeCanvas->statusZone;
    vn_layoutFollow(VN_activeCanvas->viewArea);
}

static bool hasDefinedArea(const __VN_Dialog &dialog)
{
    return dialog.defined.xmax > dialog.defined.xmin;
}

// The windows that lie on items of a dialog. They keep their margins to the item when the dialog moves or changes its
// size.
class WindowsOn
{
  public:
    // Records the margins as they are now, so it has to run before the dialog is moved or fitted.
    // The object keeps a reference to the dialog, from which follow() reads the new positions.
    explicit WindowsOn(const __VN_Dialog &shown) : dialog(shown)
    {
        const int before = gl::winget();
        for (const int window : gl::childwindows(dialog.window)) {
            int x, y, width, height;
            gl::winset(window);
            gl::getorigin(&x, &y);
            gl::getsize(&width, &height);
            // A window belongs to the visible area item that contains its middle, so it may stick
            // out over the item's edge. Its margins are then negative and are kept as well.
            const int middleX = x + width / 2, middleY = y + height / 2;
            for (int i = 0; i < dialog.nitems; ++i) {
                const VN_Scroll &item = dialog.items[i];
                if (item.type == VN_ITEM_AREA && item.visible && item.x1 <= middleX && item.x2 >= middleX &&
                    item.y1 <= middleY && item.y2 >= middleY)
                    windows.push_back(
                        {window, i, x - item.x1, item.x2 - x - width, y - item.y1, item.y2 - y - height});
            }
        }
        gl::winset(before);
    }
    void follow() const
    {
        const int before = gl::winget();
        for (const Shown &each : windows) {
            const VN_Scroll &item = dialog.items[each.item];
            gl::winset(each.window);
            // The item's coordinates are on the screen, but the window's are relative to the
            // dialog, hence the subtraction. The 1 is there because the last pixel is included.
            // With margins of 10, an item from 120 to 360 and a dialog at 50, the window goes from
            // 80 to 299, which is 220 pixels wide.
            gl::winposition(item.x1 + each.left - dialog.x1, item.x2 - each.right - 1 - dialog.x1,
                            item.y1 + each.below - dialog.y1, item.y2 - each.above - 1 - dialog.y1);
            gl::reshapeviewport();
        }
        gl::winset(before);
    }

  private:
    struct Shown {
        int window, item, left, right, below, above;
    };
    const __VN_Dialog &dialog;
    std::vector<Shown> windows;
};

// Adapts all dialogs. Closed dialogs are centred again. Open ones keep their position if they are still inside the
// screen. With the small font, the highest dialogs get as much height as the screen has.
static void followDialogs(int widthGrowth, int heightGrowth, bool isFontChanged)
{
    const auto isOnViews = [](const __VN_Dialog &dialog) { return dialog.window == VN_sysid; };
    if (std::ranges::any_of(VN_systemDialog, isOnViews)) { // they would leave traces in the pop-up planes
        gl::drawmode(gl::PUPDRAW);
        gl::color(0);
        gl::clear();
        gl::drawmode(gl::NORMALDRAW);
    }
    const bool mustFit = isFontChanged || (VN_screenRes == VN_SCREEN_SMALL && heightGrowth);
    for (__VN_Dialog &dialog : VN_systemDialog) {
        const bool hasWindow = dialog.window != -1 && dialog.window != VN_sysid;
        // Has to be built before the dialog changes below. Dialogs that are closed or drawn in the
        // main window have no windows to carry along.
        const std::optional<WindowsOn> shown = hasWindow ? std::optional<WindowsOn>(dialog) : std::nullopt;
        if (mustFit && hasDefinedArea(dialog))
            vn_dialogFit(&dialog);
        else if (dialog.window == -1)
            vn_dialogMoveBy(&dialog, widthGrowth / 2, heightGrowth / 2);
        if (dialog.window == -1)
            continue;
        // Moves the dialog back by as much as it sticks out. On a screen of 1000, a dialog from
        // 900 to 1100 moves by -100. If it is wider than the screen, the left edge wins: from 50
        // to 1200 it moves by -50, not -200. Vertically the lower edge wins in the same way, and
        // room for the title bar is left at the top.
        vn_dialogMoveBy(&dialog, std::max(std::min(VN_xmaxscreen - dialog.x2, 0), -dialog.x1),
                        std::max(std::min(VN_ymaxscreen - TITLE_HEIGHT - dialog.y2, 0), -dialog.y1));
        if (shown) {
            gl::winset(dialog.window);
            gl::winposition(dialog.x1, dialog.x2, dialog.y1, dialog.y2 + TITLE_HEIGHT);
            shown->follow();
        }
    }
}

bool vn_followDisplay()
{
    if (!hasMainWindow())
        return false;

    // Saved before the calls below update the screen size, since the growth is the difference of
    // the two.
    const int formerX = VN_xmaxscreen, formerY = VN_ymaxscreen;
    const bool isDisplayChanged = gl::followdisplay(), isFontChanged = vn_readScreenSize();
    const int widthGrowth = VN_xmaxscreen - formerX, heightGrowth = VN_ymaxscreen - formerY;
    if (!widthGrowth && !heightGrowth && !isDisplayChanged)
        return false;
    // The sizes of the panel depend on the font, so they have to be renewed before the pages and
    // dialogs are laid out with them.
    if (isFontChanged) {
        vn_sizesInit();
        vn_panelSizesFit();
    }
    resizeMainWindow();
    VN_eventInitPos();
    followPages();
    followDialogs(widthGrowth, heightGrowth, isFontChanged);
    VN_redrawEverything(/*restoreColourMap=*/1);
    VN_dialogRefresh();
    return true;
}
