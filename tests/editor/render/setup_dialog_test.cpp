/*
 * Plays a user through the render setup dialog and the dialogs behind its buttons, then checks the
 * global VN_defaultControl and the texts that were on the screen. A test hands its script to
 * run(), which opens the setup dialog; smaller dialogs are opened directly, with the script put
 * into user.dialogs first. Each inner list is one turn in one dialog: a button that opens another
 * dialog ends it, and the next list after that dialog closes goes on in the first. An empty
 * user.dialogs afterwards means that all the expected dialogs were opened. What was shown is in
 * user.seen, with the latest entry at its back.
 */
#include <filesystem>
#include <tuple>
#include <utility>

#include "core/database/playctrl.h"
#include "core/database/saved_state.h"
#include "core/database/setupfile.h"
#include "core/matter/camera.h"
#include "core/matter/matter_start.h"
#include "core/matter/render/rencontrol.h"
#include "core/model/view.h"
#include "core/system/status.h"
#include "core/system/status_log.h"
#include "core/system/text.h"
#include "core/system/thread.h"
#include "dialogs/ambience.h"
#include "dialogs/anti_aliasing.h"
#include "dialogs/built_in_renderer_options.h"
#include "dialogs/depth_fading.h"
#include "dialogs/dither.h"
#include "dialogs/edit_selected_line.h"
#include "dialogs/fields.h"
#include "dialogs/hardware_render_setup.h"
#include "dialogs/incrustation.h"
#include "dialogs/layered_fog.h"
#include "dialogs/link_string.h"
#include "dialogs/motion_blur.h"
#include "dialogs/ray_classification.h"
#include "dialogs/ray_tracer_options.h"
#include "dialogs/render_setup.h"
#include "dialogs/rendering_switches.h"
#include "dialogs/space_subdivision.h"
#include "dialogs/sub_region.h"
#include "dialogs/tracer_anti_aliasing.h"
#include "dialogs/tracer_contours.h"
#include "dialogs/tracer_motion_blur.h"
#include "editor/render/atmosphere_dialogs.h"
#include "editor/render/setup.h"
#include "editor/render/setup/parts.h"
#include "editor/ui/canvas.h"
#include "tests/database/current_scene.h"
#include "tests/editor/dialog_user.h"

using namespace dialogs;

using User = DialogUser;

class RenderSetup : public CurrentScene
{
  protected:
    PresentUser user;
    // The real global settings and not a copy, so what one run() accepts is what the next one
    // starts from.
    VN_RenControl &control = VN_defaultControl;
    std::string folder = testing::TempDir() + "/render_setup";
    using enum dialogs::render_setup::Item;

    void SetUp() override
    {
        CurrentScene::SetUp();
        VN_matterInit();
        std::filesystem::create_directories(folder);
        // OK refuses a name in a folder that doesn't exist, so the folder is made first and stays
        // until TearDown.
        VN_strSet(&control.rleprefx, (folder + "/frame").c_str());
        // Otherwise the height would follow the width, and the tests couldn't type both.
        control.resautoy = 0;
    }
    void TearDown() override
    {
        std::filesystem::remove_all(folder);
        CurrentScene::TearDown();
    }

    // Returns when the setup dialog is closed, so a script has to end with a button that really
    // closes it.
    void run(std::deque<std::deque<User::Action>> dialogs)
    {
        user.dialogs = std::move(dialogs);
        vn_dialogRender();
    }
};

TEST_F(RenderSetup, KeepsWhatIsAcceptedAndNothingElse)
{
    run({{User::typed(FIRST_FRAME, "3"),
          User::typed(LAST_FRAME, "7"),
          User::typed(STEP, "2"),
          User::typed(WIDTH, "640"),
          User::typed(HEIGHT, "361"),
          {ALL_OFF},
          {OK}}});
    EXPECT_EQ(control.rstrtfrm, 3);
    EXPECT_EQ(control.rendfrm, 7);
    EXPECT_EQ(control.rfrminc, 2);
    EXPECT_EQ(control.xres, 640);
    EXPECT_EQ(control.yres, 361);
    // The sum is 0 only if all four switches are off.
    EXPECT_EQ(control.dotxt + control.do2dtxt + control.doreflct + control.doshadow, 0);

    // The kind is changed and its options are opened, but CANCEL must leave the accepted settings
    // alone.
    run({{{KIND, VN_RENDER_HARDWARE}, {OPTIONS}}, {{dialogs::hardware_render_setup::EXIT}}, {{CANCEL}}});
    EXPECT_TRUE(user.dialogs.empty()) << "each kind has options";
    // Both a number and the switches are changed before CANCEL, and neither may reach the control.
    run({{User::typed(WIDTH, "20"), {ALL_ON}, {CANCEL}}});
    EXPECT_EQ(control.xres, 640);
    EXPECT_EQ(control.doshadow, 0);
}

