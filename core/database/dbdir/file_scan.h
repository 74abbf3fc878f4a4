#pragma once

#include <sys/stat.h>

#include <functional>
#include <string>
#include <unordered_set>

// One walk through a directory of element files serves every listing, count and search of versions.

enum class FileMatch {
    none,       // only directories
    suffix,     // argument: suffix without dot; "" or "all" any
    executable, // by the user
    program,    // executable, but no description of an effect (".cus")
    version,    // argument: prefix and name of an element; all its versions
    elements    // argument: suffix; only files of these `elements`
};

struct FileScan {
    std::string root = "";   // ends in "/"
    std::string subdir = ""; // below root, where the walk starts: "" or ends in "/"
    FileMatch match = FileMatch::none;
    std::string argument = "";
    std::string precision = "";                    // of versions: this minor number only; "" any
    std::unordered_set<std::string> elements = {}; // prefixes and names
    bool recurse = false;                          // into directories, each after it was found itself
    bool directories = false;                      // finds the directories without going into them
};

struct FoundFile {
    const std::string &subdir, &name; // texts (latin.h)
    const std::string &path;          // of the file itself
    const struct stat &status;
};

// In the order of the names. Names that begin with "." are no directories.
void scanFiles(const FileScan &scan, const std::function<void(const FoundFile &)> &found);
