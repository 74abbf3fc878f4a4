/*
 * Conversions between splines, patches, faces, meshes and NURBS are checked by evaluating both
 * sides at matching places. Sources are built from wavy formulas, so that a swapped or shifted
 * point shows up as a distance. A closed result may begin at another segment than its source, so
 * the comparisons of closed shapes try each possible start and keep the best fit. Counts of
 * points, keys and polygons are checked beside the shapes. Tolerances are wider where single
 * precision positions take part.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <stdlib.h>

#include "core/geometry/face.h"
#include "core/geometry/mesh.h"
#include "core/geometry/patch.h"
#include "core/geometry/point_flag.h"
#include "core/geometry/spline.h"
#include "core/geometry/surface_mesh.h"
#include "core/system/alloc.h"
#include "core/system/vector_operators.h"
#include "tests/geometry/sample_mesh.h"
#include "tests/geometry/sample_nurbs.h"
#include "tests/geometry/sample_spline.h"

static VN_Vector wavy(int i)
{
    return {float(i), 3 * std::sin(1.3f * i), std::cos(2.1f * i)};
}

// Needs at least two keys, as the second one is flagged. The step and the flag are there for the
// tests to find again after a conversion.
static SplinePtr makeWavy(VN_SplineType type, bool closed, int keys)
{
    std::vector<VN_Vector> positions;
    for (int i = 0; i < keys; ++i)
        positions.push_back(wavy(i));
    SplinePtr spline = makeSpline(type, positions, closed);
    spline->step = 7;
    spline->keys[1].flags = 1;
    for (int i = 0; i < keys; ++i) {
        // Handles are positions, not offsets. Those of a key are deliberately not opposite each
        // other, so a conversion that smooths the joints would change the curve.
        spline->keys[i].inHandle = positions[i] - VN_Vector{0.3f, 0.1f * i, 0};
        spline->keys[i].outHandle = positions[i] + VN_Vector{0.2f, 0.3f, 0.1f * i};
    }
    return spline;
}

static VN_Dvector valueOf(VN_Spline *spline, double u)
{
    VN_Vector point = {};
    VN_splineValue(spline, float(u), &point);
    return toDouble(point);
}

// Both must pass through the same points, segment by segment at even speed. Closed curves may begin at different
// segments.
static void expectSameCurve(VN_Spline *spline, const __VN_NurbsCrv *curve)
{
    const int segments = VN_splineNbSegment(spline);
    // Each segment gets an equal share of the range. A curve whose spans differ in length would
    // fail even with the right shape.
    const double span = (curve->dir.end - curve->dir.start) / segments;
    double best = HUGE_VAL;
    for (int first = 0; first < (spline->closed ? segments : 1); ++first) {
        double worst = 0;
        for (int i = 0; i <= 8 * segments; ++i) {
            // At u = segments, fmod gives 0. That is the same point on a closed spline but the
            // wrong end of an open one, so u itself is used when nothing is shifted.
            const double u = i / 8.0, at = std::fmod(u + first, segments);
            worst = std::max(worst, length(valueOf(spline, first == 0 ? u : at) -
                                           VN_nurbsCrvValue(curve, curve->dir.start + u * span)));
        }
        // `worst` judges one starting segment, `best` the most fitting of them. An open spline has
        // a single candidate.
        best = std::min(best, worst);
    }
    EXPECT_LE(best, 1e-5);
}

TEST(NurbsConvert, SplinesKeepTheirCurve)
{
    const struct {
        VN_SplineType type;
        // A Bezier piece takes three points, and an open curve one more: 3 keys give 2 * 3 + 1 =
        // 7, and 2 closed keys give 6. An open cardinal spline of 6 keys has 3 segments, hence 3 *
        // 3 + 1 = 10. Linear and B-splines keep one point for each key.
        int closed, keys, points;
    } cases[] = {
        {VN_SPLINETYPE_LINEAR, 0, 4, 4},    {VN_SPLINETYPE_LINEAR, 1, 4, 4},
        {VN_SPLINETYPE_BEZIER, 0, 3, 7},    {VN_SPLINETYPE_BEZIER, 1, 2, 6},
        {VN_SPLINETYPE_BEZIER, 1, 5, 15},   {VN_SPLINETYPE_BSPLINE, 0, 6, 6},
        {VN_SPLINETYPE_BSPLINE, 1, 5, 5},   {VN_SPLINETYPE_CARDINAL, 0, 6, 10},
        {VN_SPLINETYPE_CARDINAL, 1, 5, 15},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE("type " + std::to_string(c.type) + (c.closed ? " closed" : ""));
        const SplinePtr spline = makeWavy(c.type, c.closed, c.keys);
        const CurvePtr curve(VN_spline2NurbsCrvKeepCurve(spline.get()));
        ASSERT_TRUE(curve);
        EXPECT_EQ(curve->dir.noPoints, c.points);
        EXPECT_EQ(curve->noStep, 7);
        EXPECT_TRUE(vn_nurbsDirValid(&curve->dir));
        expectSameCurve(spline.get(), curve.get());
    }

    const SplinePtr straight = makeWavy(VN_SPLINETYPE_BEZIER, /*closed=*/false, 3),
                    few = makeWavy(VN_SPLINETYPE_BSPLINE, /*closed=*/false, 3);
    straight->keys[1].segment = VN_SEGMENT_STRAIGHT; // a straight segment, for which handles don't count
    expectSameCurve(straight.get(), CurvePtr(VN_spline2NurbsCrvKeepCurve(straight.get())).get());
    // An open cubic B-spline needs four keys for its first segment, so three give no curve.
    EXPECT_FALSE(VN_spline2NurbsCrvKeepCurve(few.get()));
}

