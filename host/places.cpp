#include "host/places.h"

#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <vector>

#include "host/job.h"

namespace fs = std::filesystem;

static fs::path programFolder()
{
    return fs::read_symlink("/proc/self/exe").parent_path();
}

std::string findTool()
{
    return programFolder() / "lumacast.so";
}

// The program lies in the build folder, somewhere below the project.
std::string findResources()
{
    if (const char *chosen = getenv("PELLOR3DIR"))
        return std::string(chosen) + "/res/qlnRsrc";

    for (fs::path folder = programFolder(); folder != folder.root_path(); folder = folder.parent_path())
        if (fs::exists(folder / "rsrc" / "Relations.rsrc"))
            return folder / "rsrc";

    throw Failure("The resource folder rsrc isn't above " + programFolder().string() + ".");
}

// shot.2-0.dsc is version 2 of the scene shot.
static bool isVersionOf(const std::string &file, const std::string &name)
{
    return file == name || file == name + ".dsc" ||
           (file.starts_with(name + ".") && file.ends_with(".dsc") &&
            file.find_first_not_of("0123456789-", name.size() + 1) == file.size() - 4);
}

std::string findScene(const std::string &database, const std::string &name)
{
    const fs::path folder = fs::path(database) / "SCENES";
    if (!fs::is_directory(folder))
        throw Failure("There is no scene database in " + database + ".");

    std::vector<std::string> versions;
    std::string others;
    for (const fs::directory_entry &entry : fs::directory_iterator(folder)) {
        const std::string file = entry.path().filename();
        if (isVersionOf(file, name))
            versions.push_back(file);
        else if (file.ends_with(".dsc"))
            others += (others.empty() ? " It has " : ", ") + file.substr(0, file.size() - 4);
    }
    if (versions.empty())
        throw Failure("There is no scene " + name + " in " + database + "." + others +
                      (others.empty() ? "" : "."));

    // Longer numbers are higher.
    return *std::max_element(versions.begin(), versions.end(),
                             [](const std::string &a, const std::string &b) {
                                 return std::pair(a.size(), a) < std::pair(b.size(), b);
                             });
}

std::string prepareOutput(const std::string &chosen, const std::string &name)
{
    std::error_code reason;
    const bool isFolder = chosen.ends_with('/') || fs::is_directory(chosen, reason);
    const fs::path prefix = chosen.empty() || isFolder ? fs::path(chosen) / name : fs::path(chosen);

    const fs::path folder = prefix.has_parent_path() ? prefix.parent_path() : ".";
    fs::create_directories(folder, reason);
    if (!reason && access(folder.c_str(), W_OK) != 0)
        reason = std::error_code(errno, std::generic_category());
    if (reason)
        throw Failure("Pictures can't be written to " + folder.string() + ": " + reason.message() + ".");

    return folder / prefix.filename();
}
