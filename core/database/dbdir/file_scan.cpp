#include "core/database/dbdir/file_scan.h"
#include "core/system/errors.h"
#include "core/system/folder_names.h"
#include "core/system/latin.h"
#include "core/system/status.h"

#include <errno.h>
#include <stdio.h>
#include <string.h>
#include <unistd.h>

#include <algorithm>
#include <string_view>
#include <utility>
#include <vector>

namespace
{

struct Walk {
    const FileScan &scan;
    const std::function<void(const FoundFile &)> &visit;
    std::vector<std::pair<dev_t, ino_t>> above; // the directories that contain the current one
};

bool hasSuffix(std::string_view name, std::string_view suffix)
{
    return name.size() > suffix.size() && name.ends_with(suffix) &&
           name[name.size() - suffix.size() - 1] == '.';
}

// "wheel.2-1.hrc" is a version of "wheel" with the precision 1. A file without version fits any precision.
bool isVersion(const FileScan &scan, std::string_view name)
{
    if (name.size() >= 5 && name.ends_with(".icn"))
        return false;
    if (!name.starts_with(scan.argument) || name.substr(scan.argument.size(), 1) != ".")
        return false;
    if (scan.precision.empty())
        return true;

    std::string_view rest = name.substr(scan.argument.size() + 1);
    const size_t dash = rest.find('-');
    if (dash == rest.npos)
        return true;

    rest.remove_prefix(dash + 1);
    return rest.substr(0, rest.find('.')) == scan.precision;
}

// The name itself may contain dots, so the version may begin at any dot.
bool isOfElement(const FileScan &scan, const std::string &name)
{
    for (size_t dot = name.find('.'); dot != name.npos; dot = name.find('.', dot + 1))
        if (scan.elements.contains(name.substr(0, dot)))
            return true;
    return false;
}

bool isPlain(const std::string &name)
{
    return std::all_of(name.begin(), name.end(), [](char c) { return static_cast<unsigned char>(c) < 0x80; });
}

bool matches(const FileScan &scan, const std::string &directory, const std::string &name)
{
    switch (scan.match) {
    case FileMatch::none:
        return false;
    case FileMatch::suffix:
        return scan.argument.empty() || scan.argument == "all" || hasSuffix(name, scan.argument);
    case FileMatch::executable:
        return access((directory + name).c_str(), X_OK) == 0;
    case FileMatch::program:
        return access((directory + name).c_str(), X_OK) == 0 && !name.ends_with(".cus");
    case FileMatch::version:
        return isVersion(scan, VN_latinFromUtf8(name));
    case FileMatch::elements:
        return hasSuffix(name, scan.argument) && isOfElement(scan, VN_latinFromUtf8(name));
    }
    return false;
}

// How the names of matching files begin, since the directory may have very many others
std::vector<std::string> beginnings(const FileScan &scan)
{
    std::vector<std::string> prefixes;
    if (scan.match == FileMatch::version)
        prefixes = {scan.argument};
    if (scan.match == FileMatch::elements)
        prefixes.assign(scan.elements.begin(), scan.elements.end());

    // Non-ASCII characters may be encoded in two ways on the disk.
    if (prefixes.empty() || !std::all_of(prefixes.begin(), prefixes.end(), isPlain))
        return {""};
    for (std::string &name : prefixes)
        name += '.';
    return prefixes;
}

std::vector<std::string> selectNames(const FileScan &scan, const std::string &directory)
{
    std::vector<std::string> names;
    for (const vn_FolderEntry &entry : vn_folderEntries(directory, beginnings(scan))) {
        const bool isSelected = entry.isFolder ? (scan.recurse || scan.directories) && entry.name[0] != '.'
                                               : matches(scan, directory, entry.name);
        if (isSelected)
            names.push_back(entry.name);
    }
    return names;
}

// `directory` is the path on the disk, `subdir` the text relative to the root
void walkDirectory(Walk &walk, const std::string &directory, const std::string &subdir)
{
    for (const std::string &file : selectNames(walk.scan, directory)) {
        struct stat status;
        const std::string path = directory + file, name = VN_latinFromUtf8(file);
        if (stat(path.c_str(), &status) != 0) {
            if (errno != ENOENT ||
                lstat(path.c_str(), &status) == 0) // otherwise the file was just deleted by another process
                vn_printMessage(VN_SEVERITY_ERROR, "Invalid file status for [%s]", path.c_str());
            continue;
        }
        walk.visit({subdir, name, path, status});
        if (!S_ISDIR(status.st_mode) || !walk.scan.recurse)
            continue;

        // A link to a directory that contains it would lead to an endless loop.
        const std::pair<dev_t, ino_t> self(status.st_dev, status.st_ino);
        if (std::find(walk.above.begin(), walk.above.end(), self) != walk.above.end())
            continue;
        walk.above.push_back(self);
        walkDirectory(walk, path + "/", subdir + name + "/");
        walk.above.pop_back();
    }
}

} // namespace

void scanFiles(const FileScan &scan, const std::function<void(const FoundFile &)> &visit)
{
    Walk walk{scan, visit, {}};
    const std::string directory = VN_diskPath(scan.root + scan.subdir);
    struct stat status;
    if (stat(directory.c_str(), &status) == 0)
        walk.above.emplace_back(status.st_dev, status.st_ino);
    walkDirectory(walk, directory, scan.subdir);
}
