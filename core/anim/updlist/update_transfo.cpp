// The placement of models: writes the values of their curves, then updates the matrices of a model and of all that
// hangs on it.

#include <array>
#include <utility>

#include "core/anim/element_anim/element_relations.h"
#include "core/anim/updlist/update_node.h"
#include "core/anim/updlist/updlist_index.h"
#include "core/database/relation_types.h"
#include "core/database/sceneelem.h"
#include "core/deform/wave.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/dynamics/body.h"
#include "core/kinematics/dynamics/matrix3.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/transform.h"

// The model that a node places; for a wave it is the icon.
static __VN_Model *animatedModel(const VN_UpdNode *node)
{
    if (!node->object || node->chapter != chapters::waves)
        return vn_modelOf(node);

    return VN_waveGetIconModel(vn_waveOf(node));
}

void vn_animScalingUpdate(VN_UpdNode *node, float time)
{
    __VN_Model *model = animatedModel(node);
    if (!model)
        return;

    vn_animCurvesUpdate(node, time);
    vn_modelMarkChanged(model, VN_CHANGED_SCALING);
}

// Rotates a simulated body between two frames. Interpolating three angles separately would turn a tumbling body far
// off, so it takes the shortest way, unless it spins so fast that this might be backwards.
static void turnBetweenFrames(const std::array<fcurve *, 3> &curves, float time, VN_Vector *angles)
{
    VN_Vector from, to, speed;
    float start = 0, duration = 0;
    for (int axis = 0; axis < 3; ++axis) {
        const fcurve *fcv = curves[axis];
        if (!fcv || fcv->held || fcv->segment < 0 || fcv->segment + 1 >= fcv->nbKeys)
            return;
        const VN_Fcvkey *keys = fcv->keys + fcv->segment;
        if (!vn_fkeyIsSimulated(keys[0]) || !vn_fkeyIsSimulated(keys[1]) ||
            (axis > 0 && keys[0].time != start))
            return;
        vn_axis(from, axis) = vn_radians(keys[0].value);
        vn_axis(to, axis) = vn_radians(keys[1].value);
        vn_axis(speed, axis) = keys[0].rightSlope;
        start = keys[0].time;
        duration = keys[1].time - start;
    }
    const float share = (time - start) / duration;
    if (!(share > 0.001f && share < 0.999f) || length(speed) * duration > 3)
        return;

    float first[4][4], last[4][4], rows[3][3], between[4][4] = {};
    VN_matrixXyzRotation(&from, first);
    VN_matrixXyzRotation(&to, last);
    vn_matrixTo<3>(vn_matrixFrom<4>(first), rows);
    const VN_Dvector turning = toDouble(vn_turnBetween(rows, last));
    vn_matrixTo<4>(vn_turnBy(turning * -share) * vn_matrixFrom<4>(first), between);
    VN_matrixExtractXyzRotation(between, angles);
}

void vn_animRotationUpdate(VN_UpdNode *node, float time)
{
    __VN_Model *model = animatedModel(node);
    if (!model)
        return;

    const bool preferred = vn_isChainJoint(model) && node->relation == VN_ATTR_MODEL_ROTATION;
    std::array<fcurve *, 3> curves = {};
    vn_eachTarget(node, [&](fcurve *fcv, const vn_CurveTarget &target) {
        vn_curveStore(target, model, vn_drivenValue(fcv, time));
        curves[target.component] = fcv;
    });
    turnBetweenFrames(curves, time, &model->vrot);
    for (int axis = 0; axis < 3; ++axis) {
        if (!curves[axis])
            continue;
        if (axis < 2) // direction constraints leave these two rotations to the model
            model->pathParam[axis] = vn_axis(model->vrot, axis);
        if (preferred)
            VN_invKinResetPrefAngle(model, axis + 1, model->vrot);
    }
    vn_modelMarkChanged(model, VN_CHANGED_ROTATION);
}

VN_Vector vn_goalOf(const __VN_Model *model)
{
    return model->invKin && model->invKin->goalState != VN_IKGOAL_NONE ? model->invKin->goal : model->gtrs;
}

// Whether a path leaves the placement to the curves: it places the model outside the time of their keys. `last` is one
// of the curves.
static bool isLeftToCurves(const __VN_Model *model, fcurve *last, float time)
{
    if (vn_isSimulated(model))
        return !model->path || !model->chnVars || !model->chnVars->posLock;

    return !model->path ||
           (last->nbKeys > 0 && last->keys[0].time <= time && time <= vn_fcurveLastKey(last)->time);
}

