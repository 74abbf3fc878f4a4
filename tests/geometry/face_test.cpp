/*
 * Checks faces made of one contour and any holes, stored either as splines or as NURBS curves. Two
 * builders make the faces, and the tests then copy, edit, reorder or convert them and read the
 * public fields back. The two kinds are numbered differently: a spline face keeps its contour
 * apart as curve -1 and counts just the holes in nbHoles, while a NURBS face has its contour at
 * index 0 and includes it in nbHoles. Meshes made from a face are judged by their node lists and
 * by their area.
 */
#include <cmath>
#include <gtest/gtest.h>
#include <stdlib.h>
#include <utility>
#include <vector>

#include "core/deform/point_remap.h"
#include "core/geometry/face.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/point_flag.h"
#include "core/system/alloc.h"
#include "core/system/vector_operators.h"
#include "tests/geometry/sample_mesh.h"
#include "tests/geometry/sample_spline.h"

// VN_faceDispose wants the address of a pointer, so it gets that of the by-value parameter, and
// the unique_ptr's own pointer is not touched.
struct FaceDisposer {
    void operator()(VN_Face *face) const { VN_faceDispose(&face); }
};
using FacePtr = std::unique_ptr<VN_Face, FaceDisposer>;

// With from < to the corners run counterclockwise as seen from +Z. The tests of direction and area
// rely on this.
static Loop square(float from, float to)
{
    return {{from, from, 0}, {to, from, 0}, {to, to, 0}, {from, to, 0}};
}

static Loop reversed(const Loop &loop)
{
    return Loop(loop.rbegin(), loop.rend());
}

// A face of closed splines, with the outer contour first
static FacePtr makeFace(const std::vector<Loop> &loops, VN_SplineType type = VN_SPLINETYPE_LINEAR)
{
    FacePtr face(VN_faceAllocate());
    // The first loop is the contour, so `loops` must not be empty.
    face->nbHoles = int(loops.size()) - 1;
    face->holes = static_cast<VN_Spline *>(VN_calloc(face->nbHoles, sizeof(VN_Spline)));
    // Starting at -1 lets vn_faceSpline choose the contour first, and curve + 1 turns the curve
    // number into an index of `loops`.
    for (int curve = -1; curve < face->nbHoles; ++curve) {
        VN_Spline *target = vn_faceSpline(face.get(), curve);
        VN_splineInit(target);
        VN_splineTransfer(makeSpline(type, loops[curve + 1], /*closed=*/true).get(), target);
    }
    return face;
}

// A face whose NURBS curves have these numbers of control points
static FacePtr makeNurbsFace(const std::vector<int> &counts)
{
    FacePtr face(VN_faceAllocate());
    face->isSpline = 0;
    // The contour is counted here too, unlike in makeFace: {5, 4, 4} gives nbHoles = 3 for a
    // contour and two holes.
    face->nbHoles = int(counts.size());
    face->nurbsCurves = static_cast<__VN_NurbsCrv *>(VN_calloc(counts.size(), sizeof(__VN_NurbsCrv)));
    for (size_t i = 0; i < counts.size(); ++i) {
        face->nurbsCurves[i].dir.order = 4;
        face->nurbsCurves[i].dir.noPoints = counts[i];
        face->nurbsCurves[i].points = VN_nurbsPointsAllocate(counts[i]);
        // The first point carries the number of its curve in x, so that a test can tell which
        // curve it finds after copying or deleting.
        face->nurbsCurves[i].points[0].x = double(i);
    }
    return face;
}

