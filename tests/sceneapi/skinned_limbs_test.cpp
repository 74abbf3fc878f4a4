// A saved scene with skins: loaded by another process, they must follow their skeletons in every frame.

#include <math.h>

#include "core/database/settings.h"
#include "tests/sceneapi/saved_sample.h"

namespace
{
// Loads a saved scene and compares the points of its models, kept by name, between visits to its
// frames. One test revisits frames in another order with envOptim at 0 and then at 1, the other
// calls the readjusting functions on the models at a fixed frame. The switch is global, so
// TearDown puts it back to 0 before the base class tears down.
class SkinnedLimbs : public SavedSample
{
  protected:
    SkinnedLimbs() : SavedSample("skinned_limbs") {}
    void TearDown() override
    {
        VN_glbAnim.envOptim = 0;
        SavedSample::TearDown();
    }

    static float farthest(const Points &a, const Points &b)
    {
        float most = 0;
        // The result is the largest difference in a single coordinate, not a distance: points (0,
        // 0, 0) and (3, 4, 0) give 4. The loop runs over a, so b must be at least as long.
        for (size_t i = 0; i < a.size(); ++i)
            most = std::max(most, fabsf(a[i] - b[i]));
        return most;
    }
};
} // namespace

// The points must be the same with and without the optimization that skips skins whose skeleton hasn't moved.
TEST_F(SkinnedLimbs, FollowInAnyOrderOfFrames)
{
    const std::vector<int> frames = {1, 20, 50, 51};
    std::map<int, std::map<std::string, Points>> poses;
    for (const int frame : frames)
        poses[frame] = at(frame);
    EXPECT_GT(farthest(poses[1]["arm"], poses[50]["arm"]), 3) << "the arm is bent";
    EXPECT_GT(farthest(poses[1]["tentacle"], poses[20]["tentacle"]), 1);
    EXPECT_EQ(poses[1]["ground"], poses[50]["ground"]);

    for (const int optimized : {0, 1}) {
        VN_glbAnim.envOptim = optimized;
        for (const int frame : {50, 1, 51, 20})
            for (const auto &[name, points] : at(frame))
                EXPECT_LE(farthest(poses[frame][name], points), 1e-3f)
                    << name << " in frame " << frame << (optimized ? ", optimized" : "");
    }
}

TEST_F(SkinnedLimbs, KeepTheirPoseWhenTheirDeformersAreAppliedAnew)
{
    const auto posed = at(50);
    const auto later = after([] {
        for (const __VN_GrafNode *node = vn_currentGrafList()->first; node; node = node->next)
            if (vn_graftypeIsModel(node->type)) {
                __VN_Model *model = vn_modelOf(node);
                VN_modelReadjustDefinition(model);
                VN_modelUpdateDependency(model, nullptr);
            }
    });
    // Exact equality, without the tolerance of the test above: evaluating the models again must
    // reproduce the same floats.
    EXPECT_EQ(posed, later);
}
