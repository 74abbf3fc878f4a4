#include "platform/gl/input.h"
#include "tests/gl/screen.h"

using namespace gl;

class Input : public Screen
{
  protected:
    void SetUp() override
    {
        Screen::SetUp();
        for (int button : {LEFTMOUSE, MIDDLEMOUSE, RIGHTMOUSE}) {
            qdevice(button);
            tie(button, MOUSEX, MOUSEY);
        }
        qdevice(KEYBD);
    }

    // The events that wait in the queue, as "device/value ...", up to the end of the script.
    static std::string queue()
    {
        std::string list;
        try {
            for (;;) {
                short value;
                const int device = qread(&value);
                list += (list.empty() ? "" : " ") + std::to_string(device) + "/" + std::to_string(value);
            }
        } catch (const NoInput &) {
            return list;
        }
    }
};

TEST_F(Input, AClickIsThreeEntriesAndThreeMore)
{
    qdevice(AKEY);
    play({pointer(30, 40), press(LEFTMOUSE), release(LEFTMOUSE), type('a'), type('A'), post(REDRAW, win)});
    EXPECT_TRUE(inputPossible());
    // LEFTMOUSE (103) with MOUSEX (266) and MOUSEY (267), AKEY (11) with KEYBD (513), and REDRAW (528)
    EXPECT_EQ("103/1 266/30 267/40 103/0 266/30 267/40 11/1 513/97 11/0 11/1 513/65 11/0 528/" +
                  std::to_string(win),
              queue());
    EXPECT_FALSE(inputPossible());
}

TEST_F(Input, WhatIsPutBackIsReadFirst)
{
    play({pointer(30, 40), press(LEFTMOUSE), release(LEFTMOUSE), polls(1), press(RIGHTMOUSE)});
    short device[3], value[3];
    for (int i = 0; i < 3; i++)
        device[i] = static_cast<short>(qread(&value[i]));
    EXPECT_EQ(LEFTMOUSE, device[0]);
    getbutton(LEFTMOUSE);
    getvaluator(MOUSEX);
    getbutton(LEFTMOUSE); // takes the release, which then waits in the queue
    for (int i = 0; i < 3; i++)
        qenter(device[i], value[i]);
    EXPECT_EQ(0, queue().find("103/1 266/30 267/40 103/0"));
}

TEST_F(Input, ADragSeesEveryPosition)
{
    play({pointer(10, 10), press(LEFTMOUSE), pointer(15, 10), release(LEFTMOUSE)});
    short value;
    EXPECT_EQ(LEFTMOUSE, qread(&value));
    qreset();
    std::vector<int> positions;
    while (getbutton(LEFTMOUSE))
        positions.push_back(getvaluator(MOUSEX));
    EXPECT_EQ((std::vector<int>{10, 15}), positions);
    EXPECT_EQ("103/0 266/15 267/10", queue());
}

// The whole drag happens while the program is busy, before the drag begins or during one of its steps.
TEST_F(Input, ADragEndsWhereTheButtonWasReleased)
{
    const std::vector<Step> after = {pointer(50, 10), press(LEFTMOUSE), pointer(70, 10), release(LEFTMOUSE)};
    for (const int button : {LEFTMOUSE, MIDDLEMOUSE, RIGHTMOUSE})
        for (const bool hasBegun : {false, true}) {
            std::vector<Step> steps = {pointer(10, 10), press(button)};
            if (hasBegun)
                steps.push_back(pointer(15, 10));
            steps.insert(steps.end(), {atOnce(6), pointer(20, 10), release(button)});
            steps.insert(steps.end(), after.begin(), after.end());
            play(steps);
            short value;
            EXPECT_EQ(button, qread(&value));
            qread(nullptr), qread(nullptr);
            if (!hasBegun)
                getbutton(BREAKKEY), takeStep();

            int x = 10;
            const auto isHeld = [] {
                const int left = getbutton(LEFTMOUSE), middle = getbutton(MIDDLEMOUSE);
                return getbutton(RIGHTMOUSE) || left || middle;
            };
            while (isHeld())
                x = getvaluator(MOUSEX);
            EXPECT_EQ(20, x) << button << hasBegun;
            EXPECT_EQ(std::to_string(button) + "/0 266/20 267/10 103/1 266/50 267/10 103/0 266/70 267/10",
                      queue());
        }

    // A list scrolls as long as its arrow is held, so the loop must end after the release, wherever the pointer is.
    play({press(LEFTMOUSE), pointer(30, 10), atOnce(2), pointer(35, 10), release(LEFTMOUSE)});
    qread(nullptr);
    int asked = 0;
    while (getbutton(LEFTMOUSE))
        ++asked;
    EXPECT_LT(asked, 40);
}

// A menu doesn't tie the button to the pointer. It follows the pointer while no event waits, and reads the release as a
// single event.
TEST_F(Input, AMenuFollowsThePointerUntilTheRelease)
{
    play({pointer(10, 50), press(RIGHTMOUSE), pointer(10, 40), pointer(10, 30), release(RIGHTMOUSE)});
    short value;
    qread(&value);
    qreset();
    tie(RIGHTMOUSE, 0, 0);
    std::vector<int> rows;
    while (!qtest()) {
        const int y = getvaluator(MOUSEY);
        if (rows.empty() || rows.back() != y)
            rows.push_back(y);
    }
    EXPECT_EQ((std::vector<int>{50, 40, 30}), rows);
    EXPECT_EQ(RIGHTMOUSE, qread(&value));
    EXPECT_EQ(0, value);
    EXPECT_EQ(0, qtest());
}

