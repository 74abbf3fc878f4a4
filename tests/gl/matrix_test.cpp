/*
 * Checks the matrix and viewport state by reading it back, and by drawing where the effect shows
 * in pixels. Matrices act on row vectors, so a translation stands in the last row. The matrix mode
 * decides whether a projection replaces the current matrix or is kept apart from it. The later
 * tests store calls in objects or record them as text, and check when those calls take effect.
 */
#include "tests/gl/screen.h"

using namespace gl;

using Matrices = Screen;

static const float identity[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};

// Expects 16 elements, row by row, and doesn't check the size. Element 13, for example, is
// m[3][1].
static void expectMatrix(const std::vector<float> &expected)
{
    float m[4][4];
    getmatrix(m);
    for (size_t i = 0; i < 16; i++)
        EXPECT_NEAR(expected[i], m[i / 4][i % 4], 1e-5) << "element " << i / 4 << " " << i % 4;
}

TEST_F(Matrices, TheNewestActsFirst)
{
    loadmatrix(identity);
    translate(1, 2, 3);
    scale(2, 2, 2);
    // A point is scaled first and then moved, so (1, 0, 0) goes to (3, 2, 3). In the opposite
    // order the last row would hold 2, 4, 6.
    expectMatrix({2, 0, 0, 0, 0, 2, 0, 0, 0, 0, 2, 0, 1, 2, 3, 1});

    // A quarter turn about z turns x to y. rot takes degrees, lookat tenths of a degree.
    loadmatrix(identity);
    rot(90, 'z');
    expectMatrix({0, 1, 0, 0, -1, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1});

    loadmatrix(identity);
    lookat(0, 0, 5, 0, 0, 0, 900);
    expectMatrix({0, -1, 0, 0, 1, 0, 0, 0, 0, 0, 1, 0, 0, 0, -5, 1});
}

TEST_F(Matrices, ProjectionsStandApartWhenViewing)
{
    perspective(900, 1, 1, 3);
    // With near 1 and far 3, the third row has -(3 + 1) / (3 - 1) = -2 and the last has -2 * 3 * 1
    // / (3 - 1) = -3.
    expectMatrix({1, 0, 0, 0, 0, 1, 0, 0, 0, 0, -2, -1, 0, 0, -3, 0});

    mmode(MVIEWING);
    expectMatrix({1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1});
    translate(0, 0, -2);
    perspective(900, 1, 1, 3);
    expectMatrix({1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, -2, 1});

    // At a distance of two units, half a unit of height is a quarter of the view, so the point lies a quarter below the
    // top.
    cpack(RED);
    cmov(0, 1, 0);
    font(12);
    charstr("_");
    EXPECT_EQ(RED, value(11, 14));
}

TEST_F(Matrices, StacksNestAndEmptyOnesStay)
{
    loadmatrix(identity);
    pushmatrix();
    scale(3, 3, 3);
    popmatrix();
    // The stack has nothing left to restore here, so this call must leave the current matrix
    // alone.
    popmatrix();
    expectMatrix({1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1});

    short l, r, b, t;
    pushviewport();
    viewport(-100, 1179, -50, 973);
    scrmask(1, 2, 3, 4);
    getviewport(&l, &r, &b, &t);
    EXPECT_EQ((std::vector<short>{-100, 1179, -50, 973}), (std::vector<short>{l, r, b, t}));
    // The screen mask is saved and restored together with the viewport, which is why it covers the
    // whole window again below.
    popviewport();
    popviewport();
    getscrmask(&l, &r, &b, &t);
    EXPECT_EQ((std::vector<short>{0, 19, 0, 19}), (std::vector<short>{l, r, b, t}));
}

