/*
 * Takes the program from its arguments to its running modules. The order of calls matters:
 * startCore sets up the list of databases that findDatabase searches, openScreen creates the
 * window and canvases, and only then do loadScene and runModules have something to work on. The
 * functions that deal with a scene or database pass Options to findDatabase, which may add a
 * folder to VN_dbdir, so a later call finds it listed. VN_pDbiin and VN_pDbiout hold the current
 * database between these calls.
 */
#include "vant/application.h"

#include <filesystem>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <unistd.h>

#include "core/database/dbdir.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/scene_files.h"
#include "core/database/scenefile.h"
#include "core/model/active_module.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/view.h"
#include "core/opensyst/custom_effect.h"
#include "core/system/event.h"
#include "core/system/hardware.h"
#include "core/system/latin.h"
#include "core/system/log.h"
#include "core/system/parallel.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "core/system/thread.h"
#include "core/system/user.h"
#include "draw/colour_map.h"
#include "draw/graphic_start.h"
#include "draw/over_picture.h"
#include "editor/database/setupfile.h"
#include "editor/devices/tablet.h"
#include "editor/effects/custom_effect.h"
#include "editor/system/hardware.h"
#include "editor/ui/canvas.h"
#include "editor/ui/event.h"
#include "editor/ui/module.h"
#include "editor/ui/status.h"
#include "editor/ui/user.h"
#include "editor/view/layout.h"
#include "editor/view/view.h"
#include "host/job.h"
#include "host/memory.h"
#include "host/places.h"
#include "platform/gl/gl.h"
#include "platform/gl/screen_size.h"
#include "sceneapi/scene.h"

namespace fs = std::filesystem;

// Expects the arguments without the program's name. The first fault ends the reading, and fields
// filled until then keep their values.
const char *readOptions(int count, const char *const *arguments, Options *options)
{
    for (int i = 0; i < count; ++i) {
        const std::string argument = arguments[i];
        // For "-d shots res", the first round points value at database and stores "shots", and the
        // next one starts at "res". Null marks an argument that isn't a known option.
        std::string *value = argument == "-d"          ? &options->database
                             : argument == "-l"        ? &options->scene
                             : argument == "-geometry" ? &options->geometry
                                                       : nullptr;
        if (value && i + 1 == count)
            return "The last option needs something behind it.";
        // Whatever follows an option is taken unseen, even with a dash: "-d -l" names a database
        // "-l".
        if (value)
            *value = arguments[++i];
        else if (argument[0] == '-')
            return "There are only the options -d, -l and -geometry.";
        else if (options->resources.empty())
            options->resources = argument;
        else
            return "There is one resource directory.";
    }
    if (!options->geometry.empty() && !gl::isgeometry(options->geometry.c_str()))
        return "A geometry looks like this: 1600x900+0+0.";
    return options->resources.empty() ? "The resource directory is missing." : nullptr;
}

// ---- The core: started as for programs without a screen, then extended

// Each user has a list of databases, which starts as a copy of the installed one.
static std::string databaseList(const fs::path &resources)
{
    const char *const name = "DatabaseDir.rsrc", *const home = getenv("HOME");
    std::error_code error;
    // A list the user already has is left alone. With the error argument a failed copy doesn't
    // throw, and the search below goes ahead regardless.
    if (home)
        fs::copy_file(resources / name, fs::path(home) / name, fs::copy_options::skip_existing, error);
    return findDatabaseList(resources);
}

bool startCore(const Options &options)
{
    keepMemory();
    // The 0 lets a VN_DBDIR that is already in the environment win over the list found here.
    setenv("VN_DBDIR", databaseList(options.resources).c_str(), 0);
    if (const int status = QLN_Init(options.resources.c_str(), /*loadDatabases=*/1)) {
        fprintf(stderr, "vant: the resources in %s can't be used (%d)\n", options.resources.c_str(), status);
        return false;
    }

    // Commands and drawing use these threads all the time, so they are kept until the process ends. The pointer is
    // stored so that leak checkers don't report them.
    [[maybe_unused]] static const VN_KeepThreads *volatile threads = new VN_KeepThreads;

    VN_standaloneRenderer = 0;
    VN_schematicNoRefresh(0);
    VN_historySetActive(1);
    return true;
}

