// A saved scene with chains of joints: loaded by another process, it moves as it did.

#include <map>

#include "core/anim/updlist.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/model_types.h"
#include "core/system/process.h"
#include "core/system/vector_operators.h"
#include "tests/built.h"
#include "tests/sceneapi/databases.h"

namespace
{
using Pose = std::map<std::string, VN_Vector>; // rotations of joints

class WalkingFigure : public Databases
{
  protected:
    void SetUp() override
    {
        Databases::SetUp();
        const std::string target = path("walk");
        const std::string program = built("walking_figure");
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

    template <class Visit>
    static void eachModel(const QLN_Scene &in, int frame, Visit visit)
    {
        qln_inScene(&in, [=] {
            VN_sceneFrameUpdate(frame);
            for (const __VN_GrafNode *node = vn_currentGrafList()->first; node; node = node->next)
                if (vn_graftypeIsModel(node->type))
                    visit(static_cast<__VN_Model *>(node->data));
            return 0;
        });
    }

    static Pose poseOf(const QLN_Scene &in, int frame)
    {
        Pose pose;
        eachModel(in, frame, [&](__VN_Model *model) {
            if (model->type == VN_MODELTYPE_JOINT)
                pose[model->name] = model->vrot;
        });
        return pose;
    }

    static void expectEqual(const Pose &a, const Pose &b, int frame)
    {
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
    for (int frame = 1; frame <= 96; frame += 5)
        eachModel(scene, frame, [&](__VN_Model *model) {
            if (!vn_modelIsEffector(model) || model->invKin->goalState == VN_IKGOAL_NONE)
                return;
            ++feet;
            EXPECT_LE(length(model->gtrs - model->invKin->goal), 0.01f)
                << model->name << " in frame " << frame;
            EXPECT_LE(model->father->vrot.z, -0.069f) << model->father->name << " in frame " << frame;
        });
    EXPECT_EQ(2 * 20, feet);
}

TEST_F(WalkingFigure, MovesTheSameInAnyOrderOfFramesAndAfterAnotherSave)
{
    const std::vector<int> frames = {1, 20, 50, 90};
    std::map<int, Pose> poses;
    for (const int frame : frames)
        poses[frame] = poseOf(scene, frame);
    for (const int frame : {50, 1, 90, 20})
        expectEqual(poses[frame], poseOf(scene, frame), frame);

    const int copy = makeDatabase("copy");
    ASSERT_EQ(0, QLN_sceneSave(&copy, &scene)) << said();
    QLN_Scene again;
    ASSERT_EQ(0, QLN_sceneCreate(&again));
    ASSERT_EQ(0, QLN_sceneLoad(&copy, "walking_figure", &again)) << said();
    for (const int frame : frames)
        expectEqual(poses[frame], poseOf(again, frame), frame);
    QLN_sceneDestroy(&again);
}
