// If surfaces are moved together with the curves that they are made from, they must move only once, and in each frame.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <fstream>
#include <functional>
#include <initializer_list>
#include <map>
#include <ostream>
#include <regex>
#include <sstream>
#include <string>
#include <vector>

#include "core/anim/expression.h"
#include "core/anim/path.h"
#include "core/anim/savekey.h"
#include "core/anim/updlist.h"
#include "core/construction/curve_extraction.h"
#include "core/construction/skinning.h"
#include "core/database/dbdir.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/listnode.h"
#include "core/database/playctrl.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldata.h"
#include "core/database/scenefile.h"
#include "core/database/settings.h"
#include "core/kinematics/constraint.h"
#include "core/model/current_scene.h"
#include "core/model/delete_all.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/parenting.h"
#include "core/model/unsaved.h"
#include "core/model/view.h"
#include "core/system/manipulation.h"
#include "core/system/matrix.h"
#include "core/system/text.h"
#include "dialogs/symmetry_plane.h"
#include "editor/geometry/model_command.h"
#include "editor/matter/camera.h"
#include "editor/model/commands.h"
#include "editor/model/duplicate.h"
#include "editor/model/instance_edit.h"
#include "editor/model/transform.h"
#include "editor/motion/commands.h"
#include "editor/motion/paths.h"
#include "editor/spreadsheet/sheet.h"
#include "samples/bodies.h"
#include "samples/scene_maker.h"
#include "tests/editor/dialog_user.h"
#include "tests/formula.h"
#include "tests/walk/program.h"
#include "tests/walk/scene.h"

namespace
{

using Shapes = std::map<std::string, std::vector<VN_Vector>>; // points in world space, by model
using Film = std::map<int, Shapes>;                           // by frame
// The keys and paths that these tests make end at this frame.
constexpr int last = 20;

// Returns a list of its own, so callers can select, cut or join models while they go through it.
// Models with a father are left out; they are reached through their root.
std::vector<__VN_GrafNode *> roots()
{
    std::vector<__VN_GrafNode *> nodes;
    for (__VN_GrafNode *node = vn_currentGrafList()->first; node; node = node->next)
        if (node->type == VN_GRAF_MODEL && !vn_modelOf(node)->father)
            nodes.push_back(node);
    return nodes;
}

// Goes through each root and its whole branch. The model's name is the key, so names must be
// unique in the scene, or the points of two models would end up in one list.
Shapes shapes()
{
    Shapes result;
    for (const __VN_GrafNode *root : roots())
        for (__VN_Model *top = vn_modelOf(root), *model = top; model; model = VN_modelNextSon(top, model)) {
            // The callback gets the address of this pointer and reads the list through it. A
            // reference into a std::map stays valid when further models are added.
            void *points = &result[model->name];
            VN_modelTraverseCVs(
                model,
                [](VN_Vector *point, int, void **data) {
                    static_cast<std::vector<VN_Vector> *>(*data)->push_back(*point);
                },
                &points, /*ownMatrix=*/0);
        }
    return result;
}

// Sets the frame number and then updates the scene for the same time in seconds. The scene stays
// at this frame, on which several callers rely.
void at(int frame)
{
    VN_frameCurrent = frame;
    VN_sceneUpdate(VN_frameToSec(frame));
}

Film film()
{
    Film shots;
    // The frames aren't in order, so the scene has to jump forward and back. It is left at frame
    // 1, and whatever follows a film starts there unless it calls at() itself.
    for (const int frame : {7, last, 1}) {
        at(frame);
        shots[frame] = shapes();
    }
    return shots;
}

// Changes the points in place, so callers pass a copy of the film that they want to keep.
void move(Shapes &models, const float matrix[4][4])
{
    for (auto &[model, points] : models)
        VN_vectorMultiplyMatrix(points.data(), matrix, points.data(), int(points.size()));
}

// Returns the models whose shape or position differs, with the frames.
std::string differing(const Film &now, const Film &wanted)
{
    // Only models in `wanted` are compared. A film of the whole scene can thus be held against one
    // that has just the members of a group, and new models don't count as a difference. A frame
    // that `now` lacks makes at() throw.
    std::map<std::string, std::string> frames;
    for (const auto &[frame, models] : wanted)
        for (const auto &[model, points] : models) {
            const auto entry = now.at(frame).find(model);
            // A model that is gone is treated like one without points. It is therefore reported if
            // points were expected, but not if it had none before, as with a null.
            const std::vector<VN_Vector> pointsNow =
                entry == now.at(frame).end() ? std::vector<VN_Vector>() : entry->second;
            const auto isThere = [&](const VN_Vector &point) {
                const auto isNear = [&](const VN_Vector &each) {
                    // The tolerance grows with the distance from the origin: 0.001 for a point at
                    // the origin, 0.01 for one that is 9 units away.
                    return length(point - each) < 1e-3f * (1 + length(point));
                };
                // The index is derived from the address, so `point` must be an element of `points`
                // itself and not a copy. std::all_of() passes the elements by reference here.
                const size_t number = size_t(&point - points.data());
                return isNear(pointsNow[number]) || // booleans may change the order of points
                       std::any_of(pointsNow.begin(), pointsNow.end(), isNear);
            };
            // The sizes must be compared first. This keeps the index into `pointsNow` within its
            // range.
            const bool isSame =
                points.size() == pointsNow.size() && std::all_of(points.begin(), points.end(), isThere);
            // The map of frames is sorted, so a line of the result reads like "revolved 1 20" if
            // the surface is right at frame 7 alone.
            if (!isSame)
                frames[model] += " " + std::to_string(frame);
        }
    std::string text;
    for (const auto &[name, where] : frames)
        text += name + where + "\n";
    return text;
}

// Runs a command, undoes and redoes it. `wanted` returns the expected frames; if it is null, the command is only
// undone.
void expectFilm(std::ostream &text, const char *what, const std::function<void()> &command,
                const std::function<Film()> &wanted)
{
    // This film also brings the scene to frame 1. A command that is to run at another frame has to
    // go there itself.
    const Film before = film();
    // All that the command does between these two calls must be one entry of the history, since a
    // single undo has to bring back `before`.
    vn_historyBeginCommand(what);
    command();
    vn_historyEndCommand();
    // Shoots a new film for each comparison and writes only the differences, so one failure
    // doesn't keep the later steps from running.
    const auto compare = [&](const char *how, const Film &expected) {
        if (const std::string names = differing(film(), expected); !names.empty())
            text << what << how << ":\n" << names;
    };
    // `wanted` is called after the command and before the undo, so it can derive the expected
    // frames from what the command did, such as the new matrix of a group. Without it, the film is
    // empty and the first comparison finds nothing.
    const Film after = wanted ? wanted() : Film();
    compare("", after);
    VN_historyUndoRedo(VN_UNDO);
    compare(", undone", before);
    // The scene is now as it was before the command. With `wanted`, the command is done again and
    // stays done, so callers who need the former scene must undo it once more.
    if (!wanted)
        return;
    VN_historyUndoRedo(VN_REDO);
    compare(", done again", after);
}

// Returns all live surfaces and curves and the models that they are made from.
std::vector<std::string> liveModels()
{
    // The names stay in the order of the scene, and a model with several such relations is entered
    // once.
    std::vector<std::string> names;
    // Both directions are searched, because a surface has the relation on one side and its curve
    // on the other. Only roots are asked, so this must run before the models join a group.
    for (const __VN_GrafNode *node : roots())
        if (const __VN_Elem *elem = vn_elementOf(vn_modelOf(node)))
            for (const VN_Relations *side : {&elem->forward, &elem->backward})
                for (const VN_ARelation &relation : vn_relations(*side))
                    if ((relation.id >= VN_REL_EXTRUDED_SURFACE &&
                         relation.id <= VN_REL_FOUR_SIDED_SURFACE) ||
                        relation.id == VN_REL_EXTRACTED_CURVE)
                        if (const std::string name = vn_modelOf(node)->name;
                            std::find(names.begin(), names.end(), name) == names.end())
                            names.push_back(name);
    return names;
}

// The tests keep names and look up the node each time, since pointers from before a scene is
// opened again can't be used afterwards.
__VN_GrafNode *nodeOf(const std::string &name)
{
    return VN_findGlData(vn_currentGrafList(), findModel(name.c_str()), VN_GRAF_ANY);
}

// The history must be saved before the parenting changes, or undo would have no former state to
// return to. Mind the order: here the father comes first, in the function for the history the son.
void join(const std::string &father, const std::string &son)
{
    VN_modelSaveHistoryParenting(nodeOf(son), nodeOf(father), /*cut=*/0);
    VN_modelCreateParent(nodeOf(father), nodeOf(son), VN_KEEP_SELECTION);
}

// A scene with live surfaces of each kind and the models that they are made from. All of these can join a group.
struct Cart {
    // Collected before the group is made, so the group isn't among them.
    std::vector<std::string> members;
    std::string name;
    Film start; // before joining
    // The matrix of the group when the members were filmed. withGroup() measures each movement
    // from here.
    float home[4][4];

