// Evaluates what else is animated in a model besides placement and geometry: visibility, and the switch to a
// simulation.

#include "core/anim/attribute_value.h"
#include "core/anim/attribute_value/parameter.h"
#include "core/anim/element_anim.h"
#include "core/anim/updlist/update_node.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemhierarchy.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/database/settings.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/dynamics/segment.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/current_scene.h"
#include "core/model/graflist/gprops.h"

// --- visibility

static void setBranchMatte(__VN_Elem *elem, float value)
{
    for (const VN_TreeElem &member : vn_elemdictTree(vn_currentDict(), elem))
        vn_elemSetMatte(member.elem, value);
}

// Both visibility relations end here. The list node takes the shown or hidden state, and under
// VN_useHiddenForMatte the curve's value is also stored as matte over the element's tree.
static void setVisible(const VN_UpdNode *node, __VN_Model *model, float value)
{
    __VN_Elem *elem = vn_elementAt(vn_currentDict(), *node);
    __VN_GrafNode *grafNode = VN_findGlData(vn_currentGrafList(), model, VN_GRAF_MODEL);
    if (!elem || !grafNode)
        return;

    // With VN_useHiddenForMatte the value is a degree, so anything from 0.5 shows the model;
    // otherwise it has to be exactly 1. A value of 0.7 shows the model in the first case and hides
    // it in the second.
    const bool shown = VN_useHiddenForMatte ? value >= 0.5f : value == 1.0f;
    VN_modelSetHiddenParam(grafNode, model, elem, shown ? VN_SHOW_VISIBLE : VN_SHOW_HIDDEN,
                           node->relation == VN_ATTR_BRANCH_VISIBLE || VN_useHiddenForMatte);
    if (VN_useHiddenForMatte)
        setBranchMatte(elem, value);
}

void vn_animModelVisibleUpdate(VN_UpdNode *node, float time)
{
    __VN_Model *model = vn_modelOf(node);
    fcurve *fcv = vn_firstCurve(node);
    if (model && vn_hasCurveValue(fcv))
        setVisible(node, model, VN_fcurveValue(fcv, time, VN_READ_ACTIVE_RANGE));
}

// --- kinematics and dynamics

static bool hasEffectorRole(const __VN_Model *model)
{
    return model->role == VN_ALGO_EFFECTOR || model->role == VN_ALGO_DYN_EFFECTOR;
}

// The goal's state works as a latch: a goal that is set gets solved once and is then marked as
// solved, so another call for the same goal returns at once.
void vn_solveGoal(__VN_Model *model, float time)
{
    if (!model || !model->invKin || model->invKin->goalState != VN_IKGOAL_SET)
        return;

    VN_modelSolveInvKin(model, model->invKin->goal, time);
    model->invKin->goalState = VN_IKGOAL_SOLVED;
}

void vn_animIkGoalUpdate(VN_UpdNode *node, float time)
{
    vn_solveGoal(vn_modelOf(node), time);
}

// For an effector, the root's curve switches the whole chain.
void vn_animAlgorithmUpdate(VN_UpdNode *node, float time)
{
    __VN_Model *model = vn_modelOf(node);
    if (!model)
        return;

    const bool isEffector =
        hasEffectorRole(model) && (model->type == VN_MODELTYPE_JOINT || model->type == VN_MODELTYPE_NULL);
    __VN_Model *root = isEffector ? VN_skeChainRoot(model) : model;
    __VN_Elem *elem = vn_elementOf(root);
    fcurve *algorithm = elem ? VN_edFindFcv(elem, VN_RELGR_PARAM, VN_ATTR_MODEL_ALGORITHM) : nullptr;
    if (!algorithm)
        return;

    // The state is read once, from the root's curve, and then handed to the root, the model or
    // both. The tests below ask for the current roles again each time, so their order matters if a
    // switch changes a role.
    const bool on = vn_dynaIsSimulatedAt(root, algorithm, time);
    if (model == root && vn_isSimulated(model))
        VN_dynaAlgoTypeSet(model, on);

    if (isEffector && !vn_isSimulated(root))
        VN_dynaAlgoTypeSet(root, on);
    // Nulls are left out here even if they have chnVars, so a null at the end of a chain passes
    // the state on to its root instead.
    if (model->chnVars && model->type != VN_MODELTYPE_NULL && !vn_isSimulated(model))
        VN_dynaAlgoTypeSet(model, on);
}

void vn_animDynamicsUpdate(VN_UpdNode *node, float)
{
    __VN_Model *model = vn_modelOf(node);
    if (VN_glbAnim.simulating != 1 || !model || node->nbInputs == 0 || node->inputs[0].object != model)
        return;

    // A model that isn't a null stands for its own chain, and a null effector for the chain of its
    // root. Other nulls leave the pointer null, and nothing is simulated for them.
    __VN_Model *chain = nullptr;
    if (model->type != VN_MODELTYPE_NULL)
        chain = model;
    else if (hasEffectorRole(model))
        chain = VN_skeChainRoot(model);
    if (chain && chain->chnVars)
        vn_dynaSimulateLater(chain);
}
