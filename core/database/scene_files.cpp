#include "core/database/scene_files.h"

#include <filesystem>
#include <tuple>
#include <vector>

#include "core/system/latin.h"

namespace fs = std::filesystem;

// From SCENES on. Names that begin with "." are no scenes, and no folders.
static std::vector<std::string> sceneFiles(const std::string &database)
{
    const fs::path scenes = fs::path(VN_diskPath(database)) / "SCENES";
    std::vector<std::string> files;
    std::error_code ignored;
    fs::recursive_directory_iterator entry(scenes, fs::directory_options::skip_permission_denied, ignored);
    for (; !ignored && entry != fs::recursive_directory_iterator(); entry.increment(ignored)) {
        const std::string name = entry->path().filename();
        if (name.starts_with('.'))
            entry.disable_recursion_pending();
        else if (name.ends_with(".dsc"))
            files.push_back(entry->path().lexically_relative(scenes));
    }
    return files;
}

static std::string withoutFolder(const std::string &file)
{
    return file.substr(file.rfind('/') + 1);
}

// shot.10-0.dsc follows shot.9-0.dsc. Of the same version in two folders the one further up counts.
static bool isEarlier(const std::string &a, const std::string &b)
{
    const std::string x = withoutFolder(a), y = withoutFolder(b);
    return std::tuple(x.size(), x, b.size()) < std::tuple(y.size(), y, a.size());
}

std::string VN_sceneOfFile(const std::string &file)
{
    const std::string name = file.ends_with(".dsc") ? file.substr(0, file.size() - 4) : file;
    const size_t version = name.find_last_not_of("0123456789-");
    const bool isVersioned =
        version != std::string::npos && version + 1 < name.size() && name[version] == '.';
    return isVersioned ? name.substr(0, version) : name;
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

std::string VN_findSceneFile(const std::string &database, const std::string &name)
{
    const bool hasFolder = name.find('/') != std::string::npos;
    std::string latest;
    for (const std::string &file : sceneFiles(database)) {
        const std::string text = VN_utf8FromLatin(hasFolder ? file : withoutFolder(file));
        if ((name == text || name + ".dsc" == text || name == VN_sceneOfFile(text)) &&
            (latest.empty() || isEarlier(latest, file)))
            latest = file;
    }
    return latest;
}
