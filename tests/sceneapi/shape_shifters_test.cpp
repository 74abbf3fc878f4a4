// A saved scene with shapes and clusters: loaded by another process, its models must change as before.

#include <algorithm>

#include "tests/sceneapi/saved_sample.h"

namespace
{
class ShapeShifters : public SavedSample
{
  protected:
    ShapeShifters() : SavedSample("shape_shifters") {}

    static float height(const Points &points)
    {
        float top = 0;
        for (size_t i = 1; i < points.size(); i += 3)
            top = std::max(top, points[i]);
        return top;
    }
};
} // namespace

TEST_F(ShapeShifters, EachFrameHasItsShapesWhateverWasShownBefore)
{
    auto first = at(1), middle = at(25), later = at(33);
    EXPECT_NEAR(4, height(first["vase"]), 1e-3);
    EXPECT_NEAR(5, height(later["vase"]), 1e-3) << "it is a bottle";
    EXPECT_LT(height(first["pudding"]) + 1, height(middle["pudding"])) << "it has a horn";
    EXPECT_NE(middle["face"], later["face"]);

    EXPECT_EQ(middle, at(25));
    at(70);
    EXPECT_EQ(later, at(33));
    EXPECT_EQ(first, at(1));
}
