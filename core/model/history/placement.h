#pragma once

#include <optional>

#include "core/kinematics/inverse_kinematics.h"

struct __VN_Model;

namespace history
{

// A model's own values, in its father's space
class Placement
{
  public:
    explicit Placement(const __VN_Model *model);
    void apply(__VN_Model *model) const;      // the global values are the caller's affair
    bool isOf(const __VN_Model *model) const; // it has these values now

  private:
    VN_Vector scaling, angles, translation;
    float turns[2];     // under direction constraints
    VN_Vector shear[2]; // under classic scaling
    float rotation[4][4];
    std::optional<VN_InvKin> chain;
};

} // namespace history
