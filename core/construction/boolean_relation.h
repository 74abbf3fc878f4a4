#pragma once

#include <vector>

struct VN_RelAnimBoolData;
struct vn_Look;
struct __VN_Model;

// Adds a new, selected model to the scene: the boolean of two others, computed anew whenever they have changed. It
// has the transformation of the first operand, and copies of the operands' materials. Takes ownership of `data`.
// Null: refused.
__VN_Model *vn_modelMakeBoolean(__VN_Model *first, __VN_Model *second, VN_RelAnimBoolData *data);

// Return the materials of a boolean. mode: a VN_BooleanMaterial. The first function returns the model whose materials
// are on the part of the result that comes from `operand`. The second one returns all materials, those of the first
// model before those of the second; none if both are without materials and textures. inherits false: leaves out
// materials inherited from ancestors.
__VN_Model *vn_booleanMaterialSource(__VN_Model *operand, __VN_Model *first, __VN_Model *second, int mode);
std::vector<vn_Look> vn_booleanLooks(__VN_Model *first, __VN_Model *second, int mode, bool inherits = true);
