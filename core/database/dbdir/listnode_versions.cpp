/*
 * Finds the versions of elements on disk, chooses the next number, and writes an element under a
 * number that no other file has. File names are parsed into prefixed name and version, and the
 * versions are sorted by number, so the last is the latest and the first are the candidates for
 * removal. The check functions only collect superfluous paths; vn_writeVersion removes them after
 * a successful write. Most searches read db->curChapPath, so the chapter's path must have been
 * built. The remaining functions search for the file to load and leave its path in VN_dBWorkFname
 * and VN_dBWorkFnameExt.
 */
#include <errno.h>
#include <limits.h>
#include <stdlib.h>
#include <string.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <string>
#include <string_view>
#include <unordered_set>
#include <vector>

#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/dbdir/file_scan.h"
#include "core/database/dbdir/file_versions.h"
#include "core/database/dbdir/new_folder.h"
#include "core/database/dbdir/scene_uses.h"
#include "core/database/elemdict.h"
#include "core/database/file_name.h"
#include "core/database/listnode.h"
#include "core/system/folder_names.h"
#include "core/system/latin.h"
#include "core/system/new_file.h"
#include "core/system/text.h"

namespace
{

// A file name taken apart. The prefixed name has gone through VN_latinFromUtf8, so anything
// compared with it must have been converted, too.
struct ElementName {
    std::string prefixed; // "car-wheel"
    int major;
    std::string minor;
};

ElementName parseName(const std::string &file)
{
    char prefix[1024], name[1024], major[1024], minor[1024], suffix[1024], prefixed[2048];
    dbfilenameExpand(file.c_str(), prefix, name, major, minor, suffix);
    VN_dbFormatPrefixName(prefixed, prefix, name);
    // strtol gives 0 if the text doesn't begin with a number, so such a file counts as version 0.
    return {VN_latinFromUtf8(prefixed), (int)strtol(major, nullptr, 10), minor};
}

// A file found by findVersions. The folder is relative to the chapter, the path is complete.
struct Version {
    int major;
    std::string folder, path;
};

// All versions of an element in the current chapter, oldest first. The name may come from a command line.
std::vector<Version> findVersions(VN_DbInfo *db, const std::string &name, const char *precision)
{
    const std::string prefixed = VN_latinFromUtf8(name);
    std::vector<Version> versions;
    if (!db->curChapPath)
        return versions;

    FileScan scan{.root = db->curChapPath, .match = FileMatch::version, .argument = prefixed};
    scan.precision = precision ? precision : "";
    scan.recurse = true;
    scanFiles(scan, [&](const FoundFile &file) {
        if (S_ISDIR(file.status.st_mode))
            return;
        // "car.left.1-0.hrc" isn't a version of "car". The largest number is ignored, since no version could follow it.
        const ElementName parsed = parseName(file.name);
        if (parsed.prefixed == prefixed && parsed.major < INT_MAX)
            versions.push_back({parsed.major, file.subdir, file.path});
    });
    const auto older = [](const Version &a, const Version &b) { return a.major < b.major; };
    // Files with the same number, for example in two folders, stay in the order in which the scan
    // found them.
    std::stable_sort(versions.begin(), versions.end(), older);

    return versions;
}

std::string prefixedName(VN_DbListNode *node)
{
    char prefixed[2048];
    VN_dbfilenameSetPrefix(prefixed, node);
    return VN_latinFromUtf8(prefixed);
}

// Changes the version and full name, unless the element has this version already.
void setVersion(VN_DbListNode *node, int major)
{
    const std::string text = std::to_string(major);
    if (node->vers && text == node->vers)
        return;
    // The full name is formatted from the node, so the new version must be stored in it first.
    VN_strSet(&node->vers, text.c_str());
    node->fullName = VN_dbFormatFullName(node);
}

// The versions of an element that scenes of the database use. False: a scene can't be read.
bool findUsedVersions(VN_DbInfo *db, const char *chapter, const std::string &prefixed, std::vector<int> *used)
{
    std::vector<std::string> entries;
    const bool isKnown = NamedByScenes(db).beginningWith(chapter, prefixed, &entries);
    for (const std::string &entry : entries) {
        // Entries that merely begin with the name are dropped here: a search for "car" may also
        // give versions of "car-wheel".
        const ElementName name = parseName(entry);
        if (name.prefixed == VN_latinFromUtf8(prefixed))
            used->push_back(name.major);
    }
    return isKnown;
}

// Scenes are identified by folder and name, all other elements by their name alone.
bool hasFolderInName(const VN_DbInfo *db)
{
    return db->curChap && strcmp(db->curChap, "SCENES") == 0;
}

// Works for Version and FileVersions::File, which both have a member `folder`. The order of the
// remaining versions doesn't change.
template <class File>
void keepOnlyFolder(const std::string &folder, std::vector<File> *versions)
{
    std::erase_if(*versions, [&](const File &version) { return version.folder != folder; });
}

// How many old versions must be removed, so that the chapter keeps its number including the next one.
size_t countSuperfluous(VN_DbInfo *db, size_t files)
{
    const size_t keep = VN_dbInfoGetNbVersions(db, db->curChap, /*reread=*/0);
    // If the chapter keeps 3 versions, 2 files leave room for the next one and give 0. With 3
    // files one must go, and with 5 files 5 - 3 + 1 = 3.
    return files < keep ? 0 : files - keep + 1;
}

// Results for elements without a file
constexpr int noVersion = -9999, newName = -9998, noLowest = 99999;

bool mayRemove(const std::string &path)
{
    // Looks at the owner's write permission, by which users protect a version from removal.
    return VN_dbGetFileAccess(path.c_str()) & S_IWUSR;
}

} // namespace

