/*
 * Closing and opening of NURBS curves, and of surfaces along V, is checked by changing a copy and
 * measuring how far it strays from the untouched original. The close functions toggle: the same
 * call closes an open direction and opens a closed one, so several tests go there and back and
 * demand the first shape again. farthest does the measuring, with an offset where the copy begins
 * elsewhere on the original. Random layouts come from generators with fixed seeds, so a failing
 * number can be run again, and those loops stop at the first failure.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>
#include <string>

#include "core/deform/point_remap.h"
#include "core/system/vector_operators.h"
#include "tests/geometry/sample_nurbs.h"

// The largest distance between `b` and the part of `a` that begins at `offset` and is as long as `b`.
static double farthest(const __VN_NurbsCrv *a, double offset, const __VN_NurbsCrv *b)
{
    double largest = 0;
    for (const double u : along(b->dir, 30)) {
        // Both ranges are lined up at their starts, since the two directions may count from
        // different values.
        double uOfA = a->dir.start + offset + u - b->dir.start;
        // One period is taken off, once. With `a` closed from 0 to 5, an offset of 3 and `b` from
        // 0 to 4, u = 4 gives 7 and then 2. A value right at the end stays there.
        if (a->dir.closed && uOfA > a->dir.end)
            uOfA -= a->dir.end - a->dir.start;
        largest = std::max(largest, length(VN_nurbsCrvValue(a, uOfA) - VN_nurbsCrvValue(b, u)));
    }
    return largest;
}

// The offset moves along V alone. U is only lined up by its start and never wrapped, so both
// surfaces need U ranges of the same length.
static double farthest(const VN_NurbsSrf *a, double offset, const VN_NurbsSrf *b)
{
    double largest = 0;
    for (const double u : along(b->uDir, 6))
        for (const double v : along(b->vDir, 12)) {
            double vOfA = a->vDir.start + offset + v - b->vDir.start;
            if (a->vDir.closed && vOfA > a->vDir.end)
                vOfA -= a->vDir.end - a->vDir.start;
            const double uOfA = a->uDir.start + u - b->uDir.start;
            largest = std::max(largest, length(VN_nurbsSrfValue(a, uOfA, vOfA) - VN_nurbsSrfValue(b, u, v)));
        }
    return largest;
}

// A closed direction may begin at any of its knots, and so also among equal ones.
static Layout randomLayout(std::mt19937 &random, bool closed)
{
    // Draws until one is closed or open as asked. The rejected layouts use up random numbers too,
    // but in the same way on each run.
    for (;;) {
        Layout layout = randomLayout(random);
        if (bool(layout.closed) != closed)
            continue;
        std::vector<double> &knots = layout.knots;
        const double period = knots.back() - knots.front();
        // Each turn moves the seam on by one knot and keeps the period: {0, 0, 1, 2, 3} becomes
        // {0, 1, 2, 3, 3}, then {1, 2, 3, 3, 4}. The erasing must come first, because the knot to
        // repeat one period later is the new first one.
        for (auto turns = closed ? random() % knots.size() : 0; turns > 0; --turns) {
            knots.erase(knots.begin());
            knots.push_back(knots.front() + period);
        }
        return layout;
    }
}

TEST(NurbsClose, AStraightPieceClosesACurveAndGoesAgain)
{
    std::mt19937 random(3);
    for (int i = 0; i < 500 && !::testing::Test::HasFailure(); ++i) {
        const Layout layout = randomLayout(random, /*closed=*/false);
        SCOPED_TRACE("curve " + std::to_string(i) + " order " + std::to_string(layout.order));
        const CurvePtr before = makeCurve(layout, /*rational=*/true), curve(VN_nurbsCrvCopy(before.get()));

        VN_nurbsCrvClose(curve.get(), VN_CLOSE_LINEAR);
        ASSERT_TRUE(curve->dir.closed && vn_nurbsDirValid(&curve->dir));
        // A straight piece of degree order - 1 has order - 2 control points between its ends.
        // Order 4 with 5 points thus becomes 7, while order 2 needs no more.
        EXPECT_EQ(curve->dir.noPoints, layout.points + layout.order - 2);
        EXPECT_LT(farthest(curve.get(), 0, before.get()), 1e-8);

        const VN_Dvector end = VN_nurbsCrvValue(before.get(), before->dir.end);
        const VN_Dvector offset = VN_nurbsCrvValue(before.get(), before->dir.start) - end;
        // The knot before the last is where the old curve ends and the straight piece begins.
        const double joint = curve->dir.knots[curve->dir.noKnots - 2];
        for (const double fraction : {0.2, 0.5, 0.9}) {
            const VN_Dvector point =
                VN_nurbsCrvValue(curve.get(), joint + fraction * (curve->dir.end - joint)) - end;
            // The projection onto the gap says how far along it the point is. It needn't equal
            // `fraction`, so only its bounds are checked, and then that the point doesn't leave
            // the line. The two ends must differ, or this divides by zero.
            const double fractionOfGap = dot(point, offset) / dot(offset, offset);
            EXPECT_GT(fractionOfGap, 0);
            EXPECT_LT(fractionOfGap, 1);
            expectNear(point, offset * fractionOfGap, 1e-8);
        }

        // Opening takes order - 2 points away and must leave at least `order` of them. As closing
        // has just added order - 2, this skips layouts with fewer points than their order.
        if (curve->dir.noPoints < 2 * layout.order - 2)
            continue;
        VN_nurbsCrvClose(curve.get(), VN_CLOSE_LINEAR);
        ASSERT_TRUE(!curve->dir.closed && vn_nurbsDirValid(&curve->dir));
        EXPECT_EQ(curve->dir.noPoints, layout.points);
        EXPECT_LT(farthest(curve.get(), 0, before.get()), 1e-8);
    }
}

