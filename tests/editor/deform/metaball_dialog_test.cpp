// The balls of a system are grouped, and the system gets the shape of another one.

#include <algorithm>

#include "core/database/playctrl.h"
#include "core/deform/metaball.h"
#include "core/deform/metaball/balls.h"
#include "core/deform/metaball/grouping.h"
#include "core/deform/metaball/shape_match.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/model/transform.h"
#include "core/system/vector_operators.h"
#include "dialogs/metaball_groups.h"
#include "dialogs/pick_shape.h"
#include "editor/deform/metaball.h"
#include "tests/anim/animated_scene.h"
#include "tests/editor/deform/dialog_user.h"

// Runs the dialog commands in an animated scene with scripted input. The scripted user begins
// after the scene is set up and ends before it is torn down.
class MetaballDialogs : public AnimatedScene
{
  protected:
    void SetUp() override
    {
        AnimatedScene::SetUp();
        dialogUser.begin();
    }
    void TearDown() override
    {
        dialogUser.end();
        AnimatedScene::TearDown();
    }

    // Builds a system with one ball of size 1 for each position. The balls are named after the
    // system with a running number in the order of vn_metaBallsOf(), so "a" gives a0, a1 and so
    // on, and tests index the balls in that order.
    VN_MetaSystem *addSystem(const char *name, const std::vector<VN_Vector> &positions)
    {
        __VN_Model *model = vn_newMetaSystemModel();
        models.push_back(model);
        VN_modelChangeName(model, name);
        for (const VN_Vector &position : positions) {
            __VN_Model *ball = vn_newMetaballModel();
            VN_modelCreateParentship(model, ball);
            const VN_Vector size = {1, 1, 1}, turn = {};
            VN_modelSetState(ball, &size, &turn, &position);
        }
        VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED); // gives each model a free name
        // Renaming has to follow the insertion into the list, which hands out names itself and
        // would replace a0 and a1.
        int number = 0;
        for (const VN_Metaball *ball : vn_metaBallsOf(systemOf(model)))
            VN_modelChangeName(ball->owner, (name + std::to_string(number++)).c_str());
        return systemOf(model);
    }

    static VN_MetaSystem *systemOf(const __VN_Model *model)
    {
        return static_cast<VN_MetaSystem *>(model->data[0]);
    }

    __VN_GrafNode *nodeOf(void *model) { return VN_findGlData(list, model, VN_GRAF_MODEL); }
};

// "left: a0 a1, right; left/right": the groups with their balls, then pairs of groups that don't blend
static std::string groupsOf(const VN_MetaSystem *system)
{
    std::string text;
    for (const metaGroup *group = system->groups; group; group = group->next) {
        text += (text.empty() ? "" : ", ") + std::string(group->name) + ":";
        for (const metaMember *member = group->members; member; member = member->next) {
            // Membership is stored twice, in the group's list and as a pointer in the ball; both
            // must agree.
            EXPECT_EQ(group, member->ball->group);
            text += " " + std::string(member->ball->owner->name);
        }
    }
    for (const metaUnblend *pair = system->unblends; pair; pair = pair->next)
        text += "; " + std::string(pair->a->name) + "/" + pair->b->name;
    return text;
}

