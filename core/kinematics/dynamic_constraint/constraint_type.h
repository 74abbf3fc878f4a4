#pragma once

#include "core/kinematics/algo_type.h"
#include "core/kinematics/dynamic_constraint.h"

// The icons of dynamic constraints, with the initial scaling, which defines their strength and size.
struct vn_ConstraintIcon {
    VN_DynaConsType type;
    VN_AlgoType role;
    const char *name;
    VN_Vector scaling;
};

const vn_ConstraintIcon *vn_constraintIcon(int type); // null: the type has no icon
const vn_ConstraintIcon *vn_constraintIconOfRole(int role);

__VN_Model *vn_defaultGravity(); // icon of the scene's default gravity; null: it hasn't been needed yet
