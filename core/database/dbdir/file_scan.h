#pragma once

#include <sys/stat.h>

#include <functional>
#include <string>
#include <unordered_set>

// One search through a directory of element files, which serves all listings, counts and searches for versions.

enum class FileMatch {
    none,       // finds only directories
    suffix,     // argument: suffix without dot; "" or "all": any
    executable, // files that the user may execute
    program,    // executable files that aren't descriptions of an effect (".cus")
    version,    // argument: prefix and name of an element; finds all its versions
    elements    // argument: suffix; finds only files of `elements`
};

struct FileScan {
    std::string root = "";   // ends in "/"
    std::string subdir = ""; // folder below root in which the search starts: "" or ends in "/"
    FileMatch match = FileMatch::none;
    std::string argument = "";
    std::string precision = "";                    // for versions: only this minor number; "": any
    std::unordered_set<std::string> elements = {}; // prefixes and names
    bool recurse = false;                          // also searches directories, each after it was found
    bool directories = false;                      // also finds directories, without searching them
};

struct FoundFile {
    const std::string &subdir, &name; // texts as in latin.h
    const std::string &path;          // path of the file on the disk
    const struct stat &status;
};

// Calls visit(file) in the order of the names. Directories whose name begins with "." are skipped.
void scanFiles(const FileScan &scan, const std::function<void(const FoundFile &)> &visit);
