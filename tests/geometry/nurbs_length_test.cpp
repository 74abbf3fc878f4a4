// Distances along NURBS curves, and inserting and removing control points.

#include <gtest/gtest.h>

#include <cmath>
#include <stdlib.h>

#include "core/deform/point_remap.h"
#include "core/geometry/spline.h"
#include "core/system/vector_operators.h"
#include "tests/geometry/sample_nurbs.h"

// Checks the conversion between parameters and distances along a curve, the frames found at a
// distance, and the insertion and removal of control points. Most tests go through these layouts,
// which give order, number of points, closedness and knots, and cover uneven, repeated and
// unclamped knots. An open layout lists points + order - 2 knots and a closed one points + 1; an
// empty list leaves the knots to makeCurve(). Lengths are compared with sums of short chords, so
// the expected values don't depend on the functions under test.
static const std::vector<Layout> layouts = {
    {2, 5, 0, {}},
    {3, 6, 0, {0, 0, 1, 1.5, 2, 4, 4}},
    {4, 8, 0, {2, 2, 2, 3, 3, 4, 4.5, 5, 5, 5}},
    {4, 7, 1, {1, 2, 4, 5, 5.5, 6, 8, 9}},
    {5, 8, 0, {0, 0, 0, 0, 1, 2, 4, 5, 5, 5, 5}},
};

TEST(NurbsLength, DistancesAndParametersBelongTogether)
{
    for (const Layout &layout : layouts) {
        SCOPED_TRACE("order " + std::to_string(layout.order) + (layout.closed ? " closed" : ""));
        CurvePtr curve = makeCurve(layout, /*rational=*/true);
        const std::vector<double> fine = along(curve->dir, 20000);
        // walked[i] is the distance from the start to fine[i], so both lists must keep the same
        // indices.
        std::vector<double> walked = {0};
        for (size_t i = 1; i < fine.size(); ++i)
            walked.push_back(walked.back() + length(VN_nurbsCrvValue(curve.get(), fine[i]) -
                                                    VN_nurbsCrvValue(curve.get(), fine[i - 1])));
        const double curveLength = VN_nurbsCurveLength(curve.get());
        // Chords cut the bends and come out slightly short, hence a relative tolerance.
        ASSERT_NEAR(curveLength, walked.back(), 1e-4 * curveLength);

        // Takes about 33 places spread over the curve, as measuring at all 20000 would be slow.
        for (size_t i = 0; i < fine.size(); i += 613) {
            EXPECT_NEAR(VN_nurbsFactorToDistance(curve.get(), fine[i]), walked[i], 1e-3 * curveLength);
            // Goes from a distance to a parameter and back. Comparing distances rather than
            // parameters keeps the check fair where the curve moves slowly and a small error in
            // length means a large one in the parameter.
            EXPECT_NEAR(
                VN_nurbsFactorToDistance(curve.get(), VN_nurbsDistanceToFactor(curve.get(), walked[i])),
                walked[i], 1e-3 * curveLength);
        }

        // Beyond the end, an open curve stays at its end, and a closed one goes round again.
        const double beyond = VN_nurbsDistanceToFactor(curve.get(), curveLength * 1.25);
        EXPECT_NEAR(
            beyond,
            layout.closed ? VN_nurbsDistanceToFactor(curve.get(), curveLength * 0.25) : curve->dir.end, 1e-9);
    }
}

// Models must follow a path in the same way in a tiny scene and in a large one.
TEST(NurbsLength, FramesMoveAlongCurvesOfAnySize)
{
    const auto frameHalfway = [](double size, VN_Vector *position) {
        CurvePtr curve = makeCurve(layouts[2]);
        for (int i = 0; i < curve->dir.noPoints; ++i) {
            VN_NurbsPoint &point = curve->points[i];
            // Scaling the coordinates but not the weight scales the curve about the origin and
            // leaves its shape alone.
            point = {point.x * size, point.y * size, point.z * size, point.w, point.flags};
        }
        // Only the first name is a pointer. The call may allocate the array behind it, which has
        // to be released with free() below.
        VN_Coordsys *frames = nullptr, frame;
        int count = 0;
        const double half = VN_nurbsCurveLength(curve.get()) / 2;
        VN_nurbsDistanceToValueFrenet(curve.get(), float(half), position, &frames, &count, &frame);
        free(frames);
        return frame;
    };
    VN_Vector large, tiny;
    const VN_Coordsys wanted = frameHalfway(1, &large), frame = frameHalfway(1e-6, &tiny);
    // The tiny position is brought back to full size first, and may then differ by a thousandth.
    EXPECT_LT(length(tiny * 1e6f - large), 1e-3f * length(large));
    // For axes of length 1, this allows an angle of about 2.5 degrees.
    EXPECT_GT(dot(frame.yAxis, wanted.yAxis), 0.999f);
    EXPECT_GT(dot(frame.xAxis, wanted.xAxis), 0.999f);
}

