/*
 * Tests NURBS curves and surfaces, from copies and knots through values and normals to the marks
 * on display lines. Small shapes go through the library calls, and the results are compared with
 * numbers worked out by hand, with a textbook evaluation or with differences between neighbouring
 * values. Two conventions run through the numbers. An open direction has points + order - 2 knots
 * and a closed one points + 1; control points hold their coordinates multiplied by the weight,
 * with U running fastest in a surface.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <stdlib.h>

#include "core/geometry/trim/composite.h"
#include "core/system/vector_operators.h"
#include "tests/geometry/sample_nurbs.h"

// ---- Records

TEST(NurbsRecord, ACopyOwnsItsPointsKnotsAndTrims)
{
    SurfacePtr srf = makeSurface({4, 5, 0, {}}, {3, 4, 1, {}}, /*rational=*/true);
    srf->autoBorder = 1;
    srf->approxMaxSubdiv = 7;
    CurvePtr loop = makeCurve({2, 4, 1, {}});
    VN_NurbsCompCrv *trim = VN_nurbsCompFromCurve(loop.get());
    trim->boundary = 1;
    // Adding the same trim twice gives two trims, and the result is 1 both times, so it isn't the
    // count.
    EXPECT_EQ(VN_nurbsSrfAddTrim(srf.get(), trim), 1);
    EXPECT_EQ(VN_nurbsSrfAddTrim(srf.get(), trim), 1);
    // Changed only after both calls: the surface must hold trims of its own, whose first point
    // still has x = 0 at the end.
    trim->curves[0]->points[0].x = 99;
    VN_nurbsCompDispose(&trim);

    const VN_Dvector before = VN_nurbsSrfValue(srf.get(), 0.3, 0.7);
    SurfacePtr copy(VN_nurbsSrfCopy(srf.get()));
    // The source goes before the copy is read, so a buffer they still shared would be used after
    // it was freed.
    srf.reset();
    expectNear(VN_nurbsSrfValue(copy.get(), 0.3, 0.7), before, /*tolerance=*/0);
    EXPECT_EQ(copy->autoBorder, 1);
    EXPECT_EQ(copy->approxMaxSubdiv, 7);
    ASSERT_EQ(copy->noTrims, 2);
    EXPECT_EQ(copy->trims[1]->boundary, 1);
    EXPECT_EQ(copy->trims[1]->curves[0]->points[0].x, 0);
}

TEST(NurbsRecord, ADumpShowsEightKnotsALine)
{
    char *text = nullptr;
    size_t size = 0;
    FILE *file = open_memstream(&text, &size);
    VN_nurbsCrvDump(file, makeCurve({4, 7, 0, {}}).get());
    // open_memstream sets text and size only on a flush or close, so the file is closed before
    // text is read. The buffer then belongs to the caller.
    fclose(file);
    const std::string dump = text;
    free(text);
    EXPECT_NE(
        dump.find("   noKnots = 9\n           0       0       0       1       2       3       4       4  "
                  "\n           4  \n   start = 0\n   end = 4\n   closed = 0\n\n"),
        std::string::npos)
        << dump;
}

// ---- Spans

TEST(NurbsSpan, EachParameterHasItsSpan)
{
    // A span is the index of the knot at which a non-empty stretch around u begins. For 0, 0, 0,
    // 1, 1, 2, 2, 2, u = 1 gives 4, because knots[4] = 1 and knots[5] = 2, while 0.999 gives 2. At
    // the end of the range no stretch follows, so the last non-empty one counts, and parameters
    // outside fall to the first or last span.
    const std::vector<double> bezier = {0, 0, 0, 1, 1, 1}, twice = {0, 0, 0, 1, 1, 2, 2, 2};
    const struct {
        const char *what;
        Layout layout;
        double u;
        int span;
    } cases[] = {
        {"start", {4, 4, 0, bezier}, 0, 2},
        {"end", {4, 4, 0, bezier}, 1, 2},
        {"before the start", {4, 4, 0, bezier}, -5, 2},
        {"beyond the end", {4, 4, 0, bezier}, 5, 2},
        {"at a double knot", {4, 6, 0, twice}, 1, 4},
        {"below a double knot", {4, 6, 0, twice}, 0.999, 2},
        {"a little before the end", {4, 7, 0, {}}, 4 - 2e-5, 5},
        {"top of a closed one with a double end", {4, 6, 1, {0, 1, 2, 3, 4, 5, 5}}, 5, 4},
        {"end knot more often than a curve can use", {4, 6, 0, {0, 0, 0, 1, 1, 1, 1, 1}}, 1, 2},
    };
    for (const auto &c : cases)
        for (const double before : {0.0, 0.5, 1e9}) { // the result must not depend on the last query
            // A fresh curve for each pass, so that the query below is the only one this test makes
            // before the checked one.
            CurvePtr curve = makeCurve(c.layout);
            vn_nurbsInterv(&curve->dir, before, !c.layout.closed);
            EXPECT_EQ(vn_nurbsInterv(&curve->dir, c.u, !c.layout.closed), c.span) << c.what;
        }
}

