#pragma once

#include <optional>

#include "core/kinematics/inverse_kinematics.h"

struct __VN_Model;

namespace history
{

// The values of a model in its father's space
class Placement
{
  public:
    explicit Placement(const __VN_Model *model);
    void apply(__VN_Model *model) const;      // the caller updates the global values
    bool isOf(const __VN_Model *model) const; // true: the model has these values now

  private:
    VN_Vector scaling, angles, translation;
    float turns[2];     // __VN_Model::pathParam, the turns under direction constraints
    VN_Vector shear[2]; // __VN_Model::cComp, for classic scaling
    float rotation[4][4];
    std::optional<VN_InvKin> chain;
};

} // namespace history