// Returns the prefixed name with its latest version in any folder of the chapter, such as
// "car.7-0", or "car.0-0" if there is no file. The precision is 0 whatever the files have. The
// caller must free the string.
char *VN_dbfileFindLatestVersion(VN_DbInfo *db, const char *name)
{
    const std::string prefixed = parseName(name).prefixed;
    const std::vector<Version> versions = findVersions(db, prefixed, nullptr);
    const int latest = versions.empty() ? 0 : versions.back().major;
    return strdup((prefixed + "." + std::to_string(latest) + "-0").c_str());
}

// Returns the latest version, or -1 if there is no file; the node is left alone then, *lowest
// becomes 99999 and *count 0. For scenes, only versions in the node's own folder count. `lowest`
// and `count` may be null, and the node takes the latest version only if `update` is set.
int VN_dbfileFindElemLatestVersion(VN_DbInfo *db, VN_DbListNode *node, int update, int *lowest, int *count)
{
    std::vector<Version> versions = findVersions(db, prefixedName(node), nullptr);
    if (hasFolderInName(db))
        keepOnlyFolder(vn_folderInChapter(node), &versions);
    if (lowest)
        *lowest = versions.empty() ? noLowest : versions.front().major;
    if (count)
        *count = (int)versions.size();
    if (versions.empty())
        return -1;

    if (update)
        setVersion(node, versions.back().major);
    return versions.back().major;
}

// Scans the chapter once and remembers the highest number for each name, so that many nodes can be
// updated without a scan for each. Files written later aren't noticed.
LatestVersions::LatestVersions(VN_DbInfo *db) : byFolder(hasFolderInName(db))
{
    if (!db->curChapPath)
        return;
    const FileScan scan{.root = db->curChapPath, .match = FileMatch::suffix, .recurse = true};
    scanFiles(scan, [&](const FoundFile &file) {
        if (S_ISDIR(file.status.st_mode) || file.name.ends_with(".icn") ||
            file.name.find('.') == file.name.npos)
            return;
        const ElementName name = parseName(file.name);
        if (name.major == INT_MAX)
            return;
        // try_emplace inserts the number only if the name is new, and otherwise gives the stored
        // one. Numbers 3, 7 and 5 thus leave 3, 7 and 7 behind. Scenes have their folder in the
        // key, since two folders may contain scenes of the same name.
        int &latest =
            byName.try_emplace((byFolder ? file.subdir : "") + name.prefixed, name.major).first->second;
        latest = std::max(latest, name.major);
    });
}

// Returns -1 and keeps the node's version if the scan found no file for it. The key must be built
// just as in the constructor.
int LatestVersions::update(VN_DbListNode *node) const
{
    const auto entry = byName.find((byFolder ? vn_folderInChapter(node) : "") + prefixedName(node));
    if (entry == byName.end())
        return -1;
    setVersion(node, entry->second);
    return entry->second;
}

