// Undo for the clusters of a model with their keys and curves, and for the user data of its points and polygons. A
// cluster that still has its name keeps its element, and with it its constraints.

#include "core/deform/cluster.h"

#include <stdlib.h>
#include <string.h>

#include <algorithm>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "core/anim/element_anim.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/model/duplicate.h"
#include "core/model/history/curve_copy.h"
#include "core/model/history/state.h"
#include "core/model/model.h"
#include "core/system/alloc.h"

using namespace history;

namespace
{

// Takes a snapshot of a model's clusters and exchanges it with the model for undo and redo.
// Clusters holds one SavedCluster per cluster in list order, the settings that belong to the
// model, and the user data of points and polygons. Its exchange reads the present state first,
// then renames, deletes, adds, refills and sorts the clusters, so the same object can switch back
// later. Curves of a cluster are paired by their place in the list from curvesOf, which puts
// interpolation before weights.
std::vector<fcurve *> curvesOf(kluster *cluster)
{
    std::vector<fcurve *> curves;
    __VN_Elem *elem = vn_elementOf(cluster);
    if (!elem)
        return curves;
    for (const int id : {VN_ATTR_CLUSTER_INTERPOLATION, VN_ATTR_CLUSTER_WEIGHTS})
        for (fcurve *curve = VN_edFindFcv(elem, VN_RELGR_GEOM, id); curve;
             curve = VN_edFindNextFcv(elem, VN_RELGR_GEOM, id))
            curves.push_back(curve);
    return curves;
}

// A dialog marks clusters for deletion before it saves them. They come back without these marks.
int32_t stateWithoutMarks(const kluster *cluster)
{
    return cluster->state == VN_CLUSTERSTATE_ACTIVE || cluster->state == VN_CLUSTERSTATE_ACTIVE_DELETE_ANIM
               ? VN_CLUSTERSTATE_ACTIVE
               : VN_CLUSTERSTATE_INACTIVE;
}

struct SavedCluster {
    uint32_t serial; // identifies the cluster while it exists, since it may be renamed
    std::string name;
    std::vector<int32_t> indexes;
    int32_t nbPoints, state;
    bool animated = false;
    VN_ClusterData settings = {};
    std::vector<std::vector<float>> keys;
    std::vector<CurveCopy> curves;

    SavedCluster(kluster *cluster, VN_ModelType type)
        : serial(cluster->serial), name(cluster->name ? cluster->name : ""), nbPoints(cluster->nbPoints),
          state(stateWithoutMarks(cluster))
    {
        // Clusters of a face model store two integers per point, others one: with nbPoints 3 that
        // is 6 or 3 integers. A negative nbPoints copies none.
        const size_t count = size_t(std::max(nbPoints, 0)) * (type == VN_MODELTYPE_FACE ? 2 : 1);
        if (cluster->indexes)
            indexes.assign(cluster->indexes, cluster->indexes + count);
        for (fcurve *curve : curvesOf(cluster))
            curves.emplace_back(curve);
        if (!cluster->anim)
            return;
        animated = true;
        // This also copies the pointer to the live keys, which the cluster may free later. So only
        // active and kind are read from settings afterwards, and the key values come from keys.
        settings = *cluster->anim;
        for (const VN_ClusterKey *key = cluster->anim->keys; key; key = key->next)
            keys.emplace_back(key->entries,
                              key->entries + size_t(key->nbEntries) * vn_clusterKeyFloats(type));
    }

    // Builds a second snapshot from the cluster as it is now and compares the two. The serial and
    // the current key are left out, so choosing another key is not a change. Curves must match in
    // number and order.
    bool isOf(kluster *cluster, VN_ModelType type) const
    {
        const SavedCluster now(cluster, type);
        const std::vector<fcurve *> present = curvesOf(cluster);
        return now.name == name && now.indexes == indexes && now.nbPoints == nbPoints && now.state == state &&
               now.animated == animated && now.settings.active == settings.active &&
               now.settings.kind == settings.kind && now.keys == keys &&
               std::equal(curves.begin(), curves.end(), present.begin(), present.end(),
                          [](const CurveCopy &copy, const fcurve *curve) { return copy.isOf(curve); });
    }

    void restore(kluster *cluster, VN_ModelType type)
    {
        // Allocated before anything is changed, so that the cluster stays as it was if there is no
        // memory. At least one element is requested, since an allocation of zero bytes may give
        // null and would look like a failure.
        auto *ownIndexes =
            static_cast<int32_t *>(VN_malloc(std::max<size_t>(indexes.size(), 1) * sizeof(int32_t)));
        if (!ownIndexes)
            return;
        std::copy(indexes.begin(), indexes.end(), ownIndexes);
        free(std::exchange(cluster->indexes, ownIndexes));
        cluster->serial = serial;
        cluster->nbPoints = nbPoints;
        cluster->state = state;
        VN_clusterDataDispose(&cluster->anim);
        if (animated && (cluster->anim = VN_clusterDataAllocate()))
            restoreKeys(cluster->anim, type);
        restoreCurves(cluster);
    }

