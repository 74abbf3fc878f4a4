/*
 * Checks custom formulas from their text to their value. The text tests hand formulas to the
 * validator or parser and compare the place and message of an error, the printed form or the nodes
 * of the tree; the value tests evaluate formulas against the fixture's ball and wheel. Both suite
 * names are aliases of one fixture class, so they share its helpers and scene. Current frame,
 * frame fraction and query mode are globals that influence parsing or evaluation, so they must be
 * set before the call.
 */
#include "core/database/shown_moment.h"
#include "tests/anim/expression_fixture.h"

#include <math.h>

#include "core/database/elemdict/elemname.h"
#include "core/matter/render/rencontrol.h"

using ExpressionText = ExpressionTest;
using ExpressionValue = ExpressionTest;

// --- text

TEST_F(ExpressionText, IsRefusedWithAReasonAndAPlace)
{
    // A location is the rest of the formula from the place of the error on, not just the wrong
    // word: in "= 1 = 2" the second equals sign is refused, which gives "= 2". If the text ends
    // too early, the place is at its last piece, so "= (2" gives "2".
    const struct {
        const char *formula, *message, *location;
    } cases[] = {
        {"", "syntax error", ""},
        {"ball.etrnx", "syntax error", "x"},
        {"2 + 3", "syntax error", "2 + 3"},
        {"= ", "syntax error", "= "},
        {"= 2 +", "syntax error", "+"},
        {"= (2", "syntax error", "2"},
        {"= 2 3", "syntax error", "3"},
        {"= 1 = 2", "syntax error", "= 2"},
        {"= \"two words\"", "syntax error", "\"two words\""},
        {"= sin()", "syntax error", ")"},
        {"= randBool(-3)", "syntax error", "3)"},
        {"= RAND(,1,2.5)", "syntax error", ")"},
        {"= wheel-rotz-1.5", "Unknown element", "wheel-rotz-1.5"},
        {"bell.etrnx = 1", "Unknown element", "bell.etrnx = 1"},
        {"ball.left = 1", "Unknown parameter", "left = 1"},
        {"ball._x = 1", "Unknown parameter", "_x = 1"},
        {"ball.etrnx = wheel.", "A function curve must be specified", "wheel."},
        {"MESH ball.etrnx = 1", "Invalid Chapter Id", "MESH ball.etrnx = 1"},
        {"MAT ball.G.etrnx = 1", ".G or .L not allowed for this type of element.", "ball.G.etrnx = 1"},
        {"ball.G.nvisib = 1", ".G or .L not allowed for the given parameter.", "nvisib = 1"},
        {"= 2 * B", "Variable not defined or empty", "B"},
        {"= sin + 1", "Incomplete function. Argument(s) missing.", "sin + 1"},
        {"= sine(1)", "Unknown function", "sine(1)"},
        {"= 3 * pow(2)", "The number of arguments doesn't match.", "pow(2)"},
        {"= sinus(10)", "The number of arguments doesn't match.", "sinus(10)"},
        {"= 2 * CHN glove.thumb", "No such driver name or dof name", "glove.thumb"},
    };
    for (const auto &c : cases) {
        // No variables are passed, which is why the row with B finds it undefined. The rows with
        // unknown elements count on elementsMustExist being set.
        const char *location = VN_validCustomExpress(c.formula, nullptr, 0, nullptr, /*elementsMustExist=*/1);
        EXPECT_STREQ(c.location, location) << c.formula;
        EXPECT_STREQ(c.message, VN_expGetParsingErrorMsg()) << c.formula;
    }
}

