#include "core/render/geometry.h"

#include <algorithm>
#include <bit>
#include <math.h>
#include <numeric>
#include <span>
#include <unordered_set>
#include <utility>
#include <vector>

#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/matter/material.h"
#include "core/matter/render/messages.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/render/rendertri.h"
#include "core/model/graflist/shown_model.h"
#include "core/model/model.h"
#include "core/model/scaling.h"
#include "core/render/arena.h"
#include "core/render/frame.h"
#include "core/render/out_of_sight.h"
#include "core/render/ray/clip.h"
#include "core/render/ray/scanlines.h"
#include "core/render/ray/space_tree.h"
#include "core/render/render_flags.h"
#include "core/render/render_matrix.h"
#include "core/render/shading/unit_vector.h"
#include "core/render/triangle_standing.h"
#include "core/render/vertex_matrices.h"
#include "core/system/object_pool.h"
#include "core/system/parallel.h"

// ---- Many models in one row

namespace
{
// Numbers the vertices or triangles of all models consecutively. Threads take pieces of this row, regardless of the
// models: so neither a large model nor many small ones leave cores without work.
class Numbering
{
  public:
    Numbering(std::span<__VN_Model *const> models, int32_t __VN_Model::*count)
    {
        for (const __VN_Model *model : models)
            starts.push_back(starts.back() + std::max(model->*count, 0));
    }

    int64_t count() const { return starts.back(); }
    int64_t start(size_t model) const { return starts[model]; }
    int64_t pieceSize() const { return std::clamp<int64_t>(count() / 32, 2048, 16384); }

    // Calls work(model, first, last) for the part of each model in this piece of the row; the numbers count within the
    // model
    template <class Work>
    void each(int64_t first, int64_t last, Work work) const
    {
        auto model = size_t(std::upper_bound(starts.begin(), starts.end(), first) - starts.begin()) - 1;
        for (; first < last; ++model) {
            const int64_t end = std::min(last, starts[model + 1]);
            if (first < end)
                work(model, first - starts[model], end - starts[model]);
            first = end;
        }
    }

  private:
    std::vector<int64_t> starts = {0};
};
} // namespace

// ---- Camera space

// A flattened model has no inverse matrix, so each triangle gets its own normal.
static void setFlatNormals(__VN_Model *model)
{
    for (int i = 0; i < model->nbRenTri; ++i) {
        VN_RVertex *const *p = model->renTri[i].vertex;
        if (!p[0] || !p[1] || !p[2])
            continue;
        const VN_Vector normal = vn_unitVector(
            cross(p[2]->camPosition - p[1]->camPosition, p[0]->camPosition - p[1]->camPosition));
        for (int k = 0; k < 3; ++k)
            p[k]->camNormal = normal;
    }
}

// Makes room for the blur around a surface.
static void widen(__VN_Model *model, float width)
{
    for (int i = 0; i < model->nbRenVrt; ++i) {
        VN_RVertex &vertex = model->renVrt[i];
        vertex.camPosition += vertex.camNormal * width;
        VN_worldToPrsp1(&vertex.camPosition, &vertex.screen);
    }
}

// Only the direction of normals matters, so a matrix that is singular only because it is small can be enlarged. For a
// flattened model it returns false.
static bool invertForNormals(const float matrix[4][4], float inverse[4][4])
{
    if (VN_invert(matrix, inverse))
        return true;

    float longest = 0;
    for (int i = 0; i < 3; ++i)
        longest = std::max(longest, hypotf(hypotf(matrix[i][0], matrix[i][1]), matrix[i][2]));
    if (!(longest > 1e-30f && longest < 1))
        return false;

    float enlarged[4][4];
    vn_ident(enlarged);
    for (int i = 0; i < 3; ++i)
        for (int k = 0; k < 3; ++k)
            enlarged[i][k] = matrix[i][k] / longest;
    return VN_invert(enlarged, inverse);
}

