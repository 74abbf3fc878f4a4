// Deletes clusters with their animation and elements.

#include <stdlib.h>

#include "core/database/sceneelem.h"
#include "core/deform/cluster.h"
#include "core/model/model.h"

// Removes the cluster that the link points to from its list, and frees it.
static void dispose(__VN_Model *model, kluster **link, bool withElement)
{
    // The dictionary finds a cluster through its model, so it forgets the cluster first.
    kluster *cluster = *link;
    VN_modelDeleteClusterAnim(model, cluster);
    if (withElement)
        VN_edDisposeCluster(model, cluster);
    *link = cluster->next;

    free(cluster->name);
    free(cluster->indexes);
    free(cluster);
}

void VN_klusterDisposeAll(__VN_Model *model)
{
    while (model && model->klusters)
        dispose(model, &model->klusters, /*withElement=*/true);
}

void vn_klusterDisposeEmpty(__VN_Model *model, bool withElements)
{
    for (kluster **link = &model->klusters; *link;)
        if ((*link)->nbPoints < 1)
            dispose(model, link, withElements);
        else
            link = &(*link)->next;
}

void VN_klusterDisposeFlagged(__VN_Model *model)
{
    for (kluster **link = model ? &model->klusters : nullptr; link && *link;) {
        kluster *cluster = *link;
        if (cluster->state == VN_CLUSTERSTATE_DELETE) {
            dispose(model, link, /*withElement=*/true);
            continue;
        }
        const bool isActive = cluster->state == VN_CLUSTERSTATE_ACTIVE_DELETE_ANIM;
        if (isActive || cluster->state == VN_CLUSTERSTATE_INACTIVE_DELETE_ANIM) {
            VN_modelDeleteClusterAnim(model, cluster);
            cluster->state = isActive ? VN_CLUSTERSTATE_ACTIVE : VN_CLUSTERSTATE_INACTIVE;
        }
        link = &cluster->next;
    }
}
