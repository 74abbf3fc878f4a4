/*
 * Checks the conversion of splines to polylines and beziers, the removal of needless keys, the
 * reversal and the transformation. Most tests compare the result with the former curve by its
 * values at the same or mirrored parameters, so they don't depend on how the keys were computed.
 * distanceFrom serves where a polyline has other parameters than its curve.
 */
#include <algorithm>
#include <gtest/gtest.h>

#include "core/deform/point_remap.h"
#include "core/geometry/point_flag.h"
#include "core/system/vector_operators.h"
#include "tests/geometry/sample_spline.h"

static const Loop bent = {{0, 0, 0}, {1, 0, 0}, {2, 1, 3}, {3, 5, 1}, {0, 4, 1}, {-2, 3, 0}};

static SplinePtr makeAny(VN_SplineType type, bool closed)
{
    // The places in `bent` come without handles, so a bezier through them would consist of
    // straight lines only.
    return type == VN_SPLINETYPE_BEZIER ? makeBezier(closed) : makeSpline(type, bent, closed);
}

TEST(SplineToLinear, TakesSoManyStepsOfEachSegment)
{
    // The outer keys of an open cardinal spline only shape it, so 6 keys make 3 segments and 3 *
    // 10 + 1 = 31 keys of the line. Closed, there are 6 segments and 60 keys. 0 steps count as one
    // for each segment, and -1 takes the spline's own step: 3 * 7 + 1 = 22.
    const struct {
        bool closed;
        int steps, keys;
    } cases[] = {{false, 10, 31}, {true, 10, 60}, {false, 0, 4}, {false, -1, 22}};
    for (const auto &c : cases) {
        SplinePtr spline = makeSpline(VN_SPLINETYPE_CARDINAL, bent, c.closed);
        spline->step = 7;
        SplinePtr line(VN_splineConvertToLinear(spline.get(), /*bySteps=*/1, c.steps, /*tolerance=*/0));
        ASSERT_EQ(line->nbKey, c.keys);
        // A closed line begins one step along the curve, at u = 0.1, and its last key lies at the
        // start of the curve.
        EXPECT_LT(apart(line->keys[c.keys - 1].position, valueAt(spline, c.closed ? 0 : 3)), 1e-4);
        EXPECT_LT(apart(line->keys[0].position, valueAt(spline, c.closed ? 0.1f : 0)), 1e-4);
    }
}

// The largest distance of the curve from the polyline
static float distanceFrom(const SplinePtr &spline, const SplinePtr &line)
{
    float farthest = 0;
    const int sides = VN_splineNbSegment(line.get());
    for (float u = 0; u <= VN_splineNbSegment(spline.get()); u += 0.01f) {
        const VN_Vector point = valueAt(spline, u);
        float nearest = 1e9f;
        for (int i = 0; i < sides; ++i) {
            const VN_Vector a = line->keys[i].position, side = line->keys[(i + 1) % line->nbKey].position - a;
            // The clamp keeps the nearest point on the side. For a side from (0, 0, 0) to (4, 0,
            // 0) and the point (5, 3, 0), 20 / 16 = 1.25 becomes 1, so the distance is taken from
            // the end (4, 0, 0).
            const float along = std::clamp(dot(point - a, side) / dot(side, side), 0.0f, 1.0f);
            nearest = std::min(nearest, apart(point, a + along * side));
        }
        farthest = std::max(farthest, nearest);
    }
    return farthest;
}

TEST(SplineToLinear, StaysWithinTheToleranceWithFewKeys)
{
    for (const bool closed : {false, true})
        for (const VN_SplineType type :
             {VN_SPLINETYPE_BEZIER, VN_SPLINETYPE_BSPLINE, VN_SPLINETYPE_CARDINAL}) {
            SplinePtr spline = makeAny(type, closed);
            // The tolerance is negative here, and its size alone is expected to count. The limit
            // on the keys below keeps a conversion from passing just by taking very many.
            SplinePtr line(VN_splineConvertToLinear(spline.get(), /*bySteps=*/0, /*steps=*/0, -0.05f));
            EXPECT_LT(distanceFrom(spline, line), 0.051f) << type << closed;
            EXPECT_LT(line->nbKey, 70);
        }

    // The curve turns back beyond its middle key, and the line must follow it there.
    const SplinePtr hairpin =
        makeSpline(VN_SPLINETYPE_CARDINAL, {{0, 0, 0}, {0, 0, 0}, {5, 0.01f, 0}, {0, 0.02f, 0}, {0, 0, 0}});
    // The curve starts and ends within 0.02 of the same place but reaches x = 5 in between, so a
    // line that only joined its ends would be about 5 away.
    const SplinePtr turned(VN_splineConvertToLinear(hairpin.get(), /*bySteps=*/0, /*steps=*/0, 0.01f));
    EXPECT_LT(distanceFrom(hairpin, turned), 0.011f);

    SplinePtr straight = makeSpline(VN_SPLINETYPE_BEZIER, {{0, 0, 0}, {5, 0, 0}});
    // The handles lie in the keys and the curve is straight, so even a tolerance of 0 needs no key
    // in between.
    EXPECT_EQ(SplinePtr(VN_splineConvertToLinear(straight.get(), /*bySteps=*/0, /*steps=*/0, 0))->nbKey, 2);
}