    // The steps depend on each other: the skin must exist before the members are collected, and
    // `start` must be filmed while they are still free, as all later expectations are derived from
    // it.
    Cart()
    {
        VN_deleteAll();
        makeTiedScene(walkedProgram().home);
        skinExtractedCurves();
        members = liveModels();
        // The group is neither at the origin nor unturned, so joining it has to convert the
        // members' coordinates. With an identity matrix, a mistake there wouldn't show.
        name = show(newModel("cart", VN_MODELTYPE_NULL, /*geometry=*/nullptr, {7, 0, 1}, {0, 30, 10}))->name;
        VN_matrixCopy(model()->gmat, home);
        start = onlyMembers();
    }
    static void skinExtractedCurves()
    {
        // The setting is global. It is changed for the curves and the skin that are made here, and
        // put back at the end for the commands of the tests.
        const int former = std::exchange(VN_glbManip.modellingRelation, 1);
        __VN_Model *ribs[2], *skin = nullptr;
        for (int i = 0; i < 2; ++i) {
            __VN_ExtractData which = {};
            which.inUDir = 1;
            // The two curves are taken at the locations 1 and 2 of the same surface.
            which.location = 1 + i;
            ribs[i] = vn_modelExtractCurve(findModel("support"), which, /*select=*/false);
        }
        __VN_SkinningData *data = VN_skinningDataAllocate();
        // This must be the number of curves in `ribs`.
        data->NB_SPLINE = 2;
        vn_createSkinFromSpline(ribs, &skin, data);
        VN_edModelSetSkinning(show(skin), ribs, data);
        VN_glbManip.modellingRelation = former;
    }
    __VN_Model *model() const { return findModel(name.c_str()); }

    // Leaves out the group and other helpers that a test has added. Like film(), it ends at frame
    // 1.
    Film onlyMembers() const
    {
        Film shots = film();
        for (auto &[frame, models] : shots)
            std::erase_if(models, [&](const auto &each) {
                return std::find(members.begin(), members.end(), each.first) == members.end();
            });
        return shots;
    }
    // Moves the free members of `start` by the way that the group has gone from `home`, exactly
    // once. A surface that follows the group and is also rebuilt from its moved curves would be
    // further away than this. The frames are visited in ascending order, so the scene is left at
    // the last one.
    Film withGroup() const // the expected frames now
    {
        Film wanted = start;
        for (auto &[frame, models] : wanted) {
            at(frame);
            float matrix[4][4];
            // This matrix leads from the former place of the group to the present one. It is the
            // identity while the group hasn't moved, so `start` comes out unchanged.
            vn_matrixDifference(model()->gmat, home, matrix);
            move(models, matrix);
        }
        return wanted;
    }
    // The two colons are needed, because the name of this method hides the function with two
    // arguments.
    void join() const
    {
        for (const std::string &member : members)
            ::join(name, member);
    }
    // Both curves begin with the values that the group has anyway, 7 and 10. At frame 1 the
    // members must therefore be where they were, and at the last frame the group is 10 units
    // further in X and turned by 70 degrees more.
    void drive() const
    {
        animate(model(), VN_FCV_MODEL_TRANSLATION_X, VN_INTERP_LINEAR, {{1, 7}, {last, 17}});
        animate(model(), VN_FCV_MODEL_ROTATION_Z, VN_INTERP_LINEAR, {{1, 10}, {last, 80}});
    }
};

} // namespace

