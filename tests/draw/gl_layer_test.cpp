/*
 * Draws through the VN_gl functions on a canvas of 20 by 20 pixels and checks single pixels read
 * back, or the recorded calls where the arguments matter. SetUp puts the GL in RGB mode and gives
 * props a blue clear colour and global options of its own. With no view set, coordinates from -1
 * to 1 cover the canvas.
 */
#include "core/model/graflist/display_record.h"
#include "draw/gl_layer.h"

#include <gtest/gtest.h>

#include "core/matter/render/rencontrol.h"
#include "core/model/graflist/gprops.h"
#include "core/model/model.h"
#include "platform/gl/gl_test.h"

using namespace gl;

class GlLayer : public testing::Test
{
  protected:
    void SetUp() override
    {
        resetAll();
        canvas(20, 20);
        RGBmode();
        gconfig();
        VN_glMmodeMviewing();
        props.glbVar = &global;
        props.material.shade = 1;
        props.clearColor = {0, 0, 1, 0};
    }
    void TearDown() override { resetAll(); }

    // The pixel reads as alpha, blue, green, red from the high byte down, so opaque red is
    // 0xff0000ff. It starts as 1, which no test expects, so a read that wrote nothing would show.
    static uint32_t value(int x, int y)
    {
        uint32_t pixel = 1;
        lrectread(x, y, x, y, &pixel);
        return pixel;
    }

    static void fill(float x1, float x2, float z = 0)
    {
        bgnpolygon();
        for (const auto &[x, y] :
             {std::pair(x1, -1.0f), std::pair(x2, -1.0f), std::pair(x2, 1.0f), std::pair(x1, 1.0f)}) {
            const float p[] = {x, y, z};
            v3f(p);
        }
        endpolygon();
    }

    VN_GpropsGbl global = {};
    VN_GraphicProps props = {};
};

TEST_F(GlLayer, ClearsToTheColourThatCounts)
{
    global.wireBgOn = 1;
    global.wireBg = {0, 1, 0, 1};
    VN_glClearColor(1, 1, 1, 1);
    VN_glClear(&props);
    EXPECT_EQ(0x00ff0000u, value(3, 3));

    // Icons use the wire background, though with alpha 0 instead of 1; inside the viewer
    // clearColor counts again.
    props.icons = 1;
    VN_glClear(&props);
    EXPECT_EQ(0x0000ff00u, value(3, 3));
    props.inViewer = 1;
    VN_glClear(&props);
    EXPECT_EQ(0x00ff0000u, value(3, 3));

    props.inViewer = 0;
    props.fog = 1;
    props.fogColor = {1, 0, 0, 1};
    props.material.shade = 0;
    VN_glClear(&props);
    EXPECT_EQ(0xff0000ffu, value(3, 3));
}

TEST_F(GlLayer, CallsWithTheValuesThatCount)
{
    const std::vector<std::string> calls = record([] {
        // Width and height become last pixels: 10 + 100 - 1 = 109 and 20 + 50 - 1 = 69.
        VN_glViewport(10, 20, 100, 50);
        VN_glLineStipple(/*unused=*/4, 0xaaaa, /*on=*/1);
        VN_glLineStipple(/*unused=*/4, 0xaaaa, /*on=*/0);
        VN_glAccumReturn(1, 8);
        VN_fogLinear(2, 9, {1, 0.5f, 0, 1});
    });
    EXPECT_EQ(
        (std::vector<std::string>{"viewport(10, 109, 20, 69)", "deflinestyle(4, 43690)", "setlinestyle(4)",
                                  "setlinestyle(0)", "acbuf(3, 0.125)", "fogvertex(3, 2, 9, 1, 0.5, 0)"}),
        calls);
}