TEST(SplineToBezier, IsTheSameCurve)
{
    for (const bool closed : {false, true})
        for (const VN_SplineType type :
             {VN_SPLINETYPE_LINEAR, VN_SPLINETYPE_BSPLINE, VN_SPLINETYPE_CARDINAL}) {
            SplinePtr spline = makeAny(type, closed);
            SplinePtr bezier(VN_splineConvertToBezier(spline.get()));
            const int segments = VN_splineNbSegment(spline.get());
            ASSERT_EQ(VN_splineNbSegment(bezier.get()), segments);
            for (float u = 0; u < segments; u += 0.13f)
                EXPECT_LT(apart(valueAt(bezier, u), valueAt(spline, u)), 1e-4) << type << closed;
        }

    // With two keys a B-spline has no segment, so there is nothing to convert.
    SplinePtr phantomsOnly = makeSpline(VN_SPLINETYPE_BSPLINE, {{0, 0, 0}, {5, 0, 0}});
    EXPECT_EQ(VN_splineConvertToBezier(phantomsOnly.get()), nullptr);
}

TEST(SplineCleanup, DropsKeysOnStraightLines)
{
    // A closed line is also checked across its seam: in the second case the first key lies between
    // the last and the second, in the third case the last key lies between its neighbours. The
    // same keys as in the second case all stay when the line is open. The last case lies on one
    // straight line, but a closed line keeps at least 3 keys.
    const struct {
        bool closed;
        Loop keys;
        int left;
    } cases[] = {{false, {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {2, 1, 0}}, 3},
                 {true, {{1, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}, {0, 0, 0}}, 4},
                 {true, {{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}, {0, 1, 0}}, 4},
                 {false, {{1, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}, {0, 0, 0}}, 5},
                 {true, {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}, {4, 0, 0}}, 3}};
    for (const auto &c : cases) {
        SplinePtr line = makeSpline(VN_SPLINETYPE_LINEAR, c.keys, c.closed);
        line->keys[2].flags = VN_POINT_TAGGED; // the user's tag must not count as a mark for removal
        VN_splineCleanup(line.get());
        EXPECT_EQ(line->nbKey, c.left);
    }
}

TEST(SplineInverse, RunsTheSameCurveBackwards)
{
    for (const bool closed : {false, true}) {
        SplinePtr spline = makeBezier(closed), former = makeBezier(closed);
        std::vector<int32_t> map(4);
        // While VN_gblIndex points to a table, the call enters the new number of each former key.
        // It is reset before the second reversal, so that one leaves the map alone.
        VN_gblIndex = map.data();
        VN_splineInverse(spline.get());
        VN_gblIndex = nullptr;
        EXPECT_EQ(map, (std::vector<int32_t>{3, 2, 1, 0}));

        for (float u = 0; u <= 3; u += 0.2f)
            EXPECT_LT(apart(valueAt(spline, u), valueAt(former, 3 - u)), 1e-5) << u;
        // The straight segment between keys 2 and 3 lies between keys 1 and 0 after one reversal,
        // so its mark has to move to key 0. The second reversal must bring it back to key 2.
        VN_splineInverse(spline.get());
        EXPECT_EQ(spline->keys[2].segment, VN_SEGMENT_STRAIGHT);
    }
}

TEST(SplineTransform, TakesTheHandlesOfABezierAlong)
{
    // Points are multiplied as rows, so the last row holds the move.
    const float move[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {1, 2, 3, 1}};
    SplinePtr spline = makeBezier(), former = makeBezier();
    VN_splineMultiplyDefinition(spline.get(), move);
    // The values between the keys show whether the handles have moved; at whole u the keys alone
    // would be enough.
    for (float u = 0; u <= 3; u += 0.2f)
        EXPECT_LT(apart(valueAt(spline, u), valueAt(former, u) + VN_Vector{1, 2, 3}), 1e-5);
}
