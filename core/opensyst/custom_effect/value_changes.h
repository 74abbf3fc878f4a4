#pragma once

struct custom_effect_list_struct;

// Effects that asked for it are told when a value changes: its own curve, or what an expression reads to set it. Curves
// keep a mark since the last time (VN_fcurveDirty), which goes with this call
void vn_cusTellChanges();

void vn_cusForgetCallbacks(custom_effect_list_struct *effect); // of an effect that goes, and on its values
