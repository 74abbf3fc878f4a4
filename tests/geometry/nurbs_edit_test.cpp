/*
 * Checks that reversing, swapping, knot insertion and splitting of NURBS curves and surfaces leave
 * the geometry as it was. The tests build a rational or plain sample, keep a copy or the untouched
 * original, apply one edit, and then compare values at matching parameters, which are mirrored,
 * swapped or shifted as the edit demands. Where control points are renumbered, a PointMap has to
 * be alive during the edit, because the numbers arrive through the global VN_gblIndex. Surfaces
 * also carry a hole whose place in space is measured before and after, so curves in parameter
 * space are checked along with the control points.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "core/deform/point_remap.h"
#include "core/geometry/nurbs/nurbs_edit.h"
#include "core/geometry/surface_mesh.h"
#include "core/geometry/trim/composite.h"
#include "core/system/vector_operators.h"
#include "tests/geometry/sample_mesh.h"
#include "tests/geometry/sample_nurbs.h"

// These edits change the description of a shape, but never the shape.

static const std::vector<Layout> layouts = {
    {2, 5, 0, {}},
    {2, 5, 1, {0, 1, 1.5, 3, 4, 7}},
    {3, 5, 0, {0, 0, 1, 1.5, 3, 3}},
    {3, 5, 1, {0, 1, 1.5, 3, 4, 7}},
    {4, 4, 0, {}},
    {4, 8, 0, {2, 2, 2, 3, 3, 4, 4.5, 5, 5, 5}},
    {4, 6, 0, {0, 1, 2, 3, 4, 5, 6, 8}}, // without clamped ends
    {4, 4, 1, {0, 1, 1.5, 3, 4}},
    {4, 7, 1, {1, 2, 4, 5, 5.5, 6, 8, 9}},
    {4, 6, 1, {0, 0, 0, 1, 1, 1, 2}}, // the first knot is repeated at the end
    {5, 7, 1, {0, 1, 1.5, 3, 4, 4.5, 6, 7}},
    {6, 9, 0, {}},
};

// Records the new numbers of points while it lives.
struct PointMap {
    // Indexed by the old point number and holding the new one. An entry the edit never writes
    // keeps -1, which the reversal tests read as "stayed in place" and the insertion tests as "no
    // longer exists".
    std::vector<int32_t> map;

    // The global points straight into the vector's storage, so the map must have room for every
    // point that exists before the edit, and only one PointMap may live at a time: a second one
    // would take over the global, and its destructor would clear it for both.
    explicit PointMap(int points) : map(points, -1) { VN_gblIndex = map.data(); }
    // A copy's destructor would reset the global while the original still expects to record.
    PointMap(const PointMap &) = delete;
    ~PointMap() { VN_gblIndex = nullptr; }
};

// The comparison is exact because points that are only renumbered must keep their values bit for
// bit. The fifth member of a point is left out.
static bool samePoint(const VN_NurbsPoint &a, const VN_NurbsPoint &b)
{
    return a.x == b.x && a.y == b.y && a.z == b.z && a.w == b.w;
}

// Moves a parameter into the range, by whole periods if the direction is closed
static double wrapped(const VN_NurbsDir &dir, double u)
{
    // With a range of 0 to 7, u = -2 gives -2 - 7 * floor(-2 / 7) = 5, and u = 7 gives 0, so the
    // end of a closed direction lands on its start. An open direction returns u unchanged, even
    // outside the range.
    const double period = dir.end - dir.start;
    return dir.closed ? u - period * std::floor((u - dir.start) / period) : u;
}

// ---- Reversal

TEST(NurbsReverse, ACurveRunsTheOtherWay)
{
    for (const Layout &layout : layouts) {
        SCOPED_TRACE("order " + std::to_string(layout.order) + (layout.closed ? " closed" : ""));
        CurvePtr curve = makeCurve(layout, /*rational=*/true);
        const CurvePtr before(VN_nurbsCrvCopy(curve.get()));
        const PointMap moved(layout.points);
        // Afterwards the parameter u of the copy belongs to start + (end - u): in a range of 0 to
        // 4, the value at 1 is found at 3.
        VN_nurbsCrvInverse(curve.get());
        for (int i = 0; i < layout.points; ++i)
            EXPECT_TRUE(samePoint(curve->points[moved.map[i] < 0 ? i : moved.map[i]], before->points[i]));

        // A closed curve, too, still begins at the same point.
        for (const double u : along(before->dir, 17))
            expectNear(VN_nurbsCrvValue(curve.get(), curve->dir.start + (before->dir.end - u)),
                       VN_nurbsCrvValue(before.get(), u), 1e-9);
    }
}