TEST(NurbsLength, CurvesThatCannotBeMeasuredHaveNone)
{
    CurvePtr empty(VN_nurbsCrvAllocate());
    EXPECT_EQ(VN_nurbsCurveLength(empty.get()), 0);
    EXPECT_EQ(VN_nurbsFactorToDistance(empty.get(), 1), 0);

    CurvePtr point = makeCurve({4, 4, 0, {2, 2, 2, 3, 3, 3}});
    // With all points in one place the length is 0, and no distance can be turned into a share of
    // it. Any distance, such as 7, then gives the start of the range, here 2.
    for (int i = 1; i < 4; ++i)
        point->points[i] = point->points[0];
    EXPECT_EQ(VN_nurbsCurveLength(point.get()), 0);
    EXPECT_EQ(VN_nurbsDistanceToFactor(point.get(), 7), 2);
}

TEST(NurbsPoints, EnterAndLeaveWithValidKnots)
{
    for (const Layout &layout : layouts)
        for (int uniformity = VN_KNOTS_UNIFORM; uniformity <= VN_KNOTS_CENTRIPETAL; ++uniformity)
            for (int index = 0; index <= layout.points; ++index) {
                SCOPED_TRACE("order " + std::to_string(layout.order) + (layout.closed ? " closed" : "") +
                             ", parametrisation " + std::to_string(uniformity) + ", place " +
                             std::to_string(index));
                CurvePtr curve = makeCurve(layout, /*rational=*/true);
                // The copy is taken before anything changes and serves both comparisons below.
                const CurvePtr before(VN_nurbsCrvCopy(curve.get()));
                curve->uniformity = uniformity;
                const double u = curve->dir.start + 0.3 * (curve->dir.end - curve->dir.start);

                std::vector<int32_t> map(layout.points);
                for (int i = 0; i < layout.points; ++i)
                    map[i] = i;
                // While this global is set, adding a point writes the new index of each old point
                // into the map. It is cleared right after the call because the map ends with this
                // round of the loop.
                VN_gblIndex = map.data();
                VN_nurbsCrvAddPoint(curve.get(), index, u, 1, 2, 3, 2);
                VN_gblIndex = nullptr;

                ASSERT_EQ(curve->dir.noPoints, layout.points + 1);
                EXPECT_TRUE(vn_nurbsDirValid(&curve->dir));
                // The coordinates are stored multiplied by the weight: 2 * 2 = 4.
                EXPECT_EQ(curve->points[index].y, 4);
                for (int i = 0; i < layout.points; ++i) {
                    // With index 2, the old points 0 1 2 3 4 move to 0 1 3 4 5.
                    EXPECT_EQ(map[i], i + (i >= index));
                    EXPECT_EQ(curve->points[map[i]].x, before->points[i].x);
                }

                // Removing the new point must bring the old ones back to their places. The knots
                // need only be valid, not the same as before.
                VN_nurbsCrvDeletePoint(curve.get(), index);
                EXPECT_TRUE(vn_nurbsDirValid(&curve->dir));
                for (int i = 0; i < layout.points; ++i)
                    EXPECT_EQ(curve->points[i].x, before->points[i].x);
            }
}

// A new point on the curve is inserted between the control points that are nearest there.
TEST(NurbsPoints, AHitChoosesTheNearestPlace)
{
    CurvePtr curve = makeCurve({4, 8, 0, {0, 0, 0, 1, 2, 3, 4, 5, 5, 5}});
    int former = 0;
    for (double u : {0.01, 0.9, 1.6, 2.4, 3.3, 4.1, 4.99}) {
        int index = -1;
        ASSERT_EQ(VN_nurbsCrvIndexHit(curve.get(), &index, &u, VN_HIT_BY_PARAMETER), 1);
        // The parameters rise, so the places may not go back. They stay within 1 to 7, which means
        // between two of the eight points and never outside them.
        EXPECT_GE(index, former);
        EXPECT_LE(index, 7);
        EXPECT_GE(index, 1);
        former = index;
    }

    // The knot 1 already occurs twice, the most that order 3 allows inside a curve. Another one
    // would tear the curve apart, so nothing is hit.
    CurvePtr corner = makeCurve({3, 5, 0, {0, 0, 1, 1, 2, 2}});
    double u = 1;
    int index = -1;
    EXPECT_EQ(VN_nurbsCrvIndexHit(corner.get(), &index, &u, VN_HIT_BY_PARAMETER), 0)
        << "no room for one more knot there";
}
