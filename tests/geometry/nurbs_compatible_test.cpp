/*
 * Curves, or surfaces in one direction, are made compatible in place and then compared with
 * untouched copies. Afterwards the members must have exactly equal knots, order and number of
 * points, yet still describe their old shapes. Their parameter ranges may change, so shapes are
 * compared sample by sample at the same place within each range, not at equal parameters. Random
 * sets test this broadly, while small tables fix the resulting knots, the sets that must be left
 * alone and what happens to trims.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <string>

#include "core/geometry/trim/composite.h"
#include "tests/geometry/sample_nurbs.h"

// A random layout, closed like `other`. mixed: the order may differ
static Layout randomLayoutLike(const Layout &other, std::mt19937 &random, bool mixed = false)
{
    // Closedness always has to match, since an open and a closed curve can't share knots. The
    // order has to match unless `mixed` allows a difference.
    for (;;)
        if (Layout layout = randomLayout(random);
            (mixed || layout.order == other.order) && layout.closed == other.closed)
            return layout;
}

static void expectSameKnots(const VN_NurbsDir &a, const VN_NurbsDir &b)
{
    EXPECT_TRUE(vn_nurbsDirValid(&a));
    // The comparison is exact, without a tolerance: knots that are merely close count as a
    // failure.
    EXPECT_EQ(knotsOf(a), knotsOf(b));
    EXPECT_EQ(a.order, b.order);
    EXPECT_EQ(a.noPoints, b.noPoints);
}

TEST(NurbsCompatible, RandomCurvesGetTheSameKnotsAndKeepTheirShapes)
{
    std::mt19937 random(21);
    for (int i = 0; i < 1200 && !::testing::Test::HasFailure(); ++i) {
        const Layout first = randomLayout(random);
        SCOPED_TRACE("set " + std::to_string(i) + " order " + std::to_string(first.order) +
                     (first.closed ? " closed" : ""));
        std::vector<CurvePtr> before, after;
        // The call takes plain pointers, while `after` owns the curves and must outlive them.
        std::vector<__VN_NurbsCrv *> curves;
        const bool arePaths = i % 40 == 0; // so they know their lengths, and their copies do, too
        for (int member = 0; member < 3; ++member) {
            before.push_back(
                makeCurve(member ? randomLayoutLike(first, random, i % 3 == 0) : first, /*rational=*/true));
            if (arePaths)
                VN_nurbsCurveLength(before.back().get());
            after.emplace_back(VN_nurbsCrvCopy(before.back().get()));
            curves.push_back(after.back().get());
        }
        VN_nurbsCrvMakeCompatible(curves.data(), 3);
        for (int member = 0; member < 3; ++member) {
            expectSameKnots(curves[member]->dir, curves[0]->dir);
            // The k-th samples belong together even if the range was rescaled. When 0 to 1 becomes
            // 0 to 2, what was at 0.5 is now at 1.
            const std::vector<double> old = along(before[member]->dir, 40);
            const std::vector<double> now = along(curves[member]->dir, 40);
            for (size_t k = 0; k < old.size(); ++k)
                expectNear(VN_nurbsCrvValue(curves[member], now[k]),
                           VN_nurbsCrvValue(before[member].get(), old[k]), 1e-8);
            if (arePaths) {
                const double length = VN_nurbsCurveLength(before[member].get());
                // Finds the point a third of the way along by length. Lengths known from before
                // the change would lead to the wrong place if they weren't brought in line with
                // the new knots. Points are compared, because the factors themselves may differ.
                const auto third = [&](__VN_NurbsCrv *curve) {
                    return VN_nurbsCrvValue(curve, VN_nurbsDistanceToFactor(curve, length / 3));
                };
                expectNear(third(curves[member]), third(before[member].get()), 1e-3 * length);
            }
        }
    }
}

TEST(NurbsCompatible, RandomSurfacesChangeInOneDirection)
{
    std::mt19937 random(22);
    for (int i = 0; i < 200 && !::testing::Test::HasFailure(); ++i) {
        SCOPED_TRACE("pair " + std::to_string(i));
        const Layout u = randomLayout(random), v = randomLayout(random);
        // The second surface matches the first only in the direction to be changed, V for odd i
        // and U for even i. Its other direction is unrelated. Orders are mixed along V alone.
        const SurfacePtr before[] = {
            makeSurface(u, v, /*rational=*/true),
            i % 2 ? makeSurface(randomLayout(random), randomLayoutLike(v, random, i % 3 == 0))
                  : makeSurface(randomLayoutLike(u, random), randomLayout(random))};
        const SurfacePtr a(VN_nurbsSrfCopy(before[0].get())), b(VN_nurbsSrfCopy(before[1].get()));
        VN_NurbsSrf *surfaces[] = {a.get(), b.get()};
        VN_nurbsSrfMakeCompatible(surfaces, 2, i % 2);
        if (i % 2)
            expectSameKnots(a->vDir, b->vDir);
        else
            expectSameKnots(a->uDir, b->uDir);
        for (int member = 0; member < 2; ++member) {
            const VN_NurbsSrf *old = before[member].get(), *now = surfaces[member];
            // The direction that wasn't asked for must keep its knots exactly.
            EXPECT_EQ(knotsOf(i % 2 ? now->uDir : now->vDir), knotsOf(i % 2 ? old->uDir : old->vDir));
            for (int x = 0; x <= 9; ++x)
                for (int y = 0; y <= 9; ++y)
                    expectNear(VN_nurbsSrfValue(now, along(now->uDir, 9)[x], along(now->vDir, 9)[y]),
                               VN_nurbsSrfValue(old, along(old->uDir, 9)[x], along(old->vDir, 9)[y]), 1e-8);
        }
    }
}

