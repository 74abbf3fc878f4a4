// Functions that evaluate other frames must restore the frame of the slider, so that the next key or file is right.

#include <algorithm>

#include "core/anim/dopesheet.h"
#include "core/anim/dopesheet_rows.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/plot.h"
#include "core/anim/savekey/keying.h"
#include "core/anim/updlist.h"
#include "core/database/playctrl.h"
#include "core/database/settings.h"
#include "core/geometry/primitive.h"
#include "core/matter/render/rencontrol.h"
#include "core/model/graflist/gprops.h"
#include "core/model/model_types.h"
#include "core/model/view.h"
#include "core/qstretch/quick_stretch.h"
#include "editor/anim/plot_commands.h"
#include "editor/render/view_render.h"
#include "editor/system/settings_dialogs.h"
#include "editor/view/display_modes.h"
#include "editor/view/fastplay.h"
#include "editor/view/refresh.h"
#include "tests/anim/animated_scene.h"
#include "tests/editor/view/screen_layout.h"
#include "tests/one_command.h"

namespace
{
// A model whose position is the number of the frame
struct PresentFrame : AnimatedScene {
    // The curve rises from 0 to 100 within 100 frames, so the model's x tells which frame was
    // evaluated last. Each test begins at frame 9. The model is selected, which commands that work
    // on the selection need.
    void SetUp() override
    {
        AnimatedScene::SetUp();
        views.emplace();
        for (int i = 0; i < 4; ++i)
            VN_template.views[i].grafList = VN_procData->grafIndex;
        VN_mdlPers = &VN_template.views[3];
        VN_frameStart = 1;
        VN_frameEnd = 40;
        VN_frameStep = 1;
        model = newModel("runner");
        VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        VN_selectGrafnode(list, VN_findGlData(list, model, VN_GRAF_MODEL), VN_ONLY_NODE);
        animate(model, VN_FCV_MODEL_TRANSLATION_X, {{0, 0}, {100 / VN_frameRate, 100}});
        goTo(9);
    }
    // The recorded frames are deleted while the views still exist, and VN_mdlPers must not point
    // to a view that is gone. The range of frames is global, so it is put back for other tests.
    void TearDown() override
    {
        VN_fastPlayDeleteAll(nullptr);
        VN_mdlPers = nullptr;
        views.reset();
        VN_frameStart = VN_frameCurrent = 1;
        VN_frameEnd = 100;
        AnimatedScene::TearDown();
    }

    // Sets the slider as well as the scene. Evaluating a frame alone doesn't show what the slider
    // says, and the tests check both.
    static void goTo(int frame)
    {
        VN_frameCurrent = frame;
        VN_sceneFrameUpdate(frame);
    }