// The cases share one system and each starts from the groups that the one before left, so their
// order matters, and a cancelled case must repeat the former result.
TEST_F(MetaballDialogs, GroupsAreArrangedAndStoredWhenAccepted)
{
    using enum dialogs::metaball_groups::Item;
    const auto add = [](const char *name) { return DialogUser::typedThen(NAME, name, ADD); };
    VN_MetaSystem *system = addSystem("a", {{}, {1, 0, 0}, {2, 0, 0}});
    const std::vector<VN_Metaball *> balls = vn_metaBallsOf(system);

    // In the last case the new group is set apart from both "left" and "end". Deleting "end" takes
    // its pair along and leaves a1 without a group, so left/last remains.
    const struct {
        const char *what;
        std::deque<DialogUser::Action> actions;
        const char *groups;
    } cases[] = {
        {"two groups apart",
         {add("left"), {BALLS, 0}, {BALLS, 1}, add("right"), {BALLS, 1}, {APART, 0}, {OK}},
         "left: a0, right: a1; left/right"},
        {"cancelled",
         {{GROUPS, 0}, {DELETE}, add("other"), {BALLS, 2}, {CANCEL}},
         "left: a0, right: a1; left/right"},
        {"a ball taken out, another picked, blending again",
         {{GROUPS, 0}, {BALLS, 0}, {PICK}, {APART, 0}, {APART, 1}, {OK}},
         "left: a2, right: a1"},
        {"names stay different",
         {add("right"),
          DialogUser::typedThen(NAME, "left", RENAME),
          DialogUser::typedThen(NAME, "", RENAME),
          DialogUser::typedThen(NAME, "end", RENAME),
          {OK}},
         "left: a2, end: a1"},
        {"nothing without a group", {add(""), {BALLS, 0}, {APART, 0}, {DELETE}, {OK}}, "left: a2, end: a1"},
        {"a group in the middle goes",
         {add("last"), {APART, 0}, {APART, 1}, {GROUPS, 1}, {DELETE}, {OK}},
         "left: a2, last:; left/last"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.what);
        dialogUser.dialogs = {c.actions};
        // Filled anew for each case, so that a pick left unused doesn't pile up for the next one.
        dialogUser.picks = {nodeOf(balls[2]->owner)};
        VN_metaSystemGrouping();
        EXPECT_EQ(c.groups, groupsOf(system));
    }

    // The first group holds a2 here. With a0 and a1 added, its members stand in another order than
    // the balls of the system. groupsOf() shows that order, so accepting the dialog without an
    // edit must not even sort them.
    for (VN_Metaball *ball : {balls[0], balls[1]}) // the later one comes first
        vn_metaGroupAddBall(system->groups, ball);
    const std::string before = groupsOf(system);
    dialogUser.dialogs = {{{GROUPS, 0}, {OK}}};
    VN_metaSystemGrouping();
    EXPECT_EQ(before, groupsOf(system)) << "it was only looked at";
}

// Two balls take the shape of four, then four that of two. Both times the system ends with four
// balls, because surplus ones lose their weight but are not removed.
TEST_F(MetaballDialogs, ASystemTakesTheShapeOfAnother)
{
    const std::vector<VN_Vector> few = {{}, {1, 0, 0}}, many = {{5, 0, 0}, {5, 4, 0}, {9, 4, 0}, {9, 0, 0}};
    const int32_t frame = VN_frameCurrent;
    for (const bool grows : {true, false}) {
        SCOPED_TRACE(grows ? "new balls appear" : "those too many disappear");
        VN_MetaSystem *system = addSystem("a", grows ? few : many),
                      *target = addSystem("b", grows ? many : few);
        // These values are looked for on the matched balls later, to show that more than the place
        // is carried over.
        for (VN_Metaball *ball : vn_metaBallsOf(target)) {
            ball->weight = 3;
            ball->exponents[1] = 5;
        }
        // The key at frame 10 lies before the current frame 20 and gives new balls a point from
        // which to grow.
        VN_frameCurrent = 20;
        VN_metaballSaveInternalParameters(vn_metaBallsOf(system)[0], 10);

        vn_ShapeMatch match = vn_metaShapeMatchCreate(system, target);
        vn_metaShapeMatchAuto(match, /*random=*/false);
        vn_metaShapeMatchApply(match);

        // There must be a ball for each ball of the other shape; the remaining ones must have no weight.
        const std::vector<VN_Metaball *> balls = vn_metaBallsOf(system);
        ASSERT_EQ(4, balls.size());
        // Exactly one ball for each wanted one: none would be a gap in the shape, two a doubled
        // ball.
        for (const VN_Metaball *wanted : vn_metaBallsOf(target))
            EXPECT_EQ(1, std::ranges::count_if(balls, [&](const VN_Metaball *ball) {
                          return length(ball->owner->trans - wanted->owner->trans) == 0 &&
                                 ball->weight == 3 && ball->exponents[1] == 5;
                      }));
        EXPECT_EQ(grows ? 0 : 2,
                  std::ranges::count_if(balls, [](const VN_Metaball *ball) { return ball->weight == 0; }));

        // The weight of new balls must grow from 0, beginning at the key before.
        int keyed = 0;
        // The first ball is left out because the test itself set its key at frame 10. Of the
        // others, the two new ones must be at 0 there if the system grows; if it shrinks, no
        // weight may be 0 that early.
        for (const VN_Metaball *ball : balls) {
            fcurve *weight = VN_edFindFcv(vn_elementOf(ball->owner), VN_RELGR_GEOM, VN_ATTR_METABALL_WEIGHT);
            if (weight && ball != balls[0])
                keyed += VN_fcurveFrameValue(weight, 10) == 0;
        }
        EXPECT_EQ(grows ? 2 : 0, keyed);
    }
    VN_frameCurrent = frame;
}

