/*
 * Runs the whole program in the test process, on a generated scene in a temporary directory, and
 * operates it with simulated mouse, keyboard and window events. The tests share the scene, the
 * active module, the undo history and the clock, so many of them choose their module first or put
 * back what they changed. Typically a test hands steps to work() and then compares globals of the
 * program, or images of the screen from before and after. The channel tests fill the event queue
 * beforehand instead and call the recording loop directly, as it returns only when the run has
 * ended.
 */
#include "vant/application.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <filesystem>
#include <fstream>
#include <set>
#include <stdlib.h>
#include <unistd.h>

#include "core/anim/access_info.h"
#include "core/anim/custom_value.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/channel/chn_take.h"
#include "core/channel/setup.h"
#include "core/database/dbdir.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/scene_info.h"
#include "core/database/sceneelem.h"
#include "core/database/scenefile.h"
#include "core/database/settings.h"
#include "core/database/setupfile.h"
#include "core/dialog/dialog.h"
#include "core/dialog/menu.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/model/active_module.h"
#include "core/model/current_scene.h"
#include "core/model/edited_models.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/unsaved.h"
#include "core/model/view.h"
#include "core/opensyst/custom_effect.h"
#include "core/system/event.h"
#include "core/system/long_work.h"
#include "core/system/status.h"
#include "core/system/status_log.h"
#include "core/system/text.h"
#include "core/system/thread.h"
#include "dialogs/question_of_two.h"
#include "draw/boxes.h"
#include "draw/interface_colours.h"
#include "editor/devices/channel.h"
#include "editor/devices/dialogs.h"
#include "editor/devices/take_load.h"
#include "editor/ui/canvas.h"
#include "editor/ui/canvas/play_box.h"
#include "editor/ui/canvas/status_boxes.h"
#include "editor/ui/event.h"
#include "editor/ui/menu.h"
#include "editor/ui/module.h"
#include "editor/ui/module/client.h"
#include "editor/ui/status.h"
#include "editor/view/depth_cue.h"
#include "editor/view/display_modes.h"
#include "editor/view/gadgets.h"
#include "editor/view/layout.h"
#include "editor/view/refresh.h"
#include "platform/gl/gl_test.h"
#include "platform/irix/clock.h"
#include "tests/built.h"

using namespace gl;

namespace
{

// The whole program with a scene, operated by simulated input. It starts once for all tests.
struct Vant : testing::Test {
    // The order matters: the scene files and the list of databases must exist, and the environment
    // must be set, before the core starts and looks for them. The simulated clock is in place
    // before the first module runs.
    static void SetUpTestSuite()
    {
        unsetenv("DISPLAY");
        // The process id keeps the directories of test runs apart that go on at the same time.
        database = std::filesystem::temp_directory_path() / ("vant_test." + std::to_string(getpid()));
        ASSERT_EQ(system((built("sample_scene") + " " + database + " >/dev/null").c_str()), 0);
        unsetenv("VN_DBDIR");
        setenv("HOME", database.c_str(), 1); // contains a list of databases
        // The stream is a temporary, so the file is complete and closed at the end of this
        // statement, before the program reads it.
        std::ofstream(database + "/DatabaseDir.rsrc") << "DATABASE mine\nPATH " << database << "\n";
        // Time stands still except when the program sleeps or work() adds to it. Waiting for two
        // seconds just adds 2 to `passed`, so pauses cost the tests nothing.
        irix::setClock({[] { return passed; }, [](double seconds) { passed += seconds; }});

        const std::string resources = built("rsrc");
        const char *arguments[] = {resources.c_str(), "-d", "mine", "-l", "sample"};
        // The program's own name isn't among the five arguments. A null result means that they
        // were accepted.
        ASSERT_EQ(readOptions(5, arguments, &options), nullptr);
        ASSERT_TRUE(startCore(options));
        ASSERT_TRUE(openScreen(options.resources));
        work({});
        // Must be taken before loadScene, as ShowsTheSceneInAllItsViews needs a picture of the
        // running program without the scene.
        empty = image(VN_sysid);
        ASSERT_TRUE(loadScene(options));
    }
    static void TearDownTestSuite() { std::filesystem::remove_all(database); }

    // Runs the modules until all steps are done. Returns true if the program was quit meanwhile.
    static bool work(const std::vector<Step> &steps)
    {
        // Ten seconds lie between two batches of steps, so that the program doesn't see the input
        // of one as a quick continuation of the last.
        passed += 10;
        play(steps);
        return runModules();
    }

    // The middle of a group's first control. The group must belong to the active panel, since
    // vn_groupFind finds nothing otherwise and its result is used here without a check.
    static Step over(int group)
    {
        const VN_Control &control = vn_groupFind(group)->controls[0];
        return pointer((control.x1 + control.x2) / 2, (control.y1 + control.y2) / 2);
    }
    // The entry of a panel's menu, which opens beside its button
    static Step over(const __VN_Menu *menu, int entry)
    {
        // Entries are counted from 0 downwards from the upper edge, and half a line more leads to
        // the middle of the entry. If a line were 20 high and y2 were 500, entry 2 would be hit at
        // 500 - 40 - 10 = 450.
        return pointer(menu->x1 + 30, menu->y2 - entry * VN_baseline - VN_baseline / 2);
    }
    static void choose(int group, int entry)
    {
        const __VN_Menu *menu = vn_groupFind(group)->controls[0].menu;
        // The first click opens the menu and the second one takes the entry; the polls between
        // them give the program time to open it and to follow the pointer. The position of the
        // entry is computed before any step runs, so the menu must have its coordinates already.
        work({over(group), press(LEFTMOUSE), release(LEFTMOUSE), polls(20), over(menu, entry), polls(20),
              press(LEFTMOUSE), release(LEFTMOUSE)});
        work({}); // shows what the command has changed
    }

    // Selects only the first model and returns it.
    static const __VN_Model *selectModel()
    {
        VN_GrafList *list = vn_currentGrafList();
        __VN_GrafNode *node = list->first;
        // Models with a role are passed over. The scene must contain one without, as the loop runs
        // until it has found it.
        while (node->type != VN_GRAF_MODEL || vn_modelOf(node)->role)
            node = node->next;
        VN_graflistUnselectAll(list);
        VN_selectGrafnode(list, node, VN_WHOLE_BRANCH);
        return vn_modelOf(node);
    }

    // Counts the pixels of a view that differ between two images of the screen.
    static int changed(const __VN_Grafport &view, const Image &before, const Image &after)
    {
        int count = 0;
        // The limits of a viewport belong to it, hence <= in both loops: from 0 to 9 there are ten
        // columns.
        for (int y = view.viewport.ymin; y <= view.viewport.ymax; ++y)
            for (int x = view.viewport.xmin; x <= view.viewport.xmax; ++x)
                count += before.at(x, y) != after.at(x, y);
        return count;
    }

