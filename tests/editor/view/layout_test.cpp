/*
 * Checks how the four views share their area: reading a layout, making views wide, tall or zoomed,
 * dragging the common corner, and keeping the scale of cameras meanwhile. Views 0 and 2 form the
 * lower row, 1 and 3 the upper one, so a wide view covers its neighbour in the row and a tall one
 * its neighbour in the column. Tests change sizes through the fixture's helpers and compare
 * frames, the digits of the visible views, or the camera's fov, which has to follow the height of
 * a view. VN_windowResetAll brings back the normal layout between cases.
 */
#include "tests/editor/view/screen_layout.h"

#include <random>

#include "core/anim/dopesheet.h"
#include "core/dialog/menu.h"
#include "core/model/graflist.h"
#include "draw/interface_colours.h"
#include "editor/view/gadgets.h"

struct Layout : ScreenLayout {
    static void size(int i, VN_Grafsize size) { VN_windowSizeSet(&view(i), size); }
    // Toggles the zoom. A covered view is left alone, since a user couldn't click on it either.
    static void zoom(int i)
    {
        if (view(i).zoomed)
            VN_unZoomWindow(&view(i));
        else if (view(i).visible)
            vn_windowZoomToggle(&view(i));
    }

    // Returns how many visible views cover a point of the area.
    static int viewsAt(int x, int y)
    {
        int count = 0;
        for (int i = 0; i < 4; ++i) {
            // Frames include their last pixel: one ends at 399 and the next starts at 400, so no
            // point counts twice at a border.
            const VN_Irect &frame = view(i).frame;
            count +=
                view(i).visible && x >= frame.xmin && x <= frame.xmax && y >= frame.ymin && y <= frame.ymax;
        }
        return count;
    }
};

TEST_F(Layout, IsReadWithItsCamerasInAnyOrder)
{
    for (int i = 0; i < 4; ++i) {
        SCOPED_TRACE(i);
        const int types[] = {VN_VIEW_FRONT, VN_VIEW_TOP, VN_VIEW_RIGHT, VN_VIEW_PERSPECTIVE};
        EXPECT_EQ(types[i], view(i).camera->viewType);
        // The depth of each camera equals the number of its kind, which shows whether a camera got
        // into the wrong view.
        EXPECT_EQ(float(types[i]), view(i).camera->position.z);
        EXPECT_EQ(3, view(i).grid->spacing[2]);
        EXPECT_EQ(2, view(i).vertRuler->type);
        EXPECT_EQ(&view(i), view(i).slots[VN_SLOT_SPREADSHEET].horizRuler->view);
        EXPECT_EQ(1, view(i).cameraMenu->entries[i].check);
    }
    EXPECT_STREQ("TOP", view(1).name);
    EXPECT_EQ(&view(3), VN_mdlPers);
    EXPECT_EQ(VN_SIZE_WIDE, view(0).slots[VN_SLOT_FCURVES].sizeMode);
}

TEST_F(Layout, IsRefusedWhenItIsDamaged)
{
    // A layout that is refused must leave the current views in place, so the pointer has to stay
    // the same after each attempt.
    const __VN_Grafport *views = VN_template.views;
    LayoutText three, eight, moved, twice, unknown;
    three.nbViews = 3;
    eight.nbKinds = 8;
    moved.firstPosition = 1001;
    twice.kinds.replace(0, 4, "2000");
    unknown.kinds.replace(0, 4, "2005");
    const std::string content = LayoutText().write();
    // The last two are a file that ends after a third and an empty one. Damaged content gives -1,
    // whereas a file that can't be opened gives the error number of the system.
    for (const std::string &text : {three.write(), eight.write(), moved.write(), twice.write(),
                                    unknown.write(), content.substr(0, content.size() / 3), std::string()}) {
        SCOPED_TRACE(text.substr(0, 40));
        EXPECT_EQ(-1, read(text));
        EXPECT_EQ(views, VN_template.views);
    }
    EXPECT_EQ(ENOENT, VN_windowReadInit("/no/such/layout"));
}

