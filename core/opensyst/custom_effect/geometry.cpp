// What effects do to the shape of models. Each has its own shape, definition 0, and a working copy of it, which is seen
// and which effects change: the next frame begins with the own shape again.

#include <stdio.h>

#include "core/deform/key_blend.h"
#include "core/geometry/mesh.h"
#include "core/model/geometry_kind.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/opensyst/custom_effect.h"
#include "core/opensyst/custom_effect/geometry.h"

// Gives work(model) for it and, if asked, for all below
template <class Work>
static void eachOf(__VN_Model *model, int hierarchy, Work work)
{
    if (!model)
        return;
    work(model);
    for (__VN_Model *below = nullptr; hierarchy && (below = VN_modelNextSon(model, below));)
        work(below);
}

void VN_cusMakeDefinition(__VN_Model *model, int hierarchy)
{
    eachOf(model, hierarchy, VN_modelCheckCreateDefinition);
}

bool vn_cusTransferPoints(VN_ModelType type, void *from, void *to)
{
    const vn_GeometryKind *kind = vn_geometryKind(type);
    if (!kind || !from || !to || !kind->transferPoints(from, to))
        return false;
    vn_pointsMoved(type, to, true);
    if (type == VN_MODELTYPE_MESH) // the corners have brought their normals
        vn_meshRenewPolygonNormals(static_cast<VN_Mesh *>(to));
    return true;
}

void VN_cusTransferToDefinition(__VN_Model *model, int hierarchy)
{
    eachOf(model, hierarchy, [](__VN_Model *one) {
        if (one->nbdef > 0 && one->definition != one->data[0] &&
            vn_cusTransferPoints(one->type, one->data[0], one->definition))
            VN_modelTouchDefinition(one);
    });
}

void vn_cusTransferToData(__VN_Model *model, int hierarchy)
{
    eachOf(model, hierarchy, [](__VN_Model *one) {
        if (one->nbdef == 0 || one->definition == one->data[0] || !vn_geometryKind(one->type))
            return;
        vn_modelSaveHistoryShapes(one);
        if (vn_cusTransferPoints(one->type, one->definition, one->data[0]))
            VN_modelTouchGeometry(one);
    });
}
