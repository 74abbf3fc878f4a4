#pragma once

#include "core/anim/expression.h"

struct VN_Expression;

// 1 closed with OK, *expression then new; mode 0 passes null
int VN_expressDialogBox(VN_ExprDialogMode mode, VN_Expression **expression);
int vn_expressQueryBox(char **condition); // of a query; 1 closed with OK, *condition then new and valid
void VN_expressOnFcurves();               // command: samples a formula into the selected f-curves
