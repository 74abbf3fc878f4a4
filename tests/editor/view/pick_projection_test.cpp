/*
 * Projects the points of models to the screen and checks which of them is nearest to a pixel, then
 * tests the way back from a pixel to the scene and the distances from the camera.
 * VN_grafnodeInitProjection fills view.pickProjection for one node, and VN_hitProj searches it, so
 * the projection must be made again after tags or shapes change. The view shows one unit as one
 * pixel, which lets the expected numbers be read from the coordinates.
 */
#include "core/anim/fcurve.h"
#include "core/deform/lattice.h"
#include "core/geometry/face.h"
#include "core/geometry/mesh.h"
#include "core/geometry/spline.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/model/view/pick.h"
#include "core/system/alloc.h"
#include "core/system/event.h"
#include "editor/view/pick.h"
#include "editor/view/view.h"
#include "tests/draw/view_of_curves.h"

namespace
{
// One unit is one pixel.
struct PointPick : ViewOfCurves {
    void SetUp() override
    {
        ViewOfCurves::SetUp();
        VN_sysid = window;
        updateScreenMatrix();
        view.grafList = VN_grafListAdd();
        list = &VN_grafLists[size_t(view.grafList)];
    }
    // The list is cleared while the models of its nodes still exist. A test that projects nothing
    // leaves pickProjection null, so its entries may only be reached after the check.
    void TearDown() override
    {
        VN_sysid = 0;
        VN_graflistClear(list);
        for (__VN_Model *model : models)
            VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
        if (view.pickProjection)
            free(view.pickProjection->entries);
        free(view.pickProjection);
        ViewOfCurves::TearDown();
    }

