/*
 * Records the motion of connected devices and checks the curves, the scene, the messages and the
 * undo history afterwards. Some tests call run(), which starts the driver programs, often small
 * shell scripts that the test has just written. Others create LiveConnections themselves and play
 * the device by setting the value of a channel in the setup. For these the order is start,
 * evaluate, recordMoment and keep, and an object that ends without keep puts the scene back.
 */
#include <algorithm>
#include <chrono>
#include <functional>
#include <sstream>
#include <string_view>

#include "core/anim/fcurve_types.h"
#include "core/channel/track.h"
#include "core/matter/render/rencontrol.h"
#include "core/model/history.h"
#include "editor/devices/channel.h"
#include "editor/devices/live_connections.h"
#include "platform/irix/clock.h"
#include "tests/editor/devices/channel_scene.h"
#include "tests/formula.h"
#include "tests/one_command.h"

// Runs without a display, which record from the current frame to the last one
class ChannelRunTest : public ChannelScene
{
  protected:
    void SetUp() override
    {
        ChannelScene::SetUp();
        VN_frameEnd = 16; // half a second
    }

    // Returns when the run is over, so curves and messages can be read right after it.
    static void run() { VN_chnFrameInput(VN_CHN_RUN_RECORD, /*blind=*/0); }

    // Compares a recording with `valueAt`, the value of the device at a time, which never decreases. Both ends of a
    // recording have the device's value of the nearest step.
    static void expectMotion(const fcurve &recorded, const std::function<float(float)> &valueAt,
                             float tolerance)
    {
        // The device's time begins at frame 1, so the time of that frame is subtracted from the
        // time of the key.
        const auto valueBeside = [&](int key) { return valueAt(recorded.keys[key].time - VN_frameToSec(1)); };
        // A key between the ends is compared with the device's value at its own time. The first
        // key may be as high as the value at the second one, and the last key as low as the value
        // at the one before it. This works as bounds only because valueAt never decreases. A
        // single key is compared with itself on both sides.
        for (int i = 0, last = recorded.nbKeys - 1; i <= last; ++i) {
            EXPECT_GT(recorded.keys[i].value, valueBeside(i > 0 && i == last ? i - 1 : i) - tolerance) << i;
            EXPECT_LT(recorded.keys[i].value, valueBeside(i == 0 && i < last ? 1 : i) + tolerance) << i;
        }
    }
};

TEST_F(ChannelRunTest, RecordsTheMotionOfADevice)
{
    addInstalled("recorded_motion");
    ASSERT_TRUE(connect("ball.rotz = CHN recorded_motion.turn"));
    ASSERT_TRUE(connect("ball.etrny = 2 * CHN recorded_motion.height + 1"));
    VN_historySetActive(1);
    // The run is one command, so that a single undo must take back both curves.
    const auto [turn, height] = inOneCommand([this] {
        run();
        return std::pair(ball->vrot.z, ball->trans.y);
    });
    EXPECT_NEAR(0, turn, 0.1f) << "the scene is at its first frame again";
    // The height of the device is 0 at the start, and the formula 2 * 0 + 1 makes 1 of it.
    EXPECT_NEAR(1, height, 0.1f);

    // The handle turns by 60 degrees in the first half second, beginning at frame 1, and rises by half a unit.
    const struct {
        int type;
        float first, rise;
    } expected[] = {{VN_FCV_MODEL_ROTATION_Z, 0, 120}, {VN_FCV_MODEL_TRANSLATION_Y, 1, 2}};
    // Sixty degrees in half a second are 120 per second. Half a unit in that time is 1 per second,
    // which the factor 2 of the formula makes 2, beginning at 1. The tolerance of a twentieth is
    // then 6 degrees and 0.1 units.
    for (const auto &[type, first, rise] : expected) {
        const fcurve *recorded = curve(type);
        ASSERT_TRUE(recorded) << said();
        EXPECT_GT(recorded->nbKeys, 2);
        expectMotion(
            *recorded, [=](float time) { return first + rise * time; }, rise / 20);
    }
    EXPECT_EQ("", names(VN_CHAP_EXPRESSIONS)) << "nothing of the run stays in the scene";
    EXPECT_EQ("", names(VN_CHAP_CHANNEL_DRIVERS));

    // Undo may remove the curve or only empty it, and the loop below accepts both.
    ASSERT_TRUE(VN_historyUndoRedo(VN_UNDO));
    for (const auto &[type, first, rise] : expected)
        EXPECT_TRUE(!curve(type) || curve(type)->nbKeys == 0) << type;
    EXPECT_EQ(0, ball->vrot.z);
    EXPECT_EQ(0, ball->trans.y);
    VN_historyDispose();
}

