/*
 * Provides the size check and the allocation shared by the mesh primitives, and builds the box and
 * the flat grid with them. A builder first gets a mesh with its arrays and counts in place, then
 * fills in positions, then polygons by vertex number, and calls VN_meshUpdate() last, when both
 * are complete.
 */
#include "core/geometry/primitive.h"

#include <algorithm>
#include <limits>

#include "core/geometry/mesh.h"
#include "core/geometry/primitive/primitive_mesh.h"

// `columns` must be positive. As the division rounds down, the test is exact for whole numbers.
bool vn_primitiveFits(int64_t rows, int64_t columns)
{
    return rows <= VN_nbPolMax / columns; // a product might overflow 64 bits
}

VN_Mesh *vn_primitiveAllocate(int64_t nbVertices, int64_t nbPolygons)
{
    constexpr int64_t most = std::numeric_limits<int32_t>::max();
    VN_Mesh *mesh = nbVertices <= most && nbPolygons <= most ? VN_meshAllocate() : nullptr;
    if (!mesh)
        return nullptr;

    mesh->vertices = VN_vertexAllocate(int(nbVertices));
    mesh->polygons = VN_polygonAllocate(int(nbPolygons));
    // A null polygon array is accepted if no polygons were asked for, as in a grid with 0 cells
    // one way. Otherwise the half-built mesh is disposed of, so callers get both arrays or
    // nothing.
    if (!mesh->vertices || (nbPolygons && !mesh->polygons)) {
        VN_meshDispose(&mesh);
        return nullptr;
    }
    mesh->nbVertices = int(nbVertices);
    mesh->nbPolygons = int(nbPolygons);
    return mesh;
}

VN_Mesh *VN_meshCube(VN_Vector corner, VN_Vector opposite)
{
    // Neighbouring numbers in each side differ in a single bit, so each step follows an edge of
    // the box and never a diagonal.
    static constexpr int sides[6][4] = {{0, 1, 3, 2}, {1, 5, 7, 3}, {5, 4, 6, 7},
                                        {4, 0, 2, 6}, {4, 5, 1, 0}, {2, 3, 7, 6}};

    VN_Mesh *mesh = vn_primitiveAllocate(/*nbVertices=*/8, /*nbPolygons=*/6);
    if (!mesh)
        return nullptr;

    // The bits of a vertex's number say from which corner each coordinate comes; x is the highest bit.
    for (int i = 0; i < 8; ++i)
        mesh->vertices[i].position = {(i & 4 ? corner : opposite).x, (i & 2 ? corner : opposite).y,
                                      (i & 1 ? corner : opposite).z};
    for (int i = 0; i < 6; ++i)
        VN_polygonInitialize(&mesh->polygons[i], /*nbNodes=*/4, sides[i][0], sides[i][1], sides[i][2],
                             sides[i][3]);
    VN_meshUpdate(mesh);
    mesh->flags &= uint16_t(~VN_MESH_CREASED);

    return mesh;
}

VN_Mesh *VN_meshGrid(int cellsX, int cellsZ, float sizeX, float sizeZ)
{
    // With no cells in one direction there is still a row of vertices in the other one.
    if (cellsX < 0 || cellsZ < 0 || !vn_primitiveFits(std::max(cellsX, 1), std::max(cellsZ, 1)))
        return nullptr;
    const int64_t row = int64_t(cellsZ) + 1;
    VN_Mesh *mesh = vn_primitiveAllocate((int64_t(cellsX) + 1) * row, int64_t(cellsX) * cellsZ);
    if (!mesh)
        return nullptr;

    VN_Vertex *vertex = mesh->vertices;
    float x = -float(cellsX) * sizeX * 0.5f;
    for (int i = 0; i <= cellsX; ++i, x += sizeX) {
        float z = -float(cellsZ) * sizeZ * 0.5f;
        for (int k = 0; k <= cellsZ; ++k, z += sizeZ)
            (vertex++)->position = {x, 0, z};
    }

    VN_Polygon *cell = mesh->polygons;
    for (int i = 0; i < cellsX; ++i)
        for (int k = 0; k < cellsZ; ++k) {
            // Vertices run along Z first, so the next one along X is a whole row further. With
            // cellsZ = 3 a row has 4 vertices, and cell i = 1, k = 2 joins 6, 7, 11 and 10.
            const int here = int(i * row) + k, next = here + int(row);
            VN_polygonInitialize(cell++, /*nbNodes=*/4, here, here + 1, next + 1, next);
        }
    VN_meshUpdate(mesh);

    return mesh;
}
