// One kind of animation is converted into another, and any movement into plain curves, shapes or copies.

#include <cmath>
#include <functional>

#include "core/anim/expression.h"
#include "core/anim/plot.h"
#include "core/anim/savekey.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/settings.h"
#include "core/deform/lattice.h"
#include "core/deform/shape.h"
#include "core/geometry/mesh.h"
#include "core/geometry/primitive.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/transform.h"
#include "core/system/matrix.h"
#include "dialogs/duplicate_from_animation.h"
#include "editor/anim/plot_commands.h"
#include "editor/model/duplicate.h"
#include "editor/motion/paths.h"
#include "tests/anim/curve_fixture.h"
#include "tests/editor/anim/path_scene.h"
#include "tests/editor/dialog_user.h"
#include "tests/formula.h"

namespace
{
// An empty subclass: the tests use the members of Paths as they are, and the name only gives them
// a suite of their own.
class Plots : public Paths
{
};
} // namespace

// ---- Converting animation

TEST_F(Plots, ConversionsKeepThePositions)
{
    // The father stands at y = 50, so the son's local and world positions differ. A conversion
    // that mixed up the two would be wrong by 50.
    __VN_Model *father = shown("father"), *son = shown("son", father);
    father->trans = {0, 50, 0};
    VN_Camera *camera = VN_procData->camera;
    const struct {
        void *item;
        VN_GrafType type;
        // Points into the item itself, so each read gives the world position of the latest
        // evaluated frame.
        const VN_Vector *position;
    } cases[] = {{son, VN_GRAF_SUBMODEL, &son->gtrs}, {camera, VN_GRAF_CAMERA, &camera->position}};

    for (const auto &[item, type, position] : cases) {
        SCOPED_TRACE(type);
        __VN_Model *path =
            splinePath(VN_SPLINETYPE_CARDINAL, {{0, 0, 0}, {10, 0, 0}, {10, 10, 5}, {-5, 10, 5}});
        ASSERT_TRUE(vn_itemFollowPath(item, type, path, 11, 31, /*newTiming=*/true));
        std::vector<VN_Vector> positions;
        // Captures by reference: the list is still empty here and must be filled by the loop below
        // before the first call.
        const auto check = [&] {
            for (int frame = 11; frame <= 31; ++frame) {
                at(float(frame));
                EXPECT_LT(apart(*position, positions[frame - 11]), 0.01f) << "frame " << frame;
            }
        };
        for (int frame = 11; frame <= 31; ++frame) {
            at(float(frame));
            positions.push_back(*position);
        }

        selectOnly(nodeOf(item, type));
        // From the path to keys: neither the timing curve nor a path element may remain, or the
        // item would be placed by both.
        vn_motionPathToExplicit();
        EXPECT_EQ(nullptr, curveOf(item, type));
        EXPECT_EQ(nullptr, VN_findElementPath(elemOfItem(item, type), type));
        check();

        // Back to a path. Its timing curve gets one key per frame, both ends included: 31 - 11 + 1
        // = 21.
        vn_motionExplicitToPath();
        ASSERT_NE(nullptr, curveOf(item, type));
        EXPECT_EQ(21, curveOf(item, type)->nbKeys);
        check();
    }

    // By an explicit path, which covers the length of the scene
    selectOnly(nodeOf(son));
    // The loop has left the son on a path, so it needs curves again before they can become an
    // explicit path. The positions are recorded after this step, as the reference for the next two
    // conversions.
    vn_motionPathToExplicit();
    std::vector<VN_Vector> positions;
    for (int frame = 1; frame <= 100; ++frame) {
        at(float(frame));
        positions.push_back(son->gtrs);
    }
    const auto check = [&] {
        for (int frame = 1; frame <= 100; ++frame) {
            at(float(frame));
            EXPECT_LT(apart(son->gtrs, positions[frame - 1]), 0.01f) << "frame " << frame;
        }
    };
    ASSERT_NE(nullptr, vn_explPosFcvConvertToExplPath(son));
    int first, last;
    ASSERT_EQ(1, vn_checkTrajectoryAndTime(vn_elementOf(son), &first, &last));
    EXPECT_EQ((std::pair{1, 100}), (std::pair{first, last}));
    // The translation curves must be gone once the explicit path has taken over.
    EXPECT_EQ(nullptr, VN_edFindFcv(vn_elementOf(son), VN_RELGR_TRANSFO, VN_ATTR_MODEL_TRANSLATION));
    check();

    vn_motionPathToExplicit();
    EXPECT_EQ(0, vn_checkTrajectoryAndTime(vn_elementOf(son), &first, &last));
    check();
    // The curves made just above are still there, so a further conversion is refused with 0
    // instead of overwriting them.
    EXPECT_EQ(0, vn_explPathToExplPosFcv(son)) << "has curves already";
}

