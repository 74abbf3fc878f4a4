/*
 * Keeps data that refers to points or polygons by number, such as clusters, user data, skins and
 * zips, in step when these numbers change. A caller allocates a table with one entry for each old
 * number, fills in the new ones, negative for what is gone, and propagates it, which also frees
 * it. renumber() then drops, sorts and merges the entries of a cluster together with its keys and
 * user data. Split vertices take a path of their own, because one old vertex can become several.
 */
#include "core/deform/point_remap.h"

#include <stdlib.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>
#include <vector>

#include "core/construction/surface_of_curves.h"
#include "core/construction/surface_zip.h"
#include "core/deform/cluster.h"
#include "core/deform/cluster/cluster_points.h"
#include "core/deform/envelope.h"
#include "core/geometry/face.h"
#include "core/geometry/mesh.h"
#include "core/geometry/nurbs/nurbs_edit.h"
#include "core/model/control_points.h"
#include "core/model/geometry_kind.h"
#include "core/model/model.h"
#include "core/system/alloc.h"
#include "core/system/long_work.h"
#include "core/system/vector_operators.h"

// --- tables

static bool hasPointTables(const __VN_Model *model)
{
    return model->envRole == VN_ENV_LOCAL || model->envRole == VN_ENV_GLOBAL ||
           model->envRole == VN_ENV_FLEXIBLE;
}

bool vn_modelHasNumberedData(const __VN_Model *model)
{
    return model->klusters || model->vrtUserKl || model->polUserKl || hasPointTables(model) ||
           vn_surfaceIsZipped(model);
}

// Marks the end of a table, which tells the number of old points. Skins need it to find the new ones.
static constexpr int END_OF_TABLE = INT32_MIN;

// Has one entry more than there are points, for the end mark. With 4 points, the identity is 0 1 2
// 3 and the reversed table 3 2 1 0. Other types start with -1, so a point counts as removed until
// the caller gives it a number. Null if memory runs out.
static int *newTable(int count, VN_IModifType type)
{
    auto *table = static_cast<int *>(VN_calloc(size_t(count) + 1, sizeof(int)));
    for (int i = 0; table && i < count; ++i)
        table[i] = type == VN_IMODIF_IDENTITY ? i : type == VN_IMODIF_REVERSED ? count - 1 - i : -1;
    if (table)
        table[count] = END_OF_TABLE;
    return table;
}

// Null also means that there is nothing to follow, and VN_indexModifPropagate accepts it. Faces
// get no table, because renumbering their clusters takes the face before and after as well.
int *VN_indexModifAllocate(__VN_Model *model, VN_IModifType type)
{
    const bool isFace = !model || model->type == VN_MODELTYPE_FACE;
    const vn_GeometryKind *kind = isFace ? nullptr : vn_geometryKind(model->type);
    if (!kind || model->nbdef < 1 || !vn_modelHasNumberedData(model))
        return nullptr;

    const int count = kind->nbPoints(model->data[0]);
    int *table = newTable(count, type);
    // For a reversed NURBS curve, the new numbers depend on dir and replace those that simply
    // count backwards.
    const __VN_NurbsCrv *curve = type == VN_IMODIF_REVERSED ? vn_modelNurbsCrv(model) : nullptr;
    for (int i = 0; table && curve && i < count; ++i)
        table[i] = vn_nurbsReversedPoint(curve->dir, i);
    return table;
}

int *VN_indexPolygonAllocate(__VN_Model *model)
{
    const bool hasUserData =
        model && model->type == VN_MODELTYPE_MESH && model->polUserKl && model->nbdef > 0;
    return hasUserData
               ? newTable(static_cast<const VN_Mesh *>(model->data[0])->nbPolygons, VN_IMODIF_IDENTITY)
               : nullptr;
}

static int lengthOf(const int *table)
{
    // Relies on the end mark from newTable. Entries of -1 don't stop the count.
    int count = 0;
    while (table[count] != END_OF_TABLE)
        ++count;
    return count;
}

void VN_indexModifFree(int **table)
{
    if (!table)
        return;
    free(*table);
    *table = nullptr;
}

void VN_indexModifPropagate(__VN_Model *model, int **table, int withClusterElements)
{
    if (!model || !table || !*table)
        return;
    vn_renumberPoints(model, {*table, hasPointTables(model) ? lengthOf(*table) : INT32_MAX},
                      withClusterElements);
    VN_indexModifFree(table);
}

void VN_indexPolygonPropagate(__VN_Model *model, int **table)
{
    if (!model || !table || !*table)
        return;
    vn_renumberPolygons(model, {*table, INT32_MAX});
    VN_indexModifFree(table);
}

