/*
 * Checks how two curves or surfaces become one: joined end to end, linked by a smooth or straight
 * transition, or blended. Random or hand-made parts are merged, and expectShows() then walks along
 * each part and looks for the same points in the result, shifted to where the part begins there.
 * The surface functions work along u and are held to the same expectations as those for curves.
 * Further tests cover the knots of the transition, index maps, drawing settings, parts that don't
 * fit, and the matrices for cutting a curve.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <random>
#include <stdlib.h>
#include <string>
#include <tuple>

#include "core/geometry/point_numbers.h"
#include "core/system/genmatrix.h"
#include "core/system/vector_operators.h"
#include "tests/geometry/sample_nurbs.h"

// Draws layouts until one is open and has the wanted order, where 0 accepts any order. Rejected
// layouts use up random numbers too, so a change here alters all later cases of a test.
static Layout randomOpen(std::mt19937 &random, int order = 0)
{
    for (;;)
        if (const Layout layout = randomLayout(random);
            !layout.closed && (order == 0 || layout.order == order))
            return layout;
}

// Checks that `joined` has the shape of `part` from the parameter `from` on.
static void expectShows(const __VN_NurbsCrv *joined, double from, const __VN_NurbsCrv *part)
{
    // Subtracting the start of the part turns u into a distance from its beginning, which is then
    // counted from the given place in the result.
    for (const double u : along(part->dir, 30))
        expectNear(VN_nurbsCrvValue(joined, from + u - part->dir.start), VN_nurbsCrvValue(part, u), 1e-7);
}

// Surfaces are merged along u, so only u is shifted, and v must mean the same in both.
static void expectShows(const VN_NurbsSrf *joined, double from, const VN_NurbsSrf *part)
{
    for (const double u : along(part->uDir, 9))
        for (const double v : along(part->vDir, 5))
            expectNear(VN_nurbsSrfValue(joined, from + u - part->uDir.start, v), VN_nurbsSrfValue(part, u, v),
                       1e-7);
}

TEST(NurbsMerge, WhatWasCutGrowsTogetherAgain)
{
    std::mt19937 random(31);
    for (int i = 0; i < 1500 && !::testing::Test::HasFailure(); ++i) {
        const CurvePtr curve = makeCurve(randomOpen(random), /*rational=*/true);
        SCOPED_TRACE("curve " + std::to_string(i) + " order " + std::to_string(curve->dir.order));
        // Gives 1/16 to 15/16, so a cut never falls on an end and neither half is empty.
        const double fraction = double(1 + random() % 15) / 16;
        const double cut = curve->dir.start + fraction * (curve->dir.end - curve->dir.start);
        __VN_NurbsCrv *first = nullptr, *second = nullptr;
        VN_nurbsCrvSplit(curve.get(), cut, &first, &second);
        // The halves get their owners before they are joined. The joined curve is a third object
        // with an owner of its own.
        const CurvePtr a(first), b(second), joined(VN_nurbsCrvMergeJoin(first, second));
        ASSERT_TRUE(joined && vn_nurbsDirValid(&joined->dir));
        // The halves meet in one control point, which is kept once: 4 and 6 points give 9.
        EXPECT_EQ(joined->dir.noPoints, a->dir.noPoints + b->dir.noPoints - 1);
        expectShows(joined.get(), joined->dir.start, curve.get());

        // Surfaces take more time, so only each eighth round cuts and joins one, at the same
        // fraction of its u range.
        if (i % 8)
            continue;
        const SurfacePtr srf = makeSurface(randomOpen(random), randomLayout(random), /*rational=*/true);
        VN_NurbsSrf *left = nullptr, *right = nullptr;
        VN_nurbsSrfSplit(srf.get(), srf->uDir.start + fraction * (srf->uDir.end - srf->uDir.start),
                         VN_NURBS_U, &left, &right);
        const SurfacePtr c(left), d(right), merged(VN_nurbsSrfMergeJoin(left, right));
        ASSERT_TRUE(merged && vn_nurbsDirValid(&merged->uDir) && vn_nurbsDirValid(&merged->vDir));
        expectShows(merged.get(), merged->uDir.start, srf.get());
    }
}