// Only a part of the film is played here, but a conversion must cover the whole movement. Other objects with later keys
// must not make it longer.
TEST_F(Plots, ConversionsReachAsFarAsTheMotion)
{
    // The played range is much shorter than the movements below, which end at frame 60. A
    // conversion that kept to this range would lose most of them.
    VN_frameStart = 10;
    VN_frameEnd = 20;
    __VN_Model *cart = shown("cart"), *ball = shown("ball"), *car = shown("car");
    // The x position equals the frame number as far as the last key: with until = 60, x is 15 at
    // frame 15 and stays 60 from frame 60 on.
    const auto drive = [&](__VN_Model *model, int until) {
        animate(model, VN_FCV_MODEL_TRANSLATION_X, {{0, 0}, {VN_frameToSec(until), 60}});
    };
    drive(cart, 60);
    drive(car, 60);
    // The planet's last key is at frame 1000000. If the last key of the whole scene set the end,
    // the ranges expected below would be far too long.
    drive(shown("planet"), 1000000);
    __VN_Model *path = splinePath(VN_SPLINETYPE_LINEAR, {{0, 0, 0}, {0, 9, 0}});
    // The ball follows the path only from frame 12 to 18, but the cart carries the path until
    // frame 60. The ball's movement is therefore longer than its own timing, and its x is that of
    // the cart.
    VN_modelCreateParent(nodeOf(cart), nodeOf(path), VN_KEEP_SELECTION);
    ASSERT_TRUE(vn_itemFollowPath(ball, VN_GRAF_MODEL, path, 12, 18, /*newTiming=*/true));

    selectOnly(nodeOf(ball));
    vn_motionPathToExplicit();
    ASSERT_NE(nullptr, vn_explPosFcvConvertToExplPath(car));
    // Frames 1, 40 and 60 lie outside the played range, and at 90 the movement is over, so both
    // models must rest at 60.
    for (const int frame : {1, 15, 40, 60, 90}) {
        at(float(frame));
        EXPECT_NEAR(std::min(frame, 60), ball->gtrs.x, 0.01f) << frame;
        EXPECT_NEAR(std::min(frame, 60), car->gtrs.x, 0.01f) << frame;
    }
    int first, last;
    ASSERT_EQ(1, vn_checkTrajectoryAndTime(vn_elementOf(car), &first, &last));
    EXPECT_EQ((std::pair{0, 60}), (std::pair{first, last}));

    __VN_Model *wheel = shown("wheel"); // moves for ever
    // A cycle has no end, so the range has to come from the keys: the last one, at one second, is
    // frame 30.
    animate(wheel, VN_FCV_MODEL_TRANSLATION_Y, {{0, 0}, {1, 9}})->postExtrap = VN_EXTRAP_CYCLE;
    ASSERT_NE(nullptr, vn_explPosFcvConvertToExplPath(wheel));
    ASSERT_EQ(1, vn_checkTrajectoryAndTime(vn_elementOf(wheel), &first, &last));
    EXPECT_EQ((std::pair{0, 30}), (std::pair{first, last}));
}

// Formulas stay active after the conversion, so the new keys must not contain what they add.
TEST_F(Plots, WhatFormulasAddIsNotInTheKeys)
{
    // Puts the model's name in front, so the text must begin with a dot: ".etrny += 3" becomes a
    // formula on that model's own channel.
    const auto drive = [this](__VN_Model *model, const char *text) {
        addFormula(vn_elementOf(model)->listNode->name + std::string(text));
    };
    // Takes the formulas off the model again, so that those of one case don't go on acting in the
    // next.
    const auto release = [this](__VN_Model *model) {
        VN_edRemoveElemExpressions(dict, vn_elementOf(model), chapter(VN_CHAP_MODELS),
                                   vn_elementOf(model)->index);
    };
    __VN_Model *car = shown("car");
    animate(car, VN_FCV_MODEL_ROTATION_Z, {{0, 0}, {1, 90}});
    drive(car, ".G.etrnz += 2"); // visible in the models below it
    const struct {
        const char *what;
        // Works on the selected model, which is why the ball is selected just before the call.
        std::function<void()> convert;
    } cases[] = {{"translation", [] { vn_plotFrames(VN_PLOT_TRANSLATION, 1, 20); }},
                 {"trajectory", [] { vn_plotFrames(VN_PLOT_TRAJECTORY, 1, 20); }},
                 {"path", vn_motionPathToExplicit}};
    for (const auto &[what, convert] : cases)
        for (const bool isChain : {false, true})
            for (const char *formula : {".etrny += 3", ".G.etrny += 3", ".etrny *= 2"}) {
                SCOPED_TRACE(what + std::string(isChain ? " of a chain's end" : "") + formula);
                // The ball is either a plain child of the turning car or the last joint of a new
                // chain, whose position is reached by the chain's joints.
                __VN_Model *leg = isChain ? VN_chainCreate({1, 0, 0}, {}) : nullptr,
                           *ball = isChain
                                       ? VN_chainAddJoint(VN_chainAddJoint(leg, /*is3D=*/0, VN_BONE_BY_ANGLES,
                                                                           {}, 5, VN_IKCNS_UP_VECTOR),
                                                          /*is3D=*/0, VN_BONE_BY_ANGLES, {0, 0, 1}, 5,
                                                          VN_IKCNS_NONE)
                                       : shown(what, car);
                ASSERT_TRUE(vn_itemFollowPath(ball, VN_GRAF_MODEL,
                                              splinePath(VN_SPLINETYPE_LINEAR, {{2, 0, 0}, {5, 4, 0}}), 1, 20,
                                              /*newTiming=*/true));
                // The formula is added before the positions are recorded, so they include its
                // effect. It still runs after the conversion: a key that already held the 3 of "+=
                // 3" would put the ball 3 too high, and with "*= 2" a key must hold only half of
                // the value.
                drive(ball, formula);
                at(1); // a new chain has no pose yet
                std::vector<VN_Vector> positions;
                for (int frame = 1; frame <= 20; ++frame) {
                    at(float(frame));
                    positions.push_back(ball->gtrs);
                }

                selectOnly(nodeOf(ball));
                convert();
                // The frames are visited out of order, so a pose can't be right merely because the
                // frame before it was evaluated.
                for (const int frame : {20, 1, 7, 8, 13}) {
                    at(float(frame));
                    EXPECT_LT(apart(ball->gtrs, positions[size_t(frame - 1)]), 0.01f) << "frame " << frame;
                }
                release(ball);
            }
    release(car);
}

