#include <algorithm>
#include <stdlib.h>
#include <vector>

#include "core/geometry/mesh/mesh_edit.h"
#include "core/model/model.h"
#include "core/model/placement.h"
#include "core/model/transform.h"
#include "core/system/manipulation.h"

static void makeUnique(std::vector<int> &numbers)
{
    std::sort(numbers.begin(), numbers.end());
    numbers.erase(std::unique(numbers.begin(), numbers.end()), numbers.end());
}

// A drag calls it at every step.
void vn_meshUpdateAround(VN_Mesh *mesh, std::vector<int> polygons, bool cornerNormals)
{
    makeUnique(polygons);
    std::vector<int> edges, vertices;
    for (const int number : polygons) {
        VN_meshComputesPolygonNormal(mesh, number);
        const VN_Polygon &polygon = mesh->polygons[number];
        for (int i = 0; i < polygon.nbNodes; ++i)
            if (vn_meshHasVertex(mesh, polygon.nodes[i].vertex)) {
                edges.push_back(abs(polygon.nodes[i].edge));
                vertices.push_back(polygon.nodes[i].vertex);
            }
    }

    makeUnique(edges);
    for (const int edge : edges)
        VN_meshComputeHardEdge(mesh, edge);
    if (!cornerNormals)
        return;
    makeUnique(vertices);
    for (const int vertex : vertices)
        VN_meshComputesVertexNormal(mesh, vertex);
}

void VN_meshUpdateTagged(VN_Mesh *mesh)
{
    std::vector<int> changed;
    for (int i = 0; i < mesh->nbPolygons; ++i)
        if (mesh->polygons[i].flags & VN_POLYGON_CHANGED) {
            mesh->polygons[i].flags &= uint16_t(~VN_POLYGON_CHANGED);
            changed.push_back(i);
        }
    vn_meshUpdateAround(mesh, std::move(changed), true);
}

int VN_meshMoveVertex(VN_Mesh *mesh, int number, const VN_Vector *position)
{
    if (!vn_meshHasVertex(mesh, number))
        return 0;

    VN_Vertex &vertex = mesh->vertices[number];
    vertex.position = *position;
    vn_meshNormalsChanged(mesh);

    std::vector<int> changed;
    for (int i = 0; i < vertex.nbNeighbors; ++i)
        if (vertex.neighbors[i].polygon != -1)
            changed.push_back(vertex.neighbors[i].polygon);
    vn_meshUpdateAround(mesh, std::move(changed), true);
    return 1;
}

void VN_meshTransformSelectedVertices(VN_Mesh *mesh, const VN_Vector *position, int absolute,
                                      const float matrix[4][4])
{
    vn_meshNormalsChanged(mesh);
    for (int i = 0; i < mesh->nbVertices; ++i) {
        VN_Vertex &vertex = mesh->vertices[i];
        if (!(vertex.flags & VN_VERTEX_TAGGED))
            continue;
        if (absolute)
            vertex.position = *position;
        else
            VN_vectorMultiplyMatrix(&vertex.position, matrix, &vertex.position, 1);
        for (int k = 0; k < vertex.nbNeighbors; ++k)
            if (vertex.neighbors[k].polygon != -1)
                mesh->polygons[vertex.neighbors[k].polygon].flags |= VN_POLYGON_CHANGED;
    }

    // Some waited before: an extrusion leaves its polygons marked until their next move.
    VN_meshUpdateTagged(mesh);
}

void VN_meshTransferVertices(VN_Mesh *from, VN_Mesh *to)
{
    vn_meshNeedCornerNormals(from);
    if (from->nbPolygons < to->nbPolygons)
        vn_meshNeedCornerNormals(to);
    to->flags &= uint16_t(~VN_MESH_CORNERS_WAIT);
    vn_meshChanged(to);
    VN_parallelFor(std::min(from->nbVertices, to->nbVertices), 1 << 15, [=](int64_t first, int64_t last) {
        for (int64_t i = first; i < last; ++i)
            to->vertices[i].position = from->vertices[i].position;
    });
    VN_parallelFor(std::min(from->nbPolygons, to->nbPolygons), 1 << 13, [=](int64_t first, int64_t last) {
        for (int64_t i = first; i < last; ++i) {
            const VN_Polygon &source = from->polygons[i], &target = to->polygons[i];
            for (int k = std::min(source.nbNodes, target.nbNodes); k-- > 0;)
                if (source.nodes[k].vertex != -1)
                    target.nodes[k].normal = source.nodes[k].normal;
        }
    });
}

