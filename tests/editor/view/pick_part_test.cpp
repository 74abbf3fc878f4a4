/*
 * Places shapes with known coordinates in a view and checks which number the picking functions
 * return for a position of the pointer. The fixture shifts the model by 20 in x, so a point at 20
 * in the model is picked at 40 on the screen, and a search that ignored the model's matrix would
 * fail. Two helpers do the asking: partAt wants the number of an edge or segment, lineAt that of a
 * whole line. Both give -1 for a miss.
 */
#include "core/geometry/face.h"
#include "core/geometry/mesh.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/system/alloc.h"
#include "core/system/event.h"
#include "editor/view/pick.h"
#include "tests/draw/view_of_curves.h"

// A model 20 pixels to the right of the origin. The view is shaded, so it has a window of its own.
class PartPick : public ViewOfCurves
{
  protected:
    void SetUp() override
    {
        ViewOfCurves::SetUp();
        VN_sysid = window;
        view.glWindow = 77;
        view.displayType = VN_DISPLAY_SHADE;
        view.grafList = VN_grafListAdd();
        model = VN_modelAllocate("picked");
        VN_matrixCopy(VN_identite, model->gmat);
        model->gmat[3][0] = 20;
        node = VN_graflistAddData(&VN_grafLists[view.grafList], model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        VN_grafLists[view.grafList].lastSelected = node;
    }
    void TearDown() override
    {
        EXPECT_EQ(view.glWindow, 77);
        EXPECT_EQ(view.displayType, VN_DISPLAY_SHADE);
        VN_graflistClear(&VN_grafLists[view.grafList]);
        VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
        VN_sysid = 0;
        ViewOfCurves::TearDown();
    }

    // The return value and the part must agree: a hit comes with a part of 0 or more, a miss
    // leaves the -1 that was set before the call.
    int partAt(float x, float y)
    {
        pointAt(x, y);
        int part = -1;
        const int hit = VN_graflistHitSelectionOnGrafNode(&view, &part, node);
        EXPECT_EQ(hit, part >= 0);
        return part;
    }
    // The function gets no node, unlike the one in partAt. SetUp has made the node the last
    // selected one of the view's list.
    int lineAt(float x, float y)
    {
        pointAt(x, y);
        return VN_splineHitSub(&view);
    }

    __VN_Model *model = nullptr;
    __VN_GrafNode *node = nullptr;
};

// Starts at the lower left corner and goes round by the lower right one, so the second side is the
// right one. Closing the spline gives the fourth side.
static void addSquare(VN_Spline *spline, float from, float to)
{
    spline->closed = 1;
    for (const VN_Vector &corner : {VN_Vector{from, from, 0}, {to, from, 0}, {to, to, 0}, {from, to, 0}})
        VN_splineAddPoint(spline, spline->nbKey, &corner);
}

TEST_F(PartPick, FindsTheEdgeOfAMesh)
{
    VN_Mesh *mesh = VN_meshAllocate();
    mesh->vertices = VN_vertexAllocate(3);
    mesh->nbVertices = 3;
    mesh->vertices[0].position = {20, 20, 0};
    mesh->vertices[1].position = {120, 20, 0};
    mesh->vertices[2].position = {20, 120, 0};
    mesh->polygons = VN_polygonAllocate(1);
    mesh->nbPolygons = 1;
    VN_polygonInitialize(&mesh->polygons[0], 3, 0, 1, 2);
    VN_meshUpdate(mesh);
    VN_modelAddDefinition(model, VN_MODELTYPE_MESH, mesh);

    const int edge = partAt(40, 70); // 20 further to the left in the model
    ASSERT_GT(edge, 0);
    // The vertices 0 and 2 are the only pair with the sum 2, so their order in the edge doesn't
    // matter.
    EXPECT_EQ(vn_meshEdge(mesh, edge).vertex1 + vn_meshEdge(mesh, edge).vertex2, 0 + 2);
    // Inside of the triangle, 25 pixels from the two nearest edges.
    EXPECT_EQ(partAt(65, 45), -1);
    EXPECT_EQ(lineAt(40, 70), -1);
}

TEST_F(PartPick, CountsOnFromContourToHole)
{
    VN_Face *face = VN_faceAllocate();
    addSquare(&face->contour, 20, 140);
    face->holes = static_cast<VN_Spline *>(VN_calloc(1, sizeof(VN_Spline)));
    face->nbHoles = 1;
    VN_splineInit(&face->holes[0]);
    addSquare(&face->holes[0], 60, 100);
    VN_modelAddDefinition(model, VN_MODELTYPE_FACE, face);

    EXPECT_EQ(partAt(160, 80), 2);
    // The contour has the parts 1 to 4, so the right side of the hole is 4 + 2. It lies at 100 +
    // 20 on the screen.
    EXPECT_EQ(partAt(120, 80), 4 + 2);
    EXPECT_EQ(lineAt(160, 80), 0);
    EXPECT_EQ(lineAt(120, 80), 1);
    // Halfway between hole and contour, 20 pixels from both.
    EXPECT_EQ(lineAt(140, 80), -1);
}

TEST_F(PartPick, FindsTheLineOfAPatch)
{
    VN_Patch *patch = VN_patchAllocate();
    patch->uNbPoints = patch->vNbPoints = 3;
    patch->points = static_cast<VN_Hvector *>(VN_calloc(9, sizeof(VN_Hvector)));
    patch->pointFlags = static_cast<uint16_t *>(VN_calloc(9, sizeof(uint16_t)));
    for (int i = 0; i < 9; ++i)
        patch->points[i] = {20 + 60.0f * float(i / 3), 20 + 60.0f * float(i % 3), 0, 1};
    VN_patchUpdateMatrix(patch);
    VN_patchUpdateSurface(patch);
    VN_patchComputeSurface(patch, 0);
    VN_modelAddDefinition(model, VN_MODELTYPE_PATCH, patch);

    EXPECT_EQ(lineAt(70, 80), 1);  // at v = 1, the middle one along U
    EXPECT_EQ(lineAt(160, 50), 5); // the last one along V
    // Each line takes up three numbers. The three lines along U come first, then two along V, and
    // 1 is the first segment of the third.
    EXPECT_EQ(partAt(160, 50), 3 * 3 + 2 * 3 + 1);
    EXPECT_EQ(partAt(70, 50), -1);
}