  private:
    void restoreKeys(VN_ClusterData *anim, VN_ModelType type) const
    {
        const int floats = vn_clusterKeyFloats(type);
        anim->active = settings.active;
        anim->kind = settings.kind;
        // The link where the next key goes, so keys are appended in their saved order. The number
        // of entries follows from the size: with 3 floats per entry, 12 floats make 4 entries. If
        // a type has no floats or an allocation fails, the list ends with the keys made so far.
        VN_ClusterKey **end = &anim->keys;
        for (const std::vector<float> &key : keys) {
            *end = floats ? VN_clusterKeyAllocate(int(key.size() / floats), type) : nullptr;
            if (!*end)
                break;
            std::copy(key.begin(), key.end(), (*end)->entries);
            end = &(*end)->next;
            ++anim->nbKeys;
        }
        anim->curKey = anim->keys;
    }

    void restoreCurves(kluster *cluster)
    {
        std::vector<fcurve *> present = curvesOf(cluster);
        // With equal numbers each copy is exchanged with the curve in the same place, and nothing
        // is added or removed. With different numbers the places no longer correspond, so all
        // curves are removed and the copies added instead.
        if (present.size() != curves.size()) {
            vn_edFcvRemove(cluster, chapters::clusters, VN_RELGR_GEOM, VN_ATTR_CLUSTER_INTERPOLATION,
                           VN_ATTR_CLUSTER_WEIGHTS);
            if (__VN_Elem *elem = vn_elementOf(cluster)) {
                // After release the copy has no other owner, so a curve that cannot be added must
                // be disposed of here.
                for (CurveCopy &curve : curves)
                    if (fcurve *own = curve.release(cluster);
                        own && VN_edFcvAdd(own, elem, chapters::clusters, elem->index) < 0)
                        VN_fcurveDispose(&own);
                VN_updateWeightFcvNames(elem, VN_RELGR_GEOM, VN_ATTR_CLUSTER_WEIGHTS);
            }
            return;
        }
        for (size_t i = 0; i < curves.size(); ++i)
            curves[i].exchange(present[i]);
    }
};

// User data of points or polygons, which are listed in a cluster without a name
struct UserData {
    kluster *cluster = nullptr;
    __VN_UserNode **chains = nullptr;

    // Missing data counts as zero points, so it equals empty data, and the arrays are not touched
    // in that case. For a face model with 3 points, 6 indexes and 3 chains are compared.
    bool isSame(const kluster *other, __VN_UserNode *const *otherChains, int indexesPerPoint) const
    {
        const int count = cluster && chains ? cluster->nbPoints : 0;
        return count == (other && otherChains ? other->nbPoints : 0) &&
               (count <= 0 ||
                (std::equal(cluster->indexes, cluster->indexes + size_t(count) * indexesPerPoint,
                            other->indexes) &&
                 std::equal(chains, chains + count, otherChains, isSameChain)));
    }

    // Only pointers are swapped, and ownership goes with them: the destructor of Clusters will
    // dispose of what the model had before.
    void exchange(kluster *&otherCluster, __VN_UserNode **&otherChains)
    {
        std::swap(cluster, otherCluster);
        std::swap(chains, otherChains);
    }

  private:
    static std::string_view dataOf(const __VN_UserNode *node)
    {
        return {static_cast<const char *>(node->data), size_t(node->size)};
    }

    // Nodes must match in order, and both chains must end together. A null tag equals an empty
    // one.
    static bool isSameChain(const __VN_UserNode *a, const __VN_UserNode *b)
    {
        for (; a && b; a = a->next, b = b->next)
            if (std::string_view(a->tag ? a->tag : "") != (b->tag ? b->tag : "") || a->kind != b->kind ||
                dataOf(a) != dataOf(b))
                return false;
        return !a && !b;
    }
};

class Clusters : public State
{
  public:
    Clusters(const __VN_GrafNode *node) : object(node)
    {
        __VN_Model *model = vn_modelOf(node);
        read(model);
        VN_subelUserDataCopyFromSetup(model->vrtUserKl, model->vrtUserData, &points.cluster, &points.chains,
                                      model->type == VN_MODELTYPE_FACE ? 2 : 1);
        VN_subelUserDataCopyFromSetup(model->polUserKl, model->polUserData, &polygons.cluster,
                                      &polygons.chains);
    }
    ~Clusters() override
    {
        VN_subelUserDataDispose(&points.cluster, &points.chains);
        VN_subelUserDataDispose(&polygons.cluster, &polygons.chains);
    }

    // The settings count only while the model has clusters. The lists are walked side by side, so
    // a different order is a change, and so is a cluster left over at the end.
    bool isIdle() const override
    {
        const __VN_Model *model = object.model();
        if (!model || model->type != type || (model->klusters && !hasSettingsOf(model)) ||
            !points.isSame(model->vrtUserKl, model->vrtUserData, type == VN_MODELTYPE_FACE ? 2 : 1) ||
            !polygons.isSame(model->polUserKl, model->polUserData, /*indexesPerPoint=*/1))
            return false;
        kluster *cluster = model->klusters;
        for (const SavedCluster &each : clusters) {
            if (!cluster || !each.isOf(cluster, type))
                return false;
            cluster = cluster->next;
        }
        return !cluster;
    }

