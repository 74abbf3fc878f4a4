// Objects that follow paths: their timing, their keys, and how they react to changes of the path

#include <map>
#include <random>

#include "core/anim/path/path_item.h"
#include "core/anim/savekey.h"
#include "core/anim/savekey/keying.h"
#include "core/database/settings.h"
#include "core/deform/fitting.h"
#include "core/deform/lattice.h"
#include "core/geometry/primitive.h"
#include "core/kinematics/constraint.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/matter/light_types.h"
#include "core/model/transform.h"
#include "core/system/manipulation.h"
#include "core/system/matrix.h"
#include "core/system/scaling_method.h"
#include "dialogs/path_timing.h"
#include "dialogs/symmetry_plane.h"
#include "editor/geometry/model_command.h"
#include "editor/motion/paths.h"
#include "tests/editor/anim/path_scene.h"
#include "tests/editor/dialog_user.h"

// --- Following a path

TEST_F(Paths, CarryItemsOfAllKindsFromEndToEnd)
{
    light *lamp = VN_newLight(VN_LIGHT_POINT), *spot = VN_newLight(VN_LIGHT_SPOT);
    __VN_Model *father = shown("father"), *son = shown("son", father), *root = shown("root");
    // The father stands 100 above the path. The son is compared in world space, so it reaches the
    // path only if the height of its father is taken out of its own translation.
    father->trans = {0, 100, 0};
    VN_Camera *camera = VN_procData->camera;

    // Camera and spot appear twice, because their position and their interest can each be on a
    // path. Each row names the vector that has to move, so the loop needs no cases for the kinds
    // of items.
    const struct {
        void *item;
        VN_GrafType type;
        const VN_Vector *position;
    } cases[] = {
        {root, VN_GRAF_MODEL, &root->gtrs},
        {son, VN_GRAF_SUBMODEL, &son->gtrs},
        {camera, VN_GRAF_CAMERA, &camera->position},
        {camera, VN_GRAF_CAMERA_INTEREST, &camera->interest},
        {lamp, VN_GRAF_POINT, &lamp->position},
        {spot, VN_GRAF_SPOT, &spot->position},
        {spot, VN_GRAF_SPOT_INTEREST, &spot->interest},
    };
    // The items aren't taken off the spline before the NURBS round. This also shows that an item
    // which already follows a path can be put on another one.
    for (const bool nurbs : {false, true})
        for (const auto &[item, type, position] : cases) {
            SCOPED_TRACE(std::to_string(type) + (nurbs ? " on a NURBS curve" : ""));
            __VN_Model *path = nurbs ? nurbsPath(threeSteps) : splinePath(VN_SPLINETYPE_LINEAR, threeSteps);
            ASSERT_TRUE(vn_itemFollowPath(item, type, path, 11, 41, /*newTiming=*/true));
            EXPECT_EQ(vn_elementOf(path), VN_findElementPath(elemOfItem(item, type), type));
            EXPECT_EQ(path, vn_findPathSplineOwner(curveOf(item, type)));

            // Outside its timing an item waits at the nearer end: at frame 5, before the start at
            // 11, it is at x = 0, and at frame 60, after the end at 41, at x = 30.
            for (const auto &[frame, x] : {std::pair{5.0f, 0.0f}, {11, 0}, {41, 30}, {60, 30}}) {
                at(frame);
                EXPECT_LT(apart(*position, {x, 0, 0}), 0.01f) << "frame " << frame;
            }
            // Half of the time is half of the way: (26 - 11) / (41 - 11) = 0.5, and 0.5 of the
            // length 30 is x = 15.
            at(26);
            EXPECT_LT(apart(*position, {15, 0, 0}), 0.1f);
        }
}

TEST_F(Paths, TakeNewTimes)
{
    __VN_Model *model = shown("model"), *path = splinePath(VN_SPLINETYPE_LINEAR, threeSteps);
    EXPECT_FALSE(vn_itemFollowPath(model, VN_GRAF_MODEL, nullptr, 1, 9, /*newTiming=*/true)) << "no path yet";
    EXPECT_FALSE(vn_itemFollowPath(model, VN_GRAF_MODEL, path, 7, 7, /*newTiming=*/true))
        << "both ends at once";
    // The item has no path keys yet, so it gets a first pair at 10 and 30 although no new timing
    // is asked for.
    ASSERT_TRUE(vn_itemFollowPath(model, VN_GRAF_MODEL, path, 10, 30, /*newTiming=*/false));

    fcurve *fcv = curveOf(model, VN_GRAF_MODEL);
    VN_fcurveAddKey(fcv, vn_newFrameKey(20, 80, VN_INTERP_LINEAR));
    // Without a path the present one stays. Without new timing the keys are stretched and keep
    // their values: the key at 20 is halfway between 10 and 30, so it goes to 1 + 0.5 * 60 = 31
    // and stays at 80 percent.
    ASSERT_TRUE(vn_itemFollowPath(model, VN_GRAF_MODEL, nullptr, 1, 61, /*newTiming=*/false));
    EXPECT_EQ((Numbers{1, 31, 61}), frames(fcv));
    EXPECT_EQ((Numbers{0, 80, 100}), percents(fcv));

    // New timing drops the keys in between. What is left is 0 percent at the first frame and 100
    // percent at the last one, even if these are neighbours.
    ASSERT_TRUE(vn_itemFollowPath(model, VN_GRAF_MODEL, nullptr, 5, 6, /*newTiming=*/true));
    EXPECT_EQ((Numbers{5, 6}), frames(fcv));
    EXPECT_EQ((Numbers{0, 100}), percents(fcv));

    using enum dialogs::path_timing::Item;
    PresentUser user;
    // The scripted user types both ends and confirms. As putOn is 0 and no path is given, the
    // dialog changes the timing of the path that the model is already on.
    user.dialogs = {{DialogUser::typed(START, "7"), DialogUser::typed(END, "23"), {OK}}};
    vn_itemSetPathTiming(model, VN_GRAF_MODEL, nullptr, /*putOn=*/0);
    EXPECT_EQ((Numbers{7, 23}), frames(fcv));
}

TEST_F(Paths, TakeTheirPlaceWhereATrajectoryWas)
{
    __VN_Model *model = shown("model"), *path = splinePath(VN_SPLINETYPE_LINEAR, threeSteps);
    animate(model, VN_FCV_MODEL_TRANSLATION_Y, {{0, 0}, {1, 30}});
    // The model gets a path made from its own keys first. The new path must then take the place of
    // an existing one, not of a free position, which is why a question has to be answered below.
    ASSERT_NE(nullptr, vn_explPosFcvConvertToExplPath(model));
    using enum dialogs::path_timing::Item;
    PresentUser user;
    user.answers = {0}; // put on the path anyway
    user.dialogs = {{DialogUser::typed(START, "11"), DialogUser::typed(END, "41"), {OK}}};
    vn_itemSetPathTiming(model, VN_GRAF_MODEL, path, /*putOn=*/1);
    int first, last;
    // Once the model is on the new path, the check has to find nothing in the way. The two frame
    // numbers are needed for the call but aren't looked at.
    EXPECT_EQ(0, vn_checkTrajectoryAndTime(vn_elementOf(model), &first, &last));
    at(26);
    EXPECT_LT(apart(model->gtrs, {15, 0, 0}), 0.1f);
}

// The foot can't stay in its former place, which is too far from the path, so it moves along with the chain.
TEST_F(Paths, TakeHeldChainsAlongAsTheyAre)
{
    __VN_Model *body = shown("body"), *hips = shown("hips", body), *root = VN_chainCreate({}, {}),
               *knee = VN_chainAddJoint(root, /*is3D=*/0, VN_BONE_BY_ANGLES, {}, 4, VN_IKCNS_UP_VECTOR),
               *foot = VN_chainAddJoint(knee, /*is3D=*/0, VN_BONE_BY_ANGLES, {0, 0, 1}, 4, VN_IKCNS_NONE);
    // The chain hangs two levels below the body that gets the path. The hold on the foot must
    // therefore be found through the hips, not just among direct sons.
    VN_modelCreateParent(nodeOf(hips), nodeOf(root), VN_KEEP_SELECTION);
    at(11);
    const VN_Vector former = foot->gtrs;
    // The path begins 50 away from the chain but is only 1 long. The jump to it is far beyond the
    // reach of the foot, while the way along it is short enough for the chain to bend.
    const std::vector<VN_Vector> line = {{50, 0, 0}, {51, 0, 0}};
    vn_itemFollowPath(body, VN_GRAF_MODEL, splinePath(VN_SPLINETYPE_LINEAR, line), 11, 21,
                      /*newTiming=*/true);
    for (const auto &[frame, x] : {std::pair{11.0f, 50.0f}, {21, 51}, {16, 50.5f}}) {
        at(frame);
        EXPECT_LT(apart(root->gtrs, {x, 0, 0}), 0.01f);
        // The foot is carried by 50 once, when the body is put on the path, and is then held
        // there. At frame 21 the root has gone on to 51, but the foot is still expected at 50 from
        // its former place.
        EXPECT_LT(apart(foot->gtrs, former + VN_Vector{50, 0, 0}), 0.01f) << "frame " << frame;
    }
}

