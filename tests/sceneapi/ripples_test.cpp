// A saved scene with waves and quick stretches: loaded by another process, its models must move as before.

#include <algorithm>
#include <cmath>

#include "core/deform/wave.h"
#include "tests/sceneapi/saved_sample.h"

// Compares the points of models at several frames of the sample scene "ripples", which the base
// class provides. The helpers reduce point lists to one number, a height or a largest difference,
// which the tests hold against limits. The waves themselves are in the global vn_waveStatus.
class Ripples : public SavedSample
{
  protected:
    Ripples() : SavedSample("ripples") {}

    // Points are x, y, z in turn, so y is at 1, 4, 7 and so on. Heights below 0 count as 0.
    static float height(const Points &points)
    {
        float top = 0;
        for (size_t i = 1; i < points.size(); i += 3)
            top = std::max(top, points[i]);
        return top;
    }

    static float largestDifference(const Points &a, const Points &b)
    {
        // Lists of different lengths count as infinitely different, which also keeps the loop from
        // running past the shorter one.
        float largest = a.size() == b.size() ? 0 : INFINITY;
        for (size_t i = 0; largest < INFINITY && i < a.size(); ++i)
            largest = std::max(largest, std::fabs(a[i] - b[i]));
        return largest;
    }
};

TEST_F(Ripples, EachFrameLooksAsInItsSequence)
{
    auto first = at(1);
    EXPECT_EQ(0, height(first["pond"]));
    // Frame 26 is reached here by a step of one frame, and below by a jump back from 80. Both ways
    // must give the same shapes.
    at(25);
    auto landing = at(26);
    EXPECT_LT(0.1f, height(landing["pond"]));
    EXPECT_GT(height(first["jelly"]), height(landing["jelly"])) << "it is flat";
    EXPECT_LT(0.02f, largestDifference(first["flag"], landing["flag"]));
    EXPECT_LT(0.1f, largestDifference(first["bead5"], landing["bead5"])) << "the father's wave";

    at(80);
    const auto afterJump = at(26);
    for (const auto &[name, points] : afterJump)
        EXPECT_GT(1e-3f, largestDifference(landing[name], points)) << name;
    EXPECT_EQ(afterJump, at(26));
}

TEST_F(Ripples, WavesLeaveWithTheirScene)
{
    ASSERT_NE(nullptr, vn_waveStatus.waves);
    QLN_sceneDestroy(&scene);
    EXPECT_EQ(nullptr, vn_waveStatus.waves);
}
