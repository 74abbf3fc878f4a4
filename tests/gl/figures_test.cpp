/*
 * Draws lines, boxes, polygons, text and pixel blocks into the fixture's window and compares the
 * pixels that result with expected lists, counts or colours. The calls share state such as colour,
 * matrix, viewport and line style, so a setting affects the figures drawn after it. Integer
 * coordinates name pixel centres, and the window holds 20 by 20 pixels, from 0 to 19 both ways.
 * Two tests draw in exclusive or, where a second hit blanks a pixel again, so double coverage
 * shows as a missing pixel.
 */
#include <random>

#include "tests/gl/screen.h"

using namespace gl;

using Figures = Screen;

static void polygon(std::initializer_list<std::pair<float, float>> corners)
{
    bgnpolygon();
    for (const auto &[x, y] : corners) {
        const float p[] = {x, y};
        v2f(p);
    }
    endpolygon();
}

static void line(int x1, int y1, int x2, int y2)
{
    bgnline();
    for (const auto &[x, y] : {std::pair(x1, y1), std::pair(x2, y2)}) {
        const int p[] = {x, y};
        v2i(p);
    }
    endline();
}

TEST_F(Figures, TakeTheirPixels)
{
    // The pixels must be listed row by row from the bottom, and from left to right in a row,
    // because whole strings are compared. In the dashed case 0x3333 has bits 0, 1, 4 and 5 set,
    // and these are the pixels that appear.
    struct {
        const char *what;
        std::function<void()> draw;
        std::string pixels;
    } cases[] = {
        {"a filled box leaves out the right column and the top row", [] { sboxfi(2, 2, 5, 4); },
         "(2, 2) (3, 2) (4, 2) (2, 3) (3, 3) (4, 3)"},
        {"its corners may come in any order", [] { sboxfi(5, 4, 2, 2); },
         "(2, 2) (3, 2) (4, 2) (2, 3) (3, 3) (4, 3)"},
        {"an outline holds both corners", [] { sboxi(2, 2, 5, 4); },
         "(2, 2) (3, 2) (4, 2) (5, 2) (2, 3) (5, 3) (2, 4) (3, 4) (4, 4) (5, 4)"},
        {"a box of two points does too", [] { rectfs(2, 2, 3, 3); }, "(2, 2) (3, 2) (2, 3) (3, 3)"},
        {"a flat line", [] { line(0, 0, 3, 1); }, "(0, 0) (1, 0) (2, 1) (3, 1)"},
        {"the same line from the other end", [] { line(3, 1, 0, 0); }, "(0, 0) (1, 0) (2, 1) (3, 1)"},
        {"a half goes the same way from both ends", [] { line(2, 1, 0, 0); }, "(0, 0) (1, 1) (2, 1)"},
        {"a line of one point", [] { line(7, 7, 7, 7); }, "(7, 7)"},
        {"a line that leaves the window keeps its slope", [] { line(-30, -10, 3, 1); },
         "(0, 0) (1, 0) (2, 1) (3, 1)"},
        {"a wide line grows across its way", [] { linewidth(3), line(4, 4, 5, 4); },
         "(4, 3) (5, 3) (4, 4) (5, 4) (4, 5) (5, 5)"},
        {"a dashed line begins with the lowest bit",
         [] { deflinestyle(1, 0x3333), setlinestyle(1), line(0, 0, 6, 0); }, "(0, 0) (1, 0) (4, 0) (5, 0)"},
        {"a triangle owns the edges on its left and below",
         [] {
             // Centres on the slanted edge x + y = 3, such as (2, 1), are left out, while those on
             // the left and lower edges count. That gives 3 + 2 + 1 pixels.
             polygon({{0, 0}, {3, 0}, {0, 3}});
         },
         "(0, 0) (1, 0) (2, 0) (0, 1) (1, 1) (0, 2)"},
        {"a polygon may have a bay",
         [] {
             polygon({{0, 0}, {4, 0}, {4, 3}, {3, 3}, {3, 1}, {1, 1}, {1, 3}, {0, 3}});
         },
         "(0, 0) (1, 0) (2, 0) (3, 0) (0, 1) (3, 1) (0, 2) (3, 2)"},
        {"a strip",
         [] {
             bgntmesh();
             for (int i = 0; i < 4; i++) {
                 // The vertices zigzag through (0, 0), (0, 2), (2, 0) and (2, 2), so two triangles
                 // share a diagonal and fill a square.
                 const int p[] = {i / 2 * 2, i % 2 * 2};
                 v2i(p);
             }
             endtmesh();
         },
         "(0, 0) (1, 0) (0, 1) (1, 1)"},
        {"the pen", [] { move2i(1, 1), draw2i(3, 1), rdr(0, 2, 0); }, "(1, 1) (2, 1) (3, 1) (3, 2) (3, 3)"},
        {"begin and end without vertices", [] { bgnline(), endline(), bgnpolygon(), endpolygon(); }, ""},
        {"a sector through the matrix", [] { translate(5, 5, 0), arcf(0, 0, 2, 0, 900); },
         "(5, 5) (6, 5) (5, 6) (6, 6)"},
    };

    for (const auto &test : cases) {
        // Line width, line style and matrix outlast the case that sets them. Without a fresh start
        // the dashed line would still be 3 pixels wide from the case before it.
        SetUp();
        cpack(RED);
        test.draw();
        EXPECT_EQ(test.pixels, drawn()) << test.what;
    }
}