    std::optional<FourViews> views;
    __VN_Model *model = nullptr;
};

void showGhosts()
{
    __VN_Grafport &view = VN_template.views[0];
    ASSERT_EQ(1, VN_dispModeToggle(&view, VN_DISPLAY_GHOST));
    VN_playBackRun = 1;
    vn_refreshContents();
    vn_refreshNow(); // records the present frame
    VN_playBackRun = 0;
    ASSERT_TRUE(vn_fastPlayHas(&view, VN_frameCurrent));
    // A ghost at frame 40 makes the view evaluate that frame, far from the present one. Playback
    // is off by now, so the ghost is recorded for its own sake.
    view.ghost.ghStaticCount = 1;
    view.ghost.ghStatic[0] = {{1, 0, 0}, 40};
    vn_refreshContents();
    vn_refreshNow();
    EXPECT_TRUE(vn_fastPlayHas(&view, 40));
    view.ghost.ghStaticCount = 0;
    VN_dispModeToggle(&view, VN_DISPLAY_WIRE);
}

void stepOntoRecordedFrames()
{
    __VN_Grafport &view = VN_template.views[0];
    view.fastPlay.on = 1;
    VN_fastPlaySet(1);
    VN_playBackRun = 1;
    // Frame 9 is recorded on the way, so the step after the loop goes to a frame that can be
    // replayed instead of being evaluated. The model could then still be at frame 10.
    for (const int frame : {10, 9, 10})
        VN_sceneFrameRefreshLoop(frame);
    EXPECT_TRUE(vn_fastPlayHas(&view, 9));
    VN_sceneFrameRefreshLoop(9);
    VN_playBackRun = 0;
    VN_sceneRefreshSelection(); // as at the end of every playback
    view.fastPlay.on = 0;
    VN_fastPlaySet(0);
}

void drawSequence()
{
    VN_RenControl &control = VN_defaultControl;
    // The settings are global, and rleprefx points into the local name. The copy must be put back
    // before the name is destroyed.
    const VN_RenControl former = control;
    std::string name = testing::TempDir() + "run";
    control.rleprefx = name.data();
    control.xres = control.yres = 32;
    control.rstrtfrm = 20;
    control.rendfrm = 21;
    control.rfrminc = 1;
    control.outtofil = 0;
    VN_GraphicProps props = {};
    VN_GpropsInit(&props);
    VN_renderSgi(VN_DISPLAY_DEPTH, &props);
    control = former;
}

void showNeighbours()
{
    __VN_Grafport &view = VN_template.views[0];
    ASSERT_EQ(1, VN_dispModeToggle(&view, VN_DISPLAY_GHOST));
    // Two neighbours after frame 9 reach to frame 11. The next key is the one that the test has
    // set for the walker at frame 30.
    view.ghost.ghBefore = view.ghost.ghAfter = 2;
    view.ghost.ghKeysAfter = 1;
    vn_refreshContents();
    vn_refreshNow();
    EXPECT_EQ(1, vn_fastPlayHas(&view, 11));
    EXPECT_EQ(1, vn_fastPlayHas(&view, 30)) << "the next key";
    VN_dispModeToggle(&view, VN_DISPLAY_WIRE);
}

void plot()
{
    EXPECT_TRUE(vn_plotFrames(VN_PLOT_TRANSLATION, 20, 25));
}

void copyAlongTime()
{
    VN_glbDuplic = {};
    VN_glbDuplic.startFrame = 20;
    VN_glbDuplic.endFrame = 25;
    VN_duplicateFromAnim(5, /*instance=*/0);
}

// Switching twice leaves the preference as it was, while both changes have to keep the scene's
// values.
void scaleOtherwise()
{
    for (int i = 0; i < 2; ++i)
        vn_togglePreference(&VN_glbManip.scalingMethod);
}

// The undone command has changed nothing but the last frame. The values that an earlier command
// has set must survive it. The history is dropped so that the next case starts without one.
void undo()
{
    inOneCommand([] { ++VN_frameEnd; });
    EXPECT_EQ(1, VN_historyUndoRedo(VN_UNDO));
    VN_historyDispose();
}
} // namespace

TEST_F(PresentFrame, IsRestoredAfterOthersWereEvaluated)
{
    const struct {
        const char *what;
        void (*run)();
    } cases[] = {{"ghosts", showGhosts},
                 {"fast playback", stepOntoRecordedFrames},
                 {"frames that are drawn", drawSequence},
                 {"values that are plotted", plot}};
    for (const auto &[what, run] : cases) {
        goTo(9);
        ASSERT_NEAR(9, model->trans.x, 1e-3);
        run();
        EXPECT_EQ(9, VN_frameCurrent) << what;
        EXPECT_NEAR(9, model->trans.x, 1e-3) << what;
    }
}