// Accepts only files in the node's own folder and with its precision. Returns the highest version
// there, or -9999 if there is none.
int vn_dbfileFindSubstitutionFile(VN_DbInfo *db, __VN_Elem *elem)
{
    std::vector<Version> versions = findVersions(db, prefixedName(elem->listNode), elem->listNode->prec);
    keepOnlyFolder(vn_folderInChapter(elem->listNode), &versions);
    return versions.empty() ? noVersion : versions.back().major;
}

// Returns the number for the next version, or -9998 if the element has no file yet. Unless
// `superfluous` is null, it also gets the paths of old versions that can go once the new one is
// written.
int vn_dbfileCheckExistence(VN_DbInfo *db, const char *prefixed, const char *precision, VN_ElemList *list,
                            std::vector<std::string> *superfluous, const std::string &folder)
{
    std::vector<Version> versions = findVersions(db, prefixed, precision);
    if (versions.empty())
        return newName;
    // Taken before the list is reduced to one folder: if another folder has version 7, the next
    // one is 8 here as well.
    const int next = versions.back().major + 1;
    if (!superfluous)
        return next;

    keepOnlyFolder(folder, &versions);

    // Files with another suffix, such as backups, are no versions of the element.
    const char *suffix = VN_dbInfoGetSuffix(db, list->name);
    const std::string ending = suffix ? std::string(".") + suffix : "";
    std::erase_if(versions, [&](const Version &version) { return !version.path.ends_with(ending); });

    const size_t old = countSuperfluous(db, versions.size());
    std::vector<int> used;
    // With nothing to remove, the scenes needn't be searched. If a scene can't be read, nothing is
    // removed, since it might use any of the versions.
    if (old == 0 || !findUsedVersions(db, list->name, prefixed, &used))
        return next;
    // Versions in use or write-protected are skipped without a newer one taking their place, so
    // the chapter may keep more files than its number.
    for (size_t i = 0; i < old; ++i)
        if (std::find(used.begin(), used.end(), versions[i].major) == used.end() &&
            mayRemove(versions[i].path))
            superfluous->push_back(versions[i].path);

    return next;
}

// Collects the versions of many elements in a single scan, for vn_dbfileCheckExistence2. `usedBy`
// is kept as a pointer and must live as long as this object.
FileVersions::FileVersions(VN_DbInfo *db, const char *suffix, const std::vector<__VN_Elem *> &elements,
                           NamedByScenes *usedBy)
    : uses(usedBy)
{
    // Creates an empty entry for each element. An element without files can thus be told from one
    // that wasn't asked for.
    for (const __VN_Elem *elem : elements)
        byName[prefixedName(elem->listNode)];
    if (!db->curChapPath)
        return;

    // The names come from the map, so elements that occur twice are searched once.
    FileScan scan{.root = db->curChapPath, .match = FileMatch::elements, .argument = suffix, .recurse = true};
    for (const auto &[name, versions] : byName)
        scan.elements.insert(name);
    scanFiles(scan, [&](const FoundFile &file) {
        const ElementName name = parseName(file.name);
        const auto entry = byName.find(name.prefixed);
        if (entry != byName.end() && name.major < INT_MAX && !S_ISDIR(file.status.st_mode))
            entry->second.push_back(
                {name.major, name.minor, file.name.substr(0, file.name.rfind('.')), file.subdir, file.path});
    });
    for (auto &[name, versions] : byName)
        std::stable_sort(versions.begin(), versions.end(),
                         [](const File &a, const File &b) { return a.major < b.major; });
}

// Does the work of vn_dbfileCheckExistence with the files collected before. An element that the
// collection doesn't know is searched on disk instead.
int vn_dbfileCheckExistence2(VN_DbInfo *db, const char *prefixed, const char *precision, VN_ElemList *list,
                             std::vector<std::string> *superfluous, const FileVersions &files,
                             const std::string &folder)
{
    const auto entry = files.byName.find(VN_latinFromUtf8(prefixed));
    if (entry == files.byName.end())
        return vn_dbfileCheckExistence(db, prefixed, precision, list, superfluous, folder);

    std::vector<FileVersions::File> versions = entry->second;
    // Works on a copy, since other calls need the complete entry. Without a precision all versions
    // stay.
    std::erase_if(versions,
                  [&](const FileVersions::File &file) { return precision && file.precision != precision; });
    if (versions.empty())
        return newName;

    // As in vn_dbfileCheckExistence, the number must come from all folders, before the others are
    // dropped.
    const int next = versions.back().major + 1;

    keepOnlyFolder(folder, &versions);
    const size_t old = superfluous ? countSuperfluous(db, versions.size()) : 0;
    for (size_t i = 0; i < old; ++i)
        if (mayRemove(versions[i].path) && !files.uses->contains(list->name, versions[i].fullName))
            superfluous->push_back(versions[i].path);
    return next;
}

