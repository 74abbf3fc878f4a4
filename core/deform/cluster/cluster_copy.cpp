// Copies clusters between models, and applies edits of whole geometries to their keys.

#include <stdlib.h>
#include <string.h>

#include <algorithm>
#include <string>

#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/listnode.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/deform/cluster.h"
#include "core/deform/key_series.h"
#include "core/geometry/face.h"
#include "core/model/model.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/text.h"

// Calls visit(records, count) for the array of each key
template <class Record, class Visit>
static void eachKey(const kluster *cluster, int perPoint, Visit visit)
{
    // A cluster without animation has no keys, so nothing is visited. `perPoint` is the number of
    // records in an entry: a spline key with 5 entries is visited as 15 vectors.
    for (VN_ClusterKey *key = vn_firstClusterKey(cluster); key; key = key->next)
        visit(reinterpret_cast<Record *>(key->entries), key->nbEntries * perPoint);
}

static void transformKeys(const kluster *cluster, VN_ModelType type, const float matrix[4][4])
{
    const int floats = vn_clusterKeyFloats(type);
    // Entries of 4 floats are homogeneous points and need the multiplication that includes w. The
    // others consist of plain vectors, one per point in a mesh and three in a spline or face.
    // Handles are stored as positions, so they are transformed just like the points.
    if (floats == 4)
        eachKey<VN_Hvector>(cluster, /*perPoint=*/1, [=](VN_Hvector *points, int count) {
            VN_hvectorMultiplyMatrix(points, matrix, points, count);
        });
    else
        eachKey<VN_Vector>(cluster, floats / 3, [=](VN_Vector *points, int count) {
            VN_vectorMultiplyMatrix(points, matrix, points, count);
        });
}

void VN_clustersApplyTransformation(__VN_Model *model, const float matrix[4][4])
{
    for (kluster *cluster = model->klusters; cluster; cluster = cluster->next)
        transformKeys(cluster, model->type, matrix);
}

void VN_klustersAddVector(kluster *list, VN_Vector v)
{
    // Three vectors per entry: the handles are positions too, and would stay behind if only the
    // middle one moved.
    for (; list; list = list->next)
        eachKey<VN_Vector>(list, 3, [v](VN_Vector *points, int count) {
            for (int i = 0; i < count; ++i)
                points[i] = {points[i].x + v.x, points[i].y + v.y, points[i].z + v.z};
        });
}

// ---- Elements

// Also renames its curves
static void renameElement(kluster *cluster, const char *prefix, const std::string &name)
{
    __VN_Elem *elem = vn_elementOf(cluster);
    if (!elem || !elem->listNode)
        return;

    // A copy, because the renaming below replaces the name in the list node, while the curves are
    // still to be found under the former one.
    const std::string former = elem->listNode->name ? elem->listNode->name : "";
    if (VN_elemdictChangeName(vn_currentDict(), chapters::clusters, elem, prefix, name.c_str()))
        vn_edAnimElemChangeName(elem, chapters::clusters, former.c_str(), prefix, name.c_str());
}

void VN_klusterListAssignToModel(__VN_Model *model, kluster *list)
{
    if (!model)
        return;
    // The list is attached even if the model has no element; only the relations and names below
    // need one.
    model->klusters = list;

    VN_ElemDict *dict = vn_currentDict();
    const __VN_Elem *elem = vn_elementOf(model);
    for (kluster *cluster = elem ? list : nullptr; cluster; cluster = cluster->next) {
        __VN_Elem *clusterElem = vn_elementOf(cluster);
        if (!clusterElem)
            continue;
        // The cluster's element first loses its relations to a former owner, then gets one to this
        // model. Its new name joins both names: model "arm" and cluster "cls1" give "armcls1".
        VN_relRemoveRelations(dict, clusterElem, chapters::clusters, clusterElem->index, /*backward=*/1);
        VN_elemdictAddRelation(dict, &VN_RD, elem->index, clusterElem->index, VN_REL_MODEL_CLUSTER,
                               /*rule=*/1,
                               /*position=*/0);
        renameElement(cluster, elem->listNode ? elem->listNode->prefix : nullptr,
                      std::string(model->name ? model->name : "") + (cluster->name ? cluster->name : ""));
    }
}

// ---- Copies

static bool copyKeys(const kluster *from, kluster *to, VN_ModelType type)
{
    // `end` points to the link that the next key goes into, so the copies keep the order of the
    // keys, which curves refer to by number.
    VN_ClusterKey **end = &to->anim->keys;
    for (const VN_ClusterKey *key = from->anim->keys; key; key = key->next) {
        *end = VN_clusterKeyAllocate(key->nbEntries, type);
        // The keys copied so far stay in `to`; copyAnimation disposes of them.
        if (!*end)
            return false;
        std::copy_n(key->entries, size_t(key->nbEntries) * vn_clusterKeyFloats(type), (*end)->entries);
        end = &(*end)->next;
        ++to->anim->nbKeys;
    }
    to->anim->curKey = to->anim->keys;
    return true;
}