TEST_F(Paths, TellWhatIsInTheWay)
{
    __VN_Model *path = splinePath(VN_SPLINETYPE_LINEAR, threeSteps), *free = shown("free"),
               *moved = shown("moved");
    animate(moved, VN_FCV_MODEL_TRANSLATION_Z);
    // Three different obstacles: a type that can't follow, an item without a path whose timing is
    // to be changed, and a model that has a curve for its translation. The last one would have two
    // sources for one position.
    const struct {
        void *item;
        VN_GrafType type;
        int putOn;
        const char *reason;
    } cases[] = {{path, VN_GRAF_MATERIAL, 1, "The selected item cannot be assigned to a path."},
                 {free, VN_GRAF_MODEL, 0, "No path translation exists for the selected item."},
                 {moved, VN_GRAF_MODEL, 1, "The selected item already has explicit translation"}};
    for (const auto &[item, type, putOn, reason] : cases) {
        // No user is present in this test, so the reason is looked for in the error output.
        // Capturing starts anew for each case, so that a message of an earlier one can't satisfy a
        // later one.
        testing::internal::CaptureStderr();
        vn_itemSetPathTiming(item, type, path, putOn);
        EXPECT_NE(std::string::npos, testing::internal::GetCapturedStderr().find(reason)) << reason;
    }
    // A refusal must come before anything is linked. None of the three attempts may leave a
    // relation at the path.
    EXPECT_EQ("", relations(vn_elementOf(path), false));
}

TEST_F(Paths, LetGoOfAllWhenTheyAreDeleted)
{
    __VN_Model *a = shown("a"), *b = shown("b"), *other = shown("other");
    for (__VN_Model *path : {splinePath(VN_SPLINETYPE_LINEAR, threeSteps), nurbsPath(threeSteps)}) {
        // A second path with a follower of its own shows the limits of the deletion: what follows
        // another path must keep both its link and its curve.
        __VN_Model *kept = splinePath(VN_SPLINETYPE_LINEAR, threeSteps);
        vn_itemFollowPath(a, VN_GRAF_MODEL, path, 1, 9, /*newTiming=*/true);
        vn_itemFollowPath(b, VN_GRAF_MODEL, path, 1, 9, /*newTiming=*/true);
        vn_itemFollowPath(VN_procData->camera, VN_GRAF_CAMERA_INTEREST, path, 1, 9, /*newTiming=*/true);
        vn_itemFollowPath(other, VN_GRAF_MODEL, kept, 1, 9, /*newTiming=*/true);

        // The deletion has to undo two things for each follower, the pointer to the path and the
        // curve of percentages. The second round puts the same items on a NURBS curve, which needs
        // them to be really free again.
        VN_pathDelete(path);
        for (__VN_Model *model : {a, b}) {
            EXPECT_EQ(nullptr, model->path);
            EXPECT_EQ(nullptr, curveOf(model, VN_GRAF_MODEL));
        }
        EXPECT_EQ(nullptr, VN_procData->camera->interestPath);
        EXPECT_EQ("", relations(vn_elementOf(path), false));
        EXPECT_EQ(kept, other->path);
        EXPECT_NE(nullptr, curveOf(other, VN_GRAF_MODEL));
    }
}

// --- Mirrored paths

// At each frame the mirrored model must be where a mirror shows the original, for each plane and each kind of
// animation.
TEST_F(Paths, AMirrorImageMovesBehindThePlane)
{
    using enum dialogs::symmetry_plane::Item;
    // This setting is global, so its former value is kept here and put back at the end of the
    // test. It is on because the image has to get the animation as well as the shape.
    const int32_t former = std::exchange(VN_glbDuplic.transfoAnim, 1);
    // The father scales by 2 on each axis, and the scaling keys of the model are also the same for
    // all three axes. Uneven sizes above a turned part would add shear to its matrix, which is not
    // what this test is about.
    const VN_Vector size = {2, 2, 2}, turn = {0.3f, 1, -0.5f}, position = {4, 5, 6}, none = {};
    const struct {
        const char *why;
        int item; // of the dialog
        VN_Vector normal;
        bool isTurned, isOnPath;
    } cases[] = {{"z", PLANES, {0, 0, 1}, false, false},
                 {"y", XZ_PLANE, {0, 1, 0}, false, false},
                 {"x", YZ_PLANE, {1, 0, 0}, false, false},
                 {"a turned father", YZ_PLANE, {1, 0, 0}, true, false},
                 {"a slanted plane", EQUATION, {1, 2, -1}, false, false},
                 {"a path", YZ_PLANE, {1, 0, 0}, true, true}};
    for (const auto &test : cases) {
        SCOPED_TRACE(test.why);
        __VN_Model *father = shown("father"), *model = shown("model", father), *son = shown("son", model);
        VN_modelSetState(father, &size, test.isTurned ? &turn : &none, &position);
        animate(model, VN_FCV_MODEL_ROTATION_X, {{0, 20}, {1, 80}});
        animate(model, VN_FCV_MODEL_ROTATION_Y, {{0, -10}, {2, 50}});
        // The types of the curves for x, y and z follow each other, so the axis can be added to
        // the first one.
        for (int axis = 0; axis < 3; ++axis)
            animate(model, VN_FCV_MODEL_SCALING_X + axis, {{0, 1}, {2, 2}});
        animate(son, VN_FCV_MODEL_ROTATION_Y, {{0, 0}, {2, 90}});
        animate(son, VN_FCV_MODEL_TRANSLATION_Z, {{0, 1}, {1, 3}});
        // Either a path or translation keys, not both: explicit translation is in the way of a
        // path, as TellWhatIsInTheWay shows.
        if (test.isOnPath)
            vn_itemFollowPath(model, VN_GRAF_SUBMODEL, splinePath(VN_SPLINETYPE_LINEAR, threeSteps), 1, 61,
                              /*newTiming=*/true);
        else
            animate(model, VN_FCV_MODEL_TRANSLATION_X, {{0, 1}, {2, 9}});
        at(1);

        selectOnly(nodeOf(model, VN_GRAF_SUBMODEL));
        nodeOf(model, VN_GRAF_SUBMODEL)->selected = VN_SELECTED_HEAD;
        DialogUser user;
        user.begin();
        // The script for the slanted plane: choose the equation, type the three parts of the
        // normal, confirm. The other planes are chosen by one item and need no numbers, so their
        // script is replaced by a shorter one below.
        user.dialogs = {{{test.item},
                         DialogUser::typed(FIRST_NUMBER, std::to_string(test.normal.x)),
                         DialogUser::typed(SECOND_NUMBER, std::to_string(test.normal.y)),
                         DialogUser::typed(THIRD_NUMBER, std::to_string(test.normal.z)),
                         {OK}}};
        if (test.item != EQUATION)
            user.dialogs[0] = {{test.item}, {OK}};
        ASSERT_EQ(1, vn_symmetrySelection());
        user.end();
        // The image is found through the selection, which ends with it after the command. Its son
        // is needed too, since the comparison is made with a point of the son, where the movements
        // of all levels add up.
        const __VN_Model *image = vn_modelOf(list->lastSelected);
        ASSERT_TRUE(image && image != model && image->son);

        for (const float frame : {1.0f, 16.0f, 31.0f, 46.0f}) {
            at(frame);
            // The shape of the image is mirrored in its own z. The point that corresponds to (1,
            // 2, 3) of the original is thus (1, 2, -3) of the image, whichever plane was chosen,
            // and the matrices have to make up for the rest.
            VN_Vector seen = {1, 2, 3}, behind = {1, 2, -3};
            VN_vectorMultiplyMatrix(&seen, son->gmat, &seen, 1);
            VN_vectorMultiplyMatrix(&behind, image->son->gmat, &behind, 1);
            // Reflection in a plane through the origin. Dividing by the squared length lets the
            // normal have any length: with (1, 2, -1), whose square is 6, the point (6, 0, 0) goes
            // to (6, 0, 0) - (1, 2, -1) * (2 * 6 / 6) = (4, -4, 2).
            seen -= test.normal * (2 * dot(seen, test.normal) / dot(test.normal, test.normal));
            EXPECT_LT(apart(seen, behind), 0.01f) << "frame " << frame;
        }
    }
    VN_glbDuplic.transfoAnim = former;
}

