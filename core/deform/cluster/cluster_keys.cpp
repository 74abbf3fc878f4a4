// Keys of the active cluster, with the positions of its points. They form a series (key_series.h).

#include <stdlib.h>

#include <algorithm>

#include "core/deform/cluster/cluster_points.h"
#include "core/deform/envelope.h"
#include "core/deform/key_series.h"
#include "core/model/geometry_kind.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/status.h"

// The link to a key, or the link at the end of the list
static VN_ClusterKey **linkTo(VN_ClusterData *anim, int number)
{
    // Returning the link rather than the key lets insertion and removal treat the head like the
    // middle. With keys A, B, C, number 2 gives the next field of B, which points to C. A number
    // past the end gives the final null link, and a negative one gives the head.
    VN_ClusterKey **link = &anim->keys;
    while (*link && number-- > 0)
        link = &(*link)->next;
    return link;
}

// -1: the key isn't in the list
static int numberOf(const VN_ClusterData *anim, const VN_ClusterKey *wanted)
{
    int number = 0;
    for (const VN_ClusterKey *key = anim->keys; key; key = key->next, ++number)
        if (key == wanted)
            return number;
    return -1;
}

// Copies the cluster's points of the shape into the key. Entries beyond nbEntries are left out,
// because a key can hold fewer entries than the cluster has points, for instance 0 when
// vn_clustersTakeMesh got no memory for it.
static void storePointsInKey(VN_ClusterKey *key, const kluster *cluster, VN_ModelType type, void *shape)
{
    const int floats = vn_clusterKeyFloats(type);
    vn_eachClusterPoint(cluster, type, shape, [&](int runIndex, int point, int entry) {
        if (entry < key->nbEntries)
            vn_clusterWriteEntry(vn_BlendPoints(shape, type, runIndex), type, point,
                                 key->entries + size_t(entry) * floats);
    });
}

// The reverse of storePointsInKey: moves the shape's points to the positions in the key. Points
// outside the cluster, or without an entry in the key, stay where they are.
static void applyKeyToShape(const VN_ClusterKey *key, const kluster *cluster, VN_ModelType type, void *shape)
{
    const int floats = vn_clusterKeyFloats(type);
    vn_eachClusterPoint(cluster, type, shape, [&](int runIndex, int point, int entry) {
        if (entry >= key->nbEntries)
            return;
        const vn_BlendPoints points(shape, type, runIndex);
        double values[vn_BlendPoints::MOST];
        vn_clusterReadEntry(key->entries + size_t(entry) * floats, type, points, values);
        points.write(point, values);
    });
    // The writes above go straight to the points, so the shape is told of the move once, after the
    // last of them.
    vn_pointsMoved(type, shape, VN_KEEP_KNOTS);
}

void vn_clusterChangeKeys(__VN_Model *model, const std::function<void(void *shape)> &change)
{
    const vn_GeometryKind *kind = vn_geometryKind(model->type);
    for (const kluster *cluster = kind && model->nbdef > 0 ? model->klusters : nullptr; cluster;
         cluster = cluster->next)
        for (VN_ClusterKey *key = vn_firstClusterKey(cluster); key; key = key->next) {
            // Each key gets its own copy of the present geometry. The model itself stays
            // unchanged, and the positions of one key can't get into the next.
            void *shape = kind->copy(model->data[0]);
            if (!shape)
                return;
            applyKeyToShape(key, cluster, model->type, shape);
            change(shape);
            storePointsInKey(key, cluster, model->type, shape);
            kind->dispose(shape);
        }
}

// Saves the rest geometry when the first cluster of a model is animated, since other clusters may move the points
// later.
static bool startAnimation(__VN_Model *model, kluster *cluster)
{
    // An animated cluster needs no preparation. Otherwise, true means that cluster->anim exists,
    // which insertKey relies on.
    if (cluster->anim)
        return true;
    // An existing rest geometry is kept as long as its points can still be blended with those of
    // the present geometry.
    if (!model->clusterAnim || !vn_canBlendPoints(model->type, model->orgdef, model->data[0]))
        VN_modelCopyOrgDef(model, model->data[0]);
    VN_clusterModelUpdate(model);
    cluster->anim = model->clusterAnim ? VN_clusterDataAllocate() : nullptr;
    return cluster->anim != nullptr;
}

// -1: out of memory
static int insertKey(__VN_Model *model, kluster *cluster, const vn_KeySeries &series, const vn_NewKey &newKey)
{
    VN_ClusterKey *key = VN_clusterKeyAllocate(cluster->nbPoints, model->type);
    if (!key)
        return -1;
    // The key takes the positions that the points have in the model now, not the rest positions.
    storePointsInKey(key, cluster, model->type, model->data[0]);

    VN_ClusterData *anim = cluster->anim;
    // The new key takes the number newKey.key, and the key that had it moves up by one with all
    // that follow.
    VN_ClusterKey **link = linkTo(anim, newKey.key);
    key->next = *link;
    *link = anim->curKey = key;
    // The series gets the number of keys before the insertion, and nbKeys goes up afterwards.
    vn_seriesInsert(series, newKey, anim->nbKeys++);
    return newKey.key;
}

VN_ClusterKey *vn_clusterKey(const kluster *cluster, int number)
{
    // Negative numbers are excluded here since linkTo would give the first key for them. A number
    // past the end gives null through the final link.
    return cluster && cluster->anim && number >= 0 ? *linkTo(cluster->anim, number) : nullptr;
}