// --- clusters

namespace
{
// An entry of a cluster whose point still exists
struct KeptEntry {
    int number, formerIndex; // of the point in the cluster
};
} // namespace

// In ascending order. If points were merged, the first entry is kept.
static std::vector<KeptEntry> keptEntries(const kluster &cluster, const vn_Renumbering &numbers)
{
    // If indexes 2, 5 and 7 become 4, -1 and 1, the result is {1, 2}, {4, 0}. The stable sort
    // leaves equal numbers in their former order, so that unique keeps the first of them.
    std::vector<KeptEntry> kept;
    for (int i = 0; i < cluster.nbPoints; ++i)
        if (const int number = numbers(cluster.indexes[i]); number >= 0)
            kept.push_back({number, i});

    std::stable_sort(kept.begin(), kept.end(),
                     [](const KeptEntry &a, const KeptEntry &b) { return a.number < b.number; });
    const auto same = [](const KeptEntry &a, const KeptEntry &b) { return a.number == b.number; };
    kept.erase(std::unique(kept.begin(), kept.end(), same), kept.end());

    return kept;
}

// Replaces pairs (contour, point) by numbers in the whole face, which use half of the array; -1: no such point
static void numberThroughFace(kluster *cluster, void *face)
{
    // Number i is written at or before its own pair, which starts at 2 * i, so going upwards
    // destroys no pair that is still to be read.
    for (int i = 0; i < cluster->nbPoints; ++i)
        cluster->indexes[i] = vn_clusterPointNumber(cluster, VN_MODELTYPE_FACE, face, i);
}

static void numberByContour(kluster *cluster, void *face)
{
    // Goes downwards, since a pair written at 2 * i would otherwise destroy single numbers that
    // are still to be read. The array has room, as it held a pair for each former entry and
    // renumbering never adds entries.
    for (int i = cluster->nbPoints - 1; i >= 0; --i) {
        vn_PointRun run;
        int index = cluster->indexes[i];
        const int number = vn_findPointRun(face, VN_MODELTYPE_FACE, &index, &run);
        cluster->indexes[2 * i] = vn_clusterContour(VN_MODELTYPE_FACE, run, number);
        cluster->indexes[2 * i + 1] = index;
    }
}

static void rearrange(VN_ClusterKey *key, const std::vector<KeptEntry> &kept, int floats)
{
    // Entries can change places, as in a reversal, so they are read from a copy.
    const std::vector<float> before(key->entries, key->entries + size_t(key->nbEntries) * floats);
    float *entry = key->entries;
    for (const KeptEntry &point : kept) {
        if (point.formerIndex < key->nbEntries)
            std::copy_n(&before[size_t(point.formerIndex) * floats], floats, entry);
        entry += floats;
    }
    key->nbEntries = std::min(key->nbEntries, int(kept.size()));
}

// chains: user data of each entry, or null
static void renumber(kluster *cluster, VN_ModelType type, __VN_UserNode **chains,
                     const vn_Renumbering &numbers)
{
    // The table counts points through the whole face, so pairs are converted first. They are
    // restored last, when nbPoints is already the new count.
    if (type == VN_MODELTYPE_FACE)
        numberThroughFace(cluster, numbers.faceBefore);
    const std::vector<KeptEntry> kept = keptEntries(*cluster, numbers);
    for (size_t i = 0; i < kept.size(); ++i)
        cluster->indexes[i] = kept[i].number;

    if (chains) {
        // Needs nbPoints while it is still the former count. A chain that is kept leaves null
        // behind, so the loop below disposes only those of points that are gone or were merged
        // into another.
        std::vector<__VN_UserNode *> before(chains, chains + cluster->nbPoints);
        for (size_t i = 0; i < kept.size(); ++i)
            chains[i] = std::exchange(before[kept[i].formerIndex], nullptr);
        for (__VN_UserNode *&unused : before)
            VN_userDataDispose(&unused);
    }

    if (cluster->anim)
        for (VN_ClusterKey *key = cluster->anim->keys; key; key = key->next)
            rearrange(key, kept, vn_clusterKeyFloats(type));
    cluster->nbPoints = int(kept.size());
    if (type == VN_MODELTYPE_FACE)
        numberByContour(cluster, numbers.faceAfter);
}

static void renumberUserData(kluster **cluster, __VN_UserNode ***chains, VN_ModelType type,
                             const vn_Renumbering &numbers)
{
    if (!*cluster)
        return;
    renumber(*cluster, type, *chains, numbers);
    if ((*cluster)->nbPoints == 0)
        VN_subelUserDataDispose(cluster, chains);
}

