// Points and triangles of any geometry

#include <numeric>

#include "core/geometry/face.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/spline.h"
#include "core/model/model.h"
#include "core/model/model_types.h"
#include "sceneapi/cluster.h"
#include "sceneapi/control_vertex.h"
#include "sceneapi/patch.h"
#include "sceneapi/shape.h"
#include "tests/sceneapi/models.h"

namespace
{

// Places key i at (radius * (i % 3), radius * i, 0), so that Y tells both the key and the spline:
// with radius 10, key 3 is at (0, 30, 0). The caller owns the result.
VN_Spline *outline(int nbKeys, float radius)
{
    VN_Spline *spline = VN_splineAllocate();
    for (int i = 0; i < nbKeys; ++i) {
        const VN_Vector point = {radius * float(i % 3), radius * float(i), 0};
        VN_splineAddPoint(spline, i, &point);
    }
    return spline;
}

class Vertices : public Models
{
};

TEST_F(Vertices, OfFacesRunOnFromTheOutlineToTheHoles)
{
    VN_Face *face = VN_faceAllocate();
    VN_Spline *parts[] = {outline(4, 10), outline(3, 1), outline(3, 2)};
    // Copies the structure but not the keys, which the face now shares with the part.
    face->contour = *parts[0];
    face->holes = static_cast<VN_Spline *>(calloc(2, sizeof(VN_Spline)));
    face->holes[0] = *parts[1];
    face->holes[1] = *parts[2];
    face->nbHoles = 2;
    // Frees just the outer structures. Disposing of the splines would also take away the keys that
    // the face now uses.
    for (VN_Spline *part : parts)
        free(part);
    const QLN_Elem model = makeModel(VN_MODELTYPE_FACE, face);

    QLN_DVector result[10] = {};
    ASSERT_EQ(0, QLN_modelGetVertices(&other, &model, QLN_GEOM_ORIGINAL, /*index=*/0, 10, result)) << said();
    // The outline has indices 0 to 3, the first hole 4 to 6 and the second 7 to 9. Index 3 is thus
    // 3 * 10, index 5 is 1 * 1 and index 9 is 2 * 2.
    EXPECT_EQ(30, result[3].y);
    EXPECT_EQ(1, result[5].y);
    EXPECT_EQ(4, result[9].y);

    result[5] = {7, 8, 9, 1};
    ASSERT_EQ(0, QLN_modelSetVertices(&other, &model, QLN_GEOM_ORIGINAL, /*index=*/0, 10, result)) << said();
    EXPECT_EQ(8, vertex(model, QLN_GEOM_ORIGINAL, 5).y);
    // Index 5 minus the four points of the outline is key 1 of the first hole.
    const VN_SplineKey &key = static_cast<VN_Face *>(record(model)->data[0])->holes[0].keys[1];
    EXPECT_EQ(8, key.inHandle.y); // handles move with their point
    EXPECT_EQ(8, key.outHandle.y);
}

TEST_F(Vertices, OfNurbsAreTheirPlacesAndWeights)
{
    VN_Spline *spline = outline(5, 1);
    __VN_NurbsCrv *curve = VN_spline2NurbsCrvKeepCurve(spline);
    VN_splineDispose(&spline);
    // Stored coordinates are multiplied by the weight: {2, 4, 6} with weight 2 is the place {1, 2,
    // 3}.
    curve->points[1] = {2, 4, 6, 2, 0};
    const QLN_Elem model = makeModel(VN_MODELTYPE_NURBS_CURVE, curve);
    int count = 0;
    // Asks for the number of control points and doesn't assume that it equals the number of keys.
    ASSERT_EQ(0, QLN_modelGetNbVertices(&other, &model, &count));

    std::vector<QLN_DVector> points(count);
    ASSERT_EQ(0, QLN_modelGetVertices(&other, &model, QLN_GEOM_ORIGINAL, /*index=*/0, count, points.data()));
    EXPECT_EQ(1, points[1].x);
    EXPECT_EQ(3, points[1].z);
    EXPECT_EQ(2, points[1].w);

    // Values equal to those stored internally must count as a new position, too.
    points[1] = {2, 4, 6, 2};
    ASSERT_EQ(0, QLN_modelSetVertices(&other, &model, QLN_GEOM_ORIGINAL, /*index=*/0, count, points.data()));
    // The place 6 times the weight 2 is stored as 12, and reading divides it back to 6.
    EXPECT_EQ(12, curve->points[1].z);
    EXPECT_EQ(6, vertex(model, QLN_GEOM_ORIGINAL, 1).z);
}

TEST_F(Vertices, AreReadAsFarAsTheyGo)
{
    const QLN_Elem model = cube();
    QLN_DVector result[9] = {};
    EXPECT_EQ(QLN_ERR_COUNT, QLN_modelGetVertices(&other, &model, QLN_GEOM_ORIGINAL, /*index=*/0, 9, result));
    // The array starts at zero, so w shows what was written: the cube's eight points, but nothing
    // in the ninth place, in spite of the error.
    EXPECT_EQ(1, result[7].w);
    EXPECT_EQ(0, result[8].w);
    EXPECT_EQ(QLN_ERR_COUNT,
              QLN_modelGetVertices(&other, &model, QLN_GEOM_ORIGINAL, /*index=*/0, -1, result));
    EXPECT_EQ(VN_ERR_SHAPE_ID, QLN_modelGetVertices(&other, &model, QLN_GEOM_SHAPE, /*index=*/1, 8, result));
    EXPECT_EQ(VN_ERR_SHAPE_ID, QLN_modelSetVertices(&other, &model, QLN_GEOM_SHAPE, /*index=*/0, 8, result));

    // The displayed geometry may be changed without changing the original.
    result[0] = {-5, 0, 0, 1};
    // Just the first point changes, as the other seven still contain the corners read above.
    EXPECT_EQ(0, QLN_modelSetVertices(&other, &model, QLN_GEOM_CURRENT, /*index=*/0, 8, result)) << said();
    EXPECT_EQ(-5, vertex(model, QLN_GEOM_CURRENT, 0).x);
    EXPECT_EQ(-1, vertex(model, QLN_GEOM_ORIGINAL, 0).x);
}

TEST_F(Vertices, AreTagged)
{
    const QLN_Elem model = cube();
    const int wanted[] = {0, 1, 0, 0, 0, 0, 7, 0};
    int result[8] = {};
    ASSERT_EQ(0, QLN_modelSetVerticesTagged(&other, &model, 8, wanted)) << said();
    ASSERT_EQ(0, QLN_modelGetVerticesTagged(&other, &model, 8, result)) << said();
    // Any value other than 0 tags a point and is read back as 1, as the 7 at index 6 shows.
    for (int i = 0; i < 8; ++i)
        EXPECT_EQ(wanted[i] != 0, result[i]) << i;
}

// All functions must number the points as they were given, along U first.
TEST_F(Vertices, OfPatchesKeepTheirOrder)
{
    constexpr int nbU = 3, nbV = 4, nb = nbU * nbV;
    const int types[] = {VN_SPLINETYPE_BSPLINE, VN_SPLINETYPE_BSPLINE}, counts[] = {nbU, nbV};
    const short open[] = {0, 0};
    std::vector<QLN_DVector> given;
    // U counts fastest and Z repeats the index: point 7 is (1, 2, 7). A point in the wrong place
    // therefore shows in all three coordinates.
    for (int i = 0; i < nb; ++i)
        given.push_back({double(i % nbU), double(i / nbU), double(i), 1});
    // Flattens the points into plain numbers, which vectors can compare. The weights are left out.
    const auto positionsOf = [](const std::vector<QLN_DVector> &points) {
        std::vector<double> numbers;
        for (const QLN_DVector &point : points)
            numbers.insert(numbers.end(), {point.x, point.y, point.z});
        return numbers;
    };
    QLN_Elem patch, cluster;
    ASSERT_EQ(0, QLN_patchCreate(&other, types, open, counts, given.data(), &patch)) << said();
    const auto read = [&](VN_GeomType which, int index) {
        std::vector<QLN_DVector> result(nb);
        EXPECT_EQ(0, QLN_modelGetVertices(&other, &patch, which, index, nb, result.data())) << said();
        return positionsOf(result);
    };
    EXPECT_EQ(positionsOf(given), read(QLN_GEOM_ORIGINAL, 0));

    std::vector<QLN_SubElem> handles(nb);
    std::vector<int> numbers(nb), wanted(nb);
    std::iota(wanted.begin(), wanted.end(), 0);
    ASSERT_EQ(0, QLN_modelGetCtrlVertices(&other, &patch, QLN_GEOM_ORIGINAL, /*index=*/0, nb, handles.data()))
        << said();
    // Handles may refer to the points in whatever way the record stores them. Translated back,
    // they must give 0 to 11 in order.
    ASSERT_EQ(0, QLN_ctrlVertexGetIndices(&other, &patch, nb, handles.data(), numbers.data())) << said();
    EXPECT_EQ(wanted, numbers);

    int shape = 0, key = 0;
    // Lifts the shape by 10, so that reading the original geometry by mistake would show.
    for (QLN_DVector &point : given)
        point.z += 10;
    ASSERT_EQ(0, QLN_modelAddShape(&other, &patch, 1, nb, given.data(), &shape)) << said();
    EXPECT_EQ(positionsOf(given), read(QLN_GEOM_SHAPE, shape));

    // The record stores the three points of this cluster in another order.
    const int three[] = {1, 3, 8};
    int result[3];
    // The X values differ, so a swap between the three points can't go unnoticed. They are given
    // for the points 1, 3 and 8 in this order.
    const std::vector<QLN_DVector> moved = {{1, 0, 0, 1}, {2, 0, 0, 1}, {3, 0, 0, 1}};
    std::vector<QLN_DVector> kept(3);
    ASSERT_EQ(0, QLN_modelAddCluster(&other, &patch, 3, three, &cluster)) << said();
    ASSERT_EQ(0, QLN_modelGetClusterVertexIndices(&other, &patch, &cluster, 3, result)) << said();
    EXPECT_EQ(std::vector<int>(three, three + 3), std::vector<int>(result, result + 3));
    ASSERT_EQ(0, QLN_modelAddClusterKey(&other, &patch, &cluster, 1, 3, moved.data(), &key)) << said();
    ASSERT_EQ(0, QLN_modelGetClusterKeyVertices(&other, &patch, &cluster, key, 3, kept.data())) << said();
    EXPECT_EQ(positionsOf(moved), positionsOf(kept));
}

TEST_F(Vertices, HaveABoxThatFollowsThem)
{
    const QLN_Elem model = cube();
    // Asks for the box again at each call. A box remembered from before the change would give the
    // old width.
    const auto width = [&] {
        float low[3], high[3];
        EXPECT_EQ(0, QLN_modelGetBoundingBox(&other, &model, &low[0], &low[1], &low[2], &high[0], &high[1],
                                             &high[2]))
            << said();
        return high[0] - low[0];
    };
    EXPECT_EQ(2, width());
    std::vector<QLN_DVector> points(8);
    ASSERT_EQ(0, QLN_modelGetVertices(&other, &model, QLN_GEOM_ORIGINAL, /*index=*/0, 8, points.data()));
    // X runs from -1 to 1 before and from -3 to 3 after, so the width grows from 2 to 6.
    for (QLN_DVector &point : points)
        point.x *= 3;
    ASSERT_EQ(0, QLN_modelSetVertices(&other, &model, QLN_GEOM_ORIGINAL, /*index=*/0, 8, points.data()))
        << said();
    EXPECT_EQ(6, width());
}

TEST_F(Vertices, BecomeCornersOfTriangles)
{
    const QLN_Elem model = cube();
    int count = -1;
    EXPECT_EQ(VN_ERR_ELEMENT, QLN_modelGetNbTriangles(&other, &model, QLN_GEOM_SHAPE, 0, &count));
    // The count starts at -1, so the 0 shows that a failed query still sets it.
    EXPECT_EQ(0, count);
    ASSERT_EQ(0, QLN_modelGetNbTriangles(&other, &model, QLN_GEOM_ORIGINAL, /*index=*/0, &count));
    // Six sides of two triangles each.
    ASSERT_EQ(12, count);

    QLN_SubElem triangles[12] = {};
    // Triangles can be counted without a material, but they can't be fetched until the model has
    // one.
    EXPECT_EQ(QLN_ERR_NO_MATERIAL,
              QLN_modelGetTriangles(&other, &model, QLN_GEOM_ORIGINAL, /*index=*/0, 12, triangles));
    const QLN_Elem looks = material();
    ASSERT_EQ(0, QLN_modelRelationCreateMat(&other, &model, &looks));
    ASSERT_EQ(0, QLN_modelGetTriangles(&other, &model, QLN_GEOM_ORIGINAL, /*index=*/0, 12, triangles))
        << said();
    EXPECT_EQ(QLN_PART_TRIANGLE, triangles[11].kind);
    EXPECT_EQ(11, triangles[11].index);

    // The edges of a cube are hard, so each side has corners of its own.
    ASSERT_EQ(0, QLN_modelGetNbTriVertices(&other, &model, &count));
    EXPECT_EQ(24, count);
    std::vector<QLN_DVector> corners(count);
    ASSERT_EQ(0, QLN_modelGetTriVertices(&other, &model, count, corners.data())) << said();
    // The corners are at 1 or -1 on each axis, so the squares add up to exactly 3.
    for (const QLN_DVector &corner : corners)
        EXPECT_EQ(3, corner.x * corner.x + corner.y * corner.y + corner.z * corner.z);

    // The corners belong to the former geometry and are no longer valid.
    QLN_DVector moved[8] = {};
    ASSERT_EQ(0, QLN_modelSetVertices(&other, &model, QLN_GEOM_ORIGINAL, /*index=*/0, 8, moved)) << said();
    // A count of 0 asks for nothing, yet the call must fail, because the missing triangles matter
    // here and not the size of the array.
    EXPECT_EQ(QLN_ERR_NO_TRIANGLES, QLN_modelGetTriVertices(&other, &model, 0, corners.data()));
    const QLN_Elem line = makeModel(VN_MODELTYPE_SPLINE, outline(4, 1));
    EXPECT_EQ(QLN_ERR_LINES_ONLY,
              QLN_modelGetNbTriangles(&other, &line, QLN_GEOM_ORIGINAL, /*index=*/0, &count));
}

} // namespace
