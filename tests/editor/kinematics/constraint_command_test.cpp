// Constraints are set and released with the menu and by clicks.

#include <map>
#include <utility>

#include "core/anim/fcurve_types.h"
#include "core/anim/savekey.h"
#include "core/database/relation_types.h"
#include "core/database/reldata.h"
#include "core/deform/wave.h"
#include "core/kinematics/constraint.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/matter/camera.h"
#include "core/model/parenting.h"
#include "dialogs/position_limit.h"
#include "dialogs/rotation_limit.h"
#include "dialogs/symmetry.h"
#include "editor/kinematics/constraint.h"
#include "editor/kinematics/constraint/limit_dialogs.h"
#include "editor/motion/constrain.h"
#include "platform/irix/clock.h"
#include "tests/database/saved_scene.h"
#include "tests/editor/dialog_user.h"
#include "tests/editor/view/pointer.h"

using namespace dialogs;

// Fixture for constraint commands. It shows four models, lets a test select some of them and click
// a reference, and reads the outcome back as text. In that text an entry is the number of the
// relation and the name of the other object, so the model shown as "c" is listed as "c1".
class ConstraintCommands : public SavedScene
{
  protected:
    void SetUp() override
    {
        SavedScene::SetUp();
        for (const char *name : {"a", "b", "c", "d"})
            shown[name] = show(name);
    }

    // The map's operator[] yields null for a name that SetUp() has not shown. Objects made later,
    // such as "hat" or the joints of a chain, are therefore held in local variables instead.
    __VN_Model *model(const char *name) { return shown[name]; }
    __VN_GrafNode *node(const char *name) { return VN_findGlData(list, model(name), VN_GRAF_MODEL); }
    void select(__VN_Model *each, bool on = true)
    {
        VN_findGlData(list, each, VN_GRAF_MODEL)->selected = on ? VN_SELECTED_NODE : VN_SELECTED_NOT;
    }

    // Returns the constraints with the names of their objects: "111 c1".
    std::string constraints(const char *name) { return relations(vn_elementOf(model(name))); }

    // Runs a command as if the named model were under the pointer, and returns what it wrote to
    // stderr. An empty string means that it made no complaint, which is how the tests tell
    // acceptance from refusal.
    template <class Command>
    std::string click(const char *name, Command command)
    {
        Pointer pointer;
        // The target is a static member of Pointer, not part of the event. It is looked up before
        // the capture starts, so only output of the command itself is returned.
        Pointer::under = node(name);
        testing::internal::CaptureStderr();
        command(&pointer.event);
        return testing::internal::GetCapturedStderr();
    }
    std::string constrainTo(const char *reference, int relation)
    {
        return click(reference, [=](VN_Event *event) { VN_motionSelectConstraint(event, relation); });
    }

  private:
    std::map<std::string, __VN_Model *> shown;
};

TEST_F(ConstraintCommands, AllSelectedObjectsFollowTheOneThatIsClicked)
{
    for (const char *name : {"a", "b", "c"})
        select(model(name));
    // The reference c is selected too. It is passed over without a message, so a selection that
    // includes the reference is no error.
    EXPECT_EQ("", constrainTo("c", VN_REL_POSITION_CONSTRAINT));
    EXPECT_EQ("111 c1", constraints("a"));
    EXPECT_EQ("111 c1", constraints("b"));
    EXPECT_EQ("", constraints("c"));

    // A refused relation must leave the constraints that exist alone, which is checked on a after
    // both attempts.
    EXPECT_NE("", constrainTo("c", VN_REL_NORMAL_CONSTRAINT)) << "no mesh";
    EXPECT_NE("", constrainTo("c", VN_REL_TANGENT_CONSTRAINT)) << "no curve";
    EXPECT_EQ("111 c1", constraints("a"));
}

TEST_F(ConstraintCommands, AnObjectFollowsWhatItCoversNotItself)
{
    select(model("b"));
    EXPECT_NE("", constrainTo("b", VN_REL_POSITION_CONSTRAINT)) << "nothing else is there";
    // Now a lies beneath b at the same spot. The click still names b, but since b is the selected
    // object, the reference becomes a.
    Pointer::alsoUnder = node("a");
    EXPECT_EQ("", constrainTo("b", VN_REL_POSITION_CONSTRAINT));
    EXPECT_EQ("111 a1", constraints("b"));
}

