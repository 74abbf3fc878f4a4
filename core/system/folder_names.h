#pragma once

#include <sys/types.h>

#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

// Else other machines may change what is there, which the system tells late, and whose locks it may never tell
bool vn_isOnLocalDisk(const std::string &path);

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

// On a network the system goes on for seconds telling what lay in a folder, until something changes there from here. So this changes
// such a folder for a moment, and whoever reads it next sees what others have done. False: there is nothing new to see. Where one may
// not write, the system's word has to do
bool vn_refreshFolder(const std::string &folder);

// While one lives, its thread does so with each folder before it reads it first
class vn_FreshFolders
{
  public:
    vn_FreshFolders();
    ~vn_FreshFolders();
    vn_FreshFolders(const vn_FreshFolders &) = delete;
    vn_FreshFolders &operator=(const vn_FreshFolders &) = delete;

    static bool haveLost(const std::string &path); // a file that `stat` may still find

  private:
    using Names = std::set<std::string, std::less<>>;
    friend std::vector<vn_FolderEntry> vn_folderEntries(const std::string &folder,
                                                        const std::vector<std::string> &wanted);
    friend bool vn_refreshFolder(const std::string &folder);
    const std::optional<Names> &namesIn(const std::string &folder); // none of a local disk
    bool isOnLocalDisk(const std::string &folder);

    static thread_local vn_FreshFolders *current;        // the outermost
    std::map<std::string, std::optional<Names>> folders; // by path, which ends in "/"
    std::map<dev_t, bool> disks; // whether they are local, which a network has to be asked for
};