// Two straight lines of length 4. The weight 5 at the end of the first one moves its middle to 8/3, but must not affect
// the second.
TEST(NurbsMerge, AHeavyEndBendsNothingBehindIt)
{
    const Layout along = {4, 4, 0, {0, 0, 0, 1, 1, 1}}, across = {2, 2, 0, {0, 1}};
    const CurvePtr a = makeCurve(along), b = makeCurve(along);
    const SurfacePtr c = makeSurface(along, across), d = makeSurface(along, across);
    for (int row = 0; row < 2; ++row)
        for (int i = 0; i < 4; ++i) {
            const double weight = i == 3 ? 5 : 1, x = i * 4 / 3.0;
            b->points[i] = d->points[row * 4 + i] = {x, double(row), 0, 1, 0};
            // The last point is stored as 5 times its place together with the weight 5, so it
            // still lies at x = 4. In the middle of the line this gives x = (0.5 + 1 + 2.5) / 1.5
            // = 8/3.
            a->points[i] = c->points[row * 4 + i] = {x * weight, row * weight, 0, weight, 0};
        }
    // The loop wrote the curves once for each row and left them with the y of the second row.
    for (int i = 0; i < 4; ++i)
        a->points[i].y = b->points[i].y = 0;

    const CurvePtr curve(VN_nurbsCrvMergeJoin(a.get(), b.get()));
    const SurfacePtr sheet(VN_nurbsSrfMergeJoin(c.get(), d.get()));
    ASSERT_TRUE(curve && sheet);
    // The second line starts at 0 as well but must continue from 4, so its middle, at u = 1.5, is
    // expected at 6. If the joint alone had the weight 5, the middle would be drawn back to 4 + 2
    // / 1.5 = 5.33. All the weights of the second part therefore have to grow by the same factor.
    const struct {
        double u, x;
    } samples[] = {{0.5, 8 / 3.0}, {1, 4}, {1.25, 5}, {1.5, 6}, {2, 8}};
    for (const auto &[u, x] : samples) {
        expectNear(VN_nurbsCrvValue(curve.get(), u), {x, 0, 0}, 1e-9);
        expectNear(VN_nurbsSrfValue(sheet.get(), u, 0.5), {x, 0.5, 0}, 1e-9);
    }
}

TEST(NurbsMerge, BothStayAndTheWayBetweenThemIsSmooth)
{
    std::mt19937 random(32);
    for (int i = 0; i < 600 && !::testing::Test::HasFailure(); ++i) {
        const CurvePtr a = makeCurve(randomOpen(random), /*rational=*/true);
        // Both parts need the same order, as otherwise nothing is merged.
        const CurvePtr b = makeCurve(randomOpen(random, a->dir.order), /*rational=*/true);
        SCOPED_TRACE("pair " + std::to_string(i) + " order " + std::to_string(a->dir.order));
        // Adding 15 times the weight moves the curve itself by 15, whatever the weights are.
        for (int point = 0; point < b->dir.noPoints; ++point)
            b->points[point].x += 15 * b->points[point].w;

        const CurvePtr merged(VN_nurbsCrvMerge(a.get(), b.get(), 0.5, /*middle=*/1, 0.75));
        ASSERT_TRUE(merged && vn_nurbsDirValid(&merged->dir));
        // Counted back from the end, because the length of the transition depends on the order and
        // not just on the three numbers given.
        const double startOfB = merged->dir.end - (b->dir.end - b->dir.start);
        expectShows(merged.get(), merged->dir.start, a.get());
        expectShows(merged.get(), startOfB, b.get());
        const double endOfA = merged->dir.start + a->dir.end - a->dir.start;
        for (const double joint : {endOfA, startOfB})
            for (int derivative = 0; derivative < std::min(a->dir.order - 1, 2); ++derivative)
                expectNear(VN_nurbsCrvValue(merged.get(), joint - 1e-9, derivative),
                           VN_nurbsCrvValue(merged.get(), joint + 1e-9, derivative), 1e-4);
    }
}

