/*
 * Feeds simulated mouse and key input to a page read from a small definition, and checks what the
 * program's globals, number fields, menus and events hold afterwards. The basic fixture writes
 * that definition, loads it and makes it the active canvas. Two further fixtures build on it, one
 * with two selectable models and one for typing into the status area. Input steps are only laid
 * ready by gl::play and are consumed later, when the code under test asks for events. Frames,
 * modes and targets are globals that outlive a test, so a test or its fixture has to put them
 * back.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <string>
#include <unistd.h>
#include <utility>

#include "core/anim/updlist.h"
#include "core/database/playctrl.h"
#include "core/database/settings.h"
#include "core/database/shown_parts.h"
#include "core/dialog/dialog.h"
#include "core/dialog/menu.h"
#include "core/dialog/on_screen.h"
#include "core/geometry/mesh.h"
#include "core/geometry/point_flag.h"
#include "core/geometry/primitive.h"
#include "core/matter/camera.h"
#include "core/matter/texture2d.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/model_types.h"
#include "core/model/transform.h"
#include "core/model/view.h"
#include "core/system/question.h"
#include "core/system/thread.h"
#include "dialogs/cube.h"
#include "dialogs/last_frame.h"
#include "dialogs/play_control.h"
#include "dialogs/transform_value.h"
#include "draw/planes.h"
#include "editor/anim/playback.h"
#include "editor/ui/canvas.h"
#include "editor/ui/canvas/groups.h"
#include "editor/ui/canvas/play_box.h"
#include "editor/ui/canvas/status_boxes.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/draw.h"
#include "editor/ui/keymode.h"
#include "editor/ui/menu.h"
#include "editor/ui/module.h"
#include "tests/built.h"
#include "tests/editor/module_pages.h"
#include "tests/editor/ui/main_window.h"

namespace
{

// Groups 1 to 3 with a number field for each axis, and two buttons, 10 and 20, in the right panel
class Panel : public MainWindow
{
  protected:
    void SetUp() override
    {
        MainWindow::SetUp();
        // The left panel gets 0 groups and the right one 5, which must match what is appended
        // below: three groups from the loop, then the buttons 10 and 20. A new group needs this
        // number raised, too.
        std::string page = "0 0\nModel\n128 998 1151 1023\n0\n-\n0 81 127 1023\n0\n1152 81 1279 1023\n5\n";
        for (int group = 1; group <= 3; ++group)
            page += std::to_string(group) + " 1 3\n0 2\nX\n1 2\nY\n2 2\nZ\n";
        // Button 20 carries a menu, also numbered 20, with the two entries "Scene" and "Element".
        // The menu test counts on this order, as it expects the code 1 for the lower one.
        page += "10 1 1\n0 0\nSingle\n20 1 1\n20 4\nGet\n20\n0\n2\n0\nScene\n0\nElement\n";
        page += "128 81 1151 997\n128 0 1151 78\n0\n";
        // The process number keeps test processes that run at the same time from reading or
        // removing each other's page.
        const std::string path = "/tmp/panel_test." + std::to_string(getpid());
        FILE *file = fopen(path.c_str(), "w");
        fputs(page.c_str(), file);
        fclose(file);
        canvas = VN_activeCanvas = kept(
            VN_canvasRead(path.c_str(), /*verbose=*/1, /*lists=*/nullptr, /*listCount=*/0, /*module=*/0));
        unlink(path.c_str());
        VN_eventInitPos();
    }
    void TearDown() override
    {
        // The drawing must come first: the next calls switch the transformation off and take the
        // active canvas away, so the state that the test has left would no longer be drawn.
        VN_canvasDraw(canvas, /*full=*/1); // in its last state
        VN_superModeOff(0);
        VN_activeCanvas = nullptr;
        MainWindow::TearDown();
    }

    // Clicks on the x axis of group 1 for "t1x", or on the group itself for "t1".
    void click(const std::string &target)
    {
        // In "t3y" the character at 1 gives group 3 and the one at 2 gives control 1, as 'y' - 'x'
        // is 1. Only groups with one digit can be named so. A null control stands for the whole
        // group.
        VN_Group *group = vn_groupFind(target[1] - '0');
        VN_groupSelect(canvas, group, target.size() > 2 ? &group->controls[target[2] - 'x'] : nullptr);
    }
    std::string mode() const
    {
        // The axes are appended even after "off". An expected "off" therefore also demands that no
        // axis has remained set, since a leftover x would give "offx".
        std::string text = canvas->transformOn ? std::to_string(canvas->transformGroup) : "off";
        for (int axis = 0; axis < 3; ++axis)
            text += canvas->axes[axis] ? std::string(1, char('x' + axis)) : "";
        return text;
    }

    // Plays the steps and returns the next event, or null.
    static const VN_Event *play(const std::vector<gl::Step> &steps)
    {
        // The steps take effect inside VN_getEvent, so callers that need no event must still go
        // through here. Empty events are skipped, because input that only moves the pointer or
        // opens a field may yield them before the one that matters.
        gl::play(steps);
        const VN_Event *event = VN_getEvent();
        while (event && event->type == VN_EVENT_NONE)
            event = VN_getEvent();
        return event;
    }

    // The same page as VN_activeCanvas during a test, and read anew for each test.
    VN_Canvas *canvas = nullptr;
};

