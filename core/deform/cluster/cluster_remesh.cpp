// Gives the clusters of a mesh the points of the mesh that has replaced it.

#include <stdlib.h>

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "core/deform/cluster/cluster_points.h"
#include "core/deform/point_remap.h"
#include "core/geometry/mesh.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/model/model.h"
#include "core/system/alloc.h"
#include "core/system/parallel.h"
#include "core/system/vector_operators.h"

namespace
{
// A former point, and its part in the place of a new one. The parts of all former points add up to 1
struct Share {
    int32_t point;
    float part;
};
using Shares = std::vector<Share>;

struct Found {
    Shares shares;
    float apart = HUGE_VALF; // how far the polygon is from the place; 0: it contains it
};

struct Box {
    VN_Vector low = {HUGE_VALF, HUGE_VALF, HUGE_VALF}, high = {-HUGE_VALF, -HUGE_VALF, -HUGE_VALF};

    void add(const VN_Vector &at)
    {
        low = {std::min(low.x, at.x), std::min(low.y, at.y), std::min(low.z, at.z)};
        high = {std::max(high.x, at.x), std::max(high.y, at.y), std::max(high.z, at.z)};
    }
    bool holds(const VN_Vector &at, float reach) const
    {
        const VN_Vector under = at - low, above = high - at;
        return std::min({under.x, under.y, under.z, above.x, above.y, above.z}) >= -reach;
    }
};

// The polygons of a mesh, sorted by the start of their extent along X
class Surface
{
  public:
    explicit Surface(const VN_Mesh *of);
    Shares sharesAt(const VN_Vector &place) const;

  private:
    struct Extent {
        Box box;
        float farthest; // the last end along X of all polygons up to this one
        int32_t polygon;
    };
    Found find(const VN_Polygon &polygon, const VN_Vector &place) const;

    const VN_Mesh *mesh;
    std::vector<Extent> extents;
    float reach = 0; // allows for rounding
};
} // namespace

Surface::Surface(const VN_Mesh *of) : mesh(of)
{
    Box whole;
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        Extent extent = {{}, 0, i};
        const VN_Polygon &polygon = mesh->polygons[i];
        for (int k = 0; k < polygon.nbNodes; ++k)
            if (polygon.nodes[k].vertex != -1)
                extent.box.add(mesh->vertices[polygon.nodes[k].vertex].position);
        whole.add(extent.box.low);
        whole.add(extent.box.high);
        extents.push_back(extent);
    }
    std::ranges::sort(extents, {}, [](const Extent &extent) { return extent.box.low.x; });
    float farthest = -HUGE_VALF;
    for (Extent &extent : extents)
        extent.farthest = farthest = std::max(farthest, extent.box.high.x);
    reach = extents.empty() ? 0 : 1e-4f * length(whole.high - whole.low);
}

// The parts are mean value coordinates.
Found Surface::find(const VN_Polygon &polygon, const VN_Vector &place) const
{
    Found found;
    std::vector<Share> &shares = found.shares;
    const auto way = [&](int i) { return mesh->vertices[polygon.nodes[i].vertex].position - place; };
    const auto side = [&](int i, int next) {
        const VN_Vector a = way(i), b = way(next);
        const float toA = length(a), toB = length(b), ahead = toA * toB + dot(a, b);
        if (ahead <= 1e-6f * toA * toB) { // the place lies on this side or at one of its ends
            const float whole = toA + toB;
            shares = {{polygon.nodes[i].vertex, whole > 0 ? toB / whole : 1},
                      {polygon.nodes[next].vertex, whole > 0 ? toA / whole : 0}};
            return false;
        }
        const float bend = dot(cross(a, b), polygon.normal) / ahead; // the tangent of half the angle
        shares.push_back({polygon.nodes[i].vertex, bend / toA});
        shares.push_back({polygon.nodes[next].vertex, bend / toB});
        return true;
    };
    vn_eachLoop(polygon, [&](int first, int last) {
        for (int i = first; i <= last; ++i)
            if (!side(i, i < last ? i + 1 : first))
                return false;
        return true;
    });

    float sum = 0, size = 0;
    for (const Share &share : shares) {
        sum += share.part;
        size += std::fabs(share.part);
    }
    if (!(std::fabs(sum) > 1e-6f * size))
        return {};
    VN_Vector off = {};
    for (Share &share : shares) {
        share.part /= sum;
        off += share.part * (mesh->vertices[share.point].position - place);
    }
    found.apart = length(off) + reach * (size / std::fabs(sum) - 1); // some parts are negative outside
    return found;
}

Shares Surface::sharesAt(const VN_Vector &place) const
{
    Found best;
    const auto startOf = [](const Extent &extent) { return extent.box.low.x; };
    for (auto it = std::ranges::upper_bound(extents, place.x + reach, {}, startOf);
         it != extents.begin() && std::prev(it)->farthest >= place.x - reach; --it) {
        const Extent &extent = *std::prev(it);
        if (!extent.box.holds(place, reach))
            continue;
        Found found = find(mesh->polygons[extent.polygon], place);
        if (found.apart < best.apart)
            best = std::move(found);
    }
    return best.shares;
}

