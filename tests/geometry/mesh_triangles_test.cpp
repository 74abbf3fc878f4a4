/*
 * Meshes are turned into triangles for rendering, and into meshes of triangles or of convex
 * polygons, and the results are compared with known counts, areas and corners. The render tests
 * mostly go through a small owner that calls VN_meshTriangles and frees its arrays. Corners share
 * a render vertex unless a hard edge, other texture coordinates, another colour or a texture parts
 * them, so the number of vertices tells which seams were seen. Other tests let the edges of a
 * loaded mesh wait, and expect the same triangles and normals as with edges. Random and damaged
 * polygons check that nothing is covered twice or left as a gap.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <random>
#include <set>
#include <stdlib.h>
#include <string.h>
#include <utility>

#include "core/geometry/mesh/mesh_edit.h"
#include "core/geometry/render_triangle.h"
#include "core/geometry/triangles.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/system/process.h"
#include "core/system/vector_operators.h"
#include "tests/geometry/sample_mesh.h"

namespace
{

// Holds the arrays that one call allocates, for as long as a test looks at them. The triangles
// point to the vertices, so both have to live equally long.
struct Rendered {
    int nbVertices = 0, nbTriangles = 0;
    VN_RVertex *vertices = nullptr;
    tn *triangles = nullptr;

    explicit Rendered(const MeshPtr &mesh, std::vector<__VN_Material *> materials = {},
                      __VN_LclMap *map = nullptr, int flat = 0)
    {
        // The 70000 comes back as the elemIndex of the triangles. It does not fit into 16 bits, so
        // a field that is too narrow would show.
        VN_meshTriangles(mesh.get(), mesh.get(), int(materials.size()),
                         materials.empty() ? nullptr : materials.data(), 70000, &nbVertices, &vertices,
                         &nbTriangles, &triangles, map, flat, /*poly=*/nullptr, /*node=*/nullptr);
        // No edge may keep its mark after the call, or a later pass over the edges would find it
        // already marked.
        for (int e = 1; e <= mesh->nbEdges; ++e)
            EXPECT_FALSE(vn_meshEdge(mesh.get(), e).flags & VN_EDGE_MARKED);
    }
    // A copy would hold the same pointers and free them a second time.
    Rendered(const Rendered &) = delete;
    ~Rendered()
    {
        free(vertices);
        free(triangles);
    }

    // The area along `towards`, each triangle with the sign of its own normal
    double area(const VN_Vector &towards) const
    {
        // Half the cross product of two sides is the area of a triangle, so `towards` must have
        // the length 1. A triangle that faces away counts as negative, and its overlap is not
        // mistaken for covered area.
        double sum = 0;
        for (const tn *t = triangles; t < triangles + nbTriangles; ++t)
            sum += dot(cross(t->vertex[1]->position - t->vertex[0]->position,
                             t->vertex[2]->position - t->vertex[0]->position),
                       towards) /
                   2;
        return sum;
    }
};

} // namespace