// ---- The screen

static void openMainWindow()
{
    vn_setUser(vn_editorUser());
    VN_checkHardware();
    // Position and missing border are requests for the next winopen, so they come before it.
    // Double buffering takes effect with gconfig.
    gl::prefposition(0, VN_xmaxscreen, 0, VN_ymaxscreen);
    gl::noborder();
    VN_sysid = gl::winopen("Lumacast");
    gl::doublebuffer();
    gl::gconfig();
    VN_graphicInit();
}

// Reads the screen of each module and adds the module's effects to its menus. The first screen contains the dialogs of
// all modules.
static bool readScreens(const std::string &resources)
{
    // A row's position becomes the module's index in VN_network, so the rows must follow the order
    // of the VN_MODULE constants.
    static constexpr struct {
        const char *file;
        __VN_CustomStatus *effects;
    } modules[VN_MODULE_COUNT] = {{"Model", &VN_cusModel},
                                  {"Motion", &VN_cusMotion},
                                  {"Actor", &VN_cusActor},
                                  {"Matter", &VN_cusMatter},
                                  {"Tools", &VN_cusTools}};
    for (int i = 0; i < VN_MODULE_COUNT; ++i) {
        __VN_CustomStatus *effects = modules[i].effects;
        const std::string file = resources + "/" + modules[i].file + ".rsrc";
        VN_network[i] = {0, i, VN_canvasRead(file.c_str(), /*verbose=*/1, &effects, /*listCount=*/1, i), 0};
        if (!VN_network[i].canvas)
            return false;
    }
    VN_activeCanvas = VN_network[VN_MODULE_MODEL].canvas;
    VN_cusSetupDynamicMenus();
    return true;
}

bool openScreen(const std::string &resources)
{
    openMainWindow();
    VN_eventInitPos();
    VN_colorMapStore(VN_DESKTOP_COLOURS);
    if (!VN_canvasReadColor((resources + "/Colours.rsrc").c_str(), /*verbose=*/1) || !readScreens(resources))
        return false;
    VN_colorMapStore(VN_PROGRAM_COLOURS);
    // A positive result is an errno value, so 2 prints "No such file or directory"; a negative one
    // has no system text.
    if (const int fault = VN_windowReadInit((resources + "/Views.rsrc").c_str())) {
        fprintf(stderr, "vant: the views' layout in %s can't be read: %s\n", resources.c_str(),
                fault > 0 ? strerror(fault) : "it is damaged");
        return false;
    }
    VN_showSceneCamera();

    VN_logOpen();
    VN_statusInitPath();
    VN_statusOpenFile();
    VN_initEvent();
    VN_tabletInit();
    VN_supraKeysLoadFromServer(VN_homedir, VN_userPrefKeysRsrc);
    VN_initDefault();
    return true;
}

// ---- The scene

static VN_DbInfo *findDatabase(const std::string &name)
{
    // This is null if there is no current database, so callers have to check even when no name was
    // given.
    if (name.empty())
        return VN_pDbiin;
    if (VN_DbInfo *listed = VN_dbDirGetDatabaseFromName(&VN_dbdir, name.c_str()))
        return listed;
    // The last folder of a listed path also counts: "shots" finds "/disk/shots". A listed database
    // thus wins over a folder of that name in the working directory.
    for (int i = 0; i < VN_dbdir.count; ++i)
        if (fs::path(VN_dbdir.dbs[i]->path).filename() == name)
            return VN_dbdir.dbs[i];

    std::error_code error;
    const fs::path path = fs::canonical(name, error);
    if (error || !fs::is_directory(path / "SCENES"))
        return nullptr;
    // Compares the folders themselves rather than their spelling, so one that is listed through a
    // symbolic link isn't added twice. A listed folder that no longer exists just doesn't match.
    for (int i = 0; i < VN_dbdir.count; ++i)
        if (fs::equivalent(VN_dbdir.dbs[i]->path, path, error))
            return VN_dbdir.dbs[i];
    // The path is local to this function, so the list gets copies that outlive it.
    VN_DbInfo *db = VN_dbDirAddDatabase(&VN_dbdir, strdup(path.filename().c_str()), strdup(path.c_str()));
    if (db)
        VN_dbDatabaseListChapters(VN_elemDicts[VN_procData->dictIndex], db, /*quiet=*/0);
    return db;
}

