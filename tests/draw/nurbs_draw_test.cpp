/*
 * Tests how NURBS curves and surfaces are turned into lines, drawn, trimmed, hit by the pointer
 * and freed of points. Shapes go through an update or a draw call, which must come before a test
 * reads their lines, and the stored samples are compared with the value at their parameters. The
 * NurbsView tests also look at the picture: show draws, isDrawnAt reads pixels, and pointAt sets
 * the view for the hit functions. Holes are laid out by addLoop in the parameters of the surface,
 * not on the screen.
 */
#include <algorithm>
#include <cmath>
#include <random>

#include "core/deform/point_remap.h"
#include "core/geometry/trim/composite.h"
#include "core/geometry/trim/trim_line.h"
#include "core/system/vector_operators.h"
#include "draw/geometry.h"
#include "tests/draw/view_of_curves.h"
#include "tests/geometry/sample_nurbs.h"

struct NurbsView : ViewOfCurves {
};

// Points are stored multiplied by their weight. Multiplying x and y by it keeps the weight and
// still puts the point at (x, y).
static void movePoint(VN_NurbsPoint &point, double x, double y)
{
    point = {x * point.w, y * point.w, 0, point.w, point.flags};
}

TEST_F(NurbsView, ShowsCurvesAndFindsTheirSamples)
{
    for (const Layout &layout : {Layout{4, 8, 0, {}}, Layout{4, 8, 1, {}},
                                 Layout{3, 8, 0, {0, 0, 1, 2, 2, 3, 4, 5, 5}}, Layout{2, 8, 1, {}}}) {
        SCOPED_TRACE("order " + std::to_string(layout.order) + (layout.closed ? " closed" : ""));
        gl::cpack(BLACK);
        gl::clear();
        gl::cpack(WHITE);
        const CurvePtr curve = makeCurve(layout, true);
        // Places the points on a circle of radius 80. The last stands at 0.7 * 7 = 4.9 radians,
        // short of a full turn, and the centre stays free for the miss at the end of the round.
        for (int i = 0; i < 8; ++i)
            movePoint(curve->points[i], 100 + 80 * std::cos(0.7 * i), 100 + 80 * std::sin(0.7 * i));
        show([&] { VN_nurbsCrvDraw(curve.get()); });

        for (const double u : along(curve->dir, 30)) {
            const VN_Dvector at = VN_nurbsCrvValue(curve.get(), u);
            EXPECT_TRUE(isDrawnAt(at.x, at.y)) << u;

            // A hit returns the parameter at which a new point would be inserted.
            pointAt(float(at.x), float(at.y));
            int hit = -1;
            ASSERT_EQ(VN_nurbsCrvHit(&view, curve.get(), VN_identite, &hit), 1) << u;
            double parameter = 0;
            if (VN_nurbsCrvIndexHit(curve.get(), &hit, &parameter, /*hit=*/0)) {
                const double step = layout.order == 2 ? 60 : 20;
                EXPECT_LT(length(VN_nurbsCrvValue(curve.get(), parameter) - at), step) << u;
            }
        }
        pointAt(100, 100);
        int hit = -1;
        EXPECT_EQ(VN_nurbsCrvHit(&view, curve.get(), VN_identite, &hit), 0);
    }
}