TEST(MeshTriangles, HardEdgesPartTheVerticesSmoothOnesDoNot)
{
    MeshPtr mesh = makeBox();
    for (int i = 0; i < 6; ++i)
        for (int k = 0; k < 4; ++k)
            mesh->polygons[i].nodes[k].u = 0.25f;
    VN_meshUpdate(mesh.get());

    // All edges of the box are hard, so each side has vertices of its own: 6 * 4 = 24, and two
    // triangles per side make 12.
    const Rendered hard(mesh);
    EXPECT_EQ(hard.nbVertices, 24);
    EXPECT_EQ(hard.nbTriangles, 12);
    // The coordinate u is turned round on the way: 0.25 comes out as 0.75.
    EXPECT_EQ(hard.vertices[0].u, 0.75f);
    EXPECT_EQ(hard.vertices[0].color, 0xB2B2B2u);
    EXPECT_EQ(hard.triangles[11].elemIndex, 70000);
    // Within one side nothing is smoothed, so the three normals of a triangle must be exactly
    // equal.
    for (int i = 0; i < 12; ++i)
        for (const VN_RVertex *vertex : hard.triangles[i].vertex)
            EXPECT_EQ(length(vertex->normal - hard.triangles[i].vertex[0]->normal), 0);

    // The sides of a box meet at a right angle, whose cosine is 0. With the limit at -0.5 that is
    // no crease any more. The hard edges are determined before the normals, because the normals
    // are averaged across smooth edges only.
    mesh->creaseCos = -0.5f;
    VN_meshComputeHardEdge(mesh.get(), VN_MESH_ALL);
    VN_meshComputesVertexNormal(mesh.get(), VN_MESH_ALL);
    // Three sides now share each corner of the box, which leaves 8 vertices.
    EXPECT_EQ(Rendered(mesh).nbVertices, 8);
    // Flat output parts the vertices again but takes the normals as they are. The mean of three
    // sides at right angles has components of 1 / sqrt(3).
    const Rendered flat(mesh, {}, nullptr, /*flat=*/1);
    EXPECT_EQ(flat.nbVertices, 24);
    EXPECT_NEAR(std::fabs(flat.vertices[0].normal.x), std::sqrt(1 / 3.0), 1e-6); // still that of the corner
    // With this flag the normals come from the polygons, so the first one is parallel to an axis.
    mesh->flags |= VN_MESH_FACETED;
    EXPECT_EQ(length(cross(Rendered(mesh).vertices[0].normal, VN_zAxis)), 0); // that of the polygon
}

TEST(MeshTriangles, SeamsPartTheVertices)
{
    __VN_Material plain = {}, textured = {};
    __VN_LclMap map = {};
    textured.texture2D = &map;
    // The function is reached through a global pointer. The former one is kept and put back at the
    // end, and the checks in between are of the kind that does not leave the test early.
    const auto formerHook =
        std::exchange(vn_hasOwnTexture, [](const __VN_Material *material, const __VN_LclMap *own) {
            return material->texture2D && material->texture2D != own; // as the scene does
        });
    // Two squares share two of their vertices. Without a seam there are 6 vertices, and with one
    // the shared two are doubled, which makes 8. A difference of 0.0005 in u is still taken as
    // equal, and one of 0.002 is not.
    const struct {
        float u;
        uint32_t color;
        int16_t material;
        __VN_LclMap *modelMap;
        // A material parts the vertices only if it has a texture other than that of the model.
        // Number 9 is beyond the three materials and counts as one without a texture.
        int vertices;
        const char *what;
    } cases[] = {
        {0.0005f, 0xB2B2B2, 0, nullptr, 6, "nearly the same coordinates"},
        {0.002f, 0xB2B2B2, 0, nullptr, 8, "other coordinates"},
        {0, 0xB2B2B3, 0, nullptr, 8, "another colour"},
        {0, 0xB2B2B2, 1, nullptr, 8, "a material with a texture"},
        {0, 0xB2B2B2, 1, &map, 6, "a material with the model's texture"},
        {0, 0xB2B2B2, 2, nullptr, 6, "a material without"},
        {0, 0xB2B2B2, 9, nullptr, 6, "no such material"},
    };
    for (const auto &[u, color, material, modelMap, vertices, what] : cases) {
        MeshPtr mesh = makeGrid(2, /*rows=*/1);
        VN_meshUpdate(mesh.get());
        // Only the right square is changed, so the common edge is the one place where a seam can
        // arise.
        for (int k = 0; k < 4; ++k) {
            mesh->polygons[1].nodes[k].u = u;
            mesh->polygons[1].nodes[k].color = color;
        }
        mesh->polygons[1].material = material;
        const Rendered rendered(mesh, {&plain, &textured, &plain}, modelMap);
        EXPECT_EQ(rendered.nbVertices, vertices) << what;
        // Triangle 3 is the last of four and belongs to the right square. A material number that
        // does not exist must still give a material, the plain one.
        EXPECT_EQ(rendered.triangles[3].material, material == 1 ? &textured : &plain) << what;
    }
    vn_hasOwnTexture = formerHook;
}