// The formula "= A" is correct in itself, so each error here comes from the variables. A blank
// variable is an error only if it is used: in the first row the blank B is passed over and C, at
// index 2, is reported, while in the last row A is blank and needed.
TEST_F(ExpressionText, TellsWhichVariableIsWrong)
{
    const struct {
        std::vector<VN_ExpVarDef> vars;
        // Index of the variable at fault, counted from 0, or -1 if the error belongs to the
        // formula instead.
        int failed;
        const char *message;
    } cases[] = {
        {{variable("A", "1"), variable("B", " "), variable("C", "2 *")}, 2, "syntax error"},
        {{variable("A", "1"), variable("B", "A")}, 1, "Cannot use a variable within a variable."},
        {{variable("A", "1"), variable("two words", "1")},
         1,
         "syntax error"}, // files couldn't hold these names
        {{variable("A", "1"), variable("returned", "1")}, 1, "syntax error"},
        {{variable("A", " ")}, -1, "Variable not defined or empty"},
    };
    for (const auto &c : cases) {
        // Neither an index nor -1, so a call that doesn't set the result is noticed.
        int failed = -2;
        const char *location = VN_validCustomExpress("= A", const_cast<VN_ExpVarDef *>(c.vars.data()),
                                                     int(c.vars.size()), &failed, /*elementsMustExist=*/1);
        // An error in a variable must point into that variable's own text, not into the formula.
        // For -1, text is the location itself, so that the check below only asks for a place that
        // isn't null.
        const char *text = c.failed < 0 ? location : c.vars[c.failed].text;
        // The end of the text counts as a valid place, as an error can be found where the text
        // stops.
        EXPECT_TRUE(location && location >= text && location <= text + strlen(text));
        EXPECT_EQ(c.failed, failed);
        EXPECT_STREQ(c.message, VN_expGetParsingErrorMsg());
    }
}

// Formulas come from files. Without a limit, a deeply nested formula would overflow the stack.
TEST_F(ExpressionText, HasADepthThatIsSafe)
{
    // A count of 0 gives an empty text.
    const auto repeated = [](const char *piece, int count) {
        std::string text;
        while (count-- > 0)
            text += piece;
        return text;
    };
    // The parentheses are never closed, yet the expected message isn't "syntax error": the limit
    // has to be reached long before the end of the text is. "1+" opens nothing, but a sum of
    // 200000 terms gives a tree of that depth.
    for (const char *piece : {"(", "-", "1+", "sin(", "(1+", "!"}) {
        // The formula is a temporary string that lives until the end of this statement, so the
        // returned place is only tested for null and not kept.
        EXPECT_TRUE(VN_validCustomExpress(("= " + repeated(piece, 200000) + "1").c_str(), nullptr, 0, nullptr,
                                          /*elementsMustExist=*/1));
        EXPECT_STREQ("yacc stack overflow", VN_expGetParsingErrorMsg()) << piece;
    }

    // Each pair of parentheses holds a long sum: the tree is much deeper than the parser's stack.
    std::string nested = repeated("(", 400) + "1";
    // Each turn adds 400 additions and closes one parenthesis. In the end 160000 additions lie
    // within each other, although no more than 400 parentheses are open at once.
    for (int i = 0; i < 400; ++i)
        nested += repeated("+1", 400) + ")";
    EXPECT_TRUE(VN_validCustomExpress(("= " + nested).c_str(), nullptr, 0, nullptr, /*elementsMustExist=*/1));

    // The limit must leave room for long sums: 900 times "1+" and a last 1 make 901.
    EXPECT_EQ(901, value(repeated("1+", 900) + "1"));
    EXPECT_TRUE(VN_validCustomExpress(("= " + std::string(200, 'a') + ".x").c_str(), nullptr, 0, nullptr,
                                      /*elementsMustExist=*/1));
    EXPECT_STREQ("syntax error", VN_expGetParsingErrorMsg());
}