// Extruded, revolved, skinned and four-sided surfaces, and extracted curves
TEST(MovedTogether, ByAGroup)
{
    ASSERT_TRUE(walkedProgram().isReady);
    EXPECT_EQ(
        "", toldByChild([](std::ostream &text) {
            const Cart cart;
            const std::vector<std::string> &members = cart.members;
            const std::string &group = cart.name;
            // The number is checked so that the test can't pass with fewer kinds of surfaces than
            // intended. If the scene gets another live model, this has to be adapted.
            if (members.size() != 17)
                text << members.size() << " models\n";
            const auto withGroup = [&] { return cart.withGroup(); };

            // The group is still at `home` in each frame, so this expects that joining moves
            // nothing.
            expectFilm(
                text, "joined", [&] { cart.join(); }, withGroup);
            // Freezing changes how the position is stored, not where the points are. Hence the
            // film from the beginning is expected.
            expectFilm(
                text, "frozen", [&] { vn_freezeTransformation(nodeOf(group)); }, [&] { return cart.start; });
            // expectFilm() has left the group frozen. The next steps compare its matrix with
            // `home`, so they need it as it was before.
            VN_historyUndoRedo(VN_UNDO);
            expectFilm(
                text, "keyed", [&] { cart.drive(); }, withGroup);
            // Taken before the scene is saved, so the loaded scene is compared with what was
            // expected of the live one.
            const Film keyed = withGroup();
            saveCurrent();
            reopenCurrent();
            // Opening a scene may rebuild the surfaces, but that must not count as a change by the
            // user.
            if (vn_hasUnsavedWork())
                text << "asks after a load\n";
            if (const std::string names = differing(film(), keyed); !names.empty())
                text << "loaded:\n" << names;
            // Deletes a surface, a curve and the group itself. There is no expectation for the
            // scene without them; only the undo is compared, which also prepares the next
            // deletion.
            for (const std::string &name : {std::string("revolved"), std::string("side1"), group})
                expectFilm(
                    text, ("deleted " + name).c_str(),
                    [&] { VN_graflistDeleteNode(vn_currentGrafList(), nodeOf(name), 1); }, nullptr);

            // This null becomes the father of the group, so the members are now moved by two
            // models above them.
            const std::string road = show(newModel("road", VN_MODELTYPE_NULL, nullptr, {1, 2, 3}))->name;
            join(road, group);
            expectFilm(
                text, "moved by hand",
                [&] {
                    const VN_Vector size = {2, 2, 2}, angles = {0, 1, 0}, position = {5, 0, 0};
                    // The former state must be saved before VN_modelSetState() overwrites it. The
                    // size is the same for all axes, so nothing is skewed; the next test is about
                    // that.
                    VN_modelSaveHistoryTransform(nodeOf(road), VN_SONS_FOLLOW, VN_POINTS_FOLLOW,
                                                 VN_TRSFTARGET_MODEL);
                    VN_modelSetState(findModel(road.c_str()), &size, &angles, &position);
                },
                withGroup);
            // The place of the members at frame 1, taken while they still belong to the moving
            // group.
            const Shapes left = withGroup()[1];
            at(1);
            expectFilm(
                text, "left",
                [&] {
                    // The members are cut at frame 1, where the film of expectFilm() has ended.
                    // Without their animated father they stay there, so the same shapes are
                    // expected in all three frames.
                    for (const std::string &member : members) {
                        VN_modelSaveHistoryParenting(nodeOf(member), nodeOf(group), 1);
                        vn_modelCutFromFather(nodeOf(member));
                    }
                },
                [&] {
                    return Film{{1, left}, {7, left}, {last, left}};
                });
        }));
}

// Returns the distance between the points of a curve and those of its surface.
static float apart(const std::string &surface, const std::string &curve)
{
    // For each point of the curve, the nearest point of the surface is found, and the largest of
    // these distances is returned. If the points are 1, 2 and 4 units away from their nearest
    // ones, the result is 4. A surface without points gives infinity.
    const Shapes all = shapes();
    float most = 0;
    for (const VN_Vector &point : all.at(curve)) {
        float least = HUGE_VALF;
        for (const VN_Vector &each : all.at(surface))
            least = std::min(least, length(point - each));
        most = std::max(most, least);
    }
    return most;
}

// Each turned model is stretched in its own direction. A surface must still stay with its curves.
TEST(MovedTogether, ByAGroupThatStretches)
{
    ASSERT_TRUE(walkedProgram().isReady);
    EXPECT_EQ("", toldByChild([](std::ostream &text) {
                  const Cart cart;
                  // Surface first, then one of its curves. A surface with several curves appears
                  // more than once.
                  const std::pair<const char *, const char *> pairs[] = {
                      {"extruded", "profile"}, {"revolved", "contour"}, {"skinned", "rib1"},
                      {"skinned", "rib2"},     {"sail", "side0"},       {"sail", "side3"},
                      {"support", "spline"}};
                  // The distances needn't be zero even for a correct surface, as its points are
                  // not those of the curve. So they are measured before and serve as a scale.
                  std::vector<float> before;
                  for (const auto &[surface, curve] : pairs)
                      before.push_back(apart(surface, curve));
                  const auto asBefore = [&] { return cart.start; };
                  // VN_modelSetState() takes all three values, so the present angles and position
                  // are passed along to change only the size in X.
                  const auto stretch = [&](float size) {
                      const VN_Vector scaling = {size, 1, 1}, angles = cart.model()->vrot,
                                      position = cart.model()->trans;
                      VN_modelSetState(cart.model(), &scaling, &angles, &position);
                  };
                  cart.join();
                  stretch(2);
                  at(1);
                  // Stretching one axis to twice its length can at most double a distance. 2.01
                  // leaves some room for rounding: a distance of 0.5 may become 1.005.
                  for (size_t i = 0; i < before.size(); ++i)
                      if (const auto &[surface, curve] = pairs[i]; apart(surface, curve) > 2.01f * before[i])
                          text << surface << " leaves " << curve << "\n";
                  // The size goes back to 1 before the members are cut, so that they are free and
                  // unstretched again for the second part.
                  stretch(1);
                  for (const std::string &member : cart.members)
                      vn_modelCutFromFather(nodeOf(member));

                  // Now the group is stretched before the members join. Neither joining, freezing
                  // nor leaving may then change their shape, so `start` is expected each time.
                  stretch(2);
                  expectFilm(
                      text, "joined", [&] { cart.join(); }, asBefore);
                  expectFilm(
                      text, "frozen", [&] { vn_freezeTransformation(nodeOf(cart.name)); }, asBefore);
                  // The members have to leave a group that is still stretched, so the freezing is
                  // taken back.
                  VN_historyUndoRedo(VN_UNDO);
                  expectFilm(
                      text, "left",
                      [&] {
                          for (const std::string &member : cart.members) {
                              VN_modelSaveHistoryParenting(nodeOf(member), nodeOf(cart.name), 1);
                              vn_modelCutFromFather(nodeOf(member));
                          }
                      },
                      asBefore);
              }));
}

