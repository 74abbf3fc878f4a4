// The user chooses from an open menu with the mouse or with keys. Everything else waits while a menu is open.

#include <ctype.h>

#include <string>
#include <vector>

#include "core/database/elemdict.h"
#include "core/database/settings.h"
#include "core/dialog/menu.h"
#include "core/dialog/menu_build.h"
#include "core/matter/camera.h"
#include "core/model/graflist.h"
#include "core/model/view.h"
#include "core/system/event.h"
#include "core/system/log.h"
#include "core/system/process.h"
#include "core/system/temporary_value.h"
#include "core/system/thread.h"
#include "draw/interface_colours.h"
#include "editor/devices/channel.h"
#include "editor/devices/tablet.h"
#include "editor/schematic.h"
#include "editor/ui/event.h"
#include "editor/ui/event/keyboard.h"
#include "editor/ui/keymode.h"
#include "editor/ui/menu.h"
#include "editor/ui/menu/open.h"
#include "editor/ui/module/client.h"
#include "editor/view/layout.h"
#include "editor/view/refresh.h"
#include "platform/gl/gl.h"
#include "platform/irix/clock.h"

using namespace gl;

// In these menus, a toggle acts at once and the menu stays open
enum : int { SHOW_MENU = 150, CHANNEL_MENU = 6512, TAKE_MENU = 6519 };

namespace
{

struct Selection {
    __VN_Menu *menu; // the deepest open submenu
    int row;         // the highlighted row; it becomes the menu's current entry when it is chosen
    VN_Event *event;
    bool byLetter = false;   // Alt or Ctrl is held: letters choose by the underlined mnemonics
    bool stowed = false;     // the main window is an icon, so the highlight doesn't follow the mouse
    int y = -1;              // last known position of the pointer
    bool opening = true;     // nothing was pressed yet, and the pointer is where the menu has put it
    bool wasPressed = false; // a button was pressed since the menu opened
    double opened = irix::now();
    bool isFinished = false;
};

} // namespace

static bool isModifier(int device)
{
    return device == LEFTALTKEY || device == RIGHTALTKEY || device == LEFTCTRLKEY || device == RIGHTCTRLKEY;
}

static bool isClosingEntry(const __VN_Menu *menu, int entry)
{
    return entry == menu->count - 1;
}

// ---- The highlight ----

static void drawRow(__VN_Menu *menu, int row, bool highlighted)
{
    const TemporaryValue current(menu->current, highlighted ? row : -1);
    vn_popupDrawEntry(menu, row);
}

static void highlight(Selection &selection, int row)
{
    gsync();
    drawRow(selection.menu, selection.row, /*highlighted=*/false);
    drawRow(selection.menu, row, /*highlighted=*/true);
    selection.row = row;
}

// For highlighting by keys: moves the pointer too, or it would take the highlight back.
static void goTo(Selection &selection, int row)
{
    highlight(selection, row);
    selection.opening = false;
    selection.menu->current = row;
    if (!vn_silentMode()) {
        vn_popupConfineCurrent(selection.menu);
        selection.y = getvaluator(VN_coordy);
    }
}

static bool isInside(const __VN_Menu *menu, int x, int y)
{
    return x >= menu->x1 && x <= menu->x2 && y >= menu->y1 && y <= menu->y2;
}

static int rowAt(const __VN_Menu *menu, int y)
{
    const int row = (menu->y2 - y) / VN_baseline;
    return row < 0 ? 0 : row >= menu->count ? menu->count - 1 : row;
}

// The highlight follows the pointer, entry by entry, until there is an event. Outside the menu, it stays where it is.
static void followPointer(Selection &selection)
{
    if (vn_silentMode() || selection.stowed)
        return;
    while (inputPossible() && !qtest()) {
        VN_tabletGetData();
        const int y = getvaluator(VN_coordy);
        if (y == selection.y) {
            irix::pause(0.001);
            continue;
        }
        selection.opening = false;
        selection.y = y;
        if (!isInside(selection.menu, getvaluator(VN_coordx), y))
            continue;
        for (int target = rowAt(selection.menu, y); selection.row != target;
             target = rowAt(selection.menu, getvaluator(VN_coordy)))
            highlight(selection, selection.row + (target > selection.row ? 1 : -1));
    }
}

// ---- Choosing ----

static void setChoice(VN_Event *event, VN_EventType type, const __VN_Menu *menu, int entry)
{
    event->type = type;
    event->value = menu->id;
    event->code = entry;
    event->subCode = menu->entries[entry].custom ? 1 : 0;
}

static VN_EventType choiceType(const VN_MenuEntry &entry)
{
    return entry.kind == VN_MENU_PLAIN || entry.kind == VN_MENU_TOGGLE ? VN_EVENT_MENU : VN_EVENT_OTHER;
}

