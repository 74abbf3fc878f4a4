/*
 * Gathers inverse kinematic goals that don't affect each other, so that their chains are solved in
 * parallel. Nodes pass through collect one by one. It keeps goals and the matrix nodes of their
 * effectors, and hands the others back to the caller. A node that may touch a waiting chain
 * triggers solve first, which writes the joints and then runs the kept nodes. Chains still waiting
 * after the last node need a call of solve by the caller.
 */
#include "core/anim/updlist/waiting_goals.h"

#include <utility>

#include "core/database/chapters.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/model/model.h"
#include "core/system/parallel.h"

// Whether a model is independent of all waiting chains. Moving a model moves all models below it, so neither may be an
// ancestor of the other.
bool vn_WaitingGoals::isApart(const __VN_Model *model) const
{
    // With a chain that starts at a thigh below a pelvis, the pelvis is found here, and a shin by
    // the walk upwards. Null counts as apart.
    if (above.contains(model))
        return false;
    for (; model; model = model->father)
        if (firsts.contains(model))
            return false;
    return true;
}

// Whether a node only places its model, by the model's curves or by what else it reads.
static bool placesItsModel(const VN_UpdNode &node)
{
    if (node.group != VN_RELGR_TRANSFO || node.chapter != chapters::models)
        return false;
    switch (node.relation) {
    case VN_UPD_MODEL_MATRICES:
    case VN_ATTR_MODEL_SCALING:
    case VN_ATTR_MODEL_ROTATION:
    case VN_ATTR_MODEL_TRANSLATION:
    case VN_REL_POSITION_CONSTRAINT:
    case VN_REL_POSITION_LIMIT:
    case VN_REL_ROTATION_LIMIT:
    case VN_REL_IK_GOAL:
        return true;
    default:
        return false;
    }
}

bool vn_WaitingGoals::isApart(const VN_UpdNode &node) const
{
    if (!placesItsModel(node) || !isApart(vn_modelOf(&node)))
        return false;
    for (int i = 0; i < node.nbInputs; ++i) {
        const VN_UpdElem &input = node.inputs[i];
        if (input.object == node.object)
            continue;
        const bool isModel = input.chapter == chapters::models;
        // Curves don't depend on models. Inputs from other chapters count as dependent, since what
        // they read isn't checked here.
        if (isModel ? !isApart(vn_modelOf(input)) : input.chapter != chapters::animation)
            return false;
    }
    return true;
}

bool vn_WaitingGoals::collectGoal(VN_UpdNode &node)
{
    __VN_Model *effector = vn_modelOf(&node);
    float localTime;
    if (!effector || !effector->invKin || effector->invKin->goalState != VN_IKGOAL_SET ||
        !VN_checkActiveTime(&node, time, &localTime))
        return false;
    vn_GoalSolve chain(effector, effector->invKin->goal, localTime);
    if (!chain.first())
        return false;

    effector->invKin->goalState = VN_IKGOAL_SOLVED;
    ends.insert(effector);
    firsts.insert(chain.first());
    // Stops at the first ancestor that is already in the set, because those above it were inserted
    // along with it.
    for (const __VN_Model *up = chain.first()->father; up && above.insert(up).second; up = up->father) {
    }
    chains.push_back(std::move(chain));
    return true;
}

bool vn_WaitingGoals::collect(int number)
{
    VN_UpdNode &node = list->nodes[number];
    // This node would fail isApart, as its model belongs to a waiting chain, and would end the
    // batch after each goal. So it is kept.
    const bool isOfEnd = node.relation == VN_UPD_MODEL_MATRICES && ends.contains(node.object);
    if (!isOfEnd && !chains.empty() && !isApart(node))
        solve();

    const bool isGoal = node.group == VN_RELGR_TRANSFO && node.relation == VN_REL_IK_GOAL;
    if (!isOfEnd && !(isGoal && collectGoal(node)))
        return false;
    nodes.push_back(number);
    return true;
}

void vn_WaitingGoals::solve()
{
    constexpr int PIECE = 16; // chains of ten joints take some hundredths of a millisecond each
    VN_parallelFor(int64_t(chains.size()), PIECE, [&](int64_t first, int64_t last) {
        for (int64_t i = first; i < last; ++i)
            chains[i].solve();
    });
    for (const vn_GoalSolve &chain : chains)
        chain.write();
    chains.clear();
    ends.clear();
    firsts.clear();
    above.clear();

    // Runs in list order, after all joints are written.
    for (const int node : std::exchange(nodes, {}))
        vn_updNodeUpdate(&list->nodes[node], time, nullptr);
}
