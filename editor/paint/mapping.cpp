// How textures are mapped onto the painted model, and restoring the mapping when a session is discarded

#include <stdint.h>

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "core/construction/model_mesh.h"
#include "core/database/elemdict.h"
#include "core/database/sceneelem.h"
#include "core/geometry/mesh.h"
#include "core/matter/material.h"
#include "core/matter/own_looks.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/matter/users.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/system/text.h"
#include "dialogs/convert_to_uv_mapping.h"
#include "editor/paint/clips.h"
#include "editor/paint/session.h"
#include "editor/ui/dialog/run_dialog.h"

namespace
{

// Holds what is needed to undo mapping changes: the placement of the clips' textures, and the
// corner values and material numbers of meshes. vn_paintMappingSnapshot starts with an empty
// snapshot and fills it for the session's model; vn_paintConvertToUVMapping adds the other models
// that use a texture just before it converts it. vn_paintMappingRestore then writes back textures,
// material lists and meshes, in that order. The snapshot holds plain pointers, so its textures and
// models must still exist when it is restored.
struct KeptTexture {
    __VN_LclMap *texture;
    std::string picture, file;
    int16_t method, uvSwap, uRepeat, uAlternate;
    float uScale, vScale, uOffset, vOffset;
};

struct KeptCorner {
    float u, v;
    uint32_t colour;
};

// The corners of the polygons follow each other in one list without gaps. If the first polygon has
// 3 nodes and the second 4, the second one's corners are at 3 to 6. The restoring code must
// therefore walk through the polygons in the same order.
struct KeptMesh {
    __VN_Model *model;
    std::vector<KeptCorner> corners;
    std::vector<int16_t> materials; // of polygons
};

// Models that can't follow a converted texture get copies of its materials.
struct KeptMaterials {
    __VN_Model *model;
    std::vector<__VN_Material *> materials;
};

struct Snapshot {
    std::vector<KeptTexture> textures;
    std::vector<KeptMaterials> materials;
    std::vector<KeptMesh> meshes;
};
Snapshot kept; // from the start of the session

} // namespace

// Returns the model's first definition. The result is null without a model, for other model types
// and for a mesh model without definitions, so callers test it before use.
static VN_Mesh *meshOf(const __VN_Model *model)
{
    const bool isMesh = model && model->type == VN_MODELTYPE_MESH && model->nbdef > 0 && model->data;
    return isMesh ? static_cast<VN_Mesh *>(model->data[0]) : nullptr;
}

static void keepMesh(__VN_Model *model)
{
    const VN_Mesh *mesh = meshOf(model);
    // The first copy wins. A second conversion in the same session would otherwise replace the
    // original values with those that the first one made.
    if (!mesh || std::ranges::count(kept.meshes, model, &KeptMesh::model))
        return;
    KeptMesh copy = {model, {}, {}};
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        const VN_Polygon &polygon = mesh->polygons[i];
        copy.materials.push_back(polygon.material);
        for (int k = 0; k < polygon.nbNodes; ++k)
            copy.corners.push_back({polygon.nodes[k].u, polygon.nodes[k].v, polygon.nodes[k].color});
    }
    kept.meshes.push_back(std::move(copy));
}

static std::vector<__VN_Material *> materialsOf(const __VN_Model *model)
{
    // The braces pick the constructor from two iterators, because the pointers into the array are
    // not themselves material pointers. The result is a copy of the list, but not of the
    // materials.
    return {model->mtrl, model->mtrl + model->nbMtrl};
}

static void keepMaterials(__VN_Model *model)
{
    if (!std::ranges::count(kept.materials, model, &KeptMaterials::model))
        kept.materials.push_back({model, materialsOf(model)});
}

void vn_paintMappingSnapshot(__VN_Elem *element)
{
    // Comes before the test of the model, so that an element without a model leaves an empty
    // snapshot and not that of the previous session.
    vn_paintMappingSnapshotFree();
    __VN_Model *model = vn_modelOf(element);
    if (!model)
        return;
    keepMesh(model);
    // Material lists are not kept here, as only a conversion needs them. Null names become empty
    // text, because a std::string can't be made from a null pointer.
    for (const vn_PaintClip &clip : vn_paintSession->clips)
        if (const __VN_LclMap *texture = clip.texture)
            kept.textures.push_back({clip.texture, texture->picName ? texture->picName : "",
                                     texture->fileName ? texture->fileName : "", texture->method,
                                     texture->uvSwap, texture->uRepeat, texture->uAlternate, texture->uScale,
                                     texture->vScale, texture->uOffset, texture->vOffset});
}

