/*
 * Records the values of devices into curves of a ball and checks the keys, the messages and the
 * time taken. A test adds a driver, connects one of its values to a property of the ball by an
 * expression, and run() records up to the last frame. The drivers are installed programs or shell
 * scripts written on the spot. Where a test goes through a table, its rows share the ball, so
 * channels and messages are emptied for each row. The last test takes the steps of a run by hand.
 */
#include <chrono>

#include "core/channel/live_connections.h"
#include "tests/channel/channel_scene.h"

// Runs without a screen: they record from the current frame to the last one.
class ChannelRunTest : public ChannelScene
{
  protected:
    void SetUp() override
    {
        ChannelScene::SetUp();
        VN_frameEnd = 16; // half a second
    }

    static double run()
    {
        const auto begun = std::chrono::steady_clock::now();
        VN_chnFrameInput(VN_CHN_RUN_RECORD, 0);
        return std::chrono::duration<double>(std::chrono::steady_clock::now() - begun).count();
    }
};

TEST_F(ChannelRunTest, RecordsTheMotionOfADevice)
{
    addInstalled("recorded_motion");
    ASSERT_TRUE(connect("ball.rotz = CHN recorded_motion.turn"));
    ASSERT_TRUE(connect("ball.etrny = 2 * CHN recorded_motion.height + 1"));
    run();

    fcurve *turn = curve(VN_FCV_MODEL_ROTATION_Z);
    ASSERT_TRUE(turn) << said();
    EXPECT_GT(turn->nbKeys, 8);
    // The handle turns 60 degrees in the first half second, from frame 1 on, and goes up by half a unit.
    for (const int frame : {6, 10, 14}) {
        // That is 120 degrees and one unit a second. Frame 6 comes 5/30 = 0.17 s after frame 1, so
        // the ball has turned 20 degrees, and the expression makes 2 * 0.17 + 1 = 1.33 of the
        // height.
        const float since = VN_frameToSec(frame) - VN_frameToSec(1);
        at(float(frame));
        EXPECT_NEAR(120 * since, ball->vrot.z * 180 / M_PI, 1.0) << frame;
        EXPECT_NEAR(1 + 2 * since, ball->trans.y, 0.05) << frame;
    }
    EXPECT_EQ("", names(VN_CHAP_EXPRESSIONS)) << "nothing of the run stays in the scene";
    EXPECT_EQ("", names(VN_CHAP_CHANNEL_DRIVERS));
}

// Whatever a driver does, the run ends in time, the user is told, and what the others gave is kept.
TEST_F(ChannelRunTest, GoesOnWithoutDriversThatFail)
{
    struct {
        const char *name, *text, *expected;
    } const drivers[] = {
        {"missing", nullptr, "Cannot find 'missing' driver executable."},
        {"dead", "#!/bin/sh\nexit 1\n", "Cannot start 'dead' driver."},
        {"deaf", "#!/bin/sh\nexec sleep 100\n", "Timed out waiting for 'deaf'."},
        {"chatty", "#!/bin/sh\nexec yes\n", "Timed out waiting for 'chatty'."},
    };
    // The scripts 'deaf' and 'chatty' don't end by themselves in time, so the run depends on this
    // limit to give them up.
    setenv("VN_DRIVER_TIMEOUT", "1", 1);
    for (const auto &row : drivers) {
        if (row.text)
            put(row.name, row.text);
        *vn_vantChn = {};
        said().clear();
        add(driver(row.name, {"x"}));
        ASSERT_TRUE(connect(std::string("ball.etrnx = CHN ") + row.name + ".x"));
        EXPECT_LT(run(), 5) << row.name;
        EXPECT_NE(std::string::npos, said().find(row.expected)) << row.name << ": " << said();
        EXPECT_EQ(nullptr, curve(VN_FCV_MODEL_TRANSLATION_X)) << row.name;
    }
    unsetenv("VN_DRIVER_TIMEOUT");
}