// The user has chosen a driver in another folder. Scenes don't store the folder. Of two drivers with the same name,
// each must be started in its own folder.
TEST_F(ChannelRunTest, StartsEachDriverWhereItWasChosen)
{
    const std::filesystem::path other = folder / "other";
    std::filesystem::create_directory(other);
    // The lever is the same program and description under another name, reached by links in the
    // second folder.
    for (const char *end : {"", ".drv"})
        std::filesystem::create_symlink(folder / (std::string("recorded_motion") + end),
                                        other / (std::string("lever") + end));
    // This program has the name of the first driver but fails at once. If the run looked for both
    // drivers in the folder that is set last, it would start this one and record no turn.
    writeFile("other/recorded_motion", "#!/bin/sh\nexit 1\n");
    addInstalled("recorded_motion");
    vn_chnSetFolder(other);
    addInstalled("lever");
    ASSERT_TRUE(connect("ball.rotz = CHN recorded_motion.turn"));
    ASSERT_TRUE(connect("ball.etrny = CHN lever.height"));
    for (const bool isLoaded : {false, true}) {
        // The second pass reads the setup back from a file, without describing the drivers again.
        // The failing program is removed before, so the current folder then has no recorded_motion
        // at all, and it must still be found in the first folder.
        if (isLoaded) {
            std::filesystem::remove(other / "recorded_motion");
            const std::string file = folder / "scene.chn";
            ASSERT_TRUE(VN_chnSetupSave(file.c_str()));
            ASSERT_TRUE(vn_chnReadSetup(file.c_str(), vn_vantChn, /*describe=*/false));
        }
        run();
        for (const int type : {VN_FCV_MODEL_ROTATION_Z, VN_FCV_MODEL_TRANSLATION_Y}) {
            fcurve *recorded = curve(type);
            ASSERT_TRUE(recorded) << said();
            EXPECT_GT(recorded->nbKeys, 2) << said();
            // Without this, the keys of the first pass would satisfy the checks of the second one.
            VN_fcurveRemoveAllKeys(recorded);
        }
    }
}

// Whatever a driver does, the run must end, the user must be told, and the values of other drivers must be kept.
TEST_F(ChannelRunTest, GoesOnWithoutDriversThatFail)
{
    // A row without a text gets no file, so that its program is missing. The others exit at once,
    // stay quiet or print without end, and none of them ever begins to work as a driver.
    struct {
        const char *name, *text, *expected;
    } const drivers[] = {
        {"missing", nullptr, "Cannot find 'missing' driver executable."},
        {"dead", "#!/bin/sh\nexit 1\n", "Cannot start 'dead' driver."},
        {"deaf", "#!/bin/sh\nexec sleep 1000\n", "Timed out waiting for 'deaf'."},
        {"chatty", "#!/bin/sh\nexec yes\n", "Timed out waiting for 'chatty'."},
    };
    for (const auto &row : drivers) {
        if (row.text)
            writeFile(row.name, row.text);
        *vn_vantChn = {};
        said().clear();
        add(driver(row.name, {"x"}));
        ASSERT_TRUE(connect(std::string("ball.etrnx = CHN ") + row.name + ".x"));
        // The short limit stays set for the rows that follow, so those that must time out come
        // last. With it, a slow start of the dead driver could be taken for a timeout.
        if (std::string_view(row.expected).starts_with("Timed out"))
            setenv("VN_DRIVER_TIMEOUT", "1", 1);
        run();
        EXPECT_NE(std::string::npos, said().find(row.expected)) << row.name << ": " << said();
        EXPECT_EQ(nullptr, curve(VN_FCV_MODEL_TRANSLATION_X)) << row.name;
    }
}

