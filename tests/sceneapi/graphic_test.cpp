/*
 * Draws scenes, single models, lines and text into a small canvas and judges the result by the
 * pixels that are read back. The fixture sets up the canvas and a set of graphic properties for
 * each test. A drawing needs the same order each time: the display state is initialised from the
 * properties, the canvas is cleared, and then something is drawn. Other tests leave the canvas
 * alone and check that the properties keep what is set and that an unknown display mode is
 * refused.
 */
#include "sceneapi/graphic.h"

#include <algorithm>
#include <array>
#include <functional>

#include "core/database/chapters.h"
#include "core/model/graflist/gprops.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "platform/gl/gl_test.h"
#include "tests/sceneapi/models.h"

class SceneGraphic : public Models
{
  protected:
    void SetUp() override
    {
        // The scenes of the base class come first and are taken down last, so the canvas and the
        // properties exist only while there is a scene to draw.
        Models::SetUp();
        gl::resetAll();
        gl::canvas(40, 40);
        gl::RGBmode();
        gl::gconfig();
        ASSERT_EQ(0, QLN_gpropsAlloc(&props));
    }
    void TearDown() override
    {
        // Disposal takes the address of the pointer and sets it to null. The second call therefore
        // gets a null pointer, which must count as success.
        QLN_gpropsDispose(&props);
        EXPECT_EQ(nullptr, props);
        EXPECT_EQ(0, QLN_gpropsDispose(&props));
        gl::resetAll();
        Models::TearDown();
    }

    // Counts the pixels that show something.
    int countDrawnPixels(int mode)
    {
        EXPECT_EQ(0, QLN_gpropsSetDisplayMode(props, mode));
        EXPECT_EQ(0, QLN_grStateInit(&other, props));
        EXPECT_EQ(0, QLN_grClear(props));
        // The handle is put together by hand from the scene's dictionary, its chapter of cameras
        // and element number 0, so no camera has to be looked up.
        const QLN_Elem camera = {other.dictIndex, other.chapIds.id[VN_CHAP_CAMERAS], 0, -1, 0};
        EXPECT_EQ(0, QLN_sceneDraw(&other, &camera, props)) << said();
        return drawnPixels();
    }

    static int drawnPixels()
    {
        // The corners given to lrectread are inclusive, so 0 to 39 in both directions gives 40 *
        // 40 = 1600 pixels. The array has to grow with the canvas.
        uint32_t pixels[1600];
        gl::lrectread(0, 0, 39, 39, pixels);
        return int(std::count_if(pixels, pixels + 1600, [](uint32_t pixel) { return pixel != 0; }));
    }

    static void drawLine()
    {
        gl::mmode(gl::MSINGLE);
        // The limits lie half a unit outside the first and last pixel, so 40 units cover 40 pixels
        // and whole coordinates fall on pixel centres. The point (31, 7) is thus drawn at column
        // 31, row 7.
        gl::ortho2(-0.5f, 39.5f, -0.5f, 39.5f);
        gl::bgnline();
        for (const float x : {0.0f, 31.0f}) {
            const float point[] = {x, 7};
            gl::v2f(point);
        }
        gl::endline();
    }

    VN_GraphicProps *props = nullptr;
};

TEST_F(SceneGraphic, DrawsASceneThroughItsCamera)
{
    EXPECT_EQ(0, countDrawnPixels(QLN_DRAW_SHADED));

    const QLN_Elem box = cube();
    qln_inScene(&other, [&] {
        // The record is written directly, past the interface, so the matrices that depend on the
        // scaling have to be updated by hand afterwards. The cube reaches from -1 to 1 and is 40
        // units wide after this.
        record(box)->scal = {20, 20, 20};
        VN_modelUpdateSonState(/*father=*/nullptr, record(box), VN_WITH_SUBTREE);
        return 0;
    });
    const int lines = countDrawnPixels(QLN_DRAW_WIRE), surface = countDrawnPixels(QLN_DRAW_SHADED);
    EXPECT_GT(lines, 20);
    EXPECT_GT(surface, 2 * lines);

    EXPECT_EQ(0, QLN_grClear(props));
    EXPECT_EQ(0, drawnPixels());
    // The shaded count was taken last, so its display mode and its view are still in force here.
    // That is why the box drawn alone must cover as many pixels as the whole scene did.
    EXPECT_EQ(0, QLN_elementDraw(&other, &box, /*option=*/0, props)) << said();
    EXPECT_EQ(surface, drawnPixels());
}

