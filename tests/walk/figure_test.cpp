// A figure with a skin must move alike, whichever way it was made, shown, saved, grouped or copied.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <ostream>
#include <string>
#include <vector>

#include "core/anim/updlist.h"
#include "core/database/dbdir.h"
#include "core/database/listnode.h"
#include "core/database/scenefile.h"
#include "core/deform/envelope/bind.h"
#include "core/model/delete_all.h"
#include "core/system/matrix.h"
#include "editor/model/duplicate.h"
#include "editor/model/instance_edit.h"
#include "samples/skins.h"
#include "tests/walk/program.h"
#include "tests/walk/scene.h"

namespace
{

using Film = std::map<int, std::vector<VN_Vector>>; // points in world space, by frame

// Shows the frames in the order given, but the map sorts them, so films shown in different orders
// can be compared. Without a skin the film is empty, which apart() treats as infinitely far from
// any other.
Film filmOf(__VN_Model *skin, const std::vector<int> &frames = {1, 7, 13, 20})
{
    Film shots;
    for (const int frame : skin ? frames : std::vector<int>()) {
        VN_frameCurrent = frame;
        VN_sceneUpdate(VN_frameToSec(frame));
        // The callback can't capture anything, so it gets the frame's vector through an untyped
        // pointer.
        void *points = &shots[frame];
        VN_modelTraverseCVs(
            skin,
            [](VN_Vector *point, int, void **data) {
                static_cast<std::vector<VN_Vector> *>(*data)->push_back(*point);
            },
            &points, /*ownMatrix=*/0);
    }
    return shots;
}

// Returns the greatest distance between equal points of equal frames. It is infinite if the first
// film is empty, the numbers of frames differ, or the second lacks a frame or point of the first.
float apart(const Film &a, const Film &b)
{
    float most = a.empty() || a.size() != b.size() ? HUGE_VALF : 0;
    for (const auto &[frame, points] : a)
        for (size_t i = 0; i < points.size(); ++i)
            most = std::max(most, b.contains(frame) && i < b.at(frame).size()
                                      ? length(points[i] - b.at(frame)[i])
                                      : HUGE_VALF);
    return most;
}

__VN_GrafNode *nodeOf(__VN_Model *model)
{
    return VN_findGlData(vn_currentGrafList(), model, VN_GRAF_MODEL);
}

void join(__VN_Model *father, __VN_Model *son) // the son stays in its place
{
    VN_modelCreateParent(nodeOf(father), nodeOf(son), VN_KEEP_SELECTION);
}

void tie(__VN_Model *model, __VN_Model *to)
{
    VN_itemSetConstraint(model, VN_GRAF_MODEL, to, VN_GRAF_MODEL, VN_REL_POSITION_CONSTRAINT);
}

// Returns the skin, which is the father of all else. The back bends and grows, the hand reaches for a ball, and the leg
// hangs on a saddle that moves.
__VN_Model *makeFigure(bool isBoundFirst = true)
{
    VN_standaloneRenderer = 1;
    VN_deleteAll();
    VN_standaloneRenderer = 0;
    Faces body;
    // Fifteen boxes lie along the limbs: up and down from the origin, and sideways at height 3,
    // where the arm starts. For 0.8 their places are {0, 0.8, 0}, {0, -0.8, 0} and {0.8, 3, 0}.
    for (const float along : {0.2f, 0.8f, 1.3f, 1.8f, 2.5f})
        for (const VN_Vector &direction : {VN_Vector{0, 1, 0}, {0, -1, 0}, {1, 0, 0}})
            addBox(body, direction * along + VN_Vector{0, direction.x > 0 ? 3.0f : 0, 0}, {0.2f, 0.2f, 0.2f});
    __VN_Model *skin = show(newModel("skin", VN_MODELTYPE_MESH, meshOfFaces(body), {})),
               *bones = show(newModel("bones", VN_MODELTYPE_NULL, /*geometry=*/nullptr, {})),
               *ball = show(newModel("ball", VN_MODELTYPE_NULL, /*geometry=*/nullptr, {1, 4, 1})),
               *saddle = show(newModel("saddle", VN_MODELTYPE_NULL, /*geometry=*/nullptr, {})),
               *back = addChain({0, 0, 0}, {0, 0, 90}, 2, 1.5f),
               *leg = addChain({0, 0, 0}, {0, 0, -90}, 2, 1.5f), *arm = addChain({0, 3, 0}, {}, 2, 1.5f);
    // The arm hangs on the end of the back, so it is carried along when the back bends and grows,
    // and comes under the bones together with it.
    join(back->son->son, arm);
    for (__VN_Model *part : {back, leg})
        join(bones, part);

    // Kept as a function so that it can run before or after the curves and constraints are made,
    // with all else alike.
    const auto bindSkin = [=] {
        join(skin, bones);
        vn_envelopeBind(skin, VN_ENV_GLOBAL, bones, 100, VN_ASSMTHD_WEIGHTED);
        for (__VN_Model *other : {ball, saddle})
            join(skin, other);
    };
    if (isBoundFirst)
        bindSkin();
    animate(back->son->son, VN_FCV_MODEL_ROTATION_Z, VN_INTERP_LINEAR, {{1, 0}, {20, 50}});
    animate(back->son, VN_FCV_MODEL_SCALING_X, VN_INTERP_LINEAR, {{1, 1}, {20, 1.3f}});
    animate(arm->son->son, VN_FCV_MODEL_ROTATION_Z, VN_INTERP_LINEAR, {{1, 5}, {20, 40}});
    animate(ball, VN_FCV_MODEL_TRANSLATION_Y, VN_INTERP_LINEAR, {{1, 4}, {20, 2}});
    animate(saddle, VN_FCV_MODEL_TRANSLATION_Z, VN_INTERP_LINEAR, {{1, 0}, {20, 1}});
    tie(arm->son->son->son, ball);
    tie(leg, saddle);
    if (!isBoundFirst)
        bindSkin();
    return skin;
}

// Returns the other skin of the scene, or null.
__VN_Model *twinOf(const __VN_Model *skin)
{
    // A copy may get another name, so the start of the name decides, and the pointer rules out the
    // skin that is known already.
    for (__VN_GrafNode *node = vn_currentGrafList()->first; node; node = node->next)
        if (__VN_Model *model = vn_modelOf(node);
            model && model != skin && std::string(model->name).starts_with("skin"))
            return model;
    return nullptr;
}

// Each returns the film of a figure that must move as the first one does.
const std::pair<const char *, std::function<Film()>> methods[] = {
    {"shown backwards",
     [] {
         // What a frame shows may not depend on the frame shown before it.
         return filmOf(makeFigure(), {20, 13, 7, 1});
     }},
    {"bound after it was animated", [] { return filmOf(makeFigure(/*isBoundFirst=*/false)); }},
    {"added to a scene that has it already",
     [] {
         // Leaves the scene at frame 13, so the save doesn't happen at the frame where the curves
         // start.
         filmOf(makeFigure(), {13});
         saveCurrent();
         const std::string scene = VN_elemdictCreateDefaultDsc(vn_currentDict())->listNode->fullName;
         reopenCurrent();
         const __VN_Model *first = findModel("skin");
         // The scene is loaded into the one that already has the figure, so there are two. "first"
         // was looked up before this, which makes the twin the added one.
         EXPECT_TRUE(VN_dbLoadScene(vn_currentDict(), VN_pDbiin, scene.c_str()));
         return filmOf(twinOf(first));
     }},
    {"in a group that is moved, turned and enlarged",
     [] {
         __VN_Model *skin = makeFigure(),
                    *group = show(newModel("group", VN_MODELTYPE_NULL, /*geometry=*/nullptr, {}));
         join(group, skin);
         const VN_Vector size = {2, 2, 2}, angles = {0.3f, 1, -0.5f}, position = {5, -3, 8};
         VN_modelSetState(group, &size, &angles, &position);
         // The film comes before the inverse because it updates the scene, and with it the group's
         // matrix. The group has no keys, so one matrix fits all frames.
         Film film = filmOf(skin);
         float back[4][4];
         VN_matrixInverse(group->gmat, back);
         // Takes the points out of the group's space again, as the figure it is compared with
         // stands in no group.
         for (auto &[frame, points] : film)
             VN_vectorMultiplyMatrix(points.data(), back, points.data(), int(points.size()));
         return film;
     }},
    {"expanded from an instance",
     [] {
         __VN_Model *skin = makeFigure();
         VN_graflistUnselectAll(vn_currentGrafList());
         // The whole branch is needed: bones, ball and saddle are all below the skin.
         VN_selectGrafnode(vn_currentGrafList(), nodeOf(skin), VN_WHOLE_BRANCH);
         vn_duplicateSelection(/*polygons=*/0, /*instance=*/1);
         VN_expandInstance(0);
         return filmOf(twinOf(skin));
     }},
};

} // namespace

// The film of a plainly made figure is the measure for all the other ways. Since figures that
// don't move would all be alike, it must first differ from itself by at least 1 between frames 1
// and 20.
TEST(Figure, MovesAlikeInAllWays)
{
    ASSERT_TRUE(walkedProgram().isReady);
    EXPECT_EQ("", toldByChild([](std::ostream &text) {
                  VN_uniqueNameFlag = 0;
                  const Film wanted = filmOf(makeFigure());
                  // Both shots are filed under frame 1, because apart() compares only equal
                  // frames.
                  if (apart({{1, wanted.at(1)}}, {{1, wanted.at(20)}}) < 1)
                      text << "it stands still\n";
                  for (const auto &[name, make] : methods)
                      if (const float distance = apart(wanted, make()); !(distance < 5e-3f))
                          text << name << ": " << distance << "\n";
              }));
}
