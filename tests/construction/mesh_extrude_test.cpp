/*
 * Tests extrusion and bevels of polygon meshes, mostly by numbers that can be worked out by hand:
 * counts of polygons and vertices, volumes, areas and positions. Polygons are chosen either
 * through tagged vertices or through their own flags, depending on the function under test. A mesh
 * gets VN_meshUpdate after it is built, and many results go through VN_validMesh before they are
 * measured. Some tests change global state, such as the polygon limit or the manipulation mode,
 * and must put it back for the tests that follow.
 */
#include <gtest/gtest.h>

#include <random>

#include "core/construction/model_mesh.h"
#include "core/deform/point_remap.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/geometry/primitive.h"
#include "core/geometry/spline.h"
#include "core/model/duplicate.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/system/manipulation.h"
#include "core/system/vector_operators.h"
#include "tests/geometry/sample_mesh.h"

static void measure(VN_Mesh *mesh, float *volume, float *surface)
{
    VN_meshComputesVolumeSurface(mesh, volume, surface);
}

// Tags every vertex of the given polygons. The assignment replaces all other flags of these
// vertices.
static void tag(VN_Mesh *mesh, std::initializer_list<int> polygons)
{
    for (const int i : polygons)
        for (int k = 0; k < mesh->polygons[i].nbNodes; ++k)
            mesh->vertices[mesh->polygons[i].nodes[k].vertex].flags = VN_VERTEX_TAGGED;
}

// Moves the tagged vertices by an offset. After an extrusion these are the new ones, so this gives
// the walls their height.
static void pull(VN_Mesh *mesh, const VN_Vector &offset)
{
    float matrix[4][4];
    VN_matrixTranslation(&offset, matrix);
    VN_meshTransformSelectedVertices(mesh, nullptr, /*absolute=*/0, matrix);
}

// Sets the global polygon limit for the length of a scope. The destructor also runs when an ASSERT
// leaves the test early, so the limit can't leak into other tests.
class PolygonLimit
{
  public:
    explicit PolygonLimit(int most) { VN_nbPolMax = most; }
    ~PolygonLimit() { VN_nbPolMax = former; }

  private:
    // This initialiser runs before the body of the constructor, so it still reads the old limit.
    const int32_t former = VN_nbPolMax;
};

TEST(MeshExtrude, TheNextMoveOpensTheWalls)
{
    MeshPtr mesh = makeBox({1, 1, 1});
    VN_meshUpdate(mesh.get());
    mesh->polygons[1].material = 2;
    mesh->polygons[1].nodes[2].u = 0.5f;
    // No vertex is tagged yet, so there is nothing to extrude.
    EXPECT_EQ(VN_meshExtrudePolygonSelected(mesh.get()), -1);

    tag(mesh.get(), {1});
    {
        // The extrusion needs 6 + 4 = 10 polygons. A limit of 9 must refuse it and leave the
        // polygon as it was, while 10 is just enough.
        PolygonLimit limit(9);
        EXPECT_EQ(VN_meshExtrudePolygonSelected(mesh.get()), -2);
        EXPECT_EQ(mesh->polygons[1].flags, 0);
    }
    PolygonLimit limit(10);
    EXPECT_EQ(VN_meshExtrudePolygonSelected(mesh.get()), 1);
    EXPECT_EQ(mesh->nbPolygons, 10);
    EXPECT_EQ(mesh->nbVertices, 12);
    EXPECT_EQ(VN_validMesh(mesh.get(), /*verbose=*/1), 1);
    // Vertices 8 to 11 are the new ones, and they alone are tagged now, so that the next move
    // takes only them.
    for (int i = 0; i < 12; ++i)
        EXPECT_EQ(mesh->vertices[i].flags, i >= 8);

    pull(mesh.get(), {0, 0, 2});
    EXPECT_EQ(VN_validMesh(mesh.get(), /*verbose=*/1), 1);
    float volume, surface;
    measure(mesh.get(), &volume, &surface);
    // The walls had no height until the move. A column of 1 x 1 x 2 now stands on the unit cube,
    // which makes 1 + 2 = 3.
    EXPECT_NEAR(volume, 3, 1e-4);
    int withCoordinate = 0;
    for (int i = 6; i < 10; ++i) {
        EXPECT_EQ(mesh->polygons[i].material, 2);
        for (int k = 0; k < 4; ++k)
            withCoordinate += mesh->polygons[i].nodes[k].u == 0.5f;
    }
    EXPECT_EQ(withCoordinate, 4); // both ends of the wall edge at that corner, on two walls
}

