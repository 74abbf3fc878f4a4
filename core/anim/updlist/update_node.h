#pragma once

#include "core/anim/attribute_value/curve_target.h"
#include "core/anim/fcurve.h"
#include "core/anim/updlist.h"
#include "core/database/chapters.h"
#include "core/kinematics/algo_type.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/system/process.h"

struct light;

// The handlers of update nodes. Each evaluates one relation of an object at a time. update_node.cpp chooses them by
// group and relation; handlers for one kind of object share a source. Curves that only write values need no handler,
// since a table of parameters describes them (attribute_value/parameter.h).

// Whether the object isn't evaluated now: it is outside of the dope sheet's zone, or not selected while only the
// selection is evaluated
bool vn_isLeftOut(const VN_UpdNode &node);

// Whether the handler of this relation checks the state of each input itself. While such a relation is off, its object
// is free. The others hold theirs as it was when they were switched off
bool vn_checksItsInputs(int relation);

// Calls visit(curve) for the active curves among a node's inputs
template <class Visit>
void vn_eachCurve(const VN_UpdNode *node, Visit visit)
{
    for (int i = 0; i < node->nbInputs; ++i) {
        const VN_UpdElem &input = node->inputs[i];
        if (input.active && input.object && input.chapter == chapters::animation)
            visit(vn_curveOf(input));
    }
}

// False for a curve without keys, which leaves its parameter as it is.
inline bool vn_hasCurveValue(const fcurve *fcv)
{
    return fcv && (fcv->nbKeys > 0 || fcv->held);
}

// The curve of the first input, or null
inline fcurve *vn_firstCurve(const VN_UpdNode *node)
{
    return node->nbInputs > 0 ? vn_curveOf(node->inputs[0]) : nullptr;
}

// Whether an input is active at this time
inline bool vn_inputIsOn(const VN_UpdElem &input, float time)
{
    return input.active && (!input.activation || VN_fcurveIntegerValue(input.activation, time,
                                                                       VN_READ_ANY_TIME, VN_AS_SWITCH) >= 1);
}

// A joint of a kinematic chain
inline bool vn_isChainJoint(const __VN_Model *model)
{
    return model->type == VN_MODELTYPE_JOINT && model->role == VN_ALGO_CHAIN;
}

// Joints and effectors can only go where their chain reaches, so moving them sets a goal, VN_invKinSetGoal
inline bool vn_movesByGoal(const __VN_Model *model)
{
    return vn_isChainJoint(model) || model->role == VN_ALGO_EFFECTOR;
}

// The hand or foot at the end of a joint's chain, whose goal turns the joint once more. Null: the model isn't a joint
inline const __VN_Model *vn_handOf(const __VN_Model *joint)
{
    const __VN_Model *hand = joint;
    while (hand && hand->type == VN_MODELTYPE_JOINT)
        hand = hand->son;
    return hand != joint ? hand : nullptr;
}

void vn_solveGoal(__VN_Model *model, float time); // moves the chain, if its end has a new goal
VN_Vector vn_goalOf(const __VN_Model *model);     // for such models; their position if they have no goal

// Whether dynamics moves the model: as a part of a chain or as a body
inline bool vn_isSimulated(const __VN_Model *model)
{
    return model->role == VN_ALGO_DYN_CHAIN || model->role == VN_ALGO_DYN_MODEL;
}

// Curves hold degrees, records radians
inline float vn_radians(float degrees)
{
    return float(degrees * 0.0174532925);
}

inline float &vn_axis(VN_Vector &vector, int index)
{
    return index == 0 ? vector.x : index == 1 ? vector.y : vector.z;
}

// Calls visit(curve, target) for active curves that write a parameter. Curves without keys are left out
template <class Visit>
void vn_eachTarget(const VN_UpdNode *node, Visit visit)
{
    for (int i = 0; i < node->nbInputs; ++i)
        if (node->inputs[i].active && node->inputs[i].target && vn_hasCurveValue(vn_curveOf(node->inputs[i])))
            visit(vn_curveOf(node->inputs[i]), *node->inputs[i].target);
}

