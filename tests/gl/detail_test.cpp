/*
 * Compares what the display shows when the same things are drawn at different levels of detail,
 * where a level of 2 gives each pixel of the screen 2 by 2 pixels of the display. A test calls
 * openScreen first, which resets the library, then finepixels if it wants single pixels of the
 * display, and then draws and reads displayed(). After that call surfaces must use the fine
 * pixels, lines depending on its argument, and flat figures not at all.
 */
#include "platform/gl/detail.h"

#include <array>

#include "platform/gl/point_arrays.h"
#include "platform/gl/screen_size.h"
#include "tests/gl/screen.h"

using namespace gl;

namespace
{

class Detail : public Screen
{
  protected:
    // Opens a screen of 40 x 40 pixels of the display, with a window over all of it
    static void openScreen(int detail)
    {
        resetAll();
        screensize(40 / detail, 40 / detail, detail);
        open(0, 0, 40 / detail, 40 / detail);
        RGBmode();
        doublebuffer();
        // The two modes above take effect with this call.
        gconfig();
    }
};

} // namespace

// Two triangles that intersect
static void drawScene()
{
    cpack(0xff000000);
    clear();
    zbuffer(1);
    zclear();
    ortho(-1, 1, -1, 1, -1, 1);
    const float corners[2][3][3] = {{{-0.9f, -0.8f, -0.5f}, {0.7f, -0.6f, 0.5f}, {0.1f, 0.9f, 0}},
                                    {{-0.8f, 0.7f, 0.3f}, {0.9f, 0.3f, -0.4f}, {0.2f, -0.9f, 0}}};
    for (const auto &triangle : corners) {
        bgnpolygon();
        for (int i = 0; i < 3; i++) {
            // Gives the corners red, green and blue, beginning one colour later for the second
            // triangle: its last corner has 8 * 3 % 24 = 0, which is red again.
            cpack(0xff000000 | 0xffu << 8 * (i + (&triangle - corners)) % 24);
            v3f(triangle[i]);
        }
        endpolygon();
    }
    swapbuffers();
}

TEST_F(Detail, SurfacesUseEveryPixelOfTheDisplay)
{
    openScreen(1);
    drawScene();
    const Image expected = displayed();
    openScreen(2);
    drawScene();
    EXPECT_FALSE(expected.pixels == displayed().pixels) << "a window that didn't ask shows larger ones";
    openScreen(2);
    finepixels();
    drawScene();
    EXPECT_TRUE(expected.pixels == displayed().pixels);

    // Ten pixels of the screen are 20 of the display. Nothing is drawn again, so the fine pixels
    // must outlive the change of size.
    winposition(0, 9, 0, 9);
    const Image less = displayed();
    for (int y = 0; y < 20; y++)
        for (int x = 0; x < 20; x++)
            ASSERT_EQ(expected.at(x, y), less.at(x, y)) << x << ", " << y;
}

// Boxes, lines, texts and blocks of pixels look the same at any level of detail, and so does a read of the screen.
TEST_F(Detail, FlatFiguresKeepTheirPixels)
{
    const auto draw = [] {
        // Makes the drawing visible without swapbuffers, as openScreen asks for two buffers.
        frontbuffer(1);
        const uint32_t block[] = {0xff0000ff, 0xff00ff00, 0xffff0000, 0xffffffff};
        cpack(0xff204060);
        clear();
        lrectwrite(2, 3, 3, 4, block);
        cpack(0xff00ffff);
        sboxi(1, 1, 8, 9);
        rectf(10, 2, 12, 17);
        cmov2i(3, 11);
        charstr("a");
        drawmode(OVERDRAW);
        mapcolor(1, 255, 0, 255);
        color(1);
        recti(5, 5, 15, 15);
        drawmode(NORMALDRAW);
    };
    openScreen(2);
    draw();
    const Image expected = displayed(), coarse = image(0);
    openScreen(2);
    finepixels();
    draw();
    EXPECT_TRUE(expected.pixels == displayed().pixels);
    EXPECT_TRUE(coarse.pixels == image(0).pixels);
    EXPECT_EQ(0xff00ff00, value(3, 3));
}

static bool hasDoubledPixels(const Image &seen)
{
    for (int y = 0; y < seen.height; y++)
        for (int x = 0; x < seen.width; x++)
            if (seen.at(x, y) != seen.at(x / 2 * 2, y / 2 * 2))
                return false;
    return true;
}

// Single lines and line arrays use the same pixels. The long array is drawn on all processors.
TEST_F(Detail, LinesUseEveryPixelWhereAllAreToDoSo)
{
    const std::array<float, 3> ends[] = {{1, 2, 0}, {18, 9, 0}, {4, 17, 0}};
    const auto draw = [&](FineLines lines, size_t length) {
        openScreen(2);
        finepixels(lines);
        frontbuffer(1);
        cpack(0xff00ffff);
        // Goes round the same triangle again and again: 4 indexes draw it once and 20000 many
        // times, so both must touch the same pixels.
        std::vector<int32_t> course(length);
        for (size_t i = 0; i < length; i++)
            course[i] = int32_t(i % 3);
        drawlines({ends[0].data(), 3, sizeof ends[0]}, course.data(), length);
        return displayed();
    };
    EXPECT_TRUE(hasDoubledPixels(draw(DEEP_LINES, 4)));
    const Image fine = draw(ALL_LINES, 4);
    EXPECT_FALSE(hasDoubledPixels(fine));
    EXPECT_TRUE(fine.pixels == draw(ALL_LINES, 20000).pixels);
}

TEST_F(Detail, PicturesAreWrittenInPixelsOfTheDisplay)
{
    openScreen(2);
    frontbuffer(1);
    finepixels();
    const uint32_t block[] = {0xff0000ff, 0xff00ff00, 0xffff0000, 0xffffffff};
    finewrite(5, 7, 6, 8, block);
    // Its corner (3, 4) is (6, 8) on the display, so it hides one written pixel, which must come
    // back when the window closes.
    const int above = open(3, 4, 10, 10); // covers half of the upper row
    const Image seen = displayed();
    EXPECT_EQ(0xff0000ff, seen.at(5, 7));
    EXPECT_EQ(0xff00ff00, seen.at(6, 7));
    EXPECT_EQ(0xffff0000, seen.at(5, 8));
    EXPECT_NE(0xffffffff, seen.at(6, 8));
    winclose(above);
    EXPECT_EQ(0xffffffff, displayed().at(6, 8));
}
