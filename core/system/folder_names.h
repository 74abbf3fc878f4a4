#pragma once

#include <string>
#include <vector>

struct vn_FolderEntry {
    std::string name;
    bool isFolder; // links count as what they lead to
};

// What lies in a folder, in the order of the names: all folders, and the files that begin with one of the wanted.
//
// A folder of a database may have a hundred thousand files, of which each save asks for a few. So names of large folders
// are kept as long as the system tells what changes there. Where it doesn't, as on a network, they are read anew.
std::vector<vn_FolderEntry> vn_folderEntries(const std::string &folder,
                                             const std::vector<std::string> &wanted);