// These drivers fail after a while. The movement before that must be kept.
TEST_F(ChannelRunTest, KeepsWhatADriverGaveBeforeItFailed)
{
    // The names are also the arguments of failing_driver, which choose the way in which it fails.
    struct {
        const char *name, *expected;
    } const drivers[] = {
        {"dies", "Driver dies died"},           {"stops", "Driver stops doesn't answer"},
        {"scribbles", "Driver scribbles died"}, {"wrecks", "Driver wrecks has written over what it shares"},
        {"cuts", "Driver cuts died"},
    };
    VN_frameEnd = 1000; // none lives as long
    for (const auto &row : drivers) {
        // Because of exec, the program takes the place of the shell. The signals that it raises
        // then hit the very process that was started, and no shell is left waiting for it.
        writeFile(row.name, "#!/bin/sh\nexec " + built("failing_driver") + " " + row.name + "\n");
        *vn_vantChn = {};
        said().clear();
        add(driver(row.name, {"turn"}));
        vn_vantChn->drivers[0].runMode = VN_CHN_SYNCED;
        ASSERT_TRUE(connect(std::string("ball.rotz = CHN ") + row.name + ".turn"));
        run();
        EXPECT_NE(std::string::npos, said().find(row.expected)) << row.name << ": " << said();

        fcurve *turn = curve(VN_FCV_MODEL_ROTATION_Z);
        ASSERT_TRUE(turn) << row.name << ": " << said();
        EXPECT_GT(turn->nbKeys, 2) << row.name;
        // The program sends the number of its step, which is 10 at most when it ends. The bytes
        // that some variants write over the shared values would read as NaN, which fails both
        // comparisons, so this also shows that no such value was recorded.
        for (int i = 0; i < turn->nbKeys; ++i)
            EXPECT_TRUE(turn->keys[i].value >= 0 && turn->keys[i].value < 11)
                << turn->keys[i].value << " " << row.name;
        // The rows use the same ball, so each must begin with an empty curve for its count of keys
        // to mean anything.
        VN_fcurveRemoveAllKeys(turn);
    }
}

// A delay on a busy machine must not end the run.
TEST_F(ChannelRunTest, GoesOnWithADriverThatWasHeldUp)
{
    // The 99 frames after the first last 3.3 seconds, longer than the two seconds for which the
    // driver sleeps, so there is time left for it to go on.
    VN_frameEnd = 100;
    writeFile("held", "#!/bin/sh\nexec " + built("failing_driver") + " held\n");
    add(driver("held", {"turn"}));
    vn_vantChn->drivers[0].runMode = VN_CHN_SYNCED;
    ASSERT_TRUE(connect("ball.rotz = CHN held.turn"));
    run();
    EXPECT_EQ(std::string::npos, said().find("Driver held")) << said();
    const fcurve *turn = curve(VN_FCV_MODEL_ROTATION_Z);
    ASSERT_TRUE(turn) << said();
    // The driver sends 2 just before it sleeps, so a greater value must have come after the delay.
    EXPECT_GT(turn->keys[turn->nbKeys - 1].value, 2);
}

// Sends a value from the scene to a device and back. The height 7 goes out by "there", the program
// returns it by "back", and it arrives in the X coordinate. The number of the take reaches the
// program through the shared memory and comes back by "take".
TEST_F(ChannelRunTest, MovesDevicesByTheScene)
{
    writeFile("mirrors", "#!/bin/sh\nexec " + built("failing_driver") + " mirrors\n");
    _vn_ChnDrv mirror = driver("mirrors", {"back", "there", "take"});
    mirror.dofs[1].type = VN_CHN_OUTPUT;
    mirror.runMode = VN_CHN_SYNCED;
    add(mirror);
    ball->trans.y = 7;
    ASSERT_TRUE(connect("CHN mirrors.there = ball.etrny"));
    ASSERT_TRUE(connect("ball.etrnx = CHN mirrors.back"));
    ASSERT_TRUE(connect("ball.etrnz = CHN mirrors.take"));
    vn_vantChn->takeNumber = 4;
    run();
    const fcurve *back = curve(VN_FCV_MODEL_TRANSLATION_X), *take = curve(VN_FCV_MODEL_TRANSLATION_Z);
    ASSERT_TRUE(back && take) << said();
    // The value has to make its way to the program and back first, so the last key is compared and
    // not the first.
    EXPECT_EQ(7, back->keys[back->nbKeys - 1].value);
    EXPECT_EQ(4, take->keys[take->nbKeys - 1].value);
}

// Formulas stay active when the keys are played, so the keys must not contain what they add.
TEST_F(ChannelRunTest, LeavesOutWhatFormulasAdd)
{
    addInstalled("recorded_motion");
    // The factor 0 makes the device's part a constant 10, whatever the height is, but still needs
    // the driver.
    ASSERT_TRUE(connect("ball.etrny = 10 + 0 * CHN recorded_motion.height"));
    addFormula("ball.etrny += 3");
    run();
    at(5);
    // The keys must have 10, to which the formula adds 3 when they are played. If the 13 that was
    // shown had been recorded, this would be 16.
    EXPECT_FLOAT_EQ(13, ball->trans.y);
    VN_edRemoveElemExpressions(dict, vn_elementOf(ball), chapter(VN_CHAP_MODELS), vn_elementOf(ball)->index);
}

