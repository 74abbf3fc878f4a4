// Functions that evaluate other frames must restore the frame of the slider, so that the next key or file is right.

#include "core/anim/fcurve_types.h"
#include "core/anim/plot.h"
#include "core/anim/updlist.h"
#include "core/database/playctrl.h"
#include "core/matter/render/rencontrol.h"
#include "core/model/graflist/gprops.h"
#include "core/model/model_types.h"
#include "core/model/view.h"
#include "editor/anim/plot_commands.h"
#include "editor/render/view_render.h"
#include "editor/view/display_modes.h"
#include "editor/view/fastplay.h"
#include "editor/view/refresh.h"
#include "tests/anim/animated_scene.h"
#include "tests/editor/view/screen_layout.h"

namespace
{
// A model whose position is the number of the frame
struct PresentFrame : AnimatedScene {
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
        model = addModel("runner");
        VN_graflistAddData(list, model, VN_GRAF_MODEL, 0);
        VN_selectGrafnode(list, VN_findGlData(list, model, VN_GRAF_MODEL), VN_SELECT_NODE);
        animate(model, VN_FCV_MODEL_TRANSLATION_X, {{0, 0}, {100 / VN_frameRate, 100}});
        goTo(9);
    }
    void TearDown() override
    {
        VN_fastPlayDeleteAll(nullptr);
        VN_mdlPers = nullptr;
        views.reset();
        VN_frameStart = VN_frameCurrent = 1;
        VN_frameEnd = 100;
        AnimatedScene::TearDown();
    }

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
    vn_refreshAll();
    vn_refreshNow(); // records the present frame
    VN_playBackRun = 0;
    ASSERT_EQ(1, vn_fastPlayHas(&view, VN_frameCurrent));
    view.ghost.ghStaticCount = 1;
    view.ghost.ghStatic[0] = {{1, 0, 0}, 40};
    vn_refreshAll();
    vn_refreshNow();
    EXPECT_EQ(1, vn_fastPlayHas(&view, 40));
    view.ghost.ghStaticCount = 0;
    VN_dispModeToggle(&view, VN_DISPLAY_WIRE);
}

void stepOntoRecordedFrames()
{
    __VN_Grafport &view = VN_template.views[0];
    view.fastPlay.on = 1;
    VN_fastPlaySet(1);
    VN_playBackRun = 1;
    for (const int frame : {10, 9, 10})
        VN_sceneFrameRefreshLoop(frame);
    EXPECT_EQ(1, vn_fastPlayHas(&view, 9));
    VN_sceneFrameRefreshLoop(9);
    VN_playBackRun = 0;
    VN_sceneRefreshSelection(); // as at the end of every playback
    view.fastPlay.on = 0;
    VN_fastPlaySet(0);
}

void drawSequence()
{
    VN_RenControl &control = VN_defaultControl;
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

void plot()
{
    EXPECT_EQ(1, vn_plotFrames(VN_PLOT_TRANSLATION, 20, 25));
}
} // namespace

TEST_F(PresentFrame, StandsAfterOthersWereLookedAt)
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