// A knot may occur order - 1 times, three for order 4, and times comes back as what is left of the
// five asked for. The simple knot 2 leaves 3 - 1 = 2, the clamped end 3 - 3 = 0. On a closed
// direction the first and last knots are one place: 0 once and 5 twice make a double knot, which
// leaves 1.
TEST(NurbsSpan, InsertionsStopAtTheDegree)
{
    const struct {
        const char *what;
        Layout layout;
        double u;
        double snapped;
        int times;
    } cases[] = {
        {"simple knot", {4, 7, 0, {}}, 2 + 1e-7, 2, 2},
        {"just below a knot", {4, 7, 0, {}}, 2 - 1e-7, 2 - 1e-7, 5},
        {"end", {4, 7, 0, {}}, 4, 4, 0},
        {"first knot of a closed one, twice at its end", {4, 6, 1, {0, 1, 2, 3, 4, 5, 5}}, 0, 0, 1},
        {"end that is there once", {4, 5, 0, {0, 1, 2, 3, 4, 5, 6}}, 4, 4, 2},
    };
    for (const auto &c : cases) {
        CurvePtr curve = makeCurve(c.layout);
        double u = c.u;
        int times = 5;
        // The span decides what u can snap to: 2 + 1e-7 lies in the span that starts at 2 and
        // becomes 2, but 2 - 1e-7 lies in the span from 1 to 2 and is left alone, and so is the
        // count.
        const int span = vn_nurbsInterv(&curve->dir, u, !c.layout.closed);
        VN_nurbsKnotsCorrectMultAndValue(&curve->dir, &u, span, &times);
        EXPECT_EQ(u, c.snapped) << c.what;
        EXPECT_EQ(times, c.times) << c.what;
    }
}

TEST(NurbsSpan, DamagedDirectionsAreRefusedAndAnswerNothing)
{
    const double nan = std::numeric_limits<double>::quiet_NaN();
    CurvePtr curve = makeCurve({4, 4, 0, {}});
    EXPECT_TRUE(vn_nurbsDirValid(&curve->dir));
    for (const std::vector<double> &knots :
         std::vector<std::vector<double>>{{0, 0, 0, 1, 1, nan}, {0, 0, 2, 1, 1, 1}, {1, 1, 1, 1, 1, 1}}) {
        // Each list has six entries, which is the size of the array for four points of order 4.
        // They hold a NaN, a fall from 2 to 1 and a range without length.
        std::copy(knots.begin(), knots.end(), curve->dir.knots);
        EXPECT_FALSE(vn_nurbsDirValid(&curve->dir));
        VN_nurbsCrvValue(curve.get(), 0.5, /*derivative=*/1); // may return any value, but must not fail
    }
    // This replaces the unusable knots, so that the orders below are refused for their own sake
    // and not for what the loop left behind.
    VN_knotsCrvReparametrization(curve.get());
    EXPECT_TRUE(vn_nurbsDirValid(&curve->dir));

    // Order 2, a polyline, is the lowest that makes sense, and order 5 needs more than the four
    // points. With such an order the value is exactly zero.
    for (const int order : {-1, 1, 5}) {
        curve->dir.order = order;
        EXPECT_FALSE(vn_nurbsDirValid(&curve->dir));
        expectNear(VN_nurbsCrvValue(curve.get(), 0.5), {0, 0, 0}, /*tolerance=*/0);
    }
}

// ---- Parametrisation

