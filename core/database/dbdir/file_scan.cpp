#include "core/database/dbdir/file_scan.h"
#include "core/system/errors.h"
#include "core/system/latin.h"
#include "core/system/status.h"

#include <dirent.h>
#include <stdio.h>
#include <string.h>
#include <unistd.h>

#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

namespace
{

struct CloseDirectory {
    void operator()(DIR *directory) const { closedir(directory); }
};

struct Walk {
    const FileScan &scan;
    const std::function<void(const FoundFile &)> &found;
    std::vector<std::pair<dev_t, ino_t>> above; // directories that the walk is in
};

bool hasSuffix(std::string_view name, std::string_view suffix)
{
    return name.size() > suffix.size() && name.ends_with(suffix) &&
           name[name.size() - suffix.size() - 1] == '.';
}

// "wheel.2-1.hrc" is a version of "wheel" with the precision 1. A file without version stands for all.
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

// Most are, and a folder may have many thousand.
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
    case FileMatch::chosen:
        return scan.choose(isPlain(name) ? name : VN_latinFromUtf8(name));
    }
    return false;
}

// The kind that the directory tells saves a look at each of many thousand files.
bool isDirectory(const std::string &directory, const dirent &entry)
{
    if (entry.d_type != DT_UNKNOWN && entry.d_type != DT_LNK)
        return entry.d_type == DT_DIR;

    struct stat status;
    return stat((directory + entry.d_name).c_str(), &status) == 0 && S_ISDIR(status.st_mode);
}

std::vector<std::string> selectNames(const FileScan &scan, const std::string &directory)
{
    std::vector<std::string> names;
    const std::unique_ptr<DIR, CloseDirectory> stream(opendir(directory.c_str()));
    if (!stream)
        return names;

    while (const dirent *entry = readdir(stream.get())) {
        const std::string name = entry->d_name;
        const bool taken = isDirectory(directory, *entry)
                               ? (scan.recurse || scan.directories) && name[0] != '.'
                               : matches(scan, directory, name);
        if (taken)
            names.push_back(name);
    }
    std::sort(names.begin(), names.end());

    return names;
}

// The directory's path, and what its text adds to the root
void walkDirectory(Walk &walk, const std::string &directory, const std::string &subdir)
{
    for (const std::string &file : selectNames(walk.scan, directory)) {
        struct stat status;
        const std::string path = directory + file, name = VN_latinFromUtf8(file);
        if (stat(path.c_str(), &status) != 0) {
            vn_printMessage(VN_SEVERITY_ERROR, "Invalid file status for [%s]", path.c_str());
            continue;
        }
        walk.found({subdir, name, path, status});
        if (!S_ISDIR(status.st_mode) || !walk.scan.recurse)
            continue;

        // A link to a directory that the walk is in would never end.
        const std::pair<dev_t, ino_t> self(status.st_dev, status.st_ino);
        if (std::find(walk.above.begin(), walk.above.end(), self) != walk.above.end())
            continue;
        walk.above.push_back(self);
        walkDirectory(walk, path + "/", subdir + name + "/");
        walk.above.pop_back();
    }
}

} // namespace

void scanFiles(const FileScan &scan, const std::function<void(const FoundFile &)> &found)
{
    Walk walk{scan, found, {}};
    const std::string directory = VN_diskPath(scan.root + scan.subdir);
    struct stat status;
    if (stat(directory.c_str(), &status) == 0)
        walk.above.emplace_back(status.st_dev, status.st_ino);
    walkDirectory(walk, directory, scan.subdir);
}
