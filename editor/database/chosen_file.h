#pragma once

#include <memory>
#include <optional>
#include <span>
#include <string>

#include "editor/database/dialogs/rows.h"

class LockWhenWriting;

// Files that the user chooses in the database browser, to be read or written: elements of a database, or any others beside
// them. Nothing: he has cancelled.

struct vn_ChosenFile {
    std::string name;     // of the element, without its prefix and version
    std::string fullName; // with both; of a file beside the databases its name without folder and suffix
    std::string path;     // without suffix
    std::string file;     // the whole path

    std::shared_ptr<LockWhenWriting> lock = {}; // to be written: it is the user's while this lives
};

// One element. chapter: its index; level: where the browser begins; suffix "all": any file
std::optional<vn_ChosenFile> vn_chooseElementFile(int chapter, const char *suffix,
                                                  VN_DbLevel level = VN_DBLEVEL_ELEMENTS);

// Where an element of this name is to be written: the user may give it another one, and fullName stays empty. stopsAll: it is
// one of many, and tells after a cancel whether the others are cancelled, too
std::optional<vn_ChosenFile> vn_placeElementFile(int chapter, const char *suffix, const std::string &name,
                                                 bool *stopsAll = nullptr);

// A file with one of these suffixes. chapter -1: in no database
std::optional<vn_ChosenFile> vn_chooseFile(int chapter, std::span<const char *const> suffixes, VN_DbLevel level,
                                           VN_DbMode mode = VN_DBMODE_LOAD_ELEMENT);

// staysThere: what is saved next goes into the same database
std::optional<vn_ChosenFile> vn_placeFile(int chapter, std::span<const char *const> suffixes, VN_DbLevel level,
                                          bool staysThere = false);