// Restores the last choice of all menus, since the middle button repeats it.
static void giveUp(Selection &selection)
{
    for (__VN_Menu *open = selection.menu; open; open = open->parent)
        open->current = open->savedCurrent;
    selection.event->type = VN_EVENT_NONE;
    selection.isFinished = true;
}

// Calls the function that fills the menu. The last choice is kept if its entry still exists.
static void fill(__VN_Menu *menu)
{
    std::vector<std::string> chosen;
    for (const __VN_Menu *each = menu; each; each = each->entries[each->current].submenu)
        chosen.push_back(vn_menuEntryText(&each->entries[each->current]));
    menu->build(menu->module, menu->id);
    for (const std::string &text : chosen) {
        int entry = 0;
        while (entry < menu->count && vn_menuEntryText(&menu->entries[entry]) != text)
            ++entry;
        if (entry >= menu->count - 1)
            return;
        menu->current = entry;
        menu = menu->entries[entry].submenu;
        if (!menu)
            return;
    }
}

// Places the menu again, since its size may change.
static void fillAndPlace(__VN_Menu *menu)
{
    if (menu->build)
        fill(menu);
    vn_popupPrepared(menu, menu->direction ? menu->x1 : menu->x2, menu->y2);
}

static void enterSubmenu(Selection &selection)
{
    __VN_Menu *menu = selection.menu->entries[selection.row].submenu;
    selection.menu->current = selection.row;
    if (menu->build)
        fillAndPlace(menu);
    if (menu->id == CHANNEL_MENU || menu->id == TAKE_MENU)
        VN_channelMenuInit();
    VN_log(VN_LOGTYPE_USER, "[%d] %s", menu->id, menu->title ? menu->title : "");
    menu->savedCurrent = menu->current;
    vn_popupOpen(menu);
    selection.menu = menu;
    selection.row = menu->current;
}

static void leaveMenu(Selection &selection)
{
    selection.menu->current = selection.menu->savedCurrent;
    if (!selection.menu->parent)
        return giveUp(selection);
    vn_popupErase(selection.menu);
    selection.menu = selection.menu->parent;
    selection.row = selection.menu->current;
}

// The toggle redraws a part of the screen, so the menu is hidden meanwhile and drawing goes to the normal planes.
static void toggleAtOnce(__VN_Menu *menu, int entry)
{
    for (__VN_Menu *open = menu; open; open = open->parent)
        open->savedCurrent = open->current;
    vn_popupMoveWindow(menu, VN_MENU_HIDE);
    winset(VN_sysid);
    drawmode(NORMALDRAW);
    vn_clientToggle(menu->id, entry);
    vn_popupMoveWindow(menu, VN_MENU_SHOW);
    vn_popupSetTarget(menu);
    vn_popupDraw(menu);
}

static void choose(Selection &selection)
{
    const VN_MenuEntry &entry = selection.menu->entries[selection.row];
    if (entry.kind == VN_MENU_SUBMENU)
        return enterSubmenu(selection);
    if (isClosingEntry(selection.menu, selection.row)) {
        VN_log(VN_LOGTYPE_USER, "EXIT POPUP!");
        return leaveMenu(selection);
    }

    selection.menu->current = selection.row;
    VN_log(VN_LOGTYPE_USER, "[%d] %s", selection.row, entry.label);
    const bool atOnce = selection.menu->id == SHOW_MENU || selection.menu->id == CHANNEL_MENU ||
                        selection.menu->id == TAKE_MENU;
    if (entry.kind == VN_MENU_TOGGLE && atOnce && !vn_learnMode())
        return toggleAtOnce(selection.menu, selection.row);
    setChoice(selection.event, choiceType(entry), selection.menu, selection.row);
    selection.isFinished = true;
}

void VN_popupFindLastSelect(__VN_Menu *menu, VN_EventType *type, int *menuId, int *entry, int *custom)
{
    while (menu->entries[menu->current].kind == VN_MENU_SUBMENU)
        menu = menu->entries[menu->current].submenu;
    const VN_MenuEntry &last = menu->entries[menu->current];
    *type = last.ghost || isClosingEntry(menu, menu->current) ? VN_EVENT_NONE : choiceType(last);
    *menuId = menu->id;
    *entry = menu->current;
    *custom = last.custom ? 1 : 0;
}

// A short click on a menu's button only opens the menu. It must not choose the entry that is now under the pointer,
// such as a deletion.
static bool isOpeningClick(Selection &selection, int device)
{
    constexpr double longest = 0.4;
    const bool isShort = selection.opening && irix::now() - selection.opened < longest;
    selection.opening = false;
    return isShort && (device == LEFTMOUSE || device == MIDDLEMOUSE);
}

