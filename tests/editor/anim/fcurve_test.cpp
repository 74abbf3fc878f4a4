/*
 * Tests f-curves from reading values, through entering and finding keys, to edits of whole curves.
 * CurveTest supplies an empty curve in fcv, helpers that add keys by second or by frame, and lists
 * of the resulting times and values; reset() starts over with a curve of a given type. Many tests
 * run a table of cases, each on a fresh curve, because edits change the keys in place. Times are
 * in seconds at 30 frames per second unless a name says frame. Switches such as
 * VN_useHiddenForMatte are global, so the tests that set them also set them back.
 */
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"

#include <gtest/gtest.h>
#include <math.h>
#include <stdlib.h>
#include <utility>
#include <vector>

#include "core/anim/custom_value.h"
#include "core/database/playctrl.h"
#include "core/database/settings.h"
#include "core/dialog/dialog.h"
#include "core/model/graflist/gprops.h"
#include "editor/dopesheet/keys.h"
#include "tests/anim/curve_fixture.h"
#include "tests/editor/dialog_user.h"

namespace
{

// ---- Values

TEST_F(CurveTest, SegmentsGoByTheInterpolationOfTheirFirstKey)
{
    // Between level end slopes a spline follows 3t² - 2t³: at a quarter that is 0.15625, so 1.5625
    // of 10. An unknown interpolation holds the first value, as a constant one does.
    const struct {
        int interp;
        float atQuarter, atHalf;
    } cases[] = {
        {VN_INTERP_CONSTANT, 0, 0},      {VN_INTERP_LINEAR, 2.5f, 5},       {VN_INTERP_SPLINE, 1.5625f, 5},
        {VN_INTERP_PLATEAU, 1.5625f, 5}, {7 /* from a damaged file */, 0, 0},
    };
    for (const auto &c : cases) {
        reset(VN_FCV_FOG_COLOUR_RED);
        add(0, 0, c.interp);
        add(1, 10, c.interp);
        EXPECT_FLOAT_EQ(VN_fcurveValue(fcv, 0.25f, VN_READ_ACTIVE_RANGE), c.atQuarter) << c.interp;
        EXPECT_FLOAT_EQ(VN_fcurveValue(fcv, 0.5f, VN_READ_ACTIVE_RANGE), c.atHalf) << c.interp;
        // The last key's own value counts at its time, even after a constant segment.
        EXPECT_FLOAT_EQ(VN_fcurveValue(fcv, 1.0f, VN_READ_ACTIVE_RANGE), 10) << c.interp;
    }
}

TEST_F(CurveTest, OutsideItsKeysACurveExtrapolates)
{
    // The curve rises from 0 to 10 in one second. Cycling takes -0.75 and 1000.25 to 0.25 and so
    // to 2.5. A whole number of periods reads the end of the period, 10, except at the first key
    // itself.
    constexpr int CONSTANT = VN_EXTRAP_CONSTANT, LINEAR = VN_EXTRAP_LINEAR, CYCLE = VN_EXTRAP_CYCLE;
    const struct {
        int mode, curveInterp;
        float time, value;
    } cases[] = {
        {CONSTANT, VN_INTERP_LINEAR, -1, 0},
        {CONSTANT, VN_INTERP_LINEAR, 5, 10},
        {LINEAR, VN_INTERP_LINEAR, -1, -10},
        {LINEAR, VN_INTERP_LINEAR, 3, 30}, // along the end segment
        {LINEAR, VN_INTERP_SPLINE, -1, 0},
        {LINEAR, VN_INTERP_SPLINE, 3, 10}, // along the slope of the end key, which is horizontal
        {CYCLE, VN_INTERP_LINEAR, 1.25f, 2.5f},
        {CYCLE, VN_INTERP_LINEAR, -0.75f, 2.5f},
        {CYCLE, VN_INTERP_LINEAR, 1000.25f, 2.5f},
        {CYCLE, VN_INTERP_LINEAR, 2, 10},
        {CYCLE, VN_INTERP_LINEAR, -1, 10},
        {CYCLE, VN_INTERP_LINEAR, 0, 0}, // the end of a period counts
    };
    add(0, 0, VN_INTERP_LINEAR);
    add(1, 10, VN_INTERP_LINEAR);
    for (const auto &c : cases) {
        fcv->preExtrap = fcv->postExtrap = int16_t(c.mode);
        // The keys stay linear in all rows. What linear extrapolation follows is chosen by the
        // interpolation of the curve, not of its keys.
        fcv->interp = int16_t(c.curveInterp);
        EXPECT_FLOAT_EQ(VN_fcurveValue(fcv, c.time, VN_READ_ACTIVE_RANGE), c.value)
            << c.mode << " at " << c.time;
    }
}

// Short cycles at distant times, and invalid times, must not take long.
TEST_F(CurveTest, CyclesEndAtAnyTime)
{
    // With a period of 0.01 s, 1e6 s is a hundred million periods away, and at 1e30 taking off one
    // period no longer changes a float. Stepping back period by period would never end.
    add(0, 1, VN_INTERP_LINEAR);
    add(0.01f, 2, VN_INTERP_LINEAR);
    fcv->preExtrap = fcv->postExtrap = VN_EXTRAP_CYCLE;
    for (float time : {1e6f, -1e6f, 1e30f, -1e30f, INFINITY, -INFINITY, NAN}) {
        const float value = VN_fcurveValue(fcv, time, VN_READ_ACTIVE_RANGE);
        // Just the bounds are tested, since floats near 1e6 are 0.0625 apart, which is more than a
        // period. NAN as a result would fail too.
        EXPECT_TRUE(value >= 0 && value <= 2) << time;
        EXPECT_GE(VN_fcurveIntegerValue(fcv, time, VN_READ_ACTIVE_RANGE, VN_AS_NUMBER), 0) << time;
    }
}

TEST_F(CurveTest, TheActiveRangeAndTheSwitchChooseTheTimeThatIsRead)
{
    add(0, 0, VN_INTERP_LINEAR);
    add(10, 10, VN_INTERP_LINEAR);

    // Times outside the active range are moved to its nearer end: 3 reads the value at 2, and 0
    // the value at 1.
    fcv->rangeStart = 1;
    fcv->rangeEnd = 2;
    EXPECT_FLOAT_EQ(VN_fcurveValue(fcv, 3, VN_READ_ACTIVE_RANGE), 2);
    EXPECT_FLOAT_EQ(VN_fcurveValue(fcv, 0, VN_READ_ACTIVE_RANGE), 1);
    EXPECT_FLOAT_EQ(VN_fcurveValue(fcv, 3, VN_READ_ANY_TIME), 3) << "editors see the whole curve";

    fcv->rangeEnd = 1;
    EXPECT_FLOAT_EQ(VN_fcurveValue(fcv, 3, VN_READ_ACTIVE_RANGE), 3) << "an empty range is none";

    // A curve that is switched off gives 0, but editors can still read its keys.
    fcv->active = 0;
    EXPECT_FLOAT_EQ(VN_fcurveValue(fcv, 3, VN_READ_ACTIVE_RANGE), 0);
    EXPECT_FLOAT_EQ(VN_fcurveValue(fcv, 3, VN_READ_ANY_TIME), 3);
}

// The search starts at the key found last, which must not influence the value.
TEST_F(CurveTest, TheValueAtATimeDoesNotDependOnTheOneBefore)
{
    for (int i = 0; i < 300; ++i)
        add(i * 0.1f, float((i * 37) % 100), i % 5);
    add(12.5f, 50, VN_INTERP_SPLINE);
    // Written directly, since adding keys at the same time would replace them. The segments
    // between these three keys have no length.
    fcv->keys[200].time = fcv->keys[201].time = fcv->keys[199].time; // as in a collapsed range

    std::vector<float> times, fresh;
    // Every third time is exactly that of a key, where two segments meet. The others run past the
    // last key at 29.9.
    for (int i = 0; i < 1000; ++i)
        times.push_back(i % 3 ? i * 0.031f : fcv->keys[i % fcv->nbKeys].time);
    for (float time : times) {
        // Makes the search begin at the first segment, so these values are the reference.
        fcv->segment = 0;
        fresh.push_back(VN_fcurveValue(fcv, time, VN_READ_ACTIVE_RANGE));
    }

    srand(5);
    for (int i = 0; i < 5000; ++i) {
        // Goes through the times forwards, then backwards, then in random jumps, so the remembered
        // segment is near, just behind or far off.
        const size_t at = i < 1000 ? size_t(i) : i < 2000 ? size_t(1999 - i) : size_t(rand()) % times.size();
        ASSERT_EQ(VN_fcurveValue(fcv, times[at], VN_READ_ACTIVE_RANGE), fresh[at]) << "at " << times[at];
    }
    // A remembered segment beyond the last key must not be used as an index.
    fcv->segment = 1 << 30;
    EXPECT_EQ(VN_fcurveValue(fcv, times[7], VN_READ_ACTIVE_RANGE), fresh[7]);
}

TEST_F(CurveTest, WholeNumbersMoveInSteps)
{
    add(0, 1, VN_INTERP_LINEAR);
    add(1, 0, VN_INTERP_LINEAR);
    // At 0.9 the value is 0.1 and the switch is still on. It goes off when the value is almost 0,
    // here 0.000005.
    EXPECT_EQ(VN_fcurveIntegerValue(fcv, 0.9f, VN_READ_ANY_TIME, VN_AS_SWITCH), 1);
    EXPECT_EQ(VN_fcurveIntegerValue(fcv, 0.999995f, VN_READ_ANY_TIME, VN_AS_SWITCH), 0);

    // Numbers are rounded by adding 0.5 and cutting off the fraction: -0.7 becomes -0.2 and then
    // 0, -2 becomes -1.5 and then -1. As a switch, any of the negative values is off, while 0.3 is
    // on.
    const struct {
        float value;
        int rounded, boolean;
    } cases[] = {{2.5f, 3, 1}, {-0.7f, 0, 0}, {-1.5f, -1, 0}, {0.3f, 0, 1}, {-2, -1, 0}};
    for (const auto &c : cases) {
        fcv->keys[0].value = c.value;
        EXPECT_EQ(VN_fcurveIntegerValue(fcv, 0, VN_READ_ANY_TIME, VN_AS_NUMBER), c.rounded) << c.value;
        EXPECT_EQ(VN_fcurveIntegerValue(fcv, 0, VN_READ_ANY_TIME, VN_AS_SWITCH), c.boolean) << c.value;
    }
}

TEST_F(CurveTest, OnlyTheHiddenStateHasFourValuesAndOnlyWhenAskedFor)
{
    // A value of 2 comes back as 2 just for the visibility of nodes with the overload on.
    // Otherwise it is cut to 1.
    for (int overload : {0, 1}) {
        VN_useHiddenForMatte = overload;
        for (int type : {VN_FCV_NODE_VISIBLE, VN_FCV_LIGHT_VISIBLE}) {
            reset(type);
            add(0, 2, VN_INTERP_CONSTANT);
            EXPECT_EQ(VN_fcurveValue(fcv, 5, VN_READ_ACTIVE_RANGE),
                      overload && type == VN_FCV_NODE_VISIBLE ? 2 : 1)
                << type;
        }
    }
    VN_useHiddenForMatte = 0;
}

TEST_F(CurveTest, SteppingFromKeyToKeyPassesOverRawOnes)
{
    for (int frame : {0, 10, 20, 30})
        add(frame / 30.0f, 0, VN_INTERP_LINEAR);
    // The key at frame 10 is the raw one, so the steps go from 0 to 20 and back.
    fcv->keys[1].keyType = VN_KEY_RAW;

    // No key has this frame, so a result that isn't written would show.
    int frame = -5;
    EXPECT_TRUE(VN_fcurveNextKey(fcv, 0, &frame));
    EXPECT_EQ(frame, 20);
    EXPECT_TRUE(VN_fcurvePreviousKey(fcv, 20, &frame));
    EXPECT_EQ(frame, 0);
    EXPECT_FALSE(VN_fcurveNextKey(fcv, 30, &frame));
    EXPECT_FALSE(VN_fcurvePreviousKey(fcv, 0, &frame));
    EXPECT_EQ(frame, 0) << "untouched";
}

TEST_F(CurveTest, ARangeIsSwitchedOnAndOff)
{
    reset(VN_FCV_ACTIVATION_CURVE);
    // Switching a range on sets a key of 1 at its start and one of 0 at its end.
    vn_fcurveActiveRangeSet(fcv, 1, 2, 1);
    EXPECT_EQ(times(), (std::vector<float>{1, 2}));
    EXPECT_EQ(values(), (std::vector<float>{1, 0}));

    vn_fcurveActiveRangeSet(fcv, 1, 2, 0);
    EXPECT_EQ(VN_fcurveValue(fcv, 1.5f, VN_READ_ANY_TIME), 0);

    vn_fcurveActiveRangeSet(fcv, 3, 6, 1);
    // Cuts a hole into the range from 3 to 6: both sides of it stay on.
    vn_fcurveActiveRangeSet(fcv, 4, 5, 0);
    for (float time : {3.5f, 5.5f})
        EXPECT_EQ(VN_fcurveValue(fcv, time, VN_READ_ANY_TIME), 1) << time;
    for (float time : {4.5f, 6.5f})
        EXPECT_EQ(VN_fcurveValue(fcv, time, VN_READ_ANY_TIME), 0) << time;
}

// ---- Keys

TEST_F(CurveTest, AKeyOnTheFrameOfAnotherReplacesIt)
{
    // In frames. 10.6 is 0.6 away from 10 and becomes a second key, while 9.6 is 0.4 away and
    // replaces the key at 10, taking its time along.
    VN_glbAnim.keyTolerance = 0.5f;
    EXPECT_EQ(addFrame(10, 1), 0);
    EXPECT_EQ(addFrame(10.6f, 2), 1);
    EXPECT_EQ(addFrame(5, 3), 0);
    EXPECT_EQ(addFrame(9.6f, 4), 1);
    EXPECT_EQ(values(), (std::vector<float>{3, 4, 2}));
    EXPECT_FLOAT_EQ(fcv->keys[1].time, 9.6f / 30);

    // 9.9 is within half a frame of the key at 9.6, so the value is replaced but, with setTime
    // off, not the time.
    VN_fcurveAddKeyAfter(fcv, vn_newKey(9.9f / 30, 5, VN_INTERP_LINEAR), 0, /*ask=*/1, /*setTime=*/0);
    EXPECT_FLOAT_EQ(fcv->keys[1].time, 9.6f / 30) << "the older time stays when asked for";
    EXPECT_EQ(fcv->keys[1].value, 5);
}

TEST_F(CurveTest, ALockedKeyIsOnlyReplacedWhenTheUserAgrees)
{
    // The result is the index of the key, or -1 if the user refuses.
    const auto enter = [&](bool ask) {
        VN_Fcvkey *key = vn_newKey(0, 2, VN_INTERP_LINEAR);
        key->keyType = VN_KEY_STRUCTURE;
        return VN_fcurveAddKeyAfter(fcv, key, 0, ask);
    };
    const auto lock = [&] { fcv->keys[0].keyType = VN_KEY_LOCKED; };
    addFrame(0, 1);
    lock();

    PresentUser user;
    // Refuses the first time and agrees the second.
    user.answers = {0, 1};
    EXPECT_EQ(enter(true), -1);
    EXPECT_EQ(user.asked.size(), 1);
    EXPECT_EQ(fcv->keys[0].value, 1);

    EXPECT_EQ(enter(true), 0);
    EXPECT_EQ(fcv->keys[0].value, 2);
    // After a question, the lock stays and joins the new key's marks. When nobody is asked, the
    // new key's marks replace the old ones altogether, lock included.
    EXPECT_EQ(fcv->keys[0].keyType, VN_KEY_LOCKED | VN_KEY_STRUCTURE);

    lock();
    EXPECT_EQ(enter(false), 0);
    EXPECT_EQ(user.asked.size(), 2) << "nobody is asked when that isn't wanted";
    EXPECT_EQ(fcv->keys[0].keyType, VN_KEY_STRUCTURE);

    lock();
    user.end();
    EXPECT_EQ(enter(true), 0) << "nobody is there to refuse";
    EXPECT_EQ(fcv->keys[0].keyType, VN_KEY_LOCKED | VN_KEY_STRUCTURE);
}

TEST_F(CurveTest, AKeyThatMayNotMoveStaysWhereItWas)
{
    addFrame(0, 1);
    addFrame(10, 2);
    addFrame(20, 3);
    fcv->keys[2].keyType = VN_KEY_LOCKED;

    PresentUser user;
    // The target frame holds the locked key, so the move asks and is refused.
    user.answers = {0};
    VN_fkeySetTime(&fcv->keys[0], 20 / 30.0f);
    EXPECT_EQ(values(), (std::vector<float>{1, 2, 3}));

    // Frame 15 lies between the other two keys. The keys trade places in the array, so a pointer
    // to keys[0] now means another key.
    VN_fkeySetTime(&fcv->keys[0], 0.5f);
    EXPECT_EQ(values(), (std::vector<float>{2, 1, 3}));
}

TEST_F(CurveTest, KeysStayInOrderHoweverTheyEnterAndLeave)
{
    srand(3);
    for (int i = 0; i < 2000; ++i) {
        // Each fifth step removes a key. VN_fcurveRemoveKeyIndex counts from 1, hence the + 1.
        if (i % 5 == 4)
            VN_fcurveRemoveKeyIndex(fcv, rand() % fcv->nbKeys + 1);
        else
            addFrame(float(rand() % 3000), float(i));
    }
    // Makes sure that the loop below has enough keys to prove something.
    ASSERT_GT(fcv->nbKeys, 500);
    for (int i = 0; i < fcv->nbKeys; ++i) {
        // The owner must survive every growth and shift of the array, since a change to a key goes
        // through it to the curve.
        EXPECT_EQ(fcv->keys[i].owner, fcv);
        if (i > 0) {
            EXPECT_LT(fcv->keys[i - 1].time, fcv->keys[i].time);
        }
    }

    // An emptied curve reads as 0 and takes keys again.
    VN_fcurveRemoveAllKeys(fcv);
    EXPECT_EQ(VN_fcurveValue(fcv, 1, VN_READ_ACTIVE_RANGE), 0);
    EXPECT_EQ(addFrame(1, 1), 0);
}

TEST_F(CurveTest, KeysAreFoundByFrameAndTime)
{
    for (int frame : {10, 20, 30})
        addFrame(float(frame), 0);
    // onFrame is the last key at or before the frame: 25 gives 1, the key at 20, and 5 gives -1.
    // later is the first key after it, or the number of keys if there is none. Keys before start
    // are passed over, and a start outside the array is tolerated.
    const struct {
        int start;
        float frame;
        int onFrame, later;
    } cases[] = {{0, 5, -1, 0},  {0, 10, 0, 1}, {0, 25, 1, 2},    {0, 99, 2, 3},
                 {2, 10, -1, 2}, {9, 30, 2, 3}, {-4, 20.1f, 1, 2}};
    for (const auto &c : cases) {
        EXPECT_EQ(VN_fcurveFindKey(fcv, c.start, c.frame / 30), c.onFrame) << c.frame;
        EXPECT_EQ(VN_fcvKeyTimeGreaterThan(fcv, c.start, c.frame / 30), c.later) << c.frame;
    }
    // Unlike the searches above, this wants a key on that very frame: 20.1 still belongs to 20,
    // but 25 finds nothing.
    EXPECT_EQ(VN_fcvGetKeyFrame(fcv, 20.1f / 30), &fcv->keys[1]);
    EXPECT_EQ(VN_fcvGetKeyFrame(fcv, 25 / 30.0f), nullptr);

    testing::internal::CaptureStderr();
    // VN_fcurveKey counts from 1, so 0 is outside. In spite of its message it returns null and the
    // program goes on.
    EXPECT_EQ(VN_fcurveKey(fcv, 0), nullptr);
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "Fatal Error: fcurveKey, index out of range 0 (1, 3)\n");
}

