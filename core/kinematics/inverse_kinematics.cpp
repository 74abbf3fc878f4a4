/*
 * Manages the data by which chains of joints are solved, and answers which stretch of a chain a
 * constraint or goal concerns; the solving itself happens elsewhere. An end's goal goes from
 * VN_IKGOAL_NONE to SET when something requests a place, to SOLVED by the evaluation, and back to
 * NONE when an edit should carry the end along. Walks up and down the first children find the
 * sub-chains, and the goal functions build on them. Preferred angles are kept slightly bent, so
 * that the solver has a direction to start from.
 */
#include "core/kinematics/inverse_kinematics.h"

#include <algorithm>
#include <cmath>
#include <stdlib.h>
#include <unordered_set>
#include <vector>

#include "core/anim/element_anim.h"
#include "core/anim/expression.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/updlist.h"
#include "core/anim/updlist/update_node.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation_types.h"
#include "core/database/reldata.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/chain_types.h"
#include "core/kinematics/inverse_kinematics/limb.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/system/alloc.h"
#include "core/system/matrix.h"
#include "core/system/process.h"
#include "core/system/vector_operators.h"

VN_InvKin *VN_invKinAllocate()
{
    // Zeroed memory is a valid empty record: goalState 0 is VN_IKGOAL_NONE and cnsType 0 is
    // VN_IKCNS_NONE.
    return static_cast<VN_InvKin *>(VN_calloc(1, sizeof(VN_InvKin)));
}

void VN_invKinRootAllocate(VN_InvKin *record, int nbJoints, int is3D)
{
    if (!record)
        return;

    // A planar chain's type grows with its joints up to three: 2 joints give 2 *
    // VN_CHAIN_ONE_JOINT, 3 and 7 joints both give 3 * VN_CHAIN_ONE_JOINT. A planar chain without
    // joints keeps the type it had.
    record->nbJoints = nbJoints;
    if (is3D)
        record->chainType = VN_CHAIN_SPATIAL;
    else if (nbJoints > 0)
        record->chainType = VN_CHAIN_ONE_JOINT * std::min(nbJoints, 3);
}

VN_InvKin *VN_invKinCopy(VN_InvKin *source)
{
    VN_InvKin *copy = source ? VN_invKinAllocate() : nullptr;
    if (copy) {
        *copy = *source;
        // A goal is a place in the world that was meant for the source's end. With it, the copy
        // would be pulled to the same place.
        copy->goal = {};
        copy->goalState = VN_IKGOAL_NONE;
    }
    return copy;
}

void VN_invKinDispose(VN_InvKin **record)
{
    // Accepts a null address as well as an address that holds null, since free ignores null.
    if (record) {
        free(*record);
        *record = nullptr;
    }
}

// ---- Traversing a chain, from first child to first child

__VN_Model *VN_skeChainRoot(__VN_Model *model)
{
    if (!model || !vn_modelIsSkeletonPart(model))
        return model;

    // Can end with null, if a skeleton part has no chain root above it. Callers have to check for
    // that.
    while (model && !vn_modelIsChainRoot(model))
        model = model->father;
    return model;
}

int vn_skeJointNumber(__VN_Model *root)
{
    if (!root || !vn_modelIsChainRoot(root))
        return 0;

    // Counts the models themselves rather than reading nbJoints from the record. Root, joint,
    // joint, effector gives 2; a chain that lacks an effector is counted to its last first child.
    int count = 0;
    for (const __VN_Model *model = root->son; model && !vn_modelIsEffector(model); model = model->son)
        ++count;
    return count;
}

bool vn_effectorTurnsByItself(const __VN_Model *father, const __VN_Model *effector)
{
    return effector->role == VN_ALGO_EFFECTOR && father && father->invKin && father->invKin->chainType == 1;
}

// ---- Sub-chains: constraints split a chain

static bool givesPosition(int relation)
{
    // Relations that determine where a model is. The translation attribute is among them, so a
    // joint with its own translation data can split a chain just as a constraint can.
    return relation == VN_REL_POSITION_CONSTRAINT || relation == VN_REL_NAIL_CONSTRAINT ||
           relation == VN_REL_MODEL_PATH || relation == VN_ATTR_MODEL_TRANSLATION ||
           relation == VN_REL_EXPLICIT_PATH;
}

