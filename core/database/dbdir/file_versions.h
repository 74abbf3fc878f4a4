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

// Which version a save writes, and which old ones it makes superfluous. Files of one name in different folders are different
// elements: their numbers go on across all folders, but none makes another one's files superfluous. Nothing is removed before the new file is there,
// and in the save of a whole scene not before all of it is on the disk (AllOrNone):
//
//     std::vector<std::string> superfluous;
//     const int next = vn_dbfileCheckExistence(db, "car-wheel", "0", list, &superfluous, "old/");
//     ... ask the user, write version `next` ...
//     if (written)
//         VN_dbfileRemoveVersions(superfluous);

// The files of some elements in the database's current chapter, for a save of many: one look at the directory, and none
// at the files of others, of which a database may have very many.
struct FileVersions {
    struct File {
        int major;
        std::string precision, fullName, folder, path;
    };
    std::unordered_map<std::string, std::vector<File>>
        byName; // "car-wheel", of each element asked for; oldest first
    NamedByScenes *uses;

    FileVersions(VN_DbInfo *db, const char *suffix, const std::vector<__VN_Elem *> &elements,
                 NamedByScenes *uses);
};

// The next free version in the database's current chapter, below 0 when there is no file yet. superfluous may be
// null; it gets versions in the element's folder (vn_folderInChapter) beyond the number that the chapter keeps, which no
// scene names
int vn_dbfileCheckExistence(VN_DbInfo *db, const char *prefixed, const char *precision, VN_ElemList *list,
                            std::vector<std::string> *superfluous, const std::string &folder = "");

// The same among these files. An element that has got another name since is looked for by itself
int vn_dbfileCheckExistence2(VN_DbInfo *db, const char *prefixed, const char *precision, VN_ElemList *list,
                             std::vector<std::string> *superfluous, const FileVersions &files,
                             const std::string &folder = "");
void VN_dbfileRemoveVersions(const std::vector<std::string> &superfluous);

enum VersionUse {
    // A file of that name may be replaced. Without this the element gets the next version when another process has
    // chosen the same one
    VERSION_REPLACES = 1,
    // Written only to be sure: when it says nothing new, the element goes on with its former version, or the latest
    VERSION_COMPARED = 2
};

// Settles the folder of an element in the database's current chapter, which another database may lack. That of a scene is
// made there; other elements are found without, and lie at the top then
void vn_provideFolder(const VN_DbInfo *db, VN_DbListNode *node);

// Writes an element under its version, into its folder of the database's current chapter. write() answers whether the file is
// whole. former: the version that the element had before it got its new one, which will do as well; 0 none
bool vn_writeVersion(const VN_DbInfo *db, int chapter, VN_DbListNode *node, int use, int former,
                     const std::vector<std::string> &superfluous, const std::function<bool()> &write);

// The latest versions in the database's current chapter: what VN_dbfileFindElemLatestVersion answers, for many
// elements after one look at the directory.
struct LatestVersions {
    std::unordered_map<std::string, int> byName; // "car-wheel", and of scenes "day/shot"
    const bool byFolder;

    explicit LatestVersions(VN_DbInfo *db);
    int update(VN_DbListNode *node) const; // gives the node that version; -1 without a file
};