// The user's value is 1 and the formula shows it as 4. During the run the dial replaces the 1 by
// 7, which is shown as 10. Afterwards the 1 must come back, and not the 4 that was shown, as the
// formula would make 7 of that.
TEST_F(ChannelRunTest, GivesBackWhatTheUserSetBesideAFormula)
{
    add(driver("dial", {"a"}));
    ASSERT_TRUE(connect("ball.etrny = CHN dial.a"));
    addFormula("ball.etrny += 3");
    ball->trans.y = 1;
    at(5);
    inOneCommand([&] {
        LiveConnections live(*vn_vantChn);
        ASSERT_TRUE(live.start());
        // The dial has no program. LiveConnections takes the value from the setup, so the test
        // acts as the device by setting it here.
        vn_vantChn->drivers[0].dofs[0].value = 7;
        at(5);
        EXPECT_EQ(10, ball->trans.y);
    });
    at(5);
    EXPECT_EQ(4, ball->trans.y);
    VN_edRemoveElemExpressions(dict, vn_elementOf(ball), chapter(VN_CHAP_MODELS), vn_elementOf(ball)->index);
}

// The late driver sends nothing in its first five steps, the hushed one nothing after them. In
// both cases the recording must reach from the first frame to the last, and replace the old keys
// between them.
TEST_F(ChannelRunTest, RecordsWhatIsShownWhileTheDeviceIsSilent)
{
    const struct {
        const char *name, *target;
        int type;
    } rows[] = {{"late", "ball.etrnx", VN_FCV_MODEL_TRANSLATION_X},
                {"hushed", "ball.etrny", VN_FCV_MODEL_TRANSLATION_Y}};
    const float first = VN_frameToSec(1), last = VN_frameToSec(16);
    for (const auto &[name, target, type] : rows) {
        SCOPED_TRACE(name);
        writeFile(name, "#!/bin/sh\nexec " + built("failing_driver") + " " + name + "\n");
        *vn_vantChn = {};
        add(driver(name, {"way"}));
        vn_vantChn->drivers[0].runMode = VN_CHN_SYNCED;
        ASSERT_TRUE(connect(std::string(target) + " = CHN " + name + ".way"));
        // The value 1000 marks the old keys. Four of them lie within the run, at its ends and
        // close to them, and must go. The one at 2 seconds is after the run, which ends at about
        // 0.53 seconds, and must stay.
        const fcurve *curve =
            animate(ball, type,
                    {{first, 1000}, {first + 0.02f, 1000}, {last - 0.02f, 1000}, {last, 1000}, {2, 1000}});
        run();
        ASSERT_GT(curve->nbKeys, 3) << said();
        EXPECT_NEAR(first, curve->keys[0].time, 0.01f);
        // The last key is the old one at 2 seconds, so the recording ends with the one before it.
        EXPECT_NEAR(last, curve->keys[curve->nbKeys - 2].time, 0.01f);
        // Both sides must agree: the key at 2 seconds still has 1000, and no other key has it.
        for (int i = 0; i < curve->nbKeys; ++i)
            EXPECT_EQ(curve->keys[i].time == 2, curve->keys[i].value == 1000) << curve->keys[i].time;
    }
}

// A device that sends nothing must not set anything to 0.
TEST_F(ChannelRunTest, LeavesAloneWhatASilentDeviceWouldDrive)
{
    writeFile("mute", "#!/bin/sh\nexec " + built("failing_driver") + " mute\n");
    add(driver("mute", {"way"}));
    vn_vantChn->drivers[0].runMode = VN_CHN_SYNCED;
    ASSERT_TRUE(connect("ball.etrnx = CHN mute.way"));
    ASSERT_TRUE(connect("ball.etrny = CHN mute.way"));
    // These keys lie within the time of the run, so a recording would replace them. The Y
    // coordinate has no curve, so there the value set by hand must stay and no curve may appear.
    const fcurve *keyed = animate(ball, VN_FCV_MODEL_TRANSLATION_X, {{0.1f, 5}, {0.2f, 6}, {0.3f, 7}});
    ball->trans.y = 3;
    run();
    ASSERT_EQ(3, keyed->nbKeys) << said();
    EXPECT_EQ(6, keyed->keys[1].value);
    EXPECT_EQ(3, ball->trans.y);
    EXPECT_EQ(nullptr, curve(VN_FCV_MODEL_TRANSLATION_Y));
    EXPECT_NE(std::string::npos, said().find("Nothing came from mute.way")) << said();
}