// Also if the field is left by Tab or by a click on something else
TEST_F(RenderSetup, NumbersFollowThoseThatAreTyped)
{
    VN_frameStart = 1;
    VN_frameEnd = 100;
    VN_Camera camera = {};
    // The camera is on the stack of this test, so the former one must be back before the test
    // ends.
    VN_Camera *const former = std::exchange(VN_procData->camera, &camera);
    // Each case starts with frames 30 to 47. A last frame of 10 lies before the first and pulls it
    // down to 10; a first frame of 60 pushes the last one up. 50 fits behind 30, so nothing else
    // changes and nothing is told. The step ends at 99 with a message, the width at 32766 without
    // one.
    const struct {
        int into;
        const char *typed;
        int item;
        const char *shown, *told = "";
    } cases[] = {
        {LAST_FRAME, "10", FIRST_FRAME, "10", "The first frame is now 10, too"},
        {FIRST_FRAME, "60", LAST_FRAME, "60", "The last frame is now 60, too"},
        {LAST_FRAME, "50", FIRST_FRAME, "30"},
        {STEP, "300", STEP, "99", "Value of the step has been changed to 99"},
        {WIDTH, "900", HEIGHT, "600"},
        {WIDTH, "9602000", WIDTH, "32766"},
    };
    // The height depends on the film format and the ratio in force, so it is computed here, and
    // the text in the table isn't used for it. Adding 0.5 before the cast rounds to the nearest
    // line.
    const std::string height = std::to_string(int(900 / VN_fmtAspect[0] * control.ratio + 0.5f));
    VN_statusInitPath();
    VN_statusOpenFile();
    // With a tab the field is left by the key. Without one, the click on OWN_HEIGHT in the same
    // action has to finish the number.
    for (const char *leaving : {"\t", ""})
        for (const auto &c : cases) {
            SCOPED_TRACE(c.typed);
            control.rstrtfrm = 30;
            control.rendfrm = 47;
            control.rfrminc = 1;
            control.xres = 300;
            control.resautoy = 1;
            // The messages of earlier cases are still in the log, so only what stands behind its
            // present length belongs to this case.
            const size_t logged = vn_messagesOfRun().size();
            run({{{OWN_HEIGHT, -1, c.typed + std::string(leaving), c.into}, {OK}}});
            const std::string said = vn_messagesOfRun().substr(logged);
            EXPECT_TRUE(*c.told ? said.find(c.told) != said.npos : said.empty()) << said;
            EXPECT_EQ(user.seen.back()[c.item], c.item == HEIGHT ? height : c.shown);
        }
    vn_statusCloseFile();
    VN_statusDeleteFile();
    VN_procData->camera = former;
}

TEST_F(RenderSetup, PicturesNeedAFolder)
{
    // OK is refused and the dialog stays open, which is why the script needs CANCEL to get out.
    // The width shows that nothing was taken over.
    run({{User::typed(OUTPUT, folder + "/none/frame"), User::typed(WIDTH, "64"), {OK}, {CANCEL}}});
    EXPECT_NE(control.xres, 64);
    // SAVE switches the writing of files off, and the same name is then no obstacle.
    run({{User::typed(OUTPUT, folder + "/none/frame"), User::typed(WIDTH, "64"), {SAVE}, {OK}}});
    EXPECT_EQ(control.xres, 64) << "nothing is written";
}

