#include "core/geometry/primitive.h"

#include "core/geometry/mesh.h"

VN_Mesh *VN_meshCube(VN_Vector corner, VN_Vector opposite)
{
    constexpr int smoothNormals = 0x8;
    static constexpr int sides[6][4] = {{0, 1, 3, 2}, {1, 5, 7, 3}, {5, 4, 6, 7},
                                        {4, 0, 2, 6}, {4, 5, 1, 0}, {2, 3, 7, 6}};

    VN_Mesh *mesh = VN_meshAllocate();
    if (!mesh)
        return nullptr;
    mesh->vertices = VN_vertexAllocate(8);
    mesh->polygons = VN_polygonAllocate(6);
    if (!mesh->vertices || !mesh->polygons) {
        VN_meshDispose(&mesh);
        return nullptr;
    }

    // A vertex's number tells which corner each coordinate is from, x in the highest bit.
    mesh->nbVertices = 8;
    for (int i = 0; i < 8; ++i)
        mesh->vertices[i].position = {(i & 4 ? corner : opposite).x, (i & 2 ? corner : opposite).y,
                                      (i & 1 ? corner : opposite).z};
    mesh->nbPolygons = 6;
    for (int i = 0; i < 6; ++i)
        VN_polygonInitialize(&mesh->polygons[i], 4, sides[i][0], sides[i][1], sides[i][2], sides[i][3]);
    VN_meshUpdate(mesh);
    mesh->flags &= uint16_t(~smoothNormals);

    return mesh;
}
