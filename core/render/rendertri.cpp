// The geometry of a model as the renderer wants it.

#include "core/render/rendertri.h"

#include <stdlib.h>

#include <utility>

#include "core/geometry/triangles.h"
#include "core/kinematics/algo_type.h"
#include "core/model/geometry_kind.h"
#include "core/model/model.h"
#include "core/render/framestate.h"
#include "core/system/settings.h"

// Textures stick to the surface as it was before it was deformed.
static void *restGeometry(const __VN_Model *model)
{
    void *rest = model->orgdef ? model->orgdef : model->nbdef > 0 ? model->data[model->curdef] : nullptr;
    const vn_GeometryKind *kind = vn_geometryKind(model->type);
    const bool fits = rest && kind && kind->nbPoints(rest) == kind->nbPoints(model->definition);
    return fits ? rest : model->definition;
}

void VN_makeVertices(__VN_Model *model, int detail)
{
    if (!model)
        return;
    if (model->bboxDisp)
        return VN_bounding2triangle(model);
    if (!model->definition)
        return;

    void *rest = restGeometry(model), *shape = model->definition;
    int *nbVertices = &model->nbRenVrt, *nbTriangles = &model->nbRenTri;
    VN_RVertex **vertices = &model->renVrt;
    tn **triangles = &model->renTri;
    switch (model->type) {
    case VN_MODELTYPE_PATCH:
        return vn_patch2triangle(static_cast<VN_Patch *>(rest), static_cast<VN_Patch *>(shape), 0,
                                 model->mtrl, model->elem, nbVertices, vertices, nbTriangles, triangles,
                                 detail);
    case VN_MODELTYPE_FACE:
        return VN_face2triangle(static_cast<VN_Face *>(rest), static_cast<VN_Face *>(shape), model->mtrl,
                                model->elem, nbVertices, vertices, nbTriangles, triangles);
    case VN_MODELTYPE_MESH:
        return VN_meshTriangles(static_cast<VN_Mesh *>(rest), static_cast<VN_Mesh *>(shape), model->nbMtrl,
                                model->mtrl, model->elem, nbVertices, vertices, nbTriangles, triangles,
                                model->txt, 0, nullptr, nullptr);
    case VN_MODELTYPE_META_SYSTEM:
        return VN_metaTriangles(static_cast<VN_MetaSystem *>(shape), model->mtrl, model->elem, nbVertices,
                                vertices, nbTriangles, triangles, 1);
    case VN_MODELTYPE_NURBS_SURFACE:
        return VN_nurbs2Triangle(static_cast<VN_NurbsSrf *>(rest), static_cast<VN_NurbsSrf *>(shape),
                                 model->mtrl, model->elem, nbVertices, vertices, nbTriangles, triangles,
                                 detail);
    default:
        return;
    }
}

// The makers turn triangles for a right-handed frame.
static void mirror(__VN_Model *model)
{
    for (int i = 0; i < model->nbRenVrt; ++i) {
        VN_Vector &normal = model->renVrt[i].normal;
        normal = {-normal.x, -normal.y, -normal.z};
    }
    for (int i = 0; i < model->nbRenTri; ++i)
        std::swap(model->renTri[i].vertex[0], model->renTri[i].vertex[2]);
}

void vn_freeRenderArrays(__VN_Model *model)
{
    free(model->renVrt);
    free(model->renTri);
    free(model->tcoord);
    model->renVrt = nullptr;
    model->renTri = nullptr;
    model->tcoord = nullptr;
    model->nbRenVrt = model->nbRenTri = model->nbTcoord = 0;
}

void VN_collect(__VN_Model *model)
{
    if (!model || model->role == VN_ALGO_CUS_ICON)
        return;

    vn_freeRenderArrays(model);
    if (model->matteMode == 1 || !model->shown)
        return;

    VN_makeVertices(model, -1);
    if (model->nbRenTri > 0) {
        VN_stats.vertices += model->nbRenVrt;
        VN_stats.triangles += model->nbRenTri;
        VN_textureVerts(model);
    }
    if (!VN_rightHand)
        mirror(model);
}
