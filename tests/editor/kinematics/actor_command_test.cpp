// Chains are drawn and moved with the mouse, and get skins.

#include <functional>
#include <map>

#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/updlist.h"
#include "core/database/playctrl.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/settings.h"
#include "core/deform/envelope.h"
#include "core/deform/envelope/bind.h"
#include "core/deform/envelope/bounds.h"
#include "core/deform/point_remap.h"
#include "core/geometry/mesh.h"
#include "core/geometry/patch.h"
#include "core/geometry/primitive.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/constraint.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/control_points.h"
#include "core/model/edited_models.h"
#include "core/model/graflist/colour.h"
#include "core/model/history.h"
#include "core/model/parenting.h"
#include "core/model/transform.h"
#include "dialogs/automatic_envelope.h"
#include "dialogs/convert_patch.h"
#include "dialogs/envelope_assignment.h"
#include "dialogs/envelope_weights.h"
#include "dialogs/joint_area.h"
#include "dialogs/joint_deformation_curve.h"
#include "dialogs/joints.h"
#include "dialogs/rounding.h"
#include "draw/overlay.h"
#include "editor/deform/envelope.h"
#include "editor/geometry/model_command.h"
#include "editor/kinematics/joint_commands.h"
#include "editor/model/commands.h"
#include "editor/view/pick.h"
#include "tests/editor/dialog_user.h"
#include "tests/editor/model/front_view.h"
#include "tests/one_command.h"

using namespace dialogs;

// Runs the commands that draw chains of joints and bind skins to them, and checks the resulting
// places, weights, roles and colours, also after undo and redo. This base class draws chains, adds
// a bar as a skin, and sets what lies under the pointer. Tests queue dialog actions and answers
// between user.begin() and user.end(), run a command on the selection, then read the models.
// Binding and BoundSkin derive from it: one shares a routine for two ways of attaching, the other
// starts with a skin already bound. Where a test undoes a step, inOneCommand often wraps the calls
// that must form it.
class ActorCommand : public FrontView
{
  protected:
    void TearDown() override
    {
        // Some tests leave without their own end(), either because an ASSERT returned early or
        // because they rely on this call. After the other tests it is a second call in a row, so
        // end() has to bear that.
        user.end();
        FrontView::TearDown();
    }

    // Draws a chain through these places.
    __VN_Model *drawChain(const std::vector<VN_Vector> &positions)
    {
        // The first click goes to another command than the later ones: it starts a new chain,
        // while vn_jointInsert lengthens the one being drawn. There must be at least one place.
        press([](VN_Event *event) { vn_jointInsertNull(event, VN_IN_PLANE); }, positions[0], {});
        // The new root is known only as the last selected node, so it has to be read before the
        // next press.
        __VN_Model *root = vn_modelOf(list->lastSelected);
        for (size_t i = 1; i < positions.size(); ++i)
            press([](VN_Event *event) { vn_jointInsert(event, /*mode=*/16, VN_IN_PLANE); }, positions[i], {});
        return root;
    }
    static std::vector<__VN_Model *> partsOf(__VN_Model *root)
    {
        std::vector<__VN_Model *> parts;
        // Follows first sons only and stops at the effector, so what is hung on the end isn't
        // counted. A chain drawn with n clicks gives n + 1 parts: the root, a first joint at the
        // same place, the further joints and the end.
        for (__VN_Model *part = root; part; part = vn_modelIsEffector(part) ? nullptr : part->son)
            parts.push_back(part);
        return parts;
    }
    // Adds a bar of boxes along X, from 0 to 80.
    __VN_Model *addBar()
    {
        VN_Mesh *mesh = VN_meshGrid(8, 1, 10, 4);
        // The grid lies around the origin, from -40 to 40, as it has 8 cells of 10. The shift puts
        // it alongside the chains, which start near 0.
        for (int i = 0; i < mesh->nbVertices; ++i)
            mesh->vertices[i].position.x += 40;
        return add(VN_MODELTYPE_MESH, mesh);
    }
    __VN_GrafNode *nodeOf(__VN_Model *model) { return VN_findGlData(list, model, VN_GRAF_MODEL); }
    void selectOnly(__VN_Model *model, VN_SelectMode mode = VN_ONLY_NODE)
    {
        VN_graflistUnselectAll(list);
        VN_selectGrafnode(list, nodeOf(model), mode);
    }
    VN_Event clickOn(__VN_Model *model, int button = gl::LEFTMOUSE)
    {
        // What is picked depends on this node, not on the place of the event, which is left at
        // zero. Null stands for a click on empty ground. Pointer::alsoUnder isn't touched here;
        // tests that need a second hit set it after this call.
        Pointer::under = model ? nodeOf(model) : nullptr;
        view.viewport = {0, short(VN_xmaxscreen), 0, short(VN_ymaxscreen)}; // dialogs move the pointer away
        return eventAt({}, button);
    }
    static VN_Vector pointOf(const __VN_Model *model, int point)
    {
        // Reads the definition, whose points move when the envelope is updated. It shows the skin
        // as it is bent now, not its rest shape.
        return static_cast<VN_Mesh *>(model->definition)->vertices[point].position;
    }
    static int outermost(const __VN_Model *model)
    {
        int result = 0;
        // Searches data[0], while pointOf reads the definition, so the index is good for both only
        // as long as they number their points alike. The mesh needs at least one vertex. Of
        // several points equally far out the one with the lowest index is taken, as the comparison
        // is strict.
        const auto *mesh = static_cast<const VN_Mesh *>(model->data[0]);
        for (int i = 0; i < mesh->nbVertices; ++i)
            if (mesh->vertices[i].position.x > mesh->vertices[result].position.x)
                result = i;
        return result;
    }

    // A bar below the first chain, which can become its skin, and a second chain
    struct Bar {
        __VN_Model *first, *second, *bar;
        // An index into the vertices of the bar, not a position.
        int end;
        VN_Vector rest; // of its end
    };
    Bar addBarOverTwoChains()
    {
        // The first chain ends at 40.5 and the second starts at 45.5, so the two share the length
        // of the bar. The bar's end at 80 lies far beyond the first chain, and a small turn of
        // that chain moves it a long way.
        __VN_Model *first = drawChain({{.5f, .5f, 0}, {20.5f, .5f, 0}, {40.5f, .5f, 0}});
        __VN_Model *second = drawChain({{45.5f, .5f, 0}, {60.5f, .5f, 0}, {80.5f, .5f, 0}});
        __VN_Model *bar = addBar();
        // The first argument becomes the father, so the chain hangs below the bar, as a global
        // envelope needs it.
        VN_modelCreateParent(nodeOf(bar), nodeOf(first), VN_KEEP_SELECTION);
        const int end = outermost(bar);
        // The rest place is read before anything is bound or bent, so that tests can compare with
        // it later.
        return {first, second, bar, end, pointOf(bar, end)};
    }
    void attach(__VN_Model *bar, __VN_Model *chain, bool global)
    {
        using enum dialogs::envelope_assignment::Item;
        selectOnly(bar);
        VN_Event event = clickOn(chain);
        user.begin();
        user.dialogs = {{{METHOD}, {OK}}};
        // One command makes one step of history, so a single undo takes back the whole attachment.
        inOneCommand([&] { vn_chainAttach(&event, global); });
        user.end();
    }

    DialogUser user;
};

TEST_F(ActorCommand, ChainsAreDrawnClickByClick)
{
    __VN_Model *root = drawChain({{.5f, .5f, 0}, {40.5f, .5f, 0}, {40.5f, 30.5f, 0}});
    const std::vector<__VN_Model *> parts = partsOf(root);
    // Three clicks give four parts, because the first click makes both the root and a joint at the
    // same place.
    ASSERT_EQ(parts.size(), 4u);
    EXPECT_TRUE(isAt(parts[2]->gtrs, 40.5f, .5f));
    EXPECT_TRUE(isAt(parts[3]->gtrs, 40.5f, 30.5f));
    EXPECT_EQ(parts[1]->type, VN_MODELTYPE_JOINT);
    EXPECT_EQ(parts[3]->role, VN_ALGO_EFFECTOR);
    EXPECT_EQ(VN_schemSlideItem, 1);

    // While the button is held, the new joint follows the pointer.
    press([](VN_Event *event) { vn_jointInsert(event, /*mode=*/16, VN_IN_PLANE); }, {60.5f, 30.5f, 0},
          {10, -20, 0});
    // The pointer went down at (60.5, 30.5) and was dragged by (10, -20), so the end must be at
    // (70.5, 10.5).
    EXPECT_TRUE(isAt(partsOf(root).back()->gtrs, 70.5f, 10.5f));

    // A son of the chain's end must stay behind the next joint when the chain grows.
    __VN_Model *hand = add(VN_MODELTYPE_MESH, VN_meshCube({-1, -1, -1}, {1, 1, 1}));
    VN_modelCreateParent(nodeOf(partsOf(root).back()), nodeOf(hand), VN_SELECT_FATHER);
    press([](VN_Event *event) { vn_jointInsert(event, /*mode=*/16, VN_IN_PLANE); }, {80.5f, 30.5f, 0}, {});
    // Four parts from the first three clicks, one from the dragged click and one from the last.
    // The walk reaches the new end only if it is the first son of the former one.
    EXPECT_EQ(partsOf(root).size(), 6u);
    // The father is the former end, now a joint. Its first son must be the next part of the chain
    // and the hand the second, since code that walks the chain follows first sons.
    EXPECT_EQ(hand->father->son->brother, hand);
}

