/*
 * Checks editing of whole pictures: turning, mirroring, scaling, reducing, splitting into fields
 * and tracing outlines. Pictures are written as strings, one letter per pixel and | between rows,
 * and most results are read back in the same form. Editing changes a picture in place, so the
 * loops build a new one for each case. The field tests weave two half pictures together again, in
 * memory and through files.
 */
#include "core/picture/picture_edit.h"

#include <gtest/gtest.h>

#include <string.h>

#include <algorithm>

#include "core/picture/contours.h"
#include "core/picture/picture.h"
#include "core/picture/picture_fields.h"
#include "tests/folder.h"
#include "tests/picture/grey_picture.h"

TEST(PictureEdit, TurnsCounterClockwise)
{
    // After one quarter the right column, c and f, is the top row.
    const char *const turned[] = {"abc|def", "cf|be|ad", "fed|cba", "da|eb|fc"};
    for (int quarters = 0; quarters < 4; ++quarters) {
        GreyPicture picture("abc|def");
        picture->ratio = 2;
        ASSERT_TRUE(vn_pictureTurn(&*picture, quarters));
        EXPECT_EQ(turned[quarters], picture.rows());
        // An odd number of quarters swaps the sides of a pixel, so its ratio becomes 1 / 2.
        EXPECT_FLOAT_EQ(quarters % 2 ? 0.5f : 2, picture->ratio);
    }
    GreyPicture picture("abc|def");
    vn_pictureMirror(&*picture);
    EXPECT_EQ("cba|fed", picture.rows());
}

TEST(PictureEdit, ScalesByEachFilter)
{
    // In the linear case from 2 to 4 pixels the new centres lie at -0.25, 0.25, 0.75 and 1.25 of
    // the old ones. The outer two are held at the ends, and the inner ones lie a quarter and three
    // quarters of the way from a to e, which gives b and d. The case of equal pixels shows that
    // the filter weights add up to 1, also at the border.
    const struct {
        const char *rows;
        int width, height;
        vn_PictureFilter filter;
        const char *expected;
    } cases[] = {
        {"ab|cd", 4, 6, VN_FILTER_BLOCKS, "aabb|aabb|aabb|ccdd|ccdd|ccdd"},
        {"aaeee", 2, 1, VN_FILTER_AREA, "ae"}, // 2.5 pixels each: a, a and half an e make 8, which is written as a
        {"abc|def", 3, 2, VN_FILTER_LINEAR, "abc|def"},
        {"ae", 4, 1, VN_FILTER_LINEAR, "abde"},
        {"eeee", 9, 3, VN_FILTER_MITCHELL, "eeeeeeeee|eeeeeeeee|eeeeeeeee"},
    };
    for (const auto &[rows, width, height, filter, expected] : cases) {
        GreyPicture picture(rows);
        ASSERT_TRUE(vn_pictureScale(&*picture, width, height, filter));
        EXPECT_EQ(expected, picture.rows()) << rows;
    }
    GreyPicture picture("ab");
    // A refused size must leave the picture untouched, which the comparison after both calls
    // checks.
    EXPECT_FALSE(vn_pictureScale(&*picture, 0, 1, VN_FILTER_AREA));
    EXPECT_FALSE(vn_pictureScale(&*picture, 40000, 1, VN_FILTER_AREA));
    EXPECT_EQ("ab", picture.rows());
}

// Incomplete blocks at the border are dropped.
TEST(PictureEdit, ReducesByWholeFactors)
{
    // 5 / 2 leaves two blocks each way, so the fifth row and column go. In the second case blocks
    // stay exactly 4 wide and zzz is dropped; spreading 11 pixels over 2 would mix the letters.
    const struct {
        const char *rows;
        int across, down;
        const char *expected;
    } cases[] = {{"aacce|aacce|ccaae|ccaae|eeeee", 2, 2, "ac|ca"},
                 {"aaaaeeeezzz", 4, 1, "ae"}, // 11 pixels for 2: nearer to 5 each
                 {"abc", 1, 1, "abc"}};
    for (const auto &[rows, across, down, expected] : cases) {
        GreyPicture picture(rows);
        ASSERT_TRUE(vn_pictureReduce(&*picture, across, down));
        EXPECT_EQ(expected, picture.rows()) << rows;
    }
    GreyPicture picture("ab");
    // A factor larger than the picture would leave no pixel at all.
    EXPECT_FALSE(vn_pictureReduce(&*picture, 3, 1));
    EXPECT_FALSE(vn_pictureReduce(&*picture, 0, 1));
}