// Moves control points by different distances, as edits and animations do
static void bend(VN_NurbsPoint *points, int count)
{
    // Coordinates are stored multiplied by the weight, so they are divided by w, changed and
    // multiplied again. With w = 2 and a stored x of 4, the real x is 2, becomes 2.8 and is stored
    // as 5.6. The shift depends on a point's position alone, not on its number, so a reversed
    // shape and its original are bent alike although their points are in a different order.
    for (VN_NurbsPoint *point = points; point < points + count; ++point) {
        // Both values are read before x is changed, so z is shifted by the old position.
        const double x = point->x / point->w, y = point->y / point->w;
        point->x = (x + 0.2 * x * x) * point->w;
        point->z += 0.5 * std::sin(x + y) * point->w;
    }
}

// The knots of a curve are computed anew after edits and in each frame of an animated shape. Whatever they are based
// on, a reversed curve must bend like the original.
TEST(NurbsReverse, ACurveBendsAsItDidBefore)
{
    for (const Layout &layout : layouts)
        for (const int uniformity : {VN_KNOTS_OPEN_UNIFORM, VN_KNOTS_CHORD_LENGTH, VN_KNOTS_CENTRIPETAL}) {
            SCOPED_TRACE("order " + std::to_string(layout.order) + (layout.closed ? " closed " : " ") +
                         NURBS_KNOTS_NAME[uniformity]);
            CurvePtr curve = makeCurve(layout, /*rational=*/true);
            curve->uniformity = uniformity;
            // The knots are computed before the copy is taken, so that both curves start out with
            // the same ones.
            VN_knotsCrvReparametrization(curve.get());
            const CurvePtr before(VN_nurbsCrvCopy(curve.get()));
            VN_nurbsCrvInverse(curve.get());
            // The order matters: bend() changes the points in place, so the unbent comparison has
            // to come first.
            for (const bool bent : {false, true}) {
                for (__VN_NurbsCrv *each : {curve.get(), before.get()}) {
                    if (bent)
                        bend(each->points, layout.points);
                    VN_knotsCrvReparametrization(each);
                }
                for (const double u : along(before->dir, 17))
                    expectNear(VN_nurbsCrvValue(curve.get(), curve->dir.start + (before->dir.end - u)),
                               VN_nurbsCrvValue(before.get(), u), 1e-4);
            }
        }
}

// Points of surfaces with construction relations are numbered this way in saved scenes.
TEST(NurbsReverse, TheLastPointMayComeFirst)
{
    for (const Layout &layout : layouts) {
        SCOPED_TRACE("order " + std::to_string(layout.order) + (layout.closed ? " closed" : ""));
        CurvePtr curve = makeCurve(layout, /*rational=*/true);
        const CurvePtr before(VN_nurbsCrvCopy(curve.get()));
        // Unlike in the tests above, point i goes to points - 1 - i even if the curve is closed.
        // With 5 points, 0 becomes 4. The start of a closed curve can therefore end up at another
        // knot than the first.
        vn_nurbsCrvReverse(curve.get(), nullptr, /*movesSeam=*/true);
        for (int i = 0; i < layout.points; ++i)
            EXPECT_TRUE(samePoint(curve->points[layout.points - 1 - i], before->points[i]));

        // The old start lies at one of the knots. From there the curve runs backwards.
        const auto runsBackFrom = [&](double start) {
            // Walks forwards along the copy and backwards from the candidate. On a closed curve,
            // wrapped() brings a parameter that falls below the start back in at the end. One
            // sample that is off by more than 1e-9 rules the candidate out.
            for (const double u : along(before->dir, 17)) {
                const double back = wrapped(curve->dir, start - (u - before->dir.start));
                if (length(VN_nurbsCrvValue(curve.get(), back) - VN_nurbsCrvValue(before.get(), u)) > 1e-9)
                    return false;
            }
            return true;
        };
        // Which knot holds the old start depends on the layout, so each is tried and one match is
        // enough.
        const std::vector<double> knots = knotsOf(curve->dir);
        EXPECT_TRUE(std::any_of(knots.begin(), knots.end(), runsBackFrom));
    }
}