TEST_F(Input, LoopsThatOnlyAskComeToAnEnd)
{
    // Loops that wait for a press, for the release of a button that the script never releases, and for input after the
    // end of the script.
    play({polls(50), press(LEFTMOUSE)});
    int asked = 0;
    while (!getbutton(LEFTMOUSE))
        asked++;
    EXPECT_EQ(49, asked);
    while (getbutton(LEFTMOUSE)) {
    }
    qreset();

    EXPECT_THROW(while (!getbutton(LEFTMOUSE)){}, NoInput);
    EXPECT_FALSE(inputPossible());
}

TEST_F(Input, ThePointerIsMovedAndConfined)
{
    setvaluator(MOUSEX, 100, 50, 60);
    setvaluator(MOUSEY, 7, 0, 1023);
    EXPECT_EQ(60, getvaluator(MOUSEX));
    qdevice(INPUTCHANGE);
    play({pointer(5, 5), pointer(55, 9)});
    EXPECT_EQ("", queue()); // no event, since the pointer was never over the window
    EXPECT_EQ(55, getvaluator(MOUSEX));

    setvaluator(MOUSEX, 100, 0, 1279);
    play({pointer(5, 5), pointer(25, 5)});
    EXPECT_EQ("534/" + std::to_string(win) + " 534/0", queue());

    short repeat[2] = {0, 0}, kept[2] = {9, 9};
    EXPECT_EQ(0, qcontrol(QC_SETKEYWARP, 2, repeat, 0, nullptr));
    EXPECT_EQ(0, qcontrol(QC_GETKEYWARP, 0, nullptr, 2, kept));
    EXPECT_EQ(0, kept[0]);
    EXPECT_GT(0, qcontrol(99, 0, nullptr, 0, nullptr));
}

TEST_F(Input, TheWayOfThePointerIsToldToWhoAsks)
{
    play({pointer(5, 5), pointer(7, 5), press(LEFTMOUSE)});
    qdevice(MOUSEX);
    qdevice(MOUSEY);
    EXPECT_EQ("266/5 267/5 266/7 103/1 266/7 267/5 103/0 266/7 267/5", queue());
}

TEST_F(Input, AWindowIsMovedByItsTitle)
{
    prefposition(100, 149, 100, 149);
    const int titled = winopen("Pictures");
    play({pointer(110, 155), press(LEFTMOUSE), pointer(130, 175), release(LEFTMOUSE), pointer(0, 0)});
    EXPECT_EQ("", queue());
    int x, y;
    winset(titled);
    getorigin(&x, &y);
    EXPECT_EQ(120, x);
    EXPECT_EQ(120, y);
}

// ---- Picking ----

static void drawNamedLine(short name, int y)
{
    loadname(name);
    bgnline();
    for (int x : {0, 19}) {
        const int p[] = {x, y};
        v2i(p);
    }
    endline();
}

TEST_F(Input, PicksWhatTouchesTheRegionRoundThePointer)
{
    setvaluator(MOUSEX, 10, 0, 1279);
    setvaluator(MOUSEY, 10, 0, 1023);
    cpack(RED);
    for (int size : {8, 3}) {
        short buffer[8] = {};
        initnames();
        pick(buffer, size);
        drawNamedLine(1, 19);
        drawNamedLine(2, 12);
        drawNamedLine(3, 10);
        EXPECT_EQ(size == 8 ? 2 : -1, endpick(buffer));
        EXPECT_EQ((std::vector<short>{1, 2, short(size == 8), short(size == 8 ? 3 : 0), 0}),
                  std::vector<short>(buffer, buffer + 5));
    }
    EXPECT_EQ(0, drawnCount());
}

// A name between two vertices belongs to the segment that ends at the next vertex. Names of whole figures may be
// nested.
TEST_F(Input, SelectsSegmentsAndFigures)
{
    short buffer[20] = {};
    initnames();
    pushname(7);
    gselect(buffer, 20);
    pushname(1);
    bgnline();
    const int corners[][2] = {{-9, 5}, {-5, 5}, {5, 5}, {5, 30}};
    for (short i = 0; i < 4; i++) {
        loadname(i);
        v2i(corners[i]);
    }
    endline();
    popname();
    bgnpolygon(); // covers the centre of no pixel
    const float sliver[][2] = {{3.1f, 3.1f}, {3.2f, 3.1f}, {3.2f, 3.2f}};
    for (const float *p : sliver)
        v2f(p);
    endpolygon();
    loadname(8);
    rectf(100, 100, 120, 120);
    clear();
    loadname(9); // the viewport is larger than its window
    viewport(-50, 50, -50, 50);
    ortho2(-50, 50, -50, 50);
    circf(-30, -30, 10);
    EXPECT_EQ(4, endselect(buffer));
    EXPECT_EQ((std::vector<short>{2, 7, 2, 2, 7, 3, 1, 7, 1, 9}), std::vector<short>(buffer, buffer + 10));
}
