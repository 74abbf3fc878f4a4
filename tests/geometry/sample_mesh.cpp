/*
 * Builds small meshes for tests and measures how well their edges are linked. makeBox and makeGrid
 * only work out positions and vertex numbers; makeMesh turns these into a mesh. It sets no edges
 * or normals, so a test that needs them has to have them computed before it asks openEdges.
 */
#include "tests/geometry/sample_mesh.h"

MeshPtr makeMesh(const std::vector<VN_Vector> &positions, const std::vector<std::vector<int>> &polygons)
{
    MeshPtr mesh(VN_meshAllocate());
    mesh->nbVertices = int(positions.size());
    mesh->vertices = VN_vertexAllocate(mesh->nbVertices);
    for (size_t i = 0; i < positions.size(); ++i)
        mesh->vertices[i].position = positions[i];

    mesh->nbPolygons = int(polygons.size());
    mesh->polygons = VN_polygonAllocate(mesh->nbPolygons);
    for (size_t i = 0; i < polygons.size(); ++i) {
        VN_Polygon &polygon = mesh->polygons[i];
        polygon.nbNodes = int(polygons[i].size());
        polygon.nodes = VN_polygonNodeAllocate(polygon.nbNodes);
        for (size_t k = 0; k < polygons[i].size(); ++k)
            polygon.nodes[k].vertex = polygons[i][k];
    }
    return mesh;
}

MeshPtr makeBox(VN_Vector size)
{
    std::vector<VN_Vector> corners;
    // The bits of i choose the corner: bit 0 for x, bit 1 for y, bit 2 for z. Corner 5, binary
    // 101, lies at (size.x, 0, size.z).
    for (int i = 0; i < 8; ++i)
        corners.push_back({size.x * float(i & 1), size.y * float(i >> 1 & 1), size.z * float(i >> 2)});
    return makeMesh(corners,
                    {{0, 2, 3, 1}, {4, 5, 7, 6}, {0, 1, 5, 4}, {2, 6, 7, 3}, {0, 4, 6, 2}, {1, 3, 7, 5}});
}

MeshPtr makeGrid(int columns, int rows)
{
    std::vector<VN_Vector> positions;
    for (int y = 0; y <= rows; ++y)
        for (int x = 0; x <= columns; ++x)
            positions.push_back({float(x), float(y), 0});

    std::vector<std::vector<int>> squares;
    const int row = columns + 1;
    // With 2 columns a row has 3 vertices, so the square at x = 1, y = 1 gets 4, 5, 8, 7:
    // counter-clockwise seen from +Z.
    for (int y = 0; y < rows; ++y)
        for (int x = 0; x < columns; ++x)
            squares.push_back({y * row + x, y * row + x + 1, (y + 1) * row + x + 1, (y + 1) * row + x});
    return makeMesh(positions, squares);
}

int openEdges(const VN_Mesh *mesh)
{
    int count = 0;
    // Edge numbers start at 1, so 0 marks a corner without an edge. Nodes with vertex -1 announce
    // a hole and are no corners.
    for (int i = 0; mesh && i < mesh->nbPolygons; ++i)
        for (int k = 0; k < mesh->polygons[i].nbNodes; ++k)
            count += mesh->polygons[i].nodes[k].vertex != -1 && mesh->polygons[i].nodes[k].edge == 0;
    for (int e = 1; mesh && e <= mesh->nbEdges; ++e)
        count += vn_meshEdge(mesh, e).polygon1 == -1 || vn_meshEdge(mesh, e).polygon2 == -1;
    return count;
}