// The constrained objects flash before they move. The pause for that must not depend on their number.
TEST_F(ConstraintCommands, HoweverManyAreConstrainedTheUserWaitsOnce)
{
    PresentUser user;
    user.readsMessages = true;
    // Being static, the variable can be used by both clock functions without a capture. A static
    // is initialised only once, so it is set to zero separately for the case that the test is
    // repeated in one process.
    static double waited;
    waited = 0;
    // In this clock a pause only adds to the time that is read back. The test takes no real time,
    // and the sum of the pauses can be measured.
    const irix::Clock former =
        irix::setClock({[] { return waited; }, [](double seconds) { waited += seconds; }});
    // The factor is a global, so its value is kept and put back after the click. With 1, the
    // measured pause does not depend on what was set before.
    const float factor = std::exchange(VN_pauseFactor, 1);
    for (const char *name : {"a", "b", "d"})
        select(model(name));
    constrainTo("c", VN_REL_POSITION_CONSTRAINT);
    VN_pauseFactor = factor;
    irix::setClock(former);

    for (const char *name : {"a", "b", "d"})
        EXPECT_EQ("111 c1", constraints(name)) << name;
    EXPECT_GT(waited, 0) << "they are shown";
    // The bound would catch a pause for each object: with 0.4 seconds for each of the three, the
    // sum would be 1.2.
    EXPECT_LT(waited, 1);
}

// Before the user picks a reference, the selected object is named, or refused with a reason.
TEST_F(ConstraintCommands, TheSelectedSpotIsNamedOrRefused)
{
    light *spot = VN_newLight(VN_LIGHT_SPOT);
    __VN_GrafNode *node = VN_findGlData(list, spot, VN_GRAF_SPOT);
    node->selected = VN_SELECTED_NODE;
    const std::string name = VN_elemdictFindTrueElemFromGrafNode(node, nullptr, nullptr)->listNode->name;
    // Like click(), but for functions that need no pointer: it returns what the command wrote to
    // stderr.
    const auto told = [](auto command) {
        testing::internal::CaptureStderr();
        command();
        return testing::internal::GetCapturedStderr();
    };
    EXPECT_FALSE(vn_refusesConstraint(VN_REL_POSITION_CONSTRAINT));
    // The message is expected only while progress is told, so the flag is switched on for this one
    // call and then off again.
    VN_tellsProgress = 1;
    EXPECT_TRUE(
        told([] { vn_tellConstrained(VN_REL_POSITION_CONSTRAINT); }).starts_with("\"" + name + "\" will be"));
    VN_tellsProgress = 0;
    EXPECT_FALSE(name.ends_with("_int"));
    // The spot accepted a position constraint above, so the refusal depends on the relation. It
    // must both return true and give a reason.
    for (const int relation : {VN_REL_DIRECTION_CONSTRAINT, VN_REL_UP_VECTOR_CONSTRAINT})
        EXPECT_NE("", told([=] { EXPECT_TRUE(vn_refusesConstraint(relation)) << relation; }));

    wave_list_struct *wave = vn_waveAllocate();
    vn_waveCreateIconMdl(wave);
    VN_graflistAddData(list, wave, VN_GRAF_WAVE, VN_ADD_UNSELECTED);
    __VN_GrafNode *ripple = VN_findGlData(list, wave, VN_GRAF_WAVE);
    // Exchanging the two states hands the selection from the spot to the wave, which makes the
    // wave the only candidate for the next check.
    std::swap(node->selected, ripple->selected);
    EXPECT_NE("", told([] { EXPECT_TRUE(vn_refusesConstraint(VN_REL_POSITION_CONSTRAINT)); }));
    VN_graflistDeleteGrafnode(list, ripple);
    // The spot is selected again, so the last check has a mixed selection: the spot, which was
    // refused a direction constraint when alone, and a model that can have one.
    node->selected = VN_SELECTED_NODE;

    select(model("a")); // one valid object is enough
    EXPECT_FALSE(vn_refusesConstraint(VN_REL_DIRECTION_CONSTRAINT));
}