// A lamp has no shape to offer, so the balls stay at height 0. Picking the target system or one of
// its balls means the whole target, whose balls lie at height 7.
TEST_F(MetaballDialogs, AShapeIsPickedByABallOrTheWholeSystem)
{
    VN_MetaSystem *system = addSystem("a", {{}, {1, 0, 0}}), *target = addSystem("b", {{0, 7, 0}, {1, 7, 0}});
    light *lamp = VN_lightAllocate(VN_LIGHT_POINT);
    VN_graflistAddData(list, lamp, VN_GRAF_POINT, VN_ADD_UNSELECTED);
    const std::vector<VN_Metaball *> balls = vn_metaBallsOf(system), others = vn_metaBallsOf(target);
    const struct {
        __VN_GrafNode *picked;
        float height;
    } cases[] = {{VN_findGlData(list, lamp, VN_GRAF_POINT), 0},
                 {nodeOf(target->owner), 7},
                 {nodeOf(others[1]->owner), 7}};
    for (const auto &[picked, height] : cases) {
        // A former case may have lifted the balls to 7, which would let the next one pass without
        // any effect.
        for (const VN_Metaball *ball : balls)
            ball->owner->trans.y = 0;
        VN_graflistUnselectAll(list);
        // The selected system is the one to be changed; the pick names the one whose shape it
        // takes.
        nodeOf(system->owner)->selected = VN_SELECTED_NODE;
        dialogUser.pickButton = gl::LEFTMOUSE;
        dialogUser.picks = {picked};
        VN_doPickShape();
        EXPECT_EQ(balls[0]->owner->trans.y, height);
    }
    // The node goes before the lamp that it points to. The lamp is not in models, so the test
    // disposes of it by itself.
    vn_graflistDropGrafnode(list, VN_findGlData(list, lamp, VN_GRAF_POINT));
    VN_lightDispose(lamp);
}

TEST_F(MetaballDialogs, BallsArePairedByHand)
{
    using enum dialogs::pick_shape::Item;
    VN_MetaSystem *system = addSystem("a", {{}, {1, 0, 0}, {2, 0, 0}});
    VN_MetaSystem *target = addSystem("with_a_long_name", {{0, 7, 0}, {1, 7, 0}});
    VN_findGlData(list, system->owner, VN_GRAF_MODEL)->selected = VN_SELECTED_NODE;
    const std::vector<VN_Metaball *> balls = vn_metaBallsOf(system), others = vn_metaBallsOf(target);

    // Pairs the last ball with the first one, and by a pick the first with the second. "OK" is pressed too early once.
    dialogUser.pickButton = gl::MIDDLEMOUSE;
    // The first pick answers the command and tells the target system; the second is used up by
    // PICK in the dialog, for a0.
    dialogUser.picks = {nodeOf(others[0]->owner), nodeOf(others[1]->owner)};
    // Row 2 of TARGETS comes after the two target balls and means no partner. a1 gets it and loses
    // it again by UNPAIR, a2 takes the first target, and a0 ends with the second. At the first OK
    // a1 is still undecided, so the dialog stays open; PAIR_BY_PLACE then gives it (null), as no
    // target is left, and the second OK is accepted.
    dialogUser.dialogs = {{{BALLS, 1},
                           {TARGETS, 2},
                           {UNPAIR},
                           {BALLS, 2},
                           {TARGETS, 0},
                           {BALLS, 0},
                           {TARGETS, 0},
                           {PICK},
                           {OK},
                           {PAIR_BY_PLACE},
                           {OK}}};
    VN_doPickShape();
    // The list after two actions: brackets mark the current row, dashes a ball that is still
    // undecided.
    EXPECT_EQ("a0             <- --------, [a1             <- (null)], a2             <- --------",
              dialogUser.seen[2][BALLS]);
    EXPECT_EQ(
        "[a0             <- with_a_long_...], a1             <- (null), a2             <- with_a_long_...",
        dialogUser.seen.back()[BALLS]);
    // a2 went from (2, 0, 0) to the first target at (0, 7, 0), and a0 to the second at x = 1. The
    // leftover a1 loses its weight.
    EXPECT_EQ(7, balls[2]->owner->trans.y);
    EXPECT_EQ(0, balls[2]->owner->trans.x);
    EXPECT_EQ(1, balls[0]->owner->trans.x);
    EXPECT_EQ(0, balls[1]->weight);
}