namespace
{

// Turns the current scene into one saved by an older version, whose description doesn't mention frames.
void makeOlder()
{
    saveCurrent();
    // The name must be asked after saving, as it is the one of the file that was just written.
    const std::string name = VN_elemdictCreateDefaultDsc(vn_currentDict())->listNode->fullName,
                      file = VN_pDbiout->path + ("/SCENES/" + name + ".dsc");
    // The stream that reads is a temporary and closes at the end of its statement. The whole text
    // is therefore in memory before the same file is opened for writing, which empties it.
    std::stringstream text;
    text << std::ifstream(file).rdbuf();
    // Removes the word with the sixteen numbers behind it, in forms such as -1.5 or 2e-07. This
    // stream is a temporary too, so the file is complete when the scene is opened again.
    std::ofstream(file) << std::regex_replace(text.str(), std::regex(" FRAME( [-+.e0-9]+){16}"), "");
    reopenCurrent();
}

} // namespace

// In older versions, live surfaces moved twice as far as their group. When the group first moves, however that happens,
// the surfaces must now move with it.
TEST(MovedTogether, ByAGroupOfAnOlderScene)
{
    ASSERT_TRUE(walkedProgram().isReady);
    EXPECT_EQ(
        "", toldByChild([](std::ostream &text) {
            const Cart cart;
            cart.join();
            __VN_Model *leader = show(newModel("pilot", VN_MODELTYPE_NULL, nullptr, {2, 2, 2}));
            const std::string pilot = leader->name;
            // The first key equals the position in X, so the pilot starts from its place and is 7
            // units further at the last frame.
            animate(leader, VN_FCV_MODEL_TRANSLATION_X, VN_INTERP_LINEAR, {{1, 2}, {last, 9}});
            const std::string tour =
                show(newModel("tour", VN_MODELTYPE_SPLINE,
                              splineThrough({{0, 0, 0}, {3, 1, 0}, {6, 0, 2}, {9, 1, 3}}), {7, 0, 1}))
                    ->name;
            // The second joint of the chain will carry the group. Its son is the end, which moves
            // the joint when it gets keys.
            const std::string joint = newChain({-30, 0, 0}, 10, {2, 2})[1]->name;
            __VN_Model *hand = findModel(joint.c_str())->son;
            const std::string end = hand->name;
            // All helpers are made before this, so they are in the file, too. From here on, the
            // pointers `leader` and `hand` belong to the former scene; only the names may be used.
            makeOlder();

            // Each case is another way in which the group can start to move. They all begin with
            // the same older scene, in which it stands still.
            const struct {
                const char *name;
                std::function<void()> run;
            } cases[] = {
                {"path",
                 [&] {
                     vn_itemFollowPath(cart.model(), VN_GRAF_MODEL, findModel(tour.c_str()), 1, last, true);
                 }},
                {"constraint",
                 [&] {
                     VN_itemSetConstraint(cart.model(), VN_GRAF_MODEL, findModel(pilot.c_str()),
                                          VN_GRAF_MODEL, VN_REL_POSITION_CONSTRAINT);
                 }},
                {"formula", [&] { addFormula(cart.name + ".etrny = 0.2 * Fc"); }},
                {"keys",
                 [&] {
                     animate(cart.model(), VN_FCV_MODEL_ROTATION_Z, VN_INTERP_LINEAR, {{1, 10}, {last, 80}});
                 }},
                {"moving father", [&] { join(pilot, cart.name); }},
                {"joint", [&] { join(joint, cart.name); }},
                {"chain",
                 [&] {
                     // The group joins a chain that doesn't move yet, and this is a step of its
                     // own. Then the scene is updated and the end gets keys, so the group moves
                     // only through a joint that has no keys itself.
                     join(joint, cart.name);
                     vn_historyNextStep();
                     at(1);
                     animate(findModel(end.c_str()), VN_FCV_MODEL_TRANSLATION_Y, VN_INTERP_LINEAR,
                             {{1, 1}, {last, 4}});
                 }},
            };
            for (const auto &each : cases) {
                // The expectation is computed after each command, from the matrix that the group
                // then has, so one formula serves for all cases.
                expectFilm(text, each.name, each.run, [&] { return cart.withGroup(); });
                // Takes back the command that expectFilm() has done again, or the group would
                // already be moving when the next case begins.
                VN_historyUndoRedo(VN_UNDO);
            }
        }));
}

// In this older scene, the group already moved, with its surfaces going twice as far. Films may depend on it, so it
// must stay that way.
TEST(MovedTogether, ByAGroupOfAnOlderFilmAsEver)
{
    ASSERT_TRUE(walkedProgram().isReady);
    EXPECT_EQ("", toldByChild([](std::ostream &text) {
                  const Cart cart;
                  cart.join();
                  __VN_Model *tour =
                      show(newModel("tour", VN_MODELTYPE_SPLINE,
                                    splineThrough({{0, 0, 0}, {3, 1, 0}, {6, 0, 2}, {9, 1, 3}}), {7, 0, 1}));
                  // The group gets its path before the scene is made older, so the file already
                  // contains the movement. In the test before, the movement comes later.
                  vn_itemFollowPath(cart.model(), VN_GRAF_MODEL, tour, 1, last, true);
                  makeOlder();

                  // The film of the opened scene is itself the reference here. It can't be derived
                  // from the matrix of the group, as the surfaces don't follow it exactly once.
                  const Film shown = cart.onlyMembers();
                  // Makes sure that the scene has the old behaviour at all. If the surfaces went
                  // with the group, the comparisons below would prove nothing.
                  if (differing(shown, cart.withGroup()).empty())
                      text << "moves once\n";
                  const auto asEver = [&] { return shown; };
                  // Without animation there is nothing to compare with, but the undo must bring
                  // back the movement in its old form.
                  expectFilm(
                      text, "without animation", [&] { VN_modelResetAll(cart.model()); }, nullptr);
                  // The next command works on the selection, so the group alone must be selected.
                  VN_graflistUnselectAll(vn_currentGrafList());
                  VN_selectGrafnode(vn_currentGrafList(), nodeOf(cart.name), VN_ONLY_NODE);
                  expectFilm(text, "path to translation", vn_motionPathToExplicit, asEver);
                  expectFilm(
                      text, "a key more",
                      [&] {
                          at(1);
                          VN_savekeyObjectAll(cart.model());
                      },
                      asEver);
                  // Saved anew, the file has to keep the old behaviour, although the same scene
                  // would move once if it were made today.
                  saveCurrent();
                  reopenCurrent();
                  if (const std::string names = differing(film(), shown); !names.empty())
                      text << "loaded:\n" << names;
              }));
}

