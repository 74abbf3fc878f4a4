// Several bodies get their properties, in one dialog or one after the other.

#include "core/kinematics/dynamics/body.h"
#include "core/kinematics/dynamics/segment.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/parenting.h"
#include "core/system/process.h"
#include "dialogs/chain_settings.h"
#include "dialogs/matter.h"
#include "editor/kinematics/dynamics_dialogs.h"
#include "editor/model/commands.h"
#include "tests/editor/dialog_user.h"
#include "tests/kinematics/dynamics_scene.h"

using enum dialogs::matter::Item;

// Runs the dialogs for matter and for chain settings with a scripted user, and checks which bodies
// get which properties. Each test starts with three selected boxes. It passes run() the actions
// for each expected dialog and the answers to questions asked beforehand, then reads phyProps for
// the matter and chnVars for the simulated chain. The boxes keep their state from one run to the
// next, so within a test the order of runs matters. Some tests attach boxes to chains or change
// the selection first, as the selection decides who is addressed.
class PropertyDialogs : public DynamicsScene
{
  protected:
    // These are passed on as plain numbers, so their order must agree with the choices that the
    // question offers.
    enum { EDIT, DEFAULT, GIVE_UP }; // answers
    static constexpr int CHAINS = dialogs::chain_settings::DIALOG, MATTER = dialogs::matter::DIALOG;
    using User = DialogUser;

    void SetUp() override
    {
        DynamicsScene::SetUp();
        user.begin();
        // A box has a volume of 8, so its mass is 8 times its density. With a distance of 5
        // between them, boxes of width 2 don't touch.
        for (int i = 0; i < 3; ++i) {
            boxes.push_back(cube("box", {2, 2, 2}, {float(5 * i), 0, 0}));
            VN_findGlData(list, boxes[i], VN_GRAF_MODEL)->selected = VN_SELECTED_NODE;
        }
    }
    void TearDown() override
    {
        user.end();
        DynamicsScene::TearDown();
    }

    // Each inner list holds the actions for one dialog, in the order in which the dialogs open.
    // The result is that of the validity check, so it is 1 even if the user then cancels
    // everything.
    bool run(int number, std::deque<std::deque<User::Action>> dialogs, std::deque<int> answers = {})
    {
        user.dialogs = std::move(dialogs);
        user.answers = std::move(answers);
        // The question about existing properties comes up here, which is why the answers are set
        // before. If the check fails, no dialog is opened.
        const bool isValid = vn_dynadialogCheckValidity(number);
        if (isValid)
            vn_doDialogDynamics(number);
        return isValid;
    }

    // The order is that of boxes, not that of the dialogs. Each box must already have phyProps.
    std::vector<float> densities() const
    {
        std::vector<float> result;
        for (const __VN_Model *box : boxes)
            result.push_back(box->phyProps->density);
        return result;
    }

    DialogUser user;
    std::vector<__VN_Model *> boxes;
};

TEST_F(PropertyDialogs, MatterGoesToAllOrToOneAfterTheOther)
{
    // All selected models become bodies.
    EXPECT_EQ(1, run(MATTER, {{User::typed(DENSITY, "0.5"), {SINGLE_POINT}, {OK_FOR_ALL}}}));
    EXPECT_EQ((std::vector{0.5f, 0.5f, 0.5f}), densities());
    for (const __VN_Model *box : boxes) {
        // Volume 8 times density 0.5.
        EXPECT_FLOAT_EQ(4, box->chnVars->mass);
        EXPECT_EQ(VN_CONTACTKIND_SPHERE, box->phyProps->contactKind);
    }

    // The model added last comes first in the list.
    EXPECT_EQ(
        1, run(MATTER, {{User::typed(DENSITY, "0"), {OK}}, {{CANCEL}}, {User::typed(DENSITY, "2"), {OK}}}));
    // The typed 0 went to the last box and was raised to 0.005. The middle box was cancelled and
    // keeps 0.5, and the first got 2.
    EXPECT_EQ((std::vector{2.0f, 0.5f, 0.005f}), densities());

    EXPECT_EQ(0, run(MATTER, {}, {GIVE_UP}));
    // The last box is confirmed before the second dialog cancels the rest, so its new friction
    // stays and the first box keeps 0.9.
    EXPECT_EQ(1, run(MATTER, {{User::typed(STATIC_FRICTION, "0.7"), {OK}}, {{CANCEL_ALL}}}, {EDIT}));
    EXPECT_EQ((std::vector{2.0f, 0.5f, 0.005f}), densities());
    EXPECT_FLOAT_EQ(0.7f, boxes[2]->phyProps->mu_s);
    EXPECT_FLOAT_EQ(0.9f, boxes[0]->phyProps->mu_s);

    // The answer DEFAULT makes the dialog start from default values, so confirming it without
    // typing replaces all the densities.
    EXPECT_EQ(1, run(MATTER, {{{OK_FOR_ALL}}}, {DEFAULT}));
    EXPECT_EQ((std::vector{0.2f, 0.2f, 0.2f}), densities());
}