TEST_F(CurveTest, SlopesFollowTheNeighbours)
{
    constexpr int USER = VN_SLOPE_SET_BY_USER, SIDES = VN_SLOPE_SIDES_DIFFER;
    // Keys lie one second apart. A smooth slope joins the neighbours: (4 - 0) / 2 = 2. With a
    // corner each side has its own: 1 and 3. A plateau is level at a maximum and where one step,
    // 0.9, is tiny beside the other, 100.
    const struct {
        const char *what;
        float previous, value, next;
        int interp, flags;
        float left, right;
    } cases[] = {
        {"smooth", 0, 1, 4, VN_INTERP_SPLINE, 0, 2, 2},
        {"with a corner", 0, 1, 4, VN_INTERP_SPLINE, SIDES, 1, 3},
        {"flat", 0, 1, 4, VN_INTERP_FLAT, 0, 0, 0},
        {"plateau on a slope", 0, 1, 4, VN_INTERP_PLATEAU, 0, 2, 2},
        {"plateau at a maximum", 0, 4, 1, VN_INTERP_PLATEAU, 0, 0, 0},
        {"plateau beside a level neighbour", 0, 100, 100.9f, VN_INTERP_PLATEAU, 0, 0, 0},
        {"set by the user", 0, 1, 4, VN_INTERP_SPLINE, USER, 7, 7},
        {"both sides set", 0, 1, 4, VN_INTERP_SPLINE, USER | SIDES, 5, 7},
    };
    for (const auto &c : cases) {
        reset(VN_FCV_FOG_COLOUR_RED);
        // Both neighbours enter first, so the slopes of the middle key are found with the two in
        // place.
        add(0, c.previous, VN_INTERP_SPLINE);
        add(2, c.next, VN_INTERP_SPLINE);
        VN_Fcvkey *key = VN_fkeyCreate(1, c.value, 7, c.flags, c.interp);
        // Counts just when the sides differ and the user has set them. Otherwise the left side
        // takes 7 from the right, or both are computed.
        key->leftSlope = 5;
        VN_fcurveAddKey(fcv, key);
        EXPECT_FLOAT_EQ(fcv->keys[1].leftSlope, c.left) << c.what;
        EXPECT_FLOAT_EQ(fcv->keys[1].rightSlope, c.right) << c.what;
        EXPECT_EQ(fcv->keys[2].rightSlope, 0) << "end keys are level";
    }
}