static bool isPlacedByOthers(__VN_Model *model, bool checkActive = false, float time = 0)
{
    const __VN_Elem *elem = vn_elementOf(model);
    // The groups exist only up to nbGroups, so this must be checked before the transformation
    // group is indexed.
    if (!elem || elem->forward.nbGroups <= VN_RELGR_TRANSFO)
        return false;
    const VN_RelList &list = elem->forward.groups[VN_RELGR_TRANSFO];
    for (VN_ARelation &relation : vn_relations(list))
        if (givesPosition(relation.id) &&
            VN_edIsItemConstrained(vn_currentDict(), model, chapters::models, relation.id, checkActive, time))
            return true;
    return false;
}

int VN_invKinIsBreakJnt(__VN_Model *joint, int checkActive, float time)
{
    // The joint right below the root never counts as a break, even if it is constrained, because a
    // sub-chain begins there anyway.
    const __VN_Model *father = joint && joint->type == VN_MODELTYPE_JOINT ? joint->father : nullptr;
    return father && !vn_modelIsChainRoot(father) && isPlacedByOthers(joint, checkActive, time);
}

static bool beginsSubChain(__VN_Model *model, bool checkActive, float time)
{
    return (model->father && vn_modelIsChainRoot(model->father)) ||
           VN_invKinIsBreakJnt(model, checkActive, time);
}

__VN_Model *VN_invKinGetSubChainFirstJnt(__VN_Model *model, int checkActive, float time, int *steps)
{
    *steps = 0;
    if (!model || !vn_modelIsSkeletonPart(model))
        return nullptr;
    // From the root the way leads down, one step to its first child, which is null for a root
    // without children. From elsewhere it leads up.
    if (vn_modelIsChainRoot(model)) {
        *steps = 1;
        return model->son;
    }

    // Example: root, A, B, C, effector, with a position constraint on C. The effector gives C
    // after 1 step, B gives A after 1 step, and C gives itself after 0 steps.
    for (; model && !beginsSubChain(model, checkActive, time); model = model->father)
        ++*steps;
    return model;
}

__VN_Model *VN_invKinGetSubChainEffector(__VN_Model *model, int checkActive, float time, int *steps)
{
    *steps = 0;
    if (!model || !vn_modelIsSkeletonPart(model))
        return nullptr;

    // In a chain root, A, B, C, effector with a constraint on C, A gives C after 2 steps. C gives
    // itself after 0 steps, which is why callers that want the part below a joint pass its son.
    // The result is null if the chain ends without an effector.
    for (; model && !vn_modelIsEffector(model) && !VN_invKinIsBreakJnt(model, checkActive, time);
         model = model->son)
        ++*steps;
    return model;
}

// ---- Goals and preferred angles

void VN_invKinSetGoal(__VN_Model *model, VN_Vector goal)
{
    if (!model)
        return;

    if (!model->invKin)
        model->invKin = VN_invKinAllocate();
    if (model->invKin) {
        model->invKin->goal = goal;
        // Also turns a solved goal back into a pending one, so setting the same position again
        // still causes a new solve.
        model->invKin->goalState = VN_IKGOAL_SET;
    }
}

// Collects effectors below the model whose goals are solved, not the model itself. Pending goals
// are left out: they are requests that the next evaluation has yet to carry out. Constrained
// joints are left out, too.
static void addSolvedEnds(__VN_Model *model, std::vector<__VN_Model *> &ends)
{
    for (__VN_Model *below = model ? VN_modelNextSon(model, nullptr) : nullptr; below;
         below = VN_modelNextSon(model, below))
        if (below->invKin && below->invKin->goalState == VN_IKGOAL_SOLVED && vn_modelIsEffector(below))
            ends.push_back(below);
}

void VN_invKinGoalInvalidate(__VN_Model *model)
{
    std::vector<__VN_Model *> ends;
    addSolvedEnds(model, ends);
    for (const __VN_Model *end : ends)
        end->invKin->goalState = VN_IKGOAL_NONE;
}

// An up vector or preferred axis only turns the plane in which a chain bends, and doesn't move its end.
static bool movesFollower(const VN_ARelation &relation)
{
    const int id = relation.id;
    return relation.chapter == chapters::models &&
           ((id > VN_REL_PARENT_LINK && id <= VN_REL_EXPLICIT_PATH && id != VN_REL_UP_VECTOR_CONSTRAINT &&
             id != VN_REL_PREFERRED_AXIS) ||
            id == VN_REL_EXPRESSION_LINK);
}