TEST(MeshExtrude, PolygonsThatTouchAtAVertexRiseApart)
{
    MeshPtr mesh = makeGrid(4, 4);
    VN_meshUpdate(mesh.get());
    // Polygons 5 and 10 are diagonal neighbours with one vertex in common. Each needs four
    // vertices of its own to rise, hence 8 new ones and not 7.
    tag(mesh.get(), {5, 10});
    vn_meshEdge(mesh.get(), vn_meshFindEdge(mesh.get(), 0, 1)).flags |= VN_EDGE_HARD_BY_HAND;
    VN_meshExtrudePolygonSelected(mesh.get());
    EXPECT_EQ(mesh->nbVertices, 25 + 8);
    pull(mesh.get(), {0, 0, 1});
    EXPECT_EQ(VN_validMesh(mesh.get(), /*verbose=*/1), 1);
    float volume, surface;
    measure(mesh.get(), &volume, &surface);
    // The sheet keeps its 16 units of area, raised or not, and each of the 2 x 4 walls adds 1.
    EXPECT_NEAR(surface, 16 + 8, 1e-4);
    // The user's mark stays
    EXPECT_TRUE(vn_meshEdge(mesh.get(), vn_meshFindEdge(mesh.get(), 0, 1)).flags & VN_EDGE_HARD_BY_HAND);
}

// For any selection, walls join the selected polygons to the others, and the solid stays closed.
TEST(MeshExtrude, AnySelectionOfASolidLeavesItClosed)
{
    std::mt19937 random(7);
    const MeshPtr torus(VN_meshTorus(1, 3, 8, 12));
    for (int round = 0; round < 60; ++round) {
        MeshPtr mesh(VN_meshCopy(torus.get()));
        // Between a quarter of the polygons and all of them are selected: with a share of 4 every
        // remainder passes the test below.
        const unsigned share = 1 + round % 4;
        // The second step extrudes the result of the first with a new selection, so walls get
        // selected as well.
        for (int step = 0; step < 2; ++step) {
            for (int i = 0; i < mesh->nbPolygons; ++i)
                mesh->polygons[i].flags = random() % 4 < share;
            // The flags were written directly, so the lists of selected polygons have to be
            // brought up to date before the extrusion.
            VN_meshUpdatePolygonLists(mesh.get());
            VN_meshDuplicatePolygonSelected(nullptr, mesh.get(), round % 3 != 0);
            ASSERT_EQ(VN_validMesh(mesh.get(), /*verbose=*/1), 1) << round;
            // Edges are numbered from 1, so the loop includes nbEdges.
            for (int e = 1; e <= mesh->nbEdges; ++e)
                ASSERT_FALSE(vn_meshEdge(mesh.get(), e).flags & VN_EDGE_BORDER) << round;
        }
    }
    MeshPtr cut(VN_bevelMesh(torus.get(), VN_identite, 0.05f, /*taggedOnly=*/0, VN_BEVEL_BY_DISTANCE));
    EXPECT_EQ(VN_validMesh(cut.get(), /*verbose=*/1), 1);
    EXPECT_EQ(cut->nbVertices - cut->nbEdges + cut->nbPolygons, 0); // as for every torus
}

TEST(MeshExtrude, SelectedPolygonsRiseTogetherOrEachByItself)
{
    for (const int connected : {0, 1}) {
        MeshPtr mesh = makeGrid(4, 4);
        for (const int i : {5, 6, 9, 10})
            mesh->polygons[i].flags = VN_POLYGON_SELECTED;
        VN_meshUpdate(mesh.get());
        mesh->polygonList->frame[3][0] = 77; // a frame that a tool has moved
        EXPECT_EQ(VN_meshDuplicatePolygonSelected(nullptr, mesh.get(), connected), 1);
        // Together, the four polygons form a block with 8 vertices and 8 edges around it; the
        // vertex in the middle needs no copy. Each by itself, they need 4 x 4 = 16 new vertices
        // and as many walls.
        EXPECT_EQ(mesh->nbVertices, 25 + (connected ? 8 : 16));
        EXPECT_EQ(mesh->nbPolygons, 16 + (connected ? 8 : 16));
        EXPECT_EQ(mesh->polygonList->frame[3][0], 77);
        EXPECT_EQ(VN_validMesh(mesh.get(), /*verbose=*/1), 1);
    }
}

