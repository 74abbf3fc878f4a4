// Meshes made from the arrays of a client

#include <algorithm>
#include <vector>

#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/database/elemdict.h"
#include "core/database/sceneelem.h"
#include "core/deform/cluster.h"
#include "core/geometry/mesh.h"
#include "core/model/model.h"
#include "core/model/model_types.h"
#include "sceneapi/element.h"
#include "sceneapi/mesh.h"
#include "sceneapi/model.h"
#include "sceneapi/subelement.h"
#include "sceneapi/types.h"
#include "tests/sceneapi/scenes.h"

namespace
{

// A roof: two squares that share the edge from 1 to 2
const QLN_DVector vertices[] = {{0, 0, 0, 1}, {1, 1, 0, 1}, {1, 1, 1, 1},
                                {0, 0, 1, 1}, {2, 0, 0, 1}, {2, 0, 1, 1}};
// The corners of all polygons follow each other in one array, and the counts divide it into 0 1 2
// 3 and 1 4 5 2. The first square passes the shared edge from 1 to 2, the second one from 2 to 1,
// as neighbours with the same orientation do.
const int nbCorners[] = {4, 4}, corners[] = {0, 1, 2, 3, 1, 4, 5, 2};

class Meshes : public Scenes
{
  protected:
    void SetUp() override
    {
        Scenes::SetUp();
        ASSERT_EQ(0, QLN_meshCreate(&other, 6, vertices, 2, nbCorners, corners, &roof)) << said();
    }

    // Returns the mesh that the roof has at the moment, or null if there is none. The tests ask
    // again after an edit instead of keeping the old pointer, because an edit gives the model
    // another geometry.
    VN_Mesh *geometry()
    {
        __VN_Elem *elem;
        __VN_Model *model;
        void *data = nullptr;
        EXPECT_EQ(0, qln_modelGetData(&other, &roof, QLN_GEOM_ORIGINAL, 0, &elem, &model, &data));
        return static_cast<VN_Mesh *>(data);
    }