void vn_invKinInvalidateFollowers(__VN_Model *model)
{
    // Searches breadth first: tops grows while the loop runs, as each branch adds the models that
    // follow it. If N follows a child of M, and P follows a child of N, the list becomes M, N, P.
    // The loop uses an index because push_back may move the elements.
    VN_ElemDict *dict = vn_currentDict();
    std::vector<__VN_Model *> tops = {model}, ends;
    // Each follower is entered once, so that models which follow each other don't keep the search
    // going forever.
    std::unordered_set<const __VN_Model *> seen = {model};
    for (size_t i = 0; i < tops.size() && tops[i]; ++i) {
        addSolvedEnds(tops[i], ends);
        // Starts with the top itself, since others can follow it as well as the models below it.
        for (__VN_Model *each = tops[i]; each; each = VN_modelNextSon(tops[i], each)) {
            const __VN_Elem *elem = vn_elementOf(each);
            if (!elem)
                continue;
            for (const VN_ARelation &relation : vn_relations(elem->backward)) {
                const __VN_Elem *other = movesFollower(relation) ? vn_elementAt(dict, relation) : nullptr;
                __VN_Model *follower = vn_modelOf(other);
                if (follower && seen.insert(follower).second)
                    tops.push_back(follower);
            }
        }
    }

    // Goals are only collected up to here, so returning now leaves all of them as they were. An
    // end may be listed twice, if a follower lies within a branch already searched; resetting it
    // again changes nothing.
    __VN_Elem *tied = vn_elementOf(model);
    if (ends.empty() || (tied && vn_elemdictClosesCycle(&VN_RD, dict, tied)))
        return;
    for (const __VN_Model *end : ends)
        end->invKin->goalState = VN_IKGOAL_NONE;
}

// By default, constraints count even if they aren't active at the time.
static bool isHeld(__VN_Model *joint, bool checkActive = false, float time = 0)
{
    const auto isConstrainedBy = [=](int relation) {
        return VN_edIsItemConstrained(vn_currentDict(), joint, chapters::models, relation, checkActive, time);
    };
    return joint->type == VN_MODELTYPE_JOINT &&
           (isConstrainedBy(VN_REL_UP_VECTOR_CONSTRAINT) || isConstrainedBy(VN_REL_PREFERRED_AXIS));
}

void vn_invKinHoldEnds(__VN_Model *top, float time)
{
    // The goals below are taken from gtrs, so the world positions must be up to date first.
    vn_modelUpdateBranch(top->father, top);
    for (__VN_Model *model = VN_modelNextSon(top, nullptr); model; model = VN_modelNextSon(top, model)) {
        int steps;
        // Starts at the son, because a held joint that also splits the chain would be returned as
        // its own end. The goal is the end's present place, and replaces one that it had before.
        __VN_Model *end = isHeld(model, /*checkActive=*/true, time)
                              ? VN_invKinGetSubChainEffector(model->son, VN_ACTIVE_CONSTRAINTS, time, &steps)
                              : nullptr;
        if (end)
            VN_invKinSetGoal(end, end->gtrs);
    }
}

__VN_Model *vn_invKinUsersEnd(__VN_Model *joint)
{
    int steps;
    __VN_Model *end = isHeld(joint)
                          ? VN_invKinGetSubChainEffector(joint->son, VN_ALL_CONSTRAINTS, /*time=*/0, &steps)
                          : nullptr;
    __VN_Elem *elem = end && end->invKin ? vn_elementOf(end) : nullptr;
    const auto has = [elem](int relation) {
        return VN_elemdictRelationCheck(vn_currentDict(), elem, VN_FORWARD, relation, /*chapter=*/-1) != 0;
    };
    // A joint that ends the sub-chain is there because something else places it, and the same test
    // rejects it here. So a result is an effector.
    const bool isPlacedByUser =
        elem && !isPlacedByOthers(end) && !has(VN_REL_SYMMETRY_CONSTRAINT) && !has(VN_REL_EXPRESSION_LINK);
    return isPlacedByUser ? end : nullptr;
}

