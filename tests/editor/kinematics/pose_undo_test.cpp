// Poses that the user sets by hand on animated chains, before they are keyed

#include <cmath>

#include "core/anim/fcurve_types.h"
#include "core/anim/savekey.h"
#include "core/anim/savekey/keying.h"
#include "core/anim/updlist.h"
#include "core/database/playctrl.h"
#include "core/kinematics/constraint.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/history.h"
#include "core/model/parenting.h"
#include "core/model/transform.h"
#include "core/system/vector_operators.h"
#include "tests/anim/animated_scene.h"
#include "tests/formula.h"
#include "tests/one_command.h"

// Checks that poses set by hand survive undo, redo and keying, although the scene is evaluated
// again from curves that may say otherwise. The fixture switches the history on, builds chains and
// wraps a drag into one undoable command. A typical test animates a model, evaluates the scene,
// changes the model within a command and then walks through the history with VN_historyUndoRedo,
// where 0 undoes and 1 redoes. It compares positions in gtrs or rotations in vrot with those it
// read earlier. Assertions in between make sure that a change was large enough to be noticed.
class PoseUndo : public AnimatedScene
{
  protected:
    // The history becomes active after the base scene is set up, and TearDown disposes of it
    // before that scene goes, so no recorded step outlives its models.
    void SetUp() override
    {
        AnimatedScene::SetUp();
        VN_historySetActive(1);
    }
    void TearDown() override
    {
        VN_historyDispose();
        VN_historySetActive(0);
        AnimatedScene::TearDown();
    }

    // Makes a bent chain and returns its end.
    __VN_Model *addChain()
    {
        __VN_Model *end = VN_chainCreate({}, {});
        // At this point end is still the root. The loop then moves it on, since each new joint is
        // added to the end before it.
        models.push_back(end);
        // Three links of length 2 let the chain reach 6 units from its root. The goals in the
        // tests are chosen to lie within or beyond that.
        for (const float bend : {0.0f, 0.6f, 0.6f})
            end = VN_chainAddJoint(end, VN_IN_PLANE, VN_BONE_BY_ANGLES, {0, 0, bend}, /*length=*/2,
                                   VN_IKCNS_NONE);
        return end;
    }

