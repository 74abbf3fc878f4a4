// The user ends runs of the simulation.

#include "core/anim/element_anim.h"
#include "core/database/playctrl.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/settings.h"
#include "core/kinematics/dynamics/simulation.h"
#include "core/system/process.h"
#include "platform/gl/gl_test.h"
#include "tests/kinematics/dynamics_scene.h"
#include "tests/kinematics/simulated_bodies.h"

// The scene must keep what was simulated so far.
TEST_F(Simulation, EscapeEndsARun)
{
    __VN_Model *box = body(cube("box", {1, 1, 1}, {}));
    // Escape comes only after 200 polls, so that some frames are simulated before it ends the run.
    gl::play({gl::polls(200), gl::press(gl::ESCKEY), gl::polls(100000)});
    VN_standaloneRenderer = 0;
    simulate(60);
    VN_standaloneRenderer = 1;
    gl::resetAll();
    EXPECT_GT(VN_frameCurrent, 8);
    EXPECT_LT(VN_frameCurrent, 40);
    EXPECT_EQ(0, VN_glbAnim.simulating);

    // Frame 5 counts as time 0 at 30 frames a second: an end at frame 20 gives 0.5 seconds and a
    // fall of gravity / 8.
    const float reached = float(VN_frameCurrent - 5) / 30;
    // Frame 60 lies past the end of the run, which must come before frame 40, so the box still has
    // its last simulated place there.
    at(60);
    EXPECT_NEAR(-gravity * reached * reached / 2, box->gtrs.y, gravity * reached / 30 + 1);

    // The next run must continue where this one ended.
    vn_simulateSegmentLaunch(/*fromStart=*/0);
    at(60);
    EXPECT_NEAR(-gravity * 2, box->gtrs.y, 10);
}

TEST_F(Simulation, BodiesSettleOnTheSpotUntilAButtonIsDown)
{
    __VN_Model *box = body(cube("box", {2, 2, 2}, {0, 9, 0}));
    stopBy(box, floor(), VN_OBSTACLE_PLANE);
    VN_frameCurrent = 7;
    gl::play({gl::polls(1000), gl::press(gl::RIGHTMOUSE), gl::polls(100000)});
    VN_standaloneRenderer = 0;
    vn_stabilizeLaunch();
    VN_standaloneRenderer = 1;
    gl::resetAll();
    EXPECT_EQ(7, VN_frameCurrent);
    EXPECT_EQ(VN_ALGO_NONE, box->role);
    // The box is 2 high, so when it rests on the floor its centre is at y = 1.
    EXPECT_TRUE(near({0, 1, 0}, box->gtrs, 0.05f));
    EXPECT_EQ(nullptr, VN_edFindFcv(vn_elementOf(box), VN_RELGR_TRANSFO, VN_ATTR_MODEL_TRANSLATION));
}
