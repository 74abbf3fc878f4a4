// Vertices and triangles of a model for the renderer.

#include "core/matter/render/rendertri.h"

#include <algorithm>
#include <mutex>
#include <new>
#include <optional>
#include <stdlib.h>
#include <string.h>
#include <unordered_map>
#include <utility>

#include "core/database/settings.h"
#include "core/deform/metaball.h"
#include "core/deform/metaball/metaball_triangles.h"
#include "core/geometry/digest.h"
#include "core/geometry/mesh.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/triangles.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/material.h"
#include "core/matter/render/framestate.h"
#include "core/matter/render/shape_state.h"
#include "core/matter/texture2d.h"
#include "core/model/geometry_kind.h"
#include "core/model/model.h"
#include "core/model/placement.h"
#include "core/system/matrix.h"
#include "core/system/memory_refusals.h"
#include "core/system/parallel.h"

// Prefers orgdef, then the current entry of data. The candidate counts only if it has as many
// points as the present shape; otherwise the shape serves as its own rest geometry, which callers
// detect by comparing the result with model->definition.
void *vn_restGeometry(const __VN_Model *model)
{
    void *rest = model->orgdef ? model->orgdef : model->nbdef > 0 ? model->data[model->curdef] : nullptr;
    const vn_GeometryKind *kind = vn_geometryKind(model->type);
    const bool fits = rest && kind && kind->nbPoints(rest) == kind->nbPoints(model->definition);
    return fits ? rest : model->definition;
}

static void makeShape(__VN_Model *model, int detail)
{
    // From here until setSource the arrays count as out of date, so a failure in between can't
    // leave a hash that vouches for half-made contents.
    model->renSource = 0;
    // vn_meshRenewTriangles gets the old arrays of a mesh and can fill them again. For the other
    // kinds, and for boxes, they are freed first.
    const bool canFillAgain = model->type == VN_MODELTYPE_MESH && model->definition && !model->bboxDisp;
    if (!canFillAgain)
        vn_freeRenderArrays(model);
    // The box comes before the test of the definition, so even a model without geometry can show
    // one.
    if (model->bboxDisp)
        return VN_bounding2triangle(model);
    if (!model->definition)
        return;

    void *rest = vn_restGeometry(model), *shape = model->definition;
    int *nbVertices = &model->nbRenVrt, *nbTriangles = &model->nbRenTri;
    VN_RVertex **vertices = &model->renVrt;
    tn **triangles = &model->renTri;
    switch (model->type) {
    case VN_MODELTYPE_PATCH:
        return vn_patch2triangle(static_cast<VN_Patch *>(rest), static_cast<VN_Patch *>(shape), /*unused=*/0,
                                 model->mtrl, model->elem, nbVertices, vertices, nbTriangles, triangles,
                                 detail);
    case VN_MODELTYPE_FACE:
        return VN_face2triangle(static_cast<VN_Face *>(rest), static_cast<VN_Face *>(shape), model->mtrl,
                                model->elem, nbVertices, vertices, nbTriangles, triangles);
    case VN_MODELTYPE_MESH:
        return vn_meshRenewTriangles(static_cast<VN_Mesh *>(rest), static_cast<VN_Mesh *>(shape),
                                     model->nbMtrl, model->mtrl, model->elem, nbVertices, vertices,
                                     nbTriangles, triangles, model->txt);
    case VN_MODELTYPE_META_SYSTEM:
        return VN_metaTriangles(static_cast<VN_MetaSystem *>(shape), model->mtrl, model->elem, nbVertices,
                                vertices, nbTriangles, triangles, /*fine=*/1);
    case VN_MODELTYPE_NURBS_SURFACE:
        return VN_nurbs2Triangle(static_cast<VN_NurbsSrf *>(rest), static_cast<VN_NurbsSrf *>(shape),
                                 model->mtrl, model->elem, nbVertices, vertices, nbTriangles, triangles,
                                 detail);
    default:
        return;
    }
}

