#include "core/model/graflist/display_record.h"

#include <algorithm>

#include "core/geometry/digest.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/material.h"
#include "core/matter/render/rendertri.h"
#include "core/matter/texture2d.h"
#include "core/model/graflist/display_triangles.h"
#include "core/model/graflist/gprops.h"
#include "core/model/graflist/shown_model.h"
#include "core/model/graflist/shown_texture.h"
#include "core/model/model.h"

// The triangles of a model on their way to the display: looked up, sorted by what they look like, and kept.

static int chainLength(const __VN_LclMap *texture)
{
    int length = 0;
    for (; texture; texture = texture->next)
        ++length;
    return length;
}

vn_AsDrawn::vn_AsDrawn(__VN_Model *which)
    : model(which), materials(which->mtrl), nbMaterials(which->nbMtrl), texture(which->txt),
      nbTextures(which->nbTxt), shown(which->shown), matteMode(which->matteMode)
{
    __VN_Material **found;
    int count;
    __VN_LclMap *foundTexture;
    VN_findMatInfo(model, &found, &count, &foundTexture);
    model->mtrl = found;
    model->nbMtrl = count;
    model->txt = foundTexture;
    model->nbTxt = chainLength(model->txt);
    model->shown = 1;
    model->matteMode = 0;
}

vn_AsDrawn::~vn_AsDrawn()
{
    model->mtrl = materials;
    model->nbMtrl = nbMaterials;
    model->txt = texture;
    model->nbTxt = nbTextures;
    model->shown = shown;
    model->matteMode = matteMode;
}

static int placeInChain(const __VN_LclMap *first, const __VN_LclMap *wanted)
{
    for (int place = 0; first; first = first->next, ++place)
        if (first == wanted)
            return place;
    return -1;
}

vn_ShownTexture vn_shownTexture(const __VN_Model *model, const __VN_Material &material,
                                const VN_GpropsGbl &shared)
{
    if (__VN_LclMap *top = shared.topTexture) {
        if (const int place = placeInChain(material.texture2D, top); place >= 0)
            return {top, place};
        if (const int place = placeInChain(model->txt, top); place >= 0 && !material.texture2D)
            return {top, material.nbTexture2D + place};
    }

    __VN_LclMap *global = shared.glbTextures ? model->txt : nullptr;
    const bool isCurrent = !shared.lclCurrentOnly || (model->curMtrl >= 0 && model->curMtrl < model->nbMtrl &&
                                                      model->mtrl[model->curMtrl] == &material);
    if (material.texture2D && shared.lclTextures && isCurrent && (!global || shared.lclOverGlobal))
        return {material.texture2D, 0};
    return {global, material.nbTexture2D};
}

// ---- What it is made from

static void addPlacement(vn_Digest *digest, const __VN_LclMap *texture)
{
    if (!texture)
        return;
    for (const float part : {texture->uScale, texture->vScale, texture->uOffset, texture->vOffset})
        digest->add(part);
    for (const int part :
         {int(texture->method), int(texture->uRepeat), int(texture->vRepeat), int(texture->uvSwap)})
        digest->add(part);
}

static uint64_t sourceOf(const __VN_Model *model, const VN_GpropsGbl &shared)
{
    vn_Digest digest;
    digest.add(vn_renderSource(model));
    for (const int setting :
         {shared.glbTextures, shared.lclTextures, shared.lclOverGlobal, shared.lclCurrentOnly,
          shared.lclCurrentOnly ? model->curMtrl : 0, shared.tiling, shared.patch_lod})
        digest.add(setting);
    for (int i = 0; i < model->nbMtrl; ++i) {
        digest.add(model->mtrl[i]->shadingModel);
        addPlacement(&digest, model->mtrl[i]->texture2D);
    }
    addPlacement(&digest, model->txt);
    if (shared.topTexture) {
        digest.add(shared.topTexture);
        addPlacement(&digest, shared.topTexture);
    }
    return digest.value();
}

// ---- Arrays

static gl::Arrays::Vertex shownVertex(const VN_RVertex &vertex, const VN_Vector &normal,
                                      const vn_ShownTexture &look, bool isTiled)
{
    const VN_Vector &place = vertex.position;
    __VN_Tcoord pair = {0, 0};
    if (look.texture && vertex.tcoords) {
        pair = vertex.tcoords[look.pair];
        VN_txtApplyTransform(look.texture, &pair);
        if (!isTiled) { // else the prepared picture holds the repeats
            const auto u = float(look.texture->uRepeat), v = float(look.texture->vRepeat);
            pair = look.texture->uvSwap ? __VN_Tcoord{pair.u * v, pair.v * u}
                                        : __VN_Tcoord{pair.u * u, pair.v * v};
        }
    }
    return {{place.x, place.y, place.z},
            {normal.x, normal.y, normal.z},
            {pair.u, pair.v},
            vertex.color | 0xff000000};
}

// Vertices that several triangles share stay shared, but for flat triangles, which have the normal of their first one.
// `numbers` has a place for each render vertex, all NONE before and after.
static constexpr uint32_t NONE = ~0u;

