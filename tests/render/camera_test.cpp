/*
 * Checks the camera's ray grid and projection, the inversion of matrices, depth of field, fade and
 * lights against values worked out by hand. In the tests of the renderer, a Frame first resets the
 * global state, then settings are written into VN_database and VN_ren, one step of the preparation
 * runs, and its results are read from the same two globals. So the Frame has to exist before
 * settings are made, and the settings must be in place before the step that reads them.
 */
#include <gtest/gtest.h>

#include <math.h>
#include <stdlib.h>

#include "core/geometry/render_triangle.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/matter/render/framestate.h"
#include "core/matter/render/rencontrol.h"
#include "core/render/frame.h"
#include "core/render/render_matrix.h"
#include "core/system/matrix.h"
#include "core/system/vector_operators.h"
#include "tests/render/frame.h"

// Puts the eye 100 units up the z axis, looking at the origin with a field of view of 45 degrees.
// The viewport comes from the settings at this moment, so a view that changes the fields
// afterwards calls vn_initViewport again.
static void setUp(VN_Camera &camera)
{
    camera.position = {0, 0, 100};
    camera.interest = {0, 0, 0};
    camera.fov = float(M_PI / 4);
    vn_initViewport();
}

TEST(RenderCamera, OpensItsWindowByFieldOfViewAndAspect)
{
    Frame frame(500, 424);
    setUp(VN_database.camera);
    VN_ren.sampling = 2;
    VN_camera();
    // The window is halfWidth wide in all, half of what is seen at distance 1. 500 pixels with 2
    // samples each make 1000 columns, and 424 make 848 rows. The first sample lies half a step
    // inside the edge: -0.2442 + 0.0002.
    const float halfHeight = tanf(float(M_PI / 8)), halfWidth = halfHeight * 500 / 424;
    EXPECT_FLOAT_EQ(halfWidth / 1000, VN_database.gridStep[0]);
    EXPECT_FLOAT_EQ(halfHeight / 848, VN_database.gridStep[1]);
    EXPECT_FLOAT_EQ((-halfWidth + halfWidth / 1000) / 2, VN_database.gridOrigin.x);
}

struct View {
    const char *what;
    void (*change)(VN_Camera &camera);
};

class Views : public testing::TestWithParam<View>
{
};

// Eye rays and projected vertices must use the same columns and rows.
TEST_P(Views, SeePointsWhereTheyAreProjected)
{
    Frame frame(200, 100);
    VN_Camera &camera = VN_database.camera;
    setUp(camera);
    GetParam().change(camera);
    vn_initDof();
    VN_camera();

    // With blur, the projected picture has a rim of dofRadius samples before column 0 and row 0,
    // which the eye rays don't count.
    const auto margin = float(camera.dofType ? VN_database.dofRadius : 0);
    for (const auto &[column, row] :
         {std::pair(0.0f, 0.0f), std::pair(37.0f, 81.0f), std::pair(199.0f, 99.0f)}) {
        // seenAt gives a unit vector in camera space, so the point lies 50 units from the eye,
        // well beyond the near plane. The distance doesn't matter otherwise, as points on one ray
        // project to the same place.
        const VN_Vector point = frame.seenAt(column, row) * 50;
        VN_Pspoint position;
        VN_worldToPrsp1(&point, &position);
        EXPECT_NEAR(column + margin, position.x, 0.01);
        EXPECT_NEAR(row + margin, position.y, 0.01);
    }

    // The interest lies straight ahead, and the inverse transformation must give its place in the scene.
    VN_Vector ahead, back;
    VN_rawToWorld(&camera.interest, &ahead);
    const VN_Vector sight = camera.interest - camera.position;
    EXPECT_NEAR(0, ahead.x, 1e-3);
    EXPECT_NEAR(0, ahead.y, 1e-3);
    EXPECT_NEAR(-length(sight), ahead.z, 1e-3);
    // The way back ends at an offset from the eye, not at a position: in the plain view (0, 0,
    // -100) comes back, although the interest is at the origin.
    vn_worldToRaw(&ahead, &back);
    EXPECT_NEAR(0, length(back - sight), 1e-2);
}

