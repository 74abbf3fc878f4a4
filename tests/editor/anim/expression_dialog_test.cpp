/*
 * Runs the expression dialog with scripted typing and button presses, then checks what it showed
 * and what it did to the scene. A script gives one list of actions for each dialog box that opens,
 * and user.seen records the fields as they stood just before each action, so the effect of action
 * n is read at index n + 1. The fixture's edit() selects a model, runs a script for a single box
 * and wraps it in one undo command. Tests that open a picker or browser on top fill user.dialogs
 * themselves. Installed formulas are proved by calling at(1) and reading the driven coordinate.
 */
#include "core/anim/access_info.h"
#include "core/anim/expression.h"
#include "core/anim/fcurve_types.h"
#include "core/database/dbdir.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/history.h"
#include "core/model/model_types.h"
#include "core/model/parenting.h"
#include "core/system/status.h"
#include "core/system/status_log.h"
#include "dialogs/database_browser.h"
#include "dialogs/expression.h"
#include "dialogs/parameter_picker.h"
#include "editor/anim/expression.h"
#include "tests/anim/item_scene.h"
#include "tests/editor/dialog_user.h"
#include "tests/formula.h"

using namespace dialogs;

namespace
{
using enum dialogs::expression::Item;

// Fixture with two models, so that a formula on one can read or drive the other. ballX and wheelY
// are the full parameter names as typed into the dialog: the element's name, a dot and the curve
// name, with "etrny" as the curve part of wheelY.
struct ExpressionDialog : ItemScene {
    void SetUp() override
    {
        ItemScene::SetUp();
        // Empties the undo history once the scene is built, so that an undo in a test reaches that
        // test's own commands and not the setup.
        VN_historyDispose();
        ball = shown("ball");
        wheel = shown("wheel");
        const auto parameter = [this](__VN_Model *model, int fcvType) {
            return vn_elementOf(model)->listNode->name + std::string(".") + VN_fcvGetNameFromType(fcvType);
        };
        ballX = parameter(ball, VN_FCV_MODEL_TRANSLATION_X);
        wheelY = parameter(wheel, VN_FCV_MODEL_TRANSLATION_Y);
        user.begin();
    }
    void TearDown() override
    {
        user.end();
        VN_historyDispose();
        // The tests leave formulas on either model, so both are cleared, and this happens while
        // the models still exist, before the base class tears down the scene.
        for (__VN_Model *model : {ball, wheel})
            VN_edRemoveElemExpressions(dict, vn_elementOf(model), chapter(VN_CHAP_MODELS),
                                       vn_elementOf(model)->index);
        ItemScene::TearDown();
    }
    // Opens the dialog for the expressions of a model and runs these actions.
    bool edit(__VN_Model *model, const std::deque<DialogUser::Action> &actions)
    {
        // The dialog is opened for an element but gets no element as argument. It works on the
        // selection, so the model must be the sole selected node.
        VN_graflistUnselectAll(list);
        VN_selectGrafnode(list, nodeOf(model), VN_ONLY_NODE);
        // Without this, index 0 would still be the first step of an earlier edit().
        user.seen.clear();
        user.dialogs = {actions};
        // The command encloses the whole dialog, so several changes inside it are undone together,
        // even when it ends with Cancel.
        vn_historyBeginCommand("Express");
        const bool answer = VN_expressDialogBox(VN_EXPRDIALOG_ELEMENT, nullptr);
        vn_historyEndCommand();
        return answer;
    }
    // Tells whether a relation exists for the parameter. A relation that is switched off still
    // counts.
    bool drives(__VN_Model *model, int fcvType)
    {
        return VN_edExprRelGetFromFcvID(dict, vn_elementOf(model), fcvType) != nullptr;
    }

    __VN_Model *ball = nullptr, *wheel = nullptr;
    DialogUser user;
    std::string ballX, wheelY;
};
} // namespace

