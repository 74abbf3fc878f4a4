#include "core/kinematics/dynamics.h"

#include <algorithm>
#include <stdlib.h>

#include "core/database/playctrl.h"
#include "core/kinematics/dynamic_constraint.h"
#include "core/model/model.h"
#include "core/system/alloc.h"

static void setIdentity(float matrix[3][3])
{
    for (int row = 0; row < 3; ++row)
        for (int col = 0; col < 3; ++col)
            matrix[row][col] = row == col;
}

__VN_KineInfo *VN_modelKineStateAllocate()
{
    auto *state = static_cast<__VN_KineInfo *>(VN_calloc(1, sizeof(__VN_KineInfo)));
    if (state)
        setIdentity(state->rot);
    return state;
}

__VN_DynaMatterInfo *VN_dynamatterAllocate()
{
    auto *matter = static_cast<__VN_DynaMatterInfo *>(VN_calloc(1, sizeof(__VN_DynaMatterInfo)));
    if (!matter)
        return nullptr;

    matter->density = 0.2f;
    matter->mu_s = 0.9f;
    matter->mu_k = 0.3f;
    matter->elast = 0.6f;
    matter->spare1 = 1.0f;
    matter->contactKind = -2;
    setIdentity(matter->inertie);
    setIdentity(matter->inertieCdm);
    return matter;
}

__VN_DynaJntInfo *VN_dynajntpropAllocate()
{
    auto *joint = static_cast<__VN_DynaJntInfo *>(VN_malloc(sizeof(__VN_DynaJntInfo)));
    if (joint)
        *joint = {{60.0f, 15.0f, 15.0f}};
    return joint;
}

__VN_DynaJntVars *VN_dynajntvarAllocate()
{
    auto *joint = static_cast<__VN_DynaJntVars *>(VN_calloc(1, sizeof(__VN_DynaJntVars)));
    if (joint)
        joint->jntFlag = 1;
    return joint;
}

// The integration stays stable below this step, in seconds; a frame takes as many as it needs.
static void computeTimeStep(__VN_DynaChnVars *chain)
{
    constexpr double longest = 0.00086;
    const double frameRate = VN_frameRate > 0.0f ? VN_frameRate : 30.0;

    const float frame = float(1.0 / frameRate);
    int steps = int(std::clamp(frame / longest, 1.0, 32767.0));
    while (steps < 32767 && double(frame / steps) >= longest)
        ++steps;

    chain->deltat = frame / steps;
    chain->nbStep = steps;
}

static int chainsExist = 0;

int vn_dynachnExist()
{
    return chainsExist;
}

__VN_DynaChnVars *VN_dynachnvarAllocate(int posLock)
{
    auto *chain = static_cast<__VN_DynaChnVars *>(VN_calloc(1, sizeof(__VN_DynaChnVars)));
    if (!chain)
        return nullptr;

    chainsExist = 1;
    computeTimeStep(chain);
    chain->friction = {1.0f, 1.0f, 1.0f};
    chain->posLock = posLock;
    chain->gravityActive = chain->collisionActive = chain->windActive = 1;
    chain->posLockX = chain->posLockY = chain->posLockZ = 1;
    chain->rotLockX = chain->rotLockY = 1;
    chain->followTrans = 1;
    chain->contactKind = chain->windType = chain->fanDepth = 1;
    setIdentity(chain->inertie);
    setIdentity(chain->inertieCdm);
    return chain;
}

static void disposeTransitions(__VN_DynaChnVars *chain)
{
    while (VN_SimSegInfo *segment = chain->transList) {
        chain->transList = segment->next;
        free(segment);
    }
}

static void disposeConstraints(__VN_Model *model)
{
    while (__VN_DynaConstrInfo *constraint = model->consList) {
        model->consList = constraint->next;
        if (VN_SurfOfContact *contact = constraint->surfContact) {
            free(contact->points);
            free(contact->edgeNormals);
            free(contact->pointModels);
            free(contact);
        }
        free(constraint);
    }
}

template <class Record>
static bool dispose(Record *&record)
{
    const bool had = record != nullptr;
    free(record);
    record = nullptr;
    return had;
}

void VN_modelDynaInfoDispose(__VN_Model *model, int withSimulation)
{
    if (!model)
        return;

    // Without the simulation its transitions are still the record's, which goes in any case.
    (void)withSimulation;
    if (model->chnVars)
        disposeTransitions(model->chnVars);
    disposeConstraints(model);

    dispose(model->kineInfo);
    dispose(model->jntVars);
    bool saved = dispose(model->phyProps);
    saved |= dispose(model->jntInfo);
    saved |= dispose(model->chnVars);
    if (saved)
        model->changed |= 0x200;
}
