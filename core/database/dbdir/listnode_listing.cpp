/*
 * Fills lists of elements and of folders from what is on disk. A listing empties its target,
 * describes the search in a FileScan, and gives scanFiles a callback that turns each hit into a
 * node and appends it. The chapter functions search below db->curChapPath, so the chapter has to
 * be set and its path built before they are called; the function that counts a chapter's files
 * does this itself. Nodes, extensions and folder names belong to the list afterwards and go when
 * it is emptied again.
 */
#include <ctype.h>
#include <stdlib.h>
#include <string.h>

#include <string>

#include "core/database/dbdir.h"
#include "core/database/dbdir/file_scan.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/picture/file_icon.h"
#include "core/system/alloc.h"
#include "core/system/text.h"

// A node with only the file's name, and the number after its first dot as version.
static VN_DbListNode *plainNode(const std::string &name)
{
    VN_DbListNode *node = VN_dbListNodeAllocate();
    VN_strSet(&node->fullName, name.c_str());

    const size_t dot = name.find('.');
    // For "car.12-0.hrc" the digits end at the hyphen, which gives "12". For "car.12" nothing
    // follows the digits, and substr takes the rest of the name. A dot at the very end is followed
    // by the string's terminating null, which isn't a digit.
    if (dot != name.npos && isdigit((unsigned char)name[dot + 1])) {
        const size_t end = name.find_first_not_of("0123456789", dot + 1);
        VN_strSet(&node->vers, name.substr(dot + 1, end - dot - 1).c_str());
    }
    return node;
}

static VN_DbListNode *parsedNode(const FoundFile &file, bool cutSuffix)
{
    VN_DbListNode *node = VN_dbScnGetListNode(file.name.c_str(), /*extra=*/nullptr, cutSuffix);
    node->time = file.status.st_mtime;
    node->mode = file.status.st_mode & 0xFFFF;
    node->size = file.status.st_size;
    return node;
}

static void addFile(VN_ElemList *list, const FoundFile &file, VN_DbListNode *node)
{
    VN_strSet(&node->subdir, file.subdir.c_str());

    const int index =
        VN_elemlistAddElem(list, node, /*data=*/nullptr, /*grafNode=*/nullptr, /*sceneId=*/0, /*dscId=*/0,
                           /*makeGroups=*/0, /*reuseSlot=*/0);
    __VN_Elem *elem = list->elems[index];
    elem->dirty = 1;
    // The text may be anywhere in the folder's path, so "cars/SHARED/" counts as well.
    elem->shared = file.subdir.find("SHARE") != file.subdir.npos;

    const size_t dot = file.name.rfind('.');
    // Files of a list with one fixed suffix get no extension of their own. In a mixed list,
    // "car.1-0.hrc" gets "hrc", the part after the last dot.
    const bool anySuffix = !list->suffix || strcmp(list->suffix, "all") == 0;
    if (anySuffix && dot != file.name.npos)
        VN_strSet(&elem->extension, file.name.c_str() + dot + 1);
}

static void listFiles(const FileScan &scan, VN_ElemList *list, bool parse, bool cutSuffix)
{
    scanFiles(scan, [&](const FoundFile &file) {
        const bool isChapterFile = list->kind == VN_STORED_IN_DATABASE && file.name == "Chapter.rsrc";
        if (!isChapterFile && (scan.directories || !S_ISDIR(file.status.st_mode)))
            addFile(list, file, parse ? parsedNode(file, cutSuffix) : plainNode(file.name));
    });
}

static void emptyList(VN_ElemList *list, const char *suffix)
{
    VN_elemlistDisposeElements(list, /*keepSelectedNodes=*/0);
    // Compares addresses, not text: a caller may pass list->suffix itself, and then there is
    // nothing to copy. Null keeps the list's former suffix.
    if (suffix && suffix != list->suffix)
        VN_strSet(&list->suffix, suffix);
}