TEST_F(ExpressionDialog, InstallsWhatIsTyped)
{
    EXPECT_TRUE(edit(wheel, {{CHECK, -1, ballX + " +", FORMULA},
                             DialogUser::typedThen(TARGET, wheelY, CHECK),
                             {CHECK, -1, ballX + " * A", FORMULA},
                             DialogUser::typedThen(VARIABLES, "3", OK)}));
    // A new formula starts with the element's name and the dot already in the target, so the
    // expected text is wheelY cut off behind its dot.
    EXPECT_EQ(user.seen.at(0)[TARGET], wheelY.substr(0, wheelY.find('.') + 1));
    EXPECT_EQ(user.seen.at(0)[COUNTER], "1 of 1");
    // The first check had an unfinished formula ending in "+", so a message must be there at the
    // second step.
    EXPECT_NE(user.seen.at(1)[MESSAGE], "");
    ASSERT_TRUE(drives(wheel, VN_FCV_MODEL_TRANSLATION_Y));
    // The formula multiplies ball's x by A, and the variables field gave A the value 3, hence 2 *
    // 3 = 6.
    ball->trans.x = 2;
    at(1);
    EXPECT_FLOAT_EQ(wheel->trans.y, 6);

    // To the next expression and back again
    EXPECT_FALSE(edit(wheel, {{NEXT}, {NEXT}, {DELETE}, {CANCEL}}));
    EXPECT_EQ(user.seen.at(0)[FORMULA], ballX + " * A");
    EXPECT_EQ(user.seen.at(0)[VARIABLES], "3");
    EXPECT_EQ(user.seen.at(1)[COUNTER], "2 of 2");
    EXPECT_EQ(user.seen.at(2)[TARGET], wheelY);
    // Delete takes effect at once: the Cancel that follows closes the dialog with false but
    // doesn't bring the formula back.
    EXPECT_FALSE(drives(wheel, VN_FCV_MODEL_TRANSLATION_Y));

    // All changes made in one dialog are one undo step.
    EXPECT_TRUE(VN_historyUndoRedo(VN_UNDO));
    EXPECT_TRUE(drives(wheel, VN_FCV_MODEL_TRANSLATION_Y));
    // The first undo took back the deletion, this one takes back the dialog that installed the
    // formula.
    EXPECT_TRUE(VN_historyUndoRedo(VN_UNDO));
    EXPECT_FALSE(drives(wheel, VN_FCV_MODEL_TRANSLATION_Y));
    // There is no at(1) before this check, so the undo itself must have put the value back from 6
    // to 0.
    EXPECT_FLOAT_EQ(wheel->trans.y, 0);
}

TEST_F(ExpressionDialog, NextGoesOnBehindAFormulaForAnotherElement)
{
    edit(wheel, {DialogUser::typedThen(TARGET, wheelY, CHECK), DialogUser::typedThen(FORMULA, "5", OK)});
    edit(wheel, {{NEXT},
                 DialogUser::typedThen(TARGET, ballX, CHECK),
                 DialogUser::typedThen(FORMULA, "7", NEXT),
                 {CANCEL}});
    EXPECT_TRUE(drives(ball, VN_FCV_MODEL_TRANSLATION_X));
    // The formula just installed belongs to ball, so wheel still has one and the dialog offers an
    // empty second one. The message names ball to show where the formula went.
    EXPECT_EQ(user.seen.at(3)[COUNTER], "2 of 2");
    EXPECT_EQ(user.seen.at(3)[FORMULA], "");
    EXPECT_NE(user.seen.at(3)[MESSAGE].find(vn_elementOf(ball)->listNode->name), std::string::npos);
}

