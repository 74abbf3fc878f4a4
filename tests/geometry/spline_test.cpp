/*
 * Tests the keys, values, lengths and frames of curves of the four types, open and closed. Curve
 * parameters count segments, so 1.5 is the middle of the second one, while distances are measured
 * along the curve and converted to parameters and back. Expected values are either worked out by
 * hand or taken from another function of the same curve, such as differences of values for the
 * tangent. Frame tables are handed out through a pointer that starts as null, and the tests
 * release them with free.
 */
#include <cmath>
#include <gtest/gtest.h>
#include <limits>

#include "core/geometry/point_flag.h"
#include "core/geometry/point_numbers.h"
#include "core/system/vector_operators.h"
#include "tests/geometry/sample_spline.h"

static const VN_SplineType types[] = {VN_SPLINETYPE_LINEAR, VN_SPLINETYPE_BEZIER, VN_SPLINETYPE_BSPLINE,
                                      VN_SPLINETYPE_CARDINAL};

// Reads x alone, so the tests that use it tell keys apart by their x.
static std::vector<float> placesX(const SplinePtr &spline)
{
    std::vector<float> positions;
    for (int i = 0; i < spline->nbKey; ++i)
        positions.push_back(spline->keys[i].position.x);
    return positions;
}

// ---- Keys

TEST(SplineKeys, GoWhereTheyAreAskedToAndTheArrayGrows)
{
    SplinePtr spline = makeSpline(VN_SPLINETYPE_LINEAR, {{1, 0, 0}, {2, 0, 0}, {3, 0, 0}});
    const VN_Vector first = {0, 0, 0}, last = {4, 0, 0};
    // Positions outside the array are clamped: -5 inserts at the front, and 99 appends behind the
    // four keys present by then, as key 4.
    VN_splineAddPoint(spline.get(), -5, &first);
    EXPECT_EQ(VN_splineAddPoint(spline.get(), 99, &last), &spline->keys[4]);
    EXPECT_EQ(placesX(spline), (std::vector<float>{0, 1, 2, 3, 4}));

    for (int i = 5; i < 100; ++i) // the new point is a reference into the array, which may move
        VN_splineAddPoint(spline.get(), i, &spline->keys[4].position);
    EXPECT_EQ(spline->nbKey, 100);
    // The added keys copy key 4 at x = 4, and their handles have to be placed there too.
    EXPECT_EQ(spline->keys[99].outHandle.x, 4);
}

TEST(SplineKeys, TellTheirNewNumbers)
{
    SplinePtr spline =
        makeSpline(VN_SPLINETYPE_LINEAR, {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}, {4, 0, 0}});
    spline->keys[1].flags = spline->keys[3].flags = VN_POINT_TAGGED;

    std::vector<int32_t> map = {0, 1, 2, 3, 4};
    // The edits below write into map through this global. It is not set again when map gets new
    // contents, so a longer list could move the array and leave the pointer dangling.
    VN_gblIndex = map.data();
    EXPECT_EQ(VN_splineDeleteSelection(spline.get()), 1);
    // A deleted key gets -1, and the others move down by the number of deleted keys before them:
    // key 4 becomes 4 - 2 = 2.
    EXPECT_EQ(map, (std::vector<int32_t>{0, -1, 1, -1, 2}));
    EXPECT_EQ(placesX(spline), (std::vector<float>{0, 2, 4}));
    // No tagged key is left, so nothing is deleted and the result is 0.
    EXPECT_EQ(VN_splineDeleteSelection(spline.get()), 0);

    map = {0, 1, 2};
    EXPECT_EQ(VN_splineDeletePoint(spline.get(), 0), 1);
    EXPECT_EQ(map, (std::vector<int32_t>{-1, 0, 1}));

    map = {0, 1};
    // Inserting at 1 pushes the old key 1 to 2, while key 0 stays.
    VN_splineAddPoint(spline.get(), 1, &VN_origin);
    VN_gblIndex = nullptr;
    EXPECT_EQ(map, (std::vector<int32_t>{0, 2}));
    // Three keys are left, so 3 is the first number out of range.
    EXPECT_EQ(VN_splineDeletePoint(spline.get(), 3), 0);
}

