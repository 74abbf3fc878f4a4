#pragma once

#include <stdint.h>

enum VN_ExprDialogMode : int32_t;
struct VN_Expression;

// Where the user types formulas: 1 closed with OK, the formula is valid then, and new. The one of an element or channel; mode 0
// passes null
int VN_expressDialogBox(VN_ExprDialogMode mode, VN_Expression **expression);
int vn_expressQueryBox(char **condition); // of a query

void VN_expressOnFcurves(); // command: samples a formula into the selected f-curves
