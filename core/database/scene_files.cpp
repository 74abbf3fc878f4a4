#include "core/database/scene_files.h"

#include <algorithm>
#include <filesystem>
#include <tuple>
#include <vector>

#include "core/database/dbdir/file_scan.h"
#include "core/system/folder_names.h"
#include "core/system/latin.h"

namespace fs = std::filesystem;

// Paths relative to SCENES. Names that begin with "." are neither scenes nor folders. `folder`: searches only this
// folder, which is "" or ends in "/"
static std::vector<std::string> sceneFiles(const std::string &database, const std::string *folder = nullptr)
{
    const fs::path scenes = VN_diskPath(database + "/SCENES");
    const FileScan scan{.root = database + "/SCENES/",
                        .subdir = folder ? VN_latinFromUtf8(*folder) : "",
                        .match = FileMatch::suffix,
                        .argument = "dsc",
                        .recurse = !folder};
    std::vector<std::string> files;
    scanFiles(scan, [&](const FoundFile &file) {
        if (!S_ISDIR(file.status.st_mode) && !file.name.starts_with('.'))
            files.push_back(fs::path(file.path).lexically_relative(scenes));
    });
    return files;
}

static std::string withoutFolder(const std::string &file)
{
    return file.substr(file.rfind('/') + 1);
}

static bool isAtTop(const std::string &file)
{
    return file.find('/') == std::string::npos;
}

// shot.10-0.dsc comes after shot.9-0.dsc. Of the same version in two folders, the shorter path comes last.
static bool isEarlier(const std::string &a, const std::string &b)
{
    const std::string x = withoutFolder(a), y = withoutFolder(b);
    return std::tuple(x.size(), x, b.size()) < std::tuple(y.size(), y, a.size());
}

std::string VN_sceneOfFile(const std::string &file)
{
    const std::string name = file.ends_with(".dsc") ? file.substr(0, file.size() - 4) : file;
    const size_t dot = name.find_last_not_of("0123456789-");
    const bool isVersioned = dot != std::string::npos && dot + 1 < name.size() && name[dot] == '.';
    return isVersioned ? name.substr(0, dot) : name;
}

std::map<std::string, std::string> VN_latestSceneFiles(const std::string &database)
{
    std::map<std::string, std::string> latest;
    for (const std::string &file : sceneFiles(database)) {
        std::string &kept = latest[VN_sceneOfFile(file)];
        if (kept.empty() || isEarlier(kept, file))
            kept = file;
    }
    return latest;
}

std::vector<std::string> VN_versionsOfScene(const std::string &database, const std::string &scene)
{
    std::vector<std::string> versions = sceneFiles(database);
    std::erase_if(versions, [&](const std::string &file) { return VN_sceneOfFile(file) != scene; });
    std::ranges::sort(versions, isEarlier);
    return versions;
}

std::string VN_findSceneFile(const std::string &database, const std::string &name)
{
    const auto refresh = [&](const std::string &folder) {
        return vn_refreshFolder(VN_diskPath(database + "/SCENES/" + folder));
    };
    const auto findLatest = [&](const std::vector<std::string> &files, auto textOf) {
        std::string latest;
        for (const std::string &file : files) {
            const std::string text = VN_utf8FromLatin(textOf(file));
            if ((name == text || name + ".dsc" == text || name == VN_sceneOfFile(text)) &&
                (latest.empty() || isEarlier(latest, file)))
                latest = file;
        }
        return latest;
    };
    if (("/" + name).find("/.") != name.npos)
        return ""; // "../" would lead out of the database
    const std::string folder = name.substr(0, name.rfind('/') + 1);
    refresh(folder);
    const std::vector<std::string> files = sceneFiles(database, &folder);
    const std::string exact = findLatest(files, [](const std::string &file) { return file; });

    // If the top has a scene with this name, its versions aren't searched for in other folders.
    const auto isVersionOfScene = [scene = VN_sceneOfFile(name)](const std::string &file) {
        return VN_utf8FromLatin(VN_sceneOfFile(file)) == scene;
    };
    if (!exact.empty() || !isAtTop(name) || std::ranges::any_of(files, isVersionOfScene))
        return exact;

    // The folder of the latest file may have later versions, which a network disk only shows once it is refreshed.
    const std::string latestFile = findLatest(sceneFiles(database), withoutFolder);
    const bool mayHaveLater = !latestFile.empty() && refresh(latestFile.substr(0, latestFile.rfind('/') + 1));
    return mayHaveLater ? findLatest(sceneFiles(database), withoutFolder) : latestFile;
}