TEST_F(ExpressionDialog, FormulasKeepTheirOrder)
{
    // The field -1 types wherever the cursor is, which in a new formula is behind the element's
    // name in the target.
    edit(wheel, {{CHECK, -1, "etrnx", -1},
                 DialogUser::typedThen(FORMULA, "1", NEXT),
                 {CHECK, -1, "etrny", -1},
                 DialogUser::typedThen(FORMULA, "2", NEXT),
                 {CHECK, -1, "etrnz", -1},
                 DialogUser::typedThen(FORMULA, "3", NEXT),
                 {NEXT},
                 DialogUser::typedThen(FORMULA, "4", NEXT),
                 {CANCEL}});
    std::string shown;
    for (const size_t step : {2, 4, 6, 7, 8})
        shown += user.seen.at(step)[COUNTER] + ": " + user.seen[step][FORMULA] + "|";
    // An empty new formula counts while it is shown, so the total is 4 at step 6 and falls to 3
    // when Next leaves it and wraps to the first. Step 7 then replaces "1" by "4". The next one
    // shown is "2", so the changed formula kept its place and didn't move to the end.
    EXPECT_EQ(shown, "2 of 2: |3 of 3: |4 of 4: |1 of 3: 1|2 of 3: 2|");
}

TEST_F(ExpressionDialog, RefusesACircleAndKeepsWhatWasThere)
{
    edit(wheel, {DialogUser::typedThen(TARGET, wheelY, CHECK), DialogUser::typedThen(FORMULA, ballX, OK)});
    // wheel's y already follows ball's x, so making ball's x follow wheel's y would close the
    // circle. The refused OK leaves the dialog open, which is why the script needs a Cancel.
    EXPECT_FALSE(edit(
        ball,
        {DialogUser::typedThen(TARGET, ballX, CHECK), DialogUser::typedThen(FORMULA, wheelY, OK), {CANCEL}}));
    EXPECT_NE(user.seen.at(2)[MESSAGE].find("depend on itself"), std::string::npos);
    EXPECT_FALSE(drives(ball, VN_FCV_MODEL_TRANSLATION_X));

    edit(ball, {DialogUser::typedThen(TARGET, ballX, CHECK), DialogUser::typedThen(FORMULA, "5", OK)});
    __VN_Model *leg = VN_chainCreate({}, {}),
               *foot = VN_chainAddJoint(leg, /*is3D=*/0, VN_BONE_BY_ANGLES, {}, 4, VN_IKCNS_NONE);
    VN_modelCreateParent(nodeOf(ball), nodeOf(leg), VN_KEEP_SELECTION);
    // Set by hand, so that the checks below notice if a refused formula or an undo disturbs the
    // solved chain.
    foot->invKin->goalState = VN_IKGOAL_SOLVED;
    EXPECT_FALSE(edit(ball, {DialogUser::typedThen(FORMULA, wheelY, OK), {CANCEL}}));
    EXPECT_EQ(foot->invKin->goalState, VN_IKGOAL_SOLVED) << "it stays where it was left";
    at(1);
    // wheel's y copies ball's x, so 5 here shows that ball's formula is still "5" and still
    // evaluated.
    EXPECT_FLOAT_EQ(wheel->trans.y, 5) << "the former formula is back";

    edit(ball, {{DELETE}, {CANCEL}});
    EXPECT_TRUE(VN_historyUndoRedo(VN_UNDO));
    EXPECT_TRUE(drives(ball, VN_FCV_MODEL_TRANSLATION_X));
    EXPECT_EQ(foot->invKin->goalState, VN_IKGOAL_SOLVED) << "so it does when one comes back by undo";
}

TEST_F(ExpressionDialog, TakesAnotherName)
{
    edit(wheel, {DialogUser::typedThen(TARGET, wheelY, CHECK), DialogUser::typedThen(FORMULA, "5", OK)});
    edit(wheel, {DialogUser::typedThen(NAME, "rise", OK)});
    edit(wheel, {{CANCEL}});
    EXPECT_EQ(user.seen.at(0)[NAME], "rise");
    EXPECT_EQ(user.seen.at(0)[FORMULA], "5");

    // The name can't be used for another formula.
    edit(ball, {DialogUser::typedThen(TARGET, ballX, CHECK), DialogUser::typedThen(FORMULA, "7", OK)});
    // Names are proposed per free name: the first formula was renamed to "rise", which left
    // "expr1" free for this one.
    EXPECT_EQ(user.seen.at(0)[NAME], "expr1");
    VN_statusInitPath();
    VN_statusOpenFile();
    // The search below starts at this length, so an earlier message with the same text can't
    // satisfy it.
    const size_t logged = vn_messagesOfRun().size();
    edit(ball, {DialogUser::typedThen(NAME, "rise", OK)});
    vn_statusCloseFile();
    VN_statusDeleteFile();
    EXPECT_NE(vn_messagesOfRun().find("\"rise\" is taken", logged), std::string::npos);
}

