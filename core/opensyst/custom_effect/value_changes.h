#pragma once

struct custom_effect_list_struct;

// Calls the callbacks of all values that have changed since the last call, by their own curve or by an expression.
// Clears the marks on changed curves (VN_fcurveDirty).
void vn_cusTellChanges();

void vn_cusForgetCallbacks(custom_effect_list_struct *effect); // also those on its values