void VN_dbChapterListElements(VN_DbInfo *db, VN_ElemDict *dict, const char *suffix, int chapter, int parse,
                              int recurse)
{
    // Returns before the list is emptied, so a wrong chapter number leaves the former elements in
    // place.
    if (!db->curChapPath || chapter < 0 || chapter >= dict->nbChapters)
        return;
    VN_ElemList *list = &dict->chapters[chapter];
    emptyList(list, suffix);

    FileScan scan{.root = db->curChapPath, .match = FileMatch::suffix, .argument = suffix ? suffix : ""};
    scan.recurse = recurse;
    // A recursive scan starts at the top of the chapter and ignores outsideDir.
    if (!recurse && list->outsideDir)
        scan.subdir = list->outsideDir;
    listFiles(scan, list, parse, /*cutSuffix=*/parse);
}

void VN_dbListScenes(VN_DbInfo *db, VN_ElemList *list, int cutSuffix)
{
    // Null leaves list->suffix as it is, although the scan below looks for "dsc".
    emptyList(list, nullptr);
    const FileScan scan{.root = db->path + std::string("/SCENES/"),
                        .match = FileMatch::suffix,
                        .argument = "dsc",
                        .recurse = true};
    listFiles(scan, list, /*parse=*/true, cutSuffix);
}

void VN_dbDirectoryListElements(const char *directory, VN_ElemList *list, const char *suffix, int mode)
{
    emptyList(list, suffix);

    FileScan scan{.root = directory, .argument = suffix ? suffix : "", .directories = true};
    scan.match = mode == VN_FILES_PROGRAMS      ? FileMatch::program
                 : mode == VN_FILES_EXECUTABLE  ? FileMatch::executable
                 : mode == VN_FILES_WITH_SUFFIX ? FileMatch::suffix
                                                : FileMatch::none;
    listFiles(scan, list, /*parse=*/true, /*cutSuffix=*/false);
}

// Also cleans up after a failed allocation, when one of the arrays may be null. The count is 0
// then, so no entry is touched.
static void emptySubDirs(VN_ElemList *list)
{
    for (int i = 0; i < list->nbSubDirs; ++i) {
        free(list->subDirs[i]);
        // An entry is null until the folder gets an icon, since the array is allocated with zeros.
        if (VN_DbIcon *icon = list->subDirIcons[i]) {
            free(icon->pixels);
            free(icon);
        }
    }
    free(list->subDirs);
    free(list->subDirIcons);
    list->nbSubDirs = 0;
    list->subDirs = nullptr;
    list->subDirIcons = nullptr;
}

int VN_dbChapterGetSubDirs(VN_DbInfo *db, VN_ElemList *list, int recurse)
{
    // Comes before the check of the path, so that no folders of a former chapter remain.
    emptySubDirs(list);
    if (!db->curChapPath)
        return 0;

    FileScan scan{.root = db->curChapPath};
    scan.recurse = recurse;
    scan.directories = !recurse;
    if (!recurse && list->outsideDir)
        scan.subdir = list->outsideDir;

    std::vector<std::string> folders;
    // The slash at the end lets callers append a file name directly: "cars/" and "old" become
    // "cars/old/".
    scanFiles(scan, [&](const FoundFile &file) { folders.push_back(file.subdir + file.name + "/"); });
    if (folders.empty())
        return 0;

    list->subDirs = (char **)VN_calloc(folders.size(), sizeof *list->subDirs);
    list->subDirIcons = (VN_DbIcon **)VN_calloc(folders.size(), sizeof *list->subDirIcons);
    if (!list->subDirs || !list->subDirIcons) {
        emptySubDirs(list);
        return 0;
    }
    for (const std::string &directory : folders)
        list->subDirs[list->nbSubDirs++] = strdup(directory.c_str());

    return list->nbSubDirs;
}

int VN_dbChapterGetNbFiles(VN_DbInfo *db, VN_DbChap *chapter)
{
    // The database stays in this chapter after the call.
    VN_dbSetChapter(db, chapter->name);
    VN_dbfilepathBuild(db);

    int count = 0;
    const FileScan scan{.root = db->curChapPath,
                        .match = FileMatch::suffix,
                        .argument = chapter->suffix ? chapter->suffix : "",
                        .recurse = true};
    scanFiles(scan, [&](const FoundFile &) { ++count; });

    return count;
}
