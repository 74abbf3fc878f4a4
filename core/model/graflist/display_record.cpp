/*
 * Keeps a model's vertex arrays in its tmesh and remakes only what has changed. VN_modelGlist
 * lends the model its inherited look and hashes that look; the record holds a second state for the
 * shape. By these it reuses a kept look, updates the arrays after a mesh change, or makes
 * triangles and arrays anew. vn_makeGlistsAhead makes first records in batches, with the same
 * hash, so that the later call finds them ready. Hashing and making must both happen while the
 * look is lent.
 */
#include "core/model/graflist/display_record.h"

#include <algorithm>
#include <deque>
#include <new>
#include <string.h>

#include "core/geometry/digest.h"
#include "core/geometry/mesh.h"
#include "core/geometry/mesh_changes.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/material.h"
#include "core/matter/render/rendertri.h"
#include "core/matter/render/shape_state.h"
#include "core/matter/texture2d.h"
#include "core/model/graflist/display_arrays.h"
#include "core/model/graflist/display_triangles.h"
#include "core/model/graflist/gprops.h"
#include "core/model/graflist/shown_model.h"
#include "core/model/graflist/shown_texture.h"
#include "core/model/model.h"
#include "core/system/check.h"
#include "core/system/errors.h"
#include "core/system/parallel.h"
#include "core/system/status.h"

// Prepares the triangles of a model for display: finds them, makes arrays (display_arrays.h) and keeps these.

static int chainLength(const __VN_LclMap *texture)
{
    int length = 0;
    for (; texture; texture = texture->next)
        ++length;
    return length;
}

// The initializers save the model's own fields before the body overwrites them. The local
// `materials` hides the member of that name, so the member keeps the old array for the destructor.
vn_WithInheritedLook::vn_WithInheritedLook(__VN_Model *model)
    : model(model), materials(model->mtrl), nbMaterials(model->nbMtrl), texture(model->txt),
      nbTextures(model->nbTxt), shown(model->shown), matteMode(model->matteMode)
{
    __VN_Material **materials;
    int count;
    __VN_LclMap *foundTexture;
    VN_findMatInfo(model, &materials, &count, &foundTexture);
    model->mtrl = materials;
    model->nbMtrl = count;
    model->txt = foundTexture;
    model->nbTxt = chainLength(model->txt);
    model->shown = 1;
    model->matteMode = 0;
}

// Writes back the saved values, so changes made to these fields in the meantime are lost. Two
// objects for one model must end in reverse order, or the lent look stays in the model.
vn_WithInheritedLook::~vn_WithInheritedLook()
{
    model->mtrl = materials;
    model->nbMtrl = nbMaterials;
    model->txt = texture;
    model->nbTxt = nbTextures;
    model->shown = shown;
    model->matteMode = matteMode;
}

static int indexInChain(const __VN_LclMap *first, const __VN_LclMap *wanted)
{
    for (int index = 0; first; first = first->next, ++index)
        if (first == wanted)
            return index;
    return -1;
}

// The index counts the material's own textures first and the model's after them: with 2 textures
// in the material, the model's first one gets index 2, even if the texture returned is null.
vn_ShownTexture vn_shownTexture(const __VN_Model *model, const __VN_Material &material,
                                const VN_GpropsGbl &shared)
{
    // A topTexture found in neither chain, or found in the model's chain while the material has a
    // texture of its own, leaves the choice to the settings below.
    if (__VN_LclMap *top = shared.topTexture) {
        if (const int index = indexInChain(material.texture2D, top); index >= 0)
            return {top, index};
        if (const int index = indexInChain(model->txt, top); index >= 0 && !material.texture2D)
            return {top, material.nbTexture2D + index};
    }

    __VN_LclMap *global = shared.glbTextures ? model->txt : nullptr;
    // The range is tested before the array is read; with curMtrl outside it, no material counts as
    // current.
    const bool isCurrent = !shared.lclCurrentOnly || (model->curMtrl >= 0 && model->curMtrl < model->nbMtrl &&
                                                      model->mtrl[model->curMtrl] == &material);
    // If both kinds are switched on and present, lclOverGlobal decides.
    if (material.texture2D && shared.lclTextures && isCurrent && (!global || shared.lclOverGlobal))
        return {material.texture2D, 0};
    return {global, material.nbTexture2D};
}

// ---- The state from which a record is made

static void addPlacement(vn_Digest *digest, const __VN_LclMap *texture)
{
    // Only the texture passed in is hashed, not those chained behind it; null adds nothing.
    if (!texture)
        return;
    for (const float value : {texture->uScale, texture->vScale, texture->uOffset, texture->vOffset})
        digest->add(value);
    for (const int value :
         {int(texture->method), int(texture->uRepeat), int(texture->vRepeat), int(texture->uvSwap)})
        digest->add(value);
}