// On axes without keys, the goal must stay as it is.
TEST_F(Plots, AChainsEndWithKeysOfOneAxisGetsAPath)
{
    __VN_Model *leg = VN_chainCreate({1, 7, 0}, {}),
               *end = VN_chainAddJoint(leg, /*is3D=*/0, VN_BONE_BY_ANGLES, {}, 9, VN_IKCNS_NONE);
    // Only x has keys. The conversion has to take y and z from the goal's present state, not from
    // zero.
    animate(end, VN_FCV_MODEL_TRANSLATION_X, {{0, 10}, {1, 4}});
    at(1);
    at(1);
    const VN_Vector position = end->gtrs;
    selectOnly(nodeOf(end));
    vn_motionExplicitToPath();
    // Leaves frame 1 and comes back, so that the pose compared below is evaluated from the new
    // path and isn't a remnant of the old one.
    at(20);
    at(1);
    EXPECT_LT(apart(position, end->gtrs), 0.01f);
}

TEST_F(Plots, OnlyWhoHasNoPathAtAllIsToldSo)
{
    __VN_Model *figure = shown("figure"), *hand = shown("hand", figure);
    ASSERT_TRUE(vn_itemFollowPath(figure, VN_GRAF_MODEL,
                                  splinePath(VN_SPLINETYPE_LINEAR, {{0, 0, 0}, {9, 0, 0}}), 1, 9,
                                  /*newTiming=*/true));
    // Asking also converts: the call turns the paths of the selected items into keys, so a second
    // call on the same selection meets a different state.
    const auto isTold = [] {
        testing::internal::CaptureStderr();
        vn_motionPathToExplicit();
        return testing::internal::GetCapturedStderr().find("No path animation") != std::string::npos;
    };
    for (const bool isLeft : {true, false}) { // the second time, nothing follows a path any more
        // The figure has a path and the hand has none. While at least one of the selected items
        // can be converted, the message must not appear; after the first pass neither can, so it
        // must.
        selectOnly(nodeOf(figure));
        VN_selectGrafnode(list, nodeOf(hand), VN_ONLY_NODE);
        EXPECT_NE(isLeft, isTold());
    }
    // The camera was given no path in this test, so the message is due at the first attempt.
    selectOnly(nodeOf(VN_procData->camera, VN_GRAF_CAMERA));
    EXPECT_TRUE(isTold());
}