TEST(NurbsKnots, FollowTheParametrisation)
{
    // Points on a line with distances of 1, 2, 3 and so on
    const struct {
        const char *what;
        int uniformity, order, points, closed;
        // An empty before means that the record has no knots yet. Knots whose count fits are kept
        // in the uniform mode and shifted to start at 0 in the non-uniform one. The chord lengths
        // replace them, also under VN_KNOTS_OPEN_UNIFORM.
        std::vector<double> before, after;
    } cases[] = {
        {"uniform", VN_KNOTS_UNIFORM, 4, 5, 0, {}, {0, 0, 0, 1, 2, 2, 2}},
        {"uniform linear", VN_KNOTS_UNIFORM, 2, 3, 0, {}, {0, 1, 2}},
        {"uniform closed", VN_KNOTS_UNIFORM, 4, 5, 1, {}, {0, 1, 2, 3, 4, 5}},
        {"kept", VN_KNOTS_UNIFORM, 4, 4, 0, {2, 2, 2, 5, 5, 5}, {2, 2, 2, 5, 5, 5}},
        {"a count that does not fit is none",
         VN_KNOTS_UNIFORM,
         4,
         4,
         0,
         {0, 0, 0, 1, 2, 2, 2},
         {0, 0, 0, 1, 1, 1}},
        {"kept from zero", VN_KNOTS_NON_UNIFORM, 3, 3, 0, {2.5, 3, 3.0000001, 4}, {0, 0.5, 0.5, 1.5}},
        {"chords", VN_KNOTS_CHORD_LENGTH, 4, 6, 0, {}, {0, 0, 0, 3, 6, 15, 15, 15}},
        {"chords, one span", VN_KNOTS_CHORD_LENGTH, 4, 4, 0, {}, {0, 0, 0, 3, 3, 3}},
        {"chords in place of old ones",
         VN_KNOTS_OPEN_UNIFORM,
         4,
         6,
         0,
         {0, 0, 0, 1, 2, 3, 3, 3},
         {0, 0, 0, 3, 6, 15, 15, 15}},
        {"chords, quadratic", VN_KNOTS_CHORD_LENGTH, 3, 4, 0, {}, {0, 0, 2, 6, 6}},
        {"chords, linear", VN_KNOTS_CHORD_LENGTH, 2, 4, 0, {}, {0, 1, 3, 6}},
        {"chords, the closing leg first", VN_KNOTS_CHORD_LENGTH, 4, 4, 1, {}, {0, 6, 7, 9, 12}},
        {"chords, closed quadratic", VN_KNOTS_CHORD_LENGTH, 3, 3, 1, {}, {0, 2, 3.5, 6}},
        {"roots of chords", VN_KNOTS_CENTRIPETAL, 2, 3, 0, {}, {0, 1, 1 + std::sqrt(2)}},
        {"too few points", VN_KNOTS_CHORD_LENGTH, 4, 3, 0, {}, {}},
    };
    // The points lie at x = 0, 1, 3, 6, 10 and 15, which are also the summed chords. With six
    // points, a cubic takes 3 and 6 as inner knots. A quadratic takes the middle of two sums: (1 +
    // 3) / 2 = 2. A closed direction starts with the leg from the last point to the first, 6 long
    // for four points, which gives 0, 6, 7, 9, 12. The closed quadratic has legs of 3, 1 and 2;
    // the means of neighbours, 2, 1.5 and 2.5, add up to 2, 3.5 and 6.
    for (const auto &c : cases) {
        const Layout layout = {c.order, c.points, c.closed, c.before};
        CurvePtr curve = makeCurve(layout);
        SurfacePtr srf = makeSurface(layout, {2, 2, 0, {}});
        // Both directions have been made uniform. Now they get the given knots back.
        for (VN_NurbsDir *dir : {&curve->dir, &srf->uDir}) {
            free(dir->knots);
            // The count goes in as given: seven knots don't fit four points of order 4, which need
            // six, and the call must notice.
            dir->noKnots = int(c.before.size());
            dir->knots = vn_knotsAllocate(dir->noKnots);
            std::copy(c.before.begin(), c.before.end(), dir->knots);
        }
        for (int i = 0; i < c.points; ++i) {
            // i * (i + 1) is even, so the integer division loses nothing.
            const double x = i * (i + 1) / 2;
            // With weight 2 the curve's points have the same positions as those of the surface.
            // Chords measured on the stored coordinates would come out twice as long.
            curve->points[i] = {2 * x, 0, 0, 2, 0};
            srf->points[i] = srf->points[i + c.points] = {x, 0, 0, 1, 0};
        }
        curve->uniformity = srf->uniformity = c.uniformity;
        VN_knotsCrvReparametrization(curve.get());
        VN_knotsSrfReparametrization(srf.get());

        for (const VN_NurbsDir *dir : {&curve->dir, &srf->uDir}) {
            const std::vector<double> knots = knotsOf(*dir);
            ASSERT_EQ(knots.size(), c.after.size()) << c.what;
            for (size_t i = 0; i < knots.size(); ++i)
                EXPECT_NEAR(knots[i], c.after[i], 1e-6) << c.what << ", knot " << i;
            // With fewer points than the order there are no knots, and front() and back() would be
            // invalid.
            if (!knots.empty()) {
                // An open range leaves out the knots that only support its ends: for 0, 0, 0, 1,
                // 2, 2, 2 with order 4 and five points it runs from knots[2] = 0 to knots[4] = 2.
                EXPECT_EQ(dir->start, c.closed ? knots.front() : knots[c.order - 2]) << c.what;
                EXPECT_EQ(dir->end, c.closed ? knots.back() : knots[c.points - 1]) << c.what;
            }
        }
    }
}