// Without a display there is no mouse.
TEST_F(ChannelRunTest, TellsWhyADeviceGivesUp)
{
    addInstalled("mouse");
    ASSERT_TRUE(connect("ball.etrnx = CHN mouse.x"));
    const char *display = getenv("DISPLAY");
    // The text is copied because the pointer from getenv needn't stay valid once the variable is
    // removed.
    const std::string former = display ? display : "";
    unsetenv("DISPLAY");
    run();
    // A variable that wasn't set stays unset, as an empty one would be something else for the
    // programs started later.
    if (display)
        setenv("DISPLAY", former.c_str(), 1);
    EXPECT_NE(std::string::npos, said().find("from mouse driver: It finds no screen")) << said();
    EXPECT_EQ(nullptr, curve(VN_FCV_MODEL_TRANSLATION_X));
}

// The device hasn't sent anything since the last step, as slow devices do.
TEST_F(ChannelRunTest, SetsKeysOfSingleFrames)
{
    // The new key falls between these two, so it must become number 1, and both neighbours must
    // stay.
    fcurve *height = animate(ball, VN_FCV_MODEL_TRANSLATION_Y, {{0.1f, 5}, {0.5f, 5}});
    add(driver("dial", {"a"}));
    ASSERT_TRUE(connect("ball.etrny = CHN dial.a"));
    {
        LiveConnections live(*vn_vantChn);
        ASSERT_TRUE(live.start());
        vn_vantChn->drivers[0].dofs[0].value = 3;
        // The order matters: evaluate brings the value of the dial into the scene, recordMoment
        // takes it from there as a key, and keep makes it last beyond the end of the block.
        live.evaluate(0.3f);
        live.recordMoment(0.3f);
        live.keep();
    }
    ASSERT_EQ(3, height->nbKeys) << "the others stay";
    EXPECT_FLOAT_EQ(0.3f, height->keys[1].time);
    EXPECT_EQ(3, height->keys[1].value);
}

// The height of the ball is animated, its position along X was set by the user.
TEST_F(ChannelRunTest, ALiveRunIsUndoneBesideAnAnimatedCoordinate)
{
    animate(ball, VN_FCV_MODEL_TRANSLATION_Y, {{0, 0}, {1, 30}});
    add(driver("dial", {"a"}));
    ASSERT_TRUE(connect("ball.etrnx = CHN dial.a"));
    VN_historySetActive(1);
    const auto command = [](const std::function<void()> &act) {
        vn_historyBeginCommand("Test");
        act();
        vn_historyEndCommand();
    };
    // This earlier command must survive the undo below, which may take back only the live run.
    command([this] { ball->scal.x = 2; });
    // The scene is played outside of any command, so the height changes without the history being
    // told. The loop ends with frame 10 as the current one, where the live run then takes place.
    for (VN_frameCurrent = 1; VN_frameCurrent < 10; ++VN_frameCurrent)
        VN_sceneUpdate(VN_frameToSec(VN_frameCurrent));
    command([] {
        LiveConnections live(*vn_vantChn);
        ASSERT_TRUE(live.start());
        vn_vantChn->drivers[0].dofs[0].value = 3;
        live.evaluate(VN_frameToSec(VN_frameCurrent));
        live.keep();
    });
    const float height = ball->trans.y;
    ASSERT_EQ(3, ball->trans.x);
    ASSERT_TRUE(VN_historyUndoRedo(VN_UNDO));
    EXPECT_EQ(0, ball->trans.x);
    // Undo must not bring back a height from before the scene was played, as that would not fit
    // the current frame.
    EXPECT_EQ(height, ball->trans.y);
    EXPECT_EQ(2, ball->scal.x) << "the command before stays";
    VN_historyDispose();
}

