// Deformations, ties and keys that meet in one model. Frames must not depend on the order in which they are shown,
// commands must leave models as they are, and copies must look like their originals.

#include <gtest/gtest.h>

#include <functional>
#include <initializer_list>
#include <ostream>
#include <stdexcept>
#include <string.h>
#include <string>
#include <utility>
#include <vector>

#include "core/anim/path.h"
#include "core/anim/path/path_item.h"
#include "core/anim/updlist.h"
#include "core/construction/boolean_relation.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/reldata.h"
#include "core/database/settings.h"
#include "core/deform/cluster.h"
#include "core/deform/envelope.h"
#include "core/deform/envelope/bind.h"
#include "core/deform/fitting.h"
#include "core/deform/lattice.h"
#include "core/deform/move_points.h"
#include "core/deform/shape.h"
#include "core/deform/wave.h"
#include "core/geometry/boolean.h"
#include "core/kinematics/constraint.h"
#include "core/matter/light.h"
#include "core/model/delete_all.h"
#include "core/model/model.h"
#include "core/model/parenting.h"
#include "core/model/scene_valid.h"
#include "core/model/tag_points.h"
#include "core/model/transform.h"
#include "core/opensyst/custom_effect.h"
#include "core/system/event.h"
#include "core/system/process.h"
#include "dialogs/convert_patch.h"
#include "editor/geometry/model_command.h"
#include "editor/model/duplicate.h"
#include "editor/ui/module/client.h"
#include "samples/bodies.h"
#include "sceneapi/element.h"
#include "tests/editor/dialog_user.h"
#include "tests/walk/positions.h"
#include "tests/walk/program.h"
#include "tests/walk/scene.h"

