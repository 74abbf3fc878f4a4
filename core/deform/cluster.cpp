#include "core/deform/cluster.h"

#include <stdlib.h>
#include <string.h>

#include "core/database/sceneelem.h"
#include "core/model/model.h"
#include "core/system/alloc.h"

kluster *VN_klusterAllocate()
{
    auto *cluster = static_cast<kluster *>(VN_calloc(1, sizeof(kluster)));
    if (cluster)
        cluster->state = 1;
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

void VN_klusterDisposeAll(__VN_Model *model)
{
    while (model && model->klusters) {
        kluster *cluster = model->klusters;

        // The dictionary finds a cluster through its model, so it forgets the cluster first.
        if (cluster->anim)
            VN_modelDeleteClusterAnim(model, cluster);
        VN_edDisposeCluster(model, cluster);
        model->klusters = cluster->next;

        VN_clusterDataDispose(&cluster->anim);
        free(cluster->name);
        free(cluster->indexes);
        free(cluster);
    }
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
