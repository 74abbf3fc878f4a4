/*
 * Creates, names and finds the clusters of a model and answers questions about their points.
 * Clusters form a linked list that starts at model->klusters, and a cluster may also have an
 * element in the scene's dictionary. Names need to be unique within one model; the element's name
 * puts the model's name in front. Stored indexes are read through vn_clusterPoint, because their
 * layout depends on the type of model.
 */
#include "core/deform/cluster.h"

#include <string.h>

#include <algorithm>
#include <atomic>
#include <ranges>
#include <string>

#include "core/anim/element_anim.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/listnode.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/deform/cluster/cluster_points.h"
#include "core/model/model.h"
#include "core/model/placement.h"
#include "core/system/alloc.h"
#include "core/system/text.h"
#include "core/system/vector_operators.h"

kluster *VN_klusterAllocate()
{
    auto *cluster = static_cast<kluster *>(VN_calloc(1, sizeof(kluster)));
    if (!cluster)
        return nullptr;
    // Atomic, so that clusters created on several threads at once get different serials. The first
    // is 1.
    static std::atomic<uint32_t> count = 0;
    cluster->serial = ++count;
    cluster->state = VN_CLUSTERSTATE_INACTIVE;
    return cluster;
}

// Keeps the pointer `name` itself rather than a copy, so after success the caller must not free or
// reuse it. If null is returned, the name is still the caller's.
kluster *VN_klusterAddToList(__VN_Model *model, char *name, int makesElement)
{
    kluster *cluster = model ? VN_klusterAllocate() : nullptr;
    if (!cluster)
        return nullptr;
    cluster->name = name;

    // Following the address of the link, not the cluster, lets an empty list need no special case.
    // New clusters go to the end, which keeps the order of the others.
    kluster **end = &model->klusters;
    while (*end)
        end = &(*end)->next;
    *end = cluster;

    if (makesElement)
        VN_edAddCluster(model, cluster);
    return cluster;
}

kluster *VN_klusterGetByName(__VN_Model *model, const char *name)
{
    if (!model || !name)
        return nullptr;
    // Clusters without a name never match; of several with this name, the first is returned.
    for (kluster *cluster = model->klusters; cluster; cluster = cluster->next)
        if (cluster->name && strcmp(cluster->name, name) == 0)
            return cluster;
    return nullptr;
}

// The number of constraints on the centre of a cluster
static int nbCentreConstraints(kluster *cluster)
{
    // A cluster without an element can't have relations, so it has no constraints.
    const __VN_Elem *elem = vn_elementOf(cluster);
    return elem ? int(vn_relationSources(vn_currentDict(), elem, VN_RELGR_PARAM, VN_REL_CLUSTER_CENTRE_MATRIX,
                                         chapters::models)
                          .size())
                : 0;
}

// `cluster` itself is ignored, so it may keep its name; null compares with all clusters of the
// model.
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
    // Without a named element, the change ends with the cluster's own name.
    if (!elem || !elem->listNode)
        return;
    // The former name is copied now because the dictionary changes it before the animation data
    // needs it. With model "body" and cluster "cls0" the new name is "bodycls0".
    const std::string former = elem->listNode->name ? elem->listNode->name : "",
                      newName = std::string(model->name ? model->name : "") + name;
    VN_elemdictChangeName(vn_currentDict(), chapters::clusters, elem, elem->listNode->prefix,
                          newName.c_str());
    VN_edChapterAnimElemChangeName(elem, chapters::clusters, former.c_str(), elem->listNode->prefix,
                                   newName.c_str());
}

char *vn_klusterNewName(const __VN_Model *model)
{
    std::string name;
    // The empty name forces the first pass. If cls0 and cls2 are taken, the result is cls1.
    for (int number = 0; name.empty() || !vn_klusterNameIsFree(model, nullptr, name.c_str()); ++number)
        name = "cls" + std::to_string(number);
    // Allocated with strdup, so it can be handed to VN_klusterAddToList, which keeps the pointer.
    return strdup(name.c_str());
}

// ---- Questions

static bool isSame(const kluster &a, const kluster &b, VN_ModelType type)
{
    // Clusters of a face model store two numbers per point, and both must agree. The counts are
    // compared first, so that std::equal stays within b's indexes.
    const int perPoint = type == VN_MODELTYPE_FACE ? 2 : 1;
    return a.nbPoints == b.nbPoints && !a.name == !b.name && (!a.name || strcmp(a.name, b.name) == 0) &&
           std::equal(a.indexes, a.indexes + size_t(a.nbPoints) * perPoint, b.indexes);
}

// Looks for equal contents, not the same address: name, number of points and indexes in the same
// order.
kluster *VN_findCluster(kluster *cluster, kluster *list, __VN_Model *model)
{
    while (cluster && list && !isSame(*cluster, *list, model->type))
        list = list->next;
    return cluster ? list : nullptr;
}

// Bad arguments give 0, which a caller can't tell from a stored 0.
int VN_klusterGetTrueIndex(__VN_Model *model, kluster *cluster, int i)
{
    const bool hasPoint = model && cluster && cluster->indexes && i >= 0 && i < cluster->nbPoints;
    return hasPoint ? vn_clusterPoint(cluster, model->type, i).point : 0;
}

VN_Vector vn_klusterCentre(__VN_Model *model, kluster *cluster)
{
    VN_ElemDict *dict = vn_currentDict();
    __VN_Elem *elem = vn_elementOf(model);
    VN_Vector sum = VN_origin, point;
    int tagged;
    for (int i = 0; i < cluster->nbPoints; ++i)
        if (VN_elemGetVertex(dict, elem, chapters::models, QLN_GEOM_CURRENT, /*shape=*/0,
                             VN_klusterGetTrueIndex(model, cluster, i), &point, &tagged))
            sum += point;
    // An empty cluster gives VN_origin, and the test also avoids a division by zero.
    return cluster->nbPoints > 1 ? sum * (1.0f / cluster->nbPoints) : sum;
}

static bool holds(const kluster *cluster, VN_ModelType type, int point)
{
    const auto pointOf = [=](int i) { return vn_clusterPoint(cluster, type, i).point; };
    // A negative count would make an invalid range, so it is treated as empty.
    const auto indexes = std::views::iota(0, std::max(int(cluster->nbPoints), 0));
    // The binary search relies on ascending points, so code that fills clusters of other models
    // must keep them sorted. Face clusters are searched one by one and need no order.
    return type == VN_MODELTYPE_FACE ? std::ranges::find(indexes, point, pointOf) != indexes.end()
                                     : std::ranges::binary_search(indexes, point, {}, pointOf);
}

// With constrainedOnly the result counts constraints, not clusters: a cluster with two adds 2, one
// with none adds 0.
int VN_klusterCountVertexRef(__VN_Model *model, int point, int constrainedOnly)
{
    int count = 0;
    for (kluster *cluster = model ? model->klusters : nullptr; cluster; cluster = cluster->next)
        if (holds(cluster, model->type, point))
            count += constrainedOnly ? nbCentreConstraints(cluster) : 1;
    return count;
}

void VN_klusterCnsSetData(__VN_Model *model, __VN_Model *reference, VN_ClusCtrData *data)
{
    if (!model || !reference || !data)
        return;
    float inverse[4][4];
    vn_worldToPlacement(reference->gmat, inverse);
    // Combines the model's placement with the inverse of the reference's, so two equal placements
    // give the identity. With a null argument the data stays as it was.
    VN_matrixMultiply(model->gmat, inverse, data->matrix);
}
