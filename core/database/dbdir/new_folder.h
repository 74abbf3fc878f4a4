#pragma once

#include <string>

// Folders of databases. Where the one above belongs to a group whose members may write there, and hands that group on (setgid),
// the new one is theirs as well, whatever the user's mask says of writing. A mask that keeps them from reading means a private
// folder. False: errno says why
bool vn_makeFolder(const std::string &path);
bool vn_makeFolderFor(const std::string &above, const std::string &path); // it moves there once it is filled
bool vn_makeFolders(const std::string &path); // with those above that are missing; also true when it is there
