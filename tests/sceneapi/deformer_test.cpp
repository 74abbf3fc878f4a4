// Shapes, clusters and lattices, and their keys

#include <functional>
#include <tuple>
#include <vector>

#include "core/anim/fcurve.h"
#include "core/anim/updlist.h"
#include "core/deform/cluster.h"
#include "core/deform/lattice.h"
#include "core/deform/shape.h"
#include "core/geometry/face.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/spline.h"
#include "core/matter/texture2d_types.h"
#include "core/model/model.h"
#include "core/model/model_types.h"
#include "core/system/alloc.h"
#include "sceneapi/cluster.h"
#include "sceneapi/control_vertex.h"
#include "sceneapi/fcurve.h"
#include "sceneapi/lattice.h"
#include "sceneapi/material.h"
#include "sceneapi/shape.h"
#include "sceneapi/texture.h"
#include "sceneapi/texture2d_properties.h"
#include "sceneapi/triangle.h"
#include "tests/sceneapi/models.h"

namespace
{

// Each test starts with a fresh cube in the scene `other` and a copy of its original vertices,
// from which the tests derive the positions they hand to shapes, clusters and lattices. Results
// are mostly read back as the height of vertex 0.
class Deformers : public Models
{
  protected:
    void SetUp() override
    {
        Models::SetUp();
        model = cube();
        ASSERT_EQ(0, QLN_modelGetVertices(&other, &model, QLN_GEOM_ORIGINAL, /*index=*/0, 8, rest));
    }

    // Moves all eight original points up by the same amount and leaves x, z and w alone. Vertex 0
    // rests at y = -1, so raised(4) puts it at 3.
    std::vector<QLN_DVector> raised(double height) const
    {
        std::vector<QLN_DVector> points(rest, rest + 8);
        for (QLN_DVector &point : points)
            point.y += height;
        return points;
    }

    // Returns the height of vertex 0 at a time in seconds.
    double heightAt(float time)
    {
        // VN_sceneFrameUpdate takes no scene, so it has to run inside qln_inScene to act on
        // `other`. Without the update, the current geometry would still show the previous time.
        qln_inScene(&other, [=] {
            VN_sceneFrameUpdate(VN_secToFrame(time));
            return 0;
        });
        // Adding 1 makes the result relative to the rest position at y = -1: raised(4) reads as 4,
        // and an absolute y of 8 reads as 9.
        return vertex(model, QLN_GEOM_CURRENT, 0).y + 1;
    }

    // The texture coordinates at the corners of all triangles of the cube
    std::vector<float> textureCoordinates()
    {
        // A cube has 6 faces of 2 triangles, which makes 12 triangles with 3 corners each, or 36
        // corners.
        QLN_SubElem triangles[12], corners[36];
        std::vector<float> u(36), v(36);
        EXPECT_EQ(0, QLN_modelGetTriangles(&other, &model, QLN_GEOM_CURRENT, /*index=*/0, 12, triangles))
            << said();
        EXPECT_EQ(0, QLN_triangleGetCtrlVertices(&other, &model, QLN_GEOM_CURRENT, /*index=*/0, 12, triangles,
                                                 corners))
            << said();
        EXPECT_EQ(0, QLN_ctrlVertexGetUVTxtCoords(&other, &model, 36, corners, 36, u.data(), v.data()))
            << said();
        // The v values follow the u values in one vector of 72 numbers, so two results can be
        // compared in a single loop.
        u.insert(u.end(), v.begin(), v.end());
        return u;
    }

