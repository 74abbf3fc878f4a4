// Texture coordinates of render vertices. Each vertex of a textured triangle has a run of coordinate pairs: one for
// each texture of the triangle's material, then one for each texture of the model.
//
// Where a picture is wrapped round the model, its ends meet at a seam, and a triangle across the seam would show the
// whole picture backwards between its corners. Such a triangle gets vertices of its own, whose coordinates run on past
// 1. So does a triangle at a pole: all columns of the picture meet there, and the corner gets the column between those
// of the other two.

#include "core/matter/render/rendertri.h"

#include <stdlib.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <unordered_map>
#include <vector>

#include "core/geometry/bound.h"
#include "core/geometry/mesh.h"
#include "core/geometry/render_arrays.h"
#include "core/geometry/triangles.h"
#include "core/matter/material.h"
#include "core/matter/render/framestate.h"
#include "core/matter/render/messages.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/model/model.h"
#include "core/system/alloc.h"
#include "core/system/parallel.h"

__VN_Tcoord vn_uvOfVertex(const VN_RVertex &vertex)
{
    return {1 - vertex.u, 1 - vertex.v};
}

namespace
{

constexpr int64_t batchSize = 4096; // triangles or vertices that a thread takes at once

struct Projection {
    __VN_LclMap *texture; // null: its coordinates stay 0
    VN_Bound bound;
    VN_Vector size, centre;
    bool isRound; // the ends of the picture meet
};

// The textures on the triangles of one material, in the order of the pairs.
using Projections = std::vector<Projection>;

// Where the coordinate pairs of a vertex begin, and the material whose textures they belong to
struct Run {
    int64_t first = 0;
    int material = -1;
};

struct PairMaker {
    __VN_Model *model;
    std::vector<Projections> projections; // by material
    std::vector<int> materialOfTriangle;  // empty: all triangles have the first material
    std::vector<Run> runs;                // by vertex
    int64_t nbPairs = 0;
    __VN_Tcoord *pairs = nullptr; // become the model's once they are complete