// Copies keys and curves, or nothing if one of them fails, since they belong together.
static void copyAnimation(kluster *from, kluster *to, VN_ModelType type)
{
    __VN_Elem *source = vn_elementOf(from), *target = vn_elementOf(to);
    // The curves belong to the elements, so without an element on both sides the copy stays
    // without animation.
    to->anim = from->anim && source && target ? VN_clusterDataAllocate() : nullptr;
    if (!to->anim)
        return;

    to->anim->active = from->anim->active;
    to->anim->kind = from->anim->kind;
    if (!copyKeys(from, to, type)) {
        VN_clusterDataDispose(&to->anim);
        return;
    }
    VN_setFcvTableEntriesFromChap(chapters::clusters);
    VN_elemdictCopyElemAnim(vn_currentDict(), source, target, chapters::clusters, source->index,
                            target->index);
    VN_updateWeightFcvNames(target, VN_RELGR_GEOM, VN_ATTR_CLUSTER_WEIGHTS);
}

static kluster *copyCluster(__VN_Model *model, const kluster *cluster, bool makesElement)
{
    // Faces store a pair of numbers per point: 7 points take 14 numbers.
    const size_t count = size_t(cluster->nbPoints) * (model->type == VN_MODELTYPE_FACE ? 2 : 1);
    // At least one number is allocated, since a request for 0 bytes may return null, which would
    // look like a lack of memory here.
    auto *indexes = static_cast<int32_t *>(VN_malloc(std::max<size_t>(count, 1) * sizeof(int32_t)));
    char *name = cluster->name ? strdup(cluster->name) : nullptr;
    kluster *copy = indexes ? VN_klusterAddToList(model, name, makesElement) : nullptr;
    // VN_klusterAddToList takes the name only if it succeeds, so on failure both allocations still
    // have to be freed here.
    if (!copy) {
        free(indexes);
        free(name);
        return nullptr;
    }
    std::copy_n(cluster->indexes, count, indexes);
    copy->indexes = indexes;
    copy->nbPoints = cluster->nbPoints;
    copy->state = cluster->state;
    return copy;
}

kluster *VN_modelklusterListDuplicate(__VN_Model *model, int applyMatrix, int makesElement, int withAnim)
{
    if (!model || !model->klusters)
        return nullptr;

    // The place after the last original. VN_klusterAddToList links each copy in there, and the
    // loop below cuts it off again by clearing this link.
    kluster **end = &model->klusters;
    while (*end)
        end = &(*end)->next;
    kluster *copies = nullptr, **last = &copies;
    // As each copy is unlinked at once, the loop meets only the originals; otherwise it would go
    // on to copy the copies without end. A cluster that can't be copied is left out of the result.
    for (kluster *cluster = model->klusters; cluster; cluster = cluster->next) {
        kluster *copy = copyCluster(model, cluster, makesElement);
        *end = nullptr; // before curves are added: these make the undo history save the model's clusters
        if (!copy)
            continue;
        *last = copy;
        last = &copy->next;
        if (withAnim)
            copyAnimation(cluster, copy, model->type);
        // Affects only keys, so it does nothing for a copy without animation.
        if (applyMatrix)
            transformKeys(copy, model->type, model->gmat);
    }
    return copies;
}

// ---- Copying curves from one cluster to another

static __VN_Model *refuse(const char *reason)
{
    VN_statusDisplayMessage(reason, VN_SEVERITY_ERROR);
    return nullptr;
}

__VN_Model *modelLoadFcurveCluster(__VN_Model *to, __VN_Model *from)
{
    const vn_KeySeries source = vn_clusterSeries(VN_klusterGetActive(from));
    const vn_KeySeries target = vn_clusterSeries(VN_klusterGetActive(to));
    // The source must have an interpolation curve, but the target needs none yet. The numbers of
    // keys aren't compared.
    if (!vn_seriesCurve(source) || !target)
        return refuse("Cannot copy cluster.");

    vn_singleFcurveCopy(source.elem, target.elem, target.index, VN_ATTR_CLUSTER_INTERPOLATION);
    vn_modelMarkChanged(to, VN_CHANGED_GEOMETRY);
    return to;
}

