// Curves through rows of points

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "core/geometry/fitting.h"
#include "core/system/vector_operators.h"
#include "tests/geometry/sample_spline.h"

static SplinePtr fit(const std::vector<VN_DblPnt> &points, double tolerance)
{
    SplinePtr result = makeSpline(VN_SPLINETYPE_BEZIER, {});
    VN_cBez = result.get();
    VN_fitBezCurve(points.data(), int(points.size()), tolerance);
    VN_cBez = nullptr;
    return result;
}

// The tolerance is a squared distance.
TEST(BezierFit, StaysNearItsPointsWithFewKeys)
{
    std::vector<VN_DblPnt> spiral;
    for (int i = 0; i <= 2000; ++i) {
        const double turn = i * 0.01;
        spiral.push_back({turn * std::cos(turn), turn * std::sin(turn), turn});
    }
    int former = int(spiral.size());
    for (const double tolerance : {1e-6, 1e-3, 1e-1, 4.0}) {
        SCOPED_TRACE(tolerance);
        const SplinePtr curve = fit(spiral, tolerance);
        EXPECT_LT(curve->nbKey, former);
        former = curve->nbKey;

        std::vector<VN_Dvector> samples;
        for (int i = 0; i <= 200 * VN_splineNbSegment(curve.get()); ++i)
            samples.push_back(toDouble(valueAt(curve, float(i) / 200)));
        for (size_t i = 0; i < spiral.size(); i += 37) {
            double nearest = 1e9;
            for (size_t s = 1; s < samples.size(); ++s) {
                const VN_Dvector leg = samples[s] - samples[s - 1], from = spiral[i] - samples[s - 1];
                const VN_Dvector way = from - std::clamp(dot(from, leg) / dot(leg, leg), 0.0, 1.0) * leg;
                nearest = std::min(nearest, dot(way, way));
            }
            EXPECT_LT(nearest, tolerance + 1e-9) << "point " << i;
        }
    }
}

TEST(BezierFit, PutsHandlesAtAThirdOfAStraightLine)
{
    const SplinePtr line = fit({{0, 0, 0}, {3, 0, 0}}, 0.01);
    ASSERT_EQ(2, line->nbKey);
    const VN_Vector expected[] = {{-1, 0, 0}, {0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}, {4, 0, 0}};
    for (int i = 0; i < 6; ++i) {
        VN_Vector point;
        VN_bezierGetPoint(line.get(), i, &point);
        EXPECT_LT(apart(point, expected[i]), 1e-5) << i;
    }
    EXPECT_EQ(2, fit({{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}, {4, 0, 0}}, 0.01)->nbKey);
    EXPECT_EQ(2, fit({{1, 1, 1}, {1, 1, 1}, {1, 1, 1}}, 0.01)->nbKey) << "all in one place";
}

TEST(BezierFit, KeepsTheCornersOfACurve)
{
    const struct {
        Loop positions;
        bool closed;
        int keys;
    } cases[] = {{{{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {2, 1, 0}, {2, 2, 0}}, false, 3},
                 {{{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}}, true, 4}};
    for (const auto &c : cases) {
        const SplinePtr curve = makeSpline(VN_SPLINETYPE_LINEAR, c.positions, c.closed);
        const SplinePtr fitted(VN_fitCurve(curve.get(), 1.007, 0.01));
        ASSERT_NE(nullptr, fitted);
        EXPECT_EQ(c.keys, fitted->nbKey);
        EXPECT_EQ(c.closed, fitted->closed != 0);
        EXPECT_EQ(1, fitted->keys[1].constraint) << "handles of a corner are free";
    }
    VN_cBez = nullptr;
}
