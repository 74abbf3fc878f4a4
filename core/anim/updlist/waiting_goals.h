#pragma once

#include <unordered_set>
#include <vector>

#include "core/anim/updlist.h"
#include "core/kinematics/inverse_kinematics/goal_solve.h"

// Collects chains whose goals have to be solved, while the list goes on with nodes that don't depend on them. So all
// chains that are independent of each other are solved together, on all cores.
class vn_WaitingGoals
{
  public:
    vn_WaitingGoals(VN_UpdList *list, float when) : list(list), time(when) {}
    vn_WaitingGoals(const vn_WaitingGoals &) = delete;

    // To be called for each node in turn. Returns true if the node was collected, and will run after the collected
    // chains are solved. Otherwise the caller runs the node; if it depends on the chains, they have been solved
    bool collect(int node);
    void solve();

  private:
    bool isApart(const VN_UpdNode &node) const;
    bool isApart(const __VN_Model *model) const;
    bool collectGoal(VN_UpdNode &node);

    VN_UpdList *list;
    float time;
    std::vector<vn_GoalSolve> chains;
    std::unordered_set<const void *> ends;                // the chains' effectors
    std::unordered_set<const __VN_Model *> firsts, above; // first joints of the chains, and their ancestors
    std::vector<int> nodes;                               // nodes to run after the chains
};