// A click on a parent menu goes back to it; a click anywhere else closes all menus.
static void clickedBeside(Selection &selection, int x, int y)
{
    do
        leaveMenu(selection);
    while (!selection.isFinished && !isInside(selection.menu, x, y));
}

// Handles the release of a button or of Return over the row.
static void released(Selection &selection, int device)
{
    if (isOpeningClick(selection, device))
        return;
    const VN_MenuEntry &entry = selection.menu->entries[selection.row];
    if (entry.ghost)
        return;
    if (entry.kind != VN_MENU_SUBMENU || device != VN_buttonMiddle)
        return choose(selection);

    // The middle button repeats the last choice of the submenu without opening it.
    selection.menu->current = selection.row;
    VN_popupFindLastSelect(selection.menu, &selection.event->type, &selection.event->value,
                           &selection.event->code, &selection.event->subCode);
    if (selection.event->type == VN_EVENT_NONE)
        return giveUp(selection);
    selection.isFinished = true;
}

// ---- Keys ----

// Moves by one entry at once, and by more while the key is held
static void moveWhileHeld(Selection &selection, int key)
{
    constexpr double first = 0.25, later = 0.09;
    const int step = key == DOWNARROWKEY ? 1 : -1;
    double next = irix::now() + first;
    for (bool move = true; move; move = getbutton(DOWNARROWKEY) || getbutton(UPARROWKEY)) {
        if (selection.row + step >= 0 && selection.row + step < selection.menu->count)
            goTo(selection, selection.row + step);
        while (irix::now() < next && (getbutton(DOWNARROWKEY) || getbutton(UPARROWKEY)))
            irix::pause(0.001);
        next = irix::now() + later;
    }
}

static char letterOf(const VN_MenuEntry &entry, bool mnemonic)
{
    if (mnemonic)
        return char(tolower(entry.mnemonic[0]));
    const char *text = entry.kind == VN_MENU_SUBMENU ? entry.submenu->title : entry.label;
    return text ? char(tolower(text[0])) : 0;
}

// Returns the next entry after `row` with this letter: its mnemonic if `mnemonic`, else its first letter. The search
// continues from the top; -1: none. The closing entry is left out.
static int findLetter(const __VN_Menu *menu, int row, char letter, bool mnemonic)
{
    const int count = menu->count - 1;
    for (int i = 1; i <= count; ++i) {
        const int index = (row < count ? row + i : i - 1) % count;
        if (!menu->entries[index].ghost && letterOf(menu->entries[index], mnemonic) == letter)
            return index;
    }
    return -1;
}

static void typed(Selection &selection, int key)
{
    char letter;
    VN_keyboardToCar(key, /*shift=*/0, /*caps=*/0, &letter);
    const int row =
        isalpha(letter) ? findLetter(selection.menu, selection.row, letter, selection.byLetter) : -1;
    if (row < 0)
        return;
    goTo(selection, row);
    if (selection.byLetter && selection.menu->entries[row].mnemonicType)
        choose(selection);
}

static void pressed(Selection &selection, int key)
{
    selection.opening = false;
    if (key == DOWNARROWKEY || key == UPARROWKEY)
        moveWhileHeld(selection, key);
    else
        typed(selection, key);
}

static void buttonChanged(Selection &selection, int device, bool isDown)
{
    const int x = vn_tiedPosition(VN_coordx), y = vn_tiedPosition(VN_coordy);
    if (isDown) {
        selection.opening = false;
        selection.wasPressed = true;
    } else if (device == RIGHTMOUSE || device == BPAD3) {
        giveUp(selection);
    } else if (isInside(selection.menu, x, y)) {
        if (const int row = rowAt(selection.menu, y); row != selection.row)
            highlight(selection, row); // the pointer moved between the last check and the click
        released(selection, device);
    } else if (selection.wasPressed) { // otherwise it was the release of the click that opened the menu
        clickedBeside(selection, x, y);
    }
}

// ---- The main window ----

static void stowed(Selection &selection)
{
    selection.stowed = true;
    vn_popupReleaseCursor(getvaluator(VN_coordx), getvaluator(VN_coordy));
    vn_handleStow();
}

static void drawAnew(Selection &selection, void (*draw)(__VN_Menu *))
{
    const TemporaryValue current(selection.menu->current, selection.row);
    draw(selection.menu);
}

static void unstowed(Selection &selection)
{
    vn_handleUnstow();
    drawAnew(selection, vn_popupDraw);
    drawAnew(selection, vn_popupConfineCurrent);
    selection.stowed = false;
}

// ---- The loop ----