TEST(NurbsFlatten, KeepsParametersAndKnots)
{
    // A knot span gives as many points as steps, and an open curve one more at its end: 3 * 4 + 1
    // = 13 and 2 * 3 + 1 = 7, while the closed curve ends where it began and has 4 * 2 = 8. The
    // start of a span is marked, the end of an open curve is not; the double knot at 1 falls on
    // point 3.
    const struct {
        Layout layout;
        int steps, points;
        std::vector<int> atKnot, atMultipleKnot;
    } cases[] = {{{4, 6, 0, {0, 0, 0, 1, 2, 3, 3, 3}}, 4, 13, {0, 4, 8}, {}},
                 {{3, 5, 0, {0, 0, 1, 1, 2, 2}}, 3, 7, {0}, {3}},
                 {{4, 4, 1, {0, 1, 2, 3, 4}}, 2, 8, {0, 2, 4, 6}, {}}};
    for (const auto &c : cases) {
        const CurvePtr curve = makeCurve(c.layout, true);
        curve->noStep = c.steps;
        const CurvePtr line(VN_nurbsCrvFlatten(curve.get()));
        ASSERT_EQ(line->dir.noPoints, c.points);
        EXPECT_EQ(line->dir.order, 2);
        EXPECT_EQ(line->dir.end, curve->dir.end);
        std::vector<int> atKnot, atMultipleKnot;
        for (int i = 0; i < c.points; ++i) {
            const VN_NurbsPoint &point = line->points[i];
            // The flat curve has order 2, so its knot i is the parameter of its point i and can be
            // fed to the original curve.
            expectNear({point.x, point.y, point.z}, textbookValue(*curve, line->dir.knots[i]), 1e-9);
            if (point.flags == VN_NURBSPT_AT_KNOT)
                atKnot.push_back(i);
            if (point.flags == (VN_NURBSPT_AT_KNOT | VN_NURBSPT_AT_MULTIPLE_KNOT))
                atMultipleKnot.push_back(i);
        }
        EXPECT_EQ(atKnot, c.atKnot);
        EXPECT_EQ(atMultipleKnot, c.atMultipleKnot);
    }
}

// ---- Surfaces

static void expectOnSurface(const VN_NurbsSrf &srf, const char *when)
{
    // Each sample stores its parameters and its place, which must agree. A failed ASSERT leaves
    // this function alone, so a caller that must stop wraps the call in ASSERT_NO_FATAL_FAILURE.
    for (int i = 0; i < srf.noLines; ++i)
        for (int k = 0; k < srf.lines[i].noPoints; ++k) {
            const VN_NurbsLinePoint &point = srf.lines[i].points[k];
            const VN_Dvector apart =
                VN_nurbsSrfValue(&srf, point.u, point.v) - VN_Dvector{point.x, point.y, point.z};
            ASSERT_LT(length(apart), 1e-9) << when << ", line " << i << " point " << k;
        }
}

// When points move, only parts of the lines are made anew. These must be all parts that have changed.
TEST(NurbsLines, FollowMovedPoints)
{
    std::mt19937 random(7);
    for (int round = 0; round < 200; ++round) {
        SurfacePtr srf = makeSurface(randomLayout(random), randomLayout(random), true);
        srf->vCurveDraw = 1 + round % 3;
        VN_nurbSrfUpdateLines(srf.get());
        int shown = 0;
        for (int i = 0; i < srf->noLines; ++i)
            shown += srf->lines[i].noPoints > 1;
        ASSERT_GE(shown, 2);
        expectOnSurface(*srf, "new");

        for (int move = 0; move < 5; ++move) {
            // The five moves shift 1, 2, 3, 1 and 2 points before a single update, so the changes
            // of several points have to be collected.
            for (int i = 0; i <= move % 3; ++i)
                VN_nurbsSrfMovePoint(srf.get(), int(random() % unsigned(srf->noPoints)), move, i, 9, 1.5);
            // A new number of steps also changes the samples of lines that the moved point does
            // not reach.
            if (move == 3)
                srf->uNoStep = 5;
            VN_nurbSrfUpdateLines(srf.get());
            ASSERT_NO_FATAL_FAILURE(expectOnSurface(*srf, "moved")) << "round " << round;
        }
    }
}