static vn_VertexMatrices matricesOf(const __VN_Model *model)
{
    vn_VertexMatrices matrices;
    const auto &matrix = (model->latdep ? model->latdep : model)->gmat;
    const auto &view = VN_database.viewMatrix;
    // Far from the scene's origin, the placements of model and camera nearly cancel each other, so the product is
    // computed in double precision.
    for (int i = 0; i < 4; ++i)
        for (int k = 0; k < 4; ++k)
            matrices.points[i][k] =
                float(double(matrix[i][0]) * view[0][k] + double(matrix[i][1]) * view[1][k] +
                      double(matrix[i][2]) * view[2][k] + double(matrix[i][3]) * view[3][k]);
    float inverse[4][4];
    matrices.isSolid = invertForNormals(matrices.points, inverse);
    if (matrices.isSolid) {
        VN_transpose(inverse, matrices.normals);
        for (int i = 0; i < 3; ++i)
            matrices.normals[3][i] = matrices.normals[i][3] = 0;
        matrices.normals[3][3] = 1;
    }
    return matrices;
}

static void transformModels(std::span<__VN_Model *const> models)
{
    std::vector<vn_VertexMatrices> matrices;
    for (const __VN_Model *model : models)
        matrices.push_back(matricesOf(model));

    const Numbering vertices(models, &__VN_Model::nbRenVrt);
    VN_parallelFor(vertices.count(), vertices.pieceSize(), [&](int64_t from, int64_t to) {
        vertices.each(from, to, [&](size_t number, int64_t first, int64_t last) {
            vn_placeVertices(models[number]->renVrt + first, last - first, matrices[number]);
        });
    });

    for (size_t i = 0; i < models.size(); ++i) {
        __VN_Model *model = models[i];
        if (!matrices[i].isSolid)
            setFlatNormals(model);
        if (model->nbMtrl > 0 && model->mtrl[0]->staticBlur)
            widen(model, model->mtrl[0]->blurWidth);
    }
}

// ---- Ranks decide which of two coinciding models is on top (coinciding_surfaces.h). They don't change when models
// move or grow

// The smallest size at which a scaling curve rests or turns back. Sizes near 0, from which a model grows in or at which
// it vanishes, don't count; but such a model counts as a little smaller, so that a bar that grows in covers its track.
static float lastingSize(const fcurve &curve)
{
    const int last = curve.nbKeys - 1;
    const auto sizeAt = [&](int key) { return fabsf(curve.keys[std::clamp(key, 0, last)].value); };
    float most = 0;
    for (int i = 0; i <= last; ++i)
        most = std::max(most, sizeAt(i));
    float least = most;
    bool isGone = false;
    for (int i = 0; i <= last; ++i) {
        const float size = sizeAt(i);
        if (size <= most / 10)
            isGone = true;
        else if ((size - sizeAt(i - 1)) * (sizeAt(i + 1) - size) <= 0)
            least = std::min(least, size);
    }
    return isGone ? least * 31 / 32 : least;
}

// The scale of a model by its curves: exactly the same in each frame
static VN_Vector lastingScale(__VN_Model *model)
{
    VN_Vector scale = {1, 1, 1};
    VN_ElemDict *dict = vn_currentDict();
    for (__VN_Model *node = model->latdep ? model->latdep : model; node; node = node->father) {
        if (node->father && node->father->type == VN_MODELTYPE_WRAPPER)
            node = vn_sceneModel(node); // the expansion of an instance is placed where the instance is
        __VN_Elem *elem = dict ? VN_elemdictGetElem(dict, chapters::models, node->elem) : nullptr;
        fcurve *curves[3] = {};
        if (elem)
            VN_getFcvTriplet(elem, &curves[0], &curves[1], &curves[2], VN_RELGR_TRANSFO,
                             VN_ATTR_MODEL_SCALING);
        VN_Vector own = node->scal;
        for (int axis = 0; axis < 3; ++axis)
            if (curves[axis] && curves[axis]->nbKeys > 0)
                (&own.x)[axis] = lastingSize(*curves[axis]);
        scale = vn_scaleTimes(scale, own);
    }
    return scale;
}

