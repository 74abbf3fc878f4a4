/*
 * Sets up one running program with a database in a temporary home folder, and gives tests ways to
 * save, reopen and replace its scene. walkedProgram() starts it once; keepScene() leaves a copy of
 * the database in "saved", from which useOwnFolder() gives a test its own. toldByChild() runs work
 * in a forked process whose changes don't come back. The functions share the global scene,
 * VN_pDbiin and VN_pDbiout, and switch VN_standaloneRenderer on around steps that might ask
 * questions.
 */
#include "tests/walk/program.h"
#include "core/model/delete_all.h"

#include <gtest/gtest.h>
#include <sched.h>
#include <stdlib.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <fstream>
#include <sstream>

#include "core/anim/updlist.h"
#include "core/database/dbdir.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/playctrl.h"
#include "core/database/scene_info.h"
#include "core/database/sceneelem.h"
#include "core/database/scenefile.h"
#include "core/database/scenefile/load_steps.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "tests/built.h"
#include "tests/walk/scene.h"
#include "vant/application.h"

namespace fs = std::filesystem;

// Saves the current scene into the database "walk" and copies that to "saved".
static bool keepScene(const fs::path &home)
{
    VN_sceneUpdate(float(VN_frameCurrent) / VN_frameRate); // so that the files match what the tests find
    VN_standaloneRenderer = 1;                             // no questions yet
    vn_edGetDirtyFlags(vn_currentDict());
    const bool isSaved = VN_dbSaveScene(VN_pDbiout, vn_currentDict(), /*backup=*/0, /*selectedOnly=*/0,
                                        /*oldName=*/nullptr, /*noNameCheck=*/0);
    VN_standaloneRenderer = 0;
    // The old copy has to go first, as fs::copy without an overwrite option fails on files that
    // exist already.
    fs::remove_all(home / "saved");
    fs::copy(home / "walk", home / "saved", fs::copy_options::recursive);
    // Dialogs list the newest folder first. Their order must not depend on how long this has taken.
    const auto before = fs::file_time_type::clock::now() - std::chrono::hours(1);
    // Comes after the copying, since adding entries to a folder renews its time.
    for (const char *folder : {"db", "saved", "walk"})
        fs::last_write_time(home / folder, before);
    return isSaved;
}

static WalkedProgram start()
{
    unsetenv("DISPLAY");
    unsetenv("VN_DBDIR");
    const fs::path home = fs::temp_directory_path() / "home", project = fs::current_path();
    Options options;
    // Made absolute before the working directory changes below, or a relative path would no longer
    // be found.
    options.resources = fs::absolute(built("rsrc"));
    fs::create_directories(home / "db");
    fs::current_path(home); // for files that commands write
    setenv("HOME", home.c_str(), 1);
    setenv("PWD", home.c_str(), 1);
    std::ofstream(home / "DatabaseDir.rsrc") << "\n";
    VN_DbInfo *db = nullptr;
    if (startCore(options) && openScreen(options.resources))
        VN_dbCreateDatabase(vn_currentDict(), &VN_dbdir, &db, &VN_cid, "walk", (home / "walk").c_str(),
                            home.c_str(), /*writeList=*/0);
    if (!db)
        return {home, project, false, false};

    std::string wanted = getenv("WALK_SCENE") ? getenv("WALK_SCENE") : "";
    // Decided before the plus is cut off, so "plain+" builds the plain scene and adds to it but
    // isn't reported as plain. "tied+" works likewise, and "db:scene" loads a scene from another
    // database.
    const bool isPlain = wanted.empty() || wanted == "plain", isAdded = wanted.ends_with('+');
    if (isAdded)
        wanted.pop_back();
    if (const size_t colon = wanted.find(':'); colon != wanted.npos) {
        options.database = wanted.substr(0, colon);
        options.scene = wanted.substr(colon + 1);
        if (!loadScene(options))
            return {home, project, false, false};
    }
    // Set after loading, so that a scene from another database is saved into "walk" and not back
    // to where it came from.
    VN_pDbiin = VN_pDbiout = db;
    if (wanted == "tied")
        makeTiedScene(home);
    else if (isPlain || wanted == "plain")
        makeWalkedScene(home);
    if (isAdded)
        addToValues({});
    return {home, project, keepScene(home), isPlain};
}

const WalkedProgram &walkedProgram()
{
    // The first call runs start() and later ones return the same object. It is never deleted, so
    // no destructor runs at exit.
    static const WalkedProgram &program = *new WalkedProgram(start());
    return program;
}

void openTiedScene()
{
    const fs::path &home = walkedProgram().home;
    VN_standaloneRenderer = 1; // no questions
    VN_deleteAll();
    VN_standaloneRenderer = 0;
    makeTiedScene(home);
    // Replaces "saved" too, so later calls of useOwnFolder() hand out the tied scene.
    EXPECT_TRUE(keepScene(home));
}