// When a model leaves its path, its new curves must keep its position in each frame, whatever else moves it. Objects
// that stay on the path must keep theirs, too.
TEST_F(Plots, LeavingAPathKeepsEachFrame)
{
    VN_Camera *camera = VN_procData->camera;
    const std::vector<VN_Vector> bend = {{0, 0, 0}, {10, 0, 0}, {10, 10, 5}, {-5, 10, 5}};
    // What makes each case difficult. The value decides below who is the father, what moves the
    // path, which item leaves it and whether another model stays on it.
    enum How { FATHER, CARRIED, KEYED, TRAJECTORY, SHARED };
    for (const auto &[what, how] : {std::pair{"a moving father", FATHER},
                                    {"a path that a car carries", CARRIED},
                                    {"a path with keys", KEYED},
                                    {"a trajectory", TRAJECTORY},
                                    {"a path that others need", SHARED}}) {
        SCOPED_TRACE(what);
        __VN_Model *car = shown("car"), *son = shown("son", how == KEYED ? nullptr : car),
                   *other = shown("other");
        VN_Vector *position = how == CARRIED ? &camera->position : &son->gtrs;
        // The car moves, turns and stretches along one axis. Below it, the new local curves must
        // undo a different matrix at each frame to keep the same world position.
        animate(car, VN_FCV_MODEL_TRANSLATION_X, {{0, 0}, {3, 90}});
        animate(car, VN_FCV_MODEL_ROTATION_Y, {{0, 0}, {2, 80}});
        animate(car, VN_FCV_MODEL_SCALING_X, {{0, 1}, {2, 2}});

        __VN_Model *path = splinePath(VN_SPLINETYPE_CARDINAL, bend);
        // Here the path itself turns while the son, which has no father in this case, follows it.
        if (how == KEYED)
            animate(path, VN_FCV_MODEL_ROTATION_Z, {{0, 0}, {2, 80}});
        if (how == CARRIED || how == SHARED)
            VN_modelCreateParent(nodeOf(car), nodeOf(path), VN_KEEP_SELECTION);
        void *item = how == CARRIED ? static_cast<void *>(camera) : son;
        const VN_GrafType type = how == CARRIED ? VN_GRAF_CAMERA : VN_GRAF_MODEL;
        // The path is timed from frame 21 to 61, but frames 1 to 100 are compared, so the rest
        // before and after the movement counts too.
        ASSERT_TRUE(vn_itemFollowPath(item, type, path, 21, 61, /*newTiming=*/true));
        if (how == SHARED) {
            // The other model has its own timing on the same path. Converting the son must neither
            // remove the path nor change this model's movement.
            ASSERT_TRUE(vn_itemFollowPath(other, VN_GRAF_MODEL, path, 1, 50, /*newTiming=*/true));
        }
        selectOnly(nodeOf(item, type));
        // The movement is first plotted as a trajectory, which needs the path, and only then is
        // the son taken off it. The trajectory is then all that the conversion can start from.
        if (how == TRAJECTORY) {
            ASSERT_TRUE(vn_plotFrames(VN_PLOT_TRAJECTORY, 10, 70));
            VN_pathElementRelax(son, VN_GRAF_MODEL);
            son->path = nullptr;
        }

        std::vector<VN_Vector> positions, others;
        for (int frame = 1; frame <= 100; ++frame) {
            at(float(frame));
            positions.push_back(*position);
            others.push_back(other->gtrs);
        }
        // The conversion starts in the middle of the movement, so its result must not depend on
        // the pose that happens to be current.
        at(33);
        VN_frameCurrent = 33;
        vn_motionPathToExplicit();
        EXPECT_EQ(nullptr, curveOf(item, type));
        for (int frame = 1; frame <= 100; ++frame) {
            at(float(frame));
            EXPECT_LT(apart(*position, positions[size_t(frame - 1)]), 0.001f) << "frame " << frame;
            EXPECT_LT(apart(other->gtrs, others[size_t(frame - 1)]), 0.001f) << "frame " << frame;
        }
        // The camera is the same object in each case, unlike the models, so its path state is
        // cleared before the next one.
        if (how == CARRIED)
            vn_itemResetPath(nodeOf(item, type));
    }
}

TEST_F(Plots, AxesWithoutCurvesKeepTheirValue)
{
    __VN_Model *model = shown("model");
    model->trans = {1, 2, 3};
    selectOnly(nodeOf(model));
    // Without curves there is nothing to convert, and the user must be told so. The message is
    // captured to show that there is one.
    testing::internal::CaptureStderr();
    vn_motionExplicitToPath();
    EXPECT_NE("", testing::internal::GetCapturedStderr()) << "it doesn't move";
    // Only x and z get curves, from frame 5 to 20. There is none for y, whose value stands in the
    // model alone.
    for (int type : {VN_FCV_MODEL_TRANSLATION_X, VN_FCV_MODEL_TRANSLATION_Z}) {
        fcurve *fcv = VN_fcurveAllocate(type, model);
        VN_fcurveAddKey(fcv, vn_newFrameKey(5, 0, VN_INTERP_LINEAR));
        VN_fcurveAddKey(fcv, vn_newFrameKey(20, 30, VN_INTERP_LINEAR));
        VN_edFcvAdd(fcv, vn_elementOf(model), chapter(VN_CHAP_MODELS), vn_elementOf(model)->index);
    }
    vn_motionExplicitToPath();

    ASSERT_NE(nullptr, model->path);
    const auto *spline = static_cast<const VN_Spline *>(model->path->definition);
    // One point per frame, both ends included: 20 - 5 + 1 = 16.
    ASSERT_EQ(16, spline->nbKey);
    for (int i = 0; i < 16; ++i)
        EXPECT_EQ(2, spline->keys[i].position.y);
    const fcurve *fcv = curveOf(model, VN_GRAF_MODEL);
    // The timing curve is in percent of the path, so its 16 keys run from 0 to 100 whatever the
    // distance covered.
    EXPECT_EQ(0, fcv->keys[0].value);
    EXPECT_EQ(100, fcv->keys[15].value);
}

// ---- Plotting