// Returns the number of the new key, -1 if the cluster can't have one, or -2 if the series doesn't
// call for an insertion at this time.
int vn_clusterInsertKey(__VN_Model *model, kluster *cluster, float time)
{
    const vn_KeySeries series = vn_clusterSeries(cluster);
    if (!series || cluster->nbPoints < 1 || model->nbdef < 1 || vn_clusterKeyFloats(model->type) == 0)
        return -1;
    // Decided before startAnimation, so a refused time doesn't leave the cluster with an animation
    // that has no keys.
    const vn_NewKey newKey = vn_newKeyAt(series, cluster->anim ? cluster->anim->nbKeys : 0, time);
    if (newKey.action != vn_NewKey::INSERT)
        return -2;
    if (!startAnimation(model, cluster))
        return -1;

    vn_modelMarkChanged(model, VN_CHANGED_GEOMETRY);
    return insertKey(model, cluster, series, newKey);
}

// Returns the number of a new key, -1 if none can be made, -2 if an existing key took the present
// positions, and -3 if the choice was cancelled.
int vn_clusterAddKey(__VN_Model *model)
{
    kluster *cluster = VN_klusterGetActive(model);
    const vn_KeySeries series = vn_clusterSeries(cluster);
    if (!series || cluster->nbPoints < 1 || model->nbdef < 1)
        return -1;
    if (vn_clusterKeyFloats(model->type) == 0) {
        VN_statusDisplayMessage("Unable to add that type of key...", VN_SEVERITY_WARNING);
        return -1;
    }
    if (!startAnimation(model, cluster))
        return -1;

    const vn_NewKey newKey = vn_newKeyNow(series, cluster->anim->nbKeys, /*ask=*/true);
    if (newKey.action == vn_NewKey::CANCEL)
        return -3;
    vn_modelMarkChanged(model, VN_CHANGED_GEOMETRY);
    if (newKey.action == vn_NewKey::INSERT)
        return insertKey(model, cluster, series, newKey);

    // The series chose an existing key: it becomes the current one and its positions are
    // overwritten, while the number of keys stays the same.
    cluster->anim->curKey = *linkTo(cluster->anim, newKey.key);
    storePointsInKey(cluster->anim->curKey, cluster, model->type, model->data[0]);
    return -2;
}

bool vn_clusterRemoveKey(__VN_Model *model, kluster *cluster, int number)
{
    VN_ClusterKey *key = vn_clusterKey(cluster, number);
    if (!key)
        return false;

    // The history must be saved while the key is still in the list, before anything is unlinked or
    // freed.
    vn_modelSaveHistoryClusters(model);
    VN_ClusterData *anim = cluster->anim;
    *linkTo(anim, number) = key->next;
    --anim->nbKeys;
    // The current key must not point to freed memory. After the removal of key 2, key 1 becomes
    // current; after that of key 0, it is the former key 1, or none if the list is empty now.
    if (anim->curKey == key)
        anim->curKey = *linkTo(anim, std::max(number - 1, 0));
    free(key->entries);
    free(key);

    // The weight goes first, while the series still has its entry for this key. Unlike
    // vn_seriesInsert, vn_seriesRemove gets the number of keys after the change.
    if (const vn_KeySeries series = vn_clusterSeries(cluster)) {
        vn_seriesRemoveWeight(series, number);
        vn_seriesRemove(series, number, anim->nbKeys);
    }
    vn_modelMarkChanged(model, VN_CHANGED_GEOMETRY);
    return true;
}

int vn_clusterDeleteKey(__VN_Model *model)
{
    kluster *cluster = VN_klusterGetActive(model);
    const VN_ClusterData *anim = cluster ? cluster->anim : nullptr;
    const int number = anim && anim->curKey ? numberOf(anim, anim->curKey) : -1;
    // Without a current key the number is -1, which vn_clusterRemoveKey refuses, so all these
    // cases end in -1.
    return vn_clusterRemoveKey(model, cluster, number) ? number : -1;
}

// ---- Stepping through the keys

static void showKey(__VN_Model *model, const kluster *cluster)
{
    applyKeyToShape(cluster->anim->curKey, cluster, model->type, model->data[0]);
    if (vn_modelIsSkin(model))
        VN_envelopCompUpdate(model);
    VN_modelTouchGeometry(model);
}

// Shows the key next(number of the current key, number of keys). The current key may be -1: none
template <class Next>
static int step(__VN_Model *model, Next next)
{
    const kluster *cluster = VN_klusterGetActive(model);
    VN_ClusterData *anim = cluster ? cluster->anim : nullptr;
    // At least one key is needed because the callers' functions divide by the number of keys.
    if (!anim || anim->nbKeys < 1 || !model->clusterAnim || !model->clusterAnim->active || model->nbdef < 1)
        return -1;

    const int number = next(anim->curKey ? numberOf(anim, anim->curKey) : -1, anim->nbKeys);
    anim->curKey = *linkTo(anim, number);
    if (!anim->curKey)
        return -1;
    showKey(model, cluster);
    return number;
}

int vn_clusterNextKey(__VN_Model *model)
{
    // With 3 keys, 2 goes on to 0. No current key (-1) gives 0, the first key.
    return step(model, [](int number, int count) { return (number + 1) % count; });
}

int vn_clusterPreviousKey(__VN_Model *model)
{
    // Adding count keeps the remainder from becoming negative: with 3 keys, 0 gives (0 + 3 - 1) %
    // 3 = 2. Without a current key this would give 1, so that case goes to the first key
    // separately.
    return step(model, [](int number, int count) { return number < 0 ? 0 : (number + count - 1) % count; });
}
