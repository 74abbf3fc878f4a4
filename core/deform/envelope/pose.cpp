// A skeleton goes back to the place in which its skins were bound, for good or for as long as an operation takes.

#include "core/deform/envelope/pose.h"

#include "core/deform/envelope.h"
#include "core/deform/envelope/skeleton.h"
#include "core/model/transform.h"

// A joint and an effector only turn; their place is the chain's.
static void place(__VN_Model *bone, const VN_Vector &scaling, const VN_Vector &rotation,
                  const VN_Vector &translation)
{
    bone->vrot = rotation;
    if (bone->type == VN_MODELTYPE_JOINT || vn_modelIsEffector(bone))
        return;
    bone->scal = scaling;
    bone->trans = translation;
}

static void reset(__VN_Model *bone, VN_PoseReset mode, bool straight)
{
    __VN_EnvSkelJnt &record = *bone->envInfo;
    if (mode == VN_POSE_BACK) {
        place(bone, record.savedScal, record.savedRot, record.savedTrans);
        return;
    }
    if (mode == VN_POSE_REST_MEANWHILE) {
        record.savedScal = bone->scal;
        record.savedRot = bone->vrot;
        record.savedTrans = bone->trans;
    }
    if (mode == VN_POSE_REST_MEANWHILE && straight && bone->type == VN_MODELTYPE_JOINT)
        bone->vrot = {};
    else if (bone->envRest)
        place(bone, bone->envRest->scaling, bone->envRest->rotation, bone->envRest->translation);
}

void VN_envelopSkelPosReset(__VN_Model *model, VN_PoseReset mode, int straight, int siblings)
{
    for (; model; model = siblings ? model->brother : nullptr) {
        if (vn_isAssignmentBound(model) && mode == VN_POSE_REST && model->envRest) {
            model->scal = model->envRest->scaling;
            model->vrot = model->envRest->rotation;
            model->trans = model->envRest->translation;
        }
        if (!model->envInfo || !vn_isEnvelopeSkeleton(model) || (siblings && vn_isLocalRoot(model)))
            continue;

        reset(model, mode, straight);
        VN_envelopSkelPosReset(model->son, mode, straight, 1);
    }
}

void VN_envelopTmpReset(__VN_Model *envelope, VN_PoseReset mode)
{
    __VN_Model *root = VN_envelopSkelRoot(envelope);
    if (!root)
        return;

    if (vn_isLocalEnvelope(envelope)) {
        VN_envelopSkelPosReset(root, mode, envelope->envRole == VN_ENV_FLEXIBLE, 0);
        vn_modelUpdateBranch(root->father, root);
        return;
    }
    for (__VN_Model *each = root; each; each = each->brother)
        if (!vn_isLocalRoot(each))
            VN_envelopSkelPosReset(each, mode, 0, 0);
    vn_modelUpdateBranch(root->father->father, root->father);
}
