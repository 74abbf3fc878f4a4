// Updates the point numbers in joints after edits. New points get weights from their neighbours.

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <vector>

#include "core/deform/envelope.h"
#include "core/deform/envelope/bind.h"
#include "core/deform/envelope/skeleton.h"
#include "core/deform/point_remap.h"
#include "core/geometry/mesh.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/model/control_points.h"
#include "core/system/vector_operators.h"

// ---- Existing points

static void renumber(envvert **vertices, const vn_Renumbering &numbers)
{
    vn_envelopRecordsChanged();
    // Follows the links rather than the entries, so the first entry can be removed like any other.
    while (envvert *vertex = *vertices) {
        // A negative number means that the point is gone. If 0, 1, 2 become 0, -1, 1, the entry
        // for 1 is freed and the one for 2 gets number 1.
        vertex->vertex = numbers(vertex->vertex);
        if (vertex->vertex >= 0) {
            vertices = &vertex->next;
            continue;
        }
        *vertices = vertex->next;
        free(vertex);
    }
}

void VN_envelopRenum(__VN_Model *envelope, __VN_Model *skeleton, const vn_Renumbering &numbers, int siblings)
{
    // Recursion passes the same envelope on, so this decides for the whole skeleton.
    if (envelope->envRole == VN_ENV_RIGID)
        return; // joints move it as a whole, so they have no point numbers

    for (__VN_Model *joint = skeleton; joint; joint = siblings ? joint->brother : nullptr) {
        // Also ends the descent: nothing below a model without a valid level is visited.
        if (!joint->envInfo || joint->envInfo->level < 0)
            continue;

        for (envlist *list = joint->envInfo->lists; list; list = list->next)
            if (list->model == envelope)
                renumber(&list->verts, numbers);
        VN_envelopRenum(envelope, joint->son, numbers, VN_WITH_SIBLINGS);
    }
}

// ---- New points

namespace
{
// Control points in rows of equal length; a curve has one row
struct Grid {
    int rows, columns;
    // areRowsClosed: the last column is next to the first one, as in a closed curve.
    bool areColumnsClosed, areRowsClosed; // areColumnsClosed: the last row is next to the first one

    template <class Visit>
    void eachNeighbour(int point, Visit visit) const
    {
        // With 3 rows of 4, point 7 is in row 1, column 3. Its neighbours are 6, 3 and 11, and
        // also 4 if the rows are closed.
        const int row = point / columns, column = point % columns;
        for (const int step : {-1, 1}) {
            // The length is added first because -1 % columns would be negative. In a closed row of
            // two points both steps reach the same neighbour, which then counts twice.
            const int beside = areRowsClosed ? (column + step + columns) % columns : column + step;
            const int across = areColumnsClosed ? (row + step + rows) % rows : row + step;
            // The last condition keeps a closed row with a single point from being its own
            // neighbour.
            if (beside >= 0 && beside < columns && beside != column)
                visit(row * columns + beside);
            if (across >= 0 && across < rows && across != row)
                visit(across * columns + column);
        }
    }
};

struct Share {
    // An index into the bones of the skeleton, not a level or a point.
    int bone;
    // sources: the sum of the factors of the neighbours that have this bone
    float along, distance, weight, sources;
};
} // namespace

static Grid gridOf(const void *geometry, VN_ModelType type)
{
    if (type == VN_MODELTYPE_PATCH) {
        const auto *patch = static_cast<const VN_Patch *>(geometry);
        // Patch points are numbered along v first, so each u is a row. NURBS surfaces below are
        // numbered along u first, hence the swapped directions.
        return {patch->uNbPoints, patch->vNbPoints, patch->uClosed != 0, patch->vClosed != 0};
    }
    if (type == VN_MODELTYPE_NURBS_SURFACE) {
        const auto *surface = static_cast<const VN_NurbsSrf *>(geometry);
        return {surface->vDir.noPoints, surface->uDir.noPoints, surface->vDir.closed != 0,
                surface->uDir.closed != 0};
    }
    if (type == VN_MODELTYPE_NURBS_CURVE) {
        const VN_NurbsDir &dir = static_cast<const __VN_NurbsCrv *>(geometry)->dir;
        return {1, dir.noPoints, false, dir.closed != 0};
    }
    // Any type not handled above is read as a spline, so callers must not pass other geometry.
    const auto *spline = static_cast<const VN_Spline *>(geometry);
    return {1, spline->nbKey, false, spline->closed != 0};
}