TEST_F(CurveTest, ChangedCurvesAreCountedOnceWhileSomebodyAsks)
{
    addFrame(1, 1);
    EXPECT_EQ(VN_fcurveDirty, 0);

    // Curves are counted from here on. Two new keys make one changed curve.
    VN_cusValNumCallback = 1;
    addFrame(2, 1);
    addFrame(3, 1);
    EXPECT_EQ(VN_fcurveDirty, 1);
    reset(VN_FCV_CUSTOM_VALUE);
    EXPECT_EQ(VN_fcurveDirty, 0) << "a freed curve is no longer counted";
    addFrame(2, 1);
    // Curves of custom values have a counter of their own.
    EXPECT_EQ(VN_cusFcurveDirty, 1);
    reset(VN_FCV_FOG_COLOUR_RED);
    VN_cusValNumCallback = 0;
}

// ---- Editing

struct EditTest : CurveTest {
    // Adds free, locked and path keys, each with slopes set by the user.
    void SetUp() override
    {
        CurveTest::SetUp();
        // Times and values are 1, 2 and 3 and all slopes 4, so results can be worked out by hand.
        // Slopes set by the user aren't recomputed when neighbours move, which shows what an edit
        // itself does to them.
        for (int i = 0; i < 3; ++i) {
            VN_Fcvkey *key =
                VN_fkeyCreate(float(i + 1), float(i + 1), 4, VN_SLOPE_SET_BY_USER, VN_INTERP_SPLINE);
            key->keyType = int16_t(i); // VN_KEY_FREE, LOCKED, PATH
            VN_fcurveAddKey(fcv, key);
        }
    }