// Whether the points of a deformed model are mirrored against the model itself: they lie in the space of the father
// that deforms it.
static bool arePointsMirrored(const __VN_Model *model)
{
    // Only a difference between the signs counts: determinants of -1 and 1 mean mirrored points,
    // while -1 and -1 cancel out.
    return !model->bboxDisp && model->latdep &&
           (VN_matrixDeterminant3(model->gmat) < 0) != (VN_matrixDeterminant3(model->latdep->gmat) < 0);
}

static void turnNormals(__VN_Model *model)
{
    for (int i = 0; i < model->nbRenVrt; ++i) {
        VN_Vector &normal = model->renVrt[i].normal;
        normal = {-normal.x, -normal.y, -normal.z};
    }
}

// The functions that make shapes leave out parts for which there is no memory, so refused allocations are counted.
static void makeWholeShape(__VN_Model *model, int detail)
{
    const int64_t refusals = vn_memoryRefusals();
    try {
        makeShape(model, detail);
        // Thrown inside the try block, so that a shape with gaps is freed by the same handler as
        // one whose allocation threw.
        if (vn_memoryRefusals() != refusals)
            throw std::bad_alloc();
    } catch (const std::bad_alloc &) {
        vn_freeRenderArrays(model);
        throw;
    }
}

// Triangles come out in their basic order and without texture coordinates, and renSource stays 0.
// finish does the rest, so a caller that uses this function alone must orient the triangles
// itself.
void VN_makeVertices(__VN_Model *model, int detail)
{
    if (!model)
        return;
    makeWholeShape(model, detail);
    // Mirrored points reverse the normals. Meshes need no correction, since they compute theirs accordingly.
    if (model->type != VN_MODELTYPE_MESH && arePointsMirrored(model))
        turnNormals(model);
}

// Lets the mesh code find materials with textures of their own. Polygons on both sides of such a material's border
// don't share render vertices.
static const bool isTextureKnown = [] {
    // This runs during static initialisation, before main; the variable exists only to have the
    // assignment made. A material whose texture is the given map itself doesn't count as having
    // its own.
    vn_hasOwnTexture = [](const __VN_Material *material, const __VN_LclMap *map) {
        return material->texture2D && material->texture2D != map;
    };
    return true;
}();

void vn_orientTriangles(const __VN_Model *model, std::span<tn> triangles)
{
    // A left-handed system and a mirrored model cancel each other out, so triangles are reversed
    // if just one of the two applies: corners a, b, c become a, c, b. A second call would undo the
    // first, so call it once for each newly made array.
    if (vn_isShownMirrored(model) == !VN_rightHand)
        return;
    for (tn &triangle : triangles)
        std::swap(triangle.vertex[1], triangle.vertex[2]);
}

static std::span<tn> trianglesOf(const __VN_Model *model)
{
    return {model->renTri, size_t(model->nbRenTri)};
}

// Works on a model without arrays too, since free accepts null. SavedArrays::save relies on this:
// it sets the pointers to null first, and only the counts and renSource are left to clear.
void vn_freeRenderArrays(__VN_Model *model)
{
    free(model->renVrt);
    free(model->renTri);
    free(model->tcoord);
    model->renVrt = nullptr;
    model->renTri = nullptr;
    model->tcoord = nullptr;
    model->nbRenVrt = model->nbRenTri = model->nbTcoord = 0;
    model->renSource = 0;
}

// ---- Hashes that show whether a model has changed

static void addTextures(vn_Digest *digest, const __VN_LclMap *texture, int count)
{
    // The count is hashed apart from the chain because it decides how many textures are used. The
    // address of each texture goes in as well, so an exchanged texture changes the hash even if
    // its settings are equal.
    digest->add(count);
    for (; texture; texture = texture->next) {
        digest->add(texture);
        digest->add(int(texture->method));
        for (const VN_Vector *vector : {&texture->rot, &texture->trans, &texture->scal})
            digest->add(vector, sizeof *vector);
    }
}

static uint16_t lookFlags(const VN_Mesh *mesh)
{
    // These three flags are masked out, so that arrays stay valid when nothing but they have
    // changed.
    return mesh->flags & ~(VN_MESH_POSTPONES_NORMALS | VN_MESH_POLYGONS_WAIT | VN_MESH_CORNERS_WAIT);
}

