#pragma once

#include <vector>

struct VN_RelAnimBoolData;
struct vn_Look;
struct __VN_Model;

// Adds a new, selected model to the scene that stays the boolean of two others: it is computed anew whenever they have
// changed. It has the place of the first operand and copies the operands' materials. Takes ownership of `data`. Null:
// refused.
__VN_Model *vn_modelMakeBoolean(__VN_Model *first, __VN_Model *second, VN_RelAnimBoolData *data);

// Which materials the result of two models shows. mode: a VN_BooleanMaterial. vn_shownByBoolean returns the model whose
// materials are on the part that comes from `operand`. vn_booleanLooks returns all materials, those of the first model
// before those of the second; none if both are without materials and textures. inherits false: leaves out materials
// inherited from ancestors.
__VN_Model *vn_shownByBoolean(__VN_Model *operand, __VN_Model *first, __VN_Model *second, int mode);
std::vector<vn_Look> vn_booleanLooks(__VN_Model *first, __VN_Model *second, int mode, bool inherits = true);
