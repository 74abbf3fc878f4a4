/*
 * Plays a user who changes held keys and quick keys in the dialogs, or teaches new quick keys by
 * clicking, and checks the key tables, descriptions and menus that result. A test first collects
 * its steps, hands them to play, and only then calls the dialog or learning function, which reads
 * them as its input. The key tables, module slots, active canvas and window layout are global, so
 * the fixture and the tests swap in their own and put the former ones back.
 */
#include <unistd.h>

#include "core/dialog/dialog.h"
#include "core/dialog/menu.h"
#include "core/model/active_module.h"
#include "core/model/view.h"
#include "core/system/process.h"
#include "dialogs/held_keys.h"
#include "dialogs/key_entry.h"
#include "dialogs/quick_keys.h"
#include "editor/database/setupfile.h"
#include "editor/ui/keymode/keys.h"
#include "editor/ui/menu.h"
#include "editor/ui/module.h"
#include "editor/view/layout.h"
#include "tests/editor/module_pages.h"
#include "tests/editor/ui/main_window.h"

using namespace gl;
using namespace dialogs;

namespace
{

enum { EDIT = 3, FACTORY_KEYS };           // buttons of the dialog "Held keys"
enum { VIEW_MENU = 125, ORBIT_ENTRY = 4 }; // a menu of the panel, and one of its entries

// The installed dialogs, with a simulated user
struct KeyDialogs : MainWindow {
    void SetUp() override
    {
        modulePages();
        MainWindow::SetUp();
        vn_quickKeysClear();
        // Only the first slot gets a page. The others stay empty.
        slots[0].canvas = modulePages()[0];
        network = std::exchange(VN_network, slots);
        canvas = std::exchange(VN_activeCanvas, modulePages()[0]);
        VN_defaultSupraKeys();
    }
    void TearDown() override
    {
        // The slots are a member of the fixture, so VN_network would point to freed memory after
        // the test.
        VN_network = network;
        VN_activeCanvas = canvas;
        vn_quickKeysClear();
        VN_defaultSupraKeys();
        MainWindow::TearDown();
    }

    void click(int dialog, int item) { clickAt(dialog, item, -1); }
    // The list is the same item in both dialogs.
    void clickRow(int dialog, int row) { clickAt(dialog, quick_keys::LIST, row); }
    // Only queues the click; nothing happens before play. Item numbers start at 1, hence
    // items[number - 1]. A negative row aims at half the height of the item. Otherwise rows are 20
    // units high and counted down from y2, and the click goes to the middle of the row: row 1 is
    // at y2 - 30.
    void clickAt(int dialog, int number, int row)
    {
        const VN_Scroll &item = VN_dialogGet(dialog)->items[number - 1];
        const int y = row < 0 ? (item.y1 + item.y2) / 2 : item.y2 - 20 * row - 10;
        for (const Step &step : {pointer(item.x1 + 30, y), press(LEFTMOUSE), release(LEFTMOUSE)})
            steps.push_back(step);
    }

    std::vector<Step> steps;