TEST(NurbsKnots, CoincidentPointsKeepASpanOnCurves)
{
    CurvePtr curve = makeCurve({2, 3, 0, {}});
    // The first chord now has no length. Its span must become 0.01 long instead of empty.
    curve->points[1] = curve->points[0];
    curve->uniformity = VN_KNOTS_CHORD_LENGTH;
    VN_knotsCrvReparametrization(curve.get());
    EXPECT_EQ(curve->dir.knots[1], 0.01);
}

TEST(NurbsKnots, TrimsMoveWithTheRange)
{
    SurfacePtr srf = makeSurface({2, 3, 0, {2, 3, 4}}, {2, 3, 0, {0, 1, 2}});
    CurvePtr loop = makeCurve({2, 4, 1, {}});
    loop->points[1] = {5, 2, 0, 2, 0}; // at (2.5, 1)
    VN_NurbsCompCrv *trim = VN_nurbsCompFromCurve(loop.get());
    VN_nurbsSrfAddTrim(srf.get(), trim);
    VN_nurbsCompDispose(&trim);

    srf->uniformity = VN_KNOTS_NON_UNIFORM;
    // The U range moves from 2..4 to 0..2. The trim lies in these parameters, so its x must fall
    // by 2 as well, from 2.5 to 0.5, or it would cut another part of the surface. V already starts
    // at 0, so y stays 1.
    VN_knotsSrfReparametrization(srf.get());
    expectNear(VN_nurbsCrvValue(srf->trims[0]->curves[0], 1), {0.5, 1, 0}, 1e-12);
}

TEST(NurbsKnots, TheSpacingTurns)
{
    CurvePtr closed = makeCurve({2, 3, 1, {0, 1, 3, 6}}),
             open = makeCurve({4, 6, 0, {0, 0, 0, 1, 3, 6, 6, 6}});
    // The spacing 1, 2, 3 turns by one place to 2, 3, 1, which adds up to 0, 2, 5, 6. On the open
    // curve only the knots between the clamped ends move.
    VN_shiftDirKnotsClosed(&closed->dir, /*spans=*/1);
    VN_shiftDirKnotsClosed(&open->dir, /*spans=*/1);
    EXPECT_EQ(knotsOf(closed->dir), (std::vector<double>{0, 2, 5, 6}));
    EXPECT_EQ(knotsOf(open->dir), (std::vector<double>{0, 0, 0, 2, 5, 6, 6, 6}));
}

// ---- Samples

TEST(NurbsSamples, LongSpansGetMoreAndEmptyOnesNone)
{
    // Nine spans of length 1 and a last one of 10, from 9 to 19: fifteen knots, as 13 points of
    // order 4 need.
    std::vector<double> nineAndTen = {0, 0};
    for (int i = 0; i <= 9; ++i)
        nineAndTen.push_back(i);
    nineAndTen.insert(nineAndTen.end(), {19, 19, 19});
    const struct {
        const char *what;
        Layout layout;
        int steps;
        std::vector<double> counts;
        int params;
    } cases[] = {
        {"even", {4, 6, 0, {0, 0, 0, 1, 2, 3, 3, 3}}, 4, {4, 4, 4}, 13},
        {"one long", {4, 13, 0, nineAndTen}, 2, {2, 2, 2, 2, 2, 2, 2, 2, 2, 8}, 27},
        {"double knot", {4, 6, 0, {0, 0, 0, 1, 1, 2, 2, 2}}, 3, {3, 0, 3}, 7},
        {"closed", {4, 4, 1, {}}, 1, {1, 1, 1, 1}, 5},
        {"corners of a polyline", {2, 7, 0, {0, 1, 2, 3, 4, 5, 50}}, 1, {1, 1, 1, 1, 1, 4}, 7},
        {"no steps asked for", {4, 4, 0, {}}, 0, {1}, 2},
    };
    // The empty span at a double knot has a count of 0, and the long spans get four times the
    // steps: 8 for 2 and 4 for 1. There is one parameter more than the counts add up to, except on
    // the polyline. Its counts add up to 9, but it is straight between its 7 corners, so these are
    // enough. Zero steps count as one.
    for (const auto &c : cases) {
        CurvePtr curve = makeCurve(c.layout);
        double *counts = nullptr, *params = nullptr;
        int spans = 0, noParams = 0, total = 0;
        for (const double count : c.counts)
            total += int(count);
        EXPECT_EQ(VN_samplesPerKnot(&curve->dir, c.steps, &counts, &spans), total) << c.what;
        EXPECT_EQ(std::vector<double>(counts, counts + spans), c.counts) << c.what;

        VN_SampleKnotVector(&curve->dir, c.steps, &params, &noParams);
        ASSERT_EQ(noParams, c.params) << c.what;
        EXPECT_EQ(params[0], curve->dir.start);
        EXPECT_EQ(params[noParams - 1], curve->dir.end);
        // Strictly rising: a double knot must not give the same parameter twice.
        for (int i = 1; i < noParams; ++i)
            EXPECT_GT(params[i], params[i - 1]) << c.what;
        free(counts);
        free(params);
    }
}

