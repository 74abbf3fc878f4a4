#pragma once

#include <sys/types.h>

#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

// False for network disks. Other machines can change files there, which this system notices late, and their locks may
// not be visible here
bool vn_isOnLocalDisk(const std::string &path);

struct vn_FolderEntry {
    std::string name;
    bool isFolder; // a link to a folder counts as a folder
};

// The entries of a folder, sorted by name: all folders, and the files whose names begin with one of `wanted`.
//
// A folder of a database may have a hundred thousand files, and each save looks for a few of them. So the names in
// large folders are cached, as long as the system reports changes to a folder. On network disks it doesn't, so there
// the names are read each time.
std::vector<vn_FolderEntry> vn_folderEntries(const std::string &folder,
                                             const std::vector<std::string> &wanted);

// Makes the system read a folder on a network disk again. It caches the contents of such a folder for seconds, until
// this machine changes something in it. So this creates and removes an empty folder there. False: nothing has to be
// read again, or this process may not write there, and then the cache has to do
bool vn_refreshFolder(const std::string &folder);

// While an object of this class exists, its thread refreshes each folder on a network disk before it reads it for the
// first time
class vn_FreshFolders
{
  public:
    vn_FreshFolders();
    ~vn_FreshFolders();
    vn_FreshFolders(const vn_FreshFolders &) = delete;
    vn_FreshFolders &operator=(const vn_FreshFolders &) = delete;

    static bool haveLost(const std::string &path); // whether the file is gone, although `stat` may still find it

  private:
    using Names = std::set<std::string, std::less<>>;
    friend std::vector<vn_FolderEntry> vn_folderEntries(const std::string &folder,
                                                        const std::vector<std::string> &wanted);
    friend bool vn_refreshFolder(const std::string &folder);
    const std::optional<Names> &namesIn(const std::string &folder); // no value for local disks
    bool isOnLocalDisk(const std::string &folder);

    static thread_local vn_FreshFolders *current;        // the outermost one of this thread
    std::map<std::string, std::optional<Names>> folders; // by their paths, which end in "/"
    std::map<dev_t, bool> disks; // whether each disk is local: finding out takes a request to the network
};