    // Drags a model with its branch, or the end of a chain, and returns where it comes to.
    VN_Vector drag(__VN_Model *model, VN_Vector position)
    {
        inOneCommand([&] {
            VN_graflistUnselectAll(list);
            VN_graflistSelectData(list, model, vn_modelIsEffector(model) ? VN_ONLY_NODE : VN_WHOLE_BRANCH);
            // The transform is saved before the model moves. Otherwise undo would have no earlier
            // pose to return to.
            VN_modelSaveHistoryTransform(VN_findGlData(list, model, VN_GRAF_MODEL), VN_SONS_FOLLOW,
                                         VN_POINTS_FOLLOW, VN_TRSFTARGET_MODEL);
            // What depends on the model is collected before the move and updated by
            // VN_sceneConstrUpdate after it.
            VN_getConstraintUpdateList(VN_RELGR_TRANSFO, /*camera=*/0);
            if (vn_modelIsEffector(model))
                VN_skeEffectorTrans(model, position, /*absolute=*/1, /*fromPosition=*/1);
            else
                VN_modelSetTranslation(model, &position, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
            VN_sceneConstrUpdate(VN_CNSMODE_TRANSLATION, VN_frameToSec(VN_frameCurrent), nullptr);
        });
        // The result can differ from the requested position, as the end of a chain can't go beyond
        // its reach.
        return model->gtrs;
    }
};

// After each step the scene is evaluated, whose curves don't contain these poses.
TEST_F(PoseUndo, StepsLeadFromPoseToPose)
{
    __VN_Model *end = addChain();
    animate(end, VN_FCV_MODEL_TRANSLATION_X, {{0, 3}, {2, 4}});
    animate(end, VN_FCV_MODEL_TRANSLATION_Y, {{0, 3}, {2, 1}});
    VN_sceneRefresh();

    // The declarators are initialized from left to right, so the animated place is read before the
    // first drag. Both goals can be reached: they are about 3.6 and 4 units from the origin.
    const VN_Vector animated = end->gtrs, first = drag(end, {-2, 3, 0}), second = drag(end, {0, -4, 0});
    // If the drag had hardly moved the end, the comparisons below would pass without showing
    // anything.
    ASSERT_GT(length(first - animated), 1);
    // The walk starts at the second pose: two undos lead over the first pose to the animated one,
    // then two redos lead forward again.
    for (const auto &[redo, position] :
         std::vector<std::pair<int, VN_Vector>>{{0, first}, {0, animated}, {1, first}, {1, second}}) {
        ASSERT_TRUE(VN_historyUndoRedo(redo));
        EXPECT_NEAR(length(end->gtrs - position), 0, 0.005f);
    }
}

TEST_F(PoseUndo, JointsAndHandsStayAsTheyWereTurned)
{
    __VN_Model *hand = addChain();
    for (__VN_Model *part : {hand, hand->father->father}) {
        animate(part, VN_FCV_MODEL_ROTATION_Z, {{0, 20}, {2, 40}});
        VN_sceneRefresh();
        // The keys are in degrees but vrot is in radians, so the animated angle is read back here.
        const float animated = part->vrot.z;

        const auto turn = [&](float angle) {
            // This object needs a name. A temporary would be gone at the end of its statement,
            // before the joint is turned, and the turn would not be enclosed by the command.
            const OneCommand command;
            VN_modelSaveHistoryTransform(VN_findGlData(list, part, VN_GRAF_MODEL), VN_SONS_FOLLOW,
                                         VN_POINTS_FOLLOW, VN_TRSFTARGET_MODEL);
            const VN_Vector angles = {0, 0, angle};
            VN_skeJointRotate(nullptr, part, &angles, /*absolute=*/1);
        };
        turn(-0.5f);
        turn(1.5f);
        for (const auto &[redo, angle] :
             std::vector<std::pair<int, float>>{{0, -0.5f}, {0, animated}, {1, -0.5f}, {1, 1.5f}}) {
            ASSERT_TRUE(VN_historyUndoRedo(redo));
            EXPECT_NEAR(part->vrot.z, angle, 1e-4f) << part->name;
        }
    }
}

// The mouse had gone on when the chain was straight. That goal must not pull the end off its key.
TEST_F(PoseUndo, AnEndStaysAtItsKeyWhenItsRootComesCloserToTheFormerGoal)
{
    // Lambdas without captures convert to plain function pointers, so both ways of keying fit into
    // one table. The text names the failing one.
    const struct {
        const char *what;
        void (*save)(__VN_Model *end);
    } keys[] = {
        {"path", [](__VN_Model *end) { VN_savekeyModel(end, VN_FCV_MODEL_PATH, /*value=*/0, /*link=*/0); }},
        {"curves", [](__VN_Model *end) { vn_keyPlacement(end, VN_ATTR_MODEL_TRANSLATION); }}};
    for (const auto &[what, save] : keys) {
        __VN_Model *end = addChain();
        // The goal is about 21.5 units away and the reach is 6, so the chain stretches towards it
        // and ends near (5.6, 2.2).
        const VN_Vector reached = drag(end, {20, 8, 0});
        inOneCommand([&] { save(end); });
        // From (1, 1) the keyed place is about 4.7 units away and can still be reached. If the
        // goal (20, 8) were still followed, the chain would end near (6.6, 3.1), some 1.4 units
        // off the key.
        drag(VN_skeChainRoot(end), {1, 1, 0});
        EXPECT_LT(length(end->gtrs - reached), 0.01f) << what;
    }
}

// The other axes still have the goal.
TEST_F(PoseUndo, AKeyForOneAxisOfAnEndLeavesTheEndWhereItIs)
{
    __VN_Model *end = addChain();
    const VN_Vector reached = drag(end, {20, 8, 0});
    // The key has the x that the end already has. Joined with the goal's y it would give (5.6, 8),
    // and the chain would swing to about (3.4, 4.9).
    VN_savekeyModel(end, VN_FCV_MODEL_TRANSLATION_X, reached.x, /*link=*/0);
    VN_sceneRefresh();
    EXPECT_LT(length(end->gtrs - reached), 0.01f);
}

// A rotation that results from keys and a constraint isn't a pose set by the user.
TEST_F(PoseUndo, WhatLooksAtSomethingDoesNotRoll)
{
    const auto show = [this](const char *name, VN_Vector position) {
        __VN_Model *model = newModel(name);
        VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        VN_modelSetTranslation(model, &position, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
        return model;
    };
    // The hand has the same rotation keys as the eye but no constraint. It serves to make history
    // steps that don't concern the eye.
    __VN_Model *eye = show("eye", {0, 0, 0}), *aim = show("aim", {11, 3, 2}), *hand = show("hand", {5, 0, 0});
    for (__VN_Model *keyed : {eye, hand})
        for (const int type : {VN_FCV_MODEL_ROTATION_X, VN_FCV_MODEL_ROTATION_Y, VN_FCV_MODEL_ROTATION_Z})
            animate(keyed, type, {{0, 20}, {2, 70}});
    ASSERT_EQ(1, VN_itemSetConstraint(eye, VN_GRAF_MODEL, aim, VN_GRAF_MODEL, VN_REL_DIRECTION_CONSTRAINT));
    VN_sceneRefresh();
    const VN_Vector looking = eye->vrot;

    const VN_Vector turned = {0.1f, 0.2f, 0.3f}, position = {1, 2, 3};
    inOneCommand([&] { VN_modelSetRotation(hand, &turned, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW); });
    inOneCommand([&] { VN_modelSetTranslation(hand, &position, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW); });
    // Only the translation, which was the last command, is undone and redone here. The rotation
    // before it must therefore stay in place in all three rounds, against the hand's keys.
    for (const int redo : {0, 1, 0}) {
        ASSERT_TRUE(VN_historyUndoRedo(redo));
        EXPECT_NEAR(length(eye->vrot - looking), 0, 1e-4f) << redo;
        EXPECT_NEAR(length(hand->vrot - turned), 0, 1e-4f) << redo;
    }
}

// The preferred pose of a joint must follow its keys, beginning with the evaluation after the command.
TEST_F(PoseUndo, KeysOfAJointTakeTheirPoseAlong)
{
    __VN_Model *joint = addChain()->father->father;
    const float preferred = joint->invKin->prot.z = 0.2f;
    VN_sceneRefresh();

    // The key repeats the present angle, converted to degrees. So the joint stays as it is and
    // only its preferred pose has to change.
    inOneCommand([&] { animate(joint, VN_FCV_MODEL_ROTATION_Z, {{0, float(joint->vrot.z * 180 / M_PI)}}); });
    VN_sceneRefresh();
    const float keyed = joint->invKin->prot.z;
    // The two values must lie clearly apart, or the loop below couldn't tell undo from redo.
    EXPECT_GT(std::fabs(keyed - preferred), 0.1f);
    for (const int redo : {0, 1, 0}) {
        ASSERT_TRUE(VN_historyUndoRedo(redo));
        EXPECT_NEAR(redo ? keyed : preferred, joint->invKin->prot.z, 1e-5f) << redo;
    }
}

// When the end of a chain is driven for the first time, the next evaluation turns the joints. Undo must restore them,
// also at another frame.
TEST_F(PoseUndo, ADriverThatIsUndoneLeavesNoBends)
{
    __VN_Model *ball = newModel("ball");
    VN_graflistAddData(list, ball, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    animate(ball, VN_FCV_MODEL_TRANSLATION_Y, {{0, 3}, {2, -3}});
    const auto at = [](int frame) {
        VN_frameCurrent = frame;
        VN_sceneRefresh();
    };
    for (const char *driver : {"keys", "constraint", "formula"}) {
        SCOPED_TRACE(driver);
        __VN_Model *end = addChain(), *root = VN_skeChainRoot(end);
        animate(root, VN_FCV_MODEL_TRANSLATION_X, {{0, 0}, {2, 2}}); // away from a goal that stays in place
        animate(root->son->son, VN_FCV_MODEL_ROTATION_Y, {{0, 0}});  // it bends about another axis
        at(40);
        // The rotations are stored from the root's son down to the end. The comparison below goes
        // the same way, so the indices match.
        std::vector<VN_Vector> pose;
        for (const __VN_Model *part = root->son; part; part = part->son)
            pose.push_back(part->vrot);

        inOneCommand([&] {
            if (driver[0] == 'k')
                vn_keyPlacement(end, VN_ATTR_MODEL_TRANSLATION);
            else if (driver[0] == 'c')
                VN_itemSetConstraint(end, VN_GRAF_MODEL, ball, VN_GRAF_MODEL, VN_REL_POSITION_CONSTRAINT);
            else
                addFormula(std::string(end->name) + ".etrny = 1");
        });
        // This evaluation comes after the command is closed, so the bends it causes are not made
        // within the command that undo takes back.
        at(1);
        EXPECT_GT(length(root->son->vrot - pose[0]), 0.01f);
        ASSERT_TRUE(VN_historyUndoRedo(VN_UNDO));
        // The pose was read at frame 40 but must hold at these frames too: without a driver, only
        // the root's translation changes with time.
        for (const int frame : {1, 20}) {
            at(frame);
            size_t i = 0;
            for (const __VN_Model *part = root->son; part; part = part->son)
                EXPECT_LT(length(part->vrot - pose[i++]), 1e-4f) << part->name << ", frame " << frame;
        }
    }
}

// The up vector turns the leg, and keys of the hip's rotation must not turn it once more.
TEST_F(PoseUndo, ALegWithAnUpVectorIsKeyedAsItStands)
{
    __VN_Model *root = VN_chainCreate({}, {}),
               *knee = VN_chainAddJoint(root, VN_IN_PLANE, VN_BONE_BY_ANGLES, {0, 0, 0.4f}, /*length=*/2,
                                        VN_IKCNS_UP_VECTOR),
               *foot = VN_chainAddJoint(knee, VN_IN_PLANE, VN_BONE_BY_ANGLES, {0, 0, 0.5f}, /*length=*/2,
                                        VN_IKCNS_NONE);
    models.push_back(root);
    // The place is read before the root turns. As a goal it then brings the foot back, and the leg
    // has to adapt to the turned root.
    const VN_Vector turned = {0, 0.3f, 0}, place = foot->gtrs;
    VN_modelSetRotation(root, &turned, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    VN_invKinSetGoal(foot, place);
    VN_sceneRefresh();
    // One axis of the knee is compared, because a leg can roll about the line from hip to foot
    // without moving the foot.
    const VN_Vector side = {knee->grot[1][0], knee->grot[1][1], knee->grot[1][2]};
    ASSERT_GT(std::fabs(root->son->vrot.x), 0.1f);
    vn_savekeyBranchRotate(root);
    VN_sceneRefresh();
    EXPECT_LT(length(side - VN_Vector{knee->grot[1][0], knee->grot[1][1], knee->grot[1][2]}), 0.01f);
}

// The foot of a held leg moves along when the hips are moved by hand, and stays when animation moves them.
TEST_F(PoseUndo, HeldChainsEndWhereTheyEndedThen)
{
    __VN_Model *hips = newModel("hips"), *root = VN_chainCreate({}, {}),
               *knee = VN_chainAddJoint(root, VN_IN_PLANE, VN_BONE_BY_ANGLES, {0, 0, -1}, /*length=*/4,
                                        VN_IKCNS_UP_VECTOR),
               *foot = VN_chainAddJoint(knee, VN_IN_PLANE, VN_BONE_BY_ANGLES, {0, 0, -1}, /*length=*/4,
                                        VN_IKCNS_NONE);
    VN_graflistAddData(list, hips, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    VN_modelCreateParent(VN_findGlData(list, hips, VN_GRAF_MODEL), VN_findGlData(list, root, VN_GRAF_MODEL),
                         VN_KEEP_SELECTION);
    animate(hips, VN_FCV_MODEL_TRANSLATION_Z, {{0, 0}, {2, 1}});
    const auto at = [](int frame) {
        VN_frameCurrent = frame;
        VN_sceneRefresh();
    };
    at(1);
    const VN_Vector before = foot->gtrs;
    inOneCommand([=, this] {
        VN_modelSaveHistoryTransform(VN_findGlData(list, hips, VN_GRAF_MODEL), VN_SONS_FOLLOW,
                                     VN_POINTS_FOLLOW, VN_TRSFTARGET_MODEL);
        const VN_Vector twice = {2, 2, 2};
        VN_modelSetScaling(hips, &twice, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
        // The goals are invalidated after the scaling and before the evaluation. A goal kept from
        // before would hold the foot at its old place.
        VN_invKinGoalInvalidate(hips);
        VN_sceneRefresh();
    });
    const VN_Vector after = foot->gtrs;
    ASSERT_GT(length(after - before), 4);
    // Each round ends with a redo, so the next frame begins in the scaled state again. At frame 20
    // the hips are elsewhere on their curve, yet the foot must return to the places read at frame
    // 1.
    for (const int frame : {1, 20})
        for (const int redo : {0, 1}) {
            at(frame);
            ASSERT_TRUE(VN_historyUndoRedo(redo));
            EXPECT_LT(length(foot->gtrs - (redo ? after : before)), 0.01f)
                << "redo " << redo << ", frame " << frame;
        }
}
