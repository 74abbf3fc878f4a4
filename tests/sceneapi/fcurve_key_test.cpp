// Keys of f-curves, by handles

#include <cmath>

#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/database/settings.h"
#include "sceneapi/fcurve.h"
#include "sceneapi/fcurve_key.h"
#include "tests/sceneapi/models.h"

namespace
{

// Checks that keys of an f-curve can be made, moved, read, shaped and removed through handles.
// SetUp gives each test a model with one X translation curve in the scene other. makeKeys fills
// keys with handles in the order of creation and gives each key a value equal to its time, so that
// a value read later tells which key a handle has reached. times() asks the curve itself for its
// handles, so it shows the order of time, which can differ from the order in keys.
class Keys : public Models
{
  protected:
    void SetUp() override
    {
        Models::SetUp();
        model = cube();
        ASSERT_EQ(0, QLN_fcurveCreate(&other, &model, VN_FCV_MODEL_TRANSLATION_X, &curve)) << said();
    }

    // The keys are created first and then moved to their times. The same array serves as times and
    // as values. At most eight times fit, and handles already in the first places of keys are
    // overwritten.
    void makeKeys(std::vector<float> times)
    {
        ASSERT_EQ(0, QLN_fcurveKeyCreate(&other, &curve, int(times.size()), keys)) << said();
        ASSERT_EQ(0, QLN_fcurveKeySetTime(&other, &curve, int(times.size()), keys, times.data())) << said();
        ASSERT_EQ(0, QLN_fcurveKeySetValue(&other, &curve, int(times.size()), keys, times.data()));
    }

    std::vector<float> times()
    {
        int count = 0;
        EXPECT_EQ(0, QLN_fcurveGetNbKeys(&other, &curve, &count));
        // One handle more than there are keys, so the array has an element even for an empty
        // curve.
        std::vector<QLN_SubElem> handles(count + 1);
        std::vector<float> result(count);
        EXPECT_EQ(0, QLN_fcurveGetKeys(&other, &curve, count, handles.data())) << said();
        EXPECT_EQ(0, QLN_fcurveKeyGetTime(&other, &curve, count, handles.data(), result.data())) << said();
        return result;
    }