// Returns the points of a group in each frame, by the order of its models.
static Film branchOf(__VN_Model *top)
{
    // The name is copied, since the model is looked up again after each change of the frame.
    const std::string name = top->name;
    Film shots;
    for (const int frame : {7, last, 1}) {
        at(frame);
        Shapes all = shapes(), &shown = shots[frame];
        // The keys are numbers in the order of the branch, so a copy can be compared with its
        // original although its models have other names. They start at 100 because keys are sorted
        // as text: 99 would come after 100, but from 100 to 999 the order is right.
        for (__VN_Model *head = findModel(name.c_str()), *model = head; model;
             model = VN_modelNextSon(head, model))
            shown[std::to_string(100 + shown.size())] = all[model->name];
    }
    return shots;
}

// The former selection must be cleared first, or the command would also work on what the step
// before has left selected.
static void selectBranch(const std::string &name)
{
    VN_graflistUnselectAll(vn_currentGrafList());
    VN_selectGrafnode(vn_currentGrafList(), nodeOf(name), VN_WHOLE_BRANCH);
}

// Copies must keep the shape of a live surface and its position within the group.
TEST(MovedTogether, ByCopiesOfTheGroup)
{
    ASSERT_TRUE(walkedProgram().isReady);
    EXPECT_EQ("", toldByChild([](std::ostream &text) {
                  const Cart cart;
                  cart.join();
                  cart.drive();
                  VN_glbDuplic.transfoAnim = 1;
                  // Filmed by position in the branch, not by name, as the copies get names of
                  // their own.
                  const Film shown = branchOf(cart.model());
                  // Mirroring at the YZ plane changes the sign of X and nothing else, so the point
                  // (3, 1, 2) is expected at (-3, 1, 2).
                  Film mirrored = shown;
                  for (auto &[frame, models] : mirrored)
                      for (auto &[name, points] : models)
                          for (VN_Vector &point : points)
                              point.x *= -1;

                  using enum dialogs::symmetry_plane::Item;
                  const struct {
                      const char *name;
                      std::function<void()> run;
                      const Film &wanted;
                  } cases[] = {{"copied", [] { vn_duplicateSelection(0, 0); }, shown},
                               {"mirrored",
                                [] {
                                    // Stands in for the user while the command runs: in the
                                    // dialog, the YZ plane is chosen first and then confirmed. It
                                    // must exist until vn_symmetrySelection() has returned.
                                    PresentUser user;
                                    user.dialogs = {{{YZ_PLANE}, {OK}}};
                                    vn_symmetrySelection();
                                },
                                mirrored},
                               {"an expanded instance",
                                [] {
                                    // Makes an instance first and then turns it into models of its
                                    // own. The result must look like a plain copy.
                                    vn_duplicateSelection(0, 1);
                                    VN_expandInstance(1);
                                },
                                shown}};
                  for (const auto &each : cases) {
                      // Set by the command and read by `compare`, so it has to live outside of
                      // both.
                      std::string copy;
                      // Does the real comparison, between the branch of the copy and the wanted
                      // film. It then returns the film of the present scene, so expectFilm() only
                      // has to find out whether redo leads to the same scene again.
                      const auto compare = [&] {
                          __VN_Model *made = findModel(copy.c_str());
                          if (const std::string names = differing(branchOf(made), each.wanted);
                              !names.empty())
                              text << each.name << " " << copy << ":\n" << names;
                          return film();
                      };
                      at(9);
                      selectBranch(cart.name);
                      expectFilm(
                          text, each.name,
                          [&] {
                              each.run();
                              // The copy is recognised by being selected last. If the command made
                              // nothing, this is still the group, which the next line reports.
                              copy = vn_modelOf(vn_currentGrafList()->lastSelected)->name;
                              if (copy == cart.name)
                                  text << each.name << ": nothing\n";
                          },
                          compare);
                      // expectFilm() compares by name with its own film. This looks at the branch
                      // of the copy once more after undo and redo.
                      compare();
                  }
              }));
}

// "Save Selected" is used on the group. The file is then loaded alone, and into a scene with an equal group.
TEST(MovedTogether, InASceneOfTheSelection)
{
    ASSERT_TRUE(walkedProgram().isReady);
    EXPECT_EQ(
        "", toldByChild([](std::ostream &text) {
            const Cart cart;
            cart.join();
            cart.drive();
            const Film shown = branchOf(cart.model());
            // The scene is saved in the middle of the movement, where the group is at about 11.2
            // in X, between 7 and 17. This place must not be taken for the one where it starts.
            at(9);
            selectBranch(cart.name);
            VN_ElemDict *dict = vn_currentDict();
            VN_elemdictChangeName(dict, chapters::scenes, VN_elemdictCreateDefaultDsc(dict), nullptr, "part");
            VN_standaloneRenderer = 1;
            if (!VN_dbSaveScene(VN_pDbiout, dict, 0, 1, nullptr, 0))
                text << "not saved\n";
            // The name of the file only has to begin with "part", so the folder is searched for it
            // instead of putting the name together.
            std::string scene;
            for (const auto &file :
                 std::filesystem::directory_iterator(VN_pDbiout->path + std::string("/SCENES")))
                if (file.path().stem().string().starts_with("part"))
                    scene = file.path().stem();
            VN_deleteAll();
            VN_standaloneRenderer = 0;
            // The first round loads into an empty scene, the second beside one equal group and the
            // third beside two.
            for (int i = 0; i < 3; ++i) {
                if (!VN_dbLoadScene(dict, VN_pDbiin, scene.c_str()))
                    text << "not loaded\n";
                int carts = 0;
                // Looks at the groups of the earlier rounds again, too, since a later load could
                // tie their surfaces to the wrong curves.
                for (__VN_GrafNode *node : roots())
                    if (__VN_Model *root = vn_modelOf(node); std::string(root->name).starts_with("cart")) {
                        ++carts;
                        if (const std::string names = differing(branchOf(root), shown); !names.empty())
                            text << i << root->name << ":\n" << names;
                    }
                // Each load must add one group. Without this, a load that brings nothing would go
                // unnoticed.
                if (carts != i + 1)
                    text << carts << " groups\n";
            }
        }));
}

