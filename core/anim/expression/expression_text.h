#pragma once

#include <string>

#include "core/anim/expression.h"

// Formulas as text. Some functions of expression.h return the same texts as new memory

// ownValue: written in place of the parameter that the formula drives; empty: its own text
std::string vn_expText(const VN_Expression *expression, const expr_node *node, VN_ArgType args,
                       VN_ExprVarType vars = VN_EXPRVAR_NAME, const std::string &ownValue = "");
std::string vn_expParameterText(const VN_ExpArgNode *arg, __VN_Elem *elem = nullptr);
