/*
 * Lists the scene files of a database and keeps one file name for each scene, the one with the
 * latest version. The scene's name, cut from the file name, is the key under which versions
 * compete. A folder that can't be read gives an empty map.
 */
#include "plugin/scene_files.h"

#include <filesystem>
#include <utility>

namespace fs = std::filesystem;

std::string sceneOfFile(const std::string &file)
{
    const std::string name = file.ends_with(".dsc") ? file.substr(0, file.size() - 4) : file;
    // For shot.2-0 this finds the dot at 4, which leaves shot. For a plain shot it finds the last
    // letter, so nothing is cut.
    const size_t version = name.find_last_not_of("0123456789-");
    const bool versioned =
        version != std::string::npos && version + 1 < name.size() && name[version] == '.';
    return versioned ? name.substr(0, version) : name;
}

std::map<std::string, std::string> latestSceneFiles(const std::string &database)
{
    // shot.10-0.dsc follows shot.9-0.dsc.
    const auto isEarlier = [](const std::string &a, const std::string &b) {
        return std::pair(a.size(), a) < std::pair(b.size(), b);
    };

    std::map<std::string, std::string> latest;
    std::error_code ignored;
    for (const fs::directory_entry &entry : fs::directory_iterator(database + "/SCENES", ignored)) {
        const std::string file = entry.path().filename();
        if (!file.ends_with(".dsc"))
            continue;
        std::string &kept = latest[sceneOfFile(file)];
        if (kept.empty() || isEarlier(kept, file))
            kept = file;
    }
    return latest;
}