// Metaballs notify their system when they change, which then drops its triangles.
// meshState: replaces the mesh's own state, unless it is 0
static void addShape(vn_Digest *digest, void *shape, VN_ModelType type, uint64_t meshState = 0)
{
    switch (type) {
    case VN_MODELTYPE_MESH:
        // A mesh contributes its state number instead of its points, so a change of points that
        // doesn't renew this state goes unnoticed here. The other surfaces are hashed by their
        // contents.
        digest->add(meshState ? meshState : vn_meshState(static_cast<VN_Mesh *>(shape)));
        return digest->add(lookFlags(static_cast<VN_Mesh *>(shape)));
    case VN_MODELTYPE_PATCH:
        return digest->addPatch(*static_cast<VN_Patch *>(shape));
    case VN_MODELTYPE_FACE:
        return digest->addFace(*static_cast<VN_Face *>(shape));
    case VN_MODELTYPE_NURBS_SURFACE:
        return digest->addTrimmed(*static_cast<VN_NurbsSrf *>(shape));
    case VN_MODELTYPE_META_SYSTEM:
        return digest->add(static_cast<VN_MetaSystem *>(shape)->fineStep);
    default:
        return;
    }
}

uint64_t vn_shapeState(const __VN_Model *model, uint64_t meshState)
{
    // 0 is reserved for a model without a definition. Callers take it as "no shape" and never look
    // for arrays under it.
    if (!model->definition)
        return 0;

    vn_Digest digest;
    digest.add(int(model->bboxDisp));
    if (model->bboxDisp) {
        digest.add(&model->bmin, sizeof model->bmin);
        digest.add(&model->bmax, sizeof model->bmax);
    }
    addShape(&digest, model->definition, model->type, meshState);
    // meshState replaces only the state of the deformed mesh; the rest geometry is hashed with its
    // own. If both are the same object, it is hashed once.
    if (void *rest = vn_restGeometry(model); rest != model->definition)
        addShape(&digest, rest, model->type);
    digest.add(int(VN_rightHand));
    return digest.value();
}

static void addLooks(vn_Digest *digest, const __VN_Model *model)
{
    digest->add(int(vn_isShownMirrored(model))); // the order of the triangles' corners depends on it
    // makeShape hands the element to the functions that build triangles, so arrays can't pass to a
    // model with another element.
    digest->add(model->elem);
    digest->add(int(model->nbMtrl));
    for (int i = 0; model->mtrl && i < model->nbMtrl; ++i) {
        digest->add(model->mtrl[i]);
        addTextures(digest, model->mtrl[i]->texture2D, model->mtrl[i]->nbTexture2D);
    }
    addTextures(digest, model->txt, model->nbTxt);
}

uint64_t vn_shapeState(const __VN_Model *model)
{
    return vn_shapeState(model, /*meshState=*/0);
}

uint64_t vn_looksState(const __VN_Model *model)
{
    vn_Digest digest;
    addLooks(&digest, model);
    return digest.value();
}

uint64_t vn_renderSourceState(const __VN_Model *model)
{
    const uint64_t shape = vn_shapeState(model);
    // Without this return, the hash of the looks would turn a missing shape into a number that
    // seems valid.
    if (!shape)
        return 0;

    vn_Digest digest;
    digest.add(shape);
    addLooks(&digest, model);
    return digest.value();
}

// ---- Arrays without a model. The expansions of instances are freed after a render, but their arrays are kept

namespace
{
// Owns the three arrays while no model does. The source travels with them, so that the model that
// takes them over knows what they show.
struct Arrays {
    uint64_t source;
    int32_t nbVertices, nbTriangles, nbPairs;
    VN_RVertex *vertices;
    tn *triangles;
    __VN_Tcoord *pairs;
};

// Arrays by a hash of their contents, or by the model that they are kept for
class SavedArrays
{
  public:
    ~SavedArrays() { drop(); }