TEST_F(Plots, WhatMovesAModelIsPlotted)
{
    __VN_Model *father = shown("father"), *son = shown("son", father);
    father->trans = {0, 0, 9};
    vn_itemFollowPath(son, VN_GRAF_SUBMODEL, splinePath(VN_SPLINETYPE_CARDINAL, threeSteps), 1, 50,
                      /*newTiming=*/true);
    // This has to come before the selection below: without a selected model the plot fails and
    // returns false.
    EXPECT_FALSE(vn_plotFrames(VN_PLOT_TRANSLATION, 10, 20)) << "nothing is selected";

    std::vector<VN_Vector> positions;
    for (int frame = 1; frame <= 60; ++frame) {
        at(float(frame));
        positions.push_back(son->gtrs);
    }
    const auto check = [&](int from, int to) {
        for (int frame = from; frame <= to; ++frame) {
            at(float(frame));
            EXPECT_LT(apart(son->gtrs, positions[frame - 1]), 0.01f) << "frame " << frame;
        }
    };
    selectOnly(nodeOf(son));
    // Plotting steps through frames 10 to 20 but must put the current frame back to 7.
    VN_frameCurrent = 7;
    ASSERT_TRUE(vn_plotFrames(VN_PLOT_TRANSLATION, 10, 20));
    EXPECT_EQ(7, VN_frameCurrent);
    fcurve *x, *y, *z;
    VN_getFcvTriplet(vn_elementOf(son), &x, &y, &z, VN_RELGR_TRANSFO, VN_ATTR_MODEL_TRANSLATION);
    ASSERT_NE(nullptr, x);
    EXPECT_EQ(11, x->nbKeys);
    // Takes the son off its path, so that the check can succeed only through the plotted keys.
    VN_pathElementRelax(son, VN_GRAF_SUBMODEL);
    son->path = nullptr;
    check(10, 20);

    // A second plot replaces only the keys of its own frames.
    VN_fcurveAddKey(x, vn_newFrameKey(30, 1, VN_INTERP_LINEAR));
    // Frames 12 to 18 get seven new keys for seven old ones, so the count stays at 11 plus the one
    // at frame 30. The curve in aux must have as many.
    ASSERT_TRUE(vn_plotFrames(VN_PLOT_TRANSLATION, 12, 18));
    EXPECT_EQ(12, x->nbKeys);
    EXPECT_EQ(12, x->aux->nbKeys);

    // A new trajectory keeps the other frames of the former one.
    ASSERT_TRUE(vn_plotFrames(VN_PLOT_TRAJECTORY, 10, 20));
    // Only frames 14 to 16 are plotted anew, yet the trajectory must still reach from 10 to 20.
    ASSERT_TRUE(vn_plotFrames(VN_PLOT_TRAJECTORY, 14, 16));
    int first, last;
    ASSERT_EQ(1, vn_checkTrajectoryAndTime(vn_elementOf(son), &first, &last));
    EXPECT_EQ((std::pair{10, 20}), (std::pair{first, last}));
    // The trajectory was plotted from these curves, so they can go only now. Without them the
    // check shows what the trajectory alone does.
    vn_edFcvRemove(son, chapter(VN_CHAP_MODELS), VN_RELGR_TRANSFO, VN_ATTR_MODEL_TRANSLATION,
                   VN_ATTR_MODEL_TRANSLATION);
    check(10, 20);
}

// The plotted keys place the model while they last, and its path before and afterwards.
TEST_F(Plots, APlottedModelIsKeyedByWhatPlacesItAtEachFrame)
{
    __VN_Model *model = shown("model");
    vn_itemFollowPath(model, VN_GRAF_MODEL, splinePath(VN_SPLINETYPE_CARDINAL, threeSteps), 1, 50,
                      /*newTiming=*/true);
    selectOnly(nodeOf(model));
    ASSERT_TRUE(vn_plotFrames(VN_PLOT_TRANSLATION, 10, 20));

    const VN_Vector pose = {3, 4, 5};
    // Frame 15 lies within the plotted keys, where saving changes a translation key. At frame 30
    // the path places the model, so the pose must be saved there.
    for (const int frame : {15, 30}) {
        VN_frameCurrent = frame;
        at(float(frame));
        // The model has no father, so its local and world positions are the same and both are set.
        model->trans = model->gtrs = pose;
        VN_savekeyObjectAll(model);
        // Going to frame 1 and back discards the pose set by hand. What is compared comes from the
        // saved keys.
        at(1);
        at(float(frame));
        EXPECT_LT(apart(model->trans, pose), 0.01f) << "frame " << frame;
    }
    const fcurve *x = VN_edFindFcv(vn_elementOf(model), VN_RELGR_TRANSFO, VN_ATTR_MODEL_TRANSLATION);
    EXPECT_EQ(11, x->nbKeys) << "the key at frame 30 is one of the path";
}

