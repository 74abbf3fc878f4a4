#pragma once

#include <vector>

#include "core/kinematics/inverse_kinematics/limb.h"

// VN_modelSolveInvKin in three steps. solve() only uses its own data, so several chains can be solved in parallel.
class vn_GoalSolve
{
  public:
    vn_GoalSolve(__VN_Model *model, VN_Vector goal, float time); // copies the data it needs from the models
    vn_GoalSolve(vn_GoalSolve &&) = default;                     // valid: limb.joints points to heap memory

    __VN_Model *first() const { return joints.empty() ? nullptr : joints[0].model; } // null: nothing to solve
    void solve();
    void write() const; // sets the rotations of the joints, and updates all models below

  private:
    const __VN_Model *end;
    VN_Dvector target = {};
    std::vector<LimbJoint> joints;
    Limb limb = {};
};