// A smooth mesh can be rendered without edges. The triangles must be the same as with edges, even for a mesh with
// faults.
TEST(MeshTriangles, AreTheSameWithoutEdges)
{
    // Each entry spoils a sound mesh in one way. `isSmooth` tells whether the mesh can then be
    // rendered while its edges wait, or needs them first.
    const struct {
        void (*spoil)(VN_Mesh *);
        bool isSmooth;
        const char *what;
    } cases[] = {
        {[](VN_Mesh *) {}, true, "smooth, with a border"},
        {[](VN_Mesh *mesh) { mesh->polygons[40].nodes[1].u = 0.0005f; }, false,
         "nearly the same coordinates"},
        {[](VN_Mesh *mesh) { vn_meshEdge(mesh, 50).flags |= VN_EDGE_HARD_BY_HAND; }, false,
         "an edge made hard by hand"},
        {[](VN_Mesh *mesh) {
             // Polygon 7 gets the corners of polygon 8, so both run their edges the same way. The
             // links are then made anew, since the old ones describe the former corners.
             const VN_Node *other = mesh->polygons[8].nodes;
             for (int k = 0; k < 4; ++k)
                 mesh->polygons[7].nodes[k].vertex = other[k].vertex;
             vn_meshFreeLinks(mesh);
             VN_meshUpdateNodes(mesh, VN_KEEP_CORNER_NORMALS);
         },
         false, "two polygons at one place"},
    };
    for (const auto &[spoil, isSmooth, what] : cases) {
        MeshPtr mesh = makeGrid(9, 9);
        // The uneven heights give the vertices different normals, so a mixed-up corner shows in
        // the comparison.
        for (int i = 0; i < mesh->nbVertices; ++i)
            mesh->vertices[i].position.z = 0.1f * float(i % 7);
        VN_meshUpdate(mesh.get());
        spoil(mesh.get());

        // Asking for the render vertices of each corner makes the function use the edges, which alone tell them.
        int nbVertices, nbTriangles;
        VN_RVertex *vertices;
        tn *triangles;
        VN_NodeRVertex **corners;
        VN_meshTriangles(mesh.get(), mesh.get(), /*nMat=*/0, nullptr, 70000, &nbVertices, &vertices,
                         &nbTriangles, &triangles, nullptr, /*flat=*/0, /*poly=*/nullptr, &corners);

        // The copy is made before reset deletes the old mesh. The triangles from the first call
        // stay usable, because they point into an array of their own.
        mesh.reset(VN_meshCopy(mesh.get())); // puts all corners into one block of memory, as a load does
        // The edges are noted as a file would hold them, before the links are thrown away. Their
        // flags matter most, as a hand-made hard edge cannot be found from the polygons.
        vn_StoredEdges stored;
        for (int e = 1; e <= mesh->nbEdges; ++e) {
            const VN_Edge &edge = vn_meshEdge(mesh.get(), e);
            stored.push_back({edge.vertex1, edge.vertex2, edge.flags});
        }
        vn_meshFreeLinks(mesh.get());
        // With `canWait` the edges are only stored, and get linked when something asks for them.
        vn_meshLinkAsStored(mesh.get(), stored, /*canWait=*/true);
        const Rendered rendered(mesh);
        // Rendering must leave the edges of the smooth mesh waiting, and must have linked them for
        // each of the others.
        EXPECT_EQ(isSmooth, mesh->edges == nullptr) << what;
        EXPECT_EQ(nbVertices, rendered.nbVertices) << what;
        ASSERT_EQ(nbTriangles, rendered.nbTriangles) << what;
        // Triangles are compared at the same index and vertices byte by byte, so the order has to
        // agree as well as the values.
        for (int i = 0; i < nbTriangles; ++i)
            for (int k = 0; k < 3; ++k)
                EXPECT_EQ(0,
                          memcmp(triangles[i].vertex[k], rendered.triangles[i].vertex[k], sizeof *vertices))
                    << what << ", triangle " << i;

        // Each corner has its own list, each polygon its row of corners, and the mesh the table of
        // rows. They are freed from the inside out, since the outer ones lead to the inner.
        for (int i = 0; i < mesh->nbPolygons; ++i) {
            for (int k = 0; k < mesh->polygons[i].nbNodes; ++k)
                free(corners[i][k].rvertex);
            free(corners[i]);
        }
        free(corners);
        free(vertices);
        free(triangles);
    }
}

