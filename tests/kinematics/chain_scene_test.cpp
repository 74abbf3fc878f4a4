/*
 * Builds chains in a scene with the commands of the editor, ties them to curves, constraints,
 * limits and formulas, and evaluates the scene at chosen times. The usual path is addChain, then a
 * goal for the effector, then at, after which the world positions in gtrs are compared with the
 * goal or with an earlier evaluation. Times are often visited out of order, so that a result which
 * depends on the frame before, or a model that is updated too late, shows up as a difference. The
 * position tolerance is often 0.0008 times the length of the chain, such as 0.0048 for three bones
 * of length 2.
 */
#include <functional>
#include <map>

#include "core/anim/expression.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/updlist.h"
#include "core/anim/updlist/update_node.h"
#include "core/database/elementfile/model_record.h"
#include "core/database/playctrl.h"
#include "core/database/reldata.h"
#include "core/deform/envelope.h"
#include "core/geometry/primitive.h"
#include "core/geometry/spline.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/chain_types.h"
#include "core/kinematics/constraint.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/kinematics/inverse_kinematics/chain_edit.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/model/parenting.h"
#include "core/model/transform.h"
#include "core/system/vector_operators.h"
#include "tests/anim/animated_scene.h"
#include "tests/formula.h"
#include "tests/kinematics/chain_fixture.h"

// Chains as the editor's commands make them, evaluated frame by frame
class ChainScene : public AnimatedScene
{
  public:
    // Formulas are removed from the live models first, while the dictionary and its elements still
    // exist. The base class takes down the scene after that.
    void TearDown() override
    {
        const int models = chapter(VN_CHAP_MODELS);
        for (int i = 0; i < dict->chapters[models].nbElems; ++i)
            if (__VN_Elem *elem = dict->chapters[models].elems[i]; elem->deleteState == VN_ELEM_LIVE)
                VN_edRemoveElemExpressions(dict, elem, models, i);
        AnimatedScene::TearDown();
    }

  protected:
    static void at(float time) { VN_sceneUpdateItems(time); }

    // Adds a chain with bones of length 2, each bent by the angle against the one before
    __VN_Model *addChain(int nbJoints, float bend, bool is3D = false, VN_IKCnsType held = VN_IKCNS_NONE)
    {
        __VN_Model *end = VN_chainCreate({}, {});
        // Here end is still the root, and it alone is put in models. A test that hangs the chain
        // on another model must erase the root from models again, since it is no longer the top of
        // a tree.
        models.push_back(end);
        for (int i = 0; i < nbJoints; ++i)
            end = VN_chainAddJoint(end, is3D, VN_BONE_BY_ANGLES, {0, 0, i == 0 ? 0 : bend}, 2, held);
        return end;
    }

    // Limits the rotation of a joint about z, in radians. The limit is a relation of the model
    // with itself, so the same index stands on both sides. The returned data can still be changed
    // by the caller, for example to switch off one side.
    VN_RelRotLimData *limit(__VN_Model *joint, float low, float high)
    {
        // The zeroed memory leaves the limits about x and y inactive.
        auto *limits = static_cast<VN_RelRotLimData *>(calloc(1, sizeof(VN_RelRotLimData)));
        limits->minActive[2] = limits->maxActive[2] = 1;
        limits->minLimitRad[2] = low;
        limits->maxLimitRad[2] = high;
        const int index = vn_elementOf(joint)->index;
        relate(VN_CHAP_MODELS, index, VN_CHAP_MODELS, index, VN_REL_ROTATION_LIMIT, 1, limits);
        return limits;
    }

    // Animates the effector along a straight line, in two seconds.
    void animateGoal(__VN_Model *effector, VN_Vector from, VN_Vector to)
    {
        // With two keys per axis, the goal at a time t is from + (to - from) * t / 2. The tests
        // use this to compute the place they expect.
        animate(effector, VN_FCV_MODEL_TRANSLATION_X, {{0, from.x}, {2, to.x}});
        animate(effector, VN_FCV_MODEL_TRANSLATION_Y, {{0, from.y}, {2, to.y}});
        animate(effector, VN_FCV_MODEL_TRANSLATION_Z, {{0, from.z}, {2, to.z}});
    }
};

