// Splines, NURBS curves and surfaces, and patches, made from the vertices of a client

#include <cmath>
#include <functional>
#include <numeric>
#include <string>
#include <vector>

#include "core/anim/fcurve_types.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/model/model.h"
#include "core/model/model_types.h"
#include "core/model/scene_valid.h"
#include "sceneapi/cluster.h"
#include "sceneapi/control_vertex.h"
#include "sceneapi/curve.h"
#include "sceneapi/nurbs_curve.h"
#include "sceneapi/nurbs_surface.h"
#include "sceneapi/patch.h"
#include "sceneapi/shape.h"
#include "sceneapi/spline.h"
#include "tests/sceneapi/models.h"

namespace
{

// Checks splines, NURBS curves and surfaces, and patches that are made from vertices: how they are
// evaluated, and what must survive when they are edited, opened, closed, shifted or made
// compatible. The helpers make curves in the scene `other`, and the tests then compare results of
// the API with the known input or with the core data behind the handle. Open splines store an
// extra key beyond each end, so their vertex numbers are one higher than the places in the input.
// Several tests attach a cluster before a change to see whether it stays on its point.
class Shapes : public Models
{
  protected:
    // The points lie 3, 3 and 4 apart, 10 in total, so the spacing along the curve differs from
    // that of the parameter.
    static constexpr QLN_DVector row[] = {{0, 0, 0, 1}, {3, 0, 0, 1}, {6, 0, 0, 1}, {10, 0, 0, 1}};

    QLN_Elem spline(int type, bool closed = false)
    {
        QLN_Elem made;
        EXPECT_EQ(0, QLN_splineCreate(&other, type, closed, 4, row, &made)) << said();
        return made;
    }

    // Places the points evenly on the unit circle, with weights that alternate between 1 and 2.
    // With four points the last is (0, -1) with weight 2. Unequal weights reveal code that forgets
    // to divide by them.
    QLN_Elem nurbs(bool closed, int count = 4)
    {
        std::vector<QLN_DVector> ring;
        for (int i = 0; i < count; ++i)
            ring.push_back(
                {std::cos(i * 6.2831853 / count), std::sin(i * 6.2831853 / count), 0, 1.0 + i % 2});
        QLN_Elem made;
        EXPECT_EQ(0, QLN_nurbsCurveCreate(&other, /*degree=*/3, VN_KNOTS_UNIFORM, closed, count, ring.data(),
                                          &made))
            << said();
        return made;
    }

