/*
 * Turns a model file into a scene of a database, and a scene back into a file of models. Both
 * directions check their arguments first and then call openDatabase, which starts the system,
 * loads or makes the database and makes it the current one. The rest works on a local scene, and
 * the first status that check finds to be non-zero ends it with a Failure, so the steps behind it
 * don't run. The import saves its scene at the end; the export only loads one, moves it to a frame
 * and writes it out.
 */
#include "host/models.h"

#include <stdio.h>
#include <stdlib.h>

#include <cerrno>
#include <cstring>
#include <filesystem>

#include "core/system/latin.h"
#include "core/system/temporary.h"
#include "host/job.h"
#include "host/messages.h"
#include "host/places.h"
#include "sceneapi/sceneapi.h"
#include "sceneapi/updatelist.h"

namespace fs = std::filesystem;

// The call in the first argument has already run when this body starts, so the reason is taken
// after it. It is taken on success, too, and then dropped.
static void check(int status, const std::string &sentence)
{
    const std::string why = Messages::takeReason();
    if (status != 0)
        throw Failure(sentence + (why.empty() ? "." : ": " + why));
}

// What openDatabase does if there is no such database
enum IfMissing { FAIL, CREATE };

// Opens the database and returns its number
static int openDatabase(const std::string &database, IfMissing ifMissing)
{
    const std::string resources = findResources();
    // A VN_DBDIR that is already set stays as it is.
    setenv("VN_DBDIR", findDatabaseList(resources).c_str(), /*overwrite=*/0);
    check(QLN_Init(resources.c_str(), /*loadDatabases=*/0), "The system can't be started");

    // In /work, "films/" becomes "/work/films/", whose file name is empty. Its parent is
    // "/work/films", so that QLN_databaseNew gets "/work" and "films" below.
    fs::path folder = fs::absolute(VN_diskPath(database)).lexically_normal();
    if (!folder.has_filename()) // the path ends in "/"
        folder = folder.parent_path();
    int isThere = 0, opened, former, swapped;
    QLN_databaseIsExistent(folder.c_str(), &isThere);
    // With FAIL, a missing database is loaded all the same, so that the failed load provides the
    // status for check.
    int status = isThere || ifMissing == FAIL
                     ? QLN_databaseLoad(folder.c_str(), &opened)
                     : QLN_databaseNew(folder.parent_path().c_str(), folder.filename().c_str(),
                                       /*writeList=*/0, &opened);
    // The second attempt needs a folder that was missing before and is there now. Any other
    // failure keeps its status.
    if (status != 0 && !isThere && QLN_databaseIsExistent(folder.c_str(), &isThere) == 0 && isThere)
        status = QLN_databaseLoad(folder.c_str(), &opened); // another process has just made it
    check(status, "The database " + database + " can't be opened or made");
    check(QLN_databaseSwap(/*input=*/0, &opened, &former, &swapped),
          "The database " + database + " can't be used");

    return opened;
}

void importModel(const std::string &file, const std::string &database)
{
    // All refusals come before openDatabase, which would otherwise leave a new database behind for
    // a mistyped argument.
    refuseSceneFile(file);
    std::error_code unreadable;
    if (fs::is_directory(file, unreadable))
        throw Failure("Name the file for the models, too: --convert " + file + " " + database + " models.obj",
                      WRONG_ARGUMENTS);
    if (!QLN_isModelFile(file.c_str()))
        throw Failure("Models are read from .obj, .pol and .mov files, not from " + file + ".");
    if (!fs::exists(file))
        throw Failure("There is no model " + file + ".");
    const int opened = openDatabase(database, CREATE);

    QLN_Scene scene;
    QLN_Elem root;
    std::string name = VN_latinFromUtf8(fs::path(file).stem());
    check(QLN_sceneCreate(&scene), "There is no room for a scene");
    check(QLN_modelImport(&scene, file.c_str(), &root), "The model " + file + " can't be read");
    check(QLN_sceneAim(&scene, &root), "The camera can't be placed");
    // A distant light gives models of any size light and dark sides.
    QLN_Elem sun;
    // `||` skips the second call if the first one fails, and gives 0 only if both return 0, which
    // check takes for success.
    check(QLN_lightCreate(&scene, VN_LIGHT_INFINITE, &sun) ||
              QLN_lightSetPosition(&scene, &sun, 0.2f, 0.82f, 0.53f),
          "The scene can't have a light");
    // Models from other programs can consist of single surfaces, which are visible from both sides.
    check(QLN_sceneSetRenCtrlBackfaceCullingFlag(&scene, /*on=*/0),
          "The scene can't show both sides of its surfaces");
    check(QLN_sceneSetPlayCtrlEndFrame(&scene, 1), "The scene can't have a single frame"); // no animation
    check(QLN_sceneSetName(&scene, name.c_str()), "No scene can be called " + name);

    // The scene's name can differ from that of the file, as not all characters are allowed.
    int length = 0;
    // The length doesn't count the final zero, so one more byte is offered below. It fits, as a
    // std::string keeps room for a zero behind its last character.
    QLN_sceneGetNameLength(&scene, &length);
    name.resize(length);
    QLN_sceneGetName(&scene, length + 1, name.data());
    check(QLN_sceneSave(&opened, &scene), "The scene " + name + " can't be saved");
    printf("Scene %s is in %s\n", VN_utf8FromLatin(name).c_str(), database.c_str());
}

// Moves the scene to the first chosen frame or, without one, to its own first frame.
static void moveToFrame(const QLN_Scene &scene, const Job &job)
{
    // Each later source wins: 1, then the scene's own first frame, then the last _frameStart in
    // the settings.
    int frame = 1;
    float seconds = 0;
    QLN_sceneGetPlayCtrlStartFrame(&scene, &frame);
    for (const auto &[name, value, option] : job.settings)
        if (name == "_frameStart")
            frame = std::stoi(value);
    QLN_updatelistGet(&scene);
    // `||` completes the first call before the second one reads `seconds`.
    check(QLN_frame2Seconds(&scene, frame, &seconds) || QLN_updatelistEvalScene(&scene, seconds),
          "The scene can't be brought to its frame");
}

void exportModels(const Job &job)
{
    const std::string &file = job.convertTo;
    if (!QLN_sceneExportTakes(file.c_str()))
        throw Failure("Scenes are written into .obj files, not " + file + ".", WRONG_ARGUMENTS);
    // A trial file shows before the scene is loaded whether the folder can be written to. The
    // absolute path gives a bare "a.obj" a parent folder, too.
    if (!Temporary().makeFile(fs::absolute(file).parent_path()))
        throw Failure(file + " can't be written: " + strerror(errno) + ".");
    const std::string name = findScene(job.convertFrom, job.convertScene);
    const int opened = openDatabase(job.convertFrom, FAIL);

    QLN_Scene scene;
    check(QLN_sceneCreate(&scene), "There is no room for a scene");
    check(QLN_sceneLoad(&opened, name.c_str(), &scene), "The scene " + job.convertScene + " can't be loaded");
    moveToFrame(scene, job);
    check(QLN_sceneExport(&scene, file.c_str()), "The models can't be written to " + file);
    printf("The models of %s are in %s\n", job.convertScene.c_str(), file.c_str());
}