void VN_dbfileRemoveVersions(const std::vector<std::string> &superfluous)
{
    AllOrNone::removeSuperfluous(superfluous);
}

// Decides the folder in which the element is written, and stores it in the node. A scene's folder
// is created, because it is part of the scene's identity. Any other element whose folder doesn't
// exist goes to the top of the chapter.
void vn_provideFolder(const VN_DbInfo *db, VN_DbListNode *node)
{
    std::string folder = vn_folderInChapter(node);
    const std::string path = folder.empty() ? "" : VN_diskPath(db->curChapPath + folder);
    std::error_code ignored; // writing the element will report the error
    if (!path.empty() && hasFolderInName(db))
        vn_makeFolders(path);
    else if (!path.empty() && !std::filesystem::is_directory(path, ignored))
        folder = "";
    VN_strSet(&node->subdir, folder.c_str());
}

// Writes the element under the node's version, or under the next number that is free. Returns
// false if writing failed for another reason than a taken name. On success the node has the
// version that holds the content, which may be an older one if the new file only repeated it.
bool vn_writeVersion(const VN_DbInfo *db, int chapter, VN_DbListNode *node, int use, int former,
                     const std::vector<std::string> &superfluous, const std::function<bool()> &write)
{
    vn_provideFolder(db, node);
    // Changes the node's version as a side effect, since the full name is formatted from the node.
    const auto path = [=](int major) {
        setVersion(node, major);
        return VN_diskPath(std::string(db->curChapPath) + node->subdir + node->fullName + "." +
                           VN_edGetSuffixFromChapter(chapter));
    };

    // If another process has taken version 4 in the meantime, write() fails, the claim reports it,
    // and the next round tries 5. The three objects belong to one round and are made anew for each
    // number.
    for (int major = atoi(node->vers);; ++major) {
        const bool isCompared = use & VERSION_COMPARED;
        const UnlessRepeated latest(isCompared ? path(major - 1) : "");
        // The element's own former version is compared too, as it needn't be the latest. It is
        // left out if it is the very file to be written.
        const UnlessRepeated lastOwn(isCompared && former > 0 && former != major ? path(former) : "");
        const UnlessTaken claim(use & VERSION_REPLACES ? "" : path(major));
        // The calls of path() above may have left the node at another version, and write() must
        // see this one.
        setVersion(node, major);
        if (write()) {
            // The element's former version has priority over the latest one. A repeated version
            // adds no file, so the superfluous ones are kept.
            if (lastOwn.repeated() || latest.repeated())
                setVersion(node, lastOwn.repeated() ? former : major - 1);
            else
                VN_dbfileRemoveVersions(superfluous);
            return true;
        }
        if (!claim.taken())
            return false;
    }
}

// Returns folder and name of the scene that was modified last, such as "trip/walk.3-0", or null if
// there is none. The caller must free it. The database stays in the chapter of the scenes.
char *VN_dbGetLatestScene(VN_DbInfo *db)
{
    VN_dbSetChapter(db, "SCENES");
    VN_dbfilepathBuild(db);

    vn_refreshFolder(VN_diskPath(std::string(db->path) + "/SCENES"));
    VN_ElemList scenes;
    VN_elemlistInit(&scenes);
    VN_dbListScenes(db, &scenes, /*cutSuffix=*/1);
    // Points into the list, so the name must be copied before the list is disposed of. Of scenes
    // with the same time, the first in the list wins.
    const VN_DbListNode *latest = nullptr;
    for (int i = 0; i < scenes.nbElems; ++i)
        if (!latest || scenes.elems[i]->listNode->time > latest->time)
            latest = scenes.elems[i]->listNode;
    // Includes the folder, since the top may have another scene with this name.
    char *name = latest ? strdup((latest->subdir + std::string(latest->fullName)).c_str()) : nullptr;
    VN_elemlistDispose(&scenes, /*keepSelectedNodes=*/0);

    return name;
}

