/*
 * Turns a model's current definition into a mesh and copies corner values between the shapes of a
 * mesh model. Conversion chooses a routine by model type, and the result is then brought into the
 * model's own space where that is asked for. Patches and NURBS surfaces also need to know whether
 * a texture uses their own u and v, which is looked up on the model. Copying works on matching
 * polygons and corners, so it depends on equal topology.
 */
#include "core/construction/model_mesh.h"
#include "core/deform/metaball/metaball_triangles.h"
#include "core/geometry/face.h"
#include "core/geometry/mesh.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/surface_mesh.h"
#include "core/matter/render/rendertri.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/model/model.h"
#include "core/system/genlist.h"

// Whether a texture is placed by the surface's own u and v.
static bool showsOwnCoordinates(__VN_Model *model)
{

    // Only the existence of the list matters, so it is destroyed again at once. Without a model
    // the answer is false.
    GenList *textures = model ? VN_mdlGetMatAndTxt2D(model, VN_T2D_UV) : nullptr;
    if (!textures)
        return false;
    VN_genListDestroy(&textures, VN_matAndTxt2DDestroy);
    return true;
}

VN_Mesh *VN_nurbsConvertToMesh(__VN_Model *model, VN_NurbsSrf *srf)
{
    vn_freeRenderArrays(model);
    return vn_nurbsSurfaceMesh(srf, showsOwnCoordinates(model));
}

VN_Mesh *VN_patchConvertToMesh(__VN_Model *model, VN_Patch *patch)
{
    return vn_patchMesh(patch, showsOwnCoordinates(model));
}

// The caller owns the result, as even a mesh model gives a copy and not its definition. For a
// NURBS surface this call also frees the model's render arrays.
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
        return VN_faceConvertToMesh(static_cast<VN_Face *>(shown));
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
    // The triangle count is halved for quadrilaterals: 2000 triangles count as 1000 polygons, or
    // as 2000 if the surface is trimmed. A count equal to VN_nbPolMax is still accepted.
    return VN_modelNbTriangles(model) / (isTrimmed ? 1 : 2) > VN_nbPolMax;
}

VN_Mesh *VN_modelConvertToMesh(__VN_Model *model)
{
    VN_Mesh *mesh = vn_modelShownMesh(model);
    vn_modelToOwnSpace(model, VN_MODELTYPE_MESH, mesh);
    return mesh;
}

// ---- Corners of all shapes of a model

static bool copyCorners(int what, const VN_Mesh *from, VN_Mesh *to)
{
    // All checks come before the first write, so a mesh that doesn't match stays unchanged. Equal
    // polygon counts aren't enough, because the copy below uses the source's corner numbers in the
    // target too.
    if (!(what & (VN_CORNER_TEXTURE | VN_CORNER_COLOR)) || from->nbPolygons != to->nbPolygons)
        return false;
    for (int i = 0; i < from->nbPolygons; ++i)
        if (from->polygons[i].nbNodes != to->polygons[i].nbNodes)
            return false;

    vn_meshChangedExceptNormals(to);
    for (int i = 0; i < from->nbPolygons; ++i)
        for (int k = 0; k < from->polygons[i].nbNodes; ++k) {
            const VN_Node &source = from->polygons[i].nodes[k];
            VN_Node &target = to->polygons[i].nodes[k];
            if (what & VN_CORNER_TEXTURE) {
                target.u = source.u;
                target.v = source.v;
            }
            if (what & VN_CORNER_COLOR)
                target.color = source.color;
        }
    return true;
}

int VN_meshUpdateDefinitions(__VN_Model *model, VN_Mesh *mesh, int what)
{
    if (model->type != VN_MODELTYPE_MESH)
        return 0;

    int iterator = 0;
    // The source mesh may itself be one of the definitions and is passed over. The first mismatch
    // ends the loop, and shapes handled before it keep their new values.
    while (void *definition = VN_modelNextDefGet(model, &iterator))
        if (definition != mesh && !copyCorners(what, mesh, static_cast<VN_Mesh *>(definition)))
            return 0;
    return 1;
}