// What a formula adds at the frame of a command must not become the user's value, or it is added once more.
TEST(MovedTogether, WithFormulasThatAdd)
{
    ASSERT_TRUE(walkedProgram().isReady);
    EXPECT_EQ("", toldByChild([](std::ostream &text) {
                  VN_deleteAll();
                  // Returns the name instead of the model, for the reason given at nodeOf(). The
                  // four points don't lie in one plane, so a turn about any axis shows.
                  const auto line = [](const char *name, VN_Vector position) {
                      VN_Spline *shape = splineThrough({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 1}});
                      return std::string(show(newModel(name, VN_MODELTYPE_SPLINE, shape, position))->name);
                  };
                  const std::string buoy = line("buoy", {9, 0, 0}), body = line("body", {}),
                                    glove = line("glove", {});
                  animate(findModel(buoy.c_str()), VN_FCV_MODEL_TRANSLATION_X, VN_INTERP_LINEAR,
                          {{1, 9}, {last, 12}});
                  // An example for a moment when the sine is zero: Y is 0 for the user and 1 on
                  // the screen. If a command stored that 1, the next update would show 2.
                  addFormula(buoy + ".etrny += 1 + sin(T * 360)");
                  addFormula(buoy + ".rotz += 90 * T");
                  __VN_Model *joint = newChain({1, 2, 0}, -40, {3, 3})[1];
                  const std::string hand = joint->son->name;
                  // The body carries the root of the chain and the hand carries the glove. The
                  // points of the glove thus show in the films where the hand is.
                  join(body, VN_modelRoot(joint)->name);
                  join(hand, glove);
                  addFormula(hand + ".etrny += 1 + sin(T * 360)");
                  animate(findModel(body.c_str()), VN_FCV_MODEL_TRANSLATION_X, VN_INTERP_LINEAR,
                          {{7, 0}, {last, 20}}); // at last out of the hand's reach
                  const Film start = film();
                  const auto asBefore = [&] { return start; };

                  // Saves the state, moves the body up with its whole branch and goes to frame 7.
                  // The update there would add the formula to a wrongly stored value, which makes
                  // such a mistake visible.
                  const auto move = [&](float distance) {
                      const VN_Vector up = {0, distance, 0};
                      VN_modelSaveHistoryTransform(nodeOf(body), VN_SONS_FOLLOW, VN_POINTS_FOLLOW,
                                                   VN_TRSFTARGET_MODEL);
                      VN_modelSafeAddTranslation(findModel(body.c_str()), &up, 0, VN_WHOLE_BRANCH, 0);
                      at(7);
                  };
                  at(7);
                  expectFilm(
                      text, "body moved", [&] { move(1); }, nullptr);
                  at(7);
                  // The first step starts at frame 1, where the film has ended, and the second at
                  // frame 7, where the first has gone. The formula adds something else there, so a
                  // stored sum wouldn't cancel out.
                  expectFilm(
                      text, "body moved there and back", [&] { move(1), move(-1); }, asBefore);

                  // Both conversions read the selected model at a given frame and rewrite its
                  // keys. Each is undone, so that the second also starts with the original ones.
                  for (void (*convert)() : {vn_motionExplicitToPath, vn_translationsToTrajectories}) {
                      at(7);
                      selectBranch(buoy);
                      expectFilm(text, "converted", convert, asBefore);
                      VN_historyUndoRedo(VN_UNDO);
                  }

                  at(7);
                  selectBranch(buoy);
                  // expectFilm() isn't used here, since the copy has to be compared with the film
                  // of another model.
                  vn_historyBeginCommand("copy");
                  VN_glbDuplic.transfoAnim = 1;
                  vn_duplicateSelection(0, 0);
                  __VN_Model *copy = vn_modelOf(vn_currentGrafList()->lastSelected);
                  // The formulas are copied separately, once the new element exists. Without them,
                  // the copy would lack what they add and differ from the original.
                  __VN_Elem *to = vn_elementOf(copy);
                  VN_copyElemExpression(vn_elementOf(findModel(buoy.c_str())), to, to->index,
                                        chapters::models);
                  vn_historyEndCommand();
                  // The points of the copy are put in place of the original's, so that the film
                  // can be compared with `start`. The copy itself isn't in `start` and is ignored.
                  Film copied = film();
                  for (auto &[frame, models] : copied)
                      models[buoy] = models.at(copy->name);
                  if (const std::string names = differing(copied, start); !names.empty())
                      text << "copied:\n" << names;
                  // Removes the copy, so the scene is saved below as it was filmed at the
                  // beginning.
                  VN_historyUndoRedo(VN_UNDO);

                  // The second save works on the scene that the first one has loaded. A value that
                  // grows with each save would therefore show at the latest then.
                  for (const int frame : {7, last}) {
                      at(frame);
                      saveCurrent();
                      reopenCurrent();
                      if (const std::string names = differing(film(), start); !names.empty())
                          text << "saved at " << frame << ":\n" << names;
                  }
              }));
}

