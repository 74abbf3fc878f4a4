// Changes of models' shapes by effects. A model has its own shape, definition 0, and a working copy, which is visible
// and which effects change. Each frame starts with the model's own shape again.

#include <stdio.h>

#include "core/deform/key_blend.h"
#include "core/geometry/mesh.h"
#include "core/model/geometry_kind.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/opensyst/custom_effect.h"
#include "core/opensyst/custom_effect/geometry.h"
#include "core/opensyst/scene_hooks.h"

// Calls work for a model and, if hierarchy is set, its descendants.
template <class Work>
static void forEachModel(__VN_Model *model, bool hierarchy, Work work)
{
    if (!model)
        return;
    work(model);
    for (__VN_Model *below = nullptr; hierarchy && (below = VN_modelNextSon(model, below));)
        work(below);
}

void VN_cusMakeDefinition(__VN_Model *model, int hierarchy)
{
    forEachModel(model, hierarchy, VN_modelCheckCreateDefinition);
}

bool vn_cusTransferPoints(VN_ModelType type, void *from, void *to)
{
    const vn_GeometryKind *kind = vn_geometryKind(type);
    if (!kind || !from || !to || !kind->transferPoints(from, to))
        return false;
    vn_pointsMoved(type, to, VN_UPDATE_KNOTS);
    if (type == VN_MODELTYPE_MESH) // the polygons' corners got their normals with the points
        vn_meshRenewPolygonNormals(static_cast<VN_Mesh *>(to));
    return true;
}

void VN_cusTransferToDefinition(__VN_Model *model, int hierarchy)
{
    forEachModel(model, hierarchy, [](__VN_Model *one) {
        if (one->nbdef > 0 && one->definition != one->data[0] &&
            vn_cusTransferPoints(one->type, one->data[0], one->definition))
            VN_modelTouchDefinition(one);
    });
}

void vn_cusTransferToData(__VN_Model *model, int hierarchy)
{
    forEachModel(model, hierarchy, [](__VN_Model *one) {
        if (one->nbdef == 0 || one->definition == one->data[0] || !vn_geometryKind(one->type))
            return;
        vn_modelSaveHistoryShapes(one);
        if (vn_cusTransferPoints(one->type, one->definition, one->data[0]))
            VN_modelTouchGeometry(one);
    });
}
