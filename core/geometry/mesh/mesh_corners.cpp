#include "core/geometry/mesh/mesh_edit.h"
#include "core/model/model.h"
#include "core/system/vector_operators.h"

void VN_removeFaceted(VN_Mesh *mesh)
{
    if (!mesh)
        return;

    vn_meshNormalsChanged(mesh);
    for (int i = 0; i < mesh->nbPolygons; ++i)
        for (int k = 0; k < mesh->polygons[i].nbNodes; ++k)
            mesh->polygons[i].nodes[k].normal = mesh->polygons[i].normal;
}

void VN_meshInitVertexColors(VN_Mesh *mesh)
{
    vn_meshNormalsChanged(mesh);
    for (int i = 0; i < mesh->nbPolygons; ++i)
        for (int k = 0; k < mesh->polygons[i].nbNodes; ++k)
            mesh->polygons[i].nodes[k].color = 0x00B2B2B2;
}

VN_Vector VN_computeMeshVertexNormal(VN_Mesh *mesh, int number)
{
    vn_meshNeedLinks(mesh);
    VN_Vector sum = {0, 0, 0};
    int count = 0;
    const VN_Vertex &vertex = mesh->vertices[number];
    for (int i = 0; i < vertex.nbNeighbors; ++i) {
        if (vertex.neighbors[i].polygon == -1)
            continue;
        const VN_Polygon &polygon = mesh->polygons[vertex.neighbors[i].polygon];
        ++count;
        for (int k = 0; k < polygon.nbNodes; ++k)
            if (polygon.nodes[k].vertex == number)
                sum += polygon.nodes[k].normal;
    }
    return count ? sum * (1.0f / float(count)) : sum;
}

// ---- Other definitions of the same model

enum { TEXTURE = 1, COLOR = 2 };

static bool copyCorners(int what, const VN_Mesh *from, VN_Mesh *to)
{
    if (!(what & (TEXTURE | COLOR)) || from->nbPolygons != to->nbPolygons)
        return false;
    for (int i = 0; i < from->nbPolygons; ++i)
        if (from->polygons[i].nbNodes != to->polygons[i].nbNodes)
            return false;

    vn_meshNormalsChanged(to);
    for (int i = 0; i < from->nbPolygons; ++i)
        for (int k = 0; k < from->polygons[i].nbNodes; ++k) {
            const VN_Node &source = from->polygons[i].nodes[k];
            VN_Node &target = to->polygons[i].nodes[k];
            if (what & TEXTURE) {
                target.u = source.u;
                target.v = source.v;
            }
            if (what & COLOR)
                target.color = source.color;
        }
    return true;
}

int VN_meshUpdateDefinitions(__VN_Model *model, VN_Mesh *mesh, int what)
{
    if (model->type != VN_MODELTYPE_MESH)
        return 0;

    int iterator = 0;
    while (void *definition = VN_modelNextDefGet(model, &iterator))
        if (definition != mesh && !copyCorners(what, mesh, static_cast<VN_Mesh *>(definition)))
            return 0;
    return 1;
}