INSTANTIATE_TEST_SUITE_P(
    Cameras, Views,
    testing::Values(
        View{"plain", [](VN_Camera &) {}},
        View{"up",
             [](VN_Camera &camera) {
                 // The line of sight is (0, 70, 0), parallel to the y axis. A cross product with
                 // that axis would be zero and give no sideways direction, so this view and the
                 // next one need a camera that copes with it.
                 camera.interest = {0, 70, 100};
             }},
        View{"down",
             [](VN_Camera &camera) {
                 camera.interest = {0, -70, 100};
             }},
        View{"aslant",
             [](VN_Camera &camera) {
                 // The sight runs along (30, -20, -90) with a roll on top, so no axis of the
                 // camera agrees with one of the scene.
                 camera.interest = {30, -20, 10}, camera.rotation.z = 1;
             }},
        View{"field1", [](VN_Camera &) { VN_ren.onfields = 1, vn_initViewport(); }},
        View{"field2", [](VN_Camera &) { VN_ren.onfields = VN_ren.curfield = 1, vn_initViewport(); }},
        View{"window",
             [](VN_Camera &camera) {
                 // The window is 4 by 2, the shape of the 200 by 100 picture. The unequal offsets
                 // of 1 and -0.5 would show mixed-up axes or signs.
                 camera.projPlaneActive = 1;
                 camera.projPlaneDistance = 3;
                 camera.projPlaneWidth = 4;
                 camera.projPlaneHeight = 2;
                 camera.projPlaneOffset[0] = 1;
                 camera.projPlaneOffset[1] = -0.5f;
             }},
        View{"blurred", [](VN_Camera &camera) { camera.dofType = VN_DOF_EXPLICIT, camera.maxCoc = 8; }}),
    [](const auto &info) { return info.param.what; });

TEST(RenderCamera, ProjectsNothingNearerThanTheNearPlane)
{
    Frame frame;
    VN_Camera &camera = VN_database.camera;
    setUp(camera);
    VN_camera();
    for (const auto &[z, isSeen] : {std::pair(-camera.nearPlane, true),
                                    std::pair(-camera.nearPlane / 2, false), std::pair(5.0f, false)}) {
        // x is small but not 0, so a projected x of 0 can serve as the mark of a refused point. A
        // point exactly on the near plane, at z = -0.1, still counts as seen.
        const VN_Vector point = {0.01f, 0, z};
        VN_Pspoint position;
        VN_worldToPrsp1(&point, &position);
        EXPECT_EQ(isSeen, position.x != 0) << z;
    }
}