static std::shared_ptr<gl::Arrays> arraysOf(const __VN_Model *model, const std::vector<int> &triangles,
                                            const vn_ShownTexture &look, bool isFlat, bool isTiled,
                                            std::vector<uint32_t> &numbers)
{
    auto arrays = std::make_shared<gl::Arrays>();
    arrays->corners.reserve(3 * triangles.size());
    for (const int i : triangles)
        for (const VN_RVertex *vertex : model->renTri[i].vertex) {
            uint32_t &known = numbers[size_t(vertex - model->renVrt)];
            if (known == NONE || isFlat) {
                known = uint32_t(arrays->vertices.size());
                const VN_RVertex *shading = isFlat ? model->renTri[i].vertex[0] : vertex;
                arrays->vertices.push_back(shownVertex(*vertex, shading->normal, look, isTiled));
            }
            arrays->corners.push_back(known);
        }
    for (const int i : triangles)
        for (const VN_RVertex *vertex : model->renTri[i].vertex)
            numbers[size_t(vertex - model->renVrt)] = NONE;

    std::copy_n(arrays->vertices[0].place, 3, arrays->min);
    std::copy_n(arrays->vertices[0].place, 3, arrays->max);
    for (const gl::Arrays::Vertex &vertex : arrays->vertices)
        for (int i = 0; i < 3; ++i) {
            arrays->min[i] = std::min(arrays->min[i], vertex.place[i]);
            arrays->max[i] = std::max(arrays->max[i], vertex.place[i]);
        }
    return arrays;
}

static std::vector<VN_Tmesh::Part> partsOf(const __VN_Model *model, const VN_GpropsGbl &shared)
{
    std::vector<const __VN_Material *> materials;
    std::vector<std::vector<int>> triangles; // of each
    size_t now = 0;
    for (int i = 0; i < model->nbRenTri; ++i) {
        const __VN_Material *own = model->renTri[i].material, *material = own ? own : &VN_defaultMaterial;
        if (now >= materials.size() || materials[now] != material)
            now = size_t(std::ranges::find(materials, material) - materials.begin());
        if (now == materials.size()) {
            materials.push_back(material);
            triangles.emplace_back();
        }
        triangles[now].push_back(i);
    }

    std::vector<VN_Tmesh::Part> parts;
    std::vector<uint32_t> numbers(size_t(model->nbRenVrt), NONE);
    for (size_t i = 0; i < materials.size(); ++i) {
        const __VN_Material &material = *materials[i];
        if (material.shadingModel == VN_SHADING_SHADOW_ONLY)
            continue;
        const vn_ShownTexture look = vn_shownTexture(model, material, shared);
        const bool isFlat = material.shadingModel == VN_SHADING_FACE_DIFFUSE;
        parts.push_back(
            {&material, look.texture, arraysOf(model, triangles[i], look, isFlat, shared.tiling, numbers)});
    }
    return parts;
}

// ---- The record

// Finer or coarser than the model says itself: these triangles are of no use to a render.
static void collect(__VN_Model *model, int precision)
{
    const bool isSampled = model->type == VN_MODELTYPE_PATCH || model->type == VN_MODELTYPE_NURBS_SURFACE;
    if (precision <= 0 || !isSampled)
        return VN_collect(model);
    VN_makeTriangles(model, QLN_GEOM_CURRENT, 0, precision);
    VN_textureVerts(model);
}

int VN_modelGlist(__VN_Model *model, VN_GraphicProps *props)
{
    if (!model)
        return 23;
    if (!vn_modelHasSurface(model) || !model->definition || model->role == VN_ALGO_INSTANCE ||
        model->role == VN_ALGO_CUS_ICON)
        return VN_DRAW_DONE;

    const uint64_t shape = vn_shapeState(model);
    if (model->tmesh && model->tmesh->shape != shape)
        VN_mdlRemoveTmesh(model);
    const vn_AsDrawn drawn(model);
    const uint64_t source = sourceOf(model, *props->glbVar);
    if (model->tmesh) {
        std::vector<VN_Tmesh::Look> &looks = model->tmesh->looks;
        const auto known = std::ranges::find(looks, source, &VN_Tmesh::Look::madeFrom);
        if (known != looks.end()) {
            std::rotate(looks.begin(), known, known + 1);
            return VN_DRAW_DONE;
        }
    }
    if (vn_drawStopped(props))
        return VN_DRAW_STOPPED;

    collect(model, props->glbVar->patch_lod);
    if (!model->tmesh)
        model->tmesh = new VN_Tmesh{.shape = shape, .looks = {}, .glObject = -1};
    constexpr size_t MOST_LOOKS = 8;
    std::vector<VN_Tmesh::Look> &looks = model->tmesh->looks;
    looks.insert(looks.begin(), {source, partsOf(model, *props->glbVar)});
    looks.resize(std::min(looks.size(), MOST_LOOKS));
    return VN_DRAW_DONE;
}

void VN_mdlRemoveTmesh(__VN_Model *model)
{
    if (!model || !model->tmesh)
        return;

    if (const int32_t object = model->tmesh->glObject; object != -1)
        gl::delobj(object);
    delete model->tmesh;
    model->tmesh = nullptr;
}
