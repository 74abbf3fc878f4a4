// Models that follow others do so as before when their scene was loaded, played and saved a second time.

#include "tests/sceneapi/saved_sample.h"

struct SavedAgain : SavedSample, testing::WithParamInterface<const char *> {
    SavedAgain() : SavedSample(GetParam()) {}

    // In each of some frames: the points of all meshes, and where all models stand
    std::vector<std::map<std::string, Points>> played()
    {
        std::vector<std::map<std::string, Points>> frames;
        for (const int frame : {1, 13, 25, 40, 50}) {
            frames.push_back(at(frame));
            qln_inScene(&scene, [&] {
                for (const __VN_GrafNode *node = vn_currentGrafList()->first; node; node = node->next)
                    if (const __VN_Model *model = vn_grafnodeModel(node)) {
                        Points &numbers = frames.back()[model->name];
                        numbers.insert(numbers.end(), &model->gmat[0][0], &model->gmat[0][0] + 16);
                    }
                return 0;
            });
        }
        return frames;
    }
};

TEST_P(SavedAgain, AllFramesStayAsTheyWere)
{
    const auto before = played();
    EXPECT_NE(before.front(), before.back());

    const int database = makeDatabase("copies");
    ASSERT_EQ(0, QLN_sceneSave(&database, &scene)) << said();
    ASSERT_EQ(0, QLN_sceneClear(&scene));
    ASSERT_EQ(0, QLN_sceneLoad(&database, name, &scene)) << said();
    const auto after = played();
    for (size_t i = 0; i < before.size(); ++i)
        for (const auto &[model, numbers] : before[i])
            EXPECT_TRUE(numbers == after[i].at(model)) << model << " in the frame number " << i;
}

INSTANTIATE_TEST_SUITE_P(, SavedAgain,
                         testing::Values("carved_models", "potted_plant", "ripples", "sailing_boat",
                                         "shape_shifters", "skinned_limbs", "workshop", "wrecking_ball"),
                         [](const auto &sample) { return std::string(sample.param); });