// These begin well. The motion is kept up to where they fail.
TEST_F(ChannelRunTest, KeepsWhatADriverGaveBeforeItFailed)
{
    // The first two scripts let this program go on for 0.25 s, about half of the recording, before
    // the signal comes.
    const std::string motion = folder / "recorded_motion";
    struct {
        const char *name;
        std::string text, expected;
    } const drivers[] = {
        {"killed", "exec timeout -s KILL 0.25 " + motion, "Driver killed died"},
        {"stopped", "exec timeout -s STOP 0.25 " + motion, "Driver stopped doesn't answer"},
        {"scribbler",
         "(for i in 1 2 3 4 5 6 7 8 9; do sleep 0.02; head -c 20000 /dev/zero | tr '\\0' '\\377' |"
         " dd of=\"$VN_CHNL_ARENA_NAME\" bs=604 seek=1 conv=notrunc; done) >/dev/null 2>&1 &\nexec " +
             motion,
         ""},
    };
    for (const auto &row : drivers) {
        put(row.name, "#!/bin/sh\n" + row.text + "\n");
        *vn_vantChn = {};
        said().clear();
        add(driver(row.name, {"turn"}));
        ASSERT_TRUE(connect(std::string("ball.rotz = CHN ") + row.name + ".turn"));
        EXPECT_LT(run(), 4) << row.name;
        EXPECT_NE(std::string::npos, said().find(row.expected)) << row.name << ": " << said();

        fcurve *turn = curve(VN_FCV_MODEL_ROTATION_Z);
        ASSERT_TRUE(turn) << row.name << ": " << said();
        EXPECT_GT(turn->nbKeys, 2) << row.name;
        // The whole turn is 60 degrees, so 70 leaves some room. The bytes of the scribbler are NaN
        // when read as floats, and NaN fails both comparisons, so such a key would be noticed.
        for (int i = 0; i < turn->nbKeys; ++i)
            EXPECT_TRUE(turn->keys[i].value >= 0 && turn->keys[i].value < 70) << row.name;
        // The next row records into the same curve, and keys left here would be counted for its
        // driver.
        VN_fcurveRemoveAllKeys(turn);
    }
}

// Here there is no screen on which a mouse could be.
TEST_F(ChannelRunTest, TellsWhyADeviceGivesUp)
{
    addInstalled("mouse");
    ASSERT_TRUE(connect("ball.etrnx = CHN mouse.x"));
    const char *display = getenv("DISPLAY");
    // Copied, since the text behind the pointer may be gone once the variable is removed.
    // Afterwards the pointer only tells whether there was one.
    const std::string former = display ? display : "";
    unsetenv("DISPLAY");
    EXPECT_LT(run(), 3);
    // Where the variable was missing it stays so, since an empty one isn't the same as none.
    if (display)
        setenv("DISPLAY", former.c_str(), 1);
    EXPECT_NE(std::string::npos, said().find("from mouse driver: It finds no screen")) << said();
    EXPECT_EQ(nullptr, curve(VN_FCV_MODEL_TRANSLATION_X));
}

// A slow device has told nothing new since the step before.
TEST_F(ChannelRunTest, SetsKeysOfSingleFrames)
{
    fcurve *height = animate(ball, VN_FCV_MODEL_TRANSLATION_Y, {{0.1f, 5}, {0.5f, 5}});
    add(driver("dial", {"a"}));
    ASSERT_TRUE(connect("ball.etrny = CHN dial.a"));
    {
        LiveConnections live(*vn_vantChn);
        ASSERT_TRUE(live.start());
        // Written by hand in place of a driver program. The expression has to be evaluated before
        // its result can become a key.
        vn_vantChn->drivers[0].dofs[0].value = 3;
        live.evaluate(0.3f);
        live.setKeys(0.3f);
        live.keep();
    }
    ASSERT_EQ(3, height->nbKeys) << "the others stay";
    // The new key lies between those at 0.1 s and 0.5 s, hence the index 1.
    EXPECT_FLOAT_EQ(0.3f, height->keys[1].time);
    EXPECT_EQ(3, height->keys[1].value);
}
