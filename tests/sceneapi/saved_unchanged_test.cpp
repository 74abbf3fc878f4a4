// Looking at a scene and saving it must not change the database, as each new version would push out an old one.

#include <map>

#include "core/database/scene_files.h"
#include "tests/built.h"
#include "tests/sceneapi/databases.h"

namespace
{

// The parameter is the name of a sample program. The test compares a snapshot by files() from
// before the saves with one after each of them.
struct SavedUnchanged : Databases, testing::WithParamInterface<const char *> {
    // Returns each file with the time when it was written.
    std::map<std::string, std::filesystem::file_time_type> files() const
    {
        // The keys are relative to the database's folder, and folders themselves are left out, so
        // that only files are compared.
        std::map<std::string, std::filesystem::file_time_type> result;
        for (const auto &entry : std::filesystem::recursive_directory_iterator(path("samples")))
            if (entry.is_regular_file())
                result[entry.path().lexically_relative(path("samples"))] = entry.last_write_time();
        return result;
    }
};

TEST_P(SavedUnchanged, ScenesGetNoNewFiles)
{
    // The program gets the folder as its only argument, and must have written its scenes there
    // before the database is loaded.
    const std::string target = path("samples"), program = built(GetParam());
    const char *const arguments[] = {program.c_str(), target.c_str(), nullptr};
    int database;
    ASSERT_EQ(0, VN_runProgram(arguments));
    ASSERT_EQ(0, QLN_databaseLoad(target.c_str(), &database));

    // Taken after the database was loaded, so that only opening and saving scenes can make a
    // difference.
    const auto original = files();
    for (int round = 0; round < 2; ++round) // twice, as a sample may have several scenes
        for (const auto &[name, file] : VN_latestSceneFiles(target)) {
            QLN_Scene scene;
            ASSERT_EQ(0, QLN_sceneCreate(&scene));
            ASSERT_EQ(0, QLN_sceneLoad(&database, name.c_str(), &scene)) << said();
            ASSERT_EQ(0, QLN_sceneSave(&database, &scene)) << said();
            ASSERT_EQ(0, QLN_sceneDestroy(&scene));
            // With equal sizes, and each current file known from before with the same time, no
            // file was added, removed or written again.
            const auto current = files();
            EXPECT_EQ(original.size(), current.size());
            for (const auto &[saved, written] : current)
                EXPECT_TRUE(original.contains(saved) && original.at(saved) == written)
                    << saved << " of " << name << ", the time number " << round;
        }
}

// The last argument names the cases after their samples, whose names have only letters and
// underscores, as GoogleTest needs it.
INSTANTIATE_TEST_SUITE_P(, SavedUnchanged,
                         testing::Values("bent_models", "carved_models", "cut_lanterns", "fairground",
                                         "first_scene", "fountain", "gear_train", "lettering",
                                         "melting_drops", "potted_plant", "ripples", "sailing_boat",
                                         "sample_scene", "shape_shifters", "skinned_limbs", "walking_figure",
                                         "wind_chimes", "workshop", "wrecking_ball"),
                         [](const auto &sample) { return std::string(sample.param); });

} // namespace