TEST(NurbsMerge, KnotsOfTheTransition)
{
    const struct {
        int order;
        std::vector<double> between;
    } cases[] = {{2, {1, 1.2}},
                 {3, {1, 1.2, 1.4}},
                 {4, {1, 1.1, 1.3, 1.6}},
                 {5, {1, 1, 1.1, 1.4, 1.4}},
                 {6, {1, 1, 1, 1.2, 1.2, 1.2}},
                 {7, {1, 1, 1, 1.1, 1.4, 1.4, 1.4}}};
    for (const auto &c : cases) {
        SCOPED_TRACE(c.order);
        // The second vector copies the first while it still holds only zeros. The ones added below
        // belong to the input alone.
        std::vector<double> knots(c.order - 1), expected = knots;
        knots.insert(knots.end(), c.order - 1, 1.0);
        const CurvePtr a = makeCurve({c.order, c.order, 0, knots});
        const CurvePtr merged(VN_nurbsCrvMerge(a.get(), a.get(), 0.1, 0.2, 0.3));
        ASSERT_TRUE(merged);
        EXPECT_EQ(merged->dir.noPoints, 2 * c.order);
        // For order 4 the whole list is 0 0 0, then 1 1.1 1.3 1.6, then 2.6 2.6 2.6. That makes
        // ten knots, as eight points of order 4 need. The steps in between are the three given
        // widths 0.1, 0.2 and 0.3, while other orders use only some of them or combine them.
        expected.insert(expected.end(), c.between.begin(), c.between.end());
        expected.insert(expected.end(), c.order - 1, c.between.back() + 1);
        const std::vector<double> result = knotsOf(merged->dir);
        ASSERT_EQ(result.size(), expected.size());
        for (size_t i = 0; i < result.size(); ++i)
            EXPECT_NEAR(result[i], expected[i], 1e-12) << "knot " << i;
    }
}

TEST(NurbsMerge, AnExtendedCurveClosesSmoothly)
{
    for (int order = 3; order <= 7; ++order) {
        SCOPED_TRACE(order);
        const CurvePtr before = makeCurve({order, 9, 0, {}}, /*rational=*/true),
                       curve(VN_nurbsCrvCopy(before.get()));
        // Source and target are the same curve, so it is extended in place. The copy keeps the
        // shape from before.
        vn_nurbsCrvExtendKnot(curve.get(), curve.get(), order - 1, 0.5, 0.75, /*last=*/1);
        expectShows(curve.get(), curve->dir.start, before.get());

        // The old range has to be remembered here, since both ends are overwritten below.
        const double start = curve->dir.start, end = curve->dir.end;
        VN_NurbsDir &dir = curve->dir;
        // Reads the same points and knots as a closed curve, which has one knot more than points
        // and whose range runs from the first to the last of them. This works only if the
        // extension has left knots that fit a closed curve.
        dir.noKnots = dir.noPoints + 1;
        dir.closed = 1;
        dir.start = dir.knots[0];
        dir.end = dir.knots[dir.noPoints];
        ASSERT_TRUE(vn_nurbsDirValid(&dir));
        expectShows(curve.get(), start, before.get());
        // Compares the slopes on both sides of the places where the old curve begins and ends. At
        // parameter 0 nothing lies before the joint, so the side before it is taken from the end
        // of the closed range. The upper limit keeps the other side within the range.
        for (const double joint : {start, std::min(end, dir.end - 1e-9)})
            expectNear(
                VN_nurbsCrvValue(curve.get(), joint > 1e-9 ? joint - 1e-9 : dir.end - 1e-9, /*derivative=*/1),
                VN_nurbsCrvValue(curve.get(), joint + 1e-9, /*derivative=*/1), 1e-4);
    }
}