TEST(NurbsConvert, CurvesBecomeBezierSplinesOfTheSameShape)
{
    // The last two have triple knots, which makes them Bezier pieces already, with the seam's
    // repeated knots once at the front and once at the back.
    const std::vector<Layout> layouts = {
        {3, 3, 0, {}},
        {3, 5, 1, {}},
        {4, 5, 0, {}},
        {4, 6, 0, {0, 1, 2, 3, 4, 5, 6, 7}}, // without clamped ends
        {4, 6, 1, {}},
        {4, 6, 1, {0, 0, 0, 1, 1, 1, 2}},
        {4, 6, 1, {0, 1, 1, 1, 2, 2, 2}},
    };
    for (const Layout &layout : layouts) {
        SCOPED_TRACE("order " + std::to_string(layout.order) + (layout.closed ? " closed" : ""));
        const CurvePtr curve = makeCurve(layout);
        const SplinePtr spline(VN_nurbsCrvConvertToBezier(curve.get()));
        ASSERT_TRUE(spline);
        EXPECT_EQ(spline->closed, layout.closed);
        expectSameCurve(spline.get(), curve.get());
    }

    const CurvePtr line = makeCurve({2, 4, 1, {}});
    const SplinePtr corners(VN_nurbsCrvConvertToBezier(line.get()));
    for (int i = 0; i < 4; ++i)
        expectNear(valueOf(corners.get(), i), VN_nurbsCrvValue(line.get(), i), 1e-6);
    // Halfway along the segment that leads from the last corner back to the first.
    expectNear(valueOf(corners.get(), 3.5), VN_nurbsCrvValue(line.get(), 3.5), 1e-6);

    const CurvePtr quintic = makeCurve({6, 8, 0, {}}), cubic = makeCurve({4, 5, 0, {}});
    // Degree 5 doesn't fit into cubic pieces in general, so this is refused and not approximated.
    EXPECT_FALSE(VN_nurbsCrvConvertToBezier(quintic.get()));
    const SplinePtr spline(VN_nurbsCrvConvertToBezier(cubic.get()));
    // Order 4 with 5 points has two spans, so there are three keys.
    EXPECT_EQ(spline->nbKey, 3);
    EXPECT_EQ(spline->keys[0].constraint, VN_HANDLES_SYMMETRIC);
    // Handles mirrored about their key add up to twice its position. This holds for the last key
    // too, although no segment follows it.
    EXPECT_LT(length(spline->keys[2].outHandle + spline->keys[2].inHandle - spline->keys[2].position * 2),
              1e-5);
}