// Computing outdated normals needs the edges, which are only linked now, and may have been stored in any order.
TEST(MeshTriangles, NormalsThatWaitComeWithEdgesThatWait)
{
    MeshPtr linked = makeGrid(9, 9);
    for (int i = 0; i < linked->nbVertices; ++i)
        linked->vertices[i].position.z = 0.1f * float(i % 7);
    VN_meshUpdate(linked.get());
    const MeshPtr mesh(VN_meshCopy(linked.get()));
    vn_StoredEdges stored;
    // The edges are stored from last to first and marked as modified, so that neither their place
    // in the list nor an old state can be relied on.
    for (int e = mesh->nbEdges; e >= 1; --e) {
        const VN_Edge &edge = vn_meshEdge(mesh.get(), e);
        stored.push_back({edge.vertex1, edge.vertex2, uint16_t(edge.flags | VN_EDGE_MODIFIED)});
    }
    vn_meshFreeLinks(mesh.get());
    vn_meshLinkAsStored(mesh.get(), stored, /*canWait=*/true);

    int nbVertices = 0, nbTriangles = 0;
    VN_RVertex *vertices = nullptr;
    tn *triangles = nullptr;
    // Two renewals in a row, as in two frames, must still leave the edges waiting. The checks
    // below make sure that the mesh is in this state before its normals are asked for.
    for (int frame = 0; frame < 2; ++frame)
        vn_meshRenewTriangles(mesh.get(), mesh.get(), /*nMat=*/0, nullptr, 70000, &nbVertices, &vertices,
                              &nbTriangles, &triangles, nullptr);
    ASSERT_FALSE(mesh->edges);
    ASSERT_TRUE(mesh->made);

    vn_meshPostponeNormals(mesh.get());
    VN_meshComputesVertexNormal(mesh.get(), VN_MESH_ALL);
    // The global switch is on for this one call only, so the request for normals below and later
    // tests run without it.
    VN_standaloneRenderer = 1;
    vn_meshResumeNormals(mesh.get());
    VN_standaloneRenderer = 0;
    vn_meshNeedCornerNormals(mesh.get());
    // A difference of exactly 0 is demanded: the same normals must result whether the edges were
    // there from the start or came late and in another order.
    for (int i = 0; i < mesh->nbPolygons; ++i)
        for (int k = 0; k < 4; ++k)
            EXPECT_EQ(0, length(mesh->polygons[i].nodes[k].normal - linked->polygons[i].nodes[k].normal));
    free(vertices);
    free(triangles);
}