    int materialOf(int64_t triangle) const
    {
        return materialOfTriangle.empty() ? 0 : materialOfTriangle[size_t(triangle)];
    }
};

// Model and material store the number of their textures, which decides even if the chain has more or fewer.
void addProjections(__VN_Model *model, Projections *projections, __VN_LclMap *texture, int count)
{
    for (int i = 0; i < count; ++i, texture = texture ? texture->next : nullptr) {
        Projection projection{texture, {}, {}, {}, false};
        if (texture) {
            texture->boundKey = -1; // measure again: the shape may change between frames
            VN_txtProjectionInfo(model, texture, &projection.bound, &projection.size, &projection.centre);
            projection.centre = vn_txtTranslatedCentre(texture, projection.centre);
            projection.isRound = texture->method == VN_T2D_CYLINDRICAL || texture->method == VN_T2D_SPHERICAL;
        }
        projections->push_back(projection);
    }
}

Projections projectionsOf(__VN_Model *model, const __VN_Material *material, const Projections &ownTextures)
{
    Projections projections;
    if (material)
        addProjections(model, &projections, material->texture2D, material->nbTexture2D);
    projections.insert(projections.end(), ownTextures.begin(), ownTextures.end());
    return projections;
}

void findLooks(PairMaker *maker)
{
    __VN_Model *model = maker->model;
    Projections ownTextures;
    addProjections(model, &ownTextures, model->txt, model->nbTxt);
    if (vn_hasOneMaterial(model)) {
        maker->projections = {projectionsOf(model, model->renTri[0].material, ownTextures)};
        return;
    }

    std::unordered_map<const __VN_Material *, int> known;
    maker->materialOfTriangle.resize(size_t(model->nbRenTri));
    for (int i = 0; i < model->nbRenTri; ++i) {
        const __VN_Material *material = model->renTri[i].material;
        if (i > 0 && material == model->renTri[i - 1].material) {
            maker->materialOfTriangle[i] = maker->materialOfTriangle[i - 1];
            continue;
        }
        const auto [entry, isNew] = known.try_emplace(material, int(maker->projections.size()));
        if (isNew)
            maker->projections.push_back(projectionsOf(model, material, ownTextures));
        maker->materialOfTriangle[i] = entry->second;
    }
}

// Appends copies of these vertices to the model's own. The triangles still point to the originals; the indexes of the
// copies begin at the former count.
bool appendCopies(__VN_Model *model, const std::vector<int> &sources)
{
    const size_t count = size_t(model->nbRenVrt) + sources.size();
    auto *grown = static_cast<VN_RVertex *>(VN_malloc(count * sizeof(VN_RVertex)));
    if (!grown)
        return false;

    std::copy_n(model->renVrt, model->nbRenVrt, grown);
    for (size_t i = 0; i < sources.size(); ++i)
        grown[size_t(model->nbRenVrt) + i] = model->renVrt[sources[i]];
    for (int i = 0; i < model->nbRenTri; ++i)
        for (VN_RVertex *&vertex : model->renTri[i].vertex)
            vertex = grown + (vertex - model->renVrt);

    free(model->renVrt);
    model->renVrt = grown;
    model->nbRenVrt = int32_t(count);

    // The copies belong to the same corners of a mesh that is deformed.
    auto *mesh = model->type == VN_MODELTYPE_MESH ? static_cast<VN_Mesh *>(model->definition) : nullptr;
    if (mesh && mesh->made && !mesh->made->corners.empty())
        for (const int source : sources)
            mesh->made->corners.push_back(mesh->made->corners[size_t(source)]);
    return true;
}

void assignRun(PairMaker *maker, Run *run, int material)
{
    *run = {maker->nbPairs, material};
    maker->nbPairs += int64_t(maker->projections[material].size());
}

// A vertex keeps the run of the first material that uses it. Other materials get copies of the vertex, or they would
// show the coordinates of the first one.
bool assignRuns(PairMaker *maker)
{
    __VN_Model *model = maker->model;
    maker->runs.resize(size_t(model->nbRenVrt));
    if (maker->materialOfTriangle.empty()) {
        if (!maker->projections[0].empty())
            for (Run &run : maker->runs)
                assignRun(maker, &run, /*material=*/0);
        return true;
    }

    std::unordered_map<int64_t, int> copies; // by vertex and material
    std::vector<int> sources;
    std::vector<std::pair<int64_t, int>> moved; // corner, vertex

    for (int64_t corner = 0; corner < int64_t(model->nbRenTri) * 3; ++corner) {
        const int material = maker->materialOfTriangle[corner / 3];
        const int vertex = int(model->renTri[corner / 3].vertex[corner % 3] - model->renVrt);
        if (maker->projections[material].empty() || maker->runs[vertex].material == material)
            continue;
        if (maker->runs[vertex].material < 0) {
            assignRun(maker, &maker->runs[vertex], material);
            continue;
        }

        const int64_t key = int64_t(vertex) * int64_t(maker->projections.size()) + material;
        const auto [copy, isNew] = copies.try_emplace(key, int(maker->runs.size()));
        if (isNew) {
            sources.push_back(vertex);
            assignRun(maker, &maker->runs.emplace_back(), material);
        }
        moved.push_back({corner, copy->second});
    }

    if (!sources.empty() && !appendCopies(model, sources))
        return false;
    for (const auto &[corner, vertex] : moved)
        model->renTri[corner / 3].vertex[corner % 3] = model->renVrt + vertex;
    return true;
}

void removePairs(__VN_Model *model)
{
    VN_parallelFor(model->nbRenVrt, batchSize, [=](int64_t first, int64_t last) {
        for (VN_RVertex *vertex = model->renVrt + first; vertex < model->renVrt + last; ++vertex)
            if (vertex->tcoords) // most have none: they aren't written, which saves memory traffic
                vertex->tcoords = nullptr;
    });
}

void computePairs(PairMaker *maker)
{
    VN_parallelFor(maker->model->nbRenVrt, batchSize, [=](int64_t first, int64_t last) {
        for (int64_t i = first; i < last; ++i) {
            VN_RVertex &vertex = maker->model->renVrt[i];
            const Run &run = maker->runs[i];
            if (run.material < 0) {
                vertex.tcoords = nullptr;
                continue;
            }
            vertex.tcoords = maker->pairs + run.first;

            __VN_Tcoord *pair = vertex.tcoords;
            for (const Projection &projection : maker->projections[run.material]) {
                if (projection.texture && projection.texture->method == VN_T2D_UV)
                    *pair = vn_uvOfVertex(vertex);
                else if (projection.texture)
                    VN_mapTcoordCompute(projection.texture, vertex.refPosition, pair, &projection.bound,
                                        &projection.size, &projection.centre);
                ++pair;
            }
        }
    });
}

// Computes the corners' coordinates as this triangle needs them; false: they are right as they are
bool joinEnds(const tn &triangle, const Projection &projection, size_t pair,
              std::array<__VN_Tcoord, 3> *corners)
{
    if (!projection.isRound)
        return false;
    for (size_t i = 0; i < 3; ++i)
        (*corners)[i] = triangle.vertex[i]->tcoords[pair];
    return vn_txtJoinEnds(*projection.texture, *corners);
}

std::vector<int> findTornTriangles(const PairMaker &maker)
{
    const __VN_Model *model = maker.model;
    std::vector<std::vector<int>> byBatch(size_t(model->nbRenTri / batchSize + 1));
    VN_parallelFor(model->nbRenTri, batchSize, [&](int64_t first, int64_t last) {
        for (int64_t i = first; i < last; ++i) {
            const Projections &projections = maker.projections[maker.materialOf(i)];
            std::array<__VN_Tcoord, 3> corners;
            for (size_t pair = 0; pair < projections.size(); ++pair)
                if (joinEnds(model->renTri[i], projections[pair], pair, &corners)) {
                    byBatch[size_t(first / batchSize)].push_back(int(i));
                    break;
                }
        }
    });

    std::vector<int> triangles;
    for (const std::vector<int> &numbers : byBatch)
        triangles.insert(triangles.end(), numbers.begin(), numbers.end());
    return triangles;
}

// Gives the triangle's corners, which are new vertices, copies of their pairs, and lets coordinates behind the seam
// run on past 1.
void mendTriangle(const tn &triangle, const Projections &projections, __VN_Tcoord *pairs)
{
    for (VN_RVertex *vertex : triangle.vertex) {
        std::copy_n(vertex->tcoords, projections.size(), pairs);
        vertex->tcoords = pairs;
        pairs += projections.size();
    }
    std::array<__VN_Tcoord, 3> corners;
    for (size_t pair = 0; pair < projections.size(); ++pair)
        if (joinEnds(triangle, projections[pair], pair, &corners))
            for (size_t i = 0; i < 3; ++i)
                triangle.vertex[i]->tcoords[pair] = corners[i];
}

bool mendSeams(PairMaker *maker)
{
    const std::vector<int> triangles = findTornTriangles(*maker);
    if (triangles.empty())
        return true;

    __VN_Model *model = maker->model;
    std::vector<int> sources;
    int64_t total = maker->nbPairs;
    for (const int i : triangles) {
        for (const VN_RVertex *vertex : model->renTri[i].vertex)
            sources.push_back(int(vertex - model->renVrt));
        total += 3 * int64_t(maker->projections[maker->materialOf(i)].size());
    }

    auto *grown = static_cast<__VN_Tcoord *>(VN_calloc(size_t(total), sizeof(__VN_Tcoord)));
    int next = model->nbRenVrt;
    if (!grown || !appendCopies(model, sources)) {
        free(grown);
        return false;
    }
    std::copy_n(maker->pairs, maker->nbPairs, grown);
    for (int i = 0; i < model->nbRenVrt; ++i)
        if (__VN_Tcoord *&pair = model->renVrt[i].tcoords)
            pair = grown + (pair - maker->pairs);
    free(maker->pairs);
    maker->pairs = grown;

    for (const int i : triangles) {
        tn &triangle = model->renTri[i];
        const Projections &projections = maker->projections[maker->materialOf(i)];
        for (VN_RVertex *&vertex : triangle.vertex)
            vertex = model->renVrt + next++;
        mendTriangle(triangle, projections, maker->pairs + maker->nbPairs);
        maker->nbPairs += 3 * int64_t(projections.size());
    }
    return true;
}

bool makePairs(PairMaker *maker)
{
    if (std::all_of(maker->projections.begin(), maker->projections.end(),
                    [](const Projections &projections) { return projections.empty(); })) {
        removePairs(maker->model);
        return true;
    }
    if (!assignRuns(maker))
        return false;

    maker->pairs = static_cast<__VN_Tcoord *>(VN_calloc(size_t(maker->nbPairs), sizeof(__VN_Tcoord)));
    if (!maker->pairs)
        return false;
    computePairs(maker);
    return mendSeams(maker);
}

} // namespace

