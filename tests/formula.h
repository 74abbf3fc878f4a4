#pragma once

#include <gtest/gtest.h>

#include <string>

#include "core/anim/expression.h"

// Gives the current scene a formula, such as "ball.etrny += 3".
inline void addFormula(const std::string &formula)
{
    VN_Expression *expression = nullptr;
    VN_genCusExprParsingTree(formula.c_str(), nullptr, 0, &expression, 1, nullptr);
    ASSERT_TRUE(VN_edElementSetExpression(expression, nullptr, -1))
        << formula << ": " << VN_expGetParsingErrorMsg();
}