// The area of the model's surface, in steps that grow with it: the upper half of the number's bits
static uint16_t sizeOf(const __VN_Model *model, const VN_Vector &scale)
{
    const int32_t step = model->nbRenTri / 16384 + 1; // a sample is enough for large models
    const VN_Vector sides = {scale.y * scale.z, scale.z * scale.x, scale.x * scale.y};
    float surface = 0;
    for (int32_t i = 0; i < model->nbRenTri; i += step) {
        const auto &[a, b, c] = model->renTri[i].vertex;
        if (a && b && c)
            surface +=
                length(vn_scaleTimes(cross(b->position - a->position, c->position - a->position), sides));
    }
    constexpr uint32_t half = 0x8000; // rounds, so that round numbers aren't at the limit of a step
    return uint16_t((std::bit_cast<uint32_t>(surface * float(step)) + half) >> 16);
}

// A smaller model has a higher rank; of equal instances, the later one
static std::vector<uint16_t> ranksOf(std::span<__VN_Model *const> models)
{
    std::vector<VN_Vector> scales;
    for (__VN_Model *model : models)
        scales.push_back(lastingScale(model));
    std::vector<uint16_t> sizes(models.size());
    VN_parallelFor(int64_t(models.size()), /*batchSize=*/16, [&](int64_t first, int64_t last) {
        for (int64_t i = first; i < last; ++i)
            sizes[i] = sizeOf(models[i], scales[i]);
    });

    std::vector<uint32_t> pile(models.size()); // from the lowest to the highest
    std::iota(pile.begin(), pile.end(), 0);
    std::ranges::stable_sort(pile, {}, [&](uint32_t i) { return std::pair(-sizes[i], models[i]->elem); });
    std::vector<uint16_t> ranks(models.size());
    const size_t modelsPerRank = models.size() / 0x10000 + 1; // number of models that share a rank
    for (size_t i = 0; i < pile.size(); ++i)
        ranks[pile[i]] = uint16_t(i / modelsPerRank);
    return ranks;
}

// ---- Planes

static void hideByStanding(tn *triangle, int32_t standing)
{
    if (standing & VN_STANDS_FLAT) {
        triangle->renderFlags |= VN_RENDER_DEGENERATE | VN_RENDER_HIDDEN_FROM_EYE;
        return;
    }
    const bool isTurnedAway = (triangle->renderFlags & VN_RENDER_ONE_SIDED) && (standing & VN_STANDS_AWAY);
    if (isTurnedAway || (standing & VN_STANDS_EDGE_ON))
        triangle->renderFlags |= VN_RENDER_HIDDEN_FROM_EYE;
}

void vn_setTrianglePlane(tn *triangle)
{
    if (triangle->renderFlags & VN_RENDER_DEGENERATE)
        return;
    int32_t standings[8];
    vn_triangleStandings(triangle, 1, standings);
    hideByStanding(triangle, standings[0]);
}

// ---- Flags

__VN_Model *vn_sceneModel(__VN_Model *model)
{
    VN_ElemDict *dict = vn_currentDict();
    const __VN_Elem *elem = dict ? VN_elemdictGetElem(dict, chapters::models, model->elem) : nullptr;
    __VN_Model *other = vn_modelOf(elem);
    return other ? other : model;
}

// A transparent triangle always shows its back, whether material or model makes it transparent.
static uint32_t combinedFlags(uint32_t material, uint32_t model)
{
    const uint32_t flags = material | model;
    return flags & VN_RENDER_TRANSPARENT ? flags & ~uint32_t{VN_RENDER_ONE_SIDED} : flags;
}

// Results for a piece of the triangles
namespace
{
struct Crossing {
    size_t model;
    const tn *triangle;
};

struct Piece {
    std::vector<Crossing> crossing; // triangles to be cut at the near or far plane
    std::vector<size_t> strayed;    // models with triangles at undefined positions
    vn_SpanPiece *spans = nullptr;
    vn_BinnedTriangles seen;
};
} // namespace