// Whether a position constraint places the model. During a simulation, constraints only move what is attached. Models
// without a constraint in the list needn't be searched for one in each frame. The icon of a wave isn't in these notes.
static bool isHeld(const VN_UpdNode *node, __VN_Model *model, float time)
{
    if (vn_isSimulated(model) && !(model->chnVars && model->chnVars->posLock))
        return false;

    VN_UpdList *list = VN_updListGetCurrent();
    const bool isListed = list && !list->dirty && node->chapter == chapters::models;
    const VN_UpdModel *notes = isListed ? vn_updlistIndex(list)->model(node->element) : nullptr;
    return (!notes || notes->held) && VN_edIsItemConstrained(vn_currentDict(), model, chapters::models,
                                                             VN_REL_POSITION_CONSTRAINT, /*atTime=*/1, time);
}

void vn_animTranslationUpdate(VN_UpdNode *node, float time)
{
    __VN_Model *model = animatedModel(node);
    if (!model)
        return;

    const bool byGoal = vn_movesByGoal(model);
    VN_Vector position = byGoal ? vn_goalOf(model) : model->trans;
    fcurve *last = nullptr;
    vn_eachTarget(node, [&](fcurve *fcv, const vn_CurveTarget &target) {
        vn_axis(position, target.component) = vn_drivenValue(fcv, time);
        last = fcv;
    });
    if (!last || !isLeftToCurves(model, last, time) || isHeld(node, model, time))
        return;

    if (byGoal)
        VN_invKinSetGoal(model, position);
    else
        model->trans = position;
    vn_modelMarkChanged(model, VN_CHANGED_TRANSLATION);
}

// --- matrices

namespace
{
// Tells which models below a moved one are updated later by a node of their own in the list that is being evaluated. If
// each father updated them too, the time for a long chain would grow with the square of its length.
class LaterUpdates
{
  public:
    explicit LaterUpdates(const VN_UpdNode *node) : list(VN_updListGetCurrent())
    {
        nodeIndex = list && list->nodes ? node - list->nodes : -1;
        if (nodeIndex >= 0 && nodeIndex < list->count)
            index = vn_updlistIndex(list);
    }

    bool deferToLaterNode(const __VN_Model *son) const
    {
        const VN_UpdModel *notes = index ? index->model(son->elem) : nullptr;
        const int matricesNode = notes ? notes->matricesNode : -1;
        if (matricesNode <= nodeIndex || list->nodes[matricesNode].object != son)
            return false;
        index->fatherMoved[matricesNode] = 1;
        return true;
    }

    bool clearFatherMoved() const { return index && std::exchange(index->fatherMoved[nodeIndex], 0); }

  private:
    VN_UpdList *list;
    ptrdiff_t nodeIndex;
    VN_UpdIndex *index = nullptr;
};
} // namespace

// Updates the model and all models below that have no later node of their own. A branch keeps its mark until it is
// complete, so that the models below know that their deformers move as well.
static void moveBranch(__VN_Model *top, const LaterUpdates &later)
{
    auto move = [](__VN_Model *model) {
        VN_modelUpdateSonState(model->father, model, VN_MODEL_ALONE);
        model->flags |= VN_MARK_UPDATING;
        return model;
    };

    __VN_Model *model = move(top), *next = top->son;
    while (true) {
        while (next && later.deferToLaterNode(next))
            next = next->brother;
        if (next) {
            model = move(next);
            next = model->son;
            continue;
        }

        model->flags &= ~uint32_t(VN_MARK_UPDATING | VN_MARK_INSIDE_MOVED);
        if (model == top)
            return;
        next = model->brother;
        model = model->father;
    }
}

void VN_animTransfoUpdate(VN_UpdNode *node, float)
{
    const LaterUpdates later(node);
    later.clearFatherMoved();
    if (__VN_Model *model = animatedModel(node))
        moveBranch(model, later);
}

void vn_animFollowFather(VN_UpdNode *node)
{
    if (LaterUpdates(node).clearFatherMoved())
        VN_animTransfoUpdate(node, /*time=*/0);
}

// --- questions of the renderer

int VN_modelMove(__VN_Model *model)
{
    const auto moves = [](__VN_Elem *, const VN_ARelation &rel, int group) {
        return (group == VN_RELGR_TRANSFO || group == VN_RELGR_GEOM) && rel.id >= 0 &&
               (rel.id < VN_REL_MOD_ANIMATION || rel.id == VN_REL_EXPRESSION_LINK);
    };
    const __VN_Elem *elem = vn_elementOf(model);
    return elem && (vn_anyRelated(vn_currentDict(), elem, chapters::animation, moves) ||
                    vn_anyRelated(vn_currentDict(), elem, chapters::expressions, moves));
}

int VN_modelConstraintMove(__VN_Model *model)
{
    VN_ElemDict *dict = vn_currentDict();
    return dict && VN_edIsItemConstrained(dict, model, chapters::models, VN_REL_POSITION_CONSTRAINT,
                                          /*atTime=*/0, /*time=*/0);
}