// --- Path keys

TEST_F(Paths, KeysStandForPointsWhateverBecomesOfThePath)
{
    for (const VN_SplineType type : {VN_SPLINETYPE_LINEAR, VN_SPLINETYPE_BEZIER, VN_SPLINETYPE_CARDINAL}) {
        SCOPED_TRACE(VN_splName[type]);
        __VN_Model *model = shown("model"), *path = splinePath(type, threeSteps);
        auto *spline = static_cast<VN_Spline *>(path->definition);
        // A cardinal spline has one more key in front of its first point. Indices for the spline
        // are therefore one higher than the points that the path keys count from 0.
        const int first = type == VN_SPLINETYPE_CARDINAL; // the key of point 0
        vn_itemFollowPath(model, VN_GRAF_MODEL, path, 1, 31, /*newTiming=*/true);
        fcurve *fcv = curveOf(model, VN_GRAF_MODEL);
        // Two keys in between make four, one for each point. Their value of 50 is only a filler
        // that has to be replaced when the keys are tied to points.
        for (int frame : {11, 21})
            VN_fcurveAddKey(fcv, vn_newFrameKey(frame, 50, VN_INTERP_LINEAR));

        // Keys take the points in order, and each gets the share of the length at which its point
        // lies: 0, 10, 20 and 30 of 30, rounded to 0, 33, 67 and 100.
        ASSERT_EQ(1, vn_keySplineToFcurve(fcv, spline));
        EXPECT_EQ((Numbers{0, 1, 2, 3}), links(fcv));
        EXPECT_EQ((Numbers{0, 33, 67, 100}), percents(fcv));

        const VN_Vector before = {-30, 0, 0};
        // The new point is 30 in front of the start and doubles the length to 60. The old points
        // lie at 30, 40, 50 and 60 now, which gives 50, 67, 83 and 100 percent, and their numbers
        // rise by one. No key is made for the new point.
        VN_splineAddPoint(spline, first, &before);
        EXPECT_EQ((Numbers{1, 2, 3, 4}), links(fcv));
        EXPECT_EQ((Numbers{50, 67, 83, 100}), percents(fcv));

        // With five points, number p becomes 4 - p, and each percentage becomes 100 minus itself.
        // The times stay, so the model visits the same places in the same order as before.
        VN_splineInverse(spline);
        EXPECT_EQ((Numbers{3, 2, 1, 0}), links(fcv));
        EXPECT_EQ((Numbers{50, 33, 17, 0}), percents(fcv));

        // Point 2 is at x = 10 after the inversion, and the key at frame 11 stands for it. That
        // key is removed, while the key of point 3 now stands for point 2.
        VN_splineDeletePoint(spline, first + 2);
        EXPECT_EQ((Numbers{2, 1, 0}), links(fcv)) << "the key of a lost point goes";
        EXPECT_EQ((Numbers{1, 21, 31}), frames(fcv));

        // Once the keys are free they are mere percentages. The next inversion must leave their
        // values alone, so the model goes the other way from then on.
        vn_setModelAnimFcurveKeyType(model, VN_KEY_FREE, /*atTime=*/0, 0);
        EXPECT_EQ((Numbers{-1, -1, -1}), links(fcv));
        VN_splineInverse(spline);
        EXPECT_EQ((Numbers{50, 17, 0}), percents(fcv)) << "free keys stay";
    }
}

TEST_F(Paths, SurplusKeysStayFree)
{
    __VN_Model *model = shown("model");
    __VN_Model *path = splinePath(VN_SPLINETYPE_LINEAR, {{0, 0, 0}, {5, 0, 0}, {20, 0, 0}});
    vn_itemFollowPath(model, VN_GRAF_MODEL, path, 1, 5, /*newTiming=*/true);
    fcurve *fcv = curveOf(model, VN_GRAF_MODEL);
    // Five keys for three points, so two of them can't get one.
    for (int frame : {2, 3, 4})
        VN_fcurveAddKey(fcv, vn_newFrameKey(frame, 60, VN_INTERP_LINEAR));
    vn_setModelAnimFcurveKeyType(model, VN_KEY_PATH, /*atTime=*/0, 0);
    // The first keys take the points in order, but the last key takes the last point, so that the
    // end of the movement stays at the end of the path. The two keys before it remain free and
    // keep their 60 percent. Point 1 is at 5 of 20, which is 25 percent.
    EXPECT_EQ((Numbers{0, 1, -1, -1, 2}), links(fcv));
    EXPECT_EQ((Numbers{0, 25, 60, 60, 100}), percents(fcv));
}

TEST_F(Paths, KeysStandWhereControlPointsBendANurbsCurve)
{
    __VN_Model *model = shown("model"), *path = nurbsPath(threeSteps);
    auto *curve = static_cast<__VN_NurbsCrv *>(path->definition);
    vn_itemFollowPath(model, VN_GRAF_MODEL, path, 1, 4, /*newTiming=*/true);
    fcurve *fcv = curveOf(model, VN_GRAF_MODEL);
    for (int frame : {2, 3})
        VN_fcurveAddKey(fcv, vn_newFrameKey(frame, 60, VN_INTERP_LINEAR));
    vn_setModelAnimFcurveKeyType(model, VN_KEY_PATH, /*atTime=*/0, 0);
    EXPECT_EQ((Numbers{0, 33, 67, 100}), percents(fcv));

    // The new control point gets index 1, so the keys of points 1 to 3 move up to 2 to 4. The key
    // of point 0 isn't touched.
    VN_nurbsCrvAddPoint(curve, 1, 1, 5, 5, 0, 1);
    // The keys are brought up to date before their values are read. The lengths between the
    // control points would give 41 and 71 percent. The expected 40 and 72 are measured along the
    // curve itself, which is bent by these points but doesn't run through them.
    VN_nurbsCrvAnimUpdate(curve);
    EXPECT_EQ((Numbers{0, 2, 3, 4}), links(fcv));
    EXPECT_EQ((Numbers{0, 40, 72, 100}), percents(fcv));
    // Point 2 goes, and its key with it. The keys of points 3 and 4 are left and count as 2 and 3.
    VN_nurbsCrvDeletePoint(curve, 2);
    EXPECT_EQ((Numbers{0, 2, 3}), links(fcv));

    // With four points, p becomes 3 - p, so 0, 2, 3 turn into 3, 1, 0. No update is called here,
    // as the inversion itself has to carry the keys along.
    VN_modelInverse(path);
    EXPECT_EQ((Numbers{3, 1, 0}), links(fcv));
    EXPECT_EQ((Numbers{100, 36, 0}), percents(fcv)) << "at once, not with the next edit";
}

TEST_F(Paths, AllThatFollowKeepTheirPoints)
{
    __VN_Model *path = splinePath(VN_SPLINETYPE_LINEAR, threeSteps), *a = shown("a"), *b = shown("b");
    auto *spline = static_cast<VN_Spline *>(path->definition);
    // The camera shares the path but has free keys. It must come out of the edit with its old
    // percentages, while the two models get new ones.
    vn_itemFollowPath(VN_procData->camera, VN_GRAF_CAMERA, path, 1, 31,
                      /*newTiming=*/true); // without path keys
    for (__VN_Model *model : {a, b}) {
        vn_itemFollowPath(model, VN_GRAF_MODEL, path, 1, 31, /*newTiming=*/true);
        // Each model has two keys for four points, and these take the two ends, points 0 and 3.
        vn_setModelAnimFcurveKeyType(model, VN_KEY_PATH, /*atTime=*/0, 0);
    }
    const VN_Vector before = {-10, 0, 0};
    VN_splineAddPoint(spline, 0, &before);
    for (__VN_Model *model : {a, b}) {
        // The path grows from 30 to 40 at its start. The former point 0 is now point 1, at 10 of
        // 40, so the keys move to 25 percent and both models still start where they did.
        EXPECT_EQ((Numbers{1, 4}), links(curveOf(model, VN_GRAF_MODEL)));
        EXPECT_EQ((Numbers{25, 100}), percents(curveOf(model, VN_GRAF_MODEL)));
    }
    // The camera's first key stays at 0 percent, which is now the new point at x = -10.
    EXPECT_EQ((Numbers{0, 100}), percents(curveOf(VN_procData->camera, VN_GRAF_CAMERA)));
}

