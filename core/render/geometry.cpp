#include "core/render/geometry.h"

#include <math.h>
#include <string.h>

#include <algorithm>
#include <unordered_set>
#include <vector>

#include "core/database/chapters.h"
#include "core/matter/material.h"
#include "core/model/current_scene.h"
#include "core/model/model.h"
#include "core/render/arena.h"
#include "core/render/messages.h"
#include "core/render/ray/clip.h"
#include "core/render/ray/scanlines.h"
#include "core/render/ray/space_tree.h"
#include "core/render/ray/triangle_plane.h"
#include "core/render/rencontrol.h"
#include "core/render/render_flags.h"
#include "core/render/render_matrix.h"
#include "core/render/rendertri.h"
#include "core/render/shading/unit_vector.h"
#include "core/system/object_pool.h"
#include "core/system/parallel.h"

static constexpr int64_t piece = 16384; // vertices or triangles that a thread takes at once

// ---- Camera space

// A model that is pressed flat has no inverse: each triangle shows its own side.
static void setFlatNormals(__VN_Model *model)
{
    for (int i = 0; i < model->nbRenTri; ++i) {
        VN_RVertex *const *p = model->renTri[i].vertex;
        if (!p[0] || !p[1] || !p[2])
            continue;
        const VN_Vector normal =
            vn_unit(cross(p[2]->camPosition - p[1]->camPosition, p[0]->camPosition - p[1]->camPosition));
        for (int k = 0; k < 3; ++k)
            p[k]->camNormal = normal;
    }
}

// The blur around a surface needs room.
static void widen(__VN_Model *model, float width)
{
    for (int i = 0; i < model->nbRenVrt; ++i) {
        VN_RVertex &vertex = model->renVrt[i];
        vertex.camPosition += vertex.camNormal * width;
        VN_worldToPrsp1(&vertex.camPosition, &vertex.screen);
    }
}

// Normals care for directions only: what fails for being small is as good when it is enlarged. What is pressed flat
// stays so.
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

void vn_transformModel(__VN_Model *model)
{
    if (model->nbRenTri <= 0)
        return;

    // While the model is converted the view begins in its own space.
    VN_FrameState &frame = VN_database;
    float view[4][4], normals[4][4], inverse[4][4];
    memcpy(view, frame.viewMatrix, sizeof view);
    memcpy(normals, frame.normalMatrix, sizeof normals);
    VN_mmul((model->latdep ? model->latdep : model)->gmat, view, frame.viewMatrix);
    const bool isSolid = invertForNormals(frame.viewMatrix, inverse);
    if (isSolid) {
        VN_transpose(inverse, frame.normalMatrix);
        for (int i = 0; i < 3; ++i)
            frame.normalMatrix[3][i] = frame.normalMatrix[i][3] = 0;
        frame.normalMatrix[3][3] = 1;
    }

    VN_parallelFor(model->nbRenVrt, piece, [=](int64_t first, int64_t last) {
        for (VN_RVertex *vertex = model->renVrt + first; vertex < model->renVrt + last; ++vertex) {
            VN_rawToWorld(&vertex->position, &vertex->camPosition);
            VN_worldToPrsp1(&vertex->camPosition, &vertex->screen);
            if (!isSolid)
                continue;
            VN_rawToWorldVect(&vertex->normal, &vertex->camNormal);
            vertex->camNormal = vn_unit(vertex->camNormal);
        }
    });
    memcpy(frame.viewMatrix, view, sizeof view);
    memcpy(frame.normalMatrix, normals, sizeof normals);

    if (!isSolid)
        setFlatNormals(model);
    if (model->nbMtrl > 0 && model->mtrl[0]->staticBlur)
        widen(model, model->mtrl[0]->blurWidth);
}

// ---- Planes