TEST_F(Figures, DrawnTwiceInExclusiveOrVanish)
{
    const std::function<void()> figures[] = {
        [] {
            // If both triangles drew the pixels of their common diagonal, exclusive or would blank
            // these, and fewer than 8 * 8 = 64 would remain.
            polygon({{0, 0}, {8, 0}, {8, 8}}), polygon({{0, 0}, {8, 8}, {0, 8}});
        },
        [] { sboxi(1, 1, 9, 9), sboxi(3, 3, 3, 12), circ(10, 10, 6); },
        [] { cmov2i(2, 2), charstr("ab"), bgnclosedline(), endclosedline(), arcf(9, 9, 8, 300, 2900); },
    };
    // Zero means that the count isn't checked.
    const int pixels[] = {64, 0, 0};

    logicop(LOGIC_XOR);
    cpack(0xffffff);
    for (size_t i = 0; i < std::size(figures); i++) {
        figures[i]();
        EXPECT_TRUE(!pixels[i] || pixels[i] == drawnCount()) << i;
        EXPECT_NE("", drawn()) << i;
        figures[i]();
        EXPECT_EQ("", drawn()) << i;
    }
}

// Triangles round a common point must cover their outline exactly once, wherever their corners lie between pixels.
TEST_F(Figures, NeighboursNeitherOverlapNorGape)
{
    logicop(LOGIC_XOR);
    cpack(0xffffff);
    uint32_t random = 7;
    // The fixed seed and the unsigned arithmetic, which wraps at 32 bits, repeat the same points
    // on each run. The upper 24 bits fit a float exactly and give a fraction below 1, so the
    // middle stays inside the outline.
    const auto next = [&random](float range) {
        random = random * 1664525u + 1013904223u;
        return range * static_cast<float>(random >> 8) / (1 << 24);
    };
    for (int round = 0; round < 300; round++) {
        const std::pair<float, float> corners[] = {{-1, -1}, {10, -1}, {20, -1}, {20, 9},
                                                   {20, 20}, {9, 20},  {-1, 20}, {-1, 8}};
        const std::pair<float, float> middle = {next(18), next(18)};
        for (size_t i = 0; i < 8; i++)
            polygon({corners[i], corners[(i + 1) % 8], middle});
        // Nothing is cleared between rounds, so even rounds light the 400 pixels and odd rounds
        // put them out. A failure must end the test, since later rounds build on these pixels.
        ASSERT_EQ(round % 2 ? 0 : 400, drawnCount()) << middle.first << " " << middle.second;
    }
}

TEST_F(Figures, PatternsAreLaidFromTheWindowsCorner)
{
    uint16_t rows[16];
    // The highest bit belongs to the leftmost pixel, unlike in a line style. Row 0 starts with the
    // bits 0, 1, 0 and lights x = 1. Row 1 starts with 1, 0, 1 and lights x = 0 and 2.
    for (int i = 0; i < 16; i++)
        rows[i] = i % 2 ? 0xaaaa : 0x5555;
    defpattern(4, 16, rows);
    setpattern(4);
    cpack(RED);
    sboxfi(0, 0, 3, 2);
    EXPECT_EQ("(1, 0) (0, 1) (2, 1)", drawn());
}

TEST_F(Figures, SmoothLinesSpreadTheirCoverage)
{
    linesmooth(SML_ON);
    blendfunction(BF_SA, BF_MSA);
    cpack(WHITE);
    move(0, 5.5f, 0);
    draw(9, 5.5f, 0);
    // The line runs halfway between rows 5 and 6, so each gets about half of 0xff. The mask keeps
    // the red byte.
    EXPECT_NEAR(0x80, value(4, 5) & 0xff, 1);
    EXPECT_NEAR(0x80, value(4, 6) & 0xff, 1);
}