// Whichever button would install it, the dialog must stay open and the former formula must stay active.
TEST_F(ExpressionDialog, RefusesWhatIsNoParameter)
{
    edit(wheel, {DialogUser::typedThen(TARGET, wheelY, CHECK), DialogUser::typedThen(FORMULA, "5", OK)});
    for (const int button : {OK, CHECK, PREVIOUS, NEXT}) {
        SCOPED_TRACE(button);
        EXPECT_FALSE(edit(wheel, {DialogUser::typedThen(FORMULA, "7", CHECK),
                                  DialogUser::typedThen(TARGET, "", button),
                                  {CANCEL}}));
        // Three recorded steps mean that the button left the dialog open for the Cancel. The
        // assertion also guards the index 2 used below.
        ASSERT_EQ(user.seen.size(), 3u);
        EXPECT_NE(user.seen[2][MESSAGE].find("must be a parameter"), std::string::npos);
        // The typed text survives the refusal, and with Previous and Next it also shows that the
        // dialog didn't move to another formula.
        EXPECT_EQ(user.seen[2][FORMULA], "7");
        at(1);
        EXPECT_FLOAT_EQ(wheel->trans.y, 5);
    }
}

TEST_F(ExpressionDialog, KeepsHowAFormulaIsAssigned)
{
    addFormula(wheelY + " += 2");
    // Sets the model's own value anew on each call, because evaluating writes the result into the
    // same field. With "+=" the formula adds to that value: 10 + 2 = 12.
    const auto valueAbove = [this](float own) {
        wheel->trans.y = own;
        at(1);
        return wheel->trans.y;
    };
    ASSERT_FLOAT_EQ(valueAbove(10), 12);

    edit(wheel, {DialogUser::typedThen(FORMULA, "3", OK)});
    EXPECT_EQ(user.seen.at(0)[FORMULA], "2");
    EXPECT_FLOAT_EQ(valueAbove(10), 13);
    // Choosing entry 0 of the operator turns "+=" into plain assignment, so the own value 10 no
    // longer counts and the result is 3.
    edit(wheel, {{OPERATOR, 0}, {OK}});
    EXPECT_FLOAT_EQ(valueAbove(10), 3);
}

// Formulas are switched on and off by the relation of their parameter.
TEST_F(ExpressionDialog, ASwitchStaysWithItsParameter)
{
    const auto relation = [this](__VN_Model *model, int type) {
        return VN_edExprRelGetFromFcvID(dict, vn_elementOf(model), type);
    };
    edit(wheel, {DialogUser::typedThen(TARGET, wheelY, CHECK), DialogUser::typedThen(FORMULA, "5", OK)});
    ASSERT_TRUE(drives(wheel, VN_FCV_MODEL_TRANSLATION_Y));
    relation(wheel, VN_FCV_MODEL_TRANSLATION_Y)->active = 0;
    edit(wheel, {DialogUser::typedThen(FORMULA, "6", OK)});
    // The relation is looked up again after each edit instead of keeping a pointer across it. A
    // new formula text for the same parameter must leave it switched off.
    EXPECT_EQ(relation(wheel, VN_FCV_MODEL_TRANSLATION_Y)->active, 0);
    edit(wheel, {DialogUser::typedThen(TARGET, ballX, OK)});
    ASSERT_TRUE(drives(ball, VN_FCV_MODEL_TRANSLATION_X));
    // Moving the formula to another parameter doesn't carry the switch along: ball's relation
    // starts switched on.
    EXPECT_EQ(relation(ball, VN_FCV_MODEL_TRANSLATION_X)->active, 1);
}