TEST_F(Layout, GivesOneViewTheRoomOfOthers)
{
    // The steps build on each other. View 0 covers 2 when it is wide, then 3 covers 1. When 0
    // becomes tall, it needs the place of 1 in the upper row, so 3 shrinks and 2 reappears.
    const struct {
        const char *what;
        void (*change)();
        const char *visible;
    } steps[] = {{"wide", [] { size(0, VN_SIZE_WIDE); }, "013"},
                 {"both rows wide", [] { size(3, VN_SIZE_WIDE); }, "03"},
                 {"one of them fills all", [] { zoom(3); }, "3"},
                 {"and gives it back", [] { zoom(3); }, "03"},
                 {"tall: no row can be wide then", [] { size(0, VN_SIZE_TALL); }, "023"},
                 {"normal again", [] { size(0, VN_SIZE_NORMAL); }, "0123"}};
    for (const auto &step : steps) {
        SCOPED_TRACE(step.what);
        step.change();
        EXPECT_EQ(step.visible, visible());
    }
    size(0, VN_SIZE_TALL);
    VN_windowResetAll();
    EXPECT_EQ(299, view(0).frame.ymax);
}

TEST_F(Layout, ADopeSheetNotesTheSelectionWhileItIsCovered)
{
    VN_setCurrentCam(&view(2), VN_SLOT_DOPESHEET);
    zoom(0);
    // Cleared only after the sheet is covered, so that requests from showing and covering it don't
    // count.
    VN_dopeSh.requests = 0;
    VN_GrafList scene = {};
    VN_graflistUnselectAll(&scene);
    zoom(0);
    EXPECT_NE(0, VN_dopeSh.requests);
}

// After any sequence of the user's actions, the views must cover their area exactly once, and a reset must restore
// their frames.
TEST_F(Layout, NeverOverlapsNorLeavesGaps)
{
    VN_Irect frames[4];
    float heights[4];
    for (int i = 0; i < 4; ++i) {
        frames[i] = view(i).frame;
        heights[i] = view(i).camera->fov;
    }
    // A fixed seed gives the same sequence in each run, so a reported step can be repeated.
    std::mt19937 random(1);
    for (int step = 0; step < 500; ++step) {
        // 0 to 2 choose a size, 3 toggles the zoom.
        const int i = int(random() % 4), what = int(random() % 4);
        if (what == 3)
            zoom(i);
        else if (view(i).visible)
            size(i, VN_Grafsize(what));
        // The points lie 10 pixels from the inner borders at 400 and 300, four in each quarter. An
        // overlap would give 2, a gap 0.
        for (const int x : {110, 390, 410, 690})
            for (const int y : {110, 290, 310, 490})
                ASSERT_EQ(1, viewsAt(x, y)) << "step " << step << " at " << x << ", " << y;
    }

    VN_windowResetAll();
    EXPECT_EQ("0123", visible());
    for (int i = 0; i < 4; ++i) {
        EXPECT_EQ(frames[i].xmin, view(i).frame.xmin) << i;
        EXPECT_EQ(frames[i].ymax, view(i).frame.ymax) << i;
        // Each change of size rescales the fov, so errors could add up over 500 steps.
        EXPECT_NEAR(heights[i], view(i).camera->fov, 0.01f) << i;
    }
}

TEST_F(Layout, KeepsTheScaleOfAViewThatGrows)
{
    // Units of the scene per pixel, without the title bar. A view with twice the pixels must get
    // twice the fov.
    const float before =
        view(0).camera->fov / float(view(0).frame.ymax - view(0).frame.ymin - VN_titleHeight);
    size(0, VN_SIZE_TALL);
    const float after = view(0).camera->fov / float(view(0).frame.ymax - view(0).frame.ymin - VN_titleHeight);
    EXPECT_NEAR(before, after, 1e-5f);
}

