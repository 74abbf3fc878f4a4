/*
 * Reads menus from text definitions and checks their entries, their layout, the calls by which a
 * module changes them and their pixels on the simulated screen. The function shown turns a menu
 * with its submenus into one line that can be compared as a whole. Menus is the base fixture;
 * PanelMenus puts its menu into a control on a module's canvas, and OpenMenus adds a window and
 * colours. TearDown frees the member menu, so a test frees further menus itself.
 */
#include <gtest/gtest.h>

#include <map>
#include <stdlib.h>
#include <string>

#include "core/dialog/menu.h"
#include "core/model/view.h"
#include "core/opensyst/custom_effect.h"
#include "core/system/event.h"
#include "core/system/hardware.h"
#include "core/system/process.h"
#include "draw/interface_colours.h"
#include "editor/system/hardware.h"
#include "editor/ui/canvas.h"
#include "editor/ui/event.h"
#include "editor/ui/menu.h"
#include "editor/ui/menu/open.h"
#include "editor/ui/module.h"
#include "platform/gl/gl.h"
#include "platform/gl/gl_test.h"

namespace
{

// The stream reads straight from definition and is closed before the return. The menu belongs to
// the caller, who frees it with vn_popupFreeMenu.
__VN_Menu *read(const std::string &definition, int slot, __VN_CustomStatus **lists = nullptr, int count = 0)
{
    FILE *file = fmemopen(const_cast<char *>(definition.data()), definition.size(), "r");
    __VN_Menu *menu = vn_popupRead(file, lists, count, slot);
    fclose(file);
    return menu;
}

// Returns what a menu shows, with its submenus: "Save Get>[Scene EXIT POPUP] ..".
std::string shown(const __VN_Menu *menu)
{
    std::string text;
    // A null menu gives an empty text. The count includes the closing entry, so EXIT POPUP ends
    // each list.
    for (int i = 0; menu && i < menu->count; ++i) {
        const VN_MenuEntry &entry = menu->entries[i];
        text += i ? " " : "";
        text += entry.submenu ? std::string(entry.submenu->title) + ">[" + shown(entry.submenu) + "]"
                              : entry.label;
    }
    return text;
}

struct Menus : testing::Test {
    void SetUp() override
    {
        VN_menuTableInit();
        // Fixed so that the tests can work out sizes: four rows are 4 * 16 = 64 high.
        VN_baseline = 16;
        VN_margin = 20;
    }
    void TearDown() override { vn_popupFreeMenu(menu); }

