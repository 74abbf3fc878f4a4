/*
 * Checks how the planes of a window work together: index and pop-up planes, depth, stencil,
 * accumulation, the two buffers and blending, and also windows inside windows or on several
 * threads. The tests draw simple figures, mostly into the black window of 20 by 20 pixels that
 * Screen opens, and read pixels back in two ways that must not be confused: value reads the planes
 * being drawn into, image what is seen. Modes such as cmode or doublebuffer take effect with
 * gconfig, which therefore comes before the drawing.
 */
#include <thread>

#include "tests/gl/screen.h"

using namespace gl;

using PlanesTest = Screen;

static void box(float x1, float y1, float x2, float y2, float z = 0)
{
    bgnpolygon();
    for (const auto &[x, y] : {std::pair(x1, y1), std::pair(x2, y1), std::pair(x2, y2), std::pair(x1, y2)}) {
        const float p[] = {x, y, z};
        v3f(p);
    }
    endpolygon();
}

TEST_F(PlanesTest, MasksShareTheIndexPlanes)
{
    cmode();
    gconfig();
    color(0x3f);
    clear();
    // Limits the next clear to 2 by 2 pixels. There the mask 0x30 lets only bits 4 and 5 go to 0,
    // so 0x3f becomes 0x0f, while (2, 2) keeps 0x3f.
    viewport(0, 1, 0, 1);
    writemask(0x30);
    color(0);
    clear();
    EXPECT_EQ(0x0fu, value(1, 1));
    EXPECT_EQ(0x3fu, value(2, 2));

    // Bits beyond the existing planes are ignored, in colours and in masks.
    writemask(0xffffff);
    color(0x12345);
    clear();
    EXPECT_EQ(0x345u, value(1, 1));
}

TEST_F(PlanesTest, PopupsLeaveThePictureAlone)
{
    cpack(BLUE);
    clear();
    cpack(GREEN);
    wmpack(0xffff00ff);
    const Image before = image(win);

    drawmode(PUPDRAW);
    mapcolor(2, 255, 0, 0);
    color(2);
    sboxfi(3, 3, 6, 6);
    EXPECT_EQ(RED, image(win).at(4, 4));
    EXPECT_EQ(BLUE, image(win).at(7, 7));

    // As a dialog does: saves the pixels that it covers, and puts them back.
    std::vector<uint32_t> saved(9);
    EXPECT_EQ(9, lrectread(3, 3, 5, 5, saved.data()));
    color(0);
    clear();
    EXPECT_EQ(before.pixels, image(win).pixels);
    lrectwrite(3, 3, 5, 5, saved.data());
    EXPECT_EQ(RED, image(win).at(4, 4));

    drawmode(NORMALDRAW);
    short r, g, b;
    gRGBcolor(&r, &g, &b);
    EXPECT_EQ(255, g);
    gRGBmask(&r, &g, &b);
    EXPECT_EQ(0, g);
}

TEST_F(PlanesTest, TheNearerOfTwoShows)
{
    zbuffer(1);
    zclear();
    cpack(RED);
    box(0, 0, 8, 8, 0.5f); // screen coordinates look along -z, so this box is the farther one
    cpack(GREEN);
    // Drawn later, but hidden: RED at 0.5 is nearer than this at -0.5. The BLUE box after it has
    // the same depth as RED and replaces it, so equal depths pass.
    box(0, 0, 8, 8, -0.5f);
    EXPECT_EQ(RED, value(3, 3));
    cpack(BLUE);
    box(0, 0, 8, 8, 0.5f);
    EXPECT_EQ(BLUE, value(3, 3));

    // Lines on a slanted polygon are visible if the polygon is displaced, whichever corner they begin at.
    czclear(0, Z_FAR);
    displacepolygon(1);
    cpack(BLUE);
    bgnpolygon();
    const float corners[][3] = {{0, 0, -0.9f}, {19, 1, 0.7f}, {2, 18, 0.3f}};
    for (const float *corner : corners)
        v3f(corner);
    endpolygon();
    displacepolygon(0);
    cpack(RED);
    bgnline();
    v3f(corners[0]);
    v3f(corners[1]);
    endline();
    // The line rises from row 0 to 1 over 19 columns, and the expected row is x / 19 rounded: 37 /
    // 38 gives 0 at x = 9, and 39 / 38 gives 1 at x = 10.
    for (int x = 0; x < 20; x++)
        EXPECT_EQ(RED, value(x, (2 * x + 19) / 38)) << x;

    // A displaced polygon closely behind it stays hidden: otherwise the far side of a thin model would show.
    displacepolygon(1);
    cpack(GREEN);
    bgnpolygon();
    for (const float *corner : corners) {
        const float behind[] = {corner[0], corner[1], corner[2] - 0.01f};
        v3f(behind);
    }
    endpolygon();
    displacepolygon(0);
    EXPECT_EQ(BLUE, value(7, 6));
}