    std::vector<float> slopes()
    {
        std::vector<float> result;
        for (int i = 0; i < fcv->nbKeys; ++i)
            result.push_back(fcv->keys[i].rightSlope);
        return result;
    }
};

TEST_F(EditTest, LockedKeysKeepTheirTimesAndPathKeysTheirPlaces)
{
    using Floats = std::vector<float>;
    // Scaling times by 1.5 divides slopes by 1.5, but a factor within 0.000005 of 1 does nothing.
    // Locks hold times and not values: tripling about 1 takes the locked value from 2 to 4.
    // Turning round swaps and negates the sides of a slope, so a left slope of 8 becomes a right
    // one of -8. Collapsing gives 100000 in place of an infinite slope.
    const struct {
        const char *what;
        void (*edit)(fcurve *);
        Floats times, values, slopes;
    } cases[] = {
        {"offset", [](fcurve *f) { VN_fcurveOffset(f, 0.25f); }, {1.25f, 2, 3.25f}, {1, 2, 3}, {4, 4, 4}},
        {"scale",
         [](fcurve *f) { vn_fcurveScale(f, 1.5f); },
         {1.5f, 2, 4.5f},
         {1, 2, 3},
         {4 / 1.5f, 4, 4 / 1.5f}},
        {"hardly a scale", [](fcurve *f) { vn_fcurveScale(f, 1.000005f); }, {1, 2, 3}, {1, 2, 3}, {4, 4, 4}},
        {"scale about",
         [](fcurve *f) { VN_fcurveScaleOrigin(f, 2, 0.5f); },
         {1.5f, 2, 3},
         {1, 2, 3},
         {2, 2, 2}},
        {"spread", [](fcurve *f) { fcurveSpread(f, 2); }, {1, 2, 5}, {1, 2, 3}, {4, 4, 4}},
        {"range",
         [](fcurve *f) { vn_fcvScaleKeyTime(f, 0, 0, 9, 1.5f, /*structOnly=*/0); },
         {1.5f, 2, 3},
         {1, 2, 3},
         {4, 4, 4}},
        {"values", [](fcurve *f) { vn_fcurveValScale(f, 3, 1); }, {1, 2, 3}, {1, 4, 3}, {12, 12, 4}},
        {"turned round",
         [](fcurve *f) { f->keys[0].leftSlope = 8, vn_fcurveScale(f, -1); },
         {-3, -1, 2},
         {3, 1, 2},
         {-4, -8, 4}},
        {"collapse", [](fcurve *f) { vn_fcurveScale(f, 0); }, {0, 0, 2}, {1, 3, 2}, {100000, 100000, 4}},
    };
    for (const auto &c : cases) {
        // Starts each row with the original keys. The pair leaves one SetUp open for the
        // framework's own TearDown to close.
        TearDown();
        SetUp();
        c.edit(fcv);
        EXPECT_EQ(times(), c.times) << c.what;
        EXPECT_EQ(values(), c.values) << c.what;
        EXPECT_EQ(slopes(), c.slopes) << c.what;
    }
}