TEST(NurbsReverse, TheSpacingOfKnotsTurns)
{
    // The range stays and the gaps between knots are reversed. In the closed cases the gaps 1, 2,
    // 3, 4 become 4, 3, 2, 1, so 0, 1, 3, 6, 10 turns into 0, 4, 7, 9, 10. In the open case the
    // inner knot 1 of the range 0 to 3 moves to 3 - 1 = 2.
    const struct {
        Layout layout;
        std::vector<double> after;
    } cases[] = {
        {{4, 5, 0, {0, 0, 0, 1, 3, 3, 3}}, {0, 0, 0, 2, 3, 3, 3}},
        {{4, 4, 1, {0, 1, 3, 6, 10}}, {0, 4, 7, 9, 10}},
        {{3, 4, 1, {0, 1, 3, 6, 10}}, {0, 4, 7, 9, 10}},
    };
    for (const auto &c : cases) {
        CurvePtr curve = makeCurve(c.layout);
        VN_nurbsCrvInverse(curve.get());
        EXPECT_EQ(knotsOf(curve->dir), c.after);
    }
}

// Adds a small hole of a rational curve that doesn't cross the seam
static void addHole(VN_NurbsSrf *srf, double position = 0.6, double radius = 0.1)
{
    // The position is a fraction of the u range, whereas the radius is in parameter units, so
    // callers must choose both so that the loop stays inside the surface. The control points sit
    // at 0, 1, 2, 3 and 4 radians, which is less than a full turn, so the loop runs
    // counterclockwise in u and v without crossing itself.
    CurvePtr loop = makeCurve({3, 5, 1, {}}, /*rational=*/true);
    const double u = srf->uDir.start + position * (srf->uDir.end - srf->uDir.start);
    const double v = srf->vDir.start + 0.6 * (srf->vDir.end - srf->vDir.start);
    for (int i = 0; i < 5; ++i) {
        VN_NurbsPoint &point = loop->points[i];
        point = {(u + radius * std::cos(i)) * point.w, (v + radius * std::sin(i)) * point.w, 0, point.w, 0};
    }
    // The loop and the composite curve are both released at the end of this function, so the
    // surface has to hold data of its own.
    VN_NurbsCompCrv *trim = VN_nurbsCompFromCurve(loop.get());
    VN_nurbsSrfAddTrim(srf, trim);
    VN_nurbsCompDispose(&trim);
}

// The middle of the hole's control points, in space
static VN_Dvector placeOfHole(const VN_NurbsSrf *srf)
{
    // Relies on addHole() having made the only trim, with one curve of 5 points. The mean doesn't
    // depend on the order of the points, so it stays comparable after the loop has been reversed.
    const __VN_NurbsCrv *loop = srf->trims[0]->curves[0];
    double u = 0, v = 0;
    for (int i = 0; i < 5; ++i) {
        u += loop->points[i].x / loop->points[i].w / 5;
        v += loop->points[i].y / loop->points[i].w / 5;
    }
    // A loop that was moved by a whole period, or not mirrored along with its surface, could lie
    // outside the range, so this is checked before the surface is evaluated.
    EXPECT_TRUE(u >= srf->uDir.start && u <= srf->uDir.end && v >= srf->vDir.start && v <= srf->vDir.end);
    return VN_nurbsSrfValue(srf, u, v);
}

