// Puts skeletons into their rest pose, permanently or during an operation.

#include "core/deform/envelope/pose.h"

#include "core/deform/envelope.h"
#include "core/deform/envelope/skeleton.h"
#include "core/model/transform.h"

// Joints and effectors only get the rotation, since the chain defines their position.
static void setPose(__VN_Model *bone, const VN_Vector &scaling, const VN_Vector &rotation,
                    const VN_Vector &translation)
{
    // The early return below also applies when former poses are restored, so scaling and
    // translation of joints and effectors stay untouched both ways.
    bone->vrot = rotation;
    if (bone->type == VN_MODELTYPE_JOINT || vn_modelIsEffector(bone))
        return;
    bone->scal = scaling;
    bone->trans = translation;
}

static void setRestPose(__VN_Model *bone)
{
    if (const envsrt *rest = bone->envRest)
        setPose(bone, rest->scaling, rest->rotation, rest->translation);
}

static bool hasPose(const __VN_Model *model)
{
    return model->envInfo && vn_isEnvelopeSkeleton(model);
}

void VN_envelopSkelPosReset(__VN_Model *model, int siblings)
{
    for (; model; model = siblings ? model->brother : nullptr) {
        // Done before hasPose, which rejects models without envInfo.
        if (vn_isAssignmentBound(model) && model->envRest) {
            model->scal = model->envRest->scaling;
            model->vrot = model->envRest->rotation;
            model->trans = model->envRest->translation;
        }
        // A local root met as a sibling starts a different skeleton, so its whole branch is left
        // out. As the starting model with siblings 0 it is still reset.
        if (!hasPose(model) || (siblings && vn_isLocalRoot(model)))
            continue;

        setRestPose(model);
        VN_envelopSkelPosReset(model->son, VN_WITH_SIBLINGS);
    }
}

// ---- During an operation

void vn_SkeletonAtRest::update() const
{
    __VN_Model *root = VN_envelopSkelRoot(envelope);
    // A global envelope can have several roots side by side, so the update starts at their common
    // father. For a local one the root's own branch is enough.
    __VN_Model *moved = vn_isLocalEnvelope(envelope) ? root : root->father;
    vn_modelUpdateBranch(moved->father, moved);
}

void vn_SkeletonAtRest::putAtRest(__VN_Model *model, bool siblings)
{
    for (; model; model = siblings ? model->brother : nullptr) {
        if (!hasPose(model) || (siblings && vn_isLocalRoot(model)))
            continue;

        // Must come before the pose changes, as the destructor has no other source for it.
        formerPoses.push_back({model, model->scal, model->vrot, model->trans});
        if (envelope->envRole == VN_ENV_FLEXIBLE && model->type == VN_MODELTYPE_JOINT)
            model->vrot = {}; // the skin was built around the straight chain
        else
            setRestPose(model);
        putAtRest(model->son, VN_WITH_SIBLINGS);
    }
}

vn_SkeletonAtRest::vn_SkeletonAtRest(__VN_Model *skin) : envelope(skin)
{
    // Without a skeleton formerPoses stays empty, which tells the destructor to do nothing.
    __VN_Model *root = VN_envelopSkelRoot(envelope);
    if (!root)
        return;
    putAtRest(root, !vn_isLocalEnvelope(envelope));
    update();
}

vn_SkeletonAtRest::~vn_SkeletonAtRest()
{
    // update() uses the root without checking it, so it must not run if the constructor found
    // none.
    if (formerPoses.empty())
        return;
    for (const Pose &pose : formerPoses)
        setPose(pose.bone, pose.scaling, pose.rotation, pose.translation);
    update();
}