TEST(NurbsSamples, CurvesAreSampledAtAStep)
{
    // The range is 0 to 1, and its end is a sample only if a step hits it: 0.25 gives five, while
    // 0.3 gives 0, 0.3, 0.6 and 0.9. Steps of zero, below zero or so small that an int can't hold
    // the count give none.
    CurvePtr curve = makeCurve({4, 4, 0, {}});
    const struct {
        double step;
        int count;
    } cases[] = {{0.25, 5}, {0.3, 4}, {2, 1}, {0, 0}, {-1, 0}, {1e-300, 0}};
    for (const auto &c : cases) {
        // Starting at -1 shows that the call writes the count even when it refuses the step.
        int count = -1;
        VN_DblPnt *points = nullptr;
        VN_nurbsCrvSamples(curve.get(), 0, c.step, &count, &points);
        ASSERT_EQ(count, c.count) << c.step;
        if (count > 0)
            expectNear(points[count - 1], VN_nurbsCrvValue(curve.get(), (count - 1) * c.step), 1e-12);
        free(points);
    }
}

// ---- Values

static const std::vector<Layout> layouts = {
    {2, 4, 0, {}},
    {2, 4, 1, {0, 1, 1.5, 3, 4}},
    {3, 5, 0, {0, 0, 1, 1.5, 3, 3}},
    {3, 5, 1, {0, 1, 1.5, 3, 4, 5}},
    {4, 4, 0, {}},
    {4, 8, 0, {0, 0, 0, 1, 1, 3, 3.5, 5, 5, 5}},
    {4, 6, 0, {0, 1, 2, 3, 4, 5, 6, 7}}, // without clamped ends
    {4, 4, 1, {0, 1, 1.5, 3, 4}},
    {4, 6, 1, {0, 0, 0, 1, 1, 1, 2}}, // consists of bezier segments
    {6, 8, 0, {}},
    {11, 13, 1, {}},
};

TEST(NurbsValue, CurvesFollowTheDefinition)
{
    for (const Layout &layout : layouts)
        for (const bool rational : {false, true}) {
            SCOPED_TRACE("order " + std::to_string(layout.order) + (layout.closed ? " closed" : ""));
            CurvePtr curve = makeCurve(layout, rational);
            for (const double u : along(curve->dir, 23)) {
                expectNear(VN_nurbsCrvValue(curve.get(), u), textbookValue(*curve, u), 1e-9);

                // Each derivative must be the slope of the one below it. This isn't tested at the knots, where a
                // straight curve may turn.
                const double h = 1e-4;
                // The margins keep u - h and u + h inside the range, so that no difference reaches
                // over an end.
                for (int d = 1; d < 4 && u > curve->dir.start + h && u < curve->dir.end - 2 * h; ++d) {
                    // The knots of these layouts are whole or half numbers, so the nearest
                    // multiple of 0.5 stands in for the nearest knot.
                    if (std::fabs(u - std::round(u * 2) / 2) < 2 * h)
                        continue;
                    // A central difference: the change over 2 * h, hence the factor 0.5 / h =
                    // 5000.
                    const VN_Dvector slope = (VN_nurbsCrvValue(curve.get(), u + h, d - 1) -
                                              VN_nurbsCrvValue(curve.get(), u - h, d - 1)) *
                                             (0.5 / h);
                    const VN_Dvector value = VN_nurbsCrvValue(curve.get(), u, d);
                    // The tolerance grows with the value, because the errors of the difference
                    // grow with it too.
                    expectNear(value, slope, 1e-4 * (1 + length(value)));
                }
            }
        }
}

