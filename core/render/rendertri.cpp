// The geometry of a model as the renderer wants it.

#include "core/render/rendertri.h"

#include <stdlib.h>
#include <string.h>

#include <unordered_map>
#include <utility>

#include "core/geometry/mesh.h"
#include "core/geometry/triangles.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/model/geometry_kind.h"
#include "core/model/model.h"
#include "core/render/framestate.h"
#include "core/system/settings.h"

// Textures stick to the surface as it was before it was deformed.
static void *restGeometry(const __VN_Model *model)
{
    void *rest = model->orgdef ? model->orgdef : model->nbdef > 0 ? model->data[model->curdef] : nullptr;
    const vn_GeometryKind *kind = vn_geometryKind(model->type);
    // A rest shape with another number of points can't be matched to the current one point by
    // point; then the current shape is its own rest.
    const bool fits = rest && kind && kind->nbPoints(rest) == kind->nbPoints(model->definition);
    return fits ? rest : model->definition;
}

void VN_makeVertices(__VN_Model *model, int detail)
{
    if (!model)
        return;
    // The arrays are about to change, so they no longer stand for any source. VN_collect sets the
    // number again when it has finished.
    model->renSource = 0;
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
    // Swapping the outer corners turns 0, 1, 2 into 2, 1, 0, which reverses the winding to agree
    // with the negated normals.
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
    model->renSource = 0;
}

// ---- Meshes that stay what they are

namespace
{
// All that render arrays are made from, in one number
class Source
{
  public:
    template <class... Values>
    void add(const Values &...values)
    {
        (mix(values), ...);
    }

    void addTextures(const __VN_LclMap *texture, int count)
    {
        // The count marks where a list begins, so a texture that moves from a material to the
        // model changes what is mixed.
        add(count);
        for (; texture; texture = texture->next)
            add(texture, texture->method, texture->rot.x, texture->rot.y, texture->rot.z, texture->trans.x,
                texture->trans.y, texture->trans.z, texture->scal.x, texture->scal.y, texture->scal.z);
    }

    // The lowest bit is set because 0 means an unknown source. Sums that differ in that bit alone
    // share a number: 6 and 7 both give 7.
    uint64_t number() const { return sum | 1; }

  private:
    template <class Value>
    void mix(const Value &value)
    {
        // Zeroed first, since a value of 4 bytes fills just half of it. Values may have at most 8
        // bytes, or the copy would run past the end.
        uint64_t bits = 0;
        memcpy(&bits, &value, sizeof value);
        sum = (sum ^ bits) * 0x9E3779B97F4A7C15;
        // A product carries differences only towards higher bits; the shift brings the upper half
        // down again before the next value is mixed in.
        sum ^= sum >> 32;
    }

    uint64_t sum = 0;
};
} // namespace

// 0: of another kind of geometry nobody knows whether it changed
static uint64_t sourceOf(const __VN_Model *model)
{
    if (model->type != VN_MODELTYPE_MESH || !model->definition || model->bboxDisp)
        return 0;

    auto *mesh = static_cast<VN_Mesh *>(model->definition);
    Source source;
    // What the makers read or store has to be in here, or stale arrays would be reused: the rest
    // mesh gives the reference positions, `elem` goes into the triangles, and VN_rightHand decides
    // whether they are mirrored.
    source.add(vn_meshState(mesh), vn_meshState(static_cast<VN_Mesh *>(restGeometry(model))), mesh->flags,
               model->elem, VN_rightHand, model->nbMtrl);
    for (int i = 0; model->mtrl && i < model->nbMtrl; ++i) {
        // The address itself counts, because triangles point to their materials: saved arrays may
        // only go to a model with the same ones.
        source.add(model->mtrl[i]);
        source.addTextures(model->mtrl[i]->texture2D, model->mtrl[i]->nbTexture2D);
    }
    source.addTextures(model->txt, model->nbTxt);
    return source.number();
}

// ---- Expansions of instances live as long as a render, their arrays longer

namespace
{
struct Arrays {
    int32_t nbVertices, nbTriangles, nbPairs;
    VN_RVertex *vertices;
    tn *triangles;
    __VN_Tcoord *pairs;
};

// By what they were made from
class SavedArrays
{
  public:
    ~SavedArrays() { drop(); }

    // Moves the arrays out of the model. Its pointers are cleared before vn_freeRenderArrays,
    // which then frees nothing and just resets the counts and `renSource`.
    void save(__VN_Model *model)
    {
        saved.emplace(model->renSource, Arrays{model->nbRenVrt, model->nbRenTri, model->nbTcoord,
                                               model->renVrt, model->renTri, model->tcoord});
        model->renVrt = nullptr;
        model->renTri = nullptr;
        model->tcoord = nullptr;
        vn_freeRenderArrays(model);
    }

