#pragma once

struct VN_RelAnimBoolData;
struct __VN_Model;

// A new model of the scene, selected, that stays the boolean of two others: it is made anew whenever they have changed, and
// stands where the first one does. It gets copies of their materials. The data are taken over; null: refused
__VN_Model *vn_modelMakeBoolean(__VN_Model *first, __VN_Model *second, VN_RelAnimBoolData *data);
