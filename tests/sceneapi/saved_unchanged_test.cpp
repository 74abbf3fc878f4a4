// Whoever looks at a scene and saves it leaves the database as it was: each new version would push out an old one.

#include <set>

#include "core/database/scene_files.h"
#include "tests/built.h"
#include "tests/sceneapi/databases.h"

namespace
{

struct SavedUnchanged : Databases, testing::WithParamInterface<const char *> {
    std::set<std::string> files() const
    {
        std::set<std::string> names;
        for (const auto &entry : std::filesystem::recursive_directory_iterator(path("samples")))
            names.insert(entry.path().lexically_relative(path("samples")));
        return names;
    }
};

TEST_P(SavedUnchanged, ScenesGetNoNewFiles)
{
    const std::string target = path("samples"), program = built(GetParam());
    const char *const arguments[] = {program.c_str(), target.c_str(), nullptr};
    int database;
    ASSERT_EQ(0, VN_runProgram(arguments));
    ASSERT_EQ(0, QLN_databaseLoad(target.c_str(), &database));

    // A program may save what it never evaluated, and in another order than a load finds it: the first save settles that.
    std::set<std::string> before;
    for (const int time : {0, 1, 2}) { // a sample may have several scenes, which take turns
        for (const auto &[name, file] : VN_latestSceneFiles(target)) {
            QLN_Scene scene;
            ASSERT_EQ(0, QLN_sceneCreate(&scene));
            ASSERT_EQ(0, QLN_sceneLoad(&database, name.c_str(), &scene)) << said();
            ASSERT_EQ(0, QLN_sceneSave(&database, &scene)) << said();
            ASSERT_EQ(0, QLN_sceneDestroy(&scene));
            for (const std::string &saved : time > 0 ? files() : before)
                EXPECT_TRUE(before.contains(saved))
                    << saved << " of " << name << ", the time number " << time;
        }
        if (time == 0)
            before = files();
        EXPECT_EQ(before.size(), files().size());
    }
}

INSTANTIATE_TEST_SUITE_P(, SavedUnchanged,
                         testing::Values("bent_models", "carved_models", "cut_lanterns", "fairground",
                                         "first_scene", "fountain", "gear_train", "lettering",
                                         "melting_drops", "potted_plant", "ripples", "sailing_boat",
                                         "sample_scene", "shape_shifters", "skinned_limbs", "walking_figure",
                                         "wind_chimes", "workshop", "wrecking_ball"),
                         [](const auto &sample) { return std::string(sample.param); });

} // namespace