// The dial keeps its initial value, which hides the ball by way of nvisib. The first pass keeps
// the run, so undo must show the ball again. The second one doesn't keep it, so the ball is
// visible at once and there is nothing to undo.
TEST_F(ChannelRunTest, UndoShowsAgainWhatADeviceHid)
{
    add(driver("dial", {"a"}));
    ASSERT_TRUE(connect("ball.nvisib = CHN dial.a"));
    VN_historySetActive(1);
    for (const bool hides : {true, false}) {
        vn_historyBeginCommand("Record");
        {
            // The block ends the run before the command ends, so that what its destructor puts
            // back still belongs to the command.
            LiveConnections live(*vn_vantChn);
            ASSERT_TRUE(live.start());
            live.evaluate(1);
            live.recordMoment(1);
            if (hides)
                live.keep();
        }
        vn_historyEndCommand();
        EXPECT_EQ(hides ? VN_SHOW_HIDDEN : VN_SHOW_VISIBLE, nodeOf(ball)->display);
        EXPECT_EQ(hides, VN_historyUndoRedo(VN_UNDO) == 1) << "a run that keeps nothing is no step";
        EXPECT_EQ(VN_SHOW_VISIBLE, nodeOf(ball)->display);
    }
    VN_historyDispose();
}

// A step takes a third of a second here, while the device measures each millisecond.
TEST_F(ChannelRunTest, RefinesWithWhatTheDeviceMeasuredBetweenTheSteps)
{
    VN_frameEnd = 46; // a second and a half
    addInstalled("recorded_motion");
    vn_vantChn->drivers[0].runMode = VN_CHN_FREE;
    add(driver("dial", {"a"}));
    // The dial has no program, so the run must not try to start a driver that is switched off.
    vn_vantChn->drivers[1].on = false;
    ASSERT_TRUE(connect("ball.rotz = CHN recorded_motion.turn"));
    // These two keys are at the very ends of the run and must be replaced, as 999 is far outside
    // of the expected motion.
    animate(ball, VN_FCV_MODEL_ROTATION_Z, {{VN_frameToSec(1), 999}, {VN_frameToSec(VN_frameEnd), 999}});
    // The time is real, but each wait lasts 0.3 seconds, however short the one asked for is. A run
    // of 1.5 seconds then has about five steps, so the more than ten keys expected below can't
    // come from the steps alone.
    const irix::Clock former = irix::setClock(
        {[] {
             return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch())
                 .count();
         },
         [](double) { usleep(300000); }});
    run();
    irix::setClock(former);

    fcurve *turn = curve(VN_FCV_MODEL_ROTATION_Z);
    ASSERT_TRUE(turn) << said();
    EXPECT_GT(turn->nbKeys, 10);
    // The handle turns by 120 degrees per second at first and by 240 after half a second. Both
    // lines give 60 there, and at one second the second one gives 180.
    expectMotion(
        *turn, [](float time) { return std::max(120 * time, 240 * time - 60); }, 12);
}

TEST_F(ChannelRunTest, ReadsWhatDriversKeptUpToWhereItIsDamaged)
{
    struct {
        const char *text;
        bool isWhole;
        const char *expected;
    } const files[] = {
        {"1\nDOF 1 5\n-123.456 -123.456\n7 0.5\n6 0.25\n-123.456 -123.456\n8 1\n", true,
         "b 6@0.25 7@0.5 | 8@1 |"},
        {"2\nDOF 0 0\nDOF 1 2\n-123.456 -123.456\nnan 1\n", true, "a b |"},
        {"1\nDOF 0 2\n5 1\n-123.456 -123.456\n", true, "a |"}, // before any recording
        {"1\nDOF 2 1\n1 1\n", false, ""},
        {"1\nDOF -1 1\n1 1\n", false, ""},
        {"1\nDOF 0 2000000000\n-123.456 -123.456\n4 2\n", false, "a 4@2 |"},
        {"", false, ""},
    };
    // The channels that are read point to these entries, so the vector must stay unchanged while
    // their names are used. With two entries, only the indexes 0 and 1 are valid.
    std::vector<_vn_ChnDof> dofs = driver("", {"a", "b"}).dofs;
    for (const auto &file : files) {
        writeFile("kept", file.text);
        std::vector<KeptChannel> kept;
        // A damaged file gives false, but what was read before the damage is kept. The row that
        // announces 2000000000 lines and has two still gives its one sample, 4 at 2 seconds.
        EXPECT_EQ(file.isWhole, vn_chnReadKept(folder / "kept", &dofs, &kept)) << file.text;
        std::ostringstream read;
        for (const KeptChannel &channel : kept) {
            // Writes the name of the channel, then its samples as value@time, and a bar after each
            // pass, so that a pass without samples can be seen too.
            read << (read.str().empty() ? "" : " ") << channel.dof->name;
            for (const auto &pass : channel.passes) {
                for (const ChannelSample &each : pass)
                    read << " " << each.value << "@" << each.time;
                read << " |";
            }
        }
        EXPECT_EQ(file.expected, read.str()) << file.text;
    }
}

