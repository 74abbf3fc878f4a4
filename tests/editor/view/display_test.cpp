/*
 * Checks how views show their contents: as lines in the main window, or shaded, with depth cues or
 * over a picture in a graphics window of their own. Switching the display opens and closes these
 * windows, and zooming, resizing and loading a setup must keep them in step with the views'
 * records. The picture tests write a short numbered sequence to disk, put it behind a view and
 * read pixels back to see which picture is shown. Views and the current frame are global, so the
 * fixtures undo their settings before the base is torn down.
 */
#include "tests/editor/view/screen_layout.h"

#include <functional>
#include <set>

#include "core/database/playctrl.h"
#include "core/model/current_scene.h"
#include "core/model/view/draw_over.h"
#include "core/picture/picture.h"
#include "core/system/temporary_value.h"
#include "draw/interface_colours.h"
#include "draw/planes.h"
#include "editor/ui/message_field.h"
#include "editor/view/depth_cue.h"
#include "editor/view/draw_over.h"
#include "editor/view/fastplay.h"
#include "editor/view/gadgets.h"
#include "editor/view/refresh.h"
#include "editor/view/view.h"
#include "platform/gl/extent.h"

struct Display : ScreenLayout {
    static int toggle(int i, VN_DisplayType display) { return VN_dispModeToggle(&view(i), display); }
};

TEST_F(Display, HasAWindowAsLongAsItNeedsOne)
{
    EXPECT_EQ(1, toggle(3, VN_DISPLAY_SHADE));
    EXPECT_EQ(1, toggle(2, VN_DISPLAY_DEPTH));
    EXPECT_EQ(2, VN_getNbWindows());
    EXPECT_EQ(VN_DISPLAY_WIRE, view(3).altDisplayType) << "what the middle button goes back to";
    int x, y, width, height;
    // The window has to lie exactly on the drawing area of the view. The bounds of the area are
    // inclusive, hence the + 1 for the height.
    gl::winset(view(3).glWindow);
    gl::getorigin(&x, &y);
    gl::getsize(&width, &height);
    EXPECT_EQ(view(3).viewport.xmin, x);
    EXPECT_EQ(view(3).viewport.ymax - view(3).viewport.ymin + 1, height);

    // RGB drawing is shared by the windows and ends with the last of them, not with the first that
    // closes.
    EXPECT_EQ(1, toggle(3, VN_DISPLAY_WIRE));
    EXPECT_EQ(1, VN_rgbActive) << "one is left";
    EXPECT_EQ(1, toggle(2, VN_DISPLAY_WIRE));
    EXPECT_EQ(0, VN_rgbActive);
    EXPECT_EQ(0, VN_getNbWindows());
}

TEST_F(Display, MakesWayForAViewThatFillsTheScreen)
{
    toggle(2, VN_DISPLAY_SHADE);
    toggle(3, VN_DISPLAY_SHADE);
    vn_windowZoomToggle(&view(3));
    // View 2 is covered and has given up its window, but its display types must survive until it
    // is seen again.
    EXPECT_EQ(1, VN_getNbWindows());
    int width, height;
    gl::winset(view(3).glWindow);
    gl::getsize(&width, &height);
    EXPECT_EQ(view(3).viewport.xmax - view(3).viewport.xmin + 1, width) << "as large as the view";

    VN_unZoomWindow(&view(3));
    EXPECT_EQ(2, VN_getNbWindows());
    EXPECT_EQ(VN_DISPLAY_SHADE, view(2).displayType);
    EXPECT_EQ(VN_DISPLAY_WIRE, view(2).altDisplayType);
}

// The margin around a maximised view must not show remains of the other views' frames.
TEST_F(Display, OfOneViewLeavesNothingOfTheOthers)
{
    // Collects the colours in the lowest and the highest row of the area. In the normal layout
    // these rows cross the frames of the views; around a maximised view they should be plain.
    const auto margin = [] {
        gl::winset(VN_sysid);
        const gl::Image seen = gl::image(VN_sysid);
        const VN_Irect &area = VN_template.viewArea;
        std::set<uint32_t> colours;
        for (int x = area.xmin; x <= area.xmax; ++x)
            colours.insert({seen.at(x, area.ymin), seen.at(x, area.ymax)});
        return colours;
    };
    // With outline and background in clearly different colours, remains of a frame can't be
    // mistaken for the ground.
    gl::mapcolor(VN_windowText, 255, 255, 255);
    gl::mapcolor(VN_viewBack, 0, 0, 255);
    // Both buffers get the frames, so old ones could show through whichever buffer is seen later.
    for (int buffer = 0; buffer < 2; ++buffer) {
        VN_windowDrawAll();
        gl::winset(VN_sysid);
        gl::swapbuffers();
    }
    const std::set<uint32_t> outlines = margin();
    vn_windowZoomToggle(&view(3));
    const std::set<uint32_t> ground = margin();
    EXPECT_EQ(1u, ground.size());
    EXPECT_NE(outlines, ground);
    VN_unZoomWindow(&view(3));
}