TEST(NurbsMerge, AStraightPieceLeadsFromOneToTheOther)
{
    for (const int order : {2, 4, 7}) {
        SCOPED_TRACE(order);
        const CurvePtr a = makeCurve({order, order + 2, 0, {}}, /*rational=*/true),
                       b(VN_nurbsCrvCopy(a.get()));
        for (int point = 0; point < b->dir.noPoints; ++point)
            b->points[point].y += 5 * b->points[point].w;
        const CurvePtr bridged(VN_nurbsCrvMergeLinear(a.get(), b.get(), 0.5));
        ASSERT_TRUE(bridged && vn_nurbsDirValid(&bridged->dir));
        const double range = a->dir.end - a->dir.start;
        expectShows(bridged.get(), bridged->dir.start, a.get());
        expectShows(bridged.get(), bridged->dir.start + range + 0.5, b.get());

        const VN_Dvector from = VN_nurbsCrvValue(a.get(), a->dir.end);
        const VN_Dvector offset = VN_nurbsCrvValue(b.get(), b->dir.start) - from;
        const VN_Dvector half = VN_nurbsCrvValue(bridged.get(), bridged->dir.start + range + 0.25) - from;
        // A point on the straight way equals its own projection onto that way. It need not lie in
        // the middle, because different weights at the two ends shift it.
        expectNear(half, offset * (dot(half, offset) / dot(offset, offset)), 1e-9);
    }
}

TEST(NurbsMerge, SurfacesMergeRowByRowAndPointsAreFollowed)
{
    const Layout u = {4, 5, 0, {0, 0, 0, 0.5, 1, 1, 1}}, v = {3, 4, 1, {0, 1, 2, 3, 4}};
    const SurfacePtr a = makeSurface(u, v, /*rational=*/true),
                     b = makeSurface({4, 4, 0, {0, 0, 0, 1, 1, 1}}, v);
    // Filled with 99, which is no index in the result, so an entry that was never written is
    // noticed. Each map has one entry for each point of its surface: 5 * 4 and 4 * 4.
    std::vector<int32_t> first(20, 99), second(16, 99);
    VN_gblIndex = first.data();
    VN_gblIndex2 = second.data();
    const SurfacePtr blended(VN_nurbsSrfBlend(a.get(), b.get(), 0.1, 0.25, 0.2));
    // Both globals are cleared before the merges of single rows below, which must not write into
    // these maps.
    VN_gblIndex = VN_gblIndex2 = nullptr;
    ASSERT_TRUE(blended && vn_nurbsDirValid(&blended->uDir) && vn_nurbsDirValid(&blended->vDir));
    EXPECT_TRUE(blended->vDir.closed);
    EXPECT_EQ(blended->noPoints, 8 * 4);

    for (int row = 0; row < 4; ++row) {
        SCOPED_TRACE("row " + std::to_string(row));
        const CurvePtr rowA = makeCurve(u), rowB = makeCurve({4, 4, 0, {0, 0, 0, 1, 1, 1}});
        std::copy_n(a->points + row * 5, 5, rowA->points);
        std::copy_n(b->points + row * 4, 4, rowB->points);
        // Each row of the surface must come out as if it had been blended as a curve of its own
        // with the same numbers.
        const CurvePtr curve(VN_nurbsCrvBlend(rowA.get(), rowB.get(), 0.1, 0.25, 0.2));
        for (int i = 0; i < 8; ++i)
            expectNear({curve->points[i].x, curve->points[i].y, curve->points[i].w},
                       {blended->points[row * 8 + i].x, blended->points[row * 8 + i].y,
                        blended->points[row * 8 + i].w},
                       1e-12);
        // The last point of the first part and the first of the second are gone, marked by -1, and
        // a new one at place 4 stands for both. So 4 + 1 + 3 points make the 8 of a row. In row 2,
        // the first part maps to 16 17 18 19 -1.
        EXPECT_EQ(std::vector(&first[row * 5], &first[row * 5] + 5),
                  (std::vector{row * 8, row * 8 + 1, row * 8 + 2, row * 8 + 3, -1}));
        EXPECT_EQ(std::vector(&second[row * 4], &second[row * 4] + 4),
                  (std::vector{-1, row * 8 + 5, row * 8 + 6, row * 8 + 7}));
    }
}