TEST_F(RenderSetup, PicturesNeedAName)
{
    // The name matters only while files are written.
    control.outtofil = 1;
    // A path that ends with a slash names a folder but no picture, and counts as empty too.
    for (const std::string &name : {std::string(), folder + "/"}) {
        run({{User::typed(OUTPUT, name), User::typed(WIDTH, "65"), {OK}, {CANCEL}}});
        EXPECT_NE(control.xres, 65) << name;
    }
}

// The whole scene is proposed, until the user chooses a part.
TEST_F(RenderSetup, FramesAreProposed)
{
    VN_frameStart = 1;
    VN_frameEnd = 240;
    control.rstrtfrm = 1;
    control.rendfrm = 100;
    // The 100 was put into the control without the dialog, so it isn't a choice of the user, and
    // the whole length of 240 replaces it.
    run({{{OK}}});
    EXPECT_EQ(control.rendfrm, 240);
    VN_frameEnd = 300;
    run({{User::typed(LAST_FRAME, "100"), {OK}}});
    // The last entry but one was taken before the 100 was typed, and shows that the new length of
    // 300 was proposed.
    EXPECT_EQ(user.seen.at(user.seen.size() - 2)[LAST_FRAME], "300");
    // From now on the typed 100 is kept, although the scene is longer.
    run({{{OK}}});
    EXPECT_EQ(control.rendfrm, 100);

    // At the load the scene has 48 frames. A last frame of 30 is a part of it and stays; 48 is the
    // whole, so it follows when the scene grows to 80.
    for (const auto &[last, proposed] : {std::pair(30, 30), {48, 80}}) {
        control.rendfrm = int16_t(last);
        VN_frameEnd = 48;
        // Without this, the choice made above would still be known, and the load couldn't decide
        // anew.
        vn_savedStateForget(dict);
        vn_sceneSetupLoaded();
        VN_frameEnd = 80;
        run({{{OK}}});
        EXPECT_EQ(control.rendfrm, proposed) << "loaded, then made longer";
    }
    // The last frame is 80 from the loop above, where it stood for the whole scene, so it also
    // follows to a shorter length.
    VN_frameEnd = 60;
    run({{{OK}}});
    // The length changes after the last dialog, so the file is saved with a last frame that no
    // longer fits: 60 for a scene of 70, then 70 for one of 50. It must still count as the whole
    // scene after the load.
    for (const int end : {70, 50}) {
        VN_frameEnd = end;
        const std::string path = folder + "/setup.sts";
        ASSERT_TRUE(vn_sceneSetupSave(path.c_str()));
        vn_savedStateForget(dict);
        ASSERT_TRUE(vn_sceneSetupLoad(path.c_str()));
        vn_sceneSetupLoaded();
        run({{{OK}}});
        EXPECT_EQ(control.rendfrm, end) << "another length before the save";
    }
    VN_sceneDeleteAllNotInHistory();
    VN_frameEnd = 90;
    run({{{OK}}});
    EXPECT_EQ(control.rendfrm, 90) << "a new scene with the former settings";
    VN_frameEnd = 100;
}

// Both fields need the same number of lines.
TEST_F(RenderSetup, ButtonsShowWhatTheirDialogsHold)
{
    // The turns alternate between the setup dialog and the one that it opens. The odd height of
    // 361 is typed before the fields are switched on, and comes back as 360.
    run({{User::typed(HEIGHT, "361"), {FIELDS}},
         {{fields::ACTIVE}, {fields::ODD}, {fields::OK}},
         {{ANTIALIAS}},
         {{anti_aliasing::ADAPTIVE_SUPERSAMPLING},
          User::typed(anti_aliasing::LEVEL, "3"),
          {anti_aliasing::OK}},
         {{OK}}});
    EXPECT_EQ(control.onfields, 1);
    EXPECT_EQ(control.firstfld, 1);
    EXPECT_EQ(control.yres, 360);
    EXPECT_EQ(control.antalias, VN_ANTIALIAS_ADAPTIVE);
    EXPECT_EQ(user.seen.back()[ANTIALIAS_METHOD], "Supersampling-3");
    EXPECT_EQ(user.seen.back()[FIRST_FIELD], "Odd");
    EXPECT_EQ(user.seen.back()[FIELDS], "ON");

    // Off, and with the former settings when it is switched on again
    run({{{ANTIALIAS}}, {{anti_aliasing::ACTIVE}, {anti_aliasing::OK}}, {{OK}}});
    // Off is stored as the fixed method with one sample, not as a value of its own.
    EXPECT_EQ(control.antalias, VN_ANTIALIAS_FIXED);
    EXPECT_EQ(control.sampling, 1);
    EXPECT_EQ(user.seen.back()[ANTIALIAS], "Off");

    // The middle button flips the switch in place, without opening the dialog, so no turn for
    // another dialog follows.
    run({{{ANTIALIAS, -1, "", 0, gl::MIDDLEMOUSE}, {CANCEL}}});
    EXPECT_EQ(user.seen.back()[ANTIALIAS], "ON");
    EXPECT_EQ(control.sampling, 1) << "switched on, and cancelled";
}

