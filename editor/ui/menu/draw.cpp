// Draws open menus. They are in the pop-up planes of the main window, so the picture below them isn't changed. If views
// or dialogs have their own windows, which would cover these planes, each menu gets a window too.

#include <algorithm>
#include <string>

#include "core/dialog/menu.h"
#include "core/dialog/menu_build.h"
#include "core/model/view.h"
#include "core/system/event.h"
#include "core/system/hardware.h"
#include "core/system/process.h"
#include "draw/boxes.h"
#include "draw/interface_colours.h"
#include "editor/ui/dialog.h"
#include "editor/ui/event.h"
#include "editor/ui/event/keyboard.h"
#include "editor/ui/menu.h"
#include "editor/ui/menu/open.h"
#include "editor/view/refresh.h"
#include "platform/gl/gl.h"

using namespace gl;

// Paints open menus and moves the pointer between them. vn_popupOpen decides whether a menu gets
// its own window; vn_popupSetTarget then directs drawing to that window or to the main one, and
// vn_popupDraw paints the shadow, the background and the rows. vn_popupErase undoes this and
// returns the pointer to the parent menu. Sizes and positions must be computed before, since they
// are only read here. y grows upwards, so entry 0 lies just below y2.
int32_t VN_glbxLow, VN_glbxHigh, VN_glbyLow, VN_glbyHigh;

static int learnMode, silentMode;

void vn_setLearnMode(int on)
{
    learnMode = on;
}

int vn_learnMode()
{
    return learnMode;
}

void vn_setSilentMode(int on)
{
    silentMode = on;
}

int vn_silentMode()
{
    return silentMode;
}

// True for null too, which ends the recursion of vn_popupDrawChain above the topmost menu.
static bool isUnseen(const __VN_Menu *menu)
{
    return !menu || silentMode || VN_standaloneRenderer || VN_sysid <= 0;
}

void vn_popupSetTarget(__VN_Menu *menu)
{
    if (isUnseen(menu))
        return;
    winset(menu->window > 0 ? menu->window : VN_sysid);
    drawmode(PUPDRAW);
}

// ---- Rows ----

namespace
{
// The inside of a row: between the menu's outlines, and above the line that separates it from the next row
struct Row {
    int x1, x2, y1, y2;
};
} // namespace

static Row rowOf(const __VN_Menu *menu, int entry)
{
    // Rows count down from the upper edge. With y2 = 200 and a baseline of 16, entry 1 has top =
    // 184 and covers y 169 to 183; its separator is at 168, which is the top of entry 2.
    const int top = menu->y2 - entry * VN_baseline;
    return {menu->x1 + 1, menu->x2 - 1, top - VN_baseline + 1, top - 1};
}

static void drawArrow(const __VN_Menu *menu, int bottom)
{
    const int side = menu->direction ? 1 : -1;
    const int x = menu->direction ? menu->x2 - VN_margin + 9 : menu->x1 + VN_margin - 9;
    // The corners go round the outline in order, as a polygon needs. The arrow points to the side
    // where submenus open.
    const int corners[][2] = {
        {x, bottom + 4}, {x, bottom + 11}, {x + 7 * side, bottom + 8}, {x + 7 * side, bottom + 7}};
    bgnpolygon();
    for (const auto &corner : corners)
        v2i(corner);
    endpolygon();
}

static void drawToggle(int x, int y, bool checked, int colour)
{
    if (!checked)
        return circ(float(x), float(y), 3);

    circf(float(x), float(y), 4);
    // The cross must stand out from the disc, so it takes the background colour on a disc in the
    // highlight colour.
    color(colour == VN_popupHilite ? VN_popupBackgrnd : VN_popupHilite);
    move2i(x - 2, y - 2);
    draw2i(x + 2, y + 2);
    move2i(x - 2, y + 2);
    draw2i(x + 2, y - 2);
    // drawTexts sets no colour itself, so the row's colour must be current again.
    color(colour);
}

bool vn_menuShowsLetters()
{
    return getbutton(LEFTALTKEY) || getbutton(RIGHTALTKEY) || getbutton(LEFTCTRLKEY) ||
           getbutton(RIGHTCTRLKEY);
}

