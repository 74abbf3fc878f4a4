#pragma once

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "core/anim/expression.h"
#include "core/anim/expression_parse.h"

// Gives the current scene a formula, such as "ball.etrny += 3".
inline void addFormula(const std::string &formula, std::vector<VN_ExpVarDef> vars = {})
{
    VN_Expression *expression = nullptr;
    VN_genCusExprParsingTree(formula.c_str(), vars.data(), int(vars.size()), &expression,
                             /*elementsMustExist=*/1, /*argNames=*/nullptr);
    ASSERT_TRUE(VN_edElementSetExpression(expression, /*name=*/nullptr, /*index=*/-1))
        << formula << ": " << VN_expGetParsingErrorMsg();
}