// The signed area of the hole. The loop must not change its direction, seen from the side of the normal.
static double signedArea(const VN_NurbsSrf *srf)
{
    // This is the shoelace sum without the factor 1/2: a counterclockwise unit square gives 2.
    // Only its sign is used.
    const __VN_NurbsCrv *loop = srf->trims[0]->curves[0];
    double area = 0;
    for (int i = 0; i < 5; ++i) {
        const VN_NurbsPoint &a = loop->points[i], &b = loop->points[(i + 1) % 5];
        area += a.x / a.w * b.y / b.w - b.x / b.w * a.y / a.w;
    }
    return area;
}

TEST(NurbsReverse, HolesStayWhereTheyAre)
{
    // The values 1, 2 and 3 are a bit mask: bit 1 reverses u, bit 2 reverses v, and 3 reverses
    // both.
    for (const Layout &u : layouts)
        for (const Layout &v : {layouts[3], layouts[5]})
            for (const int directions : {1, 2, 3}) {
                SCOPED_TRACE("orders " + std::to_string(u.order) + " " + std::to_string(v.order));
                SurfacePtr srf = makeSurface(u, v, /*rational=*/true);
                addHole(srf.get());
                const SurfacePtr before(VN_nurbsSrfCopy(srf.get()));
                const VN_Dvector position = placeOfHole(srf.get());

                const PointMap moved(srf->noPoints);
                VN_nurbsSrfInverse(srf.get(), directions & 1, directions & 2);
                expectNear(placeOfHole(srf.get()), position, 1e-9);
                // Mirroring one direction turns the sign of the loop's area, so the order of its
                // points has to be turned as well to keep it. With both directions reversed, the
                // two mirrorings cancel out.
                EXPECT_GT(signedArea(srf.get()) * signedArea(before.get()), 0);
                for (int i = 0; i < srf->noPoints; ++i)
                    EXPECT_TRUE(
                        samePoint(srf->points[moved.map[i] < 0 ? i : moved.map[i]], before->points[i]));
            }
}

TEST(NurbsReverse, UAndVChangePlaces)
{
    SurfacePtr srf = makeSurface({3, 5, 1, {}}, {4, 6, 0, {}}, /*rational=*/true);
    // Caps and step counts belong to a direction, so they must change sides together with the
    // knots: what is set for u here is expected in v below, and the other way round.
    srf->uStartCap = 1;
    srf->vNoStep = 8;
    addHole(srf.get());
    const SurfacePtr before(VN_nurbsSrfCopy(srf.get()));
    const VN_Dvector position = placeOfHole(srf.get());

    const PointMap moved(srf->noPoints);
    EXPECT_EQ(VN_nurbsSrfSwapUV(srf.get()), 1);
    EXPECT_EQ(srf->vStartCap, 1);
    EXPECT_EQ(srf->uNoStep, 8);
    expectNear(placeOfHole(srf.get()), position, 1e-9);
    for (const double u : along(before->uDir, 6))
        expectNear(VN_nurbsSrfValue(srf.get(), 1.3, u), VN_nurbsSrfValue(before.get(), u, 1.3), 1e-9);
    // There is no fallback for -1 here, so the swap has to write an entry for every point,
    // including those whose number stays the same.
    for (int i = 0; i < srf->noPoints; ++i)
        EXPECT_TRUE(samePoint(srf->points[moved.map[i]], before->points[i]));

    // A surface that was only allocated has nothing to swap, and the return value says so.
    const SurfacePtr empty(VN_nurbsSrfAllocate());
    EXPECT_EQ(VN_nurbsSrfSwapUV(empty.get()), 0);
}