    QLN_Elem roof;
};

TEST_F(Meshes, AreLinkedWhenTheyAreMade)
{
    VN_Mesh *mesh = geometry();
    ASSERT_TRUE(mesh);
    EXPECT_EQ(1, VN_validMesh(mesh, /*verbose=*/1));
    // Two squares have eight sides, and the edge they share is counted once.
    EXPECT_EQ(7, mesh->nbEdges);
    EXPECT_EQ(2, mesh->vertices[4].position.x);
    EXPECT_TRUE(isCurrent(own));
}

TEST_F(Meshes, GiveAsManyPartsAsFit)
{
    QLN_SubElem parts[9] = {};
    // Polygons are numbered from 0, so the second handle has index 1. The edges below are numbered
    // from 1, so the first of them has index 1 and the seventh 7.
    EXPECT_EQ(0, QLN_meshGetPolygons(&other, &roof, QLN_GEOM_ORIGINAL, /*index=*/0, 2, parts));
    EXPECT_EQ(QLN_PART_POLYGON, parts[1].kind);
    EXPECT_EQ(1, parts[1].index);
    EXPECT_EQ(roof.elemid, parts[1].elemid);

    // Asking for nine of seven edges is reported, but the seven handles are still filled. The kind
    // of the entries after them is set to none, so the polygon handles from the call above can't
    // be mistaken for edges.
    EXPECT_EQ(QLN_ERR_COUNT, QLN_meshGetEdges(&other, &roof, QLN_GEOM_ORIGINAL, /*index=*/0, 9, parts));
    EXPECT_EQ(QLN_PART_EDGE, parts[0].kind);
    EXPECT_EQ(1, parts[0].index);
    EXPECT_EQ(7, parts[6].index);
    EXPECT_EQ(QLN_PART_NONE, parts[7].kind);
    EXPECT_EQ("75 Incorrect Edge count expected.|", said());
}

TEST_F(Meshes, TakeTheirNormalsFromWhereTheyAreTold)
{
    int flag = -1;
    EXPECT_EQ(0, QLN_meshGetNormalsFlag(&other, &roof, &flag));
    EXPECT_EQ(QLN_NORMALS_CREASED, flag);
    // The values are ordered so that each one differs from the one before it, beginning with the
    // default. A setter without effect would fail at the first step.
    for (int wanted : {QLN_NORMALS_FACETED, QLN_NORMALS_KEPT, QLN_NORMALS_CREASED, QLN_NORMALS_FACETED}) {
        EXPECT_EQ(0, QLN_meshSetNormalsFlag(&other, &roof, wanted));
        EXPECT_EQ(0, QLN_meshGetNormalsFlag(&other, &roof, &flag));
        EXPECT_EQ(wanted, flag);
    }
    EXPECT_EQ(VN_ERR_BAD_ARGUMENT, QLN_meshSetNormalsFlag(&other, &roof, 3));
}

TEST_F(Meshes, TakeAnotherGeometry)
{
    const QLN_DVector triangle[] = {{5, 0, 0, 1}, {6, 0, 0, 1}, {5, 1, 0, 1}};
    const int three = 3, around[] = {0, 1, 2};
    ASSERT_EQ(0, QLN_meshEdit(&other, &roof, 3, triangle, 1, &three, around)) << said();
    VN_Mesh *mesh = geometry();
    EXPECT_EQ(1, VN_validMesh(mesh, /*verbose=*/1));
    EXPECT_EQ(3, mesh->nbEdges);
    EXPECT_EQ(6, mesh->vertices[1].position.x);
}

// The roof gets a new corner in front of all others, and one of its corners is moved away.
TEST_F(Meshes, TakeTheirClustersAlongToAnotherGeometry)
{
    __VN_Elem *elem;
    __VN_Model *model;
    // This record stays the same through all edits below, while its geometry and its clusters
    // change.
    ASSERT_EQ(0, qln_elemGetModel(&other, &roof, &elem, &model));
    // Makes a cluster as the core would have it. The name and the numbers are allocated one by one
    // with the C functions and are not freed here, as they belong to the cluster from then on.
    const auto cluster = [&](const char *name, std::initializer_list<int> points) {
        kluster *made = nullptr;
        qln_inScene(&other, [&] {
            made = VN_klusterAddToList(model, strdup(name), /*makesElement=*/1);
            return 0;
        });
        made->indexes = static_cast<int32_t *>(malloc(points.size() * sizeof(int32_t)));
        std::ranges::copy(points, made->indexes);
        made->nbPoints = int(points.size());
        return made;
    };
    const auto pointsOf = [](const kluster *one) {
        return std::vector<int>(one->indexes, one->indexes + one->nbPoints);
    };
    // The ridge is the edge that both squares share. The eaves have three of the other corners,
    // and corner 5 is in no cluster.
    kluster *ridge = cluster("ridge", {1, 2}), *eaves = cluster("eaves", {0, 3, 4});

    // If the polygons are the same, the numbers are kept, wherever the points are.
    QLN_DVector lifted[6];
    std::ranges::copy(vertices, lifted);
    for (QLN_DVector &v : lifted)
        v.y += 5;
    ASSERT_EQ(0, QLN_meshEdit(&other, &roof, 6, lifted, 2, nbCorners, corners)) << said();
    EXPECT_EQ((std::vector{1, 2}), pointsOf(ridge));

    // The new corner takes number 0, so each old corner i becomes i + 1. The ridge must change
    // from 1, 2 to 2, 3 and the eaves from 0, 3, 4 to 1, 4, 5.
    QLN_DVector moved[7] = {{-9, 5, 0, 1}};
    std::ranges::copy(lifted, moved + 1);
    // This is the old corner 4, which is in the eaves. After the move its place matches no old
    // corner, so comparing positions is not enough to find it.
    moved[1 + 4].x += 3; // found by its neighbours
    // The first two polygons are the old squares with all numbers raised by one. The triangle 0 1
    // 4 is added and connects the new corner to the old corners 0 and 3.
    const int three[] = {4, 4, 3}, around[] = {1, 2, 3, 4, 2, 5, 6, 3, 0, 1, 4};
    ASSERT_EQ(0, QLN_meshEdit(&other, &roof, 7, moved, 3, three, around)) << said();
    EXPECT_EQ((std::vector{2, 3}), pointsOf(ridge));
    EXPECT_EQ((std::vector{1, 4, 5}), pointsOf(eaves));

    // The new mesh has nothing of the ridge.
    const QLN_DVector triangle[] = {moved[1], moved[4], {70, 70, 70, 1}};
    const int one = 3, outline[] = {0, 1, 2};
    // Of the eaves, the corners 1 and 4 are found again as 0 and 1, and the third one is lost. The
    // ridge loses both corners and is deleted, so its pointer must not be used from here on.
    ASSERT_EQ(0, QLN_meshEdit(&other, &roof, 3, triangle, 1, &one, outline)) << said();
    ASSERT_EQ(eaves, model->klusters);
    EXPECT_EQ(nullptr, eaves->next);
    EXPECT_EQ((std::vector{0, 1}), pointsOf(eaves));
    int nbClusters = 0;
    EXPECT_EQ(0, QLN_sceneGetNbClusters(&other, &nbClusters));
    EXPECT_EQ(1, nbClusters);
}

// If a cluster loses all its points, its keys and their curve are deleted. The same happens when its model is deleted.
TEST_F(Meshes, LeaveNoCurvesOfClustersBehind)
{
    __VN_Elem *elem;
    __VN_Model *model;
    ASSERT_EQ(0, qln_elemGetModel(&other, &roof, &elem, &model));
    // This is a reference to the scene's own list, so each count sees its present state. Deleted
    // elements can still be in the list, which is why the count looks at their state.
    const VN_ElemList &curves = VN_elemDicts[other.dictIndex]->chapters[other.chapIds.id[VN_CHAP_ANIMATION]];
    const auto nbCurves = [&] {
        return std::count_if(curves.elems, curves.elems + curves.nbElems, [](const __VN_Elem *curve) {
            return curve->deleteState == VN_ELEM_LIVE && curve->hierLevel != 0;
        });
    };
    // Gives the model a cluster with one point, corner 0, and a curve with one key. The cluster
    // needs its element before the curve is added, because the curve is registered under that
    // element's index.
    const auto animate = [&] {
        qln_inScene(&other, [&] {
            kluster *cluster = VN_klusterAddToList(model, strdup("ridge"), /*makesElement=*/1);
            cluster->indexes = static_cast<int32_t *>(calloc(1, sizeof(int32_t)));
            cluster->nbPoints = 1;
            cluster->anim = VN_clusterDataAllocate();
            model->clusterAnim = VN_clusterAllocate();

            __VN_Elem *clusterElem = vn_elementOf(cluster);
            fcurve *curve = VN_fcurveAllocate(VN_FCV_CLUSTER_INTERPOLATION, cluster);
            VN_fcurveAddKey(curve, VN_fkeyCreate(0, 0, /*slope=*/0, /*slopeFlags=*/0, VN_INTERP_LINEAR));
            EXPECT_LE(0, VN_edFcvAdd(curve, clusterElem, chapters::clusters, clusterElem->index));
            return 0;
        });
    };

    animate();
    ASSERT_EQ(1, nbCurves());
    // The new triangle is far from all corners of the roof and isn't connected like them, so the
    // cluster finds none of its points again and must go, together with its animation data and its
    // curve.
    const QLN_DVector elsewhere[] = {{50, 0, 0, 1}, {60, 0, 0, 1}, {50, 10, 0, 1}};
    const int three = 3, around[] = {0, 1, 2};
    ASSERT_EQ(0, QLN_meshEdit(&other, &roof, 3, elsewhere, 1, &three, around)) << said();
    EXPECT_EQ(nullptr, model->klusters);
    EXPECT_EQ(nullptr, model->clusterAnim);
    EXPECT_EQ(0, nbCurves());

    animate();
    ASSERT_EQ(1, nbCurves());
    // The model has the triangle and a new cluster at this point. Its record goes with it, so
    // afterwards the curves are counted through the dictionary alone.
    ASSERT_EQ(0, QLN_elementDestroy(&other, &roof)) << said();
    EXPECT_EQ(0, nbCurves());
}

TEST_F(Meshes, RefuseWhatNoMeshCanBe)
{
    // The roof has the corners 0 to 5, so 6 is the first number beyond them. The count of 70000
    // doesn't fit the array of eight corners either, so it must be refused before the corners are
    // read.
    const int beyond[] = {0, 1, 2, 6, 1, 4, 5, 2}, tooMany[] = {4, 70000};
    QLN_Elem none = {-7, -7, -7, -7, 0};
    // Invalid counts are always refused, other errors only if verification is on.
    EXPECT_EQ(VN_ERR_BAD_ARGUMENT, QLN_meshCreate(&other, 6, vertices, 2, tooMany, corners, &none));

    qln_verifyFlagSet(QLN_VERIFY_MODELS);
    // With verification on, each call has one fault: no vertices, a corner that doesn't exist, and
    // a camera where a model is needed.
    EXPECT_EQ(VN_ERR_BAD_ARGUMENT, QLN_meshCreate(&other, 0, vertices, 2, nbCorners, corners, &none));
    EXPECT_EQ(VN_ERR_BAD_ARGUMENT, QLN_meshCreate(&other, 6, vertices, 2, nbCorners, beyond, &none));
    const QLN_Elem camera = {other.dictIndex, other.chapIds.id[VN_CHAP_CAMERAS], 0, -1, 0};
    EXPECT_EQ(QLN_ERR_ELEMENT_KIND, QLN_meshComputeNormals(&other, &camera, QLN_GEOM_ORIGINAL, 0));
    // The flags are shared by all tests in the program, so the bit must not stay set.
    qln_verifyFlagClear(QLN_VERIFY_MODELS);

    // A refused call leaves the handle for the result as it was. The messages come in the order of
    // the calls, beginning with the refused count from before verification was switched on.
    EXPECT_EQ(-7, none.elemid);
    EXPECT_EQ("16 pnCtrlVertices: Null or Invalid argument|16 nVertices: Null or Invalid argument|"
              "16 piCtrlVertexIndices Null or Invalid argument|73 Element is not a Model|",
              said());
}

TEST_F(Meshes, TellGoodHandlesOfVerticesFromBadOnes)
{
    qln_verifyFlagClear(/*bits=*/-1);
    // The roof has six corners, so 5 is the last good number and 6 the first bad one. While
    // nothing is verified, both pass and neither handle is changed.
    QLN_SubElem handles[] = {qln_subElement(&roof, QLN_GEOM_ORIGINAL, 0, QLN_PART_SPLINE_POINT, 5),
                             qln_subElement(&roof, QLN_GEOM_ORIGINAL, 0, QLN_PART_SPLINE_POINT, 6)};
    EXPECT_EQ(0, qln_ctrlVertexVerify(&other, &roof, QLN_PART_SPLINE_POINT, 2, handles));
    EXPECT_EQ(QLN_PART_SPLINE_POINT, handles[1].kind);

    qln_verifyFlagSet(QLN_VERIFY_MODELS);
    // One bad handle among good ones is marked in place: it loses its kind and gets the error as
    // its status. The good one stays usable, so a client can go on with the rest.
    EXPECT_EQ(QLN_ERR_SUBELEMENT, qln_ctrlVertexVerify(&other, &roof, QLN_PART_SPLINE_POINT, 2, handles))
        << said();
    EXPECT_EQ(QLN_PART_SPLINE_POINT, handles[0].kind);
    EXPECT_EQ(0, handles[0].status);
    EXPECT_EQ(QLN_PART_NONE, handles[1].kind);
    EXPECT_EQ(QLN_ERR_SUBELEMENT, handles[1].status);
    // If none of the handles is good, the error is a different one, so a client can tell a partial
    // failure from a complete one.
    EXPECT_EQ(VN_ERR_SUBELEMENTS, qln_ctrlVertexVerify(&other, &roof, QLN_PART_SPLINE_POINT, 1, handles + 1));
    qln_verifyFlagClear(QLN_VERIFY_MODELS);
}

} // namespace