TEST(SplineKeys, PhantomKeysFollowTheirNeighbours)
{
    // The B-spline mirrors the second neighbour in the first: 2 * 0 - 1 = -1 in front and 2 * 6 -
    // 3 = 9 behind. The cardinal numbers fit three neighbours: 2 * 0 - 2 * 1 + 3 = 1 and 2 * 6 - 2
    // * 3 + 1 = 7.
    const struct {
        VN_SplineType type;
        float first, last;
    } cases[] = {{VN_SPLINETYPE_BSPLINE, -1, 9}, {VN_SPLINETYPE_CARDINAL, 1, 7}};

    for (const auto &c : cases) {
        SplinePtr spline =
            makeSpline(c.type, {{9, 9, 9}, {0, 0, 0}, {1, 0, 0}, {3, 0, 0}, {6, 0, 0}, {9, 9, 9}});
        // The outer keys start at 9, 9, 9, so the checks on the first key and the cardinal check
        // on the last one fail if the phantom keys are not recomputed.
        VN_allDummy(spline.get());
        VN_splineTouch(spline.get());
        EXPECT_EQ(spline->keys[0].position.x, c.first);
        EXPECT_EQ(spline->keys[0].outHandle.x, c.first);
        EXPECT_EQ(spline->keys[5].position.x, c.last);

        // A phantom key can't be moved.
        const VN_Vector elsewhere = {7, 7, 7};
        VN_splineChangePoint(spline.get(), 0, &elsewhere);
        EXPECT_EQ(spline->keys[0].position.x, c.first);
    }

    // A single key has no neighbour to mirror. It gets a phantom key on both sides, in its own
    // place.
    SplinePtr lonely = makeSpline(VN_SPLINETYPE_BSPLINE, {{5, 0, 0}});
    VN_allDummy(lonely.get());
    EXPECT_EQ(placesX(lonely), (std::vector<float>{5, 5, 5}));
}

TEST(Spline, CopiesAreTheirOwn)
{
    SplinePtr spline = makeBezier();
    // The length is asked for before copying, so that the copy is taken from a curve that has
    // already been measured and must still start without a length table.
    VN_splineLength(spline.get());
    SplinePtr copy(VN_splineCopy(spline.get()));
    EXPECT_STRNE(copy->name, spline->name);
    EXPECT_EQ(copy->lengths, nullptr);

    spline->keys[1].position.x = 100;
    EXPECT_EQ(copy->keys[1].position.x, 4);
    // Transfers from the first curve to the second, so the copy takes over the 100 that it had not
    // seen before.
    VN_splineTransferPoints(spline.get(), copy.get());
    EXPECT_EQ(copy->keys[1].position.x, 100);
}

// ---- Values

TEST(SplineValue, RunsFromSegmentToSegmentWithoutAJump)
{
    for (const VN_SplineType type : types)
        for (const bool closed : {false, true}) {
            SplinePtr spline =
                type == VN_SPLINETYPE_BEZIER
                    ? makeBezier(closed)
                    : makeSpline(type, {{0, 0, 0}, {1, 0, 0}, {2, 1, 3}, {3, 5, 1}, {0, 4, 1}}, closed);
            const int segments = VN_splineNbSegment(spline.get());
            // Compares the end of a segment with the start of the next, 1e-5 before the joint and
            // exactly on it.
            for (int i = 1; i < segments; ++i)
                EXPECT_LT(apart(valueAt(spline, i - 1e-5f), valueAt(spline, i)), 1e-3);

            // Beyond its end, a closed curve goes round again, and an open one stays at its end.
            const float beyond = closed ? 0.25f : segments;
            // Five linear keys make 5 segments when closed, so 15.25 is the same as 0.25, and
            // -0.25 the same as 4.75. Open, they make 4, and 12.25 stays at 4.
            EXPECT_LT(apart(valueAt(spline, 3 * segments + 0.25f), valueAt(spline, beyond)), 1e-5);
            EXPECT_LT(apart(valueAt(spline, -0.25f), valueAt(spline, closed ? segments - 0.25f : 0)), 1e-5);
            if (closed) {
                EXPECT_LT(apart(valueAt(spline, segments - 1e-5f), valueAt(spline, 0)), 1e-3);
            }
        }
}

