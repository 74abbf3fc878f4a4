/*
 * Checks that a camera leads to the same picture wherever its projection is computed. The first
 * part compares the matrix of the drawing layer with that of the software pipeline. The tests with
 * ViewTarget take a view with VN_setGrafport, look at the state of GL and at projected points, and
 * give it back with VN_unsetGrafport. The last test checks the depth at which things are placed in
 * a front view.
 */
#include <functional>

#include "core/matter/camera.h"
#include "core/model/graflist/gprops.h"
#include "core/model/view.h"
#include "core/render/hiddenline/soft_pipeline.h"
#include "core/system/event.h"
#include "draw/planes.h"
#include "draw/view_projection.h"
#include "tests/gl/screen.h"

struct ViewProjection : Screen {
};

// The software pipeline differs only in its depth range.
TEST_F(ViewProjection, ShowsWhatTheSoftwarePipelineShows)
{
    // Each case changes one camera that is otherwise the same, so a failure points at the setting
    // that is named.
    const struct {
        const char *what;
        std::function<void(VN_Camera &)> change;
    } cases[] = {
        {"level", [](VN_Camera &) {}},
        {"rolled", [](VN_Camera &camera) { camera.rotation.z = 0.5f; }},
        {"from above",
         [](VN_Camera &camera) {
             camera.position = {1, 9, -2}, camera.rotation.z = 0.25f;
         }},
        {"from below",
         [](VN_Camera &camera) {
             camera.position = {1, -9, -2};
         }},
        {"orthographic", [](VN_Camera &camera) { camera.viewType = VN_VIEW_ORTHOGRAPHIC, camera.fov = 7; }},
        {"zoomed in beside the middle",
         [](VN_Camera &camera) {
             camera.pictureFit = 1;
             camera.zoom = 3;
             camera.pan[0] = 0.2f;
             camera.pan[1] = -0.1f;
         }},
        {"through a window of its own", [](VN_Camera &camera) {
             camera.projPlaneActive = 1;
             camera.projPlaneDistance = 2;
             camera.projPlaneWidth = 1.5f;
             camera.projPlaneHeight = 1;
             camera.projPlaneOffset[0] = 0.3f;
         }}};
    for (const auto &c : cases) {
        SCOPED_TRACE(c.what);
        VN_Camera camera = {};
        camera.viewType = VN_VIEW_PERSPECTIVE;
        camera.position = {4, 3, 8};
        camera.interest = {1, 0, -2};
        camera.fov = 0.8f;
        camera.nearPlane = 0.5f;
        camera.farPlane = 100;
        camera.zoom = camera.aspectScale = 1;
        // The same proportion as the viewport, which has 200 x 100 pixels.
        camera.aspect = 2;
        c.change(camera);
        __VN_Grafport view = {};
        view.camera = &camera;
        view.viewport = {0, 199, 0, 99};

        VN_setProjectionMatrix(&view);
        float ours[4][4], soft[4][4];
        gl::getmatrix(ours);
        vn_softsetcam(&view, &camera);
        vn_softgetmatrix(soft);
        // Column 2 makes the depth and is left out, because both pipelines may have different
        // ranges there. The others make x, y and w.
        for (int row = 0; row < 4; ++row)
            for (const int column : {0, 1, 3})
                EXPECT_NEAR(ours[row][column], soft[row][column], 0.02) << row << " " << column;
    }
}

// A view with its place on the screen. The point (0, 0, 0) lies in the middle of the camera's picture.
struct ViewTarget : Screen {
    // The eye is at z = 10 and looks at the origin. With planes at 1 and 100, points from z = 9 to
    // z = -90 are visible. The middle of the viewport is at (200, 100) on the screen. A glWindow
    // of -1 means that the view has no window of its own.
    ViewTarget()
    {
        camera.viewType = VN_VIEW_PERSPECTIVE;
        camera.mode = VN_CAMERA_PERSPECTIVE;
        camera.position = {0, 0, 10};
        camera.fov = 0.8f;
        camera.nearPlane = 1;
        camera.farPlane = 100;
        camera.zoom = camera.aspectScale = 1;
        camera.aspect = 2;
        view.camera = &camera;
        view.glWindow = -1;
        view.viewport = view.viewportCopy = {100, 300, 50, 150};
    }
    void SetUp() override
    {
        Screen::SetUp();
        VN_sysid = open(0, 0, 640, 480);
    }
    void TearDown() override
    {
        // The main window is a global variable, so it is reset before the base class ends the
        // screen.
        VN_sysid = 0;
        Screen::TearDown();
    }
    // The size fits the viewport, whose borders are inclusive: 100 to 300 are 201 columns and 50
    // to 150 are 101 rows. Afterwards the main window is the current one again.
    void openOwnWindow(VN_DisplayType display)
    {
        view.displayType = display;
        view.glWindow = open(100, 50, 201, 101);
        gl::winset(VN_sysid);
    }
    // Gives the result and the place as text, such as "1: 200, 100". For a hidden point
    // VN_pointProjection must still write x and y, because they are printed in both cases.
    std::string pixelOf(VN_Vector point)
    {
        int x, y;
        const int shown = VN_pointProjection(&point, camera.screenMatrix, &x, &y);
        return std::to_string(shown) + ": " + std::to_string(x) + ", " + std::to_string(y);
    }

