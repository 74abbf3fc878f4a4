#pragma once

#include "core/anim/fcurve.h"
#include "core/anim/updlist.h"
#include "core/database/chapters.h"
#include "core/kinematics/algo_type.h"
#include "core/model/model.h"
#include "core/system/process.h"

// The handlers of update nodes: each brings one relation of one object to a time. update_node.cpp chooses them by
// group and relation; those of one kind of object share a source.

// The curves among a node's inputs that act: visit(curve)
template <class Visit>
void vn_eachCurve(const VN_UpdNode *node, Visit visit)
{
    for (int i = 0; i < node->nbInputs; ++i) {
        const VN_UpdElem &input = node->inputs[i];
        if (input.active && input.object && input.chapter == VN_cid.id[VN_CHAP_ANIMATION])
            visit(static_cast<fcurve *>(input.object));
    }
}

// That of the first input, or null
inline fcurve *vn_firstCurve(const VN_UpdNode *node)
{
    return node->nbInputs > 0 && node->inputs[0].chapter == VN_cid.id[VN_CHAP_ANIMATION]
               ? static_cast<fcurve *>(node->inputs[0].object)
               : nullptr;
}

// Whether an input acts at the time
inline bool vn_inputIsOn(const VN_UpdElem &input, float time)
{
    return input.active && (!input.activation || VN_fcurveIntegerValue(input.activation, time, 0, 1) >= 1);
}

// A joint of a kinematic chain
inline bool vn_isChainJoint(const __VN_Model *model)
{
    return model->type == VN_MODELTYPE_JOINT && model->role == VN_ALGO_CHAIN;
}

// Joints and effectors go where their chain can reach: what places them sets a goal, VN_invKinSetGoal
inline bool vn_movesByGoal(const __VN_Model *model)
{
    return vn_isChainJoint(model) || model->role == VN_ALGO_EFFECTOR;
}

// Chains and bodies that dynamics move
inline bool vn_isSimulated(const __VN_Model *model)
{
    return model->role == VN_ALGO_DYN_CHAIN || model->role == VN_ALGO_DYN_MODEL;
}

// Curves hold degrees, records radians
inline float vn_radians(float degrees)
{
    return float(degrees * 0.0174532925);
}

// A curve's value as one of three numbers whose curves have consecutive types; false when it is none of them
inline bool vn_setComponent(VN_Vector *vector, int type, int firstType, float value)
{
    float *const components[] = {&vector->x, &vector->y, &vector->z};
    if (type < firstType || type > firstType + 2)
        return false;

    *components[type - firstType] = value;
    return true;
}

// A scaling without keys is 1, not 0
inline float vn_scalingValue(fcurve *fcv, float time)
{
    return fcv->nbKeys > 0 ? VN_fcurveValue(fcv, time, 1) : 1.0f;
}

// A curve's value as another record takes it
enum vn_CurveLimit {
    VN_LIMIT_NONE,
    VN_LIMIT_FROM_0,
    VN_LIMIT_0_TO_1,
    VN_LIMIT_FROM_MINUS_1,
    VN_LIMIT_NOT_0,
    VN_LIMIT_DEGREES
};
float vn_limited(float value, vn_CurveLimit limit);

// A field that a relation of its own animates
template <class Record>
struct vn_AnimatedField {
    int relation;
    float Record::*field;
    vn_CurveLimit limit;
};

template <class Record, size_t N>
void vn_animateField(const vn_AnimatedField<Record> (&fields)[N], const VN_UpdNode *node, float time)
{
    fcurve *fcv = vn_firstCurve(node);
    for (const vn_AnimatedField<Record> &field : fields)
        if (fcv && field.relation == node->relation)
            static_cast<Record *>(node->object)->*field.field =
                vn_limited(VN_fcurveValue(fcv, time, 1), field.limit);
}

// The curve's value; while an expression drives it, what that has left in the curve
float vn_drivenValue(const VN_UpdNode *node, fcurve *fcv, float time);