TEST_F(Panel, ChoosesWhatTheMouseTransforms)
{
    // A second click on the same target switches it off, while any other click replaces the former
    // choice instead of adding to it. So "t3x", "t3y" ends with y alone, and "t3x", "t1x", "t2"
    // ends with the whole of group 2.
    const struct {
        std::vector<std::string> clicks;
        const char *mode;
    } cases[] = {{{"t3"}, "3xyz"},        {{"t3", "t3"}, "off"},         {{"t3x"}, "3x"},
                 {{"t3x", "t3x"}, "off"}, {{"t3", "t3x"}, "3x"},         {{"t3x", "t3"}, "3xyz"},
                 {{"t3x", "t3y"}, "3y"},  {{"t3x", "t1x", "t2"}, "2xyz"}};
    for (const auto &each : cases) {
        std::string clicks;
        for (const std::string &target : each.clicks) {
            click(target);
            clicks += target + " ";
        }
        EXPECT_EQ(each.mode, mode()) << clicks;
        // Counts the groups with at least one lit control. Because transformOn is 0 or 1, the
        // comparison below demands exactly one lit group while a transformation is on and none
        // otherwise.
        const int lit = int(std::count_if(canvas->groups2, canvas->groups2 + 3, [](const VN_Group &group) {
            return std::any_of(group.controls, group.controls + 3,
                               [](const VN_Control &c) { return c.state != 0; });
        }));
        EXPECT_EQ(canvas->transformOn, lit) << clicks;
        VN_superModeOff(0);
    }
}

// Textures can only be moved in one mode. Afterwards the mode for objects must return.
TEST_F(Panel, KeepsTheModesForObjectsWhileTexturesAreMoved)
{
    const VN_Manipulation former = VN_glbManip;
    // These are rows of the mode box as vn_modeBoxActivate counts them: 0, 2 and 3. Row 1 isn't
    // used here, hence the explicit 2.
    enum { TARGET, ROTATE = 2, TRANSLATE };
    VN_glbManip.rotateMode = VN_MANIP_GBL;
    VN_glbManip.translateMode = VN_MANIP_PAR;
    // The order matters: the choices for rotation and translation are made while textures are the
    // target, and only then do objects become the target again. Neither choice may show up in the
    // modes that were set above.
    const int choices[][2] = {{TARGET, VN_MANIP_TXT}, {ROTATE, 0}, {TRANSLATE, 0}, {TARGET, VN_MANIP_OBJ}};
    for (const auto &[row, choice] : choices)
        vn_modeBoxActivate(row, choice);
    EXPECT_EQ(VN_MANIP_GBL, VN_glbManip.rotateMode);
    EXPECT_EQ(VN_MANIP_PAR, VN_glbManip.translateMode);
    VN_glbManip = former;
}

TEST_F(Panel, ButtonsThatModulesKeepLitStaySo)
{
    // A button that is kept lit has the state 2. Starting a transformation, pressing another
    // button and VN_controlOff must leave it alone, although the last of these puts out button 20.
    // Only VN_buttonOff, called for this very button, clears it.
    VN_buttonKeepHilite(10);
    click("t3");
    VN_groupSelect(canvas, vn_groupFind(20), /*control=*/nullptr);
    VN_controlOff(nullptr, /*refresh=*/0);
    EXPECT_EQ(2, vn_groupFind(10)->state);
    EXPECT_EQ(0, vn_groupFind(20)->state);
    VN_buttonOff(10);
    EXPECT_EQ(0, vn_groupFind(10)->state);
}

TEST_F(Panel, NeverCutsANumberBeforeItsPoint)
{
    // Decimals are given up as the number grows: 1 keeps four, -100 keeps three and 1234567 has
    // none. Digits before the point stay even if the text gets longer, as with the nine of
    // 123456792, which is a multiple of 8 and so fits a float exactly.
    const struct {
        float value;
        const char *shown;
    } cases[] = {{1, "1.0000"},
                 {-100, "-100.000"},
                 {1234567, "1234567"},
                 {123456792, "123456792"},
                 {0.00004f, "0.0000"}};
    for (const auto &each : cases) {
        VN_controlSet(VN_CELL_ROTATE_Y, each.value);
        EXPECT_EQ(each.shown, panelValue(2, 1)->text);
        // The value that is read back is the displayed one, not the one that was set: 0.00004 is
        // shown as "0.0000" and comes back as 0.
        EXPECT_FLOAT_EQ(strtof(each.shown, nullptr), vn_get_ctrl_values(2, 1));
    }
    // No expectation follows, as these calls merely have to return. Three groups with three axes
    // make the cells 0 to 8, so 9 lies behind the last one, and a button has no number to show.
    VN_controlSet(9, 5);
    VN_controlSetStr(10, /*control=*/0, "5"); // a button
}

// With the models a and b, in a list of their own
struct PanelOfSelection : Panel {
    void SetUp() override
    {
        Panel::SetUp();
        before = VN_procData->grafIndex;
        // The list is made current by its index, and the pointer is looked up only after the list
        // has been added. The former index is kept for TearDown.
        VN_procData->grafIndex = VN_grafListAdd();
        list = &VN_grafLists[size_t(VN_procData->grafIndex)];
        list->multiSelect = 1;
    }
    void TearDown() override
    {
        // The list is emptied before the models are disposed of, since its entries refer to them.
        // The base class comes last because it draws the page once more, which by then must not
        // reach a disposed model through the list.
        VN_graflistClear(list);
        VN_procData->grafIndex = before;
        VN_modelDispose(&a, VN_WITHOUT_BROTHERS);
        VN_modelDispose(&b, VN_WITHOUT_BROTHERS);
        Panel::TearDown();
    }
    void select(__VN_Model *model)
    {
        // Adds the model unselected and then sets the mark directly. Calling this for a second
        // model leaves the first one selected, which the tests with differing values need.
        VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED)->selected = VN_SELECTED_NODE;
    }

    __VN_Model *a = VN_modelAllocate("a"), *b = VN_modelAllocate("b");
    VN_GrafList *list = nullptr;
    int before = 0;
};