    // Moves one saved set into the model and frees what the model had. The entry is erased, so two
    // models never own the same arrays. If nothing is found, the model stays as it was, and
    // VN_collect makes its arrays anew.
    void give(uint64_t source, __VN_Model *model)
    {
        const auto found = saved.find(source);
        if (found == saved.end())
            return;
        vn_freeRenderArrays(model);
        const Arrays &arrays = found->second;
        model->nbRenVrt = arrays.nbVertices;
        model->nbRenTri = arrays.nbTriangles;
        model->nbTcoord = arrays.nbPairs;
        model->renVrt = arrays.vertices;
        model->renTri = arrays.triangles;
        model->tcoord = arrays.pairs;
        model->renSource = source;
        saved.erase(found);
    }

    void drop()
    {
        for (const auto &[source, arrays] : saved) {
            free(arrays.vertices);
            free(arrays.triangles);
            free(arrays.pairs);
        }
        // The destructor drops once more, so freed pointers must not stay in the map.
        saved.clear();
    }

  private:
    // A multimap, because several expansions of one master can have the same source, and each
    // brings its own arrays.
    std::unordered_multimap<uint64_t, Arrays> saved;
};
} // namespace

static SavedArrays savedArrays;

// Goes along the brothers in a loop and down to the sons by recursion. Call it while the models
// still exist; those without a source keep their arrays.
void vn_saveRenderArrays(__VN_Model *first)
{
    for (__VN_Model *model = first; model; model = model->brother) {
        if (model->renSource)
            savedArrays.save(model);
        vn_saveRenderArrays(model->son);
    }
}

void vn_dropSavedArrays()
{
    savedArrays.drop();
}

// ---- One model

// Somebody may have changed a mesh and not told so.
static bool isAsMadeAnew(const __VN_Model *model)
{
    // A shallow copy: it shares geometry and materials with the model, and the cleared pointers
    // keep the model's arrays out of the maker's reach.
    __VN_Model anew = *model;
    anew.renVrt = nullptr;
    anew.renTri = nullptr;
    VN_makeVertices(&anew, -1);
    bool isSame = anew.nbRenTri == model->nbRenTri;
    // In a left-handed frame the model's arrays have been mirrored and the new ones haven't, so
    // there only the number of triangles is compared. Corners are reached through the triangles,
    // since VN_textureVerts has worked on the model's vertices but not on the copy's.
    for (int i = 0; isSame && VN_rightHand && i < anew.nbRenTri; ++i)
        for (int k = 0; k < 3; ++k) {
            const VN_RVertex &a = *anew.renTri[i].vertex[k], &b = *model->renTri[i].vertex[k];
            isSame &= memcmp(&a.position, &b.position, sizeof a.position) == 0 &&
                      memcmp(&a.normal, &b.normal, sizeof a.normal) == 0 && a.color == b.color;
        }
    // The copy's `tcoord` is still the model's own, so it isn't freed.
    free(anew.renVrt);
    free(anew.renTri);
    return isSame;
}

// Takes the cheapest way that fits: keep the model's arrays if their source is unchanged, else
// take over a saved set, else make them anew. A model that isn't seen has source 0 and loses its
// arrays.
void VN_collect(__VN_Model *model)
{
    if (!model || model->role == VN_ALGO_CUS_ICON)
        return;

    const bool isSeen = model->matteMode != 1 && model->shown;
    const uint64_t source = isSeen ? sourceOf(model) : 0;
    // A find sets `renSource` to `source`, so the next test succeeds as if the model had kept its
    // arrays.
    if (source && source != model->renSource)
        savedArrays.give(source, model);
    if (source && source == model->renSource) {
        VN_CHECK(isAsMadeAnew(model));
        VN_stats.vertices += model->nbRenVrt;
        VN_stats.triangles += model->nbRenTri;
        VN_stats.tcoords += model->nbTcoord;
        return;
    }

    vn_freeRenderArrays(model);
    if (!isSeen)
        return;

    VN_makeVertices(model, -1);
    if (model->nbRenTri > 0) {
        VN_stats.vertices += model->nbRenVrt;
        VN_stats.triangles += model->nbRenTri;
        VN_textureVerts(model);
    }
    // Follows VN_textureVerts, which may still split triangles, so that the final arrays are
    // mirrored once.
    if (!VN_rightHand)
        mirror(model);
    // Stored last, because VN_makeVertices clears it. For geometry other than meshes it is 0, so
    // the next call makes the arrays again.
    model->renSource = source;
}