TEST(MeshExtrude, SelectedPolygonsMoveInTheirOwnFrames)
{
    // The modes are global and are put back at the end. An ASSERT in between would return before
    // that, so this test uses only EXPECT.
    const VN_Manipulation former = VN_glbManip;
    VN_glbManip.rotateMode = VN_glbManip.translateMode = VN_MANIP_LCL;
    __VN_Model *model = VN_modelAllocate("grid");
    MeshPtr mesh = makeGrid(5, 1);
    // The first and the last of five polygons share no vertex, so each can move freely.
    mesh->polygons[0].flags = mesh->polygons[4].flags = VN_POLYGON_SELECTED;
    VN_meshUpdate(mesh.get());

    VN_meshTransformSelectedPolygons(mesh.get(), model, VN_POLYGON_SCALING, {2, 2, 2}, nullptr, VN_identite);
    // The centres lie at x = 0.5 and x = 4.5. Twice the size moves the outer vertices from 0 to
    // -0.5 and from 5 to 5.5.
    EXPECT_NEAR(mesh->vertices[0].position.x, -0.5f, 1e-5);
    EXPECT_NEAR(mesh->vertices[5].position.x, 5.5f, 1e-5);
    VN_meshTransformSelectedPolygons(mesh.get(), model, VN_POLYGON_ROTATION, {0, float(M_PI), 0}, nullptr,
                                     VN_identite);
    EXPECT_NEAR(mesh->vertices[0].position.x, 1.5f, 1e-5); // each polygon turns about its own centre
    EXPECT_NEAR(mesh->vertices[5].position.x, 3.5f, 1e-5);
    VN_meshTransformSelectedPolygons(mesh.get(), model, VN_POLYGON_TRANSLATION, {0, 3, 0}, nullptr,
                                     VN_identite);
    EXPECT_NEAR(mesh->vertices[0].position.z, 3, 1e-5); // along the normal
    EXPECT_EQ(VN_validMesh(mesh.get(), /*verbose=*/1), 1);
    VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
    VN_glbManip = former;
}

TEST(MeshExtrude, AlongAPathEachStepIsScaledAboutThePolygonsCentre)
{
    __VN_Model *model = VN_modelAllocate("cube");
    // The mesh is released from its pointer because it is handed to the model below, which is
    // disposed of at the end.
    VN_Mesh *mesh = makeBox({1, 1, 1}).release();
    mesh->polygons[1].flags = VN_POLYGON_SELECTED; // the top
    VN_meshUpdate(mesh);
    VN_modelAddDefinition(model, VN_MODELTYPE_MESH, mesh);

    VN_Spline *path = VN_splineAllocate();
    path->nbKey = 3;
    path->keys = VN_splineKeyAllocate(3);
    for (int i = 0; i < 3; ++i)
        path->keys[i].position = {0, 0, float(i)};
    __VN_RepetitionData steps = {0, {0.5f, 0.5f, 0.5f}, {0, 0, 0}, {0, 0, 0}};

    // A path upwards from the middle of the polygon, along the normal of its frame
    for (int i = 0; i < 3; ++i)
        path->keys[i].position = {0, float(i), 0};
    VN_meshExtrudePolOnSpline(mesh, model, path, VN_identite, &steps, /*atPolygons=*/1);
    EXPECT_EQ(mesh->nbPolygons, 6 + 8);
    EXPECT_EQ(VN_validMesh(mesh, /*verbose=*/1), 1);
    VN_Vector top;
    VN_meshPolygonCentroid(mesh, 1, &top);
    // Polygon 1 keeps its number and becomes the end of the extrusion: height 1 of the cube plus 2
    // of the path.
    EXPECT_LT(length(top - VN_Vector{0.5f, 0.5f, 3}), 1e-4f);
    float volume, surface;
    measure(mesh, &volume, &surface);
    // A frustum of height 1 holds a third of both end areas plus the root of their product. The
    // side shrinks from 1 to 0.5, so the areas are 1 and 0.25 and the root is 0.5.
    const float frustum = (1 + 0.5f + 0.25f) / 3;
    // The second frustum has half the width in both directions at the same height, hence a quarter
    // of the volume. In all that is about 1.729.
    EXPECT_NEAR(volume, 1 + frustum + frustum / 4, 1e-4);

    VN_splineDispose(&path);
    VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
}