// Returns the body of a figure that walks away until its legs are too short for the places where its feet stand. For
// each leg: whether its foot is held; else it has keys for X.
static std::string makeWalker(std::initializer_list<bool> legs)
{
    VN_standaloneRenderer = 1;
    VN_deleteAll();
    VN_standaloneRenderer = 0;
    const auto null = [](const char *name) {
        return std::string(show(newModel(name, VN_MODELTYPE_NULL, /*geometry=*/nullptr, {0, 3, 9}))->name);
    };
    // Both start at the same place. The pole hangs on the body and goes along with it.
    const std::string body = null("body"), pole = null("pole");
    join(body, pole);
    for (const bool isHeld : legs) {
        // The second joint is the knee; its father is the upper end of the leg and its son the
        // foot.
        __VN_Model *knee = newChain({1, 2, 0}, -40, {3, 3})[1], *foot = knee->son;
        join(body, VN_modelRoot(knee)->name);
        // A held foot gets no keys. Instead, the upper joint is tied to the pole by a constraint.
        // The other kind of foot has keys that take it from 4 to 5 in X, far less than the way of
        // the body.
        if (isHeld)
            VN_itemSetConstraint(knee->father, VN_GRAF_MODEL, findModel(pole.c_str()), VN_GRAF_MODEL,
                                 VN_REL_UP_VECTOR_CONSTRAINT);
        else
            animate(foot, VN_FCV_MODEL_TRANSLATION_X, VN_INTERP_LINEAR, {{1, 4}, {last, 5}});
    }
    // The body stands still up to frame 7 and is 20 units away at the last frame. Films thus show
    // the legs both within reach and out of it.
    animate(findModel(body.c_str()), VN_FCV_MODEL_TRANSLATION_X, VN_INTERP_LINEAR, {{7, 0}, {last, 20}});
    return body;
}

// Feet come along with a figure that the user moves, but not with its keys afterwards. If a held foot is out of reach,
// the place where it stands comes along, too.
TEST(MovedTogether, FeetStandWhereTheUserHasMovedThem)
{
    ASSERT_TRUE(walkedProgram().isReady);
    EXPECT_EQ("", toldByChild([](std::ostream &text) {
                  const struct {
                      int frame; // film() then starts with another one
                      bool isTypedInTheSheet;
                  } cases[] = {{10, false}, {last, false}, {last, true}};
                  for (const auto &[frame, isTypedInTheSheet] : cases) {
                      // At frame 10, the body has gone about 4.6 of its 20 units, and both kinds
                      // of feet are tested. At the last frame there is only the held one.
                      const std::string body = frame == last ? makeWalker({true}) : makeWalker({true, false});
                      // The expected film is the old one, 2 units further in Z, because the body
                      // goes from 9 to 11. The last row of the matrix has the translation.
                      Film aside = film();
                      float matrix[4][4];
                      VN_matrixCopy(VN_identite, matrix);
                      matrix[3][2] = 2;
                      for (auto &[each, models] : aside)
                          move(models, matrix);
                      selectBranch(body);
                      expectFilm(
                          text, ("moved at " + std::to_string(frame)).c_str(),
                          [=] {
                              // The film before the command has ended at frame 1, so the command
                              // goes to its frame itself.
                              at(frame);
                              // The sheet is given three values, but only Z is marked as typed.
                              // The zeros for X and Y must not move the body, which is far from X
                              // = 0 at this frame.
                              if (isTypedInTheSheet)
                                  vn_sprdTransform(
                                      VN_ATTR_MODEL_TRANSLATION, {findModel(body.c_str())},
                                      {.values = {0, 0, 11}, .typed = {false, false, true}, .node = false});
                              else
                                  VN_directSrtHandle(3, 2, 11, 0); // to Z = 11
                          },
                          [&] { return aside; });
                  }
              }));
}

// Files may have a part of a chain without its root.
TEST(MovedTogether, BesideALooseFoot)
{
    ASSERT_TRUE(walkedProgram().isReady);
    EXPECT_EQ("", toldByChild([](std::ostream &text) {
                  const std::string body = makeWalker({false});
                  // Without its father, this part is a root of its own, while the rest of the leg
                  // still belongs to the body.
                  vn_modelCutFromFather(nodeOf("eff1"));
                  selectBranch(body);
                  VN_directSrtHandle(3, 2, 11, 0); // to Z = 11
                  // Only the body is checked, as it has to arrive even though a part of the chain
                  // can't come along.
                  if (const float z = findModel(body.c_str())->trans.z; z != 11)
                      text << "at " << z;
              }));
}

// Puts the model into a shared folder. It can be called again in the same project, as
// create_directory() doesn't fail if the folder exists. The subfolder is set at the element before
// the call that passes the sharing on.
static void share(const std::string &model)
{
    std::filesystem::create_directory(VN_pDbiout->path + std::string("/MODELS/SHARE"));
    __VN_Elem *elem = vn_elementOf(findModel(model.c_str()));
    VN_strSet(&elem->listNode->subdir, "SHARE/");
    VN_elemdictPropagatePrfxAndShare(vn_currentDict(), chapters::models, elem->index, "common", /*shared=*/1);
}

// At the frame of a save, a leg may be too short for the place where its foot stands.
TEST(MovedTogether, SavedWhereFeetAreOutOfReach)
{
    ASSERT_TRUE(walkedProgram().isReady);
    EXPECT_EQ("", toldByChild([](std::ostream &text) {
                  // The same steps run with the figure in the files of the scene and then with a
                  // shared one.
                  for (const bool isShared : {false, true}) {
                      const std::string body = makeWalker({false, true});
                      if (isShared)
                          share(body);
                      const Film start = film();
                      // Each save starts from the scene that was loaded before, out of reach,
                      // within reach and out of reach again. All are compared with the very first
                      // film, so small shifts can't add up unnoticed.
                      for (const int frame : {last, 7, last}) {
                          at(frame);
                          saveCurrent();
                          reopenCurrent();
                          if (const std::string names = differing(film(), start); !names.empty())
                              text << (isShared ? "shared, " : "") << "saved at " << frame << ":\n" << names;
                      }
                  }
              }));
}