// As in each step of a drag in a shaded view: the program draws in the pop-up planes in screen coordinates, and then
// restores the view.
TEST_F(Matrices, ARubberBandLeavesTheViewAsItWas)
{
    const int view = open(100, 50, 20, 20);
    RGBmode();
    gconfig();
    mmode(MVIEWING);
    translate(0, 0, -7);

    float saved[4][4];
    mmode(MSINGLE);
    getmatrix(saved);
    drawmode(PUPDRAW);
    pushviewport();
    // The window's origin is at (100, 50) on the screen, so this viewport spans the whole screen
    // and world units become screen pixels. The corner (102, 53) therefore lands on (2, 3).
    viewport(-100, 1179, -50, 973);
    ortho2(-0.5f, 1279.5f, -0.5f, 1023.5f);
    color(1);
    recti(102, 53, 104, 55);
    EXPECT_EQ("(2, 3) (3, 3) (4, 3) (2, 4) (4, 4) (2, 5) (3, 5) (4, 5)", drawn());
    popviewport();
    drawmode(NORMALDRAW);
    // The mode must be back before the matrix is loaded, so that it goes to the viewing matrix,
    // apart from the projection.
    mmode(MVIEWING);
    loadmatrix(saved);

    expectMatrix({1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, -7, 1});
    EXPECT_EQ(view, winget());
}

TEST_F(Matrices, ObjectsPlayTheirCallsAgain)
{
    const int object = genobj();
    makeobj(object);
    cpack(GREEN);
    translate(3, 0, 0);
    bgnpolygon();
    const int corners[][2] = {{0, 0}, {2, 0}, {2, 2}, {0, 2}};
    for (const int *corner : corners)
        v2i(corner);
    endpolygon();
    closeobj();
    EXPECT_EQ("", drawn());

    callobj(object);
    EXPECT_EQ("(3, 0) (4, 0) (3, 1) (4, 1)", drawn());
    EXPECT_EQ(GREEN, value(3, 0));
    const std::vector<std::string> calls = record([object] { callobj(object); });
    EXPECT_EQ(std::vector<std::string>{"callobj(" + std::to_string(object) + ")"}, calls);
    // Recording also carries the call out. The object's translation adds up, so the second square
    // lies 3 pixels further right and adds 4 pixels.
    EXPECT_EQ(8, drawnCount());

    delobj(object);
    callobj(object);
    EXPECT_EQ(8, drawnCount());
}

TEST_F(Matrices, APixelHasANearAndAFarPoint)
{
    const int object = genobj();
    makeobj(object);
    viewport(0, 9, 0, 9);
    perspective(900, 1, 1, 3);
    translate(0, 0, -2);
    closeobj();

    float x1, y1, z1, x2, y2, z2;
    // The centre of pixel (9, 4) in a viewport of 10 by 10 lies at 0.9 and -0.1 of the half view.
    // At distance 1 this gives x = 0.9, and at distance 3 it gives 2.7. The translation by -2 puts
    // these points at z = 1 and -1.
    mapw(object, 9, 4, &x1, &y1, &z1, &x2, &y2, &z2);
    EXPECT_NEAR(0.9, x1, 1e-5);
    EXPECT_NEAR(-0.1, y1, 1e-5);
    EXPECT_NEAR(1, z1, 1e-5);
    EXPECT_NEAR(2.7, x2, 1e-5);
    EXPECT_NEAR(-1, z2, 1e-5);
    EXPECT_EQ(win, winget());
}

TEST_F(Matrices, RecordsCallsWithTheirArguments)
{
    const std::vector<std::string> calls = record([] {
        // The array is gone when record() returns, so the text must hold the coordinates and not
        // the pointer.
        const float p[] = {1, 2.5f, 3};
        viewport(10, 109, 20, 69);
        rot(30, 'x');
        v3f(p);
        charstr("hi");
    });
    EXPECT_EQ((std::vector<std::string>{"viewport(10, 109, 20, 69)", "rot(30, 'x')", "v3f(1, 2.5, 3)",
                                        "charstr(\"hi\")"}),
              calls);
}