TEST(SplineValue, IsThatOfTheType)
{
    const std::vector<VN_Vector> keys = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 2, 0}};
    // The linear curve closes from key 3 to key 0, so 3.5 is halfway between (0, 2, 0) and the
    // origin. The B-spline starts at (key 0 + 4 * key 1 + key 2) / 6, which is (5/6, 1/6, 0). The
    // cardinal curve starts at key 1, so parameter 3 of the closed one is key 4, which is key 0
    // again.
    const struct {
        VN_SplineType type;
        bool closed;
        float u;
        VN_Vector value;
    } cases[] = {{VN_SPLINETYPE_LINEAR, false, 1.5f, {1, 0.5f, 0}},
                 {VN_SPLINETYPE_LINEAR, true, 3.5f, {0, 1, 0}},
                 {VN_SPLINETYPE_BSPLINE, false, 0, {5 / 6.0f, 1 / 6.0f, 0}},
                 {VN_SPLINETYPE_CARDINAL, false, 0, {1, 0, 0}},
                 {VN_SPLINETYPE_CARDINAL, false, 1, {1, 1, 0}},
                 {VN_SPLINETYPE_CARDINAL, true, 3, {0, 0, 0}}};
    for (const auto &c : cases)
        EXPECT_LT(apart(valueAt(makeSpline(c.type, keys, c.closed), c.u), c.value), 1e-6);

    // A straight segment ignores its handles.
    EXPECT_LT(apart(valueAt(makeBezier(), 1.5f), {4, 2, 1.5f}), 1e-6);
}

TEST(SplineValue, TangentAndAccelerationAreItsDerivatives)
{
    // A power of two, so 0.5 - h, 0.5 + h and the factors 32 and 4096 are exact in float. All
    // three samples stay inside the first segment, where no joint disturbs the differences.
    const float h = 1 / 64.0f;
    for (const VN_SplineType type : types) {
        SplinePtr spline = type == VN_SPLINETYPE_BEZIER
                               ? makeBezier()
                               : makeSpline(type, {{0, 0, 0}, {1, 0, 0}, {2, 1, 3}, {3, 5, 1}, {0, 4, 1}});
        const VN_Vector before = valueAt(spline, 0.5f - h), at = valueAt(spline, 0.5f),
                        after = valueAt(spline, 0.5f + h);
        VN_Vector tangent, acceleration;
        ASSERT_EQ(VN_splineTangent(spline.get(), 0.5f, &tangent), 1);
        ASSERT_EQ(VN_splineAcceleration(spline.get(), 0.5f, &acceleration), 1);
        EXPECT_LT(apart(tangent, (0.5f / h) * (after - before)), 0.01);
        // The factor 4096 also enlarges rounding errors in the values, hence the wider tolerance.
        EXPECT_LT(apart(acceleration, (1 / (h * h)) * (after - 2 * at + before)), 0.05);
    }
}

TEST(SplineValue, IsTheFirstKeyWithoutSegments)
{
    // A B-spline needs four keys for a segment. With two, the value falls back to the first key
    // and the tangent to 0, both still reported as success, but the acceleration is refused.
    SplinePtr spline = makeSpline(VN_SPLINETYPE_BSPLINE, {{3, 0, 0}, {4, 0, 0}});
    VN_Vector point, tangent = {1, 1, 1};
    EXPECT_EQ(VN_splineValue(spline.get(), 0.5f, &point), 1);
    EXPECT_EQ(point.x, 3);
    EXPECT_EQ(VN_splineTangent(spline.get(), 0.5f, &tangent), 1);
    EXPECT_EQ(tangent.x, 0);
    EXPECT_EQ(VN_splineAcceleration(spline.get(), 0.5f, &tangent), 0);

    // Without keys the call fails, yet it must still overwrite the 3 left in point.
    spline->nbKey = 0;
    EXPECT_EQ(VN_splineValue(spline.get(), 0.5f, &point), 0);
    EXPECT_EQ(point.x, 0);
}