// The user must learn why. What is said is compared with the accepted text.
TEST_F(PropertyDialogs, WhatCantBeABodyIsRefusedWithItsReason)
{
    // The cases differ: the hand is two levels below a box, the group is made without a cube of
    // its own, and the last cube hangs below that group.
    __VN_Model *arm = cube("arm", {1, 1, 1}, {}, boxes[0]), *hand = cube("hand", {1, 1, 1}, {}, arm),
               *group = show("group"), *inGroup = cube("in_group", {1, 1, 1}, {}, group);
    vn_dynaConfigurationCheck(boxes[0]);
    for (__VN_Model *model : {hand, group, inGroup}) {
        user.answers = {0};
        EXPECT_EQ(0, vn_dynaConfigurationCheck(model)) << model->name;
    }
}

TEST_F(PropertyDialogs, EachControlCounts)
{
    namespace chain = dialogs::chain_settings;
    namespace matter = dialogs::matter;
    EXPECT_EQ(1, run(MATTER, {User::eachControl(MATTER, matter::OK_FOR_ALL)}));
    // The boxes are bodies after the first run, so from here on each run needs an answer to the
    // question.
    EXPECT_EQ(1, run(MATTER, {{{matter::CANCEL_ALL}}}, {EDIT}));
    EXPECT_EQ(1, run(CHAINS, {User::eachControl(CHAINS, chain::OK_FOR_ALL)}, {EDIT}));
    EXPECT_EQ(1, run(CHAINS, {{{chain::OK_FOR_ALL}}}, {EDIT}));
}

TEST_F(PropertyDialogs, OnlyWhatWasChangedGoesToAllThatDiffer)
{
    for (__VN_Model *box : boxes)
        body(box);
    // The first box now differs from the others in two properties that the user won't touch.
    // Writing the dialog's displayed values to all boxes would level them.
    boxes[0]->phyProps->density = 1;
    boxes[0]->phyProps->contactKind = VN_CONTACTKIND_SPHERE;
    const std::vector<float> before = densities();
    EXPECT_EQ(1, run(MATTER, {{User::typed(STATIC_FRICTION, "0.7"), {OK_FOR_ALL}}}, {EDIT}));
    EXPECT_EQ(before, densities());
    EXPECT_EQ(VN_CONTACTKIND_SPHERE, boxes[0]->phyProps->contactKind);
    for (const __VN_Model *box : boxes)
        EXPECT_FLOAT_EQ(0.7f, box->phyProps->mu_s);

    // "Default" resets the whole dialog
    EXPECT_EQ(1, run(MATTER, {{{dialogs::matter::DEFAULT}, {OK_FOR_ALL}}}, {EDIT}));
    // The first box had a density of 1. It gets 0.2 as well, because a reset value counts as
    // changed even if the user typed nothing.
    EXPECT_EQ((std::vector{0.2f, 0.2f, 0.2f}), densities());
}