bool vn_hasOneMaterial(const __VN_Model *model)
{
    std::atomic<bool> isSame = true;
    VN_parallelFor(model->nbRenTri, batchSize, [&](int64_t first, int64_t last) {
        for (int64_t i = first; i < last; ++i)
            if (model->renTri[i].material != model->renTri[0].material)
                isSame = false;
    });
    return isSame;
}

void VN_textureVerts(__VN_Model *model)
{
    if (!model)
        return;
    free(model->tcoord);
    model->tcoord = nullptr;
    model->nbTcoord = 0;
    if (!model->renVrt || !model->renTri || model->nbRenTri <= 0)
        return;

    PairMaker maker{model, {}, {}, {}, 0, nullptr};
    findLooks(&maker);
    if (!makePairs(&maker)) {
        // The renderer must not get triangles without texture coordinates.
        free(maker.pairs);
        free(model->renVrt);
        free(model->renTri);
        vn_RenderArrays{&model->nbRenVrt, &model->renVrt, &model->nbRenTri, &model->renTri}.clear();
        vn_fatal("Not enough memory for texture coordinates of ", model->name ? model->name : "",
                 /*seconds=*/0);
        return;
    }
    model->tcoord = maker.pairs;
    model->nbTcoord = int32_t(maker.nbPairs);
}