// Commands only change the values. The panel shows them when the program waits for the user.
TEST_F(PanelOfSelection, FollowsWhatCommandsSet)
{
    const int frame = VN_frameCurrent, last = VN_frameEnd;
    a->trans = {1, 2, 3};
    const std::pair<const char *, std::function<void()>> changes[] = {
        {"selection", [&] { select(a); }},
        {"frame", [] { VN_frameCurrent = VN_frameStart + 1; }},
        {"range", [] { VN_frameEnd = VN_frameStart + 7; }},
        {"play box", [] { VN_actLoop = !VN_actLoop; }},
        {"target", [] { VN_glbManip.target = VN_MANIP_CTR; }},
        {"mode", [&] { canvas->transformGroup = canvas->transformOn = 1; }},
    };
    // Gives the number of drawing calls that an update makes, so 0 means that the panel found
    // nothing new.
    const auto drawn = [] { return gl::record([] { vn_panelUpdate(); }).size(); };
    // Brings the panel up to date first. Otherwise the first round would find something to draw
    // before its change.
    drawn();
    for (const auto &[what, change] : changes) {
        // Each change must be shown completely by a single update. If something were left over
        // from the round before, or if an unchanged panel were drawn again, this would not be 0.
        EXPECT_EQ(0u, drawn()) << "before the change of the " << what;
        change();
        EXPECT_NE(0u, drawn()) << what;
    }
    VN_actLoop = 0;
    VN_glbManip.target = VN_MANIP_OBJ;
    VN_frameCurrent = frame;
    VN_frameEnd = last;
}

TEST_F(PanelOfSelection, ShowsWhatTheObjectsShare)
{
    a->trans = {1, 2, 3};
    b->trans = {4, 2, 3};
    a->vrot.z = b->vrot.z = 3.14159265f / 2;
    VN_refreshAllControls();
    // With nothing selected there is no number to show, although the models already have their
    // values.
    EXPECT_EQ("  ...", panelValue(3, 0)->text);

    select(a);
    select(b);
    VN_refreshAllControls();
    EXPECT_EQ("1.0000", panelValue(1, 0)->text);
    EXPECT_EQ("90.0000", panelValue(2, 2)->text);
    std::string differing;
    // Runs through the groups 1 to 3 with three axes each, so cell 6 is x of group 3. The models
    // are at 1 and 4 there and agree in everything else, which puts the only "d" at the seventh
    // place. The rotation of half pi is shown in degrees, as 90.
    for (int cell = 0; cell < 9; ++cell)
        differing += panelValue(cell / 3 + 1, cell % 3)->differs ? "d" : ".";
    EXPECT_EQ("......d..", differing);

    // Commands can move objects when they evaluate the scene.
    b->trans.x = a->trans.x = 7;
    // No VN_refreshAllControls follows here: refreshing the scene must by itself bring the new
    // position into the panel.
    VN_sceneRefresh();
    EXPECT_EQ("7.0000", panelValue(3, 0)->text);
}

// Typing a number sets the position of the points.
TEST_F(PanelOfSelection, ShowsTheMiddleOfTaggedPoints)
{
    // The cube reaches from -1 to 1 and stands at height 8. The loop below tags the corners at y =
    // -1, whose middle is at -1 + 8 = 7 in the scene and at 0 in x. With the object as the target
    // the same field goes back to 8.
    VN_Mesh *mesh = VN_meshCube({1, 1, 1}, {-1, -1, -1});
    VN_modelAddDefinition(a, VN_MODELTYPE_MESH, mesh);
    a->trans = a->gtrs = {0, 8, 0};
    VN_modelUpdateSonState(nullptr, a, VN_WITH_SUBTREE);
    select(a);
    for (int i = 0; i < mesh->nbVertices; ++i)
        if (mesh->vertices[i].position.y < 0)
            mesh->vertices[i].flags |= VN_POINT_TAGGED;
    VN_glbManip.target = VN_MANIP_TAG;
    VN_refreshAllControls();
    EXPECT_NEAR(7, vn_get_ctrl_values(3, 1), 1e-3f);
    EXPECT_EQ(0, vn_get_ctrl_values(3, 0));
    VN_glbManip.target = VN_MANIP_OBJ;
    VN_refreshAllControls();
    EXPECT_EQ(8, vn_get_ctrl_values(3, 1));
}

TEST_F(PanelOfSelection, ShowsTheTextureWhileThatIsTheTarget)
{
    __VN_LclMap texture = {};
    // The two scales differ so that the field tells which one it was taken from: 2 belongs to the
    // texture itself and 3 to its support.
    texture.uScale = 2;
    texture.scal.x = 3;
    a->gTxt = &texture;
    select(a);
    VN_glbManip.target = VN_MANIP_TXT;
    VN_refreshAllControls();
    EXPECT_EQ("2.0000", panelValue(1, 0)->text);
    VN_shwSup = 1;
    VN_refreshAllControls();
    EXPECT_EQ("3.0000", panelValue(1, 0)->text) << "of the support, which is shown";
    VN_shwSup = 0;
    VN_glbManip.target = VN_MANIP_OBJ;
    // The texture lives on the stack of this test, so the model must let go of it before TearDown
    // disposes of the model.
    a->gTxt = nullptr;
}

