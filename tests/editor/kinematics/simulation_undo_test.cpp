// All changes by a run of the simulation must be undone in one step.

#include <functional>

#include "core/anim/updlist.h"
#include "core/anim/updlist/update_node.h"
#include "core/database/playctrl.h"
#include "core/model/history.h"
#include "core/system/process.h"
#include "platform/gl/gl_test.h"
#include "tests/kinematics/dynamics_scene.h"
#include "tests/kinematics/simulated_bodies.h"
#include "tests/one_command.h"

// Runs the dynamics simulation on a cube that starts at a height of 500, and on a chain of joints,
// and checks what undo and redo restore. SetUp switches the history on, and what happens inside
// inOneCommand has to come back with a single VN_historyUndoRedo. The tests take heights or
// positions before and after a run and compare them, often exactly, as the same keys have to give
// the same floats. Since heightAt evaluates the animation before it reads the cube, it also
// changes the pose that the next step finds.
class SimulationUndo : public Simulation
{
  protected:
    void SetUp() override
    {
        Simulation::SetUp();
        VN_historySetActive(1);
        box = body(cube("box", {1, 1, 1}, {0, 500, 0}));
    }

    void TearDown() override
    {
        // The history is emptied and switched off first, while the scene of the test still stands;
        // the base class comes last.
        VN_historyDispose();
        VN_historySetActive(0);
        Simulation::TearDown();
    }

    float heightAt(int frames) const
    {
        at(frames);
        return box->gtrs.y;
    }

    __VN_Model *box = nullptr;
};

TEST_F(SimulationUndo, BringsBackWhatAnEarlierRunHasKeyed)
{
    inOneCommand([this] { simulate(30); });
    // Declarators are evaluated from left to right, so the scene is left at frame 30.
    const float middle = heightAt(15), end = heightAt(30);
    ASSERT_LT(end, middle);
    VN_frameCurrent = VN_frameEnd = 15; // an identical run wouldn't change anything
    inOneCommand([] { vn_simulateSegmentLaunch(/*fromStart=*/1); });
    // The cube being higher at 30 than before proves that the second run replaced the keys past
    // its own end of 15. Without this check, the undo below could pass with nothing to undo.
    ASSERT_GT(heightAt(30), end);
    ASSERT_TRUE(VN_historyUndoRedo(VN_UNDO));
    EXPECT_EQ(heightAt(15), middle);
    EXPECT_EQ(heightAt(30), end);

    // This step takes back the first run, so the cube is at 500 even in frame 15. One redo then
    // brings back the first run alone.
    ASSERT_TRUE(VN_historyUndoRedo(VN_UNDO));
    EXPECT_EQ(heightAt(15), 500);
    ASSERT_TRUE(VN_historyUndoRedo(VN_REDO));
    EXPECT_EQ(heightAt(30), end);
}

// Otherwise constraints would ignore the body, and its next transition would end the simulation.
TEST_F(SimulationUndo, LeavesABodyToItsAnimationAgain)
{
    VN_findGlData(list, box, VN_GRAF_MODEL)->selected = VN_SELECTED_NODE;
    VN_frameCurrent = 5;
    inOneCommand([] {
        vn_simulateSaveKey();
        vn_simulateSegmentLaunch(/*fromStart=*/1);
    });
    const int steps = vn_historySteps();
    inOneCommand([] { at(VN_frameCurrent = 10); });
    ASSERT_TRUE(vn_isSimulated(box));
    EXPECT_EQ(vn_historySteps(), steps) << "it was only looked at";
    // The number is both the argument and the expected state: 0 undoes and leaves the box to its
    // animation, 1 redoes and has it simulated again.
    for (const int redo : {0, 1, 0}) {
        ASSERT_TRUE(VN_historyUndoRedo(redo));
        at(10);
        EXPECT_EQ(vn_isSimulated(box), redo);
    }
}

// The scene still shows the last frame of the run before.
TEST_F(SimulationUndo, ShorterRunsBeginWhereTheFormerOneBegan)
{
    simulate(30);
    const float middle = heightAt(10);
    // With the end at 20, the current frame lies behind the range, inside it and near its start.
    // Each run has to begin at 500 although at(30) has just left the cube low.
    for (const int current : {35, 12, 2}) {
        at(30);
        VN_frameCurrent = current;
        VN_frameEnd = 20;
        vn_simulateSegmentLaunch(/*fromStart=*/1);
        EXPECT_EQ(heightAt(0), 500) << current;
        EXPECT_EQ(heightAt(10), middle) << current;
    }
}