TEST(NurbsCompatible, EachKnotIsThereAsOftenAsTheOneWithMostHasIt)
{
    // Ranges are averaged one after the other, not all at once: ends 1, 1 and 4 give 1 and then (1
    // + 4) / 2 = 2.5, where a plain mean would give 2. With ends 1 and 3 the common end is 2, and
    // the knots 0.5 and 1.5 both land on 1, so no knot is added.
    const struct {
        const char *why;
        std::vector<Layout> members;
        // A knot that is double in one member and single in the other ends up double, not triple.
        // In the closed case 0 and 3 are the same seam, so both members already have it twice and
        // the form of the first one is kept.
        std::vector<double> after;
    } cases[] = {
        {"a knot is missing",
         {{4, 4, 0, {0, 0, 0, 1, 1, 1}}, {4, 5, 0, {0, 0, 0, 0.5, 1, 1, 1}}},
         {0, 0, 0, 0.5, 1, 1, 1}},
        {"ranges meet in the middle",
         {{3, 4, 0, {0, 0, 0.5, 1, 1}}, {3, 4, 0, {0, 0, 1.5, 3, 3}}},
         {0, 0, 1, 2, 2}},
        {"each range counts with those before it",
         {{2, 2, 0, {0, 1}}, {2, 2, 0, {0, 1}}, {2, 2, 0, {0, 4}}},
         {0, 2.5}},
        {"double in one",
         {{4, 5, 0, {0, 0, 0, 1, 2, 2, 2}}, {4, 6, 0, {0, 0, 0, 1, 1, 2, 2, 2}}},
         {0, 0, 0, 1, 1, 2, 2, 2}},
        {"as good as the same",
         {{3, 4, 0, {0, 0, 1, 2, 2}}, {3, 4, 0, {0, 0, 1.0000005, 2, 2}}},
         {0, 0, 1, 2, 2}},
        {"the seam is double at either side",
         {{4, 4, 1, {0, 0, 1, 2, 3}}, {4, 4, 1, {0, 1, 2, 3, 3}}},
         {0, 0, 1, 2, 3}},
        {"uniform ones that fit stay as they are",
         {{4, 5, 0, {0, 1, 2, 3, 4, 5, 6}}, {4, 5, 0, {0, 1, 2, 3, 4, 5, 6}}},
         {0, 1, 2, 3, 4, 5, 6}},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.why);
        std::vector<CurvePtr> owned;
        std::vector<__VN_NurbsCrv *> curves;
        for (const Layout &layout : c.members) {
            owned.push_back(makeCurve(layout));
            curves.push_back(owned.back().get());
        }
        VN_nurbsCrvMakeCompatible(curves.data(), int(curves.size()));
        for (const __VN_NurbsCrv *curve : curves)
            EXPECT_EQ(knotsOf(curve->dir), c.after);
    }
}

TEST(NurbsCompatible, CurvesThatCantShareKnotsStay)
{
    const struct {
        const char *why;
        Layout other;
    } cases[] = {{"closed", {4, 4, 1, {0, 1, 2, 3, 4}}}, {"fewer points than its order", {4, 3, 0, {}}}};
    for (const auto &c : cases) {
        SCOPED_TRACE(c.why);
        const CurvePtr curve = makeCurve({4, 5, 0, {0, 0, 0, 1, 3, 3, 3}}), other = makeCurve(c.other);
        __VN_NurbsCrv *curves[] = {curve.get(), other.get()};
        VN_nurbsCrvMakeCompatible(curves, 2);
        // Nothing may change for either curve, not even the range. The one with too few points
        // lists no knots and must still have none.
        EXPECT_EQ(knotsOf(curve->dir), (std::vector<double>{0, 0, 0, 1, 3, 3, 3}));
        EXPECT_EQ(knotsOf(other->dir), c.other.knots);
    }
}

TEST(NurbsCompatible, TrimsStayWhereTheyWereOnTheSurface)
{
    const SurfacePtr trimmed = makeSurface({4, 4, 0, {0, 0, 0, 1, 1, 1}}, {2, 2, 0, {0, 1}});
    const SurfacePtr longer = makeSurface({4, 4, 0, {0, 0, 0, 3, 3, 3}}, {2, 2, 0, {0, 1}});
    const CurvePtr hole = makeCurve({2, 3, 1, {}});
    // Only this corner is followed. The trim lies in the surface's own U and V, so x is a U value
    // and y a V value.
    hole->points[0] = {0.25, 0.5, 0, 1, 0};
    VN_NurbsCompCrv *trim = VN_nurbsCompFromCurve(hole.get());
    VN_nurbsSrfAddTrim(trimmed.get(), trim);
    VN_nurbsCompDispose(&trim);

    VN_NurbsSrf *surfaces[] = {trimmed.get(), longer.get()};
    VN_nurbsSrfMakeCompatible(surfaces, 2, VN_NURBS_U);
    // The U ranges 0 to 1 and 0 to 3 meet at 2. The trim's x must double with it, from 0.25 to
    // 0.5, or the hole would slide along the surface, while y keeps its value as V isn't touched.
    EXPECT_EQ(trimmed->uDir.end, 2);
    EXPECT_DOUBLE_EQ(trimmed->trims[0]->curves[0]->points[0].x, 0.5);
    EXPECT_DOUBLE_EQ(trimmed->trims[0]->curves[0]->points[0].y, 0.5);
}