// Scenes and setups store what a view showed, and the size of the view. Loading them repeatedly must not change the
// scale.
TEST_F(Layout, ShowsTheSameAfterEachLoad)
{
    for (const int slot : {0, int(VN_SLOT_FCURVES), int(VN_SLOT_PERSPECTIVE)})
        for (const VN_Grafsize wanted : {VN_SIZE_NORMAL, VN_SIZE_WIDE, VN_SIZE_TALL})
            for (const int filling : {0, 1}) {
                vn_windowCameraMenuSet(&view(0), slot);
                size(0, wanted);
                if (filling)
                    zoom(0);
                const float shown = view(0).camera->fov;
                for (int load = 0; load < 3; ++load) {
                    // Imitates loading. The reset comes first because it rescales the fov. The
                    // stored one belongs to the stored size, so it is written afterwards together
                    // with that size, and then the size is applied.
                    VN_windowResetAll();
                    view(0).camera->fov = shown;
                    view(0).sizeMode = wanted;
                    view(0).zoomed = filling;
                    VN_windowRestoreAll();
                    EXPECT_NEAR(shown, view(0).camera->fov, 1e-4f) << slot << wanted << filling;
                }
                VN_windowResetAll();
            }
}

// Each kind of view keeps its own scale, even if the previous kind was shown in another size.
TEST_F(Layout, KeepsTheScaleOfEachKind)
{
    const float front = view(0).camera->fov, top = view(0).slots[1].camera->fov;
    size(0, VN_SIZE_TALL);
    zoom(0);
    // The kind changes while view 0 is tall and zoomed. The new kind must start with its own
    // normal size and scale, and the first kind must be tall again when it returns.
    vn_windowPrepareKind(&view(0), /*slot=*/1);
    vn_windowCameraMenuSet(&view(0), /*entry=*/1);
    zoom(0);
    EXPECT_EQ(VN_SIZE_NORMAL, view(0).sizeMode);
    EXPECT_NEAR(top, view(0).camera->fov, 1e-4f);

    vn_windowPrepareKind(&view(0), /*slot=*/0);
    vn_windowCameraMenuSet(&view(0), /*entry=*/0);
    EXPECT_EQ(VN_SIZE_TALL, view(0).sizeMode);
    size(0, VN_SIZE_NORMAL);
    EXPECT_NEAR(front, view(0).camera->fov, 1e-4f);
}

TEST_F(Layout, FollowsTheCornerThatIsDragged)
{
    VN_dispModeToggle(&view(2), VN_DISPLAY_SHADE);
    VN_Event event = {};
    event.code = gl::LEFTMOUSE;
    gl::qdevice(gl::LEFTMOUSE);
    // The pointer ends left of and above the area, so the corner must stop at both limits.
    gl::play({gl::pointer(402, 302), gl::press(gl::LEFTMOUSE), gl::pointer(452, 262), gl::pointer(2, 1000),
              gl::release(gl::LEFTMOUSE)});
    short value;
    // Takes the press out of the queue, so that the drag finds only what follows it.
    gl::qread(&value);
    vn_windowCustomLayout(&event, 402, 302);
    EXPECT_EQ(VN_EVENT_REDRAW_LAYOUT, event.type);
    EXPECT_EQ(VN_template.viewArea.xmin + 13, view(0).frame.xmax) << "stops inside the area";
    EXPECT_EQ(VN_template.viewArea.ymax - VN_titleHeight, view(0).frame.ymax);
    EXPECT_EQ(view(0).frame.xmax + 1, view(2).frame.xmin);
    EXPECT_EQ(view(2).frame.ymax + 1, view(3).frame.ymin);
    int x, y;
    // A shaded view has a GL window of its own, which must move along with the viewport.
    gl::winset(view(2).glWindow);
    gl::getorigin(&x, &y);
    EXPECT_EQ(std::pair(view(2).viewport.xmin, view(2).viewport.ymin), std::pair(x, y))
        << "the shaded one, too";
    gl::winset(VN_sysid);

    // The right button puts the corner back into the middle, wherever the pointer is.
    event.code = gl::RIGHTMOUSE;
    vn_windowCustomLayout(&event, 0, 0);
    EXPECT_EQ(399, view(1).frame.xmax);
    EXPECT_EQ(300, view(1).frame.ymin);

    event.code = gl::LEFTMOUSE;
    vn_windowCustomLayout(&event, 500, 300);
    EXPECT_EQ(VN_EVENT_NONE, event.type) << "beside the handle";
}