// Loading a setup changes only the records of the views. The screen must be updated from them.
TEST_F(Display, BecomesWhatASetupSays)
{
    // At this width view 0 takes the place of view 2, which is therefore missing from the visible
    // ones below.
    view(0).sizeMode = VN_SIZE_WIDE;
    view(2).displayType = view(3).displayType = VN_DISPLAY_SHADE;
    VN_windowRestoreAll();
    EXPECT_EQ("013", visible());
    EXPECT_EQ(699, view(0).frame.xmax);
    EXPECT_EQ(VN_DISPLAY_SHADE, view(3).displayType);
    EXPECT_NE(-1, view(3).glWindow);
    EXPECT_EQ(VN_DISPLAY_WIRE, view(2).displayType) << "nobody sees it";
    // Shading moves to the alternative type instead of being lost, because a hidden view gets no
    // window.
    EXPECT_EQ(VN_DISPLAY_SHADE, view(2).altDisplayType);
    EXPECT_EQ(-1, view(2).glWindow);

    VN_windowResetAll();
    EXPECT_EQ("0123", visible());
    EXPECT_EQ(0, VN_getNbWindows());
}

TEST_F(Display, IsRememberedForEachKindOfView)
{
    VN_Event event = {};
    const auto toFormerKind = [&] {
        event.code = gl::MIDDLEMOUSE;
        vn_windowTitleClick(&view(3), &event);
    };
    // Slot 0 is the front view, so the first click leads there and the second one back. Each kind
    // of view has its own display type, which is why the window closes with the first click and
    // opens again with the second.
    view(3).prevSlot = 0;
    toggle(3, VN_DISPLAY_SHADE);
    toFormerKind();
    EXPECT_EQ(VN_VIEW_FRONT, view(3).camera->viewType);
    EXPECT_EQ(VN_DISPLAY_WIRE, view(3).displayType);
    EXPECT_EQ(0, VN_getNbWindows());
    toFormerKind();
    EXPECT_EQ(VN_VIEW_PERSPECTIVE, view(3).camera->viewType);
    EXPECT_EQ(VN_DISPLAY_SHADE, view(3).displayType);
    EXPECT_EQ(1, VN_getNbWindows());
}

TEST_F(Display, KeepsTheDistancesThatLinesFadeBetween)
{
    __VN_Grafport &view = this->view(3);
    view.depthCue.dcReference = 2;
    // -1 marks a value as not set yet. It is then filled in from the near or the far plane.
    view.depthCue.dcNear = view.depthCue.dcFar = -1;
    view.camera->nearPlane = 1;
    view.camera->farPlane = 4;
    VN_depthcueValidateNearFar(&view);
    EXPECT_EQ(0, view.depthCue.dcNear);
    // Depths follow 1 - nearPlane / distance, scaled to 8,388,607. With the near plane at 1,
    // distance 4 gives 1 - 1 / 4 = 0.75. Once the plane is at 0.5, the same distance gives 0.875
    // and distance 1 gives 0.5, so the stored values must be converted or the fading would move.
    EXPECT_NEAR(0.75 * 8388607, view.depthCue.dcFar, 2);
    view.camera->nearPlane = 0.5f;
    VN_depthcueValidateNearFar(&view);
    EXPECT_NEAR(0.5 * 8388607, view.depthCue.dcNear, 2) << "distance 1";
    EXPECT_NEAR(0.875 * 8388607, view.depthCue.dcFar, 2) << "distance 4";
    view.depthCue.dcNear = view.depthCue.dcFar = -1;
}

