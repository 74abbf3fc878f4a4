// A saved scene with chains of joints: loaded by another process, it must move as before.

#include <map>

#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/updlist.h"
#include "core/database/elemdict.h"
#include "core/database/sceneelem.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/model_types.h"
#include "core/system/process.h"
#include "core/system/vector_operators.h"
#include "sceneapi/settings.h"
#include "tests/built.h"
#include "tests/sceneapi/databases.h"

namespace
{
using Pose = std::map<std::string, VN_Vector>; // rotations of joints

// Runs a separate program that writes a database, and loads the walking figure from it into
// `scene`. Nothing that the program had in memory can help the tests, just what it saved.
class WalkingFigure : public Databases
{
  protected:
    void SetUp() override
    {
        Databases::SetUp();
        const std::string target = path("walk");
        const std::string program = built("walking_figure");
        // The array points into the two strings above, which must live until the program has
        // ended. The null pointer closes the list.
        const char *const arguments[] = {program.c_str(), target.c_str(), nullptr};
        ASSERT_EQ(0, VN_runProgram(arguments));
        ASSERT_EQ(0, QLN_databaseLoad(target.c_str(), &walk));
        ASSERT_EQ(0, QLN_sceneCreate(&scene));
        ASSERT_EQ(0, QLN_sceneLoad(&walk, "walking_figure", &scene)) << said();
    }
    void TearDown() override
    {
        QLN_sceneDestroy(&scene);
        Databases::TearDown();
    }

    // Visits the models of a scene after bringing it to a frame. The lambda copies `visit`, but a
    // visitor that captures by reference still writes to its caller's variables.
    template <class Visit>
    static void eachModel(const QLN_Scene &in, int frame, Visit visit)
    {
        qln_inScene(&in, [=] {
            // Must happen inside qln_inScene() and before the loop, or the models would show
            // another scene or frame.
            VN_sceneFrameUpdate(frame);
            for (const __VN_GrafNode *node = vn_currentGrafList()->first; node; node = node->next)
                if (vn_graftypeIsModel(node->type))
                    visit(vn_modelOf(node));
            return 0;
        });
    }

    static Pose poseOf(const QLN_Scene &in, int frame)
    {
        Pose pose;
        eachModel(in, frame, [&](__VN_Model *model) {
            // Uses names as keys because a scene loaded again has other model pointers.
            if (model->type == VN_MODELTYPE_JOINT)
                pose[model->name] = model->vrot;
        });
        return pose;
    }

    static void expectEqual(const Pose &a, const Pose &b, int frame)
    {
        // Equal sizes are checked first. A joint missing from `b` would otherwise make at() throw.
        ASSERT_EQ(a.size(), b.size());
        for (const auto &[name, angles] : a)
            EXPECT_LE(length(angles - b.at(name)), 1e-4f) << name << " in frame " << frame;
    }

    int walk = 0;
    QLN_Scene scene;
};
} // namespace

TEST_F(WalkingFigure, KeepsItsFeetOnTheirGoalsAndItsKneesWithinTheirLimits)
{
    int feet = 0;
    // Frames 1, 6 and so on to 96, which makes 20.
    for (int frame = 1; frame <= 96; frame += 5)
        eachModel(scene, frame, [&](__VN_Model *model) {
            // The first condition guards the second: `invKin` is read just for effectors. Those
            // without a goal are free to move and are skipped.
            if (!vn_modelIsEffector(model) || model->invKin->goalState == VN_IKGOAL_NONE)
                return;
            ++feet;
            EXPECT_LE(length(model->gtrs - model->invKin->goal), 0.01f)
                << model->name << " in frame " << frame;
            // The parent of the foot's effector is the knee, which must stay bent to the negative
            // side.
            EXPECT_LE(model->father->vrot.z, -0.069f) << model->father->name << " in frame " << frame;
        });
    // Two feet in 20 frames. Without this check the test would pass if no effector were found.
    EXPECT_EQ(2 * 20, feet);
}