// A formula is printed with a blank after each word. Parsed and printed again, the text stays the same.
TEST_F(ExpressionText, ComesBack)
{
    // Printing settles on one spelling: MOD and .L are dropped, .g becomes .G, and 007 becomes 7.
    // It can also lose digits, as 0.0000001 becomes 0.0, so it is the text that has to stay the
    // same and not the exact number.
    const struct {
        const char *formula, *printed;
    } cases[] = {
        {"ball.etrnx=2*(wheel.rotz+.5)", "ball.etrnx = 2 * ( wheel.rotz + 0.5 )"},
        {"MOD ball.g.rotx += -(3) - -4", "ball.G.rotx += -( 3 ) - -4"},
        {"ball.L.rotx = wheel.G.rotx", "ball.rotx = wheel.G.rotx"},
        {"= 2.50 + 0.0000001 + 1.5e3 + 007", "= 2.5 + 0.0 + 1500.0 + 7"},
        {"= pow(2,3) + av(1,2,3)", "= pow( 2, 3 ) + av( 1, 2, 3 )"},
        {"= RAND(5,-1,10) + rand_0_1() + randBool(-)", "= RAND( 5, -1, 10 ) + rand_0_1(   ) + randBool(   )"},
        {"= !Fc == T && PI >= E || MESH != ALL", "= !Fc == T && PI >= E || MESH != ALL"},
        {"= \"b-1.x\" LIKE \"b\"", "= \"b-1.x\" LIKE \"b\""},
        {"= has_relation(ball., ModelPath, FORWARD)", "= has_relation( ball., ModelPath, FORWARD )"},
    };
    for (const auto &c : cases) {
        std::string formula = c.formula;
        // The first pass turns the formula into its printed form, the second one starts from that
        // form and must not change it any more.
        for (int pass = 0; pass < 2; ++pass) {
            VN_Expression *expression = parse(formula);
            ASSERT_TRUE(expression) << formula << ": " << VN_expGetParsingErrorMsg();
            // The original is disposed of before the copy is printed, so a copy that shared nodes
            // or arguments with it would fail here.
            VN_Expression *copy = VN_expDataCopy(expression);
            dispose(expression);
            char *text = VN_getExprNodeFormat(copy, copy->root, VN_ARGTYPE_ELEMENT, VN_EXPRVAR_NAME);
            EXPECT_STREQ(c.printed, text);
            // The text belongs to the caller and is freed next, so it is copied first as the input
            // of the second pass.
            formula = text;
            ::free(text);
            dispose(copy);
        }
    }
}

// Elements with the same name differ by their prefix, or by having none. This holds when the text is parsed again.
TEST_F(ExpressionText, NamesEachElementForItself)
{
    // The text is prefix, dash and name. As a name can hold a dash itself, "own-arm-left" has to
    // be split after "own", while "arm-left" is a name without a prefix.
    const struct {
        const char *prefix, *name, *text;
    } elements[] = {{"sample", "cup", "sample-cup"},
                    {nullptr, "cup", "cup"},
                    {nullptr, "arm-left", "arm-left"},
                    {"own", "arm-left", "own-arm-left"},
                    {nullptr, "W\xc3\xbcrfel", "W\xc3\xbcrfel"},
                    {"old", "lid", "old-lid"}};
    std::vector<int> indexes;
    for (const auto &[prefix, name, text] : elements) {
        __VN_Elem *added = vn_elementOf(addModel("new"));
        VN_elemdictChangeName(dict, chapter(VN_CHAP_MODELS), added, prefix, name);
        // The parsed tree refers to an element by this index. The vector runs parallel to the
        // table, so indexes[i] belongs to elements[i].
        indexes.push_back(added->index);
    }
    // Returns the index of the element that the formula assigns to and stores the printed formula
    // in text. If the formula can't be parsed, it returns -1 and leaves text as it was.
    const auto targetOf = [](const std::string &formula, std::string *text) {
        VN_Expression *expression = parse(formula);
        if (!expression)
            return -1;
        // The root is the assignment and its left child the leaf of the target. The index must be
        // read before the expression is disposed of.
        const int index = expression->root->left->leaf->data.arg->elemIndex;
        char *printed =
            VN_getExprNodeFormat(expression, expression->root, VN_ARGTYPE_ELEMENT, VN_EXPRVAR_NAME);
        *text = printed;
        ::free(printed);
        dispose(expression);
        return index;
    };
    for (size_t i = 0; i < indexes.size(); ++i) {
        const std::string formula = elements[i].text + std::string(".etrnx = 1");
        std::string printed;
        EXPECT_EQ(indexes[i], targetOf(formula, &printed)) << formula;
        EXPECT_EQ(formula, printed);
    }
    std::string printed;
    // No element is called "lid" without a prefix, so the name falls back to "old-lid", the last
    // one in the table.
    EXPECT_EQ(indexes[5], targetOf("lid.etrnx = 1", &printed)) << "there is no other one";
}