TEST_F(ConstraintCommands, ACircleIsRefusedAndNothingElseIsLost)
{
    select(model("a"));
    constrainTo("b", VN_REL_POSITION_CONSTRAINT);
    // Without this, a would still be selected and would also be constrained to c by the next
    // click.
    select(model("a"), false);
    select(model("b"));
    constrainTo("c", VN_REL_ORIENTATION_CONSTRAINT);
    // Since a follows b, each of these would close the circle from b to a and back. The
    // orientation constraint is the telling case: b already has one to c, and the refused attempt
    // must not replace it.
    for (const int relation : {VN_REL_POSITION_CONSTRAINT, VN_REL_SCALING_CONSTRAINT,
                               VN_REL_ORIENTATION_CONSTRAINT, VN_REL_SYMMETRY_CONSTRAINT}) {
        constrainTo("a", relation);
        EXPECT_EQ("114 c1", constraints("b")) << relation;
    }
    // A model that rests on a part of itself would climb with each frame.
    VN_modelCreateParent(node("b"), node("d"), VN_KEEP_SELECTION);
    // d is now a son of b and leaves this list. model("d") still finds it, because that lookup
    // uses the fixture's own map.
    std::erase(models, model("d"));
    select(model("d"), false);
    // Both planes depend on b: d is its son, and a follows it by the position constraint made at
    // the start.
    for (const int relation : {VN_REL_POSITION_CONSTRAINT, VN_REL_BOUND_PLANE, VN_REL_PIVOT_PLANE})
        for (const char *plane : {"d", "a"}) {
            constrainTo(plane, relation);
            EXPECT_EQ("114 c1", constraints("b")) << relation << plane;
        }
    // c does not depend on b, so the same kind of relation is accepted here. This shows that the
    // refusals above were due to the reference.
    constrainTo("c", VN_REL_BOUND_PLANE);
    EXPECT_EQ("114 c1, 117 c1", constraints("b"));
    // The plane is released again so that b is back to "114 c1", which the check after the two
    // points expects.
    vn_relaxConstraintTo(node("b"), node("c"), VN_REL_BOUND_PLANE);

    Pointer pointer;
    Pointer::sequence = {node("d"), node("a")};
    // The second click is queued before the command starts, because the command is handed only the
    // first one. What lies under each pick comes from the sequence: first d, then a.
    vn_pushQE(VN_EVENT_VIEW, 1, gl::LEFTMOUSE, 10, 10, &pointer.view);
    VN_Event first = pointer.event;
    VN_motionSelect2PntsConstr(&first, /*unused=*/0);
    EXPECT_EQ("114 c1", constraints("b")) << "two points";
    EXPECT_EQ("111 b1", constraints("a"));
}

TEST_F(ConstraintCommands, AGroupRestsOnAPlaneByItsPartsOrAsAWhole)
{
    // Hangs the son below the father. Relation 110 in the expected texts is the link from a son to
    // its father.
    const auto join = [this](const char *father, const char *son) {
        VN_modelCreateParent(node(father), node(son), VN_KEEP_SELECTION);
        takeModels();
    };
    const auto constrain = [this](__VN_Model *each) {
        select(each);
        constrainTo("d", VN_REL_BOUND_PLANE);
        select(each, false);
    };
    constrain(model("a"));
    constrain(model("c"));
    join("b", "a");
    EXPECT_EQ("110 b1, 117 d1", constraints("a"));
    select(model("b"));
    // The part a already rests on d, so its father b is refused the same plane and gets no
    // relation at all.
    EXPECT_NE("", constrainTo("d", VN_REL_BOUND_PLANE));
    EXPECT_EQ("", constraints("b"));

    // A model below another one in the group already rests through that one.
    __VN_Model *hat = show("hat");
    constrain(hat);
    model("a")->type = VN_MODELTYPE_MESH;
    VN_modelCreateParent(node("a"), VN_findGlData(list, hat, VN_GRAF_MODEL), VN_KEEP_SELECTION);
    // When hat was hung below a it lost its own "117 d1", while a kept the plane for both of them.
    EXPECT_EQ("110 a1", relations(vn_elementOf(hat)));
    EXPECT_EQ("110 b1, 117 d1", constraints("a"));

    // c rests on d itself. Once b and its parts hang below c, the plane of a is dropped, although
    // a is two levels down, and only that of c remains.
    join("c", "b");
    EXPECT_EQ("110 b1", constraints("a"));
    EXPECT_EQ("117 d1", constraints("c"));
}