// Concave polygons, some with a hole, in any position, size and orientation. The triangles must cover exactly the
// polygon.
TEST(MeshTriangles, PolygonsAreCoveredOnceWhateverTheirPlaceAndSize)
{
    std::mt19937 random(11);
    std::uniform_real_distribution<float> unit(0, 1);
    for (int round = 0; round < 200; ++round) {
        // The exponent runs from -2 to 3, which gives sizes from 0.01 to 1000. The place is up to
        // 50 sizes away on each axis, so rounding errors grow along with the polygon.
        const float size = std::pow(10.0f, float(round % 6) - 2);
        const VN_Vector angles = {unit(random) * 6, unit(random) * 6, unit(random) * 6};
        const VN_Vector position = VN_Vector{unit(random), unit(random), unit(random)} * size * 50;
        const VN_Vector scaling = {size, size, size};
        float matrix[4][4];
        VN_matrixScalRotTrans(&scaling, &angles, &position, matrix);

        std::vector<VN_Vector> positions;
        std::vector<int> polygon;
        // A corner is given in the plane by angle and radius, and then put into space by the
        // matrix. Its number is noted before the position is added, when it equals the length of
        // the list.
        const auto add = [&](double angle, double radius) {
            VN_Vector p = {float(radius * std::cos(angle)), float(radius * std::sin(angle)), 0};
            VN_vectorMultiplyMatrix(&p, matrix, &p, 1);
            polygon.push_back(int(positions.size()));
            positions.push_back(p);
        };
        // The corners are 15 degrees apart. Odd ones have the radius 1 and even ones 0.5 to 0.7,
        // which makes every second corner an inward one.
        for (int i = 0; i < 24; ++i)
            add(i * M_PI / 12, i % 2 ? 1 : 0.5 + 0.2 * unit(random));
        if (round % 2) {
            polygon.push_back(-1);
            // The negative angle makes the hole run the opposite way to the contour. Its radius
            // stays below 0.4 and that of the contour above 0.5, so they cannot touch.
            for (int i = 0; i < 7; ++i)
                add(-i * 2 * M_PI / 7, 0.2 + 0.2 * unit(random));
        }
        MeshPtr mesh = makeMesh(positions, {polygon});
        VN_meshUpdate(mesh.get());

        const Rendered rendered(mesh);
        float volume, surface;
        VN_meshComputesVolumeSurface(mesh.get(), &volume, &surface);
        // The number that is predicted from the polygon alone must be the number that is really
        // made.
        EXPECT_EQ(rendered.nbTriangles, VN_meshNbTriangles(mesh.get()));
        // The tolerance is relative, 0.2% of the surface, because the sizes differ by a factor of
        // 100000.
        EXPECT_NEAR(rendered.area(mesh->polygons[0].normal), surface, surface * 2e-3) << size;
        for (int i = 0; i < rendered.nbTriangles; ++i) {
            const tn &t = rendered.triangles[i];
            const float signedArea = dot(cross(t.vertex[1]->position - t.vertex[0]->position,
                                               t.vertex[2]->position - t.vertex[0]->position),
                                         mesh->polygons[0].normal);
            // The sum alone is not enough, as a triangle that is turned over could offset one that
            // covers too much. None may face backwards by more than a trace, measured here as
            // twice its area.
            EXPECT_GT(signedArea, -surface * 1e-3) << size;
        }
    }
}

TEST(MeshTriangles, DamagedPolygonsLeaveNoGapsAmongTheOthers)
{
    // More polygons than one thread triangulates at a time, some of them without triangles
    MeshPtr mesh = makeGrid(80, 80);
    int count = 0;
    // Three kinds of damage: a single corner, a vertex far beyond the 81 * 81 = 6561 that exist,
    // and a corner that repeats its neighbour. Only the polygons without damage are counted.
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        VN_Polygon &polygon = mesh->polygons[i];
        if (i % 7 == 0)
            polygon.nbNodes = 1;
        else if (i % 11 == 0)
            polygon.nodes[2].vertex = 1000000;
        else if (i % 13 == 0)
            polygon.nodes[2].vertex = polygon.nodes[1].vertex;
        else
            ++count;
    }
    VN_meshUpdate(mesh.get());

    int nbVertices, nbTriangles;
    VN_RVertex *vertices;
    tn *triangles;
    VN_PolyTriangles *polygons;
    VN_NodeRVertex **corners;
    VN_meshTriangles(mesh.get(), mesh.get(), /*nMat=*/0, nullptr, 0, &nbVertices, &vertices, &nbTriangles,
                     &triangles, nullptr, /*flat=*/1, &polygons, &corners);

    std::set<const tn *> chain;
    for (const tn *t = triangles; t < triangles + nbTriangles; ++t) {
        // The triangles have to lie close together in the array, also where a damaged polygon gave
        // none. A place that was kept free for it would have no vertices.
        EXPECT_NE(nullptr, t->vertex[2]) << "a gap";
        chain.insert(t);
    }
    // A sound square gives two triangles. The number can be higher, since a square with a repeated
    // corner is still a triangle.
    EXPECT_GE(nbTriangles, 2 * count);

    size_t listed = 0;
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        for (int k = 0; k < polygons[i].nbTriangles; ++k)
            if (const tn *triangle = polygons[i].triangles[k]) {
                // Adds up the triangles that the polygons name and that are really in the array.
                // At the end there must be as many as the array has, so none is left without a
                // polygon.
                listed += chain.count(triangle);
                EXPECT_EQ(triangle->vertex[0]->position.y, std::floor(triangle->vertex[0]->position.y));
                // Polygon i lies in column i % 80, so its vertices have that x or one more. A
                // triangle that was assigned to a distant polygon would fail.
                EXPECT_LE(std::fabs(triangle->vertex[0]->position.x - float(i % 80)), 1);
            }
        for (int k = 0; k < mesh->polygons[i].nbNodes; ++k) {
            const VN_NodeRVertex &corner = corners[i][k];
            // The position is looked up inside this loop because a corner may name vertex 1000000.
            // Such a corner has no render vertices, so the loop does not run for it.
            for (int n = 0; n < corner.nbRVertex; ++n) {
                const VN_Vector &position = mesh->vertices[mesh->polygons[i].nodes[k].vertex].position;
                EXPECT_EQ(length(corner.rvertex[n]->position - position), 0);
            }
            free(corner.rvertex);
        }
        free(polygons[i].triangles);
        free(corners[i]);
    }
    EXPECT_EQ(listed, chain.size());
    free(polygons);
    free(corners);
    free(vertices);
    free(triangles);
}