static void handleEntry(Selection &selection, int device, int value)
{
    switch (device) {
    case WINFREEZE:
        return stowed(selection);
    case WINTHAW:
        return unstowed(selection);
    case WINQUIT: // the module's client reads it next
        qenter(device, value);
        return giveUp(selection);
    case REDRAW:
        return value == VN_sysid ? drawAnew(selection, vn_popupRedrawChain) : void();
    case DRAWOVERLAY:
        return drawAnew(selection, vn_popupDrawChain);
    case INPUTCHANGE: // the pointer entered the menu
        return;
    }
    if (isModifier(device)) {
        selection.byLetter = vn_menuShowsLetters();
        return drawAnew(selection, vn_popupDraw);
    }
    if (device == LEFTMOUSE || device == MIDDLEMOUSE || device == RIGHTMOUSE || device == BPAD3)
        return buttonChanged(selection, device, value != 0);
    if (device == VN_coordx || device == VN_coordy)
        return;
    if (value)
        return pressed(selection, device);

    const int back = selection.menu->direction ? LEFTARROWKEY : RIGHTARROWKEY;
    if (device == back)
        leaveMenu(selection);
    else if (device == RETKEY || device == LEFTARROWKEY || device == RIGHTARROWKEY)
        released(selection, device);
    else if (device == ESCKEY)
        giveUp(selection);
}

void vn_menuSelect(__VN_Menu *menu, VN_Event *event, int x, int y)
{
    event->type = VN_EVENT_NONE;
    if (VN_standaloneRenderer || !inputPossible())
        return;

    fillAndPlace(menu);
    menu->savedCurrent = menu->current;
    Selection selection = {menu, menu->current, event};
    selection.byLetter = vn_menuShowsLetters();
    vn_popupOpen(menu);

    for (int device : {REDRAW, DRAWOVERLAY, WINFREEZE, WINTHAW, INPUTCHANGE})
        qdevice(device);
    selection.y = getvaluator(VN_coordy);
    if (!VN_supraMode)
        vn_dropTypedAhead();

    while (!selection.isFinished) {
        followPointer(selection);
        short value;
        if (!inputPossible())
            giveUp(selection);
        else if (const int device = qread(&value))
            handleEntry(selection, device, value);
    }

    unqdevice(DRAWOVERLAY);
    for (__VN_Menu *open = selection.menu; open; open = open->parent)
        vn_popupErase(open);
    vn_popupReleaseCursor(x, y);
    winset(VN_sysid);
    drawmode(NORMALDRAW);
    if (!VN_supraMode)
        vn_dropTypedAhead();
}

// ---- Menus of dialogs and views: they return an entry ----

int vn_popupHandle(__VN_Menu *menu, int, int)
{
    const int before = menu->current;
    int x, y;
    VN_getMouse(&x, &y);
    VN_Event event = {};
    vn_menuSelect(menu, &event, x, y);
    if (event.type != VN_EVENT_MENU && event.type != VN_EVENT_OTHER)
        return -1;
    if (before >= 0 && before < menu->count - 1)
        menu->entries[before].check = 0;
    menu->entries[menu->current].check = 1;
    return menu->current;
}

int VN_popupList(__VN_Grafport *view, __VN_Menu *menu)
{
    vn_windowPopupSetPos(view, menu);
    return vn_popupHandle(menu, /*clear=*/0, /*unused=*/1);
}

// Each choice toggles an entry and opens the menu again, until the user leaves it.
void VN_popupListMultiSelection(__VN_Grafport *view, __VN_Menu *menu, int *mask)
{
    vn_windowPopupSetPos(view, menu);
    int x, y;
    VN_getMouse(&x, &y);
    const auto checked = [menu] {
        int bits = 0;
        for (int i = 0; i < menu->count - 1 && i < 31; ++i)
            bits |= menu->entries[i].check ? 1 << i : 0;
        return bits;
    };
    *mask = checked();
    VN_Event event = {};
    for (vn_menuSelect(menu, &event, x, y); event.type == VN_EVENT_MENU || event.type == VN_EVENT_OTHER;
         vn_menuSelect(menu, &event, x, y)) {
        menu->entries[menu->current].check ^= 1;
        *mask = checked();
        if (VN_glbSchem.autoClean && view->camera->viewType == VN_VIEW_SCHEMATIC)
            VN_schematicSort(view, vn_currentDict(), /*selectedOnly=*/0);
        VN_GrafList *list = &VN_grafLists[size_t(VN_procData->grafIndex)];
        constexpr int wholeView = VN_REFRESH_CLEAR | VN_REFRESH_ALL | VN_REFRESH_GHOSTED;
        VN_refreshSystem(view, list, wholeView | VN_REFRESH_SWAP);
        VN_refreshSystem(view, list, wholeView);
    }
}