TEST_F(Plots, RotationsArePlottedInDegreesAlsoOfHiddenModels)
{
    for (const auto display : {VN_SHOW_VISIBLE, VN_SHOW_HIDDEN}) {
        __VN_Model *model = shown("model");
        // The curve is in degrees and rises by 10 per frame, so the plot must find 20, 30 and 40
        // at frames 3, 4 and 5. Values in radians would be far smaller.
        fcurve *turn = VN_fcurveAllocate(VN_FCV_MODEL_ROTATION_Y, model);
        VN_fcurveAddKey(turn, vn_newFrameKey(/*frame=*/1, 0, VN_INTERP_LINEAR));
        VN_fcurveAddKey(turn, vn_newFrameKey(11, 100, VN_INTERP_LINEAR));
        VN_edFcvAdd(turn, vn_elementOf(model), chapter(VN_CHAP_MODELS), vn_elementOf(model)->index);
        selectOnly(nodeOf(model));
        nodeOf(model)->display = display;
        ASSERT_TRUE(vn_plotFrames(VN_PLOT_ROTATION, 3, 5));
        // The keys at 1 and 11 lie outside the plotted range and must survive.
        EXPECT_EQ((Numbers{1, 3, 4, 5, 11}), frames(turn));
        EXPECT_EQ((Numbers{0, 20, 30, 40, 100}), percents(turn));
    }
}

TEST_F(Plots, SpeedsAreThoseOfTheMotion)
{
    __VN_Model *ball = shown("ball");
    animate(ball, VN_FCV_MODEL_TRANSLATION_X, {{0, 0}, {2, 20}});
    selectOnly(nodeOf(ball));
    ASSERT_TRUE(vn_plotFrames(VN_PLOT_VELOCITY, 5, 20));
    const fcurve *speed = VN_edFindFcv(vn_elementOf(ball), VN_RELGR_TRANSFO, VN_ATTR_LINEAR_VELOCITY);
    ASSERT_TRUE(speed);
    // The ball covers 20 units in two seconds, so the speed is 10 per second, not per frame. The
    // ninth key is at frame 13, well inside the movement.
    EXPECT_NEAR(10, speed->keys[8].value, 0.01f);
}

TEST_F(Plots, ShapesAndCopiesAreMadeInSteps)
{
    __VN_Model *model = splinePath(VN_SPLINETYPE_LINEAR, threeSteps);
    fcurve *turn = VN_fcurveAllocate(VN_FCV_MODEL_ROTATION_Y, model);
    VN_fcurveAddKey(turn, vn_newFrameKey(/*frame=*/1, 0, VN_INTERP_LINEAR));
    VN_fcurveAddKey(turn, vn_newFrameKey(11, 100, VN_INTERP_LINEAR));
    VN_edFcvAdd(turn, vn_elementOf(model), chapter(VN_CHAP_MODELS), vn_elementOf(model)->index);
    // With a step, the frames go on while they don't pass the end: from 1 to 10 by 4 gives 1, 5
    // and 9, as 13 is too late. A step of 0 leaves it to the number of copies, here four at the
    // same frame.
    const struct {
        float start, end, step;
        int copies;
        Numbers frames;
    } cases[] = {{1, 9, 2, 0, {1, 3, 5, 7, 9}}, {1, 10, 4, 0, {1, 5, 9}}, {5, 5, 0, 4, {5, 5, 5, 5}}};
    // These settings are global, so the former ones are kept and put back at the end for the tests
    // that follow.
    const VN_DuplicSettings former = VN_glbDuplic;
    for (const auto &[start, end, step, copies, frames] : cases) {
        selectOnly(nodeOf(model));
        EXPECT_TRUE(vn_plotShapes(start, end, step, copies));
        const fcurve *shapes =
            VN_edFindFcv(VN_edGetElemFromShape(model, nullptr), VN_RELGR_PARAM, VN_ATTR_SHAPE_INTERPOLATION);
        ASSERT_NE(nullptr, shapes);
        Numbers once = frames; // a later shape replaces one at the same frame
        once.erase(std::unique(once.begin(), once.end()), once.end());
        EXPECT_EQ(once, this->frames(shapes));
        // Leaves only the first shape, so that the next case doesn't count the shapes of this one.
        while (model->nbdef > 1)
            VN_shapeRemoveKey(model, /*shape=*/1);

        // The model turns by 10 degrees per frame, which shows when each copy was made.
        VN_glbDuplic.connectionTo = VN_COPIES_AT_ROOT;
        VN_glbDuplic.startFrame = start;
        VN_glbDuplic.endFrame = end;
        VN_glbDuplic.nbCopies = copies;
        // New copies are put at the front of the list, so those from the first node up to this one
        // are the new ones.
        const __VN_GrafNode *before = list->first;
        VN_duplicateFromAnim(step, /*instance=*/0);
        Numbers madeAt;
        for (const __VN_GrafNode *node = list->first; node && node != before; node = node->next) {
            const __VN_Model *copy = vn_modelOf(node);
            // The newest copy comes first in the list, so inserting at the front restores the
            // order in which they were made. The angle is in radians: 80 degrees times 18 / pi is
            // 8, plus 1 gives frame 9.
            madeAt.insert(madeAt.begin(), int(std::lround(copy->vrot.y * 18 / M_PI)) + 1);
        }
        EXPECT_EQ(frames, madeAt);
        EXPECT_EQ(1, VN_frameCurrent);
        EXPECT_NEAR(model->vrot.y, 0, 1e-4) << "it is back where it was";
    }
    VN_glbDuplic = former;
}

