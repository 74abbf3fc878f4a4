/*
 * Turns the surface of a metaball system into render triangles or a new mesh. Both ways first call
 * VN_metaSysGetSurface, which leaves the surface in the system, and then copy its double values to
 * floats and reverse the corners. The system keeps its own arrays, so the results don't depend on
 * them.
 */
#include "core/deform/metaball/metaball_triangles.h"

#include "core/deform/metaball.h"
#include "core/deform/metaball_engine.h"
#include "core/geometry/mesh.h"
#include "core/geometry/render_arrays.h"
#include "core/geometry/render_triangle.h"

// Triangles of a metaball surface have the opposite direction to render triangles and meshes, so corner k becomes
// corner 2 - k.

static VN_Vector vectorOf(const double v[3])
{
    return {float(v[0]), float(v[1]), float(v[2])};
}

// Without a surface it returns before writing to the outputs, so the caller must have set them to
// something meaningful.
void VN_metaTriangles(VN_MetaSystem *system, __VN_Material **mat, int elem, int *nbVrt, VN_RVertex **vrt,
                      int *nbTri, tn **tri, int fine)
{
    VN_metaSysGetSurface(system, VN_META_WITH_NORMALS, fine);
    if (!system->polygons || system->nbPolygons < 1)
        return;

    const vn_RenderArrays out = {nbVrt, vrt, nbTri, tri};
    out.allocate(system->nbVertices, system->nbPolygons, mat ? *mat : nullptr, elem);

    for (int i = 0; i < system->nbVertices; ++i) {
        VN_RVertex &vertex = (*vrt)[i];
        vertex.position = vertex.refPosition = vectorOf(system->vertices[i].position);
        vertex.normal = vectorOf(system->vertices[i].normal);
    }
    // Corners are pointers into *vrt, so that array has to stay in place while the triangles are
    // used. A polygon with the vertices 4, 7, 9 gets pointers to 9, 7, 4.
    for (int i = 0; i < system->nbPolygons; ++i)
        for (int k = 0; k < 3; ++k)
            (*tri)[i].vertex[k] = *vrt + system->polygons[i].vertices[2 - k];
}

void VN_convertMeta2Triangles(VN_MetaSystem *system, __VN_Material *mat, int elem, int *nbVrt,
                              VN_RVertex **vrt, int *nbTri, tn **tri, int fine)
{
    VN_metaTriangles(system, mat ? &mat : nullptr, elem, nbVrt, vrt, nbTri, tri, fine);
}

VN_Mesh *VN_meta2Mesh(VN_MetaSystem *system)
{
    return vn_metaMesh(system, /*fine=*/false);
}

VN_Mesh *vn_metaMesh(VN_MetaSystem *system, bool fine)
{
    VN_metaSysGetSurface(system, VN_META_WITH_NORMALS, fine);
    VN_Mesh *mesh = VN_meshAllocate();
    if (!mesh)
        return nullptr;

    mesh->vertices = VN_vertexAllocate(system->nbVertices);
    mesh->polygons = VN_polygonAllocate(system->nbPolygons);
    // The counts follow what could be allocated. Without vertices there are no polygons either,
    // since their corners would refer to nothing; without polygons the vertices remain.
    mesh->nbVertices = mesh->vertices ? system->nbVertices : 0;
    mesh->nbPolygons = mesh->polygons && mesh->vertices ? system->nbPolygons : 0;

    for (int i = 0; i < mesh->nbVertices; ++i)
        mesh->vertices[i].position = vectorOf(system->vertices[i].position);
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        const int32_t *corners = system->polygons[i].vertices;
        VN_Polygon &polygon = mesh->polygons[i];
        VN_polygonInitialize(&polygon, 3, corners[2], corners[1], corners[0]);
        // Uses the same reversal as the corners above, so that each normal stays with its vertex.
        for (int k = 0; k < polygon.nbNodes; ++k)
            polygon.nodes[k].normal = vectorOf(system->vertices[corners[2 - k]].normal);
    }

    VN_meshUpdateNodes(mesh, VN_KEEP_CORNER_NORMALS);
    return mesh;
}