TEST_F(RenderSetup, EachButtonOpensItsDialog)
{
    control.output = VN_RENDER_BUILT_IN;
    run({{{DITHER}},
         {{dither::ACTIVE}, {dither::NOISE}, User::typed(dither::AMOUNT, "25"), {dither::OK}},
         {{CUSTOM}, {SWITCHES}},
         {{rendering_switches::SHADOWS}, {rendering_switches::TEXTURES_3D}, {rendering_switches::OK}},
         {{INCRUSTATION}},
         {{incrustation::ACTIVE}, {incrustation::TOP_RIGHT}, {incrustation::BLACK}, {incrustation::EXIT}},
         {{OK}}});
    EXPECT_TRUE(user.dialogs.empty());
    control.output = VN_RENDER_TRACER;
    // The same two buttons lead to other dialogs when the ray tracer is chosen.
    run({{{ANTIALIAS}},
         {User::typed(tracer_anti_aliasing::MAX_SAMPLES, "3"),
          User::typed(tracer_anti_aliasing::GREEN, "0.2"),
          {tracer_anti_aliasing::GAUSS},
          {tracer_anti_aliasing::OK}},
         {{BLUR}},
         {{tracer_motion_blur::ACTIVE},
          User::typed(tracer_motion_blur::SHUTTER_SPEED, "0.5"),
          {tracer_motion_blur::OK}},
         {{OK}}});
    EXPECT_TRUE(user.dialogs.empty());
    run({{{ANTIALIAS}},
         {{tracer_anti_aliasing::CANCEL}},
         {{BLUR}},
         {{tracer_motion_blur::CANCEL}},
         {{CANCEL}}}); // shows what was accepted
}

// The accepted text also says what each dialog shows when it opens again.
TEST_F(RenderSetup, EachControlCounts)
{
    // A lambda without captures gives each entry the same plain function type, also where the
    // dialog wants an argument such as the kind. The incrustation has a single button to leave,
    // which stands for both OK and CANCEL.
    const struct {
        void (*open)();
        int dialog, ok, cancel;
    } cases[] = {
        {[] { vn_renderOptionsDialog(VN_RENDER_BUILT_IN); }, built_in_renderer_options::DIALOG,
         built_in_renderer_options::OK, built_in_renderer_options::CANCEL},
        {[] { vn_dialogTracerOptions(); }, ray_tracer_options::DIALOG, ray_tracer_options::OK,
         ray_tracer_options::CANCEL},
        {[] { vn_blurDialog(); }, motion_blur::DIALOG, motion_blur::OK, motion_blur::CANCEL},
        {[] { vn_fieldsDialog(); }, fields::DIALOG, fields::OK, fields::CANCEL},
        {[] { vn_ditherDialog(); }, dither::DIALOG, dither::OK, dither::CANCEL},
        {[] { vn_renderSwitchesDialog(); }, rendering_switches::DIALOG, rendering_switches::OK,
         rendering_switches::CANCEL},
        {[] { vn_tracerAntialiasDialog(); }, tracer_anti_aliasing::DIALOG, tracer_anti_aliasing::OK,
         tracer_anti_aliasing::CANCEL},
        {vn_dialogIncrustation, incrustation::DIALOG, incrustation::EXIT, incrustation::EXIT},
        {vn_dialogFading, depth_fading::DIALOG, depth_fading::OK, depth_fading::CANCEL},
        {vn_dialogFog, layered_fog::DIALOG, layered_fog::OK, layered_fog::CANCEL},
        {vn_dialogAmbiance, ambience::DIALOG, ambience::OK, ambience::CANCEL},
    };
    for (const auto &[open, dialog, ok, cancel] : cases) {
        // Two scripts for two openings: the first changes every control and accepts, and the
        // second only looks at the result and leaves.
        user.dialogs = {User::eachControl(dialog, ok), {{cancel}}};
        open();
        open();
        EXPECT_TRUE(user.dialogs.empty()) << dialog;
    }
}

