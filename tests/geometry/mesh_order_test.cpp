/*
 * Checks that VN_orderMesh turns and splits polygons until a mesh can be linked. Linking needs
 * neighbours that run their common edge in opposite directions, at most two polygons at an edge,
 * and one fan of polygons at a vertex. orderAndLink orders a mesh into a new one, links and
 * validates that, and leaves its argument as it was, so that a test can compare the corners of
 * both.
 */
#include <gtest/gtest.h>

#include <array>
#include <random>
#include <set>

#include "core/geometry/mesh.h"
#include "tests/geometry/sample_mesh.h"

static MeshPtr orderAndLink(const MeshPtr &mesh)
{
    MeshPtr ordered(VN_orderMesh(mesh.get()));
    EXPECT_EQ(VN_meshUpdateNodes(ordered.get(), VN_COMPUTE_CORNER_NORMALS), 1);
    EXPECT_EQ(VN_validMesh(ordered.get(), /*verbose=*/1), 1);
    return ordered;
}

static const std::vector<VN_Vector> points = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1},
                                              {1, 1, 1}, {2, 1, 1}, {1, 2, 1}};

TEST(MeshOrder, ASoundMeshStaysAsItIs)
{
    MeshPtr cube = makeBox(), ordered = orderAndLink(cube);
    EXPECT_EQ(ordered->nbVertices, 8);
    for (int i = 0; i < 6; ++i)
        for (int k = 0; k < 4; ++k)
            EXPECT_EQ(ordered->polygons[i].nodes[k].vertex, cube->polygons[i].nodes[k].vertex);
}

TEST(MeshOrder, APolygonTurnsAsItsNeighbour)
{
    MeshPtr mesh = makeMesh(points, {{0, 1, 2}, {0, 1, 3}});
    mesh->polygons[1].material = 4;
    // With the vertex number as u, the test sees whether the data of a corner moves along when the
    // corners are reversed.
    for (int k = 0; k < 3; ++k)
        mesh->polygons[1].nodes[k].u = float(mesh->polygons[1].nodes[k].vertex);
    MeshPtr ordered = orderAndLink(mesh);
    EXPECT_EQ(ordered->nbVertices, 7);
    const int turned[] = {3, 1, 0};
    for (int k = 0; k < 3; ++k) {
        EXPECT_EQ(ordered->polygons[1].nodes[k].vertex, turned[k]);
        EXPECT_EQ(ordered->polygons[1].nodes[k].u, float(turned[k]));
    }
    EXPECT_EQ(ordered->polygons[1].material, 4);
}

// Two windows side by side and one apart from them. The second one looks the other way, as does a shutter at the last
// edge of the first one's hole.
TEST(MeshOrder, HolesTurnWithTheirPolygonAndJoinNothing)
{
    std::vector<VN_Vector> corners;
    for (const float left : {0.0f, 5.0f, 20.0f})
        for (const float inset : {0.0f, 1.0f})
            for (const auto &[x, y] : {std::pair{0, 0}, {1, 0}, {1, 1}, {0, 1}})
                corners.push_back(
                    {left + inset + float(x) * (5 - 2 * inset), inset + float(y) * (5 - 2 * inset), 0});
    // Vertices are numbered in eights: four for the outline, then four for the hole. The second
    // window uses 1 and 2 in place of 11 and 8, and so shares that side with the first; both run
    // it from 1 to 2. The shutter runs from 4 to 7, like the edge that closes the first hole.
    const std::vector<std::vector<int>> windows = {{0, 1, 2, 3, -1, 7, 6, 5, 4},
                                                   {2, 10, 9, 1, -1, 12, 13, 14, 15},
                                                   {16, 17, 18, 19, -1, 23, 22, 21, 20},
                                                   {4, 7, 24}};
    corners.push_back({1, 2, 3});
    const MeshPtr ordered = orderAndLink(makeMesh(corners, windows));
    for (int i = 0; i < 3; ++i) {
        std::vector<int> vertices;
        for (int k = 0; k < ordered->polygons[i].nbNodes; ++k)
            vertices.push_back(ordered->polygons[i].nodes[k].vertex);
        // Outline and hole are reversed separately, and the -1 stays between them.
        EXPECT_EQ(vertices, i == 1 ? std::vector({1, 9, 10, 2, -1, 15, 14, 13, 12}) : windows[size_t(i)]);
    }
    for (int k = 0; k < 3; ++k)
        EXPECT_EQ(ordered->polygons[3].nodes[k].vertex, (std::array{24, 7, 4})[size_t(k)]);
}

TEST(MeshOrder, WhatMeetsInTooManyPolygonsComesApart)
{
    // Three triangles share an edge: the third one gets vertices and an edge of its own.
    MeshPtr three = orderAndLink(makeMesh(points, {{0, 1, 2}, {1, 0, 3}, {1, 0, 4}}));
    // Seven points, plus copies of vertices 0 and 1 for the third triangle.
    EXPECT_EQ(three->nbVertices, 9);
    EXPECT_GE(three->polygons[2].nodes[0].vertex, 7);
    EXPECT_EQ(three->polygons[1].nodes[0].vertex, 1);

    // Two tetrahedra that touch at vertex 0
    MeshPtr two = orderAndLink(makeMesh(
        points, {{0, 2, 1}, {0, 3, 2}, {0, 1, 3}, {1, 2, 3}, {0, 4, 5}, {0, 5, 6}, {0, 6, 4}, {4, 6, 5}}));
    // The second tetrahedron gets a copy of vertex 0, with the number 7.
    EXPECT_EQ(two->nbVertices, 8);
    EXPECT_EQ(two->polygons[5].nodes[0].vertex, 7);
}

// Random triangles, with edges of many polygons, one-sided surfaces, and vertices where many sheets meet.
TEST(MeshOrder, AnythingCanBeLinkedAfterwards)
{
    std::mt19937 random(1);
    for (int round = 0; round < 300; ++round) {
        const int nbVertices = 4 + round % 9;
        std::vector<VN_Vector> positions;
        for (int i = 0; i < nbVertices; ++i)
            positions.push_back({float(random() % 100), float(random() % 100), float(random() % 100)});
        std::vector<std::vector<int>> polygons;
        for (int i = 0; i < 2 + round % 40; ++i) {
            std::set<int> corners;
            // Even i gives three corners and odd i four. In one round of four, each fifth polygon
            // has one less, so that i = 0 has only two. There are at least four vertices, so the
            // set can be filled.
            while (int(corners.size()) < 3 + i % 2 - (round % 4 == 0 && i % 5 == 0))
                corners.insert(int(random() % unsigned(nbVertices)));
            polygons.emplace_back(corners.begin(), corners.end());
            std::shuffle(polygons.back().begin(), polygons.back().end(), random);
        }
        MeshPtr mesh = makeMesh(positions, polygons), ordered = orderAndLink(mesh);
        ASSERT_EQ(ordered->nbPolygons, mesh->nbPolygons);
        for (int i = 0; i < mesh->nbPolygons; ++i)
            ASSERT_EQ(ordered->polygons[i].nbNodes, mesh->polygons[i].nbNodes);
        // The expectations in orderAndLink do not stop the test; this ends it at the first round
        // that fails and prints its number.
        ASSERT_FALSE(HasFailure()) << round;
    }
}