namespace
{

// Builds a small column with a hat in a group, loads it with combinations of deformations, ties
// and keys, and compares its points before and after commands. makeColumn starts a new scene and
// applies the additions of a Case in order, and tellChanges then visits frames, runs one command
// and writes down the points that moved. Comparisons are mostly made at the present frame, which
// lies between the first and last keys, so a stale pose from another frame shows up. The current
// frame, the selection and the node list are shared with the program's commands, so they have to
// be set before a command runs.
constexpr int last = 20, present = 7;

// Sets the frame and evaluates it together, so a command that reads the current frame finds the
// scene in the same state.
void at(int frame)
{
    VN_frameCurrent = frame;
    VN_sceneUpdate(VN_frameToSec(frame));
}

// Most functions here pass models around, but selection and parenting work on nodes. The model
// must already be in the current list, which is why new ones go through show first.
__VN_GrafNode *nodeOf(__VN_Model *model)
{
    return VN_findGlData(vn_currentGrafList(), model, VN_GRAF_ANY);
}

void join(__VN_Model *father, __VN_Model *son)
{
    VN_modelCreateParent(nodeOf(father), nodeOf(son), VN_KEEP_SELECTION);
}

// Five points from x = -9 to 9 with heights 1, 0, 2, 0, 1. The fourth also leaves the plane at z =
// 1, so a model fitted to the curve is bent sideways too.
__VN_Model *curve(const char *name, VN_Vector position)
{
    const std::vector<VN_Vector> hills = {{-9, 1, 0}, {-3, 0, 0}, {0, 2, 0}, {3, 0, 1}, {9, 1, 0}};
    return show(newModel(name, VN_MODELTYPE_SPLINE, splineThrough(hills), position));
}

// ---- What the column gets. It stands in a group and wears a hat.

void lattice(__VN_Model *model, bool branch)
{
    // One, two and one cells have 2 * 3 * 2 = 12 points, which is the count that the loop below
    // relies on.
    const int cells[3] = {1, 2, 1};
    const VN_LatInterp kinds[3] = {};
    VN_Lattice *cage = vn_latticeAround(model, branch, cells, kinds);
    vn_modelPutIntoLattice(model, branch, cage);
    // The points aren't put back between the keys, so the shift adds up: point 11 is moved by -11
    // at the first frame and by -22 at the last. The cage thus differs from frame to frame.
    for (const int frame : {1, last}) {
        for (int i = 0; i < 12; ++i)
            cage->points[i].x -= float(i);
        vn_latticeInsertKey(model, branch, VN_frameToSec(frame));
    }
}

// Bends the column alone; the hat on it isn't part of the lattice.
void ownLattice(__VN_Model *column)
{
    lattice(column, /*branch=*/false);
}

// Works on whatever the column's father is at this moment. After skin that is a part of the
// skeleton and no longer the group, so the order of the additions in a case matters.
void groupLattice(__VN_Model *column)
{
    lattice(column->father, /*branch=*/true);
}

void groupCurve(__VN_Model *column)
{
    // The fit is applied to the father with its branch, so it reaches the column and the hat
    // through the hierarchy.
    vn_modelFitToCurve(column->father, curve("groove", {0, 1, 0}), /*branch=*/1);
}

void groupWave(__VN_Model *column)
{
    addWave(curve("swell", {0, 0, 20}), column->father, /*branch=*/1)->velocity = 2;
}

void shapes(__VN_Model *column)
{
    // Point 0 moves on from where the previous key left it. In x it is 1 away from its start at
    // the first key, 2 at frame 10 and 3 at the last, so each key holds another shape.
    for (const int frame : {1, 10, last}) {
        vn_PointRun points;
        vn_pointRun(column->data[0], column->type, /*runIndex=*/0, &points);
        vn_writePosition(points, 0, vn_readPosition(points, 0) + VN_Vector{1, 0.5f, 0});
        // The move has to be finished and the geometry marked as touched before the key is
        // inserted, so that the key is taken from the completed shape.
        vn_finishMove(column->type, column->data[0]);
        VN_modelTouchGeometry(column);
        vn_shapeInsertKey(column, VN_frameToSec(frame));
    }
}

void twist(__VN_Model *column)
{
    const QLN_Elem picked = {VN_procData->dictIndex, chapters::models, vn_edModelIndex(column), -1, 0};
    custom_effect_list_struct *effect = nullptr;
    // Stops the test if the effect can't be applied, since an untwisted column would pass without
    // having tested anything.
    if (vn_cusApply("Model", "twist", &picked, 1, &effect) <= 0 || !effect)
        throw std::runtime_error("no effect");
    // Linear keys from 0 to 60 give 60 * 6 / 19, about 18.9, at frame 7, so the twist is neither
    // absent nor complete where the points are compared.
    for (const Key &key : {Key{1, 0}, Key{last, 60}})
        VN_fcurveAddKey(
            effect->dialog.values.next->fcv[0],
            VN_fkeyFrameCreate(key.frame, key.value, /*slope=*/0, /*slopeFlags=*/0, VN_INTERP_LINEAR));
}

void skin(__VN_Model *column)
{
    // The second part of the chain is the joint that bends later, and its root is what the skin is
    // bound to.
    __VN_Model *joint = newChain({0, -3, 0}, 90, {3, 3})[1], *root = VN_modelRoot(joint);
    // The chain joins the group before the column is cut out of it, because the group is reached
    // through the column's father.
    join(column->father, root);
    vn_modelCutFromFather(nodeOf(column));
    // The column becomes a child of the skeleton that also deforms it. A duplicate of the column
    // therefore has to leave this skeleton without changing its look.
    join(root->son, column);
    vn_envelopeBind(column, VN_ENV_LOCAL, root, 100, VN_ASSMTHD_WEIGHTED);
    animate(joint, VN_FCV_MODEL_ROTATION_Z, VN_INTERP_LINEAR, {{1, 0}, {last, 50}});
}

void movingHat(__VN_Model *column)
{
    // The hat is at 3 * 6 / 19, about 0.95, in frame 7 but at 1.89 in frame 13. If it kept the
    // pose of the frame in which it was hidden, the difference would show.
    animate(column->son, VN_FCV_MODEL_TRANSLATION_X, VN_INTERP_LINEAR, {{1, 0}, {last, 3}});
}

void bentTrajectory(__VN_Model *column)
{
    // The column leaves the group and is led only by the path.
    vn_modelCutFromFather(nodeOf(column));
    __VN_Model *orbit = curve("orbit", {0, 1, 0}),
               *tent = show(newModel("tent", VN_MODELTYPE_NULL, /*geometry=*/nullptr, {}));
    vn_explicitPathConnect(column, orbit, /*firstFrame=*/1);
    // The orbit has to be in the tent before the lattice is made around the branch, as the tent
    // has no points of its own. The column then follows a curve that is itself deformed.
    join(tent, orbit);
    lattice(tent, /*branch=*/true);
}

__VN_Model *cutHole(__VN_Model *column)
{
    // The radius grows from 1 to 2 while the height goes from 0 to 2, as up goes from 0 to 1.
    // Moved by 1 in x, the tool cuts the column off its axis.
    const auto ball = [](double round, double up) { return turned(round, 1 + up, 2 * up); };
    __VN_Model *tool = show(newModel("tool", VN_MODELTYPE_MESH, meshOver(8, 3, true, ball), {1, 0, 0}));
    VN_RelAnimBoolData *cut = VN_animBoolAllocate();
    cut->operation = VN_BOOLEAN_DIFFERENCE;
    // Returns the model of the result, which other objects can be tied to. The column remains its
    // operand and can still be animated.
    return vn_modelMakeBoolean(column, tool, cut);
}

void lampOnHole(__VN_Model *column)
{
    vn_modelCutFromFather(nodeOf(column));
    light *lamp = addLight("lamp", VN_LIGHT_POINT, {3, 6, 5}, {1, 1, 1}, /*shadow=*/false);
    // The lamp follows the result, and the result follows the column, which is moved below. The
    // order of evaluation has to be column, boolean, lamp, or the lamp would lag behind.
    VN_itemSetConstraint(lamp, VN_GRAF_POINT, cutHole(column), VN_GRAF_MODEL, VN_REL_POSITION_CONSTRAINT);
    animate(column, VN_FCV_MODEL_TRANSLATION_X, VN_INTERP_LINEAR, {{1, 0}, {last, 4}});
}

void holeOnCurve(__VN_Model *column)
{
    __VN_Model *tent = show(newModel("tent", VN_MODELTYPE_NULL, /*geometry=*/nullptr, {}));
    // The tent is put above the group, not in its place. Combined with groupLattice the column
    // then lies within two deformed branches, one inside the other.
    join(tent, column->father);
    vn_modelFitToCurve(tent, curve("groove", {0, 1, 0}), /*branch=*/1);
    cutHole(column);
}

void restsOnCurve(__VN_Model *column)
{
    vn_modelCutFromFather(nodeOf(column));
    __VN_Model *deck =
        show(newModel("deck", VN_MODELTYPE_SPLINE,
                      splineThrough({{-30, 0, -30}, {30, 0, -30}, {30, 0, 30}, {-30, 0, 30}}), {0, -3, 0}));
    // The plane on which the column rests tilts from 0 to 25 degrees, so its place has to be found
    // anew in each frame.
    animate(deck, VN_FCV_MODEL_ROTATION_Z, VN_INTERP_LINEAR, {{1, 0}, {last, 25}});
    VN_itemSetConstraint(column, VN_GRAF_MODEL, deck, VN_GRAF_MODEL, VN_REL_BOUND_PLANE);
    // Only the column itself is fitted, after it has been tied to the deck. Its place and its
    // shape now influence each other.
    vn_modelFitToCurve(column, curve("groove", {0, 1, 0}), /*branch=*/0);
}

// ---- What is done to it

void run(const std::string &name)
{
    // Looks the command up by its name, as the program's own list has it, and passes an empty
    // event. A name that isn't in the list runs nothing, so it has to be written exactly.
    for (const VN_ModuleCommand &command : vn_sharedCommands)
        if (command.name == name) {
            VN_Event press = {}, *event = &press;
            command.run(&event);
        }
}

// Stands for no command at all, so that a case tests only the change of frames and the update
// after placing.
void nothing() {}

// Duplicates what is selected, so the caller has to select the branch first.
void duplicate()
{
    VN_duplicationInfoInit(1);
    vn_duplicateSelection(/*polygons=*/0, /*instance=*/0);
}

void duplicateBeside()
{
    VN_duplicationInfoInit(1);
    // This is the only difference from duplicate: another connection of the copy, chosen after the
    // defaults were set.
    VN_glbDuplic.connectionTo = 2;
    vn_duplicateSelection(/*polygons=*/0, /*instance=*/0);
}

void hideForAWhile()
{
    // Hides the selection in one frame and shows it in another. While it is hidden the frame
    // changes, so showing it has to bring it to frame 7 instead of leaving it as it was in frame
    // 13.
    at(13);
    run("toggle hidden");
    at(present);
    run("unhide all");
}

// The column doesn't move, but is placed in each frame from now on.
void holdInPlace()
{
    // The post is placed where the column is in the scene as a whole, not within its group, so the
    // new constraint holds it without a jump. Relies on the column being named "column1".
    __VN_Model *column = findModel("column1"),
               *post = show(newModel("post", VN_MODELTYPE_NULL, /*geometry=*/nullptr, column->gtrs));
    VN_itemSetConstraint(column, VN_GRAF_MODEL, post, VN_GRAF_MODEL, VN_REL_POSITION_CONSTRAINT);
}

// The additions in has are applied in the given order to a single column. Each command gets a new
// scene of its own, so one can't influence the next.
struct Case {
    const char *what;
    std::vector<void (*)(__VN_Model *column)> has;
    std::vector<void (*)()> commands;
};

// Pairs deformations with commands that make them depend on each other. A skin stands first
// wherever it is used, because it changes the column's father, on which the group additions then
// work.
const Case cases[] = {
    {"leaves a lattice", {groupLattice}, {duplicate, duplicateBeside}},
    {"leaves a curve", {groupCurve}, {duplicate, duplicateBeside}},
    {"leaves its skeleton", {skin}, {duplicate}},
    {"leaves its skeleton and keeps its lattice", {skin, ownLattice}, {duplicate}},
    {"a lattice on a new shape", {shapes, ownLattice}, {duplicate}},
    {"a wave over shapes", {shapes, groupWave}, {hideForAWhile}},
    {"a twist on a curve", {twist, groupCurve}, {nothing, holdInPlace}},
    {"a trajectory in a lattice", {bentTrajectory}, {nothing}},
    {"a lamp on a live boolean", {lampOnHole}, {nothing}},
    {"a live boolean in two bent groups", {groupLattice, holeOnCurve}, {nothing}},
    {"a part that goes on", {movingHat}, {hideForAWhile}},
    {"a skin in a lattice", {skin, groupLattice}, {hideForAWhile}},
    {"a twisted skin in a lattice", {skin, groupLattice, twist}, {hideForAWhile}},
    {"a skin with a lattice, on a curve", {skin, ownLattice, groupCurve}, {nothing}},
};

std::string makeColumn(const Case &each)
{
    // Set only while the old scene is deleted, so no question interrupts it. The commands that
    // follow run as in the interactive program.
    VN_standaloneRenderer = 1;
    VN_deleteAll();
    VN_standaloneRenderer = 0;
    setFrames(last);
    // The height is 6 * up - 3, so it goes from -3 to 3 and the column stands centred on its
    // origin. The hat has the same profile and sits 4 higher.
    const auto square = [](double round, double up) { return turned(round, 1.2, 6 * up - 3); };
    __VN_Model *group = show(newModel("group", VN_MODELTYPE_NULL, /*geometry=*/nullptr, {1, 0, 1})),
               *column = show(newModel("column", VN_MODELTYPE_MESH, meshOver(8, 6, true, square), {})),
               *hat = show(newModel("hat", VN_MODELTYPE_MESH, meshOver(8, 2, true, square), {0, 4, 0}));
    join(group, column);
    join(column, hat);
    // The additions are made at the first frame, where the linear keys start.
    at(1);
    for (const auto add : each.has)
        add(column);
    // Returns a copy of the name the program has given, as it may add a number to the one asked
    // for.
    return column->name;
}

// Returns the points of the model and of its copy, each as if it were the only model.
std::pair<Positions, Positions> withCopy(const std::string &name, const Positions &all)
{
    // Replaces the last character, so "column1" leads to "column2". This holds while the original
    // has a number of one digit.
    const std::string points = "points of MODELS ", copy = name.substr(0, name.size() - 1) + "2";
    const auto entry = all.find(points + copy);
    // Both get the same key, so the two sets of points are compared with each other. A missing
    // copy gives an empty list and thus a difference, while a missing original throws.
    return {{{"copy", all.at(points + name)}},
            {{"copy", entry == all.end() ? std::vector<float>() : entry->second}}};
}

void tellChanges(std::ostream &text, const Case &each, void (*command)())
{
    // Keeps quiet if the points agree, and otherwise names the case and the moment, since one case
    // is compared several times.
    const auto expect = [&](const char *when, const Positions &wanted, const Positions &seen) {
        if (const std::string names = differing(wanted, seen); !names.empty())
            text << each.what << ", " << when << ":" << names << "\n";
    };
    const std::string name = makeColumn(each);
    at(present);
    const Positions before = positions();
    // Goes away and comes back, so that points which depend on the frame shown before are found
    // even without a command.
    at(last);
    at(present);
    expect("shown again", before, positions());

    // The commands work on the selection, so it has to hold exactly the column with its branch.
    VN_graflistUnselectAll(vn_currentGrafList());
    VN_selectGrafnode(vn_currentGrafList(), nodeOf(findModel(name.c_str())), VN_WHOLE_BRANCH);
    command();
    vn_updateAfterPlacing();
    // Compared without changing the frame, because a user sees this state first, and a later
    // evaluation could hide a jump.
    expect("at once", before, positions());
    if (command == duplicate || command == duplicateBeside) {
        const auto [model, copy] = withCopy(name, positions());
        expect("copied", model, copy);
    }
    if (const char *fault = vn_sceneFault())
        text << each.what << ": " << fault << "\n";
    // Shows both frames again after the command, to find ties that look right at once but are
    // evaluated wrongly later.
    at(last);
    at(present);
    expect("afterwards", before, positions());
}

} // namespace