// The real pages must contain the entries that are marked by settings, modes and loaded setups.
TEST(PanelsOfModules, HaveTheEntriesThatSettingsMark)
{
    // VN_network points to these slots only during the test. They carry the real pages in the
    // order of the module numbers, and the former table is put back at the end.
    VN_ModuleSlot slots[5] = {};
    VN_ModuleSlot *const before = VN_network;
    VN_network = slots;
    for (size_t i = 0; i < 5; ++i)
        slots[i].canvas = modulePages()[i];

    for (int part = 0; part < VN_SHOWN_PARTS; ++part) {
        const int former = vn_isShown(VN_ShownPart(part));
        // Sets the opposite first and the former value last. Both states are checked this way, and
        // the setting ends as it began.
        for (const int on : {int(!former), former}) {
            vn_setPartShown(VN_ShownPart(part), on);
            for (int module = 0; module < 4; ++module) {
                // The number of the part serves directly as the index of the menu entry. A part
                // that is inserted or moved in VN_ShownPart therefore needs the same change in
                // menu 150 of the first four modules.
                EXPECT_EQ(on, VN_menuStateGet(module, 240, 150, part, 0)) << module << " " << part;
                __VN_Menu *menu = vn_menuFindMenu(module, 150);
                vn_menuMarkSettings(menu);
                EXPECT_EQ(on, menu->entries[part].check);
                EXPECT_EQ(VN_MENU_TOGGLE, menu->entries[part].kind);
            }
        }
    }
    // Entries are given by their position, so adding one above them in a menu shifts these
    // numbers. The last two columns are the range of modules, both ends included: the entry for
    // VN_shwDircns is looked for in modules 1 and 2 only.
    const struct {
        int32_t *setting;
        int group, menu, entry, first, last; // modules
    } marks[] = {{&VN_hrchCpst, 510, 160, 0, 0, 3},
                 {&VN_glbManip.scalingMethod, 510, 160, 5, 0, 3},
                 {&VN_glbManip.multiNode, 4, 4, 7, 0, 3},
                 {&VN_shwDircns, 723, 723, 5, 1, 2},
                 {&VN_shwCZone, 6300, 6300, 10, 2, 2}};
    for (const auto &mark : marks) {
        const int former = *mark.setting;
        for (const int on : {int(!former), former}) {
            *mark.setting = on;
            for (int module = mark.first; module <= mark.last; ++module)
                EXPECT_EQ(on, VN_menuStateGet(module, mark.group, mark.menu, mark.entry, 0))
                    << module << " " << mark.menu << " " << mark.entry;
        }
    }
    VN_network = before;
}

// Pages are drawn into the back buffer, between two swaps. The views must stay visible meanwhile.
TEST_F(Panel, IsDrawnWithoutClearingTheViews)
{
    VN_canvasReadColor(built("rsrc/Colours.rsrc").c_str(), /*verbose=*/1);
    gl::doublebuffer();
    gl::gconfig();
    // With the front buffer enabled as well, the clear fills everything with one known colour.
    // Drawing then goes to the back buffer alone, as it does between two swaps, so any pixel that
    // changes later was touched by VN_canvasDraw.
    gl::frontbuffer(1);
    gl::color(VN_playHilite1);
    gl::clear();
    gl::frontbuffer(0);
    const gl::Image before = gl::image(VN_sysid);
    VN_canvasDraw(canvas, /*full=*/1);
    const gl::Image after = gl::image(VN_sysid);
    // The first point lies in the views and must keep the colour of the clear. The other two, in
    // the timeline and in the right panel, must have been painted over, which shows that the page
    // was drawn at all.
    EXPECT_EQ(before.at(600, 500), after.at(600, 500));
    EXPECT_NE(before.at(600, 60), after.at(600, 60));
    EXPECT_NE(before.at(1200, 1000), after.at(1200, 1000));
}

// Curves are drawn after a picture behind the view, which may be light or dark.
TEST_F(Panel, LinesOverPicturesAreSeenOnLightAndDark)
{
    VN_canvasReadColor(built("rsrc/Colours.rsrc").c_str(), /*verbose=*/1);
    gl::drawmode(VN_overplane);
    for (const int planes : {1, 2, 3}) { // selected, not selected, both
        short red, green, blue;
        gl::getmcolor(planes, &red, &green, &blue);
        // Weighs the channels by how bright they look, which gives 0 for black and 1 for white.
        // Pure blue gets 0.07 and would vanish on dark pictures, pure yellow gets 0.93 and would
        // vanish on light ones, while pure red just passes with 0.21.
        const double light = (0.2126 * red + 0.7152 * green + 0.0722 * blue) / 255;
        EXPECT_GT(light, 0.2) << planes;
        EXPECT_LT(light, 0.6) << planes;
    }
    gl::drawmode(gl::NORMALDRAW);
}

// ---- Presses

TEST_F(Panel, KnowsThePartsOfTheScreen)
{
    // The origin is the lower left corner, and edges belong to their part, as x = 1279 and the
    // point (0, 0) show. The last position lies in a gap between the boxes at the bottom, where no
    // part may be found.
    const struct {
        int x, y;
        VN_CanvasPart part;
    } positions[] = {
        {130, 1000, VN_CANVAS_LOGO},   {366, 1000, VN_CANVAS_MODULES}, {10, 500, VN_CANVAS_PANEL1},
        {1200, 500, VN_CANVAS_PANEL2}, {600, 500, VN_CANVAS_VIEWS},    {0, 0, VN_CANVAS_COLORBOX},
        {1279, 40, VN_CANVAS_PLAYBOX}, {1100, 60, VN_CANVAS_FRAMEBOX}, {300, 10, VN_CANVAS_STATUSBOX},
        {600, 60, VN_CANVAS_TIMELINE}, {1000, 10, VN_CANVAS_MODEBOX},  {600, 10, VN_CANVAS_NONE}};
    for (const auto &position : positions)
        EXPECT_EQ(position.part, VN_fndCanvasPart(canvas, position.x, position.y))
            << position.x << " " << position.y;
}