TEST_F(ChainScene, ChainsGrowJointByJoint)
{
    // The root stands at x = 1, so the refused bone to x = 1.1 would be 0.1 long, while the one to
    // (1, 3, 0) has length 3.
    __VN_Model *root = VN_chainCreate({1, 0, 0}, {});
    models.push_back(root);
    // Refused: the bone is too short
    EXPECT_EQ(nullptr, VN_chainAddJoint(root, VN_IN_PLANE, VN_BONE_TO_POSITION, {1.1f, 0, 0}, /*length=*/0,
                                        VN_IKCNS_NONE));

    __VN_Model *end =
        VN_chainAddJoint(root, VN_IN_PLANE, VN_BONE_TO_POSITION, {1, 3, 0}, /*length=*/0, VN_IKCNS_UP_VECTOR);
    ASSERT_NE(nullptr, end);
    __VN_Model *foot = VN_modelAllocate("foot"); // a son of the effector, which must stay with it
    __VN_GrafNode *footNode = VN_graflistAddData(list, foot, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    VN_modelCreateParent(VN_findGlData(list, end, VN_GRAF_MODEL), footNode, VN_KEEP_SELECTION);
    // The joint is asked for at the root, yet it is added at the end of the chain: the former
    // effector becomes a joint, and the new effector is its son. The length of -2 counts without
    // its sign.
    __VN_Model *last = VN_chainAddJoint(root, VN_IN_SPACE, VN_BONE_BY_ANGLES, {0, 0, 1}, -2, VN_IKCNS_NONE);
    ASSERT_NE(nullptr, last);

    EXPECT_EQ(2, vn_skeJointNumber(root));
    // One joint in space is enough to make the whole chain spatial, though the one before was
    // added in the plane.
    EXPECT_EQ(VN_CHAIN_SPATIAL, root->invKin->chainType);
    EXPECT_EQ(end, last->father);
    EXPECT_EQ(VN_MODELTYPE_JOINT, end->type);
    EXPECT_EQ(2, last->trans.x);
    // The angle by which the new bone was bent is kept as the preferred rotation of the joint it
    // starts from.
    EXPECT_EQ(1, end->invKin->prot.z);
    EXPECT_NEAR(3, length(end->gtrs - root->gtrs), 1e-5);
    EXPECT_EQ(root, root->son->brother->father); // the null model of the up vector
    EXPECT_EQ(0, strncmp("resplane", root->son->brother->name, 8));
    EXPECT_EQ(end, foot->father);

    VN_skeChainRename(root, /*newChain=*/1);
    // The name of the root is "chn" and a number. Skipping these three letters leaves the number
    // that joints and effector must share.
    const std::string number = root->name + 3;
    EXPECT_EQ("chn" + number, root->name);
    EXPECT_EQ("jnt" + number + "_2", end->name);
    EXPECT_EQ("eff" + number, last->name);

    // A chain whose effector has this role takes no more joints.
    last->role = VN_ALGO_DYN_EFFECTOR;
    EXPECT_EQ(nullptr, VN_chainAddJoint(root, VN_IN_PLANE, VN_BONE_BY_ANGLES, {}, 2, VN_IKCNS_NONE));
}

TEST_F(ChainScene, AJointThatIsTurnedByHandPrefersToBendSo)
{
    __VN_Model *knee = addChain(3, 0.6f)->father;
    const VN_Vector turn = {0, 0, -0.9f};
    // The knee was made with a bend of 0.6 and is turned the other way, so the preferred rotation
    // must take over the sign as well as the size.
    VN_skeJointRotate(nullptr, knee, &turn, /*absolute=*/1);
    EXPECT_EQ(-0.9f, knee->invKin->prot.z);
}

TEST_F(ChainScene, EffectorsFollowTheirCurvesInAnyOrderOfFrames)
{
    const VN_Vector from = {1, 3, 0}, to = {4, -1, 1};
    for (const int is3D : {0, 1}) {
        __VN_Model *effector = addChain(3, 0.6f, is3D);
        animateGoal(effector, from, to);
        VN_Vector knee[5] = {};
        // Frames 0, 3 and 4 come twice, after different frames, so a pose that depends on the one
        // before would differ. Frame 3 is the time 1.5, with the goal at (3.25, 0, 0.75).
        for (const int frame : {0, 3, 1, 4, 2, 0, 4, 3}) {
            at(0.5f * float(frame));
            const VN_Vector goal = from + (to - from) * (0.25f * float(frame));
            EXPECT_LE(length(effector->gtrs - goal), 0.0008f * 6) << "3D " << is3D << ", frame " << frame;

            const VN_Vector now = effector->father->gtrs;
            // A zero vector marks a frame that has not been visited yet. Reaching the goal is not
            // enough: the knee must also be where it was on the first visit.
            if (length(knee[frame]) > 0) {
                EXPECT_LE(length(knee[frame] - now), 0.01f);
            }
            knee[frame] = now;
        }
    }
}

TEST_F(ChainScene, ChainsWithLimitsBendAlikeInAnyOrderOfFrames)
{
    for (const int is3D : {0, 1}) {
        __VN_Model *effector = addChain(4, 0.3f, is3D);
        // The walk goes up from the last joint and ends at the root, which is not of the type
        // joint.
        for (__VN_Model *joint = effector->father; joint->type == VN_MODELTYPE_JOINT; joint = joint->father)
            limit(joint, -0.2f, 1);
        animateGoal(effector, {7, 2, 0}, {2, 5, 0.1f});
        std::map<int, VN_Vector> knees;
        for (const int frame : {0, 4, 1, 3, 2, 4, 0, 2, 1, 3}) {
            at(0.5f * float(frame));
            const VN_Vector knee = effector->father->gtrs;
            // try_emplace keeps the knee of the first visit to a frame and returns it on later
            // ones. A first visit thus compares the knee with itself and passes.
            EXPECT_LE(length(knees.try_emplace(frame, knee).first->second - knee), 1e-4f)
                << "3D " << is3D << ", frame " << frame;
        }
    }
}

// A held chain brings its end back to the same place in each frame. When a constraint moves its root, or undo moves it
// back, that place must move with it, or the chain would stretch towards its old place.
TEST_F(ChainScene, AHeldChainKeepsItsBendsWhenItsRootIsTied)
{
    __VN_Model *ball = addModel("ball"), *post = addModel("post");
    ball->trans = {30, 2, 1};
    post->trans = {30, 8, 1};
    for (__VN_Model *model : {ball, post})
        VN_modelUpdateSonState(/*father=*/nullptr, model, VN_WITH_SUBTREE);

    for (const int tie :
         {VN_REL_POSITION_CONSTRAINT, VN_REL_TWO_POINT_CONSTRAINT, VN_REL_SYMMETRY_CONSTRAINT}) {
        SCOPED_TRACE(tie);
        __VN_Model *end = addChain(2, 0.6f, /*is3D=*/false, VN_IKCNS_UP_VECTOR), *root = VN_skeChainRoot(end);
        at(0);
        const float reach = length(end->gtrs - root->gtrs);
        // This record of the root is taken before the tie and serves as the state that undo brings
        // back.
        const vn_ModelRecord free = vn_modelRecordOf(root);

        if (tie == VN_REL_SYMMETRY_CONSTRAINT)
            vn_symmetrySetPair(root, ball);
        else if (tie == VN_REL_TWO_POINT_CONSTRAINT)
            VN_edElmSetPntsConstr(root, ball, post, nullptr, tie);
        else
            VN_itemSetConstraint(root, VN_GRAF_MODEL, ball, VN_GRAF_MODEL, tie);
        at(0);
        // First make sure that the tie did move the root far away. With two points, for example,
        // it goes to the middle of ball and post, at (30, 5, 1). An end that stayed behind would
        // then be much farther from the root than before.
        EXPECT_GT(length(root->gtrs), 20);
        EXPECT_NEAR(reach, length(end->gtrs - root->gtrs), 1e-4f);

        // The tie must go before the record is restored, or the next evaluation would pull the
        // root back to the ball.
        VN_edElementRelaxConstraint(root, VN_GRAF_MODEL, tie);
        vn_modelRecordRestore(root, vn_modelRecordOf(root), free);
        at(0);
        EXPECT_EQ(0, length(root->gtrs));
        EXPECT_NEAR(reach, length(end->gtrs - root->gtrs), 1e-4f);
    }
}

// The leg stands exactly below its hips, and also below the null model that holds its plane. Rounding must not turn
// that plane.
TEST_F(ChainScene, AHeldLegBendsInItsPlaneWhereRoundingWouldTurnIt)
{
    __VN_Model *root = VN_chainCreate({}, {}),
               *knee = VN_chainAddJoint(root, VN_IN_PLANE, VN_BONE_TO_POSITION, {1, -4, 0}, /*length=*/0,
                                        VN_IKCNS_UP_VECTOR);
    models.push_back(root);
    VN_chainAddJoint(knee, VN_IN_PLANE, VN_BONE_TO_POSITION, {0, -8, 0}, /*length=*/0, VN_IKCNS_NONE);
    at(0);
    // The root moves by a millionth to different sides of the line through the end and the null
    // model. If the plane took its direction from that, the knee could swing about the leg, for
    // example from x = 1 to z = 1.
    for (const VN_Vector &rounding : {VN_Vector{0, 0, 1e-6f}, {-1e-6f, 0, 0}, {1e-6f, 0, -1e-6f}}) {
        root->trans = rounding;
        VN_modelUpdateSonState(/*father=*/nullptr, root, VN_WITH_SUBTREE);
        at(0);
        EXPECT_LE(length(knee->gtrs - VN_Vector{1, -4, 0}), 1e-4f);
    }
}

TEST_F(ChainScene, AHeldChainStaysWhereItsJointsAreMoved)
{
    for (const bool branch : {false, true}) {
        __VN_Model *end = addChain(3, 0.6f, /*is3D=*/false, VN_IKCNS_UP_VECTOR), *joint = end->father;
        at(0);
        // The offset has no part along z, so the joint stays in the plane of the chain.
        VN_Vector offset = {0.5f, 0.7f, 0};
        vn_skeJointBranchTranslate(joint, &offset, /*aim=*/true, branch);
        // The places right after the move by hand are what the next evaluation has to keep, for
        // the moved joint as well as for the end.
        const VN_Vector positions[] = {joint->gtrs, end->gtrs};
        at(0);
        EXPECT_LE(length(joint->gtrs - positions[0]), 0.0008f * 8) << branch;
        EXPECT_LE(length(end->gtrs - positions[1]), 0.0008f * 8) << branch;
    }
}

// The root follows a ball, which is then moved by a formula or a constraint.
TEST_F(ChainScene, AHeldChainComesAlongWithWhatItsRootFollows)
{
    __VN_Model *post = addModel("post");
    post->trans = {30, 2, 1};
    VN_modelUpdateSonState(/*father=*/nullptr, post, VN_WITH_SUBTREE);
    for (const bool byFormula : {false, true}) {
        // The second model needs another name, because the formula of the first round finds its
        // model by the name "ball".
        __VN_Model *ball = addModel(byFormula ? "ball" : "bead");
        __VN_Model *end = addChain(2, 0.6f, /*is3D=*/false, VN_IKCNS_UP_VECTOR), *root = VN_skeChainRoot(end);
        VN_itemSetConstraint(root, VN_GRAF_MODEL, ball, VN_GRAF_MODEL, VN_REL_POSITION_CONSTRAINT);
        at(0);
        const float reach = length(end->gtrs - root->gtrs);
        // The chain has been evaluated with its root at the ball before the ball itself gets tied.
        // So the root jumps without any change to its own relations, and the end must still come
        // along. At time 0 the formula puts the ball at x = 25, and the post stands at x = 30.
        if (byFormula)
            addFormula("ball.etrnx = 25 + T");
        else
            VN_itemSetConstraint(ball, VN_GRAF_MODEL, post, VN_GRAF_MODEL, VN_REL_POSITION_CONSTRAINT);
        at(0);
        EXPECT_GT(length(root->gtrs), 20);
        EXPECT_NEAR(reach, length(end->gtrs - root->gtrs), 1e-4f) << byFormula;
    }
}

// The root follows models that move far away. Then a relation is made that closes a cycle, and is removed again. The
// chain must stay in its place.
TEST_F(ChainScene, AHeldChainStaysWhereItIsWhenATieIsRefused)
{
    enum Tie { CONSTRAINT, POINTS, FORMULA };
    for (const Tie tie : {CONSTRAINT, POINTS, FORMULA}) {
        SCOPED_TRACE(tie);
        // The number keeps the names of the rounds apart, so that a formula finds the cart and
        // hips of its own round.
        const std::string number = std::to_string(tie);
        __VN_Model *cart = addModel(("cart" + number).c_str()), *hips = addModel(("hips" + number).c_str());
        __VN_Model *end = addChain(2, 0.6f, /*is3D=*/false, VN_IKCNS_UP_VECTOR), *root = VN_skeChainRoot(end);
        VN_itemSetConstraint(root, VN_GRAF_MODEL, hips, VN_GRAF_MODEL, VN_REL_POSITION_CONSTRAINT);
        VN_itemSetConstraint(hips, VN_GRAF_MODEL, cart, VN_GRAF_MODEL, VN_REL_POSITION_CONSTRAINT);
        // The motion runs from cart to hips to root: at time 1 the whole chain has been carried 30
        // along x.
        animate(cart, VN_FCV_MODEL_TRANSLATION_X, {{0, 0}, {1, 30}});
        at(0);
        const VN_Vector position = end->gtrs;
        at(1);
        EXPECT_GT(length(end->gtrs - position), 20);

        if (tie == FORMULA) {
            // The hips already follow the cart, so a cart that depends on the hips closes a cycle.
            // The other two cases do the same with constraints. In each case the relation is taken
            // away right after.
            addFormula("cart" + number + ".etrny = hips" + number + ".etrny");
            VN_edRemoveElemExpressions(dict, vn_elementOf(cart), chapter(VN_CHAP_MODELS),
                                       vn_elementOf(cart)->index);
        } else if (tie == POINTS) {
            VN_edElmSetPntsConstr(cart, hips, root, nullptr, VN_REL_TWO_POINT_CONSTRAINT);
            VN_edElementRelaxConstraint(cart, VN_GRAF_MODEL, VN_REL_TWO_POINT_CONSTRAINT);
        } else {
            VN_edElementSetConstraint(cart, VN_GRAF_MODEL, hips, VN_GRAF_MODEL, VN_REL_POSITION_CONSTRAINT,
                                      nullptr);
            VN_edElementRelaxConstraint(cart, VN_GRAF_MODEL, VN_REL_POSITION_CONSTRAINT);
        }
        // The scene was last evaluated at time 1. Back at time 0, the end must be where it was
        // first, which fails if the attempt left the chain bound to its place 30 away.
        at(0);
        EXPECT_LT(length(end->gtrs - position), 0.01f);
    }
}

// A finger bends by formulas of the time and of its own joints.
TEST_F(ChainScene, JointsTakeFormulasOfTheirNeighbours)
{
    __VN_Model *end = addChain(3, 0.2f), *last = end->father, *middle = last->father, *first = middle->father;
    // Adds a formula and sorts the update list at once, so that a formula which breaks the order
    // is reported by its own text.
    const auto drive = [](const std::string &formula) {
        addFormula(formula);
        EXPECT_TRUE(VN_elemdictTopoSort(&VN_RD, vn_currentDict(), &vn_currentDict()->updList, VN_MAKE_LIST,
                                        VN_SORT_SCENE))
            << formula;
    };
    const std::string names[] = {first->name, middle->name, last->name};
    // The formulas are given against the order in which they must run. The last joint reads the
    // middle one before that has a formula, and the first joint, on which the others depend, gets
    // its own at the end.
    drive(std::string(end->name) + ".rotz = 2 * " + names[0] + ".rotz");
    drive(names[2] + ".rotz = 2 * " + names[1] + ".rotz");
    drive(names[1] + ".rotz = 2 * " + names[0] + ".rotz");
    drive(names[0] + ".rotz = 3 * Fc");
    for (const int frame : {10, 4}) {
        // The formula reads the frame and not the time, so both must be set. Formulas count in
        // degrees and vrot in radians: frame 10 gives 30 degrees, or 0.524, for the first joint,
        // 60 degrees for the middle one and the effector, and 120 for the last.
        VN_frameCurrent = frame;
        at(VN_frameToSec(frame));
        const float turn = float(3 * frame * M_PI / 180);
        EXPECT_NEAR(turn, first->vrot.z, 1e-4f);
        EXPECT_NEAR(2 * turn, middle->vrot.z, 1e-4f);
        EXPECT_NEAR(4 * turn, last->vrot.z, 1e-4f);
        EXPECT_NEAR(2 * turn, end->vrot.z, 1e-4f);
        // The effector turns by its own formula, but that must not change its place at the end of
        // a bone of length 2.
        EXPECT_NEAR(2, length(end->gtrs - last->gtrs), 1e-4f);
    }
    VN_frameCurrent = 1;
}

TEST_F(ChainScene, WhatHangsOnAChainComesAlong)
{
    __VN_Model *effector = addChain(2, 0.6f);
    __VN_Model *shoe = addModel("shoe", effector);
    shoe->trans = {0.5f, 0, 0};
    link(shoe, effector);
    __VN_Model *ball = addModel("ball"), *follower = addModel("follower");
    animate(ball, VN_FCV_MODEL_TRANSLATION_X, {{0, 1}, {2, 3}});
    // The relations form a line: the ball gives the goal, the chain carries the shoe, and the
    // follower goes to the shoe. Each has to be evaluated after the one before, or the follower
    // shows the place of an earlier time.
    relate(effector, ball, VN_REL_POSITION_CONSTRAINT);
    relate(follower, shoe, VN_REL_POSITION_CONSTRAINT);

    for (const float time : {0.0f, 1.5f, 1.0f}) {
        at(time);
        EXPECT_LE(length(effector->gtrs - ball->gtrs), 1e-3f) << time;
        EXPECT_NEAR(0.5f, length(shoe->gtrs - effector->gtrs), 1e-4) << time;
        EXPECT_LE(length(follower->gtrs - shoe->gtrs), 1e-4f) << time;
    }
}

// An arm hangs on the end of a spine. The spine must be solved first, whichever was made first.
TEST_F(ChainScene, ChainsMayHangOnChains)
{
    for (const bool armFirst : {false, true}) {
        __VN_Model *first = addChain(3, 0.6f), *second = addChain(3, 0.6f);
        // Both chains are built alike, and just their roles are swapped, so the order of creation
        // is the one thing that differs between the rounds.
        __VN_Model *spine = armFirst ? second : first, *arm = armFirst ? first : second;
        VN_modelCreateParent(VN_findGlData(list, spine, VN_GRAF_MODEL),
                             VN_findGlData(list, VN_skeChainRoot(arm), VN_GRAF_MODEL), VN_KEEP_SELECTION);
        // The root of the arm now belongs to the tree of the spine.
        std::erase(models, VN_skeChainRoot(arm));
        animateGoal(spine, {1, 5, 0}, {-3, 2, 0});
        animateGoal(arm, {4, 4, 1}, {0, 3, 2});

        for (const float time : {0.0f, 2.0f, 1.0f}) {
            at(time);
            EXPECT_LE(length(spine->gtrs - VN_Vector{1 - 2 * time, 5 - 1.5f * time, 0}), 0.0048f) << time;
            // The goal of the arm is a place in the world, although its root rides on the spine.
            // It can be met if the spine has been solved for the same time; otherwise the root
            // would move away under an arm that is already solved.
            EXPECT_LE(length(arm->gtrs - VN_Vector{4 - 2 * time, 4 - 0.5f * time, 1 + 0.5f * time}), 0.0048f)
                << time;
        }
    }
}

// A constraint on a joint splits the chain: the joints above bring it to its place, and those below bring the effector
// to its goal.
TEST_F(ChainScene, AJointMayHaveAPlaceOfItsOwn)
{
    __VN_Model *effector = addChain(4, 0.6f);
    // This is the third of four joints, so two bones lie above it and two below. Nail and ball are
    // each 2.83 away from the start of their part, within its reach of 4.
    __VN_Model *middle = effector->father->father;
    __VN_Model *nail = addModel("nail"), *ball = addModel("ball");
    nail->trans = {2, 2, 0};
    ball->trans = {4, 0, 0};
    VN_modelUpdateSonState(/*father=*/nullptr, nail, VN_MODEL_ALONE);
    VN_modelUpdateSonState(/*father=*/nullptr, ball, VN_MODEL_ALONE);
    relate(middle, nail, VN_REL_POSITION_CONSTRAINT);
    relate(effector, ball, VN_REL_POSITION_CONSTRAINT);

    int steps;
    // The same joint ends the upper part and begins the lower one. Seen from the last joint, the
    // lower part begins one step further up; seen from the joint above, the middle one acts as
    // effector.
    EXPECT_EQ(middle,
              VN_invKinGetSubChainFirstJnt(effector->father, VN_ACTIVE_CONSTRAINTS, /*time=*/0, &steps));
    EXPECT_EQ(1, steps);
    EXPECT_EQ(middle,
              VN_invKinGetSubChainEffector(middle->father, VN_ACTIVE_CONSTRAINTS, /*time=*/0, &steps));
    for (const float time : {0.0f, 1.0f}) {
        at(time);
        EXPECT_LE(length(middle->gtrs - nail->trans), 1e-3f);
        EXPECT_LE(length(effector->gtrs - ball->trans), 1e-3f);
    }
}

TEST_F(ChainScene, JointsStayWithinTheirLimits)
{
    for (const int is3D : {0, 1}) {
        __VN_Model *effector = addChain(5, 0.3f, is3D);
        __VN_Model *knee = effector->father->father->father;
        const float least = is3D ? -3 : 0.1f;
        // In space the lower limit is switched off, and its value of -3 remains as a wide bound
        // for the check below. In the plane both sides count, from 0.1 to 0.4.
        limit(knee, least, 0.4f)->minActive[2] = !is3D; // a limit on one side counts alone
        knee->invKin->prot.z = 2;
        // The preferred rotation of 2 lies beyond the limit and must be cut to 0.4.
        vn_jntRotlimClampPrefRot(knee);
        EXPECT_EQ(0.4f, knee->invKin->prot.z);

        animateGoal(effector, {6, 3, 0}, {1, 5, 0});
        // Steps of 0.25 are exact in floating point, so the loop does reach the time 2. The joint
        // must obey its limit and the effector must still hit the goal, since the other joints can
        // make up for it.
        for (float time = 0; time <= 2; time += 0.25f) {
            at(time);
            EXPECT_TRUE(knee->vrot.z >= least && knee->vrot.z <= 0.4f) << knee->vrot.z << " at " << time;
            const VN_Vector goal = {6 - 2.5f * time, 3 + time, 0};
            EXPECT_LE(length(effector->gtrs - goal), 0.0008f * 10) << "3D " << is3D << " at " << time;
        }
    }
}

// Some chains depend on others: the root of one hangs on the end of another, or its end follows that of another.
TEST_F(ChainScene, ChainsSolvedTogetherStandAsIfSolvedOneByOne)
{
    std::vector<__VN_Model *> ends;
    for (int i = 0; i < 60; ++i) {
        const float height = 3 + 0.05f * float(i);
        ends.push_back(addChain(4, 0.3f, i % 2));
        // The chains come in groups of three. The first follows curves, the second hangs on the
        // end of the first, and the third brings its end to that of the second. So chains 0, 3 and
        // 6 can be solved independently, but 1 must wait for 0, and 2 for 1.
        if (i % 3 == 1) {
            __VN_Model *root = VN_skeChainRoot(ends[i]);
            VN_modelCreateParent(VN_findGlData(list, ends[i - 1], VN_GRAF_MODEL),
                                 VN_findGlData(list, root, VN_GRAF_MODEL), VN_KEEP_SELECTION);
            std::erase(models, root);
        }
        if (i % 3 == 2)
            relate(ends[i], ends[i - 1], VN_REL_POSITION_CONSTRAINT);
        else
            animateGoal(ends[i], {6, height, 0}, {1, 5, 0.1f * height});
    }
    at(0);

    // Holds what a solution starts from: the angles of a model and, if it has any, its chain data.
    // These are copied by value, so the evaluation at time 1 does not change them.
    struct State {
        __VN_Model *model;
        VN_Vector angles;
        VN_InvKin chain;
    };
    std::vector<State> before;
    for (const __VN_GrafNode *node = list->first; node; node = node->next)
        if (__VN_Model *model = vn_modelOf(node))
            before.push_back({model, model->vrot, model->invKin ? *model->invKin : VN_InvKin{}});

    // The first pass evaluates the whole scene. Its results are kept, and then angles and chain
    // data are put back, because the second pass must start from the same pose to give the same
    // numbers.
    at(1);
    std::vector<VN_Vector> together;
    for (const State &state : before) {
        together.push_back(state.model->gtrs);
        state.model->vrot = state.angles;
        if (state.model->invKin)
            *state.model->invKin = state.chain;
    }
    // The angles were written directly, so the world matrices must be computed again from the top
    // of each tree before the chains are solved.
    for (__VN_Model *root : models)
        vn_modelUpdateBranch(nullptr, root);
    // The second pass takes the nodes of the update list one at a time, in their order.
    for (int i = 0; i < dict->updList.count; ++i)
        vn_updNodeUpdate(&dict->updList.nodes[i], /*time=*/1, /*post=*/nullptr);
    // No tolerance is given: both ways must agree to the last bit.
    for (size_t i = 0; i < before.size(); ++i)
        EXPECT_EQ(0, length(together[i] - before[i].model->gtrs)) << i;
}

TEST_F(ChainScene, AnEffectorMayTurnByItself)
{
    __VN_Model *effector = addChain(2, 0.6f);
    EXPECT_EQ(1, VN_effectorSetRotationCns(effector, /*on=*/1));
    animateGoal(effector, {1, 3, 0}, {3, -1, 0});
    for (const float time : {0.0f, 2.0f}) {
        at(time);
        // Ones on the diagonal of a rotation matrix mean that it does not turn at all.
        for (int i = 0; i < 3; ++i)
            EXPECT_NEAR(1, effector->grot[i][i], 1e-5); // parallel to the axes of the world
    }

    // Without the constraint the effector takes over the rotation of the last joint at once, with
    // no evaluation in between. A joint cannot get this constraint, so the call returns 0.
    EXPECT_EQ(1, VN_effectorSetRotationCns(effector, /*on=*/0));
    EXPECT_NEAR(effector->father->grot[0][0], effector->grot[0][0], 1e-5);
    EXPECT_EQ(0, VN_effectorSetRotationCns(effector->father, /*on=*/1));
}

// The goal turns the bone above a foot, and must not take the foot along.
TEST_F(ChainScene, AFootIsTurnedAsWhatItIsTiedTo)
{
    __VN_Model *foot = addChain(2, 0.6f), *ground = addModel("ground");
    animateGoal(foot, {1, 3, 0}, {3, -1, 0});
    relate(foot, ground, VN_REL_ORIENTATION_CONSTRAINT);
    // The second round adds wide limits to the foot, which must not disturb the tie. The ground is
    // not turned, so the foot must stay parallel to the axes of the world, however the bone above
    // it turns.
    for (const bool isLimited : {false, true}) {
        if (isLimited)
            limit(foot, -3, 3);
        for (const float time : {0.0f, 2.0f, 0.5f}) {
            at(time);
            for (int i = 0; i < 3; ++i)
                EXPECT_NEAR(1, foot->grot[i][i], 1e-5) << time << ", " << isLimited;
        }
    }
}

// The piston is older than the chain, so only its constraint lets it wait for the chain.
TEST_F(ChainScene, APistonBetweenTwoBonesIsNeverLate)
{
    __VN_Model *piston = addModel("piston"), *hand = addChain(3, 0.6f), *wrist = hand->father,
               *elbow = wrist->father;
    animateGoal(hand, {1, 3, 0}, {3, -1, 0});
    VN_edElmSetPntsConstr(piston, elbow, wrist, nullptr, VN_REL_TWO_POINT_CONSTRAINT);
    at(1);
    for (const float time : {0.0f, 2.0f, 0.5f}) {
        // The piston is first evaluated alone, which must bring the chain to this time too. The
        // scene then gives the same place; a piston that ran before the chain would still stand
        // between the joints of the time before.
        VN_modelUpdate(piston, time); // as motion blur does
        const VN_Vector alone = piston->gtrs;
        at(time);
        EXPECT_LE(length(piston->gtrs - alone), 1e-4f) << time;
        EXPECT_LE(length(piston->gtrs - (elbow->gtrs + wrist->gtrs) * 0.5f), 1e-4f) << time;
    }
}

// The hand turns the elbow again after its joints have been evaluated.
TEST_F(ChainScene, LampsOnAnArmAndWhatIsKeptNearItAreNeverLate)
{
    __VN_Model *dog = addModel("dog"), *hand = addChain(3, 0.6f), *elbow = hand->father->father;
    animateGoal(hand, {1, 3, 0}, {3, -1, 0});
    light *lamp = VN_lightAllocate(VN_LIGHT_SPOT);
    VN_graflistAddData(list, lamp, VN_GRAF_SPOT, VN_ADD_UNSELECTED);
    VN_itemSetConstraint(lamp, VN_GRAF_SPOT, elbow, VN_GRAF_MODEL, VN_REL_POSITION_CONSTRAINT);
    VN_itemSetConstraint(dog, VN_GRAF_MODEL, elbow, VN_GRAF_MODEL, VN_REL_POSITION_LIMIT);
    auto *leash = static_cast<VN_RelPosLimData *>(
        VN_elemdictGetRelation(dict, vn_elementOf(dog), VN_REL_POSITION_LIMIT, chapter(VN_CHAP_MODELS), 0)
            ->data);
    leash->isAreaBox = 1;
    // With both sides at 0 on the three axes, the allowed box shrinks to a point, and the dog has
    // to stand exactly at the elbow.
    for (int axis = 0; axis < 3; ++axis)
        leash->minActive[axis] = leash->maxActive[axis] = 1; // from 0 to 0
    for (const float time : {0.0f, 2.0f, 0.5f}) {
        at(time);
        EXPECT_LE(length(lamp->position - elbow->gtrs), 1e-4f) << time;
        EXPECT_LE(length(dog->gtrs - elbow->gtrs), 1e-4f) << time;
    }
    VN_lightDispose(lamp);
}

// The yoke needs the joints, but not the hands, which follow it.
TEST_F(ChainScene, AHandIsNeverLateBehindWhatHangsBetweenTheShoulders)
{
    __VN_Model *yoke = addModel("yoke"), *hand = addChain(2, 0.6f), *shoulder = hand->father->father;
    animate(shoulder->father, VN_FCV_MODEL_TRANSLATION_X, {{0, 2}, {2, 6}});
    // The yoke stands midway between this shoulder and that of a second chain at the origin. At
    // time 0.5 the root is at x = 3 and the yoke at 1.5. The order must be joints, yoke, hand,
    // although joints and hand belong to one chain.
    VN_edElmSetPntsConstr(yoke, shoulder, addChain(2, 0.6f)->father->father, nullptr,
                          VN_REL_TWO_POINT_CONSTRAINT);
    relate(hand, yoke, VN_REL_POSITION_CONSTRAINT);
    for (const float time : {0.0f, 0.5f, 0.2f}) {
        at(time);
        EXPECT_LE(length(hand->gtrs - yoke->gtrs), 0.01f) << time;
    }
}

TEST_F(ChainScene, ChainsAreCopiedAndDeletedAsAWhole)
{
    __VN_Model *effector = addChain(1, 0), *ball = addModel("ball");
    // A chain may be copied or deleted by its root, if that is selected with its whole branch. The
    // root alone, a joint or an effector is refused, as the rest would be left without it. The
    // ball belongs to no chain and is free.
    const struct {
        __VN_Model *model;
        VN_SelectState state;
        int allowed;
    } cases[] = {{VN_skeChainRoot(effector), VN_SELECTED_HEAD, 1},
                 {VN_skeChainRoot(effector), VN_SELECTED_NODE, 0},
                 {effector->father, VN_SELECTED_HEAD, 0},
                 {effector, VN_SELECTED_NODE, 0},
                 {ball, VN_SELECTED_NODE, 1}};
    for (const auto &c : cases)
        EXPECT_EQ(c.allowed, VN_skeValidateCopyDelete(c.model, c.state));
}

TEST_F(ChainScene, AnEnvelopeIsAsLongAsItsChain)
{
    __VN_Model *root = VN_skeChainRoot(addChain(3, 0.6f));
    // The reset straightens the chain along x, so its three bones of length 2 end at 6, and the
    // bounds of the envelope can be read off directly.
    vn_skeChainReset(root);
    EXPECT_NEAR(6, root->son->son->son->son->gtrs.x, 1e-4);

    for (const int nurbs : {0, 1})
        for (const int caps : {0, 1}) {
            __VN_Model *envelope =
                vn_skeAutoEnvelope(root, /*profile=*/nullptr, /*spansPerJoint=*/4, caps, caps, nurbs);
            ASSERT_NE(nullptr, envelope);
            VN_modelComputeBounding(envelope);
            // A b-spline rounds off its pole by a third of a span.
            const float off = caps && !nurbs ? 0.17f : 0.02f;
            // Four spans on a bone of length 2 are 0.5 long each, and a third of that is the 0.17
            // allowed at the caps.
            EXPECT_NEAR(0, envelope->bmin.x, off) << "nurbs " << nurbs << ", caps " << caps;
            EXPECT_NEAR(6, envelope->bmax.x, off) << "nurbs " << nurbs << ", caps " << caps;
            EXPECT_NEAR(0.67f, envelope->bmax.y, 0.1);
            VN_modelDispose(&envelope, VN_WITHOUT_BROTHERS);
        }
    // An envelope is made from the root of a chain; a joint gives none.
    EXPECT_EQ(nullptr, vn_skeAutoEnvelope(root->son, /*profile=*/nullptr, /*spansPerJoint=*/4, /*cap1=*/0,
                                          /*cap2=*/0, /*nurbs=*/0));

    // In a scaled chain, the envelope gets the scaling of its joint.
    const VN_Vector size = {-3, 3, 3};
    VN_modelSetScaling(root, &size, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    __VN_Model *envelope = vn_skeAutoEnvelope(root, /*profile=*/nullptr, /*spansPerJoint=*/4, /*cap1=*/0,
                                              /*cap2=*/0, /*nurbs=*/0);
    VN_modelCreateParentship(root->son, envelope);
    VN_modelComputeBounding(envelope);
    // The chain is now 18 long in the world, but the envelope hangs on a joint that brings the
    // factor of 3, so its own points must still end at 6. The negative factor along x must not
    // turn it round.
    EXPECT_NEAR(6, envelope->bmax.x, 0.02f);

    // If a curve is picked as section, the envelope gets the size of the curve in the world.
    __VN_Model *curve = addModel("curve");
    VN_modelAddDefinition(curve, VN_MODELTYPE_SPLINE, VN_splineCircle(VN_SPLINETYPE_BSPLINE, 0.4f, 12));
    const VN_Vector oval = {3, 1.5f, 1};
    VN_modelSetScaling(curve, &oval, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    envelope = vn_skeAutoEnvelope(root, curve, /*spansPerJoint=*/4, /*cap1=*/0, /*cap2=*/0, /*nurbs=*/0);
    VN_modelCreateParentship(root->son, envelope);
    VN_modelComputeBounding(envelope);
    // The circle of radius 0.4 measures 1.2 by 0.6 in the world after its scaling. Divided by the
    // factor 3 of the chain, this leaves 0.4 along z and 0.2 along y.
    EXPECT_NEAR(0.2f, envelope->bmax.y, 0.01f);
    EXPECT_NEAR(0.4f, envelope->bmax.z, 0.02f);
}

TEST_F(ChainScene, ACurveBecomesAChainWithAJointAtEachKey)
{
    const struct {
        const char *what;
        int phantom;
        std::vector<VN_Vector> keys;
        // Leaves out keys that give no joint: the second of two keys in one place, and the outer
        // keys of a curve with phantom ends.
        std::vector<size_t> joints; // the key of each joint
    } cases[] = {{"flat", 0, {{1, 2, 3}, {4, 2, 3}, {4, 5, 3}, {2, 6, 3}}, {0, 1, 2, 3}},
                 {"in space", 0, {{}, {1, 1, 1}, {0, 3, 2}, {-2, 3, -1}}, {0, 1, 2, 3}},
                 {"two keys in one place", 0, {{}, {2, 0, 0}, {2, 0, 0}, {2, 2, 0}}, {0, 1, 3}},
                 {"keys beyond its ends", 1, {{-9, 0, 0}, {}, {1, 1, 0}, {2, 0, 0}, {9, 0, 0}}, {1, 2, 3}},
                 {"without length", 0, {{1, 1, 1}, {1, 1, 1}}, {}},
                 {"a single key", 0, {{1, 1, 1}}, {}}};
    for (const auto &c : cases) {
        SCOPED_TRACE(c.what);
        VN_Spline *curve = VN_splineAllocate();
        for (const VN_Vector &key : c.keys)
            VN_splineAddPoint(curve, curve->nbKey, &key);
        curve->phantom = int16_t(c.phantom);
        __VN_Model *root = skeSplineToChain(curve);
        VN_splineDispose(&curve);
        if (root)
            models.push_back(root);

        // The parts below the root form a single line of sons, and the last of them is the
        // effector.
        const __VN_Model *part = root ? root->son : nullptr;
        for (const size_t key : c.joints) {
            ASSERT_NE(nullptr, part);
            EXPECT_LE(length(c.keys[key] - part->gtrs), 0.001f) << key;
            part = part->son;
        }
        EXPECT_EQ(nullptr, part);
        EXPECT_EQ(c.joints.empty(), root == nullptr);
        // The last listed key belongs to the effector and is not counted as a joint, so four keys
        // make three joints. Without a chain, the maximum keeps the expected number at 0 instead
        // of -1.
        EXPECT_EQ(std::max(int(c.joints.size()) - 1, 0), root ? vn_skeJointNumber(root) : 0);
    }
}

TEST_F(ChainScene, ATubeFollowsTheBonesOfItsChain)
{
    __VN_Model *root = VN_skeChainRoot(addChain(3, 0.6f));
    skeTubingUpdate(root);
    EXPECT_EQ(nullptr, root->tubing); // no tube was asked for

    root->envRole = VN_ENV_TUBE;
    skeTubingUpdate(root);
    const __VN_Model *tube = root->tubing;
    // The chain changes its shape after the tube was made. The update must then refill the same
    // model and replace its one definition, not add a second.
    vn_skeChainReset(root);
    skeTubingUpdate(root);
    ASSERT_EQ(tube, root->tubing);
    EXPECT_EQ(1, tube->nbdef);
    VN_modelComputeBounding(root->tubing);
    const VN_Vector low = {0, -0.67f, -0.67f}, high = {6, 0.67f, 0.67f};
    EXPECT_LE(length(tube->bmin - low), 0.1f);
    EXPECT_LE(length(tube->bmax - high), 0.1f);
    root->envRole = VN_ENV_NONE;
}

TEST_F(ChainScene, SelectedChainsChangeTheirKind)
{
    __VN_Model *root = VN_skeChainRoot(addChain(3, 0.6f));
    // The conversion works on the selection, so the root is picked and anything else in the list
    // is deselected.
    for (__VN_GrafNode *node = list->first; node; node = node->next)
        node->selected = node->data == root ? VN_SELECTED_NODE : VN_SELECTED_NOT;
    vn_convert2D3DChain();
    EXPECT_EQ(VN_CHAIN_SPATIAL, root->invKin->chainType);
    vn_convert2D3DChain();
    EXPECT_EQ(VN_CHAIN_PLANAR, root->invKin->chainType);
}

// The goal is the end of the chain in a pose that its limits allow. A few chains don't reach it, since each single
// joint could only move away from the goal.
TEST_F(ChainScene, LimitedChainsReachWhatTheirLimitsAllow)
{
    // The fixed seed gives the same chains in each run, so the share that reaches its goal does
    // not vary by chance.
    Dice dice(7);
    constexpr int trials = 300;
    for (const int is3D : {0, 1}) {
        int reached = 0;
        for (int trial = 0; trial < trials; ++trial) {
            const int count = 2 + dice.upTo(4);
            __VN_Model *effector = addChain(count, 0.6f, is3D), *root = VN_skeChainRoot(effector);
            std::vector<std::pair<const __VN_Model *, const VN_RelRotLimData *>> limited;
            // The walk starts at the second joint, so the first one stays without a limit. About
            // half of the others get one, with a range of 0.2 to 2 radians in width.
            for (__VN_Model *joint = root->son->son; joint != effector; joint = joint->son) {
                const float middle = dice.between(-1, 1), half = dice.between(0.1f, 1);
                if (dice.upTo(1))
                    limited.push_back({joint, limit(joint, middle - half, middle + half)});
                // The pose is drawn from within the limits, which guarantees that the goal taken
                // from it can be reached.
                joint->vrot = {0, 0, dice.between(middle - half, middle + half)};
            }
            root->son->vrot = is3D ? dice.vector(2) : VN_Vector{0, 0, dice.between(-2, 2)};
            VN_modelUpdateSonState(/*father=*/nullptr, root, VN_WITH_SUBTREE);
            const VN_Vector goal = effector->gtrs;

            // The solver must find its own way from the straight chain, not start in the pose that
            // gave the goal.
            vn_skeChainReset(root);
            VN_modelSolveInvKin(effector, goal, /*time=*/0);
            reached += length(effector->gtrs - goal) <= 0.0008f * 2 * float(count);
            // The limits must hold in each trial, even where the goal is missed.
            for (const auto &[joint, limits] : limited)
                EXPECT_TRUE(joint->vrot.z >= limits->minLimitRad[2] &&
                            joint->vrot.z <= limits->maxLimitRad[2]);
        }
        // At least 279 of the 300 trials must succeed.
        EXPECT_GE(reached, 0.93 * trials) << "3D " << is3D;
    }
}

// --- constraints

TEST_F(ChainScene, GoalsStayWithinTheLimitsOfTheEffector)
{
    __VN_Model *effector = addChain(3, 0.6f, /*is3D=*/true);
    animateGoal(effector, {1, 3, 0}, {4, 3, 0});
    VN_itemSetConstraint(effector, VN_GRAF_SUBMODEL, effector, VN_GRAF_SUBMODEL, VN_REL_POSITION_LIMIT);
    auto *limit = static_cast<VN_RelPosLimData *>(VN_elemdictGetRelation(dict, vn_elementOf(effector),
                                                                         VN_REL_POSITION_LIMIT,
                                                                         chapter(VN_CHAP_MODELS), 0)
                                                      ->data);
    // Just the upper side along x is active, measured in the world. The curve runs along x = 1 +
    // 1.5 t, so at 0.5 the goal of 1.75 is free, while at 2 it would be 4 and is held at 2.
    limit->isRefWorld = limit->isAreaBox = limit->maxActive[0] = 1;
    limit->maxLimit[0] = 2;
    for (const auto &[time, x] : {std::pair{0.0f, 1.0f}, {2.0f, 2.0f}, {0.5f, 1.75f}}) {
        at(time);
        EXPECT_LE(length(effector->gtrs - VN_Vector{x, 3, 0}), 0.01f) << time;
    }

    limit->dampingWidth = 0.5f; // goals beyond 1.5 are slowed down
    limit->dampingStrength = 0.5f;
    // At 0.25 the goal of 1.375 is still outside the damped zone and is met exactly. At 1 the
    // curve asks for 2.5, but the effector comes to about 1.82: it nears the limit without
    // touching it.
    for (const auto &[time, x] : {std::pair{0.25f, 1.375f}, {1.0f, 2 - 0.5f * std::exp(-1.0f)}}) {
        at(time);
        EXPECT_LE(length(effector->gtrs - VN_Vector{x, 3, 0}), 0.01f) << time;
    }
    // The limit is copied to the next chain below, where damping would keep the end from coming as
    // far as 2.
    limit->dampingWidth = 0;

    // A chain without a goal moves with its root, but only up to the limit.
    __VN_Model *carried = addChain(3, 0.6f, /*is3D=*/true);
    VN_itemSetConstraint(carried, VN_GRAF_SUBMODEL, carried, VN_GRAF_SUBMODEL, VN_REL_POSITION_LIMIT);
    *static_cast<VN_RelPosLimData *>(
        VN_elemdictGetRelation(dict, vn_elementOf(carried), VN_REL_POSITION_LIMIT, chapter(VN_CHAP_MODELS), 0)
            ->data) = *limit;
    // The root moves by 1 per second. After one second the end has moved by 1 with it; after nine
    // it would be near 4.4, so the limit must hold it at 2.
    animate(VN_skeChainRoot(carried), VN_FCV_MODEL_TRANSLATION_X, {{0, -9}, {9, 0}});
    at(0);
    const float before = carried->gtrs.x;
    at(1);
    EXPECT_NEAR(before + 1, carried->gtrs.x, 1e-4f);
    at(9);
    EXPECT_NEAR(2, carried->gtrs.x, 0.01f);
    // An effector cannot be tied to the root of its own chain, which would make the goal depend on
    // the chain itself.
    EXPECT_EQ(0, VN_itemSetConstraint(effector, VN_GRAF_SUBMODEL, VN_skeChainRoot(effector), VN_GRAF_MODEL,
                                      VN_REL_POSITION_CONSTRAINT));
}

TEST_F(ChainScene, AnEffectorWaitsWhileTheUserTurnsItsJoints)
{
    __VN_Model *effector = addChain(3, 0.6f, /*is3D=*/true), *joint = effector->father->father;
    __VN_Model *ball = newModel("ball");
    VN_graflistAddData(list, ball, VN_GRAF_MODEL, VN_ADD_SELECTED);
    auto select = [&](__VN_Model *model, VN_SelectState state) {
        VN_findGlData(list, model, VN_GRAF_MODEL)->selected = state;
    };
    VN_itemSetConstraint(effector, VN_GRAF_SUBMODEL, ball, VN_GRAF_MODEL, VN_REL_POSITION_CONSTRAINT);

    const VN_Vector goal = {2, 3, 1}, bend = {0, 0, 0.2f};
    select(ball, VN_SELECTED_NODE);
    // The list of constraints to update depends on the selection. It must be built again after
    // each change of it and before the update that uses it.
    ASSERT_EQ(1, VN_getConstraintUpdateList(VN_RELGR_TRANSFO, /*camera=*/0));
    VN_modelSetTranslation(ball, &goal, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    VN_sceneConstrUpdate(VN_CNSMODE_TRANSLATION, /*time=*/0, &goal);
    EXPECT_LE(length(effector->gtrs - goal), 0.01f);

    select(ball, VN_SELECTED_NOT);
    select(joint, VN_SELECTED_NODE);
    VN_getConstraintUpdateList(VN_RELGR_TRANSFO, /*camera=*/0);
    VN_modelSetRotation(joint, &bend, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    const VN_Vector turned = effector->gtrs;
    // The selected joint now belongs to the chain of the effector. The update must leave the
    // effector exactly where the turn brought it, although its constraint still asks for the ball.
    VN_sceneConstrUpdate(VN_CNSMODE_ROTATION, /*time=*/0, &bend);
    EXPECT_EQ(0, length(effector->gtrs - turned));
    EXPECT_GT(length(effector->gtrs - goal), 0.1f);
}

TEST_F(ChainScene, AnEffectorMovedByHandIsFollowedAtTheNextEvaluation)
{
    __VN_Model *effector = addChain(3, 0.6f);
    at(0);
    const VN_Vector before = effector->gtrs, offset = {-1, -0.5f, 0.3f};
    // The move stores a goal without bending the chain, so the effector stays put until the next
    // evaluation solves it.
    VN_skeEffectorTrans(effector, offset, /*absolute=*/0, /*fromPosition=*/1);
    EXPECT_EQ(0, length(effector->gtrs - before));
    at(0);
    EXPECT_LE(length(effector->gtrs - before - offset), 0.0048f);
    EXPECT_EQ(VN_IKGOAL_SOLVED, effector->invKin->goalState);

    // When the whole chain is moved by hand, its former goal must not hold it back.
    __VN_Model *root = VN_skeChainRoot(effector);
    const VN_Vector position = {5, 0, 0}, angles = {0, 0, 0.6f}, twice = {2, 2, 2};
    float turn[4][4];
    VN_matrixXyzRotation(&angles, turn);
    // Four ways to move the whole chain by its root. The matrix holds the same rotation as the
    // second way, but takes another path through the code.
    const std::function<void()> changes[] = {
        [&] { VN_modelSafeSetTranslation(root, &position, VN_IN_FATHER, VN_WHOLE_BRANCH, /*centre=*/0); },
        [&] { VN_modelSafeSetRotation(root, &angles, VN_IN_FATHER, VN_WHOLE_BRANCH, /*centre=*/0); },
        [&] { VN_modelSafeSetScaling(root, &twice, VN_IN_FATHER, VN_WHOLE_BRANCH, /*centre=*/0); },
        [&] {
            VN_modelSafeTransformationMatrix(root, turn, VN_IN_FATHER, VN_WHOLE_BRANCH, /*centre=*/0,
                                             VN_CHANGE_PLACEMENT);
        }};
    for (const auto &change : changes) {
        SCOPED_TRACE(&change - changes);
        // Each round first needs a goal that has been solved, or there would be no former goal
        // that could pull the chain back.
        VN_skeEffectorTrans(effector, {0.1f, 0.1f, 0}, /*absolute=*/0, /*fromPosition=*/1);
        at(0);
        ASSERT_EQ(VN_IKGOAL_SOLVED, effector->invKin->goalState);
        const VN_Vector former = effector->gtrs;
        change();
        const VN_Vector moved = effector->gtrs;
        EXPECT_GT(length(moved - former), 1);
        // The goal must have moved along with the chain already, before any evaluation. The next
        // one then finds the effector at its goal and leaves it there.
        EXPECT_LE(length(vn_goalOf(effector) - moved), 1e-4f);
        at(0);
        EXPECT_LE(length(effector->gtrs - moved), 1e-4f);
    }
}

// The scene API evaluates single models. A joint and a model on it need the goal of the whole chain.
TEST_F(ChainScene, OneModelOnAChainIsFoundWhereTheWholeSceneHasIt)
{
    __VN_Model *effector = addChain(3, 0.6f);
    __VN_Model *shoe = addModel("shoe", effector), *sleeve = addModel("sleeve", effector->father->father);
    link(shoe, effector);
    link(sleeve, effector->father->father);
    shoe->trans = sleeve->trans = {0.5f, 0.2f, 0};
    animateGoal(effector, {1, 3, 0}, {4, -1, 1});

    for (__VN_Model *model : {shoe, sleeve, effector->father}) {
        at(1.5f);
        const VN_Vector position = model->gtrs;
        at(0);
        // Time 0 must bring the model somewhere else, or one that was not updated at all would
        // pass the check below.
        EXPECT_GT(length(model->gtrs - position), 0.1f);
        VN_modelUpdate(model, 1.5f);
        EXPECT_LE(length(model->gtrs - position), 0.01f) << model->name;
    }
}
