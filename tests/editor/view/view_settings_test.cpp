// Settings of a view: grid, rulers, snapping, camera control, clipping planes

#include <filesystem>
#include <fstream>
#include <utility>

#include "core/database/playctrl.h"
#include "core/geometry/face.h"
#include "core/geometry/primitive.h"
#include "core/matter/render/rencontrol.h"
#include "core/model/graflist/gprops.h"
#include "core/picture/picture.h"
#include "core/picture/png.h"
#include "core/system/process.h"
#include "core/system/temporary_value.h"
#include "dialogs/browser.h"
#include "dialogs/depth_cue.h"
#include "dialogs/ghost_frames.h"
#include "dialogs/hardware_render_setup.h"
#include "dialogs/layout.h"
#include "dialogs/render_setup.h"
#include "dialogs/rotoscopy.h"
#include "dialogs/scene_viewer.h"
#include "editor/render/setup.h"
#include "editor/view/camera_control.h"
#include "editor/view/display_modes.h"
#include "editor/view/draw_over.h"
#include "editor/view/gadgets.h"
#include "editor/view/postscript.h"
#include "editor/view/refresh.h"
#include "editor/view/scene_viewer.h"
#include "editor/view/settings.h"
#include "editor/view/shading_dialog.h"
#include "editor/view/view.h"
#include "platform/irix/clock.h"
#include "tests/built.h"
#include "tests/database/current_scene.h"
#include "tests/database/sample_models.h"
#include "tests/editor/dialog_user.h"
#include "tests/editor/view/screen_layout.h"
#include "tests/folder.h"

using namespace dialogs;

namespace
{
// Each test queues in user.dialogs one list of actions for each dialog it expects, calls the
// command, and then reads the view, when the dialog is already closed. The members are destroyed
// in reverse order after the destructor's body, so its refresh still finds the user, the four
// views and the module pages.
struct ViewSettings : CurrentScene {
    ~ViewSettings() override
    {
        vn_refreshContents();
        vn_refreshNow();
        transcriptScreen(); // while the user's window is open
    }

    const std::vector<VN_Canvas *> &pages = modulePages(); // with the dialogs
    FourViews views;
    PresentUser user;

