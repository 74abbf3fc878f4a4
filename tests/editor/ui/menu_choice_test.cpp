/*
 * Plays scripted pointer, button and key steps into an open menu with a submenu, and checks which
 * entry comes back, which choice is remembered and what stays on the screen. Tests of a choice go
 * through choose, which hands the steps to gl::play, runs vn_menuSelect and turns its event into
 * text. The menu is read anew for each test but keeps its state between the choices within one, so
 * some cases depend on those before them.
 */
#include <algorithm>
#include <stdio.h>
#include <string>

#include "core/dialog/menu.h"
#include "core/dialog/menu_build.h"
#include "core/model/view.h"
#include "draw/colour_map.h"
#include "draw/interface_colours.h"
#include "editor/ui/menu.h"
#include "editor/ui/menu/open.h"
#include "tests/editor/ui/main_window.h"

using namespace gl;

namespace
{

// An open menu. Its entries are 0 Alpha; 1 the submenu Beta with One and Two (key T); 2 Gamma, which is disabled; 3 the
// check mark Delta; 4 Alps; and the one that leaves the menu.
struct MenuChoice : MainWindow {
    static constexpr int LEFT = 500, TOP = 700;

    void SetUp() override
    {
        MainWindow::SetUp();
        // Reads as id 77, a 1 and five entries, each with a type and a label. The label of a type
        // 1 entry is followed by a whole menu in the same form, here 78 with two entries.
        const std::string definition =
            "77\n1\n5\n0\nAlpha\n1\nBeta\n78\n1\n2\n0\nOne\n0\n%Two\n0\nGamma\n3\nDelta\n0\nAlps\n";
        FILE *file = fmemopen(const_cast<char *>(definition.data()), definition.size(), "r");
        menu = vn_popupRead(file, /*lists=*/nullptr, /*listCount=*/0, /*moduleSlot=*/-1);
        fclose(file);
        menu->entries[2].ghost = 1;
        vn_popupPrepared(menu, LEFT, TOP);
    }
    void TearDown() override
    {
        vn_popupFreeMenu(menu);
        MainWindow::TearDown();
    }

    // Goes to the middle of a row, counted down from the top edge y2 because y grows upwards. With
    // a VN_baseline of 16, entry 4 lies at y2 - 72. The menu must have been laid out before the
    // call.
    static Step over(const __VN_Menu *shown, int entry)
    {
        return pointer((shown->x1 + shown->x2) / 2, shown->y2 - entry * VN_baseline - VN_baseline / 2);
    }

    // The press that opens the menu was read before.
    static void begin(const std::vector<Step> &steps)
    {
        play(steps);
        // A script made by slowly starts with polls, so its press stays in the queue for the menu
        // to see. The steps must not be empty.
        if (steps[0].kind == Step::PRESS)
            for (int i = 0; i < 3; ++i)
                qread(nullptr);
    }

    // Returns "type menu/entry".
    std::string choose(const std::vector<Step> &steps)
    {
        begin(steps);
        VN_Event event = {};
        vn_menuSelect(menu, &event, 30, 40);
        EXPECT_EQ(getvaluator(MOUSEX), 30) << "where it was pressed";
        if (event.type == VN_EVENT_NONE)
            return "none";
        return std::to_string(event.type) + " " + std::to_string(event.value) + "/" +
               std::to_string(event.code);
    }

    // Adds time between the steps, as when no button is held.
    static std::vector<Step> slowly(const std::vector<Step> &steps)
    {
        // The pause goes in front of each step: press, release becomes polls, press, polls,
        // release.
        std::vector<Step> all;
        for (const Step &step : steps) {
            all.push_back(polls(20));
            all.push_back(step);
        }
        return all;
    }