    // Kept after the start because later tests load a scene with it again.
    // LeavesFilesAloneThatSayWhatIsThere changes the scene name in it, which then holds for the
    // tests that follow.
    static inline Options options;
    static inline Image empty;
    static inline std::string database;
    // The simulated time in seconds, which only grows.
    static inline double passed = 0;
};

TEST_F(Vant, ShowsTheSceneInAllItsViews)
{
    EXPECT_FALSE(VN_sceneDirty()) << "it was only loaded";
    EXPECT_FALSE(work({}));
    const Image shown = image(VN_sysid);
    ASSERT_EQ(VN_template.nbViews, 4);
    // What a view shows without a scene is in both images and cancels out, so more than 500 pixels
    // have to come from the scene itself.
    for (int i = 0; i < 4; ++i)
        EXPECT_GT(changed(VN_template.views[i], empty, shown), 500) << VN_template.views[i].name;
}

TEST_F(Vant, ShowsTheSceneByItsOwnCamera)
{
    const VN_Camera *camera = VN_procData->camera;
    // The pointers are compared, not the values: the perspective view must use the very camera of
    // VN_procData, so that a change to one is a change to the other.
    ASSERT_EQ(camera, VN_mdlPers->camera);
    EXPECT_EQ(2, camera->position.x);
    EXPECT_EQ(14, camera->position.z);

    // The room reaches behind the camera, but its lines must still fade over its whole depth.
    VN_depthcueValidateNearFar(VN_mdlPers);
    const VN_DepthCue &cue = VN_mdlPers->depthCue;
    const VN_DepthScale scale(*camera);
    // The limits are compared as distances from the camera, which is why the scale converts them
    // first. With the far limit at a distance of 100, the near one would have to lie beyond 10. A
    // near limit almost at the camera would leave little of the fading for the part that is seen.
    EXPECT_GT(scale.distanceOf(cue.dcNear), 0.1f * scale.distanceOf(cue.dcFar));
}

// The floor begins below the camera, but the part in view begins much farther away.
TEST_F(Vant, FadesLinesFromTheNearestThatIsSeen)
{
    __VN_Grafport &view = *VN_mdlPers;
    // Replaces the limits left by earlier tests, so that the brightness below depends on a range
    // found for this view now.
    view.depthCue.dcNear = view.depthCue.dcFar = -1;
    ASSERT_TRUE(VN_dispModeToggle(&view, VN_DISPLAY_DEPTH));
    vn_refreshContents();
    work({});
    int brightest = 0;
    // Looks at the three lowest bytes of a pixel and ignores the fourth. For 0x00C81E05 these are
    // 5, 30 and 200, so the brightest is 200, which would just fail the check below.
    for (const uint32_t pixel : image(view.glWindow).pixels)
        for (const int shift : {0, 8, 16})
            brightest = std::max(brightest, int(pixel >> shift & 255));
    // If the fading began at the floor below the camera, even the nearest visible lines would be
    // darkened already.
    EXPECT_GT(brightest, 200);

    // A copy from before the switch. One differing pixel is enough for the comparison below.
    const std::vector<uint32_t> plain = image(view.glWindow).pixels;
    VN_displaySetHardAliasing(&view, 1);
    vn_refreshContents();
    work({});
    EXPECT_NE(plain, image(view.glWindow).pixels) << "smooth lines";
    ASSERT_TRUE(VN_dispModeToggle(&view, VN_DISPLAY_WIRE));
}

// Other windows may have covered the views. Both buffers must be redrawn, as the next drag swaps them.
TEST_F(Vant, DrawsItsViewsAnewWhenTheScreenAsksForIt)
{
    work({});
    const Image before = image(VN_sysid);
    for (const VN_EventType type : {VN_EVENT_REDRAW, VN_EVENT_REDRAW_LAYOUT}) {
        // Drawing and swapping work on the current window, and the views may have left another one
        // current.
        winset(VN_sysid);
        // Draws over one buffer, swaps, and draws over the other. After the second swap the first
        // buffer is in front again.
        for (int buffer = 0; buffer < 2; ++buffer) {
            color(1);
            VN_sboxfi(200, 200, 1000, 900);
            swapbuffers();
        }
        EXPECT_GT(changed(VN_template.views[0], before, image(VN_sysid)), 0);
        VN_Event event = {type, 0, 0, 0, 0, nullptr, 0, 0};
        EXPECT_EQ(vn_eventFilter(&event), 1);
        // The first pass looks at the buffer in front, the second one at the buffer that was
        // behind it. A redraw that had filled just one of them would still show the rectangle in
        // one of the passes.
        for (int buffer = 0; buffer < 2; ++buffer) {
            for (int i = 0; i < 4; ++i)
                EXPECT_EQ(changed(VN_template.views[i], before, image(VN_sysid)), 0)
                    << type << ", view " << i;
            winset(VN_sysid);
            swapbuffers();
        }
    }
}

TEST_F(Vant, GoesToTheModuleWhoseNameIsClicked)
{
    // A copy, so the second click can use the same zone after the first one has changed the active
    // canvas. The names of the modules stand side by side in it, and the clicks are measured from
    // its right edge: 5 hits Tools, 70 hits Matter and, in later tests, 270 hits Model.
    const VN_Irect selector = VN_activeCanvas->titleZone;
    work({pointer(selector.xmax - 5, selector.ymin + 10), press(LEFTMOUSE), release(LEFTMOUSE)});
    EXPECT_STREQ(VN_activeCanvas->name, "Tools");
    // This group is on the panel of Tools, so finding it shows that the panel has changed along
    // with the name.
    EXPECT_TRUE(vn_groupFind(820));
    work({pointer(selector.xmax - 70, selector.ymin + 10), press(LEFTMOUSE), release(LEFTMOUSE)});
    EXPECT_STREQ(VN_activeCanvas->name, "Matter");
}

TEST_F(Vant, DoesWhatIsChosenInAMenu)
{
    const int32_t before = VN_shwPnt;
    choose(240, 0);
    EXPECT_EQ(VN_shwPnt, !before);
}

// Choosing the effect in the menu, confirming its dialog, picking the model and opening the dialog again
TEST_F(Vant, AppliesAnEffectByHand)
{
    const VN_Irect selector = VN_activeCanvas->titleZone;
    work({pointer(selector.xmax - 270, selector.ymin + 10), press(LEFTMOUSE), release(LEFTMOUSE)});
    ASSERT_STREQ(VN_activeCanvas->name, "Model");
    constexpr int customMenu = 2099;
    const __VN_Menu *menu = vn_groupFind(customMenu)->controls[0].menu;
    int entry = 0;
    // Searches by label rather than by a fixed number, so that other effects in the menu don't
    // matter. An entry may have no label, which must be ruled out before strstr. Without a match,
    // entry ends at menu->count and the assertion below stops the test.
    while (entry < menu->count &&
           !(menu->entries[entry].label && strstr(menu->entries[entry].label, "twist")))
        ++entry;
    ASSERT_LT(entry, menu->count);
    // The steps for the dialog go into the same batch as those for the menu, because the dialog
    // takes its input while the command is still running.
    const auto use = [&](int chosen, const std::vector<Step> &then) {
        std::vector<Step> steps = {over(customMenu), press(LEFTMOUSE),   release(LEFTMOUSE),
                                   polls(20),        over(menu, chosen), polls(20),
                                   press(LEFTMOUSE), release(LEFTMOUSE)};
        steps.insert(steps.end(), then.begin(), then.end());
        work(steps);
    };
    // Screen positions of the OK button, the angle field and a model in a view. They hold for the
    // present layout and scene and have to be measured again if either changes.
    const Step ok = pointer(534, 459), angle = pointer(741, 559), vase = pointer(326, 373);
    use(entry, {ok, press(LEFTMOUSE), release(LEFTMOUSE), vase, press(LEFTMOUSE), release(LEFTMOUSE)});
    // The list begins with a head that is no effect itself, so the first effect is its successor.
    // The same goes for the values of the dialog two lines below.
    const custom_effect_list_struct *effect = VN_cusModel.sceneEffects->next;
    ASSERT_NE(effect, nullptr);
    const custom_value_struct *value = effect->dialog.values.next;
    // The dialog was confirmed unchanged, so this is the angle it offers by default.
    EXPECT_EQ(45, value->fvalue);

    // Entry 0 opens the dialog of the applied effect again. The typed 7 has to replace the old 45,
    // not to be added to its digits.
    use(0,
        {angle, press(RIGHTMOUSE), release(RIGHTMOUSE), type('7'), ok, press(LEFTMOUSE), release(LEFTMOUSE)});
    EXPECT_EQ(7, value->fvalue);
    // The value at a frame comes from the curve. If the dialog had changed just the number, the
    // old angle would return with the next frame.
    EXPECT_EQ(7, VN_fcurveFrameValue(value->fcv[0], 20)) << "and so it stays";
}

TEST_F(Vant, BringsBackWhatWasDeleted)
{
    VN_GrafList *list = vn_currentGrafList();
    __VN_GrafNode *node = list->first;
    while (node->type != VN_GRAF_MODEL || vn_modelOf(node)->role) // deleted effects don't come back
        node = node->next;
    vn_modelOf(node)->changed = 0; // as if saved, so that no question comes up
    VN_selectGrafnode(list, node, VN_WHOLE_BRANCH);
    vn_refreshContents();
    // The selection must be drawn before the first image is taken, or its colour would count as a
    // difference later.
    work({});
    const __VN_Grafport &view = VN_template.views[0];
    const Image before = image(VN_sysid);
    choose(140, 0);
    const Image without = image(VN_sysid);
    choose(1002, 0);
    const Image after = image(VN_sysid);
    EXPECT_GT(changed(view, before, without), 100);
    // Not one pixel may differ, so the model has to come back at its place, in its form and still
    // selected.
    EXPECT_EQ(changed(view, before, after), 0);
}

// A command can be interrupted by Escape or by a lack of memory. What it has done so far must be undone.
TEST_F(Vant, TakesBackWhatIsLeftInTheMiddle)
{
    // Both tables give their function the name of a command from the menu, so that the menu event
    // pushed below leads to the test's function instead of the real one. The two functions begin
    // alike, by adding a model, and differ in how they fail.
    static constexpr VN_ModuleCommand givenUp[] = {{"delete all", [](VN_Event **) {
                                                        vn_addNewModel(VN_modelAllocate("half"));
                                                        // The key is in the queue before the work starts, so
                                                        // the work finds itself stopped at the first
                                                        // question.
                                                        qenter(ESCKEY, 1);
                                                        const vn_LongWork work("Working");
                                                        EXPECT_TRUE(vn_isWorkStopped());
                                                    }}};
    static constexpr VN_ModuleCommand tooLarge[] = {{"delete all", [](VN_Event **) {
                                                         vn_addNewModel(VN_modelAllocate("half"));
                                                         throw std::bad_alloc();
                                                     }}};
    const auto objects = [] {
        int count = 0;
        for (const __VN_GrafNode *node = vn_currentGrafList()->first; node; node = node->next)
            ++count;
        return count;
    };
    const int before = objects(), steps = vn_historySteps();
    // In this list the arrays have become pointers, so the length 1 is given to the client by
    // hand.
    for (const auto &commands : {givenUp, tooLarge}) {
        static int32_t mode;
        const VN_ModuleClient client = {VN_ModuleKind(VN_active), {commands, 1}, {}, &mode, nullptr};
        vn_pushQE(VN_EVENT_MENU, 40, 1, 0, 0, nullptr);
        VN_Event *event = nullptr;
        play({});
        vn_clientRun(client, &event);
        // The half-made model must be gone, and the failed command must leave no step of its own
        // in the history, or the user's next undo would do nothing visible.
        EXPECT_EQ(objects(), before);
        EXPECT_EQ(vn_historySteps(), steps);
        EXPECT_FALSE(vn_isWorkStopped()) << "the next one has its own";
    }
}

// With all axes of the panel's translation switched on: the panel must follow the model, and undo must restore both.
TEST_F(Vant, DragsWhatIsSelected)
{
    const VN_Irect selector = VN_activeCanvas->titleZone;
    work({pointer(selector.xmax - 270, selector.ymin + 10), press(LEFTMOUSE), release(LEFTMOUSE)});
    ASSERT_STREQ(VN_activeCanvas->name, "Model");
    const __VN_Model *model = selectModel();
    vn_refreshContents();

    const VN_Group *group = vn_groupFind(3);
    // A click just below the upper edge hits the title of the group rather than one of its values,
    // which switches the axes on together.
    work({pointer((group->x1 + group->x2) / 2, group->y2 - 1), press(LEFTMOUSE), release(LEFTMOUSE)});
    const __VN_Grafport &view = VN_template.views[0];
    const int x = (view.viewport.xmin + view.viewport.xmax) / 2,
              y = (view.viewport.ymin + view.viewport.ymax) / 2;
    const Image before = image(VN_sysid);
    // A copy, since dragging changes the model's translation in place.
    const VN_Vector from = model->trans;
    // There are two moves, but the distance counts from the press to the last position: 40 across
    // and 30 up. Adding up the offsets from the start would give 60 across.
    work({pointer(x, y), press(LEFTMOUSE), pointer(x + 20, y), pointer(x + 40, y + 30), release(LEFTMOUSE)});
    // In this view fov is the height of the picture in units of the scene. With 10 units over 500
    // pixels, one pixel would be 0.02, and the drag of 40 pixels would move the model by 0.8.
    const float pixel = view.camera->fov / float(view.viewport.ymax - view.viewport.ymin);
    EXPECT_NEAR(model->trans.x - from.x, 40 * pixel, 1e-3f);
    EXPECT_NEAR(model->trans.y - from.y, 30 * pixel, 1e-3f);
    EXPECT_EQ(model->trans.z, from.z);
    EXPECT_NEAR(vn_get_ctrl_values(3, 0), model->trans.x, 1e-3f);
    EXPECT_GT(changed(view, before, image(VN_sysid)), 100);

    choose(1002, 0);
    EXPECT_EQ(model->trans.x, from.x);
    EXPECT_NEAR(vn_get_ctrl_values(3, 0), from.x, 1e-3f);
    // Undo must also restore the selection's look, so the images have to be equal to the pixel.
    EXPECT_EQ(changed(view, before, image(VN_sysid)), 0);
}

// A button must be lit exactly as long as its mode and the help lines for that mode are active.
TEST_F(Vant, KeepsAButtonLitAsLongAsItsModeLasts)
{
    constexpr int parent = 520, show = 240;
    const __VN_Grafport &view = VN_template.views[0];
    const Step inView = pointer((view.viewport.xmin + view.viewport.xmax) / 2, view.viewport.ymin + 50);
    const int32_t shown = VN_shwPnt;
    for (const int module : {VN_MODULE_MODEL, VN_MODULE_MOTION, VN_MODULE_ACTOR, VN_MODULE_MATTER}) {
        vn_setActiveCanvas(module);
        work({});
        for (const int button : {1, 2, 3, parent}) {
            // Not each module has each of these groups on its panel; those that are missing are
            // skipped.
            const VN_Group *group = vn_groupFind(button);
            if (!group)
                continue;
            // Evaluated anew at each call, as the mode changes between the checks. Picking a child
            // is recognised by the help text of the left button, a transformation by the fields of
            // the canvas.
            const auto isOn = [&] {
                return button == parent
                           ? !strcmp(VN_currentLeftmouse, "Pick Child")
                           : VN_activeCanvas->transformOn && VN_activeCanvas->transformGroup == button;
            };
            work({pointer((group->x1 + group->x2) / 2, group->y2 - 1), press(LEFTMOUSE), release(LEFTMOUSE)});
            EXPECT_TRUE(isOn() && group->state) << module << ", " << button;
            // Using a menu interrupts the mode but mustn't end it. This entry was chosen because
            // it just toggles VN_shwPnt, which is put back after the loops.
            choose(show, 0);
            EXPECT_TRUE(isOn() && group->state) << module << ", " << button << " behind a menu";
            work({inView, press(ESCKEY), release(ESCKEY)});
            // Both must be off: a lit button without its mode fails here just like a mode without
            // its lit button.
            EXPECT_FALSE(isOn() || group->state) << module << ", " << button << " behind Escape";
        }
    }
    VN_shwPnt = shown;
    vn_setActiveCanvas(VN_MODULE_MODEL);
}

// The pointer may move on while the program is busy, or before the key is released.
TEST_F(Vant, MovesAModelToWhereTheButtonWasReleased)
{
    vn_setActiveCanvas(VN_MODULE_MODEL);
    const __VN_Model *model = selectModel();
    const __VN_Grafport &view = VN_template.views[0];
    const int x = (view.viewport.xmin + view.viewport.xmax) / 2,
              y = (view.viewport.ymin + view.viewport.ymax) / 2;
    const float pixel = view.camera->fov / float(view.viewport.ymax - view.viewport.ymin);

    // With the key, the left button moves the model across and the middle one up, so the same
    // pointer position at 20, 5 gives 20, 0 or 0, 5. The further move to x + 120 comes after the
    // release and must not count. Steps behind atOnce(n) reach the program together, n of them, as
    // if it had been busy meanwhile.
    const struct {
        const char *what;
        std::vector<Step> steps;
        int across, up;
    } cases[] = {{"with the key",
                  {press(VKEY), press(LEFTMOUSE), pointer(x + 20, y + 5), release(LEFTMOUSE),
                   pointer(x + 120, y), release(VKEY)},
                  20,
                  0},
                 {"with the key, all at once",
                  {atOnce(6), press(VKEY), press(MIDDLEMOUSE), pointer(x + 20, y + 5), release(MIDDLEMOUSE),
                   pointer(x + 120, y), release(VKEY)},
                  0,
                  5},
                 {"a click with the key",
                  {press(VKEY), press(LEFTMOUSE), release(LEFTMOUSE), pointer(x + 120, y), release(VKEY)},
                  0,
                  0},
                 {"with the button of the panel",
                  {press(LEFTMOUSE), pointer(x + 10, y), atOnce(3), pointer(x + 20, y), release(LEFTMOUSE),
                   pointer(x + 120, y)},
                  20,
                  0}};
    for (const auto &each : cases) {
        // Read anew for each case, since the model isn't put back and the movements add up.
        const VN_Vector from = model->trans;
        std::vector<Step> steps = {pointer(x, y)};
        steps.insert(steps.end(), each.steps.begin(), each.steps.end());
        work(steps);
        EXPECT_NEAR(model->trans.x - from.x, float(each.across) * pixel, 1e-3f) << each.what;
        EXPECT_NEAR(model->trans.y - from.y, float(each.up) * pixel, 1e-3f) << each.what;
    }
    // Ends the mode, so that the next test doesn't begin in it.
    work({press(ESCKEY), release(ESCKEY)});
}

TEST_F(Vant, QuitsAfterAQuestionOnlyWhenWorkWouldBeLost)
{
    vn_noteUnsavedWork();
    // Escape answers the question, so the program must go on. The polls give the question time to
    // appear before the key comes.
    EXPECT_FALSE(
        work({over(-100), press(LEFTMOUSE), release(LEFTMOUSE), polls(50), press(ESCKEY), release(ESCKEY)}));
    vn_noteAllSaved();
    EXPECT_TRUE(work({over(-100), press(LEFTMOUSE), release(LEFTMOUSE)}));
    play({}); // releases the button
    // Empties the queue of what the ended run didn't read, which would otherwise reach the next
    // test.
    qreset();
}

TEST_F(Vant, LightsTheButtonForTheWayOfSelecting)
{
    static constexpr VN_ModuleCommand commands[] = {
        {"delete all", [](VN_Event **) { vn_currentGrafList()->multiSelect ^= 1; }}};
    static int32_t mode;
    const VN_ModuleClient client = {VN_ModuleKind(VN_active), commands, {}, &mode, nullptr};
    // The command toggles, so two rounds check both states and leave the way of selecting as it
    // was. The button must agree with it after each round.
    for (int i = 0; i < 2; ++i) {
        vn_pushQE(VN_EVENT_MENU, 40, 1, 0, 0, nullptr);
        VN_Event *event = nullptr;
        play({});
        vn_clientRun(client, &event);
        constexpr int multiple = 20;
        EXPECT_EQ(vn_currentGrafList()->multiSelect != 0, vn_groupFind(multiple)->state != 0);
    }
}

// The menu opens again after each choice, until a click ends it.
TEST_F(Vant, MarksSeveralEntriesOfAViewsMenu)
{
    __VN_Grafport *view = &VN_template.views[0];
    __VN_Menu *menu = view->schematicMenu;
    // Must come first, because it places the menu, and the steps below are computed from the
    // menu's coordinates.
    vn_windowPopupSetPos(view, menu);
    for (int i = 0; i < menu->count; ++i)
        menu->entries[i].check = i == 0 || i == 2;
    passed += 10;
    // Played directly instead of through work(), as the menu function called below reads the input
    // itself.
    play({press(LEFTMOUSE), over(menu, 1), over(menu, 2), release(LEFTMOUSE), polls(20), press(RIGHTMOUSE),
          release(RIGHTMOUSE)});
    // The caller of such a menu has read these three entries already when it opens, so the test
    // takes them out of the queue, too.
    for (int i = 0; i < 3; ++i) // the press and its position
        qread(nullptr);
    int mask = 0;
    VN_popupListMultiSelection(view, menu, &mask);
    // Entries 0 and 2 were marked, which would be 1 + 4 = 5. Releasing over entry 2 takes its mark
    // away and leaves 1. Entry 1 was merely passed on the way and stays unmarked.
    EXPECT_EQ(mask, 1);
    EXPECT_EQ(stepsLeft(), 0u);
}

TEST_F(Vant, AsksBeforeWorkIsLostWithItsWindow)
{
    vn_noteAllSaved();
    __VN_GrafNode *lamp = vn_currentGrafList()->first;
    while (!vn_graftypeIsLight(lamp->type))
        lamp = lamp->next;
    // Written straight into the lamp, without a command, so VN_sceneDirty has to notice the change
    // from the data.
    vn_lightOf(lamp)->colour.red += 0.125f;
    EXPECT_TRUE(VN_sceneDirty());
    // Escape and Return both leave the program running: whoever answers without looking keeps the
    // work.
    for (const char stays : {'\x1b', '\r'})
        EXPECT_FALSE(work({post(WINQUIT, VN_sysid), polls(50), type(stays)}));
    const VN_Scroll &leave = VN_dialogGet(dialogs::question_of_two::DIALOG)->items[0];
    // The statement runs in a child process, so the test process and its scene survive the exit
    // and serve the tests that follow.
    EXPECT_EXIT(work({post(WINQUIT, VN_sysid), polls(50), pointer(leave.x1 + 5, leave.y1 + 5),
                      press(LEFTMOUSE), release(LEFTMOUSE)}),
                testing::ExitedWithCode(0), "");
}

// Everything is saved, so closing the window ends the program without a question.
TEST_F(Vant, EndsWithItsWindow)
{
    vn_noteAllSaved();
    EXPECT_EXIT(work({post(WINQUIT, VN_sysid)}), testing::ExitedWithCode(0), "");

    // The menu event opens the dialog for saving, a click in it opens another one on top, and then
    // the window is closed. The program has to end from within both dialogs instead of returning
    // to them.
    const auto closeOverDialogs = [] {
        vn_pushQE(VN_EVENT_MENU, 25, 0, 0, 0, nullptr);
        constexpr int saveScene = 10009, options = 14;
        // Items are numbered from 1 but stored from 0, so number 14 is items[13].
        const VN_Scroll &button = VN_dialogGet(saveScene)->items[options - 1];
        work({pointer((button.x1 + button.x2) / 2, (button.y1 + button.y2) / 2), press(LEFTMOUSE),
              release(LEFTMOUSE), post(WINQUIT, VN_sysid)});
    };
    EXPECT_EXIT(closeOverDialogs(), testing::ExitedWithCode(0), "");
}

TEST(VantOptions, AreADirectoryADatabaseAndAScene)
{
    const struct {
        std::vector<const char *> arguments;
        bool good;
    } cases[] = {{{"res"}, true},
                 {{"res", "-d", "db", "-l", "scene"}, true},
                 {{}, false},
                 {{"-d", "db"}, false},
                 {{"res", "-l"}, false},
                 {{"res", "-x"}, false},
                 {{"a", "b"}, false}};
    // These cases need no running program, hence a plain TEST. The directory is required, may be
    // given once, and -l needs a value after it. For the empty case the count is 0, so the pointer
    // from data() mustn't be read.
    for (const auto &c : cases) {
        Options options;
        EXPECT_EQ(readOptions(int(c.arguments.size()), c.arguments.data(), &options) == nullptr, c.good);
    }
}

// A model of the scene, and a user who controls channel recording with the mouse in a view
struct ChannelUser {
    // Needs the loaded scene, so it is created inside a test. It selects the first model, keeping
    // the former state for the destructor, sets the channels up afresh and goes to frame 1, where
    // the recordings begin.
    ChannelUser()
    {
        node = vn_currentGrafList()->first;
        while (node->type != VN_GRAF_MODEL)
            node = node->next;
        former = std::exchange(node->selected, VN_SELECTED_NODE);
        VN_chnInitialisation();
        vn_chnSetFolder(built("3D/channels"));
        VN_frameCurrent = 1;
    }
    ~ChannelUser()
    {
        VN_dialogChnReset(0);
        node->selected = former;
    }