template <class Visit>
static void eachNeighbour(const void *geometry, VN_ModelType type, int point, Visit visit)
{
    if (type != VN_MODELTYPE_MESH)
        return gridOf(geometry, type).eachNeighbour(point, visit);
    // The neighbours must have been built before, which shareWithNew does with vn_meshNeedLinks.
    const VN_Vertex &vertex = static_cast<const VN_Mesh *>(geometry)->vertices[point];
    for (int i = 0; i < vertex.nbNeighbors; ++i)
        visit(vertex.neighbors[i].vertex);
}

// Adds the weights of a neighbour, multiplied by `fraction`.
static void addShares(std::vector<Share> &shares, const std::vector<Share> &from, float fraction)
{
    for (const Share &share : from) {
        auto entry = std::find_if(shares.begin(), shares.end(),
                                  [&](const Share &each) { return each.bone == share.bone; });
        if (entry == shares.end())
            entry = shares.insert(entry, {share.bone, 0, 0, 0, 0});
        // These are sums for now. blendFromNeighbours turns along and distance into averages once
        // all neighbours are in.
        entry->along += fraction * share.along;
        entry->distance += fraction * share.distance;
        entry->weight += fraction * share.weight;
        entry->sources += fraction;
    }
}

static void addWeight(envlist *list, int point, const Share &share)
{
    // If allocation fails, the point just goes without this bone.
    if (envvert *vertex = VN_envelopVertAllocate()) {
        *vertex = {point, share.along, share.distance, share.weight, list->verts};
        list->verts = vertex;
    }
}

// Gives a new point the weights of its neighbours; nearer ones count more. False: none of them has final weights yet
static bool blendFromNeighbours(const vn_PointRun &run, const void *geometry, VN_ModelType type, int point,
                                const std::vector<char> &isKnown, std::vector<std::vector<Share>> &shares)
{
    const VN_Vector position = vn_readPosition(run, point);
    float sum = 0;
    std::vector<std::pair<int, float>> beside;
    eachNeighbour(geometry, type, point, [&](int other) {
        // Unknown neighbours are ignored, the point itself included, so addShares never reads the
        // list it extends.
        if (!isKnown[size_t(other)])
            return;
        const float distance = length(vn_readPosition(run, other) - position);
        // The lower limit avoids a division by zero for points in the same place. Such a neighbour
        // gets closeness 1000000 and practically decides alone.
        beside.emplace_back(other, 1 / std::max(distance, 1e-6f));
        sum += beside.back().second;
    });
    // The fractions add up to 1. Neighbours at distances 1 and 3 have closeness 1 and 1/3, so they
    // count 0.75 and 0.25. A known neighbour without weights takes its part too and so lowers the
    // result.
    for (const auto &[other, closeness] : beside)
        addShares(shares[size_t(point)], shares[size_t(other)], closeness / sum);
    for (Share &share : shares[size_t(point)]) {
        // Averages only over neighbours that have this bone, while the weight stays a plain sum.
        // If just the neighbour with fraction 0.75 has it, with along 2 and weight 80, along is
        // 1.5 / 0.75 = 2 and weight is 60.
        share.along /= share.sources;
        share.distance /= share.sources;
        share.sources = 1;
    }
    return !beside.empty();
}