static void drawTexts(const __VN_Menu *menu, const VN_MenuEntry &entry, int bottom)
{
    const std::string text = vn_menuEntryText(&entry);
    const int x = menu->x1 + VN_margin, y = bottom + VN_descend + VN_dleading - 2;
    if (entry.mnemonicType != VN_MNEMONIC_NONE && vn_menuShowsLetters()) {
        // The letter's place is the width of the text before it, in the current font. A negative
        // position counts as 0; converted to size_t it would be huge and take the whole text.
        const int left = x + strwidth(text.substr(0, size_t(std::max(entry.mnemonicPos, 0))).c_str()) - 1;
        move2i(left, y - 2);
        draw2i(left + strwidth(entry.mnemonic) - 1, y - 2);
    }
    cmov2i(x, y);
    charstr(text.c_str());
    if (entry.shortcut) {
        const std::string keys = entry.shortcut;
        cmov2i(x + menu->shortcutColumn, y);
        charstr((entry.shortcutCustom ? "(" + keys + ")" : " " + keys).c_str());
    }
}

// With a negative colour the row gets a new background that fits its state. With another colour
// only the separator, the symbol and the text are drawn, over what is there. arrowOnly leaves the
// text alone and clears just the margin where arrows are.
void vn_popupDrawEntry(__VN_Menu *menu, int entry, int colour, int arrowOnly)
{
    if (isUnseen(menu) || entry < 0 || entry >= menu->count)
        return;
    const int oldFont = getfont();
    font(VN_irisf);

    const VN_MenuEntry &shown = menu->entries[entry];
    const Row row = rowOf(menu, entry);
    // With 5 entries, the lines below 0 to 2 are gray. Those below 3 and 4 have the outline
    // colour: one sets off the last row, the other is the menu's lower edge.
    color(entry < menu->count - 2 ? VN_dialogGray : VN_popupCntr);
    move2i(row.x1, row.y1 - 1);
    draw2i(row.x2, row.y1 - 1);

    if (colour < 0) {
        const bool current = entry == menu->current;
        color(current ? VN_popupHilite : VN_popupBackgrnd);
        // The strip reaches one pixel beyond the base of the arrow that drawArrow places.
        const int strip = VN_margin - 9;
        VN_sboxfi(arrowOnly && menu->direction ? row.x2 - strip : row.x1, row.y1,
                  arrowOnly && !menu->direction ? row.x1 + strip : row.x2, row.y2);
        colour = current ? VN_popupHtext : VN_popupText;
    }
    // A ghost entry keeps its own colour even if the caller gave another.
    if (shown.ghost)
        colour = VN_popupShadow;
    color(colour);
    if (shown.kind == VN_MENU_SUBMENU)
        drawArrow(menu, row.y1);
    else if (shown.kind == VN_MENU_TOGGLE)
        drawToggle(menu->x1 + 9, row.y1 + 7, shown.check != 0, colour);

    if (!arrowOnly)
        drawTexts(menu, shown, row.y1);
    font(oldFont);
}

// ---- Menus ----

// Draws the shadow of a submenu on its parent
static void drawShadow(__VN_Menu *menu, int colour)
{
    vn_popupSetTarget(menu->parent);
    const int mask = getwritemask();
    // Only the planes of VN_shadowMask are written. The old mask must be put back, or the rows
    // drawn next would lack the other planes.
    writemask(VN_shadowMask);
    color(colour);
    VN_sboxfi(menu->parentShadow.xmin, menu->parentShadow.ymin, menu->parentShadow.xmax,
              menu->parentShadow.ymax);
    writemask(mask);
}

void vn_popupDraw(__VN_Menu *menu)
{
    if (isUnseen(menu))
        return;
    // This makes the parent the target, so it must come before the target is set to this menu.
    if (menu->parent)
        drawShadow(menu, VN_popupShadow);

    // Marks that follow a setting are read again at each drawing, so they need no update when the
    // setting changes.
    vn_menuMarkSettings(menu);
    vn_popupSetTarget(menu);
    color(VN_popupBackgrnd);
    VN_sboxfi(menu->x1, menu->y1, menu->x2, menu->y2);
    color(VN_popupCntr);
    sboxi(menu->x1, menu->y1, menu->x2, menu->y2);
    for (int i = 0; i < menu->count; ++i)
        vn_popupDrawEntry(menu, i);
    gflush();
}

void vn_popupDrawChain(__VN_Menu *menu)
{
    if (isUnseen(menu))
        return;
    vn_popupDrawChain(menu->parent);
    vn_popupDraw(menu);
}