    // The helpers above read this member, so a test that assigns another cube to it redirects them
    // as well.
    QLN_Elem model;
    // The original vertices as they were before any deformation.
    QLN_DVector rest[8];
};

// Shapes are ordered by the times of their keys, in whatever order they were added.
TEST_F(Deformers, ShapesFollowEachOtherInTime)
{
    // Shape numbers start at 1, unlike the key numbers of clusters and lattices, which start at 0.
    int shape = 0;
    ASSERT_EQ(0, QLN_modelAddShape(&other, &model, 1, 8, raised(0).data(), &shape)) << said();
    EXPECT_EQ(1, shape);
    int interpolation = -1;
    EXPECT_EQ(0, QLN_modelGetShapeInterpolation(&other, &model, &interpolation)) << said();
    ASSERT_EQ(0, QLN_modelAddShape(&other, &model, 3, 8, raised(4).data(), &shape)) << said();
    EXPECT_EQ(2, shape);
    // The time 2 s is halfway between height 0 at 1 s and height 4 at 3 s.
    EXPECT_NEAR(2, heightAt(2), 1e-3);

    // The new time lies between the two others, so this shape becomes number 2 and the former
    // number 2 moves up to 3. The heights at 2 s and 3 s show that both kept their own points.
    ASSERT_EQ(0, QLN_modelAddShape(&other, &model, 2, 8, raised(10).data(), &shape)) << said();
    EXPECT_EQ(2, shape);
    EXPECT_NEAR(10, heightAt(2), 1e-3);
    EXPECT_NEAR(4, heightAt(3), 1e-3);
    int count = 0;
    EXPECT_EQ(0, QLN_modelGetNbShapes(&other, &model, &count));
    EXPECT_EQ(3, count);

    // A key this close to the one at 2 s is refused, and the count must show that nothing was
    // added on the way.
    EXPECT_EQ(VN_ERR_ERROR, QLN_modelAddShape(&other, &model, 2.001f, 8, raised(5).data(), &shape));
    EXPECT_EQ(0, QLN_modelGetNbShapes(&other, &model, &count));
    EXPECT_EQ(3, count);

    // Three shapes have three weight curves. Asking for four reports QLN_ERR_COUNT, and the spare
    // last slot then takes the interpolation curve.
    QLN_Elem curves[4] = {};
    EXPECT_EQ(0, QLN_modelFcurveGetShapeWeights(&other, &model, 3, curves)) << said();
    EXPECT_EQ(QLN_ERR_COUNT, QLN_modelFcurveGetShapeWeights(&other, &model, 4, curves));
    EXPECT_EQ(0, QLN_modelFcurveGetShapeInterpolation(&other, &model, &curves[3]));
    float value = -1;
    // The interpolation curve counts shapes from 0, so it reads 2 at the time of shape number 3.
    EXPECT_EQ(0, QLN_fcurveEval(&other, &curves[3], 3, &value)) << said();
    EXPECT_EQ(2, value);

    // With the shape of height 10 gone, 2 s is again halfway between 0 and 4, and the shape at 3 s
    // is number 2 once more.
    ASSERT_EQ(0, QLN_modelRemoveShape(&other, &model, 2)) << said();
    EXPECT_NEAR(4, heightAt(3), 1e-3);
    EXPECT_NEAR(2, heightAt(2), 1e-3);
    // Only two shapes are left, so 3 is out of range. The next two calls remove the higher number
    // first, which keeps number 1 valid.
    EXPECT_EQ(VN_ERR_BAD_ARGUMENT, QLN_modelRemoveShape(&other, &model, 3));
    EXPECT_EQ(0, QLN_modelRemoveShape(&other, &model, 2)) << said();
    EXPECT_EQ(0, QLN_modelRemoveShape(&other, &model, 1)) << said();
    EXPECT_EQ(QLN_ERR_NO_SHAPES, QLN_modelSetShapeAnimMode(&other, &model, /*mode=*/1));
    // Having no curve is not an error: the status is 0, and an elemid of -1 marks the empty
    // handle. Setting the animation mode without shapes does fail.
    EXPECT_EQ(0, QLN_modelFcurveGetShapeInterpolation(&other, &model, curves));
    EXPECT_EQ(-1, curves[0].elemid);
}

TEST_F(Deformers, ShapesAreMixedAsTheClientSays)
{
    int shape = 0, result = -1;
    ASSERT_EQ(0, QLN_modelAddShape(&other, &model, 0, 8, raised(0).data(), &shape)) << said();
    // Seven points for eight vertices give QLN_ERR_COUNT, yet the shape is added: the height of 6
    // at the end of this test comes from it. The code thus reports a mismatch, not a call without
    // effect.
    ASSERT_EQ(QLN_ERR_COUNT, QLN_modelAddShape(&other, &model, 2, 7, raised(6).data(), &shape));
    // Vertex 7 is the one for which no point was passed. Its w must still be 1.
    EXPECT_EQ(1, vertex(model, QLN_GEOM_ORIGINAL, 7).w);
    EXPECT_EQ(0, QLN_modelSetShapeInterpolation(&other, &model, VN_SHAPES_WEIGHTED));
    EXPECT_EQ(0, QLN_modelSetShapeAnimMode(&other, &model, /*mode=*/1));
    EXPECT_EQ(0, QLN_modelGetShapeInterpolation(&other, &model, &result));
    EXPECT_EQ(VN_SHAPES_WEIGHTED, result);
    EXPECT_EQ(0, QLN_modelGetShapeAnimMode(&other, &model, &result));
    EXPECT_EQ(1, result);
    // At the time of its own key, the second shape alone determines the result, also when shapes
    // are weighted.
    EXPECT_NEAR(6, heightAt(2), 1e-3);
}

TEST_F(Deformers, ClustersMoveTheirPoints)
{
    // Indexes must rise strictly and stay below the 8 vertices of the cube. The three bad lists
    // each break one part of this: falling order, a duplicate, and an index of 8 where 7 is the
    // last.
    const int top[] = {0, 3}, wrong[] = {3, 1}, twice[] = {1, 1}, beyond[] = {1, 8};
    QLN_Elem cluster = {}, second = {}, current = {};
    EXPECT_EQ(QLN_ERR_POINT_ORDER, QLN_modelAddCluster(&other, &model, 2, wrong, &cluster));
    EXPECT_EQ(QLN_ERR_POINT_ORDER, QLN_modelAddCluster(&other, &model, 2, twice, &cluster));
    EXPECT_EQ(QLN_ERR_POINT_ORDER, QLN_modelAddCluster(&other, &model, 2, beyond, &cluster));
    // An empty cluster is reported as a bad argument although the list is also out of order, so
    // the count takes precedence.
    EXPECT_EQ(VN_ERR_BAD_ARGUMENT, QLN_modelAddCluster(&other, &model, 0, wrong, &cluster));
    // Without a cluster the call succeeds and hands back a handle with elemid -1.
    EXPECT_EQ(0, QLN_modelGetCurrentCluster(&other, &model, &current));
    EXPECT_EQ(-1, current.elemid);
    ASSERT_EQ(0, QLN_modelAddCluster(&other, &model, 2, top, &cluster)) << said();
    // This cluster holds vertex 3 alone, which the first one holds too, so clusters may overlap.
    // The one added last becomes the current one.
    ASSERT_EQ(0, QLN_modelAddCluster(&other, &model, 1, top + 1, &second)) << said();
    EXPECT_EQ(0, QLN_modelGetCurrentCluster(&other, &model, &current));
    EXPECT_EQ(second.elemid, current.elemid);

    // The points of a key are absolute positions, not offsets: the low ones equal the rest
    // position, and the high ones put vertex 0 at y = 8 and vertex 3 at y = 9.
    const std::vector<QLN_DVector> low = {rest[0], rest[3]}, high = {{0, 8, 0, 1}, {0, 9, 0, 1}};
    int key = -1, count = 0;
    // Interpolation can't be set before the cluster has a key. The same kind of call succeeds
    // further down, once there are two.
    EXPECT_EQ(QLN_ERR_NO_CLUSTER_KEYS,
              QLN_modelSetClusterInterpolation(&other, &model, &cluster, VN_SHAPES_LINEAR));
    // The later key is added first. The key at 0 s must still get number 0, as numbers follow
    // time, and the one at 2 s becomes number 1.
    ASSERT_EQ(0, QLN_modelAddClusterKey(&other, &model, &cluster, 2, 2, high.data(), &key)) << said();
    ASSERT_EQ(0, QLN_modelAddClusterKey(&other, &model, &cluster, 0, 2, low.data(), &key)) << said();
    EXPECT_EQ(0, key);
    // A second key at the same time is refused, and the count stays at 2.
    EXPECT_EQ(VN_ERR_ERROR, QLN_modelAddClusterKey(&other, &model, &cluster, 0, 2, low.data(), &key));
    EXPECT_EQ(0, QLN_modelGetNbClusterKeys(&other, &model, &cluster, &count));
    EXPECT_EQ(2, count);
    EXPECT_NEAR(4.5, heightAt(1), 1e-3); // halfway from -1 to 8
    // Vertex 1 is not in the cluster, so it stays exactly where it was.
    EXPECT_EQ(rest[1].y, vertex(model, QLN_GEOM_CURRENT, 1).y);

    int setting = -1;
    float value = -1;
    QLN_Elem curve, weights[2];
    EXPECT_EQ(0, QLN_modelSetClusterInterpolation(&other, &model, &cluster, VN_SHAPES_CARDINAL)) << said();
    EXPECT_EQ(0, QLN_modelSetClusterAnimMode(&other, &model, &cluster, VN_CLUSTERS_MEAN)) << said();
    EXPECT_EQ(0, QLN_modelGetClusterInterpolation(&other, &model, &cluster, &setting));
    EXPECT_EQ(VN_SHAPES_CARDINAL, setting);
    EXPECT_EQ(0, QLN_modelGetClusterAnimMode(&other, &model, &cluster, &setting));
    EXPECT_EQ(VN_CLUSTERS_MEAN, setting);
    EXPECT_EQ(0, QLN_modelGetNbClusterVertices(&other, &model, &cluster, &count)) << said();
    EXPECT_EQ(2, count);
    EXPECT_EQ(0, QLN_modelFcurveGetCluster(&other, &model, &cluster, &curve)) << said();
    // The curve of the cluster gives key numbers counted from 0: at 2 s it reads 1, the second
    // key.
    EXPECT_EQ(0, QLN_fcurveEval(&other, &curve, 2, &value)) << said();
    EXPECT_EQ(1, value);
    EXPECT_EQ(0, QLN_modelFcurveGetClusterWeights(&other, &model, &cluster, 2, weights)) << said();
    // The two keys must not share one weight curve.
    EXPECT_NE(weights[0].elemid, weights[1].elemid);

    QLN_DVector result[2] = {};
    // Key 1 is the one at 2 s, so its second point is the one at y = 9.
    EXPECT_EQ(0, QLN_modelGetClusterKeyVertices(&other, &model, &cluster, 1, 2, result)) << said();
    EXPECT_EQ(9, result[1].y);
    const QLN_DVector higher[] = {{0, 18, 0, 1}, {0, 19, 0, 1}};
    // Vertex 0 goes to y = 18, which heightAt reports as 19. The change of a key has to reach the
    // animated model without the key being added again.
    EXPECT_EQ(0, QLN_modelSetClusterKeyVertices(&other, &model, &cluster, 1, 2, higher)) << said();
    EXPECT_NEAR(19, heightAt(2), 1e-3);
    // The vertex indexes can't be set at this point, not even to the ones the cluster already has.
    EXPECT_EQ(VN_ERR_ERROR, QLN_modelSetClusterVertexIndices(&other, &model, &cluster, 2, top));
    // Keys 0 and 1 exist, so 2 is out of range. Removing 1 before 0 avoids renumbering in between.
    EXPECT_EQ(VN_ERR_BAD_ARGUMENT, QLN_modelRemoveClusterKey(&other, &model, &cluster, 2));
    EXPECT_EQ(0, QLN_modelRemoveClusterKey(&other, &model, &cluster, 1)) << said();
    EXPECT_EQ(0, QLN_modelRemoveClusterKey(&other, &model, &cluster, 0)) << said();
    EXPECT_EQ(0, QLN_modelGetNbClusterKeys(&other, &model, &cluster, &count));
    EXPECT_EQ(0, count);

    // A cluster of one model is no cluster of another.
    const QLN_Elem stranger = cube();
    EXPECT_EQ(VN_ERR_ERROR, QLN_modelGetNbClusterKeys(&other, &stranger, &cluster, &count));
    // A handle of the wrong kind, here a model in place of a cluster, has an error code of its
    // own.
    EXPECT_EQ(QLN_ERR_ELEMENT_KIND, QLN_modelGetNbClusterKeys(&other, &model, &stranger, &count));
    // Removal resets the caller's handle to elemid -1, so a copy is needed to check that the old
    // handle is no longer accepted.
    const QLN_Elem gone = cluster;
    EXPECT_EQ(0, QLN_modelRemoveCluster(&other, &model, &cluster)) << said();
    EXPECT_EQ(-1, cluster.elemid);
    EXPECT_NE(0, QLN_modelGetNbClusterKeys(&other, &model, &gone, &count));
}

// Textures are projected on the original geometry of shapes and clusters. Files lack it once the last of them is gone.
TEST_F(Deformers, LeaveModelsAsTheyWereShown)
{
    const int every[] = {0, 1, 2, 3, 4, 5, 6, 7};
    // Only vertex 0 moves, from y = -1 to y = 3. An uneven change is needed, as it makes the
    // deformed cube differ in form from the original one.
    std::vector<QLN_DVector> bent(rest, rest + 8);
    bent[0].y += 4;
    int number = 0;
    QLN_Elem cluster;
    // The lambdas capture by reference, so they act on the cube that the loop below stores in
    // `model` for each case.
    const auto shape = [&] { return QLN_modelAddShape(&other, &model, 0, 8, bent.data(), &number); };
    const auto keys = [&] {
        return QLN_modelAddCluster(&other, &model, 8, every, &cluster) +
               QLN_modelAddClusterKey(&other, &model, &cluster, 0, 8, bent.data(), &number);
    };
    const auto freeze = [&] { return QLN_sceneFreeze(&other); };
    // Pairs both deformations with both ways to end them: removing the shape or cluster, or
    // freezing the scene.
    const struct {
        const char *what;
        std::function<int()> deform, end;
    } cases[] = {
        {"without its shape", shape, [&] { return QLN_modelRemoveShape(&other, &model, 1); }},
        {"without its cluster", keys, [&] { return QLN_modelRemoveCluster(&other, &model, &cluster); }},
        {"with a frozen shape", shape, freeze},
        {"with a frozen cluster", keys, freeze},
    };
    for (const auto &[what, deform, end] : cases) {
        QLN_Elem looks, texture;
        // Each case needs a cube of its own, as the previous one has been deformed for good.
        model = cube();
        ASSERT_EQ(0, QLN_materialCreate(&other, &looks)) << said();
        ASSERT_EQ(0, QLN_modelRelationCreateMat(&other, &model, &looks)) << said();
        ASSERT_EQ(0, QLN_texture2DCreate(&other, &texture)) << said();
        // With a projection along the axes, texture coordinates follow from point positions.
        // Projecting on the wrong geometry would therefore change them.
        ASSERT_EQ(0, QLN_texture2DSetMapping(&other, &texture, VN_T2D_XY)) << said();
        ASSERT_EQ(0, QLN_materialRelationCreateT2DLoc(&other, &looks, &texture)) << said();
        ASSERT_EQ(0, deform()) << what << said();
        // This proves that the deformation took effect. Otherwise the comparison below could pass
        // with a cube that never changed.
        EXPECT_NEAR(4, heightAt(0), 1e-4) << what;

        const std::vector<float> before = textureCoordinates();
        ASSERT_EQ(0, end()) << what << said();
        // The model keeps its deformed look: the original geometry itself now has vertex 0 at y =
        // -1 + 4 = 3.
        EXPECT_NEAR(3, vertex(model, QLN_GEOM_ORIGINAL, 0).y, 1e-4) << what;
        record(model)->orgdef = nullptr; // as after a load
        const std::vector<float> after = textureCoordinates();
        // Each coordinate must be the same with and without the stored original geometry, which
        // means the projection no longer depends on it.
        for (size_t i = 0; i < before.size(); ++i)
            EXPECT_NEAR(before[i], after.at(i), 1e-4) << what << ", " << i;
    }
}

// Returns a spline with these x coordinates, all at one height.
static VN_Spline lineThrough(std::initializer_list<float> positions, float y)
{
    VN_Spline *spline = VN_splineAllocate();
    for (float x : positions) {
        const VN_Vector point = {x, y, 0};
        // Inserting at index nbKey appends, so the points keep the order of the list.
        VN_splineAddPoint(spline, spline->nbKey, &point);
    }
    // Copies the struct and frees only its own memory. The points now belong to the copy, so
    // VN_splineDispose would be wrong here.
    const VN_Spline made = *spline;
    free(spline);
    return made;
}

// Returns a face with this outline at y = 0 and one hole of three points at y = 5. The caller
// passes it on and does not free it.
static VN_Face *faceWithHole(std::initializer_list<float> outline)
{
    VN_Face *face = VN_faceAllocate();
    face->contour = lineThrough(outline, 0);
    // The holes are an array of splines, here with a single element, while the contour is held by
    // value.
    face->holes = static_cast<VN_Spline *>(VN_malloc(sizeof(VN_Spline)));
    *face->holes = lineThrough({0, 1, 2}, 5);
    face->nbHoles = 1;
    return face;
}

// The first point of the outline is replaced by two others. All points behind it get new numbers, those of the hole
// included.
TEST_F(Deformers, ClustersOfAFaceFollowTheirPointsIntoANewGeometry)
{
    // The outline has points 0 to 3 and the hole 4 to 6. The cluster thus takes the outline points
    // with x = 0 and x = 2 and the hole point with x = 1.
    const QLN_Elem element = makeModel(VN_MODELTYPE_FACE, faceWithHole({0, 1, 2, 3}));
    const int points[] = {0, 2, 5};
    const QLN_DVector positions[] = {{7, 0, 0, 1}, {8, 0, 0, 1}, {9, 0, 0, 1}};
    QLN_Elem cluster;
    int key;
    ASSERT_EQ(0, QLN_modelAddCluster(&other, &element, 3, points, &cluster)) << said();
    ASSERT_EQ(0, QLN_modelAddClusterKey(&other, &element, &cluster, 1, 3, positions, &key)) << said();

    const int status = qln_inScene(&other, [&] {
        // The new outline lacks x = 0 and has five points, so the hole now starts at 5. The point
        // with x = 2 moves from number 2 to 1, and the hole point with x = 1 from 5 to 6.
        return qln_modelEditSubstituteExtended(record(element), QLN_GEOM_ORIGINAL, 0,
                                               faceWithHole({1, 2, 3, 10, 11}));
    });
    ASSERT_EQ(0, status) << said();

    // Two points are left, because the one with x = 0 has no counterpart in the new face.
    int numbers[2] = {};
    QLN_DVector kept[2] = {};
    ASSERT_EQ(0, QLN_modelGetClusterVertexIndices(&other, &element, &cluster, 2, numbers)) << said();
    EXPECT_EQ(1, numbers[0]);
    EXPECT_EQ(6, numbers[1]);
    // The positions in the key must shrink along with the indexes: 7 goes with the lost point,
    // while 8 and 9 stay with theirs.
    ASSERT_EQ(0, QLN_modelGetClusterKeyVertices(&other, &element, &cluster, 0, 2, kept)) << said();
    EXPECT_EQ(8, kept[0].x);
    EXPECT_EQ(9, kept[1].x);
}

// Internally, points of NURBS are multiplied by their weight, and points of faces are numbered per contour. Clients
// must see neither.
TEST_F(Deformers, ClustersOfCurvesTakePlainPoints)
{
    // Makes a new spline on each call, with x running from 0 to 3, because every model below needs
    // points of its own.
    const auto line = [] {
        VN_Spline *spline = VN_splineAllocate();
        for (int i = 0; i < 4; ++i) {
            const VN_Vector point = {float(i), 0, 0};
            VN_splineAddPoint(spline, i, &point);
        }
        return spline;
    };
    VN_Spline *spline = line();
    __VN_NurbsCrv *nurbs = VN_spline2NurbsCrvKeepCurve(spline);
    // The conversion leaves the spline to its caller, so it has to be disposed of here.
    VN_splineDispose(&spline);
    VN_Face *face = VN_faceAllocate();
    VN_Spline *parts[] = {line(), line()};
    // The contour is copied into the face, so the empty shell of its spline is freed below. The
    // holes are a pointer, and the face takes over the second spline as a whole.
    face->contour = *parts[0];
    face->holes = parts[1];
    face->nbHoles = 1;
    free(parts[0]);

    const QLN_Elem models[] = {makeModel(VN_MODELTYPE_NURBS_CURVE, nurbs), makeModel(VN_MODELTYPE_FACE, face),
                               makeModel(VN_MODELTYPE_SPLINE, line())};
    // The second pair is for the face: its outline has points 0 to 3, so 5 is the second point of
    // the hole. Clients use one running number over both contours.
    const int points[][2] = {{0, 2}, {2, 5}, {1, 3}};
    for (int i = 0; i < 3; ++i) {
        // Only the NURBS curve gets a weight other than 1. If the internal form leaked out, z
        // would come back as 3 * 2 = 6 in place of 3.
        const QLN_DVector given[] = {{1, 2, 3, i == 0 ? 2.0 : 1.0}, {4, 5, 6, 1}};
        QLN_Elem cluster;
        QLN_DVector result[2] = {};
        int key, indexes[2] = {};
        ASSERT_EQ(0, QLN_modelAddCluster(&other, &models[i], 2, points[i], &cluster)) << i << said();
        EXPECT_EQ(0, QLN_modelGetClusterVertexIndices(&other, &models[i], &cluster, 2, indexes));
        EXPECT_EQ(points[i][0], indexes[0]) << i;
        EXPECT_EQ(points[i][1], indexes[1]) << i;
        ASSERT_EQ(0, QLN_modelAddClusterKey(&other, &models[i], &cluster, 1, 2, given, &key)) << i << said();
        EXPECT_EQ(0, QLN_modelGetClusterKeyVertices(&other, &models[i], &cluster, 0, 2, result));
        EXPECT_EQ(3, result[0].z) << i;
        EXPECT_EQ(given[0].w, result[0].w) << i;

        // Brings the key into the current geometry, which the checks below read.
        qln_inScene(&other, [] {
            VN_sceneFrameUpdate(30);
            return 0;
        });
        const QLN_DVector moved = vertex(models[i], QLN_GEOM_CURRENT, points[i][0]);
        // The moved point must be plain as well: x = 1 and z = 3, not 2 and 6, for the point with
        // weight 2.
        EXPECT_NEAR(1, moved.x, 1e-5) << i;
        EXPECT_NEAR(3, moved.z, 1e-5) << i;
    }
}

TEST_F(Deformers, LatticesCarryTheirModelAlong)
{
    QLN_Elem lattice = {}, branch = {};
    // A lattice needs at least one subdivision along each axis, so 0 is refused.
    EXPECT_EQ(VN_ERR_ERROR, QLN_modelAddLattice(&other, &model, /*branch=*/0, 0, 1, 1, &lattice));
    // This many subdivisions would make 32768 * 2 * 2 = 131072 points. The call has to fail with
    // an error.
    EXPECT_EQ(VN_ERR_MEMORY, QLN_modelAddLattice(&other, &model, /*branch=*/0, 32767, 1, 1, &lattice));
    ASSERT_EQ(0, QLN_modelAddLattice(&other, &model, /*branch=*/0, 2, 3, 4, &lattice)) << said();
    // The model has a lattice by now and can't take a second one with branch 0, while one with
    // branch 1 is accepted beside it.
    EXPECT_EQ(VN_ERR_ERROR, QLN_modelAddLattice(&other, &model, /*branch=*/0, 1, 1, 1, &branch));
    EXPECT_EQ(0, QLN_modelAddLattice(&other, &model, /*branch=*/1, 1, 1, 1, &branch)) << said();
    EXPECT_EQ(0, QLN_modelRemoveLattice(&other, &model, &branch)) << said();

    int count = 0, native = 0, custom = 1;
    ASSERT_EQ(0, QLN_modelGetNbLatticeVertices(&other, &model, &lattice, &count));
    // There is one more point than subdivisions along each axis: 3 * 4 * 5 = 60.
    ASSERT_EQ(60, count);
    EXPECT_EQ(0, QLN_modelIsDeformed(&other, &model, &native, &custom));
    // Both variables started with the opposite value, so a call that wrote nothing would be
    // noticed.
    EXPECT_EQ(1, native);
    EXPECT_EQ(0, custom);

    // One point more than the lattice has. The call reports QLN_ERR_COUNT but still fills the
    // first 60, which the next checks rely on.
    std::vector<QLN_DVector> points(61);
    EXPECT_EQ(QLN_ERR_COUNT, QLN_modelGetLatticeVertices(&other, &model, &lattice, 61, points.data()));
    // An unchanged lattice encloses the cube, so its points run from the corner at -1 to the
    // corner at 1.
    EXPECT_EQ(-1, points[0].x);
    EXPECT_EQ(1, points[59].z);
    EXPECT_GT(points[1].z, points[0].z); // z runs fastest
    // The undeformed points are kept for the key at 1 s.
    const std::vector<QLN_DVector> flat = points;
    for (QLN_DVector &point : points)
        point.y += 5;
    // The whole lattice goes up by 5 and takes vertex 0 from y = -1 to y = 4, without any key or
    // frame update.
    ASSERT_EQ(0, QLN_modelSetLatticeVertices(&other, &model, &lattice, 60, points.data())) << said();
    EXPECT_NEAR(4, vertex(model, QLN_GEOM_CURRENT, 0).y, 1e-4);
    // Switching the lattice off brings the vertex back to -1, although the lattice keeps its moved
    // points.
    EXPECT_EQ(0, QLN_modelSetLatticeActive(&other, &model, &lattice, 0));
    EXPECT_EQ(0, QLN_modelGetLatticeActive(&other, &model, &lattice, &native));
    EXPECT_EQ(0, native);
    EXPECT_NEAR(-1, vertex(model, QLN_GEOM_CURRENT, 0).y, 1e-4);
    EXPECT_EQ(0, QLN_modelSetLatticeActive(&other, &model, &lattice, 1));
    EXPECT_EQ(VN_ERR_NOT_SUPPORTED, QLN_modelSetLatticeInterpolation(&other, &model, &lattice, 1, 0, 2));

    int x = -1, y = -1, z = -1;
    EXPECT_EQ(0, QLN_modelGetLatticeSubdivisions(&other, &model, &lattice, &x, &y, &z)) << said();
    // Three different counts reveal axes that were mixed up.
    EXPECT_EQ(std::tuple(2, 3, 4), std::tuple(x, y, z));
    // The B-spline moves from axis to axis, so that a setting stored for the wrong axis shows up.
    constexpr int types[][3] = {{VN_LATINTERP_BSPLINE, VN_LATINTERP_LINEAR, VN_LATINTERP_LINEAR},
                                {VN_LATINTERP_LINEAR, VN_LATINTERP_BSPLINE, VN_LATINTERP_LINEAR},
                                {VN_LATINTERP_LINEAR, VN_LATINTERP_LINEAR, VN_LATINTERP_BSPLINE}};
    for (const auto &[alongX, alongY, alongZ] : types) {
        EXPECT_EQ(0, QLN_modelSetLatticeInterpolation(&other, &model, &lattice, alongX, alongY, alongZ));
        EXPECT_EQ(0, QLN_modelGetLatticeInterpolation(&other, &model, &lattice, &x, &y, &z)) << said();
        EXPECT_EQ(std::tuple(alongX, alongY, alongZ), std::tuple(x, y, z));
    }

    int key = -1;
    // As with clusters, the later key comes first, and the one added for 1 s must become number 0.
    ASSERT_EQ(0, QLN_modelAddLatticeKey(&other, &model, &lattice, 2, 60, points.data(), &key)) << said();
    ASSERT_EQ(0, QLN_modelAddLatticeKey(&other, &model, &lattice, 1, 60, flat.data(), &key)) << said();
    EXPECT_EQ(0, key);
    EXPECT_EQ(VN_ERR_ERROR, QLN_modelAddLatticeKey(&other, &model, &lattice, 1, 60, flat.data(), &key));
    EXPECT_NEAR(0, heightAt(1), 1e-3);
    // Halfway between height 0 at 1 s and height 5 at 2 s.
    EXPECT_NEAR(2.5, heightAt(1.5f), 1e-3);
    EXPECT_NEAR(5, heightAt(2), 1e-3);

    std::vector<QLN_DVector> higher = points, kept(60);
    for (QLN_DVector &point : higher)
        point.y += 3;
    // Key 1 is the one at 2 s. Three units more bring the height there from 5 to 8.
    EXPECT_EQ(0, QLN_modelSetLatticeKeyVertices(&other, &model, &lattice, 1, 60, higher.data())) << said();
    EXPECT_EQ(0, QLN_modelGetLatticeKeyVertices(&other, &model, &lattice, 1, 60, kept.data())) << said();
    EXPECT_EQ(higher[59].y, kept[59].y);
    EXPECT_NEAR(8, heightAt(2), 1e-3);
    // Puts the key back to height 5, which the check after the first removal expects.
    EXPECT_EQ(0, QLN_modelSetLatticeKeyVertices(&other, &model, &lattice, 1, 60, points.data())) << said();

    // With the key at 1 s gone, the remaining one also applies before its own time, so the height
    // at 1 s is 5. That key is now number 0, which is why the next call repeats the number, and
    // the third call finds none.
    EXPECT_EQ(0, QLN_modelRemoveLatticeKey(&other, &model, &lattice, 0)) << said();
    EXPECT_NEAR(5, heightAt(1), 1e-3);
    EXPECT_EQ(0, QLN_modelRemoveLatticeKey(&other, &model, &lattice, 0)) << said();
    EXPECT_EQ(VN_ERR_ERROR, QLN_modelRemoveLatticeKey(&other, &model, &lattice, 0));
    const QLN_Elem stranger = cube();
    // A lattice is only accepted together with the model it belongs to.
    EXPECT_EQ(VN_ERR_ERROR, QLN_modelGetNbLatticeKeys(&other, &stranger, &lattice, &count));
}

} // namespace
