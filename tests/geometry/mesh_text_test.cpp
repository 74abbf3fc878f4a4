/*
 * Mesh text is tested in both directions: literal blocks are parsed through an in-memory stream
 * into a mesh, and a mesh is dumped into a memory buffer that is compared as text. The parsing
 * tests cover sound blocks and damaged ones, and look at the mesh that results. The dump test
 * builds its mesh from positions and corners, so it does not depend on the parser.
 */
#include <gtest/gtest.h>

#include <string.h>
#include <string>

#include "core/geometry/mesh/mesh_edit.h"
#include "core/system/alloc.h"
#include "tests/geometry/sample_mesh.h"

static MeshPtr read(const char *text)
{
    // fmemopen wants a non-const pointer, but a stream opened with "r" does not write to its
    // buffer, so a literal can be passed.
    FILE *file = fmemopen(const_cast<char *>(text), strlen(text), "r");
    MeshPtr mesh(meshRead(file));
    fclose(file);
    return mesh;
}

TEST(MeshText, ABlockIsReadWithItsHolesAndHardEdges)
{
    MeshPtr mesh = read("\"frame\" { vertices 6\n"
                        "0 0 0 0  1 9 0 0  2 0 9 0\n3 1 1 0  4 1 2 0  5 2 1 0\n"
                        "polygons 2\n\n 0 1 2 -1 3 4 5 \n 3 5 4\n"
                        "hard_edges 2 4 3 0 5 }");
    EXPECT_EQ(mesh->nbPolygons, 2);
    EXPECT_EQ(mesh->polygons[0].nbNodes, 7);
    EXPECT_EQ(VN_validMesh(mesh.get(), /*verbose=*/1), 1);
    // The block lists the pair 4 3, found here from 3 to 4. Its other pair, 0 5, joins no edge of
    // either polygon and must not upset the reading.
    EXPECT_TRUE(vn_meshEdge(mesh.get(), vn_meshFindEdge(mesh.get(), 3, 4)).flags & VN_EDGE_HARD_BY_HAND);
    EXPECT_EQ(mesh->polygons[0].nodes[0].normal.z, 1);

    // Each vertex has eight numbers here: index, position, normal and flags. Vertex 2 thus lies at
    // 0 1 0 and has the flags 33.
    mesh = read(
        "\"flagged\" { VERTICES 3 0 0 0 0 0 0 1 1 1 1 0 0 0 0 1 0 2 0 1 0 0 0 1 33 polygons 1\n0 1 2\n}");
    EXPECT_EQ(mesh->vertices[0].flags, 1);
    EXPECT_EQ(mesh->vertices[2].flags, 33);
    EXPECT_EQ(mesh->polygons[0].nodes[0].normal.z, 0); // the normals are stored elsewhere
}

TEST(MeshText, ADamagedBlockGivesWhatIsSound)
{
    const struct {
        const char *text;
        int vertices, corners;
        const char *why;
    } cases[] = {
        {"\"x\" vertices 1 0 1 2 3", 0, 0, "no bracket"},
        {"\"x\" { vertices 2000000000 0 1 2 3", 1, 0, "a count beyond the file"},
        {"\"x\" { vertices -5 polygons 3\n0 1 2", 0, 0, "a count below 0"},
        {"\"x\" { vertices 3 0 0 0 0 1 1 0 0 2 0 1 0 polygons 2\n0 1 99999999999999\n0 1 2", 3, 3,
         "a vertex that isn't there"},
        {"\"x\" { vertices 3 0 0 0 0 1 1 0 0 2 0 1 0 polygons 1\n0 - 1 2", 3, 3, "a lone minus, no end"},
        {"", 0, 0, "nothing"},
    };
    for (const auto &one : cases) {
        // fmemopen may refuse a buffer of size 0, so the empty case is read as a single blank.
        MeshPtr mesh = read(one.text[0] ? one.text : " ");
        EXPECT_EQ(mesh->nbVertices, one.vertices) << one.why;
        int corners = 0;
        for (int i = 0; i < mesh->nbPolygons; ++i)
            corners += mesh->polygons[i].nbNodes;
        EXPECT_EQ(corners, one.corners) << one.why;
    }
}

TEST(MeshText, ADumpTellsEverythingInRowsOf18)
{
    std::vector<VN_Vector> circle;
    std::vector<int> corners;
    for (int i = 0; i < 20; ++i) {
        circle.push_back({float(i), float(i * i), 0});
        corners.push_back(i);
    }
    MeshPtr mesh = makeMesh(circle, {corners});
    VN_meshUpdate(mesh.get());
    char *text = nullptr;
    size_t size = 0;
    FILE *file = open_memstream(&text, &size);
    VN_meshDump(file, mesh.get(), /*unused=*/0, "circle");
    // Closing the stream settles the buffer and its size. The test then owns the buffer and has to
    // free it.
    fclose(file);

    const std::string dump = text;
    free(text);
    EXPECT_EQ(dump.find("DUMP mesh\n---------\n\n--- circle ---\nvertices (20)\n"), 0u);
    EXPECT_NE(dump.find("\n  0) pos (0.0000 0.0000 0.0000)  flag: 0x"), std::string::npos);
    EXPECT_NE(dump.find("  1) pos (1.0000 1.0000 0.0000)  flag: 0x"), std::string::npos);
    // With 18 to a row, corners 0 to 17 fill the first row and 18 and 19 go to an indented second
    // one.
    EXPECT_NE(dump.find(" 16 17\n                    18 19\n"), std::string::npos);
    EXPECT_NE(dump.find("edges (20)\n--------------\n  1) vrt ("), std::string::npos);
}