// Before the first save, a scene has no database.
TEST_F(ExpressionDialog, PicksAnElementWithoutADatabase)
{
    VN_DbInfo *const database = std::exchange(VN_pDbiin, nullptr);
    VN_graflistUnselectAll(list);
    VN_selectGrafnode(list, nodeOf(wheel), VN_ONLY_NODE);
    // Three boxes open in turn: the expression dialog, the browser and, after the pick, the
    // expression dialog again. That is why the Cancel stands in a list of its own.
    user.dialogs = {{DialogUser::typedThen(FORMULA, "2*", ELEMENT)},
                    {{database_browser::ROWS, 1}, {database_browser::OK}},
                    {{CANCEL}}};
    VN_expressDialogBox(VN_EXPRDIALOG_ELEMENT, nullptr);
    // The picked element's name and dot are added behind the "2*" already typed, so the text must
    // survive the change of dialogs.
    EXPECT_EQ(user.seen.back()[FORMULA], "2*" + ballX.substr(0, ballX.find('.') + 1));
    // The pointer is global, so it has to be put back for the teardown and later tests.
    VN_pDbiin = database;
}

// Lists of curves show the depth fading with the camera, but it belongs to the scene.
TEST_F(ExpressionDialog, OffersWhatAFormulaTakes)
{
    VN_graflistUnselectAll(list);
    VN_selectGrafnode(list, nodeOf(wheel), VN_ONLY_NODE);
    const std::string camera =
        vn_expElementReference(chapter(VN_CHAP_CAMERAS), vn_elementOf(VN_procData->camera));
    // Here the picker is cancelled, so the first dialog goes on and its Cancel is the second
    // action of the same list. Step 1 is therefore the picker.
    user.dialogs = {{{PARAMETER, -1, camera + ".", FORMULA}, {CANCEL}}, {{parameter_picker::CANCEL}}};
    VN_expressDialogBox(VN_EXPRDIALOG_ELEMENT, nullptr);
    const std::string offered = user.seen.at(1)[parameter_picker::LIST];
    EXPECT_NE(offered.find("cmfov"), offered.npos);
    EXPECT_EQ(offered.find("fdstrt"), offered.npos);

    // A parameter has only one formula.
    addFormula(wheelY + " = 5");
    user.dialogs = {{{PARAMETER, -1, wheelY.substr(0, wheelY.find('.') + 1), TARGET}, {CANCEL}},
                    {{parameter_picker::CANCEL}}};
    VN_expressDialogBox(VN_EXPRDIALOG_ELEMENT, nullptr);
}

TEST_F(ExpressionDialog, OffersWhatNoOtherFormulaDrives)
{
    // The first OK is refused because the target is still just the element's name. The dialog
    // stays open and the second action completes it.
    edit(wheel, {DialogUser::typedThen(FORMULA, "5", OK), DialogUser::typedThen(TARGET, wheelY, OK)});
    for (const int field : {TARGET, FORMULA}) {
        user.dialogs = {{{PARAMETER, -1, wheelY.substr(0, wheelY.find('.') + 1), field}},
                        {{parameter_picker::LIST, 0}, {parameter_picker::OK}},
                        {{CANCEL}}};
        VN_expressDialogBox(VN_EXPRDIALOG_ELEMENT, nullptr);
    }
}

// In a new formula, typing must continue after the name of the element that it drives.
TEST_F(ExpressionDialog, TypingGoesOnWhereTheTextEnds)
{
    edit(wheel, {{CHECK, -1, "etrny", -1}, {CANCEL}});
    // If the prefilled text were selected when the dialog opens, typing would replace it and leave
    // "etrny" alone.
    EXPECT_EQ(user.seen.at(1)[TARGET], wheelY);
}