// Whatever its knots are based on, a surface must keep its shape, and holes, projected curves and caps must keep their
// places. The hole of a tube must not be cut at the seam.
TEST(NurbsReverse, ASurfaceStaysWithAllThatLiesOnIt)
{
    enum Way { IN_U, IN_V, SWAPPED };
    // Measures the mesh rather than the surface, so the effect of the hole on the triangles is
    // included.
    const auto areaOf = [&](VN_NurbsSrf *srf) {
        const MeshPtr mesh(vn_nurbsSurfaceMesh(srf, /*textured=*/false));
        float volume = 0, area = 0;
        if (mesh)
            VN_meshComputesVolumeSurface(mesh.get(), &volume, &area);
        return area;
    };
    for (const Layout &u : {Layout{2, 6, 0, {}},
                            {3, 7, 0, {}},
                            {4, 8, 0, {}},
                            {5, 9, 0, {}},
                            {7, 10, 0, {}},
                            {2, 6, 1, {}},
                            {3, 7, 1, {}},
                            {4, 8, 1, {}},
                            {6, 9, 1, {}}})
        for (int uniformity = VN_KNOTS_UNIFORM; uniformity <= VN_KNOTS_CENTRIPETAL; ++uniformity)
            for (const Way way : {IN_U, IN_V, SWAPPED}) {
                SCOPED_TRACE("order " + std::to_string(u.order) + (u.closed ? " closed" : "") +
                             ", uniformity " + std::to_string(uniformity) + ", way " + std::to_string(way));
                SurfacePtr srf = makeSurface(u, {5, 7, 0, {}}, /*rational=*/true);
                // Bends a closed surface into a tube around the y axis. Points are numbered along
                // u first, so i % u.points is the place on the ring. With 6 points per ring, point
                // 7 gets 60 degrees and the radius 3 + 0.3 * 1 = 3.3. The changing radius makes
                // the distances between points uneven, which matters for knots that follow those
                // distances.
                for (int i = 0; u.closed && i < srf->noPoints; ++i) {
                    const double angle = 2 * M_PI * (i % u.points) / u.points, w = srf->points[i].w;
                    srf->points[i].x = (3 + 0.3 * (i % 3)) * std::cos(angle) * w;
                    srf->points[i].z = (3 + 0.3 * (i % 3)) * std::sin(angle) * w;
                }
                srf->uniformity = uniformity;
                // This must come before addHole(), which places the loop relative to the parameter
                // range that results from the new knots.
                VN_knotsSrfReparametrization(srf.get());
                (u.closed ? srf->vEndCap : srf->uStartCap) = 1;
                VN_nurbsCapping(srf.get());
                srf->uNoStep = srf->vNoStep = 5;
                addHole(srf.get(), 0.125, 0.4);               // beside the seam
                SurfacePtr shown(VN_nurbsSrfCopy(srf.get())); // its hole becomes a projected curve
                // Exchanging the lists lets the same loop go through the edit as a projected
                // curve. They are exchanged back after the edit because placeOfHole() reads from
                // the trims.
                std::swap(shown->trims, shown->projs);
                std::swap(shown->noTrims, shown->noProjs);

                const SurfacePtr before(VN_nurbsSrfCopy(srf.get()));
                const VN_Dvector position = placeOfHole(srf.get());
                // VN_nurbsSrfInverse returns nothing, so the result of the swap is cast to void to
                // give both branches the same type.
                for (VN_NurbsSrf *each : {srf.get(), shown.get()})
                    way == SWAPPED ? void(VN_nurbsSrfSwapUV(each))
                                   : VN_nurbsSrfInverse(each, way == IN_U, way == IN_V);
                std::swap(shown->trims, shown->projs);
                std::swap(shown->noTrims, shown->noProjs);
                expectNear(placeOfHole(srf.get()), position, 1e-5);
                expectNear(placeOfHole(shown.get()), position, 1e-5);
                // A hole that was lost, or cut differently from before, would show up as a
                // different area of the mesh.
                if (uniformity == VN_KNOTS_UNIFORM) {
                    EXPECT_NEAR(areaOf(srf.get()), areaOf(before.get()), 0.1);
                }

                // The first round compares the shapes right after the edit, the second after both
                // were bent and their knots computed again. bend() works in place, so the rounds
                // can't change places.
                for (const bool bent : {false, true}) {
                    for (VN_NurbsSrf *each : {srf.get(), before.get()}) {
                        if (bent) {
                            bend(each->points, each->noPoints);
                            VN_knotsSrfReparametrization(each);
                        }
                        VN_nurbsCapping(each); // as every edit does
                    }
                    for (const double a : along(before->uDir, 7))
                        for (const double b : along(before->vDir, 5)) {
                            // Only the direction that was reversed is mirrored. After a swap
                            // nothing is mirrored, but the parameters change places: the value at
                            // (a, b) is found at (b, a).
                            const double back = srf->uDir.start + (before->uDir.end - a),
                                         down = srf->vDir.start + (before->vDir.end - b);
                            expectNear(way == SWAPPED ? VN_nurbsSrfValue(srf.get(), b, a)
                                                      : VN_nurbsSrfValue(srf.get(), way == IN_U ? back : a,
                                                                         way == IN_V ? down : b),
                                       VN_nurbsSrfValue(before.get(), a, b), 1e-4);
                        }
                }
            }
}