// ---- Meshes of triangles, and of convex polygons

TEST(MeshTriangulate, CornersAndOldEdgesKeepWhatTheyHad)
{
    MeshPtr mesh = makeMesh(
        {{0, 0, 0}, {3, 0, 0}, {3, 3, 0}, {0, 3, 0}, {1, 1, 0}, {1, 2, 0}, {2, 2, 0}, {2, 1, 0}, {5, 1, 0}},
        {{0, 1, 2, 3, -1, 4, 5, 6, 7}, {1, 8, 2}});
    for (int k = 0; k < 9; ++k)
        mesh->polygons[0].nodes[k].u = float(mesh->polygons[0].nodes[k].vertex);
    mesh->polygons[0].material = 3;
    VN_meshUpdate(mesh.get());
    const int shared = vn_meshFindEdge(mesh.get(), 1, 2);
    vn_meshEdge(mesh.get(), shared).flags |= VN_EDGE_IS_HARD;
    const int nbEdges = mesh->nbEdges;

    // The ring has 8 corners and one hole, which gives 8 + 2 - 2 = 8 triangles. With the triangle
    // beside it that makes 9 polygons.
    EXPECT_EQ(VN_meshTriangulate(mesh.get()), 1);
    EXPECT_EQ(mesh->nbPolygons, 9);
    EXPECT_EQ(VN_validMesh(mesh.get(), /*verbose=*/1), 1);
    int hidden = 0;
    for (int e = 1; e <= mesh->nbEdges; ++e)
        hidden += (vn_meshEdge(mesh.get(), e).flags & VN_EDGE_HIDDEN) != 0;
    // The 10 edges from before stay visible, and only the cuts through the ring are hidden.
    EXPECT_EQ(hidden, mesh->nbEdges - nbEdges);
    // The edge is looked up again, since its number may have changed. It must be hard as before,
    // neither hidden nor with any other of these flags.
    EXPECT_EQ(vn_meshEdge(mesh.get(), vn_meshFindEdge(mesh.get(), 1, 2)).flags &
                  (VN_EDGE_HIDDEN | VN_EDGE_HARD_BY_HAND | VN_EDGE_HARD),
              VN_EDGE_IS_HARD);
    // The pieces of the ring take its place at the front, and the polygon after it moves up to
    // number 8.
    for (int i = 0; i < 8; ++i)
        for (int k = 0; k < 3; ++k) {
            EXPECT_EQ(mesh->polygons[i].nodes[k].u, float(mesh->polygons[i].nodes[k].vertex));
            EXPECT_EQ(mesh->polygons[i].material, 3);
        }
    EXPECT_EQ(mesh->polygons[8].nodes[1].vertex, 8);

    MeshPtr damaged =
        makeMesh({{0, 0, 0}, {3, 0, 0}, {3, 3, 0}, {0, 3, 0}, {5, 1, 0}, {9, 9, 0}, {8, 9, 0}, {9, 8, 0}},
                 {{1, 4, 2}, {0, 1, 2, 3, -1, 5, 6, 7}, {0, 1}});
    VN_meshUpdate(damaged.get());
    EXPECT_EQ(VN_meshTriangulate(damaged.get()), 0); // the hole lies outside the polygon
    // The ring with the stray hole and the polygon with two corners are dropped. The result 0
    // tells of the failure, but the sound triangle is kept.
    EXPECT_EQ(damaged->nbPolygons, 1);
}