TEST_F(ConstraintCommands, SelectedObjectsLetGoOfTheOneThatIsClicked)
{
    for (const char *name : {"a", "b"})
        select(model(name));
    constrainTo("c", VN_REL_POSITION_CONSTRAINT);
    constrainTo("d", VN_REL_ORIENTATION_CONSTRAINT);
    // Only a gets the pair of points, so that a and b differ in what a click on c has to remove.
    VN_edElmSetPntsConstr(model("a"), model("c"), model("d"), nullptr, VN_REL_TWO_POINT_CONSTRAINT);
    EXPECT_EQ(3, vn_countConstraints(node("a")));
    select(model("b"), false);

    // The result 1 means that a click must still choose the reference. With a single constraint
    // left, the later call removes it at once and returns 0. It also returns 0 when there is
    // nothing to remove, but then with a message.
    EXPECT_EQ(1, VN_motionRelaxConstraint()) << "there are several to choose from";
    click("c", VN_relaxConstraintByMouse);
    // The click on c also removed the half of the pair that refers to d. The orientation
    // constraint to d is separate and stays.
    EXPECT_EQ("114 d1", constraints("a")) << "two points go together";
    EXPECT_EQ("111 c1, 114 d1", constraints("b")) << "it isn't selected";
    EXPECT_EQ(0, VN_motionRelaxConstraint());
    EXPECT_EQ("", constraints("a"));
    testing::internal::CaptureStderr();
    EXPECT_EQ(0, VN_motionRelaxConstraint());
    EXPECT_EQ("Nothing that is selected has a constraint.\n", testing::internal::GetCapturedStderr());
}

TEST_F(ConstraintCommands, PointsArePickedOneByOne)
{
    select(model("a"));
    Pointer pointer;
    // b comes up twice in a row, yet the outcome must be a pair of two different objects, b and c.
    Pointer::sequence = {node("b"), node("b"), node("c"), node("b"), node("c")};
    const int colour = node("b")->colour;
    vn_pushQE(VN_EVENT_VIEW, 2, gl::LEFTMOUSE, 10, 10, &pointer.view);
    vn_pushQE(VN_EVENT_VIEW, 1, gl::LEFTMOUSE, 10, 10, &pointer.view);
    VN_Event first = pointer.event;
    VN_motionSelect2PntsConstr(&first, /*unused=*/0);
    EXPECT_EQ("127 b1, 127 c1", constraints("a"));
    // Picking must leave no trace on the reference: b has the colour noted beforehand and is not
    // selected.
    EXPECT_EQ(colour, node("b")->colour);
    EXPECT_EQ(VN_SELECTED_NOT, node("b")->selected);

    select(model("a"), false);
    vn_pushQE(VN_EVENT_VIEW, 1, gl::LEFTMOUSE, 10, 10, &pointer.view);
    first = pointer.event;
    testing::internal::CaptureStderr();
    VN_motionSelect2PntsConstr(&first, /*unused=*/0);
    EXPECT_NE(testing::internal::GetCapturedStderr().find("Select the model"), std::string::npos);
}