    __VN_Menu *menu = nullptr;
};

// The cases share one menu, and the last needs the one before it: the middle button, let go on
// Beta, repeats the 78/1 just chosen there. Letting go on the grey entry 2 keeps the menu open, so
// a second press can still choose Alps.
TEST_F(MenuChoice, GoesToTheEntryWhereTheButtonIsLetGo)
{
    const __VN_Menu *beta = menu->entries[1].submenu;
    const struct {
        const char *what, *expected;
        std::vector<Step> steps;
    } cases[] = {
        {"an entry", "6 77/4", {press(LEFTMOUSE), over(menu, 2), over(menu, 4), release(LEFTMOUSE)}},
        {"a check", "6 77/3", {press(LEFTMOUSE), over(menu, 3), release(LEFTMOUSE)}},
        {"the entry that leaves", "none", {press(LEFTMOUSE), over(menu, 5), release(LEFTMOUSE)}},
        {"the right button gives up", "none", {press(RIGHTMOUSE), over(menu, 4), release(RIGHTMOUSE)}},
        {"a grey entry, then another one",
         "6 77/4",
         {press(LEFTMOUSE), over(menu, 2), release(LEFTMOUSE), polls(20), press(LEFTMOUSE), over(menu, 4),
          release(LEFTMOUSE)}},
        {"through a submenu",
         "6 78/1",
         {press(LEFTMOUSE), over(menu, /*entry=*/1), release(LEFTMOUSE), polls(20), press(LEFTMOUSE),
          over(beta, /*entry=*/0), over(beta, /*entry=*/1), release(LEFTMOUSE)}},
        {"the submenu's last choice again",
         "6 78/1",
         {press(MIDDLEMOUSE), over(menu, 3), over(menu, /*entry=*/1), release(MIDDLEMOUSE)}},
    };
    for (const auto &c : cases)
        EXPECT_EQ(choose(c.steps), c.expected) << c.what;
}

// The pointer starts at the last choice, which may be to delete something.
TEST_F(MenuChoice, IsNotMadeByTheClickThatOpensTheMenu)
{
    // Nothing moves between press and release here. The menu stays open after such a click, as the
    // second script shows by choosing with another press.
    EXPECT_EQ(choose({press(LEFTMOUSE), release(LEFTMOUSE)}), "none");
    EXPECT_EQ(choose({press(LEFTMOUSE), release(LEFTMOUSE), polls(20), press(LEFTMOUSE), over(menu, 4),
                      release(LEFTMOUSE)}),
              "6 77/4");
}

// With the menu "Delete" open, a click that was meant for a view must not delete anything.
TEST_F(MenuChoice, IsNotMadeByAClickBesideTheMenu)
{
    const __VN_Menu *beta = menu->entries[1].submenu;
    // Starts with polls so that begin does not take the press away; the menu itself has to see
    // this click and turn it down.
    const auto clickAt = [](int x, int y) {
        return std::vector<Step>{polls(20), pointer(x, y), polls(20), press(LEFTMOUSE), release(LEFTMOUSE)};
    };
    const int middle = menu->y2 - VN_baseline / 2; // of the first row
    for (const auto &[x, y] :
         {std::pair(menu->x2 + 40, middle), {menu->x1 - 40, middle}, {LEFT + 5, menu->y1 - 40}})
        EXPECT_EQ(choose(clickAt(x, y)), "none") << x << " " << y;

    // A click on the parent menu leads back there.
    std::vector<Step> steps = {press(LEFTMOUSE), over(menu, /*entry=*/1), release(LEFTMOUSE), polls(20)};
    // The clicks below land at menu->x1 + 3, which must lie on the parent and not on the submenu.
    ASSERT_GT(beta->x1, menu->x1 + 4);
    // The first click only goes back to the parent; the second chooses Alpha in its first row.
    for (int i = 0; i < 2; ++i)
        for (const Step &step : clickAt(menu->x1 + 3, menu->y2 - VN_baseline / 2))
            steps.push_back(step);
    EXPECT_EQ(choose(steps), "6 77/0");
}

// Opening another submenu without choosing anything must not change the choice that is repeated.
TEST_F(MenuChoice, IsRepeatedAfterAMenuWasGivenUp)
{
    const struct {
        const char *what;
        std::vector<Step> steps;
    } cases[] = {
        {"Escape in a submenu",
         {press(LEFTMOUSE), over(menu, /*entry=*/1), release(LEFTMOUSE), polls(20), press(ESCKEY), polls(20),
          release(ESCKEY)}},
        {"the right button there",
         {press(LEFTMOUSE), over(menu, /*entry=*/1), release(LEFTMOUSE), polls(20), press(RIGHTMOUSE),
          release(RIGHTMOUSE)}},
        {"an arrow, and Escape",
         slowly({press(UPARROWKEY), release(UPARROWKEY), press(ESCKEY), release(ESCKEY)})},
    };
    // The choice that each case below must leave in place, hence an ASSERT.
    ASSERT_EQ(choose({press(LEFTMOUSE), over(menu, 4), release(LEFTMOUSE)}), "6 77/4");
    for (const auto &c : cases) {
        EXPECT_EQ(choose(c.steps), "none") << c.what;
        VN_EventType type;
        int from, entry, custom;
        VN_popupFindLastSelect(menu, &type, &from, &entry, &custom);
        EXPECT_EQ(std::pair(from, entry), std::pair(77, 4)) << c.what;
    }
}

// Some submenus are filled again each time they are opened.
TEST_F(MenuChoice, IsRepeatedAfterItsMenuWasFilledAnew)
{
    // Static because the build callback captures nothing and still has to reach the menu.
    static __VN_Menu *beta;
    beta = menu->entries[1].submenu;
    // Puts Zero in front, so Two moves from index 1 to index 2.
    beta->build = [](int, int) {
        vn_menuRemoveEntries(beta, 0, beta->count);
        const VN_MenuEntry entries[] = {vn_menuEntry(VN_MENU_PLAIN, "Zero"),
                                        vn_menuEntry(VN_MENU_PLAIN, "One"),
                                        vn_menuEntry(VN_MENU_PLAIN, "Two")};
        return vn_menuInsertEntries(beta, 0, 3, entries);
    };
    // Both menus remember entry 1, which is Beta in the parent and Two in the submenu. The first
    // script opens the submenu, which fills it again, and then gives up. The repeat must give
    // 78/2, because the memory follows the entry Two and not its old index.
    beta->current = 1;
    menu->current = 1;
    EXPECT_EQ(choose({press(LEFTMOUSE), over(menu, 3), over(menu, 1), release(LEFTMOUSE), polls(20),
                      press(RIGHTMOUSE), release(RIGHTMOUSE)}),
              "none");
    EXPECT_EQ(choose({press(MIDDLEMOUSE), over(menu, 3), over(menu, 1), release(MIDDLEMOUSE)}), "6 78/2");
}

// The cases build on each other, as a menu starts at its last choice. A goes from Alpha to Alps
// (4), and in the next case from there round to Alpha (0). After Two was chosen through Beta,
// Return opens Beta at once; the first left arrow then leaves the submenu and the second the menu.
TEST_F(MenuChoice, FollowsTheKeys)
{
    const Step enter = press(RETKEY), entered = release(RETKEY);
    const struct {
        const char *what, *expected;
        std::vector<Step> steps;
    } cases[] = {
        {"down and up, not beyond the first",
         "6 77/0",
         {press(UPARROWKEY), release(UPARROWKEY), press(DOWNARROWKEY), release(DOWNARROWKEY),
          press(UPARROWKEY), release(UPARROWKEY), enter, entered}},
        {"the next one with this letter", "6 77/4", {press(AKEY), release(AKEY), enter, entered}},
        {"and round to the first", "6 77/0", {press(AKEY), release(AKEY), enter, entered}},
        {"a marked letter chooses at once with Alt",
         "6 78/1",
         {press(BKEY), release(BKEY), enter, entered, press(LEFTALTKEY), press(TKEY)}},
        {"back out of a submenu and out",
         "none",
         {enter, entered, press(LEFTARROWKEY), release(LEFTARROWKEY), press(LEFTARROWKEY),
          release(LEFTARROWKEY)}},
        {"Escape", "none", {press(ESCKEY), release(ESCKEY)}},
    };
    for (const auto &c : cases)
        EXPECT_EQ(choose(slowly(c.steps)), c.expected) << c.what;
}

TEST_F(MenuChoice, LeavesNothingOnTheScreen)
{
    choose({press(LEFTMOUSE), over(menu, /*entry=*/1), release(LEFTMOUSE), polls(20), press(RIGHTMOUSE),
            release(RIGHTMOUSE)});
    // The menu was drawn in the overlay planes, where 0 is an empty pixel, so each other value
    // would be a remnant. The corners given to lrectread are inclusive, hence the - 1.
    drawmode(PUPDRAW);
    std::vector<uint32_t> pixels(size_t(SCREEN_WIDTH) * SCREEN_HEIGHT);
    lrectread(0, 0, SCREEN_WIDTH - 1, SCREEN_HEIGHT - 1, pixels.data());
    EXPECT_EQ(std::count(pixels.begin(), pixels.end(), 0u), std::ptrdiff_t(pixels.size()));
    drawmode(NORMALDRAW);
}

// The overlay planes were lost, or another window has covered the menus.
TEST_F(MenuChoice, IsDrawnAgainWithItsParents)
{
    __VN_Menu *beta = menu->entries[1].submenu;
    const auto seen = [&] {
        std::vector<uint32_t> sums;
        for (const __VN_Menu *shown : {menu, beta})
            sums.push_back(checksumOfPart(shown->x1, shown->y1, shown->x2, shown->y2));
        return sums;
    };
    VN_colorMapStore(VN_PROGRAM_COLOURS);
    vn_popupOpen(menu);
    vn_popupOpen(beta);
    const std::vector<uint32_t> before = seen();
    for (const auto redraw : {vn_popupDrawChain, vn_popupRedrawChain}) {
        winset(VN_sysid);
        drawmode(PUPDRAW);
        color(0);
        clear();
        // Proves that the clear did remove the menus; otherwise a redraw that does nothing would
        // pass too.
        EXPECT_NE(before, seen());
        redraw(beta);
        EXPECT_EQ(before, seen());
    }
    vn_popupErase(beta);
    vn_popupErase(menu);
    drawmode(NORMALDRAW);

    VN_rgbActive = 1; // menus have windows of their own
    vn_popupOpen(menu);
    vn_popupOpen(beta);
    vn_popupRedrawChain(beta);
    // The sums come from the overlay planes, so both ways of drawing must give the same picture.
    EXPECT_EQ(before, seen());
    vn_popupErase(beta);
    vn_popupErase(menu);
    // A global that MainWindow does not put back.
    VN_rgbActive = 0;
}

// The program was an icon for a while.
TEST_F(MenuChoice, IsThereAgainWhenItsWindowReturns)
{
    VN_colorMapStore(VN_PROGRAM_COLOURS);
    const std::vector<std::string> calls = record([&] {
        EXPECT_EQ("6 77/4", choose(slowly({post(WINFREEZE, VN_sysid), post(WINTHAW, VN_sysid), press(AKEY),
                                           release(AKEY), press(RETKEY), release(RETKEY)})));
    });
    // Once for the opening and once for the return. The A key goes from Alpha straight to Alps,
    // which does not draw Delta again.
    EXPECT_EQ(2, std::ranges::count(calls, "charstr(\"Delta\")"));
}

// The menus of views and dialogs return an entry, which must then be marked.
TEST_F(MenuChoice, MarksTheEntryOfAList)
{
    begin({press(LEFTMOUSE), over(menu, 4), release(LEFTMOUSE)});
    EXPECT_EQ(vn_popupHandle(menu, 0, 0), 4);
    begin({press(LEFTMOUSE), over(menu, 3), release(LEFTMOUSE)});
    EXPECT_EQ(vn_popupHandle(menu, 0, 0), 3);
    // Giving up returns -1 and must leave the mark where it is.
    begin({press(RIGHTMOUSE), release(RIGHTMOUSE)});
    EXPECT_EQ(vn_popupHandle(menu, 0, 0), -1);
    // Six characters, for the five entries and the one that leaves. The mark has moved from 4 to
    // 3, so an earlier mark is taken away by the next choice.
    std::string marks;
    for (int i = 0; i < menu->count; ++i)
        marks += menu->entries[i].check ? "x" : ".";
    EXPECT_EQ(marks, "...x..");
}

} // namespace