TEST_F(WalkingFigure, MovesTheSameInAnyOrderOfFramesAndAfterAnotherSave)
{
    const std::vector<int> frames = {1, 20, 50, 90};
    std::map<int, Pose> poses;
    for (const int frame : frames)
        poses[frame] = poseOf(scene, frame);
    // Jumps forwards and backwards between the same frames. The pose must depend on the frame
    // alone and not on the one shown before.
    for (const int frame : {50, 1, 90, 20})
        expectEqual(poses[frame], poseOf(scene, frame), frame);

    const int copy = makeDatabase("copy");
    // The scene is saved while it shows frame 20, the last one evaluated above.
    ASSERT_EQ(0, QLN_sceneSave(&copy, &scene)) << said();
    QLN_Scene again;
    ASSERT_EQ(0, QLN_sceneCreate(&again));
    ASSERT_EQ(0, QLN_sceneLoad(&copy, "walking_figure", &again)) << said();
    for (const int frame : frames)
        expectEqual(poses[frame], poseOf(again, frame), frame);
    // TearDown() destroys only `scene`, so the second scene is destroyed here.
    QLN_sceneDestroy(&again);
}

// The root moves away from the fixed foot, in the last frame too far for the chain to reach it.
TEST_F(Databases, HeldChainsKeepTheirFeetWhereverTheirSceneIsSaved)
{
    const int steps = makeDatabase("steps");
    const std::vector<int> frames = {1, 13, 25};
    std::vector<VN_Vector> feet;
    __VN_Model *foot = nullptr;
    qln_inScene(&other, [&] {
        __VN_Model *root = VN_chainCreate({}, {}),
                   *knee = VN_chainAddJoint(root, VN_IN_PLANE, VN_BONE_BY_ANGLES, {}, 4, VN_IKCNS_UP_VECTOR);
        foot = VN_chainAddJoint(knee, VN_IN_PLANE, VN_BONE_BY_ANGLES, {0, 0, 1.5f}, 4, VN_IKCNS_NONE);
        VN_skeChainRename(root, /*newChain=*/1);
        fcurve *curve = VN_fcurveAllocate(VN_FCV_MODEL_TRANSLATION_X, root);
        // The root moves from 0 to 2 by frame 13, where the foot can stay, and to 20 by frame 25,
        // where the foot is pulled along.
        for (const auto &[frame, x] : {std::pair{1, 0.0f}, {13, 2.0f}, {25, 20.0f}})
            VN_fcurveAddKey(curve,
                            VN_fkeyFrameCreate(frame, x, /*slope=*/0, /*slopeFlags=*/0, VN_INTERP_LINEAR));
        __VN_Elem *elem = vn_elementOf(root);
        VN_edFcvAdd(curve, elem, chapters::models, elem->index);
        for (const int frame : frames) {
            VN_sceneFrameUpdate(frame);
            // feet[i] belongs to frames[i] and serves as the reference for the loaded scenes.
            feet.push_back(foot->gtrs);
        }
        return 0;
    });
    EXPECT_LT(length(feet[1] - feet[0]), 0.01f);
    // Makes sure that the chain really was pulled off its place, so that the saves below include
    // this case.
    EXPECT_GT(length(feet[2] - feet[0]), 5);

    ASSERT_EQ(0, QLN_sceneSetName(&other, "steps"));
    for (const int saved : frames) {
        // Saves the scene at each of the three frames. At frame 25 the foot is no longer where it
        // was held, and the loaded scene must still bring it back there in frame 1.
        ASSERT_EQ(0, QLN_sceneSetPlayCtrlCurrentFrame(&other, saved));
        foot->scal.z += 1; // so that its file is written again
        ASSERT_EQ(0, QLN_sceneSave(&steps, &other)) << said();
        QLN_Scene again;
        ASSERT_EQ(0, QLN_sceneCreate(&again));
        ASSERT_EQ(0, QLN_sceneLoad(&steps, "steps", &again)) << said();
        qln_inScene(&again, [&] {
            // The loaded scene has models of its own, so the foot is looked up by name. `foot`
            // still belongs to `other`.
            auto *same =
                static_cast<__VN_Model *>(VN_itemGetByName(vn_currentGrafList(), foot->name, VN_GRAF_MODEL));
            for (size_t i = 0; i < frames.size(); ++i) {
                VN_sceneFrameUpdate(frames[i]);
                EXPECT_LT(length(same->gtrs - feet[i]), 0.01f) << frames[i] << " of " << saved;
            }
            return 0;
        });
        QLN_sceneDestroy(&again);
    }
}