// The depth of a displaced polygon that is seen edge-on would lie beyond the farthest one
TEST_F(PlanesTest, SteepPolygonsStayBehindWhatIsInFront)
{
    zbuffer(1);
    czclear(0, Z_FAR);
    cpack(RED);
    box(0, 0, 20, 20, -0.8f);
    displacepolygon(1);
    sinkpolygon(1);
    cpack(GREEN);
    // The polygon is 0.6 pixels wide and loses 0.17 in z on the way, from -0.82 to -0.99. One
    // pixel further at this slope would pass -1, yet it must stay behind RED at -0.8.
    bgnpolygon();
    const float corners[][3] = {
        {9.7f, 0, -0.82f}, {10.3f, 0, -0.99f}, {10.3f, 19, -0.99f}, {9.7f, 19, -0.82f}};
    for (const float *corner : corners)
        v3f(corner);
    endpolygon();
    sinkpolygon(0);
    displacepolygon(0);
    for (int x = 8; x < 12; x++)
        EXPECT_EQ(RED, value(x, 10)) << x;
}

TEST_F(PlanesTest, TheStencilKeepsTheLeftHalf)
{
    // The box writes 1 into the stencil of columns 0 to 9, while the colours stay masked.
    // Afterwards only pixels with 0 pass: 10 columns of 20 rows make 200.
    stencil(1, /*ref=*/1, PASS_ALWAYS, /*mask=*/1, STENCIL_REPLACE, STENCIL_REPLACE, STENCIL_REPLACE);
    wmpack(0);
    box(0, 0, 10, 20);
    EXPECT_EQ(0, drawnCount());

    stencil(1, /*ref=*/0, PASS_EQUAL, /*mask=*/1, STENCIL_KEEP, STENCIL_KEEP, STENCIL_KEEP);
    wmpack(~0u);
    cpack(WHITE);
    box(-1, -1, 20, 20);
    EXPECT_EQ(200, drawnCount());
    EXPECT_EQ(WHITE, value(10, 19));
}

TEST_F(PlanesTest, AccumulationAverages)
{
    RGBcolor(200, 0, 0);
    clear();
    acbuf(SUM_LOAD, 1);
    cpack(BLACK);
    clear();
    acbuf(SUM_ADD, 1);
    acbuf(SUM_RETURN, 0.5f);
    EXPECT_EQ(100u, value(5, 5) & 0xffffff);
}

TEST_F(PlanesTest, BuffersSwapAndTheSeenOneStays)
{
    doublebuffer();
    gconfig();
    cpack(RED);
    clear();
    EXPECT_EQ(BLACK, image(win).at(0, 0));
    swapbuffers();
    cpack(BLUE);
    clear();
    // The buffers change places and aren't copied: BLUE is seen, and the back buffer, which value
    // reads, has RED again.
    swapbuffers();
    EXPECT_EQ(BLUE, image(win).at(0, 0));
    EXPECT_EQ(RED, value(0, 0));
    EXPECT_LT(1, getdisplaymode());

    // The box is drawn into both buffers with the depth test: the first drawing must not hide the second.
    frontbuffer(1);
    zbuffer(1);
    cpack(GREEN);
    box(0, 0, 4, 4);
    EXPECT_EQ(GREEN, image(win).at(1, 1));
    EXPECT_EQ(GREEN, value(1, 1));

    singlebuffer();
    gconfig();
    EXPECT_EQ(BLUE, image(win).at(9, 9));
}

