/*
 * Finds the program's own files, the scene files of a database and the place for new pictures, and
 * explains in a Failure what is wrong if that isn't possible. The resources are searched for from
 * the folder of the running program, not from the current one. findScene is the centre for scenes:
 * it turns the user's words into an existing, undamaged file, and most helpers here only serve to
 * make its refusals precise. prepareOutput works out the names for the frames and makes sure that
 * their folder exists and can be written to.
 */
#include "host/places.h"

#include <strings.h>
#include <unistd.h>

#include <cstring>
#include <filesystem>
#include <set>

#include "core/database/scene_files.h"
#include "core/database/scenefile.h"
#include "core/system/latin.h"
#include "core/system/temporary.h"
#include "host/job.h"

namespace fs = std::filesystem;

// On Linux this link leads to the running program, whatever the current folder or PATH is.
static fs::path programFolder()
{
    return fs::read_symlink("/proc/self/exe").parent_path();
}

std::string findTool()
{
    return programFolder() / "lumacast.so";
}

// The program is in the build folder, somewhere below the project's folder with the resources.
std::string findResources()
{
    // The chosen folder is returned without a look at whether it exists.
    if (const char *chosen = getenv("PELLOR3DIR"))
        return std::string(chosen) + "/res/qlnRsrc";

    // From /p/build/bin, the folders /p/build/bin, /p/build and /p are tried in this order; the
    // root itself isn't. A file inside rsrc is asked for, so that another folder of that name
    // doesn't end the search.
    for (fs::path folder = programFolder(); folder != folder.root_path(); folder = folder.parent_path())
        if (fs::exists(folder / "rsrc" / "Relations.rsrc"))
            return folder / "rsrc";

    throw Failure("The resource folder rsrc isn't above " + programFolder().string() + ".");
}

std::string findDatabaseList(const std::string &resources)
{
    const char *home = getenv("HOME");
    std::error_code unreadable;
    // The home folder is preferred, but only if it has a list. With the error code, an unreadable
    // home counts as one without a list and doesn't throw.
    return home && fs::exists(fs::path(home) / "DatabaseDir.rsrc", unreadable) ? home : resources;
}

static bool isWhole(const fs::path &path)
{
    return fs::is_regular_file(path) && VN_dbDescriptionIsWhole(path.c_str()); // a pipe would never end
}

// Returns the latest undamaged version before this one, or "".
static std::string nameVersionBefore(const std::string &database, const fs::path &folder,
                                     const std::string &file)
{
    std::string before;
    // Each whole version replaces the one before, so the last one ahead of `file` remains. This
    // relies on the list being in order of age.
    for (const std::string &version : VN_versionsOfScene(database, VN_sceneOfFile(file))) {
        if (version == file)
            break;
        if (access((folder / version).c_str(), R_OK) == 0 && isWhole(folder / version))
            before = version;
    }
    // Removes the ending; an empty name stays empty, as rfind then gives npos.
    return VN_utf8FromLatin(before.substr(0, before.rfind('.')));
}

static void checkDescription(const std::string &database, const fs::path &folder, const std::string &file)
{
    const fs::path path = folder / file;
    // Tested apart from damage, so that missing rights aren't reported as a damaged file.
    if (access(path.c_str(), R_OK) != 0)
        throw Failure("The scene file " + path.string() + " can't be read: " + strerror(errno) + ".");
    if (isWhole(path))
        return;
    const std::string before = nameVersionBefore(database, folder, file);
    throw Failure("The scene file " + path.string() + " is damaged." +
                  (before.empty() ? "" : " The version before it is whole: " + before + "."));
}

// Without this check, a folder that can't be read would seem to be empty.
static void checkFolder(const fs::path &folder)
{
    // Other errors pass, such as a missing folder: findScene has its own sentences for them.
    if (access(folder.c_str(), R_OK | X_OK) != 0 && errno == EACCES)
        throw Failure("The scenes in " + folder.string() + " can't be read: " + strerror(errno) + ".");
}

// "day" and "noon" give " It has day, noon." The space in front lets callers append it to a
// sentence.
std::string listedNames(const std::set<std::string> &names)
{
    std::string sentence;
    for (const std::string &name : names)
        sentence += (sentence.empty() ? " It has " : ", ") + name;
    return names.empty() ? "" : sentence + ".";
}