TEST(SplineValue, BearsAnyParameter)
{
    // In float, a segment count such as 4 minus 1e-9 is 4 again, so wrapping a tiny negative
    // parameter can end up just past the last segment. The huge values don't fit an int, and
    // comparisons with NaN are false.
    const float wild[] = {-1e-9f, 1e30f, -1e30f, std::numeric_limits<float>::infinity(),
                          std::numeric_limits<float>::quiet_NaN()};
    for (const bool closed : {false, true}) {
        SplinePtr spline = makeBezier(closed);
        VN_Vector point;
        VN_Coordsys frame, *frames = nullptr;
        for (const float u : wild) {
            EXPECT_TRUE(std::isfinite(valueAt(spline, u).x));
            EXPECT_GE(VN_splineDistanceToFactor(spline.get(), u), 0);
            EXPECT_GE(VN_splineFactorToDistance(spline.get(), u), 0);
            VN_splineDistanceToValueFrenet(spline.get(), u, &point, &frames, &frame);
        }
        free(frames);
    }
}

TEST(SplineSegments, AreCountedByTypeAndLayout)
{
    // The plain count takes a Bezier key with its handles as one, so 4 open keys give 3 segments.
    // The expanded count takes handles as points of their own: 4 points give (4 - 1) / 3 = 1
    // segment, and 6 closed ones give 6 / 3 = 2.
    const struct {
        VN_SplineType type;
        int keys, closed, plain, expanded;
    } cases[] = {{VN_SPLINETYPE_LINEAR, 1, 0, 0, 0},  {VN_SPLINETYPE_LINEAR, 2, 1, 2, 2},
                 {VN_SPLINETYPE_BEZIER, 4, 0, 3, 1},  {VN_SPLINETYPE_BEZIER, 6, 1, 6, 2},
                 {VN_SPLINETYPE_BEZIER, 3, 0, 2, 0},  {VN_SPLINETYPE_BSPLINE, 3, 0, 0, 0},
                 {VN_SPLINETYPE_BSPLINE, 4, 0, 1, 1}, {VN_SPLINETYPE_CARDINAL, 4, 1, 4, 4}};
    for (const auto &c : cases) {
        // Counting needs only type, closed and nbKey, so this curve gets no keys at all.
        VN_Spline spline;
        VN_splineInit(&spline);
        spline.type = c.type;
        spline.closed = int16_t(c.closed);
        spline.nbKey = c.keys;
        EXPECT_EQ(VN_splineNbSegment(&spline), c.plain) << c.type << " " << c.keys;

        int segments, step;
        VN_splineNbSegmentStep(c.type, c.keys, c.closed, &segments, &step);
        EXPECT_EQ(segments, c.expanded) << c.type << " " << c.keys;
        // A Bezier segment moves on by three points, but where there is no segment the step is 1.
        EXPECT_EQ(step, c.type == VN_SPLINETYPE_BEZIER && segments ? 3 : 1);
    }
}

// ---- Lengths

TEST(SplineLength, OfAStraightLineIsExact)
{
    SplinePtr line = makeSpline(VN_SPLINETYPE_LINEAR, {{0, 0, 0}, {10, 0, 0}});
    EXPECT_EQ(VN_splineLength(line.get()), 10);
    EXPECT_EQ(VN_splineDistanceToFactor(line.get(), 2.5f), 0.25f);
    EXPECT_EQ(VN_splineFactorToDistance(line.get(), 0.25f), 2.5f);
    // Beyond the end of an open line the factor stays at its last parameter.
    EXPECT_EQ(VN_splineDistanceToFactor(line.get(), 13), 1);

    const VN_Vector further = {10, 10, 0};
    // The line has been measured already, so the new key must make the old length invalid: 10 + 10
    // = 20.
    VN_splineAddPoint(line.get(), 2, &further);
    EXPECT_EQ(VN_splineLength(line.get()), 20);
}