// isKnown: points whose weights are final, even if they have none. The others get theirs from these, ring by ring
static void shareWithNew(__VN_Model *skin, const std::vector<vn_Bone> &bones, void *geometry,
                         std::vector<char> isKnown)
{
    vn_PointRun run;
    // isKnown must describe exactly this geometry, otherwise its indices would refer to other
    // points.
    if (!vn_pointRun(geometry, skin->type, /*runIndex=*/0, &run) || run.count != int(isKnown.size()))
        return;
    std::vector<int> waiting;
    for (int i = 0; i < run.count; ++i)
        if (!isKnown[size_t(i)])
            waiting.push_back(i);
    if (waiting.empty())
        return;
    if (skin->type == VN_MODELTYPE_MESH)
        vn_meshNeedLinks(static_cast<VN_Mesh *>(geometry));

    std::vector<std::vector<Share>> shares(isKnown.size());
    // Reads the lists by new numbers, so VN_envelopRenum has to be finished.
    for (size_t i = 0; i < bones.size(); ++i) {
        const envlist *list = vn_bonePoints(bones[i].model, skin);
        for (const envvert *vertex = list ? list->verts : nullptr; vertex; vertex = vertex->next)
            if (vertex->vertex >= 0 && vertex->vertex < run.count)
                shares[size_t(vertex->vertex)].push_back(
                    {int(i), vertex->param, vertex->dist, vertex->weight, 1});
    }

    while (!waiting.empty()) {
        std::vector<int> settled, later;
        // Settled points become known only after the whole ring, so the result doesn't depend on
        // the order of points within it.
        for (const int point : waiting) {
            const bool isSettled = blendFromNeighbours(run, geometry, skin->type, point, isKnown, shares);
            (isSettled ? settled : later).push_back(point);
        }
        // Without this the loop would never end for a separate piece made only of new points.
        if (settled.empty())
            return; // the rest isn't connected with known points
        for (const int point : settled) {
            isKnown[size_t(point)] = 1;
            for (const Share &share : shares[size_t(point)]) {
                __VN_Model *bone = bones[size_t(share.bone)].model;
                // The list exists, because every share began as an entry of this bone for this
                // skin.
                addWeight(vn_bonePoints(bone, skin), point, share);
                // If no bone exceeds 50, the colour of the point isn't touched.
                if (share.weight > 50)
                    vn_envelopVrtColSet(skin, point, vn_jointColour(bone));
            }
        }
        waiting = std::move(later);
    }
}

void vn_skinRenumber(__VN_Model *skin, const vn_Renumbering &numbers)
{
    __VN_Model *root = VN_envelopSkelRoot(skin);
    // faceAfter, if set, is the geometry that the new numbers refer to; otherwise the skin's first
    // one is used.
    void *geometry = numbers.faceAfter ? numbers.faceAfter : skin->nbdef > 0 ? skin->data[0] : nullptr;
    if (!root)
        return;
    const int siblings = skin->envRole == VN_ENV_GLOBAL;
    // Without geometry the number of points is unknown, so entries are renumbered but nothing is
    // shared.
    if (!geometry)
        return VN_envelopRenum(skin, root, numbers, siblings);

    // If points were merged, the first one's weights are kept.
    std::vector<int32_t> kept(size_t(numbers.count), -1);
    std::vector<char> isKnown(size_t(vn_nbControlPoints(geometry, skin->type)));
    // If old points 3 and 5 both become 2, kept[3] is 2 and kept[5] stays -1, so the entries for 5
    // are removed instead of giving point 2 two sets of weights.
    for (int old = 0; old < numbers.count; ++old)
        if (const int newNumber = numbers(old);
            newNumber >= 0 && newNumber < int(isKnown.size()) && !isKnown[size_t(newNumber)]) {
            kept[size_t(old)] = newNumber;
            // Set even if the old point had no weights: only points without a predecessor count as
            // new.
            isKnown[size_t(newNumber)] = 1;
        }
    VN_envelopRenum(skin, root, {kept.data(), numbers.count}, siblings);
    shareWithNew(skin, vn_bonesOf(skin, root), geometry, std::move(isKnown));
    vn_envelopRecordsChanged();
}
