/*
 * Holds drawlines, drawsquares and drawing inside a PointBatch against the same figures drawn one
 * vertex or letter at a time: both ways must give equal pixels or hits. The fixture provides
 * random points and a course of point numbers, in which a negative number ends a line. pictureOf
 * clears, draws under a fixed view and returns the pixels, so that a test can call it once per way
 * and compare. Several tests also ask for a least number of drawn pixels, since two empty pictures
 * would be equal too.
 */
#include <algorithm>
#include <cmath>
#include <random>
#include <string>

#include "platform/gl/point_arrays.h"
#include "tests/gl/screen.h"

using namespace gl;

// Many crossing lines round the eye, which leave the view on all sides
struct PointArrays : Screen {
    void SetUp() override
    {
        Screen::SetUp();
        win = open(0, 0, 300, 200);
        // The fixed seed gives the same points on each run. x and y go from -10 to 9.99 and z from
        // -15 to 4.99, so some of them lie behind the eye, which looks along -z from 0.
        std::mt19937 random(5);
        for (int i = 0; i < 5000; i++)
            points.push_back({float(random() % 2000) / 100 - 10, float(random() % 2000) / 100 - 10,
                              float(random() % 2000) / 100 - 15});
        // Entries 0, 40, 80 and so on are -1, which leaves 225 lines of 39 points, and an empty
        // one before the first.
        for (int i = 0; i < 9000; i++)
            course.push_back(i % 40 ? int32_t(random() % points.size()) : -1);
    }

    std::vector<uint32_t> pictureOf(const std::function<void()> &draw)
    {
        color(0);
        clear();
        color(5);
        // Drawing reaches only the three lowest planes. 0xfff is put back before the end, because
        // the next call's clear must reach all twelve.
        writemask(7);
        pushmatrix();
        perspective(600, 1.5f, 0.5f, 12);
        draw();
        popmatrix();
        writemask(0xfff);
        return values();
    }

    Points all() const { return {points[0].data(), points.size(), sizeof points[0]}; }

    std::vector<std::array<float, 3>> points;
    std::vector<int32_t> course;
};

TEST_F(PointArrays, HoldThePixelsOfSingleLines)
{
    const auto drawSingle = [&] {
        bgnclosedline();
        for (const int32_t number : course) {
            if (number >= 0) {
                v3f(points[size_t(number)].data());
                continue;
            }
            endclosedline();
            bgnclosedline();
        }
        endclosedline();
    };
    std::vector<int32_t> closed;
    int32_t first = -1;
    // Builds the closed lines by hand: before each end mark, the line's first number is repeated.
    // -1, 4, 9, 2, -1 becomes -1, 4, 9, 2, 4, -1. The last line has no end mark, so its first
    // number is added after the loop.
    for (const int32_t number : course) {
        if (number < 0 && first >= 0)
            closed.push_back(first);
        first = number < 0 ? -1 : first < 0 ? number : first;
        closed.push_back(number);
    }
    closed.push_back(first);
    const auto single = pictureOf(drawSingle),
               together = pictureOf([&] { drawlines(all(), closed.data(), closed.size()); }),
               batch = pictureOf([&] {
                   const PointBatch open;
                   drawSingle();
               }),
               given = pictureOf([&] {
                   const PointBatch open;
                   for (int i = 0; i < 2; i++)
                       drawlines(std::vector(points), std::vector(closed));
               });
    EXPECT_GT(std::count(together.begin(), together.end(), 5u), 1000);
    EXPECT_EQ(single, together);
    EXPECT_EQ(single, given);
    EXPECT_EQ(single, batch);
}

// Small pick windows contain a few pieces of a ring, or none
TEST_F(PointArrays, ArePickedWhereSingleLinesAre)
{
    std::vector<std::array<float, 3>> ring;
    std::vector<int32_t> round;
    for (int i = 0; i < 9000; i++) {
        const float angle = float(i) * 6.2831853f / 9000;
        ring.push_back({20 + 15 * std::cos(angle), 20 + 15 * std::sin(angle), 0});
        round.push_back(i);
    }
    std::string single, together;
    ortho2(0, 40, 0, 40);
    // The 400 windows are cells of 2 by 2 in a grid of 20 by 20: number 47 gives x = 14 and y = 4.
    // The ring of radius 15 crosses few of them.
    for (int number = 0; number < 400; number++) {
        const int x = number % 20 * 2, y = number / 20 * 2;
        pushmatrix();
        pushviewport();
        viewport(x, x + 1, y, y + 1);
        ortho2(float(x), float(x + 2), float(y), float(y + 2));
        const auto isHit = [](const std::function<void()> &draw) {
            short buffer[8];
            initnames();
            gselect(buffer, 8);
            // Between gselect and endselect, drawing only records hits. endselect returns 0 if
            // there were none, and any other value counts as a hit.
            draw();
            return endselect(buffer) ? '#' : '.';
        };
        single += isHit([&] {
            bgnline();
            for (const auto &point : ring)
                v3f(point.data());
            endline();
        });
        together += isHit([&] {
            drawlines({ring[0].data(), ring.size(), sizeof ring[0]}, round.data(), round.size());
        });
        popviewport();
        popmatrix();
    }
    EXPECT_EQ(single, together);
    EXPECT_GT(std::ranges::count(single, '#'), 20);
    EXPECT_GT(std::ranges::count(single, '.'), 200);
}