fs::path useOwnFolder(const std::string &name)
{
    const fs::path &home = walkedProgram().home, own = home / name;
    fs::remove_all(own); // left by another test
    fs::create_directories(own);
    fs::copy(home / "saved", own / "walk", fs::copy_options::recursive);
    setenv("HOME", own.c_str(), 1);
    // The path is heap memory owned by the database entry, so its replacement must come from
    // strdup as well. After start() input and output are the same entry, and saves go to the new
    // folder too.
    free(std::exchange(VN_pDbiin->path, strdup((own / "walk").c_str())));
    vn_elemdictSetOriginDB(vn_currentDict(), VN_pDbiin->path);
    VN_dbSetChapter(VN_pDbiin, "MODELS");
    VN_dbfilepathBuild(VN_pDbiin);
    // Going on would let commands write their files into another folder.
    if (chdir(own.c_str()) != 0)
        _exit(1);
    return own;
}

void stayOnProcessor(int number)
{
    cpu_set_t own;
    // The mask holds a single processor, and 0 stands for the calling thread. Processes forked
    // later inherit it.
    CPU_ZERO(&own);
    CPU_SET(number, &own);
    sched_setaffinity(0, sizeof own, &own);
}

std::string toldByChild(const std::function<void(std::ostream &)> &work)
{
    int ends[2];
    if (pipe(ends) != 0)
        return "no pipe";
    const pid_t process = fork();
    if (process == 0) {
        std::ostringstream text;
        // The text is collected first and sent once the work is done, so a crash during the work
        // sends none of it.
        work(text);
        FILE *out = fdopen(ends[1], "w");
        fwrite(text.str().data(), 1, text.str().size(), out);
        fclose(out);
        // Leaves without the exit handlers and without flushing stdio buffers inherited from the
        // parent, which would write their content twice.
        _exit(0);
    }
    // While the parent keeps this end open, read() would never report the end of the text.
    close(ends[1]);
    std::string text;
    char block[4096];
    // Reading has to come before waitpid(): a pipe holds a limited amount, and a child with more
    // to write would wait forever for a reader.
    for (ssize_t count; (count = read(ends[0], block, sizeof block)) > 0;)
        text.append(block, size_t(count));
    close(ends[0]);
    int status = -1;
    waitpid(process, &status, 0);
    // This is the raw status of waitpid(), so exit code 1 appears as 256.
    return status == 0 ? text : text + "\nended with " + std::to_string(status);
}

void saveCurrent(bool withEditor)
{
    VN_standaloneRenderer = 1;
    VN_tellsProgress = 0;
    vn_edGetDirtyFlags(vn_currentDict());
    EXPECT_TRUE(VN_dbSaveScene(VN_pDbiout, vn_currentDict(), 0, 0, nullptr, 0));
    VN_standaloneRenderer = !withEditor;
}

void reopenCurrent(bool withEditor)
{
    // Copied as a string because VN_deleteAll() comes before its use. The scene is read back from
    // the database, so changes that weren't saved are lost.
    const std::string scene = VN_elemdictCreateDefaultDsc(vn_currentDict())->listNode->fullName;
    VN_standaloneRenderer = 1;
    VN_deleteAll();
    VN_standaloneRenderer = !withEditor;
    EXPECT_TRUE(VN_dbLoadScene(vn_currentDict(), VN_pDbiin, scene.c_str()));
    VN_standaloneRenderer = 0;
}

Sample loadSample(const std::string &name)
{
    const std::string folder = walkedProgram().home / name,
                      program = walkedProgram().project / built(name.c_str());
    const char *const arguments[] = {program.c_str(), folder.c_str(), nullptr};
    VN_standaloneRenderer = 1;
    VN_tellsProgress = 0;
    VN_deleteAll();
    VN_standaloneRenderer = 0;
    fs::remove_all(folder); // left by another test
    // The sample program gets the folder as its argument and is expected to leave a database
    // there. If it fails, the result is empty, and the former scene is already deleted.
    if (VN_runProgram(arguments) != 0)
        return {};
    std::string scene;
    for (const auto &file : fs::directory_iterator(folder + "/SCENES"))
        if (file.path().extension() == ".dsc")
            scene = std::max(scene, file.path().stem().string());
    // Input and output both move to the sample's database, so saveCurrent() and reopenCurrent()
    // work on it from here on.
    VN_pDbiin = VN_pDbiout = VN_dbDirAddDatabase(&VN_dbdir, strdup(name.c_str()), strdup(folder.c_str()));
    VN_dbDatabaseListChapters(vn_currentDict(), VN_pDbiin, /*quiet=*/1);
    return {folder, VN_dbLoadScene(vn_currentDict(), VN_pDbiin, scene.c_str()) ? scene : ""};
}