// The user has drawn the slope at a key, and then made the key linear.
TEST_F(CurveTest, AStretchedCurveKeepsItsShapeBeforeALinearKey)
{
    add(0, 0, VN_INTERP_SPLINE);
    // The segment before this key is a spline and ends with the slope of 20, although the key
    // itself is linear. So the slope must be scaled with the others, here to 10.
    VN_fcurveAddKey(fcv, VN_fkeyCreate(1, 5, 20, VN_SLOPE_SET_BY_USER, VN_INTERP_LINEAR));
    add(2, 0, VN_INTERP_LINEAR);
    std::vector<float> before, after;
    for (const float time : {0.25f, 0.5f, 0.75f, 1.5f})
        before.push_back(VN_fcurveValue(fcv, time, VN_READ_ANY_TIME));
    vn_fcurveOffsetAndScale(fcv, /*start=*/0, /*origin=*/0, /*end=*/9, /*offset=*/0, /*scale=*/2);
    for (const float time : {0.5f, 1.0f, 1.5f, 3.0f})
        after.push_back(VN_fcurveValue(fcv, time, VN_READ_ANY_TIME));
    // Doubling is exact in binary floats, so the values can be compared without a tolerance.
    EXPECT_EQ(before, after);
}

TEST_F(CurveTest, AStretchedRangeTakesTheRestAlong)
{
    for (float time : {0.5f, 2.0f, 4.0f})
        add(time, time, VN_INTERP_SPLINE);
    // From 1 to 3 the distances from 1 double, so 2 goes to 3. The end of the range goes from 3 to
    // 5, and the key at 4 behind it follows by 2 to 6. The key at 0.5 stays.
    vn_fcurveOffsetAndScale(fcv, /*start=*/1, /*origin=*/1, /*end=*/3, /*offset=*/0, /*scale=*/2);
    EXPECT_EQ(times(), (std::vector<float>{0.5f, 3, 6}));
    // An offset moves the keys before the range as well: 0.5 goes to 1.5.
    vn_fcurveOffsetAndScale(fcv, /*start=*/1, /*origin=*/1, /*end=*/9, /*offset=*/1, /*scale=*/1);
    EXPECT_EQ(times(), (std::vector<float>{1.5f, 4, 7}));

    // Keys that simulated ones have displaced come back at their new times.
    ASSERT_TRUE(vn_fcurveAddDisplaced(fcv, fcv->keys, 2));
    vn_fcurveOffsetAndScale(fcv, /*start=*/1, /*origin=*/1, /*end=*/9, /*offset=*/2, /*scale=*/1);
    EXPECT_EQ(3.5f, fcv->displaced[0].time);
    EXPECT_EQ(6, fcv->displaced[1].time);

    // With all keys at the same time, the curve must stay finite.
    vn_fcurveOffsetAndScale(fcv, /*start=*/0, /*origin=*/1, /*end=*/9, /*offset=*/0, /*scale=*/0);
    // Segments of no length would give a division by zero here.
    for (float time : {0.0f, 1.0f, 2.0f})
        EXPECT_TRUE(isfinite(VN_fcurveValue(fcv, time, VN_READ_ACTIVE_RANGE)));
    for (const VN_Fcvkey *key = fcv->keys; key != fcv->keys + 3; ++key)
        EXPECT_TRUE(isfinite(key->leftSlope) && isfinite(key->rightSlope));
}