// The knots follow the distances between the points, or the curve would bulge.
TEST(Face, ShakenCurvesGetNewKnots)
{
    const FacePtr face = makeNurbsFace({6});
    __VN_NurbsCrv &curve = face->nurbsCurves[0];
    curve.dir.closed = 1;
    curve.uniformity = VN_KNOTS_CHORD_LENGTH;
    // Six points on the unit circle, 60 degrees apart, are equally far from each other. Shaking
    // them makes the distances unequal, which has to show in the knots.
    for (int i = 0; i < 6; ++i)
        curve.points[i] = {std::cos(i * M_PI / 3), std::sin(i * M_PI / 3), 0, 1, 0};
    VN_knotsCrvReparametrization(&curve);
    const std::vector<double> before(curve.dir.knots, curve.dir.knots + curve.dir.noKnots);
    const VN_Vector amplitude = {0.3f, 0.3f, 0};
    VN_faceRandomize(face.get(), &amplitude, /*passes=*/1, /*taggedOnly=*/0);
    const std::vector<double> after(curve.dir.knots, curve.dir.knots + curve.dir.noKnots);
    EXPECT_NE(before, after);
    // The points have not moved since the shaking, so calculating the knots again must give
    // exactly the same numbers. A difference would mean that VN_faceRandomize had left knots which
    // do not belong to the shaken points.
    VN_knotsCrvReparametrization(&curve);
    EXPECT_EQ(after, std::vector<double>(curve.dir.knots, curve.dir.knots + curve.dir.noKnots));
}

TEST(Face, CopiesAreTheirOwn)
{
    FacePtr face = makeFace({square(0, 9), square(1, 2), square(3, 5)});
    face->name = strdup("window");
    FacePtr copy(VN_faceCopy(face.get()));
    // holes[1] comes from square(3, 5), so its first x is 3. The copy must keep this 3 until
    // VN_faceTransferPoints brings over the 7.
    face->holes[1].keys[0].position.x = 7;
    EXPECT_STREQ(copy->name, "window");
    EXPECT_EQ(copy->holes[1].keys[0].position.x, 3);
    VN_faceTransferPoints(face.get(), copy.get());
    EXPECT_EQ(copy->holes[1].keys[0].position.x, 7);

    FacePtr nurbs = makeNurbsFace({5, 4}), nurbsCopy(VN_faceCopy(nurbs.get()));
    // makeNurbsFace put 1 here, the number of the curve, and the copy must still have it.
    nurbs->nurbsCurves[1].points[0].x = 9;
    EXPECT_EQ(nurbsCopy->nurbsCurves[1].points[0].x, 1);
    EXPECT_EQ(nurbsCopy->isSpline, 0);
}

// ---- Points

TEST(FacePoints, RunOnOverAllCurves)
{
    // The curves have 4, 3 and 4 keys. Without handles, index 9 is 4 + 3 + 2, thus point 2 of
    // curve 1. With handles each key counts as three points, so the curves begin at 0, 12 and 21.
    // NURBS points have no handles, and the flag changes nothing for them: index 3 stays point 3
    // of curve 0.
    FacePtr face = makeFace({square(0, 9), {{1, 1, 0}, {1, 2, 0}, {2, 2, 0}}, square(3, 5)});
    FacePtr nurbs = makeNurbsFace({4, 5});
    const struct {
        VN_Face *face;
        int index, handles, curve, point;
    } cases[] = {{face.get(), 3, 0, -1, 3},   {face.get(), 4, 0, 0, 0},  {face.get(), 9, 0, 1, 2},
                 {face.get(), 11, 1, -1, 11}, {face.get(), 12, 1, 0, 0}, {face.get(), 21, 1, 1, 0},
                 {nurbs.get(), 3, 1, 0, 3},   {nurbs.get(), 6, 0, 1, 2}};

    for (const auto &c : cases) {
        int curve, point, index;
        VN_faceGlobalToLocalIndex(c.face, c.index, &curve, &point, c.handles);
        EXPECT_EQ(curve, c.curve) << c.index;
        EXPECT_EQ(point, c.point) << c.index;
        // The way back must lead to the index from which the pair was found.
        VN_faceLocalToGlobalIndex(c.face, curve, point, &index, c.handles);
        EXPECT_EQ(index, c.index);
    }
}