// The evaluation turns a chain about its up vector.
TEST_F(ActorCommand, ChainsWithAnUpVectorBendToTheSideOfTheClick)
{
    // This setting is global, so it is put back at the end; otherwise later tests would draw their
    // chains with an up vector too.
    VN_glbAnim.ikCnsType = VN_IKCNS_UP_VECTOR;
    // The four cases run to the right or left, with the knee above or below. For side -1 and knee
    // 10 the knee is at (-39.5, 10.5) and the end at (-79.5, .5).
    for (const float side : {1.0f, -1.0f})
        for (const float knee : {10.0f, -10.0f}) {
            __VN_Model *root =
                drawChain({{.5f, .5f, 0}, {.5f + 40 * side, .5f + knee, 0}, {.5f + 80 * side, .5f, 0}});
            // The evaluation may turn the chain about its axis. The knee, parts[2], has to stay
            // where it was clicked and not flip to the other side.
            VN_sceneUpdate(0);
            EXPECT_TRUE(isAt(partsOf(root)[2]->gtrs, .5f + 40 * side, .5f + knee)) << side << ", " << knee;
        }
    VN_glbAnim.ikCnsType = VN_IKCNS_NONE;
}

// In metres the fingers of a hand are far shorter than the shortest bone of usual scenes. A double click adds no bone.
TEST_F(ActorCommand, SmallChainsAreDrawnInCloseViews)
{
    constexpr float pixel = 0.001f; // units
    // Makes one pixel as wide as 0.001 units, so a click at 30.5 pixels lands at 0.0305 units.
    camera.fov = pixel * (SIZE - 1);
    const std::vector<__VN_Model *> parts =
        partsOf(drawChain({{.5f, .5f, 0}, {30.5f, .5f, 0}, {30.5f, 20.5f, 0}, {32.5f, 20.5f, 0}}));
    // There were four clicks but only four parts, not five: the last click is just 2 pixels from
    // the one before and counts as part of a double click.
    ASSERT_EQ(parts.size(), 4u);
    // The places are scaled back to pixels before the comparison, since the tolerance of isAt
    // would say little about such small numbers.
    EXPECT_TRUE(isAt(parts[2]->gtrs * (1 / pixel), 30.5f, .5f));
    EXPECT_TRUE(isAt(parts[3]->gtrs * (1 / pixel), 30.5f, 20.5f));
    // The translation is relative to the joint before, so its X is the length of the last bone:
    // from .5 to 20.5, which is 20 pixels or 0.02 units.
    EXPECT_NEAR(parts[3]->trans.x, 20 * pixel, 1e-6f);

    // Nor does a click that snaps to the end of the chain.
    VN_GridDef grid{};
    // With steps of 40 pixels the clicks at 40.5 and 52.5 both snap to 40. The third click would
    // thus make a bone without length, and the chain keeps three parts.
    for (int axis = 0; axis < 3; ++axis) {
        grid.snap[axis] = 1;
        grid.snapStep[axis] = 40 * pixel;
    }
    view.grid = &grid;
    EXPECT_EQ(partsOf(drawChain({{.5f, .5f, 0}, {40.5f, .5f, 0}, {52.5f, .5f, 0}})).size(), 3u);
}

// When a joint is added, the former end becomes a joint; undo must make it the end again.
TEST_F(ActorCommand, ChainsGoOnWhereUndoHasLeftThem)
{
    __VN_Model *root = drawChain({{.5f, .5f, 0}, {40.5f, .5f, 0}});
    // Each new joint is a command of its own, so one undo takes back one joint and leaves the rest
    // of the chain.
    const auto grow = [this](float y) {
        inOneCommand([&] {
            press([](VN_Event *event) { vn_jointInsert(event, /*mode=*/16, VN_IN_PLANE); }, {40.5f, y, 0},
                  {});
        });
    };
    grow(30.5f);
    std::string ends;
    // Zero undoes and one redoes. The round ends with an undo, so the chain is short again when it
    // is lengthened below.
    for (const int redo : {0, 1, 0}) {
        ASSERT_EQ(1, VN_historyUndoRedo(redo));
        const std::vector<__VN_Model *> parts = partsOf(root);
        // The walk stops at an effector. If undo left the former end as a joint, the walk would
        // run to the last son instead and the "e" would be missing.
        ends += std::to_string(parts.size()) + (vn_modelIsEffector(parts.back()) ? "e " : " ");
        // The root and the end aren't joints, so the solver must count two fewer than there are
        // parts: 1 for three parts and 2 for four.
        EXPECT_EQ(int(parts.size()) - 2, root->invKin->nbJoints);
    }
    EXPECT_EQ("3e 4e 3e ", ends);
    // The drawing command must go on from the restored end, not from the joint that undo took
    // away.
    grow(-20.5f);
    EXPECT_TRUE(isAt(partsOf(root).back()->gtrs, 40.5f, -20.5f));
}

TEST_F(ActorCommand, JointsAreMovedAloneOrWithTheRest)
{
    const std::vector<__VN_Model *> parts =
        partsOf(drawChain({{.5f, .5f, 0}, {30.5f, .5f, 0}, {60.5f, .5f, 0}}));
    selectOnly(parts[0], VN_WHOLE_BRANCH);
    // Presses on the joint's own place and drags by the offset. The two lambdas capture nothing,
    // so both convert to the same function pointer, which lets the conditional choose between
    // them.
    const auto dragJoint = [this](__VN_Model *joint, VN_Vector offset, bool branch,
                                  int button = gl::MIDDLEMOUSE) {
        Pointer::under = nodeOf(joint);
        press(
            branch ? [](VN_Event *event) { vn_jointBranchMove(event, /*branch=*/1); }
                   : [](VN_Event *event) { vn_jointBranchMove(event, /*branch=*/0); },
            joint->gtrs, offset, button);
    };
    dragJoint(parts[2], {0, 20, 0}, false);
    EXPECT_TRUE(isAt(parts[2]->gtrs, 30.5f, 20.5f));
    EXPECT_TRUE(isAt(parts[3]->gtrs, 60.5f, .5f)) << "the end stays";
    dragJoint(parts[1], {0, 20, 0}, false);
    EXPECT_TRUE(isAt(parts[1]->gtrs, .5f, .5f)) << "the first one belongs to the root";
    // With the branch, the whole chain moves along: the end goes from 60.5 to 70.5.
    dragJoint(parts[0], {10, 0, 0}, true);
    EXPECT_TRUE(isAt(parts[3]->gtrs, 70.5f, .5f));

    // Two steps are enough to get back to the straight chain: the move of the root and the move of
    // parts[2]. The drag of the first joint in between changed nothing and so left no step.
    EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
    EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
    EXPECT_TRUE(isAt(parts[2]->gtrs, 30.5f, .5f));
    EXPECT_EQ(VN_historyUndoRedo(VN_REDO), 1);
    EXPECT_TRUE(isAt(parts[2]->gtrs, 30.5f, 20.5f));
    // Straightens the chain again, so that the next drag can be measured along a level bone.
    EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);

    // The left button lets the joint slide along its bone only: from 30.5 by 10 to 40.5, still at
    // the height .5.
    dragJoint(parts[2], {10, 0, 0}, false, gl::LEFTMOUSE);
    EXPECT_TRUE(isAt(parts[2]->gtrs, 40.5f, .5f)) << "along its bone";

    // Chosen by its name, a joint needn't be hit.
    __VN_Model *bar = addBar();
    selectOnly(parts[0], VN_WHOLE_BRANCH);
    // Set by hand, so that the chain stays selected besides the bar. The list should hold just the
    // chain, in which parts[2] has row 2, counted from 0.
    nodeOf(bar)->selected = VN_SELECTED_NODE; // isn't offered
    user.begin();
    user.dialogs = {{{joints::LIST, 2}, {joints::OK}}};
    __VN_Model *joint = vn_dialogJointSelected();
    user.end();
    EXPECT_EQ(parts[2], joint);
}

