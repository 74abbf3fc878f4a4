// Gravity, forces, nails and obstacles are connected with bodies by clicks.

#include "core/kinematics/inverse_kinematics.h"
#include "core/model/history.h"
#include "core/model/parenting.h"
#include "core/system/process.h"
#include "editor/kinematics/dynamic_link_commands.h"
#include "editor/model/commands.h"
#include "tests/editor/view/pointer.h"
#include "tests/kinematics/dynamics_scene.h"

// A chain of a root and two joints, a box that can take controls, and a wall. The tests mark
// models with select(), act with click(), and compare the message and the list that linksOf()
// reads back.
class DynamicLinks : public DynamicsScene
{
  protected:
    void SetUp() override
    {
        DynamicsScene::SetUp();
        formerMode = VN_standaloneRenderer;
        VN_standaloneRenderer = 1;
        list->multiSelect = 0;
        root = VN_chainCreate({}, {});
        __VN_Model *end = root;
        for (int i = 0; i < 2; ++i)
            end = VN_chainAddJoint(end, VN_IN_SPACE, VN_BONE_BY_ANGLES, {}, /*length=*/5, VN_IKCNS_NONE);
        vn_dynaConfigurationCheck(root);
        box = cube("box", {1, 1, 1}, {});
        vn_dynaConfigurationCheck(box);
        // The wall gets no vn_dynaConfigurationCheck(): it can be picked as an obstacle, but a
        // control for it is refused when it is the selected model.
        wall = cube("wall", {1, 1, 1}, {5, 0, 0});
    }
    void TearDown() override
    {
        VN_standaloneRenderer = formerMode;
        DynamicsScene::TearDown();
    }

    // Clears all marks first, because those of an earlier case could also receive the next link.
    // The model must be in the list already, as its node is used without a check for null.
    void select(__VN_Model *model, VN_SelectState state)
    {
        for (__VN_GrafNode *node = list->first; node; node = node->next)
            node->selected = VN_SELECTED_NOT;
        list->lastSelected = VN_findGlData(list, model, VN_GRAF_ANY);
        list->lastSelected->selected = state;
    }

    // Returns the message after a click on the model. The middle button includes its branch.
    std::string click(__VN_Model *picked, int kind, int obstacleKind = 0, int button = gl::LEFTMOUSE)
    {
        Pointer pointer;
        // The click takes its model from this shared pointer target, so it must be set before the
        // command runs.
        Pointer::under = VN_findGlData(list, picked, VN_GRAF_ANY);
        pointer.event.code = button;
        testing::internal::CaptureStderr();
        vn_doDynamicControlLink(&pointer.event, kind, obstacleKind);
        return testing::internal::GetCapturedStderr();
    }

    // Gives the types of the links in list order, each with a space after it: a nail followed by a
    // force is "7 4 ". Default gravity is left out, so a list with nothing else also gives an
    // empty text.
    static std::string linksOf(const __VN_Model *model)
    {
        std::string text;
        for (const __VN_DynaConstrInfo *entry = model->consList; entry; entry = entry->next)
            if (entry->type != VN_DYNCONS_DEF_GRAVITY)
                text += std::to_string(entry->type) + " ";
        return text;
    }

    __VN_Model *root, *box, *wall;
    int32_t formerMode = 0;
};