TEST(NurbsClose, LinearOpeningNeedsPointsToTakeAway)
{
    const struct {
        // The least is 2 * order - 2: `order` points that remain and order - 2 that go.
        int order, least;
    } cases[] = {{3, 4}, {4, 6}, {5, 8}};
    for (const auto &c : cases) {
        const CurvePtr tooShort = makeCurve({c.order, c.least - 1, 1, {}});
        // The refusal is reported on stderr, so only this one call is captured.
        testing::internal::CaptureStderr();
        VN_nurbsCrvClose(tooShort.get(), VN_CLOSE_LINEAR);
        const std::string message = testing::internal::GetCapturedStderr();
        EXPECT_TRUE(tooShort->dir.closed);
        EXPECT_EQ(tooShort->dir.noPoints, c.least - 1);
        EXPECT_NE(message.find("at least " + std::to_string(c.least) + " points"), std::string::npos)
            << message;

        std::vector<int32_t> map(c.least);
        for (int i = 0; i < c.least; ++i)
            map[i] = i;
        const CurvePtr enough = makeCurve({c.order, c.least, 1, {}});
        // The call writes through this global to where each point went, so the map needs an entry
        // for each point. It is reset right after, before the vector goes out of scope.
        VN_gblIndex = map.data();
        VN_nurbsCrvClose(enough.get(), VN_CLOSE_LINEAR);
        VN_gblIndex = nullptr;
        EXPECT_FALSE(enough->dir.closed);
        // For order 4 with six points, two entries become -1, the last among them, while entry 3
        // still maps to itself.
        EXPECT_EQ(std::count(map.begin(), map.end(), -1), c.order - 2);
        EXPECT_EQ(map[c.order - 1], c.order - 1);
        EXPECT_EQ(map.back(), -1);
    }
}

// The number of spans that have a length. Equal knots leave none between them.
static int spansOf(const VN_NurbsDir &dir)
{
    int count = 0;
    // {0, 0, 1, 2, 3} has four steps but three spans. The tolerance keeps rounding from making a
    // span out of equal knots.
    for (int i = 1; i < dir.noKnots; ++i)
        count += dir.knots[i] - dir.knots[i - 1] > 1e-9;
    return count;
}

TEST(NurbsClose, SmoothOpeningKeepsTheShapeOfWhatRemains)
{
    std::mt19937 random(5);
    for (int i = 0; i < 500 && !::testing::Test::HasFailure(); ++i) {
        const Layout layout = randomLayout(random, /*closed=*/true);
        SCOPED_TRACE("curve " + std::to_string(i) + " order " + std::to_string(layout.order));
        const CurvePtr before = makeCurve(layout, /*rational=*/true), curve(VN_nurbsCrvCopy(before.get()));
        VN_nurbsCrvClose(curve.get(), VN_CLOSE_SMOOTH);
        ASSERT_TRUE(!curve->dir.closed && vn_nurbsDirValid(&curve->dir));
        EXPECT_EQ(curve->dir.start, 0);
        const std::vector<double> knots = knotsOf(before->dir);
        // The gap may be cut at any knot, so each is tried as the place where the opened curve
        // begins on the closed one. One match is enough.
        EXPECT_TRUE(std::any_of(knots.begin(), knots.end(), [&](double knot) {
            return farthest(before.get(), knot - before->dir.start, curve.get()) < 1e-8;
        }));
        // Order - 1 spans are lost: order 4 with seven spans keeps four.
        if (spansOf(before->dir) >= layout.order) { // or a part remains on the other side of the seam
            EXPECT_EQ(spansOf(curve->dir), spansOf(before->dir) - layout.order + 1) << "the gap";
        }
    }
}