TEST(NurbsLines, StandAtTheKnots)
{
    // Order 4 with 4 points is a single span, so lines stand at the borders alone: two at constant
    // U, stored first, then two at constant V.
    const SurfacePtr span = makeSurface({4, 4, 0, {}}, {4, 4, 0, {}});
    VN_nurbSrfUpdateLines(span.get());
    ASSERT_EQ(span->noLines, 4);
    for (int i = 0; i < 4; ++i) {
        EXPECT_EQ(span->lines[i].noPoints, 4);
        EXPECT_EQ(span->lines[i].kind, i < 2 ? VN_LINE_CONSTANT_U : VN_LINE_CONSTANT_V);
    }
    EXPECT_EQ(span->lines[1].points[0].u, span->uDir.end);

    // A double knot gets only one line.
    const SurfacePtr crease = makeSurface({3, 5, 0, {0, 0, 1, 1, 2, 2}}, {2, 2, 0, {}});
    VN_nurbSrfUpdateLines(crease.get());
    std::vector<double> positions;
    for (int i = 0; i < VN_nurbsSrfNoVlines(crease.get()); ++i)
        if (crease->lines[i].noPoints)
            positions.push_back(crease->lines[i].points[0].u);
    EXPECT_EQ(positions, (std::vector<double>{0, 1, 2}));
}

// A surface from 20 to 180 in x and y, bent in between, with parameters from 0 to 5 in both directions
static SurfacePtr makeSheet()
{
    SurfacePtr srf =
        makeSurface({4, 8, 0, {0, 0, 0, 1, 2, 3, 4, 5, 5, 5}}, {4, 8, 0, {0, 0, 0, 1, 2, 3, 4, 5, 5, 5}});
    // sin(i / 8) takes the whole row number and sin(i % 8) the column, so each row shifts in x and
    // each column in y as a whole, by up to 8.
    for (int i = 0; i < 64; ++i)
        movePoint(srf->points[i], 20 + 160.0 / 7 * (i % 8) + 8 * std::sin(i / 8),
                  20 + 160.0 / 7 * (i / 8) + 8 * std::sin(i % 8));
    return srf;
}

static void addLoop(VN_NurbsSrf *srf, double u, double v, double radius)
{
    // 64 steps of pi / 32 make one full turn. The minus before the sine makes the loop run
    // clockwise in the parameters and puts its lowest point at index 16, which a later test uses.
    CurvePtr loop(VN_nurbsCompGetClosedNC(64));
    for (int i = 0; i < 64; ++i)
        loop->points[i] = {u + radius * std::cos(i * M_PI / 32), v - radius * std::sin(i * M_PI / 32), 0, 1,
                           0};
    VN_NurbsCompCrv *trim = VN_nurbsCompFromCurve(loop.get());
    VN_nurbsSrfAddTrim(srf, trim);
    VN_nurbsCompDispose(&trim);
}

