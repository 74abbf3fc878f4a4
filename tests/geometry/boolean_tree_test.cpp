/*
 * Exercises the boolean code at two levels: single faces cut by one plane, and whole spheres
 * united through VN_computeBoolean. The face tests open a vn_BoolRun first, turn a mesh into a
 * linked list of csg_face records, split one of them with a plane from makePlane and count the
 * nodes of the pieces. The sphere tests go through unite, which builds the setup and hands the
 * result to a MeshPtr, and then compare the resulting mesh with its input or with a result
 * computed on a single thread.
 */
#include <gtest/gtest.h>

#include <thread>

#include "core/database/reldata.h"
#include "core/geometry/boolean.h"
#include "core/geometry/boolean/tree.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/geometry/primitive.h"
#include "tests/geometry/sample_mesh.h"

static int nbNodes(const csg_face *face)
{
    int count = 0;
    vn_eachNode(face, [&](const edge_list *) { ++count; });
    return count;
}

// The distance is multiplied by vn_bool.scale while the normal stays as given, so callers pass d
// in mesh units and create their vn_BoolRun before calling this. The front is the side where ax +
// by + cz + d is positive: (1, 0, 0, -0.5) puts x > 0.5 in front.
static bsp_tree *makePlane(double a, double b, double c, double d)
{
    auto *node = vn_newRecord<bsp_tree>();
    const double plane[] = {a, b, c, d * vn_bool.scale};
    std::copy(plane, plane + 4, node->plane);
    return node;
}

static std::vector<csg_face *> facesOf(const MeshPtr &mesh)
{
    VN_meshUpdate(mesh.get());
    // The vector keeps the list order, so a test can still reach a face by index after the list
    // has been relinked.
    std::vector<csg_face *> faces;
    for (csg_face *face = vn_generateFaceList(mesh.get()); face; face = face->next)
        faces.push_back(face);
    return faces;
}

// When a face is cut, its neighbours get the new vertices at once, and lose them again when the pieces are joined.
TEST(BooleanTree, ACutGoesThroughTheNeighboursEdgesToo)
{
    const vn_BoolRun run(1);
    std::vector<csg_face *> faces = facesOf(makeBox({1, 1, 1}));
    csg_face *list = faces[0], *front, *back;
    vn_unlinkFace(list, faces[0]); // the face at z = 0
    vn_splitFace(makePlane(1, 0, 0, -0.5), faces[0], &front, &back);
    ASSERT_TRUE(front && back && !front->next && !back->next);
    EXPECT_EQ(nbNodes(front), 4);
    EXPECT_GT(front->bbMin[0], 0);
    EXPECT_EQ(back->bbMin[0], 0);
    // The cut at x = 0.5 ends on two opposite edges of the face. The neighbour across each of
    // these goes from 4 nodes to 5, and the other three keep 4.
    int nbPentagons = 0;
    for (int i = 1; i < 6; ++i)
        nbPentagons += nbNodes(faces[size_t(i)]) == 5;
    EXPECT_EQ(nbPentagons, 2);

    // The unlinked face was the head, so the remaining list begins at faces[1]. Both pieces must
    // be back in it before the faces are cleaned up, or there would be nothing to join into the
    // sixth quad.
    list = faces[1];
    vn_pushFace(list, front);
    vn_pushFace(list, back);
    vn_cleanUpFaces(&list);
    vn_cleanUpEdges(&list);
    int count = 0;
    for (const csg_face *face = list; face; face = face->next, ++count)
        EXPECT_EQ(nbNodes(face), 4);
    EXPECT_EQ(count, 6);
}

TEST(BooleanTree, AHoleGoesWithThePieceAroundIt)
{
    struct {
        double x;        // of the plane
        int front, back; // numbers of nodes
    } const cases[] = {{5, 4, 8}, {0.5, 8, 4}, {1.5, 8, 8}};
    // The hole spans x = 1 to 2, and its nodes count with those of the piece that holds it, 4 + 4
    // = 8. At x = 1.5 the plane opens the hole, which leaves two C shapes of 8 nodes each.
    for (const auto &c : cases) {
        const vn_BoolRun run(9);
        csg_face *front, *back,
            *face = facesOf(makeMesh(
                {{0, 0, 0}, {9, 0, 0}, {9, 3, 0}, {0, 3, 0}, {1, 1, 0}, {1, 2, 0}, {2, 2, 0}, {2, 1, 0}},
                {{0, 1, 2, 3, -1, 4, 5, 6, 7}}))[0];
        vn_splitFace(makePlane(1, 0, 0, -c.x), face, &front, &back);
        ASSERT_TRUE(front && back && !front->next && !back->next) << c.x;
        EXPECT_EQ(nbNodes(front), c.front) << c.x;
        EXPECT_EQ(nbNodes(back), c.back) << c.x;
    }
}