TEST(RenderMatrix, InvertsWhatIsNotSingular)
{
    struct Case {
        const char *what;
        float matrix[4][4];
        int result;
    };
    // The second case has a 0 where elimination would take its first pivot, so rows have to be
    // exchanged. The last one has a determinant of 0.00005 and must count as singular although it
    // isn't 0.
    const Case cases[] = {
        {"identity", {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}, 1},
        {"rows exchanged", {{0, 1, 0, 0}, {1, 0, 0, 0}, {0, 0, 1, 0}, {3, 4, 5, 1}}, 1},
        {"slanted", {{2, 1, 0, 0}, {-1, 3, 0.5f, 0}, {0, 0.25f, 4, 0}, {10, -20, 30, 1}}, 1},
        {"without a column", {{1, 0, 0, 0}, {0, 0, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}, 0},
        {"shrunk to almost nothing", {{0.00005f, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}, 0},
    };
    for (const Case &c : cases) {
        // The 7 is a mark: a failed inversion must leave the result as it was.
        float inverse[4][4] = {{7}}, product[4][4];
        ASSERT_EQ(c.result, VN_invert(c.matrix, inverse)) << c.what;
        if (!c.result) {
            EXPECT_EQ(7, inverse[0][0]) << c.what;
            continue;
        }
        VN_mmul(c.matrix, inverse, product);
        EXPECT_TRUE(VN_matrixEqual(VN_identite, product)) << c.what;
    }
}

// ---- Depth of field and fade

struct Focus {
    float near, far, blurred, coc; // the settings
    int sampling;
    float farDepth;
    // Width of the blur, an odd number, so that half of it, rounded down, is the radius: 13 gives
    // 6.
    int size;
};

TEST(DepthOfField, KeepsItsDepthsInOrderAndItsBlurWithinLimits)
{
    // The blur of 150 ends at a radius of 50, as 500 / 5 = 100, and -3 is raised to the same 5
    // that a setting of 2 gives. In the fourth case the far focus of 25 is nearer than the near
    // focus of 30, and -32000 takes its place.
    for (const Focus &f : {Focus{15, 25, 40, 2, 2, -25, 5}, Focus{15, 25, 40, 6, 2, -25, 13},
                           Focus{15, 25, 40, 150, 1, -25, 101}, // limited to a fifth of the picture
                           Focus{30, 25, 40, 2, 1, -32000, 5}, Focus{15, 25, 40, -3, 1, -25, 5}}) {
        Frame frame(500, 400);
        VN_Camera &camera = VN_database.camera;
        camera.dofType = VN_DOF_EXPLICIT;
        camera.nearFocus = f.near;
        camera.farFocus = f.far;
        camera.outOfFocus = f.blurred;
        camera.maxCoc = f.coc;
        VN_ren.sampling = int16_t(f.sampling);
        vn_initDof();
        EXPECT_EQ(f.farDepth, camera.farDepth);
        // Depths are negative, so the smaller number is the one farther away.
        EXPECT_LT(camera.blurDepth, camera.farDepth);
        EXPECT_EQ(f.size, VN_database.dofSize);
        EXPECT_EQ(f.size / 2, VN_database.dofRadius);
    }
}

// 50 mm at f/5.6, focused at 20 feet: by the usual tables for this circle of confusion, it is sharp from 16 to 27 feet.
TEST(DepthOfField, FollowsTheLens)
{
    Frame frame(500, 400);
    VN_Camera &camera = VN_database.camera;
    camera.dofType = VN_DOF_LENS;
    camera.focalLength = 50;
    camera.fStop = 5.6f;
    camera.focusDistance = 20;
    vn_initDof();
    // All in inches: 50 mm are 1.97, 20 feet are 240, and 0.001 is the circle of confusion. h
    // comes to about 693, which puts the limits at -14.9 and -30.7 feet.
    const float h = 1.97f * 1.97f / 5.6f / 0.001f, s = 240;
    EXPECT_NEAR(-h * s / (h + s - 1.97f) / 12, camera.nearDepth, 0.01);
    EXPECT_NEAR(-h * s / (h - s - 1.97f) / 12, camera.farDepth, 0.01);
    EXPECT_LT(camera.blurDepth, camera.farDepth);

    // The variable has to be looked up again by the next vn_initDof. Twice the circle of confusion
    // halves h, so the near limit moves from -14.9 to about -11.9. It is unset at once, or later
    // tests would see it.
    setenv("VN_DOF_COC", "0.002", 1);
    const float before = camera.nearDepth;
    vn_initDof();
    unsetenv("VN_DOF_COC");
    EXPECT_GT(camera.nearDepth, before); // nearer objects are sharp, too

    camera.fStop = 1;
    camera.focusDistance = 3;
    vn_initDof();
    const int fullSize = VN_database.dofSize;
    // The blur is a share of the picture: a fifth of the width must give about a fifth of the
    // size. The tolerance of 2 allows for rounding to odd numbers.
    VN_ren.xres = 100; // a preview
    vn_initDof();
    EXPECT_GT(fullSize, 20);
    EXPECT_NEAR(fullSize / 5.0, VN_database.dofSize, 2);
}

TEST(Fade, PreparesTheBackground)
{
    Frame frame;
    VN_Fade &fade = VN_ren.fade;
    fade.fadactiv = 1;
    fade.fdstrt = 50;
    fade.fdstop = 50.5f;
    fade.fdred = 2;
    fade.fdgreen = 0.5f;
    fade.fdtransp = 0.25f;
    vn_initFade();
    // Start and stop are only 0.5 apart, so the working stop moves to 50 + 1. The rate is 1 -
    // 0.25, the red of 2 is cut to 1 in the settings themselves, and the background gets 0.5 x 255
    // = 127 and 0.75 x 255 = 191, both rounded down.
    EXPECT_EQ(51, fade.fdwstop);
    EXPECT_FLOAT_EQ(0.75f, fade.fdrate);
    EXPECT_EQ(1, fade.fdred);
    EXPECT_EQ(255, VN_ren.bgcolor[0]);
    EXPECT_EQ(127, VN_ren.bgcolor[1]);
    EXPECT_EQ(191, VN_ren.bgcolor[3]);
    EXPECT_EQ(-100000, fade.fdz);

    fade.fdstrt = 0.1f;
    fade.fdstop = 0.7f;
    vn_initFade();
    // Here the gap of 0.6 stays, although it is below 1 too.
    EXPECT_EQ(0.7f, fade.fdwstop) << "in a small scene";

    fade.fadactiv = 0;
    vn_initFade();
    EXPECT_EQ(0, fade.fdred + fade.fdgreen + fade.fdblue + fade.fdalpha);
    EXPECT_EQ(0, VN_ren.bgcolor[0]);
}

// ---- Lights

TEST(RenderLights, ShineFromWhereTheyAreWhereverTheEyeIs)
{
    for (const float eye : {-100.0f, 100.0f}) {
        Frame frame;
        VN_database.camera.position = {0, 0, eye};
        VN_database.camera.interest = {0, 0, 0};
        light &sun = frame.pointLight({1, 1, 1});
        sun.type = VN_LIGHT_INFINITE;
        light &spot = frame.pointLight({0, 10, 0});
        spot.type = VN_LIGHT_SPOT;
        spot.interest = {0, 0, 0};
        // The camera has to be set before this call, which carries the lights over into camera
        // space.
        frame.prepare();

        // From behind, x and z are reversed
        const float component = 1 / sqrtf(3), side = eye < 0 ? -1 : 1;
        EXPECT_NEAR(side * component, sun.direction.x, 1e-5);
        EXPECT_NEAR(component, sun.direction.y, 1e-5);
        EXPECT_NEAR(side * component, sun.direction.z, 1e-5);

        // The spot stands above the interest, 100 units in front of either eye, so its depth is
        // the same both times. The test sets no cone: 15 and 17.5 degrees from the axis are what a
        // new light has.
        EXPECT_NEAR(-100, spot.renPosition.z, 1e-3);
        EXPECT_NEAR(-1, spot.spotDir.y, 1e-5);
        EXPECT_NEAR(cos(15 * M_PI / 180), spot.innerCos, 1e-5);
        EXPECT_NEAR(cos(17.5 * M_PI / 180), spot.outerCos, 1e-5);
    }
}

TEST(RenderLights, AskForRaysAndFallOffOnlyWhenTheySaySo)
{
    Frame frame;
    light &source = frame.pointLight({0, 0, -5});
    frame.prepare();
    EXPECT_EQ(0, VN_ren.rtflags & VN_TRACES_RAYS);
    EXPECT_FALSE(source.falloffOn);

    source.shadowType = VN_SHADOW_TRACED;
    source.start = 9999;
    // vn_lights alone must find the new settings, without another prepare. The flag is compared
    // with 1, so VN_TRACES_RAYS has to stay the lowest bit.
    vn_lights();
    EXPECT_EQ(1, VN_ren.rtflags & VN_TRACES_RAYS);
    EXPECT_TRUE(source.falloffOn);
}
