/*
 * Checks the title bar of views: that gadgets are hit where they are drawn, that those without
 * room are left out, and what presses on them do. The fixture takes the places of texts from
 * recorded GL calls and asks the hit test about the same places, so both computations meet in one
 * map. Other tests send presses through VN_viewSelect, which writes its answer into the event that
 * it gets, or call the functions for remembered cameras directly. Tests that change a frame set it
 * back at their end.
 */
#include "tests/editor/view/screen_layout.h"

#include <map>

#include "core/dialog/menu.h"
#include "core/system/status.h"
#include "core/system/status_log.h"
#include "editor/schematic.h"
#include "editor/ui/status.h"
#include "editor/view/gadgets.h"
#include "editor/view/memo_cameras.h"
#include "editor/view/view.h"
#include "platform/irix/clock.h"

struct Gadgets : ScreenLayout {
    // Returns every text of the title bar, with the part that a click on its second letter hits.
    static std::map<std::string, int> textsOf(__VN_Grafport &view)
    {
        std::map<std::string, int> hits;
        int x = 0;
        for (const std::string &call :
             gl::record([&] { VN_windowGadjet(&view, VN_PART_NONE, /*frontBuffer=*/0); })) {
            // A text starts at the position set last, so x is kept until the next charstr.
            // "cmov2i(" has 7 characters, and stoi stops at the comma after x. From
            // charstr("NAME") the 9 characters before the name and the 2 after it are cut off.
            if (call.starts_with("cmov2i("))
                x = std::stoi(call.substr(7));
            else if (call.starts_with("charstr(\""))
                hits[call.substr(9, call.size() - 11)] = vn_viewPartAt(&view, x + 4, view.frame.ymax - 8);
        }
        return hits;
    }
    static void show(int i, int slot)
    {
        VN_setCurrentCam(&view(i), slot);
        VN_getWindowViewport(&view(i));
    }
};

// Drawing and hit testing compute the places of the gadgets separately.
TEST_F(Gadgets, AreHitWhereTheyAreDrawn)
{
    __VN_Grafport &wide = view(1);
    // Wide enough that no gadget is left out for lack of room, as every one in the list must be
    // found below.
    wide.frame.xmax = 1279;
    for (int slot = 0; slot < NB_VIEW_KINDS; ++slot) {
        show(1, slot);
        SCOPED_TRACE(wide.name);
        int count = 0;
        const std::map<std::string, int> texts = textsOf(wide);
        vn_eachGadget(wide.camera->viewType, [&](const VN_Gadget &gadget, VN_GadgetExtent) {
            // This gadget shows the current mode instead of its label, so it has to be looked up
            // by that text.
            const bool isModes = gadget.part == VN_PART_SCHEM_MODES;
            const auto text = texts.find(isModes ? vn_windowModeText(wide.camera) : gadget.label);
            // In a lambda, ASSERT_NE only leaves the lambda: a missing gadget isn't dereferenced
            // in the next line, and the remaining ones are still checked.
            ASSERT_NE(texts.end(), text) << gadget.label;
            EXPECT_EQ(gadget.part, text->second) << gadget.label;
            ++count;
        });
        EXPECT_EQ(VN_PART_TITLE, texts.at(wide.name));
        // Views of the scene have no such gadgets, except the orthographic one. All other kinds
        // need at least one, so an empty list can't pass unnoticed.
        EXPECT_EQ(vn_showsScene(&wide) && wide.camera->viewType != VN_VIEW_ORTHOGRAPHIC ? 0 : 1, count > 0);
    }
    wide.frame.xmax = 399;
}

TEST_F(Gadgets, AreLeftOutWhereTheyHaveNoRoom)
{
    show(0, VN_SLOT_FCURVES);
    view(0).frame.xmax = view(0).frame.xmin + 320;
    const std::map<std::string, int> texts = textsOf(view(0));
    EXPECT_EQ(1u, texts.count("CPTAG"));
    EXPECT_EQ(0u, texts.count("SLOPE"));
    view(0).frame.xmax = 399;
}

TEST_F(Gadgets, DoWhatTheySayWhenTheyAreClicked)
{
    // Each click starts from what the one before it left, so the rows can't be reordered. The
    // digits are the numbers of the views that are visible afterwards.
    const struct {
        const char *what;
        int x, button;
        VN_EventType answer;
        const char *visible;
        int viewType;
    } clicks[] = {
        {"zoom box, left: the whole area", 590, gl::LEFTMOUSE, VN_EVENT_REFRESH_VIEW_ON, "2", VN_VIEW_RIGHT},
        {"and back", -1, gl::LEFTMOUSE, VN_EVENT_REDRAW_LAYOUT, "0123", VN_VIEW_RIGHT},
        {"middle: tall", 690, gl::MIDDLEMOUSE, VN_EVENT_REDRAW_LAYOUT, "012", VN_VIEW_RIGHT},
        {"and back", 690, gl::MIDDLEMOUSE, VN_EVENT_REDRAW_LAYOUT, "0123", VN_VIEW_RIGHT},
        {"title, middle: the kind before", 440, gl::MIDDLEMOUSE, VN_EVENT_REDRAW_WINDOW, "0123",
         VN_VIEW_SCHEMATIC},
        {"and back", 440, gl::MIDDLEMOUSE, VN_EVENT_REDRAW_WINDOW, "0123", VN_VIEW_RIGHT}};
    gl::qdevice(gl::LEFTMOUSE);
    gl::qdevice(gl::MIDDLEMOUSE);
    for (const auto &click : clicks) {
        SCOPED_TRACE(click.what);
        const VN_Irect &frame = view(2).frame;
        // 590 and -1 both stand for the box at the right end. Its place is taken from the frame,
        // which has another size after a zoom.
        const int x = click.x == 590 || click.x < 0 ? frame.xmax - 8 : click.x, y = frame.ymax - 8;
        VN_Event event = {};
        event.code = click.button;
        VN_viewSelect(nullptr, &event, x, y);
        EXPECT_EQ(click.answer, event.type);
        EXPECT_EQ(click.visible, visible());
        EXPECT_EQ(click.viewType, view(2).camera->viewType);
    }
}