TEST_F(DynamicLinks, EachControlGoesToWhatItCanActOn)
{
    __VN_Model *joint = root->son, *gravity = VN_dynaConstraintGet(VN_DYNCONS_GRAVITY, /*select=*/0),
               *force = VN_dynaConstraintGet(VN_DYNCONS_FORCE, /*select=*/0),
               *wind = VN_dynaConstraintGet(VN_DYNCONS_WIND, /*select=*/0),
               *nail = VN_dynaConstraintGet(VN_DYNCONS_NAIL, /*select=*/0);
    // The rows build on each other, as no link is removed between them; each states all links
    // after its click. Gravity goes to the root though a joint is selected, and a force on the
    // chain's head goes to both joints, so "7 " becomes "7 4 " and the second joint gets "4 ".
    const struct {
        __VN_Model *selected;
        VN_SelectState state;
        __VN_Model *picked;
        const char *told;
        const char *ofRoot, *ofFirst, *ofSecond, *ofBox; // afterwards
    } cases[] = {
        {joint, VN_SELECTED_NODE, gravity, "Done.", "0 ", "", "", ""},
        {joint, VN_SELECTED_NODE, nail, "Done.", "0 ", "7 ", "", ""},
        {joint, VN_SELECTED_NODE, nail, "already", "0 ", "7 ", "", ""},
        {root, VN_SELECTED_NODE, force, "A Force can only constrain joints.", "0 ", "7 ", "", ""},
        {root, VN_SELECTED_HEAD, force, "Done.", "0 ", "7 4 ", "4 ", ""},
        {box, VN_SELECTED_NODE, nail, "A Nail can only constrain a joint.", "0 ", "7 4 ", "4 ", ""},
        {box, VN_SELECTED_NODE, wind, "Done.", "0 ", "7 4 ", "4 ", "6 "},
        {box, VN_SELECTED_NODE, wall, "Use Nails for positional constraints.", "0 ", "7 4 ", "4 ", "6 "},
        {wall, VN_SELECTED_NODE, wind, "No valid item currently selected.", "0 ", "7 4 ", "4 ", "6 "},
    };
    for (const auto &[selected, state, picked, told, ofRoot, ofFirst, ofSecond, ofBox] : cases) {
        select(selected, state);
        // The requested kind is a nail in each row, yet the messages and lists follow the control
        // that was picked.
        EXPECT_NE(std::string::npos, click(picked, VN_DYNCONS_NAIL).find(told)) << told;
        EXPECT_EQ(ofRoot, linksOf(root)) << told;
        EXPECT_EQ(ofFirst, linksOf(joint)) << told;
        EXPECT_EQ(ofSecond, linksOf(joint->nextJnt)) << told;
        EXPECT_EQ(ofBox, linksOf(box)) << told;
    }

    // If a chain is selected as a whole, all connections of its parts are removed, including the nail.
    select(root, VN_SELECTED_HEAD);
    ASSERT_TRUE(vn_dynaConstraintLink(root, VN_DYNCONS_WIND, wind, /*obstacleKind=*/0)); // as in older scenes
    // linksOf() would show five: gravity and wind of the root, nail and force of the first joint,
    // force of the second.
    EXPECT_EQ(6, vn_doDynamicControlShow(/*obstacles=*/0)); // counts the gravity of each body, too
    testing::internal::CaptureStderr();
    vn_doDynamicControlRelax(/*obstacles=*/0);
    EXPECT_NE(std::string::npos, testing::internal::GetCapturedStderr().find("Gravity"));
    EXPECT_EQ("", linksOf(root) + linksOf(joint) + linksOf(joint->nextJnt));
    // linksOf() passes over default gravity, so only the null list shows that this went, too.
    EXPECT_EQ(nullptr, root->consList);
    EXPECT_EQ("6 ", linksOf(box));
}