    __VN_Menu *menu = nullptr;
};

TEST_F(Menus, AreReadWithTheirSubmenus)
{
    // Words after a number are skipped, and the last line needs no newline.
    menu = read("10 the id\n1\n3 entries\n0\n%Save\n1 opens one\nGet\n11\n0\n1\n3\nSc@ene\n0\nLast", 2);
    EXPECT_EQ("Save Get>[Scene EXIT POPUP] Last EXIT POPUP", shown(menu));
    EXPECT_EQ(VN_MNEMONIC_ALT, menu->entries[0].mnemonicType);
    // The mark in Sc@ene goes away and the letter after it counts: Scene, position 2, e. A label
    // without a mark uses its first letter, as Last does.
    const VN_MenuEntry &scene = VN_menuFindRecursive(menu, 11)->entries[0];
    EXPECT_EQ(VN_MNEMONIC_CTRL, scene.mnemonicType);
    EXPECT_EQ(2, scene.mnemonicPos);
    EXPECT_STREQ("e", scene.mnemonic);
    EXPECT_EQ(VN_MNEMONIC_NONE, menu->entries[2].mnemonicType);
    EXPECT_STREQ("L", menu->entries[2].mnemonic);
}

// Damaged files must not cause invalid access or endless loops.
TEST_F(Menus, AreReadFromDamagedFilesAsFarAsTheyGo)
{
    // Each round puts a submenu into the one before it, 5000 deep.
    std::string endless;
    for (int i = 0; i < 5000; ++i)
        endless += "7\n1\n1\n1\ndeeper\n";
    const std::map<std::string, std::string> cases = {
        {"", "EXIT POPUP"}, {"1\n1\n-5\n", "EXIT POPUP"}, {"1\n1\n2000000000\n0\nA\n", "A EXIT POPUP"}};
    for (const auto &[definition, expected] : cases) {
        // The newline keeps the text from being empty, as fmemopen may refuse a size of 0.
        __VN_Menu *damaged = read(definition + "\n", /*slot=*/-1);
        EXPECT_EQ(expected, shown(damaged)) << definition;
        vn_popupFreeMenu(damaged);
    }
    menu = read(endless, /*slot=*/-1);
    // A level adds 20 characters, "deeper>[" and " EXIT POPUP]", so a text below 1000 means that
    // reading stopped before 50 levels.
    EXPECT_LT(shown(menu).size(), 1000u);
}

TEST_F(Menus, ShowTheNewestVersionsOfInstalledEffects)
{
    // The list runs Twist.v1, Twist.v2, Bend. The first names the second as its latest and is left
    // out; the other two name themselves and are shown, with a + in place of a version. Each gets
    // the index of its entry in menuItem, 1 and 2, since Select is 0.
    custom_effect_list_struct old = {}, twist = {}, bend = {};
    char names[3][12] = {"Twist.v1", "Twist.v2", "Bend"};
    old.name = names[0], twist.name = names[1], bend.name = names[2];
    old.latest = &twist, twist.latest = &twist, bend.latest = &bend;
    old.next = &twist, twist.next = &bend;
    custom_menu_list_struct attached = {};
    // The same id as in the definition below, which ties the effects to that menu.
    attached.menu = 4;
    attached.effects.next = &old;
    __VN_CustomStatus module = {};
    module.menus.next = &attached;
    __VN_CustomStatus *lists[] = {&module};

    menu = read("4\n1\n1\n0\nSelect\n", /*slot=*/0, lists, 1);
    EXPECT_EQ("Select Twist + Bend + EXIT POPUP", shown(menu));
    EXPECT_EQ(1, twist.menuItem);
    EXPECT_EQ(2, bend.menuItem);
    EXPECT_TRUE(menu->entries[1].custom);
}

TEST_F(Menus, AreFilledAnewEachTimeTheyOpen)
{
    menu = read("20\n1\n1\n0\nAll\n", /*slot=*/1);
    const char *const labels[] = {"left", "right"};
    const VN_MenuItemType kinds[] = {VN_MENU_PLAIN, VN_MENU_TOGGLE};
    menu->current = 0;
    // All comes from the definition and outlasts each emptying, while Wheels and Doors go and are
    // made again. In the first round there is nothing to remove, which is no error either.
    for (int opening = 0; opening < 3; ++opening) {
        EXPECT_EQ(0, VN_menuEmptyDynamic(1, 20));
        int entry = -1, submenu = 0, id = 0;
        EXPECT_EQ(0, VN_menuCreateItem(1, 20, "Wheels", VN_MENU_PLAIN, nullptr, 5, 0, nullptr, &entry));
        EXPECT_EQ(1, entry);
        EXPECT_EQ(0, VN_menuCreateSubmenu(1, 20, "Doors", 2, labels, kinds, nullptr, nullptr, 0, nullptr,
                                          &submenu));
        EXPECT_EQ("All Wheels Doors>[left right EXIT POPUP] EXIT POPUP", shown(menu));
        EXPECT_EQ(0, VN_menuGetUserId(1, 20, 1, &id));
        EXPECT_EQ(5, id);
        EXPECT_EQ(21, submenu) << "the id of a submenu that is gone is used again";
        EXPECT_EQ(0, VN_menuSetUserId(1, submenu, 1, 3));
        EXPECT_EQ(0, menu->current);
        vn_popupPrepared(menu, 100, 500);
        // All, Wheels, Doors and the closing entry, with nothing left over from earlier rounds.
        EXPECT_EQ(4 * 16, menu->height);
    }
}

// An id that was already taken by a later menu must not be used again.
TEST_F(Menus, NewSubmenusReplaceNoLivingMenu)
{
    menu = read("20\n1\n0\n", /*slot=*/1);
    int first = 0, second = 0;
    const auto create = [](int *id) {
        return VN_menuCreateSubmenu(/*module=*/1, 20, "more", 0, /*labels=*/nullptr, /*kinds=*/nullptr,
                                    nullptr, /*dataIds=*/nullptr, /*custom=*/0, /*release=*/nullptr, id);
    };
    EXPECT_EQ(0, create(&first));
    EXPECT_EQ(0, VN_menuDelete(1, first));
    // Takes the id that was just set free before the next submenu can get it.
    __VN_Menu *same = read(std::to_string(first) + "\n1\n1\n0\nmine\n", /*slot=*/1);
    EXPECT_EQ(0, create(&second));
    EXPECT_NE(first, second);
    int id = 0;
    EXPECT_EQ(0, VN_menuGetUserId(1, first, 0, &id));
    vn_popupFreeMenu(same);
}

TEST_F(Menus, TellWhyTheyRefuse)
{
    menu = read("20\n1\n1\n0\nfixed\n", /*slot=*/1);
    void *data = nullptr;
    // 2 is returned for a menu that the module does not have, 3 for an entry out of range, which
    // includes the closing one, and 4 for deleting what came from the definition instead of a
    // call. A refusal leaves the menu as it was.
    EXPECT_EQ(2, VN_menuGetUserData(1, 21, 0, &data));
    EXPECT_EQ(2, VN_menuGetUserData(7, 20, 0, &data));
    EXPECT_EQ(3, VN_menuGetUserData(1, 20, 1, &data)) << "the closing entry";
    EXPECT_EQ(3, VN_menuDeleteItem(1, 20, -1));
    EXPECT_EQ(4, VN_menuDeleteItem(1, 20, 0));
    EXPECT_EQ(4, VN_menuDelete(1, 20));
    EXPECT_EQ("fixed EXIT POPUP", shown(menu));
}

TEST_F(Menus, StayOnTheScreenWithTheirSubmenus)
{
    menu = read("1\n1\n3\n0\nA\n0\nB\n1\nlong enough to leave\n2\n1\n1\n0\nC\n", /*slot=*/-1);
    // Four rows put the bottom at 500 - 64 = 436. The submenu overlaps its parent by 6 and hangs 6
    // below the top of the third row, at 500 - 32 - 6 = 462.
    vn_popupPrepared(menu, 100, 500);
    const __VN_Menu *submenu = menu->entries[2].submenu;
    EXPECT_EQ(100, menu->x1);
    EXPECT_EQ(500 - 4 * 16, menu->y1);
    EXPECT_EQ(menu->x2 - 6, submenu->x1);
    EXPECT_EQ(500 - 2 * 16 - 6, submenu->y2);

    // Too close to the right and bottom edges, so both menus are moved left and up until they fit.
    // x2 lies one beyond the last column.
    vn_popupPrepared(menu, 1270, 10);
    EXPECT_EQ(VN_xmaxscreen + 1, menu->x2);
    EXPECT_EQ(VN_xmaxscreen + 1, submenu->x2);
    EXPECT_EQ(0, menu->y1);
    EXPECT_EQ(0, submenu->y1);

    menu->direction = 0;
    vn_popupPrepared(menu, 10, 500);
    EXPECT_EQ(0, menu->x1);
}

// ---- Menus of the control panel

struct PanelMenus : Menus {
    // Until TearDown puts the old value back, VN_network points into this fixture. The calls under
    // test get from the slot through the canvas, the group and the control to the menu, so each of
    // these links has to be set.
    void SetUp() override
    {
        Menus::SetUp();
        network = std::exchange(VN_network, modules);
        menu = read("150\n1\n2\n3\nPoints\n1\nMore\n151\n1\n1\n3\nTags\n", /*slot=*/0);
        control.kind = VN_CONTROL_MENU;
        control.menu = menu;
        group.id = 240;
        group.count = 1;
        group.controls = &control;
        canvas.groups1 = &group;
        canvas.groupCount1 = 1;
        modules[0].canvas = &canvas;
    }
    void TearDown() override
    {
        VN_network = network;
        Menus::TearDown();
    }

