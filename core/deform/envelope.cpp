#include "core/deform/envelope.h"

#include <initializer_list>
#include <stdlib.h>

#include "core/system/alloc.h"

__VN_EnvSkelJnt *VN_envelopInfoAllocate()
{
    auto *record = static_cast<__VN_EnvSkelJnt *>(VN_calloc(1, sizeof(__VN_EnvSkelJnt)));
    if (!record)
        return nullptr;

    record->level = -1;
    for (int i = 0; i < 4; ++i)
        record->restMatrix[i][i] = 1.0f;
    for (envdefcrv *curve : {&record->crvA, &record->crvB})
        curve->prm2 = curve->prm4 = 1.0f;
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
    auto *vertex = static_cast<envvert *>(VN_calloc(1, sizeof(envvert)));
    if (vertex)
        vertex->weight = 100.0f;
    return vertex;
}

static void disposeVertices(envvert *vertex)
{
    while (vertex) {
        envvert *next = vertex->next;
        free(vertex);
        vertex = next;
    }
}

void VN_envelopInfoDispose(__VN_EnvSkelJnt **record)
{
    if (!record || !*record)
        return;

    for (envlist *list = (*record)->lists; list;) {
        envlist *next = list->next;
        disposeVertices(list->verts);
        free(list);
        list = next;
    }
    free((*record)->crvA.points);
    free((*record)->crvB.points);
    free(*record);
    *record = nullptr;
}