static uint64_t sourceOf(const __VN_Model *model, const VN_GpropsGbl &shared)
{
    vn_Digest digest;
    digest.add(vn_looksState(model));
    // curMtrl goes in as 0 unless lclCurrentOnly is set, because vn_shownTexture reads it only
    // then.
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

// ---- The record

static VN_Mesh *meshOf(const __VN_Model *model)
{
    return model->type == VN_MODELTYPE_MESH ? static_cast<VN_Mesh *>(model->definition) : nullptr;
}

// Takes the states as they are now, so nothing may change the model between making its triangles
// and this call.
static VN_Tmesh *newRecord(const __VN_Model *model)
{
    VN_Mesh *mesh = meshOf(model);
    return new VN_Tmesh{.shape = vn_shapeState(model),
                        .meshState = mesh ? vn_meshState(mesh) : 0,
                        .looks = {},
                        .drawing = {}};
}

// Checks the updated arrays against new ones: a command may have changed the mesh in places that it didn't report.
static bool areAsMadeAnew(__VN_Model *model, const std::vector<VN_Tmesh::Part> &parts,
                          const VN_GpropsGbl &shared)
{
    VN_collect(model);
    const std::vector<VN_Tmesh::Part> expected = vn_displayParts(model, shared);
    // Compares what each corner refers to, not the indices: corner 5 may use vertex 2 here and
    // vertex 4 there if their bytes are equal. The loop ends with the shorter array, and the sizes
    // are compared afterwards.
    const auto isSame = [](const VN_Tmesh::Part &a, const VN_Tmesh::Part &b) {
        const auto &arraysA = a.rows->arrays, &arraysB = b.rows->arrays;
        for (size_t i = 0; i < std::min(arraysA.corners.size(), arraysB.corners.size()); ++i)
            if (memcmp(&arraysA.vertices[arraysA.corners[i]], &arraysB.vertices[arraysB.corners[i]],
                       sizeof arraysA.vertices[0]) != 0)
                return false;
        return a.material == b.material && arraysA.corners.size() == arraysB.corners.size();
    };
    return std::ranges::equal(parts, expected, isSame);
}

// Updates the arrays of a mesh in which some points have moved. Returns false if they have to be made anew
static bool followMesh(__VN_Model *model, const VN_GpropsGbl &shared)
{
    VN_Tmesh &record = *model->tmesh;
    VN_Mesh *mesh = meshOf(model);
    vn_MeshChange change;
    // Only the front look is updated, so a second look would keep the old points. The shape state
    // computed with the former mesh state must still match, which shows that nothing besides the
    // mesh differs. The order counts: vn_meshChangedSince fills `change` before
    // vn_renewDisplayParts uses it. After false, makeRecord discards the record.
    if (!mesh || record.looks.size() != 1 || record.drawing || model->bboxDisp ||
        record.shape != vn_shapeState(model, record.meshState) ||
        !vn_meshChangedSince(mesh, record.meshState, &change) ||
        !vn_renewDisplayParts(model, shared, change, &record.looks.front()))
        return false;
    // Without the new states, the next call would take the updated arrays for outdated ones.
    record.shape = vn_shapeState(model);
    record.meshState = vn_meshState(mesh);
    VN_CHECK(areAsMadeAnew(model, record.looks.front().parts, shared));
    return true;
}

static bool hasOwnTriangles(const __VN_Model *model)
{
    return vn_modelHasSurface(model) && model->definition && model->role != VN_ALGO_INSTANCE &&
           model->role != VN_ALGO_CUS_ICON;
}

// Whether the triangles are finer or coarser than the model's own settings say, so that renders can't use them.
static bool hasOtherPrecision(const __VN_Model *model, const VN_GpropsGbl &shared)
{
    const bool isSampled = model->type == VN_MODELTYPE_PATCH || model->type == VN_MODELTYPE_NURBS_SURFACE;
    return isSampled && shared.patch_lod > 0;
}

static void makeTriangles(__VN_Model *model, const VN_GpropsGbl &shared)
{
    // VN_makeTriangles also frees the model's record, with all its looks; callers must read tmesh
    // again afterwards.
    if (!hasOtherPrecision(model, shared))
        return VN_collect(model);
    VN_makeTriangles(model, QLN_GEOM_CURRENT, /*shape=*/0, shared.patch_lod);
    VN_textureVerts(model);
}

static void makeAhead(std::span<__VN_Model *const> models, const VN_GpropsGbl &shared)
{
    // A deque leaves its elements in place as it grows, whereas a vector would have to move them,
    // and their destructors write to the models. The looks stay lent until the end, since sourceOf
    // below must hash what makeRecord will hash. A model listed twice would save the lent look as
    // its own.
    std::deque<vn_WithInheritedLook> drawn;
    std::vector<__VN_Model *> fresh;
    for (__VN_Model *model : models)
        if (!model->tmesh && hasOwnTriangles(model) && !hasOtherPrecision(model, shared)) {
            drawn.emplace_back(model);
            fresh.push_back(model);
        }

    // Models that aren't returned keep a null tmesh and are left to VN_modelGlist.
    const std::vector<__VN_Model *> made = vn_collectSmallModels(fresh);
    const auto count = int64_t(made.size());
    std::vector<std::vector<VN_Tmesh::Part>> parts(made.size());
    // 1024 models give 8 here; 100 models give 0, which max raises to 1. Each pass writes only its
    // own parts[i], so no lock is needed, and the records are attached after the loop.
    VN_parallelFor(count, std::max<int64_t>(1, count / 128), [&](int64_t first, int64_t last) {
        for (auto i = size_t(first); i < size_t(last); ++i)
            parts[i] = vn_displayParts(made[i], shared);
    });
    for (size_t i = 0; i < made.size(); ++i) {
        made[i]->tmesh = newRecord(made[i]);
        made[i]->tmesh->looks.push_back({sourceOf(made[i], shared), std::move(parts[i])});
    }
}

int vn_makeGlistsAhead(std::span<__VN_Model *const> models, VN_GraphicProps *props)
{
    constexpr size_t modelsPerCheck = 1024; // models between two checks whether the user stops the drawing
    // 2500 models are taken as 1024, 1024 and 452.
    for (size_t first = 0; first < models.size(); first += modelsPerCheck) {
        if (vn_drawStopped(props))
            return VN_DRAW_STOPPED;
        try {
            makeAhead(models.subspan(first, std::min(modelsPerCheck, models.size() - first)), *props->glbVar);
        } catch (const std::bad_alloc &) { // VN_modelGlist makes the rest, and reports models that don't fit
            return VN_DRAW_DONE;
        }
    }
    return VN_DRAW_DONE;
}

static int makeRecord(__VN_Model *model, VN_GraphicProps *props)
{
    const vn_WithInheritedLook drawn(model);
    const uint64_t source = sourceOf(model, *props->glbVar);
    // An outdated record survives only if its front look has the wanted source and followMesh can
    // update it. Then the search below finds that look at once.
    if (model->tmesh && model->tmesh->shape != vn_shapeState(model) &&
        (model->tmesh->looks.empty() || model->tmesh->looks.front().madeFrom != source ||
         !followMesh(model, *props->glbVar)))
        VN_mdlRemoveTmesh(model);
    if (model->tmesh) {
        std::vector<VN_Tmesh::Look> &looks = model->tmesh->looks;
        const auto known = std::ranges::find(looks, source, &VN_Tmesh::Look::madeFrom);
        if (known != looks.end()) {
            // Moves the found look to the front and keeps the order of the others: A B C becomes C
            // A B.
            std::rotate(looks.begin(), known, known + 1);
            return VN_DRAW_DONE;
        }
    }
    // A known look is served even when the drawing is being stopped; only the costly making is
    // given up.
    if (vn_drawStopped(props))
        return VN_DRAW_STOPPED;

    makeTriangles(model, *props->glbVar);
    // Tested after makeTriangles, which may have freed the record.
    if (!model->tmesh)
        model->tmesh = newRecord(model);
    constexpr size_t MOST_LOOKS = 8;
    std::vector<VN_Tmesh::Look> &looks = model->tmesh->looks;
    looks.insert(looks.begin(), {source, vn_displayParts(model, *props->glbVar)});
    // The looks are ordered by last use, so a ninth one pushes out the one unused for longest.
    looks.resize(std::min(looks.size(), MOST_LOOKS));
    return VN_DRAW_DONE;
}

int VN_modelGlist(__VN_Model *model, VN_GraphicProps *props)
{
    if (!model)
        return VN_DRAW_NO_MODEL;
    if (!hasOwnTriangles(model))
        return VN_DRAW_DONE;

    try {
        return makeRecord(model, props);
    } catch (const std::bad_alloc &) {
        // The model has its own look back by now, as unwinding has destroyed `drawn`. The answer
        // is the same as after success; only the message and the null tmesh tell the difference.
        VN_mdlRemoveTmesh(model);
        vn_printMessage(VN_SEVERITY_ERROR, "%s isn't shown shaded: it needs more memory than there is",
                        model->name);
        return VN_DRAW_DONE;
    }
}

void VN_mdlRemoveTmesh(__VN_Model *model)
{
    if (!model || !model->tmesh)
        return;

    delete model->tmesh;
    // Null means that there is no record, which makeAhead and makeRecord test.
    model->tmesh = nullptr;
}