TEST_F(Display, LetsTheUserDragARectangle)
{
    const VN_Irect &area = view(0).viewport;
    gl::qdevice(gl::LEFTMOUSE);
    // The whole drag is scripted beforehand. The press is read from the queue below, so the
    // function under test starts with the button already held.
    gl::play({gl::pointer(250, 200), gl::press(gl::LEFTMOUSE), gl::pointer(200, 240), gl::pointer(5, 260),
              gl::release(gl::LEFTMOUSE)});
    short value;
    gl::qread(&value);
    int x1, x2, y1, y2;
    // The drag goes left from x 250 to 5, but the bounds come back in ascending order, with the
    // lower one cut off at the view's edge.
    VN_screenRectangleGet(&view(0), &x1, &x2, &y1, &y2);
    EXPECT_EQ(area.xmin, x1) << "it stays in the view";
    EXPECT_EQ(250, x2);
    EXPECT_EQ(200, y1);
    EXPECT_EQ(260, y2);

    gl::winset(VN_sysid);
    gl::drawmode(gl::PUPDRAW);
    uint32_t left = 0, column[100];
    // Reads 100 pixels upwards from the starting point, along a side of the rectangle, in the
    // pop-up planes used for its outline.
    gl::lrectread(250, 200, 250, 299, column);
    for (const uint32_t pixel : column)
        left |= pixel;
    EXPECT_EQ(0u, left) << "nothing of it stays on the screen";
    gl::drawmode(gl::NORMALDRAW);
}

// A sequence of pictures, each with its number coded in the red channel
struct PictureBehind : Display {
    void SetUp() override
    {
        Display::SetUp();
        for (int number = 1; number <= 7; ++number) {
            std::vector<uint8_t> planes[3];
            for (auto &plane : planes)
                plane.assign(40 * 30, uint8_t(10 * number));
            VN_Picture picture = {
                40, 30, 1, VN_FIELD_BOTH, 0, planes[0].data(), planes[1].data(), planes[2].data(), nullptr};
            // The sequence mixes two ways of numbering, such as behind.4.pic and behind.0005.pic.
            // Of the pictures shown later, 1 and 4 have the short form and 7 the long one.
            const std::string digits = number > 4 ? "000" : ""; // as the command-line host names them
            const std::string name =
                testing::TempDir() + "behind." + digits + std::to_string(number) + ".pic";
            ASSERT_EQ(1, VN_pictureWrite(name.c_str(), &picture, nullptr));
        }
        VN_RotoSettings &settings = view(0).rotoSettings;
        // This copy belongs to the fixture, which frees it in TearDown.
        settings.dovName = strdup((testing::TempDir() + "behind").c_str());
        settings.dovSequence = 1;
        // From frame 10 on, each picture stays for three frames and the number then grows by
        // three: frames 10 to 12 show 1, 13 to 15 show 4, and 16 to 18 show 7.
        settings.dovFirst = 1;
        settings.dovStep = 3;
        settings.dovStart = 10;
        // Room for two pictures, while the frames ask for three different ones, so one has to be
        // read again.
        settings.dovFull.count = 2;
        view(0).camera->pictureFit = 0;
        ASSERT_EQ(1, toggle(0, VN_DISPLAY_ROTO_W));
    }
    void TearDown() override
    {
        vn_statusNoteInput(); // ends messages, which name a temporary folder
        // Going back to lines comes first, so the view no longer shows the picture when its name
        // and slots are released.
        toggle(0, VN_DISPLAY_WIRE);
        free(view(0).rotoSettings.dovName);
        vn_dropDrawOverSlots(&view(0));
        VN_initRotoscopy(&view(0));
        VN_frameCurrent = 1;
        Display::TearDown();
    }
    int shownAt(int frame)
    {
        VN_frameCurrent = frame;
        vn_refreshContents();
        vn_refreshNow();
        uint32_t pixel = 0;
        gl::winset(view(0).glWindow);
        // The point is in the middle of the 40 x 30 pixels. Red is in the lowest byte and is ten
        // times the number, so 70 means picture 7.
        gl::lrectread(20, 15, 20, 15, &pixel);
        return int(pixel & 255) / 10;
    }
};

TEST_F(PictureBehind, BelongsToTheFrame)
{
    EXPECT_EQ(1, shownAt(10));
    EXPECT_EQ(1, shownAt(12));
    EXPECT_EQ(4, shownAt(13));
    EXPECT_EQ(7, shownAt(18));
    EXPECT_EQ(1, shownAt(11)) << "read again: only two are kept";
    testing::internal::CaptureStderr();
    // Frame 19 asks for 1 + 3 * 3 = 10. As that is missing, the picture of the call before stays.
    EXPECT_EQ(1, shownAt(19)) << "there is no picture 10";
    constexpr int background = 9; // its grey, read as the number of a picture
    EXPECT_EQ(background, shownAt(9)) << "nothing before the first one";
    testing::internal::GetCapturedStderr();
    EXPECT_EQ(7, shownAt(17));

    // The steps lead to 1, 4 and 7. With 6 as the limit, 4 is the last one that can be reached,
    // however late the frame.
    view(0).rotoSettings.dovLast = 6;
    for (const int frame : {15, 16, 500})
        EXPECT_EQ(4, shownAt(frame)) << "the last one stays";
}