static MeshPtr unite(VN_Mesh *first, VN_Mesh *second, float x)
{
    VN_BoolSetup setup = {};
    setup.operation = VN_BOOLEAN_UNION;
    setup.materialLimit = INT16_MAX;
    for (int i = 0; i < 4; ++i)
        setup.matrix[i][i] = setup.normalMatrix[i][i] = 1;
    // The translation is in the fourth row. It sets the solids x apart along the x axis.
    setup.matrix[3][0] = x;
    VN_Mesh *result, *other;
    VN_computeBoolean(&setup, first, second, &result, &other);
    return MeshPtr(result);
}

// Booleans divide space, and with it also polygons that the other solid doesn't touch. These must be joined again.
TEST(BooleanTree, PolygonsAwayFromTheCutStayAsTheyAre)
{
    const MeshPtr first(VN_meshSphere(1, 60, 90)), second(VN_meshSphere(1, 60, 90));
    // Edge references carry a sign, hence abs, and edges are numbered from 1. If this edge came
    // out in several pieces, more than one flagged edge would be found below.
    vn_meshEdge(first.get(), abs(first->polygons[7].nodes[0].edge)).flags |= VN_EDGE_SELECTED;
    const MeshPtr sum = unite(first.get(), second.get(), 1);
    ASSERT_TRUE(sum);
    int marked = 0;
    for (int e = 1; e <= sum->nbEdges; ++e)
        marked += vn_meshEdge(sum.get(), e).flags & VN_EDGE_SELECTED;
    EXPECT_EQ(marked, 1);
    EXPECT_EQ(openEdges(sum.get()), 0);
    int nbFound = 0, nbAway = 0;
    const auto corner = [](const VN_Mesh *mesh, int polygon, int k) {
        return mesh->vertices[mesh->polygons[polygon].nodes[k].vertex].position;
    };
    for (int i = 0; i < first->nbPolygons; ++i)
        nbAway += corner(first.get(), i, 0).x < 0.4f;
    // Both meshes are walked in step and next never goes back, so the polygons must also keep
    // their order. One missing polygon uses up the rest of the sum and nbFound falls short.
    // Corners may start at another node, but their coordinates must match exactly.
    for (int i = 0, next = 0; i < first->nbPolygons && next < sum->nbPolygons; ++i) {
        const VN_Polygon &polygon = first->polygons[i];
        if (!(corner(first.get(), i, 0).x < 0.4f))
            continue;
        for (bool found = false; !found && next < sum->nbPolygons; ++next) {
            found = sum->polygons[next].nbNodes == polygon.nbNodes;
            for (int k = 0; found && k < polygon.nbNodes; ++k) {
                bool hasCorner = false;
                for (int j = 0; j < polygon.nbNodes; ++j) {
                    const VN_Vector a = corner(first.get(), i, k), b = corner(sum.get(), next, j);
                    hasCorner |= a.x == b.x && a.y == b.y && a.z == b.z;
                }
                found = hasCorner;
            }
            nbFound += found;
        }
    }
    EXPECT_EQ(nbFound, nbAway);
}

TEST(BooleanTree, SeveralThreadsUniteAtOnce)
{
    const MeshPtr alone =
        unite(MeshPtr(VN_meshSphere(1, 20, 30)).get(), MeshPtr(VN_meshSphere(1, 20, 30)).get(), 1);
    std::vector<MeshPtr> results(4);
    {
        // The jthreads join at the end of this block, so all results are complete before they are
        // read. Each thread writes only its own element, and the vector isn't resized meanwhile.
        std::vector<std::jthread> threads;
        for (MeshPtr &result : results)
            threads.emplace_back([&] {
                for (int i = 0; i < 5; ++i)
                    result = unite(MeshPtr(VN_meshSphere(1, 20, 30)).get(),
                                   MeshPtr(VN_meshSphere(1, 20, 30)).get(), 1);
            });
    }
    for (const MeshPtr &result : results) {
        ASSERT_TRUE(result);
        EXPECT_EQ(result->nbPolygons, alone->nbPolygons);
        EXPECT_EQ(result->nbVertices, alone->nbVertices);
    }
}