TEST(MeshBevel, ACubeWithItsCornersCutIsClosedAndSmaller)
{
    MeshPtr cube = makeBox({1, 1, 1});
    VN_meshUpdate(cube.get());
    cube->vertices[7].flags = VN_VERTEX_TAGGED;
    std::vector<int32_t> numbers(8);
    // While this pointer is set, the bevel writes the new number of each old vertex there, or -1
    // if the vertex is gone. The array needs room for all 8 vertices, and the pointer must be
    // cleared before the array goes away.
    VN_gblIndex = numbers.data();
    MeshPtr one(VN_bevelMesh(cube.get(), VN_identite, 0.25f, /*taggedOnly=*/1, VN_BEVEL_BY_DISTANCE));
    VN_gblIndex = nullptr;
    EXPECT_EQ(one->nbPolygons, 10);
    // The cut removes one vertex and puts one on each of its three edges: 8 - 1 + 3 = 10.
    EXPECT_EQ(one->nbVertices, 10);
    EXPECT_EQ(numbers[6], 6);
    EXPECT_EQ(numbers[7], -1);
    EXPECT_EQ(VN_validMesh(one.get(), /*verbose=*/1), 1);

    MeshPtr all(VN_bevelMesh(cube.get(), VN_identite, 0.25f, /*taggedOnly=*/0, VN_BEVEL_BY_DISTANCE));
    // Each face, each edge and each corner of the cube gives one polygon, 26 in all.
    EXPECT_EQ(all->nbPolygons, 6 + 12 + 8);
    EXPECT_EQ(VN_validMesh(all.get(), /*verbose=*/1), 1);
    for (int e = 1; e <= all->nbEdges; ++e)
        ASSERT_FALSE(vn_meshEdge(all.get(), e).flags & VN_EDGE_BORDER); // the solid is closed
    float volume, surface;
    measure(all.get(), &volume, &surface);
    // The bevel removes twelve prisms along the edges, and at each of the eight corners five sixths of a small cube
    const double w = 0.25;
    // With w = 0.25 this is 1 - 0.1875 - 0.1042, or about 0.708.
    EXPECT_NEAR(volume, 1 - 12 * w * w / 2 * (1 - 2 * w) - 8 * (w * w * w - w * w * w / 6), 1e-4);

    // One less than the 26 polygons needed, so no mesh may come back.
    PolygonLimit limit(25);
    EXPECT_FALSE(VN_bevelMesh(cube.get(), VN_identite, 0.25f, /*taggedOnly=*/0, VN_BEVEL_BY_DISTANCE));
}

// The picture lies evenly on each face, so a position tells what must be shown there. Colours belong to the corners.
TEST(MeshBevel, PicturesAndColoursStayWhereTheyWere)
{
    // Both values are linear in the position, so interpolation along an edge or a face must
    // reproduce them. The terms in z make the picture vary in two directions on the side faces
    // too.
    const auto shown = [](const VN_Vector &p) { return std::pair(p.x + 0.5f * p.z, p.y - 0.25f * p.z); };
    // Gives each corner of the cube a bit of its own, chosen by the half in which the position
    // lies on each axis. For (1, 0, 1) the shift is 1 + 4 = 5, which gives 0x200. A cut of 0.25
    // keeps new vertices in the half of their old corner.
    const auto cornerAt = [](const VN_Vector &p) {
        return 0x10u << ((p.x > 0.5f) + 2 * (p.y > 0.5f) + 4 * (p.z > 0.5f));
    };
    MeshPtr cube = makeBox({1, 1, 1});
    VN_meshUpdate(cube.get());
    for (int i = 0; i < cube->nbPolygons; ++i)
        for (int k = 0; k < cube->polygons[i].nbNodes; ++k) {
            VN_Node &corner = cube->polygons[i].nodes[k];
            const VN_Vector &position = cube->vertices[corner.vertex].position;
            std::tie(corner.u, corner.v) = shown(position);
            corner.color = cornerAt(position);
        }
    for (const int i : {2, 7})
        cube->vertices[i].flags = VN_VERTEX_TAGGED;

    for (const int byDistance : {0, 1})
        for (const int taggedOnly : {0, 1}) {
            MeshPtr cut(
                VN_bevelMesh(cube.get(), VN_identite, byDistance ? 0.25f : 0.6f, taggedOnly, byDistance));
            // An untouched cube would pass all the checks below, so the bevel must have added
            // polygons.
            ASSERT_GT(cut->nbPolygons, 6);
            for (int i = 0; i < cut->nbPolygons; ++i)
                for (int k = 0; k < cut->polygons[i].nbNodes; ++k) {
                    const VN_Node &corner = cut->polygons[i].nodes[k];
                    const VN_Vector &position = cut->vertices[corner.vertex].position;
                    const auto [u, v] = shown(position);
                    ASSERT_NEAR(u, corner.u, 1e-5f) << i << ' ' << k;
                    ASSERT_NEAR(v, corner.v, 1e-5f) << i << ' ' << k;
                    ASSERT_EQ(cornerAt(position), corner.color) << i << ' ' << k;
                }
        }
}