// Hides the windows from the innermost menu outwards, redraws the screen at the end of the chain,
// and shows the menus again on the way back. For submenu B of A: hide B, hide A, redraw, show and
// draw A, show and draw B.
static void redrawBelow(__VN_Menu *menu)
{
    if (!menu) {
        vn_disableRepeat();
        VN_redrawEverything(/*restoreColourMap=*/1);
        VN_dialogRefresh();
        return;
    }
    vn_popupMoveWindow(menu, VN_MENU_HIDE);
    redrawBelow(menu->parent);
    vn_popupMoveWindow(menu, VN_MENU_SHOW);
    vn_popupDraw(menu);
}

void vn_popupRedrawChain(__VN_Menu *menu)
{
    // redrawBelow takes null as the end of a chain and would redraw the whole screen.
    if (!isUnseen(menu))
        redrawBelow(menu);
}

// ---- Opening and closing ----

// Runs `work` without redraw events, since opening, moving or closing a menu's window needs no redrawing.
template <class Work>
static void withoutRedraws(const Work &work)
{
    unqdevice(REDRAW);
    unqdevice(DRAWOVERLAY);
    work();
    qdevice(REDRAW);
    qdevice(DRAWOVERLAY);
}

static void openWindow(__VN_Menu *menu)
{
    withoutRedraws([&] { // not inside the main window, which dialogs with their own windows may cover
        // These two apply to the next winopen, so they come first.
        noborder();
        prefposition(menu->x1, menu->x2, menu->y1, menu->y2);
        menu->window = winopen("menu");
        // In screen coordinates, x1 to y2 can be used unchanged. If no window could be opened,
        // vn_popupSetTarget falls back to the main window.
        if (menu->window > 0)
            screenspace();
    });
}

void vn_popupMoveWindow(__VN_Menu *menu, int hide)
{
    if (isUnseen(menu) || menu->window <= 0)
        return;
    winset(menu->window);
    withoutRedraws([&] {
        if (hide)
            winposition(0, 0, 0, 0);
        else
            winposition(menu->x1, menu->x2, menu->y1, menu->y2);
    });
}

void vn_popupOpen(__VN_Menu *menu)
{
    if (isUnseen(menu))
        return;
    // The window that is current at the call matters. vn_popupConfineCurrent leaves a menu's own
    // window current, so a submenu opened from there gets a window too.
    if (VN_rgbActive || winget() != VN_sysid)
        openWindow(menu);
    vn_popupDraw(menu);
    vn_popupConfineCurrent(menu);
}

void vn_popupErase(__VN_Menu *menu)
{
    if (isUnseen(menu))
        return;
    if (menu->window > 0) {
        withoutRedraws([&] { winclose(menu->window); });
        // Otherwise vn_popupSetTarget would select the closed window at the next drawing.
        menu->window = 0;
    } else {
        vn_popupSetTarget(menu);
        color(VN_popupNull);
        VN_sboxfi(menu->x1, menu->y1, menu->x2, menu->y2);
    }
    if (menu->parent) {
        // The submenu has covered a part of its parent.
        drawShadow(menu, VN_popupNull);
        vn_popupDraw(menu->parent);
        vn_popupConfineCurrent(menu->parent);
    }
}

// ---- The pointer. It starts on the current entry. The user may move it out of the menu and click there to close the
// menu ----

void vn_popupConfineCurrent(__VN_Menu *menu)
{
    if (isUnseen(menu))
        return;
    vn_popupSetTarget(menu);
    VN_glbxLow = menu->x1 + 1;
    VN_glbxHigh = menu->x2 - 1;
    VN_glbyLow = menu->y1 + 1;
    VN_glbyHigh = menu->y2;
    // The middle of the current row: with y2 = 200, a baseline of 16 and entry 1, y is 200 - 32 +
    // 8 = 176. The range passed is the whole screen, so the pointer isn't held inside the menu.
    setvaluator(VN_coordy, menu->y2 - (menu->current + 1) * VN_baseline + VN_baseline / 2, 0, VN_ymaxscreen);
    setvaluator(VN_coordx, menu->x1 + 1, 0, VN_xmaxscreen);
    cursoff();
}

void vn_popupReleaseCursor(int x, int y)
{
    // These are the conditions of isUnseen without the menu, which isn't known here.
    if (silentMode || VN_standaloneRenderer || VN_sysid <= 0)
        return;
    setvaluator(VN_coordx, x, 0, VN_xmaxscreen);
    setvaluator(VN_coordy, y, 0, VN_ymaxscreen);
    curson();
}