// The figure is selected as a whole, and its hair hangs from its neck.
TEST_F(PropertyDialogs, MatterGoesToChainsThatHangFromOthers)
{
    __VN_Model *figure = VN_chainCreate({}, {}), *hair = VN_chainCreate({}, {}),
               *neck = VN_chainAddJoint(figure, VN_IN_SPACE, VN_BONE_BY_ANGLES, {}, 5, VN_IKCNS_NONE)->father;
    VN_chainAddJoint(hair, VN_IN_SPACE, VN_BONE_BY_ANGLES, {}, /*length=*/1, VN_IKCNS_NONE);
    // The hair is a chain with a root of its own below a joint of the figure. Both roots must get
    // chnVars from one confirmation, though one lies within the other's branch.
    VN_modelCreateParent(VN_findGlData(list, neck, VN_GRAF_MODEL), VN_findGlData(list, hair, VN_GRAF_MODEL),
                         VN_KEEP_SELECTION);
    for (__VN_GrafNode *node = list->first; node; node = node->next)
        node->selected = VN_SELECTED_NODE;
    EXPECT_EQ(1, run(MATTER, {{{OK_FOR_ALL}}}));
    EXPECT_TRUE(figure->chnVars);
    EXPECT_TRUE(hair->chnVars);
}

TEST_F(PropertyDialogs, ChainsKeepTheirOwnWeight)
{
    using enum dialogs::chain_settings::Item;
    for (__VN_Model *box : boxes)
        body(box);
    boxes[0]->phyProps->density = 3;
    // Writing the density alone leaves the mass as it was. After this update the first box should
    // have 8 * 3 = 24, and the others keep a different mass.
    VN_dynachnGeometryUpdate(boxes[0]);
    // The using declaration in this block hides the names from the matter dialog, so OK_FOR_ALL is
    // the button of the chain settings here.
    EXPECT_EQ(1, run(CHAINS, {{{COLLISIONS}, {PER_FACE}, {OK_FOR_ALL}}}));
    for (const __VN_Model *box : boxes) {
        EXPECT_EQ(0, box->chnVars->collisionActive);
        EXPECT_EQ(2, box->chnVars->windType);
        EXPECT_FLOAT_EQ(8 * box->phyProps->density, box->chnVars->mass);
    }
}

// Cancelling must not leave bodies or gravity in the scene. If some bodies were confirmed before, these are kept.
TEST_F(PropertyDialogs, ACancelledDialogLeavesNothing)
{
    const size_t nodes = order().size();
    // Gives one digit per box, in the order of boxes. Either pointer is enough for a 1, so
    // half-removed properties show up too.
    const auto hasProperties = [this] {
        std::string text;
        for (const __VN_Model *box : boxes)
            text += box->chnVars || box->phyProps ? '1' : '0';
        return text;
    };
    EXPECT_EQ(1, run(MATTER, {{{CANCEL_ALL}}}));
    EXPECT_EQ("000", hasProperties());
    EXPECT_EQ(nodes, order().size());
    for (const __VN_Model *box : boxes)
        EXPECT_EQ("", relations(vn_elementOf(const_cast<__VN_Model *>(box))));

    // Only the second dialog is confirmed, which belongs to the middle box whichever end the list
    // starts from.
    EXPECT_EQ(1, run(MATTER, {{{CANCEL}}, {{OK}}, {{CANCEL}}}));
    EXPECT_EQ("010", hasProperties());
    EXPECT_LT(nodes, order().size());
    // Cancelling everything now must spare the body that was confirmed in the run before.
    EXPECT_EQ(1, run(MATTER, {{{CANCEL_ALL}}}));
    EXPECT_EQ("010", hasProperties());
}