TEST(MeshBevel, RoundingLeavesTheBorderWhereItIs)
{
    MeshPtr sheet = makeGrid(2, 2);
    VN_meshUpdate(sheet.get());
    MeshPtr same(VN_bevelMesh(sheet.get(), VN_identite, 1, /*taggedOnly=*/0, VN_BEVEL_BY_FACTOR));
    MeshPtr half(VN_bevelMesh(sheet.get(), VN_identite, 0.5f, /*taggedOnly=*/0, VN_BEVEL_BY_FACTOR));
    float volume, surface;
    measure(same.get(), &volume, &surface);
    // A factor of 1 leaves the area of the 2 x 2 sheet unchanged.
    EXPECT_NEAR(surface, 4, 1e-4);
    // The start values lie beyond the sheet, which spans 0 to 2, so the first vertex replaces
    // them.
    VN_Vector low = {9, 9, 9}, high = {-9, -9, -9};
    for (int i = 0; i < half->nbVertices; ++i) {
        low.x = std::min(low.x, half->vertices[i].position.x);
        high.y = std::max(high.y, half->vertices[i].position.y);
    }
    // The border must stay exactly in place, so these comparisons allow no tolerance.
    EXPECT_EQ(low.x, 0);
    EXPECT_EQ(high.y, 2);
}

TEST(MeshExtrude, ThePolygonsEndWhereThePathDoes)
{
    constexpr int steps = 400;
    for (const int atPolygons : {0, 1}) {
        __VN_Model *model = VN_modelAllocate("cube");
        VN_Mesh *mesh = makeBox().release();
        mesh->polygons[1].flags = VN_POLYGON_SELECTED; // the top
        VN_meshUpdate(mesh);
        VN_modelAddDefinition(model, VN_MODELTYPE_MESH, mesh);
        const VN_Vector size = {2, 2, 2}, turn = {0.3f, 0.5f, -0.2f}, position = {5, 1, -2};
        VN_modelSetState(model, &size, &turn, &position);
        VN_Vector top;
        VN_meshPolygonCentroid(mesh, 1, &top);
        // The centre is taken to world space, where the path is laid out. The state of the model
        // must be set before this, as gmat depends on it.
        VN_vectorMultiplyMatrix(&top, model->gmat, &top, 1);

        // A quarter of a circle in the world, which begins upwards at the top polygon
        VN_Spline *path = VN_splineAllocate();
        path->keys = VN_splineKeyAllocate(steps + 1);
        path->nbKey = steps + 1;
        for (int i = 0; i <= steps; ++i) {
            const float angle = float(M_PI) / 2 * float(i) / steps;
            // At angle 0 the offset is zero and the path heads along y; at the last key it is (10,
            // 10, 0).
            path->keys[i].position = top + VN_Vector{10 - 10 * std::cos(angle), 10 * std::sin(angle), 0};
        }
        const VN_Vector end = path->keys[steps].position;
        VN_meshExtrudePolOnSpline(mesh, model, path, VN_identite, nullptr, atPolygons);
        EXPECT_EQ(mesh->nbPolygons, 6 + 4 * steps);
        EXPECT_EQ(VN_validMesh(mesh, /*verbose=*/1), 1);
        VN_Vector reached;
        VN_meshPolygonCentroid(mesh, 1, &reached);
        VN_vectorMultiplyMatrix(&reached, model->gmat, &reached, 1);
        if (!atPolygons) {
            EXPECT_LT(length(reached - end), 1e-3f);
        } else { // the path is turned into the frame of the polygon, but keeps its length
            // Only the distance from start to end can be compared here, about 14.14 units, since
            // the direction depends on the frame of the polygon.
            EXPECT_NEAR(length(reached - top), length(end - top), 1e-3f);
        }
        VN_splineDispose(&path);
        VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
    }
}
