/*
 * Builds a scene with two models and gives tests the means to parse, evaluate and install formulas
 * in it. A formula goes one of two ways: value() parses it, evaluates it at the current frame and
 * frees it, while drive() parses it and hands it to the scene, where showFrame() then evaluates
 * it. Both ways go through parse(), and both depend on the global current frame, which is put back
 * to 1 after each test.
 */
#pragma once

#include <math.h>

#include "core/anim/expression.h"
#include "core/anim/expression_parse.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/updlist.h"
#include "core/database/playctrl.h"
#include "core/matter/light.h"
#include "tests/anim/animated_scene.h"

// A scene with models that formulas refer to
class ExpressionTest : public AnimatedScene
{
  protected:
    void SetUp() override
    {
        AnimatedScene::SetUp();
        ball = addModel("ball");
        wheel = addModel("wheel");
    }

    // Expressions are removed while the scene's chapters still exist, and the camera and lamp are
    // freed only after the scene that refers to them. A test may leave its formulas installed.
    void TearDown() override
    {
        VN_frameCurrent = 1;
        for (const VN_ChapKind kind : {VN_CHAP_MODELS, VN_CHAP_CAMERAS, VN_CHAP_LIGHTS})
            for (int i = 0; i < dict->chapters[chapter(kind)].nbElems; ++i)
                VN_edRemoveElemExpressions(dict, elem(kind, i), chapter(kind), i);
        EXPECT_EQ("", names(VN_CHAP_EXPRESSIONS)) << "the chapter goes with the last expression";
        AnimatedScene::TearDown();
        if (camera) {
            cameraFree(camera);
            disposeCamera(&camera);
        }
        VN_lightDispose(lamp);
    }

    // The caller disposes of the expression. Null: the formula isn't valid.
    static VN_Expression *parse(const std::string &formula, std::vector<VN_ExpVarDef> vars = {},
                                bool validate = true)
    {
        const int count = int(vars.size());
        // A result other than zero means that the formula is refused. Both calls must get the same
        // variables and the same validate flag.
        if (VN_validCustomExpress(formula.c_str(), vars.data(), count, nullptr, validate))
            return nullptr;
        VN_Expression *expression = nullptr;
        VN_genCusExprParsingTree(formula.c_str(), vars.data(), count, &expression, validate, nullptr);
        return expression;
    }

    static void dispose(VN_Expression *expression)
    {
        VN_expressDataDispose(expression);
        ::free(expression);
    }

    // The value of a formula without target
    static float value(const std::string &formula, std::vector<VN_ExpVarDef> vars = {},
                       VN_exprErrors *error = nullptr)
    {
        VN_Expression *expression = parse("= " + formula, std::move(vars));
        if (!expression)
            return NAN;
        VN_ExprRelData *data = vn_exprInitRelData(expression, /*noTarget=*/1);
        // NAN compares unequal to everything, itself included, so a formula that yields no value
        // can't pass a test by chance.
        float result = NAN;
        VN_exprErrors errors;
        VN_expressionEvaluate(expression, data, VN_frameCurrent - VN_frameStart, VN_frameCurrent,
                              VN_frameToSec(VN_frameCurrent), &result, error ? error : &errors);
        // The data was made from the expression, so it goes first.
        VN_exprRelDataDispose(data);
        dispose(expression);
        return result;
    }

    // Installs a formula and returns its relation, the last one of the target element. Null: refused.
    VN_ARelation *drive(const std::string &formula, std::vector<VN_ExpVarDef> vars = {})
    {
        VN_Expression *expression = parse(formula, std::move(vars));
        EXPECT_TRUE(expression) << formula << ": " << VN_expGetParsingErrorMsg();
        for (__VN_Model *model : models)
            VN_elemdictResetCurrFlag(vn_elementOf(model), VN_REL_EXPRESSION_LINK);
        // Once it is installed, the expression belongs to the scene and must not be disposed of by
        // the test.
        return expression ? VN_edElementSetExpression(expression, nullptr, -1) : nullptr;
    }

    // Keeps the global frame and the time that the update gets in step. Frame 30 is second 1 in
    // these scenes.
    void showFrame(int frame)
    {
        VN_frameCurrent = frame;
        VN_sceneUpdateItems(VN_frameToSec(frame));
    }

    __VN_Model *ball = nullptr, *wheel = nullptr;
    VN_Camera *camera = nullptr; // freed with the scene, like the lamp
    light *lamp = nullptr;
};

// Copies no text: both strings must live as long as the definition is used.
inline VN_ExpVarDef variable(const char *name, const char *text)
{
    return {const_cast<char *>(name), const_cast<char *>(text)};
}