TEST(NurbsValue, CurvesMeetTheirEndsAndGoOnBeyond)
{
    CurvePtr line = makeCurve({2, 2, 0, {}});
    expectNear(VN_nurbsCrvValue(line.get(), 0), {0, 0, 1}, /*tolerance=*/0);
    const VN_Dvector end = VN_nurbsCrvValue(line.get(), 1),
                     tangent = VN_nurbsCrvValue(line.get(), 1, /*derivative=*/1);
    // Beyond its end a curve goes on along its tangent, so half a unit past the end it has moved
    // by half the derivative.
    expectNear(VN_nurbsCrvValue(line.get(), 1.5), end + tangent * 0.5, 1e-12);
    expectNear(VN_nurbsCrvValue(line.get(), 0.5, /*derivative=*/2), {0, 0, 0}, /*tolerance=*/0);

    CurvePtr circle = makeCurve({4, 7, 1, {}}, /*rational=*/true);
    // 0 and 7 are the same place on a closed curve of seven points. Order 4 with simple knots is
    // smooth there up to the second derivative, so the comparison stops at 2.
    for (const int derivative : {0, 1, 2})
        expectNear(VN_nurbsCrvValue(circle.get(), 0, derivative),
                   VN_nurbsCrvValue(circle.get(), 7, derivative), 1e-9);
}

TEST(NurbsValue, SurfacesFollowTheDefinition)
{
    for (const Layout &u : std::vector<Layout>(layouts.begin(), layouts.end() - 1))
        for (const Layout &v : {layouts[2], layouts[5], layouts[8]}) {
            SCOPED_TRACE("orders " + std::to_string(u.order) + " " + std::to_string(v.order));
            SurfacePtr srf = makeSurface(u, v, /*rational=*/true);
            for (const double s : along(srf->uDir, 5))
                for (const double t : along(srf->vDir, 5)) {
                    const VN_Dvector value = textbookValue(*srf, s, t);
                    expectNear(VN_nurbsSrfValue(srf.get(), s, t), value, 1e-9);

                    // The direction names the parameter that is held: VN_NURBS_U at s gives a
                    // curve that runs in V. That is why the first two are read at t and the others
                    // at s.
                    const CurvePtr curves[] = {
                        CurvePtr(VN_nurbsSrfExtractCurve(srf.get(), s, VN_NURBS_U)),
                        CurvePtr(VN_nurbsSrfExtractCurveSeg(srf.get(), s, t, VN_NURBS_U, /*derivative=*/0)),
                        CurvePtr(VN_nurbsSrfExtractCurve(srf.get(), t, VN_NURBS_V)),
                        CurvePtr(VN_nurbsSrfExtractCurveSeg(srf.get(), s, t, VN_NURBS_V, /*derivative=*/0)),
                    };
                    for (int i = 0; i < 4; ++i)
                        expectNear(VN_nurbsCrvValue(curves[i].get(), i < 2 ? t : s), value, 1e-9);
                }
        }
}

TEST(NurbsValue, NormalsStandOnTheSurface)
{
    SurfacePtr srf = makeSurface({4, 6, 1, {}}, {3, 5, 0, {}}, /*rational=*/true);
    const double h = 1e-5;
    for (const double u : along(srf->uDir, 7))
        for (const double v : along(srf->vDir, 7)) {
            // s is kept off both ends and t off its start, so that the differences below don't
            // reach over the seam of U or the start of V.
            const double s = std::min(std::max(u, h), srf->uDir.end - h), t = std::max(v, h);
            VN_Dvector normal, again;
            // row is the curve at this V and slope its derivative in V. Handing them in must give
            // the same point and normal as leaving both out.
            const CurvePtr row(VN_nurbsSrfExtractCurve(srf.get(), t, VN_NURBS_V));
            const CurvePtr slope(VN_nurbsSrfExtractCurve(srf.get(), t, VN_NURBS_V, /*derivative=*/1));
            const VN_Dvector point = VN_nurbsSrfValueAndNormal(srf.get(), s, t, &normal, /*row=*/nullptr,
                                                               /*rowDerivative=*/nullptr);
            expectNear(point, VN_nurbsSrfValue(srf.get(), s, t), 1e-12);
            expectNear(VN_nurbsSrfValueAndNormal(srf.get(), s, t, &again, row.get(), slope.get()), point,
                       1e-9);
            expectNear(again, normal, 1e-9);

            const VN_Dvector du =
                VN_nurbsSrfValue(srf.get(), s + h, t) - VN_nurbsSrfValue(srf.get(), s - h, t);
            const VN_Dvector dv =
                VN_nurbsSrfValue(srf.get(), s, t + h) - VN_nurbsSrfValue(srf.get(), s, t - h);
            // The lengths of du and dv drop out when the product is scaled to 1, so they needn't
            // be divided by 2 * h. Their order decides on which side the normal stands.
            const VN_Dvector expected = cross(du, dv);
            expectNear(normal, expected * (1 / length(expected)), 1e-4);
        }
}