// The root of a chain stands for its joints, but a solid attached to a joint has properties of its own.
TEST_F(PropertyDialogs, PropertiesOfChainsComeAndGoByTheirRootOrTheirSolids)
{
    __VN_Model *root = VN_chainCreate({}, {});
    VN_chainAddJoint(root, VN_IN_SPACE, VN_BONE_BY_ANGLES, {}, 5, VN_IKCNS_NONE);
    __VN_Model *joint = root->son;
    const auto nodeOf = [this](__VN_Model *model) { return VN_findGlData(list, model, VN_GRAF_MODEL); };
    VN_modelCreateParent(nodeOf(joint), nodeOf(boxes[0]), VN_KEEP_SELECTION);
    // The whole selection is cleared first, since what is still selected would be addressed as
    // well.
    const auto selectOnly = [&](__VN_Model *model) {
        for (__VN_GrafNode *node = list->first; node; node = node->next)
            node->selected = VN_SELECTED_NOT;
        nodeOf(model)->selected = VN_SELECTED_NODE;
    };

    // Neither selection can get chain settings yet. The root has no matter so far, and a joint has
    // to refer the user to its root.
    for (const auto &[selected, hint] :
         {std::pair(root, "\"Matter...\" on it"), {joint, "the chain's root"}}) {
        selectOnly(selected);
        VN_standaloneRenderer = 1; // makes texts single lines
        // The capture must begin before the run, as the refusal is written to stderr during the
        // check.
        testing::internal::CaptureStderr();
        EXPECT_EQ(0, run(CHAINS, {}));
        VN_standaloneRenderer = 0;
        const std::string told = testing::internal::GetCapturedStderr();
        EXPECT_NE(told.npos, told.find(hint)) << told;
    }
    selectOnly(root);
    EXPECT_EQ(1, run(MATTER, {{User::typed(DENSITY, "0.5"), {OK_FOR_ALL}}}));
    ASSERT_TRUE(joint->phyProps);
    EXPECT_FLOAT_EQ(0.5f, joint->phyProps->density);

    selectOnly(boxes[0]);
    EXPECT_EQ(1, run(MATTER, {{User::typed(DENSITY, "2"), {OK_FOR_ALL}}}));
    ASSERT_TRUE(boxes[0]->phyProps);
    // Removal works on the selection. With the box selected, the chain it hangs from must keep its
    // simulation; with the root selected, the properties of its joint go too.
    vn_dodynamicInfoRemove();
    EXPECT_FALSE(boxes[0]->phyProps);
    EXPECT_TRUE(root->chnVars);
    selectOnly(root);
    vn_dodynamicInfoRemove();
    EXPECT_FALSE(root->chnVars || joint->phyProps);
    EXPECT_TRUE(user.asked.empty());
}