TEST(MeshConvex, AnLBecomesTwoQuadrilaterals)
{
    MeshPtr mesh =
        makeMesh({{0, 0, 0}, {2, 0, 0}, {2, 1, 0}, {1, 1, 0}, {1, 2, 0}, {0, 2, 0}}, {{0, 1, 2, 3, 4, 5}});
    VN_meshUpdate(mesh.get());
    MeshPtr convex(makeConvexMesh(mesh.get()));
    ASSERT_EQ(convex->nbPolygons, 2);
    // Vertex 3 is the one inward corner. A single cut from there to vertex 0 splits its angle into
    // two that are both below 180 degrees.
    const int expected[2][4] = {{0, 1, 2, 3}, {3, 4, 5, 0}};
    for (int i = 0; i < 2; ++i)
        for (int k = 0; k < 4; ++k)
            EXPECT_EQ(convex->polygons[i].nodes[k].vertex, expected[i][k]);
}

TEST(MeshConvex, StarsWithHolesComeOutConvexAndWhole)
{
    std::mt19937 random(5);
    std::uniform_real_distribution<float> radius(2, 6);
    for (int round = 0; round < 60; ++round) {
        std::vector<VN_Vector> positions;
        std::vector<int> polygon;
        // The number of corners grows from 5 to 64 with the rounds, at even angles but random
        // distances from 2 to 6, so inward corners arise in any order.
        for (int i = 0; i < 5 + round; ++i) {
            const float angle = float(i) * 6.2831853f / float(5 + round), r = radius(random);
            polygon.push_back(i);
            positions.push_back({r * std::cos(angle), r * std::sin(angle), 0});
        }
        if (round % 2) {
            polygon.push_back(-1);
            // The hole runs clockwise against the contour. Its corners are 0.5 from the middle,
            // well inside the smallest star.
            for (const VN_Vector &p : {VN_Vector{0, 0.5f, 0}, {0.5f, 0, 0}, {0, -0.5f, 0}, {-0.5f, 0, 0}}) {
                polygon.push_back(int(positions.size()));
                positions.push_back(p);
            }
        }
        MeshPtr mesh = makeMesh(positions, {polygon});
        VN_meshUpdate(mesh.get());
        MeshPtr convex(makeConvexMesh(mesh.get()));
        EXPECT_EQ(VN_validMesh(convex.get(), /*verbose=*/1), 1);

        float volume, surface, wanted;
        VN_meshComputesVolumeSurface(mesh.get(), &volume, &wanted);
        VN_meshComputesVolumeSurface(convex.get(), &volume, &surface);
        // Equal surfaces show that the pieces leave nothing out and do not cover anything twice.
        EXPECT_NEAR(surface, wanted, 1e-3) << round;
        for (int i = 0; i < convex->nbPolygons; ++i) {
            const VN_Polygon &piece = convex->polygons[i];
            for (int k = 0; k < piece.nbNodes; ++k) {
                const auto corner = [&](int n) {
                    return convex->vertices[piece.nodes[(k + n) % piece.nbNodes].vertex].position;
                };
                // Each corner has to turn left, also where the index wraps round at the end. The
                // result must be above 0, so a corner on a straight line is not accepted either.
                EXPECT_GT(cross(corner(1) - corner(0), corner(2) - corner(1)).z, 0);
            }
        }
    }
}