// However short the pieces of a curve are
TEST_F(Figures, SmoothCurvesHaveNeitherGapsNorDotsBesideThem)
{
    const auto onCircle = [](float angle, float radius) {
        return std::pair(10 + radius * std::cos(angle), 10 + radius * std::sin(angle));
    };
    // The brightness of a pixel and of those beside it, in the direction across a circle
    const auto brightness = [&](float angle, float radius) {
        const auto [x, y] = onCircle(angle, radius);
        // Where the circle runs more upwards than sideways, the neighbours are taken in x,
        // otherwise in y. The flag turns the other shift into zero.
        const bool isUpright = std::fabs(std::cos(angle)) > std::fabs(std::sin(angle));
        uint32_t sum = 0;
        for (const int offset : {-1, 0, 1})
            sum += value(int(x + 0.5f) + offset * isUpright, int(y + 0.5f) + offset * !isUpright) & 0xff;
        return sum;
    };
    linesmooth(SML_ON);
    blendfunction(BF_SA, BF_MSA);
    const auto draw = [&](int pieces, bool isClosed, int times) {
        cpack(BLACK);
        clear();
        cpack(WHITE);
        isClosed ? bgnclosedline() : bgnline();
        // An open line needs one vertex more than it has pieces to end where it began. A closed
        // one gets its last piece from endclosedline().
        for (int i = 0; i < pieces + !isClosed; i++) {
            const auto [x, y] = onCircle(5.6f + 6.2832f * float(i) / float(pieces), 5.5f);
            const float p[] = {x, y};
            for (int k = 0; k < (i ? times : 1); k++)
                v2f(p);
        }
        isClosed ? endclosedline() : endline();
    };
    // The circle is about 34.6 pixels long, so a piece measures from 0.035 pixels (1000 pieces) to
    // 1.15 pixels (30 pieces).
    for (const int pieces : {1000, 150, 60, 30})
        for (const bool isClosed : {false, true}) {
            SCOPED_TRACE(std::to_string(pieces) + (isClosed ? " pieces, closed" : " pieces"));
            draw(pieces, isClosed, 1);
            for (float angle = 0; angle < 6.28f; angle += 0.05f) {
                EXPECT_GT(brightness(angle, 5.5f), 0x90u) << angle;
                EXPECT_EQ(brightness(angle, 8) + brightness(angle, 3), 0u) << angle;
            }
            // The picture must be kept here, because draw clears the window before it draws again.
            const auto once = values();
            draw(pieces, isClosed, 2);
            EXPECT_EQ(once, values()) << "with doubled points";
        }
}

TEST_F(Figures, ViewsClipToTheirViewport)
{
    viewport(5, 9, 5, 9);
    cpack(RED);
    clear();
    EXPECT_EQ(25, drawnCount());

    // A viewport has coordinates of its own, and nothing is drawn outside it.
    ortho2(0, 1, 0, 1);
    cpack(BLUE);
    // One unit now spans 5 pixels, so the centres of rows 5, 6 and 7 lie at 0.1, 0.3 and 0.5. Row
    // 7 is on the lower edge and belongs to the rectangle, while row 6 stays red.
    rectf(-5, 0.5f, 5, 5);
    EXPECT_EQ(RED, value(5, 6));
    EXPECT_EQ(BLUE, value(5, 7));
    EXPECT_EQ(25, drawnCount());

    // clear() follows the screen mask even outside the viewport, so these 2 by 2 pixels add 4 to
    // the 25.
    scrmask(0, 1, 0, 1);
    clear();
    EXPECT_EQ(29, drawnCount());
}

TEST_F(Figures, GlyphsStandAtTheTextPosition)
{
    const Fontchar glyphs[] = {
        {0, 0, 0, 0, 0, 0}, {0, 5, 5, -2, -2, 5}, {0, 0, 0, 0, 0, 0}, {0, 7, 7, -3, -3, 7}};
    const short rows[] = {-512, -512, -512, -512, -512, -512, -512};
    defrasterfont(999, 7, 4, glyphs, 7, rows);

    // Defining a font doesn't select it, so this measures the font in use from the start, with 9
    // pixels a character.
    EXPECT_EQ(27, strwidth("abc"));
    EXPECT_EQ(15, getheight());
    EXPECT_EQ(2, getdescender());
    font(12);
    EXPECT_EQ(21, strwidth("abc"));
    EXPECT_EQ(22, strwidth("\7") + strwidth("\5") - 1);

    font(999);
    cpack(RED);
    cmov2i(10, 10);
    charstr("\3");
    EXPECT_EQ(49, drawnCount());
    EXPECT_EQ(RED, value(7, 7));
    EXPECT_EQ(RED, value(13, 13));
    charstr("\3"); // the text position has moved by 7, and the text is cut at the window's edge
    // The second glyph starts 3 pixels left of x = 17 and would cover columns 14 to 20, of which
    // column 20 is outside.
    EXPECT_EQ(49 + 6 * 7, drawnCount());
}