// For a large array, the covered pixels are kept under the number of its state. The result must still be right with
// another colour, in a part of the view, and with other points.
TEST_F(PointArrays, AreDrawnAnewOnlyWhereTheyHaveChanged)
{
    std::vector<int32_t> large;
    for (int i = 0; i < 70000; i++)
        large.push_back(i % 50 ? i * 7 % 5000 : -1);
    const auto draw = [&](uint64_t state, int number, bool inPart, float turned) {
        return pictureOf([&] {
            color(number);
            rot(turned, 'z');
            pushviewport();
            if (inPart)
                scrmask(37, 170, 21, 99);
            drawlines(all(), large.data(), large.size(), state);
            popviewport();
        });
    };
    uint64_t state = 1;
    // Draws the same picture under state 0, as the measure, and under the current state number.
    // state is captured by reference, so the change to 2 further down reaches it.
    const auto compare = [&](const char *what, int number, bool inPart, float turned) {
        EXPECT_TRUE(draw(0, number, inPart, turned) == draw(state, number, inPart, turned)) << what;
    };
    for (auto &point : points)
        point[0] *= 0.2f; // leaves some pixels free
    compare("first", 5, false, 0);
    compare("another colour", 3, false, 0);
    compare("a part", 5, true, 0);
    compare("turned", 5, false, 20);
    compare("turned back", 2, false, 0);
    for (auto &point : points)
        point[1] *= 0.5f;
    // The number stands for one content of the array. The view is the first one again, so under 1
    // the pixels kept from the old points could come back.
    state = 2;
    compare("other points", 5, false, 0);
}

// Each line starts its dashes anew, and continues them round its corners, on any number of processors.
TEST_F(PointArrays, HoldThePixelsOfDashedLines)
{
    deflinestyle(1, 0x0f35);
    const auto drawSingle = [&] {
        bgnline();
        for (const int32_t number : course) {
            if (number >= 0) {
                v3f(points[size_t(number)].data());
                continue;
            }
            endline();
            bgnline();
        }
        endline();
    };
    const auto dashed = [&](const std::function<void()> &draw) {
        return pictureOf([&] {
            setlinestyle(1);
            draw();
            setlinestyle(0);
        });
    };
    for (const size_t longest : {40, 100000}) {
        // The second round takes the end marks out: 225 of 9000 go, and one line of 8775 points
        // remains, along which the dashes must not start anew.
        if (longest > 40)
            std::erase(course, -1);
        const auto single = dashed(drawSingle);
        EXPECT_GT(std::count(single.begin(), single.end(), 5u), 1000);
        EXPECT_EQ(single, dashed([&] { drawlines(all(), course.data(), course.size()); })) << longest;
        EXPECT_EQ(single, dashed([&] {
                      const PointBatch open;
                      drawSingle();
                  }))
            << longest;
    }
}

// In shaded views, lines also write their depths, by which lines that are drawn later are tested.
TEST_F(PointArrays, HoldThePixelsOfTestedLines)
{
    RGBmode();
    gconfig();
    // Repeats a number at every seventh place. This also hits the end marks: 40 takes the point of
    // 39, which joins two lines, and 201 takes the mark of 200, which makes an empty line.
    for (size_t i = 5; i < course.size(); i += 7)
        course[i] = course[i - 1]; // a smooth line doesn't turn there
    const auto drawSingle = [&](size_t from, size_t end) {
        bgnline();
        for (size_t i = from; i < end; i++) {
            if (course[i] >= 0) {
                v3f(points[size_t(course[i])].data());
                continue;
            }
            endline();
            bgnline();
        }
        endline();
    };
    deflinestyle(1, 0xaaaa);
    const auto pictureWith = [&](int width, int smooth, int style, bool together) {
        zbuffer(1);
        czclear(0xff203040, Z_FAR);
        pushmatrix();
        perspective(600, 1.5f, 0.5f, 12);
        linewidth(width);
        linesmooth(smooth);
        blendfunction(smooth ? BF_SA : BF_ONE, smooth ? BF_MSA : BF_ZERO);
        setlinestyle(style);
        RGBcolor(250, 200, 100);
        if (together)
            drawlines(all(), course.data(), course.size());
        else
            drawSingle(0, course.size());
        // These lines are drawn singly in both ways. They make the depths of the first set
        // visible: where it is nearer, its colour stays.
        RGBcolor(10, 250, 20);
        drawSingle(500, 3000);
        popmatrix();
        return values();
    };
    for (const auto &[width, smooth, style] :
         {std::tuple(1, +SML_OFF, 0), {3, +SML_OFF, 0}, {2, +SML_ON, 0}, {1, +SML_OFF, 1}}) {
        const auto single = pictureWith(width, smooth, style, false);
        EXPECT_LT(std::count(single.begin(), single.end(), 0xff203040u), 50000);
        EXPECT_EQ(single, pictureWith(width, smooth, style, true))
            << width << " pixels wide, " << smooth << ", style " << style;
    }
}