TEST_F(NurbsView, HolesCutLinesOff)
{
    const SurfacePtr srf = makeSheet();
    addLoop(srf.get(), 2.2, 2.4, 1.3);
    addLoop(srf.get(), 4.2, 4.2, 0.1); // lies between the lines
    show([&] { VN_nurbsSrfDraw(srf.get(), /*unused=*/0); });
    expectOnSurface(*srf, "trimmed");

    // The part of each line that is left lies outside the first hole.
    for (const VN_NurbsLineKind kind : {VN_LINE_CONSTANT_U, VN_LINE_CONSTANT_V})
        for (int at = 1; at < 5; ++at) {
            // Adds up the pieces of the line. At constant U the u terms cancel, so the sum is the
            // length in v, and the other way round.
            double left = 0;
            for (int i = 0; i < srf->noLines; ++i) {
                const VN_NurbsLine &line = srf->lines[i];
                const VN_NurbsLinePoint &from = line.points[0], &to = line.points[line.noPoints - 1];
                if (line.kind == kind && (kind == VN_LINE_CONSTANT_U ? from.u : from.v) == at)
                    left += to.u - from.u + to.v - from.v;
            }
            // For the line at u = 1, away is -1.2 and the hole takes 2 * sqrt(1.69 - 1.44) = 1, so
            // 4 of 5 are left. The line at u = 4 is 1.8 away and stays whole.
            const double away = at - (kind == VN_LINE_CONSTANT_U ? 2.2 : 2.4);
            const double hole = std::fabs(away) < 1.3 ? 2 * std::sqrt(1.3 * 1.3 - away * away) : 0;
            EXPECT_NEAR(left, 5 - hole, 0.02) << (kind == VN_LINE_CONSTANT_U ? "u " : "v ") << at;
        }

    const auto isDrawn = [&](double u, double v) {
        const VN_Dvector at = VN_nurbsSrfValue(srf.get(), u, v);
        return isDrawnAt(at.x, at.y);
    };
    for (double along = 0.05; along < 5; along += 0.1)
        EXPECT_TRUE(isDrawn(0, along) && isDrawn(5, along) && isDrawn(along, 0) && isDrawn(along, 5))
            << along;
    EXPECT_TRUE(isDrawn(2.2 + 1.3, 2.4));
    EXPECT_TRUE(isDrawn(4.3, 4.2));
    EXPECT_FALSE(isDrawn(2, 2.4)) << "in the hole";
    EXPECT_FALSE(isDrawn(3, 2)) << "in the hole, at a crossing";
    EXPECT_FALSE(isDrawn(4.5, 3.5)) << "between the lines";
}

TEST(NurbsTrims, AreSampledFromPieceToPiece)
{
    const SurfacePtr srf = makeSheet();
    addLoop(srf.get(), 2, 2, 1);
    VN_NurbsCompCrv *trim = srf->trims[0];
    // A second piece, equal to the first, begins where the closed first one ends. The step from
    // piece to piece must therefore be as small as the others.
    CurvePtr second(VN_nurbsCrvCopy(trim->curves[0]));
    trim->curves = static_cast<__VN_NurbsCrv **>(realloc(trim->curves, 2 * sizeof(__VN_NurbsCrv *)));
    trim->curves[trim->count++] = second.release();
    vn_nurbsSrfSampleTrims(srf.get());
    vn_nurbsSrfSampleTrims(srf.get()); // replaces the first samples
    // Two curves of 64 spans with 500 samples each. A second run that appended would give twice as
    // many.
    ASSERT_EQ(trim->auxCount, 2 * 64 * 500);
    double widest = 0;
    for (int i = 1; i < trim->auxCount; ++i)
        widest = std::max(
            widest, std::hypot(trim->aux[i].u - trim->aux[i - 1].u, trim->aux[i].v - trim->aux[i - 1].v));
    EXPECT_LT(widest, 0.001);
}