    // Counts the stored keys, including those beyond the ends. The cast is not checked, so the
    // model must be a spline.
    int keys(const QLN_Elem &curve) { return static_cast<VN_Spline *>(record(curve)->data[0])->nbKey; }
};

TEST_F(Shapes, SplinesRunThroughTheirVertices)
{
    const QLN_Elem line = spline(VN_SPLINETYPE_LINEAR), cardinal = spline(VN_SPLINETYPE_CARDINAL);
    short closed = -1;
    float length = 0;
    ASSERT_EQ(0, QLN_curveGetClosed(&other, &line, &closed)) << said();
    EXPECT_EQ(0, closed);
    ASSERT_EQ(0, QLN_curveGetLength(&other, &line, QLN_GEOM_ORIGINAL, /*index=*/0, &length));
    EXPECT_NEAR(10, length, 1e-3);
    // Four vertices and one extra key at each end make 6; a closed spline needs no extra keys and
    // keeps 4.
    EXPECT_EQ(6, keys(cardinal));
    EXPECT_EQ(4, keys(spline(VN_SPLINETYPE_BSPLINE, /*closed=*/true)));
    QLN_DVector evaluated;
    for (int i = 0; i < 4; ++i) {
        // Each span is one unit of the parameter, so the whole numbers 0 to 3 fall on the
        // vertices.
        ASSERT_EQ(0, QLN_curveEvalPosition(&other, &cardinal, QLN_GEOM_ORIGINAL, /*index=*/0, i, &evaluated))
            << said();
        EXPECT_NEAR(row[i].x, evaluated.x, 1e-4) << i;
    }
    // The first span covers 3 in one unit of the parameter, which makes the tangent 3 long.
    ASSERT_EQ(0, QLN_curveEvalTangent(&other, &line, QLN_GEOM_ORIGINAL, /*index=*/0, 0.5, &evaluated));
    EXPECT_NEAR(3, evaluated.x, 1e-4);

    const QLN_Elem box = cube();
    EXPECT_EQ(VN_ERR_ERROR, QLN_curveGetClosed(&other, &box, &closed));
    EXPECT_EQ(QLN_ERR_ELEMENT_KIND,
              QLN_curveEvalPosition(&other, &box, QLN_GEOM_ORIGINAL, /*index=*/0, 0, &evaluated));
    EXPECT_EQ(QLN_ERR_ELEMENT_KIND, QLN_splineEdit(&other, &box, VN_SPLINETYPE_LINEAR, /*closed=*/0, 4, row));
}

TEST_F(Shapes, SamplesKeepTheirSpacingWhereACurveEnds)
{
    const QLN_Elem line = spline(VN_SPLINETYPE_LINEAR);
    // The shift of 5 along y makes global samples differ from local ones.
    ASSERT_EQ(0, QLN_modelSetTranslation(&other, &line, /*withGeometry=*/1, /*branch=*/1, QLN_COORDSYS_LOCAL,
                                         {0, 5, 0, 0}));
    QLN_DVector result[11];
    int count = -1;
    ASSERT_EQ(0, QLN_curveGetSamples(&other, &line, QLN_GEOM_ORIGINAL, /*index=*/0, 0, 20,
                                     QLN_COORDSYS_GLOBAL, 11, result, &count))
        << said();
    // A spacing of 20 is a fifth of the curve, so the samples lie at x 0, 2, 4, 6, 8 and 10. There
    // is room for 11, but the count stops at the end of the curve instead of squeezing in more.
    ASSERT_EQ(6, count);
    EXPECT_NEAR(2, result[1].x, 1e-3);
    EXPECT_NEAR(10, result[5].x, 1e-3);
    EXPECT_NEAR(5, result[5].y, 1e-3);
    // A start beyond the end is no error, but gives no samples.
    ASSERT_EQ(0, QLN_curveGetSamples(&other, &line, QLN_GEOM_ORIGINAL, /*index=*/0, 99, 20,
                                     QLN_COORDSYS_GLOBAL, 11, result, &count));
    EXPECT_EQ(0, count);

    const QLN_Elem ring = nurbs(/*closed=*/true, 8);
    // A closed curve has no end to stop at, so even a very wide spacing fills all 11 places.
    ASSERT_EQ(0, QLN_curveGetSamples(&other, &ring, QLN_GEOM_ORIGINAL, /*index=*/0, 0, 1000,
                                     QLN_COORDSYS_LOCAL, 11, result, &count));
    EXPECT_EQ(11, count);
}

// Clusters store vertex numbers. These change when the keys beyond the ends are added or removed.
TEST_F(Shapes, SplinesOpenAndCloseWithWhatHangsOnThem)
{
    const QLN_Elem curve = spline(VN_SPLINETYPE_CARDINAL);
    // In the open spline number 2 is the second vertex, behind the extra key and the first.
    // Closing removes the extra key, so the same point becomes 1; opening puts it back and makes
    // it 2 again.
    const int second = 2;
    int result = -1;
    QLN_Elem cluster;
    ASSERT_EQ(0, QLN_modelAddCluster(&other, &curve, 1, &second, &cluster)) << said();
    ASSERT_EQ(0, QLN_splineSetClosed(&other, &curve, 1)) << said();
    EXPECT_EQ(4, keys(curve));
    ASSERT_EQ(0, QLN_modelGetClusterVertexIndices(&other, &curve, &cluster, 1, &result)) << said();
    EXPECT_EQ(1, result);
    ASSERT_EQ(0, QLN_splineSetClosed(&other, &curve, 0));
    EXPECT_EQ(6, keys(curve));
    ASSERT_EQ(0, QLN_modelGetClusterVertexIndices(&other, &curve, &cluster, 1, &result));
    EXPECT_EQ(2, result);
}

// Returns the positions of the points. Open splines have an extra key beyond each end, which is left out.
static std::vector<double> positionsOf(const __VN_Model *model)
{
    std::vector<double> positions;
    if (model->type == VN_MODELTYPE_SPLINE) {
        const auto *spline = static_cast<const VN_Spline *>(model->data[0]);
        // An open spline with 6 keys is read from 1 to 4, a closed one with 4 keys from 0 to 3, so
        // both give the same list.
        const int beyond = !spline->closed;
        for (int i = beyond; i < spline->nbKey - beyond; ++i)
            positions.insert(positions.end(), {spline->keys[i].position.x, spline->keys[i].position.y});
        return positions;
    }
    // Anything that is not a spline or a NURBS curve is read as a NURBS surface. Both casts are
    // made, but only the one that fits the type is used.
    const bool isCurve = model->type == VN_MODELTYPE_NURBS_CURVE;
    const auto *curve = static_cast<const __VN_NurbsCrv *>(model->data[0]);
    const auto *srf = static_cast<const VN_NurbsSrf *>(model->data[0]);
    const VN_NurbsPoint *points = isCurve ? curve->points : srf->points;
    for (int i = 0; i < (isCurve ? curve->dir.noPoints : srf->noPoints); ++i)
        positions.insert(positions.end(), {points[i].x, points[i].y});
    return positions;
}

TEST_F(Shapes, KeepTheirPointsWhenTheyAreOpenedAndClosed)
{
    QLN_DVector grid[30];
    for (int i = 0; i < 30; ++i)
        grid[i] = {double(i % 6), double(i / 6), i % 4 * 0.5, 1};
    const int degree[] = {3, 3}, counts[] = {6, 5};
    const short open[] = {0, 0};
    QLN_Elem surface;
    ASSERT_EQ(0, QLN_nurbsSurfaceCreate(&other, degree, VN_KNOTS_UNIFORM, open, counts, grid, &surface))
        << said();

    // Stands for a call of QLN_splineSetClosed in place of an attribute. The choice below tests
    // for zero, so an attribute in the table must have another number.
    constexpr int BY_ITS_FUNCTION = 0;
    const struct {
        const char *what;
        QLN_Elem elem;
        int attribute;
    } cases[] = {
        {"b-spline", spline(VN_SPLINETYPE_BSPLINE), BY_ITS_FUNCTION},
        {"b-spline, by its attribute", spline(VN_SPLINETYPE_BSPLINE), VN_FCV_SPLINE_CLOSED},
        {"NURBS curve", nurbs(/*closed=*/false, 6), VN_FCV_CURVE_CLOSED},
        {"surface in U", surface, VN_FCV_SURFACE_CLOSED_U},
        {"surface in V", surface, VN_FCV_SURFACE_CLOSED_V},
    };
    for (const auto &[what, elem, attribute] : cases) {
        // Taken once, before the first change, so that small shifts cannot add up unnoticed from
        // step to step.
        const std::vector<double> before = positionsOf(record(elem));
        // Closing twice checks that closing a closed shape changes nothing; opening then has to
        // lead back to the start.
        for (const short closed : {1, 1, 0}) {
            SCOPED_TRACE(std::string(what) + (closed ? " closed" : " opened"));
            QLN_AttributeValue value = {QLN_TYPE_BOOLEAN, {}};
            value.value.h = closed;
            EXPECT_EQ(0, attribute ? QLN_elementSetAttribute(&other, &elem, attribute, &value)
                                   : QLN_splineSetClosed(&other, &elem, closed))
                << said();
            EXPECT_EQ(before, positionsOf(record(elem)));
            std::string fault;
            qln_inScene(&other, [&] {
                const char *words = vn_sceneFault();
                // A std::string cannot be made from a null pointer, which is what a scene without
                // a fault returns here.
                fault = words ? words : "";
                return 0;
            });
            EXPECT_EQ("", fault);
        }
    }
}

// The length of a curve is cached, which must not outlive a change of its shape.
TEST_F(Shapes, AttributesChangeTheLengthOfSplines)
{
    const QLN_Elem curve = spline(VN_SPLINETYPE_CARDINAL);
    const auto length = [&](const QLN_Elem &of) {
        float result = -1;
        EXPECT_EQ(0, QLN_curveGetLength(&other, &of, QLN_GEOM_ORIGINAL, /*index=*/0, &result)) << said();
        return result;
    };
    // This first measurement fills the cache, which the changes below must make invalid.
    EXPECT_NEAR(10, length(curve), 0.01);

    // The length of this one is measured for the first time.
    const QLN_Elem unmeasured = spline(VN_SPLINETYPE_CARDINAL);
    const std::pair<int, int> changes[] = {{VN_FCV_SPLINE_CLOSED, 1},
                                           {VN_FCV_SPLINE_BASIS, VN_SPLINETYPE_LINEAR}};
    // The changes build on each other: the spline is closed first and then made linear. Only
    // `curve` is measured in between, as measuring the other one would fill its cache too early.
    for (const auto &[track, value] : changes)
        for (const QLN_Elem *each : {&curve, &unmeasured}) {
            QLN_AttributeValue attribute = {QLN_TYPE_INTEGER, {}};
            attribute.value.i = value;
            EXPECT_EQ(0, QLN_elementSetAttribute(&other, each, track, &attribute)) << said();
            if (each == &curve) {
                // Closing adds the way back from x 10 to 0. As a linear spline it is 10 out and 10
                // back, 20 in all, and 15 leaves room for the cardinal form.
                EXPECT_GT(length(curve), 15) << track;
            }
        }
    // Both have gone through the same changes, so a stale length in `curve` would show as a
    // difference.
    EXPECT_FLOAT_EQ(length(unmeasured), length(curve));
}

TEST_F(Shapes, KnotsAreKeptWhenTheyAreSound)
{
    const QLN_Elem curve = nurbs(/*closed=*/false);
    int count = 0;
    ASSERT_EQ(0, QLN_nurbsCurveGetNbKnots(&other, &curve, &count)) << said();
    // Four points and degree 3 give 4 + 3 - 1 = 6 knots.
    ASSERT_EQ(6, count);
    // The second good knot is a tiny step above the third, which is forgiven and evened out to 0.
    // The bad lists have four equal knots where degree 3 allows three, a knot that falls from 2 to
    // 1, and one that is not a number.
    const double good[] = {0, 0.0000005, 0, 2, 2, 2}, tooMany[] = {0, 0, 0, 0, 1, 1},
                 falling[] = {0, 0, 0, 2, 1, 3}, wild[] = {0, 0, 0, NAN, 1, 1};
    ASSERT_EQ(0, QLN_nurbsCurveSetKnots(&other, &curve, QLN_GEOM_ORIGINAL, /*index=*/0, 6, good)) << said();
    for (const double *bad : {tooMany, falling, wild})
        EXPECT_EQ(VN_ERR_ERROR,
                  QLN_nurbsCurveSetKnots(&other, &curve, QLN_GEOM_ORIGINAL, /*index=*/0, 6, bad));
    EXPECT_EQ(QLN_ERR_COUNT, QLN_nurbsCurveSetKnots(&other, &curve, QLN_GEOM_ORIGINAL, /*index=*/0, 5, good));
    double result[6];
    // Read after the refused calls, so this also shows that they left the good knots in place.
    ASSERT_EQ(0, QLN_nurbsCurveGetKnots(&other, &curve, QLN_GEOM_ORIGINAL, /*index=*/0, 6, result));
    EXPECT_EQ(0, result[1]);
    EXPECT_EQ(2, result[5]);

    QLN_DVector end, tangent, derivative;
    // A parameter beyond the end of an open curve gives its end, here the last point (0, -1). The
    // result still has its weight in it, so y must be divided by w.
    ASSERT_EQ(0, QLN_curveEvalPosition(&other, &curve, QLN_GEOM_ORIGINAL, /*index=*/0, 99, &end));
    EXPECT_NEAR(-1, end.y / end.w, 1e-6);
    ASSERT_EQ(0, QLN_curveEvalTangent(&other, &curve, QLN_GEOM_ORIGINAL, /*index=*/0, 1, &tangent));
    ASSERT_EQ(0, QLN_nurbsCurveEvalDerivative(&other, &curve, QLN_GEOM_ORIGINAL, /*index=*/0, /*order=*/1, 1,
                                              &derivative));
    // The tangent is the first derivative at the same parameter, not scaled to unit length.
    EXPECT_EQ(tangent.x, derivative.x);
}

TEST_F(Shapes, ClosedCurvesGoRound)
{
    const QLN_Elem ring = nurbs(/*closed=*/true, 8);
    int count = 0;
    ASSERT_EQ(0, QLN_nurbsCurveGetNbKnots(&other, &ring, &count));
    // A closed curve has one knot more than it has points: 8 + 1.
    ASSERT_EQ(9, count);
    std::vector<double> knots(count);
    ASSERT_EQ(0, QLN_nurbsCurveGetKnots(&other, &ring, QLN_GEOM_ORIGINAL, /*index=*/0, count, knots.data()));
    const double range = knots.back() - knots.front();
    QLN_DVector once, ahead, behind;
    ASSERT_EQ(
        0, QLN_curveEvalPosition(&other, &ring, QLN_GEOM_ORIGINAL, /*index=*/0, knots[0] + range / 4, &once));
    // One full range further or back is the same place: 1.25 and -0.75 both come out at a quarter.
    ASSERT_EQ(0, QLN_curveEvalPosition(&other, &ring, QLN_GEOM_ORIGINAL, /*index=*/0, knots[0] + range * 1.25,
                                       &ahead));
    ASSERT_EQ(0, QLN_curveEvalPosition(&other, &ring, QLN_GEOM_ORIGINAL, /*index=*/0, knots[0] - range * 0.75,
                                       &behind));
    EXPECT_NEAR(once.x, ahead.x, 1e-9);
    EXPECT_NEAR(once.y, behind.y, 1e-9);

    // Read before the shift, as the last point has to become the first.
    const QLN_DVector last = vertex(ring, QLN_GEOM_ORIGINAL, 7);
    ASSERT_EQ(0, QLN_nurbsCurveShiftParameterization(&other, &ring, -1)) << said();
    EXPECT_NEAR(last.x, vertex(ring, QLN_GEOM_ORIGINAL, 0).x, 1e-6);
    // The curve itself must be unchanged: what was at a quarter of its range is now one span of eight further.
    ASSERT_EQ(0, QLN_curveEvalPosition(&other, &ring, QLN_GEOM_ORIGINAL, /*index=*/0,
                                       knots[0] + range * 3 / 8, &ahead));
    EXPECT_NEAR(once.x, ahead.x, 1e-6);
    EXPECT_NEAR(once.y, ahead.y, 1e-6);
}

TEST_F(Shapes, CurvesBecomeCompatibleWhereTheyStand)
{
    // Curves with 4 and 7 points have different numbers of knots, so making them compatible has to
    // add some to the first.
    const QLN_Elem curves[] = {nurbs(/*closed=*/false, 4), nurbs(/*closed=*/false, 7)};
    QLN_DVector before, after, points[4];
    ASSERT_EQ(0, QLN_modelGetVertices(&other, &curves[0], QLN_GEOM_ORIGINAL, /*index=*/0, 4, points));
    // The shape is the same curve lifted to z 2, so it can be told from the original by z while x
    // stays comparable.
    for (QLN_DVector &point : points)
        point.z = 2;
    int shape = 0;
    ASSERT_EQ(0, QLN_modelAddShape(&other, &curves[0], 1, 4, points, &shape)) << said();
    ASSERT_EQ(0, QLN_curveEvalPosition(&other, &curves[0], QLN_GEOM_ORIGINAL, /*index=*/0, 99, &before));
    // Adding knots also adds points, so the shape must be rebuilt together with the original
    // geometry. Otherwise the two would no longer fit together.
    ASSERT_EQ(0, QLN_nurbsCurveMakeCompatible(&other, 2, curves)) << said();
    int first = 0, second = 0;
    ASSERT_EQ(0, QLN_nurbsCurveGetNbKnots(&other, &curves[0], &first));
    ASSERT_EQ(0, QLN_nurbsCurveGetNbKnots(&other, &curves[1], &second));
    EXPECT_EQ(first, second);
    ASSERT_EQ(0, QLN_curveEvalPosition(&other, &curves[0], QLN_GEOM_ORIGINAL, /*index=*/0, 99, &after));
    // Both sides are divided by their weights, because the comparison is about the place in space.
    EXPECT_NEAR(before.x / before.w, after.x / after.w, 1e-6);
    ASSERT_EQ(0, QLN_curveEvalPosition(&other, &curves[0], QLN_GEOM_SHAPE, shape, 99, &after));
    EXPECT_NEAR(before.x / before.w, after.x / after.w, 1e-6);
    EXPECT_NEAR(2, after.z / after.w, 1e-6) << "its shapes stay what they are";
    // A single element of another kind is enough to refuse the whole call.
    const QLN_Elem mixed[] = {curves[0], cube()};
    EXPECT_EQ(QLN_ERR_ELEMENT_KIND, QLN_nurbsCurveMakeCompatible(&other, 2, mixed));
}

// The vertices of a grid are stored along U first.
TEST_F(Shapes, SurfacesLieOverTheirGrids)
{
    QLN_DVector grid[20];
    for (int i = 0; i < 20; ++i)
        grid[i] = {double(i % 4), double(i / 4), 0, 1};
    const int degree[] = {3, 3}, counts[] = {4, 5}, types[] = {VN_SPLINETYPE_LINEAR, VN_SPLINETYPE_CARDINAL};
    const short closed[] = {0, 1}, open[] = {0, 0};
    QLN_Elem surface, patch;
    ASSERT_EQ(0, QLN_nurbsSurfaceCreate(&other, degree, VN_KNOTS_UNIFORM, closed, counts, grid, &surface))
        << said();
    int u = 0, v = 0;
    ASSERT_EQ(0, QLN_nurbsSurfaceGetNbKnots(&other, &surface, &u, &v));
    // U is open with 4 points of degree 3, 4 + 3 - 1 = 6 knots. V is closed with 5 points, 5 + 1 =
    // 6. The numbers agree by chance, not by rule.
    EXPECT_EQ(std::pair(6, 6), std::pair(u, v));
    const double knots[] = {0, 0, 0, 3, 3, 3};
    double result[6];
    // A count of 0 with a null pointer leaves out the V direction, so the knots of U can be set
    // alone.
    ASSERT_EQ(0, QLN_nurbsSurfaceSetKnots(&other, &surface, QLN_GEOM_ORIGINAL, /*index=*/0, 6, /*nbKnotsV=*/0,
                                          knots, nullptr))
        << said();
    ASSERT_EQ(0, QLN_nurbsSurfaceGetKnots(&other, &surface, QLN_GEOM_ORIGINAL, /*index=*/0, 6, /*nbKnotsV=*/0,
                                          result, nullptr));
    EXPECT_EQ(3, result[5]);
    // 3 is the end of the new range in U, where three equal knots make the surface reach its last
    // column, at x 3.
    const VN_Dvector corner = VN_nurbsSrfValue(static_cast<VN_NurbsSrf *>(record(surface)->data[0]), 3, 0);
    EXPECT_NEAR(3, corner.x, 1e-6);

    ASSERT_EQ(0, QLN_patchCreate(&other, types, open, counts, grid, &patch)) << said();
    const auto *made = static_cast<VN_Patch *>(record(patch)->data[0]);
    // A linear direction needs a step of only 1, and the cardinal one gets a tension of 0.5.
    EXPECT_EQ(1, made->uStep);
    EXPECT_EQ(0.5f, made->vTension);
    // The patch stores its points along V first, unlike the grid passed in. The point at u 2 and v
    // 1 is number 1 * 4 + 2 = 6 in the grid and 2 * 5 + 1 = 11 in the patch.
    EXPECT_EQ(2, made->points[2 * 5 + 1].x);
    EXPECT_EQ(1, made->points[2 * 5 + 1].y);
    // A direction without points is refused before it can replace the geometry.
    const int few[] = {4, 0};
    EXPECT_EQ(VN_ERR_BAD_ARGUMENT, QLN_patchEdit(&other, &patch, types, open, few, grid));
    EXPECT_EQ(QLN_ERR_ELEMENT_KIND, QLN_patchEdit(&other, &surface, types, open, counts, grid));
}

// Points that programs name by handles, and clusters, stay on their points when the model gets a column more.
TEST_F(Shapes, KnowTheirPointsAlsoInANewGeometry)
{
    // `first` is the number of the first column, so -1 puts a new column before the old ones and
    // leaves the old points where they were. Point 2 of the narrow sheet has x 2 * 2 = 4; in the
    // wider one that is number 3, with x 2 * (3 - 1) = 4.
    const auto grid = [](int nbU, int nbV, int first) {
        std::vector<QLN_DVector> points;
        for (int i = 0; i < nbU * nbV; ++i)
            points.push_back({2.0 * (i % nbU + first), 3.0 * (i / nbU), i / nbU % 2 * 1.0, 1});
        return points;
    };
    constexpr int degrees[] = {3, 2}, before[] = {4, 5}, after[] = {5, 5},
                  types[] = {VN_SPLINETYPE_BSPLINE, VN_SPLINETYPE_BSPLINE};
    constexpr short open[] = {0, 0};
    const auto sheet = grid(4, 5, 0), widerSheet = grid(5, 5, -1), wire = grid(5, 1, 0),
               longerWire = grid(6, 1, -1);
    // Each kind brings its own calls to create and edit, so that the same checks run for all of
    // them.
    const struct {
        const char *what;
        std::function<int(QLN_Elem *)> create;
        std::function<int(const QLN_Elem &)> edit;
    } cases[] = {
        {"spline",
         [&](QLN_Elem *made) {
             return QLN_splineCreate(&other, VN_SPLINETYPE_BSPLINE, 0, 5, wire.data(), made);
         },
         [&](const QLN_Elem &el) {
             return QLN_splineEdit(&other, &el, VN_SPLINETYPE_BSPLINE, 0, 6, longerWire.data());
         }},
        {"NURBS curve",
         [&](QLN_Elem *made) { return QLN_nurbsCurveCreate(&other, 3, 0, 0, 5, wire.data(), made); },
         [&](const QLN_Elem &el) { return QLN_nurbsCurveEdit(&other, &el, 3, 0, 0, 6, longerWire.data()); }},
        {"patch",
         [&](QLN_Elem *made) { return QLN_patchCreate(&other, types, open, before, sheet.data(), made); },
         [&](const QLN_Elem &el) {
             return QLN_patchEdit(&other, &el, types, open, after, widerSheet.data());
         }},
        {"NURBS surface",
         [&](QLN_Elem *made) {
             return QLN_nurbsSurfaceCreate(&other, degrees, 0, open, before, sheet.data(), made);
         },
         [&](const QLN_Elem &el) {
             return QLN_nurbsSurfaceEdit(&other, &el, degrees, 0, open, after, widerSheet.data());
         }}};
    for (const auto &[what, create, edit] : cases) {
        SCOPED_TRACE(what);
        QLN_Elem model, cluster;
        int count = 0, clustered = 2;
        ASSERT_EQ(0, create(&model)) << said();
        ASSERT_EQ(0, QLN_modelGetNbVertices(&other, &model, &count));
        std::vector<QLN_SubElem> handles(static_cast<size_t>(count));
        std::vector<int> numbers(handles.size()), wanted(handles.size());
        std::iota(wanted.begin(), wanted.end(), 0);
        ASSERT_EQ(0, QLN_modelGetCtrlVertices(&other, &model, QLN_GEOM_ORIGINAL, 0, count, handles.data()))
            << said();
        // Handles turned back into numbers must give 0, 1, 2 and so on, in the order in which they
        // were asked for.
        ASSERT_EQ(0, QLN_ctrlVertexGetIndices(&other, &model, count, handles.data(), numbers.data()))
            << said();
        EXPECT_EQ(wanted, numbers);

        ASSERT_EQ(0, QLN_modelAddCluster(&other, &model, 1, &clustered, &cluster)) << said();
        // Read before the edit, when the number still means the old point.
        const QLN_DVector former = vertex(model, QLN_GEOM_ORIGINAL, clustered);
        ASSERT_EQ(0, edit(model)) << said();
        ASSERT_EQ(0, QLN_modelGetClusterVertexIndices(&other, &model, &cluster, 1, &clustered)) << said();
        // The new column comes first, so the point moves from number 2 to 3. The comparison of x
        // then shows that it is the same point and not only the expected number.
        EXPECT_EQ(3, clustered);
        EXPECT_EQ(former.x, vertex(model, QLN_GEOM_ORIGINAL, clustered).x);
    }
}

TEST_F(Shapes, ClosedSurfacesBeginWhereTheProgramSays)
{
    constexpr int degrees[] = {3, 3}, counts[] = {4, 5};
    constexpr short closed[] = {1, 1};
    std::vector<QLN_DVector> grid;
    // The z of each point is its own number, so no two points are alike.
    for (int i = 0; i < 20; ++i)
        grid.push_back({double(i % 4), double(i / 4), double(i), 1});
    QLN_Elem surface;
    ASSERT_EQ(0, QLN_nurbsSurfaceCreate(&other, degrees, 0, closed, counts, grid.data(), &surface)) << said();
    // Row 2, column 1 of a grid that is 4 wide: number 9, the point (1, 2). Shifting by 1 in U and
    // 2 in V makes it the first.
    int clustered = 2 * 4 + 1;
    QLN_Elem cluster;
    ASSERT_EQ(0, QLN_modelAddCluster(&other, &surface, 1, &clustered, &cluster)) << said();
    ASSERT_EQ(0, QLN_nurbsSurfaceShiftParameterization(&other, &surface, 1, 2)) << said();
    const QLN_DVector first = vertex(surface, QLN_GEOM_ORIGINAL, 0);
    EXPECT_EQ(std::pair(1.0, 2.0), std::pair(first.x, first.y));
    ASSERT_EQ(0, QLN_modelGetClusterVertexIndices(&other, &surface, &cluster, 1, &clustered)) << said();
    EXPECT_EQ(0, clustered) << "the cluster stays on its point";
}

TEST_F(Shapes, SurfacesBecomeCompatibleWhereTheyStand)
{
    // The surfaces differ in U, in degree as well as in number of points: 4 + 3 - 1 = 6 knots
    // against 6 + 2 - 1 = 7. In V they already agree.
    constexpr int degrees[][2] = {{3, 2}, {2, 2}}, counts[][2] = {{4, 4}, {6, 4}};
    constexpr short open[] = {0, 0};
    QLN_Elem surfaces[2];
    QLN_DVector before[2];
    // Asks for the number of vertices each time, because making the surfaces compatible can add
    // points and the last corner then has another number.
    const auto corner = [&](int i) {
        int count = 0;
        EXPECT_EQ(0, QLN_modelGetNbVertices(&other, &surfaces[i], &count));
        return vertex(surfaces[i], QLN_GEOM_ORIGINAL, count - 1);
    };
    for (const int i : {0, 1}) {
        std::vector<QLN_DVector> grid;
        // The second surface lies 1 further along x, so the corners of the two cannot be confused.
        for (int j = 0; j < counts[i][0] * counts[i][1]; ++j)
            grid.push_back({double(j % counts[i][0] + i), double(j / counts[i][0]), double(j % 3), 1});
        ASSERT_EQ(0,
                  QLN_nurbsSurfaceCreate(&other, degrees[i], 0, open, counts[i], grid.data(), &surfaces[i]));
        before[i] = corner(i);
    }
    // Direction 0 is U, the one in which the surfaces differ.
    ASSERT_EQ(0, QLN_nurbsSurfaceMakeCompatible(&other, 2, surfaces, /*direction=*/0)) << said();
    int u[2], v[2];
    for (const int i : {0, 1}) {
        ASSERT_EQ(0, QLN_nurbsSurfaceGetNbKnots(&other, &surfaces[i], &u[i], &v[i]));
        // The corner is where it was, although its number may have changed: new knots must not
        // move the surface.
        EXPECT_NEAR(before[i].x, corner(i).x, 1e-6) << i;
        EXPECT_NEAR(before[i].z, corner(i).z, 1e-6) << i;
    }
    EXPECT_EQ(u[0], u[1]);
}

} // namespace