    // Connects those parameters of the model whose full name ends in the given text, so the tests
    // needn't know what stands before it. With ".etrnx" and "2 * Fc", the formula becomes that
    // full name, followed by " = 2 * Fc". A failed assertion in here leaves just this method, not
    // the test.
    void connect(const std::string &parameter, const std::string &source)
    {
        for (const std::string &name : vn_chnParameters(node))
            if (name.ends_with(parameter)) {
                channel_item_strct connection;
                connection.formula = vn_ChnFormula(vn_chnParse(name + " = " + source));
                ASSERT_TRUE(connection.formula.get()) << name;
                ASSERT_TRUE(vn_chnAddConnection(*vn_vantChn, connection));
            }
        ASSERT_FALSE(vn_vantChn->items.empty());
    }
    // The device has to be described before it is added, and added before the connection, whose
    // formula refers to it by name.
    void connectDevice()
    {
        _vn_ChnDrv device;
        device.name = "recorded_motion";
        ASSERT_TRUE(vn_chnDescribe(&device));
        ASSERT_TRUE(vn_chnAddDriver(*vn_vantChn, device));
        connect(".etrny", "10 + CHN recorded_motion.height");
    }

    // Clicks, after which the run goes on for this many steps, as each step reads one queue entry.
    static void click(int device, int steps, const VN_Irect &view = VN_template.views[0].viewport)
    {
        // The first round enters the press, the others enter a release, which changes nothing and
        // just lets the run go on. For 3 steps there are 4 rounds of three entries, 12 in all.
        for (int i = 0; i <= steps; ++i) {
            qenter(device, i == 0);
            qenter(MOUSEX, (view.xmin + view.xmax) / 2);
            qenter(MOUSEY, (view.ymin + view.ymax) / 2);
        }
    }

