#pragma once

#include <string>

// Creates a folder of a database. If members of a group may write to the folder above and it passes on its group
// (setgid), they may also write to the new folder, whatever the user's umask says about writing. A umask that prevents
// the group from reading keeps the folder private. False: failed, see errno
bool vn_makeFolder(const std::string &path);
// For a folder that is moved to `above` later
bool vn_makeFolderFor(const std::string &above, const std::string &path);
bool vn_makeFolders(const std::string &path); // and missing folders above; true if it exists already