// ---- Selected polygons, each group in its own frame

// `change`, made in the axes of the frame and about its centre
static void inFrame(const float frame[4][4], const float change[4][4], float out[4][4])
{
    float inverse[4][4];
    VN_matrixInverse(frame, inverse);
    VN_matrixMultiply(inverse, change, out);
    VN_matrixMultiply(out, frame, out);
}

static void groupTranslation(const __VN_Model *model, const float frame[4][4], VN_Vector delta,
                             float out[4][4])
{
    float axes[4][4];
    VN_matrixCopy(frame, axes);
    if (VN_glbManip.translateMode != VN_MANIP_LCL) {
        VN_matrixCopy(VN_identite, axes);
        vn_placementInverse(model->gmat, axes);
    }
    axes[3][0] = axes[3][1] = axes[3][2] = 0;
    if (VN_glbManip.translateMode == VN_MANIP_LCL)
        VN_vectorMultiplyMatrix(&delta, axes, &delta, 1);
    else
        delta = VN_matrixTranslationReferTag(model->father, delta, axes, 0);
    VN_matrixTranslation(&delta, out);
}

static void groupRotation(const __VN_Model *model, __VN_Grafport *view, const float frame[4][4],
                          const VN_Vector &angles, float out[4][4])
{
    if (VN_glbManip.rotateMode != VN_MANIP_LCL)
        return VN_matrixRotationReferTag(view, &angles, model->gmat, out);
    float rotation[4][4];
    VN_matrixXyzRotation(&angles, rotation);
    inFrame(frame, rotation, out);
}

static void groupScaling(const float frame[4][4], const VN_Vector &factors, float out[4][4])
{
    float scaling[4][4];
    VN_matrixScaling(&factors, scaling);
    inFrame(frame, scaling, out);
}

void VN_meshTransformSelectedPolygons(VN_Mesh *mesh, __VN_Model *model, int kind, VN_Vector value,
                                      __VN_Grafport *view, const float[4][4])
{
    enum { TRANSLATE, ROTATE, SCALE };
    vn_meshNormalsChanged(mesh);
    std::vector<char> moved(size_t(mesh->nbVertices)); // by the first group that has them
    for (__VN_MeshListNode *entry = mesh->polygonList; entry; entry = entry->next) {
        float change[4][4];
        if (kind == TRANSLATE)
            groupTranslation(model, entry->frame, value, change);
        else if (kind == ROTATE)
            groupRotation(model, view, entry->frame, value, change);
        else
            groupScaling(entry->frame, value, change);

        const auto *polygon = static_cast<VN_Polygon *>(entry->data);
        for (int i = 0; i < polygon->nbNodes; ++i) {
            const int number = polygon->nodes[i].vertex;
            if (!vn_meshHasVertex(mesh, number) || moved[size_t(number)])
                continue;
            moved[size_t(number)] = 1;
            VN_Vertex &vertex = mesh->vertices[number];
            VN_vectorMultiplyMatrix(&vertex.position, change, &vertex.position, 1);
            vertex.flags |= VN_VERTEX_MOVED;
            for (int k = 0; k < vertex.nbNeighbors; ++k)
                if (vertex.neighbors[k].polygon != -1)
                    mesh->polygons[vertex.neighbors[k].polygon].flags |= VN_POLYGON_CHANGED;
        }
        if (kind != SCALE) // the next scaling goes along the same axes
            VN_matrixMultiply(entry->frame, change, entry->frame);
    }
    VN_meshUpdateTagged(mesh);
}