// A connection is simple if it can be written as scale * channel + offset. The row with -( 3 ) and
// !0 shows that constant parts are worked out first: !0 is 1, so the offset is -1 and the scale is
// -3.
TEST_F(ExpressionText, TellsASimpleConnection)
{
    const struct {
        const char *source;
        int simple;
        float scale, offset;
    } cases[] = {
        {"2 * wheel.rotz + 5", 1, 2, 5},
        {"5 - wheel.rotz", 1, -1, 5},
        {"wheel.rotz - 5", 1, 1, -5},
        {"wheel.rotz", 1, 1, 0},
        {"wheel.rotz * -( 3 ) - !0", 1, -3, -1},
        {"wheel.rotz * wheel.rotx", 0, 0, 0},
    };
    for (const auto &c : cases) {
        VN_Expression *expression = parse(std::string("ball.etrnx = ") + c.source);
        // Both are read only if the connection is simple. The zeros in the row with two channels
        // are therefore not compared.
        float scale, offset;
        expr_node *source = nullptr;
        EXPECT_EQ(c.simple, VN_checkExprScalingOffsetOnly(expression, &scale, &offset, &source)) << c.source;
        if (c.simple) {
            EXPECT_EQ(c.scale, scale) << c.source;
            EXPECT_EQ(c.offset, offset) << c.source;
            EXPECT_EQ(VN_EXPNOP_ARG, source->leaf->kind) << c.source;
        }
        dispose(expression);
    }
}

// --- values

TEST_F(ExpressionValue, FollowsFromTheFormula)
{
    // Many rows depend on this frame. T is 12 / 30 = 0.4, and ease_in from 10 to 20 is (12 - 10) /
    // 10 = 0.2, or 3 * 0.04 - 2 * 0.008 = 0.104 with the spline. For sinus with a period of 16
    // frames, 12 is three quarters of a wave, hence -3.
    VN_frameCurrent = 12;
    // The % operator cuts its operands to integers, so 7 % 2.5 is 7 % 2 = 1. The rows with log,
    // sqrt and pow outside their domain add up to 0, which an infinity or NaN would spoil. In the
    // cond row, 1.7 selects 5 and 2 selects 7, which gives 5 * 10 + 7 = 57.
    const struct {
        const char *formula;
        double value;
    } cases[] = {
        {"2 + 3 * 4 - 10 / 4", 11.5},
        {"8 - 4 - 2", 2}, // evaluated from the left
        {"1 + 2 < 4 && 2 > 3 || 1 == 1", 1},
        {"!1 == 0", 1},
        {"7 % 2.5", 1},
        {"-7 % 2", -1},
        {"(0 - 2147483648.0) % -1", 0}, // would overflow in an integer division
        {"99999999999 % 10", 7},        // the operand is limited to the largest integer
        {"Fc + Fe - Fs", 111},
        {"T", 0.4},
        {"\"gear\" LIKE \"ear\"", 1},
        {"\"B\" < \"a\"", 1},
        {"\"B\" == 0", 0},
        {"ALL < MESH", 1},
        {"MESH != PATCH", 1},
        {"sin(90) + cos(180)", 0},
        {"log(0) + log(0.00000001) + sqrt(-4)", 0},
        {"pow(-8, 1/3) + pow(0, -1)", 0},
        {"pow(-2, 3) + pow(0, 0)", -7},
        {"MIN(3, 2) + MAX(-1, -2)", 1},
        {"av(1, 2, 6)", 3},
        {"cond(1.7, 5, 7) * 10 + cond(2, 5, 7)", 57},
        {"fmod(7.5, 2) + fmod(-7.5, 2) + fmod(1, 0)", 0},
        {"ease_in(10, 20, LinearInterp)", 0.2},
        {"ease_in(10, 20, SplineInterp)", 0.104},
        {"ease_out(10, 20, LinearInterp)", 0.8},
        {"ease_in(20, 10, 1) + ease_out(20, 10, 1)", 2},
        {"sinus(16, 3, 0)", -3},
        {"sinus(16, 3)", -3},
        {"sinus(0, 3, 0)", 0},
        {"oscil(10, 20, 48, 48, 1, 0, 10, 1)", 2}, // a quarter of the amplitude, at the top of the wave
        {"oscil(10, 10, 4, 4, 1, 1, 1, 1)", 0},
        {"noise(0.3, 0.2, 0.1) - noise(0.3, 0.2, 0.1)", 0},
        {"noise(0.3, 0.2, 0.1)", 0.559597},
    };
    for (const auto &c : cases)
        EXPECT_NEAR(c.value, value(c.formula), 1e-5) << c.formula;
}

