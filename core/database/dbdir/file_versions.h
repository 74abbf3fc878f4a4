#pragma once

#include <functional>
#include <string>
#include <unordered_map>
#include <vector>

class NamedByScenes;
struct VN_DbInfo;
struct VN_DbListNode;
struct VN_ElemList;
struct __VN_Elem;

// Finds the version that a save writes, and the old versions that it makes superfluous. Files with the same name in
// different folders belong to different elements. Their numbers are counted together, but each folder's old versions
// are counted separately. Old versions are removed only once the new file exists, and in the save of a whole scene only
// once all its files are on the disk (AllOrNone):
//
//     std::vector<std::string> superfluous;
//     const int next = vn_dbfileCheckExistence(db, "car-wheel", "0", list, &superfluous, "old/");
//     ... ask the user, write version `next` ...
//     if (written)
//         VN_dbfileRemoveVersions(superfluous);

// The files of some elements in the database's current chapter, for saves of many elements. The directory is read only
// once, and files of other elements, of which there may be very many, aren't examined.
struct FileVersions {
    struct File {
        int major;
        std::string precision, fullName, folder, path;
    };
    // By "car-wheel", for each element asked for; oldest first
    std::unordered_map<std::string, std::vector<File>> byName;
    NamedByScenes *uses; // borrowed; versions that scenes use are never superfluous

    FileVersions(VN_DbInfo *db, const char *suffix, const std::vector<__VN_Elem *> &elements,
                 NamedByScenes *uses);
};

// The next free version in the database's current chapter; below 0: there is no file yet. superfluous may be null. It
// gets the versions in the element's folder (vn_folderInChapter) that exceed the number that the chapter keeps, unless
// a scene uses them
int vn_dbfileCheckExistence(VN_DbInfo *db, const char *prefixed, const char *precision, VN_ElemList *list,
                            std::vector<std::string> *superfluous, const std::string &folder = "");

// Does the same with the given files. An element that was renamed meanwhile is searched for on the disk
int vn_dbfileCheckExistence2(VN_DbInfo *db, const char *prefixed, const char *precision, VN_ElemList *list,
                             std::vector<std::string> *superfluous, const FileVersions &files,
                             const std::string &folder = "");
void VN_dbfileRemoveVersions(const std::vector<std::string> &superfluous);

enum VersionUse {
    // A file with this name may be replaced. Without this flag the element gets the next version if another process has
    // chosen the same one
    VERSION_REPLACES = 1,
    // The element may be unchanged: if an existing version has the same content, the new file is dropped and the
    // element keeps its former version, or gets the latest
    VERSION_COMPARED = 2
};

// Decides the folder of an element in the database's current chapter, where it may not exist. The folder of a scene is
// created; other elements are found without their folder, and go to the top of the chapter then
void vn_provideFolder(const VN_DbInfo *db, VN_DbListNode *node);

// Writes an element under its version, into its folder of the database's current chapter. write() returns whether the
// file is complete. former: the element's version before it got a new one, which is kept if its file has the same
// content; 0: none
bool vn_writeVersion(const VN_DbInfo *db, int chapter, VN_DbListNode *node, int use, int former,
                     const std::vector<std::string> &superfluous, const std::function<bool()> &write);

// The latest versions in the database's current chapter, as VN_dbfileFindElemLatestVersion returns them. The directory
// is read only once for many elements.
struct LatestVersions {
    std::unordered_map<std::string, int> byName; // by "car-wheel", and for scenes by "day/shot"
    const bool byFolder;                         // true for scenes

    explicit LatestVersions(VN_DbInfo *db);
    int update(VN_DbListNode *node) const; // sets the node's version; -1: no file
};