// They come back when the simulation is cleared.
TEST_F(CurveTest, KeysThatSimulatedOnesHaveDisplacedAreEditedWithTheOthers)
{
    VN_glbAnim.dopeSnapKeys = 0;
    const std::pair<const char *, void (*)(fcurve *)> edits[] = {
        {"offset", [](fcurve *f) { VN_fcurveOffset(f, 0.25f); }},
        {"scale", [](fcurve *f) { vn_fcurveScale(f, 1.5f); }},
        {"scale about", [](fcurve *f) { VN_fcurveScaleOrigin(f, 2, 0.5f); }},
        {"scale a range", [](fcurve *f) { vn_fcvScaleKeyTime(f, 1.5f, 1, 9, 1.5f, /*structOnly=*/0); }},
        {"move a range", [](fcurve *f) { VN_fcvMoveKeyTime(f, 1.5f, 9, 2, VN_ALL_KEYS); }},
        {"move in the dope sheet", [](fcurve *f) { vn_dopeMoveLaterKeys(f, VN_secToFrame(1.5f), 2); }},
        {"set on frames", [](fcurve *f) { vn_fcvSetKeysOnFrames(f, 0, 9); }},
        {"values", [](fcurve *f) { vn_fcurveValScale(f, 3, 1); }},
        {"remove a range", [](fcurve *f) { VN_fcurveRemoveKeyBetweenTimes(f, 0, 1.5f, 9, VN_ALL_KEYS); }},
        {"remove all", VN_fcurveRemoveAllKeys},
    };
    for (const auto &[what, edit] : edits) {
        reset(VN_FCV_MODEL_TRANSLATION_X);
        // 1.01 s is frame 30.3, so setting keys on frames really changes them. The edits of a
        // range begin at 1.5 s and leave the first key out.
        for (const float time : {1.01f, 2.01f, 3.01f})
            add(time, time, VN_INTERP_LINEAR);
        // Both lists start out with the same keys, so an edit that treats them alike leaves them
        // equal.
        ASSERT_TRUE(vn_fcurveAddDisplaced(fcv, fcv->keys, 3));
        edit(fcv);
        // The loop uses one index for both lists, so it must not run if they differ in length.
        ASSERT_EQ(fcv->nbKeys, fcv->nbDisplaced) << what;
        for (int i = 0; i < fcv->nbKeys; ++i) {
            EXPECT_EQ(fcv->keys[i].time, fcv->displaced[i].time) << what;
            EXPECT_EQ(fcv->keys[i].value, fcv->displaced[i].value) << what;
        }
    }
}