// A skin is bound by a click on it, or, for a global envelope, by a click on the chain.
struct Binding : ActorCommand {
    void bindAndUndo(bool global);
};

// Attaches twice, first with a cancelled dialog and then with an accepted one, and checks that the
// skin bends with the chain. Then it undoes and redoes the binding. The flag decides which of the
// two is selected and which is clicked.
void Binding::bindAndUndo(bool global)
{
    __VN_Model *bar = global ? nullptr : addBar(); // what is selected was made last, and lies in front
    __VN_Model *root = drawChain({{.5f, .5f, 0}, {40.5f, .5f, 0}, {80.5f, .5f, 0}});
    if (global)
        bar = addBar();
    const int end = outermost(bar);
    const VN_Vector before = pointOf(bar, end);
    selectOnly(global ? bar : root);
    // Binding gives the joints colours of their own. The former one is kept here to see that undo
    // brings it back.
    const int colour = nodeOf(root->son)->colour;
    EXPECT_EQ(root->envRole, VN_ENV_NONE);
    using Clicks = std::deque<DialogUser::Action>;
    const Clicks cancelled = {{envelope_assignment::CANCEL}};
    const Clicks toNearestJoint = {{envelope_assignment::METHOD}, {envelope_assignment::OK}};
    // The check at the start of the second round shows that the cancelled dialog has left the skin
    // unbound.
    for (const Clicks &clicks : {cancelled, toNearestJoint}) {
        EXPECT_EQ(bar->envRole, VN_ENV_NONE);
        user.begin();
        user.dialogs = {clicks};
        VN_Event event = clickOn(global ? root : bar);
        // The cancelled round, known by its single action, has the root under the skin and the
        // other round the first joint, so both kinds of hit are tried. This matters only for the
        // local envelope.
        __VN_Model *bone = clicks.size() == 1 ? root : root->son;
        // The second hit belongs to what is selected already: a bone of the chain, or the skin
        // itself. The command has to pass over it and take the other model.
        Pointer::alsoUnder = nodeOf(global ? bar : bone); // bones lie inside their skin
        vn_pickNearestNext();                             // as each command from a menu
        inOneCommand([&] { global ? vn_chainAttach(&event, /*global=*/1) : vn_envelopeAttach(&event); });
        user.end();
    }
    ASSERT_EQ(bar->envRole, global ? VN_ENV_GLOBAL : VN_ENV_LOCAL);
    EXPECT_EQ(VN_envelopSkelRoot(bar), root);

    // Turns the second joint by a quarter turn and back. The end of the bar is 39.5 from that
    // joint, so it swings up from about 0 to a height of 40, well over the 30 that is asked for.
    const auto bendsUp = [&] {
        __VN_Model *joint = root->son->son;
        const VN_Vector turn = {0, 0, 1.5707963f}, none = {};
        VN_modelSetRotation(joint, &turn, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
        VN_envelopHierUpdate(root);
        const VN_Vector bent = pointOf(bar, end);
        // Each call leaves the chain straight, so later checks start from the rest pose.
        VN_modelSetRotation(joint, &none, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
        VN_envelopHierUpdate(root);
        EXPECT_TRUE(isAt(pointOf(bar, end), before.x, before.y, before.z));
        return bent.y > before.y + 30;
    };
    EXPECT_TRUE(bendsUp());
    EXPECT_NE(nodeOf(root->son)->colour, colour);
    // The turns in bendsUp were made outside any command, so the newest step is still the binding.
    EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
    EXPECT_EQ(nodeOf(root->son)->colour, colour);
    EXPECT_EQ(bar->envRole, VN_ENV_NONE);
    EXPECT_EQ(root->envRole, VN_ENV_NONE);
    // Attaching also makes one of the two the son of the other, and undo must cut this link as
    // well, whichever way it went.
    EXPECT_FALSE(bar->father || root->father);
    EXPECT_EQ(VN_historyUndoRedo(VN_REDO), 1);
    EXPECT_EQ(VN_envelopSkelRoot(bar), root);
    EXPECT_TRUE(bendsUp());
}

TEST_F(Binding, ASkinIsHungOnItsSkeleton)
{
    bindAndUndo(/*global=*/false);
}

TEST_F(Binding, ASkeletonIsHungOnItsSkin)
{
    bindAndUndo(/*global=*/true);
}

// The rest pose of the joints must be that of the binding, not that of the moment when undo restored them.
TEST_F(ActorCommand, AChainAndItsSkinComeBackUnbent)
{
    using enum dialogs::envelope_assignment::Item;
    __VN_Model *root = drawChain({{.5f, .5f, 0}, {40.5f, .5f, 0}});
    // The last joint gets its own step, separate from the binding, so that undo can go back to a
    // time when that joint didn't exist.
    inOneCommand([&] {
        press([](VN_Event *event) { vn_jointInsert(event, /*mode=*/16, VN_IN_PLANE); }, {70.5f, 30.5f, 0},
              {});
    });
    __VN_Model *bar = addBar(), *joint = root->son;
    const int end = outermost(bar), colour = nodeOf(joint)->colour;
    const VN_Vector before = pointOf(bar, end);
    selectOnly(root);
    user.begin();
    user.dialogs = {{{METHOD}, {OK}}};
    VN_Event event = clickOn(bar);
    inOneCommand([&] { vn_envelopeAttach(&event); });
    user.end();
    ASSERT_EQ(VN_envelopSkelRoot(bar), root);

    // Takes back the binding alone; the chain with its bend stays.
    EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
    EXPECT_EQ(joint->envRole, VN_ENV_NONE);
    EXPECT_EQ(nodeOf(joint)->colour, colour);
    // Undoes the last joint, then redoes the joint and the binding.
    for (const int redo : {0, 1, 1})
        EXPECT_EQ(VN_historyUndoRedo(redo), 1);
    EXPECT_EQ(VN_envelopSkelRoot(bar), root);
    // A skin is moved by the difference between the present and the rest pose of its joints. There
    // is none if the rest pose came back rightly, so this update must leave the end of the bar in
    // place.
    VN_envelopHierUpdate(root);
    EXPECT_TRUE(isAt(pointOf(bar, end), before.x, before.y, before.z));
}

// A skin or skeleton is deleted or cut off while the chain is bent. Undo must restore the binding with the weights set
// by hand.
TEST_F(ActorCommand, ALostSkinOrSkeletonComesBackBound)
{
    // Whether the envelope is global, whether the skin or the skeleton is lost, and whether it is
    // cut off or deleted.
    const struct {
        bool global, isSkin, isCut;
    } cases[] = {{false, true, false},
                 {true, true, false},
                 {true, false, false},
                 {false, true, true},
                 {true, false, true}};
    for (const auto &[global, isSkin, isCut] : cases) {
        SCOPED_TRACE(testing::Message() << global << isSkin << isCut);
        __VN_Model *root = drawChain({{.5f, .5f, 0}, {40.5f, .5f, 0}, {80.5f, .5f, 0}}), *bar = addBar();
        // A global skin is the father of the chain, while a local one hangs on the first joint.
        VN_modelCreateParent(nodeOf(global ? bar : root->son), nodeOf(global ? root : bar),
                             VN_KEEP_SELECTION);
        bar->envRole = global ? VN_ENV_GLOBAL : VN_ENV_LOCAL;
        VN_envelopSkelAssign(bar, root, /*levels=*/100, VN_ASSMTHD_NEAREST);
        const int end = outermost(bar);
        // The nearest method gives the end of the bar wholly to the second joint. Half of it goes
        // to the first one here, so weights that undo computed anew instead of restoring would
        // show in the bent shape.
        VN_envelopVertWeightUpdate(bar, root, root->son, end, /*weight=*/50, VN_WEIGHT_SET,
                                   /*reach=*/nullptr);
        const VN_Vector rest = pointOf(bar, end);
        const auto bend = [&](float angle) {
            const VN_Vector turn = {0, 0, angle};
            VN_modelSetRotation(root->son->son, &turn, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
            VN_envelopHierUpdate(root);
            return pointOf(bar, end);
        };
        const VN_Vector bent = bend(1);

        // The skin goes alone, but a skeleton is selected with its whole branch, so that all its
        // joints are lost together.
        selectOnly(isSkin ? bar : root, isSkin ? VN_ONLY_NODE : VN_WHOLE_BRANCH);
        // The cast drops the result, so that both arms of the conditional are void.
        isCut ? VN_cutSelected() : void(VN_deleteSelection(/*noQuestions=*/1));
        // A deleted skin may have no element left, and then there is nothing to look up. If it has
        // one, the relation to the envelope must be gone.
        if (__VN_Elem *left = isSkin ? vn_elementOf(bar) : nullptr) { // still the group of its skeleton
            EXPECT_FALSE(VN_elemdictGetRelation(dict, left, VN_REL_MODEL_ENVELOPE, /*chapter=*/-1, /*n=*/0));
        }
        for (const int redo : {0, 1, 0})
            ASSERT_EQ(VN_historyUndoRedo(redo), 1);
        EXPECT_EQ(VN_envelopSkelRoot(bar), root);
        // Compared before any update, so undo itself must bring back the bent points. The bends
        // after it show that rest pose and weights are right too.
        EXPECT_TRUE(isAt(pointOf(bar, end), bent.x, bent.y, bent.z));
        EXPECT_TRUE(isAt(bend(0), rest.x, rest.y, rest.z));
        EXPECT_TRUE(isAt(bend(1), bent.x, bent.y, bent.z));
    }
}

TEST_F(ActorCommand, WhatIsHungOnASkeletonCanBecomeAPartOfIt)
{
    __VN_Model *root = drawChain({{.5f, .5f, 0}, {40.5f, .5f, 0}, {80.5f, .5f, 0}});
    selectOnly(root);
    // The button decides what the same command does: the middle one takes the role away.
    VN_Event set = eventAt({}), reset = eventAt({}, gl::MIDDLEMOUSE);
    inOneCommand([&] { vn_envelopSkeletonSet(&set); });
    for (const __VN_Model *part : partsOf(root))
        EXPECT_EQ(part->envRole, VN_ENV_SKEL);

    __VN_Model *hand = addBar();
    user.begin();
    // Says yes when asked whether the hand shall belong to the skeleton.
    user.answers = {1};
    selectOnly(root->son);
    VN_Event click = clickOn(hand);
    // The selected joint becomes the father of the clicked model.
    inOneCommand([&] { VN_doFather(&click); });
    user.end();
    EXPECT_EQ(hand->envRole, VN_ENV_SKEL);

    // Only the root is selected, so the hand loses its role just because it has become part of the
    // skeleton.
    selectOnly(root);
    inOneCommand([&] { vn_envelopSkeletonSet(&reset); });
    EXPECT_EQ(hand->envRole, VN_ENV_NONE);
}

// The first skeleton is bent meanwhile, which must not change the rest pose.
TEST_F(ActorCommand, ASkinGetsASecondSkeleton)
{
    const auto [first, second, bar, end, rest] = addBarOverTwoChains();
    bar->envRole = VN_ENV_GLOBAL;
    VN_envelopSkelAssign(bar, first, /*levels=*/100, VN_ASSMTHD_NEAREST);
    __VN_Model *eye = addBar(); // added later, so not a part of the skeleton
    VN_modelCreateParent(nodeOf(first->son), nodeOf(eye), VN_KEEP_SELECTION);
    const VN_Vector turn = {0, 0, 1}, none = {};
    VN_modelSetRotation(first->son->son, &turn, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    VN_envelopHierUpdate(first);
    const VN_Vector bent = pointOf(bar, end);
    // The joint is at 20.5 and the end at 80. A turn by 1 radian moves a point at this distance by
    // about 57, so a limit of 10 leaves no doubt that it was bent.
    EXPECT_GT(length(bent - rest), 10);

    attach(bar, second, /*global=*/true);
    // The second chain is now the first son of the bar, in front of the first chain.
    EXPECT_EQ(bar->son, second);
    // The first chain keeps its bend. The skin nevertheless returns to its rest shape, as the
    // second chain, which is straight, moves it now.
    EXPECT_TRUE(isAt(first->son->son->vrot, 0, 0, 1));
    EXPECT_TRUE(isAt(pointOf(bar, end), rest.x, rest.y, rest.z)) << "the second one holds it now";

    // The eye was hung on the first chain after that was bound, so it had no level, which is -1.
    // The new attachment takes it in, and undo must put it out again.
    EXPECT_EQ(VN_envelopLevel(eye), 2);
    for (const int redo : {0, 1, 0}) {
        EXPECT_EQ(VN_historyUndoRedo(redo), 1);
        EXPECT_EQ(VN_envelopLevel(eye), redo ? 2 : -1);
        const VN_Vector &position = redo ? rest : bent;
        EXPECT_TRUE(isAt(pointOf(bar, end), position.x, position.y, position.z));
    }
    // After the last undo the first chain holds the skin again. Straightening it must give the
    // rest shape, which would fail if the bent moment had been taken as rest pose.
    VN_modelSetRotation(first->son->son, &none, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    VN_envelopHierUpdate(first);
    EXPECT_TRUE(isAt(pointOf(bar, end), rest.x, rest.y, rest.z));
}

// The keys of the skeleton must keep their meaning in world space, wherever the skin is.
TEST_F(ActorCommand, AKeyedSkeletonStaysInPlaceWhenItGetsASkin)
{
    // Gives the model a height that changes in straight lines between the keys, by adding a curve
    // for its Y translation to its element.
    const auto key = [](__VN_Model *model, std::vector<std::pair<int, float>> heights) {
        fcurve *curve = VN_fcurveAllocate(VN_FCV_MODEL_TRANSLATION_Y, nullptr);
        for (const auto &[frame, height] : heights)
            VN_fcurveAddKey(
                curve, VN_fkeyFrameCreate(frame, height, /*slope=*/0, /*slopeFlags=*/0, VN_INTERP_LINEAR));
        VN_edFcvAdd(curve, vn_elementOf(model), chapters::models, vn_edModelIndex(model));
    };
    const VN_Vector one = {1, 1, 1}, large = {1.5f, 2, 1.5f}, none = {}, turn = {0.3f, 0.5f, 0.7f},
                    position = {3, 4.1f, 2};
    // An answer of -1 means that no question is expected. Freezing moves the transform of the skin
    // into its points; in the last case the skin keeps its transform and its keys, so the skeleton
    // is carried away from its place.
    const struct {
        const char *what;
        VN_Vector size, angles;
        bool isKeyed;
        int answer; // the user's answer, if there is a question
        bool isFrozen, stays;
    } cases[] = {{"moved", one, none, false, -1, true, true},
                 {"turned", one, turn, false, -1, true, true},
                 {"scaled", large, turn, false, -1, true, true},
                 {"keyed, to be frozen", one, turn, true, 2, true, true},
                 {"keyed, to carry the skeleton", one, turn, true, 1, false, false}};
    for (const int global : {1, 0})
        for (const auto &[what, size, angles, isKeyed, answer, isFrozen, stays] : cases) {
            SCOPED_TRACE(what + std::string(global ? "" : ", rigid"));
            __VN_Model *root = drawChain({{.5f, .5f, 0}, {20.5f, .5f, 0}, {40.5f, .5f, 0}}), *bar = addBar();
            // The key at frame 1 has the height at which the chain was drawn, so the curve doesn't
            // move it there.
            key(root, {{1, 0.5f}, {7, 6}, {19, -3}});
            VN_modelSetState(bar, &size, &angles, &position);
            // Starts at the height just set, so at frame 1 the keyed skin is where the unkeyed one
            // is, and moves only later.
            if (isKeyed)
                key(bar, {{1, position.y}, {19, 12}});
            // Collects the world places of all four parts at three frames, 12 in all, and goes
            // back to frame 1. The command and the measurements of the skin thus always meet the
            // same frame.
            const auto skeleton = [&] {
                std::vector<VN_Vector> positions;
                for (const int frame : {1, 7, 19}) {
                    VN_sceneFrameUpdate(frame);
                    for (const __VN_Model *part : partsOf(root))
                        positions.push_back(part->gtrs);
                }
                VN_sceneFrameUpdate(1);
                return positions;
            };
            const int corner = outermost(bar);
            const auto skin = [&] {
                VN_Vector end = pointOf(bar, corner);
                // Compared in world space, because freezing changes the numbers of the points but
                // must not change where they are seen.
                VN_vectorMultiplyMatrix(&end, bar->latdep->gmat, &end, /*count=*/1);
                return end;
            };
            // Both lists must be equally long. They are, as the number of parts and frames stays
            // the same.
            const auto largestDistance = [](const std::vector<VN_Vector> &a,
                                            const std::vector<VN_Vector> &b) {
                float most = 0;
                for (size_t i = 0; i < a.size(); ++i)
                    most = std::max(most, length(a[i] - b[i]));
                return most;
            };
            const std::vector<VN_Vector> before = skeleton();
            const VN_Vector end = skin();

            using enum dialogs::envelope_assignment::Item;
            selectOnly(bar);
            VN_Event event = clickOn(root);
            user.begin();
            user.dialogs = {{{METHOD}, {OK}}};
            if (answer >= 0)
                user.answers = {answer};
            inOneCommand([&] { vn_chainAttach(&event, global); });
            user.end();
            ASSERT_EQ(bar, root->father);
            // A frozen skin is left with the identity as its matrix.
            EXPECT_EQ(isFrozen, VN_matrixEqual(bar->gmat, VN_identite) != 0);
            EXPECT_EQ(stays, largestDistance(before, skeleton()) < 1e-3f);
            if (stays) {
                EXPECT_LT(length(end - skin()), 1e-3f);
            }
            for (const int redo : {0, 1, 0}) {
                ASSERT_EQ(1, VN_historyUndoRedo(redo));
                // After undo the skeleton has to be in its place in every case. After redo this
                // holds only where the command itself had left it there.
                EXPECT_EQ(stays || !redo, largestDistance(before, skeleton()) < 1e-3f) << redo;
                if (stays || !redo) {
                    EXPECT_LT(length(end - skin()), 1e-3f) << redo;
                }
            }
            // The history goes first, so that no step can refer to the curves removed next. They
            // are removed from both models, though the skin has none in some cases, so that later
            // frame updates aren't moved by them.
            VN_historyDispose();
            for (__VN_Model *model : {root, bar})
                vn_edFcvRemove(model, chapters::models, VN_RELGR_TRANSFO, VN_ATTR_MODEL_TRANSLATION,
                               VN_ATTR_MODEL_TRANSLATION);
        }
}

// The whole body is moved, and the frame is shown again.
TEST_F(ActorCommand, AMirroredEndStaysMirroredWhenTheBodyMoves)
{
    __VN_Model *body = newModel("body");
    VN_graflistAddData(list, body, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    __VN_Model *ends[2];
    // Side 0 is the right chain, and side 1 its mirror image, with X negated.
    for (const int side : {0, 1}) {
        const float x = side ? -1 : 1;
        __VN_Model *root = drawChain({{5 * x, .5f, 0}, {25 * x, 5.5f, 0}, {45 * x, .5f, 0}});
        ends[side] = partsOf(root).back();
        VN_modelCreateParent(nodeOf(body), nodeOf(root), VN_KEEP_SELECTION);
    }
    vn_symmetryDefaults.ref = 1;
    // The left end follows the right one, which alone gets keys below.
    vn_symmetrySetPair(ends[1], ends[0]);
    vn_symmetryDefaults.ref = 0;
    for (const int axis : {0, 1, 2}) {
        // Relies on the types for X, Y and Z following each other, as the components of the vector
        // do.
        fcurve *curve = VN_fcurveAllocate(VN_FCV_MODEL_TRANSLATION_X + axis, nullptr);
        // Only Y changes: it is .5 plus the frame, so 1.5 at frame 1, 20.5 at frame 20 and 10.5 at
        // frame 10, where the body is moved. X and Z are held at their place.
        for (const int frame : {1, 20})
            VN_fcurveAddKey(curve, VN_fkeyFrameCreate(
                                       frame, (&ends[0]->gtrs.x)[axis] + (axis == 1 ? frame : 0), /*slope=*/0,
                                       /*slopeFlags=*/0, VN_INTERP_LINEAR));
        VN_edFcvAdd(curve, vn_elementOf(ends[0]), chapters::models, vn_edModelIndex(ends[0]));
    }
    VN_sceneFrameUpdate(10);
    // The current frame is global, so the former one is kept and put back at the end.
    const int former = std::exchange(VN_frameCurrent, 10);

    // The first entry spells out the tuple, and the others take their type from it. The changes
    // are made one after another, without going back to the start.
    for (const auto &[mode, change, by] :
         {std::tuple{VN_CNSMODE_TRANSLATION, &VN_modelSetTranslation, VN_Vector{0, 12, 0}},
          {VN_CNSMODE_TRANSLATION, VN_modelSetTranslation, {3, -4, 1}},
          {VN_CNSMODE_ROTATION, VN_modelSetRotation, {0, 0, 0.2f}}}) {
        selectOnly(body, VN_WHOLE_BRANCH);
        ASSERT_EQ(1, VN_getConstraintUpdateList(VN_RELGR_TRANSFO, /*camera=*/0));
        change(body, &by, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
        VN_sceneConstrUpdate(mode, VN_frameToSec(10), &by);
        // These are the places during the move, as the constraints give them. Evaluating the same
        // frame again must lead to the same ones, or the ends would jump when the frame is shown.
        const VN_Vector moved[] = {ends[0]->gtrs, ends[1]->gtrs};
        VN_sceneFrameUpdate(10);
        for (const int side : {0, 1})
            EXPECT_LT(length(moved[side] - ends[side]->gtrs), 0.01f) << side;
    }
    VN_frameCurrent = former;
    vn_edFcvRemove(ends[0], chapters::models, VN_RELGR_TRANSFO, VN_ATTR_MODEL_TRANSLATION,
                   VN_ATTR_MODEL_TRANSLATION);
}

// The points no longer follow joints, so they must return to the rest shape, and the bent pose isn't kept.
TEST_F(ActorCommand, ABentSkinThatBecomesRigidHasItsOwnShape)
{
    const auto [first, second, bar, end, rest] = addBarOverTwoChains();
    vn_envelopeBind(bar, VN_ENV_GLOBAL, first, /*levels=*/100, VN_ASSMTHD_NEAREST);
    const VN_Vector turn = {0, 0, 1};
    VN_modelSetRotation(first->son->son, &turn, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    VN_envelopHierUpdate(first);
    const VN_Vector bent = pointOf(bar, end);
    ASSERT_GT(length(bent - rest), 10);

    attach(bar, second, /*global=*/false);
    // The same click that makes a global envelope in the other test gives a rigid model here,
    // because of the flag passed to attach.
    ASSERT_EQ(VN_ENV_RIGID, bar->envRole);
    EXPECT_TRUE(isAt(pointOf(bar, end), rest.x, rest.y, rest.z));
    for (const int redo : {0, 1, 0}) {
        EXPECT_EQ(VN_historyUndoRedo(redo), 1);
        const VN_Vector &position = redo ? rest : bent;
        EXPECT_TRUE(isAt(pointOf(bar, end), position.x, position.y, position.z)) << redo;
        // While the model is rigid there must be no relation to an envelope. Undo brings the
        // relation back together with the bent shape.
        EXPECT_EQ(redo, !VN_elemdictGetRelation(dict, vn_elementOf(bar), VN_REL_MODEL_ENVELOPE,
                                                /*chapter=*/-1, /*n=*/0));
    }
}

TEST_F(ActorCommand, ATubeIsMadeRoundABentChain)
{
    __VN_Model *root = drawChain({{.5f, .5f, 0}, {40.5f, .5f, 0}, {40.5f, 40.5f, 0}});
    selectOnly(root, VN_WHOLE_BRANCH);
    const VN_Vector turn = root->son->son->vrot;
    VN_Event event = clickOn(nullptr, gl::MIDDLEMOUSE);
    user.begin();
    // The first run tries the controls and then cancels. If it made a tube nevertheless, the check
    // after the undo below would find one.
    user.dialogs = {DialogUser::eachControl(automatic_envelope::DIALOG, automatic_envelope::CANCEL)};
    vn_autoEnvelopSet(&event);
    user.dialogs = {{DialogUser::typed(automatic_envelope::STEPS, "500"), {automatic_envelope::OK}},
                    {{envelope_assignment::WEIGHTED}, {envelope_assignment::OK}}};
    vn_autoEnvelopSet(&event);
    user.end();
    // The tube hangs on the first joint, as the brother after the second joint.
    const __VN_Model *tube = root->son->son->brother;
    ASSERT_TRUE(tube && tube->envRole == VN_ENV_FLEXIBLE);
    // The bend may be undone while the tube is made, but it has to be back when the command is
    // over.
    EXPECT_TRUE(isAt(root->son->son->vrot, turn.x, turn.y, turn.z));

    // The tube must follow the bend of the chain.
    VN_Vector min, max;
    // Both bones are 40 long and meet at a right angle, so the tube ends near 40 in X and Y. Round
    // a straightened chain it would reach 80 in X.
    VN_modelHierarchyBounding(root, &min, &max);
    EXPECT_NEAR(max.y, 40, 4);
    EXPECT_NEAR(max.x, 40, 4);

    EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
    EXPECT_EQ(root->son->son->brother, nullptr);
    EXPECT_EQ(VN_historyUndoRedo(VN_REDO), 1);
    ASSERT_NE(root->son->son->brother, nullptr);
    EXPECT_EQ(VN_envelopSkelRoot(root->son->son->brother), root);
}

// Bounds are used as the command makes them: each as long as its bone, which lies in its middle.
TEST_F(ActorCommand, NewBoundsHoldThePointsAroundTheirBone)
{
    const struct {
        VN_EnvBndMdlType type;
        int inside, outside;
    } cases[] = {{VN_ENVBND_FORCING, vn_JointBounds::FORCED, vn_JointBounds::FREE},
                 {VN_ENVBND_LIMITING, vn_JointBounds::FREE, vn_JointBounds::EXCLUDED},
                 {VN_ENVBND_EXCLUDING, vn_JointBounds::EXCLUDED, vn_JointBounds::FREE}};
    __VN_Model *root = drawChain({{.5f, .5f, 0}, {40.5f, .5f, 0}, {80.5f, .5f, 0}}), *bar = addBar();
    VN_modelCreateParent(nodeOf(bar), nodeOf(root), VN_KEEP_SELECTION);
    vn_envelopeBind(bar, VN_ENV_GLOBAL, root, /*levels=*/100, VN_ASSMTHD_WEIGHTED);
    for (const auto &[type, inside, outside] : cases)
        for (const int shape : {gl::LEFTMOUSE, gl::MIDDLEMOUSE, gl::RIGHTMOUSE}) {
            SCOPED_TRACE(testing::Message() << type << ", button " << shape);
            selectOnly(root->son);
            VN_Event event = {};
            event.code = shape;
            vn_envJntAssBound(&event, type);
            // The command adds the new bound as the last son of the joint.
            __VN_Model *bound = root->son->lastSon;
            // A mesh is tested twice, the second time with its faces turned inside out; other
            // shapes get one round. The result mustn't depend on which way the faces look.
            for (int turned = 0; turned <= (bound->type == VN_MODELTYPE_MESH); ++turned) {
                if (turned) // as boxes of older scenes are
                    vn_meshInverse(static_cast<VN_Mesh *>(bound->definition));
                // Built anew in each round, so that it sees the turned faces.
                const vn_JointBounds bounds(root->son);
                // The bone runs from .5 to 40.5, so 20.5 is its middle, and the other point is 20
                // beyond its end.
                EXPECT_EQ(inside, bounds.test({20.5f, 1.5f, 0}));
                EXPECT_EQ(outside, bounds.test({60.5f, 1.5f, 0}));
            }
            // Otherwise the next shape would be tested together with this one.
            VN_graflistDeleteNode(list, nodeOf(bound), /*deleteBranch=*/0);
        }
}

// Returns, by the position along X, the weight of the second of two bones. It is -1 if the weights of both don't add up
// to 100.
static std::map<float, float> sharesOf(const __VN_Model *skin, const __VN_Model *first)
{
    vn_PointRun run;
    // A shape without points gives an empty map.
    if (!vn_pointRun(skin->data[0], skin->type, 0, &run))
        return {};
    std::vector<float> sums(size_t(run.count)), shares(size_t(run.count));
    for (const __VN_Model *joint : {first, static_cast<const __VN_Model *>(first->son)})
        for (const envlist *each = joint->envInfo->lists; each; each = each->next)
            for (const envvert *vertex = each->model == skin ? each->verts : nullptr; vertex;
                 vertex = vertex->next) {
                sums[size_t(vertex->vertex)] += vertex->weight;
                // The sum takes the weights of both bones, but the share only that of the second.
                shares[size_t(vertex->vertex)] += joint == first ? 0 : vertex->weight;
            }
    std::map<float, float> result;
    // Positions are rounded to hundredths, so that the maps before and after an edit find the same
    // keys. Points at the same X share one entry, and the last of them is kept.
    for (int i = 0; i < run.count; ++i)
        result[std::round(vn_readPosition(run, i).x * 100) / 100] =
            std::fabs(sums[size_t(i)] - 100) < .01f ? shares[size_t(i)] : -1;
    return result;
}

TEST_F(ActorCommand, PointsStayWithTheirJointsThroughEdits)
{
    const auto line = [] {
        VN_Spline *spline = VN_splineAllocate();
        spline->type = VN_SPLINETYPE_LINEAR;
        for (const float x : {5, 25, 45, 65, 75}) {
            const VN_Vector position = {x, 0, 0};
            VN_splineAddPoint(spline, spline->nbKey, &position);
        }
        return spline;
    };
    const auto sheet = [] {
        VN_Patch *patch = VN_patchGrid(4, 2, 20, 5, VN_SPLINETYPE_LINEAR, VN_SPLINETYPE_LINEAR);
        for (int i = 0; i < patch->uNbPoints * patch->vNbPoints; ++i)
            patch->points[i].x += 40;
        // The surface is made from the control points, so it has to follow their shift.
        VN_patchUpdateSurface(patch);
        return patch;
    };
    const auto box = [] { return VN_meshCube({80, 2, 2}, {0, -2, -2}); };
    const auto edit = [this](const std::function<void(void *)> &change) {
        // Copies the change, because the returned function is called long after the parameter is
        // gone.
        return [=, this](__VN_Model *skin) { vn_changeDefinitions(nodeOf(skin), change); };
    };
    const auto drop = edit([](void *spline) { VN_splineDeletePoint(static_cast<VN_Spline *>(spline), 1); });
    // The new key at 30 comes between those at 25 and 45, so its weights have to be made from its
    // neighbours.
    const auto insert = edit([](void *spline) {
        const VN_Vector position = {30, 0, 0};
        VN_splineAddPoint(static_cast<VN_Spline *>(spline), 2, &position);
    });
    const auto addRow =
        edit([](void *patch) { VN_patchAddRow(static_cast<VN_Patch *>(patch), /*pick=*/1, 0, VN_gblIndex); });
    // Bevel and conversion ignore the argument and work on the selection, so the skin must be
    // selected before they run.
    const auto bevel = [](__VN_Model *) { vn_bevelPerform(); };
    const auto convert = [](__VN_Model *) { vn_convert(); };

    const struct {
        const char *what;
        VN_EnvRole role;
        VN_ModelType type;
        std::function<void *()> make;
        std::function<void(__VN_Model *)> edit;
        std::deque<std::deque<DialogUser::Action>> dialogs = {};
    } cases[] = {
        {"a key goes", VN_ENV_LOCAL, VN_MODELTYPE_SPLINE, line, drop},
        {"of an automatic envelope", VN_ENV_FLEXIBLE, VN_MODELTYPE_SPLINE, line, drop},
        {"a key comes", VN_ENV_LOCAL, VN_MODELTYPE_SPLINE, line, insert},
        {"to an automatic envelope", VN_ENV_FLEXIBLE, VN_MODELTYPE_SPLINE, line, insert},
        {"a row comes", VN_ENV_LOCAL, VN_MODELTYPE_PATCH, sheet, addRow},
        {"a bevel, and the user keeps the weights",
         VN_ENV_LOCAL,
         VN_MODELTYPE_MESH,
         box,
         bevel,
         {{DialogUser::typedThen(rounding::AMOUNT, "1", rounding::OK)}, {{envelope_assignment::CANCEL}}}},
        {"a sheet becomes a mesh",
         VN_ENV_LOCAL,
         VN_MODELTYPE_PATCH,
         sheet,
         convert,
         {{{convert_patch::TARGETS}, {convert_patch::OK}}, {{envelope_assignment::CANCEL}}}},
    };
    for (const auto &each : cases) {
        SCOPED_TRACE(each.what);
        __VN_Model *root = drawChain({{.5f, .5f, 0}, {40.5f, .5f, 0}, {80.5f, .5f, 0}}), *first = root->son;
        __VN_Model *skin = add(each.type, each.make());
        VN_modelCreateParent(nodeOf(first), nodeOf(skin), VN_KEEP_SELECTION);
        skin->envRole = each.role;
        VN_envelopSkelAssign(skin, root, /*levels=*/100, VN_ASSMTHD_NEAREST);

        // Weights set by hand: the farther out, the more for the second bone
        vn_PointRun run;
        ASSERT_TRUE(vn_pointRun(skin->data[0], skin->type, 0, &run));
        // Rises evenly from 20 at X = 0 to 80 at X = 80. As it is linear, a point put between two
        // others should get just what it gives there: 38.75 at 25 and 53.75 at 45 make 42.5 at 30.
        const auto shareAt = [](float x) { return std::clamp(x, 0.f, 80.f) / 80 * 60 + 20; };
        for (int i = 0; i < run.count; ++i)
            VN_envelopVertWeightUpdate(skin, root, first->son, i, shareAt(vn_readPosition(run, i).x),
                                       VN_WEIGHT_SET, /*reach=*/nullptr);
        // The first bone gets what the second leaves, so both add up to 100: at X = 60 they have
        // 35 and 65.
        for (int i = 0; i < run.count; ++i)
            VN_envelopVertWeightUpdate(skin, root, first, i, 100 - shareAt(vn_readPosition(run, i).x),
                                       VN_WEIGHT_SET, /*reach=*/nullptr);
        const std::map<float, float> before = sharesOf(skin, first);
        selectOnly(skin);
        user.begin();
        user.dialogs = each.dialogs;
        each.edit(skin);
        user.end();

        const std::map<float, float> after = sharesOf(skin, first);
        // Makes sure that the edit did something. A conversion may leave the points where they
        // were, but then the type differs.
        EXPECT_TRUE(before != after || skin->type != each.type);
        // A bevel or conversion, known by its dialogs, may be off by 2, the other edits by .1
        // only. Shares are at least 20, so the -1 for a wrong sum always fails.
        for (const auto &[x, share] : after)
            EXPECT_NEAR(share, shareAt(x), each.dialogs.empty() ? .1f : 2) << x;
        EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
        EXPECT_EQ(skin->type, each.type);
        EXPECT_EQ(sharesOf(skin, first), before);
        EXPECT_EQ(VN_historyUndoRedo(VN_REDO), 1);
        EXPECT_EQ(sharesOf(skin, first), after);
    }
}

// A bound skin whose outermost point is tagged
struct BoundSkin : ActorCommand {
    void SetUp() override
    {
        ActorCommand::SetUp();
        root = drawChain({{.5f, .5f, 0}, {40.5f, .5f, 0}, {80.5f, .5f, 0}});
        bar = addBar();
        end = outermost(bar);
        VN_modelCreateParent(nodeOf(root->son), nodeOf(bar), VN_KEEP_SELECTION);
        bar->envRole = VN_ENV_LOCAL;
        VN_envelopSkelAssign(bar, root, /*levels=*/100, VN_ASSMTHD_NEAREST);
        // The shape at rest and the bent one have vertices of their own, so the point is tagged in
        // both.
        for (void *shape : {bar->data[0], bar->definition})
            static_cast<VN_Mesh *>(shape)->vertices[end].flags |= VN_VERTEX_TAGGED;
        // Tests of this class start with the skin selected, and commands that take no event rely
        // on it.
        selectOnly(bar);
    }
    // The weight that the joint has on the tagged point, or 0 if the point isn't in its list for
    // this skin.
    float weightOf(const __VN_Model *joint) const
    {
        for (const envlist *each = joint->envInfo->lists; each; each = each->next)
            for (const envvert *vertex = each->model == bar ? each->verts : nullptr; vertex;
                 vertex = vertex->next)
                if (vertex->vertex == end)
                    return vertex->weight;
        return 0;
    }

    __VN_Model *root = nullptr, *bar = nullptr;
    int end = 0;
};

TEST_F(BoundSkin, PointsAreGivenToPickedJoints)
{
    using enum dialogs::envelope_assignment::Item;
    __VN_Model *first = root->son, *second = first->son;
    ASSERT_EQ(weightOf(second), 100);
    const VN_Vector turn = {0, 0, 1};
    VN_modelSetRotation(second, &turn, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    VN_envelopHierUpdate(root);
    const VN_Vector before = pointOf(bar, end);
    VN_Event event = clickOn(first);
    vn_envelopReassignMan(&event);
    // The first joint isn't turned, so the point goes back to its rest place. It is 39.5 from the
    // second joint, and a turn by 1 radian had moved it by about 38.
    EXPECT_GT(length(pointOf(bar, end) - before), 10) << "it doesn't follow the second one any more";
    EXPECT_EQ(weightOf(first), 100);
    EXPECT_EQ(weightOf(second), 0);
    EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
    EXPECT_EQ(weightOf(second), 100);

    // The middle button on empty ground takes the points from the joints without giving them to
    // another.
    event = clickOn(nullptr, gl::MIDDLEMOUSE);
    vn_envelopReassignMan(&event);
    EXPECT_EQ(weightOf(first) + weightOf(second), 0) << "no joint";

    user.begin();
    // The first answer refuses and the second accepts, so the dialog is needed only once.
    user.answers = {0, 1};
    user.dialogs = {{{METHOD}, {OK}}};
    vn_envelopReassignAuto();
    EXPECT_EQ(weightOf(second), 0) << "the user didn't want it";
    vn_envelopReassignAuto();
    EXPECT_EQ(weightOf(second), 100);
}

// It follows one joint as a whole.
TEST_F(ActorCommand, ARigidModelIsGivenToAPickedJoint)
{
    __VN_Model *root = drawChain({{.5f, .5f, 0}, {40.5f, .5f, 0}, {80.5f, .5f, 0}});
    __VN_Model *first = root->son, *second = first->son, *rods = addBar(), *rod = addBar();
    // The rods are the father of both another rod and the chain, so the rod is a part of the rigid
    // model that can be picked alone.
    for (__VN_Model *part : {rod, root})
        VN_modelCreateParent(nodeOf(rods), nodeOf(part), VN_KEEP_SELECTION);
    vn_envelopeBind(rods, VN_ENV_RIGID, root, /*levels=*/100, VN_ASSMTHD_NEAREST);
    VN_graflistUnselectAll(list);
    VN_selectGrafnode(list, VN_findGlData(list, rod, VN_GRAF_ANY), VN_ONLY_NODE);
    // A rigid model has one weight for all its points, so the first entry tells it.
    const auto weight = [rod](const __VN_Model *joint) {
        for (const envlist *each = joint->envInfo->lists; each; each = each->next)
            if (each->model == rod && each->verts)
                return each->verts->weight;
        return 0.0f;
    };
    // Goes to the second joint and back again. Each time the other joint must lose the rod
    // completely.
    for (__VN_Model *joint : {first, second, first}) {
        VN_Event event = clickOn(joint);
        vn_envelopReassignMan(&event);
        EXPECT_EQ(weight(first), joint == first ? 100 : 0);
        EXPECT_EQ(weight(second), joint == second ? 100 : 0);
    }
}

TEST_F(BoundSkin, UndoTakesBackTheColourOfAJoint)
{
    __VN_Model *second = root->son->son;
    selectOnly(second);
    // The colour of a joint is also seen on the points it moves, so both have to change and come
    // back together.
    const auto colours = [&] { return std::pair(nodeOf(second)->colour, VN_envelopVrtColGet(bar, end)); };
    const auto before = colours();
    VN_Event event = {};
    event.code = gl::LEFTMOUSE;
    inOneCommand([&] { vn_envelopJntColour(&event); });
    const auto after = colours();
    EXPECT_NE(before, after);
    for (const int redo : {0, 1}) {
        EXPECT_EQ(VN_historyUndoRedo(redo), 1);
        EXPECT_EQ(colours(), redo ? after : before);
    }
}

TEST_F(BoundSkin, WeightsAreTyped)
{
    using enum dialogs::envelope_weights::Item;
    __VN_Model *first = root->son, *second = first->son;
    const DialogUser::Action chooseFirst = {JOINTS, 0};
    const VN_Vector turn = {0, 0, 1};
    VN_modelSetRotation(second, &turn, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    VN_envelopHierUpdate(root);
    // Says in words what the views show while the dialog is open. The point counts as marked only
    // if the flag, the node and the index all match.
    const auto markedPoint = [this] {
        const VN_Vector place = pointOf(bar, end);
        const bool isMarked = VN_mdlDragPoint && VN_mdlGrafnode == nodeOf(bar) && VN_mdlPnt == end;
        return (isMarked ? "marked point at " : "point at ") + std::to_string(std::lround(place.x)) + " " +
               std::to_string(std::lround(place.y));
    };
    // Cancelling must restore 0 and 100. Accepting keeps the typed 30 and leaves the other 70 to
    // the second joint.
    for (const bool accepts : {false, true}) {
        user.begin();
        user.inViews = markedPoint;
        user.dialogs = {{chooseFirst, DialogUser::typed(WEIGHT, "30\r"), {accepts ? OK : CANCEL}}};
        vn_dialogEnvWeight();
        EXPECT_EQ(weightOf(first), accepts ? 30 : 0);
        EXPECT_EQ(weightOf(second), accepts ? 70 : 100);
        user.end();
    }
    EXPECT_NE(nodeOf(bar)->selected, VN_SELECTED_NOT);

    user.begin();
    user.dialogs = {{chooseFirst, DialogUser::typedThen(WEIGHT, "45", OK)}};
    vn_dialogEnvWeight();
    EXPECT_EQ(weightOf(first), 45) << "without Return";
    user.end();
    // Each accepted dialog is a step of its own: the first undo goes back to 30, the second to the
    // weights of the binding.
    EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
    EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
    EXPECT_EQ(weightOf(second), 100);
}

// A click into a field only starts typing.
TEST_F(BoundSkin, AClickIntoAFieldChangesNothing)
{
    using enum dialogs::envelope_weights::Item;
    const int add = 1; // its row
    __VN_Model *first = root->son, *second = first->son;
    VN_envelopVertWeightUpdate(bar, root, first, end, /*weight=*/30, VN_WEIGHT_SET, /*reach=*/nullptr);
    user.begin();
    // The weight field is clicked, but nothing is typed. If this alone applied the number in it,
    // adding would change the 30.
    user.dialogs = {{{JOINTS, 0}, {EDIT, add}, {WEIGHT}, {OK}}};
    vn_dialogEnvWeight();
    EXPECT_EQ(weightOf(first), 30);
    user.end();

    // The limits differ, so a dialog for the whole chain that wrote its shown value to both joints
    // would be found out.
    first->envInfo->areaLimit = .1f;
    second->envInfo->areaLimit = .4f;
    selectOnly(root);
    user.begin();
    user.dialogs = {{{joint_area::LIMIT}, {joint_area::OK}}};
    vn_dialogEnvJntArea();
    EXPECT_EQ(first->envInfo->areaLimit, .1f);
    EXPECT_EQ(second->envInfo->areaLimit, .4f);

    const VN_Vector turn = {0, 0, 1};
    VN_modelSetRotation(second, &turn, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    VN_envelopHierUpdate(root);
    // Gives the limit and the heights of all points, so that the text tells whether the bent skin
    // has already followed the slider.
    user.inViews = [&] {
        std::string text = "area limit " + std::to_string(second->envInfo->areaLimit) + ", skin at";
        for (int i = 0; i < static_cast<VN_Mesh *>(bar->definition)->nbVertices; ++i)
            text += " " + std::to_string(std::lround(pointOf(bar, i).y));
        return text;
    };
    // The slider is dragged before, between and after the two clicks on AT_ONCE, which switch it
    // on and off. The last drag is then followed by UPDATE.
    user.dialogs = {{DialogUser::dragged(joint_area::LIMIT_SLIDER, 20, 0),
                     {joint_area::AT_ONCE},
                     DialogUser::dragged(joint_area::LIMIT_SLIDER, -20, 0),
                     {joint_area::AT_ONCE},
                     DialogUser::dragged(joint_area::LIMIT_SLIDER, 30, 0),
                     {joint_area::UPDATE},
                     {joint_area::OK}}};
    vn_dialogEnvJntArea();
    EXPECT_EQ(first->envInfo->areaLimit, .1f) << "it has no bone before it";
    user.end();
}

// By the method that the user chooses, or by distance
TEST_F(BoundSkin, WhatIsHungOnASkinBendsWithIt)
{
    using enum dialogs::envelope_assignment::Item;
    __VN_Model *joint = root->son->son;
    const auto bentTo = [&](float angle, const __VN_Model *model) {
        const VN_Vector turn = {0, 0, angle};
        VN_modelSetRotation(joint, &turn, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
        VN_envelopHierUpdate(root);
        return pointOf(model, outermost(model));
    };
    for (const bool chooses : {true, false}) {
        SCOPED_TRACE(chooses);
        // Reaches from -5 to 75. At 75 it is 34.5 from the second joint, so a turn by 1 radian
        // lifts its end by about 29, more than the 20 asked for below.
        __VN_Model *patch = add(VN_MODELTYPE_MESH, VN_meshCube({75, 3, 1}, {-5, -3, -1}));
        selectOnly(bar);
        user.begin();
        VN_Event event = clickOn(patch);
        user.answers = {1};
        // Cancelling refuses only the choice of a method. The model is still bound, as the checks
        // below expect in both rounds.
        user.dialogs = {chooses ? std::deque<DialogUser::Action>{{METHOD}, {OK}}
                                : std::deque<DialogUser::Action>{{CANCEL}}};
        VN_doFather(&event);
        user.end();
        const auto isBent = [&] {
            const VN_Vector rest = bentTo(0, patch), bent = bentTo(1, patch);
            EXPECT_NEAR(75, rest.x, 0.01f);
            // Leaves the chain straight, so that undo and redo start from the rest pose.
            bentTo(0, patch);
            return bent.y > rest.y + 20;
        };
        EXPECT_EQ(patch->father, bar);
        EXPECT_TRUE(isBent());
        EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
        EXPECT_FALSE(patch->father);
        EXPECT_EQ(patch->envRole, VN_ENV_NONE);
        EXPECT_EQ(VN_envelopVrtColGet(patch, 0), VN_objectWM);
        // The joint is still turned, but the model no longer follows it.
        EXPECT_FALSE(isBent());
        EXPECT_EQ(VN_historyUndoRedo(VN_REDO), 1);
        EXPECT_EQ(patch->father, bar);
        EXPECT_TRUE(isBent());
    }
}

TEST_F(BoundSkin, ASplineSaysHowABoneSwells)
{
    using enum dialogs::joint_deformation_curve::Item;
    __VN_Model *joint = root->son->son;
    // Adds a spline, picks it for the selected joint and returns the table made from it, or null
    // if there is none. A new chain lies under the pointer as well, and the command has to choose
    // the spline.
    const auto pick = [&](const std::vector<VN_Vector> &positions, int button = gl::LEFTMOUSE) {
        addSpline(VN_SPLINETYPE_LINEAR, positions);
        __VN_Model *spline = vn_modelOf(node), *newer = drawChain({{.5f, .5f, 0}, {20.5f, .5f, 0}});
        selectOnly(joint);
        VN_Event event = clickOn(spline, button);
        Pointer::alsoUnder = nodeOf(newer);
        vn_envelopGetDefCrv(&event, /*inner=*/1);
        return joint->envInfo->innerSwelling.points;
    };
    EXPECT_EQ(pick({{0, 0, 0}, {10, 5, 0}, {5, 0, 0}}), nullptr) << "it turns back";
    EXPECT_EQ(pick({{0, 0, 0}, {10, 0, 0}}), nullptr) << "it is flat";
    EXPECT_EQ(joint->envInfo->innerSwelling.swellAmplitude, 0);
    const float *table = pick({{20, 0, 0}, {10, 6, 0}, {0, 0, 0}}); // drawn to the left
    ASSERT_NE(table, nullptr);
    // The values fit pairs of place and height, both scaled to 1, from left to right whichever way
    // the spline was drawn. Entry 0 is the first place and 198 the last. Entry 99 is the height of
    // pair 49, at 49/99 of the length, right beside the peak.
    EXPECT_NEAR(table[0], 0, 1e-5f);
    EXPECT_NEAR(table[198], 1, 1e-5f);
    EXPECT_GT(table[99], .9f);

    user.begin();
    // The start is typed as 50, but the end then as 40. The start must not lie behind the end, so
    // both become .4.
    user.dialogs = {
        {DialogUser::typed(START, "50"), DialogUser::typed(END, "40"), DialogUser::typed(FACTOR, "3"), {OK}}};
    vn_envelopDefCrvPrm(/*inner=*/1);
    EXPECT_EQ(joint->envInfo->innerSwelling.swellFactor, 3);
    EXPECT_NEAR(joint->envInfo->innerSwelling.swellStart, .4f, 1e-3f);
    EXPECT_NEAR(joint->envInfo->innerSwelling.swellEnd, .4f, 1e-3f);
    EXPECT_EQ(joint->envInfo->innerSwelling.points, table);
    user.end();
    // The middle button takes the curve away, whatever is picked.
    EXPECT_EQ(pick({{0, 0, 0}, {1, 1, 0}}, gl::MIDDLEMOUSE), nullptr);
}

// Also before anything is bound to it
TEST_F(ActorCommand, ASkeletonWithoutASkinGoesBackToRest)
{
    __VN_Model *root = drawChain({{.5f, .5f, 0}, {40.5f, .5f, 0}, {80.5f, .5f, 0}});
    // Makes the chain a skeleton without binding a skin, so its rest pose has to come from this
    // call.
    VN_envelopSkelSet(root, /*colour=*/0, VN_WITHOUT_SIBLINGS);
    __VN_Model *joint = root->son->son;
    const VN_Vector rest = joint->vrot, turn = {0, 0, 1};
    VN_modelSetRotation(joint, &turn, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    selectOnly(root);
    vn_envelopReset();
    EXPECT_TRUE(isAt(joint->vrot, rest.x, rest.y, rest.z));
}

TEST_F(BoundSkin, ASkeletonGoesBackToRest)
{
    __VN_Model *joint = root->son->son;
    const VN_Vector turn = {0, 0, 1};
    VN_modelSetRotation(joint, &turn, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    // The skin is selected here, not the chain, so the command has to find the skeleton through
    // it.
    vn_envelopReset();
    EXPECT_TRUE(isAt(joint->vrot, 0, 0));
    EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
    // The turn was made outside any command, yet undo must bring it back, as the reset replaced
    // it.
    EXPECT_TRUE(isAt(joint->vrot, 0, 0, 1));
}
