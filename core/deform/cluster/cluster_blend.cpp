// Moves the points of a model to the positions that its animated clusters give them at a time.

#include <algorithm>
#include <atomic>
#include <ranges>

#include "core/anim/updlist/update_node.h"
#include "core/deform/cluster/cluster_points.h"
#include "core/deform/key_series.h"
#include "core/deform/shape.h"
#include "core/geometry/face.h"
#include "core/geometry/mesh.h"

namespace
{
// An animated cluster at a time: the entries of its keys, and the factor of each
struct Mover {
    const kluster *cluster;
    // The pointers lead into the keys of the cluster, which keep ownership, so a mover must not
    // outlive them.
    std::vector<std::pair<const float *, double>> keys;
    int nbEntries; // number of entries that all its keys have
};

// One contour of a face, or all points of another geometry
struct Run {
    // `points` belongs to shape 0 and gets written; `rest` belongs to orgdef and is read only if
    // `displace` is set.
    vn_BlendPoints points, rest;
    VN_ModelType type;
    int contour; // as numbered in clusters
    bool displace; // VN_CLUSTERS_DISPLACE
};
} // namespace

// `blend` pairs the numbers of keys with factors. Keys that it doesn't name are left out, and
// don't limit nbEntries either.
static void addKeys(const VN_ClusterData &anim, const vn_KeyBlend &blend, Mover *mover)
{
    int number = 0;
    for (const VN_ClusterKey *key = anim.keys; key; key = key->next, ++number)
        for (auto [wanted, factor] : blend)
            if (wanted == number) {
                mover->keys.push_back({key->entries, factor});
                mover->nbEntries = std::min(mover->nbEntries, int(key->nbEntries));
            }
}

// Returns false if all weights of a cluster are 0; no cluster moves then.
static bool findMovers(const __VN_Model *model, float time, std::vector<Mover> *movers)
{
    for (kluster *cluster = model->klusters; cluster; cluster = cluster->next) {
        const VN_ClusterData *anim = cluster->anim;
        if (!anim || !anim->active || cluster->nbPoints < 1)
            continue;
        const vn_KeySeries series = vn_clusterSeries(cluster);
        fcurve *fcv = vn_seriesCurve(series);
        // The interpolation curve is required even for weighted clusters, whose blend doesn't use
        // its value.
        if (!fcv)
            continue;

        vn_KeyBlend blend;
        if (anim->kind == VN_SHAPES_WEIGHTED) {
            blend = vn_blendByWeights(series, anim->nbKeys, time, /*relative=*/false);
            if (blend.empty())
                return false;
        } else {
            blend = vn_blendAt(vn_drivenValue(fcv, time), anim->nbKeys, anim->kind == VN_SHAPES_CARDINAL);
        }

        // nbEntries starts at the number of points, and addKeys lowers it to the shortest key
        // used. So an entry number below it is valid both in the cluster's indexes and in each of
        // these keys.
        Mover mover = {cluster, {}, cluster->nbPoints};
        addKeys(*anim, blend, &mover);
        if (!mover.keys.empty())
            movers->push_back(std::move(mover));
    }
    return true;
}

// The entries of a cluster for the points from `first` up to, but not including, `last`
static auto entriesOf(const Mover &mover, const Run &run, int first, int last)
{
    const auto pointOf = [&](int i) { return vn_clusterPoint(mover.cluster, run.type, i); };
    const auto indexes = std::views::iota(0, mover.nbEntries);
    // Binary search, which relies on the ascending order of the cluster's indexes. With points 2,
    // 5, 9 and 12, the range from 4 up to 10 gives entries 1 and 2. The iterators of iota hold
    // their numbers themselves, so they stay valid after `indexes` is gone.
    return std::ranges::subrange(
        std::ranges::lower_bound(indexes, vn_ClusterPoint{run.contour, first}, {}, pointOf),
        std::ranges::lower_bound(indexes, vn_ClusterPoint{run.contour, last}, {}, pointOf));
}

// Adds the position that one cluster gives to a point, or its offset from the rest position when
// displacing. Values 2 and 4 with factors 0.25 and 0.75 add 3.5; with a rest value of 3,
// displacing adds 0.5.
static void addEntry(const Mover &mover, const Run &run, int entry, int point, double *sum)
{
    const int width = run.points.width(), floats = vn_clusterKeyFloats(run.type);
    double values[vn_BlendPoints::MOST];
    for (auto [entries, factor] : mover.keys) {
        vn_clusterReadEntry(entries + size_t(entry) * floats, run.type, run.points, values);
        for (int n = 0; n < width; ++n)
            sum[n] += factor * values[n];
    }
    if (run.displace) {
        run.rest.read(point, values);
        for (int n = 0; n < width; ++n)
            sum[n] -= values[n];
    }
}