TEST_F(CurveTest, FramesAreInsertedAndTakenOutAtSteps)
{
    const auto frames = [&] {
        std::vector<int> result;
        for (int i = 0; i < fcv->nbKeys; ++i)
            result.push_back(VN_fkeyFrame(&fcv->keys[i]));
        return result;
    };
    for (int frame : {5, 10, 20, 35})
        addFrame(float(frame), 0);
    // Five frames are inserted at each of 10, 20 and 30, so keys move by 5, 10 or 15: 10 goes to
    // 15, 20 to 30 and 35 to 50.
    EXPECT_EQ(vn_fcvFrameStretch(fcv, 10, 30, 5, 10, /*insert=*/1), 1);
    EXPECT_EQ(frames(), (std::vector<int>{5, 15, 30, 50}));

    // Ten frames are taken out at 10. The key at 15 lies in them, and those at 30 and 50 move up
    // by ten.
    EXPECT_EQ(vn_fcvFrameStretch(fcv, 10, 12, 10, 100, /*insert=*/0), 1);
    EXPECT_EQ(frames(), (std::vector<int>{5, 20, 40})) << "the key in the frames taken out goes";

    EXPECT_EQ(vn_fcvFrameStretch(fcv, 10, 30, 5, 0, /*insert=*/1), 0) << "no step leads nowhere";
}

TEST_F(CurveTest, KeysOnOneFrameAreTold)
{
    // The first two both round to frame 1. The last is beyond the end of the range, frame 5, and
    // keeps its fraction.
    for (float frame : {0.51f, 0.72f, 3.2f, 8.4f})
        addFrame(frame, 0);
    testing::internal::CaptureStderr();
    EXPECT_EQ(vn_fcvSetKeysOnFrames(fcv, 0, 5 / 30.0f), 1);
    const std::string said = testing::internal::GetCapturedStderr();
    // The first and the last find agree if the message comes once or not at all. The next line
    // rules out the latter.
    EXPECT_EQ(said.find("Keys set to same frame"), said.rfind("Keys set to same frame"));
    EXPECT_NE(said.find("Keys set to same frame"), std::string::npos);
    EXPECT_EQ(times(), (std::vector<float>{1 / 30.0f, 1 / 30.0f, 3 / 30.0f, 8.4f / 30}));
}

