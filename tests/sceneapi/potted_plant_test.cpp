// Scenes that a client makes by handles alone must be like any others. The sample potted_plant makes one, loads it
// again, bends the plant and renders both.

#include <algorithm>

#include "core/picture/picture.h"
#include "tests/sceneapi/saved_sample.h"

namespace
{

class PottedPlant : public SavedSample
{
  protected:
    PottedPlant() : SavedSample("potted_plant") {}

    // Returns how much of the left or right half of a rendered picture isn't empty, without the ground.
    double shownShare(const char *picture, bool right)
    {
        VN_Picture read = {};
        const std::string file = path("samples") + "/RENDER_PICTURES/" + picture + ".48.pic";
        EXPECT_TRUE(VN_pictureRead(file.c_str(), &read)) << file;
        const int half = read.width / 2, rows = read.height / 2;
        int count = 0;
        for (int row = 0; row < rows; ++row)
            for (int column = 0; column < half; ++column)
                count += read.red[row * read.width + column + (right ? half : 0)] > 0;
        VN_pictureDispose(&read);
        return half * rows > 0 ? double(count) / (half * rows) : 0;
    }

    static float widthOf(const Points &points, int axis)
    {
        float least = 1e9f, most = -1e9f;
        for (size_t i = size_t(axis); i < points.size(); i += 3) {
            least = std::min(least, points[i]);
            most = std::max(most, points[i]);
        }
        return most - least;
    }
};

TEST_F(PottedPlant, SwaysAndOpensItsFlower)
{
    auto start = at(0), aside = at(12), end = at(48);
    EXPECT_GT(widthOf(end["flower"], 0), 2.5f * widthOf(start["flower"], 0));

    // The flower at the top must move farther than the stem below it.
    const auto move = [&](const char *name) { return aside[name][0] - start[name][0]; };
    EXPECT_GT(move("flower"), 0.3f);
    EXPECT_LT(move("stem"), 0.05f);
    EXPECT_EQ(start["pot"], end["pot"]);
}

TEST_F(PottedPlant, IsRenderedStraightAndBentToTheRight)
{
    EXPECT_GT(shownShare("straight", /*right=*/false), 0.05);
    EXPECT_LT(shownShare("bent", /*right=*/false), 0.01);
    EXPECT_GT(shownShare("bent", /*right=*/true), 0.05);
}

} // namespace
