#pragma once

#include <vector>

#include "core/kinematics/inverse_kinematics/limb.h"

// VN_modelSolveInvKin in three steps. The middle one keeps to its own chain: those of several chains may run at once.
class vn_GoalSolve
{
  public:
    vn_GoalSolve(__VN_Model *model, VN_Vector goal, float time); // reads the models
    vn_GoalSolve(vn_GoalSolve &&) = default;                     // the limb's joints stay where they are

    __VN_Model *first() const { return joints.empty() ? nullptr : joints[0].model; } // null: nothing to solve
    void solve();
    void write() const; // the joints' rotations, and where that brings all below

  private:
    const __VN_Model *end;
    VN_Dvector target = {};
    std::vector<LimbJoint> joints;
    Limb limb = {};
};