TEST_F(Panel, TellsModulesWhichButtonWasPressed)
{
    const VN_Control &button = vn_groupFind(10)->controls[0];
    vn_mouseButtonDown(gl::LEFTMOUSE, 1, button.x1 + 5, button.y1 + 5);
    EXPECT_EQ(VN_EVENT_CONTROL, VN_activeEvent->type);
    EXPECT_EQ(10, VN_activeEvent->value);
    EXPECT_EQ(0, VN_activeEvent->code);

    const VN_Control &field = vn_groupFind(2)->controls[1];
    // Presses exactly on the edges x1 and y2, which must still count as inside the field.
    vn_mouseButtonDown(gl::LEFTMOUSE, 1, field.x1, field.y2);
    EXPECT_EQ(2, VN_activeEvent->value);
    EXPECT_EQ(4, VN_activeEvent->code) << "the corner";
}

// With a held press, the release chooses an entry. A click leaves the menu open for another one.
TEST_F(Panel, OpensItsMenusByAClickOrWhileTheButtonIsHeld)
{
    const VN_Control &button = vn_groupFind(20)->controls[0];
    const int x = button.x1 + 20, y = button.y1 + 10;
    // The pointer leaves the button to the left and goes 20 pixels below the upper edge of the
    // menu, to the second entry. The steps are built before the menu is opened for the first time,
    // so its y2 must already be known after the page was read.
    const std::vector<gl::Step> held = {gl::pointer(x, y), gl::press(gl::LEFTMOUSE), gl::pointer(x - 50, y),
                                        gl::pointer(x - 50, button.menu->y2 - 20),
                                        gl::release(gl::LEFTMOUSE)};
    const std::vector<gl::Step> clicks = {gl::pointer(x, y),
                                          gl::press(gl::LEFTMOUSE),
                                          gl::release(gl::LEFTMOUSE),
                                          gl::polls(200),
                                          gl::pointer(x - 50, button.menu->y2 - 20),
                                          gl::polls(200),
                                          gl::press(gl::LEFTMOUSE),
                                          gl::release(gl::LEFTMOUSE)};
    for (const auto &steps : {held, clicks}) {
        // Without this the second round would begin with the entry that the first one chose, and a
        // code of 1 could simply be left over.
        button.menu->current = 0;
        const VN_Event *event = play(steps);
        ASSERT_TRUE(event);
        EXPECT_EQ(VN_EVENT_MENU, event->type);
        EXPECT_EQ(20, event->value);
        EXPECT_EQ(1, event->code);
    }
}

TEST_F(Panel, ColoursAreChosenWhileTheirBoxIsOpen)
{
    // In this test (10, 30) opens and closes the colour box, and (100, 65) is the place of colour
    // 11 while it is open. The same press on the closed box must leave the colour at 0.
    const auto press = [](int x, int y) {
        play({gl::pointer(x, y), gl::press(gl::LEFTMOUSE), gl::release(gl::LEFTMOUSE)});
    };
    VN_colorSelect = 0;
    VN_canvasDraw(canvas, /*full=*/1);
    press(100, 65);
    EXPECT_EQ(0, VN_colorSelect) << "the box is closed";
    press(10, 30);
    EXPECT_EQ(VN_KEYMODE_COLORBOX, VN_supraMode);
    press(100, 65);
    EXPECT_EQ(11, VN_colorSelect);
    press(10, 30);
    EXPECT_EQ(VN_KEYMODE_NIL, VN_supraMode);
    VN_colorSelect = 0;
}

// ---- Frames

TEST_F(Panel, FramesAreFoundAgainWhereTheyAreMarked)
{
    VN_playBoxMode = 1; // the play box of the viewer: nothing is evaluated
    VN_frameStart = 1;
    VN_frameEnd = 100;
    vn_fsliderInitPos();
    // The 100 frames spread over 940 pixels from 140 to 1080, and places beyond the ends give the
    // first or the last frame. Frame 50 is marked at 140 + 465 = 605. Going back gives 1 + 465 *
    // 99 / 940 = 49.97, so the nearest frame must be taken: cutting off would give 49.
    const struct {
        int x, frame;
    } positions[] = {{130, 1}, {140, 1}, {140 + 940 * 49 / 99, 50}, {1080, 100}, {1088, 100}};
    for (const auto &position : positions) {
        play({gl::pointer(position.x, 60), gl::press(gl::LEFTMOUSE), gl::release(gl::LEFTMOUSE)});
        EXPECT_EQ(position.frame, VN_frameCurrent) << position.x;
    }
    // The pointer leaves the timeline upwards while the button is held, and the drag must still
    // follow its x.
    play(
        {gl::pointer(200, 60), gl::press(gl::LEFTMOUSE), gl::pointer(1080, 500), gl::release(gl::LEFTMOUSE)});
    EXPECT_EQ(100, VN_frameCurrent) << "dragged";
    EXPECT_EQ(0, VN_playBackRun);

    // First and last frame coincide here, so the distance between them is 0 and can't be used as a
    // divisor.
    VN_frameEnd = 1; // a scene of one frame
    play({gl::pointer(700, 60), gl::press(gl::LEFTMOUSE), gl::pointer(900, 60), gl::release(gl::LEFTMOUSE)});
    EXPECT_EQ(1, VN_frameCurrent);
    VN_frameEnd = 100;
    VN_playBoxMode = 0;
}

