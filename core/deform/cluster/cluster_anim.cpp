// The records of an animated cluster, and their end.

#include <stdlib.h>

#include "core/anim/element_anim.h"
#include "core/database/chapters.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/deform/cluster.h"
#include "core/deform/key_series.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/system/alloc.h"

// Allocates and frees the records that make clusters animated: settings shared by the whole model,
// data for each cluster, and the list of keys in that data. A cluster counts as animated as long
// as its `anim` is set. Deleting animation removes the curves of the cluster as well as its
// records, and the shared settings go when no animated cluster is left.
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

    // All values are 0 until the caller fills them in. A key for 5 points takes 15 floats in a
    // mesh, but 45 in a spline.
    key->entries = static_cast<float *>(VN_calloc(nbPoints, floats * sizeof(float)));
    key->nbEntries = nbPoints;
    if (!key->entries) {
        free(key);
        return nullptr;
    }
    return key;
}

// New settings come with `active` 0, which would keep all clusters still, so it is set to 1 here.
// Settings that exist are left alone, even if their `active` is 0.
void VN_clusterModelUpdate(__VN_Model *model)
{
    if (model && !model->clusterAnim && (model->clusterAnim = VN_clusterAllocate()))
        model->clusterAnim->active = 1;
}

static bool isAnimated(const __VN_Model *model)
{
    const kluster *cluster = model ? model->klusters : nullptr;
    while (cluster && !cluster->anim)
        cluster = cluster->next;
    return cluster != nullptr;
}

int vn_modelDeleteAllClusterAnim(__VN_Model *model)
{
    // Has to come before the loop, while the records and curves that undo must bring back still
    // exist.
    if (isAnimated(model))
        vn_modelSaveHistoryClusters(model);
    int hadAnimation = 0;
    for (kluster *cluster = model ? model->klusters : nullptr; cluster; cluster = cluster->next) {
        const vn_KeySeries series = vn_clusterSeries(cluster);
        // Asked before the next line removes the curves; afterwards there would be nothing to
        // find.
        hadAnimation |= series && (vn_seriesCurve(series) || vn_seriesFirstWeightCurve(series));
        vn_seriesRemoveCurves(series, VN_ALL_SERIES_CURVES);
        VN_clusterDataDispose(&cluster->anim);
    }
    if (model && model->klusters) {
        VN_clusterDispose(&model->clusterAnim);
        vn_modelMarkChanged(model, VN_CHANGED_GEOMETRY);
    }
    return hadAnimation;
}

int VN_modelDeleteClusterAnim(__VN_Model *model, kluster *cluster)
{
    if (!model || !cluster || !cluster->anim)
        return 0;

    vn_edFcvRemove(cluster, chapters::clusters, VN_RELGR_GEOM, VN_ATTR_CLUSTER_INTERPOLATION,
                   VN_ATTR_CLUSTER_WEIGHTS);
    VN_clusterDataDispose(&cluster->anim);

    // The settings serve all clusters of the model, so they stay while another one is animated.
    if (!isAnimated(model))
        VN_clusterDispose(&model->clusterAnim);

    vn_modelMarkChanged(model, VN_CHANGED_GEOMETRY);
    return 1;
}