// What was recorded for the ball must stay when the box is driven.
TEST_F(ChannelRunTest, GoesOnWithTheObjectsThatAreSelectedNow)
{
    const TemporaryValue keepNames(VN_uniqueNameFlag, 0);
    __VN_Model *box = shown("box");
    add(driver("dial", {"a"}));
    ASSERT_TRUE(connect("ball.etrnx = CHN dial.a"));
    ASSERT_TRUE(connect("box.etrnx = CHN dial.a"));
    {
        LiveConnections live(*vn_vantChn);
        ASSERT_TRUE(live.start());
        // The reference stays valid because no driver is added to or removed from the setup during
        // the run.
        float &dial = vn_vantChn->drivers[0].dofs[0].value;
        dial = 3;
        live.evaluate(0.3f);
        live.recordMoment(0.3f);
        selectOnly(nodeOf(box));
        // From here on the dial drives the box. The ball was recorded with 3 and must not get the
        // 4 that follows.
        EXPECT_TRUE(live.followSelection());
        dial = 4;
        live.evaluate(0.5f);
        live.recordMoment(0.5f);
        selectOnly(nullptr);
        // With nothing selected there is nothing to drive, which is told to the user. What was
        // recorded for both objects can still be kept.
        EXPECT_FALSE(live.followSelection());
        EXPECT_NE(std::string::npos, said().find("No valid channel items"));
        live.keep();
    }
    const fcurve *first = curve(VN_FCV_MODEL_TRANSLATION_X);
    // The helper reads the curves of whatever ball points to, so this makes it look at the box.
    ball = box;
    const fcurve *second = curve(VN_FCV_MODEL_TRANSLATION_X);
    ASSERT_TRUE(first && second);
    // One key for each object shows that the ball wasn't recorded after the change, nor the box
    // before it.
    ASSERT_EQ(1, first->nbKeys);
    EXPECT_EQ(3, first->keys[0].value);
    ASSERT_EQ(1, second->nbKeys);
    EXPECT_EQ(4, second->keys[0].value);
    EXPECT_EQ("", names(VN_CHAP_EXPRESSIONS));
}

// The program of a device can serve several machines, or pass its data on to another one.
TEST_F(ChannelRunTest, TellsDriversWhereTheyWork)
{
    // The registry is the text of told.brd beside the driver, with a title, a switch and a port,
    // and null means that there is no such file. A local driver passes its data on only if the
    // switch is on, while one that listens does so even if it is off. A wrong title makes the file
    // count for nothing. The last row has no remote directory, so the driver's own folder is named
    // instead.
    struct {
        VN_ChnRemote remote;
        const char *registry;
        std::string expected, remoteDirectory = "there";
    } const rows[] = {
        {VN_CHN_LOCAL, nullptr, "-VN_RUN"},
        {VN_CHN_LOCAL, "VANT-BROADCAST\noff\n5000\n", "-VN_RUN"},
        {VN_CHN_LOCAL, "VANT-BROADCAST\non\n5000\n", "-VN_RUN -mode BROAD_LOCAL 5000"},
        {VN_CHN_LOCAL, "something else\non\n5000\n", "-VN_RUN"},
        {VN_CHN_BROADCAST, "VANT-BROADCAST\noff\n5000\n", "-VN_RUN -mode LISTEN localhost 5000"},
        {VN_CHN_BROADCAST, nullptr, "-VN_RUN"},
        {VN_CHN_OTHER_MACHINE, nullptr,
         "-VN_RUN -mode LOCAL_SERVER localhost 1125 _DATA speed 3 _END tcp there/ told"},
        {VN_CHN_OTHER_MACHINE, nullptr,
         "-VN_RUN -mode LOCAL_SERVER localhost 1125 _DATA speed 3 _END tcp " + folder.string() + "/ told",
         ""},
    };
    // The parameters of the driver come in a file, whose name is the sixth argument. The script
    // puts the content in place of the name, so that the expected text needs no path, and writes
    // all arguments to a file as one line. Then it becomes a real driver, so that the run can go
    // on normally.
    writeFile("told",
              "#!/bin/sh\n[ -f \"$6\" ] && p=$(cat \"$6\") && set -- $1 $2 $3 $4 $5 $p $7 $8 $9\necho $* > " +
                  (folder / "arguments").string() + "\nexec " + (folder / "recorded_motion").string() + "\n");
    // A few frames are enough, as only the start of the program matters here.
    VN_frameEnd = 3;
    for (const auto &row : rows) {
        // The file of the row before must not be found by a row that has none.
        std::filesystem::remove(folder / "told.brd");
        if (row.registry)
            writeFile("told.brd", row.registry);
        *vn_vantChn = {};
        _vn_ChnDrv told = driver("told", {"turn"});
        told.remote = row.remote;
        told.remoteHost = "localhost";
        told.remoteDirectory = row.remoteDirectory;
        told.parameters = "_DATA\nspeed 3\n_END\n";
        add(told);
        ASSERT_TRUE(connect("ball.rotz = CHN told.turn"));
        run();
        std::string arguments;
        std::getline(std::ifstream(folder / "arguments"), arguments);
        EXPECT_EQ(row.expected, arguments) << said();
    }
}