    void save(uint64_t key, __VN_Model *model)
    {
        const std::lock_guard guard(lock);
        saved.emplace(key, Arrays{model->renSource, model->nbRenVrt, model->nbRenTri, model->nbTcoord,
                                  model->renVrt, model->renTri, model->tcoord});
        // The arrays now belong to the entry. If the model kept its pointers, the call below would
        // free them.
        model->renVrt = nullptr;
        model->renTri = nullptr;
        model->tcoord = nullptr;
        vn_freeRenderArrays(model);
    }

    bool restore(uint64_t key, __VN_Model *model)
    {
        const std::lock_guard guard(lock);
        const auto entry = saved.find(key);
        if (entry == saved.end())
            return false;
        // The model's present arrays must go first, or they would leak when their pointers are
        // overwritten.
        vn_freeRenderArrays(model);
        const Arrays &arrays = entry->second;
        model->renSource = arrays.source;
        model->nbRenVrt = arrays.nbVertices;
        model->nbRenTri = arrays.nbTriangles;
        model->nbTcoord = arrays.nbPairs;
        model->renVrt = arrays.vertices;
        model->renTri = arrays.triangles;
        model->tcoord = arrays.pairs;
        // Erased only after copying, because `arrays` refers to memory inside the entry. Once
        // erased, no other model can get the same arrays.
        saved.erase(entry);
        return true;
    }

    void drop()
    {
        for (const auto &[key, arrays] : saved) {
            free(arrays.vertices);
            free(arrays.triangles);
            free(arrays.pairs);
        }
        saved.clear();
    }

  private:
    std::mutex lock; // models take arrays in parallel
    // Keys may repeat: if three equal models are saved, three entries share one hash, and each
    // restore takes one of them.
    std::unordered_multimap<uint64_t, Arrays> saved;
};
} // namespace

static SavedArrays savedArrays;    // by vn_renderSourceState
static SavedArrays outdatedArrays; // by model

void vn_saveRenderArrays(__VN_Model *first)
{
    for (__VN_Model *model = first; model; model = model->brother) {
        // Arrays with renSource 0 have no hash to be found by, so they stay with their model.
        if (model->renSource)
            savedArrays.save(model->renSource, model);
        vn_saveRenderArrays(model->son);
    }
}

static uint64_t keyOf(const __VN_Model *model)
{
    // An address identifies a model only while it exists. vn_disposeRenderArrays must therefore
    // empty its entries before the memory can be used for another model.
    return reinterpret_cast<uintptr_t>(model);
}

void vn_outdateRenderArrays(__VN_Model *model)
{
    // Only meshes can have their old arrays filled again or moved. Other kinds keep theirs until
    // renewShape finds that the hash differs.
    if (model->renSource && model->type == VN_MODELTYPE_MESH)
        outdatedArrays.save(keyOf(model), model);
}

void vn_disposeRenderArrays(__VN_Model *model)
{
    // Each restore frees what the one before it brought, so after the loop only the last arrays
    // are left for the call below.
    while (outdatedArrays.restore(keyOf(model), model)) {
    }
    vn_freeRenderArrays(model);
}

std::shared_ptr<void> vn_keptForNextFrame;

void vn_dropSavedArrays()
{
    savedArrays.drop();
    outdatedArrays.drop();
}

// ---- Triangles that follow a changed mesh

static bool isTextured(const __VN_Model *model)
{
    bool hasTexture = model->nbTxt > 0;
    for (int i = 0; model->mtrl && i < model->nbMtrl; ++i)
        hasTexture |= model->mtrl[i]->nbTexture2D > 0;
    return hasTexture;
}

// A hash of all that the triangles depend on besides the mesh. 0: the texture coordinates depend on the mesh's points
static uint64_t looksOf(const __VN_Model *model)
{
    vn_Digest digest;
    digest.add(lookFlags(static_cast<VN_Mesh *>(model->definition)));
    digest.add(int(VN_rightHand));
    addLooks(&digest, model);
    if (isTextured(model)) {
        void *rest = vn_restGeometry(model);
        // Here textures are projected on the moving points themselves, so moved triangles would
        // keep stale coordinates. With a separate rest geometry the coordinates hold as long as
        // its state does, and that state goes into the hash.
        if (rest == model->definition)
            return 0;
        addShape(&digest, rest, model->type);
    }
    return digest.value();
}