TEST(NurbsValue, PolesHaveTheNormalOfTheSurfaceBesideThem)
{
    // A tent: all points of the row v = 0 lie at its top.
    for (const bool swapped : {false, true}) {
        SurfacePtr srf = makeSurface({4, 6, 0, {}}, {4, 6, 0, {}});
        for (int i = 0; i < 36; ++i) {
            // U runs fastest, so i % 6 is the index in U and i / 6 the one in V. When swapped, the
            // top is the column u = 0 instead.
            const int around = swapped ? i / 6 : i % 6, down = swapped ? i % 6 : i / 6;
            const double angle = around * 0.3, radius = down;
            srf->points[i] = {radius * std::cos(angle), radius * std::sin(angle), -0.01 * down, 1, 0};
        }
        for (const double u : along(srf->uDir, 4)) {
            VN_Dvector normal;
            VN_nurbsSrfValueAndNormal(srf.get(), swapped ? 0 : u, swapped ? u : 0, &normal, /*row=*/nullptr,
                                      /*rowDerivative=*/nullptr);
            // At the top the derivative round the tent is 0, so it can't give a normal. The sides
            // slope by only 0.01, which keeps the normal almost vertical, and exchanging U and V
            // turns the cross product round, hence 1 in place of -1.
            expectNear(normal, {0, 0, swapped ? 1.0 : -1.0}, 0.05);
        }
    }

    // A surface that has shrunk to a line has no normal.
    SurfacePtr line = makeSquare();
    line->points[1] = line->points[0];
    line->points[3] = line->points[2];
    // Values that can't be taken for a result: the call must write the zeros itself.
    VN_Dvector normal = {9, 9, 9};
    VN_nurbsSrfValueAndNormal(line.get(), 0.5, 0.5, &normal, /*row=*/nullptr, /*rowDerivative=*/nullptr);
    expectNear(normal, {0, 0, 0}, /*tolerance=*/0);
}

// ---- Control points

TEST(NurbsPoints, PositionsAreWeightedOnce)
{
    CurvePtr curve = makeCurve({4, 4, 0, {}});
    curve->points[1].w = 2;
    // The arguments are a plain position: with weight 2, y = 2 is stored as 4.
    VN_nurbsCrvMovePoint(curve.get(), 1, 1, 2, 3);
    EXPECT_EQ(curve->points[1].y, 4);
    EXPECT_EQ(curve->points[1].flags, unsigned(VN_NURBS_CHANGED));

    const VN_NurbsPointFunc twice = [](double x, double y, double z, double *a, double *b, double *c) {
        *a = 2 * x, *b = 2 * y, *c = 2 * z;
    };
    // This flag selects the point for the mask 1 in both calls below. Point 2 lacks it and must
    // keep its flags at 0.
    curve->points[1].flags |= 1;
    VN_nurbsCrvApplyFunc2Points(curve.get(), curve.get(), twice, /*mask=*/1);
    const float up[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 10, 1}};
    VN_nurbsCrvApplyMatrix(curve.get(), up, /*mask=*/1);

    const VN_NurbsPoint &moved = curve->points[1];
    // The position (1, 2, 3) doubles to (2, 4, 6), and the last row of the matrix, which holds the
    // translation, adds 10 to z. The weight must come through unchanged.
    expectNear({moved.x / moved.w, moved.y / moved.w, moved.z / moved.w}, {2, 4, 16}, 1e-12);
    EXPECT_EQ(moved.w, 2);
    EXPECT_EQ(curve->points[2].flags, 0u);
}

TEST(NurbsPoints, ACappedRowMovesAsOne)
{
    // All points are changed in the same way. In an array that is changed in place, none may be changed twice.
    SurfacePtr srf = makeSurface({3, 4, 0, {}}, {3, 4, 0, {}});
    srf->vStartCap = 1;
    VN_nurbsCapping(srf.get());
    // After capping, the four points of row 0 share one place. Point 15, in the opposite corner,
    // isn't part of the cap. A point moved twice would end up at x + 2.
    const double x = srf->points[0].x, last = srf->points[15].x;
    const VN_NurbsPointFunc move = [](double x, double y, double z, double *a, double *b, double *c) {
        *a = x + 1, *b = y, *c = z;
    };
    VN_nurbsSrfApplyFunc2Points(srf.get(), srf.get(), move, /*mask=*/0);
    for (int i = 0; i < 4; ++i)
        EXPECT_NEAR(srf->points[i].x, x + 1, 1e-6);
    EXPECT_NEAR(srf->points[15].x, last + 1, 1e-12);
}

// Makes the records of the display lines: one at the start of each span. Their points don't matter here.
static void makeLines(VN_NurbsSrf *srf)
{
    // The lines at a fixed U come first, then those at a fixed V. calloc leaves them unmarked.
    srf->noLines = VN_nurbsSrfNoVlines(srf) + VN_nurbsSrfNoUlines(srf);
    srf->lines = static_cast<VN_NurbsLine *>(calloc(srf->noLines, sizeof(VN_NurbsLine)));
    // A line without points counts as not drawn and doesn't get marked.
    for (int i = 0; i < srf->noLines; ++i)
        srf->lines[i].noPoints = 1;
}

