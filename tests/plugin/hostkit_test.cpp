// The host kit

#include <gtest/gtest.h>

#include "platform/hostkit/canvas.h"
#include "platform/hostkit/image.h"
#include "platform/hostkit/tool_gui.h"

static uint32_t at(DK_Image &image, int x, int y)
{
    const DK_IRect2 &rect = image.getRect();
    return image.getLine(y - rect.min.y)[x - rect.min.x];
}

// Returns an image in which each pixel contains its own position.
static DK_Image numberedImage(const DK_IRect2 &rect)
{
    DK_Image image(rect);
    for (int y = rect.min.y; y < rect.max.y; y++)
        for (int x = rect.min.x; x < rect.max.x; x++)
            image.getLine(y - rect.min.y)[x - rect.min.x] = 1000 * y + x;
    return image;
}

// A fresh target for each case holds only zeros, and the least number in the source is 20010. So a
// zero is a pixel that the copy left alone.
TEST(HostImage, CopiesOnlyWhatBothImagesHold)
{
    const DK_Image source = numberedImage({{10, 20}, {30, 40}});
    const struct {
        const char *what;
        DK_IVector2 position;
        DK_IRect2 part;
        DK_IRect2 filled; // in the target
    } cases[] = {
        {"whole", {10, 20}, {{10, 20}, {30, 40}}, {{10, 20}, {25, 40}}},
        {"a part, moved", {5, 5}, {{12, 22}, {15, 24}}, {{5, 5}, {8, 7}}},
        {"beyond the source: the rest keeps its place", {0, 0}, {{0, 0}, {100, 100}}, {{10, 20}, {25, 40}}},
        {"beyond the target", {-3, 38}, {{10, 20}, {30, 40}}, {{0, 38}, {17, 45}}},
        {"nothing in common", {0, 0}, {{50, 50}, {60, 60}}, {}},
        {"upside down", {0, 0}, {{30, 40}, {10, 20}}, {}},
    };
    for (const auto &test : cases) {
        SCOPED_TRACE(test.what);
        DK_Image target({{0, 0}, {25, 45}});
        target.copyRect(test.position, source, test.part);
        for (int y = 0; y < 45; y++)
            for (int x = 0; x < 25; x++) {
                const bool inside = x >= test.filled.min.x && x < test.filled.max.x &&
                                    y >= test.filled.min.y && y < test.filled.max.y;
                // Goes back from the target to the source. In "a part, moved", the target's (5, 5)
                // must hold 1000 * 22 + 12 = 22012, the number of the source's (12, 22).
                const uint32_t expected =
                    1000 * (y - test.position.y + test.part.min.y) + x - test.position.x + test.part.min.x;
                ASSERT_EQ(at(target, x, y), inside ? expected : 0) << x << ", " << y;
            }
    }
}

// ---- Canvases of a panel ----

class Panel : public DK_ToolGUI
{
  public:
    Panel() : DK_ToolGUI(nullptr) {}
    Widget create(Widget, Widget) override { return nullptr; }
    void update() override {}
};

// Fills the canvas with a colour whose red is the time.
class Clock : public DK_UserGraphic
{
  public:
    using DK_UserGraphic::DK_UserGraphic;

    void Draw(int, float time) override { gl::czclear(0xff000000u | static_cast<unsigned>(time), gl::Z_FAR); }
};

// The frame number is the only thing that changes between the steps, so the low byte of one pixel
// tells which frame was drawn last. Frame numbers must stay below 256.
TEST(HostCanvas, ShowsTheFrameOfTheHostWhileItIsShown)
{
    Panel panel;
    DK_TimeSplineCanvas canvas(&panel, "preview", nullptr, nullptr, 0);
    Clock clock(canvas);
    const auto seen = [&] { return canvas.picture().at(300, 200) & 0xff; };
    const auto drawAt = [&](float frame) {
        panel.setFrameNumber(frame);
        canvas.redraw();
        return seen();
    };

    EXPECT_EQ(drawAt(20), 0u) << "not shown yet";
    canvas.show();
    // There is no redraw() in between: show() itself must draw the frame that was set while the
    // canvas was hidden.
    EXPECT_EQ(seen(), 20u);
    EXPECT_EQ(drawAt(30), 30u);
    clock.setDrawable(0);
    EXPECT_NE(drawAt(40), 40u);
    // Made drawable again, so that the next check depends on hide() alone.
    clock.setDrawable(1);
    canvas.hide();
    EXPECT_NE(drawAt(50), 50u);
}
