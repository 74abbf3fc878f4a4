/*
 * Moves files out of a temporary folder by renaming them, and turns names into UTF-8 file names.
 */
#include "plugin/work_folder.h"

#include <algorithm>
#include <filesystem>

#include "core/system/latin.h"

namespace fs = std::filesystem;

bool WorkFolder::move(const std::string &file, const std::string &target)
{
    std::error_code reason;
    // Fails if the target is on another file system.
    fs::rename(fs::path(path()) / file, target, reason);
    return !reason;
}

std::string asFileName(std::string name)
{
    std::replace(name.begin(), name.end(), '/', '_');
    return VN_utf8FromLatin(name);
}
