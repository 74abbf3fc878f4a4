// Makes clusters from tagged points.

#include <stdlib.h>

#include <algorithm>
#include <vector>

#include "core/deform/cluster/cluster_points.h"
#include "core/model/model.h"
#include "core/system/alloc.h"

static std::vector<vn_ClusterPoint> taggedPoints(const __VN_Model *model)
{
    // Runs and the points in them are visited in ascending order. Clusters must keep this order,
    // since vn_eachClusterPoint and keyFor pass through their points only once.
    std::vector<vn_ClusterPoint> tagged;
    vn_PointRun points;
    for (int runIndex = 0; model->nbdef > 0 && vn_pointRun(model->data[0], model->type, runIndex, &points);
         ++runIndex)
        for (int i = 0; i < points.count; ++i)
            if (vn_isTagged(points, i))
                tagged.push_back({vn_clusterContour(model->type, points, runIndex), i});
    return tagged;
}

int vn_klusterTaggedCount(const __VN_Model *model)
{
    return int(taggedPoints(model).size());
}

// Former points keep their positions in the key; new points get their present position.
static VN_ClusterKey *keyFor(const kluster *cluster, const kluster *former, const VN_ClusterKey *key,
                             __VN_Model *model)
{
    // The cluster must have its new points already, as they set the size of the key and the
    // entries visited below.
    VN_ClusterKey *renewed = VN_clusterKeyAllocate(cluster->nbPoints, model->type);
    if (!renewed)
        return nullptr;

    const int floats = vn_clusterKeyFloats(model->type);
    // Both lists are sorted, so this only moves forward. With former points 2, 5, 9 and new points
    // 5, 7, point 5 skips 2 and copies former entry 1; point 7 moves on to 9, doesn't match, and
    // gets its present position.
    int formerEntry = 0;
    vn_eachClusterPoint(cluster, model->type, model->data[0], [&](int runIndex, int point, int entry) {
        const vn_ClusterPoint wanted = vn_clusterPoint(cluster, model->type, entry);
        while (formerEntry < former->nbPoints && vn_clusterPoint(former, model->type, formerEntry) < wanted)
            ++formerEntry;
        float *values = renewed->entries + size_t(entry) * floats;
        // The key can have fewer entries than the former cluster had points, so both limits count.
        if (formerEntry < std::min(former->nbPoints, key->nbEntries) &&
            vn_clusterPoint(former, model->type, formerEntry) == wanted)
            std::copy_n(key->entries + size_t(formerEntry) * floats, floats, values);
        else
            vn_clusterWriteEntry(vn_BlendPoints(model->data[0], model->type, runIndex), model->type, point,
                                 values);
    });
    return renewed;
}

static bool renewKeys(kluster *cluster, const kluster *former, __VN_Model *model)
{
    for (VN_ClusterKey *key = vn_firstClusterKey(cluster); key; key = key->next) {
        VN_ClusterKey *renewed = keyFor(cluster, former, key, model);
        if (!renewed)
            return false;
        // Only the contents are exchanged. The key itself stays in place, so the list and curKey
        // remain valid, and the former entries are freed with the temporary key.
        std::swap(key->entries, renewed->entries);
        key->nbEntries = renewed->nbEntries;
        free(renewed->entries);
        free(renewed);
    }
    return true;
}

// Returns 1 if the cluster took the tagged points. Without tagged points or memory it returns 0
// and leaves the cluster as it was.
int vn_klusterSetFromTagged(__VN_Model *model, kluster *cluster)
{
    const std::vector<vn_ClusterPoint> tagged = taggedPoints(model);
    // A face stores the contour before each point, so 3 tagged points take 6 numbers there and 3
    // in other models.
    const int perPoint = model->type == VN_MODELTYPE_FACE ? 2 : 1;
    auto *indexes = tagged.empty()
                        ? nullptr
                        : static_cast<int32_t *>(VN_malloc(tagged.size() * perPoint * sizeof(int32_t)));
    if (!indexes)
        return 0;
    int32_t *next = indexes;
    for (const vn_ClusterPoint &point : tagged) {
        if (perPoint == 2)
            *next++ = point.contour;
        *next++ = point.point;
    }

    // A shallow copy that keeps the former index array and count within reach. renewKeys needs
    // them to find the old entries, so the array is freed only after it.
    const kluster former = *cluster;
    cluster->indexes = indexes;
    cluster->nbPoints = int32_t(tagged.size());
    renewKeys(cluster, &former, model);
    free(former.indexes);
    VN_klusterActivate(model, cluster);
    return 1;
}
