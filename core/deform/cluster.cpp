#include "core/deform/cluster.h"

#include <stdlib.h>
#include <string.h>

#include <algorithm>
#include <atomic>
#include <ranges>
#include <string>

#include "core/anim/element_anim.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/deform/cluster/cluster_points.h"
#include "core/deform/key_series.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/placement.h"
#include "core/model/tag_points.h"
#include "core/system/alloc.h"
#include "core/system/text.h"
#include "core/system/vector_operators.h"

kluster *VN_klusterAllocate()
{
    auto *cluster = static_cast<kluster *>(VN_calloc(1, sizeof(kluster)));
    if (!cluster)
        return nullptr;
    static std::atomic<uint32_t> count = 0;
    cluster->serial = ++count;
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

// The number of constraints on the centre of a cluster
static int nbCentres(kluster *cluster)
{
    const __VN_Elem *elem = vn_elementOf(cluster);
    return elem ? int(vn_relationSources(vn_currentDict(), elem, VN_RELGR_PARAM, VN_REL_CLUSTER_CENTRE_MATRIX,
                                         chapters::models)
                          .size())
                : 0;
}

int vn_klusterNameIsFree(const __VN_Model *model, const kluster *cluster, const char *name)
{
    for (const kluster *other = model->klusters; other; other = other->next)
        if (other != cluster && vn_textsEqual(other->name, name))
            return 0;
    return 1;
}

void vn_klusterRename(const __VN_Model *model, kluster *cluster, const char *name)
{
    VN_strSet(&cluster->name, name);
    __VN_Elem *elem = vn_elementOf(cluster);
    if (!elem || !elem->listNode)
        return;
    const std::string former = elem->listNode->name ? elem->listNode->name : "",
                      now = std::string(model->name ? model->name : "") + name;
    VN_elemdictChangeName(vn_currentDict(), chapters::clusters, elem, elem->listNode->prefix, now.c_str());
    VN_edChapterAnimElemChangeName(elem, chapters::clusters, former.c_str(), elem->listNode->prefix,
                                   now.c_str());
}

char *vn_klusterNewName(const __VN_Model *model)
{
    std::string name;
    for (int number = 0; name.empty() || !vn_klusterNameIsFree(model, nullptr, name.c_str()); ++number)
        name = "cls" + std::to_string(number);
    return strdup(name.c_str());
}

// ---- Questions

static bool isSame(const kluster &a, const kluster &b, VN_ModelType type)
{
    const int perPoint = type == VN_MODELTYPE_FACE ? 2 : 1;
    return a.nbPoints == b.nbPoints && !a.name == !b.name && (!a.name || strcmp(a.name, b.name) == 0) &&
           std::equal(a.indexes, a.indexes + size_t(a.nbPoints) * perPoint, b.indexes);
}

kluster *VN_findCluster(kluster *cluster, kluster *list, __VN_Model *model)
{
    while (cluster && list && !isSame(*cluster, *list, model->type))
        list = list->next;
    return cluster ? list : nullptr;
}

int VN_klusterGetTrueIndex(__VN_Model *model, kluster *cluster, int i)
{
    const bool has = model && cluster && cluster->indexes && i >= 0 && i < cluster->nbPoints;
    return has ? vn_clusterPoint(cluster, model->type, i).point : 0;
}

VN_Vector vn_klusterCentre(__VN_Model *model, kluster *cluster)
{
    VN_ElemDict *dict = vn_currentDict();
    __VN_Elem *elem = vn_elementOf(model);
    VN_Vector sum = VN_origin, point;
    int tagged;
    for (int i = 0; i < cluster->nbPoints; ++i)
        if (VN_elemGetVertex(dict, elem, chapters::models, QLN_GEOM_CURRENT, 0,
                             VN_klusterGetTrueIndex(model, cluster, i), &point, &tagged))
            sum += point;
    return cluster->nbPoints > 1 ? sum * (1.0f / cluster->nbPoints) : sum;
}

static bool holds(const kluster *cluster, VN_ModelType type, int point)
{
    const auto pointOf = [=](int i) { return vn_clusterPoint(cluster, type, i).point; };
    const auto all = std::views::iota(0, std::max(int(cluster->nbPoints), 0));
    return type == VN_MODELTYPE_FACE ? std::ranges::find(all, point, pointOf) != all.end()
                                     : std::ranges::binary_search(all, point, {}, pointOf);
}

int VN_klusterCountVertexRef(__VN_Model *model, int point, int constrainedOnly)
{
    int count = 0;
    for (kluster *cluster = model ? model->klusters : nullptr; cluster; cluster = cluster->next)
        if (holds(cluster, model->type, point))
            count += constrainedOnly ? nbCentres(cluster) : 1;
    return count;
}

void VN_klusterCnsSetData(__VN_Model *model, __VN_Model *reference, VN_ClusCtrData *data)
{
    if (!model || !reference || !data)
        return;
    float inverse[4][4];
    vn_intoPlacement(reference->gmat, inverse);
    VN_matrixMultiply(model->gmat, inverse, data->matrix);
}

// ---- The active cluster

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

void VN_klusterActivate(__VN_Model *model, kluster *cluster, int tag, int clearArg)
{
    for (kluster *each = model ? model->klusters : nullptr; each; each = each->next)
        setActive(each, each == cluster);
    if (!model || !tag)
        return;

    if (!cluster) {
        VN_tagClear(clearArg);
        return;
    }
    for (int i = 0; i < model->nbdef; ++i)
        tagPoints(cluster, model->type, model->data[i]);
    tagPoints(cluster, model->type, model->definition);
}

// ---- Deleting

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
        dispose(model, &model->klusters, true);
}

