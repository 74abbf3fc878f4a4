#pragma once

#include <string>
#include <unordered_map>
#include <vector>

#include "core/system/new_file.h"

struct VN_DbInfo;
struct VN_DbListNode;
struct VN_ElemList;
struct __VN_Elem;

// Which version a save writes, and which old ones it makes superfluous. Nothing is removed before the new file is
// on disk:
//
//     std::vector<std::string> superfluous;
//     const int next = vn_dbfileCheckExistence(db, "car-wheel", "0", list, &superfluous);
//     ... ask the user, write version `next` ...
//     if (written)
//         VN_dbfileRemoveVersions(superfluous);

// The listed files of a chapter by element, for a save of many elements.
struct FileVersions {
    struct File {
        int major;
        __VN_Elem *elem;
    };
    std::unordered_map<std::string, std::vector<File>> byName; // "car-wheel", oldest first

    explicit FileVersions(VN_ElemList *files);
};

// The next free version in the database's current chapter, below 0 when there is no file yet. superfluous may be
// null; it gets versions beyond the number that the chapter keeps, which no scene names
int vn_dbfileCheckExistence(VN_DbInfo *db, const char *prefixed, const char *precision, VN_ElemList *list,
                            std::vector<std::string> *superfluous);

// The same among listed files; those that no scene names have their workFlag set (VN_dbMFlagUnused)
int vn_dbfileCheckExistence2(VN_DbInfo *db, const char *prefixed, const char *precision, VN_ElemList *list,
                             std::vector<std::string> *superfluous, const FileVersions &files);
void VN_dbfileRemoveVersions(const std::vector<std::string> &superfluous);

// For an element that is written only to be sure, into the database's current chapter: a version that would say nothing
// new doesn't come to be.
//
//     VersionBefore before(db, chapter, elem->listNode, true);
//     ... write the element; failed: return ...
//     if (!before.stays())               // else the element goes on with it
//         VN_dbfileRemoveVersions(superfluous);
class VersionBefore
{
  public:
    VersionBefore(const VN_DbInfo *db, int chapter, VN_DbListNode *node, bool compare);
    bool stays();

  private:
    std::string path(const VN_DbInfo *db, int chapter);

    VN_DbListNode *const node;
    const int major;
    const UnlessRepeated older;
};

// The latest versions in the database's current chapter: what VN_dbfileFindElemLatestVersion answers, for many
// elements after one look at the directory.
struct LatestVersions {
    std::unordered_map<std::string, int> byName; // "car-wheel"

    explicit LatestVersions(VN_DbInfo *db);
    int update(VN_DbListNode *node) const; // gives the node that version; -1 without a file
};