// Turns the sum over all clusters of a point into its new position. If two clusters put a
// coordinate at 1.5 and 3 and its rest value is 1, the mean is 2.25, while displacing gives 1 +
// 0.5 + 2 = 3.5.
static void writePoint(const Run &run, int point, int nbClusters, double *sum)
{
    const int width = run.points.width();
    double values[vn_BlendPoints::MOST] = {};
    if (run.displace)
        run.rest.read(point, values);
    for (int n = 0; n < width; ++n)
        sum[n] = run.displace ? values[n] + sum[n] : sum[n] / nbClusters;

    if (run.type == VN_MODELTYPE_FACE && run.points.isNurbs()) { // keys don't contain weights
        // Reads the present point, not the rest one, so the weight that the shape has now survives
        // the write.
        run.points.read(point, values);
        sum[3] = values[3];
    }
    run.points.write(point, sum);
}

static bool movePiece(const std::vector<Mover> &movers, const Run &run, int first, int last)
{
    const auto isElsewhere = [&](const Mover &mover) { return entriesOf(mover, run, first, last).empty(); };
    // Spares pieces that no cluster reaches the two arrays below, and reports that nothing moved
    // there.
    if (std::ranges::all_of(movers, isElsewhere))
        return false;

    const size_t width = run.points.width();
    std::vector<double> sums((last - first) * width);
    std::vector<int> nbClusters(last - first);
    for (const Mover &mover : movers)
        for (int entry : entriesOf(mover, run, first, last)) {
            const int point = vn_clusterPoint(mover.cluster, run.type, entry).point;
            // The arrays cover just this piece, so points are counted from `first`. Each piece
            // writes only its own points.
            addEntry(mover, run, entry, point, &sums[(point - first) * width]);
            ++nbClusters[point - first];
        }

    // A point without a cluster isn't written and keeps its present position.
    for (int point = first; point < last; ++point)
        if (nbClusters[point - first])
            writePoint(run, point, nbClusters[point - first], &sums[(point - first) * width]);
    return true;
}

static void bringUpToDate(VN_ModelType type, void *shape)
{
    vn_pointsMoved(type, shape, VN_UPDATE_KNOTS);
    if (type == VN_MODELTYPE_FACE)
        VN_faceTouch(static_cast<VN_Face *>(shape));
    if (type == VN_MODELTYPE_MESH) {
        auto *mesh = static_cast<VN_Mesh *>(shape);
        VN_meshComputesPolygonNormal(mesh, VN_MESH_ALL);
        vn_meshPostponeNormals(mesh);
        VN_meshComputeHardEdge(mesh, VN_MESH_ALL);
        VN_meshComputesVertexNormal(mesh, VN_MESH_ALL);
        vn_meshResumeNormals(mesh);
    }
}

// Finds the movers once for the given time, then blends shape 0 contour by contour and piece by
// piece. What depends on the points is recomputed once at the end, and only if some piece moved.
bool vn_clustersMovePoints(__VN_Model *model, float time)
{
    if (!model->clusterAnim || !model->clusterAnim->active || !model->klusters || model->nbdef < 1)
        return false;
    void *shape = model->data[0];
    const bool displace = model->clusterAnim->mode == VN_CLUSTERS_DISPLACE;
    // Displacing needs rest positions that match the shape; without them no point is moved, rather
    // than falling back to the mean.
    if (displace && !vn_canBlendPoints(model->type, model->orgdef, shape))
        return false;

    std::vector<Mover> movers;
    if (!findMovers(model, time, &movers) || movers.empty())
        return false;

    // Atomic, so that pieces may set it at the same time.
    std::atomic<bool> moved = false;
    vn_PointRun points;
    for (int i = 0; vn_pointRun(shape, model->type, i, &points); ++i) {
        const Run run = {{shape, model->type, i},
                         {model->orgdef, model->type, i},
                         model->type,
                         vn_clusterContour(model->type, points, i),
                         displace};
        run.points.inPieces([&](int first, int last) {
            if (movePiece(movers, run, first, last))
                moved = true;
        });
    }
    if (moved)
        bringUpToDate(model->type, shape);
    return moved;
}