TEST(Combined, DeformationsStayAsTheyAre)
{
    ASSERT_TRUE(walkedProgram().isReady);
    // Each pair builds its scene in a call of its own, and the text tells which one failed.
    for (const Case &each : cases)
        for (void (*const command)() : each.commands)
            EXPECT_EQ("", toldByChild([&](std::ostream &text) { tellChanges(text, each, command); }));
}

// The user does that to save a key for it.
TEST(Combined, WhatKeysHideCanBeShown)
{
    ASSERT_TRUE(walkedProgram().isReady);
    EXPECT_EQ(
        "", toldByChild([](std::ostream &text) {
            const std::string name = makeColumn({"hidden by keys", {}, {}});
            __VN_GrafNode *node = nodeOf(findModel(name.c_str()));
            // The constant key holds 1 up to frame 10 and 0 from there on, so the column is hidden
            // at frame 20.
            animate(findModel(name.c_str()), VN_FCV_NODE_VISIBLE, VN_INTERP_CONSTANT, {{1, 1}, {10, 0}});
            at(last);
            VN_selectGrafnode(vn_currentGrafList(), node, VN_ONLY_NODE);
            // Remembered before the command, to make sure that the key really hid the column and
            // that the command has something to show.
            const bool wasHidden = node->display == VN_SHOW_HIDDEN;
            run("toggle hidden but selected");
            if (!wasHidden || node->display != VN_SHOW_VISIBLE)
                text << "hidden: " << wasHidden << ", then " << node->display;
        }));
}

