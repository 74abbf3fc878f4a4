// Polygons and edges of meshes, by handles

#include <set>

#include "core/geometry/mesh.h"
#include "core/model/model.h"
#include "core/model/model_types.h"
#include "sceneapi/polygon.h"
#include "tests/sceneapi/models.h"

namespace
{

// Holds handles for all 6 polygons and 12 edges of a cube. Calls write a status or a new kind into
// these handles, so a test may find them changed after a failure.
class Polygons : public Models
{
  protected:
    void SetUp() override
    {
        Models::SetUp();
        box = cube();
        // Polygons come in the order in which plainCube() lists the faces, so polygon 0 is at z =
        // -1 and polygon 1 at z = 1.
        ASSERT_EQ(0, QLN_meshGetPolygons(&other, &box, QLN_GEOM_ORIGINAL, /*index=*/0, 6, polygons))
            << said();
        ASSERT_EQ(0, QLN_meshGetEdges(&other, &box, QLN_GEOM_ORIGINAL, /*index=*/0, 12, edges)) << said();
    }

    QLN_Elem box;
    QLN_SubElem polygons[6], edges[12];
};

TEST_F(Polygons, MeetAtEdges)
{
    // Each edge has two sides, so edge i has its polygons at 2 * i and 2 * i + 1.
    int start[12], end[12], sides[24];
    ASSERT_EQ(0, QLN_edgeGetVertexIndices(&other, &box, 12, edges, start, end)) << said();
    ASSERT_EQ(0, QLN_edgeGetPolygonIndices(&other, &box, 12, edges, sides));
    std::set<std::pair<int, int>> all;
    for (int i = 0; i < 12; ++i) {
        const QLN_DVector a = vertex(box, QLN_GEOM_ORIGINAL, start[i]),
                          b = vertex(box, QLN_GEOM_ORIGINAL, end[i]);
        // In the cube's own axes an edge changes one coordinate by 2. A diagonal would give 4 or
        // 6.
        EXPECT_EQ(2, std::abs(a.x - b.x) + std::abs(a.y - b.y) + std::abs(a.z - b.z)) << i;
        EXPECT_NE(sides[2 * i], sides[2 * i + 1]);
        // Sorted, so that the order of the two sides doesn't matter. Twelve different pairs mean
        // that no two edges join the same faces.
        all.insert(std::minmax(sides[2 * i], sides[2 * i + 1]));
    }
    EXPECT_EQ(12u, all.size());
}

TEST_F(Polygons, HaveCornersAndNormals)
{
    int counts[6];
    QLN_DVector normals[6];
    ASSERT_EQ(0, QLN_polygonGetNbCtrlVertices(&other, &box, 6, polygons, counts)) << said();
    ASSERT_EQ(0, QLN_polygonGetNormals(&other, &box, 6, polygons, normals));
    EXPECT_EQ(4, counts[5]);
    EXPECT_EQ(-1, normals[0].z);
    EXPECT_EQ(1, normals[1].z);

    const QLN_DVector aside = {1, 0, 0, 0};
    ASSERT_EQ(0, QLN_meshSetNormalsFlag(&other, &box, QLN_NORMALS_KEPT));
    ASSERT_EQ(0, QLN_polygonSetNormals(&other, &box, 1, polygons, &aside)) << said();
    // The normal is stored at the corners, down to the last one.
    EXPECT_EQ(1, static_cast<VN_Mesh *>(record(box)->data[0])->polygons[0].nodes[3].normal.x);
    // The polygon's own normal still comes from its shape, so it stays -1 in z.
    ASSERT_EQ(0, QLN_polygonGetNormals(&other, &box, 1, polygons, normals));
    EXPECT_EQ(-1, normals[0].z);

    // Normals that were set must stay when other polygons get theirs, until all are computed again.
    const auto cornerOf = [&](int polygon) {
        return static_cast<VN_Mesh *>(record(box)->data[0])->polygons[polygon].nodes[0].normal;
    };
    for (int i = 1; i < 6; ++i)
        ASSERT_EQ(0, QLN_polygonSetNormals(&other, &box, 1, polygons + i, &aside));
    for (int i = 0; i < 6; ++i)
        EXPECT_EQ(1, cornerOf(i).x) << i;
    // Computing drops the normals that were set. Setting polygon 1 afterwards must not bring back
    // the old ones of polygon 0.
    ASSERT_EQ(0, QLN_meshComputeNormals(&other, &box, QLN_GEOM_ORIGINAL, 0)) << said();
    ASSERT_EQ(0, QLN_polygonSetNormals(&other, &box, 1, polygons + 1, &aside));
    EXPECT_EQ(-1, cornerOf(0).z);

    // The first polygon has room for too many corners, the second for none, the third for the right number. Each starts
    // at its own place in the array.
    const int room[] = {5, 0, 4};
    // Room for 5 + 0 + 4 corners: polygon 0 starts at 0, and polygon 2 at 5.
    QLN_SubElem corners[9] = {};
    EXPECT_EQ(QLN_ERR_SUBELEMENT, QLN_polygonGetCtrlVertices(&other, &box, 3, polygons, room, corners));
    EXPECT_EQ(QLN_ERR_COUNT, polygons[0].status);
    EXPECT_EQ(QLN_ERR_COUNT, polygons[1].status);
    EXPECT_EQ(0, polygons[2].status);
    // The four corners of polygon 0 are still filled in, although its count was wrong. The fifth
    // place is marked as empty.
    EXPECT_EQ(3, corners[3].index2);
    EXPECT_EQ(QLN_PART_NONE, corners[4].kind);
    EXPECT_EQ(2, corners[5].index);
    EXPECT_EQ(3, corners[8].index2);
}

TEST_F(Polygons, CountTheirHoles)
{
    const QLN_DVector points[] = {{0, 0, 0, 1}, {9, 0, 0, 1}, {9, 9, 0, 1}, {0, 9, 0, 1}, {1, 1, 0, 1},
                                  {1, 2, 0, 1}, {2, 1, 0, 1}, {5, 5, 0, 1}, {5, 6, 0, 1}, {6, 5, 0, 1}};
    // -1 starts a hole. The separators count as corners: 4 + 1 + 3 + 1 + 3 = 12.
    const int corners = 12, around[] = {0, 1, 2, 3, -1, 4, 5, 6, -1, 7, 8, 9};
    QLN_Elem plate;
    ASSERT_EQ(0, QLN_meshCreate(&other, 10, points, 1, &corners, around, &plate)) << said();
    QLN_SubElem polygon;
    int holes = -1;
    ASSERT_EQ(0, QLN_meshGetPolygons(&other, &plate, QLN_GEOM_ORIGINAL, /*index=*/0, 1, &polygon));
    ASSERT_EQ(0, QLN_polygonGetNbHoles(&other, &plate, 1, &polygon, &holes)) << said();
    EXPECT_EQ(2, holes);
}

TEST_F(Polygons, AreSelectedOneByOne)
{
    const short wanted[] = {1, 0, 1};
    short result[3];
    ASSERT_EQ(0, QLN_polygonSetSelected(&other, &box, 3, polygons, wanted)) << said();
    // Only polygon 1 is highlighted, with the first value of `wanted`, which is 1. It reads back
    // as 2 below, and the selection must not change.
    ASSERT_EQ(0, QLN_polygonSetHighlight(&other, &box, 1, &polygons[1], wanted));
    ASSERT_EQ(0, QLN_polygonGetSelected(&other, &box, 3, polygons, result));
    EXPECT_EQ(std::tuple(1, 0, 1), std::tuple(result[0], result[1], result[2]));
    ASSERT_EQ(0, QLN_polygonGetHighlight(&other, &box, 3, polygons, result));
    EXPECT_EQ(std::tuple(0, 2, 0), std::tuple(result[0], result[1], result[2]));
}

TEST_F(Polygons, ThatTheMeshDoesNotHaveCostOnlyThemselves)
{
    int sides[3] = {-1, -1, -1};
    // The cube has edges 0 to 11. The unknown one gets the count 0, and its neighbours still get
    // their 2 polygons.
    edges[1].index = 13;
    EXPECT_EQ(QLN_ERR_SUBELEMENT, QLN_edgeGetNbPolygons(&other, &box, 3, edges, sides));
    EXPECT_EQ(std::tuple(2, 0, 2), std::tuple(sides[0], sides[1], sides[2]));
    EXPECT_EQ(QLN_PART_NONE, edges[1].kind);

    int corners = -1;
    // One past the last polygon. With no valid polygon in the call, or none asked for at all, the
    // whole call fails with another code than above.
    polygons[0].index = 6;
    EXPECT_EQ(VN_ERR_SUBELEMENTS, QLN_polygonGetNbCtrlVertices(&other, &box, 1, polygons, &corners));
    EXPECT_EQ(VN_ERR_SUBELEMENTS, QLN_polygonGetNbCtrlVertices(&other, &box, 0, polygons, &corners));
    polygons[1].geom = QLN_GEOM_SHAPE;
    polygons[1].shape = 5;
    EXPECT_EQ(VN_ERR_ELEMENT, QLN_polygonGetNbCtrlVertices(&other, &box, 1, &polygons[1], &corners));
    // None of the failed calls may have written a count.
    EXPECT_EQ(-1, corners);

    const QLN_Elem null = makeModel(VN_MODELTYPE_NULL, nullptr);
    // The polygon handle is unchanged here. It is the model that has no polygons.
    EXPECT_EQ(VN_ERR_ERROR, QLN_polygonGetNbCtrlVertices(&other, &null, 1, &polygons[2], &corners));
}

} // namespace