// A division by zero gives its left operand and sets an error. "5 % 0.5" is one too, as 0.5 is cut
// to 0. && and || skip their right side once the left one decides, so no error arises there; in "0
// || 1 / 0" the right side is evaluated and its 1 counts as true.
TEST_F(ExpressionValue, DivisionByZeroIsTold)
{
    const struct {
        const char *formula;
        float value;
        VN_exprErrors error;
    } cases[] = {
        {"3 / 0", 3, VN_EXPRERR_DIVISION},      {"5 % 0.5", 5, VN_EXPRERR_DIVISION},
        {"0 && 1 / 0", 0, VN_EXPRERR_NONE},     {"1 || 1 / 0", 1, VN_EXPRERR_NONE},
        {"0 || 1 / 0", 1, VN_EXPRERR_DIVISION},
    };
    for (const auto &c : cases) {
        // Has no initial value, so the evaluation must also set it when nothing goes wrong.
        VN_exprErrors error;
        EXPECT_EQ(c.value, value(c.formula, {}, &error)) << c.formula;
        EXPECT_EQ(c.error, error) << c.formula;
    }
}

TEST_F(ExpressionValue, OfAVariableCountsWhereverItStands)
{
    // A variable counts as one value and isn't pasted in as text: (2 + 3) * (2 + 3) + 1 is 26,
    // while pasting would give 2 + 3 * 2 + 3 + 1 = 12.
    EXPECT_EQ(26, value("A * A + B", {variable("A", "2 + 3"), variable("B", "1")}));
    EXPECT_EQ(6, value("sin(0) + A + (A - av(A, A)) + A", {variable("A", "MAX(1, 3)")}));
}

// The same seed always gives the same values, whatever the order in which frames are evaluated.
TEST_F(ExpressionValue, RandomsKeepToTheirSeed)
{
    // Frames count from the start of the animation here, so 0 is the first one. The current frame
    // stays changed after the call.
    const auto at = [](int frame, const char *formula) {
        VN_frameCurrent = VN_frameStart + frame;
        return value(formula);
    };
    // The fractions are multiplied by 32767 and rounded, so that whole numbers can be compared
    // without a tolerance.
    const int first[] = {19564, 9806, 10868};
    for (const int frame : {2, 0, 1})
        EXPECT_EQ(first[frame], lround(at(frame, "rand_0_1(7)") * 32767)) << frame;
    EXPECT_EQ(at(100000, "RAND(7, 5.0, 6.0)"), at(100000, "RAND(7, 5.0, 6.0)"));

    // The seed may be left out, as in "RAND(, -2, 3)". Whole limits must give whole numbers, and
    // both limits may occur.
    for (int i = 0; i < 100; ++i) {
        const float number = at(i, "RAND(, -2, 3)"), flag = at(i, "randBool(3)");
        EXPECT_TRUE(number >= -2 && number <= 3 && number == rintf(number)) << number;
        EXPECT_TRUE(flag == 0 || flag == 1) << flag;
    }
}

TEST_F(ExpressionValue, ReadsElementsAndTheirCurves)
{
    // The curve turns the wheel by 90 degrees in one second, which is 30 frames: time 0.5 gives 45
    // and frame 30 gives 90. at_frame gives 0 for a product or for a channel without a curve.
    animate(wheel, VN_FCV_MODEL_ROTATION_Z, {{0, 0}, {1, 90}});
    // Global and local positions are set apart from each other, so that mixing them up shows:
    // ball.etrny is 8 and ball.G.etrny is 4. ctr_dist uses the global ones, with sides 3 and 4 and
    // thus a distance of 5.
    wheel->gtrs = {3, 0, 0};
    ball->gtrs = {0, 4, 0};
    ball->trans = {7, 8, 9};
    // Angles are stored in radians, but formulas read them in degrees.
    ball->vrot.x = float(M_PI / 6);
    const struct {
        const char *formula;
        float value;
    } cases[] = {
        {"ball.etrny", 8},
        {"ball.rotx", 30},
        {"ball.G.etrny", 4},
        {"ctr_dist(ball., wheel.)", 5},
        {"ctr_dist(ball., 3)", 0},
        {"at_time(0.5, wheel.rotz)", 45},
        {"at_frame(30, wheel.rotz)", 90},
        {"at_frame(30, 2 * wheel.rotz)", 0},
        {"at_frame(30, ball.rotz)", 0},
        {"has_relation(wheel., ModelRotation, FORWARD)", 1},
        {"has_relation(wheel., AnyFcurve, FORWARD)", 1},
        {"has_relation(ball., AnyFcurve, FORWARD)", 0},
        {"has_relation(ball., ControlVertices, FORWARD)", 1},
    };
    for (const auto &c : cases)
        EXPECT_NEAR(c.value, value(c.formula), 1e-4) << c.formula;
}