// --- Keys by position

// An object must be at its keyed position at the time of the key, whatever is keyed later, and in tiny scenes, too.
TEST_F(Paths, KeyedPositionsStay)
{
    // A fixed seed gives the same keys in each run, so a failure can be repeated.
    std::mt19937 random(7);
    const auto number = [&](int from, int to) {
        return std::uniform_int_distribution<int>(from, to)(random);
    };
    for (const VN_SplineType type : {VN_SPLINETYPE_LINEAR, VN_SPLINETYPE_BEZIER, VN_SPLINETYPE_CARDINAL})
        for (const int link : {0, 1})
            for (int round = 0; round < 5; ++round) {
                SCOPED_TRACE(std::string(VN_splName[type]) + (link ? " linked " : " ") +
                             std::to_string(round));
                // Odd rounds shrink the whole scene to a millionth. The tolerance below shrinks
                // with it, so a fixed threshold for distances inside the path code would show up
                // here.
                const float size = round % 2 ? 1e-6f : 1;
                __VN_Model *model = shown("model"), *path = VN_pathNew(type);
                auto *spline = static_cast<VN_Spline *>(path->definition);
                // The path is still empty, so there is no length to take a timing from. The curve
                // is made and entered by hand instead, and it fills up together with the path.
                vn_itemSetPath(model, VN_GRAF_MODEL, path);
                fcurve *fcv = VN_fcurveAllocate(VN_FCV_MODEL_PATH, model);
                VN_edFcvAdd(fcv, vn_elementOf(model), chapter(VN_CHAP_MODELS), vn_elementOf(model)->index);

                std::vector<std::pair<int, VN_Vector>> keyed;
                // Twelve keys go to nine possible frames, so at least three of them replace an
                // earlier key. The frames come in random order, so keys are added in front,
                // between and behind.
                for (int i = 0; i < 12; ++i) {
                    const int frame = number(1, 9) * 10;
                    // The number of the key is also its z, so no two positions of a round are
                    // equal and each key needs a place of its own.
                    VN_Vector position = {float(number(0, 90)), float(number(0, 90)), float(i)};
                    position = position * size;
                    // The call below is given a position but no time. It takes the time from the
                    // current frame, which has to be set first.
                    VN_frameCurrent = frame;
                    VN_pathAddKeyPct(spline, fcv, &position, link);

                    // A second key at a frame takes the place of the first, so the former position
                    // is no longer expected there. The count of keys at the end of the round
                    // checks the same rule.
                    std::erase_if(keyed, [=](const auto &key) { return key.first == frame; });
                    keyed.push_back({frame, position});
                    // All keys so far are checked after each new one. A new point changes the
                    // length and with it the percentage of each place, so old keys have to be
                    // converted, and a slip is reported at the key that caused it.
                    for (const auto &[time, keyedPosition] : keyed) {
                        at(float(time));
                        ASSERT_LT(apart(model->gtrs, keyedPosition), 0.05f * size)
                            << "frame " << time << " after key " << i << " at " << frame;
                    }
                }
                EXPECT_EQ(int(keyed.size()), fcv->nbKeys);
            }
}