TEST_F(ConstraintCommands, LimitsComeFromTheirDialogs)
{
    using enum dialogs::position_limit::Item;
    select(model("a"));
    PresentUser user;

    // A box around the world's origin: X ends at 5.
    user.dialogs = {{{WORLD}, {X_HAS_UPPER}, DialogUser::typed(X_UPPER, "5"), {OK}}};
    // False means that the limit is complete, as the world needs no reference. The sphere below is
    // relative to an object, so there the dialog returns true and a click has to follow.
    EXPECT_FALSE(vn_positionLimitDialog());
    const VN_ARelation *limit = VN_elemdictGetRelation(dict, vn_elementOf(model("a")), VN_REL_POSITION_LIMIT,
                                                       chapter(VN_CHAP_MODELS), /*n=*/0);
    ASSERT_TRUE(limit && limit->data);
    const auto &limits = *static_cast<VN_RelPosLimData *>(limit->data);
    // Only the side that was ticked may be active. An upper limit of 5 on X must not switch on a
    // lower one.
    EXPECT_TRUE(limits.isRefWorld && limits.isAreaBox && limits.maxActive[0] && !limits.minActive[0]);
    EXPECT_FLOAT_EQ(5, limits.maxLimit[0]);

    // Relative to another object, which must be picked. The dialog changes the existing limit.
    select(model("a"), false);
    select(model("b"));
    user.dialogs = {{{SPHERE}, DialogUser::typed(RADIUS, "3"), {OK}}};
    EXPECT_TRUE(vn_positionLimitDialog());

    // Limits in the wrong order are exchanged.
    user.dialogs = {{{rotation_limit::X_HAS_LOWER},
                     {rotation_limit::X_HAS_UPPER},
                     DialogUser::typed(rotation_limit::X_LOWER, "90"),
                     DialogUser::typed(rotation_limit::X_UPPER, "-90"),
                     {rotation_limit::OK}}};
    vn_rotationLimitDialog();
    limit = VN_elemdictGetRelation(dict, vn_elementOf(model("b")), VN_REL_ROTATION_LIMIT,
                                   chapter(VN_CHAP_MODELS), /*n=*/0);
    ASSERT_TRUE(limit && limit->data);
    const auto &turn = *static_cast<VN_RelRotLimData *>(limit->data);
    EXPECT_FLOAT_EQ(-90, turn.minLimit[0]);
    EXPECT_FLOAT_EQ(90, turn.maxLimit[0]);
}

// Parts that are selected with their branch follow their father, and need no constraints of their own.
TEST_F(ConstraintCommands, AModelIsConstrainedWithoutItsParts)
{
    VN_modelCreateParent(node("a"), node("b"), VN_KEEP_SELECTION);
    takeModels();
    // This selects b along with a, so the commands below meet both models and must leave out b.
    VN_selectGrafnode(list, node("a"), VN_WHOLE_BRANCH);
    PresentUser user;
    user.dialogs = {{{position_limit::WORLD}, {position_limit::OK}}, {{rotation_limit::OK}}};
    EXPECT_FALSE(vn_positionLimitDialog());
    vn_rotationLimitDialog();
    user.end();
    EXPECT_EQ("", constrainTo("c", VN_REL_SYMMETRY_CONSTRAINT));
    // The entries 102 and 103 are the two limits, which refer to the constrained model itself. 150
    // is the symmetry with c. The son b has nothing but the link to its father.
    EXPECT_EQ("150 c1, 102 a1, 103 a1", constraints("a"));
    EXPECT_EQ("110 a1", constraints("b"));
}

TEST_F(ConstraintCommands, PartsOfChainsSayWhatTheyIgnore)
{
    __VN_Model *root = VN_chainCreate({}, {}),
               *knee =
                   VN_chainAddJoint(root, VN_IN_PLANE, VN_BONE_BY_ANGLES, {}, /*length=*/4, VN_IKCNS_NONE),
               *foot =
                   VN_chainAddJoint(knee, VN_IN_PLANE, VN_BONE_BY_ANGLES, {}, /*length=*/4, VN_IKCNS_NONE),
               *hip = root->son;
    takeModels();
    // An empty text stands for a refusal: a message is expected and the relation must be absent.
    // Otherwise the click must be silent and the relation present.
    const struct {
        __VN_Model *part;
        int relation;
        const char *expected;
    } cases[] = {
        {hip, VN_REL_POSITION_CONSTRAINT, ""},        {knee, VN_REL_POSITION_CONSTRAINT, "111 a1"},
        {foot, VN_REL_POSITION_CONSTRAINT, "111 a1"}, {knee, VN_REL_DIRECTION_CONSTRAINT, ""},
        {foot, VN_REL_SCALING_CONSTRAINT, ""},        {root, VN_REL_DIRECTION_CONSTRAINT, "116 a1"},
    };
    for (const auto &[part, relation, expected] : cases) {
        select(part);
        const std::string told = constrainTo("a", relation);
        EXPECT_EQ(!*expected, !told.empty()) << part->name << relation << told;
        // Joints can have other relations too, so the entry is searched for instead of comparing
        // the whole text. The separators at both ends make it match whole entries only: "111 a1"
        // is not found in "111 a12".
        const std::string present = ", " + relations(vn_elementOf(part)) + ", ";
        EXPECT_EQ(!*expected, present.find(", " + std::to_string(relation) + " a1, ") == present.npos)
            << part->name << present;
        select(part, false);
    }
    // Without a click, the return value tells whether the relation was accepted. A limit may refer
    // to its own model, but the foot may not follow the root of its own chain.
    EXPECT_TRUE(VN_itemSetConstraint(root, VN_GRAF_MODEL, root, VN_GRAF_MODEL, VN_REL_ROTATION_LIMIT));
    EXPECT_FALSE(VN_itemSetConstraint(foot, VN_GRAF_MODEL, root, VN_GRAF_MODEL, VN_REL_POSITION_CONSTRAINT));
}