TEST(FacePoints, AreListedByCurve)
{
    FacePtr face = makeFace({square(0, 9), square(1, 2)});
    face->contour.keys[2].flags = face->holes[0].keys[3].flags = VN_POINT_TAGGED;
    // When only counting, no array is needed and the pointer may be null. The 8 are the keys of
    // both curves, without handles.
    EXPECT_EQ(VN_faceGetIndexes(face.get(), nullptr, VN_ONLY_COUNT_INDEXES, /*taggedOnly=*/0), 8);

    int *pairs = nullptr;
    ASSERT_EQ(VN_faceGetIndexes(face.get(), &pairs, VN_GIVE_INDEXES, /*taggedOnly=*/1), 2);
    // Each result takes two ints, the curve and the point within it, so two tagged points fill
    // four ints. The caller frees the array.
    EXPECT_EQ((std::vector<int>{pairs, pairs + 4}), (std::vector<int>{-1, 2, 0, 3}));
    free(pairs);
}

TEST(FacePoints, GoUntilACurveHasNoneToSpare)
{
    FacePtr face = makeFace({square(0, 9), square(1, 2)});
    // The contour has the indices 0 to 3, so 5 is key 1 of the hole, and the new point is found at
    // that place.
    int index = 5;
    const VN_Hvector point = {1.5f, 0.5f, 0, 1};
    VN_faceAddPoint(face.get(), &index, &point);
    EXPECT_EQ(face->holes[0].nbKey, 5);
    EXPECT_EQ(face->holes[0].keys[1].position.x, 1.5f);

    // With handles the contour takes the indices 0 to 11, so 16 falls on the hole's second key.
    // The hole has five keys by now: two calls bring it down to three, and the other two leave it
    // so but still return 1.
    for (int i = 0; i < 4; ++i)
        EXPECT_EQ(VN_faceDeletePoint(face.get(), 3 * 4 + 4), 1); // the out-handle of the hole's second key
    EXPECT_EQ(face->holes[0].nbKey, 3);
    EXPECT_EQ(face->contour.nbKey, 4);
}

TEST(FaceHoles, GoOneByOne)
{
    FacePtr face = makeFace({square(0, 9), square(1, 2), square(3, 5)});
    // Holes are numbered from 1 here, so with two holes neither -1, 0 nor 3 names one, and the
    // face must stay as it is.
    for (const int none : {-1, 0, 3})
        VN_faceDeleteHole(face.get(), none);
    EXPECT_EQ(face->nbHoles, 2);
    VN_faceDeleteHole(face.get(), 1);
    // The second hole has moved up into the place of the first.
    EXPECT_EQ(face->holes[0].keys[0].position.x, 3);
    VN_faceDeleteHole(face.get(), 1);
    EXPECT_EQ(face->holes, nullptr);

    FacePtr nurbs = makeNurbsFace({4, 4, 4});
    // nbHoles is 3, but with the contour at index 0 the last hole is number 2, so this call must
    // do nothing. The next one removes curve 1, and curve 2 moves up.
    VN_faceDeleteHole(nurbs.get(), 3);
    VN_faceDeleteHole(nurbs.get(), 1);
    ASSERT_EQ(nurbs->nbHoles, 2);
    EXPECT_EQ(nurbs->nurbsCurves[1].points[0].x, 2);
}

// ---- Conversion

TEST(FaceOrder, HolesRunAgainstTheContour)
{
    // Without towardsZ only the directions of contour and hole relative to each other count. That
    // is why the third face, with both reversed, is visible in general but not from Z.
    const struct {
        Loop contour, hole;
        int visible, visibleFromZ;
    } cases[] = {{square(0, 9), reversed(square(1, 2)), 1, 1},
                 {square(0, 9), square(1, 2), 0, 0},
                 {reversed(square(0, 9)), square(1, 2), 1, 0}};

    for (const auto &c : cases) {
        FacePtr face = makeFace({c.contour, c.hole});
        EXPECT_EQ(VN_isFaceVisible(face.get()), c.visible);
        EXPECT_EQ(VN_isFaceVisible(face.get(), /*towardsZ=*/1), c.visibleFromZ);
        VN_faceOrdinatePoints(face.get(), /*towardsZ=*/1);
        EXPECT_EQ(VN_isFaceVisible(face.get(), /*towardsZ=*/1), 1);
    }
}