static vn_MadeTriangles *madeTriangles(const __VN_Model *model)
{
    const bool isMesh = model->type == VN_MODELTYPE_MESH && model->definition && !model->bboxDisp;
    return isMesh ? static_cast<VN_Mesh *>(model->definition)->made : nullptr;
}

static void setSource(__VN_Model *model, uint64_t source)
{
    model->renSource = source;
    // Models may share a mesh, but the mesh has only one record. It describes the arrays of the
    // model that came last; for a model with another source, moveTriangles sees the difference and
    // refuses.
    if (vn_MadeTriangles *made = madeTriangles(model)) {
        made->source = source;
        made->looks = looksOf(model);
    }
}

// Moves the triangles of an earlier frame, if the model still has them
static bool moveTriangles(__VN_Model *model, uint64_t source)
{
    const vn_MadeTriangles *made = madeTriangles(model);
    // The order matters: vn_meshMoveTriangles writes into the vertices, so it comes last, when all
    // else is known to match. The corners' order and the texture coordinates can stay, since equal
    // looks cover what they depend on.
    if (!made || !model->renSource || made->source != model->renSource || !made->looks ||
        made->looks != looksOf(model) ||
        !vn_meshMoveTriangles(static_cast<VN_Mesh *>(model->definition), model->nbRenVrt, model->renVrt))
        return false;
    // The normals are turned as in finish, because moved vertices get them anew for a right-handed
    // system.
    if (!VN_rightHand)
        turnNormals(model);
    setSource(model, source);
    return true;
}

// ---- One model

// A check for changes of the shape that weren't reported.
static bool isAsMadeAnew(const __VN_Model *model)
{
    __VN_Model anew = *model;
    anew.renVrt = nullptr;
    anew.renTri = nullptr;
    anew.tcoord = nullptr;
    auto *mesh = model->type == VN_MODELTYPE_MESH ? static_cast<VN_Mesh *>(model->definition) : nullptr;
    // The record belongs to the model's present arrays. It is set aside during the trial, which
    // must neither use nor change it, and put back afterwards.
    vn_MadeTriangles *const made = mesh ? std::exchange(mesh->made, nullptr) : nullptr;
    VN_makeVertices(&anew, /*detail=*/-1);
    if (mesh)
        mesh->made = made;
    vn_orientTriangles(model, trianglesOf(&anew));
    bool isSame = anew.nbRenTri == model->nbRenTri;
    // In a left-handed system finish has turned the model's normals but not those of the trial, so
    // only the number of triangles is compared. Vertices are reached through the triangles because
    // texturing may have appended copies, which shifts their indexes.
    for (int i = 0; isSame && VN_rightHand && i < anew.nbRenTri; ++i)
        for (int k = 0; k < 3; ++k) {
            const VN_RVertex &a = *anew.renTri[i].vertex[k], &b = *model->renTri[i].vertex[k];
            isSame &= memcmp(&a.position, &b.position, sizeof a.position) == 0 &&
                      memcmp(&a.normal, &b.normal, sizeof a.normal) == 0 && a.color == b.color;
        }
    free(anew.renVrt);
    free(anew.renTri);
    return isSame;
}

// Updates vertices and triangles. If they were made anew, returns their vn_renderSourceState: they still need texture
// coordinates
static std::optional<uint64_t> renewShape(__VN_Model *model)
{
    const bool isSeen = model->matteMode != 1 && model->shown;
    // Hidden and matte models get source 0, which leads to freed arrays below and spares them the
    // hashing.
    const uint64_t source = isSeen ? vn_renderSourceState(model) : 0;
    if (source && source != model->renSource)
        savedArrays.restore(source, model);
    // Runs only if no saved arrays matched the contents. It brings back the model's own older
    // arrays with their old source: moveTriangles may then update them, or VN_makeVertices fills
    // them again.
    if (source != model->renSource)
        outdatedArrays.restore(keyOf(model), model);
    if (source && (source == model->renSource || moveTriangles(model, source))) {
        VN_CHECK(isAsMadeAnew(model));
        return {};
    }

    if (isSeen)
        VN_makeVertices(model, /*detail=*/-1);
    if (!isSeen || model->nbRenTri <= 0) {
        vn_freeRenderArrays(model);
        return {};
    }
    // This can be 0 for a box without a definition. Its arrays are then made anew for each frame
    // and aren't saved.
    return source;
}