// Fast playback draws its recorded frames as lines on black, so the picture and the scene have to be removed.
TEST_F(PictureBehind, GivesWayToFastPlayback)
{
    EXPECT_EQ(7, shownAt(16));
    const int window = view(0).glWindow;
    // Leaves a square in the overlay planes, as if lines of the scene were still there. It goes to
    // the front buffer, the one that is seen, so clearing only the back buffer wouldn't be enough.
    gl::winset(window);
    gl::drawmode(VN_overplane);
    gl::frontbuffer(1);
    gl::color(3);
    gl::sboxi(5, 5, 20, 20);
    gl::frontbuffer(0);
    gl::drawmode(gl::NORMALDRAW);
    gl::winset(VN_sysid);

    // Playback is switched on for this view and also as a whole before the views are cleared.
    view(0).fastPlay.on = 1;
    VN_fastPlaySet(1);
    VN_fastPlayClearAllView();
    const gl::Image seen = gl::image(window);
    EXPECT_EQ(std::set<uint32_t>{0xff000000}, std::set(seen.pixels.begin(), seen.pixels.end()));
    EXPECT_EQ(VN_sysid, gl::winget());
    view(0).fastPlay.on = 0;
    VN_fastPlaySet(0);
}

TEST_F(PictureBehind, KeepsNoLinesWhenTheSceneIsShaded)
{
    const int window = view(0).glWindow;
    gl::winset(window);
    gl::drawmode(VN_overplane);
    gl::color(3);
    // The square is drawn into both overlay buffers, because one left in the back buffer would
    // return with the next swap.
    for (int buffer = 0; buffer < 2; ++buffer) {
        gl::sboxi(5, 5, 20, 20);
        gl::mswapbuffers(gl::OVERDRAW);
    }
    gl::drawmode(gl::NORMALDRAW);
    const auto colours = [=] {
        const gl::Image seen = gl::image(window);
        return std::set(seen.pixels.begin(), seen.pixels.end()).size();
    };
    EXPECT_EQ(2u, colours());

    ASSERT_EQ(1, toggle(0, VN_DISPLAY_ROTO_SH));
    EXPECT_EQ(1u, colours());
    gl::winset(window);
    gl::mswapbuffers(gl::OVERDRAW);
    EXPECT_EQ(1u, colours()) << "in both buffers";
}

TEST_F(PictureBehind, LiesInTheMiddleOfItsView)
{
    const VN_Irect &frame = view(0).frame, &area = view(0).viewport;
    EXPECT_EQ(40, area.xmax - area.xmin + 1);
    // These sums are twice the centres, so a difference of 2 is one pixel.
    EXPECT_NEAR(frame.xmin + frame.xmax, area.xmin + area.xmax, 2);
    EXPECT_NEAR(4.0 / 3, view(0).camera->aspect, 0.01);
}

// The view's window is closed and opened again when the view changes its size. The display must be the same afterwards.
TEST_F(PictureBehind, StaysWhenTheViewChangesItsSize)
{
    for (const VN_DisplayType display : {VN_DISPLAY_ROTO_W, VN_DISPLAY_ROTO_SH}) {
        toggle(0, display);
        const VN_DisplayType other = view(0).altDisplayType;
        // The order matters: "back" undoes "whole area", and the last change restores the layout
        // itself. Each change starts from the state that the one before has left.
        const std::pair<const char *, std::function<void()>> changes[] = {
            {"wide", [] { VN_windowSizeSet(&view(0), VN_SIZE_WIDE); }},
            {"tall", [] { VN_windowSizeSet(&view(0), VN_SIZE_TALL); }},
            {"normal", [] { VN_windowSizeSet(&view(0), VN_SIZE_NORMAL); }},
            {"whole area", [] { vn_windowZoomToggle(&view(0)); }},
            {"back", [] { VN_unZoomWindow(&view(0)); }},
            {"another fills the area",
             [] {
                 vn_windowZoomToggle(&view(1));
                 VN_unZoomWindow(&view(1));
             }},
        };
        for (const auto &[what, change] : changes) {
            change();
            SCOPED_TRACE(testing::Message() << what << ", display " << display);
            EXPECT_EQ(display, view(0).displayType);
            EXPECT_EQ(other, view(0).altDisplayType);
            ASSERT_NE(-1, view(0).glWindow);
            EXPECT_EQ(1, VN_getNbWindows());
            const VN_Irect &frame = view(0).frame, &area = view(0).viewport;
            EXPECT_EQ(40, area.xmax - area.xmin + 1);
            EXPECT_NEAR(frame.xmin + frame.xmax, area.xmin + area.xmax, 2);
        }
    }
}