TEST(NurbsConvert, PointsCanBeKeptInstead)
{
    const SplinePtr spline = makeWavy(VN_SPLINETYPE_BSPLINE, /*closed=*/false, 7);
    spline->phantom = 1;
    const CurvePtr curve(VN_spline2NurbsCrvKeepCP(spline.get()));
    // The first and last of the seven keys are phantoms and get no control point. Point 0
    // therefore comes from key 1, and so does its flag.
    ASSERT_EQ(curve->dir.noPoints, 5);
    EXPECT_EQ(curve->points[0].flags, 1u);
    expectNear(VN_nurbsCrvValue(curve.get(), 0), toDouble(wavy(1)), 1e-6);

    // Points are stored multiplied by their weight. Doubling x, y and z along with w leaves the
    // point where it is, so the way back must divide by w to find the old positions.
    curve->points[1].x *= 2, curve->points[1].y *= 2, curve->points[1].z *= 2, curve->points[1].w = 2;
    const SplinePtr back(VN_nurbsCrv2SplineKeepCP(curve.get(), VN_SPLINETYPE_BSPLINE));
    ASSERT_EQ(back->nbKey, 7);
    EXPECT_EQ(back->phantom, 1);
    EXPECT_EQ(back->keys[1].flags & VN_POINT_TAGGED, VN_POINT_TAGGED);
    for (int i = 1; i < 6; ++i)
        EXPECT_LT(length(back->keys[i].position - wavy(i)), 1e-6);
    // The curve begins at the first of the five original points.
    expectNear(valueOf(back.get(), 0), toDouble(wavy(1)), 1e-5);

    const CurvePtr line = makeCurve({2, 3, 0, {}});
    const SplinePtr linear(VN_nurbsCrv2SplineKeepCP(line.get(), VN_SPLINETYPE_CARDINAL));
    // Order 2 means straight segments, so the result is linear whatever type was asked for, and no
    // phantom keys are added.
    EXPECT_EQ(linear->type, VN_SPLINETYPE_LINEAR);
    EXPECT_EQ(linear->nbKey, 3);
}

TEST(NurbsConvert, LinearOnesPassThroughTheSamples)
{
    const CurvePtr closed = makeCurve({4, 6, 1, {}}, /*rational=*/true);
    closed->noStep = 4;
    const CurvePtr linear(VN_nurbsCrvConvertToLinear(closed.get()));
    // Six closed spans of four steps make 24 points. An open curve would need one more for its
    // end.
    ASSERT_EQ(linear->dir.noPoints, 24);
    EXPECT_EQ(linear->dir.closed, 1);
    for (int i = 0; i < 24; ++i)
        expectNear(VN_nurbsCrvValue(linear.get(), i), VN_nurbsCrvValue(closed.get(), i / 4.0), 1e-9);

    const SurfacePtr srf = makeSurface({4, 6, 1, {}}, {3, 4, 0, {}}, /*rational=*/true);
    const SurfacePtr flat(VN_nurbsSrfConvertToLinear(srf.get()));
    // Three steps for each span: closed U has 6 * 3 = 18 points, and open V, with two spans, has 2
    // * 3 + 1 = 7.
    ASSERT_EQ(flat->uDir.noPoints, 18);
    ASSERT_EQ(flat->vDir.noPoints, 7);
    for (int u = 0; u < 18; u += 5)
        for (int v = 0; v < 7; ++v)
            expectNear(VN_nurbsSrfValue(flat.get(), u, v), VN_nurbsSrfValue(srf.get(), u / 3.0, v / 3.0),
                       1e-9);
}

TEST(NurbsConvert, AFaceTakesAReversedCopy)
{
    const CurvePtr curve = makeCurve({4, 5, 0, {}});
    VN_Face *face = VN_faceAllocate();
    face->nbHoles = 2; // the holes of the former spline face must be freed
    face->holes = static_cast<VN_Spline *>(VN_calloc(2, sizeof(VN_Spline)));
    for (int i = 0; i < 2; ++i) {
        VN_splineInit(&face->holes[i]);
        face->holes[i].keys = VN_splineKeyAllocate(3);
    }
    VN_nurbsConvertToFace(curve.get(), face);
    ASSERT_EQ(face->isSpline, 0);
    ASSERT_EQ(face->nbHoles, 1);
    // The copy runs backwards, so the last of its five points is the curve's first.
    EXPECT_EQ(face->nurbsCurves[0].points[4].x, curve->points[0].x);
    // The second call meets a face that already holds a NURBS curve, where the first one met
    // spline holes.
    VN_nurbsConvertToFace(curve.get(), face);
    VN_faceDispose(&face);
}

// ---- Patches

static VN_Patch *makePatch(VN_SplineType u, int uCount, int uClosed, VN_SplineType v, int vCount, int vClosed)
{
    VN_Patch *patch = VN_patchAllocate();
    patch->uType = u;
    patch->vType = v;
    patch->uTension = patch->vTension = 0.5f;
    patch->uNbPoints = uCount;
    patch->vNbPoints = vCount;
    patch->uClosed = int16_t(uClosed);
    patch->vClosed = int16_t(vClosed);
    patch->points = static_cast<VN_Hvector *>(VN_calloc(uCount * vCount, sizeof(VN_Hvector)));
    patch->pointFlags = static_cast<uint16_t *>(VN_calloc(uCount * vCount, sizeof(uint16_t)));
    for (int i = 0; i < uCount * vCount; ++i) {
        // V runs fastest: with vCount = 4, point 6 is in column 1, row 2. Columns follow U and
        // rows follow V.
        const int column = i / vCount, row = i % vCount;
        patch->points[i] = {column + 0.2f * std::sin(float(row)), row + 0.3f * std::cos(float(column)),
                            std::sin(i * 0.7f), 1};
    }
    // This has to wait until the types and tensions above are set.
    VN_patchUpdateMatrix(patch);
    return patch;
}