    // Without a shape the model has no definition, and so no points, only a centre. The fixture
    // disposes the model.
    __VN_GrafNode *add(VN_ModelType type, void *shape, const VN_Vector &position)
    {
        const VN_Vector one = {1, 1, 1}, none = {0, 0, 0};
        models.push_back(VN_modelAllocate("shape"));
        if (shape)
            VN_modelAddDefinition(models.back(), type, shape);
        VN_modelSetState(models.back(), &one, &none, &position);
        return VN_graflistAddData(list, models.back(), VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    }
    // A vertex gets the index that its position has in the list, which is what the tests expect
    // from a hit.
    __VN_GrafNode *addVertices(std::initializer_list<VN_Vector> positions, const VN_Vector &centre)
    {
        VN_Mesh *mesh = VN_meshAllocate();
        mesh->vertices = VN_vertexAllocate(int(positions.size()));
        for (const VN_Vector &position : positions)
            mesh->vertices[mesh->nbVertices++].position = position;
        return add(VN_MODELTYPE_MESH, mesh, centre);
    }
    // Updates the camera's screen matrix.
    void updateScreenMatrix()
    {
        VN_setGrafport(&view);
        VN_unsetGrafport();
    }
    int hitAt(int x, int y) { return VN_hitProj(&view, x, y); }

    VN_GrafList *list = nullptr;
    std::vector<__VN_Model *> models;
};

void addKeys(VN_Spline *spline, std::initializer_list<VN_Vector> positions)
{
    for (const VN_Vector &position : positions)
        VN_splineAddPoint(spline, spline->nbKey, &position);
}
} // namespace

TEST_F(PointPick, ThePointIsHitThatIsNearest)
{
    __VN_GrafNode *node =
        addVertices({{0, 0, 0}, {50, 0, 0}, {54, 0, 0}, {65536, 5, 0}, {0, 60, 5000}}, {20, 20, 0});
    ASSERT_EQ(VN_grafnodeInitProjection(&view, node, 0, 0, 1), 1);
    EXPECT_EQ(view.pickProjection->count, 4); // one is behind the camera

    // The points 1 and 2 are at 70 and 74 on the screen. From 71 the distances are 1 and 3, from
    // 73 they are 3 and 1.
    EXPECT_EQ(hitAt(71, 20), 1);
    EXPECT_EQ(hitAt(73, 20), 2);
    EXPECT_EQ(hitAt(20, 20), 0); // also where the centre is
    EXPECT_EQ(hitAt(69, 26), 1); // seven pixels away
    // The squares 1 and 49 add up to 50, which is no longer within the hit size of 50. With 1 and
    // 36 above it was.
    EXPECT_EQ(hitAt(69, 27), -1);

    VN_setHitSize(2147483645);
    // The far point is 65536 to the right at the same height. The square is 2 to the power of 32,
    // which would become 0 in 32 bits and win.
    EXPECT_EQ(hitAt(20, 25), 0); // the squared distance of the far point exceeds 32 bits
    EXPECT_EQ(hitAt(1270, 0), 2);
    VN_setHitSize(50);

    static_cast<VN_Mesh *>(models[0]->definition)->vertices[2].flags = VN_VERTEX_TAGGED;
    // Now the projection has tagged points alone, but a hit still returns the index in the mesh.
    // At the centre, where vertex 0 was found before, the result is -2, which differs from the -1
    // of a miss.
    ASSERT_EQ(VN_grafnodeInitProjection(&view, node, 0, 1, 1), 1);
    EXPECT_EQ(view.pickProjection->count, 1);
    EXPECT_EQ(hitAt(70, 20), 2);
    EXPECT_EQ(hitAt(20, 20), -2);
}

TEST_F(PointPick, InALatticeItsPointsAreDragged)
{
    __VN_GrafNode *node = addVertices({{0, 0, 0}, {80, 40, 10}}, {20, 20, 0});
    vn_modelPutIntoLattice(models.back(), /*branch=*/false,
                           VN_latticeInitialize(3, 2, 2, VN_LATINTERP_LINEAR, VN_LATINTERP_LINEAR,
                                                VN_LATINTERP_LINEAR, {0, 0, 0}, {80, 40, 10}));
    ASSERT_EQ(VN_grafnodeInitProjection(&view, node, 0, 0, 1), 1);
    EXPECT_EQ(view.pickProjection->count, 12);
    // The lattice has 3 * 2 * 2 points. Its middle column is at 40 + 20 = 60, where the mesh has
    // no vertex. Points of both depths coincide there, so the index is left open.
    EXPECT_GE(hitAt(60, 20), 0) << "between both vertices";
}

TEST_F(PointPick, KeysRunOnFromContourToHole)
{
    VN_Face *face = VN_faceAllocate();
    face->contour.type = VN_SPLINETYPE_LINEAR;
    addKeys(&face->contour, {{20, 20, 0}, {180, 20, 0}, {180, 180, 0}, {20, 180, 0}});
    face->holes = static_cast<VN_Spline *>(VN_calloc(1, sizeof(VN_Spline)));
    face->nbHoles = 1;
    VN_splineInit(&face->holes[0]);
    addKeys(&face->holes[0], {{60, 60, 0}, {60, 90, 0}, {90, 60, 0}});
    __VN_GrafNode *node = add(VN_MODELTYPE_FACE, face, {0, 0, 0});

    // The indices are those that VN_faceGlobalToLocalIndex reads.
    ASSERT_EQ(VN_grafnodeInitProjection(&view, node, 0, 0, 1), 1);
    // A key takes up three entries, and the key itself is the middle one. The hole's keys follow
    // the contour's four, so its second key has the number 4 + 1.
    EXPECT_EQ(hitAt(180, 180), 3 * 2 + 1);
    EXPECT_EQ(hitAt(60, 90), 3 * (4 + 1) + 1);
}

TEST_F(PointPick, TheNearestOfAllNodesIsFound)
{
    __VN_GrafNode *far = addVertices({{30, 0, 0}, {60, 0, 0}}, {0, 50, 0}),
                  *near = addVertices({{62, 0, 0}}, {0, 50, 0}),
                  *centre = add(VN_MODELTYPE_NULL, nullptr, {150, 150, 0});
    near->selected = VN_SELECTED_NODE;

    // The pointer is at 62, 51. The point of `near` is 1 pixel away, the second one of `far` is 2
    // to the left and 1 down, so `far` is found only if the filter leaves out `near`.
    const struct {
        int filter;
        __VN_GrafNode *given, *expected;
        int point;
    } cases[] = {{VN_POINTS_OF_ALL, nullptr, near, 0},      {VN_POINTS_OF_GIVEN, far, far, 1},
                 {VN_POINTS_OF_SELECTED, nullptr, near, 0}, {VN_POINTS_OF_UNSELECTED, nullptr, far, 1},
                 {VN_POINTS_OF_OTHERS, near, far, 1},       {VN_POINTS_OF_GIVEN, nullptr, nullptr, -1}};
    for (const auto &c : cases) {
        // The node is passed in as the given one and comes back as the one that was found, or as
        // null if the filter leaves no points.
        __VN_GrafNode *node = c.given;
        float matrix[4][4];
        EXPECT_EQ(VN_getNearestPointProjection(&view, &node, c.filter, 0, 1, matrix, 62, 51), c.point)
            << c.filter;
        EXPECT_EQ(node, c.expected) << c.filter;
    }

    __VN_GrafNode *node = nullptr;
    float matrix[4][4] = {};
    VN_getNearestCenterProjection(&view, &node, matrix, 153, 150);
    EXPECT_EQ(node, centre);
    EXPECT_EQ(matrix[3][0], 150);
    centre->display = VN_SHOW_HIDDEN;
    VN_getNearestCenterProjection(&view, &node, matrix, 153, 150);
    EXPECT_EQ(node, nullptr);
}

TEST_F(PointPick, APixelLeadsBackIntoTheScene)
{
    VN_GridDef grid = {};
    view.grid = &grid;
    VN_Vector point = {0, 0, 7};
    ASSERT_EQ(VN_screenToWorld(&view, 50, 120, &point, 0, 0), 0);
    EXPECT_NEAR(point.x, 50, 1);
    EXPECT_NEAR(point.y, 120, 1);
    EXPECT_NEAR(point.z, 7, 1e-2f);

    grid.snap[0] = 1;
    grid.snapStep[0] = 20;
    // 54 / 20 is 2.7, which is rounded to 3 steps. Only x has a snap, so y and z stay free.
    VN_screenToWorld(&view, 54, 120, &point, 0, 0);
    EXPECT_EQ(point.x, 60);

    camera.viewType = VN_VIEW_PERSPECTIVE; // here only the depth of the given point counts
    camera.mode = VN_CAMERA_PERSPECTIVE;
    camera.fov = 1;
    point = {-30, 500, 100};
    ASSERT_EQ(VN_screenToWorld(&view, 150, 20, &point, 0, 0), 0);
    int x, y;
    // The camera has changed since the matrix was made. Projecting the found point must lead back
    // to the pixel 150, 20.
    updateScreenMatrix();
    ASSERT_EQ(VN_pointProjection(&point, camera.screenMatrix, &x, &y), 1);
    EXPECT_NEAR(x, 150, 1);
    EXPECT_NEAR(y, 20, 1);
    EXPECT_NEAR(point.z, 100, 1e-2f);

    camera.interest = camera.position; // no viewing direction
    const VN_Vector before = point;
    // The return value 1 reports the failure, and the point keeps its former x.
    EXPECT_EQ(VN_screenToWorld(&view, 150, 20, &point, 0, 0), 1);
    EXPECT_EQ(point.x, before.x);
}

TEST_F(PointPick, DistancesAreThoseThatTheCameraSees)
{
    const VN_Vector point = {103, 104, 400}, behind = {100, 100, 510}; // the camera is at 100, 100, 500
    // Without perspective the distance is measured along the viewing direction, so what is behind
    // the camera gets a negative one.
    EXPECT_NEAR(VN_vectorDistancectCam(&camera, &point), 100, 1e-3f);
    EXPECT_NEAR(VN_vectorDistancectCam(&camera, &behind), -10, 1e-3f);
    camera.orientMode = 1;
    camera.rotation = {1.5707963f, -0.6435011f, 1}; // it looks along (-0.8, -0.6, 0)
    // The point is at 3, 4, -100 from the camera, and 3 * -0.8 + 4 * -0.6 is -4.8.
    EXPECT_NEAR(VN_vectorDistancectCam(&camera, &point), -4.8f, 1e-3f);
    camera.mode = VN_CAMERA_PERSPECTIVE;
    // With perspective it is the straight distance, the root of 9 + 16 + 10000. It has no sign, so
    // the point behind the camera gets 10.
    EXPECT_NEAR(VN_vectorDistancectCam(&camera, &point), 100.1249f, 1e-3f);
    EXPECT_NEAR(VN_vectorDistancectCam(&camera, &behind), 10, 1e-3f);
}
