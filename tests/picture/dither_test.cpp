/*
 * Runs rows of equal samples through the ditherer and looks at the bytes that come out: their
 * mean, their grain and the channels that stay as they are. A last test checks pictures that blend
 * four corner colours. The grain test changes the global VN_ren and puts it back.
 */
#include <gtest/gtest.h>

#include <math.h>

#include <vector>

#include "core/matter/render/framestate.h"
#include "core/matter/render/rencontrol.h"
#include "core/picture/dither.h"
#include "core/picture/picture.h"
#include "core/render/sample.h"

namespace
{

struct Bytes {
    std::vector<unsigned char> r, g, b, a;
    std::vector<float> z;
};

// Dithers rows that consist of a single sample.
std::vector<Bytes> dithered(VN_RGBAZO sample, int width, int height, int noise)
{
    const std::vector<VN_RGBAZO> row(size_t(width), sample);
    const std::vector<unsigned char> bytes(size_t(width), 0);
    std::vector<Bytes> rows;
    // The scan isn't told the width of a row, so the init with the same width has to come first.
    VN_fsDitherInit(noise, width);
    for (int y = 0; y < height; ++y) {
        rows.push_back({bytes, bytes, bytes, bytes, std::vector<float>(size_t(width))});
        // Taken anew for each row, because push_back may move the earlier ones.
        Bytes &out = rows.back();
        VN_fsDitherScan(row.data(), out.r.data(), out.g.data(), out.b.data(), out.a.data(), out.z.data());
    }
    return rows;
}

// Averages one channel over all pixels. There must be at least one row with one pixel, or this
// divides by zero.
double mean(const std::vector<Bytes> &rows, std::vector<unsigned char> Bytes::*channel)
{
    double sum = 0;
    for (const Bytes &row : rows)
        for (unsigned char value : row.*channel)
            sum += value;
    return sum / double(rows.size() * rows[0].r.size());
}

} // namespace

TEST(Dither, KeepsTheMeanThatRoundingWouldLose)
{
    const std::vector<Bytes> rows =
        dithered({100.3f / 255, 127.5f / 255, 2, 0.5f, -7, 0}, 64, 64, /*noise=*/0);
    // Plain rounding would give 100 everywhere, which is off by 0.3. Over 64 x 64 = 4096 bytes,
    // 0.02 lets the sum be off by about 82.
    EXPECT_NEAR(100.3, mean(rows, &Bytes::r), 0.02);
    EXPECT_NEAR(127.5, mean(rows, &Bytes::g), 0.02);
    EXPECT_EQ(255, mean(rows, &Bytes::b)); // values above white aren't passed on to the neighbours
    // 0.5 x 255 = 127.5 is cut off to 127 in every pixel.
    EXPECT_EQ(127, mean(rows, &Bytes::a)); // alpha isn't dithered
    EXPECT_EQ(-7, rows[63].z[63]);
    for (unsigned char value : rows[30].r)
        EXPECT_TRUE(value == 100 || value == 101);
}

TEST(Dither, GrainLiesOnSurfacesAndIsTheSameInEveryFrame)
{
    const float former = VN_ren.noiseamt;
    VN_ren.noiseamt = 20;
    const VN_RGBAZO surface = {0.5f, 0.5f, 0.5f, 1, -3, 0}, background = {0.5f, 0.5f, 0.5f, 0, -100000, 0};
    const std::vector<Bytes> grainy = dithered(surface, 50, 2, /*noise=*/1),
                             again = dithered(surface, 50, 2, /*noise=*/1);
    EXPECT_EQ(grainy[1].r, again[1].r);
    // The surface is grey, so only grain that differs between channels can set red and green
    // apart.
    EXPECT_NE(grainy[1].r, grainy[1].g);
    // With noise on, the background, which has alpha 0 and lies far away, must look like a surface
    // without noise.
    EXPECT_EQ(dithered(surface, 50, 2, /*noise=*/0)[1].r, dithered(background, 50, 2, /*noise=*/1)[1].r);
    VN_ren.noiseamt = former;
}

TEST(Dither, AGradationRunsFromCornerToCorner)
{
    VN_Picture picture = {};
    picture.width = 200;
    picture.height = 100;
    // The colours belong to the left and right end of the first row, then of the last row.
    VN_pictureMakeGradation(&picture, 0, 0, 0, 200, 0, 0, 0, 100, 0, 200, 100, 255);
    const auto at = [&](const uint8_t *plane, int x, int y) { return int(plane[y * 200 + x]); };
    EXPECT_EQ(0, at(picture.red, 0, 0));
    EXPECT_NEAR(200, at(picture.red, 199, 0), 1);
    EXPECT_NEAR(100, at(picture.green, 0, 99), 1);
    EXPECT_NEAR(255, at(picture.blue, 199, 99), 1);
    // Halfway between 0 and 200; red is the same in the first and last row.
    EXPECT_NEAR(100, at(picture.red, 100, 50), 1);
    VN_pictureDispose(&picture);

    // A single pixel leaves no distance to blend over and takes the first colour.
    picture.width = picture.height = 1;
    VN_pictureMakeGradation(&picture, 9, 9, 9, 0, 0, 0, 0, 0, 0, 0, 0, 0);
    EXPECT_EQ(9, picture.red[0]);
    VN_pictureDispose(&picture);
}