    // Recorded devices run in real time, not by the test's clock. `longer` makes steps longer, as on a slow screen.
    // Returns what the status area has said about the mouse buttons, such as "Pause|Pause|End, |Refine|End".
    static std::string runInRealTime(VN_ChannelOperations kind, double longer = 0)
    {
        // The functions of the clock capture nothing, so what they share with this method is
        // static and has to be reset at each call.
        static double more;
        static std::string last, said;
        more = longer;
        last = said = "";
        const auto now = [] { // called in each step
            const std::string buttons =
                std::string(VN_currentLeftmouse) + "|" + VN_currentMiddlemouse + "|" + VN_currentRightmouse;
            // Adds the texts only when they differ from those of the previous step: A, A, B
            // becomes "A, B".
            if (std::exchange(last, buttons) != buttons)
                said += (said.empty() ? "" : ", ") + buttons;
            return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
        };
        // Keeps the simulated clock, which is put back after the run; otherwise later tests would
        // really wait. Each pause is lengthened by `more`: with 0.1, a pause of 0.02 seconds takes
        // 0.12.
        const irix::Clock clock =
            irix::setClock({now, [](double seconds) { usleep(useconds_t(1e6 * (seconds + more))); }});
        VN_chnFrameInput(kind, /*blind=*/0);
        irix::setClock(clock);
        return said;
    }