TEST_F(ExpressionValue, OfAnEarlierFrameGoesOnBetweenFrames)
{
    animate(wheel, VN_FCV_MODEL_ROTATION_Z, {{0, 0}, {1, 90}});
    // The wheel turns 3 degrees a frame, so frame 20.25 gives 60.75 and frame 20 gives 60. The
    // frame asked for counts as it is; this fraction must not be added to it.
    VN_framePart = 0.25f;
    EXPECT_NEAR(60.75f, value("at_frame(20.25, wheel.rotz)"), 1e-3);
    EXPECT_NEAR(60, value("at_frame(20, wheel.rotz)"), 1e-3) << "always the same frame";
    // The fraction is global and would shift the values in later tests.
    VN_framePart = 0;
}

// Else a model that is tied to another one on a path would have no motion blur.
TEST_F(ExpressionValue, OfAPathGoesOnBetweenFrames)
{
    animate(wheel, VN_FCV_MODEL_PATH, {{0, 0}, {1, 30}});
    VN_frameCurrent = 10;
    EXPECT_NEAR(10, value("wheel.mdpath"), 1e-3);
    // The path value grows by 1 a frame. A channel read at the current time has to include the
    // fraction, so 10 becomes 10.25.
    VN_framePart = 0.25f;
    EXPECT_NEAR(10.25f, value("wheel.mdpath"), 1e-3);
    VN_framePart = 0;
}

// A dash can also be part of an element's name, so the parser has to find out where a name begins:
// "9-ball.etrnx" is 9 - 7 = 2 as long as no element is called "9-ball". In the last row ctr_dist
// is 0, because only the local positions are set here.
TEST_F(ExpressionValue, ADifferenceNeedsNoBlanks)
{
    ball->trans = {7, 2, 0};
    wheel->trans = {1, 0, 0};
    const struct {
        const char *formula;
        float value;
    } cases[] = {
        {"ball.etrnx-ball.etrny", 5}, {"9-ball.etrnx", 2},   {"9.5-ball.etrnx-wheel.etrnx", 1.5f},
        {"A-ball.etrnx-2", 1},        {"2*ball.etrnx-5", 9}, {"ctr_dist(ball.,wheel.)-ball.etrny", -2}};
    for (const auto &[formula, expected] : cases)
        EXPECT_NEAR(expected, value(formula, {variable("A", "10")}), 1e-4) << formula;

    // Now the wheel is called "9-ball", and the same text reads its etrnx, 1, instead of the
    // difference 2.
    VN_elemdictChangeName(dict, chapter(VN_CHAP_MODELS), vn_elementOf(wheel), "9", "ball");
    EXPECT_EQ(1, value("9-ball.etrnx")) << "an element of that name comes first";
}

TEST_F(ExpressionValue, ReadsWhatTheSceneIsSetTo)
{
    // The scene element has no data of its own; the value is read from the global default control,
    // which is put back below.
    add(VN_CHAP_SCENES, "set", nullptr);
    const float former = VN_defaultControl.fade.fdstrt;
    VN_defaultControl.fade.fdstrt = 12;
    EXPECT_EQ(12, value("SCENE set.fdstrt"));
    VN_defaultControl.fade.fdstrt = former;
}

// In queries, formulas can compare any attribute of an element, also texts and types.
TEST_F(ExpressionValue, InAQueryIsAnyAttribute)
{
    // Must be set before parsing, since it decides which words are accepted.
    VN_queryMode = 1;
    EXPECT_EQ(1, value("ball.mdltyp == NULLM"));
    EXPECT_EQ(0, value("ball.mdltyp == MESH"));
    EXPECT_EQ(1, value("ball.name LIKE \"al\""));
    VN_Expression *query = parse("= this.etrnx > 1");
    // Without a target, the comparison is the right child of the root, and this.etrnx is the left
    // child of the comparison.
    EXPECT_TRUE(query->root->right->left->leaf->data.arg->isThis);
    dispose(query);
    // Besides protecting later tests, this is needed for the check below: outside a query the same
    // text must be refused.
    VN_queryMode = 0;
    EXPECT_EQ(nullptr, parse("= this.etrnx > 1"));
}