TEST_F(Plots, ShapesAreSpreadAsTheDialogSays)
{
    using enum dialogs::duplicate_from_animation::Item;
    __VN_Model *model = splinePath(VN_SPLINETYPE_LINEAR, threeSteps);
    for (const bool byStep : {false, true}) {
        selectOnly(nodeOf(model));
        PresentUser user;
        user.dialogs = {{DialogUser::typed(START, "5"),
                         DialogUser::typed(END, "13"),
                         {byStep ? BY_STEP : BY_NUMBER},
                         DialogUser::typed(byStep ? STEP : COPIES, byStep ? "2" : "3"),
                         {OK}}};
        EXPECT_EQ(1, VN_scenePlotShapeFromAnim());
        const fcurve *shapes =
            VN_edFindFcv(VN_edGetElemFromShape(model, nullptr), VN_RELGR_PARAM, VN_ATTR_SHAPE_INTERPOLATION);
        ASSERT_NE(nullptr, shapes);
        // From 5 to 13, a step of 2 gives five shapes. Three copies are spread over both ends, (13
        // - 5) / (3 - 1) = 4 frames apart.
        EXPECT_EQ(byStep ? (Numbers{5, 7, 9, 11, 13}) : (Numbers{5, 9, 13}), frames(shapes));
        while (model->nbdef > 1)
            VN_shapeRemoveKey(model, /*shape=*/1);
    }
}

// Shapes are plotted to replace deformations, also those of a father and former shapes.
TEST_F(Plots, ShapesShowWhatTheyReplace)
{
    __VN_Model *father = shown("father"), *son = shown("son", father);
    VN_modelAddDefinition(son, VN_MODELTYPE_MESH, VN_meshCube({1, 1, 1}, {0, 0, 0}));
    const VN_Vector size = {2, 1, 1}, turn = {}, position = {30, 0, 0};
    // The father is stretched and moved, so a deformation plotted in the wrong space would show up
    // in the world positions.
    VN_modelSetState(father, &size, &turn, &position);
    ASSERT_EQ(1, vn_shapeInsertKey(son, VN_frameToSec(1)));
    // One vertex is moved between the two keys, so the shapes at frames 1 and 11 differ.
    static_cast<VN_Mesh *>(son->data[0])->vertices[0].position.y = 10;
    ASSERT_EQ(2, vn_shapeInsertKey(son, VN_frameToSec(11)));

    const int cells[3] = {1, 1, 1};
    const VN_LatInterp kinds[3] = {};
    VN_Lattice *lattice = vn_latticeAround(father, /*branch=*/true, cells, kinds);
    // One cell along each axis has 2 * 2 * 2 = 8 points, so this loop shifts the whole lattice and
    // all that is inside it.
    for (int i = 0; i < 8; ++i)
        lattice->points[i].z += 5;
    vn_modelPutIntoLattice(father, /*branch=*/true, lattice);
    // Evaluates the scene at the frame and returns the first vertex as deformed, taken to world
    // space by the matrix of latdep. It can so be compared before and after the lattice is
    // removed.
    const auto corner = [son](int frame) {
        VN_sceneUpdate(VN_frameToSec(frame));
        VN_Vector point = static_cast<VN_Mesh *>(son->definition)->vertices[0].position;
        VN_vectorMultiplyMatrix(&point, son->latdep->gmat, &point, 1);
        return point;
    };
    std::vector<VN_Vector> former;
    for (const int frame : {1, 6, 11})
        former.push_back(corner(frame));
    // Makes sure that the vertex really moves; otherwise the comparison at the end would prove
    // little.
    ASSERT_GT(apart(former[0], former[2]), 5);

    selectOnly(nodeOf(son));
    // From 1 to 11 by 5 gives shapes at 1, 6 and 11, the frames recorded above. Frame 6 lies
    // halfway between the two former keys.
    EXPECT_TRUE(vn_plotShapes(1, 11, 5, 0));
    // The plotted shapes already contain the lattice's effect. It is removed only after the plot,
    // and the vertex must stay where it was.
    VN_modelRemoveLattice(father, /*branch=*/1, /*updateDependents=*/1);
    for (int i = 0; i < 3; ++i)
        EXPECT_LT(apart(corner(1 + 5 * i), former[size_t(i)]), 0.001f) << i;
}