// What is in the middle must stay there, in smaller and in larger pictures.
TEST(PictureEdit, MovesNothingWhenItScales)
{
    for (const int width : {4, 6, 18, 40})
        for (const vn_PictureFilter filter : {VN_FILTER_AREA, VN_FILTER_LINEAR, VN_FILTER_MITCHELL}) {
            GreyPicture picture("aaaaazzaaaaa");
            ASSERT_TRUE(vn_pictureScale(&*picture, width, 1, filter, 1.5f));
            const std::string row = picture.rows();
            // The source is symmetrical, five a on both sides of zz, so a shift by even a part of
            // a pixel makes the row differ from its reverse.
            EXPECT_EQ(row, std::string(row.rbegin(), row.rend())) << width << " " << filter;
        }
}

TEST(PictureFields, AreSplitAndWovenAgain)
{
    for (const char *rows : {"ab|cd|ef|gh", "ab|cd|ef"}) {
        GreyPicture full(rows);
        full->fields = VN_FIELD_BOTH;
        VN_Picture even, odd, woven;
        ASSERT_TRUE(vn_pictureSplit(*full, &even, &odd));
        // Of three rows the even field gets two, as it does of four.
        EXPECT_EQ(2, even.height);
        ASSERT_TRUE(VN_pictureField2Full(&odd, &even, VN_EVEN_ON_TOP, &woven));
        EXPECT_EQ(0, memcmp(full->red, woven.red, strlen(rows) * 2 / 3)) << rows;
        VN_Picture refused;
        EXPECT_FALSE(VN_pictureField2Full(&odd, &odd, VN_EVEN_ON_TOP, &refused)) << "two of a kind";
        EXPECT_FALSE(VN_pictureField2Full(&woven, nullptr, VN_EVEN_ON_TOP, &refused)) << "no field";
        // refused is left out because it isn't initialised here and both calls that could fill it
        // fail.
        for (VN_Picture *picture : {&even, &odd, &woven})
            VN_pictureDispose(picture);
    }
}

using PictureFieldFiles = FolderTest;

TEST_F(PictureFieldFiles, LieBesideEachOther)
{
    for (const vn_FrameFiles files : {VN_FRAME_WHOLE, VN_FRAME_1_FIRST, VN_FRAME_2_FIRST}) {
        // The number in the name keeps the three ways of storing apart, so that no read can
        // succeed with files from an earlier pass.
        const std::string name = path("shot" + std::to_string(files));
        GreyPicture full("ab|cd|ef|gh");
        full->fields = VN_FIELD_BOTH;
        ASSERT_TRUE(vn_writeFrame(name + ".7", files, &*full, ""));
        VN_Picture read = {};
        ASSERT_TRUE(vn_readFrame(name, 7, files, &read));
        EXPECT_TRUE(std::equal(full->red, full->red + 8, read.red)) << files;
        VN_pictureDispose(&read);
        EXPECT_FALSE(vn_readFrame(name, 8, files, &read));
    }
}

// A bright square of 4 x 4 pixels, and a dark one on a bright ground
TEST(Contours, AreClosedAndKeepTheirCorners)
{
    std::string dark =
                    "aaaaaaaaaa|aaaaaaaaaa|aazzzzaaaa|aazzzzaaaa|aazzzzaaaa|aazzzzaaaa|aaaaaaaaaa|aaaaaaaaaa",
                bright = dark;
    // Swaps a and z and keeps the row separators.
    for (char &c : bright)
        c = c == 'a' ? 'z' : c == 'z' ? 'a' : c;
    for (const std::string &rows : {dark, bright}) {
        const GreyPicture picture(rows);
        const auto contours = vn_traceContours(*picture, /*threshold=*/0.5f, /*gap=*/1);
        ASSERT_EQ(1u, contours.size());
        const std::vector<VN_Vector> &outline = contours[0];
        // The border of a 4 x 4 square has 12 pixels, and the first point is repeated at the end
        // to close the outline.
        EXPECT_EQ(13u, outline.size());
        EXPECT_EQ(outline.front().x, outline.back().x);
        // Points are pixel positions with y growing upwards from the first row, so column 2 of row
        // 5 is (2, -5).
        for (const auto &[x, y] : {std::pair(2, -2), {5, -2}, {5, -5}, {2, -5}})
            EXPECT_TRUE(std::any_of(
                outline.begin(), outline.end(),
                [=](const VN_Vector &p) { return p.x == float(x) && p.y == float(y) && p.z == 0; }))
                << x << y;
    }
}

// Thin lines with a gap of two pixels
TEST(Contours, JumpOverGaps)
{
    // The lines end in column 5 and go on in column 8. That is a step of 3, which a gap of 3
    // allows and a gap of 1 doesn't.
    const GreyPicture picture("aaaaaaaaaaaaaa|azzzzzaazzzzza|aaaaaaaaaaaaaa");
    EXPECT_EQ(2u, vn_traceContours(*picture, /*threshold=*/0.5f, /*gap=*/1).size());
    EXPECT_EQ(1u, vn_traceContours(*picture, /*threshold=*/0.5f, /*gap=*/3).size());
}
