#include "core/geometry/face.h"
#include "core/geometry/mesh.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/model/model.h"

VN_Mesh *vn_modelShownMesh(__VN_Model *model)
{
    if (!model || !model->definition)
        return nullptr;

    void *shown = model->definition;
    switch (model->type) {
    case VN_MODELTYPE_META_SYSTEM:
        return VN_meta2Mesh(static_cast<VN_MetaSystem *>(shown));
    case VN_MODELTYPE_PATCH:
        return VN_patchConvertToMesh(model, static_cast<VN_Patch *>(shown));
    case VN_MODELTYPE_FACE:
        return VN_faceConvertToMesh(static_cast<VN_Face *>(shown), 0);
    case VN_MODELTYPE_MESH:
        return VN_meshCopy(static_cast<VN_Mesh *>(shown));
    case VN_MODELTYPE_NURBS_SURFACE:
        return VN_nurbsConvertToMesh(model, static_cast<VN_NurbsSrf *>(shown));
    default:
        return nullptr;
    }
}

bool vn_exceedsPolygonLimit(__VN_Model *model)
{
    if (model->type != VN_MODELTYPE_PATCH && model->type != VN_MODELTYPE_NURBS_SURFACE)
        return false;

    // Trimmed surfaces become triangles, all others quadrilaterals.
    const bool isTrimmed = model->type == VN_MODELTYPE_NURBS_SURFACE &&
                           static_cast<const VN_NurbsSrf *>(model->definition)->noTrims > 0;
    return VN_modelNbTriangles(model) / (isTrimmed ? 1 : 2) > VN_nbPolMax;
}

VN_Mesh *VN_modelConvertToMesh(__VN_Model *model)
{
    VN_Mesh *mesh = vn_modelShownMesh(model);
    vn_modelBringHome(model, VN_MODELTYPE_MESH, mesh);
    return mesh;
}