TEST(NurbsReverse, DisplayLinesOfTheOldDirectionsGo)
{
    SurfacePtr srf = makeSurface({4, 6, 0, {}}, {3, 5, 1, {}});
    // Three zeroed entries are enough to see that the swap clears both the count and the pointer.
    srf->noLines = 3;
    srf->lines = static_cast<VN_NurbsLine *>(calloc(srf->noLines, sizeof(VN_NurbsLine)));
    VN_nurbsSrfSwapUV(srf.get());
    EXPECT_EQ(srf->noLines, 0);
    EXPECT_EQ(srf->lines, nullptr);
}

// ---- Knots inserted

static int timesThere(const VN_NurbsDir &dir, double u)
{
    int times = 0;
    for (int i = dir.closed; i < dir.noKnots; ++i) { // the first knot of a closed direction is also its last
        // In a closed direction a knot one period away is the same place. For the knots 0, 0, 0,
        // 1, 1, 1, 2 and u = 0, the first knot is skipped, the next two match directly and the
        // last matches through the period of 2, which makes 3. Asking for u = 2 gives 3 as well.
        const double distance = std::fabs(dir.knots[i] - u);
        times += distance < 1e-6 || (dir.closed && std::fabs(distance - (dir.end - dir.start)) < 1e-6);
    }
    return times;
}

TEST(NurbsInsert, ACurveKeepsItsShape)
{
    for (const Layout &layout : layouts)
        for (int index = 0; index <= 20; ++index)
            for (int times = 1; times < 7; times += 2) {
                CurvePtr curve = makeCurve(layout, /*rational=*/true);
                const CurvePtr before(VN_nurbsCrvCopy(curve.get()));
                // Indices 0 and 20 are the ends of the range, where there may be no room for
                // another knot. Such a call must report 0 and add no points, which the checks
                // below allow for.
                const double u = along(before->dir, 20)[index];
                SCOPED_TRACE("order " + std::to_string(layout.order) + (layout.closed ? " closed" : "") +
                             " at " + std::to_string(u));

                const PointMap moved(layout.points);
                const int isInserted = VN_nurbsCrvKnotInsert(curve.get(), u, times, VN_LIMIT_EQUAL_KNOTS);
                const int added = curve->dir.noPoints - layout.points;
                EXPECT_EQ(isInserted, added > 0);
                // Points and knots grow together, because an open direction has points + order - 2
                // knots and a closed one points + 1.
                EXPECT_EQ(curve->dir.noKnots, before->dir.noKnots + added);
                // However often the knot is requested, it may occur at most as often as the
                // degree, which is order - 1.
                EXPECT_LE(timesThere(curve->dir, u), layout.order - 1);
                EXPECT_TRUE(vn_nurbsDirValid(&curve->dir));
                EXPECT_EQ(curve->dir.end, before->dir.end);
                for (const double parameter : along(before->dir, 29))
                    expectNear(VN_nurbsCrvValue(curve.get(), parameter),
                               VN_nurbsCrvValue(before.get(), parameter), 1e-9);

                // Points that the map contains have their old values, and the map contains every point that still
                // exists.
                for (int i = 0; i < layout.points && isInserted; ++i) {
                    if (moved.map[i] >= 0) {
                        EXPECT_TRUE(samePoint(curve->points[moved.map[i]], before->points[i])) << i;
                    }
                }
                const auto known =
                    std::count_if(moved.map.begin(), moved.map.end(), [](int i) { return i >= 0; });
                // An insertion replaces at most order - 2 old points. With order 4 and 7 points,
                // at least 5 must still be known, which is just what the next test finds: only
                // points 2 and 3 are gone.
                EXPECT_GE(known, isInserted ? layout.points - layout.order + 2 : 0);
            }
}