TEST(NurbsLines, CoverWhatRandomHolesLeave)
{
    std::mt19937 random(3);
    const auto upTo = [&](double most) { return most * (random() % 1000) / 1000.0; };
    for (int round = 0; round < 200; ++round) {
        SCOPED_TRACE(round);
        const SurfacePtr srf = makeSurface(randomLayout(random), randomLayout(random), true);
        srf->vCurveDraw = 1 + round % 2;
        const VN_NurbsDir &u = srf->uDir, &v = srf->vDir;
        // radius stays below half the shorter side, and the centre keeps at least that distance to
        // the borders, so the hole lies within the surface.
        const double reach = std::min(u.end - u.start, v.end - v.start) / 2, radius = upTo(reach);
        const double atU = u.start + radius + upTo(u.end - u.start - 2 * radius);
        const double atV = v.start + radius + upTo(v.end - v.start - 2 * radius);
        addLoop(srf.get(), atU, atV, radius);
        VN_nurbSrfUpdateLines(srf.get());
        expectOnSurface(*srf, "trimmed");

        // Each line of the untrimmed surface must be drawn where it lies outside the hole, and only there.
        const SurfacePtr original(VN_nurbsSrfCopy(srf.get()));
        VN_NurbsSrf *untrimmed = original.get();
        VN_nurbsSrfTrmDispose(&untrimmed);
        VN_nurbSrfUpdateLines(untrimmed);
        for (int i = 0; i < untrimmed->noLines; ++i) {
            const VN_NurbsLine &line = untrimmed->lines[i];
            for (int k = 0; k + 1 < line.noPoints; ++k) {
                // Tests the middle of each segment. Those close to the rim are skipped, as the
                // loop is not an exact circle.
                const double pointU = (line.points[k].u + line.points[k + 1].u) / 2;
                const double pointV = (line.points[k].v + line.points[k + 1].v) / 2;
                const double away = std::hypot(pointU - atU, pointV - atV);
                if (std::fabs(away - radius) < 0.01 * radius + 1e-4)
                    continue;

                bool covered = false;
                for (int j = 0; j < srf->noLines; ++j) {
                    const VN_NurbsLine &piece = srf->lines[j];
                    const VN_NurbsLinePoint &from = piece.points[0], &to = piece.points[piece.noPoints - 1];
                    // A piece runs along one parameter, so the box from its first to its last
                    // point is the piece itself; 1e-9 allows for rounding.
                    covered |= piece.kind == line.kind && from.u <= pointU + 1e-9 && pointU <= to.u + 1e-9 &&
                               from.v <= pointV + 1e-9 && pointV <= to.v + 1e-9;
                }
                // A trimmed surface shows its borders as trims, so none of its lines may cover
                // them.
                const bool onBorder =
                    pointU == u.start || pointU == u.end || pointV == v.start || pointV == v.end;
                ASSERT_EQ(covered, away > radius && !onBorder) << pointU << " " << pointV;
            }
        }
    }
}

// A projected curve straight from (0.5, 0.5) to (4.5, 0.9), beyond all holes that addLoop makes
static void addProjected(VN_NurbsSrf *srf)
{
    CurvePtr line(VN_nurbsCompGetOpenNC(2));
    line->points[0] = {0.5, 0.5, 0, 1, 0};
    line->points[1] = {4.5, 0.9, 0, 1, 0};
    srf->projs = static_cast<VN_NurbsCompCrv **>(calloc(1, sizeof(VN_NurbsCompCrv *)));
    srf->projs[0] = VN_nurbsCompFromCurve(line.get());
    srf->noProjs = 1;
}

