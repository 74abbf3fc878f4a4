// Keys that are computed from a curve's values, and keys that are copied to other times

#include <algorithm>
#include <cmath>

#include "core/anim/fcurve_types.h"
#include "core/database/playctrl.h"
#include "tests/anim/curve_fixture.h"

namespace
{
// Compares a curve's values before and after its keys are changed. The samples lie on the whole
// frames 1 to 30, where frame f is the time f / 30 seconds.
class Resampling : public CurveTest
{
  protected:
    void SetUp() override
    {
        CurveTest::SetUp();
        // The conversion to raw keys covers the frames of the animation, so this end gives 30
        // keys. TearDown puts the global back to 100.
        VN_frameEnd = 30;
    }
    void TearDown() override
    {
        VN_frameEnd = 100;
        CurveTest::TearDown();
    }

    // Entry i is the value at frame 1 + i * step.
    std::vector<float> each(int step)
    {
        std::vector<float> result;
        for (int frame = 1; frame <= 30; frame += step)
            result.push_back(VN_fcurveValue(fcv, float(frame) / 30, VN_READ_ANY_TIME));
        return result;
    }

    // A sine with a key at each frame
    void addWave(float amplitude, float period)
    {
        // The keys reach far beyond the 30 sampled frames. The period is the number of frames per
        // radian, so 12 means a full wave in about 75 frames.
        for (int frame = 1; frame <= 300; ++frame)
            addFrame(float(frame), amplitude * std::sin(float(frame) / period));
        VN_fcurveDefaultSlope(fcv);
    }

    // Returns the largest difference at any sampled frame. The values must come from each() with
    // the same step, or the entries would belong to different frames.
    float worstAgainst(const std::vector<float> &values, int step)
    {
        float worst = 0;
        const std::vector<float> now = each(step);
        for (size_t i = 0; i < now.size(); ++i)
            worst = std::max(worst, std::fabs(now[i] - values[i]));
        return worst;
    }
};
} // namespace

TEST_F(Resampling, GivesOneRawKeyAFrame)
{
    // Both keys lie inside the range, so the conversion must also make keys before frame 10 and
    // after frame 20.
    addFrame(10, 0);
    addFrame(20, 7);
    // Sampled first, because the conversion replaces the keys.
    const std::vector<float> before = each(1);
    vn_convertToRawFcurve(fcv);
    ASSERT_EQ(30, fcv->nbKeys);
    EXPECT_EQ(1, VN_fkeyFrame(&fcv->keys[0]));
    EXPECT_LT(worstAgainst(before, 1), 1e-5f);
    for (const VN_Fcvkey &key : std::vector<VN_Fcvkey>(fcv->keys, fcv->keys + 30)) {
        EXPECT_EQ(VN_KEY_RAW, key.keyType);
        EXPECT_EQ(VN_INTERP_LINEAR, key.interp);
    }
    VN_fcurveRemoveAllKeys(fcv);
    vn_convertToRawFcurve(fcv);
    EXPECT_EQ(0, fcv->nbKeys);
}

TEST_F(Resampling, CleaningKeepsTheCurveWithinTheTolerance)
{
    addWave(10, 12);
    const std::vector<float> before = each(1);
    int former = fcv->nbKeys;
    // Each pass goes on with the keys that the former one left, so a larger tolerance must remove
    // some more.
    for (const float tolerance : {0.01f, 0.1f, 1.0f}) {
        vn_cleanEFcurveKeys(fcv, tolerance);
        EXPECT_LT(fcv->nbKeys, former);
        former = fcv->nbKeys;
    }
    EXPECT_LT(former, 60);
    // The deviations of the three passes can add up: 0.01 + 0.1 + 1 is still below 2.
    EXPECT_LT(worstAgainst(before, 1), 2);

    // Keys on a straight line are superfluous if their slope is that of the line. The first and the last key always
    // stay.
    reset(VN_FCV_FOG_COLOUR_RED);
    for (int frame : {1, 4, 9, 30}) {
        // The value equals the frame, so the line rises by 30 a second, which is exactly the slope
        // given to each key. The two keys in the middle thus add nothing.
        VN_Fcvkey *key = VN_fkeyFrameCreate(frame, float(frame), 30, VN_SLOPE_SET_BY_USER, VN_INTERP_SPLINE);
        key->keyType = VN_KEY_RAW | VN_KEY_STRUCTURE;
        VN_fcurveAddKey(fcv, key);
    }
    vn_cleanEFcurveKeys(fcv, 1e-3f);
    EXPECT_EQ((std::vector<float>{1, 30}), values());
    // Cleaning turns raw keys into free ones but must keep the other bit of the type.
    EXPECT_EQ(VN_KEY_FREE | VN_KEY_STRUCTURE, fcv->keys[0].keyType);
}

// Each removed key changes the curve a little, which mustn't add up.
TEST_F(Resampling, ManyRemovedKeysChangeACurveNoMoreThanOne)
{
    for (const float tolerance : {0.1f, 1.0f}) {
        reset(VN_FCV_FOG_COLOUR_RED);
        addWave(10, 10);
        // The sine first gets spline keys that follow it closely, so that the deviation measured
        // below comes almost only from the cleaning.
        ASSERT_EQ(1, vn_fitSplineToFcurve(fcv, VN_FIT_BEZIER, 1e-6));
        vn_cleanEFcurveKeys(fcv, tolerance);
        EXPECT_LT(fcv->nbKeys, 30);
        // All 300 frames are compared with the sine itself, not only the 30 that each() samples.
        for (int frame = 1; frame <= 300; ++frame)
            EXPECT_NEAR(10 * std::sin(float(frame) / 10),
                        VN_fcurveValue(fcv, float(frame) / 30, VN_READ_ANY_TIME), 1.2f * tolerance)
                << frame;
    }
}