// Returns the scene's file without suffix, or the name as it was given if there is no such file.
static std::string findVersion(const VN_DbInfo *db, const std::string &scene)
{
    const std::string file = VN_findSceneFile(db->path, VN_utf8FromLatin(scene));
    // Cuts the last four characters: a result of 12 characters keeps 8.
    return file.empty() ? scene : file.substr(0, file.size() - 4);
}

// Replaces any scene in the options, with "" if database or scene is missing. The name from
// VN_dbGetLatestScene belongs to this function, which frees it.
bool findLatestScene(Options *options)
{
    VN_DbInfo *db = findDatabase(options->database);
    char *latest = db ? VN_dbGetLatestScene(db) : nullptr;
    options->scene = latest ? latest : "";
    free(latest);
    return !options->scene.empty();
}

// VN_pDbiin and VN_pDbiout aren't touched here. If loadScene has made this database the current
// one, the caller must set both to another, as loadRescued does.
void forgetDatabase(const Options &options)
{
    if (VN_DbInfo *db = findDatabase(options.database))
        VN_dbDatabaseDelete(&VN_dbdir, db, /*deleteFiles=*/0, /*onlyIfEmpty=*/0, /*writeList=*/0,
                            /*listDir=*/nullptr);
}

// Needs only the core, so main can report a wrong name on the terminal before a window opens.
std::string whatIsMissing(const Options &options)
{
    VN_DbInfo *db = findDatabase(options.database);
    if (!db && !options.database.empty())
        return "There is no scene database in " + options.database + ".";
    if (options.scene.empty())
        return "";
    // Only an empty database name gets this far without a database, since the first test has dealt
    // with the others.
    if (!db)
        return "No scene database is listed, and none was named.";
    // The file that is found doesn't matter here, only whether findScene throws.
    try {
        findScene(db->path, VN_utf8FromLatin(options.scene));
        return "";
    } catch (const Failure &reason) {
        return reason.what();
    }
}

bool loadScene(const Options &options)
{
    VN_DbInfo *db = findDatabase(options.database);
    // Comes before the test for an empty scene, so that the database becomes current even if
    // nothing is loaded. main relies on this after a rescue.
    if (db)
        VN_pDbiin = VN_pDbiout = db;
    if (options.scene.empty())
        return true;
    if (!db)
        return false;

    VN_cursorChange(VN_CURSOR_BUSY);
    const std::string scene = findVersion(db, options.scene);
    const int loaded = VN_dbLoadScene(VN_elemDicts[VN_procData->dictIndex], db, scene.c_str());
    VN_cursorChange(VN_CURSOR_NORMAL);
    // Done after a failed load too, so the view gets its shape in either case.
    if (!vn_isOverPicture(*VN_mdlPers))   // the view has the shape of that picture
        VN_getWindowViewport(VN_mdlPers); // gives the view the shape of the scene's pictures
    if (!loaded)
        VN_displayStatusError(("The scene " + scene + " can't be loaded").c_str());
    return loaded;
}

// ---- The modules

bool runModules()
{
    VN_Event *event = nullptr;
    do {
        // VN_active is read anew in each round, so the module that is active after a
        // VN_EVENT_LEAVE runs next.
        VN_clientActivate(VN_active, /*views=*/1);
        VN_moduleRun(VN_active, &event);
    } while (event && event->type == VN_EVENT_LEAVE);
    // Any event other than VN_EVENT_LEAVE ends the loop as a quit; a null one means that the
    // display is lost.
    return event;
}