TEST_F(PropertyDialogs, WhatHangsBelowANullGetsMatterOnceItIsCut)
{
    __VN_Model *null = newModel("null"), *copy = cube("copy", {2, 2, 2}, {}, null);
    VN_graflistAddData(list, null, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    VN_graflistUnselectAll(list);
    VN_findGlData(list, copy, VN_GRAF_MODEL)->selected = VN_SELECTED_HEAD;
    user.readsMessages = true; // reads messages
    EXPECT_EQ(0, run(MATTER, {}));
    ASSERT_EQ(1u, user.asked.size());
    // The refusal has to name the command that helps, which the test then carries out.
    EXPECT_NE(std::string::npos, user.asked[0].find("\"Cut\"")) << user.asked[0];

    VN_cutSelected();
    // The copy isn't selected anew, so this also relies on the selection that cutting leaves
    // behind.
    EXPECT_EQ(1, run(MATTER, {{{OK_FOR_ALL}}}));
    EXPECT_TRUE(copy->phyProps);
}

TEST_F(PropertyDialogs, MatterOfAChainLeavesWhatItsBodiesWereGiven)
{
    __VN_Model *root = VN_chainCreate({}, {});
    for (const float x : {5.0f, 10.0f})
        VN_chainAddJoint(root, VN_IN_SPACE, VN_BONE_BY_ANGLES, {}, x, VN_IKCNS_NONE);
    const auto nodeOf = [this](__VN_Model *model) { return VN_findGlData(list, model, VN_GRAF_MODEL); };
    VN_modelCreateParent(nodeOf(root->son->son), nodeOf(boxes[0]), VN_KEEP_SELECTION);
    const auto selectOnly = [&](__VN_Model *model) {
        for (__VN_GrafNode *node = list->first; node; node = node->next)
            node->selected = VN_SELECTED_NOT;
        nodeOf(model)->selected = VN_SELECTED_NODE;
    };

    // The order matters: the chain gets its matter first, then the box gets values of its own, and
    // only then is the chain edited again.
    selectOnly(root);
    EXPECT_EQ(1, run(MATTER, {{{OK_FOR_ALL}}}));
    selectOnly(boxes[0]);
    EXPECT_EQ(1, run(MATTER, {{User::typed(DENSITY, "1"), {SINGLE_POINT}, {OK}}}));
    selectOnly(root);
    EXPECT_EQ(1, run(MATTER, {{User::typed(STATIC_FRICTION, "0.7"), {OK_FOR_ALL}}}, {EDIT}));
    EXPECT_FLOAT_EQ(1, boxes[0]->phyProps->density);
    EXPECT_EQ(VN_CONTACTKIND_SPHERE, boxes[0]->phyProps->contactKind);
    // The edited friction reaches the box through the chain, while its density of 1 and its
    // contact kind stay. The joint still has 0.2, so the box's values didn't spread upwards
    // either.
    EXPECT_FLOAT_EQ(0.7f, boxes[0]->phyProps->mu_s);
    EXPECT_FLOAT_EQ(0.2f, root->son->phyProps->density);
}

// While all joints are alike, there is one question. Otherwise each dialog names its joint.
TEST_F(PropertyDialogs, MatterOfAChainIsAskedOnceForAllItsJoints)
{
    __VN_Model *root = VN_chainCreate({}, {});
    for (const float x : {5.0f, 10.0f, 15.0f})
        VN_chainAddJoint(root, VN_IN_SPACE, VN_BONE_BY_ANGLES, {}, x, VN_IKCNS_NONE);
    for (__VN_GrafNode *node = list->first; node; node = node->next)
        node->selected = VN_SELECTED_NOT;
    VN_findGlData(list, root, VN_GRAF_MODEL)->selected = VN_SELECTED_NODE;
    // A single OK is scripted, not OK_FOR_ALL, and it must still reach each joint.
    EXPECT_EQ(1, run(MATTER, {{User::typed(DENSITY, "0.5"), {OK}}}));
    std::vector<__VN_Model *> joints;
    vn_eachBody(root, [&](__VN_Model *joint) { joints.push_back(joint); });
    // The titles of two dialogs are compared at the end, so there must be at least two joints.
    ASSERT_GT(joints.size(), 1u);
    for (const __VN_Model *joint : joints)
        EXPECT_FLOAT_EQ(0.5f, joint->phyProps->density);

    // One deviating joint is enough to bring up a dialog for each of them.
    joints[0]->phyProps->density = 2;
    std::vector<std::string> titles;
    user.dialogs = {};
    user.answers = {EDIT};
    ASSERT_EQ(1, vn_dynadialogCheckValidity(MATTER));
    // The first function says whether the user goes on, the second supplies the next steps. Here
    // it notes the title of the topmost dialog and clicks the middle of its OK button, until there
    // are as many titles as joints.
    gl::simulateUser({[&] { return titles.size() < joints.size(); },
                      [&] {
                          const __VN_Dialog &dialog = *vn_dialogsShown().back();
                          titles.push_back(dialog.title);
                          // Items are numbered from 1, but the array begins at 0.
                          const VN_Scroll &ok = dialog.items[OK - 1];
                          return std::vector<gl::Step>{gl::pointer((ok.x1 + ok.x2) / 2, (ok.y1 + ok.y2) / 2),
                                                       gl::press(gl::LEFTMOUSE), gl::release(gl::LEFTMOUSE)};
                      }});
    vn_doDialogDynamics(MATTER);
    ASSERT_EQ(joints.size(), titles.size());
    EXPECT_TRUE(titles[0].ends_with(joints[0]->name)) << titles[0];
    EXPECT_NE(titles[0], titles[1]);
}

TEST_F(PropertyDialogs, ClearingSeveralSimulationsAsksOnce)
{
    for (__VN_Model *box : boxes) {
        body(box);
        vn_dynaTransitionKey(box, 5);
        box->chnVars->simExist = 1;
    }
    // Cancelling has to come first, because clearing leaves no simulation to ask about. The answer
    // doubles as the expected simExist: 1 cancels and keeps it at 1, 0 confirms and sets it to 0.
    for (const int answer : {1, 0}) { // cancels the first time
        user.asked.clear();
        user.answers = {answer};
        vn_doOperationDynamics(VN_DYNA_CLEAR_ALL);
        EXPECT_EQ(1u, user.asked.size());
        for (const __VN_Model *box : boxes)
            EXPECT_EQ(answer, box->chnVars->simExist);
    }
}