// Both buffers are global: each call overwrites the result of the former search, and a path that
// is too long is cut off.
static void setWorkNames(const std::string &path, const char *suffix)
{
    snprintf(VN_dBWorkFname, sizeof VN_dBWorkFname, "%s", path.c_str());
    snprintf(VN_dBWorkFnameExt, sizeof VN_dBWorkFnameExt, "%s.%s", path.c_str(), suffix);
}

// Writes the path to VN_dBWorkFname and VN_dBWorkFnameExt. *denied becomes the path of a file that can't be read.
static bool tryFile(const std::string &text, const char *suffix, std::string *denied)
{
    const std::string path = VN_diskPath(text, std::string(".") + suffix);
    // Happens before the test, so after an unsuccessful search the buffers contain the last path
    // that was tried.
    setWorkNames(path, suffix);
    if (access(VN_dBWorkFnameExt, R_OK) == 0 && !vn_FreshFolders::haveLost(VN_dBWorkFnameExt))
        return true;
    if (errno == EACCES)
        *denied = path;
    return false;
}

static bool findOutside(const VN_DbListNode *node)
{
    const std::string path = VN_diskPath(std::string(node->subdir) + "/" + node->fullName);
    const size_t dot = path.rfind('.');
    // A dot in a folder's name doesn't begin a suffix: "/a.b/car" has none, while "/a/car.hrc"
    // leaves "/a/car" in VN_dBWorkFname.
    const bool hasSuffix = dot != path.npos && dot > path.rfind('/');
    snprintf(VN_dBWorkFnameExt, sizeof VN_dBWorkFnameExt, "%s", path.c_str());
    snprintf(VN_dBWorkFname, sizeof VN_dBWorkFname, "%s",
             path.substr(0, hasSuffix ? dot : path.npos).c_str());
    return VN_dbCheckFileExistence(path.c_str());
}

// Searches the element's own folder, then the top of the chapter, then the listed subdirectories.
static bool findInside(VN_DbInfo *db, const VN_ElemList *list, const std::string &name, const char *suffix,
                       __VN_Elem *elem, const char **subdir, std::string *denied)
{
    VN_DbListNode *node = elem->listNode;
    const std::string top = db->curChapPath, ownFolder = node->subdir ? node->subdir : "";
    if (tryFile(top + ownFolder + name, suffix, denied)) {
        if (ownFolder.starts_with("SHARE"))
            elem->shared = 1;
        return true;
    }
    if (tryFile(top + name, suffix, denied)) {
        // The node must name the folder where the file really is, since other functions build the
        // path from it.
        VN_strSet(&node->subdir, "");
        return true;
    }
    // The caller passes null for `subdir` to leave out this step. The folder that it gets
    // otherwise belongs to the list, and is valid until the list's subdirectories are emptied. The
    // node keeps its own folder.
    for (int i = 0; subdir && i < list->nbSubDirs; ++i)
        if (tryFile(top + list->subDirs[i] + name, suffix, denied)) {
            *subdir = list->subDirs[i];
            if (strncmp(*subdir, "SHARE", 5) == 0)
                elem->shared = 1;
            return true;
        }
    return false;
}

int VN_dbFileFindInChapter(VN_DbInfo *db, VN_ElemDict *, VN_ElemList *list, int chapter, __VN_Elem *elem,
                           const char **subdir, int retry)
{
    const VN_DbListNode *node = elem->listNode;
    *subdir = nullptr;
    // A folder that begins with one of these characters is a path outside of the chapter. The test
    // for an empty string is necessary because strchr also finds the terminating null.
    if (node->subdir && node->subdir[0] && strchr("/~$", node->subdir[0]))
        return findOutside(node);

    // findInside searches below curChapPath, which must belong to the chapter of this list.
    VN_dbSetChapter(db, list->name);
    VN_dbfilepathBuild(db);
    const char *suffix = VN_edGetSuffixFromChapter(chapter);
    std::string denied;
    // A retry looks only in the element's own folder and at the top, and only for the full name
    // with its version.
    if (findInside(db, list, node->fullName, suffix, elem, retry ? nullptr : subdir, &denied))
        return 1;
    if (retry)
        return 0;

    // The file may have no version.
    char prefixed[2048];
    VN_dbFormatPrefixName(prefixed, node->prefix, node->name);
    if (findInside(db, list, prefixed, suffix, elem, /*subdir=*/nullptr, &denied))
        return 1;
    if (!denied.empty()) // so that the caller can give the reason
        setWorkNames(denied, suffix);
    return 0;
}
