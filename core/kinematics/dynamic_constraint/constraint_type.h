#pragma once

#include "core/kinematics/algo_type.h"
#include "core/kinematics/dynamic_constraint.h"

// The icons of dynamic constraints, with the scaling that a new one has; it holds their magnitudes.
struct vn_ConstraintIcon {
    VN_DynaConsType type;
    VN_AlgoType role;
    const char *name;
    VN_Vector scaling;
};

const vn_ConstraintIcon *vn_constraintIcon(int type); // null: no icon stands for it
const vn_ConstraintIcon *vn_constraintIconOfRole(int role);

__VN_Model *vn_defaultGravity(); // the icon of the scene's own; null: no body has needed it yet
