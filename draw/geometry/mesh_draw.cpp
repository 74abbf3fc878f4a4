/*
 * Draws a mesh as indexed lines straight from its vertex array, building the index list first if
 * there is none.
 */
#include "core/geometry/mesh.h"
#include "core/geometry/mesh_changes.h"
#include "draw/geometry.h"
#include "platform/gl/point_arrays.h"

void VN_meshDraw(VN_Mesh *mesh)
{
    if (!mesh->displayIndices)
        VN_meshOptimizeDisplay(mesh);

    // Tested again, so nothing is drawn if the call above leaves no indices.
    if (mesh->displayIndices && mesh->nbVertices > 0)
        gl::drawlines({&mesh->vertices->position.x, size_t(mesh->nbVertices), sizeof(VN_Vertex)},
                      mesh->displayIndices, size_t(mesh->nbDisplayIndices), vn_meshState(mesh),
                      vn_meshLineReaches(mesh), vn_meshLineCells(mesh));
}