    // Runs before the destructor, so the screen is compared as the test left it, before the last
    // refresh.
    void TearDown() override
    {
        FourViews::compareScreen();
        CurrentScene::TearDown();
    }
    static __VN_Grafport &view(int i) { return VN_template.views[i]; }
    // Replaces whatever scripts are left by a single one. The actions must end with one that
    // closes the dialog, such as OK, CANCEL or ALL_VIEWS, because the checks that follow the call
    // read the result.
    void edit(int i, std::deque<DialogUser::Action> actions)
    {
        user.dialogs = {std::move(actions)};
        vn_dialogLayout(&view(i));
    }
};

TEST_F(ViewSettings, ApplyToOneViewOrToAll)
{
    using enum dialogs::layout::Item;
    // Read from view 1 but compared with view 0 too, so both must start with the same grid
    // setting.
    const int before = view(1).grid->showGrid;
    edit(0, {{GRID}, {MAGNET}, {CANCEL}});
    EXPECT_EQ(before, view(0).grid->showGrid);

    edit(0, {{GRID}, DialogUser::typed(STEP_Y, "2.5"), {FIELD}, {OK}});
    EXPECT_EQ(!before, view(0).grid->showGrid);
    EXPECT_EQ(2.5f, view(0).grid->snapStep[1]);
    EXPECT_EQ(1, view(0).grid->showField) << "only a perspective view has one";
    EXPECT_EQ(before, view(1).grid->showGrid);

    // Only RULERS and CONTROL are clicked, yet the grid is expected to change in all four views:
    // ALL_VIEWS also hands on what the dialog before had set in view 0.
    edit(0, {{RULERS}, {CONTROL}, {ALL_VIEWS}});
    for (int i = 0; i < 4; ++i) {
        SCOPED_TRACE(i);
        const bool isPlain = view(i).camera->viewType != VN_VIEW_PERSPECTIVE;
        EXPECT_EQ(!before, view(i).grid->showGrid);
        EXPECT_EQ(isPlain, view(i).horizRuler->active);
        EXPECT_EQ(isPlain, view(i).ctrlCam->shown);
    }
    edit(0, {{RULERS}, {CONTROL}, {GRID}, {ALL_VIEWS}});
    EXPECT_EQ(0, view(1).horizRuler->active);
}

// The user enters clipping planes as world coordinates, in any order. The camera stores distances.
TEST_F(ViewSettings, ClipAlongTheAxisOfEachView)
{
    using enum dialogs::layout::Item;
    const VN_Camera former = *view(0).camera;
    view(0).camera->position.z = 10;
    // Seen from z = 10, a world coordinate z lies at the distance 10 - z: 5 and -5 give 5 and 15,
    // while -20 and 8 give 30 and 2, which are sorted. In the second row, 5 and 5.05 give 5 and
    // 4.95, which is too thin a slice, and the planes of the row before are expected to stay. So
    // the order of the rows matters.
    const struct {
        const char *from, *to;
        float near, far;
    } cases[] = {{"5", "-5", 5, 15}, {"5", "5.05", 5, 15}, {"-20", "8", 2, 30}};
    for (const auto &c : cases) {
        SCOPED_TRACE(c.from);
        edit(0, {DialogUser::typed(CLIP_FROM, c.from), DialogUser::typed(CLIP_TO, c.to), {OK}});
        EXPECT_FLOAT_EQ(c.near, view(0).camera->nearPlane);
        EXPECT_FLOAT_EQ(c.far, view(0).camera->farPlane);
    }
    *view(0).camera = former;
}

TEST_F(ViewSettings, TurnTheCameraByATypedAngle)
{
    __VN_Grafport &front = view(0);
    VN_ctrlCamToggle(&front, /*on=*/1);
    const int x = front.frame.xmax - 92 + 33, y = front.frame.ymax - VN_titleHeight - 33; // its readout
    // Plays a click on the readout and then the keys, and passes the click on as an event loop
    // would: the queue is read up to the press, which the handler learns from its arguments, while
    // the release and the keys stay in the queue for it.
    const auto type = [&](const std::string &keys) {
        std::vector steps = {gl::pointer(x, y), gl::press(gl::LEFTMOUSE), gl::release(gl::LEFTMOUSE)};
        for (const char key : keys)
            steps.push_back(gl::type(key));
        gl::play(steps);
        for (short value; gl::qread(&value) != gl::LEFTMOUSE;)
            ;
        VN_ctrlButHandler(&front, x, y);
    };
    front.ctrlCam->angle = 12.34f;
    type("\r");
    EXPECT_EQ(12.34f, front.ctrlCam->angle) << "nothing was typed";
    type("90\r");
    EXPECT_EQ(90, front.ctrlCam->angle);
    EXPECT_NEAR(100, front.camera->position.x - front.camera->interest.x, 0.1);

    const int middle = front.frame.ymax - VN_titleHeight - 33, left = x - 28; // the ring is there
    gl::play({gl::pointer(left, middle), gl::press(gl::LEFTMOUSE), gl::pointer(x + 28, middle),
              gl::pointer(x + 29, middle), gl::release(gl::LEFTMOUSE)});
    for (short value; gl::qread(&value) != gl::LEFTMOUSE;)
        ;
    // The typed angle is already 90. Without this start at -90, the check below would pass even if
    // the drag did nothing.
    front.ctrlCam->angle = -90;
    VN_ctrlButHandler(&front, left, middle);
    EXPECT_NEAR(90, front.ctrlCam->angle, 2) << "dragged there";

    // x and y receive the left and the right limit, so their mean is the middle of the view.
    VN_Vector across = {};
    VN_windowLimitsHoriz(&front, &across);
    EXPECT_NEAR(front.camera->interest.x, (across.x + across.y) / 2, 1e-3)
        << "rulers measure what is looked at";
    VN_ctrlCamToggle(&front, /*on=*/0);
}

// Lines are drawn into the main window, shaded views have one of their own.
TEST_F(ViewSettings, TurnTheCameraInEachDisplay)
{
    __VN_Grafport &front = view(0);
    __VN_Model *cube = newModel("cube");
    VN_modelAddDefinition(cube, VN_MODELTYPE_MESH, VN_meshCube({3, 2, 1}, {-1, -1, -1}));
    VN_graflistAddData(list, cube, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    const int x = front.frame.xmax - 92 + 33,
              y = front.frame.ymax - VN_titleHeight - 33; // middle of the ring
    for (const VN_DisplayType display : {VN_DISPLAY_WIRE, VN_DISPLAY_SHADE})
        for (const int button : {gl::LEFTMOUSE, gl::MIDDLEMOUSE}) {
            VN_dispModeToggle(&front, display);
            VN_ctrlCamToggle(&front, /*on=*/1);
            const int end = button == gl::LEFTMOUSE ? x + 20 : x - 10;
            gl::play({gl::pointer(x - 28, y), gl::press(button), gl::pointer(x, y - 28),
                      gl::pointer(end, y - 20), gl::pointer(end, y - 21), gl::release(button)});
            for (short value; gl::qread(&value) != button;)
                ;
            VN_ctrlButHandler(&front, x - 28, y);
            EXPECT_EQ(0, front.gprops->glbVar->do_optimize) << "it is shaded wholly again";
            vn_refreshNow();
            transcriptScreen();
            VN_ctrlCamToggle(&front, /*on=*/0);
        }
    VN_dispModeToggle(&front, VN_DISPLAY_WIRE);
}

// A number is accepted when the user leaves its field: by Return, by Tab, or by a click on OK.
TEST_F(ViewSettings, TakeATypedColour)
{
    using enum dialogs::depth_cue::Item;
    // The last case has no key that leaves the field: there the click on OK alone must take the
    // number.
    for (const char *leaving : {"\r", "\t", ""}) {
        SCOPED_TRACE(*leaving);
        __VN_Grafport &front = view(0);
        // Back to the defaults in each round, or the 255 of the round before would satisfy the
        // check.
        VN_ghostSetDefault(&front);
        user.dialogs = {{{ghost_frames::SECOND_SWATCH},
                         {ghost_frames::OK, -1, std::string("1") + leaving, ghost_frames::GREEN}}};
        EXPECT_EQ(1, vn_dialogGhostFrame(&front));
        // The field takes a share up to 1 and the view keeps a byte, so 1 becomes 255. Only the
        // second swatch was picked, so the colour of the ghosts before stays at 0.
        EXPECT_EQ(255, front.ghost.ghAfterColour[1]);
        EXPECT_EQ(0, front.ghost.ghBeforeColour[1]);

        front.depthCue.dcGreen = 0;
        user.dialogs = {{{OK, -1, std::string("1") + leaving, GREEN}}};
        VN_dialogDepthcue(&front);
        EXPECT_EQ(255, front.depthCue.dcGreen);
    }

    // 200 is beyond the range and becomes 1 when the click on SMOOTH leaves the field. The dialog
    // is then cancelled, so the check looks at the text seen in it and not at the view.
    user.dialogs = {{DialogUser::typedThen(GREEN, "200", SMOOTH), {CANCEL}}};
    VN_dialogDepthcue(&view(0));
    EXPECT_EQ("1", user.seen.back()[GREEN]) << "there is no more";
}

TEST_F(ViewSettings, GhostsAreFramesOfTheScene)
{
    using enum dialogs::ghost_frames::Item;
    const TemporaryValue first(VN_frameStart, 1), last(VN_frameEnd, 48);
    __VN_Grafport &front = view(0);
    // Of 20 and 2000 only the first lies within 1 to 48, so one ghost is added.
    user.dialogs = {
        {DialogUser::typedThen(FRAME, "20", ADD), DialogUser::typedThen(FRAME, "2000", ADD), {OK}}};
    EXPECT_EQ(1, vn_dialogGhostFrame(&front));
    ASSERT_EQ(1, front.ghost.ghStaticCount);
    EXPECT_EQ(20, front.ghost.ghStatic[0].frame);

    // Each keeps the colour that is chosen for it.
    user.dialogs = {{DialogUser::typedThen(FRAME, "30", ADD),
                     {FIXED, 0},
                     {FIXED, 1},
                     DialogUser::typedThen(BLUE, "0.5", OK)},
                    {{FIXED, 1}, {OK}}};
    // The first round adds frame 30 as row 1, after frame 20 in row 0, and gives it a blue of 0.5.
    // The second opens the dialog anew and picks row 1, so its colour has to come from the view.
    for (int i = 0; i < 2; ++i)
        vn_dialogGhostFrame(&front);
}

// If no picture is set, the display mode asks for one. Cancelling must keep the former display.
TEST_F(ViewSettings, StayWhenNoPictureIsChosen)
{
    using enum dialogs::rotoscopy::Item;
    __VN_Grafport &perspective = view(3);
    ASSERT_EQ(1, VN_dispModeToggle(&perspective, VN_DISPLAY_SHADE));
    vn_refreshChanged();
    vn_refreshNow();
    gl::winset(perspective.glWindow);
    // One flat colour fills the window, so that a redraw by a cancelled change would show in the
    // pixels.
    gl::cpack(0x123456);
    gl::clear();
    gl::swapbuffers();
    const auto shown = [&] { return gl::image(perspective.glWindow).pixels; };
    const auto before = shown();
    for (const VN_DisplayType display : {VN_DISPLAY_ROTO_W, VN_DISPLAY_ROTO_SH}) {
        user.dialogs = {{{CANCEL}}};
        EXPECT_EQ(0, VN_dispModeToggle(&perspective, display));
        // An empty queue proves that the dialog was opened; a plain refusal would return 0 as
        // well.
        EXPECT_TRUE(user.dialogs.empty());
        EXPECT_EQ(VN_DISPLAY_SHADE, perspective.displayType);
        EXPECT_EQ(before, shown());
    }
    VN_dispModeToggle(&perspective, VN_DISPLAY_WIRE);
}

TEST_F(ViewSettings, PicturesOfOtherProgramsLieBehindAView)
{
    using enum dialogs::rotoscopy::Item;
    const std::string folder = testing::TempDir() + "behind_a_view";
    std::filesystem::remove_all(folder);
    std::filesystem::create_directory(folder);
    setenv("VN_IMAGE_PATH", built("3D/dso/vnl").c_str(), 1);
    // The path is an owned C string: the copy is freed at the end, when the former pointer is put
    // back.
    char *const former = std::exchange(VN_texturePath, strdup(folder.c_str()));
    const uint32_t pixels[4] = {};
    for (const char *name : {"/plan.png", "/walk.1.png", "/walk.2.png"})
        ASSERT_TRUE(writePng((folder + name).c_str(), 2, 2, pixels));

    __VN_Grafport &front = view(0);
    // Picks a kind and a file in the dialog and returns the width of the picture that is found, 2
    // for the files written above, or 0 if there is no valid one.
    const auto choose = [&](const std::string &name, int kind) {
        user.dialogs = {{{kind}, DialogUser::typed(NAME, folder + name), {OK}}};
        VN_dialogDrawOver(&front);
        VN_Picture header = {};
        return VN_dovPictValid(&front, &header) ? header.width : 0;
    };
    EXPECT_EQ(2, choose("/plan.png", SINGLE));
    EXPECT_EQ(2, choose("/walk.2.png", SEQUENCE)) << "begins with walk.1";

    // What is typed for a sequence is there when the dialog opens again.
    std::deque<DialogUser::Action> typed;
    // Each field gets its own item number, so fields that are mixed up show when the dialog opens
    // again.
    for (const int field : {FIRST, LAST, STEP, START, NB_FULL, NB_REDUCED})
        typed.push_back(DialogUser::typed(field, std::to_string(field)));
    typed.insert(typed.end(), {{RATIO}, {OK}});
    user.dialogs = {typed, {{CANCEL}}};
    VN_dialogDrawOver(&front);
    VN_dialogDrawOver(&front);
    // FIRST and START go back to 1, the number of the first file, because the item numbers typed
    // above were only markers.
    user.dialogs = {{DialogUser::typed(FIRST, "1"), DialogUser::typed(START, "1"), {OK}}};
    VN_dialogDrawOver(&front);

    // Renders over the picture have its size, and the view keeps its own.
    front.hilite = 1;
    const int width = front.viewport.xmax - front.viewport.xmin;
    const float aspect = front.camera->aspect;
    user.dialogs = {{{dialogs::render_setup::KIND, VN_RENDER_ROTO_WIRE}, {dialogs::render_setup::CANCEL}}};
    vn_dialogRender();
    EXPECT_EQ("2", user.seen.back()[dialogs::render_setup::WIDTH]);
    {
        // With the kind already set to one over a picture, the width of 500 counts as the user's
        // choice and is not replaced by the picture's 2.
        const TemporaryValue kind(VN_defaultControl.output, VN_RENDER_ROTO_WIRE),
            size(VN_defaultControl.xres, int16_t(500));
        user.dialogs = {{{dialogs::render_setup::CANCEL}}};
        vn_dialogRender();
        EXPECT_EQ("500", user.seen.back()[dialogs::render_setup::WIDTH]) << "chosen before";
    }
    EXPECT_EQ(width, front.viewport.xmax - front.viewport.xmin);
    EXPECT_EQ(aspect, front.camera->aspect);
    front.hilite = 0;

    free(std::exchange(VN_texturePath, former));
    free(front.rotoSettings.dovName);
    vn_dropDrawOverSlots(&front);
    VN_initRotoscopy(&front);
    std::filesystem::remove_all(folder);
}

TEST_F(ViewSettings, ChangeHowItIsShaded)
{
    using enum dialogs::hardware_render_setup::Item;
    // A copy, so that the dialog changes the test's settings and not the defaults of the program,
    // which serve for comparison.
    VN_GpropsGbl shared = VN_gpropsGblDef;
    VN_GraphicProps props = {};
    VN_GpropsInit(&props);
    props.glbVar = &shared;
    props.optimize = 5; // as in a damaged setup
    props.material.matte = 1;

    // Texturing is off, so the click on ALPHA_BLENDING has no effect. The optimisation of 5 is
    // expected to come back as 1, although no action touches it.
    user.dialogs = {{{ALPHA_BLENDING}, {MATTE}, {EXIT}}};
    VN_dialogHardShade(&props);
    EXPECT_EQ(0, shared.blending) << "greyed without textures";
    EXPECT_EQ(VN_gpropsGblDef.patch_lod, shared.patch_lod);
    EXPECT_EQ(1, props.optimize);
    EXPECT_EQ(0, props.showGmatte) << "the display's affair";

    // The order counts: TEXTURES must be on before ALPHA_BLENDING can be clicked, and OF_MATERIALS
    // switches off the local textures, after which CURRENT_LOCAL is greyed.
    user.dialogs = {{{TEXTURES}, {ON_ALL}, {ALPHA_BLENDING}, {OF_MATERIALS}, {CURRENT_LOCAL}, {EXIT}}};
    VN_dialogHardShade(&props);
    EXPECT_EQ(1, props.texture.active);
    EXPECT_EQ(0, props.texture.selected);
    EXPECT_EQ(1, shared.blending);
    EXPECT_EQ(0, shared.lclTextures);
    EXPECT_EQ(0, shared.lclCurrentOnly) << "greyed without them";
}

TEST_F(ViewSettings, OfTheSceneViewerAreChosenInIt)
{
    using enum dialogs::scene_viewer::Item;
    __VN_Model *cube = newModel("cube");
    VN_modelAddDefinition(cube, VN_MODELTYPE_MESH, VN_meshCube({30, 20, 10}, {-10, -10, -10}));
    VN_graflistAddData(list, cube, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    VN_Camera camera = {};
    VN_procData->camera = &camera;
    // The first viewer takes the choices and closes with OK; the second opens with them and is
    // left at once.
    user.dialogs = {{{DECAL}, {TILED}, {GLOBAL_FIRST}, {EVERYTHING}, {ICONS}, {TEXTURES}, {OK}}, {{EXIT}}};
    for (int i = 0; i < 2; ++i)
        EXPECT_EQ(1, VN_viewer(dict, /*callback=*/nullptr));
    VN_procData->camera = nullptr;
}

TEST_F(ViewSettings, BelongToItsDisplay)
{
    __VN_Grafport &perspective = view(3);
    for (const auto &[display, exit] :
         {std::pair<VN_DisplayType, int>(VN_DISPLAY_SHADE, hardware_render_setup::EXIT),
          {VN_DISPLAY_DEPTH, depth_cue::CANCEL},
          {VN_DISPLAY_GHOST, ghost_frames::CANCEL}}) {
        ASSERT_EQ(1, VN_dispModeToggle(&perspective, display));
        user.dialogs = {{{exit}}};
        VN_Event click = {};
        click.code = gl::LEFTMOUSE;
        VN_displayModeSetup(&perspective, &click);
        EXPECT_TRUE(user.dialogs.empty());
        // The middle button goes back to the former display, which is wire in each round because
        // the round before ended there.
        click.code = gl::MIDDLEMOUSE;
        EXPECT_EQ(1, VN_displayModeHandle(&perspective, &click));
        EXPECT_EQ(VN_DISPLAY_WIRE, perspective.displayType) << "the one before";
    }
}

// In each kind of view, each one is clicked. Dialogs are cancelled.
TEST_F(ViewSettings, AreReachedByTheGadgetsOfTheViews)
{
    VN_GrafList curves = {};
    const TemporaryValue edited(VN_scngl, &curves);
    // Static, because the two lambdas below capture nothing. This clock moves only when the
    // program waits, so lit gadgets cost the test no real time.
    static double passed = 0; // each gadget is lit for a while
    const irix::Clock clock =
        irix::setClock({[] { return passed; }, [](double seconds) { passed += seconds; }});
    __VN_Grafport &wide = view(1);
    const int right = std::exchange(wide.frame.xmax, 1279);
    for (int slot = 0; slot < VN_SLOT_SPREADSHEET; ++slot) {
        VN_setCurrentCam(&wide, slot);
        VN_getWindowViewport(&wide);
        transcriptDo(wide.name);
        // The places are gathered before the first click, because a click may change the view
        // whose gadgets are being walked.
        std::vector<std::pair<std::string, int>> places;
        vn_eachGadget(wide.camera->viewType, [&](const VN_Gadget &gadget, VN_GadgetExtent extent) {
            if (!gadget.opensMenu)
                places.push_back({gadget.label, wide.frame.xmin + extent.x + 4});
        });
        for (const auto &[label, x] : places) {
            transcriptDo("click " + label);
            constexpr int cancel = 2;
            // A gadget need not open a dialog. The script is there in case one does, and it is
            // cleared after the click so that it cannot answer the dialog of the next gadget.
            user.dialogs = {{{cancel}}};
            VN_Event click = {};
            click.code = gl::LEFTMOUSE;
            VN_viewSelect(nullptr, &click, x, wide.frame.ymax - 8);
            user.dialogs.clear();
        }
    }
    transcriptDo("");
    irix::setClock(clock);
    wide.frame.xmax = right;
}

TEST_F(ViewSettings, EachFrameIsWrittenWhileTheUserWantsIt)
{
    const OwnFolder own;
    std::filesystem::current_path(own); // where the browser begins
    const std::string folder = own;
    user.dialogs = {{DialogUser::typedThen(browser::NAME, folder + "/shown", browser::OK)}};
    VN_postscriptPreview(/*on=*/1);
    view(0).hilite = 1;
    VN_sceneFrameRefreshLoop(3);
    VN_postscriptPreview(/*on=*/0);
    VN_sceneFrameRefreshLoop(4);
    view(0).hilite = 0;
    VN_frameCurrent = 1;
    EXPECT_TRUE(std::filesystem::exists(folder + "/shown.3.ps"));
    EXPECT_FALSE(std::filesystem::exists(folder + "/shown.4.ps"));
}

TEST_F(ViewSettings, WithoutFacesThereAreNoOutlinesToWrite)
{
    view(0).hilite = 1;
    user.readsMessages = true;
    VN_packageDump();
    ASSERT_EQ(1u, user.asked.size());
    EXPECT_EQ("There is nothing to write:", user.asked[0].substr(0, user.asked[0].find('|')));
}

TEST_F(ViewSettings, AllOutlinesOfAFaceAreWritten)
{
    __VN_Model *ring = newModel("ring");
    VN_modelAddDefinition(ring, VN_MODELTYPE_FACE, sampleFace(/*nurbs=*/false));
    VN_graflistAddData(list, ring, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    const TemporaryValue seen(view(0).grafList, VN_procData->grafIndex);
    const OwnFolder folder;
    std::filesystem::current_path(folder); // where the browser begins
    const std::string name = folder / "outlines";
    view(0).hilite = 1;
    user.dialogs = {{DialogUser::typedThen(browser::NAME, name, browser::OK)}};
    VN_packageDump();

    std::ifstream page(name + ".ps");
    int outlines = 0;
    // A moveto, written as m, begins an outline, so counting these lines counts the outlines. A
    // file that cannot be opened gives 0 and fails the check.
    for (std::string line; getline(page, line);)
        outlines += line.ends_with(" m");
    EXPECT_EQ(3, outlines) << "the page's frame, the border and the hole";
}

} // namespace