void vn_klusterDisposeEmpty(__VN_Model *model, bool full)
{
    for (kluster **link = &model->klusters; *link;)
        if ((*link)->nbPoints < 1)
            dispose(model, link, full);
        else
            link = &(*link)->next;
}

void VN_klusterDisposeFlagged(__VN_Model *model)
{
    for (kluster **link = model ? &model->klusters : nullptr; link && *link;) {
        kluster *cluster = *link;
        if (cluster->state == VN_CLUSTERSTATE_DELETE) {
            dispose(model, link, true);
            continue;
        }
        if (cluster->state == VN_CLUSTERSTATE_ACTIVE_DELETE_ANIM ||
            cluster->state == VN_CLUSTERSTATE_INACTIVE_DELETE_ANIM) {
            VN_modelDeleteClusterAnim(model, cluster);
            cluster->state = isActive(cluster) ? VN_CLUSTERSTATE_ACTIVE : VN_CLUSTERSTATE_INACTIVE;
        }
        link = &cluster->next;
    }
}

// ---- Animation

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
    if (isAnimated(model))
        vn_modelSaveHistoryClusters(model);
    int had = 0;
    for (kluster *cluster = model ? model->klusters : nullptr; cluster; cluster = cluster->next) {
        const vn_KeySeries series = vn_clusterSeries(cluster);
        had |= series && (vn_seriesCurve(series) || vn_seriesFirstWeight(series));
        vn_seriesRemoveCurves(series, false);
        VN_clusterDataDispose(&cluster->anim);
    }
    if (model && model->klusters) {
        VN_clusterDispose(&model->clusterAnim);
        vn_modelMarkChanged(model, VN_CHANGED_GEOMETRY);
    }
    return had;
}

int VN_modelDeleteClusterAnim(__VN_Model *model, kluster *cluster)
{
    if (!model || !cluster || !cluster->anim)
        return 0;

    vn_edFcvRemove(cluster, chapters::clusters, VN_RELGR_GEOM, VN_ATTR_CLUSTER_INTERPOLATION,
                   VN_ATTR_CLUSTER_WEIGHTS);
    VN_clusterDataDispose(&cluster->anim);

    if (!isAnimated(model))
        VN_clusterDispose(&model->clusterAnim);

    vn_modelMarkChanged(model, VN_CHANGED_GEOMETRY);
    return 1;
}