// Reaching for its knee moves the knee, so the foot would never come to rest.
TEST_F(ConstraintCommands, AFootDoesNotReachForItsOwnLeg)
{
    __VN_Model *root = VN_chainCreate({}, {}),
               *knee =
                   VN_chainAddJoint(root, VN_IN_PLANE, VN_BONE_BY_ANGLES, {}, /*length=*/4, VN_IKCNS_NONE),
               *foot =
                   VN_chainAddJoint(knee, VN_IN_PLANE, VN_BONE_BY_ANGLES, {}, /*length=*/4, VN_IKCNS_NONE);
    takeModels();
    select(foot);
    Pointer pointer;
    for (__VN_Model *joint : {foot->father, root->son}) {
        ASSERT_EQ(joint->type, VN_MODELTYPE_JOINT);
        // click() finds its target by a name in the fixture's map. The joints are not in it, so
        // the pointer is set up by hand.
        Pointer::under = VN_findGlData(list, joint, VN_GRAF_MODEL);
        testing::internal::CaptureStderr();
        VN_motionSelectConstraint(&pointer.event, VN_REL_POSITION_CONSTRAINT);
        EXPECT_NE("", testing::internal::GetCapturedStderr());
        EXPECT_EQ(relations(vn_elementOf(foot)).find("111"), std::string::npos) << joint->name;
    }
}

TEST_F(ConstraintCommands, SymmetriesAndPivotPlanesComeAndGo)
{
    using enum dialogs::symmetry::Item;
    select(model("a"));
    // The symmetry is added to the pivot plane and does not replace it, so the second text has
    // both entries.
    for (const auto &[relation, expected] :
         {std::pair{VN_REL_PIVOT_PLANE, "118 b1"}, {VN_REL_SYMMETRY_CONSTRAINT, "150 b1, 118 b1"}}) {
        constrainTo("b", relation);
        EXPECT_EQ(expected, constraints("a"));
    }

    VN_RelSymmData *data = nullptr;
    ASSERT_TRUE(VN_symmetryGetElem(model("a"), nullptr, &data, VN_ANY_SYMMETRY, VN_GET_PARTNER));
    {
        PresentUser user;
        user.dialogs = {{{XY}, {OK}}};
        VN_dialogSymmetrySetup(nullptr);
    }
    // The pointer was fetched before the dialog ran, so the dialog must change the existing data
    // in place.
    EXPECT_EQ(VN_MIRROR_XY, data->plane);
    // Only the symmetry goes. The pivot plane is then the single constraint left and is released
    // without a click.
    vn_relaxSymmetry();
    EXPECT_EQ("118 b1", constraints("a"));
    EXPECT_EQ(0, VN_motionRelaxConstraint());
    EXPECT_EQ("", constraints("a"));
}