void vn_trianglePlane(tn *triangle)
{
    if (triangle->renderFlags & VN_RENDER_DEGENERATE)
        return;

    const VN_Vector &p0 = triangle->vertex[0]->camPosition, &p1 = triangle->vertex[1]->camPosition,
                    &p2 = triangle->vertex[2]->camPosition;
    const VN_Vector a = p1 - p0, b = p2 - p0, c = p2 - p1;
    const vn_TrianglePlane plane(*triangle);
    const float sum = fabsf(plane.normal.x) + fabsf(plane.normal.y) + fabsf(plane.normal.z);

    // A triangle is as good as a line when its sides are; small ones are not degenerate for being small.
    const float longest = std::max({dot(a, a), dot(b, b), dot(c, c)});
    if (!(sum >= 1e-6f * std::min(longest, 1.0f)) || !(sum > 1e-30f) || !isfinite(sum)) {
        triangle->renderFlags |= VN_RENDER_DEGENERATE | VN_RENDER_HIDDEN_FROM_EYE;
        return;
    }

    const bool isTurnedAway = (triangle->renderFlags & VN_RENDER_ONE_SIDED) && plane.d >= 0;
    if (isTurnedAway || fabsf(plane.d) < 1e-6f * std::min(sum, 1.0f)) // the eye lies in it
        triangle->renderFlags |= VN_RENDER_HIDDEN_FROM_EYE;
}

// ---- Flags

__VN_Model *vn_sceneModel(__VN_Model *model)
{
    VN_ElemDict *dict = vn_currentDict();
    const __VN_Elem *elem = dict ? VN_elemdictGetElem(dict, VN_cid.id[VN_CHAP_MODELS], model->elem) : nullptr;
    auto *other = elem ? static_cast<__VN_Model *>(elem->data) : nullptr;
    return other ? other : model;
}

// What shows through has a back, whichever of material and model makes it transparent.
static uint32_t together(uint32_t material, uint32_t model)
{
    const uint32_t flags = material | model;
    return flags & VN_RENDER_TRANSPARENT ? flags & ~uint32_t{VN_RENDER_ONE_SIDED} : flags;
}

namespace
{
// Where a triangle lies: outside what can be seen, inside it, or across the near or far plane
enum class Place { HIDDEN, VISIBLE, CROSSING };
} // namespace

static Place placeOf(const tn &triangle)
{
    const VN_FrameState &frame = VN_database;
    const VN_RVertex &a = *triangle.vertex[0], &b = *triangle.vertex[1], &c = *triangle.vertex[2];
    const auto [farthest, nearest] = std::minmax({a.camPosition.z, b.camPosition.z, c.camPosition.z});
    if (nearest < frame.farZ || farthest > frame.nearZ)
        return Place::HIDDEN;
    if ((farthest < frame.nearZ && frame.nearZ < nearest) || (farthest < frame.farZ && frame.farZ < nearest))
        return Place::CROSSING; // vertices nearer than the near plane have no place on the picture yet

    const float edge = VN_ren.antalias ? 1 : 0; // adaptive samples lie on the far corners of pixels too
    const auto [left, right] = std::minmax({a.screen.x, b.screen.x, c.screen.x});
    const auto [low, high] = std::minmax({a.screen.y, b.screen.y, c.screen.y});
    const bool isOutside = left > frame.winXMax + edge || right < frame.winXMin ||
                           low > frame.winYMax + edge || high < frame.winYMin;
    return isOutside ? Place::HIDDEN : Place::VISIBLE;
}

// Beyond this distance the areas of boxes around triangles are no numbers any more.
static bool hasPlace(const tn &triangle)
{
    constexpr float farthest = 1e18f;
    for (const VN_RVertex *vertex : triangle.vertex) {
        if (!vertex)
            return false;
        const VN_Vector &p = vertex->camPosition;
        if (!(fabsf(p.x) < farthest && fabsf(p.y) < farthest && fabsf(p.z) < farthest))
            return false;
    }
    return true;
}

// What comes of some of a model's triangles
namespace
{
struct Piece {
    std::vector<tn *> crossing; // have to be cut
    vn_SpanPiece *spans = nullptr;
    vn_Seen seen;
    bool hasStrays = false;
};
} // namespace