int vn_invKinUsersAxes(__VN_Model *end)
{
    constexpr int ALL_AXES = 7;
    const bool isInChain = vn_modelIsEffector(end) && end->invKin && VN_skeChainRoot(end);
    __VN_Elem *elem = isInChain ? vn_elementOf(end) : nullptr;
    if (!elem)
        return 0;
    // An end held from a joint of its own chain gets goals in all axes without needing animation,
    // so this is decided before the curves are examined.
    for (__VN_Model *joint = end->father; joint && !vn_modelIsChainRoot(joint); joint = joint->father)
        if (vn_invKinUsersEnd(joint) == end)
            return ALL_AXES;
    for (const VN_ARelation &relation : vn_relations(elem->forward))
        if (relation.id == VN_REL_SYMMETRY_CONSTRAINT ||
            (relation.id != VN_ATTR_MODEL_TRANSLATION && givesPosition(relation.id)))
            return 0;

    fcurve *curves[3] = {};
    VN_getFcvTriplet(elem, &curves[0], &curves[1], &curves[2], VN_RELGR_TRANSFO, VN_ATTR_MODEL_TRANSLATION);
    // An axis belongs to the user if it has neither a curve nor an expression that replaces it.
    // With a curve for X alone, the result is 2 + 4 = 6; with curves for all three it is 0.
    int axes = 0;
    for (int axis = 0; axis < 3; ++axis)
        if (!curves[axis] && !vn_exprReplaces(elem, VN_FCV_MODEL_TRANSLATION_X + axis))
            axes |= 1 << axis;
    // All axes free and no formula means that nothing animates the end. It then follows its
    // joints, and the result is 0 rather than 7.
    const bool isAnimated =
        axes != ALL_AXES || vn_isDrivenByFormula(elem, VN_ATTR_MODEL_TRANSLATION, VN_ATTR_MODEL_TRANSLATION);
    return isAnimated ? axes : 0;
}

vn_GoalsFollowEdit::vn_GoalsFollowEdit()
{
    // Stores pointers to the models, so these and their IK records must outlive this object.
    for (const __VN_GrafNode *node : vn_nodes(vn_currentGrafList())) {
        __VN_Model *model = vn_modelOf(node);
        if (!model || !vn_invKinUsersAxes(model))
            continue;
        End &end = ends.emplace_back(End{model, model->gtrs, vn_goalOf(model), {}});
        VN_matrixCopy(VN_skeChainRoot(model)->gmat, end.root);
    }
}

vn_GoalsFollowEdit::~vn_GoalsFollowEdit()
{
    for (const End &end : ends) {
        VN_InvKin &chain = *end.model->invKin;
        // Only ends whose goal was dropped during the edit get a new one. A goal that is still
        // pending or solved takes precedence.
        if (chain.goalState != VN_IKGOAL_NONE)
            continue;
        float change[4][4];
        VN_Vector position = end.position;
        // The present position is the default goal, kept if the chain got a new pose or the change
        // of the root can't be computed.
        chain.goal = end.model->gtrs;
        if (vn_matrixDifference(VN_skeChainRoot(end.model)->gmat, end.root, change)) {
            // Moves the old position along with the root and compares it with the real one. If
            // they agree within a thousandth of the last bone's length, the chain moved as a
            // whole, and its old goal moves too. Example: the root moves by 5 in X, the end goes
            // from 10 to 15, and an unreachable goal at 12 becomes 17.
            VN_vectorMultiplyMatrix(&position, change, &position, 1);
            const bool hasNewPose = length(position - chain.goal) > 0.001f * length(end.model->trans);
            if (!hasNewPose)
                VN_vectorMultiplyMatrix(&end.goal, change, &chain.goal, 1);
        }
        chain.goalState = VN_IKGOAL_SOLVED; // another edit may still take the end along
    }
}

