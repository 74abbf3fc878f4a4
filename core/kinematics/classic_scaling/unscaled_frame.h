#pragma once

#include "core/system/vector.h"

struct Limb;
struct __VN_Model;

// Chains below scaled models. The solvers work in an unscaled world without shear: goals are converted to it, and the
// effect of scaled joints on the result is corrected.

bool vn_isUniform(const VN_Vector &scaling);

// Converts a point in the world to where the model would see it if nothing above the model were scaled. With standard
// scaling, returns the point itself
VN_Dvector vn_unscaledFrom(const __VN_Model *model, VN_Vector point);

// Calls `solve`, which solves towards a goal once, until the model at the end of the limb is at the goal. goal:
// unscaled
void vn_classicSolve(Limb &limb, const __VN_Model *end, VN_Dvector goal,
                     void (*solve)(const Limb &limb, VN_Dvector goal));