// A picture as large as the view with its border is cropped there. A larger one is shown at half its size.
TEST_F(PictureBehind, IsReducedWhenItDoesNotFit)
{
    const VN_Irect former = view(0).frame;
    const struct {
        int widerBy;
        float scale;
    } cases[] = {{0, 1}, {-2, 1}, {-3, 0.5f}};
    for (const auto &c : cases) {
        SCOPED_TRACE(c.widerBy);
        // The frames are 42, 40 and 39 pixels wide. Only the last is narrower than the picture
        // itself, which calls for half the size.
        view(0).frame.xmax = view(0).frame.xmin + 40 + 2 + c.widerBy - 1; // a border of one pixel on each side
        ASSERT_EQ(1, VN_dovPictSetPos(&view(0)));
        EXPECT_EQ(c.scale, view(0).rotoSettings.dovScale);
    }
    view(0).frame = former;
    VN_dovPictSetPos(&view(0));

    // A view that fills the area shows the middle of the whole picture, however large that is.
    const TemporaryValue fills(view(0).zoomed, 1);
    // Both temporary values are put back when the test ends, also if a check fails.
    const TemporaryValue area(view(0).viewport, VN_Irect{100, 119, 100, 119});
    VN_dovPictureOffset(&view(0));
    // The area has 20 x 20 pixels, the picture 40 x 30: (20 - 40) / 2 = -10 and (20 - 30) / 2 =
    // -5. Being negative, the offsets put the picture's corner outside the area.
    EXPECT_EQ(-10, view(0).rotoSettings.dovOffsetX);
    EXPECT_EQ(-5, view(0).rotoSettings.dovOffsetY);
}

class PictureBehindPerspective : public PictureBehind
{
  protected:
    static __VN_Grafport &perspective() { return view(3); }

    void SetUp() override
    {
        PictureBehind::SetUp();
        perspective().rotoSettings = view(0).rotoSettings;
        // The assignment above also copied the slots of view 0. They are emptied here, or both
        // views would hold and later drop the same pictures.
        perspective().rotoSettings.dovFull = perspective().rotoSettings.dovReduced = {};
        perspective().rotoSettings.dovFull.count = perspective().rotoSettings.dovReduced.count = 2;
    }
    void TearDown() override
    {
        toggle(3, VN_DISPLAY_WIRE);
        // The view drops its own slots, then lets go of the shared name, which the base fixture
        // frees afterwards. Calling the base first would leave a dangling pointer here.
        vn_dropDrawOverSlots(&perspective());
        perspective().rotoSettings.dovName = nullptr; // belongs to the other view
        VN_initRotoscopy(&perspective());
        PictureBehind::TearDown();
    }
};

// A zoom into a rectangle applies to the lines only, not to the picture, so it must be reset.
TEST_F(PictureBehindPerspective, BeginsWithoutZoom)
{
    perspective().camera->pictureFit = 1;
    perspective().camera->zoom = 3;
    perspective().camera->pan[0] = 0.5f;
    ASSERT_EQ(1, toggle(3, VN_DISPLAY_ROTO_W));
    EXPECT_EQ(0, perspective().camera->pictureFit);
    EXPECT_EQ(1, perspective().camera->zoom);
    EXPECT_EQ(40, perspective().viewport.xmax - perspective().viewport.xmin + 1);
}

// The picture's size overrides the format of the scene's camera. That isn't a new format, for which the view would
// change to lines and back, and leave "WIRE" in its title.
TEST_F(PictureBehindPerspective, KeepsItsTitle)
{
    // Makes this view's camera the scene's camera, whose format is watched. The refresh that
    // follows takes in this swap, so that the later one has only the effect of the picture to
    // judge.
    VN_Camera *const former = std::exchange(VN_procData->camera, perspective().camera);
    vn_refreshChanged();
    ASSERT_EQ(1, toggle(3, VN_DISPLAY_ROTO_W));
    gl::winset(VN_sysid);
    // The main window is made current before each reading, as the count has to be that of the
    // window with the view's frame and title.
    const unsigned drawn = gl::changes();
    vn_refreshChanged();
    gl::winset(VN_sysid);
    EXPECT_EQ(drawn, gl::changes()) << "the view's frame stays";
    toggle(3, VN_DISPLAY_WIRE); // restores the format
    VN_procData->camera = former;
}
