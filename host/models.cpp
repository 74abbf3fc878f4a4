#include "host/models.h"

#include <stdio.h>
#include <stdlib.h>

#include <filesystem>

#include "host/job.h"
#include "host/places.h"
#include "sceneapi/sceneapi.h"

namespace fs = std::filesystem;

bool isModelFile(const std::string &path)
{
    const std::string suffix = fs::path(path).extension();

    return suffix == ".obj" || suffix == ".pol" || suffix == ".mov";
}

static void check(int status, const std::string &sentence)
{
    if (status != 0)
        throw Failure(sentence);
}

void importModel(const std::string &file, const std::string &database)
{
    if (!fs::exists(file))
        throw Failure("There is no model " + file + ".");
    const std::string resources = findResources();
    setenv("VN_DBDIR", resources.c_str(), 0);
    check(QLN_Init(resources.c_str(), 0), "The system can't be started.");

    const fs::path folder = fs::absolute(database).lexically_normal();
    int opened, former, swapped;
    check(fs::exists(folder / "SCENES")
              ? QLN_databaseLoad(folder.c_str(), &opened)
              : QLN_databaseNew(folder.parent_path().c_str(), folder.filename().c_str(), 0, &opened),
          "The database " + database + " can't be opened or made.");
    check(QLN_databaseSwap(0, &opened, &former, &swapped), "The database " + database + " can't be used.");

    QLN_Scene scene;
    QLN_Elem root;
    const std::string name = fs::path(file).stem();
    check(QLN_sceneCreate(&scene), "There is no room for a scene.");
    check(QLN_modelImport(&scene, file.c_str(), &root), "The model " + file + " can't be read.");
    check(QLN_sceneSaveAs(&opened, &scene, name.c_str()), "The scene " + name + " can't be saved.");
    printf("Scene %s is in %s\n", name.c_str(), database.c_str());
}