static void classify(tn *triangle, int32_t standing, size_t model, uint32_t modelFlags, Piece *piece)
{
    if (!triangle->material)
        triangle->material = &VN_defaultMaterial;
    const __VN_Material *material = triangle->material;
    triangle->renderFlags = uint16_t(combinedFlags(material->renderFlags, modelFlags));
    if ((triangle->renderFlags & VN_RENDER_TRANSPARENT) || material->staticBlur)
        triangle->renderFlags |= VN_RENDER_LAYERED;

    if (standing & VN_STANDS_NOWHERE) {
        triangle->renderFlags |= VN_RENDER_DEGENERATE | VN_RENDER_HIDDEN_FROM_EYE;
        if (piece->strayed.empty() || piece->strayed.back() != model)
            piece->strayed.push_back(model);
        return;
    }
    if (material->shadingModel == VN_SHADING_SHADOW_ONLY) {
        triangle->renderFlags |= VN_RENDER_HIDDEN_FROM_EYE | VN_RENDER_HIDDEN_FROM_RAYS;
    } else if (standing & (VN_STANDS_OUTSIDE | VN_STANDS_ACROSS)) {
        triangle->renderFlags |= VN_RENDER_HIDDEN_FROM_EYE;
        if (standing & VN_STANDS_ACROSS)
            piece->crossing.push_back({model, triangle});
    }
    hideByStanding(triangle, standing);
}

// Traced rays can hit all triangles, also those outside the picture.
static void addTraced(const __VN_Model *model, bool hasStrays)
{
    auto *run = vn_fromArena<vn_TriangleRun>(1);
    *run = {model->renTri, model->nbRenTri, VN_database.traced, hasStrays};
    VN_database.traced = run;
}

// ---- Binning

// If triangles are equally near, the first one is seen. They are binned model by model, and within a model the cut ones
// come first.
static void binInOrder(std::span<__VN_Model *const> models, const Numbering &triangles,
                       const std::vector<Piece> &pieces)
{
    std::vector<Crossing> crossing;
    for (const Piece &piece : pieces)
        crossing.insert(crossing.end(), piece.crossing.begin(), piece.crossing.end());
    const auto binOneByOne = [&](int64_t from, int64_t to) {
        triangles.each(from, to, [&](size_t model, int64_t first, int64_t last) {
            vn_binByScanline(models[model]->renTri + first, last - first);
        });
    };

    auto cut = crossing.begin();
    const int64_t size = triangles.pieceSize();
    for (size_t i = 0; i < pieces.size(); ++i) {
        const int64_t first = int64_t(i) * size, last = std::min(first + size, triangles.count());
        int64_t from = first;
        for (; cut != crossing.end() && triangles.start(cut->model) < last; ++cut) {
            const int64_t start = triangles.start(cut->model);
            if (start > from) {
                binOneByOne(from, start);
                from = start;
            }
            vn_binClipped(*cut->triangle);
        }
        if (from > first || pieces.size() == 1) {
            binOneByOne(from, last);
            continue;
        }
        vn_binSpanPiece(pieces[i].spans);
        pieces[i].seen.report();
    }
}

