#pragma once

#include <stdint.h>

enum VN_ExprDialogMode : int32_t;
struct VN_Expression;

// The dialog in which the user types formulas. Returns 1 if closed with OK. The formulas of the selected element are
// installed by the dialog itself, with expression null; other modes return a new, valid formula.
int VN_expressDialogBox(VN_ExprDialogMode mode, VN_Expression **expression);
bool vn_expressQueryBox(char **condition); // the condition of a query

void VN_expressOnFcurves(); // command: samples a formula into the selected f-curves