    bool exchange(Changes &changes) override
    {
        __VN_Model *model = object.model();
        if (!model)
            return true;

        // The saved state must be moved out first, because read overwrites the members with the
        // present state for the next exchange. The type is kept too, since it gives the layout of
        // the saved keys.
        std::vector<SavedCluster> saved = std::move(clusters);
        const VN_ModelType savedType = type;
        const VN_Cluster savedSettings = settings;
        const bool wereSet = hasSettings;
        read(model);

        // Names are restored before the deletion below. Otherwise a renamed cluster would match no
        // saved name and be deleted together with its element.
        for (const SavedCluster &each : saved)
            restoreName(model, each, saved);
        for (kluster *cluster = model->klusters; cluster; cluster = cluster->next)
            if (std::none_of(saved.begin(), saved.end(), [=](const SavedCluster &other) {
                    return cluster->name && other.name == cluster->name;
                }))
                cluster->state = VN_CLUSTERSTATE_DELETE;
        VN_klusterDisposeFlagged(model);

        for (SavedCluster &each : saved) {
            kluster *cluster = VN_klusterGetByName(model, each.name.c_str());
            if (!cluster)
                cluster = VN_klusterAddToList(model, strdup(each.name.c_str()), /*makesElement=*/1);
            if (cluster)
                each.restore(cluster, savedType);
        }
        sort(model, saved);

        if (!wereSet)
            VN_clusterDispose(&model->clusterAnim);
        else if (model->clusterAnim || (model->clusterAnim = VN_clusterAllocate()))
            *model->clusterAnim = savedSettings;

        points.exchange(model->vrtUserKl, model->vrtUserData);
        polygons.exchange(model->polUserKl, model->polUserData);
        vn_modelMarkChanged(model, VN_CHANGED_GEOMETRY);
        changes.geometry = true;
        return true;
    }

  private:
    bool hasSettingsOf(const __VN_Model *model) const
    {
        return hasSettings == (model->clusterAnim != nullptr) &&
               (!hasSettings || memcmp(&settings, model->clusterAnim, sizeof settings) == 0);
    }

    // Finds the cluster by its serial and gives it the saved name, unless that name is taken now
    // or a saved cluster needs the current one. A cluster renamed from "arm" to "hand" becomes
    // "arm" again. If two clusters swapped their names, both names are taken, so neither is
    // renamed and their contents are restored by name.
    static void restoreName(__VN_Model *model, const SavedCluster &wanted,
                            const std::vector<SavedCluster> &saved)
    {
        kluster *cluster = model->klusters;
        while (cluster && cluster->serial != wanted.serial)
            cluster = cluster->next;
        const bool isRenamed = cluster && cluster->name && !VN_klusterGetByName(model, wanted.name.c_str()) &&
                               std::ranges::none_of(saved, [=](const SavedCluster &other) {
                                   return other.name == cluster->name;
                               });
        if (isRenamed)
            vn_klusterRename(model, cluster, wanted.name.c_str());
    }

    void read(__VN_Model *model)
    {
        clusters.clear();
        type = model->type;
        for (kluster *cluster = model->klusters; cluster; cluster = cluster->next)
            clusters.emplace_back(cluster, type);
        hasSettings = model->clusterAnim != nullptr;
        if (hasSettings)
            settings = *model->clusterAnim;
    }

    // Puts the clusters in the saved order. The search begins at end, the link behind those
    // already placed. With the list B, C, A and the order A, B, C, it moves A before B and then
    // finds B and C in place. Saved clusters that are not in the list are skipped.
    static void sort(__VN_Model *model, const std::vector<SavedCluster> &order)
    {
        kluster **end = &model->klusters;
        for (const SavedCluster &each : order) {
            kluster **link = end;
            while (*link && (!(*link)->name || each.name != (*link)->name))
                link = &(*link)->next;
            kluster *cluster = *link;
            if (!cluster)
                continue;
            *link = cluster->next;
            // Reads *end after the cluster is unlinked, so one that was already in place, where
            // link equals end, just goes back there.
            cluster->next = *end;
            *end = cluster;
            end = &cluster->next;
        }
    }

    Object object;
    VN_ModelType type;
    std::vector<SavedCluster> clusters;
    bool hasSettings;
    VN_Cluster settings = {};
    UserData points, polygons;
};

} // namespace

std::unique_ptr<State> history::copyClusters(const __VN_GrafNode *node)
{
    return std::make_unique<Clusters>(node);
}

void vn_modelSaveHistoryClusters(__VN_Model *model)
{
    if (const __VN_GrafNode *node = nodeToSave(model))
        save(std::make_unique<Clusters>(node));
}

// The node must have a model, as it is used without a test. Returns 0 if the type has no clusters
// to save here, and 1 after a step was saved.
int history::saveClusters(const __VN_GrafNode *node)
{
    const __VN_Model *model = vn_modelOf(node);
    if (model->type == VN_MODELTYPE_NULL || model->type == VN_MODELTYPE_JOINT)
        return 0;
    save(std::make_unique<Clusters>(node));
    return 1;
}