// While it lives, placing a model reaches what is below it, but not its brothers: each of them has its own turn
class vn_OwnSubtreeOnly
{
  public:
    vn_OwnSubtreeOnly() { VN_viewerUpdOpt |= 2; }
    ~vn_OwnSubtreeOnly() { VN_viewerUpdOpt = former; }
    vn_OwnSubtreeOnly(const vn_OwnSubtreeOnly &) = delete;

  private:
    const int former = VN_viewerUpdOpt;
};

// Models: their place
void vn_animScalingUpdate(VN_UpdNode *node, float time);
void vn_animRotationUpdate(VN_UpdNode *node, float time);
void vn_animTranslationUpdate(VN_UpdNode *node, float time);
void vn_animExplPathUpdate(VN_UpdNode *node, float time);
void vn_anim3PtsConstrUpdate(VN_UpdNode *node, float time);
void vn_anim2PtsConstrUpdate(VN_UpdNode *node, float time);
void vn_animClusterCenterConstrUpdate(VN_UpdNode *node, float time);

// A VN_UPD_MODEL_MATRICES that has nothing to do itself still brings the model along when its father has moved
void vn_animFollowFather(VN_UpdNode *node);

// Models: the rest
void vn_animModelParamUpdate(VN_UpdNode *node, float time);
void vn_animAlgorithmUpdate(VN_UpdNode *node, float time);
void vn_animIkGoalUpdate(VN_UpdNode *node, float time);
void vn_animDynamicsUpdate(VN_UpdNode *node, float time);
void VN_updnKineStateUpdate(VN_UpdNode *node);

// Models: their geometry. post is never null
void animShapeUpdate(VN_UpdNode *node, float time);
void vn_animClusterUpdate(VN_UpdNode *node, float time);
void vn_animEnvelopeUpdate(VN_UpdNode *node, float time);
void vn_animLatticeParamUpdate(VN_UpdNode *node, float time);
void vn_animLatticeUpdate(VN_UpdNode *node, VN_UpdPostInfo *post);
void vn_animSplFittingUpdate(VN_UpdNode *node, float time, VN_UpdPostInfo *post);
void vn_animPtchFittingUpdate(VN_UpdNode *node, float time, VN_UpdPostInfo *post);
void vn_animWaveDeformUpdate(VN_UpdNode *node, VN_UpdPostInfo *post);
void vn_animMetaballUpdate(VN_UpdNode *node, float time);
void vn_animPostGeomUpdate(VN_UpdNode *node, VN_UpdPostInfo *post);

// Cameras and lights
void vn_meanLocation(const VN_UpdNode *node, float time,
                     VN_Vector *point);                // of what constrains it, if anything does
void vn_showNodes(const VN_UpdNode *node, bool shown); // with the interest
void vn_animCamConstrUpdate(VN_UpdNode *node, float time);
void vn_animCamVecUpdate(VN_UpdNode *node, float time);
void vn_animCamParamUpdate(VN_UpdNode *node, float time);
void vn_animLigConstrUpdate(VN_UpdNode *node, float time);
void vn_animLigVecUpdate(VN_UpdNode *node, float time);
void vn_animLigParamUpdate(VN_UpdNode *node, float time);
void vn_animSunUpdate(VN_UpdNode *node, float time);

// Appearance and render settings
void vn_animMatParamUpdate(VN_UpdNode *node, float time);
void vn_animTex2dParamUpdate(VN_UpdNode *node, float time);
void vn_animTex3dParamUpdate(VN_UpdNode *node, float time);
void vn_animFadeUpdate(VN_UpdNode *node, float time);
void vn_animFogUpdate(VN_UpdNode *node, float time);
void vn_animWaveParamUpdate(VN_UpdNode *node, float time);
struct __VN_LclMap;
int vn_texture2DPictureListUpdate(__VN_LclMap *texture, int frame); // 1 the picture stays, 0 it is another