  private:
    VN_ModuleSlot slots[VN_MODULE_COUNT] = {}, *network = nullptr;
    VN_Canvas *canvas = nullptr;
};

TEST_F(KeyDialogs, GiveAModeOtherKeysForThisAndTheNextStart)
{
    std::string location = testing::TempDir();
    // VN_homedir now points into the buffer of location, so it must be put back before location
    // goes out of scope.
    char *const home = std::exchange(VN_homedir, location.data());
    clickRow(held_keys::DIALOG, 1); // of VN_KEYMODE_DELETE
    click(held_keys::DIALOG, EDIT);
    // F6 is clicked before Shift, yet the checks below expect Shift first in the sequence.
    click(key_entry::DIALOG, 49); // F6
    click(key_entry::DIALOG, 7);  // left Shift
    click(key_entry::DIALOG, key_entry::OK_AND_SAVE);
    click(held_keys::DIALOG, held_keys::EXIT);
    play(steps);
    VN_supraDialog();

    // Stands for the next start: the table is initialized again and then read from the file that
    // was saved in the temporary folder.
    VN_initSupraKeys();
    EXPECT_EQ(1, VN_supraKeysLoadFromServer(VN_homedir, VN_userPrefKeysRsrc));
    unlink((location + VN_userPrefKeysRsrc).c_str());
    VN_homedir = home;
    EXPECT_EQ(LEFTSHIFTKEY, VN_getSupraKey(VN_KEYMODE_DELETE, /*sequence=*/0, /*index=*/0));
    EXPECT_EQ(F6KEY, VN_getSupraKey(VN_KEYMODE_DELETE, /*sequence=*/0, /*index=*/1));
    EXPECT_STREQ("Left Shift + F6", VN_getSupraKeyDescription(VN_KEYMODE_DELETE, 0));
}

TEST_F(KeyDialogs, AskBeforeTheFactorysKeysComeBack)
{
    // With B alone in the first sequence, Backspace can come back only through the button.
    VN_getSupraKeyStruct()[VN_KEYMODE_DELETE].sequences[0] = {{BKEY, -1, -1, -1}};
    click(held_keys::DIALOG, FACTORY_KEYS);
    steps.push_back(type('\r'));
    click(held_keys::DIALOG, held_keys::EXIT);
    play(steps);
    VN_supraDialog();
    EXPECT_EQ(BACKSPACEKEY, VN_getSupraKey(VN_KEYMODE_DELETE, /*sequence=*/0, /*index=*/0));
}

// Keys can also be typed, and a double click means "Modify".
TEST_F(KeyDialogs, ChangeAndRemoveQuickKeys)
{
    // Looks the entry up at each call, so it returns the text as it is after the latest dialog.
    const auto shownKeys = [] {
        return std::string(vn_menuFindMenu(/*module=*/0, VIEW_MENU)->entries[ORBIT_ENTRY].shortcut);
    };

    const int key = VN_CreateNewUserQkey();
    *vn_quickKey(key) = {
        VIEW_MENU, ORBIT_ENTRY, 0, {{BKEY, -1, -1, -1}}, "View/Orbit", "b", nullptr, VN_EVENT_MENU, 0, 0, 0};
    clickRow(quick_keys::DIALOG, 0);
    clickRow(quick_keys::DIALOG, 0);
    // Adds C to the B that the quick key already has, which makes "b+c" with C at index 1.
    steps.push_back(type('c'));
    click(key_entry::DIALOG, key_entry::OK);
    click(quick_keys::DIALOG, quick_keys::EXIT);
    play(steps);
    VN_QuickDialog();
    EXPECT_EQ("b+c", shownKeys());
    EXPECT_EQ(CKEY, VN_getQuickKeySequence(/*key=*/0, /*index=*/1));

    // The steps of the first dialog are still in the list and would be played again.
    steps.clear();
    clickRow(quick_keys::DIALOG, 0);
    click(quick_keys::DIALOG, quick_keys::LAST);
    steps.push_back(type('\r'));
    click(quick_keys::DIALOG, quick_keys::EXIT);
    play(steps);
    VN_QuickDialog();
    EXPECT_EQ(0, vn_quickKeyCount());
    EXPECT_EQ("o + drag", shownKeys()) << "of the mode that does the same";
}

TEST_F(KeyDialogs, TeachWhatTheUserDoesNext)
{
    // Teaches one quick key by clicking the middle of the group's first control. It returns what
    // the description of the newest quick key has after the label of that control, so "" means the
    // label alone. The assignment to steps also drops those of the previous call.
    const auto teach = [this](int group, int mouseButton, char key) {
        const VN_Control &control = vn_groupFind(group)->controls[0];
        steps = {pointer((control.x1 + control.x2) / 2, (control.y1 + control.y2) / 2), press(mouseButton),
                 release(mouseButton), type(key)};
        click(key_entry::DIALOG, key_entry::OK);
        play(steps);
        vn_learnDirectKey();
        EXPECT_EQ(0, vn_learnMode());
        return std::string(VN_getQuickDescription(vn_quickKeyCount() - 1)).substr(strlen(control.label));
    };

    EXPECT_EQ("", teach(20, LEFTMOUSE, 'c'));
    EXPECT_EQ(VN_EVENT_CONTROL, VN_getQuickType(0));
    EXPECT_EQ(20, VN_getQuickGroupId(0));

    __VN_Menu *menu = vn_menuFindMenu(/*module=*/0, VIEW_MENU);
    menu->current = ORBIT_ENTRY;
    // The middle button repeats the last choice of the menu.
    EXPECT_EQ(std::string("/") + menu->entries[ORBIT_ENTRY].label, teach(220, MIDDLEMOUSE, 'd'));
    EXPECT_EQ(VN_EVENT_MENU, VN_getQuickType(1));
    EXPECT_EQ(VIEW_MENU, VN_getQuickMenuId(1));
    EXPECT_EQ(ORBIT_ENTRY, VN_getQuickMenuSelection(1));
}

// A click on the title bar of a view must be repeated in that view, wherever the pointer is.
TEST_F(KeyDialogs, TeachWhatIsClickedInAView)
{
    // Copied before the layout is read below, because that reading overwrites VN_template.
    const VN_Canvas former = VN_template;
    __VN_Grafport *const perspective = VN_mdlPers;
    // Kept until the process ends
    static const VN_Canvas layout = (VN_windowReadInit(built("rsrc/Views.rsrc").c_str()), VN_template);
    VN_template = layout;
    __VN_Grafport *view = vn_getLayoutWindow(7);
    ASSERT_EQ(1003, view->position);
    steps = {pointer(view->frame.xmax - 8, view->frame.ymax - 8), press(LEFTMOUSE), release(LEFTMOUSE),
             type('k')};
    click(key_entry::DIALOG, key_entry::OK);
    play(steps);
    vn_learnDirectKey();
    ASSERT_EQ(1, vn_quickKeyCount());
    EXPECT_STREQ("View B / Zoom", VN_getQuickDescription(0));
    // Teaching only records the click and doesn't carry it out.
    EXPECT_EQ(0, view->zoomed);

    // The pointer is now far from the corner that was clicked, so the view must come from the
    // quick key. Escape has to be the last step, as the loop below ends only there.
    play({pointer(600, 10), press(KKEY), release(KKEY), press(ESCKEY)});
    for (const VN_Event *event = VN_getMainEvent(/*allowQuickKeys=*/1); event->device != ESCKEY;
         event = VN_getMainEvent(/*allowQuickKeys=*/1)) {
    }
    EXPECT_EQ(1, view->zoomed);
    VN_unZoomWindowWin(view);
    VN_template = former;
    VN_mdlPers = perspective;
}

} // namespace