// --- clusters, user data and skins together

void vn_renumberOnlyClusters(__VN_Model *model, int **table)
{
    if (!model || !table || !*table)
        return;
    for (kluster *cluster = model->klusters; cluster; cluster = cluster->next)
        renumber(cluster, model->type, nullptr, {*table, INT32_MAX});
    vn_klusterDisposeEmpty(model);
    VN_indexModifFree(table);
}

void vn_renumberClusters(__VN_Model *model, const vn_Renumbering &numbers, bool withClusterElements)
{
    for (kluster *cluster = model->klusters; cluster; cluster = cluster->next)
        renumber(cluster, model->type, nullptr, numbers);
    vn_klusterDisposeEmpty(model, withClusterElements);
    renumberUserData(&model->vrtUserKl, &model->vrtUserData, model->type, numbers);
}

// A table by old numbers can name just one new vertex for each old one, so this looks from the new
// vertices back. If old vertex 5 became 5 and 9, replaced[5] and replaced[9] are both 5, and its
// cluster entry is duplicated.
void vn_clustersFollowSplitVertices(__VN_Model *model, const VN_Mesh *former)
{
    const auto *mesh = static_cast<const VN_Mesh *>(model->data[0]);
    std::vector<int32_t> replaced(size_t(mesh->nbVertices), -1); // by new vertex
    for (int i = 0; VN_gblIndex && i < former->nbVertices; ++i)  // those without polygons, too
        if (VN_gblIndex[i] >= 0)
            replaced[size_t(VN_gblIndex[i])] = i;
    // Relies on polygon i and its corner k being the same in both meshes. This runs second, so
    // that the corners overrule VN_gblIndex.
    for (int i = 0; model->klusters && i < former->nbPolygons; ++i)
        for (int k = 0; k < former->polygons[i].nbNodes; ++k)
            if (const int newNumber = mesh->polygons[i].nodes[k].vertex; newNumber >= 0)
                replaced[size_t(newNumber)] = former->polygons[i].nodes[k].vertex;

    for (kluster *cluster = model->klusters; cluster; cluster = cluster->next) {
        const int32_t *indexes = cluster->indexes, *end = indexes + cluster->nbPoints;
        std::vector<KeptEntry> keptEntries;
        // The binary search needs ascending indexes in the cluster. The new ones ascend again,
        // because i does.
        for (size_t i = 0; i < replaced.size(); ++i)
            if (const int32_t *entry = std::lower_bound(indexes, end, replaced[i]);
                entry != end && *entry == replaced[i] && *entry >= 0)
                keptEntries.push_back({int(i), int(entry - indexes)});

        // Allocated before the keys are touched, so that a failure leaves this cluster as it was.
        // The extra element keeps the size above 0, for which malloc may return null.
        auto *numbers = static_cast<int32_t *>(VN_malloc((keptEntries.size() + 1) * sizeof(int32_t)));
        if (!numbers)
            return;
        for (VN_ClusterKey *key = vn_firstClusterKey(cluster); key; key = key->next) {
            const auto *before = reinterpret_cast<const VN_Vector *>(key->entries);
            auto *positions =
                static_cast<VN_Vector *>(VN_malloc((keptEntries.size() + 1) * sizeof(VN_Vector)));
            int count = 0;
            // A key keeps its offset from the vertex: if the old vertex is at x = 1, its key at 3
            // and the new vertex at 1.5, the new key is at 3.5.
            for (const KeptEntry &point : keptEntries)
                if (positions && point.formerIndex < key->nbEntries)
                    positions[count++] = before[point.formerIndex] + mesh->vertices[point.number].position -
                                         former->vertices[replaced[size_t(point.number)]].position;
            free(std::exchange(key->entries, reinterpret_cast<float *>(positions)));
            key->nbEntries = count;
        }
        std::ranges::transform(keptEntries, numbers, &KeptEntry::number);
        free(std::exchange(cluster->indexes, numbers));
        cluster->nbPoints = int(keptEntries.size());
    }
    vn_klusterDisposeEmpty(model);
}

// An entry is three vectors here. The outer ones, floats 0 to 2 and 6 to 8, change places, and the
// middle one stays.
static void swapHandles(const VN_ClusterKey *key, int floats)
{
    float *entry = key->entries;
    for (int i = 0; i < key->nbEntries; ++i, entry += floats)
        std::swap_ranges(entry, entry + 3, entry + 6);
}

void vn_clustersFollow(__VN_Model *model)
{
    if (!VN_gblIndex)
        return;
    // This frees the table and sets it to null. The identity table that follows counts from the
    // present numbers, so that the same change isn't applied twice.
    VN_indexModifPropagate(model, &VN_gblIndex, /*withClusterElements=*/1);
    VN_gblIndex = VN_indexModifAllocate(model, VN_IMODIF_IDENTITY);
}