TEST_F(SceneGraphic, DrawsForItsClient)
{
    const float orange[] = {1, 0.6f, 0, 1};
    const struct {
        const char *what;
        std::function<void()> draw;
        std::array<int, 5> shown; // left, right, bottom, top, and the number of pixels
    } cases[] = {{"a part of the window",
                  [&] {
                      // A viewport at (10, 5) with 20 by 30 pixels covers the columns 10 to 29 and
                      // the rows 5 to 34. Clearing must stay inside it and fill 20 * 30 = 600
                      // pixels.
                      EXPECT_EQ(0, QLN_grViewport(10, 5, 20, 30));
                      gl::clear();
                  },
                  {10, 29, 5, 34, 600}},
                 {"a dashed line",
                  [&] {
                      // The pattern 0x1111 has one bit in four set. On the 32 pixels from 0 to 31
                      // it leaves 0, 4, 8 and so on up to 28, which are 8 pixels. It is switched
                      // off again because the next case needs a solid line.
                      EXPECT_EQ(0, QLN_glLineStipple(/*factor=*/1, 0x1111, /*on=*/1));
                      drawLine();
                      EXPECT_EQ(0, QLN_glLineStipple(/*factor=*/1, 0x1111, /*on=*/0));
                  },
                  {0, 28, 7, 7, 8}},
                 {"a line", drawLine, {0, 31, 7, 7, 32}},
                 {"a text",
                  [&] { EXPECT_EQ(0, QLN_grStringDraw("I", orange, /*x=*/500, /*y=*/250)); },
                  {22, 26, 10, 19, 18}}};
    for (const auto &[what, draw, shown] : cases) {
        // The first case makes the viewport smaller, so each case starts by setting it back to the
        // whole canvas.
        EXPECT_EQ(0, QLN_grViewport(0, 0, 40, 40));
        EXPECT_EQ(0, QLN_grStateInit(&other, props));
        EXPECT_EQ(0, QLN_grClear(props));
        EXPECT_EQ(0, QLN_glColor4fv(orange));
        draw();
        uint32_t pixels[40][40];
        gl::lrectread(0, 0, 39, 39, pixels[0]);
        // The limits start outside the canvas, the lower ones at 40 and the upper ones at -1, so
        // the first matching pixel replaces all four. If nothing is drawn, these values stay and
        // can't equal an expected result.
        std::array<int, 5> found = {40, -1, 40, -1, 0};
        // A pixel has red in its lowest byte, so orange (1, 0.6, 0) reads as 0x0099ff, with 0.6 *
        // 255 = 153 = 0x99 for green. The mask drops the alpha byte.
        for (int y = 0; y < 40; ++y)
            for (int x = 0; x < 40; ++x)
                if ((pixels[y][x] & 0xffffff) == 0x0099ff)
                    found = {std::min(found[0], x), std::max(found[1], x), std::min(found[2], y),
                             std::max(found[3], y), found[4] + 1};
        EXPECT_EQ(shown, found) << what;
    }
}

// One name gives the text for messages, the setter and the getter, so a row can't pair the
// functions of two different settings.
#define ROW(name, first, second)                                                                             \
    {                                                                                                        \
#name, QLN_gpropsSet##name, QLN_gpropsGet##name, first, second                                       \
    }

TEST_F(SceneGraphic, KeepsItsSettingsApart)
{
    const struct {
        const char *name;
        int (*set)(VN_GraphicProps *, int);
        int (*get)(VN_GraphicProps *, int *);
        int first, second;
    } settings[] = {ROW(Antialias, 1, 0),       ROW(AntialiasLevel, 3, 4), ROW(ShowIcon, 0, 1),
                    ROW(ShowGmatte, 0, 1),      ROW(TextureModel, 1, 0),   ROW(TextureBlending, 0, 1),
                    ROW(SurfacePrecision, 5, 6)};
    const TemporaryValue shared(*props->glbVar);
    // All settings are written twice, with different values, before the first one is read. A
    // setter that puts a different value into the place of another setting is noticed when that
    // one is read.
    for (const auto &setting : settings)
        EXPECT_EQ(0, setting.set(props, setting.first)) << setting.name;
    for (const auto &setting : settings)
        EXPECT_EQ(0, setting.set(props, setting.second)) << setting.name;
    for (const auto &setting : settings) {
        int value = -1;
        EXPECT_EQ(0, setting.get(props, &value)) << setting.name;
        EXPECT_EQ(setting.second, value) << setting.name;
    }
}

TEST_F(SceneGraphic, RefusesModesThatThereAreNot)
{
    EXPECT_EQ(0, QLN_gpropsSetDisplayMode(props, QLN_DRAW_TEXTURED));
    // The refusal must also leave a message for the user, which is looked up by a part of its
    // text.
    EXPECT_EQ(VN_ERR_BAD_ARGUMENT, QLN_gpropsSetDisplayMode(props, 7));
    EXPECT_NE(std::string::npos, said().find("can't set the display mode properly"));
    EXPECT_EQ(0, QLN_gpropsSetDisplayMode(props, QLN_DRAW_MATTE));
    EXPECT_EQ(1, props->texture.active);
    EXPECT_EQ(1, props->material.matte);
}