// The same on a NURBS curve that goes through its points
TEST_F(Paths, KeyedPositionsStayOnStraightNurbs)
{
    const VN_Vector corners[] = {{0, 0, 0}, {30, 0, 0}, {30, 30, 0}, {0, 30, 0}};
    const struct {
        const char *what;
        int uniformity;
        bool isClosed;
    } cases[] = {{"open", VN_KNOTS_UNIFORM, false},
                 {"open, knots of lengths", VN_KNOTS_CHORD_LENGTH, false},
                 {"closed", VN_KNOTS_UNIFORM, true}};
    for (const auto &[what, uniformity, isClosed] : cases)
        for (const int link : {0, 1}) {
            SCOPED_TRACE(std::string(what) + (link ? ", linked" : ""));
            // The curve starts without points, since its order, whether it is closed, and the
            // spacing of its knots must be known when the points come in.
            __VN_Model *model = shown("model"), *path = nurbsPath({});
            __VN_NurbsCrv *curve = vn_pathNurbs(path);
            // Order 2 means straight lines from point to point. The curve then passes through each
            // control point, which is what allows exact positions at the keys.
            curve->dir.order = 2;
            curve->dir.closed = isClosed;
            curve->uniformity = uniformity;
            for (int i = 0; i < 4; ++i)
                VN_nurbsCrvAddPoint(curve, i, 0, corners[i].x, corners[i].y, corners[i].z, 1);
            vn_itemFollowPath(model, VN_GRAF_MODEL, path, 1, 41, /*newTiming=*/true);

            // A closed curve ends where it began, so 100 percent at frame 41 is corner 0 again. An
            // open one ends at corner 3.
            std::map<int, VN_Vector> positions = {{1, corners[0]}, {41, corners[isClosed ? 0 : 3]}};
            // Three positions lie beside the square and need new points. The last one is a corner
            // that the path already has. The frames aren't in order, so later keys fall between
            // earlier ones.
            for (const auto &[frame, position] : {std::pair{11, VN_Vector{20, -5, 0}},
                                                  {31, {9, 33, 1}},
                                                  {21, {35, 12, 0}},
                                                  {36, corners[3]}}) {
                // The frame must be evaluated before the model is moved. Done afterwards, it would
                // put the model back on the path, and the old position would be keyed.
                at(float(frame));
                VN_modelSetTranslation(model, &position, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
                VN_frameCurrent = frame;
                ASSERT_TRUE(vn_keyOnPath(model, VN_GRAF_MODEL, link));
                positions[frame] = position;
                for (const auto &[time, expected] : positions) {
                    at(float(time));
                    EXPECT_LT(apart(model->gtrs, expected), 0.01f)
                        << "frame " << time << " after the key of " << frame;
                }
            }
        }
}

// Far from the origin and at the end of a long path, each small step must get a point of its own. Without movement, no
// point is added.
TEST_F(Paths, SlowStepsAreKept)
{
    // Each case strains the precision of floats in another way. Near 10000 they are about 0.001
    // apart. On a path of 20000, the step from one float to the next near 100 percent is about
    // 0.0015 of length. Two cases have a shifted path, so that world and path coordinates differ,
    // and the last one is tiny.
    const struct {
        VN_Vector start, path; // of the model in world space, and of the path
        float distance;        // before the slow steps
    } cases[] = {{{10000, 0, 0}, {}, 0},
                 {{0, 0, 0}, {}, 20000},
                 {{3, 1, 2}, {-10000, 20, 0.5f}, 0},
                 {{10000, 1, 2}, {9999.7f, 1.1f, 0}, 0},
                 {{1e-5f, 0, 0}, {}, 0}};
    for (const auto &[start, position, distance] : cases)
        for (const VN_SplineType type : {VN_SPLINETYPE_LINEAR, VN_SPLINETYPE_CARDINAL}) {
            SCOPED_TRACE(std::to_string(start.x) + " " + std::to_string(position.x) + " " +
                         std::to_string(distance));
            // Only the tiny case gets tiny steps. The case with the long path also starts at x =
            // 0, which is why the distance is tested too.
            const float step = start.x < 1e-4f && distance == 0 ? 1e-6f : 0.09f;
            __VN_Model *model = shown("model"), *path = VN_pathNew(type);
            VN_modelSetTranslation(path, &position, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
            vn_itemSetPath(model, VN_GRAF_MODEL, path);
            std::vector<VN_Vector> keyed;
            // Puts the model at a place and keys it there. The list grows only after a successful
            // key, so it can be compared with the number of points.
            const auto key = [&](int frame, const VN_Vector &to) {
                VN_modelSetTranslation(model, &to, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
                VN_frameCurrent = frame;
                ASSERT_TRUE(vn_keyOnPath(model, VN_GRAF_MODEL, /*link=*/1));
                keyed.push_back(to);
            };
            // One far key at frame 1 puts a stretch of 20000 in front of the slow steps, so that
            // these all lie within the last bit of the path.
            if (distance > 0)
                key(1, start + VN_Vector{0, distance, 0});
            for (int i = 0; i < 10; ++i)
                key(10 + 5 * i, start + VN_Vector{0, 0, step * float(i)});
            const int points = vn_pathPoints(path);
            // If two steps were taken for the same place, there would be fewer points than keys.
            EXPECT_EQ(int(keyed.size()), points);
            // The far key is skipped if there is one, and the frame is counted from the first slow
            // step: with a distance, i = 1 belongs to frame 10 and i = 10 to frame 55.
            for (size_t i = distance > 0; i < keyed.size(); ++i) {
                at(float(10 + 5 * (int(i) - (distance > 0))));
                EXPECT_LT(apart(model->gtrs, keyed[i]),
                          std::max(0.2f * step, 2e-7f * std::fabs(start.x + position.x)))
                    << i;
            }

            at(55); // keyed again at the same position
            // Frame 55 is the last slow step. The model still stands there when the current frame
            // becomes 70, so the new key holds a pause and finds its point already there.
            VN_frameCurrent = 70;
            ASSERT_TRUE(vn_keyOnPath(model, VN_GRAF_MODEL, /*link=*/1));
            EXPECT_EQ(points, vn_pathPoints(path));
        }
}

// Curves that don't go through their points change near new ones. The user must be told.
TEST_F(Paths, OfHigherOrderMoveAtEarlierKeysWhenTheyGrow)
{
    for (const int order : {2, 3, 4}) {
        SCOPED_TRACE(order);
        __VN_Model *model = shown("model"), *path = nurbsPath({});
        __VN_NurbsCrv *curve = vn_pathNurbs(path);
        curve->dir.order = order;
        for (int i = 0; i < 5; ++i)
            VN_nurbsCrvAddPoint(curve, i, 0, 10 * i, 0, 0, 1);
        // The model reaches the end of the curve, x = 40, at frame 20. The key at 30 then makes
        // the path longer.
        vn_itemFollowPath(model, VN_GRAF_MODEL, path, 1, 20, /*newTiming=*/true);
        at(20);
        const VN_Vector former = model->gtrs, beyond = {50, 20, 0};
        at(30);
        VN_modelSetTranslation(model, &beyond, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
        VN_frameCurrent = 30;
        testing::internal::CaptureStderr();
        ASSERT_TRUE(vn_keyOnPath(model, VN_GRAF_MODEL, /*link=*/0));
        // For order 2 the message must be absent as well, because nothing moves there and a
        // warning would be wrong.
        EXPECT_EQ(order > 2, !testing::internal::GetCapturedStderr().empty());
        at(20);
        // The former end was touched by the curve. With a point behind it, it is an inner control
        // point, which from order 3 on merely pulls the curve towards it, so the model at frame 20
        // is off by more than 1.
        EXPECT_EQ(order > 2, apart(model->gtrs, former) > 1);
    }
}

// With a new key between others, the model must be where it was put, or the user must be told.
TEST_F(Paths, PassBesideNewPointsWithAWord)
{
    // A zigzag, so that a curve of higher order clearly differs from the lines between its points.
    const std::vector<VN_Vector> points = {{0, 0, 0}, {10, 5, 0}, {20, 0, 0}, {30, 5, 0}, {40, 0, 0}};
    const struct {
        const char *what;
        __VN_Model *path;
        int order;
        bool passesBeside;
    } cases[] = {{"straight lines", splinePath(VN_SPLINETYPE_LINEAR, points), 0, false},
                 {"cardinal", splinePath(VN_SPLINETYPE_CARDINAL, points), 0, false},
                 {"b-spline", splinePath(VN_SPLINETYPE_BSPLINE, points), 0, true},
                 {"straight NURBS", nurbsPath(points), 2, false},
                 {"NURBS of order 3", nurbsPath(points), 3, true}};
    for (const auto &[what, path, order, passesBeside] : cases) {
        SCOPED_TRACE(what);
        if (order) {
            __VN_NurbsCrv *curve = vn_pathNurbs(path);
            curve->dir.order = order;
            // The order is changed when the points are already there. The number of knots is the
            // number of points plus the order, so the knots must be made anew before the curve is
            // measured and its keys are updated.
            VN_knotsCrvReparametrization(curve);
            VN_nurbsCrvAnimUpdate(curve);
        }
        __VN_Model *model = shown("model");
        vn_itemFollowPath(model, VN_GRAF_MODEL, path, 1, 21, /*newTiming=*/true);
        // Frame 11 is the middle of 1 to 21 and thus the middle of the path. The model is then
        // lifted by 10, so the new point falls between others and not at an end.
        at(11);
        const VN_Vector aside = model->gtrs + VN_Vector{0, 10, 0};
        VN_modelSetTranslation(model, &aside, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
        VN_frameCurrent = 11;
        testing::internal::CaptureStderr();
        ASSERT_TRUE(vn_keyOnPath(model, VN_GRAF_MODEL, /*link=*/0));
        EXPECT_EQ(passesBeside,
                  testing::internal::GetCapturedStderr().find("only passes near") != std::string::npos);
        at(11);
        // The message and the real distance have to agree in both directions: a warning if the
        // model is off by more than 0.05, and silence if it isn't.
        EXPECT_EQ(passesBeside, apart(model->gtrs, aside) > 0.05f) << apart(model->gtrs, aside);
    }
}

// Far from the origin, with steps of a few hundredths, a model must move evenly between its keys.
TEST_F(Paths, SlowStepsFarAwayAreSmooth)
{
    // Even movement needs linear keys. The setting is global, so it is put back after the test.
    const int32_t interpolation = std::exchange(VN_glbAnim.fcvInterp, VN_INTERP_LINEAR);
    for (const VN_SplineType type : {VN_SPLINETYPE_LINEAR, VN_SPLINETYPE_CARDINAL})
        for (const VN_Vector &step : {VN_Vector{0, 0.03f, 0}, {0.03f, 0, 0}}) {
            SCOPED_TRACE(std::string(VN_splName[type]) + (step.x > 0 ? " along x" : " along y"));
            __VN_Model *model = shown("model");
            vn_itemSetPath(model, VN_GRAF_MODEL, VN_pathNew(type));
            const VN_Vector start = {10000, 0, 0};
            for (int i = 0; i < 5; ++i) {
                const VN_Vector to = start + step * float(i);
                VN_modelSetTranslation(model, &to, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
                VN_frameCurrent = 1 + 10 * i;
                ASSERT_TRUE(vn_keyOnPath(model, VN_GRAF_MODEL, /*link=*/0));
            }
            for (int frame = 1; frame <= 41; ++frame) {
                at(float(frame));
                // Keys are ten frames apart, so each frame is a tenth of a step: at frame 16 the
                // model should be 1.5 steps from the start, or 0.045. The tolerance of 0.003 is
                // the way of one frame.
                EXPECT_LT(apart(model->gtrs - start, step * (0.1f * float(frame - 1))), 0.003f) << frame;
            }
        }
    VN_glbAnim.fcvInterp = interpolation;
}

// If an object is keyed again at the same position, no point may be added, as that would bend the path around it.
TEST_F(Paths, KeysOfAPauseLeaveEachFrame)
{
    std::mt19937 random(3);
    const auto randomPosition = [&] {
        std::uniform_real_distribution<float> number(-60, 60);
        return VN_Vector{number(random), number(random), number(random)};
    };
    light *lamp = VN_newLight(VN_LIGHT_POINT);
    VN_Camera *camera = VN_procData->camera;
    const int32_t interpolation = VN_glbAnim.fcvInterp;
    const int before[] = {1, 11, 21, 31};
    for (int round = 0; round < 60; ++round) {
        // The interpolation changes every two rounds and the link of the keys every round, so four
        // rounds go through all four combinations.
        VN_glbAnim.fcvInterp = round % 4 < 2 ? VN_INTERP_PLATEAU : VN_INTERP_LINEAR;
        __VN_Model *father = shown("father"), *model = shown("model", father);
        // Father is stretched, turned and far away, and in each third round he has no turn about
        // y. Path and model have to agree below him whatever his matrix is.
        const VN_Vector size = {1.5f, 1, 2}, turn = {0.4f, round % 3 ? 1.0f : 0, 0}, far = randomPosition();
        VN_modelSetState(father, &size, &turn, &far);
        const struct {
            const char *what;
            void *record;
            VN_GrafType type;
            VN_Vector *position;
        } items[] = {{"model", model, VN_GRAF_MODEL, &model->trans},
                     {"camera", camera, VN_GRAF_CAMERA, &camera->position},
                     {"light", lamp, VN_GRAF_POINT, &lamp->position}};
        for (const auto &[what, record, type, position] : items) {
            SCOPED_TRACE(std::string(what) + " " + std::to_string(round));
            for (const int frame : before) {
                at(float(frame));
                // At frame 21 the position is left as the evaluation gave it, which is that of the
                // last key, at 11. This makes the pause.
                if (frame != 21) // it pauses at frame 21
                    *position = randomPosition();
                // The translation of the model is written directly, so its matrices must be
                // updated before the key is made. Camera and light have no such step here.
                if (type == VN_GRAF_MODEL)
                    VN_modelUpdateSonState(father, model, VN_WITH_SUBTREE);
                VN_frameCurrent = frame;
                ASSERT_TRUE(vn_keyOnPath(record, type, round % 2));
            }
            __VN_Model *path = *vn_pathSlot(record, type);
            // Nothing gave the item a path before, so the first key has made it. There are four
            // keys but three points, because frames 11 and 21 share one.
            EXPECT_EQ(3, vn_pathPoints(path));

            std::vector<VN_Vector> positions;
            for (int frame = 1; frame <= 50; ++frame) {
                at(float(frame));
                positions.push_back(*position);
            }
            // Three places where the item is already at one of its points: 41 lies behind the last
            // key, 16 within the pause, and 21 on an existing key. Two keys are new and one is
            // replaced, so 4 becomes 6 and the points stay 3.
            for (const int frame : {41, 16, 21}) {
                at(float(frame));
                VN_frameCurrent = frame;
                ASSERT_TRUE(vn_keyOnPath(record, type, round % 2));
            }
            EXPECT_EQ(3, vn_pathPoints(path));
            EXPECT_EQ(6, curveOf(record, type)->nbKeys);
            for (int frame = 1; frame <= 50; ++frame) {
                at(float(frame));
                // All frames are compared, not just those with keys. The new keys would otherwise
                // be able to change the speed between the old ones unnoticed.
                EXPECT_LT(apart(*position, positions[size_t(frame - 1)]), 0.001f) << "frame " << frame;
            }
            // Camera and light are used again in the next round and must start without a path.
            VN_pathDelete(path);
        }
    }
    VN_glbAnim.fcvInterp = interpolation;
}

// Each key must keep its position, also if several keys use the same point, and on closed paths.
TEST_F(Paths, KeysComeBackToAPlace)
{
    const VN_Vector a = {0, 0, 0}, b = {10, 0, 0}, c = {10, 10, 0}, d = {0, 10, 5};
    const struct {
        const char *what;
        VN_SplineType type;
        bool isClosed;
        std::vector<std::pair<int, VN_Vector>> keys;
    } cases[] = {
        {"away in between", VN_SPLINETYPE_CARDINAL, false, {{1, a}, {11, b}, {31, b}, {21, c}, {31, d}}},
        {"round straight lines", VN_SPLINETYPE_LINEAR, true, {{51, c}, {61, d}, {71, a}}},
        {"round a curve", VN_SPLINETYPE_CARDINAL, true, {{51, c}, {61, d}, {71, a}}}};
    for (const auto &[what, type, isClosed, keys] : cases) {
        SCOPED_TRACE(what);
        __VN_Model *model = shown("model"),
                   *path = isClosed ? splinePath(type, {a, b, c, d}) : VN_pathNew(type);
        if (isClosed) {
            // The path is closed before it is followed, so its timing covers the whole round. The
            // keys after frame 41 then visit points that it already has.
            vn_splineToggleClosed(vn_pathSpline(path));
            vn_itemFollowPath(model, VN_GRAF_MODEL, path, 1, 41, /*newTiming=*/true);
        } else {
            vn_itemSetPath(model, VN_GRAF_MODEL, path);
        }
        std::map<int, VN_Vector> positions;
        for (const auto &[frame, position] : keys) {
            at(float(frame));
            VN_modelSetTranslation(model, &position, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
            VN_frameCurrent = frame;
            ASSERT_TRUE(vn_keyOnPath(model, VN_GRAF_MODEL, /*link=*/0));
            // A later key at the same frame overwrites the former position, just as it replaces
            // the key itself.
            positions[frame] = position;
        }
        for (const auto &[frame, position] : positions) {
            at(float(frame));
            EXPECT_LT(apart(model->gtrs, position), 0.01f) << "frame " << frame;
        }
    }
}

// Two cars follow the same path. If one of them is keyed, the other must stay where it was in each frame. If the path
// changes its shape, it must still be on the path and at its keys.
TEST_F(Paths, KeysOfOneLeaveTheOthers)
{
    enum Change { NONE, AT_KEYS, ALL };
    // When the path grows or bends, the percentages of the other car must be converted. A message
    // is expected where its places can't be kept exactly, and only there may it be off by more
    // than 0.01.
    const struct {
        const char *what;
        VN_SplineType type;
        int frame;
        VN_Vector to; // x below -50: it isn't moved
        bool isToldOf;
    } cases[] = {{"beyond the end", VN_SPLINETYPE_LINEAR, 30, {90, 0, 0}, false},
                 {"beyond the end of a curve", VN_SPLINETYPE_CARDINAL, 30, {40, 0, 0}, true},
                 {"in front of the start", VN_SPLINETYPE_LINEAR, 1, {-20, 10, 0}, false},
                 {"on its way", VN_SPLINETYPE_CARDINAL, 15, {-99, 0, 0}, false},
                 {"beside the path", VN_SPLINETYPE_LINEAR, 15, {15, 0.5f, 0}, true}};
    for (const auto &[what, type, frame, to, isToldOf] : cases) {
        SCOPED_TRACE(what);
        __VN_Model *path = splinePath(type, threeSteps), *a = shown("a"), *b = shown("b");
        vn_itemFollowPath(a, VN_GRAF_MODEL, path, 5, 25, /*newTiming=*/true);
        vn_itemFollowPath(b, VN_GRAF_MODEL, path, 1, 50, /*newTiming=*/true);
        // A steep start makes the movement of b uneven, so its slopes have to be converted with
        // its values. If the path grows from 30 to 90, 100 percent becomes 33.3, and a slope in
        // percent must also shrink to a third.
        VN_Fcvkey &start = curveOf(b, VN_GRAF_MODEL)->keys[0]; // makes it start faster
        start.slopeFlags |= VN_SLOPE_SET_BY_USER;
        start.interp = VN_INTERP_SPLINE;
        start.leftSlope = start.rightSlope = 120;

        std::vector<VN_Vector> positions;
        for (int i = 1; i <= 60; ++i) {
            at(float(i));
            positions.push_back(b->gtrs);
        }
        at(float(frame));
        if (to.x > -50)
            VN_modelSetTranslation(a, &to, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
        // Read back after the move, so this is right as well for the case in which the car is
        // keyed where it is.
        const VN_Vector keyed = a->gtrs;
        VN_frameCurrent = frame;
        testing::internal::CaptureStderr();
        ASSERT_TRUE(vn_keyOnPath(a, VN_GRAF_MODEL, /*link=*/0));
        EXPECT_EQ(isToldOf, !testing::internal::GetCapturedStderr().empty());

        at(float(frame));
        EXPECT_LT(apart(a->gtrs, keyed), 0.01f);
        for (int i = 1; i <= 60; ++i) {
            at(float(i));
            // In the last case the line is pulled aside by 0.5, so b can be off by about that
            // much, which 0.6 allows. The frames go on to 60, after b has arrived at 50.
            EXPECT_LT(apart(b->gtrs, positions[size_t(i - 1)]), isToldOf ? 0.6f : 0.01f) << "frame " << i;
        }
    }
}

// Branch deformers bend the path, and afterwards the models of the branch that follow it. All others follow the path as
// it is shown.
TEST_F(Paths, OfABentBranchCarryAllThatFollow)
{
    __VN_Model *father = shown("father"), *inner = shown("inner", father), *outer = shown("outer"),
               *path = splinePath(VN_SPLINETYPE_LINEAR, threeSteps);
    light *lamp = VN_newLight(VN_LIGHT_POINT);
    VN_modelCreateParent(nodeOf(father), nodeOf(path), VN_KEEP_SELECTION);
    const VN_Vector size = {1, 1, 1}, turn = {}, position = {4, 0, 0};
    VN_modelSetState(path, &size, &turn, &position);
    // Inner is in the bent branch, together with the path. Outer and lamp are not, so they have to
    // take the path as it looks after bending.
    vn_itemFollowPath(inner, VN_GRAF_SUBMODEL, path, 11, 41, /*newTiming=*/true);
    vn_itemFollowPath(outer, VN_GRAF_MODEL, path, 11, 41, /*newTiming=*/true);
    vn_itemFollowPath(lamp, VN_GRAF_POINT, path, 11, 41, /*newTiming=*/true);
    // The constraint turns inner along the path. This is needed to see below which shape of the
    // path it is aligned with.
    VN_itemSetConstraint(inner, VN_GRAF_SUBMODEL, path, VN_GRAF_SUBMODEL, VN_REL_TANGENT_CONSTRAINT);
    at(20);
    const VN_Vector former = inner->gtrs, angles = inner->vrot, offset = {0, 7, 0};

    const int cells[3] = {1, 1, 1};
    const VN_LatInterp kinds[3] = {};
    VN_Lattice *lattice = vn_latticeAround(father, /*branch=*/true, cells, kinds);
    // With one cell per axis the lattice has eight corners. Moving them all by the same amount
    // shifts the branch by 7 without bending it.
    for (int i = 0; i < 8; ++i)
        lattice->points[i] += offset;
    vn_modelPutIntoLattice(father, /*branch=*/true, lattice);
    at(20);
    // The recorded position of inner is the one before the deformer, as its own shift comes later
    // along with the branch. If it followed the shifted path as well, it would be moved twice.
    EXPECT_LT(apart(inner->gtrs, former), 0.001f);
    EXPECT_LT(apart(outer->gtrs, former + offset), 0.001f);
    EXPECT_LT(apart(lamp->position, former + offset), 0.001f);

    for (int i = 4; i < 8; ++i) // the path rises
        lattice->points[i].y += 30;
    // The points of a lattice in use were written directly, so it has to be told before the next
    // evaluation.
    VN_latticeTouch(father, /*branch=*/1);
    at(20);
    // The turn of inner still comes from the straight path. The slope is added when the branch is
    // bent, so a turn along the bent path would count it twice.
    EXPECT_LT(apart(inner->vrot, angles), 0.001f) << "it is bent along with the path";

    VN_frameCurrent = 20;
    vn_keyOnPath(lamp, VN_GRAF_POINT, /*link=*/0);
    at(20);
    EXPECT_LT(apart(inner->gtrs, former), 0.001f) << "a key where the lamp is leaves the path as it is";

    inner->trans += offset;
    const VN_Vector keyed = inner->trans;
    VN_savekeyObjectAll(inner);
    // Another frame is visited first, so that the position at 20 really comes from the key and
    // isn't just what was left from the edit.
    for (const int frame : {41, 20})
        at(float(frame));
    EXPECT_LT(apart(inner->trans, keyed), 0.001f);
    VN_modelRemoveLattice(father, /*branch=*/1, /*updateDependents=*/1);
}

// Camera and rider are evaluated first. The scene API and plots evaluate the rider alone.
TEST_F(Paths, ThatAnimationBendsAreFollowedInTheSameFrame)
{
    __VN_Model *rider = shown("rider"), *father = shown("father"),
               *path = splinePath(VN_SPLINETYPE_LINEAR, threeSteps);
    VN_modelCreateParent(nodeOf(father), nodeOf(path), VN_KEEP_SELECTION);
    vn_itemFollowPath(rider, VN_GRAF_MODEL, path, 11, 41, /*newTiming=*/true);
    vn_itemFollowPath(VN_procData->camera, VN_GRAF_CAMERA, path, 11, 41, /*newTiming=*/true);
    const int cells[3] = {1, 1, 1};
    const VN_LatInterp kinds[3] = {};
    // The path is bent once through the branch of its father and once by a lattice of its own. The
    // two reach it in different ways, and the followers must wait for both.
    for (__VN_Model *bent : {father, path}) {
        const bool branch = bent == father;
        VN_Lattice *lattice = vn_latticeAround(bent, branch, cells, kinds);
        vn_modelPutIntoLattice(bent, branch, lattice);
        for (const int frame : {11, 41}) {
            // The lift adds up: the corners are 11 higher in the first key and 11 + 41 = 52 higher
            // in the second. The path therefore has another height at each frame in between.
            for (int i = 0; i < 8; ++i)
                lattice->points[i].y += float(frame);
            vn_latticeInsertKey(bent, branch, VN_frameToSec(frame));
        }
        // Coming from 41, the first evaluation of 20 would use the path of frame 41 if the rider
        // went ahead of it. The second one finds the path already bent for 20, so a difference
        // between the two shows a follower that lags behind.
        at(41);
        at(20);
        const VN_Vector position = rider->gtrs, view = VN_procData->camera->position;
        at(20);
        EXPECT_LT(apart(rider->gtrs, position), 0.001f) << bent->name;
        EXPECT_LT(apart(rider->gtrs, view), 0.001f) << bent->name;
        at(41);
        // Here no evaluation of the scene bends the path beforehand. The update of the rider alone
        // has to bring the path to frame 20.
        VN_modelUpdate(rider, VN_frameToSec(20));
        EXPECT_LT(apart(rider->gtrs, position), 0.001f) << bent->name;
        VN_modelRemoveLattice(bent, branch, /*updateDependents=*/1);
    }
}

TEST_F(Paths, ThatAreDeformedInABentBranchCarryWhatFollowsAsShown)
{
    __VN_Model *father = shown("father"), *outer = shown("outer"),
               *path = splinePath(VN_SPLINETYPE_LINEAR, threeSteps);
    VN_modelCreateParent(nodeOf(father), nodeOf(path), VN_KEEP_SELECTION);
    const VN_Vector size = {1, 1, 1}, turn = {}, position = {4, 0, 0}, offset = {0, 7, 0};
    VN_modelSetState(path, &size, &turn, &position);
    vn_itemFollowPath(outer, VN_GRAF_MODEL, path, 11, 41, /*newTiming=*/true);
    at(20);
    const VN_Vector former = outer->gtrs;

    const int cells[3] = {1, 1, 1};
    const VN_LatInterp kinds[3] = {};
    // First the path gets its own lattice, then the branch around it gets another. Both shift by
    // 7, and outer must get the sum of 14, not just one of the two.
    for (__VN_Model *model : {path, father}) {
        const bool branch = model == father;
        VN_Lattice *lattice = vn_latticeAround(model, branch, cells, kinds);
        for (int i = 0; i < 8; ++i)
            lattice->points[i] += offset;
        vn_modelPutIntoLattice(model, branch, lattice);
    }
    at(20);
    EXPECT_LT(apart(outer->gtrs, former + offset + offset), 0.001f);
    for (__VN_Model *model : {path, father})
        VN_modelRemoveLattice(model, model == father, /*updateDependents=*/1);
}

TEST_F(Paths, ThatAreDeformedTakeKeys)
{
    __VN_Model *model = shown("model");
    const VN_Vector positions[] = {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}};
    for (int i = 0; i < 3; ++i) {
        if (i == 2) {
            const int cells[3] = {1, 1, 1};
            const VN_LatInterp kinds[3] = {};
            // The path was made by the first key and has two points by now. The lattice isn't
            // moved and leaves the shape as it is, but the third point has to be added to a path
            // that is shown through a deformer.
            vn_modelPutIntoLattice(model->path, /*branch=*/false,
                                   vn_latticeAround(model->path, /*branch=*/false, cells, kinds));
        }
        VN_frameCurrent = 1 + 10 * i;
        model->trans = positions[i];
        vn_keyOnPath(model, VN_GRAF_MODEL, /*link=*/0);
    }
    // The earlier keys are checked as well, since the third point makes the path longer and
    // changes their percentages.
    for (int i = 0; i < 3; ++i) {
        at(float(1 + 10 * i));
        EXPECT_LT(apart(model->gtrs, positions[i]), 0.001f) << i;
    }
    VN_modelRemoveLattice(model->path, /*branch=*/0, /*updateDependents=*/1);
}

TEST_F(Paths, OfPartsInALatticeMoveWithThem)
{
    __VN_Model *father = shown("father"), *son = shown("son", father);
    // Father gets a mesh so that the lattice has a body to enclose, besides the son that moves
    // through it.
    VN_modelAddDefinition(father, VN_MODELTYPE_MESH, VN_meshSphere(5, 8, 12));
    animate(father, VN_FCV_MODEL_TRANSLATION_Y, {{0, 0}, {1, 30}});
    animate(son, VN_FCV_MODEL_TRANSLATION_X, {{0, 0}, {1, 3}});
    const int cells[3] = {2, 2, 2};
    const VN_LatInterp kinds[3] = {};
    vn_modelPutIntoLattice(father, /*branch=*/true, vn_latticeAround(father, /*branch=*/true, cells, kinds));
    at(20);
    const VN_Vector former = son->gtrs;
    at(1);
    // The command works on the selection. Only the son is selected, so the keys of its father stay
    // translation keys and go on moving the whole branch.
    VN_selectGrafnode(list, nodeOf(son), VN_ONLY_NODE);
    vn_motionExplicitToPath();
    ASSERT_TRUE(son->path);
    at(20);
    // The path has to be made in the space of the father and before bending. Points taken from the
    // bent positions would be carried and bent a second time.
    EXPECT_LT(apart(son->gtrs, former), 0.001f);
    VN_modelRemoveLattice(father, /*branch=*/1, /*updateDependents=*/1);
}

// "Save Key, All" is used on an object whose position has no keys yet.
TEST_F(Paths, FirstKeysLeaveAPartWhereItIs)
{
    const int32_t method = VN_glbManip.scalingMethod;
    const struct {
        const char *what;
        // Stretching together with a turn gives shear, and a negative size mirrors. Converting the
        // position into the space of the path and back has to withstand both.
        VN_Vector size, turn;
        bool moves, isClassic, isBent = false;
    } cases[] = {{"a plain father", {1, 1, 1}, {}, false, false},
                 {"stretched and turned", {1.5f, 1, 1}, {0, 0, 0.26f}, false, false},
                 {"mirrored", {-1, 2, 1}, {0.3f, 0.2f, 0.1f}, false, false},
                 {"moving", {1.5f, 1, 3}, {0, 1, 0.26f}, true, false},
                 {"bent and moving", {1.5f, 1, 1}, {0, 0, 0.26f}, true, false, true},
                 {"classic scaling", {1.5f, 1, 1}, {0, 0, 0.26f}, true, true}};
    for (const auto &[what, size, turn, moves, isClassic, isBent] : cases) {
        SCOPED_TRACE(what);
        // The method is set in each case, so the classic one can't carry over to a case that is
        // added after it.
        VN_glbManip.scalingMethod = isClassic ? VN_SCALING_CLASSICAL : method;
        __VN_Model *father = shown("father"), *son = shown("son", father);
        const VN_Vector position = {4, 5, 6}, own = {-1, 1.2f, 0.5f};
        VN_modelSetState(father, &size, &turn, &position);
        son->trans = own;
        // The translation was written directly, so the son's world position isn't right until this
        // update.
        VN_modelUpdateSonState(father, son, VN_WITH_SUBTREE);
        if (moves) {
            animate(father, VN_FCV_MODEL_TRANSLATION_X, {{0, 0}, {1, 30}});
            animate(father, VN_FCV_MODEL_ROTATION_Y, {{0, 0}, {1, 90}});
            animate(father, VN_FCV_MODEL_SCALING_Y, {{0, 1}, {1, 3}});
        }
        if (isBent)
            vn_modelFitToCurve(father, splinePath(VN_SPLINETYPE_CARDINAL, threeSteps), /*branch=*/1);
        // The reference is taken before there is a path. The son itself doesn't move, so all of
        // its movement in these frames comes from the father.
        std::vector<VN_Vector> positions;
        for (int frame = 1; frame <= 40; ++frame) {
            at(float(frame));
            positions.push_back(son->gtrs);
        }
        // Both keys are made at different poses of the father but at the same place within him.
        // The path thus must hold one place, and the son may not drift between the keys, before
        // them or after them.
        for (const int frame : {10, 30}) {
            at(float(frame));
            VN_frameCurrent = frame;
            VN_savekeyObjectAll(son);
        }
        ASSERT_TRUE(son->path);
        // The path must be a son of the same father. Left in world space, it would stay behind
        // when he moves.
        EXPECT_EQ(father, son->path->father);
        for (int frame = 1; frame <= 40; ++frame) {
            at(float(frame));
            EXPECT_LT(apart(son->gtrs, positions[size_t(frame - 1)]), 0.001f) << "frame " << frame;
        }
        VN_modelRemoveAllFittings(father);
    }
    VN_glbManip.scalingMethod = method;
}

TEST_F(Paths, HideWithAllThatFollows)
{
    __VN_Model *model = shown("model"), *path = splinePath(VN_SPLINETYPE_LINEAR, threeSteps);
    vn_itemFollowPath(model, VN_GRAF_MODEL, path, 1, 9, /*newTiming=*/true);
    vn_itemShowPathAll(VN_SHOW_HIDDEN);
    EXPECT_EQ(VN_SHOW_HIDDEN, nodeOf(path)->display);
    // Just the node of the path is hidden. The model on it stays visible.
    EXPECT_EQ(VN_SHOW_VISIBLE, nodeOf(model)->display);
    vn_itemShowPathAll(VN_SHOW_VISIBLE);
    EXPECT_EQ(VN_SHOW_VISIBLE, nodeOf(path)->display);
}

// --- Keys of whole objects

TEST_F(Paths, KeysOfAnObjectGoToAnotherOne)
{
    __VN_Model *from = shown("from"), *to = shown("to");
    // Both models get the same two curves, but only the first gets keys, at seconds 1 and 2 with
    // the second as value. Empty curves in the other one show where keys may be pasted.
    for (__VN_Model *model : {from, to})
        for (int type : {VN_FCV_MODEL_ROTATION_X, VN_FCV_NODE_VISIBLE}) {
            fcurve *fcv = VN_fcurveAllocate(type, model);
            VN_edFcvAdd(fcv, vn_elementOf(model), chapter(VN_CHAP_MODELS), vn_elementOf(model)->index);
            if (model == from)
                for (int second : {1, 2})
                    VN_fcurveAddKey(fcv, vn_newKey(float(second), float(second), VN_INTERP_LINEAR));
        }
    // The path adds a third curve, with a key at frame 30. The counts below take this as second 1,
    // so there are 30 frames in a second.
    vn_itemFollowPath(from, VN_GRAF_MODEL, splinePath(VN_SPLINETYPE_LINEAR, threeSteps), 30, 60,
                      /*newTiming=*/true);

    // A time counts for the frame nearest to it: 1.02 * 30 = 30.6 belongs to frame 31, which has
    // no key, while 1.012 * 30 = 30.36 belongs to frame 30.
    EXPECT_EQ(0, vn_copyModelKeyToBuffer(from, 1.02f, /*cut=*/0)) << "no key so near";
    // The three are the keys for rotation, visibility and path. Cutting removes them from their
    // curves, so one of the two path keys is left.
    EXPECT_EQ(3, vn_copyModelKeyToBuffer(from, 1.012f, /*cut=*/1)) << "still on the frame of the key";
    EXPECT_EQ(1, curveOf(from, VN_GRAF_MODEL)->nbKeys) << "cut";
    // The target has no path, so the path key is left out and two are pasted. They get the time 5
    // that is given here and keep the value 1 from the source.
    EXPECT_EQ(2, vn_pasteModelKeyFromBuffer(to, 5)) << "only where it has a curve";
    const fcurve *turn = VN_edFindFcv(vn_elementOf(to), VN_RELGR_TRANSFO, VN_ATTR_MODEL_ROTATION);
    ASSERT_EQ(1, turn->nbKeys);
    EXPECT_EQ(5, turn->keys[0].time);
    EXPECT_EQ(1, turn->keys[0].value);
}