TEST(SplineLength, LeadsToTheParameterAndBack)
{
    for (const bool closed : {false, true}) {
        SplinePtr spline = makeBezier(closed);
        const float curveLength = VN_splineLength(spline.get());
        for (float distance = 0.1f; distance < curveLength; distance += 0.37f) {
            const float u = VN_splineDistanceToFactor(spline.get(), distance);
            EXPECT_NEAR(VN_splineFactorToDistance(spline.get(), u), distance, 1e-4);
        }
        // A negative distance on a closed curve is measured backwards from its start, so a quarter
        // back is three quarters forward.
        if (closed) {
            EXPECT_NEAR(VN_splineDistanceToFactor(spline.get(), -0.25f * curveLength),
                        VN_splineDistanceToFactor(spline.get(), 0.75f * curveLength), 1e-4);
        }
    }
}

TEST(SplineLength, IsNothingWhereAllKeysLieInOnePlace)
{
    // The length of 0 leaves nothing to divide a distance by, so the parameter must come out as 0
    // and not as NaN.
    SplinePtr spline =
        makeSpline(VN_SPLINETYPE_BSPLINE, std::vector<VN_Vector>(5, {1, 2, 3}), /*closed=*/true);
    EXPECT_EQ(VN_splineLength(spline.get()), 0);
    EXPECT_EQ(VN_splineDistanceToFactor(spline.get(), 5), 0);
}

// ---- Frames

static void expectFrame(const VN_Coordsys &frame)
{
    // The z axis needs no length check of its own: the cross product of two perpendicular unit
    // vectors has length 1. Comparing with it also fixes the handedness.
    EXPECT_NEAR(length(frame.xAxis), 1, 1e-4);
    EXPECT_NEAR(length(frame.yAxis), 1, 1e-4);
    EXPECT_NEAR(dot(frame.xAxis, frame.yAxis), 0, 1e-3);
    EXPECT_LT(apart(frame.zAxis, cross(frame.xAxis, frame.yAxis)), 1e-3);
}

TEST(SplineFrames, StandSquareAllAlongTheCurve)
{
    // The handles of the last curve lie in its keys, where its tangent is therefore 0.
    SplinePtr curves[] = {makeBezier(), makeBezier(true),
                          makeSpline(VN_SPLINETYPE_BEZIER, {{0, 0, 0}, {0, 3, 0}, {2, 3, 0}})};
    for (const SplinePtr &spline : curves) {
        VN_Coordsys *frames = nullptr;
        ASSERT_EQ(vn_splineUpdateFrenet(spline.get(), &frames), 1);
        // The table has lengthStep frames per segment and one more at the end, so last is a valid
        // index.
        const int last = spline->lengthStep * VN_splineNbSegment(spline.get());
        for (int i = 0; i <= last; i += 10)
            expectFrame(frames[i]);
        free(frames);
    }
}

TEST(SplineFrames, MeetWhereTheCurveCloses)
{
    // The curves start nearly along an axis. The sign of the twist must not depend on a rounded zero.
    for (const float lift : {0.0f, 1.0f, -2.0f}) {
        SplinePtr spline =
            makeSpline(VN_SPLINETYPE_CARDINAL,
                       {{0, 0, lift}, {4, 0, 0}, {5, 3, lift}, {2, 5, 1}, {-1, 3, -lift}}, /*closed=*/true);
        VN_Coordsys *frames = nullptr;
        ASSERT_EQ(vn_splineUpdateFrenet(spline.get(), &frames), 1);
        const int last = spline->lengthStep * VN_splineNbSegment(spline.get());
        // The last frame stands in the same place as the first, one round later. If their x axes
        // differed, anything swept along the curve would show a seam there.
        EXPECT_LT(apart(frames[last].xAxis, frames[0].xAxis), 1e-3) << lift;
        free(frames);
    }
}