    VN_Camera camera = {};
    __VN_Grafport view = {};
};

TEST_F(ViewTarget, PutsPointsWhereTheyAreDrawn)
{
    const struct {
        const char *what;
        VN_DisplayType display;
        int mode;
    } cases[] = {{"in the main window", VN_DISPLAY_WIRE, gl::MSINGLE},
                 {"in a window of its own", VN_DISPLAY_DEPTH, gl::MSINGLE},
                 {"where projection and viewing are apart", VN_DISPLAY_SHADE, gl::MVIEWING}};
    for (const auto &c : cases) {
        SCOPED_TRACE(c.what);
        view.displayType = VN_DISPLAY_WIRE;
        view.glWindow = -1;
        if (c.display != VN_DISPLAY_WIRE)
            openOwnWindow(c.display);

        // Window and matrix mode are chosen before the view is taken, as the view has to cope with
        // the mode that it finds.
        gl::winset(c.display == VN_DISPLAY_WIRE ? VN_sysid : view.glWindow);
        gl::mmode(c.mode);
        VN_setGrafport(&view);
        EXPECT_EQ("1: 200, 100", pixelOf({0, 0, 0}));
        EXPECT_EQ("0: -10, -10", pixelOf({0, 0, 10})) << "in the eye";
        // 101 units from the eye, one more than the far plane.
        EXPECT_EQ("0: -10, -10", pixelOf({0, 0, -91})) << "too far";
        const std::string aside = pixelOf({1, 1, 0});
        // One call sets the colour for windows with a colour map, the other for those with RGB.
        gl::color(5);
        gl::cpack(0xffffffff);
        gl::move(1, 1, 0);
        gl::draw(1, 1, 0);
        int left, bottom;
        // The projected place counts from the corner of the screen, but lrectread from that of the
        // window. In a window that begins at 100, x = 200 is column 100.
        gl::getorigin(&left, &bottom);
        // The text starts with "1: ", three characters. std::stoi stops at the comma and skips the
        // blank after it.
        const int x = std::stoi(aside.substr(3)), y = std::stoi(aside.substr(aside.find(',') + 1));
        uint32_t around[4] = {}; // points are rounded down, while lines go through the centres of pixels
        gl::lrectread(x - left, y - bottom, x - left + 1, y - bottom + 1, around);
        EXPECT_NE(0u, around[0] | around[1] | around[2] | around[3]) << aside;
        VN_unsetGrafport();
    }
}

TEST_F(ViewTarget, IsGivenBackInTheOrderItWasTaken)
{
    // Two views share one camera: the first is in the main window, the second in its own with
    // another draw mode. Each unset has to bring back window, draw mode and display type of the
    // one before.
    openOwnWindow(VN_DISPLAY_ROTO_W);
    __VN_Grafport wire = view;
    wire.displayType = VN_DISPLAY_WIRE;
    wire.glWindow = -1;

    VN_setGrafport(&wire);
    VN_setGrafport(&view);
    EXPECT_EQ(view.glWindow, gl::winget());
    EXPECT_EQ(VN_overplane, gl::getdrawmode());
    EXPECT_EQ(VN_DISPLAY_ROTO_W, VN_currentDisplayType);
    VN_unsetGrafport();
    EXPECT_EQ(VN_sysid, gl::winget());
    EXPECT_EQ(gl::NORMALDRAW, gl::getdrawmode());
    EXPECT_EQ(VN_DISPLAY_WIRE, VN_currentDisplayType);
    VN_unsetGrafport();
    VN_unsetGrafport(); // an unset without a set does no harm
}

TEST_F(ViewTarget, ReachesBeyondItsWindowWithThePictureBehind)
{
    openOwnWindow(VN_DISPLAY_ROTO_W);
    // 40 pixels more than the viewport on both sides. Relative to the window, which starts at 100,
    // that is 60 - 100 = -40 and 340 - 100 = 240.
    view.viewportCopy = {60, 340, 50, 150};
    VN_setGrafport(&view);
    int16_t left, right, bottom, top;
    gl::getviewport(&left, &right, &bottom, &top);
    EXPECT_EQ(-40, left);
    EXPECT_EQ(240, right);
    VN_unsetGrafport();
}

TEST(CameraDepth, IsToldInTheWorldAlongTheAxis)
{
    VN_Camera camera = {};
    camera.viewType = VN_VIEW_FRONT;
    camera.position.z = 100;
    camera.nearPlane = 0.1f;
    camera.farPlane = 1000;
    // The camera at z = 100 looks down the axis. An interest at 5 is visible and kept. One at -950
    // lies behind the far plane at -900 and one at 120 behind the camera, so they are drawn 0.1
    // inside of the far plane and of the near plane at 99.9.
    const struct {
        float interest, drawnAt;
    } cases[] = {{5, 5}, {-950, -899.9f}, {120, 99.8f}};
    for (const auto &c : cases) {
        VN_Vector point = {1, 2, 3};
        camera.interest.z = c.interest;
        VN_getVisiblePlane(&camera, &point);
        EXPECT_FLOAT_EQ(c.drawnAt, point.z);
    }
}
