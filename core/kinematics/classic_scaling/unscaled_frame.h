#pragma once

#include "core/system/vector.h"

struct Limb;
struct __VN_Model;

// Chains below scaled models. The solvers turn joints in a world that nothing shears: goals are brought into it, and what
// scaled joints do to the result is made up for.

bool vn_isUniform(const VN_Vector &scaling);

// Where a point in the world would be for the model if nothing above that model were scaled; by standard scaling the point
// itself
VN_Dvector vn_unscaledFrom(const __VN_Model *model, VN_Vector point);

// Solves until the model at the limb's end is at the goal, which is an unscaled one. solve: towards one goal, once
void vn_classicSolve(Limb &limb, const __VN_Model *end, VN_Dvector goal,
                     void (*solve)(const Limb &limb, VN_Dvector goal));
