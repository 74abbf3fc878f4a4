/*
 * Checks that refining the knots and raising the degree change how a curve or surface is stored
 * but not its shape. Random layouts give a source, a copy of it or a new record is refined, and
 * two helpers compare both by value, since the control points differ. Knot lists that are no
 * refinement must be refused without changing the curve, and the knots after raising the degree
 * are compared with lists worked out by hand.
 */
#include "core/geometry/nurbs/nurbs_refine.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>

#include "tests/geometry/sample_nurbs.h"

// a is the result and b the reference, whose range supplies the parameters. A failed ASSERT leaves
// only this helper, so the random loops ask HasFailure() before the next shape.
static void expectSameCurve(const __VN_NurbsCrv *a, const __VN_NurbsCrv *b)
{
    ASSERT_TRUE(vn_nurbsDirValid(&a->dir));
    EXPECT_EQ(a->dir.start, b->dir.start);
    EXPECT_EQ(a->dir.end, b->dir.end);
    for (const double u : along(b->dir, 40))
        expectNear(VN_nurbsCrvValue(a, u), VN_nurbsCrvValue(b, u), 1e-8);
}

// With exchanged set, a has b's U as its V, so it is read at (v, u) for b's (u, v).
static void expectSameSurface(const VN_NurbsSrf *a, const VN_NurbsSrf *b, bool exchanged = false)
{
    ASSERT_TRUE(vn_nurbsDirValid(&a->uDir) && vn_nurbsDirValid(&a->vDir));
    ASSERT_EQ(a->noPoints, a->uDir.noPoints * a->vDir.noPoints);
    for (const double u : along(b->uDir, 9))
        for (const double v : along(b->vDir, 9))
            expectNear(exchanged ? VN_nurbsSrfValue(a, v, u) : VN_nurbsSrfValue(a, u, v),
                       VN_nurbsSrfValue(b, u, v), 1e-8);
}

// The knots, with some more inside the range; none is repeated as often as the order
static std::vector<double> finerKnots(const VN_NurbsDir &dir, std::mt19937 &random)
{
    std::vector<double> knots = knotsOf(dir);
    for (int i = 0; i < 5; ++i) {
        // The sixteenths 1 to 15 keep u strictly inside: a range of 0 to 4 and a remainder of 7
        // give 8/16, so u = 2. Such round values can hit old knots, which then become multiple.
        const double u = dir.start + (dir.end - dir.start) * double(1 + random() % 15) / 16.0;
        // A knot that already occurs order - 1 times is skipped, so fewer than five may be added.
        if (std::count(knots.begin(), knots.end(), u) < dir.order - 1)
            knots.insert(std::upper_bound(knots.begin(), knots.end(), u), u);
    }
    return knots;
}

TEST(NurbsRefine, RandomShapesStayOnFinerKnotsAndAtHigherDegree)
{
    std::mt19937 random(7);
    for (int i = 0; i < 1500 && !::testing::Test::HasFailure(); ++i) {
        const Layout layout = randomLayout(random);
        SCOPED_TRACE("curve " + std::to_string(i) + " order " + std::to_string(layout.order) +
                     (layout.closed ? " closed" : ""));
        const CurvePtr curve = makeCurve(layout, /*rational=*/true);
        ASSERT_TRUE(vn_nurbsDirValid(&curve->dir));

        const CurvePtr fine(VN_nurbsCrvCopy(curve.get()));
        const std::vector<double> knots = finerKnots(curve->dir, random);
        ASSERT_EQ(vn_nurbsCrvChangeKnotsSeq(fine.get(), int(knots.size()), knots.data()), 1);
        EXPECT_EQ(knotsOf(fine->dir), knots);
        expectSameCurve(fine.get(), curve.get());

        const CurvePtr higher(VN_nurbsCrvElevateDegree(curve.get()));
        ASSERT_TRUE(higher);
        EXPECT_EQ(higher->dir.order, layout.order + 1);
        expectSameCurve(higher.get(), curve.get());
    }
}