    QLN_Elem model, curve;
    QLN_SubElem keys[8] = {};
};

TEST_F(Keys, BeginBehindTheLastOneFarEnoughToBeToldApart)
{
    const TemporaryValue tolerance(VN_glbAnim.keyTolerance, 0.5f);
    ASSERT_EQ(0, QLN_fcurveKeyCreate(&other, &curve, 3, keys)) << said();
    const std::vector<float> made = times();
    ASSERT_EQ(3u, made.size());
    // The first key lies one step behind 0 and not at 0 itself: 1/30, 2/30, 3/30.
    for (int i = 0; i < 3; ++i)
        EXPECT_FLOAT_EQ(float(i + 1) / 30, made[i]);

    // This key comes in addition to the three above and lies behind them, so the next one made has
    // to follow 100.
    makeKeys({100});
    // Even without a tolerance a new key must not fall on the last one. The step of 0.001 is well
    // above the spacing of floats near 100, about 0.000008.
    VN_glbAnim.keyTolerance = 0;
    ASSERT_EQ(0, QLN_fcurveKeyCreate(&other, &curve, 1, keys));
    EXPECT_NEAR(100.001f, times().back(), 1e-4);
    float value = 0;
    // keys[0] is now the handle of the newest key. It continues the curve with the value 100 of
    // the key before it.
    ASSERT_EQ(0, QLN_fcurveKeyGetValue(&other, &curve, 1, keys, &value));
    EXPECT_EQ(100, value);
}

TEST_F(Keys, KeepTheirHandlesWhileOthersMoveAndGo)
{
    makeKeys({0, 1, 2});
    const float late = 1.5f;
    // The key at 0 jumps over the one at 1, so its place in the curve changes while its handle
    // stays first in keys.
    ASSERT_EQ(0, QLN_fcurveKeySetTime(&other, &curve, 1, &keys[0], &late)) << said();
    EXPECT_EQ((std::vector<float>{1, 1.5f, 2}), times());
    float values[3];
    // Values come in the order of the handles, 0, 1, 2. In the order of time they would be 1, 0,
    // 2.
    EXPECT_EQ(0, QLN_fcurveKeyGetValue(&other, &curve, 3, keys, values)) << said();
    EXPECT_EQ(0, values[0]);
    EXPECT_EQ(1, values[1]);
    EXPECT_EQ(2, values[2]);

    // All keys are moved at once, so they can exchange their times.
    const float swapped[] = {2, 1, 1.5f};
    // keys[0] goes from 1.5 to 2 and keys[2] from 2 to 1.5. One after the other, two keys would
    // share the time 2 in between.
    ASSERT_EQ(0, QLN_fcurveKeySetTime(&other, &curve, 3, keys, swapped)) << said();
    EXPECT_EQ(0, QLN_fcurveKeyGetValue(&other, &curve, 3, keys, values));
    EXPECT_EQ(0, values[0]);
    EXPECT_EQ(2, values[2]);

    // Two handles of the same key remove only that key.
    QLN_SubElem twice[] = {keys[2], keys[2]};
    EXPECT_EQ(0, QLN_fcurveKeyDestroy(&other, &curve, 2, twice)) << said();
    // keys[2] was at 1.5, so 1 and 2 remain.
    EXPECT_EQ((std::vector<float>{1, 2}), times());
    EXPECT_EQ(QLN_PART_NONE, twice[0].kind);
    // Destroying has cleared the handles in twice, so none is usable. That gives another code than
    // a mixture of good and bad handles, as in the last read below.
    EXPECT_EQ(VN_ERR_SUBELEMENTS, QLN_fcurveKeyDestroy(&other, &curve, 2, twice));
    EXPECT_EQ(0, QLN_fcurveKeyGetValue(&other, &curve, 2, keys, values));
    // keys[2] is a copy that was not cleared, but its key is gone. The call reports it and marks
    // the status of that handle.
    EXPECT_EQ(QLN_ERR_SUBELEMENT, QLN_fcurveKeyGetValue(&other, &curve, 3, keys, values));
    EXPECT_EQ(VN_ERR_ERROR, keys[2].status);
}

// These times are so close that they round to the same frame.
TEST_F(Keys, AreFoundBesideNeighboursOnTheSameFrame)
{
    // The next float after 1000 is only about 0.00006 away.
    const float time = 1000, next = std::nextafter(time, 2000.0f);
    makeKeys({time, next});
    float values[] = {5, 6};
    ASSERT_EQ(0, QLN_fcurveKeySetValue(&other, &curve, 2, keys, values)) << said();
    // With the handles exchanged, the values must come back as 6 and 5. A search by frame alone
    // could give the same key for both.
    std::swap(keys[0], keys[1]);
    ASSERT_EQ(0, QLN_fcurveKeyGetValue(&other, &curve, 2, keys, values)) << said();
    EXPECT_EQ(6, values[0]);
    EXPECT_EQ(5, values[1]);
}

TEST_F(Keys, ShapeTheCurveBetweenThem)
{
    makeKeys({0, 2});
    const int linear[] = {VN_INTERP_LINEAR, VN_INTERP_LINEAR},
              spline[] = {VN_INTERP_SPLINE, VN_INTERP_SPLINE};
    const float ends[] = {0, 8}, flat[] = {0, 0}, steep[] = {12, 12};
    float middle = 0;
    ASSERT_EQ(0, QLN_fcurveKeySetValue(&other, &curve, 2, keys, ends));
    ASSERT_EQ(0, QLN_fcurveKeySetInterpolation(&other, &curve, 2, keys, linear));
    // 0.5 is a quarter of the way from 0 to 2, so the line from 0 to 8 gives 2.
    ASSERT_EQ(0, QLN_fcurveEval(&other, &curve, 0.5f, &middle));
    EXPECT_FLOAT_EQ(2, middle);

    // Horizontal at both ends: the cubic 3t^2 - 2t^3
    ASSERT_EQ(0, QLN_fcurveKeySetInterpolation(&other, &curve, 2, keys, spline));
    // Only the slope behind the first key and the one before the second shape the part between
    // them. Both end up flat, and the steep outer sides must not matter. At t = 0.25 the cubic
    // gives 0.15625, times 8 is 1.25.
    ASSERT_EQ(0, QLN_fcurveKeySetSlope(&other, &curve, 2, keys, steep, flat));
    ASSERT_EQ(0, QLN_fcurveKeySetSlope(&other, &curve, 1, &keys[1], flat, steep));
    ASSERT_EQ(0, QLN_fcurveEval(&other, &curve, 0.5f, &middle));
    EXPECT_NEAR(8 * (3 * 0.0625 - 2 * 0.015625), middle, 1e-5);
    int types[2];
    ASSERT_EQ(0, QLN_fcurveKeyGetSlopeType(&other, &curve, 2, keys, types));
    EXPECT_EQ(VN_SLOPE_SET_BY_USER | VN_SLOPE_SIDES_DIFFER, types[0]);
    // With 12 on both sides the flag for differing sides must go away again, while the one for
    // user slopes stays.
    ASSERT_EQ(0, QLN_fcurveKeySetSlope(&other, &curve, 1, keys, steep, steep));
    ASSERT_EQ(0, QLN_fcurveKeyGetSlopeType(&other, &curve, 2, keys, types));
    EXPECT_EQ(VN_SLOPE_SET_BY_USER, types[0]);
    float before[2], behind[2];
    ASSERT_EQ(0, QLN_fcurveKeyGetSlope(&other, &curve, 2, keys, before, behind));
    // The second key keeps its own two slopes, although those of the first were changed since.
    EXPECT_EQ(0, before[1]);
    EXPECT_EQ(12, behind[1]);
}

TEST_F(Keys, KeepTheirSettingsApart)
{
    makeKeys({0, 2});
    const struct {
        int (*set)(const QLN_Scene *, const QLN_Elem *, int, QLN_SubElem *, const int *);
        int (*get)(const QLN_Scene *, const QLN_Elem *, int, QLN_SubElem *, int *);
        int values[2];
    } settings[] = {
        {QLN_fcurveKeySetInterpolation, QLN_fcurveKeyGetInterpolation, {VN_INTERP_LINEAR, VN_INTERP_SPLINE}},
        {QLN_fcurveKeySetSlopeType, QLN_fcurveKeyGetSlopeType, {VN_SLOPE_SET_BY_USER, VN_SLOPE_SIDES_DIFFER}},
        {QLN_fcurveKeySetType, QLN_fcurveKeyGetType, {5, 6}}};
    // All settings are written before the first is read, so one that overwrites another is
    // noticed. The two keys get different values to show that each key has its own.
    for (const auto &setting : settings)
        EXPECT_EQ(0, setting.set(&other, &curve, 2, keys, setting.values)) << said();
    for (const auto &setting : settings) {
        int values[2] = {};
        EXPECT_EQ(0, setting.get(&other, &curve, 2, keys, values)) << said();
        EXPECT_EQ(setting.values[0], values[0]);
        EXPECT_EQ(setting.values[1], values[1]);
    }
}

TEST_F(Keys, OfAnotherCurveAreLeftOutIfAsked)
{
    makeKeys({0, 1, 2});
    // The handle now names another curve, though it still describes a key of this one.
    keys[1].elemid += 1;
    float result[] = {-1, -1, -1};
    qln_verifyFlagSet(QLN_VERIFY_FCURVES);
    // Two of three handles are good, so their times are still delivered along with the error. With
    // the bad handle alone, the next call has nothing to deliver and returns the other code.
    EXPECT_EQ(QLN_ERR_SUBELEMENT, QLN_fcurveKeyGetTime(&other, &curve, 3, keys, result));
    EXPECT_EQ(VN_ERR_SUBELEMENTS, QLN_fcurveKeyGetTime(&other, &curve, 1, &keys[1], result));
    qln_verifyFlagClear(QLN_VERIFY_FCURVES);
    // The place of the left out key is untouched, and the third time is not moved up into it.
    EXPECT_EQ(-1, result[1]);
    EXPECT_EQ(2, result[2]);
    EXPECT_EQ(QLN_PART_NONE, keys[1].kind);
    // The curve has three keys, so asking for seven is an error, although the array has room for
    // them.
    EXPECT_EQ(QLN_ERR_COUNT, QLN_fcurveGetKeys(&other, &curve, 7, keys));

    // NaN is neither before nor behind another time, so such a key would have no place in the
    // order.
    const float never = NAN;
    EXPECT_EQ(VN_ERR_BAD_ARGUMENT, QLN_fcurveKeySetTime(&other, &curve, 1, keys, &never));
}

} // namespace