TEST_F(PresentFrame, KeepsValuesWithoutKeys)
{
    const struct {
        const char *what;
        void (*run)();
    } cases[] = {{"ghosts", showNeighbours},
                 {"values that are plotted", plot},
                 {"undo", undo},
                 {"another scaling method", scaleOtherwise},
                 {"copies along time", copyAlongTime}};
    __VN_Model *walker = newModel("walker"); // with its keys on a path
    VN_graflistAddData(list, walker, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    for (const int frame : {1, 30}) {
        goTo(frame);
        walker->trans.x = float(frame);
        vn_keyOnPath(walker, VN_GRAF_MODEL, /*link=*/1);
    }
    // The keys have created the path, a model of its own, which the fixture has to dispose too.
    models.push_back(walker->path);
    // A stretch depends on speeds, for which former frames are evaluated
    const int index = vn_elementOf(model)->index;
    VN_elemdictAddCompleteRelation(dict, &VN_RD, index, index, VN_REL_QUICK_STRETCH, 1, 0,
                                   VN_QuickStretchCreateData(nullptr), /*active=*/1);
    for (const auto &[what, run] : cases) {
        // Evaluating the frame discards the 33 and 44 of the case before, which the assertion
        // checks. The values are then set without keys, so a function that evaluates frame 9 anew
        // would lose them.
        goTo(9);
        ASSERT_NEAR(0, walker->trans.y, 1e-3);
        inOneCommand([&] {
            model->trans.x = 33;
            walker->trans.y = 44;
        });
        run();
        EXPECT_EQ(9, VN_frameCurrent) << what;
        EXPECT_NEAR(33, model->trans.x, 1e-3) << what;
        EXPECT_NEAR(44, walker->trans.y, 1e-3) << what;
    }
    goTo(9);
    EXPECT_NEAR(9, model->trans.x, 1e-3) << "until the frame is shown anew";
    // Copying along time has added models to the list. They are handed to the fixture for
    // disposal, but not those that it already has.
    for (const __VN_GrafNode *node : vn_nodes(list))
        if (__VN_Model *copy = vn_modelOf(node); copy && std::ranges::find(models, copy) == models.end())
            models.push_back(copy);
}

TEST_F(PresentFrame, AnEditedCurveMovesItsObjectAndNoOther)
{
    __VN_Model *posed = newModel("posed");
    VN_graflistAddData(list, posed, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    animate(posed, VN_FCV_MODEL_TRANSLATION_X, {{0, 0}, {1, 0}});
    goTo(9);
    inOneCommand([=] { posed->trans.x = 33; });
    const auto raise = [](__VN_Model *edited) {
        inOneCommand([=] {
            // Both keys have values above -1, so the whole curve rises by 5. At frame 9 the model
            // goes from 9 to 14 and then to 19.
            vn_fcurveIncValueAbove(
                VN_edFindFcv(vn_elementOf(edited), VN_RELGR_TRANSFO, VN_ATTR_MODEL_TRANSLATION),
                /*threshold=*/-1, 5);
            VN_sceneRefresh();
        });
    };
    for (const float x : {14.0f, 19.0f}) {
        raise(model);
        EXPECT_NEAR(x, model->trans.x, 1e-3);
        EXPECT_NEAR(33, posed->trans.x, 1e-3);
    }
    // Its curve is 0 throughout, so raising it gives 5 and replaces the 33 that had no key.
    raise(posed);
    EXPECT_NEAR(5, posed->trans.x, 1e-3) << "the user wants to see the edit";

    __VN_Model *still = newModel("still");
    VN_graflistAddData(list, still, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    inOneCommand([=, this] {
        animate(still, VN_FCV_MODEL_TRANSLATION_X, {{0, 4}, {1, 4}});
        VN_sceneRefresh();
    });
    EXPECT_NEAR(4, still->trans.x, 1e-3) << "a new curve";
}

// The models beside the zone come to the present frame when it vanishes.
TEST_F(PresentFrame, IsShownInOnePieceWhenTheZoneVanishes)
{
    __VN_Model *other = newModel("other");
    VN_graflistAddData(list, other, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    for (__VN_Model *each : {model, other})
        VN_modelAddDefinition(each, VN_MODELTYPE_MESH, VN_meshCube({-1, -1, -1}, {1, 1, 1}));
    // The other model moves to the left by 1 per frame, so its x is the negative number of the
    // frame evaluated for it.
    animate(other, VN_FCV_MODEL_TRANSLATION_X, {{0, 0}, {100 / VN_frameRate, -100}});
    VN_template.views[0].camera->viewType = VN_VIEW_DOPESHEET;
    const auto look = [] {
        vn_refreshChanged();
        vn_refreshNow();
        const VN_Irect &area = vn_layoutFrame;
        std::vector<uint32_t> pixels(size_t(area.xmax - area.xmin + 1) * size_t(area.ymax - area.ymin + 1));
        gl::winset(VN_sysid);
        gl::lrectread(area.xmin, area.ymin, area.xmax, area.ymax, pixels.data());
        return pixels;
    };
    goTo(1);
    VN_dopeFlagsSet(/*rebuild=*/1, /*selection=*/1, /*relations=*/1, /*fcurves=*/1);
    look();
    // The model is the only selected one, which makes a single row.
    ASSERT_EQ(1, vn_dopeRows.size());
    vn_dopeShowZone(vn_dopeRows[0], 1, 20);
    goTo(6);
    vn_refreshContents();
    look();
    // With the zone shown, frame 6 is evaluated for the zone's model alone, and the other one
    // stays where frame 1 has put it.
    ASSERT_NEAR(-1, other->trans.x, 1e-3);

    // Without a selection the row goes away, and the zone with it. The picture must then be the
    // same as after a full refresh, with both models at frame 6.
    VN_findGlData(list, model, VN_GRAF_MODEL)->selected = VN_SELECTED_NOT;
    VN_dopeFlagsSet(/*rebuild=*/1, /*selection=*/1, /*relations=*/0, /*fcurves=*/0);
    look();
    const auto drawn = look();
    EXPECT_NEAR(-6, other->trans.x, 1e-3);
    vn_refreshContents();
    EXPECT_TRUE(drawn == look());
    VN_dopeSheetFree();
}