void vn_clustersFollowReversal(__VN_Model *model)
{
    constexpr int WITH_HANDLES = 9;
    if (vn_clusterKeyFloats(model->type) == WITH_HANDLES)
        for (const kluster *cluster = model->klusters; cluster; cluster = cluster->next)
            for (const VN_ClusterKey *key = vn_firstClusterKey(cluster); key; key = key->next)
                swapHandles(key, WITH_HANDLES);
    if (model->type != VN_MODELTYPE_FACE || model->nbdef < 1)
        return;

    // Each contour is reversed within its own range of numbers: two spline contours of 3 and 2
    // points give 2 1 0 4 3. The contours themselves keep their order, so one face serves as both
    // before and after.
    auto *face = static_cast<VN_Face *>(model->data[0]);
    std::vector<int32_t> numbers;
    vn_PointRun run;
    for (int i = 0; vn_pointRun(face, model->type, i, &run); ++i) {
        const int first = int(numbers.size());
        for (int point = 0; point < run.count; ++point)
            numbers.push_back(first + (run.rational ? vn_nurbsReversedPoint(face->nurbsCurves[i].dir, point)
                                                    : run.count - 1 - point));
    }
    vn_renumberClusters(model, {numbers.data(), int32_t(numbers.size()), face, face},
                        /*withClusterElements=*/true);
}

void vn_renumberPoints(__VN_Model *model, const vn_Renumbering &numbers, bool withClusterElements)
{
    vn_renumberClusters(model, numbers, withClusterElements);
    if (hasPointTables(model))
        vn_skinRenumber(model, numbers);
    vn_zipsFollow(model, numbers);
}

void vn_renumberPolygons(__VN_Model *model, const vn_Renumbering &numbers)
{
    if (model->type == VN_MODELTYPE_MESH)
        renumberUserData(&model->polUserKl, &model->polUserData, model->type, numbers);
}

// --- nearest new points

std::vector<int32_t> vn_numbersByPosition(const vn_Renumbering &numbers, void *before,
                                          VN_ModelType typeBefore, void *after, VN_ModelType type)
{
    // Only the first run of each geometry is compared. An old point keeps its number from the
    // table if it has one, else it gets that of the nearest new point which the table doesn't use.
    vn_PointRun from, to;
    if (!vn_pointRun(before, typeBefore, /*runIndex=*/0, &from) ||
        !vn_pointRun(after, type, /*runIndex=*/0, &to))
        return {};

    std::vector<int32_t> result(size_t(from.count));
    std::vector<char> isTaken(size_t(to.count));
    for (int i = 0; i < from.count; ++i) {
        result[size_t(i)] = numbers(i);
        if (const int newNumber = numbers(i); newNumber >= 0 && newNumber < to.count)
            isTaken[size_t(newNumber)] = 1;
    }

    // Sorted by X, so that a search can end where the distance in X alone is larger
    struct FreePoint {
        VN_Vector position;
        int32_t number;
    };
    std::vector<FreePoint> free;
    for (int i = 0; i < to.count; ++i)
        if (!isTaken[size_t(i)])
            free.push_back({vn_readPosition(to, i), i});
    std::ranges::sort(free, {}, [](const FreePoint &each) { return each.position.x; });

    // Numbers found here aren't marked as taken, so several old points can share one. If no new
    // point is free, the number stays negative.
    for (int i = 0; i < from.count; ++i) {
        vn_throwIfStopped();
        if (result[size_t(i)] >= 0)
            continue;
        const VN_Vector position = vn_readPosition(from, i);
        float least = std::numeric_limits<float>::max();
        // Notes a nearer point, and tells whether to go on in the same direction. For x = 5 and
        // free points on one line at 2, 4.5, 7 and 9, the way right sets least to 2 at 7 and ends
        // at 9; the way left sets it to 0.5 at 4.5 and ends at 2.
        const auto isWithinReach = [&](const FreePoint &each) {
            if (const float distance = length(each.position - position); distance < least) {
                least = distance;
                result[size_t(i)] = each.number;
            }
            return std::fabs(each.position.x - position.x) <= least;
        };
        const auto middle = std::ranges::lower_bound(free, position.x, {},
                                                     [](const FreePoint &each) { return each.position.x; });
        for (auto right = middle; right != free.end() && isWithinReach(*right);)
            ++right;
        for (auto left = middle; left != free.begin() && isWithinReach(left[-1]);)
            --left;
    }
    return result;
}