// Every character that can be typed is visible, and no two look the same.
TEST_F(Figures, LettersWithMarksAreDrawn)
{
    cpack(RED);
    for (const int number : {1, 12}) {
        font(number);
        std::map<std::vector<uint32_t>, int> seen;
        for (int code = 0xc0; code < 0x100; code++) {
            const char latin[] = {static_cast<char>(code), 0};
            // UTF-8 writes these characters as 0xc3 and the code less 0x40, so 0xe9 becomes 0xc3
            // 0xa9. Both spellings must give the same picture.
            const char utf8[] = {static_cast<char>(0xc3), static_cast<char>(code - 0x40), 0};
            std::vector<uint32_t> pictures[2];
            for (int i = 0; i < 2; i++) {
                const char *text = i ? utf8 : latin;
                EXPECT_EQ(strwidth("o"), strwidth(text)) << code;
                cpack(0);
                clear();
                cpack(RED);
                cmov2i(4, 6);
                charstr(text);
                for (int y = 0; y < 20; y++)
                    for (int x = 0; x < 20; x++)
                        pictures[i].push_back(value(x, y));
            }
            EXPECT_EQ(pictures[0], pictures[1]) << code;
            // emplace() refuses a picture that is already there, and the map then still names the
            // earlier code for the message.
            EXPECT_TRUE(seen.emplace(pictures[0], code).second)
                << code << " looks like " << seen[pictures[0]] << " in font " << number;
        }
    }
}

TEST_F(Figures, PixelsGrowAndAreClipped)
{
    const uint32_t pair[] = {0xff0000ff, 0xffff0000};
    rectzoom(2, 2);
    // Doubled, the red pixel covers x = -1 and 0 and the blue one x = 1 and 2, both in rows 0 and
    // 1.
    lrectwrite(-1, 0, 0, 0, pair);
    EXPECT_EQ(RED, value(0, 0));
    EXPECT_EQ(BLUE, value(1, 0));
    EXPECT_EQ(BLUE, value(2, 1));
    EXPECT_EQ(0u, value(3, 0) & 0xffffff);

    // The initial values reveal what is written: the column x = -1 lies outside, so elements 0 and
    // 2 keep 1 and 3, and only two pixels are counted.
    uint32_t read[4] = {1, 2, 3, 4};
    EXPECT_EQ(2, lrectread(-1, 0, 0, 1, read));
    EXPECT_EQ((std::vector<uint32_t>{1, RED, 3, RED}), std::vector<uint32_t>(read, read + 4));
}

// Infinite, huge or undefined coordinates do no harm, and valid figures beside them are drawn.
TEST_F(Figures, WildCoordinatesAreHarmless)
{
    cpack(RED);
    // 1e-40f is below the smallest normal float, and 3e9f is finite but too large for a 32-bit
    // int, where a plain conversion would be undefined.
    const float wild[] = {0, -1e30f, 1e30f, __builtin_inff(), __builtin_nanf(""), 1e-40f, 3e9f};
    for (float x : wild)
        for (float y : wild) {
            bgnpolygon();
            for (float first : {x, y, 0.0f}) {
                const float point[] = {first, x, y};
                v3f(point);
            }
            endpolygon();
            move(x, y, 0);
            draw(y, x, y);
            rectf(x, y, y, x);
            circ(x, y, y);
            cmov(x, y, x);
            charstr("x");
        }
    viewport(0, 19, 0, 19);
    clear();
    EXPECT_EQ(400, drawnCount());
}

// Code that skips a drawing because inview() is false must not lose any pixels.
TEST_F(Figures, WhatLiesBesideTheViewHasNoPixels)
{
    std::minstd_rand random(7);
    std::uniform_int_distribution<int> coordinate(-30, 50);
    int beside = 0;
    for (int i = 0; i < 300; i++) {
        const float ends[2][3] = {{float(coordinate(random)), float(coordinate(random)), 0},
                                  {float(coordinate(random)), float(coordinate(random)), 0}};
        // The last argument is the distance in bytes from one point to the next.
        if (inview(ends[0], 2, sizeof ends[0]))
            continue;
        beside++;
        bgnline();
        v3f(ends[0]);
        v3f(ends[1]);
        endline();
    }
    // An inview() that always said true would skip each line and leave the window empty too, so
    // enough lines must have been drawn.
    EXPECT_GT(beside, 100);
    EXPECT_EQ("", drawn());

    // Both ends are outside but the line crosses the window, so looking at the ends alone would
    // not do.
    const float across[2][3] = {{-9, 5, 0}, {30, 6, 0}};
    EXPECT_TRUE(inview(across[0], 2, sizeof across[0]));
}
