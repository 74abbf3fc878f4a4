// Menu commands for selected chains and effectors.

#include "core/deform/envelope.h"
#include "core/kinematics/actor_command.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/chain_types.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/graflist/colour.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "platform/gl/devices.h"

// Switches two settings of the selected models: whether an effector turns by itself or with its
// joint, and whether a chain is planar or spatial. Both commands go through eachSelectedModel,
// skip models that don't fit, and count the rest to choose the status message. Both settings are
// stored in a field called chainType: the first in the record of the effector's father, the second
// in that of the root.
template <class Visit>
static void eachSelectedModel(Visit visit)
{
    const VN_GrafList *list = vn_currentGrafList();
    for (const __VN_GrafNode *node : vn_nodes(list))
        if (__VN_Model *model = vn_modelOf(node); model && node->selected != VN_SELECTED_NOT)
            visit(model);
}

// ---- Rotation of effectors

int VN_effectorSetRotationCns(__VN_Model *effector, int on)
{
    if (!effector || effector->role != VN_ALGO_EFFECTOR || !effector->father || !effector->father->invKin)
        return 0;
    int32_t &turnsByItself = effector->father->invKin->chainType;
    // 1 means that the effector is in the wanted state, even if nothing had to change.
    if ((turnsByItself != 0) == (on != 0))
        return 1;

    VN_Vector angles = {};
    if (!on) {
        turnsByItself = 0;
        VN_modelSetRotation(effector, &angles, VN_ONLY_NODE, VN_POINTS_FOLLOW);
        return 1;
    }

    float rotation[4][4];
    // The transpose of a rotation is its inverse. If the effector has no rotation of its own, the
    // product undoes the joint's rotation, which lines the effector up with the world axes.
    VN_matrixTranspose(effector->grot, rotation);
    VN_matrixMultiplySub3(effector->mrot, rotation, rotation);
    VN_matrixExtractXyzRotation(rotation, &angles);
    VN_modelSetRotation(effector, &angles, VN_ONLY_NODE, VN_POINTS_FOLLOW);
    // An effector that turns by itself uses mrot as its world rotation, so mrot and vrot take over
    // the world values before the flag is set.
    VN_matrixCopy(effector->grot, effector->mrot);
    VN_matrixExtractXyzRotation(effector->mrot, &effector->vrot);
    turnsByItself = 1;
    return 1;
}

void vn_effectorRotationConstraint()
{
    int changed = 0;
    eachSelectedModel([&](__VN_Model *model) {
        if (model->role == VN_ALGO_EFFECTOR && model->father && model->father->invKin)
            changed += VN_effectorSetRotationCns(model, !model->father->invKin->chainType);
    });
    if (!changed)
        VN_displayStatusError("An effector must be selected.");
}

// ---- Planar and spatial chains

void vn_convert2D3DChain()
{
    int swapped = 0;
    bool spatial = false;
    eachSelectedModel([&](__VN_Model *model) {
        if (!vn_modelIsChainRoot(model) || !model->invKin || model->invKin->nbJoints <= 0)
            return;
        vn_modelSaveHistorySkeleton(model);
        // With several chains this keeps the type of the last one, so the message names a type
        // only for a single chain.
        spatial = model->invKin->chainType != VN_CHAIN_SPATIAL;
        VN_invKinRootAllocate(model->invKin, model->invKin->nbJoints, spatial);
        ++swapped;
    });

    if (!swapped)
        displayStatusWarning("A chain root must be selected.");
    else if (swapped > 1)
        VN_displayStatusMessage("Chains swapped types");
    else
        VN_displayStatusMessage(spatial ? "Chain Swapped to 3D" : "Chain Swapped to 2D");
}
