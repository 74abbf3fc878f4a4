/*
 * Manages the records that tie joints to the skins they move, and finds out from roles and the
 * hierarchy which skeleton a skin belongs to. A joint's record owns a doubly linked list of skins,
 * and each of these owns a singly linked list of weighted points, so disposal works from the
 * record downwards. Functions that add or free points also announce the change, because skins
 * cache the joints of their points. The last part looks up and repairs the relation of a skin to
 * itself, which says whether the skin is deformed.
 */
#include "core/deform/envelope.h"

#include <initializer_list>
#include <stdlib.h>
#include <string.h>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/deform/envelope/records.h"
#include "core/deform/point_remap.h"
#include "core/model/model.h"
#include "core/system/alloc.h"

__VN_EnvSkelJnt *VN_envelopInfoAllocate()
{
    auto *record = static_cast<__VN_EnvSkelJnt *>(VN_calloc(1, sizeof(__VN_EnvSkelJnt)));
    if (!record)
        return nullptr;

    // Zeroed memory would mean level 0, which is the root of a skeleton.
    record->level = -1;
    for (envdefcrv *curve : {&record->innerSwelling, &record->outerSwelling})
        curve->swellEnd = curve->swellFactor = 1.0f;
    return record;
}

envlist *VN_envelopListAllocate(__VN_Model *model)
{
    auto *list = static_cast<envlist *>(VN_calloc(1, sizeof(envlist)));
    if (list)
        list->model = model;
    return list;
}

envvert *VN_envelopVertAllocate()
{
    vn_envelopRecordsChanged();
    auto *vertex = static_cast<envvert *>(VN_calloc(1, sizeof(envvert)));
    if (vertex)
        vertex->weight = 100.0f;
    return vertex;
}

void vn_envelopVertListDispose(envvert **list)
{
    vn_envelopRecordsChanged();
    // The head moves on before its point is freed, so *list ends as null and the list can be
    // filled again.
    while (envvert *vertex = *list) {
        *list = vertex->next;
        free(vertex);
    }
}

// The list must belong to this record: without a predecessor it is taken for the head, and
// record->lists moves to its successor.
void vn_envelopListDispose(envlist *list, __VN_EnvSkelJnt *record)
{
    if (!list || !record)
        return;

    (list->prev ? list->prev->next : record->lists) = list->next;
    if (list->next)
        list->next->prev = list->prev;
    vn_envelopVertListDispose(&list->verts);
    vn_skinGripsDispose(&list->grips);
    free(list);
}

// Appends at the end, because the order of the lists identifies the skins in files. If memory runs
// out, the record stays as it was and the result is null.
envlist *vn_envelopListAppend(__VN_EnvSkelJnt *record, __VN_Model *envelope)
{
    envlist *added = VN_envelopListAllocate(envelope), *last = record->lists;
    while (last && last->next)
        last = last->next;
    if (added) {
        added->prev = last;
        (last ? last->next : record->lists) = added;
    }
    return added;
}

envvert *VN_envelopVertCopy(const envvert *list)
{
    envvert *first = nullptr, **end = &first;
    // `end` is the place where the next pointer belongs. A failed allocation stores null there, so
    // the copy is shorter but still properly terminated.
    for (; list && (*end = VN_envelopVertAllocate()); list = list->next) {
        **end = *list;
        (*end)->next = nullptr;
        end = &(*end)->next;
    }
    return first;
}

__VN_EnvSkelJnt *vn_envelopInfoCopy(const __VN_EnvSkelJnt *record, bool withLists)
{
    __VN_EnvSkelJnt *copy = VN_envelopInfoAllocate();
    if (!copy)
        return nullptr;

    // Without lists, the copy stays at level -1 and takes over just the area limit and the
    // swellings. With lists, their models are null, since the copied joint moves other skins that
    // aren't known yet.
    if (withLists) {
        copy->level = record->level;
        for (const envlist *list = record->lists; list; list = list->next)
            if (envlist *added = vn_envelopListAppend(copy, nullptr))
                added->verts = VN_envelopVertCopy(list->verts);
    }

    copy->areaLimit = record->areaLimit;
    copy->innerSwelling = record->innerSwelling;
    copy->outerSwelling = record->outerSwelling;
    // The assignments above copied the pointers, too. Each drawn curve needs its own memory, or
    // disposing of both records would free it twice.
    for (envdefcrv *curve : {&copy->innerSwelling, &copy->outerSwelling})
        if (curve->points) {
            constexpr size_t bytes = 200 * sizeof(float);
            auto *points = static_cast<float *>(VN_malloc(bytes));
            curve->points = points ? static_cast<float *>(memcpy(points, curve->points, bytes)) : nullptr;
        }
    return copy;
}

void VN_envelopInfoDispose(__VN_EnvSkelJnt **record)
{
    if (!record || !*record)
        return;

    // vn_envelopListDispose advances the head of the lists, which is what ends this loop.
    while ((*record)->lists)
        vn_envelopListDispose((*record)->lists, *record);
    free((*record)->innerSwelling.points);
    free((*record)->outerSwelling.points);
    free(*record);
    *record = nullptr;
}