static void classify(tn *triangle, uint32_t modelFlags, Piece *piece)
{
    if (!triangle->material)
        triangle->material = &VN_defaultMaterial;
    const __VN_Material *material = triangle->material;
    triangle->renderFlags = uint16_t(together(material->renderFlags, modelFlags));
    if ((triangle->renderFlags & VN_RENDER_TRANSPARENT) || material->staticBlur)
        triangle->renderFlags |= VN_RENDER_LAYERED;

    if (!hasPlace(*triangle)) {
        triangle->renderFlags |= VN_RENDER_DEGENERATE | VN_RENDER_HIDDEN_FROM_EYE;
        piece->hasStrays = true;
        return;
    }
    if (material->shadingModel == VN_SHADING_SHADOW_ONLY) {
        triangle->renderFlags |= VN_RENDER_HIDDEN_FROM_EYE | VN_RENDER_HIDDEN_FROM_RAYS;
        return;
    }
    const Place place = placeOf(*triangle);
    if (place != Place::VISIBLE)
        triangle->renderFlags |= VN_RENDER_HIDDEN_FROM_EYE;
    if (place == Place::CROSSING)
        piece->crossing.push_back(triangle);
}

// Rays meet all there is, in the picture or not.
static void addTraced(const __VN_Model *model, bool hasStrays)
{
    auto *run = vn_fromArena<vn_TriangleRun>(1);
    *run = {model->renTri, model->nbRenTri, VN_database.traced, hasStrays};
    VN_database.traced = run;
}

// ---- One model

void vn_processTriangles(__VN_Model *model)
{
    const int64_t count = model->nbRenTri;
    if (count <= 0)
        return;

    const bool isLarge = count > piece;
    const auto modelFlags = uint32_t(vn_sceneModel(model)->triFlags);

    std::vector<Piece> pieces(size_t((count - 1) / piece + 1));
    VN_ObjectPool<vn_SpanGatherer> gatherers;
    VN_parallelFor(count, piece, [&](int64_t first, int64_t last) {
        Piece &own = pieces[size_t(first / piece)];
        const VN_ObjectPool<vn_SpanGatherer>::Lent gatherer(gatherers);
        for (int64_t i = first; i < last; ++i) {
            tn &triangle = model->renTri[i];
            classify(&triangle, modelFlags, &own);
            vn_trianglePlane(&triangle);
            if (isLarge)
                gatherer->add(triangle, &own.seen);
        }
        own.spans = gatherer->finish();
    });

    for (const Piece &own : pieces)
        for (const tn *triangle : own.crossing)
            vn_fileClipped(*triangle, model);
    if (!isLarge)
        vn_fileByScanline(model->renTri, count);
    for (const Piece &own : pieces) {
        vn_fileSpanPiece(own.spans);
        own.seen.report();
    }
    if (VN_ren.rtflags & VN_TRACES_RAYS)
        addTraced(model,
                  std::any_of(pieces.begin(), pieces.end(), [](const Piece &own) { return own.hasStrays; }));
}

// ---- A hierarchy

bool vn_hasSurface(const __VN_Model *model)
{
    return model->type == VN_MODELTYPE_PATCH || model->type == VN_MODELTYPE_FACE ||
           model->type == VN_MODELTYPE_MESH || model->type == VN_MODELTYPE_META_SYSTEM ||
           model->type == VN_MODELTYPE_NURBS_SURFACE;
}

static std::unordered_set<const __VN_Model *> *collected;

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
    VN_stats.vertices += model->nbRenVrt; // whoever was first has put them back
    VN_stats.triangles += model->nbRenTri;
    VN_stats.tcoords += model->nbTcoord;
}

void vn_traverse(__VN_Model *root)
{
    for (__VN_Model *model = root; model; model = model->brother) {
        vn_renInterruptPoll();
        if (vn_hasSurface(model)) {
            collect(model);
            vn_transformModel(model);
            vn_processTriangles(model);
        }
        vn_traverse(model->son);
    }
}