// A new path eases in and out, so copies are closer together at its ends. A message tells the user how to get even
// copies.
TEST_F(Plots, CopiesAlongAPathAreEvenOnceItsCurveIsLinear)
{
    __VN_Model *path = splinePath(VN_SPLINETYPE_LINEAR, {{0, 0, 0}, {30, 0, 0}}), *ball = shown("ball");
    ASSERT_TRUE(vn_itemFollowPath(ball, VN_GRAF_MODEL, path, 1, 31, /*newTiming=*/true));
    const VN_DuplicSettings former = VN_glbDuplic;
    // No number of copies is given, so the step of 10 decides: frames 1, 11, 21 and 31 make four
    // copies.
    VN_glbDuplic.connectionTo = VN_glbDuplic.transfoAnim = VN_glbDuplic.nbCopies = 0;
    VN_glbDuplic.startFrame = 1;
    VN_glbDuplic.endFrame = 31;
    for (const bool isLinear : {false, true}) {
        if (isLinear)
            VN_fcurveSetInterp(curveOf(ball, VN_GRAF_MODEL), VN_INTERP_LINEAR);
        selectOnly(nodeOf(ball));
        const __VN_GrafNode *before = list->first;
        testing::internal::CaptureStderr();
        VN_duplicateFromAnim(10, /*instance=*/0);
        const std::string told = testing::internal::GetCapturedStderr();
        // The hint is due only while the timing curve still eases in and out.
        EXPECT_EQ(!isLinear, told.find("For even copies") != std::string::npos) << told;
        std::vector<float> positions;
        for (const __VN_GrafNode *node = list->first; node && node != before; node = node->next)
            positions.insert(positions.begin(), vn_modelOf(node)->trans.x);
        ASSERT_EQ(4u, positions.size());
        EXPECT_NEAR(0, positions[0], 1e-3f);
        EXPECT_NEAR(30, positions[3], 1e-3f);
        // The path is 30 long and takes 30 frames, so at even speed the second copy, made at frame
        // 11, stands at x = 10. With easing it must not.
        EXPECT_EQ(isLinear, std::abs(positions[1] - 10) < 0.01f) << positions[1];
    }
    VN_glbDuplic = former;
}

// Their common father has no prefix, so the copies lose theirs and would have equal names.
TEST_F(Plots, CopiesOfModelsWithAPrefixGetNumbers)
{
    __VN_Model *model = shown("ball");
    VN_elemdictPropagatePrfxAndShare(dict, chapter(VN_CHAP_MODELS), vn_elementOf(model)->index, "shot",
                                     /*shared=*/0);
    selectOnly(nodeOf(model));
    const VN_DuplicSettings former = VN_glbDuplic;
    VN_glbDuplic.connectionTo = VN_COPIES_BELOW_NEW_PARENT;
    VN_glbDuplic.startFrame = VN_glbDuplic.nbCopies = 0;
    // Frames 0 to 2000 by a step of 1 make 2001 copies, many enough to need numbers of up to four
    // digits.
    VN_glbDuplic.endFrame = 2000;
    VN_duplicateFromAnim(/*step=*/1, /*instance=*/0);
    VN_glbDuplic = former;

    // A set drops equal names, so its size reaches 2001 + 2 only if no two models share one.
    std::set<std::string> names;
    for (int i = 0; i < dict->chapters[chapter(VN_CHAP_MODELS)].nbElems; ++i)
        names.insert(elem(VN_CHAP_MODELS, i)->listNode->fullName);
    EXPECT_EQ(names.size(), 2003u); // with the source and the father
    EXPECT_TRUE(names.contains("ball1.1-0") && names.contains("ball1_1.1-0") &&
                names.contains("ball1_2000.1-0"));
}

TEST_F(Plots, StretchedModelsWithoutSpeedAreAskedAboutOnce)
{
    __VN_Model *first = shown("first"), *second = shown("second");
    PresentUser user;
    // Runs the check with one prepared answer and returns how many questions came up. Plotting
    // goes on if nothing was asked or the answer was 0; an answer of 1 stops it.
    const auto asked = [&](int answer) {
        user.answers = {answer};
        user.asked.clear();
        const int goesOn = VN_warningIfPlottingRequired(dict);
        EXPECT_EQ(user.asked.empty() || answer == 0, goesOn != 0);
        return user.asked.size();
    };
    EXPECT_EQ(0, asked(0));
    for (__VN_Model *model : {first, second})
        relate(model, model, VN_REL_QUICK_STRETCH);
    // Both models are stretched and lack a speed curve, but a single question must cover them.
    EXPECT_EQ(1, asked(0));
    EXPECT_EQ(1, asked(1));
    for (__VN_Model *model : {first, second}) {
        fcurve *fcv = VN_fcurveAllocate(VN_relGetFcvType(VN_ATTR_LINEAR_VELOCITY), model);
        VN_edFcvAdd(fcv, vn_elementOf(model), chapter(VN_CHAP_MODELS), vn_elementOf(model)->index);
        // After the first model has its curve, the second still lacks one and the question comes
        // again. Once both have theirs it stops, even though the curves have no keys.
        EXPECT_EQ(model == first, asked(1) != 0);
    }
}