// Also on a fast machine. A press must stop it at once.
TEST_F(Panel, FramesArePlayedInTheirTime)
{
    static int count, pressedAt;
    // Takes the place of showing a frame: it counts the frames and presses the mouse button at the
    // chosen one. A pressedAt of 0 never matches, since the count is raised before it is compared.
    // Both variables are static because the function captures nothing.
    vn_showFrameInstead = [](int) {
        if (++count == pressedAt)
            gl::qenter(gl::LEFTMOUSE, 1);
    };
    VN_playBoxMode = 1;
    VN_setPlaybox(/*current=*/1, 1, 100, /*step=*/1);
    const float rate = std::exchange(VN_frameRate, 30.0f);
    // At 30 frames per second, 100 frames take 3.33 seconds. A step of 2 shows only 50 of them but
    // needs the same time, so each stays twice as long. A press at the tenth frame ends playing
    // after the 9 intervals before it, 0.3 seconds.
    const struct {
        int step, pressedAt, shown;
        double seconds;
    } cases[] = {{1, 0, 100, 100 / 30.0}, {2, 0, 50, 100 / 30.0}, {1, 10, 10, 9 / 30.0}};
    for (const auto &[step, pressAt, shown, seconds] : cases) {
        VN_frameStep = step;
        count = 0;
        pressedAt = pressAt;
        gl::play({gl::polls(1000000), gl::pointer(0, 0)}); // as if a user were there
        const double before = passed;
        VN_playbackRun(VN_PLAY_FORWARD, /*rightButton=*/0, /*middleButton=*/0);
        EXPECT_NEAR(seconds, passed - before, 0.01) << step << ", " << pressAt;
        EXPECT_EQ(shown + 1, count) << "with the one that is shown at the end";
    }
    vn_showFrameInstead = nullptr;
    VN_frameRate = rate;
    VN_setPlaybox(/*current=*/1, 1, 100, /*step=*/1);
    VN_playBoxMode = 0;
}

// ---- Numbers typed into the status area

struct TypedNumbers : Panel {
    void SetUp() override
    {
        Panel::SetUp();
        modulePages(); // with the dialogs
        VN_playBoxMode = 1;
    }
    void TearDown() override
    {
        // Gives the usual range of 1 to 100 back, because the tests change it and later ones start
        // from it.
        VN_setPlaybox(/*current=*/1, 1, 100, /*step=*/1);
        VN_playBoxMode = 0;
        Panel::TearDown();
    }
    // Clicks into the field at this place and types. The text needs its own end: '\r' takes the
    // number and '\033' gives it up, which leaves the old one.
    static void type(int x, int y, const std::string &text, int clicks = 1)
    {
        std::vector<gl::Step> steps = {gl::pointer(x, y)};
        for (; clicks > 0; --clicks)
            steps.insert(steps.end(), {gl::press(gl::LEFTMOUSE), gl::release(gl::LEFTMOUSE)});
        for (const char c : text) // replaces the text there
            steps.push_back(gl::type(c));
        play(steps);
    }
};

TEST_F(TypedNumbers, SetTheRangeOfFrames)
{
    // The fields are told apart by x: 1200 is the first frame, 1262 the last and 1146 the current
    // one. Raising the first frame to 5 takes the current one along from 1, as it would otherwise
    // lie before the range.
    type(1200, 60, "5\r");
    EXPECT_EQ(5, VN_frameStart);
    EXPECT_EQ(5, VN_frameCurrent);
    type(1200, 60, "101\r");
    EXPECT_EQ(5, VN_frameStart) << "no frame would be left";
    type(1262, 60, "40\033");
    EXPECT_EQ(100, VN_frameEnd) << "given up";
    type(1146, 60, "50\r");
    EXPECT_EQ(50, VN_frameCurrent);
    // Changed behind the field's back, so that a bare return shows whether the field starts from
    // the present 60 or from the 50 that was typed last.
    VN_frameCurrent = 60;
    type(1146, 60, "\r");
    EXPECT_EQ(60, VN_frameCurrent) << "the field begins with the present number";
    for (const int x : {1110, 1125, 1146}) {
        VN_frameCurrent = 50;
        type(x, 60, "7\r", 2);
        EXPECT_EQ(7, VN_frameCurrent) << "a double click marks all, too, at " << x;
    }
}

TEST_F(TypedNumbers, GoToAnotherFrameIfTheRangeExcludesTheCurrentOne)
{
    static std::vector<int> shown;
    vn_showFrameInstead = [](int frame) { shown.push_back(frame); };
    // Frame 50 stays inside when the range ends at 60, so nothing is shown anew. An end of 40
    // moves it to 40, which is shown once. A start of 40 then leaves it where it is, and no second
    // entry may appear.
    VN_frameCurrent = 50;
    type(1262, 60, "60\r");
    EXPECT_EQ(shown, std::vector<int>()) << "it is still there";
    type(1262, 60, "40\r");
    type(1200, 60, "40\r");
    EXPECT_EQ(shown, std::vector{40});
    vn_showFrameInstead = nullptr;
}

// The question is about the current frame, which must not change before the answer.
TEST_F(TypedNumbers, WaitUntilAQuestionIsAnswered)
{
    VN_frameCurrent = 5;
    // These steps wait until VN_dialogRequest2 asks for input. The click and the 8 would set the
    // frame if the field reacted while the question is open.
    gl::play({gl::pointer(1146, 60), gl::press(gl::LEFTMOUSE), gl::release(gl::LEFTMOUSE), gl::type('8'),
              gl::type('\r'), gl::type('\r')});
    EXPECT_EQ(0, VN_dialogRequest2("Replace shape #3", "", "", "Replace", "Cancel"));
    EXPECT_EQ(5, VN_frameCurrent);
}