TEST_F(CurveTest, KeysAreRemovedByValueTimeAndMark)
{
    const auto fill = [&] {
        reset(VN_FCV_FOG_COLOUR_RED);
        // Times 0 to 5 have the values 0, 0, 1, 1, 2, 2.
        for (int i = 0; i < 6; ++i)
            add(float(i), float(i / 2), VN_INTERP_SPLINE);
        for (int i : {1, 3})
            fcv->keys[i].keyType = VN_KEY_STRUCTURE;
        fcv->keys[5].keyType = VN_KEY_RAW;
    };
    const struct {
        const char *what;
        // A range of values leaves out its upper end: from 1 to 2, the keys with value 2 stay. A
        // range of times leaves out both ends. Key ranges count from 1 and include both ends, so 2
        // to 5 covers the structure keys at 1 and 3 s, and limits beyond the keys are cut back.
        void (*remove)(fcurve *);
        std::vector<float> left;
    } cases[] = {
        {"values", [](fcurve *f) { vn_fcurveRemoveKeyBetween(f, 1, 2); }, {0, 1, 4, 5}},
        {"times", [](fcurve *f) { VN_fcurveRemoveKeyBetweenTimes(f, 0, 1, 4, VN_ALL_KEYS); }, {0, 1, 4, 5}},
        {"times from a key on",
         [](fcurve *f) { VN_fcurveRemoveKeyBetweenTimes(f, 3, 1, 4, VN_ALL_KEYS); },
         {0, 1, 2, 4, 5}},
        {"structure", [](fcurve *f) { vn_fcurveRemoveKeyRange(f, 2, 5, VN_STRUCTURE_KEYS); }, {0, 2, 4, 5}},
        {"more than there are", [](fcurve *f) { vn_fcurveRemoveKeyRange(f, -3, 99, VN_ALL_KEYS); }, {}},
        {"raw", VN_fcurveRemoveRawKeys, {0, 1, 2, 3, 4}},
        {"around the current frame", [](fcurve *f) { vn_fcurveRemoveKeyRound(f, 1); }, {3, 4, 5}},
    };
    // This is 1 s, so a distance of 1 reaches from 0 to 2 s with both ends included.
    VN_frameCurrent = 30;
    for (const auto &c : cases) {
        fill();
        c.remove(fcv);
        EXPECT_EQ(times(), c.left) << c.what;
    }
    VN_frameCurrent = 1;

    fill();
    vn_fcurveRemoveKeyBetween(fcv, 1, 2);
    // The key at 1 s now lies between 0 s with value 0 and 4 s with value 2: 2 / 4 = 0.5.
    EXPECT_FLOAT_EQ(fcv->keys[1].rightSlope, 0.5f) << "the gap's neighbours see each other";
}

TEST_F(CurveTest, PastedKeysMakeRoomOrFillARange)
{
    fcurve *source = VN_fcurveAllocate(VN_FCV_FOG_COLOUR_RED, nullptr);
    for (int i = 0; i < 3; ++i)
        VN_fcurveAddKey(source, vn_newKey(float(i), float(10 + i), VN_INTERP_LINEAR));
    source->rangeEnd = 2;

    for (float time : {0.0f, 5.0f, 6.0f})
        add(time, time, VN_INTERP_LINEAR);
    // An empty target range inserts: the keys from 4 on move by the source's length of 2 to make
    // room.
    EXPECT_EQ(VN_fcvSimplePasteInsert(source, fcv, 4, 4), 1);
    EXPECT_EQ(times(), (std::vector<float>{0, 4, 5, 6, 7, 8}));

    // A target range with a length is filled: its old keys go and the source is stretched from 2
    // to 4 seconds.
    EXPECT_EQ(VN_fcvSimplePasteInsert(source, fcv, 4, 8), 1);
    EXPECT_EQ(times(), (std::vector<float>{0, 4, 6, 8}));
    EXPECT_EQ(values(), (std::vector<float>{0, 10, 11, 12}));
    VN_fcurveDispose(&source);
}

TEST_F(CurveTest, SnapshotsAndCopiesStandAlone)
{
    add(0, 1, VN_INTERP_SPLINE);
    add(1, 2, VN_INTERP_SPLINE);
    add(2, 9, VN_INTERP_SPLINE);
    VN_fcvSnapshot(fcv);
    // The snapshot in aux is a copy, so it doesn't follow this change.
    VN_fkeySetValue(&fcv->keys[2], 4);
    EXPECT_FALSE(VN_fcvEqual(fcv, fcv->aux));

    VN_fcvSwapWithAux(fcv);
    EXPECT_EQ(fcv->keys[2].value, 9);
    const float slope = fcv->aux->keys[1].rightSlope;
    // The slope at keys[1] becomes (5 - 1) / 2 = 2. If the swap had left the old owners, the
    // slopes of the other curve would have been recomputed instead.
    VN_fkeySetValue(&fcv->keys[2], 5);
    EXPECT_FLOAT_EQ(fcv->keys[1].rightSlope, 2) << "a key belongs to the curve that holds it now";
    EXPECT_EQ(fcv->aux->keys[1].rightSlope, slope);

    fcurve *copy = VN_fcurveAllocate(VN_FCV_MODEL_SCALING_X, nullptr);
    // This key and the curve's type must both give way to the source's.
    VN_fcurveAddKey(copy, vn_newKey(7, 7, VN_INTERP_LINEAR));
    VN_fcurveTransfer(fcv, copy);
    EXPECT_TRUE(VN_fcvEqual(fcv, copy));
    EXPECT_EQ(copy->type, fcv->type);
    EXPECT_EQ(copy->aux, nullptr);
    EXPECT_EQ(copy->keys[0].owner, copy);
    VN_fcurveDispose(&copy);

    VN_fcurveTransfer(fcv->aux, fcv); // takes the edits back
    EXPECT_EQ(fcv->keys[2].value, 4);
}

} // namespace