// Newell's formula, in which holes count as negative
static float areaOf(const MeshPtr &mesh)
{
    VN_Vector sum{};
    const VN_Polygon &polygon = mesh->polygons[0];
    // A node with a negative vertex separates the loops. Each loop is summed on its own, with its
    // last point joined to its first, and a hole that runs the other way takes its area off: 81 -
    // 1 = 80.
    for (int start = 0; start < polygon.nbNodes; ++start) {
        int end = start;
        while (end < polygon.nbNodes && polygon.nodes[end].vertex >= 0)
            ++end;
        for (int i = start; i < end; ++i)
            sum += cross(mesh->vertices[polygon.nodes[i].vertex].position,
                         mesh->vertices[polygon.nodes[i + 1 < end ? i + 1 : start].vertex].position);
        // `end` is on the separator or past the last node, and the loop's ++start steps over it.
        start = end;
    }
    return 0.5f * length(sum);
}

TEST(FaceMesh, IsOnePolygonWithItsHoles)
{
    FacePtr face = makeFace({square(0, 9), square(1, 2)}); // the hole is reversed, but only in a copy
    int32_t map = 7;
    VN_gblIndex = &map;
    MeshPtr mesh(VN_faceConvertToMesh(face.get()));
    // The conversion must leave the caller's global index map alone, both the pointer and the
    // value. The exchange also clears the pointer, which would otherwise outlive the local `map`.
    EXPECT_EQ(std::exchange(VN_gblIndex, nullptr), &map);
    EXPECT_EQ(map, 7);
    ASSERT_TRUE(mesh);
    EXPECT_EQ(mesh->nbVertices, 8);
    // Four nodes for the contour, one separator and four for the hole.
    ASSERT_EQ(mesh->polygons[0].nbNodes, 9);
    EXPECT_EQ(mesh->polygons[0].nodes[4].vertex, -1);
    EXPECT_EQ(areaOf(mesh), 80);
    EXPECT_EQ(VN_validMesh(mesh.get(), /*verbose=*/1), 1);
    // A polygon with n points and h holes has n + 2h - 2 triangles, here 8 + 2 - 2 = 8. For the
    // NURBS face below, two steps for each of 13 points give 26 + 4 - 2 = 28.
    EXPECT_EQ(VN_faceNbTriangles(face.get()), 8);

    FacePtr nurbs = makeNurbsFace({5, 4, 4});
    for (int i = 0; i < 3; ++i)
        nurbs->nurbsCurves[i].noStep = 2;
    EXPECT_EQ(VN_faceNbTriangles(nurbs.get()), 2 * 13 + 2) << "two holes";

    // A hole without keys is ignored, and a face without a contour gives no mesh.
    face->holes[0].nbKey = 0;
    mesh.reset(VN_faceConvertToMesh(face.get()));
    EXPECT_EQ(mesh->polygons[0].nbNodes, 4);
    face->contour.nbKey = 0;
    EXPECT_EQ(VN_faceConvertToMesh(face.get()), nullptr);
}

TEST(FaceMesh, FollowsCurvesAndDropsWhatIsStraight)
{
    // Four closed b-spline segments enclose 61 / 90 of the square of their control points.
    FacePtr face = makeFace({square(-3, 3)}, VN_SPLINETYPE_BSPLINE);
    // 50 steps on each of the four segments make the 200 vertices.
    face->contour.step = 50;
    MeshPtr mesh(VN_faceConvertToMesh(face.get()));
    EXPECT_EQ(mesh->nbVertices, 200);
    EXPECT_NEAR(areaOf(mesh), 36 * 61 / 90.0, 0.01);

    // With handles at its keys, a bezier contour has straight sides
    FacePtr box = makeFace({square(0, 9)}, VN_SPLINETYPE_BEZIER);
    // The cleanup removes the points between the corners, because they lie on straight sides.
    mesh.reset(VN_faceConvertToMesh(box.get(), /*cleanup=*/1));
    EXPECT_EQ(mesh->nbVertices, 4);
    EXPECT_NEAR(areaOf(mesh), 81, 1e-4);
}
