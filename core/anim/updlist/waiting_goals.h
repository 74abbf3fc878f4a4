#pragma once

#include <unordered_set>
#include <vector>

#include "core/anim/updlist.h"
#include "core/kinematics/inverse_kinematics/goal_solve.h"

// Chains whose goals are due wait while the list goes on with nodes that have nothing to do with them. So all chains that
// don't depend on each other are solved together, on all cores.
class vn_WaitingGoals
{
  public:
    vn_WaitingGoals(VN_UpdList *whose, float when) : list(whose), time(when) {}
    vn_WaitingGoals(const vn_WaitingGoals &) = delete;

    // For each node in turn. True: it is taken, and runs after the chains that wait are solved; else they are, if the
    // node has to do with them
    bool take(int node);
    void solve();

  private:
    bool isApart(const VN_UpdNode &node) const;
    bool isApart(const __VN_Model *model) const;
    bool takeGoal(VN_UpdNode &node);

    VN_UpdList *list;
    float time;
    std::vector<vn_GoalSolve> chains;
    std::unordered_set<const void *> ends;                // the chains' effectors,
    std::unordered_set<const __VN_Model *> firsts, above; // their first joints, and all ancestors of these
    std::vector<int> nodes;                               // to run after them
};