TEST(SplineFrames, ACornerWhereTheCurveClosesIsNoTwist)
{
    SplinePtr belt =
        makeSpline(VN_SPLINETYPE_LINEAR, {{5, 0, 0}, {0, 0, -5}, {-5, 0, 0}, {0, 0, 5}}, /*closed=*/true);
    VN_Coordsys *frames = nullptr;
    ASSERT_EQ(vn_splineUpdateFrenet(belt.get(), &frames), 1);
    // All keys have y = 0, so a corner turns the frame about the y axis, which leaves the y of its
    // axes unchanged. A twist about the curve would alter it.
    for (int i = 1; i <= 4; ++i)
        EXPECT_NEAR(frames[i].xAxis.y, frames[0].xAxis.y, 1e-3) << "the belt lies flat";
    free(frames);
}

TEST(SplineFrames, RunOnStraightBeyondAnOpenCurve)
{
    SplinePtr line = makeSpline(VN_SPLINETYPE_LINEAR, {{0, 0, 0}, {0, 2, 0}, {3, 2, 0}});
    // The line is 2 + 3 = 5 long. Distance -1 goes back from the start against the first
    // direction, and 7 goes 2 past the end along x, from (3, 2, 0) to (5, 2, 0).
    const struct {
        float distance;
        VN_Vector point;
    } cases[] = {{-1, {0, -1, 0}}, {1, {0, 1, 0}}, {5, {3, 2, 0}}, {7, {5, 2, 0}}};

    VN_Coordsys *frames = nullptr, frame;
    for (const auto &c : cases) {
        VN_Vector point;
        VN_splineDistanceToValueFrenet(line.get(), c.distance, &point, &frames, &frame);
        EXPECT_LT(apart(point, c.point), 1e-5);
        expectFrame(frame);
    }
    free(frames);
}

TEST(Bezier, HandlesKeepTheirConstraint)
{
    // Key 1 is at (10, 0, 0). Symmetric mirrors the in-handle in it: 20 - 0 and 0 - 2. Aligned
    // keeps the length 3 of the out-handle and turns it along (10, -2, 0), whose length is
    // 10.198039, giving about (12.94, -0.59, 0).
    const struct {
        int constraint;
        VN_Vector other; // the out-handle after the in-handle was moved to (0, 2, 0)
        const char *guards;
    } cases[] = {{VN_HANDLES_FREE, {13, 0, 0}, "free"},
                 {VN_HANDLES_SYMMETRIC, {20, -2, 0}, "mirrored"},
                 {VN_HANDLES_ALIGNED,
                  {10 + 3 * 10 / 10.198039f, -3 * 2 / 10.198039f, 0},
                  "aligned, with its own length"}};
    for (const auto &c : cases) {
        SCOPED_TRACE(c.guards);
        SplinePtr spline = makeSpline(VN_SPLINETYPE_BEZIER, {{0, 0, 0}, {10, 0, 0}, {20, 0, 0}});
        spline->keys[1].constraint = int16_t(c.constraint);
        // Written directly, past the constraint, so that the two handles start with different
        // lengths.
        spline->keys[1].outHandle = {13, 0, 0};

        const VN_Vector handle = {0, 2, 0}, moved = {11, 1, 1};
        // Points are numbered three to a key: 3 is the in-handle of key 1, 4 the key itself, and 9
        // would belong to a fourth key.
        EXPECT_EQ(VN_bezierMovePoint(spline.get(), 3, &handle), 1);
        EXPECT_LT(apart(spline->keys[1].outHandle, c.other), 1e-4);

        EXPECT_EQ(VN_bezierMovePoint(spline.get(), 4, &moved), 1);
        VN_Vector in;
        VN_bezierGetPoint(spline.get(), 3, &in);
        // The key moved by (1, 1, 1), which takes the in-handle from (0, 2, 0) to (1, 3, 1).
        EXPECT_LT(apart(in, {1, 3, 1}), 1e-4) << "both handles go along";
        EXPECT_EQ(VN_bezierMovePoint(spline.get(), 9, &moved), 0);
    }
}
