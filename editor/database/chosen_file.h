#pragma once

#include <memory>
#include <optional>
#include <span>
#include <string>

#include "editor/database/dialogs/rows.h"

class LockWhenWriting;

// Files to read or write, which the user chooses in the database browser: elements of a database, or any other files.
// The functions return nothing if the user cancels.

struct vn_ChosenFile {
    std::string name;     // of the element, without prefix and version; "" if unknown
    std::string fullName; // with prefix and version; for other files, the name without folder and suffix
    std::string path;     // without suffix
    std::string file;     // path with suffix

    std::shared_ptr<LockWhenWriting> lock = {}; // to write: reserves the file while it exists
};

// Asks for one element to read. chapter: its index; level: where the browser starts; suffix "all": any file
std::optional<vn_ChosenFile> vn_chooseElementFile(int chapter, const char *suffix,
                                                  VN_DbLevel level = VN_DBLEVEL_ELEMENTS);

// Asks where to write an element with this name. The user can change the name; fullName stays empty. stopsAll: for one
// element of several. Tells after a cancel whether the user cancels the others, too
std::optional<vn_ChosenFile> vn_chooseElementPlace(int chapter, const char *suffix, const std::string &name,
                                                   bool *stopsAll = nullptr);

// Asks for a file with one of these suffixes. chapter -1: outside the databases
std::optional<vn_ChosenFile> vn_chooseFile(int chapter, std::span<const char *const> suffixes, VN_DbLevel level,
                                           VN_DbMode mode = VN_DBMODE_LOAD_ELEMENT);

// Asks where to write a file. staysThere: what is saved next goes into the same database
std::optional<vn_ChosenFile> vn_chooseFilePlace(int chapter, std::span<const char *const> suffixes,
                                                VN_DbLevel level, bool staysThere = false);