    VN_ModuleSlot modules[5] = {}, *network = nullptr;
    VN_Canvas canvas = {};
    VN_Group group = {};
    VN_Control control = {};
};

TEST_F(PanelMenus, AreMarkedByGroupMenuAndEntry)
{
    // The control holds only menu 150; 151 is found as its submenu.
    VN_menuStateSet(/*module=*/0, 240, 151, /*entry=*/0, VN_MARK_CHECKED, /*state=*/1);
    VN_menuStateSet(/*module=*/0, 240, 150, /*entry=*/0, VN_MARK_GREYED, /*state=*/1);
    EXPECT_EQ(1, menu->entries[1].submenu->entries[0].check);
    EXPECT_EQ(1, menu->entries[0].ghost);
    EXPECT_EQ(1, VN_menuStateGet(0, 240, 151, 0, 0));

    // None of these exist.
    for (int entry : {-1, 2, 3, 1000})
        VN_menuStateSet(/*module=*/0, 240, 150, entry, VN_MARK_CHECKED, /*state=*/1);
    // The slots go from 0 to 4, so -1 and 5 lie just outside.
    VN_menuStateSet(/*module=*/-1, 240, 150, /*entry=*/0, VN_MARK_CHECKED, /*state=*/1);
    VN_menuStateSet(5, 240, 150, /*entry=*/0, VN_MARK_CHECKED, /*state=*/1);
    VN_menuStateSet(/*module=*/0, 241, 150, /*entry=*/0, VN_MARK_CHECKED, /*state=*/1);
    EXPECT_EQ(0, menu->entries[0].check);
    EXPECT_EQ(0, menu->entries[2].check);
}

TEST_F(PanelMenus, ShowTheKeysThatChooseFromThem)
{
    vn_popupPrepared(menu, 100, 500);
    // The width without a key. A key widens the menu, and blanks given as a key remove it and
    // bring this width back.
    const int width = menu->entries[1].submenu->width;
    vn_menuSetKbShortcut(/*module=*/0, 151, /*entry=*/0, " leftctrl X", /*custom=*/1);
    const VN_MenuEntry &entry = menu->entries[1].submenu->entries[0];
    EXPECT_STREQ("LCtrlX", entry.shortcut);
    EXPECT_GT(menu->entries[1].submenu->width, width);
    vn_menuSetKbShortcut(/*module=*/0, 151, /*entry=*/0, "BackSpace", /*custom=*/0);
    EXPECT_STREQ("<-", entry.shortcut);
    vn_menuSetKbShortcut(/*module=*/0, 151, /*entry=*/-1, "A", /*custom=*/0);
    vn_menuSetKbShortcut(/*module=*/0, 151, /*entry=*/0, "  ", /*custom=*/0);
    EXPECT_EQ(nullptr, entry.shortcut);
    EXPECT_EQ(width, menu->entries[1].submenu->width);
}

// ---- On the screen

struct OpenMenus : Menus {
    void SetUp() override
    {
        unsetenv("DISPLAY");
        gl::resetAll();
        VN_checkHardware();
        Menus::SetUp();
        VN_descend = 3, VN_dleading = 2;
        VN_popupBackgrnd = VN_popupHtext = 1, VN_popupText = VN_popupCntr = VN_popupHilite = 2,
        VN_popupShadow = 3;
        VN_coordx = gl::MOUSEX, VN_coordy = gl::MOUSEY;
        gl::noborder();
        gl::prefposition(0, 1279, 0, 1023);
        VN_sysid = gl::winopen("main");
        // The menus draw with colours 1 to 3, so they stand out from a picture in 5.
        gl::color(5);
        gl::clear();
    }
    void TearDown() override
    {
        Menus::TearDown();
        VN_sysid = 0;
        VN_rgbActive = 0;
        gl::resetAll();
    }
};

TEST_F(OpenMenus, LieOverThePictureAndLeaveItWhole)
{
    menu = read("1\n1\n3\n0\nRender\n1\nPreview\n2\n1\n2\n3\nShaded\n0\nLines\n0\nQuit\n", /*slot=*/-1);
    __VN_Menu *submenu = menu->entries[1].submenu;
    // Runs once without and once with windows for the menus. Each erase is compared with the
    // picture from just before that menu opened, so the submenu has to go before its parent.
    for (int ownWindows : {0, 1}) {
        VN_rgbActive = ownWindows;
        gl::winset(VN_sysid);
        const auto before = gl::image(0).pixels;
        vn_popupPrepared(menu, 300, 600);
        vn_popupOpen(menu);
        const auto withMenu = gl::image(0).pixels;
        EXPECT_NE(before, withMenu);
        EXPECT_EQ(menu->y2 - 8, gl::getvaluator(gl::MOUSEY)) << "the pointer stands on the first entry";

        vn_popupOpen(submenu);
        EXPECT_NE(withMenu, gl::image(0).pixels);
        vn_popupErase(submenu);
        EXPECT_EQ(withMenu, gl::image(0).pixels);
        vn_popupErase(menu);
        EXPECT_EQ(before, gl::image(0).pixels);
        vn_popupReleaseCursor(10, 10);
    }
}

// If every second pixel were left out, letters such as "x" would vanish.
TEST_F(OpenMenus, ShowGreyEntriesWithAllTheirStrokes)
{
    menu = read("1\n1\n2\n0\nFirst\n0\nExtrude x\n", /*slot=*/-1);
    vn_popupPrepared(menu, 300, 600);
    // Tells for each pixel of the second row whether it differs from the ground, which is taken
    // from the same line near the right edge. Only the shape counts, so grey text equals the usual
    // one if no stroke is missing. The pointer starts on First, away from the row that is
    // compared.
    const auto strokes = [this] {
        vn_popupOpen(menu);
        const gl::Image seen = gl::image(VN_sysid);
        std::vector<bool> result;
        const int top = menu->y2 - VN_baseline, ground = menu->x2 - 3;
        for (int y = top - VN_baseline + 1; y < top; ++y)
            for (int x = menu->x1 + 1; x < ground; ++x)
                result.push_back(seen.at(x, y) != seen.at(ground, y));
        vn_popupErase(menu);
        return result;
    };
    const std::vector<bool> usual = strokes();
    // Makes sure that there was text at all, as two empty rows would be equal too.
    EXPECT_GT(std::count(usual.begin(), usual.end(), true), 50);
    VN_setMenuGhost(menu, /*entry=*/1, /*ghost=*/1);
    EXPECT_EQ(usual, strokes());
}

TEST_F(OpenMenus, AreNotSeenInSilentModeNorWithoutAScreen)
{
    menu = read("1\n1\n1\n0\nRender\n", /*slot=*/-1);
    const auto open = [&] {
        return gl::record([&] {
            vn_popupOpen(menu);
            vn_popupErase(menu);
        });
    };
    vn_setSilentMode(1);
    EXPECT_TRUE(open().empty());
    vn_setSilentMode(0);
    VN_standaloneRenderer = 1;
    EXPECT_TRUE(open().empty());
    VN_standaloneRenderer = 0;
    // With both switches off the same calls do draw, so the empty records above mean something.
    EXPECT_FALSE(open().empty());
}

} // namespace
