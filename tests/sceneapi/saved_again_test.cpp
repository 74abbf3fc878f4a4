// After a scene was loaded, played and saved a second time, models that depend on others must still move as before.

#include <sys/wait.h>
#include <unistd.h>

#include <set>

#include "core/geometry/patch.h"
#include "sceneapi/settings.h"
#include "tests/sceneapi/saved_sample.h"

// Each case plays one sample scene, saves it to a second database, loads it from there and plays
// it again; all numbers must be exactly equal. The first test does this in one process. The second
// lets a child process load and save while it can't read the files of one chapter, and goes
// through the chapters in turn. Both rely on played(), which gathers the numbers frame by frame.
struct SavedAgain : SavedSample, testing::WithParamInterface<const char *> {
    SavedAgain() : SavedSample(GetParam()) {}

    // Returns the points of all meshes and patches and the positions of all models, for some frames.
    std::vector<std::map<std::string, Points>> played()
    {
        std::vector<std::map<std::string, Points>> frames;
        for (const int frame : {1, 13, 25, 40, 50}) {
            QLN_sceneSetPlayCtrlCurrentFrame(&scene, frame); // formulas use it
            frames.push_back(at(frame));
            qln_inScene(&scene, [&] {
                for (const __VN_GrafNode *node = vn_currentGrafList()->first; node; node = node->next)
                    if (const __VN_Model *model = vn_modelOf(node)) {
                        // For a name that at() has returned, the matrix is added behind its
                        // points; for others a new entry begins. A model that is neither mesh nor
                        // patch thus still shows its position by 16 numbers.
                        Points &numbers = frames.back()[model->name];
                        numbers.insert(numbers.end(), &model->gmat[0][0], &model->gmat[0][0] + 16);
                        if (model->type != VN_MODELTYPE_PATCH)
                            continue;
                        // The cast is valid only because the type was checked just before.
                        const auto *patch = static_cast<const VN_Patch *>(model->definition);
                        for (int i = 0; i < patch->uNbPoints * patch->vNbPoints; ++i)
                            numbers.insert(numbers.end(),
                                           {patch->points[i].x, patch->points[i].y, patch->points[i].z});
                    }
                return 0;
            });
        }
        // The save that follows thus starts from frame 1 and not from the last one played.
        QLN_sceneSetPlayCtrlCurrentFrame(&scene, 1);
        return frames;
    }
};

TEST_P(SavedAgain, AllFramesStayAsTheyWere)
{
    const auto before = played();
    // A scene in which nothing moves would pass the comparison without proving anything.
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

// The colleague may read everything but the files of one chapter.
TEST_P(SavedAgain, PartsComeBackThatAColleagueCouldNotRead)
{
    namespace fs = std::filesystem;
    using fs::perms;
    const auto before = played();
    const int database = makeDatabase("copies");
    ASSERT_EQ(0, QLN_sceneSave(&database, &scene)) << said();
    const bool isRoot = geteuid() == 0; // otherwise all are the same user
    // The other user needs the right to pass through each directory above the databases. The loop
    // ends at /tmp, so as root the folder must be below it.
    for (fs::path above = folder; isRoot && above != fs::path("/tmp"); above = above.parent_path())
        fs::permissions(above, perms::others_exec, fs::perm_options::add);
    const auto reload = [&] {
        return QLN_sceneClear(&scene) == 0 && QLN_sceneLoad(&database, name, &scene) == 0;
    };
    const auto savesAsColleague = [&] {
        // The child has its own copy of the scene, so its work reaches this process through the
        // files alone. It leaves by _exit, which skips the clean-up that belongs to the parent.
        const pid_t colleague = fork();
        if (colleague == 0) {
            const bool isOther =
                !isRoot || (setresgid(70000, 70000, 70000) == 0 && setresuid(70002, 70002, 70002) == 0);
            _exit(isOther && reload() && QLN_sceneSave(&database, &scene) == 0 ? 0 : 7);
        }
        // If waitpid fails, the 1 stays and the save doesn't count as done.
        int status = 1;
        waitpid(colleague, &status, 0);
        return status == 0;
    };

    const auto filesOf = [&](const char *chapter) {
        std::set<fs::path> files;
        for (const auto &entry : fs::recursive_directory_iterator(folder / "copies"))
            if (entry.path().parent_path().filename() == chapter && entry.path().filename() != "Chapter.rsrc")
                files.insert(entry);
        return files;
    };
    // The colleague must be able to create and replace files in these directories, even where it
    // can't read the files.
    for (const auto &entry : fs::recursive_directory_iterator(folder / "copies"))
        if (entry.is_directory())
            fs::permissions(entry, perms::all);

    for (const char *chapter : {"ANIMATION", "CAMERAS", "CLUSTERS", "EXPRESSIONS", "LATTICES", "LIGHTS",
                                "MODELS", "MATERIALS", "SETUP_VANT", "SHAPES", "WAVES"}) {
        SCOPED_TRACE(chapter);
        const std::set<fs::path> files = filesOf(chapter);
        if (files.empty())
            continue;
        // Root's files stay readable for their owner, which shuts out the other user. Without root
        // the colleague is the owner, so nobody may read them.
        for (const fs::path &file : files)
            fs::permissions(file, isRoot ? perms::owner_read : perms::none);
        EXPECT_TRUE(savesAsColleague());
        // The rights must be back before this process loads the scene again.
        for (const fs::path &file : files)
            fs::permissions(file, perms(0644));
        // The save may neither drop the unreadable files nor put others beside them.
        EXPECT_EQ(files, filesOf(chapter));

        ASSERT_TRUE(reload()) << said();
        const auto after = played();
        // The numbers are still those from before the first save, while each turn builds on the
        // files of the turn before. Damage that adds up would show, too.
        for (size_t i = 0; i < before.size(); ++i)
            for (const auto &[model, numbers] : before[i]) {
                const auto entry = after[i].find(model);
                ASSERT_TRUE(entry != after[i].end()) << model;
                EXPECT_TRUE(numbers == entry->second) << model << " in the frame number " << i;
            }
    }
}

INSTANTIATE_TEST_SUITE_P(, SavedAgain,
                         testing::Values("carved_models", "gear_train", "potted_plant", "ripples",
                                         "sailing_boat", "shape_shifters", "skinned_limbs", "workshop",
                                         "wrecking_ball"),
                         [](const auto &sample) { return std::string(sample.param); });