TEST_F(ConstraintCommands, KeysOfAPairFollowTheirNewCycles)
{
    using enum dialogs::symmetry::Item;
    __VN_Model *left = model("a"), *right = model("b");
    vn_symmetryDefaults.hcLen = 10;
    vn_symmetryDefaults.fDurn = 1;
    vn_symmetrySetPair(left, right);
    // The defaults are global and were changed only to create this pair, so they are reset before
    // anything else can use them.
    vn_symmetryDefaults = {VN_MIRROR_YZ, 0, 0, 0, 0, {}, {}, {}};
    std::vector<fcurve *> curves;
    for (__VN_Model *each : {left, right})
        for (const int type : {VN_FCV_MODEL_SCALING_X, VN_FCV_MODEL_ROTATION_X, VN_FCV_MODEL_TRANSLATION_X}) {
            fcurve *fcv = VN_fcurveAllocate(type, nullptr);
            VN_edFcvAdd(fcv, vn_elementOf(each), chapter(VN_CHAP_MODELS), vn_elementOf(each)->index);
            for (const int frame : {3, 8})
                VN_fcurveAddKey(fcv, VN_fkeyFrameCreate(frame, float(frame), /*slope=*/0, /*slopeFlags=*/0,
                                                        VN_INTERP_LINEAR));
            curves.push_back(fcv);
        }

    // Only one of the pair is selected, but the curves of both are checked: two models with three
    // curves each.
    select(left);
    PresentUser user;
    // Cancelling merely closes the dialog here. What was applied before it must remain.
    user.dialogs = {{DialogUser::typed(HALF_CYCLE, "20"), {APPLY}, {CANCEL}}};
    VN_dialogSymmetrySetup(nullptr);
    for (const fcurve *fcv : curves) {
        // The half cycle grew from 10 to 20 frames, so the keys are stretched by the same factor:
        // 3 becomes 6 and 8 becomes 16.
        EXPECT_EQ(6, VN_fkeyFrame(&fcv->keys[0])) << fcv->type;
        EXPECT_EQ(16, VN_fkeyFrame(&fcv->keys[1])) << fcv->type;
    }

    // New half cycles repeat the keys, and they go with their half cycle.
    const struct {
        const char *first, *count;
        std::vector<int> keys;
    } cases[] = {{"0", "3", {6, 16, 26, 36, 46, 56, 66, 76}},
                 {"0", "1", {6, 16, 26, 36}},
                 {"2", "2", {8, 18, 28, 38, 48, 58}}};
    // With a count of n, the two keys appear n + 1 times, 20 frames apart: a count of 3 gives 8
    // keys, from 6 and 16 to 66 and 76. The cases build on each other: the second removes keys
    // that the first made, and the third also moves the start by 2, so 6 becomes 8.
    for (const auto &[first, count, keys] : cases) {
        user.dialogs = {{DialogUser::typed(FIRST, first), DialogUser::typed(COUNT, count), {APPLY}, {CANCEL}}};
        VN_dialogSymmetrySetup(nullptr);
        for (const fcurve *fcv : curves) {
            std::vector<int> frames;
            for (int i = 0; i < fcv->nbKeys; ++i)
                frames.push_back(VN_fkeyFrame(&fcv->keys[i]));
            EXPECT_EQ(keys, frames) << fcv->type;
        }
    }

    // "OK" leaves the keys where they are.
    user.dialogs = {{DialogUser::typed(HALF_CYCLE, "30"), {OK}}};
    VN_dialogSymmetrySetup(nullptr);
    for (const fcurve *fcv : curves) {
        EXPECT_EQ(8, VN_fkeyFrame(&fcv->keys[0])) << fcv->type;
        EXPECT_EQ(58, VN_fkeyFrame(&fcv->keys[fcv->nbKeys - 1])) << fcv->type;
    }
    // The length goes back to 20, again without moving keys, so that it fits their spacing before
    // the cycles are ended.
    user.dialogs = {{DialogUser::typed(HALF_CYCLE, "20"), {OK}}};
    VN_dialogSymmetrySetup(nullptr);

    // No keys may be lost when the cycles end.
    user.dialogs = {{DialogUser::typed(HALF_CYCLE, "0"), {APPLY}, {CANCEL}}};
    VN_dialogSymmetrySetup(nullptr);
    // The last case left three half cycles with two keys each, and these six must survive as
    // ordinary keys.
    for (const fcurve *fcv : curves)
        EXPECT_EQ(6, fcv->nbKeys) << fcv->type;

    // The pair can still be keyed.
    for (const int transfo : {VN_CNSMODE_SCALING, VN_CNSMODE_ROTATION, VN_CNSMODE_TRANSLATION})
        EXPECT_EQ(1, VN_sceneKeyEdit(transfo, 8, /*update=*/0)) << transfo;
}
