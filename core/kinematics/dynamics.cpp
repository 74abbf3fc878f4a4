/*
 * Creates, resets and copies the dynamics records of models, and divides a frame into simulation
 * steps. New records start as zeroed memory and mostly go through the same setters that serve for
 * a reset. Copies leave out what belongs to the target alone: values computed from its geometry,
 * or the state of its run. A chain owns its list of transitions, so resetting and copying must
 * deal with that list before its pointer is lost.
 */
#include "core/kinematics/dynamics.h"

#include <algorithm>
#include <stdlib.h>

#include "core/database/playctrl.h"
#include "core/kinematics/dynamics/body.h"
#include "core/system/alloc.h"

// The memory must be zeroed before setDefault runs: VN_dynachnvarSetDefault first frees the
// chain's transitions, and would otherwise follow a random pointer.
template <class Record, class SetDefault>
static Record *allocate(SetDefault setDefault)
{
    auto *record = static_cast<Record *>(VN_calloc(1, sizeof(Record)));
    if (record)
        setDefault(record);
    return record;
}

// ---- Motion

__VN_KineInfo *VN_modelKineStateAllocate()
{
    return allocate<__VN_KineInfo>(VN_modelKineStateSetDefault);
}

void VN_modelKineStateSetDefault(__VN_KineInfo *state)
{
    // Null is accepted here, unlike in the other setters of this file.
    if (!state)
        return;

    *state = {};
    VN_matrix3Copy(VN_matrix3ID, state->rot);
}

// ---- Matter

__VN_DynaMatterInfo *VN_dynamatterAllocate()
{
    // The tensors are set here and not in the setter, which leaves computed values alone when it
    // resets an existing record.
    return allocate<__VN_DynaMatterInfo>([](__VN_DynaMatterInfo *matter) {
        VN_dynamatterSetDefault(matter);
        VN_matrix3Copy(VN_matrix3ID, matter->inertie);
        VN_matrix3Copy(VN_matrix3ID, matter->inertieCdm);
    });
}

void VN_dynamatterSetDefault(__VN_DynaMatterInfo *matter)
{
    matter->density = 0.2f;
    matter->mass = 0.0f;
    matter->mu_s = 0.9f;
    matter->mu_k = 0.3f;
    matter->elast = 0.6f;
    matter->spare1 = 1.0f;
    matter->spare2 = 0.0f;
    matter->contactKind = VN_CONTACTKIND_AS_CHAIN;
}

// The target's mass still belongs to its former density until it is computed again. A new setting
// must be added here by hand.
void VN_dynamatterCopy(const __VN_DynaMatterInfo *source, __VN_DynaMatterInfo *target)
{
    target->density = source->density;
    target->mu_s = source->mu_s;
    target->mu_k = source->mu_k;
    target->elast = source->elast;
    target->spare1 = source->spare1;
    target->spare2 = source->spare2;
    target->contactKind = source->contactKind;
}

// ---- Joints

__VN_DynaJntInfo *VN_dynajntpropAllocate()
{
    return allocate<__VN_DynaJntInfo>(VN_dynajntpropSetDefault);
}

void VN_dynajntpropSetDefault(__VN_DynaJntInfo *joint)
{
    *joint = {{60.0f, 15.0f, 15.0f}};
}

void VN_dynajntpropCopy(const __VN_DynaJntInfo *source, __VN_DynaJntInfo *target)
{
    *target = *source;
}

__VN_DynaJntVars *VN_dynajntvarAllocate()
{
    return static_cast<__VN_DynaJntVars *>(VN_calloc(1, sizeof(__VN_DynaJntVars)));
}

// Creates only what is missing. After a failure, the records made so far stay with the model, and
// another call tries just the rest.
bool vn_dynaGiveBodyRecords(__VN_Model *model)
{
    if (!model->phyProps)
        model->phyProps = VN_dynamatterAllocate();
    if (!model->jntInfo)
        model->jntInfo = VN_dynajntpropAllocate();
    if (!model->jntVars)
        model->jntVars = VN_dynajntvarAllocate();
    if (!model->kineInfo)
        model->kineInfo = VN_modelKineStateAllocate();
    return model->phyProps && model->jntInfo && model->jntVars && model->kineInfo;
}

// ---- Chains

// The integration is stable for steps below `longest`, in seconds. A frame gets as many steps as that needs.
void vn_dynachnDeltatCompute(__VN_DynaChnVars *chain)
{
    constexpr double longest = 0.00086;
    const double frameRate = VN_frameRate > 0.0f ? VN_frameRate : 30.0;

    const float frame = float(1.0 / frameRate);
    // Clamping before the cast keeps the number in the range of int. At 30 frames per second,
    // 0.03333 / 0.00086 is 38.8, cut to 38; these steps would last 0.000877, so the loop goes on
    // to 39 with 0.000855. At extremely low frame rates the limit of 32767 wins over `longest`.
    int steps = int(std::clamp(frame / longest, 1.0, 32767.0));
    while (steps < 32767 && double(frame / steps) >= longest)
        ++steps;

    chain->deltat = frame / steps;
    chain->nbStep = steps;
}

// Nothing sets this back to 0, so it stays 1 after the last chain is gone.
static int chainsExist = 0;

int vn_dynachnExist()
{
    return chainsExist;
}

__VN_DynaChnVars *VN_dynachnvarAllocate(int posLock)
{
    chainsExist = 1;
    return allocate<__VN_DynaChnVars>(
        [=](__VN_DynaChnVars *chain) { VN_dynachnvarSetDefault(chain, posLock); });
}

void VN_dynachnvarSetDefault(__VN_DynaChnVars *chain, int posLock)
{
    // Must come before the record is cleared, which would lose the only pointer to the list.
    vn_dynaTransitionsFree(chain);
    *chain = {};
    vn_dynachnDeltatCompute(chain);
    chain->friction = {1.0f, 1.0f, 1.0f};
    chain->posLock = posLock;
    chain->gravityActive = chain->collisionActive = chain->windActive = 1;
    chain->posLockX = chain->posLockY = chain->posLockZ = 1;
    chain->rotLockX = chain->rotLockY = 1;
    chain->followTrans = 1;
    chain->contactKind = VN_CONTACTKIND_BOX;
    chain->windType = chain->fanDepth = 1;
    VN_matrix3Copy(VN_matrix3ID, chain->inertie);
    VN_matrix3Copy(VN_matrix3ID, chain->inertieCdm);
}

void VN_dynachnvarCopy(const __VN_DynaChnVars *source, __VN_DynaChnVars *target, int resetSim)
{
    if (source == target)
        return;

    // Doesn't copy the state of the run and the transitions, which belong to one chain only.
    const __VN_DynaChnVars former = *target;
    *target = *source;
    // The assignment above has also copied the source's list pointers. Unless they are put back,
    // two chains would own the same entries and free them twice.
    target->inSegment = former.inSegment;
    target->segmentsDone = former.segmentsDone;
    target->transKey = former.transKey;
    target->freeze = former.freeze;
    target->simExist = former.simExist;
    target->transList = former.transList;
    target->transLast = former.transLast;
    if (resetSim) {
        target->freeze = target->simExist = 0;
        // transList is the target's own again by now, so the source keeps its transitions.
        vn_dynaTransitionsFree(target);
    }
}

void vn_dynaTransitionsFree(__VN_DynaChnVars *chain)
{
    while (VN_SimSegInfo *transition = chain->transList) {
        chain->transList = transition->next;
        free(transition);
    }
    // Would otherwise point to a freed entry.
    chain->transLast = nullptr;
}
