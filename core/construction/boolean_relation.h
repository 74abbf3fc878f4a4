#pragma once

#include <vector>

struct VN_RelAnimBoolData;
struct vn_Look;
struct __VN_Model;

// A new model of the scene, selected, that stays the boolean of two others: it is made anew whenever they have changed, and
// stands where the first one does. It looks like them. The data are taken over; null: refused
__VN_Model *vn_modelMakeBoolean(__VN_Model *first, __VN_Model *second, VN_RelAnimBoolData *data);

// What the result of two models shows by the mode, a VN_BooleanMaterial: the looks of one, or of both one after the other.
// On the part of one operand: whose. Not `inherits`: only their own
__VN_Model *vn_shownByBoolean(__VN_Model *operand, __VN_Model *first, __VN_Model *second, int mode);
std::vector<vn_Look> vn_booleanLooks(__VN_Model *first, __VN_Model *second, int mode, bool inherits = true);
