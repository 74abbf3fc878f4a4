#include "core/deform/metaball.h"

#include <float.h>
#include <stdlib.h>

#include "core/deform/metaball_engine.h"
#include "core/system/alloc.h"

VN_Metaball *VN_metaballAllocate(__VN_Model *owner)
{
    auto *ball = static_cast<VN_Metaball *>(VN_calloc(1, sizeof(VN_Metaball)));
    if (!ball)
        return nullptr;

    ball->owner = owner;
    for (int i = 0; i < 4; ++i)
        ball->matrix[i][i] = 1.0f;
    ball->ratio = 0.5;
    ball->weight = 2.0;
    for (double &exponent : ball->exponents)
        exponent = 2.0;
    return ball;
}

void VN_metaballDispose(VN_Metaball **ball)
{
    if (!ball || !*ball)
        return;

    if ((*ball)->group)
        vn_metaGroupRemoveBall((*ball)->group, *ball);
    free(*ball);
    *ball = nullptr;
}

VN_MetaSystem *VN_metaSystemAllocate()
{
    auto *system = static_cast<VN_MetaSystem *>(VN_calloc(1, sizeof(VN_MetaSystem)));
    if (!system)
        return nullptr;

    system->boxState = 1;
    for (int axis = 0; axis < 3; ++axis) {
        system->boxMin[axis] = FLT_MAX;
        system->boxMax[axis] = -FLT_MAX;
    }
    system->step = 0.5f;
    system->fineStep = 0.25f;
    return system;
}

void VN_metaSystemDispose(VN_MetaSystem **slot)
{
    if (!slot || !*slot)
        return;

    VN_MetaSystem *system = *slot;
    for (int i = 0; i < system->nbPolygons; ++i)
        free(system->polygons[i].vertices);
    free(system->polygons);
    free(system->vertices);
    system->polygons = nullptr;
    system->vertices = nullptr;
    system->nbPolygons = system->nbVertices = 0;

    while (system->groups)
        vn_metaSystemDeleteGroup(system, system->groups);
    while (system->unblends)
        vn_metaUnblendRemove(system, system->unblends);
    *slot = nullptr;
}