TEST_F(NurbsView, TellsWhatOfASurfaceIsUnderThePointer)
{
    const SurfacePtr plain = makeSheet(), trimmed = makeSheet();
    addLoop(trimmed.get(), 2.2, 2.4, 1.3);
    // u and v are the place pointed at, param is the fixed parameter of the line that should be
    // hit, and along the position on it. The first case points at (1, 4.5) and expects the line at
    // u = 1, hit near v = 4.5.
    const struct {
        double u, v;
        int kind;
        double param, along;
        const char *guards;
    } cases[] = {{1, 4.5, VN_LINE_CONSTANT_U, 1, 4.5, "a line along V"},
                 {4.5, 4, VN_LINE_CONSTANT_V, 4, 4.5, "a line along U"},
                 {0, 2.5, VN_LINE_CONSTANT_U, 0, 2.5, "the border, which a trimmed surface shows as a trim"},
                 {2.5, 5, VN_LINE_CONSTANT_V, 5, 2.5, "its other side"},
                 {2.9, 5, VN_LINE_CONSTANT_V, 5, 2.9, "a side next to the end of a line"},
                 {0.4, 0, VN_LINE_CONSTANT_V, 0, 0.4, "a side beside its corner"},
                 {4.6, 5, VN_LINE_CONSTANT_V, 5, 4.6, "the other side beside its corner"},
                 {2.5, 0.7, VN_LINE_PROJECTED, 0, 0, "a projected curve"}};
    for (const SurfacePtr *srf : {&plain, &trimmed}) {
        addProjected(srf->get());
        for (const auto &c : cases) {
            SCOPED_TRACE(std::string(c.guards) + (srf == &trimmed ? ", trimmed" : ""));
            const VN_Dvector at = VN_nurbsSrfValue(srf->get(), c.u, c.v);
            pointAt(float(at.x), float(at.y));
            int hit = -1, kind = -1, curve = -1;
            double param = -1, along = -1;
            ASSERT_EQ(VN_nurbsSrfHit(&view, srf->get(), VN_identite, &hit), 1);
            VN_nurbsSrfIndHit(srf->get(), hit, /*alongLine=*/0, &kind, &curve, &param);
            ASSERT_EQ(kind, c.kind);
            if (kind == VN_LINE_PROJECTED) {
                EXPECT_EQ(curve, 0);
                continue;
            }
            VN_nurbsSrfIndHit(srf->get(), hit, /*alongLine=*/1, &kind, &curve, &along);
            EXPECT_NEAR(param, c.param, 1e-9);
            EXPECT_NEAR(along, c.along, 0.5);
        }
    }

    int hit = -1, kind = -1, curve = -1;
    double param = -1;
    // At this angle the rim passes about (1.50, 1.31), well away from the lines at whole
    // parameters, so the trim is the nearest thing.
    const VN_Dvector edge =
        VN_nurbsSrfValue(trimmed.get(), 2.2 + 1.3 * std::cos(2.14), 2.4 - 1.3 * std::sin(2.14));
    pointAt(float(edge.x), float(edge.y));
    ASSERT_EQ(VN_nurbsSrfHit(&view, trimmed.get(), VN_identite, &hit), 1);
    VN_nurbsSrfIndHit(trimmed.get(), hit, /*alongLine=*/0, &kind, &curve, &param);
    EXPECT_EQ(kind, VN_LINE_TRIM);
    EXPECT_EQ(curve, 0);

    const VN_Dvector hole = VN_nurbsSrfValue(trimmed.get(), 2.2, 2.4);
    pointAt(float(hole.x), float(hole.y));
    EXPECT_EQ(VN_nurbsSrfHit(&view, trimmed.get(), VN_identite, &hit), 0);
}

TEST_F(NurbsView, ShowsTheNetOfControlPoints)
{
    for (const int closed : {0, 1}) {
        gl::cpack(BLACK);
        gl::clear();
        gl::cpack(WHITE);
        const SurfacePtr srf = makeSurface({3, 4, closed, {}}, {3, 3, 0, {}}, true);
        // Columns stand at x = 20, 60, 100 and 140, rows at y = 20, 80 and 140, with the last
        // column 20 higher. In a closed net the line from (140, 160) back to (20, 140) passes (80,
        // 150), which stays empty in an open one.
        for (int i = 0; i < 12; ++i)
            movePoint(srf->points[i], 20 + 40 * (i % 4), 20 + 60 * (i / 4) + (i % 4 == 3 ? 20 : 0));
        show([&] { VN_nurbsSrfDrawControlMesh(srf.get()); });
        EXPECT_TRUE(isDrawnAt(80, 80) && isDrawnAt(60, 50) && isDrawnAt(140, 70));
        EXPECT_FALSE(isDrawnAt(80, 50));
        EXPECT_EQ(isDrawnAt(80, 150), bool(closed)) << "from the last column back to the first";
    }
}

// ---- Removed points

