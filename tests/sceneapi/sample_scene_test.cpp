// Scenes saved by one process must be readable by another. The sample program writes its scenes; this process loads and
// saves them again, and the files are compared.

#include <map>

#include "core/system/process.h"
#include "tests/built.h"
#include "tests/sceneapi/databases.h"

namespace
{

// Loads scenes that another program wrote, saves each into a database of its own and compares the
// new files with the first ones byte by byte. SetUp runs the program and then loads its database,
// in this order, since the program creates it. The files are held as maps from relative path to
// content, so those of two databases can be matched by key.
class SampleScenes : public Databases
{
  protected:
    void SetUp() override
    {
        Databases::SetUp();
        const std::string target = path("shots");
        const std::string program = built("sample_scene");
        const char *const arguments[] = {program.c_str(), target.c_str(), "50000", nullptr};
        ASSERT_EQ(0, VN_runProgram(arguments));
        ASSERT_EQ(0, QLN_databaseLoad(target.c_str(), &shots));
    }

    // Returns the files of a scene by chapter and name.
    std::map<std::string, std::string> filesOf(const std::string &database) const
    {
        std::map<std::string, std::string> files;
        for (const auto &entry : std::filesystem::recursive_directory_iterator(path(database)))
            if (entry.is_regular_file() && entry.path().filename() != "Chapter.rsrc")
                files[entry.path().lexically_relative(path(database))] =
                    read(entry.path().lexically_relative(folder));
        return files;
    }

    int shots = 0;
};

TEST_F(SampleScenes, ComeBackAsTheyWere)
{
    const std::map<std::string, std::string> saved = filesOf("shots");
    for (const char *name : {"sample", "close_up", "landscape"}) {
        QLN_Scene scene;
        ASSERT_EQ(0, QLN_sceneCreate(&scene));
        ASSERT_EQ(0, QLN_sceneLoad(&shots, name, &scene)) << name << said();
        // With one database for each scene, the files found there belong to this save alone.
        const int copy = makeDatabase(name);
        ASSERT_EQ(0, QLN_sceneSave(&copy, &scene)) << name << said();

        const std::map<std::string, std::string> again = filesOf(name);
        // If nothing had been saved, the loop below would have nothing to compare and would pass.
        EXPECT_TRUE(again.contains(std::string("SCENES/") + name + ".1-0.dsc"));
        // The walk goes over the copy, because shots holds the files of all three scenes.
        for (const auto &[file, content] : again) {
            const auto former = saved.find(file);
            // This must stop the test, as the next line reads through the iterator.
            ASSERT_NE(saved.end(), former) << name << ": " << file << " is new";
            EXPECT_TRUE(former->second == content) << name << ": " << file;
        }
        QLN_sceneDestroy(&scene);
    }
}

} // namespace