void VN_invKinSetCnsPosition(__VN_Model *joint, VN_IKCnsType type, VN_Vector position, float time)
{
    int steps;
    // Does nothing for a joint within a sub-chain, since the plane is defined at its first joint.
    if (!joint || joint->type != VN_MODELTYPE_JOINT ||
        VN_invKinGetSubChainFirstJnt(joint, VN_ACTIVE_CONSTRAINTS, time, &steps) != joint)
        return;

    // The chain must be solved again when this position changes, for its present goal, or for the present place of its
    // end.
    __VN_Model *end = VN_invKinGetSubChainEffector(joint->son, VN_ACTIVE_CONSTRAINTS, time, &steps);
    // A goal that is already pending needs no change. During interaction, an end without a goal
    // doesn't get one here.
    const int state = end && end->invKin ? end->invKin->goalState : VN_IKGOAL_NONE;
    if (end && state == VN_IKGOAL_SOLVED)
        end->invKin->goalState = VN_IKGOAL_SET;
    else if (end && state == VN_IKGOAL_NONE && !VN_interactive) {
        vn_modelUpdateBranch(joint->father, joint); // brings the chain up to date with the models above
        VN_invKinSetGoal(end, end->gtrs);
    }

    if (!joint->invKin)
        joint->invKin = VN_invKinAllocate();
    if (joint->invKin) {
        joint->invKin->cnsType = type;
        joint->invKin->cnsPosition = position;
    }
}

static bool isSpatial(__VN_Model *joint)
{
    // The root can be null, or the joint itself if it isn't in a chain, so its record is checked
    // too.
    const __VN_Model *root = VN_skeChainRoot(joint);
    return root && root->invKin && root->invKin->chainType == VN_CHAIN_SPATIAL;
}

// Keeps a small bend, since a straight chain doesn't know in which direction to bend.
static float keptBent(float angle, float whenStraight)
{
    constexpr float smallestBend = 0.05f;
    // 0.3 stays, 0.02 becomes 0.05 and -0.02 becomes -0.05. Exactly 0 has no side, so the caller
    // chooses it by the sign of whenStraight.
    if (std::fabs(angle) >= smallestBend)
        return angle;
    return angle > 0 ? smallestBend : angle < 0 ? -smallestBend : whenStraight * smallestBend;
}

int VN_invKinResetPrefAngle(__VN_Model *joint, int axis, VN_Vector angles)
{
    if (!joint || joint->type != VN_MODELTYPE_JOINT || !joint->invKin)
        return 0;

    VN_Vector &preferred = joint->invKin->prot;
    auto includes = [=](int oneAxis) { return axis == VN_ALL_AXES || axis == oneAxis; };
    if (includes(VN_ONLY_X))
        preferred.x = angles.x;
    // In a planar chain Y is forced to 0, whatever angle was passed. Z is the bend, which must not
    // vanish: 0 is stored as 0.05.
    if (includes(VN_ONLY_Y))
        preferred.y = isSpatial(joint) ? angles.y : 0;
    if (includes(VN_ONLY_Z))
        preferred.z = keptBent(angles.z, /*whenStraight=*/1);
    return 1;
}

void vn_jntRotlimClampPrefRot(__VN_Model *joint)
{
    const VN_RelRotLimData *limits = joint && joint->invKin ? limbLimitsOf(joint) : nullptr;
    if (!limits)
        return;

    VN_Vector &preferred = joint->invKin->prot;
    // Changes an angle only if it lies beyond an active limit, and only then applies fit. The
    // upper limit is tested first.
    auto clamp = [=](float &angle, int axis, auto fit) {
        if (limits->maxActive[axis] && limits->maxLimitRad[axis] < angle)
            angle = fit(limits->maxLimitRad[axis]);
        else if (limits->minActive[axis] && angle < limits->minLimitRad[axis])
            angle = fit(limits->minLimitRad[axis]);
    };
    const auto asItIs = [](float angle) { return angle; };
    clamp(preferred.x, 0, asItIs);
    if (isSpatial(joint))
        clamp(preferred.y, 1, asItIs);
    // A limit of exactly 0 gives a bend to the negative side here, unlike in
    // VN_invKinResetPrefAngle. With an upper limit of 0, an angle of 0.4 becomes -0.05, which is
    // still below the limit.
    clamp(preferred.z, 2, [](float angle) { return keptBent(angle, /*whenStraight=*/-1); });
}

int VN_ikValidConstraint(void *item, VN_GrafType type, void *reference, VN_GrafType referenceType)
{
    __VN_Model *model = vn_modelOf(item, type);
    // Items that aren't models, models outside skeletons and roots of other chains are accepted.
    // Comparing the model with the reference first lets a root refer to itself, as VN_skeChainRoot
    // returns a root unchanged.
    return !(model && vn_graftypeIsModel(referenceType) && vn_modelIsSkeletonPart(model) &&
             model != reference && VN_skeChainRoot(model) == reference);
}
