#pragma once

#include "core/database/elemdict.h"
#include "core/geometry/mesh.h"
#include "core/model/model.h"
#include "core/model/model_types.h"
#include "sceneapi/model/with_model.h"
#include "sceneapi/subelement.h"

// Lists of polygons, edges and corners of a mesh, as functions of the scene API take them

inline void qln_putVector(QLN_DVector *to, const VN_Vector &from) // keeps the weight
{
    to->x = from.x;
    to->y = from.y;
    to->z = from.z;
}

struct qln_MeshParts {
    const char *function; // ends in "():"
    const QLN_Scene *scene;
    const QLN_Elem *element;
    int count;
    QLN_SubElem *handles;
};

// Calls work(element's record, model, mesh) for the geometry that the first handle names, with the scene made current.
template <class Work>
int qln_withMeshOfParts(const qln_MeshParts &call, Work work)
{
    return qln_withModel(call.scene, call.element, [&](__VN_Elem *elem, __VN_Model *model) {
        if (model->type != VN_MODELTYPE_MESH)
            return VN_error(VN_ERR_ERROR, "Model is not a Mesh");
        if (call.count <= 0)
            return VN_error(VN_ERR_SUBELEMENTS, call.function);

        void *mesh = QLN_modelGetData(model, call.handles->geom, call.handles->shape);
        return mesh ? work(elem, model, static_cast<VN_Mesh *>(mesh)) : int(VN_ERR_ELEMENT);
    });
}

// Checks handles of polygons or edges; those that the mesh doesn't have become QLN_PART_NONE. This doesn't depend on
// the verification flags, since a bad handle would read beyond the mesh
inline int qln_polygonsVerify(const qln_MeshParts &call, const VN_Mesh *mesh, QLN_SubElemKind kind)
{
    const bool edges = kind == QLN_PART_EDGE;
    const int first = edges ? 1 : 0, last = edges ? mesh->nbEdges : mesh->nbPolygons - 1;
    return qln_subElementsVerify(edges ? "edgeVerify():" : "qln_polygonVerify():", call.count, call.handles,
                                 [&](const QLN_SubElem &handle) {
                                     return QLN_subElemBelongs(
                                         call.element, first, last, &handle, kind,
                                         edges ? "Edge Subelement does not belong to Mesh."
                                               : "Polygon Subelement does not belong to Mesh.");
                                 });
}

// Calls work(element's record, model, mesh) if at least one handle is good. Returns its status, or QLN_ERR_SUBELEMENT
// if that is 0 and some handles are bad.
template <class Work>
int qln_withMeshParts(const qln_MeshParts &call, QLN_SubElemKind kind, Work work)
{
    return qln_withMeshOfParts(call, [&](__VN_Elem *elem, __VN_Model *model, VN_Mesh *mesh) {
        const int verified = qln_polygonsVerify(call, mesh, kind);
        if (verified != 0 && verified != QLN_ERR_SUBELEMENT)
            return verified;
        const int status = work(elem, model, mesh);
        return status ? status : verified;
    });
}