static void finish(__VN_Model *model, uint64_t source)
{
    // Texturing comes first, as it may replace both the vertices and their number; the steps after
    // it must see the final arrays. setSource comes last and declares them complete.
    VN_textureVerts(model);
    if (!VN_rightHand)
        turnNormals(model);
    vn_orientTriangles(model, trianglesOf(model));
    setSource(model, source);
}

void VN_collect(__VN_Model *model)
{
    if (!model || model->role == VN_ALGO_CUS_ICON)
        return;
    if (const std::optional<uint64_t> source = renewShape(model))
        finish(model, *source);
    // Reused arrays are counted too, so the statistics describe the whole scene and not just the
    // work done.
    VN_stats.vertices += model->nbRenVrt;
    VN_stats.triangles += model->nbRenTri;
    VN_stats.tcoords += model->nbTcoord;
}

// ---- Many models

// Whether a model is left to one core; large surfaces are split up for all cores. Trims may lead to other surfaces, and
// metaballs to other models, so these aren't small
static bool isSmall(const __VN_Model *model)
{
    constexpr int manyTriangles = 100000;
    switch (model->type) {
    case VN_MODELTYPE_MESH:
        // Polygons are taken as two triangles each: a mesh with 49999 of them is small, one with
        // 50000 isn't. The definition must not be null, which the caller checks first.
        return static_cast<VN_Mesh *>(model->definition)->nbPolygons < manyTriangles / 2;
    case VN_MODELTYPE_PATCH:
        return VN_patchNbTriangles(static_cast<VN_Patch *>(model->definition)) < manyTriangles;
    case VN_MODELTYPE_NURBS_SURFACE: {
        auto *surface = static_cast<VN_NurbsSrf *>(model->definition);
        return surface->noTrims <= 0 && VN_nurbsSrfNoTriangles(surface) < manyTriangles;
    }
    default:
        return false;
    }
}

std::vector<__VN_Model *> vn_collectSmallModels(std::span<__VN_Model *const> models)
{
    // Models that share a mesh go to the same core, since meshes are marked during the work.
    std::vector<__VN_Model *> ahead;
    // Each row lists indexes into `ahead` of models with the same definition. If the first and
    // third of three models share a mesh, the rows are {0, 2} and {1}.
    std::vector<std::vector<size_t>> rows;
    std::unordered_map<const void *, size_t> rowOf;
    for (__VN_Model *model : models) {
        if (!model->definition || model->role == VN_ALGO_CUS_ICON || !isSmall(model))
            continue;
        const auto [row, isNew] = rowOf.try_emplace(model->definition, rows.size());
        if (isNew)
            rows.emplace_back();
        rows[row->second].push_back(ahead.size());
        ahead.push_back(model);
    }

    // There is one slot for each model, so threads write to different elements and need no lock.
    std::vector<std::optional<uint64_t>> textured(ahead.size());
    const auto count = int64_t(rows.size());
    // Takes about 128 portions: 1000 rows go in steps of 7, and fewer than 256 rows go one by one.
    VN_parallelFor(count, std::max<int64_t>(1, count / 128), [&](int64_t first, int64_t last) {
        for (; first < last; ++first)
            for (const size_t i : rows[size_t(first)]) {
                const std::optional<uint64_t> source = renewShape(ahead[i]);
                // Models without textures are finished at once, since they have no texture to
                // measure. The others only leave their source here for the loop at the end.
                if (source && isTextured(ahead[i]))
                    textured[i] = source;
                else if (source)
                    finish(ahead[i], *source);
            }
    });
    // One after the other, since a texture stores the model on which it was last measured.
    for (size_t i = 0; i < ahead.size(); ++i)
        if (textured[i])
            finish(ahead[i], *textured[i]);
    return ahead;
}