void refuseSceneFile(const std::string &path)
{
    if (!path.ends_with(".dsc"))
        return;
    const std::string fullPath = fs::absolute(path).lexically_normal(), chapter = "/SCENES/";
    // "/films/SCENES/day/noon.dsc" is split into the database "/films" and the scene "day/noon".
    // The last SCENES counts, if there are several. Files outside such a folder aren't refused
    // here.
    const size_t end = fullPath.rfind(chapter);
    if (end == std::string::npos)
        return;

    const fs::path database = fullPath.substr(0, end);
    const std::string scene = fs::path(fullPath.substr(end + chapter.size())).replace_extension(),
                      databaseName =
                          path.starts_with('/') ? database : database.lexically_proximate(fs::current_path());
    // Names with spaces get quotes, so that the suggestion can be used in a command line.
    const auto quoted = [](const std::string &name) {
        return name.find(' ') == std::string::npos ? name : "'" + name + "'";
    };
    throw Failure("Name database and scene in place of the scene's file: " + quoted(databaseName) + " " +
                      quoted(scene),
                  WRONG_ARGUMENTS);
}

// Returns the existing versions if the named version of a scene is missing. "noon" can also mean day/noon, like in
// VN_findSceneFile.
static std::set<std::string> versionsInPlaceOf(const std::string &database, const std::string &name)
{
    std::set<std::string> versions;
    // The slash makes whole names match: "/day/noon" ends with "/noon", but "/afternoon" doesn't.
    const std::string scene = "/" + VN_sceneOfFile(name);
    for (const auto &[other, latest] : VN_latestSceneFiles(database))
        if (("/" + VN_utf8FromLatin(other)).ends_with(scene))
            for (const std::string &file : VN_versionsOfScene(database, other))
                versions.insert(VN_utf8FromLatin(fs::path(file).replace_extension()));
    return versions;
}

std::string findScene(const std::string &database, const std::string &name)
{
    const fs::path folder = fs::path(VN_diskPath(database)) / "SCENES";
    checkFolder(folder);
    if (!fs::is_directory(folder)) {
        // The user may have given a scene's file in place of the database; that gets the more
        // helpful answer.
        refuseSceneFile(database);
        throw Failure("There is no scene database in " + database + ".");
    }

    const std::string file = VN_findSceneFile(database, name);
    if (file.empty()) {
        // The explanations go from the special to the general: a subfolder that can't be read, a
        // path to a scene file, a missing version, and at last an unknown scene. Each throws if it
        // applies, so the order decides what the user reads.
        checkFolder(VN_diskPath(folder / fs::path(name).parent_path()));
        refuseSceneFile(name);
        if (const auto versions = versionsInPlaceOf(database, name); !versions.empty())
            throw Failure("There is no version " + name + " in " + database + "." + listedNames(versions));
        std::set<std::string> others;
        for (const auto &[scene, latest] : VN_latestSceneFiles(database))
            others.insert(VN_utf8FromLatin(scene));
        const std::string sentence = name.empty() ? "Name a scene of " + database + ", too."
                                                  : "There is no scene " + name + " in " + database + ".";
        throw Failure(sentence + listedNames(others), name.empty());
    }

    checkDescription(database, folder, file);
    return file;
}

void makeFolder(const std::string &folder, const std::string &forWhat)
{
    std::error_code reason;
    fs::create_directories(folder, reason);
    // An existing folder is no error for create_directories, so only a trial file shows whether it
    // can be written to. Its errno is turned into an error code, and both failures share one
    // sentence.
    if (!reason && !Temporary().makeFile(folder))
        reason = std::error_code(errno, std::generic_category());
    if (reason)
        throw Failure(forWhat + " can't be written to " + folder + ": " + reason.message() + ".");
}

std::string prepareOutput(const std::string &chosen, const std::string &name)
{
    std::error_code reason;
    // A slash at the end means a folder even if there is none yet; makeFolder creates it below.
    const bool isFolder = chosen.ends_with('/') || fs::is_directory(chosen, reason);
    fs::path names = chosen;
    // For the scene "day/noon", "out/" becomes "out/noon.####", and "out/noon.png" does too, as
    // .png is removed and the number added below. "out/a.##.png" keeps its own group and becomes
    // "out/a.##". The suffix is left out because PictureFiles appends it.
    if (chosen.empty() || isFolder)
        names /= VN_utf8FromLatin(fs::path(name).filename()) + ".####"; // a scene can be called #1
    else if (const std::string ending = names.extension(); strcasecmp(ending.c_str(), ".png") == 0)
        names.replace_extension();
    if (names.filename().string().find('#') == std::string::npos)
        names += ".####";

    makeFolder(names.has_parent_path() ? names.parent_path() : ".", "Pictures");
    return names;
}