TEST(NurbsClose, ControlPointsStayInTheNormalMode)
{
    const CurvePtr even = makeCurve({4, 7, 1, {0, 1, 2, 3, 4, 5, 6, 7}});
    even->uniformity = VN_KNOTS_NON_UNIFORM;
    VN_nurbsCrvClose(even.get(), VN_CLOSE_NORMAL);
    // The seven points stay and three of the seven spans go. The ends are clamped by repeating
    // them order - 1 times, three here.
    EXPECT_EQ(knotsOf(even->dir), (std::vector<double>{0, 0, 0, 1, 2, 3, 4, 4, 4}));

    for (const int uniformity : {VN_KNOTS_UNIFORM, VN_KNOTS_OPEN_UNIFORM, VN_KNOTS_NON_UNIFORM,
                                 VN_KNOTS_CHORD_LENGTH, VN_KNOTS_CENTRIPETAL})
        for (const int order : {2, 3, 4, 7}) {
            SCOPED_TRACE("uniformity " + std::to_string(uniformity) + " order " + std::to_string(order));
            const CurvePtr before = makeCurve({order, 9, 0, {}}, /*rational=*/true);
            before->uniformity = uniformity;
            // This comes before the copy, so that both curves start out with the same knots.
            VN_knotsCrvReparametrization(before.get());
            const CurvePtr curve(VN_nurbsCrvCopy(before.get()));
            VN_nurbsCrvClose(curve.get(), VN_CLOSE_NORMAL);
            EXPECT_TRUE(curve->dir.closed && vn_nurbsDirValid(&curve->dir));
            EXPECT_EQ(curve->dir.noPoints, 9);
            VN_nurbsCrvClose(curve.get(), VN_CLOSE_NORMAL);
            EXPECT_TRUE(!curve->dir.closed && vn_nurbsDirValid(&curve->dir));
            EXPECT_LT(farthest(curve.get(), 0, before.get()), 1e-8);
        }
}

TEST(NurbsClose, SurfacesCloseAlongV)
{
    std::mt19937 random(9);
    for (int i = 0; i < 150 && !::testing::Test::HasFailure(); ++i) {
        SCOPED_TRACE("surface " + std::to_string(i));
        const Layout u = randomLayout(random, i % 2), open = randomLayout(random, /*closed=*/false);
        const SurfacePtr before = makeSurface(u, open, /*rational=*/true), srf(VN_nurbsSrfCopy(before.get()));
        VN_nurbsSrfClose(srf.get(), VN_CLOSE_LINEAR);
        ASSERT_TRUE(srf->vDir.closed && vn_nurbsDirValid(&srf->vDir));
        ASSERT_EQ(srf->noPoints, u.points * (open.points + open.order - 2));
        EXPECT_LT(farthest(srf.get(), 0, before.get()), 1e-8);
        // The same condition as for curves: with fewer points than the order, linear opening would
        // be refused.
        if (open.points >= open.order) {
            VN_nurbsSrfClose(srf.get(), VN_CLOSE_LINEAR);
            ASSERT_EQ(srf->noPoints, u.points * open.points);
            EXPECT_LT(farthest(srf.get(), 0, before.get()), 1e-8);
        }

        const SurfacePtr plain = makeSurface(u, {open.order, open.points, 0, {}}, /*rational=*/true);
        plain->uniformity = VN_KNOTS_NON_UNIFORM;
        const SurfacePtr copy(VN_nurbsSrfCopy(plain.get()));
        VN_nurbsSrfClose(copy.get(), VN_CLOSE_NORMAL);
        ASSERT_TRUE(copy->vDir.closed && vn_nurbsDirValid(&copy->vDir));
        VN_nurbsSrfClose(copy.get(), VN_CLOSE_NORMAL);
        EXPECT_LT(farthest(copy.get(), 0, plain.get()), 1e-8);

        const SurfacePtr ring = makeSurface(u, randomLayout(random, /*closed=*/true), /*rational=*/true);
        const SurfacePtr rest(VN_nurbsSrfCopy(ring.get()));
        VN_nurbsSrfClose(rest.get(), VN_CLOSE_SMOOTH);
        ASSERT_TRUE(!rest->vDir.closed && vn_nurbsDirValid(&rest->vDir));
        const std::vector<double> knots = knotsOf(ring->vDir);
        EXPECT_TRUE(std::any_of(knots.begin(), knots.end(), [&](double knot) {
            return farthest(ring.get(), knot - ring->vDir.start, rest.get()) < 1e-8;
        }));
    }
}