static void restore(const KeptMesh &copy)
{
    VN_Mesh *mesh = meshOf(copy.model);
    // With another number of polygons, the kept values can't be matched to corners any more, so
    // the mesh is left as it is.
    if (!mesh || size_t(mesh->nbPolygons) != copy.materials.size())
        return;
    int iterator = 0;
    // Material numbers are written into the other definitions too. These may have fewer polygons
    // than the first one, hence the smaller count.
    while (void *shape = VN_modelNextDefGet(copy.model, &iterator))
        for (int i = 0; i < std::min(mesh->nbPolygons, static_cast<VN_Mesh *>(shape)->nbPolygons); ++i)
            static_cast<VN_Mesh *>(shape)->polygons[i].material = copy.materials[size_t(i)];
    // Runs on from polygon to polygon, as the corners are one flat list, and ends the copying when
    // that list is used up.
    size_t next = 0;
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        VN_Polygon &polygon = mesh->polygons[i];
        for (int k = 0; k < polygon.nbNodes && next < copy.corners.size(); ++k, ++next) {
            polygon.nodes[k].u = copy.corners[next].u;
            polygon.nodes[k].v = copy.corners[next].v;
            polygon.nodes[k].color = copy.corners[next].colour;
        }
    }
    vn_meshChanged(mesh);
    VN_meshUpdateDefinitions(copy.model, mesh, VN_CORNER_TEXTURE | VN_CORNER_COLOR);
    vn_modelMarkChanged(copy.model, VN_CHANGED_TEXTURES);
}

static void restore(const KeptMaterials &copy)
{
    const std::vector<__VN_Material *> now = materialsOf(copy.model);
    if (now == copy.materials)
        return;
    // The history takes the present list, so this must come before the list is replaced.
    vn_modelSaveHistoryMaterials(copy.model);
    vn_modelSetMaterials(copy.model, copy.materials);
    // Looks for materials that came in since the snapshot: with A, B kept and A, C now, only C is
    // considered. The model has its old list back by then, so it no longer counts as a user of C.
    for (__VN_Material *material : now)
        if (!std::ranges::count(copy.materials, material) && !VN_materialStillUsed(material))
            VN_edDisposeMaterial(material, /*freeIt=*/1);
}

void vn_paintMappingRestore(__VN_Elem *element)
{
    __VN_Model *model = vn_modelOf(element);
    for (const KeptTexture &copy : kept.textures) {
        __VN_LclMap &texture = *copy.texture;
        VN_strSet(&texture.picName, copy.picture.c_str());
        VN_strSet(&texture.fileName, copy.file.c_str());
        texture.method = copy.method;
        texture.uvSwap = copy.uvSwap;
        texture.uRepeat = copy.uRepeat;
        texture.uAlternate = copy.uAlternate;
        texture.uScale = copy.uScale;
        texture.vScale = copy.vScale;
        texture.uOffset = copy.uOffset;
        texture.vOffset = copy.vOffset;
        // Follows the assignments, so that the wrapping is set from the restored values.
        VN_txt2dSetWrap(model, &texture);
        VN_texture2DSetDirty(&texture);
    }
    // Lists come before meshes, because the material numbers that are put back into the polygons
    // refer to the kept lists.
    for (const KeptMaterials &copy : kept.materials)
        restore(copy);
    for (const KeptMesh &copy : kept.meshes)
        restore(copy);
}

void vn_paintMappingSnapshotFree()
{
    kept = {};
}

// ---- Converting a projection to coordinates of the surface

bool vn_paintConvertToUVMapping(__VN_LclMap *texture)
{
    vn_PaintClip *clip = vn_paintClipWith(texture);
    // The method must lie in the range of projections. Coordinates of the surface are excluded
    // separately, as there is nothing to convert then.
    if (!clip || texture->method < VN_T2D_XY || texture->method > VN_T2D_SPHERICAL ||
        texture->method == VN_T2D_UV)
        return false;
    // Accepts whatever arguments the dialog's three callbacks get and ignores them.
    const auto nothing = [](auto...) {};
    if (!vn_runDialog(dialogs::convert_to_uv_mapping::DIALOG, nothing, nothing, nothing))
        return false;

    if (clip != vn_paintSession->clip)
        vn_paintClipActivate(clip);
    // Another model can share the texture, so the state of each user is kept, not just that of the
    // painted model. This has to happen before vn_useTextureCoordinates changes them.
    for (__VN_Model *model : vn_modelsWithTexture(texture)) {
        keepMesh(model);
        keepMaterials(model);
    }
    vn_useTextureCoordinates(texture, vn_paintSession->model);
    vn_paintClipActivate(clip);
    return true;
}