// Before the editor closes a scene, it asks about feet that were moved, also if they have keys for other axes.
TEST(MovedTogether, MovedFeetAreUnsaved)
{
    ASSERT_TRUE(walkedProgram().isReady);
    EXPECT_EQ("", toldByChild([](std::ostream &text) {
                  for (const bool isHeld : {true, false}) {
                      makeWalker({isHeld});
                      // At this frame the foot can't reach its place, so the saved pose differs
                      // from the wanted one.
                      at(last);
                      saveCurrent();
                      reopenCurrent();
                      // Playing the frames moves the foot by itself. This must not be taken for a
                      // change by the user.
                      film();
                      if (vn_hasUnsavedWork())
                          text << "held " << isHeld << ": asks after a load\n";
                      vn_historyBeginCommand("foot");
                      VN_invKinSetGoal(findModel("eff2"), {4, 0.5f, 0});
                      vn_historyEndCommand();
                      // The frames are played once more, as the editor must still know about the
                      // moved foot after an update of the scene.
                      film();
                      if (!vn_hasUnsavedWork())
                          text << "held " << isHeld << ": doesn't ask\n";
                  }
              }));
}

// A file under "SHARE" keeps its version, so an older scene also gets the pose that a newer one has saved.
TEST(MovedTogether, SharedFeetStandWhereTheyWereSavedLast)
{
    ASSERT_TRUE(walkedProgram().isReady);
    EXPECT_EQ("", toldByChild([](std::ostream &text) {
                  share(makeWalker({true}));
                  at(7);
                  saveCurrent();
                  // The name of the first scene is kept, because the second save makes another one
                  // the current scene.
                  const std::string older = VN_elemdictCreateDefaultDsc(vn_currentDict())->listNode->fullName;
                  VN_invKinSetGoal(findModel("eff2"), {4, 0, 0});
                  at(7);
                  const Film moved = film();
                  // The film has ended at frame 1. Both scenes have to be saved at frame 7, so
                  // that they differ only by the place of the foot.
                  at(7);
                  saveCurrent();
                  VN_standaloneRenderer = 1;
                  VN_deleteAll();
                  VN_standaloneRenderer = 0;
                  EXPECT_TRUE(VN_dbLoadScene(vn_currentDict(), VN_pDbiin, older.c_str()));
                  // The older scene is loaded, but the film of the newer one is expected, as both
                  // read the same shared file.
                  text << differing(film(), moved);
              }));
}

// Two scenes have the same figure under "SHARE", but in different places.
TEST(MovedTogether, SharedFeetStayWithTheFigureOfTheirScene)
{
    ASSERT_TRUE(walkedProgram().isReady);
    EXPECT_EQ("", toldByChild([](std::ostream &text) {
                  // The figure is moved before it walks, when it starts, on its way and when its
                  // leg is too short.
                  for (const int frame : {1, 7, 10, last}) {
                      const std::string body = makeWalker({true});
                      share(body);
                      const Film start = film();
                      // The first scene is always saved at frame 7, whatever the frame at which
                      // the figure is moved afterwards.
                      at(7);
                      saveCurrent();
                      const std::string older =
                          VN_elemdictCreateDefaultDsc(vn_currentDict())->listNode->fullName;
                      selectBranch(body);
                      at(frame);
                      VN_directSrtHandle(3, 2, 11, 0); // to Z = 11
                      // The second scene writes the shared figure again, now with the body at 11
                      // in Z. Loading the first scene must still give the film with 9.
                      saveCurrent();
                      VN_standaloneRenderer = 1;
                      VN_deleteAll();
                      VN_standaloneRenderer = 0;
                      EXPECT_TRUE(VN_dbLoadScene(vn_currentDict(), VN_pDbiin, older.c_str()));
                      if (const std::string names = differing(film(), start); !names.empty())
                          text << "moved at " << frame << ":\n" << names;
                  }
              }));
}

// The parameter is the name of a sample scene.
class MovedSamples : public testing::TestWithParam<std::string>
{
};

TEST_P(MovedSamples, StayTogether)
{
    ASSERT_TRUE(walkedProgram().isReady);
    EXPECT_EQ("", toldByChild([](std::ostream &text) {
                  if (loadSample(GetParam()).scene.empty())
                      text << "no scene\n";
                  const Film start = film();
                  // The view gets a copy of the camera. It is used by the first command through a
                  // reference, so both must live until the loop below has ended.
                  VN_Camera camera = *VN_procData->camera;
                  __VN_Grafport view = {};
                  view.camera = &camera;
                  view.grafList = VN_procData->grafIndex;
                  // The expected film is shifted along the axes of the world, so the translation
                  // must use the same axes.
                  VN_glbManip.translateMode = VN_MANIP_GBL;
                  // All roots have to stay selected together, or only a part of the scene would
                  // move and the rest would be reported.
                  vn_currentGrafList()->multiSelect = 1;
                  for (__VN_GrafNode *root : roots()) {
                      root->display = VN_SHOW_VISIBLE; // hidden models aren't moved
                      VN_selectGrafnode(vn_currentGrafList(), root, VN_WHOLE_BRANCH);
                  }
                  // Computed before any command runs, as the second one moves the camera. The
                  // whole scene is expected to go the way that brings the camera to the origin.
                  const VN_Vector typed = {3, 0, 0}, toOrigin = -VN_procData->camera->position;
                  const struct {
                      const char *name;
                      // The way that each model must go. It is used for the expected film,
                      // separately from the command itself.
                      VN_Vector offset;
                      std::function<void()> run;
                  } commands[] = {{"move", typed, [&] { VN_doTrans(&view, VN_ONLY_X, 0, &typed, '+'); }},
                                  {"to origin", toOrigin, [&] {
                                       PresentUser user;
                                       user.answers = {0};
                                       VN_camAndScnToOrigin();
                                   }}};
                  for (const auto &command : commands) {
                      expectFilm(text, command.name, command.run, [&] {
                          float matrix[4][4];
                          VN_matrixTranslation(&command.offset, matrix);
                          // Always starts from the film of the untouched sample, so a surface that
                          // moves twice is off by the whole offset.
                          Film wanted = start;
                          for (auto &[frame, models] : wanted)
                              move(models, matrix);
                          return wanted;
                      });
                      // The next command must find the sample in its first state, because its
                      // offset and its expected film are derived from that.
                      VN_historyUndoRedo(VN_UNDO);
                  }
              }));
}

// The last argument makes the name of the sample part of the name of the test. GoogleTest allows
// only letters, digits and underscores there, so new samples must be named accordingly.
INSTANTIATE_TEST_SUITE_P(Curves, MovedSamples,
                         testing::Values("bent_models", "lettering", "sailing_boat", "workshop"),
                         [](const auto &sample) { return sample.param; });
