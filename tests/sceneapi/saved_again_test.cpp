// Models that follow others do so as before when their scene was loaded, played and saved a second time.

#include "tests/sceneapi/saved_sample.h"

struct SavedAgain : SavedSample, testing::WithParamInterface<const char *> {
    SavedAgain() : SavedSample(GetParam()) {}
};

TEST_P(SavedAgain, AllFramesStayAsTheyWere)
{
    const auto first = at(1), later = at(40);
    EXPECT_NE(first, later);

    const int database = makeDatabase("copies");
    ASSERT_EQ(0, QLN_sceneSave(&database, &scene)) << said();
    ASSERT_EQ(0, QLN_sceneClear(&scene));
    ASSERT_EQ(0, QLN_sceneLoad(&database, name, &scene)) << said();
    EXPECT_TRUE(at(40) == later);
    EXPECT_TRUE(at(1) == first);
}

INSTANTIATE_TEST_SUITE_P(, SavedAgain, testing::Values("carved_models", "sailing_boat", "workshop"),
                         [](const auto &sample) { return std::string(sample.param); });