// Settings of the scene have no node that could be selected.
TEST_F(ChannelRunTest, DrivesSettingsOfTheScene)
{
    const int stage =
        VN_elemdictAddElem(vn_currentDict(), chapters::scenes, vn_dbListNodeNamed(nullptr, "stage"));
    VN_defaultControl.fade.fdstrt = 20;
    add(driver("dial", {"a"}));
    ASSERT_TRUE(connect("SCENE stage.fdstrt = 2 * CHN dial.a")) << said();
    // An empty selection ends a run that drives objects, but start must succeed here, because the
    // target is a setting and not an object.
    selectOnly(nullptr);
    {
        LiveConnections live(*vn_vantChn);
        ASSERT_TRUE(live.start()) << said();
        vn_vantChn->drivers[0].dofs[0].value = 3;
        live.evaluate(0.3f);
        // Twice the dial's 3 gives 6, which takes the place of the 20 set above.
        EXPECT_EQ(6, VN_defaultControl.fade.fdstrt);
        live.recordMoment(0.3f);
        live.keep();
    }
    EXPECT_EQ("SCENE stage.fdstrt = 2 * CHN dial.a|", formulas());
    int relation, group, found;
    const VN_FcvAccessInfo any = {};
    const fcurve *recorded =
        VN_edElementStaticFcvGet(VN_elemdictGetElem(vn_currentDict(), chapters::scenes, stage),
                                 VN_FCV_FADE_START, &any, &relation, &group, nullptr, &found);
    ASSERT_TRUE(recorded) << said();
    ASSERT_EQ(1, recorded->nbKeys);
    EXPECT_EQ(6, recorded->keys[0].value);
    // This setting is global, so the recorded 6 must not be left in it.
    VN_defaultControl.fade.fdstrt = 20;
}

// While the user plays the scene, it must look as without devices.
TEST_F(ChannelRunTest, RestsWhileTheSceneIsPlayed)
{
    animate(ball, VN_FCV_MODEL_TRANSLATION_Y, {{0.1f, 5}, {0.5f, 5}});
    add(driver("dial", {"a"}));
    ASSERT_TRUE(connect("ball.etrny = CHN dial.a"));
    LiveConnections live(*vn_vantChn);
    ASSERT_TRUE(live.start());
    vn_vantChn->drivers[0].dofs[0].value = 3;
    // The dial gives 3 and the curve 5. The live value is shown first, then the run is paused and
    // the curve shows through, and after it is resumed the device drives the ball again.
    for (const float height : {3.0f, 5.0f, 3.0f}) {
        live.evaluate(0.3f);
        EXPECT_EQ(height, ball->trans.y);
        // After a 3 the run was active and is paused, after the 5 it was paused and is resumed.
        height == 3 ? live.pause() : live.resume();
    }
}

// As when the user ends the run with Escape
TEST_F(ChannelRunTest, RestoresTheSceneWhenNothingIsKept)
{
    ball->trans.x = 2;
    add(driver("dial", {"a"}));
    ASSERT_TRUE(connect("ball.etrnx = CHN dial.a"));
    {
        LiveConnections live(*vn_vantChn);
        ASSERT_TRUE(live.start());
        vn_vantChn->drivers[0].dofs[0].value = 3;
        // The moment is recorded but keep is never called, so the end of the block must drop the
        // key as well as put back the 2.
        live.evaluate(0.3f);
        EXPECT_FLOAT_EQ(3, ball->trans.x);
        live.recordMoment(0.3f);
    }
    EXPECT_FLOAT_EQ(2, ball->trans.x);
    EXPECT_EQ(nullptr, curve(VN_FCV_MODEL_TRANSLATION_X));
}