static void processModels(std::span<__VN_Model *const> models)
{
    const Numbering triangles(models, &__VN_Model::nbRenTri);
    if (triangles.count() == 0)
        return;

    const int64_t size = triangles.pieceSize();
    std::vector<Piece> pieces(size_t((triangles.count() - 1) / size + 1));
    VN_ObjectPool<vn_SpanGatherer> gatherers;
    const std::vector<uint16_t> ranks = ranksOf(models);
    VN_parallelFor(triangles.count(), size, [&](int64_t from, int64_t to) {
        Piece &own = pieces[size_t(from / size)];
        const VN_ObjectPool<vn_SpanGatherer>::PooledObject gatherer(gatherers);
        triangles.each(from, to, [&](size_t number, int64_t first, int64_t last) {
            __VN_Model *model = models[number];
            const auto modelFlags = uint32_t(vn_sceneModel(model)->triFlags);
            for (; first < last; first += 8) {
                tn *const group = model->renTri + first;
                const int count = int(std::min<int64_t>(8, last - first));
                int32_t standings[8];
                vn_triangleStandings(group, count, standings);
                for (int i = 0; i < count; ++i) {
                    group[i].rank = ranks[number];
                    classify(&group[i], standings[i], number, modelFlags, &own);
                    if (pieces.size() > 1)
                        gatherer->add(group[i], &own.seen);
                }
            }
        });
        own.spans = gatherer->finish();
    });
    binInOrder(models, triangles, pieces);

    if (!(VN_ren.rtflags & VN_TRACES_RAYS))
        return;
    std::vector<bool> hasStrays(models.size());
    for (const Piece &piece : pieces)
        for (const size_t model : piece.strayed)
            hasStrays[model] = true;
    for (size_t i = 0; i < models.size(); ++i)
        if (models[i]->nbRenTri > 0)
            addTraced(models[i], hasStrays[i]);
}

// ---- A hierarchy

static std::unordered_set<const __VN_Model *> *collected;
static vn_OutOfSight outOfSight;

vn_CollectOnce::vn_CollectOnce()
{
    collected = new std::unordered_set<const __VN_Model *>;
}

vn_CollectOnce::~vn_CollectOnce()
{
    delete collected;
    collected = nullptr;
}

static void collect(__VN_Model *model)
{
    if (!collected || collected->insert(model).second)
        return VN_collect(model);
    // The arrays are complete since the first call, which has counted them.
    VN_stats.vertices += model->nbRenVrt;
    VN_stats.triangles += model->nbRenTri;
    VN_stats.tcoords += model->nbTcoord;
}

// Returns false if the model has no triangles, or none that are needed for this picture or shadow map
static bool collectSeen(__VN_Model *model)
{
    if (!outOfSight.has(model)) {
        const VN_RenderStats before = VN_stats;
        collect(model);
        if (!outOfSight.hasTrianglesOf(model))
            return model->nbRenTri > 0;
        VN_stats = before;
        if (collected)
            collected->erase(model);
    }

    // The picture is rendered after all shadow maps, so unneeded arrays can be freed now.
    if (!VN_database.isForShadowMap && !(collected && collected->contains(model)))
        vn_freeRenderArrays(model);
    return false;
}

static void listSurfaces(__VN_Model *root, std::vector<__VN_Model *> *models)
{
    for (__VN_Model *model = root; model; model = model->brother) {
        if (vn_modelHasSurface(model))
            models->push_back(model);
        listSurfaces(model->son, models);
    }
}

static void collectNewAhead(std::span<__VN_Model *const> models)
{
    std::vector<__VN_Model *> fresh;
    for (__VN_Model *model : models)
        if (!model->renSource && !(collected && collected->contains(model)) && !outOfSight.has(model))
            fresh.push_back(model);
    vn_collectSmallModels(fresh);
}

std::vector<__VN_Model *> vn_gatherModels(__VN_Model *root)
{
    // Models between polls for a stop, after which triangles outside the picture are freed
    constexpr size_t batchSize = 512;
    std::vector<__VN_Model *> surfaces, models;
    listSurfaces(root, &surfaces);
    outOfSight.begin();
    for (size_t i = 0; i < surfaces.size(); ++i) {
        vn_renInterruptPoll();
        if (i % batchSize == 0)
            collectNewAhead(std::span(surfaces).subspan(i, std::min(batchSize, surfaces.size() - i)));
        if (collectSeen(surfaces[i]))
            models.push_back(surfaces[i]);
    }
    return models;
}

void vn_binModels(std::span<__VN_Model *const> models)
{
    transformModels(models);
    vn_renInterruptPoll();
    processModels(models);
}

void vn_traverse(__VN_Model *root)
{
    vn_binModels(vn_gatherModels(root));
}