// Each setting of the result is that of the finer part, whichever part comes first.
TEST(NurbsMerge, TheResultIsDrawnAsFinelyAsBothParts)
{
    const Layout along = {4, 5, 0, {}}, across = {3, 4, 0, {}};
    const CurvePtr coarse = makeCurve(along), fine = makeCurve(along);
    const SurfacePtr a = makeSurface(along, across), b = makeSurface(along, across);
    coarse->noStep = 12;
    fine->noStep = 17;
    const auto settings = [](VN_NurbsSrf &srf) {
        // The tuple holds references, so assigning to it changes the surface and comparing reads
        // it.
        return std::tie(srf.uNoStep, srf.vNoStep, srf.uCurveDraw, srf.vCurveDraw);
    };
    // Neither surface is finer in everything: the first leads in both v settings, the second in
    // both u settings. Taking all of them from one part would fail.
    settings(*a) = std::tuple{5, 14, 7, 18};
    settings(*b) = std::tuple{11, 6, 16, 8};

    const auto expectFine = [&](__VN_NurbsCrv *curve, VN_NurbsSrf *srf) {
        ASSERT_TRUE(curve && srf);
        // The temporary owners free the result at the end of each check, so the calls below can
        // pass plain pointers.
        EXPECT_EQ(CurvePtr(curve)->noStep, 17);
        EXPECT_EQ(settings(*SurfacePtr(srf)), (std::tuple{11, 14, 16, 18}));
    };
    for (const bool isSwapped : {false, true}) {
        __VN_NurbsCrv *c = (isSwapped ? fine : coarse).get(), *d = (isSwapped ? coarse : fine).get();
        VN_NurbsSrf *e = (isSwapped ? b : a).get(), *f = (isSwapped ? a : b).get();
        expectFine(VN_nurbsCrvMerge(c, d, 1, 1, 1), VN_nurbsSrfMerge(e, f, 1, 1, 1));
        expectFine(VN_nurbsCrvBlend(c, d, 1, 0.3, 1), VN_nurbsSrfBlend(e, f, 1, 0.3, 1));
        expectFine(VN_nurbsCrvMergeLinear(c, d, 1), VN_nurbsSrfMergeLinear(e, f, 1));
        expectFine(VN_nurbsCrvMergeJoin(c, d), VN_nurbsSrfMergeJoin(e, f));
    }
}

TEST(NurbsMerge, WhatCantBeJoinedGivesNothing)
{
    const CurvePtr open = makeCurve({4, 5, 0, {}}), closed = makeCurve({4, 5, 1, {}});
    // The last curve has fewer points than its order, which is too few for even one span.
    const CurvePtr quadratic = makeCurve({3, 5, 0, {}}), few = makeCurve({4, 3, 0, {}});
    for (const CurvePtr *other : {&closed, &quadratic, &few}) {
        // The unsuitable curve comes second here and first in the next line, so both arguments are
        // checked.
        EXPECT_FALSE(VN_nurbsCrvMerge(open.get(), other->get(), 1, 1, 1));
        EXPECT_FALSE(VN_nurbsCrvMergeJoin(other->get(), open.get()));
    }
    // A transition of no length is allowed. Its knots coincide, and the result must still reach
    // the end of the second part.
    const CurvePtr touching(VN_nurbsCrvMerge(open.get(), open.get(), /*first=*/0, /*middle=*/0, /*last=*/0));
    ASSERT_TRUE(touching) << "no way between them";
    expectNear(VN_nurbsCrvValue(touching.get(), touching->dir.end),
               VN_nurbsCrvValue(open.get(), open->dir.end), 1e-8);
}