TEST(NurbsInsert, KnownNumbers)
{
    CurvePtr curve = makeCurve({4, 7, 0, {}});
    {
        // The block ends the recording before the later insertions: by then the curve has 8
        // points, but this map has room for 7.
        const PointMap moved(7);
        EXPECT_EQ(VN_nurbsCrvKnotInsert(curve.get(), 1.5, 1, VN_LIMIT_EQUAL_KNOTS), 1);
        // The old points 2 and 3 give way to three new ones at 2, 3 and 4, so the old points 4, 5
        // and 6 move up by one.
        EXPECT_EQ(moved.map, (std::vector<int32_t>{0, 1, -1, -1, 5, 6, 7}));
    }
    EXPECT_EQ(knotsOf(curve->dir), (std::vector<double>{0, 0, 0, 1, 1.5, 2, 3, 4, 4, 4}));
    EXPECT_EQ(curve->uniformity, VN_KNOTS_NON_UNIFORM);

    // NaN fails every comparison, so it must be turned down like a value outside of 0 to 4.
    for (const double outside : {-0.1, 4.1, std::nan("")})
        EXPECT_EQ(VN_nurbsCrvKnotInsert(curve.get(), outside, 1, VN_LIMIT_EQUAL_KNOTS), 0);
    // The knot 2 is there once and order 4 allows it three times, so only two of the five are
    // added. That takes the curve from 8 to 10 points, and the next call finds no room.
    EXPECT_EQ(VN_nurbsCrvKnotInsert(curve.get(), 2, 5, VN_LIMIT_EQUAL_KNOTS),
              1); // as often as the degree allows
    EXPECT_EQ(VN_nurbsCrvKnotInsert(curve.get(), 2, 5, VN_LIMIT_EQUAL_KNOTS), 0);
    EXPECT_EQ(curve->dir.noPoints, 10);
}

TEST(NurbsInsert, ASurfaceKeepsItsShape)
{
    for (const Layout &layout : layouts)
        for (const int direction : {0, 1})
            for (const double position : {0.0, 0.05, 0.3, 0.97, 1.0}) {
                SCOPED_TRACE("order " + std::to_string(layout.order) + " direction " +
                             std::to_string(direction) + " at " + std::to_string(position));
                const Layout other = {3, 4, 1, {}};
                SurfacePtr srf = direction ? makeSurface(other, layout, /*rational=*/true)
                                           : makeSurface(layout, other, /*rational=*/true);
                const SurfacePtr before(VN_nurbsSrfCopy(srf.get()));
                // Refers to the copy, since the range and counts of the edited surface are no
                // longer those the position was meant for.
                const VN_NurbsDir &dir = direction ? before->vDir : before->uDir;

                const PointMap moved(srf->noPoints);
                VN_nurbsSrfKnotInsert(srf.get(), dir.start + position * (dir.end - dir.start), 2, direction);
                ASSERT_EQ(srf->noPoints, srf->uDir.noPoints * srf->vDir.noPoints);
                for (const double u : along(before->uDir, 6))
                    for (const double v : along(before->vDir, 6))
                        expectNear(VN_nurbsSrfValue(srf.get(), u, v), VN_nurbsSrfValue(before.get(), u, v),
                                   1e-9);
                // Points the insertion didn't recompute can still get new numbers, because points
                // are numbered along u first. If u grows from 5 to 6 points, the first point of
                // the second row moves from 5 to 6.
                for (int i = 0; i < before->noPoints; ++i)
                    if (moved.map[i] >= 0) {
                        EXPECT_TRUE(samePoint(srf->points[moved.map[i]], before->points[i])) << i;
                    }
            }
}

