// Commands of the Motion module on selected objects

#include <math.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <functional>

#include "core/anim/expression.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/path.h"
#include "core/anim/path/path_item.h"
#include "core/anim/savekey.h"
#include "core/database/listnode.h"
#include "core/database/playctrl.h"
#include "core/deform/shape.h"
#include "core/deform/wave/wave_ripple.h"
#include "core/deform/wave/wave_text.h"
#include "core/geometry/spline.h"
#include "core/matter/appearance_copy.h"
#include "core/matter/camera.h"
#include "core/matter/light_types.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/model/history.h"
#include "core/model/transform.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "dialogs/browser.h"
#include "dialogs/play_control.h"
#include "dialogs/plot_confirmation.h"
#include "dialogs/sequence_offset_and_scale.h"
#include "editor/anim/dialogs.h"
#include "editor/anim/key_view.h"
#include "editor/fcurve_editor.h"
#include "editor/motion/commands.h"
#include "editor/motion/paths.h"
#include "editor/ui/module/client.h"
#include "platform/gl/gl.h"
#include "tests/anim/item_scene.h"
#include "tests/database/sample_models.h"
#include "tests/editor/dialog_user.h"
#include "tests/folder.h"
#include "tests/formula.h"
#include "tests/one_command.h"

// Runs commands of the Motion module on items that ItemScene shows, as a user would: select an
// item, send the event of a menu or fill in a dialog, then look at the keys, the scene or the
// messages. Commands that are to be undone must run inside OneCommand or inOneCommand, which make
// their changes one step of the history.
class MotionCommands : public ItemScene
{
  protected:
    void TearDown() override
    {
        VN_historyDispose();
        // These settings are global and the play control dialog changes them, so the next test
        // would start with another rate.
        VN_frameRate = 30;
        VN_frameStep = 1;
        VN_stepAdaptive = 0;
        ItemScene::TearDown();
    }

