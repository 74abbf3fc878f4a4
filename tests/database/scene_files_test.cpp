/*
 * Checks how scene names are resolved to files below SCENES, and how scenes and their versions are
 * listed. One folder tree serves every check: plain scenes, archived ones, a linked folder, a link
 * that forms a ring and a hidden file. A table then pairs each name with the file it must give,
 * where an empty string means that nothing is found.
 */
#include "core/database/scene_files.h"

#include "tests/folder.h"

namespace
{

TEST(SceneFiles, AreFoundByTheirNames)
{
    const OwnFolder folder;
    const std::filesystem::path scenes = folder / "db/SCENES";
    std::filesystem::create_directories(scenes / "day");
    std::filesystem::create_directories(scenes / "old");
    std::filesystem::create_directories(folder / "elsewhere");
    std::filesystem::create_directory_symlink(folder / "elsewhere", scenes / "link");
    // The link leads from SCENES/day back to SCENES, so a search that followed it would meet the
    // same scenes again, such as day/ring/shot.
    std::filesystem::create_directory_symlink("..", scenes / "day/ring");
    for (const char *file :
         {"db/SCENES/shot.9-0.dsc", "db/SCENES/shot.10-0.dsc", "db/SCENES/old/shot.12-0.dsc",
          "db/SCENES/day/noon.1-0.dsc", "db/SCENES/old/noon.2-0.dsc", "elsewhere/first.1-0.dsc",
          "db/SCENES/.hidden.1-0.dsc"})
        std::ofstream(folder / file);

    const struct {
        const char *name, *file;
    } cases[] = {
        {"shot", "shot.10-0.dsc"}, // although an archived version has a higher number
        {"shot.9-0", "shot.9-0.dsc"},
        {"shot.9-0.dsc", "shot.9-0.dsc"},
        {"shot.12-0", ""}, // this version belongs to another scene
        {"old/shot", "old/shot.12-0.dsc"},
        {"noon", "old/noon.2-0.dsc"}, // the top folder has no such scene
        {"noon.1-0", "day/noon.1-0.dsc"},
        {"day/noon", "day/noon.1-0.dsc"},
        {"day/shot", ""},
        {"first", "link/first.1-0.dsc"},
        {"link/first", "link/first.1-0.dsc"},
        {"sho", ""},
        {"../../elsewhere/first", ""}, // a scene outside would look for its models in this database
    };
    for (const auto &[name, file] : cases)
        EXPECT_EQ(VN_findSceneFile(folder / "db", name), file) << name;

    std::string sceneNames;
    for (const auto &[scene, file] : VN_latestSceneFiles(folder / "db"))
        sceneNames += scene + " ";
    EXPECT_EQ(sceneNames, "day/noon link/first old/noon old/shot shot ");
    // Versions are ordered as numbers: as text, shot.10-0 would come before shot.9-0. The archived
    // shot.12-0 is left out, since it belongs to old/shot.
    EXPECT_EQ(VN_versionsOfScene(folder / "db", "shot"),
              (std::vector<std::string>{"shot.9-0.dsc", "shot.10-0.dsc"}));
}

} // namespace