// --- finding the skeleton of an envelope

static bool isSkeletonRoot(const __VN_Model *model)
{
    const bool isRoot = model->envRole == VN_ENV_ROOT_CHAIN || model->envRole == VN_ENV_ROOT_GLOBAL;
    // The first joint of a chain in a local envelope also has the role VN_ENV_ROOT_CHAIN, but bind
    // puts it at level 1. The level tells it from the root of a global envelope.
    return isRoot && model->envInfo && model->envInfo->level == 0;
}

// The skeleton of a local envelope is among its parents.
static __VN_Model *rootAbove(__VN_Model *envelope)
{
    __VN_Model *model = envelope->father;
    // Local skins can be nested, so the search climbs past them to the first model with another
    // role.
    while (model && (model->envRole == VN_ENV_LOCAL || model->envRole == VN_ENV_FLEXIBLE))
        model = model->father;
    if (!model || !model->envInfo || model->envInfo->level < 0)
        return nullptr;

    // In a chain the skin hangs below the first joint, and the root is the father of that joint. A
    // root that isn't a chain is the parent itself.
    if (model->envRole == VN_ENV_ROOT_CHAIN && model->type == VN_MODELTYPE_JOINT)
        return model->father;
    return model->envRole == VN_ENV_ROOT_LOCAL ? model : nullptr;
}

// The skeleton of a global envelope is a child of the envelope, or of a global envelope above it.
static __VN_Model *rootBelow(__VN_Model *envelope)
{
    const auto isGlobal = [](const __VN_Model *model) {
        return model && (model->envRole == VN_ENV_GLOBAL || model->envRole == VN_ENV_RIGID);
    };
    // If no son is a root, the search goes on in the father, as long as that is a global or rigid
    // skin, too. For a model with any other role the loop doesn't start, and the result is null.
    for (; isGlobal(envelope); envelope = envelope->father)
        for (__VN_Model *son = envelope->son; son; son = son->brother)
            if (isSkeletonRoot(son))
                return son;
    return nullptr;
}

__VN_Model *VN_envelopSkelRoot(__VN_Model *envelope)
{
    if (!envelope)
        return nullptr;
    return envelope->envRole == VN_ENV_LOCAL || envelope->envRole == VN_ENV_FLEXIBLE ? rootAbove(envelope)
                                                                                     : rootBelow(envelope);
}

// ---- The role of a model in an envelope

int VN_envelopLevel(__VN_Model *model)
{
    return model && model->envInfo ? model->envInfo->level : -1;
}

static bool deforms(const __VN_Model *model)
{
    return model->envRole == VN_ENV_LOCAL || model->envRole == VN_ENV_GLOBAL ||
           model->envRole == VN_ENV_FLEXIBLE;
}

int VN_envelopActive(__VN_Model *model)
{
    __VN_Elem *elem = model && deforms(model) ? vn_elementOf(model) : nullptr;
    if (!elem)
        return 0;

    // A skin is related to itself, and the active field of this relation switches the deformation
    // on and off. Without the relation the skin counts as inactive.
    const VN_ARelation *rel = VN_elemdictGetRelationFromIds(vn_currentDict(), elem, VN_REL_MODEL_ENVELOPE,
                                                            chapters::models, elem->index, /*serial=*/-1);
    return rel ? rel->active : 0;
}

int VN_mainGlobEnv(__VN_Model *model)
{
    if (!model || (model->envRole != VN_ENV_GLOBAL && model->envRole != VN_ENV_RIGID))
        return 0;

    // Unlike rootBelow, this doesn't climb: a global skin further down, without a root among its
    // own sons, gives 0.
    for (__VN_Model *son = model->son; son; son = son->brother)
        if (isSkeletonRoot(son))
            return 1;
    return 0;
}

void VN_envelopRelationSet(VN_ElemDict *dict)
{
    for (__VN_Elem *elem : vn_liveElements(dict->chapters[chapters::models])) {
        const __VN_Model *model = vn_modelOf(elem);
        // Elements that were there before this load keep their relations.
        if (elem->isNew != VN_ELEM_LOADING || !model)
            continue;
        const int i = elem->index;
        const bool isMarked = VN_elemdictGetRelationFromIds(dict, elem, VN_REL_MODEL_ENVELOPE,
                                                            chapters::models, i, /*serial=*/-1);
        if (deforms(model) && !isMarked)
            VN_elemdictAddRelation(dict, &VN_RD, i, i, VN_REL_MODEL_ENVELOPE, /*rule=*/1, /*position=*/-1);
        else if (!deforms(model) && isMarked) // the model was a skin in another version
            VN_elemdictRemoveRelationId(dict, &VN_RD, i, VN_REL_MODEL_ENVELOPE);
    }
}