// In this mode, clicks in the schematic do something else than in other views.
TEST_F(Gadgets, TellHowClicksOpenAndCloseNodes)
{
    VN_statusInitPath();
    VN_statusOpenFile();
    show(1, VN_SLOT_SCHEMATIC);
    view(1).frame.xmax = 1279;
    const int x = view(1).frame.xmin + vn_gadgetExtent(VN_PART_OPEN_CLOSE).x + 4;
    for (const bool isOn : {true, false}) {
        // The search below starts here, so that the second round doesn't find the message of the
        // first one.
        const size_t logged = vn_messagesOfRun().size();
        VN_Event event = {};
        event.code = gl::LEFTMOUSE;
        VN_viewSelect(nullptr, &event, x, view(1).frame.ymax - 8);
        EXPECT_EQ(isOn, VN_schematicMode != 0);
        EXPECT_EQ(isOn, vn_messagesOfRun().find("The middle button closes", logged) != std::string::npos);
        EXPECT_STREQ(isOn ? "Close" : "", VN_currentMiddlemouse);
    }
    view(1).frame.xmax = 399;
    vn_statusCloseFile();
    VN_statusDeleteFile();
}

TEST_F(Gadgets, OfAnInactiveViewWakeItUp)
{
    // The right button on the title toggles whether the view is active. In between, neither a
    // gadget nor the scene of the view answers.
    VN_Event event = {};
    event.code = gl::RIGHTMOUSE;
    const int titleX = view(2).frame.xmin + 40, titleY = view(2).frame.ymax - 8;
    VN_viewSelect(nullptr, &event, titleX, titleY);
    EXPECT_EQ(0, view(2).active);
    EXPECT_EQ(1, view(2).cameraMenu->entries[VN_ENTRY_INACTIVE].check);

    event.code = gl::LEFTMOUSE;
    VN_viewSelect(nullptr, &event, view(2).frame.xmin + 8, titleY);
    EXPECT_EQ(0, view(2).hilite) << "its other gadgets sleep";
    VN_viewSelect(nullptr, &event, view(2).frame.xmin + 50, view(2).frame.ymin + 50);
    EXPECT_EQ(VN_EVENT_NONE, event.type);

    event.code = gl::RIGHTMOUSE;
    VN_viewSelect(nullptr, &event, titleX, titleY);
    EXPECT_EQ(1, view(2).active);
}

TEST_F(Gadgets, PassAPressInTheSceneOn)
{
    VN_Event event = {};
    event.code = gl::MIDDLEMOUSE;
    // The answer replaces the type of the event, but keeps the button, and adds the place and the
    // view that was hit.
    VN_viewSelect(nullptr, &event, 150, 160);
    EXPECT_EQ(VN_EVENT_VIEW, event.type);
    EXPECT_EQ(1000, event.value);
    EXPECT_EQ(gl::MIDDLEMOUSE, event.code);
    EXPECT_EQ(150, event.x);
    EXPECT_EQ(&view(0), event.data);
}

TEST_F(Gadgets, RememberCameras)
{
    VN_Camera &camera = *view(3).camera;
    VN_Memocam &memo = view(3).memoCams[1];
    const float before = camera.position.x;
    // The left button brings a remembered camera back, the middle one stores the current camera if
    // the box is free, and the right one empties the box.
    vn_memoCamSet(&memo, &view(3), gl::LEFTMOUSE);
    EXPECT_EQ(before, camera.position.x) << "an empty one does nothing";
    const auto look = [&](float from) { // each value is another one
        for (float *value : {&camera.position.x, &camera.position.y, &camera.position.z, &camera.interest.x,
                             &camera.interest.y, &camera.interest.z, &camera.rotation.z, &camera.fov,
                             &camera.nearPlane, &camera.farPlane})
            *value = ++from;
    };
    // Gives the ten values 8 to 17, and look(30) gives them 31 to 40. As no two are equal, values
    // that are mixed up or left out show in the comparison.
    look(7);
    const VN_Camera remembered = camera;
    VN_windowGadjet(&view(3), VN_PART_NONE, /*frontBuffer=*/0); // its boxes get their places
    // Time stands still at 0 and the second function returns at once, so the test doesn't wait.
    // The former clock is put back below.
    const irix::Clock clock =
        irix::setClock({[] { return 0.0; }, [](double) {}}); // the box is lit for a while
    EXPECT_EQ(1, VN_memoCamHandle(&view(3), gl::MIDDLEMOUSE, (memo.left + memo.right) / 2));
    EXPECT_EQ(0, VN_memoCamHandle(&view(3), gl::MIDDLEMOUSE, view(3).memoCams[3].right + 50));
    irix::setClock(clock);
    look(30);
    vn_memoCamSet(&memo, &view(3), gl::MIDDLEMOUSE); // already in use, so not overwritten
    vn_memoCamSet(&memo, &view(3), gl::LEFTMOUSE);
    // If the middle button had overwritten the box, the left one would have brought back 31 to 40.
    EXPECT_EQ(0, memcmp(&remembered, &camera, sizeof camera));
    vn_memoCamSet(&memo, &view(3), gl::RIGHTMOUSE);
    EXPECT_EQ(0, memo.used);
}