TEST(NurbsRows, LeaveTheOthersAsTheyWere)
{
    for (const int column : {0, 1})
        for (const int uniformity : {VN_KNOTS_UNIFORM, VN_KNOTS_NON_UNIFORM, VN_KNOTS_CHORD_LENGTH})
            for (int gone = 0; gone < 6; ++gone) {
                SCOPED_TRACE("parametrisation " + std::to_string(uniformity) + ", number " +
                             std::to_string(gone));
                SurfacePtr srf = makeSurface({4, 6, column, {}}, {3, 6, 0, {}}, true);
                srf->uniformity = uniformity;
                VN_knotsSrfReparametrization(srf.get());
                const SurfacePtr before(VN_nurbsSrfCopy(srf.get()));
                const VN_NurbsDir &u = srf->uDir, &v = srf->vDir;
                addLoop(srf.get(), (u.start + u.end) / 2, (v.start + v.end) / 2, 0.1);

                // The map has room for the 36 old points. Deleting writes the new index of each
                // through VN_gblIndex, or a negative number if the point is gone; the pointer is
                // taken back afterwards, as map ends with the round.
                std::vector<int32_t> map(36);
                VN_gblIndex = map.data();
                // Names one point of the row or column to delete: 12 + gone is column gone in row
                // 2, and 6 * gone + 2 is column 2 in row gone.
                ASSERT_EQ(VN_nurbsSrfDeleteRow(srf.get(), column ? 12 + gone : 6 * gone + 2, column), 1);
                VN_gblIndex = nullptr;
                ASSERT_EQ(srf->noPoints, 30);
                EXPECT_TRUE(vn_nurbsDirValid(&u) && vn_nurbsDirValid(&v));
                for (int i = 0; i < 36; ++i) {
                    ASSERT_EQ(map[i] < 0, (column ? i % 6 : i / 6) == gone);
                    EXPECT_TRUE(map[i] < 0 || srf->points[map[i]].x == before->points[i].x);
                }

                const VN_NurbsPoint &hole = srf->trims[0]->curves[0]->points[16]; // the lowest point of the hole
                // u and v refer to the surface and give the range after the deletion, so the trim
                // must have followed any change of it.
                EXPECT_NEAR(hole.x, (u.start + u.end) / 2, 1e-9) << "in the middle, as before";
            }

    // Order 4 needs 4 points, so the U direction can lose none; V has 5 for order 3 and can.
    SurfacePtr least = makeSurface({4, 4, 0, {}}, {3, 5, 0, {}});
    EXPECT_EQ(VN_nurbsSrfDeleteRow(least.get(), /*point=*/0, /*column=*/1), 0);
    EXPECT_EQ(VN_nurbsSrfDeleteRow(least.get(), /*point=*/0, /*column=*/0), 1);
}

TEST(NurbsPoints, TaggedOnesLeaveAtOnce)
{
    CurvePtr curve = makeCurve({4, 8, 0, {}}, true);
    EXPECT_EQ(VN_crvDeleteTagPoints(curve.get()), 0);

    const CurvePtr before(VN_nurbsCrvCopy(curve.get()));
    std::vector<int32_t> map(8);
    VN_gblIndex = map.data();
    for (const int tagged : {0, 3, 4})
        curve->points[tagged].flags |= VN_NURBSPT_TAGGED;
    EXPECT_EQ(VN_crvDeleteTagPoints(curve.get()), 1);
    VN_gblIndex = nullptr;
    // Without 0, 3 and 4, the points 1 and 2 become 0 and 1, and 5, 6 and 7 become 2, 3 and 4.
    EXPECT_EQ(map, (std::vector<int32_t>{-1, 0, 1, -1, -1, 2, 3, 4}));
    ASSERT_EQ(curve->dir.noPoints, 5);
    EXPECT_TRUE(vn_nurbsDirValid(&curve->dir));
    EXPECT_EQ(curve->points[2].x, before->points[5].x);

    // Leaves 3 of 5 points, fewer than order 4 needs. The call still reports success, but the
    // curve loses its knots. VN_gblIndex is null again, so this deletion has to do without a map.
    curve->points[0].flags = curve->points[1].flags = VN_NURBSPT_TAGGED;
    EXPECT_EQ(VN_crvDeleteTagPoints(curve.get()), 1);
    EXPECT_EQ(curve->dir.noKnots, 0) << "too few points for a curve";
}