TEST_F(Resampling, AFitNeedsFewKeysAndLeavesTheFormerOnes)
{
    addWave(3, 40);
    const std::vector<float> before = each(1);
    ASSERT_EQ(1, vn_fitSplineToFcurve(fcv, VN_FIT_BEZIER, 1e-3));
    EXPECT_LT(fcv->nbKeys, 60);
    EXPECT_LT(worstAgainst(before, 1), 0.1f);
    ASSERT_NE(nullptr, fcv->aux);
    // The fit keeps the 300 former keys in the auxiliary curve.
    EXPECT_EQ(300, fcv->aux->nbKeys);

    const int keys = fcv->nbKeys;
    // Fitting lines to the fitted curve keeps the number of keys and only makes them linear.
    ASSERT_EQ(1, vn_fitSplineToFcurve(fcv, VN_FIT_LINES, 0));
    EXPECT_EQ(keys, fcv->nbKeys);
    EXPECT_EQ(VN_INTERP_LINEAR, fcv->keys[keys / 2].interp);
    VN_fcurveRemoveAllKeys(fcv);
    // Without keys there is nothing to fit, which is told by 0.
    EXPECT_EQ(0, vn_fitSplineToFcurve(fcv, VN_FIT_LINES, 0));
}

// Straight lines fit without handles on one side, and must not lose the key there. Elsewhere a fit can pass through all
// keys with handles that an f-curve can't have.
TEST_F(Resampling, AFitStaysOnTheCurve)
{
    const struct {
        const char *name;
        int interpolation;
        std::vector<std::pair<int, float>> keys;
    } cases[] = {{"corners", VN_INTERP_LINEAR, {{1, 0}, {11, 5}, {21, 0}}},
                 {"steps", VN_INTERP_CONSTANT, {{1, 15}, {11, 45}, {30, 45}}},
                 {"stairs", VN_INTERP_CONSTANT, {{1, 0}, {11, 5}, {21, 10}}},
                 {"a step between two frames", VN_INTERP_LINEAR, {{1, 15}, {20, 15}, {21, 45}, {30, 45}}},
                 {"a high step", VN_INTERP_LINEAR, {{1, 0}, {20, 0}, {21, 500}, {30, 500}}},
                 {"a hill", VN_INTERP_SPLINE, {{1, 0}, {15, 10}, {30, 2}}},
                 {"steps far up", VN_INTERP_CONSTANT, {{1, 1015}, {11, 1045}, {30, 1045}}},
                 {"a hill far up", VN_INTERP_SPLINE, {{1, 1000}, {15, 1010}, {30, 1002}}}};
    for (const auto &one : cases)
        for (const bool isRaw : {false, true}) {
            reset(VN_FCV_FOG_COLOUR_RED);
            for (const auto &[frame, value] : one.keys)
                VN_fcurveAddKey(fcv, vn_newFrameKey(frame, value, one.interpolation));
            const std::vector<float> before = each(1);
            if (isRaw)
                vn_convertToRawFcurve(fcv);
            ASSERT_EQ(1, vn_fitSplineToFcurve(fcv, VN_FIT_BEZIER, 1e-6));
            vn_cleanEFcurveKeys(fcv, 1e-3f);
            EXPECT_LT(worstAgainst(before, 1), 2e-3f) << one.name << isRaw;
            // The curve may leave the range of the original by 2 percent of its height: for the
            // step from 0 to 500 that is 10.
            const auto [lowest, highest] = std::ranges::minmax(before);
            const float margin = 0.02f * (highest - lowest);
            // Looks halfway between frames, at 1.5 to 29.5, where a spline could swing out
            // although it is right at each whole frame.
            for (float frame = 1.5f; frame < 30; ++frame) {
                const float between = VN_fcurveValue(fcv, frame / 30, VN_READ_ANY_TIME);
                EXPECT_TRUE(between > lowest - margin && between < highest + margin) << one.name << frame;
            }
            EXPECT_LT(fcv->nbKeys, 20) << one.name << isRaw;
        }
}

TEST_F(Resampling, TaggedKeysAreCopiedToAnotherTime)
{
    for (int i = 0; i < 4; ++i)
        add(float(i), float(10 * i), VN_INTERP_LINEAR);
    EXPECT_EQ(4, vn_copyFkeyToBuffer(fcv, /*taggedOnly=*/0));
    // A copy that finds no tagged key returns 0 and must not empty the buffer.
    EXPECT_EQ(0, vn_copyFkeyToBuffer(fcv, /*taggedOnly=*/1)) << "none is tagged: the buffer stays";
    fcv->keys[2].tag = fcv->keys[3].tag = 1;
    fcv->keys[2].keyType = VN_KEY_LOCKED;
    EXPECT_EQ(2, vn_copyFkeyToBuffer(fcv, /*taggedOnly=*/1));

    // The buffer doesn't depend on the curve it was filled from, so its keys can go into another
    // one.
    reset(VN_FCV_FOG_COLOUR_GREEN);
    // The first key goes to time 10 and the others keep their distance from it: 2 and 3 become 10
    // and 11. The tag is copied too, but a locked key arrives as a free one.
    EXPECT_EQ(2, vn_pasteFkeyToBuffer(fcv, 10));
    EXPECT_EQ((std::vector<float>{10, 11}), times());
    EXPECT_EQ((std::vector<float>{20, 30}), values());
    EXPECT_EQ(1, fcv->keys[0].tag);
    EXPECT_EQ(VN_KEY_FREE, fcv->keys[0].keyType);
}