TEST(NurbsRefine, RandomSurfacesStay)
{
    std::mt19937 random(11);
    for (int i = 0; i < 100 && !::testing::Test::HasFailure(); ++i) {
        SCOPED_TRACE("surface " + std::to_string(i));
        const Layout u = randomLayout(random), v = randomLayout(random);
        const SurfacePtr srf = makeSurface(u, v, /*rational=*/true);

        const SurfacePtr higher(VN_nurbsSrfElevateDegree(srf.get()));
        ASSERT_TRUE(higher);
        EXPECT_EQ(higher->vDir.noPoints, v.points);
        expectSameSurface(higher.get(), srf.get());

        const SurfacePtr fine(VN_nurbsSrfCopy(srf.get()));
        const std::vector<double> knots = finerKnots(srf->uDir, random);
        // The new U knots turn up in vDir: this call leaves the surface with its directions
        // exchanged.
        ASSERT_EQ(vn_nurbsSrfChangeKnotsSeq(fine.get(), int(knots.size()), knots.data()), 1);
        EXPECT_EQ(knotsOf(fine->vDir), knots);
        expectSameSurface(fine.get(), srf.get(), /*exchanged=*/true);

        const SurfacePtr one(VN_nurbsSrfCopy(srf.get()));
        const double knot = srf->vDir.start + 0.37 * (srf->vDir.end - srf->vDir.start);
        const int index = VN_nurbsSrfInsertKnot(one.get(), knot, VN_NURBS_V);
        ASSERT_GE(index, 0);
        EXPECT_EQ(one->vDir.knots[index], knot);
        EXPECT_EQ(one->vDir.noPoints, v.points + 1);
        EXPECT_EQ(one->uDir.noPoints, u.points);
        expectSameSurface(one.get(), srf.get());
    }
}

TEST(NurbsRefine, KnotsThatAreNoRefinementAreRefused)
{
    const struct {
        const char *why;
        std::vector<double> knots;
    } cases[] = {
        {"an old knot is missing", {0, 0, 0, 0.5, 2, 3, 3, 3}},
        {"the range grows", {-1, 0, 0, 0, 1, 2, 3, 3, 3}},
        {"falls", {0, 0, 0, 1, 2, 1.5, 3, 3, 3}},
        {"not a number", {0, 0, 0, 1, std::nan(""), 2, 3, 3, 3}},
        {"the curve would break", {0, 0, 0, 1, 1, 1, 1, 1, 2, 3, 3, 3}},
        {"fewer", {0, 0, 0, 3, 3, 3}},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.why);
        const CurvePtr curve =
            makeCurve({.order = 4, .points = 6, .closed = 0, .knots = {0, 0, 0, 1, 2, 3, 3, 3}});
        // A refusal is 0 and must leave the old knots in place. The first list has the right count
        // but lacks the 1, and five copies of 1 are more than even order 4.
        EXPECT_EQ(vn_nurbsCrvChangeKnotsSeq(curve.get(), int(c.knots.size()), c.knots.data()), 0);
        EXPECT_EQ(knotsOf(curve->dir), (std::vector<double>{0, 0, 0, 1, 2, 3, 3, 3}));
    }
}

// Raising the degree keeps the smoothness at a knot only if the knot occurs once more: nine knots
// in four groups become thirteen. In the closed case 0 and 4 are the same seam, so its second copy
// appears only at the front.
TEST(NurbsElevate, EachGroupOfKnotsGrowsByOne)
{
    const struct {
        Layout layout;
        std::vector<double> after;
    } cases[] = {
        {{4, 7, 0, {0, 0, 0, 1, 1, 2, 3, 3, 3}}, {0, 0, 0, 0, 1, 1, 1, 2, 2, 3, 3, 3, 3}},
        {{4, 6, 0, {0, 0, 0, 1, 1.000004, 3, 3, 3}}, {0, 0, 0, 0, 1, 1, 1, 3, 3, 3, 3}}, // two knots count as one
        {{3, 4, 1, {0, 1, 2, 3, 4}}, {0, 0, 1, 1, 2, 2, 3, 3, 4}},
    };
    for (const auto &c : cases) {
        const CurvePtr curve = makeCurve(c.layout);
        // The expected lists hold repeated knots in spite of this mode, so raising must not space
        // them evenly again.
        curve->uniformity = VN_KNOTS_UNIFORM;
        const CurvePtr higher(VN_nurbsCrvElevateDegree(curve.get()));
        ASSERT_TRUE(higher);
        EXPECT_EQ(knotsOf(higher->dir), c.after);
    }
}