static std::vector<Shares> sharesOf(const VN_Mesh *mesh, const VN_Mesh *former, const vn_Renumbering &numbers)
{
    std::vector<Shares> all(size_t(mesh->nbVertices));
    for (int i = 0; i < former->nbVertices; ++i)
        if (const int now = numbers(i); now >= 0 && now < mesh->nbVertices)
            all[size_t(now)] = {{i, 1}};
    const Surface surface(former);
    constexpr int PIECE = 64;
    VN_parallelFor(mesh->nbVertices, PIECE, [&](int64_t first, int64_t last) {
        for (int64_t i = first; i < last; ++i)
            if (all[size_t(i)].empty())
                all[size_t(i)] = surface.sharesAt(mesh->vertices[i].position);
    });
    return all;
}

namespace
{
// A cluster and its points in the new mesh
struct Renewed {
    kluster *cluster;
    std::vector<int32_t> entryOf; // by former point; -1: it isn't in the cluster
    std::vector<int32_t> points;
};
} // namespace

static Renewed pointsFor(kluster *cluster, const std::vector<Shares> &shares, const vn_Renumbering &numbers)
{
    Renewed renewed = {cluster, std::vector<int32_t>(size_t(numbers.meshBefore->nbVertices), -1), {}};
    for (int i = 0; i < cluster->nbPoints; ++i)
        if (const int point = cluster->indexes[i]; point >= 0 && point < numbers.meshBefore->nbVertices)
            renewed.entryOf[size_t(point)] = i;

    // The surface beside an animated cluster is bent, so points there need keys, too. Other clusters only get what lies
    // between their points, and what replaces these.
    const auto least = [&](const Shares &of) {
        const bool replaces = std::ranges::any_of(of, [&](const Share &s) { return numbers(s.point) < 0; });
        return cluster->anim ? 0.03f : replaces ? 0.501f : 0.999f;
    };
    for (size_t i = 0; i < shares.size(); ++i) {
        float held = 0;
        for (const auto [point, part] : shares[i])
            held += renewed.entryOf[size_t(point)] >= 0 ? part : 0;
        if (held >= least(shares[i]))
            renewed.points.push_back(int32_t(i));
    }
    return renewed;
}

void vn_clustersTakeMesh(__VN_Model *model, const vn_Renumbering &numbers)
{
    const auto *mesh = static_cast<const VN_Mesh *>(model->data[0]);
    const VN_Mesh *former = numbers.meshBefore;
    const std::vector<Shares> shares = sharesOf(mesh, former, numbers);
    std::vector<Renewed> all;
    for (kluster *cluster = model->klusters; cluster; cluster = cluster->next)
        all.push_back(pointsFor(cluster, shares, numbers));

    // The number of animated clusters that share a point, if it goes to the mean of their positions
    std::vector<float> before(size_t(former->nbVertices)), now(shares.size());
    const bool isMean = model->clusterAnim && model->clusterAnim->mode == VN_CLUSTERS_MEAN;
    for (const Renewed &renewed : all) {
        for (size_t i = 0; i < before.size(); ++i)
            before[i] += renewed.cluster->anim && renewed.entryOf[i] >= 0;
        for (const int32_t point : renewed.points)
            now[size_t(point)] += renewed.cluster->anim != nullptr;
    }

    for (const auto &[cluster, entryOf, points] : all) {
        // Each point makes the way of the former surface there.
        const auto placeIn = [&](const VN_ClusterKey *key, int32_t i) {
            const auto *places = reinterpret_cast<const VN_Vector *>(key->entries);
            VN_Vector place = mesh->vertices[i].position;
            for (const auto [point, part] : shares[size_t(i)])
                if (const int entry = entryOf[size_t(point)]; entry >= 0 && entry < key->nbEntries)
                    place += part * (isMean ? now[size_t(i)] / before[size_t(point)] : 1) *
                             (places[entry] - former->vertices[point].position);
            return place;
        };
        const size_t count = std::max<size_t>(points.size(), 1);
        auto *indexes = static_cast<int32_t *>(VN_malloc(count * sizeof(int32_t)));
        if (!indexes)
            return;
        for (VN_ClusterKey *key = cluster->anim ? cluster->anim->keys : nullptr; key; key = key->next) {
            auto *places = static_cast<VN_Vector *>(VN_malloc(count * sizeof(VN_Vector)));
            for (size_t i = 0; places && i < points.size(); ++i)
                places[i] = placeIn(key, points[i]);
            free(std::exchange(key->entries, reinterpret_cast<float *>(places)));
            key->nbEntries = places ? int32_t(points.size()) : 0;
        }
        std::ranges::copy(points, indexes);
        free(std::exchange(cluster->indexes, indexes));
        cluster->nbPoints = int32_t(points.size());
    }
}