// A cubic with the knots 0 0 0 0.3 0.5 0.8 1 1 1, cut at 0.35
TEST(NurbsBasis, GivesTheControlPointsOfBothSidesOfACut)
{
    const CurvePtr curve = makeCurve({4, 7, 0, {0, 0, 0, 0.3, 0.5, 0.8, 1, 1, 1}});
    // The shares of the points 1 to 4 in the curve point at 0.35. They add up to 1.
    const double basis[] = {0.0675, 0.579375, 0.351339, 0.001786};
    const struct {
        int mode, column;
        // Each column holds the shares of the old points in one new control point, with mode 0 for
        // the side before the cut and mode 1 for the one behind it. For the first case, 0.35 lies
        // at 0.35 / 0.5 = 0.7 between the knots 0 and 0.5, hence 0.3 and 0.7. For the third, it is
        // (0.35 - 0.3) / (1 - 0.3) = 0.071429. The last one is an old point that stays as it is.
        std::vector<double> weights;
    } cases[] = {{0, 1, {0.3, 0.7, 0, 0}},
                 {0, 2, {0.09, 0.60375, 0.30625, 0}},
                 {1, 2, {0, 0, 0.928571, 0.071429}},
                 {1, 3, {0, 0, 0, 1}}};
    for (const auto &c : cases) {
        int first = -1;
        VN_GenMatrixDbl *matrix = VN_nurbsMatrixBasisFunction(&curve->dir, 0.35, &first, c.mode);
        ASSERT_TRUE(matrix);
        EXPECT_EQ(first, 1);
        // Both modes must lead to the same shares, because the two sides meet in the point of the
        // cut.
        double *weights = VN_nurbsCrvBasisFunctions(matrix, c.mode);
        for (int i = 0; i < 4; ++i) {
            EXPECT_NEAR(matrix->data[i][c.column], c.weights[i], 1e-6) << c.mode << " " << c.column;
            EXPECT_NEAR(weights[i], basis[i], 1e-6);
        }
        free(weights);
        VN_generalMatrixDisposeDbl(&matrix);
    }

    const CurvePtr closed = makeCurve({4, 6, 1, {0, 1, 2, 3, 4, 5, 6}});
    int first = -1;
    VN_GenMatrixDbl *matrix = VN_nurbsMatrixBasisFunction(&closed->dir, 0.5, &first, 0);
    // The four points go round the end of the six: 4, 5, 0 and 1.
    EXPECT_EQ(first, 4);
    VN_generalMatrixDisposeDbl(&matrix);
}

// Files may contain such knots: clamping removes the knot and its point.
TEST(NurbsMerge, AnInnerKnotMayLieOnAnEndOfTheRange)
{
    // The range of the first layout runs from 2 to 4, so the second knot 2 lies on its start
    // although it counts as an inner one.
    const Layout odd = {4, 6, 0, {0, 1, 2, 2, 3, 4, 5, 6}}, even = {4, 6, 0, {}};
    for (const Layout &first : {odd, even})
        for (const Layout &second : {odd, even}) {
            const CurvePtr a = makeCurve(first), b = makeCurve(second),
                           joined(VN_nurbsCrvMergeJoin(a.get(), b.get()));
            ASSERT_TRUE(joined && vn_nurbsDirValid(&joined->dir));
            // Only the first part keeps its place in a join. The second is moved to the end of the
            // first, so it can't be compared where it was.
            expectShows(joined.get(), joined->dir.start, a.get());
            const SurfacePtr c = makeSurface(first, {3, 4, 0, {}}), d = makeSurface(second, {3, 4, 0, {}}),
                             merged(VN_nurbsSrfMergeJoin(c.get(), d.get()));
            ASSERT_TRUE(merged && vn_nurbsDirValid(&merged->uDir));
            expectShows(merged.get(), merged->uDir.start, c.get());
        }
}
