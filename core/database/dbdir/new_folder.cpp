/*
 * Makes folders with mkdir(), then restores the group's write permission that the umask removed,
 * provided that the folder above is set up for sharing.
 */
#include "core/database/dbdir/new_folder.h"

#include <errno.h>
#include <sys/stat.h>

#include <filesystem>

static void openToGroup(const std::string &folder, const std::string &above)
{
    constexpr mode_t sharedWithGroup = S_ISGID | S_IWGRP, readable = S_IRGRP | S_IXGRP;
    struct stat folderStatus, aboveStatus;
    // On Linux, under a folder with mode 02775, umask 022 gives 02755, which becomes 02775 here;
    // umask 077 gives 02700, which stays.
    if (stat(folder.c_str(), &folderStatus) == 0 && stat(above.c_str(), &aboveStatus) == 0 &&
        (aboveStatus.st_mode & sharedWithGroup) == sharedWithGroup &&
        folderStatus.st_gid == aboveStatus.st_gid &&
        (folderStatus.st_mode & (readable | S_IWGRP)) == readable)
        chmod(folder.c_str(), (folderStatus.st_mode & 07777) | S_IWGRP);
}

bool vn_makeFolderFor(const std::string &above, const std::string &path)
{
    if (mkdir(path.c_str(), 0777) != 0)
        return false;
    openToGroup(path, above);
    return true;
}

bool vn_makeFolder(const std::string &path)
{
    // "/.." can be resolved only once the folder exists, which is so because openToGroup() runs
    // after mkdir().
    return vn_makeFolderFor(path + "/..", path);
}

bool vn_makeFolders(const std::string &path)
{
    std::error_code ignored;
    if (std::filesystem::is_directory(path, ignored))
        return true;
    std::filesystem::path folder = path;
    if (!folder.has_filename()) // the path ends in "/"
        folder = folder.parent_path();
    // The folder above is made first; "/" is its own parent, which ends the recursion.
    if (folder.has_parent_path() && folder != folder.parent_path() && !vn_makeFolders(folder.parent_path())) {
        errno = errno == EEXIST ? ENOTDIR : errno; // a file has the name of the folder above
        return false;
    }
    // EEXIST with a folder there means that it was made by someone else after the check above.
    return vn_makeFolder(folder) || (errno == EEXIST && std::filesystem::is_directory(folder, ignored));
}