    // The model's curve of this type, or null if it has none yet, which callers must check before
    // they use it. The other results of the two calls aren't needed.
    fcurve *curve(int type) const
    {
        int chapter, index, relation, group, found;
        __VN_Elem *elem = VN_elemdictFindElemFromGrafNode(node, &chapter, &index);
        const VN_FcvAccessInfo any = {1, 0, 0};
        return VN_edElementStaticFcvGet(elem, type, &any, &relation, &group, /*customName=*/nullptr, &found);
    }
    // A missing curve counts as one without keys, so tests can ask this before anything was
    // recorded.
    int heightKeys() const
    {
        const fcurve *heights = curve(VN_FCV_MODEL_TRANSLATION_Y);
        return heights ? heights->nbKeys : 0;
    }
    float height() const { return vn_modelOf(node)->trans.y; }

    __VN_GrafNode *node;
    VN_SelectState former;
};

// The middle button records up to the last frame, the right button ends the run.
TEST_F(Vant, RecordsChannelsAsTheMouseSays)
{
    ChannelUser user;
    user.connect(".etrnx", "2 * Fc");
    VN_frameEnd = 8;
    // Two steps make a frame, so 20 steps are ten frames, more than the run needs to reach frame 8
    // by itself.
    user.click(MIDDLEMOUSE, 20);
    user.click(RIGHTMOUSE, 0);
    VN_chnFrameInput(VN_CHN_RUN_RECORD, /*blind=*/0);

    fcurve *moved = user.curve(VN_FCV_MODEL_TRANSLATION_X);
    ASSERT_NE(moved, nullptr);
    EXPECT_GT(moved->nbKeys, 5);
    // The formula gives 2 * 5 = 10 at frame 5. It grows by 2 per frame, so 1.1 allows for a key
    // that is about half a frame, or one step, early or late.
    EXPECT_NEAR(VN_fcurveFrameValue(moved, 5), 10, 1.1);
}

// Meanwhile the user plays the scene to its last frame.
TEST_F(Vant, LeavesLiveRunsWithTheFrameAndTheObjectsFromBefore)
{
    ChannelUser user;
    user.connect(".etrnx", "2 * Fc");
    VN_frameEnd = 8;
    // Neither the first frame nor the last, so the check at the end can tell a restored frame from
    // one where the run began or stopped by itself.
    VN_frameCurrent = 3;
    // Needed so that two objects can be selected at once. The run must leave this setting and both
    // selections alone.
    VN_setMultiSelection(nullptr);
    __VN_GrafNode *other = user.node->next;
    const VN_SelectState former = std::exchange(other->selected, VN_SELECTED_NODE);

    const VN_Irect box = playBox();
    constexpr int forward = 5;
    int x = box.xmin;
    const int y = (box.ymin + box.ymax) / 2;
    // Looks for the button from left to right instead of relying on its position. The 2 keeps the
    // click off the button's edge. If the button isn't found, x arrives at box.xmax and the
    // assertion stops the test.
    while (x < box.xmax && VN_playBoxButton(x + 2, y) != forward)
        ++x;
    ASSERT_LT(x, box.xmax);
    user.click(LEFTMOUSE, 3, {x + 2, x + 2, y, y});
    user.click(RIGHTMOUSE, 0);
    VN_chnFrameInput(VN_CHN_RUN_LIVE, /*blind=*/0);
    EXPECT_EQ(3, VN_frameCurrent);
    EXPECT_TRUE(vn_currentGrafList()->multiSelect);
    EXPECT_EQ(VN_SELECTED_NODE, user.node->selected);
    EXPECT_EQ(VN_SELECTED_NODE, other->selected);
    // The ChannelUser restores its own model only, so the second object and the way of selecting
    // are put back here.
    other->selected = former;
    VN_setSingleSelection(nullptr);
}

// Outside recording, this click would switch to another module.
TEST_F(Vant, StopsRecordingWhereverTheMouseIs)
{
    ChannelUser user;
    user.connect(".etrnx", "2 * Fc");
    VN_frameEnd = 50;
    const VN_Canvas *module = VN_activeCanvas;
    const VN_Irect &names = module->titleZone;
    user.click(MIDDLEMOUSE, 10);
    user.click(LEFTMOUSE, 30, {names.xmax - 10, names.ymin + 10, names.xmax, names.ymin + 10});
    user.click(RIGHTMOUSE, 0);
    VN_chnFrameInput(VN_CHN_RUN_RECORD, /*blind=*/0);
    EXPECT_EQ(VN_activeCanvas, module);
    fcurve *moved = user.curve(VN_FCV_MODEL_TRANSLATION_X);
    ASSERT_NE(moved, nullptr);
    // Recording begins at frame 1, so five frames lead to about frame 6. Had the click not stopped
    // it, the 30 further steps would have led to about frame 21.
    EXPECT_LT(moved->keys[moved->nbKeys - 1].time, VN_frameToSec(10)) << "ten steps are five frames";
}

// Three clicks: ten steps of recording, which are five frames, a pause, and ten more steps
TEST_F(Vant, RecordsOnAfterAPause)
{
    ChannelUser user;
    user.connect(".etrnx", "2 * Fc");
    VN_frameEnd = 50;
    // The middle button starts recording, pauses it and goes on with it.
    for (int i = 0; i < 3; ++i)
        user.click(MIDDLEMOUSE, 10);
    user.click(RIGHTMOUSE, 0);
    VN_chnFrameInput(VN_CHN_RUN_RECORD, /*blind=*/0);
    fcurve *moved = user.curve(VN_FCV_MODEL_TRANSLATION_X);
    ASSERT_NE(moved, nullptr);
    EXPECT_NEAR(moved->keys[0].time, VN_frameToSec(1), 0.02);
    // Five frames before the pause and five after it lead from frame 1 to about 11. Without the
    // second part the last key would be near frame 6.
    EXPECT_GT(moved->keys[moved->nbKeys - 1].time, VN_frameToSec(9));
    EXPECT_EQ(VN_frameCurrent, 1) << "where the recording began";
}

// The key pauses the run: the first click only resumes it, and the second one starts recording.
TEST_F(Vant, HoldsChannelRunsWithAKey)
{
    ChannelUser user;
    user.connect(".etrnx", "2 * Fc");
    VN_frameEnd = 50;
    qenter(HKEY, 1);
    user.click(MIDDLEMOUSE, 3);
    // These 30 steps are 15 frames, so the recording should get to about frame 16. If the first
    // click had started it already, this one would pause it after three steps and the last key
    // would lie far before frame 10.
    user.click(MIDDLEMOUSE, 30);
    user.click(RIGHTMOUSE, 0);
    VN_chnFrameInput(VN_CHN_RUN_RECORD, /*blind=*/0);
    fcurve *moved = user.curve(VN_FCV_MODEL_TRANSLATION_X);
    ASSERT_NE(moved, nullptr);
    EXPECT_GT(moved->keys[moved->nbKeys - 1].time, VN_frameToSec(10));
}

// Objects stay where the device moved them, but Escape restores their places.
TEST_F(Vant, MovesThingsWithoutKeysInLiveRuns)
{
    ChannelUser user;
    user.connectDevice();
    const float before = user.height();
    user.click(LEFTMOUSE, 5);
    // Ends the first run as cancelled, so the height from before must return. The second run ends
    // with the right button and keeps the new height.
    qenter(ESCKEY, 0);
    user.runInRealTime(VN_CHN_RUN_LIVE);
    EXPECT_FLOAT_EQ(user.height(), before);

    user.click(LEFTMOUSE, 5);
    user.click(RIGHTMOUSE, 0);
    user.runInRealTime(VN_CHN_RUN_LIVE);
    // The formula is 10 plus the device's height, which is 0 here.
    EXPECT_FLOAT_EQ(user.height(), 10);
    EXPECT_EQ(user.heightKeys(), 0);
}

// The right button ends the recording after twelve steps. Then the middle button refines it with the device's
// measurements.
TEST_F(Vant, RefinesARecordingWhenTheUserSaysSo)
{
    ChannelUser user;
    user.connectDevice();
    vn_vantChn->drivers.back().runMode = VN_CHN_FREE;
    VN_frameEnd = 10000; // farther than the run gets
    user.click(MIDDLEMOUSE, 12);
    user.click(RIGHTMOUSE, 0);
    // Answers the offer to refine that follows the recording, so it needs no further steps.
    user.click(MIDDLEMOUSE, 0);
    // The texts show the run's stages: countdown, recording, the offer to refine, and nothing once
    // it is over.
    EXPECT_EQ("Record (countdown)|Record|End, Pause|Pause|Stop, |Refine|End, ||",
              user.runInRealTime(VN_CHN_RUN_RECORD, 0.1));
    fcurve *moved = user.curve(VN_FCV_MODEL_TRANSLATION_Y);
    ASSERT_NE(moved, nullptr);
    // The recording itself had about twelve steps, so more than 15 keys show that the device's own
    // measurements were used.
    EXPECT_GT(moved->nbKeys, 15);
    EXPECT_EQ(VN_frameCurrent, 1) << "where the recording began";
    // KeepsTakesAndPlaysThemAgain expects this curve to have no keys.
    VN_fcurveRemoveAllKeys(moved);
}

// The left button begins and ends a take. A take that is still running at the end is kept, too.
TEST_F(Vant, KeepsTakesAndPlaysThemAgain)
{
    ChannelUser user;
    user.connectDevice();
    // Puts the takes into the temporary directory, which is removed after the last test.
    vn_vantChn->takeDirectory = database;
    // Start, end, start again: the right button then comes while the second take is running, so
    // two takes are expected.
    user.click(LEFTMOUSE, 30);
    user.click(LEFTMOUSE, 3);
    user.click(LEFTMOUSE, 10);
    user.click(RIGHTMOUSE, 0);
    EXPECT_EQ("Start Take|Keyframe|End, End Take|Keyframe|End + Load, Start Take|Keyframe|End, End "
              "Take|Keyframe|End + Load",
              user.runInRealTime(VN_CHN_RUN_TAKE));
    EXPECT_NE(std::string::npos, vn_messagesOfRun().find("Saved take to "));
    EXPECT_EQ(vn_vantChn->lastTake, 2);
    EXPECT_EQ(user.heightKeys(), 0) << "takes set no keys";

    float from = 0, to = 0;
    const std::string folder = vn_chnTakeFolder(*vn_vantChn);
    EXPECT_TRUE(vn_chnTakeRange(*vn_vantChn, folder + "/TAKE.0002", &from, &to));
    ASSERT_TRUE(vn_chnTakeRange(*vn_vantChn, folder + "/TAKE.0001", &from, &to));
    EXPECT_GT(to, 0.3f);
    // Turns the first take into keys, so that the curve can be compared with the measurements in
    // the take's file.
    ASSERT_TRUE(vn_chnTakeToKeys(*vn_vantChn, folder + "/TAKE.0001", 0, 30));
    fcurve *moved = user.curve(VN_FCV_MODEL_TRANSLATION_Y);
    ASSERT_NE(moved, nullptr);

    // Between two measurements the value must change evenly, however long the steps were.
    VN_ChnTakeData take;
    // The file's name is made of the device's name and its place among the drivers, here the last
    // one.
    ASSERT_TRUE(vn_chnReadTake(folder + "/TAKE.0001/" +
                                   vn_chnTakeFile("recorded_motion", int(vn_vantChn->drivers.size()) - 1),
                               &take));
    // A row holds the value of one dof, and this test compares the curve with number 1. Rows of
    // the others in between would be taken for neighbours in time.
    std::erase_if(take.rows, [](const VN_ChnTakeRow &row) { return row.dof != 1; });
    for (const int frame : {3, 6, 9}) {
        // Frame 1 falls on the start of the take, so frame 3 is two frame lengths after `from`.
        const float time = from + VN_frameToSec(frame) - VN_frameToSec(1);
        const auto after = std::ranges::lower_bound(take.rows, time, {}, &VN_ChnTakeRow::time);
        // The search needs rows in order of time and gives the first that isn't earlier. There
        // must be a row on either side, as the next line reads the one before it.
        ASSERT_TRUE(after != take.rows.begin() && after != take.rows.end()) << frame;
        const VN_ChnTakeRow &before = after[-1];
        // With rows of 2 at 0.10 and 4 at 0.20 seconds, a time of 0.15 gives the fraction 0.5 and
        // the value 3. The connection adds 10, so the curve must be at 13.
        const float fraction = (time - before.time) / (after->time - before.time);
        EXPECT_NEAR(VN_fcurveFrameValue(moved, frame), 10 + std::lerp(before.value, after->value, fraction),
                    0.01)
            << frame;
    }
}

// After loading, the scene must lie over the same part of its background picture.
TEST_F(Vant, LoadsAViewOverAPictureAsItWasSaved)
{
    __VN_Grafport *view = VN_mdlPers;
    VN_strSet(&view->rotoSettings.dovName, (database + "/PICTURES/tiles").c_str());
    const int format = VN_procData->camera->pictureFormat;
    ASSERT_EQ(1, VN_dispModeToggle(view, VN_DISPLAY_ROTO_SH));
    const VN_Irect area = view->viewport;
    EXPECT_NE(format, VN_procData->camera->pictureFormat) << "renders have the picture's shape";
    ASSERT_EQ(1, VN_dbSaveScene(VN_pDbiout, vn_currentDict(), 0, 0, nullptr, 0));
    // Leaves the picture after saving, so that the view differs from the saved one. Otherwise the
    // checks after loading would pass even if nothing had been restored.
    VN_dispModeToggle(view, VN_DISPLAY_WIRE);
    EXPECT_NE(area.xmin, view->viewport.xmin);

    VN_sceneDeleteAllNotInHistory(); // loading into an open scene would keep the views
    ASSERT_TRUE(loadScene(options));
    EXPECT_EQ(VN_DISPLAY_ROTO_SH, view->displayType);
    EXPECT_EQ(area.xmin, view->viewport.xmin);
    EXPECT_EQ(area.xmax, view->viewport.xmax);
    EXPECT_EQ(area.ymax, view->viewport.ymax);
    EXPECT_NE(format, VN_procData->camera->pictureFormat);
    VN_dispModeToggle(view, VN_DISPLAY_WIRE);
    // The scene was saved while the picture determined the format, so the camera's own format has
    // to survive saving and loading to be restored here.
    EXPECT_EQ(format, VN_procData->camera->pictureFormat);
}

// Unchanged files must not be saved again, as each new version would push out an old one. This scene was written by a
// program, without views and schematic.
TEST_F(Vant, LeavesFilesAloneThatSayWhatIsThere)
{
    // Saves through the dialog as a user would and returns the paths of the files in the database,
    // relative to it, so that a new version shows up as a new name.
    const auto save = [] {
        vn_pushQE(VN_EVENT_MENU, 25, 0, 0, 0, nullptr);
        const VN_Scroll &button = VN_dialogGet(10009)->items[0];
        work({pointer((button.x1 + button.x2) / 2, (button.y1 + button.y2) / 2), press(LEFTMOUSE),
              release(LEFTMOUSE), polls(50)});
        std::set<std::string> names;
        for (const auto &file : std::filesystem::recursive_directory_iterator(database))
            names.insert(file.path().lexically_relative(database));
        return names;
    };
    options.scene = "close_up";
    VN_sceneDeleteAllNotInHistory();
    ASSERT_TRUE(loadScene(options));
    // Nothing was changed since loading, so version 1 must remain the latest, and no setup may be
    // written for a scene that has none.
    const std::set<std::string> unchanged = save();
    EXPECT_TRUE(unchanged.contains("SCENES/close_up.1-0.dsc"));
    EXPECT_FALSE(unchanged.contains("SCENES/close_up.2-0.dsc"));
    EXPECT_FALSE(unchanged.contains("SETUP_VANT/close_up.2-0.sts"));

    // A change of display alone has to lead to a new version. Each call of save() below saves
    // again, so the last one also shows that repeated saving adds no third version.
    VN_dispModeToggle(VN_mdlPers, VN_DISPLAY_SHADE);
    EXPECT_TRUE(save().contains("SETUP_VANT/close_up.2-0.sts"));
    EXPECT_TRUE(save().contains("SCENES/close_up.2-0.dsc"));
    EXPECT_FALSE(save().contains("SCENES/close_up.3-0.dsc"));

    // The text of a setup that was loaded by itself isn't the scene's, and must not be written once the user has left
    // its settings.
    const std::string other = database + "/other.sts", written = database + "/written.sts";
    // A file that can't be opened gives an empty text.
    const auto textOf = [](const std::string &path) {
        std::ifstream file(path);
        return std::string(std::istreambuf_iterator<char>(file), {});
    };
    VN_dispModeToggle(VN_mdlPers, VN_DISPLAY_WIRE);
    ASSERT_TRUE(VN_setupFileSavePath(other.c_str()));
    // From here on the setup's text is known from its file. After the next change it is outdated,
    // so writing must produce a new text instead of repeating it.
    ASSERT_TRUE(VN_elemdictReadSetup(other.c_str()));
    VN_dispModeToggle(VN_mdlPers, VN_DISPLAY_SHADE);
    ASSERT_TRUE(VN_elemdictWriteSetup(written.c_str()));
    // Compared inside EXPECT_TRUE, as EXPECT_NE would print both files in full on failure.
    EXPECT_TRUE(textOf(other) != textOf(written));
}

TEST_F(Vant, EditsCurvesTheSameWayInEachModule)
{
    __VN_Grafport &view = VN_template.views[1];
    VN_setCurrentCam(&view, VN_SLOT_FCURVES);
    vn_windowZoomToggle(&view); // it has room for all gadgets then
    for (const int module :
         {VN_MODULE_MODEL, VN_MODULE_MOTION, VN_MODULE_ACTOR, VN_MODULE_MATTER, VN_MODULE_TOOLS}) {
        vn_setActiveCanvas(module);
        work({});
        std::string offered;
        for (const VN_ViewPart part : {VN_PART_CPTAG, VN_PART_SLOPE, VN_PART_INTERP, VN_PART_SETKEY,
                                       VN_PART_EDITKEY, VN_PART_EDITTAG, VN_PART_EDITFCV}) {
            // Goes straight to the view's selection, with a click 4 pixels inside the gadget and 8
            // below the upper edge of the frame. Selecting a gadget sets the help texts for the
            // three buttons, which are collected and must be the same in each module.
            VN_Event click = {};
            click.code = LEFTMOUSE;
            VN_viewSelect(nullptr, &click, view.frame.xmin + vn_gadgetExtent(part).x + 4,
                          view.frame.ymax - 8);
            offered += std::string(VN_currentLeftmouse) + "|" + VN_currentMiddlemouse + "|" +
                       VN_currentRightmouse + "\n";
        }
        EXPECT_EQ("Copy Tagged Keys|Cut Tagged Keys|Paste Tagged Keys\n"
                  "Unify Key Slope|Break Key Slope|Release Key Slope\n"
                  "Spline|Linear|Constant\n"
                  "Set Key|Set Slope 0|End Mode\n"
                  "Move Key|Insert Key|Remove Key\n"
                  "Translate Tag Key Points|ScaleX Tag Key Points|ScaleY Tag Key Points\n"
                  "Translate Fcurve|ScaleX Fcurve|ScaleY Fcurve\n",
                  offered)
            << module;
    }
    // The editing mode must end before the view gets its former size and contents back.
    work({press(ESCKEY), release(ESCKEY)});
    VN_unZoomWindow(&view);
    VN_setCurrentCam(&view, 1);
    vn_setActiveCanvas(VN_MODULE_MODEL);
}

TEST_F(Vant, TellsWhatItUndoes)
{
    constexpr int primitives = 20, null = 14;
    vn_setActiveCanvas(VN_MODULE_MODEL);
    vn_pushQE(VN_EVENT_MENU, primitives, null, 0, 0, nullptr);
    work({});
    vn_historyUndoCommand();
    // The messages of the whole run are kept together, so just their end belongs to this undo. It
    // names the command by its path through the menus.
    EXPECT_TRUE(vn_messagesOfRun().ends_with("Message: Undone: Get, Primitive, Null\n"))
        << vn_messagesOfRun();
}

} // namespace
