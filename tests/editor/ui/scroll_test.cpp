/*
 * Exercises two kinds of scroll control with a simulated screen, pointer and clock. The single bar
 * counts in whole rows and reports changes through a callback into `reported`; the pair holds
 * pointers to the test's own content, position and step, and writes the new position there. A
 * press on the bar is one call that lasts until the scripted release, whereas the pair is first
 * asked what was hit and then told the pointer repeatedly. Positions grow downwards on the bar but
 * upwards in the pair.
 */
#include <functional>
#include <stdlib.h>
#include <string>

#include "editor/ui/scroll_pair.h"
#include "editor/ui/scrollbar.h"
#include "platform/irix/clock.h"
#include "tests/editor/ui/dialog_screen.h"

namespace
{

// A vertical scroll bar from y 500 down to 301. Its trough has 161 pixels, followed by the arrows. 10 of 1,000 rows are
// visible.
struct Scrollbar : DialogScreen {
    void SetUp() override
    {
        DialogScreen::SetUp();
        view.visible = 1;
        time = 0;
        // The bar times a held button by this clock. Both functions work on a static member, so
        // the lambdas need no access to the fixture. Sleeping only adds to the time, so no test
        // has to wait.
        former = irix::setClock({[] { return time; }, [](double seconds) { time += seconds; }});
        bar = VN_scrollbarCreate(&view, 100, 500, 200, /*vertical=*/1, 1000, 10, 0, 9, /*left=*/1, 2, 3,
                                 &reported, [](__VN_Scrollbar *, void *data, int position) {
                                     static_cast<std::vector<int> *>(data)->push_back(position);
                                 });
    }
    void TearDown() override
    {
        free(bar);
        irix::setClock(former);
        DialogScreen::TearDown();
    }

    // Scripts a whole click in advance, with `held` between press and release. The press is taken
    // off the queue here and passed on as an event, so the bar finds only what follows it.
    // Clearing `reported` first makes each check cover this press alone.
    void press(int y, int button, std::vector<gl::Step> held)
    {
        reported.clear();
        held.insert(held.begin(), gl::press(button));
        held.push_back(gl::release(button));
        gl::qreset();
        gl::play(held);
        short value;
        gl::qdevice(button);
        gl::qread(&value);
        VN_Event event = {};
        event.type = VN_EVENT_VIEW;
        event.code = button;
        event.x = 110;
        event.y = y;
        VN_scrollbarHandleEvent(bar, &event);
    }

    __VN_Grafport view = {};
    std::vector<int> reported;
    __VN_Scrollbar *bar = nullptr;
    irix::Clock former = {};
    static double time;
};
double Scrollbar::time;

TEST_F(Scrollbar, StaysWithinItsUnits)
{
    // The bar starts at 0, so asking for -5 changes nothing and isn't reported. 5000 stops at
    // 1,000 - 10 = 990, and asking for 990 again is silent too.
    for (const auto &[asked, got] :
         std::vector<std::pair<int, int>>{{-5, 0}, {5000, 990}, {990, 990}, {7, 7}}) {
        VN_scrollbarSetSlider(bar, asked, /*notify=*/1);
        EXPECT_EQ(got, int(bar->position));
    }
    EXPECT_EQ((std::vector<int>{990, 7}), reported) << "only of changes";
    VN_scrollbarPageDown(bar, /*notify=*/1);
    VN_scrollbarPageUp(bar, /*notify=*/1);
    // 7 - 9 would be below 0, so the bar stops there. Without notification the list still ends
    // with 7.
    VN_scrollbarPageUp(bar, /*notify=*/0);
    EXPECT_EQ(0u, bar->position);
    EXPECT_EQ((std::vector<int>{990, 7, 16, 7}), reported);
    VN_scrollbarSetUnits(bar, /*total=*/0, /*visible=*/0, 3, /*page=*/1, /*notify=*/0);
    EXPECT_EQ(0u, bar->position) << "an empty table";
    press(450, gl::LEFTMOUSE, {});
    EXPECT_TRUE(reported.empty());
}

TEST_F(Scrollbar, APressDoesWhatItsPlaceSays)
{
    const struct {
        const char *what;
        // An arrow moves by the step of the button: 1 for left, 2 for middle, 3 for right. The
        // trough moves by the page of 9 rows, so 100 becomes 91 or 109.
        int y, button, from, to;
    } cases[] = {{"down arrow", 305, gl::LEFTMOUSE, 100, 101},
                 {"down arrow, right button", 305, gl::RIGHTMOUSE, 100, 103},
                 {"up arrow", 330, gl::MIDDLEMOUSE, 100, 98},
                 {"trough above the slider", 498, gl::LEFTMOUSE, 100, 91},
                 {"trough below the slider", 350, gl::LEFTMOUSE, 100, 109}};
    for (const auto &test : cases) {
        VN_scrollbarSetSlider(bar, test.from, /*notify=*/0);
        press(test.y, test.button, {});
        EXPECT_EQ(std::vector<int>{test.to}, reported) << test.what;
    }
}

TEST_F(Scrollbar, AHeldArrowRepeatsAfterAWhile)
{
    // The press itself gives 1 at once. The first repeat waits 250 milliseconds and the others 50
    // each, so four of them fit into 420.
    press(305, gl::LEFTMOUSE, {gl::polls(420)}); // one per millisecond
    EXPECT_EQ((std::vector<int>{1, 2, 3, 4, 5}), reported) << "after 250, 300, 350 and 400 milliseconds";
    VN_scrollbarSetDelays(bar, 100, 200);
    // The position goes on from 5 and is 6 at once. A third repeat would be due at 500
    // milliseconds, after the release.
    press(305, gl::LEFTMOUSE, {gl::polls(420)});
    EXPECT_EQ((std::vector<int>{6, 7, 8}), reported) << "after 100 and 300 milliseconds";
}

TEST_F(Scrollbar, TheSliderFollowsThePointerToItsEndAndNotFurther)
{
    // At position 0 the slider lies at the top, so y 498 grabs it. 80 pixels further down are 80 *
    // 1000 / 161 = 496 rows.
    press(498, gl::LEFTMOUSE, {gl::pointer(110, 418), gl::pointer(110, 200), gl::pointer(110, 498)});
    EXPECT_EQ((std::vector<int>{80 * 1000 / 161, 990, 0}), reported);
}

// 1,000 x 3,000 units of content in a window of 200 x 200 pixels
struct ScrollPair : DialogScreen {
    void SetUp() override
    {
        DialogScreen::SetUp();
        vn_uiscrollPairModView(pair, &visible, &inner);
    }
    void TearDown() override
    {
        vn_uiscrollPairFree(pair);
        DialogScreen::TearDown();
    }