// ---- Split

TEST(NurbsSplit, ThePiecesAreTheCurve)
{
    for (const Layout &layout : layouts)
        for (int index = 0; index <= 20; ++index) {
            const CurvePtr curve = makeCurve(layout, /*rational=*/true);
            const double u = along(curve->dir, 20)[index];
            SCOPED_TRACE("order " + std::to_string(layout.order) + (layout.closed ? " closed" : "") + " at " +
                         std::to_string(u));

            // Both start as null, so a piece that isn't made stays null, and the CurvePtrs take
            // over whatever was returned.
            __VN_NurbsCrv *a = nullptr, *b = nullptr;
            VN_nurbsCrvSplit(curve.get(), u, &a, &b);
            const CurvePtr first(a), second(b);
            ASSERT_TRUE(first);
            EXPECT_TRUE(vn_nurbsDirValid(&first->dir));
            // Cutting a closed curve gives a single open one that begins at the cut with parameter
            // 0. Its parameter p is therefore u + p on the original: for a range of 0 to 7 cut at
            // 3, p = 5 means 8, which wraps to 1.
            if (layout.closed) {
                EXPECT_FALSE(second);
                EXPECT_EQ(first->dir.closed, 0);
                EXPECT_EQ(first->dir.start, 0);
                for (const double parameter : along(first->dir, 19))
                    expectNear(VN_nurbsCrvValue(first.get(), parameter),
                               VN_nurbsCrvValue(curve.get(), wrapped(curve->dir, u + parameter)), 1e-8);
                continue;
            }

            // At either end of an open curve there is nothing to divide, so only the first piece
            // comes back. The pieces keep the parameters of the original, which is why no shift is
            // needed to compare them.
            ASSERT_EQ(bool(second), index != 0 && index != 20);
            for (const CurvePtr *piece : {&first, &second})
                if (*piece)
                    for (const double parameter : along((*piece)->dir, 19))
                        expectNear(VN_nurbsCrvValue(piece->get(), parameter),
                                   VN_nurbsCrvValue(curve.get(), parameter), 1e-9);
            if (second) {
                EXPECT_EQ(first->dir.end, second->dir.start);
                EXPECT_TRUE(vn_nurbsDirValid(&second->dir));
            }
        }
}

TEST(NurbsSplit, SurfacesAreCutInBothDirections)
{
    for (const int direction : {0, 1})
        for (const int closed : {0, 1}) {
            const Layout cut = {4, 6, closed, {}}, other = {3, 4, 1, {}};
            const SurfacePtr srf = direction ? makeSurface(other, cut, /*rational=*/true)
                                             : makeSurface(cut, other, /*rational=*/true);
            VN_NurbsSrf *a = nullptr, *b = nullptr;
            VN_nurbsSrfSplit(srf.get(), 1.3, direction, &a, &b);
            const SurfacePtr first(a), second(b);
            ASSERT_EQ(bool(second), !closed);

            // Only a closed direction is renumbered from 0 at the cut, so only there do the
            // piece's parameters lag behind by 1.3. The shift is added to the direction that was
            // cut, never to the other.
            const double shift = closed ? 1.3 : 0;
            // A missing second piece yields an empty list of parameters, so the null pointer is
            // never evaluated.
            for (const SurfacePtr *piece : {&first, &second})
                for (const double u : *piece ? along((*piece)->uDir, 5) : std::vector<double>())
                    for (const double v : along((*piece)->vDir, 5))
                        expectNear(VN_nurbsSrfValue(piece->get(), u, v),
                                   VN_nurbsSrfValue(srf.get(),
                                                    wrapped(srf->uDir, u + (direction ? 0 : shift)),
                                                    wrapped(srf->vDir, v + (direction ? shift : 0))),
                                   1e-8);
        }
}