// Lines in common planes keep their order, however they are drawn. Lines in other planes don't change them.
TEST_F(PointArrays, CrossAsTheyWereDrawn)
{
    const auto draw = [&] {
        for (int i = 0; i < 12; i++) {
            // The masks 7 and 0x18 have no plane in common. A pixel drawn by i = 3 and then by i =
            // 4, with colour 5, holds 0x18 + 5 = 0x1d; between 4 and 5, which share their planes,
            // the later one wins.
            writemask(i % 3 ? 7 : 0x18);
            color(i % 3 ? 1 + i % 5 : 0x18);
            drawlines(all(), course.data() + 700 * i, 700);
            bgnline();
            v3f(points[size_t(2 * i)].data());
            v3f(points[size_t(2 * i + 1)].data());
            endline();
        }
    };
    const auto single = pictureOf(draw), batch = pictureOf([&] {
                                             const PointBatch open;
                                             draw();
                                         });
    EXPECT_EQ(single, batch);
}

TEST_F(PointArrays, HoldThePixelsOfLetters)
{
    // Character 1 is 5 by 5 pixels, set off by -2 in both directions, and 0xF800 sets the five
    // leftmost bits. So each letter is a full square centred on its point, as drawsquares must
    // draw it with size 5.
    constexpr Fontchar letters[] = {{0, 0, 0, 0, 0, 0}, {0, 5, 5, -2, -2, 5}};
    constexpr short raster[] = {short(0xF800), short(0xF800), short(0xF800), short(0xF800), short(0xF800)};
    defrasterfont(99, 5, 2, letters, 5, raster);
    for (size_t i = 0; i < 15000; i++) // so that many lie on each pixel
        points.push_back({points[i][0] * 1.01f, points[i][1], points[i][2]});
    const auto clipped = [this](const auto &draw) {
        return pictureOf([&] {
            scrmask(40, 260, 30, 170);
            draw();
            scrmask(0, 299, 0, 199);
        });
    };
    const auto drawSingle = [&] {
        font(99);
        for (const auto &point : points) {
            cmov(point[0], point[1], point[2]);
            charstr("\1");
        }
    };
    const auto drawTogether = [&] { drawsquares(all(), 5); };
    const auto together = clipped(drawTogether);
    EXPECT_GT(std::count(together.begin(), together.end(), 5u), 1000);
    EXPECT_EQ(clipped(drawSingle), together);

    // In shaded views, lines that are drawn later are tested by the depths of these squares.
    RGBmode();
    gconfig();
    const auto tested = [&](const auto &draw) {
        cpack(BLACK); // for the pixels outside the part
        return clipped([&] {
            zbuffer(1);
            czclear(0xff203040, Z_FAR);
            cpack(RED);
            draw();
            cpack(GREEN);
            drawlines(all(), course.data(), 1000);
            zbuffer(0);
        });
    };
    const auto shaded = tested(drawTogether);
    EXPECT_GT(std::count(shaded.begin(), shaded.end(), RED), 1000);
    EXPECT_GT(std::count(shaded.begin(), shaded.end(), GREEN), 1000);
    EXPECT_EQ(tested(drawSingle), shaded);
}

// A figure that is drawn between two line arrays of a batch must also lie between them on the screen.
TEST_F(PointArrays, KeepTheOrderOfABatch)
{
    const std::array<float, 3> ends[] = {{0, 0, 0}, {100, 0, 0}};
    const int32_t line[] = {0, 1};
    const auto draw = [&](int colour) {
        color(colour);
        drawlines({ends[0].data(), 2, sizeof ends[0]}, line, 2);
    };
    // Half a pixel of margin puts whole numbers on pixel centres, so x = 10 is column 10.
    ortho2(-0.5f, 299.5f, -0.5f, 199.5f);
    {
        // The block ends the batch before the pixels are read. (40, 0) is covered by 1, 2 and 3
        // and must show 3. If the boxes came after all lines, it would be 2; if they came before
        // them, (10, 0) would be 3 and not 4.
        const PointBatch batch;
        draw(1);
        color(2);
        sboxfi(0, 0, 50, 1);
        color(3);
        draw(3);
        color(4);
        sboxfi(0, 0, 20, 1);
    }
    EXPECT_EQ(4u, value(10, 0));
    EXPECT_EQ(3u, value(40, 0));
    EXPECT_EQ(3u, value(90, 0));
}
