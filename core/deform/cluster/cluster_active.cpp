// The active cluster, which commands work on, and its tagged points.

#include "core/deform/cluster.h"
#include "core/deform/cluster/cluster_points.h"
#include "core/model/model.h"
#include "core/model/tag_points.h"

// Records which of a model's clusters is active in the `state` of the clusters, not in a pointer:
// the active one is the first in the list with one of the two active values. Activation walks the
// whole list, so choosing one cluster also makes the others inactive, and null leaves none active.
// On request it then carries the choice over to the tags of the points, in each shape and in the
// definition.
static bool isActive(const kluster *cluster)
{
    return cluster->state == VN_CLUSTERSTATE_ACTIVE || cluster->state == VN_CLUSTERSTATE_ACTIVE_DELETE_ANIM;
}

kluster *VN_klusterGetActive(__VN_Model *model)
{
    kluster *cluster = model ? model->klusters : nullptr;
    while (cluster && !isActive(cluster))
        cluster = cluster->next;
    return cluster;
}

// Changes only whether the cluster is active; a mark for deletion outlives it. ACTIVE_DELETE_ANIM
// becomes INACTIVE_DELETE_ANIM, and a cluster in state DELETE stays as it is, so it can't become
// active.
static void setActive(kluster *cluster, bool active)
{
    const bool losesAnimation = cluster->state == VN_CLUSTERSTATE_ACTIVE_DELETE_ANIM ||
                                cluster->state == VN_CLUSTERSTATE_INACTIVE_DELETE_ANIM;
    if (losesAnimation)
        cluster->state = active ? VN_CLUSTERSTATE_ACTIVE_DELETE_ANIM : VN_CLUSTERSTATE_INACTIVE_DELETE_ANIM;
    else if (cluster->state != VN_CLUSTERSTATE_DELETE)
        cluster->state = active ? VN_CLUSTERSTATE_ACTIVE : VN_CLUSTERSTATE_INACTIVE;
}

// Tags the points of the cluster, and removes all other tags.
static void tagPoints(const kluster *cluster, VN_ModelType type, void *geometry)
{
    vn_PointRun run;
    for (int i = 0; vn_pointRun(geometry, type, i, &run); ++i)
        for (int point = 0; point < run.count; ++point)
            vn_setTagged(run, point, false);
    vn_eachClusterPoint(cluster, type, geometry, [&](int i, int point, int) {
        vn_pointRun(geometry, type, i, &run);
        vn_setTagged(run, point, true);
    });
}

void VN_klusterActivate(__VN_Model *model, kluster *cluster, int tag, int saveHistory)
{
    for (kluster *each = model ? model->klusters : nullptr; each; each = each->next)
        setActive(each, each == cluster);
    if (!model || !tag)
        return;

    if (!cluster) {
        VN_tagClear(saveHistory);
        return;
    }
    for (int i = 0; i < model->nbdef; ++i)
        tagPoints(cluster, model->type, model->data[i]);
    tagPoints(cluster, model->type, model->definition);
}