TEST_F(TypedNumbers, OfFramesLeaveTheNextKeysToTheDialogBelow)
{
    // Two frame numbers are entered one after the other beside the open dialog, then 2.5 goes into
    // the dialog. Had the frame field kept the keys, the size would not become 2.5. The return
    // behind it ends the dialog.
    std::vector<gl::Step> steps;
    for (const char frame : {'8', '9'})
        steps.insert(steps.end(), {gl::pointer(1146, 60), gl::press(gl::LEFTMOUSE),
                                   gl::release(gl::LEFTMOUSE), gl::type(frame), gl::type('\r')});
    for (const char c : std::string("2.5\r"))
        steps.push_back(gl::type(c));
    gl::play(steps);
    __VN_Dialog *dialog = VN_dialogOpen(dialogs::cube::DIALOG);
    VN_dialogDraw(dialog);
    while (gl::inputPossible() && VN_dialogGetEvent(dialog) != dialogs::cube::OK) {
    }
    EXPECT_EQ(9, VN_frameCurrent);
    EXPECT_EQ(2.5f, VN_getTexedFloat(dialog, dialogs::cube::SIZE));
    VN_dialogClose(dialog);
    EXPECT_EQ(0, VN_dialogActive);
}

// ---- Play box and mode box

// The frame can be changed beside an open dialog. A number typed there must be taken before, at the frame for which it
// was typed.
TEST_F(TypedNumbers, AreTakenBeforeAPressBesideTheirDialogChangesTheFrame)
{
    // Searches from the right edge of the screen for the part of the play box with the number 1,
    // so the test doesn't depend on its exact place.
    int firstX = 1279; // the place of the first frame's number
    while (VN_playBoxButton(firstX, 60) != 1 && firstX > 0)
        --firstX;
    const struct {
        const char *pressed;
        int x, y;
        std::string typed; // into that field
    } cases[] = {
        {"time line", 600, 60, ""}, {"frame box", 1146, 60, "8\r"}, {"first frame", firstX, 60, "5\r"}};
    for (const auto &given : cases) {
        SCOPED_TRACE(given.pressed);
        VN_setPlaybox(/*current=*/1, 1, 100, /*step=*/1);
        std::vector<gl::Step> steps;
        for (const char c : std::string("2*3"))
            steps.push_back(gl::type(c));
        steps.insert(steps.end(),
                     {gl::pointer(given.x, given.y), gl::press(gl::LEFTMOUSE), gl::release(gl::LEFTMOUSE)});
        for (const char c : given.typed)
            steps.push_back(gl::type(c));
        gl::play(steps);
        __VN_Dialog *dialog = VN_dialogOpen(dialogs::cube::DIALOG);
        VN_dialogDraw(dialog);
        // Frame 0 is outside the range, so it shows that the dialog never reported the number.
        // Each report overwrites the value, hence a report after the frame has changed would fail
        // as well.
        int takenAt = 0;
        while (gl::inputPossible())
            if (vn_dialogGetItem(dialog) == dialogs::cube::SIZE)
                takenAt = VN_frameCurrent;
        EXPECT_EQ(1, takenAt);
        EXPECT_NE(1, VN_frameCurrent);
        // The product was typed before the press and must be complete: 2 * 3 gives 6.
        EXPECT_EQ(6, VN_getTexedFloat(dialog, dialogs::cube::SIZE));
        VN_dialogClose(dialog);
    }
}

// There the timeline is covered by the dialog.
TEST_F(TypedNumbers, AreNotChangedByAPressOnADialogOverTheTimeline)
{
    gl::play({gl::pointer(620, 60), gl::press(gl::LEFTMOUSE), gl::release(gl::LEFTMOUSE)});
    __VN_Dialog *below = VN_dialogOpen(dialogs::play_control::DIALOG);
    // Puts the lower left corner of the dialog at (600, 30), so the press at (620, 60) falls on it
    // and not on the timeline behind. The same distance is taken back at the end, because the
    // dialog is used again by other tests.
    const int dx = 600 - below->x1, dy = 30 - below->y1;
    vn_dialogMoveBy(below, dx, dy);
    VN_dialogDraw(below);
    VN_setPlaybox(/*current=*/1, 1, 100, /*step=*/1);
    __VN_Dialog *dialog = VN_dialogOpen(dialogs::cube::DIALOG);
    VN_dialogDraw(dialog);
    while (gl::inputPossible())
        VN_dialogGetEvent(dialog);
    EXPECT_EQ(1, VN_frameCurrent);
    VN_dialogClose(dialog);
    VN_dialogClose(below);
    vn_dialogMoveBy(below, -dx, -dy);
}

// When the program starts, it takes the frames from the dialog with the play settings, as far as they are valid.
TEST_F(TypedNumbers, OfThePlaySettingsAreTheFramesAtTheStart)
{
    using enum dialogs::play_control::Item;
    __VN_Dialog *dialog = VN_dialogGet(DIALOG);
    ASSERT_TRUE(dialog);
    // In the second row the end lies before the start, so both are replaced by 1 and 100. The
    // current frame 150 is then brought down to 100, and the negative rate becomes 30. The last
    // row restores the usual values for the tests that follow.
    const struct {
        const char *start, *end, *current, *rate, *frames;
    } cases[] = {{"5", "20", "8", "25", "5 20 8 25"},
                 {"20", "10", "150", "-1", "1 100 100 30"},
                 {"1", "100", "1", "30", "1 100 1 30"}};
    for (const auto &each : cases) {
        VN_setTexed(dialog, START, each.start);
        VN_setTexed(dialog, END, each.end);
        VN_setTexed(dialog, CURRENT, each.current);
        VN_setTexed(dialog, RATE, each.rate);
        VN_initDefault();
        EXPECT_EQ(each.frames, std::to_string(VN_frameStart) + " " + std::to_string(VN_frameEnd) + " " +
                                   std::to_string(VN_frameCurrent) + " " + std::to_string(int(VN_frameRate)));
        EXPECT_EQ(VN_frameEnd,
                  VN_getTexedLong(VN_dialogGet(dialogs::last_frame::DIALOG), dialogs::transform_value::TEXT));
    }
}