TEST(NurbsConvert, PatchesKeepTheirSurfaceAndItsSide)
{
    const struct {
        VN_SplineType type;
        // The segments are stated here because each side's share of the surface's range is
        // computed from them.
        int count, closed, segments;
    } sides[] = {
        {VN_SPLINETYPE_LINEAR, 3, 0, 2},   {VN_SPLINETYPE_LINEAR, 4, 1, 4},
        {VN_SPLINETYPE_BEZIER, 4, 0, 1},   {VN_SPLINETYPE_BEZIER, 7, 0, 2},
        {VN_SPLINETYPE_BEZIER, 6, 1, 2},   {VN_SPLINETYPE_BSPLINE, 6, 0, 3},
        {VN_SPLINETYPE_BSPLINE, 5, 1, 5},  {VN_SPLINETYPE_CARDINAL, 6, 0, 3},
        {VN_SPLINETYPE_CARDINAL, 5, 1, 5},
    };
    for (const auto &u : sides)
        for (const auto &v : sides) {
            SCOPED_TRACE("U " + std::to_string(u.type) + (u.closed ? " closed, V " : ", V ") +
                         std::to_string(v.type) + (v.closed ? " closed" : ""));
            VN_Patch *patch = makePatch(u.type, u.count, u.closed, v.type, v.count, v.closed);
            const SurfacePtr srf(VN_patchConvertToNurbsSrf(patch));
            ASSERT_TRUE(srf);
            EXPECT_TRUE(vn_nurbsDirValid(&srf->uDir) && vn_nurbsDirValid(&srf->vDir));

            // U is reversed. In a closed direction, the surface may begin at any segment.
            const double uSpan = (srf->uDir.end - srf->uDir.start) / u.segments;
            const double vSpan = (srf->vDir.end - srf->vDir.start) / v.segments;
            double best = HUGE_VAL;
            for (int uFirst = 0; uFirst < (u.closed ? u.segments : 1); ++uFirst)
                for (int vFirst = 0; vFirst < (v.closed ? v.segments : 1); ++vFirst) {
                    double worst = 0;
                    // Starting at 0.1 with steps of 0.37 never hits a whole number within these
                    // segment counts. At the joints of linear sides the normal jumps, and the two
                    // surfaces could pick different ones.
                    for (double s = 0.1; s < u.segments; s += 0.37)
                        for (double t = 0.1; t < v.segments; t += 0.37) {
                            VN_Vector point, normal;
                            VN_patchValueAndNormal(patch, float(s), float(t), &point, &normal);
                            VN_Dvector n;
                            const VN_Dvector p = VN_nurbsSrfValueAndNormal(
                                srf.get(), srf->uDir.end - uSpan * std::fmod(s + uFirst, u.segments),
                                srf->vDir.start + vSpan * std::fmod(t + vFirst, v.segments), &n,
                                /*row=*/nullptr, /*rowDerivative=*/nullptr);
                            // Normals are compared with their direction, so a surface of the right
                            // shape that faces the other way fails.
                            worst =
                                std::max({worst, length(p - toDouble(point)), length(n - toDouble(normal))});
                        }
                    best = std::min(best, worst);
                }
            EXPECT_LE(best, 1e-4);
            VN_patchDispose(&patch);
        }
}

TEST(NurbsConvert, CapsGoWithTheirEnds)
{
    VN_Patch *patch =
        makePatch(VN_SPLINETYPE_BEZIER, 4, /*uClosed=*/0, VN_SPLINETYPE_BEZIER, 4, /*vClosed=*/0);
    patch->capUStart = 1;
    VN_patchForceCapping(patch, VN_CAP_U_START, VN_CAP_AT_FIRST_POINT);
    const SurfacePtr cone(VN_patchConvertToNurbsSrf(patch));
    // The cap at the patch's U start is found at the surface's U end, because U is reversed. Both
    // points are taken before the capping is repeated: if the cap were still noted for the old
    // end, that call would pull in the rim and this comparison would show it.
    const VN_Dvector tip = VN_nurbsSrfValue(cone.get(), cone->uDir.end, 0.3),
                     rim = VN_nurbsSrfValue(cone.get(), 0, 3);
    VN_nurbsCapping(cone.get()); // caps are formed again by every later edit
    expectNear(VN_nurbsSrfValue(cone.get(), cone->uDir.end, 0.3), tip, 1e-6);
    expectNear(VN_nurbsSrfValue(cone.get(), 0, 3), rim, 1e-6);
    VN_patchDispose(&patch);
}