TEST_F(PlanesTest, BlendingMixesWithWhatIsThere)
{
    cpack(0xff000064);
    clear();
    blendfunction(BF_SA, BF_MSA);
    cpack(0x80ff0000);
    box(0, 0, 8, 8);
    // Alpha 0x80 is about one half: red falls from 100 to about 50, and blue comes in with 128 of
    // 255.
    EXPECT_NEAR(50, value(3, 3) & 0xff, 1);
    EXPECT_NEAR(128, value(3, 3) >> 16 & 0xff, 1);

    blendcolor(0.5f, 0.5f, 0.5f, 1);
    blendfunction(BF_C, BF_MC);
    cpack(RED);
    box(8, 8, 12, 12);
    EXPECT_NEAR(177, value(9, 9) & 0xff, 2);
}

TEST_F(PlanesTest, WindowsLieInAndOverEachOther)
{
    const int parent = open(100, 200, 50, 50);
    const int child = swinopen(parent);
    // The numbers count from the parent's corner: 100 + 10 and 200 + 5 give the origin 110, 205 on
    // the screen, and 10 to 19 by 5 to 9 is 10 by 5 pixels.
    winposition(10, 19, 5, 9);
    int x, y, width, height;
    getorigin(&x, &y);
    getsize(&width, &height);
    EXPECT_EQ((std::vector<int>{110, 205, 10, 5}), (std::vector<int>{x, y, width, height}));

    RGBmode();
    gconfig();
    reshapeviewport();
    cpack(GREEN);
    clear();
    uint32_t seen[4] = {};
    EXPECT_EQ(4, readdisplay(109, 204, 110, 205, seen));
    EXPECT_EQ((std::vector<uint32_t>{BLACK, BLACK, BLACK, GREEN}), std::vector<uint32_t>(seen, seen + 4));
    EXPECT_EQ(GREEN, image(parent).at(10, 5));

    winposition(0, 0, 0, 0);
    EXPECT_EQ(BLACK, image(parent).at(10, 5));
    winclose(parent);
    EXPECT_EQ(0, winget());
    winset(child);
    EXPECT_EQ(0, winget());

    winset(win);
    screenspace();
    EXPECT_EQ(win, winget());
}

// Each thread draws into a window of its own.
TEST_F(PlanesTest, ThreadsDoNotMix)
{
    std::vector<std::thread> threads;
    std::vector<int> counts(4);
    for (int i = 0; i < 4; i++)
        threads.emplace_back([i, &counts] {
            const int own = canvas(30, 30);
            RGBmode();
            gconfig();
            for (int round = 0; round < 200; round++) {
                // Threads 0 and 3 draw the same colour, the others shift the 1 to green or blue.
                // For them the shift pushes the alpha bits out, but the image still gives 0xff
                // there. Each thread writes just its own count.
                cpack(0xff000001u << 8 * (i % 3));
                bgnpolygon();
                const int corners[][2] = {{0, 0}, {30, 0}, {30, 30}, {0, 30}};
                for (const int *corner : corners)
                    v2i(corner);
                endpolygon();
                const Image seen = image(own);
                counts[i] += seen.at(29, 29) == (0xff000000 | 1u << 8 * (i % 3));
            }
            winclose(own);
        });
    for (std::thread &thread : threads)
        thread.join();
    EXPECT_EQ(std::vector<int>(4, 200), counts);
    EXPECT_EQ(win, winget());
}

TEST_F(PlanesTest, WithoutAWindowNothingHappens)
{
    // No window is current now. Drawing calls must pass without effect, and queries still answer:
    // strwidth gives 9 for each letter.
    winset(0);
    cpack(RED);
    clear();
    sboxfi(0, 0, 9, 9);
    bgnpolygon();
    endpolygon();
    float matrix[4][4];
    getmatrix(matrix);
    EXPECT_EQ(0, getcolor());
    EXPECT_EQ(0x7fffff, getgdesc(GD_ZMAX));
    EXPECT_EQ(27, strwidth("abc"));
    winset(win);
    EXPECT_EQ(0, drawnCount());
}
