#include "core/anim/expression.h"

#include "core/anim/expression_parse.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/updlist.h"
#include "core/database/playctrl.h"
#include "tests/anim/animated_scene.h"

class Expressions : public AnimatedScene
{
  protected:
    void SetUp() override
    {
        AnimatedScene::SetUp();
        ball = addModel("ball");
        wheel = addModel("wheel");
    }

    __VN_Model *ball, *wheel;
};

TEST_F(Expressions, Try)
{
    for (const char *text :
         {"ball.etrnx = 2 * wheel.rotz + 1", "ball.etrnx", "ball.etrnx = ", "= 5", "ball.etrnx = ((5",
          "ball.foo = 2", "bell.etrnx = 2", "ball.etrnx = A", "ball.etrnx = sin", "ball.etrnx = sin()",
          "ball.etrnx = sin(1,2)", "ball.G.etrnx += RAND(5, -1.5, 2.0) - -(3)",
          "ball.etrnx = ctr_dist(ball., wheel.)", "ball.etrnx = wheel.", "CAM ball.fov = 2"}) {
        int failed;
        const char *place = VN_validCustomExpress(text, nullptr, 0, &failed, 1);
        printf("%-45s %s %s\n", text, place ? place : "ok", VN_expGetParsingErrorMsg());
        if (place)
            continue;
        VN_Expression *expression;
        VN_genCusExprParsingTree(text, nullptr, 0, &expression, 1, nullptr);
        VN_expPrint(expression);
        VN_expressionWrite(stdout, expression);
        VN_expressDataDispose(expression);
        ::free(expression);
    }
    VN_Expression *expression;
    VN_genCusExprParsingTree("ball.etrnx = 2 * wheel.rotz + 1", nullptr, 0, &expression, 1, nullptr);
    char *name = nullptr;
    EXPECT_TRUE(VN_edElementSetExpression(expression, &name, -1));
    printf("%s\n", name);
    ::free(name);
    animate(wheel, VN_FCV_MODEL_ROTATION_Z, {{0, 0}, {1, 90}});
    VN_sceneUpdateItems(0.5, 1, nullptr, 0);
    EXPECT_FLOAT_EQ(91, ball->trans.x);
    EXPECT_FLOAT_EQ(91, ball->gtrs.x);
    VN_updlistDump(dict, &VN_RD, &dict->updList, 1);
    VN_edRemoveElemExpressions(dict, elemOf(ball), chapter(VN_CHAP_MODELS), elemOf(ball)->index);
}