TEST_F(TypedNumbers, ArePlayedAsTheTogglesSay)
{
    const auto click = [](int x, int y) {
        play({gl::pointer(x, y), gl::press(gl::LEFTMOUSE), gl::release(gl::LEFTMOUSE)});
    };
    constexpr int LOOP_X = 1175, LOOP_Y = 40, FRAME_X = 1165, FRAME_Y = 10, FORWARD_X = 1260, BACK_X = 1215,
                  RUN_Y = 30;
    VN_setPlaybox(3, 1, 10, /*step=*/1);
    click(FORWARD_X, RUN_Y);
    EXPECT_EQ(10, VN_frameCurrent);
    click(BACK_X, RUN_Y);
    EXPECT_EQ(1, VN_frameCurrent);

    // The first click turns looping on, and the second one, which chooses single steps, must turn
    // it off again. A step back from frame 1 then wraps round to 10, even without looping.
    click(LOOP_X, LOOP_Y);
    click(FRAME_X, FRAME_Y);
    EXPECT_FALSE(VN_actLoop);
    click(BACK_X, RUN_Y);
    EXPECT_EQ(10, VN_frameCurrent) << "a step before the first frame";

    // It plays until the next click.
    click(LOOP_X, LOOP_Y);
    // The polls give it time to run before the second press, which must stop it. Looping itself
    // stays on meanwhile, so one more click on its toggle is needed to switch it off.
    play({gl::pointer(FORWARD_X, RUN_Y), gl::press(gl::LEFTMOUSE), gl::release(gl::LEFTMOUSE), gl::polls(300),
          gl::press(gl::LEFTMOUSE), gl::release(gl::LEFTMOUSE)});
    click(LOOP_X, LOOP_Y);
    EXPECT_FALSE(VN_actLoop);
}

TEST_F(Panel, HasAModeForEachTransformation)
{
    const VN_Manipulation before = VN_glbManip;
    const auto click = [](int column, bool upper) {
        // The columns are 43 pixels wide and begin at 931, and 23 leads into the column: column 3
        // is pressed at 1083. The heights 35 and 10 lie in the upper and the lower row.
        VN_modeBoxHandle(931 + 23 + column * 43, upper ? 35 : 10);
    };
    click(3, true); // nothing is on
    // Tags are shown while they are the target, or if the user wants them.
    for (const bool isChosen : {false, true}) {
        click(1, false);
        EXPECT_EQ(VN_MANIP_TAG, VN_glbManip.target);
        EXPECT_TRUE(VN_shwTag);
        if (isChosen)
            vn_setPartShown(VN_SHOWN_TAGS, /*on=*/1);
        click(0, false);
        EXPECT_EQ(isChosen, VN_shwTag);
    }

    // The qualified name is needed because the local click for the mode box hides the one for the
    // panel.
    Panel::click("t1");
    click(3, true); // has no meaning for scaling
    click(2, true);
    EXPECT_EQ(VN_MANIP_VOL, VN_glbManip.scaleMode);
    Panel::click("t3");
    click(4, true);
    EXPECT_EQ(VN_MANIP_DRG, VN_glbManip.translateMode);
    EXPECT_EQ(VN_INPUT_DRAG, VN_glbManip.inputKind);
    click(3, true); // a reference that isn't picked
    EXPECT_EQ(VN_MANIP_DRG, VN_glbManip.translateMode);
    VN_glbManip = before;
}

// A sum that begins with the displayed number is computed for each object separately.
TEST_F(PanelOfSelection, TakesNumbersAndSums)
{
    modulePages();
    VN_Camera camera = {};
    camera.viewType = VN_VIEW_FRONT;
    __VN_Grafport view = {};
    VN_mdlPers = &view;
    view.camera = &camera;
    // The view has to use the list that select() fills, so that both refer to the same selection.
    view.grafList = VN_procData->grafIndex;
    select(a);
    const VN_Control &field = vn_groupFind(3)->controls[1];

    // The position starts at 2 each time. "+5" adds to it and gives 7, but "-7" is a plain number
    // and not 2 - 7. "2+5" begins with the displayed number and so counts as a change, while "3+5"
    // doesn't and simply sets 8.
    const struct {
        const char *typed;
        float position;
    } cases[] = {
        {"7\r", 7},      {"-7\r", -7}, {"+5\r", 7},  {"+=5\r", 7},    {"2+5\r", 7},  {"2*3\r", 6},
        {"2/4\r", 0.5f}, {"3+5\r", 8}, {"9\033", 2}, {"0.1.20\r", 2}, {"2+3+4\r", 2}}; // the last two aren't numbers
    for (const auto &each : cases) {
        a->trans = {1, 2, 3};
        VN_refreshAllControls();
        // The click near the right end puts the cursor behind the text, and the seven backspaces
        // are enough to remove "2.0000" before typing.
        TypedNumbers::type(field.x1 + vn_right_box - 2, field.y1 + 10, std::string(7, '\b') + each.typed);
        EXPECT_EQ(each.position, a->trans.y) << each.typed;
        EXPECT_EQ(1, a->trans.x);
    }
    // The view is a local variable, so the global pointer must not outlive it.
    VN_mdlPers = nullptr;
}

} // namespace