// The marks are a range of the spans that the line crosses. On a closed direction it can run over
// the seam, and then firstSpan is the greater one: 6 to 1 out of seven spans means 6, 0 and 1.
static bool isMarked(const VN_NurbsLine &line, int span)
{
    if (!line.dirty)
        return false;
    return line.firstSpan <= line.lastSpan ? span >= line.firstSpan && span <= line.lastSpan
                                           : span >= line.firstSpan || span <= line.lastSpan;
}

TEST(NurbsLines, AMovedPointMarksWhatItChanges)
{
    for (const int closed : {0, 1}) {
        SurfacePtr srf = makeSurface({4, 8, closed, {}}, {3, 7, 1 - closed, {}});
        const SurfacePtr before(VN_nurbsSrfCopy(srf.get()));
        // An open direction has points - order + 1 spans, here 8 - 4 + 1 or 7 - 3 + 1, and a
        // closed one as many as points. An open direction also has a line at its end, so there is
        // one line more than spans.
        const int uSpans = closed ? 8 : 5, vSpans = closed ? 5 : 7;
        ASSERT_EQ(VN_nurbsSrfNoVlines(srf.get()), closed ? 8 : 6);
        ASSERT_EQ(VN_nurbsSrfNoUlines(srf.get()), closed ? 6 : 7);

        for (int point = 0; point < srf->noPoints; ++point) {
            // Each point starts from the old shape and fresh lines, or marks of earlier points
            // could hide a missing one.
            VN_nurbsSrfTransferPoints(before.get(), srf.get());
            VN_nurbsSrfDisposeLines(srf.get());
            makeLines(srf.get());
            VN_nurbsSrfMovePointNoCap(srf.get(), point, 50, 50, 50, 1);

            const auto changed = [&](double u, double v) {
                return length(VN_nurbsSrfValue(srf.get(), u, v) - VN_nurbsSrfValue(before.get(), u, v)) >
                       1e-6;
            };
            for (int u = 0; u < uSpans; ++u)
                for (int v = 0; v < vSpans; ++v) {
                    const VN_NurbsLine &ofU = srf->lines[u],
                                       &ofV = srf->lines[VN_nurbsSrfNoVlines(srf.get()) + v];
                    // The line at the start of a span must be marked if it moves in the middle of a span of the other
                    // direction
                    if (changed(u, v + 0.5)) {
                        EXPECT_TRUE(isMarked(ofU, v)) << point << " u " << u << " v " << v;
                    }
                    if (changed(u + 0.5, v)) {
                        EXPECT_TRUE(isMarked(ofV, u)) << point << " u " << u << " v " << v;
                    }
                    // Nothing may be marked where the whole span stays
                    if (!changed(u + 0.5, v + 0.5)) {
                        // One case is left open, and either answer passes: the span moves, but the
                        // line at its start stays.
                        EXPECT_FALSE(isMarked(ofU, v)) << point << " u " << u << " v " << v;
                        EXPECT_FALSE(isMarked(ofV, u)) << point << " u " << u << " v " << v;
                    }
                }
        }
    }
}

TEST(NurbsLines, MarksGrowTogether)
{
    SurfacePtr srf = makeSurface({4, 10, 0, {}}, {4, 10, 1, {}});
    makeLines(srf.get());
    // U is open, so the last of these lines stands at the end of the range and starts no span.
    const int closing = VN_nurbsSrfNoVlines(srf.get()) - 1;
    srf->lines[0].noPoints = 0; // as if it hadn't been drawn yet

    markDirtyCcrvs(srf.get(), 50); // a point of row 5, which affects the spans 4 to 7 of V
    EXPECT_EQ(srf->lines[0].dirty, 0);
    markDirtyCcrvs(srf.get(), 55);
    markDirtyCcrvs(srf.get(), 65);
    // Row 5 affects the spans 4 to 7 and row 6 the spans 5 to 8, so the joined range is 4 to 8 and
    // leaves out 9.
    EXPECT_TRUE(isMarked(srf->lines[3], 4) && isMarked(srf->lines[3], 8) && !isMarked(srf->lines[3], 9));
    EXPECT_EQ(srf->lines[closing].dirty, 1);

    markDirtyCcrvs(srf.get(), 5); // row 0 affects spans on both sides of the seam, so the whole circle is marked
    for (int span = 0; span < 10; ++span)
        EXPECT_TRUE(isMarked(srf->lines[3], span));
}