// ---- Meshes

TEST(NurbsConvert, ClosedSurfacesBecomeClosedMeshes)
{
    // A torus, whose quadrilaterals meet all round
    const SurfacePtr torus = makeSurface({4, 6, 1, {}}, {4, 5, 1, {}});
    for (int i = 0; i < 30; ++i) {
        // Here U runs fastest, unlike in a patch. Point 7 is one step of 60 degrees round the ring
        // and one of 72 degrees round the tube.
        const double a = i % 6 * M_PI / 3, b = i / 6 * 2 * M_PI / 5, r = 3 + std::cos(b);
        torus->points[i] = {r * std::cos(a), r * std::sin(a), std::sin(b), 1, 0};
    }
    VN_Mesh *mesh = vn_nurbsSurfaceMesh(torus.get(), /*textured=*/false);
    ASSERT_TRUE(mesh);
    // Three steps for each span give 6 * 3 by 5 * 3. As both directions are closed, no row of
    // vertices is doubled at a seam, and each quadrilateral accounts for one vertex and two edges.
    EXPECT_EQ(mesh->nbVertices, 18 * 15);
    EXPECT_EQ(mesh->nbPolygons, 18 * 15);
    EXPECT_EQ(mesh->nbEdges, 2 * 18 * 15);
    // Edges are numbered from 1. A border would mean that the mesh isn't joined at a seam.
    for (int edge = 1; edge <= mesh->nbEdges; ++edge)
        EXPECT_FALSE(vn_meshEdge(mesh, edge).flags & VN_EDGE_BORDER) << "border";

    float volume = 0, area = 0;
    VN_meshComputesVolumeSurface(mesh, &volume, &area);
    EXPECT_GT(volume, 0);
    VN_meshDispose(&mesh);

    // (6 * 50) * (5 * 50) = 75000 polygons, which must still work. With 5000 steps it would be 750
    // million, and no mesh is made.
    torus->uNoStep = torus->vNoStep = 50;
    mesh = vn_nurbsSurfaceMesh(torus.get(), /*textured=*/false);
    ASSERT_TRUE(mesh);
    EXPECT_EQ(mesh->nbPolygons, 75000) << "only what a user makes is limited";
    VN_meshDispose(&mesh);
    torus->uNoStep = torus->vNoStep = 5000; // as in a damaged file
    EXPECT_FALSE(vn_nurbsSurfaceMesh(torus.get(), /*textured=*/false));
}

// The surface's own coordinates place a texture. They run from 0 to 1, whatever the knots are.
TEST(NurbsConvert, CornersKnowTheirPlaceOnTheSurface)
{
    const Layout uneven = {4, 6, 0, {0, 0, 0, 1, 1.5, 4, 4, 4}}, loose = {3, 5, 0, {2, 3, 4, 5, 6, 9}},
                 ring = {3, 5, 1, {0, 1, 2.5, 3, 4, 6}};
    // Each layout serves once as U and once as V, so uneven, unclamped and closed knots are tested
    // in both directions.
    for (const auto &[u, v] : {std::pair{uneven, loose}, {loose, ring}, {ring, uneven}}) {
        const SurfacePtr srf = makeSurface(u, v, /*rational=*/true);
        const MeshPtr mesh(vn_nurbsSurfaceMesh(srf.get(), /*textured=*/true));
        ASSERT_TRUE(mesh);
        // Turns a fraction back into a parameter: 0.5 on `ring`, which runs from 0 to 6, is 3,
        // whichever knots lie between.
        const auto at = [](const VN_NurbsDir &dir, float fraction) {
            return dir.start + double(fraction) * (dir.end - dir.start);
        };
        for (int i = 0; i < mesh->nbPolygons; ++i)
            for (int k = 0; k < mesh->polygons[i].nbNodes; ++k) {
                // The coordinates belong to a polygon's corner, not to the vertex. A vertex on a
                // seam can thus be at 0 for one polygon and at 1 for its neighbor.
                const VN_Node &corner = mesh->polygons[i].nodes[k];
                expectNear(VN_nurbsSrfValue(srf.get(), at(srf->uDir, corner.u), at(srf->vDir, corner.v)),
                           toDouble(mesh->vertices[corner.vertex].position), 1e-4);
            }
    }
}