TEST_F(RenderSetup, EachKindHasItsOptions)
{
    using enum dialogs::ray_tracer_options::Item;
    // The local using hides the names of the setup dialog that the fixture brings in: CANCEL alone
    // would mean the button of the tracer's options here.
    constexpr int options = render_setup::OPTIONS, cancel = render_setup::CANCEL;
    // Both kinds share one options dialog.
    for (const int kind : {VN_RENDER_BUILT_IN, VN_RENDER_WIRE}) {
        control.output = kind;
        run({{{options}}, {{built_in_renderer_options::CANCEL}}, {{cancel}}});
    }
    control.output = VN_RENDER_TRACER;
    // ACCELERATION opens the dialog of the method that is selected at that moment, so the method
    // is clicked first each time.
    run({{{options}},
         {{RAY_CLASSIFICATION}, {ACCELERATION}},
         {{ray_classification::CANCEL}},
         {{SUBDIVISION}, {ACCELERATION}},
         {{space_subdivision::CANCEL}},
         {{CONTOURS}},
         {{tracer_contours::ACTIVE}, {tracer_contours::OK}},
         {{ray_tracer_options::CANCEL}},
         {{cancel}}});
}

// The scene API accepts no smaller value, and scenes must look the same with it.
TEST_F(RenderSetup, BlurBeginsAtAMovementByOnePixel)
{
    // 0.5 is raised to 1 and not refused, as OK still closes the dialog.
    run({{{BLUR}}, {User::typed(motion_blur::MOVEMENT, "0.5"), {motion_blur::OK}}, {{OK}}});
    EXPECT_EQ(1, control.rwminmov);
    run({{{BLUR}}, {User::typed(motion_blur::MOVEMENT, "1.5"), {motion_blur::OK}}, {{OK}}});
    EXPECT_EQ(1.5f, control.rwminmov);
}

// The marked view is named if it shows the scene; otherwise the view is found by its camera.
TEST_F(RenderSetup, DrawnKindsNameTheirView)
{
    char name[] = "Top";
    VN_Camera camera = {};
    __VN_Grafport view = {};
    view.name = name;
    view.camera = &camera;
    view.hilite = 1;
    // The canvas gets a single view that lives on this stack, so the former canvas must be put
    // back at the end.
    const VN_Canvas screen = std::exchange(VN_template, {});
    VN_template.nbViews = 1;
    VN_template.views = &view;
    control.output = VN_RENDER_BUILT_IN;
    VN_statusInitPath();
    VN_statusOpenFile();
    // The name is told only for a kind that draws a view, and only if that view shows the scene: a
    // schematic view doesn't, and the built-in renderer draws no view.
    const std::tuple<int, int, bool> cases[] = {{VN_RENDER_HIDDEN2, VN_VIEW_TOP, true},
                                                {VN_RENDER_HIDDEN2, VN_VIEW_SCHEMATIC, false},
                                                {VN_RENDER_BUILT_IN, VN_VIEW_TOP, false}};
    for (const auto &[kind, type, isNamed] : cases) {
        camera.viewType = type;
        const size_t logged = vn_messagesOfRun().size();
        // CANCEL leaves the control at the built-in renderer, so each case changes the kind from
        // the same start.
        run({{{KIND, kind}, {CANCEL}}});
        // The search begins behind the messages of the cases before.
        EXPECT_EQ(vn_messagesOfRun().find("\"Top\"", logged) != std::string::npos, isNamed);
    }
    vn_statusCloseFile();
    VN_statusDeleteFile();
    VN_template = screen;
}