// Writes valueOf(curve) into `object` for each of these curves
template <class ValueOf>
void vn_writeCurves(const VN_UpdNode *node, void *object, ValueOf valueOf)
{
    const vn_CurveTarget *last = nullptr;
    void *record = nullptr;
    auto tell = [&] {
        if (record)
            last->table->changed(last->row, record);
    };

    vn_eachTarget(node, [&](fcurve *fcv, const vn_CurveTarget &target) {
        if (!last || target.row != last->row) {
            tell();
            last = &target;
            record = target.table->recordOf(object);
        }

        const float value = valueOf(fcv);
        if (record)
            vn_curveStore(target, record, value);
    });
    tell();
}

// The value of the curve, or the one that an expression or the user has set in the curve for the current frame
float vn_drivenValue(fcurve *fcv, float time);

// While an object of this class lives, placing a model updates the models below it, but not its brothers, which have
// nodes of their own
class vn_OwnSubtreeOnly
{
  public:
    vn_OwnSubtreeOnly() { VN_viewerUpdOpt |= VN_UPDOPT_OWN_SUBTREE; }
    ~vn_OwnSubtreeOnly() { VN_viewerUpdOpt = former; }
    vn_OwnSubtreeOnly(const vn_OwnSubtreeOnly &) = delete;

  private:
    const int former = VN_viewerUpdOpt;
};

// For nodes without another handler: curves write into the node's object
void vn_animCurvesUpdate(VN_UpdNode *node, float time);

// Models: scaling, rotation and translation
void vn_animScalingUpdate(VN_UpdNode *node, float time);
void vn_animRotationUpdate(VN_UpdNode *node, float time);
void vn_animTranslationUpdate(VN_UpdNode *node, float time);
void vn_animExplPathUpdate(VN_UpdNode *node, float time);
void vn_anim3PtsConstrUpdate(VN_UpdNode *node, float time);
void vn_anim2PtsConstrUpdate(VN_UpdNode *node, float time);
void vn_animClusterCenterConstrUpdate(VN_UpdNode *node, float time);

// For a VN_UPD_MODEL_MATRICES that has nothing to do itself: moves the model if its father has moved
void vn_animFollowFather(VN_UpdNode *node);

// Models: visibility, chains and dynamics
void vn_animModelVisibleUpdate(VN_UpdNode *node, float time);
void vn_animAlgorithmUpdate(VN_UpdNode *node, float time);
void vn_animIkGoalUpdate(VN_UpdNode *node, float time);
void vn_animDynamicsUpdate(VN_UpdNode *node, float time);
void VN_updnKineStateUpdate(VN_UpdNode *node);

// Models: their geometry. post is never null
void animShapeUpdate(VN_UpdNode *node, float time);
void vn_animClusterUpdate(VN_UpdNode *node, float time);
void vn_animEnvelopeUpdate(VN_UpdNode *node, float time);
void vn_animLatticeUpdate(VN_UpdNode *node, VN_UpdPostInfo *post);
void vn_animSplFittingUpdate(VN_UpdNode *node, float time, VN_UpdPostInfo *post);
void vn_animPtchFittingUpdate(VN_UpdNode *node, float time, VN_UpdPostInfo *post);
void vn_animWaveDeformUpdate(VN_UpdNode *node, VN_UpdPostInfo *post);
void vn_animPostGeomUpdate(VN_UpdNode *node, VN_UpdPostInfo *post);

// Cameras and lights
// *point: the mean position of all that constrains the camera or light; unchanged if nothing does
void vn_constrainPoint(const VN_UpdNode *node, float time, VN_Vector *point);
void vn_setNodesShown(const VN_UpdNode *node, bool shown); // also the interest
void vn_animCamConstrUpdate(VN_UpdNode *node, float time);
void vn_animCamVisibleUpdate(VN_UpdNode *node, float time);
void vn_animLigConstrUpdate(VN_UpdNode *node, float time);
void vn_animLigVisibleUpdate(VN_UpdNode *node, float time);
void vn_placeArea(light *lit); // updates the outline of an area light after it was moved, turned or scaled
void vn_animAreaRotationUpdate(VN_UpdNode *node, float time);
void vn_animAreaScalingUpdate(VN_UpdNode *node, float time);
void vn_animSunUpdate(VN_UpdNode *node, float time);

// Appearance and render settings
void vn_animSettingsUpdate(VN_UpdNode *node, float time);
void vn_animWaveParamUpdate(VN_UpdNode *node, float time);
struct __VN_LclMap;
int vn_texture2DPictureListUpdate(__VN_LclMap *texture, int frame); // 1: still the same picture