// Only the longer run has made the body fall. The scene shows that while the shorter run is redone.
TEST_F(SimulationUndo, BodiesThatARunLeavesAloneStandAgainWhereTheyStood)
{
    inOneCommand([this] { simulate(20); });
    VN_frameStart = 1;
    VN_frameCurrent = VN_frameEnd = 4; // before the run begins
    inOneCommand([] { vn_simulateSegmentLaunch(/*fromStart=*/1); });
    const float left = heightAt(20);
    ASSERT_TRUE(VN_historyUndoRedo(VN_UNDO));
    // The range now differs from the 1 to 4 of the run that is redone, and the result still has to
    // be 500.
    VN_frameEnd = 25;
    ASSERT_LT(heightAt(20), 500);
    ASSERT_TRUE(VN_historyUndoRedo(VN_REDO));
    EXPECT_EQ(heightAt(20), left);
    EXPECT_EQ(left, 500);
}

// Without a key, the position only lasts until the next evaluation of animation.
TEST_F(SimulationUndo, LeavesBodiesWhereTheUserHasPutThem)
{
    const auto put = [this](float height) {
        box->trans.y = height;
        VN_modelUpdateSonState(nullptr, box, VN_MODEL_ALONE);
    };
    inOneCommand([this] { simulate(20); });
    VN_frameCurrent = 5;
    VN_sceneRefresh();
    inOneCommand([&] {
        // The transform is saved before put changes it. Saved afterwards, the step would hold 700
        // and undo would have no 500 to return to.
        VN_modelSaveHistoryTransform(VN_findGlData(list, box, VN_GRAF_MODEL), VN_SONS_FOLLOW,
                                     VN_POINTS_FOLLOW, VN_TRSFTARGET_MODEL);
        put(700);
    });
    ASSERT_TRUE(VN_historyUndoRedo(VN_UNDO));
    // Read directly, because heightAt would evaluate the animation and so lose a position without
    // a key.
    EXPECT_EQ(box->gtrs.y, 500);
    ASSERT_TRUE(VN_historyUndoRedo(VN_REDO));
    EXPECT_EQ(box->gtrs.y, 700);

    inOneCommand([] { vn_simulateSegmentLaunch(/*fromStart=*/1); });
    const float end = heightAt(20);
    EXPECT_EQ(heightAt(0), 700);
    ASSERT_TRUE(VN_historyUndoRedo(VN_UNDO));
    EXPECT_EQ(VN_frameCurrent, 5);
    EXPECT_EQ(box->gtrs.y, 700);
    ASSERT_TRUE(VN_historyUndoRedo(VN_REDO));
    EXPECT_EQ(heightAt(0), 700);
    EXPECT_EQ(heightAt(20), end);
}

// Only the simulation has ever moved these joints.
TEST_F(SimulationUndo, ChainsHangAgainAsTheyWereDrawn)
{
    __VN_Model *root = VN_chainCreate({0, 10, 0}, {}), *end = root;
    std::vector<__VN_Model *> chain = {root};
    for (const VN_Vector position : {VN_Vector{3, 10, 0}, VN_Vector{5, 12, 0}, VN_Vector{8, 12, 0}}) {
        end = VN_chainAddJoint(end, VN_IN_SPACE, VN_BONE_TO_POSITION, position, /*length=*/0, VN_IKCNS_NONE);
        // The father of each new end goes into the list, so the last end itself isn't among the
        // models configured below.
        chain.push_back(end->father);
    }
    for (__VN_Model *model : chain)
        vn_dynaConfigurationCheck(model);
    VN_frameCurrent = 5;
    VN_sceneRefresh();
    const VN_Vector drawn = end->gtrs;
    const std::function<void()> runs[] = {
        [this] { simulate(20); },
        [] {
            // The input played lets 60 polls pass before Escape arrives, so that the chain can
            // move before the stabilizing is stopped.
            gl::play({gl::polls(60), gl::press(gl::ESCKEY), gl::polls(100000)});
            VN_standaloneRenderer = 0;
            vn_stabilizeLaunch();
            VN_standaloneRenderer = 1;
            gl::resetAll();
        }};
    for (const auto &run : runs) {
        SCOPED_TRACE(&run == runs ? "Simulate" : "Stabilize");
        inOneCommand(run);
        // The end has to have moved by more than 0.1 first, or the undo would prove nothing.
        ASSERT_FALSE(near(end->gtrs, drawn, 0.1f));
        ASSERT_TRUE(VN_historyUndoRedo(VN_UNDO));
        EXPECT_TRUE(near(end->gtrs, drawn));
    }
}
