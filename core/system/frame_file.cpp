/*
 * Matches frame numbers to file names on disk, where a number may be padded to four digits. One
 * function tests two paths for a single frame, the other scans a folder.
 */
#include "core/system/frame_file.h"

#include <unistd.h>

#include <algorithm>
#include <filesystem>

namespace fs = std::filesystem;

static bool isThere(const std::string &path)
{
    return access(path.c_str(), F_OK) == 0;
}

std::string vn_frameFile(const std::string &path)
{
    // One to three digits between the last two dots can be padded. In "walk.7.pic" the dots are 2
    // apart, so 5 - 2 = 3 zeros give "walk.0007.pic".
    const size_t ending = path.rfind('.'), dot = ending > 0 ? path.rfind('.', ending - 1) : path.npos;
    if (ending == path.npos || dot == path.npos || ending - dot < 2 || ending - dot > 4 ||
        path.find_first_not_of("0123456789", dot + 1) != ending || isThere(path))
        return path;
    const std::string padded =
        path.substr(0, dot + 1) + std::string(5 - (ending - dot), '0') + path.substr(dot + 1);
    return isThere(padded) ? padded : path;
}

bool vn_framesHaveFourDigits(const std::string &stem, const std::string &ending)
{
    // Only a leading 0 proves padding: "walk.1000.pic" has four digits either way.
    const std::string start = fs::path(stem).filename().string() + ".0";
    std::error_code none;
    // A bare stem has no parent folder until it is made absolute. A folder that can't be opened
    // has no entries here, which gives false.
    for (const fs::directory_entry &file :
         fs::directory_iterator(fs::absolute(stem, none).parent_path(), none)) {
        const std::string name = file.path().filename();
        if (name.size() == start.size() + 3 + ending.size() && name.starts_with(start) &&
            name.ends_with(ending) &&
            std::all_of(name.begin() + ptrdiff_t(start.size()), name.end() - ptrdiff_t(ending.size()),
                        [](char c) { return c >= '0' && c <= '9'; }))
            return true;
    }
    return false;
}