// Depth cue and ghost renders are smoothed by the hardware, with a switch of its own.
TEST_F(RenderSetup, AntialiasingThatIsOffStaysOff)
{
    const int builtIn = VN_RENDER_BUILT_IN, depthCue = VN_RENDER_DEPTH_CUE;
    // Flips the switch with the middle button, without a dialog.
    const User::Action flip = {ANTIALIAS, -1, "", 0, gl::MIDDLEMOUSE};
    control.output = VN_RENDER_BUILT_IN;
    control.antalias = VN_ANTIALIAS_FIXED;
    control.sampling = 1;
    // The built-in renderer is off, but the hardware's switch is on by itself and shows as such.
    run({{{KIND, depthCue}, {OK}}});
    EXPECT_EQ("ON", user.seen.back()[ANTIALIAS]);
    EXPECT_EQ(VN_ANTIALIAS_HARDWARE, control.antalias);

    // Going back must not carry the hardware's ON over to the built-in renderer.
    run({{{KIND, builtIn}, {OK}}});
    EXPECT_EQ("Off", user.seen.back()[ANTIALIAS]);
    EXPECT_EQ(VN_ANTIALIAS_FIXED, control.antalias);
    EXPECT_EQ(1, control.sampling);

    // The first flip acts on the built-in renderer and the second on the hardware, whose switch
    // was on and ends as off.
    run({{flip, {KIND, depthCue}, flip, {OK}}});
    EXPECT_EQ("Off", user.seen.back()[ANTIALIAS]);
    EXPECT_EQ(VN_ANTIALIAS_FIXED, control.antalias);
    EXPECT_EQ(1, control.sampling);

    // Again one flip for each kind, now the hardware first. The second one switches the built-in
    // renderer on, which takes at least two samples, since one means off.
    run({{flip, {KIND, builtIn}, flip, {OK}}});
    EXPECT_EQ("ON", user.seen.back()[ANTIALIAS]);
    EXPECT_LE(2, control.sampling);
    // A detour through the hardware's method must bring the number of samples back.
    run({{{KIND, depthCue}, {OK}}});
    run({{{KIND, builtIn}, {OK}}});
    EXPECT_LE(2, control.sampling) << "as before";
}

TEST_F(RenderSetup, ACancelledSubRegionStaysAsItWas)
{
    using enum dialogs::sub_region::Item;
    const float left = control.lftsfo;
    user.dialogs = {{User::typed(LEFT_PERCENT, "70"), User::typed(RIGHT_PERCENT, "30"), {CANCEL}}};
    vn_dialogSubregion(200, 100);
    EXPECT_EQ(control.lftsfo, left);
    user.dialogs = {{User::typed(LEFT_PERCENT, "70"), User::typed(RIGHT_PERCENT, "30"), {OK}}};
    vn_dialogSubregion(200, 100);
    // Left at 70 % and right at 30 % change places. The right margin is counted from the right
    // edge, 1 - 0.7 = 0.3, so both are equal. The control holds floats, which can't match the
    // double .3 exactly.
    EXPECT_NEAR(control.lftsfo, .3, 1e-6) << "turned round";
    EXPECT_NEAR(control.rgtsfo, .3, 1e-6);
}

TEST_F(RenderSetup, LinksOfTheTracerAreLines)
{
    using enum dialogs::link_string::Item;
    user.dialogs = {{{LINES, 1}, {ADD}},
                    {User::typed(edit_selected_line::LINE, "between"), {edit_selected_line::OK}},
                    {{LINES, 0}, {EDIT}},
                    {User::typed(edit_selected_line::LINE, "top"), {edit_selected_line::OK}},
                    {{LINES, 3}, {DELETE}, {OK}}};
    EXPECT_EQ(vn_linkStringEdit("first\n\nsecond\nthird"), "top\nbetween\nsecond");
    // After CANCEL the text comes back as it was given, in spite of the deleted line.
    user.dialogs = {{{LINES, 0}, {DELETE}, {CANCEL}}};
    EXPECT_EQ(vn_linkStringEdit("first\nsecond"), "first\nsecond");
}