// The pose of a model isn't saved as a key yet when the user hides it for a moment, while others are hidden for long.
TEST(Combined, APoseWithoutKeyStaysWhileItIsHidden)
{
    ASSERT_TRUE(walkedProgram().isReady);
    EXPECT_EQ("", toldByChild([](std::ostream &text) {
                  __VN_Model *column = findModel(makeColumn({"posed", {}, {}}).c_str()),
                             *other = show(newModel("other", VN_MODELTYPE_NULL, nullptr, {}));
                  animate(column, VN_FCV_MODEL_TRANSLATION_X, VN_INTERP_LINEAR, {{1, 0}, {last, 4}});
                  // Selects this model alone, so the command doesn't hide the one handled before
                  // as well.
                  const auto hide = [](__VN_Model *model) {
                      VN_graflistUnselectAll(vn_currentGrafList());
                      VN_selectGrafnode(vn_currentGrafList(), nodeOf(model), VN_ONLY_NODE);
                      run("toggle hidden");
                  };
                  at(1);
                  // Hidden at frame 1 and shown again only at frame 7, so showing it calls for an
                  // evaluation. That must not reach the column.
                  hide(other);
                  at(present);
                  // The keys would put the column at 4 * 6 / 19, about 1.26, in this frame. The
                  // pose of 9 lies far from that, so a column that falls back to its keys is
                  // noticed.
                  const VN_Vector pose = {9, 0, 0};
                  VN_modelSetTranslation(column, &pose, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
                  hide(column);
                  run("unhide all");
                  if (column->trans.x != 9)
                      text << "moved to " << column->trans.x;
              }));
}

// Showing a model evaluates nothing else.
TEST(Combined, OthersStayOnTheirPlanesWhenAModelIsShown)
{
    ASSERT_TRUE(walkedProgram().isReady);
    EXPECT_EQ("", toldByChild([](std::ostream &text) {
                  makeColumn({"on a curve", {restsOnCurve}, {}});
                  __VN_Model *other = show(newModel("other", VN_MODELTYPE_NULL, nullptr, {}));
                  at(1);
                  VN_graflistUnselectAll(vn_currentGrafList());
                  VN_selectGrafnode(vn_currentGrafList(), nodeOf(other), VN_ONLY_NODE);
                  // The other model is hidden before the frame changes, so it is out of date when
                  // it is shown. The column was evaluated meanwhile and must keep its points.
                  run("toggle hidden");
                  at(present);
                  const Positions before = positions();
                  run("unhide all");
                  text << differing(before, positions());
              }));
}

// The deformation depends on the place, and the place on the deformation.
TEST(Combined, ABentModelStaysWhereItRests)
{
    ASSERT_TRUE(walkedProgram().isReady);
    EXPECT_EQ("", toldByChild([](std::ostream &text) {
                  const std::string name = makeColumn({"on a curve", {restsOnCurve}, {}});
                  // Visits the frames in the same order as below, so the only difference between
                  // the two results is the update in between.
                  at(present);
                  at(last);
                  const Positions before = positions();
                  at(present);
                  VN_graflistUnselectAll(vn_currentGrafList());
                  VN_selectGrafnode(vn_currentGrafList(), nodeOf(findModel(name.c_str())), VN_WHOLE_BRANCH);
                  // Does what follows a placement by hand, though nothing was moved. If it took
                  // the deformed place as a new starting point, the column would drift by the last
                  // frame.
                  vn_updateAfterPlacing();
                  at(last);
                  text << differing(before, positions());
              }));
}

// The command deletes the clusters, which the present order of evaluation still names.
TEST(Combined, AConvertedSurfaceForgetsWhatHeldItsPoints)
{
    ASSERT_TRUE(walkedProgram().isReady);
    EXPECT_EQ(
        "", toldByChild([](std::ostream &text) {
            const auto bowl = [](double round, double up) { return turned(round, 1 + up, 5 * up); };
            __VN_Model *surface = show(newModel("bowl", VN_MODELTYPE_PATCH, patchRound(6, 5, bowl), {}));
            int16_t on = 1;
            // A single control point is tagged, and the cluster is then made from the tagged ones,
            // so the order of these calls matters.
            VN_ctrlVertexGetSetTagged(surface, 1, 0, &on);
            vn_klusterSetFromTagged(surface, VN_klusterAddToList(surface, strdup("tip"), 1));
            VN_itemSetClusterConstraint(surface, curve("holder", {3, 3, 3}), VN_REL_CLUSTER_CENTRE, nullptr);
            // Evaluates once with the cluster constraint in place, so that it is part of the order
            // of evaluation when the conversion deletes the cluster.
            at(present);
            VN_graflistUnselectAll(vn_currentGrafList());
            VN_selectGrafnode(vn_currentGrafList(), nodeOf(surface), VN_ONLY_NODE);
            PresentUser user;
            // The answer has to be ready before the command starts, as the command asks its
            // question while it runs.
            user.dialogs = {{{dialogs::convert_patch::OK}}};
            vn_convert();
            // This evaluation is the real test: it has to work after the clusters are gone. The
            // check below then makes sure that the conversion took place.
            at(last);
            if (surface->type != VN_MODELTYPE_MESH || surface->klusters)
                text << "not converted";
        }));
}