TEST_F(DynamicLinks, ObstaclesAreSolidsOutsideTheBody)
{
    __VN_Model *group = show("group"), *part = cube("part", {1, 1, 1}, {});
    // The part becomes a child of the box, which makes it an invalid obstacle for it: the first
    // case below expects the cycle to be refused.
    VN_modelCreateParent(VN_findGlData(list, box, VN_GRAF_MODEL), VN_findGlData(list, part, VN_GRAF_MODEL),
                         VN_KEEP_SELECTION);
    for (const char *name : {"brick", "other brick"})
        VN_modelCreateParent(VN_findGlData(list, group, VN_GRAF_MODEL),
                             VN_findGlData(list, cube(name, {1, 1, 1}, {}), VN_GRAF_MODEL),
                             VN_KEEP_SELECTION);
    // The order counts: the wall is accepted once and refused the second time, and the group adds
    // its two bricks only with the middle button, from "9 " to "9 9 9 ".
    const struct {
        __VN_Model *picked;
        int button;
        const char *told;
        const char *links;
    } cases[] = {
        {part, gl::LEFTMOUSE, "This selection would create a cycle", ""},
        {root->son, gl::LEFTMOUSE, "Invalid control or obstacle.", ""},
        {show("empty"), gl::LEFTMOUSE, "Invalid obstacle.", ""},
        {VN_dynaConstraintGet(VN_DYNCONS_WIND, /*select=*/0), gl::LEFTMOUSE, "Invalid obstacle.", ""},
        {wall, gl::LEFTMOUSE, "Done. Linked to wall", "9 "},
        {wall, gl::LEFTMOUSE, "already exits !! Picked: wall", "9 "},
        {group, gl::LEFTMOUSE, "the middle button", "9 "},
        {group, gl::MIDDLEMOUSE, "Done.", "9 9 9 "},
    };
    select(box, VN_SELECTED_NODE);
    for (const auto &[picked, button, told, links] : cases) {
        EXPECT_NE(std::string::npos, click(picked, VN_DYNCONS_OBSTACLE, VN_OBSTACLE_BOX, button).find(told))
            << picked->name;
        EXPECT_EQ(links, linksOf(box)) << picked->name;
    }
    EXPECT_EQ(VN_OBSTACLE_BOX, box->consList->surfContact->obstacleKind);

    // In a group, bodies can stop each other.
    __VN_Model *bodies[] = {body(cube("one", {1, 1, 1}, {})), body(cube("two", {1, 1, 1}, {}))};
    for (__VN_Model *each : bodies)
        VN_modelCreateParent(VN_findGlData(list, group, VN_GRAF_MODEL),
                             VN_findGlData(list, each, VN_GRAF_MODEL), VN_KEEP_SELECTION);
    for (const int i : {0, 1}) {
        select(bodies[i], VN_SELECTED_NODE);
        EXPECT_NE(std::string::npos,
                  click(bodies[1 - i], VN_DYNCONS_OBSTACLE, VN_OBSTACLE_BOX).find("Done."));
    }

    // If a selected body is picked, the others get it as an obstacle.
    select(body(cube("three", {1, 1, 1}, {})), VN_SELECTED_NODE);
    // select() clears all marks, so the second body has to be marked after it.
    VN_findGlData(list, bodies[1], VN_GRAF_ANY)->selected = VN_SELECTED_NODE;
    // Two bodies are selected, but the count is 1, as a body cannot be its own obstacle.
    EXPECT_EQ("Done. Linked to " + std::string(bodies[1]->name) + ": 1\n",
              click(bodies[1], VN_DYNCONS_OBSTACLE, VN_OBSTACLE_BOX));

    // A deleted obstacle must be connected again when undo restores it.
    select(wall, VN_SELECTED_NODE);
    VN_deleteSelection(/*noQuestions=*/1);
    EXPECT_EQ("9 9 ", linksOf(box));
    EXPECT_EQ(1, VN_historyUndoRedo(VN_UNDO));
    EXPECT_EQ("9 9 9 ", linksOf(box));
    // The text "9 9 9 " doesn't tell which obstacle came back, so the entry of the wall is looked
    // up by its model.
    for (const __VN_DynaConstrInfo *entry = box->consList; entry; entry = entry->next)
        if (entry->model == wall) {
            EXPECT_EQ(VN_OBSTACLE_BOX, entry->surfContact->obstacleKind);
        }
    VN_historyDispose();

    // Restored connections must get their old place, as their order matters.
    __VN_Model *second = cube("second wall", {1, 1, 1}, {9, 0, 0}),
               *wind = VN_dynaConstraintGet(VN_DYNCONS_WIND, /*select=*/0);
    EXPECT_TRUE(vn_dynaConstraintLink(box, VN_DYNCONS_WIND, wind, /*obstacleKind=*/0));
    EXPECT_TRUE(vn_dynaConstraintLink(box, VN_DYNCONS_OBSTACLE, second, VN_OBSTACLE_BOX));
    // A second link to the same obstacle is refused and must not lengthen the list.
    EXPECT_FALSE(vn_dynaConstraintLink(box, VN_DYNCONS_OBSTACLE, second, VN_OBSTACLE_BOX));
    EXPECT_EQ(1, vn_conslistRemoveConstraint(box, VN_DYNCONS_OBSTACLE, second));
    EXPECT_EQ(nullptr, vn_conslistFind(box, VN_DYNCONS_OBSTACLE, second));
    EXPECT_TRUE(vn_dynaConstraintLink(box, VN_DYNCONS_OBSTACLE, second, VN_OBSTACLE_BOX));
    // The wind was linked before the second wall but stays behind it: three earlier obstacles, the
    // second wall, then the wind.
    EXPECT_EQ("9 9 9 9 6 ", linksOf(box));
    EXPECT_EQ(second, box->consList->next->next->next->model);

    // Nothing may act on a model any more when it becomes a skin.
    EXPECT_EQ(1, vn_dynamicEnvelopPrepare(box));
    EXPECT_EQ(nullptr, box->consList);
}