// The ambient light is that of the render settings, and while back faces are culled, only one side is lit.
TEST_F(GlLayer, LightsAsTheRenderSettingsAsk)
{
    // The render settings are global and put back at the end. Material ambient 1 times light 1,
    // 0.5 and 0 gives red ff, green 80 and blue 0.
    const VN_RenControl before = VN_defaultControl;
    VN_defaultControl.ambiencr = 1;
    VN_defaultControl.ambiencg = 0.5f;
    VN_defaultControl.ambiencb = 0;
    VN_defaultControl.dobkcull = 1;
    VN_glDefineLighting();
    const float material[] = {AMBIENT, 1, 1, 1, DIFFUSE, 0, 0, 0, LMNULL}, normal[] = {0, 0, 1};
    lmdef(DEFMATERIAL, 1, 9, material);
    lmbind(MATERIAL, 1);
    n3f(normal);
    fill(-1, 1);
    EXPECT_EQ(0xff0080ffu, value(9, 9));
    VN_defaultControl = before;
}

// Where a matte object was drawn, the scene stays visible. Depth test, masks and view are restored.
TEST_F(GlLayer, OnlyTheMatteKeepsTheScene)
{
    // outside is the pixel expected to the right of the matte, after a green scene drawn with
    // alpha 0: opaque green, green with half red when the matte is shown, or white for a matte
    // material.
    const struct {
        int show, matte;
        uint32_t outside;
    } cases[] = {{0, 0, 0xff00ff00}, {1, 0, 0xff00ff7f}, {0, 1, 0xffffffff}};
    for (const auto &test : cases) {
        props.showGmatte = test.show;
        props.material.matte = test.matte;
        VN_zbuffers(1);
        // Sets a shift and a projection, so that a view put back to the identity would be noticed
        // below.
        translate(0, 0, -0.5f);
        ortho(-1, 1, -1, 1, 0, 1);
        VN_glClear(&props);

        ASSERT_EQ(1, VN_glEnableGMatte(&props));
        fill(-1, 0);
        VN_glDisableGMatte(&props);
        EXPECT_EQ(1, VN_glGetZbuffers());
        cpack(0x0000ff00);
        fill(-1, 1);
        VN_glSetOutOfGMatteToFgnd(&props);
        EXPECT_EQ(0x0000ff00u, value(3, 9));
        EXPECT_EQ(test.outside, value(15, 9)) << test.show << test.matte;

        // The view is restored: the same square covers the same pixels.
        VN_glLighting(0);
        cpack(0xff0000ff);
        fill(0, 0.5f);
        EXPECT_EQ(0xff0000ffu, value(12, 9));
        EXPECT_NE(0xff0000ffu, value(16, 9));
        float matrix[4][4];
        VN_glGetCurrentMatrix(matrix);
        EXPECT_EQ(-0.5f, matrix[3][2]);
        // The cases share one fixture, so the GL and props are set up anew for the next.
        SetUp();
    }
}

TEST_F(GlLayer, TextStandsOverTheScene)
{
    VN_zbuffers(1);
    czclear(0, 0); // the nearest depth, so that the depth test would hide everything
    const float red[] = {1, 0, 0};
    VN_glPrintString("_", red, 500, 500);
    int count = 0;
    for (int x = 0; x < 20; x++)
        count += value(x, 9) == 0xff0000ff;
    EXPECT_EQ(7, count);
}

TEST_F(GlLayer, ModelsKeepTheirRecordedDrawing)
{
    __VN_Model model = {};
    VN_Tmesh record = {};
    // Deleting and calling must put up with a model without a tmesh and with an empty record.
    VN_glDeleteDispList(&model);
    model.tmesh = &record;
    VN_glDeleteDispList(&model);
    VN_glCallDispList(&model);

    VN_glMakeDispList(&model);
    cpack(0xff0000ff);
    clear();
    VN_glCloseDispList(&model);
    // The clear went into the recording and not onto the canvas, which stays black until the list
    // is called.
    EXPECT_EQ(0u, value(1, 1));
    VN_glCallDispList(&model);
    EXPECT_EQ(0xff0000ffu, value(1, 1));
    VN_glDeleteDispList(&model);
    EXPECT_FALSE(record.drawing);
}