    VN_Irect rect = {300, 500, 100, 300}, inner = {};
    VN_Coord size = {200, 200}, pos = {0, 1000}, visible = {};
    VN_Box content = {0, 0, 0, 1000, 3000, 0};
    float step = 15;
    // Created while the fixture is constructed, so it is declared after the members whose
    // addresses it takes: members are initialised in the order of their declaration.
    VN_UiScrollPair *pair =
        vn_uiscrollPairMake(&rect, &size, &content, &pos, &step, {1, 1, 1}, {0, 0, 0}, {0.5f, 0.5f, 0.5f});
};

TEST_F(ScrollPair, APressDoesWhatItsPlaceSays)
{
    ASSERT_EQ(180, visible.y);
    gl::RGBmode();
    gl::gconfig();
    vn_uiscrollPairDraw(pair); // the screen is compared at the end
    const struct {
        const char *what;
        int x, y, isOnBar;
        float toX, toY; // after holding the pointer still
    } cases[] = {{"the corner", 310, 110, 0, 0, 1000},
                 {"the view", 400, 200, 0, 0, 1000},
                 {"down arrow", 310, 130, 1, 0, 970},
                 {"up arrow", 310, 295, 1, 0, 1030},
                 {"trough below the slider", 310, 145, 1, 0, 820},
                 {"trough above it", 310, 270, 1, 0, 1180},
                 {"right arrow", 495, 110, 1, 30, 1000},
                 {"left arrow, at the end", 330, 110, 1, 0, 1000}};
    for (const auto &test : cases) {
        pos = {0, 1000};
        EXPECT_EQ(test.isOnBar, vn_uiscrollPairIn(pair, test.x, test.y)) << test.what;
        // Two calls stand for a held button. An arrow moves by 15 with each, 30 in all, while the
        // trough moves by one visible height, 180, altogether.
        vn_uiscrollPairDo(pair, test.x, test.y);
        vn_uiscrollPairDo(pair, test.x, test.y);
        EXPECT_EQ(test.toX, pos.x) << test.what;
        EXPECT_EQ(test.toY, pos.y) << test.what;
    }
}

TEST_F(ScrollPair, TheSliderReachesBothEndsOfTheLongestContent)
{
    // For a million units a slider in true proportion would be far less than a pixel high, yet y
    // 140 has to hit it.
    for (const float height : {3000.0f, 1e6f}) {
        content.ymax = height;
        pos.y = 0;
        ASSERT_EQ(1, vn_uiscrollPairIn(pair, 310, 140)) << "the slider lies at the lower end";
        // The slider stays grabbed although the pointer is far outside the bar. The ends are 3,000
        // - 180 = 2,820 and 999,820.
        vn_uiscrollPairDo(pair, 310, 1000);
        EXPECT_FLOAT_EQ(height - visible.y, pos.y);
        vn_uiscrollPairDo(pair, 310, 0);
        EXPECT_EQ(0, pos.y);
    }
    content = {0, 0, 0, 50, 50, 0};
    EXPECT_EQ(1, vn_uiscrollPairIn(pair, 310, 290));
    vn_uiscrollPairDo(pair, 310, 290);
    EXPECT_EQ(0, pos.y) << "all is seen";
}

} // namespace