__VN_Model *modelLoadFcurveClusterWeight(__VN_Model *to, __VN_Model *from)
{
    kluster *source = VN_klusterGetActive(from), *target = VN_klusterGetActive(to);
    const vn_KeySeries sourceKeys = vn_clusterSeries(source), targetKeys = vn_clusterSeries(target);
    if (!sourceKeys || !targetKeys || !source->anim || !target->anim)
        return refuse("Cannot copy cluster weights.");
    if (source->anim->nbKeys != target->anim->nbKeys)
        return refuse("Models do not have same number of cluster keys.");

    // The target may lack weight curves, so they are made first, to give each source curve a
    // partner.
    vn_seriesMakeWeights(targetKeys, target->anim->nbKeys);
    fcurve *weight = vn_seriesFirstWeightCurve(targetKeys);
    // Walks both sets of weight curves in step, the first to the first and so on, and stops when
    // either runs out.
    for (const fcurve *fcv = vn_seriesFirstWeightCurve(sourceKeys); fcv && weight;
         fcv = vn_seriesNextWeightCurve(sourceKeys), weight = vn_seriesNextWeightCurve(targetKeys)) {
        vn_fcurveSetKeys(weight, fcv->keys, fcv->nbKeys);
        vn_fcurveSetChanged(weight);
    }
    vn_modelMarkChanged(to, VN_CHANGED_GEOMETRY);
    return to;
}

// ---- Merging lists

static bool hasName(const kluster *list, const kluster *end, const std::string &name)
{
    for (; list && list != end; list = list->next)
        if (vn_textsEqual(list->name, name.c_str()))
            return true;
    return false;
}

// Appends '_' to names in b until they are free. The lists are joined only after the loop: if b
// already hung on a, each of its clusters would find its own name in a and be renamed.
kluster *VN_klusterListMerge(kluster *a, kluster *b)
{
    if (!a)
        return b;
    kluster **end = &a->next;
    while (*end)
        end = &(*end)->next;

    for (kluster *cluster = b; cluster; cluster = cluster->next) {
        std::string name = cluster->name ? cluster->name : "";
        const std::string former = name;
        // b is searched only once the name has changed, since the unchanged name would be found at
        // the cluster itself. If a has "cls1" and b has "cls1" and "cls1_", the first becomes
        // "cls1__", as "cls1_" is taken, and the second stays.
        while (hasName(a, nullptr, name) || (name != former && hasName(b, nullptr, name)))
            name += '_';
        if (name == former)
            continue;
        VN_strSet(&cluster->name, name.c_str());
        renameElement(cluster, nullptr, name);
    }
    *end = b;
    return a;
}

// ---- Conversion to a face

// Curve points, stored times their weight, become spline keys with the position three times.
static bool widenKeys(VN_ClusterData *anim)
{
    for (VN_ClusterKey *key = anim->keys; key; key = key->next) {
        auto *wide = static_cast<float *>(VN_malloc(size_t(key->nbEntries) * 9 * sizeof(float)));
        if (!wide)
            return false;
        for (int i = 0; i < key->nbEntries; ++i) {
            // Divides by the weight to get the plain position: (2, 4, 6, 2) becomes 1, 2, 3,
            // written three times. A weight of 0 counts as 1, to avoid dividing by 0.
            const float *entry = key->entries + size_t(i) * 4, w = entry[3] != 0 ? entry[3] : 1.0f;
            for (int n = 0; n < 9; ++n)
                wide[size_t(i) * 9 + n] = entry[n % 3] / w;
        }
        // The old array is freed only when the new one is complete, since it is the source of the
        // loop above.
        free(key->entries);
        key->entries = wide;
    }
    anim->curKey = anim->keys;
    return true;
}

int VN_modelklusterListCvtToFace(__VN_Model *model)
{
    const auto *face = model && model->nbdef > 0 ? static_cast<const VN_Face *>(model->data[0]) : nullptr;
    // Without a shape there is nothing to convert, which counts as success.
    if (!face)
        return 1;

    for (kluster *cluster = model->klusters; cluster; cluster = cluster->next) {
        // Doubles the array in place for pairs. The size is never 0, even for a cluster without
        // points, because a null result means failure here.
        auto *pairs = static_cast<int32_t *>(VN_realloc(
            cluster->indexes, std::max(size_t(cluster->nbPoints), size_t(1)) * 2 * sizeof(int32_t)));
        if (!pairs)
            return -1;
        cluster->indexes = pairs;
        // Runs backwards, because the pairs grow over the numbers still to be read. For a spline,
        // 3, 5, 8 becomes -1, 3, -1, 5, -1, 8. The point is also written before the contour, as
        // for i = 0 the contour overwrites the number just read.
        for (int i = cluster->nbPoints - 1; i >= 0; --i) {
            pairs[2 * i + 1] = pairs[i];
            pairs[2 * i] = face->isSpline ? -1 : 0;
        }
        // Spline keys already have the 9 floats per point that a face uses; only those of a NURBS
        // curve have to grow.
        if (!face->isSpline && cluster->anim && !widenKeys(cluster->anim))
            return -1;
    }
    return 1;
}