    static VN_Event choice(int menu, int entry)
    {
        // Commands read the menu from value and the entry in it from code.
        VN_Event event = {};
        event.type = VN_EVENT_MENU;
        event.value = menu;
        event.code = entry;
        return event;
    }
    static void saveKeys(int menu, int entry)
    {
        VN_Event event = choice(menu, entry);
        // Lives until the end of the function, so all keys that the command saves are undone
        // together.
        const OneCommand command;
        vn_saveKeys(&event);
    }
    static void place(__VN_Model *model, VN_Vector to)
    {
        VN_modelSetTranslation(model, &to, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    }

    // Returns the messages for the user.
    static std::string toldBy(const std::function<void()> &command, std::deque<DialogUser::Action> dialog)
    {
        PresentUser user;
        // One dialog is expected, and its actions are carried out in their order.
        user.dialogs = {std::move(dialog)};
        VN_statusInitPath();
        VN_statusOpenFile();
        command();
        // The log must be closed before it is read, or the last messages might still be in a
        // buffer.
        vn_statusCloseFile();
        std::ifstream log(vn_statusPath());
        const std::string said{std::istreambuf_iterator<char>(log), {}};
        VN_statusDeleteFile();
        return said;
    }
    static std::string timing(bool wholeScene, std::deque<DialogUser::Action> dialog)
    {
        return toldBy([=] { vn_sequenceDialogBox(wholeScene); }, std::move(dialog));
    }

    // A wave of hills and valleys that runs through the model between these frames
    wave_list_struct *addWave(__VN_Model *model, int start, int end)
    {
        // The caller has to dispose of the wave, but not before the history, if timing was changed
        // as a command.
        wave_list_struct *wave = vn_waveAllocate();
        wave->frame_start = start;
        wave->frame_end = end;
        wave->acceleration = 3;
        vn_waveSetGraph(&wave->amplitude, {{-1, 0}, {0, 1}, {1, -1}, {2, 0}});
        wave->amplitude.extrapolation = VN_WAVEGRAPH_REPEATS;
        vn_waveCreateIconMdl(wave);
        VN_waveInitDecay(wave);
        VN_waveInitSpread(wave);
        VN_graflistAddData(list, wave, VN_GRAF_WAVE, VN_ADD_UNSELECTED);
        VN_waveAddMdl(wave, model, /*branch=*/0, /*fromFile=*/0);
        return wave;
    }
    static float heightAt(int frame, wave_list_struct *wave)
    {
        // The height of one point at x = 2. The frame goes through the current rate, so a change
        // of rate changes the second that is looked at.
        return vn_Ripple(wave, VN_frameToSec(frame), VN_MODELTYPE_MESH).moved({2, 0, 0}, nullptr).y;
    }

    // Returns the types of the element's curves that have keys, with their values at a frame: "139:5 140:0".
    std::string keysAt(__VN_Elem *elem, int frame)
    {
        std::string text;
        // Going up through the types keeps the text in a fixed order that the tests can compare.
        // Type 0 stands for no curve.
        for (int type = 0; type < 600; ++type)
            for (int group = 0; group < 3; ++group) {
                fcurve *fcv = type ? VN_edFindFcv(elem, group, relationOf(type)) : nullptr;
                // Several curves can share one relation, so all of them are visited and the type
                // is compared as well.
                for (; fcv; fcv = VN_edFindNextFcv(elem, group, relationOf(type)))
                    if (fcv->type == type && VN_fcvGetKeyFrame(fcv, VN_frameToSec(frame)))
                        text +=
                            (text.empty() ? "" : " ") + std::to_string(type) + ":" +
                            std::to_string(int(lroundf(VN_fcvGetKeyFrame(fcv, VN_frameToSec(frame))->value)));
            }
        return text;
    }
};

TEST_F(MotionCommands, SaveWhatTheMenuNames)
{
    __VN_Model *ball = shown("ball");
    light *lamp = VN_newLight(VN_LIGHT_SPOT);
    lamp->cone = float(M_PI / 4);
    lamp->position = {1, 2, 3};
    VN_procData->camera->farPlane = 500;
    // Angles are set in radians but their keys hold degrees: 0.5 gives 28.6, which keysAt rounds
    // to 29, and a cone of a quarter of pi gives 45.
    const VN_Vector turn = {0, 0.5f, 0}, size = {2, 3, 4};
    VN_modelSetRotation(ball, &turn, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    VN_modelSetScaling(ball, &size, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    place(ball, {5, 6, 7});

    // In the menus for scaling and translation, entry 0 saves all three axes. In those for
    // rotation and translation, a higher entry picks one: 2 is Y for rotation, and 1 is X for
    // translation.
    const struct {
        void *item;
        VN_GrafType type;
        int menu, entry;
        const char *keys;
    } cases[] = {
        {ball, VN_GRAF_MODEL, 725, 0, "1:2 2:3 3:4"},
        {ball, VN_GRAF_MODEL, 726, 2, "5:29"},
        {ball, VN_GRAF_MODEL, 727, 1, "139:5"},
        {ball, VN_GRAF_MODEL, 720, 13, "175:1"},
        {VN_procData->camera, VN_GRAF_CAMERA, 721, 6, "14:500"},
        {lamp, VN_GRAF_SPOT, 722, 3, "25:45"},
        {lamp, VN_GRAF_SPOT, 805, 2, "148:1 149:2 150:3"},
    };
    int frame = 1;
    for (const auto &c : cases) {
        // Each case has its own frame, so the keys that earlier cases gave the same item don't
        // appear in the text.
        VN_frameCurrent = frame += 10;
        selectOnly(nodeOf(c.item, c.type));
        saveKeys(c.menu, c.entry);
        EXPECT_EQ(c.keys, keysAt(elemOfItem(c.item, c.type), frame)) << c.menu << " " << c.entry;
    }
}

TEST_F(MotionCommands, OneUndoTakesBackAllKeysOfACommand)
{
    VN_historySetActive(1);
    __VN_Model *ball = shown("ball");
    selectOnly(nodeOf(ball));
    place(ball, {5, 6, 7});
    saveKeys(727, 0);
    VN_frameCurrent = 11;
    // Reads the curves at frame 11 before the move, so that the evaluation can't take the new
    // position back.
    at(11);
    {
        // The braces end the command before saveKeys begins its own. The move is then a step of
        // its own in the history.
        const OneCommand command;
        place(ball, {8, 9, 10});
    }
    saveKeys(727, 0);
    EXPECT_EQ("139:8 140:9 141:10", keysAt(vn_elementOf(ball), 11));

    // The last step holds the keys of three curves at frame 11. Those at frame 1 come from an
    // earlier step and stay.
    VN_historyUndoRedo(VN_UNDO);
    EXPECT_EQ("", keysAt(vn_elementOf(ball), 11));
    EXPECT_EQ("139:5 140:6 141:7", keysAt(vn_elementOf(ball), 1));
    VN_historyUndoRedo(VN_UNDO); // the move
    VN_historyUndoRedo(VN_UNDO);
    EXPECT_EQ("", keysAt(vn_elementOf(ball), 1));
    // Moved outside a command, so this is no step in the history and the redo below is still
    // possible.
    place(ball, {8, 9, 10});
    at(1);
    EXPECT_FLOAT_EQ(8, ball->trans.x) << "curves without keys leave it where it is";
    VN_historyUndoRedo(VN_REDO);
    at(1);
    EXPECT_FLOAT_EQ(5, ball->trans.x);
}

// They go on adding to the values of the keys.
TEST_F(MotionCommands, KeysLeaveOutWhatFormulasAdd)
{
    __VN_Model *ball = shown("ball");
    VN_Camera *camera = VN_procData->camera;
    __VN_Elem *ofCamera = vn_elementOf(camera);
    for (const std::string &text : {vn_elementOf(ball)->listNode->name + std::string(".etrnx += 3"),
                                    "CAM " + std::string(ofCamera->listNode->name) + ".cmetnx += 3"})
        addFormula(text);
    at(1);
    // These include what the formulas have added: the ball stands at 3, although nothing has moved
    // it.
    const float ofBall = ball->trans.x, seen = camera->position.x;
    inOneCommand([&] {
        selectOnly(nodeOf(ball));
        saveKeys(727, 0);
        VN_savekeyCamera(camera, nodeOf(camera, VN_GRAF_CAMERA)); // as its dialog does
    });
    // If the keys had taken in the added 3, the formulas would add it again and the ball would be
    // at 6.
    at(1);
    EXPECT_FLOAT_EQ(3, ofBall);
    EXPECT_FLOAT_EQ(ofBall, ball->trans.x);
    EXPECT_FLOAT_EQ(seen, camera->position.x);
    VN_edRemoveElemExpressions(dict, vn_elementOf(ball), chapters::models, vn_elementOf(ball)->index);
    VN_edRemoveElemExpressions(dict, ofCamera, chapters::cameras, ofCamera->index);
}

TEST_F(MotionCommands, PathsLeaveOutWhatFormulasAdd)
{
    __VN_Model *ball = shown("ball"), *cart = shown("cart"), *son = shown("son");
    // The son's parent stands at 5, so its place in the world differs from its own translation,
    // and saving has to take off both the parent's part and the formula's.
    VN_modelCreateParent(nodeOf(cart), nodeOf(son), VN_KEEP_SELECTION);
    place(cart, {5, 0, 0});
    for (__VN_Model *model : {ball, son}) {
        addFormula(vn_elementOf(model)->listNode->name + std::string(".etrnx += 3"));
        // The second round adds a key to a path that already exists.
        for (const int frame : {1, 11}) {
            at(frame);
            const float position = model->gtrs.x;
            // The place is compared right after saving and again after a new evaluation, since
            // either could count the formula twice.
            inOneCommand([&] { VN_savekeyObjectAll(model); });
            EXPECT_NEAR(position, model->gtrs.x, 1e-5) << model->name << frame;
            at(frame);
            EXPECT_NEAR(position, model->gtrs.x, 1e-5) << model->name << frame;
        }
        VN_edRemoveElemExpressions(dict, vn_elementOf(model), chapters::models, vn_elementOf(model)->index);
    }
}

TEST_F(MotionCommands, UndoPutsBackKeysThatWereCutAtAFrame)
{
    VN_historySetActive(1);
    __VN_Model *ball = shown("ball");
    selectOnly(nodeOf(ball));
    place(ball, {5, 6, 7});
    saveKeys(727, 0);
    VN_Event click = {};
    // A middle click on the frame cuts its keys, and a right click puts them in at the current
    // frame.
    click.code = gl::MIDDLEMOUSE;
    inOneCommand([&] { vn_frameKeysClick(&click); });
    EXPECT_EQ("", keysAt(vn_elementOf(ball), 1));
    VN_frameCurrent = 11;
    click.code = gl::RIGHTMOUSE;
    inOneCommand([&] { vn_frameKeysClick(&click); });
    EXPECT_EQ("139:5 140:6 141:7", keysAt(vn_elementOf(ball), 11));

    // The steps go back in reverse: first the pasted keys vanish, then the cut ones return to
    // frame 1.
    VN_historyUndoRedo(VN_UNDO);
    EXPECT_EQ("", keysAt(vn_elementOf(ball), 11));
    VN_historyUndoRedo(VN_UNDO);
    EXPECT_EQ("139:5 140:6 141:7", keysAt(vn_elementOf(ball), 1));
}

TEST_F(MotionCommands, UndoLeavesCurvesThatTookThePlaceOfRemovedOnes)
{
    VN_historySetActive(1);
    __VN_Model *ball = shown("ball"), *box = shown("box");
    selectOnly(nodeOf(ball));
    place(ball, {5, 6, 7});
    saveKeys(727, 0);
    VN_Event event = choice(731, 0);
    inOneCommand([&] { vn_resetCurves(&event); });

    // These new curves come after the ball's were removed and so may take their places. They are
    // made outside a command, so the next undo concerns the reset.
    for (const int type : {VN_FCV_MODEL_ROTATION_X, VN_FCV_MODEL_TRANSLATION_X})
        VN_fcurveAddKey(animate(box, type), vn_newFrameKey(1, 9, VN_INTERP_LINEAR));
    VN_historyUndoRedo(VN_UNDO); // brings the reset curves back
    EXPECT_EQ("139:5 140:6 141:7", keysAt(vn_elementOf(ball), 1));
    // Takes back the saved keys of the ball. Those of the box must survive both steps.
    VN_historyUndoRedo(VN_UNDO);
    EXPECT_EQ("", keysAt(vn_elementOf(ball), 1));
    EXPECT_EQ("4:9 139:9", keysAt(vn_elementOf(box), 1));
}

// Whether the camera or its interest is selected
TEST_F(MotionCommands, UndoBringsBackThePathsOfACameraAndItsInterest)
{
    VN_historySetActive(1);
    __VN_Model *rail = VN_modelAllocate("rail");
    VN_modelAddDefinition(rail, VN_MODELTYPE_SPLINE, sampleSpline());
    VN_graflistAddData(list, rail, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    VN_Camera *camera = VN_procData->camera;
    for (const VN_GrafType end : {VN_GRAF_CAMERA, VN_GRAF_CAMERA_INTEREST}) {
        // The camera and its interest both run along the same rail, each with a timing curve of
        // its own.
        vn_itemFollowPath(camera, end, rail, 1, 9, /*newTiming=*/true);
        ASSERT_TRUE(curveOf(camera, end));
    }
    constexpr int ALL = 732, INTEREST = 758;
    // The menu decides what is reset: ALL takes both paths and INTEREST just the second. Which end
    // is selected must make no difference.
    for (const int menu : {ALL, INTEREST})
        for (const VN_GrafType selected : {VN_GRAF_CAMERA, VN_GRAF_CAMERA_INTEREST}) {
            selectOnly(nodeOf(camera, selected));
            VN_Event event = choice(menu, 0);
            inOneCommand([&] { vn_resetCurves(&event); });
            // Looks at the state after the reset, an undo, a redo and another undo.
            for (const int done : {1, 0, 1, 0}) {
                SCOPED_TRACE(std::to_string(menu) + (done ? " done" : " undone"));
                EXPECT_EQ(done ? nullptr : rail, camera->interestPath);
                EXPECT_EQ(!done, curveOf(camera, VN_GRAF_CAMERA_INTEREST) != nullptr);
                EXPECT_EQ(done && menu == ALL ? nullptr : rail, camera->positionPath);
                EXPECT_EQ(!(done && menu == ALL), curveOf(camera, VN_GRAF_CAMERA) != nullptr);
                // The argument 0 undoes and 1 redoes, so this leads to the state that the next
                // round expects.
                VN_historyUndoRedo(!done);
            }
            // The inner loop ends with a redo. This brings the paths back for the next selection.
            VN_historyUndoRedo(VN_UNDO);
        }
}

// "Save Key" draws a path, which is useless without its keys. The user must know that it is still there.
TEST_F(MotionCommands, ResetTellsWhichPathsStay)
{
    constexpr int RESET_MODEL = 731;
    __VN_Model *ball = shown("ball"), *box = shown("box");
    // Shared by both models. The message is due when the second one leaves it, because then
    // nothing uses it any more.
    __VN_Model *path = VN_pathNew(VN_SPLINETYPE_LINEAR);
    for (__VN_Model *model : {ball, box})
        vn_itemFollowPath(model, VN_GRAF_MODEL, path, 1, 9, /*newTiming=*/true);
    VN_Event event = choice(RESET_MODEL, 0);
    for (__VN_Model *model : {ball, box}) {
        selectOnly(nodeOf(model));
        testing::internal::CaptureStderr();
        vn_resetCurves(&event);
        // The name is looked for in quotation marks, so that a longer name with the same beginning
        // doesn't count.
        const std::string told = testing::internal::GetCapturedStderr();
        EXPECT_EQ(told.find(std::string("\"") + path->name + "\"") != std::string::npos, model == box)
            << "the box still uses the path when the ball leaves it";
    }
}

TEST_F(MotionCommands, ResetTakesOnlyTheCurvesThatTheMenuNames)
{
    __VN_Model *ball = shown("ball"), *box = shown("box");
    // Curves of types 1, 4 and 5. The reset must take 4, the X rotation, and leave its neighbour
    // of the same kind.
    for (__VN_Model *model : {ball, box})
        for (const int type : {VN_FCV_MODEL_SCALING_X, VN_FCV_MODEL_ROTATION_X, VN_FCV_MODEL_ROTATION_Y})
            VN_fcurveAddKey(animate(model, type), vn_newFrameKey(1, 7, VN_INTERP_LINEAR));

    constexpr int RESET_ROTATION = 716, X = 1;
    VN_Event event = choice(RESET_ROTATION, X);
    selectOnly(nodeOf(VN_procData->camera, VN_GRAF_CAMERA));
    vn_resetCurves(&event);
    EXPECT_EQ("1:7 4:7 5:7", keysAt(vn_elementOf(ball), 1)) << "only a camera is selected";
    selectOnly(nodeOf(ball));
    // Set directly, since selectOnly would drop the ball from the selection.
    nodeOf(box)->selected = VN_SELECTED_NODE;
    vn_resetCurves(&event);
    EXPECT_EQ("1:7 5:7", keysAt(vn_elementOf(ball), 1));
    EXPECT_EQ("1:7 5:7", keysAt(vn_elementOf(box), 1));
}

TEST_F(MotionCommands, PlayControlKeepsItsNumbersInOrder)
{
    using enum dialogs::play_control::Item;
    PresentUser user;
    const auto typed = DialogUser::typed;
    // Each number is put right against those before it: the end of 5 is raised to the start of 10,
    // the current 20 is cut to that end, a negative step becomes 0 with adaptive steps on, and a
    // rate of 0 leaves 30.
    user.dialogs = {{typed(START, "10"),
                     typed(END, "5"),
                     typed(CURRENT, "20"),
                     typed(STEP, "-3"),
                     typed(RATE, "0"),
                     {OK}}};
    EXPECT_EQ(1, vn_playctrlDialogBox());
    EXPECT_EQ(10, VN_frameStart);
    EXPECT_EQ(10, VN_frameEnd);
    EXPECT_EQ(10, VN_frameCurrent);
    EXPECT_EQ(0, VN_frameStep);
    EXPECT_EQ(1, VN_stepAdaptive);
    EXPECT_FLOAT_EQ(30, VN_frameRate);

    // Cancelling returns 0 and drops what was typed.
    user.dialogs = {{typed(START, "1"), {CANCEL}}};
    EXPECT_EQ(0, vn_playctrlDialogBox());
    EXPECT_EQ(10, VN_frameStart);
}

TEST_F(MotionCommands, AllKeysKeepTheirFramesAtAnotherRate)
{
    using enum dialogs::play_control::Item;
    fcurve *curve = animate(shown("ball"), VN_FCV_MODEL_SCALING_X);
    for (const int frame : {10, 20, 30})
        VN_fcurveAddKey(curve, vn_newFrameKey(frame, float(frame), VN_INTERP_LINEAR));
    // The lock holds against edits but not here: all three keys are expected to keep their frames.
    vn_fkeySetType(curve->keys[1], VN_KEY_LOCKED);
    wave_list_struct *wave = addWave(shown("pond"), 10, 50);
    const float height = heightAt(20, wave);

    PresentUser user;
    // KEEP_KEYS is a switch. On, keys stay on their frames and so move to other seconds. The wave
    // must do the same, so frame 20 looks as it did.
    user.dialogs = {{DialogUser::typed(RATE, "10"), {KEEP_KEYS}, {OK}}};
    EXPECT_EQ(1, vn_playctrlDialogBox());
    EXPECT_FLOAT_EQ(10, VN_frameRate);
    EXPECT_NEAR(height, heightAt(20, wave), 1e-4f);
    for (int i = 0; i < 3; ++i) {
        EXPECT_EQ(10 * (i + 1), VN_fkeyFrame(&curve->keys[i]));
        EXPECT_FLOAT_EQ(float(10 * (i + 1)), curve->keys[i].value);
    }
    // The dialog remembers the switch, so this press turns it off. Keys now keep their seconds:
    // frame 10 at rate 10 is 1 s, which is frame 20 at rate 20, and the wave's frame 20 becomes
    // 40.
    user.dialogs = {{DialogUser::typed(RATE, "20"), {KEEP_KEYS}, {OK}}};
    EXPECT_EQ(1, vn_playctrlDialogBox());
    EXPECT_EQ(20, VN_fkeyFrame(&curve->keys[0])) << "keeps its second";
    EXPECT_NEAR(height, heightAt(40, wave), 1e-4f);
    VN_waveDispose(&wave);
}

TEST_F(MotionCommands, AnotherRateTellsThatTheFilmEndsBeforeItsKeys)
{
    using enum dialogs::play_control::Item;
    fcurve *curve = animate(shown("ball"), VN_FCV_MODEL_SCALING_X);
    for (const int frame : {1, 100})
        VN_fcurveAddKey(curve, vn_newFrameKey(frame, float(frame), VN_INTERP_LINEAR));
    const auto told = [](const char *rate) {
        return toldBy([] { vn_playctrlDialogBox(); }, {DialogUser::typed(RATE, rate), {OK}});
    };
    // The key at frame 100 keeps its second, 100 / 30, which is frame 200 at rate 60, while the
    // film still ends at 100.
    EXPECT_NE(std::string::npos, told("60").find("The film ends at frame 100, its keys at 200."));
    // This starts from the 60 of the call before. Back at 30 the last key is on frame 100 again
    // and nothing needs telling.
    EXPECT_EQ(std::string::npos, told("30").find("film"));
}

// A trajectory has a point for each frame, so it gets faster while keys keep their seconds.
TEST_F(MotionCommands, AnotherRateTellsThatTrajectoriesDontFollowTheKeys)
{
    using enum dialogs::play_control::Item;
    const auto isTold = [](const char *rate) {
        return toldBy([] { vn_playctrlDialogBox(); }, {DialogUser::typed(RATE, rate), {OK}})
                   .find("Trajectories") != std::string::npos;
    };
    __VN_Model *ball = shown("ball");
    // Without a trajectory a change of rate has nothing to tell. It leaves the rate at 60, so the
    // next call is a change as well.
    EXPECT_FALSE(isTold("60"));
    vn_explicitPathConnect(ball, vn_pathOfPoints(ball, {{0, 0, 0}, {1, 0, 0}}), 1);
    EXPECT_TRUE(isTold("30"));
    // The rate is 30 already, and an unchanged rate has no effect on trajectories.
    EXPECT_FALSE(isTold("30"));
}

TEST_F(MotionCommands, PlotsStayInTheScene)
{
    using enum dialogs::plot_confirmation::Item;
    PresentUser user;
    const struct {
        const char *from, *to;
        // Limits in the wrong order are exchanged, and limits outside the film are cut to it, here
        // to 1 and 100.
        int first, last;
    } cases[] = {{"50", "10", 10, 50}, {"-5", "500", 1, 100}};
    for (const auto &c : cases) {
        int start = 1, end = 1;
        user.dialogs = {{DialogUser::typed(START, c.from), DialogUser::typed(END, c.to), {OK}}};
        EXPECT_EQ(1, vn_dialogPlotConfirm(&start, &end, 1));
        EXPECT_EQ(c.first, start);
        EXPECT_EQ(c.last, end);
    }
}

TEST_F(MotionCommands, PlotKeepsAPoseWithoutKeys)
{
    __VN_Model *ball = shown("ball");
    fill(animate(ball, VN_FCV_MODEL_TRANSLATION_X), {{0, 0}, {1, 1}});
    selectOnly(nodeOf(ball));
    // A pose of 5 that the curve doesn't know, as its values run from 0 to 1. Evaluating the
    // translation during the plot would lose it.
    inOneCommand([=] { ball->trans.x = 5; });
    PresentUser user;
    user.dialogs = {{{dialogs::plot_confirmation::OK}}};
    // Looked up by name in the table of the module, so the test also covers the entry that the
    // menu uses.
    const auto plot = std::ranges::find(vn_motionModule.commands, std::string_view("plot rotation"),
                                        &VN_ModuleCommand::name);
    VN_Event press = {}, *event = &press;
    plot->run(&event);
    EXPECT_TRUE(VN_edFindFcv(vn_elementOf(ball), VN_RELGR_TRANSFO, VN_ATTR_MODEL_ROTATION));
    EXPECT_EQ(5, ball->trans.x);
}

TEST_F(MotionCommands, TimingBeginsWithAllKeysOfTheFilm)
{
    using enum dialogs::sequence_offset_and_scale::Item;
    fcurve *fcv = animate(shown("ball"), VN_FCV_MODEL_TRANSLATION_X);
    PresentUser user;
    // With the last key at 30 the range ends with the film. With one at 130 it has to reach beyond
    // the film, or that key would be left out.
    for (const int last : {30, 130}) {
        VN_fcurveAddKey(fcv, vn_newFrameKey(last, 1, VN_INTERP_LINEAR));
        // Cancelled at once: the test just wants the numbers that the dialog shows when it opens.
        user.dialogs = {{{CANCEL}}};
        vn_sequenceDialogBox(/*wholeScene=*/1);
        EXPECT_EQ("1", user.seen.back()[FIRST]);
        EXPECT_EQ(std::to_string(std::max(last, VN_frameEnd)), user.seen.back()[LAST]);
    }
}

TEST_F(MotionCommands, KeysMoveAboutTheMiddleFrame)
{
    using enum dialogs::sequence_offset_and_scale::Item;
    __VN_Model *ball = shown("ball");
    fcurve *fcv = animate(ball, VN_FCV_MODEL_TRANSLATION_X);
    for (const int frame : {10, 20, 30})
        VN_fcurveAddKey(fcv, vn_newFrameKey(frame, 1, VN_INTERP_LINEAR));
    selectOnly(nodeOf(ball));

    PresentUser user;
    const auto typed = DialogUser::typed;
    // Distances from the pivot double and the offset is added: 10 goes to 20 - 20 + 5 = 5, 20 to
    // 25, and 30 to 20 + 20 + 5 = 45.
    user.dialogs = {{typed(OFFSET, "5"),
                     typed(SCALE, "2"),
                     typed(FIRST, "10"),
                     typed(PIVOT, "20"),
                     typed(LAST, "30"),
                     {OK}}};
    vn_sequenceDialogBox(/*wholeScene=*/0);
    EXPECT_EQ((std::vector<int>{5, 25, 45}), frames(fcv));
}

// The frames from 73 to 144 run backwards, and those around them go on as before.
TEST_F(MotionCommands, ANegativeScaleTurnsARangeRound)
{
    using enum dialogs::sequence_offset_and_scale::Item;
    // Each row goes on from the keys that the one before has left. In the first, frame f of the
    // range goes to 217 - f, so 80 lands on 137. The second turns it back. In the third, f goes to
    // 73 + 2 * (144 - f), so 80 lands on 201, and 145 follows right behind the range at 216.
    const struct {
        const char *scale, *offset;
        std::vector<int> keys;   // their frames
        std::vector<int> values; // the frames at which they were at first
    } cases[] = {{"-1", "0", {1, 72, 73, 137, 144, 145}, {1, 72, 144, 80, 73, 145}},
                 {"-1", "0", {1, 72, 73, 80, 144, 145}, {1, 72, 73, 80, 144, 145}},
                 {"-2", "37", {1, 72, 73, 201, 215, 216}, {1, 72, 144, 80, 73, 145}}};
    __VN_Model *ball = shown("ball");
    fcurve *fcv = animate(ball, VN_FCV_MODEL_TRANSLATION_X);
    // The value of each key is its first frame, which tells the keys apart when they have changed
    // places.
    for (const int frame : cases[1].keys)
        VN_fcurveAddKey(fcv, vn_newFrameKey(frame, float(frame), VN_INTERP_LINEAR));
    for (const auto &c : cases) {
        timing(/*wholeScene=*/true, {DialogUser::typed(OFFSET, c.offset),
                                     DialogUser::typed(SCALE, c.scale),
                                     DialogUser::typed(FIRST, "73"),
                                     DialogUser::typed(PIVOT, "108"),
                                     DialogUser::typed(LAST, "144"),
                                     {OK}});
        EXPECT_EQ(c.keys, frames(fcv)) << c.scale;
        for (size_t i = 0; i < c.values.size(); ++i)
            EXPECT_EQ(c.values[i], fcv->keys[i].value) << c.scale;
    }
}

TEST_F(MotionCommands, TimingKeepsWhatWasTypedUntilItIsRight)
{
    using enum dialogs::sequence_offset_and_scale::Item;
    __VN_Model *ball = shown("ball");
    fcurve *fcv = animate(ball, VN_FCV_MODEL_TRANSLATION_X);
    VN_fcurveAddKey(fcv, vn_newFrameKey(20, 1, VN_INTERP_LINEAR));
    selectOnly(nodeOf(ball));

    PresentUser user;
    const auto typed = DialogUser::typed;
    // The pivot of 1 is outside the range that begins at 15, so the dialog complains and opens
    // again. The second list corrects just the pivot; offset, scale and first frame must still be
    // there.
    user.dialogs = {{typed(OFFSET, "5"), typed(SCALE, "1"), typed(PIVOT, "1"), typed(FIRST, "15"), {OK}},
                    {typed(PIVOT, "16"), {OK}}};
    vn_sequenceDialogBox(/*wholeScene=*/0);
    EXPECT_EQ(1u, user.asked.size());
    EXPECT_EQ("15", user.seen.back()[FIRST]);
    EXPECT_EQ(std::vector<int>{25}, frames(fcv));
}

// A trajectory has a point for each frame and can't get longer.
TEST_F(MotionCommands, TimingMovesTrajectoriesWithTheKeys)
{
    using enum dialogs::sequence_offset_and_scale::Item;
    // With a scale of 1 a trajectory moves by the offset: 20 goes to 30 or 15. With another scale
    // it stays as it is, offset included, and the user is told.
    const struct {
        bool wholeScene;
        const char *offset, *scale;
        int frame; // at which the ball is where it was at 20
    } cases[] = {{true, "10", "1", 30}, {false, "-5", "1", 15}, {true, "10", "2", 20}, {true, "0", "-1", 20}};
    __VN_LclMap *film = VN_textureAllocate();
    // A film can't be stretched either, so this one lets the test see that both are named in one
    // message.
    film->anim = VN_T2D_NUMBERED;
    __VN_GrafNode *filmNode = VN_graflistAddData(list, film, VN_GRAF_TEXTURE2D, VN_ADD_UNSELECTED);
    for (const auto &[wholeScene, offset, scale, frame] : cases) {
        __VN_Model *ball = shown("ball");
        fcurve *fcv = animate(ball, VN_FCV_MODEL_TRANSLATION_X);
        for (const int key : {10, 30})
            VN_fcurveAddKey(fcv, vn_newFrameKey(key, float(key), VN_INTERP_LINEAR));
        // Turns the curve into a trajectory with one point for each frame.
        ASSERT_TRUE(vn_explPosFcvConvertToExplPath(ball));
        VN_sceneFrameUpdate(20);
        const float position = ball->gtrs.x;
        selectOnly(nodeOf(ball));
        const std::string told = inOneCommand([&] {
            return timing(wholeScene, {DialogUser::typed(OFFSET, offset),
                                       DialogUser::typed(SCALE, scale),
                                       DialogUser::typed(FIRST, "15"),
                                       DialogUser::typed(PIVOT, "20"),
                                       DialogUser::typed(LAST, "25"),
                                       {OK}});
        });
        EXPECT_EQ(*scale != '1', told.find("trajectories") != told.npos) << told;
        // Without a message both searches find nothing and are equal too.
        EXPECT_EQ(told.find("trajectories"), told.find("trajectories, films")) << "in one message";
        VN_sceneFrameUpdate(frame);
        EXPECT_FLOAT_EQ(position, ball->gtrs.x) << offset;
        VN_historyUndoRedo(VN_UNDO);
        VN_sceneFrameUpdate(20);
        EXPECT_FLOAT_EQ(position, ball->gtrs.x) << "undone";
    }
    VN_graflistDeleteNode(list, filmNode, /*deleteBranch=*/1);
}

// The rings on a pond must begin when the stone falls into it.
TEST_F(MotionCommands, TimingMovesWavesWithTheKeys)
{
    using enum dialogs::sequence_offset_and_scale::Item;
    // Scaling by 2 about 10 takes frame 20 to 30. The wave from 110 to 150 lies behind the range:
    // its end goes from 100 to 190, so everything after it moves by 90, and 120 becomes 210.
    const struct {
        bool wholeScene;
        int start, end; // of the wave
        const char *offset, *scale;
        int before, now; // frames at which the pond looks the same
    } cases[] = {{true, 10, 50, "7", "1", 20, 27},
                 {false, 10, 50, "7", "1", 20, 27},
                 {true, 10, 50, "0", "2", 20, 30},
                 {true, -100, 300, "0", "2", 20, 30},   // longer than the film
                 {true, 110, 150, "0", "2", 120, 210}}; // after it
    __VN_Model *pond = shown("pond");
    selectOnly(nodeOf(pond));
    std::vector<wave_list_struct *> waves;
    for (const auto &[wholeScene, start, end, offset, scale, before, now] : cases) {
        wave_list_struct *wave = waves.emplace_back(addWave(pond, start, end));
        const float height = heightAt(before, wave);
        // At a height near 0 the comparisons below would hold for a wave that has vanished.
        ASSERT_GT(fabsf(height), 0.1f);
        inOneCommand([&] {
            timing(wholeScene, {DialogUser::typed(OFFSET, offset),
                                DialogUser::typed(SCALE, scale),
                                DialogUser::typed(PIVOT, "10"),
                                DialogUser::typed(LAST, "100"),
                                {OK}});
        });
        EXPECT_NEAR(height, heightAt(now, wave), 1e-4f) << offset << " " << scale << " from " << start;
        VN_historyUndoRedo(VN_UNDO);
        EXPECT_NEAR(height, heightAt(before, wave), 1e-4f) << "undone";
    }

    // With these numbers frame f goes to 101 - f, so a wave from 10 to 50 runs from 51 to 91. If
    // the range ends at 30, it covers 71 to 101 afterwards, and the 20 frames of the wave behind
    // it follow, up to 121.
    const struct {
        const char *last; // of the range
        int start, end;   // of the wave afterwards: its height is 0 at all other frames
    } turns[] = {{"100", 51, 91}, {"30", 71, 121}};
    for (const auto &[last, start, end] : turns) {
        const wave_list_struct *turned = waves.emplace_back(addWave(pond, 10, 50));
        timing(/*wholeScene=*/true, {DialogUser::typed(OFFSET, "101"),
                                     DialogUser::typed(SCALE, "-1"),
                                     DialogUser::typed(PIVOT, "0"),
                                     DialogUser::typed(FIRST, "0"),
                                     DialogUser::typed(LAST, last),
                                     {OK}});
        EXPECT_EQ(start, turned->frame_start) << "range to " << last;
        EXPECT_EQ(end, turned->frame_end) << "range to " << last;
    }
    // The history has steps that concern these waves, so it goes before they are freed.
    VN_historyDispose();
    for (wave_list_struct *wave : waves)
        VN_waveDispose(&wave);
}

TEST_F(MotionCommands, TimingTellsOfMotionWithoutKeys)
{
    using enum dialogs::sequence_offset_and_scale::Item;
    __VN_Model *ball = shown("ball"), *hand = shown("hand");
    // A formula counts if its value changes with time by itself, as with Fc or sinus. One that
    // just follows another model doesn't. With a selection, only formulas that drive the selected
    // model matter, so the hand gets no message.
    const struct {
        const char *formula;
        __VN_Model *selected; // null: the timing of the whole scene
        bool hasTime;
    } cases[] = {{".rotx = 1 + ", nullptr, false},
                 {".rotx = 3 * Fc + ", nullptr, true},
                 {".rotx = sinus( 48, 22 ) + ", nullptr, true},
                 {".rotx = 3 * Fc + ", ball, true},
                 {".rotx = 3 * Fc + ", hand, false}};
    for (const auto &[formula, selected, hasTime] : cases) {
        addFormula(std::string(ball->name) + formula + hand->name + ".rotx");
        selectOnly(selected ? nodeOf(selected) : nullptr);
        const std::string said = timing(!selected, {DialogUser::typed(OFFSET, "5"), {OK}});
        EXPECT_EQ(hasTime, said.find("expressions of time") != std::string::npos) << formula << said;
        __VN_Elem *driven = vn_elementOf(ball);
        // Otherwise the formula of this row would still be there to be reported in the next.
        VN_edRemoveElemExpressions(vn_currentDict(), driven, chapters::models, driven->index);
    }

    __VN_Material *material = VN_materialAllocate();
    VN_graflistAddData(list, material, VN_GRAF_MATERIAL, VN_ADD_UNSELECTED);
    __VN_LclMap *picture = VN_textureAllocate();
    VN_graflistAddData(list, picture, VN_GRAF_TEXTURE2D, VN_ADD_UNSELECTED);
    vn_materialAddTexture(material, picture);
    VN_materialAssociate(ball, material, /*force=*/1, /*askProjection=*/0, VN_T2D_UV);
    // The picture hangs on the ball through its material, so a message is due just when it is a
    // film and the ball is selected.
    for (const auto anim : {VN_T2D_STILL, VN_T2D_NUMBERED})
        for (__VN_Model *selected : {ball, hand}) {
            picture->anim = anim;
            selectOnly(nodeOf(selected));
            const std::string said = timing(/*wholeScene=*/false, {DialogUser::typed(OFFSET, "5"), {OK}});
            EXPECT_EQ(anim != VN_T2D_STILL && selected == ball, said.find("Films") != said.npos) << said;
        }
    // The model must let go of the material before that is disposed of.
    VN_materialDisassociate(ball, material, /*relax=*/1, /*askReset=*/0);
    disposeMaterials({material});
}

TEST_F(MotionCommands, CurveCommandsTellThatNoCurveIsSelected)
{
    // Nothing is selected in this scene, so each command has to give its reason and leave without
    // touching a curve.
    const std::pair<void (*)(), const char *> cases[] = {
        {[] { VN_setSelectedFcurveInterp(VN_INTERP_LINEAR); }, "f-curve must be selected"},
        {vn_dialogFcurveManager, "f-curve must be selected"},
        {[] { vn_freezeCycleDialog(nullptr); }, "No selected f-curve has cycles"}};
    for (const auto &[command, expected] : cases) {
        const std::string said = toldBy(command, {{1}});
        EXPECT_NE(said.find(expected), said.npos) << expected << said;
    }
}

TEST_F(MotionCommands, TrajectoriesTellWhatIsMissing)
{
    __VN_Model *model = shown("model");
    // Null clears the selection. The cast gives both entries of the list the same type, which the
    // loop needs.
    for (__VN_GrafNode *node : {static_cast<__VN_GrafNode *>(nullptr), nodeOf(model)}) {
        selectOnly(node);
        const std::string said = toldBy(vn_translationsToTrajectories, {});
        EXPECT_NE(said.find(node ? "No model with explicit translation" : "A model must be selected"),
                  said.npos)
            << said;
    }
}

// The accepted text has the messages.
TEST_F(MotionCommands, ClusterKeysTellWhatIsMissing)
{
    VN_selectGrafnode(list, nodeOf(shown("model")), VN_ONLY_NODE);
    toldBy([] { vn_clusterInterpolation(VN_SHAPES_LINEAR); }, {});
    toldBy([] { vn_stepClusterKey(/*next=*/1); }, {});
    toldBy(vn_deleteClusterKey, {});
}

TEST_F(MotionCommands, RawCurvesComeBackFromTheirFiles)
{
    const OwnFolder own;
    std::filesystem::current_path(own); // where the browser begins
    const std::string folder = own;
    const auto run = [&](int (*command)(), const char *name) {
        // The name is typed without its ending: the commands add .fraw themselves.
        return toldBy([=] { command(); }, {DialogUser::typed(dialogs::browser::NAME, folder + "/" + name),
                                           {dialogs::browser::OK}});
    };
    const auto textOf = [&](const char *name) {
        std::ifstream file(folder + "/" + name + ".fraw");
        return std::string{std::istreambuf_iterator<char>(file), {}};
    };
    // The unnamed stream closes at the end of this statement, so the text is on disk before the
    // command reads it.
    std::ofstream(folder + "/given.fraw") << "2     2 \n0     1     0     0 \n0.5     2.5     3     3 ";
    run(VN_rawfcurveRead, "given");
    run(VN_rawfcurveWrite, "written");
    // Compares the files character by character, so spacing and the blank at the end have to come
    // back as well.
    EXPECT_EQ(textOf("given"), textOf("written"));

    // Text without numbers must lead to a message and not to an empty curve that nobody notices.
    std::ofstream(folder + "/other.fraw") << "something else";
    EXPECT_NE(run(VN_rawfcurveRead, "other").find("no keys"), std::string::npos);
}
