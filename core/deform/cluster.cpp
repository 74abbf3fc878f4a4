#include "core/deform/cluster.h"

#include <stdlib.h>
#include <string.h>

#include <vector>

#include "core/anim/element_anim.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/model/model.h"
#include "core/system/alloc.h"
#include "core/view/view.h"

kluster *VN_klusterAllocate()
{
    auto *cluster = static_cast<kluster *>(VN_calloc(1, sizeof(kluster)));
    if (cluster)
        cluster->state = VN_CLUSTERSTATE_INACTIVE;
    return cluster;
}

kluster *VN_klusterAddToList(__VN_Model *model, char *name, int enlist)
{
    kluster *cluster = model ? VN_klusterAllocate() : nullptr;
    if (!cluster)
        return nullptr;
    cluster->name = name;

    kluster **end = &model->klusters;
    while (*end)
        end = &(*end)->next;
    *end = cluster;

    if (enlist)
        VN_edAddCluster(model, cluster);
    return cluster;
}

kluster *VN_klusterGetByName(__VN_Model *model, const char *name)
{
    if (!model || !name)
        return nullptr;
    for (kluster *cluster = model->klusters; cluster; cluster = cluster->next)
        if (cluster->name && strcmp(cluster->name, name) == 0)
            return cluster;
    return nullptr;
}

// Takes the one that the link leads to out of its list.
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
        dispose(model, &model->klusters, true);
}

void vn_klusterDisposeEmpty(__VN_Model *model, int full)
{
    for (kluster **link = &model->klusters; *link;)
        if ((*link)->nbPoints < 1)
            dispose(model, link, full);
        else
            link = &(*link)->next;
}

// --- animation

VN_Cluster *VN_clusterAllocate()
{
    return static_cast<VN_Cluster *>(VN_calloc(1, sizeof(VN_Cluster)));
}

void VN_clusterDispose(VN_Cluster **cluster)
{
    if (!cluster)
        return;
    free(*cluster);
    *cluster = nullptr;
}

VN_ClusterData *VN_clusterDataAllocate()
{
    auto *data = static_cast<VN_ClusterData *>(VN_calloc(1, sizeof(VN_ClusterData)));
    if (data)
        data->active = 1;
    return data;
}

void VN_clusterDataDispose(VN_ClusterData **data)
{
    if (!data || !*data)
        return;

    for (VN_ClusterKey *key = (*data)->keys; key;) {
        VN_ClusterKey *next = key->next;
        free(key->entries);
        free(key);
        key = next;
    }
    free(*data);
    *data = nullptr;
}

int vn_clusterKeyFloats(VN_ModelType type)
{
    switch (type) {
    case VN_MODELTYPE_MESH:
        return 3;
    case VN_MODELTYPE_PATCH:
    case VN_MODELTYPE_NURBS_CURVE:
    case VN_MODELTYPE_NURBS_SURFACE:
        return 4;
    case VN_MODELTYPE_SPLINE:
    case VN_MODELTYPE_FACE:
        return 9;
    default:
        return 0;
    }
}

VN_ClusterKey *VN_clusterKeyAllocate(int nbPoints, VN_ModelType type)
{
    const int floats = vn_clusterKeyFloats(type);
    if (nbPoints < 1 || floats == 0)
        return nullptr;

    auto *key = static_cast<VN_ClusterKey *>(VN_calloc(1, sizeof(VN_ClusterKey)));
    if (!key)
        return nullptr;

    key->entries = static_cast<float *>(VN_calloc(nbPoints, floats * sizeof(float)));
    key->nbEntries = nbPoints;
    if (!key->entries) {
        free(key);
        return nullptr;
    }
    return key;
}

int VN_modelDeleteClusterAnim(__VN_Model *model, kluster *cluster)
{
    if (!model || !cluster || !cluster->anim)
        return 0;

    vn_edFcvRemove(cluster, VN_cid.id[VN_CHAP_CLUSTERS], VN_RELGR_GEOM, VN_ATTR_CLUSTER_INTERPOLATION,
                   VN_ATTR_CLUSTER_WEIGHTS);
    VN_clusterDataDispose(&cluster->anim);

    bool any = false;
    for (const kluster *other = model->klusters; other; other = other->next)
        any |= other->anim != nullptr;
    if (!any)
        VN_clusterDispose(&model->clusterAnim);

    vn_modelMarkChanged(model, VN_CHANGED_GEOMETRY);
    VN_refreshFcurve(1);

    return 1;
}
